/** Lots of a line, entered together or scanned one by one. The demo company holds 40 of each cheese. */
import { parseJson, toJson } from '@/core/json';
import { keyOf } from '@/core/keys';
import { Big } from '@/core/numbers';
import { confirmationLines, confirmationTexts } from '@/framework/question/confirmationRules';
import type { EditingSession, Row } from '@/framework/session/editingSession';
import { fromDraftEntries, toDraftEntries } from '@/framework/session/editLog';
import { detailName } from '@/framework/session/lineInfo';
import { reducedLineWarnings, uncheckedLotWarnings } from '@/framework/session/lotQuantities';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { createNewDocumentIn, createTestContext } from '../testing';
import { divideAmongLots } from './codeCollection';
import { addScannedCodes } from './scannedCodes';

/**
 * All tests here share this company except the one with the flour, which brings its own line. They
 * rely on each cheese lot still holding 40.
 */
const demo = createDemoCompany();
const cheese = demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-LOT');
/**
 * Without a quantity, a lot takes its share of what the line still lacks.
 */
const lot = (no: string, miktar?: string): Row => ({ no, miktar, turu: 'L' });

/** A document with a line of 60 cheeses. */
async function start([type, turu]: Kind, answer?: string) {
  // The answer is what the simulated user chooses when a question comes up, and asked collects
  // those questions.
  const { context, session, asked } = await createNewDocumentIn(demo, type, turu, { answer });
  await session.scanCodes('multi_barcode', [{ no: cheese.barkodu, miktar: '60' }]);
  const line = session.state.lineIds[0]!;
  // Reads the session anew on each call: first the line's quantity, then each lot with its own.
  // Lots are kept in m_seriler, the same list that holds serials.
  const stored = () => [
    Number(session.lines[0]!.miktar),
    ...session.lines[0]!.m_seriler.map((one: Row) => `${detailName(one)} ${Number(one.miktar)}`),
  ];
  return { context, session, line, stored, asked };
}

type Kind = [type: string, turu: string];
/**
 * Lots on a note or a transfer are limited by what the warehouse holds, while a purchase brings
 * new ones in and can give a single lot all 60.
 */
const NOTE: Kind = ['IRS', '3'];
const TRANSFER: Kind = ['MAL', '1'];
const PURCHASE: Kind = ['IRS', '1'];
const TOGETHER = [lot('PEY-3'), lot('PEY-4')];
// A quantity that was typed is set aside first: with 35 for PEY-4, PEY-3 gets 60 − 35 = 25,
// although it is named first and holds 40. Where the expected state is just [60], the lots were
// turned down and the line stays as it was. For 240115 the other two already make 40 + 20 = 60, so
// one more piece needs a question.
test.each<[what: string, kind: Kind, lots: Row[], answer: string | undefined, is: unknown[], asks: RegExp[]]>(
  [
    ['fill it in turn, each with what it holds', NOTE, TOGETHER, undefined, [60, 'PEY-3 40', 'PEY-4 20'], []],
    ['fill a transfer, too', TRANSFER, TOGETHER, undefined, [60, 'PEY-3 40', 'PEY-4 20'], []],
    [
      'leave what was typed for one',
      NOTE,
      [lot('PEY-3'), lot('PEY-4', '35')],
      undefined,
      [60, 'PEY-4 35', 'PEY-3 25'],
      [],
    ],
    ['are as many as came in', PURCHASE, [lot('YENI-1')], undefined, [60, 'YENI-1 60'], []],
    [
      'don’t make it smaller unasked',
      PURCHASE,
      [lot('YENI-1', '25')],
      'Lot Ekle',
      [60],
      [/35 .* lot girilmedi/],
    ],
    [
      'make it smaller where that is wanted',
      NOTE,
      [lot('PEY-3')],
      'Azalt',
      [40, 'PEY-3 40'],
      [/20 .* lot girilmedi/],
    ],
    [
      'don’t give more than they hold unasked',
      NOTE,
      [lot('PEY-3', '60')],
      'Vazgeç',
      [60],
      [/PEY-3: depoda 40 .*, 60 /],
    ],
    [
      'don’t let it grow unasked',
      NOTE,
      [...TOGETHER, lot('240115')],
      'Vazgeç',
      [60],
      [/240115: .* tamam, 1 /],
    ],
  ],
)('lots of a line %s', async (_, kind, lots, answer, is, asks) => {
  const { context, line, stored, asked } = await start(kind, answer);
  // Several cases share the same lot objects, so each works on a copy and can't pass its changes
  // on to the next.
  const { isAccepted } = await addScannedCodes(context, 'multi_serial', structuredClone(lots), { line });
  // More than the bare quantity in the expected state means that lots came in. Both sides are
  // sorted because the order of the lots doesn't matter here.
  expect([isAccepted, stored().toSorted()]).toEqual([is.length > 1, is.toSorted()]);
  // The lengths must match too, so a question that isn't expected fails the case.
  expect(asked).toEqual(asks.map(text => expect.stringMatching(text)));
  // Whatever he has agreed to isn't named again before the save.
  expect(confirmationLines(reducedLineWarnings(context.session))).toEqual([]);
});

