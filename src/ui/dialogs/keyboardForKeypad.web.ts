import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { showCodeRefused } from '@/ui/scanner/codeHandling';
import { addCodeTarget, findCodeTaker } from '@/ui/scanner/keyRouting';
import { type KeyListener, KeyStream, startOfHeldUpBarcode } from '@/ui/scanner/keyStream';
import type { KeyboardTarget, KeypadNumber } from './keyboardForKeypad';

/**
 * Lets the keyboard type into the number of a keypad, whichever large key has the focus; Return confirms it. So does a
 * scan, whose code then goes to the screen. If that takes no codes, or the number can't be confirmed, the code is
 * refused, and the number stays.
 */
export function useKeyboardForKeypad({
  keypad,
  number,
  setNumber,
  typeText,
  confirm,
  finishBeforeScan,
}: KeyboardTarget): void {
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
  /** `isUnclear`: the last digits of the typed text can belong to the code. */
  const takeScannedCode = useEffectEvent((code: string, typed: string, isUnclear: boolean) => {
    const entered = numbersBeforeKeys.current[typed.length]!;
    numbersBeforeKeys.current = [];
    setNumber(entered);
    const takeCode = findCodeTaker();
    // Who has asked for the number uses it before the code comes.
    if (takeCode && !isUnclear && finishBeforeScan(entered)) setTimeout(() => takeCode(code));
    else showCodeRefused(code);
  });
  const onReturn = useEffectEvent(confirm);
  useLayoutEffect(() => {
    const listener: KeyListener = {
      onTyping: (text, isHand) => void (isHand || typeKey(text)),
      onTyped: (text, _hasReturnKey, _numberEnds, shortScan) =>
        shortScan ? takeScannedCode(shortScan, text.slice(0, -shortScan.length), false) : onReturn(),
      onScanned: (code, typed, unclearDigits) =>
        takeScannedCode(code, typed, !!unclearDigits || startOfHeldUpBarcode(typed, code) !== undefined),
    };
    const takesKeysOf = (target: HTMLElement) =>
      !target.matches('button') || (keypad.current as HTMLElement).contains(target);
    return addCodeTarget({ keys: new KeyStream(listener), listener, ownsKeysOf: takesKeysOf });
  }, [keypad]);
}
