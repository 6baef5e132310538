/*
 * Drives `webservice` through a faked `fetch`. A test sets `answer`, which chooses the reply by
 * method and arguments, while `calls` records the methods in the order they were sent. The session
 * is 'old' at the start of each test, so an answer can tell calls of the former login from those
 * repeated in a new one. Tests then compare the returned outcome, the number of calls and the text
 * left in the info panel. Replies held back in a promise let them look at the state while a login
 * or ping is still under way.
 */
import { dailyRates } from './backgroundData';
import { connection } from './connection';
import { data } from './data';
import { uploadProgress } from './httpPost';
import { infoPanel } from './infoPanel';
import { parseJson } from './json';
import { methods } from './methods';
import {
  interpretReply,
  listArguments,
  loginEvents,
  resultOf,
  rowsOf,
  sendLogin,
  sendsPasswordInTheOpen,
  serverUrl,
  webservice,
  withoutCompany,
} from './webservice';

/**
 * The name must begin with "mock": Jest moves `jest.mock` above the imports and lets its factory
 * use only outer variables named so. It is read at each call, so a test can switch the network
 * off.
 */
let mockIsOn = true;
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  isHasNetwork: async () => mockIsOn,
}));

/**
 * 'cut' makes the faked `fetch` throw, as a request without a connection does. `status` is the
 * HTTP status, separate from the `code` in the body.
 */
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
    // The body is an object with a single property: its name is the method, its value the
    // arguments.
    const [method, args] = Object.entries(parseJson(init.body) as object)[0]!;
    calls.push(method);
    const reply = await answer(method, args);
    if (reply === 'cut') throw new TypeError('Network request failed');
    // Text goes out as it is, so that a test can send an HTML page where JSON is expected.
    const text = typeof reply.body === 'string' ? reply.body : JSON.stringify(reply.body);
    return { status: reply.status ?? 200, text: async () => text };
  }) as never;
});
// A loop left running could add its pings to the next test's `calls`.
afterEach(() => webservice.stopPingLoop());

const list = () => webservice.call('scf_marka_listele', listArguments());
const owed = () => webservice.call('ote_rezervasyonkarti_bakiye_ozet');
const save = () => webservice.call('scf_marka_ekle', { kart: { kod: 'A' } });
const count = (name: string) => calls.filter(method => method === name).length;
const dropped = { body: { code: 401, msg: 'INVALID_SESSION' } };
/** A server that has forgotten the session and does this with a login. */
const forgetful = (login: () => Reply | Promise<Reply>) => {
  answer = (method, args) => {
    if (method === 'login') return login();
    // The code is text here and a number in `letIn`; both must count as success.
    return args.session_id === 'old' ? dropped : { body: { code: '200', msg: 'id', result: [] } };
  };
};
/**
 * Gives pending work up to 100 turns of the event loop to make the condition true, then fails the
 * test if it still isn't.
 */
const until = async (isSo: () => boolean) => {
  for (let turn = 0; turn < 100 && !isSo(); turn++) await new Promise(setImmediate);
  expect(isSo()).toBe(true);
};
const letIn = { body: { code: 200, msg: 'new' } };
const panel = () => infoPanel.msg;

// "/", "#" and "?" in a code are escaped, so they can't end the host name early and the address
// keeps its own domain. A bare number becomes the last part of a local address, and a port in the
// code replaces 4247.
test.each([
  ['127.0.0.1:4247', 'http://127.0.0.1:4247/'],
  ['12', 'http://192.168.1.12:4247/'],
  ['  yelduran ', 'https://yelduran.nuv.example/'],
  ['evil.example/#', 'https://evil.example%2F%23.nuv.example/'],
  ['evil.example/?127.0.0.1', 'https://evil.example%2F%3F127.0.0.1.nuv.example/'],
  ['1.1.1.1.evil.example', 'https://1.1.1.1.evil.example.nuv.example/'],
  ['3kardes', 'https://3kardes.nuv.example/'],
  ['12:8080', 'http://192.168.1.12:8080/'],
])('the member code %s leads to %s', (code, url) => expect(serverUrl(code)).toBe(url));

