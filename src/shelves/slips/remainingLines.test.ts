/*
 * Drives RemainingLines through three fetches against a fake server whose rows and timing change
 * in between.
 */
import type { CallOutcome } from '@/core/webservice';
import { ScanCalls } from '@/framework/barcode/scanCalls';
import type { PendingMovement } from './pendingMovement';
import { RemainingLines } from './remainingLines';
import type { SlipHeader } from './slipHeader';

test('what was fetched stays ticked off, and what a colleague has fetched is, too', async () => {
  let left = { tea: 2, salt: 3 };
  let answer = async (rows: object[]): Promise<CallOutcome> => ({
    state: 'done',
    reply: { code: 200, result: rows },
  });
  const io = {
    waitBeforeRetry: async () => {},
    send: (method: string) => {
      const rows = Object.entries(left).map(([_key_kalem, kalanmiktar]) => ({ _key_kalem, kalanmiktar }));
      // Other methods get no rows, so no line has a shelf and the sort leaves tea before salt.
      return answer(method.endsWith('kalemleri_listele') ? rows : []);
    },
  };
  const picking = new RemainingLines({} as SlipHeader, [1n], new ScanCalls(io));
  const open = () => picking.lines.get()!.flatMap(({ row, left }) => (left.gt(0) ? row._key_kalem : []));
  await picking.fetchRemainingLines();
  expect(open()).toEqual(['tea', 'salt']);

  // Keeps the prompt version, because a closure that called `answer` itself would recurse once
  // that is reassigned.
  const quick = answer;
  let come = () => {};
  const late = new Promise<void>(resolve => {
    come = resolve;
  });
  // This answer still lists tea with 2, but the movement raises changeCount before it arrives, so
  // it is dropped and tea stays at 2 - 2 = 0.
  answer = async rows => late.then(() => quick(rows));
  const asked = picking.fetchRemainingLines();
  picking.subtractMoved({ line: { _key_kalem: 'tea' }, amount: '2' } as unknown as PendingMovement);
  come();
  await asked;
  expect(open()).toEqual(['salt']);

  answer = quick;
  // Salt, now absent from the rows, is kept with 0 left.
  left = {} as typeof left;
  await picking.fetchRemainingLines();
  expect(open()).toEqual([]);
});
