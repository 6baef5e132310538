import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf7000: () => import('./places/Scf7000').then(m => m.Scf7000),
  Scf7000Functional: () => import('./places/Scf7000').then(m => m.Scf7000.functional),
  Scf7000Stoklar: () => import('./places/Scf7000Stoklar').then(m => m.Scf7000Stoklar),
  Scf7001: () => import('./places/Scf7001').then(m => m.Scf7001),
  Scf7100: () => import('./slips/Scf7100').then(m => m.Scf7100),
  Scf7101: () => import('./slips/Scf7101').then(m => m.Scf7101),
  Scf7101CikisFisi: () => import('./slips/Scf7101CikisFisi').then(m => m.Scf7101CikisFisi),
  Scf7101IslemlerSeriLot: () => import('./slips/steps').then(m => m.Scf7101IslemlerSeriLot),
  Scf7101Kalemler: () => import('./slips/Scf7101Kalemler').then(m => m.Scf7101Kalemler),
  Scf7101Rafyerleri: () => import('./slips/steps').then(m => m.Scf7101Rafyerleri),
  Scf7106: () => import('./slips/steps').then(m => m.Scf7106),
};
