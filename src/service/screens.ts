import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Shy1000: () => import('./list/Shy1000').then(m => m.Shy1000),
  Shy1900: () => import('./types').then(m => m.Shy1900),
  Shy1910: () => import('./types').then(m => m.Shy1910),
  Shy1911: () => import('./types').then(m => m.Shy1911),
};
