/// <reference types="expo/types/metro-require" />
import { registerScreens, type ScreenTable, workAtLogin } from './core/registry';

/** Every area has a table of contents, `<area>/screens.ts`, with its screens' registered names. All are found here. */
const found = require.context('.', true, /^\.\/\w+\/screens\.ts$/);
export const tables: ScreenTable[] = found.keys().map(file => found(file).screens);
registerScreens(...tables);

workAtLogin.set(found.keys().flatMap(file => found(file).atLogin ?? []));
