import { type Big, sumField, toBigOrZero } from '@/core/numbers';
import { type ControlProps, controlOf } from '@/framework/form/controls';
import type { Form, Values } from '@/framework/form/types';
import { useForm } from '@/framework/form/useForm';

export const EARNINGS = 'm_ekkazanckalemleri';

/** What each total counts: insured days and the lines' days are paid, the lines' hours are overtime. */
const COUNTED: Record<string, (sheet: Values) => Big> = {
  toplambordrogun: sheet => toBigOrZero(sheet.toplamsigortagun).plus(sumField(sheet[EARNINGS] ?? [], 'gun')),
  toplamfazlamesaisaat: sheet => sumField(sheet[EARNINGS] ?? [], 'saat'),
};

/** The stored total, and what has changed here: whatever others have added meanwhile stands in it too. */
export function totalOf(form: Form, name: string): string {
  const { [name]: stored = 'NaN' } = form.record;
  const counted = COUNTED[name]!;
  const moved = counted({ ...form.values, [EARNINGS]: form.lines(EARNINGS) }).minus(counted(form.record));
  return moved.eq(0) && stored !== 'NaN' ? stored : toBigOrZero(stored).plus(moved).toFixed(2);
}

export const totals = (form: Form): Values =>
  Object.fromEntries(Object.keys(COUNTED).map(name => [name, totalOf(form, name)]));

/** Nobody types them: each is shown as it comes to. */
export const totalControls = Object.fromEntries(
  Object.keys(COUNTED).map(name => [
    name,
    function Total(p: ControlProps) {
      const Control = controlOf(p.field);
      return <Control {...p} value={useForm(p.form, form => totalOf(form, name))} />;
    },
  ]),
);
