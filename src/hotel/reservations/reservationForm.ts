import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type {
  GuestRow,
  NightPrice,
  Reservation,
  ReservationGuest,
  ReservationRow,
} from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import type { AppServices } from '@/framework/appServices';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { fetchHotelDayOnce, startOnHotelDay } from '@/framework/form/hotelDay';
import { CURRENCY_AND_RATE, rateRule } from '@/framework/form/rates';
import { skipRuleIf } from '@/framework/form/skipRuleIf';
import { field, isSameFieldValue, pagesWithField, valueName } from '@/framework/form/template';
import type { FieldRule, Form, FormValues, LinkedFields, SaveBlocker } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';
import { large, warning } from '@/framework/question/confirmationRules';
import { fetchRoomWarning } from '@/hotel/board/fetchRooms';
import { linkDaysAndNights } from '@/hotel/folio/nights';
import { MAIN_CURRENCY_DECIMALS, rateFieldState } from '@/hotel/folio/slipValues';
import { fetchNamedRecords } from '@/hotel/guests/keySets';
import { fetchNextNumber } from '@/ui/lookup/NuvKeyEdit';
import { contractChoices, contractKey, contractRules } from './contractChoices';
import { PriceBar } from './PriceBar';
import {
  ageOn,
  computeStayPrice,
  GUESTS,
  isPriceCurrent,
  priceBasis,
  priceRequest,
  type StayPrice,
  TOTAL_SOURCES,
  totalsBeforeDiscounts,
} from './stayPrice';

/** A reservation with the totals before discounts, which only its form shows. */
interface ReservationWithPrice
  extends Reservation,
    Partial<Pick<StayPrice, 'hesaplananToplam' | 'hesaplananToplamDoviz'>> {}

/** Where the two totals before discounts stand on the page of prices. */
const TOTALS_INDEX = 25;
/** Returns a field for a total in the form, which nobody can change. */
const createTotalField = (name: string, title: string) =>
  field(`ote_rezervasyonkarti.${name}`, title, 'numeric', {
    default: '0.0',
    ...MAIN_CURRENCY_DECIMALS,
    readonly: true,
  });
const TOTAL_FIELDS: string[] = ['toplamodafiyatiyerel', 'toplamodafiyatidvz'];

/** Returns whether the form changes a stored reservation, and not a copy. */
const isStored = (form: Form<ReservationWithPrice>): boolean => form.mode !== 'New' && !form.isCopy;
const FLOOR_CHOICES: [string, string][] = ['', ...Array.from({ length: 20 }, (_, i) => String(i + 1))].map(
  one => [one, one],
);

/**
 * Asks the server whether another reservation has the same number (`rezno`) or voucher. The stored reservation itself
 * doesn't count. False if the field is empty, or without an answer, of which the user is told.
 */
async function fetchIsUsedElsewhere(
  form: Form<ReservationWithPrice>,
  app: AppServices,
  fieldName: 'rezno' | 'voucherno',
): Promise<boolean> {
  const value = form.values[fieldName];
  if (!value) return false;
  const args = {
    filters: [{ field: fieldName, operator: '=', value }],
    sorts: [],
    params: {},
    limit: 5,
    offset: 0,
  };
  const rows = resultOf(await app.callServer<ReservationRow[]>('ote_rezervasyonkarti_listele', args));
  const hasSameValue = (row: ReservationRow) => String(row[fieldName]) === String(value);
  return !!rows?.some(row => hasSameValue(row) && !(isStored(form) && sameKey(row._key, form.record._key)));
}
/** Returns whether the company wants this check. `parameter`: its key. */
const isCheckedOnSave = (form: Form<ReservationWithPrice>, parameter: string) =>
  Number(form.parameter(parameter)) === 2;

/**
 * Before a save, fetches another number for a new reservation if a colleague has used this one meanwhile. Leaves a
 * number that the user has typed.
 */
const freeNumberRule: FieldRule<ReservationWithPrice> = {
  on: 'press:rezno',
  async run(form, app) {
    if (isStored(form) || form.lastSetByUser('rezno')) return;
    const series = { table_name: 'ote_rezervasyonkarti', column_name: 'rezno' };
    const rezno = (await fetchIsUsedElsewhere(form, app, 'rezno'))
      ? await fetchNextNumber(series, '', app.callServer)
      : form.values.rezno;
    return rezno ? { set: { rezno, $free: rezno } } : undefined;
  },
};

/**
 * If another reservation has the same number, and the company wants that check, asks whether to save all the same.
 * Returns true, which stops the save, if the user says no or leaves. Undefined if it can go on: also without an answer
 * of the server, and for a number that the app itself has fetched.
 */
