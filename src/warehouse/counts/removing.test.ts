/*
 * Feeds `mayRemoveNow` scripted readings and checks its verdict and the number of questions asked.
 */
import { testIo } from '@/framework/form/testing';
import { mayRemoveNow } from './removing';

test.each<[there: (string | undefined)[], asked: number, may: boolean]>([
  [['1 Adet', '1 Adet'], 1, true],
  [['1 Adet', '41 Adet', '41 Adet'], 2, true],
  [['1 Adet', undefined], 1, false],
  [[undefined], 0, false],
])('a counted line that is %j is asked about %d times', async (there, asked, may) => {
  const io = testIo({ answers: { Sil: 'Sil' } });
  // Each read takes the next entry: a changed text is asked about again, a repeated one ends the
  // loop.
  expect(await mayRemoveNow(io, async () => there.shift())).toBe(may);
  expect(io.asked).toHaveLength(asked);
});
