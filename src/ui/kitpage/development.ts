import { DevSettings, Platform } from 'react-native';
import { navigation } from '@/core/navigation';
import { allScreens, definitionOf, registeredNames } from '@/core/registry';

/**
 * Ways in for developers: the page of all controls stands in the device's development menu; in a browser the
 * console and the tests open any screen by name. What a user may do there the server decides, as everywhere.
 */
export function offerKit(): void {
  const openScreen = async (name: string, props?: object) => {
    await allScreens();
    navigation.push(name, props);
  };
  const openKit = (props?: object) => openScreen('NuvKit', props);
  if (Platform.OS === 'web')
    Object.assign(globalThis, {
      openKit,
      openScreen,
      closeScreens: navigation.popToRoot,
      frontScreen: navigation.currentComponentId,
      registeredNames,
      definitionOf,
    });
  else if (__DEV__) DevSettings.addMenuItem('Kontroller', () => void openKit());
}
