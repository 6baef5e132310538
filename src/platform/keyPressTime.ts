import { requireOptionalNativeModule } from 'expo';

interface KeyTimes {
  pressedAt(text: string): number;
  addListener(event: 'emptyBackspace', onPress: () => void): { remove(): void };
}
const module = requireOptionalNativeModule<KeyTimes>('KeyTimes');

/**
 * Returns when the key was pressed that typed this text ("\n" for the return key), on the clock of `performance.now()`.
 * Undefined where the device can't tell: the time at which the field changed has to do.
 */
export const keyPressTime = (typedText: string): number | undefined => module?.pressedAt(typedText);

/**
 * Calls `onPress` when Backspace is pressed on a real keyboard while the focused field is empty. The field itself only
 * tells of the keyboard on the screen. Returns a function that ends this.
 */
export function watchEmptyBackspace(onPress: () => void): () => void {
  const subscription = module?.addListener('emptyBackspace', onPress);
  return () => subscription?.remove();
}
