import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf2500: () => import('./offers/Scf2500').then(m => m.OfferList),
  Scf2500Functional: () => import('./offers/Scf2500').then(m => m.OfferList.functional),
  Scf2610: () => import('./definitions/definitions').then(m => m.CampaignList),
  Scf2650: () => import('./definitions/definitions').then(m => m.SalesAgreementList),
  Scf2670: () => import('./definitions/definitions').then(m => m.PriceGroupList),
  Scf2800: () => import('./services/Scf2800').then(m => m.ServiceItemList),
  Scf2801: () => import('./services/Scf2801').then(m => m.ServiceItemForm),
  Scf2801Birimler: () => import('./services/Scf2801').then(m => m.ServiceItemUnitForm),
  Scf2810: () => import('./services/Scf2810').then(m => m.ServiceMovementList),
  Scf2820: () => import('./definitions/definitions').then(m => m.DiscountCardList),
  Scf2840: () => import('./definitions/definitions').then(m => m.CostCardList),
  Scf4000: () => import('./definitions/definitions').then(m => m.PaymentPlanList),
  Scf4100: () => import('./definitions/definitions').then(m => m.BankPaymentPlanList),
  Scf6000: () => import('./people/Scf6000').then(m => m.SalespersonList),
};
