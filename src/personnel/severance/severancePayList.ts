import { colors } from '@/core/colors';
import type { SeverancePayRow } from '@/core/records/personnel';
import { branchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { recordForm, standardRights } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';
import { createSeveranceReport } from '@/personnel/employeeReports';

/** Lists what was computed for employees who have left. */
export const SeverancePayList = defineList<SeverancePayRow>({
  code: 'Per1030',
  title: 'Kıdem-İhbar Listesi',
  method: 'per_kidem_ihbar_listele',
  rights: standardRights('per.per1030'),
  options: [branchOption('_key_sis_sube', { includesNone: true })],
  searchFields: ['personelsicilno', 'personeladisoyadi'],
  row: {
    nameField: 'personeladisoyadi',
    fieldTypes: { isebaslamatarihi: 'date', istenayrilmatarihi: 'date' },
    design: rowDesign(
      [
        `personelsicilno ${colors.TEXTDARK} 14 bold left 2`,
        `"İşten Ayrılma:"+istenayrilmatarihi ${colors.PERSONELRED} 14 left 2`,
      ],
      ['yok', `personeladisoyadi ${colors.PERSONELORANGE} 14 left 2`],
      [`"Net Kıdem İhbar:"+netihbarkidem ${colors.PERSONELBLUE} 14 left 2 para`, 'yok'],
      [
        `"İşe Başlama:"+isebaslamatarihi ${colors.PERSONELGREEN} 14 left 2`,
        `"Kıdem Tazminatı:"+kidemtazminatitutari ${colors.PERSONELPURPLE} 14 left 2 para`,
      ],
    ),
  },
  record: recordForm('Per1031', 'Kıdem-İhbar Hesapla'),
  reports: [createSeveranceReport('Kıdem-İhbar Tazminatı Bordrosu', 'per.per1030.00')],
  remove: { method: 'per_kidem_ihbar_sil', entityName: 'Kıdem-İhbar' },
}).functional;
