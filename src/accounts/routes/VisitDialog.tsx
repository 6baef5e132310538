import { useRef, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvNumberInput, NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvSpinner } from '@/ui/page/NuvSpinner';

const draftFolder = () => new EncryptedFolder('visit', 'Ziyaret');

export interface VisitDetails {
  km?: string;
  note: string;
}
interface VisitQuestion {
  title: string;
  text?: string;
  /** What is typed here is kept on the device under this name until it is stored. */
  draftName: string;
  entry: VisitDetails;
  buttons: readonly [string, string];
  /** Why it wasn't stored: the question stays open, with all that was typed. */
  send: (entry: VisitDetails) => Promise<string | undefined>;
}

let isOpening = false;

/** Asks for what belongs to a visit; true when the server has stored it. */
export async function askVisitDetails(question: VisitQuestion): Promise<true | undefined> {
  if (isOpening) return undefined;
  isOpening = true;
  const entry = { ...question.entry, ...(await draftFolder().read<VisitDetails>(question.draftName)) };
  isOpening = false;
  return openDialog<true>(question.title, close => <VisitDialog {...question} entry={entry} close={close} />);
}

function VisitDialog({
  title,
  text,
  entry: first,
  buttons,
  draftName,
  send,
  close,
}: VisitQuestion & { close: (stored?: true) => void }) {
  const [entry, setEntry] = useState(first);
  const [problem, setProblem] = useState<string>();
  const [busy, setBusy] = useState(false);
  // A button finishes the field in the same moment, before this is drawn again.
  const typed = useRef(first);

  function change(part: Partial<VisitDetails>) {
    typed.current = { ...typed.current, ...part };
    setEntry(typed.current);
    setProblem(undefined);
    void draftFolder().write(draftName, typed.current);
  }

  async function confirm() {
    setBusy(true);
    setProblem(undefined);
    const reason = await send(typed.current);
    if (reason === undefined) {
      await draftFolder().remove(draftName);
      return close(true);
    }
    setProblem(reason);
    setBusy(false);
  }

  return (
    <DialogBox
      title={title}
      buttons={[
        { text: buttons[0], color: colors.ACTIONPOSITIVE, disabled: busy, onPress: () => void confirm() },
        { text: buttons[1], color: colors.ACTIONNEGATIVE, disabled: busy, onPress: () => close() },
      ]}
    >
      {text ? <Text style={styles.text}>{translate._(text)}</Text> : null}
      {first.km === undefined ? null : (
        <NuvNumberInput
          label="Araç KM"
          decimals={0}
          value={entry.km}
          readonly={busy}
          onChange={km => change({ km: km ?? '' })}
        />
      )}
      <NuvTextInput
        label="Ziyaret Notu"
        kind="note"
        value={entry.note}
        readonly={busy}
        onChange={note => change({ note })}
      />
      {problem ? (
        <Text role="alert" style={styles.problem}>
          {translate._(problem)}
        </Text>
      ) : null}
      <NuvSpinner visible={busy} />
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  text: {
    fontSize: fonts.FONTSIZETEXTMODAL,
    color: colors.TEXTMODAL,
    textAlign: 'center',
    paddingBottom: 12,
  },
  problem: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTERROR },
});
