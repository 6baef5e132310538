import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { formatInMainCurrency, integerPart, sumField, toBigOrZero } from '@/core/numbers';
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
import type { FieldRule, Form, FormPatch, LinkedFields, Values } from '@/framework/form/types';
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
import { nextChequeNumber, rateDecimals } from './chequeNumber';

const LINES = 'm_ceksenet';
/** Group of authority codes for payrolls. */
const AUTHORITY_GROUP = 19;

const BANK_FIELDS = 'bankaadi subekodu hesapno iban';
const OWN_BANK_ACCOUNT = '_key_bcs_bankahesabi';
/** What a kind of cheque or bond doesn't have. */
const HIDDEN_FIELDS: Record<string, string> = {
  CEK_MST: OWN_BANK_ACCOUNT,
  CEK_KND: BANK_FIELDS,
  SNT_MST: `${BANK_FIELDS} ${OWN_BANK_ACCOUNT}`,
  SNT_KND: `${BANK_FIELDS} ${OWN_BANK_ACCOUNT} cirolu`,
};

/** The codes of payroll and lines; some openers only name the kind. */
function kindCodesOf({ screenParams }: Form) {
  const { turu, kalemturu, helperTitle } = screenParams;
  const named = helperTitle && chequeSlipKinds.find(({ title }) => title.startsWith(helperTitle));
  return { turu: turu || named?.turu, kalemturu: kalemturu ?? named?.kalemturu ?? '' };
}

const slipDateOf = (form: Form): unknown =>
  (form.parentForm ?? form).values.bordrotarihi || form.defaults.today;
/** The payroll's account as the user picked it, with its title and currency. */
const accountOf = ({ values }: Form): Values => values.$hesap ?? {};

/** The server describes what it stores; what follows from it is added, and a bank is looked up. */
function addMissingFields(pages: Page[], form: Form) {
  const fields = pages.find(page => page.tagname === LINES)?.alanlar ?? [];
  const at = (name: string) => fields.findIndex(({ fieldname }) => valueName(fieldname) === name);
  const more = { default: '0.00', maxlen: 32, precision: rateDecimals(form), leastprecision: 2 };
  const addBehind = (name: string, added: string, title: string) => {
    const place = at(name);
    if (place >= 0) fields.splice(place + 1, 0, field(`bcs_ceksenet.${added}`, title, 'numeric', more));
  };
  addBehind('dovizkuru_iliski', 'toplamtutar', 'Toplam Tutar');
  const accountCurrency = fields[at('_key_sis_doviz_cari')];
  if (isYes(accountCurrency?.show)) addBehind('_key_sis_doviz_cari', 'tutar_cari', 'Tutar (Cari)');
  const bank = fields[at('bankaadi')];
  if (bank && form.mode === 'New')
    Object.assign(bank, {
      widgettype: 'lookup',
      targetscreenid: 'bcs2130',
      targetresultkey: 'bankakodu',
      infofields: ['bankaadi'],
    });
}

const RATE_FIELD = 'dovizkuru_iliski';
/** What a cheque is worth: in the main currency, and for the account that it comes from or goes to. */
const linkedFields: LinkedFields[] = [
  {
    ...linkToMainCurrency('tutar', 'toplamtutar', RATE_FIELD),
    applies: form => 'toplamtutar' in form.values,
  },
  {
    ...linkToAccountCurrency('tutar', 'tutar_cari', RATE_FIELD, 'toplamtutar'),
    applies: form => 'tutar_cari' in form.values,
  },
];

/** A lira cheque, too, is worth something else for an account in another currency. */
const dependsOnDate = (line: Values): boolean =>
  !integerPart(line.tutar).eq(0) &&
  [line[RATE_FIELD], line.$carikuru ?? 1].some(rate => !integerPart(rate).eq(1));

/** What the account's currency is worth on the payroll's day, also when that becomes another one meanwhile. */
async function fetchAccountRate(
  form: Form,
  app: AppServices,
  currency: unknown,
): Promise<string | undefined> {
  const day = slipDateOf(form);
  const rate = await fetchDayRate(form, app, currency, day);
  return slipDateOf(form) === day ? rate : fetchAccountRate(form, app, currency);
}

