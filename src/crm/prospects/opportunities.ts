import { colors } from '@/core/colors';
import { defineForm } from '@/framework/form/define';
import { each } from '@/framework/form/vouchers';
import { defineList } from '@/framework/list/define';
import { files, five, usual } from '@/framework/list/entries';
import { newTask } from '@/framework/records/entries';
import { records } from '@/framework/records/records';
import { design } from '@/framework/rows/design';

const { TEXTORANGE, TEXTSUCCESS, TEXTDARK, NUVLOGOBLUE } = colors;

export const Miy1100 = defineList({
  code: 'Miy1100',
  title: 'Fırsat Listesi',
  method: 'miy_firsat_listele',
  rights: five('miy.miy1100'),
  search: ['durum_txt', 'oncelik_txt'],
  row: {
    name: 'kodu',
    design: design(
      [
        `durum_txt ${TEXTORANGE} 12 left 4`,
        `oncelik_txt ${TEXTORANGE} 12 center 4`,
        `tarih ${TEXTSUCCESS} 10 right 4`,
      ],
      [`kodu+aciklama ${TEXTDARK} 14 left 8`, `"Olasılık"+"%"+olasilik ${TEXTDARK} 10 right 4 sayi`],
      [`carikartkodu+cariunvan ${TEXTDARK} 12 left 8`],
      [`firsattipiaciklama ${TEXTDARK} 12 left 8`, `tutar ${NUVLOGOBLUE} 12 right 4 yerelpara`],
    ),
  },
  record: records.opportunity,
  menu: usual(
    newTask(row => ({
      _key_scf_carikart: {
        _key: row._key_scf_carikart,
        carikartkodu: row.carikartkodu,
        unvan: row.cariunvan,
      },
    })),
    files('miy_firsat'),
  ),
  remove: { method: 'miy_firsat_sil', entity: 'Fırsat' },
});

export const Miy1101 = defineForm({
  code: 'Miy1101',
  title: 'Fırsat',
  template: ['miy1101', ''],
  api: 'miy_firsat',
  clears: ['kodu'],
  // A copy of a closed one is closed, too, unless somebody notices.
  lead: ['_key_scf_carikart', 'tutar', 'durum'],
  whole: ['tutar _key_sis_doviz'],
  first: f => ({ _key_sis_doviz: f.my.currency, ...f.opener }),
  look: () => ({
    ...each('_key_miy_firsat_tipi kodu', { must: true }),
    // Most of them concern people who aren't customers yet.
    _key_scf_carikart: { must: true, params: true },
  }),
});
