import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { folioKinds } from '@/core/methods';
import { Big, toBig, toBigOrZero } from '@/core/numbers';
import type { FolioEntry, HotelDepartment, Reservation } from '@/core/records/hotel';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { defineForm } from '@/framework/form/defineForm';
import { CHECK_HOTEL_DAY, fetchHotelDayOnce, startOnHotelDay } from '@/framework/form/hotelDay';
import {
  CURRENCY_AND_RATE,
  linkToMainCurrency,
  REPORTING_CURRENCY_AND_RATE,
  rateRule,
} from '@/framework/form/rates';
import { skipRuleIf } from '@/framework/form/skipRuleIf';
import { choicesOf, field, pagesWithField, valueName } from '@/framework/form/template';
import type {
  ChangedBy,
  FieldRule,
  Form,
  LinkedFields,
  NewValues,
  SaveBlocker,
} from '@/framework/form/types';
import { requireIncomingAmount, statesFor } from '@/framework/form/vouchers';
import {
  chooseBoxForCurrencyRule,
  currencyFromBox,
  rememberedBoxValues,
  userCashBoxRule,
  warnIfOtherCurrency,
} from '@/framework/records/cashBox';
import { confirmChargeAfterCheckOut, describeStay } from '@/framework/records/hotelStay';
import { addRightByKind } from './folioEntryList';
import {
  branchChoices,
  isRateFixed,
  MAIN_CURRENCY_DECIMALS,
  mainCurrencyValues,
  rateFieldState,
  stayOfOpeningScreen,
} from './slipValues';

/** A charge or payment, with a text about the stay that only the form shows. */
interface FolioEntryValues extends FolioEntry {
  misafirAciklama?: string;
}

const CASH_BOX = 'kasa_key_scf_kasa';

/** Returns the kind of the entry: a charge if nothing else was chosen. */
const entryKind = (form: Form<FolioEntryValues>): string =>
  String(form.values.turu ?? form.screenParams.selectedMenuItem ?? folioKinds.charge);
/** Returns whether the guest pays the charge at once, into a cash box. */
const isCashSale = (form: Form<FolioEntryValues>): boolean =>
  !!form.screenParams.type || hasKey(keyOf(form.record[CASH_BOX]));
/**
 * Returns the field that holds the amount of this kind of entry: "borc" (debit) for charges, "alacak" (credit) for all
 * others.
 */
const amountFieldFor = (kind: unknown): 'borc' | 'alacak' => (kind === folioKinds.charge ? 'borc' : 'alacak');

/**
 * Returns the tax within an amount that includes it, rounded to two decimals: 120 at 20 percent gives "20.00". "0.00"
 * without an amount or a rate.
 */
export function includedTax(amount: unknown, percent: unknown): string {
  const whole = toBigOrZero(amount);
  return whole
    .minus(whole.times(100).div(new Big(100).plus(toBigOrZero(percent))))
    .round(2, Big.roundHalfUp)
    .toFixed(2);
}

/** The amount, the same in the main currency, and the tax within it. */
const linkedAmounts: LinkedFields<FolioEntryValues>[] = [
  {
    fields: ['borc', 'alacak', 'yereltutar'],
    dependsOn: ['dovizkuru'],
    compute: (form, given) =>
      linkToMainCurrency(amountFieldFor(entryKind(form)), 'yereltutar').compute(form, given),
  },
  {
    fields: ['kdvtutari'],
    dependsOn: ['yereltutar', 'kdvorani'],
    compute: ({ values }) => ({
      kdvtutari: toBig(values.yereltutar) ? includedTax(values.yereltutar, values.kdvorani) : null,
    }),
  },
];

/**
 * Sets the tax rate to that of the chosen department. Departments that come later than the choice change it only in new
 * entries.
 */
const taxRateFromDepartment: FieldRule<FolioEntryValues> = {
  on: ['_key_ote_departman', '$departments'],
  alsoRunsFor: 'form',
  run(form, _, { field: changed }) {
    if (changed === '$departments' && form.mode !== 'New') return undefined;
    const own = keyOf(form.values._key_ote_departman);
    const department = form.values.$departments?.find((one: HotelDepartment) => sameKey(one._key, own));
    return department && { set: { kdvorani: department.kdvorani } };
  },
};

