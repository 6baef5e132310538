import { navigation } from '@/core/navigation';
import { loadDefinition, registeredNames, waitForAllScreens } from '@/core/screenRegistry';

export async function openScreen(name: string, props?: object): Promise<void> {
  await waitForAllScreens();
  navigation.push(name, props);
}

/**
 * The console and the tests open any screen by name. What a user may do there the server decides, as everywhere.
 * Nothing here imports what browsers lack: one such name brings all of react-native along before the login.
 */
export function exposeScreens(): void {
  Object.assign(globalThis, {
    openScreen,
    openKit: (props?: object) => openScreen('NuvKit', props),
    closeScreens: navigation.popToRoot,
    frontScreen: navigation.currentComponentId,
    registeredNames,
    definitionOf: loadDefinition,
  });
}
