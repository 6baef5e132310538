/** @jest-environment node */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readJson, writeJson } from './json.ts';
import { nodeFetch as fetch } from './nodeFetch.ts';
import { startServer } from './server.ts';
import { parametersOf } from './system/parameters.ts';

/**
 * Taken from `startServer` itself, so a member added to its returned object can be used here
 * without a second declaration.
 */
type Server = Awaited<ReturnType<typeof startServer>>;
let server: Server;
/**
 * `call` reads this at each call, so a test that assigns it acts as another login from then on;
 * `beforeEach` replaces it again.
 */
let session: string;

/**
 * The method name is the only member of the body, because the server takes the first entry as the
 * call. `writeJson` is needed as keys can be bigint, on which `JSON.stringify` throws.
 */
const post = (method: string, args: Record<string, unknown>) =>
  fetch(`${server.url}/api/v3/scf/json`, { method: 'POST', body: writeJson({ [method]: args }) });
/**
 * `args` is spread last, so a test can replace the session, company or period of a single call.
 */
const call = async (method: string, args: Record<string, unknown> = {}) =>
  readJson(await (await post(method, { session_id: session, firma_kodu: 1, donem_kodu: 2, ...args })).text());
/**
 * Unless `more` says otherwise, the password equals the user name exactly as typed, including its
 * case.
 */
const login = async (username: string, more: Record<string, unknown> = {}) =>
  readJson(await (await post('login', { username, password: username, ...more })).text());

// One server serves all tests, and its records outlive the test that made them. Hence tests
// compare with a state read before, or search for codes and names of their own.
beforeAll(async () => {
  server = await startServer();
});
beforeEach(async () => {
  // Comes before the login, which a fault left over from the former test could otherwise hit.
  server.set({ clearSettings: true });
  session = (await login('demo')).msg;
});
// Fails any test in which the server met a method or field it doesn't know, even if the test
// ignored the reply.
afterEach(() => expect(server.unknownNames()).toEqual([]));
afterAll(() => server.close());

const marka = async (kod: string) =>
  (await call('scf_marka_ekle', { kart: { kod, marka: kod } })).key as bigint;

// Each row holds the user, what differs from a plain login with the name as password, and the
// expected `msg`. So 'eski' is refused although nothing differs, and 'muhasebe' once without a
// code and once with a wrong one.
test.each([
  ['demo', { password: 'yanlış' }, 'NOUSER'],
  ['eski', {}, 'PSWD_WRONG'],
  ['muhasebe', {}, 'TWOFACTORCODE_ERROR'],
  ['muhasebe', { params: { twoFactorCode: '1' } }, 'FAILED_TWOFACTORCODE'],
])('login of %s with %j is refused: %s', async (user, more, msg) => {
  expect(await login(user, more)).toMatchObject({ code: '401', msg });
});

// The password has to be given here: by default `login` would send it in capitals too.
test('a two-factor login works with its code, whatever the case of the name', async () => {
  expect(
    (await login('MUHASEBE', { password: 'muhasebe', params: { twoFactorCode: '123456' } })).msg,
  ).toHaveLength(32);
});

test('keys are exact: neighbours beyond 2^53 are two records', async () => {
  // The array awaits one insertion after the other, so the second key is the next one after the
  // first.
  const [first, second] = [await marka('T1'), await marka('T2')];
  expect(second - first).toBe(1n);
  // As doubles both keys round to the same number, as 2^53 + 1 becomes 2^53. A key that passed
  // through a number anywhere would thus name the wrong record.
  expect(Number(first)).toBe(Number(second));
  expect((await call('scf_marka_getir', { key: first })).result.kod).toBe('T1');
  // A key may also be sent as text, and for deletion as a list.
  expect((await call('scf_marka_getir', { key: String(second) })).result.kod).toBe('T2');
  await call('scf_marka_sil', { key: [first] });
  expect(await call('scf_marka_getir', { key: first })).toMatchObject({ msg: 'Kayıt bulunamadı.' });
  expect((await call('scf_marka_getir', { key: second })).result.kod).toBe('T2');
});

