/*
 * Checks that unsaved work outlives an app that was closed or killed. The usual path is to open a
 * document, enter something, wait until the draft is stored and open the same props again without
 * leaving the first document, which plays the restart. The second document must then hold the
 * entries, ask about them or name what it couldn't bring back. Faults added to the demo company
 * make a single call fail at a chosen point. Drafts outlast the document they belong to, so the
 * documents are left at the end; otherwise the next opening with the same props could meet them.
 */
import type { Row } from '@/core/keys';
import { navigation } from '@/core/navigation';
import type { Observable } from '@/core/observable';
import { type CallOutcome, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { detailName, lineName } from '@/framework/session/lineInfo';
import { createLineEditor } from '../lines/lineEditor';
import { selectProducts } from './EntryBar';
import type { DocumentProps } from './openDocument';
import { demoCompany, openInCompany, waitForDrafts, waitUntilStored } from './testing';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
// An app that was killed no longer holds locks on its drafts.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

test('what is made from another document is offered again where it was begun, and nowhere else', async () => {
  const order = demoCompany.findRow('scf_siparis', 'siparisdurum', '+ Bekleyen Miktarlar Var');
  const sold = demoCompany.findRow('scf_fatura', 'turu', '3');
  const offer = demoCompany.findRow('scf_teklif', 'turu', '1');
  const parameters = { sifType: 'FAT', sifTur: '3' };
  const taken = { ...parameters, aktarType: 'SIP', fisTur: 'siparisfisi' };
  // Three ways to begin from another document: an order taken into an invoice, a copied invoice
  // and a copied offer. The invoices share their type with the plain new one below, so only the
  // source tells their drafts apart.
  const roads: Partial<DocumentProps>[] = [
    { mod: 'New', data: order, parameters: taken },
    { mod: 'Modify', isDataCopy: true, data: sold, parameters },
    // The last one to somebody who may become a customer, once more.
    {
      mod: 'Modify',
      isDataCopy: true,
      data: offer,
      parameters: { sifType: 'TEK', sifTur: '1', isPotansiyel: true, potansiyelData: offer },
    },
  ];
  for (const context of roads) {
    // This document is deliberately not left: its draft has to remain, as after a kill.
    await (await openInCompany(context)).document.session.changeHeader('aciklama', 'Yarım kaldı');
    await waitForDrafts(true);
    // A plain new invoice and the other two roads, none of which may ask. The filter compares
    // objects, so `context` has to be the very element of `roads`.
    for (const other of [{ mod: 'New', parameters }, ...roads.filter(one => one !== context)]) {
      const { document, ask } = await openInCompany(other);
      expect(ask).not.toHaveBeenCalled();
      await document.leave();
    }
    const { document, ask } = await openInCompany(context);
    expect(ask.mock.calls[0]![1]).toMatch(/Kaydedilmemiş veriler getirilsin mi/);
    expect(document.session.document!.aciklama).toBe('Yarım kaldı');
    // The lines taken from the source must be back too, not just the field that was typed.
    expect(document.session.lines).toHaveLength(context.data!.kalemsayisi);
    await document.leave();
    // The draft has to be gone before the next round, which opens this road as one of the others
    // and expects no question.
    await waitForDrafts(false);
  }
});

test('what was begun for one customer is offered for him and in the list, not at the next customer', async () => {
  const [one, other] = ['120.003', '120.004'].map(code =>
    demoCompany.findRow('scf_carikart', 'carikartkodu', code),
  );
  // Without cariData the order is begun as from the list, for no customer in particular.
  const order = (cariData?: Row) =>
    openInCompany({ mod: 'New', parameters: { sifType: 'SIP', sifTur: '2', cariData } });
  // Both rounds begin the draft for the first customer. Only the place where it is looked for
  // differs: at him, then in the list.
  for (const place of [one, undefined]) {
    await (await order(one)).document.session.changeHeader('aciklama', 'Yarım kaldı');
    await waitForDrafts(true);
    const next = await order(other);
    expect(next.ask).not.toHaveBeenCalled();
    // Leaving the other customer's order must not take the first one's draft along: it is still
    // asked about right after this.
    await next.document.leave();
    const { document, ask } = await order(place);
    expect(ask.mock.calls[0]![1]).toMatch(/Kaydedilmemiş veriler getirilsin mi/);
    expect(document.session.document!._key_scf_carikart?.carikartkodu).toBe('120.003');
    await document.leave();
    await waitForDrafts(false);
  }
});

test('a line that was only looked at, or changed and taken back, is neither asked about nor offered again', async () => {
  const data = demoCompany.findRow('scf_fatura', 'turu', '3');
  const props = { mod: 'Modify', data, parameters: { sifType: 'FAT', sifTur: '3' } };
  const { document, ask } = await openInCompany(props);
  const { session } = document;
  const edit = session.editLine(session.state.lineIds[0]!);
  // Opened and committed without a change, which is merely looking at the line.
  await edit.openOnServer();
  await edit.commit();
  await edit.change('miktar', '7');
  // Shows that the change did make a draft. Without this, the wait for none after the undo would
  // prove nothing.
  await waitForDrafts(true);
  await edit.undo();
  await waitForDrafts(false);
  await document.leave();
  expect(ask).not.toHaveBeenCalled();
});

test('a customer whom the server doesn’t take brings nothing back: what is offered would be another one’s', async () => {
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '8' } });
  const account = demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003');
  // Refuses the call that would put the account into the document. It therefore stays without him,
  // and no question about his drafts may come up.
  demoCompany.addFault({ kind: 'refused', method: 'tsifm_degistir' });
  document.form!.setAsUser('_key_scf_carikart', account, account);
  await document.form!.waitForRules();
  expect(ask).not.toHaveBeenCalled();
  await document.leave();
});

