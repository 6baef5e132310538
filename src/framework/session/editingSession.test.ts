/*
 * Runs an `EditingSession` against a small record kept in memory and compares what the session
 * holds with what that record really contains. `started` joins the two and opens a record; a test
 * then queues faults, edits through the session and looks at both sides. Each call takes the next
 * fault from the queue, and readings that the session makes by itself take one too, so faults are
 * listed in the order of all calls. They are set only after opening, which would otherwise use up
 * the first.
 */
import { connection } from '@/core/connection';
import { data } from '@/core/data';
import { deepCopy } from '@/core/json';
import { type CallOutcome, webservice } from '@/core/webservice';
import { createTestServices } from '@/framework/form/testing';
import { callWithRetry } from './editContext';
import { EditingSession, type Row } from './editingSession';
import type { SessionProtocol } from './sessionProtocol';

/**
 * `server` compares with these method and field names as literal strings. A method renamed only
 * here would match none of its branches: nothing would change, yet the answer would be "done" with
 * the whole record.
 */
const names: SessionProtocol = {
  sessionKeyField: 'kayit_key',
  openKeyField: 'key',
  linesField: 'm_kalemler',
  footersField: 'm_altlar',
  saveAction: 'save',
  discardAction: 'forget',
  openMethod: 'kayit_getir',
  endMethod: 'kayit_islem',
  changeHeaderMethod: 'kayit_degistir',
  lineActionMethod: 'kayit_kalem_islem',
  changeLineMethod: 'kayit_kalem_degistir',
  changeLineDetailMethod: 'kayit_kalem_detay_islem',
  addLinesMethod: 'kayit_kalem_ekle',
  scanMethod: 'kayit_barkod_islem',
  footerActionMethod: 'kayit_alt_islem',
  changeFooterMethod: 'kayit_alt_degistir',
  methodsWithCompany: [],
  lineIdentityFields: ['_key_kalemturu'],
  bulkCodeType: 'multi_barcode',
};

