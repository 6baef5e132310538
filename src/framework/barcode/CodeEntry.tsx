import {
  type ReactNode,
  type Ref,
  type RefObject,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { useObservable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { showRefusal } from '@/ui/scanner/codeHandling';
import { useCodeField } from '@/ui/scanner/useCodeField';
import { askWhichQuantity, CodeInput, type LastScanQuantity } from './codeInput';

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
  /** Shows a field for the quantity. `rest`: it begins empty, which means all that is left. */
  quantity: boolean | 'rest';
  /** Its codes can look like quantities, so the user is asked which he means. */
  readsSerialsOrLots?: boolean;
  /** The typed quantity also holds for the next codes. */
  keepsQuantity?: boolean;
  lastScanQuantity?: LastScanQuantity;
  /** Takes a code with its quantity, "" if it has none. Returns false if the text was no code. */
  onCode: (code: string, quantity: string) => boolean;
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

/**
 * A field for codes from a hand scanner or the keyboard, with one for the quantity beside it. Keeps the focus in the
 * code field.
 */
export function CodeEntry({ ref, quantity, ...p }: Props) {
  const initialQuantity = quantity === 'rest' ? '' : '1';
  const [shownQuantity, setShownQuantity] = useState(initialQuantity);
  // A scanner types faster than React draws, so the quantity to send is read from here.
  const quantityText = useRef(initialQuantity);
  const isQuantityInvalid = useRef(false);
  const [isKeyboardOpen, setKeyboardOpen] = useState(false);
  const field = useRef<TextHandle>(null);

  function setQuantity(text: string) {
    quantityText.current = text;
    setShownQuantity(text);
  }
  const options = {
    lastScanQuantity: p.lastScanQuantity,
    acceptsQuantityPrefix: !!quantity || !!p.lastScanQuantity,
    numberLabel: p.readsSerialsOrLots ? translate._(p.label) : undefined,
    isKeyboardOpen,
    takeCode(code: string, typedQuantity?: string) {
      if (isQuantityInvalid.current) {
        showRefusal(code, 'eklenmedi, önce miktarı düzeltin.');
        return false;
      }
      // Whoever begins in the field for the quantity goes on typing it before the code.
      if (quantityText.current !== initialQuantity && input.isFirstCode && !p.keepsQuantity)
        input.expectQuantityFirst();
      const isTaken = p.onCode(code, typedQuantity ?? (quantity ? quantityText.current : ''));
      if (isTaken && !p.keepsQuantity) setQuantity(initialQuantity);
      field.current?.focus();
      return true;
    },
  };
  const [input] = useState(() => new CodeInput(options));
  useLayoutEffect(() => {
    input.options = options;
  });
  const { keys } = input;
  const code = useObservable(input.fieldText);
  const quantityOwner = useObservable(input.quantityOwner);
  const takeScanned = (text: string) => input.onScanned(text, keys.takeText());
  useImperativeHandle(ref, () => ({
    takeScanned,
    takeTyped: () => keys.finishInput(),
    focus: () => field.current?.focus(),
  }));
  useCodeField(field, input, keys);
  // Text that is still in the field when the page closes is entered, not lost.
  useEffect(() => () => input.close(), [input]);

  return (
    <View style={[styles.entry, p.style]}>
      {quantity ? (
        <NuvQuantityInput
          label="Miktar"
          hideLabel
          decimals={decimalsFor('miktar')}
          minDecimals={0}
          value={shownQuantity}
          placeholder={quantity === 'rest' ? 'Kalan' : undefined}
          onChange={text => setQuantity(text ?? '')}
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
          placeholder={p.placeholder ?? p.label}
          upper={false}
          keepFocus
          showSoftInputOnFocus={isKeyboardOpen}
          maxLength={p.maxLength ?? 64}
          value={code}
          keyStream={keys}
          testID={`${p.testID}-input`}
          style={styles.field}
        />
        {quantityOwner ? (
          <Text style={styles.owner}>
            {translate._(quantityOwner === 'next' ? '× sonraki kod' : '× son okutulan')}
          </Text>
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
  quantity: { width: 72, marginBottom: 0 },
  code: { flexGrow: 1, flexShrink: 1, flexBasis: 100, justifyContent: 'center' },
  field: { marginBottom: 0 },
  // Behind the few digits of a quantity.
  owner: {
    position: 'absolute',
    right: 10,
    fontSize: fonts.FONTSIZESMALLTEXT,
    color: colors.TEXTINFO,
    pointerEvents: 'none',
  },
  buttons: { flexDirection: 'row', gap: 6 },
  button: { minWidth: 46, paddingHorizontal: 4 },
});