async function confirmUsedNumber(form: Form<ReservationWithPrice>, app: AppServices): Promise<SaveBlocker> {
  const asks =
    isCheckedOnSave(form, 'ote.rezkart.rezervasyonnokontrol') && form.values.rezno !== form.values.$free;
  if (!asks || !(await fetchIsUsedElsewhere(form, app, 'rezno'))) return;
  const text = `${form.values.rezno} numarası daha önce kullanılmış! Devam edilsin mi ?`;
  return (await app.askUser('Uyarı', text, ['Tamam', 'Vazgeç'])) !== 'Tamam' || undefined;
}

/**
 * Before a save, asks the server whether another reservation has the same voucher number, and shows a message if so.
 * The save always goes on. Does nothing unless the company wants that check.
 */
async function warnAboutUsedVoucher(
  form: Form<ReservationWithPrice>,
  app: AppServices,
): Promise<SaveBlocker> {
  if (
    isCheckedOnSave(form, 'ote.rezkart.vouchernokontrol') &&
    (await fetchIsUsedElsewhere(form, app, 'voucherno'))
  )
    app.showMessage('Voucher numarası daha önce bir rezervasyonda kullanılmıştır.');
}

/** A save computes the price first, if it is missing or outdated. */
const COMPUTE_IF_OUTDATED = 'press:eksikfiyat';

/**
 * Fetches the price of every night, after a press of the button or before a save. Without an answer the totals stay as
 * they are.
 */
const priceRule: FieldRule<ReservationWithPrice> = {
  on: ['press:fiyat', COMPUTE_IF_OUTDATED],
  async run(form, app, { field }) {
    // An agreed price stays until something changes on which it depends, whatever the prices are today.
    if (field === COMPUTE_IF_OUTDATED && isPriceCurrent(form)) return undefined;
    for (;;) {
      const kart = priceRequest(form);
      const found = resultOf(await app.callServer('ote_rezervasyonkarti_fiyat_hesapla', { kart }))?.__data;
      if (!found) return undefined;
      // Something was changed meanwhile, so the price is fetched again.
      if (!isSameFieldValue(kart, priceRequest(form))) continue;
      // The server may send a single night without a list.
      const $nights: NightPrice[] = [found].flat();
      return { set: { $nights, $priced: priceBasis(form, $nights) } };
    }
  },
};

const linkedFields: LinkedFields<ReservationWithPrice>[] = [
  linkDaysAndNights('gelistarihi', 'ayrilistarihi'),
  {
    fields: ['$stay'],
    dependsOn: ['gelistarihi', 'ayrilistarihi'],
    compute: ({ values }) => ({ $stay: stayDays(values) }),
  },
  {
    fields: ['hesaplananToplam', 'hesaplananToplamDoviz', ...TOTAL_FIELDS],
    dependsOn: ['$nights', ...TOTAL_SOURCES],
    compute: ({ values }) => values.$nights && computeStayPrice(values.$nights, values),
  },
];

/** Returns the guest's age on the day of arrival, as a value for the form. {} if one of the two days is missing. */
function ageOnArrival(birth: unknown, arrival: unknown): Pick<ReservationGuest, 'yasi'> {
  const yasi = ageOn(birth, arrival);
  return yasi === undefined ? {} : { yasi };
}

type StayDays = Pick<FormValues<Reservation>, 'gelistarihi' | 'ayrilistarihi'>;
/** Returns only arrival and departure, to be compared or set. */
const stayDays = ({ gelistarihi, ayrilistarihi }: StayDays): StayDays => ({ gelistarihi, ayrilistarihi });

/**
 * When the days of the stay change, asks whether the guests get them, too. Having agreed once, the user isn't asked
 * again.
 */
const guestDaysRule: FieldRule<ReservationWithPrice> = {
  on: '$stay',
  alsoRunsFor: 'form',
  async run(form, app) {
    if (
      !form.values.ayrilistarihi ||
      form.lines(GUESTS).every(guest => isSameFieldValue(stayDays(guest), stayDays(form.values)))
    )
      return;
    const text = 'Misafir geliş ayrılış tarihleri güncellensin mi ?';
    if (!form.values.tarihGuncelle && (await app.askUser('Uyarı', text, ['Tamam', 'Vazgeç'])) !== 'Tamam')
      return { set: { tarihGuncelle: false } };
    app.showMessage('Misafirlerin geliş ayrılış tarihleri güncellendi.', 'Success');
    /** Returns the days of the stay and the age on arrival, for one guest. */
    const daysForGuest = ({ dogumtarihi }: FormValues<ReservationGuest>) => ({
      ...stayDays(form.values),
      ...ageOnArrival(dogumtarihi, form.values.gelistarihi),
    });
    return { set: { tarihGuncelle: true }, lines: { [GUESTS]: daysForGuest } };
  },
};

