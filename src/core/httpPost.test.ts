/*
 * Checks the time limit and progress of large uploads in `postJson`. A fake XMLHttpRequest hands
 * itself to the tests when sent; they play the network by calling its handlers while fake timers
 * move the clock.
 */
import { postJson, uploadProgress } from './httpPost';

let request: Upload;
class Upload {
  upload: { onprogress?: (event: object) => void } = {};
  status = 200;
  responseText = '{"code":200}';
  onload = () => {};
  onabort = () => {};
  open() {}
  setRequestHeader() {}
  send() {
    request = this;
  }
  abort() {
    this.onabort();
  }
}

/**
 * Long enough (100,000 or more) for `postJson` to use XMLHttpRequest and not fetch.
 */
const photo = 'x'.repeat(1_000_000);

beforeEach(() => {
  jest.useFakeTimers();
  global.XMLHttpRequest = Upload as never;
});
afterEach(() => jest.useRealTimers());

test('a large upload has more time and reports its progress', async () => {
  const answer = postJson('http://x/', photo, 90_000);
  await jest.advanceTimersByTimeAsync(150_000);
  request.upload.onprogress!({ loaded: 750_000, total: 1_000_000 });
  expect(uploadProgress.get()).toBe(0.75);
  request.onload();
  expect(await answer).toEqual({ status: 200, text: '{"code":200}' });
  expect(uploadProgress.get()).toBeUndefined();
});

test('a large upload is cancelled if nothing can be sent', async () => {
  const answer = postJson('http://x/', photo, 90_000);
  // The limit is 90,000 + 1,000,000 / 10 = 190,000 ms, so it has just passed.
  await jest.advanceTimersByTimeAsync(190_001);
  expect(await answer).toMatchObject({ error: '190 saniyede yanıt gelmedi.' });
  expect(uploadProgress.get()).toBeUndefined();
});

test('after a large upload the answer has the usual time limit', async () => {
  const answer = postJson('http://x/', photo, 90_000);
  await jest.advanceTimersByTimeAsync(5_000);
  request.upload.onprogress!({ loaded: 1_000_000, total: 1_000_000 });
  // The full upload at 5 s restarted the timer with 90 s alone; the first limit would have run
  // until 190 s.
  await jest.advanceTimersByTimeAsync(90_001);
  expect(await answer).toMatchObject({ error: '90 saniyede yanıt gelmedi.' });
});
