import type { CallOutcome } from '@/core/webservice';
import { createTestServices } from '@/framework/form/testing';
import { OpenStocktake } from './openStocktake';
import { transferLines } from './transferLines';

/** Two counts on a server: how often a transfer is carried out there, and whether its answer comes. */
function hall(times = 1, isHeard = true) {
  const own = { tea: 1, salt: 0, rice: 0 };
  const theirs = { tea: 5, salt: 6, rice: 7 };
  const stocktake = new OpenStocktake(
    { _key: 7n },
    {
      waitBeforeRetry: async () => {},
      async send(_, args) {
        const lines = Object.entries(args.filters[0].value === 7n ? own : theirs);
        const result = lines.map(([_key_scf_stokkart, anamiktar]) => ({ _key_scf_stokkart, anamiktar }));
        return { state: 'done', reply: { code: 200, result } };
      },
    },
  );
  const transfer = (): CallOutcome => {
    for (const stock of ['tea', 'salt', 'rice'] as const) own[stock] += times * theirs[stock];
    return isHeard ? { state: 'done', reply: { code: 200, msg: 'Aktarıldı.' } } : { state: 'unknown' };
  };
  const app = createTestServices({ replies: { scf_sayimfisi_depo_sayimi_aktar: transfer } });
  return {
    own,
    io: app,
    count: stocktake,
    take: (more = {}) => transferLines(stocktake, { _key: 8n, fisno: 'SY2', ...more }, app),
  };
}

test('a count is taken over twice only if somebody wants that, also after a line was mended', async () => {
  const { own, take, io: app } = hall();
  expect(await take()).toBe(true);
  expect(app.questionTitles).toEqual([]);
  own.salt = 2;
  expect(await take()).toBe(false);
  expect(app.questionTitles).toEqual(['Kalemler Zaten Var']);
  expect(app.calls).toHaveLength(1);
});

test.each([
  [2, true, true, 'İki Kez Aktarıldı'],
  [2, false, true, 'İki Kez Aktarıldı'],
  [1, false, true, 'aktarılmış'],
  [0, false, false, 'aktarılmamış'],
])('carried out %d times, answered: %s', async (times, isHeard, isDone, told) => {
  const { take, io: app } = hall(times, isHeard);
  expect(await take()).toBe(isDone);
  expect([...app.messages, ...app.questionTitles].join()).toContain(told);
});

test('a count of another warehouse comes in only if somebody wants that', async () => {
  const { count: stocktake, take, io: app } = hall();
  stocktake.record.set({ _key_sis_depo: { _key: 1n, depoadi: 'Mağaza' } });
  expect(await take({ _key_sis_depo: 2n, depoadi: 'Merkez Depo' })).toBe(false);
  expect([app.questionTitles, app.calls]).toEqual([['Uyarı!'], []]);
  expect(await take({ _key_sis_depo: 1n })).toBe(true);
});
