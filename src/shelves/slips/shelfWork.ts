import { Cell } from '@/core/cell';
import { changes } from '@/core/changes';
import { type Key, keyText, sameKey } from '@/core/keys';
import { methods, shelfSlips } from '@/core/methods';
import { amount as amountOf, Big, showNumber, toBig, total } from '@/core/numbers';
import { translate } from '@/core/translate';
import { mayBeDone, reasonOf } from '@/core/webservice';
import { Patience, type Wire, wire } from '@/framework/barcode/patience';
import { type LoggedRead, type Read, type Scan, type ScanEntry, ScanQueue } from '@/framework/barcode/queue';
import { confirmQuantity, isUnusual } from '@/framework/barcode/usual';
import { Tally } from '@/framework/delivery/tally';
import { type Io, outside } from '@/framework/io';
import { Draft } from '@/framework/kept/draft';
import { beep, missSound } from '@/platform/sound';
import { Goods, type Kind, MOST } from './goods';
import { Picking } from './picking';
import {
  bookingOf,
  freeLine,
  hasDocuments,
  isNumbered,
  isTransfer,
  lacking,
  lacksNumber,
  type Movement,
  type Place,
  type Row,
  type Slip,
} from './slip';

const FIRST = 'Önce bu ürünü işleme ekleyin ya da kaldırın. Sonra okuttuklarınız sırada bekliyor.';
const NOT_BOOKED = 'Sunucudan yanıt gelmedi, işlem eklenmemiş. Tekrar ekleyin.';
const NO_ANSWER = 'Sunucudan yanıt gelmedi. İşlemin eklenip eklenmediği bilinmiyor.';

const UNHEARD = 'Sunucuya erişilemiyor!';

/** Where the server doesn't name it, it can be any stock's. */
const isOf = ({ _key_scf_stokkart: key }: Row, stock: unknown): boolean =>
  key === undefined || sameKey(key, stock);

/** What it takes to book it once more. */
interface Booked {
  movement: Movement;
  place: Place;
  target?: Place;
  /** Its key, where the server has told it. */
  operation?: unknown;
}

export interface Problem {
  text: string;
  /** It was sent, and nobody knows whether it was carried out. */
  unsure?: boolean;
}

/** What isn't booked yet. */
interface Left {
  scans: Omit<Scan<Kind>, 'id'>[];
  movement?: Movement;
  place?: Place;
  target?: Place;
  lastRead?: Key;
  /** The stock in hand was sent as this, and nobody knows whether it was booked. */
  unsure?: Read;
  was?: string;
}

/**
 * The goods of one slip on their way to their shelves. Codes are taken in the order in which they were read: first a
 * stock, then the shelf that it belongs to; the same shelf once more books it, for hands that can't press a button. The
 * next stock waits until the one before is booked, so no code can push another one out.
 */
export class ShelfWork {
  /** The stock in hand. */
  readonly movement = new Cell<Movement | undefined>(undefined);
  /** They stay for the next stock. */
  readonly place = new Cell<Place | undefined>(undefined);
  readonly target = new Cell<Place | undefined>(undefined);
  readonly problem = new Cell<Problem | undefined>(undefined);
  readonly adding = new Cell(false);
  readonly calls: Patience;
  private readonly goods: Goods;
  readonly scans = new ScanQueue<Kind>(async (kind, [entry]) => {
    const taken = await this.take(kind, entry!);
    return taken === true || { reason: taken, text: entry!.no };
  }, true);
  private draft?: Draft<Left>;
  private waiting?: () => void;
  /** The shelf that was read last for the stock in hand. */
  private lastRead?: Key;
  /** Shelves that didn't fit. The right one takes them away. */
  private readonly misread = new WeakSet<ScanEntry>();
  private booking?: Promise<void>;
  /** What was sent last, for the log. */
  private sent: Read = { name: '' };
  /** It takes the place of this line of the log. */
  private corrected?: number;
  /** The user was asked whether so much is meant. */
  private odd?: string;
  private left = false;
  /** So much of the stock in hand was booked there before it was sent. */
  private was?: Big;
  private readonly titles = new Map<string, string>();
  private readonly sums = new Tally(
    names => this.readSums(names),
    (name, sent, more) => this.tellMore(name, sent, more),
  );
  /** What goods are wanted from the shelves. */
  readonly picking?: Picking;

