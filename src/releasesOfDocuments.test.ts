/** What the releases have left of documents, and of letters, photos and orders on their way. `testReleases` tells how it works. */
import type { Row } from '@/core/keys';
import { methods } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { webservice } from '@/core/webservice';
import {
  askToStartServers,
  createServerOperation,
  runOperation,
  START_METHOD,
} from '@/dealers/serverOperations';
import { documentSession } from '@/documents/documentSession';
import { type DocumentProps, OpenDocument } from '@/documents/form/openDocument';
import { createLineEditor } from '@/documents/lines/lineEditor';
import { type EDocumentAction, isSent, runAction } from '@/edocuments/eDocumentAction';
import type { AppServices } from '@/framework/appServices';
import {
  call,
  demoCompany,
  goOffline,
  type ReleaseCase,
  testReleases,
} from '@/framework/drafts/testReleases';
import { createTestServices } from '@/framework/form/testing';
import { photoQueue, sendPhotosOfEarlierRuns, unsentPhotos } from '@/framework/photos/photoQueue';
import { EditingSession } from '@/framework/session/editingSession';
import { detailName } from '@/framework/session/lineInfo';
import { ReportMailModel } from '@/reports/mail/reportMailModel';

// A killed app holds no locks. Here it lives on, so nothing may be locked.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

/**
 * Jest lifts jest.mock above the imports and lets its factory use outer variables only if their
 * names begin with "mock", so the prefix has to stay. Until a case sets a reply, the mock gives
 * undefined.
 */
const mockAsk = jest.fn();
jest.mock('@/ui/dialogs/dialogs', () => ({
  ...jest.requireActual('@/ui/dialogs/dialogs'),
  // The arrow function looks mockAsk up only when a question is asked. The factory runs while the
  // imports load, when the constant has no value yet, so passing mockAsk itself would throw.
  askUser: (question: unknown) => mockAsk(question),
}));

/**
 * Whatever awaits this stays where it is for good, as in an app that is killed in the middle of a
 * call or with a screen open.
 */
const never = new Promise<never>(() => {});
/**
 * The cast drops the possibility that no card has the code, so a wrong code only shows where its
 * fields are used.
 */
const stock = (code: string): Row => demoCompany.findRow('scf_stokkart', 'stokkartkodu', code) as Row;
const customer = () => demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003');

const SALE = { sifType: 'FAT', sifTur: '3' };
/**
 * Opens a document as a screen would and returns what the cases work with. `more` is spread last,
 * so a case can replace a service. `by` is the server call handed to the document itself, apart
 * from the one among the services.
 */
async function opened(props: Partial<DocumentProps>, more: Partial<AppServices> = {}, by = call) {
  // No screen is rendered here, so the navigation has to be told that the document is open.
  jest.spyOn(navigation, 'isOpen').mockReturnValue(true);
  const app = createTestServices({ answers: { 'Siparişte Var': 'Kontrol' } });
  const document = new OpenDocument(
    { componentId: 'x', mod: 'New', parameters: SALE, ...props },
    () => ({}),
    { ...app, callServer: call, ...more },
    by,
  );
  // Form and draft are read only after loading; the `form!` and `draft!` below rely on this order.
  await document.load();
  await document.waitForEntries();
  const { form, session, scanQueue } = document;
  // Waits until the draft has been written. The first half of a case ends with it, since a change
  // not yet written would be missing after the restart.
  const settled = (): Promise<void> => document.draftWriter.draft!.waitUntilWritten();
  // Scans an article by its stock code and waits until the scan has been sent. Cases that want a
  // scan to stay in the queue, or several to go together, call `add` themselves.
  const scan = async (code: string, miktar: string) => {
    scanQueue.add('multi_barcode', { no: stock(code).barkodu, miktar });
    await scanQueue.waitUntilSent();
  };
  // `asked` and `said` are the arrays of the test services and go on filling after this return:
  // the check of ordered goods finds a question in `asked` that comes up only when it saves.
  return {
    document,
    form: form!,
    session,
    scans: scanQueue,
    scan,
    asked: app.questionTexts,
    said: app.messages,
    settled,
  };
}
/** Matches the question whether to go on with the draft of a document. */
const offered = (about: string) =>
  expect.stringContaining(`Kaydedilmemiş veriler getirilsin mi?\n${about} · 08:00\nVazgeçerseniz silinir.`);
