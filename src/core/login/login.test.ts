/*
 * Plays logins from the form to the menu against a faked `fetch`, on a fake clock. A test usually
 * installs a server that answers at once, late or never, then calls `enter`, which starts a login,
 * moves the clock and reports the step reached or that the login still waits. The login's own
 * module state and the stored choice outlive a test, so the hooks reset the user's data, store the
 * company anew and give up whatever is unfinished.
 */
import * as Updates from 'expo-updates';
import { data } from '../data';
import { infoPanel } from '../infoPanel';
import { parseJson, toJson } from '../json';
import { methods } from '../methods';
import { rememberChoice, rememberedChoice } from './chosenCompany';
import { openCompany } from './companies';
import { cancelLogin, contactServer, login } from './login';
import { logout } from './logout';

jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  isHasNetwork: async () => true,
}));
// By default there is no update, so a login passes `updateApp` without a restart. The update test
// overrides single calls with the `Once` variants.
jest.mock('expo-updates', () => ({
  isEnabled: true,
  setUpdateRequestHeadersOverride: jest.fn(),
  checkForUpdateAsync: jest.fn(async () => ({ isAvailable: false })),
  fetchUpdateAsync: async () => ({}),
  reloadAsync: jest.fn(async () => {}),
}));

const dictionary = { sis00250: 'Çıkmak istiyor musunuz?' };

