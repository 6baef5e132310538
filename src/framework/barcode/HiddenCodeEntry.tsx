import { type Ref, useContext, useEffect, useEffectEvent, useRef } from 'react';
import { Keyboard, Platform, StyleSheet, TextInput, View } from 'react-native';
import { navigation, ScreenIdContext } from '@/core/navigation';
import { openCodePageWith, registerCodePage } from '@/ui/scanner/keyRouting';
import { CodeEntry, type CodeEntryHandle } from './CodeEntry';
import type { LastCode, NextQuantity } from './codeInput';

/**
 * An invisible code field that keeps the focus, for pages on which nothing is scanned: `onCode` gets what is scanned
 * meanwhile. Without `onCode` there is no field. With `next`, digits are a quantity, as in a visible field.
 */
export function HiddenCodeEntry({
  onCode,
  ref,
  next,
  last,
}: {
  onCode?: (code: string, quantity: string) => void;
  ref?: Ref<CodeEntryHandle>;
  next?: NextQuantity;
  last?: LastCode;
}) {
  return onCode ? (
    <View style={outOfSight}>
      <CodeEntry
        ref={ref}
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
 * For a page without a code field, on a screen that has one on another page: the first scanned code calls
 * `openCodePage`, and is entered there.
 */
export function CodePageOpener({ openCodePage }: { openCodePage: () => void }) {
  const screen = useContext(ScreenIdContext);
  const show = useEffectEvent(openCodePage);
  useEffect(() => registerCodePage(screen, () => show()), [screen]);
  const field = useRef<CodeEntryHandle>(null);
  useEffect(() => {
    // Once the keyboard is closed, the hidden field takes the focus back. An iPad also closes it for people who type on
    // a real keyboard: they keep it.
    const typed = Keyboard.addListener('keyboardDidHide', () => {
      const isTyping = Platform.OS === 'ios' && TextInput.State.currentlyFocusedInput();
      if (!isTyping && navigation.currentComponentId() === screen) field.current?.focus?.();
    });
    return () => typed.remove();
  }, [screen]);
  // In a browser all keys are heard, and the focus can stay where it is. A device gives keys only to a field.
  return Platform.OS === 'web' ? null : (
    <HiddenCodeEntry ref={field} onCode={code => openCodePageWith(screen, code)} />
  );
}

/** Out of sight it keeps the focus, so that what is scanned still gets there. */
export const { outOfSight } = StyleSheet.create({
  outOfSight: { position: 'absolute', width: 1, height: 1, overflow: 'hidden' },
});
