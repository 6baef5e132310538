import type { ListFilterEntry } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText } from '@/core/keys';
import type { Account } from '@/core/records/accounts';
import type { Form } from '@/framework/form/types';

export const POTENTIAL = 'miy1001';
export const isPotential = (form: Form<Account>): boolean => form.templateName === POTENTIAL;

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

const equals = (field: string, value: unknown): ListFilterEntry => ({ field, operator: '=', value });
const kind = (potansiyel: string) => equals('potansiyel', potansiyel);

/** Account codes are one series for the company, or one for each branch. */
const perBranch = (form: Form<Account>) => isYes(form.parameter('scf.cari.carikodsubekontrolu'));

function byBranch(form: Form<Account>, branch: unknown): CodeSeries {
  const own = perBranch(form);
  return {
    subekey: keyOf(branch) ?? 0,
    filters: [
      ...(own ? [equals('_key_sis_sube', keyText(keyOf(branch)) || '0')] : []),
      kind((form.values.potansiyel ?? form.record.potansiyel) === 'E' ? 'E' : 'H'),
    ],
    widgetUpdate: own,
  };
}

/** What a code is drawn by as the card opens. A copy waits for the user, unless its branch has a series of its own. */
function firstSeries(form: Form<Account>): CodeSeries {
  if (form.isCopy) return { ...byBranch(form, form.record._key_sis_sube), getDataOnStart: perBranch(form) };
  const branch = form.mode === 'New' ? form.defaults.branch : keyOf(form.record._key_sis_sube);
  if (isPotential(form)) return { subekey: branch, filters: [kind('E')], templateType: '' };
  if (form.mode !== 'New' && !hasKey(branch)) return {};
  return { subekey: branch, filters: [kind('H'), equals('_key_sis_sube', branch)] };
}

/** After the user chose another branch, where the present code gives the prefix, or another kind of account. */
export function nextSeries(
  form: Form<Account>,
  { field, value }: { field: string; value: unknown },
): CodeSeries | undefined {
  // Prospects have a series of their own: whoever becomes a customer takes nothing of the old code along.
  if (field === 'potansiyel')
    return { ...seriesOf(form), filters: [kind(value === 'H' ? 'H' : 'E')], widgetUpdate: true, oneki: '' };
  return isPotential(form) && !form.isCopy
    ? undefined
    : { ...byBranch(form, value), oneki: form.values.carikartkodu ?? '' };
}

export const seriesOf = (form: Form<Account>): CodeSeries => form.values.$seri ?? firstSeries(form);