/**
 * A function, since the demo company begins anew with each test: the order is looked up when a
 * case runs, not when the list of cases is built.
 */
const ordered = () => ({
  data: demoCompany.findRow('scf_siparis', 'siparisdurum', '+ Bekleyen Miktarlar Var'),
  parameters: { ...SALE, aktarType: 'SIP', fisTur: 'siparisfisi' },
});
/**
 * The result is used as a stock code for `scan`, so the first line must have a card with a
 * `stokkartkodu`; for another card `nameOf` would give its description.
 */
const firstOf = ({ session }: OpenDocument): string => nameOf(session.lines[0]!);
const nameOf = ({ _key_kalemturu: card }: Row): string => card?.stokkartkodu ?? card?.aciklama;
/**
 * The empty default lets lines without serial numbers or variants add nothing when the result is
 * spread. Quantities may be texts, so '12' becomes 12.
 */
const many = (rows: Row[] = []) => rows.map(({ miktar }) => Number(miktar));

/**
 * Each case has a name, what the app does before it is killed, what it does after the restart, and
 * the value that this second part must return.
 */
const documents: ReleaseCase[] = [
  [
    'an invoice with changes of all kinds',
    async () => {
      const { document, form, session, scans, scan, settled } = await opened({});
      // The customer comes first, and the rules that follow from him are waited for, so that the
      // scans meet a form at rest.
      form.setAsUser('_key_scf_carikart', customer(), customer());
      await form.waitForRules();
      await scan('KRT-001', '2');
      await scan('KRT-002', '3');
      await scan('GDA-019', '4');
      // Ids rather than positions: `third` still means the line of GDA-019 after the second line
      // has been deleted.
      const [first, second, third] = session.state.lineIds as [number, number, number];
      await session.changeLine(first, 'miktar', '12');
      await session.deleteLine(second);
      await document.addSelectedRows([{ ...stock('KRT-010'), selectedMiktar: '3' }]);
      // The serial number belongs to an article of its own, which comes back as the line OZL-SERI
      // with quantity 1 and one serial of 1.
      scans.add('multi_serial', { no: 'BO20261001', miktar: '1', turu: 'S' });
      // The article is scanned with 10, but then 6 of lot PEY-3 are entered, and the line is
      // expected with 6 and a single lot of 6.
      await scan('OZL-LOT', '10');
      scans.add('multi_serial', { no: 'PEY-3', miktar: '6', turu: 'L' });
      await scans.waitUntilSent();
      const shirt = stock('OZL-VARYANT');
      const sizes: Row[] = demoCompany
        .fetchResult('scf_stokkart_getir', { key: shirt._key })
        .m_varyantlar.slice(0, 2);
      // Two variants with 1 each make a line of 2. The edit below raises the second one to 5,
      // hence the expected 6, made up of 1 and 5.
      await document.addSelectedRows([
        { ...shirt, m_varyantlar: sizes.map(({ _key }) => ({ _key, miktar: 1 })) },
      ]);
      const edit = session.editLine(session.state.lineIds.at(-1)!);
      // A variant is addressed by the name that `detailName` derives from its row, not by its
      // position in the list.
      const name = detailName(session.lines.at(-1)!.m_varyantlar[1]!);
      await edit.changeDetail({ list: 'm_varyantlar', name, value: { miktar: '5' } });
      await edit.commit();
      // The discount is edited apart from the lines: it is opened on the server, changed and
      // committed, in this order. It comes back as the footer rate 10.
      const discount = session.editFooter();
      await discount.openOnServer();
      await discount.change('oran', '10');
      await discount.commit();
      // This editor stays open and is not committed. The 7 typed over the scanned 4 must survive
      // all the same, so GDA-019 is expected with 7.
      const item = createLineEditor('line', document, third, {});
      await item.openForEditing();
      item.form.setWhileTyping('miktar', '7');
      form.setWhileTyping('aciklama1', 'Öğleden son');
      // A typed value that was refused comes back as a message with its reason, "Açıklama 2 000:
      // En fazla 480,00", and the request to enter it again.
      form.setWhileTyping('aciklama', '2000');
      form.setInvalidReason('aciklama', 'En fazla 480,00');
      // From here on nothing reaches the server, so the last scan is still waiting when the app
      // ends. After the restart it is sent with 1, and the typed 8 then corrects it, which gives
      // the messages "Eklendi: 1 Adet" and "1 → 8 Adet".
      goOffline();
      scans.add('multi_barcode', { no: stock('KRT-013').barkodu, miktar: '1' });
      scans.typeQuantity('8');
      await settled();
    },
    async () => {
      const { document, form, session, scans, asked, said } = await opened({
        // The draft is only offered in a sale to the same customer.
        parameters: { ...SALE, cariData: customer() },
      });
      // Scans kept in the draft are sent only after the restart, and the lines they bring may
      // cause further entries. Reading the lines before both waits would miss KRT-013.
      await scans.waitUntilSent();
      await document.waitForEntries();
      // One flat list for each line: name, quantity, then the quantities of its serials and of its
      // variants, such as ['OZL-VARYANT', 6, 1, 5].
      const lines = session.lines.map(line => [
        nameOf(line),
        Number(line.miktar),
        ...many(line.m_seriler),
        ...many(line.m_varyantlar),
      ]);
      const footers = session.footers.map(({ oran }) => Number(oran));
      return [asked, said, form.values._key_scf_carikart?.unvan, form.values.aciklama1, lines, footers];
    },
    [
      [offered('Dağserpen Turizm İşletmeleri A.Ş.\n6 kalem')],
      [
        'Veriler getirildi',
        'Açıklama 2 000: En fazla 480,00',
        'Yazılmadı, yeniden girin.',
        'Eklendi: 1 Adet Yapıştırıcı Stick',
        'Yapıştırıcı Stick: 1 → 8 Adet',
      ],
      'Dağserpen Turizm İşletmeleri A.Ş.',
      'Öğleden son',
      [
        ['KRT-001', 12],
        ['GDA-019', 7],
        ['KRT-010', 3],
        ['OZL-SERI', 1, 1],
        ['OZL-LOT', 6, 6],
        ['OZL-VARYANT', 6, 1, 5],
        ['KRT-013', 8],
      ],
      [10],
    ],
  ],
  [
    'changes of an order that a colleague changes, too',
    async () => {
      // Only two of the four quantities are changed. The expected [7, 9, 6, 1] shows that the
      // other two keep what the server has.
      const { session, settled } = await opened(order());
      const [first, second] = session.state.lineIds as [number, number];
      await session.changeLine(first, 'miktar', '7');
      await session.changeLine(second, 'miktar', '9');
      await session.changeHeader('aciklama', 'Acele');
      await settled();
    },
    async () => {
      const { data, parameters } = order();
      const by = demoCompany.logInColleague();
      // Opening the order gives the colleague a server session of his own; its key goes with each
      // of his later calls.
      const { _key: tsifm_key }: Row = (by('tsifm_getir', { key: data._key, ...parameters }) as any).reply
        .result;
      const change = (fields: Row) => by('tsifm_degistir', { tsifm_key, ...fields });
      change({ veri_key: 'aciklama', deger: 'Bekliyor' });
      // Saving stores his "Bekliyor" in the order itself. The draft has "Acele" in the same field,
      // so the restart has to ask with both values, and "Acele" is kept.
      by('tsifm_islem', { tsifm_key, islem_tipi: 'tsifm_save' });
      const { form, session, asked, said } = await opened(order());
      return [asked, said, form.values.aciklama, many(session.lines)];
    },
    [
      [
        offered('Gökserpin Market Zinciri A.Ş.\n4 kalem'),
        expect.stringContaining('Açıklama\nSizde: Acele\nSunucuda: Bekliyor'),
      ],
      ['Veriler getirildi'],
      'Acele',
      [7, 9, 6, 1],
    ],
  ],
];
/**
 * The cases above call this only when they run, so it may be declared after them.
 */