test('sizes are as they were entered when their document was built up again', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session } = document;
  const shirt = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT');
  const sizes: Row[] = demoCompany
    .fetchResult('scf_stokkart_getir', { key: shirt._key })
    .m_varyantlar.slice(0, 2);
  // Both sizes come in with 1; the second is changed to 5 afterwards. The two steps are needed to
  // tell the later entry from the first one.
  await document.addSelectedRows([
    { ...shirt, m_varyantlar: sizes.map(({ _key }) => ({ _key, miktar: 1 })) },
  ]);
  const edit = session.editLine(session.state.lineIds[0]!);
  // The size is addressed by its name within the line, not by its position.
  const name = detailName(session.lines[0]!.m_varyantlar[1]!);
  await edit.changeDetail({ list: 'm_varyantlar', name, value: { miktar: '5' } });
  await edit.commit();
  // The session is lost at the next header change, so ensureSession has to build the document up
  // again. Repeating only the added rows would give 1 and 1 instead of 1 and 5.
  demoCompany.addFault({ kind: 'lost', method: 'tsifm_degistir' });
  await session.changeHeader('aciklama', 'Acele');
  await document.context.ensureSession();
  expect(session.lines[0]!.m_varyantlar.map(({ miktar }: Row) => Number(miktar))).toEqual([1, 5]);
  await document.leave();
});

test('what can’t be brought back because its field was taken out of the form is called as it was there', async () => {
  const props = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } } as const;
  const { document } = await openInCompany(props);
  // A copy, as the field is taken out of it below and the open document must keep its own pages.
  const result = structuredClone(document.pages);
  for (const page of result)
    page.alanlar = page.alanlar.filter(({ fieldname }) => !fieldname.endsWith('.aciklama'));
  await document.session.changeHeader('aciklama', 'Acele');
  await waitUntilStored(document);
  demoCompany.addFault({ kind: 'refused', field: 'Acele' });
  // The second argument replaces the server's answer with the form that lacks the field.
  const { document: again, ask } = await openInCompany(props, { sis_dinamik_ekran_getir: result });
  // The new form no longer has this label, so it has to come from what was kept of the old one.
  expect(ask.mock.calls.at(-1)![1]).toContain('Getirilemeyen alanlar: Açıklama');
  await again.leave();
});

test('a number that its field couldn’t take isn’t entered by itself after the app was killed: it is named', async () => {
  const props = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } } as const;
  const { document } = await openInCompany(props);
  await document.session.changeHeader('aciklama', 'Acele');
  // Two values are in play: 'Acele' has been entered in the document, while 2000 only stands in
  // the field with a reason against it. After the restart the first must be in the document, and
  // the second may only appear in the message.
  document.form!.setWhileTyping('aciklama', '2000');
  document.form!.setInvalidReason('aciklama', 'En fazla 480,00');
  await waitUntilStored(document);
  const { document: again } = await openInCompany(props);
  await again.waitForEntries();
  expect(again.session.document!.aciklama).toBe('Acele');
  // Flattening by two levels lays the arguments of all calls, and the lists among them, side by
  // side, so the text is found wherever it was passed.
  expect(jest.mocked(appServices.showMessage).mock.calls.flat(2)).toContain(
    'Açıklama 2 000: En fazla 480,00',
  );
  await again.leave();
});

