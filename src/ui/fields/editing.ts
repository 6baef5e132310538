import { createContext, useContext, useEffect, useState } from 'react';
import { Platform, TextInput } from 'react-native';

/**
 * Selects the invisible input of a dialog. It is there because a browser gives text that a scanner inserts at once to
 * inputs only.
 */
export const HIDDEN_SCAN_INPUT = '[role=dialog] > input';
/** Selects all that a user can write into. */
export const TEXT_INPUTS = `input:not(${HIDDEN_SCAN_INPUT}), textarea, select, [contenteditable="true"]`;

/** Makes the edited input report its value. */
let finishCurrentField: (() => void) | undefined;
/** When the last key was typed into a text that hasn't been reported yet. */
let lastKeyAt: number | undefined;

/** Notes which input the user is editing. Only inputs call this. */
export const editedField = {
  /** Notes the input that has got the focus. `finish` makes it report its value. */
  enter(finish: () => void): void {
    finishCurrentField = finish;
  },
  /** Forgets the input, unless the user has entered another one meanwhile. */
  leave(finish: () => void): void {
    if (finishCurrentField !== finish) return;
    finishCurrentField = undefined;
    lastKeyAt = undefined;
  },
  /** Notes the time of a key, for `isTyping` and `hasUnfinishedText`. */
  noteKey(): void {
    lastKeyAt = performance.now();
  },
  /** Notes that the input has reported its text. */
  noteFinished(): void {
    lastKeyAt = undefined;
  },
};

/** What waits until the user has answered which number he meant, in the order in which it came. */
let waitingActions: { run: (isAnswered: boolean) => void; isWithdrawn: boolean; evenIfWithdrawn: boolean }[] =
  [];
let openQuestionCount = 0;

/** Runs waiting actions until one of them asks something. What an action makes wait comes before all others. */
function runWaitingActions(): void {
  while (!openQuestionCount && waitingActions.length) {
    const [next, ...others] = waitingActions;
    waitingActions = [];
    if (!next!.isWithdrawn || next!.evenIfWithdrawn) next!.run(!next!.isWithdrawn);
    waitingActions.push(...others);
  }
}

/**
 * Makes later calls of `runAfterNumberAnswer` wait until this promise resolves. If it gives false, their actions are
 * dropped, except those with `evenIfWithdrawn`. Returns at once.
 */
export function holdActionsUntilAnswered(answer: Promise<boolean>): void {
  openQuestionCount++;
  const end = (isAnswered: boolean) => {
    openQuestionCount--;
    if (!isAnswered) for (const action of waitingActions) action.isWithdrawn = true;
    runWaitingActions();
  };
  void answer.then(end, () => end(true));
}

/**
 * Runs the action at once or, if the user is being asked which number he meant, after his answer; doesn't wait for it.
 * If he takes the number back, the action only runs with `evenIfWithdrawn`, and gets false.
 */
export function runAfterNumberAnswer(run: (isAnswered: boolean) => void, evenIfWithdrawn = false): void {
  if (openQuestionCount) waitingActions.push({ run, isWithdrawn: false, evenIfWithdrawn });
  else run(true);
}

/**
 * Waits until the user has answered which number he meant. Returns false if he has taken it back, and true if he isn't
 * being asked.
 */
export const waitForNumberAnswer = (): Promise<boolean> =>
  new Promise(resolve => runAfterNumberAnswer(resolve, true));

/**
 * Makes the edited input report its value, then runs the action. Buttons call it before they act, because on a phone a
 * press doesn't take the focus from the input. The action waits if the user is asked which number he meant, and is
 * dropped if he takes the number back.
 */
export function finishEditing(action: () => void = () => {}): void {
  finishCurrentField?.();
  runAfterNumberAnswer(action);
}

/** Returns whether the user has typed into an input and not left it yet. No screen may open by itself then. */
export const hasUnfinishedText = (): boolean => lastKeyAt !== undefined;

/** After a longer pause the user isn't typing any more. */
const TYPING_PAUSE_MS = 1000;
/** Returns whether the last key is less than a second old and its input hasn't been left. */
export const isTyping = (): boolean =>
  lastKeyAt !== undefined && performance.now() - lastKeyAt < TYPING_PAUSE_MS;

/** Returns whether any input has the focus, typed into or not. */
export const isTextInputFocused = (): boolean =>
  Platform.OS === 'web'
    ? !!document.activeElement?.matches(TEXT_INPUTS)
    : !!TextInput.State.currentlyFocusedInput();

/** Given `block` of `useConfirmBlocker`, around the fields of a dialog or screen: a field with a problem calls it. */
export const ConfirmBlocker = createContext<() => () => void>(() => () => {});

/**
 * Tells a dialog or screen whether a field inside it has a problem (`isBlocked`), so that its confirming button can be
 * disabled. `block` belongs into a `ConfirmBlocker` around the fields: a field calls it, and the function that it
 * returns ends the blocking.
 */
export function useConfirmBlocker(): { isBlocked: boolean; block: () => () => void } {
  const [blockCount, setBlockCount] = useState(0);
  const [block] = useState(() => () => {
    setBlockCount(many => many + 1);
    return () => setBlockCount(many => many - 1);
  });
  return { isBlocked: blockCount > 0, block };
}

/** Keeps the dialog or screen around a field from being confirmed as long as there is a problem. */
export function useBlockConfirming(problem?: string): void {
  const block = useContext(ConfirmBlocker);
  const hasProblem = !!problem;
  useEffect(() => (hasProblem ? block() : undefined), [hasProblem, block]);
}
