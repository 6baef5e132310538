import { userRecord } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = {
  Scf1100: () => import('./list/Scf1100').then(m => m.Scf1100),
  Scf1100Functional: () => import('./list/Scf1100').then(m => m.Scf1100.functional),
  Scf1100Adresler: () => import('./addresses/Scf1100Adresler').then(m => m.Scf1100Adresler),
  Scf1110: () => import('./movements/Scf1110').then(m => m.Scf1110),
  Scf1130: () => import('./addresses/Scf1130').then(m => m.Scf1130),
  Scf1140: () => import('./status/Scf1140').then(m => m.Scf1140),
  Scf1200: () => import('./addresses/Scf1200').then(m => m.Scf1200),
  Scf1300: () => import('./slips/Scf1300').then(m => m.Scf1300),
  Scf1300Functional: () => import('./slips/Scf1300').then(m => m.Scf1300.functional),
  Scf1301: () => import('./slips/Scf1301').then(m => m.Scf1301),
  Scf1301Kalemler: () => import('./slips/Scf1301').then(m => m.Scf1301Kalemler),
  Scf1700: () => import('./groups/Scf1700').then(m => m.Scf1700),
  Scf1701: () => import('./groups/Scf1701').then(m => m.Scf1701),
  Dag1100AdresGuncelle: () => import('./routes/Dag1100AdresGuncelle').then(m => m.Dag1100AdresGuncelle),
  Dag1100RotaDetay: () => import('./routes/Dag1100RotaDetay').then(m => m.Dag1100RotaDetay),
  Dag1300: () => import('./regions/Dag1300').then(m => m.Dag1300),
  Dag1300Functional: () => import('./regions/Dag1300').then(m => m.Dag1300.functional),
  Scf1101: () => import('./card/Scf1101').then(m => m.Scf1101),
  Scf1101Adresler: () => import('./card/Scf1101').then(m => m.Scf1101Adresler),
  Scf1101Yetkililer: () => import('./card/Scf1101').then(m => m.Scf1101Yetkililer),
  Scf1101Bankalar: () => import('./card/Scf1101').then(m => m.Scf1101Bankalar),
  ...withRequiredData(userRecord, {
    Dag1100: () => import('./routes/Dag1100').then(m => m.Dag1100),
    Dag1100RotaDisiZiyaret: () =>
      import('./routes/Dag1100RotaDisiZiyaret').then(m => m.Dag1100RotaDisiZiyaret),
    Dag1400: () => import('./routes/Dag1400').then(m => m.Dag1400),
  }),
};
