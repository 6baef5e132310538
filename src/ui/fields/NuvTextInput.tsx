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
  Text,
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
import { keyPressTime, watchEmptyBackspace } from '@/platform/keyPressTime';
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
  type NumberRules,
  parseShownNumber,
  possibleMeanings,
  type TypedNumber,
  toTypedNumber,
} from './numberTyping';
import { selectAll, selectOnFocusProps, selectTextOnFocus } from './selectOnFocus';
import { usePressAfterEditing } from './usePressAfterEditing';

/** 'digits' is for numbers that aren't quantities, such as a tax number. */
export type TextKind = 'text' | 'note' | 'phone' | 'email' | 'digits' | 'password';

export interface TextHandle {
  focus: () => void;
  blur: () => void;
}

interface CommonProps {
  ref?: Ref<TextHandle>;
  actions?: FieldAction[];
  /** Place in the form: the return key goes on to the next input that can be edited (see `FieldChain`). */
  order?: number;
  /** Called after the return key, which also ends a scanner's code. */
  onSubmit?: () => void;
  /** Keeps the focus after the return key, for one scan after another. */
  keepFocus?: boolean;
  /** False: the focus opens no keyboard on the screen, for hardware scanners. */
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
  /**
   * Receives a code that is scanned into the field; the text before it stays. Without `onCode` the code is text, too.
   */
  onCode?: (code: string) => void;
  /** Receives all that is typed here, and tells scanned codes from typed text. `onDone` isn't called then. */
  keyStream?: KeyStream;
  kind?: TextKind;
  maxLength?: number;
  /** False: the text keeps its small letters even if the company wants capitals. */
  upper?: boolean;
}

const keyboards: Partial<Record<TextKind, KeyboardTypeOptions>> = {
  phone: 'phone-pad',
  digits: 'number-pad',
  email: 'email-address',
};

/** Returns whether the company wants capitals in all its texts. */
const isUpperCaseRequired = () => isYes(parameter('sis.sistem.herzamanbuyukharf'));

const INVALID_EMAIL = 'Hatalı E-mail Formatı';

/**
 * An input for text. `onDone` gets the text in capitals if the company wants that. An e-mail address that is invalid is
 * marked when the user leaves it, and `onProblemChange` is called in place of `onDone`.
 */
