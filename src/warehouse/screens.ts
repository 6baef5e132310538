import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf2350: () => import('./counts/Scf2350').then(m => m.Scf2350),
  Scf2360: () => import('./counts/Scf2350').then(m => m.Scf2360),
  Scf2361: () => import('./counts/Scf2361').then(m => m.Scf2361),
  Scf2361KalemDuzenle: () => import('./counts/Scf2361KalemDuzenle').then(m => m.Scf2361KalemDuzenle),
  Scf2361SayimFisiEkle: () => import('./counts/Scf2361SayimFisiEkle').then(m => m.Scf2361SayimFisiEkle),
  Scf2370: () => import('./counts/Scf2370').then(m => m.Scf2370),
  Scf2400: () => import('./serials/serials').then(m => m.Scf2400),
  Scf2400Functional: () => import('./serials/serials').then(m => m.Scf2400.functional),
  Scf2401: () => import('./serials/Scf2401').then(m => m.Scf2401),
  Scf2440: () => import('./serials/serials').then(m => m.Scf2440),
  Scf2440Functional: () => import('./serials/serials').then(m => m.Scf2440.functional),
  Scf2420: () => import('./serials/serials').then(m => m.Scf2420),
  Scf2700: () => import('./slips/Scf2700').then(m => m.Scf2700),
  Scf2700Functional: () => import('./slips/Scf2700').then(m => m.Scf2700.functional),
  Scf2750: () => import('./slips/Scf2750').then(m => m.Scf2750),
  Scf2750Functional: () => import('./slips/Scf2750').then(m => m.Scf2750.functional),
  Scf2751: () => import('./slips/Scf2751').then(m => m.Scf2751),
  Scf2751Kalemler: () => import('./slips/Scf2751').then(m => m.Scf2751Kalemler),
};
