/*
 * Tests the photo queue from the copy on the device to the arrival on the server, with
 * `webservice.call` diverted to a demo server. Faults and the `isOnline` switch decide which
 * answers get lost, and fake timers shorten the waits. The queue's state outlives a test and isn't
 * reset in between, so a test has to leave nothing unsent.
 */
import { data } from '@/core/data';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { advanceClock, createDemoCompany } from '../../../demo-server/testing.ts';
import { photoQueue, sendPhotosOfEarlierRuns, unsentPhotos } from './photoQueue';

const demo = createDemoCompany();
const owner = { kayitturu: 'scf_carikart', _key_kayit: 0n, extraInfo: '120.001' };
const ADD = 'sis_kayit_fotografi_ekle';
const LIST = 'sis_kayit_fotografi_listele';
let isOnline = true;

beforeEach(async () => {
  demo.resetData();
  demo.clearFaults();
  demo.setLoggedInUser();
  // Looked up after the reset, so that the key belongs to the fresh data.
  owner._key_kayit = demo.findRow('scf_carikart', 'carikartkodu', '120.001')._key;
  isOnline = true;
  // `setImmediate` has to stay real, because `pass` waits for it between its steps.
  jest.useFakeTimers({ doNotFake: ['nextTick', 'setImmediate', 'queueMicrotask', 'Date'] });
  jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (method, args) =>
      isOnline ? demo.callServer(method, args) : { state: 'unknown', unsent: true },
    );
});
afterEach(() => jest.useRealTimers());

/**
 * Moves the fake clock in steps of 500 ms and gives real I/O a turn after each, so that timers set
 * by its callbacks are reached by later steps. 1000 ms takes two rounds.
 */
const pass = async (ms: number) => {
  for (let at = 0; at < ms; at += 500) {
    await jest.advanceTimersByTimeAsync(500);
    await new Promise(setImmediate);
  }
};
/**
 * Asks the demo server directly, so it also works while `isOnline` is false. The photo's content
 * is what follows the comma of its data URL.
 */
const stored = (): string[] =>
  demo
    .fetchResult(LIST, { _key_kayit: owner._key_kayit })
    .map(({ aws_url }: { aws_url: string }) => aws_url.split(',')[1]);
const kept = () => new EncryptedFolder('photo').names();
async function add(...contents: string[]) {
  for (const content of contents) {
    // Not awaited before time has passed: the queue may be waiting for a fake timer that only
    // `pass` moves on.
    const added = photoQueue.add(owner, content);
    await pass(1000);
    await added;
  }
}

test('without a connection photos wait on the device, over the next login, and go out once in their order', async () => {
  isOnline = false;
  await add('bir', 'iki');
  await pass(10_000);
  expect(await kept()).toHaveLength(2);
  // Another login number makes the queue drop its list and read the photos back from the device.
  data.loginNumber++;
  void sendPhotosOfEarlierRuns();
  await pass(10_000);
  expect(unsentPhotos.get().map(({ photo }) => photo.content)).toEqual(['bir', 'iki']);
  expect(stored()).toEqual([]);
  isOnline = true;
  await pass(10_000);
  expect(stored()).toEqual(['bir', 'iki']);
  expect(await kept()).toEqual([]);
});

test('a photo whose answer was lost is looked for, and only sent again when it can’t arrive any more', async () => {
  // Stored, but neither the answer comes back nor the list that could tell.
  demo.addFault({ method: ADD, kind: 'cut' });
  // Taken before the mock is replaced, since the wrapper would otherwise call itself.
  const call = jest.mocked(webservice.call).getMockImplementation()!;
  let sends = 0;
  let isDeaf = false;
  jest.mocked(webservice.call).mockImplementation(async (method, args, options) => {
    if (method === LIST && isDeaf) return { state: 'unknown' };
    const outcome = await call(method, args, options);
    // Only the first send turns the list off; a later one turns it on again.
    if (method === ADD) isDeaf = ++sends === 1;
    return outcome;
  });
  await add('bir');
  expect(unsentPhotos.get()).toHaveLength(1);
  isDeaf = false;
  await pass(5000);
  expect([stored(), sends, unsentPhotos.get()]).toEqual([['bir'], 1, []]);

  // Lost on its way there, while another one of the same record takes its place behind it.
  demo.addFault({ method: ADD, kind: 'silent' });
  await add('iki', 'üç');
  await pass(10_000);
  expect([stored(), sends]).toEqual([['bir', 'üç'], 3]);
  // Until the clock moves on, the lost photo may still arrive, so there were three sends. The
  // fourth gets a new position, behind the photo that overtook it.
  advanceClock(60);
  await pass(5000);
  expect([stored(), sends, unsentPhotos.get()]).toEqual([['bir', 'üç', 'iki'], 4, []]);
});

test('what the server refuses stays until the user has decided, and holds up no other', async () => {
  demo.addFault({ method: ADD, kind: 'refused', text: 'Fotoğraf çok büyük.' });
  await add('bir', 'iki');
  expect(stored()).toEqual(['iki']);
  await pass(10_000);
  const [left] = unsentPhotos.get();
  expect(left!.photo.reason).toBe('Fotoğraf çok büyük.');
  const answer = async (choice: string) => {
    jest.spyOn(appServices, 'askUser').mockResolvedValueOnce(choice);
    // Not awaited, for the same reason as in `add`.
    void photoQueue.askWhatToDo(unsentPhotos.get()[0]!);
    await pass(1000);
  };
  // The retry clears the old reason, so finding the new text proves that the photo was really sent
  // again.
  demo.addFault({ method: ADD, kind: 'refused', text: 'Yine olmadı.' });
  await answer('Tekrar Dene');
  expect(unsentPhotos.get()[0]!.photo.reason).toBe('Yine olmadı.');
  await answer('Sil');
  expect([stored(), unsentPhotos.get(), await kept()]).toEqual([['iki'], [], []]);
});
