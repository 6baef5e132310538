import { DevSettings } from 'react-native';
import { navigation } from '@/core/navigation';
import { allScreens } from '@/core/registry';

/** The page of all controls stands in the device's development menu. */
export function offerKit(): void {
  if (__DEV__)
    DevSettings.addMenuItem('Kontroller', () => void allScreens().then(() => navigation.push('NuvKit')));
}
