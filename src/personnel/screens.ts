import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Per1000: () => import('./people/Per1000').then(m => m.Per1000),
  Per1001: () => import('./people/Per1001').then(m => m.Per1001),
  Per1001SabitOdemeKesintiler: () => import('./people/Per1001').then(m => m.Per1001SabitOdemeKesintiler),
};
