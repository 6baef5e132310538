/*
 * Connects screen names with functions that load them. A module is imported only when its function
 * is called, and `then` picks the export that belongs to the screen. Several names can share a
 * module, which is then evaluated just once.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf2500: () => import('./offers/offerList').then(m => m.OfferList),
  // Takes the `functional` property of the same list, so both names depend on the one definition
  // in `offerList`.
  Scf2500Functional: () => import('./offers/offerList').then(m => m.OfferList.functional),
  Scf2610: () => import('./definitions/definitionLists').then(m => m.CampaignList),
  Scf2650: () => import('./definitions/definitionLists').then(m => m.SalesAgreementList),
  Scf2670: () => import('./definitions/definitionLists').then(m => m.PriceGroupList),
  Scf2800: () => import('./services/serviceItemList').then(m => m.ServiceItemList),
  Scf2801: () => import('./services/serviceItemForm').then(m => m.ServiceItemForm),
  Scf2801Birimler: () => import('./services/serviceItemForm').then(m => m.ServiceItemUnitForm),
  Scf2810: () => import('./services/serviceMovementList').then(m => m.ServiceMovementList),
  Scf2820: () => import('./definitions/definitionLists').then(m => m.DiscountCardList),
  Scf2840: () => import('./definitions/definitionLists').then(m => m.CostCardList),
  Scf4000: () => import('./definitions/definitionLists').then(m => m.PaymentPlanList),
  Scf4100: () => import('./definitions/definitionLists').then(m => m.BankPaymentPlanList),
  Scf6000: () => import('./salespeople/salespersonList').then(m => m.SalespersonList),
};
