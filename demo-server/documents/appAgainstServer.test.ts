/** Edits documents with the app's own code against the demo server, to see that each understands the other. */

import { data } from '@/core/data';
import { parseJson, toJson } from '@/core/json';
import { Observable } from '@/core/observable';
import { resultOf, type ServerCall } from '@/core/webservice';
import type { DocumentContext, DocumentSession } from '@/documents/documentContext';
import { documentSession } from '@/documents/documentSession';
import { createDocumentSetup, type DocumentScreenProps } from '@/documents/documentSetup';
import { DocumentOverview } from '@/documents/form/documentOverview';
import { changeHeaderField, changePaymentPlan } from '@/documents/form/headerChanges';
import { type ActionKey, selectAndTransfer, sendTransfer, sourceListFor } from '@/documents/form/transfers';
import { deleteLine, offerWithholding } from '@/documents/lines/lineChanges';
import { applyPromotion, fetchPromotions, removePromotion } from '@/documents/lines/promotions';
import { openArgumentsOf } from '@/documents/save/documentDraft';
import { prepareSave, sendSave } from '@/documents/save/save';
import { addPickedRows, addScannedCodes } from '@/documents/scan/scannedCodes';
import type { AppServices } from '@/framework/appServices';
import { appServices } from '@/framework/appServices';
import { ScanQueue } from '@/framework/barcode/scanQueue';
import { ChangeQueue } from '@/framework/session/changeQueue';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import type { EditLog } from '@/framework/session/editLog';
import { createErp } from '../erp.ts';
import { readJson, writeJson } from '../json.ts';
import { methodOfList } from '../lists.ts';
import { parameters } from '../system/parameters.ts';

/**
 * One server for all tests here: it is created once and not reset, so a test shouldn't count on an
 * untouched set of documents.
 */
let erp: ReturnType<typeof createErp>;
/** Methods in the order in which they were called. */
const calledMethods: string[] = [];

/** Sends a call as over a network, so that a key that was rounded on the way is found out. */
const callServer: ServerCall = async (method, given = {}) => {
  // Noted before the server answers, so refused calls are counted as well.
  calledMethods.push(method);
  const { session_id, firma_kodu, donem_kodu } = data;
  // Both directions cross the two JSON implementations: the app writes what the server reads, and
  // the other way round. The given arguments are spread last and can replace the session, firm or
  // period.
  const args: Row = readJson(toJson({ session_id, firma_kodu, donem_kodu, ...given }));
  const reply = parseJson(writeJson(erp.answerCall(method, args))) as Row & { code: number };
  // The code may be a number or text. A refusal is returned and not thrown, with the list of
  // errors if there is one and otherwise the message.
  if (Number(reply.code) === 200) return { state: 'done', reply };
  return { state: 'refused', reply, reasons: reply.errors ?? [reply.msg] };
};
/**
 * Reads from the server directly, past any open document. Tests use it to find their data and to
 * see what was saved.
 */
const fetchResult = async (method: string, args?: Row): Promise<any> =>
  resultOf(await callServer(method, args));
const login = () => {
  // The session id arrives in the message of the reply. Each later call reads it from the shared
  // data, so another login moves all following calls into a new session.
  data.session_id = String(erp.answerCall('login', { username: 'demo', password: 'demo' }).msg);
};

/**
 * Opens a document as its screen would, but without a screen. `answers` maps the title of a
 * question to the choice to take; `screens` maps the name of a screen to a function that returns
 * what a user would pick there.
 */