  constructor(
    readonly slip: Slip,
    readonly documents: readonly Key[],
    /** Decimals of quantities, and whether the quantity of a lot is proposed. */
    private readonly company: { decimals: number; lots: boolean },
    io: Wire = wire,
    private readonly question: Io['ask'] = outside.ask,
  ) {
    this.calls = new Patience(io);
    this.goods = new Goods(slip, documents, this.calls);
    if (hasDocuments(slip)) this.picking = new Picking(slip, documents, this.calls);
    for (const cell of [this.scans.scans, this.movement, this.place, this.target, this.adding, this.problem])
      cell.watch(this.keep);
    this.problem.watch(() => this.waiting?.());
    for (const cell of [this.scans.scans, this.movement]) cell.watch(this.checkSums);
  }

  private keep = (): void =>
    this.draft?.keep(() => {
      if (!this.isBusy) return undefined;
      const unsure = this.adding.get() || this.problem.get()?.unsure ? this.sent : undefined;
      const [movement, place, target] = [this.movement.get(), this.place.get(), this.target.get()];
      const scans = this.scans.scans.get().map(({ id, ...scan }) => scan);
      const { lastRead, was } = this;
      return { head: { scans, movement, place, target, lastRead, unsure, was: was?.toFixed() } };
    });

  /** Goes on with what an earlier visit, or an app that was killed, has left. */
  async resume(): Promise<void> {
    const { draft, head: left } = await Draft.goOn<Left>(`shelf ${keyText(this.slip._key)}`);
    if (this.left) return draft.release();
    this.draft = draft;
    if (left && !this.movement.get()) {
      this.place.set(left.place);
      this.target.set(left.target);
      this.lastRead = left.lastRead;
      this.movement.set(left.movement);
      if (left.unsure !== undefined) {
        this.sent = left.unsure;
        this.was = toBig(left.was);
        this.problem.set({ text: translate._(NO_ANSWER), unsure: true });
        void this.settle();
      }
    }
    // What failed without a reason was given up with its screen.
    this.scans.bring(left?.scans.map(one => (one.reason ? one : { ...one, state: 'waiting' })) ?? []);
    this.keep();
  }

  /** What isn't booked is on the device, and goes on the next time. */
  get isKept(): boolean {
    return !!this.draft?.isKept;
  }

  get decimals(): number {
    return this.company.decimals;
  }

  close(): void {
    this.left = true;
    this.calls.close();
    this.scans.stop();
    this.waiting?.();
    this.draft?.release(Promise.all([this.scans.settled(), this.booking]));
  }

  /** Codes, or a stock without its place, that would be lost with the screen. */
  get isBusy(): boolean {
    return this.scans.scans.get().length > 0 || !!this.movement.get();
  }

  private async until(isSo: () => boolean): Promise<void> {
    while (!isSo() && !this.left)
      await new Promise<void>(resolve => {
        this.waiting = resolve;
      });
  }

  private async take(kind: Kind, entry: ScanEntry): Promise<true | string> {
    const code = String(entry.no ?? '').trim();
    const many = toBig(entry.miktar) ?? new Big(1);
    // What is read meanwhile belongs to the next stock.
    await this.booking;
    // A shelf that is read now must not change what is being asked about.
    await this.until(() => !this.problem.get()?.unsure);
    if (this.left) return '';
    if (kind === 'raf') return (await this.takePlace(code, entry)) ?? translate._('Raf yeri bulunamadı.');
    const now = this.movement.get();
    if (now && code === now.code && (await this.addPiece(now, kind, many))) return true;
    // A line that was only picked from the list gives way to the goods themselves, or to others.
    const picked = now && !now.code && !lacksNumber(now) ? now : undefined;
    if (now) {
      const placed = await this.takePlace(code, entry);
      if (placed) return placed;
      if (lacksNumber(now)) {
        await this.hold({ ...now, code, line: await this.goods.withLot(now.line, code) });
        return true;
      }
    }
    if (now && !picked) {
      void missSound();
      this.problem.set({ text: translate._(FIRST) });
      await this.until(() => !this.movement.get());
      if (this.left) return '';
    }
    this.goods.expect(kind, code);
    const answer = await this.goods.find(kind, code);
    if (answer.state !== 'done') return reasonOf(answer);
    const rows = answer.reply.result ?? [];
    await this.booking;
    if (rows.length) {
      await this.show(code, rows, kind, many.eq(1) ? '' : many.toFixed(), picked);
      return true;
    }
    // No stock has this code: perhaps it hangs on a shelf.
    const placed = await this.takePlace(code, entry);
    return placed ?? translate._('Barkod bulunamadı');
  }

