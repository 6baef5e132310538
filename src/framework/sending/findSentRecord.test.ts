import { data } from '@/core/data';
import type { Row } from '@/core/keys';
import type { CallOutcome, ServerCall } from '@/core/webservice';
import { findSentRecord, noteRecordOfRequest } from './findSentRecord';

const NOW = '2026-03-05 10:05:00';
const done = (result: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } });
const body = {
  fisno: 'F7',
  tutar: '250',
  _key_cari: 8,
  aciklama: 'Ilık kahve ister',
  tarih: '2026-03-05',
  tumgun: true,
  kisikeys: [12, 7, 30],
  etiketler: 'sıcak,sade',
  m_satirlar: [{ _key: 0, miktar: '2' }],
};
const stored = { ...body, _key_cari: { _key: 8, unvan: 'Ovakent' }, tutar: '250.0000000000', toplam: '300' };
let key = 0;
const row = (more: Row = {}): Row => ({
  _key: ++key,
  _user: 5,
  _cdate: '2026-03-05 10:04:10',
  ...stored,
  ...more,
});

let sendings = 0;
/** Each time it is another sending that is looked for. */
const find = (
  rows: Row[] | CallOutcome | ((args: Row) => CallOutcome),
  got?: CallOutcome,
  isStored?: boolean,
) => {
  const call = (async (method: string, args: Row) => {
    if (method === 'sis_sistem_zamani_getir') return done(NOW);
    if (method === 'fis_listele')
      return typeof rows === 'function' ? rows(args) : Array.isArray(rows) ? done(rows) : rows;
    return got ?? done((Array.isArray(rows) && rows.find(one => one._key === args.key)) || stored);
  }) as ServerCall;
  // It was sent a minute ago.
  const sent = { at: Date.now() - 60_000 + ++sendings, body };
  const table = {
    listMethod: 'fis_listele',
    read: 'fis_getir',
    serverFilled: ['fisno'],
    amountFields: ['tutar'],
  };
  return proved(findSentRecord(call, table, sent, isStored));
};
const proved = async (traces: ReturnType<typeof findSentRecord>) => {
  const found = await traces;
  return found?.verifyNotFound ? found.verifyNotFound() : found;
};

beforeAll(() => {
  data.kullaniciKey = 5;
  data.datalogin = { ...data.datalogin, user_name: 'şirin' };
});

// What a list has shown of itself holds as long as the login.
beforeEach(() => {
  data.loginNumber++;
});

test.each<[string, Row, 'own' | 'like' | 'none']>([
  ['the same, by me, since then', {}, 'own'],
  ['with its time in another dress', { _cdate: '2026-03-05T10:04:10' }, 'own'],
  ['with its day and its flags in another dress', { tarih: '2026-03-05 00:00:00', tumgun: 't' }, 'own'],
  ['with its people as a text, in another order', { kisikeys: '30,12,7' }, 'own'],
  ['by a name only', { _user: undefined, ekleyenkullaniciadi: 'ŞIRIN' }, 'own'],
  ['in capitals without the dots of Turkish', { aciklama: 'ILIK KAHVE ISTER' }, 'own'],
  ['with another number: the first was taken', { fisno: 'F8' }, 'own'],
  ['a colleague’s, who drew the same number', { _user: 6 }, 'none'],
  ['an earlier one of mine', { _cdate: '2026-03-05 10:03:50' }, 'none'],
  ['another one of mine', { fisno: 'F8', tutar: '90', aciklama: 'Çay', m_satirlar: [] }, 'none'],
  ['like it in all that a form fills in by itself', { fisno: 'F8', tutar: '90' }, 'none'],
  ['with my number, and an amount that a colleague has corrected since', { tutar: '90' }, 'like'],
  ['written in another way', { aciklama: 'Kahve (2)' }, 'like'],
  ['with its words in another order', { etiketler: 'sade,sıcak' }, 'like'],
  ['of nobody in particular', { _user: undefined }, 'like'],
])('a record is looked for, and there is one: %s', async (_, more, is) => {
  const one = row(more);
  const found = is === 'own' ? { matches: [expect.objectContaining({ _key: one._key })] } : { matches: [] };
  const like = is === 'like' ? { candidates: [expect.objectContaining({ _key: one._key })] } : {};
  expect(await find([one])).toEqual({ ...found, ...like });
});

test('a row that can’t be read is only taken for it where it says nothing else', async () => {
  const refused: CallOutcome = { state: 'refused', reply: { code: 400 }, reasons: [] };
  expect(await find([row({ tutar: '90' })], refused)).toEqual({ matches: [] });
  expect((await find([row()], refused))?.candidates).toHaveLength(1);
});