test('lots that are scanned one by one fill their line, and the save question names what is missing', async () => {
  const { context, session, stored, asked } = await start(NOTE, 'Vazgeç');
  const named = () => confirmationTexts(confirmationLines(reducedLineWarnings(session)));
  // No line is given, so the code has to find the line that it belongs to.
  const scan = (no: string) => addScannedCodes(context, 'multi_serial', [lot(no)]);
  await scan('PEY-3');
  // Only 40 of the 60 have a lot now, and the warning must still remember the 60 that were wanted.
  expect(named()).toEqual([expect.stringMatching(/: 60 \S+ yerine 40 \S+ kaydedilecek/)]);
  // PEY-4 holds 40 but takes only the 20 that are missing, which also ends the warning.
  await scan('PEY-4');
  expect([stored(), named(), asked]).toEqual([[60, 'PEY-3 40', 'PEY-4 20'], [], []]);
  // The line is full, so a third lot would make it grow. The user declines, and this is the only
  // question of the whole test.
  expect(await scan('240115')).toMatchObject({ isAccepted: false });
  expect([stored()[0], asked.length]).toEqual([60, 1]);
});

/** Restores a document's draft in an app that was started anew. */
async function restoreDraftOf({ editLog, editedItems }: EditingSession) {
  const restarted = await createNewDocumentIn(demo, ...NOTE);
  // Going through JSON text loses whatever a stored draft would lose, so the restored session
  // can't lean on objects still in memory.
  const [entries, edited]: any = parseJson(toJson([toDraftEntries(editLog), editedItems]));
  // The new session needs both the logged entries and the edited items.
  await restarted.session.rebuildInNewSession(fromDraftEntries(entries), edited);
  return restarted;
}

test('a restored draft knows how much of a line still lacks lots', async () => {
  const { context, session } = await start(NOTE);
  await addScannedCodes(context, 'multi_serial', [lot('PEY-3')]);
  const restarted = await restoreDraftOf(session);
  const named = () => confirmationTexts(confirmationLines(reducedLineWarnings(restarted.session)));
  expect(named()).toEqual([expect.stringMatching(/: 60 \S+ yerine 40 \S+ kaydedilecek/)]);
  await addScannedCodes(restarted.context, 'multi_serial', [lot('PEY-4')]);
  // The second lot brings the line back to 60, not 80: the wanted quantity has survived the
  // restart.
  expect([Number(restarted.session.lines[0]!.miktar), named()]).toEqual([60, []]);
});

test('the save question names a line that gets fewer pieces than wanted because serials are missing', async () => {
  const { context, session } = await createNewDocumentIn(demo, ...NOTE, {});
  const reader = demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-SERI');
  await session.scanCodes('multi_barcode', [{ no: reader.barkodu, miktar: '3' }]);
  // Any one serial of this product will do. With a single serial entered, the line of 3 would be
  // saved as 1.
  const { numarasi: no } = demo.findRow('scf_serilot', '_key_kalemturu', reader._key);
  await addScannedCodes(context, 'multi_serial', [{ no, turu: 'S' }]);
  expect(confirmationTexts(confirmationLines(reducedLineWarnings(session)))).toEqual([
    expect.stringMatching(/: 3 \S+ yerine 1 \S+ kaydedilecek, serileri eksik/),
  ]);
});

