import { colors } from '@/core/colors';
import type { ProblemSolutionType, ProblemSolutionTypeRow, ServiceFormTypeRow } from '@/core/records/service';
import { defineForm } from '@/framework/form/defineForm';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { recordForm, standardRights } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

const { LISTTEMPLATEDETAILRIGHTTEXT: CODE, LISTTEMPLATECELLINFOMIN: INFO, TEXTDARK } = colors;

/** Users see here which types of service forms there are. They can change nothing. */
export const ServiceFormTypeList = defineList<ServiceFormTypeRow>({
  code: 'Shy1900',
  title: 'Servis Form Tipi Listeleme',
  method: 'shy_servisformu_tipi_listele',
  rights: { ...standardRights('shy.shy1900'), add: undefined },
  baseRequest: { filters: [['durum', '=', 'A']] },
  searchFields: ['aciklama', 'kodu', 'ekleyenkullaniciadi'],
  row: {
    nameField: 'kodu',
    design: rowDesign([`kodu ${CODE} 12 left 1`], [`aciklama ${TEXTDARK} 14 left 1`]),
  },
  tapAction: null,
  rowMenu: [],
});

/** Users manage the types of problems and solutions here that can be chosen in a service form. */
export const ProblemSolutionTypeList = defineList<ProblemSolutionTypeRow>({
  code: 'Shy1910',
  title: 'Servis Sorun-Çözüm Türleri Listesi',
  method: 'shy_soruncozumturu_listele',
  rights: standardRights('shy.shy1910'),
  options: [statusOption('Aktif-Pasif')],
  searchFields: ['turu', 'kodu'],
  row: {
    nameField: 'kodu',
    design: rowDesign(
      [`kodu ${CODE} 12 left 1`, `turu_txt ${INFO} 14 right 1`],
      [`aciklama ${TEXTDARK} 14 left 1`],
    ),
  },
  record: recordForm('Shy1911', 'Sorun-Çözüm Tipi'),
  remove: { method: 'shy_soruncozumturu_sil', entityName: 'Sorun Çözüm Tipi' },
});

/** Users enter or change a type of problem or solution here. Problems and solutions are numbered separately. */
export const ProblemSolutionTypeForm = defineForm<ProblemSolutionType>({
  code: 'Shy1911',
  title: 'Sorun-Çözüm Tipi',
  template: ['shy1911', 'SHS'],
  api: 'shy_soruncozumturu',
  emptiedInCopy: ['kodu'],
  fieldStates: form => ({
    kodu: { numberSeries: { filters: [{ field: 'turu', operator: '=', value: form.values.turu }] } },
  }),
});
