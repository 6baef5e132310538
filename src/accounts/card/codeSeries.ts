import type { ListFilterEntry } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText } from '@/core/keys';
import type { Account } from '@/core/records/accounts';
import type { Form } from '@/framework/form/types';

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

const equalsFilter = (field: string, value: unknown): ListFilterEntry => ({ field, operator: '=', value });
const prospectFilter = (potansiyel: string) => equalsFilter('potansiyel', potansiyel);

/** Account codes are one series for the company, or one for each branch. */
const hasSeriesPerBranch = (form: Form<Account>) => isYes(form.parameter('scf.cari.carikodsubekontrolu'));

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

/** What a code is drawn by as the card opens. A copy waits for the user, unless its branch has a series of its own. */
function initialSeries(form: Form<Account>): CodeSeries {
  if (form.isCopy)
    return { ...seriesOfBranch(form, form.record._key_sis_sube), getDataOnStart: hasSeriesPerBranch(form) };
  const branch = form.mode === 'New' ? form.defaults.branch : keyOf(form.record._key_sis_sube);
  if (isProspectForm(form)) return { subekey: branch, filters: [prospectFilter('E')], templateType: '' };
  if (form.mode !== 'New' && !hasKey(branch)) return {};
  return { subekey: branch, filters: [prospectFilter('H'), equalsFilter('_key_sis_sube', branch)] };
}

/** After the user chose another branch, where the present code gives the prefix, or another kind of account. */
export function seriesAfterChange(
  form: Form<Account>,
  { field, value }: { field: string; value: unknown },
): CodeSeries | undefined {
  // Prospects have a series of their own: whoever becomes a customer takes nothing of the old code along.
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

export const currentSeries = (form: Form<Account>): CodeSeries => form.values.$seri ?? initialSeries(form);
