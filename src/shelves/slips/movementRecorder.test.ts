/*
 * Runs a `MovementRecorder` against a small warehouse that answers its calls from memory, and
 * checks what was booked for a given order of scans. `hall` builds both sides: `read` puts codes
 * into the scan queue, the recorder asks `answer` about them, and bookings end up in `booked`,
 * with the removed or refused ones marked in `taken`. The tests compare these arrays with the
 * movement that is still in hand, the failed codes and the number that waits for the next code. A
 * killed app is played by two halls with the same slip key, of which the second restores the draft
 * of the first, so tests that restore drafts use a key of their own or the default one.
 */
import type { Row } from '@/core/keys';
import { methods, shelfSlipKinds, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import type { CallOutcome } from '@/core/webservice';
import { answeringNumbers, scanOf } from '@/framework/barcode/testing';
import { layers } from '@/ui/dialogs/layers';
import { MovementRecorder } from './movementRecorder';
import type { SlipHeader } from './slipHeader';

// A killed app holds no names.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));
// A browser: its network can send a call twice.
jest.mock('@/platform/network', () => ({ systemMayResend: true }));

/**
 * `hall` spreads this into a new object with its own key and kind of slip. A test can therefore
 * close its slip by setting `surec` without changing the slip of the others.
 */
const header: SlipHeader = {
  _key: 1n,
  fisno: 'RF1',
  tarih: '',
  saat: '',
  aciklama: '',
  turu: shelfSlipKinds.entry,
  belgeturu: shelfSlipSources.IRS,
  surec: '1',
  _key_sis_depo: 7n,
};
const done = (result?: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } });

/**
 * The reason "?" is the text that the user would see. Tests find it again in `problem` or as the
 * reason of a failed code, which shows that the server's words get through.
 */
const refused: CallOutcome = { state: 'refused', reply: { code: 400 }, reasons: ['?'] };

/** Two dispatch notes with the same goods, of which the second one has all lots. */
const NOTES = ['first', 'second'].map(_key_kalem => ({
  _key_kalem,
  _key_scf_stokkart: 'notes',
  _key_scf_stokkart_birimleri: 'piece',
  takip: 'L',
  kalanmiktar: '18',
}));

const TWO = ['box 2', 'piece 30', 'piece 40'].map((text, _key_kalem) => {
  const [_key_scf_stokkart_birimleri, kalanmiktar] = text.split(' ');
  return { _key_kalem, _key_scf_stokkart: 'two', _key_scf_stokkart_birimleri, takip: 'B', kalanmiktar };
});

/** A hall with stocks "u1", "u2" …, of which a document wants a box of six "u6", "two" for two customers, by the box and by the piece, "s1" kept by serial, three "l1" of two lots, boxes of six "l6", shelves "A", "B", "C", and whatever the test makes of a booking. */
function hall(
  turu: string = shelfSlipKinds.entry,
  book: (kart: Row) => CallOutcome | Promise<CallOutcome> = () => done(),
  isUnnamed = false,
  _key = header._key,
) {
  // Holds each booking that was sent, also those that were refused or got no answer. The position
  // in the array serves as the key of the operation, so nothing may be removed from it: what no
  // longer counts has its position in `taken`.
  const booked: Row[] = [];
  const taken: unknown[] = [];
  let isDark = false;
  // Plays the server: gets a method with its arguments and returns the outcome. The bookings come
  // first, as their outcome decides what later calls get to see; product and shelf lookups share
  // one method and are told apart by `islem`.
  const answer = (method: string, args: Row): CallOutcome | Promise<CallOutcome> => {
    if (method === methods.rafYeriFisiGuncelle) {
      booked.push(args.kart);
      const outcome = book(args.kart);
      // Looks at the outcome without awaiting it. A promise has no `state` of its own, so a `book`
      // that answers later leaves the list of operations readable and its booking listed, even if
      // it resolves to "unknown". The last test relies on that, and the tests with a plain unknown
      // outcome rely on the opposite.
      isDark = 'state' in outcome && outcome.state === 'unknown';
      // The booking was pushed just before, so the last position is that of the refused one. A
      // `book` that adds a colleague's operation shifts this: pushed behind, the colleague's copy
      // is marked and the first one stays listed; put in front, the own one is marked.
      if ('state' in outcome && outcome.state === 'refused') taken.push(booked.length - 1);
      return outcome;
    }
    // Without an answer it can't be seen either whether it was booked.
    if (method === 'scf_rafyeri_fisi_islemler_listele' && isDark) return { state: 'unknown' };
    // "u2" and "u8" hang on boxes of twelve.
    if (method === methods.barkodOku)
      return done([
        {
          _key_secilibirim: /^u[28]/.test(args.barkodlist[0]) ? 'box' : 'piece',
          stokkart: {
            m_birimler: [{ _key: 'piece', m_barkodlar: [{ barkod: '2700042', turu: 'M', ondalik: '3' }] }],
          },
        },
      ]);
    // Must stand before the general answer for units. "u28" also matches the pattern for boxes
    // above, so its unit is known to be a box, but not how many pieces are in it.
    if (method === 'scf_stokkart_birimleri_listele' && args.filters[0].value === 'u28') return refused;
    // The factors count pieces. A scan of a box for a line in pieces makes 12 / 1 = 12, and a
    // piece for a line in sixes makes 1 / 6 of its unit.
    if (method === 'scf_stokkart_birimleri_listele')
      return done([
        { _key: 'piece', carpan: '1' },
        { _key: 'box', carpan: '12' },
        { _key: 'six', carpan: '6' },
      ]);
    // The shelves that hold a product come from `mevcutrafyerleri` with a key alone. If
    // `rafYeriStokMiktar` refuses, as with `isUnnamed`, the code "B" can still be read here.
    if (method === 'scf_rafyeri_listele') return done([{ _key: 'B', kod: 'B' }]);
    // The rows get their positions as keys before the filter runs. The other way round, a removed
    // operation would shift the keys of those behind it, and deleting by key would hit the wrong
    // one.
    if (method === 'scf_rafyeri_fisi_islemler_listele')
      return done(
        booked
          .map(({ miktar }, _key) => ({ _key, miktar, rafyerikodu: 'A' }))
          .filter(({ _key }) => !taken.includes(_key)),
      );
    if (method === methods.rafYeriStokMiktar && isUnnamed) return refused;
    if (method === methods.rafYeriStokMiktar)
      return done(['A', 'B'].map(kod => ({ _key_scf_rafyeri: kod, rafyerikodu: kod, rafyerimiktar: '5' })));
    // The default case below knows just barcodes such as "u1", "s1", "l1" or those that begin with
    // 27. "two" and "notes" would be unknown there, so they are answered before it.
    if (args.islem === 'barkodkontrol' && args.barkod === 'two') return done(TWO);
    if (args.islem === 'barkodkontrol' && args.barkod === 'notes') return done(NOTES);
    switch (args.islem) {
      case 'islemsil':
        taken.push(args._key);
        return done();
      case 'rafbarkod':
        // Exactly one letter from A to C is a shelf. "D14" gets an empty list, which means an
        // unknown code and not a failed call.
        return done(/^[ABC]$/.test(args.barkod) ? [{ _key: args.barkod, kod: args.barkod }] : []);
      case 'mevcutrafyerleri':
        // Unless a test replaces the transport, all products lie on "B" and nowhere else. That is
        // why exits and transfers begin with "B" chosen without a scan, and why "A" or "C" can
        // then just be the target.
        return done([{ _key_scf_rafyeri: 'B' }]);
      // Answers with the line of the product that has this number, by asking itself for "s1" or
      // "l1". For an unknown number `barkod` is false, which the pattern of the default case reads
      // as the text "false" and doesn't match, so the list is empty.
      case 'serilotkontrol': {
        const isKnown = args.serilot.startsWith(args.turu === 'S' ? 'BO-' : 'PEY-');
        return answer(method, { barkod: isKnown && `${args.turu.toLowerCase()}1` });
      }
      // What is left of a lot comes in pieces, not in the line's unit: the 12.0 of "l6" are 12 / 6
      // = 2 of its boxes. The note "first" has nothing of any lot, so a lot has to lead to the
      // second note.
      case 'lotmiktar':
        return done(
          args._key_kalem === 'first' ? [] : [{ kalanmiktar: args._key_kalem === 'l6' ? '12.0' : '2.0' }],
        );
      // The barcode doubles as key of the line and of the product, which lets the expectations
      // name goods by what was scanned. The decimals in "3.0000000000" are there on purpose:
      // bookings have to say "3".
      default:
        return done(
          /^([usl]\d|27)/.test(args.barkod)
            ? [
                {
                  _key_kalem: args.barkod,
                  _key_scf_stokkart: args.barkod,
                  _key_scf_stokkart_birimleri: /^[ul]6/.test(args.barkod) ? 'six' : 'piece',
                  takip: { s: 'S', l: 'L' }[args.barkod[0] as 's'] ?? 'B',
                  kalanmiktar: /^(u[69]|27)/.test(args.barkod)
                    ? '1.0'
                    : args.barkod === 'u8'
                      ? '30.0'
                      : '3.0000000000',
                },
              ]
            : [],
        );
    }
  };
  // Retries follow at once, as `waitBeforeRetry` doesn't wait. With a real pause they would come
  // after the 20 ms of `settle`, and the tests would look too early.
  const io = {
    send: async (method: string, args: Row) => answer(method, args),
    waitBeforeRetry: async () => {},
  };
  const recorder = new MovementRecorder(
    { ...header, _key, turu },
    [5n],
    { decimals: 2, proposesLotQuantity: true },
    io,
  );
  // Adds all codes before it waits, so that later ones are in the queue while the first is still
  // being looked up. A code such as "2 u1" carries a number typed before it. Without codes it just
  // gives the recorder time to go on.
  const read = (...codes: string[]) => {
    for (const code of codes) recorder.scans.add('barkod', scanOf(code));
    return settle();
  };
  return { work: recorder, read, booked, taken };
}
/**
 * Waits on a real timer until the chains of promises have run out. Where calls are slowed down or
 * a question has to appear first, 20 ms are too short, and the test waits for 100 to 500 ms
 * instead.
 */
