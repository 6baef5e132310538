import { colors } from '@/core/colors';
import type { ExtraEarningRow, OccupationCodeRow, PayrollDefinitionRow } from '@/core/records/personnel';
import { branchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  recordForm,
  removeAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import type { ListDefinition } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';

const { TEXTORANGE: ORANGE, TEXTDARK: DARK, PERSONELPURPLE: PURPLE, BUTTONDARK: BLUE } = colors;
const YES_NO = { E: 'Evet', H: 'Hayır' };

/**
 * Returns the definition of the list for one of the tables that payroll is set up with, such as the kinds of
 * deductions. `table`: how the server's methods for it begin. `entityName`: what the question before a removal calls a
 * record. `more` replaces any of what these lists have in common.
 */
const defineDefinitionList = <R extends PayrollDefinitionRow>(
  code: string,
  title: string,
  table: string,
  [screen, formTitle, entityName = formTitle]: [screen: string, formTitle: string, entityName?: string],
  more: Partial<ListDefinition<R>> = {},
) =>
  defineList<R>({
    code,
    title,
    method: `${table}_listele`,
    rights: standardRights(`per.${code.toLowerCase()}`),
    options: [branchOption('_key_sis_sube', { includesNone: true })],
    searchFields: ['kodu', 'aciklama'],
    row: {
      nameField: 'aciklama',
      design: rowDesign([`kodu ${ORANGE} 14 left 1`, `aciklama ${DARK} 14 left 3`]),
    },
    record: recordForm(screen, formTitle),
    // Copying needs the right to change, not the one to add.
    rowMenu: [removeAction, { ...copyAction, right: 'change' }, viewAction, designAction],
    // A copy has the same name, so the question also shows the code.
    remove: { method: `${table}_sil`, entityName, describeContents: ({ kodu }) => kodu },
    ...more,
  }).functional;

/** How extra earnings, deductions and benefits look: amount, how it is paid, and what is deducted from it. */
const payRowDisplay: ListDefinition<ExtraEarningRow>['row'] = {
  nameField: 'aciklama',
  fieldTypes: { tutar: 'numeric' },
  valueTexts: { vergiden: YES_NO, sigortadan: YES_NO, damgadan: YES_NO, primikramiye: YES_NO },
  design: rowDesign(
    [`kodu ${DARK} 14 bold left 2`, `aciklama ${DARK} 14 bold left 2`],
    [`odemeturu ${ORANGE} 14 left 2`, `birim ${ORANGE} 14 left 2`],
    ['tutar black 14 left 2 para', 'netbrut black 14 left 2'],
    ['"Vergi: "+vergiden black 14 left 2', '"Sigorta: "+sigortadan black 14 left 2'],
    ['"Damga: "+damgadan black 14 left 2', '"Prim/İkramiye: "+primikramiye black 14 left 2'],
  ),
};

/** Lists the reasons why employees leave. */
export const LeavingReasonList = defineDefinitionList(
  'Per3400',
  'İşten Ayrılma Nedenleri',
  'per_istenayrilmanedenleri',
  ['Per3401', 'İşten Ayrılma Nedenleri Listesi', 'İşten Ayrılma Nedeni'],
);

/** Lists the kinds of extra earnings. */
export const ExtraEarningList = defineDefinitionList(
  'Per3500',
  'Ek Kazanç Listesi',
  'per_ekkazanc_kartlari',
  ['Per3501', 'Ek Kazanç Tanımı'],
  {
    rights: {
      list: 'per.per3500.00',
      view: 'per.per3500.00',
      add: 'per.per3500.02',
      change: 'per.per3500.02',
      remove: 'per.per3500.04',
    },
    // Opened for an employee, the list shows his own ones. The server always wants this condition, so it is sent empty
    // otherwise.
    baseRequest: list =>
      list.screenParams.requestPart.filters?.length
        ? {}
        : { filters: [['_key_per_personel', '=', list.screenParams.props._key]] },
    searchFields: ['yil', 'sicilno'],
    row: payRowDisplay,
  },
);

/** Lists the kinds of deductions. */
export const DeductionList = defineDefinitionList(
  'Per3510',
  'Kesinti Listesi',
  'per_kesinti_kalemi',
  ['Per3511', 'Kesinti Tanımı'],
  { row: payRowDisplay },
);

/** Lists the kinds of social benefits. */
export const SocialBenefitList = defineDefinitionList(
  'Per3520',
  'Sosyal Yardım Listesi',
  'per_sosyalyardim_kalemi',
  ['Per3521', 'Sosyal Yardım Tanımı'],
  { row: payRowDisplay },
);

/** Lists the reasons for missing days. Everybody may see them, nobody can add or copy one here. */
export const MissingDaysReasonList = defineDefinitionList(
  'Per3600',
  'Eksik Gün Nedenleri Listesi',
  'per_eksikgun_nedenleri',
  ['Per3601', 'Eksik Gün Tanımı'],
  {
    rights: { list: true, view: true, remove: true },
    baseRequest: list => (list.screenParams.requestPart.filters?.length ? {} : { filters: [['', '=', '']] }),
    options: [],
    row: {
      nameField: 'aciklama',
      design: rowDesign([
        `kodu ${ORANGE} 14 left 2`,
        `aciklama ${PURPLE} 14 left 2`,
        `ekleyenkullaniciadi ${DARK} 14 left 2`,
      ]),
    },
    record: recordForm('Per3601', 'Eksik Gün Tanımı', { rights: { view: true, change: true } }),
  },
);

/** Lists the kinds of leave. */
export const LeaveKindList = defineDefinitionList('Per4000', 'İzin Tanımları', 'per_izinkarti', [
  'Per4001',
  'İzin Tanımı',
]);

/** Lists the groups of employees that have the same leave. */
export const LeaveGroupList = defineDefinitionList(
  'Per4010',
  'İzin Grupları',
  'per_izingrubu',
  ['Per4011', 'İzin Grupları', 'İzin Grubu'],
  { options: [] },
);

/** Lists the plans of working days. */
export const WorkingDaysList = defineDefinitionList('Per4100', 'Mesai Günleri', 'per_mesaigunleri', [
  'Per4101',
  'Mesai Günleri',
]);

/** Lists the employment agency's codes of occupations. They are only picked here. */
export const OccupationList = defineList<OccupationCodeRow>({
  code: 'Per9120',
  title: 'İşkur Meslek Kodları',
  method: 'per_iskur_meslekkodu_listele',
  rights: { list: 'per.per1000.00', view: 'per.per1000.00' },
  searchFields: ['meslekadi', 'meslekkodu'],
  row: {
    nameField: 'meslekadi',
    design: rowDesign([
      `meslekadi ${BLUE} 14 left 3`,
      `yok ${BLUE} 14 left 1`,
      `meslekkodu ${ORANGE} 14 left 2`,
    ]),
  },
  tapAction: null,
  rowMenu: [designAction],
}).functional;
