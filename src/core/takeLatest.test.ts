import { createTakeLatest } from './takeLatest';

test('an answer that a newer question has overtaken is dropped, and whoever waits for it goes on', async () => {
  const only = createTakeLatest();
  const taken: string[] = [];
  const late = Promise.withResolvers<string>();
  const first = only(late.promise, text => taken.push(text));
  await only(Promise.resolve('new'), text => taken.push(text));
  late.resolve('old');
  await first;
  expect(taken).toEqual(['new']);
});
