/** What the releases have left of the work in warehouses and on work orders. `testReleases` tells how it works. */
import { data } from '@/core/data';
import type { Row } from '@/core/keys';
import { methods, shelfSlipKinds, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import type { ProductRow, StocktakeRow } from '@/core/records/stock';
import { type CallOutcome, webservice } from '@/core/webservice';
import { scanTransport } from '@/framework/barcode/scanCalls';
import type { ScanLogText } from '@/framework/barcode/scanQueue';
import { demoCompany, type ReleaseCase, testReleases } from '@/framework/drafts/testReleases';
import { createTestServices } from '@/framework/form/testing';
import { OpenCompletion } from '@/production/completion/openCompletion';
import { arrivals } from '@/production/movements/operatorArrivals';
import { MovementRecorder } from '@/shelves/slips/movementRecorder';
import { OpenShelfSlip } from '@/shelves/slips/openShelfSlip';
import { createDocumentSearch } from '@/shelves/slips/slipDocuments';
import type { SlipHeader } from '@/shelves/slips/slipHeader';
import { waitForNumberAnswer } from '@/ui/fields/editing';
import { OpenStocktake } from '@/warehouse/stocktakes/openStocktake';

// A killed app holds no locks. Here it lives on, so nothing may be locked.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

/**
 * Never settles: whatever awaits it stops there for good, like an app that was killed or a
 * repetition that doesn't come.
 */
const never = new Promise<never>(() => {});
const stock = (code: string) => demoCompany.findRow('scf_stokkart', 'stokkartkodu', code) as ProductRow;
/**
 * The draft is private, hence the `any`. A first half has to wait for it before it ends, as the
 * second half finds nothing but what was written to the device.
 */
const settled = (open: object): Promise<void> => (open as any).draft.waitUntilWritten();

/** A call that is on its way when the app is killed. */
function killedAt(method: string) {
  let isThere = () => {};
  const reached = new Promise<void>(resolve => {
    isThere = resolve;
  });
  // Tells that the call is reached and then leaves it open, without passing it on, so the demo
  // company never sees it. Other methods work as usual, which lets a case get as far as this call.
  const send = (name: string, args: Row): Promise<CallOutcome> => {
    if (name !== method) return scanTransport.send(name, args);
    isThere();
    return never;
  };
  return { send, reached };
}

// ---- stocktakes ------------------------------------------------------------------------------------

const ADD = 'scf_sayimfisi_kalemi_ekle';
const slip = () => demoCompany.findRow('scf_sayimfisi', 'fisno', 'SY000002') as StocktakeRow;
/**
 * The draft is restored after loading, as for a user who opens the slip again. `waitBeforeRetry`
 * never ends, so a call that fails isn't repeated unless a case asks for it.
 */
async function openStocktake(send = scanTransport.send) {
  const stocktake = new OpenStocktake(slip(), { send, waitBeforeRetry: () => never });
  await stocktake.load();
  await stocktake.restoreDraft();
  return stocktake;
}
/**
 * Adds goods to the count on the server, which has forgotten what the earlier release sent. `by`: calls the server as
 * somebody else.
 */
function arrived(code: string, sayimmiktari: string, by = demoCompany.callServer): void {
  const { _key, anabirimkey } = stock(code);
  const goods = { _key_scf_stokkart: _key, _key_scf_stokkart_birimleri: anabirimkey, m_varyantlar: [] };
  by(ADD, { kart: { _key_scf_sayimfisi: slip()._key, ...goods, turu: 'B', sayimmiktari } });
}
const colleague = (method: string, args?: Row) => demoCompany.callAsColleague(method, args ?? {}, 'depo');
/** Returns how many of these goods the slip has counted. */
function counted(...codes: string[]): [code: string, amount: number][] {
  // Adds up all lines of a product in its base unit, so 7 `Koli` of shampoo count as 84, and a
  // product without lines as 0.
  const filters = [{ field: '_key_scf_sayimfisi', operator: '=', value: slip()._key }];
  const lines: Row[] = demoCompany.fetchResult('scf_sayimfisi_kalemi_listele', { filters, limit: 500 });
  return codes.map(code => [
    code,
    lines
      .filter(one => String(one._key_scf_stokkart) === String(stock(code)._key))
      .reduce((sum, one) => sum + Number(one.anamiktar), 0),
  ]);
}

const readsOf = ({ scans }: { scans: { log: { get(): readonly ScanLogText[] } } }): string[] =>
  scans.log.get().map(({ name, amount, unit, detail }) => [name, amount, unit, detail].join(' · '));
const [TEA, PAPER, SHAMPOO, GLUE, FIGS, CHEESE] = [
  'GDA-019',
  'KRT-010',
  'OTL-064',
  'KRT-013',
  'OZL-TERAZI',
  'OZL-LOT',
];
/** The barcode of 1.25 kg of figs, as the scales print it. */
const WEIGHED = '2700042012501';

const stocktakes: ReleaseCase[] = [
  [
    'codes of a stocktake, one of them on its way',
    async () => {
      const { send, reached } = killedAt(ADD);
      let isKilled = false;
      // Looks at `isKilled` with each call, so the same open stocktake can first work as usual and
      // then hang, without being opened again.
      const stocktake = await openStocktake((name, args) =>
        (isKilled ? send : scanTransport.send)(name, args),
      );
      const add = (code: string, miktar: string, more = {}) =>
        stocktake.scans.add('multi_barcode', { no: stock(code).barkodu, miktar, ...more });
      add(TEA!, '2');
      // With `quick: false` the shampoo isn't counted but waits in `productsToConfirm`.
      // `waitUntilSent` has to come before that list is read.
      add(SHAMPOO!, '3', { quick: false });
      await stocktake.scans.waitUntilSent();
      const [shown] = stocktake.productsToConfirm.get();
      // The last unit offered is the `Koli`. The unconfirmed 7 of them must reach the server in
      // the second half as 84, twelve each.
      stocktake.changeProductToConfirm(shown!, {
        amount: '7',
        unit: shown!.reading.birimcomboinit!.at(-1)![0],
      });
      isKilled = true;
      add(PAPER!, '4');
      await reached;
      // The paper's call hangs, so this correction and both codes of glue can't be sent any more;
      // the device has to keep them.
      stocktake.scans.correctQuantity(stocktake.scans.log.get().find(one => one.amount === '2')!, '9');
      add(GLUE!, '5');
      // So large an amount isn't counted by itself. It has to come back among the failed codes,
      // and `retryableCodes` must leave it out.
      add(GLUE!, '5000');
      await settled(stocktake);
    },
    async () => {
      // Both calls count as arrived. The tea must then be corrected from 2 to 9, and the paper
      // stay at 4: sent again it would be 8.
      arrived(TEA!, '2');
      arrived(PAPER!, '4');
      const stocktake = await openStocktake();
      await stocktake.scans.waitUntilSent();
      const { scans, productsToConfirm } = stocktake;
      const odd = scans.failedCodes.map(one => [one.entry.miktar, scans.retryableCodes.includes(one)]);
      for (const one of productsToConfirm.get()) stocktake.countConfirmedProduct(one);
      await scans.waitUntilSent();
      return [odd, readsOf(stocktake), counted(TEA!, PAPER!, SHAMPOO!, GLUE!)];
    },
    [
      [['5000', false]],
      [
        'Şampuan 30 ml · 7 · Koli · OTL-064',
        'Yapıştırıcı Stick · 5 · Adet · KRT-013',
        'Çay 500 gr · 9 · Adet · GDA-019',
        'Fotokopi Kağıdı A4 · 4 · Adet · KRT-010',
      ],
      [
        [TEA, 9],
        [PAPER, 4],
        [SHAMPOO, 84],
        [GLUE, 5],
      ],
    ],
  ],
  [
    'codes of a stocktake without an answer and refused, where others count, too',
    async () => {
      const stocktake = await openStocktake(async (name, args) => {
        if (name !== ADD) return scanTransport.send(name, args);
        // While the call is on its way a colleague counts 5 of the same tea. The call itself isn't
        // passed on and ends as 'unknown', so more tea on the slip is no proof that these 2
        // arrived.
        arrived(TEA!, '5', colleague);
        return { state: 'unknown' };
      });
      stocktake.scans.add('multi_barcode', { no: stock(TEA!).barkodu, miktar: '2' });
      await stocktake.scans.waitUntilSent();
      // Set after the tea is through, so that it hits the reading of the scales' label. Unlike the
      // tea, this code is known not to be counted.
      demoCompany.addFault({ kind: 'refused', method: methods.barkodOku });
      stocktake.scans.add('multi_barcode', { no: WEIGHED, miktar: '4', listed: true });
      await stocktake.scans.waitUntilSent();
      await settled(stocktake);
    },
    async () => {
      arrived(TEA!, '2', colleague);
      const stocktake = await openStocktake();
      const [unsure, refused] = stocktake.scans.failedCodes;
      const isKnown = await stocktake.codeCounter.resolveUnansweredCode(unsure!);
      const found = await stocktake.codeCounter.fetchCountedText(unsure!);
      // Sends the refused label again but not the tea: the tea stays at 2, and 4 × 1.25 kg of figs
      // make 5.
      stocktake.scans.retryAll();
      await stocktake.scans.waitUntilSent();
      return [
        isKnown,
        unsure!.text,
        unsure!.reason,
        found,
        refused!.text,
        refused!.reason,
        counted(TEA!, FIGS!),
      ];
    },
    [
      // As somebody else counts on the same slip, only the user can say whose tea it is.
      false,
      'Çay 500 gr × 2',
      'Sunucudan yanıt gelmedi. Sayıma eklenip eklenmediği bilinmiyor.',
      'Çay 500 gr: bu fişte bu koddan önce 0, şu an 2 sayılmış.',
      `${WEIGHED} × 4`,
      'Kayıt reddedildi.',
      [
        [TEA, 2],
        // Four labels of 1.25 kg.
        [FIGS, 5],
      ],
    ],
  ],
  [
    'goods of a stocktake that wait for their lot, and others that are being collected and picked',
    async () => {
      const stocktake = await openStocktake();
      stocktake.scans.add('multi_barcode', { no: stock(CHEESE!).barkodu, miktar: '6' });
      await stocktake.scans.waitUntilSent();
      // Collected codes and picked products haven't been handed to `scans` yet. They are two lists
      // of their own that the draft has to hold besides the cheese that waits for its lot.
      stocktake.collectedCodes.set([{ no: stock(TEA!).barkodu, miktar: '3' }]);
      stocktake.pickedProducts.set([
        { ...stock(PAPER!), selectedMiktar: '8', selectedBirim: stock(PAPER!).anabirimkey },
      ]);
      await settled(stocktake);
    },
    async () => {
      const stocktake = await openStocktake();
      // The request for a lot survives with its `barcode` and `by`, and the new code carries both,
      // so that the number is joined to the 6 cheeses scanned before.
      const { by, barcode } = stocktake.expectedNumbers.requested.get()!;
      stocktake.scans.add('multi_serial', {
        no: 'PEY-3',
        turu: by,
        barcode,
      });
      for (const { no, miktar } of stocktake.collectedCodes.get())
        stocktake.scans.add('multi_barcode', { no, miktar });
      stocktake.countPickedProducts(stocktake.pickedProducts.get());
      await stocktake.scans.waitUntilSent();
      return [stocktake.scans.codes.get(), counted(CHEESE!, TEA!, PAPER!)];
    },
    [
      [],
      [
        [CHEESE, 6],
        [TEA, 3],
        [PAPER, 8],
      ],
    ],
  ],
];

// ---- shelves ---------------------------------------------------------------------------------------

const FIRST = 7001;
const BOOK = methods.rafYeriFisiGuncelle;
const OPERATIONS = 'scf_rafyeri_fisi_islemler_listele';

/**
 * Replaces keys at any depth, looking them up as text, so 7001n and '7001' both match; what isn't
 * in the map stays as it is. Each value is compared, not just those that are keys, so a case
 * mustn't enter an amount like 7001. The 7000 used below is just outside.
 */
const swap = (value: any, keys: ReadonlyMap<string, unknown>): any => {
  if (Array.isArray(value)) return value.map(one => swap(one, keys));
  if (value && typeof value === 'object')
    return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, swap(one, keys)]));
  return keys.get(String(value)) ?? value;
};

