import { hasKey, keyOf } from '@/core/keys';
import { Big, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import type { AccountRow, AccountSlip, AccountSlipLine } from '@/core/records/accounts';
import { translate } from '@/core/translate';
import { createBalanceBar } from '@/framework/form/BalanceBar';
import { updateLinesWithDate } from '@/framework/form/dateChange';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import {
  CURRENCY_AND_RATE,
  debitAndCredit,
  isRateLocked,
  REPORTING_CURRENCY_AND_RATE,
  rateRule,
} from '@/framework/form/rates';
import { field, type Page, valueName } from '@/framework/form/template';
import type { Form, FormValues } from '@/framework/form/types';
import {
  adjustRateToBalance,
  CHANGE_DATE_RIGHT,
  closeWithoutOperationRight,
  copyProjectToLines,
  describeAccountMovements,
  fetchUserSalesperson,
  initialVoucherValues,
  isUnbalanced,
  offerPrintAfterSave,
  openingDateAndTime,
  salespersonFromAccount,
  statesFor,
  withoutPaymentLinks,
} from '@/framework/form/vouchers';
import { type ConfirmationRule, warning } from '@/framework/question/confirmationRules';
import { rowDesign } from '@/framework/rows/rowDesign';

const LINES = 'm_kalemler';
/** All amounts of a line, in its own and in the main currency. */
const AMOUNT_FIELDS = [
  'borc',
  'alacak',
  'yerelborc',
  'yerelalacak',
  'kurfarkiborc',
  'kurfarkialacak',
] as const;

/**
 * By code of a slip's kind: its name, the side that its lines have (both if not given), and whether it is a card
 * payment.
 */
const SLIP_KINDS: Record<string, [name: string, side?: 'borc' | 'alacak' | 'kurfarki', card?: true]> = {
  NT: ['Nakit Tahsilat', 'alacak'],
  NÖ: ['Nakit Ödeme', 'borc'],
  BD: ['Borç Dekontu', 'borc'],
  AD: ['Alacak Dekontu', 'alacak'],
  VF: ['Virman'],
  ÖF: ['Özel'],
  AF: ['Açılış'],
  KK: ['Kredi Kartı', 'alacak', true],
  KI: ['Kredi Kartı İade', 'borc', true],
  SK: ['Şirket Kredi Kartı', 'borc', true],
  KF: ['Kur Farkı', 'kurfarki'],
};
/** Returns the code of the slip's kind, such as "NT". A new slip has the one with which it was opened. */
const kindCodeOf = (form: Form<AccountSlip>) =>
  form.screenParams.fisTur ?? form.values.turu ?? form.record.turu;

/** Titles of the amounts in the main currency. */
const MAIN_CURRENCY_TITLES = { yerelalacak: 'Yerel Alacak', yerelborc: 'Yerel Borç' };

/**
 * Adds the amounts in the main currency to the template's lines, after the exchange rate. Changes `pages` in place.
 * Does nothing if the template has these fields already, or no exchange rate.
 */
function addMainCurrencyFields(pages: Page[]): void {
  const fields = pages.find(page => page.tagname === LINES)?.alanlar;
  const rateIndex = fields?.findIndex(({ fieldname }) => fieldname.endsWith('.dovizkuru')) ?? -1;
  if (!fields || rateIndex < 0) return;
  const missing = Object.entries(MAIN_CURRENCY_TITLES).filter(
    ([name]) => !fields.some(({ fieldname }) => valueName(fieldname) === name),
  );
  const more = { default: '0.00' };
  fields.splice(
    rateIndex + 1,
    0,
    ...missing.map(([name, title]) => field(`scf_carihesap_fisi_kalemi.${name}`, title, 'numeric', more)),
  );
}

/**
 * Returns whether a line has no account, or only amounts of 0. Such lines aren't sent. An amount in the main currency
 * is enough, because the rest of a dollar account can be less than a cent.
 */
const isEmptyLine = (line: FormValues<AccountSlipLine>): boolean =>
  !hasKey(keyOf(line._key_scf_carikart)) ||
  AMOUNT_FIELDS.reduce((sum, name) => sum.plus(toBigOrZero(line[name])), new Big(0)).eq(0);

/**
 * Warns in the question before a save: cash in or out isn't booked on a cash box, or so many lines of a card payment
 * name no bank account and aren't booked there. Empty lines don't count.
 */
const warnOfUnbookedMoney: ConfirmationRule<Form<AccountSlip>> = form => {
  const kind = kindCodeOf(form);
  if (['NT', 'NÖ'].includes(kind)) return warning('Kasaya işlenmez: bunun için kasa fişi girilmeli');
  const isUnbooked = (line: FormValues<AccountSlipLine>) =>
    !isEmptyLine(line) && !hasKey(keyOf(line._key_bcs_bankahesabi));
  const count = SLIP_KINDS[kind]?.[2] ? form.lines(LINES).filter(isUnbooked).length : 0;
  const text = '%s kalem bankaya işlenmez: banka hesabı seçilmeli';
  return count > 0 && warning(translate._(text, { r: [String(count)] }));
};

/** The form of a slip that books amounts on accounts. It is opened with the kind of slip as `fisTur`. */
export const AccountSlipForm = defineForm<AccountSlip>({
  code: 'Scf1301',
  title: 'Cari Hesap Fişi',
  template: ['scf1301', 'SHS'],
  api: 'scf_carihesap_fisi',
  emptiedInCopy: ['fisno', 'belgeno'],
  confirmationRules: [
    describeAccountMovements(LINES, {
      table: 'scf_carihesap_fisi_kalemi',
      isOneSided: form => !!SLIP_KINDS[kindCodeOf(form)]?.[1],
    }),
    warnOfUnbookedMoney,
  ],
  changeDateRight: CHANGE_DATE_RIGHT,
  adaptPages: addMainCurrencyFields,
  locks: [
    [
      form => form.lines(LINES)[0]?.m_borcalacakesleme_baglantilari?.length,
      'BA Eşleme',
      'Borç-Alacak veya taksit eşlemesi yapılan cari hesap fişi değiştirilemez!',
    ],
  ],
  initialValues: form => ({
    ...initialVoucherValues(form),
    turu: kindCodeOf(form),
    ...(kindCodeOf(form) === 'AF' && openingDateAndTime(form)),
  }),
  fieldStates: form => (kindCodeOf(form) === 'AF' ? statesFor('tarih saat', { locked: true }) : {}),
  rules: [
    closeWithoutOperationRight,
    copyProjectToLines(LINES),
    updateLinesWithDate(LINES, { dueDateField: 'vade' }),
    adjustRateToBalance(LINES, form => kindCodeOf(form) === 'VF', [debitAndCredit]),
    {
      on: 'open',
      async run(form, app) {
        const _key_scf_satiselemani = await fetchUserSalesperson(form, app);
        return _key_scf_satiselemani && { newLineValues: { [LINES]: { _key_scf_satiselemani } } };
      },
    },
  ],
  components: { bar: createBalanceBar(LINES, { isShown: form => kindCodeOf(form) === 'VF' }) },
  tabs: [
    {
      linesField: LINES,
      lineForm: 'Scf1301Kalemler',
      removedMessage: 'Kalem silindi.',
      isNotSent: isEmptyLine,
      valuesInCopy: withoutPaymentLinks,
      card: rowDesign(
        ['_key_scf_carikart.carikartkodu #FF6D00 14 left 1', 'vade #1E8CCC 14 right 1'],
        ['_key_scf_carikart.unvan black 14 left 1'],
        ['aciklama black 12 left 1', 'borc black 14 bold right 1 para', 'alacak black 14 bold right 1 para'],
      ),
    },
  ],
  saveChecks: [
    'requiredFields',
    async (form, app) => {
      if (form.lines(LINES).some(line => !isEmptyLine(line))) return;
      const text = `«${SLIP_KINDS[kindCodeOf(form)]?.[0] ?? ''} Fişi» boş olarak kaydedilecektir. Devam etmek istiyor musunuz?`;
      return (await app.askUser('Kalemler Boş!', text, ['Evet', 'Hayır'])) !== 'Evet' || undefined;
    },
    form =>
      kindCodeOf(form) === 'VF' && isUnbalanced(form, LINES)
        ? 'Virman fişindeki alacak ve borç miktarı eşit olmalıdır!'
        : undefined,
  ],
  afterSave: offerPrintAfterSave('scf1301a', 'Cari Hesap Fişi', 'scf_carihesap_fisi_getir'),
});

/**
 * The form of one line of an account slip: account, amount, currency and due date. Shows only the side that the kind of
 * slip has.
 */
export const AccountSlipLineForm = defineLineForm<AccountSlipLine, AccountSlip>({
  code: 'Scf1301Kalemler',
  initialValues: form =>
    form.screenParams.fromDagitim ? { _key_scf_carikart: form.screenParams.carikartkodu } : {},
  fieldStates(form) {
    const [, side, isCardPayment] = SLIP_KINDS[kindCodeOf(form.parentForm ?? form)] ?? [];
    /** Shows a field only if the slip's lines have this side. */
    const stateOfSide = (name: string) => ({ shown: !side || side === name });
    /** The same for an amount in the main currency, with as many decimals as that has. */
    const mainCurrencyState = (name: string) => ({
      ...stateOfSide(name),
      decimals: decimalsFor('para', form.parameter),
    });
    return {
      borc: stateOfSide('borc'),
      yerelborc: mainCurrencyState('borc'),
      alacak: stateOfSide('alacak'),
      yerelalacak: mainCurrencyState('alacak'),
      ...statesFor('kurfarkiborc kurfarkialacak', { shown: side === 'kurfarki' }),
      _key_bcs_bankahesabi: isCardPayment ? undefined : { shown: false },
      _key_scf_banka_odeme_plani: { shown: !!isCardPayment },
      _key_scf_carikart: { locked: !!form.screenParams.fromDagitim },
      _key_sis_ozelkod: { lookupFilter: [['turkodu', '=', 'CHFS']] },
      aciklama: { title: 'Not' },
      dovizkuru: { locked: isRateLocked(form), required: true },
      raporlamadovizkuru: { locked: isRateLocked(form, '_key_sis_doviz_raporlama', 'raporlamadovizkuru') },
    };
  },
  linkedFields: [debitAndCredit],
  mergeTogether: [CURRENCY_AND_RATE, REPORTING_CURRENCY_AND_RATE],
  rules: [
    rateRule('_key_sis_doviz', 'dovizkuru'),
    rateRule('_key_sis_doviz_raporlama', 'raporlamadovizkuru', { rateParameter: 'sis.doviz.raporlama' }),
    {
      on: '_key_scf_carikart',
      run(form, app, { row }) {
        if (!row) return undefined;
        const account: Partial<AccountRow> = row;
        const currency = keyOf(account._key_sis_doviz);
        return {
          set: hasKey(currency) ? { _key_sis_doviz: currency } : {},
          later: salespersonFromAccount(form, app, row).then(set => ({ set })),
        };
      },
    },
  ],
});
