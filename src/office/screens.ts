import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Sis5100: () => import('./files/Sis5100').then(m => m.AttachedFileList),
  Sis5101: () => import('./files/Sis5101').then(m => m.AttachedFileForm),
};
