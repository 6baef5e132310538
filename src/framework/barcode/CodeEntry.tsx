import {
  type ReactNode,
  type Ref,
  type RefObject,
  useContext,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Pressable, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { ScreenIdContext } from '@/core/navigation';
import { formatNumber } from '@/core/numbers';
import { Observable, useObservable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { keepFocusProps } from '@/ui/fields/afterPress';
import { type AskIntendedNumber, askIntendedQuantity } from '@/ui/fields/askIntendedQuantity';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { showRefusal } from '@/ui/scanner/codeHandling';
import { askBeforeLeaving } from '@/ui/scanner/keyRouting';
import { useCodeField } from '@/ui/scanner/useCodeField';
import { CodeInput } from './codeInput';
import { rememberAsConfirmed } from './largeQuantities';
import type { LastCode, NextQuantity } from './numberOwner';
import { tellLostInput } from './waitingInput';

export interface CodeEntryHandle {
  /** Takes a code that was read elsewhere, such as by the camera. */
  takeScanned: (code: string) => void;
  /** Takes what stands typed in the field, as if it had been entered. */
  takeTyped: () => void;
  /** Puts the focus into the code field. */
  focus?: () => void;
}

interface Props {
  ref?: Ref<CodeEntryHandle>;
  /** Name of the code field. `placeholder` is shown in it, if given. */
  label: string;
  placeholder?: string;
  testID: string;
  maxLength?: number;
  /** The quantity typed for the next code. Without it the codes never have one. */
  next?: NextQuantity;
  /**
   * How the codes get their quantity. `field`: in a field, or typed before or after them. `rest`: so, too, and without it
   * they get all that is left. `typed`: only typed; the field is there as long as a quantity waits. Undefined: they have
   * none.
   */
  quantity?: 'field' | 'rest' | 'typed';
  /** Its codes can look like quantities, so the user is asked which he means. */
  readsSerialsOrLots?: boolean;
  /** Its codes can have one or two digits. */
  hasShortCodes?: boolean;
  /** The typed quantity also holds for the next codes. */
  keepsQuantity?: boolean;
  /** Takes the numbers that are typed after a code. */
  last?: LastCode;
  /** The last code's serial or lot is due, so a number can only be its quantity. */
  isLastInHand?: boolean;
  /**
   * Takes a code with its quantity, "" if it has none. Returns false if the text was no code. `serialOrLot`: S or L if the
   * user has called the code a serial or lot although barcodes are read.
   */
  onCode: (code: string, quantity: string, serialOrLot?: string) => boolean;
  /** Replaces the button that takes the typed code. */
  button?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

/** Opens or closes the keyboard on the screen for a code field, which hand scanners don't need. */
export function KeyboardButton(p: {
  field: RefObject<TextHandle | null>;
  isKeyboardOpen: boolean;
  onChange: (shown: boolean) => void;
}) {
  return (
    <NuvButton
      icon={p.isKeyboardOpen ? 'keyboard' : 'keyboard-off'}
      label={translate._(p.isKeyboardOpen ? 'Ekran klavyesini kapat' : 'Ekran klavyesini aç')}
      testID="barkod-input-keyboard"
      color={colors.BUTTONLIGHT}
      textColor={colors.BUTTONDARK}
      style={styles.button}
      onPress={() => {
        // The keyboard opens or closes only when the field gets the focus again.
        p.field.current?.blur();
        p.onChange(!p.isKeyboardOpen);
        setTimeout(() => p.field.current?.focus(), 100);
      }}
    />
  );
}

const OWNER_TEXTS = { last: 'son okutulan için', next: 'sonraki kod için', ask: 'hangi kod için?' } as const;

/** Does the same as `askIntendedQuantity`. A quantity that the user chooses isn't questioned for its size any more. */
const askWhichQuantity: AskIntendedNumber = (meanings, use) =>
  askIntendedQuantity(meanings, meant => {
    rememberAsConfirmed(meant);
    use(meant);
  });

/** What stands in the field for the quantity if nobody has entered one. */
const QUANTITY_PLACEHOLDERS = { field: '1', rest: 'Kalan', typed: '' } as const;

/** What a code field without quantities uses in place of a record's. */
const NO_QUANTITY = new Observable('');

/**
 * A field for codes from a hand scanner or the keyboard, with one for the next code's quantity beside it. Keeps the
 * focus in the code field.
 */
export function CodeEntry({ ref, next, quantity, ...p }: Props) {
  const waitingQuantity = useObservable(next?.value ?? NO_QUANTITY);
  const isQuantityInvalid = useRef(false);
  /** Whether the quantity that is being typed in its field is a new one. */
  const isNewQuantity = useRef<boolean>(undefined);
  const [isKeyboardOpen, setKeyboardOpen] = useState(false);
  const field = useRef<TextHandle>(null);
  const screen = useContext(ScreenIdContext);
  const options = {
    screen,
    last: p.last,
    isLastInHand: p.isLastInHand,
    next,
    takesQuantity: !!quantity,
    keepsQuantity: p.keepsQuantity,
    numberLabel: p.readsSerialsOrLots || p.hasShortCodes ? translate._(p.label) : undefined,
    hasShortCodes: p.hasShortCodes,
    isKeyboardOpen,
    takeCode(code: string, codeQuantity: string, serialOrLot?: string) {
      if (isQuantityInvalid.current) {
        showRefusal(code, 'eklenmedi, önce miktarı düzeltin.');
        return false;
      }
      const isTaken = p.onCode(code, codeQuantity, serialOrLot);
      field.current?.focus();
      return isTaken;
    },
  };
  const [input] = useState(() => new CodeInput(options));
  useLayoutEffect(() => {
    input.options = options;
  });
  const { keys } = input;
  const code = useObservable(input.fieldText);
  const unclearText = useObservable(input.unclearText);
  const numberOwner = useObservable(input.numberOwner);
  // In all other cases there is nothing to choose.
  const canSwitchOwner = p.last?.lastCodeState === 'open' && !!quantity;
  const takeScanned = (text: string) => input.onScanned(text, keys.takeText());
  useImperativeHandle(ref, () => ({
    takeScanned,
    takeTyped: () => keys.finishInput(),
    focus: () => field.current?.focus(),
  }));
  useCodeField(field, input, keys);
  // Text that is still in the field when the page closes is entered, not lost.
  useEffect(() => () => input.close(), [input]);
  useEffect(() => void tellLostInput(), []);
  // Digits that were typed on the keyboard on the screen can be a number once that is closed.
  useEffect(() => {
    if (!isKeyboardOpen) input.onTyping(keys.text, true);
  }, [input, keys, isKeyboardOpen]);
  useEffect(() => {
    if (!next) return;
    const stopAsking = askBeforeLeaving(next, screen, goesOn => input.numbers.askAboutNextQuantity(goesOn));
    // The user can also save on a page without this field.
    return () => void (next.value.get() || stopAsking());
  }, [input, next, screen]);

  return (
    <View style={[styles.entry, p.style]}>
      {next && (quantity === 'field' || quantity === 'rest' || waitingQuantity) ? (
        <NuvQuantityInput
          label="Miktar"
          hideLabel
          decimals={decimalsFor('miktar')}
          minDecimals={0}
          value={waitingQuantity}
          placeholder={QUANTITY_PLACEHOLDERS[quantity ?? 'typed']}
          onChange={text => {
            // Whoever changes a number that waits for the next code goes on doing that.
            isNewQuantity.current ??= !next.value.get();
            next.value.set(text ?? '');
          }}
          onDone={() => {
            if (isNewQuantity.current) input.takeEnteredQuantity();
            isNewQuantity.current = undefined;
          }}
          onProblemChange={reason => {
            isQuantityInvalid.current = !!reason;
          }}
          onSubmit={() => field.current?.focus()}
          onCode={takeScanned}
          askIntendedNumber={askWhichQuantity}
          style={styles.quantity}
        />
      ) : null}
      <View style={styles.code}>
        <NuvTextInput
          ref={field}
          label={p.label}
          hideLabel
          placeholder={
            unclearText
              ? `${unclearText} …`
              : waitingQuantity && quantity === 'typed'
                ? `${formatNumber(waitingQuantity)} × ${translate._(p.label)}`
                : (p.placeholder ?? p.label)
          }
          upper={false}
          keepFocus
          showSoftInputOnFocus={isKeyboardOpen}
          maxLength={p.maxLength ?? 64}
          value={code}
          keyStream={keys}
          testID={`${p.testID}-input`}
          style={styles.field}
        />
        {numberOwner ? (
          <Pressable
            role={canSwitchOwner ? 'button' : undefined}
            disabled={!canSwitchOwner}
            onPress={() => input.switchOwner()}
            style={styles.owner}
            {...keepFocusProps}
          >
            <Text style={styles.ownerText}>{translate._(OWNER_TEXTS[numberOwner])}</Text>
          </Pressable>
        ) : null}
      </View>
      <View style={styles.buttons}>
        <KeyboardButton field={field} isKeyboardOpen={isKeyboardOpen} onChange={setKeyboardOpen} />
        {p.button ?? (
          <NuvButton
            icon="arrow-forward"
            label={translate._('Ekle')}
            testID={`${p.testID}-submit`}
            style={styles.button}
            onPress={() => keys.finishInput(true)}
          />
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  // In a dialog on a small phone the buttons go below, so that the code can be read.
  entry: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
  quantity: { width: 80, marginBottom: 0 },
  code: { flexGrow: 1, flexShrink: 1, flexBasis: 100, justifyContent: 'center' },
  field: { marginBottom: 0 },
  // Behind the few digits of a quantity.
  owner: { position: 'absolute', right: 0, height: '100%', paddingHorizontal: 10, justifyContent: 'center' },
  ownerText: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTINFO },
  buttons: { flexDirection: 'row', gap: 6 },
  button: { minWidth: 46, paddingHorizontal: 4 },
});