/**
 * A shelf slip that was just begun. What is new on the server has another key with each thing that the demo company gets: on
 * the device the slip is number 7001, and what is booked on it 7002, 7003 …
 */
function shelfSlip(turu: string, document?: Row) {
  const [shelf, other] = demoCompany.fetchResult('scf_rafyeri_listele', { limit: 2 }) as [Row, Row];
  const kart = {
    fisno: 'RF77',
    tarih: '2026-12-15',
    saat: '08:00',
    turu,
    belgeturu: document ? shelfSlipSources.IRS : shelfSlipSources.none,
    surec: shelfSlipStates.open,
    _key_scf_belgeler: document ? [document._key] : [],
    _key_sis_depo: shelf._key_sis_depo,
    aciklama: '',
  };
  // One map for each direction: `here` turns the server's keys into the device's numbers, `server`
  // turns them back.
  const [here, server] = [new Map<string, unknown>(), new Map<string, unknown>()];
  const name = (key: unknown) => {
    // Numbers follow the order of naming: 7001 for the slip, 7002 for the first booking. Both
    // halves therefore have to book in the same order, or a stored draft would point to another
    // operation.
    const own = BigInt(FIRST + here.size);
    here.set(String(key), own);
    server.set(String(own), key);
  };
  name((demoCompany.callServer('scf_rafyeri_fisi_ekle', { kart }) as any).reply.key);
  const send = async (method: string, args: Row): Promise<CallOutcome> => {
    const answer: any = await scanTransport.send(method, swap(args, server));
    // The new key has to be named before the answer is swapped, or the device would be given the
    // server's own key. A booking that wasn't done uses up no number.
    if (method === BOOK && answer.state === 'done') name(answer.reply.key);
    return swap(answer, here);
  };
  const work = async (by = send) => {
    const company = { decimals: 2, proposesLotQuantity: true };
    const open = new MovementRecorder({ ...kart, _key: BigInt(FIRST) }, kart._key_scf_belgeler, company, {
      send: by,
      waitBeforeRetry: () => never,
    });
    await open.restoreDraft();
    return open;
  };
  /** Books goods on the server, which has forgotten what the earlier release sent. */
  const arrived = async (code: string, miktar: string) => {
    const { _key, anabirimkey, barkodu } = stock(code);
    const goods = { _key_scf_stokkart: _key, _key_scf_stokkart_birimleri: anabirimkey, serilot: barkodu };
    const at = { _key: BigInt(FIRST), _key_scf_rafyeri: shelf._key, belgeturu: kart.belgeturu, fistur: turu };
    await send(BOOK, { kart: { ...at, ...goods, miktar, takip: 'B' } });
  };
  const booked = (): string[] => {
    const rows: Row[] = demoCompany.fetchResult(OPERATIONS, { params: { __firma: 1, __donem: 2 } });
    // The rows come from the server directly, without `swap`, so the slip has to be found by the
    // server's key and not by 7001.
    return rows
      .filter(row => String(row._key_scf_rafyeri_fisi) === String(server.get(`${FIRST}`)))
      .map(row => [row.stokkartkodu, Number(row.miktar), row.rafyerikodu].join(' · '));
  };
  return { shelf: shelf.kod, other: other.kod, work, send, arrived, booked };
}
const read = async (recorder: MovementRecorder, ...codes: string[]) => {
  for (const no of codes) recorder.scans.add('barkod', { no });
  await recorder.scans.waitUntilSent();
  // A scan can complete a movement, which is then booked on its own; `waitUntilSent` covers the
  // codes, this the booking.
  await recorder.sender.ongoingAdd;
};

