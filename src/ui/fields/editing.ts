import { createContext, useContext, useEffect, useState } from 'react';
import { Platform, TextInput } from 'react-native';

/** In a browser only a field gets a text that a scanner inserts at once. Under a question that is this one, which nobody sees. */
export const EAR = '[role=dialog] > input';
export const WRITES = `input:not(${EAR}), textarea, select, [contenteditable="true"]`;

/**
 * A text speaks for good when it is left. A button on a phone can be pressed without the field losing its
 * focus, so every button finishes the field first: no handler ever runs on the value of before.
 */
let current: (() => void) | undefined;
/** The last key of a text that isn't finished. */
let typedAt: number | undefined;

export const editing = {
  begin(finish: () => void): void {
    current = finish;
  },
  end(finish: () => void): void {
    if (current !== finish) return;
    current = undefined;
    typedAt = undefined;
  },
  typed(): void {
    typedAt = performance.now();
  },
  finished(): void {
    typedAt = undefined;
  },
};

/** A number that can mean two things asks which, when it is left. True: its user has said so, false: he takes it back. */
let asked: Promise<boolean> | undefined;

export function awaitMeant(answer: Promise<boolean>): void {
  asked = answer;
  const end = () => {
    if (asked === answer) asked = undefined;
  };
  void answer.then(end, end);
}

/** Goes on at once, or with the number that was meant, in turn. Nothing is done with one that was taken back. */
export function onceMeant(go: () => void, isAlways = false): void {
  if (asked) void asked.then(isMeant => (isMeant || isAlways) && onceMeant(go, isAlways));
  else go();
}

export function finishEditing(then: () => void = () => {}): void {
  current?.();
  onceMeant(then);
}

/** Somebody has begun to write and hasn't left the text yet: no other page may come in front of it by itself. */
export const isHalfWritten = (): boolean => typedAt !== undefined;

/** A hand that is typing makes no longer pause between two keys. */
const PAUSE_MS = 1000;
export const isTyping = (): boolean => typedAt !== undefined && performance.now() - typedAt < PAUSE_MS;

/** A text has the focus, whichever it is. */
export const isWriting = (): boolean =>
  Platform.OS === 'web'
    ? !!document.activeElement?.matches(WRITES)
    : !!TextInput.State.currentlyFocusedInput();

/** Around the fields of a dialog or a screen that isn't a form: `hold` is for them, and while `isHeld` nobody confirms it. */
export const Holding = createContext<() => () => void>(() => () => {});

export function useHolding(): { isHeld: boolean; hold: () => () => void } {
  const [held, setHeld] = useState(0);
  const [hold] = useState(() => () => {
    setHeld(many => many + 1);
    return () => setHeld(many => many - 1);
  });
  return { isHeld: held > 0, hold };
}

/** Whatever the field belongs to waits while it can't take what stands in it. */
export function useHeld(wrong?: string): void {
  const hold = useContext(Holding);
  const isWrong = !!wrong;
  useEffect(() => (isWrong ? hold() : undefined), [isWrong, hold]);
}
