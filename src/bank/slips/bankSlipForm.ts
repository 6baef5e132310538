import { isYes } from '@/core/flags';
import { hasKey, keyOf } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { AccountRow } from '@/core/records/accounts';
import type { BankSlip, BankSlipLine, BankSlipRow } from '@/core/records/bank';
import { translate } from '@/core/translate';
import { createBalanceBar } from '@/framework/form/BalanceBar';
import {
  updateLinesWithDate,
  VOUCHER_AND_ACCOUNT_RATES,
  warnOfUnusualRates,
} from '@/framework/form/dateChange';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { clearWhenChanged } from '@/framework/form/optionEntries';
import {
  accountRateRule,
  CURRENCY_AND_RATE,
  hiddenMainAmounts,
  isInAccountCurrency,
  isInMainCurrency,
  isRateLocked,
  linkToAccountCurrency,
  needsAccountAmount,
  REPORTING_CURRENCY_AND_RATE,
  rateRule,
} from '@/framework/form/rates';
import { valueName } from '@/framework/form/template';
import type { FieldRule, Form, LinkedFields, NewValues, Values } from '@/framework/form/types';
import {
  adjustRateToBalance,
  CHANGE_DATE_RIGHT,
  copyProjectToLines,
  describeAccountMovements,
  fetchUserSalesperson,
  initialVoucherValues,
  isUnbalanced,
  lockedWhen,
  openingDateAndTime,
  salespersonFromAccount,
  statesFor,
  withoutPaymentLinks,
} from '@/framework/form/vouchers';
import { warning } from '@/framework/question/confirmationRules';
import { rowDesign } from '@/framework/rows/rowDesign';
import {
  fieldsToHide,
  isLineComplete,
  kindCodeOf,
  type Side,
  slipKeyOf,
  slipKindNames,
  transferSideOf,
} from './slipKinds';

const LINES = 'm_kalemler';
const AUTHORITY_GROUP = 17;

/**
 * Returns whether a cheque slip has made this bank slip, so that it can't be changed. Also true if that isn't known, as
 * the opening list doesn't say.
 */
function isMadeByCheques({ row, screenParams }: Form<BankSlip>): boolean {
  const { _key_bcs_cs_bordro: chequeSlip }: Partial<BankSlipRow> = row;
  return !screenParams.bcsfisiDuzenlenebilir && (chequeSlip === undefined || hasKey(keyOf(chequeSlip)));
}

/**
 * Returns a copy of the record that has the reporting currency and rate of its first line, because the server only
 * stores them in lines. Without them the record stays as it is.
 */
function withReportingRate(record: Partial<BankSlip>): Partial<BankSlip> {
  const [line] = record[LINES] ?? [];
  const currency = keyOf(line?._key_sis_doviz_raporlama);
  const rate = line?.raporlamadovizkuru;
  return {
    ...record,
    ...(hasKey(currency) && { _key_sis_doviz_raporlama: currency }),
    ...(toBigOrZero(rate).gt(0) && { raporlamadovizkuru: rate }),
  };
}

/**
 * Links the amount of a transfer to the same amount in the currency of the customer or supplier. Applies only to
 * transfers that book the bank account on this side.
 */
const linkTransferAmounts = (side: Side): LinkedFields<BankSlipLine, BankSlip> => ({
  ...linkToAccountCurrency(side, `${side}_cari`),
  applies: form => transferSideOf(kindCodeOf(form)) === side,
});
const linkedFields = [linkTransferAmounts('borc'), linkTransferAmounts('alacak'), hiddenMainAmounts];

/** Returns whether money is transferred from or to a customer or supplier. */
const isTransfer = (form: Form<BankSlip>): boolean => !!transferSideOf(kindCodeOf(form));
const describeMovements = describeAccountMovements(LINES, {
  table: 'bcs_banka_fisi_kalemi',
  isOneSided: isTransfer,
  accountField: '_key_scf_cari',
  showsAccountAmount: true,
});

