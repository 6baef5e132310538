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
  confirm: () => void;
}

/** Does nothing on a device, where the keyboard belongs to the focused input. */
export const useKeyboardForKeypad = (_keys: KeyboardTarget): void => {};
