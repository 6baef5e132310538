/*
 * Maps screen codes to functions that import a module when called and pick one export from it. The
 * screen modules are therefore not loaded by this table itself, but on the first call that needs
 * them. Some codes share a module and differ just in the export they take.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf2350: () => import('./stocktakes/stocktakeList').then(m => m.StocktakeList),
  Scf2360: () => import('./stocktakes/stocktakeList').then(m => m.StocktakePickList),
  Scf2361: () => import('./stocktakes/stocktake').then(m => m.StocktakeScreen),
  Scf2361KalemDuzenle: () => import('./stocktakes/stocktakeLine').then(m => m.StocktakeLineScreen),
  Scf2361SayimFisiEkle: () => import('./stocktakes/newStocktake').then(m => m.NewStocktakeForm),
  Scf2370: () => import('./returnReasonList').then(m => m.ReturnReasonList),
  Scf2400: () => import('./serials/serialAndLotLists').then(m => m.SerialList),
  // The module is evaluated once, so this is the `functional` part of the very `SerialList` object
  // that Scf2400 yields.
  Scf2400Functional: () => import('./serials/serialAndLotLists').then(m => m.SerialList.functional),
  Scf2401: () => import('./serials/serialOrLot').then(m => m.SerialOrLotForm),
  Scf2440: () => import('./serials/serialAndLotLists').then(m => m.LotList),
  Scf2440Functional: () => import('./serials/serialAndLotLists').then(m => m.LotList.functional),
  Scf2420: () => import('./serials/barcodeDefinitionList').then(m => m.BarcodeDefinitionList),
  Scf2700: () => import('./slips/materialSlipList').then(m => m.MaterialSlipList),
  Scf2700Functional: () => import('./slips/materialSlipList').then(m => m.MaterialSlipList.functional),
  Scf2750: () => import('./slips/productionSlipList').then(m => m.ProductionSlipList),
  Scf2750Functional: () => import('./slips/productionSlipList').then(m => m.ProductionSlipList.functional),
  Scf2751: () => import('./slips/productionSlip').then(m => m.ProductionSlipForm),
  // The slip's form and its line form come from one module, so opening either loads both.
  Scf2751Kalemler: () => import('./slips/productionSlip').then(m => m.ProductionSlipLineForm),
};
