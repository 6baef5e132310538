import { DevSettings } from 'react-native';
import { offerScreens, openScreen } from './byName';

/** The page of all controls stands in the device's development menu. */
export function offerKit(): void {
  offerScreens();
  if (__DEV__) DevSettings.addMenuItem('Kontroller', () => void openScreen('NuvKit'));
}
