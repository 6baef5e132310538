import {
  type Ref,
  useContext,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import { Keyboard, Platform, StyleSheet, TextInput, View } from 'react-native';
import { navigation, ScreenIdContext } from '@/core/navigation';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { holdInputFor, holdInputForScreenBelow, registerCodePage } from '@/ui/scanner/keyRouting';
import { type KeyListener, KeyStream } from '@/ui/scanner/keyStream';
import { useCodeField } from '@/ui/scanner/useCodeField';
import { CodeEntry } from './CodeEntry';
import type { LastCode, NextQuantity } from './numberOwner';

/**
 * An invisible code field that keeps the focus, for pages on which nothing is scanned: `onCode` gets what is scanned
 * meanwhile. Without `onCode` there is no field. With `next`, digits are a quantity, as in a visible field.
 */
export function HiddenCodeEntry({
  onCode,
  next,
  last,
}: {
  onCode?: (code: string, quantity: string) => void;
  next?: NextQuantity;
  last?: LastCode;
}) {
  return onCode ? (
    <View style={outOfSight}>
      <CodeEntry
        label="Barkod"
        testID="sonraki"
        next={next}
        quantity={next && 'typed'}
        last={last}
        onCode={(code, quantity) => {
          onCode(code, quantity);
          return true;
        }}
      />
    </View>
  ) : null;
}

/**
 * An invisible field for devices, where only fields get keys. What is scanned and typed there waits for the code field of
 * `screen`, whose page is opened for a code.
 */
function WaitingInputField({ ref, screen }: { ref?: Ref<TextHandle>; screen: string | undefined }) {
  const ownRef = useRef<TextHandle>(null);
  const [text, setText] = useState('');
  const [listener] = useState<KeyListener>(() => ({
    onTyping: setText,
    onTyped(...typed) {
      setText('');
      holdInputFor(screen).onTyped(...typed);
    },
    onScanned(...scan) {
      setText('');
      holdInputFor(screen).onScanned(...scan);
    },
  }));
  const [keys] = useState(() => new KeyStream(listener));
  useImperativeHandle(ref, () => ownRef.current!);
  useCodeField(ownRef, listener, keys);
  useEffect(() => () => keys.finishInput(), [keys]);
  return (
    <View style={outOfSight}>
      <NuvTextInput
        ref={ownRef}
        label="Barkod"
        hideLabel
        upper={false}
        keepFocus
        showSoftInputOnFocus={false}
        value={text}
        keyStream={keys}
        testID="sonraki-input"
      />
    </View>
  );
}

/**
 * For a page without a code field, on a screen that has one on another page: the first scanned code or typed number
 * calls `openCodePage`, and is entered there.
 */
export function CodePageOpener({ openCodePage }: { openCodePage: () => void }) {
  const screen = useContext(ScreenIdContext);
  const show = useEffectEvent(openCodePage);
  useEffect(() => registerCodePage(screen, () => show()), [screen]);
  const field = useRef<TextHandle>(null);
  useEffect(() => {
    // Once the keyboard is closed, the hidden field takes the focus back. An iPad also closes it for people who type on
    // a real keyboard: they keep it.
    const typed = Keyboard.addListener('keyboardDidHide', () => {
      const isTyping = Platform.OS === 'ios' && TextInput.State.currentlyFocusedInput();
      if (!isTyping && navigation.currentComponentId() === screen) field.current?.focus();
    });
    return () => typed.remove();
  }, [screen]);
  // In a browser all keys are heard, and the focus can stay where it is.
  return Platform.OS === 'web' ? null : <WaitingInputField ref={field} screen={screen} />;
}

/**
 * For a page that is being saved, and closes then: what is scanned and typed on it meanwhile waits for the screen below,
 * and counts there as if it had been open.
 */
export function InputForScreenBelow() {
  const screen = useContext(ScreenIdContext)!;
  useEffect(() => holdInputForScreenBelow(screen), [screen]);
  return Platform.OS === 'web' ? null : <WaitingInputField screen={navigation.screenBelow(screen)} />;
}

/** Out of sight it keeps the focus, so that what is scanned still gets there. */
export const { outOfSight } = StyleSheet.create({
  outOfSight: { position: 'absolute', width: 1, height: 1, overflow: 'hidden' },
});
