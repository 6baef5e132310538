import { MONTHS } from '@/core/days';
import { keyOf, keyText, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { resultOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { Values } from '@/framework/form/types';

/**
 * A timesheet takes over what was entered for its employee by then: what is entered, changed or deleted after that has to be put
 * right in it, too. Names those that were made for these days.
 */
export async function timesheetsOf(entries: Values[], call: ServerCall): Promise<string> {
  const made = await Promise.all(
    entries.map(async ({ _key_per_personel, tarih }) => {
      const key = keyText(keyOf(_key_per_personel));
      const options = { silent: true, ms: 5000 };
      const rows = resultOf<Values[]>(await call('per_personel_puantaj_listele', { key }, options));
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

/** For what has just been stored: nobody waits for this, least of all without a network. */
export const tellTimesheets = (entries: Values[], app: AppServices): void =>
  void timesheetsOf(entries, app.callServer).then(
    text => text && app.askUser('Uyarı!', text, ['Tamam'], 'Warning'),
  );
