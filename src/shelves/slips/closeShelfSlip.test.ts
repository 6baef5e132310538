/*
 * Checks what closing a slip does when something else happens meanwhile, and how documents are
 * made on the way without goods being left out or counted twice. The server is a function that
 * answers by step name. `closing` loads a slip, closes it and can let an event happen during a
 * chosen step; `document` saves the form for new documents by itself. The dialog mocks are shared
 * by the whole file, so tests that count warnings clear them first, and the later ones set their
 * own answers.
 */
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { methods, shelfSlipKinds, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { type CallOutcome, webservice } from '@/core/webservice';
import { saveInTest } from '@/framework/form/testing';
import { keepClockRunning } from '../../../demo-server/testing.ts';
import { closeShelfSlip } from './closeShelfSlip';
import { NewDocumentsForm } from './newDocumentsForm';
import { OpenShelfSlip } from './openShelfSlip';
import type { OrderQuantities } from './slipDocuments';

keepClockRunning();
/**
 * Jest lifts jest.mock above the imports and lets its factory refer to outer variables only if
 * their names begin with `mock`. The factory wraps both in functions, so they are looked up when a
 * dialog is called and not while the modules are still loading.
 */
const mockWarn = jest.fn();
const mockAsk = jest.fn(async (_: { title: string; text: string }): Promise<string> => 'Evet');
jest.mock('@/ui/dialogs/dialogs', () => ({
  askUser: (question: any) => mockAsk(question),
  showWarningDialog: async (text: string) => mockWarn(text),
}));

const done = (result?: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } });
const refused: CallOutcome = { state: 'refused', reply: { code: 202 }, reasons: ['Fiş açık.'] };

/**
 * A slip of exit for a dispatch note, or for none; `during`: what happens while the server answers this. `made`: its answer to
 * which documents there are.
 */
async function closing(belgeturu: string, when = '', during = (_: OpenShelfSlip) => {}, made = done([])) {
  // The steps in the order in which they reached the server, with the marker 'closing' between
  // loading and closing.
  const calls: unknown[] = [];
  const row = {
    _key: 1n,
    fisno: 'RF1',
    turu: shelfSlipKinds.exit,
    belgeturu,
    surec: shelfSlipStates.open,
    _key_scf_belgeler: 5n,
  };
  const open = new OpenShelfSlip({ mod: 'Modify', data: row });
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any = {}) => {
    // Several operations go through one method and differ in `islem`, so that names the step where
    // it is given, and the method does otherwise.
    const step = args.islem ?? method;
    calls.push(step);
    // The slip is fetched during loading as well. Without the marker, `during` would strike there
    // already, before the closing that it is meant to disturb.
    if (calls.includes('closing') && step === when) during(open);
    if (step === methods.rafYeriFisiGetir) return done(row);
    if (step === 'yazdirilacakbelgeler') return made;
    return done(step === 'belgesevkkontrol' ? [{ rafyerisevkedildi: 'E' }] : []);
  });
  // Spying again on a method that is already spied on returns the same spy, so the calls of an
  // earlier round have to be cleared.
  const opened = jest.spyOn(navigation, 'openScreen').mockClear().mockResolvedValue(undefined);
  await open.load();
  calls.push('closing');
  const isClosed = await closeShelfSlip(open);
  const { scans } = open.recorder.get()!;
  // Codes read during the closing may still be on their way when it returns; their outcome is
  // settled only after this.
  await scans.waitUntilSent();
  return { isClosed, calls, opened, scans };
}
const reads = (open: OpenShelfSlip) => open.recorder.get()!.scans.add('barkod', { no: '869', miktar: '1' });
const leaves = (open: OpenShelfSlip) => open.close();