test('25 and 15, typed as lots of 40 sacks, aren’t taken for kilos without a question', async () => {
  // The line's unit is the one with key 2, the sack, and 40 sacks are 2000 kilograms, so 50 to a
  // sack.
  const flour = {
    _key_kalemturu: { _key: 8, aciklama: 'Un', takip: 'L' },
    miktar: '40',
    anamiktar: '2000',
    _key_scf_kalem_birimleri: [[1, 'Kilogram'], [2, 'Çuval'], 2],
    m_seriler: [],
  };
  const purchase = { mod: 'New', parameters: { sifType: 'IRS', sifTur: '1' } };
  const { context, told, sent } = await createTestContext(
    purchase,
    { m_kalemler: [flour] },
    { says: { Lot: 'Lot Ekle' } },
  );
  const [line] = context.session.state.lineIds;
  const { isAccepted } = await addScannedCodes(context, 'multi_serial', [lot('A1', '25'), lot('A2', '15')], {
    line,
  });
  // The lots add up to 40, which matches the sacks but is counted in kilograms: 2000 − 40 = 1960
  // lack a lot. The user wants to add lots, so nothing may have been sent.
  expect([isAccepted, sent]).toEqual([false, []]);
  expect(told).toEqual([expect.stringMatching(/Un: 1 960 Kilogram için lot girilmedi/)]);
});

test('lots are taken from the line’s own warehouse, also after the document’s has changed', async () => {
  const { context, session, line, stored, asked } = await start(NOTE, 'Vazgeç');
  const other = demo.fetchResult('sis_depo_listele').find((one: Row) => one.depoadi !== 'Merkez Depo')._key;
  // Read before anything changes, to be set again below.
  const usual = keyOf(session.document!._key_sis_depo_source);
  const scan = () => addScannedCodes(context, 'multi_serial', [lot('PEY-3')]);
  // Only the line moves; the document keeps its warehouse. The lot must be looked up where the
  // line is, and there it holds 0.
  await session.changeLine(line, '_key_sis_depo_source', other);
  expect([(await scan()).isAccepted, asked]).toEqual([false, [expect.stringMatching(/PEY-3: depoda 0 /)]]);
  // The document's warehouse gets the value it already had, but with kalemdepo the line follows
  // it, and the lot's 40 are found again.
  await session.changeHeader('_key_sis_depo_source', usual, { kalemdepo: true });
  expect([(await scan()).isAccepted, stored()]).toEqual([true, [40, 'PEY-3 40']]);
});

test('the page that collects lots shows how much each takes, and what is left', () => {
  const rows = [{ no: 'C', miktar: '5' }, { no: 'B' }, { no: 'A' }];
  // C keeps its typed 5. The others are served from the bottom up: of 60, A takes the 40 it holds
  // and B the last 15. Of 20, A takes 15 and nothing is left for B. Only A's stock is known, so B
  // has no limit of its own.
  const shares = (lacks: string) => {
    const { quantities, remaining } = divideAmongLots(rows, lacks, { A: new Big(40) });
    return [...rows.map(row => Number(quantities.get(row))), Number(remaining)];
  };
  expect(shares('60')).toEqual([5, 15, 40, 0]);
  expect(shares('20')).toEqual([5, 0, 15, 0]);
});

test('a server that doesn’t say what the warehouse holds delays a lot by 20 seconds at most, and is asked again before the save', async () => {
  const { context, line, stored } = await start(NOTE);
  // Taken out before the replacement goes in, so the other methods still reach the demo server.
  const { callServer } = context.app;
  let waited = 0;
  const withoutLots: typeof callServer = async (method, args, options) => {
    if (method !== 'scf_lot_listele') return callServer(method, args, options);
    waited += options?.ms ?? Number.POSITIVE_INFINITY;
    return { state: 'unknown' };
  };
  Object.assign(context.app, { callServer: withoutLots });
  await addScannedCodes(context, 'multi_serial', [lot('PEY-3')], { line });
  // Without a known stock the lot takes all 60, more than the 40 it really holds.
  expect(stored()).toEqual([60, 'PEY-3 60']);
  expect(waited).toBeLessThanOrEqual(20_000);
  const warnings = async (from = context) =>
    confirmationTexts(confirmationLines(await uncheckedLotWarnings(from)));
  expect(await warnings()).toEqual([expect.stringMatching(/^PEY-3: .* okunamadı/)]);
  // The restored document has an app of its own whose server answers, so the same lot is now
  // compared with its 40.
  const { context: restarted } = await restoreDraftOf(context.session);
  expect(await warnings(restarted)).toEqual([expect.stringMatching(/^PEY-3: depoda 40 .*, 60 /)]);
  const edit = restarted.session.editLine(restarted.session.state.lineIds[0]!);
  // Lowering the lot to what is there settles the warning.
  await edit.changeDetail({ list: 'm_seriler', name: 'PEY-3', value: { miktar: '40' } });
  expect(await warnings(restarted)).toEqual([]);
});
