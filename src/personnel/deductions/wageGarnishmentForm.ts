import { toBigOrZero } from '@/core/numbers';
import type { WageGarnishment } from '@/core/records/personnel';
import { defineForm } from '@/framework/form/defineForm';
import type { Form } from '@/framework/form/types';
import { copyRegistrationNumberRule, requireEmployee } from '@/framework/records/employee';

/** Otherwise the money is for maintenance, which has no total. */
const isForDebt = (form: Form<WageGarnishment>) => form.values.turu === 'I';

/** Changes a file by which money is deducted from wages. */
export const WageGarnishmentForm = defineForm<WageGarnishment>({
  code: 'Per1091',
  leadingFields: ['_key_per_personel', 'toplamtutar', 'aylikkesintitutari'],
  title: 'İcra/Nafaka Dosyası',
  template: ['per1091', 'SHS'],
  api: 'per_icra_nafaka',
  emptiedInCopy: ['sicilno', 'tahsiledilentutar'],
  initialValues: form => ({ _key_sis_sube: 0, turu: form.screenParams.dataScreen?.dosya_tipi }),
  fieldStates: form => ({
    nafakabitistarihi: { shown: form.values.durum !== 'A', title: 'Bitiş Tarihi' },
    toplamtutar: { shown: isForDebt(form), required: isForDebt(form) && 'amount' },
    tahsiledilentutar: { shown: isForDebt(form) },
    ...(isForDebt(form) && { aylikkesintitutari: { shown: true } }),
  }),
  rules: [copyRegistrationNumberRule],
  saveChecks: [
    requireEmployee,
    form =>
      isForDebt(form) && toBigOrZero(form.values.toplamtutar).eq(0)
        ? { text: 'İcra tutarı girilmelidir.', field: 'toplamtutar' }
        : undefined,
    'requiredFields',
  ],
  // A total that was typed before the kind was changed would end the maintenance one day.
  prepareBody: (body, form) =>
    isForDebt(form) || form.values.turu === form.record.turu
      ? body
      : { ...body, toplamtutar: null, tahsiledilentutar: null },
});
