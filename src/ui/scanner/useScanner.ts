import { type RefObject, useContext, useEffectEvent, useLayoutEffect, useState } from 'react';
import { Platform } from 'react-native';
import { ScreenIdContext, useFrontScreenId } from '@/core/navigation';
import type { TextHandle } from '../fields/NuvTextInput';
import { hear } from './hearing';
import { type Hears, KeyStream } from './keyStream';

type Focusable = RefObject<Pick<TextHandle, 'focus'> | null>;

/** The field has the focus whenever its screen is in front. Answers whether it is. */
export function useFrontFocus(field: Focusable): boolean {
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
export function useScanner(field: Focusable, to: Hears, keys: KeyStream): void {
  const screen = useContext(ScreenIdContext);
  const isFront = useFrontFocus(field);
  useLayoutEffect(() => (isFront ? hear({ screen, keys, to }) : undefined), [isFront, screen, to, keys]);
}

/**
 * The same for a field of the usual kind, which gets its keys by itself: `onCode` is told what was scanned before it was there, or
 * under a dialog, and `onBegun` the first half of a code.
 */
export function useStrayKeys(
  field: Focusable,
  isHeard: boolean,
  onCode: (code: string) => void,
  onBegun: (text: string) => void = () => {},
): void {
  const screen = useContext(ScreenIdContext);
  const take = useEffectEvent(onCode);
  const goOn = useEffectEvent(onBegun);
  useLayoutEffect(() => {
    if (!isHeard) return;
    const to: Hears = { typing() {}, typed() {}, scanned: code => take(code) };
    const keys = new KeyStream(to);
    const stop = hear({ screen, keys, to, focus: () => field.current?.focus() });
    const begun = keys.take();
    if (begun) goOn(begun);
    return stop;
  }, [field, isHeard, screen]);
}

/** A field that is for people, too: while a code is awaited, the keyboard on the screen stays down until somebody presses into it. */
export function useQuietFocus(field: RefObject<TextHandle | null>, isQuiet: boolean) {
  const [quiet, setQuiet] = useState(isQuiet);
  return {
    quiet,
    awaitCode(): void {
      setQuiet(true);
      setTimeout(() => field.current?.focus());
    },
    /** On a device the keyboard follows the field's next focus; in a browser this press opens it. */
    onPressIn(): void {
      if (!quiet) return;
      setQuiet(false);
      if (Platform.OS === 'web') return;
      field.current?.blur();
      setTimeout(() => field.current?.focus(), 100);
    },
  };
}
