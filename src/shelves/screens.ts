import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf7000: () => import('./places/Scf7000').then(m => m.ShelfList),
  Scf7000Functional: () => import('./places/Scf7000').then(m => m.ShelfList.functional),
  Scf7000Stoklar: () => import('./places/Scf7000Stoklar').then(m => m.ProductsOnShelfList),
  Scf7001: () => import('./places/Scf7001').then(m => m.ShelfForm),
  Scf7100: () => import('./slips/Scf7100').then(m => m.ShelfSlipList),
  Scf7101: () => import('./slips/Scf7101').then(m => m.ShelfSlipScreen),
  Scf7101CikisFisi: () => import('./slips/Scf7101CikisFisi').then(m => m.NewDocumentsForm),
  Scf7101IslemlerSeriLot: () => import('./slips/steps').then(m => m.MovementSerialsAndLotsList),
  Scf7101Kalemler: () => import('./slips/Scf7101Kalemler').then(m => m.DocumentLineList),
  Scf7101Rafyerleri: () => import('./slips/steps').then(m => m.ShelvesWithProductList),
  Scf7106: () => import('./slips/steps').then(m => m.ShelfMovementList),
};
