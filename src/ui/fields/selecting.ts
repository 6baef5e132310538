/** What stands in a line is selected when it is entered, so that the next key replaces it. A device does that by itself. */
export const selecting = { selectTextOnFocus: true };

export const selectEntered = (_event: unknown): void => {};