// Only public numeric addresses count. 172.31 and 172.32 lie on either side of the upper edge of a
// private range. A name doesn't count because it leads to https, as the table above shows.
test.each([
  ['85.105.20.7', true],
  ['85.105.20.7:4247 ', true],
  ['172.32.0.1', true],
  ['172.31.0.1', false],
  ['192.168.5.20:4247', false],
  ['10.0.0.4', false],
  ['100.64.3.2', false],
  ['127.0.0.1:4247', false],
  ['12', false],
  ['yelduran', false],
  ['', false],
])('the member code %s sends the password through the internet unencrypted: %s', (code, isSo) =>
  expect(sendsPasswordInTheOpen(code)).toBe(isSo),
);

// Where there is no reply, the HTTP status chooses the message. An undefined message or
// `isForCaller` isn't checked: spreading it adds nothing to the expected object.
test.each([
  [{ code: 401, msg: 'NOUSER' }, 200, 'Geçersiz kullanıcı ismi ya da şifre!', undefined],
  [{ code: '401', msg: 'TWOFACTORCODE_ERROR' }, 200, 'Lütfen 2 adımlı güvenlik kodunu giriniz!', true],
  [{ code: 202, errors: ['x'] }, 200, undefined, true],
  [undefined, 502, 'Sunucuya erişilemiyor!', undefined],
  [undefined, 404, 'Üye kodu hatalı!', undefined],
  [undefined, 200, 'Genel hata.', undefined],
])('the reply %j with status %i says "%s"', (reply, status, message, isForCaller) =>
  expect(interpretReply(reply as never, status, 'x', false)).toMatchObject({
    ...(message && { message }),
    ...(isForCaller && { isForCaller }),
  }),
);

test('a call that only reads shows no upload progress', async () => {
  // Starts at 1, so that undefined at the end proves `answer` ran and found no progress.
  let share: number | undefined = 1;
  answer = () => {
    share = uploadProgress.get();
    return { body: { code: 200, result: [] } };
  };
  const asked = await webservice.call('sis_sohbet_listele', { params: 'x'.repeat(200_000) });
  expect([asked.state, share]).toEqual(['done', undefined]);
});

// A single record becomes a list of one. Within a record `hesaplar`, which holds a `_key`, is
// wrapped in the same way, while `bakiyeler`, which has none, stays an object. An object that is
// neither empty nor a record can't be read as rows and gives undefined.
test.each<[comes: unknown, read: unknown]>([
  [null, []],
  ['', []],
  [{}, []],
  [{ _key: 5, kod: 'A' }, [{ _key: 5, kod: 'A' }]],
  [[{ _key: 5, m_kalemler: '' }], [{ _key: 5, m_kalemler: [] }]],
  [
    [{ _key: 5, hesaplar: { _key: 7 }, bakiyeler: { TL: 1 } }],
    [{ _key: 5, hesaplar: [{ _key: 7 }], bakiyeler: { TL: 1 } }],
  ],
  [{ code: 'yok' }, undefined],
])('a list that comes as %j is read', async (result, rows) => {
  answer = () => ({ body: { code: 200, result } });
  expect(rowsOf(await list())).toEqual(rows);
});

test.each([
  'sis_takvim_girdi_hatirla',
  'sis_parametreler_getir',
  'tsifm_barkod_islem',
  'ote_rezervasyonkarti_bakiye_ozet',
  'sis_chatekran_guncelle',
])('an empty list is one, too, where %s brings it', async method => {
  answer = () => ({ body: { code: 200, result: '' } });
  expect(resultOf(await webservice.call(method))).toEqual([]);
});

