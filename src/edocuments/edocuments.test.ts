/*
 * Checks what comes of a user's action on an electronic document: whether a request goes out, what
 * the user is told and what is reported back. The sending tests drive `runAction` against test
 * services whose `server` function scripts the answers, so scripted rows have to stand in the
 * order in which the code reads them. `runAction` keeps running and unanswered requests in module
 * state, under method and document key, and that outlives a single test. Cases therefore use
 * document keys of their own unless they mean to meet an earlier request. The later tests cover
 * the parameters for resending and answering, and how credit, rights and state show in the lists.
 */
import { documentKinds } from '@/core/documentKinds';
import type { CallOutcome } from '@/core/webservice';
import { createTestServices } from '@/framework/form/testing';
import { allowedActions } from '@/framework/list/standardActions';
import type { ListContext, ListDefinition, Row } from '@/framework/list/types';
import { acceptParams, rejectParams } from './answerParams';
import { describeCredit } from './creditHeader';
import { EArchiveInvoiceList } from './eArchiveInvoiceList';
import { type EDocumentAction, isSent, runAction } from './eDocumentAction';
import { stateBackground } from './listParts';
import { ReceivedEInvoiceList } from './receivedEInvoiceList';
import { addressChoices, type DeliveryAddresses, resendParams } from './resendParams';
import { SentEDispatchNoteList } from './sentEDispatchNoteList';
import { SentEInvoiceList } from './sentEInvoiceList';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

const done = (result?: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } as never });
/**
 * The reply has a code, so `runAction` takes the refusal as already shown and doesn't show these
 * reasons itself.
 */
const refused: CallOutcome = { state: 'refused', reply: { code: 202 } as never, reasons: ['Kontör yok'] };
/**
 * No answer came, which leaves open whether the server has carried out the request.
 */
const lost: CallOutcome = { state: 'unknown' };

