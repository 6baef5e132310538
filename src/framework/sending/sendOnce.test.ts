import { connection } from '@/core/connection';
import { type CallOutcome, webservice } from '@/core/webservice';
import { advanceClockByMinute } from '../../../demo-server/testing.ts';
import {
  fetchRequestState,
  type OnceRequest,
  type PendingRequest,
  type SearchResult,
  sendOnce,
} from './sendOnce';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

const done: CallOutcome = { state: 'done', reply: { code: 200, key: 1 } };
const lost: CallOutcome = { state: 'unknown' };
const dropped: CallOutcome = {
  state: 'refused',
  reply: { code: 401 },
  reasons: ['Oturum'],
  isLoginLost: true,
};

function delivery(answers: CallOutcome[], find: () => Promise<SearchResult | undefined>, more = {}) {
  const marks: (PendingRequest | undefined)[] = [];
  const sent = jest.fn(async () => answers.shift()!);
  const of: OnceRequest<PendingRequest> = {
    prepare: () => ({}),
    notePending: async mark => void marks.push(mark),
    send: sent,
    find,
    askWhichRecord: async () => undefined,
    ...more,
  };
  return { of, marks, sent };
}

test('whoever stores the next one doesn’t wait until somebody has looked whether the last one came twice', async () => {
  const find = () => new Promise<never>(() => {});
  for (let sales = 0; sales < 5; sales++)
    expect(await sendOnce(delivery([done], find, { onDuplicates: () => {} }).of)).toMatchObject({
      state: 'stored',
    });
});

test('whoever is out of the lift learns at his first try what became of his record', async () => {
  jest
    .spyOn(webservice, 'pingWs')
    .mockImplementation(async () => connection.change({ connectionLostFlag: false }));
  connection.change({ connectionLostFlag: true });
  // What nobody waits for isn't read before somebody has looked whether there is a connection again.
  const find = async () => (connection.get().connectionLostFlag ? undefined : { matches: [{ _key: 7 }] });
  const { of } = delivery([], find, { earlierTry: { at: Date.now() } });
  expect(await sendOnce(of)).toMatchObject({ state: 'stored', isEarlierTry: true });
});

test('what isn’t there yet can still arrive: only when its time is over, it isn’t stored', async () => {
  const { of, marks } = delivery([lost], async () => ({ matches: [] }));
  expect(await sendOnce(of)).toMatchObject({ state: 'unknown' });
  const sent = marks.at(-1)!;
  expect(await fetchRequestState(sent, of)).toEqual({ state: 'unknown' });
  advanceClockByMinute();
  expect(await fetchRequestState(sent, of)).toEqual({ state: 'missing' });
  expect(await fetchRequestState(sent, { find: async () => undefined })).toEqual({ state: 'unknown' });
  expect(await fetchRequestState(sent, { find: async () => ({ matches: [], candidates: [] }) })).toEqual({
    state: 'unknown',
  });
});

test.each<[string, SearchResult | undefined, string, number]>([
  ['isn’t there: it goes out again from the new one', { matches: [] }, 'stored', 2],
  [
    'is there: the network has sent it twice, the first time before the login was gone',
    { matches: [{ _key: 7 }] },
    'stored',
    1,
  ],
  ['can’t be seen', undefined, 'unknown', 1],
  ['can’t be looked for on this server', { matches: [], candidates: [] }, 'unknown', 1],
])('a record whose login was dropped under its save %s', async (_, traces, state, times) => {
  const { of, sent } = delivery([dropped, done], async () => traces, {
    prepareAfterNewLogin: async () => ({}),
  });
  expect([(await sendOnce(of)).state, sent.mock.calls.length]).toEqual([state, times]);
});

test.each<[string, CallOutcome]>([
  ['meets a lost login', dropped],
  ['is refused', { state: 'refused', reply: { code: 202 }, reasons: ['Oturum'] }],
  ['finds no connection', { state: 'unknown', unsent: true }],
])(
  'a save that %s isn’t stored, and the try before it is looked for as long as it can arrive',
  async (_, answer) => {
    for (const [until, left] of [
      [Date.now() + 20_000, 'still looked for'],
      [Date.now() - 500, 'over'],
    ] as const) {
      const before = { at: Date.now() - 1000, until };
      const { of, marks } = delivery([answer], async () => ({ matches: [] }), { earlierTry: before });
      expect((await sendOnce(of)).state).toBe(answer.state === 'unknown' ? 'unsent' : 'refused');
      expect(marks.at(-1)).toEqual(left === 'over' ? undefined : before);
    }
  },
);

test.each<[string, CallOutcome, number]>([
  ['no answer', lost, 1],
  ['a refusal', { state: 'refused', reply: { code: 202 }, reasons: ['Olmaz'] }, 0],
  ['a yes', done, 0],
])('after %s the server is asked what its search proves only if nobody knows', async (_, answer, times) => {
  const verifyNotFound = jest.fn(async () => ({ matches: [] }));
  await sendOnce(
    delivery([answer], async () => ({ matches: [], verifyNotFound }), { onDuplicates: () => {} }).of,
  );
  expect(verifyNotFound).toHaveBeenCalledTimes(times);
});

test('an earlier try that comes in after the next one is told as soon as its time is over', async () => {
  const stored = [{ _key: 1 }];
  const twins = jest.fn();
  const before = { at: Date.now() - 10, until: Date.now() + 200 };
  let isThere = false;
  const { of } = delivery([done], async () => ({ matches: isThere ? stored : [] }), {
    earlierTry: before,
    onDuplicates: twins,
  });
  expect(await sendOnce(of)).toMatchObject({ state: 'stored' });
  isThere = true;
  stored.push({ _key: 2 });
  expect(twins).not.toHaveBeenCalled();
  await new Promise(resolve => setTimeout(resolve, 400));
  expect(twins).toHaveBeenCalledWith(stored);
});
