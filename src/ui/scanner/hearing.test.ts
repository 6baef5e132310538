/*
 * Checks that codes kept before a screen can take them arrive later, once and in order; each test
 * has its own screen id because early input sits in one module variable.
 */
import { hear, keepCode, leadCodes, takeEarlyCodes } from './hearing';
import { KeyStream } from './keyStream';

test('what is scanned before there is a place for it waits there, in its order, and is taken once', () => {
  const heard: string[] = [];
  const to = { typing() {}, typed() {}, scanned: (code: string) => void heard.push(code) };
  for (const code of ['10042', '510317']) keepCode('a', code);
  hear({ screen: 'a', keys: new KeyStream(to), to })();
  expect(heard).toEqual(['10042', '510317']);
  expect(takeEarlyCodes('a')).toEqual([]);
});

test('a page without such a place is told of a code, and can take it itself', () => {
  const taken: string[] = [];
  // Runs inside each `keepCode`, after the code is stored, so the two codes are taken one by one.
  const stop = leadCodes('b', () => taken.push(...takeEarlyCodes('b')));
  for (const code of ['10042', '510317']) keepCode('b', code);
  stop();
  expect(taken).toEqual(['10042', '510317']);
});