const settle = () => new Promise(resolve => setTimeout(resolve, 20));
const pairs = (booked: Row[]) => booked.map(one => `${one._key_kalem} ${one._key_scf_rafyeri}`);

test('codes read faster than they are booked keep their order and their shelves', async () => {
  const { work: recorder, read, booked } = hall();
  await read('u1', 'A', 'u2', 'B', 'u3');
  // No shelf was read twice, so nothing is booked by the scans themselves. Each round books the
  // movement in hand, and the wait lets the queue bring the next product with its shelf.
  for (let n = 0; n < 3; n++) {
    await recorder.sender.addMovement();
    await settle();
  }
  // The last one stays on the shelf before it.
  expect(pairs(booked)).toEqual(['u1 A', 'u2 B', 'u3 B']);
  expect(booked[0]).toMatchObject({ miktar: '3', _key_scf_rafyeri_dest: 0 });
  expect(recorder.hasPendingInput).toBe(false);
});

test('a code that is neither stock nor shelf is kept, and stops nothing', async () => {
  const { work: recorder, read } = hall();
  await read('???', 'u1');
  expect(recorder.scans.failedCodes).toMatchObject([{ text: '???', reason: 'Barkod bulunamadı' }]);
  expect(recorder.input.pendingMovement.get()?.code).toBe('u1');
});

test('a code that nobody knows doesn’t keep goods in hand from their shelf', async () => {
  const { work: recorder, read, booked } = hall();
  await read('u1', '???', 'A');
  // "A" came behind another code, so it isn't clear whose shelf it is, and the user is asked. His
  // answer chooses the shelf for "u1"; the reading of "A" after that confirms it.
  await answeringNumbers(/Bu ürün/, new Promise(resolve => setTimeout(resolve, 300)));
  await read('A');
  expect(pairs(booked)).toEqual(['u1 A']);
  expect(recorder.scans.failedCodes).toMatchObject([{ text: '???', reason: 'Barkod bulunamadı' }]);
});

test('a double tap books once; without an answer the stock stays in hand and nothing is sent again', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.entry, () => ({ state: 'unknown' }));
  await read('u1', 'A');
  // Both calls start before either has an answer, as with a double tap. The unknown outcome also
  // makes the list of operations unreadable, so the recorder can't find out whether the booking
  // got in and keeps it as "unheard".
  await Promise.all([recorder.sender.addMovement(), recorder.sender.addMovement()]);
  expect(booked).toHaveLength(1);
  expect(recorder.input.pendingMovement.get()?.sent).toBe('unheard');
  expect(recorder.input.pendingMovement.get()?.code).toBe('u1');
});

test('goods are only taken from a shelf that holds them; the only one is proposed', async () => {
  const { work: recorder, read } = hall(shelfSlipKinds.exit);
  await read('u1');
  expect(recorder.input.shelf.get()?.kod).toBe('B');
  await read('C');
  expect(recorder.scans.failedCodes).toHaveLength(1);
  expect(recorder.input.shelf.get()?.kod).toBe('B');
  // The wrong shelf stays among the failed codes until the right one is read. That clears it, so
  // that the user doesn't have to deal with a mistake that is already corrected.
  await read('B');
  expect(recorder.scans.failedCodes).toEqual([]);
});

test('goods that move take the next shelf as the one they come to', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
  await read('u1', 'C');
  await recorder.sender.addMovement();
  expect(booked).toMatchObject([{ _key_scf_rafyeri: 'B', _key_scf_rafyeri_dest: 'C' }]);
});

test('pieces that are read one by one are booked together', async () => {
  const { read, booked } = hall(shelfSlipKinds.transfer);
  // The line has 1.0 left, yet three readings make 3: a transfer may go beyond what the line says.
  // "B" is where the goods leave, the first "C" the target, and the second "C" books. The later
  // "u9" starts again at 1.
  await read('u9', 'u9', 'u9', 'B', 'C', 'C', 'u9', 'B', 'A', 'A');
  expect(booked.map(one => one.miktar)).toEqual(['3', '1']);
});

test('a piece that is read on top of a typed half leaves the half', async () => {
  const { work: recorder, read } = hall(shelfSlipKinds.transfer);
  await read('u9');
  recorder.input.setQuantity('0.5');
  await read('u9');
  expect(recorder.input.pendingMovement.get()?.amount).toBe('1.5');
});

test('a shelf that is read twice books, without a button', async () => {
  const { work: recorder, read, booked } = hall();
  // "B" is still chosen from "u2" when "u3" comes, but that is a proposal. The first "B" behind
  // "u3" makes it the shelf of "u3", and one more is needed to book.
  await read('u1', 'A', 'A', 'u2', 'B', 'B', 'u3', 'B');
  expect(pairs(booked)).toEqual(['u1 A', 'u2 B']);
  await read('B');
  expect(pairs(booked)).toEqual(['u1 A', 'u2 B', 'u3 B']);
  expect(recorder.hasPendingInput).toBe(false);
});

