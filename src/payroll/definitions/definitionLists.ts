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

/** The tables that payroll is set up with. What isn't said is the same in all of them. */
const defineDefinitionList = <R extends PayrollDefinitionRow>(
  code: string,
  title: string,
  table: string,
  [screen, formTitle, entityName = formTitle]: [screen: string, title: string, one?: string],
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
    // A copy is offered to whoever may change.
    rowMenu: [removeAction, { ...copyAction, right: 'change' }, viewAction, designAction],
    // A copy has its source's name.
    remove: { method: `${table}_sil`, entityName, describeContents: ({ kodu }) => kodu },
    ...more,
  }).functional;

/** What is paid or kept back: how, how much, and what is taken from it. */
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

export const LeavingReasonList = defineDefinitionList(
  'Per3400',
  'İşten Ayrılma Nedenleri',
  'per_istenayrilmanedenleri',
  ['Per3401', 'İşten Ayrılma Nedenleri Listesi', 'İşten Ayrılma Nedeni'],
);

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
    // Opened for an employee it shows his own; otherwise the server wants the question without an answer.
    baseRequest: list =>
      list.screenParams.requestPart.filters?.length
        ? {}
        : { filters: [['_key_per_personel', '=', list.screenParams.props._key]] },
    searchFields: ['yil', 'sicilno'],
    row: payRowDisplay,
  },
);

export const DeductionList = defineDefinitionList(
  'Per3510',
  'Kesinti Listesi',
  'per_kesinti_kalemi',
  ['Per3511', 'Kesinti Tanımı'],
  { row: payRowDisplay },
);

export const SocialBenefitList = defineDefinitionList(
  'Per3520',
  'Sosyal Yardım Listesi',
  'per_sosyalyardim_kalemi',
  ['Per3521', 'Sosyal Yardım Tanımı'],
  { row: payRowDisplay },
);

/** Open to everybody, but nothing is added or copied here. */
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

export const LeaveKindList = defineDefinitionList('Per4000', 'İzin Tanımları', 'per_izinkarti', [
  'Per4001',
  'İzin Tanımı',
]);

export const LeaveGroupList = defineDefinitionList(
  'Per4010',
  'İzin Grupları',
  'per_izingrubu',
  ['Per4011', 'İzin Grupları', 'İzin Grubu'],
  { options: [] },
);

export const WorkingDaysList = defineDefinitionList('Per4100', 'Mesai Günleri', 'per_mesaigunleri', [
  'Per4101',
  'Mesai Günleri',
]);

/** The state's occupation codes are only looked up. */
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
