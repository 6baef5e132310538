import { type ReactNode, useEffect, useRef, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { type AlertType, enums } from '@/core/enums';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { showCodeRefused } from '@/ui/scanner/codeHandling';
import { NuvNumberInput, NuvTextInput, type TextKind } from '../fields/NuvTextInput';
import { OptionSheet } from '../fields/OptionSheet';
import type { Option, OptionKey } from '../fields/options';
import {
  type ConfirmationLine,
  ConfirmationLines,
  formatConfirmationLine,
  withUnbreakableAmounts,
} from './ConfirmationLines';
import { Countdown } from './Countdown';
import { DialogBox } from './DialogBox';
import { type Layer, layers } from './layers';

export { DialogBox, type DialogButton } from './DialogBox';
export { DialogHost } from './DialogHost';

interface Abortable {
  /** Closes the dialog when aborted, as if the user had left it. */
  signal?: AbortSignal;
}

/**
 * Opens a dialog with any content above the screens, and waits until the content calls `close`. Returns what `close`
 * was given; undefined if the user leaves or `signal` closes the dialog. If a question is open, it appears after that.
 * Wrap the content in a DialogBox.
 */
export function openDialog<Answer>(
  title: string,
  renderContent: (close: (answer?: Answer) => void) => ReactNode,
  {
    signal,
    ...options
  }: Partial<Pick<Layer, 'isQuestion' | 'opensOverQuestion' | 'isSheet' | 'closesOnOutsideTap'>> &
    Abortable = {},
): Promise<Answer | undefined> {
  return new Promise(resolve => {
    const close = (answer?: Answer) => {
      layers.remove(id);
      resolve(answer);
    };
    signal?.addEventListener('abort', () => close());
    const id = layers.add({
      title,
      isQuestion: false,
      ...options,
      render: () => renderContent(close),
      leave: () => close(),
    });
  });
}

/**
 * Opens any content at the lower edge, and waits until the content calls `close`. Returns what `close` was given;
 * undefined if the user leaves with the back key, a tap beside it, or by dragging its title down.
 */
export const openSheet = <Answer,>(
  title: string,
  renderContent: (close: (answer?: Answer) => void) => ReactNode,
): Promise<Answer | undefined> =>
  openDialog(title, renderContent, { isSheet: true, closesOnOutsideTap: true });

export interface DialogQuestion<Choice extends string = string> extends Abortable {
  type?: AlertType;
  title?: string;
  text: string;
  /** Shown in place of `text`. Their alternatives are further buttons, and their texts further answers. */
  confirmationLines?: readonly ConfirmationLine[];
  /** Texts of the buttons from left to right, at most three; only "Tamam" if not given. */
  choices?: readonly Choice[];
  testID?: string;
}

/**
 * Asks the user a question with buttons, and waits. Returns the text of the button that he presses; undefined if he
 * leaves with the back key or `signal` closes the question. If another question is open, this one appears after that.
 */
export function askUser<Choice extends string>(
  question: DialogQuestion<Choice>,
): Promise<Choice | undefined> {
  const { title = '', text } = question;
  return openDialog<Choice>(title || text, close => <QuestionDialog {...question} onChoice={close} />, {
    isQuestion: true,
    signal: question.signal,
  });
}

/** Shows a warning with the button "Tamam". Resolves once the user has closed it. */
export const showWarningDialog = (text: string): Promise<string | undefined> =>
  askUser({ type: 'Warning', title: 'Uyarı!', text });

/** Draws the dialog of `askUser`. Calls `onChoice` with the text of the pressed button. */
function QuestionDialog<Choice extends string>({
  type = 'Default',
  title,
  text,
  confirmationLines,
  choices = ['Tamam'] as readonly string[] as readonly Choice[],
  onChoice,
  testID,
}: DialogQuestion<Choice> & { onChoice: (choice: Choice) => void }) {
  // Warnings stand below the other lines, but a screen reader reads them first.
  const warnings =
    confirmationLines?.filter(({ kind }) => kind === 'warning').map(formatConfirmationLine) ?? [];
  const [color, titleColor, , buttons] = enums.infoType[type] ?? enums.infoType.Default;
  return (
    <DialogBox
      title={title}
      titleForScreenReader={warnings.length ? [translate._(title ?? ''), ...warnings].join('. ') : undefined}
      color={color}
      titleColor={titleColor}
      testID={testID}
      buttons={choices.map((choice, at) => {
        const buttonColors = buttons[at] ?? buttons.at(-1)!;
        return {
          text: choice,
          testID: choice,
          // A button that deletes something is always red.
          color: choice === 'Sil' ? colors.NUVLOGORED : buttonColors.bgColor,
          textColor: buttonColors.textColor,
          onPress: () => onChoice(choice),
        };
      })}
    >
      {confirmationLines ? (
        <ConfirmationLines lines={confirmationLines} onChoice={choice => onChoice(choice as Choice)} />
      ) : (
        <Text style={styles.text}>{withUnbreakableAmounts(translate._(text))}</Text>
      )}
    </DialogBox>
  );
}

interface InputQuestion {
  title: string;
  text?: string;
  /** The field's label; the title if not given. */
  label?: string;
  /** Texts of the confirming and of the leaving button. */
  buttons?: readonly [string, string];
  /** Disables the confirming button as long as nothing is entered. */
  required?: boolean;
  testID?: string;
}
export interface TextQuestion extends InputQuestion {
  value?: string;
  kind?: TextKind;
  maxLength?: number;
  /**
   * Called when the user confirms. Returns what is wrong with the text: it is shown, and the dialog stays open.
   * Undefined accepts the text.
   */
  findProblem?: (text: string) => Promise<string | undefined>;
  /** See `NuvTextInput`. */
  onCode?: (code: string) => void;
  /** Draws something above the field that can write into it, such as the camera. */
  renderAboveField?: (setText: (text: string) => void) => ReactNode;
  /** Shows a countdown, and closes the dialog without an answer at its end. */
  timeLimitSeconds?: number;
}
interface NumberQuestion extends InputQuestion {
  value?: string | number | null;
  decimals?: number;
  min?: number;
  limit?: number;
}

/** Asks the user for a text, and waits. Returns what he confirms, '' if it is empty; undefined if he leaves. */
export const askForText = (question: TextQuestion): Promise<string | undefined> =>
  openDialog<string>(question.title, close => <TextInputDialog {...question} close={close} />, {
    isQuestion: true,
  });

/**
 * Asks the user for a number in an input, and waits. Returns it as text with a decimal point, '' if he confirms without
 * one; undefined if he leaves.
 */
export const askForNumber = (question: NumberQuestion): Promise<string | undefined> =>
  openDialog<string>(question.title, close => <NumberInputDialog {...question} close={close} />, {
    isQuestion: true,
  });

type CloseProps = { close: (answer?: string) => void };

/** Draws the frame of the dialogs that ask for a text or a number. */
function InputDialog(
  p: InputQuestion & {
    enteredText: string;
    isChecking?: boolean;
    onOk: () => void;
    onCancel: () => void;
    children: ReactNode;
  },
) {
  const [ok, cancel] = p.buttons ?? ['Tamam', 'Vazgeç'];
  return (
    <DialogBox
      title={p.title}
      buttons={[
        {
          text: p.isChecking ? 'Kontrol ediliyor ...' : ok,
          testID: ok,
          color: colors.ACTIONPOSITIVE,
          disabled: p.isChecking || (p.required && !p.enteredText.trim()),
          onPress: p.onOk,
        },
        { text: cancel, color: colors.ACTIONNEGATIVE, onPress: p.onCancel },
      ]}
    >
      {p.text ? <Text style={[styles.text, styles.above]}>{translate._(p.text)}</Text> : null}
      {p.children}
    </DialogBox>
  );
}

function TextInputDialog(p: TextQuestion & CloseProps) {
  const [value, setValue] = useState(p.value ?? '');
  const [problem, setProblem] = useState<string>();
  const [isChecking, setChecking] = useState(false);
  // `confirm` can run right after `setText`, before the new `value` is drawn.
  const latestText = useRef(value);
  const isRefusedByField = useRef(false);
  const isCheckRunning = useRef(false);
  /** Closes the dialog with the text. Keeps it open if the text is missing or invalid. */
  async function confirm() {
    const answer = latestText.current;
    if (isRefusedByField.current || isCheckRunning.current || (p.required && !answer.trim())) return;
    isCheckRunning.current = true;
    setChecking(!!p.findProblem);
    const found = await p.findProblem?.(answer);
    isCheckRunning.current = false;
    setChecking(false);
    if (found === undefined) p.close(answer);
    else setProblem(found);
  }
  /** Changes the text in the input, and removes the message about the text before. */
  const setText = (text: string) => {
    latestText.current = text;
    setValue(text);
    setProblem(undefined);
  };
  return (
    <InputDialog
      {...p}
      enteredText={value}
      isChecking={isChecking}
      onOk={() => void confirm()}
      onCancel={() => p.close()}
    >
      {p.timeLimitSeconds ? <Countdown seconds={p.timeLimitSeconds} onEnd={() => p.close()} /> : null}
      {p.renderAboveField?.(setText)}
      <NuvTextInput
        label={p.label ?? p.title}
        hideLabel={!p.label}
        kind={p.kind}
        maxLength={p.maxLength}
        value={value}
        onChange={setText}
        onCode={p.onCode}
        onProblemChange={reason => {
          isRefusedByField.current = !!reason;
        }}
        onSubmit={() => void confirm()}
        error={problem}
        testID={p.testID}
        autoFocus
      />
    </InputDialog>
  );
}

function NumberInputDialog(p: NumberQuestion & CloseProps) {
  const [value, setValue] = useState(p.value === null || p.value === undefined ? '' : String(p.value));
  /** Closes the dialog with the number. Does nothing if it is required and missing. */
  function confirm() {
    if (!p.required || value.trim()) p.close(value);
  }
  return (
    <InputDialog {...p} enteredText={value} onOk={confirm} onCancel={() => p.close()}>
      <NuvNumberInput
        label={p.label ?? p.title}
        hideLabel={!p.label}
        decimals={p.decimals}
        min={p.min}
        limit={p.limit}
        value={value}
        onChange={text => setValue(text ?? '')}
        onCode={p.decimals ? undefined : showCodeRefused}
        onSubmit={confirm}
        testID={p.testID}
        autoFocus
      />
    </InputDialog>
  );
}

interface OptionsQuestion<K extends OptionKey> {
  title: string;
  options: readonly Option<K>[];
}

/**
 * Lets the user pick one of the options in a sheet, and waits. Returns its key; undefined if he leaves, also by a tap
 * beside the sheet. `value` is the key selected at first.
 */
export const pickOption = <K extends OptionKey>({
  value,
  signal,
  ...question
}: OptionsQuestion<K> & Abortable & { value?: unknown }): Promise<K | undefined> =>
  openDialog<K>(
    question.title,
    close => <OptionSheet {...question} initialKeys={[value]} onChoose={close} onLeave={close} />,
    {
      signal,
      isQuestion: true,
      isSheet: true,
      closesOnOutsideTap: true,
    },
  );

/**
 * Lets the user pick any number of the options in a sheet, and waits. Returns their keys in the order in which he
 * ticked them, [] for none; undefined if he leaves. `values` are the keys selected at first.
 */
export const pickOptions = <K extends OptionKey>({
  values = [],
  ...question
}: OptionsQuestion<K> & { values?: readonly unknown[] }): Promise<K[] | undefined> =>
  openDialog<K[]>(
    question.title,
    close => <OptionSheet {...question} initialKeys={values} onChooseMany={close} onLeave={close} />,
    {
      isQuestion: true,
      isSheet: true,
    },
  );

/** Shows its children above the screens as long as it is mounted. The back key only calls `onLeave`. */
export function Overlay({
  title,
  onLeave,
  children,
}: {
  title: string;
  onLeave?: () => void;
  children: ReactNode;
}) {
  const id = useRef(0);
  useEffect(() => {
    id.current = layers.add({ title, isQuestion: false, render: () => null, leave: () => {} });
    return () => layers.remove(id.current);
  }, []);
  useEffect(() => {
    layers.update(id.current, { title, render: () => children, leave: () => onLeave?.() });
  });
  return null;
}

const styles = StyleSheet.create({
  text: { fontSize: fonts.FONTSIZETEXTMODAL, lineHeight: 24, color: colors.TEXTMODAL, textAlign: 'center' },
  above: { paddingBottom: 12 },
});
