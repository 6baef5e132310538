import { showDay } from '@/core/days';
import { isSet } from '@/core/flags';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { amount } from '@/core/numbers';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { defineForm, defineLineForm } from '@/framework/form/define';
import { beginsOnDay, workingDay } from '@/framework/form/hotelDay';
import { rateOf, SLIP_RATE } from '@/framework/form/rates';
import { field, isSame, pagesWith, valueName } from '@/framework/form/template';
import type { Form, Rule, Stop, Tie, Values } from '@/framework/form/types';
import { unless } from '@/framework/form/unless';
import { each } from '@/framework/form/vouchers';
import type { Io } from '@/framework/io';
import { large, unusual } from '@/framework/question/rules';
import { nextNumber } from '@/ui/lookup/NuvKeyEdit';
import { roomDoubt } from '../board/rooms';
import { currencyLooks, IN_LIRA } from '../folio/money';
import { nights } from '../folio/nights';
import { namedKeys } from '../guests/keys';
import { contractChoices, contractKey, contractRules } from './contracts';
import { PriceBar } from './PriceBar';
import { ageOn, FOLLOWED, GUESTS, isPriced, pricedAs, priceRequest, storedTotals, totalsOf } from './price';

/** Where the page of prices gets its two totals. */
const TOTALS_AT = 25;
const total = (name: string, title: string) =>
  field(`ote_rezervasyonkarti.${name}`, title, 'numeric', { default: '0.0', ...IN_LIRA, readonly: true });
const TOTALS = ['toplamodafiyatiyerel', 'toplamodafiyatidvz'];

const isStored = (f: Form): boolean => f.mode !== 'New' && !f.copy;
const floors: [string, string][] = ['', ...Array.from({ length: 20 }, (_, i) => String(i + 1))].map(one => [
  one,
  one,
]);

/** Other reservations that carry the same text in a field. */
async function others(f: Form, io: Io, name: string): Promise<boolean> {
  const value = f.v[name];
  if (!value) return false;
  const args = {
    filters: [{ field: name, operator: '=', value }],
    sorts: [],
    params: {},
    limit: 5,
    offset: 0,
  };
  const rows: Values[] | undefined = resultOf(await io.call('ote_rezervasyonkarti_listele', args));
  const same = (row: Values) => String(row[name]) === String(value);
  return !!rows?.some(row => same(row) && !(isStored(f) && sameKey(row._key, f.record._key)));
}
const isChecked = (f: Form, parameter: string) => Number(f.par(parameter)) === 2;

/** Two desks are given the same number: whoever saves later gets the next one. */
const ownNumber: Rule = {
  on: 'press:rezno',
  async run(f, io) {
    if (isStored(f) || f.typed('rezno')) return;
    const series = { table_name: 'ote_rezervasyonkarti', column_name: 'rezno' };
    const rezno = (await others(f, io, 'rezno')) ? await nextNumber(series, '', io.call) : f.v.rezno;
    return rezno && { set: { rezno, $free: rezno } };
  },
};

async function usedNumber(f: Form, io: Io): Promise<Stop> {
  const asks = isChecked(f, 'ote.rezkart.rezervasyonnokontrol') && f.v.rezno !== f.v.$free;
  if (!asks || !(await others(f, io, 'rezno'))) return;
  const text = `${f.v.rezno} numarası daha önce kullanılmış! Devam edilsin mi ?`;
  return (await io.ask('Uyarı', text, ['Tamam', 'Vazgeç'])) !== 'Tamam' || undefined;
}

async function usedVoucher(f: Form, io: Io): Promise<Stop> {
  if (isChecked(f, 'ote.rezkart.vouchernokontrol') && (await others(f, io, 'voucherno')))
    io.say('Voucher numarası daha önce bir rezervasyonda kullanılmıştır.');
}

/** Before a save the price is asked for where it is missing or no longer holds. */
const DUE = 'press:eksikfiyat';

/** The server prices the stay; without its answer the totals stay as they are. */
const price: Rule = {
  on: ['press:fiyat', DUE],
  async run(f, io, { field }) {
    // What was agreed stays as long as nothing has changed that it follows from, whatever the prices are today.
    if (field === DUE && isPriced(f)) return undefined;
    for (;;) {
      const kart = priceRequest(f);
      const found = resultOf(await io.call('ote_rezervasyonkarti_fiyat_hesapla', { kart }))?.__data;
      if (!found) return undefined;
      // What was changed meanwhile has another price.
      if (!isSame(kart, priceRequest(f))) continue;
      // A single night can come without a list.
      const $nights: Values[] = [found].flat();
      return { set: { $nights, $priced: pricedAs(f, $nights) } };
    }
  },
};

