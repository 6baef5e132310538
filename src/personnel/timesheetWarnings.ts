import { MONTHS } from '@/core/days';
import { type Key, keyOf, keyText, sameKey } from '@/core/keys';
import type { Employee, TimesheetRow } from '@/core/records/personnel';
import type { Day, Linked } from '@/core/records/values';
import { translate } from '@/core/translate';
import { resultOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';

/** Something that was entered for an employee, with a day of the month that it belongs to. */
export interface EntryOfMonth {
  _key_per_personel?: Linked<Employee> | Key | null;
  tarih?: Day | null;
}

/**
 * Asks the server whether these employees have timesheets already for these months, because those don't follow later
 * changes. Returns a text with their names for the caller to show: "… Ayşe Yılmaz, Mart 2026". "" if there are none, or
 * no answer within five seconds. Shows nothing.
 */
export async function describeTimesheetsToCorrect(
  entries: EntryOfMonth[],
  call: ServerCall,
): Promise<string> {
  const made = await Promise.all(
    entries.map(async ({ _key_per_personel, tarih }) => {
      const key = keyText(keyOf(_key_per_personel));
      const options = { silent: true, ms: 5000 };
      const rows = resultOf(await call<TimesheetRow[]>('per_personel_puantaj_listele', { key }, options));
      const [year, month] = String(tarih).split('-');
      const sheet = rows?.find(
        row => sameKey(row._key_per_personel, key) && row.duzenlemetarihi?.startsWith(`${year}-${month}`),
      );
      return sheet && `${sheet.personeladisoyadi}, ${translate._(MONTHS[Number(month) - 1]!)} ${year}`;
    }),
  );
  const names = [...new Set(made.filter(Boolean))];
  return names.length ? [translate._('Puantajı yapılmış, orada da düzeltin:'), ...names].join('\n') : '';
}

/** Shows that text after a save, if there are such timesheets. Doesn't wait for the server. */
export const warnAboutTimesheets = (entries: EntryOfMonth[], app: AppServices): void =>
  void describeTimesheetsToCorrect(entries, app.callServer).then(
    text => text && app.askUser('Uyarı!', text, ['Tamam'], 'Warning'),
  );