test('a record’s lists are lists, however they come, and its other fields stay as they are', async () => {
  // `infofields` and `value` come in the same form, yet only the first becomes a list, so the form
  // of a value alone doesn't decide.
  const page = {
    pagename: 'Satırlar',
    subpages: {},
    alanlar: { fieldname: 'kod', infofields: '', value: '' },
  };
  const siparisnotulistesi = { _key: 5 };
  answer = () => ({
    body: { code: 200, result: { notlar: '', m_kalemler: { m_seriler: null }, siparisnotulistesi, page } },
  });
  expect(resultOf(await webservice.call('scf_fatura_getir'))).toEqual({
    notlar: '',
    m_kalemler: [{ m_seriler: [] }],
    siparisnotulistesi: [{ _key: 5 }],
    page: { ...page, subpages: [], alanlar: [{ fieldname: 'kod', infofields: [], value: '' }] },
  });
});

test.each([202, 409])('a refusal with code %i is told once: here, or by who asked', async code => {
  answer = () => ({ body: { code, msg: 'Kayıt kullanılıyor.' } });
  // The three calls share one panel, so it is cleared before each and they run one after another.
  const told = async (options?: object) => {
    infoPanel.updatePanel('');
    await webservice.call('scf_marka_sil', { key: 5 }, options);
    return panel();
  };
  expect([await told(), await told({ callerShowsRefusal: true }), await told({ silent: true })]).toEqual([
    'Kayıt kullanılıyor.',
    '',
    '',
  ]);
});

test('a call refused because the login has ended is repeated in a new login, without a message', async () => {
  forgetful(() => letIn);
  // All three are dropped at about the same time and share one login. The save counts twice: once
  // with the old session and once with the new.
  const outcomes = await Promise.all([list(), save(), owed()]);
  expect(outcomes.map(o => o.state)).toEqual(['done', 'done', 'done']);
  expect([count('login'), count('scf_marka_ekle')]).toEqual([1, 2]);
  expect([data.session_id, panel()]).toEqual(['new', '']);
});

test('a call with onlyInThisLogin isn’t repeated in a new login', async () => {
  forgetful(() => letIn);
  // The server would accept a repeat, so the count of 1 below shows that none was sent.
  const outcome = await webservice.call('tsifm_kayit_islem', {}, { onlyInThisLogin: true });
  expect(outcome).toMatchObject({ state: 'refused', isLoginLost: true });
  expect(count('tsifm_kayit_islem')).toBe(1);
});

test('a call is repeated only once if the server ends every login', async () => {
  // Each login succeeds with another session id, but every other call is still dropped. Without a
  // limit, logging in and repeating would never end.
  answer = method => (method === 'login' ? { body: { code: 200, msg: `new${calls.length}` } } : dropped);
  expect(await list()).toMatchObject({ state: 'refused' });
  expect(count('scf_marka_listele')).toBe(2);
});

test('a wrong password is sent only once, then the user is asked for the right one', async () => {
  forgetful(() => ({ body: { code: 401, msg: 'NOUSER' } }));
  const before = connection.get();
  await webservice.pingWs();
  const wanted = () => connection.get().missingCredential;
  expect(wanted()).toBe('password');
  // Takes the question away unanswered. The next ping must neither ask again nor send the refused
  // password a second time.
  connection.set(before);
  await webservice.pingWs();
  expect(wanted()).toBeUndefined();
  // Unlike the ping, a save brings the question back and waits for the answer, still without
  // another login.
  const saved = save();
  await until(() => wanted() === 'password');
  expect(count('login')).toBe(1);
  forgetful(() => letIn);
  expect(await webservice.reloginWith({ password: 'yeni' })).toBe(true);
  expect(data.datalogin.password).toBe('yeni');
  connection.change({ missingCredential: undefined });
  expect(await saved).toMatchObject({ state: 'done' });
});

