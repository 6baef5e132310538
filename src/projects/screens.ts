import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Prj1000: () => import('./Prj1000').then(m => m.ProjectList),
  Prj1000Functional: () => import('./Prj1000').then(m => m.ProjectList.functional),
  Prj1001: () => import('./Prj1001').then(m => m.ProjectForm),
  Prj1010: () => import('./Prj1010').then(m => m.ProjectMovementList),
  Prj2000: () => import('./Prj2000').then(m => m.ProjectDistributionList),
  Prj2000Functional: () => import('./Prj2000').then(m => m.ProjectDistributionList.functional),
  Prj2001: () => import('./Prj2001').then(m => m.ProjectDistributionForm),
  Prj2001Kalemler: () => import('./Prj2001').then(m => m.ProjectDistributionLineForm),
  Prj3000: () => import('./Prj3000').then(m => m.ProjectSlipList),
  Prj3000Functional: () => import('./Prj3000').then(m => m.ProjectSlipList.functional),
  Prj3001: () => import('./Prj3001').then(m => m.ProjectSlipForm),
};
