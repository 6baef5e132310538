import { type Key, keyText, sameKey } from '@/core/keys';
import { methods, shelfSlipKinds, shelfSlipStates } from '@/core/methods';
import { toBigOrZero as amountOf, Big, formatNumber, roundAsStored, sumField, toBig } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { ScannedShelfProduct, ShelfMovement, ShelfSlipDocumentLine } from '@/core/records/stock';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { failureReason, mayBeCarriedOut } from '@/core/webservice';
import { fetchProductText } from '@/framework/barcode/codeInput';
import { isUnusuallyLarge, rememberAsConfirmed } from '@/framework/barcode/largeQuantities';
import { createQueuedQuantity, QUANTITY_KIND } from '@/framework/barcode/queuedQuantity';
import { ScanCalls, type ScanTransport, scanTransport } from '@/framework/barcode/scanCalls';
import { type QueuedCode, type ScanEntry, type ScanLogEntry, ScanQueue } from '@/framework/barcode/scanQueue';
import { Draft } from '@/framework/drafts/draft';
import { AdditionSender } from '@/framework/sending/additionSender';
import { playBeep, playErrorSound } from '@/platform/sound';
import { Goods, type Kind, MOST } from './goods';
import { Picking } from './picking';
import {
  bookingOf,
  doingOf,
  freeLine,
  hasDocuments,
  isNumbered,
  isTransfer,
  lacking,
  type Movement,
  type Place,
  type Reading,
  type ShelfLine,
  type Slip,
} from './slip';

const FIRST = 'Önce bu ürünü işleme ekleyin ya da kaldırın. Sonra okuttuklarınız sırada bekliyor.';
const ITS_SHELF = 'Önce bu ürünün rafını yeniden okutun. Sonra okuttuklarınız sırada bekliyor.';
const NOT_FOUND = 'Barkod bulunamadı';
const NO_MORE = 'Belge kaleminde bu kadar yok. Başka kalem içinse önce rafı okutun.';
const NOT_BOOKED = 'Sunucudan yanıt gelmedi, işlem eklenmemiş. Tekrar ekleyin.';
const NO_ANSWER = 'Sunucudan yanıt gelmedi. İşlemin eklenip eklenmediği bilinmiyor.';

const UNHEARD = 'Sunucuya erişilemiyor!';

const NUMBERS: Record<string, Kind> = { S: 'seri', L: 'lot' };

/** Where the server doesn't name it, it can be any stock's. */
const isOf = ({ _key_scf_stokkart: key }: ShelfMovement, stock: unknown): boolean =>
  key === undefined || sameKey(key, stock);

/** What it takes to book it once more. */
interface Booked {
  movement: Movement;
  place: Place;
  target?: Place;
  /** The operation's key, if the server has told it. */
  operation?: unknown;
}

/** Whether this operation came from it. Where the server hasn't told its key, it is as much on the same shelf. */
function isFrom({ of, detail, amount }: ScanLogEntry, row: ShelfMovement): boolean {
  const booked = of as Booked | undefined;
  if (booked?.operation) return sameKey(row._key, booked.operation);
  const isAlike = row.rafyerikodu === detail && amountOf(row.miktar).eq(amountOf(amount));
  return !!booked && isAlike && isOf(row, booked.movement.line._key_scf_stokkart);
}

/** What isn't booked yet. */
interface KeptWork {
  scans: Omit<QueuedCode<Kind>, 'id'>[];
  movement?: Movement;
  place?: Place;
  target?: Place;
  isShared?: boolean;
}

/**
 * The goods of one slip on their way to their shelves. Codes are taken in the order in which they were read: first a
 * stock, then the shelf that it belongs to; the same shelf once more books it, for hands that can't press a button. The
 * next stock waits until the one before is booked, so no code can push another one out.
 */
