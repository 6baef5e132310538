/** Payroll months are named by their last day; February's is always the 28th. */
import type { Db } from '../core.ts';

const NAMES = 'Ocak Şubat Mart Nisan Mayıs Haziran Temmuz Ağustos Eylül Ekim Kasım Aralık'.split(' ');
const DAYS = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

/** So many months ago. */
export function lastDayOfMonth(db: Db, monthsAgo: number): string {
  const [year, month] = db.day().split('-').map(Number);
  const count = year! * 12 + month! - 1 - monthsAgo;
  return `${Math.floor(count / 12)}-${String((count % 12) + 1).padStart(2, '0')}-${DAYS[count % 12]}`;
}

/** The last twelve, the present one first. */
export const recentMonths = (db: Db): [day: string, name: string][] =>
  Array.from({ length: 12 }, (_, back) => {
    const day = lastDayOfMonth(db, back);
    return [day, `${NAMES[Number(day.slice(5, 7)) - 1]} ${day.slice(0, 4)}`];
  });
