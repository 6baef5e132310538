import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Ure3100: () => import('./workOrders/Ure3100').then(m => m.Ure3100),
  Ure3100Functional: () => import('./workOrders/Ure3100').then(m => m.Ure3100.functional),
  Ure3101: () => import('./workOrders/Ure3101').then(m => m.Ure3101),
  Ure3101IsEmriKalemleri: () => import('./workOrders/Ure3101').then(m => m.Ure3101IsEmriKalemleri),
  Ure3101OperatorHareketleri: () => import('./workOrders/Ure3101').then(m => m.Ure3101OperatorHareketleri),
  Ure3110: () => import('./movements/Ure3110').then(m => m.Ure3110),
  Ure3110Functional: () => import('./movements/Ure3110').then(m => m.Ure3110.functional),
  Ure3111: () => import('./movements/Ure3111').then(m => m.Ure3111),
  Ure3111Dynamic: () => import('./movements/Ure3110').then(m => m.Ure3111Dynamic),
};
