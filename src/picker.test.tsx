import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { data } from '@/core/data';
import { shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { Big, toBigOrZero } from '@/core/numbers';
import type { Observable } from '@/core/observable';
import { type CallOutcome, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { CodeInput } from '@/framework/barcode/codeInput';
import type { CollectedCode } from '@/framework/barcode/collectedCode';
import type { LastCode } from '@/framework/barcode/numberOwner';
import { BARCODE_MODE, createScanEntry, DEFAULT_MODES, type ScanMode } from '@/framework/barcode/scanModes';
import { ScanQueue } from '@/framework/barcode/scanQueue';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { waitForNumberAnswer } from '@/ui/fields/editing';
import { createRandom, type Random } from '../demo-server/random.ts';
import { createDemoCompany } from '../demo-server/testing.ts';
import { OpenDocument } from './documents/form/openDocument';
import { QuantityOfLastCode, withEnteredQuantity } from './documents/scan/codeCollection';
import { OpenLabels } from './labels/openLabels';
import { PendingOrder } from './restaurant/order/pendingOrder';
import { fetchRestaurantData, preloadParts } from './restaurant/shared/restaurantData';
import { OpenShelfSlip } from './shelves/slips/openShelfSlip';
import { OpenStocktake } from './warehouse/stocktakes/openStocktake';
import { countManyCodes } from './warehouse/stocktakes/ScanTab';

/**
 * A picker's day, walked at random: he scans, and types on the scanner's own keys how many there are, while answers take their time,
 * questions stand there and the scanner is held up. Each number counts for the goods that it was typed for, whatever his habits are.
 * DAYS=300 walks more of them, DAY=7 begins with that one. A habit or place is chosen by `-t`.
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
}
const USUAL: Habits = {
  typesFirst: false,
  endsNumbers: 0.3,
  typesCodes: 0,
  hasSlowScanner: false,
  changesModes: false,
  typesAhead: 0,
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

/** A place that takes scanned codes, and what it has made of them. */
interface Place {
  scans: ScanQueue<any>;
  last: LastCode;
  mode: ScanMode;
  /** Another mode that he can choose, for the `nextCodes` if there are any. */
  otherMode?: ScanMode;
  /** Takes a code, in places that don't put it into the queue. */
  take?: (code: string, quantity: string) => void;
  /** Codes that are scanned after each of the goods, such as its shelf. */
  nextCodes?: readonly string[];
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
const demo = createDemoCompany();
const barcodes = (count: number): string[] =>
  demo
    .fetchResult('scf_stokkart_listele', { limit: 200 })
    .filter((card: any) => card.barkodu && card.takip === '-' && !Number(card.ozelliksayisi))
    .slice(0, count)
    .map((card: any) => String(card.barkodu));
/** The label of a bag of 2 kg. */
const BAG = '2700042020001';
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

async function openStocktake() {
  const slip = demo.findRow('scf_sayimfisi', 'fisno', 'SY000002');
  const stocktake = new OpenStocktake(slip as any);
  await Promise.all([stocktake.load(), stocktake.restoreDraft()]);
  const filters = [{ field: '_key_scf_sayimfisi', operator: '=', value: slip._key }];
  const read = () =>
    sumOf(
      demo.fetchResult('scf_sayimfisi_kalemi_listele', { filters, limit: 500 }),
      'stokkodu',
      'sayimmiktari',
    );
  return { stocktake, read };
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
    otherMode: SHELF,
    // The shelf is scanned twice, as its second scan books the goods.
    nextCodes: [shelf, shelf],
    agree,
    setQuantity: quantity => recorder.input.setQuantity(quantity),
    read,
  };
}

const places: Record<string, { codes: () => string[]; open: () => Promise<Place> }> = {
  'any codes': {
    codes: () => ANY,
    async open() {
      const all = new Map<string, Big>();
      const add = (no: string, many: Big) => all.set(no, (all.get(no) ?? new Big(0)).plus(many));
      const scans: ScanQueue = new ScanQueue((_, [entry]) =>
        late(() => {
          const { no = '', miktar = '1', corrects } = entry!;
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
    codes: () => [...barcodes(7), BAG],
    async open() {
      const parameters = { sifType: 'SIP', sifTur: '2' };
      const document = new OpenDocument({ componentId: 'a', mod: 'New', parameters }, () => ({}));
      await document.load();
      const { scanQueue, session } = document;
      const read = () =>
        sumOf(
          session.lines.map(line => ({ ...line, card: String(line._key_kalemturu?._key) })),
          'card',
          'miktar',
        );
      return { scans: scanQueue, last: scanQueue, mode: BARCODE_MODE, otherMode: SERIAL, read };
    },
  },
  counts: {
    codes: () => [...barcodes(7), BAG],
    async open() {
      const { stocktake, read } = await openStocktake();
      return {
        scans: stocktake.scans,
        last: stocktake.scans,
        mode: BARCODE_MODE,
        otherMode: SERIAL,
        read,
      };
    },
  },
  'counts that are confirmed': {
    codes: () => [...barcodes(7), BAG],
    async open() {
      const { stocktake, read } = await openStocktake();
      return {
        scans: stocktake.scans,
        last: stocktake.newestProductQuantity,
        mode: { ...BARCODE_MODE, entryFields: { quick: false } },
        setQuantity: amount =>
          stocktake.changeProductToConfirm(stocktake.productsToConfirm.get()[0]!, { amount }),
        async read() {
          for (const product of stocktake.productsToConfirm.get()) stocktake.countConfirmedProduct(product);
          await settled(stocktake);
          return read();
        },
      };
    },
  },
  'counts of many codes': {
    codes: () => [...barcodes(7), BAG],
    async open() {
      const { stocktake, read } = await openStocktake();
      const last = new QuantityOfLastCode(stocktake.collectedCodes as Observable<CollectedCode[]>);
      return {
        scans: stocktake.scans,
        last,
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
          return read();
        },
      };
    },
  },
  shelves: { codes: () => [...barcodes(7), BAG], open: () => openShelfSlip('A-01-01') },
  'shelves with numbers': { codes: () => [...barcodes(7), BAG], open: () => openShelfSlip('17') },
  'a restaurant': {
    codes: () => [...barcodes(7), BAG],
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
    codes: () => barcodes(1),
    async open() {
      const open = new OpenLabels();
      const read = () => new Map([['labels', String(open.current.get()?.labels)]]);
      return { scans: open.scans, last: open.scans, mode: { ...BARCODE_MODE, quantity: 'typed' }, read };
    },
  },
};

/** Waits until all codes are sent, and confirms the quantities that the queue asks about. */
async function settled({ scans }: Pick<Place, 'scans'>): Promise<void> {
  await scans.waitUntilSent();
  const asked = scans.failedCodes.filter(({ asks }) => asks);
  for (const { id } of asked) scans.retry(id);
  if (asked.length) await settled({ scans });
}

/** Lets time pass. */
const pass = (ms: number) => act(() => jest.advanceTimersByTimeAsync(ms));

async function walk(name: string, habits: Habits, seed: number): Promise<void> {
  die = createRandom(seed);
  const { chance, integerBelow, pick } = die;
  const { codes, open } = places[name]!;
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args = {}) =>
    late(() => {
      const isShelf = args.islem === 'rafbarkod' && args.barkod === shelfLabel;
      return demo.callServer(method, isShelf ? { ...args, barkod: 'A-01-01' } : args) as CallOutcome<any>;
    }),
  );
  // Each day somebody else works here, who hasn't been asked for his habit yet.
  Object.assign(data.datalogin, { user_name: `${name} ${seed} ${Object.values(habits)}` });
  const { typesFirst } = habits;
  const story: string[] = [];
  let opened: Place | undefined;
  /** Whether digits were typed as a code. */
  const areCodes = new Map<string, boolean>();
  const isCode = (text: string) => codes().includes(text) || !!opened?.nextCodes?.includes(text);
  /** Returns whether an answer says what he has typed and scanned. */
  const isMeant = (answer: string): boolean => {
    const [, number, code = ''] = /^(?:(\S+) \+ )?(\S+) (?:Miktar \+ )?Kod$/.exec(answer) ?? [];
    if (code) return isCode(code) && number !== '';
    const [, digits = '', label = ''] = /^(\S+) (Miktar$|Kod: |Raf Yeri: )/.exec(answer) ?? [];
    if (label) return areCodes.get(digits) === (label !== 'Miktar');
    if (/ (Son okutulan|Sonraki kod)$/.test(answer)) return answer.endsWith('Sonraki kod') === typesFirst;
    return (countsBags ? / × / : /^[^×]+ Kilogram$/).test(answer);
  };
  const until = async <T,>(doing: Promise<T>): Promise<T> => {
    let isDone = false;
    void doing.finally(() => (isDone = true));
    for (let turn = 0; !isDone && turn < 2000; turn++) {
      await pass(100);
      await answerQuestions();
    }
    if (!isDone) throw new Error([`DAY=${seed} never ends`, ...story].join('\n'));
    return doing;
  };
  const answerQuestions = async () => {
    const answers = screen.queryAllByRole('button').map(button => button.props.accessibilityLabel ?? '');
    const answer = answers.find(isMeant);
    if (answer) story.push(`  says ${answer}`);
    if (answer) await fireEvent.press(screen.getByRole('button', { name: answer }));
    opened?.agree?.();
  };
  const begin = async (): Promise<Place> => {
    demo.resetData();
    opened = await until(open());
    return opened;
  };
  const meant: [code: string, many: string, isWeight: boolean][] = [];
  /** What a number at the label of a bag means to him. */
  const countsBags = chance(0.5);

  const place = await begin();
  const createInput = (mode: ScanMode) =>
    new CodeInput({
      last: place.last,
      next: place.scans.nextQuantity,
      takesQuantity: !!mode.quantity,
      isKeyboardOpen: false,
      takeCode: (code, quantity) => {
        story.push(`  gives ${quantity} ${code}`);
        if (place.take) place.take(code, quantity);
        else place.scans.add(mode.codeKind, createScanEntry(mode, code, quantity)!);
        return true;
      },
    });
  let input = createInput(place.mode);
  const chooseMode = async (mode: ScanMode) => {
    await pass(300 + integerBelow(500));
    story.push(`  chooses ${mode.label}`);
    // As the button does, and then the code field, which is replaced.
    input.keys.leaveField();
    input.close();
    input = createInput(mode);
  };
  const press = async (key: string, least: number, most = least) => {
    await pass(least + integerBelow(most - least + 1));
    story.push(`  ${Math.round(performance.now())} ${key}`);
    input.keys.pressKey(key, performance.now());
  };
  /** Waits as somebody who sees a question and answers it before he goes on. */
  const look = async (least: number, most: number) => {
    await pass(least + integerBelow(most - least));
    await answerQuestions();
  };
  const typeKeys = async (text: string) => {
    for (const key of text) {
      if (chance(0.1))
        for (const wrong of [String(integerBelow(10)), 'Backspace']) await press(wrong, 110, 250);
      await press(key, 110, 250);
    }
  };
  const scan = async (code: string, isByHand = false) => {
    // Sometimes his other hand has just typed the last digit. Before he types a code, he has to read it.
    if (isByHand) await look(600, 4000);
    else {
      // Two digits so soon behind others belong to them.
      const isBehindNumber = /^\d{1,4}$/.test(input.keys.text) && !input.keys.isScanned && code.length > 2;
      await pass((isBehindNumber ? 200 : 320) + integerBelow(500));
    }
    if (isByHand || habits.hasSlowScanner) {
      // If he is asked about the end of this code, that isn't the number which he has typed before.
      for (const text of areCodes.keys()) if (code.endsWith(text)) areCodes.delete(text);
      areCodes.set(code, true);
      // Whoever reads a long code from a bad label looks up in between.
      const readsUpTo = chance(0.3) ? 1 + integerBelow(code.length - 1) : code.length;
      if (isByHand) await typeKeys(code.slice(0, readsUpTo));
      if (isByHand && readsUpTo < code.length) {
        await look(500, 3500);
        await typeKeys(code.slice(readsUpTo));
      }
      if (!isByHand) for (const key of code) await press(key, 55, 80);
      await press('Enter', 55, 80);
      if (isByHand) await look(300, 2000);
      return;
    }
    const isWhole = chance(0.3);
    // A shorter code with a pause looks as if a hand had typed it.
    const pauseAt = code.length > 4 && chance(0.3) ? 1 + integerBelow(code.length - 1) : 0;
    if (isWhole) story.push(`  ${Math.round(performance.now())} inserts over ${input.fieldText.get()}`);
    if (isWhole)
      input.keys.applyFieldText(input.fieldText.get(), input.fieldText.get() + code, performance.now());
    else
      for (const [at, key] of [...code].entries())
        await (at && at === pauseAt ? press(key, 110, 290) : press(key, 5, 30));
    // Without it, two characters are no code.
    if (code.length < 3 || chance(0.8)) await press('Enter', 5, 30);
  };
  const type = async (digits: string) => {
    // Whoever types how many goods there are has counted them.
    await look(400, chance(0.3) ? 4000 : 800);
    areCodes.set(digits, false);
    await typeKeys(digits);
    if (chance(habits.endsNumbers)) await press('Enter', 110, 400);
  };
  const takeGoods = () => {
    const code = pick(codes());
    const isSaid = chance(0.5);
    // Goods with more wait for his confirmation, and would miss their shelf.
    const sizes = place.nextCodes ? [9, 99, 999] : [9, 99, 999, 9999];
    const isDecimal = code === BAG && chance(0.3);
    const digits = isSaid ? `${1 + integerBelow(pick(sizes))}${isDecimal ? ',5' : ''}` : '';
    // Of a number that is also a shelf's he couldn't say below which he means.
    return { code, isDecimal, digits: isCode(digits) ? '' : digits };
  };
  const goods = Array.from({ length: 4 + integerBelow(5) }, takeGoods);
  let isTypedAhead = false;
  for (const [at, { code, isDecimal, digits }] of goods.entries()) {
    story.push(typesFirst ? `${digits} ${code}` : `${code} ${digits}`);
    const isWeight = code === BAG && !!digits && (isDecimal || !countsBags);
    meant.push([code, digits.replace(',', '.') || '1', isWeight]);
    const changesMode = habits.changesModes && place.otherMode && chance(0.5);
    if (digits && typesFirst && !isTypedAhead) await type(digits);
    isTypedAhead = false;
    if (changesMode && !place.nextCodes)
      for (const mode of [place.otherMode!, place.mode]) await chooseMode(mode);
    await scan(code, chance(habits.typesCodes));
    if (digits && !typesFirst) await type(digits);
    if (changesMode && place.nextCodes) await chooseMode(place.otherMode!);
    for (const [turn, next] of (place.nextCodes ?? []).entries()) {
      const nextDigits = goods[at + 1]?.digits;
      isTypedAhead = !!nextDigits && turn > 0 && chance(habits.typesAhead);
      if (isTypedAhead) await type(nextDigits!);
      await scan(next, chance(habits.typesCodes));
    }
    if (changesMode && place.nextCodes) await chooseMode(place.mode);
  }
  await look(100, 3000);
  input.keys.finishInput();
  // Saving a record waits for open questions about a quantity, and so does this.
  await until(waitForNumberAnswer());
  await until(settled(place));
  const found = await until(Promise.resolve(place.read()));

  const other = await begin();
  for (const [no, miktar, isWeight] of meant) {
    const entry = { ...other.mode.entryFields, no, ...(no !== BAG && { miktar }) };
    if (no === BAG) {
      other.scans.add(other.mode.codeKind, entry);
      await until(settled(other));
      const kilos = isWeight ? miktar : String(2 * Number(miktar));
      if (other.setQuantity) other.setQuantity(kilos);
      else other.scans.correctQuantity(other.scans.lastScan!, kilos);
    } else other.scans.add(other.mode.codeKind, entry);
    for (const next of other.nextCodes ?? []) other.scans.add(other.mode.codeKind, { no: next });
  }
  await until(settled(other));
  const should = await until(Promise.resolve(other.read()));
  if (!should.size) throw new Error(`DAY=${seed}: nothing was counted`);
  const isRight = [...new Set([...found.keys(), ...should.keys()])].every(
    no => found.get(no) === should.get(no),
  );
  if (!isRight)
    throw new Error([`DAY=${seed}`, ...story, 'counted', ...found, 'meant', ...should].join('\n'));
}

const { DAY, DAYS = 1 } = process.env;
beforeAll(async () => Object.assign(data, await demo.fetchLoginData()));
beforeEach(() => render(<DialogHost />));
describe.each(Object.keys(places))('%s', name => {
  test.each(Object.entries(HABITS))('numbers are typed %s', async (_, habits) => {
    for (let day = 0; day < Number(DAYS); day++)
      await walk(name, { ...USUAL, ...habits }, Number(DAY ?? 1) + day);
  });
});
