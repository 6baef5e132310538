/*
 * Maps screen codes to functions that import a screen's module when they are called, so this table
 * itself loads none of them. The table is exported as `withRequiredData` returns it for
 * `userRecord`.
 */
import { userRecord } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = withRequiredData(userRecord, {
  Shy1000: () => import('./list/serviceFormList').then(m => m.ServiceFormList),
  Shy1001: () => import('./form/ServiceFormScreen').then(m => m.ServiceFormScreen),
  // Three codes share this module: it is evaluated once, and each entry picks its own export.
  Shy1001Sorunlar: () => import('./form/lineForms').then(m => m.ProblemLineForm),
  Shy1001YapilanIslemler: () => import('./form/lineForms').then(m => m.WorkLineForm),
  Shy1001AlinanHizmetler: () => import('./form/lineForms').then(m => m.PurchasedServiceLineForm),
  Shy1001MalzemeHizmet: () => import('./form/MaterialLineScreen').then(m => m.MaterialLineScreen),
  Shy1900: () => import('./typeLists').then(m => m.ServiceFormTypeList),
  Shy1910: () => import('./typeLists').then(m => m.ProblemSolutionTypeList),
  Shy1911: () => import('./typeLists').then(m => m.ProblemSolutionTypeForm),
});