  /**
   * Whoever reads each piece means so many, not all that a document still wants. After a shelf was read it could be a
   * piece for another one, and what is more than its line has is for another line.
   */
  private async addPiece(now: Movement, kind: Kind, many: Big): Promise<boolean> {
    const { line: of, amount, proposed, code } = now;
    const left = toBig(of.kalanmiktar) ?? new Big(0);
    const isBound = hasDocuments(this.slip);
    if (isNumbered(of) || this.lastRead || (!isBound && left.gt(1))) return false;
    const { much } = await this.goods.one(of, code, kind);
    const before = proposed ? undefined : toBig(amount);
    const sum = (before?.gt(0) ? before : much).plus(much.times(many));
    if (this.movement.get() !== now || (isBound && sum.gt(left))) return false;
    this.change({ amount: sum.toFixed() });
    return true;
  }

  /** A shelf's code. Undefined: it isn't one. */
  private async takePlace(code: string, entry: ScanEntry): Promise<true | string | undefined> {
    const place = await this.goods.shelfOf(code);
    if (!place || typeof place === 'string') return place;
    if (this.movement.get() && sameKey(this.lastRead, place._key)) {
      // It is heard by itself whether that went well.
      void this.add();
      return true;
    }
    const as = isTransfer(this.slip) ? this.meant(place) : 'place';
    const before = this.place.get();
    const refused = this.choose(place, as);
    if (refused) {
      this.misread.add(entry);
      return refused;
    }
    for (const scan of this.scans.failed) if (this.misread.has(scan.entry)) this.scans.drop(scan.id);
    this.lastRead = place._key;
    // The same shelf once more books it: by then it is known what lies there.
    if (this.movement.get()) void this.sums.expected(this.sumName);
    // Goods from another shelf may go to another one, too.
    if (as === 'place' && !sameKey(before?._key, place._key)) this.target.set(undefined);
    return true;
  }

  /** Goods that move have two shelves: first the one they leave is read, then the one they come to. */
  private meant({ _key }: Place): 'place' | 'target' {
    const place = this.place.get();
    const held = this.movement.get()?.held;
    if (held && !held.some(one => sameKey(one._key, _key))) return 'target';
    if (!place) return 'place';
    // Also where nobody could say what lies where: the shelf of the goods before is none of theirs.
    const isFirst = this.lastRead === undefined;
    return isFirst && (this.movement.get() || sameKey(place._key, _key)) ? 'place' : 'target';
  }

  /** The shelf that was read or picked. Answers why it can't be. */
  choose(place: Place, as: 'place' | 'target'): string | undefined {
    if (as === 'target') {
      this.target.set(place);
      return undefined;
    }
    const held = this.movement.get()?.held;
    if (held && !held.some(one => sameKey(one._key, place._key)))
      return `${translate._('Bu stok seçilen rafta yok')}: ${place.kod}`;
    this.place.set(place);
    return undefined;
  }

  private async show(
    code: string,
    rows: Row[],
    kind: Kind,
    amount: string,
    picked?: Movement,
  ): Promise<void> {
    const withDocuments = hasDocuments(this.slip);
    // A printed barcode names the stock, but not which one of it.
    const number = kind === 'barkod' || kind === 'stok' ? '' : code;
    const lines = withDocuments
      ? await Promise.all(rows.map(row => this.goods.withLot(row, number)))
      : [freeLine(rows[0]!, code, this.company.lots)];
    const own = lines.find(line => picked && sameKey(line._key_kalem, picked.line._key_kalem));
    const line = own ?? lines[0]!;
    const typed = own && !picked!.proposed ? picked!.amount : '';
    const said = await this.goods.said(line, code, kind, amount);
    const { lastRead } = this;
    await this.hold({
      code: isNumbered(line) ? number : code,
      lines,
      line,
      name: '',
      amount: said || typed,
    });
    if (own) this.lastRead = lastRead;
  }

