/*
 * Drives documents against a demo company and checks what stands when the user goes on before
 * earlier answers have come. Many tests delay `webservice.call`, then choose a customer, scan
 * codes or type a price without a pause, and at last wait for the form's rules, the scan queue and
 * the session's calls. Lookups are played by promises given to trackLookup, so a test decides when
 * a customer is found. Results are read from the session, which holds what the server answered,
 * and each document is left at the end unless the test plays an app that was closed.
 */
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { keyOf, type Row } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { grantRights } from '@/core/testing';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import type { FormModel } from '@/framework/form/formModel';
import { trackLookup, waitForRunningLookups } from '@/ui/lookup/lookup';
import { createFooterEditor } from '../lines/FooterItemScreen';
import { createLineEditor } from '../lines/lineEditor';
import { openLineOrSerials } from '../lines/lineMenu';
import { runDocumentAction } from './documentActions';
import { selectProducts } from './EntryBar';
import { demoCompany, openInCompany, openTracked } from './testing';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
// An app that was killed no longer holds locks on its drafts.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

/** As its field does it with the record of a typed code. */
function isFound(form: FormModel, account: Row): void {
  // Both calls take the whole record: the first puts it into the field, and the second ends the
  // typing.
  form.setWhileTyping('_key_scf_carikart', account);
  form.leaveField('_key_scf_carikart', account);
}

// Opening the tab starts rules that deal with the rate themselves, so the typed 10 could be lost
// if they worked with the value from before it.
test('a withholding rate that was just typed stands also after a look at another tab', async () => {
  grantRights();
  const data = demoCompany.findRow('scf_fatura', 'turu', '1');
  const { document } = await openInCompany({
    mod: 'Modify',
    data,
    parameters: { sifType: 'FAT', sifTur: '1' },
  });
  const form = document.form!;
  form.setWhileTyping('stopajyuzde', '10');
  const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));
  // With 100 ms for each call, the 20 ms waited below end while the rate is still unanswered.
  jest
    .spyOn(webservice, 'call')
    .mockImplementation((method, args) => wait(100).then(() => demoCompany.callServer(method, args)));
  form.leaveField('stopajyuzde');
  // The rate is on its way, and its answer still out.
  await wait(20);
  form.emit('tab:Stopaj');
  await form.waitForRules();
  await document.session.waitForCalls();
  expect(Number(document.session.document!.stopajyuzde)).toBe(10);
  await document.leave();
});

// Three changes of one field compete here: the one that the tab makes, the typed one, and the one
// that follows when the question is agreed to.
test('a withholding rate that was typed before the usual one is agreed to doesn’t go out after it', async () => {
  grantRights();
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '1' } });
  const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));
  // A call takes 50 ms and the user's yes 150 ms, so the rate is typed and left while the question
  // about the usual one is still to be settled.
  jest
    .spyOn(webservice, 'call')
    .mockImplementation((method, args) => wait(50).then(() => demoCompany.callServer(method, args)));
  ask.mockImplementation(() => wait(150).then(() => 'Tamam'));
  const form = document.form!;
  form.emit('tab:Stopaj');
  form.setWhileTyping('stopajyuzde', '10');
  form.leaveField('stopajyuzde');
  // Long enough for the question and the calls around it, as nothing here waits for them by name.
  await wait(600);
  // Reduces the calls to changes of this one field, as pairs of number and params. An empty array
  // makes flatMap drop a call.
  const sent = jest.mocked(webservice.call).mock.calls.flatMap(([method, args]) => {
    const { veri_key, deger, params } = args as Row;
    return method === 'tsifm_degistir' && veri_key === 'stopajyuzde' ? [[Number(deger), params]] : [];
  });
  // The typed 10 has to lie between the tab's own change and the one that carries the consent.
  // Sent last, it would overwrite what the user had just agreed to.
  expect(sent.slice(0, 3)).toEqual([
    [0, {}],
    [10, {}],
    [0, { stopaj_uygula: true }],
  ]);
  await document.leave();
});

