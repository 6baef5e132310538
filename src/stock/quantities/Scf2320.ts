import { data, thisPeriod } from '@/core/data';
import { hasKey, type Key, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { decimalsFor } from '@/core/parameters';
import { defineList } from '@/framework/list/define';
import { rowDesign } from '@/framework/list/entries';
import { heading } from '@/framework/list/heading';
import type { Action, Choice, Ctx, Part } from '@/framework/list/types';
import { design } from '@/framework/rows/design';
import { showTable } from '@/ui/dialogs/requestTable';

interface Warehouse {
  _key: Key;
  _key_sis_sube: Key;
  subeadi: string;
  depoadi: string;
  fiili_stok: string;
  selectedMiktar?: string;
  selectedBirim?: Key;
}

interface Stock {
  _key: Key;
  stokkartkodu: string;
  aciklama: string;
  birimadi?: string;
  /** Where quantities are entered. The first unit is the main one. */
  _key_secilibirim?: Key;
  birimler?: Choice[];
}
const stockOf = ({ opening }: Ctx): Stock | undefined => opening.parameters?.dataScreen;

/** Who may see no warehouse's quantities sees none; without a stock the list would add up everything. */
function ofStock(c: Ctx): Part {
  const seen = data.depoListMiktar.map(row => keyText(row._key)).join(',');
  const key = stockOf(c)?._key;
  return seen && hasKey(key) ? { filters: [['_key', 'IN', seen]], params: { _key: key } } : { none: true };
}

const places: Action<Warehouse> = {
  key: 'rafyerleri',
  text: 'Raf Yerleri',
  run: (row, c) =>
    showTable({
      title: `${row.subeadi} - ${row.depoadi}`,
      method: methods.rafYeriStokMiktar,
      params: { _key_sis_depo: row._key, ...thisPeriod(), _key_scf_stokkart: stockOf(c)?._key },
      empty: 'Raf Miktarı Bulunamadı',
      columns: [
        ['rafyerikodu', 'R.Y. Kodu'],
        ['rafyerimiktar', 'Miktar', decimalsFor('miktar')],
        ['birimadi', 'Birim'],
      ],
    }),
};

/** Where the stock is. For a document, it also asks how much to take from each warehouse. */
export const Scf2320 = defineList<Warehouse>({
  code: 'Scf2320',
  title: 'Stok Depo Miktarları',
  method: 'scf_stok_depo_miktarlari_listele',
  rights: { list: 'scf.scf2350' },
  base: ofStock,
  top: [
    heading(c => {
      const { aciklama, stokkartkodu, birimadi, birimler } = stockOf(c) ?? {};
      // It is counted in pieces, also for who has a line of boxes before him.
      return [aciklama, [stokkartkodu, birimadi ?? birimler?.[0]?.[1]].filter(Boolean).join(' · ')];
    }),
  ],
  search: ['depoadi', 'subeadi'],
  row: {
    name: 'depoadi',
    design: design(
      ['subeadi #FF6D00 14 left 1', 'yok'],
      ['depoadi #00994C 14 left 1', 'fiili_stok black 16 bold right 1 miktar'],
    ),
  },
  tap: places,
  menu: [places, rowDesign],
  pick: {
    fill: (_, c) => ({
      selectedMiktar: '',
      selectedBirim: stockOf(c)?._key_secilibirim,
      ...({ birimList: stockOf(c)?.birimler } as object),
    }),
    answer: (rows, c) =>
      rows.length
        ? rows.map(row => ({
            selectedMiktar: row.selectedMiktar,
            selectedBirim: keyText(row.selectedBirim),
            _key_sis_depo: row._key,
            _key_sis_sube: row._key_sis_sube,
            _key: keyText(stockOf(c)?._key),
          }))
        : 'Ürün eklemelisiniz!',
  },
});
