import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Scf3000: () => import('./boxes/Scf3000').then(m => m.Scf3000),
  Scf3001: () => import('./boxes/Scf3001').then(m => m.Scf3001),
  Scf3010: () => import('./boxes/Scf3010').then(m => m.Scf3010),
};
