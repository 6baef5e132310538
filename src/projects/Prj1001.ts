import { data } from '@/core/data';
import { defineForm } from '@/framework/form/define';
import type { FormDef } from '@/framework/form/types';
import { each } from '@/framework/form/vouchers';

/** A card is valid for the accounting period until somebody says otherwise. */
export const validity: Pick<FormDef, 'first' | 'look'> = {
  first: () => ({ tarih_baslangic: data.donem_baslangic_tarihi, tarih_bitis: data.donem_bitis_tarihi }),
  look: () => each('tarih_baslangic tarih_bitis', { clear: false }),
};

export const Prj1001 = defineForm({
  code: 'Prj1001',
  lead: ['aciklama'],
  title: 'Proje Kartı',
  template: ['prj1001', 'SHS'],
  api: 'prj_proje',
  ...validity,
  clears: ['kodu'],
});
