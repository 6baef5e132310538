/** Phones and tablets: a field that takes the focus by itself would bring up the keyboard. */
export const useFocusPlace = (): void => {};
export const useFirstField = (_nameOf: () => string): void => {};
