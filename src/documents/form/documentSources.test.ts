/*
 * Makes documents out of others, such as invoices from orders and dispatch notes or orders from
 * offers, and checks what the user is asked on the way. The source comes either as `data` with
 * `aktarType` and `fisTur` when the document opens, or through `runDocumentAction` or a barcode in
 * an open one. Most tests then change the source behind the document's back, by a second document
 * or a direct server call, and save. The question titled `CHANGED_MEANWHILE` is what they look
 * for: it has to come when the source changed in a way that matters, and to stay away otherwise.
 * So the document must be opened before the source changes, and saved after.
 */
import { documentKinds } from '@/core/documentKinds';
import type { Row } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { savedChanges } from '@/core/savedChanges';
import { grantRights } from '@/core/testing';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import type { Fault } from '../../../demo-server/serverSettings.ts';
import { runDocumentAction } from './documentActions';
import { OpenDocument } from './openDocument';
import { CHANGED_MEANWHILE, demoCompany, openInCompany, storedOrder, waitForDrafts } from './testing';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
// An app that was killed no longer holds locks on its drafts.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

describe('an order that becomes an invoice', () => {
  // Read once, before the tests run. Later tests open with this same row even when the order has
  // changed since, just as a list on the screen would still show it.
  const order = demoCompany.findRow('scf_siparis', 'siparisdurum', '+ Bekleyen Miktarlar Var');
  const parameters = { sifType: 'FAT', sifTur: '3', aktarType: 'SIP', fisTur: 'siparisfisi' };
  const invoice = () => openInCompany({ mod: 'New', data: order, parameters });

  test.each<[string, Fault['kind']]>([
    ['is taken over again when the login drops meanwhile', 'lost'],
    ['is taken over once when the browser asks for it twice', 'closed'],
  ])('%s', async (_, kind) => {
    // The fault hits the call that takes the order over. A lost call that isn't repeated leaves
    // too few lines, and one that is carried out twice leaves too many, so the line count below
    // tells both.
    demoCompany.addFault({ kind, method: 'tsifm_fis_aktar' });
    const { document, ask } = await invoice();
    // The document copes with the fault by itself, without troubling the user.
    expect(ask).not.toHaveBeenCalled();
    expect(document.session.lines).toHaveLength(order.kalemsayisi);
    expect(document.session.document!._key_scf_carikart?.carikartkodu).toBe(order.__carikartkodu);
    await document.leave();
  });

  test('opens nothing when a colleague was faster: why stands in a dialog, and the list is read again', async () => {
    const { document } = await invoice();
    // Uses up what the order had left to invoice, so the next invoice from the same row finds
    // nothing.
    await document.session.save({ earsivrapor: true });
    // Counted after the first save, so that a higher count below comes from the refused invoice
    // and not from this one.
    const read = savedChanges.count();
    const late = await invoice();
    expect(late.ask.mock.calls.at(-1)![1]).toMatch(/aktarılacak miktar kalmamış/);
    // Without a form nothing is shown, and the screen with the component id 'a' is closed again.
    expect(late.document.form).toBeUndefined();
    expect(navigation.pop).toHaveBeenCalledWith('a');
    expect(savedChanges.count()).toBeGreaterThan(read);
    await document.leave();
  });
});

