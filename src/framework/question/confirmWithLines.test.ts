/*
 * Feeds confirmWithLines one reading per call from a list, and checks its result and the number of
 * questions.
 */
import { createTestServices } from '@/framework/form/testing';
import { confirmWithLines, DELETE_QUESTION } from './saveConfirmation';

// '1 Adet' and '41 Adet' are each asked; the third reading repeats the second, so it ends the
// loop.
test.each<[there: (string | undefined)[], asked: number, may: boolean]>([
  [['1 Adet', '1 Adet'], 1, true],
  [['1 Adet', '41 Adet', '41 Adet'], 2, true],
  [['1 Adet', undefined], 1, false],
  [[undefined], 0, false],
])('a counted line that is %j is asked about %d times before it is removed', async (there, asked, may) => {
  const app = createTestServices({ answers: { Sil: 'Sil' } });
  expect(await confirmWithLines(app, DELETE_QUESTION, async () => there.shift())).toBe(may);
  expect(app.questionTitles).toHaveLength(asked);
});
