import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Per1000: () => import('./people/Per1000').then(m => m.Per1000),
  Per1001: () => import('./people/Per1001').then(m => m.Per1001),
  Per1001SabitOdemeKesintiler: () => import('./people/Per1001').then(m => m.Per1001SabitOdemeKesintiler),
  Per1030: () => import('./severance/Per1030').then(m => m.Per1030),
  Per1031: () => import('./severance/Per1031').then(m => m.Per1031),
  Per1040: () => import('./tracking/Per1040').then(m => m.Per1040),
  Per1041: () => import('./tracking/Per1040').then(m => m.Per1041),
  Per1060: () => import('./leaves/lists').then(m => m.Per1060),
  Per1061: () => import('./leaves/Per1061').then(m => m.Per1061),
  Per1070: () => import('./leaves/lists').then(m => m.Per1070),
  Per1070Hakedisler: () => import('./leaves/lists').then(m => m.Per1070Hakedisler),
  Per1090: () => import('./deductions/Per1090').then(m => m.Per1090),
  Per1091: () => import('./deductions/Per1091').then(m => m.Per1091),
  Per1100: () => import('./relatives/Per1100').then(m => m.Per1100),
  Per1101: () => import('./relatives/Per1101').then(m => m.Per1101),
  Per1300: () => import('./deductions/Per1300').then(m => m.Per1300),
  Per1301: () => import('./deductions/Per1300').then(m => m.Per1301),
};
