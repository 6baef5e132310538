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
import { refuse } from '@/ui/scanner/read';
import { useScanner } from '@/ui/scanner/useScanner';
import { CodeKeys, type Counted, which } from './codeKeys';

export interface EntryHandle {
  /** A code that the camera has read. */
  take: (code: string) => void;
  /** Takes what was typed and not entered yet: whoever is done has typed it for this. */
  finish: () => void;
  /** The next code is for it. */
  focus?: () => void;
}

interface Props {
  ref?: Ref<EntryHandle>;
  /** Of the code field: what it is called, and what stands in it where that is more exact. */
  label: string;
  placeholder?: string;
  testID: string;
  maxLength?: number;
  /** `rest`: it begins empty, which is as much as is left. */
  quantity: boolean | 'rest';
  /** Its codes are serials or lots: whatever a hand types can be one. */
  ofNumbers?: boolean;
  /** Codes go on counting with the quantity typed last. */
  keepsQuantity?: boolean;
  /** What digits stand for that a hand types after a scan; none: they are a code. */
  counted?: Counted;
  /** False: it was none. */
  onCode: (code: string, quantity: string) => boolean;
  /** In place of the button that takes the typed code. */
  button?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

/** A scanner needs no keyboard on the screen; whoever types opens it. */
export function KeyboardButton(p: {
  field: RefObject<TextHandle | null>;
  shown: boolean;
  onChange: (shown: boolean) => void;
}) {
  return (
    <NuvButton
      icon={p.shown ? 'keyboard' : 'keyboard-off'}
      label={translate._(p.shown ? 'Ekran klavyesini kapat' : 'Ekran klavyesini aç')}
      testID="barkod-input-keyboard"
      color={colors.BUTTONLIGHT}
      textColor={colors.BUTTONDARK}
      style={styles.button}
      onPress={() => {
        // The keyboard follows the field's next focus.
        p.field.current?.blur();
        p.onChange(!p.shown);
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
  const usual = quantity === 'rest' ? '' : '1';
  const [many, setMany] = useState(usual);
  // A scanner types faster than a screen is drawn: what is sent is read from here.
  const count = useRef(usual);
  const isWrong = useRef(false);
  const [isOpen, setIsOpen] = useState(false);
  const field = useRef<TextHandle>(null);

  function type(text: string) {
    count.current = text;
    setMany(text);
  }
  const use = {
    counted: p.counted,
    takesMany: !!quantity || !!p.counted,
    numbers: p.ofNumbers ? translate._(p.label) : undefined,
    isOpen,
    give(code: string) {
      if (isWrong.current) {
        refuse(code, 'eklenmedi, önce miktarı düzeltin.');
        return false;
      }
      const isTaken = p.onCode(code, quantity ? count.current : '');
      if (isTaken && !p.keepsQuantity) type(usual);
      field.current?.focus();
      return true;
    },
  };
  const [entry] = useState(() => new CodeKeys(use));
  useLayoutEffect(() => {
    entry.use = use;
  });
  const { keys } = entry;
  const code = useObservable(entry.shown);
  const take = (text: string) => entry.scanned(text, keys.take());
  useImperativeHandle(ref, () => ({
    take,
    finish: () => keys.end(),
    focus: () => field.current?.focus(),
  }));
  useScanner(field, entry, keys);
  // What stands there when its page is left was typed for it.
  useEffect(() => () => keys.end(), [keys]);

  return (
    <View style={[styles.entry, p.style]}>
      {quantity ? (
        <NuvQuantityInput
          label="Miktar"
          hideLabel
          decimals={decimalsFor('miktar')}
          minDecimals={0}
          value={many}
          placeholder={quantity === 'rest' ? 'Kalan' : undefined}
          onChange={text => type(text ?? '')}
          onProblemChange={reason => {
            isWrong.current = !!reason;
          }}
          onSubmit={() => field.current?.focus()}
          onCode={take}
          askIntendedNumber={which}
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
        showSoftInputOnFocus={isOpen}
        maxLength={p.maxLength ?? 64}
        value={code}
        keyStream={keys}
        testID={`${p.testID}-input`}
        style={styles.code}
      />
      <View style={styles.buttons}>
        <KeyboardButton field={field} shown={isOpen} onChange={setIsOpen} />
        {p.button ?? (
          <NuvButton
            icon="arrow-forward"
            label={translate._('Ekle')}
            testID={`${p.testID}-submit`}
            style={styles.button}
            onPress={() => keys.end(true)}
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