test('a shelf that is read while a quantity is being typed waits for it', async () => {
  const { work: recorder, read, booked } = hall();
  await read('u1');
  // While this is set the queue stands still. Otherwise the two readings of "A" would book the
  // proposed 3 before the typed 12 has been taken over.
  recorder.input.isTypingQuantity.set(true);
  await read('A', 'A', 'u2');
  expect(booked).toEqual([]);
  recorder.input.setQuantity('12');
  recorder.input.isTypingQuantity.set(false);
  await settle();
  expect(booked.map(({ miktar }) => miktar)).toEqual(['12']);
  expect(recorder.input.pendingMovement.get()?.code).toBe('u2');
});

test.each<[what: string, codes: string[], booked: string[], inHand: string | undefined]>([
  ['the shelf that was read before it', ['B', 'button'], ['u3 B'], undefined],
  ['the quantity that was typed before it', ['B', '12', 'button'], ['u3 B 12'], undefined],
  ['goods that are on their shelf by then', ['B', 'B', 'button', 'u4'], ['u3 B'], 'u4'],
  ['goods that have come since, so that the shelf before may be wrong', ['u4', 'button'], [], 'u3'],
  ['a shelf that nobody knows', ['D14', 'button'], [], 'u3'],
  ['the goods themselves', ['A', 'A', 'u4', 'B', 'button'], ['u3 A', 'u4 B'], undefined],
  ['the goods before others that have come in hand by then', ['B', 'B', 'u4', 'button'], ['u3 B'], 'u4'],
])(
  'a press of the button doesn’t overtake what a slow network has left unanswered: %s',
  async (_, inputs, there, inHand) => {
    const { work: recorder, read, booked } = hall();
    await read('u1', 'A', 'A', 'u3');
    const { transport } = recorder.calls;
    const { send } = transport;
    // The network becomes slow after "u1" is booked and "u3" is in hand with "A" proposed. From
    // here on the inputs follow each other without a wait, so the button is pressed while the
    // codes before it are still unanswered.
    transport.send = async (method, args) => {
      await new Promise(resolve => setTimeout(resolve, 10));
      return send(method, args);
    };
    for (const input of inputs)
      if (input === 'button') void recorder.addByButton();
      else if (input === '12') recorder.typedQuantity.setLastQuantity(input);
      else recorder.scans.add('barkod', { no: input });
    await new Promise(resolve => setTimeout(resolve, 400));
    // Leaves out the booking of "u1", which all cases share, and names the quantity if it isn't
    // the proposed 3. So "u3 B 12" is a typed 12, and "u3 B" all that was left.
    const [, ...later] = booked.map(one =>
      [one._key_kalem, one._key_scf_rafyeri, ...(one.miktar === '3' ? [] : [one.miktar])].join(' '),
    );
    expect([later, recorder.input.pendingMovement.get()?.code]).toEqual([there, inHand]);
    // A button press waits in the queue as an entry of the kind "ekle". One that was left over
    // would book whatever came in hand later.
    expect(recorder.scans.codes.get().filter(({ kind }) => kind === 'ekle')).toEqual([]);
  },
);

test.each<[what: string, codes: string[], booked: string[], inHand: string | undefined]>([
  ['is made up for later', ['u1', 'A', 'u2', 'A'], ['u1 A'], 'u2'],
  ['comes after more goods and another shelf', ['u1', 'A', 'u2', 'B', 'u3', 'A'], ['u1 A'], 'u2'],
  ['is for goods that never had a first one', ['u1', 'u2', 'A', 'A'], [], 'u1'],
  ['leaves the next goods to their own shelf', ['u1', 'A', 'u2', 'A', 'B', 'B'], ['u1 A', 'u2 B'], undefined],
])('a second reading of the shelf that %s', async (_, codes, there, inHand) => {
  const { work: recorder, read, booked } = hall();
  // One by one, as a worker reads them, and all at once, as a slow server meets them.
  for (const code of codes) await read(code);
  expect([pairs(booked), recorder.input.pendingMovement.get()?.code]).toEqual([there, inHand]);
  // Needs a hall of its own, as the first one already has bookings and goods in hand. Both have to
  // end alike, whether the codes met an idle queue or a full one.
  const hurried = hall();
  await hurried.read(...codes);
  expect([pairs(hurried.booked), hurried.work.input.pendingMovement.get()?.code]).toEqual([there, inHand]);
});

test('why goods were refused stays until they are dealt with, whatever is read meanwhile', async () => {
  const full: CallOutcome = { state: 'refused', reply: { code: 501 }, reasons: ['A rafı dolu.'] };
  const { work: recorder, read } = hall(shelfSlipKinds.entry, ({ _key_scf_rafyeri: shelf }) =>
    shelf === 'A' ? full : done(),
  );
  await read('u1', 'A', 'A', 'u2');
  expect(recorder.input.problem.get()).toBe('A rafı dolu.');
  // Another shelf alone doesn't clear the text: `setShelf` takes back just a problem that named
  // the missing input. The refusal remains until "u1" is booked on "B" and "u2" follows.
  recorder.input.setShelf({ _key: 'B' as never, kod: 'B' }, 'shelf');
  await recorder.sender.addMovement();
  await settle();
  expect([recorder.input.problem.get(), recorder.input.pendingMovement.get()?.code]).toEqual([
    undefined,
    'u2',
  ]);
});

test('goods that were refused leave the next ones their own shelf, however many have been read by then', async () => {
  const {
    work: recorder,
    read,
    booked,
  } = hall(shelfSlipKinds.entry, kart =>
    kart._key_kalem === 'u1' && kart._key_scf_rafyeri === 'A' ? refused : done(),
  );
  await read('u1', 'A', 'A', 'u2', 'A', 'A', 'u3', 'A', 'A');
  recorder.input.setShelf({ _key: 'B' as never, kod: 'B' }, 'shelf');
  await recorder.sender.addMovement({ isByUser: true });
  await settle();
  // The refused attempt is listed as well. "B" was chosen by hand for "u1" alone; "u2" and "u3"
  // keep the "A" that was read behind them.
  expect(pairs(booked)).toEqual(['u1 A', 'u1 B', 'u2 A', 'u3 A']);
});

test('goods that move: the shelf they leave, the one they come to, and that one again', async () => {
  const { read, booked } = hall(shelfSlipKinds.transfer);
  await read('u1', 'B', 'C', 'C', 'u2', 'B', 'A', 'A');
  expect(booked.map(one => `${one._key_scf_rafyeri} ${one._key_scf_rafyeri_dest}`)).toEqual(['B C', 'B A']);
});

test('where nobody says what lies where, the first shelf is still the one that goods leave', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
  const { transport } = recorder.calls;
  const { send } = transport;
  transport.send = async (method, args) => (args.islem === 'mevcutrafyerleri' ? refused : send(method, args));
  // Without a list of holding shelves the order decides. When "B" is read for "u2", the shelves
  // "A" and "C" are both still chosen from "u1"; `shelfRoleOf` takes two such shelves for those of
  // the product before, so "B" is the one that the goods leave.
  await read('u1', 'A', 'C', 'C', 'u2', 'B', 'C', 'C');
  expect(booked.map(one => `${one._key_scf_rafyeri} ${one._key_scf_rafyeri_dest}`)).toEqual(['A C', 'B C']);
});

