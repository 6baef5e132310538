/*
 * Runs an `OpenStocktake` against a fake server and checks what it sends, what its log shows and
 * which codes stay in the queue as failed. Most tests get both from `open`: lookups are answered
 * from `readings`, and what is no lookup is recorded in `sent` and answered from `answers`. Tests
 * that need a running total on the server build their own `send` around a variable such as
 * `there`. Drafts pass from one `OpenStocktake` to the next with the same `_key`, so tests that
 * store one also empty it at their end.
 */
import { sumField } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import { describeCode, type ScanEntry } from '@/framework/barcode/scanQueue';
import { answeringNumbers, scanOf } from '@/framework/barcode/testing';
import * as network from '@/platform/network';
import { OpenStocktake } from './openStocktake';

// Time moves only when a test advances it. With a server that takes its time, a test therefore has
// to call `advanceTimersByTimeAsync`; awaiting `waitUntilSent` alone would never end.
jest.useFakeTimers();
// A killed app holds no names.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

/**
 * `miktar` of a unit is how many main units it holds: one pack counts 12, three packs 36.
 */
const pack = { _key: 2n, miktar: '12', m_barkodlar: [{ barkod: '2100000000019', turu: 'M' }] };
const piece = { _key: 1n, miktar: '1', m_barkodlar: [{ barkod: '8690000000012', turu: 'S' }] };
const card = { _key: 10n, stokkartkodu: 'A', aciklama: 'Çay', durum: 'A', m_birimler: [piece, pack] };
/**
 * A weighed label begins with this barcode, and its weight follows with `ondalik` decimals: in
 * 2700042012341 the digits 01234 behind 2700042 are 1.234. The last digit is the check digit and
 * doesn't count.
 */
const kilo = {
  _key: 3n,
  anabirim: '1',
  miktar: '1',
  m_barkodlar: [{ barkod: '2700042', turu: 'M', ondalik: '3' }],
};
const units = [
  [1n, 'Adet'],
  [2n, 'Koli'],
];
/**
 * The quantity differs by variant, so that a mixed-up line shows: two shirts are 2 × 1 of the
 * first and 2 × 2 of the second. The first property key is 51 or 52, by which a later test tells
 * them apart.
 */
const variant = (n: number) => ({
  miktar: String(n),
  _key_scf_stokkart_ozellik1: 50 + n,
  _key_scf_stokkart_ozellik2: 0,
  aciklama1: `R${n}`,
});

/**
 * The server's answers to a scanned code, by its text. `takip` within the stock means that it is
 * counted by serials ('S') or lots ('L'), so that its own barcode isn't enough. `takip` beside the
 * stock, as in `lot`, means that the code has brought its number along.
 */
const readings: Record<string, object> = {
  piece: { stokkart: card, _key_secilibirim: 1n, birimcomboinit: units },
  '8690000000012': { stokkart: card, _key_secilibirim: 1n },
  '2100000000019': { stokkart: card, _key_secilibirim: 2n, birimcomboinit: units },
  '2700042012341': { stokkart: { ...card, m_birimler: [kilo] }, _key_secilibirim: 3n },
  shirt: {
    stokkart: { ...card, stokkartkodu: 'T' },
    _key_secilibirim: 1n,
    varyantbilgi: [variant(1), variant(2)],
  },
  passive: { stokkart: { ...card, durum: 'P' } },
  reader: { stokkart: { ...card, takip: 'S' }, _key_secilibirim: 1n },
  cheese: { stokkart: { ...card, takip: 'L' }, _key_secilibirim: 1n },
  box: { stokkart: { ...card, takip: 'L' }, _key_secilibirim: 2n },
  '2700043031200': {
    stokkart: {
      ...card,
      takip: 'L',
      m_birimler: [{ ...kilo, m_barkodlar: [{ ...kilo.m_barkodlar[0], barkod: '2700043' }] }],
    },
    _key_secilibirim: 3n,
    birimcomboinit: [[3n, 'Kilogram']],
  },
  lot: { stokkart: card, _key_secilibirim: 1n, takip: 'L', numarasi: 'P-7', miktar: '4.0' },
};

/**
 * A reply with code 200 isn't yet a success: with a message such as 'Seri bulunamadı!' and no
 * result it tells that the number wasn't found, and the tests expect the add to count as failed.
 */
const done = (result?: unknown, msg = ''): CallOutcome => ({
  state: 'done',
  reply: { code: 200, result, msg },
});
const refused: CallOutcome = { state: 'refused', reply: { code: 202 }, reasons: ['Olmaz.'] };
/**
 * Nobody knows whether the server has got this one, so it must not be repeated unasked. With
 * `unsent: true` beside it the request never left the device, and repeating it can't count twice.
 */
const lost: CallOutcome = { state: 'unknown' };

/** A server that takes its time; `answers` come instead of a success, one for each add. So many questions get none. */
function open(answers: CallOutcome[] = [], ms = 0, silent = 0) {
  // Holds the adds only, in the order in which they arrived, each with the common part of its
  // method name cut off. Lookups return before they get here.
  const sent: [method: string, kart: any][] = [];
  const stocktake = new OpenStocktake(
    { _key: 7n },
    {
      waitBeforeRetry: async () => {},
      async send(method, args, limit) {
        if (ms) await new Promise(resolve => setTimeout(resolve, ms));
        // The first `silent` calls use up the whole time that the caller grants them and then end
        // without an answer.
        if (silent-- > 0) {
          await new Promise(resolve => setTimeout(resolve, limit));
          return lost;
        }
        if (method === 'scf_barkod_okut') {
          const [code] = args.barkodlist;
          // Each of these is a stock of its own.
          const other = code.startsWith('code') && { ...card, _key: 100n + BigInt(code.slice(4)) };
          // Codes such as `code17` are made up on the fly as a stock with the key 117n, so that
          // each has a line of its own and doesn't add to that of another one. They share the unit
          // of `piece`, so their quantity is the scanned one.
          const found = readings[code] ?? (other && { ...readings.piece, stokkart: other });
          return found ? done([found]) : done([], 'Bilinmeyen kod.');
        }
        // The lines that the stocktake has so far. Without a delay the question stays unanswered,
        // so a lost add can't be looked up and remains unsure; with a delay there are no lines.
        // The pattern has to be tested before the end of the function, or these questions would be
        // taken for adds.
        if (/_kalemi(_serilot)?_listele$/.test(method)) return ms ? done([]) : lost;
        // Any number is found as a lot of 'Peynir' and none as a serial, and the main unit is
        // 'Kilogram'. That is why lots appear in the log as 'Kilogram Peynir', even those of a
        // box.
        if (method === 'scf_lot_listele') return done([{ stokaciklama: 'Peynir' }]);
        if (method === 'scf_seri_listele') return done([]);
        if (method === 'scf_stokkart_listele') return done([{ anabirimadi: 'Kilogram' }]);
        // Recorded before it is answered: refused and lost adds are in `sent`, too.
        sent.push([method.replace('scf_sayimfisi_kalemi_', ''), args.kart]);
        return answers.shift() ?? done();
      },
    },
  );
  // Scans one code and waits until the queue has no more to send. A quantity in front of the code
  // is split off by `scanOf`, as in '3 piece'; serials are left as they are, because the space in
  // 'S 1' belongs to the number.
  const scan = async (entry: ScanEntry, kind = 'multi_barcode') => {
    stocktake.scans.add(kind, {
      ...entry,
      ...(entry.no && entry.turu !== 'S' && scanOf(entry.no)),
    });
    await stocktake.scans.waitUntilSent();
  };
  // The newest line comes first. A line whose amount isn't known any more begins with a space, as
  // in ' Adet Çay'.
  const log = () => stocktake.scans.log.get().map(({ name, amount, unit }) => [amount, unit, name].join(' '));
  return { count: stocktake, sent, scan, log };
}

