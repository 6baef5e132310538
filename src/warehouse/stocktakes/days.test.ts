import { Big, sumField } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import type { QueuedCode } from '@/framework/barcode/scanQueue';
import { createDemoCompany, createRandom, Phone, testRandomDays } from '../../../demo-server/testing.ts';
import type { OpenStocktake } from './openStocktake';

/**
 * Days in the warehouse, walked at random: what was read is in the count once, whatever the network, the app or a
 * second person at the same count does. A day that goes wrong tells its story. DAYS=500 walks more of them, DAY=7
 * begins with that one.
 */

let mockPhone: Phone;
jest.mock('@/platform/storage', () => ({ storage: mockPhone?.storage() }));
// A browser: its network can send a call twice.
jest.mock('@/platform/network', () => ({ systemMayResend: true, isHasNetwork: async () => true }));
jest.mock('@/framework/drafts/deviceCipher');

type Row = Record<string, any>;

/** What was read so shortly before the app was killed may be gone with it. */
const JUST_MS = 1000;
const LINES = 'scf_sayimfisi_kalemi';

/** Something that was read, or a quantity that was corrected by so much. */
interface Given {
  stock: string;
  amount: number;
  at: number;
  /** All that stood there while he typed the amount: of this the last keys may be gone with the app. */
  stood?: number[];
  /** Until it is known that others count here, nobody can tell the same amount from the own. */
  isAlike?: boolean;
}

