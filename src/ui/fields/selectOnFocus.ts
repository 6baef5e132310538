/** What stands in a line is selected when it is entered, so that the next key replaces it. A device does that by itself. */
export const selectOnFocusProps = { selectTextOnFocus: true };

export const selectTextOnFocus = (_event: unknown): void => {};

/** The same for what has come into a line since it was entered. Stand-ins for a device select nothing. */
export const selectAll = (box: { setSelection?(start: number, end: number): void }, text: string): void =>
  box.setSelection?.(0, text.length);
