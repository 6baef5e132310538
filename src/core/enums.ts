/*
 * Supplies lookup values for the app and the look of its message boxes. A palette from `colors` is
 * arranged by alert type, with button colours built first and then placed in one table. `enums`
 * gathers that table with name sets whose values can be compared as plain strings, and with lists
 * of MIME types for spreadsheets, text and Word documents. Everything is built once, when the
 * module loads, so its users share the same objects.
 */
import { colors } from './colors';

/** Returns an object in which each name has itself as its value. */
const enumOf = <T extends string>(...names: T[]) =>
  Object.fromEntries(names.map(n => [n, n])) as { [K in T]: K };

/**
 * These names are listed again in `enums.alertType`. The compiler doesn't compare the two lists,
 * so a new name goes into both.
 */
export type AlertType =
  | 'Default'
  | 'Info'
  | 'Warning'
  | 'WarningMulti'
  | 'Error'
  | 'Success'
  | 'SuccessMulti'
  | 'Information'
  | 'InfoAlert';

interface ButtonColor {
  bgColor: string;
  textColor: string;
}
/** Background, text colour, icon, and the colours of up to three buttons. */
type MessageColors = [string, string, string, ButtonColor[]];

/** Returns the colours of buttons with these backgrounds. */
const buttonColors = (...backgrounds: string[]): ButtonColor[] =>
  backgrounds.map(bgColor => ({ bgColor, textColor: colors.ALERTINFOTEXT }));
/**
 * Several alert types hold this same array, so changing it at run time would change them all.
 * `slice(0, 2)` gives Warning a shorter array, but with the same colour objects in it.
 */
const yesNo = buttonColors(colors.ACTIONPOSITIVE, colors.ACTIONNEGATIVE, colors.ACTIONNEGATIVE);
const threeChoices = buttonColors(colors.ACTIONPOSITIVE, '#1E8CCC', colors.ACTIONNEGATIVE);

/**
 * Being a `Record` over `AlertType`, this doesn't compile if a type lacks its row. The order
 * within a row matters, as the first three values are all strings and a swap would go unnoticed.
 */
const infoType: Record<AlertType, MessageColors> = {
  Default: [colors.ALERTDEFAULTBACKGROUND, colors.ALERTDEFAULTTEXT, 'notifications', yesNo],
  Info: [colors.ALERTINFOBACKGROUNDCOLORS, colors.ALERTINFOTEXT, 'info', yesNo],
  WarningMulti: [colors.ALERTWARNINGBACKGROUND, colors.ALERTWARNINGTEXT, 'warning', threeChoices],
  Warning: [colors.ALERTWARNINGBACKGROUND, colors.ALERTWARNINGTEXT, 'warning', yesNo.slice(0, 2)],
  Error: [colors.ALERTERRORBACKGROUND, colors.ALERTERRORTEXT, 'error', yesNo],
  Success: [colors.ALERTSUCCESSBACKGROUND, colors.ALERTSUCCESSTEXT, 'checkmark-circle', yesNo],
  SuccessMulti: [colors.ALERTSUCCESSBACKGROUND, colors.ALERTSUCCESSTEXT, 'checkmark-circle', threeChoices],
  Information: [
    colors.ALERTINFOBACKGROUNDCOLORS,
    colors.ALERTINFOTEXT,
    'info',
    buttonColors(colors.NUVLOGORED, colors.ACTIONNEGATIVE, colors.ACTIONNEGATIVE),
  ],
  InfoAlert: [
    colors.ALERTINFO,
    colors.ALERTERRORTEXT,
    'info',
    buttonColors(colors.BUTTONDARK, colors.TEXTORANGE, colors.ACTIONNEGATIVE),
  ],
};

/**
 * `SifType` is written out because a value can differ from its key: `Siparis` gives 'Sipariş',
 * which `enumOf` can't express.
 */
export const enums = {
  mod: enumOf('Unknown', 'New', 'Modify', 'View'),
  pageType: enumOf('Unknown', 'Normal', 'Detail', 'Filter'),
  alertType: enumOf(
    'Default',
    'Info',
    'Warning',
    'WarningMulti',
    'Error',
    'Success',
    'SuccessMulti',
    'Information',
    'InfoAlert',
  ),
  infoType,
  SifType: {
    Teklif: 'Teklif',
    Siparis: 'Sipariş',
    İrsaliye: 'İrsaliye',
    Fatura: 'Fatura',
    MalzemeFisi: 'MalzemeFisi',
    Talep: 'Talep',
    TeslimatFisi: 'TeslimatFisi',
  },
  SifShortType: enumOf('TEK', 'SIP', 'IRS', 'FAT', 'MAL', 'TLP', 'TSL'),
  excelFileTypes: [
    'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
    'application/vnd.ms-excel',
    'application/vnd.ms-excel.sheet.macroenabled.12',
    'application/vnd.openxmlformats-officedocument.spreadsheetml.template',
    'application/vnd.ms-excel.sheet.binary.macroenabled.12',
  ],
  txtFileTypes: ['text/plain', 'application/rtf'],
  wordFileTypes: [
    'application/msword',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.template',
    'application/vnd.ms-word.document.macroEnabled.12',
    'application/vnd.ms-word.template.macroEnabled.12',
  ],
} as const;
