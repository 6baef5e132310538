import { type Big, sumField, toBigOrZero } from '@/core/numbers';
import type { Timesheet, TimesheetEarning } from '@/core/records/personnel';
import type { Decimal } from '@/core/records/values';
import { type ControlProps, controlOf } from '@/framework/form/controls';
import type { Form, FormValues, Values } from '@/framework/form/types';
import { useForm } from '@/framework/form/useForm';

export const EARNINGS = 'm_ekkazanckalemleri';

/** What each total counts: insured days and the lines' days are paid, the lines' hours are overtime. */
type Total = 'toplambordrogun' | 'toplamfazlamesaisaat';
/** The days and hours of a timesheet from which its totals are computed. */
interface TimeOfSheet {
  toplamsigortagun?: Decimal | null;
  earnings: readonly Partial<Pick<FormValues<TimesheetEarning>, 'gun' | 'saat'>>[];
}

const TOTALS_BY_NAME: Record<Total, (sheet: TimeOfSheet) => Big> = {
  toplambordrogun: ({ toplamsigortagun, earnings }) =>
    toBigOrZero(toplamsigortagun).plus(sumField(earnings, 'gun')),
  toplamfazlamesaisaat: ({ earnings }) => sumField(earnings, 'saat'),
};

const TOTALS = Object.keys(TOTALS_BY_NAME) as Total[];

/**
 * Returns the timesheet's paid days (`toplambordrogun`) or hours of overtime (`toplamfazlamesaisaat`) as text, "22.50":
 * the stored total, changed by as much as the user has changed days or hours. So it keeps what colleagues have added.
 */
export function computeTotal(form: Form<Timesheet>, name: Total): string {
  const { [name]: stored, toplamsigortagun, [EARNINGS]: storedEarnings } = form.record;
  const counted = TOTALS_BY_NAME[name]!;
  const now = counted({ toplamsigortagun: form.values.toplamsigortagun, earnings: form.lines(EARNINGS) });
  const moved = now.minus(counted({ toplamsigortagun, earnings: storedEarnings ?? [] }));
  return moved.eq(0) && typeof stored === 'string' ? stored : toBigOrZero(stored).plus(moved).toFixed(2);
}

/** Returns both totals by their names, as they are sent. */
export const computeTotals = (form: Form<Timesheet>): Values =>
  Object.fromEntries(TOTALS.map(name => [name, computeTotal(form, name)]));

/** Controls for the totals' fields. Nobody can type there; they follow from the other values. */
export const totalControls = Object.fromEntries(
  TOTALS.map(name => [
    name,
    function Total(p: ControlProps) {
      const Control = controlOf(p.field);
      return <Control {...p} value={useForm(p.form, form => computeTotal(form, name))} />;
    },
  ]),
);
