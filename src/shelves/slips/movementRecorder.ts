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
import { RemainingLines } from './remainingLines';
import {
  type ChosenShelf,
  type CodeMeaning,
  codeActionFor,
  createLineOfProduct,
  createMovementBody,
  findMissingInput,
  hasDocuments,
  isTracked,
  isTransfer,
  type PendingMovement,
  type ShelfLine,
  type SlipHeader,
} from './slipDocuments';
import { type CodeKind, MAX_MOVEMENTS, SlipLookups } from './slipLookups';

const FINISH_PRODUCT_FIRST =
  'Önce bu ürünü işleme ekleyin ya da kaldırın. Sonra okuttuklarınız sırada bekliyor.';
const SCAN_SHELF_AGAIN = 'Önce bu ürünün rafını yeniden okutun. Sonra okuttuklarınız sırada bekliyor.';
const NOT_FOUND = 'Barkod bulunamadı';
const EXCEEDS_LINE = 'Belge kaleminde bu kadar yok. Başka kalem içinse önce rafı okutun.';
const NOT_ADDED = 'Sunucudan yanıt gelmedi, işlem eklenmemiş. Tekrar ekleyin.';
const NO_ANSWER = 'Sunucudan yanıt gelmedi. İşlemin eklenip eklenmediği bilinmiyor.';

const NO_CONNECTION = 'Sunucuya erişilemiyor!';

const KIND_BY_TRACKING: Record<string, CodeKind> = { S: 'seri', L: 'lot' };

/** Where the server doesn't name it, it can be any stock's. */
const isOfProduct = ({ _key_scf_stokkart: key }: ShelfMovement, productKey: unknown): boolean =>
  key === undefined || sameKey(key, productKey);

/** What it takes to book it once more. */
interface AddedMovement {
  movement: PendingMovement;
  place: ChosenShelf;
  target?: ChosenShelf;
  /** The operation's key, if the server has told it. */
  operation?: unknown;
}

/** Whether this operation came from it. Where the server hasn't told its key, it is as much on the same shelf. */
function isMovementOfEntry({ of, detail, amount }: ScanLogEntry, movement: ShelfMovement): boolean {
  const added = of as AddedMovement | undefined;
  if (added?.operation) return sameKey(movement._key, added.operation);
  const isAlike = movement.rafyerikodu === detail && amountOf(movement.miktar).eq(amountOf(amount));
  return !!added && isAlike && isOfProduct(movement, added.movement.line._key_scf_stokkart);
}

/** What isn't booked yet. */
interface MovementDraft {
  scans: Omit<QueuedCode<CodeKind>, 'id'>[];
  movement?: PendingMovement;
  place?: ChosenShelf;
  target?: ChosenShelf;
  isShared?: boolean;
}

/**
 * The goods of one slip on their way to their shelves. Codes are taken in the order in which they were read: first a
 * stock, then the shelf that it belongs to; the same shelf once more books it, for hands that can't press a button. The
 * next stock waits until the one before is booked, so no code can push another one out.
 */
export class MovementRecorder {
  /** The stock in hand, and how far it is. */
  readonly pendingMovement = new Observable<PendingMovement | undefined>(undefined);
  /** The shelves that the goods come from and go to. Both stay chosen for the next stock. */
  readonly shelf = new Observable<ChosenShelf | undefined>(undefined);
  readonly targetShelf = new Observable<ChosenShelf | undefined>(undefined);
  /** How much of it there is, is being typed: its shelf can be read before that is done. */
  readonly isTypingQuantity = new Observable(false);
  /** Why it doesn't go on. It stays until that is dealt with. */
  readonly problem = new Observable<string | undefined>(undefined);
  readonly calls: ScanCalls;
  private readonly lookups: SlipLookups;
  readonly scans = new ScanQueue<CodeKind>(async (kind, [entry]) => {
    const taken = await this.applyCode(kind, entry!).catch((error: Error) => error.message);
    return taken === true || { reason: taken, text: entry!.corrects ? undefined : entry!.no };
  }, true);
  private draft?: Draft<MovementDraft>;
  /** What is on its way onto the slip. */
  ongoingAdd?: Promise<void>;
  isScreenClosed = false;
  /** Goods that were to move weren't found: the shelves that are read after them are theirs, and not the next ones'. */
  private ignoresShelves = false;
  private recheckWait?: () => void;
  private readonly movementTitles = new Map<string, string>();
  private readonly additionSender = new AdditionSender(
    names => this.fetchSums(names),
    (name, sent, more) => this.addDoubledRemark(name, sent, more),
  );
  /** What goods are wanted from the shelves. */
  readonly remainingLines?: RemainingLines;

