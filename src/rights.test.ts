/*
 * Checks what users are offered, shown and told depending on their rights, by running the app's
 * own screens and lookups against a demo company. Each test starts with `enter`, which fills the
 * shared `data` with that user's login data and sends `webservice.call` to the demo company. The
 * tests then open lists or forms, or look up a code, and compare menu keys, messages or texts.
 * `data` is one object for the whole module, so a test changes rights in it only after `enter`.
 */
import { userRecord } from '@/core/backgroundData';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { registerScreens } from '@/core/screenRegistry';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { OpenForm } from '@/framework/form/openForm';
import { createTestServices } from '@/framework/form/testing';
import { connectToScreen, rowMenuActions } from '@/framework/list/rowActions';
import { ruleConfirmationTexts } from '@/framework/question/testing';
import { fetchByTypedCode } from '@/ui/lookup/lookup';
import { openListTabs } from '../demo-server/openLists.ts';
import { registeredScreens } from '../demo-server/registeredScreens.ts';
import { createDemoCompany } from '../demo-server/testing.ts';

const screens = registeredScreens(require);
// The registry gets loaders that return a promise, so the direct ones in `screens` are wrapped;
// the tests call those without waiting.
registerScreens(Object.fromEntries([...screens].map(([name, load]) => [name, async () => load()])));

/** Somebody with his own rights, as the app knows him after the login. */
async function enter(user: string, code = 2) {
  const demo = createDemoCompany(user, code);
  Object.assign(data, await demo.fetchLoginData());
  jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (method, args) => demo.callServer(method, args) as any);
  return demo;
}

test('a typed code selects exactly that customer, and no other one in place of a passive one or one of another branch', async () => {
  const { addFault, callAsColleague, callServer, findRow } = await enter('depo', 1);
  const { _key } = findRow('scf_carikart', 'carikartkodu', '120.002');
  const coast = findRow('sis_sube', 'subeadi', 'Sahil')._key;
  // Moves 120.002 away from the user's branch, so that the lookup below must not find it although
  // the record exists.
  callAsColleague('scf_carikart_guncelle', { kart: { _key, _key_sis_sube: coast } }, 'demo');
  // Gives A10 to A19, A110 and A111: twelve codes that begin like A1, which is added after them.
  const crowd = Array.from({ length: 12 }, (_, i) => `A1${i}`);
  for (const carikartkodu of ['120.0021', '120.0051', 'KIT.1', 'KİT.10', ...crowd, 'A1'])
    callAsColleague('scf_carikart_ekle', { kart: { carikartkodu, unvan: carikartkodu, durum: 'A' } }, 'demo');
  const target = { targetscreenid: 'scf1100', targetresultkey: 'carikartkodu' };
  const found = async (code: string) => {
    // An empty result stays `[]`, because `??` only replaces a missing reply; the state is
    // returned just for that case.
    const outcome: any = await fetchByTypedCode(target, code);
    return outcome.reply?.result.map((row: any) => row.carikartkodu) ?? outcome.state;
  };
  // Part of a code is enough if it leads to one customer: "0051" gives 120.0051. But "120.002"
  // must give nothing, although 120.0021 begins with it.
  for (const [typed, codes] of Object.entries({
    '120.001': ['120.001'],
    // Passive
    '120.005': [],
    // Of another branch
    '120.002': [],
    '0051': ['120.0051'],
    nihai: ['NIHAI'],
    niha: ['NIHAI'],
    'kit.1': ['KIT.1'],
    a1: ['A1'],
    'yok.1': [],
  }))
    expect([typed, await found(typed)]).toEqual([typed, codes]);
  // Only the second question, whether another record has exactly this code, gets no answer.
  jest.mocked(webservice.call).mockImplementationOnce(async (method, args) => {
    // The first question is answered before the fault is added, so the silence hits the next call
    // of this method. Without that second answer the lookup can't tell whether its hit is the
    // right one.
    const first = callServer(method, args) as any;
    addFault({ kind: 'silent', method });
    return first;
  });
  expect(await found('0051')).toBe('unknown');
});

test.each([
  ['moves no production order on', 'Ure3000', 'onaydurumu', 'ure.ure3000.03'],
  ['puts no talk into the calendar', 'Gts2000', 'takvim_ekle', 'gen.sis.sis4100.02'],
])('whoever may only look %s', async (_, name, key, right) => {
  const { fetchResult } = await enter('demo', 1);
  const offered = async () => {
    const [list] = await openListTabs(name, screens.get(name)!().def, {});
    const [row] = fetchResult(list!.body.method, { limit: 1, params: { __tumdonemler: true } });
    return rowMenuActions(connectToScreen(list!), row).map(one => one.key);
  };
  // Proves that the entry is there with full rights; otherwise its absence below would prove
  // nothing.
  expect(await offered()).toContain(key);
  const held = Object.entries(data.firmaYetkiListesi).filter(([one]) => !one.endsWith(right));
  data.firmaYetkiListesi = Object.fromEntries(held);
  expect(await offered()).not.toContain(key);
});

test('who may not list the users works on without them, and reads why he can pass nothing on', async () => {
  const { callServer, fetchResult } = await enter('teknisyen');
  expect(callServer('sis_kullanici_listele').state).toBe('refused');
  expect(await userRecord.ensureLoaded()).toBe(true);
  const [list] = await openListTabs('Shy1000', screens.get('Shy1000')!().def, {});
  const c = connectToScreen(list!);
  const [row] = fetchResult('shy_servisformu_listele', { limit: 1, params: { __tumdonemler: true } });
  const said = jest.spyOn(infoPanel, 'updatePanel');
  // The `!` makes the test fail if the entry is missing: it must be offered and then explain
  // itself.
  await rowMenuActions(c, row)
    .find(one => one.key === 'kullaniciye_yonlendir')!
    .run(row, c as any);
  expect(said).toHaveBeenLastCalledWith('Kullanıcı listesini görme yetkiniz yok.', 'Warning');
});

test.each(['Scf1301', 'Bcs1101'])('%s tells its amounts to who may see no balance', async name => {
  const { callServer, fetchResult } = await enter('muhasebe');
  const { def } = screens.get(name)!();
  const [data] = fetchResult(`${def.api}_listele`, { limit: 1, params: { __tumdonemler: true } });
  // Refuses every right that begins with gen.scf.scf1100 and grants all others, whatever the login
  // data says.
  const userSettings = () => ({
    ...appServices.userSettings(),
    hasRight: (right: string) => !/^gen\.scf\.scf1100/.test(right),
  });
  const io = { ...createTestServices({ server: callServer }), userSettings };
  const open = new OpenForm(def, { mod: 'Modify', data }, io, () => {});
  await open.load();
  expect(open.form!.hiddenLineFields('m_kalemler')).toEqual([]);
  // Matches an amount such as ": 1 250,00" in the confirmation texts.
  expect((await ruleConfirmationTexts(def.confirmationRules, open.form)).join()).toMatch(/: [\d ]+,\d\d/);
});
