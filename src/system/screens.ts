import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Sis1250: () => import('./lists/Sis1250').then(m => m.Sis1250),
  Sis3100: () => import('./lists/Sis3100').then(m => m.Sis3100),
};