test('silent calls show no notice while a new login is being made', async () => {
  let release = () => {};
  forgetful(() => new Promise(resolve => (release = () => resolve(letIn))));
  const quiet = webservice.call('sis_takvim_girdi_hatirla', {}, { silent: true });
  while (!count('login')) await new Promise(setImmediate);
  expect(connection.get().autoLogin).toBe(false);
  // This call isn't silent. It joins the login already under way and turns the notice on.
  const waiting = save();
  while (!count('scf_marka_ekle')) await new Promise(setImmediate);
  // The count rises when the request goes out, so one more turn is needed for its refusal to be
  // handled.
  await new Promise(setImmediate);
  expect(connection.get().autoLogin).toBe(true);
  release();
  expect([(await quiet).state, (await waiting).state]).toEqual(['done', 'done']);
  expect(connection.get().autoLogin).toBe(false);
});

test('calls don’t wait longer than 30 seconds for a new login, which still counts if it comes later', async () => {
  let release = () => {};
  forgetful(() => new Promise(resolve => (release = () => resolve(letIn))));
  const waiting = save();
  while (!count('login')) await new Promise(setImmediate);
  expect(connection.get().autoLogin).toBe(true);
  // Ends the waiting at once instead of letting 30 seconds pass.
  webservice.stopWaitingForRelogin();
  expect(await waiting).toMatchObject({
    state: 'refused',
    reasons: [expect.stringContaining('yenilenemedi')],
  });
  expect(connection.get().autoLogin).toBe(false);
  // The late answer still brings the new session, so the list below needs no second login.
  release();
  expect(await list()).toMatchObject({ state: 'done' });
  expect(count('login')).toBe(1);
});

test('after a login without an answer the next one ends it', async () => {
  const disconnects: boolean[] = [];
  answer = (method, args) => {
    if (method !== 'login') return args.session_id === 'old' ? dropped : { body: { code: 200 } };
    // The first login's answer is lost, so it may have opened a session or not. The second
    // therefore asks the server to disconnect the same user.
    disconnects.push(args.disconnect_same_user);
    return disconnects.length === 1 ? 'cut' : letIn;
  };
  await webservice.pingWs();
  await webservice.pingWs();
  expect(disconnects).toEqual([false, true]);
});

test('a new login counts although the calls right after it are refused', async () => {
  answer = method => (method === 'login' ? letIn : dropped);
  expect(await webservice.autoLogin()).toBe(true);
});

test('a logout after the login has ended makes no new login', async () => {
  forgetful(() => letIn);
  // The server answers this with INVALID_SESSION, which makes an ordinary call log in again.
  await webservice.call(methods.logout, withoutCompany);
  expect(count('login')).toBe(0);
});

// Code 200 alone isn't enough. The first result holds no rows and the second reply no session id,
// so the outcome is 'unknown' rather than 'done'.
test.each([
  ['a list without rows', list, { result: { hata: 'yok' } }],
  ['a login without a session', () => sendLogin(false), { msg: null }],
])('%s is no success', async (_, call, reply) => {
  answer = () => ({ body: { code: 200, ...reply } });
  expect(await call()).toEqual({ state: 'unknown' });
  expect(panel()).toBe('Sunucunun yanıtı anlaşılamadı.');
});

test('a refusal without a text has a reason to show', async () => {
  answer = () => ({ status: 401, body: { code: 401, msg: null } });
  expect(await list()).toMatchObject({ reasons: ['Sunucunun yanıtı anlaşılamadı.'] });
});

test('if somebody else has taken over the login, it ends here', async () => {
  const takenOver = jest.spyOn(loginEvents, 'onTakenOver').mockImplementation(() => {});
  // The list only learns that its session is invalid. That somebody else is connected comes out in
  // the login that follows.
  answer = method => ({
    body: { code: 401, msg: method === 'login' ? 'ALREADY_CONNECTED' : 'INVALID_SESSION' },
  });
  await list();
  expect(takenOver).toHaveBeenCalledTimes(1);
  expect(panel()).toBe('Aynı kullanıcı adıyla başka bir kişi sisteme giriş yaptı.');
});