async function walk(seed: number, where: number): Promise<void> {
  const die = createRandom(seed);
  const { chance, integerBelow, pick: one } = die;
  const demo = createDemoCompany('demo', where);
  const chosen = await demo.fetchLoginData();
  const slip = demo.findRow('scf_sayimfisi', 'fisno', 'SY000002');
  const wrong: string[] = [];

  function sums(): Map<string, Big> {
    const filters = [{ field: '_key_scf_sayimfisi', operator: '=', value: slip._key }];
    const rows: Row[] = demo.fetchResult(`${LINES}_listele`, { filters, limit: 500 });
    const all = Map.groupBy(rows, row => String(row.stokadi));
    return new Map([...all].map(([name, own]) => [name, sumField(own, 'anamiktar')]));
  }
  const before = sums();
  /** What was read, by a number of its own that goes along with the code. */
  const given = new Map<number, Given>();
  const others: Given[] = [];
  /** Of these he was told that the sum may not be what he has read. */
  const told = new Set<string>();
  /** When the network has sent them twice. */
  const doubled = new Map<string, number>();
  let killedAt = 0;
  /** Read so shortly before that it may be gone. */
  const inHand = new Set<number>();
  /** When something was counted last, and what. */
  let countedAt = 0;
  let counted: Row = {};

  const sentAt = new WeakMap<Row, number>();
  const done = new WeakSet();
  const isChange = (method: string, args: Row) => {
    if (!sentAt.has(args)) sentAt.set(args, Date.now());
    return method.startsWith(LINES) && method.endsWith('_ekle');
  };
  function callServer(method: string, args: Row, how?: 'lost' | 'late'): CallOutcome {
    if (how === 'lost') demo.addFault({ kind: 'lost', method });
    const was = sums();
    const outcome = demo.callServer(method, args);
    if (!isChange(method, args)) return outcome;
    const [name] = [...sums()].find(([stock, sum]) => !was.get(stock)?.eq(sum)) ?? [];
    phone.addToLog(`  server: ${name} ${args.kart.sayimmiktari} ${outcome.state}`);
    if (!name) return outcome;
    if (done.has(args) || how === 'late') {
      // Three of one are more than anybody looks for.
      if (doubled.has(name)) told.add(name);
      doubled.set(name, Date.now());
    }
    // The app that sent it is no more.
    if (sentAt.get(args)! < killedAt) told.add(name);
    done.add(args);
    if (how !== 'late') counted = { method, args, name, at: Date.now() };
    return outcome;
  }
  /** Somebody else finds more of the same. */
  function changeAsColleague(): void {
    const { method, args, name } = counted;
    if (!method || args.kart.islemturu === 'SERI') return;
    const sayimmiktari = one(['50', args.kart.sayimmiktari]);
    const { state } = demo.callAsColleague(method, { kart: { ...args.kart, sayimmiktari } }, 'depo');
    phone.addToLog(`  a colleague counts ${sayimmiktari} ${name} ${state}`);
    const isAlike = sayimmiktari !== '50' && !stocktake?.codeCounter.othersCountToo;
    if (state === 'done') others.push({ stock: name, amount: Number(sayimmiktari), at: Date.now(), isAlike });
  }
  const phone = new Phone(die, { callServer, isChange, changeAsColleague });
  mockPhone = phone;

  // ---- the app, until it is killed
  function launch() {
    const { callServer: call, whileRunning, isRunning, typeText } = phone.launchApp(chosen);
    const { webservice } = jest.requireActual<typeof import('@/core/webservice')>('@/core/webservice');
    const { OpenStocktake } = jest.requireActual<typeof import('./openStocktake')>('./openStocktake');
    jest.spyOn(webservice, 'pingWs').mockResolvedValue();
    jest
      .spyOn(webservice, 'call')
      .mockImplementation(async (method, args = {}, options = {}): Promise<any> => {
        const answer = await call(method, args, options.ms);
        // Where what is counted can't be read, nobody can tell whether it came twice.
        const isRead = method.startsWith(LINES) && method.endsWith('_listele');
        const isRefused = isRead && answer.state === 'refused';
        return isRefused ? webservice.call(method, args, options) : answer;
      });
    const open = () => {
      const stocktake = new OpenStocktake(slip as any);
      const { log } = stocktake.scans;
      log.watch(() => {
        for (const { name, detail, isRemark } of isRunning() ? log.get() : []) {
          if (!isRemark || told.has(stockOf(name))) continue;
          phone.addToLog(`  ${name}: ${detail}`);
          told.add(stockOf(name));
        }
      });
      return stocktake;
    };
    const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms)).then(whileRunning);
    return { wait, open, type: typeText };
  }

  // ---- what he does
  const cards: Row[] = demo.fetchResult('scf_stokkart_listele', { limit: 100 });
  const cheese = demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-LOT').aciklama;
  const goods = [
    ...cards
      .filter(card => card.barkodu && card.takip === '-' && !Number(card.ozelliksayisi))
      .slice(0, 4)
      .map(card => ({ no: card.barkodu, stock: card.aciklama, kind: 'multi_barcode', turu: '' })),
    ...['240115', '240116'].map(no => ({ no, stock: cheese, kind: 'multi_serial', turu: 'L' })),
  ];
  /** Where the server hasn't told it, a lot goes by its number. */
  const stockOf = (name: unknown): string => goods.find(({ no }) => no === name)?.stock ?? String(name);
  let stocktake: OpenStocktake | undefined;
  let serial = 0;

  const due = (stock: string): Big =>
    [...given.values(), ...others]
      .filter(each => each.stock === stock)
      .reduce((sum, each) => sum.plus(each.amount), before.get(stock) ?? new Big(0));

  function judge(when: string): void {
    const now = sums();
    for (const name of new Set([...given.values()].map(each => each.stock))) {
      const [is, should] = [now.get(name) ?? new Big(0), due(name)];
      // It is looked for again when the next one is in.
      const mayWait = doubled.get(name)! >= countedAt;
      const isUnclear = others.some(({ stock, isAlike }) => stock === name && (isAlike || doubled.has(name)));
      if (is.eq(should) || told.has(name) || mayWait || isUnclear) continue;
      wrong.push(`${when}: ${is} of ${name} counted, ${should} read`);
      told.add(name);
    }
  }

  /** A quantity that was typed has no number of its own: it is that of its code. */
  function givenOf({ entry: { tag, corrects } }: QueuedCode): Given {
    const name = stockOf(corrects?.name);
    return given.get(Number(tag)) ?? [...given.values()].findLast(({ stock }) => stock === name)!;
  }

  /** As the question about a code without an answer is drawn. */
  async function decides(scan: QueuedCode): Promise<void> {
    if (await stocktake!.codeCounter.resolveUnansweredCode(scan)) return;
    if (!(await stocktake!.codeCounter.fetchCountedText(scan))) return;
    const { stock } = givenOf(scan);
    told.add(stock);
    if (sums().get(stock)?.gte(due(stock))) stocktake!.codeCounter.markAsCounted(scan);
    else stocktake!.scans.retry(scan.id);
  }

  async function looks(): Promise<void> {
    const { scans } = stocktake!;
    for (let turn = 0; turn < 100; turn++) {
      await scans.waitUntilSent();
      await app.wait(1000);
      if (!scans.codes.get().length) {
        if (counted.at > countedAt) countedAt = Date.now();
        return void (await app.wait(60_000));
      }
      for (const scan of scans.failedCodes) {
        phone.addToLog(`  not counted: ${scan.text} ${scan.reason}`);
        if (scan.unsure) await decides(scan);
        else if (turn < 5) scans.retry(scan.id);
        else {
          scans.remove(scan.id);
          if (!given.delete(Number(scan.entry.tag)))
            givenOf(scan).amount = Number(scan.entry.corrects!.amount);
        }
      }
    }
    wrong.push('It never ends.');
  }

  async function opens(): Promise<void> {
    stocktake = app.open();
    const [loading, resuming] = [stocktake.load(), stocktake.restoreDraft()];
    // It opens slowly, and he has begun.
    if (chance(0.3)) await reads();
    await loading;
    for (let turn = 0; turn < 20 && !stocktake.record.get(); turn++) await stocktake.load();
    phone.addToLog(`  ${await resuming} codes were left`);
    await looks();
    // What he had in his hand when the app went he looks for, and counts it again if it isn't there.
    for (const tag of [...inHand].reverse()) {
      const own = given.get(tag);
      const isShort = () => own && due(own.stock).gt(sums().get(own.stock) ?? 0);
      while (isShort() && own!.stood?.length) own!.amount = own!.stood.pop()!;
      if (isShort()) given.delete(tag);
    }
    inHand.clear();
  }
  async function reads(): Promise<void> {
    for (let many = 1 + integerBelow(8); many > 0; many--) {
      const { no, stock, kind, turu } = one(goods);
      const amount = turu === 'S' || chance(0.7) ? 1 : 2 + integerBelow(9);
      const tag = ++serial;
      phone.addToLog(`  reads ${amount} ${no} ${stock}`);
      given.set(tag, { stock, amount, at: Date.now() });
      stocktake!.scans.add(kind, { no, miktar: String(amount), tag, ...(turu && { turu }) });
      if (chance(0.4)) await types(given.get(tag)!);
      await app.wait(150 + integerBelow(1500));
    }
  }
  /** How many there are, on the keys beside the code. Now and then he stops to count on. */
  async function types(of: Given): Promise<void> {
    const text = String(1 + integerBelow(one([9, 99, 300])));
    of.stood = [];
    const press = (now: string) => {
      stocktake!.scans.typeQuantity(now);
      of.stood!.push(of.amount);
      Object.assign(of, { amount: Number(now) || of.stood![0], at: Date.now() });
    };
    phone.addToLog(`  types ${text}`);
    await app.type(text, press);
    if (chance(0.8)) return;
    await app.wait(1500 + integerBelow(3000));
    press(`${text}${integerBelow(10)}`);
    phone.addToLog(`  and counts on to ${of.amount}`);
  }

  const doings = {
    reads,
    /** It was another quantity after all. */
    async mends() {
      const read = one(stocktake!.scans.log.get().filter(each => each.of && each.amount));
      if (!read) return reads();
      const amount = integerBelow(12);
      const tag = ++serial;
      phone.addToLog(`  mends ${read.amount} ${read.name} to ${amount}`);
      given.set(tag, { stock: stockOf(read.name), amount: amount - Number(read.amount), at: Date.now() });
      const { scans } = stocktake!;
      scans.correctQuantity(read, String(amount));
      // The correction has the number, too.
      for (const { entry } of scans.codes.get()) if (entry.corrects?.id === read.id) entry.tag = tag;
    },
    /** A line is taken away, with all that anybody has counted there. */
    async removes() {
      const filters = [{ field: '_key_scf_sayimfisi', operator: '=', value: slip._key }];
      const line = one(demo.fetchResult(`${LINES}_listele`, { filters }) as Row[]);
      if (!line) return;
      phone.addToLog(`  removes ${line.stokadi}`);
      const isGone = demo.callServer(`${LINES}_sil`, { key: line._key }).state === 'done';
      if (!isGone) return;
      before.delete(line.stokadi);
      for (const [tag, { stock }] of given) if (stock === line.stokadi) given.delete(tag);
      for (const each of others) if (each.stock === line.stokadi) each.amount = 0;
    },
  };

  async function step(name: string, does: () => Promise<unknown>): Promise<void> {
    phone.addToLog(name);
    try {
      if (await phone.runUntil(Promise.resolve().then(does))) return;
    } catch (error) {
      throw new Error([...phone.log, (error as Error).stack].join('\n'));
    }
    stocktake = undefined;
    killedAt = Date.now();
    for (const [tag, { at }] of given) if (at >= killedAt - JUST_MS) inHand.add(tag);
    for (const stock of doubled.keys()) told.add(stock);
    // The next one has to find out anew.
    for (const each of others) each.isAlike ||= each.amount !== 50;
    app = launch();
  }

  let app = launch();
  for (let turn = 0; turn < 10; turn++) {
    const name = one(Object.keys(doings) as (keyof typeof doings)[]);
    if (stocktake) await step(name, () => doings[name]().then(looks));
    else await step('opens', opens);
    if (stocktake) judge(`turn ${turn}`);
    if (stocktake && chance(0.2)) {
      // What was doubled is looked for while the count is open.
      for (const stock of doubled.keys()) told.add(stock);
      (stocktake as OpenStocktake).close();
      stocktake = undefined;
    }
  }
  phone.hasFaults = false;
  await step('evening', () => phone.killApp());
  await step('evening', opens);
  judge('evening');
  if (wrong.length) throw new Error([...phone.log, ...new Set(wrong)].join('\n'));
}

testRandomDays('all that was read is counted once', walk, 20, [114, 723]);
