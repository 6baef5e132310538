import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { data } from '@/core/data';
import { shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import { Big, toBigOrZero } from '@/core/numbers';
import { type CallOutcome, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { CodeInput, type LastScanQuantity } from '@/framework/barcode/codeInput';
import { BARCODE_MODE, createScanEntry, type ScanMode } from '@/framework/barcode/scanModes';
import { ScanQueue } from '@/framework/barcode/scanQueue';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { runAfterNumberAnswer } from '@/ui/fields/editing';
import { createRandom, type Random } from '../demo-server/random.ts';
import { createDemoCompany } from '../demo-server/testing.ts';
import { OpenDocument } from './documents/form/openDocument';
import { OpenLabels } from './labels/openLabels';
import { PendingOrder } from './restaurant/order/pendingOrder';
import { fetchRestaurantData, preloadParts } from './restaurant/shared/restaurantData';
import { OpenShelfSlip } from './shelves/slips/openShelfSlip';
import { OpenStocktake } from './warehouse/stocktakes/openStocktake';

/**
 * A picker's day, walked at random: he scans, and types on the scanner's own keys how many there are, always before a code or always
 * after it, while answers take their time, questions stand there and the scanner is held up. Each number counts for the goods that it
 * was typed for. DAYS=300 walks more of them, DAY=7 begins with that one.
 */

jest.mock('@/framework/drafts/deviceCipher');
jest.useFakeTimers();

/** A place that takes scanned codes, and what it has made of them. */
interface Place {
  scans: ScanQueue<any>;
  counted?: LastScanQuantity;
  mode: ScanMode;
  /** Codes that are scanned after each of the goods, such as its shelf. */
  then?: readonly string[];
  /** Confirms an unusual quantity, in places that don't ask about it in the queue. */
  agree?: () => void;
  /** Returns the recorded quantity of each item. */
  read: () => Promise<Map<string, string>> | Map<string, string>;
}

const SHELVED: ScanMode = { ...BARCODE_MODE, codeKind: 'barkod', quantity: 'said' };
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
const ANY = ['8690123456785', '96385074', '8690123456', '18690123456782', '510317', '10042', 'K42', '240115'];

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

const places: Record<string, { codes: () => string[]; open: () => Promise<Place> }> = {
  'any codes': {
    codes: () => ANY,
    async open() {
      const all = new Map<string, Big>();
      const add = (no: string, many: Big) => all.set(no, (all.get(no) ?? new Big(0)).plus(many));
      const scans: ScanQueue = new ScanQueue((_, [entry]) =>
        late(() => {
          const { no = '', miktar, corrects } = entry!;
          if (corrects) add(corrects.name, toBigOrZero(miktar).minus(toBigOrZero(corrects.amount)));
          else add(no, toBigOrZero(miktar));
          scans.writeLog(corrects ? { amount: miktar } : { name: no, amount: miktar, of: 1 }, corrects?.id);
          return true;
        }),
      );
      const read = () => new Map([...all].map(([no, many]) => [no, many.toFixed()]));
      return { scans, counted: scans, mode: BARCODE_MODE, read };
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
      return { scans: scanQueue, counted: scanQueue, mode: BARCODE_MODE, read };
    },
  },
  counts: {
    codes: () => [...barcodes(7), BAG],
    async open() {
      const slip = demo.findRow('scf_sayimfisi', 'fisno', 'SY000002');
      const stocktake = new OpenStocktake(slip as any);
      await Promise.all([stocktake.load(), stocktake.restoreDraft()]);
      const { scans } = stocktake;
      const filters = [{ field: '_key_scf_sayimfisi', operator: '=', value: slip._key }];
      const read = () =>
        sumOf(
          demo.fetchResult('scf_sayimfisi_kalemi_listele', { filters, limit: 500 }),
          'stokkodu',
          'sayimmiktari',
        );
      return { scans, counted: scans, mode: BARCODE_MODE, read };
    },
  },
  shelves: {
    codes: () => [...barcodes(7), BAG],
    async open() {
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
      // The shelf is scanned twice, as its second scan books the goods.
      const then = ['A-01-01', 'A-01-01'];
      const agree = () =>
        void (recorder.input.pendingMovement.get()?.isOdd && recorder.sender.addMovement({ isByUser: true }));
      return { scans: recorder.scans, counted: recorder.typedQuantity, mode: SHELVED, then, agree, read };
    },
  },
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
      return { scans: order.scans, counted: order.scans, mode: { ...BARCODE_MODE, quantity: 'said' }, read };
    },
  },
  labels: {
    codes: () => barcodes(1),
    async open() {
      const open = new OpenLabels();
      const read = () => new Map([['labels', String(open.current.get()?.labels)]]);
      return { scans: open.scans, counted: open.scans, mode: { ...BARCODE_MODE, quantity: 'typed' }, read };
    },
  },
};

/** Waits until all codes are sent, and confirms the quantities that the queue asks about. */
async function settled({ scans }: Place): Promise<void> {
  await scans.waitUntilSent();
  const asked = scans.failedCodes.filter(({ asks }) => asks);
  for (const { id } of asked) scans.retry(id);
  if (asked.length) await settled({ scans } as Place);
}

/** Lets time pass. */
const pass = (ms: number) => act(() => jest.advanceTimersByTimeAsync(ms));

