import { useState } from 'react';
import { Image, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { sameKey } from '@/core/keys';
import type { ServiceSignature, ServiceStep } from '@/core/records/service';
import { translate } from '@/core/translate';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';

const TITLE = 'Mobil İmza';

/**
 * Shows the signatures of a form, one at a time, each with the name of its step. `signatures` must not be empty;
 * `steps` may lack some.
 */
export const openSignaturesDialog = (
  signatures: readonly ServiceSignature[],
  steps: readonly ServiceStep[],
): Promise<unknown> =>
  openDialog(TITLE, close => <SignaturesDialog {...{ signatures, steps }} close={() => close()} />, {
    closesOnOutsideTap: true,
  });

/** The dialog with one signature, its step, and "2 / 3". After the last one "Sonraki" shows the first again. */
function SignaturesDialog(p: {
  signatures: readonly ServiceSignature[];
  steps: readonly ServiceStep[];
  close: () => void;
}) {
  const [index, setIndex] = useState(0);
  const { data, _key_shy_servisformu_tipi_sureci: key } = p.signatures[index]!;
  const stepName = p.steps.find(one => sameKey(one._key, key))?.aciklama ?? '';
  const next = () => setIndex((index + 1) % p.signatures.length);
  return (
    <DialogBox
      title={TITLE}
      buttons={[
        { text: 'Sonraki', onPress: next, disabled: p.signatures.length < 2 },
        { text: 'Kapat', color: colors.LISTGRAYDARK, onPress: p.close },
      ]}
    >
      <Image
        source={{ uri: `data:image/png;base64,${data}` }}
        accessibilityLabel={`${translate._('imza')} ${stepName}`}
        resizeMode="contain"
        style={styles.image}
      />
      <View style={styles.below}>
        <Text style={styles.text}>{`${translate._('Süreç: ')}${stepName}`}</Text>
        <Text style={styles.text}>{`${index + 1} / ${p.signatures.length}`}</Text>
      </View>
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  image: { width: '100%', height: 200, backgroundColor: '#ffffff' },
  below: { flexDirection: 'row', justifyContent: 'space-between', marginTop: 8 },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
