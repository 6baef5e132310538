import { isYes } from '@/core/flags';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { formatInMainCurrency, formatNumber, toBigOrZero } from '@/core/numbers';
import type { AccountingVoucher, AccountingVoucherLine, ClosingLine } from '@/core/records/accounting';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { createBalanceBar } from '@/framework/form/BalanceBar';
import { updateLinesWithDate } from '@/framework/form/dateChange';
import { defineForm } from '@/framework/form/defineForm';
import { isInMainCurrency, REPORTING_CURRENCY_AND_RATE, rateRule } from '@/framework/form/rates';
import type { FieldRule, Form, FormValues } from '@/framework/form/types';
import {
  closeWithoutOperationRight,
  initialVoucherValues,
  isUnbalanced,
  offerPrintAfterSave,
  openingDateAndTime,
  sideTotals,
  statesFor,
} from '@/framework/form/vouchers';
import { large } from '@/framework/question/confirmationRules';
import { foreignCurrencyOf } from '@/framework/records/amountCurrency';
import { voucherNames } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { CLOSING, mustBalance, OPENING, RATE_DIFFERENCE, voucherKind } from './voucherKinds';
import { divideAmongCostCenters } from './voucherLineForms';

// Loaded together with the voucher, so that a line can be opened without a network.
export * from './voucherLineForms';

const LINES = 'm_kalemler';

/** Returns a line's amount with its currency, "5 000,00 USD". "" if it is in the main currency or 0. */
function formatForeignAmount(line: FormValues<AccountingVoucherLine>): string {
  const name = (['borc', 'alacak'] as const).find(side => !toBigOrZero(line[side]).eq(0));
  const currency = name && foreignCurrencyOf(`muh_muhasebefisi_kalemi.${name}`, line);
  return currency ? `${formatNumber(line[name], 2)} ${currency}` : '';
}

/**
 * Returns date and time of a voucher that opens or closes a fiscal period, which nobody can change: the period's first
 * moment or its last, { tarih: '2026-12-31', saat: '23:59:59' }. Undefined for all other vouchers.
 */
function fixedDateAndTime(form: Form<AccountingVoucher>): FormValues<AccountingVoucher> | undefined {
  if (voucherKind(form) === OPENING) return openingDateAndTime(form);
  if (voucherKind(form) === CLOSING)
    return { tarih: form.defaults.fiscalPeriod.bitistarihi, saat: '23:59:59' };
  return undefined;
}

/**
 * Fields that can have to be the same in all lines: the company parameter that says so, the field, and what is wrong if
 * they differ. Only the first parameter that is switched on counts.
 */
const FIELDS_TO_MATCH = [
  ['belgenoayniolsun', 'islemfisno', 'farklı belge numaralarına'],
  ['belgeturuayniolsun', 'belgeturu', 'farklı belge türüne'],
  ['odemeturuayniolsun', 'odemeturu', 'farklı ödeme türüne'],
] as const;

/**
 * Returns a text for the caller to show if lines differ in the one field that the company wants to be the same in all:
 * document number, document kind or way of payment. The voucher can be saved all the same.
 */
function describeDifferences(form: Form<AccountingVoucher>): string | undefined {
  const [, field, what] =
    FIELDS_TO_MATCH.find(([name]) => isYes(form.parameter(`muh.muhasebefisi.${name}`))) ?? [];
  if (!field || new Set(form.lines(LINES).map(line => String(keyOf(line[field]) ?? ''))).size < 2)
    return undefined;
  return `Fişte ${what} sahip satırlar bulundu, kontrol ediniz!`;
}

/**
 * Fetches the lines that close all accounts, for one branch or for all, after asking the user. They replace all lines
 * of the voucher.
 */
const closingLinesRule: FieldRule<AccountingVoucher> = {
  on: 'press:kapanisfisihazirla',
  async run(form, app) {
    if (
      (await app.askUser('Kapanış Mizanı', 'Kapanış Değerleri Getirilsin mi?', ['Evet', 'Hayır'])) !== 'Evet'
    )
      return;
    const whose = 'Kapanış değerleri hangi şubeler için getirilsin? Fişin satırları bunlarla değişir.';
    const answer = await app.askUser('Uyarı', whose, ['Seçili Şube', 'Tüm Şubeler']);
    if (!answer) return;
    const _key_sis_sube = keyOf((form.mode === 'New' ? form.values : form.record)._key_sis_sube);
    const ofBranch = answer === 'Seçili Şube';
    if (ofBranch && !hasKey(_key_sis_sube)) return app.showMessage('Fişin şubesi seçilmemiş.');
    const params = {
      __ignoreYetkikodu: false,
      __lang: 'tr',
      muhfisdurum: '1',
      ...(ofBranch && { _key_sis_sube }),
    };
    const found = resultOf(
      await app.callServer('muh_kapanmafisi_kalemleri_getir', {
        filters: [],
        sorts: [],
        params,
        limit: 0,
        offset: 0,
      }),
    );
    if (!Array.isArray(found?.__satirlar)) return;
    const lines = found.__satirlar.map(({ _key, ...row }: ClosingLine) => ({
      dovizkuru: '1',
      _key_sis_doviz: form.defaults.currency,
      ...row,
      _key_muh_hesapkarti: {
        _key: row._key_muh_hesapkarti,
        hesapkodu: row.hesapkodu,
        aciklama: row.hesapaciklama,
      },
    }));
    return { lines: { [LINES]: lines } };
  },
};

