import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Rst1000: () => import('./tables/Rst1000').then(m => m.Rst1000),
  Rst1000KuryeIslem: () => import('./delivery/Rst1000KuryeIslem').then(m => m.Rst1000KuryeIslem),
  Rst1000TopluKuryeAta: () => import('./delivery/Rst1000TopluKuryeAta').then(m => m.Rst1000TopluKuryeAta),
  Rst1000MasaBilgi: () => import('./info/Rst1000MasaBilgi').then(m => m.Rst1000MasaBilgi),
  Rst1000MasaDetay: () => import('./order/Rst1000MasaDetay').then(m => m.Rst1000MasaDetay),
  Rst1000MasaIslem: () => import('./table/Rst1000MasaIslem').then(m => m.Rst1000MasaIslem),
  Rst1000Tahsilat: () => import('./payment/Rst1000Tahsilat').then(m => m.Rst1000Tahsilat),
  Rst1000SiparisNotu: () => import('./order/Rst1000SiparisNotu').then(m => m.Rst1000SiparisNotu),
  Rst1010: () => import('./lists').then(m => m.Rst1010),
  Rst1100: () => import('./lists').then(m => m.Rst1100),
  Rst1200: () => import('./lists').then(m => m.Rst1200),
  Rst1300: () => import('./lists').then(m => m.Rst1300),
  Rst1700: () => import('./lists').then(m => m.Rst1700),
  Rst1700Functional: () => import('./lists').then(m => m.Rst1700.functional),
};
