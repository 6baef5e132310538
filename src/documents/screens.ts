import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Scf2201: () => import('./Scf2201').then(m => m.Scf2201),
  Scf2201Kalemler: () => import('./Scf2201Kalemler').then(m => m.Scf2201Kalemler),
  Scf2201Altlar: () => import('./Scf2201Altlar').then(m => m.Scf2201Altlar),
  Scf2201TopluKalemEkle: () => import('./Scf2201TopluKalemEkle').then(m => m.Scf2201TopluKalemEkle),
  Scf2300Varyant: () => import('./Scf2300Varyant').then(m => m.Scf2300Varyant),
  Scf2220: () => import('./invoices/Scf2220').then(m => m.Scf2220),
};