/** Returns a dispatch note, and a line of it whose goods have to be put on a shelf. */
function note(): { document: Row; line: Row } {
  const [shelf] = demoCompany.fetchResult('scf_rafyeri_listele', { limit: 1 });
  const slip = {
    turu: shelfSlipKinds.entry,
    belgeturu: shelfSlipSources.IRS,
    _key_sis_depo: shelf._key_sis_depo,
  };
  const documents: Row[] = demoCompany.fetchResult('scf_irsaliye_listele', {
    ...createDocumentSearch(slip as SlipHeader),
    limit: 50,
  });
  const linesOf = ({ _key }: Row): Row[] =>
    demoCompany.fetchResult('scf_rafyeri_fisi_belge_kalemleri_listele', {
      params: { belgeKeys: [_key] },
      limit: 50,
    });
  const all = documents.flatMap(document => linesOf(document).map(line => ({ document, line })));
  // Takes the first line tracked as 'B' with more than 3 left. Both halves search again and need
  // the same line, which holds as long as the demo company starts with the same data.
  return all.find(({ line }) => line.takip === 'B' && Number(line.kalanmiktar) > 3)!;
}

const shelves: ReleaseCase[] = [
  [
    'goods in hand on their way from shelf to shelf',
    async () => {
      const { shelf, other, work } = shelfSlip(shelfSlipKinds.transfer);
      const open = await work();
      await read(open, stock(TEA!).barkodu, shelf, other);
      // The goods are still in hand: no booking has been made, so the tea, its shelf and the 3 are
      // held by the draft alone.
      open.typedQuantity.setLastQuantity('3');
      await settled(open);
    },
    async () => {
      const { other, work, booked } = shelfSlip(shelfSlipKinds.transfer);
      const open = await work();
      const { amount } = open.input.pendingMovement.get()!;
      const refused = open.input.setShelf({ _key: 9n, kod: 'X' }, 'shelf');
      open.typedQuantity.setLastQuantity('4');
      // The typed 4 has to be taken over before the next scan books the goods; the expected line
      // shows 4 and no longer 3.
      await waitForNumberAnswer();
      await read(open, other);
      return [amount, refused, booked(), readsOf(open)];
    },
    [
      '3',
      'Bu stok seçilen rafta yok: X',
      ['GDA-019 · 4 · A-01-01 > A-01-02'],
      ['Çay 500 gr · 4 · Adet · A-01-01 > A-01-02'],
    ],
  ],
  [
    'goods of a dispatch note in hand',
    async () => {
      const { document, line } = note();
      const { shelf, work } = shelfSlip(shelfSlipKinds.entry, document);
      const open = await work();
      await read(open, shelf, stock(line.stokkartkodu).barkodu);
      await settled(open);
    },
    async () => {
      const { document, line } = note();
      const { shelf, work, booked } = shelfSlip(shelfSlipKinds.entry, document);
      const open = await work();
      // The first scan proposed all 4 that were still due. A second scan of the same goods after
      // the restart makes it 2, the number of scans, and 2 are booked.
      const { amount } = open.input.pendingMovement.get()!;
      // Goods that are scanned one by one count as so many, not as all that have come.
      await read(open, stock(line.stokkartkodu).barkodu);
      await open.input.switchToLine(line._key_kalem);
      await read(open, shelf, shelf);
      return [Number(amount), booked()];
    },
    [4, ['HRD-046 · 2 · A-01-01']],
  ],
  [
    'far more goods than usual, before their user has said that it is right',
    async () => {
      const { shelf, work } = shelfSlip(shelfSlipKinds.entry);
      const open = await work();
      await read(open, stock(TEA!).barkodu, shelf);
      open.input.setQuantity('7000');
      // So many goods aren't booked at once; this first call leaves a question. The draft has to
      // remember that it was asked, so that the same call in the second half counts as the answer.
      await open.sender.addMovement({ isByUser: true });
      await settled(open);
    },
    async () => {
      const { work, booked } = shelfSlip(shelfSlipKinds.entry);
      const open = await work();
      await open.sender.addMovement({ isByUser: true });
      return booked();
    },
    ['GDA-019 · 7000 · A-01-01'],
  ],
  [
    'goods that were being booked on a shelf, and a correction',
    async () => {
      const { shelf, work, send } = shelfSlip(shelfSlipKinds.entry);
      const { send: dies, reached } = killedAt(BOOK);
      let isKilled = false;
      // Nothing but the booking dies, and not before `isKilled` is set. Reading the paper's
      // barcode must still work, as it comes after that.
      const open = await work((name, args) => (isKilled && name === BOOK ? dies : send)(name, args));
      await read(open, stock(TEA!).barkodu, shelf);
      open.input.setQuantity('5');
      await open.sender.addMovement();
      isKilled = true;
      await read(open, stock(PAPER!).barkodu, shelf);
      open.input.setQuantity('6');
      void open.sender.addMovement();
      await reached;
      // This and the glue wait behind the booking that hangs: the tea is to go from 5 to 8, and
      // the glue is still to be read.
      open.scans.correctQuantity(open.scans.log.get()[0]!, '8');
      open.scans.add('barkod', { no: stock(GLUE!).barkodu, miktar: '2' });
      await settled(open);
    },
    async () => {
      const { work, arrived, booked } = shelfSlip(shelfSlipKinds.entry);
      // First tea, then paper, as in the first half, so that they get 7002 and 7003 again and the
      // waiting correction hits the tea.
      await arrived(TEA!, '5');
      await arrived(PAPER!, '6');
      const open = await work();
      // The glue was scanned last, so once it is in hand, the paper has been settled and the tea
      // corrected. The paper stays at 6 and isn't booked twice.
      await open.input.pendingMovement.until(now => now?.name === stock(GLUE!).aciklama);
      return [open.input.pendingMovement.get()!.amount, open.input.problem.get(), booked(), readsOf(open)];
    },
    [
      '2',
      undefined,
      ['GDA-019 · 8 · A-01-01', 'KRT-010 · 6 · A-01-01'],
      ['Çay 500 gr · 8 · Adet · A-01-01', 'Fotokopi Kağıdı A4 · 6 · Adet · A-01-01'],
    ],
  ],
  [
    'an operation that was being corrected',
    async () => {
      const { shelf, work, send } = shelfSlip(shelfSlipKinds.entry);
      let die = () => {};
      const reached = new Promise<void>(resolve => {
        die = resolve;
      });
      const open = await work(async (name, args) => {
        // A correction takes the booked operation back with `islemsil` before it books the new
        // amount. It hangs at this step, with the tea still booked as 5 on the server.
        if (args.islem !== 'islemsil') return send(name, args);
        die();
        return never;
      });
      await read(open, stock(TEA!).barkodu, shelf);
      open.input.setQuantity('5');
      await open.sender.addMovement();
      const [tea] = open.scans.log.get();
      open.scans.correctQuantity(tea!, '8');
      await reached;
      // Corrects once more while the correction to 8 is under way, so the draft holds two amounts
      // for the same goods.
      open.scans.correctQuantity(tea!, '9');
      await settled(open);
    },
    async () => {
      const { work, arrived, booked } = shelfSlip(shelfSlipKinds.entry);
      await arrived(TEA!, '5');
      const open = await work();
      // The interrupted correction comes first: 8 is in hand and is booked by `addMovement`. After
      // that the waiting one makes it 9, and no code is left.
      const { amount } = open.input.pendingMovement.get()!;
      await open.sender.addMovement();
      await open.scans.waitUntilSent();
      await open.sender.ongoingAdd;
      return [amount, booked(), open.scans.codes.get(), readsOf(open)];
    },
    ['8', ['GDA-019 · 9 · A-01-01'], [], ['Çay 500 gr · 9 · Adet · A-01-01']],
  ],
];

