import { logout } from '@/core/login';
import { navigation } from '@/core/navigation';
import { leaving } from './confirmLeave';
import { later } from './openWhenLoaded';

/** The menu calls it ahead, for places without a network. */
export const fetchSettings = () => import('./NuvSettingsModal');
export const openSettings = later(fetchSettings, sheet => sheet.openSettings());

/** What concerns the user himself. The menu's search finds it, too. */
export const own = {
  password: { text: 'Şifre Değiştir', icon: 'key', run: () => navigation.push('Sis4201') },
  company: { text: 'Firma-Dönem Değiştir', icon: 'business', run: () => navigation.push('Sis2101') },
  logout: { text: 'Çıkış', icon: 'exit-outline', run: leaving(logout) },
};