// The server gives each new invoice the day's rate.
test.each<[string, 'SIP' | 'IRS', string, isOld: boolean, answer: string, rate: number]>([
  ['order, at the rate of then for who wants no new one', 'SIP', 'siparisfisi', true, 'Vazgeç', 49.25],
  ['order, at the day’s for who wants that', 'SIP', 'siparisfisi', true, 'Tamam', 48.1],
  ['order, at the rate that was just agreed', 'SIP', 'siparisfisi', false, 'never asked', 49.25],
  ['dispatch note, at the rate of then', 'IRS', 'irsaliye', true, 'Vazgeç', 49.25],
])('an invoice is made from a document: %s', async (_, type, fisTur, isOld, answer, rate) => {
  // `isOld` tells whether the source keeps its own date or is moved to the booking day. Only an
  // old source leads to the question about the rate, where 'Vazgeç' keeps 49.25 and 'Tamam' takes
  // the day's 48.1. For a source of the booking day the answer 'never asked' is a mere
  // placeholder.
  grantRights();
  demoCompany.resetData();
  const list = `${documentKinds[type].table}_listele`;
  // An order is picked by its number, a dispatch note by its state: neither billed nor cancelled.
  // Both conditions must still hold after the changes below, because `found` looks for the same
  // row again.
  const isOpen = (row: Row) =>
    type === 'SIP' ? row.fisno === 'SP000002' : row.turu === '3' && row.__fatura === '-' && row.iptal === '-';
  const found = (): Row => demoCompany.fetchResult(list, { limit: 500 }).find(isOpen);
  const source = found();
  const { document } = await openInCompany({
    mod: 'Modify',
    data: source,
    parameters: { sifType: type, sifTur: source.turu },
  });
  const { session } = document;
  if (!isOld) await session.changeHeader('tarih', appServices.userSettings().defaults.bookingDay);
  await session.changeHeader('_key_sis_doviz', '1837');
  await session.changeHeader('dovizkuru', '49.25');
  // Lines carry a currency of their own, so changing the header's isn't enough.
  for (const id of session.state.lineIds) await session.changeLine(id, '_key_sis_doviz', '1837');
  await session.save({});
  await document.leave();

  // The question comes while the document loads, so the answer has to be in place before `load` is
  // called.
  const ask = jest.spyOn(appServices, 'askUser').mockResolvedValue(answer);
  const parameters = { sifType: 'FAT', sifTur: '3', aktarType: type, fisTur };
  // A list needn't tell the rate.
  const { dovizkuru: _rate, _key_sis_doviz: _currency, ...data } = found();
  // `data` has neither rate nor currency, so a right result can't have been copied from the list's
  // row.
  const made = new OpenDocument({ componentId: 'a', mod: 'New', data, parameters }, () => ({}));
  await made.load();
  // Other questions may come too, therefore only those with this title are counted.
  expect(ask.mock.calls.filter(([title]) => title === 'Döviz Kuru Değişikliği!')).toHaveLength(isOld ? 1 : 0);
  // The header and each line must have the rate. With 4 digits, 49.25 has to match almost exactly.
  // With 0 digits a difference below 0.5 is let through, so for 48.1 a 48.4 would pass, but 49.25,
  // which is 1.15 away, would not.
  for (const { dovizkuru } of [made.session.document!, ...made.session.lines])
    expect(Number(dovizkuru)).toBeCloseTo(rate, rate === 49.25 ? 4 : 0);
  await made.leave();
});

test('who has given up waiting for an order is asked nothing about it: by then he is in another document', async () => {
  demoCompany.resetData();
  // If the question did come, this answer would ask for another try.
  const ask = jest.spyOn(appServices, 'askUser').mockResolvedValue('Tekrar Dene');
  jest.spyOn(navigation, 'pop').mockReturnValue();
  const data = demoCompany.findRow('scf_siparis', 'siparisdurum', '+ Bekleyen Miktarlar Var');
  const parameters = { sifType: 'FAT', sifTur: '3', aktarType: 'SIP', fisTur: 'siparisfisi' };
  const document = new OpenDocument({ componentId: 'a', mod: 'New', data, parameters }, () => ({}));
  // Only the call that takes the order over is replaced. The user leaves while it is under way,
  // and then its outcome is unknown, which would be a reason to ask somebody who is still there.
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
    if (method !== 'tsifm_fis_aktar') return demoCompany.callServer(method, args);
    // Not awaited: the call gives its answer while the leaving is still going on.
    void document.leave();
    return { state: 'unknown' };
  });
  await document.load();
  expect(ask).not.toHaveBeenCalled();
});

