/*
 * Maps screen codes to loaders, each of which imports a module when it is called and picks one
 * export from it. The module system keeps a loaded module, so codes that name the same one share
 * it.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf7000: () => import('./shelfList').then(m => m.ShelfList),
  Scf7000Functional: () => import('./shelfList').then(m => m.ShelfList.functional),
  // The shelf list opens its products by this code, so both must change together.
  Scf7000Stoklar: () => import('./productsOnShelfList').then(m => m.ProductsOnShelfList),
  Scf7001: () => import('./shelfForm').then(m => m.ShelfForm),
  Scf7100: () => import('./slips/shelfSlipList').then(m => m.ShelfSlipList),
  Scf7101: () => import('./slips/shelfSlip').then(m => m.ShelfSlipScreen),
  Scf7101CikisFisi: () => import('./slips/newDocumentsForm').then(m => m.NewDocumentsForm),
  Scf7101IslemlerSeriLot: () => import('./slips/shelfMovementLists').then(m => m.MovementSerialsAndLotsList),
  Scf7101Kalemler: () => import('./slips/documentLineList').then(m => m.DocumentLineList),
  Scf7101Rafyerleri: () => import('./slips/shelfMovementLists').then(m => m.ShelvesWithProductList),
  Scf7106: () => import('./slips/shelfMovementLists').then(m => m.ShelfMovementList),
};
