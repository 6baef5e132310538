/*
 * Runs the outbox against a mocked web service and checks that a visit stored beforehand is sent
 * ahead of one added now, and that no stored entry remains afterwards.
 */
import { data } from '@/core/data';
import { webservice } from '@/core/webservice';
import { Folder } from '@/framework/kept/folder';
import { outbox } from './outbox';

const visit = (note: string) => ({
  _key_dag_rota: 1,
  _key_scf_carikart: note,
  islemturu: '3',
  latitude: 0,
  longitude: 0,
  note,
});

test('what an earlier login has left goes out with what is added before it was read', async () => {
  const sent: string[] = [];
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any) => {
    if (method === 'dag_rota_ziyaret_ekle') sent.push(args.kart.note);
    const result = method === 'sis_sistem_zamani_getir' ? '2026-03-12 09:00:00' : [];
    return { state: 'done', reply: { code: 200, result } } as any;
  });
  data.datalogin.user_name = 'satis';
  // A box starts to read what is left as soon as the first outbox call creates it, so this must be
  // stored before `add`.
  await new Folder('visit').write('unsent', [visit('left')]);
  expect(await outbox.add(visit('new'))).toBeUndefined();
  expect(sent).toEqual(['left', 'new']);
  expect(await new Folder('visit').names()).toEqual([]);
});
