import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { formatInMainCurrency, integerPart, sumField, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import type { AccountRow } from '@/core/records/accounts';
import type { BankBranch, Cheque, ChequeSlip } from '@/core/records/bank';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { createLinesPatch, updateLinesWithDate } from '@/framework/form/dateChange';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import {
  accountRateRule,
  computeLineAtRates,
  fetchDayRate,
  isRateLocked,
  linkToAccountCurrency,
  linkToMainCurrency,
  needsAccountAmount,
  rateRule,
} from '@/framework/form/rates';
import { field, type Page, valueName } from '@/framework/form/template';
import type {
  FieldRule,
  Form,
  FormPatch,
  FormValues,
  LinkedFields,
  ValueName,
  Values,
} from '@/framework/form/types';
import {
  CHANGE_DATE_RIGHT,
  closeWithoutOperationRight,
  initialVoucherValues,
  presetSalesperson,
  salespersonFromAccount,
  statesFor,
} from '@/framework/form/vouchers';
import { large } from '@/framework/question/confirmationRules';
import { foreignCurrencyOf } from '@/framework/records/amountCurrency';
import { chequeSlipKinds } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { ChequeTotals } from './ChequeTotals';
import { nextChequeNumber } from './chequeNumber';

const LINES = 'm_ceksenet';
const AUTHORITY_GROUP = 19;

const BANK_FIELDS = 'bankaadi subekodu hesapno iban';
const OWN_BANK_ACCOUNT = '_key_bcs_bankahesabi';
/** By kind of cheque or bond: the fields that it doesn't have. */
const HIDDEN_FIELDS: Record<string, string> = {
  CEK_MST: OWN_BANK_ACCOUNT,
  CEK_KND: BANK_FIELDS,
  SNT_MST: `${BANK_FIELDS} ${OWN_BANK_ACCOUNT}`,
  SNT_KND: `${BANK_FIELDS} ${OWN_BANK_ACCOUNT} cirolu`,
};

/**
 * Returns the kind of the slip (`turu`) and that of its cheques (`kalemturu`, such as "CEK_MST"; "" if it isn't known).
 * Some screens pass the slip's title in place of the codes.
 */
function kindCodesOf({ screenParams }: Pick<Form, 'screenParams'>): {
  turu: string | undefined;
  kalemturu: string;
} {
  const { turu, kalemturu, helperTitle } = screenParams;
  const kind = helperTitle && chequeSlipKinds.find(({ title }) => title.startsWith(helperTitle));
  return { turu: turu || kind?.turu, kalemturu: kalemturu ?? kind?.kalemturu ?? '' };
}

/** Returns the slip's date, today if it has none. Also takes the form of a line. */
const slipDateOf = (form: Pick<Form<ChequeSlip>, 'values' | 'parentForm' | 'defaults'>): unknown =>
  (form.parentForm ?? form).values.bordrotarihi || form.defaults.today;
/** Returns the slip's account as the user has picked it, with its name and currency; {} if none is chosen. */
const accountOf = ({ values }: Form<ChequeSlip>): Partial<AccountRow> => values.$hesap ?? {};

/**
 * Adds fields for the computed amounts to the lines, in place, because the server's template has none: in the main
 * currency and, if the template shows the account's currency, also in that. In a new slip the bank of a cheque becomes
 * a lookup.
 */
function addMissingFields(pages: Page[], form: Form<ChequeSlip>): void {
  const fields = pages.find(page => page.tagname === LINES)?.alanlar ?? [];
  /** Returns the field's place in the template; -1 if it has none. */
  const indexOf = (name: string) => fields.findIndex(({ fieldname }) => valueName(fieldname) === name);
  const precision = decimalsFor('doviz', form.parameter);
  const properties = { default: '0.00', maxlen: 32, precision, leastprecision: 2 };
  /** Adds an amount field after the one called `name`. Does nothing if the template lacks that. */
  const addAfter = (name: string, added: string, title: string) => {
    const index = indexOf(name);
    if (index >= 0) fields.splice(index + 1, 0, field(`bcs_ceksenet.${added}`, title, 'numeric', properties));
  };
  addAfter('dovizkuru_iliski', 'toplamtutar', 'Toplam Tutar');
  const accountCurrency = fields[indexOf('_key_sis_doviz_cari')];
  if (isYes(accountCurrency?.show)) addAfter('_key_sis_doviz_cari', 'tutar_cari', 'Tutar (Cari)');
  const bank = fields[indexOf('bankaadi')];
  if (bank && form.mode === 'New')
    Object.assign(bank, {
      widgettype: 'lookup',
      targetscreenid: 'bcs2130',
      targetresultkey: 'bankakodu',
      infofields: ['bankaadi'],
    });
}

const RATE_FIELD = 'dovizkuru_iliski';
/** The amount of a cheque, the same in the main currency, and in that of the slip's account. */
const linkedFields: LinkedFields<Cheque, ChequeSlip>[] = [
  {
    ...linkToMainCurrency('tutar', 'toplamtutar', RATE_FIELD),
    applies: form => 'toplamtutar' in form.values,
  },
  {
    ...linkToAccountCurrency('tutar', 'tutar_cari', RATE_FIELD, 'toplamtutar'),
    applies: form => 'tutar_cari' in form.values,
  },
];

/**
 * Returns whether a cheque's amounts depend on the slip's date: the cheque or the slip's account has a foreign
 * currency. False without an amount.
 */
const dependsOnDate = (line: FormValues<Cheque>): boolean =>
  !integerPart(line.tutar).eq(0) &&
  [line[RATE_FIELD], line.$carikuru ?? 1].some(rate => !integerPart(rate).eq(1));

/**
 * Fetches a currency's rate to the main currency on the slip's date, and again if the user changes the date meanwhile.
 * Undefined if there is no rate or no answer.
 */
async function fetchRateOnSlipDate(
  form: Form<ChequeSlip>,
  app: AppServices,
  currency: Key,
): Promise<string | undefined> {
  const date = slipDateOf(form);
  const rate = await fetchDayRate(form, app, currency, date);
  return slipDateOf(form) === date ? rate : fetchRateOnSlipDate(form, app, currency);
}

/**
 * Rule: when the user chooses another account, the cheques that are entered already get its name as their debtor and
 * its currency. Debtors that the user has typed stay.
 */
const updateLinesWithAccount: FieldRule<ChequeSlip> = {
  on: '_key_kodu',
  run(form, app, change) {
    const row = change.row as AccountRow | undefined;
    if (!row) return undefined;
    const accountBefore = accountOf(form);
    const currency = keyText(keyOf(row._key_sis_doviz));
    /** Returns whether the line has its amount in another currency than the new account's. */
    const hasOtherCurrency = (line: FormValues<Cheque>) =>
      !!currency && !sameKey(keyOf(line._key_sis_doviz_cari), currency);
    /**
     * Returns the account's salesperson for the slip and, for lines that had another currency, the amounts in the
     * account's currency at the rate of the slip's date.
     */
    const fetchFurtherChanges = async (): Promise<FormPatch<ChequeSlip>> => {
      const salesperson = await salespersonFromAccount(form, app, row);
      const $carikuru =
        (form.lines(LINES).some(hasOtherCurrency) && (await fetchRateOnSlipDate(form, app, currency))) ||
        null;
      const changes = { _key_sis_doviz_cari: currency, $carikuru };
      return {
        set: salesperson,
        ...createLinesPatch(LINES, line =>
          hasOtherCurrency(line) ? computeLineAtRates(form, line, changes, linkedFields) : undefined,
        ),
      };
    };
    return {
      set: { $hesap: row },
      lines: { [LINES]: line => (line.borclu === accountBefore.unvan ? { borclu: row.unvan } : undefined) },
      later: fetchFurtherChanges(),
    };
  },
};

/**
 * Users enter cheques or bonds here that the company receives from an account or gives to it. A stored slip can't be
 * changed.
 */
export const ChequeSlipForm = defineForm<ChequeSlip>({
  code: 'Bcs2101',
  title: 'Çek-Senet Bordrosu',
  listScreen: 'Bcs2100',
  template: ['bcs2101', ''],
  api: 'bcs_cs_bordro',
  changeDateRight: CHANGE_DATE_RIGHT,
  locks: [[() => true, 'Çek-Senet Bordrosu', 'Kaydedilmiş bordrolar değiştirilemez!', true]],
  confirmationRules: [
    form => large(accountOf(form).unvan),
    form => `${translate._('Çek-Senetler')}: ${form.lines(LINES).length}`,
    form => large(formatInMainCurrency(sumField(form.lines(LINES), 'toplamtutar')), 'Toplam'),
  ],
  adaptPages: addMissingFields,
  initialValues(form) {
    const { tarih, ...values } = initialVoucherValues(form, AUTHORITY_GROUP);
    const { cariData, carikartkodu } = form.screenParams;
    const account = cariData?.carikartkodu ? cariData : carikartkodu;
    return {
      ...values,
      bordrotarihi: tarih,
      _key_kodu: account,
      $hesap: account,
      _key_sis_sube: hasKey(form.defaults.branch) ? keyText(form.defaults.branch) : undefined,
      _key_sis_doviz_raporlama: hasKey(data.raporlamadovizkey) ? data.raporlamadovizkey : undefined,
    };
  },
  fieldStates: form => ({
    _key_kodu: { title: 'Cari Kodu', ...(form.screenParams.fromDagitim && { locked: true }) },
    bordrotarihi: { clearable: false },
    raporlamadovizkuru: { locked: isRateLocked(form, '_key_sis_doviz_raporlama', 'raporlamadovizkuru') },
  }),
  rules: [
    closeWithoutOperationRight,
    presetSalesperson(),
    rateRule('_key_sis_doviz_raporlama', 'raporlamadovizkuru', {
      day: slipDateOf,
      rateParameter: 'sis.doviz.raporlama',
    }),
    updateLinesWithAccount,
    updateLinesWithDate(LINES, {
      dateField: 'bordrotarihi',
      question: 'Fiş kalemlerinde bu dövize ait kurları değiştirmek istiyor musunuz?',
      title: 'Döviz Kur Değişikliği!',
      linkedFields,
      rateFields: { [RATE_FIELD]: '_key_sis_doviz', $carikuru: '_key_sis_doviz_cari' },
      followsDate: dependsOnDate,
      reportingRateParameter: 'sis.doviz.raporlama',
    }),
  ],
  tabs: [
    {
      linesField: LINES,
      lineForm: 'Bcs2101Kalemler',
      removedKeysField: false,
      removedMessage: 'Kalem silindi.',
      card: rowDesign(
        ['serino #FF6D00 16 left 1', 'vade #666666 14 right 1'],
        ['borclu black 14 left 5', 'muhabirsube #FF6D00 14 right 3'],
        // The bank is a record if the user has just picked it, and a text in a stored cheque.
        ['bankaadi+bankaadi.bankaadi black 14 left 5', 'yok'],
        ['subekodu #2D62AC 14 left 1', 'tutar black 14 bold right 1 para'],
      ),
    },
  ],
  components: { bar: ChequeTotals },
  saveChecks: [
    form => {
      const lines = form.lines(LINES);
      // The amount for the account is null if the rate of its currency wasn't found.
      const hasAmounts = (line: FormValues<Cheque>) =>
        toBigOrZero(line.tutar).gt(0) && line.tutar_cari !== null;
      return lines.length && lines.every(hasAmounts) ? undefined : 'Tüm kayıtların tutarı girilmelidir!';
    },
    'requiredFields',
  ],
  prepareBody(body, form) {
    const { turu, kalemturu } = kindCodesOf(form);
    const lines = body[LINES].map((line: Values) => ({
      ...line,
      // The server stores the bank's name. An empty lookup would send the key 0.
      ...(line.bankaadi === 0 && { bankaadi: '' }),
      turu: kalemturu,
    }));
    return { ...body, turu, [LINES]: lines };
  },
});

/** Values that the next cheque takes over, because all cheques of a cheque book have them in common. */
const CHEQUE_BOOK_FIELDS: ValueName<Cheque>[] = [
  ...(['bankaadi', 'subekodu', 'hesapno', 'iban', 'muhabirsube'] as const),
  ...([OWN_BANK_ACCOUNT, 'bankahesapdovizi', '$hesapdovizi', '_key_sis_doviz'] as const),
];

/** Returns all cheques of the slip except the one in this line form, in their order. */
const otherLinesOf = (form: Form<Cheque, ChequeSlip>): FormValues<Cheque>[] =>
  form.parentForm?.lines(LINES).filter((_, at) => at !== form.lineIndex) ?? [];

/** One cheque or bond of a slip. */
export const ChequeSlipLineForm = defineLineForm<Cheque, ChequeSlip>({
  code: 'Bcs2101Kalemler',
  keptForNextLine: CHEQUE_BOOK_FIELDS,
  initialValues(form) {
    const account = accountOf(form.parentForm!);
    const currency = keyOf(account._key_sis_doviz);
    return {
      serino: nextChequeNumber(otherLinesOf(form).at(-1)?.serino),
      borclu: kindCodesOf(form).kalemturu.endsWith('_KND') ? data.firma_adi : account.unvan,
      _key_sis_doviz_cari: hasKey(currency) ? keyText(currency) : undefined,
    };
  },
  fieldStates(form) {
    const { kalemturu } = kindCodesOf(form);
    // The title names a foreign currency: it was taken over from the cheque before, and its field is far below.
    const currency = foreignCurrencyOf('bcs_ceksenet.tutar', { _key_sis_doviz: form.values._key_sis_doviz });
    return {
      ...(currency && { tutar: { title: `${translate._('Tutar')} (${currency})` } }),
      ...statesFor(HIDDEN_FIELDS[kalemturu] ?? OWN_BANK_ACCOUNT, { shown: false }),
      ...(kalemturu === 'CEK_KND' && { [OWN_BANK_ACCOUNT]: { shown: true, required: true } }),
      // The number is printed on the cheque. Users can also let the server give one.
      serino: { numberSeries: { kategori: kalemturu.charAt(0), getDataOnStart: false } },
      _key_scf_carikart: { title: 'Borçlu Cari' },
      [RATE_FIELD]: { required: true, locked: isRateLocked(form, '_key_sis_doviz', RATE_FIELD) },
      ...(needsAccountAmount(form) && { tutar_cari: { required: true } }),
    };
  },
  linkedFields,
  rules: [
    rateRule('_key_sis_doviz', RATE_FIELD, { day: slipDateOf }),
    accountRateRule({ day: slipDateOf }),
    {
      on: 'bankaadi',
      run(form, _, { value, ...change }) {
        const row = change.row as BankBranch | undefined;
        if (!row) return undefined;
        // Account number and IBAN that were taken over from the cheque before belong to that one's bank.
        const lineBefore = otherLinesOf(form).at(-1) ?? {};
        const outdatedFields = (['hesapno', 'iban'] as const).filter(
          name => form.values[name] && form.values[name] === lineBefore[name],
        );
        return {
          set: {
            bankaadi: { ...value, bankaadi: row.bankaadi, _key: row.bankaadi },
            subekodu: row.subekodu,
            ...Object.fromEntries(outdatedFields.map(name => [name, ''])),
          },
        };
      },
    },
    {
      on: OWN_BANK_ACCOUNT,
      run(form, _, { row }) {
        const accountCurrency = keyOf(row?._key_sis_doviz);
        // A currency that the user has chosen stays. If it isn't the bank account's, the line can't be saved.
        const currency =
          hasKey(accountCurrency) && !form.lastSetByUser('_key_sis_doviz')
            ? accountCurrency
            : form.values._key_sis_doviz;
        return {
          set: {
            _key_sis_doviz: currency,
            bankahesapdovizi: currency,
            $hesapdovizi: accountCurrency ?? null,
          },
        };
      },
    },
  ],
  saveChecks: [
    form => {
      if (kindCodesOf(form).kalemturu !== 'CEK_KND') return undefined;
      if (!hasKey(keyOf(form.values[OWN_BANK_ACCOUNT]))) return 'Tüm kayıtların banka hesabı seçilmelidir!';
      const currency = form.values.$hesapdovizi ?? form.record.$hesapdovizi;
      return hasKey(currency) && !sameKey(currency, keyOf(form.values._key_sis_doviz))
        ? 'Satır dövizi ile banka hesabı dövizi aynı olmalıdır!'
        : undefined;
    },
    form =>
      otherLinesOf(form).every(line => sameKey(keyOf(line._key_sis_doviz), keyOf(form.values._key_sis_doviz)))
        ? undefined
        : 'Kalemlerin dövizleri aynı olmalıdır!',
    'requiredFields',
  ],
});
