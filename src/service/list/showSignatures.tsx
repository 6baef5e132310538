/*
 * Shows a form's signatures in a dialog that holds one picture at a time. The opener passes both
 * lists on to the component, whose only state is the position in `signatures`; picture, step name
 * and counter are derived from it on each render. A tap outside closes the dialog, as does its
 * second button.
 */
import { useState } from 'react';
import { Image, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import type { Process } from '../process';
import type { Signature } from '../signature';

const TITLE = 'Mobil İmza';

/** The signatures of one form, one at a time, each with the process it was given for. */
export const showSignatures = (signatures: readonly Signature[], processes: readonly Process[]) =>
  openDialog(TITLE, close => <Signatures {...{ signatures, processes }} close={() => close()} />, {
    closesOnOutsideTap: true,
  });

function Signatures(p: {
  signatures: readonly Signature[];
  processes: readonly Process[];
  close: () => void;
}) {
  const [at, setAt] = useState(0);
  // `signatures` must hold at least one entry: with an empty list this destructuring throws on the
  // first render.
  const { data, _key_shy_servisformu_tipi_sureci: key } = p.signatures[at]!;
  // A step that isn't in `processes` leaves the name empty; the picture is shown all the same.
  const process = p.processes.find(one => sameKey(one._key, key))?.aciklama ?? '';
  // Wraps round: with 3 signatures, position 2 gives (2 + 1) % 3 = 0, the first again.
  const next = () => setAt((at + 1) % p.signatures.length);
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
        accessibilityLabel={`${translate._('imza')} ${process}`}
        resizeMode="contain"
        style={styles.image}
      />
      <View style={styles.below}>
        <Text style={styles.text}>{`${translate._('Süreç: ')}${process}`}</Text>
        <Text style={styles.text}>{`${at + 1} / ${p.signatures.length}`}</Text>
      </View>
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  image: { width: '100%', height: 200, backgroundColor: '#ffffff' },
  below: { flexDirection: 'row', justifyContent: 'space-between', marginTop: 8 },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
