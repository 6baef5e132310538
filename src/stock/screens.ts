import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Scf2100: () => import('./cards/Scf2100').then(m => m.Scf2100),
  Scf2300: () => import('./cards/Scf2100').then(m => m.Scf2300),
  Scf2190: () => import('./brands/Scf2190').then(m => m.Scf2190),
  Scf2191: () => import('./brands/Scf2191').then(m => m.Scf2191),
};
