import { methods, shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { Big, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { type CallOutcome, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import type { CollectedCode } from '@/framework/barcode/collectedCode';
import { BehindCodesHabit, type LastCode, NextQuantity } from '@/framework/barcode/numberOwner';
import { BARCODE_MODE, DEFAULT_MODES, type ScanMode } from '@/framework/barcode/scanModes';
import { ScanQueue } from '@/framework/barcode/scanQueue';
import { createRandom, type Random } from '../demo-server/random.ts';
import { createDemoCompany } from '../demo-server/testing.ts';
import { OpenDocument } from './documents/form/openDocument';
import { QuantityOfLastCode, withEnteredQuantity } from './documents/scan/codeCollection';
import { OpenLabels } from './labels/openLabels';
import { PendingOrder } from './restaurant/order/pendingOrder';
import { fetchRestaurantData, preloadParts } from './restaurant/shared/restaurantData';
import { OpenShelfSlip } from './shelves/slips/openShelfSlip';
import type { SlipDocument } from './shelves/slips/slipDocuments';
import type { PickedProduct } from './warehouse/stocktakes/countingRequests';
import { OpenStocktake } from './warehouse/stocktakes/openStocktake';
import { countManyCodes } from './warehouse/stocktakes/ScanTab';

/** The places at which the picker of `picker.test.tsx` works, with their goods, in the demo company. */

/** Goods by their codes, which are scanned one after the other: the product's and, if it has any, those of its lot and shelf. */
export type Goods = readonly [product: string, ...others: string[]];

/** A place that takes scanned codes, and what it has made of them. */
export interface Place {
  readonly scans: ScanQueue<any>;
  /**
   * Lets the server answer that the place is open. Until then it takes codes that are scanned fast, and afterwards it has another
   * code field.
   */
  finishOpening?: () => Promise<void>;
  /** Takes the numbers that are typed for the last code. */
  readonly last: LastCode;
  /** The quantity for the next code, if that isn't in the queue. */
  next?: NextQuantity;
  /** The next code's quantity stays for all further codes. */
  keepsQuantity?: boolean;
  /** The lot of the last code is due. */
  readonly isLastInHand?: boolean;
  /** How codes are read, unless he chooses another mode. It can change with what was scanned. */
  readonly mode: ScanMode;
  /** Another mode that he can choose and leave again. */
  otherMode?: ScanMode;
  /** The mode for shelves, which he can choose. */
  shelfMode?: ScanMode;
  /** The mode for lots, if he has to choose it. */
  lotMode?: ScanMode;
  /** Takes a code, in places that don't put it into the queue. */
  take?: (code: string, quantity: string) => void;
  /** Goods without a quantity are all that is left of their document's line, so they come only once. */
  takesAll?: boolean;
  /** Adds a product that he has picked from a list. */
  pick?: (code: string, quantity: string) => unknown;
  /** Presses the button that finishes the goods scanned last. */
  confirm?: () => void;
  /** Returns how many goods wait for that button. */
  countWaitingGoods?: () => number;
  /** Presses the button that does the same as the last code of the goods, their shelf scanned once more. */
  addByButton?: () => void;
  /** Goods can be counted as 0. */
  canBeNone?: boolean;
  /** Opens the page for many serials, and adds what he has collected there. */
  collectSerials?: () => unknown;
  /** Confirms an unusual quantity, in places that don't ask about it in the queue. */
  agree?: () => void;
  /** Sets the last code's quantity, in places where that isn't in the scan log. */
  setQuantity?: (quantity: string) => void;
  /** Returns the recorded quantity of each item. */
  read: () => Promise<Map<string, string>> | Map<string, string>;
}

export const SHELVED: ScanMode = { ...BARCODE_MODE, codeKind: 'barkod', quantity: 'typed' };
const SHELF: ScanMode = { ...BARCODE_MODE, codeKind: 'raf', quantity: 'typed' };
const SERIAL: ScanMode = DEFAULT_MODES.find(({ turu }) => turu === 'S')!;
export const LOT: ScanMode = DEFAULT_MODES.find(({ turu }) => turu === 'L')!;
// The demo company begins on the day of the tests.
jest.useFakeTimers();
export const demo = createDemoCompany();
const cards: (PickedProduct & { barkodu: string })[] = demo.fetchResult('scf_stokkart_listele', {
  limit: 200,
});
const cardOf = (code: string) => cards.find(({ barkodu }) => String(barkodu) === code);
/** Returns what the app can call the product with this code: its name, and its product code. */
export const namesOf = (code: string): readonly (string | undefined)[] => {
  const [row] = demo.fetchResult(methods.barkodOku, { barkodtipi: 'BARKOD', barkodlist: [code] });
  return [row?.stokkart?.aciklama, row?.stokkart?.stokkartkodu];
};
const barcodes = (count: number): string[] =>
  cards
    .filter((card: any) => card.barkodu && card.takip === '-' && !Number(card.ozelliksayisi))
    .slice(0, count)
    .map(card => String(card.barkodu));
/** The label of a bag of 2 kg. */
export const BAG = '2700042020001';
export const CHEESE = String(demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-LOT').barkodu);
export const LOTS = ['PEY-3', 'PEY-4', '240115', '240116'];
/** Codes of all kinds: shop codes, some without a check digit, boxes, a company's own of 3 to 6 characters, lots. */
const ANY = [
  '8690123456785',
  '96385074',
  '8690123456',
  '18690123456782',
  '510317',
  '10042',
  'K42',
  '240115',
  '207',
];
/** Codes that nobody knows. */
export const UNKNOWN = ['8699999999991', 'X7731', '8699999'];

const sumOf = (rows: readonly any[], name: string, many: string) => {
  const all = new Map<string, string>();
  for (const row of rows)
    all.set(row[name], toBigOrZero(all.get(row[name])).plus(toBigOrZero(row[many])).toFixed());
  return all;
};

/** Returns the answer after a random time, mostly within a second. */
export let die: Random;
const late = <T>(answer: () => T): Promise<T> =>
  new Promise(resolve =>
    setTimeout(() => resolve(answer()), die.integerBelow(die.chance(0.05) ? 3000 : 1200)),
  );

/** `isQuick`: barcodes are counted at once ("Hızlı Say"). */
async function openStocktake({ isQuick = true } = {}) {
  const slip = demo.findRow('scf_sayimfisi', 'fisno', 'SY000002');
  const stocktake = new OpenStocktake(slip as any);
  await Promise.all([stocktake.load(), stocktake.restoreDraft()]);
  const { scans, expectedNumbers } = stocktake;
  const listOf = (table: string, field: string, value: unknown) =>
    demo.fetchResult(`${table}_listele`, { filters: [{ field, operator: '=', value }], limit: 500 });
  const place: Place = {
    scans,
    get last() {
      return isQuick ? scans : stocktake.newestProductQuantity;
    },
    get isLastInHand() {
      return !!expectedNumbers.requested.get();
    },
    // It asks for a lot by itself.
    get mode() {
      const { barcode } = expectedNumbers.requested.get() ?? {};
      const entryFields = { barcode, quick: isQuick };
      return barcode ? { ...LOT, entryFields } : { ...BARCODE_MODE, entryFields };
    },
    otherMode: isQuick ? SERIAL : undefined,
    canBeNone: true,
    pick(code, selectedMiktar) {
      const card = cardOf(code)!;
      scans.useNextQuantity();
      stocktake.countPickedProducts([{ ...card, selectedMiktar, selectedBirim: card.anabirimkey }]);
    },
    read() {
      const lines = listOf('scf_sayimfisi_kalemi', '_key_scf_sayimfisi', slip._key);
      const lots = lines.flatMap((line: any) =>
        listOf('scf_sayimfisi_kalemi_serilot', '_key_scf_sayimfisi_kalemi', line._key),
      );
      return new Map([...sumOf(lines, 'stokkodu', 'sayimmiktari'), ...sumOf(lots, 'numarasi', 'miktar')]);
    },
  };
  return { stocktake, place };
}

const shelfGoods = [...barcodes(7), BAG];
/** What stands on the label of shelf A-01-01. */
let shelfLabel = 'A-01-01';
const SHELF_A = 'A-01-01';
const SHELF_B = 'B-01-01';
/** The server answers only then that it has stored a new shelf slip. */
let slipAnswer: Promise<void> | undefined;

/** Puts plenty of these goods onto shelf A-01-01. */
function fillShelf(goods: readonly Goods[]): void {
  const [[_key_sis_depo]] = demo.fetchResult(methods.rafYeriTakipliDepolar);
  const { _key: _key_scf_rafyeri } = demo.findRow('scf_rafyeri', 'kod', SHELF_A);
  const head = { fisno: 'R0', turu: shelfSlipKinds.entry, belgeturu: shelfSlipSources.none, _key_sis_depo };
  const { _key } = demo.fetchResult(methods.rafYeriFisiEkle, { kart: head });
  for (const [code, serilot] of goods) {
    const [product] = demo.fetchResult(methods.rafYeriFisiIslem, { islem: 'barkodokutuldu', barkod: code });
    const kart = { _key, _key_scf_rafyeri, _key_scf_stokkart: product._key, serilot, miktar: '100000' };
    demo.fetchResult(methods.rafYeriFisiGuncelle, { kart });
  }
  demo.fetchResult(methods.rafYeriFisiIslem, { islem: 'fisikapat', _key });
}

/** Stores an order for 1000 of each of these goods, and returns its row. */
function storeDocument(goods: readonly Goods[]) {
  const { _key: tsifm_key } = demo.fetchResult(methods.tsifmGetir, { key: 0, sifType: 'SIP', sifTur: '2' });
  const _key_scf_carikart = demo.findRow('scf_carikart', 'carikartkodu', '120.002')._key;
  demo.fetchResult(methods.tsifmDegistir, {
    tsifm_key,
    veri_key: '_key_scf_carikart',
    deger: _key_scf_carikart,
  });
  const barkod_seri_bilgisi = [...new Set(goods.map(([no]) => no))].map(no => ({ no, miktar: '1000' }));
  const scanned = { tsifm_key, islem_tipi: 'multi_barcode', barkod_seri_bilgisi, kalem_index: null };
  demo.fetchResult(methods.tsifmBarkodIslem, scanned);
  const { _key } = demo.fetchResult(methods.tsifmIslem, { tsifm_key, islem_tipi: 'tsifm_save', params: '' });
  return demo.findRow('scf_siparis', '_key', _key);
}

/** `turu`: one of `shelfSlipKinds`. `hasDocument`: the goods are fetched for an order. */
async function openShelfSlip(turu: string, { shelf = SHELF_A, hasDocument = false } = {}): Promise<Place> {
  shelfLabel = shelf;
  const goods = [...shelfGoods.map(alone), ...LOTS.map(ofLot)];
  if (turu !== shelfSlipKinds.entry) fillShelf(goods);
  const slip = new OpenShelfSlip({ mod: 'New', data: { turu } });
  await slip.load();
  slip.changeHeader({ fisno: 'R1', belgeturu: hasDocument ? shelfSlipSources.SIP : shelfSlipSources.none });
  if (hasDocument) await slip.addPickedDocument(storeDocument(goods) as SlipDocument);
  let answer = () => {};
  slipAnswer = new Promise(resolve => (answer = resolve));
  const starting = slip.startSlip();
  const finishOpening = async () => {
    answer();
    const problem = await starting;
    if (problem) throw new Error(problem);
  };
  // Before that a shelf's number would be a quantity.
  if (shelf !== SHELF_A) await finishOpening();
  const read = async () => {
    await slip.recorder.get()!.sender.ongoingAdd;
    const params = {
      __firma: 1,
      __donem: 2,
      __where: [['_key_scf_rafyeri_fisi', '=', slip.header.get()._key]],
    };
    const movements = demo.fetchResult('scf_rafyeri_fisi_islemler_listele', { params, limit: 500 });
    const named = movements.map((row: any) => ({ ...row, name: `${row.stokkartkodu}, ${row.rafyerikodu}` }));
    const lots = demo
      .fetchResult('scf_rafyeri_fisi_islemler_serilot_listele', { limit: 500 })
      .filter((lot: any) => movements.some(({ _key }: any) => _key === lot._key_scf_rafyeri_fisi_kalemi));
    return new Map([...sumOf(named, 'name', 'miktar'), ...sumOf(lots, 'numarasi', 'miktar')]);
  };
  const agree = () => {
    const { input, sender } = slip.recorder.get() ?? {};
    if (input?.pendingMovement.get()?.isOdd) void sender!.addMovement({ isByUser: true });
  };
  const pick = async (code: string) => {
    const recorder = slip.recorder.get()!;
    const belgeKeys = recorder.documentKeys;
    const lines = demo.fetchResult('scf_rafyeri_fisi_belge_kalemleri_listele', { params: { belgeKeys } });
    const [name] = namesOf(code);
    await recorder.pickLine(
      lines.find((line: any) => line.stokkartaciklama === name),
      async () => false,
    );
  };
  return {
    finishOpening,
    get scans() {
      return slip.recorder.get()?.scans ?? slip.earlyCodes;
    },
    get last() {
      return slip.recorder.get()?.typedQuantity ?? slip.earlyQuantity;
    },
    mode: SHELVED,
    shelfMode: SHELF,
    agree,
    addByButton: () => slip.recorder.get()!.addByButton(),
    setQuantity: quantity => slip.recorder.get()!.input.setQuantity(quantity),
    ...(hasDocument && { pick, takesAll: true }),
    read,
  };
}
/** The shelf is scanned twice, as its second scan books the goods. */
const onShelf = (shelf: string) => (goods: Goods) => [...goods, shelf, shelf] as const;
const toShelfB = (goods: Goods) => [...goods, SHELF_A, SHELF_B, SHELF_B] as const;

const alone = (code: string): Goods => [code];
const ofLot = (lot: string): Goods => [CHEESE, lot];

interface PlaceKind {
  goods: () => Goods[];
  /** Goods that are counted by lots. */
  lots?: () => Goods[];
  /** The quantity stands before the code on the screen, so that everybody enters it first. */
  isQuantityFirst?: boolean;
  open: () => Promise<Place>;
}

export const places: Record<string, PlaceKind> = {
  'any codes': {
    goods: () => ANY.map(alone),
    async open() {
      const all = new Map<string, Big>();
      const add = (no: string, many: Big) => all.set(no, (all.get(no) ?? new Big(0)).plus(many));
      const scans: ScanQueue = new ScanQueue((_, [entry]) =>
        late(() => {
          const { no = '', miktar = '1', corrects } = entry!;
          if (!corrects && !ANY.includes(no)) return 'Kod bulunamadı.';
          if (corrects) add(corrects.name, toBigOrZero(miktar).minus(toBigOrZero(corrects.amount)));
          else add(no, toBigOrZero(miktar));
          scans.writeLog(
            corrects ? { amount: miktar } : { name: no, code: no, amount: miktar, of: 1 },
            corrects?.id,
          );
          return true;
        }),
      );
      const read = () => new Map([...all].map(([no, many]) => [no, many.toFixed()]));
      const describeCode = async (code: string) => (ANY.includes(code) ? `Kod: ${code}` : '');
      return {
        scans,
        last: Object.assign(scans, { describeCode }),
        mode: BARCODE_MODE,
        otherMode: SERIAL,
        read,
      };
    },
  },
  documents: {
    goods: () => [...barcodes(7), BAG].map(alone),
    lots: () => LOTS.map(ofLot),
    async open() {
      const parameters = { sifType: 'IRS', sifTur: '1' };
      const document = new OpenDocument({ componentId: 'a', mod: 'New', parameters }, () => ({}));
      await document.load();
      const { scanQueue, session } = document;
      const read = () => {
        const lines = session.lines.map(line => ({ ...line, card: String(line._key_kalemturu?._key) }));
        const lots = lines.flatMap(({ m_seriler = [] }) => m_seriler);
        return new Map([...sumOf(lines, 'card', 'miktar'), ...sumOf(lots, 'numarasi', 'miktar')]);
      };
      return {
        scans: scanQueue,
        last: scanQueue,
        mode: BARCODE_MODE,
        otherMode: SERIAL,
        lotMode: LOT,
        pick(code, selectedMiktar) {
          scanQueue.useNextQuantity();
          return document.addSelectedRows([{ ...cardOf(code), selectedMiktar }]);
        },
        collectSerials() {
          const rows = [{ no: 'BO20261001', miktar: '1', turu: 'S' }];
          jest.spyOn(navigation, 'openScreen').mockResolvedValueOnce({ kind: 'multi_serial', rows });
          return document.bulkEntry.collectCodes('Toplu Seri', { type: 'Seri' });
        },
        read,
      };
    },
  },
  counts: {
    goods: () => [...barcodes(7), BAG].map(alone),
    lots: () => LOTS.map(ofLot),
    open: async () => (await openStocktake()).place,
  },
  'counts that are confirmed': {
    goods: () => [...barcodes(7), BAG].map(alone),
    lots: () => LOTS.map(ofLot),
    async open() {
      const { stocktake, place } = await openStocktake({ isQuick: false });
      const { read } = place;
      const confirm = () => {
        const [newest] = stocktake.productsToConfirm.get();
        if (newest) stocktake.countConfirmedProduct(newest);
      };
      return Object.assign(place, {
        confirm,
        countWaitingGoods: () => stocktake.productsToConfirm.get().length,
        setQuantity: (amount: string) =>
          stocktake.changeProductToConfirm(stocktake.productsToConfirm.get()[0]!, { amount }),
        async read() {
          while (stocktake.productsToConfirm.get().length) confirm();
          await settled(stocktake);
          return read();
        },
      });
    },
  },
  'counts of many codes': {
    goods: () => [...barcodes(7), BAG].map(alone),
    open: () => openManyCodes({ isQuick: false }),
  },
  'quick counts of many codes': {
    goods: () => [...barcodes(7), BAG].map(alone),
    isQuantityFirst: true,
    open: () => openManyCodes({ isQuick: true }),
  },
  'many lots': {
    goods: () => LOTS.map(alone),
    isQuantityFirst: true,
    async open() {
      const collected = new Observable<CollectedCode[]>([]);
      const last = new QuantityOfLastCode(collected);
      return {
        scans: new ScanQueue(async () => true),
        last,
        next: new NextQuantity(new BehindCodesHabit()),
        mode: LOT,
        take(no, quantity) {
          last.collect('Lot', quantity ? withEnteredQuantity({ no }, quantity) : { no });
        },
        read: () => new Map(collected.get().map(({ no, miktar = 'Kalan' }) => [no, miktar])),
      };
    },
  },
  shelves: {
    goods: () => shelfGoods.map(alone).map(onShelf(SHELF_A)),
    lots: () => LOTS.map(ofLot).map(onShelf(SHELF_A)),
    open: () => openShelfSlip(shelfSlipKinds.entry),
  },
  'shelves with numbers': {
    goods: () => shelfGoods.map(alone).map(onShelf('17')),
    lots: () => LOTS.map(ofLot).map(onShelf('17')),
    open: () => openShelfSlip(shelfSlipKinds.entry, { shelf: '17' }),
  },
  'shelves that goods leave': {
    goods: () => shelfGoods.map(alone).map(onShelf(SHELF_A)),
    lots: () => LOTS.map(ofLot).map(onShelf(SHELF_A)),
    open: () => openShelfSlip(shelfSlipKinds.exit),
  },
  'shelves that goods leave for a document': {
    goods: () => shelfGoods.map(alone).map(onShelf(SHELF_A)),
    lots: () => LOTS.map(ofLot).map(onShelf(SHELF_A)),
    open: () => openShelfSlip(shelfSlipKinds.exit, { hasDocument: true }),
  },
  'transfers from shelf to shelf': {
    goods: () => shelfGoods.map(alone).map(toShelfB),
    lots: () => LOTS.map(ofLot).map(toShelfB),
    open: () => openShelfSlip(shelfSlipKinds.transfer),
  },
  'a restaurant': {
    goods: () => [...barcodes(7), BAG].map(alone),
    async open() {
      const restaurantData = (await fetchRestaurantData(appServices))!;
      await preloadParts(restaurantData);
      const nobody = async () => undefined;
      const asks = {
        askForPrice: nobody,
        askForGuestCount: nobody,
        askWhichRecord: nobody,
        loadDraft: nobody,
        saveDraft: nobody,
      };
      const order = new PendingOrder(
        { restaurantData, hall: restaurantData.halls[0]!, kind: 'counter' },
        appServices,
        asks,
      );
      const read = () => sumOf(order.lines.get(), 'stokaciklamasi', 'miktar');
      return { scans: order.scans, last: order.scans, mode: { ...BARCODE_MODE, quantity: 'typed' }, read };
    },
  },
  labels: {
    goods: () => barcodes(1).map(alone),
    async open() {
      const open = new OpenLabels();
      const read = () => new Map([['labels', String(open.current.get()?.labels)]]);
      return { scans: open.scans, last: open.scans, mode: { ...BARCODE_MODE, quantity: 'typed' }, read };
    },
  },
};

/** Opens the page for many codes of a stocktake, which is counted when `read` is called. */
async function openManyCodes({ isQuick }: { isQuick: boolean }): Promise<Place> {
  const { stocktake, place } = await openStocktake({ isQuick });
  const last = new QuantityOfLastCode(stocktake.collectedCodes as Observable<CollectedCode[]>);
  return {
    scans: stocktake.scans,
    last,
    next: new NextQuantity(new BehindCodesHabit()),
    keepsQuantity: isQuick,
    mode: BARCODE_MODE,
    take(no, quantity) {
      const code = { no, miktar: '1' };
      last.collect('Barkod', quantity ? withEnteredQuantity(code, quantity) : code);
    },
    async read() {
      const rows = stocktake.collectedCodes.get().toReversed();
      jest.spyOn(navigation, 'openScreen').mockResolvedValue({ rows });
      await countManyCodes('a', stocktake, { needsConfirmation: false });
      await settled(stocktake);
      return place.read();
    },
  };
}

/** Waits until all codes are sent, and confirms the quantities that the queue asks about. */
export async function settled({ scans }: Pick<Place, 'scans'>): Promise<void> {
  await scans.waitUntilSent();
  const asked = scans.failedCodes.filter(({ asks }) => asks);
  for (const { id } of asked) scans.retry(id);
  if (asked.length) await settled({ scans });
}

/** Begins a day with these random numbers, on which the server takes its time. */
export function beginDay(seed: number): void {
  die = createRandom(seed);
  // All calls of the days before would be kept, and outgrow the memory.
  jest.clearAllMocks();
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args = {}) => {
    if (method === methods.rafYeriFisiEkle) await slipAnswer;
    return late(() => {
      const isShelf = args.islem === 'rafbarkod' && args.barkod === shelfLabel;
      return demo.callServer(method, isShelf ? { ...args, barkod: SHELF_A } : args) as CallOutcome<any>;
    });
  });
}