test.each([
  ['goods are read', reads, 1],
  ['its user leaves', leaves, 0],
])('a slip stays open when %s while it is being closed, and no form opens', async (_, during, told) => {
  mockWarn.mockClear();
  // The event strikes at a different step for each kind: while the slip is fetched again if it has
  // no documents, and while the server is asked for the documents if it has a dispatch note.
  for (const [kind, when] of [
    [shelfSlipSources.none, methods.rafYeriFisiGetir],
    [shelfSlipSources.IRS, 'yazdirilacakbelgeler'],
  ] as const) {
    const { isClosed, calls, opened } = await closing(kind, when, during);
    expect([isClosed, calls.includes('fisikapat')]).toEqual([false, false]);
    expect(opened).not.toHaveBeenCalled();
  }
  // The warnings of both rounds add up, as they are cleared once before the loop: 2 × 1 when goods
  // were read, 2 × 0 when the user left.
  expect(mockWarn).toHaveBeenCalledTimes(2 * told);
});

test('a slip that is closed while its last goods are being added waits for them', async () => {
  mockWarn.mockClear();
  const { isClosed, calls } = await closing(shelfSlipSources.none, methods.rafYeriFisiGetir, open => {
    // Prepares an amount of 2 with its shelf and starts adding it without waiting, so the movement
    // is under way while the closing goes on.
    const recorder = open.recorder.get()!;
    recorder.input.pendingMovement.set({
      code: '869',
      lines: [],
      line: { takip: 'B' },
      name: 'Süt',
      amount: '2',
    });
    recorder.input.shelf.set({ _key: 3n, kod: 'A-01' });
    void recorder.sender.addMovement();
  });
  expect([isClosed, mockWarn.mock.calls]).toEqual([true, []]);
  // Closing first would shut the slip before its last goods are on it.
  expect(calls.indexOf('fisikapat')).toBeGreaterThan(calls.indexOf(methods.rafYeriFisiGuncelle));
});

test('goods that are read in the very moment in which a slip is closed are told so', async () => {
  // Here the event comes during the closing step itself, too late to stop it. The slip does get
  // closed, and the code ends up among the failed ones with a reason instead of vanishing.
  const { isClosed, scans } = await closing(shelfSlipSources.none, 'fisikapat', reads);
  expect(isClosed).toBe(true);
  expect(scans.failedCodes).toMatchObject([{ entry: { no: '869' }, reason: 'scf03197' }]);
});

// The columns after the name are the server's answer about existing documents, the number of forms
// opened and the text left in the info panel. A plain refusal still leads to the form; no answer
// or a lost login does not.
test.each<[string, CallOutcome, number, string]>([
  ['tells it only of closed ones', refused, 1, ''],
  ['doesn’t answer', { state: 'unknown' }, 0, 'Sunucuya erişilemiyor!'],
  ['has dropped the login', { ...refused, isLoginLost: true }, 0, 'Fiş açık.'],
])('a slip whose documents may exist already, on a server that %s', async (_, made, forms, said) => {
  // The panel keeps its text from one case to the next, so it is emptied first.
  infoPanel.updatePanel('');
  const { opened } = await closing(shelfSlipSources.IRS, undefined, undefined, made);
  expect([opened.mock.calls.length, infoPanel.msg]).toEqual([forms, said]);
});

/** The form of a new document for 3 and 2 that were fetched of an order's line, where so much is on documents already. */
async function document(
  onDocuments: OrderQuantities,
  answer: unknown = {},
  made: unknown = [],
  tur = 'İrsaliye',
) {
  // The form writes the fetched amounts into this object, which is how they get back to whoever
  // opened it.
  const fetched = { amounts: {} as OrderQuantities };
  const about = { tur, belgeTuru: shelfSlipSources.SIP, fisKey: 1n, belgeKeys: [5n], made: [] };
  const parameters = { ...about, onDocuments, fetched };
  // Two fetches of the same order line, which the form has to add up to 5.
  const rows = ['3', '2'].map(anamiktar => ({ _key_scf_siparis_kalemi: 7n, anamiktar }));
  const replies = {
    // Any other step of this method is answered with `made`, which includes the question about
    // existing documents.
    [methods.rafYeriFisiIslem]: ({ islem }: any) => (islem === 'sipariskalemisevk' ? rows : made),
    [methods.siparisDonustur]: answer,
  };
  const saved = await saveInTest(NewDocumentsForm.def, { mod: 'New', parameters }, { replies });
  return { ...saved, told: [saved.body?.sipKalDetay, fetched.amounts] };
}