/** The lines were entered for the account before: its name and currency stand in them. */
const updateLinesWithAccount: FieldRule = {
  on: '_key_kodu',
  run(form, app, { row }) {
    if (!row) return undefined;
    const before = accountOf(form);
    const currency = keyText(keyOf(row._key_sis_doviz));
    const differs = (line: Values) => !!currency && !sameKey(keyOf(line._key_sis_doviz_cari), currency);
    const later = async (): Promise<FormPatch> => {
      const person = await salespersonFromAccount(form, app, row);
      const $carikuru =
        (form.lines(LINES).some(differs) && (await fetchAccountRate(form, app, currency))) || null;
      const changes = { _key_sis_doviz_cari: currency, $carikuru };
      return {
        set: person,
        ...createLinesPatch(LINES, line =>
          differs(line) ? computeLineAtRates(form, line, changes, linkedFields) : undefined,
        ),
      };
    };
    return {
      set: { $hesap: row },
      lines: { [LINES]: line => (line.borclu === before.unvan ? { borclu: row.unvan } : undefined) },
      later: later(),
    };
  },
};

/** Cheques or bonds that pass between the company and one account together. */
export const ChequeSlipForm = defineForm({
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
    const { tarih, ...own } = initialVoucherValues(form, AUTHORITY_GROUP);
    const { cariData, carikartkodu } = form.screenParams;
    const account = cariData?.carikartkodu ? cariData : carikartkodu;
    return {
      ...own,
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
        // A bank that was looked up is a record, a stored one its name.
        ['bankaadi+bankaadi.bankaadi black 14 left 5', 'yok'],
        ['subekodu #2D62AC 14 left 1', 'tutar black 14 bold right 1 para'],
      ),
    },
  ],
  components: { bar: ChequeTotals },
  saveChecks: [
    form => {
      const lines = form.lines(LINES);
      // Nobody may have known what a new account's currency is worth.
      const isWhole = (line: Values) => toBigOrZero(line.tutar).gt(0) && line.tutar_cari !== null;
      return lines.length && lines.every(isWhole) ? undefined : 'Tüm kayıtların tutarı girilmelidir!';
    },
    'requiredFields',
  ],
  prepareBody(body, form) {
    const { turu, kalemturu } = kindCodesOf(form);
    const lines = body[LINES].map((line: Values) => ({
      ...line,
      // Looked up, but stored by its name: without a bank that is empty, not the key 0.
      ...(line.bankaadi === 0 && { bankaadi: '' }),
      turu: kalemturu,
    }));
    return { ...body, turu, [LINES]: lines };
  },
});

/** What the leaves of one cheque book have in common. */
const CHEQUE_BOOK_FIELDS = [
  ...BANK_FIELDS.split(' '),
  ...['muhabirsube', OWN_BANK_ACCOUNT, 'bankahesapdovizi', '$hesapdovizi', '_key_sis_doviz'],
];

const otherLinesOf = (form: Form): Values[] =>
  form.parentForm?.lines(LINES).filter((_, at) => at !== form.lineIndex) ?? [];

export const ChequeSlipLineForm = defineLineForm({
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
    // It comes along from the cheque before, and its own field stands far below.
    const currency = foreignCurrencyOf('bcs_ceksenet.tutar', { _key_sis_doviz: form.values._key_sis_doviz });
    return {
      ...(currency && { tutar: { title: `${translate._('Tutar')} (${currency})` } }),
      ...statesFor(HIDDEN_FIELDS[kalemturu] ?? OWN_BANK_ACCOUNT, { shown: false }),
      ...(kalemturu === 'CEK_KND' && { [OWN_BANK_ACCOUNT]: { shown: true, required: true } }),
      // The number of a customer's cheque stands on it; one of our own can be drawn.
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
      run(form, _, { value, row }) {
        if (!row) return undefined;
        // Account and IBAN that came along from the cheque before belong to its bank.
        const before = otherLinesOf(form).at(-1) ?? {};
        const stale = ['hesapno', 'iban'].filter(
          name => form.values[name] && form.values[name] === before[name],
        );
        return {
          set: {
            bankaadi: { ...value, bankaadi: row.bankaadi, _key: row.bankaadi },
            subekodu: row.subekodu,
            ...Object.fromEntries(stale.map(name => [name, ''])),
          },
        };
      },
    },
    {
      on: OWN_BANK_ACCOUNT,
      run(form, _, { row }) {
        const currency = keyOf(row?._key_sis_doviz);
        // An own cheque is drawn in its account's currency; whoever has chosen another is told so.
        const own =
          hasKey(currency) && !form.lastSetByUser('_key_sis_doviz') ? currency : form.values._key_sis_doviz;
        return { set: { _key_sis_doviz: own, bankahesapdovizi: own, $hesapdovizi: currency ?? null } };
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