test('what was being typed into a line when the app was killed, and the server doesn’t take now, is named', async () => {
  const props = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } } as const;
  const { document } = await openInCompany(props);
  await document.session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  // Makes the line's screen count as open while its field is being typed in. It is restored before
  // the second opening, where no such screen is open.
  const isOpen = jest.spyOn(navigation, 'isOpen').mockReturnValue(true);
  const item = createLineEditor('line', document, document.session.state.lineIds[0]!, {});
  await item.openForEditing();
  item.form.setWhileTyping('miktar', '7');
  await waitUntilStored(document);
  isOpen.mockRestore();
  // Added after the draft was stored, so it strikes the 7 when the restarted document tries to
  // enter it. The line then keeps the scanned 1.
  demoCompany.addFault({ kind: 'refused', method: 'tsifm_kalem_degistir' });
  const { document: again } = await openInCompany(props);
  await again.waitForEntries();
  expect(Number(again.session.lines[0]!.miktar)).toBe(1);
  expect(jest.mocked(appServices.showMessage).mock.calls.flat(2)).toEqual(
    expect.arrayContaining([lineName(again.session.lines[0]!), 'Yazılmadı, yeniden girin.']),
  );
  await again.leave();
});

test('codes that are read while somebody is asked about a document that was built up again outlive the app', async () => {
  const props = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } } as const;
  const { document, ask } = await openInCompany(props);
  const { session } = document;
  let isAsked = () => {};
  // The function given to a Promise runs at once, so isAsked is already the real one when the mock
  // below can first be called.
  const asked = new Promise<void>(now => (isAsked = now));
  ask.mockImplementation(async (_, text) => {
    if (!text.startsWith('Belge yeniden')) return 'Doğru';
    isAsked();
    // Never answered: the user is still looking at the question when the app ends.
    return new Promise<never>(() => {});
  });
  demoCompany.addFault({ kind: 'closed', method: 'tsifm_barkod_islem' });
  await session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  await waitForDrafts(true);
  demoCompany.addFault({ kind: 'lost', method: 'tsifm_degistir' });
  await session.changeHeader('aciklama', 'Acele');
  await asked;
  // A fixed pause, because a draft exists already: waiting for one wouldn't show that the latest
  // code is in it.
  const written = () => new Promise(resolve => setTimeout(resolve, 300));
  await written();
  document.scanQueue.add('multi_barcode', { no: '2000042000028', miktar: '1' });
  await written();

  const { document: again } = await openInCompany(props);
  await again.scanQueue.waitUntilSent();
  // One line from the code that was sent before the session was lost, one from the code that was
  // read during the question.
  expect(again.session.lines).toHaveLength(2);
  await again.leave();
});

test('sizes that were being counted when the app was closed are there again, and come in', async () => {
  const parameters = { sifType: 'IRS', sifTur: '1' };
  const { _key, barkodu } = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT');
  const [size] = demoCompany.fetchResult('scf_stokkart_getir', { key: _key }).m_varyantlar;
  // The grid stays open without an answer, like one that the user is still filling in.
  const grid = jest.spyOn(appServices, 'openScreen').mockReturnValue(new Promise(() => {}));
  const opened = async () => {
    // Gives the event loop up to 100 turns to open the grid. If it doesn't, taking the calls apart
    // below throws and the test fails.
    for (let turn = 0; turn < 100 && !grid.mock.calls.length; turn++) await new Promise(setImmediate);
    const [[screen, { counted }]] = grid.mock.calls as [[string, Row]];
    expect(screen).toBe('Scf2300Varyant');
    return counted;
  };
  const { document } = await openInCompany({ mod: 'New', parameters });
  document.scanQueue.add('multi_barcode', { no: barkodu, miktar: '1' });
  (await opened()).set({ 'S|red': '12' });
  await new Promise(resolve => setTimeout(resolve, 300));

  // The earlier call is forgotten so that opened() waits for the new one. This time the grid
  // answers at once with 12 of the size.
  grid.mockClear().mockResolvedValue([{ _key: size._key, miktar: 12 }]);
  const { document: again } = await openInCompany({ mod: 'New', parameters });
  expect((await opened()).get()).toEqual({ 'S|red': '12' });
  // Everything in the queue is older than infinity, so this waits for whatever is in it.
  await again.changeQueue.waitForOlder(Number.POSITIVE_INFINITY);
  // 12 as counted in the grid, not the 1 that the code was read with.
  expect(again.session.lines.map(({ miktar }) => Number(miktar))).toEqual([12]);
  await again.leave();
});