/** Addresses lines by position and keeps copies of what is pushed, as the real session does. */
function server(cards: number[]) {
  // Every line has the same `_key`, so only its position and its card tell it from the others.
  const line = (card: number): Row => ({
    _key: 0,
    _key_kalemturu: { _key: card, aciklama: `K${card}` },
    miktar: '1',
  });
  // The key is 2^53 + 1, which a plain number can't hold: converted to one it would become
  // 9007199254740992.
  let doc: Row = { _key: 9007199254740993n, m_kalemler: cards.map(line), m_altlar: [] };
  // All lines as they were at the latest `push_line`. `pop_line` puts one back from here by its
  // position.
  let kept: Row[] = [];
  const log: Row[] = [];
  const state = {
    log,
    // A function, as "relogin" puts another object in the place of `doc`; a plain property would
    // go on showing the old record.
    doc: () => doc,
    /** Per call: "cut" does the work and loses the answer, "off" loses the call, "twice" does the work twice. */
    faults: [] as string[],
    // Answers one call in three stages: faults that keep it from being done return first, then the
    // work is done once or twice, and "cut" drops the answer only at the end, when the record has
    // already changed. With an empty queue the call simply succeeds.
    call: async (method: string, args: Row = {}): Promise<CallOutcome<any>> => {
      // Taken before the wait, so that faults go to calls in the order in which these arrive,
      // whatever their delays are.
      const fault = state.faults.shift();
      // Calls under way at the same time would take effect in a random order, so a session that
      // doesn't wait for its earlier calls fails here sooner or later.
      await new Promise(done => setTimeout(done, Math.random() * 3));
      if (fault === 'off') return { state: 'unknown' };
      // The new login starts from the first cards again: edits of lines are gone, and the key
      // becomes 77. The call itself is neither carried out nor logged.
      if (fault === 'relogin') {
        data.reloginNumber++;
        doc = { ...doc, _key: 77, m_kalemler: cards.map(line) };
        return { state: 'refused', reply: { code: 401 }, reasons: [] };
      }
      log.push({ method, ...args });
      const at = args.kalem_index;
      // The second deletion goes to the same position and so takes the next line: at position 1 of
      // 10, 20, 30, 40, first 20 goes and then 30.
      if (fault?.startsWith('twice') && args.islem_tipi === 'delete_line') doc.m_kalemler.splice(at, 1);
      let result: any = doc;
      if (method === 'kayit_kalem_islem') {
        if (args.islem_tipi === 'push_line') kept = deepCopy(doc.m_kalemler);
        if (args.islem_tipi === 'pop_line') doc.m_kalemler[at] = kept[at];
        if (args.islem_tipi === 'delete_line') doc.m_kalemler.splice(at, 1);
        // After a deletion this is the line that has moved up, or undefined if the last one was
        // deleted.
        result = doc.m_kalemler[at];
      }
      if (method === 'kayit_kalem_degistir') {
        doc.m_kalemler[at][args.veri_key] = args.deger;
        result = doc.m_kalemler[at];
      }
      if (method === 'kayit_barkod_islem') {
        const rows = args.barkod_seri_bilgisi;
        // New lines go to the front, so each code moves all others down by one: 50 and then 60
        // give 60, 50, and the earlier lines after them.
        for (const { no } of fault?.startsWith('twice') ? [...rows, ...rows] : rows)
          doc.m_kalemler.unshift(line(Number(no)));
        result = doc.m_kalemler;
      }
      if (method === 'kayit_kalem_ekle') {
        const rows: Row[] = args.mlzm_hizmet_list;
        // The quantity is the number of variants, not the `miktar` that was sent: two variants of
        // 1 make a line of 2.
        for (const { key, m_varyantlar } of fault === 'twice' ? [...rows, ...rows] : rows)
          doc.m_kalemler.push({ ...line(key), miktar: String(m_varyantlar.length) });
      }
      if (method === 'kayit_alt_islem') {
        if (args.islem_tipi === 'push_line' && args.alt_index === null) doc.m_altlar.push({ tutar: '0' });
        const count = fault === 'twice' ? 2 : 1;
        if (args.islem_tipi === 'delete_line') doc.m_altlar.splice(args.alt_index, count);
        result = { m_altlar: doc.m_altlar, alt_index: doc.m_altlar.length - 1 };
      }
      // A discount of so much percent comes to more with every line.
      for (const item of doc.m_altlar) item.tutar = String(doc.m_kalemler.length);
      // `endsWith` also covers "twice, then cut", where the work is done twice and the answer is
      // lost as well.
      if (fault?.endsWith('cut')) return { state: 'unknown' };
      // The copy keeps the session from sharing objects with `doc`. Otherwise comparing
      // `session.lines` with the record could succeed just because both are the same object.
      return { state: 'done', reply: { code: '200', result: deepCopy(result) } };
    },
  };
  return state;
}

const started = async (cards: number[]) => {
  const there = server(cards);
  // Looks up `there.call` anew for each call, so a test can replace it after opening.
  const session = new EditingSession(names, (...args) => there.call(...(args as [string, Row])));
  await session.open({ key: '0', sifType: 'FAT', sifTur: '3' });
  return { there, session, ids: session.state.lineIds };
};
const cardsOf = (lines: Row[]) => lines.map(line => line._key_kalemturu._key);
/**
 * Two lines with the same card become one entry here, and the order is lost. `cardsOf` shows both.
 */
const quantities = (lines: Row[]) => Object.fromEntries(lines.map(l => [l._key_kalemturu._key, l.miktar]));

