import { DevSettings, Platform } from 'react-native';
import { navigation } from '@/core/navigation';

/** The page of all controls: in the device's development menu; in a browser `openKit()`, for the console and tests. */
export function offerKit(): void {
  const openKit = (props?: object) => navigation.push('NuvKit', props);
  if (Platform.OS === 'web') Object.assign(globalThis, { openKit });
  else if (__DEV__) DevSettings.addMenuItem('Kontroller', () => openKit());
}
