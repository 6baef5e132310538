import { data } from '@/core/data';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import type { ProjectDistribution, ProjectDistributionLine } from '@/core/records/projects';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { valueName } from '@/framework/form/template';
import type { Form, Values } from '@/framework/form/types';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { rowDesign } from '@/framework/rows/rowDesign';
import { validityDates } from './projectForm';

const LINES = 'm_kalemler';
const [BRANCHES, WAREHOUSES] = ['_key_sis_sube_list', '_key_sis_depo_list'];
/** Key of the checkbox "all". */
const ALL_BOX = '0';

/**
 * Returns the choices for a field with checkboxes: one for all, with the others below it. Each has its place in the
 * tree, key and text.
 */
const checkboxesWithAll = (allText: string, rows: [unknown, string][]) => [
  ['1', ALL_BOX, allText],
  ...rows.map(([key, name], at) => [`1.${at}`, keyText(key), name]),
];
/** Returns the checkboxes for the fields of branches and warehouses. */
const choicesByField: Record<string, () => unknown[][]> = {
  [BRANCHES]: () =>
    checkboxesWithAll(
      'Tüm Şubeler',
      data.subeler.map(row => [row._key, row.subeadi]),
    ),
  [WAREHOUSES]: () =>
    checkboxesWithAll(
      'Tüm Depolar',
      data.depolar.map(row => [row._key, row.depoadi]),
    ),
};

/** Warns before the save if the shares don't add up to 100 %. The user can save all the same. */
function warnOfWrongSum(form: Form<ProjectDistribution>): RuleAnswer {
  const sum = sumField(form.lines(LINES), 'oran');
  return !sum.eq(100) && warning(`Oranların toplamı %${formatNumber(sum.toFixed())}, %100 değil`);
}

/**
 * Returns what is sent, with the keys of ticked branches and warehouses as texts. The key "0" for "all" is only sent
 * for the warehouses, and only if all branches are ticked, too; otherwise it is left out, and each one is sent by its
 * own key.
 */
function prepareTickedKeys(body: Values): Values {
  const [branches, warehouses] = [BRANCHES, WAREHOUSES].map(name => body[name!]?.map(String));
  const isAll = branches?.[0] === ALL_BOX;
  // Fields that the form doesn't show stay as they are stored.
  return {
    ...body,
    ...(branches && { [BRANCHES!]: isAll ? branches.slice(1) : branches }),
    ...(warehouses && {
      [WAREHOUSES!]: !isAll && warehouses[0] === ALL_BOX ? warehouses.slice(1) : warehouses,
    }),
  };
}

/** A key by which costs are shared among projects, for the ticked branches and warehouses. */
export const ProjectDistributionForm = defineForm<ProjectDistribution>({
  code: 'Prj2001',
  title: 'Proje Dağıtım Şablonu',
  template: ['prj2001', 'SHS'],
  api: 'prj_proje_dagitim',
  ...validityDates,
  adaptPages(pages) {
    for (const field of pages.flatMap(page => page.alanlar)) {
      const rows = choicesByField[valueName(field.fieldname)];
      if (rows) Object.assign(field, { widgetinit: rows(), default: [] });
    }
  },
  emptiedInCopy: ['kodu'],
  saveChecks: [form => (form.lines(LINES).length ? undefined : 'Oran girilmelidir!')],
  confirmationRules: [warnOfWrongSum],
  prepareBody: prepareTickedKeys,
  tabs: [
    {
      linesField: LINES,
      lineForm: 'Prj2001Kalemler',
      linesToSend: 'changedOrNull',
      removedMessage: 'Kalem silindi.',
      card: rowDesign([
        '"Proje: "+_key_prj_proje.kodu black 14 left 2',
        '"Masraf Merkezi: "+_key_muh_masrafmerkezi.kodu black 14 left 4',
        '"Oran: "+oran black 14 left 4 para',
      ]),
    },
  ],
});

/** One project's share. */
export const ProjectDistributionLineForm = defineLineForm<ProjectDistributionLine, ProjectDistribution>({
  code: 'Prj2001Kalemler',
  saveChecks: [
    'requiredFields',
    form => (toBigOrZero(form.values.oran).eq(0) ? 'Oran girilmelidir!' : undefined),
    form => (hasKey(keyOf(form.values._key_prj_proje)) ? undefined : 'Proje girilmelidir!'),
  ],
});
