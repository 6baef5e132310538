/** Does nothing: a device moves the focus by itself. */
export const enableKeyboardNavigation = (): (() => void) => () => {};
