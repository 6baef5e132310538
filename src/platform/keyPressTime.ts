import { requireOptionalNativeModule } from 'expo';

const module = requireOptionalNativeModule<{ pressedAt(text: string): number }>('KeyTimes');

/**
 * When the key was pressed that has written this; "\n" is the return key. None where a device tells no other time than when the
 * changed text is heard.
 */
export const keyPressTime = (typedText: string): number | undefined => module?.pressedAt(typedText);
