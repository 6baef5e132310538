/*
 * Checks the two halves of key handling without a browser. The first tests put input straight into
 * the held store and let a code target or a page opener take it out; they share that one module
 * variable, so each uses its own screen id. The table then runs `routeOfKey`, which depends on
 * nothing but the situation passed in.
 */
import {
  addCodeTarget,
  holdInputFor,
  type KeyRoute,
  type KeySituation,
  registerCodePage,
  routeOfKey,
  takeEarlyCodes,
} from './keyRouting';
import { KeyStream } from './keyStream';

test('what is scanned before there is a place for it waits there, in its order, and is taken once', () => {
  const heard: string[] = [];
  const listener = { onTyping() {}, onTyped() {}, onScanned: (code: string) => void heard.push(code) };
  for (const code of ['10042', '510317']) holdInputFor('a').onScanned(code, '');
  // The replay happens while the target is being added, so calling the returned function at once,
  // which removes the target again, loses nothing.
  addCodeTarget({ screen: 'a', keys: new KeyStream(listener), listener })();
  expect(heard).toEqual(['10042', '510317']);
  expect(takeEarlyCodes('a')).toEqual([]);
});

test('a page without such a place is told of a code, and can take it itself', () => {
  const taken: string[] = [];
  const stop = registerCodePage('b', () => taken.push(...takeEarlyCodes('b')));
  for (const code of ['10042', '510317']) holdInputFor('b').onScanned(code, '');
  stop();
  expect(taken).toEqual(['10042', '510317']);
});

test('a number typed on such a page isn’t lost when only codes are taken, and counts once there is a place', () => {
  const heard: string[] = [];
  const listener = { onTyping() {}, onTyped: (text: string) => void heard.push(text), onScanned() {} };
  const stop = registerCodePage('c', () => void takeEarlyCodes('c'));
  // A typed 5 calls the page opener too, but with no scanned code held `takeEarlyCodes` returns an
  // empty list and leaves the input in place, so the target added below still gets it.
  holdInputFor('c').onTyped('5', true);
  stop();
  addCodeTarget({ screen: 'c', keys: new KeyStream(listener), listener })();
  expect(heard).toEqual(['5']);
});

/** What happens, the situation (key, receiver, what is unfinished there, question), and what is done with the key. */
test.each<[what: string, situation: string, route: KeyRoute]>([
  ['a digit of a scan goes to the screen that is in front', 'character screen nothing none', 'take'],
  ['so does one while a question is open', 'character screen scanned newer', 'take'],
  ['a digit is held until the screen can take it', 'character nobody nothing none', 'take'],
  ['a letter typed beside a search field goes into it', 'character textField nothing none', 'focusField'],
  ['space beside a search field presses a button', 'command textField nothing none', 'leave'],
  ['space presses a button', 'command screen nothing none', 'leave'],
  ['space within a code belongs to it', 'command screen scanned none', 'take'],
  ['return ends a code', 'return screen scanned none', 'take'],
  ['return ends a quantity typed by hand', 'return screen typed none', 'take'],
  ['return answers a question that has come since', 'return screen typed older', 'leave'],
  ['return ends what was scanned into a question', 'return screen scanned newer', 'take'],
  ['return presses a button', 'return screen nothing none', 'leave'],
  ['return ends a code for a screen that is still opening', 'return nobody scanned none', 'take'],
  ['return where nothing takes codes', 'return nobody typed none', 'forgetEarlyInput'],
  ['a code field that has the focus gets every key', 'return focused nothing older', 'take'],
])('%s', (_, situation, route) => {
  // The words must stand in this order, and the cast hides a misspelt one from the type checker.
  // The first fitting row wins: `return screen typed older` passes over the rows for other
  // receivers and keys and stops at the one for older questions, giving `leave`; `return screen
  // scanned newer` fits none before the last, empty row, giving `take`.
  const [key, receiver, unfinished, question] = situation.split(' ');
  expect(routeOfKey({ key, receiver, unfinished, question } as KeySituation)).toBe(route);
});
