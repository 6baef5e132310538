/*
 * Checks which surpluses `Tally` reports when a simulated server sum grows by more than was sent.
 */
import { Big } from '@/core/numbers';
import { Tally } from './tally';

let mockSendsAgain = true;
// A getter, so that each case's value is read when `Tally` asks.
jest.mock('@/platform/network', () => ({
  get sendsAgain() {
    return mockSendsAgain;
  },
}));

// Second case: 5 + 12 - 7 makes 10 due, but 22 is there; the surplus of 12 is measured against the
// positive 12 alone.
test.each<[what: string, sent: number[], others: number, isBrowser: boolean, told: string[]]>([
  ['a piece that the network has doubled', [1], 1, true, ['1 + 1']],
  ['one of several, after a correction', [12, -7], 12, true, ['5 + 12']],
  ['more than could be doubled: a colleague’s', [1], 12, true, []],
  ['a colleague’s piece, where nothing is doubled', [1], 1, false, []],
])('%s', async (_, sent, others, isBrowser, told) => {
  mockSendsAgain = isBrowser;
  let there = 5;
  const said: string[] = [];
  const tally = new Tally(
    async () => new Map([['tea', new Big(there)]]),
    (_name, mine, more) => said.push(`${mine} + ${more}`),
  );
  for (const much of sent)
    await tally.add({
      name: 'tea',
      amount: new Big(much),
      mark: async () => {},
      async send() {
        there += much;
        return { state: 'done', reply: { code: 200 } };
      },
    });
  // Comes after the first `add` has read 5; before that, it would count as already there.
  there += others;
  await tally.check();
  expect(said).toEqual(told);
});
