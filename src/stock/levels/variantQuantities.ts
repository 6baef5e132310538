import { data } from '@/core/data';
import { keyText } from '@/core/keys';
import { toBig } from '@/core/numbers';
import type { VariantFeatures, VariantStockLevel } from '@/core/records/stock';

/** Returns a text that tells a product's variants from each other, made of the keys of their features. */
export const identityOfVariant = (row: VariantFeatures): string =>
  ([1, 2, 3, 4, 5, 6, 7, 8, 9] as const).map(n => keyText(row[`_key_scf_stokkart_ozellik${n}`])).join('/');

/**
 * Returns the variant's quantity in each warehouse that has some of it, with key and name of the warehouse; [] if none
 * has. The name is "" if the user may not see that warehouse.
 */
export function quantitiesByWarehouse(
  row: Partial<VariantStockLevel>,
): { key: string; name: string; quantity: string }[] {
  return Object.entries(row).flatMap(([field, value]) => {
    const [name = '', key] = field.split('$');
    if (!key || !name.includes('miktar') || !toBig(value) || toBig(value)!.eq(0)) return [];
    const warehouse = data.depoListMiktar.find(one => keyText(one._key) === key);
    return [
      { key, name: warehouse ? `${warehouse.subeadi} - ${warehouse.depoadi}` : '', quantity: String(value) },
    ];
  });
}
