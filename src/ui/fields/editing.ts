import { createContext, useContext, useEffect, useState } from 'react';
import { Platform, TextInput } from 'react-native';

/** In a browser only a field gets a text that a scanner inserts at once. Under a question that is this one, which nobody sees. */
export const HIDDEN_SCAN_INPUT = '[role=dialog] > input';
export const TEXT_INPUTS = `input:not(${HIDDEN_SCAN_INPUT}), textarea, select, [contenteditable="true"]`;

/**
 * A text speaks for good when it is left. A button on a phone can be pressed without the field losing its
 * focus, so every button finishes the field first: no handler ever runs on the value of before.
 */
let finishCurrentField: (() => void) | undefined;
/** The last key of a text that isn't finished. */
let lastKeyAt: number | undefined;

export const editedField = {
  enter(finish: () => void): void {
    finishCurrentField = finish;
  },
  leave(finish: () => void): void {
    if (finishCurrentField !== finish) return;
    finishCurrentField = undefined;
    lastKeyAt = undefined;
  },
  noteKey(): void {
    lastKeyAt = performance.now();
  },
  noteFinished(): void {
    lastKeyAt = undefined;
  },
};

/** A number that can mean two things asks which, when it is left. True: its user has said so, false: he takes it back. */
let pendingNumberAnswer: Promise<boolean> | undefined;

export function holdActionsUntilAnswered(answer: Promise<boolean>): void {
  pendingNumberAnswer = answer;
  const end = () => {
    if (pendingNumberAnswer === answer) pendingNumberAnswer = undefined;
  };
  void answer.then(end, end);
}

/** Goes on at once, or with the number that was meant, in turn. Nothing is done with one that was taken back. */
export function runAfterNumberAnswer(action: () => void, evenIfWithdrawn = false): void {
  if (pendingNumberAnswer)
    void pendingNumberAnswer.then(
      isAnswered => (isAnswered || evenIfWithdrawn) && runAfterNumberAnswer(action, evenIfWithdrawn),
    );
  else action();
}

export function finishEditing(action: () => void = () => {}): void {
  finishCurrentField?.();
  runAfterNumberAnswer(action);
}

/** Somebody has begun to write and hasn't left the text yet: no other page may come in front of it by itself. */
export const hasUnfinishedText = (): boolean => lastKeyAt !== undefined;

/** A hand that is typing makes no longer pause between two keys. */
const TYPING_PAUSE_MS = 1000;
export const isTyping = (): boolean =>
  lastKeyAt !== undefined && performance.now() - lastKeyAt < TYPING_PAUSE_MS;

/** A text has the focus, whichever it is. */
export const isTextInputFocused = (): boolean =>
  Platform.OS === 'web'
    ? !!document.activeElement?.matches(TEXT_INPUTS)
    : !!TextInput.State.currentlyFocusedInput();

/** Around the fields of a dialog or a screen that isn't a form: `hold` is for them, and while `isHeld` nobody confirms it. */
export const ConfirmBlocker = createContext<() => () => void>(() => () => {});

export function useConfirmBlocker(): { isBlocked: boolean; block: () => () => void } {
  const [blockCount, setBlockCount] = useState(0);
  const [block] = useState(() => () => {
    setBlockCount(many => many + 1);
    return () => setBlockCount(many => many - 1);
  });
  return { isBlocked: blockCount > 0, block };
}

/** Whatever the field belongs to waits while it can't take what stands in it. */
export function useBlockConfirming(problem?: string): void {
  const block = useContext(ConfirmBlocker);
  const hasProblem = !!problem;
  useEffect(() => (hasProblem ? block() : undefined), [hasProblem, block]);
}