test('who goes on with an order after the app was closed hears that its offer was refused meanwhile', async () => {
  demoCompany.resetData();
  const offers: Row[] = demoCompany.fetchResult('scf_teklif_listele', { limit: 100 });
  // An accepted offer that has no order yet, so that it can still be taken over and its refusal is
  // a real change.
  const offer = offers.find(
    row => row.onay === 'KABUL' && row.siparisdurum === '- Siparis Yok.' && row.turu === '1',
  )!;
  jest.spyOn(appServices, 'openScreen').mockResolvedValue([offer]);
  const order = { mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } };
  const { document: left } = await openInCompany(order);
  await runDocumentAction(left, 'tekliffisi');
  // `left` is not left but abandoned, as by a closed app. What isn't written to the draft by now
  // would be missing from the next document.
  await left.draftWriter.draft!.waitUntilWritten();
  const { document, ask } = await openInCompany(order);
  await document.session.changeHeader('fisno', 'A-1');
  // As many lines as before show that the second document went on from the draft. It never
  // selected the offer itself, so what it knows of the offer's earlier state must have come from
  // there too.
  expect(document.session.lines).toHaveLength(left.session.lines.length);
  // Goes straight to the server, past the app, as a colleague's change would.
  demoCompany.callServer('scf_teklif_guncelle', { kart: { _key: offer._key, onay: 'RED' } });
  // Only the question about the change is refused. The others get 'Tamam', so that saving gets as
  // far as that question.
  ask.mockImplementation(async title => (title === CHANGED_MEANWHILE ? 'Vazgeç' : 'Tamam'));
  await document.save();
  expect(ask.mock.calls.map(([title]) => title)).toContain(CHANGED_MEANWHILE);
  await document.leave();
  await waitForDrafts(false);
});

test.each<[answer: string, orders: number, by: 'tekliffisi' | 'talepfisi' | '']>([
  ['Vazgeç', 1, ''],
  ['Yine de Kaydet', 2, ''],
  ['Vazgeç', 1, 'tekliffisi'],
  ['Vazgeç', 1, 'talepfisi'],
])('two people order the same offer or request at once: %s %s', async (answer, orders, taken) => {
  demoCompany.resetData();
  // For a request the approved one is taken, otherwise an accepted offer without an order. The
  // same row serves both people.
  const data =
    taken === 'talepfisi'
      ? demoCompany.findRow('scf_talep', 'onaybilgi', 'Onaylandı')
      : demoCompany
          .fetchResult('scf_teklif_listele', { limit: 100 })
          .find(
            (row: Row) => row.onay === 'KABUL' && row.siparisdurum === '- Siparis Yok.' && row.turu === '1',
          );
  const from = { aktarType: 'TEK', fisTur: 'tekliffisi' };
  // From the offer's menu, or chosen in the order's own one.
  const parameters = { sifType: 'SIP', sifTur: '2', ...(!taken && from) };
  jest.spyOn(appServices, 'openScreen').mockResolvedValue([data]);
  // Counts the stored orders. Comparing with `before` tells how many were added, however many the
  // demo data has.
  const made = () => demoCompany.fetchResult('scf_siparis_listele', { limit: 1000 }).length;
  const before = made();
  const asked: string[] = [];
  const both: OpenDocument[] = [];
  // Both documents take the source over before either is saved, or the second would already know
  // of the first one's order.
  for (const fisno of ['A-1', 'A-2']) {
    const { document, ask } = await openInCompany({ mod: 'New', data: taken ? {} : data, parameters });
    if (taken) {
      await runDocumentAction(document, taken);
      expect(appServices.showMessage).toHaveBeenLastCalledWith(
        expect.stringMatching(/^Eklendi: \d+ satır$/),
        'Success',
      );
    }
    // Titles of both documents go into one list that isn't emptied. The check after the first save
    // finds no question about a change in it, so one that is there later came from the second
    // save.
    ask.mockImplementation(async title => {
      asked.push(title);
      return title === CHANGED_MEANWHILE ? answer : /^(Kaydet|Cari Kart)$/.test(title) ? 'Tamam' : 'Vazgeç';
    });
    await document.session.changeHeader('fisno', fisno);
    both.push(document);
  }
  await both[0]!.save();
  // The first save adds its order and isn't asked: nothing has happened to the source yet.
  expect([made() - before, asked.includes(CHANGED_MEANWHILE)]).toEqual([1, false]);
  await both[1]!.save();
  // After 'Vazgeç' there is still just one new order, and after 'Yine de Kaydet' there are two.
  // The question has to come in both cases.
  expect([made() - before, asked.includes(CHANGED_MEANWHILE)]).toEqual([orders, true]);
  // The answers above would refuse what `leave` asks. 'Tamam' lets the second document go, and its
  // draft with it.
  jest.mocked(appServices.askUser).mockResolvedValue('Tamam');
  await both[1]!.leave();
  await waitForDrafts(false);
});