/** Users enter movements of bank accounts here, each as a line: transfers, opening balances and others. */
export const BankSlipForm = defineForm<BankSlip>({
  code: 'Bcs1101',
  title: 'Banka Fişi Bilgileri',
  template: ['bcs1101', ''],
  api: 'bcs_banka_fisi',
  recordKey: slipKeyOf,
  convertRecord: withReportingRate,
  emptiedInCopy: ['fisno'],
  confirmationRules: [
    // A new slip has the kind in its title already.
    form => form.mode !== 'New' && translate._(slipKindNames[kindCodeOf(form)] ?? ''),
    describeMovements,
    warnOfUnusualRates(LINES),
    // Opened from a hotel stay, the slip is booked on the guest's customer account. His hotel bill stays unpaid.
    ({ screenParams: { folyo } }) =>
      folyo && warning(translate._('%s folyosuna işlenmez', { r: [folyo.adi] })),
  ],
  changeDateRight: CHANGE_DATE_RIGHT,
  locks: [
    [
      form => kindCodeOf(form) === 'KF',
      'Kur Farkı Fişi',
      'Kur Farkı Fişi ile ilgili sadece istemciden değişiklik yapabilirsiniz!',
      true,
    ],
    [
      form => [form.row, form.record].some(one => one.muhasebelesme === 'M'),
      'Muhasebeleştirilmiş!',
      'Banka fişi muhasebeleştirilmiş, değiştirmek için önce muhasebeleşme işaretini kaldırmalısınız!',
    ],
    [
      isMadeByCheques,
      'Çek-Senet Bağlantısı',
      'Çek-Senet işlemi sonucu oluşturulan banka fişi değiştirilemez!',
    ],
    [
      form => form.lines(LINES)[0]?.m_borcalacakesleme_baglantilari?.length,
      'BA Eşleme',
      'Borç-Alacak veya taksit eşlemesi yapılan banka fişi değiştirilemez!',
    ],
  ],
  initialValues: form => ({
    ...initialVoucherValues(form, AUTHORITY_GROUP),
    turu: kindCodeOf(form),
    ...(kindCodeOf(form) === 'ACLS' && openingDateAndTime(form)),
  }),
  fieldStates: form => ({
    turu: { locked: true },
    ...(kindCodeOf(form) === 'ACLS' && statesFor('tarih saat', { locked: true })),
    // New slips and copies get a number that users can change; a stored one only if the company allows it.
    ...(form.mode !== 'New' &&
      !form.isCopy &&
      !isYes(form.parameter('bcs.fisno.enabled')) && { fisno: { locked: true } }),
    raporlamadovizkuru: { locked: isInMainCurrency(form, '_key_sis_doviz_raporlama') },
  }),
  mergeTogether: [REPORTING_CURRENCY_AND_RATE],
  rules: [
    copyProjectToLines(LINES),
    updateLinesWithDate(LINES, {
      title: 'Döviz Kur Değişikliği!',
      linkedFields,
      rateFields: VOUCHER_AND_ACCOUNT_RATES,
      reportingRateParameter: 'sis.doviz.genel',
    }),
    adjustRateToBalance(LINES, form => kindCodeOf(form) === 'VRM', linkedFields, { isExchange: true }),
    // New lines begin with the user's salesperson and the slip's project.
    {
      on: 'open',
      async run(form, app) {
        const _key_scf_satiselemani = await fetchUserSalesperson(form, app);
        const _key_prj_proje = form.mode === 'New' ? undefined : form.values._key_prj_proje;
        return {
          newLineValues: {
            [LINES]: {
              ...(_key_scf_satiselemani && { _key_scf_satiselemani }),
              ...(hasKey(keyOf(_key_prj_proje)) && { _key_prj_proje }),
            },
          },
        };
      },
    },
    rateRule('_key_sis_doviz_raporlama', 'raporlamadovizkuru'),
    // All lines get the slip's reporting currency and rate.
    {
      on: ['_key_sis_doviz_raporlama', 'raporlamadovizkuru'],
      alsoRunsFor: 'form',
      run({ values }) {
        const line: NewValues<BankSlipLine> = {
          _key_sis_doviz_raporlama: keyOf(values._key_sis_doviz_raporlama),
          raporlamadovizkuru: values.raporlamadovizkuru,
        };
        return { lines: { [LINES]: () => line } };
      },
    },
  ],
  components: { bar: createBalanceBar(LINES, { isShown: form => kindCodeOf(form) === 'VRM' }) },
  tabs: [
    {
      linesField: LINES,
      lineForm: 'Bcs1101Kalemler',
      linesToSend: 'allWithEveryField',
      removedMessage: 'Kalem silindi.',
      keepsKeysInCopy: true,
      valuesInCopy: withoutPaymentLinks,
      card: rowDesign(
        ['_key_bcs_bankahesabi.hesapkodu #FF6D00 16 left 1', '_key_scf_cari.unvan #666666 14 right 4'],
        ['_key_bcs_bankahesabi.hesapadi+"/"+_key_bcs_bankahesabi.hesapsubesi black 14 left 6'],
        ['"(A)"+alacak black 14 left 4 para', 'aciklama black 14 left 3'],
        ['"(B)"+borc #2D62AC 14 left 4 para', '"Makbuz No:"+belgeno #2D62AC 14 left 3'],
      ),
    },
  ],
  saveChecks: [
    form => (form.lines(LINES).length ? undefined : 'Kalemler boş bırakılamaz!!'),
    'requiredFields',
    form =>
      kindCodeOf(form) === 'VRM' && isUnbalanced(form, LINES)
        ? 'Virman fişindeki alacak ve borç miktarı eşit olmalıdır!'
        : undefined,
  ],
  // Lines that were entered before the slip's reporting rate had arrived get it now.
  prepareBody: (body, { values: { raporlamadovizkuru } }) => ({
    ...body,
    [LINES]: body[LINES].map((line: Values) => ({
      ...line,
      raporlamadovizkuru: line.raporlamadovizkuru ?? raporlamadovizkuru,
    })),
  }),
});

const SERVICE = 'HZMT';
/** Returns whether the line is booked on a service instead of a customer or supplier. */
const isForService = (form: Form<BankSlipLine, BankSlip>): boolean => keyOf(form.values.detay) === SERVICE;