/**
 * `adds` are the expected calls in their order. `reason` is a part of the text with which the code
 * fails; without it no code may be left as failed.
 */
type Case = [what: string, entry: ScanEntry, adds: [method: string, amount: unknown][], reason?: string];
/**
 * Amounts are compared together with their type: products and lots are sent as text, a serial and
 * the variants as a number. So '1' and 1 are not the same here.
 */
const cases: Case[] = [
  ['one piece', { no: 'piece' }, [['ekle', '1']]],
  ['a prefix', { no: '3 piece' }, [['ekle', '3']]],
  ['a pack by its code', { no: '2100000000019' }, [['ekle', '12']]],
  ['three packs', { no: '3 2100000000019' }, [['ekle', '36']]],
  ['a weighed label', { no: '2700042012341' }, [['ekle', '1.234']]],
  ['two weighed labels', { no: '2 2700042012341' }, [['ekle', '2.468']]],
  ['13 characters of a single piece', { no: '2 8690000000012' }, [['ekle', '2']]],
  [
    'a quantity out of the bulk list counts as it stands',
    { no: '2100000000019', miktar: '5', listed: true },
    [['ekle', '5']],
  ],
  [
    'but two weighed labels are two there, too',
    { no: '2700042012341', miktar: '2', listed: true },
    [['ekle', '2.468']],
  ],
  [
    'a line for each variant',
    { no: '2 shirt' },
    [
      ['varyant_ekle', 2],
      ['varyant_ekle', 4],
    ],
  ],
  ['a passive stock', { no: 'passive' }, [], 'pasif'],
  ['goods with serials by their printed barcode', { no: 'reader' }, [], 'Seri numarasıyla sayılır.'],
  ['goods with lots by theirs', { no: '3 cheese' }, [], 'Lot numarasıyla sayılır.'],
  ['an unknown code', { no: 'nothing' }, [], 'Bilinmeyen kod.'],
  ['a serial', { no: 'S 1', turu: 'S' }, [['serilot_ekle', 1]]],
  ['five of a lot', { no: '5 P-1', turu: 'L' }, [['serilot_ekle', '5']]],
  [
    'a square code with its lot first',
    { no: 'lot', kareBarkod: '99' },
    [
      ['serilot_ekle', '4'],
      ['ekle', '4'],
    ],
  ],
  [
    'three square codes of a lot',
    { no: 'lot', miktar: '3', kareBarkod: '99' },
    [
      ['serilot_ekle', '12'],
      ['ekle', '12'],
    ],
  ],
];
// Each case is wrapped together with its name, because `test.each` would otherwise spread the
// tuple over the parameters. If the app asks what a number means, the answer with '×' is chosen:
// so many of what the code holds.
test.each(cases.map(one => [one[0], one] as const))('%s', async (_, [, entry, adds, reason]) => {
  const { count: stocktake, sent, scan, log } = open();
  await answeringNumbers(/ × /, scan(entry));
  expect(sent.map(([method, kart]) => [method, kart.sayimmiktari])).toEqual(adds);
  expect(stocktake.scans.failedCodes.map(one => one.reason ?? '')).toEqual(
    reason ? [expect.stringContaining(reason)] : [],
  );
  // A square code with a lot makes two adds, one for the lot and one for its stock, but the user
  // has scanned once and sees one line. Otherwise each add has its line, also each variant.
  expect(log()).toHaveLength(entry.kareBarkod ? 1 : adds.length);
});

// The third answer belongs to 'piece', which is tried as a serial first because the bar asked for
// one. As no such serial is found, it is looked up as a barcode and counted as goods, which makes
// the fourth add.
test('a printed barcode leads to its serials, one after the other, and on to other goods', async () => {
  const { count: stocktake, sent, scan } = open([done(), done(), done(undefined, 'Seri bulunamadı!')]);
  await scan({ no: 'reader' });
  for (const no of ['BO1', 'BO2', 'piece']) {
    // Read anew in each round: the request must still stand after a serial was counted, since more
    // of them can follow.
    const { by, barcode } = stocktake.expectedNumbers.requested.get()!;
    await scan({ no, turu: by, barcode }, 'multi_serial');
    // The printed barcode had stayed in the queue as failed. The first serial that is counted
    // takes it out.
    expect(stocktake.scans.codes.get()).toEqual([]);
  }
  expect(stocktake.expectedNumbers.requested.get()).toBeUndefined();
  expect(sent).toMatchObject([
    ['serilot_ekle', { serino1: 'BO1' }],
    ['serilot_ekle', { serino1: 'BO2' }],
    ['serilot_ekle', { serino1: 'piece' }],
    ['ekle', { sayimmiktari: '1' }],
  ]);
  // Whoever has gone on scanning meant other goods by the next codes.
  stocktake.scans.add('multi_barcode', { no: 'reader' });
  // 'piece' is already in the queue when 'reader' is looked up, so `endCode` doesn't make the bar
  // ask for a serial. 'piece' is a known barcode and counted as such; 'reader' is the one that
  // stays behind.
  await scan({ no: 'piece' });
  expect([stocktake.expectedNumbers.requested.get(), stocktake.scans.failedCodes.length]).toEqual([
    undefined,
    1,
  ]);
});

