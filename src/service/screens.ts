import { userRecord } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = withRequiredData(userRecord, {
  Shy1000: () => import('./list/Shy1000').then(m => m.Shy1000),
  Shy1001: () => import('./form/Shy1001').then(m => m.Shy1001),
  Shy1001Sorunlar: () => import('./form/lines').then(m => m.Shy1001Sorunlar),
  Shy1001YapilanIslemler: () => import('./form/lines').then(m => m.Shy1001YapilanIslemler),
  Shy1001AlinanHizmetler: () => import('./form/lines').then(m => m.Shy1001AlinanHizmetler),
  Shy1001MalzemeHizmet: () => import('./form/Shy1001MalzemeHizmet').then(m => m.Shy1001MalzemeHizmet),
  Shy1900: () => import('./types').then(m => m.Shy1900),
  Shy1910: () => import('./types').then(m => m.Shy1910),
  Shy1911: () => import('./types').then(m => m.Shy1911),
});
