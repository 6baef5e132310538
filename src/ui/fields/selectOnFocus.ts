/** Makes a device select the text of an input that gets the focus, so that the next key replaces it. */
export const selectOnFocusProps = { selectTextOnFocus: true };

/** Does nothing: a device selects the text by `selectOnFocusProps`. */
export const selectTextOnFocus = (_event: { target: unknown }): void => {};

/** Selects the whole text of an input, for a text that has changed since the input got the focus. */
export const selectAll = (box: { setSelection?(start: number, end: number): void }, text: string): void =>
  box.setSelection?.(0, text.length);