export class ShelfWork {
  /** The stock in hand, and how far it is. */
  readonly movement = new Observable<Movement | undefined>(undefined);
  /** The shelves that the goods come from and go to. Both stay chosen for the next stock. */
  readonly place = new Observable<Place | undefined>(undefined);
  readonly target = new Observable<Place | undefined>(undefined);
  /** How much of it there is, is being typed: its shelf can be read before that is done. */
  readonly typing = new Observable(false);
  /** Why it doesn't go on. It stays until that is dealt with. */
  readonly problem = new Observable<string | undefined>(undefined);
  readonly calls: ScanCalls;
  private readonly goods: Goods;
  readonly scans = new ScanQueue<Kind>(async (kind, [entry]) => {
    const taken = await this.take(kind, entry!).catch((error: Error) => error.message);
    return taken === true || { reason: taken, text: entry!.corrects ? undefined : entry!.no };
  }, true);
  private draft?: Draft<KeptWork>;
  /** What is on its way onto the slip. */
  booking?: Promise<void>;
  isLeft = false;
  /** Goods that were to move weren't found: the shelves that are read after them are theirs, and not the next ones'. */
  private isLost = false;
  private waiting?: () => void;
  private readonly titles = new Map<string, string>();
  private readonly sums = new AdditionSender(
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
    io: ScanTransport = scanTransport,
  ) {
    this.calls = new ScanCalls(io);
    this.goods = new Goods(slip, documents, this.calls);
    if (hasDocuments(slip)) this.picking = new Picking(slip, documents, this.calls);
    for (const cell of [this.scans.codes, this.movement, this.place, this.target]) cell.watch(this.keep);
    for (const cell of [this.scans.codes, this.movement]) cell.watch(this.checkSums);
    for (const cell of [this.scans.codes, this.movement, this.typing]) cell.watch(() => this.waiting?.());
  }

  private keep = (): void =>
    this.draft?.save(() => {
      if (!this.isBusy) return undefined;
      const [movement, place, target] = [this.movement.get(), this.place.get(), this.target.get()];
      const scans = this.scans.codes.get().map(({ id, ...scan }) => scan);
      return { head: { scans, movement, place, target, isShared: this.sums.othersAddToo } };
    });

  /** Goes on with what an earlier visit, or an app that was killed, has left. */
  async resume(): Promise<void> {
    const { draft, head: left } = await Draft.resumeNewest<KeptWork>(
      `shelf ${keyText(this.slip._key)}`,
      'Raf Yeri Fişi',
    );
    if (this.isLeft) return draft.release();
    this.draft = draft;
    this.sums.othersAddToo ||= !!left?.isShared;
    const scans = left?.scans ?? [];
    if (left?.movement && this.isClosed) {
      const { code, name, amount } = left.movement;
      scans.unshift({ kind: 'barkod', entry: { no: code || name, miktar: amount }, state: 'waiting' });
    } else if (left?.movement && !this.movement.get()) {
      const { movement } = left;
      this.place.set(left.place);
      this.target.set(left.target);
      // Nobody has heard what became of it. What goes first is looked for by itself.
      const isUnheard = movement.sent && !movement.replaces;
      this.movement.set({ ...movement, sent: isUnheard ? 'unheard' : undefined });
      if (isUnheard) {
        this.problem.set(translate._(NO_ANSWER));
        void this.findOut();
      } else {
        // Its shelf can have been read once more already, behind the next goods.
        for (const shelf of [left.place, left.target]) if (shelf) this.goods.shelves.set(shelf.kod, shelf);
      }
    }
    // What failed without a reason was given up with its screen.
    this.scans.restore(scans.map(one => (one.reason ? one : { ...one, state: 'waiting' })));
    this.keep();
  }

  /** What isn't booked is on the device, and goes on the next time. */
  get isKept(): boolean {
    return !!this.draft?.isStored;
  }

  /** The slip is closed. What is still read for it is told so. */
  end(): void {
    this.slip.surec = shelfSlipStates.done;
    this.scans.resume();
  }

  /** Perhaps by a colleague, while something was left here. */
  private get isClosed(): boolean {
    return this.slip.surec !== shelfSlipStates.open;
  }

  get decimals(): number {
    return this.company.decimals;
  }

  close(): void {
    this.isLeft = true;
    this.calls.close();
    this.scans.pause();
    this.waiting?.();
    this.draft?.release(Promise.all([this.scans.waitUntilSent(), this.booking]));
  }

  /** Codes, or a stock without its place, that would be lost with the screen. */
  get isBusy(): boolean {
    return this.scans.codes.get().length > 0 || !!this.movement.get();
  }

