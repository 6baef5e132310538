import { type ReactNode, useEffect, useRef, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { type AlertType, enums } from '@/core/enums';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvNumberInput, NuvTextInput, type TextKind } from '../fields/NuvTextInput';
import { OptionSheet } from '../fields/OptionSheet';
import type { Option, OptionKey } from '../fields/options';
import { refuseCode } from '../scanner/read';
import { Countdown } from './Countdown';
import { DialogBox } from './DialogBox';
import { type ConfirmationLine, Facts, textOf, unbroken } from './Facts';
import { type Layer, layers } from './layers';

export { DialogBox, type DialogButton } from './DialogBox';
export { DialogHost } from './DialogHost';

interface Until {
  /** Ends it unanswered. */
  until?: AbortSignal;
}

/**
 * Opens content of one's own above the screens and resolves with what it passes to `close`; undefined when it
 * was left by the back key. Wrap the content in a DialogBox.
 */
export function show<T>(
  title: string,
  draw: (close: (answer?: T) => void) => ReactNode,
  { until, ...options }: Partial<Pick<Layer, 'question' | 'above' | 'low' | 'tapBeside'>> & Until = {},
): Promise<T | undefined> {
  return new Promise(resolve => {
    const close = (answer?: T) => {
      layers.remove(id);
      resolve(answer);
    };
    until?.addEventListener('abort', () => close());
    const id = layers.add({
      title,
      question: false,
      ...options,
      draw: () => draw(close),
      leave: () => close(),
    });
  });
}

/** Content that comes up from the lower edge; Back, a tap beside it or a drag down at its title closes it. */
export const openSheet = <T,>(
  title: string,
  draw: (close: (answer?: T) => void) => ReactNode,
): Promise<T | undefined> => show(title, draw, { low: true, tapBeside: true });

export interface Question<Choice extends string = string> extends Until {
  type?: AlertType;
  title?: string;
  text: string;
  /** The same, drawn as what it is. Their other answers are buttons, too. */
  facts?: readonly ConfirmationLine[];
  /** Button texts, left to right, at most three; the answer is the one pressed. */
  choices?: readonly Choice[];
  testID?: string;
}

/** The typed message box. Texts are translated here. Undefined: left by the back key, so nothing was agreed to. */
export function ask<Choice extends string>(question: Question<Choice>): Promise<Choice | undefined> {
  const { title = '', text } = question;
  return show<Choice>(title || text, close => <AlertBox {...question} onChoice={close} />, {
    question: true,
    until: question.until,
  });
}

/** Says why something can't be done now. */
export const warn = (text: string) => ask({ type: 'Warning', title: 'Uyarı!', text });

function AlertBox<Choice extends string>({
  type = 'Default',
  title,
  text,
  facts,
  choices = ['Tamam'] as readonly string[] as readonly Choice[],
  onChoice,
  buttonColor,
  testID,
}: Question<Choice> & { onChoice: (choice: Choice) => void; buttonColor?: string }) {
  // What is unusual stands below the rest, and is heard first.
  const first = facts?.filter(({ is }) => is === 'unusual').map(textOf) ?? [];
  const [color, titleColor, , buttons] = enums.infoType[type] ?? enums.infoType.Default;
  return (
    <DialogBox
      title={title}
      spoken={first.length ? [translate._(title ?? ''), ...first].join('. ') : undefined}
      color={color}
      titleColor={titleColor}
      testID={testID}
      buttons={choices.map((choice, at) => {
        const look = buttons[at] ?? buttons.at(-1)!;
        return {
          text: choice,
          testID: choice,
          // What takes something away is red, whatever else is asked.
          color: buttonColor ?? (choice === 'Sil' ? colors.NUVLOGORED : look.bgColor),
          textColor: buttonColor ? colors.TEXTDARK : look.textColor,
          onPress: () => onChoice(choice),
        };
      })}
    >
      {facts ? (
        <Facts facts={facts} onChoice={choice => onChoice(choice as Choice)} />
      ) : (
        <Text style={styles.text}>{unbroken(translate._(text))}</Text>
      )}
    </DialogBox>
  );
}

interface Entry {
  title: string;
  text?: string;
  /** The field's label; the title if not given. */
  label?: string;
  /** Confirming and leaving button. */
  buttons?: readonly [string, string];
  /** The confirming button waits for an entry. */
  required?: boolean;
  testID?: string;
}
export interface TextQuestion extends Entry {
  value?: string;
  kind?: TextKind;
  maxLength?: number;
  /** What is wrong with the text; the question stays open until nothing is. */
  check?: (text: string) => Promise<string | undefined>;
  /** Drawn above the field: what else can write into it, as the camera. */
  above?: (write: (text: string) => void) => ReactNode;
  /** Counts down from here and leaves the question at the end. */
  seconds?: number;
}
interface NumberQuestion extends Entry {
  value?: string | number | null;
  decimals?: number;
  min?: number;
  limit?: number;
}

