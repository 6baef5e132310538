import { equalsFilter, type ListFilterEntry } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText } from '@/core/keys';
import type { Account } from '@/core/records/accounts';
import type { Form } from '@/framework/form/types';

/** Name of the template with which the form opens for a prospect: somebody who isn't a customer yet. */
export const PROSPECT_TEMPLATE = 'miy1001';
export const isProspectForm = (form: Form<Account>): boolean => form.templateName === PROSPECT_TEMPLATE;

/** What the server needs to draw the next free account code, and when the field asks for it. */
interface CodeSeries {
  /** Key of the branch. */
  subekey?: unknown;
  /** Conditions for the accounts after whose codes the next one is drawn. */
  filters?: ListFilterEntry[];
  /** False: the field keeps its code when the series changes. */
  widgetUpdate?: boolean;
  /** False: no code is drawn until the user asks for one. */
  getDataOnStart?: boolean;
  /** What the code begins with. */
  oneki?: string;
  templateType?: '';
}

/** Returns the condition for prospects ('E') or for customers ('H'). */
const prospectFilter = (potansiyel: string) => equalsFilter('potansiyel', potansiyel);

/** Returns whether each branch counts its account codes by itself. If not, there is one series for the company. */
const hasSeriesPerBranch = (form: Form<Account>) => isYes(form.parameter('scf.cari.carikodsubekontrolu'));

/**
 * Returns the series from which an account in this branch gets its next code: the branch's own, or the company's if
 * branches have none. With the company's series the field keeps the code that it has. `branch` is a key or a linked
 * record.
 */
function seriesOfBranch(form: Form<Account>, branch: unknown): CodeSeries {
  const isPerBranch = hasSeriesPerBranch(form);
  return {
    subekey: keyOf(branch) ?? 0,
    filters: [
      ...(isPerBranch ? [equalsFilter('_key_sis_sube', keyText(keyOf(branch)) || '0')] : []),
      prospectFilter((form.values.potansiyel ?? form.record.potansiyel) === 'E' ? 'E' : 'H'),
    ],
    widgetUpdate: isPerBranch,
  };
}

/**
 * Returns the series of codes with which the form opens. A new account gets its code at once, a copy only if each
 * branch has its own series. Stored accounts keep their code.
 */
function initialSeries(form: Form<Account>): CodeSeries {
  if (form.isCopy)
    return { ...seriesOfBranch(form, form.record._key_sis_sube), getDataOnStart: hasSeriesPerBranch(form) };
  const branch = form.mode === 'New' ? form.defaults.branch : keyOf(form.record._key_sis_sube);
  if (isProspectForm(form)) return { subekey: branch, filters: [prospectFilter('E')], templateType: '' };
  if (form.mode !== 'New' && !hasKey(branch)) return {};
  return { subekey: branch, filters: [prospectFilter('H'), equalsFilter('_key_sis_sube', branch)] };
}

/**
 * Returns the series of codes after the user has changed the branch or, if `field` is "potansiyel", made a customer of
 * a prospect or the reverse. After a change of branch the next code begins like the present one. Undefined for the
 * branch of a prospect, which changes nothing.
 */
export function seriesAfterChange(
  form: Form<Account>,
  { field, value }: { field: string; value: unknown },
): CodeSeries | undefined {
  // A prospect's code begins otherwise, so a new customer takes over nothing of it.
  if (field === 'potansiyel')
    return {
      ...currentSeries(form),
      filters: [prospectFilter(value === 'H' ? 'H' : 'E')],
      widgetUpdate: true,
      oneki: '',
    };
  return isProspectForm(form) && !form.isCopy
    ? undefined
    : { ...seriesOfBranch(form, value), oneki: form.values.carikartkodu ?? '' };
}

/** Returns the series of codes that holds now: that of the last change in the form, else the initial one. */
export const currentSeries = (form: Form<Account>): CodeSeries => form.values.$seri ?? initialSeries(form);
