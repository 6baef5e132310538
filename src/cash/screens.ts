import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf3000: () => import('./boxes/Scf3000').then(m => m.Scf3000),
  Scf3001: () => import('./boxes/Scf3001').then(m => m.Scf3001),
  Scf3010: () => import('./boxes/Scf3010').then(m => m.Scf3010),
  Scf3100: () => import('./slips/Scf3100').then(m => m.Scf3100),
  Scf3100Functional: () => import('./slips/Scf3100').then(m => m.Scf3100.functional),
  Scf3101: () => import('./slips/Scf3101').then(m => m.Scf3101),
  Scf3110: () => import('./slips/Scf3110').then(m => m.Scf3110),
  Scf3200: () => import('./exchange/Scf3200').then(m => m.Scf3200),
  Scf3201: () => import('./exchange/Scf3201').then(m => m.Scf3201),
  Scf4200: () => import('./payment/Scf4200').then(m => m.Scf4200),
  Scf4210: () => import('./payment/Scf4210').then(m => m.Scf4210),
  Scf4300: () => import('./instalments/Scf4300').then(m => m.Scf4300),
  Scf4310: () => import('./instalments/Scf4310').then(m => m.Scf4310),
};
