import { type ReactNode, type Ref, type RefObject, useImperativeHandle, useRef, useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { useScannerFocus } from '@/ui/scanner/useScannerFocus';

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
  quantity: boolean;
  /** Codes go on counting with the quantity typed last. */
  keepsQuantity?: boolean;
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
  const [code, setCode] = useState('');
  const [count, setCount] = useState('1');
  const [keyboard, setKeyboard] = useState(false);
  const codeField = useRef<TextHandle>(null);
  // A scanner types faster than a screen is drawn: what is sent is read from here.
  const typed = useRef({ code: '', count: '1' });

  function type(change: Partial<{ code: string; count: string }>) {
    Object.assign(typed.current, change);
    setCode(typed.current.code);
    setCount(typed.current.count);
  }

  function take(text: string) {
    const isTaken = p.onCode(text, quantity ? typed.current.count : '1');
    type({ code: '', count: isTaken && !p.keepsQuantity ? '1' : typed.current.count });
    codeField.current?.focus();
  }
  const finish = () => {
    if (typed.current.code.trim()) take(typed.current.code);
  };
  useImperativeHandle(ref, () => ({ take, finish, focus: () => codeField.current?.focus() }));
  useScannerFocus(codeField, keys => {
    const codes = keys.split('\n');
    const begun = codes.pop()!;
    codes.forEach(take);
    if (!begun) return;
    type({ code: begun });
    codeField.current?.focus();
  });

  return (
    <View style={[styles.entry, p.style]}>
      {quantity ? (
        <NuvQuantityInput
          label="Miktar"
          hideLabel
          value={count}
          onChange={text => type({ count: text ?? '' })}
          onSubmit={() => codeField.current?.focus()}
          onCode={take}
          style={styles.quantity}
        />
      ) : null}
      <NuvTextInput
        ref={codeField}
        label={p.label}
        hideLabel
        placeholder={p.placeholder ?? p.label}
        upper={false}
        keepFocus
        showSoftInputOnFocus={keyboard}
        maxLength={p.maxLength ?? 64}
        value={code}
        onChange={text => type({ code: text ?? '' })}
        onSubmit={() => take(typed.current.code)}
        testID={`${p.testID}-input`}
        style={styles.code}
      />
      <View style={styles.buttons}>
        <KeyboardButton field={codeField} shown={keyboard} onChange={setKeyboard} />
        {p.button ?? (
          <NuvButton
            icon="arrow-forward"
            label={translate._('Ekle')}
            testID={`${p.testID}-submit`}
            style={styles.button}
            onPress={() => take(typed.current.code)}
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
