import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Scf6000: () => import('./people/Scf6000').then(m => m.Scf6000),
};