  private async until(isSo: () => boolean): Promise<void> {
    while (!isSo() && !this.isLeft)
      await new Promise<void>(resolve => {
        this.waiting = resolve;
      });
  }

  /** What a hand types behind a scan is how many are in hand. */
  readonly counted = createQueuedQuantity(
    this.scans,
    () => !!this.movement.get(),
    quantity => this.countHand(quantity),
    async digits => {
      const shelf = await this.goods.shelfOf(digits);
      return typeof shelf === 'object'
        ? `${translate._('Raf Yeri')}: ${shelf.kod}`
        : fetchProductText(digits);
    },
  );

  /** `quantity`: none where it was the beginning of a code. */
  private countHand(quantity: string): true | string {
    const now = this.movement.get()!;
    if (now.sent || now.line.takip === 'S') return translate._('Miktarı değiştirilemez.');
    const { before = { amount: now.amount, proposed: now.proposed } } = now;
    const counted = quantity
      ? { amount: quantity, proposed: false, before }
      : { ...before, before: undefined };
    this.movement.set({ ...now, ...counted, isOdd: false });
    return true;
  }

  private async take(kind: Kind, entry: ScanEntry): Promise<true | string> {
    const code = String(entry.no ?? '').trim();
    // None: all that is wanted.
    const many = toBig(entry.miktar);
    if (this.isClosed) return translate._('scf03197');
    if (entry.corrects) return this.rebook(entry);
    let before: Movement | undefined;
    for (;;) {
      await this.booking;
      await this.until(() => !this.movement.get()?.sent && !this.typing.get());
      if (this.isLeft) return '';
      const now = this.movement.get();
      if (kind === QUANTITY_KIND) return this.counted.applyQueuedQuantity(entry);
      const read = await this.recognise(kind, code, now);
      if (typeof read === 'string') return read;
      // What is read while something is being booked is for the next goods.
      if (this.booking || this.movement.get() !== now) continue;
      switch (doingOf(now, read.is)) {
        case 'choose':
          return this.readShelf(read.shelf!);
        case 'book':
          // Booking says by its own sound whether it went well.
          void this.add();
          return true;
        case 'add': {
          const added = await this.addPiece(now!, kind, many ?? new Big(1));
          if (added) return added;
          break;
        }
        case 'name': {
          const line = await this.goods.withLot(now!.line, code);
          // Its quantity was corrected meanwhile.
          if (this.movement.get() !== now) continue;
          // What was proposed is all that came of the goods, in whichever lots.
          const typed = now!.proposed ? '' : now!.amount;
          if (await this.hold({ ...now!, code, line, amount: many?.toFixed() ?? typed })) return true;
          continue;
        }
        case 'take': {
          const taken = await this.find(kind, code, many, now, before);
          if (taken) return taken;
          continue;
        }
        case 'wait': {
          // The next number of these goods is none of their codes.
          const unknown = read.is === 'goods' && !isNumbered(now!.line) && (await this.unknown(kind, code));
          if (unknown) return unknown;
        }
      }
      before = now;
      await this.free();
    }
  }

  /** What a code is for the goods in hand; a text says why nobody knows. */
  private async recognise(
    kind: Kind,
    code: string,
    now: Movement | undefined,
  ): Promise<{ is: Reading; shelf?: Place } | string> {
    const isShelf = kind === 'raf';
    if (now?.code === code && !isShelf) return { is: 'piece' };
    // With nothing in hand goods are read, mostly.
    const shelf = now || isShelf ? await this.goods.shelfOf(code) : undefined;
    if (typeof shelf === 'string') return shelf;
    if (shelf) return { is: sameKey(this.lastShelf, shelf._key) ? 'itsShelf' : 'shelf', shelf };
    return isShelf ? translate._('Raf yeri bulunamadı.') : { is: 'goods' };
  }

  /** Read once more it books the goods in hand. Of goods that move it is the one they come to. */
  private get lastShelf(): Key | undefined {
    const shelf = this.movement.get()?.shelf;
    return !isTransfer(this.slip) || sameKey(this.target.get()?._key, shelf) ? shelf : undefined;
  }

