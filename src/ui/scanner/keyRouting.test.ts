import { addCodeTarget, holdCodeForScreen, registerCodePage, takeEarlyCodes } from './keyRouting';
import { KeyStream } from './keyStream';

test('what is scanned before there is a place for it waits there, in its order, and is taken once', () => {
  const heard: string[] = [];
  const listener = { onTyping() {}, onTyped() {}, onScanned: (code: string) => void heard.push(code) };
  for (const code of ['10042', '510317']) holdCodeForScreen('a', code);
  addCodeTarget({ screen: 'a', keys: new KeyStream(listener), listener })();
  expect(heard).toEqual(['10042', '510317']);
  expect(takeEarlyCodes('a')).toEqual([]);
});

test('a page without such a place is told of a code, and can take it itself', () => {
  const taken: string[] = [];
  const stop = registerCodePage('b', () => taken.push(...takeEarlyCodes('b')));
  for (const code of ['10042', '510317']) holdCodeForScreen('b', code);
  stop();
  expect(taken).toEqual(['10042', '510317']);
});