// ---- slips and orders that are sent ----------------------------------------------------------------

const newSlip = () => ({
  turu: shelfSlipKinds.transfer,
  belgeturu: shelfSlipSources.none,
  _key_sis_depo: demoCompany.fetchResult(methods.rafYeriTakipliDepolar)[0][0],
});
/**
 * Returns the text that `startSlip` ends with or, if it gives none, the slip's number. A plain
 * 'RF78' would mean that the new slip was started.
 */
async function startSlip(fisno: string): Promise<string> {
  const open = new OpenShelfSlip({ mod: 'New', data: { turu: shelfSlipKinds.transfer } });
  open.changeHeader({ ...newSlip(), fisno });
  return (await open.startSlip()) ?? open.header.get().fisno;
}

async function completion() {
  const app = createTestServices({
    server: (method, args) => demoCompany.callServer(method, args),
  }) as ReturnType<typeof createTestServices>;
  const { _key } = demoCompany.findRow('ure_is_emri', 'isemrikodu', 'IE-003');
  const open = new OpenCompletion(
    'ISEMRI',
    _key,
    app,
    async () => true,
    () => {},
  );
  await open.load();
  return { open, io: app };
}
const made = ({ lines }: OpenCompletion) =>
  lines.values.map(one => [one.stokkodu, Number(one.miktar_gercek)]);

