/*
 * Tests how a conversation sends, fetches and deletes messages, and then the plain rules for
 * merging, rights and times. Calls to the webservice end up in a small server held in memory,
 * which works on the rows in stored and takes the fate of each sent message from the queue
 * mishaps. The tests share one conversation ID and module state, so each starts with cleared
 * messages and a new login number. The same two steps in the middle of a test play a logout and
 * the next login. Where retries matter the clock is faked, and a test moves it on by hand.
 */
import { chat } from '@/core/chat';
import { data } from '@/core/data';
import { webservice } from '@/core/webservice';
import { largeTexts } from '@/platform/largeTexts';
import { toPlainText } from '@/shell/messageText';
import { createConversation, messagesInMemory, sendAllUnsent } from './conversation';
import { type ChatMessageItem, mayDelete, mayWrite, mergeMessages } from './messages';
import { formatMessageTime } from './messageTimes';
import { unsentMessages } from './unsent';

const ME = 1;
const PARTNER = 7;
/**
 * The group test keeps both keys and changes only isGroup and turu, so that nothing but these
 * tells the two conversations apart.
 */
const of = { selfKey: ME, selfName: 'demo', aliciKey: PARTNER, convoKey: PARTNER, channelName: 'depo' };
const ID = chat.conversationId(PARTNER, false);

/** What the server holds, oldest first, and what happens to the next messages sent to it. */
let stored: Record<string, any>[] = [];
/**
 * One entry is taken from the front for each message sent; an empty queue means success. 'lost on
 * the way' and 'answer lost' give the same answer, but only the latter has stored the message. 'no
 * connection' also reports that nothing went out, and 'no answer' never settles.
 */
let mishaps: ('lost on the way' | 'answer lost' | 'refused' | 'no connection' | 'no answer')[] = [];
let sends = 0;
let reads = 0;
let refusesRemoval = false;
let knowsUsers = true;

/**
 * Adds a row as if it had come from the given sender. Keys start at 101 and go up by one from the
 * last row. All rows have the same time, so that can't be what orders them.
 */
const put = (mesaj: string, from = PARTNER, data?: string) => {
  const _key = (stored.at(-1)?._key ?? 100) + 1;
  const tarih = '2026-03-01 09:00:00';
  stored.push({
    _key,
    mesaj,
    data,
    dosya: !!data,
    tarih,
    _key_sis_kullanici_gonderici: from,
    gonderici: String(from),
  });
  return _key;
};

const done = (result?: unknown) => ({ state: 'done', reply: { code: 200, result } });
const refused = { state: 'refused', reply: { code: 202 }, reasons: ['Olmaz'] };

/**
 * Looked up by method name. A method that isn't listed makes the mocked call reject, because
 * undefined can't be called.
 */
const server: Record<string, (args: any) => unknown> = {
  // Gives pages with the newest first. With the keys 101 to 105, lastKey 102, start 1 and limit 2
  // it returns 104 and 103. The filter makes a new array, so reverse doesn't turn stored round.
  sis_chatekran_guncelle: ({ limit, params: { lastKey, start } }) =>
    done(
      stored
        .filter(row => row._key > Number(lastKey))
        .reverse()
        .slice(start, start + limit),
    ),
  sis_okundu_isaretle() {
    reads++;
    return done();
  },
  sis_kullanici_listele: () =>
    knowsUsers ? done([{ _key: ME, kullaniciadi: 'demo' }]) : { state: 'unknown' },
  sis_sohbet_listele: () => done([{ _key: PARTNER, kullaniciadi: 'depo' }]),
  sis_mesaj_gonder({ params }) {
    sends++;
    const mishap = mishaps.shift();
    if (mishap === 'refused') return refused;
    if (mishap === 'no answer') return new Promise(() => {});
    if (mishap === 'lost on the way') return { state: 'unknown' };
    if (mishap === 'no connection') return { state: 'unknown', unsent: true };
    // Only 'answer lost' or no mishap gets this far. The row is stored in both cases, and the
    // answer alone differs.
    const key = put(params.mesaj, ME, params.data);
    return mishap ? { state: 'unknown' } : done(key);
  },
  sis_mesaj_sil: ({ params }) => {
    if (refusesRemoval) return refused;
    stored = stored.filter(row => row._key !== params._key);
    return done();
  },
};

