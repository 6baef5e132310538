import { methods, shelfSlipKinds, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import { Big } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import type { ScanLogEntry } from '@/framework/barcode/scanQueue';
import { scanOf } from '@/framework/barcode/testing';
import { askUserWith } from '@/framework/form/testing';
import { createDemoCompany, createRandom, Phone, testRandomDays } from '../../demo-server/testing.ts';
import type { OpenShelfSlip } from './slips/openShelfSlip';
import { sumByOrderLine } from './slips/slipDocuments';

/**
 * Days between the shelves, walked at random: what a scanner has read is on its shelf once, as the log says, whatever the
 * network, the app or a colleague does. A day that goes wrong tells its story. DAYS=500 walks more of them, DAY=7 begins
 * with that one.
 */

let mockPhone: Phone;
jest.mock('@/platform/storage', () => ({ storage: mockPhone?.storage() }));
// A browser: its network can send a call twice.
jest.mock('@/platform/network', () => ({ systemMayResend: true, isHasNetwork: async () => true }));
jest.mock('@/framework/drafts/deviceCipher');

let mockAsk: (question: { title: string; text: string; choices: readonly string[] }) => Promise<string>;
jest.mock('@/ui/dialogs/dialogs', () => ({
  askUser: (question: any) => mockAsk(question),
  showWarningDialog: (text: string) => mockAsk({ title: '', text, choices: ['Tamam'] }),
  // He prints nothing.
  openDialog: async () => undefined,
}));

type Row = Record<string, any>;

/** What was read so shortly before the app was killed may be gone with it. */
const JUST_MS = 1000;

/** Sums by goods and shelves: "Defter, A-01-02 > B-01-01". */
class Sums extends Map<string, Big> {
  add(name: string, amount: unknown): void {
    this.set(name, this.of(name).plus(String(amount ?? 0)));
  }
  of(name: string): Big {
    return this.get(name) ?? new Big(0);
  }
}

/** Goods that are carried to a shelf, from one, or from one to another. */
interface Carry {
  goods: string;
  amount: number;
  shelves: string[];
  codes: string[];
  /** When its last code was read. */
  at: number;
}
const nameOf = ({ goods, shelves }: Carry) => `${goods}, ${shelves.join(' > ')}`;

/** One slip, and what its user knows of it. */
interface Work {
  tag: string;
  turu: string;
  /** What the goods are fetched for. */
  paper?: { belgeturu: string; row: any };
  isClosed?: boolean;
  key?: any;
  /** What he has seen booked. */
  seen: Sums;
  /** What others have booked there. */
  others: Sums;
  /** What he has carried and not seen booked yet. */
  carried: Carry[];
  /** Of these he was told that more has come together than he sent. */
  told: Set<string>;
  /** When the network has sent them twice. */
  doubled: Map<string, number>;
  bookedAt: number;
  /** Its quantity is being corrected. */
  mending?: string;
  /** He was told that documents don't have all of it. */
  lacks?: boolean;
  /** A call for a document has arrived when nobody expected it any more. */
  isTwice?: boolean;
  /** Booked otherwise than he has carried it. */
  odd: string[];
}

async function walk(seed: number, where: number): Promise<void> {
  const die = createRandom(seed);
  const { chance, integerBelow, pick: one } = die;
  const demo = createDemoCompany('demo', where);
  const chosen = await demo.fetchLoginData();
  const wrong: string[] = [];

  const sentAt = new WeakMap<Row, number>();
  const booked = new WeakSet();
  let booking: Row = {};
  const isBooking = (method: string, { islem }: Row) =>
    /_fisi_(ekle|guncelle)$|_faturalandir$|_donustur$/.test(method) || /sil|kapat/.test(islem);
  const isChange = (method: string, args: Row) => {
    if (!sentAt.has(args)) sentAt.set(args, Date.now());
    return isBooking(method, args);
  };
  function callServer(method: string, args: Row, how?: 'lost' | 'late'): CallOutcome {
    if (how === 'lost') demo.addFault({ kind: 'lost', method });
    const outcome = demo.callServer(method, args);
    if (outcome.state === 'done' && method === methods.siparisDonustur) {
      if (chance(0.6)) helps(now!);
      // It was sent again meanwhile.
      if (how === 'late') now!.isTwice = true;
    }
    if (outcome.state === 'done' && method === methods.rafYeriFisiGuncelle) {
      const { stokkartaciklama, rafyerikodu } = stepsOf(args.kart._key)[0]!;
      const name = `${stokkartaciklama}, ${rafyerikodu}`;
      const at = sentAt.get(args)!;
      const of = works.find(({ key }) => String(key) === String(args.kart._key))!;
      if (booked.has(args) || how === 'late') {
        // Three of one are more than anybody looks for.
        if (of.doubled.has(name)) of.told.add(name);
        of.doubled.set(name, Date.now());
      }
      // The app that sent it is no more.
      if (at < killedAt) of.told.add(name);
      booked.add(args);
      booking = args.kart;
    }
    if (isBooking(method, args))
      phone.addToLog(`  server: ${method} ${args.kart?.miktar ?? ''} ${outcome.state}`);
    return outcome;
  }
  /** Somebody else puts some more of the same where he has just been. */
  function changeAsColleague(): void {
    const kart: Row = { ...booking, miktar: '10' };
    const of = works.find(({ key }) => String(key) === String(kart._key));
    const { state } = demo.callAsColleague(methods.rafYeriFisiGuncelle, { kart }, 'depo');
    if (!of || state !== 'done') return;
    const { stokkartaciklama, rafyerikodu } = stepsOf(kart._key)[0]!;
    phone.addToLog(`  a colleague books 10 ${stokkartaciklama}, ${rafyerikodu}`);
    of.others.add(`${stokkartaciklama}, ${rafyerikodu}`, 10);
  }
  const phone = new Phone(die, { callServer, isChange, changeAsColleague });
  mockPhone = phone;

  // ---- the app, until it is killed
  function launch() {
    const { callServer: call, whileRunning, isRunning, typeText } = phone.launchApp(chosen);
    const { webservice } = jest.requireActual<typeof import('@/core/webservice')>('@/core/webservice');
    const { appServices } =
      jest.requireActual<typeof import('@/framework/appServices')>('@/framework/appServices');
    const { grantRights } = jest.requireActual<typeof import('@/core/testing')>('@/core/testing');
    grantRights();
    const { navigation } = jest.requireActual<typeof import('@/core/navigation')>('@/core/navigation');
    const { OpenForm } =
      jest.requireActual<typeof import('@/framework/form/openForm')>('@/framework/form/openForm');
    const { NewDocumentsForm } =
      jest.requireActual<typeof import('./slips/newDocumentsForm')>('./slips/newDocumentsForm');
    const { closeShelfSlip } =
      jest.requireActual<typeof import('./slips/closeShelfSlip')>('./slips/closeShelfSlip');
    const showMessage = (text: string | readonly string[]) => phone.addToLog(`  ! ${text}`);
    const slips = jest.requireActual<typeof import('./slips/openShelfSlip')>('./slips/openShelfSlip');
    jest
      .spyOn(webservice, 'call')
      .mockImplementation(async (method, args = {}, options = {}): Promise<any> => {
        const answer = await call(method, args, options.ms);
        // Where what is booked can't be read, nobody can tell whether it came twice.
        const isRefused = method === 'scf_rafyeri_fisi_islemler_listele' && answer.state === 'refused';
        return isRefused ? webservice.call(method, args, options) : answer;
      });
    jest.spyOn(webservice, 'pingWs').mockResolvedValue();
    mockAsk = ({ title, text, choices }) => {
      const isSecond = /^(Eksik Kalemler|Belgede Olmayan Ürünler)$/.test(title) && now?.isClosed === false;
      const answer = choices[isSecond ? 1 : 0]!;
      if (title === 'Belge Oluşturulmuş' && now) now.lacks = true;
      if (isRunning()) phone.addToLog(`  ? ${title}: ${text.replaceAll('\n', ' / ')} [${choices}] ${answer}`);
      return whileRunning(answer);
    };
    appServices.askUser = askUserWith((title, text, choices) => mockAsk({ title, text, choices }));
    // The new document's header: he takes it as it is.
    jest.spyOn(navigation, 'openScreen').mockImplementation(async (_, props: any): Promise<any> => {
      let answer: unknown;
      let isOpen = true;
      const form = new OpenForm(NewDocumentsForm.def, props, { ...appServices, showMessage }, given => {
        answer = given;
        isOpen = false;
      });
      await form.load();
      for (let turn = 0; turn < 6 && isOpen; turn++) {
        await form.save();
        phone.addToLog(`  saved: ${!isOpen} ${form.problem.get()}`);
      }
      return answer;
    });
    const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms)).then(whileRunning);
    return { isOn: isRunning, wait, type: typeText, finish: closeShelfSlip, OpenSlip: slips.OpenShelfSlip };
  }

  // ---- what he knows
  const rows: Row[] = demo.fetchResult(methods.rafYeriStokMiktar, { limit: 500 });
  const cards: Row[] = demo
    .fetchResult('scf_stokkart_listele', { limit: 100 })
    .filter((card: Row) => card.barkodu && card.takip === '-' && !Number(card.ozelliksayisi))
    .slice(0, 4);
  const warehouse = demo.fetchResult(methods.rafYeriTakipliDepolar)[0][0];
  const places: Row[] = demo
    .fetchResult('scf_rafyeri_listele', { limit: 100 })
    .filter((row: Row) => String(row._key_sis_depo?._key ?? row._key_sis_depo) === String(warehouse));
  const shelves: string[] = places.map(({ kod }) => kod);
  const papers = [
    ...['IR000001', 'IR000004', 'IR000007'].map(no => ({
      belgeturu: shelfSlipSources.IRS,
      row: demo.findRow('scf_irsaliye', 'fisno', no),
    })),
    ...['SP000028', 'SP000031'].map(no => ({
      belgeturu: shelfSlipSources.SIP,
      row: demo.findRow('scf_siparis', 'fisno', no),
    })),
  ];
  const works: Work[] = [];
  let now: Work | undefined;
  let open: OpenShelfSlip | undefined;
  let killedAt = 0;
  let last: { text: string; at: number } | undefined;
  /** Booked right before the app was killed: its next run may say it once more. */
  let saidLast: string | undefined;

  /** The newest first. */
  const stepsOf = (slip: unknown): Row[] =>
    demo.fetchResult('scf_rafyeri_fisi_islemler_listele', {
      params: { __firma: 1, __donem: 2, __where: [['_key_scf_rafyeri_fisi', '=', slip]] },
      limit: 500,
    });

  function serverSums({ key }: Work): Sums {
    const sums = new Sums();
    for (const { stokkartaciklama, rafyerikodu, miktar } of stepsOf(key))
      sums.add(`${stokkartaciklama}, ${rafyerikodu}`, miktar);
    return sums;
  }

  function judge(when: string, of: Work): void {
    const server = serverSums(of);
    for (const name of new Set([...server.keys(), ...of.seen.keys()])) {
      const should = of.seen.of(name).plus(of.others.of(name));
      // It is looked for again after the next booking.
      const mayWait = of.doubled.get(name)! >= of.bookedAt;
      // Where others have booked, too, nobody can tell.
      if (of.doubled.has(name) && of.others.has(name)) continue;
      if (!server.of(name).eq(should) && !of.told.has(name) && !mayWait)
        wrong.push(`${when}: ${of.tag} has ${server.of(name)} of ${name}, seen were ${should}`);
    }
  }

  // ---- what he does
  async function begins(of: Work): Promise<void> {
    now = of;
    const found = demo.findRow(methods.rafYeriFisiListele.replace('_listele', ''), 'aciklama', of.tag);
    of.key ??= found?._key;
    const { turu, tag, key } = of;
    const slip = new app.OpenSlip(
      key ? { mod: 'Modify', data: { _key: key } } : { mod: 'New', data: { turu } },
    );
    for (let turn = 0; turn < 20 && !slip.isReady.get(); turn++) await slip.load();
    if (!key) {
      slip.changeHeader({
        fisno: tag,
        aciklama: tag,
        belgeturu: of.paper?.belgeturu ?? shelfSlipSources.none,
      });
      for (let turn = 0; turn < 20 && of.paper && !slip.documents.get().length; turn++)
        phone.addToLog(`  ${of.paper.row.fisno}: ${await slip.addFoundDocument([of.paper.row])}`);
      for (let turn = 0; turn < 20 && !slip.recorder.get(); turn++)
        phone.addToLog(`  start: ${await slip.startSlip()}`);
      of.key = slip.header.get()._key;
    }
    open = slip;
    // Its answer was lost with the app.
    of.isClosed = slip.header.get().surec === shelfSlipStates.done;
    if (of.isClosed) return;
    const reads = slip.recorder.get()!.scans.log;
    let known: readonly ScanLogEntry[] = [];
    const { isOn } = app;
    reads.watch(() => {
      if (!isOn()) return;
      for (const read of reads.get()) {
        if (read.isRemark) {
          of.told.add(read.name);
          continue;
        }
        const before = known.find(each => each.id === read.id);
        if (before?.amount === read.amount) continue;
        const name = `${read.name}, ${read.detail}`;
        const text = `${name} ${read.amount}`;
        phone.addToLog(`  booked ${text}`);
        // He may have carried the same once more since.
        const isSaidAgain =
          saidLast === text &&
          serverSums(of)
            .of(name)
            .eq(of.seen.of(name).plus(of.others.of(name)));
        saidLast = undefined;
        last = { text, at: Date.now() };
        of.bookedAt = Date.now();
        if (isSaidAgain) continue;
        of.seen.add(name, new Big(read.amount!).minus(before?.amount ?? 0));
        if (read.amount === '0') continue;
        const done = of.carried.findIndex(each => `${nameOf(each)} ${each.amount}` === text);
        if (done < 0) of.odd.push(text);
        else of.carried.splice(done, 1);
      }
      known = reads.get();
    });
  }

  /** Of what a document still wants, or anything. */
  function plan(of: Work): Carry | undefined {
    const { turu, paper, carried } = of;
    if (paper) {
      const isCarried = (line: Row) => carried.some(({ goods }) => goods === line.stokkartaciklama);
      const line = one(wantedFor(of).filter(each => !isCarried(each)));
      if (!line) return undefined;
      const { stokkartaciklama: goods, barkodlar: code, kalanmiktar } = line;
      const { kod } = one(
        rows.filter(row => row.stokkartkodu === line.stokkartkodu && shelves.includes(row.kod)),
      );
      const left = Number(kalanmiktar);
      const amount = left > 1 && chance(0.4) ? 2 + integerBelow(left - 1) : left;
      // Read once, it is all that is wanted.
      const codes = amount === left ? [code] : one([[`${amount} ${code}`], Array(amount).fill(code)]);
      return { goods, amount, shelves: [kod], codes: [...codes, kod, kod], at: 0 };
    }
    const card = one(cards);
    const lies = rows.filter(row => row.stokkartkodu === card.stokkartkodu && shelves.includes(row.kod));
    const from = one(lies).kod;
    const to = one(shelves.filter(shelf => shelf !== from));
    const way = { [shelfSlipKinds.entry]: [to], [shelfSlipKinds.exit]: [from] }[turu] ?? [from, to];
    const amount = 1 + integerBelow(3);
    const codes = chance(0.5) ? [`${amount} ${card.barkodu}`] : Array(amount).fill(card.barkodu);
    return { goods: card.aciklama, amount, shelves: way, codes: [...codes, ...way, way.at(-1)!], at: 0 };
  }

  /** The stock in hand is shown with its shelves, and he puts right what isn't as he has carried it. */
  async function corrects(of: Work): Promise<void> {
    const task = open!.recorder.get()!;
    const movement = task.input.pendingMovement.get()!;
    const meant = of.carried.find(({ goods }) => goods === movement.name);
    if (!meant) return;
    const [place, target] = meant.shelves.map(shelf => places.find(({ kod }) => kod === shelf) as any);
    task.input.setShelf(place, 'shelf');
    if (target) task.input.setShelf(target, 'targetShelf');
    if (Number(movement.amount) !== meant.amount)
      await app.type(String(meant.amount), amount => task.input.setQuantity(amount));
  }

  /** He looks at the screen, and does what it wants of him. */
  async function looks(of: Work): Promise<void> {
    if (of.isClosed) return;
    const task = open!.recorder.get()!;
    let isTold = false;
    let tries = 0;
    for (let turn = 0; turn < 200; turn++) {
      await app.wait(1000);
      const problem = task.input.problem.get();
      const isWaiting = task.scans.codes.get().some(scan => scan.state !== 'failed');
      const sent = task.input.pendingMovement.get()?.sent;
      if (sent === 'now' || (isWaiting && !problem)) continue;
      if (problem) phone.addToLog(`  reads: ${problem}`);
      if (sent) {
        if ((await task.sender.settleUnansweredMovement()) !== undefined) continue;
        // Nobody can tell but he himself, who counts what lies there.
        const name = `${task.input.pendingMovement.get()!.name}, ${task.input.shelfCodes}`;
        of.told.add(name);
        if (
          serverSums(of)
            .of(name)
            .gt(of.seen.of(name).plus(of.others.of(name)))
        )
          task.sender.completeMovement();
        else await task.sender.addMovement();
      } else if (task.input.pendingMovement.get()) {
        await corrects(of);
        if (tries++ < 9) await task.sender.addMovement({ isByUser: true });
        else {
          // The server doesn't want it: it is put aside.
          isTold = true;
          task.input.dropMovement();
        }
      } else if (task.scans.failedCodes.length) {
        isTold = true;
        for (const { id, text, reason } of task.scans.failedCodes) {
          phone.addToLog(`  not read: ${text} ${reason}`);
          if (of.mending) of.told.add(of.mending);
          // He knows that these aren't in, also if the app is killed now.
          of.carried = of.carried.filter(({ codes }) => !codes.some(code => code.endsWith(String(text))));
          task.scans.remove(id);
        }
      } else if (!isWaiting) {
        for (const carry of of.carried)
          if (!isTold && !(carry.at > killedAt - JUST_MS))
            wrong.push(`${of.tag}: ${carry.amount} ${nameOf(carry)} is gone`);
        if (!isTold) wrong.push(...of.odd.map(text => `${of.tag}: ${text} was booked, and not carried`));
        of.carried = [];
        of.odd = [];
        await app.wait(60_000);
        return;
      }
    }
    wrong.push('It never ends.');
  }

  async function carries(of: Work): Promise<void> {
    const { scans } = open!.recorder.get()!;
    let forgotten: string[] = [];
    for (let many = 1 + integerBelow(3); many > 0; many--) {
      const carry = plan(of);
      if (!carry) break;
      phone.addToLog(`  carries ${carry.amount} ${carry.goods}: ${carry.codes}`);
      of.carried.push(carry);
      // With the next goods in hand he remembers that the shelf wants to be read twice.
      const isOne = carry.codes[0] !== carry.codes[1];
      const codes = carry.codes.toSpliced(isOne ? 1 : 0, 0, ...forgotten);
      forgotten = chance(0.2) ? codes.splice(-1) : [];
      for (const code of codes) {
        carry.at = Date.now();
        scans.add('barkod', scanOf(code));
        await app.wait(200 + integerBelow(1500));
      }
    }
    await looks(of);
  }

  /** It was another quantity after all. */
  async function mends(of: Work): Promise<void> {
    const task = open!.recorder.get()!;
    const read = one(task.scans.log.get().filter(each => each.of && Number(each.amount)));
    if (!read) return carries(of);
    const amount = one([0, 1, 2, 3, 4].filter(each => each !== Number(read.amount)));
    phone.addToLog(`  mends ${read.amount} ${read.name}, ${read.detail} to ${amount}`);
    const way = read.detail!.split(' > ');
    if (amount) of.carried.push({ goods: read.name, amount, shelves: way, codes: [], at: Infinity });
    of.mending = `${read.name}, ${read.detail}`;
    task.scans.correctQuantity(read, String(amount));
    await looks(of);
    of.mending = undefined;
  }

  const wantedFor = ({ paper }: Work): Row[] =>
    demo
      .fetchResult('scf_rafyeri_fisi_belge_kalemleri_listele', { params: { belgeKeys: [paper!.row._key] } })
      .filter((line: Row) => Number(line.kalanmiktar) > 0);

  /** Somebody else still fetches one for it: the new document doesn't have that. */
  function helps(of: Work): void {
    const line = one(wantedFor(of));
    const place = rows.find(row => row.stokkartkodu === line?.stokkartkodu && shelves.includes(row.kod));
    if (!place) return;
    const kart = {
      ...line,
      _key: of.key,
      _key_scf_rafyeri: place._key_scf_rafyeri,
      miktar: '1',
      serilot: '',
    };
    if (demo.callAsColleague(methods.rafYeriFisiGuncelle, { kart }, 'depo').state !== 'done') return;
    phone.addToLog(`  a colleague fetches 1 ${line.stokkartaciklama}, ${place.kod}`);
    of.others.add(`${line.stokkartaciklama}, ${place.kod}`, 1);
  }

  /** The slip is done, and what it was fetched for becomes an invoice or a dispatch note. */
  async function closes(of: Work): Promise<void> {
    of.isClosed = false;
    for (let turn = 0; turn < 5 && !of.isClosed; turn++) {
      of.isClosed = await app.finish(open!);
      phone.addToLog(`  closed: ${of.isClosed}`);
      await app.wait(1000);
    }
  }
  function judgeClosed(of: Work): void {
    const made: Row[] = demo.fetchResult(methods.rafYeriFisiIslem, {
      islem: 'yazdirilacakbelgeler',
      _key: of.key,
    });
    const { surec } = demo.fetchResult(methods.rafYeriFisiGetir, { key: of.key });
    const isDone = String(surec) === shelfSlipStates.done;
    if (of.isClosed && !isDone) wrong.push(`${of.tag} was called closed`);
    const isOrder = of.paper?.belgeturu === shelfSlipSources.SIP;
    if ((!isOrder && made.length > 1) || (isDone && of.paper && !made.length))
      wrong.push(`${of.tag} has become ${made.length} documents`);
    if (!isDone || !isOrder || of.lacks || of.isTwice) return;
    const fetched = demo.fetchResult(methods.rafYeriFisiIslem, {
      islem: 'sipariskalemisevk',
      rafyerifisi: of.key,
    });
    const keys = made.map(({ _key }) => String(_key));
    const billed = ['scf_fatura', 'scf_irsaliye'].flatMap((tag): Row[] =>
      demo
        .fetchResult(`${tag}_listele_ayrintili`, { limit: 1000 })
        .filter((line: Row) => keys.includes(String(line[`_key_${tag}`]))),
    );
    const [left, sold] = [fetched, billed].map(lines => String(Object.entries(sumByOrderLine(lines)).sort()));
    if (left !== sold) wrong.push(`${of.tag}: ${left} were fetched, ${sold} are on documents`);
  }

  async function step(name: string, does: () => Promise<unknown>): Promise<void> {
    phone.addToLog(name);
    try {
      if (await phone.runUntil(Promise.resolve().then(does))) return;
    } catch (error) {
      throw new Error([...phone.log, (error as Error).stack].join('\n'));
    }
    open = undefined;
    killedAt = Date.now();
    // What was doubled is looked for once nothing waits any more. That is forgotten with the app.
    // The next run goes on with the correction, but its log knows nothing of the old quantity: he looks himself.
    if (now?.mending) now.told.add(now.mending);
    for (const name of now?.doubled.keys() ?? []) now!.told.add(name);
    saidLast = last && Date.now() - last.at < JUST_MS ? last.text : undefined;
    last = undefined;
    app = launch();
  }

  const newWork = (): Work => ({
    tag: `R${works.length}`,
    ...one([
      { turu: shelfSlipKinds.entry },
      { turu: shelfSlipKinds.exit },
      { turu: shelfSlipKinds.transfer },
      { turu: shelfSlipKinds.exit, paper: papers.splice(integerBelow(papers.length), 1)[0] },
    ]),
    seen: new Sums(),
    others: new Sums(),
    carried: [],
    told: new Set(),
    doubled: new Map(),
    bookedAt: 0,
    odd: [],
  });

  let app = launch();
  for (let turn = 0; turn < 10; turn++) {
    const of = now ?? newWork();
    if (!now) works.push(of);
    now = of;
    if (open) await (chance(0.2) ? step('mends', () => mends(of)) : step('carries', () => carries(of)));
    else await step('begins', () => begins(of).then(() => looks(of)));
    if (open) judge(`turn ${turn}`, of);
    // An order can go in parts.
    const isEnough = chance(of.paper?.belgeturu === shelfSlipSources.SIP ? 0.4 : 0.1);
    if (open && (isEnough || (of.paper && !plan(of)))) await step('closes', () => closes(of));
    if (open && (of.isClosed || chance(0.2))) {
      open.close();
      open = undefined;
      now = undefined;
    }
  }
  phone.hasFaults = false;
  for (const of of works) {
    void phone.killApp();
    app = launch();
    await step('evening', () => begins(of).then(() => looks(of)));
    judge('evening', of);
    judgeClosed(of);
  }
  if (wrong.length) throw new Error([...phone.log, ...new Set(wrong)].join('\n'));
}

testRandomDays('all that was read is on its shelf once', walk, 8, [22]);
