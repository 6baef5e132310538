import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  NuvFilterPage: () => import('./list/FilterPage').then(m => m.NuvFilterPage),
  NuvSortsPage: () => import('./list/SortsPage').then(m => m.NuvSortsPage),
  NuvParamsPage: () => import('./list/ParamsPage').then(m => m.NuvParamsPage),
  NuvListDesigner: () => import('./rows/RowDesigner').then(m => m.NuvListDesigner),
  NuvImageManager: () => import('./photos/NuvImageManager').then(m => m.NuvImageManager),
};

/** Sends photos in the background that an earlier login has left unsent on the device. */
export const atLogin = async (): Promise<void> =>
  (await import('./photos/photoQueue')).sendPhotosOfEarlierRuns();