/** Fields of a new reservation that the hotel's settings fill. */
const HOTEL_DEFAULTS: (keyof Reservation)[] = [
  '_key_sis_uyruk',
  '_key_ote_oda_tipi',
  'konaklamatipi',
  'kontenjantipi',
  '_key_ote_pansiyon',
  'gelissaati',
  'ayrilissaati',
];

/**
 * Returns whether the server gives all guests the days of the reservation. Only then can it change those of stored
 * guests, and nobody can have days of his own.
 */
const areGuestDaysReplaced = (form: Form<ReservationWithPrice>): boolean =>
  !!form.values.tarihGuncelle && form.lines(GUESTS).some(guest => hasKey(guest._key));

/**
 * A new reservation begins with the hotel's day and settings. A copy has the days of its source and the state that the
 * user has chosen.
 */
const initialValueRules: FieldRule<ReservationWithPrice>[] = [
  startOnHotelDay('reztarihi'),
  skipRuleIf(startOnHotelDay('gelistarihi', 'ayrilistarihi'), form => form.isCopy),
  {
    on: 'open',
    fillsLookups: HOTEL_DEFAULTS,
    async run(form, app) {
      if (form.isCopy) return { set: { durum: form.screenParams.selectedMenuItem } };
      if (form.mode !== 'New') return;
      const usual = resultOf(await app.callServer<Partial<Reservation>>('ote_otelparametre_getir'));
      if (!usual) return;
      const given = HOTEL_DEFAULTS.filter(name => usual[name] !== undefined);
      return { set: Object.fromEntries(given.map(name => [name, usual[name]])) };
    },
  },
];

/** A reservation or stay: days, room, guests, agency and price. */
export const ReservationForm = defineForm<ReservationWithPrice>({
  code: 'Ote1001',
  leadingFields: ['_key_ote_oda'],
  title: 'Rezervasyon Kartı',
  template: ['ote1001', 'SHS'],
  api: 'ote_rezervasyonkarti',
  emptiedInCopy: ['rezno', 'iptaltarihi', 'iptalnedeni', 'iptaleden'],
  convertRecord: async (record: Reservation, app) => ({
    ...record,
    ...totalsBeforeDiscounts(record),
    gazetekeys: await fetchNamedRecords(record.gazetekeys, 'aciklama', key =>
      app.callServer('ote_gazete_getir', { key }).then(resultOf),
    ),
  }),
  adaptPages(pages) {
    for (const { alanlar } of pagesWithField(pages, 'odafiyati'))
      alanlar.splice(
        TOTALS_INDEX,
        0,
        createTotalField('hesaplananToplam', 'Toplam'),
        createTotalField('hesaplananToplamDoviz', 'Toplam (Döviz)'),
      );
    for (const one of pages.flatMap(page => page.alanlar))
      if (TOTAL_FIELDS.includes(valueName(one.fieldname))) one.readonly = true;
  },
  initialValues: ({ screenParams }) => ({ durum: screenParams.selectedMenuItem, _key_ote_acenta_kontrat: 0 }),
  fieldStates(form) {
    const byContract = hasKey(contractKey(form.values));
    return {
      rezno: { locked: isYes(form.parameter('ote.rezkart.reznodegistirilemesin')) || undefined },
      durum: { locked: true },
      ...statesFor('_key_sis_doviz odafiyati', { locked: byContract }),
      ...(form.screenParams.pageName !== 'İptal Listesi' &&
        statesFor('iptaltarihi iptalnedeni iptaleden', { shown: false })),
      _key_ote_acenta_kontrat: { widgetType: 'combo', choices: contractChoices(form) },
      ...rateFieldState(form),
      aksiyonfiyattipi: { shown: isYes(form.values.aksiyonlaridahilet, true) },
      odakat_te: { widgetType: 'combo', choices: FLOOR_CHOICES },
      gazetekeys: { widgetType: 'mlookup' },
    };
  },
  linkedFields,
  mergeTogether: [`odafiyati ${CURRENCY_AND_RATE}`],
  components: { bar: PriceBar },
  buttons: [{ key: 'fiyat', text: 'Fiyat Hesapla', icon: 'calculator' }],
  rules: [
    ...initialValueRules,
    freeNumberRule,
    ...contractRules,
    rateRule('_key_sis_doviz', 'dovizkuru', { day: fetchHotelDayOnce }),
    guestDaysRule,
    priceRule,
  ],
  tabs: [
    {
      linesField: GUESTS,
      lineForm: 'Ote1001Misafirler',
      removedMessage: 'Misafir silindi.',
      card: ['adi', 'soyadi', 'turu', 'dogumtarihi', 'gelistarihi', 'ayrilistarihi'],
      // The server only takes new guests, and the keys of removed ones.
      isLocked: guest => hasKey(guest._key),
      isNotSent: guest => hasKey(guest._key),
    },
  ],
  saveChecks: ['requiredFields', 'press:rezno', confirmUsedNumber, warnAboutUsedVoucher, COMPUTE_IF_OUTDATED],
  confirmationRules: [
    ({ lines }) => {
      const [guest] = lines(GUESTS);
      return large(guest && `${guest.adi ?? ''} ${guest.soyadi ?? ''}`.trim());
    },
    ({ values }) => values._key_ote_oda?.odano && `${translate._('Oda')}: ${values._key_ote_oda.odano}`,
    form => !isStored(form) && form.values.durum === 'K' && fetchRoomWarning(form.values._key_ote_oda ?? {}),
    // A new reservation begins without a night, and would cost nothing.
    ({ values }) => {
      const nights = Number(values.geceleme) || 0;
      const days = `${formatDay(values.gelistarihi)} - ${formatDay(values.ayrilistarihi)} (${nights} ${translate._('gece')})`;
      return nights ? days : warning(days);
    },
    form =>
      !isPriceCurrent(form) &&
      toBigOrZero(form.values.toplamodafiyatiyerel).gt(0) &&
      warning('Fiyat hesaplanamadı, tutar önceki bilgilere ait'),
    ({ values: { toplamodafiyatidvz: total } }) =>
      toBigOrZero(total).gt(0) && large(zxcommon.zxNumericEdit(total, 'yerelpara'), 'Toplam'),
  ],
  prepareBody(body, form) {
    const counts = ['ucretsizgun', 'ucretlicocuksayisi', 'ucretsizcocuksayisi', 'bebeksayisi'] as const;
    // The server needs them for the price, also if the hotel's template lacks them.
    const all = { ...form.record, ...body };
    return {
      ...body,
      ...Object.fromEntries(counts.map(name => [name, all[name] ?? 0])),
      _key_ote_acenta_kontrat: contractKey({ ...form.record, ...form.values }),
      tarihGuncelle: areGuestDaysReplaced(form),
    };
  },
});