async function openInApp(
  props: DocumentScreenProps & { parameters: Row },
  answers: Row = {},
  screens: Row = {},
) {
  const messages: string[] = [];
  const app: AppServices = {
    ...appServices,
    // Questions are recorded together with messages, so a test can also prove that nothing was
    // asked. A question without a prepared answer gets its first choice.
    askUser: async (title, text, choices) => {
      messages.push(`${title}: ${text}`);
      return answers[title] ?? choices?.[0];
    },
    // The text can be one string or a list; a list becomes one entry joined with slashes, so each
    // call adds a single message.
    showMessage: text => void messages.push([text].flat().join(' / ')),
    // A screen that a test hasn't prepared gives undefined, as if the user had picked nothing;
    // hasScreen reports it as missing.
    openScreen: async (screen, given) => screens[screen]?.(given),
    hasScreen: screen => screen in screens,
    callServer,
  };
  // The user has every right here, and parameters come from the server's own table. One that isn't
  // in it reads as an empty text.
  const setup = createDocumentSetup(props, {
    hasRight: () => true,
    parameter: name => String(parameters[name] ?? ''),
  });
  const session: DocumentSession = new EditingSession(documentSession, callServer);
  // The context is built only after the server has opened the document; a refusal ends the test
  // here and not in some later step.
  expect((await session.open(openArgumentsOf(setup))).state).toBe('done');
  const context: DocumentContext = {
    setup,
    session,
    app,
    title: setup.kind.title,
    pendingVariants: new Observable(undefined),
    deliveryCheck: new Observable(undefined),
    enteredPayments: new Observable(undefined),
    // Doesn't log in again; it just reports whether the session is still running.
    ensureSession: async () => !session.state.ended,
  };
  return { context, session, messages };
}
/**
 * `more` is spread last, so a test can replace the mode as well, as the one with the copied
 * invoice does.
 */
const invoice = (sifTur = '3', more: Row = {}) => ({
  mod: 'New',
  parameters: { sifType: 'FAT', sifTur },
  ...more,
});

/**
 * Gives undefined if no stock has this code, so a renamed demo stock shows up as an error at the
 * first use of the row.
 */
const stock = async (code: string) =>
  (
    await fetchResult('scf_stokkart_listele', {
      filters: [{ field: 'stokkartkodu', operator: '=', value: code }],
    })
  )[0];
const account = async (code: string) =>
  (
    await fetchResult('scf_carikart_listele', {
      filters: [{ field: 'carikartkodu', operator: '=', value: code }],
    })
  )[0];
const yes = async () => true;
/**
 * Stands for a user who agrees to everything before saving.
 */
const withoutQuestions = {
  saveConfirmation: {},
  confirmSave: yes,
  checkFields: yes,
  confirmLatestState: yes,
};

beforeAll(() => {
  erp = createErp();
});
beforeEach(() => {
  // The array is emptied in place, since callServer keeps adding to this same one.
  calledMethods.length = 0;
  Object.assign(data, { firma_kodu: 1, donem_kodu: 2 });
  // Each test starts in a session of its own. This call goes to the server directly and so isn't
  // among the counted methods.
  login();
});
// Runs after every test, so one whose own expectations hold still fails if the server reports
// names it doesn't know.
afterEach(() => expect(erp.unknownNames()).toEqual([]));

test('an item is sold, from the account to the list', async () => {
  // Declines the question about the report screen; without this entry the first choice would be
  // taken.
  const { context, session, messages } = await openInApp(invoice(), {
    'Rapor ekranına gidilsin mi?': 'Vazgeç',
  });
  const customer = await account('120.009');
  await changeHeaderField(context, '_key_scf_carikart', customer, { linkedRow: customer });
  // Exactly one message is expected so far: the notice that belongs to this account.
  expect(messages).toEqual([expect.stringContaining('Cari Kart: Siparişleri yalnız')]);
  const item = await stock('KRT-004');
  expect(await addScannedCodes(context, 'multi_barcode', [{ no: item.barkodu, miktar: '2' }])).toMatchObject({
    isAccepted: true,
  });
  // An unknown code has to come back as a result with its reason, not as an exception, so that
  // scanning can go on.
  expect(await addScannedCodes(context, 'multi_barcode', [{ no: 'YOK', miktar: '1' }])).toEqual({
    isAccepted: false,
    reason: 'Barkod bulunamadı: YOK',
  });
  // Replies to scans have only lines, so the totals have to be read.
  await session.rereadRecord();
  // Remembered before saving, to be compared with the row of the list as the same text, down to
  // the last decimal place.
  const { net } = session.document!;
  expect(await sendSave(context, (await prepareSave(context, withoutQuestions))!)).toMatchObject({
    state: 'done',
  });
  // The highest key comes first, so a limit of one gives the invoice that was just saved.
  const [row] = await fetchResult('scf_fatura_listele', {
    sorts: [{ field: '_key', sorttype: 'DESC' }],
    limit: 1,
  });
  expect(row).toMatchObject({ net, __carikartkodu: '120.009' });
});

