/// <reference types="expo/types/metro-require" />
import { registerScreens, type ScreenTable, tasksAfterLogin } from './core/screenRegistry';
// What draws and stores nearly all of them comes along in this one file. Else a browser fetches it in dozens of pieces.
import './framework/barcode/BarcodeBar';
import './framework/form/defineForm';
import './framework/list/defineList';
import './framework/records/documentListBase';
import './framework/records/recordForms';
import './framework/session/SessionLines';
import './framework/session/sessionRecord';
import './ui/files/printouts';

/** Every area has a table of contents, `<area>/screens.ts`, with its screens' registered names. All are found here. */
const found = require.context('.', true, /^\.\/\w+\/screens\.ts$/);
export const tables: ScreenTable[] = found.keys().map(file => found(file).screens);
registerScreens(...tables);

tasksAfterLogin.set(found.keys().flatMap(file => found(file).atLogin ?? []));