test('what a guest pays by card when he leaves isn’t in the cash box', async () => {
  // The payments below name cash box 4142, so the first row listed has to be that one for the
  // difference to show.
  const balance = async () => Number((await call('scf_kasakart_listele', { limit: 1 })).result[0].bakiye);
  const filters = [{ field: 'rezno', operator: '=', value: '10022' }];
  const [{ _key }] = (await call('ote_rezervasyonkarti_listele', { filters })).result;
  const pays = (plan: number, yereltutar: string) => ({
    _key_scf_kasa: 4142,
    _key_scf_odeme_plani: plan,
    fisturu: 'OTAH',
    odemeturu: 'E',
    tutar: yereltutar,
    yereltutar,
    dovizkuru: '1',
  });
  const before = await balance();
  await call('ote_cout_yap', { kart: { _key, __hareketler: [pays(3829, '100'), pays(3840, '80')] } });
  // Of the 100 and 80 paid under two plans only the 80 arrives. The difference is compared because
  // the opening balance depends on the data, and loosely because it is a subtraction of
  // floating-point numbers.
  expect((await balance()) - before).toBeCloseTo(80);
});

test('an update is a patch, also for lines', async () => {
  // The account must have exactly three addresses, as the list expected at the end has no place
  // for a fourth.
  const [row] = (await call('scf_carikart_listele', { limit: 1, offset: 3 })).result;
  const before = (await call('scf_carikart_getir', { key: row._key })).result;
  const [first, second, third] = before.m_adresler;
  // A null leaves the line at its position alone, a line with `_key` changes only the fields
  // given, and `_key: 0` adds one. Lines vanish only by `m_silinecek_adresler`: the third does,
  // whereas the empty `m_yetkililer` removes nobody.
  const kart = {
    _key: row._key,
    m_adresler: [null, { _key: second._key, adres1: 'Yeni Mah.' }, null, { _key: 0, adresadi: 'Yazlık' }],
    m_silinecek_adresler: [third._key],
    m_yetkililer: [],
  };
  expect(await call('scf_carikart_guncelle', { kart })).toMatchObject({ key: row._key });
  const after = (await call('scf_carikart_getir', { key: row._key })).result;
  expect(after.unvan).toBe(before.unvan);
  expect(after.m_yetkililer).toEqual(before.m_yetkililer);
  expect(after.m_adresler).toEqual([
    first,
    { ...second, adres1: 'Yeni Mah.' },
    expect.objectContaining({ adresadi: 'Yazlık' }),
  ]);
});

test('a record read and saved unchanged comes back equal', async () => {
  for (const table of ['scf_carikart', 'scf_stokkart', 'scf_marka', 'scf_carihesap_fisi', 'sis_ozelkod']) {
    const [{ _key }] = (await call(`${table}_listele`, { limit: 1, offset: 1 })).result;
    const { result: before } = await call(`${table}_getir`, { key: _key });
    await call(`${table}_guncelle`, { kart: before });
    // `_date` is dropped from the second reading only, so the rows chosen must have none before
    // they are saved.
    const { _date, ...after } = (await call(`${table}_getir`, { key: _key })).result;
    expect(after).toEqual(before);
  }
});

test('refuses what would break the company, and then stores nothing', async () => {
  const [account] = (await call('scf_carikart_listele', { limit: 1, offset: 1 })).result;
  // This `code` is a number, unlike the text '401' of a refused login, and the matcher tells them
  // apart.
  expect(await call('scf_carikart_sil', { key: account._key })).toMatchObject({
    code: 202,
    errors: [expect.any(String)],
  });
  const twice = { kart: { carikartkodu: account.carikartkodu, unvan: 'Bir daha' } };
  expect((await call('scf_carikart_ekle', twice)).errors).toEqual([
    expect.stringContaining(account.carikartkodu),
  ]);
  const found = await call('scf_carikart_listele', {
    filters: [{ field: 'unvan', operator: '=', value: 'Bir daha' }],
  });
  expect(found.result).toEqual([]);
});

test('what the server does not know is loud', async () => {
  expect(await call('scf_yok_getir')).toMatchObject({ msg: expect.stringContaining('scf_yok_getir') });
  await call('scf_marka_listele', { filters: [{ field: 'renk', operator: '=', value: 'x' }] });
  // Names are listed in the order in which the server met them.
  expect(server.unknownNames()).toEqual(['method scf_yok_getir', 'field renk']);
  // Without this, `afterEach` would fail the test for the names it provoked on purpose.
  server.set({ clearSettings: true });
});

test('done, then cut: the work is done although no answer comes', async () => {
  // Without `times` the fault hits one call, so the search that follows is answered normally.
  server.set({ fault: { kind: 'cut', method: 'scf_marka_ekle' } });
  await expect(call('scf_marka_ekle', { kart: { kod: 'KESIK', marka: 'Kesik' } })).rejects.toThrow();
  const found = await call('scf_marka_listele', {
    filters: [{ field: 'kod', operator: '=', value: 'KESIK' }],
  });
  expect(found.result).toHaveLength(1);
  // The log holds 'cut' in place of the reply's code. The array must match in length too, which
  // proves that the work was done once.
  expect(server.calls('scf_marka_ekle')).toMatchObject([{ code: 'cut', user: 'demo' }]);
});

