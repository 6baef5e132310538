import type { Cheque, ChequeRow } from '@/core/records/bank';
import { defineForm } from '@/framework/form/defineForm';
import { CURRENCY_AND_RATE, isRateLocked, linkToMainCurrency, rateRule } from '@/framework/form/rates';
import { field, type Page, valueName } from '@/framework/form/template';
import type { Form } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';

const BANK_FIELDS = 'bankaadi subekodu hesapno iban';
const GUARANTOR_FIELDS = 'kefil kefilbilgi kefil2 kefil2bilgi';
const OWN_BANK_ACCOUNT = '_key_bcs_bankahesabi';
const MATERIAL_LINK = '_key_scf_malzeme_baglantisi';

/**
 * By kind of cheque or bond: the fields that it doesn't have, and a field that can't be changed once it was passed on.
 * Each as names in one text.
 */
const FIELDS_BY_KIND: Record<string, [missing: string, lockedLater: string]> = {
  CEK_MST: [`pul senettarihi ${GUARANTOR_FIELDS} ${MATERIAL_LINK} ${OWN_BANK_ACCOUNT}`, 'iban'],
  CEK_KND: [`pul cirolu senettarihi ${BANK_FIELDS} ${GUARANTOR_FIELDS}`, OWN_BANK_ACCOUNT],
  SNT_MST: [`${BANK_FIELDS} ${OWN_BANK_ACCOUNT}`, 'senettarihi'],
  SNT_KND: [`${BANK_FIELDS} ${GUARANTOR_FIELDS} ${MATERIAL_LINK} ${OWN_BANK_ACCOUNT}`, 'senettarihi'],
};
/** Returns the fields for this cheque's kind, from `FIELDS_BY_KIND`. Both texts are "" for an unknown kind. */
const fieldsOfKind = (form: Form<Cheque>): [missing: string, lockedLater: string] =>
  FIELDS_BY_KIND[form.row.turu ?? form.record.turu ?? ''] ?? ['', ''];

/**
 * Returns whether the cheque is on further slips than the one that it came with. Then its amount and dates are locked.
 * Only the list's row says that, so it is false for a cheque opened without one.
 */
function wasPassedOn({ mode, row }: Form<Cheque>): boolean {
  const { bordrosayisi }: Partial<ChequeRow> = row;
  return mode === 'Modify' && Number(bordrosayisi) > 1;
}

/**
 * Adds a field for the amount in the main currency after the rate, in place, because the server's template has none.
 * Adds nothing to pages without a rate.
 */
function addTotalField(pages: Page[]): void {
  for (const { alanlar } of pages) {
    const rateIndex = alanlar.findIndex(({ fieldname }) => valueName(fieldname) === 'dovizkuru');
    const properties = { maxlen: 32, default: '0.00', precision: 5, leastprecision: 2 };
    if (rateIndex >= 0)
      alanlar.splice(
        rateIndex + 1,
        0,
        field('bcs_ceksenet.toplamtutar', 'Döviz Tutar', 'numeric', properties),
      );
  }
}

/** Corrects a cheque or bond. Once it was passed on, only data such as the debtor can be changed. */
export const ChequeForm = defineForm<Cheque>({
  code: 'Bcs2001',
  leadingFields: ['borclu', 'tutar', 'vade', 'serino'],
  title: 'Çek-Senet',
  template: ['bcs2001', ''],
  api: 'bcs_ceksenet',
  adaptPages: addTotalField,
  fieldStates(form) {
    const [missing, lockedLater] = fieldsOfKind(form);
    return {
      dovizkuru: { required: true, locked: isRateLocked(form) },
      ...(wasPassedOn(form) && {
        ...statesFor(
          `_key_muh_masrafmerkezi toplamtutar vade _key_sis_doviz dovizkuru tutar ${lockedLater}`,
          {
            locked: true,
          },
        ),
        _key_scf_carikart: { locked: false },
      }),
      ...statesFor(missing, { shown: false }),
    };
  },
  linkedFields: [linkToMainCurrency('tutar', 'toplamtutar')],
  mergeTogether: [CURRENCY_AND_RATE],
  rules: [
    {
      on: 'open',
      run(form, app) {
        const text = 'İşlem görmüş çek-senetlerin sadece sabit bilgileri değiştirilebilir!';
        if (wasPassedOn(form)) void app.askUser('İşlem Görmüş!', text, ['Tamam'], 'Information');
      },
    },
    rateRule('_key_sis_doviz', 'dovizkuru', { day: form => form.defaults.today }),
  ],
});