// The sales person on the line shows the order: he comes from the customer, so a line that was
// added first would lack him.
test('goods that are scanned while their buyer is looked up come behind him, with his sales person', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const form = document.form!;
  const account = demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003');
  // A promise's executor runs at once, so from the creation of `search` on, calling `found` ends
  // the lookup.
  let found = () => {};
  form.setPendingLookup('_key_scf_carikart', { text: '120.003', over: undefined });
  const search = new Promise<void>(go => (found = go));
  void trackLookup(search.then(() => isFound(form, account)));
  document.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  // One turn of the event loop gives the queue its chance to send the code too early. Without it
  // the test could pass by luck.
  await new Promise(setImmediate);
  found();
  await document.scanQueue.waitUntilSent();
  const [line] = document.session.lines;
  expect(line!._key_scf_satiselemani).toMatchObject({ _key: account._key_scf_satiselemani });
  await document.leave();
});

// Choosing the currency that is already set looks like no change. It still has to count as a
// choice, or the customer's own currency would replace it when he arrives.
test('a currency is chosen also where it stands already, if that of the customer is still to come', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } });
  const form = document.form!;
  const account = demoCompany.findRow('scf_carikart', 'carikartkodu', '120.007');
  const lira = keyOf(document.session.document!._key_sis_doviz);
  // Makes sure that the demo customer has another currency; with the same one the test would prove
  // nothing.
  expect(keyOf(account._key_sis_doviz)).not.toBe(lira);
  form.setPendingLookup('_key_scf_carikart', { text: '120.007', over: undefined });
  void trackLookup(new Promise(setImmediate).then(() => isFound(form, account)));
  form.setAsUser('_key_sis_doviz', lira);
  await waitForRunningLookups();
  await form.waitForRules();
  const { _key_sis_doviz, _key_scf_carikart } = document.session.document!;
  expect([keyOf(_key_sis_doviz), _key_scf_carikart?.carikartkodu]).toEqual([lira, '120.007']);
  await document.leave();
});

// Filters have to follow what the form shows, because the session takes over a new customer or
// warehouse only with the server's answer.
test('addresses and orders are offered of the customer who has just been typed in, goods of the warehouse just chosen', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const form = document.form!;
  // No screen opens, and the undefined result stands for a list that was closed without a choice.
  // The tests below read the props from the recorded calls.
  const pick = jest.spyOn(document.app, 'openScreen').mockResolvedValue(undefined);
  const account = demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003');
  form.setPendingLookup('_key_scf_carikart', { text: '120.003', over: undefined });
  void trackLookup(new Promise(setImmediate).then(() => isFound(form, account)));
  await waitForRunningLookups();
  // The server hasn't heard of him yet.
  const { filter } = form.observableField('scf_fatura._key_scf_carikart_adresleri').get().field;
  expect(filter).toEqual([{ field: 'carikartkodu', operator: '=', value: '120.003' }]);
  await runDocumentAction(document, 'siparisfisi');
  // The second argument of the first call holds the props of the list of orders.
  const { filterScreenParameter } = pick.mock.calls[0]![1] as Row;
  expect(filterScreenParameter).toContainEqual({ field: '__carikodu', operator: '=', value: '120.003' });

  const { _key: van } = demoCompany.findRow('sis_depo', 'depoadi', 'Mağaza');
  // The product list is opened right after this, with no wait, so selectProducts has to take the
  // warehouse from the form's values before the session's.
  form.setAsUser('_key_sis_depo_source', van);
  await selectProducts(document);
  expect(pick).toHaveBeenCalledWith('Scf2300', expect.objectContaining({ key_sis_depo: van }));
  await document.leave();
});

