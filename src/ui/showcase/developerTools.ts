import { DevSettings } from 'react-native';
import { exposeScreens, openScreen } from './exposeScreens';

/**
 * Lets the console and tests open screens by name, and adds the showcase of all controls to the device's development
 * menu. Does nothing in a release.
 */
export function installDeveloperTools(): void {
  exposeScreens();
  if (__DEV__ && process.env.EXPO_PUBLIC_TEST_TOOLS)
    DevSettings.addMenuItem('Kontroller', () => void openScreen('NuvKit'));
}
