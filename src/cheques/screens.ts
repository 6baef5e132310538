/*
 * Maps screen codes to functions that import a screen's module only when called, so reading the
 * table loads no screen. Codes can share a module: the `Functional` ones take the list's
 * `functional` property from it.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Bcs2000: () => import('./chequeList').then(m => m.ChequeList),
  Bcs2000Functional: () => import('./chequeList').then(m => m.ChequeList.functional),
  Bcs2001: () => import('./chequeForm').then(m => m.ChequeForm),
  Bcs2010: () => import('./chequeMovementList').then(m => m.ChequeMovementList),
  Bcs2010Functional: () => import('./chequeMovementList').then(m => m.ChequeMovementList.functional),
  Bcs2100: () => import('./chequeSlipList').then(m => m.ChequeSlipList),
  Bcs2101: () => import('./chequeSlipForm').then(m => m.ChequeSlipForm),
  Bcs2101Kalemler: () => import('./chequeSlipForm').then(m => m.ChequeSlipLineForm),
};
