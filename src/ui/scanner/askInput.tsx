import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '../buttons/NuvButton';
import { Countdown } from '../dialogs/Countdown';
import { DialogBox, show } from '../dialogs/dialogs';
import { NuvNumberInput, NuvTextInput } from '../fields/NuvTextInput';
import { NuvBarkod } from './NuvBarkod';

interface InputQuestion {
  /** Title of the dialog. */
  header: string;
  value?: string | null;
  /** An amount in place of a text: asked as `title`, below `infoTitle` with `infoText` ("Kalan Tutar", "120,00 TL"). */
  amount?: { title: string; infoTitle: string; infoText: string; decimals?: number };
  /** The camera can read the code. */
  camera?: boolean;
  /** A code that is valid for some time: counts down, and leaves the dialog at the end. */
  code?: { seconds: number; infoText: string };
  /** False keeps the dialog open, for another try. */
  accept?: (entry: string) => boolean | Promise<boolean>;
}

/**
 * Asks for one value: a text, an amount (with a point as decimal mark), a number read by the camera, or a code that
 * was sent. Undefined when it was left, by the cross or the back key.
 */
export const askInput = (question: InputQuestion): Promise<string | undefined> =>
  show<string>(question.header, close => <InputBox {...question} close={close} />, { question: true });

function InputBox(p: InputQuestion & { close: (entry?: string) => void }) {
  const { amount, code } = p;
  const [entry, setEntry] = useState(p.value ?? '');
  const [cameraOpen, setCameraOpen] = useState(false);
  const [busy, setBusy] = useState(false);

  async function submit() {
    if (busy) return;
    setBusy(true);
    const accepted = p.accept ? await p.accept(entry) : true;
    setBusy(false);
    if (accepted) p.close(entry);
  }

  return (
    <DialogBox
      title={p.header}
      buttons={[
        { text: 'Tamam', color: colors.ACTIONPOSITIVE, disabled: busy, onPress: () => void submit() },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => p.close() },
      ]}
    >
      {cameraOpen ? (
        <NuvBarkod
          style={styles.camera}
          timeoutPeriod={1500}
          finderWidth={160}
          finderHeight={90}
          barcodeReceived={({ data }) => setEntry(data)}
          onUnavailable={() => setCameraOpen(false)}
        />
      ) : null}
      {p.camera ? (
        <NuvButton
          icon="ico_barcode"
          text={translate._(cameraOpen ? 'Kamera Kapat' : 'Kamera Aç')}
          color={colors.ACTIONBUTTONCOLOR}
          onPress={() => setCameraOpen(!cameraOpen)}
          style={styles.switch}
        />
      ) : null}
      {code ? (
        <>
          <Countdown seconds={code.seconds} onEnd={() => p.close()} />
          <Text style={styles.info}>{translate._(code.infoText)}</Text>
        </>
      ) : null}
      {amount ? (
        <>
          <View style={styles.row}>
            <Text style={styles.rowText}>{translate._(amount.infoTitle)}</Text>
            <Text style={styles.rowText}>{amount.infoText}</Text>
          </View>
          <NuvNumberInput
            label={amount.title}
            placeholder="Tutar giriniz"
            decimals={amount.decimals ?? 2}
            value={entry}
            onChange={text => setEntry(text ?? '')}
            onSubmit={() => void submit()}
            autoFocus
          />
        </>
      ) : (
        <NuvTextInput
          label={p.header}
          hideLabel
          kind={code ? 'digits' : 'text'}
          upper={false}
          value={entry}
          onChange={text => setEntry(text ?? '')}
          onSubmit={() => void submit()}
          autoFocus
        />
      )}
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  camera: { width: 200, height: 200, alignSelf: 'center', marginBottom: 12 },
  switch: { marginBottom: 12 },
  info: { fontSize: fonts.FONTSIZETEXTMODAL, textAlign: 'center', color: colors.TEXTMODAL, marginBottom: 12 },
  row: { flexDirection: 'row', justifyContent: 'space-between', gap: 12, marginBottom: 12 },
  rowText: { fontSize: fonts.FONTSIZETEXTMODAL, color: colors.TEXTMODAL, fontWeight: 'bold', flexShrink: 1 },
});