const reportingRateRule = rateRule('_key_sis_doviz_raporlama', 'raporlamadovizkuru');

/** Rule: in a plain bank slip, an amount on one side of a line sets the other side to 0. */
const keepOneSide: FieldRule<BankSlipLine, BankSlip> = {
  on: ['borc', 'alacak'],
  run: (form, _, { field, value }) =>
    kindCodeOf(form) === 'BNK' && !toBigOrZero(value).eq(0)
      ? { set: { [field === 'borc' ? 'alacak' : 'borc']: '0.00' } }
      : undefined,
};

/** Index of the template's field whose default value is the reporting rate for lines. */
const REPORTING_RATE_INDEX = 16;

/** One movement of a bank account. */
export const BankSlipLineForm = defineLineForm<BankSlipLine, BankSlip>({
  code: 'Bcs1101Kalemler',
  keptForNextLine: ['$account'],
  adaptPages([page], form) {
    const field = page?.alanlar[REPORTING_RATE_INDEX];
    if (field?.widgettype === 'numeric' && valueName(field.fieldname) !== 'raporlamadovizkuru')
      form.values.$reportingRate = field.default;
  },
  initialValues: form => ({
    _key_sis_doviz: form.defaults.currency,
    dovizkuru: '1',
    _key_sis_doviz_raporlama: keyOf(form.parentForm?.values._key_sis_doviz_raporlama),
    raporlamadovizkuru: form.parentForm?.values.raporlamadovizkuru,
  }),
  fieldStates: form => ({
    // The amount for the other account is only shown if that has another currency.
    ...(transferSideOf(kindCodeOf(form)) &&
      (isInAccountCurrency(form)
        ? statesFor(`${transferSideOf(kindCodeOf(form))}_cari _key_sis_doviz_cari`, { shown: false })
        : { [`${transferSideOf(kindCodeOf(form))}_cari`]: { required: needsAccountAmount(form) } })),
    ...statesFor(fieldsToHide(kindCodeOf(form)).join(' '), { shown: false }),
    _key_sis_doviz: { locked: true },
    dovizkuru: { locked: isRateLocked(form), required: true },
    raporlamadovizkuru: { locked: isInMainCurrency(form, '_key_sis_doviz_raporlama') },
    _key_scf_cari: {
      ...(!transferSideOf(kindCodeOf(form)) &&
        lockedWhen('_key_scf_cari', !isForService(form))._key_scf_cari),
      ...(isForService(form)
        ? {
            lookupScreen: 'scf2800',
            lookupField: 'hizmetkartkodu',
            lookupInfoFields: ['aciklama'],
            title: 'Hizmet Kodu',
          }
        : {
            lookupScreen: 'scf1100',
            lookupField: 'carikartkodu',
            lookupInfoFields: ['unvan'],
            title: 'Cari Kart Kodu',
          }),
    },
  }),
  linkedFields,
  mergeTogether: [CURRENCY_AND_RATE, REPORTING_CURRENCY_AND_RATE],
  rules: [
    {
      on: 'open',
      run: form => (form.mode === 'New' ? { set: form.values.$account } : undefined),
    },
    {
      on: '_key_bcs_bankahesabi',
      run(_, __, { row, value }) {
        const currency = keyOf((row ?? value)?._key_sis_doviz);
        return hasKey(currency) ? { set: { _key_sis_doviz: currency } } : undefined;
      },
    },
    rateRule('_key_sis_doviz', 'dovizkuru'),
    accountRateRule(),
    {
      on: '_key_sis_doviz_raporlama',
      run(form, app, change) {
        // The rate that came with the template is only used once the line has a bank account and a rate.
        const canUseServerRate =
          toBigOrZero(form.values.raporlamadovizkuru).gt(0) &&
          hasKey(keyOf(form.values._key_bcs_bankahesabi));
        return canUseServerRate && toBigOrZero(form.values.$reportingRate).gt(0)
          ? { set: { raporlamadovizkuru: form.values.$reportingRate } }
          : reportingRateRule.run(form, app, change);
      },
    },
    clearWhenChanged('detay', '_key_scf_cari'),
    {
      on: '_key_scf_cari',
      run(form, app, change) {
        const row = change.row as AccountRow | undefined;
        if (!row || isForService(form)) return undefined;
        if (isYes(form.parameter('bcs.bordro.not.bilgi')) && row.note)
          void app.askUser('Cari Hesap Notu', String(row.note), ['Tamam'], 'Information');
        const currency = keyOf(row._key_sis_doviz);
        return {
          set: transferSideOf(kindCodeOf(form)) && hasKey(currency) ? { _key_sis_doviz_cari: currency } : {},
          later: salespersonFromAccount(form, app, row).then(person => ({
            set: { ...person, $account: person },
          })),
        };
      },
    },
    keepOneSide,
  ],
  saveChecks: [
    'requiredFields',
    form => (isLineComplete(kindCodeOf(form), form.values) ? undefined : 'Eksik veya Hatalı Giriş!'),
  ],
});