test('goods that only lie where the ones before have gone leave that shelf, without a question', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
  await read('u1', 'B', 'A', 'A');
  const { transport } = recorder.calls;
  const { send } = transport;
  // Set after "u1" has moved, which had to find its goods on "B". "u2" lies on "A" alone, so that
  // shelf is chosen for it at once, although "A" was the target just before, and reading it
  // confirms the choice.
  const there = done([{ _key_scf_rafyeri: 'A' }]);
  transport.send = async (method, args) => (args.islem === 'mevcutrafyerleri' ? there : send(method, args));
  await read('u2', 'A', 'C', 'C');
  expect(booked.map(one => `${one._key_scf_rafyeri} ${one._key_scf_rafyeri_dest}`)).toEqual(['B A', 'A C']);
});

test('goods whose own shelf was read for the ones before don’t leave the shelf of those', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
  const both = done(['A', 'B'].map(_key_scf_rafyeri => ({ _key_scf_rafyeri })));
  const { transport } = recorder.calls;
  const { send } = transport;
  transport.send = async (method, args) => (args.islem === 'mevcutrafyerleri' ? both : send(method, args));
  // The one "B" behind "u2" is the second reading that "u1" still lacked, so it books "A B".
  // Nothing is left to say where "u2" comes from: "C" is its target, but even twice it can't book.
  await read('u1', 'A', 'B', 'u2', 'B', 'C', 'C');
  expect(booked.map(one => `${one._key_scf_rafyeri} ${one._key_scf_rafyeri_dest}`)).toEqual(['A B']);
  expect(recorder.input.pendingMovement.get()?.code).toBe('u2');
});

test.each([
  ['the shelf they leave is read before them, each time', 'A u1 C C B u2 C C', ['A C', 'B C']],
  ['others of them lie where they come to', 'A u1 B B u1 A B B A u1 B B', ['A B', 'A B', 'A B']],
  ['the trigger is pulled twice at the shelf they leave', 'u1 A C C u2 A A B B', ['A C', 'A B']],
  ['others were put aside at their shelf', 'u1 A x u2 B C C', ['B C']],
  ['others before them weren’t found', '??? A B B u1 A C C', ['A C']],
  ['others before them got no answer', 'silence A B B u1 A C C', ['A C']],
  ['the shelf they come to is read once too often', 'u1 A B B B u2 A C C', ['A B', 'A C']],
])('goods that move: %s', async (_, codes, moved) => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
  const { transport } = recorder.calls;
  const { send } = transport;
  const both = done(['A', 'B'].map(kod => ({ _key_scf_rafyeri: kod, rafyerikodu: kod })));
  // Products lie on "A" and "B", and none on "C", which can therefore just be a target. The code
  // "silence" gets no answer, unlike "???", which is answered as unknown; both have to leave the
  // shelves behind them harmless for "u1".
  transport.send = async (method, args) => {
    if (args.barkod === 'silence') return { state: 'unknown' };
    return args.islem === 'mevcutrafyerleri' ? both : send(method, args);
  };
  for (const code of codes.split(' '))
    if (code === 'x') recorder.input.dropMovement();
    else await read(code);
  expect(booked.map(one => `${one._key_scf_rafyeri} ${one._key_scf_rafyeri_dest}`)).toEqual(moved);
});

test('what a colleague has taken in the same moment isn’t called booked: the user is asked', async () => {
  const {
    work: recorder,
    read,
    booked,
  } = hall(shelfSlipKinds.entry, kart => {
    // His came first, and nothing is left for this one.
    booked.push(kart);
    // One of the two equal operations is marked as refused and the other stays listed. The server
    // has said no, yet an operation like the own one exists, so the recorder can't tell whose it
    // is and leaves it to the user.
    return refused;
  });
  await read('u1', 'A', 'A');
  expect(recorder.input.pendingMovement.get()?.sent).toBe('unheard');
  expect(await recorder.sender.settleUnansweredMovement()).toBeUndefined();
  expect(recorder.input.pendingMovement.get()?.code).toBe('u1');
  // So he is about the next goods, now that a colleague is known to work there.
  recorder.input.dropMovement();
  await read('u2', 'A', 'A');
  expect(recorder.input.pendingMovement.get()).toMatchObject({ code: 'u2', sent: 'unheard' });
});

test('goods of which a colleague has taken a part are refused, and can be corrected to what is left', async () => {
  const {
    work: recorder,
    read,
    booked,
  } = hall(shelfSlipKinds.entry, kart => {
    // Put in front, so that `hall` marks the own booking at the end as refused. Listed is then 1
    // where 3 were sent; that can't be the own one, so the refusal counts and the quantity can be
    // changed.
    booked.unshift({ ...kart, miktar: '1' });
    return refused;
  });
  await read('u1', 'A', 'A');
  expect(recorder.input.pendingMovement.get()).toMatchObject({ amount: '3', sent: undefined });
  expect(recorder.input.problem.get()).toBe('?');
});

test('without an answer no shelf that is read sends it again, or changes it', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.entry, () => ({ state: 'unknown' }));
  await read('u1', 'A', 'A', 'A', 'B');
  expect(booked).toHaveLength(1);
  expect(recorder.input.shelf.get()?.kod).toBe('A');
});

test('after the app was killed the stock is in hand again, and what was being booked is asked about', async () => {
  // The booking never gets an answer, which is the state in which the app dies. The first recorder
  // is just left alone and not closed.
  const before = hall(shelfSlipKinds.entry, () => new Promise(() => {}));
  await before.work.restoreDraft();
  await before.read('u1', 'A', 'A', 'u2');
  expect(before.booked).toHaveLength(1);

  const { work: recorder, read, booked } = hall();
  // A colleague's: whether the own one is there, nobody can tell by it.
  const others = [{ miktar: '2' }];
  booked.push(...others);
  await recorder.restoreDraft();
  await read();
  expect(recorder.input.pendingMovement.get()?.sent).toBe('unheard');
  expect([recorder.input.pendingMovement.get()?.code, recorder.input.shelf.get()?.kod]).toEqual(['u1', 'A']);
  // The user says that the goods are stored. This must send nothing, so `booked` still has the
  // colleague's operation alone, and "u2" from the restored queue comes in hand.
  recorder.sender.completeMovement();
  await settle();
  expect(booked).toEqual(others);
  expect(recorder.input.pendingMovement.get()?.code).toBe('u2');
});

test('the second reading of a shelf books its goods also after the app was killed over the next ones', async () => {
  const before = hall(shelfSlipKinds.entry, undefined, false, 10n);
  await before.work.restoreDraft();
  const { transport } = before.work.calls;
  const { send } = transport;
  // The lookup of "u2" never ends, so the codes behind it stay unread, among them the "A" that
  // would have booked "u1". The second recorder has to restore them in their order: "A" books
  // "u1", and the two "B" book "u2".
  transport.send = (method, args) =>
    args.barkod === 'u2' ? new Promise<never>(() => {}) : send(method, args);
  await before.read('u1', 'A', 'u2', 'A', 'B', 'B');
  await new Promise(resolve => setTimeout(resolve, 300));
  const { work: recorder, read, booked } = hall(shelfSlipKinds.entry, undefined, false, 10n);
  await recorder.restoreDraft();
  await read();
  expect(pairs(booked)).toEqual(['u1 A', 'u2 B']);
});