describe('a document that must not be sent twice', () => {
  // Having both `mustBeIn` and `isDone`, it takes the longest path: the draft is read again before
  // sending, the request is noted until its fate is known, and the document can be looked up
  // afterwards.
  const send: EDocumentAction = {
    key: 'gonder',
    text: 'Gönder',
    method: 'efa_efatura_gonder',
    numberField: 'faturano',
    createParams: row => ({ keys: [row._key] }),
    // A function gives the whole message, without the number in front, so the tests can look for
    // exactly this text among the messages.
    successText: () => 'Gönderildi',
    mustBeIn: { method: 'efa_efatura_listele', filters: [['durum', '=', '2']] },
    // Both halves of `isSent` matter: a draft fails by `durum` '2', while the faulty document with
    // `durum` 'X' passes that test and fails only because its integrator key is 0.
    isDone: row => isSent(row, '_key_ent_fatura'),
  };
  const draft = (_key: number): Row => ({ _key, faturano: 'YLD1', durum: '2', _key_ent_fatura: 0 });
  const sent = (_key: number): Row => ({ ...draft(_key), durum: '3', _key_ent_fatura: 7n });

  /** What the list says before and after, what the send is answered, what comes of it. */
  test.each<[string, Row, CallOutcome[], CallOutcome, boolean, string, number]>([
    ['sent', draft(1), [done([draft(1)])], done(), true, 'Gönderildi', 1],
    ['refused', draft(2), [done([draft(2)])], refused, false, '', 1],
    [
      'refused, and marked as faulty',
      draft(12),
      [done([draft(12)]), done([{ ...draft(12), durum: 'X' }])],
      refused,
      false,
      '',
      1,
    ],
    [
      'refused, as it had gone out before',
      draft(13),
      [done([draft(13)]), done([sent(13)])],
      refused,
      true,
      'Gönderildi',
      1,
    ],
    [
      'sent, though no answer came',
      draft(3),
      [done([draft(3)]), done([sent(3)])],
      lost,
      true,
      'Gönderildi',
      1,
    ],
    [
      'changed by somebody else',
      draft(8),
      [done([draft(8)]), done([{ ...draft(8), postakutusu: 'b' }])],
      lost,
      false,
      'Yanıt gelmedi',
      1,
    ],
    ['removed by somebody else', draft(9), [done([draft(9)]), done([])], lost, false, 'Yanıt gelmedi', 1],
    ['nobody knows', draft(4), [done([draft(4)]), lost], lost, false, 'durumuna bakın.,YLD1', 1],
    [
      'still where it was',
      draft(5),
      [done([draft(5)]), done([draft(5)]), done([draft(5)])],
      lost,
      false,
      'Yanıt gelmedi',
      1,
    ],
    ['sent by somebody else', draft(6), [done([])], done(), true, 'artık burada değil', 0],
    [
      'not told from another one',
      draft(10),
      [done([draft(11)])],
      done(),
      false,
      'hiçbir şey gönderilmedi',
      0,
    ],
    ['of unknown state', draft(7), [lost], done(), false, 'hiçbir şey gönderilmedi', 0],
  ])('%s', async (_, row, found, answer, result, said, sends) => {
    // The send gets `answer`; other calls take the next entry of `found`. The first entry is thus
    // the reading before the send, the second the look at the document after a refusal or a lost
    // answer.
    const app = createTestServices({ server: method => (method === send.method ? answer : found.shift()!) });
    expect(await runAction(send, row, app)).toBe(result);
    // Joining also flattens a message made of several lines, hence the comma in 'durumuna
    // bakın.,YLD1'.
    expect(app.messages.join()).toContain(said);
    if (!result) expect(app.messages).not.toContain('Gönderildi');
    // Zero sends come from the first reading. An empty list means that document 6 has left its
    // place, which counts as done; a list with only document 11 tells nothing about document 10,
    // so that run ends as a failure.
    expect(app.calls.filter(call => call.method === send.method)).toHaveLength(sends);
  });

  test('after a lost answer it is only sent again if the user says so, and never while it is being sent', async () => {
    // Read by `server` at the time of each call, so assigning it later changes what the next send
    // is answered.
    let answer: CallOutcome | Promise<CallOutcome> = lost;
    const around = {
      // The document is listed as a draft however often it is read, so looking it up can't settle
      // whether the lost request arrived.
      server: (method: string) => (method === send.method ? answer : done([draft(50)])) as CallOutcome,
      answers: { 'Uyarı!': null },
    };
    const app = createTestServices(around);
    const sends = () => app.calls.filter(call => call.method === send.method).length;
    // The lost answer leaves the request noted as pending. The next run finds that note, still
    // sees a draft and has to ask; the answer null isn't 'Gönder', so nothing goes out.
    await runAction(send, draft(50), app);
    await runAction(send, draft(50), app);
    expect([sends(), app.questionTitles]).toEqual([1, ['Uyarı!']]);

    let arrive = (_: CallOutcome) => {};
    answer = new Promise(resolve => {
      arrive = resolve;
    });
    // Takes away the scripted null, so that the question no longer stops the next run and a second
    // request goes out.
    around.answers = {} as never;
    const first = runAction(send, draft(50), app);
    // Lets the first run get as far as its unanswered send. Only then is its id among those being
    // sent, which turns the next tap away at the start.
    await new Promise(resolve => setTimeout(resolve));
    expect(await runAction(send, draft(50), app)).toBe(false);
    arrive(done());
    expect(await first).toBe(true);
    // One request whose answer was lost and one sent again; the tap in between added none.
    expect(sends()).toBe(2);
  });

  test('three taps, before and while it is being sent, send it once', async () => {
    let arrive = (_: CallOutcome) => {};
    const answer = new Promise<CallOutcome>(resolve => {
      arrive = resolve;
    });
    const server = (method: string) => (method === send.method ? answer : done([draft(51)])) as CallOutcome;
    const app = createTestServices({ server });
    const first = runAction(send, draft(51), app);
    // This tap starts before the first has marked the document as being sent, so it passes the
    // check at the start and is stopped by the second one, at the end of `prepare`. It must leave
    // the first tap's mark in place, or the third tap would get through.
    expect(await runAction(send, draft(51), app)).toBe(false);
    const third = runAction(send, draft(51), app);
    await new Promise(resolve => setTimeout(resolve));
    arrive(done());
    expect(await Promise.all([first, third])).toEqual([true, false]);
    expect(app.calls.filter(call => call.method === send.method)).toHaveLength(1);
    // The request still on its way must not be mistaken for an earlier one whose answer was lost.
    expect(app.questionTitles).toEqual([]);
  });
});

test.each<[Row, Row[], DeliveryAddresses | undefined, unknown]>([
  // Its envelope has arrived, or is on its way: 1300, and what has no state yet.
  [{ zarfdurum: '1300' }, [{ postakutusuadresi: 'a' }], undefined, undefined],
  [{ zarfdurum: '' }, [{ postakutusuadresi: 'a' }], undefined, undefined],
  [{ zarfdurum: '1230' }, [], undefined, undefined],
  [
    { zarfdurum: '1230', postakutusu: 'own', faturano: 'YLD1', cariunvan: 'Kavakönlü' },
    [{ postakutusuadresi: 'new' }, { postakutusuadresi: 'own' }],
    { postakutusu: 'new', gondericibirim: 'gb' },
    { keys: [9], tekrarGonder: true, postakutusu: 'new', gondericibirim: 'gb' },
  ],
])('a new envelope for %j', async (row, found, route, expected) => {
  // Stands in for the user's choice of addresses. Where no parameters are expected, it must not
  // even be called.
  const choose = jest.fn(async () => route);
  const app = createTestServices({ replies: { sorgula: found } });
  const make = resendParams('faturano', 'sorgula', () => ({ gblist: ['gb'] }), choose);
  expect(await make({ _key: 9, ...row }, app)).toEqual(expected);
  // 'own' comes first among the choices although the server listed it after 'new'.
  expect(choose.mock.calls).toEqual(expected ? [['Kavakönlü\nYLD1', ['own', 'new'], ['gb']]] : []);
});

