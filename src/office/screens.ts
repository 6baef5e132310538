/*
 * Maps screen codes to loaders that import a screen's module on demand.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Sis5100: () => import('./files/attachedFileList').then(m => m.AttachedFileList),
  Sis5101: () => import('./files/attachedFileForm').then(m => m.AttachedFileForm),
};