// Carried out in this order, 30 is at position 1 once 10 is gone, and after the two codes 40 is at
// 4 and 20 at 2. Positions worked out when the calls were made (2, 3 and 1) would hit other lines.
test('calls sent together reach the lines they were meant for, wherever these have moved', async () => {
  const { there, session, ids } = await started([10, 20, 30, 40]);
  await Promise.all([
    session.deleteLine(ids[0]!),
    session.changeLine(ids[2]!, 'miktar', '3'),
    session.scanCodes('multi_barcode', [
      { no: '50', miktar: '1' },
      { no: '60', miktar: '1' },
    ]),
    session.changeLine(ids[3]!, 'miktar', '4'),
    session.deleteLine(ids[1]!),
  ]);
  expect(quantities(there.doc().m_kalemler)).toEqual({ 30: '3', 40: '4', 50: '1', 60: '1' });
  expect(session.lines).toEqual(there.doc().m_kalemler);
});

test('an answer that got lost is made up for before the next line is touched', async () => {
  const { there, session, ids } = await started([10, 20, 30]);
  // The deletion is done, but the session isn't told. Card 30 is now at position 1, so its old
  // position 2 would be past the end.
  there.faults = ['cut'];
  expect((await session.deleteLine(ids[0]!)).state).toBe('unknown');
  await session.changeLine(ids[2]!, 'miktar', '7');
  expect(quantities(there.doc().m_kalemler)).toEqual({ 20: '1', 30: '7' });
  expect(session.lines).toEqual(there.doc().m_kalemler);

  there.faults = ['cut', 'off'];
  await session.scanCodes('multi_barcode', [{ no: '90', miktar: '1' }]);
  // The record can't be read again either, so its positions are unknown and nothing may be sent.
  expect((await session.changeLine(ids[2]!, 'miktar', '8')).state).toBe('unknown');
  // No fault is left in the queue by now, so a change that was sent would have made 30 an 8. The 7
  // shows that none was.
  expect(quantities(there.doc().m_kalemler)).toEqual({ 20: '1', 30: '7', 90: '1' });
});

test('whoever is back from a dead spot isn’t asked before somebody has looked whether he is', async () => {
  const { there, session, ids } = await started([10, 20]);
  const { call } = there;
  const away = { connectionLostFlag: true };
  // What nobody waits for isn't sent then.
  there.call = async (...args) =>
    connection.get().connectionLostFlag ? { state: 'unknown', unsent: true } : call(...args);
  jest
    .spyOn(webservice, 'pingWs')
    .mockImplementation(async () => connection.change({ connectionLostFlag: false }));
  const app = createTestServices({ answers: { 'Uyarı!': 'Vazgeç' } });
  const context = { session, app, ensureSession: async () => true };
  there.faults = ['off'];
  await session.changeLine(ids[0]!, 'miktar', '2');
  connection.change(away);
  const changed = await callWithRetry(context, () => session.changeLine(ids[0]!, 'miktar', '3'));
  there.faults = ['off'];
  await session.changeLine(ids[1]!, 'miktar', '2');
  connection.change(away);
  const deleted = await callWithRetry(
    context,
    () => session.deleteLine(ids[1]!),
    () => session.indexOf(ids[1]!) < 0,
  );
  expect([changed.state, deleted.state, app.questionTitles]).toEqual(['done', 'done', []]);
  expect(quantities(there.doc().m_kalemler)).toEqual({ 10: '3' });
});

// The code 90 raises the discount from 1 to 2, but the answer to a scan holds only lines. The
// session sees the new amount only when it reads the record again, after 70 was lost, and mustn't
// take that difference for a trace of 70.
test('a code that never got there isn’t taken for in since a discount has grown with the code before it', async () => {
  const { there, session } = await started([10]);
  await session.editFooter().openOnServer();
  await session.scanCodes('multi_barcode', [{ no: '90', miktar: '1' }]);
  there.faults = ['off'];
  const outcome = await session.scanCodes('multi_barcode', [{ no: '70', miktar: '1' }]);
  await session.rereadRecord();
  expect(session.wasCarriedOut(outcome)).toBe(false);
  expect(cardsOf(session.lines)).toEqual([90, 10]);
});

