import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Prj1000: () => import('./Prj1000').then(m => m.Prj1000),
  Prj1000Functional: () => import('./Prj1000').then(m => m.Prj1000.functional),
  Prj1001: () => import('./Prj1001').then(m => m.Prj1001),
  Prj1010: () => import('./Prj1010').then(m => m.Prj1010),
  Prj2000: () => import('./Prj2000').then(m => m.Prj2000),
  Prj2000Functional: () => import('./Prj2000').then(m => m.Prj2000.functional),
  Prj2001: () => import('./Prj2001').then(m => m.Prj2001),
  Prj2001Kalemler: () => import('./Prj2001').then(m => m.Prj2001Kalemler),
  Prj3000: () => import('./Prj3000').then(m => m.Prj3000),
  Prj3000Functional: () => import('./Prj3000').then(m => m.Prj3000.functional),
  Prj3001: () => import('./Prj3001').then(m => m.Prj3001),
};