// All five are scanned as plain barcodes, before the first answer is there. `forQueuedCode` is
// what makes serials of BO1 and BO2, as they follow 'reader', and a lot of P-1, as it follows
// 'box'.
test('numbers that are read before anybody knows that they are wanted are counted as soon as that is known', async () => {
  const { count: stocktake, sent, scan } = open();
  for (const no of ['reader', 'BO1', 'BO2', 'box']) stocktake.scans.add('multi_barcode', scanOf(no));
  // The newest code is 'box' at this moment, so two boxes are meant, and the lot behind them
  // counts 2 × 12 = 24.
  stocktake.scans.typeQuantity('2');
  await scan({ no: 'P-1' });
  expect(sent.map(([method, kart]) => [method, kart.islemturu, kart.serino1, kart.sayimmiktari])).toEqual([
    ['serilot_ekle', 'SERI', 'BO1', 1],
    ['serilot_ekle', 'SERI', 'BO2', 1],
    ['serilot_ekle', 'LOT', 'P-1', '24'],
  ]);
  // With their numbers counted, the barcodes of 'reader' and 'box' have left the queue as well.
  expect([stocktake.scans.failedCodes, stocktake.expectedNumbers.requested.get()]).toEqual([[], undefined]);
});

test.each([
  ['weighed cheese', '2700043031200', '3.12'],
  ['a box of twelve', 'box', '12'],
])(
  'the lot of %s is all that was read of it, and as often as is typed before the lot is',
  async (_, no, wanted) => {
    const { count: stocktake, scan } = open();
    await scan({ no });
    const requested = stocktake.expectedNumbers.requested.get()!;
    // A function, because `quantityOf` looks into the queue at each call: the same request gives
    // another quantity after something was typed.
    const quantity = () => stocktake.expectedNumbers.quantityOf(requested);
    expect([requested.by, quantity()]).toEqual(['L', wanted]);
    stocktake.scans.typeQuantity('7');
    // The 7 stands for bags or boxes, not for the main unit: 7 × 3.12 = 21.84 and 7 × 12 = 84.
    expect(quantity()).toBe(String(Number(wanted) * 7));
  },
);

// `typed` says when the number comes: with the label, between label and lot, or after the lot. A 6
// beside a label of 3.12 kg can mean 6 × 3.12 = 18.72 or just 6 kg, so the user is asked and
// `answer` picks one. 2.8 can't be a number of bags, so it is taken as the weight without a
// question; /nobody asks/ is a pattern that fits no choice.
test.each<
  [
    what: string,
    code: string,
    typed: [before: string, between: string, behind: string],
    answer: RegExp,
    counted: string,
  ]
>([
  ['six bags, typed behind the lot', '2700043031200', ['', '', '6'], / × 3,12 Kilogram/, '18.72'],
  ['6 kg of an opened one', '2700043031200', ['', '', '6'], /^6 Kilogram/, '6'],
  ['six bags, typed before the lot', '2700043031200', ['', '6', ''], / × 3,12 Kilogram/, '18.72'],
  ['6 kg, typed before the lot', '2700043031200', ['', '6', ''], /^6 Kilogram/, '6'],
  ['6 kg, typed before the label', '2700043031200', ['6', '', ''], /^6 Kilogram/, '6'],
  ['2,8 kg', '2700043031200', ['', '2.8', ''], /nobody asks/, '2.8'],
  ['three boxes, typed behind the lot', 'box', ['', '', '3'], / × 12 /, '36'],
  ['three boxes, typed before the lot', 'box', ['', '3', ''], /nobody asks/, '36'],
])(
  'a number beside a label and its lot counts what the user means: %s',
  async (_, no, typed, answer, counted) => {
    const { count: stocktake, sent, scan, log } = open();
    const [before, between, behind] = typed;
    await scan({ no, ...(before && { miktar: before }) });
    // The label is the last code here, so the number is stored with it, although it is the lot
    // that will be counted by it.
    if (between) stocktake.scans.setLastQuantity(between);
    const { by: turu, barcode } = stocktake.expectedNumbers.requested.get()!;
    await answeringNumbers(answer, scan({ no: 'P-1', turu, barcode }));
    if (behind) stocktake.scans.setLastQuantity(behind);
    // The number behind the lot is a correction and can raise the question only now, so the answer
    // has to be ready a second time.
    await answeringNumbers(answer, stocktake.scans.waitUntilSent());
    // Only the sum matters: a number typed behind the lot is sent as the difference to what was
    // counted at first.
    expect(
      sumField(
        sent.map(([, kart]) => kart),
        'sayimmiktari',
      ).toFixed(),
    ).toBe(counted);
    expect([log(), stocktake.scans.codes.get()]).toEqual([[`${counted} Kilogram Peynir`], []]);
  },
);

// The outcomes belong to three adds: 'piece' tried as a lot, 'piece' counted as goods, 'P-8' tried
// as a lot. 'P-8' isn't a barcode either, so it ends as failed with the message about the number,
// next to both barcodes of 'cheese'.
test('whoever has no number at hand goes on to other goods: they are counted, and the first ones wait', async () => {
  const unknown = done(undefined, 'Seri bulunamadı!');
  const { count: stocktake, scan, log } = open([unknown, done(), unknown]);
  for (const no of ['2 piece', 'P-8']) {
    await scan({ no: 'cheese' });
    const { by, barcode } = stocktake.expectedNumbers.requested.get()!;
    await scan({ no, turu: by, barcode }, 'multi_serial');
  }
  expect(log()).toEqual(['2 Adet Çay']);
  const number = 'Lot numarasıyla sayılır. Lot numarasını okutun.';
  expect(stocktake.scans.failedCodes.map(({ reason }) => reason)).toEqual([
    number,
    number,
    'Seri bulunamadı!',
  ]);
});

// Who types first means the next code by his number: the 5 goes to 'piece' and the lot keeps its
// 20. Who types afterwards corrects the code before: the lot is down to 5 and 'piece' counts 1. In
// no case may 'piece' inherit the 20, which is why `quantityOfOtherProduct` returns nothing but a
// typed number.
test.each<[isTypedFirst: boolean, typed: string | undefined, counted: string, waiting: string]>([
  [true, undefined, '1', 'Çay × 20'],
  [true, '5', '5', 'Çay × 20'],
  [false, '5', '1', 'cheese × 5'],
])(
  'what is due of a lot isn’t counted of other goods that are scanned in its place, only their own number: %s, %s',
  async (isTypedFirst, typed, counted, waiting) => {
    const { count: stocktake, scan, sent } = open([done(undefined, 'Seri bulunamadı!')]);
    stocktake.scans.nextQuantity.isTypedFirst = isTypedFirst;
    await scan({ no: '20 cheese' });
    const { barcode } = stocktake.expectedNumbers.requested.get()!;
    if (typed) stocktake.scans.setLastQuantity(typed);
    stocktake.scans.add('multi_serial', { no: 'piece', turu: 'L', barcode });
    await stocktake.scans.waitUntilSent();
    // The first add was the attempt to count 'piece' as a lot, so only the last one tells how much
    // was counted of the goods.
    expect(sent.at(-1)).toMatchObject(['ekle', { sayimmiktari: counted }]);
    expect(stocktake.scans.failedCodes.map(describeCode)).toEqual([waiting]);
  },
);