test.each([
  ['is in the document', true],
  ['was still on its way', false],
])(
  'a quantity that is typed after the app was closed is that of the last code, which %s',
  async (_, isIn) => {
    const props = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } } as const;
    const { document } = await openInCompany(props);
    for (const no of ['2000042000011', '2000042000028']) {
      // Paused before the code is added, so that it stays in the queue and is still on its way
      // when the app is closed.
      if (!isIn) document.scanQueue.pause();
      document.scanQueue.add('multi_barcode', { no });
      await document.scanQueue.waitUntilSent();
    }
    document.scanQueue.nextQuantity.isTypedFirst = true;
    await waitUntilStored(document);

    const { document: again } = await openInCompany(props);
    const { scanQueue, session } = again;
    expect([scanQueue.lastCodeState, scanQueue.nextQuantity.isTypedFirst]).toEqual(['open', true]);
    scanQueue.setLastQuantity('3');
    await scanQueue.waitUntilSent();
    // The codes carry no quantity and count as 1 each. The typed 3 replaces that of the second
    // code: added to it there would be 4, and the first line must stay at 1.
    expect(session.lines.map(({ miktar }) => Number(miktar))).toEqual([1, 3]);
    await again.leave();
  },
);

test.each([
  ['its first serial', { start: 'BO20261001', end: '' }],
  ['a whole range', { start: 'BO20261001', end: 'BO20261002' }],
])('%s that stood in the fields when the app was closed stands there again, in view', async (_, range) => {
  const props = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } } as const;
  const { document } = await openInCompany(props);
  // The range is only in the fields, not handed over. In the first case its end is still empty,
  // and even so it has to be kept.
  document.scanQueue.serialRange.change(range);
  await waitUntilStored(document);

  const { document: again } = await openInCompany(props);
  const { scanQueue, page, linesPage } = again;
  expect(scanQueue.serialRange.get()).toMatchObject(range);
  // Having the values back isn't enough: the mode and the page must be chosen as well, or the
  // fields would be out of sight.
  expect([scanQueue.chosenMode.get(), page.get()]).toEqual(['123SA', linesPage!.pagename]);
  await again.leave();
});

test('goods that were being picked in their list when the app was closed are there again, and come in once', async () => {
  const parameters = { sifType: 'FAT', sifTur: '3' };
  const row = { ...demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'KRT-006'), selectedMiktar: '132' };
  const list = jest.spyOn(navigation, 'openScreen').mockReturnValue(new Promise(() => {}));
  const picking = async (): Promise<Observable<Row[]>> => {
    for (let turn = 0; turn < 100 && !list.mock.calls.length; turn++) await new Promise(setImmediate);
    const [[screen, { rows }]] = list.mock.calls as unknown as [[string, Row]];
    expect(screen).toBe('Scf2300');
    return rows;
  };
  const { document } = await openInCompany({ mod: 'New', parameters });
  // Not awaited, as the list never answers here.
  void selectProducts(document);
  (await picking()).set([row]);
  await waitUntilStored(document);

  // Closed once more, over the answer to what was handed over.
  list.mockClear().mockResolvedValue([row]);
  const { document: again } = await openInCompany({ mod: 'New', parameters });
  // The call that adds the goods is left hanging. Its Promise passes its own resolve function to
  // isSent, so `answer` is fulfilled as soon as the call is made, with the function that ends it
  // later. Other methods go on to the demo company.
  const answer = new Promise<(outcome: CallOutcome) => void>(isSent =>
    jest
      .spyOn(webservice, 'call')
      .mockImplementation(async (method, args) =>
        method === 'tsifm_kalem_ekle' ? new Promise(isSent) : demoCompany.callServer(method, args),
      ),
  );
  expect((await picking()).get()).toMatchObject([{ stokkartkodu: 'KRT-006', selectedMiktar: '132' }]);
  const comes = await answer;
  // Typing elsewhere has the draft stored once more, now that the goods are handed over but not
  // yet confirmed.
  again.form!.setWhileTyping('aciklama', 'Elden');
  await waitUntilStored(again);

  // Cleared so that only the third opening is counted.
  list.mockClear();
  const { document: last } = await openInCompany({ mod: 'New', parameters });
  // The goods are in the document once, with 132, and the list isn't opened again: that would
  // offer the same goods a second time.
  expect([last.session.lines.map(({ miktar }) => Number(miktar)), list.mock.calls]).toEqual([[132], []]);
  // Ends the call that was left hanging, so that the second document doesn't wait for it any
  // longer.
  comes({ state: 'refused', reply: { code: 202 }, reasons: [] });
  await last.leave();
});