const order = () => ({
  mod: 'Modify' as const,
  data: demoCompany.findRow('scf_siparis', 'fisno', 'SP000002'),
  parameters: { sifType: 'SIP', sifTur: '2' },
});

/** Kills the app while it saves a document. */
async function savedBy(props: Partial<DocumentProps>, change: (session: EditingSession) => Promise<unknown>) {
  // Takes the promise's `resolve` out of its callback, so that the server call below can tell that
  // the save has begun.
  let isGone = () => {};
  const gone = new Promise<void>(resolve => {
    isGone = resolve;
  });
  // The server never gives a session's key twice, but the demo company begins anew with each test. So some keys are
  // used up first.
  for (let more = 0; more < 9; more++) demoCompany.callServer('tsifm_getir', { key: '0', ...SALE });
  // Only the save is caught; other calls go through. The demo company therefore doesn't get this
  // save, and `arrived` has to store the document after the restart.
  const { document, session } = await opened(props, {}, async (method, args: any, options) => {
    if (args?.islem_tipi !== 'tsifm_save') return call(method, args, options);
    isGone();
    return never;
  });
  await change(session);
  // Not awaited, since the save waits for an answer that never comes. Waiting for `gone` ends the
  // case exactly when the save has been sent.
  void document.save();
  await gone;
}
/** Stores the same document on the server, which has forgotten what the earlier release sent. */
async function arrived(fields: Row, change: (session: EditingSession) => Promise<unknown>) {
  // A bare session without a document around it, so the draft of the killed app is neither read
  // nor offered here.
  const session = new EditingSession(documentSession, call);
  await session.open(fields);
  await change(session);
  // Checked at once, or a save that failed here would look like a restart that didn't recognise
  // the document.
  expect(await session.save({ earsivrapor: true })).toMatchObject({ state: 'done' });
}
/**
 * Used for the killed save and for the stored document alike, so that the two agree. If they
 * differed, the restart couldn't be expected to take one for the other. The fixed number also
 * appears in the message.
 */