const texts = () => messagesInMemory(ID).map(({ text }) => text);
/**
 * Newest first, the opposite of stored.
 */
const states = () => messagesInMemory(ID).map(({ text, sent, state }) => [text, sent, state]);

// Neither reads nor knowsUsers is reset here, so a test that depends on them has to set them
// itself.
beforeEach(() => {
  stored = [];
  mishaps = [];
  sends = 0;
  refusesRemoval = false;
  chat.clear();
  data.loginNumber++;
  data.datalogin.user_name = 'demo';
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => server[method]!(args) as any);
});

// The equal text sent earlier is the trap: matching by text alone could take the old message for
// the lost one. There must be two in the end, not one or three.
test('a message whose answer was lost is there once, and is not sent again', async () => {
  put('Tamam', ME);
  const talk = createConversation(of);
  await talk.fetchNewAndMarkRead();
  mishaps = ['answer lost'];
  await talk.send({ text: 'Tamam' });
  await talk.fetchNewAndMarkRead();
  expect(states()).toEqual([
    ['Tamam', true, undefined],
    ['Tamam', true, undefined],
  ]);
  expect(sends).toBe(1);
});

// Checks the markup on the server and the one in memory. In the last case '&lt;' was typed by hand
// and must stay those four characters instead of becoming '<'.
test.each(['a<b>c', '3 < 4 & 5 > 4', 'bir\n&lt;iki'])('%s arrives as it was typed', async text => {
  await createConversation(of).send({ text });
  for (const markup of [stored.at(-1)!.mesaj, texts()[0]!])
    expect(toPlainText(markup, { oneLine: false })).toBe(text);
});

// Again an equal text is already stored, and it must not pass for the refused one. The queue is
// empty by the time of sendAgain, so that attempt succeeds.
test('refused: kept as not sent until it is sent again', async () => {
  put('Tamam', ME);
  const talk = createConversation(of);
  await talk.fetchNewAndMarkRead();
  mishaps = ['refused'];
  await talk.send({ text: 'Tamam' });
  // Also when the conversation is left and opened again.
  const later = createConversation(of);
  await later.fetchNewAndMarkRead();
  expect(states()[0]).toEqual(['Tamam', false, 'failed']);
  await later.sendAgain(messagesInMemory(ID)[0]!._id);
  expect(states()).toEqual([
    ['Tamam', true, undefined],
    ['Tamam', true, undefined],
  ]);
  expect(stored).toHaveLength(2);
});

test.each(['lost on the way', 'no connection'] as const)(
  '%s: goes out by itself, and those written after it come after it',
  async mishap => {
    jest.useFakeTimers();
    const talk = createConversation(of);
    await talk.fetchNewAndMarkRead();
    mishaps = [mishap];
    // Not awaited yet: under the faked clock the retry only comes when the test moves the time on.
    const first = talk.send({ text: 'Geliyorum' });
    await jest.advanceTimersByTimeAsync(100);
    expect(states()).toEqual([['Geliyorum', false, 'waiting']]);
    // The conversation was left meanwhile.
    const second = createConversation(of).send({ text: 'Beş dakika' });
    await jest.advanceTimersByTimeAsync(5000);
    await Promise.all([first, second]);
    jest.useRealTimers();
    // The server has them in the order of writing, though the second was sent through another
    // conversation object while the first still waited.
    expect(stored.map(({ mesaj }) => mesaj)).toEqual(['Geliyorum', 'Beş dakika']);
    expect(texts()).toEqual(['Beş dakika', 'Geliyorum']);
  },
);

