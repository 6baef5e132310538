import { type RefObject, useContext, useEffect } from 'react';
import { Platform } from 'react-native';
import { ScreenId, useFrontScreen } from '@/core/navigation';
import type { TextHandle } from '../fields/NuvTextInput';

const WRITES = 'input, textarea, select, [contenteditable="true"]';

/**
 * A scanner types into whatever has the focus. The field where codes belong takes it when its screen comes to the
 * front, and in a browser from any button pressed meanwhile: the code's last key would press that button again.
 */
export function useScannerFocus(field: RefObject<TextHandle | null>): void {
  const isFront = useFrontScreen() === useContext(ScreenId);
  useEffect(() => {
    if (!isFront) return;
    field.current?.focus();
    if (Platform.OS !== 'web') return;
    const onKey = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) => {
      const writes = document.activeElement?.matches(WRITES);
      if (!writes && key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey)
        field.current?.focus();
    };
    document.addEventListener('keydown', onKey, true);
    return () => document.removeEventListener('keydown', onKey, true);
  }, [isFront, field]);
}
