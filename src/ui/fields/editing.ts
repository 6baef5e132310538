/**
 * A text speaks for good when it is left. A button on a phone can be pressed without the field losing its
 * focus, so every button finishes the field first: no handler ever runs on the value of before.
 */
let current: (() => void) | undefined;

export const editing = {
  begin(finish: () => void): void {
    current = finish;
  },
  end(finish: () => void): void {
    if (current === finish) current = undefined;
  },
};

export const finishEditing = (): void => current?.();

/** Fields that a scanner types into, by their element in the browser: what takes a key while a dialog has the focus. */
export const scannerFields = new WeakMap<object, (key: string) => void>();