// The mishaps before the logout keep all three messages back. Afterwards the first attempt fails
// once more, which must neither change the order nor send anything twice.
test('what waited at the logout goes out after the next login, once and in its order', async () => {
  jest.useFakeTimers();
  const talk = createConversation(of);
  await talk.fetchNewAndMarkRead();
  mishaps = Array(9).fill('no connection');
  void talk.send({ text: 'bir' });
  void talk.send({ text: 'iki' });
  void talk.send({ text: 'üç' });
  await jest.advanceTimersByTimeAsync(100);
  chat.clear();
  data.loginNumber++;
  mishaps = ['no connection'];
  await createConversation(of).fetchNewAndMarkRead();
  await jest.advanceTimersByTimeAsync(15_000);
  jest.useRealTimers();
  expect(stored.map(({ mesaj }) => mesaj)).toEqual(['bir', 'iki', 'üç']);
});

const photo = { name: 'raf.png', type: 'image/png', size: 3, base64: 'AAAA' };

test('a photo is neither shown nor sent before it is stored on the device, because it would be lost if the app were killed', async () => {
  let store = () => {};
  // The executor runs at once, so store can already end the writing when send is called. Here done
  // is the resolver of the promise, not the helper above.
  jest.spyOn(largeTexts, 'set').mockReturnValue(new Promise(done => (store = done)));
  const talk = createConversation(of);
  await talk.fetchNewAndMarkRead();
  const sent = talk.send({ text: '', file: { ...photo, base64: 'A'.repeat(60_000) } });
  put('Hangi raf?');
  await talk.fetchNewAndMarkRead();
  // While the device is still writing, a fetch may bring in other messages, but the photo stays
  // 'new' and no send has reached the server. Its text was empty, so the file name stands in.
  expect([sends, ...states()]).toEqual([0, ['raf.png', false, 'new'], ['Hangi raf?', true, undefined]]);
  store();
  await sent;
  expect(states()).toContainEqual(['raf.png', true, undefined]);
  // Nothing is still being written when the next test stops the clock.
  await unsentMessages.read(ID);
});

// Changing firma_kodu between the logins shows that the waiting messages aren't bound to it. The
// counter reads is set to 0 by hand, since earlier tests have raised it.
test('after a login what was left goes out by itself, photos too, in whichever company, and nothing counts as read by that', async () => {
  jest.useFakeTimers();
  const talk = createConversation(of);
  await talk.fetchNewAndMarkRead();
  mishaps = Array(9).fill('no connection');
  void talk.send({ text: 'Geliyorum' });
  void talk.send({ text: '', file: photo });
  await jest.advanceTimersByTimeAsync(100);
  chat.clear();
  data.loginNumber++;
  data.firma_kodu = 2;
  mishaps = [];
  reads = 0;
  put('Neredesin?');
  await sendAllUnsent();
  // sendAllUnsent comes back before everything is out; the rest follows as the clock moves on.
  expect(messagesInMemory(ID).some(({ sent }) => !sent)).toBe(true);
  await jest.advanceTimersByTimeAsync(5000);
  jest.useRealTimers();
  expect(stored.map(({ mesaj, data }) => [mesaj, data])).toEqual([
    ['Neredesin?', undefined],
    ['Geliyorum', undefined],
    ['raf.png', 'AAAA'],
  ]);
  // Sending in the background leaves the partner's question unread. Only the fetch of an opened
  // conversation marks it.
  expect(reads).toBe(0);
  await createConversation(of).fetchNewAndMarkRead();
  expect(reads).toBe(1);
});

test('unsent messages of an earlier login are only sent once the user’s own record is loaded', async () => {
  jest.useFakeTimers();
  mishaps = ['no connection'];
  void createConversation(of).send({ text: 'Geliyorum' });
  await jest.advanceTimersByTimeAsync(100);
  chat.clear();
  data.loginNumber++;
  knowsUsers = false;
  // Called only once. After knowsUsers turns true there is no second call, so this one has to keep
  // trying by itself.
  void sendAllUnsent();
  await jest.advanceTimersByTimeAsync(10_000);
  expect(stored).toEqual([]);
  knowsUsers = true;
  await jest.advanceTimersByTimeAsync(10_000);
  jest.useRealTimers();
  expect(stored.map(({ mesaj }) => mesaj)).toEqual(['Geliyorum']);
});

