import { userRecord } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = withRequiredData(userRecord, {
  Shy1000: () => import('./list/Shy1000').then(m => m.ServiceFormList),
  Shy1001: () => import('./form/Shy1001').then(m => m.ServiceFormScreen),
  Shy1001Sorunlar: () => import('./form/lines').then(m => m.ProblemLineForm),
  Shy1001YapilanIslemler: () => import('./form/lines').then(m => m.WorkLineForm),
  Shy1001AlinanHizmetler: () => import('./form/lines').then(m => m.PurchasedServiceLineForm),
  Shy1001MalzemeHizmet: () => import('./form/Shy1001MalzemeHizmet').then(m => m.MaterialLineScreen),
  Shy1900: () => import('./types').then(m => m.ServiceFormTypeList),
  Shy1910: () => import('./types').then(m => m.ProblemSolutionTypeList),
  Shy1911: () => import('./types').then(m => m.ProblemSolutionTypeForm),
});