// The fake finds a lot for every number but never a serial. P-1 can therefore be recognized as the
// wrong kind, while BO9 keeps the server's own message.
test('a lot that is scanned as a serial is called one, and an unknown serial isn’t', async () => {
  const unknown = done(undefined, 'Seri bulunamadı!');
  const { count: stocktake, scan } = open([unknown, unknown]);
  await scan({ no: 'P-1', turu: 'S' }, 'multi_serial');
  await scan({ no: 'BO9', turu: 'L' }, 'multi_serial');
  expect(stocktake.scans.failedCodes.map(({ reason }) => reason)).toEqual([
    expect.stringContaining('Bu bir seri değil, lot.'),
    'Seri bulunamadı!',
  ]);
});

test('a quantity that is corrected sends the difference, and its line says what is counted now', async () => {
  const { count: stocktake, sent, scan, log } = open([done(), done(), lost]);
  await scan({ no: '2100000000019' });
  await scan({ no: 'P-1', turu: 'L' });
  // `at` is a position in the log, where 0 is the newest line: at first 1 is the pack and 0 the
  // lot.
  const correct = async (at: number, amount: string) => {
    stocktake.scans.correctQuantity(stocktake.scans.log.get()[at]!, amount);
    await stocktake.scans.waitUntilSent();
  };
  await correct(1, '10');
  // Nobody knows whether that got in: the line doesn't say so.
  expect(log()).toEqual(['1 Kilogram Peynir', '12 Koli Çay']);
  // The lost difference waits as a failed code. Only when it is sent again and confirmed does the
  // pack's line change to 10.
  stocktake.scans.retry(stocktake.scans.failedCodes[0]!.id);
  await stocktake.scans.waitUntilSent();
  await correct(0, '7.5');
  expect(log()).toEqual(['7.5 Kilogram Peynir', '10 Koli Çay']);
  // Corrections go out as differences: 10 − 12 = −2, once lost and once repeated, and 7.5 − 1 =
  // 6.5 for the lot.
  expect(sent.map(([method, kart]) => [method, kart.sayimmiktari])).toEqual([
    ['ekle', '12'],
    ['serilot_ekle', '1'],
    ['ekle', '-2'],
    ['ekle', '-2'],
    ['serilot_ekle', '6.5'],
  ]);
});

test('what was read into a line that is removed can’t be corrected any more', async () => {
  const { count: stocktake, scan, log } = open();
  for (const no of ['piece', '2100000000019', 'piece']) await scan({ no });
  // The deleted line is that of the single pieces, so both scans of 'piece' go out of the log. The
  // pack is the same stock but has another unit, and with it a line of its own.
  stocktake.handleDeletedLine({ _key_scf_stokkart: 10n, _key_scf_stokkart_birimleri: 1n, takip: '-' });
  expect(log()).toEqual(['12 Koli Çay']);
});

// The user has scanned 1 + 20 = 21 pieces. If the line held just that before it was corrected, all
// of it is his, and his two entries become one of 17. If it held 51, nobody can tell whose pieces
// were taken out, so his entries lose their amounts and the last code is closed to further typing.
// The same goes for a change of more than the quantity.
test.each([
  ['he had scanned all of it', { before: '21.00', now: '17' }, ['17 Adet Çay', '12 Koli Çay'], 'open'],
  [
    'a colleague has counted, too',
    { before: '51', now: '47' },
    [' Adet Çay', '12 Koli Çay', ' Adet Çay'],
    'done',
  ],
  ['more than its quantity has changed', undefined, [' Adet Çay', '12 Koli Çay', ' Adet Çay'], 'done'],
])(
  'a number that is typed after the last code’s line was corrected by hand is no difference to an old one: %s',
  async (_, quantity, shown, state) => {
    const { count: stocktake, sent, scan, log } = open();
    for (const no of ['piece', '1 2100000000019', '20 piece']) await scan({ no, listed: true });
    const line = { _key_scf_stokkart: 10n, _key_scf_stokkart_birimleri: 1n, takip: '-' } as const;
    stocktake.handleCorrectedLine(line, quantity);
    expect([log(), stocktake.scans.lastCodeState]).toEqual([shown, state]);
    if (state === 'done') return;
    // The code is still open and its line stands at 17, so 18 sends 1. Measured against the old 20
    // it would have sent −2.
    stocktake.scans.setLastQuantity('18');
    await stocktake.scans.waitUntilSent();
    expect(sent.at(-1)).toMatchObject(['ekle', { sayimmiktari: '1' }]);
  },
);

// The server keeps a total here and has no line while that is 0. After the colleague has removed
// the 5, the correction to 2 would send −3 and leave a negative count. It has to fail instead,
// with a text that tells of the deleted line.
test('what a colleague has taken out of the count isn’t taken from it once more', async () => {
  let there = 0;
  const stocktake = new OpenStocktake(
    { _key: 7n },
    {
      waitBeforeRetry: async () => {},
      async send(method, { kart }) {
        if (method === 'scf_barkod_okut') return done([readings.piece]);
        const line = { _key_scf_stokkart: 10n, _key_scf_stokkart_birimleri: 1n, sayimmiktari: String(there) };
        if (method === 'scf_sayimfisi_kalemi_listele') return done(there ? [line] : []);
        there += Number(kart.sayimmiktari);
        return done();
      },
    },
  );
  stocktake.scans.add('multi_barcode', scanOf('5 piece'));
  await stocktake.scans.waitUntilSent();
  there = 0;
  stocktake.scans.correctQuantity(stocktake.scans.lastScan!, '2');
  await stocktake.scans.waitUntilSent();
  expect(there).toBe(0);
  expect(stocktake.scans.failedCodes).toMatchObject([{ reason: expect.stringContaining('silinmiş') }]);
});

