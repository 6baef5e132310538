import { defineForm } from '@/framework/form/defineForm';
import { CURRENCY_AND_RATE, isRateLocked, linkToMainCurrency, rateRule } from '@/framework/form/rates';
import { field, type Page, valueName } from '@/framework/form/template';
import type { Form } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';

const BANK_FIELDS = 'bankaadi subekodu hesapno iban';
const GUARANTOR_FIELDS = 'kefil kefilbilgi kefil2 kefil2bilgi';
const OWN_BANK_ACCOUNT = '_key_bcs_bankahesabi';
const MATERIAL_LINK = '_key_scf_malzeme_baglantisi';

/** What a kind of cheque or bond doesn't have, and what is settled for good once it was passed on. */
const FIELDS_BY_KIND: Record<string, [without: string, settled: string]> = {
  CEK_MST: [`pul senettarihi ${GUARANTOR_FIELDS} ${MATERIAL_LINK} ${OWN_BANK_ACCOUNT}`, 'iban'],
  CEK_KND: [`pul cirolu senettarihi ${BANK_FIELDS} ${GUARANTOR_FIELDS}`, OWN_BANK_ACCOUNT],
  SNT_MST: [`${BANK_FIELDS} ${OWN_BANK_ACCOUNT}`, 'senettarihi'],
  SNT_KND: [`${BANK_FIELDS} ${GUARANTOR_FIELDS} ${MATERIAL_LINK} ${OWN_BANK_ACCOUNT}`, 'senettarihi'],
};
const fieldsOfKind = (form: Form) => FIELDS_BY_KIND[form.row.turu ?? form.record.turu] ?? ['', ''];

/** More than the payroll that brought it has moved it. */
const wasPassedOn = (form: Form): boolean => form.mode === 'Modify' && Number(form.row.bordrosayisi) > 1;

function addTotalField(pages: Page[]) {
  for (const { alanlar } of pages) {
    const rate = alanlar.findIndex(({ fieldname }) => valueName(fieldname) === 'dovizkuru');
    const more = { maxlen: 32, default: '0.00', precision: 5, leastprecision: 2 };
    if (rate >= 0)
      alanlar.splice(rate + 1, 0, field('bcs_ceksenet.toplamtutar', 'Döviz Tutar', 'numeric', more));
  }
}

export const ChequeForm = defineForm({
  code: 'Bcs2001',
  leadingFields: ['borclu', 'tutar', 'vade', 'serino'],
  title: 'Çek-Senet',
  template: ['bcs2001', ''],
  api: 'bcs_ceksenet',
  adaptPages: addTotalField,
  fieldStates(form) {
    const [without, settled] = fieldsOfKind(form);
    return {
      dovizkuru: { required: true, locked: isRateLocked(form) },
      ...(wasPassedOn(form) && {
        ...statesFor(`_key_muh_masrafmerkezi toplamtutar vade _key_sis_doviz dovizkuru tutar ${settled}`, {
          locked: true,
        }),
        _key_scf_carikart: { locked: false },
      }),
      ...statesFor(without, { shown: false }),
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
