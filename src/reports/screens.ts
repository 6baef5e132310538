import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Rpr1300: () => import('./output/Rpr1300').then(m => m.Rpr1300),
  Rpr1301: () => import('./output/Rpr1301').then(m => m.Rpr1301),
  Rpr1302: () => import('./printers/Rpr1302').then(m => m.Rpr1302),
  Rpr1303: () => import('./mail/Rpr1303').then(m => m.Rpr1303),
  Rpr1304: () => import('./output/Rpr1304').then(m => m.Rpr1304),
  Rpr1305: () => import('./output/Rpr1305').then(m => m.Rpr1305),
  Rpr1306: () => import('./printers/Rpr1306').then(m => m.Rpr1306),
  Rpr2101: () => import('./parameters/Rpr2101').then(m => m.Rpr2101),
  Rpr2101Filtreler: () => import('./parameters/lists').then(m => m.Rpr2101Filtreler),
  Rpr2101Gruplama: () => import('./parameters/lists').then(m => m.Rpr2101Gruplama),
  Rpr2101Siralama: () => import('./parameters/lists').then(m => m.Rpr2101Siralama),
};
