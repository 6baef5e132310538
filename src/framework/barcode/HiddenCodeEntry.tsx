import { type Ref, useContext, useEffect, useEffectEvent, useRef } from 'react';
import { Keyboard, Platform, StyleSheet, TextInput, View } from 'react-native';
import { navigation, ScreenIdContext } from '@/core/navigation';
import { openCodePageWith, registerCodePage } from '@/ui/scanner/keyRouting';
import { CodeEntry, type CodeEntryHandle } from './CodeEntry';

/** Takes codes while a page asks about the one before: they are for whoever has opened it, and wait there for their turn. */
export function HiddenCodeEntry({
  onCode,
  ref,
}: {
  onCode?: (code: string) => void;
  ref?: Ref<CodeEntryHandle>;
}) {
  return onCode ? (
    <View style={outOfSight}>
      <CodeEntry
        ref={ref}
        label="Barkod"
        testID="sonraki"
        quantity={false}
        onCode={code => {
          onCode(code);
          return true;
        }}
      />
    </View>
  ) : null;
}

/** On a page without a field for codes: the first one leads to the page that has it, and goes in there. */
export function CodePageOpener({ openCodePage }: { openCodePage: () => void }) {
  const screen = useContext(ScreenIdContext);
  const show = useEffectEvent(openCodePage);
  useEffect(() => registerCodePage(screen, () => show()), [screen]);
  const field = useRef<CodeEntryHandle>(null);
  useEffect(() => {
    // Who has closed the keyboard has typed what he wanted to. An iPad also hides it from those who type on a real one.
    const typed = Keyboard.addListener('keyboardDidHide', () => {
      const isTyping = Platform.OS === 'ios' && TextInput.State.currentlyFocusedInput();
      if (!isTyping && navigation.currentComponentId() === screen) field.current?.focus?.();
    });
    return () => typed.remove();
  }, [screen]);
  // A browser hears the keys wherever they go, and leaves the focus where somebody types. A device gives them to a field only.
  return Platform.OS === 'web' ? null : (
    <HiddenCodeEntry ref={field} onCode={code => openCodePageWith(screen, code)} />
  );
}

/** Out of sight it keeps the focus, so that what is scanned still gets there. */
export const { outOfSight } = StyleSheet.create({
  outOfSight: { position: 'absolute', width: 1, height: 1, overflow: 'hidden' },
});
