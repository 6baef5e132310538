import type { ListFilterEntry } from '@/core/data';
import { isSet } from '@/core/flags';
import { hasKey, keyOf, keyText } from '@/core/keys';
import type { Form, Values } from '@/framework/form/types';

export const POTENTIAL = 'miy1001';
export const isPotential = (f: Form): boolean => f.screen === POTENTIAL;

const equals = (field: string, value: unknown): ListFilterEntry => ({ field, operator: '=', value });
const kind = (potansiyel: string) => equals('potansiyel', potansiyel);

/** Account codes are one series for the company, or one for each branch. */
const perBranch = (f: Form) => isSet(f.par('scf.cari.carikodsubekontrolu'));

function byBranch(f: Form, branch: unknown): Values {
  const own = perBranch(f);
  return {
    subekey: keyOf(branch) ?? 0,
    filters: [
      ...(own ? [equals('_key_sis_sube', keyText(keyOf(branch)) || '0')] : []),
      kind((f.v.potansiyel ?? f.record.potansiyel) === 'E' ? 'E' : 'H'),
    ],
    widgetUpdate: own,
  };
}

/** What a code is drawn by as the card opens. A copy waits for the user, unless its branch has a series of its own. */
function firstSeries(f: Form): Values {
  if (f.copy) return { ...byBranch(f, f.record._key_sis_sube), getDataOnStart: perBranch(f) };
  const branch = f.mode === 'New' ? f.my.branch : keyOf(f.record._key_sis_sube);
  if (isPotential(f)) return { subekey: branch, filters: [kind('E')], templateType: '' };
  if (f.mode !== 'New' && !hasKey(branch)) return {};
  return { subekey: branch, filters: [kind('H'), equals('_key_sis_sube', branch)] };
}

/** After the user chose another branch, where the present code gives the prefix, or another kind of account. */
export function nextSeries(f: Form, { field, value }: { field: string; value: unknown }): Values | undefined {
  // Prospects have a series of their own: whoever becomes a customer takes nothing of the old code along.
  if (field === 'potansiyel')
    return { ...seriesOf(f), filters: [kind(value === 'H' ? 'H' : 'E')], widgetUpdate: true, oneki: '' };
  return isPotential(f) && !f.copy ? undefined : { ...byBranch(f, value), oneki: f.v.carikartkodu ?? '' };
}

export const seriesOf = (f: Form): Values => f.v.$seri ?? firstSeries(f);