test('a stock in sizes takes its quantities from the grid, and the scan itself is gone', async () => {
  const shirt = await stock('OZL-VARYANT');
  const { m_varyantlar } = await fetchResult('scf_stokkart_getir', { key: shirt._key });
  // Plays the screen for sizes: 2 of the second variant and 3 of the fifth.
  const grid = () => [
    { _key: m_varyantlar[1]._key, miktar: 2, birimfiyati: 190 },
    { _key: m_varyantlar[4]._key, miktar: 3, birimfiyati: 190 },
  ];
  const { context, session } = await openInApp(invoice(), {}, { Scf2300Varyant: grid });
  await addScannedCodes(context, 'multi_barcode', [{ no: shirt.barkodu, miktar: '1' }]);
  // There is one line with 2 + 3 = 5 pieces in two variants; had the scanned piece been kept, it
  // would be 6.
  expect(session.lines.map(line => [Number(line.miktar), line.m_varyantlar.length])).toEqual([[5, 2]]);
});

test('extra materials come when they are wanted, picked stocks and services too', async () => {
  const { context, session } = await openInApp(invoice(), { 'Ek Malzemeler!': 'Evet' });
  await addScannedCodes(context, 'multi_barcode', [{ no: (await stock('OZL-EK')).barkodu, miktar: '1' }]);
  // One scan has given two lines: the item and its extra material.
  expect(session.lines).toHaveLength(2);
  const [service] = await fetchResult('scf_hizmetkart_listele', { limit: 1 });
  // The stock brings the quantity chosen in the list, the service brings none and gets 1.
  await addPickedRows(context, [{ ...(await stock('KRT-007')), selectedMiktar: '4' }, service]);
  expect(session.lines.map(line => line.kalemturu)).toEqual(['MLZM', 'MLZM', 'MLZM', 'HZMT']);
  // Deletes the scanned item alone: its extra material stays, along with the 4 stocks and the
  // service.
  await deleteLine(context, session.state.lineIds[0]!);
  expect(session.lines.map(line => Number(line.miktar))).toEqual([1, 4, 1]);
});

test.each<[ActionKey, string, string]>([
  ['siparisfisi', 'IRS', '3'],
  ['siparishareketi', 'IRS', '3'],
  ['siparisfisi', 'FAT', '3'],
  ['irsaliye', 'FAT', '3'],
  ['irsaliye', 'FAT', '1'],
  ['tekliffisi', 'SIP', '2'],
  ['tekliffisihareketi', 'FAT', '3'],
  ['talepfisi', 'SIP', '1'],
  ['talephareketi', 'TEK', '2'],
  ['siparisfisi', 'TSL', '2'],
])('"%s" into %s %s finds something and takes it', async (key, sifType, sifTur) => {
  // Plays the selection screen with the filters and parameters that the app hands to it. The
  // matching list is read from the server and its first row is picked, so filters that fit nothing
  // leave the transfer without a source.
  const pick = async ({ screenName, filterScreenParameter: filters, defaultParam: params }: Row) => {
    const method = methodOfList(screenName.replace('Functional', ''))!;
    return (await fetchResult(method, { filters, params })).slice(0, 1);
  };
  // All of them share one function, because the screen that the app opens depends on the action
  // and the target.
  const screens = ['Scf2200', 'Scf2210', 'Scf2250', 'Scf2260', 'Scf2270', 'Scf2500', 'Scf2510Functional'];
  const { context, session, messages } = await openInApp(
    { mod: 'New', parameters: { sifType, sifTur } },
    {},
    Object.fromEntries(screens.map(screen => [screen, pick])),
  );
  await selectAndTransfer(context, key);
  // An older document can be in dollars; then the user is asked about its rate.
  const said = messages.filter(text => !/^Döviz Kuru/.test(text));
  // A single message with the number of added lines is allowed, so a warning or a refusal beside
  // it fails the test too.
  expect(said).toEqual([expect.stringMatching(/^Eklendi: \d+ satır$/)]);
  expect(session.lines.length).toBeGreaterThan(0);
});

