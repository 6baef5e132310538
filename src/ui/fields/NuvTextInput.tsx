import {
  type ComponentRef,
  type Ref,
  useContext,
  useEffect,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import {
  type KeyboardTypeOptions,
  Platform,
  StyleSheet,
  TextInput,
  type TextInputProps,
  View,
} from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/info';
import { decimalMark, scannedCode } from '@/core/numbers';
import { isValidEmailFormat, turkishToUpperCase } from '@/core/text';
import { translate } from '@/core/translate';
import { editing, scannerFields } from './editing';
import { type FieldAction, type FieldProps, FieldShell, fieldTestID, Reading, ReadText } from './Field';
import { useChain } from './FieldChain';
import { editText, type Typed, typedValue, typeNumber, viewText } from './numberTyping';
import { selectEntered, selecting } from './selecting';

/** digits: a number that is a name, such as a tax number. */
export type TextKind = 'text' | 'note' | 'phone' | 'email' | 'digits' | 'password';

export interface TextHandle {
  focus: () => void;
  blur: () => void;
}

interface Common {
  ref?: Ref<TextHandle>;
  actions?: FieldAction[];
  /** Place in the form: the return key goes on to the next editable text (see FieldChain). */
  order?: number;
  /** After the return key; a hardware scanner ends its code with it. */
  onSubmit?: () => void;
  /** The return key leaves the focus where it is, for one scan after another. */
  keepFocus?: boolean;
  /** false: no keyboard on the screen, for hardware scanners. */
  showSoftInputOnFocus?: boolean;
  autoFocus?: boolean;
  onFocus?: () => void;
  detail?: string;
}

interface NuvTextInputProps extends FieldProps<string | null | undefined, string>, Common {
  kind?: TextKind;
  maxLength?: number;
  /** false: exempt from the company's rule that all texts are upper case. */
  upper?: boolean;
}

const keyboards: Partial<Record<TextKind, KeyboardTypeOptions>> = {
  phone: 'phone-pad',
  digits: 'number-pad',
  email: 'email-address',
};

const BAD_MAIL = 'Hatalı E-mail Formatı';

export function NuvTextInput(p: NuvTextInputProps) {
  const { kind = 'text', upper = kind === 'text' || kind === 'note' } = p;
  const [badMail, setBadMail] = useState(false);
  const text = p.value ?? '';

  const wrong = kind === 'email' && text.trim() !== '' && !isValidEmailFormat(text);

  function finish() {
    setBadMail(wrong);
    p.onRefused?.(wrong ? BAD_MAIL : undefined);
    // What was typed stays, to be mended.
    if (wrong) return infoPanel.updatePanel(BAD_MAIL, 'Error');
    const settled = upper && data.isAlwaysUpperCharacter ? turkishToUpperCase(text) : text;
    if (settled !== text) p.onChange(settled);
    p.onDone?.(settled);
  }

  return (
    <TextBody
      {...p}
      error={p.error ?? (badMail && wrong ? BAD_MAIL : undefined)}
      text={text}
      onText={p.onChange}
      onDone={finish}
      input={{
        keyboardType: keyboards[kind],
        secureTextEntry: kind === 'password',
        multiline: kind === 'note',
        maxLength: p.maxLength,
        autoCapitalize: upper && data.isAlwaysUpperCharacter ? 'characters' : 'none',
      }}
    />
  );
}

export interface NuvNumberInputProps
  extends FieldProps<string | number | null | undefined, string | null>,
    Common {
  decimals?: number;
  /** What the number counts, such as "$": it stands behind one that is only read. */
  unit?: string;
  /** Upper bound while typing; 0 or absent: none. */
  limit?: number;
  maxLength?: number;
  /** For quantities: gets the code that a scanner has typed here. The number stays what it was. */
  onCode?: (code: string) => void;
}

const sameNumber = (a: unknown, b: unknown) => viewText(a, { mark: ',' }) === viewText(b, { mark: ',' });

/** All that was typed into a number since it was entered, letters too, and the number it was then. */
interface Keys {
  all: string;
  last: string;
  before: string | null;
}

/** `next` goes on from what the device still shows, or from what the field has made of it. */
const addKeys = ({ all, last, before }: Keys, shown: string, next: string): Keys => {
  const from = [last, shown].find(text => next.length > text.length && next.startsWith(text));
  return { all: from === undefined ? next : all + next.slice(from.length), last: next, before };
};

/** Gives decimal text with a point ("1234.5"), null when empty; shows it as the user writes numbers. */
export function NuvNumberInput(p: NuvNumberInputProps) {
  const rules = { decimals: p.decimals, limit: p.limit, mark: decimalMark() };
  // What is being typed, and the value it stands for: a value that the form sets meanwhile wins over it.
  const [draft, setDraft] = useState<Typed & { value: unknown }>();
  const own = draft && sameNumber(draft.value, p.value);
  const text = own ? draft.text : draft ? editText(p.value, rules) : viewText(p.value, rules);
  const keys = useRef<Keys>({ all: '', last: '', before: null });

  function finish() {
    const { all, before } = keys.current;
    const scanned = p.onCode && scannedCode(all);
    if (!scanned) return p.onDone?.(typedValue(text));
    const value = scanned.quantity ?? before;
    keys.current = { all: '', last: '', before: value };
    setDraft(undefined);
    p.onChange(value);
    p.onCode!(scanned.code);
  }

  return (
    <TextBody
      {...p}
      text={text}
      placeholder={p.placeholder ?? (p.decimals ? viewText(0, rules) : undefined)}
      onText={next => {
        keys.current = addKeys(keys.current, text, next);
        const typed = typeNumber(own ? draft : { text, raw: text }, next, rules);
        const value = typedValue(typed.text);
        setDraft({ ...typed, value });
        if (sameNumber(value, p.value)) return false;
        p.onChange(value);
      }}
      onDone={finish}
      onFocus={() => {
        const stored = editText(p.value, rules);
        keys.current = { all: stored, last: stored, before: typedValue(stored) };
        setDraft({ text: stored, raw: stored, value: p.value });
        p.onFocus?.();
      }}
      onLeave={() => setDraft(undefined)}
      input={{
        keyboardType: 'decimal-pad',
        inputMode: 'decimal',
        maxLength: p.maxLength ?? 20,
      }}
    />
  );
}

type BodyProps = Omit<FieldProps<unknown>, 'value' | 'onChange' | 'onDone'> &
  Common & {
    text: string;
    unit?: string;
    /** false: the value is the same as before. */
    onText: (text: string) => unknown;
    onDone: () => void;
    onLeave?: () => void;
    input: TextInputProps;
  };

/** About how wide a text is drawn: what is longer than its line can be read in full below it. */
const widthOf = (text: string) => {
  const narrow = text.match(/[ijlıtfrI.,:;'|() -]/g)?.length ?? 0;
  const wide = text.match(/[A-ZÇĞİÖŞÜmw@%]/g)?.length ?? 0;
  return fonts.FONTSIZETEXT * (0.55 * text.length - 0.25 * narrow + 0.15 * wide);
};

function TextBody(p: BodyProps) {
  if (!useContext(Reading)) return <TypeBody {...p} />;
  const text = p.unit && p.text ? `${p.text}\u00a0${p.unit}` : p.text;
  return (
    <FieldShell {...p}>
      <ReadText text={p.input.secureTextEntry ? '••••' : text} testID={p.testID} />
    </FieldShell>
  );
}

function TypeBody(p: BodyProps) {
  const box = useRef<ComponentRef<typeof TextInput>>(null);
  const [focused, setFocused] = useState(false);
  const changed = useRef(false);
  // The latest handlers: finishing can come from a button that knows nothing of this field's last drawing.
  const latest = useRef(p);
  useLayoutEffect(() => {
    latest.current = p;
  });
  const [finish] = useState(() => () => {
    if (!changed.current) return;
    changed.current = false;
    latest.current.onDone();
  });
  useEffect(() => () => editing.end(finish), [finish]);
  useEffect(() => {
    if (!p.keepFocus || !box.current) return;
    scannerFields.set(box.current, key => {
      const { text, onText, onSubmit } = latest.current;
      if (key !== 'Enter') return void onText(text + key);
      finish();
      onSubmit?.();
    });
  }, [p.keepFocus, finish]);
  useImperativeHandle(p.ref, () => ({
    focus: () => box.current?.focus(),
    blur: () => box.current?.blur(),
  }));
  const id = useId();
  const next = useChain(p.readonly ? undefined : p.order, id, () => box.current?.focus());

  const { multiline, secureTextEntry } = p.input;
  const width = useRef(Number.POSITIVE_INFINITY);
  const [isCut, setIsCut] = useState(false);
  // Kept in place of the width, which would have every field drawn a second time.
  const judge = () => setIsCut(!multiline && !secureTextEntry && widthOf(p.text) > width.current);
  useEffect(judge, [p.text]);
  return (
    <FieldShell {...p} detail={p.detail || (isCut ? p.text : undefined)} focused={focused}>
      <View
        style={styles.holder}
        onLayout={({ nativeEvent: { layout } }) => {
          if (!layout.width) return;
          width.current = layout.width - 24;
          judge();
        }}
      >
        <TextInput
          {...p.input}
          ref={box}
          accessibilityLabel={translate._(p.label)}
          testID={fieldTestID(p.testID, p.readonly)}
          value={p.text}
          editable={!p.readonly}
          readOnly={p.readonly}
          placeholder={p.placeholder && translate._(p.placeholder)}
          placeholderTextColor={colors.TEXTINPUTPPLACEHOLDER}
          autoCorrect={false}
          autoComplete={p.input.secureTextEntry ? 'current-password' : 'off'}
          autoFocus={p.autoFocus}
          // The focus can come back in the middle of a code: its next key would take the place of those before.
          {...(!multiline && !p.keepFocus && selecting)}
          showSoftInputOnFocus={p.showSoftInputOnFocus}
          // What browsers on phones understand.
          inputMode={p.showSoftInputOnFocus === false ? 'none' : p.input.inputMode}
          submitBehavior={multiline ? 'newline' : p.keepFocus ? 'submit' : 'blurAndSubmit'}
          // The browser knows the older name only.
          blurOnSubmit={!multiline && !p.keepFocus}
          returnKeyType={multiline ? undefined : next ? 'next' : 'done'}
          onChangeText={text => {
            if (p.onText(text) !== false) changed.current = true;
          }}
          onFocus={event => {
            setFocused(true);
            editing.begin(finish);
            p.onFocus?.();
            if (!multiline && !p.keepFocus) selectEntered(event);
          }}
          onBlur={() => {
            finish();
            editing.end(finish);
            setFocused(false);
            p.onLeave?.();
          }}
          onSubmitEditing={() => {
            if (multiline) return;
            finish();
            p.onSubmit?.();
            if (!p.keepFocus) next?.();
          }}
          style={[styles.input, multiline ? styles.note : apart]}
        />
      </View>
    </FieldShell>
  );
}

/** In a browser a line that takes no part in the layout around it spares the whole form a new one at each key. */
const apart =
  Platform.OS === 'web' && ({ position: 'absolute', top: 0, right: 0, bottom: 0, left: 0 } as const);

const styles = StyleSheet.create({
  holder: { flex: 1, minWidth: 0, minHeight: 46 },
  input: {
    flex: 1,
    minWidth: 0,
    minHeight: 46,
    paddingHorizontal: 12,
    paddingVertical: 6,
    fontSize: fonts.FONTSIZETEXT,
    color: colors.TEXTINPUTTEXT,
    outlineWidth: 0,
    outlineStyle: 'solid',
  },
  note: { minHeight: 96, paddingTop: 12, textAlignVertical: 'top' },
});