  /** Until nothing is in hand. Its shelf, read again, books it whatever was read in between. */
  private async free(): Promise<void> {
    const first = this.lastShelf === undefined ? FIRST : ITS_SHELF;
    if (!this.problem.get()) this.stop(translate._(first));
    for (;;) {
      await this.until(() => !this.movement.get() || !!this.itsShelf());
      const again = this.itsShelf();
      if (!again || this.isLeft) return;
      this.scans.remove(again.id);
      await this.add();
      // It can have been read as the shelf that the next goods leave: the one before is none of theirs.
      if (isTransfer(this.slip) && !this.movement.get()) this.place.set(undefined);
    }
  }
  private itsShelf(): QueuedCode<Kind> | undefined {
    const shelf = this.lastShelf;
    const { sent, was, isOdd } = this.movement.get() ?? {};
    // Goods that were sent have had their second reading. What waits after a refusal, or a question, is the shelf of the next ones.
    if (shelf === undefined || sent || was !== undefined || isOdd || this.typing.get()) return undefined;
    const isIt = ({ state, entry }: QueuedCode) =>
      state === 'waiting' && sameKey(this.goods.knownShelf(entry.no)?._key, shelf);
    return this.scans.codes.get().find(isIt);
  }

  /**
   * Whoever reads each piece means so many, not all that a document still wants. One too many stops nothing: it is heard,
   * and stands there for another line.
   */
  private async addPiece(now: Movement, kind: Kind, many: Big): Promise<boolean | string> {
    const { line: of, amount, proposed, code } = now;
    const left = toBig(of.kalanmiktar) ?? new Big(0);
    const isBound = hasDocuments(this.slip);
    if (isNumbered(of) || (!isBound && left.gt(1))) return false;
    const { much } = await this.goods.one(of, code, kind);
    const before = proposed ? undefined : toBig(amount);
    const sum = (before?.gt(0) ? before : much).plus(much.times(many));
    if (this.movement.get() !== now) return false;
    if (isBound && roundAsStored(sum).gt(left)) return translate._(NO_MORE);
    this.change({ amount: sum.toFixed() });
    return true;
  }

  /**
   * Goods, or a shelf that was read with nothing in hand. Undefined: something else has come into the hand meanwhile.
   * `before`: the goods that it has waited for. It can be the next number of those.
   */
  private async find(
    kind: Kind,
    code: string,
    many: Big | undefined,
    picked: Movement | undefined,
    before?: Movement,
  ): Promise<true | string | undefined> {
    this.goods.expect(kind, code);
    const answer = await this.goods.find(kind, code);
    if (answer.state !== 'done') return failureReason(answer);
    const rows = answer.reply.result ?? [];
    const shelf = rows.length || picked ? undefined : await this.goods.shelfOf(code);
    if (typeof shelf === 'string') return shelf;
    if (this.booking || this.movement.get() !== picked) return undefined;
    if (shelf) return this.isLost || this.readShelf(shelf);
    const number = kind === 'barkod' && NUMBERS[before?.line.takip ?? ''];
    if (!rows.length && number) return this.find(number, code, many, picked);
    if (!rows.length) {
      this.isLost = isTransfer(this.slip);
      if (this.isLost) this.place.set(undefined);
      return translate._(NOT_FOUND);
    }
    return (await this.show(code, rows, kind, many?.toFixed() ?? '', picked)) || undefined;
  }

  /** Why a code is for no other goods. It doesn't wait for them then, and holds up no shelf that is read after it. */
  private async unknown(kind: Kind, code: string): Promise<string | undefined> {
    const answer = await this.goods.find(kind, code);
    if (answer.state === 'refused') return failureReason(answer);
    return answer.state === 'done' && !answer.reply.result?.length ? translate._(NOT_FOUND) : undefined;
  }

  private readShelf(shelf: Place): true | string {
    const as = isTransfer(this.slip) ? this.meant(shelf) : 'place';
    const before = this.place.get();
    const refused = this.choose(shelf, as);
    if (refused) return refused;
    // The right one takes away those that didn't fit.
    for (const { id, entry } of this.scans.failedCodes)
      if (this.goods.knownShelf(entry.no)) this.scans.remove(id);
    const movement = this.movement.get();
    // Goods from another shelf may go to another one, too, and so may the next ones.
    if (as === 'place' && !(movement && sameKey(before?._key, shelf._key))) this.target.set(undefined);
    if (!movement) return true;
    this.movement.set({ ...movement, shelf: shelf._key, was: undefined });
    // Read once more it books them: by then it is known what lies there.
    void this.sums.fetchExpectedSum(this.sumName);
    return true;
  }