test.each([
  ['got in', 2n, []],
  ['got lost', 3n, ['u1']],
])('a booking that %s while the app was killed is known for what it is', async (fate, key, left) => {
  const before = hall(shelfSlipKinds.entry, () => new Promise(() => {}), false, key);
  await before.work.restoreDraft();
  await before.read('u1', 'A', 'A');
  const { work: recorder, read, booked } = hall(shelfSlipKinds.entry, undefined, false, key);
  // The server is the same one after the restart, so a booking that got in has to be listed in the
  // second hall too. With it the recorder finds "u1" done; with an empty list it has "u1" in hand
  // again, free to be sent.
  if (fate === 'got in') booked.push(...before.booked);
  await recorder.restoreDraft();
  await read();
  expect(recorder.input.pendingMovement.get()?.sent).toBeFalsy();
  expect([recorder.input.pendingMovement.get()?.code].filter(Boolean)).toEqual(left);
});

test('what is left for a slip that a colleague has closed is named, and booked nowhere', async () => {
  const before = hall(shelfSlipKinds.entry, () => refused, false, 9n);
  await before.work.restoreDraft();
  await before.read('u1', 'A', 'A', 'u2', 'B', 'B');
  before.work.close();
  await new Promise(resolve => setTimeout(resolve, 300));
  const { work: recorder, booked } = hall(shelfSlipKinds.entry, undefined, false, 9n);
  recorder.header.surec = shelfSlipStates.done;
  await recorder.restoreDraft();
  await settle();
  // "u1" was in hand with its shelf and appears as one code. "u2" and the two readings of "B" were
  // still waiting behind it, so they are named one by one.
  expect(recorder.scans.failedCodes.map(({ entry }) => entry.no)).toEqual(['u1', 'u2', 'B', 'B']);
  expect(booked).toEqual([]);
});

test('what has its shelf takes no further piece, also after the app was killed', async () => {
  const before = hall(shelfSlipKinds.entry, undefined, false, 4n);
  await before.work.restoreDraft();
  await before.read('2 u1', 'A');
  await new Promise(resolve => setTimeout(resolve, 300));
  const { work: recorder, read } = hall(shelfSlipKinds.entry, undefined, false, 4n);
  await recorder.restoreDraft();
  // Before it had a shelf, another "u1" would have made 3. With "A" chosen the 2 are complete, and
  // this reading is for a further movement that has to wait.
  await read('u1');
  expect(recorder.input.pendingMovement.get()?.amount).toBe('2');
});

test('a stock kept by serial takes the next code as its number, then its shelf', async () => {
  const { work: recorder, read, booked } = hall();
  await read('s1', 'BO-1001', 'A');
  await recorder.sender.addMovement();
  expect(booked).toMatchObject([{ takip: 'S', serilot: 'BO-1001', miktar: '1', _key_scf_rafyeri: 'A' }]);
});

test.each([
  ['serials', 's1', ['BO-1001', 'BO-1002', 'BO-1003']],
  ['lots', 'l1', ['PEY-6', 'PEY-7']],
])(
  '%s that are read one after the other wait for their turn, and are known then',
  async (_, code, numbers) => {
    const { work: recorder, read, booked } = hall();
    const [first, ...more] = numbers;
    // The product and its shelf are read once, for the first number. The numbers behind it are
    // looked up when their turn comes and lead to the same goods, and "A" stays chosen; "???" is
    // last and fails without holding up one of them.
    await read(code, first!, 'A', ...more, '???');
    for (const _ of numbers) {
      await recorder.sender.addMovement();
      await settle();
    }
    expect(booked.map(one => one.serilot)).toEqual(numbers);
    expect(recorder.scans.failedCodes).toMatchObject([{ text: '???', reason: 'Barkod bulunamadı' }]);
  },
);

test.each([
  ['what came of it', ['l1', 'PEY-6'], '2'],
  ['what came of it in boxes', ['l6', 'PEY-6'], '2'],
  ['what was read with it', ['3 l1', '1.5 PEY-6'], '1.5'],
  ['what was read with the goods', ['1.5 l1', 'PEY-6'], '1.5'],
])('of a lot goes onto its shelf %s, not all that came of the goods', async (_, codes, miktar) => {
  const { read, booked } = hall();
  await read(...codes);
  // The expected quantities follow an order: a number typed with the lot, then one typed with the
  // goods, then what is left of the lot. The 3.0 that the line has left aren't proposed once the
  // lot is known.
  await read('A', 'A');
  expect(booked).toMatchObject([{ takip: 'L', serilot: 'PEY-6', miktar }]);
});

test('as long as a lot is due, barcodes of goods aren’t taken for it', async () => {
  const { work: recorder, read, booked } = hall();
  await read('l1', '2 l1', '8690000000012');
  expect(recorder.scans.failedCodes).toMatchObject([
    { text: '8690000000012', reason: 'Lot numarasını okutun.' },
  ]);
  await read('PEY-6', 'A', 'A');
  expect(booked).toMatchObject([{ serilot: 'PEY-6', miktar: '2' }]);
});

test.each([
  ['before its lot', ['l2'], ['PEY-6']],
  ['after its lot', ['l2', 'PEY-6'], []],
])('a number typed for a box of goods kept by lot, %s, is asked about', async (_, before, after) => {
  const { work: recorder, read, booked } = hall();
  const { transport } = recorder.calls;
  const { send } = transport;
  // "l2" hangs on boxes of twelve.
  transport.send = async (method, args) =>
    send(method, method === methods.barkodOku ? { barkodlist: ['u2'] } : args);
  await read(...before);
  // The unit of "l2" is answered like that of "u2", a box of twelve, so 2 can mean boxes or
  // pieces. The answer with "×" takes it for boxes: 2 × 12 = 24, whether the lot was read before
  // or comes later.
  recorder.typedQuantity.setLastQuantity('2');
  await answeringNumbers(/ × /, new Promise(resolve => setTimeout(resolve, 300)));
  await read(...after, 'A', 'A');
  expect(booked).toMatchObject([{ serilot: 'PEY-6', miktar: '24' }]);
});

test.each<[typesFirst: boolean, answer: RegExp, booked: [code: string, quantity: string][]]>([
  [
    true,
    /5 Sonraki kod/,
    [
      ['u1', '3'],
      ['u4', '5'],
    ],
  ],
  [
    true,
    /^5 u1/,
    [
      ['u1', '5'],
      ['u4', '3'],
    ],
  ],
  // He types his numbers after the codes.
  [
    false,
    /5 Sonraki kod/,
    [
      ['u1', '5'],
      ['u4', '3'],
    ],
  ],
])(
  'a number between goods whose shelf was forgotten and the next ones: %s, %s',
  async (typesFirst, answer, expected) => {
    const { work: recorder, read, booked } = hall();
    recorder.scans.nextQuantity.isTypedFirst = typesFirst;
    await read('u1');
    // The lines of the hall have no product name, so the question could not name the goods in
    // hand. The second case needs "u1" in the text of its answer.
    recorder.input.pendingMovement.set({ ...recorder.input.pendingMovement.get()!, name: 'u1' });
    recorder.typedQuantity.setLastQuantity('5');
    await read('u4');
    await answeringNumbers(answer, new Promise(resolve => setTimeout(resolve, 100)));
    await read('A');
    expect(recorder.input.problem.get()).toMatch(/^Önce bu ürünün rafını okutun/);
    await answeringNumbers(/Bu ürün/, new Promise(resolve => setTimeout(resolve, 100)));
    expect(recorder.input.problem.get()).toMatch(/^Önce bu ürünün rafını yeniden okutun/);
    // The first "A" confirms "u1", whose shelf the user has just named; the other two choose and
    // confirm the shelf of "u4". If he types numbers after the codes, no question about the 5
    // comes and it stays with "u1".
    await read('A', 'A', 'A');
    expect(booked.map(one => [one._key_kalem, one.miktar])).toEqual(expected);
  },
);