const sale = async (session: EditingSession) => {
  await session.changeHeader('_key_scf_carikart', customer()._key);
  await session.changeHeader('tarih', '2026-12-14');
  await session.changeHeader('fisno', 'FT-77');
  await session.addLines([{ kalem_turu: 'MLZM', key: stock('GDA-019')._key, miktar: '4' }]);
};
const acceleration = async (session: EditingSession) => {
  await session.changeHeader('aciklama', 'Acele');
  await session.changeLine(session.state.lineIds[0]!, 'miktar', '7');
};
const RETURN = { sifType: 'FAT', sifTur: '8' };
/** Returns two sold lines of one customer, of which he can still return goods. */
const sold = (): [Row, Row] => {
  // Keeps sold lines with more than 1 left to return, groups them by customer, and takes the first
  // customer with at least two. The case returns 1 of each, so both returns are possible.
  const rows: Row[] = demoCompany.fetchResult('scf_fatura_listele_ayrintili');
  const all = rows.filter(row => row.turu === '3' && Number(row.iadekalanmiktar) > 1);
  const byCustomer = Map.groupBy(all, row => String(row._key_scf_carikart));
  return [...byCustomer.values()].find(own => own.length > 1) as [Row, Row];
};

// More cases join the same array. All of them must be in it before the call of `testReleases` at
// the end, which copies the list.
documents.push(
  [
    'an invoice that was being saved',
    () => savedBy({}, sale),
    async () => {
      await arrived({ key: '0', ...SALE }, sale);
      // A new invoice is opened. The unanswered one has been found on the server, so its lines
      // aren't offered again and the new one starts with 0 lines.
      const { asked, session } = await opened({});
      return [asked, session.lines.length];
    },
    [[expect.stringMatching(/^Yanıt gelmedi, ama belge kaydedilmiş: FT-77 /)], 0],
  ],
  [
    'a change of an order that was being saved',
    () => savedBy(order(), acceleration),
    async () => {
      const { data, parameters } = order();
      await arrived({ key: data._key, ...parameters }, acceleration);
      return (await opened(order())).asked;
    },
    [expect.stringMatching(/^Yanıt gelmedi, ama belge kaydedilmiş: SP000002 /)],
  ],
  [
    'goods that go back, and others that are being picked for that',
    async () => {
      // Adds what the user would enter in the selection: 1 of each line.
      const [first, second] = sold().map(row => ({ ...row, selectedBirim: 'satir', selectedMiktar: '1' }));
      // Switches the screen between two behaviours: first it returns a finished selection, then it
      // notes a row as picked and stays open until the app ends.
      let isPicking = false;
      const openScreen = async (_: string, { rows }: Row = {}) => {
        if (!isPicking) return [first];
        rows.set([second]);
        return never;
      };
      const { document, session, settled } = await opened({ parameters: RETURN }, {
        openScreen,
      } as Partial<AppServices>);
      await session.changeHeader('_key_scf_carikart', sold()[0]._key_scf_carikart);
      await document.returns.selectLines();
      isPicking = true;
      // This second selection can't be awaited, because its screen doesn't return.
      void document.returns.selectLines();
      await document.changeQueue.waitForOlder(Number.POSITIVE_INFINITY);
      await settled();
    },
    async () => {
      const screens: string[] = [];
      // After the restart the screen hands back just the rows it is given. A second line can thus
      // only come from the selection kept in the draft, and `screens` shows which screen was
      // opened again by itself.
      const openScreen = async (screen: string, { rows }: Row = {}) => {
        screens.push(screen);
        return rows?.get();
      };
      const { document, session } = await opened({ parameters: RETURN }, {
        openScreen,
      } as Partial<AppServices>);
      const [line] = session.lines;
      // An impossible quantity shows that the restored line still knows its limit: 9999 is refused
      // with "en fazla 3".
      const refused = document.returns.findProblem({ ...line!, miktar: '9999', anamiktar: '9999' });
      // The resumed selection adds its line some time after the document has opened, so the
      // quantities may be read only once there are two.
      await session.observableState.until(({ lineIds }) => lineIds.length > 1);
      return [screens, many(session.lines), refused];
    },
    [['Scf2290'], [1, 1], 'Fotokopi Kağıdı A3: en fazla 3 iade edilebilir.'],
  ],
  [
    'sizes that are being counted',
    async () => {
      const { document, scans, settled } = await opened({ parameters: { sifType: 'IRS', sifTur: '1' } }, {
        openScreen: async (_: string, { counted }: Row = {}) => {
          // The count is noted while the screen is still open; 12 pieces of one cell are all that
          // the draft can keep of it.
          counted.set({ 'S|red': '12' });
          return never;
        },
      } as Partial<AppServices>);
      scans.add('multi_barcode', { no: stock('OZL-VARYANT').barkodu, miktar: '1' });
      // The scan opens the counting screen, which doesn't return, so the case waits for the noted
      // count instead of waiting for the scan to finish.
      await document.context.pendingVariants.until(now => !!now && 'S|red' in now.cells);
      await settled();
    },
    async () => {
      const [size] = demoCompany.fetchResult('scf_stokkart_getir', {
        key: stock('OZL-VARYANT')._key,
      }).m_varyantlar;
      // Collects the screen's name and the count it receives, to show that the count was there
      // before the screen returned anything.
      const found: unknown[] = [];
      const { document, session } = await opened({ parameters: { sifType: 'IRS', sifTur: '1' } }, {
        openScreen: async (screen: string, { counted }: Row = {}) => {
          found.push(screen, counted.get());
          return [{ _key: size._key, miktar: 12 }];
        },
      } as Partial<AppServices>);
      await document.changeQueue.waitForOlder(Number.POSITIVE_INFINITY);
      return [found, many(session.lines)];
    },
    [['Scf2300Varyant', { 'S|red': '12' }], [12]],
  ],
);

