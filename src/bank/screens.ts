import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Bcs1000: () => import('./accounts/Bcs1000').then(m => m.Bcs1000),
  Bcs1000Functional: () => import('./accounts/Bcs1000').then(m => m.Bcs1000.functional),
  Bcs1001: () => import('./accounts/Bcs1001').then(m => m.Bcs1001),
};
