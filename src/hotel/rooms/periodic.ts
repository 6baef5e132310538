import { defineForm } from '@/framework/form/define';
import { defineList } from '@/framework/list/define';
import { five, form } from '@/framework/list/entries';
import { status } from '@/framework/list/options';
import { grid } from '../grid';

const title = 'Periyodik Oda İşlemleri';

/** What is done in the rooms again and again. */
export const Ote3400 = defineList({
  code: 'Ote3400',
  title,
  method: 'ote_oda_periyodikislemler_listele',
  rights: five('ote.ote3400'),
  search: ['kodu'],
  options: [{ ...status('Aktif-Pasif'), start: undefined }],
  row: {
    name: 'kodu',
    design: grid(['kodu', 'aciklama', 'odatipleri+odalar'], [], ['peryod', '', 'ekleyenkullaniciadi']),
  },
  record: form('Ote3401', title),
  remove: { method: 'ote_oda_periyodikislemler_sil', entity: title },
});

export const Ote3401 = defineForm({
  code: 'Ote3401',
  title,
  template: ['ote3401', 'SHS'],
  api: 'ote_oda_periyodikislemler',
  clears: ['kodu'],
});
