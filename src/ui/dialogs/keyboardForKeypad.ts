import type { RefObject } from 'react';

import type { TypedNumber } from '@/ui/fields/numberTyping';

/** A number on large keys. What was proposed gives way to the first digit. */
export interface KeypadNumber extends TypedNumber {
  isProposed?: boolean;
}

export interface KeyboardTarget {
  /** Around the large keys. */
  keypad: RefObject<unknown>;
  number: KeypadNumber;
  setNumber: (shown: KeypadNumber) => void;
  /** The text with the effect of a key. */
  typeText: (next: string) => void;
  confirm: () => void;
}

/** A device gives its keys to the field that has the focus. */
export const useKeyboardForKeypad = (_keys: KeyboardTarget): void => {};