  /** Goods that move have two shelves: first the one they leave is read, then the one they come to. */
  private meant({ _key }: Place): 'place' | 'target' {
    const place = this.place.get();
    const { held, shelf } = this.movement.get() ?? {};
    if (held && !held.some(one => sameKey(one._key, _key))) return 'target';
    if (!place || sameKey(place._key, _key)) return 'place';
    // Where both are known they were those of the goods before. One alone was read, or picked, for these.
    return shelf === undefined && this.target.get() ? 'place' : 'target';
  }

  /** The shelf that was read or picked; none: its field was emptied. Answers why it can't be. */
  choose(place: Place | undefined, as: 'place' | 'target'): string | undefined {
    const { held, sent } = this.movement.get() ?? {};
    // The movement was sent with its shelf, so that can't change now.
    if (sent) return undefined;
    if (place && as === 'place' && held && !held.some(one => sameKey(one._key, place._key)))
      return `${translate._('Bu stok seçilen rafta yok')}: ${place.kod}`;
    const lack = lacking(this.slip, this.movement.get(), this.place.get(), this.target.get());
    this[as].set(place);
    // The shelf that was asked for is there.
    if (place && lack && this.problem.get() === translate._(lack)) this.problem.set(undefined);
    return undefined;
  }

  private async show(
    code: string,
    rows: readonly (ShelfSlipDocumentLine | ScannedShelfProduct)[],
    kind: Kind,
    amount: string,
    picked?: Movement,
  ): Promise<boolean> {
    const withDocuments = hasDocuments(this.slip);
    // A printed barcode names the stock, but not which one of it.
    const number = kind === 'barkod' || kind === 'stok' ? '' : code;
    const lines = withDocuments
      ? await Promise.all((rows as ShelfSlipDocumentLine[]).map(row => this.goods.withLot(row, number)))
      : [freeLine(rows[0] as ScannedShelfProduct, code, this.company.lots)];
    const own = lines.find(line => picked && sameKey(line._key_kalem, picked.line._key_kalem));
    const line = own ?? (await this.goods.lineOf(lines, code, kind));
    const typed = own && !picked!.proposed ? picked!.amount : '';
    const said = await this.goods.said(line, code, kind, amount);
    return this.hold({
      code: isNumbered(line) ? number : code,
      lines,
      line,
      name: '',
      amount: said || typed,
      shelf: own && picked!.shelf,
    });
  }

  /**
   * A stock is in hand: how much of it, all that is left if nobody has said, and where it can lie. False: what was in
   * hand is being booked.
   */
  private async hold(movement: Movement): Promise<boolean> {
    const { line: of, code } = movement;
    const held = this.slip.turu === shelfSlipKinds.entry ? undefined : await this.goods.placesOf(of, code);
    if (this.movement.get()?.sent) return false;
    this.isLost = false;
    const [only, another] = held ?? [];
    const place = this.place.get();
    if (held && !held.some(one => sameKey(one._key, place?._key)))
      this.place.set(only && !another ? only : undefined);
    this.problem.set(held && !held.length ? translate._('scf03196') : undefined);
    this.movement.set({
      ...movement,
      name: of.stokkartaciklama ?? '',
      amount: of.takip === 'S' && code ? '1' : movement.amount || amountOf(of.kalanmiktar).toFixed(),
      proposed: !movement.amount,
      held,
    });
    return true;
  }

  /** A line that was picked in the list of the documents' lines. */
  async pick(row: ShelfLine): Promise<void> {
    await this.hold({ code: '', lines: [row], line: row, name: '', amount: '' });
  }