test('what waits for a person never goes to the group with the same key', async () => {
  jest.useFakeTimers();
  const talk = createConversation(of);
  await talk.fetchNewAndMarkRead();
  mishaps = ['no connection'];
  void talk.send({ text: 'Yalnız sana' });
  await jest.advanceTimersByTimeAsync(100);
  chat.clear();
  data.loginNumber++;
  const group = createConversation({ ...of, isGroup: true, turu: 'O' });
  await group.fetchNewAndMarkRead();
  await jest.advanceTimersByTimeAsync(5000);
  jest.useRealTimers();
  // The one send is the failed first attempt. Five seconds with the group open have added none.
  expect(sends).toBe(1);
  await createConversation(of).fetchNewAndMarkRead();
  // The clock is real again by now, so the test gives the sending a moment to finish.
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(stored.map(({ mesaj }) => mesaj)).toEqual(['Yalnız sana']);
});

// The send of the photo never settles. After 5 seconds the text still waits behind it, after 16
// both texts are out in their order, so the limit lies somewhere between.
test('a photo without an answer holds up no text for long', async () => {
  jest.useFakeTimers();
  const talk = createConversation(of);
  await talk.fetchNewAndMarkRead();
  mishaps = ['no answer'];
  void talk.send({ text: '', file: photo });
  void talk.send({ text: 'Bu raf' });
  await jest.advanceTimersByTimeAsync(5000);
  expect(stored).toEqual([]);
  void talk.send({ text: 'boş' });
  await jest.advanceTimersByTimeAsync(11_000);
  jest.useRealTimers();
  expect(stored.map(({ mesaj }) => mesaj)).toEqual(['Bu raf', 'boş']);
});

test('on a full device a photo takes no text with it, and its name stays', async () => {
  // item is declared further down. That works because the test body only runs once the whole
  // module has been evaluated.
  const waiting = (text: string, image?: string) => ({
    ...item({ sent: false, dosya: !!image, text, image }),
    _id: text,
  });
  // Storing the large content fails, yet write must not reject. Both entries come back, the photo
  // just without its image.
  jest.spyOn(largeTexts, 'set').mockRejectedValue(new Error('full'));
  await unsentMessages.write(ID, [waiting('Bu raf'), waiting('raf.png', 'A'.repeat(60_000))]);
  const left = await unsentMessages.read(ID);
  expect(left.map(({ text, image }) => [text, image])).toEqual([
    ['Bu raf', undefined],
    ['raf.png', undefined],
  ]);
  // Empties the list, which would otherwise be found by later tests under the same ID.
  await unsentMessages.write(ID, []);
});

// Without its content the file can't go out: it shows as 'failed', sendAgain doesn't reach the
// server, and it stays until the user removes it.
test('a file of which only the name is left is neither forgotten nor sent empty', async () => {
  const left = { ...item({ sent: false, dosya: true, text: 'raf.png' }), _id: 'yeni-1' };
  await unsentMessages.write(ID, [left]);
  const talk = createConversation(of);
  await talk.fetchNewAndMarkRead();
  expect(states()).toEqual([['raf.png', false, 'failed']]);
  await talk.sendAgain(left._id);
  expect(sends).toBe(0);
  await talk.removeMessage(left);
  expect(states()).toEqual([]);
});

test('a hundred messages since the last look are all there, one’s own from another device too', async () => {
  put('ilk');
  const talk = createConversation(of);
  await talk.fetchNewAndMarkRead();
  // The odd numbers are the user's own, but this conversation never sent them, so they have to
  // come in through the fetch.
  for (let i = 1; i <= 100; i++) put(String(i), i % 2 ? ME : PARTNER);
  await talk.fetchNewAndMarkRead();
  expect(texts()).toEqual([...Array.from({ length: 100 }, (_, i) => String(100 - i)), 'ilk']);
});