  constructor(
    readonly header: SlipHeader,
    readonly documentKeys: readonly Key[],
    /** Decimals of quantities, and whether the quantity of a lot is proposed. */
    private readonly settings: { decimals: number; lots: boolean },
    transport: ScanTransport = scanTransport,
  ) {
    this.calls = new ScanCalls(transport);
    this.lookups = new SlipLookups(header, documentKeys, this.calls);
    if (hasDocuments(header)) this.remainingLines = new RemainingLines(header, documentKeys, this.calls);
    for (const cell of [this.scans.codes, this.pendingMovement, this.shelf, this.targetShelf])
      cell.watch(this.saveDraft);
    for (const cell of [this.scans.codes, this.pendingMovement]) cell.watch(this.checkForDoubled);
    for (const cell of [this.scans.codes, this.pendingMovement, this.isTypingQuantity])
      cell.watch(() => this.recheckWait?.());
  }

  private saveDraft = (): void =>
    this.draft?.save(() => {
      if (!this.hasPendingInput) return undefined;
      const [movement, place, target] = [
        this.pendingMovement.get(),
        this.shelf.get(),
        this.targetShelf.get(),
      ];
      const scans = this.scans.codes.get().map(({ id, ...scan }) => scan);
      return { head: { scans, movement, place, target, isShared: this.additionSender.othersAddToo } };
    });

  /** Goes on with what an earlier visit, or an app that was killed, has left. */
  async restoreDraft(): Promise<void> {
    const { draft, head: stored } = await Draft.resumeNewest<MovementDraft>(
      `shelf ${keyText(this.header._key)}`,
      'Raf Yeri Fişi',
    );
    if (this.isScreenClosed) return draft.release();
    this.draft = draft;
    this.additionSender.othersAddToo ||= !!stored?.isShared;
    const scans = stored?.scans ?? [];
    if (stored?.movement && this.isSlipClosed) {
      const { code, name, amount } = stored.movement;
      scans.unshift({ kind: 'barkod', entry: { no: code || name, miktar: amount }, state: 'waiting' });
    } else if (stored?.movement && !this.pendingMovement.get()) {
      const { movement } = stored;
      this.shelf.set(stored.place);
      this.targetShelf.set(stored.target);
      // Nobody has heard what became of it. What goes first is looked for by itself.
      const isUnanswered = movement.sent && !movement.replaces;
      this.pendingMovement.set({ ...movement, sent: isUnanswered ? 'unheard' : undefined });
      if (isUnanswered) {
        this.problem.set(translate._(NO_ANSWER));
        void this.settleUnansweredMovement();
      } else {
        // Its shelf can have been read once more already, behind the next goods.
        for (const shelf of [stored.place, stored.target])
          if (shelf) this.lookups.shelvesByCode.set(shelf.kod, shelf);
      }
    }
    // What failed without a reason was given up with its screen.
    this.scans.restore(scans.map(one => (one.reason ? one : { ...one, state: 'waiting' })));
    this.saveDraft();
  }

  /** What isn't booked is on the device, and goes on the next time. */
  get isDraftStored(): boolean {
    return !!this.draft?.isStored;
  }

  /** The slip is closed. What is still read for it is told so. */
  markSlipClosed(): void {
    this.header.surec = shelfSlipStates.done;
    this.scans.resume();
  }

  /** Perhaps by a colleague, while something was left here. */
  private get isSlipClosed(): boolean {
    return this.header.surec !== shelfSlipStates.open;
  }

  get decimals(): number {
    return this.settings.decimals;
  }

  close(): void {
    this.isScreenClosed = true;
    this.calls.close();
    this.scans.pause();
    this.recheckWait?.();
    this.draft?.release(Promise.all([this.scans.waitUntilSent(), this.ongoingAdd]));
  }

  /** Codes, or a stock without its place, that would be lost with the screen. */
  get hasPendingInput(): boolean {
    return this.scans.codes.get().length > 0 || !!this.pendingMovement.get();
  }