test('on a dead line one code is given up early; what makes the server compute has its time', async () => {
  const there = server([10, 20]);
  const limits: unknown[] = [];
  const session = new EditingSession(names, (method, args, options) => {
    limits.push(options?.ms);
    return there.call(method, args);
  });
  await session.open({ key: '0' });
  await session.scanCodes('multi_barcode', [{ no: '90', miktar: '1' }]);
  await session.callMethod('kayit_aktar', {}, 'document');
  await session.save();
  // Skips the limit of the call that opened the record.
  const [, code, transfer, save] = limits;
  expect([code, transfer, save]).toEqual([expect.any(Number), undefined, undefined]);
  expect(code).toBeLessThan(45_000);
});

test.each([
  ['the record is read', ['twice']],
  ['reading the record got no answer', ['twice', 'off']],
  ['the deletion got no answer', ['twice, then cut']],
])(
  'a line that a deletion took along is named, and no later change meets the wrong one: %s',
  async (_, faults) => {
    const { there, session, ids } = await started([10, 20, 30, 40]);
    const lost: string[][] = [];
    session.onLinesLost = names => lost.push(names);
    // A copy, as `call` removes the faults from the array one by one.
    there.faults = [...faults];
    await session.deleteLine(ids[1]!);
    await session.changeLine(ids[3]!, 'miktar', '5');
    expect(lost).toEqual([['K30']]);
    expect(quantities(there.doc().m_kalemler)).toEqual({ 10: '1', 40: '5' });
  },
);

test('of two discounts that are deleted one right after the other those two are gone, and a third is told of', async () => {
  const { there, session } = await started([10]);
  there.doc().m_altlar = [5, 10, 15, 20].map(oran => ({ oran }));
  await session.rereadRecord();
  const lost: string[][] = [];
  session.onLinesLost = names => lost.push(names);
  // The position is looked up by a function because it changes while the call waits: 10 is second
  // at first, but first once 5 is gone. Deleted twice there, it takes 15 along; the old position
  // would have cost 15 and 20 and left 10.
  const remove = (oran: number) =>
    session.deleteFooter(footers => footers.findIndex(item => item.oran === oran));
  there.faults = ['', 'twice'];
  await Promise.all([remove(5), remove(10)]);
  expect(session.footers).toMatchObject([{ oran: 20 }]);
  expect(lost).toEqual([['15']]);
});

test.each(['twice', 'twice, then cut'])('a code that the network has sent %s is told of', async fault => {
  const { there, session } = await started([10]);
  const told: string[] = [];
  session.onDoubledAddition = ({ sentQuantity, addedQuantity }) =>
    told.push(`${sentQuantity} ${addedQuantity}`);
  there.faults = [fault];
  await session.scanCodes('multi_barcode', [{ no: '90', miktar: '1' }]);
  await session.rereadRecord();
  await session.scanCodes('multi_barcode', [{ no: '70', miktar: '1' }]);
  // One entry only: neither reading the record again nor the next code may report the same
  // doubling once more.
  expect(told).toEqual(['1 2']);
});

test('two shirts of one size each are two; only what the network has sent twice is told of', async () => {
  const { there, session } = await started([]);
  const told: string[] = [];
  session.onDoubledAddition = ({ sentQuantity, addedQuantity }) =>
    told.push(`${sentQuantity} ${addedQuantity}`);
  const shirts = { key: 90, miktar: '1', m_varyantlar: [{ miktar: 1 }, { miktar: 1 }] };
  await session.addLines([shirts]);
  expect(told).toEqual([]);
  there.faults = ['twice'];
  await session.addLines([shirts]);
  expect(told).toEqual(['2 4']);
});

