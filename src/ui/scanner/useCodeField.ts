import { type RefObject, useContext, useEffectEvent, useLayoutEffect, useState } from 'react';
import { Platform } from 'react-native';
import { ScreenIdContext, useFrontScreenId } from '@/core/navigation';
import type { TextHandle } from '@/ui/fields/NuvTextInput';
import { addCodeTarget } from './keyRouting';
import { type KeyListener, KeyStream } from './keyStream';

type Focusable = RefObject<Pick<TextHandle, 'focus'> | null>;

/** The field has the focus whenever its screen is in front. Answers whether it is. */
export function useFocusInFront(field: Focusable): boolean {
  const isFront = useFrontScreenId() === useContext(ScreenIdContext);
  // Before the next key comes.
  useLayoutEffect(() => {
    if (isFront) field.current?.focus();
  }, [isFront, field]);
  return isFront;
}

/**
 * A scanner types into whatever has the focus. The field where codes belong takes it when its screen comes to the front, and gets
 * what is typed in no text at all, also before it was there.
 */
export function useCodeField(field: Focusable, listener: KeyListener, keys: KeyStream): void {
  const screen = useContext(ScreenIdContext);
  const isFront = useFocusInFront(field);
  useLayoutEffect(
    () => (isFront ? addCodeTarget({ screen, keys, listener }) : undefined),
    [isFront, screen, listener, keys],
  );
}

/**
 * The same for a field of the usual kind, which gets its keys by itself: `onCode` is told what was scanned before it was there, or
 * under a dialog, and `onBegun` the first half of a code.
 */
export function useCodesForOrdinaryField(
  field: Focusable,
  isActive: boolean,
  onCode: (code: string) => void,
  onUnfinishedCode: (text: string) => void = () => {},
): void {
  const screen = useContext(ScreenIdContext);
  const take = useEffectEvent(onCode);
  const goOn = useEffectEvent(onUnfinishedCode);
  useLayoutEffect(() => {
    if (!isActive) return;
    const listener: KeyListener = { onTyping() {}, onTyped() {}, onScanned: code => take(code) };
    const keys = new KeyStream(listener);
    const stop = addCodeTarget({ screen, keys, listener, focus: () => field.current?.focus() });
    const unfinishedCode = keys.takeText();
    if (unfinishedCode) goOn(unfinishedCode);
    return stop;
  }, [field, isActive, screen]);
}

/** A field that is for people, too: while a code is awaited, the keyboard on the screen stays down until somebody presses into it. */
export function useFocusWithoutKeyboard(field: RefObject<TextHandle | null>, beginsWithoutKeyboard: boolean) {
  const [isKeyboardHidden, setQuiet] = useState(beginsWithoutKeyboard);
  return {
    quiet: isKeyboardHidden,
    focusForScanner(): void {
      setQuiet(true);
      setTimeout(() => field.current?.focus());
    },
    /** On a device the keyboard follows the field's next focus; in a browser this press opens it. */
    onPressIn(): void {
      if (!isKeyboardHidden) return;
      setQuiet(false);
      if (Platform.OS === 'web') return;
      field.current?.blur();
      setTimeout(() => field.current?.focus(), 100);
    },
  };
}