test('a shelf that is read while a stock is being booked is for the next one', async () => {
  const slow = () => new Promise<CallOutcome>(resolve => setTimeout(() => resolve(done()), 10));
  const { work: recorder, read } = hall(shelfSlipKinds.exit, slow);
  await read('u1');
  // Not awaited, so that "A" is read while the booking is under way. "u1" doesn't lie on "A":
  // taken for "u1" the shelf would end among the failed codes.
  const booking = recorder.sender.addMovement();
  await read('A');
  await booking;
  expect(recorder.scans.failedCodes).toEqual([]);
  expect(recorder.input.shelf.get()?.kod).toBe('A');
});

test('a shelf that holds the goods is known also where nobody says how much lies there', async () => {
  const { work: recorder, read } = hall(shelfSlipKinds.exit, undefined, true);
  await read('u1');
  expect(recorder.input.shelf.get()).toEqual({ _key: 'B', kod: 'B' });
});

test('each piece that is read counts, up to what its document wants', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.exit);
  const amounts = [];
  for (let n = 0; n < 4; n++) {
    await read('u1');
    amounts.push(recorder.input.pendingMovement.get()?.amount);
  }
  // The first reading proposes all 3. The second shows that pieces are being counted, so the
  // quantity becomes 2, then 3. The fourth would exceed what is left: it fails alone and leaves
  // the 3 as they are.
  expect(amounts).toEqual(['3', '2', '3', '3']);
  // The one too many doesn't hold up the others.
  await read('B', 'B');
  expect(booked).toMatchObject([{ _key_kalem: 'u1', miktar: '3' }]);
  expect(recorder.scans.codes.get()).toMatchObject([{ state: 'failed', entry: { no: 'u1' } }]);
});

test('a line that was picked gives way to the goods themselves, or to others', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.exit);
  const pick = () =>
    recorder.pickLine(
      { _key_kalem: 'u1', _key_scf_stokkart: 'u1', takip: 'B', kalanmiktar: '3' } as any,
      async () => true,
    );
  await pick();
  recorder.input.setQuantity('2');
  // Reading "u1" identifies the picked line and doesn't count as a further piece, so the 2 remain,
  // and its code gets into the booking. The line picked after that has no quantity yet and is
  // simply replaced by "u2".
  await read('B', 'u1', 'B');
  await pick();
  await read('u2', 'B', 'B');
  expect(booked.map(one => `${one._key_kalem} ${one.serilot} ${one.miktar}`)).toEqual(['u1 u1 2', 'u2 u2 3']);
  expect(recorder.hasPendingInput).toBe(false);
});

test('pieces are for the line that wants pieces, and stay as many for another customer', async () => {
  const { work: recorder, read, booked } = hall();
  const now = () => [
    recorder.input.pendingMovement.get()?.line._key_kalem,
    recorder.input.pendingMovement.get()?.amount,
  ];
  await read('6 two');
  expect(now()).toEqual([1, '6']);
  await recorder.input.switchToLine(2);
  expect(now()).toEqual([2, '6']);
  await recorder.input.switchToLine(0);
  expect(now()).toEqual([0, '0.5']);
  await recorder.input.switchToLine(2);
  await read('A', 'A');
  // Whoever has said no number takes all that is wanted.
  await read('two');
  await recorder.input.switchToLine(2);
  await read('A', 'A');
  expect(booked.map(one => `${one._key_kalem} ${one.miktar}`)).toEqual(['2 6', '2 40']);
});

test('one piece that is said to be one isn’t all that a document wants', async () => {
  const { read, booked } = hall();
  await read('1 u1', 'A', 'A', 'u3', 'A', 'A');
  expect(booked.map(one => one.miktar)).toEqual(['1', '3']);
});

test.each([
  [/ × /, '24'],
  [/^[^×]+$/, '2'],
])(
  'two boxes are as many pieces as the document has its line in, if the user says so: %s',
  async (answer, pieces) => {
    const { work: recorder, read, booked } = hall();
    // "u1" is scanned by the piece, so its 2 raises no question. "u2" hangs on boxes of twelve for
    // a line in pieces: the answer with "×" makes 2 × 12 = 24, the one without it leaves 2.
    await read('2 u1', 'A', 'A', '2 u2', 'A', 'A');
    await answeringNumbers(answer, recorder.scans.waitUntilSent());
    await settle();
    expect(booked.map(one => one.miktar)).toEqual(['2', pieces]);
  },
);

test.each([
  [/ × /, '24'],
  [/^[^×]+$/, '2'],
])(
  'a number typed for boxes that are on their shelf already counts boxes or pieces, as the user says: %s',
  async (answer, pieces) => {
    const { work: recorder, read, booked, taken } = hall();
    await read('u2', 'A', 'A');
    recorder.typedQuantity.setLastQuantity('2');
    await answeringNumbers(answer, recorder.scans.waitUntilSent());
    await settle();
    // The quantity was already booked, so it is corrected by removing the operation and booking
    // anew. Just the operations that still stand are compared: there must be one, with the new
    // quantity.
    expect(booked.filter((_, at) => !taken.includes(at)).map(one => one.miktar)).toEqual([pieces]);
  },
);

test('boxes aren’t booked as pieces when nobody says how many are in one', async () => {
  const { work: recorder, read, booked } = hall();
  await read('2 u28', 'A', 'A');
  // The code fails together with its number, so that both can be tried again. The two readings of
  // "A" behind it find nothing to book, which is better than 2 pieces in place of 2 boxes.
  expect(recorder.scans.failedCodes).toMatchObject([{ entry: { no: 'u28', miktar: '2' }, reason: '?' }]);
  expect(booked).toEqual([]);
});

test.each([
  ['one by one', Array(6).fill('u6')],
  ['with their number', ['6 u6']],
])('the pieces of a box that a document wants, read %s, are that box', async (_, pieces) => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.exit);
  // The line wants 1 of a unit of six. Each piece adds a sixth, and six of them have to make
  // exactly 1: a trace more would exceed what is left and fail the last piece.
  await read(...pieces, 'B', 'B');
  expect(booked.map(one => one.miktar)).toEqual(['1']);
  expect(recorder.scans.failedCodes).toEqual([]);
});

test('a label of the scales counts its weight, a box its pieces', async () => {
  const { work: recorder, read } = hall(shelfSlipKinds.transfer);
  const now = () => recorder.input.pendingMovement.get()?.amount;
  // The digits 01234 behind 2700042 are the weight, with the three decimals that the product's
  // barcode states: 1.234. A second label adds its own weight, and two boxes of "u8" make 2 × 12 =
  // 24 of the 30 left.
  await read('2700042012341');
  expect(now()).toBe('1.234');
  await read('2700042012341');
  expect(now()).toBe('2.468');
  const exit = hall(shelfSlipKinds.exit);
  await exit.read('u8', 'u8');
  expect(exit.work.input.pendingMovement.get()?.amount).toBe('24');
});

test.each([true, false])(
  'goods out of two boxes are added up, with their numbers typed before them: %s',
  async isTypedFirst => {
    const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
    const { typedQuantity } = recorder;
    if (isTypedFirst) {
      await read('5 u9');
      expect(typedQuantity.lastCodeState).toBe('open');
      await read('3 u9');
    } else
      for (const number of ['5', '3']) {
        await read('u9');
        typedQuantity.setLastQuantity(number);
      }
    expect(recorder.input.pendingMovement.get()?.amount).toBe('8');
    // Calls the function that `setLastQuantity` returns, which takes the number back at once. The
    // 4 replaces the 3 of the last box, 5 + 4 = 9, and afterwards the quantity has to be 8 again.
    typedQuantity.setLastQuantity('4')();
    await read('B', 'C', 'C');
    expect(booked.map(one => one.miktar)).toEqual(['8']);
  },
);