const sent: ReleaseCase[] = [
  [
    'a shelf slip without an answer',
    async () => {
      demoCompany.addFault({ kind: 'silent', method: methods.rafYeriFisiEkle });
      await startSlip('RF77');
    },
    async () => {
      const kart = {
        ...newSlip(),
        fisno: 'RF77',
        tarih: '2026-12-15',
        saat: '08:00:00',
        _key_scf_belgeler: [],
      };
      demoCompany.callServer(methods.rafYeriFisiEkle, {
        kart: { ...kart, aciklama: '', surec: shelfSlipStates.open },
      });
      // `args` comes last, so a period that the caller names wins over the current one. That lets
      // the search reach into period 2 while the device is in period 3.
      jest
        .spyOn(webservice, 'call')
        .mockImplementation(
          async (method, args) =>
            demoCompany.callServer(method, { donem_kodu: data.donem_kodu, ...args }) as any,
        );
      // By now the next year has begun, with a new accounting period.
      data.donem_kodu = 3;
      data.donemler = [{ donemkodu: 2, baslangictarihi: '2026-01-01', bitistarihi: '2026-12-31' }] as any;
      // Asks for RF78 but has to hear of RF77 first: the earlier slip is found in the period of
      // 2026, and its text is returned instead of a new number.
      return startSlip('RF78');
    },
    expect.stringMatching(/^RF77 numaralı fiş .*2026.* döneminde başlatılmış/),
  ],
  [
    'a work order that is being completed',
    async () => {
      const { open } = await completion();
      const [first, second, third] = open.lines.shown.get();
      open.lines.changeValue(first!.id, 'miktar_gercek', '12');
      open.lines.removeLine(second!.id);
      // A `_key` of 0 makes this copy of the third line a new one. The same product is then there
      // twice, with 120 and with 3.
      open.lines.addLine({ ...third!.values, _key: 0, miktar_gercek: '3', anamiktar_gercek: '3' });
      open.usage.set({ at: { tarih: '2026-12-14', saat: '16:45' }, uretimfisiolustur: true });
      const { _key, _key_kalemturu } = demoCompany.fetchResult('scf_lot_listele', { limit: 1 })[0];
      open.serials.set([{ _key, _key_scf_stokkart: _key_kalemturu, numarasi: 'PEY-3', miktar: '2' }]);
      await settled(open);
    },
    async () => {
      const { _key } = demoCompany.findRow('ure_is_emri', 'isemrikodu', 'IE-003');
      const kart = { _key_ure_is_emri: _key, turu: '1', miktar: '5', hareketkodu: 'OH9' };
      // Recorded after the draft was written, so the first `complete()` must stop and tell the
      // news; `problem` is read before the second one, which goes on.
      demoCompany.callServer('ure_is_emri_operator_hareket_ekle', { kart });
      const { open, io: app } = await completion();
      const numbers = open.serials.get().map(({ numarasi, miktar }) => [numarasi, miktar]);
      const found = [...app.questionTexts, made(open), numbers];
      // Materials whose quantity nobody has entered follow from the quantity that was produced.
      open.lines.changeValue(open.lines.shown.get()[0]!.id, 'miktar_gercek', '6');
      // Each piece needs 5 of KRT-004 and 1 of KRT-007, so 6 pieces give 30 and 6. The 3 entered
      // by hand stay.
      open.lines.scaleToProduced();
      await open.complete();
      const news = open.problem.get();
      await open.complete();
      const sentBy = (method: string) => app.calls.find(one => one.method === method)?.args.kart;
      const done = sentBy('ure_is_emri_durum_degistir');
      // The line removed before the restart has to be sent as deleted, so the draft must hold more
      // than the lines that are still shown.
      const gone = sentBy('ure_uretim_is_emri_tamamla')._delKalemler.length;
      return [...found, news, made(open), gone, done.tarih_sarf, done.saat_sarf, done['fire.urg']];
    },
    [
      'Kaydedilmemiş veriler getirilsin mi?\nIE-003\nVazgeçerseniz silinir.',
      [
        ['MML-OFIS', 12],
        ['KRT-004', 120],
        ['KRT-007', 24],
        ['KRT-004', 3],
      ],
      [['PEY-3', '2']],
      // An operator has recorded more since the draft.
      expect.stringContaining('Ofis Başlangıç Seti: 29 Adet'),
      [
        ['MML-OFIS', 6],
        ['KRT-004', 30],
        ['KRT-007', 6],
        ['KRT-004', 3],
      ],
      1,
      '2026-12-14',
      '16:45',
      't',
    ],
  ],
  [
    'the moment at which an operator has come to his shift',
    () => arrivals.add('102'),
    () => arrivals.load('102'),
    [expect.objectContaining({ tarih: '2026-12-15', saat: '08:00' })],
  ],
];

testReleases([...stocktakes, ...shelves, ...sent]);
