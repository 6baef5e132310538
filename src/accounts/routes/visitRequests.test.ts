/*
 * Plays through saves that get no answer, after which the device can't know whether the server has
 * the visit. `stored` plays the server's table and `isDark` a lost connection: while it is set,
 * calls return the state `unknown`. Each test saves once into the dark, restores the connection,
 * and checks what the next call finds out and tells the user through `askUser`.
 */
import { data } from '@/core/data';
import { currentTime, formatTimeWithSeconds, today } from '@/core/days';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { fetchDay, saveVisit } from './visitRequests';

data.kullaniciKey = 7;

test('if a visit turns out to be stored, the user is told which of his later input it lacks', async () => {
  const stored: object[] = [];
  let isDark = false;
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any) => {
    if (method === 'dag_rota_ziyaret_ekle') {
      stored.push(args.kart);
      // Set after the push, so this very call already goes unanswered although its visit is
      // stored.
      isDark = true;
    }
    if (isDark) return { state: 'unknown' };
    const result = method === 'sis_sistem_zamani_getir' ? '2026-03-12 09:00:00' : stored;
    return { state: 'done', reply: { code: 200, result } } as any;
  });
  const ask = jest.spyOn(appServices, 'askUser').mockResolvedValue('Tamam');
  const visit = { _key_dag_rota: 1, islemturu: '10', latitude: 0, longitude: 0, note: 'Stoklar dolu' };
  expect(await saveVisit(visit)).toHaveProperty('reason');
  isDark = false;
  expect(await saveVisit({ ...visit, note: 'Stoklar dolu, 12 koli istedi' })).toEqual({ value: true });
  expect(ask.mock.calls.map(([, text]) => text)).toEqual([
    expect.stringMatching(/içinde değil:\nStok.* 12 koli/),
  ]);
  // The second `saveVisit` recognised the stored visit, so nothing was added again.
  expect(stored).toHaveLength(1);
});

test.each([
  ['stored', true, /ama kayıt yapılmış:\n31.12.2026 17:50 · Ziyaret Bitirildi · Dağserpen/],
  ['lost', false, /ve kayıt yapılmamış:\n31.12.2026 17:50/],
])(
  'a visit without an answer on New Year’s Eve was %s: the user is told in the next fiscal period, and today’s visit is a new one',
  async (_, arrives, told) => {
    jest.useFakeTimers({ now: new Date('2026-12-31T17:50:00') });
    const stored: any[] = [];
    let isDark = false;
    jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any) => {
      const time = `${today()} ${formatTimeWithSeconds(currentTime())}`;
      if (method === 'dag_rota_ziyaret_ekle' && !isDark) {
        // Only the first save on 31 December goes dark: '2026-12-31 17:50:00' sorts before
        // '2027-01-01', but '2027-01-01 08:20:00' sorts after it. With `arrives` the record is
        // kept all the same.
        isDark = stored.length === 0 && time < '2027-01-01';
        if (arrives || !isDark)
          stored.push({
            ...args.kart,
            books: data.donem_kodu,
            islemturuack: 'Ziyaret Bitirildi',
            cariunvan: 'Dağserpen',
          });
      }
      if (isDark) return { state: 'unknown' };
      const of = args?.filters?.find((one: any) => one.field === 'tarih')?.value;
      // The list covers one day of one fiscal period. On 1 January the open period is 3, so a
      // visit saved in period 2 is found only if the request names `donem_kodu` 2.
      const result =
        method === 'sis_sistem_zamani_getir'
          ? time
          : method === 'dag_rota_ziyaret_listele'
            ? stored.filter(one => one.tarih === of && one.books === (args.donem_kodu ?? data.donem_kodu))
            : [];
      return { state: 'done', reply: { code: 200, result } } as any;
    });
    data.donem_kodu = 2;
    const ask = jest.spyOn(appServices, 'askUser').mockClear().mockResolvedValue('Tamam');
    const visit = { _key_dag_rota: 1, islemturu: '10', latitude: 0, longitude: 0, note: String(arrives) };
    expect(await saveVisit(visit, '2026-12-31')).toHaveProperty('reason');
    jest.setSystemTime(new Date('2027-01-01T08:20:00'));
    data.donem_kodu = 3;
    isDark = false;
    const before = stored.length;
    expect(await fetchDay()).toMatchObject({ value: { date: '2027-01-01', visits: [] } });
    expect(ask.mock.calls.map(([, text]) => text)).toEqual([expect.stringMatching(told)]);
    expect(await saveVisit(visit, '2027-01-01')).toEqual({ value: true });
    // `before` is 1 if the old visit arrived and 0 if it was lost; either way, today's equal visit
    // adds one record.
    expect(stored).toHaveLength(before + 1);
    // Fetching the day again must not repeat the message about yesterday's visit.
    await fetchDay();
    expect(ask).toHaveBeenCalledTimes(1);
    jest.useRealTimers();
  },
);
