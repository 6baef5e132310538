import { useRef, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvNumberInput, NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvSpinner } from '@/ui/page/NuvSpinner';

/** Returns the folder on the device for what the user has typed and not saved. */
const draftFolder = () => new EncryptedFolder('visit', 'Ziyaret');

/**
 * What the user enters about a visit, or about start or end of the day. `km`: the odometer's reading; undefined if it
 * isn't asked for. Devices store it, so its fields keep their names.
 */
export interface VisitDetails {
  km?: string;
  note: string;
}
interface VisitQuestion {
  title: string;
  text?: string;
  /** The name under which the device stores what is typed, until it is saved. */
  draftName: string;
  /** What the fields hold at first, unless there is a draft. */
  entry: VisitDetails;
  /** Returns orders that the user reads of, because he hasn't saved them. */
  findUnsavedOrders?: () => Promise<readonly string[]>;
  /** Texts of the buttons to save and to leave. */
  buttons: readonly [string, string];
  /** Saves the input. Returns why that failed, for the dialog to show; undefined after a success. */
  send: (entry: VisitDetails) => Promise<string | undefined>;
}

let isOpening = false;

/**
 * Asks for a note and, if wanted, the odometer's reading, and saves them with `question.send`; after a failure the
 * dialog stays open and shows the reason. Returns true once it is saved. Undefined if the user leaves (his input is
 * there the next time), or if another such dialog is just being opened.
 */
export async function askVisitDetails(question: VisitQuestion): Promise<true | undefined> {
  if (isOpening) return undefined;
  isOpening = true;
  const entry = { ...question.entry, ...(await draftFolder().read<VisitDetails>(question.draftName)) };
  const unsavedOrders = (await question.findUnsavedOrders?.()) ?? [];
  isOpening = false;
  return openDialog<true>(question.title, close => (
    <VisitDialog {...question} entry={entry} unsavedOrders={unsavedOrders} close={close} />
  ));
}

function VisitDialog({
  title,
  text,
  entry: first,
  unsavedOrders,
  buttons,
  draftName,
  send,
  close,
}: VisitQuestion & { unsavedOrders: readonly string[]; close: (stored?: true) => void }) {
  const [entry, setEntry] = useState(first);
  const [problem, setProblem] = useState<string>();
  const [busy, setBusy] = useState(false);
  // The newest input: a button that ends the typing is handled before the dialog is drawn again.
  const typed = useRef(first);

  /** Takes over what is typed and stores it on the device. */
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
      {unsavedOrders.length ? (
        <Text role="alert" style={[styles.problem, styles.unsaved]}>
          {[translate._('Yarım kalan sipariş var, açıp kaydedin:'), ...unsavedOrders].join('\n')}
        </Text>
      ) : null}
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
  unsaved: { paddingBottom: 12 },
});
