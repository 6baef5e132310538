import { Big } from '@/core/numbers';
import { AdditionSender } from './additionSender';

let mockSendsAgain = true;
jest.mock('@/platform/network', () => ({
  get systemMayResend() {
    return mockSendsAgain;
  },
}));

test.each<[what: string, sent: number[], others: number, isBrowser: boolean, told: string[]]>([
  ['a piece that the network has doubled', [1], 1, true, ['1 + 1']],
  ['one of several, after a correction', [12, -7], 12, true, ['5 + 12']],
  ['more than could be doubled: a colleague’s', [1], 12, true, []],
  ['a colleague’s piece, where nothing is doubled', [1], 1, false, []],
])('%s', async (_, sent, others, isBrowser, told) => {
  mockSendsAgain = isBrowser;
  let there = 5;
  const said: string[] = [];
  const tally = new AdditionSender(
    async () => new Map([['tea', new Big(there)]]),
    (_name, mine, more) => said.push(`${mine} + ${more}`),
  );
  for (const much of sent)
    await tally.send({
      name: 'tea',
      quantity: new Big(much),
      notePending: async () => {},
      async send() {
        there += much;
        return { state: 'done', reply: { code: 200 } };
      },
    });
  there += others;
  await tally.checkForDoubled();
  expect(said).toEqual(told);
});

test.each<[what: string, others: number[], isIn: boolean | undefined]>([
  ['nobody else works there', [], true],
  ['somebody has added something between two stops', [0, 2], undefined],
  ['somebody has added something while this one did, too', [2, 0], undefined],
])('an amount without an answer is there by the sum where %s', async (_, others, isIn) => {
  mockSendsAgain = false;
  let there = 5;
  const tally = new AdditionSender(
    async () => new Map([['tea', new Big(there)]]),
    () => {},
  );
  const add = (state: 'done' | 'unknown') =>
    tally.send({
      name: 'tea',
      quantity: new Big(1),
      notePending: async () => {},
      async send() {
        // Whoever it was.
        there++;
        return state === 'done' ? { state, reply: { code: 200 } } : { state };
      },
    });
  await add('done');
  for (const many of others) {
    there += many;
    await tally.checkForDoubled();
  }
  expect((await add('unknown')).isAdded).toBe(isIn);
});

test.each<[where: string, isBrowser: boolean, isIn: boolean | undefined]>([
  ['a browser can have sent it before', true, true],
  ['on a phone a colleague has added as much', false, undefined],
])('an amount that is refused while as much has come together: %s', async (_, isBrowser, isIn) => {
  mockSendsAgain = isBrowser;
  let there = 5;
  const tally = new AdditionSender(
    async () => new Map([['tea', new Big(there)]]),
    () => {},
  );
  const added = await tally.send({
    name: 'tea',
    quantity: new Big(1),
    notePending: async () => {},
    async send() {
      there++;
      return { state: 'refused', reply: { code: 501 }, reasons: ['Kalan yok.'] };
    },
  });
  expect(added.isAdded).toBe(isIn);
});
