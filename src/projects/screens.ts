import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Prj1000: () => import('./projectList').then(m => m.ProjectList),
  Prj1000Functional: () => import('./projectList').then(m => m.ProjectList.functional),
  Prj1001: () => import('./projectForm').then(m => m.ProjectForm),
  Prj1010: () => import('./projectMovementList').then(m => m.ProjectMovementList),
  Prj2000: () => import('./projectDistributionList').then(m => m.ProjectDistributionList),
  Prj2000Functional: () =>
    import('./projectDistributionList').then(m => m.ProjectDistributionList.functional),
  Prj2001: () => import('./projectDistributionForm').then(m => m.ProjectDistributionForm),
  Prj2001Kalemler: () => import('./projectDistributionForm').then(m => m.ProjectDistributionLineForm),
  Prj3000: () => import('./projectSlipList').then(m => m.ProjectSlipList),
  Prj3000Functional: () => import('./projectSlipList').then(m => m.ProjectSlipList.functional),
  Prj3001: () => import('./projectSlipForm').then(m => m.ProjectSlipForm),
};
