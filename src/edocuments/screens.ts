import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Efa1010: () => import('./Efa1010').then(m => m.Efa1010),
  Efa1030: () => import('./Efa1030').then(m => m.Efa1030),
  Efa1040: () => import('./templates').then(m => m.Efa1040),
  Efa2000: () => import('./Efa2000').then(m => m.Efa2000),
  Efa3000: () => import('./Efa3000').then(m => m.Efa3000),
  Efa3010: () => import('./Efa3010').then(m => m.Efa3010),
  Efa3040: () => import('./templates').then(m => m.Efa3040),
};
