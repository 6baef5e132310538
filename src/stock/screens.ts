import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf2100: () => import('./cards/Scf2100').then(m => m.ProductList),
  Scf2300: () => import('./cards/Scf2100').then(m => m.ProductPickList),
  Scf2101: () => import('./cards/Scf2101').then(m => m.ProductForm),
  Scf2101Birimler: () => import('./cards/Scf2101').then(m => m.ProductUnitForm),
  Scf2101Barkodlar: () => import('./cards/Scf2101').then(m => m.ProductBarcodeForm),
  Scf2101Tedarikciler: () => import('./cards/Scf2101').then(m => m.SupplierLineForm),
  Scf2101Alternatifler: () => import('./cards/Scf2101').then(m => m.AlternativeLineForm),
  Scf2101EkMalzemeler: () => import('./cards/Scf2101').then(m => m.ExtraMaterialLineForm),
  Scf2101Kategoriler: () => import('./cards/Scf2101').then(m => m.CategoryLineForm),
  Scf2103: () => import('./prices/Scf2103').then(m => m.PriceCheckScreen),
  Scf2110: () => import('./movements/Scf2110').then(m => m.ProductMovementList),
  Scf2130: () => import('./status/Scf2130').then(m => m.ProductStatusForm),
  Scf2140: () => import('./recipes/Scf2140').then(m => m.RecipeList),
  Scf2170: () => import('./quantities/Scf2170').then(m => m.VariantStockLevelList),
  Scf2180: () => import('./vehicles/Scf2180').then(m => m.DeliveryVehicleList),
  Scf2320: () => import('./quantities/Scf2320').then(m => m.WarehouseStockLevelList),
  Scf5200: () => import('./categories/Scf5200').then(m => m.ProductCategoryList),
  Scf2190: () => import('./brands/Scf2190').then(m => m.BrandList),
  Scf2191: () => import('./brands/Scf2191').then(m => m.BrandForm),
};
