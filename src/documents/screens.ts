/*
 * Maps each screen code to a loader: the dynamic import runs only when the loader is called, and
 * `then` picks the export, whose name must match the module's.
 */
import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  Scf2201: () => import('./page/Scf2201').then(m => m.Scf2201),
  Scf2201Kalemler: () => import('./lines/Scf2201Kalemler').then(m => m.Scf2201Kalemler),
  Scf2201Altlar: () => import('./lines/Scf2201Altlar').then(m => m.Scf2201Altlar),
  Scf2201TopluKalemEkle: () => import('./scan/Scf2201TopluKalemEkle').then(m => m.Scf2201TopluKalemEkle),
  Scf2300Varyant: () => import('./scan/Scf2300Varyant').then(m => m.Scf2300Varyant),
  Scf2220: () => import('./invoices/Scf2220').then(m => m.Scf2220),
};
