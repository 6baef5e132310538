import { type RefObject, useContext, useEffectEvent, useLayoutEffect, useState } from 'react';
import { Platform } from 'react-native';
import { ScreenIdContext, useFrontScreenId } from '@/core/navigation';
import type { TextHandle } from '@/ui/fields/NuvTextInput';
import { addCodeTarget } from './keyRouting';
import { type KeyListener, KeyStream } from './keyStream';

type Focusable = RefObject<Pick<TextHandle, 'focus'> | null>;

/**
 * Gives the field the focus whenever its screen comes to the front, also when it opens. Returns whether that screen is
 * in front now.
 */
export function useFocusInFront(field: Focusable): boolean {
  const isFront = useFrontScreenId() === useContext(ScreenIdContext);
  // In the layout phase, so that it is done before the next key.
  useLayoutEffect(() => {
    if (isFront) field.current?.focus();
  }, [isFront, field]);
  return isFront;
}

/**
 * Makes a field its screen's code field: it gets the focus whenever the screen comes to the front, and `listener` also
 * gets codes that are scanned there while no text field has the focus.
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
 * While `isActive`, makes codes scanned on the screen go into this ordinary text field, which gets the focus for that.
 * `onCode` only gets codes that were scanned before the field was there or while a dialog was open, and
 * `onUnfinishedCode` the first part of a code whose rest goes into the field.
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

/**
 * For a field that both scanners and people use: keeps the keyboard on the screen closed until somebody presses into
 * the field. The caller passes `isKeyboardHidden` and `onPressIn` on to the field.
 */
export function useFocusWithoutKeyboard(
  field: RefObject<TextHandle | null>,
  beginsWithoutKeyboard: boolean,
): {
  isKeyboardHidden: boolean;
  /** Puts the focus into the field, with the keyboard closed. */
  focusForScanner(): void;
  /** Opens the keyboard. In a browser the press does that by itself. */
  onPressIn(): void;
} {
  const [isKeyboardHidden, setQuiet] = useState(beginsWithoutKeyboard);
  return {
    isKeyboardHidden,
    focusForScanner(): void {
      setQuiet(true);
      setTimeout(() => field.current?.focus());
    },
    onPressIn(): void {
      if (!isKeyboardHidden) return;
      setQuiet(false);
      if (Platform.OS === 'web') return;
      field.current?.blur();
      setTimeout(() => field.current?.focus(), 100);
    },
  };
}
