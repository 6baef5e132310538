import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Scf2220: () => import('./invoices/Scf2220').then(m => m.Scf2220),
};