test.each<[how: string, correct: (stocktake: OpenStocktake, amount: string) => void]>([
  ['a tap', (stocktake, amount) => stocktake.scans.correctQuantity(stocktake.scans.lastScan!, amount)],
  [
    'the keys beside it',
    ({ scans }, amount) => {
      scans.typeQuantity(amount);
      scans.finishTyping();
    },
  ],
])(
  'a quantity that is corrected by %s again, before the server has heard of it, is the last one',
  async (_, correct) => {
    const { count: stocktake, sent, scan, log } = open();
    await scan({ no: 'piece' });
    correct(stocktake, '5');
    // Lets pending promises go on, so that work on the 5 can begin before 60 and 6 replace it.
    await Promise.resolve();
    correct(stocktake, '60');
    correct(stocktake, '6');
    await stocktake.scans.waitUntilSent();
    expect(log()).toEqual(['6 Adet Çay']);
    // How many differences are sent is left open, as it depends on timing. They have to add up to
    // the last number, and the 60 must leave no trace.
    expect(
      sumField(
        sent.map(([, kart]) => kart),
        'sayimmiktari',
      ).toFixed(),
    ).toBe('6');
  },
);

test('a corrected quantity that is refused isn’t offered any more when another one has taken its place', async () => {
  const { count: stocktake, sent, scan, log } = open([done(), refused], 300);
  // Not awaited, since the server needs 300 ms for each answer and time moves only in the next
  // line.
  void scan({ no: 'piece' });
  await jest.advanceTimersByTimeAsync(1000);
  stocktake.scans.correctQuantity(stocktake.scans.lastScan!, '5');
  // The 6 comes while the first correction is still being worked on. That one sends 5 − 1 = 4 and
  // is refused, so the line still stands at 1 and the next difference is 6 − 1 = 5, not 1. The
  // refused 4 has to leave the queue, or a retry would count it on top.
  await jest.advanceTimersByTimeAsync(100);
  stocktake.scans.correctQuantity(stocktake.scans.lastScan!, '6');
  await jest.advanceTimersByTimeAsync(2000);
  expect(sent.map(([, kart]) => kart.sayimmiktari)).toEqual(['1', '4', '5']);
  expect(log()).toEqual(['6 Adet Çay']);
  expect(stocktake.scans.failedCodes).toEqual([]);
});

test('how much is missing is sent once it is known whether the correction before it is in', async () => {
  const { count: stocktake, sent, scan, log } = open([done(), lost]);
  await scan({ no: 'piece' });
  for (const amount of ['5', '6']) {
    stocktake.scans.correctQuantity(stocktake.scans.lastScan!, amount);
    await stocktake.scans.waitUntilSent();
  }
  // The 4 may be in or not, so the difference for 6 could be 1 or 5. It is held back until the
  // user decides.
  expect(sent).toHaveLength(2);
  // Confirms that the 4 is in. The count is 5 then, and the waiting correction sends the remaining
  // 1.
  stocktake.codeCounter.markAsCounted(stocktake.scans.failedCodes[0]!);
  await stocktake.scans.waitUntilSent();
  expect(sent.map(([, kart]) => kart.sayimmiktari)).toEqual(['1', '4', '1']);
  expect(log()).toEqual(['6 Adet Çay']);
});

// Picked goods have never been scanned, but they still have to be the last code for the quantity
// field: typing 5 after 12 sends −7 for them.
test('a quantity typed after goods were picked from the list is theirs', async () => {
  const { count: stocktake, sent } = open();
  const picked = { ...card, m_varyantlar: [], anabirimkey: 1n, selectedBirim: 1n, selectedMiktar: '12' };
  stocktake.countPickedProducts([picked as any]);
  await stocktake.scans.waitUntilSent();
  stocktake.scans.typeQuantity('5');
  stocktake.scans.finishTyping();
  await stocktake.scans.waitUntilSent();
  expect(sent.map(([, kart]) => kart.sayimmiktari)).toEqual(['12', '-7']);
});

test('what is typed after a code is for that code, however late its answer and however early the next one', async () => {
  const { count: stocktake, sent, log } = open([], 300);
  const scan = (no: string) => stocktake.scans.add('multi_barcode', scanOf(no));
  scan('piece');
  await jest.advanceTimersByTimeAsync(1000);
  scan('code1');
  // The answer comes between two digits.
  stocktake.scans.typeQuantity('3');
  // By now the answer for `code1` has come, but the number is still being typed: the 3 must not be
  // sent, and the 30 has to stay with `code1`.
  await jest.advanceTimersByTimeAsync(1000);
  stocktake.scans.typeQuantity('30');
  scan('piece');
  stocktake.scans.typeQuantity('7');
  stocktake.scans.finishTyping();
  await jest.advanceTimersByTimeAsync(3000);
  expect(log()).toEqual(['7 Adet Çay', '30 Adet Çay', '1 Adet Çay']);
  // Each code is added with 1 and then corrected: 30 − 1 = 29 for `code1` and 7 − 1 = 6 for the
  // second 'piece'. Scanning the next code ends the typing for the one before, so its 29 goes out
  // first.
  expect(sent.map(([, kart]) => kart.sayimmiktari)).toEqual(['1', '1', '29', '1', '6']);
});

// The code that failed is still the last one. It keeps the 7 as `meant` for later, and the 1 of
// 'piece' before it stays as it is.
test('what is typed after a code that isn’t known changes nothing that was read before', async () => {
  const { count: stocktake, scan, log } = open();
  for (const no of ['piece', 'nothing']) await scan({ no });
  stocktake.scans.typeQuantity('7');
  stocktake.scans.finishTyping();
  await stocktake.scans.waitUntilSent();
  expect(log()).toEqual(['1 Adet Çay']);
  expect(stocktake.scans.failedCodes).toMatchObject([{ entry: { no: 'nothing' }, meant: '7' }]);
});

test('of two quantities typed before the first answer the later one counts', async () => {
  const { count: stocktake, sent, log } = open([], 300);
  stocktake.scans.add('multi_barcode', scanOf('piece'));
  for (const text of ['72', '4']) {
    stocktake.scans.typeQuantity(text);
    // The 72 is finished and the 4 is still open when the first answer comes, so both are waiting
    // for the same code at once.
    if (text === '72') stocktake.scans.finishTyping();
  }
  await jest.advanceTimersByTimeAsync(2000);
  stocktake.scans.finishTyping();
  await jest.advanceTimersByTimeAsync(2000);
  expect(log()).toEqual(['4 Adet Çay']);
  expect(
    sumField(
      sent.map(([, kart]) => kart),
      'sayimmiktari',
    ).toFixed(),
  ).toBe('4');
});

test('a question without an answer holds the codes up for seconds, not for half a minute', async () => {
  const { count: stocktake, sent } = open([], 0, 1);
  stocktake.scans.add('multi_barcode', { no: 'piece' });
  // These 5 seconds have to cover the time limit of the unanswered call as well as the repeated
  // one and the add.
  await jest.advanceTimersByTimeAsync(5000);
  expect(sent).toHaveLength(1);
});