  private async waitUntil(isReached: () => boolean): Promise<void> {
    while (!isReached() && !this.isScreenClosed)
      await new Promise<void>(resolve => {
        this.recheckWait = resolve;
      });
  }

  /** What a hand types behind a scan is how many are in hand. */
  readonly typedQuantity = createQueuedQuantity(
    this.scans,
    () => !!this.pendingMovement.get(),
    quantity => this.setTypedQuantity(quantity),
    async digits => {
      const shelf = await this.lookups.fetchShelf(digits);
      return typeof shelf === 'object'
        ? `${translate._('Raf Yeri')}: ${shelf.kod}`
        : fetchProductText(digits);
    },
  );

  /** `quantity`: none where it was the beginning of a code. */
  private setTypedQuantity(quantity: string): true | string {
    const movement = this.pendingMovement.get()!;
    if (movement.sent || movement.line.takip === 'S') return translate._('Miktarı değiştirilemez.');
    const { before = { amount: movement.amount, proposed: movement.proposed } } = movement;
    const counted = quantity
      ? { amount: quantity, proposed: false, before }
      : { ...before, before: undefined };
    this.pendingMovement.set({ ...movement, ...counted, isOdd: false });
    return true;
  }

  private async applyCode(kind: CodeKind, entry: ScanEntry): Promise<true | string> {
    const code = String(entry.no ?? '').trim();
    // None: all that is wanted.
    const times = toBig(entry.miktar);
    if (this.isSlipClosed) return translate._('scf03197');
    if (entry.corrects) return this.startCorrection(entry);
    let previousMovement: PendingMovement | undefined;
    for (;;) {
      await this.ongoingAdd;
      await this.waitUntil(() => !this.pendingMovement.get()?.sent && !this.isTypingQuantity.get());
      if (this.isScreenClosed) return '';
      const movement = this.pendingMovement.get();
      if (kind === QUANTITY_KIND) return this.typedQuantity.applyQueuedQuantity(entry);
      const recognised = await this.recogniseCode(kind, code, movement);
      if (typeof recognised === 'string') return recognised;
      // What is read while something is being booked is for the next goods.
      if (this.ongoingAdd || this.pendingMovement.get() !== movement) continue;
      switch (codeActionFor(movement, recognised.is)) {
        case 'choose':
          return this.applyScannedShelf(recognised.shelf!);
        case 'book':
          // Booking says by its own sound whether it went well.
          void this.addMovement();
          return true;
        case 'add': {
          const result = await this.addScannedPieces(movement!, kind, times ?? new Big(1));
          if (result) return result;
          break;
        }
        case 'name': {
          const line = await this.lookups.withLotQuantity(movement!.line, code);
          // Its quantity was corrected meanwhile.
          if (this.pendingMovement.get() !== movement) continue;
          // What was proposed is all that came of the goods, in whichever lots.
          const typed = movement!.proposed ? '' : movement!.amount;
          if (await this.setPendingMovement({ ...movement!, code, line, amount: times?.toFixed() ?? typed }))
            return true;
          continue;
        }
        case 'take': {
          const result = await this.startMovementByCode(kind, code, times, movement, previousMovement);
          if (result) return result;
          continue;
        }
        case 'wait': {
          // The next number of these goods is none of their codes.
          const problem =
            recognised.is === 'goods' &&
            !isTracked(movement!.line) &&
            (await this.findProblemOfCode(kind, code));
          if (problem) return problem;
        }
      }
      previousMovement = movement;
      await this.waitUntilMovementIsDone();
    }
  }

  /** What a code is for the goods in hand; a text says why nobody knows. */
  private async recogniseCode(
    kind: CodeKind,
    code: string,
    movement: PendingMovement | undefined,
  ): Promise<{ is: CodeMeaning; shelf?: ChosenShelf } | string> {
    const isShelf = kind === 'raf';
    if (movement?.code === code && !isShelf) return { is: 'piece' };
    // With nothing in hand goods are read, mostly.
    const shelf = movement || isShelf ? await this.lookups.fetchShelf(code) : undefined;
    if (typeof shelf === 'string') return shelf;
    if (shelf) return { is: sameKey(this.confirmingShelfKey, shelf._key) ? 'itsShelf' : 'shelf', shelf };
    return isShelf ? translate._('Raf yeri bulunamadı.') : { is: 'goods' };
  }

