import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Rst1000: () => import('./board/TableBoardScreen').then(m => m.Rst1000),
  Rst1000KuryeIslem: () => import('./delivery/DeliveriesScreen').then(m => m.Rst1000KuryeIslem),
  Rst1000TopluKuryeAta: () => import('./delivery/TakeOverScreen').then(m => m.Rst1000TopluKuryeAta),
  Rst1000MasaBilgi: () => import('./tableInfo/TableInfoScreen').then(m => m.Rst1000MasaBilgi),
  Rst1000MasaDetay: () => import('./order/OrderScreen').then(m => m.Rst1000MasaDetay),
  Rst1000MasaIslem: () => import('./openTable/OpenTableScreen').then(m => m.Rst1000MasaIslem),
  Rst1000Tahsilat: () => import('./payment/PaymentScreen').then(m => m.Rst1000Tahsilat),
  Rst1000SiparisNotu: () => import('./order/KitchenNotesScreen').then(m => m.Rst1000SiparisNotu),
  Rst1010: () => import('./lists').then(m => m.Rst1010),
  Rst1100: () => import('./lists').then(m => m.Rst1100),
  Rst1200: () => import('./lists').then(m => m.Rst1200),
  Rst1300: () => import('./lists').then(m => m.Rst1300),
  Rst1700: () => import('./lists').then(m => m.Rst1700),
  Rst1700Functional: () => import('./lists').then(m => m.Rst1700.functional),
};
