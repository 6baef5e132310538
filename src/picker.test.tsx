import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { data } from '@/core/data';
import { methods, shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { Big, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { type CallOutcome, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { CodeInput } from '@/framework/barcode/codeInput';
import type { CollectedCode } from '@/framework/barcode/collectedCode';
import { BehindCodesHabit, type LastCode, NextQuantity } from '@/framework/barcode/numberOwner';
import { BARCODE_MODE, createScanEntry, DEFAULT_MODES, type ScanMode } from '@/framework/barcode/scanModes';
import { ScanQueue } from '@/framework/barcode/scanQueue';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { finishEditing, waitForNumberAnswer } from '@/ui/fields/editing';
import { createRandom, type Random } from '../demo-server/random.ts';
import { createDemoCompany } from '../demo-server/testing.ts';
import { OpenDocument } from './documents/form/openDocument';
import { QuantityOfLastCode, withEnteredQuantity } from './documents/scan/codeCollection';
import { OpenLabels } from './labels/openLabels';
import { PendingOrder } from './restaurant/order/pendingOrder';
import { fetchRestaurantData, preloadParts } from './restaurant/shared/restaurantData';
import { OpenShelfSlip } from './shelves/slips/openShelfSlip';
import type { PickedProduct } from './warehouse/stocktakes/countingRequests';
import { OpenStocktake } from './warehouse/stocktakes/openStocktake';
import { countManyCodes } from './warehouse/stocktakes/ScanTab';

/**
 * A picker's days, walked at random: he scans, and types on the scanner's own keys how many there are, while answers take their
 * time, questions stand there and the scanner is held up. Each number counts for the goods that it was typed for, whatever his
 * habits are, and whatever he has said about other numbers that day. `-t` chooses a habit or place.
 *
 * DAYS=300 walks more days, DAY=7 begins with that one. A day that fails prints its story.
 */

jest.mock('@/framework/drafts/deviceCipher');
jest.useFakeTimers();

/** How somebody works. */
interface Habits {
  /** He types each number before its code. */
  typesFirst: boolean;
  /** How many of his numbers he ends with the return key, from 0 to 1. */
  endsNumbers: number;
  /** How many codes he types by hand, as their label can't be read, from 0 to 1. */
  typesCodes: number;
  /** His scanner is so slow that its keys look like those of a hand. */
  hasSlowScanner: boolean;
  /** He chooses other kinds of codes in between. */
  changesModes: boolean;
  /** He types the next number before the goods in hand are on their shelf, from 0 to 1. */
  typesAhead: number;
  /** He also has goods that are counted by lots. */
  hasLots: boolean;
  /** How often something out of the ordinary happens with his goods, from 0 to 1: see `Incident`. */
  incidents: number;
}
const USUAL: Habits = {
  typesFirst: false,
  endsNumbers: 0.3,
  typesCodes: 0,
  hasSlowScanner: false,
  changesModes: false,
  typesAhead: 0,
  hasLots: false,
  incidents: 0,
};
const HABITS: Record<string, Partial<Habits>> = {
  'after the scan': {},
  'before the scan': { typesFirst: true },
  'after the scan, always with the return key': { endsNumbers: 1 },
  'before the scan, always with the return key': { typesFirst: true, endsNumbers: 1 },
  'after the scan, with some codes typed by hand': { typesCodes: 0.25 },
  'before the scan, with some codes typed by hand': { typesFirst: true, typesCodes: 0.25 },
  'after the scan, with a slow scanner': { hasSlowScanner: true },
  'before the scan, with a slow scanner': { typesFirst: true, hasSlowScanner: true },
  'after the scan, in changing modes': { changesModes: true },
  'before the scan, in changing modes': { typesFirst: true, changesModes: true },
  'before the scan, and before the goods in hand are on their shelf': { typesFirst: true, typesAhead: 0.3 },
};

/** Goods by their codes, which are scanned one after the other: the product's and, if it has any, those of its lot and shelf. */
type Goods = readonly [product: string, ...others: string[]];

/** A place that takes scanned codes, and what it has made of them. */
interface Place {
  scans: ScanQueue<any>;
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
  /** Adds a product that he has picked from a list. */
  pick?: (code: string, quantity: string) => unknown;
  /** Presses the button that finishes the goods scanned last. */
  confirm?: () => void;
  /** Confirms an unusual quantity, in places that don't ask about it in the queue. */
  agree?: () => void;
  /** Sets the last code's quantity, in places where that isn't in the scan log. */
  setQuantity?: (quantity: string) => void;
  /** Returns the recorded quantity of each item. */
  read: () => Promise<Map<string, string>> | Map<string, string>;
}

const SHELVED: ScanMode = { ...BARCODE_MODE, codeKind: 'barkod', quantity: 'typed' };
const SHELF: ScanMode = { ...BARCODE_MODE, codeKind: 'raf', quantity: undefined };
const SERIAL: ScanMode = DEFAULT_MODES.find(({ turu }) => turu === 'S')!;
const LOT: ScanMode = DEFAULT_MODES.find(({ turu }) => turu === 'L')!;
const demo = createDemoCompany();
const cards: (PickedProduct & { barkodu: string })[] = demo.fetchResult('scf_stokkart_listele', {
  limit: 200,
});
const cardOf = (code: string) => cards.find(({ barkodu }) => String(barkodu) === code);
const nameOf = (code: string): string | undefined =>
  demo.fetchResult(methods.barkodOku, { barkodtipi: 'BARKOD', barkodlist: [code] })[0]?.stokkart?.aciklama;
const barcodes = (count: number): string[] =>
  cards
    .filter((card: any) => card.barkodu && card.takip === '-' && !Number(card.ozelliksayisi))
    .slice(0, count)
    .map(card => String(card.barkodu));
/** The label of a bag of 2 kg. */
const BAG = '2700042020001';
const CHEESE = String(demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-LOT').barkodu);
const LOTS = ['PEY-3', 'PEY-4', '240115', '240116'];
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
const UNKNOWN = ['8699999999991', 'X7731', '8699999'];

const sumOf = (rows: readonly any[], name: string, many: string) => {
  const all = new Map<string, string>();
  for (const row of rows)
    all.set(row[name], toBigOrZero(all.get(row[name])).plus(toBigOrZero(row[many])).toFixed());
  return all;
};

/** Returns the answer after a random time. */
let die: Random;
const late = <T,>(answer: () => T): Promise<T> =>
  new Promise(resolve => setTimeout(() => resolve(answer()), die.integerBelow(1200)));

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

/** What stands on the label of shelf A-01-01. */
let shelfLabel: string;
async function openShelfSlip(shelf: string): Promise<Place> {
  shelfLabel = shelf;
  const slip = new OpenShelfSlip({ mod: 'New', data: { turu: shelfSlipKinds.entry } });
  await slip.load();
  slip.changeHeader({ fisno: 'R1', belgeturu: shelfSlipSources.none });
  await slip.startSlip();
  const recorder = slip.recorder.get()!;
  const params = {
    __firma: 1,
    __donem: 2,
    __where: [['_key_scf_rafyeri_fisi', '=', slip.header.get()._key]],
  };
  const read = async () => {
    await recorder.sender.ongoingAdd;
    return sumOf(
      demo.fetchResult('scf_rafyeri_fisi_islemler_listele', { params, limit: 500 }),
      'stokkartkodu',
      'miktar',
    );
  };
  const agree = () =>
    void (recorder.input.pendingMovement.get()?.isOdd && recorder.sender.addMovement({ isByUser: true }));
  return {
    scans: recorder.scans,
    last: recorder.typedQuantity,
    mode: SHELVED,
    shelfMode: SHELF,
    agree,
    setQuantity: quantity => recorder.input.setQuantity(quantity),
    read,
  };
}
/** The shelf is scanned twice, as its second scan books the goods. */
const onShelf = (shelf: string) => (code: string) => [code, shelf, shelf] as const;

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

const places: Record<string, PlaceKind> = {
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
    goods: () => [...barcodes(7), BAG].map(onShelf('A-01-01')),
    open: () => openShelfSlip('A-01-01'),
  },
  'shelves with numbers': {
    goods: () => [...barcodes(7), BAG].map(onShelf('17')),
    open: () => openShelfSlip('17'),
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
async function settled({ scans }: Pick<Place, 'scans'>): Promise<void> {
  await scans.waitUntilSent();
  const asked = scans.failedCodes.filter(({ asks }) => asks);
  for (const { id } of asked) scans.retry(id);
  if (asked.length) await settled({ scans });
}

/** Lets time pass, and then does something. */
const pass = (ms: number, doNext = () => {}) =>
  act(async () => {
    await jest.advanceTimersByTimeAsync(ms);
    doNext();
  });

/** What happens now and then, where it can. */
type Incident =
  /** Before these goods he reads a code that nobody knows. */
  | 'unknownCode'
  /** He picks them from a list, as they have no label. */
  | 'picked'
  /** He presses the button that finishes them, before or after he has typed how many there are. */
  | 'confirmed'
  /** He types how many there are only when they are on their shelf. */
  | 'typedLate'
  /** He presses Backspace once too often. */
  | 'deletedTooMuch';

/** Goods that he deals with, and how. */
interface Task {
  goods: Goods;
  /** How many there are, as he types it. "" if he doesn't. */
  digits: string;
  /** At which of the codes he types it. */
  typedAt: number;
  incident?: Incident;
}

/** Somebody who works with one login, at one place after the other. */
class Picker {
  /** What a number at the label of a bag means to him. */
  private readonly countsBags = die.chance(0.5);
  /** What he has done at this place, and what he has answered before. */
  private story: string[] = [];
  private place?: Place;
  private input!: CodeInput;
  /** The mode that he has chosen in place of the usual one. */
  private chosenMode?: ScanMode;
  private isQuantityFirst = false;
  private goods: readonly Goods[] = [];
  /** What he has typed at this place: a code, or the quantity of one, the last or the next. */
  private readonly typed = new Map<string, 'code' | { code: string; owner: 'last' | 'next' }>();

  constructor(
    private readonly title: string,
    private readonly habits: Habits,
  ) {}

  private get typesFirst(): boolean {
    return this.habits.typesFirst || this.isQuantityFirst;
  }

  // ---- his eyes

  private isCode = (text: string) => UNKNOWN.includes(text) || this.goods.some(codes => codes.includes(text));

  /** Returns whether an answer says what he has typed and scanned. */
  private isMeant = (answer: string): boolean => {
    const codeAnswer = /^(?:(\S+) \+ )?(\S+) (?:Miktar \+ )?(?:Kod|Seri-Lot|(?:Lot|Seri) Numarası)$/;
    const [, number, code = ''] = codeAnswer.exec(answer) ?? [];
    if (code) return this.isCode(code) && number !== '';
    const [, digits = '', label = ''] = /^(\S+) (.+)$/.exec(answer) ?? [];
    const typed = this.typed.get(digits.replaceAll('.', ''));
    if (/^(Miktar$|Kod: |Raf Yeri: )/.test(label))
      return !!typed && (typed === 'code') === (label !== 'Miktar');
    const owner = typeof typed === 'object' ? typed.owner : this.typesFirst ? 'next' : 'last';
    if (label === 'Sonraki kod') return owner === 'next';
    if (label === 'Son okutulan') return owner === 'last';
    // It spares him the question until the next login.
    if (label === 'Hep son okutulan') return owner === 'last' && !this.habits.typesFirst && die.chance(0.3);
    return (this.countsBags ? / × / : /^[^×]+ Kilogram$/).test(answer);
  };

  /** Returns whether an answer names the goods for which he has typed this number. */
  private namesGoods = (answer: string): boolean => {
    const [, digits = '', name = ''] = /^(\S+) (.+)$/.exec(answer) ?? [];
    const typed = this.typed.get(digits.replaceAll('.', ''));
    return (
      typeof typed === 'object' && typed.owner === 'last' && [typed.code, nameOf(typed.code)].includes(name)
    );
  };

  private findAnswers = (): string[] =>
    screen.queryAllByRole('button').map(button => button.props.accessibilityLabel ?? '');

  private async answerQuestions(): Promise<void> {
    const answers = this.findAnswers();
    const named = answers.filter(this.namesGoods);
    const meant = named.length ? named : answers.filter(this.isMeant);
    const answer = meant.length > 1 ? die.pick(meant) : meant[0];
    if (answer) this.story.push(`  says ${answer}`);
    if (answer) await fireEvent.press(screen.getByRole('button', { name: answer }));
    this.place?.agree?.();
  }

  /** Waits as somebody who sees a question and answers it before he goes on. */
  private async look(least: number, most: number): Promise<void> {
    await pass(least + die.integerBelow(most - least));
    await this.answerQuestions();
  }

  /** Waits for what is being done, and answers all questions meanwhile. */
  private async until<T>(doing: Promise<T>): Promise<T> {
    let isDone = false;
    void doing.finally(() => (isDone = true)).catch(() => {});
    for (let turn = 0; !isDone && turn < 2000; turn++) {
      await pass(100);
      await this.answerQuestions();
    }
    if (!isDone) this.fail('He waits for ever.', ...this.findAnswers());
    return doing;
  }

  private fail(...reasons: string[]): never {
    throw new Error([this.title, ...this.story, ...reasons].join('\n'));
  }

  // ---- his hands

  private createInput(): CodeInput {
    const { place = this.fail('no place'), chosenMode } = this;
    const getMode = () => chosenMode ?? place.mode;
    return new CodeInput({
      screen: this.title,
      get last() {
        return place.last;
      },
      get isLastInHand() {
        return place.isLastInHand;
      },
      next: place.next ?? place.scans.nextQuantity,
      get takesQuantity() {
        return !!getMode().quantity;
      },
      keepsQuantity: place.keepsQuantity,
      get numberLabel() {
        return getMode().turu && getMode().placeholder;
      },
      isKeyboardOpen: false,
      takeCode: (code, quantity, serialOrLot) => {
        this.story.push(`  gives ${quantity} ${code}`);
        const mode = serialOrLot === 'L' ? LOT : getMode();
        if (place.take) place.take(code, quantity);
        else place.scans.add(mode.codeKind, createScanEntry(mode, code, quantity)!);
        return true;
      },
    });
  }

  private async press(key: string, least: number, most = least): Promise<void> {
    await pass(least + die.integerBelow(most - least + 1), () => {
      this.story.push(`  ${Math.round(performance.now())} ${key}`);
      this.input.keys.pressKey(key, performance.now());
    });
  }

  private async typeKeys(text: string): Promise<void> {
    for (const key of text) {
      if (die.chance(0.1))
        for (const wrong of [String(die.integerBelow(10)), 'Backspace']) await this.press(wrong, 110, 250);
      await this.press(key, 110, 250);
    }
  }

  /** Presses a button, which waits for open questions, and goes on when it has done its work. */
  private async pressButton(name: string, act: () => unknown): Promise<void> {
    await pass(300 + die.integerBelow(500), () => {
      this.story.push(`  presses ${name}`);
      this.input.keys.leaveField();
    });
    await this.until(new Promise<void>(resolve => finishEditing(async () => resolve(void (await act())))));
  }

  private async chooseMode(mode: ScanMode | undefined): Promise<void> {
    await pass(300 + die.integerBelow(500), () => {
      this.story.push(`  chooses ${(mode ?? this.place!.mode).label}`);
      // As the button does, and then the code field, which is replaced.
      this.input.keys.leaveField();
      this.input.close();
      this.chosenMode = mode;
      this.input = this.createInput();
    });
  }

  /** Types how many there are of the goods with this code, which is the last or the next one. */
  private async type(digits: string, code: string, owner: 'last' | 'next'): Promise<void> {
    // Whoever types how many goods there are has counted them.
    await this.look(400, die.chance(0.3) ? 4000 : 800);
    this.typed.set(digits, { code, owner });
    if (this.isQuantityFirst && die.chance(0.5)) return this.fillQuantityField(digits);
    await this.typeKeys(digits);
    if (die.chance(this.habits.endsNumbers)) await this.press('Enter', 110, 400);
  }

  /** Enters a quantity in the field "Miktar", which stands before the code, and goes on to the code. */
  private async fillQuantityField(digits: string): Promise<void> {
    // A question would stand before it.
    await this.until(waitForNumberAnswer());
    this.story.push(`  enters ${digits} as Miktar`);
    const { value } = this.input.options.next!;
    const isNew = !value.get();
    value.set(digits.replace(',', '.'));
    await pass(500, () => isNew && this.input.takeEnteredQuantity());
  }

  private async scan(code: string, isByHand = false): Promise<void> {
    const { habits } = this;
    const { keys, fieldText } = this.input;
    // Sometimes his other hand has just typed the last digit. Before he types a code, he has to read it.
    if (isByHand) await this.look(600, 4000);
    else {
      // Two digits so soon behind others belong to them.
      const isBehindNumber = /^\d{1,4}$/.test(keys.text) && !keys.isScanned && code.length > 2;
      await pass((isBehindNumber ? 200 : 320) + die.integerBelow(500));
    }
    if (isByHand || habits.hasSlowScanner) {
      // If he is asked about the end of this code, that isn't the number which he has typed before.
      for (const text of this.typed.keys()) if (code.endsWith(text)) this.typed.delete(text);
      this.typed.set(code, 'code');
      // Whoever reads a long code from a bad label looks up in between.
      const readsUpTo = die.chance(0.3) ? 1 + die.integerBelow(code.length - 1) : code.length;
      if (isByHand) await this.typeKeys(code.slice(0, readsUpTo));
      if (isByHand && readsUpTo < code.length) {
        await this.look(500, 3500);
        await this.typeKeys(code.slice(readsUpTo));
      }
      if (!isByHand) for (const key of code) await this.press(key, 55, 80);
      await this.press('Enter', 55, 80);
      if (isByHand) await this.look(300, 2000);
      return;
    }
    const isWhole = die.chance(0.3);
    // A shorter code with a pause looks as if a hand had typed it.
    const pauseAt = code.length > 4 && die.chance(0.3) ? 1 + die.integerBelow(code.length - 1) : 0;
    if (isWhole)
      await pass(0, () => {
        this.story.push(`  ${Math.round(performance.now())} inserts ${code} over ${fieldText.get()}`);
        keys.applyFieldText(fieldText.get(), fieldText.get() + code, performance.now());
      });
    else
      for (const [at, key] of [...code].entries())
        await (at && at === pauseAt ? this.press(key, 110, 290) : this.press(key, 5, 30));
    // Without it, two characters are no code.
    if (code.length < 3 || die.chance(0.8)) await this.press('Enter', 5, 30);
  }

  // ---- his work

  private createTask = (isUsed: (digits: string) => boolean): Task => {
    const { habits, place, typesFirst } = this;
    const goods = die.pick(this.goods);
    const [code, ...others] = goods;
    const isSaid = die.chance(0.5);
    // Goods with more wait for his confirmation, and would miss their shelf.
    const sizes = others.length ? [9, 99, 999] : [9, 99, 999, 9999];
    const isDecimal = code === BAG && die.chance(0.3);
    const digits = `${1 + die.integerBelow(die.pick(sizes))}${isDecimal ? ',5' : ''}`;
    const isOfLot = code === CHEESE;
    const canBePicked = place!.pick && !others.length && code !== BAG;
    const incidents: Incident[] = [
      ...(place!.take ? [] : ['unknownCode' as const]),
      ...(canBePicked ? ['picked' as const] : []),
      ...(place!.confirm && !isOfLot ? ['confirmed' as const] : []),
      ...(others.length && !isOfLot && !typesFirst ? ['typedLate' as const] : []),
      'deletedTooMuch',
    ];
    // In documents a number before the lot is added to what its product has counted.
    const isForLot = die.chance(0.5) && !(typesFirst && place!.lotMode);
    const incident = habits.incidents && die.chance(habits.incidents) ? die.pick(incidents) : undefined;
    return {
      goods,
      // Of a number that is also a code, or that he has typed before, he couldn't say below which he means.
      digits: isSaid && !this.isCode(digits) && !isUsed(digits) ? digits : '',
      typedAt: incident === 'typedLate' || (isOfLot && isForLot) ? others.length : 0,
      incident,
    };
  };

  /** Reads a code that nobody knows, with a number or without. Then he removes it, or goes on. */
  private async readUnknownCode(): Promise<void> {
    const { typesFirst } = this;
    const { scans } = this.place!;
    const code = die.pick(UNKNOWN);
    const number = String(11 + die.integerBelow(900));
    const digits = die.chance(0.5) && !this.isCode(number) && !this.typed.has(number) ? number : '';
    this.story.push(
      typesFirst ? `${digits} ${code}, which nobody knows` : `${code}, which nobody knows ${digits}`,
    );
    if (digits && typesFirst) await this.type(digits, code, 'next');
    await this.scan(code);
    if (digits && !typesFirst) await this.type(digits, code, 'last');
    if (die.chance(0.5)) return;
    await this.look(2500, 4000);
    const refused = scans.failedCodes.find(({ entry }) => entry.no === code);
    if (refused) await this.pressButton(`Sil, ${code}`, () => scans.remove(refused.id));
  }

  /** Presses Backspace once too often behind a number, or a word that he has begun, and mends what the field shows. */
  private async deleteTooMuch(digits: string): Promise<void> {
    await this.look(500, 3500);
    const word = die.chance(0.3) ? 'KRT' : '';
    for (const key of word) await this.press(key, 110, 250);
    for (const _ of `${word}+`) await this.press('Backspace', 110, 250);
    const left = this.input.fieldText.get();
    this.story.push(`  sees ${left || 'nothing'}`);
    if (digits.startsWith(left)) return this.typeKeys(digits.slice(left.length));
    for (const _ of left) await this.press('Backspace', 110, 250);
  }

  /** Deals with these goods. `nextTask`: what he can already have in mind. Returns whether he has typed its number. */
  private async deal(
    { goods, digits, typedAt, incident }: Task,
    isTypedAhead: boolean,
    nextTask?: Task,
  ): Promise<boolean> {
    const { habits, typesFirst } = this;
    const place = this.place!;
    const others = goods.slice(1);
    if (incident === 'unknownCode' && !isTypedAhead) await this.readUnknownCode();
    this.story.push([...(typesFirst ? [digits, ...goods] : [...goods, digits]), incident].join(' '));
    const changesMode = habits.changesModes && die.chance(0.5);
    const laterMode = place.lotMode ?? (changesMode ? place.shelfMode : undefined);
    let hasTypedNext = false;
    const deletesTooMuch = incident === 'deletedTooMuch';
    const typeNumber = async (code: string, owner: 'last' | 'next') => {
      await this.type(digits, code, owner);
      if (deletesTooMuch) await this.deleteTooMuch(digits);
    };
    for (const [at, code] of goods.entries()) {
      if (digits && typesFirst && at === typedAt && !isTypedAhead) await typeNumber(code, 'next');
      const isLastCode = at > 0 && at === others.length;
      if (isLastCode && nextTask?.digits && die.chance(habits.typesAhead)) {
        await this.type(nextTask.digits, nextTask.goods[0]!, 'next');
        hasTypedNext = true;
      }
      if (changesMode && place.otherMode)
        for (const mode of [place.otherMode, undefined]) await this.chooseMode(mode);
      if (at === 1 && laterMode) await this.chooseMode(laterMode);
      if (incident === 'picked')
        await this.pressButton('Stok Listesi', () =>
          place.pick!(code, this.input.options.next!.value.get() || '1'),
        );
      else await this.scan(code, die.chance(habits.typesCodes));
      const isConfirmedFirst = incident === 'confirmed' && die.chance(0.5);
      // The product appears when the server has answered.
      if (incident === 'confirmed') await this.look(1500, 3000);
      if (isConfirmedFirst) await this.pressButton('Ekle', place.confirm!);
      if (digits && !typesFirst && at === typedAt) await typeNumber(code, 'last');
      if (!digits && deletesTooMuch && at === typedAt) await this.deleteTooMuch('');
      if (incident === 'confirmed' && !isConfirmedFirst) await this.pressButton('Ekle', place.confirm!);
    }
    if (others.length && laterMode) await this.chooseMode(undefined);
    return hasTypedNext;
  }

  /** Records what he has meant in another place of the same kind, where nobody types. */
  private async recordMeant(there: Place, tasks: readonly Task[]): Promise<void> {
    const { scans, mode } = there;
    let kept = '';
    for (const { goods, digits } of tasks) {
      const [product, ...others] = goods;
      const number = digits || kept;
      const isDecimal = number.includes(',');
      if (there.keepsQuantity) kept = isDecimal ? '' : number;
      const miktar = number.replace(',', '.') || '1';
      const isOfLot = product === CHEESE;
      const entry = { ...mode.entryFields, no: product };
      if (mode === LOT) there.take!(product, number);
      else if (product === BAG) {
        scans.add(mode.codeKind, entry);
        await this.until(settled(there));
        const isWeight = number && (isDecimal || !this.countsBags);
        const kilos = isWeight ? miktar : String(2 * Number(miktar));
        if (there.setQuantity) there.setQuantity(kilos);
        else scans.correctQuantity(scans.lastScan!, kilos);
      } else if (!isOfLot) scans.add(mode.codeKind, { ...entry, miktar });
      for (const no of others)
        scans.add(isOfLot ? LOT.codeKind : mode.codeKind, isOfLot ? { no, turu: 'L', miktar } : { no });
    }
    await this.until(settled(there));
  }

  /** Works at one place, and throws an error with his story if something else was stored than he has meant. */
  async visit(name: string): Promise<void> {
    const { goods, lots, isQuantityFirst = false, open } = places[name]!;
    this.isQuantityFirst = isQuantityFirst;
    this.goods = [...goods(), ...((this.habits.hasLots && lots?.()) || [])];
    this.typed.clear();
    this.chosenMode = undefined;
    // Of earlier places only his answers matter.
    this.story = [...this.story.filter(line => / okutulan$|Sonraki kod$|^At /.test(line)), `At ${name}`];
    const begin = async () => {
      demo.resetData();
      this.place = await this.until(open());
      return this.place;
    };
    const place = await begin();
    this.input = this.createInput();
    const tasks: Task[] = [];
    for (let many = 4 + die.integerBelow(5); many > 0; many--)
      tasks.push(this.createTask(digits => tasks.some(task => task.digits === digits)));
    let isTypedAhead = false;
    for (const [at, task] of tasks.entries())
      isTypedAhead = await this.deal(task, isTypedAhead, tasks[at + 1]);
    await this.look(100, 3000);
    this.input.keys.finishInput();
    // Saving a record waits for open questions about a quantity, and so does this.
    await this.until(waitForNumberAnswer());
    await this.until(settled(place));
    const found = await this.until(Promise.resolve(place.read()));

    const other = await begin();
    await this.recordMeant(other, tasks);
    const should = await this.until(Promise.resolve(other.read()));
    if (!should.size) this.fail('nothing was counted');
    const isRight = [...new Set([...found.keys(), ...should.keys()])].every(
      no => found.get(no) === should.get(no),
    );
    if (!isRight) this.fail('counted', ...[...found].map(String), 'meant', ...[...should].map(String));
  }
}

/** Walks a day in which somebody with these habits logs in once and works at these places. */
async function walk(names: readonly string[], habits: Habits, seed: number): Promise<void> {
  die = createRandom(seed);
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args = {}) =>
    late(() => {
      const isShelf = args.islem === 'rafbarkod' && args.barkod === shelfLabel;
      return demo.callServer(method, isShelf ? { ...args, barkod: 'A-01-01' } : args) as CallOutcome<any>;
    }),
  );
  // Each day somebody else works here, who hasn't been asked for his habit yet.
  Object.assign(data.datalogin, { user_name: `${names} ${seed} ${Object.values(habits)}` });
  data.loginNumber++;
  const picker = new Picker(`DAY=${seed}`, habits);
  for (const name of names) await picker.visit(name);
}

const { DAY = 1, DAYS } = process.env;
const daysFrom = (many: number) => Array.from({ length: many }, (_, at) => Number(DAY) + at);
beforeAll(async () => Object.assign(data, await demo.fetchLoginData()));
beforeEach(() => render(<DialogHost />));
describe.each(Object.entries(places))('%s', (name, { isQuantityFirst }) => {
  const possible = Object.entries(HABITS).filter(([, habits]) => habits.typesFirst || !isQuantityFirst);
  test.each(possible)('numbers are typed %s', async (_, habits) => {
    for (const day of daysFrom(Number(DAYS ?? 1))) await walk([name], { ...USUAL, ...habits }, day);
  });
});

describe('in a day with one login, everywhere', () => {
  test.each(daysFrom(Number(DAYS ?? 8)))('numbers count for their goods on day %i', async day => {
    const { chance, pick, integerBelow } = createRandom(day + 1_000_000);
    const names = Array.from({ length: 5 + integerBelow(5) }, () => pick(Object.keys(places)));
    const habits: Habits = {
      typesFirst: chance(0.5),
      endsNumbers: pick([0, 0.3, 1]),
      typesCodes: 0.05,
      hasSlowScanner: false,
      changesModes: chance(0.3),
      typesAhead: 0,
      hasLots: true,
      incidents: 0.15,
    };
    await walk(names, habits, day);
  });
});
