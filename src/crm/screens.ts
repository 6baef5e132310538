import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Gts2000: () => import('./notes/Gts2000').then(m => m.Gts2000),
  Gts2000Functional: () => import('./notes/Gts2000').then(m => m.Gts2000.functional),
  Gts2001: () => import('./notes/Gts2001').then(m => m.Gts2001),
  Gts2100: () => import('./notes/Gts2100').then(m => m.Gts2100),
};