const ties: Tie[] = [
  nights('gelistarihi', 'ayrilistarihi'),
  { of: ['$stay'], by: ['gelistarihi', 'ayrilistarihi'], follow: ({ v }) => ({ $stay: datesOf(v) }) },
  {
    of: ['hesaplananToplam', 'hesaplananToplamDoviz', ...TOTALS],
    by: ['$nights', ...FOLLOWED],
    follow: ({ v }) => v.$nights && totalsOf(v.$nights, v),
  },
];

/** A child has birthdays between the booking and the summer: the price goes by the age at the arrival. */
function ageAt(birth: unknown, arrival: unknown): Values {
  const yasi = ageOn(birth, arrival);
  return yasi === undefined ? {} : { yasi };
}

const datesOf = ({ gelistarihi, ayrilistarihi }: Values): Values => ({ gelistarihi, ayrilistarihi });

/** Guests may come later or leave earlier than the reservation says: they are asked about once. */
const guestDates: Rule = {
  on: '$stay',
  by: 'form',
  async run(f, io) {
    if (!f.v.ayrilistarihi || f.lines(GUESTS).every(guest => isSame(datesOf(guest), datesOf(f.v)))) return;
    const text = 'Misafir geliş ayrılış tarihleri güncellensin mi ?';
    if (!f.v.tarihGuncelle && (await io.ask('Uyarı', text, ['Tamam', 'Vazgeç'])) !== 'Tamam')
      return { set: { tarihGuncelle: false } };
    io.say('Misafirlerin geliş ayrılış tarihleri güncellendi.', 'Success');
    const lines = ({ dogumtarihi }: Values) => ({ ...datesOf(f.v), ...ageAt(dogumtarihi, f.v.gelistarihi) });
    return { set: { tarihGuncelle: true }, lines: { [GUESTS]: lines } };
  },
};

const DEFAULTS =
  '_key_sis_uyruk _key_ote_oda_tipi konaklamatipi kontenjantipi _key_ote_pansiyon gelissaati ayrilissaati'.split(
    ' ',
  );

/** Whether the server gives all guests the card's dates: only so it changes those whom it has, and nobody then has his own. */
const guestsFollow = (f: Form): boolean =>
  !!f.v.tarihGuncelle && f.lines(GUESTS).some(guest => hasKey(guest._key));

/** A new reservation starts as the hotel usually has them; a copy in the state that was asked for, for the same stay. */
const beginning: Rule[] = [
  beginsOnDay('reztarihi'),
  unless(beginsOnDay('gelistarihi', 'ayrilistarihi'), f => f.copy),
  {
    on: 'open',
    fills: DEFAULTS,
    async run(f, io) {
      if (f.copy) return { set: { durum: f.opener.selectedMenuItem } };
      if (f.mode !== 'New') return;
      const usual: Values | undefined = resultOf(await io.call('ote_otelparametre_getir'));
      if (!usual) return;
      const given = DEFAULTS.filter(name => usual[name] !== undefined);
      return { set: Object.fromEntries(given.map(name => [name, usual[name]])) };
    },
  },
];