documents.push([
  'the check of ordered goods, and codes that are being collected',
  async () => {
    const { document, scan, settled } = await opened(ordered());
    // One piece is checked before the kill and one after it. The question on saving says "2
    // okutuldu" of 6, so the first check has been kept.
    await scan(firstOf(document), '1');
    // Here the screen is opened through the navigation itself, so that is replaced, not the
    // service passed to `opened`.
    jest.spyOn(navigation, 'openScreen').mockImplementation(async (_, { rows }: any = {}) => {
      rows.set([{ no: stock('KRT-018').barkodu, miktar: '3' }]);
      return never;
    });
    void document.bulkEntry.collectCodes('Toplu', { type: 'Barkod' });
    await settled();
  },
  async () => {
    const opens = jest
      .spyOn(navigation, 'openScreen')
      .mockImplementation(
        async (_, { rows }: any = {}) => ({ kind: 'multi_barcode', rows: rows.get() }) as any,
      );
    const { document, scan, session, asked } = await opened(ordered());
    await document.changeQueue.waitForOlder(Number.POSITIVE_INFINITY);
    await scan(firstOf(document), '1');
    // The scan just before only counts towards the check and adds no line at the end; the last
    // line is therefore the one from the collected codes, KRT-018 with 3.
    const last = session.lines.at(-1)!;
    await session.changeHeader('fisno', 'FT-78');
    // Changes the order, not the invoice made from it. Saving the invoice must still notice this
    // and ask, after the question about the checked quantities.
    demoCompany.callAsColleague('scf_siparis_guncelle', { kart: { _key: ordered().data._key, onay: 'RED' } });
    await document.save();
    // Title and parameters were given to `collectCodes` only before the kill, so the reopened
    // screen can have them only from the draft.
    const [{ title, parameters }] = opens.mock.calls.map(([, props]: any) => props);
    return [asked, title, parameters, nameOf(last), Number(last.miktar)];
  },
  [
    [
      offered('Dağserpen Turizm İşletmeleri A.Ş.\n4 kalem'),
      expect.stringMatching(
        /Havlu Yüz: 6 Adet kaydedilecek, 2 okutuldu[\s\S]*Zımba Teli No 10: siparişte yok/,
      ),
      // The order from which the invoice is made has been rejected meanwhile.
      expect.stringMatching(/^SP\d+\nBu belge siz çalışırken değiştirilmiş/),
    ],
    'Toplu',
    { type: 'Barkod' },
    'KRT-018',
    3,
  ],
]);

