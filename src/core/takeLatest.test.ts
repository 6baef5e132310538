/*
 * Makes two calls on one function and answers the second first, so the older answer arrives when
 * it is no longer wanted.
 */
import { createTakeLatest } from './takeLatest';

test('an old answer is ignored after a newer call, and its caller isn’t kept waiting', async () => {
  const only = createTakeLatest();
  const taken: string[] = [];
  const late = Promise.withResolvers<string>();
  const first = only(late.promise, text => taken.push(text));
  await only(Promise.resolve('new'), text => taken.push(text));
  late.resolve('old');
  await first;
  expect(taken).toEqual(['new']);
});
