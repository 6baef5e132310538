import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  NuvFilterPage: () => import('./list/FilterPage').then(m => m.NuvFilterPage),
  NuvSortsPage: () => import('./list/SortsPage').then(m => m.NuvSortsPage),
  NuvParamsPage: () => import('./list/ParamsPage').then(m => m.NuvParamsPage),
  NuvListDesigner: () => import('./rows/Designer').then(m => m.NuvListDesigner),
};