export const Ote1001 = defineForm({
  code: 'Ote1001',
  lead: ['_key_ote_oda'],
  title: 'Rezervasyon Kartı',
  template: ['ote1001', 'SHS'],
  api: 'ote_rezervasyonkarti',
  clears: ['rezno', 'iptaltarihi', 'iptalnedeni', 'iptaleden'],
  fit: async (record, io) => ({
    ...record,
    ...storedTotals(record),
    gazetekeys: await namedKeys(record.gazetekeys, 'aciklama', key =>
      io.call('ote_gazete_getir', { key }).then(resultOf),
    ),
  }),
  pages(pages) {
    for (const { alanlar } of pagesWith(pages, 'odafiyati'))
      alanlar.splice(
        TOTALS_AT,
        0,
        total('hesaplananToplam', 'Toplam'),
        total('hesaplananToplamDoviz', 'Toplam (Döviz)'),
      );
    for (const one of pages.flatMap(page => page.alanlar))
      if (TOTALS.includes(valueName(one.fieldname))) one.readonly = true;
  },
  first: ({ opener }) => ({ durum: opener.selectedMenuItem, _key_ote_acenta_kontrat: 0 }),
  look(f) {
    const byContract = hasKey(contractKey(f.v));
    return {
      rezno: { lock: isSet(f.par('ote.rezkart.reznodegistirilemesin')) || undefined },
      durum: { lock: true },
      ...each('_key_sis_doviz odafiyati', { lock: byContract }),
      ...(f.opener.pageName !== 'İptal Listesi' &&
        each('iptaltarihi iptalnedeni iptaleden', { show: false })),
      _key_ote_acenta_kontrat: { kind: 'combo', choices: contractChoices(f) },
      ...currencyLooks(f),
      aksiyonfiyattipi: { show: isSet(f.v.aksiyonlaridahilet, true) },
      odakat_te: { kind: 'combo', choices: floors },
      gazetekeys: { kind: 'mlookup' },
    };
  },
  ties,
  whole: [`odafiyati ${SLIP_RATE}`],
  parts: { bar: PriceBar },
  buttons: [{ key: 'fiyat', text: 'Fiyat Hesapla', icon: 'calculator' }],
  rules: [
    ...beginning,
    ownNumber,
    ...contractRules,
    rateOf('_key_sis_doviz', 'dovizkuru', { day: workingDay }),
    guestDates,
    price,
  ],
  tabs: [
    {
      tag: GUESTS,
      form: 'Ote1001Misafirler',
      gone: 'Misafir silindi.',
      card: ['adi', 'soyadi', 'turu', 'dogumtarihi', 'gelistarihi', 'ayrilistarihi'],
      // The server takes new guests and the keys of those who don't come.
      fixed: guest => hasKey(guest._key),
      skip: guest => hasKey(guest._key),
    },
  ],
  checks: ['must', 'press:rezno', usedNumber, usedVoucher, DUE],
  facts: [
    ({ lines }) => {
      const [guest] = lines(GUESTS);
      return large(guest && `${guest.adi ?? ''} ${guest.soyadi ?? ''}`.trim());
    },
    ({ v }) => v._key_ote_oda?.odano && `${translate._('Oda')}: ${v._key_ote_oda.odano}`,
    f => !isStored(f) && f.v.durum === 'K' && roomDoubt(f.v._key_ote_oda ?? {}),
    // A new one begins without a night: whoever forgets that gives the room away for nothing.
    ({ v }) => {
      const nights = Number(v.geceleme) || 0;
      const days = `${showDay(v.gelistarihi)} - ${showDay(v.ayrilistarihi)} (${nights} ${translate._('gece')})`;
      return nights ? days : unusual(days);
    },
    f =>
      !isPriced(f) &&
      amount(f.v.toplamodafiyatiyerel).gt(0) &&
      unusual('Fiyat hesaplanamadı, tutar önceki bilgilere ait'),
    ({ v: { toplamodafiyatidvz: total } }) =>
      amount(total).gt(0) && large(zxcommon.zxNumericEdit(total, 'yerelpara'), 'Toplam'),
  ],
  send(body, f) {
    const counts = 'ucretsizgun ucretlicocuksayisi ucretsizcocuksayisi bebeksayisi'.split(' ');
    // Also those that the hotel doesn't have in its form: they are part of the price.
    const all = { ...f.record, ...body };
    return {
      ...body,
      ...Object.fromEntries(counts.map(name => [name, all[name] ?? 0])),
      _key_ote_acenta_kontrat: contractKey({ ...f.record, ...f.v }),
      tarihGuncelle: guestsFollow(f),
    };
  },
});

export const Ote1001Misafirler = defineLineForm({
  code: 'Ote1001Misafirler',
  title: 'Misafir',
  first: ({ up }) => ({
    gelistarihi: up?.v.gelistarihi,
    ayrilistarihi: up?.v.ayrilistarihi,
    _key_sis_uyruk: up?.v._key_sis_uyruk,
  }),
  look: ({ up }) => each('gelistarihi ayrilistarihi', { lock: !!up && guestsFollow(up) }),
  rules: [
    {
      // Whoever was here before has a card. What it doesn't say isn't what that of another guest has said.
      on: '_key_ote_misafirkarti',
      run(f, _, { row }) {
        if (!row) return undefined;
        const { _key_ote_misafirkarti: card, ...typed } = f.record;
        const unsaid: Values = {
          dogumtarihi: null,
          _key_sis_uyruk: f.up?.v._key_sis_uyruk,
          ...(!hasKey(keyOf(card)) && typed),
        };
        const names = 'adi soyadi cinsiyet dogumtarihi _key_sis_uyruk'
          .split(' ')
          .filter(name => row[name] || (name in unsaid && !f.typed(name)));
        return { set: Object.fromEntries(names.map(name => [name, row[name] || unsaid[name]])) };
      },
    },
    {
      on: ['dogumtarihi', 'gelistarihi'],
      by: 'form',
      run: (f, _, { field }) => ({
        set: {
          ...(field === 'dogumtarihi' && { yasi: null }),
          ...ageAt(f.v.dogumtarihi, f.v.gelistarihi || f.my.today),
        },
      }),
    },
  ],
});
