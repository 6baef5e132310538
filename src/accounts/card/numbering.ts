import type { ListFilterEntry } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText } from '@/core/keys';
import type { Form, Values } from '@/framework/form/types';

export const POTENTIAL = 'miy1001';
export const isPotential = (form: Form): boolean => form.templateName === POTENTIAL;

const equals = (field: string, value: unknown): ListFilterEntry => ({ field, operator: '=', value });
const kind = (potansiyel: string) => equals('potansiyel', potansiyel);

/** Account codes are one series for the company, or one for each branch. */
const perBranch = (form: Form) => isYes(form.parameter('scf.cari.carikodsubekontrolu'));

function byBranch(form: Form, branch: unknown): Values {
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
function firstSeries(form: Form): Values {
  if (form.isCopy) return { ...byBranch(form, form.record._key_sis_sube), getDataOnStart: perBranch(form) };
  const branch = form.mode === 'New' ? form.defaults.branch : keyOf(form.record._key_sis_sube);
  if (isPotential(form)) return { subekey: branch, filters: [kind('E')], templateType: '' };
  if (form.mode !== 'New' && !hasKey(branch)) return {};
  return { subekey: branch, filters: [kind('H'), equals('_key_sis_sube', branch)] };
}

/** After the user chose another branch, where the present code gives the prefix, or another kind of account. */
export function nextSeries(
  form: Form,
  { field, value }: { field: string; value: unknown },
): Values | undefined {
  // Prospects have a series of their own: whoever becomes a customer takes nothing of the old code along.
  if (field === 'potansiyel')
    return { ...seriesOf(form), filters: [kind(value === 'H' ? 'H' : 'E')], widgetUpdate: true, oneki: '' };
  return isPotential(form) && !form.isCopy
    ? undefined
    : { ...byBranch(form, value), oneki: form.values.carikartkodu ?? '' };
}

export const seriesOf = (form: Form): Values => form.values.$seri ?? firstSeries(form);