// With `check_digit` the last digit of both ends is cut off before they are sent: 1007 becomes 100
// and 1053 becomes 105.
test('a range without its check digits', async () => {
  const { sent, scan } = open();
  await scan({ start: '1007', end: '1053', check_digit: true }, 'serial_interval');
  expect(sent[0]![1]).toMatchObject({ islemturu: 'SERIARALIK', serino1: '100', serino2: '105' });
});

// Scanning takes 200 × 200 ms = 40 s and 25 s follow, 65 s in all. The adds alone need 200 × 300
// ms = 60 s, one after the other. If each lookup waited for the add before it, a code would take
// 600 ms and all of them 120 s, so lookups have to run beside the adds.
test('200 codes at five a second, 300 ms an answer: each once, in order, soon after the last one', async () => {
  const { count: stocktake, sent } = open([], 300);
  for (let n = 0; n < 200; n++) {
    stocktake.scans.add('multi_barcode', scanOf(`${n + 1} code${n}`));
    await jest.advanceTimersByTimeAsync(200);
  }
  await jest.advanceTimersByTimeAsync(25_000);
  // Each code has a quantity of its own, 1 to 200, so this one comparison shows a lost, a doubled
  // and a misplaced add.
  expect(sent.map(([, kart]) => kart.sayimmiktari)).toEqual(
    Array.from({ length: 200 }, (_, n) => String(n + 1)),
  );
  expect(stocktake.scans.codes.get()).toEqual([]);
});

// The lost add doesn't hold up the code behind it, and it isn't repeated by itself, as that could
// count the 3 twice. It stands in the queue as unsure until the user retries it.
test('an add without an answer is shown and sent again only when it is asked for', async () => {
  const { count: stocktake, sent, scan, log } = open([lost]);
  await scan({ no: '3 piece' });
  await scan({ no: 'piece' });
  expect(sent).toHaveLength(2);
  expect(log()).toEqual(['1 Adet Çay']);
  expect(stocktake.scans.failedCodes).toMatchObject([{ text: 'Çay × 3', unsure: true }]);
  stocktake.scans.retry(stocktake.scans.failedCodes[0]!.id);
  await stocktake.scans.waitUntilSent();
  expect(sent.at(-1)![1].sayimmiktari).toBe('3');
  expect(stocktake.scans.codes.get()).toEqual([]);
});

// The add gets in, but its answer is lost, and then every request fails until a wait for a retry
// brings the connection back. The line of the stock then shows 1 × 5, where it was 0 before, which
// proves that the lot is in. Without that check it would be failed, or added a second time.
test('a lot whose answer was lost in a dead spot is found in its stock’s line, and counted once', async () => {
  const added: string[] = [];
  let isDead = false;
  const stocktake = new OpenStocktake(
    { _key: 7n },
    {
      waitBeforeRetry: async () => {
        isDead = false;
      },
      async send(method, { kart }) {
        // Comes before everything else, so in the dead spot an add would not be recorded either.
        if (isDead) return { state: 'unknown', unsent: true };
        if (method === 'scf_lot_listele')
          return done([{ numarasi: '240115', _key_kalemturu: 10n, stokaciklama: 'Peynir' }]);
        if (method === 'scf_stokkart_listele') return done([]);
        if (method === 'scf_sayimfisi_kalemi_listele')
          return done([{ _key_scf_stokkart: 10n, anamiktar: String(added.length * 5) }]);
        added.push(kart.serino1);
        isDead = true;
        return lost;
      },
    },
  );
  stocktake.scans.add('multi_serial', { no: '240115', miktar: '5', turu: 'L' });
  await stocktake.scans.waitUntilSent();
  expect(stocktake.scans.failedCodes).toEqual([]);
  expect(stocktake.scans.log.get()).toMatchObject([{ name: 'Peynir', detail: '240115', amount: '5' }]);
  expect(added).toEqual(['240115']);
});

test('a lot that the network has counted twice is told, also where nobody could tell its stock', async () => {
  // A browser.
  jest.replaceProperty(network, 'systemMayResend', true);
  let there = 5;
  const stocktake = new OpenStocktake(
    { _key: 7n },
    {
      waitBeforeRetry: async () => {},
      async send(method, { kart }) {
        if (method === 'scf_lot_listele') return refused;
        if (method === 'scf_sayimfisi_kalemi_listele') return done([{ _key: 3n }]);
        if (method === 'scf_sayimfisi_kalemi_serilot_listele')
          return done([
            { _key_scf_sayimfisi_kalemi: 3n, miktar: String(there) },
            // Of another count.
            { _key_scf_sayimfisi_kalemi: 4n, miktar: '9' },
          ]);
        // Adds each quantity twice, as if the request had been sent again on its way. From 5 the
        // total goes to 15, so 10 came in for the 5 that were scanned.
        there += 2 * Number(kart.sayimmiktari);
        return done();
      },
    },
  );
  stocktake.scans.add('multi_serial', { no: '240115', miktar: '5', turu: 'L' });
  await stocktake.scans.waitUntilSent();
  // The doubled quantity is noticed by a check that may still run when the queue has sent
  // everything.
  await jest.advanceTimersByTimeAsync(1000);
  const remark = { name: '240115', detail: expect.stringContaining('5 okuttunuz, 10 eklendi.') };
  expect(stocktake.scans.log.get()).toMatchObject([{ amount: '5' }, remark]);
  // Puts `systemMayResend` back, so that the later tests don't run as in a browser.
  jest.restoreAllMocks();
});

test('a code that may be in is asked about once, and not told as one that came twice', async () => {
  let there = 0;
  const stocktake = new OpenStocktake(
    { _key: 7n },
    {
      waitBeforeRetry: async () => {},
      async send(method, { kart }) {
        if (method === 'scf_barkod_okut') return done([readings.piece]);
        if (method === 'scf_sayimfisi_kalemi_listele')
          return done([
            { _key_scf_stokkart: 10n, _key_scf_stokkart_birimleri: 1n, sayimmiktari: String(there) },
          ]);
        // A colleague counts two there, too.
        there += Number(kart.sayimmiktari) + (kart.sayimmiktari === '3' ? 2 : 0);
        // The 3 is lost while the total rises by 5 because of the colleague. That fits neither 0
        // nor 3, so the code stays unsure. The 5 must not be reported as a code that was counted
        // twice.
        return kart.sayimmiktari === '3' ? lost : done();
      },
    },
  );
  for (const no of ['3 piece', '4 piece']) stocktake.scans.add('multi_barcode', scanOf(no));
  await stocktake.scans.waitUntilSent();
  await jest.advanceTimersByTimeAsync(1000);
  expect(stocktake.scans.failedCodes).toMatchObject([{ text: 'Çay × 3', unsure: true }]);
  expect(stocktake.scans.log.get().filter(({ isRemark }) => isRemark)).toEqual([]);
});

