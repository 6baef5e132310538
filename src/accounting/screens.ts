import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Muh1100: () => import('./costcentres/Muh1100').then(m => m.Muh1100),
  Muh1101: () => import('./costcentres/Muh1101').then(m => m.Muh1101),
};
