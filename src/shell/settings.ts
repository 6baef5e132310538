import { later } from './later';

/** The menu calls it ahead, for places without a network. */
export const fetchSettings = () => import('./NuvSettingsModal');
export const openSettings = later(fetchSettings, sheet => sheet.openSettings());