  /** Read once more it books the goods in hand. Of goods that move it is the one they come to. */
  private get confirmingShelfKey(): Key | undefined {
    const shelf = this.pendingMovement.get()?.shelf;
    return !isTransfer(this.header) || sameKey(this.targetShelf.get()?._key, shelf) ? shelf : undefined;
  }

  /** Until nothing is in hand. Its shelf, read again, books it whatever was read in between. */
  private async waitUntilMovementIsDone(): Promise<void> {
    const message = this.confirmingShelfKey === undefined ? FINISH_PRODUCT_FIRST : SCAN_SHELF_AGAIN;
    if (!this.problem.get()) this.showProblem(translate._(message));
    for (;;) {
      await this.waitUntil(() => !this.pendingMovement.get() || !!this.findConfirmingCode());
      const confirmingCode = this.findConfirmingCode();
      if (!confirmingCode || this.isScreenClosed) return;
      this.scans.remove(confirmingCode.id);
      await this.addMovement();
      // It can have been read as the shelf that the next goods leave: the one before is none of theirs.
      if (isTransfer(this.header) && !this.pendingMovement.get()) this.shelf.set(undefined);
    }
  }
  private findConfirmingCode(): QueuedCode<CodeKind> | undefined {
    const shelf = this.confirmingShelfKey;
    const { sent, was, isOdd } = this.pendingMovement.get() ?? {};
    // Goods that were sent have had their second reading. What waits after a refusal, or a question, is the shelf of the next ones.
    if (shelf === undefined || sent || was !== undefined || isOdd || this.isTypingQuantity.get())
      return undefined;
    const isOfShelf = ({ state, entry }: QueuedCode) =>
      state === 'waiting' && sameKey(this.lookups.findKnownShelf(entry.no)?._key, shelf);
    return this.scans.codes.get().find(isOfShelf);
  }

  /**
   * Whoever reads each piece means so many, not all that a document still wants. One too many stops nothing: it is heard,
   * and stands there for another line.
   */
  private async addScannedPieces(
    movement: PendingMovement,
    kind: CodeKind,
    times: Big,
  ): Promise<boolean | string> {
    const { line, amount, proposed, code } = movement;
    const remaining = toBig(line.kalanmiktar) ?? new Big(0);
    const isForDocuments = hasDocuments(this.header);
    if (isTracked(line) || (!isForDocuments && remaining.gt(1))) return false;
    const { quantity } = await this.lookups.fetchQuantityPerScan(line, code, kind);
    const before = proposed ? undefined : toBig(amount);
    const sum = (before?.gt(0) ? before : quantity).plus(quantity.times(times));
    if (this.pendingMovement.get() !== movement) return false;
    if (isForDocuments && roundAsStored(sum).gt(remaining)) return translate._(EXCEEDS_LINE);
    this.setQuantity({ amount: sum.toFixed() });
    return true;
  }

  /**
   * Goods, or a shelf that was read with nothing in hand. Undefined: something else has come into the hand meanwhile.
   * `before`: the goods that it has waited for. It can be the next number of those.
   */
  private async startMovementByCode(
    kind: CodeKind,
    code: string,
    times: Big | undefined,
    picked: PendingMovement | undefined,
    previousMovement?: PendingMovement,
  ): Promise<true | string | undefined> {
    this.lookups.startBarcodeLookup(kind, code);
    const answer = await this.lookups.fetchProducts(kind, code);
    if (answer.state !== 'done') return failureReason(answer);
    const rows = answer.reply.result ?? [];
    const shelf = rows.length || picked ? undefined : await this.lookups.fetchShelf(code);
    if (typeof shelf === 'string') return shelf;
    if (this.ongoingAdd || this.pendingMovement.get() !== picked) return undefined;
    if (shelf) return this.ignoresShelves || this.applyScannedShelf(shelf);
    const serialOrLotKind = kind === 'barkod' && KIND_BY_TRACKING[previousMovement?.line.takip ?? ''];
    if (!rows.length && serialOrLotKind)
      return this.startMovementByCode(serialOrLotKind, code, times, picked);
    if (!rows.length) {
      this.ignoresShelves = isTransfer(this.header);
      if (this.ignoresShelves) this.shelf.set(undefined);
      return translate._(NOT_FOUND);
    }
    return (await this.startMovement(code, rows, kind, times?.toFixed() ?? '', picked)) || undefined;
  }