test('what a colleague fetches while the new document is written goes onto it, and nothing goes onto two', async () => {
  expect((await document({})).told).toEqual([{ 7: '5' }, { 7: '5' }]);
  // With 3 of the 5 on documents already, 2 go onto the new one, while the fetched amounts still
  // tell the whole 5. That total is what a later round is compared with.
  expect((await document({ 7: '3' })).told).toEqual([{ 7: '2' }, { 7: '5' }]);
  // All of the order, for a server that is told no amounts.
  expect((await document({ 7: '5' })).told).toEqual([undefined, {}]);
});

test.each([
  ['names none', []],
  ['won’t name any yet', refused],
])('documents whose answer was lost aren’t made again unasked where the server %s', async (_, made) => {
  const { open, app } = await document({}, { state: 'unknown' }, made);
  // The first save was sent but its answer is unknown, so the documents may exist. A second save
  // has to ask before sending, which is why one call is counted for two saves.
  await open.save();
  expect(app.calls.filter(({ method }) => method === methods.siparisDonustur)).toHaveLength(1);
  expect(app.questionTexts).toEqual([expect.stringContaining('iki kez')]);
  await open.leave();
  // Opened for the same slip after the first form was left, and for another kind of document. The
  // doubt outlasts the form and its kind: the question comes again and nothing is sent.
  const other = await document({}, {}, made, 'Fatura');
  // Nobody is asked first whether he wants to go on with what he had typed: who doesn't would make them again.
  expect([other.app.questionTexts, other.body]).toEqual([[expect.stringContaining('iki kez')], undefined]);
});

test('what is fetched after the document was made doesn’t leave without one', async () => {
  const row = {
    _key: 1n,
    fisno: 'RF1',
    turu: shelfSlipKinds.exit,
    belgeturu: shelfSlipSources.SIP,
    surec: shelfSlipStates.open,
  };
  // While this is set, the closing step gets no answer, although the document before it has been
  // made.
  let isDown = true;
  let fetched = '3';
  const closed: string[] = [];
  // 9 are still waiting for their shelf, which is what brings up the question about missing lines.
  const line = { _key_kalem: 7n, _key_scf_siparis_kalemi: 7n, stokkartaciklama: 'Süt', kalanmiktar: '9' };
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any = {}) => {
    const step = args.islem ?? method;
    if (step === 'fisikapat' && isDown) return { state: 'unknown' };
    if (step === 'fisikapat') {
      closed.push(fetched);
      // Its colleague was a moment faster.
      fetched = '9';
    }
    if (step === methods.rafYeriFisiGetir) return done({ ...row, _key_scf_belgeler: 5n });
    if (step === 'scf_rafyeri_fisi_belge_kalemleri_listele') return done([line]);
    const amounts = { _key_scf_siparis_kalemi: 7n, anamiktar: fetched, rafyerisevkedildi: 'E' };
    return done(step === 'sipariskalemisevk' ? [amounts] : []);
  });
  // Does what matters of the form here: it reports the amount fetched at that moment as being on
  // the document.
  const form = jest.spyOn(navigation, 'openScreen').mockImplementation(async (_, { parameters }: any) => {
    parameters.fetched.amounts = { 7: fetched };
    return {};
  });
  const asked: string[] = [];
  let choice = 'Fişe Dön';
  mockAsk.mockImplementation(async ({ title, text }) => {
    if (title === 'Belgede Olmayan Ürünler') asked.push(text);
    // Answers by title, so that only the question about goods without a document depends on
    // `choice`.
    return { 'Eksik Kalemler': 'Eksik Kapat', 'Belge Oluştur': 'Fatura' }[title] ?? choice;
  });
  const open = new OpenShelfSlip({ mod: 'Modify', data: row });
  await open.load();

  expect(await closeShelfSlip(open)).toBe(false);
  // The document was made for 3 and 3 are fetched, so there is nothing to ask about, though the
  // closing itself failed.
  expect([form.mock.calls.length, asked]).toEqual([1, []]);
  isDown = false;
  // Two more are fetched before the second attempt: 5 − 3 = 2 are on no document. Going back to
  // the slip leaves it open and makes no form.
  fetched = '5';
  expect(await closeShelfSlip(open)).toBe(false);
  expect(asked).toEqual([expect.stringContaining('Süt: 2')]);
  choice = 'Belgesini Oluştur';
  expect(await closeShelfSlip(open)).toBe(true);
  // The second form is told of the 3 that are on a document already, so that it covers only the
  // rest.
  expect(form.mock.lastCall![1]).toMatchObject({ parameters: { onDocuments: { 7: '3' } } });
  expect([form.mock.calls.length, asked.length, closed]).toEqual([2, 2, ['5']]);
  // The amount rose to 9 during the closing step, when 5 were on documents. It is too late to ask,
  // so the user is warned of the remaining 4.
  expect(mockWarn).toHaveBeenLastCalledWith(expect.stringContaining('Süt: 4'));
});