test.each([
  [/Sonraki kod/, true, ['15'], '9'],
  [/Son okutulan/, true, ['9'], ''],
  [undefined, true, [], '9'],
  [/Sonraki kod/, false, ['15'], '9'],
  [/Son okutulan/, false, ['9'], ''],
])(
  'a number typed before a shelf can be that of the goods in hand or the next ones’: %s, all shelves chosen: %s',
  async (answer, isTargetChosen, booked, waiting) => {
    const { work: recorder, read, booked: rows } = hall(shelfSlipKinds.transfer);
    await read('u9', '15 B');
    // Nobody had given it a quantity before.
    expect(recorder.input.pendingMovement.get()?.amount).toBe('15');
    // Now "u9" has the 15, so the 9 can be a correction or belong to the next code, and the user
    // is asked. Without an answer the question is closed: the number waits for the next code, and
    // the shelf it came with must not book.
    await read(...(isTargetChosen ? ['C', '9 C'] : ['9 C']));
    if (answer) await answeringNumbers(answer, recorder.scans.waitUntilSent());
    else layers.leaveTop();
    await (isTargetChosen ? settle() : read('C'));
    expect(rows.map(one => one.miktar)).toEqual(booked);
    expect(recorder.scans.nextQuantity.value.get()).toBe(waiting);
  },
);

test.each([
  [/Bu ürün/, ['u9 B C']],
  [/Sonraki ürün/, []],
])(
  'a shelf scanned behind the next product can be the one that the product in hand lacks: %s',
  async (answer, booked) => {
    const { work: recorder, read, booked: rows } = hall(shelfSlipKinds.transfer);
    // "u9" still lacks its target when "u1" is read, so "C" can belong to either. Given to "u9" it
    // completes and books the transfer; given to "u1" it leaves "u9" in hand.
    await read('15 u9', 'B', 'u1', 'C', 'C');
    // Each question needs a moment.
    await answeringNumbers(answer, new Promise(resolve => setTimeout(resolve, 500)));
    expect(rows.map(row => `${row.serilot} ${row._key_scf_rafyeri} ${row._key_scf_rafyeri_dest}`)).toEqual(
      booked,
    );
    expect(recorder.input.pendingMovement.get()?.code).toBe(booked.length ? 'u1' : 'u9');
  },
);

/** Answers all questions that come within a moment. */
const answerAll = (text: RegExp) => answeringNumbers(text, new Promise(resolve => setTimeout(resolve, 500)));
const shelvesOf = (booked: Row[]) =>
  booked.map(row =>
    `${row.miktar} ${row.serilot} ${row._key_scf_rafyeri} ${row._key_scf_rafyeri_dest || ''}`.trim(),
  );

test.each([
  [shelfSlipKinds.transfer, ['5 u9', 'B', 'C'], ['A', 'A'], 'C', '5 u9 B C'],
  [shelfSlipKinds.entry, ['5 u9', 'A'], ['B', 'B'], 'A', '5 u9 A'],
])(
  'number and shelves of goods that nobody knows aren’t those of the goods in hand: kind of slip %s',
  async (kind, inHand, shelvesOfUnknown, confirming, stored) => {
    // The 5 and the shelves belong to "u9". The 6 and the shelves that follow are said to be for
    // the unknown goods, so they must neither change nor book "u9"; one more reading of its own
    // last shelf still does.
    const { work: recorder, read, booked } = hall(kind);
    await read(...inHand, '???');
    recorder.typedQuantity.setLastQuantity('6');
    await answerAll(/6 \?\?\?/);
    for (const shelf of shelvesOfUnknown) {
      await read(shelf);
      await answerAll(/Sonraki ürün/);
    }
    expect(booked).toEqual([]);
    await read(confirming);
    expect(shelvesOf(booked)).toEqual([stored]);
    expect(recorder.scans.failedCodes).toMatchObject([{ entry: { no: '???', miktar: '6' } }]);
  },
);

test('whose a number is that was typed early for the next product is asked once, not at each shelf', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
  await read('4 u9', '6 B');
  await answerAll(/Sonraki kod/);
  // The code field gives it to each scan.
  await read('6 C', '6 C');
  expect(shelvesOf(booked)).toEqual(['4 u9 B C']);
  expect(recorder.scans.nextQuantity.value.get()).toBe('6');
});

test('the question whose a number is names the product that would get it, also while that waits for its turn', async () => {
  const { work: recorder, read } = hall();
  await read('u1', 'A');
  recorder.input.pendingMovement.set({ ...recorder.input.pendingMovement.get()!, name: 'Mal u1' });
  const readings = [];
  for (const [code, name] of Object.entries({ A: 'Mal u1', u2: 'u2' })) {
    // Not awaited: the name has to be right before the server answers. "A" is known as a shelf
    // from the first reading, so the number would still go to "Mal u1"; "u2" may be a product and
    // is named by its code.
    readings.push(read(code));
    expect(recorder.typedQuantity.lastScan?.name).toBe(name);
  }
  await Promise.all(readings);
});

test('a number typed early for the next product isn’t lost on a button that was pressed before the answer', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
  await read('4 u9', 'B');
  void read('6 C');
  recorder.addByButton();
  await answerAll(/Sonraki kod/);
  expect(shelvesOf(booked)).toEqual(['4 u9 B C']);
  expect(recorder.scans.nextQuantity.value.get()).toBe('6');
});

test('a number typed before the server has answered belongs to its product, not to a code refused before', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
  await read('???');
  // The lookup of "u9" is still under way when the number is typed. Were the queue not asked for a
  // waiting code, the 6 would go to "???", the last one that was refused.
  const reading = read('u9');
  recorder.typedQuantity.setLastQuantity('6');
  await reading;
  await read('B', 'C', 'C');
  expect(shelvesOf(booked)).toEqual(['6 u9 B C']);
});

test.each([
  [/^B$/, '5 u9 B A'],
  [/^C$/, '5 u9 C A'],
])(
  'a third shelf corrects the one that the user says goods weren’t taken from: %s',
  async (answer, stored) => {
    const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
    const { transport } = recorder.calls;
    const { send } = transport;
    const both = done(['B', 'C'].map(kod => ({ _key_scf_rafyeri: kod, rafyerikodu: kod })));
    transport.send = async (method, args) => (args.islem === 'mevcutrafyerleri' ? both : send(method, args));
    // "u9" lies on "B" and on "C", so the two can be source and target or a correction. "A" as a
    // third shelf can't be a source; the user names the shelf that the goods left, and "A" becomes
    // the target instead of the other one.
    await read('5 u9', 'B', 'C', 'A');
    await answerAll(answer);
    await read('A');
    expect(shelvesOf(booked)).toEqual([stored]);
  },
);

test('a target that was scanned first stays when the shelf that goods leave comes later', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
  await read('5 u9');
  recorder.input.shelf.set(undefined);
  await read('C', 'B', 'C');
  expect(shelvesOf(booked)).toEqual(['5 u9 B C']);
});