/** The stay couldn't be read, so nobody knows whether it has an agency. */
const AGENCY_UNKNOWN = 'unread';

/**
 * Fetches a stay and returns values for the form, which the caller sets: guests to choose from (`$guests`), a text
 * about the stay, and its agency (`$agency`). {} if no stay is chosen. Without an answer the user is told, and only
 * `$agency` comes back, as "unread".
 */
async function fetchStayValues(app: AppServices, stay: unknown): Promise<NewValues<FolioEntryValues>> {
  if (!hasKey(keyOf(stay))) return {};
  const booking = resultOf(
    await app.callServer<Reservation>('ote_rezervasyonkarti_getir', { key: keyOf(stay) }),
  );
  if (!booking) return { $agency: AGENCY_UNKNOWN };
  return {
    $guests: (booking.m_misafirler ?? []).map(one => [one._key, `${one.adi} ${one.soyadi}`]),
    misafirAciklama: describeStay(booking),
    $agency: booking._key_ote_acenta,
  };
}

/**
 * Returns the payer to set in a new entry, { odemeturu: 'E' }: the guest if his stay has no agency, else whom the
 * hotel's form proposes. In place of the agency null, so that the user has to choose, for refunds and credits, and as
 * long as the stay's agency couldn't be read. {} if he has chosen already, no stay is chosen, or the entry is stored.
 */
function payerOfNewEntry(
  form: Form<FolioEntryValues>,
  agency: unknown,
  changedBy: ChangedBy,
): NewValues<FolioEntryValues> {
  const isStored = changedBy === 'load' && !form.isCopy;
  if (isStored || agency === undefined || form.lastSetByUser('odemeturu')) return {};
  if (agency !== AGENCY_UNKNOWN && !hasKey(keyOf(agency))) return { odemeturu: 'E' };
  const isUnsure =
    agency === AGENCY_UNKNOWN || (form.mode === 'New' && entryKind(form) !== folioKinds.charge);
  return { odemeturu: isUnsure && form.values.$payer !== 'E' ? null : form.values.$payer };
}

/** Returns the day of the entry, "" if there is none. */
const entryDay = (form: Form<FolioEntryValues>): string => String(form.values.tarih ?? '').slice(0, 10);

/**
 * Stops the save if the entry's day is later than the hotel's working day, unless the company allows that. An entry can
 * be saved if the hotel's day isn't known.
 */
async function refuseFutureDay(form: Form<FolioEntryValues>, app: AppServices): Promise<SaveBlocker> {
  const hotelDay = await fetchHotelDayOnce(form, app);
  const isAhead = hotelDay && entryDay(form) > hotelDay;
  return isAhead && !isYes(form.parameter('ote.folyoislem.ileritarihliislemgirisi'), true)
    ? 'İleri tarihli folyo işlemi giremezsiniz !'
    : undefined;
}

const STAY = '_key_ote_rezervasyonkarti';
/** Fields whose change also changes what a guest owes. */
const FIELDS_OF_ACCOUNT: (keyof FolioEntry)[] = [
  STAY,
  'borc',
  'alacak',
  'yereltutar',
  '_key_sis_doviz',
  'dovizkuru',
  'odemeturu',
];

/**
 * Asks the server whether the guest has checked out, and if so the user whether to save all the same, although nobody
 * may collect the money. For an entry that was moved to another stay, does so for the old one and then for the new one:
 * that can be two questions. True without asking him if nobody has left, if a stored entry keeps its stay, amount and
 * payer, or without an answer.
 */
async function confirmIfCheckedOut(form: Form<FolioEntryValues>, app: AppServices): Promise<boolean> {
  const isStored = form.mode === 'Modify' && !form.isCopy;
  if (isStored && !form.lastSetByUser(...FIELDS_OF_ACCOUNT)) return true;
  const [before, now] = [isStored && form.record[STAY], form.values[STAY]];
  return (
    (sameKey(keyOf(before), keyOf(now)) || (await confirmChargeAfterCheckOut(before, app))) &&
    (await confirmChargeAfterCheckOut(now, app))
  );
}

