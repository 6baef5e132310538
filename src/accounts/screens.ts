import { userRecord } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = {
  Scf1100: () => import('./list/Scf1100').then(m => m.AccountList),
  Scf1100Functional: () => import('./list/Scf1100').then(m => m.AccountList.functional),
  Scf1100Adresler: () => import('./addresses/Scf1100Adresler').then(m => m.AccountAddressScreen),
  Scf1110: () => import('./movements/Scf1110').then(m => m.AccountMovementList),
  Scf1130: () => import('./addresses/Scf1130').then(m => m.AccountAddressList),
  Scf1140: () => import('./status/Scf1140').then(m => m.AccountStatusForm),
  Scf1200: () => import('./addresses/Scf1200').then(m => m.AccountContactList),
  Scf1300: () => import('./slips/Scf1300').then(m => m.AccountSlipList),
  Scf1300Functional: () => import('./slips/Scf1300').then(m => m.AccountSlipList.functional),
  Scf1301: () => import('./slips/Scf1301').then(m => m.AccountSlipForm),
  Scf1301Kalemler: () => import('./slips/Scf1301').then(m => m.AccountSlipLineForm),
  Scf1700: () => import('./groups/Scf1700').then(m => m.CompanyGroupList),
  Scf1701: () => import('./groups/Scf1701').then(m => m.CompanyGroupForm),
  Dag1100AdresGuncelle: () => import('./routes/Dag1100AdresGuncelle').then(m => m.VisitedAddressForm),
  Dag1100RotaDetay: () => import('./routes/Dag1100RotaDetay').then(m => m.VisitScreen),
  Dag1300: () => import('./regions/Dag1300').then(m => m.RegionList),
  Dag1300Functional: () => import('./regions/Dag1300').then(m => m.RegionList.functional),
  Scf1101: () => import('./card/Scf1101').then(m => m.AccountForm),
  Scf1101Adresler: () => import('./card/Scf1101').then(m => m.AccountAddressLineForm),
  Scf1101Yetkililer: () => import('./card/Scf1101').then(m => m.AccountContactLineForm),
  Scf1101Bankalar: () => import('./card/Scf1101').then(m => m.AccountBankLineForm),
  ...withRequiredData(userRecord, {
    Dag1100: () => import('./routes/Dag1100').then(m => m.RouteScreen),
    Dag1100RotaDisiZiyaret: () =>
      import('./routes/Dag1100RotaDisiZiyaret').then(m => m.VisitOutsideRouteScreen),
    Dag1400: () => import('./routes/Dag1400').then(m => m.VisitList),
  }),
};