  /** A stock is in hand: how much of it, all that is left if nobody has said, and where it can lie. */
  private async hold(movement: Movement): Promise<void> {
    const { line: of, code } = movement;
    this.lastRead = undefined;
    const held = this.slip.turu === shelfSlips.entry ? undefined : await this.goods.placesOf(of, code);
    const [only, another] = held ?? [];
    const place = this.place.get();
    if (held && !held.some(one => sameKey(one._key, place?._key)))
      this.place.set(only && !another ? only : undefined);
    this.problem.set(held && !held.length ? { text: translate._('scf03196') } : undefined);
    this.movement.set({
      ...movement,
      name: of.stokkartaciklama,
      amount: of.takip === 'S' && code ? '1' : movement.amount || amountOf(of.kalanmiktar).toFixed(),
      proposed: !movement.amount,
      held,
    });
  }

  /** A line that was picked in the list of the documents' lines. */
  async pick(row: Row): Promise<void> {
    await this.hold({ code: '', lines: [row], line: row, name: '', amount: '' });
  }

  /** Another of the lines that the code fits. */
  async chooseLine(key: unknown): Promise<void> {
    const movement = this.movement.get();
    const chosen = movement?.lines.find(one => sameKey(one._key_kalem, key));
    if (movement && chosen) await this.hold({ ...movement, line: chosen, amount: '' });
  }

  change(part: Pick<Movement, 'amount'>): void {
    const movement = this.movement.get();
    if (movement) this.movement.set({ ...movement, ...part, proposed: false });
  }

  /** It is put aside without being booked. */
  drop(): void {
    this.was = undefined;
    this.lastRead = undefined;
    this.corrected = undefined;
    this.problem.set(undefined);
    this.movement.set(undefined);
    this.waiting?.();
  }

  /** Books the stock in hand: once, however often it is pressed. `byHand`: the user sees what he books. */
  add(byHand = false): Promise<void> {
    this.booking ??= this.book(byHand).finally(() => {
      this.booking = undefined;
    });
    return this.booking;
  }

  /** As the slip's operations name them. */
  private get placesNow(): string {
    const places = [this.place.get(), isTransfer(this.slip) ? this.target.get() : undefined];
    return places.flatMap(one => one?.kod ?? []).join(' > ');
  }
  private get sumName(): string {
    return `${keyText(this.movement.get()?.line._key_scf_stokkart)}/${this.placesNow}`;
  }

  private async book(byHand: boolean): Promise<void> {
    const { slip } = this;
    const [movement, place, target] = [this.movement.get(), this.place.get(), this.target.get()];
    const lack = lacking(slip, movement, place, target);
    if (lack) {
      void missSound();
      return this.problem.set({ text: translate._(lack) });
    }
    const { name, line, amount } = movement!;
    if (isUnusual(amount) && !(byHand && this.odd === amount)) {
      this.odd = amount;
      void missSound();
      const much = `${showNumber(amount)} ${line.birimadi ?? ''}`.trim();
      return this.problem.set({
        text: `${much}: ${translate._('Bu miktar doğru mu? Doğruysa yeniden ekleyin.')}`,
      });
    }
    confirmQuantity(amount);
    const to = isTransfer(slip) ? target : undefined;
    const detail = this.placesNow;
    // One of many numbers in an operation can't be taken back with it.
    const of: Booked | undefined = isNumbered(line)
      ? undefined
      : { movement: movement!, place: place!, target: to };
    this.sent = { name, amount: amountOf(amount).toFixed(), unit: line.birimadi, detail, of };
    this.adding.set(true);
    this.problem.set(undefined);
    const kart = bookingOf(slip, movement!, place!, to);
    const sum = this.sumName;
    this.titles.set(sum, `${name}, ${detail}`);
    const { outcome, isIn } = await this.sums.add({
      name: sum,
      amount: amountOf(amount),
      // Should the app be killed now, it must not go out again by itself.
      mark: async was => {
        this.was = was;
        this.keep();
        await this.draft?.settled();
      },
      send: () => this.calls.ask(methods.rafYeriFisiGuncelle, { kart }),
    });
    this.adding.set(false);
    if (outcome.state === 'done') return this.booked(outcome.reply.key);
    if (isIn) return this.booked();
    void missSound();
    const unsure = mayBeDone(outcome) && isIn === undefined;
    const lost = mayBeDone(outcome) && (unsure ? NO_ANSWER : NOT_BOOKED);
    this.problem.set({ text: lost ? translate._(lost) : reasonOf(outcome), unsure });
  }

  /** The stock in hand is in its place. */
  booked(operation?: unknown): void {
    void beep();
    changes.note();
    const { of } = this.sent;
    this.scans.tell({ ...this.sent, of: of && { ...(of as Booked), operation } }, this.corrected);
    this.picking?.took(this.movement.get()!);
    this.drop();
  }

