import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { showCodeRefused } from '@/ui/scanner/codeHandling';
import { addCodeTarget, passCodeToScreen } from '@/ui/scanner/keyRouting';
import { type KeyListener, KeyStream } from '@/ui/scanner/keyStream';
import type { KeyboardTarget, KeypadNumber } from './keyboardForKeypad';

/**
 * Lets the keyboard type into the number of a keypad, whichever large key has the focus; Return confirms it. A code
 * that is scanned meanwhile is taken out of the number and goes to the screen. If that takes no codes, the user is
 * told.
 */
export function useKeyboardForKeypad({ keypad, number, setNumber, typeText, confirm }: KeyboardTarget): void {
  /** How the number stood before each key of the keyboard. */
  const numbersBeforeKeys = useRef<KeypadNumber[]>([]);
  /** Adds the last key to the number, or deletes its last digit if the typed text has become shorter. */
  const typeKey = useEffectEvent((text: string) => {
    const isWritten = text.length > numbersBeforeKeys.current.length;
    numbersBeforeKeys.current = [
      ...numbersBeforeKeys.current.slice(0, text.length),
      ...(isWritten ? [number] : []),
    ];
    const key = text.at(-1) ?? '';
    if (!isWritten) typeText(number.text.slice(0, -1));
    else typeText(number.text + key);
  });
  const undoScannedCode = useEffectEvent((code: string, typed: string) => {
    setNumber(numbersBeforeKeys.current[typed.length]!);
    numbersBeforeKeys.current = [];
    if (!passCodeToScreen(code)) showCodeRefused(code);
  });
  const onReturn = useEffectEvent(confirm);
  useLayoutEffect(() => {
    const listener: KeyListener = {
      onTyping: (text, isHand) => void (isHand || typeKey(text)),
      onTyped: () => onReturn(),
      onScanned: (code, typed) => undoScannedCode(code, typed),
    };
    const takesKeysOf = (target: HTMLElement) =>
      !target.matches('button') || (keypad.current as HTMLElement).contains(target);
    return addCodeTarget({ keys: new KeyStream(listener), listener, ownsKeysOf: takesKeysOf });
  }, [keypad]);
}
