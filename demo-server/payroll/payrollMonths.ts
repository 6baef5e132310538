/** Payroll months. Their last day names them; February's is always the 28th. */
import type { Db } from '../core.ts';

const NAMES = 'Ocak Şubat Mart Nisan Mayıs Haziran Temmuz Ağustos Eylül Ekim Kasım Aralık'.split(' ');
const DAYS = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

/** Returns the last day of the month so many months ago: "2026-02-28". */
export function lastDayOfMonth(db: Db, monthsAgo: number): string {
  const [year, month] = db.day().split('-').map(Number);
  const count = year! * 12 + month! - 1 - monthsAgo;
  return `${Math.floor(count / 12)}-${String((count % 12) + 1).padStart(2, '0')}-${DAYS[count % 12]}`;
}

/** Returns the last twelve months, the present one first. */
export const recentMonths = (db: Db): [day: string, name: string][] =>
  Array.from({ length: 12 }, (_, back) => {
    const day = lastDayOfMonth(db, back);
    return [day, `${NAMES[Number(day.slice(5, 7)) - 1]} ${day.slice(0, 4)}`];
  });
