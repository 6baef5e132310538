import { type RefObject, useContext, useEffectEvent, useLayoutEffect, useState } from 'react';
import { Platform } from 'react-native';
import { navigation, ScreenId, useFrontScreen } from '@/core/navigation';
import { WRITES } from '../fields/editing';
import type { TextHandle } from '../fields/NuvTextInput';
import { isText, leadCode, takeEarlyKeys } from './earlyKeys';

/** In a browser: takes codes for the screen in front, each with its line end. */
let front: ((keys: string) => void) | undefined;

/** A code that was scanned where there is no place for one. False: neither is there on the screen. */
export function passCode(code: string): boolean {
  if (!front) return leadCode(navigation.currentComponentId(), code);
  front(`${code}\n`);
  return true;
}

/** In a browser: what is scanned after a button was pressed comes into the field, and doesn't press the button again. */
export function takeStrayKeys(
  field: RefObject<Pick<TextHandle, 'focus'> | null>,
  screen: string | undefined,
) {
  if (Platform.OS !== 'web') return undefined;
  const onKey = (event: KeyboardEvent) => {
    const at = document.activeElement;
    if (navigation.currentComponentId() !== screen) return;
    if (at?.closest(`${WRITES}, [role="dialog"]`) || !isText(event) || event.key === ' ') return;
    field.current?.focus();
    takeEarlyKeys(screen);
  };
  document.addEventListener('keydown', onKey, true);
  return () => document.removeEventListener('keydown', onKey, true);
}

/**
 * A scanner types into whatever has the focus. The field where codes belong takes it when its screen comes to the
 * front, and in a browser from any button pressed meanwhile: the code's last key would press that button again.
 * `onEarly` gets what was scanned before the field was there, each whole code with its line end.
 */
export function useScannerFocus(field: RefObject<TextHandle | null>, onEarly: (keys: string) => void): void {
  const id = useContext(ScreenId);
  const isFront = useFrontScreen() === id;
  const early = useEffectEvent(onEarly);
  // Before the next key comes.
  useLayoutEffect(() => {
    if (!isFront) return;
    field.current?.focus();
    const keys = takeEarlyKeys(id);
    if (keys) early(keys);
    if (Platform.OS !== 'web') return;
    front = early;
    const stop = takeStrayKeys(field, id);
    return () => {
      if (front === early) front = undefined;
      stop?.();
    };
  }, [isFront, field, id]);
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
