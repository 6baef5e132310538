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
import { fetchByPartOfCode } from '@/ui/lookup/lookup';
import { openListTabs } from '../demo-server/openLists.ts';
import { registeredScreens } from '../demo-server/registeredScreens.ts';
import { createDemoCompany } from '../demo-server/testing.ts';

const screens = registeredScreens(require);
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

test('a typed code finds what its list would offer: no passive customer, and none of another branch', async () => {
  const { callAsColleague, findRow } = await enter('depo', 1);
  const { _key } = findRow('scf_carikart', 'carikartkodu', '120.002');
  const coast = findRow('sis_sube', 'subeadi', 'Sahil')._key;
  callAsColleague('scf_carikart_guncelle', { kart: { _key, _key_sis_sube: coast } }, 'demo');
  const target = { targetscreenid: 'scf1100', targetresultkey: 'carikartkodu' };
  const found = async (no: string) => {
    const outcome: any = await fetchByPartOfCode(target, no);
    return outcome.reply.result.map((row: any) => row.carikartkodu);
  };
  expect([await found('120.001'), await found('120.005'), await found('120.002')]).toEqual([
    ['120.001'],
    [],
    [],
  ]);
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
  await rowMenuActions(c, row)
    .find(one => one.key === 'kullaniciye_yonlendir')!
    .run(row, c as any);
  expect(said).toHaveBeenLastCalledWith('Kullanıcı listesini görme yetkiniz yok.', 'Warning');
});

test.each(['Scf1301', 'Bcs1101'])('%s tells its amounts to who may see no balance', async name => {
  const { callServer, fetchResult } = await enter('muhasebe');
  const { def } = screens.get(name)!();
  const [data] = fetchResult(`${def.api}_listele`, { limit: 1, params: { __tumdonemler: true } });
  const userSettings = () => ({
    ...appServices.userSettings(),
    hasRight: (right: string) => !/^gen\.scf\.scf1100/.test(right),
  });
  const io = { ...createTestServices({ server: callServer }), userSettings };
  const open = new OpenForm(def, { mod: 'Modify', data }, io, () => {});
  await open.load();
  expect(open.form!.hiddenLineFields('m_kalemler')).toEqual([]);
  expect((await ruleConfirmationTexts(def.confirmationRules, open.form)).join()).toMatch(/: [\d ]+,\d\d/);
});