test('a login is taken back only if the user wants it; calls wait for his decision', async () => {
  connection.change({ isTakenOver: true });
  answer = (method, args) => (method !== 'login' && args.session_id === 'old' ? dropped : letIn);
  const saved = save();
  await until(() => count('scf_marka_ekle') === 1);
  // Gives a login that mustn't happen the time to show up before the count is checked.
  await new Promise(setImmediate);
  expect(count('login')).toBe(0);
  connection.change({ isTakenOver: false });
  // This login also releases the save that has been waiting since the start.
  expect(await webservice.takeLoginBack()).toBe(true);
  expect(await saved).toMatchObject({ state: 'done' });
});

test('a new login that needs a two-factor code asks for it and keeps the user’s data', async () => {
  answer = method => ({
    body: { code: 401, msg: method === 'login' ? 'TWOFACTORCODE_ERROR' : 'INVALID_SESSION' },
  });
  // Not awaited yet: the call stays open until the question is answered or left.
  const listed = list();
  await until(() => connection.get().missingCredential === 'code');
  expect(connection.get().autoLogin).toBe(false);
  // He leaves the question.
  connection.change({ missingCredential: undefined });
  expect(await listed).toMatchObject({ state: 'refused', isLoginLost: true });
  expect([data.session_id, count('login')]).toEqual(['old', 1]);
});

test('a call is refused with a reason if no new login can be made', async () => {
  // Only the login is cut. The list itself was answered, so it is 'refused' and not 'unknown' as
  // in the next test.
  answer = method => (method === 'login' ? 'cut' : { body: { code: 401, msg: 'INVALID_SESSION' } });
  const outcome = await list();
  expect(outcome).toMatchObject({ state: 'refused', reasons: [expect.stringContaining('yenilenemedi')] });
  expect(panel()).toBe('Sunucuya erişilemiyor!');
});

test('a lost connection ends the call at once with a message and the outcome unknown', async () => {
  answer = () => 'cut';
  // The request may have arrived before the connection broke, so nobody can say whether it was
  // carried out.
  expect(await list()).toEqual({ state: 'unknown' });
  expect(panel()).toBe('Sunucuya erişilemiyor!');
});

test.each([
  ['cut' as const, 'TypeError: Network request failed'],
  [{ status: 503, body: '<html>Bakımdayız</html>' }, '503, HTML'],
  [{ status: 502, body: '' }, '502'],
])('the log says of %j where and why, and nothing that was sent or answered', async (reply, cause) => {
  answer = () => reply;
  infoPanel.removeLogs();
  await webservice.call('login', { password: data.datalogin.password });
  const log = infoPanel.state.get().logList.map(({ msg }) => msg);
  // The "$" makes the cause the end of the entry, so nothing from the reply can follow it. The
  // next check searches the whole log for the password and the page's text.
  expect(log).toContainEqual(expect.stringMatching(new RegExp(`http://127.0.0.1:1/: ${cause}$`)));
  expect(log.join()).not.toMatch(/gizli|Bakım/);
});

test('the message of a failed call disappears when the same call succeeds, other messages stay', async () => {
  const words: string[] = [];
  const then = async (reply: Reply, call = list) => {
    answer = () => reply;
    await call();
    words.push(panel());
  };
  const fine = { body: { code: 200, result: [] } };
  await then({ body: { code: 501, msg: 'Kilitli' } });
  await then(fine, save);
  await then(fine);
  // A list that was cut off loses its message as soon as the save succeeds. The other way round it
  // stays: after the save is cut off, a successful list leaves the message, and only the save
  // itself removes it.
  await then('cut');
  await then(fine, save);
  await then('cut', save);
  await then(fine);
  await then(fine, save);
  await then('cut');
  // The bar now shows something else, so the list's success must not clear it.
  infoPanel.updatePanel('Barkod bulunamadı');
  await then(fine);
  const lost = 'Sunucuya erişilemiyor!';
  expect(words).toEqual(['Kilitli', 'Kilitli', '', lost, '', lost, lost, '', lost, 'Barkod bulunamadı']);
});