export const askText = (question: TextQuestion): Promise<string | undefined> =>
  show<string>(question.title, close => <TextEntry {...question} close={close} />, { question: true });

/** Decimal text with a point. */
export const askNumber = (question: NumberQuestion): Promise<string | undefined> =>
  show<string>(question.title, close => <NumberEntry {...question} close={close} />, { question: true });

type Close = { close: (answer?: string) => void };

function EntryBox(
  p: Entry & {
    answer: string;
    isChecked?: boolean;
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
          text: p.isChecked ? 'Kontrol ediliyor ...' : ok,
          testID: ok,
          color: colors.ACTIONPOSITIVE,
          disabled: p.isChecked || (p.required && !p.answer.trim()),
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

function TextEntry(p: TextQuestion & Close) {
  const [value, setValue] = useState(p.value ?? '');
  const [wrong, setWrong] = useState<string>();
  const [isChecked, setChecked] = useState(false);
  // A button or the return key finishes the field in the same moment, before this is drawn again.
  const typed = useRef(value);
  const refused = useRef(false);
  const checking = useRef(false);
  async function confirm() {
    const answer = typed.current;
    if (refused.current || checking.current || (p.required && !answer.trim())) return;
    checking.current = true;
    setChecked(!!p.check);
    const found = await p.check?.(answer);
    checking.current = false;
    setChecked(false);
    if (found === undefined) p.close(answer);
    else setWrong(found);
  }
  const write = (text: string) => {
    typed.current = text;
    setValue(text);
    setWrong(undefined);
  };
  return (
    <EntryBox
      {...p}
      answer={value}
      isChecked={isChecked}
      onOk={() => void confirm()}
      onCancel={() => p.close()}
    >
      {p.seconds ? <Countdown seconds={p.seconds} onEnd={() => p.close()} /> : null}
      {p.above?.(write)}
      <NuvTextInput
        label={p.label ?? p.title}
        hideLabel={!p.label}
        kind={p.kind}
        maxLength={p.maxLength}
        value={value}
        onChange={write}
        onRefused={reason => {
          refused.current = !!reason;
        }}
        onSubmit={() => void confirm()}
        error={wrong}
        testID={p.testID}
        autoFocus
      />
    </EntryBox>
  );
}

function NumberEntry(p: NumberQuestion & Close) {
  const [value, setValue] = useState(p.value === null || p.value === undefined ? '' : String(p.value));
  function confirm() {
    if (!p.required || value.trim()) p.close(value);
  }
  return (
    <EntryBox {...p} answer={value} onOk={confirm} onCancel={() => p.close()}>
      <NuvNumberInput
        label={p.label ?? p.title}
        hideLabel={!p.label}
        decimals={p.decimals}
        min={p.min}
        limit={p.limit}
        value={value}
        onChange={text => setValue(text ?? '')}
        onCode={p.decimals ? undefined : refuseCode}
        onSubmit={confirm}
        testID={p.testID}
        autoFocus
      />
    </EntryBox>
  );
}

interface Choosing<K extends OptionKey> {
  title: string;
  options: readonly Option<K>[];
}

/** One of many, by key. */
export const choose = <K extends OptionKey>({
  value,
  until,
  ...sheet
}: Choosing<K> & Until & { value?: unknown }): Promise<K | undefined> =>
  show<K>(
    sheet.title,
    close => <OptionSheet {...sheet} chosen={[value]} onChoose={close} onLeave={close} />,
    {
      until,
      question: true,
      low: true,
      tapBeside: true,
    },
  );

/** Any number of many, by key, in the order in which they were ticked. */
export const chooseMany = <K extends OptionKey>({
  values = [],
  ...sheet
}: Choosing<K> & { values?: readonly unknown[] }): Promise<K[] | undefined> =>
  show<K[]>(
    sheet.title,
    close => <OptionSheet {...sheet} chosen={values} onChooseMany={close} onLeave={close} />,
    {
      question: true,
      low: true,
    },
  );

/** Draws its children above the screens for as long as it is mounted. */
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
    id.current = layers.add({ title, question: false, draw: () => null, leave: () => {} });
    return () => layers.remove(id.current);
  }, []);
  useEffect(() => {
    layers.change(id.current, { title, draw: () => children, leave: () => onLeave?.() });
  });
  return null;
}

const styles = StyleSheet.create({
  text: { fontSize: fonts.FONTSIZETEXTMODAL, lineHeight: 24, color: colors.TEXTMODAL, textAlign: 'center' },
  above: { paddingBottom: 12 },
});