/** A guest of a reservation. Choosing somebody who has been here before fills in what is known of him. */
export const ReservationGuestForm = defineLineForm<ReservationGuest, ReservationWithPrice>({
  code: 'Ote1001Misafirler',
  title: 'Misafir',
  initialValues: ({ parentForm }) => ({
    gelistarihi: parentForm?.values.gelistarihi,
    ayrilistarihi: parentForm?.values.ayrilistarihi,
    _key_sis_uyruk: parentForm?.values._key_sis_uyruk,
  }),
  fieldStates: ({ parentForm }) =>
    statesFor('gelistarihi ayrilistarihi', { locked: !!parentForm && areGuestDaysReplaced(parentForm) }),
  rules: [
    {
      // What the chosen guest's record lacks is emptied, because it was that of the guest chosen before. What the user
      // has typed stays.
      on: '_key_ote_misafirkarti',
      run(form, _, { row }: { row?: Partial<GuestRow> }) {
        if (!row) return undefined;
        const { _key_ote_misafirkarti: card, ...typed } = form.record;
        const unsaid: FormValues<ReservationGuest> = {
          dogumtarihi: null,
          _key_sis_uyruk: form.parentForm?.values._key_sis_uyruk,
          ...(!hasKey(keyOf(card)) && typed),
        };
        const names = (['adi', 'soyadi', 'cinsiyet', 'dogumtarihi', '_key_sis_uyruk'] as const).filter(
          name => row[name] || (name in unsaid && !form.lastSetByUser(name)),
        );
        return { set: Object.fromEntries(names.map(name => [name, row[name] || unsaid[name]])) };
      },
    },
    {
      on: ['dogumtarihi', 'gelistarihi'],
      alsoRunsFor: 'form',
      run: (form, _, { field }) => ({
        set: {
          ...(field === 'dogumtarihi' && { yasi: null }),
          ...ageOnArrival(form.values.dogumtarihi, form.values.gelistarihi || form.defaults.today),
        },
      }),
    },
  ],
});