export const VoucherForm = defineForm<AccountingVoucher>({
  code: 'Muh1201',
  title: 'Muhasebe Fişi Bilgileri',
  template: ['muh1201', ''],
  api: 'muh_muhasebefisi',
  // Every voucher has its own number.
  emptiedInCopy: ['fisno', 'yevmiyeno'],
  // Users who may not choose the state don't get another one by copying.
  resetInCopy: ['durum'],
  // So the user also sees in the question what a colleague has changed.
  confirmationRules: [
    form => `${translate._('Kalemler')}: ${form.lines(LINES).length}`,
    form => {
      const { borc, alacak } = sideTotals(form.lines(LINES));
      return large(formatInMainCurrency(borc.gt(alacak) ? borc : alacak), 'Toplam');
    },
  ],
  locks: [
    [
      form => voucherKind(form) === RATE_DIFFERENCE,
      'Kur Farkı Fişi',
      'Kur Farkı Fişi ile ilgili sadece istemciden değişiklik yapabilirsiniz!',
      true,
    ],
    [
      form => [form.row, form.record].some(one => one.iptal === 'X'),
      'İptal Edilmiş',
      'İptal edilmiş belgeler değiştirilemezler!',
    ],
  ],
  initialValues: form => ({
    ...initialVoucherValues(form),
    turu: voucherKind(form),
    durum: form.parameter('muh.muhasebefisi.durumontanimli') || undefined,
    ...fixedDateAndTime(form),
  }),
  fieldStates: form => ({
    turu: { locked: true, widgetType: 'combo', choices: Object.entries(voucherNames) },
    yevmiyeno: { locked: true },
    ...(isYes(form.parameter('muh.muhasebefisi.mfdurumusabitleme')) && { durum: { locked: true } }),
    ...(fixedDateAndTime(form) && statesFor('tarih saat', { locked: true })),
    raporlamadovizkuru: {
      locked:
        isInMainCurrency(form, '_key_sis_doviz_raporlama') || Number(form.values.$raporlamadovizkuru) === 1,
    },
  }),
  mergeTogether: [REPORTING_CURRENCY_AND_RATE],
  rules: [
    closeWithoutOperationRight,
    {
      // The voucher was handed to the tax office. The server's text says so.
      on: 'open',
      run(form, app) {
        if (form.mode !== 'Modify' || !form.record._edefter) return;
        void app.askUser('Uyarı', String(form.record._edefter), ['Tamam'], 'Information');
        return { makeReadOnly: true };
      },
    },
    updateLinesWithDate(LINES, {
      title: 'Döviz Kur Değişikliği!',
      reportingRateParameter: 'sis.doviz.genel',
    }),
    rateRule('_key_sis_doviz_raporlama', 'raporlamadovizkuru'),
    closingLinesRule,
  ],
  menuActions: [
    {
      key: 'kapanisfisihazirla',
      text: 'Kapanış Fişi Hazırla',
      isShown: form => voucherKind(form) === CLOSING,
    },
  ],
  components: { bar: createBalanceBar(LINES, { mustBalance }) },
  tabs: [
    {
      linesField: LINES,
      lineForm: 'Muh1201Kalemler',
      linesToSend: 'allWithEveryField',
      keepsKeysInCopy: true,
      removedMessage: 'Kalem silindi.',
      card: rowDesign(
        ['_key_muh_hesapkarti.hesapkodu #FF6D00 14 left 1', '"B:"+yerelborc black 14 right 1 para'],
        ['_key_muh_hesapkarti.aciklama black 14 left 1', '"A:"+yerelalacak black 14 right 1 para'],
        ['aciklama black 12 left 1', 'foreign black 12 right 1'],
      ),
      cardTexts: line => ({ foreign: formatForeignAmount(line) }),
    },
  ],
  saveChecks: [
    (form, app) => {
      const text = describeDifferences(form);
      if (text) void app.askUser('Hata', text, ['Tamam'], 'Information');
    },
    form =>
      !form.lines(LINES).length && !isYes(form.parameter('muh.muhasebefisi.boskaydet'))
        ? 'Kalemler boş bırakılamaz!!'
        : undefined,
    'requiredFields',
    form =>
      mustBalance(form) && isUnbalanced(form, LINES) ? 'Alacak ve borç miktarı eşit olmalıdır!' : undefined,
  ],
  prepareBody(body, form) {
    const storedLines = form.record[LINES] ?? [];
    /** Returns the stored state of a line, undefined for a new one. */
    const findStoredLine = (line: AccountingVoucherLine) =>
      storedLines.find(one => hasKey(one._key) && sameKey(one._key, line._key));
    return {
      ...body,
      turu: voucherKind(form),
      [LINES]: body[LINES].map((line: AccountingVoucherLine) =>
        divideAmongCostCenters(line, findStoredLine(line)),
      ),
    };
  },
  afterSave: offerPrintAfterSave('muh1201a', 'Muhasebe Fişi', undefined, {
    enablingParameter: 'muh.muhasebefisi.yazdirmasorusu',
    rereadMethod: 'muh_muhasebefisi_getir',
    paramsForOneRecord: ({ fisno }) => ({
      fisno1: fisno,
      fisno2: fisno,
      fisturleri: Object.keys(voucherNames),
    }),
  }),
});
