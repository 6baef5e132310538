import { hasKey, keyOf } from '@/core/keys';
import { amount } from '@/core/numbers';
import { resultOf } from '@/core/webservice';
import type { Io } from '@/framework/io';
import { design } from '../rows/design';
import type { Form, LineDef, Look, Looks, Rule, Tab, Values } from './types';
import { each } from './vouchers';

/** What cards of goods and of services have in common: units with ten prices, special taxes, withholding. */

/** A unit has ten prices, each with its currency and its VAT: { fiyat1: value, ... fiyat10: value }. */
export const ten = (name: string, value: unknown): Values =>
  Object.fromEntries(Array.from({ length: 10 }, (_, i) => [`${name}${i + 1}`, value]));

export const prices = (f: Form): Values => ({
  ...ten('kdvdurumu', f.par('scf.stok.kdvdurum') || 'H'),
  ...ten('_key_sis_doviz', f.my.currency),
});

/** The units of a card. The first is the main one: the others are told in it, and it stays. */
export const units = (form: string): Tab & { copy: NonNullable<Tab['copy']> } => ({
  tag: 'm_birimler',
  form,
  gone: 'Birim silindi.',
  first: f => [{ anabirim: '1', ...ten('fiyat', '0'), ...prices(f) }],
  keep: index => (index === 0 ? 'Ana birim silinemez' : undefined),
  copy: (_, i) => (i ? { anabirim: '0' } : { anabirim: '1', oranlama: undefined, miktar: undefined }),
  words: { oranlama: { CP: 'X', BL: '/' } },
  card: design(
    ['_key_sis_stok_birim_listesi.birimadi #FF6D00 14 bold', 'yok', 'oranlama+miktar 14 right miktar'],
    ['"Fiyat 1:" 14', 'fiyat1+_key_sis_doviz1 14 bold 2 para', 'kdvdurumu1 14 right'],
    ['"Fiyat 2:" 14', 'fiyat2+_key_sis_doviz2 14 2 para', 'kdvdurumu2 14 right'],
  ),
});

/** Emptied, it would make the next sale free, or free of tax. Who means 0 types it. */
const stays = (f: Form, name: string): Look => ({ must: !amount(f.record[name]).eq(0) || undefined });

export const vatRates = (f: Form): Looks =>
  Object.fromEntries(['kdvsatis', 'kdvsatistoptan', 'kdvalis'].map(name => [name, stays(f, name)]));

export const unitLine: Omit<LineDef, 'code'> = {
  first: prices,
  // A price in lira isn't one in dollars, nor "times 12" "one twelfth".
  whole: [
    'oranlama miktar',
    ...Array.from({ length: 10 }, (_, i) => `fiyat${i + 1} _key_sis_doviz${i + 1} kdvdurumu${i + 1}`),
  ],
  look: f => ({
    _key_sis_stok_birim_listesi: { must: true },
    // All others are told in the main unit.
    oranlama: { show: f.index > 0 },
    miktar: { show: f.index > 0, ...stays(f, 'miktar') },
    ...Object.fromEntries(Object.keys(ten('fiyat', '')).map(name => [name, stays(f, name)])),
  }),
  send: (unit, f) => ({ ...unit, anabirim: f.index ? '0' : '1' }),
};

/** The units that goods are counted in, each with how many main ones it is (`carpan`). */
export async function readUnits(stock: unknown, io: Pick<Io, 'call'>): Promise<Values[] | undefined> {
  if (!hasKey(stock)) return undefined;
  const filters = [{ field: '_key_scf_stokkart', operator: '=', value: stock }];
  const args = { filters, sorts: [], params: {}, limit: 500, offset: 0 };
  return io.call('scf_stokkart_birimleri_listele', args).then(resultOf);
}

/** The main unit of a new card is the first of the company's units until the user says otherwise. */
export const firstUnit: Rule = {
  on: 'open',
  async run(f, io) {
    if (f.mode !== 'New') return;
    const found = resultOf(await io.call('sis_stok_birim_listesi_listele', { filters: [], limit: 1 }));
    const _key_sis_stok_birim_listesi = found?.[0];
    if (!_key_sis_stok_birim_listesi) return;
    return {
      lines: {
        m_birimler: (unit, i) =>
          i || keyOf(unit._key_sis_stok_birim_listesi) ? undefined : { _key_sis_stok_birim_listesi },
      },
    };
  },
};

export const withholdingRate: Rule = {
  on: 'kdvtevkifatkodu',
  run: (_, __, { row }) => row && { set: { kdvtevkifatorani: row.orani } },
};

const taxes = (how: unknown, side: '' | '_satis'): Looks => ({
  ...each(`ov_oran${side} ov_kdv_oran${side}`, { show: how === '-' || how === '2' ? 'drop' : true }),
  ...each(`ov_tutar${side} ov_kdv_tutar${side} ov_tutar${side}2`, {
    show: how === '-' || how === '1' ? 'drop' : true,
  }),
});
/** Special consumption tax on what is bought and sold: by rate, by amount, or both. */
export const specialTaxes = (f: Form): Looks => ({
  ...taxes(f.v.ov_uygulama, ''),
  ...taxes(f.v.ov_uygulama_satis, '_satis'),
});