  /** Whether the network has doubled something, once nothing is on its way. */
  private checkSums = (): void => {
    const isIdle = this.scans.failed.length === this.scans.scans.get().length;
    if (isIdle && !this.movement.get()) void this.sums.check();
  };

  /** Of each stock and its shelves; undefined where there are more operations than are read. */
  private async readSums(names: readonly string[]): Promise<Map<string, Big> | undefined> {
    const rows = await this.goods.operations();
    const sumOf = (name: string): Big => {
      const at = name.indexOf('/');
      return total(
        rows!.filter(row => isOf(row, name.slice(0, at)) && row.rafyerikodu === name.slice(at + 1)),
        'miktar',
      );
    };
    return rows && rows.length < MOST ? new Map(names.map(name => [name, sumOf(name)])) : undefined;
  }

  /** The network may have sent a booking twice. Somebody else may have worked there, too: only the user can say. */
  private tellMore(name: string, sent: Big, more: Big): void {
    const text =
      `${this.titles.get(name)}: ${showNumber(sent)} ${translate._('gönderildi')}, ` +
      `${showNumber(sent.plus(more))} ${translate._('işlendi. Ağ aynı işlemi iki kez göndermiş ya da başkası da işlemiş olabilir; işlemlere bakın.')}`;
    void this.question('Uyarı!', text, ['Tamam'], 'Warning');
  }

  /** So much was booked wrongly: its operation is taken back, and the stock is booked once more. */
  async correct(read: LoggedRead, amount: string): Promise<void> {
    if (this.movement.get() || this.booking) return this.problem.set({ text: translate._(FIRST) });
    // What is read meanwhile waits for it.
    this.booking = this.rebook(read, amount).finally(() => {
      this.booking = undefined;
    });
    await this.booking;
  }

  private async rebook({ id, of, detail, amount: before }: LoggedRead, amount: string): Promise<void> {
    const { movement, place, target, operation } = of as Booked;
    const isIt = (row: Row) =>
      operation
        ? sameKey(row._key, operation)
        : row.rafyerikodu === detail && amountOf(row.miktar).eq(amountOf(before));
    // What was doubled before couldn't be told any more.
    await this.sums.check();
    const rows = await this.goods.operations();
    const [own, another] = rows?.filter(isIt) ?? [];
    if (!own || another) {
      const text = rows ? 'İşlem bulunamadı. İşlemler sekmesinden silin, sonra yeniden okutun.' : UNHEARD;
      return this.problem.set({ text: translate._(text) });
    }
    const gone = await this.calls.ask(methods.rafYeriFisiIslem, { islem: 'islemsil', _key: own._key });
    // Also what is refused can be gone: the second call of one that was doubled finds nothing.
    const there = gone.state === 'done' ? rows : await this.goods.operations();
    if (gone.state !== 'done' && (!there || there.some(row => sameKey(row._key, own._key))))
      return this.problem.set({ text: reasonOf(gone) });
    this.sums.restart();
    changes.note();
    this.picking?.took({ ...movement, amount: `-${before}` });
    this.corrected = id;
    this.scans.tell({ amount: '0' }, id);
    this.place.set(place);
    this.target.set(target);
    this.movement.set({ ...movement, amount });
    if (amountOf(amount).gt(0)) await this.book(true);
    else this.drop();
  }

  /** Whether the stock without an answer got in, where the slip's operations can tell. Undefined: only the user can. */
  async settle(): Promise<boolean | undefined> {
    const known = await this.sums.has(this.sumName, this.was, amountOf(this.sent.amount));
    const isIn = known ?? ((await this.look()) === '' ? false : undefined);
    if (this.left || !this.problem.get()?.unsure) return isIn;
    if (isIn) this.booked();
    else if (isIn === false) this.problem.set({ text: translate._(NOT_BOOKED) });
    return isIn;
  }

  /** What the slip has of the stock in hand. */
  async look(): Promise<string | undefined> {
    const rows = await this.goods.operations();
    const stock = this.movement.get()?.line._key_scf_stokkart;
    return rows
      ?.filter(row => isOf(row, stock))
      .map(row => `${row.stokkartkodu}: ${toBig(row.miktar)?.toFixed()} ${row.birimadi}, ${row.rafyerikodu}`)
      .join('\n');
  }
}
