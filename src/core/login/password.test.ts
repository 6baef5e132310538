/*
 * Checks that `changePassword` finds out what became of a change whose answer is missing or
 * misleading. Each case puts the old password in `data`, replaces `fetch` with a server that
 * answers by method name, and then compares the returned result, the password kept in `data` and
 * the logins that were tried.
 */
import { data } from '../data';
import { infoPanel } from '../infoPanel';
import { parseJson, toJson } from '../json';
import { methods } from '../methods';
import { webservice } from '../webservice';
import { changePassword } from './password';

jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  isHasNetwork: async () => true,
}));

test.each([
  ['the new one opens the door', { code: 401, msg: 'ALREADY_CONNECTED' }, true, ''],
  ['it doesn’t', { code: 401, msg: 'NOUSER' }, false, 'Şifreniz değişmedi'],
  ['nobody knows', undefined, false, 'Şifreniz değişmiş olabilir'],
])('a changed password whose answer got lost is tried once: %s', async (_, reply, changed, said) => {
  Object.assign(data, {
    session_id: 'S1',
    datalogin: { ...data.datalogin, user_name: 'ayse', password: 'old' },
  });
  const asked: string[] = [];
  global.fetch = jest.fn(async (_url: string, init: { body: string }) => {
    // The body is an object with one key, the method's name, whose value holds the arguments.
    const [method, args] = Object.entries(parseJson(init.body) as Record<string, { password?: string }>)[0]!;
    asked.push(method === 'login' ? `login ${args.password}` : method);
    // The change gets no answer, and in the last case the login gets none either, so the result
    // stays unknown.
    if (method !== 'login' || !reply) throw new TypeError('Network request failed');
    return { status: 200, text: async () => toJson(reply) };
  }) as never;
  const texts = { parolaeski: 'old', parola: 'new', parolatekrar: 'new' };
  expect(await changePassword(texts)).toBe(changed);
  // Exactly one login: ALREADY_CONNECTED confirms the password without opening a session, so no
  // logout follows.
  expect(asked).toEqual([methods.parolaDegistir, 'login new']);
  expect(data.datalogin.password).toBe(changed ? 'new' : 'old');
  expect(infoPanel.msg).toContain(said);
});

test.each([
  ['has changed it the first time', 'new', true],
  ['was refused for another reason', 'old', false],
])('a change of the password that reached the server twice %s', async (_, valid, changed) => {
  Object.assign(data, {
    session_id: 'S1',
    datalogin: { ...data.datalogin, user_name: 'ayse', password: 'old' },
  });
  const wrong: string[] = [];
  global.fetch = jest.fn(async (_url: string, init: { body: string }) => {
    const [method, args] = Object.entries(parseJson(init.body) as Record<string, { password?: string }>)[0]!;
    const isWrong = method === 'login' && args.password !== valid;
    if (isWrong) wrong.push(args.password!);
    if (method === methods.parolaDegistir)
      return { status: 200, text: async () => toJson({ code: 400, msg: 'Şifre kabul edilmedi.' }) };
    return {
      status: 200,
      // The logout that ends a successful trial login gets the 200, too.
      text: async () => toJson(isWrong ? { code: 401, msg: 'NOUSER' } : { code: 200, msg: 'S2' }),
    };
  }) as never;
  // The login leaves out the space that a keyboard adds.
  expect(await changePassword({ parolaeski: 'old', parola: 'new ', parolatekrar: 'new ' })).toBe(changed);
  expect(data.datalogin.password).toBe(valid);
  // If 'new' is valid, the try with 'old' fails once, which shows that the change had worked, and
  // 'new' then succeeds. If 'old' is valid, that try succeeds, so the refusal stands and no login
  // with 'new' is sent.
  expect(wrong).toEqual(changed ? ['old'] : []);
  if (!changed) expect(infoPanel.msg).toBe('Şifre kabul edilmedi.');
  webservice.stopPingLoop();
});