test('the shelf that goods lack can still be scanned after another one was meant for the next product', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
  const answer = (text: RegExp) => answeringNumbers(text, new Promise(resolve => setTimeout(resolve, 500)));
  await read('15 u9', 'B', 'u1', 'B');
  await answer(/Sonraki ürün/);
  await read('A');
  await answer(/Bu ürün/);
  // The first "A" completes and books "u9" from "B" to "A". The "B" that the user gave to the next
  // product is kept for "u1", so "C" read twice is enough to book that one.
  await read('A', 'C', 'C');
  expect(booked.map(row => `${row.serilot} ${row._key_scf_rafyeri} ${row._key_scf_rafyeri_dest}`)).toEqual([
    'u9 B A',
    'u1 B C',
  ]);
  expect(recorder.hasPendingInput).toBe(false);
});

test.each([
  [/Mal u9/, '8', undefined],
  [/Son okutulan/, '1', '8'],
])(
  'a number typed while the next product waits can be meant for the one in hand: %s',
  async (answer, inHand, next) => {
    const { work: recorder, read } = hall(shelfSlipKinds.transfer);
    await read('u9', 'B', 'C', 'u1');
    recorder.input.pendingMovement.set({ ...recorder.input.pendingMovement.get()!, name: 'Mal u9' });
    // "u9" has its shelves and "u1" waits behind it, so the 8 can be for either. "Son okutulan"
    // means the code read last, here "u1": it gets the 8 when "C" has booked "u9" with its 1.
    recorder.typedQuantity.setLastQuantity('8');
    await answeringNumbers(answer, new Promise(resolve => setTimeout(resolve, 500)));
    expect(recorder.input.pendingMovement.get()?.amount).toBe(inHand);
    await read('C');
    if (next) expect(recorder.input.pendingMovement.get()).toMatchObject({ code: 'u1', amount: next });
  },
);

test('a transfer without the shelf that the goods leave isn’t confirmed by its target', async () => {
  const { work: recorder, read, booked } = hall(shelfSlipKinds.transfer);
  await read('u9', 'C');
  recorder.input.shelf.set(undefined);
  await read('B', 'C', 'C');
  expect(booked.map(row => [row._key_scf_rafyeri, row._key_scf_rafyeri_dest])).toEqual([['B', 'C']]);
});

test('after a refused shelf the right one can be scanned, also if the next product was scanned before', async () => {
  const {
    work: recorder,
    read,
    booked,
  } = hall(shelfSlipKinds.entry, row => (row._key_scf_rafyeri === 'B' ? refused : done()));
  await read('u1', 'B', 'B', 'u2');
  await read('A');
  await answeringNumbers(/Bu ürün/, new Promise(resolve => setTimeout(resolve, 500)));
  await read('A');
  expect(pairs(booked)).toEqual(['u1 B', 'u1 A']);
  expect(recorder.input.pendingMovement.get()?.code).toBe('u2');
});

test('a lot belongs to the document that has it, not to the first one with these goods', async () => {
  const { work: recorder, read } = hall();
  // Both notes want 18 of these goods, but the first has nothing of the lot. The line therefore
  // changes to the second, and the quantity is the 2.0 left of the lot, not the 18.
  await read('notes', 'PEY-1');
  expect(recorder.input.pendingMovement.get()).toMatchObject({ amount: '2', line: { _key_kalem: 'second' } });
});

test('a shelf says how much of the goods lies there, but not of all serials for one', async () => {
  const { work: recorder, read } = hall(shelfSlipKinds.exit);
  await read('u1');
  expect(recorder.input.pendingMovement.get()?.held).toMatchObject([{ kod: 'B', amount: '5' }]);
  recorder.input.dropMovement();
  await read('s1');
  expect(recorder.input.pendingMovement.get()?.held).toMatchObject([{ kod: 'B', amount: undefined }]);
});

test.each([true, false])(
  'a quantity booked wrongly is taken back and booked anew, its removal answered: %s',
  async isHeard => {
    const { work: recorder, read, booked, taken } = hall();
    const { transport } = recorder.calls;
    const { send } = transport;
    // Lets the removal happen and then loses its answer. The operation is missing from the list
    // afterwards, by which the recorder can see that it is gone and book the 12.
    transport.send = async (method, args) => {
      const answer = await send(method, args);
      return isHeard || args.islem !== 'islemsil' ? answer : { state: 'unknown' };
    };
    await read('2 u1', 'A', 'A');
    recorder.scans.correctQuantity(recorder.scans.lastScan!, '12');
    await settle();
    expect(taken).toEqual([0]);
    expect(booked.map(one => [one._key_kalem, one._key_scf_rafyeri, one.miktar])).toEqual([
      ['u1', 'A', '2'],
      ['u1', 'A', '12'],
    ]);
    expect(recorder.scans.log.get()).toMatchObject([{ amount: '12', detail: 'A' }]);
  },
);

test.each([
  ['is gone', 6n, true],
  ['still stands', 8n, false],
])(
  'a correction goes on after the app was killed over it, where the wrong quantity %s',
  async (_, key, isGone) => {
    const before = hall(shelfSlipKinds.entry, undefined, false, key);
    await before.work.restoreDraft();
    await before.read('2 u1', 'A', 'A');
    const { transport } = before.work.calls;
    const { send } = transport;
    transport.send = (method, args) =>
      args.islem === 'islemsil' ? new Promise<never>(() => {}) : send(method, args);
    before.work.scans.correctQuantity(before.work.scans.lastScan!, '12');
    await settle();

    const { work: recorder, booked, taken } = hall(shelfSlipKinds.entry, undefined, false, key);
    booked.push(...before.booked);
    // Without this the wrong quantity is still listed after the restart, and the recorder has to
    // remove it before it books. In both cases one operation of 12 may remain, never the 2 beside
    // it.
    if (isGone) taken.push(0);
    await recorder.restoreDraft();
    expect(recorder.input.pendingMovement.get()).toMatchObject({ code: 'u1', amount: '12', sent: undefined });
    await recorder.sender.addMovement({ isByUser: true });
    expect(booked.filter((_, at) => !taken.includes(at))).toMatchObject([
      { _key_kalem: 'u1', miktar: '12', _key_scf_rafyeri: 'A' },
    ]);
  },
);

test('a quantity that is rather a code is booked only by hand, after a question', async () => {
  const { work: recorder, read, booked } = hall();
  await read('u1');
  // Far more than the 3 that are left, and shaped like a number from a label. Readings of the
  // shelf can't confirm it, however many follow; `isByUser` stands for the press of a button after
  // the question.
  recorder.input.setQuantity('240115');
  await read('A', 'A', 'A');
  expect(recorder.input.problem.get()).toContain('Bu miktar doğru mu?');
  // The next ones, and their own shelf, which is the same one.
  await read('u2', 'A', 'A');
  expect(booked).toEqual([]);
  await recorder.sender.addMovement({ isByUser: true });
  await read();
  expect(booked).toMatchObject([{ miktar: '240115' }, { serilot: 'u2', miktar: '3' }]);
});

test('goods whose operation was deleted are booked once more, and once, also without an answer', async () => {
  let isLost = false;
  const {
    work: recorder,
    read,
    booked,
    taken,
  } = hall(shelfSlipKinds.entry, async () => (isLost ? { state: 'unknown' } : done()));
  await read('u1', 'A', 'A', 'u1', 'A');
  taken.push(0);
  recorder.sender.onMovementDeleted({ _key: 0, miktar: booked[0]!.miktar, rafyerikodu: 'A' } as any);
  expect(recorder.scans.log.get()).toEqual([]);
  isLost = true;
  // The second reading books "u1" again, with an answer that gets lost. As `book` is async here,
  // the operation is listed all the same, so the recorder finds it, logs it once and doesn't send
  // it again.
  await read('A');
  expect(booked).toHaveLength(2);
  expect(recorder.scans.log.get()).toHaveLength(1);
});
