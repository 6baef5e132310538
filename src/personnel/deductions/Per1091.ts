import { amount } from '@/core/numbers';
import { defineForm } from '@/framework/form/define';
import type { Form } from '@/framework/form/types';
import { hasPerson, numberFollows } from '@/framework/records/person';

const isGarnishment = (f: Form) => f.v.turu === 'I';

export const Per1091 = defineForm({
  code: 'Per1091',
  lead: ['_key_per_personel', 'toplamtutar', 'aylikkesintitutari'],
  title: 'İcra/Nafaka Dosyası',
  template: ['per1091', 'SHS'],
  api: 'per_icra_nafaka',
  clears: ['sicilno', 'tahsiledilentutar'],
  first: f => ({ _key_sis_sube: 0, turu: f.opener.dataScreen?.dosya_tipi }),
  look: f => ({
    nafakabitistarihi: { show: f.v.durum !== 'A', title: 'Bitiş Tarihi' },
    // Alimony has no total, so none can be missing.
    toplamtutar: { show: isGarnishment(f), must: isGarnishment(f) && 'amount' },
    tahsiledilentutar: { show: isGarnishment(f) },
    ...(isGarnishment(f) && { aylikkesintitutari: { show: true } }),
  }),
  rules: [numberFollows],
  checks: [
    hasPerson,
    f =>
      isGarnishment(f) && amount(f.v.toplamtutar).eq(0)
        ? { text: 'İcra tutarı girilmelidir.', field: 'toplamtutar' }
        : undefined,
    'must',
  ],
  // What was typed for a garnishment is hidden by now, and would end the alimony one day.
  send: (body, f) =>
    isGarnishment(f) || f.v.turu === f.record.turu
      ? body
      : { ...body, toplamtutar: null, tahsiledilentutar: null },
});
