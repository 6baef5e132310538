import type { RefObject } from 'react';

import type { Typed } from '../fields/numberTyping';

/** A number on large keys. What was proposed gives way to the first digit. */
export interface Shown extends Typed {
  isProposed?: boolean;
}

export interface NumberKeys {
  /** Around the large keys. */
  box: RefObject<unknown>;
  shown: Shown;
  show: (shown: Shown) => void;
  /** The text with the effect of a key. */
  type: (next: string) => void;
  done: () => void;
}

/** A device gives its keys to the field that has the focus. */
export const useNumberKeys = (_keys: NumberKeys): void => {};