test.each([
  ['make a delivery slip', 'TSL', '2'],
  // By that the order's state doesn't change.
  ['ship a part', 'IRS', '3'],
])(
  'two people %s of one order at once: the second is asked, or the goods leave twice',
  async (_, sifType, sifTur) => {
    demoCompany.resetData();
    const parameters = { sifType, sifTur, aktarType: 'SIP', fisTur: 'siparisfisi' };
    const data = demoCompany.findRow('scf_siparis', 'fisno', 'SP000002');
    const first = await openInCompany({ mod: 'New', data, parameters });
    const second = await openInCompany({ mod: 'New', data, parameters });
    const { session } = first.document;
    await session.changeHeader('fisno', 'A-1');
    // Only 1 of the first line is taken, so the first document uses up just a part of the order
    // and the second one has to be warned by something other than an order that is finished.
    await session.changeLine(session.state.lineIds[0]!, 'miktar', '1');
    await second.document.session.changeHeader('fisno', 'A-2');
    second.ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
    // `expect.anything()` matches whatever isn't null or undefined, so the call must have this
    // title and three more arguments, whatever they say.
    const question = [CHANGED_MEANWHILE, expect.anything(), expect.anything(), expect.anything()] as const;
    await first.document.save();
    // Checked between the two saves: the question must come from the second document's save, not
    // from the first one's.
    expect(second.ask).not.toHaveBeenCalledWith(...question);
    await second.document.save();
    expect(second.ask).toHaveBeenCalledWith(...question);
    second.ask.mockResolvedValue('Tamam');
    await second.document.leave();
    await waitForDrafts(false);
  },
);

test.each(['for it', 'among the goods'])(
  'two people ship the order whose number they have read %s: the second is asked, or the goods leave twice',
  async how => {
    demoCompany.resetData();
    // The typed way asks for the number in a dialog, which is answered here. The other way hands
    // the same text to `addBarcode`, as if it were a barcode of goods.
    jest.spyOn(appServices, 'askForText').mockResolvedValue('SP000002');
    const both: Awaited<ReturnType<typeof openInCompany>>[] = [];
    for (const fisno of ['A-1', 'A-2']) {
      const one = await openInCompany({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '3' } });
      one.ask.mockResolvedValue('Evet');
      if (how === 'for it') await runDocumentAction(one.document, 'siparisbarkod');
      else one.document.addBarcode('SP000002');
      // A barcode is worked off after `addBarcode` has returned. Without waiting, the line count
      // below could be read too early.
      await one.document.waitForEntries();
      // Makes sure that the number was understood as an order's. A document without lines would
      // have nothing to be asked about.
      expect(one.document.session.lines.length).toBeGreaterThan(0);
      await one.document.session.changeHeader('fisno', fisno);
      both.push(one);
    }
    const [first, second] = both;
    second!.ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
    const question = [CHANGED_MEANWHILE, expect.anything(), expect.anything(), expect.anything()] as const;
    // Both have read the order by now, so this save changes it under the second one.
    await first!.document.save();
    expect(second!.ask).not.toHaveBeenCalledWith(...question);
    await second!.document.save();
    expect(second!.ask).toHaveBeenCalledWith(...question);
    second!.ask.mockResolvedValue('Tamam');
    await second!.document.leave();
    await waitForDrafts(false);
  },
);