  /** Why a code is for no other goods. It doesn't wait for them then, and holds up no shelf that is read after it. */
  private async findProblemOfCode(kind: CodeKind, code: string): Promise<string | undefined> {
    const answer = await this.lookups.fetchProducts(kind, code);
    if (answer.state === 'refused') return failureReason(answer);
    return answer.state === 'done' && !answer.reply.result?.length ? translate._(NOT_FOUND) : undefined;
  }

  private applyScannedShelf(shelf: ChosenShelf): true | string {
    const role = isTransfer(this.header) ? this.shelfRoleOf(shelf) : 'shelf';
    const previousShelf = this.shelf.get();
    const problem = this.setShelf(shelf, role);
    if (problem) return problem;
    // The right one takes away those that didn't fit.
    for (const { id, entry } of this.scans.failedCodes)
      if (this.lookups.findKnownShelf(entry.no)) this.scans.remove(id);
    const movement = this.pendingMovement.get();
    // Goods from another shelf may go to another one, too, and so may the next ones.
    if (role === 'shelf' && !(movement && sameKey(previousShelf?._key, shelf._key)))
      this.targetShelf.set(undefined);
    if (!movement) return true;
    this.pendingMovement.set({ ...movement, shelf: shelf._key, was: undefined });
    // Read once more it books them: by then it is known what lies there.
    void this.additionSender.fetchExpectedSum(this.sumName);
    return true;
  }

  /** Goods that move have two shelves: first the one they leave is read, then the one they come to. */
  private shelfRoleOf({ _key }: ChosenShelf): 'shelf' | 'targetShelf' {
    const place = this.shelf.get();
    const { held, shelf } = this.pendingMovement.get() ?? {};
    if (held && !held.some(one => sameKey(one._key, _key))) return 'targetShelf';
    if (!place || sameKey(place._key, _key)) return 'shelf';
    // Where both are known they were those of the goods before. One alone was read, or picked, for these.
    return shelf === undefined && this.targetShelf.get() ? 'shelf' : 'targetShelf';
  }

  /** The shelf that was read or picked; none: its field was emptied. Answers why it can't be. */
  setShelf(shelf: ChosenShelf | undefined, role: 'shelf' | 'targetShelf'): string | undefined {
    const { held, sent } = this.pendingMovement.get() ?? {};
    // The movement was sent with its shelf, so that can't change now.
    if (sent) return undefined;
    if (shelf && role === 'shelf' && held && !held.some(one => sameKey(one._key, shelf._key)))
      return `${translate._('Bu stok seçilen rafta yok')}: ${shelf.kod}`;
    const missingInput = findMissingInput(
      this.header,
      this.pendingMovement.get(),
      this.shelf.get(),
      this.targetShelf.get(),
    );
    this[role].set(shelf);
    // The shelf that was asked for is there.
    if (shelf && missingInput && this.problem.get() === translate._(missingInput))
      this.problem.set(undefined);
    return undefined;
  }

  private async startMovement(
    code: string,
    rows: readonly (ShelfSlipDocumentLine | ScannedShelfProduct)[],
    kind: CodeKind,
    amount: string,
    picked?: PendingMovement,
  ): Promise<boolean> {
    const withDocuments = hasDocuments(this.header);
    // A printed barcode names the stock, but not which one of it.
    const serialOrLot = kind === 'barkod' || kind === 'stok' ? '' : code;
    const lines = withDocuments
      ? await Promise.all(
          (rows as ShelfSlipDocumentLine[]).map(row => this.lookups.withLotQuantity(row, serialOrLot)),
        )
      : [createLineOfProduct(rows[0] as ScannedShelfProduct, code, this.settings.lots)];
    const pickedLine = lines.find(line => picked && sameKey(line._key_kalem, picked.line._key_kalem));
    const line = pickedLine ?? (await this.lookups.fetchLineInScannedUnit(lines, code, kind));
    const typed = pickedLine && !picked!.proposed ? picked!.amount : '';
    const scannedQuantity = await this.lookups.fetchEnteredQuantity(line, code, kind, amount);
    return this.setPendingMovement({
      code: isTracked(line) ? serialOrLot : code,
      lines,
      line,
      name: '',
      amount: scannedQuantity || typed,
      shelf: pickedLine && picked!.shelf,
    });
  }

