import { data } from '@/core/data';
import { methods, shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import { type CallOutcome, webservice } from '@/core/webservice';
import { trackLookup } from '@/ui/lookup/lookup';
import { advanceClockByMinute, createDemoCompany, keepClockRunning } from '../../../demo-server/testing.ts';
import { OpenShelfSlip } from './openShelfSlip';

keepClockRunning();

const done = (result?: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result, key: 1n } });

test('a slip that is started right after a document was picked is made for that document, too', async () => {
  const sent: unknown[] = [];
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any) => {
    // Whether another slip has the document: the server takes its time.
    if (method === methods.rafYeriFisiListele) await new Promise(resolve => setTimeout(resolve, 20));
    if (method === methods.rafYeriFisiEkle) sent.push(args.kart._key_scf_belgeler);
    return done(method === methods.rafYeriFisiListele ? [] : undefined);
  });
  const open = new OpenShelfSlip({ mod: 'New', data: { turu: shelfSlipKinds.entry } });
  open.changeHeader({ fisno: 'RF1', belgeturu: shelfSlipSources.IRS, _key_sis_depo: 1n });
  await open.addPickedDocument({ _key: 7n, fisno: 'IR1' });
  void open.addPickedDocument({ _key: 8n, fisno: 'IR2' });
  expect(await open.startSlip()).toBeUndefined();
  expect(sent).toEqual([[7n, 8n]]);
});

test('a slip that is started before its number has come waits for it', async () => {
  jest.spyOn(webservice, 'call').mockResolvedValue(done([]));
  const open = new OpenShelfSlip({ mod: 'New', data: { turu: shelfSlipKinds.transfer } });
  void trackLookup(new Promise(resolve => setTimeout(resolve, 20)).then(() => open.setProposedNumber('RF1')));
  expect(await open.startSlip()).toBeUndefined();
});

test('goods that are read while their slip is starting wait for it, also when it starts at the second try', async () => {
  const open = new OpenShelfSlip({ mod: 'New', data: { turu: shelfSlipKinds.entry } });
  let tries = 0;
  jest.spyOn(webservice, 'call').mockImplementation(async method => {
    if (method === methods.rafYeriFisiEkle) {
      open.earlyCodes.add('fisno', { no: '869', miktar: String(++tries) });
      await new Promise(resolve => setTimeout(resolve, 20));
      if (tries === 1) return { state: 'refused', reply: { code: 501 }, reasons: ['Olmadı.'] };
    }
    return done([]);
  });
  open.changeHeader({ fisno: 'RF1', belgeturu: shelfSlipSources.IRS, _key_sis_depo: 1n });
  await open.addPickedDocument({ _key: 7n, fisno: 'IR1' });
  expect(await open.startSlip()).toBe('Olmadı.');
  expect(await open.startSlip()).toBeUndefined();
  await open.earlyCodes.waitUntilSent();
  const { scans } = open.recorder.get()!;
  expect(scans.codes.get().map(({ entry }) => `${entry.miktar} ${entry.no}`)).toEqual(['1 869', '2 869']);
  scans.pause();
});

test('numbers that are typed while a slip is starting are those of its goods', async () => {
  const open = new OpenShelfSlip({ mod: 'New', data: { turu: shelfSlipKinds.transfer } });
  jest.spyOn(webservice, 'call').mockResolvedValue(done([]));
  open.changeHeader({ fisno: 'RF1' });
  open.earlyCodes.add('barkod', { no: 'a', miktar: '12' });
  open.earlyCodes.add('barkod', { no: 'b' });
  open.earlyQuantity.setLastQuantity('6');
  open.earlyCodes.nextQuantity.value.set('9');
  expect(await open.startSlip()).toBeUndefined();
  const { scans } = open.recorder.get()!;
  scans.pause();
  await open.earlyCodes.waitUntilSent();
  // He was still being asked for which code 7 is when the slip opened. What has waited for the answer comes before later codes.
  open.earlyQuantity.setLastQuantity('7');
  for (const no of ['c', 'd']) open.earlyCodes.add('barkod', { no });
  scans.add('barkod', { no: 'e' });
  expect(scans.codes.get().map(({ kind, entry }) => [kind, entry.no, entry.miktar])).toEqual([
    ['barkod', 'a', '12'],
    ['barkod', 'b', undefined],
    ['miktar', '6', undefined],
    ['miktar', '7', undefined],
    ...['c', 'd', 'e'].map(no => ['barkod', no, undefined]),
  ]);
  expect(scans.nextQuantity.value.get()).toBe('9');
});

test('a slip that got no answer on New Year’s Eve is found in its own books, and not worked on from the new ones', async () => {
  const demo = createDemoCompany();
  demo.setLoggedInUser();
  const warehouse = demo.fetchResult(methods.rafYeriTakipliDepolar)[0][0];
  const open = new OpenShelfSlip({ mod: 'New', data: { turu: shelfSlipKinds.transfer } });
  open.changeHeader({ fisno: 'RF77', belgeturu: shelfSlipSources.none, _key_sis_depo: warehouse });
  let isDark = true;
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args): Promise<any> => {
    const answer = demo.callServer(method, { donem_kodu: data.donem_kodu, ...args });
    return isDark ? { state: 'unknown' } : answer;
  });
  data.donem_kodu = 2;
  await open.startSlip();
  isDark = false;
  data.donem_kodu = 3;
  advanceClockByMinute();
  expect(await open.startSlip()).toMatch(/^RF77 numaralı fiş .* döneminde başlatılmış/);
  expect(open.recorder.get()).toBeUndefined();
  data.donem_kodu = 2;
});
