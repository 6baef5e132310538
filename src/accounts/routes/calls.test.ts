import { webservice } from '@/core/webservice';
import { outside } from '@/framework/io';
import { addVisit } from './calls';

test('who writes on after an end without an answer reads what the stored one lacks', async () => {
  const stored: object[] = [];
  let isDark = false;
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any) => {
    if (method === 'dag_rota_ziyaret_ekle') {
      stored.push(args.kart);
      isDark = true;
    }
    if (isDark) return { state: 'unknown' };
    const result = method === 'sis_sistem_zamani_getir' ? '2026-03-12 09:00:00' : stored;
    return { state: 'done', reply: { code: 200, result } } as any;
  });
  const ask = jest.spyOn(outside, 'ask').mockResolvedValue('Tamam');
  const visit = { _key_dag_rota: 1, islemturu: '10', latitude: 0, longitude: 0, note: 'Stoklar dolu' };
  expect(await addVisit(visit)).toHaveProperty('reason');
  isDark = false;
  expect(await addVisit({ ...visit, note: 'Stoklar dolu, 12 koli istedi' })).toEqual({ value: '' });
  expect(ask.mock.calls.map(([, text]) => text)).toEqual([
    expect.stringMatching(/içinde değil:\nStok.* 12 koli/),
  ]);
  expect(stored).toHaveLength(1);
});
