import type { RefObject } from 'react';

import type { TypedNumber } from '@/ui/fields/numberTyping';

/** The number on the keypad. The first digit typed replaces a proposed one. */
export interface KeypadNumber extends TypedNumber {
  isProposed?: boolean;
}

export interface KeyboardTarget {
  /** The view around the large keys. */
  keypad: RefObject<unknown>;
  number: KeypadNumber;
  setNumber: (shown: KeypadNumber) => void;
  /** Takes the text of the number after a key was typed. */
  typeText: (next: string) => void;
  /** Ends the question with the number, as "Tamam" does. */
  confirm: () => void;
  /**
   * Ends the question because a code was scanned, with the number as it stood before that; without an answer if nobody
   * has entered one. Returns false, and does nothing, if the number is invalid.
   */
  finishBeforeScan: (entered: KeypadNumber) => boolean;
}

/** Does nothing on a device, where the keyboard belongs to the focused input. */
export const useKeyboardForKeypad = (_keys: KeyboardTarget): void => {};