  /** Another of the lines that the code fits. So much is in hand, whoever it is for. */
  async chooseLine(key: unknown): Promise<void> {
    const movement = this.movement.get();
    const line = movement?.lines.find(one => sameKey(one._key_kalem, key));
    if (!movement || !line) return;
    const { proposed, amount, line: before } = movement;
    try {
      const much =
        !proposed &&
        (await this.goods.inUnit(line, before._key_scf_stokkart_birimleri, amountOf(amount))).toFixed();
      // More of it was read meanwhile.
      if (this.movement.get() !== movement) return this.chooseLine(key);
      await this.hold({ ...movement, line, amount: much || '' });
    } catch (error) {
      this.stop((error as Error).message);
    }
  }

  change(part: Pick<Movement, 'amount'>): void {
    const movement = this.movement.get();
    if (movement) this.movement.set({ ...movement, ...part, proposed: false, isOdd: false });
  }

  /** Puts the stock in hand aside without booking it, and the shelf that it was to leave. */
  drop(): void {
    if (isTransfer(this.slip) && !this.target.get()) this.place.set(undefined);
    this.problem.set(undefined);
    this.movement.set(undefined);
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
    if (lack) return this.stop(translate._(lack));
    // A piece is an endless fraction of its box: what is sent must be found again as the server keeps it.
    const amount = roundAsStored(amountOf(movement!.amount)).toFixed();
    const { replaces, ...moved } = { ...movement!, amount };
    const { name, line, isOdd } = moved;
    if (isUnusuallyLarge(amount) && !(byHand && isOdd)) {
      const much = `${formatNumber(amount)} ${line.birimadi ?? ''}`.trim();
      const text = `${much}: ${translate._('Bu miktar doğru mu? Doğruysa yeniden ekleyin.')}`;
      return this.stop(text, { isOdd: true });
    }
    rememberAsConfirmed(amount);
    this.problem.set(undefined);
    this.movement.set({ ...movement!, sent: 'now', was: undefined });
    if (replaces) {
      const why = await this.takeBack(movement!);
      if (why) return this.stop(why, { sent: undefined });
      if (!amountOf(amount).gt(0)) return this.drop();
    }
    const kart = bookingOf(slip, moved, place!, isTransfer(slip) ? target : undefined);
    const sum = this.sumName;
    this.titles.set(sum, `${name}, ${this.placesNow}`);
    const { outcome, isAdded, isUnsure } = await this.sums.send({
      name: sum,
      quantity: amountOf(amount),
      // Should the app be killed now, it must not go out again by itself.
      notePending: async was => {
        this.movement.set({ ...moved, sent: 'now', was: was?.toFixed() });
        await this.draft?.waitUntilWritten();
      },
      send: () => this.calls.callWithRetry(methods.rafYeriFisiGuncelle, { kart }),
    });
    if (outcome.state === 'done') return this.booked(outcome.reply.key);
    if (isAdded && outcome.state === 'unknown') return this.booked();
    // Refused although as much is there: by the first of two calls, or by a colleague who took the last of it.
    if (isAdded) this.sums.othersAddToo = true;
    const unsure = isAdded || isUnsure;
    const lost = mayBeCarriedOut(outcome) && (unsure ? NO_ANSWER : NOT_BOOKED);
    this.stop(lost ? translate._(lost) : failureReason(outcome), { sent: unsure ? 'unheard' : undefined });
  }

  /** The stock stays in hand. */
  private stop(why: string, how: Partial<Movement> = {}): void {
    void playErrorSound();
    const movement = this.movement.get();
    this.problem.set(why);
    if (movement) this.movement.set({ ...movement, ...how });
  }

  /** The stock in hand is in its place. */
  booked(operation?: unknown): void {
    void playBeep();
    savedChanges.reloadLists();
    const { corrects, ...sent } = this.movement.get()!;
    const movement: Movement = { ...sent, sent: undefined, was: undefined };
    const { name, line, amount } = movement;
    const [place, target] = [this.place.get()!, this.target.get()];
    // One of many numbers in an operation can't be taken back with it.
    const of: Booked | undefined = isNumbered(line) ? undefined : { movement, place, target, operation };
    const read = {
      name,
      amount: amountOf(amount).toFixed(),
      unit: line.birimadi,
      detail: this.placesNow,
      of,
    };
    this.scans.writeLog(read, corrects);
    this.picking?.took(movement);
    this.drop();
  }

