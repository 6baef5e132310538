import { DevSettings, Platform } from 'react-native';
import { navigation } from '@/core/navigation';
import { definitionOf, registeredNames } from '@/core/registry';

/**
 * Ways in for developers: the page of all controls stands in the device's development menu; in a browser the
 * console and the tests open any screen by name. What a user may do there the server decides, as everywhere.
 */
export function offerKit(): void {
  const openKit = (props?: object) => navigation.push('NuvKit', props);
  if (Platform.OS === 'web')
    Object.assign(globalThis, {
      openKit,
      openScreen: navigation.push,
      closeScreens: navigation.popToRoot,
      frontScreen: navigation.currentComponentId,
      registeredNames,
      definitionOf,
    });
  else if (__DEV__) DevSettings.addMenuItem('Kontroller', () => openKit());
}
