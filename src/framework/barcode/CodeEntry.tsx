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
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { colors } from '@/core/colors';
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
  /** A code that the camera has read. */
  takeScanned: (code: string) => void;
  /** Takes what was typed and not entered yet: whoever is done has typed it for this. */
  takeTyped: () => void;
  /** The next code is for it. */
  focus?: () => void;
}

interface Props {
  ref?: Ref<CodeEntryHandle>;
  /** Of the code field: what it is called, and what stands in it where that is more exact. */
  label: string;
  placeholder?: string;
  testID: string;
  maxLength?: number;
  /** `rest`: it begins empty, which is as much as is left. */
  quantity: boolean | 'rest';
  /** Its codes are serials or lots: whatever a hand types can be one. */
  readsSerialsOrLots?: boolean;
  /** Codes go on counting with the quantity typed last. */
  keepsQuantity?: boolean;
  /** What digits stand for that a hand types after a scan; none: they are a code. */
  lastScanQuantity?: LastScanQuantity;
  /** False: it was none. */
  onCode: (code: string, quantity: string) => boolean;
  /** In place of the button that takes the typed code. */
  button?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

/** A scanner needs no keyboard on the screen; whoever types opens it. */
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
        // The keyboard follows the field's next focus.
        p.field.current?.blur();
        p.onChange(!p.isKeyboardOpen);
        setTimeout(() => p.field.current?.focus(), 100);
      }}
    />
  );
}

/**
 * Where a hand scanner types. The focus begins in the code field and comes back to it: what is scanned is a code, however
 * much it looks like a quantity.
 */
export function CodeEntry({ ref, quantity, ...p }: Props) {
  const initialQuantity = quantity === 'rest' ? '' : '1';
  const [shownQuantity, setShownQuantity] = useState(initialQuantity);
  // A scanner types faster than a screen is drawn: what is sent is read from here.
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
    takeCode(code: string) {
      if (isQuantityInvalid.current) {
        showRefusal(code, 'eklenmedi, önce miktarı düzeltin.');
        return false;
      }
      const isTaken = p.onCode(code, quantity ? quantityText.current : '');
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
  const takeScanned = (text: string) => input.onScanned(text, keys.takeText());
  useImperativeHandle(ref, () => ({
    takeScanned,
    takeTyped: () => keys.finishInput(),
    focus: () => field.current?.focus(),
  }));
  useCodeField(field, input, keys);
  // What stands there when its page is left was typed for it.
  useEffect(() => () => keys.finishInput(), [keys]);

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
        style={styles.code}
      />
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
  // In a dialog on a small phone the buttons go below: a code wants to be read.
  entry: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
  quantity: { width: 72, marginBottom: 0 },
  code: { flexGrow: 1, flexShrink: 1, flexBasis: 100, marginBottom: 0 },
  buttons: { flexDirection: 'row', gap: 6 },
  button: { minWidth: 46, paddingHorizontal: 4 },
});
