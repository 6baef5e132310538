/*
 * Lists the variants of the product in `dataScreen` with their quantities. In the mode "list",
 * users choose a warehouse, and with all chosen each row also shows its quantities by warehouse.
 * In other modes the warehouse is fixed, and picked rows are answered as barcodes with quantities.
 */
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { hasKey, keyNumber, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { zxcommon } from '@/core/zxcommon';
import { defineList } from '@/framework/list/define';
import { rowDesign } from '@/framework/list/entries';
import { heading } from '@/framework/list/heading';
import { warehouseChoices } from '@/framework/list/options';
import { ALL, type Ctx, type Part, type Row } from '@/framework/list/types';
import { design } from '@/framework/rows/design';
import { byWarehouse, variantId } from './variants';

interface Variant extends Row {
  ozellikler: string;
  toplammiktar: string;
  barkod: string;
}

const stockOf = ({ opening }: Ctx) => opening.parameters?.dataScreen;

/** A single warehouse's quantity is the total already. */
function Warehouses({ row, list }: { row: Variant; list: Ctx }) {
  if (list.opening.mode !== 'list' || list.chosen.depo !== ALL) return null;
  return byWarehouse(row).map(({ key, name, quantity }) => (
    <View key={key} style={styles.line}>
      <Text style={styles.name} numberOfLines={1}>
        {name}
      </Text>
      <Text style={styles.quantity}>{zxcommon.zxNumericEdit(quantity, 'miktar')}</Text>
    </View>
  ));
}

function inWarehouses(value: unknown): Part {
  const seen = data.depoListMiktar.map(row => row._key);
  // For all warehouses it names each one that the user may see, such as [3, 5], so the total
  // covers no others. If he may see none, nothing is requested.
  return seen.length ? { params: { __depolar: value === ALL ? seen : [keyNumber(value)] } } : { none: true };
}

/** Sizes and colours of one stock: how many there are, and for a document how many to take. */
export const Scf2170 = defineList<Variant>({
  code: 'Scf2170',
  title: 'Varyant Miktarları',
  method: methods.stokVaryantMiktar,
  template: false,
  rights: { list: 'scf.scf2350' },
  // Without a product's key nothing is requested. The check also allows reading `_key` directly
  // afterwards.
  base: c => (hasKey(stockOf(c)?._key) ? { params: { _key: stockOf(c)._key } } : { none: true }),
  top: [
    heading(c => {
      const place = data.depoListMiktar.find(row => sameKey(row._key, c.chosen.depo))?.depoadi;
      return [stockOf(c)?.aciklama, [stockOf(c)?.stokkartkodu, place ?? 'Tüm Depolar'].join(' · ')];
    }),
  ],
  search: ['ozellikler'],
  options: [
    {
      key: 'depo',
      title: 'Depo',
      choices: () => [[ALL, 'Tüm Depolar'], ...warehouseChoices(data.depoListMiktar)],
      // The product list hands over its own chosen warehouse as `selectedDepoKey`. An empty key
      // falls back to all warehouses.
      start: ({ opening }: Ctx) => keyText(opening.props.selectedDepoKey) || ALL,
      fixed: ({ opening }: Ctx) => opening.mode !== 'list',
      part: inWarehouses,
    },
  ],
  row: {
    name: 'ozellikler',
    same: variantId,
    types: { toplammiktar: 'numeric' },
    below: Warehouses,
    design: design(['ozellikler #1E8CCC 14 left 4', 'toplammiktar black 16 bold right 1 miktar']),
  },
  tap: null,
  menu: [rowDesign],
  pick: {
    // Quantities start empty, so none is suggested.
    fill: () => ({ selectedMiktar: '' }),
    // The variant is identified by its barcode alone, and the quantity is passed on as it stands
    // in the row, without conversion.
    answer: rows => rows.map(row => ({ no: row.barkod, miktar: row.selectedMiktar })),
  },
});

const styles = StyleSheet.create({
  line: { flexDirection: 'row', gap: 12, paddingHorizontal: 12, paddingBottom: 6 },
  name: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  quantity: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, fontVariant: ['tabular-nums'] },
});