/**
 * A charge to a guest's room, a refund, or what is settled on credit. With a cash box it is a sale that the guest pays
 * at once.
 */
export const FolioEntryForm = defineForm<FolioEntryValues>({
  code: 'Ote1201',
  leadingFields: ['_key_ote_rezervasyonkarti', 'turu', 'borc', 'alacak', 'odemeturu', CASH_BOX],
  confirmationRules: [
    ({ values }) =>
      warnIfOtherCurrency(keyOf(values._key_sis_doviz), values.$kasadovizi, values[CASH_BOX]?.adi),
  ],
  title: 'Folyo İşlemi',
  template: ['ote1201', 'SHS'],
  api: 'ote_folyoislem',
  emptiedInCopy: ['fisno'],
  adaptPages(pages, form) {
    // The cash box is on the second page, which other entries don't have.
    if (!isCashSale(form)) pages.splice(1);
    for (const { alanlar } of pagesWithField(pages, '_key_ote_rezervasyonkarti')) {
      const payer = alanlar.find(one => valueName(one.fieldname) === 'odemeturu');
      const agency = form.parameter('ote.folyoislem.odemeturuacentetext');
      if (payer?.widgettype === 'combo' && agency) {
        const [[key], ...others] = choicesOf(payer) as [any[], ...any[]];
        payer.widgetinit = JSON.stringify([[key, agency], ...others]);
      }
      const own = alanlar.filter(one => !['borc', 'alacak', 'yereltutar'].includes(valueName(one.fieldname)));
      const createAmountField = (name: string, title: string) =>
        field(`ote_folyoislem.${name}`, title, 'numeric', MAIN_CURRENCY_DECIMALS);
      /** Returns the index behind a field; 0 if the page lacks it. */
      const indexAfter = (name: string) => own.findIndex(one => valueName(one.fieldname) === name) + 1;
      own.splice(
        8,
        0,
        field('ote_rezervasyonkarti.misafirAciklama', 'Konaklama', 'note', { readonly: true }),
      );
      own.splice(indexAfter('dovizkuru') || own.length, 0, createAmountField('yereltutar', 'Yerel Tutar'));
      // What is typed each time stands before what is mostly right already.
      own.splice(
        indexAfter('tarih'),
        0,
        createAmountField('borc', 'Tutar'),
        createAmountField('alacak', 'Tutar'),
      );
      alanlar.splice(0, alanlar.length, ...own);
    }
  },
  initialValues: form => ({
    turu: String(form.screenParams.selectedMenuItem ?? folioKinds.charge),
    // The hotel's day is fetched. The device's may be another one.
    tarih: null,
    ...mainCurrencyValues(form),
    ...stayOfOpeningScreen(form),
    _key_ote_rezervasyonkarti_misafir: 0,
    // A guest who pays at once pays himself, not his agency.
    ...(form.screenParams.type && { odemeturu: 'E' }),
    kasa_key_sis_sube: branchChoices()[0]?.[0],
  }),
  fieldStates(form) {
    const byCard = hasKey(keyOf(form.values._key_ote_poskarti));
    const departments: HotelDepartment[] | undefined = form.values.$departments;
    const side = amountFieldFor(entryKind(form));
    return {
      tarih: { required: true },
      odemeturu: { required: form.mode === 'New' || form.isCopy || !!form.lastSetByUser(STAY) },
      [side]: { required: 'amount' },
      [side === 'borc' ? 'alacak' : 'borc']: { shown: 'hiddenAndNotSent' },
      ...statesFor('turu kdvtutari', { locked: true }),
      ...rateFieldState(form),
      raporlamadovizkuru: { locked: isRateFixed(form, '_key_sis_doviz_raporlama', 'raporlamadovizkuru') },
      ...statesFor('_key_ote_rezervasyonkarti _key_ote_rezervasyonkarti_misafir', { locked: byCard }),
      _key_ote_rezervasyonkarti_misafir: {
        widgetType: 'combo',
        choices: [[0, 'Genel'], ...(form.values.$guests ?? [])],
        locked: byCard,
      },
      _key_ote_departman: departments && {
        widgetType: 'combo',
        choices: departments.map(one => [one._key, `${one.kodu} / ${one.aciklama}`]),
      },
      kasa_key_sis_sube: { choices: branchChoices() },
    };
  },
  linkedFields: linkedAmounts,
  // Guest and card belong to the stay.
  mergeTogether: [
    CURRENCY_AND_RATE,
    REPORTING_CURRENCY_AND_RATE,
    `${STAY} ${STAY}_misafir _key_ote_poskarti`,
  ],
  rules: [
    startOnHotelDay('tarih'),
    {
      on: 'open',
      async run(form, app) {
        const $departments = resultOf(await app.callServer<HotelDepartment[]>('ote_departman_listele'));
        const first = form.mode === 'New' ? $departments?.[0] : undefined;
        return { set: { $departments, ...(first && { _key_ote_departman: first._key }) } };
      },
    },
    taxRateFromDepartment,
    rateRule('_key_sis_doviz', 'dovizkuru', {
      day: fetchHotelDayOnce,
      rateParameter: 'ote.folyoislem.dovizkuru',
    }),
    rateRule('_key_sis_doviz_raporlama', 'raporlamadovizkuru', { day: fetchHotelDayOnce }),
    {
      // The guests of the earlier stay must not be chosen any more.
      on: '_key_ote_rezervasyonkarti',
      alsoRunsFor: 'load',
      run: (form, app, { value, by }) => ({
        set: {
          // The payer that the hotel's own form begins with.
          $payer: form.values.$payer ?? form.values.odemeturu,
          ...(by !== 'load' && { _key_ote_rezervasyonkarti_misafir: 0, $guests: [], misafirAciklama: '' }),
        },
        later: fetchStayValues(app, value).then(({ $agency, ...set }) => ({
          set: { ...set, ...payerOfNewEntry(form, $agency, by) },
        })),
      }),
    },
    ...[userCashBoxRule(CASH_BOX), chooseBoxForCurrencyRule(CASH_BOX, 'kasa_key_sis_sube')].map(rule =>
      skipRuleIf(rule, form => !isCashSale(form)),
    ),
    {
      // Branch and currency follow the cash box.
      on: CASH_BOX,
      alsoRunsFor: 'form',
      run(form, _, { row, value }) {
        const box = row ?? value;
        const branch = keyText(keyOf(box?._key_sis_sube));
        return {
          set: {
            ...rememberedBoxValues(box),
            ...(branch && { kasa_key_sis_sube: branch }),
            ...currencyFromBox(form, box),
          },
        };
      },
    },
    {
      on: '_key_ote_poskarti',
      run(form, _, { value, row }) {
        const card = row ?? value;
        const stay = keyOf(card?._key_ote_rezervasyonkarti);
        // Without the card nobody knows the guest.
        if (!hasKey(keyOf(card)))
          return { set: { _key_ote_rezervasyonkarti: null, ...stayOfOpeningScreen(form) } };
        if (!hasKey(stay)) return undefined;
        const { rezno, misafiradisoyadi } = card;
        return { set: { _key_ote_rezervasyonkarti: { _key: keyText(stay), rezno, misafiradisoyadi } } };
      },
    },
  ],
  saveChecks: [
    CHECK_HOTEL_DAY,
    'requiredFields',
    requireIncomingAmount('borc', addRightByKind[folioKinds.refund]),
    refuseFutureDay,
  ],
  confirmStillValid: confirmIfCheckedOut,
  async saveQuestion(form, app) {
    const program = await fetchHotelDayOnce(form, app);
    return program && entryDay(form) < program
      ? ['Uyarı!', 'Eski tarihe işlem giriyorsunuz, devam edilsin mi?']
      : undefined;
  },
  prepareBody: ({ misafirAciklama, ...body }) => body,
});
