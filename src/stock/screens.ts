/*
 * Maps the codes of stock screens to functions that load them. A module is requested only when its
 * function is called, and `then` picks the one export that is the screen, because `import()`
 * resolves to the whole module.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf2100: () => import('./products/productList').then(m => m.ProductList),
  // Comes from the same module as Scf2100 but picks another export, so a change to productList can
  // reach both codes.
  Scf2300: () => import('./products/productList').then(m => m.ProductPickList),
  Scf2101: () => import('./products/productForm').then(m => m.ProductForm),
  // The line forms from here to Scf2101Kategoriler live in one module with Scf2101. Once any of
  // them has loaded it, the others get the same module instance.
  Scf2101Birimler: () => import('./products/productForm').then(m => m.ProductUnitForm),
  Scf2101Barkodlar: () => import('./products/productForm').then(m => m.ProductBarcodeForm),
  Scf2101Tedarikciler: () => import('./products/productForm').then(m => m.SupplierLineForm),
  Scf2101Alternatifler: () => import('./products/productForm').then(m => m.AlternativeLineForm),
  Scf2101EkMalzemeler: () => import('./products/productForm').then(m => m.ExtraMaterialLineForm),
  Scf2101Kategoriler: () => import('./products/productForm').then(m => m.CategoryLineForm),
  Scf2103: () => import('./prices/priceCheck').then(m => m.PriceCheckScreen),
  Scf2110: () => import('./products/productMovementList').then(m => m.ProductMovementList),
  Scf2130: () => import('./levels/productStatus').then(m => m.ProductStatusForm),
  Scf2140: () => import('./products/recipeList').then(m => m.RecipeList),
  Scf2170: () => import('./levels/variantStockLevelList').then(m => m.VariantStockLevelList),
  Scf2180: () => import('./deliveryVehicleList').then(m => m.DeliveryVehicleList),
  Scf2320: () => import('./levels/warehouseStockLevelList').then(m => m.WarehouseStockLevelList),
  Scf5200: () => import('./products/productCategoryList').then(m => m.ProductCategoryList),
  Scf2190: () => import('./brands/brandList').then(m => m.BrandList),
  Scf2191: () => import('./brands/brandForm').then(m => m.BrandForm),
};