test('a refused call returns the server’s reasons', async () => {
  // The reasons come nested and with an empty entry; the result is a flat list without it.
  answer = () => ({ body: { code: 202, errors: [['Marka kullanımda'], ''], msg: '' } });
  expect(await list()).toMatchObject({
    state: 'refused',
    reasons: ['Marka kullanımda'],
  });
});

test('a list without a result has no rows', async () => {
  for (const result of ['', null, undefined, []]) {
    answer = () => ({ body: { code: 200, result } });
    expect(rowsOf(await list())).toEqual([]);
  }
});

test('a reply that comes after the logout is ignored', async () => {
  let release = () => {};
  answer = () =>
    new Promise(resolve => (release = () => resolve({ body: { code: 200, result: ['gizli'] } })));
  const late = list();
  // The request has to be out before the logout, or there would be no late reply to ignore.
  while (!calls.length) await Promise.resolve();
  data.setLogoutDefaultObject();
  release();
  expect(await late).toEqual({ state: 'unknown' });
  expect(data.datalogin.password).toBe('');
});

test('a failed ping shows the lost connection once, and the next call pings again at once', async () => {
  answer = () => 'cut';
  await webservice.pingWs();
  await webservice.pingWs();
  // Forgets the two failed pings, so that only what the saves cause is counted.
  calls = [];
  const tries = [save(), save()];
  // Both saves share a single ping and are not sent themselves. `unsent` tells the caller so,
  // which 'unknown' alone would leave open.
  expect(await Promise.all(tries)).toEqual(Array(2).fill({ state: 'unknown', unsent: true }));
  expect(calls).toEqual(['sis_ping']);
  expect(panel()).toBe('Bağlantı yok!');
  answer = () => ({ body: { code: 200 } });
  expect(await webservice.call(methods.dovizListele)).toMatchObject({ state: 'done' });
});

test('missing rights to see currency rates show no message', async () => {
  infoPanel.updatePanel('Kayıt eklendi.', 'Success');
  answer = () => ({ body: { code: 202, errors: ['Yetkiniz yok'] } });
  // A refusal counts as loaded, too: the result is true although no rates came.
  expect(await dailyRates.ensureLoaded()).toBe(true);
  expect(panel()).toBe('Kayıt eklendi.');
});

test('a call that waits for the connection isn’t sent after another user has logged in', async () => {
  connection.change({ connectionLostFlag: true });
  let ping = () => {};
  answer = method =>
    method === 'sis_ping'
      ? new Promise(resolve => (ping = () => resolve({ body: { code: 200 } })))
      : { body: { code: 200 } };
  // With the connection marked as lost, the save pings first. Holding that ping back leaves time
  // to change the user in between.
  const waits = save();
  while (!calls.length) await Promise.resolve();
  data.setLogoutDefaultObject();
  data.session_id = 'another';
  ping();
  expect(await waits).toEqual({ state: 'unknown', unsent: true });
  expect(calls).toEqual(['sis_ping']);
});

test('silent calls show no message without a network', async () => {
  jest.useFakeTimers();
  mockIsOn = false;
  infoPanel.updatePanel('Tahsilat kaydedilmedi', 'Error');
  expect(await webservice.call('scf_marka_listele', listArguments(), { silent: true })).toMatchObject({
    unsent: true,
  });
  expect(panel()).toBe('Tahsilat kaydedilmedi');
  // The same call without `silent` does show the message, so it was the option that kept the panel
  // unchanged above.
  await list();
  expect(panel()).toContain('İnternet');
  // `beforeEach` doesn't reset this variable, so it is set back here.
  mockIsOn = true;
  jest.useRealTimers();
});