// ---- what goes out by itself -----------------------------------------------------------------------

const SEND = 'efa_efatura_gonder';
const send: EDocumentAction = {
  key: 'gonder',
  text: 'Gönder',
  method: SEND,
  numberField: 'faturano',
  createParams: row => ({ keys: [row._key] }),
  mustBeIn: { method: 'efa_efatura_listele', filters: [['durum', '=', '2']] },
  // Tells from a row whether the sending has already taken place, which is how an action without
  // an answer can still be counted as done.
  isDone: row => isSent(row, '_key_ent_fatura'),
};
const einvoice = (): Row => demoCompany.findRow('efa_efatura', 'faturano', 'YLD2026000000008') as Row;
/**
 * Builds the same mail each time but without a message, so a message found after the restart comes
 * from what was kept.
 */
const mailTo = () =>
  new ReportMailModel({
    report: 'JVBERg==',
    mime: 'pdf',
    name: 'Ekstre',
    mailToEmail: 'ayse@example.com',
    raporparam: { _key: 5 },
  });
/**
 * The questions that went through the replaced `askUser`. The document cases use a local `asked`
 * from their test services instead.
 */
const asked = () => mockAsk.mock.calls.map(([{ text }]) => text);

const others: ReleaseCase[] = [
  [
    'an e-invoice without an answer',
    async () => {
      demoCompany.addFault({ kind: 'silent', method: SEND });
      await runAction(send, einvoice(), { ...createTestServices(), callServer: call });
    },
    async () => {
      const row = einvoice();
      // Does directly what the unanswered call would have done on the server, so that the action
      // finds the invoice already sent and reports success.
      demoCompany.callServer(SEND, { params: { keys: [row._key] } });
      const app = createTestServices();
      return [await runAction(send, row, { ...app, callServer: call }), app.messages];
    },
    [true, ['Yanıt gelmedi, ama işlem yapılmış.']],
  ],
  [
    'a mail without an answer',
    async () => {
      const mail = mailTo();
      await mail.load();
      mail.change({ message: 'Ekstreniz ektedir' });
      demoCompany.addFault({ kind: 'silent', method: 'sis_eposta_gonder' });
      await mail.send();
    },
    async () => {
      const mail = mailTo();
      await mail.load();
      // Forgets earlier questions, so that the result holds only the one asked by this second
      // sending.
      mockAsk.mockClear();
      await mail.send();
      return [mail.mail.get().message, asked()];
    },
    ['Ekstreniz ektedir', ['ayse@example.com\nBu mail alıcıya gitmiş olabilir. Tekrar gönderilsin mi?']],
  ],
  [
    'photos: one without an answer, one that was refused, and one that waits for a connection',
    async () => {
      const owner = { kayitturu: 'scf_carikart', _key_kayit: customer()._key, extraInfo: '120.003' };
      const add = async (content: string) => {
        await photoQueue.add(owner, content);
        // Each photo must have had its attempt before the next fault is set. Otherwise a fault
        // could hit the wrong photo.
        await unsentPhotos.until(all => all.every(({ state }) => state === 'waiting'));
      };
      demoCompany.addFault({ kind: 'silent', method: methods.fotografEkle });
      await add('bir');
      demoCompany.addFault({ kind: 'refused', method: methods.fotografEkle });
      await add('iki');
      goOffline();
      await add('uc');
    },
    async () => {
      const _key_kayit = customer()._key;
      // Stores "bir" as if the unanswered attempt had arrived. The sending below must recognise
      // it: the expected list has it once, followed by "uc" as number 2.
      demoCompany.callServer(methods.fotografEkle, {
        kayitturu: 'scf_carikart',
        _key_kayit,
        order_id: 1,
        icerik: 'bir',
        ek_bilgi: '120.003',
      });
      await sendPhotosOfEarlierRuns();
      // The refused "iki" stays in the queue with its reason, so waiting for an empty queue would
      // never end.
      await unsentPhotos.until(all => all.length < 2);
      const photos: Row[] = demoCompany.fetchResult(methods.fotografListele, { _key_kayit });
      return [
        photos.map(one => [one.kayitturu, one.order_id, one.ek_bilgi, one.aws_url]),
        unsentPhotos.get().map(({ photo }) => [photo.content, photo.reason]),
      ];
    },
    [
      [
        ['scf_carikart', 1, '120.003', 'data:image/jpeg;base64,bir'],
        ['scf_carikart', 2, '120.003', 'data:image/jpeg;base64,uc'],
      ],
      [['iki', 'Kayıt reddedildi.']],
    ],
  ],
  [
    'a server that may not have been started',
    async () => {
      const member = demoCompany.fetchResult('nuv_uye_listele', { limit: 1 })[0];
      demoCompany.addFault({ kind: 'silent', method: START_METHOD });
      await runOperation(member, createServerOperation(member, 'başlatma', START_METHOD));
    },
    async () => {
      // The user agrees to start the server again, which lets the start call go out.
      mockAsk.mockClear().mockResolvedValue('Evet');
      const calls = jest.mocked(webservice.call).mock.calls;
      // Empties the recorded calls in place. `mockClear` would give the mock a new array, and
      // `calls` would go on pointing to the old one.
      calls.length = 0;
      await askToStartServers();
      return [asked(), calls.map(([method, args]) => [method, args])];
    },
    [
      [expect.stringMatching(/^Gökserpin Eczacılık Ürünleri Ltd. Şti.\nSunucunun başlatıldığı belli değil/)],
      [['nuv_sunucu_baslat', { kart: { sunucuadresi: '10.20.0.10', uyekodlari: ['uye001'] } }]],
    ],
  ],
];

testReleases([...documents, ...others]);