test('promotion, withholding and a plan for the lines', async () => {
  const { context, session } = await openInApp(invoice('2'));
  await addScannedCodes(context, 'multi_barcode', [{ no: (await stock('KRT-001')).barkodu, miktar: '12' }]);
  const [offer] = (await fetchPromotions(context))!;
  // The gift is chosen by the key of its detail row, with quantity 1. It becomes a second line
  // beside the scanned one.
  await applyPromotion(context, offer!, { [String(offer!.hediyestokdetails[0]!._key)]: '1' });
  expect(session.lines).toHaveLength(2);
  // The promotion is removed through the line that earned it, and the gift line has to go with it.
  await removePromotion(context, session.state.lineIds[0]!);
  expect(session.lines).toHaveLength(1);
  const [plan] = (await fetchResult('scf_odeme_plani_listele', { limit: 1 })) ?? [];
  expect(await changePaymentPlan(context, plan._key)).toBe(true);
  // The plan was changed in the header; the line must have taken it over.
  expect(session.lines[0]!._key_scf_odeme_plani._key).toBe(plan._key);

  // Withholding is tried on a second document of sub-kind 1, because the first one is a sale.
  const purchase = await openInApp(invoice('1'));
  await addScannedCodes(purchase.context, 'multi_barcode', [
    { no: (await stock('KRT-001')).barkodu, miktar: '1' },
  ]);
  await offerWithholding(purchase.context);
  expect(Number(purchase.session.document!.stopajyuzde)).toBe(20);
});

describe('between two entries', () => {
  // Pauses are measured by timers; with fake ones a test decides itself how much time passes.
  beforeEach(() => jest.useFakeTimers());
  afterEach(() => jest.useRealTimers());
  /** What stands over the lines a moment after twelve notebooks have been scanned. */
  async function afterScanning(par: Row = {}) {
    const { context, session, messages } = await openInApp(invoice('2'));
    // Replaced after opening, so the document is opened with the usual parameters and only what is
    // read from now on sees the changed ones.
    context.setup.parameter = name => par[name] ?? String(parameters[name] ?? '');
    const overview = new DocumentOverview(context);
    // Without a screen nobody else tells the overview about changes, so it is updated by hand on
    // each change of the session.
    session.observableState.watch(() => overview.update());
    overview.areLinesScanned = true;
    // Drops what was said while opening, so that only messages from scanning are left.
    messages.length = 0;
    await addScannedCodes(context, 'multi_barcode', [{ no: (await stock('KRT-001')).barkodu, miktar: '12' }]);
    // Lets the pause after the last scan run out, together with the calls that wait for it.
    await jest.advanceTimersByTimeAsync(1000);
    return { context, session, overview, messages };
  }

  test.each([
    ['is shown, and asks nothing', {}, 1],
    ['stays unknown to a company that offers none', { 'scf.sif.promosyon.otomatik': 'H' }, 0],
    ['stays unknown where codes aren’t checked', { 'scf.sif.barkod.promosyonkontrol': 'H' }, 0],
  ])('a promotion that fits %s', async (_, par, count) => {
    const { overview, messages } = await afterScanning(par);
    // Five more seconds without a scan would reveal a call that is repeated.
    await jest.advanceTimersByTimeAsync(5000);
    // The server is called once in a pause, however long that is.
    expect(calledMethods.filter(method => method === 'tsifm_promosyon_listele')).toHaveLength(count);
    expect([overview.promotions.get().length, messages.filter(text => text.includes('?'))]).toEqual([
      count,
      [],
    ]);
  });

  test('the total is the server’s, with its currency, also after a discount on all of it', async () => {
    const before = calledMethods.length;
    const reads = () => calledMethods.slice(before).filter(method => method === 'tsifm_getir').length;
    const { session, overview } = await afterScanning();
    // This net is computed in the app from the lines, 12 × 38, and so has no decimal places; the
    // one read from the server further down has ten.
    expect(overview.total.get()).toEqual({ net: '456', currency: 'TL' });
    // Only the opening has read the document: the total follows from the lines, as reading 600 of them would delay scans.
    expect(reads()).toBe(1);
    const edit = session.editFooter();
    await edit.change('oran', '10');
    await edit.commit();
    // A footer discount can't be derived from the lines, so the old total is withdrawn at once and
    // stays unknown until the document has been read.
    expect(overview.total.get()).toBeUndefined();
    await jest.advanceTimersByTimeAsync(1000);
    // 12 × 38,00 with VAT, less a tenth
    expect(overview.total.get()).toEqual({ net: '410.4000000000', currency: 'TL' });
    expect(reads()).toBe(2);
    const dollars = (await fetchResult('sis_doviz_listele')).find((row: Row) => row.adi === 'USD');
    await session.changeHeader('_key_sis_doviz', dollars._key);
    expect(overview.total.get()).toMatchObject({ net: session.document!.net, currency: 'USD' });
  });
});