// `unsent` makes the difference to a lost add: here the queue repeats it by itself, and only the
// second attempt gives a line.
test('what never left the device is sent when there is a connection', async () => {
  const { sent, scan, log } = open([{ state: 'unknown', unsent: true }]);
  await scan({ no: 'piece' });
  expect(sent).toHaveLength(2);
  expect(log()).toHaveLength(1);
});

// The first variant is in and the second is refused. The retry must remember that, or 51 would be
// counted again.
test('of several variants only the ones that are missing are sent again', async () => {
  const { count: stocktake, sent, scan, log } = open([done(), refused]);
  await scan({ no: 'shirt' });
  expect(log()).toHaveLength(1);
  stocktake.scans.retry(stocktake.scans.failedCodes[0]!.id);
  await stocktake.scans.waitUntilSent();
  expect(sent.map(([, kart]) => kart._key_scf_stokkart_ozellik1)).toEqual([51, 52, 52]);
});

// The lot is added before its stock. When it is refused, the second add must not follow, or goods
// would be counted without their lot.
test('a refused lot keeps its stock out of the count', async () => {
  const { sent, scan } = open([refused]);
  await scan({ no: 'lot', kareBarkod: '99' });
  expect(sent).toHaveLength(1);
});

test('stocks that are looked at first are counted when they are confirmed, each with its own quantity', async () => {
  const { count: stocktake, sent, scan } = open();
  await scan({ no: '2100000000019', quick: false });
  await scan({ no: 'piece', quick: false });
  expect(sent).toEqual([]);
  // The newest product comes first in this list.
  const [second, first] = stocktake.productsToConfirm.get();
  expect([first!.amount, second!.amount]).toEqual(['12', '1']);
  stocktake.changeProductToConfirm(first!, { amount: '7', unit: 1n });
  stocktake.countConfirmedProduct(first!);
  // A second tap on the same product must not count it again; `sent` still holds one add below.
  stocktake.countConfirmedProduct(first!);
  await stocktake.scans.waitUntilSent();
  expect(sent.map(([, kart]) => [kart.sayimmiktari, kart._key_scf_stokkart_birimleri])).toEqual([['7', 1n]]);
  expect(stocktake.productsToConfirm.get()).toEqual([second]);
  // What was scanned last is still the other one.
  stocktake.newestProductQuantity.setLastQuantity('18');
  // The 18 goes to the product that still waits and sends nothing, because it isn't confirmed yet.
  expect([sent.length, stocktake.productsToConfirm.get()[0]!.amount]).toEqual([1, '18']);
});

// The confirmed product leaves the list, and the field beside it then belongs to the one that
// remains. The 24 must not become a correction of the one that was counted with 1.
test('once the newest of them is confirmed, a typed number is that of the one on top', async () => {
  const { count: stocktake, sent, scan } = open();
  for (const no of ['piece', 'piece']) await scan({ no, quick: false });
  stocktake.countConfirmedProduct(stocktake.productsToConfirm.get()[0]!);
  stocktake.newestProductQuantity.setLastQuantity('24');
  await stocktake.scans.waitUntilSent();
  expect(sent.map(([, kart]) => kart.sayimmiktari)).toEqual(['1']);
  expect(stocktake.productsToConfirm.get()).toMatchObject([{ amount: '24' }]);
});

test('a quantity that was typed when the screen was left counts at the next visit', async () => {
  const left = open();
  await left.count.restoreDraft();
  await left.scan({ no: 'piece' });
  left.count.scans.typeQuantity('5');
  left.count.close();
  // Leaves time to store the draft. The typed 5 isn't sent any more by the closed stocktake, only
  // the 1 from before.
  await jest.advanceTimersByTimeAsync(1000);
  expect(left.sent).toHaveLength(1);

  const { count: stocktake, sent, log } = open();
  expect(await stocktake.restoreDraft()).toBe(1);
  await stocktake.scans.waitUntilSent();
  // The draft knows that 1 was already counted, so the next visit sends 5 − 1 = 4.
  expect(sent.map(([, kart]) => kart.sayimmiktari)).toEqual(['4']);
  expect(log()).toEqual(['5 Adet Çay']);
  stocktake.close();
  await jest.advanceTimersByTimeAsync(1000);
});

test.each([
  ['its first serial', { start: 'BO1', end: '' }],
  ['a whole range', { start: 'BO1', end: 'BO4' }],
])('%s that stood in the fields when the app was closed stands there at the next visit', async (_, range) => {
  const closed = open();
  await closed.count.restoreDraft();
  closed.count.scans.serialRange.change(range);
  closed.count.close();
  await jest.advanceTimersByTimeAsync(1000);

  const { count: stocktake } = open();
  await stocktake.restoreDraft();
  expect(stocktake.scans.serialRange.get()).toMatchObject(range);
  expect(stocktake.scans.chosenMode.get()).toBe('123SA');
  // Empties the fields before closing, so that the next test finds no range in the draft.
  stocktake.scans.serialRange.change({ start: '', end: '' });
  stocktake.close();
  await jest.advanceTimersByTimeAsync(1000);
});

test('numbers that were awaited when the app was closed are awaited at the next visit', async () => {
  const visit = async () => {
    const opened = open();
    await opened.count.restoreDraft();
    await opened.count.scans.waitUntilSent();
    return opened;
  };
  const leave = async ({ count: stocktake }: ReturnType<typeof open>) => {
    stocktake.close();
    await jest.advanceTimersByTimeAsync(1000);
  };
  const first = await visit();
  await first.scan({ no: 'reader' });
  // While the queue is paused, the codes behind 'reader' stay in it unsent and get into the draft
  // that way. BO1 and BO2 are stored as plain barcodes, so the next visit can know them as serials
  // only by the expected number that the draft holds.
  first.count.scans.pause();
  for (const no of ['BO1', 'BO2', 'box']) first.count.scans.add('multi_barcode', { no, miktar: '1' });
  first.count.scans.typeQuantity('2');
  await leave(first);

  const second = await visit();
  // This visit counts both serials and then reaches 'box', which now waits for its lot and is
  // stored in its turn.
  expect(second.sent.map(([, kart]) => kart.serino1)).toEqual(['BO1', 'BO2']);
  await leave(second);

  const { count: stocktake } = await visit();
  const requested = stocktake.expectedNumbers.requested.get()!;
  // Nothing but the failed 'box' is left in the queue, so `restore` makes the bar ask at once. The
  // typed 2 has lasted through two visits: 2 × 12 = 24.
  expect([requested.by, stocktake.expectedNumbers.quantityOf(requested)]).toEqual(['L', '24']);
  // Takes 'box' out of the draft, which the next test would find otherwise.
  stocktake.scans.remove(stocktake.scans.failedCodes[0]!.id);
  await jest.advanceTimersByTimeAsync(1000);
});

