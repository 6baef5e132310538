/** On a device the system itself moves the focus by keys. */
export const enableKeyboardNavigation = (): (() => void) => () => {};