// They leave by their slip: by the order's number they would leave twice.
test.each([
  ['IRS', 'typed', 0],
  ['IRS', 'read among the goods', 0],
  ['TSL', 'typed', 1],
])('an order whose goods delivery slips announce, into %s by its number, %s', async (sifType, how, count) => {
  grantRights();
  demoCompany.resetData();
  const fisno = 'SP000002';
  // The calls that follow run in the session of a colleague, who stores a delivery slip for the
  // order before the document under test is opened.
  const call = demoCompany.logInColleague();
  // The key '0' gives a new slip. The `_key` in its reply names the slip being edited, and each
  // later call has to pass it on.
  const slip: any = call('tsifm_getir', { key: '0', sifType: 'TSL', sifTur: '2' });
  const tsifm_key = slip.reply.result._key;
  const keyler = [demoCompany.findRow('scf_siparis', 'fisno', fisno)._key];
  call('tsifm_fis_aktar', { tsifm_key, keyler, aktarim_tipi: 'siparisfisi' });
  // The slip announces only 1 of the first line, so the order isn't used up. If it is turned away
  // below, that isn't for want of goods.
  call('tsifm_kalem_degistir', { tsifm_key, kalem_index: 0, veri_key: 'miktar', deger: '1' });
  call('tsifm_islem', { tsifm_key, islem_tipi: 'tsifm_save' });
  const sifTur = sifType === 'IRS' ? '3' : '2';
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType, sifTur } });
  ask.mockResolvedValue('Evet');
  jest.spyOn(appServices, 'askForText').mockResolvedValue(fisno);
  if (how === 'typed') await runDocumentAction(document, 'siparisbarkod');
  else document.addBarcode(fisno);
  await document.waitForEntries();
  // Reduces the number of lines to none or some: 0 stays 0, and 3 becomes 1. How many lines the
  // order has doesn't matter.
  expect(Math.min(1, document.session.lines.length)).toBe(count);
  // The message has to appear exactly when nothing was added. A dispatch note must not stay empty
  // without a word, and a further slip must not bring the message.
  expect(jest.mocked(appServices.showMessage).mock.calls.some(([text]) => text === 'scf03647')).toBe(!count);
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test('two people take over the same line of an order at once: the second is asked, who takes another one isn’t', async () => {
  demoCompany.resetData();
  const waiting = demoCompany
    .fetchResult('scf_siparis_listele_ayrintili', { limit: 1000 })
    .filter(
      (row: Row) => row.turu === '2' && row.onay === 'KABUL' && Number(row.bekleyenmiktarhesaplanan) > 0,
    );
  // Needs a line whose order has a second waiting line. `one !== row` keeps a line from counting
  // as its own neighbour.
  const line = waiting.find((row: Row) =>
    waiting.some((one: Row) => one !== row && one._key_scf_siparis === row._key_scf_siparis),
  );
  // Belongs to the same order as `line`, so the third document differs from the first two only in
  // which line it takes.
  const other = waiting.find((row: Row) => row !== line && row._key_scf_siparis === line._key_scf_siparis);
  const notes: OpenDocument[] = [];
  for (const taken of [line, line, other]) {
    const { document } = await openInCompany({
      mod: 'New',
      data: {},
      parameters: { sifType: 'IRS', sifTur: '3' },
    });
    // Set anew in each round, because the list has to return a different line to each document.
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([taken]);
    await runDocumentAction(document, 'siparishareketi');
    // `push` returns the new length, so the notes are numbered A-1, A-2 and A-3 while they are
    // collected.
    await document.session.changeHeader('fisno', `A-${notes.push(document)}`);
  }
  const asked: boolean[] = [];
  // Saving starts only when all three notes have their lines. Each gets a fresh `ask`, so its
  // entry in `asked` speaks of that note alone.
  for (const document of notes) {
    const ask = jest.fn(async (title: string) => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
    jest.spyOn(appServices, 'askUser').mockImplementation(ask as typeof appServices.askUser);
    await document.save();
    asked.push(ask.mock.calls.some(([title]) => title === CHANGED_MEANWHILE));
  }
  // The second note is asked because its line was taken by the first. The third isn't, although
  // its order has changed too: what counts is the line, not the whole order.
  expect(asked).toEqual([false, true, false]);
  jest.mocked(appServices.askUser).mockResolvedValue('Tamam');
  await notes[1]!.leave();
  await waitForDrafts(false);
});

test('a dispatch note that is billed from the list of its lines isn’t said to have changed', async () => {
  grantRights();
  demoCompany.resetData();
  const line = demoCompany
    .fetchResult('scf_irsaliye_listele_ayrintili', { limit: 500 })
    .find((row: Row) => row.turu === '3' && row.__fatura === '-' && row.iptal === '-');
  const parameters = { sifType: 'FAT', sifTur: '3', aktarType: 'IRS', fisTur: 'irsaliye' };
  // The row describes a line, but the document is made from the whole note, so `_key` is replaced
  // by the note's key. The other fields are still the line's, and where they differ from the
  // note's, that must not pass for a change.
  const { document, ask } = await openInCompany({
    mod: 'New',
    data: { ...line, _key: line._key_scf_irsaliye },
    parameters,
  });
  await document.session.changeHeader('fisno', 'A-1');
  ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
  await document.save();
  expect(ask.mock.calls.map(([title]) => title)).not.toContain(CHANGED_MEANWHILE);
  // The invoice was really stored. Without this, the missing question might only mean that saving
  // stopped earlier.
  expect(demoCompany.findRow('scf_fatura', 'fisno', 'A-1')).toBeDefined();
});

test('an offer that is rejected, or gets another price, while it is being ordered: whoever orders it hears so', async () => {
  grantRights();
  demoCompany.resetData();
  const data = demoCompany
    .fetchResult('scf_teklif_listele', { limit: 100 })
    .find((row: Row) => row.onay === 'KABUL' && row.siparisdurum === '- Siparis Yok.' && row.turu === '1');
  const parameters = { sifType: 'SIP', sifTur: '2', aktarType: 'TEK', fisTur: 'tekliffisi' };
  const { document, ask } = await openInCompany({ mod: 'New', data, parameters });
  await document.session.changeHeader('fisno', 'A-1');
  // The offer is opened and changed as a document of its own while the order made from it is still
  // unsaved.
  const offer = await openInCompany({ mod: 'Modify', data, parameters: { sifType: 'TEK', sifTur: '1' } });
  await offer.document.session.changeLine(offer.document.session.state.lineIds[0]!, 'birimfiyati', '1000');
  ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
  await offer.document.save();
  // Rejected only after the new price is stored, so the question has two changes to tell of.
  demoCompany.fetchResult('scf_teklif_onayla', { params: { durum: 'RET' }, key: [data._key] });

  await document.save();
  const [, text] = ask.mock.calls.find(([title]) => title === CHANGED_MEANWHILE)!;
  // The text names the old and the new state in words, not by the codes that the server keeps.
  expect(text).toContain('Kabul Edildi → Reddedildi');
  // The text ends with the old and the new amount, with a comma before two decimals and a space
  // allowed between thousands: '500,00 → 1 000,00' would match.
  expect(text).toMatch(/\d,\d\d → [\d ]+,\d\d$/);
  // The question was answered with 'Vazgeç', so no order was made and the offer must not look
  // ordered.
  expect(demoCompany.findRow('scf_teklif', '_key', data._key).siparisdurum).toBe('- Siparis Yok.');
  ask.mockResolvedValue('Tamam');
  await document.leave();
  await waitForDrafts(false);
});

test('a dispatch note that is cancelled while it is being invoiced: the question says so', async () => {
  demoCompany.resetData();
  const data = demoCompany.findRow('scf_irsaliye', 'fisno', 'IR000001');
  const parameters = { sifType: 'FAT', sifTur: '3', aktarType: 'IRS', fisTur: 'irsaliye' };
  const { document, ask } = await openInCompany({ mod: 'New', data, parameters });
  await document.session.changeHeader('fisno', 'A-1');
  // Marks the note as cancelled right on the server, after the invoice has read it.
  demoCompany.fetchResult('scf_irsaliye_guncelle', { kart: { _key: data._key, iptal: 'X' } });
  ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
  await document.save();
  // A note that isn't cancelled has a mere '-' as its state, which is why the old side of the
  // arrow is a dash.
  expect(ask.mock.calls.find(([title]) => title === CHANGED_MEANWHILE)?.[1]).toContain('- → İptal');
  ask.mockResolvedValue('Tamam');
  await document.leave();
  await waitForDrafts(false);
});

test('whoever ships an order without seeing its amounts isn’t told that it has changed', async () => {
  // Grants all rights but the one to see the amounts of orders.
  grantRights(right => right !== documentKinds.SIP.viewAmountsRight);
  demoCompany.resetData();
  const order = demoCompany.findRow('scf_siparis', 'siparisdurum', '+ Bekleyen Miktarlar Var');
  const parameters = { sifType: 'IRS', sifTur: '3', aktarType: 'SIP', fisTur: 'siparisfisi' };
  // As his list shows it.
  const { document, ask } = await openInCompany({ mod: 'New', data: { ...order, net: '' }, parameters });
  await document.session.changeHeader('fisno', 'A-1');
  await document.save();
  // `net` is empty in the row that the document started from, while the order does have an amount.
  // That difference comes from the missing right and must not be reported as a change.
  expect(ask.mock.calls.map(([title]) => title)).not.toContain(CHANGED_MEANWHILE);
  // The note is stored, so saving did get past the point where the question would have come.
  expect(demoCompany.findRow('scf_irsaliye', 'fisno', 'A-1')).toBeDefined();
});

test('whoever ships an order without seeing its amounts hears that its quantity has changed, not that it was shipped', async () => {
  const { data, colleague } = storedOrder();
  grantRights(right => right !== documentKinds.SIP.viewAmountsRight);
  const parameters = { sifType: 'IRS', sifTur: '3', aktarType: 'SIP', fisTur: 'siparisfisi' };
  const { document, ask } = await openInCompany({ mod: 'New', data: { ...data, net: '' }, parameters });
  await document.session.changeHeader('fisno', 'A-1');
  // Changes the quantity of the order's first line to 30 after the dispatch note has read the
  // order.
  colleague([['tsifm_kalem_degistir', { kalem_index: 0, veri_key: 'miktar', deger: '30' }]]);
  ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
  await document.save();
  const [, text] = ask.mock.calls.find(([title]) => title === CHANGED_MEANWHILE)!;
  const changed = demoCompany.findRow('scf_siparis', '_key', data._key);
  // The old total is that of the row the document was opened with, the new one is read again after
  // the change.
  const [before, now] = [data, changed].map(({ toplammiktar }) => Number(toplammiktar));
  // The whole text is compared, not a part of it. A line about an amount that the user may not
  // see, or about the order's state, would make this fail.
  expect(text).toBe(`${data.fisno}\nBu belge siz çalışırken değiştirilmiş.\nMiktar: ${before} → ${now}`);
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test('orders that are still on their way into a document belong to it when it is saved', async () => {
  demoCompany.resetData();
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'TSL', sifTur: '2' } });
  ask.mockResolvedValue('Vazgeç');
  // Holds back just the taking over by 50 milliseconds, so that `save` begins while the order is
  // still on its way. Other calls go through at once.
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
    if (method === 'tsifm_fis_aktar') await new Promise(resolve => setTimeout(resolve, 50));
    return demoCompany.callServer(method, args);
  });
  // Both orders go into the same document, so the second total is that of the two together: 1
  // 970,00 from the first and as much again from the second make 3 940,00.
  for (const [fisno, total] of [
    ['SP000030', '1 970,00'],
    ['SP000031', '3 940,00'],
  ]) {
    jest
      .spyOn(appServices, 'openScreen')
      .mockResolvedValue([demoCompany.findRow('scf_siparis', 'fisno', fisno)]);
    // Not awaited, so that saving overtakes it. `save` has to wait for the order by itself.
    const taken = runDocumentAction(document, 'siparisfisi');
    await document.save();
    // The last question states the total. Had saving gone ahead without the order, its amount
    // would be missing here.
    expect(ask.mock.calls.at(-1)![1]).toContain(`Genel Toplam: ${total}`);
    await taken;
  }
  // Until now each save was refused with 'Vazgeç', which kept the document open for the next
  // order. Leaving needs consent.
  ask.mockResolvedValue('Tamam');
  await document.leave();
});
