/*
 * Runs `transferLines` against a small in-memory server, to check when it asks the user first and
 * what it concludes from the quantities afterwards. Reads of quantities go through the stocktake's
 * own `send`, while the transfer itself goes through `app`, so `app.calls` doesn't contain the
 * reads. Both work on the same `own` object, which is how a transfer shows up in the next read.
 */
import type { CallOutcome } from '@/core/webservice';
import { createTestServices } from '@/framework/form/testing';
import { type LoadedStocktake, OpenStocktake } from './openStocktake';
import { transferLines } from './transferLines';

/**
 * Returns two stocktakes on a server that carries out a transfer so many times. Without `isAnswered` its answer is
 * lost.
 */
function createStocktakes({ times = 1, isAnswered = true } = {}) {
  // One tea is less than the other's 5, so a first transfer finds nothing contained and asks no
  // question.
  const own = { tea: 1, salt: 0, rice: 0 };
  const theirs = { tea: 5, salt: 6, rice: 7 };
  const stocktake = new OpenStocktake(
    { _key: 7n },
    {
      waitBeforeRetry: async () => {},
      async send(_, args) {
        // The first filter's value tells whose lines are read: 7n is the open stocktake, another
        // key gives `theirs`.
        const lines = Object.entries(args.filters[0].value === 7n ? own : theirs);
        const result = lines.map(([_key_scf_stokkart, anamiktar]) => ({ _key_scf_stokkart, anamiktar }));
        return { state: 'done', reply: { code: 200, result } };
      },
    },
  );
  const carryOut = (): CallOutcome => {
    // Runs before the answer is chosen, so the quantities grow even if the answer is lost. With
    // `times` 2 tea goes from 1 to 11, a growth of twice 5.
    for (const stock of ['tea', 'salt', 'rice'] as const) own[stock] += times * theirs[stock];
    return isAnswered ? { state: 'done', reply: { code: 200, msg: 'Aktarıldı.' } } : { state: 'unknown' };
  };
  const app = createTestServices({ replies: { scf_sayimfisi_depo_sayimi_aktar: carryOut } });
  return {
    own,
    app,
    stocktake,
    transfer: (more = {}) =>
      transferLines(
        stocktake,
        { _key: 8n, fisno: 'SY2', depoadi: '', _key_sis_depo: 0, _key_sis_ust_islem_turu: 0, ...more },
        app,
      ),
  };
}

test('lines are transferred a second time only if the user wants that, also after one was corrected', async () => {
  const { own, transfer, app } = createStocktakes();
  expect(await transfer()).toBe(true);
  expect(app.questionTitles).toEqual([]);
  // Tea (6 of 5) and rice (7 of 7) still suffice, salt (2 of 6) doesn't: two of three products is
  // at least half, so the question comes.
  own.salt = 2;
  expect(await transfer()).toBe(false);
  expect(app.questionTitles).toEqual(['Kalemler Zaten Var']);
  expect(app.calls).toHaveLength(1);
});

test.each([
  [2, true, true, 'İki Kez Aktarıldı'],
  [2, false, true, 'İki Kez Aktarıldı'],
  [1, false, true, 'aktarılmış'],
  [0, false, false, 'aktarılmamış'],
])('carried out %d times, answered: %s', async (times, isAnswered, isTransferred, text) => {
  const { transfer, app } = createStocktakes({ times, isAnswered });
  expect(await transfer()).toBe(isTransferred);
  expect([...app.messages, ...app.questionTitles].join()).toContain(text);
});

test('lines of another warehouse’s stocktake are transferred only if the user wants that', async () => {
  const { stocktake, transfer, app } = createStocktakes();
  stocktake.record.set({ _key_sis_depo: { _key: 1n, depoadi: 'Mağaza' } } as LoadedStocktake);
  expect(await transfer({ _key_sis_depo: 2n, depoadi: 'Merkez Depo' })).toBe(false);
  // The refusal comes before the transfer is sent, so `own` is unchanged and the next attempt
  // isn't taken for a repeat.
  expect([app.questionTitles, app.calls]).toEqual([['Uyarı!'], []]);
  expect(await transfer({ _key_sis_depo: 1n })).toBe(true);
});