test('a lost document is built up again as it was, with its prices, changes and the order behind it', async () => {
  const first = await openInApp(invoice());
  const { session } = first;
  // Uses the filters of the app's own selection list, so the order found is one that may be
  // transferred into this invoice.
  const { filters } = sourceListFor(first.context.setup, 'siparisfisi', undefined)!;
  const [order] = await fetchResult('scf_siparis_listele', { filters });
  const customer = await account(order.__carikartkodu);
  // The invoice gets the account of the order before the order is transferred into it.
  await changeHeaderField(first.context, '_key_scf_carikart', customer, { linkedRow: customer });
  await sendTransfer(first.context, [String(order._key)], 'siparisfisi');
  const ordered = session.lines.length;
  for (const code of ['KRT-001', 'OZL-SERI', 'KRT-004']) {
    const { barkodu } = await stock(code);
    await addScannedCodes(first.context, 'multi_barcode', [{ no: barkodu, miktar: '3' }]);
  }
  await addScannedCodes(first.context, 'multi_serial', [{ no: 'BO20261002', miktar: '1', turu: 'S' }]);
  // The first line is deleted and the fourth gets a new price; if there are fewer than four, the
  // last one takes its place. The log then holds a deletion, a line change and a footer change
  // besides the additions.
  const [gone, , , priced] = session.state.lineIds;
  await session.deleteLine(gone!);
  const line = session.editLine(priced ?? session.state.lineIds.at(-1)!);
  await line.change('birimfiyati', '12.34');
  await line.commit();
  const edit = session.editFooter();
  await edit.change('oran', '7');
  await edit.commit();
  // Brings the totals up to date before they are kept for the comparison.
  await session.rereadRecord();
  const lost = session.document!;
  const { lineIds } = session.state;
  // Makes sure that the order gave lines at all; otherwise the comparison would say nothing about
  // the link to it.
  expect(ordered).toBeGreaterThan(0);

  // Picks what a user would notice: amounts, quantities, the number of serials, the order behind
  // each line and the footer items. Keys become text, and a line without an order gets an empty
  // one.
  const shown = ({ net, toplam, toplamindirim, m_kalemler, m_altlar }: Row) => ({
    amounts: [net, toplam, toplamindirim],
    lines: m_kalemler.map((row: Row) => [
      row.miktar,
      row.tutari,
      row.m_seriler.length,
      String(row._key_scf_siparis_kalemi?._key ?? ''),
    ]),
    items: m_altlar.map((item: Row) => [item.turu, item.oran, item.tutar]),
  });
  // Only text is left after the app was killed.
  const journal = parseJson(toJson(session.editLog)) as EditLog;
  // A new session for the second document, which starts empty and knows the first one only through
  // the log.
  login();
  const second = await openInApp(invoice());
  expect(await second.session.rebuildInNewSession(journal)).toEqual({
    refusedSteps: [],
    missingLineNames: [],
    conflicts: [],
  });
  await second.session.rereadRecord();
  expect(shown(second.session.document!)).toEqual(shown(lost));
  // The line ids have to be the same too, so that whatever refers to a line by its id still finds
  // it.
  expect(second.session.state.lineIds).toEqual(lineIds);
});

test('a copied invoice is built up again as well', async () => {
  const [row] = await fetchResult('scf_fatura_listele', {
    filters: [{ field: 'turu', operator: '=', value: '3' }],
    limit: 1,
  });
  // Opens a copy of the saved invoice: its lines come from the opening and not from steps in the
  // log.
  const copied = await openInApp(invoice('3', { mod: 'Modify', isDataCopy: true, data: row }));
  const [first] = copied.session.state.lineIds;
  await copied.session.changeLine(first!, 'miktar', '7');
  login();
  // Opened as an empty new invoice without naming the source, so the log itself has to bring back
  // the copy and the changed quantity.
  const { session } = await openInApp(invoice());
  expect(await session.rebuildInNewSession(copied.session.editLog)).toEqual({
    refusedSteps: [],
    missingLineNames: [],
    conflicts: [],
  });
  expect(session.lines.map(line => line.miktar)).toEqual(copied.session.lines.map(line => line.miktar));
});