test('each address can be chosen once, the document’s own first', () => {
  // 'b' moves to the front and isn't repeated at its old place; the others keep their order.
  expect(addressChoices('b', ['a', 'b', '', 'c'])).toEqual(['b', 'a', 'c']);
  expect(addressChoices(undefined, [])).toEqual([]);
});

test('an answer that the server refuses isn’t shown as given, even if a colleague has answered meanwhile', async () => {
  const invoice: Row = { _key: 61, faturano: 'TED1', durum: '6' };
  // The second reading would show the invoice as answered by the colleague. It must not turn this
  // user's refused answer into a success.
  const rows = [[invoice], [{ ...invoice, durum: '7' }]];
  const server = (method: string) => (method === 'efa_efatura_redkabul' ? refused : done(rows.shift()));
  const app = createTestServices({ server, typed: { Reddet: ['Eksik geldi'] } });
  // Without `isDone` a changed state proves nothing about this request, so `runAction` doesn't
  // look the document up after the refusal.
  const rejecting: EDocumentAction = {
    key: 'reddet',
    text: 'Reddet',
    numberField: 'faturano',
    method: 'efa_efatura_redkabul',
    mustBeIn: { method: 'efa_efatura_listele', filters: [] },
    createParams: rejectParams('faturano'),
    successText: 'reddedildi',
  };
  expect(await runAction(rejecting, invoice, app)).toBe(false);
  expect(app.messages.join()).not.toContain('reddedildi');
});

test('only documents that wait for an answer can be answered, and the last reason is filled in', async () => {
  const app = createTestServices({ typed: { Reddet: ['Eksik geldi'] } });
  // State '1' isn't waiting for an answer: the user gets a message and there are no parameters to
  // send. 'H' and '6' below can be answered.
  expect(acceptParams()({ _key: 1, durum: '1' }, app)).toBeUndefined();
  expect(app.questionTitles).toEqual(['Uyarı!']);
  expect(acceptParams()({ _key: 1, durum: 'H' }, app)).toMatchObject({ keys: [1], responsecode: 'KABUL' });
  expect(await rejectParams('faturano')({ _key: 1, durum: '6' }, app)).toMatchObject({
    responsedesc: 'Eksik geldi',
  });
  // Returns no text, as if the user had cancelled, and records which text the dialog offered.
  const askForText = jest.fn(async () => undefined);
  expect(await rejectParams('faturano')({ _key: 2, durum: '6' }, { ...app, askForText })).toBeUndefined();
  await rejectParams('faturano')({ _key: 2, durum: '6' }, { ...app, askForText }, 'another list');
  const offered = askForText.mock.calls.map(([{ value }]: any) => value);
  // The reason given for document 1 is offered again for document 2, but not under another list's
  // id.
  expect(offered).toEqual(['Eksik geldi', '']);
});

test.each<[unknown, Parameters<typeof describeCredit>[1], string]>([
  [12.5, 'e-fatura', '12'],
  [12.5, 'e-irsaliye', '20'],
  ['3', 'e-irsaliye', '5'],
  ['0', 'e-arşiv', '0'],
  [0, 'e-fatura', ''],
  [undefined, 'e-fatura', ''],
])('a credit of %s pays for so many documents: %s', (count, kind, documents) => {
  // The second part of the result is the number of documents. 12.5 credits pay for 12 e-invoices,
  // as a fraction buys none, but for 20 e-dispatch notes, which cost less than one credit each.
  expect(describeCredit(count, kind)[1]).toBe(documents);
});

test.each<[string, ListDefinition, number]>([
  ['e-invoices that came in', ReceivedEInvoiceList.def, 0],
  ['e-invoices', SentEInvoiceList.def, 0],
  ['e-archive invoices', EArchiveInvoiceList.def, 0],
  ['e-dispatch notes, which go with their goods', SentEDispatchNoteList.def, 1],
])(
  'the picture of a document shows its amounts only to whoever may see them: %s',
  (_, { reports }, shown) => {
    const seen = (hasRight: ListContext['hasRight']) =>
      allowedActions(reports, { _key: 1 }, { hasRight, rights: {} } as ListContext);
    // A user with every right except that to see amounts: the invoice PDFs disappear, the dispatch
    // note's stays.
    expect(seen(right => right !== documentKinds.FAT.viewAmountsRight)).toHaveLength(shown);
    // With all rights the entry is there in each list, so a 0 above comes from the missing right
    // and not from a missing entry.
    expect(seen(() => true)).toHaveLength(1);
  },
);

test('rejected, accepted, waiting and sent documents have different colours; one that came back has that of a rejected one', () => {
  // The envelope state defaults to '1300', an arrived one, so that the text alone decides the
  // colour.
  const ground = (durum_txt: string, zarfdurum = '1300') => stateBackground({ durum_txt, zarfdurum });
  const refused = ground('Reddedildi');
  // 'Gönderildi' matches none of the state patterns; the red comes from envelope state '1215',
  // which is checked before the text.
  expect(ground('Gönderildi', '1215')).toBe(refused);
  expect(
    new Set([refused, ground('KABUL EDİLDİ'), ground('Cevap Bekliyor'), ground('Gönderildi')]).size,
  ).toBe(4);
});