test('a line in change is kept or taken back, and one that is only looked at is left alone', async () => {
  const { there, session, ids } = await started([10, 20]);
  const verbs = () =>
    there.log.filter(call => call.method === 'kayit_kalem_islem').map(call => call.islem_tipi);
  await session.editLine(ids[1]!).undo();
  expect(verbs()).toEqual([]);

  // Neither the opening nor the first change is awaited, so the session itself must keep them in
  // order: `undo` can only bring back the quantity 1 if `push_line` came before the change to 5.
  const edit = session.editLine(ids[1]!);
  edit.openOnServer();
  edit.change('miktar', '5');
  await edit.change('birimfiyati', '12.5');
  // It stays the same line when it gets another material.
  await edit.change('_key_kalemturu', { _key: 30 });
  expect(edit.item).toMatchObject({ _key_kalemturu: { _key: 30 }, miktar: '5', birimfiyati: '12.5' });
  await edit.undo();
  expect(session.lines[1]).toMatchObject({ miktar: '1' });
  expect(verbs()).toEqual(['push_line', 'pop_line']);

  const item = session.editFooter();
  await item.openOnServer();
  expect(session.footers).toHaveLength(1);
  await item.undo();
  expect(session.footers).toHaveLength(0);
  const looked = session.editLine(ids[0]!);
  await looked.openOnServer();
  await looked.commit();
  // Whoever asks what was changed hears of nothing.
  expect(session.editLog.steps).toEqual([]);
  const added = session.editFooter();
  await added.openOnServer();
  await added.commit();
  expect(session.editLog.steps).toHaveLength(2);
  await session.deleteFooter(() => 0);
  // Empties the log so that the check below sees only the steps of the next edit.
  session.editLog.steps.length = 0;
  const kept = session.editLine(ids[0]!);
  await kept.change('miktar', '3');
  await kept.commit();
  // Whoever builds the record up again needs nothing to take back: each answer counts on a slow line.
  expect(session.editLog.steps.map(({ fields }) => fields.islem_tipi ?? fields.deger)).toEqual(['3']);
});

test('what the network had sent twice and was taken back isn’t missed in a record that is built up again', async () => {
  const { there, session } = await started([10]);
  there.faults = ['twice'];
  await session.addLines([{ key: 90, miktar: '1', m_varyantlar: [{ miktar: 1 }] }]);
  expect(cardsOf(session.lines)).toEqual([10, 90, 90]);
  await session.deleteLine(session.state.lineIds[2]!);
  there.faults = ['relogin'];
  await session.changeHeader('aciklama', 'Acele');
  expect(await session.rebuildInNewSession()).toEqual({
    refusedSteps: [],
    missingLineNames: [],
    conflicts: [],
  });
  // The rebuilt record starts with 10 alone and gets 90 once. The second 90 existed only through
  // the doubling, so repeating its deletion must not take the wanted one.
  expect(cardsOf(session.lines)).toEqual([10, 90]);
});

test('a new login ends the session; the record is opened again with all that was done to it', async () => {
  const { there, session, ids } = await started([10, 20, 30]);
  await session.changeLine(ids[1]!, 'miktar', '2');
  await session.deleteLine(ids[0]!);
  there.faults = ['relogin'];
  expect((await session.changeLine(ids[2]!, 'miktar', '3')).state).toBe('unknown');
  expect(session.state.ended).toBe(true);
  const sent = there.log.length;
  await session.changeLine(ids[2]!, 'miktar', '3');
  // An ended session sends nothing more, so the log hasn't grown.
  expect(there.log).toHaveLength(sent);

  expect(await session.rebuildInNewSession()).toEqual({
    refusedSteps: [],
    missingLineNames: [],
    conflicts: [],
  });
  // Lines keep their ids in the new session, so whoever holds one can go on using it.
  expect(session.state).toMatchObject({ ended: undefined, lineIds: ids.slice(1) });
  // Card 30 still has 1, as its change was refused at the new login and isn't repeated.
  expect(quantities(there.doc().m_kalemler)).toEqual({ 20: '2', 30: '1' });
  expect(cardsOf(session.lines)).toEqual([20, 30]);
  // The deletion before the login is logged too, with the earlier key. Finding 77 on the last one
  // shows that it was sent again to the new record.
  expect(there.log.findLast(call => call.method === names.lineActionMethod)).toMatchObject({ kayit_key: 77 });
});