// An invoice in dollars with a line in euros gets another date. The agreed rates are 42 for the invoice and others for two lines.
const [DOLLAR, EURO] = ['40.7904', '47.6218'];
// Each expected list holds the rate of the document and then those of its three lines. A header
// rate typed meanwhile reaches both dollar lines, even the one agreed at 40.5, while the euro line
// keeps its 50.
test.each<[string, string, boolean, string | undefined, string[]]>([
  ['the agreed rates stay', 'never asked', true, undefined, ['42', '42', '40.5', '50']],
  ['a rate that is typed meanwhile stays', 'never asked', true, '43', ['43', '43', '43', '50']],
  ['the day’s rates count', 'Tamam', false, undefined, [DOLLAR, DOLLAR, DOLLAR, EURO]],
  ['or those of before', 'Vazgeç', false, undefined, ['40.8828', '40.8828', '40.8828', '47.7296']],
])('a new date: %s', async (_, answer, isAgreed, typed, expected) => {
  const { context, session } = await openInApp(invoice(), { 'Döviz Kuru Değişikliği!': answer });
  await changeHeaderField(context, '_key_sis_doviz', '1835');
  // The rate follows the currency, here and for the lines below, because it is agreed for that
  // currency.
  if (isAgreed) await changeHeaderField(context, 'dovizkuru', '42');
  const items: Row[] = await fetchResult('scf_stokkart_listele', { limit: 3 });
  await addPickedRows(
    context,
    items.map(item => ({ ...item, selectedMiktar: '1' })),
  );
  const [first, second, third] = session.state.lineIds as [number, number, number];
  await session.changeLine(first, '_key_sis_doviz', '1835');
  await session.changeLine(second, '_key_sis_doviz', '1835');
  if (isAgreed) await session.changeLine(second, 'dovizkuru', '40.5');
  await session.changeLine(third, '_key_sis_doviz', '1837');
  if (isAgreed) await session.changeLine(third, 'dovizkuru', '50');
  // Both changes are queued without waiting for the first, as when a user types a rate while the
  // new date is still being worked on.
  const order = new ChangeQueue(new ScanQueue(async () => true));
  await Promise.all([
    order.enqueue(1, () => changeHeaderField(context, 'tarih', '2026-03-02')),
    typed && order.enqueue(2, () => changeHeaderField(context, 'dovizkuru', typed)),
  ]);
  // The rates are stored with trailing zeros; going through Number makes 42 of them.
  const rates = [session.document!, ...session.lines].map(({ dovizkuru }) => String(Number(dovizkuru)));
  expect(rates).toEqual(expected);
});

// A document in lira has two lines in dollars with the agreed rate 42.
test.each([
  ['the agreed rate goes with them', 'Vazgeç', ['42', '42', '42']],
  ['the day’s rate counts', 'Tamam', ['40.7904', '40.7904', '40.7904']],
])('the document gets the currency of its lines: %s', async (_, answer, expected) => {
  const { context, session } = await openInApp(invoice(), { 'Döviz Kuru Değişikliği!': answer });
  // A fixed date pins the day's rate that is expected below, whatever day the test runs on.
  await changeHeaderField(context, 'tarih', '2026-03-02');
  const items: Row[] = await fetchResult('scf_stokkart_listele', { limit: 2 });
  await addPickedRows(
    context,
    items.map(item => ({ ...item, selectedMiktar: '1' })),
  );
  for (const id of session.state.lineIds) {
    await session.changeLine(id, '_key_sis_doviz', '1835');
    await session.changeLine(id, 'dovizkuru', '42');
  }
  // The document changes last, when its lines already have the currency and the agreed rate that
  // it may take over.
  await changeHeaderField(context, '_key_sis_doviz', '1835');
  const rates = [session.document!, ...session.lines].map(({ dovizkuru }) => String(Number(dovizkuru)));
  expect(rates).toEqual(expected);
});
