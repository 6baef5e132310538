// Import nothing here that browsers lack: all of react-native would be loaded before the login.
import { navigation } from '@/core/navigation';
import { loadDefinition, registeredNames, waitForAllScreens } from '@/core/screenRegistry';

/** Opens any screen by its name, with these props. */
export async function openScreen(name: string, props?: object): Promise<void> {
  await waitForAllScreens();
  navigation.push(name, props);
}

/**
 * Lets the console and tests open any screen by name, such as `openScreen('Scf2361')`, by putting functions into the
 * global scope. Does nothing in a release.
 */
export function exposeScreens(): void {
  if (!process.env.EXPO_PUBLIC_TEST_TOOLS) return;
  Object.assign(globalThis, {
    openScreen,
    openKit: (props?: object) => openScreen('NuvKit', props),
    closeScreens: navigation.popToRoot,
    frontScreen: navigation.currentComponentId,
    registeredNames,
    definitionOf: loadDefinition,
  });
}