  /** Whether the network has doubled something, once nothing is on its way. */
  private checkSums = (): void => {
    const isIdle = this.scans.failedCodes.length === this.scans.codes.get().length;
    if (isIdle && !this.movement.get()) void this.sums.checkForDoubled();
  };

  /** Reads the sums of each stock on its shelves; undefined where there are more operations than are read. */
  private async readSums(names: readonly string[]): Promise<Map<string, Big> | undefined> {
    const rows = await this.goods.operations();
    const sumOf = (name: string): Big => {
      const at = name.indexOf('/');
      return sumField(
        rows!.filter(row => isOf(row, name.slice(0, at)) && row.rafyerikodu === name.slice(at + 1)),
        'miktar',
      );
    };
    return rows && rows.length < MOST ? new Map(names.map(name => [name, sumOf(name)])) : undefined;
  }

  /** The network may have sent a booking twice. Somebody else may have worked there, too: only the user can say. */
  private tellMore(name: string, sent: Big, more: Big): void {
    this.scans.addRemark(
      this.titles.get(name)!,
      `${formatNumber(sent)} ${translate._('gönderildi')}, ` +
        `${formatNumber(sent.plus(more))} ${translate._('işlendi. Başkası işlemediyse işlemlere bakın.')}`,
    );
  }

  /** Corrects an operation that was booked with a wrong quantity: takes it back, and books the stock once more. */
  private async rebook(entry: ScanEntry): Promise<true | string> {
    await this.booking;
    if (this.movement.get()) await this.free();
    if (this.isLeft) return '';
    const { miktar: amount = '', corrects } = entry;
    const { id, of, amount: before } = corrects!;
    const { movement, place, target } = of as Booked;
    // What was doubled before couldn't be told any more.
    await this.sums.checkForDoubled();
    const rows = await this.goods.operations();
    // Goods were picked from the list meanwhile.
    if (this.movement.get()) return this.rebook(entry);
    const [own, another] = rows?.filter(row => isFrom(corrects!, row)) ?? [];
    if (!own || another)
      return translate._(
        rows ? 'İşlem bulunamadı. İşlemler sekmesinden silin, sonra yeniden okutun.' : UNHEARD,
      );
    this.place.set(place);
    this.target.set(target);
    this.movement.set({ ...movement, amount, corrects: id, replaces: { _key: own._key, amount: before } });
    void this.add(true);
    return true;
  }

  /** This operation was deleted, and its goods can be read anew; without one a number of it was, or nobody knows. */
  removed(operation?: ShelfMovement): void {
    this.sums.forgetSums();
    void this.picking?.load();
    const reads = this.scans.log.get();
    const gone = operation && reads.find(read => isFrom(read, operation));
    this.scans.log.set(reads.filter(read => read !== gone));
  }

  /** Removes the operation that was wrong; answers why it is still there. */
  private async takeBack(movement: Movement): Promise<string | undefined> {
    const { _key, amount } = movement.replaces!;
    // Should the app be killed now, it goes on from here.
    await this.draft?.waitUntilWritten();
    const gone = await this.calls.callWithRetry(methods.rafYeriFisiIslem, { islem: 'islemsil', _key });
    // Also what is refused can be gone: the second call of one that was doubled finds nothing.
    const rows = gone.state === 'done' ? [] : await this.goods.operations();
    if (!rows || rows.some(row => sameKey(row._key, _key))) return failureReason(gone);
    this.sums.forgetSums();
    savedChanges.reloadLists();
    this.picking?.took({ ...movement, amount: `-${amount}` });
    this.scans.writeLog({ name: movement.name, amount: '0' }, movement.corrects);
    return undefined;
  }

  /** Whether the stock without an answer got in, where the slip's operations can tell. Undefined: only the user can. */
  async findOut(): Promise<boolean | undefined> {
    const { was, amount } = this.movement.get()!;
    const known = await this.sums.fetchWasAdded(this.sumName, toBig(was), amountOf(amount));
    const isIn = known ?? ((await this.look()) === '' ? false : undefined);
    if (this.isLeft || this.movement.get()?.sent !== 'unheard') return isIn;
    if (isIn) this.booked();
    else if (isIn === false) this.stop(translate._(NOT_BOOKED), { sent: undefined });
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
