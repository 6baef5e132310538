import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { hasKey, keyNumber, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import type { ProductRow, VariantStockLevel } from '@/core/records/stock';
import { zxcommon } from '@/core/zxcommon';
import { warehouseChoices } from '@/framework/list/commonOptions';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import {
  type ListContext,
  NO_RESTRICTION,
  type RequestPart,
  type SelectedQuantity,
} from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { identityOfVariant, quantitiesByWarehouse } from './variantQuantities';

/** A variant with its stock level and what the user wants to take of it. */
type VariantRow = VariantStockLevel & SelectedQuantity;

/** Returns the product that the opening screen has handed over. */
const productOf = ({ screenParams }: ListContext): ProductRow | undefined =>
  screenParams.parameters?.dataScreen;

/**
 * Shows below a variant its quantity in each warehouse. Draws nothing if one warehouse is chosen: the row has that
 * quantity.
 */
function WarehouseQuantities({ row, list }: { row: VariantRow; list: ListContext }) {
  if (list.screenParams.mode !== 'list' || list.optionValues.depo !== NO_RESTRICTION) return null;
  return quantitiesByWarehouse(row).map(({ key, name, quantity }) => (
    <View key={key} style={styles.line}>
      <Text style={styles.name} numberOfLines={1}>
        {name}
      </Text>
      <Text style={styles.quantity}>{zxcommon.zxNumericEdit(quantity, 'miktar')}</Text>
    </View>
  ));
}

/**
 * Returns what the list adds to its request to get the quantities in one warehouse (`value`: its key) or, for
 * `NO_RESTRICTION`, in all that the user may see. The list stays empty if he may see none.
 */
function requestForWarehouse(value: unknown): RequestPart {
  const visibleWarehouses = data.depoListMiktar.map(row => row._key);
  return visibleWarehouses.length
    ? { params: { __depolar: value === NO_RESTRICTION ? visibleWarehouses : [keyNumber(value)] } }
    : { matchesNothing: true };
}

/**
 * Users see how much there is of each variant of a product, such as sizes and colours. For a document they also enter
 * how much to take.
 */
export const VariantStockLevelList = defineList<VariantRow>({
  code: 'Scf2170',
  title: 'Varyant Miktarları',
  method: methods.stokVaryantMiktar,
  fieldListCode: false,
  rights: { list: 'scf.scf2350' },
  baseRequest: list =>
    hasKey(productOf(list)?._key) ? { params: { _key: productOf(list)?._key } } : { matchesNothing: true },
  headers: [
    createHeading(list => {
      const place = data.depoListMiktar.find(row => sameKey(row._key, list.optionValues.depo))?.depoadi;
      return [productOf(list)?.aciklama, [productOf(list)?.stokkartkodu, place ?? 'Tüm Depolar'].join(' · ')];
    }),
  ],
  searchFields: ['ozellikler'],
  options: [
    {
      key: 'depo',
      title: 'Depo',
      choices: () => [[NO_RESTRICTION, 'Tüm Depolar'], ...warehouseChoices(data.depoListMiktar)],
      initialValue: ({ screenParams }: ListContext) =>
        keyText(screenParams.props.selectedDepoKey) || NO_RESTRICTION,
      isLocked: ({ screenParams }: ListContext) => screenParams.mode !== 'list',
      requestPart: requestForWarehouse,
    },
  ],
  row: {
    nameField: 'ozellikler',
    identityOf: identityOfVariant,
    fieldTypes: { toplammiktar: 'numeric' },
    footer: WarehouseQuantities,
    design: rowDesign(['ozellikler #1E8CCC 14 left 4', 'toplammiktar black 16 bold right 1 miktar']),
  },
  tapAction: null,
  rowMenu: [designAction],
  pick: {
    quantityOfEveryRow: () => ({ selectedMiktar: '' }),
    createAnswer: rows => rows.map(row => ({ no: row.barkod, miktar: row.selectedMiktar })),
  },
});

const styles = StyleSheet.create({
  line: { flexDirection: 'row', gap: 12, paddingHorizontal: 12, paddingBottom: 6 },
  name: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  quantity: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, fontVariant: ['tabular-nums'] },
});
