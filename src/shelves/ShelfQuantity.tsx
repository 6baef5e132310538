import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { sameKey } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import { type Observable, useObservable } from '@/core/observable';
import type { Product, ShelfRow, ShelfStockLevel } from '@/core/records/stock';
import type { ListContext } from '@/framework/list/types';

/** A scanned product, and how much of it lies on which shelf. */
export interface ProductOnShelves {
  product: Pick<Product, '_key' | 'aciklama'>;
  levels: readonly ShelfStockLevel[];
}

/** What the list of shelves has to load for `ShelfQuantity`. */
export interface ScannedProducts {
  /** The last ten products that were scanned, newest first. */
  scannedProducts: Observable<readonly ProductOnShelves[]>;
}

/**
 * Shows below a shelf in the list how much of the scanned product lies there. Draws nothing if no product was scanned.
 */
export function ShelfQuantity({ row, list }: { row: ShelfRow; list: ListContext<ScannedProducts> }) {
  const productOnShelves = useObservable(list.loadedData.scannedProducts).find(one =>
    sameKey(row._key_scf_stokkart, one.product._key),
  );
  const levelOnShelf = productOnShelves?.levels.find(one => sameKey(one._key_scf_rafyeri, row._key));
  return productOnShelves && levelOnShelf ? (
    <Text style={styles.text}>
      {`${formatNumber(levelOnShelf.rafyerimiktar)} ${levelOnShelf.birimadi ?? ''} · ${productOnShelves.product.aciklama ?? ''}`}
    </Text>
  ) : null;
}

const styles = StyleSheet.create({
  text: { paddingHorizontal: 12, paddingBottom: 8, fontSize: 18, fontWeight: 'bold', color: colors.TEXTDARK },
});
