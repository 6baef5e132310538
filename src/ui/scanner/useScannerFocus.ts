import { type RefObject, useContext, useEffectEvent, useLayoutEffect } from 'react';
import { Platform } from 'react-native';
import { ScreenId, useFrontScreen } from '@/core/navigation';
import type { TextHandle } from '../fields/NuvTextInput';
import { isText, takeEarlyKeys, WRITES } from './earlyKeys';

/** In a browser: takes codes for the screen in front, each with its line end. */
let front: ((keys: string) => void) | undefined;

/** A code that was scanned where there is no place for one. False: neither is there on the screen. */
export function passCode(code: string): boolean {
  front?.(`${code}\n`);
  return !!front;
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
    const onKey = (event: KeyboardEvent) => {
      if (document.activeElement?.matches(WRITES) || !isText(event) || event.key === ' ') return;
      field.current?.focus();
      takeEarlyKeys(id);
    };
    document.addEventListener('keydown', onKey, true);
    return () => {
      if (front === early) front = undefined;
      document.removeEventListener('keydown', onKey, true);
    };
  }, [isFront, field, id]);
}
