import { type Day, firstOfNextMonth, formatDay } from '@/core/days';
import { formatNumber } from '@/core/numbers';
import type { Leave, LeaveRow, Timesheet } from '@/core/records/personnel';
import { listArguments, resultOf, type ServerCall } from '@/core/webservice';
import type { Form } from '@/framework/form/types';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { isApprovedUnpaidLeave } from '@/framework/records/unpaidLeave';

/**
 * Fetches an employee's approved unpaid leaves that touch a month; `month` is any day of it. [] if there are none or
 * the user may not see leaves; null if the server doesn't answer. The user isn't told.
 */
export async function fetchUnpaidLeaves(
  employeeKey: unknown,
  month: Day,
  call: ServerCall,
): Promise<Leave[] | null> {
  const filters = [
    { field: '_key_per_personel', operator: '=', value: employeeKey },
    { field: 'baslangictarihi', operator: '<', value: firstOfNextMonth(month) },
    { field: 'bitistarihi', operator: '>', value: `${month.slice(0, 7)}-01` },
  ];
  const list = await call<LeaveRow[]>('per_izinler_listele', listArguments({ filters }), { silent: true });
  const read = await Promise.all(
    (resultOf(list) ?? []).map(({ _key }) =>
      call<Leave>('per_izinler_getir', { key: _key }, { silent: true }),
    ),
  );
  if ([list, ...read].some(({ state }) => state === 'unknown')) return null;
  return read.flatMap(leave => resultOf(leave) ?? []).filter(isApprovedUnpaidLeave);
}

/**
 * Returns a warning for each approved unpaid leave of the employee in the timesheet's month, because he is neither paid
 * nor insured then; [] if there are none. A single warning if they couldn't be read. They were fetched when he was
 * chosen.
 */
export const warnAboutUnpaidLeaves = ({ values: { $izinler: leaves = [] } }: Form<Timesheet>): RuleAnswer =>
  leaves
    ? leaves.map(({ baslangictarihi, bitistarihi, izinligunsayisi }: Leave) => {
        const days = [baslangictarihi, bitistarihi].map(formatDay).join(' - ');
        return warning(`Ücretsiz izin: ${days}, ${formatNumber(izinligunsayisi)} gün`);
      })
    : warning('Ücretsiz izinleri okunamadı, kontrol edin');
