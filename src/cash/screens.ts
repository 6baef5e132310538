import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Scf3000: () => import('./boxes/Scf3000').then(m => m.Scf3000),
  Scf3001: () => import('./boxes/Scf3001').then(m => m.Scf3001),
  Scf3010: () => import('./boxes/Scf3010').then(m => m.Scf3010),
  Scf3100: () => import('./slips/Scf3100').then(m => m.Scf3100),
  Scf3100Functional: () => import('./slips/Scf3100').then(m => m.Scf3100.functional),
  Scf3101: () => import('./slips/Scf3101').then(m => m.Scf3101),
  Scf4200: () => import('./payment/Scf4200').then(m => m.Scf4200),
};
