import { requireOptionalNativeModule } from 'expo';

const module = requireOptionalNativeModule<{ pressedAt(text: string): number }>('KeyTimes');

/**
 * Returns when the key was pressed that typed this text ("\n" for the return key), on the clock of `performance.now()`.
 * Undefined where the device can't tell: the time at which the field changed has to do.
 */
export const keyPressTime = (typedText: string): number | undefined => module?.pressedAt(typedText);