describe('who goes on before answers come: what was done first is applied first, and what was typed last stands', () => {
  const CODES = ['2000042000011', '2000042000028'];
  const customer = (code: string) => demoCompany.findRow('scf_carikart', 'carikartkodu', code);
  // Opens a new document on fresh demo data with a slow server. `account` and `other` are fields
  // to set on customers 120.003 and 120.004 beforehand, such as a discount of 10. With `returned`
  // the document is an invoice of that kind, otherwise an order. The delay is put in after the
  // document has opened, so it slows just what the test does.
  async function slowly(account = {}, other = {}, returned?: string) {
    grantRights();
    demoCompany.resetData();
    for (const [code, own] of Object.entries({ '120.003': account, '120.004': other }))
      demoCompany.callAsColleague('scf_carikart_guncelle', { kart: { _key: customer(code)._key, ...own } });
    const parameters = returned ? { sifType: 'FAT', sifTur: returned } : { sifType: 'SIP', sifTur: '2' };
    const { document, ask } = await openInCompany({ mod: 'New', parameters });
    // Read anew at each call, so that `leave` can switch the delay off.
    let ms = 30;
    jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
      if (ms) await new Promise(resolve => setTimeout(resolve, ms));
      return demoCompany.callServer(method, args);
    });
    // The record goes along as the value and as its details, as when a customer is picked from a
    // list and needs no lookup.
    const choose = (code: string) => {
      const row = customer(code);
      document.form!.setAsUser('_key_scf_carikart', row, row);
    };
    const scan = (no: string) => document.scanQueue.add('multi_barcode', { no, miktar: '1' });
    // Settles everything that is under way: first the form's rules, then the scanned codes, and
    // last the calls of the session.
    const done = async () => {
      await document.form!.waitForRules();
      await document.scanQueue.waitUntilSent();
      await document.session.waitForCalls();
    };
    const leave = async () => {
      ms = 0;
      await document.leave();
    };
    return { document, ask, choose, scan, done, leave };
  }

  // The discounts tell which customer each code met: the first two came after 120.003 with his 10,
  // the third after 120.004, who has none. Were the second customer to overtake the codes, they
  // would have 0 as well.
  test('goods get the discount of the customer who was chosen when they were scanned', async () => {
    const { document, choose, scan, done, leave } = await slowly({ indirimorani: '10' });
    choose('120.003');
    for (const code of CODES) scan(code);
    choose('120.004');
    scan('2000042000035');
    await done();
    expect(document.session.lines.map(line => Number(line.indirim2))).toEqual([10, 10, 0]);
    await leave();
  });

  // The payment plan as a field of a customer, to be handed to `slowly`.
  const plan = (kodu: string) => ({
    _key_scf_odeme_plani: demoCompany.findRow('scf_odeme_plani', 'kodu', kodu)._key,
  });
  // Matches the question whether the plan's prices should be fetched, whatever text stands around
  // it.
  const PRICES = expect.stringContaining('Ödeme Planına tanımlanmış fiyatlar getirilsin mi?');

  // Agreeing to the plan's prices changes the lines, also one whose price was typed in the
  // meantime. That line has to keep the typed price.
  test('a price stands that was typed while the question about the prices of the customer’s plan was still coming', async () => {
    const { document, ask, choose, scan, done, leave } = await slowly(plan('05'));
    for (const code of CODES) scan(code);
    await done();
    const before = document.session.lines.map(line => Number(line.birimfiyati));
    choose('120.003');
    // Edits the first line without opening a screen. The customer's change is still out at this
    // moment.
    const { form } = createLineEditor('b', document, document.session.state.lineIds[0]!, {});
    form.setWhileTyping('birimfiyati', '25');
    form.leaveField('birimfiyati');
    await form.waitForRules();
    await done();
    expect(ask).toHaveBeenCalledWith(expect.anything(), PRICES, expect.anything(), expect.anything());
    // The second line is the check on the first: its price must differ from before, which shows
    // that the plan's prices did arrive and that the 25 withstood them.
    const [typed, other] = document.session.lines.map(line => Number(line.birimfiyati));
    expect(typed).toBe(25);
    expect(other).not.toBe(before[1]);
    await leave();
  });

  // Both customers are chosen in a row, so the answer for the first comes when he is no longer the
  // one wanted. His plan, '05', is the one that leads to the question in the test above.
  test('nobody is asked about the plan of a customer whom he has corrected since', async () => {
    const { document, ask, choose, scan, done, leave } = await slowly(plan('05'), plan('01'));
    scan(CODES[0]!);
    await done();
    choose('120.003');
    choose('120.004');
    await done();
    expect(ask).not.toHaveBeenCalled();
    expect(document.session.document!._key_scf_carikart?.carikartkodu).toBe('120.004');
    await leave();
  });

  // Choosing the same value again must neither cancel the first choice nor hide that its effect on
  // the lines is still due.
  test('a choice stands that was looked at, or chosen once more, before its answer came: goods left from the warehouse before it', async () => {
    const { document, ask, scan, done, leave } = await slowly();
    scan(CODES[0]!);
    await done();
    const form = document.form!;
    const depot = (at: number) => demoCompany.fetchResult('sis_depo_listele')[at]._key;
    const { _key_scf_odeme_plani: chosen } = plan('05');
    // Each pass really changes the warehouse: first to the one at 1, then to the one at 0. The
    // second choice follows after one turn of the event loop, long before the 30 ms of the first
    // are over.
    for (const at of [1, 0]) {
      form.setAsUser('_key_sis_depo_source', depot(at));
      await new Promise(setImmediate);
      form.setAsUser('_key_sis_depo_source', depot(at));
      await done();
      expect(document.session.lines[0]!._key_sis_depo_source).toMatchObject({ _key: depot(at) });
    }
    // The note occupies the server, so the plan chosen next has to wait. Meanwhile its field is
    // opened for typing, with text over the chosen plan, and later closed without a new choice.
    // The question about prices must still come and the plan must stand.
    form.setAsUser('aciklama', 'Salı');
    form.setAsUser('_key_scf_odeme_plani', chosen, {});
    form.setPendingLookup('_key_scf_odeme_plani', { text: '0', over: chosen });
    await document.session.waitForCalls();
    form.setPendingLookup('_key_scf_odeme_plani');
    await done();
    expect(ask).toHaveBeenLastCalledWith(expect.anything(), PRICES, expect.anything(), expect.anything());
    expect(document.session.document!._key_scf_odeme_plani).toMatchObject({ _key: chosen });
    await leave();
  });

  // The document is left directly and not through the helper, so the delay stays and answers come
  // after the user has gone.
  test('who has left is asked nothing about the lines', async () => {
    const { document, ask, scan, done } = await slowly();
    scan(CODES[0]!);
    await done();
    const [person] = demoCompany.fetchResult('scf_satiselemani_listele');
    document.form!.setAsUser('aciklama', 'Salı');
    document.form!.setAsUser('_key_scf_satiselemani', person, person);
    await document.leave();
    await document.session.waitForCalls();
    // One question in all; another about passing the sales person on to the lines would make it
    // two.
    expect(ask).toHaveBeenCalledTimes(1);
  });

  // Most lookups hold back what comes after them, but one tracked with an infinite second argument
  // must not. The picked goods further down show the other case.
  test('neither a number that is being drawn nor a note holds anybody up', async () => {
    const { document, scan, done, leave } = await slowly();
    let draw = () => {};
    void trackLookup(new Promise<void>(drawn => (draw = drawn)), Number.POSITIVE_INFINITY);
    scan(CODES[0]!);
    await document.scanQueue.waitUntilSent();
    // Four more codes fill the queue, so that the price below is typed while there is work ahead.
    for (const code of [...CODES, ...CODES]) scan(code);
    document.form!.setAsUser('aciklama', 'Salı');
    const { form } = createLineEditor('b', document, document.session.state.lineIds[0]!, {});
    form.setAsUser('birimfiyati', '25');
    await form.waitForRules();
    expect(Number(document.session.lines[0]!.birimfiyati)).toBe(25);
    // Codes are still queued although the price has already arrived, so the price didn't wait for
    // all of them.
    expect(document.scanQueue.codes.get().length).toBeGreaterThan(1);
    // Ends the lookup, so that it doesn't stay open beyond this test.
    draw();
    await done();
    await leave();
  });

  // Closing the app is played by leaving the first document as it is and opening the same kind of
  // document again, which takes up its draft. The customer, the question and the typed price must
  // then come in their old order.
  test('a price that was typed after a customer comes after him again when the app was closed over the question about his prices', async () => {
    const { document, ask, choose, scan, done } = await slowly(plan('05'));
    for (const code of CODES) scan(code);
    await done();
    // Resolves as soon as the question appears, while the answer itself never comes. The app is
    // thus closed with the question on the screen.
    const asked = new Promise<void>(isAsked => {
      ask.mockImplementation(() => {
        isAsked();
        return new Promise<never>(() => {});
      });
    });
    choose('120.003');
    // The line editor was made without a screen, so navigation is told that it is open.
    jest.spyOn(navigation, 'isOpen').mockReturnValue(true);
    const { form } = createLineEditor('b', document, document.session.state.lineIds[0]!, {});
    form.setAsUser('birimfiyati', '25');
    await asked;
    // Time for the typed price to reach the draft before the document is opened again.
    await new Promise(resolve => setTimeout(resolve, 300));

    const { document: again } = await openInCompany({
      mod: 'New',
      parameters: { sifType: 'SIP', sifTur: '2' },
    });
    await again.form!.waitForRules();
    // Waits without a limit until the changes taken over from the draft are through.
    await again.changeQueue.waitForOlder(Number.POSITIVE_INFINITY);
    expect(appServices.askUser).toHaveBeenCalledWith(
      expect.anything(),
      PRICES,
      expect.anything(),
      expect.anything(),
    );
    expect(Number(again.session.lines[0]!.birimfiyati)).toBe(25);
    await again.leave();
  });

  // The two cases differ in when the server falls silent: with 0 it doesn't answer even the
  // beginning of the charge, with 200 there is time for that at 30 ms a call, and only what is
  // typed afterwards stays unanswered.
  test.each([
    ['hasn’t even been begun', 0],
    ['knows it', 200],
  ])(
    'a charge that was being typed when the app was closed is there again, also if the server %s',
    async (_, ms) => {
      const { document } = await slowly();
      jest.spyOn(navigation, 'isOpen').mockReturnValue(true);
      // Keeps the delayed server, to be put back once the document is opened again.
      const answer = jest.mocked(webservice.call).getMockImplementation()!;
      // Calls from here on get a promise that doesn't settle, as when the connection is lost
      // without an error.
      const silent = () => jest.mocked(webservice.call).mockReturnValue(new Promise(() => {}));
      if (!ms) silent();
      const item = createFooterEditor({ componentId: 'b', document });
      void item.openForEditing();
      await new Promise(resolve => setTimeout(resolve, ms));
      silent();
      item.form.setAsUser('kalemturu', 'MSRF');
      item.form.setAsUser('oran', '50');
      // Time for the typed values to reach the draft.
      await new Promise(resolve => setTimeout(resolve, 300));

      jest.mocked(webservice.call).mockImplementation(answer);
      const { document: again } = await openInCompany({
        mod: 'New',
        parameters: { sifType: 'SIP', sifTur: '2' },
      });
      await again.changeQueue.waitForOlder(Number.POSITIVE_INFINITY);
      // Compares the start of the rate only, since the server may write it with decimals. Exactly
      // one charge is expected, so a second copy of it would fail too.
      expect(again.session.footers).toMatchObject([
        { kalemturu: 'MSRF', oran: expect.stringMatching(/^50/) },
      ]);
      await again.leave();
    },
  );

  // The lookup holds the goods back. The user sees no line for them yet, so the message is the one
  // sign that his choice was taken.
  test('goods that were picked are said to be coming while they wait for the customer before them', async () => {
    const { document, done, leave } = await slowly();
    let find = () => {};
    void trackLookup(new Promise<void>(found => (find = found)));
    const [card] = demoCompany.fetchResult('scf_stokkart_listele', { limit: 1 });
    void document.addSelectedRows([{ ...card, selectedMiktar: '2' }]);
    await infoPanel.state.until(({ msg }) => msg === 'Satırlar ekleniyor ...');
    // The message is up although no line has been added, which shows that it appears before the
    // wait and not after it.
    expect(document.session.lines).toHaveLength(0);
    find();
    await document.session.observableState.until(({ lineIds }) => lineIds.length === 1);
    await done();
    // The message has to go away once the goods are in.
    expect(infoPanel.msg).toBe('');
    await leave();
  });

  // Goods that go back get the price they were sold for in a later step, if the server doesn't
  // take it with the line. A price typed before that step must not be overwritten by it.
  test('a price stands that is typed into goods which go back while their sold price is still on its way', async () => {
    const { document, done, leave } = await slowly({}, {}, '8');
    // Keeps the delayed server, which the mock below passes its calls on to.
    const quick = jest.mocked(webservice.call).getMockImplementation()!;
    // Not every server takes the price over with the line.
    jest.mocked(webservice.call).mockImplementation((method, args) => {
      // Takes the price out of each added line, so that it has to be set by a call of its own.
      const lines: Row[] = (args as Row)?.mlzm_hizmet_list;
      return quick(
        method,
        lines ? { ...args, mlzm_hizmet_list: lines.map(({ birimfiyati, ...line }) => line) } : args,
      );
    });
    // Needs a sold line with a quantity that can still be returned.
    const sold = demoCompany
      .fetchResult('scf_fatura_listele_ayrintili')
      .find((row: any) => row.turu === '3' && Number(row.iadekalanmiktar) > 0);
    jest
      .spyOn(appServices, 'openScreen')
      .mockResolvedValue([{ ...sold, selectedBirim: 'satir', selectedMiktar: '1' }]);
    // The sold goods belong to this customer, so he is set before they are selected.
    await document.session.changeHeader('_key_scf_carikart', sold._key_scf_carikart);
    // Not awaited, so that the price can be typed as soon as the line appears and while the rest
    // of the selection is still running.
    const taken = document.returns.selectLines();
    await document.session.observableState.until(({ lineIds }) => lineIds.length > 0);
    const { form } = createLineEditor('b', document, document.session.state.lineIds[0]!, {});
    form.setAsUser('birimfiyati', '25');
    await taken;
    await form.waitForRules();
    await done();
    expect(Number(document.session.lines[0]!.birimfiyati)).toBe(25);
    await leave();
  });

  // A restored code stands before the customer in the queue of codes but came after him in time.
  // If he waited for the code behind it, and it for him, nothing would move.
  test('a code that comes back into the front of the queue waits for the customer, and he for none behind it', async () => {
    const { document, choose, scan, done, leave } = await slowly({ indirimorani: '10' });
    for (const code of CODES) scan(code);
    // Lets the first code go out before the customer is chosen.
    await new Promise(setImmediate);
    choose('120.003');
    const entry = { no: '2000042000035', miktar: '1' };
    document.scanQueue.restore([{ kind: 'multi_barcode', entry, state: 'waiting' }]);
    await done();
    // The first code had already left and has no discount. The restored one and the second code
    // both come after the customer and have his 10.
    expect(document.session.lines.map(line => Number(line.indirim2))).toEqual([0, 10, 10]);
    await leave();
  });

  // The failed code is older than the customer but is sent again after him, so each could end up
  // waiting for the other. In that case `done` would not return and the test would time out.
  test('a code that is sent again while the customer is looked up keeps nobody waiting for the other', async () => {
    const { document, scan, done, leave } = await slowly({ indirimorani: '10' });
    const form = document.form!;
    const entry = { no: CODES[0]!, miktar: '1' };
    document.scanQueue.restore([{ kind: 'multi_barcode', entry, state: 'failed' }]);
    let found = () => {};
    form.setPendingLookup('_key_scf_carikart', { text: '120.003', over: undefined });
    void trackLookup(new Promise<void>(go => (found = go)).then(() => isFound(form, customer('120.003'))));
    scan(CODES[1]!);
    await new Promise(setImmediate);
    document.scanQueue.retryAll();
    found();
    await done();
    // Both codes have the customer's discount, the repeated one included, because it counts from
    // when it was sent again.
    expect(document.session.lines.map(line => Number(line.indirim2))).toEqual([10, 10]);
    await leave();
  });

  // The action starts while the customer and the goods are still on their way. It has to wait for
  // them before it looks for promotions, or it would report that there are none.
  test('goods that were just scanned for the customer who was just entered earn their promotion', async () => {
    const { document, choose, leave } = await slowly();
    const say = jest.spyOn(appServices, 'showMessage');
    const { promotions } = document.overview;
    choose('120.004');
    document.scanQueue.add('multi_barcode', { no: CODES[0]!, miktar: '12' });
    // Not awaited; the test goes on once promotions have been found.
    void runDocumentAction(document, 'promosyonuygula');
    await promotions.until(found => found.length > 0);
    expect(say).not.toHaveBeenCalledWith('Uygun promosyon yok.', 'Info');
    await leave();
  });

  // The customer is changed while the order's lines are being fetched. The order belongs to
  // 120.001, so the document has to keep him, in the session as well as in the form.
  test('an order that is still on its way in stays its own customer’s', async () => {
    jest.replaceProperty(data, 'parameters', { '32767.scf.irsaliye.siparis.carikilitleme': 'E' });
    const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '3' } });
    jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
      await new Promise(resolve => setTimeout(resolve, 30));
      return demoCompany.callServer(method, args);
    });
    const form = document.form!;
    const choose = (code: string) => form.setAsUser('_key_scf_carikart', customer(code), customer(code));
    choose('120.001');
    await form.waitForRules();
    jest
      .spyOn(appServices, 'openScreen')
      .mockResolvedValue([demoCompany.findRow('scf_siparis', 'fisno', 'SP000028')]);
    const taken = runDocumentAction(document, 'siparisfisi');
    // The order's request takes 30 ms, so after 10 ms it is still unanswered.
    await new Promise(resolve => setTimeout(resolve, 10));
    choose('120.004');
    await taken;
    await form.waitForRules();
    expect(document.session.lines.length).toBeGreaterThan(0);
    const ofOrder = { carikartkodu: '120.001' };
    // The same expectation for both, so a form that shows another customer than the session fails
    // too.
    expect([document.session.document, form.values]).toMatchObject(
      Array(2).fill({ _key_scf_carikart: ofOrder }),
    );
    await document.leave();
  });

  // The order is named while customer 120.015 is still being looked up. The action has to wait for
  // him, see that the order isn't his, and add no lines.
  test('an order that is named right after another customer was entered doesn’t go to him', async () => {
    demoCompany.resetData();
    const { document, ask } = await openInCompany({
      mod: 'New',
      parameters: { sifType: 'IRS', sifTur: '3' },
    });
    ask.mockResolvedValue('Tamam');
    jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
      await new Promise(resolve => setTimeout(resolve, 10));
      return demoCompany.callServer(method, args);
    });
    // It is of 120.001.
    jest.spyOn(appServices, 'askForText').mockResolvedValue('SP000028');
    // The lookup takes 30 ms, longer than a call, so an action that didn't wait would find the
    // document without a customer.
    document.form!.setPendingLookup('_key_scf_carikart', { text: '120.015', over: undefined });
    const found = trackLookup(
      new Promise(resolve => setTimeout(resolve, 30)).then(() =>
        isFound(document.form!, customer('120.015')),
      ),
    );
    await runDocumentAction(document, 'siparisbarkod');
    await found;
    expect(document.session.lines).toEqual([]);
    await document.leave();
  });

  // The customer is changed from 120.003 to 120.004, and the goods are asked for before the server
  // has heard of it. The list must be limited to the new customer.
  test('what goes back is chosen among the goods of the account that was just entered, without a question', async () => {
    const { document, ask, choose, done, leave } = await slowly({}, {}, '8');
    ask.mockResolvedValue('Tamam');
    const open = jest
      .spyOn(appServices, 'openScreen')
      .mockImplementation(() => new Promise(done => setTimeout(done)));
    choose('120.003');
    await done();
    // Forgets what was opened and asked for the first customer, so that the checks below see only
    // the second.
    open.mockClear();
    ask.mockClear();
    choose('120.004');
    await document.returns.selectLines();
    await done();
    // Collects the customer's key from the filter of each list opened. An array with one key
    // therefore also proves that just one list was opened.
    const offered = open.mock.calls.map(([, props]) => (props as Row).listFilter[0].value);
    expect(offered).toEqual([customer('120.004')._key]);
    expect(ask).not.toHaveBeenCalled();
    await leave();
  });

  // A code for goods with sizes is replaced by lines for the sizes chosen. For a moment both could
  // count, which would show a total that is too high.
  test('while sizes are entered in place of the code that was read, no total has the goods twice', async () => {
    const { document, ask, scan, done, leave } = await slowly();
    ask.mockResolvedValue('Tamam');
    const shirt = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT');
    const { m_varyantlar, m_birimler } = demoCompany.fetchResult('scf_stokkart_getir', { key: shirt._key });
    // Answers the screen for sizes with two pieces of the first variant.
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([{ _key: m_varyantlar[0]._key, miktar: '2' }]);
    scan(CODES[0]!);
    await done();
    const { total } = document.overview;
    // Starts with the total of the plain goods and collects each new one. It is read one turn
    // later, so values that are replaced within the same turn don't count.
    const seen = new Set([total.get()?.net]);
    total.watch(() => setImmediate(() => seen.add(total.get()?.net)));
    scan(m_birimler[0].m_barkodlar[0].barkod);
    await done();
    // Just two totals may occur, the one before the sizes and the one after. One with the goods
    // counted twice would be a third.
    expect(seen.size).toBe(2);
    expect(Number(total.get()!.net)).toBe(Number(document.session.document!.net));
    await leave();
  });
});

// Serials are filtered by the warehouse on the form, though nothing waits for the server to
// confirm it before the line is opened.
test('serials are offered of the warehouse that has just been chosen', async () => {
  const { document, list } = await openTracked();
  const { _key: shop } = demoCompany.findRow('sis_depo', 'depoadi', 'Mağaza');
  document.form!.setAsUser('_key_sis_depo_source', shop);
  await openLineOrSerials(document, document.session.state.lineIds[0]!);
  // The second argument of the first call holds the props of the list of serials.
  const { listFilter } = list.mock.calls[0]![1] as Row;
  expect(listFilter).toContainEqual({ field: '_key_sis_depo', operator: '=', value: shop });
  await document.leave();
});
