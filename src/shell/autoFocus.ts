/** Does nothing on phones and tablets, where a focused field would open the keyboard. */
export const useAutoFocus = (): void => {};
/** Does nothing on phones and tablets. See autoFocus.web.ts. */
export const useFirstFieldName = (_nameOf: () => string): void => {};
