/** On a device the system itself moves the focus by keys. */
export const listenToKeys = (): (() => void) => () => {};
