/*
 * Maps the codes of system screens to functions that import them on demand.
 */
import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Sis1250: () => import('./lists/Sis1250').then(m => m.Sis1250),
  Sis3100: () => import('./lists/Sis3100').then(m => m.Sis3100),
  // The six codes from here on share one module, so the first one opened loads the definitions of
  // all.
  Sis3400: () => import('./lists/definitions').then(m => m.Sis3400),
  Sis3600: () => import('./lists/definitions').then(m => m.Sis3600),
  Sis3610: () => import('./lists/definitions').then(m => m.Sis3610),
  Sis3620: () => import('./lists/definitions').then(m => m.Sis3620),
  Sis3630: () => import('./lists/definitions').then(m => m.Sis3630),
  Sis9100: () => import('./lists/definitions').then(m => m.Sis9100),
};