  /**
   * A stock is in hand: how much of it, all that is left if nobody has said, and where it can lie. False: what was in
   * hand is being booked.
   */
  private async setPendingMovement(movement: PendingMovement): Promise<boolean> {
    const { line, code } = movement;
    const held =
      this.header.turu === shelfSlipKinds.entry
        ? undefined
        : await this.lookups.fetchShelvesWithProduct(line, code);
    if (this.pendingMovement.get()?.sent) return false;
    this.ignoresShelves = false;
    const [firstShelf, secondShelf] = held ?? [];
    const place = this.shelf.get();
    if (held && !held.some(one => sameKey(one._key, place?._key)))
      this.shelf.set(firstShelf && !secondShelf ? firstShelf : undefined);
    this.problem.set(held && !held.length ? translate._('scf03196') : undefined);
    this.pendingMovement.set({
      ...movement,
      name: line.stokkartaciklama ?? '',
      amount: line.takip === 'S' && code ? '1' : movement.amount || amountOf(line.kalanmiktar).toFixed(),
      proposed: !movement.amount,
      held,
    });
    return true;
  }

  /** A line that was picked in the list of the documents' lines. */
  async pickLine(line: ShelfLine): Promise<void> {
    await this.setPendingMovement({ code: '', lines: [line], line: line, name: '', amount: '' });
  }

  /** Another of the lines that the code fits. So much is in hand, whoever it is for. */
  async switchToLine(lineKey: unknown): Promise<void> {
    const movement = this.pendingMovement.get();
    const line = movement?.lines.find(one => sameKey(one._key_kalem, lineKey));
    if (!movement || !line) return;
    const { proposed, amount, line: previousLine } = movement;
    try {
      const converted =
        !proposed &&
        (
          await this.lookups.convertToUnitOf(line, previousLine._key_scf_stokkart_birimleri, amountOf(amount))
        ).toFixed();
      // More of it was read meanwhile.
      if (this.pendingMovement.get() !== movement) return this.switchToLine(lineKey);
      await this.setPendingMovement({ ...movement, line, amount: converted || '' });
    } catch (error) {
      this.showProblem((error as Error).message);
    }
  }

  setQuantity(part: Pick<PendingMovement, 'amount'>): void {
    const movement = this.pendingMovement.get();
    if (movement) this.pendingMovement.set({ ...movement, ...part, proposed: false, isOdd: false });
  }

  /** Puts the stock in hand aside without booking it, and the shelf that it was to leave. */
  dropMovement(): void {
    if (isTransfer(this.header) && !this.targetShelf.get()) this.shelf.set(undefined);
    this.problem.set(undefined);
    this.pendingMovement.set(undefined);
  }

  /** Books the stock in hand: once, however often it is pressed. `byHand`: the user sees what he books. */
  addMovement(byHand = false): Promise<void> {
    this.ongoingAdd ??= this.sendMovement(byHand).finally(() => {
      this.ongoingAdd = undefined;
    });
    return this.ongoingAdd;
  }

  /** As the slip's operations name them. */
  private get shelfCodes(): string {
    const shelves = [this.shelf.get(), isTransfer(this.header) ? this.targetShelf.get() : undefined];
    return shelves.flatMap(one => one?.kod ?? []).join(' > ');
  }
  private get sumName(): string {
    return `${keyText(this.pendingMovement.get()?.line._key_scf_stokkart)}/${this.shelfCodes}`;
  }