test.each([
  ['with their amounts', true, ['Poşet · 1 Adet · 0,50 TL', 'Nakliye · 1 Sefer · 450,00 TL']],
  ['without the amounts if he may not see them', false, ['Poşet · 1 Adet', 'Nakliye · 1 Sefer']],
])(
  'whoever closes a slip for an order reads what of it lies on no shelf, %s',
  async (_, seesAmounts, lines) => {
    jest.replaceProperty(data, 'firmaYetkiListesi', { 'gen.scf.scf2100.03': seesAmounts } as any);
    jest.replaceProperty(data, 'anadovizadi', 'TL');
    // One piece ordered and one still pending unless `values` says otherwise.
    const ordered = (_key: bigint, kartaciklama: string, sipbirimi: string, values: object) => ({
      ...{ _key, kartaciklama, sipbirimi, miktar: '1', anamiktar: '1', bekleyenmiktarhesaplanan: '1' },
      ...values,
    });
    // Milk has been fetched and cheese still waits on the slip, so neither is reported. The bag
    // and the transport appear in neither answer and remain. Transport costs 900 for 2 with 1
    // pending, hence 900 / 2 × 1 = 450,00.
    const answers: Record<string, unknown> = {
      scf_siparis_listele_ayrintili: [
        ordered(7n, 'Süt', 'Adet', { toplamtutar: '40' }),
        ordered(8n, 'Peynir', 'Adet', { toplamtutar: '240' }),
        ordered(9n, 'Poşet', 'Adet', { toplamtutar: '0.5' }),
        // One of two was delivered before.
        ordered(10n, 'Nakliye', 'Sefer', { miktar: '2', anamiktar: '2', toplamtutar: '900' }),
      ],
      sipariskalemisevk: [{ _key_scf_siparis_kalemi: 7n, anamiktar: '1', rafyerisevkedildi: 'E' }],
      scf_rafyeri_fisi_belge_kalemleri_listele: [
        { _key_kalem: 8n, _key_scf_siparis_kalemi: 8n, stokkartaciklama: 'Peynir', kalanmiktar: '1' },
      ],
    };
    const row = { _key: 1n, fisno: 'RF1', turu: shelfSlipKinds.exit, belgeturu: shelfSlipSources.SIP };
    jest.spyOn(webservice, 'call').mockImplementation(async (method, { islem }: any = {}) => {
      if (method === methods.rafYeriFisiGetir)
        return done({ ...row, surec: shelfSlipStates.open, _key_scf_belgeler: 5n });
      // A step without a prepared answer gets an empty list, not a refusal.
      return done(answers[islem ?? method] ?? []);
    });
    const open = new OpenShelfSlip({ mod: 'Modify', data: row });
    await open.load();
    let told = '';
    mockAsk.mockImplementation(async ({ title, text }) => {
      if (title === 'Belge Oluştur') told = text;
      // The missing cheese is accepted so that the closing gets as far as the question about the
      // document. Giving up there ends it, which is why the slip stays open.
      return title === 'Eksik Kalemler' ? 'Eksik Kapat' : 'Vazgeç';
    });
    expect(await closeShelfSlip(open)).toBe(false);
    expect(told.split('\n')).toEqual([
      'Siparişin rafta tutulmayan şu kalemleri yeni belgede olmayacak:',
      ...lines,
      '',
      'scf03215',
    ]);
  },
);