export function NuvTextInput(p: NuvTextInputProps) {
  const { kind = 'text', upper = kind === 'text' || kind === 'note' } = p;
  const [showsInvalidEmail, setShowsInvalidEmail] = useState(false);
  const text = p.value ?? '';
  const typedKeys = useRef(new TypedKeys());

  const isInvalidEmail = kind === 'email' && text.trim() !== '' && !isValidEmailFormat(text);

  /**
   * Reports the text when the user is through with it, or shows why it is invalid. Takes a scanned code out of it for
   * `onCode`, and returns true then, as the focus must stay.
   */
  function finish(returnKeyTime: number) {
    if (p.keyStream) return p.keyStream.leaveField();
    const scannedCode = typedKeys.current.surelyScannedCode(returnKeyTime);
    if (p.onCode && scannedCode) {
      const textBefore = typedKeys.current.typedByHand;
      typedKeys.current = new TypedKeys(textBefore);
      p.onChange?.(textBefore);
      p.onCode(scannedCode);
      return true;
    }
    setShowsInvalidEmail(isInvalidEmail);
    p.onProblemChange?.(isInvalidEmail ? INVALID_EMAIL : undefined);
    // The typed text stays, so that the user can correct it.
    if (isInvalidEmail) return infoPanel.updatePanel(INVALID_EMAIL, 'Error');
    const finalText = upper && isUpperCaseRequired() ? turkishToUpperCase(text) : text;
    if (finalText !== text) p.onChange?.(finalText);
    p.onDone?.(finalText, scannedCode === text);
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
    CommonProps,
    Omit<NumberRules, 'decimalMark'> {
  /** Shown behind the number, such as "$". */
  unit?: string;
  maxLength?: number;
  /**
   * Receives a code that is scanned into the field; the number before it stays. Without `onCode`, a field with
   * `decimals` refuses codes, and any other one takes them as its number.
   */
  onCode?: (code: string) => void;
  /** Called when the text can mean two quantities. The number before comes back if there is no answer. */
  askIntendedNumber?: AskIntendedNumber;
  /**
   * Lets the user type several numbers, such as "5+3". The first one is the value of this field; each function gets one
   * of the others.
   */
  onFurtherNumbers?: readonly ((value: string) => void)[];
}

/** A typed number with so many digits is a code, not an amount. */
const MIN_CODE_DIGITS = 12;

/**
 * Returns the code that was scanned into a number field, or typed there with at least `minDigits` digits, and the text
 * before it, which may be the number. Undefined if there is none. Changes nothing in the field.
 */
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

/**
 * An input for numbers. Reports text with a decimal point ("1234.5"), or null when it is empty; shows the number as the
 * user writes it.
 */
export function NuvNumberInput(p: NuvNumberInputProps) {
  const { decimals, minDecimals, limit, min, isMoney, onFurtherNumbers = [] } = p;
  const rules = { decimals, minDecimals, limit, min, isMoney, decimalMark: decimalMark() };
  /** Returns the numbers of "5+3"; the whole text as one if fewer are allowed. */
  const splitSum = (typed: string) => {
    const parts = typed.split('+');
    return parts.length - 1 > onFurtherNumbers.length ? [typed] : parts;
  };
  // The typed text and its value. If the form sets another value meanwhile, that one is shown.
  const [draft, setDraft] = useState<TypedNumber & { value: unknown; wrong?: string }>();
  const isDraftShown = draft && isSameNumber(draft.value, p.value);
  const text = isDraftShown
    ? draft.text
    : draft
      ? formatForEditing(p.value, rules)
      : formatForDisplay(p.value, rules);
  const wrong = isDraftShown ? draft.wrong : undefined;
  useBlockConfirming(wrong);
  /** The typed keys, to find a code in them; the number before; and whether the number has changed. */
  const keys = useRef({ typed: new TypedKeys(), before: null as string | null, isNew: false });

  /** Adds the value of the first number, and the problem if one of them is invalid. */
  const parseTyping = (typed: TypedNumber) => {
    const parts = splitSum(typed.text);
    const wrong = parts.map(part => findNumberProblem(part, rules)).find(Boolean);
    return { ...typed, value: parseShownNumber(parts[0]!), wrong };
  };

  /** Shows and reports the number that the user meant. */
  const applyIntendedNumber = useEffectEvent((value: string | null) => {
    setDraft(now => now && { ...toTypedNumber(value), value });
    p.onChange(value);
    p.onDone?.(value);
  });

  /**
   * Reports the number when the user is through with it. Takes a scanned code out of it and passes that on. Returns
   * true if the focus must stay, after a code or an invalid number.
   */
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
    // The typed text stays, so that the user can correct it.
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
    for (const [index, part] of more.entries()) onFurtherNumbers[index]!(parseShownNumber(part) ?? '0');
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
        // Letters don't change the number, but may belong to a code.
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
    /** `at`: when the key was pressed, which can be earlier than the call. */
    onText: (text: string, at: number) => void;
    /** Called on a device with the time that it took to draw the last change. */
    onDrawn: (ms: number) => void;
    /**
     * Called when the user is through with the text. `at`: when he pressed the return key, NaN if he left in another
     * way. Returns true if the focus must stay.
     */
    onDone: (at: number) => unknown;
    onLeave?: () => void;
    input: TextInputProps;
  };

/** Draws plain text inside a `ReadOnlyStyle`, otherwise an input. */
function TextOrInput(p: BodyProps) {
  if (!useContext(ReadOnlyStyle)) return <EditableText {...p} />;
  const text = p.unit && p.text ? `${p.text}\u00a0${p.unit}` : p.text;
  return (
    <FieldShell {...p}>
      <ReadOnlyText text={p.input.secureTextEntry ? '••••' : text} testID={p.testID} />
    </FieldShell>
  );
}

/** Draws the input. Calls `onDone` when the user leaves it, presses the return key, or presses a button. */
function EditableText(p: BodyProps) {
  const box = useRef<ComponentRef<typeof TextInput>>(null);
  const [focused, setFocused] = useState(false);
  const hasChanged = useRef(false);
  /** No key was typed since the input got the focus. */
  const isUntouched = useRef(false);
  // A button can call `finish` of an earlier drawing, which needs the latest handlers.
  const latest = useRef(p);
  /** When the last key came whose change isn't drawn yet. */
  const undrawnKeyAt = useRef<number>(undefined);
  useLayoutEffect(() => {
    latest.current = p;
    if (undrawnKeyAt.current !== undefined) p.onDrawn(performance.now() - undrawnKeyAt.current);
    undrawnKeyAt.current = undefined;
  });
  const [finish] = useState(() => (returnKeyTime = Number.NaN) => {
    // The key stream also gets keys that were pressed outside this input.
    if (!hasChanged.current && !latest.current.keyStream) return false;
    hasChanged.current = false;
    editedField.noteFinished();
    return latest.current.onDone(returnKeyTime);
  });
  // Time of the last key. On a device a hardware key is only noticed by the change that it makes.
  const lastKeyTime = useRef(0);
  useEffect(() => () => editedField.leave(finish), [finish]);
  const { keyStream } = p;
  useEffect(() => {
    if (!keyStream || !box.current) return undefined;
    registerCodeField(box.current, keyStream);
    return watchEmptyBackspace(() => {
      if (box.current?.isFocused()) keyStream.pressKey('Backspace', performance.now());
    });
  }, [keyStream]);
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
  /**
   * Notes whether the text is longer than its line; then it is shown in full below the input. The width itself isn't a
   * state, because each input would be drawn twice.
   */
  const checkIfCut = () => {
    const isLong =
      !multiline && !secureTextEntry && estimateTextWidth(p.text, fonts.FONTSIZETEXT) > width.current;
    const now = isLong && isTextCut(box.current);
    // Only called for a change: a scanner types so fast that React would take repeated calls for an endless loop.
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
          // Not where codes are scanned: the focus can come back in the middle of a code, whose next key would replace the others.
          {...(isSingleLine && selectOnFocusProps)}
          showSoftInputOnFocus={p.showSoftInputOnFocus}
          // Browsers on phones know `inputMode` only.
          inputMode={p.showSoftInputOnFocus === false ? 'none' : p.input.inputMode}
          // The keyboard stays open on the way to the next input.
          submitBehavior={multiline ? 'newline' : 'submit'}
          // Browsers know this older name only.
          blurOnSubmit={false}
          returnKeyType={multiline ? undefined : focusNextField ? 'next' : 'done'}
          {...pressInProps(p.onPressIn)}
          onKeyPress={event => {
            lastKeyTime.current = event.timeStamp;
            // It changes nothing, so the field wouldn't tell.
            if (event.nativeEvent.key === 'Backspace' && !p.text)
              p.keyStream?.pressKey('Backspace', event.timeStamp);
          }}
          onChange={event => {
            lastKeyTime.current ||= event.timeStamp;
          }}
          onChangeText={text => {
            isUntouched.current = false;
            hasChanged.current = true;
            const at = keyPressTime(text.slice(-1));
            if (at === undefined && Platform.OS !== 'web') undrawnKeyAt.current = performance.now();
            // An input for scans also gets codes while the user does something else.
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
            // The next change can come without a key.
            lastKeyTime.current = 0;
            const at = keyPressTime('\n') ?? event?.timeStamp;
            if (p.keyStream) p.keyStream.pressKey('Enter', at);
            else if (!multiline && finish(at) !== true) submit();
          }}
          style={[styles.input, multiline ? styles.note : OUT_OF_LAYOUT]}
        />
      </View>
      {p.unit ? <Text style={styles.unit}>{p.unit}</Text> : null}
    </FieldShell>
  );
}

/** Returns whether a browser cuts off the text of an input. Always true on a device, which can't tell. */
const isTextCut = (box: unknown): boolean =>
  Platform.OS !== 'web' ||
  !(box instanceof HTMLElement) ||
  !box.clientWidth ||
  box.scrollWidth > box.clientWidth;

/** Keeps a browser from a new layout of the whole form at each key. */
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
  unit: { paddingRight: 12, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTINPUTTEXT },
  note: { minHeight: 96, paddingTop: 12, textAlignVertical: 'top' },
});