  private async sendMovement(byHand: boolean): Promise<void> {
    const { header } = this;
    const [movement, place, target] = [this.pendingMovement.get(), this.shelf.get(), this.targetShelf.get()];
    const missingInput = findMissingInput(header, movement, place, target);
    if (missingInput) return this.showProblem(translate._(missingInput));
    // A piece is an endless fraction of its box: what is sent must be found again as the server keeps it.
    const amount = roundAsStored(amountOf(movement!.amount)).toFixed();
    const { replaces, ...moved } = { ...movement!, amount };
    const { name, line, isOdd } = moved;
    if (isUnusuallyLarge(amount) && !(byHand && isOdd)) {
      const quantityText = `${formatNumber(amount)} ${line.birimadi ?? ''}`.trim();
      const text = `${quantityText}: ${translate._('Bu miktar doğru mu? Doğruysa yeniden ekleyin.')}`;
      return this.showProblem(text, { isOdd: true });
    }
    rememberAsConfirmed(amount);
    this.problem.set(undefined);
    this.pendingMovement.set({ ...movement!, sent: 'now', was: undefined });
    if (replaces) {
      const problem = await this.deleteReplacedMovement(movement!);
      if (problem) return this.showProblem(problem, { sent: undefined });
      if (!amountOf(amount).gt(0)) return this.dropMovement();
    }
    const kart = createMovementBody(header, moved, place!, isTransfer(header) ? target : undefined);
    const sumName = this.sumName;
    this.movementTitles.set(sumName, `${name}, ${this.shelfCodes}`);
    const { outcome, isAdded, isUnsure } = await this.additionSender.send({
      name: sumName,
      quantity: amountOf(amount),
      // Should the app be killed now, it must not go out again by itself.
      notePending: async was => {
        this.pendingMovement.set({ ...moved, sent: 'now', was: was?.toFixed() });
        await this.draft?.waitUntilWritten();
      },
      send: () => this.calls.callWithRetry(methods.rafYeriFisiGuncelle, { kart }),
    });
    if (outcome.state === 'done') return this.completeMovement(outcome.reply.key);
    if (isAdded && outcome.state === 'unknown') return this.completeMovement();
    // Refused although as much is there: by the first of two calls, or by a colleague who took the last of it.
    if (isAdded) this.additionSender.othersAddToo = true;
    const isUncertain = isAdded || isUnsure;
    const lostText = mayBeCarriedOut(outcome) && (isUncertain ? NO_ANSWER : NOT_ADDED);
    this.showProblem(lostText ? translate._(lostText) : failureReason(outcome), {
      sent: isUncertain ? 'unheard' : undefined,
    });
  }

  /** The stock stays in hand. */
  private showProblem(problem: string, changes: Partial<PendingMovement> = {}): void {
    void playErrorSound();
    const movement = this.pendingMovement.get();
    this.problem.set(problem);
    if (movement) this.pendingMovement.set({ ...movement, ...changes });
  }

  /** The stock in hand is in its place. */
  completeMovement(operation?: unknown): void {
    void playBeep();
    savedChanges.reloadLists();
    const { corrects, ...sent } = this.pendingMovement.get()!;
    const movement: PendingMovement = { ...sent, sent: undefined, was: undefined };
    const { name, line, amount } = movement;
    const [place, target] = [this.shelf.get()!, this.targetShelf.get()];
    // One of many numbers in an operation can't be taken back with it.
    const of: AddedMovement | undefined = isTracked(line)
      ? undefined
      : { movement, place, target, operation };
    const logText = {
      name,
      amount: amountOf(amount).toFixed(),
      unit: line.birimadi,
      detail: this.shelfCodes,
      of,
    };
    this.scans.writeLog(logText, corrects);
    this.remainingLines?.subtractMoved(movement);
    this.dropMovement();
  }

  /** Whether the network has doubled something, once nothing is on its way. */
  private checkForDoubled = (): void => {
    const isIdle = this.scans.failedCodes.length === this.scans.codes.get().length;
    if (isIdle && !this.pendingMovement.get()) void this.additionSender.checkForDoubled();
  };

  /** Reads the sums of each stock on its shelves; undefined where there are more operations than are read. */
  private async fetchSums(names: readonly string[]): Promise<Map<string, Big> | undefined> {
    const rows = await this.lookups.fetchMovements();
    const sumOf = (name: string): Big => {
      const at = name.indexOf('/');
      return sumField(
        rows!.filter(row => isOfProduct(row, name.slice(0, at)) && row.rafyerikodu === name.slice(at + 1)),
        'miktar',
      );
    };
    return rows && rows.length < MAX_MOVEMENTS ? new Map(names.map(name => [name, sumOf(name)])) : undefined;
  }

