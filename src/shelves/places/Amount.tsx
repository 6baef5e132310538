import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { sameKey } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import { type Observable, useObservable } from '@/core/observable';
import type { Product, ShelfRow, ShelfStockLevel } from '@/core/records/stock';
import type { ListContext } from '@/framework/list/types';

/** A stock, and the rows that say how much of it lies on which shelf. */
export interface Held {
  stock: Pick<Product, '_key' | 'aciklama'>;
  amounts: readonly ShelfStockLevel[];
}

/** How much of the goods that were scanned lies on this shelf. */
export function Amount({
  row,
  list,
}: {
  row: ShelfRow;
  list: ListContext<{ held: Observable<readonly Held[]> }>;
}) {
  const held = useObservable(list.loadedData.held).find(one =>
    sameKey(row._key_scf_stokkart, one.stock._key),
  );
  const here = held?.amounts.find(one => sameKey(one._key_scf_rafyeri, row._key));
  return held && here ? (
    <Text style={styles.text}>
      {`${formatNumber(here.rafyerimiktar)} ${here.birimadi ?? ''} · ${held.stock.aciklama ?? ''}`}
    </Text>
  ) : null;
}

const styles = StyleSheet.create({
  text: { paddingHorizontal: 12, paddingBottom: 8, fontSize: 18, fontWeight: 'bold', color: colors.TEXTDARK },
});
