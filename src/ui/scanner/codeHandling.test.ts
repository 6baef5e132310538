import { data } from '@/core/data';
import { handleCameraCode, handleTypedCode, withoutUpcZero } from './codeHandling';

test.each([
  [true, '0123456789012', '123456789012'],
  [true, '0012345678905', '012345678905'],
  [true, '0', '0'],
  [true, '8691234567890', '8691234567890'],
  [false, '0123456789012', '0123456789012'],
])('UPC mode %s: %s is read as %s', (upc, code, read) => {
  expect(withoutUpcZero(code, upc)).toBe(read);
});

describe('what the camera sees', () => {
  let taken: string[];
  const take = (code: string) => handleCameraCode(code, ({ data: text }) => taken.push(text), 1500);
  beforeEach(() => {
    jest.useFakeTimers();
    taken = [];
  });
  afterEach(() => {
    jest.runAllTimers();
    jest.useRealTimers();
  });

  test('is taken once, and again after the quiet period', async () => {
    await take('A');
    jest.advanceTimersByTime(1000);
    await take('A');
    await take('B');
    expect(taken).toEqual(['A']);
    jest.advanceTimersByTime(2000);
    await take('A');
    expect(taken).toEqual(['A', 'A']);
  });

  test.each([
    ['stays there', 'AAAAAAAAAAAAAAAAAAAAAAAAAAAAAA', 'A'],
    ['is lost by a shaking hand', 'AAAA...AAA.A....AAAAA...AAAAAA', 'A'],
    ['is on the next of two equal bags', 'AA......AAAAAAAAAAAAAAAAAAAAAA', 'AA'],
    ['stands beside another one', 'ABABABABABBABAABABABAABABABABA', 'AB'],
    ['comes too soon after another one', 'AABBBBBBBBBBBBBBBBBBBBBBBBBBBB', 'AB'],
  ])('a code that %s: %s, each 250 ms, counts as %s', async (_, film, counted) => {
    for (const code of film) {
      if (code !== '.') await take(code);
      jest.advanceTimersByTime(250);
    }
    expect(taken.join('')).toBe(counted);
  });

  test('waits until its owner is done, however long that takes', async () => {
    let done = () => {};
    const slow = handleCameraCode('A', () => new Promise<void>(resolve => (done = resolve)), 1500);
    jest.advanceTimersByTime(60_000);
    await take('B');
    expect(taken).toEqual([]);
    done();
    await slow;
    jest.advanceTimersByTime(1500);
    await take('B');
    expect(taken).toEqual(['B']);
  });

  test('is taken at once after its owner has failed', async () => {
    await expect(handleCameraCode('A', () => Promise.reject(new Error('x')), 1500)).rejects.toThrow('x');
    await take('B');
    expect(taken).toEqual(['B']);
  });
});

test('typed codes are all taken, in their order, also behind one that fails', async () => {
  data.isUpcBarcodeMode = true;
  const taken: string[] = [];
  const slowly = async ({ data: text }: { data: string }) => {
    await new Promise(resolve => setTimeout(resolve, text === '1' ? 20 : 1));
    if (text === '2') throw new Error('unknown code');
    taken.push(text);
  };
  await Promise.allSettled(['01', '2', '3', '3'].map(code => handleTypedCode(code, slowly)));
  expect(taken).toEqual(['1', '3', '3']);
  data.isUpcBarcodeMode = false;
});
