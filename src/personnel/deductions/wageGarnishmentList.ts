/*
 * Defines the list of files by which wages are garnished for debts or reduced for maintenance. The
 * options for branch and status narrow the rows, and the search covers registration number, name
 * and file number. A row is named by its file number, not by the employee, and `durum` is shown
 * through `ACTIVE_TEXTS` instead of its stored code. A record opens in the form with the code
 * 'Per1091', which has to match the code in that form's definition. Unlike the list of extra pay
 * slips, removal here adds no description of timesheets.
 */
import { colors } from '@/core/colors';
import type { WageGarnishmentRow } from '@/core/records/personnel';
import { ACTIVE_TEXTS, branchOption, statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  recordForm,
  removeAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

const { PERSONELBLUE: BLUE, PERSONELPURPLE: PURPLE } = colors;

/** Lists the files by which money is deducted from wages for debts and maintenance. */
export const WageGarnishmentList = defineList<WageGarnishmentRow>({
  code: 'Per1090',
  title: 'İcra/Nafaka Dosyaları',
  method: 'per_icra_nafaka_listele',
  rights: standardRights('per.per1090'),
  options: [branchOption('_key_sis_sube', { includesNone: true }), statusOption()],
  searchFields: ['personelsicilno', 'personeladisoyadi', 'dosyano'],
  row: {
    nameField: 'dosyano',
    fieldTypes: { islemtarihi: 'date' },
    valueTexts: { durum: ACTIVE_TEXTS },
    design: rowDesign(
      [
        `personelsicilno ${colors.TEXTDARK} 14 bold left 2`,
        `islemtarihi ${colors.PERSONELGREEN} 14 bold left 2`,
        `turuack ${BLUE} 14 left 2`,
      ],
      [
        `personeladisoyadi ${colors.PERSONELORANGE} 14 left 2`,
        `"Dosya No:"+dosyano ${PURPLE} 14 left 2`,
        `"İcra T:"+toplamtutar ${PURPLE} 14 left 2 para`,
      ],
      [
        `subeadi ${colors.TEXTDARK} 14 left 2`,
        `durum ${BLUE} 14 left 1`,
        `"Aylık Kesinti T."+aylikkesintitutari ${BLUE} 14 left 2 para`,
      ],
    ),
  },
  record: recordForm('Per1091', 'İcra/Nafaka Dosyası'),
  // Copying needs the right to change, not the one to add.
  rowMenu: [removeAction, { ...copyAction, right: 'change' }, viewAction, designAction],
  remove: { method: 'per_icra_nafaka_sil', entityName: 'İcra Dosyası' },
}).functional;