// Each row pairs a setting with part of the refusal. For a method, the pattern is shortened from
// its end until some method begins like it: 'scf_markalar_*' gets down to 'scf_marka', whose
// methods are then named.
test.each<[settings: object, named: string]>([
  [{ fualt: { kind: 'cut' } }, '"fualt". There are: clearSettings, parameters, clock'],
  [{ fault: { kind: 'timeout' } }, '"timeout". There are: slow, silent'],
  [{ fault: { kind: 'cut', methode: 'login' } }, '"methode". There are: method, field'],
  [
    { fault: { kind: 'cut', method: 'scf_marka_kaydet' } },
    '"scf_marka_kaydet". There are: scf_marka_listele',
  ],
  [{ fault: { kind: 'cut', method: 'scf_markalar_*' } }, '"scf_markalar_*". There are: scf_marka_listele'],
  [{ logins: 'gone' }, '"gone". There are: lost, taken'],
  [{ replyVariants: ['number'] }, '"number". There are: lists, rows'],
])('a misspelt setting is refused with what there is: %j', async (settings, named) => {
  const answer = await fetch(`${server.url}/demo`, { method: 'POST', body: JSON.stringify(settings) });
  expect([answer.status, await answer.text()]).toEqual([400, expect.stringContaining(named)]);
  // Names are checked before a fault is stored, so a refused one never waits for a call.
  expect(server.faults()).toEqual([]);
});

test('logins get lost and are taken over', async () => {
  server.set({ logins: 'lost' });
  expect(await call('sis_ping')).toMatchObject({ msg: 'INVALID_SESSION' });
  // Has to come before 'taken', which refuses the next new login.
  session = (await login('demo')).msg;
  server.set({ logins: 'taken' });
  expect(await login('demo')).toMatchObject({ msg: 'ALREADY_CONNECTED' });
});

test('what one test switches on is off for the next one', () => {
  server.set({ parameters: { 'sis.yeni': 'E' } });
  server.set({ clearSettings: true });
  // The name is in an array because jest would read the plain string 'sis.yeni' as a path, `yeni`
  // inside `sis`. The parameters can be read directly since the server runs in this process.
  expect(parametersOf({ company: 1 })).not.toHaveProperty(['sis.yeni']);
});

test('a browser may call from another address', async () => {
  // OPTIONS gets an empty answer and GET the control page, so both ways out are checked for the
  // header.
  for (const method of ['OPTIONS', 'GET'])
    expect((await fetch(server.url, { method })).headers.get('access-control-allow-origin')).toBe('*');
});

test('a key of another table names nothing', async () => {
  const [account] = (await call('scf_carikart_listele', { limit: 1 })).result;
  const before = (await call('scf_marka_listele')).result;
  expect(await call('scf_marka_sil', { key: account._key })).toMatchObject({ msg: 'Kayıt bulunamadı.' });
  expect((await call('scf_marka_listele')).result).toEqual(before);
});

test('roles are refused calls and miss rights', async () => {
  session = (await login('satis')).msg;
  expect(await call('scf_marka_sil', { key: 1 })).toMatchObject({ msg: 'INSUFFICIENT_PRIVILEGES' });
  const rights: string[] = (await call('sis_firma_yetki_listesi_getir')).result;
  expect(rights).toContain('1.scf.scf2190.02');
  expect(rights).not.toContain('1.scf.scf2190.04');
});

// Node reads the files as they are: an import that only jest and the compiler can follow stops `npm start`.
test('starts by itself, without jest', async () => {
  // Port 0 takes any free port, so a demo server already running is not in the way.
  const started = spawn('node_modules/.bin/node', ['demo-server/server.ts', '--port', '0']);
  let output = '';
  started.stdout.on('data', text => {
    output += text;
    // The server would run on forever, so its first output ends it; if it fails to start, it exits
    // by itself.
    started.kill();
  });
  started.stderr.on('data', text => {
    output += text;
  });
  await once(started, 'exit');
  // Both streams are collected in one text that must begin with the address, so an error or
  // warning printed earlier fails the test and is shown.
  expect(output).toMatch(/^Demo server: http/);
}, 30_000);
