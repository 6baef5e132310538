import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf2350: () => import('./counts/Scf2350').then(m => m.StocktakeList),
  Scf2360: () => import('./counts/Scf2350').then(m => m.StocktakePickList),
  Scf2361: () => import('./counts/Scf2361').then(m => m.StocktakeScreen),
  Scf2361KalemDuzenle: () => import('./counts/Scf2361KalemDuzenle').then(m => m.StocktakeLineScreen),
  Scf2361SayimFisiEkle: () => import('./counts/Scf2361SayimFisiEkle').then(m => m.NewStocktakeForm),
  Scf2370: () => import('./counts/Scf2370').then(m => m.ReturnReasonList),
  Scf2400: () => import('./serials/serials').then(m => m.SerialList),
  Scf2400Functional: () => import('./serials/serials').then(m => m.SerialList.functional),
  Scf2401: () => import('./serials/Scf2401').then(m => m.SerialOrLotForm),
  Scf2440: () => import('./serials/serials').then(m => m.LotList),
  Scf2440Functional: () => import('./serials/serials').then(m => m.LotList.functional),
  Scf2420: () => import('./serials/serials').then(m => m.BarcodeDefinitionList),
  Scf2700: () => import('./slips/Scf2700').then(m => m.MaterialSlipList),
  Scf2700Functional: () => import('./slips/Scf2700').then(m => m.MaterialSlipList.functional),
  Scf2750: () => import('./slips/Scf2750').then(m => m.ProductionSlipList),
  Scf2750Functional: () => import('./slips/Scf2750').then(m => m.ProductionSlipList.functional),
  Scf2751: () => import('./slips/Scf2751').then(m => m.ProductionSlipForm),
  Scf2751Kalemler: () => import('./slips/Scf2751').then(m => m.ProductionSlipLineForm),
};
