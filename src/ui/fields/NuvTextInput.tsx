import {
  type ComponentRef,
  type Ref,
  useContext,
  useEffect,
  useEffectEvent,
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
import { isYes } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { decimalMark, findScannedCode } from '@/core/numbers';
import { parameter } from '@/core/parameters';
import { isValidEmailFormat, turkishToUpperCase } from '@/core/text';
import { translate } from '@/core/translate';
import { keyPressTime } from '@/platform/keyPressTime';
import { showCodeRefused } from '@/ui/scanner/codeHandling';
import { registerCodeField } from '@/ui/scanner/keyRouting';
import { estimateTextWidth } from '../page/textWidth';
import { type KeyStream, TypedKeys } from '../scanner/keyStream';
import { pressInProps, runAfterPress } from './afterPress';
import type { AskIntendedNumber } from './askIntendedQuantity';
import { editedField, runAfterNumberAnswer, useBlockConfirming } from './editing';
import {
  type FieldAction,
  type FieldProps,
  FieldShell,
  fieldTestID,
  ReadOnlyStyle,
  ReadOnlyText,
} from './Field';
import { useNextField } from './FieldChain';
import {
  applyTyping,
  findNumberProblem,
  formatForDisplay,
  formatForEditing,
  parseShownNumber,
  possibleMeanings,
  type TypedNumber,
  toTypedNumber,
} from './numberTyping';
import { selectAll, selectOnFocusProps, selectTextOnFocus } from './selectOnFocus';
import { usePressAfterEditing } from './usePressAfterEditing';

/** digits: a number that is a name, such as a tax number. */
export type TextKind = 'text' | 'note' | 'phone' | 'email' | 'digits' | 'password';

export interface TextHandle {
  focus: () => void;
  blur: () => void;
}

interface CommonProps {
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
  onPressIn?: () => void;
  detail?: string;
}

interface NuvTextInputProps
  extends Omit<FieldProps<string | null | undefined, string>, 'onChange' | 'onDone'>,
    CommonProps {
  onChange?: (value: string) => void;
  onDone?: (value: string, isScanned: boolean) => void;
  /** Takes all that is typed here, in place of `onChange`, and tells scans and hands apart. */
  keyStream?: KeyStream;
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

/** The company keeps all its texts like that. */
const isUpperCaseRequired = () => isYes(parameter('sis.sistem.herzamanbuyukharf'));

const INVALID_EMAIL = 'Hatalı E-mail Formatı';

export function NuvTextInput(p: NuvTextInputProps) {
  const { kind = 'text', upper = kind === 'text' || kind === 'note' } = p;
  const [showsInvalidEmail, setShowsInvalidEmail] = useState(false);
  const text = p.value ?? '';
  const typedKeys = useRef(new TypedKeys());

  const isInvalidEmail = kind === 'email' && text.trim() !== '' && !isValidEmailFormat(text);

  function finish(returnKeyTime: number) {
    if (p.keyStream) return p.keyStream.leaveField();
    setShowsInvalidEmail(isInvalidEmail);
    p.onProblemChange?.(isInvalidEmail ? INVALID_EMAIL : undefined);
    // What was typed stays, to be mended.
    if (isInvalidEmail) return infoPanel.updatePanel(INVALID_EMAIL, 'Error');
    const finalText = upper && isUpperCaseRequired() ? turkishToUpperCase(text) : text;
    if (finalText !== text) p.onChange?.(finalText);
    p.onDone?.(finalText, typedKeys.current.surelyScannedCode(returnKeyTime) === text);
  }

  return (
    <TextOrInput
      {...p}
      error={p.error ?? (showsInvalidEmail && isInvalidEmail ? INVALID_EMAIL : undefined)}
      text={text}
      onText={(next, at) => {
        (p.keyStream ?? typedKeys.current).applyFieldText(text, next, at);
        p.onChange?.(next);
      }}
      onDrawn={ms => (p.keyStream ?? typedKeys.current).addDrawingTime(ms)}
      onDone={finish}
      onFocus={() => {
        typedKeys.current = new TypedKeys(text, !p.keepFocus);
        p.onFocus?.();
      }}
      input={{
        keyboardType: keyboards[kind],
        secureTextEntry: kind === 'password',
        multiline: kind === 'note',
        maxLength: p.maxLength,
        autoCapitalize: upper && isUpperCaseRequired() ? 'characters' : 'none',
      }}
    />
  );
}

export interface NuvNumberInputProps
  extends FieldProps<string | number | null | undefined, string | null>,
    CommonProps {
  decimals?: number;
  /** So many decimals are always shown, further ones only where they aren't 0. */
  minDecimals?: number;
  /** An amount or a price: in "1.500" the point groups the digits, however many decimals it has. */
  isMoney?: boolean;
  /** What the number counts, such as "$": it stands behind one that is only read. */
  unit?: string;
  /** Upper bound; 0 or absent: none. */
  limit?: number;
  /** Lower bound. */
  min?: number;
  maxLength?: number;
  /**
   * For quantities: gets the code that was scanned here. What has a set number of decimals, also 0, is an amount and refuses what
   * can be none; any other number can be a name.
   */
  onCode?: (code: string) => void;
  /** For quantities: asks which number was meant. Undefined: what stood there before. */
  askIntendedNumber?: AskIntendedNumber;
  /** Where "5+3" stands for several numbers: each takes one of those behind the first. */
  onFurtherNumbers?: readonly ((value: string) => void)[];
}

/** No amount has so many digits. */
const MIN_CODE_DIGITS = 12;

/** A code that was scanned into a number, or typed there if it has so many digits, and what stood before it. */
function findCode(
  typedKeys: TypedKeys,
  returnKeyTime: number,
  minDigits: number,
): { code: string; before: string } | undefined {
  const { text } = typedKeys;
  const scanned = typedKeys.surelyScannedCode(returnKeyTime);
  const code = scanned || findScannedCode(text)?.code;
  const isCode = code && (scanned || code.length >= minDigits);
  return isCode ? { code, before: text.slice(0, text.lastIndexOf(code)) } : undefined;
}

const isSameNumber = (a: unknown, b: unknown) =>
  formatForDisplay(a, { decimalMark: ',' }) === formatForDisplay(b, { decimalMark: ',' });

/** Gives decimal text with a point ("1234.5"), null when empty; shows it as the user writes numbers. */
export function NuvNumberInput(p: NuvNumberInputProps) {
  const { decimals, minDecimals, limit, min, isMoney, onFurtherNumbers = [] } = p;
  const rules = { decimals, minDecimals, limit, min, isMoney, decimalMark: decimalMark() };
  const splitSum = (typed: string) => {
    const parts = typed.split('+');
    return parts.length - 1 > onFurtherNumbers.length ? [typed] : parts;
  };
  // What is being typed, and the value it stands for: a value that the form sets meanwhile wins over it.
  const [draft, setDraft] = useState<TypedNumber & { value: unknown; wrong?: string }>();
  const isDraftShown = draft && isSameNumber(draft.value, p.value);
  const text = isDraftShown
    ? draft.text
    : draft
      ? formatForEditing(p.value, rules)
      : formatForDisplay(p.value, rules);
  const wrong = isDraftShown ? draft.wrong : undefined;
  useBlockConfirming(wrong);
  /** The keys, for a code among them, the number that stood here before, and whether it has become another one. */
  const keys = useRef({ typed: new TypedKeys(), before: null as string | null, isNew: false });

  /** What a text comes to, and why it can't be taken. */
  const parseTyping = (typed: TypedNumber) => {
    const parts = splitSum(typed.text);
    const wrong = parts.map(part => findNumberProblem(part, rules)).find(Boolean);
    return { ...typed, value: parseShownNumber(parts[0]!), wrong };
  };

  const applyIntendedNumber = useEffectEvent((value: string | null) => {
    setDraft(now => now && { ...toTypedNumber(value), value });
    p.onChange(value);
    p.onDone?.(value);
  });

  /** The number that was typed before a code counts, and can be typed on. */
  function finish(returnKeyTime: number) {
    const { typed, before, isNew } = keys.current;
    const isAmount = p.decimals !== undefined;
    const scanned =
      p.onCode || isAmount ? findCode(typed, returnKeyTime, p.onCode ? 0 : MIN_CODE_DIGITS) : undefined;
    const now = scanned
      ? parseTyping(applyTyping(toTypedNumber(null), scanned.before, rules))
      : {
          text,
          typedText: isDraftShown ? draft.typedText : '',
          value: parseShownNumber(splitSum(text)[0]!),
          wrong,
        };
    p.onProblemChange?.(now.wrong);
    // What was typed stays, to be mended.
    if (now.wrong && !scanned) return true;
    const [, ...more] = now.wrong ? [] : splitSum(now.text);
    const value = scanned && !now.text ? before : now.value;
    const meanings = p.askIntendedNumber && possibleMeanings(now.typedText, rules);
    keys.current.isNew = false;
    if (scanned || meanings || more.length) {
      const left = now.wrong ? now : toTypedNumber(value);
      keys.current = { typed: new TypedKeys(left.text), before: value, isNew: false };
      setDraft({ ...left, value });
      p.onChange(value);
    }
    if (meanings) p.askIntendedNumber!(meanings, meant => applyIntendedNumber(meant ?? before));
    else if (isNew) p.onDone?.(value);
    for (const [returnKeyTime, part] of more.entries())
      onFurtherNumbers[returnKeyTime]!(parseShownNumber(part) ?? '0');
    if (scanned) runAfterNumberAnswer(() => (p.onCode ?? showCodeRefused)(scanned.code), true);
    return !!scanned;
  }

  return (
    <TextOrInput
      {...p}
      text={text}
      error={wrong ?? p.error}
      placeholder={p.placeholder ?? (p.decimals ? formatForDisplay(0, rules) : undefined)}
      onText={(next, at) => {
        keys.current.typed.applyFieldText(text, next, at);
        const typed = parseTyping(applyTyping(isDraftShown ? draft : { text, typedText: text }, next, rules));
        setDraft(typed);
        // Letters make no other number, but perhaps a code.
        if (!isSameNumber(typed.value, p.value)) {
          keys.current.isNew = true;
          p.onChange(typed.value);
        }
        p.onProblemChange?.(typed.wrong);
      }}
      onDrawn={ms => keys.current.typed.addDrawingTime(ms)}
      onDone={finish}
      onFocus={() => {
        const stored = toTypedNumber(p.value);
        if (!wrong) {
          keys.current = {
            typed: new TypedKeys(stored.text, true),
            before: parseShownNumber(stored.text),
            isNew: false,
          };
          setDraft({ ...stored, value: p.value });
        }
        p.onFocus?.();
      }}
      onLeave={() => !wrong && setDraft(undefined)}
      input={{
        keyboardType: 'decimal-pad',
        inputMode: 'decimal',
        maxLength: p.maxLength ?? 20,
      }}
    />
  );
}

type BodyProps = Omit<FieldProps<unknown>, 'value' | 'onChange' | 'onDone'> &
  CommonProps & {
    text: string;
    unit?: string;
    keyStream?: KeyStream;
    /** `at`: when the key was pressed, however late it is heard. */
    onText: (text: string, at: number) => void;
    /** On a device: how long it took to draw what the last key has changed. */
    onDrawn: (ms: number) => void;
    /** `at`: the return key's time; none where the text was left in another way. True: it ended a scanned code. */
    onDone: (at: number) => unknown;
    onLeave?: () => void;
    input: TextInputProps;
  };

function TextOrInput(p: BodyProps) {
  if (!useContext(ReadOnlyStyle)) return <EditableText {...p} />;
  const text = p.unit && p.text ? `${p.text}\u00a0${p.unit}` : p.text;
  return (
    <FieldShell {...p}>
      <ReadOnlyText text={p.input.secureTextEntry ? '••••' : text} testID={p.testID} />
    </FieldShell>
  );
}

function EditableText(p: BodyProps) {
  const box = useRef<ComponentRef<typeof TextInput>>(null);
  const [focused, setFocused] = useState(false);
  const hasChanged = useRef(false);
  /** No key has come since it was entered. */
  const isUntouched = useRef(false);
  // The latest handlers: finishing can come from a button that knows nothing of this field's last drawing.
  const latest = useRef(p);
  /** When the last key was heard that hasn't been drawn yet. */
  const undrawnKeyAt = useRef<number>(undefined);
  useLayoutEffect(() => {
    latest.current = p;
    if (undrawnKeyAt.current !== undefined) p.onDrawn(performance.now() - undrawnKeyAt.current);
    undrawnKeyAt.current = undefined;
  });
  const [finish] = useState(() => (returnKeyTime = Number.NaN) => {
    // What was typed for a scanner's field came from anywhere.
    if (!hasChanged.current && !latest.current.keyStream) return false;
    hasChanged.current = false;
    editedField.noteFinished();
    return latest.current.onDone(returnKeyTime);
  });
  // A hardware key on a device is only heard of by what it changes.
  const lastKeyTime = useRef(0);
  useEffect(() => () => editedField.leave(finish), [finish]);
  useEffect(() => {
    if (p.keyStream && box.current) registerCodeField(box.current, p.keyStream);
  }, [p.keyStream]);
  useImperativeHandle(p.ref, () => ({
    focus: () => box.current?.focus(),
    blur: () => box.current?.blur(),
  }));
  const id = useId();
  const focusNextField = useNextField(p.readonly ? undefined : p.order, id, () => box.current?.focus());

  const submit = usePressAfterEditing(() => {
    p.onSubmit?.();
    if (!p.keepFocus && !focusNextField?.()) setTimeout(() => box.current?.blur());
  });

  const { multiline, secureTextEntry } = p.input;
  const width = useRef(Number.POSITIVE_INFINITY);
  const [isCut, setIsCut] = useState(false);
  // Kept in place of the width, which would have every field drawn a second time.
  // What is longer than its line can be read in full below it.
  const checkIfCut = () => {
    const isLong =
      !multiline && !secureTextEntry && estimateTextWidth(p.text, fonts.FONTSIZETEXT) > width.current;
    const now = isLong && isTextCut(box.current);
    // A scanner types faster than React finds out by itself that nothing changes, and is then taken for an endless loop.
    if (now !== isCut) setIsCut(now);
  };
  useEffect(checkIfCut, [p.text]);
  const isSingleLine = !multiline && !p.keepFocus;
  useLayoutEffect(() => {
    if (isUntouched.current && isSingleLine && box.current) selectAll(box.current, p.text);
  }, [p.text]);
  return (
    <FieldShell {...p} detail={p.detail || (isCut && !focused ? p.text : undefined)} focused={focused}>
      <View
        style={styles.holder}
        onLayout={({ nativeEvent: { layout } }) => {
          if (!layout.width) return;
          width.current = layout.width - 24;
          checkIfCut();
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
          {...(isSingleLine && selectOnFocusProps)}
          showSoftInputOnFocus={p.showSoftInputOnFocus}
          // What browsers on phones understand.
          inputMode={p.showSoftInputOnFocus === false ? 'none' : p.input.inputMode}
          // The keyboard stays open on the way to the next text: one that closes says that its user has typed all.
          submitBehavior={multiline ? 'newline' : 'submit'}
          // The browser knows the older name only.
          blurOnSubmit={false}
          returnKeyType={multiline ? undefined : focusNextField ? 'next' : 'done'}
          {...pressInProps(p.onPressIn)}
          onKeyPress={event => {
            lastKeyTime.current = event.timeStamp;
          }}
          onChange={event => {
            lastKeyTime.current ||= event.timeStamp;
          }}
          onChangeText={text => {
            isUntouched.current = false;
            hasChanged.current = true;
            const at = keyPressTime(text.slice(-1));
            if (at === undefined && Platform.OS !== 'web') undrawnKeyAt.current = performance.now();
            // What is scanned is led here wherever the focus is.
            if (!p.keepFocus) editedField.noteKey();
            p.onText(text, at ?? lastKeyTime.current);
            lastKeyTime.current = 0;
          }}
          onFocus={event => {
            setFocused(true);
            isUntouched.current = true;
            editedField.enter(finish);
            p.onFocus?.();
            if (isSingleLine) selectTextOnFocus(event);
          }}
          onBlur={() => {
            isUntouched.current = false;
            runAfterPress(() => {
              setFocused(Boolean(box.current?.isFocused()));
              finish();
              editedField.leave(finish);
              latest.current.onLeave?.();
            });
          }}
          onSubmitEditing={event => {
            // Who has scanned into a number goes on in it.
            // The next text can come without a key of its own.
            lastKeyTime.current = 0;
            const at = keyPressTime('\n') ?? event?.timeStamp;
            if (p.keyStream) p.keyStream.pressKey('Enter', at);
            else if (!multiline && finish(at) !== true) submit();
          }}
          style={[styles.input, multiline ? styles.note : OUT_OF_LAYOUT]}
        />
      </View>
    </FieldShell>
  );
}

/** A browser knows better than any estimate whether a line is cut; asking it takes time, so only long ones are. */
const isTextCut = (box: unknown): boolean =>
  Platform.OS !== 'web' ||
  !(box instanceof HTMLElement) ||
  !box.clientWidth ||
  box.scrollWidth > box.clientWidth;

/** In a browser a line that takes no part in the layout around it spares the whole form a new one at each key. */
const OUT_OF_LAYOUT =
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
