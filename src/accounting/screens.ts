import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Muh1000: () => import('./accounts/Muh1000').then(m => m.Muh1000),
  Muh1000Functional: () => import('./accounts/Muh1000').then(m => m.Muh1000.functional),
  Muh1001: () => import('./accounts/Muh1001').then(m => m.Muh1001),
  Muh1010: () => import('./accounts/Muh1010').then(m => m.Muh1010),
  Muh1010Functional: () => import('./accounts/Muh1010').then(m => m.Muh1010.functional),
  Muh1100: () => import('./costCentres/Muh1100').then(m => m.Muh1100),
  Muh1101: () => import('./costCentres/Muh1101').then(m => m.Muh1101),
  Muh1110: () => import('./costCentres/Muh1110').then(m => m.Muh1110),
  Muh1200: () => import('./vouchers/Muh1200').then(m => m.Muh1200),
  Muh1200Functional: () => import('./vouchers/Muh1200').then(m => m.Muh1200.functional),
  Muh1201: () => import('./vouchers/Muh1201').then(m => m.Muh1201),
  Muh1201Kalemler: () => import('./vouchers/Muh1201').then(m => m.Muh1201Kalemler),
  Muh1201MasrafKalemleri: () => import('./vouchers/Muh1201').then(m => m.Muh1201MasrafKalemleri),
  Muh3000: () => import('./statements/statements').then(m => m.Muh3000),
  Muh3010: () => import('./statements/statements').then(m => m.Muh3010),
};
