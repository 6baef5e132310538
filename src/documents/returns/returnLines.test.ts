/** Against the demo company: what was sold for so much comes back for so much. */

import { findSubKind } from '@/core/documentKinds';
import { toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { ServerCall } from '@/core/webservice';
import type { DocumentContext, DocumentSession } from '@/documents/documentContext';
import { documentSession } from '@/documents/documentSession';
import { createDocumentSetup, hasRef } from '@/documents/documentSetup';
import { appServices } from '@/framework/appServices';
import { askUserWith } from '@/framework/form/testing';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import { lineUnits } from '@/framework/session/lineInfo';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { initialSelection, LINE_UNIT, MAIN_UNIT, selectionProblem } from './returnableQuantity';
import { addReturnLines, findReturnProblem } from './returnLines';

/**
 * All tests share this one company, so they depend on the reset before each of them: sales and
 * returns change what is in stock and what is left.
 */
const demo = createDemoCompany();
/** Sold by the piece and in boxes of twelve. */
const goods = demo
  .fetchResult('scf_stokkart_listele')
  .map(({ _key }: Row) => demo.fetchResult('scf_stokkart_getir', { key: _key }))
  .find((card: Row) => card.m_birimler.length > 1 && card.takip === '-') as Row;
/**
 * The card was picked for having more than one unit and no tracking. The tests count on the first
 * unit being the main one and on the second holding twelve of it.
 */
const [piece, box] = goods.m_birimler;
// Each sale takes its goods from the warehouse.
beforeEach(() => demo.resetData());

/**
 * Opens a new, unsaved document and the context that `addReturnLines` needs around it. Each call
 * gives a session of its own, so a sale and its returns never share one. `callServer` can be
 * replaced to see how the code copes with a server that ignores part of a request.
 */
async function roadOf(
  sifType: string,
  sifTur: string,
  callServer: ServerCall = async (m, args) => demo.callServer(m, args),
) {
  const session: DocumentSession = new EditingSession(documentSession, callServer);
  await session.open({ key: '0', sifType, sifTur });
  const asked: string[] = [];
  const context: DocumentContext = {
    setup: createDocumentSetup(
      { mod: 'New', parameters: { sifType, sifTur } },
      { hasRight: () => true, parameter: () => undefined },
    ),
    session,
    app: {
      ...appServices,
      callServer,
      askUser: askUserWith(async (title, text) => {
        // Questions and messages end up in the same list, so an empty `asked` proves that the user
        // was bothered with neither.
        asked.push(`${title} ${text}`);
        // No answer, as if the user had closed the question. Tests that need an answer replace
        // `askUser`.
        return undefined;
      }),
      showMessage: text => void asked.push([text].flat().join()),
    },
    pendingVariants: new Observable(undefined),
    deliveryCheck: new Observable(undefined),
    enteredPayments: new Observable(undefined),
    title: '',
    ensureSession: async () => !session.state.ended,
  };
  return { context, session, asked };
}

/** Sells one line, with whatever else the document has, and answers it as its list shows it. */
async function sold(type: 'FAT' | 'IRS', turu: string, line: Row, { footer, ...header }: Row = {}) {
  const { session } = await roadOf(type, turu);
  const account = demo.findRow('scf_carikart', 'carikartkodu', '120.003')._key;
  await session.changeHeader('_key_scf_carikart', account);
  for (const [name, value] of Object.entries(header)) await session.changeHeader(name, value);
  await session.addLines([{ kalem_turu: 'MLZM', key: goods._key, ...line }]);
  // It isn't added with a line, but can be typed into it.
  const { kdvtevkifatorani: withheld } = line;
  // The line has to exist before this can be set, and the totals are read only further down, so
  // the withheld part is in them.
  if (withheld) await session.changeLine(session.state.lineIds[0]!, 'kdvtevkifatorani', withheld);
  // `footer` may be missing, a single row or a list: `flat` makes none, one or several rows of it.
  for (const item of [footer ?? []].flat()) {
    const edit = session.editFooter();
    await edit.openOnServer();
    for (const [name, value] of Object.entries(item)) await edit.change(name, value);
    // Each row is committed before the next is opened, so the footers get the order of the list.
    // That order decides which amounts a percentage is taken from.
    await edit.commit();
  }
  await session.rereadRecord();
  // Taken from the reread document, so it is what the server reckoned, and rounded to two decimals
  // to compare it as text.
  const net = toBigOrZero(session.document!.net).toFixed(2);
  const saved: any = await session.save({ earsivrapor: true });
  const tag = type === 'FAT' ? 'scf_fatura' : 'scf_irsaliye';
  // A function and not a row: each call asks the list again, so a test that has saved a return
  // sees what is left after it.
  const row = (): Row =>
    demo.fetchResult(`${tag}_listele_ayrintili`, {
      filters: [{ field: `_key_${tag}`, operator: '=', value: saved.reply.key }],
    })[0];
  return { net, row };
}

/**
 * Two boxes at 108 make 216. With `kdvdurumu` 'H' the 20 % VAT comes on top, which gives 259.20;
 * with 'D' it is already inside, and 216 stays the net.
 */
const boxes = (more: Row = {}) => ({
  birim_key: box._key,
  miktar: '2',
  birimfiyati: '108',
  kdvdurumu: 'H',
  kdv: '20',
  ...more,
});
/** A server that knows nothing of what an added line is meant to cost. */
const bare: ServerCall = async (method, args: Row = {}) =>
  demo.callServer(
    method,
    args.mlzm_hizmet_list
      ? {
          ...args,
          mlzm_hizmet_list: args.mlzm_hizmet_list.map(({ kalem_turu, key, miktar }: Row) => ({
            kalem_turu,
            key,
            miktar,
          })),
        }
      : args,
  );

const [TL, USD] = ['TL', 'USD'].map(name => demo.findRow('sis_doviz', 'adi', name)._key);

// `from` is the sub-kind of the sale or purchase, `into` that of its return, and `net` has to come
// out on both sides. Where VAT is withheld, 43.20 − 30.24 = 12.96 is left of it, and 216 + 12.96 =
// 228.96.
test.each<[string, type: 'FAT' | 'IRS', from: string, into: string, line: Row, header: Row, net: string]>([
  // 2 × 108 = 216, and 20 % VAT
  ['two boxes of twelve', 'FAT', '3', '8', boxes(), {}, '259.20'],
  // 216 − 12,5 % = 189, and 20 % VAT
  ['with a discount', 'FAT', '2', '7', boxes({ indirim1: '12.5' }), {}, '226.80'],
  ['VAT included', 'FAT', '3', '8', boxes({ kdvdurumu: 'D' }), {}, '216.00'],
  // 216 − 10 % = 194,40; − 5 % = 184,68; and 10 % VAT
  [
    'two discounts, another VAT',
    'FAT',
    '1',
    '6',
    boxes({ indirim1: '10', indirim2: '5', kdv: '10' }),
    {},
    '203.15',
  ],
  // 216 − 16 = 200, and 20 % VAT
  [
    '16,00 off the whole document',
    'FAT',
    '3',
    '8',
    boxes(),
    { footer: { turu: 'TD', oran: '16' } },
    '240.00',
  ],
  // 189 − 10 % = 170,10, and 20 % VAT
  [
    '10 % off all, and a discount',
    'IRS',
    '3',
    '8',
    boxes({ indirim1: '12.5' }),
    { footer: { turu: 'TDY', oran: '10' } },
    '204.12',
  ],
  ['bought with a dispatch note', 'IRS', '1', '6', boxes({ indirim1: '12.5' }), {}, '226.80'],
  // 216, and of 43,20 VAT seven tenths are withheld
  ['VAT withheld', 'FAT', '3', '8', boxes({ kdvtevkifatorani: '0.7' }), {}, '228.96'],
  // 216 dollars at 40 lira = 8640, and 20 % VAT; the return counts in lira
  [
    'dollars at the rate of then',
    'FAT',
    '3',
    '8',
    boxes({ _key_sis_doviz: USD, dovizkuru: '40' }),
    {},
    '10368.00',
  ],
])('%s (%s %s) come back for what they cost', async (_name, type, from, into, line, header, net) => {
  const { net: paid, row } = await sold(type, from, line, header);
  // The original is checked first: if it were wrong already, an equal return would prove nothing.
  expect(paid).toBe(net);
  expect(findSubKind(type, into)!.returnOf).toContain(from);
  // Once with the plain demo server and once with `bare`, which drops price, discounts and unit
  // from an added line. Neither round saves its return, so the second one still finds both boxes
  // left.
  for (const call of [undefined, bare]) {
    const { context, session, asked } = await roadOf(type, into, call);
    const one = { ...row(), ...initialSelection(row(), 2) };
    expect([one.selectedMiktar, one.selectedBirim, selectionProblem(one)]).toEqual([
      '2',
      LINE_UNIT,
      undefined,
    ]);
    // The last argument would ask for serials or sizes. These goods have none, so it can answer
    // undefined.
    await addReturnLines(context, [one], async () => undefined);
    await session.rereadRecord();
    // The same net as in the original, and nothing in `asked`: a plain return goes through without
    // a word.
    expect([toBigOrZero(session.document!.net).toFixed(2), asked]).toEqual([net, []]);
    // The return stays in boxes, also where `bare` has dropped the unit on adding. Two boxes of
    // twelve are 24 main units, which the next check confirms.
    expect(lineUnits(session.lines[0]!).unitKey).toBe(box._key);
    expect(toBigOrZero(session.lines[0]!.anamiktar).toFixed()).toBe('24');
    // Picked once more by mistake.
    await addReturnLines(context, [one], async () => undefined);
    // The second pick adds no line, and the user is told once.
    expect([session.lines.length, asked.length]).toEqual([1, 1]);
  }
});

test.each<[string, off: string[], paid: string, back: string]>([
  // 216 + 84 = 300; − 10 % = 270. The goods: 216 − 10 % = 194,40. All with 20 % VAT
  ['after it', ['10'], '324.00', '233.28'],
  // 216 − 10 % + 84 = 278,40; − 5 % = 264,48. The goods: 216 − 10 % − 5 % = 184,68
  ['before and after it', ['10', '5'], '317.38', '221.62'],
])('freight takes nothing from what goods give back that were discounted %s', async (_, off, paid, back) => {
  const freight = { kalemturu: 'MSRF', turu: 'TEK', oran: '84', kdv: '20' };
  const footer: Row[] = off.map(oran => ({ turu: 'TDY', oran }));
  // Puts the freight before the last discount. ['10'] becomes freight, 10 %, so the discount
  // covers the freight too; ['10', '5'] becomes 10 %, freight, 5 %, so only the second one does.
  footer.splice(-1, 0, freight);
  const { net, row } = await sold('FAT', '3', boxes(), { footer });
  expect(net).toBe(paid);
  const { context, session } = await roadOf('FAT', '8');
  await addReturnLines(context, [{ ...row(), ...initialSelection(row(), 2) }], async () => undefined);
  await session.rereadRecord();
  // The goods bear their own share of each discount: 194.40 × 1.2 = 233.28 in the first case,
  // 184.68 × 1.2 = 221.62 in the second. The freight of 84 is in neither.
  expect(toBigOrZero(session.document!.net).toFixed(2)).toBe(back);
});

// 216 dollars and 20 % VAT are 259,20. They were sold at 40 lira, by a price list in dollars or in lira.
const inDollars = { _key_sis_doviz: USD, dovizkuru: '40' };
// The answer decides the rate of the return, 40 or 43, but the dollars paid back are 259.20 either
// way. The lira price fits the sale: 108 × 40 = 4320.
test.each<[string, answer: string, line: Row, net: number, rate: number]>([
  ['priced in dollars, at the rate of then', 'İlk Belgedeki', inDollars, 259.2, 40],
  ['priced in dollars, at the rate that stands in the return', 'Bu Belgedeki', inDollars, 259.2, 43],
  ['priced in lira, at the rate of then', 'İlk Belgedeki', { birimfiyati: '4320' }, 259.2, 40],
  [
    'priced in lira, at the rate that stands in the return',
    'Bu Belgedeki',
    { birimfiyati: '4320' },
    259.2,
    43,
  ],
])('dollars come back for goods %s', async (_, answer, line, dollars, rate) => {
  const { net: paid, row } = await sold('FAT', '3', boxes(line), inDollars);
  expect(paid).toBe('259.20');
  for (const call of [undefined, bare]) {
    const { context, session } = await roadOf('FAT', '8', call);
    const asked: string[] = [];
    context.app.askUser = askUserWith(async title => {
      asked.push(title);
      // Only the question about the rate is answered. Any other would get undefined and would show
      // up in `asked`, which must hold this one title.
      return title === 'Döviz Kuru Değişikliği!' ? answer : undefined;
    });
    await session.changeHeader('_key_sis_doviz', USD);
    // Set before anything is picked, so that the return stands at 43 while the sale was made at
    // 40. This difference is what raises the question.
    await session.changeHeader('dovizkuru', '43');
    await addReturnLines(context, [{ ...row(), ...initialSelection(row(), 2) }], async () => undefined);
    await session.rereadRecord();
    const { net, dovizkuru } = session.document!;
    expect([Number(net), Number(dovizkuru), asked]).toEqual([dollars, rate, ['Döviz Kuru Değişikliği!']]);
    // A line priced in dollars follows the rate of the document, one priced in lira keeps 1. The
    // comparison is by identity: it works because the table and the test use the same `inDollars`
    // object.
    expect(Number(session.lines[0]!.dovizkuru)).toBe(line === inDollars ? rate : 1);
  }
});

test.each([
  ['at once', 1],
  ['one after the other', 2],
])('dollars of two invoices at two rates come back %s', async (_, picks) => {
  // Each 259,20 dollars, priced in lira
  const rows: Row[] = [];
  // Each price is 108 dollars at the rate of its invoice, 108 × 40 = 4320 and 108 × 42 = 4536, so
  // both invoices come to 259.20 dollars.
  for (const [dovizkuru, birimfiyati] of [
    ['40', '4320'],
    ['42', '4536'],
  ]) {
    const { net, row } = await sold('FAT', '3', boxes({ birimfiyati }), { ...inDollars, dovizkuru });
    expect(net).toBe('259.20');
    rows.push({ ...row(), ...initialSelection(row(), 2) });
  }
  const { context, session, asked } = await roadOf('FAT', '8');
  await session.changeHeader('_key_sis_doviz', USD);
  // Either one call with both rows or two calls with one row each. Both ways must end alike.
  for (const picked of picks === 1 ? [rows] : rows.map(row => [row]))
    await addReturnLines(context, picked, async () => undefined);
  await session.rereadRecord();
  const { net, dovizkuru } = session.document!;
  // 2 × 259.20 = 518.40, although a document has only one rate: it ends at 40, that of the first
  // invoice, and the goods sold at 42 still give back their full dollars. The user hears of it
  // once, not once for each invoice.
  expect([Number(net), Number(dovizkuru), asked.length]).toEqual([518.4, 40, 1]);
});

test('three pieces out of a box are returned as pieces, and never more than is left', async () => {
  const { row } = await sold('FAT', '3', boxes({ indirim1: '12.5' }));
  // The start values are overridden on purpose: three main units instead of two boxes. At 108 for
  // twelve, a piece costs 9 before the discount.
  const some = { ...row(), ...initialSelection(row(), 2), selectedBirim: MAIN_UNIT, selectedMiktar: '3' };
  const { context, session } = await roadOf('FAT', '8');
  await addReturnLines(context, [some], async () => undefined);
  // 3 × 9 = 27; less 3,38 (12,5 %) = 23,62; and 4,73 VAT
  await session.rereadRecord();
  expect(toBigOrZero(session.document!.net).toFixed(2)).toBe('28.35');
  expect(lineUnits(session.lines[0]!).unitKey).toBe(piece._key);
  // This return must really be saved, since the rest of the test builds on its three pieces being
  // gone: 24 − 3 = 21.
  expect((await session.save({ earsivrapor: true })).state).toBe('done');

  // 21 pieces are left: one box and three quarters.
  const left = { ...row(), ...initialSelection(row(), 2) };
  // 21 / 12 = 1.75 fits into the two decimals allowed, so the start stays in boxes and doesn't
  // switch to pieces.
  expect(left).toMatchObject({ selectedBirim: LINE_UNIT, selectedMiktar: '1.75' });
  expect(selectionProblem({ ...left, selectedMiktar: '2' })).toMatch(/en fazla 1,75/);
  const second = await roadOf('FAT', '8');
  // Two boxes are 24 pieces, more than the 21 left. The selection is handed over in spite of its
  // problem, to show that the save refuses it as well.
  await addReturnLines(second.context, [{ ...left, selectedMiktar: '2' }], async () => undefined);
  expect(await second.session.save()).toMatchObject({
    state: 'refused',
    reasons: [expect.stringMatching(/fazlası iade/)],
  });

  // The line says it before the save does, in whichever unit it stands by then.
  const problemWith = async (name: string, value: unknown) => {
    // The change goes through the session first, so the check sees the line as it stands
    // afterwards, with its main units reckoned anew.
    await second.session.changeLine(second.session.state.lineIds[0]!, name, value);
    return findReturnProblem(second.context, [left], second.session.lines[0]!);
  };
  expect(await problemWith('miktar', '1.75')).toBeUndefined();
  // 1.8 boxes are 21.6 pieces, just over the 21 left, while 1.75 hits the limit exactly and
  // passes.
  expect(await problemWith('miktar', '1.8')).toMatch(/en fazla 1,75/);
  // Only the change of unit matters here, so the answer is dropped. From now on the limit is named
  // in pieces.
  await problemWith('_key_scf_kalem_birimleri', piece._key);
  expect(await problemWith('miktar', '21')).toBeUndefined();
  expect(await problemWith('miktar', '22')).toMatch(/en fazla 21/);
});

test('a price that the server refuses is named in a dialog, not only in a message', async () => {
  const { row } = await sold('FAT', '3', boxes({ indirim1: '12.5' }));
  const { context, asked } = await roadOf('FAT', '8', bare);
  // `bare` takes the price off the added line, so it has to be set by changing the line, and that
  // is the call refused here.
  demo.addFault({ kind: 'refused', method: 'tsifm_kalem_degistir' });
  await addReturnLines(context, [{ ...row(), ...initialSelection(row(), 2) }], async () => undefined);
  // The title in front shows that it came through `askUser`: a message is noted without one. After
  // the colon some reason has to follow.
  expect(asked).toEqual([expect.stringMatching(/^Uyarı! .*tam aktarılamadı.*: \S/)]);
});

// The list gives what is left without its unit. 24 is more than the 2 boxes sold, so it means
// pieces, and 24 / 12 = 2 boxes. 7 / 12 is no plain number, so it stays 7 pieces. 2 could be
// either, and the unit stays open. 500 exceeds the 0.5 main units, so it counts in the line's own.
test.each<[string, Row, start: Row]>([
  [
    '24 left of 2 boxes of 12',
    { miktar: '2', anamiktar: '24', iadekalanmiktar: '24' },
    { selectedMiktar: '2', selectedBirim: LINE_UNIT },
  ],
  [
    '7 left of 2 boxes of 12',
    { miktar: '2', anamiktar: '24', iadekalanmiktar: '7' },
    { selectedMiktar: '7', selectedBirim: MAIN_UNIT },
  ],
  [
    '2 left: boxes or pieces',
    { miktar: '2', anamiktar: '24', iadekalanmiktar: '2' },
    { selectedMiktar: '2', selectedBirim: undefined },
  ],
  [
    '500 g left of half a kilo',
    { miktar: '500', anamiktar: '0.5', iadekalanmiktar: '500' },
    { selectedMiktar: '500', selectedBirim: LINE_UNIT },
  ],
  [
    'pieces',
    { miktar: '5', anamiktar: '5', iadekalanmiktar: '3' },
    { selectedMiktar: '3', selectedBirim: LINE_UNIT },
  ],
])('what is left is told by its size: %s', (_name, row, start) => {
  expect(initialSelection(row, 2)).toMatchObject(start);
  // A start without a unit must be reported as a problem, so the user can't go on before choosing
  // one. The other starts can be taken as they are.
  expect(selectionProblem({ ...row, ...start }) === undefined).toBe(!!start.selectedBirim);
});

test.each([
  ['variants', 'OZL-VARYANT', 'm_varyantlar'],
  ['serials', 'OZL-SERI', 'm_seriler'],
])(
  'of a line with %s the user says which come back, and all of them need no question',
  async (_name, code, list) => {
    const card = demo.findRow('scf_stokkart', 'stokkartkodu', code)._key;
    const codes = demo
      .fetchResult('scf_serilot_listele', {
        filters: [{ field: '_key_kalemturu', operator: '=', value: card }],
      })
      .slice(0, 3)
      .map(({ numarasi }: Row) => ({ numarasi, miktar: '1', turu: 'S' }));
    const { m_varyantlar } = demo.fetchResult('scf_stokkart_getir', { key: card });
    // The card with variants has no codes in the serial list, so its first three variants are sold
    // instead, one piece of each.
    const details = codes.length
      ? codes
      : m_varyantlar.slice(0, 3).map((one: Row) => ({ ...one, miktar: '1' }));
    const { row } = await sold('FAT', '3', {
      key: card,
      [list]: details,
      _key_sis_doviz: TL,
      birimfiyati: '50',
      kdv: '20',
      kdvdurumu: 'H',
    });
    const one = { ...row(), ...initialSelection(row(), 2) };
    for (const [call, wanted, net] of [
      [undefined, '3', '180.00'],
      [undefined, '1', '60.00'],
      [bare, '1', '60.00'],
    ] as const) {
      // `bare` strips the details from an added line. That round is run with serials only.
      if (call && list === 'm_varyantlar') continue;
      const { context, session } = await roadOf('FAT', '8', call);
      // Answers the second detail and not the first, so that just taking the first one offered
      // isn't what is asked for here.
      const choose = jest.fn(async (_: string, all: Row[]) => [all[1]!]);
      await addReturnLines(context, [{ ...one, selectedMiktar: wanted }], choose);
      await session.rereadRecord();
      // With all three coming back there is nothing to choose, and the callback isn't called. With
      // one it is called once, and the line holds just that one.
      expect([choose.mock.calls.length, (session.lines[0] as Row)[list].length]).toEqual([
        wanted === '3' ? 0 : 1,
        Number(wanted),
      ]);
      // 3 × 50 and 20 % VAT are 180, one piece is 60.
      expect(toBigOrZero(session.document!.net).toFixed(2)).toBe(net);
    }
  },
);

// Prices are per box of twelve. Three at 600 and nine at 1000 average (1800 + 9000) / 12 = 900, so
// a line price of 900 agrees with the sizes, and the small one costs 600 / 12 = 50. A price of
// 1200 doesn't agree with them, so it holds for all: 1200 / 12 = 100 a piece.
test.each([
  ['each size has a price of its own', '900', 50],
  ['a price was typed for all sizes after that', '1200', 100],
])('a few pieces of a box come back at what they have cost where %s', async (_, birimfiyati, cost) => {
  const key = demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT')._key;
  const { m_varyantlar: sizes, m_birimler: units } = demo.fetchResult('scf_stokkart_getir', { key });
  const [small, large] = [
    { ...sizes[0], miktar: '3', birimfiyati: '600' },
    { ...sizes[1], miktar: '9', birimfiyati: '1000' },
  ];
  const line = { key, birim_key: units[1]._key, miktar: '1', birimfiyati, kdvdurumu: 'H', kdv: '20' };
  const { row } = await sold('FAT', '3', { ...line, _key_sis_doviz: TL, m_varyantlar: [small, large] });
  const one = { ...row(), ...initialSelection(row(), 2), selectedBirim: MAIN_UNIT, selectedMiktar: '3' };
  const { context, session } = await roadOf('FAT', '8');
  // Finds the small size by its quantity of 3, the one whose two possible prices differ.
  await addReturnLines(context, [one], async (_, all) => [all.find(({ miktar }) => Number(miktar) === 3)!]);
  await session.rereadRecord();
  expect(Number(session.document!.net)).toBe(3 * cost * 1.2);
  // The size carries the price of a piece as well, not that of the box it was sold in.
  expect(Number(session.lines[0]!.m_varyantlar[0]!.birimfiyati)).toBe(cost);
});

test.each([
  ['size', 'OZL-VARYANT', 'm_varyantlar'],
  ['lot', 'OZL-LOT', 'm_seriler'],
])('no more of one %s goes back than was sold of it', async (_, code, list) => {
  const key = demo.findRow('scf_stokkart', 'stokkartkodu', code)._key;
  const lots = demo
    .fetchResult('scf_serilot_listele', { filters: [{ field: '_key_kalemturu', operator: '=', value: key }] })
    .map(({ numarasi }: Row) => ({ numarasi, turu: 'L' }));
  // The card with lots has codes in the list; the one with sizes has none, and its variants are
  // taken.
  const all: Row[] = lots.length ? lots : demo.fetchResult('scf_stokkart_getir', { key }).m_varyantlar;
  const details = all.slice(0, 2).map(one => ({ ...one, miktar: '3' }));
  const { row } = await sold('FAT', '3', { key, [list]: details, birimfiyati: '50' });
  const { context, session } = await roadOf('FAT', '8');
  const picked = { ...row(), ...initialSelection(row(), 2), selectedMiktar: '2' };
  await addReturnLines(context, [picked], async (_, [one]) => [{ ...one!, miktar: '2' }]);
  const line: Row = session.lines[0]!;
  // Builds the changed line as a copy, without the server. Line and detail get the same quantity,
  // as if the user had raised the only one returned.
  const problemWith = (miktar: string) =>
    findReturnProblem(context, [picked], {
      ...line,
      miktar,
      anamiktar: miktar,
      [list]: [{ ...line[list][0], miktar }],
    });
  expect(problemWith('3')).toBeUndefined();
  // Six were sold, but only three of this one.
  expect(problemWith('4')).toMatch(/en fazla 3 iade/);
});

test('a size that was returned can’t be returned again: the others of its line are offered', async () => {
  const key = demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT')._key;
  const sizes: Row[] = demo.fetchResult('scf_stokkart_getir', { key }).m_varyantlar;
  const m_varyantlar = ['3', '5'].map((miktar, at) => ({ ...sizes[at], miktar }));
  const { row } = await sold('FAT', '3', { key, m_varyantlar });
  const offered: string[][] = [];
  // 3 + 1 + 4 uses up the 3 + 5 that were sold. The first round takes all of the first size, the
  // second one piece of the other, and the third the remaining four.
  for (const selectedMiktar of ['3', '1', '4']) {
    const { context, session } = await roadOf('FAT', '8');
    await session.changeHeader(
      '_key_scf_carikart',
      demo.findRow('scf_carikart', 'carikartkodu', '120.003')._key,
    );
    // The row is read again in each round, so it knows of the returns saved before.
    const picked = { ...row(), ...initialSelection(row(), 2), selectedMiktar };
    await addReturnLines(context, [picked], async (_, all) => {
      offered.push(all.map(({ miktar }) => String(Number(miktar))));
      return [{ ...all[0]!, miktar: selectedMiktar }];
    });
    expect(Number(session.lines[0]!.miktar)).toBe(Number(selectedMiktar));
    // Without the save the next round would be offered the same sizes again.
    expect((await session.save({ earsivrapor: true })).state).toBe('done');
  }
  // Also when only one is left: another one may lie on the counter. All that is left needs no question.
  expect(offered).toEqual([['3', '5'], ['5']]);
  expect(Number(row().iadekalanmiktar)).toBe(0);
});

test.each([
  ['the same size is one piece, when its user says so', 0, 'Evet', 1],
  ['the same size is another piece, when its user says so', 0, 'Hayır', 2],
  ['another size needs no question', 1, undefined, 2],
])('what was scanned before its sale was picked isn’t paid back twice: %s', async (_, at, answer, left) => {
  const key = demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT')._key;
  const sizes: Row[] = demo.fetchResult('scf_stokkart_getir', { key }).m_varyantlar;
  const { row } = await sold('FAT', '2', { key, m_varyantlar: [{ ...sizes[0], miktar: '1' }] });
  const { context, session } = await roadOf('FAT', '7');
  const ask = jest.fn(async () => answer);
  context.app.askUser = askUserWith(ask);
  // The scan comes first and makes a line that belongs to no sale. The pick after it may mean the
  // very same piece.
  await session.scanCodes('multi_barcode', [{ no: sizes[at]!.barkod, miktar: '1' }]);
  // Where the scanned line has to go, the call is disturbed on top of it, and still only one line
  // may remain.
  if (left === 1) demo.addFault({ kind: 'cut', method: 'tsifm_kalem_islem' });
  await addReturnLines(context, [{ ...row(), ...initialSelection(row(), 2) }], async () => undefined);
  // One question if the sizes are the same, none if they differ. "Evet" leaves one line, "Hayır"
  // both.
  expect([ask.mock.calls.length, session.lines.length]).toEqual([answer ? 1 : 0, left]);
  // What stays is the sold one: it can't be given back again.
  expect(hasRef(session.lines.at(-1)!._key_scf_fatura_kalemi_iade)).toBe(true);
});
