import { SisWebServiceBody, WebServiceBody } from './bodies';
import { data } from './data';
import { parseJson } from './json';
import { store } from './store';
import { classify, serverUrl, sessionEvents, webservice } from './webservice';

jest.mock('@/platform/network', () => ({ isHasNetwork: async () => true }));

type Reply = { status?: number; body: unknown } | 'cut';
let answer: (method: string, args: any) => Reply | Promise<Reply>;
let calls: string[];

beforeEach(() => {
  calls = [];
  data.session_id = 'old';
  data.datalogin = {
    uye_kodu: '127.0.0.1:1',
    user_name: 'demo',
    password: 'gizli',
    twoFactorCode: undefined,
  };
  global.fetch = jest.fn(async (_url: string, init: { body: string }) => {
    const [method, args] = Object.entries(parseJson(init.body) as object)[0]!;
    calls.push(method);
    const reply = await answer(method, args);
    if (reply === 'cut') throw new TypeError('Network request failed');
    const text = typeof reply.body === 'string' ? reply.body : JSON.stringify(reply.body);
    return { status: reply.status ?? 200, text: async () => text };
  }) as never;
});
afterEach(() => webservice.stopPingLoop());

const list = () => WebServiceBody.getDataList('scf_marka_listele');
const panel = () => store.getState().panelReducer.msg;

test.each([
  ['127.0.0.1:4247', 'http://127.0.0.1:4247/'],
  ['12', 'http://192.168.1.12:4247/'],
  ['  yelduran ', 'https://yelduran.nuv.example/'],
  ['evil.example/#', 'https://evil.example%2F%23.nuv.example/'],
  ['evil.example/?127.0.0.1', 'http://evil.example%2F%3F127.0.0.1/'],
])('the member code %s leads to %s', (code, url) => expect(serverUrl(code)).toBe(url));

test.each([
  [{ code: 401, msg: 'NOUSER' }, 200, 'Geçersiz kullanıcı ismi ya da şifre!', undefined],
  [{ code: '401', msg: 'TWOFACTORCODE_ERROR' }, 200, 'Lütfen 2 adımlı güvenlik kodunu giriniz!', true],
  [{ code: 202, errors: ['x'] }, 200, undefined, true],
  [undefined, 502, 'Sunucuya erişilemiyor!', undefined],
  [undefined, 404, 'Üye kodu hatalı!', undefined],
  [undefined, 200, 'Genel hata.', undefined],
])('the reply %j with status %i says "%s"', (reply, status, say, hand) =>
  expect(classify(reply as never, status, 'x', false)).toMatchObject({
    ...(say && { say }),
    ...(hand && { hand }),
  }),
);

test('three calls that meet a dropped session log in once, and nobody is taken for an intruder', async () => {
  answer = (method, args) => {
    if (method === 'login') return { body: { code: 200, msg: 'new' } };
    if (args.session_id === 'old') return { body: { code: 401, msg: 'INVALID_SESSION' } };
    return { body: { code: '200', msg: 'id', result: [] } };
  };
  const outcomes = await Promise.all([1, 2, 3].map(() => webservice.call(list(), 'scf')));
  expect(outcomes.map(o => o.state)).toEqual(['refused', 'refused', 'refused']);
  expect(calls.filter(method => method === 'login')).toHaveLength(1);
  expect(data.session_id).toBe('new');
  // None of the three was carried out.
  expect(panel()).toBe('Bağlantı yenilendi, lütfen tekrar deneyiniz.');
  expect(await webservice.call(list(), 'scf')).toMatchObject({ state: 'done' });
});

test('somebody else has taken over: the session ends', async () => {
  const takenOver = jest.spyOn(sessionEvents, 'takenOver').mockImplementation(() => {});
  answer = method => ({
    body: { code: 401, msg: method === 'login' ? 'ALREADY_CONNECTED' : 'INVALID_SESSION' },
  });
  await webservice.call(list(), 'scf');
  expect(takenOver).toHaveBeenCalledTimes(1);
  expect(panel()).toBe('Aynı kullanıcı adıyla başka bir kişi sisteme giriş yaptı.');
});

test('a re-login that needs a code asks for it and keeps the session', async () => {
  answer = method => ({
    body: { code: 401, msg: method === 'login' ? 'TWOFACTORCODE_ERROR' : 'INVALID_SESSION' },
  });
  await webservice.call(list(), 'scf');
  expect(store.getState().connectionReducer).toMatchObject({ autoLogin: false, twoFactorCodeVisible: true });
  expect(data.session_id).toBe('old');
});

test('a dropped session that can’t be renewed is no silent failure', async () => {
  answer = method => (method === 'login' ? 'cut' : { body: { code: 401, msg: 'INVALID_SESSION' } });
  const outcome = await webservice.call(list(), 'scf');
  expect(outcome).toMatchObject({ state: 'refused', reasons: [expect.stringContaining('yenilenemedi')] });
  expect(panel()).toBe('Sunucuya erişilemiyor!');
});

test('a cut connection ends the call at once and is told; what became of it is unknown', async () => {
  answer = () => 'cut';
  expect(await webservice.call(list(), 'scf')).toEqual({ state: 'unknown' });
  expect(panel()).toBe('Sunucuya erişilemiyor!');
});

test('a refusal is no success and brings its reasons', async () => {
  answer = () => ({ body: { code: 202, errors: [['Marka kullanımda'], ''], msg: '' } });
  expect(await webservice.call(list(), 'scf')).toMatchObject({
    state: 'refused',
    reasons: ['Marka kullanımda'],
  });
});

test('a reply that comes after the logout belongs to nobody', async () => {
  let release = () => {};
  answer = () =>
    new Promise(resolve => (release = () => resolve({ body: { code: 200, result: ['gizli'] } })));
  const late = webservice._getir(list(), 'scf');
  while (!calls.length) await Promise.resolve();
  data.setLogoutDefaultObject();
  release();
  expect(await late).toBeUndefined();
  expect(data.datalogin.password).toBe('');
});

test('a failed ping marks the connection lost once, calls are refused until the next one succeeds', async () => {
  answer = () => 'cut';
  await webservice.pingWs();
  await webservice.pingWs();
  calls = [];
  expect(await webservice.call(list(), 'scf')).toEqual({ state: 'unknown', unsent: true });
  expect(calls).toEqual([]);
  expect(panel()).toBe('Bağlantı yok!');
  answer = () => ({ body: { code: 200 } });
  await webservice.pingWs();
  expect(panel()).toBe('Bağlantı yeniden sağlandı');
  expect(await webservice.call(SisWebServiceBody.dovizListele(), 'sis')).toMatchObject({ state: 'done' });
});