test('older pages leave no gap when others have removed messages meanwhile', async () => {
  for (let i = 1; i <= 80; i++) put(String(i));
  const talk = createConversation(of);
  await talk.fetchNewAndMarkRead();
  // Removes '61' to '70', which moves all older rows ten places forward in the server's pages.
  // Counting on from the number of messages already held would skip ten of them. The removed ones
  // are still expected, because they were fetched before.
  stored.splice(60, 10);
  while (await talk.fetchOlder());
  expect(texts()).toEqual(Array.from({ length: 80 }, (_, i) => String(80 - i)));
});

// The refusal must leave the message in memory; the second attempt is accepted and takes it out.
test('a message disappears once the server has deleted it, not before', async () => {
  put('Yanlış', ME);
  const talk = createConversation(of);
  await talk.fetchNewAndMarkRead();
  const [message] = messagesInMemory(ID);
  refusesRemoval = true;
  await talk.removeMessage(message!);
  expect(texts()).toEqual(['Yanlış']);
  refusesRemoval = false;
  await talk.removeMessage(message!);
  expect(texts()).toEqual([]);
});

const item = (by: Partial<ChatMessageItem>) =>
  ({ _id: 5, text: 'a', createdAt: '2026-03-01 09:00:00', own: true, sent: true, ...by }) as ChatMessageItem;

// The first list is what is held, the second has a filler instead of the content. The merged
// message must keep the content and its type.
test('a file that was fetched isn’t fetched again', () => {
  const [message] = mergeMessages(
    [item({ dosya: true, image: 'data:image/png;base64,AA', dataType: 'image/png' })],
    [item({ dosya: true, image: 'tempImageData' })],
  );
  expect(message).toMatchObject({ image: 'data:image/png;base64,AA', dataType: 'image/png' });
});

// Messages are from 09:00:00 and the limit excludes its end: 299 seconds is young enough, 300
// isn't. Administrators come as bigint and must match the number in selfKey. In a group with turu
// 'O' an administrator may delete even after 14 hours, with 'G' not.
test.each([
  ['own, young', {}, { now: '09:04:59' }, true],
  ['own, five minutes old', {}, { now: '09:05:00' }, false],
  ['own, without the right', {}, { mayOwn: false }, false],
  ['of another', { own: false }, {}, false],
  [
    'of another, in my private group',
    { own: false },
    { turu: 'O', yoneticiler: [1n], now: '23:00:00' },
    true,
  ],
  ['of another, in my general group', { own: false }, { turu: 'G', yoneticiler: [1n] }, false],
])('who may delete a message: %s', (_, message, { now = '09:01:00', ...by }: any, may) => {
  // Without a time zone this is read as local time.
  const at = new Date(`2026-03-01T${now}`);
  expect(mayDelete(item(message), { selfKey: ME, mayOwn: true, ...by, now: at })).toBe(may);
});

// A missing value or 'H' lets everyone write, 'E' and true only administrators. Key 1 is not in
// [2], but has to be found in [1n].
test.each([
  [undefined, [], true],
  ['H', [], true],
  ['E', [2], false],
  [true, [1n], true],
])('who may write: readonly %s, administrators %s', (readOnly, yoneticiler, may) => {
  expect(mayWrite({ selfKey: ME, readOnly, yoneticiler })).toBe(may);
});

// Seen from 12 March the same day gives the time, and up to seven days back the weekday. Midnight
// on the 5th is just within that, one minute earlier gives the date.
test.each([
  ['2026-03-12 08:05:00', '08:05'],
  ['2026-03-11 23:59:00', 'Çarşamba'],
  ['2026-03-05 00:00:00', 'Perşembe'],
  ['2026-03-04 23:59:00', '04.03.2026'],
])('the list says when something was written: %s', (time, text) => {
  expect(formatMessageTime(time, '2026-03-12')).toBe(text);
});