test('a lot that waited when the app was closed still belongs to its label at the next visit', async () => {
  const closed = open();
  await closed.count.restoreDraft();
  await closed.scan({ no: '2700043031200' });
  const { by: turu, barcode } = closed.count.expectedNumbers.requested.get()!;
  closed.count.scans.pause();
  closed.count.scans.add('multi_serial', {
    no: 'P-1',
    turu,
    barcode,
  });
  closed.count.close();
  await jest.advanceTimersByTimeAsync(1000);

  const { count: stocktake, sent } = open();
  await stocktake.restoreDraft();
  await stocktake.scans.waitUntilSent();
  // The lot refers to its label by an id, and ids don't outlast a visit. That the label has left
  // the queue and the lot counts 3.12 shows that the two were joined again.
  expect([sent.length, stocktake.scans.codes.get()]).toEqual([1, []]);
  expect(stocktake.scans.log.get()).toMatchObject([{ amount: '3.12', perLabel: '3.12' }]);
  stocktake.close();
  await jest.advanceTimersByTimeAsync(1000);
});

test('after the app was killed: what waited goes on, and what was on its way is looked at first', async () => {
  // The second add never gets an answer. `before` isn't closed either, so the next visit has just
  // what was stored along the way, as after a kill.
  const before = open([done(), new Promise<never>(() => {}) as never]);
  await before.count.restoreDraft();
  await before.scan({ no: 'piece' });
  await before.scan({ no: '2100000000019', quick: false });
  before.count.changeProductToConfirm(before.count.productsToConfirm.get()[0]!, { amount: '7' });
  for (const no of ['2 piece', 'nothing', '3 piece']) before.count.scans.add('multi_barcode', scanOf(no));
  before.count.scans.typeQuantity('30');
  before.count.scans.finishTyping();
  await jest.advanceTimersByTimeAsync(1000);
  expect(before.sent).toHaveLength(2);

  const { count: stocktake, sent } = open();
  expect(await stocktake.restoreDraft()).toBe(4);
  await stocktake.scans.waitUntilSent();
  // '2 piece' was on its way and isn't sent again, as it may be in; it is shown as unsure. '3
  // piece' had only waited, so it is counted, and the typed 30 follows as 27.
  expect(sent.map(([, kart]) => kart.sayimmiktari)).toEqual(['3', '27']);
  expect(stocktake.scans.failedCodes).toMatchObject([
    { text: 'Çay × 2', unsure: true },
    { entry: { no: 'nothing' } },
  ]);
  expect(stocktake.productsToConfirm.get()).toMatchObject([{ amount: '7' }]);
});

// The total was 0 before the 5 were sent. If it is 5 afterwards, they are in; if it is still 0,
// they never arrived and can be retried without doubt. With 7 neither is certain, so the code
// stays unsure, and the user is told both totals to decide for himself.
test.each([
  ['is in', 5, '5 Adet Çay', [], []],
  ['never got there', 0, undefined, [{ unsure: undefined }], []],
  [
    'can’t be told from what a colleague has counted',
    7,
    undefined,
    [{ unsure: true }],
    ['Çay: bu fişte bu koddan önce 0, şu an 7 sayılmış.'],
  ],
])('a code that was on its way when the app was killed, and %s', async (_, much, read, failed, told) => {
  const sent: string[] = [];
  let there = 0;
  const visit = () =>
    new OpenStocktake(
      { _key: 8n },
      {
        waitBeforeRetry: async () => {},
        async send(method, { kart }) {
          if (method === 'scf_barkod_okut') return done([readings.piece]);
          if (method === 'scf_sayimfisi_kalemi_listele')
            return done([
              { _key_scf_stokkart: 10n, _key_scf_stokkart_birimleri: 1n, sayimmiktari: String(there) },
            ]);
          sent.push(kart.sayimmiktari);
          return new Promise<never>(() => {});
        },
      },
    );
  const killed = visit();
  await killed.restoreDraft();
  killed.scans.add('multi_barcode', scanOf('5 piece'));
  await jest.advanceTimersByTimeAsync(1000);
  there = much;
  // A visit without a connection comes between.
  const offline = visit();
  // This visit can't ask the server and stores the draft once more. It must keep the total from
  // before the add, without which the last visit couldn't compare.
  offline.scans.pause();
  await offline.restoreDraft();
  offline.close();
  await jest.advanceTimersByTimeAsync(1000);
  const stocktake = visit();
  await stocktake.restoreDraft();
  await stocktake.scans.waitUntilSent();
  // None of the visits may send the 5 again by itself, whatever the total says.
  expect(sent).toEqual(['5']);
  expect(stocktake.scans.failedCodes).toMatchObject(failed);
  expect(stocktake.scans.log.get().map(({ amount, unit, name }) => [amount, unit, name].join(' '))).toEqual(
    read ? [read] : [],
  );
  const unsure = stocktake.scans.failedCodes.filter(one => one.unsure);
  expect(await Promise.all(unsure.map(one => stocktake.codeCounter.fetchCountedText(one)))).toEqual(told);
  // Clears the draft, because the cases share the key 8n.
  for (const { id } of stocktake.scans.failedCodes) stocktake.scans.remove(id);
  await jest.advanceTimersByTimeAsync(1000);
});

test('a number that goes on after it was stored counts whole, also when the app is killed over its next digit', async () => {
  const killed = open([], 300);
  await killed.count.restoreDraft();
  killed.count.scans.add('multi_barcode', scanOf('piece'));
  await jest.advanceTimersByTimeAsync(2000);
  for (const [text, ms] of [
    ['3', 200],
    // The next digit comes while this is on its way.
    ['34', 2100],
    ['345', 1500],
  ] as const) {
    killed.count.scans.typeQuantity(text);
    await jest.advanceTimersByTimeAsync(ms);
  }
  // Takes the place of the kill: the old stocktake sends nothing from here on, and it isn't
  // closed.
  killed.count.scans.pause();
  const { count: stocktake, sent, log } = open();
  await stocktake.restoreDraft();
  await stocktake.scans.waitUntilSent();
  // The 3 stood for only 200 ms and was never sent. 34 went out as 34 − 1 = 33, and the next visit
  // sends 345 − 34 = 311. It has to know that 34 is in, although the number was still growing.
  expect([...killed.sent, ...sent].map(([, kart]) => kart.sayimmiktari)).toEqual(['1', '33', '311']);
  expect(log()).toEqual(['345 Adet Çay']);
  stocktake.close();
  await jest.advanceTimersByTimeAsync(3000);
});
