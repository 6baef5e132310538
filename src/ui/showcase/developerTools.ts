import { DevSettings } from 'react-native';
import { exposeScreens, openScreen } from './exposeScreens';

/** The page of all controls stands in the device's development menu. */
export function installDeveloperTools(): void {
  exposeScreens();
  if (__DEV__) DevSettings.addMenuItem('Kontroller', () => void openScreen('NuvKit'));
}
