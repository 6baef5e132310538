import { defineForm } from '@/framework/form/define';
import { keyOf } from '@/framework/form/template';
import type { Form, Looks, Tab, Values } from '@/framework/form/types';
import { each } from '@/framework/form/vouchers';
import { design } from '@/framework/rows/design';
import { prices, ten } from './cardLines';
import { KINDS } from './kinds';

// In one piece with the card: a line can be opened when the network is gone.
export * from './barcodes';
export * from './cardLines';

const ZERO = 'alan boy en yukseklik brutagirlik netagirlik bruthacim nethacim desi';
const MEASURED =
  'alanbirim boybirim enbirim yukseklikbirim brutagirlikbirim netagirlikbirim bruthacimbirim nethacimbirim';
const all = (names: string, value: string): Values =>
  Object.fromEntries(names.split(' ').map(name => [name, value]));

/** Every card has one; a card made for a scanned code has that code on it. */
const mainUnit = (f: Form): Values => ({
  anabirim: '1',
  ...ten('fiyat', '0'),
  ...all('fiyat1 fiyat4 fiyat5', '0.0'),
  ...prices(f),
  ...all(ZERO, '0'),
  ...all(MEASURED, '1'),
  ...all('b2bgoster posgoster webgoster', 'H'),
  m_barkodlar: f.opener._barkodNo
    ? [{ _key: 0, barkod: f.opener._barkodNo, ondalik: '0.00', teraziyegonder: 'E', turu: 'S' }]
    : [],
});

const tabs: Tab[] = [
  {
    tag: 'm_birimler',
    form: 'Scf2101Birimler',
    gone: 'Birim silindi.',
    first: f => [mainUnit(f)],
    keep: index => (index === 0 ? 'Ana birim silinemez' : undefined),
    // A barcode belongs to one card.
    copy: ({ oranlama, miktar, ...unit }, i) => ({
      ...unit,
      ...(i ? { anabirim: '0', oranlama, miktar } : { anabirim: '1' }),
      m_barkodlar: [],
    }),
    words: { oranlama: { CP: 'X', BL: '/' } },
    card: design(
      ['_key_sis_stok_birim_listesi.birimadi #FF6D00 14 bold', 'oranlama+miktar 14 right miktar'],
      ['fiyat1+_key_sis_doviz1 14 bold para', 'fiyat2+_key_sis_doviz2 14 right para'],
    ),
  },
  { tag: 'm_tedarikciler', form: 'Scf2101Tedarikciler', gone: 'Tedarikçi silindi.' },
  { tag: 'm_alternatifler', form: 'Scf2101Alternatifler', gone: 'Alternatif silindi.' },
  { tag: 'm_ekmalzemeler', form: 'Scf2101EkMalzemeler', gone: 'Ek Malzeme silindi.' },
  { tag: 'm_kategoriler', form: 'Scf2101Kategoriler', gone: 'Ürün ağacı silindi.' },
];

/** Those the user may add, and the card's own. */
const kindsOf = (f: Form): [string, string][] =>
  KINDS.filter(([, , right, kind]) => f.may(right) || kind === f.record.stokkartturu).map(
    ([, text, , kind]) => [kind, text],
  );

/** Special consumption tax: by rate, by amount, or both. */
const taxLooks = (how: unknown, side: '' | '_satis'): Looks => ({
  ...each(`ov_oran${side} ov_kdv_oran${side}`, { show: how === '-' || how === '2' ? 'drop' : true }),
  ...each(`ov_tutar${side} ov_kdv_tutar${side} ov_tutar${side}2`, {
    show: how === '-' || how === '1' ? 'drop' : true,
  }),
});

export const Scf2101 = defineForm({
  code: 'Scf2101',
  title: 'Stok Kart Bilgileri',
  module: 'scf',
  template: ['scf2101', 'SHS'],
  api: 'scf_stokkart',
  clears: ['stokkartkodu'],
  tabs,
  first(f) {
    const kinds = kindsOf(f).map(([kind]) => kind);
    return { stokkartturu: kinds.find(kind => kind === f.opener.stokkartturu) ?? kinds[0] };
  },
  look(f) {
    const kinds = kindsOf(f);
    const { takip, seriuretim } = f.v;
    return {
      stokkartkodu: { must: true },
      stokkartturu: kinds.length ? { choices: kinds } : undefined,
      seriuretim: { show: takip === '-' ? 'drop' : true },
      seriprefix: { show: takip === '-' || seriuretim === 'H' ? 'drop' : true },
      ...taxLooks(f.v.ov_uygulama, ''),
      ...taxLooks(f.v.ov_uygulama_satis, '_satis'),
    };
  },
  rules: [
    {
      on: 'open',
      async run(f, io) {
        if (f.mode !== 'New') return;
        const units = await io.call('sis_stok_birim_listesi_listele', { filters: [], limit: 1 }, 'sis');
        const _key_sis_stok_birim_listesi = units?.[0];
        if (!_key_sis_stok_birim_listesi) return;
        return {
          lines: {
            m_birimler: (unit, i) =>
              i || keyOf(unit._key_sis_stok_birim_listesi) ? undefined : { _key_sis_stok_birim_listesi },
          },
        };
      },
    },
    { on: 'kdvtevkifatkodu', run: (_, __, { row }) => row && { set: { kdvtevkifatorani: row.orani } } },
    {
      on: '_key_rst_menugrubu',
      run(_, io, { row }) {
        if (row?.anamenu !== 'E') return;
        io.say('Ana menü seçemezsiniz!', 'Uyarı');
        return { set: { _key_rst_menugrubu: null } };
      },
    },
  ],
});
