import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Bcs2000: () => import('./Bcs2000').then(m => m.Bcs2000),
  Bcs2000Functional: () => import('./Bcs2000').then(m => m.Bcs2000.functional),
  Bcs2001: () => import('./Bcs2001').then(m => m.Bcs2001),
  Bcs2010: () => import('./Bcs2010').then(m => m.Bcs2010),
  Bcs2010Functional: () => import('./Bcs2010').then(m => m.Bcs2010.functional),
  Bcs2100: () => import('./Bcs2100').then(m => m.Bcs2100),
  Bcs2101: () => import('./Bcs2101').then(m => m.Bcs2101),
  Bcs2101Kalemler: () => import('./Bcs2101').then(m => m.Bcs2101Kalemler),
};
