import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf2100: () => import('./cards/Scf2100').then(m => m.Scf2100),
  Scf2300: () => import('./cards/Scf2100').then(m => m.Scf2300),
  Scf2101: () => import('./cards/Scf2101').then(m => m.Scf2101),
  Scf2101Birimler: () => import('./cards/Scf2101').then(m => m.Scf2101Birimler),
  Scf2101Barkodlar: () => import('./cards/Scf2101').then(m => m.Scf2101Barkodlar),
  Scf2101Tedarikciler: () => import('./cards/Scf2101').then(m => m.Scf2101Tedarikciler),
  Scf2101Alternatifler: () => import('./cards/Scf2101').then(m => m.Scf2101Alternatifler),
  Scf2101EkMalzemeler: () => import('./cards/Scf2101').then(m => m.Scf2101EkMalzemeler),
  Scf2101Kategoriler: () => import('./cards/Scf2101').then(m => m.Scf2101Kategoriler),
  Scf2103: () => import('./prices/Scf2103').then(m => m.Scf2103),
  Scf2110: () => import('./movements/Scf2110').then(m => m.Scf2110),
  Scf2130: () => import('./status/Scf2130').then(m => m.Scf2130),
  Scf2140: () => import('./recipes/Scf2140').then(m => m.Scf2140),
  Scf2170: () => import('./quantities/Scf2170').then(m => m.Scf2170),
  Scf2180: () => import('./vehicles/Scf2180').then(m => m.Scf2180),
  Scf2320: () => import('./quantities/Scf2320').then(m => m.Scf2320),
  Scf5200: () => import('./categories/Scf5200').then(m => m.Scf5200),
  Scf2190: () => import('./brands/Scf2190').then(m => m.Scf2190),
  Scf2191: () => import('./brands/Scf2191').then(m => m.Scf2191),
};
