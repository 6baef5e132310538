/*
 * Defines the form of a stock card: its starting values, its tabs of lines, the fields that show
 * and what follows from a choice. A new card begins with one unit, built by `mainUnit`. `kindsOf`
 * feeds both the first value and the choices of `stokkartturu`, so a card doesn't start with a
 * kind that the user isn't offered.
 */
import { isSet } from '@/core/flags';
import {
  firstUnit,
  prices,
  specialTaxes,
  ten,
  units,
  vatRates,
  withholdingRate,
} from '@/framework/form/cards';
import { defineForm } from '@/framework/form/define';
import type { Form, Tab, Values } from '@/framework/form/types';
import { KINDS } from './kinds';

// In one piece with the card: a line can be opened when the network is gone.
export * from './barcodes';
export * from './cardLines';

const ZERO = 'alan boy en yukseklik brutagirlik netagirlik bruthacim nethacim desi';
const MEASURED =
  'alanbirim boybirim enbirim yukseklikbirim brutagirlikbirim netagirlikbirim bruthacimbirim nethacimbirim';
/**
 * Gives several fields one value: 'alan boy' with '0' becomes { alan: '0', boy: '0' }. Names must
 * be parted by exactly one space.
 */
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

/**
 * Kept by name because the tab below replaces `copy` but still calls this one for everything
 * except the barcodes.
 */
const unitsTab = units('Scf2101Birimler');
const tabs: Tab[] = [
  {
    ...unitsTab,
    first: f => [mainUnit(f)],
    // A barcode belongs to one card.
    copy: (unit, i, f) => ({ ...unitsTab.copy(unit, i, f), m_barkodlar: [] }),
  },
  { tag: 'm_tedarikciler', form: 'Scf2101Tedarikciler', gone: 'Tedarikçi silindi.' },
  { tag: 'm_alternatifler', form: 'Scf2101Alternatifler', gone: 'Alternatif silindi.' },
  { tag: 'm_ekmalzemeler', form: 'Scf2101EkMalzemeler', gone: 'Ek Malzeme silindi.' },
  { tag: 'm_kategoriler', form: 'Scf2101Kategoriler', gone: 'Ürün ağacı silindi.' },
];

/** The kinds of cards that the user may add, and the card's own. */
const kindsOf = (f: Form): [string, string][] =>
  KINDS.filter(([, , right, kind]) => f.may(right) || kind === f.record.stokkartturu).map(
    ([, text, , kind]) => [kind, text],
  );

export const Scf2101 = defineForm({
  code: 'Scf2101',
  lead: ['aciklama'],
  title: 'Stok Kart Bilgileri',
  template: ['scf2101', 'SHS'],
  api: 'scf_stokkart',
  clears: ['stokkartkodu'],
  tabs,
  first(f) {
    // The opener's kind is taken only if the user may add it; otherwise the first permitted one,
    // or undefined if there is none.
    const kinds = kindsOf(f).map(([kind]) => kind);
    return { stokkartturu: kinds.find(kind => kind === f.opener.stokkartturu) ?? kinds[0] };
  },
  look(f) {
    const kinds = kindsOf(f);
    const { takip, seriuretim } = f.v;
    // The prefix depends on both fields: it shows only if `takip` isn't '-' and `seriuretim` is
    // set.
    return {
      stokkartkodu: { must: true },
      stokkartturu: kinds.length ? { choices: kinds } : undefined,
      seriuretim: { show: takip === '-' ? 'drop' : true },
      seriprefix: { show: takip === '-' || !isSet(seriuretim, true) ? 'drop' : true },
      ...vatRates(f),
      ...specialTaxes(f),
    };
  },
  rules: [
    firstUnit,
    withholdingRate,
    {
      on: '_key_rst_menugrubu',
      run(_, io, { row }) {
        if (!isSet(row?.anamenu)) return;
        // The answer isn't awaited, so the field is emptied while the message is still showing.
        void io.ask('Uyarı', 'Ana menü seçemezsiniz!', ['Tamam'], 'Information');
        return { set: { _key_rst_menugrubu: null } };
      },
    },
  ],
});
