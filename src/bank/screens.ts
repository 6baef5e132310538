import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Bcs1000: () => import('./accounts/Bcs1000').then(m => m.Bcs1000),
  Bcs1000Functional: () => import('./accounts/Bcs1000').then(m => m.Bcs1000.functional),
  Bcs1001: () => import('./accounts/Bcs1001').then(m => m.Bcs1001),
  Bcs1010: () => import('./movements/Bcs1010').then(m => m.Bcs1010),
  Bcs1100: () => import('./slips/Bcs1100').then(m => m.Bcs1100),
  Bcs1100Functional: () => import('./slips/Bcs1100').then(m => m.Bcs1100.functional),
  Bcs1101: () => import('./slips/Bcs1101').then(m => m.Bcs1101),
  Bcs1101Kalemler: () => import('./slips/Bcs1101').then(m => m.Bcs1101Kalemler),
  Bcs1110: () => import('./slips/Bcs1110').then(m => m.Bcs1110),
  Bcs5000: () => import('./ebank/Bcs5000').then(m => m.Bcs5000),
  Bcs5000Hareketler: () => import('./ebank/Bcs5000Hareketler').then(m => m.Bcs5000Hareketler),
  Bcs2130: () => import('./branches/Bcs2130').then(m => m.Bcs2130),
};
