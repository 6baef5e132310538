/*
 * Checks the order and ownership of waiting visits with the outbox and a real `EncryptedFolder`,
 * while `webservice.call` is simulated. Each test first writes visits under `unsent` and then uses
 * `visitOutbox`, because an outbox reads its folder once, when it is created.
 */
import { data } from '@/core/data';
import { webservice } from '@/core/webservice';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { visitOutbox } from './visitOutbox';

const visit = (note: string) => ({
  _key_dag_rota: 1,
  _key_scf_carikart: note,
  islemturu: '3',
  latitude: 0,
  longitude: 0,
  note,
});

test('visits of an earlier login are sent first, also if one is added before they are read', async () => {
  const sent: string[] = [];
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any) => {
    if (method === 'dag_rota_ziyaret_ekle') sent.push(args.kart.note);
    const result = method === 'sis_sistem_zamani_getir' ? '2026-03-12 09:00:00' : [];
    return { state: 'done', reply: { code: 200, result } } as any;
  });
  data.datalogin.user_name = 'satis';
  await new EncryptedFolder('visit').write('unsent', [visit('left')]);
  // This call creates the outbox, so 'left' is still being read when 'new' is added. `add` waits
  // for that reading and puts 'new' behind it.
  expect(await visitOutbox.add(visit('new'))).toBeUndefined();
  expect(sent).toEqual(['left', 'new']);
  // Once the last visit is sent, the file is removed; no empty list stays behind.
  expect(await new EncryptedFolder('visit').names()).toEqual([]);
});

test('visits of a company aren’t sent to another one that is opened meanwhile', async () => {
  const sent: string[] = [];
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any) => {
    if (method === 'dag_rota_ziyaret_ekle') sent.push(`${data.firma_kodu} ${args.kart.note}`);
    // The user opens another company while the second visit is being sent.
    if (method === 'sis_sistem_zamani_getir' && sent.length) data.firma_kodu = 2;
    const result = method === 'sis_sistem_zamani_getir' ? '2026-03-12 09:00:00' : [];
    return { state: 'done', reply: { code: 200, result } } as any;
  });
  data.firma_kodu = 1;
  const own = new EncryptedFolder('visit');
  await own.write('unsent', ['first', 'second', 'third'].map(visit));
  await visitOutbox.send();
  expect(sent).toEqual(['1 first']);
  // 'first' was answered and taken out. The switch came during 'second', and 'third' was never
  // tried, so both stay with company 1.
  expect(await own.read('unsent')).toEqual([visit('second'), visit('third')]);
  expect(await new EncryptedFolder('visit').names()).toEqual([]);
});