  /** The network may have sent a booking twice. Somebody else may have worked there, too: only the user can say. */
  private addDoubledRemark(sumName: string, sent: Big, surplus: Big): void {
    this.scans.addRemark(
      this.movementTitles.get(sumName)!,
      `${formatNumber(sent)} ${translate._('gönderildi')}, ` +
        `${formatNumber(sent.plus(surplus))} ${translate._('işlendi. Başkası işlemediyse işlemlere bakın.')}`,
    );
  }

  /** Corrects an operation that was booked with a wrong quantity: takes it back, and books the stock once more. */
  private async startCorrection(entry: ScanEntry): Promise<true | string> {
    await this.ongoingAdd;
    if (this.pendingMovement.get()) await this.waitUntilMovementIsDone();
    if (this.isScreenClosed) return '';
    const { miktar: amount = '', corrects } = entry;
    const { id, of, amount: previousQuantity } = corrects!;
    const { movement, place, target } = of as AddedMovement;
    // What was doubled before couldn't be told any more.
    await this.additionSender.checkForDoubled();
    const rows = await this.lookups.fetchMovements();
    // Goods were picked from the list meanwhile.
    if (this.pendingMovement.get()) return this.startCorrection(entry);
    const [storedMovement, secondMatch] = rows?.filter(row => isMovementOfEntry(corrects!, row)) ?? [];
    if (!storedMovement || secondMatch)
      return translate._(
        rows ? 'İşlem bulunamadı. İşlemler sekmesinden silin, sonra yeniden okutun.' : NO_CONNECTION,
      );
    this.shelf.set(place);
    this.targetShelf.set(target);
    this.pendingMovement.set({
      ...movement,
      amount,
      corrects: id,
      replaces: { _key: storedMovement._key, amount: previousQuantity },
    });
    void this.addMovement(true);
    return true;
  }

  /** This operation was deleted, and its goods can be read anew; without one a number of it was, or nobody knows. */
  onMovementDeleted(movement?: ShelfMovement): void {
    this.additionSender.forgetSums();
    void this.remainingLines?.fetchRemainingLines();
    const entries = this.scans.log.get();
    const deletedEntry = movement && entries.find(read => isMovementOfEntry(read, movement));
    this.scans.log.set(entries.filter(read => read !== deletedEntry));
  }

  /** Removes the operation that was wrong; answers why it is still there. */
  private async deleteReplacedMovement(movement: PendingMovement): Promise<string | undefined> {
    const { _key, amount } = movement.replaces!;
    // Should the app be killed now, it goes on from here.
    await this.draft?.waitUntilWritten();
    const answer = await this.calls.callWithRetry(methods.rafYeriFisiIslem, { islem: 'islemsil', _key });
    // Also what is refused can be gone: the second call of one that was doubled finds nothing.
    const rows = answer.state === 'done' ? [] : await this.lookups.fetchMovements();
    if (!rows || rows.some(row => sameKey(row._key, _key))) return failureReason(answer);
    this.additionSender.forgetSums();
    savedChanges.reloadLists();
    this.remainingLines?.subtractMoved({ ...movement, amount: `-${amount}` });
    this.scans.writeLog({ name: movement.name, amount: '0' }, movement.corrects);
    return undefined;
  }

  /** Whether the stock without an answer got in, where the slip's operations can tell. Undefined: only the user can. */
  async settleUnansweredMovement(): Promise<boolean | undefined> {
    const { was, amount } = this.pendingMovement.get()!;
    const known = await this.additionSender.fetchWasAdded(this.sumName, toBig(was), amountOf(amount));
    const isAdded = known ?? ((await this.fetchMovementsText()) === '' ? false : undefined);
    if (this.isScreenClosed || this.pendingMovement.get()?.sent !== 'unheard') return isAdded;
    if (isAdded) this.completeMovement();
    else if (isAdded === false) this.showProblem(translate._(NOT_ADDED), { sent: undefined });
    return isAdded;
  }

  /** What the slip has of the stock in hand. */
  async fetchMovementsText(): Promise<string | undefined> {
    const rows = await this.lookups.fetchMovements();
    const productKey = this.pendingMovement.get()?.line._key_scf_stokkart;
    return rows
      ?.filter(row => isOfProduct(row, productKey))
      .map(row => `${row.stokkartkodu}: ${toBig(row.miktar)?.toFixed()} ${row.birimadi}, ${row.rafyerikodu}`)
      .join('\n');
  }
}
