import { DevSettings } from 'react-native';
import { exposeScreens, openScreen } from './exposeScreens';

/**
 * Lets the console and tests open screens by name, and adds the showcase of all controls to the device's development
 * menu.
 */
export function installDeveloperTools(): void {
  exposeScreens();
  if (__DEV__) DevSettings.addMenuItem('Kontroller', () => void openScreen('NuvKit'));
}