async function walk(name: string, seed: number): Promise<void> {
  die = createRandom(seed);
  const { chance, integerBelow, pick } = die;
  const { codes, open } = places[name]!;
  jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (method, args) =>
      late(() => demo.callServer(method, args) as CallOutcome<any>),
    );
  const story: string[] = [];
  /** Returns whether an answer says what he has typed and scanned. */
  const isMeant = (answer: string): boolean => {
    const [, code = ''] = /(\S+) (?:Miktar \+ )?Kod$/.exec(answer) ?? [];
    return code
      ? codes().includes(code) || !!opened?.then?.includes(code)
      : (countsBags ? / × / : /^[^×]+ Kilogram$/).test(answer) ||
          / (Miktar|Sonraki kodun miktarı)$/.test(answer);
  };
  let opened: Place | undefined;
  const until = async <T,>(doing: Promise<T>): Promise<T> => {
    let isDone = false;
    void doing.finally(() => (isDone = true));
    for (let turn = 0; !isDone && turn < 2000; turn++) {
      await pass(100);
      const answers = screen.queryAllByRole('button').map(button => button.props.accessibilityLabel ?? '');
      const answer = answers.find(isMeant);
      if (answer) story.push(`  says ${answer}`);
      if (answer) await fireEvent.press(screen.getByRole('button', { name: answer }));
      opened?.agree?.();
    }
    if (!isDone) throw new Error([`DAY=${seed} never ends`, ...story].join('\n'));
    return doing;
  };
  const begin = async (): Promise<Place> => {
    demo.resetData();
    opened = await until(open());
    return opened;
  };
  const meant: [code: string, many: string][] = [];
  const typesFirst = chance(0.5);
  /** What a number after the label of a bag means to him. */
  const countsBags = chance(0.5);

  const place = await begin();
  const keys = new CodeInput({
    lastScanQuantity: place.counted,
    acceptsQuantityPrefix: true,
    isKeyboardOpen: false,
    takeCode: (code, quantity = '') => {
      story.push(`  gives ${quantity} ${code}`);
      place.scans.add(place.mode.codeKind, createScanEntry(place.mode, code, quantity)!);
      return true;
    },
  });
  const press = async (key: string, least: number, most = least) => {
    await pass(least + integerBelow(most - least + 1));
    story.push(`  ${Math.round(performance.now())} ${key}`);
    keys.keys.pressKey(key, performance.now());
  };
  const scan = async (code: string) => {
    const isWhole = chance(0.3);
    // A shorter code with a pause looks as if a hand had typed it.
    const pauseAt = code.length > 4 && chance(0.3) ? 1 + integerBelow(code.length - 1) : 0;
    // Sometimes his other hand has just typed the last digit.
    await pass((/^\d{1,4}$/.test(keys.keys.text) ? 200 : 320) + integerBelow(500));
    if (isWhole) story.push(`  ${Math.round(performance.now())} inserts over ${keys.fieldText.get()}`);
    if (isWhole)
      keys.keys.applyFieldText(keys.fieldText.get(), keys.fieldText.get() + code, performance.now());
    else
      for (const [at, key] of [...code].entries())
        await (at && at === pauseAt ? press(key, 110, 290) : press(key, 5, 30));
    if (chance(0.8)) await press('Enter', 5, 30);
  };
  const type = async (digits: string, mayEnd = true) => {
    await pass(300 + integerBelow(500));
    for (const key of digits) {
      if (chance(0.1))
        for (const wrong of [String(integerBelow(10)), 'Backspace']) await press(wrong, 110, 250);
      await press(key, 110, 250);
    }
    if (mayEnd && chance(0.3)) await press('Enter', 110, 400);
  };
  for (let many = 4 + integerBelow(5); many > 0; many--) {
    const code = pick(codes());
    // Only the first quantity tells when he types them.
    const isSaid = (typesFirst && !meant.length) || chance(0.5);
    // Goods with more wait for his confirmation, and would miss their shelf.
    const sizes = typesFirst && place.then ? [9, 99, 999] : [9, 99, 999, 9999];
    const digits = isSaid ? String(1 + integerBelow(pick(sizes))) : '';
    story.push(typesFirst ? `${digits} ${code}` : `${code} ${digits}`);
    const isWeight = code === BAG && !typesFirst && !countsBags;
    meant.push([code, isWeight && digits ? String(Number(digits) / 2) : digits || '1']);
    if (digits && typesFirst) await type(digits, meant.length > 1);
    await scan(code);
    if (digits && !typesFirst) await type(digits);
    for (const next of place.then ?? []) await scan(next);
  }
  keys.keys.finishInput();
  // Saving a record waits for open questions about a quantity, and so does this.
  await until(new Promise<void>(done => runAfterNumberAnswer(done, true)));
  await until(settled(place));
  const found = await until(Promise.resolve(place.read()));

  const other = await begin();
  for (const [no, miktar] of meant) {
    other.scans.add(other.mode.codeKind, { ...other.mode.entryFields, no, miktar });
    for (const next of other.then ?? []) other.scans.add(other.mode.codeKind, { no: next });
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

const { DAY, DAYS = 4 } = process.env;
beforeAll(async () => Object.assign(data, await demo.fetchLoginData()));
beforeEach(() => render(<DialogHost />));
test.each(Object.keys(places))('each number counts for the goods that it was typed for: %s', async name => {
  for (let day = 0; day < Number(DAYS); day++) await walk(name, Number(DAY ?? 1) + day);
});