test('what belongs to other books than the open ones is found, and missed only where they were looked through, too', async () => {
  const own = row({ tarih: '2025-12-30' });
  const inBooks =
    (...all: Row[]) =>
    ({ params }: Row) =>
      done(params.__tumdonemler ? all : []);
  expect((await find(inBooks(own)))?.matches).toEqual([expect.objectContaining({ _key: own._key })]);
  expect(await find(inBooks(row({ _cdate: '2026-01-01 10:00:00' })))).toEqual({ matches: [] });
});

test('a busy minute is read to its end, page by page', async () => {
  const others = Array.from({ length: 120 }, () => row({ _user: 6 }));
  const own = row();
  const all = [...others, own];
  const list = ({ offset, limit }: Row) => done(all.slice(offset, offset + limit));
  expect((await find(list))?.matches).toEqual([expect.objectContaining({ _key: own._key })]);
});

test.each<[string, (args: Row, all: Row[]) => Row[]]>([
  ['it gives its first page, whatever is asked', (_, all) => all.slice(0, 50)],
  ['it gives pages, but in its own order', ({ offset, limit }, all) => all.slice(offset, offset + limit)],
  ['it finds nothing by time', () => []],
  ['its rows don’t tell their time', ({ limit }, all) => (limit === 1 ? [{ _key: all[0]!._key }] : [])],
])('nobody says that it isn’t there where the server can’t search by time: %s', async (_, answer) => {
  const old = Array.from({ length: 60 }, () => row({ _cdate: '2025-01-01 10:00:00', tutar: '90' }));
  expect(await find(args => done(answer(args, [...old, row()])))).toEqual({ matches: [], candidates: [] });
});

test('that it isn’t there is known also on a device whose clock is years behind', async () => {
  jest.useFakeTimers({ now: new Date('2020-01-01T08:00:00'), advanceTimers: true });
  const old = row({ _cdate: '2026-01-01 10:00:00' });
  const meets = ({ operator, value }: Row) => (operator === '<=' ? old._cdate <= value : old._cdate >= value);
  expect(await find(({ filters }) => done([old].filter(() => filters.every(meets))))).toEqual({
    matches: [],
  });
  jest.useRealTimers();
});

test('the second of two equal coffees is not the twin of the first', async () => {
  const first = row();
  await find([first]);
  const second = row();
  expect((await find([second, first]))?.matches).toEqual([expect.objectContaining({ _key: second._key })]);
});

test('a record that another sending has turned out to have made, while it was being read, is no answer', async () => {
  const one = row();
  const call = (async (method: string) => {
    if (method === 'fis_listele') return done([one]);
    if (method === 'fis_getir') noteRecordOfRequest('fis_listele', one._key, { at: 1 });
    return done(method === 'fis_getir' ? one : NOW);
  }) as ServerCall;
  const sent = { at: Date.now() - 60_000, body };
  const table = { listMethod: 'fis_listele', read: 'fis_getir' };
  expect(await proved(findSentRecord(call, table, sent))).toEqual({ matches: [] });
});

test('what is stored is read back only where it isn’t alone', async () => {
  const unread: CallOutcome = { state: 'unknown' };
  const one = row();
  expect((await find([one], unread, true))?.matches).toHaveLength(1);
  const twins = [row(), row()];
  expect((await find(twins, undefined, true))?.matches).toHaveLength(2);
  // An equal coffee that is refused afterwards isn't one of these.
  expect(await find(twins)).toEqual({ matches: [] });
});

test.each<[string, CallOutcome, unknown]>([
  ['doesn’t answer', { state: 'unknown' }, undefined],
  [
    'has given the login to somebody else',
    { state: 'refused', reply: { code: 401 }, reasons: [], isLoginLost: true },
    undefined,
  ],
  [
    'doesn’t let this user look',
    { state: 'refused', reply: { code: 401 }, reasons: [] },
    { matches: [], candidates: [] },
  ],
])('nobody says that it isn’t there when the server %s', async (_, outcome, expected) => {
  expect(await find(outcome)).toEqual(expected);
  const own = row();
  const sent = await find([own], outcome);
  expect(sent?.matches ?? []).toEqual([]);
  expect(sent === undefined || sent.candidates?.length).toBeTruthy();
});

test('one that arrived at the very end is found, also when the server’s clock answers slowly', async () => {
  const end = Date.now();
  const now = jest.spyOn(Date, 'now').mockReturnValue(end);
  const one = row({ _cdate: NOW });
  const call = (async (method: string) => {
    if (method !== 'sis_sistem_zamani_getir') return done(method === 'fis_listele' ? [one] : one);
    now.mockReturnValue(end + 8000);
    return done(NOW);
  }) as ServerCall;
  const sent = { at: end - 60_000, until: end, body };
  const traces = await findSentRecord(call, { listMethod: 'fis_listele', read: 'fis_getir' }, sent);
  now.mockRestore();
  expect(traces).toEqual({ matches: [one] });
});
