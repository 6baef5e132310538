import { data } from '@/core/data';
import { type Key, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { webservice } from '@/core/webservice';
import { defineList } from '@/framework/list/define';
import { five, form, to, usual } from '@/framework/list/entries';
import { status, warehouseChoices } from '@/framework/list/options';
import { readRows } from '@/framework/list/service';
import { Leave, type Part, type Row } from '@/framework/list/types';
import { design } from '@/framework/rows/design';
import { readTracked } from '../tracked';

const UNREAD = 'Sunucuya erişilemiyor!';

const holds = (stock: Key): Part => ({
  params: { __stokFiltreli: true },
  where: [['_key_scf_stokkart', '=', stock]],
});

/** The places that hold what a code stands for; else why there are none. */
async function placesOf(code: string, mode: string): Promise<Part | string> {
  if (mode === 'Barkod') {
    const answer = await webservice.call<Row[]>(methods.barkodOku, {
      barkodtipi: 'BARKOD',
      barkodlist: [code],
    });
    if (answer.state !== 'done') return UNREAD;
    const stock = answer.reply.result?.[0]?.stokkart;
    return stock ? holds(stock._key) : 'Barkod bulunamadı';
  }
  if (mode === 'Stok Kodu') {
    const filters = [
      { field: 'stokkartkodu', operator: '=', value: code },
      { field: 'durum', operator: '=', value: 'A' },
    ];
    const params = { miktarlariHesapla: false, __firma: data.firma_kodu, __donem: data.donem_kodu };
    const found = await readRows('scf_stokkart_listele', { filters, params, limit: 2, offset: 0 });
    if (!found) return UNREAD;
    return found.length === 1 ? holds(found[0]!._key!) : 'scf02887';
  }
  const method = mode === 'Seri' ? 'scf_seri_listele' : 'scf_lot_listele';
  const filters = [{ field: 'numarasi', operator: '=', value: code }];
  const found = await readRows(method, { filters, limit: 2, offset: 0 });
  if (!found) return UNREAD;
  const [number] = found;
  if (!number) return `${mode} bulunamadı`;
  return {
    params: { __seriLotFiltreli: true },
    where: [
      ['_key_scf_stokkart', '=', number._key_kalemturu],
      ['_key_scf_serilot', '=', number._key],
    ],
  };
}

interface Loaded {
  /** The warehouses that keep shelf places, as far as the user may see them. */
  seen: typeof data.depolar;
}

const stocks = to('Scf7000Stoklar', 'Stoklar', row => ({ data: row, mod: 'View', title: 'Raf Yeri' }), {
  key: 'stoklar',
});

export const Scf7000 = defineList<Row, Loaded>({
  code: 'Scf7000',
  title: 'Raf Yeri Listesi',
  method: 'scf_rafyeri_listele',
  rights: five('scf.scf7000'),
  async load() {
    const tracked = (await readTracked()).map(([key]) => keyText(key));
    if (!tracked.length) throw new Leave('scf03229');
    return { seen: data.depolar.filter(row => tracked.includes(keyText(row._key))) };
  },
  options: [
    {
      key: '_key_sis_depo',
      title: 'Depo',
      scope: true,
      choices: c => [['', 'Yetkili Olduğum Depolar'], ...warehouseChoices(c.loaded.seen)],
      start: '',
      part(value, c) {
        const keys = value ? [value] : c.loaded.seen.map(row => keyText(row._key));
        return keys.length ? { filters: [['_key_sis_depo', 'IN', keys.join(',')]] } : { none: true };
      },
    },
    status('Durum'),
  ],
  search: ['kod'],
  scan: { modes: ['Barkod', 'Seri', 'Lot', 'Stok Kodu'], find: placesOf, none: 'Bu stok hiçbir rafta yok.' },
  row: {
    name: 'kod',
    design: design(
      ['depoadi #FF6D00 14 left 1', 'kod #00994C 14 right 1'],
      ['aciklama black 14 left 6', 'yok'],
    ),
  },
  record: form('Scf7001', 'Raf Yeri'),
  tap: stocks,
  menu: usual(stocks),
  remove: { method: 'scf_rafyeri_sil', entity: 'Raf Yeri' },
});
