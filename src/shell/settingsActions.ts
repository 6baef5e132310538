import { logout } from '@/core/login/logout';
import { navigation } from '@/core/navigation';
import type { IconName } from '@/utils/images/icons';
import { withLeaveQuestion } from './confirmLeave';
import { openWhenLoaded } from './openWhenLoaded';

/** Loads the settings dialog without opening it, so that it also opens without a network later. */
export const loadSettings = () => import('./NuvSettingsModal');
/** Opens the settings dialog. Loads it first if necessary. */
export const openSettings = openWhenLoaded(loadSettings, sheet => sheet.openSettings());

/**
 * What the user can do about himself: change his password or company, log out. Shown in the settings and found by the
 * menu's search.
 */
export const userActions = {
  password: { text: 'Şifre Değiştir', icon: 'key', run: () => navigation.push('Sis4201') },
  company: { text: 'Firma-Dönem Değiştir', icon: 'business', run: () => navigation.push('Sis2101') },
  logout: { text: 'Çıkış', icon: 'exit', run: withLeaveQuestion(() => logout()) },
} satisfies Record<string, { text: string; icon: IconName; run: () => unknown }>;
