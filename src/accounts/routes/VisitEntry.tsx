/*
 * Asks in a dialog for a note and, if wanted, the odometer's reading. enterVisit merges a stored
 * draft into the given entry and opens EntryBox, which writes each change to the device and hands
 * the input to the caller's send. The draft outlives leaving the dialog and a failed send, and is
 * removed after a success.
 */
import { useRef, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvNumberInput, NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvSpinner } from '@/ui/page/NuvSpinner';

const folder = () => new EncryptedFolder('visit', 'Ziyaret');

/**
 * The shape of the stored draft too, so renaming a field would lose what devices hold.
 */
export interface Entry {
  km?: string;
  note: string;
}
interface Question {
  title: string;
  text?: string;
  /** What is typed here is kept on the device under this name until it is stored. */
  name: string;
  /**
   * If km is undefined here and in the draft, the dialog has no field for it.
   */
  entry: Entry;
  buttons: readonly [string, string];
  /** Why it wasn't stored: the question stays open, with all that was typed. */
  send: (entry: Entry) => Promise<string | undefined>;
}

/**
 * Shared by all calls: reading the draft takes time, and a second tap meanwhile would open a
 * second dialog.
 */
let opening = false;

/** Asks for what belongs to a visit; true when the server has stored it. */
export async function enterVisit(question: Question): Promise<true | undefined> {
  if (opening) return undefined;
  opening = true;
  // The draft comes last and wins field by field: { km: '100', note: '' } with a draft { note: 'x'
  // } gives km '100' and note 'x'.
  const entry = { ...question.entry, ...(await folder().read<Entry>(question.name)) };
  opening = false;
  return openDialog<true>(question.title, close => <EntryBox {...question} entry={entry} close={close} />);
}

function EntryBox({
  title,
  text,
  entry: first,
  buttons,
  name,
  send,
  close,
}: Question & { close: (stored?: true) => void }) {
  const [entry, setEntry] = useState(first);
  const [problem, setProblem] = useState<string>();
  const [busy, setBusy] = useState(false);
  // A button finishes the field in the same moment, before this is drawn again.
  const typed = useRef(first);

  // Updates the ref first, since confirm reads it and not the state. An old problem disappears as
  // soon as the input changes.
  function change(part: Partial<Entry>) {
    typed.current = { ...typed.current, ...part };
    setEntry(typed.current);
    setProblem(undefined);
    void folder().write(name, typed.current);
  }

  async function confirm() {
    setBusy(true);
    setProblem(undefined);
    const reason = await send(typed.current);
    // Undefined alone means success. The draft goes before the dialog closes, so the next one
    // doesn't start with input already saved.
    if (reason === undefined) {
      await folder().remove(name);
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
