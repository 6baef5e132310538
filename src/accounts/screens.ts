/*
 * Maps screen codes to functions that import a module when called and pick one export from it.
 * Loading this table therefore loads none of the screens, and a new entry should keep its import
 * inside the function. Several codes can share one module.
 */
import { userRecord } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = {
  Scf1100: () => import('./list/accountList').then(m => m.AccountList),
  // Same module as the entry above, but its `functional` variant under a code of its own.
  Scf1100Functional: () => import('./list/accountList').then(m => m.AccountList.functional),
  Scf1100Adresler: () => import('./addresses/AccountAddressScreen').then(m => m.AccountAddressScreen),
  Scf1110: () => import('./movements/accountMovementList').then(m => m.AccountMovementList),
  Scf1130: () => import('./addresses/accountAddressList').then(m => m.AccountAddressList),
  Scf1140: () => import('./status/accountStatusForm').then(m => m.AccountStatusForm),
  Scf1200: () => import('./addresses/accountContactList').then(m => m.AccountContactList),
  Scf1300: () => import('./slips/accountSlipList').then(m => m.AccountSlipList),
  Scf1300Functional: () => import('./slips/accountSlipList').then(m => m.AccountSlipList.functional),
  Scf1301: () => import('./slips/accountSlipForm').then(m => m.AccountSlipForm),
  // Lines have their own code, although their form is in the same module as the slip's.
  Scf1301Kalemler: () => import('./slips/accountSlipForm').then(m => m.AccountSlipLineForm),
  Scf1700: () => import('./groups/companyGroupList').then(m => m.CompanyGroupList),
  Scf1701: () => import('./groups/companyGroupForm').then(m => m.CompanyGroupForm),
  // `works` opens this screen by the same text. It is a plain string there, so the compiler won't
  // notice if only one of them is renamed.
  Dag1100AdresGuncelle: () => import('./routes/visitedAddressForm').then(m => m.VisitedAddressForm),
  Dag1100RotaDetay: () => import('./routes/VisitScreen').then(m => m.VisitScreen),
  Dag1300: () => import('./regions/regionList').then(m => m.RegionList),
  Dag1300Functional: () => import('./regions/regionList').then(m => m.RegionList.functional),
  Scf1101: () => import('./card/accountForm').then(m => m.AccountForm),
  Scf1101Adresler: () => import('./card/accountForm').then(m => m.AccountAddressLineForm),
  Scf1101Yetkililer: () => import('./card/accountForm').then(m => m.AccountContactLineForm),
  Scf1101Bankalar: () => import('./card/accountForm').then(m => m.AccountBankLineForm),
  ...withRequiredData(userRecord, {
    // These three go through `withRequiredData` with `userRecord`; an entry moved out of this
    // block loses that step.
    Dag1100: () => import('./routes/RouteScreen').then(m => m.RouteScreen),
    Dag1100RotaDisiZiyaret: () =>
      import('./routes/VisitOutsideRouteScreen').then(m => m.VisitOutsideRouteScreen),
    Dag1400: () => import('./routes/visitList').then(m => m.VisitList),
  }),
};