describe('the way in', () => {
  const period = { _key: 5, donemkodu: 1, baslangictarihi: '2026-01-01', bitistarihi: '2026-12-31' };
  // The null entries check that gaps in the server's lists don't stop a company from opening. The
  // period's end has a time here but not in `period`; the first test expects the bare date.
  const companies = [
    {
      firmakodu: 3,
      firmaadi: 'Ege',
      ontanimlifirmakodu: 3,
      donemler: [{ ...period, bitistarihi: '2026-12-31 00:00:00.00' }, null],
      subeler: [null, { _key: 1, subeadi: 'Merkez', depolar: [null] }],
      ontanimliyetkikodlari: [null],
    },
    null,
  ];
  const replies: Record<string, unknown> = {
    login: { code: 200, msg: 'S1', result: {} },
    [methods.firmaDonem]: { code: 200, msg: 'server', result: companies },
    sis_parametreler_getir: { code: 200, result: [null] },
    sis_firma_yetki_listesi_getir: { code: 200, result: [] },
    sis_mobile_menu_getir: { code: 200, result: [] },
    [methods.ceviri]: { code: 200, msg: '', result: dictionary },
  };
  const form = { uye_kodu: 'ege', user_name: 'ayse', password: 'x', remember: false, disconnect: false };
  const never = () => new Promise(() => {});

  /** Everything else is never answered. */
  function answering(more: Record<string, unknown>) {
    global.fetch = jest.fn((_url: string, init?: { body?: string; signal?: AbortSignal }) => {
      if (!init?.body) return Promise.resolve({});
      // The first key of the body is the method's name. Passing undefined for a method in `more`
      // takes away its default reply, so that it stays unanswered.
      const reply = { ...replies, ...more }[Object.keys(parseJson(init.body) as object)[0]!];
      if (reply) return Promise.resolve({ status: 200, text: async () => toJson(reply) });
      // An unanswered call ends only when its own time limit aborts it, as with a silent server.
      // Without the abort a caller could wait forever.
      return Promise.race([
        never(),
        new Promise((_, reject) => init.signal?.addEventListener('abort', () => reject(new Error()))),
      ]);
    }) as never;
  }
  const remember = () => rememberChoice(companies[0] as never, period as never);
  const enter = async (ms: number, uye_kodu = form.uye_kodu) => {
    const step = login({ ...form, uye_kodu });
    await jest.advanceTimersByTimeAsync(ms);
    // The race doesn't wait for the login: `step` comes first and wins if it has settled by now,
    // otherwise the result is "waits".
    return Promise.race([step, Promise.resolve('waits')]);
  };

  beforeEach(async () => {
    data.setLogoutDefaultObject();
    // Has to be set before `remember`, because the remembered company belongs to the user named
    // here.
    data.datalogin = { ...form, twoFactorCode: undefined };
    await remember();
    jest.useFakeTimers();
  });
  afterEach(() => {
    // Makes answers still on their way count as outdated and drops an opened login. Otherwise the
    // next test's `login` would continue with it instead of sending its own.
    cancelLogin();
    jest.useRealTimers();
  });

  test('nothing that nobody waits for holds it up: member info, user list and rates may stay silent', async () => {
    answering({});
    // The client proof has a few seconds.
    expect(await enter(5000)).toBe('menu');
    expect([data.firma_adi, data.donem_bitis_tarihi]).toEqual(['Ege', '2026-12-31']);
  });

  test('whoever chooses the same company again goes on with its currencies', async () => {
    answering({ [methods.dovizKurlari]: { code: 200, result: [{ _key: 9, adi: 'GBP' }] } });
    await enter(5000);
    const rows = companies.slice(0, 1) as never[];
    const again = openCompany(rows[0]!, period as never, () => false);
    await jest.advanceTimersByTimeAsync(100);
    expect(await again).toBeUndefined();
    expect(data.dovizKurList).toContainEqual({ _key: 9, adi: 'GBP' });
  });

  test('on a day without rates the currencies still have their names', async () => {
    answering({
      [methods.dovizKurlari]: { code: 200, result: [] },
      [methods.dovizListele]: { code: 200, result: [{ _key: 9, adi: 'GBP' }] },
    });
    // The rates come back empty, so the GBP expected below can only stem from the reply to
    // `dovizListele`.
    await enter(5000);
    await jest.advanceTimersByTimeAsync(100);
    expect(data.dovizKurList).toContainEqual({ _key: 9, adi: 'GBP' });
  });

  /** A server that lets a user in once; what it says of it takes `ms`. */
  function lettingInOnce(ms: number) {
    // `open` holds the id of the one session the server allows; empty means that nobody is logged
    // in.
    const server = { open: '' };
    let serial = 0;
    const answer = async (method: string, session_id: unknown): Promise<unknown> => {
      // Only the id that is open now can be closed. A late logout for S1 leaves S2 alone.
      if (method === methods.logout && session_id === server.open) server.open = '';
      if (method !== 'login') return replies[method] ?? { code: 200, msg: 'server', result: [] };
      if (server.open) return { code: 401, msg: 'ALREADY_CONNECTED' };
      const msg = `S${++serial}`;
      // The session is open before the answer leaves. A client that gives up during `ms` therefore
      // blocks the user with a session whose id it hasn't heard yet.
      server.open = msg;
      await new Promise(resolve => setTimeout(resolve, ms));
      return { code: 200, msg };
    };
    global.fetch = jest.fn(async (_url: string, init?: { body?: string }) => {
      if (!init?.body) return {};
      const asked = parseJson(init.body) as Record<string, { session_id?: string }>;
      const [method, args] = Object.entries(asked)[0]!;
      const reply = await answer(method, args.session_id);
      return { status: 200, text: async () => toJson(reply) };
    }) as never;
    return server;
  }

  test('who asks for the login again isn’t kept out by the first one, whose answer comes late', async () => {
    const server = lettingInOnce(3000);
    expect(await enter(1000)).toBe('waits');
    // S1 is open on the server since the first attempt, but its answer comes 2000 ms from now. The
    // second attempt gets in only once S1 has been ended.
    cancelLogin();
    expect(await enter(10_000)).toBe('menu');
    expect(server.open).toBe(data.session_id);
  });

  test('who was killed is let in again without a question, unless a colleague has his login', async () => {
    const server = lettingInOnce(0);
    // Clears the app's data without telling the server, so the session stays open there, as after
    // a crash.
    const killed = () => data.setLogoutDefaultObject();
    expect(await enter(1000)).toBe('menu');
    killed();
    expect(await enter(1000)).toBe('menu');
    expect(server.open).toBe(data.session_id);
    killed();
    // This id was never given to this app, so the app can't end the session by itself and has to
    // ask the user.
    server.open = 'colleague';
    expect(await enter(1000)).toBe('connected');
    expect(server.open).toBe('colleague');
  });

  test('who asks again for what belongs to his session isn’t logged in anew', async () => {
    answering({ [methods.firmaDonem]: undefined });
    expect(await enter(10_000)).toBe('waits');
    // The new list records what is sent from here on. The first login was accepted and waits for
    // its companies, so `login` skips `startLogin` and asks for the data again.
    const heard = answeringIn(100);
    expect(await enter(1000)).toBe('menu');
    expect(heard).not.toContain('login');
    expect(heard).not.toContain(methods.logout);
  });

  /** What the server hears, each answered after `ms`. */
  function answeringIn(ms: number, more: Record<string, unknown> = {}) {
    const heard: string[] = [];
    global.fetch = jest.fn(async (_url: string, init?: { body?: string }) => {
      const method = init?.body ? Object.keys(parseJson(init.body) as object)[0]! : 'contact';
      heard.push(method);
      await new Promise(resolve => setTimeout(resolve, ms));
      // Methods without a prepared reply succeed with an empty list here, whereas `answering`
      // leaves them silent.
      const reply = { ...replies, ...more }[method] ?? { code: 200, msg: 'server', result: [] };
      return { status: 200, text: async () => toJson(reply) };
    }) as never;
    return heard;
  }

  test('on a slow line the first contact may take its time, and four more answers lead to the menu', async () => {
    // `contactServer` skips a server that was the last one reached, which may be the usual one
    // from earlier tests. Another member code forces a real contact.
    data.datalogin.uye_kodu = 'slow';
    await remember();
    answeringIn(3000);
    const said = jest.spyOn(infoPanel, 'updatePanel');
    expect(await enter(2900, 'slow')).toBe('waits');
    expect(said).not.toHaveBeenCalled();
    await jest.advanceTimersByTimeAsync(100);
    cancelLogin();
    // Four replies in a row take 4 × 3000 = 12000 ms, which leaves 100 ms to spare. Contacting the
    // server again would make it 15000 ms and miss the menu.
    expect(await enter(12_100, 'slow')).toBe('menu');
  });

  test('a server that is looked for while its code is typed is neither waited for nor told of', async () => {
    // `mockClear` drops the calls that a spy from an earlier test may have recorded.
    const said = jest.spyOn(infoPanel, 'updatePanel').mockClear();
    global.fetch = jest.fn().mockRejectedValue(new TypeError('Network request failed'));
    await contactServer('typed');
    expect(said).not.toHaveBeenCalled();
    // This one hangs in a network that has gone.
    global.fetch = jest.fn(never) as never;
    // `canReachServer` makes a contact of its own besides this one, so the login gets its answer
    // after 100 ms although this one never settles.
    void contactServer('typed');
    answeringIn(100, { login: { code: 401, msg: 'NOUSER' } });
    expect(await enter(300, 'typed')).toBe('failed');
    // Comparing the whole list proves that the refused login is the sole message, with none about
    // the contacts.
    expect(said.mock.calls).toEqual([['Geçersiz kullanıcı ismi ya da şifre!', 'Warning']]);
  });

  test('who logs out is out at once, and the next login waits until the server knows', async () => {
    answeringIn(0);
    expect(await enter(100)).toBe('menu');
    const heard = answeringIn(2000);
    void logout();
    expect(data.session_id).toBe('');
    // Replacing `fetch` separates the requests: the logout is already in `heard`, and whatever the
    // next login sends lands in `before`.
    answeringIn(0);
    const before = (global.fetch as jest.Mock).mock;
    expect(await enter(1900)).toBe('waits');
    expect(heard).toEqual([methods.logout]);
    // After 1900 of the logout's 2000 ms nothing has been sent, since a login arriving before the
    // logout could be refused.
    expect(before.calls).toEqual([]);
    await jest.advanceTimersByTimeAsync(10_000);
    expect(data.session_id).toBe('S1');
    expect(heard).toEqual([methods.logout]);
    expect(before.calls.some(([, init]) => init?.body?.includes(methods.logout))).toBe(false);
  });

  test('an update closes the session before it restarts the app', async () => {
    jest.mocked(Updates.checkForUpdateAsync).mockResolvedValueOnce({ isAvailable: true } as never);
    // The keys cover both platforms but have no `versionCode`, so `isBuildAccepted` lets the login
    // pass and `updateApp` gets its key.
    const heard = answeringIn(10, {
      login: { code: 200, msg: 'S1', mobile_version_keys: { ios: 'live', android: 'live' } },
    });
    let closed = false;
    jest.mocked(Updates.reloadAsync).mockImplementationOnce(async () => {
      // Noted at the moment of the restart, so a logout sent afterwards wouldn't count.
      closed = heard.includes(methods.logout);
    });
    await enter(100);
    expect(Updates.reloadAsync).toHaveBeenCalled();
    expect(closed).toBe(true);
  });

  test.each([
    ['AYSE ', 3],
    ['ayşe', undefined],
  ])('after a login as "ayse" the company that is remembered for "%s" is %p', async (name, company) => {
    // The hook stored company 3 for "ayse". Capitals and a space at the end still find it, but "ş"
    // is a different letter and so a different user.
    data.datalogin.user_name = name;
    expect((await rememberedChoice())?.firmakodu).toBe(company);
  });

  test('a company list that couldn’t be read leaves the remembered company for the next try', async () => {
    answering({ [methods.firmaDonem]: { code: 500, msg: 'busy' } });
    expect(await enter(10_000)).toBe('company');
    expect(await rememberedChoice()).toMatchObject({ firmakodu: 3 });
    answering({
      [methods.firmaDonem]: { code: 200, msg: 'server', result: [{ ...companies[0], firmakodu: 4 }] },
    });
    expect(await enter(10_000)).toBe('company');
    expect(await rememberedChoice()).toBeUndefined();
    // Company 4 is the only one left, yet it must not be opened unasked: no company code and no
    // menu may be set.
    expect([data.firma_kodu, data.menu]).toEqual(['', undefined]);
  });

  test.each([
    ['sis_parametreler_getir', 'company', 'firmanın bilgileri okunamadı'],
    ['sis_firma_yetki_listesi_getir', 'company', 'firmanın bilgileri okunamadı'],
    ['sis_mobile_menu_getir', 'menu', 'sisteme bağlandı'],
  ])('without an answer to %s the login leads to the %s and says so', async (method, step, said) => {
    answering({ [method]: { code: 500, msg: 'busy' } });
    expect(await enter(10_000)).toBe(step);
    // `showGreeting` runs before the warning about the unread company, so the panel's last message
    // tells the two outcomes apart. A missing menu alone doesn't keep the company closed.
    expect(infoPanel.msg).toContain(said);
  });
});
