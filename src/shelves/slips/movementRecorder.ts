import { type Key, keyText, sameKey } from '@/core/keys';
import { methods, shelfSlipKinds, shelfSlipStates } from '@/core/methods';
import { Big, formatNumber, roundAsStored, sumField, toBig, toBigOrZero } from '@/core/numbers';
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
import {
  type ChosenShelf,
  type CodeMeaning,
  codeActionFor,
  createLineOfProduct,
  createMovementBody,
  findMissingInput,
  isTracked,
  type PendingMovement,
  type ShelfLine,
} from './pendingMovement';
import { RemainingLines } from './remainingLines';
import { hasDocuments, isTransfer, type SlipHeader } from './slipHeader';
import { type CodeKind, MAX_MOVEMENTS, SlipLookups } from './slipLookups';

const FINISH_PRODUCT_FIRST =
  'Önce bu ürünü işleme ekleyin ya da kaldırın. Sonra okuttuklarınız sırada bekliyor.';
const SCAN_SHELF_AGAIN = 'Önce bu ürünün rafını yeniden okutun. Sonra okuttuklarınız sırada bekliyor.';
const NOT_FOUND = 'Barkod bulunamadı';
const EXCEEDS_LINE = 'Belge kaleminde bu kadar yok. Başka kalem içinse önce rafı okutun.';
const NOT_ADDED = 'Sunucudan yanıt gelmedi, işlem eklenmemiş. Tekrar ekleyin.';
const NO_ANSWER = 'Sunucudan yanıt gelmedi. İşlemin eklenip eklenmediği bilinmiyor.';

const NO_CONNECTION = 'Sunucuya erişilemiyor!';

/** The kind of code that a tracked product has, by `takip`. */
const KIND_BY_TRACKING: Record<string, CodeKind> = { S: 'seri', L: 'lot' };

/** Returns whether a movement is of this product. Also true if the server's answer doesn't name the product. */
const isOfProduct = ({ _key_scf_stokkart: key }: ShelfMovement, productKey: unknown): boolean =>
  key === undefined || sameKey(key, productKey);

/**
 * What the scan log keeps of a movement that is on the slip, to correct its quantity later. The device can store it, so
 * the fields keep their names.
 */
interface AddedMovement {
  movement: PendingMovement;
  place: ChosenShelf;
  target?: ChosenShelf;
  /** The movement's key, if the server has told it. */
  operation?: unknown;
}

/**
 * Returns whether a stored movement is the one that this entry of the scan log is about: by its key or, if that isn't
 * known, by product, shelf and quantity.
 */
function isMovementOfEntry({ of, detail, amount }: ScanLogEntry, movement: ShelfMovement): boolean {
  const added = of as AddedMovement | undefined;
  if (added?.operation) return sameKey(movement._key, added.operation);
  const isAlike = movement.rafyerikodu === detail && toBigOrZero(movement.miktar).eq(toBigOrZero(amount));
  return !!added && isAlike && isOfProduct(movement, added.movement.line._key_scf_stokkart);
}

/** What the device stores until it is on the slip. The fields keep their names, as old drafts have them. */
interface MovementDraft {
  scans: Omit<QueuedCode<CodeKind>, 'id'>[];
  movement?: PendingMovement;
  /** The chosen shelf. */
  place?: ChosenShelf;
  /** The chosen target shelf of a transfer. */
  target?: ChosenShelf;
  /** Colleagues work on the same slip. */
  isShared?: boolean;
}

/**
 * Takes scanned codes for an open shelf slip, and adds a movement to the slip for each product. First the product is
 * scanned, then its shelf; in transfers the shelf that it leaves, then the one that it goes to. That shelf scanned once
 * more adds the movement, without a button. Later products wait in the queue until then.
 */
export class MovementRecorder {
  /** The product that the user is moving at present. Undefined if the next one can be scanned. */
  readonly pendingMovement = new Observable<PendingMovement | undefined>(undefined);
  /** The shelf that the product is put onto or taken from. It stays chosen for the next product. */
  readonly shelf = new Observable<ChosenShelf | undefined>(undefined);
  /** In transfers the shelf that the product goes to. */
  readonly targetShelf = new Observable<ChosenShelf | undefined>(undefined);
  /** The user is typing the quantity. Codes that he scans meanwhile wait. */
  readonly isTypingQuantity = new Observable(false);
  /** Why the pending movement can't be added, as a text to show. It stays until that is solved. */
  readonly problem = new Observable<string | undefined>(undefined);
  readonly calls: ScanCalls;
  private readonly lookups: SlipLookups;
  /** Scanned codes that aren't dealt with yet, and the log of what was added. */
  readonly scans = new ScanQueue<CodeKind>(async (kind, [entry]) => {
    const result = await this.applyCode(kind, entry!).catch((error: Error) => error.message);
    return result === true || { reason: result, text: entry!.corrects ? undefined : entry!.no };
  }, true);
  private draft?: Draft<MovementDraft>;
  /** Set while a movement is being added. Resolves when there is an answer. */
  ongoingAdd?: Promise<void>;
  isScreenClosed = false;
  /** A product to transfer wasn't found, so the shelves that are scanned after it are left out: they belong to it. */
  private ignoresShelves = false;
  /** Makes `waitUntil` look again. */
  private recheckWait?: () => void;
  /** Product and shelves of each movement that was sent, by `sumName`. */
  private readonly movementTitles = new Map<string, string>();
  private readonly additionSender = new AdditionSender(
    names => this.fetchSums(names),
    (name, sent, surplus) => this.addDoubledRemark(name, sent, surplus),
  );
  /** What is left of the slip's documents. Undefined for a slip without documents. */
  readonly remainingLines?: RemainingLines;

  /**
   * Takes scanned codes from now on. Call `restoreDraft` next: it goes on with what earlier visits have left, and only
   * after it are scans stored on the device. `documentKeys`: the slip's documents, [] if it has none.
   */
  constructor(
    readonly header: SlipHeader,
    readonly documentKeys: readonly Key[],
    /** Decimals of quantities, and whether the quantity of a lot is proposed. */
    private readonly settings: { decimals: number; proposesLotQuantity: boolean },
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

  /**
   * Stores on the device, a moment later, what was scanned and isn't on the slip yet. If there is nothing, deletes the
   * stored draft. Does nothing before `restoreDraft`.
   */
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

  /**
   * Goes on with what earlier visits to this slip have left on the device: waiting codes are looked up, and the product
   * that was being moved is there again. If that had been sent without an answer, finds out whether it is on the slip,
   * and doesn't send it again by itself. From now on all changes are stored.
   */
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
      // Nobody knows whether it is on the slip. With `replaces` it can't be: the wrong movement is deleted first.
      const isUnanswered = movement.sent && !movement.replaces;
      this.pendingMovement.set({ ...movement, sent: isUnanswered ? 'unheard' : undefined });
      if (isUnanswered) {
        this.problem.set(translate._(NO_ANSWER));
        void this.settleUnansweredMovement();
      } else {
        // Its shelf can have been scanned once more already, after the next product.
        for (const shelf of [stored.place, stored.target])
          if (shelf) this.lookups.shelvesByCode.set(shelf.kod, shelf);
      }
    }
    // Codes that failed without a reason were only interrupted when the screen was closed.
    this.scans.restore(scans.map(one => (one.reason ? one : { ...one, state: 'waiting' })));
    this.saveDraft();
  }

  /** Whether the newest state could be stored on the device. It is restored at the next visit. */
  get isDraftStored(): boolean {
    return !!this.draft?.isStored;
  }

  /**
   * Call it when the slip is closed on the server. Codes that are scanned from now on are refused with that reason.
   * Sends nothing.
   */
  markSlipClosed(): void {
    this.header.surec = shelfSlipStates.done;
    this.scans.resume();
  }

  /** Whether the slip is closed, perhaps by a colleague. */
  private get isSlipClosed(): boolean {
    return this.header.surec !== shelfSlipStates.open;
  }

  /** Decimals of quantities. */
  get decimals(): number {
    return this.settings.decimals;
  }

  /**
   * Call it when the screen is closed. Sends no further code; a call under way is finished. What isn't on the slip yet
   * stays on the device, and comes back when the slip is opened again. Asks nothing.
   */
  close(): void {
    this.isScreenClosed = true;
    this.calls.close();
    this.scans.pause();
    this.recheckWait?.();
    this.draft?.release(Promise.all([this.scans.waitUntilSent(), this.ongoingAdd]));
  }

  /** Whether there are codes or a product that aren't on the slip yet, codes that have failed included. */
  get hasPendingInput(): boolean {
    return this.scans.codes.get().length > 0 || !!this.pendingMovement.get();
  }

  /**
   * Waits until the condition holds or the screen is closed, without a time limit. Checks it again after changes of the
   * codes, the pending movement or `isTypingQuantity`.
   */
  private async waitUntil(isReached: () => boolean): Promise<void> {
    while (!isReached() && !this.isScreenClosed)
      await new Promise<void>(resolve => {
        this.recheckWait = resolve;
      });
  }

  /** Takes a quantity that the user types after a scan, for the product that he has scanned. */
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

  /**
   * Sets the quantity that was typed after a scan, and sends nothing. "" brings back the one before, because the digits
   * were the beginning of a code. Returns true, or a text to show if the quantity can't be changed: the movement is
   * being sent, or is a serial.
   */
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

  /**
   * Does what a scanned code stands for, when it is its turn: starts a movement, counts one more piece, chooses a
   * shelf, or adds the pending movement without waiting for the answer. If another product has to be finished first,
   * tells the user and waits. Returns true, or why the code is refused, as a text that the queue shows; "" if the
   * screen was closed.
   */
  private async applyCode(kind: CodeKind, entry: ScanEntry): Promise<true | string> {
    const code = String(entry.no ?? '').trim();
    // Undefined: all that is left.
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
      // What was scanned while a movement is being added belongs to the next product, so look at it again.
      if (this.ongoingAdd || this.pendingMovement.get() !== movement) continue;
      switch (codeActionFor(movement, recognised.meaning)) {
        case 'setShelf':
          return this.applyScannedShelf(recognised.shelf!);
        case 'addMovement':
          // A sound of its own tells the user how it went.
          void this.addMovement();
          return true;
        case 'addPieces': {
          const result = await this.addScannedPieces(movement!, kind, times ?? new Big(1));
          if (result) return result;
          break;
        }
        case 'setSerialOrLot': {
          const line = await this.lookups.withLotQuantity(movement!.line, code);
          // The quantity was changed meanwhile.
          if (this.pendingMovement.get() !== movement) continue;
          // A proposed quantity is that of all lots together, not of this one.
          const typed = movement!.proposed ? '' : movement!.amount;
          const withCode = { ...movement!, code, line, amount: times?.toFixed() ?? typed };
          if (await this.setPendingMovement(withCode, movement)) return true;
          continue;
        }
        case 'findProduct': {
          const result = await this.startMovementByCode(kind, code, times, movement, previousMovement);
          if (result) return result;
          continue;
        }
        case 'wait': {
          // For a tracked product the code can be its next serial or lot.
          const problem =
            recognised.meaning === 'otherCode' &&
            !isTracked(movement!.line) &&
            (await this.findProblemOfCode(kind, code));
          if (problem) return problem;
        }
      }
      previousMovement = movement;
      await this.waitUntilMovementIsDone();
    }
  }

  /**
   * Returns what a code means for the pending movement, with the shelf if it is one: its shelf or its own code once
   * more, another shelf, or any other code. Asks the server if it has to, and changes nothing. Returns a text to show
   * if there is no answer, or the user has entered an unknown code as a shelf's.
   */
  private async recogniseCode(
    kind: CodeKind,
    code: string,
    movement: PendingMovement | undefined,
  ): Promise<{ meaning: CodeMeaning; shelf?: ChosenShelf } | string> {
    const isShelf = kind === 'raf';
    if (movement?.code === code && !isShelf) return { meaning: 'sameCode' };
    // Without a pending movement most codes are products, so no shelf is looked for first.
    const shelf = movement || isShelf ? await this.lookups.fetchShelf(code) : undefined;
    if (typeof shelf === 'string') return shelf;
    if (shelf)
      return { meaning: sameKey(this.confirmingShelfKey, shelf._key) ? 'sameShelf' : 'otherShelf', shelf };
    return isShelf ? translate._('Raf yeri bulunamadı.') : { meaning: 'otherCode' };
  }

  /**
   * Key of the shelf that adds the pending movement when it is scanned once more. Undefined before a shelf was scanned;
   * in a transfer before the target shelf was.
   */
  private get confirmingShelfKey(): Key | undefined {
    const shelf = this.pendingMovement.get()?.shelf;
    return !isTransfer(this.header) || sameKey(this.targetShelf.get()?._key, shelf) ? shelf : undefined;
  }

  /**
   * Tells the user that he has to finish the product that he is moving first, and waits until it is on the slip or
   * dropped, or the screen is closed. If its shelf is among the waiting codes, that counts as scanned once more: the
   * code leaves the queue, and the product is added to the slip.
   */
  private async waitUntilMovementIsDone(): Promise<void> {
    const message = this.confirmingShelfKey === undefined ? FINISH_PRODUCT_FIRST : SCAN_SHELF_AGAIN;
    if (!this.problem.get()) this.showProblem(translate._(message));
    for (;;) {
      await this.waitUntil(() => !this.pendingMovement.get() || !!this.findConfirmingCode());
      const confirmingCode = this.findConfirmingCode();
      if (!confirmingCode || this.isScreenClosed) return;
      this.scans.remove(confirmingCode.id);
      await this.addMovement();
      // The user may have meant this scan as the shelf that the next product leaves. The one before must not stay
      // chosen.
      if (isTransfer(this.header) && !this.pendingMovement.get()) this.shelf.set(undefined);
    }
  }
  /**
   * Returns the waiting code that is the pending movement's shelf, scanned once more; it stays in the queue. Undefined
   * if there is none, or the movement can't be added by a scan: it was sent before, its quantity has to be confirmed or
   * is being typed.
   */
  private findConfirmingCode(): QueuedCode<CodeKind> | undefined {
    const shelf = this.confirmingShelfKey;
    const { sent, was, isOdd } = this.pendingMovement.get() ?? {};
    // After a failed try, or a question, a waiting shelf belongs to the next product.
    if (shelf === undefined || sent || was !== undefined || isOdd || this.isTypingQuantity.get())
      return undefined;
    const isOfShelf = ({ state, entry }: QueuedCode) =>
      state === 'waiting' && sameKey(this.lookups.findKnownShelf(entry.no)?._key, shelf);
    return this.scans.codes.get().find(isOfShelf);
  }

  /**
   * Counts further scans of the pending product: adds their quantity to the movement's. If that was only proposed,
   * counting begins with the first scan: the second one makes 2. Returns true if it did; a text to show if the
   * document's line doesn't have so much. False if nothing was added, because it is a serial or lot, or the movement
   * has changed meanwhile.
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
    this.setQuantity(sum.toFixed());
    return true;
  }

  /**
   * Looks up a code. A product becomes the pending movement, a shelf becomes the chosen one. Returns true, or a text to
   * show if the code is unknown or there is no answer. Undefined if another movement has begun meanwhile: the caller
   * tries again. `picked`: a line picked from a list, which the code may belong to. `previousMovement`: the product
   * before, as the code can be its next serial or lot.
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

  /**
   * Asks the server whether a code stands for a product. Returns a text to show if it doesn't. Undefined if it does, or
   * there is no answer.
   */
  private async findProblemOfCode(kind: CodeKind, code: string): Promise<string | undefined> {
    const answer = await this.lookups.fetchProducts(kind, code);
    if (answer.state === 'refused') return failureReason(answer);
    return answer.state === 'done' && !answer.reply.result?.length ? translate._(NOT_FOUND) : undefined;
  }

  /**
   * Chooses a scanned shelf for the product that the user is moving, or for the next one; in transfers as the shelf
   * that it leaves or goes to, whichever fits. Returns true, or why the shelf is refused, as a text to show. Doesn't
   * add the product to the slip. Shelves that were refused before leave the queue.
   */
  private applyScannedShelf(shelf: ChosenShelf): true | string {
    const role = isTransfer(this.header) ? this.shelfRoleOf(shelf) : 'shelf';
    const previousShelf = this.shelf.get();
    const problem = this.setShelf(shelf, role);
    if (problem) return problem;
    // A shelf that fits replaces those that were refused.
    for (const { id, entry } of this.scans.failedCodes)
      if (this.lookups.findKnownShelf(entry.no)) this.scans.remove(id);
    const movement = this.pendingMovement.get();
    // Products from another shelf may go to another one, too.
    if (role === 'shelf' && !(movement && sameKey(previousShelf?._key, shelf._key)))
      this.targetShelf.set(undefined);
    if (!movement) return true;
    this.pendingMovement.set({ ...movement, shelf: shelf._key, was: undefined });
    // Fetched ahead: when the shelf is scanned once more, this is needed at once.
    void this.additionSender.fetchExpectedSum(this.sumName);
    return true;
  }

  /**
   * Returns what a shelf that was scanned in a transfer is, without choosing it: the one that the product leaves
   * ('shelf'), or the one that it goes to ('targetShelf'), such as a shelf on which the product doesn't lie.
   */
  private shelfRoleOf({ _key }: ChosenShelf): 'shelf' | 'targetShelf' {
    const currentShelf = this.shelf.get();
    const { held, shelf: lastShelfKey } = this.pendingMovement.get() ?? {};
    if (held && !held.some(one => sameKey(one._key, _key))) return 'targetShelf';
    if (!currentShelf || sameKey(currentShelf._key, _key)) return 'shelf';
    // Two chosen shelves are those of the product before. A single one was chosen for this product.
    return lastShelfKey === undefined && this.targetShelf.get() ? 'shelf' : 'targetShelf';
  }

  /**
   * Chooses a shelf for the pending movement; undefined if the user has emptied its field. Returns undefined, or a text
   * to show if the product doesn't lie there: then the choice stays. Does nothing while the movement is being sent, or
   * nobody knows whether it is stored. Sends nothing.
   */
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
    // The problem was that this shelf was missing.
    if (shelf && missingInput && this.problem.get() === translate._(missingInput))
      this.problem.set(undefined);
    return undefined;
  }

  /**
   * Makes the product that a code was found for the pending movement, in the unit of its barcode; sends nothing.
   * `scannedTimes`: the number typed before the code, "" for none. `picked`: the line that was picked from a list
   * before; it is kept if the code fits it. Returns false, and changes nothing, if `picked` isn't the pending movement
   * any more.
   */
  private async startMovement(
    code: string,
    rows: readonly (ShelfSlipDocumentLine | ScannedShelfProduct)[],
    kind: CodeKind,
    scannedTimes: string,
    picked?: PendingMovement,
  ): Promise<boolean> {
    const withDocuments = hasDocuments(this.header);
    // Barcodes and product codes don't say which serial or lot it is.
    const serialOrLot = kind === 'barkod' || kind === 'stok' ? '' : code;
    const lines = withDocuments
      ? await Promise.all(
          (rows as ShelfSlipDocumentLine[]).map(row => this.lookups.withLotQuantity(row, serialOrLot)),
        )
      : [createLineOfProduct(rows[0] as ScannedShelfProduct, code, this.settings.proposesLotQuantity)];
    const pickedLine = lines.find(line => picked && sameKey(line._key_kalem, picked.line._key_kalem));
    const line = pickedLine ?? (await this.lookups.fetchLineInScannedUnit(lines, code, kind));
    const typed = pickedLine && !picked!.proposed ? picked!.amount : '';
    const scannedQuantity = await this.lookups.fetchEnteredQuantity(line, code, kind, scannedTimes);
    const movement: PendingMovement = {
      code: isTracked(line) ? serialOrLot : code,
      lines,
      line,
      name: '',
      amount: scannedQuantity || typed,
      shelf: pickedLine && picked!.shelf,
    };
    return this.setPendingMovement(movement, picked);
  }

  /**
   * Makes this the product that the user is moving, in place of `previous`. First fetches the shelves that it lies on,
   * and chooses the shelf if there is only one; the screen says if there is none. Without a quantity proposes all that
   * is left. Returns false, and changes nothing, if `previous` was changed, sent or replaced meanwhile. Sends nothing
   * itself.
   */
  private async setPendingMovement(
    movement: PendingMovement,
    previous: PendingMovement | undefined,
  ): Promise<boolean> {
    const { line, code } = movement;
    const held =
      this.header.turu === shelfSlipKinds.entry
        ? undefined
        : await this.lookups.fetchShelvesWithProduct(line, code);
    if (this.pendingMovement.get() !== previous) return false;
    this.ignoresShelves = false;
    const [firstShelf, secondShelf] = held ?? [];
    const currentShelf = this.shelf.get();
    if (held && !held.some(one => sameKey(one._key, currentShelf?._key)))
      this.shelf.set(firstShelf && !secondShelf ? firstShelf : undefined);
    this.problem.set(held && !held.length ? translate._('scf03196') : undefined);
    this.pendingMovement.set({
      ...movement,
      name: line.stokkartaciklama ?? '',
      amount: line.takip === 'S' && code ? '1' : movement.amount || toBigOrZero(line.kalanmiktar).toFixed(),
      proposed: !movement.amount,
      held,
    });
    return true;
  }

  /**
   * Makes a line that the user has picked from a list the pending movement, for products whose label can't be scanned.
   * If the pending product can be for this line, it is, and stays. Another one is only replaced if `confirmDropping`,
   * which asks the user, returns true, and never while nobody knows whether it is on the slip.
   */
  async pickLine(
    line: ShelfLine,
    confirmDropping: (movement: PendingMovement) => Promise<boolean>,
  ): Promise<void> {
    await this.ongoingAdd;
    const movement = this.pendingMovement.get();
    if (movement?.sent) return;
    if (movement?.lines.some(one => sameKey(one._key_kalem, line._key_kalem)))
      return this.switchToLine(line._key_kalem);
    if (movement && !(await confirmDropping(movement))) return;
    const picked = { code: '', lines: [line], line, name: '', amount: '' };
    if (!(await this.setPendingMovement(picked, movement))) return this.pickLine(line, confirmDropping);
  }

  /**
   * Takes another line of the documents for the pending movement, if its code fits several. A quantity that was entered
   * is converted into the line's unit, a proposed one becomes what that line has left. If the units can't be read,
   * `problem` says so, and the line stays. Nothing is sent.
   */
  async switchToLine(lineKey: unknown): Promise<void> {
    const movement = this.pendingMovement.get();
    const line = movement?.lines.find(one => sameKey(one._key_kalem, lineKey));
    if (!movement || movement.sent || !line) return;
    const { proposed, amount, line: previousLine } = movement;
    try {
      const converted =
        !proposed &&
        (
          await this.lookups.convertToUnitOf(
            line,
            previousLine._key_scf_stokkart_birimleri,
            toBigOrZero(amount),
          )
        ).toFixed();
      // If more of it was scanned meanwhile, its quantity is another one.
      if (!(await this.setPendingMovement({ ...movement, line, amount: converted || '' }, movement)))
        return this.switchToLine(lineKey);
    } catch (error) {
      this.showProblem((error as Error).message);
    }
  }

  /** Sets the quantity of the pending movement, in its line's unit. Does nothing if there is none. */
  setQuantity(quantity: string): void {
    const movement = this.pendingMovement.get();
    if (movement) this.pendingMovement.set({ ...movement, amount: quantity, proposed: false, isOdd: false });
  }

  /** Discards the pending movement without adding it, and makes room for the next product. Sends nothing. */
  dropMovement(): void {
    if (isTransfer(this.header) && !this.targetShelf.get()) this.shelf.set(undefined);
    this.problem.set(undefined);
    this.pendingMovement.set(undefined);
  }

  /**
   * Adds the pending movement, the product that the user is moving, to the slip on the server, and resolves when there
   * is an answer. Called again meanwhile, sends nothing more. If something is missing, a very large quantity isn't
   * confirmed, or after a refusal or no answer, it stays pending, and the screen shows why. `isByUser`: the user has
   * pressed the button, which also confirms a large quantity.
   */
  addMovement({ isByUser = false } = {}): Promise<void> {
    this.ongoingAdd ??= this.sendMovement(isByUser).finally(() => {
      this.ongoingAdd = undefined;
    });
    return this.ongoingAdd;
  }

  /** Codes of the chosen shelves, as movements name them: "A-01", in transfers "A-01 > B-02". */
  private get shelfCodes(): string {
    const shelves = [this.shelf.get(), isTransfer(this.header) ? this.targetShelf.get() : undefined];
    return shelves.flatMap(one => one?.kod ?? []).join(' > ');
  }
  /** Name of the quantity that the pending movement is added to: that of its product on its shelves. */
  private get sumName(): string {
    return `${keyText(this.pendingMovement.get()?.line._key_scf_stokkart)}/${this.shelfCodes}`;
  }

  /**
   * Does the work of `addMovement`, which alone may call it, so that nothing is sent twice: adds the product that the
   * user is moving to the slip on the server. If something is missing, a very large quantity isn't confirmed, or after
   * a refusal or no answer, it stays pending, and the screen shows why. `isByUser`: the user has pressed the button,
   * which also confirms a large quantity.
   */
  private async sendMovement(isByUser: boolean): Promise<void> {
    const { header } = this;
    const [movement, shelf, targetShelf] = [
      this.pendingMovement.get(),
      this.shelf.get(),
      this.targetShelf.get(),
    ];
    const missingInput = findMissingInput(header, movement, shelf, targetShelf);
    if (missingInput) return this.showProblem(translate._(missingInput));
    // A piece of a box of 12 is 0.08333…: rounded as the server stores it, so that the movement can be recognised.
    const amount = roundAsStored(toBigOrZero(movement!.amount)).toFixed();
    const { replaces, ...moved } = { ...movement!, amount };
    const { name, line, isOdd } = moved;
    if (isUnusuallyLarge(amount) && !(isByUser && isOdd)) {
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
      if (!toBigOrZero(amount).gt(0)) return this.dropMovement();
    }
    const kart = createMovementBody(header, moved, shelf!, isTransfer(header) ? targetShelf : undefined);
    const sumName = this.sumName;
    this.movementTitles.set(sumName, `${name}, ${this.shelfCodes}`);
    const { outcome, isAdded, isUnsure } = await this.additionSender.send({
      name: sumName,
      quantity: toBigOrZero(amount),
      // If the app is closed now, the next visit must not send it again by itself.
      notePending: async was => {
        this.pendingMovement.set({ ...moved, sent: 'now', was: was?.toFixed() });
        await this.draft?.waitUntilWritten();
      },
      send: () => this.calls.callWithRetry(methods.rafYeriFisiGuncelle, { kart }),
    });
    if (outcome.state === 'done') return this.completeMovement(outcome.reply.key);
    if (isAdded && outcome.state === 'unknown') return this.completeMovement();
    // Refused, although the slip has it: an earlier call has added it, or a colleague.
    if (isAdded) this.additionSender.othersAddToo = true;
    const isUncertain = isAdded || isUnsure;
    const lostText = mayBeCarriedOut(outcome) && (isUncertain ? NO_ANSWER : NOT_ADDED);
    this.showProblem(lostText ? translate._(lostText) : failureReason(outcome), {
      sent: isUncertain ? 'unheard' : undefined,
    });
  }

  /**
   * Shows on the screen why the product that the user is moving can't be added to the slip, with a sound, and makes
   * these changes to its movement. It stays pending; nothing is sent.
   */
  private showProblem(problem: string, changes: Partial<PendingMovement> = {}): void {
    void playErrorSound();
    const movement = this.pendingMovement.get();
    this.problem.set(problem);
    if (movement) this.pendingMovement.set({ ...movement, ...changes });
  }

  /**
   * Ends the pending movement once it is known to be on the slip: writes it to the scan log, subtracts it from the
   * remaining lines, and makes room for the next product. Sends nothing, and plays a sound. `movementKey`: the
   * movement's key, if the server has told it.
   */
  completeMovement(movementKey?: unknown): void {
    void playBeep();
    savedChanges.reloadLists();
    const { corrects, ...sent } = this.pendingMovement.get()!;
    const movement: PendingMovement = { ...sent, sent: undefined, was: undefined };
    const { name, line, amount } = movement;
    const [place, target] = [this.shelf.get()!, this.targetShelf.get()];
    // A movement can contain many serials, so a single one can't be corrected by replacing it.
    const of: AddedMovement | undefined = isTracked(line)
      ? undefined
      : { movement, place, target, operation: movementKey };
    const logText = {
      name,
      amount: toBigOrZero(amount).toFixed(),
      unit: line.birimadi,
      detail: this.shelfCodes,
      of,
    };
    this.scans.writeLog(logText, corrects);
    this.remainingLines?.subtractMoved(movement);
    this.dropMovement();
  }

  /** Once nothing is pending, looks whether the network has added a movement twice. */
  private checkForDoubled = (): void => {
    const isIdle = this.scans.failedCodes.length === this.scans.codes.get().length;
    if (isIdle && !this.pendingMovement.get()) void this.additionSender.checkForDoubled();
  };

  /**
   * Fetches how much the slip has moved of each product on its shelves, by `sumName`, 0 if nothing. Undefined without
   * an answer, of which the user isn't told, or if the slip has 500 movements or more.
   */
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

  /**
   * Adds a warning to the scan log: the slip has more of a product than was sent. Corrects nothing, as only the user
   * can say whether a colleague has added the rest.
   */
  private addDoubledRemark(sumName: string, sent: Big, surplus: Big): void {
    this.scans.addRemark(
      this.movementTitles.get(sumName)!,
      `${formatNumber(sent)} ${translate._('gönderildi')}, ` +
        `${formatNumber(sent.plus(surplus))} ${translate._('işlendi. Başkası işlemediyse işlemlere bakın.')}`,
    );
  }

  /**
   * Corrects the quantity of a movement in the scan log: makes it pending once more with the new quantity, and begins
   * to replace the stored one, without waiting for the result. If another product is pending, waits until it is done.
   * Returns true; a text to show if the stored movement can't be found or read; "" if the screen was closed.
   */
  private async startCorrection(entry: ScanEntry): Promise<true | string> {
    await this.ongoingAdd;
    if (this.pendingMovement.get()) await this.waitUntilMovementIsDone();
    if (this.isScreenClosed) return '';
    const { miktar: amount = '', corrects } = entry;
    const { id, of, amount: previousQuantity } = corrects!;
    const { movement, place, target } = of as AddedMovement;
    // Afterwards nobody could tell whether the network has added something twice.
    await this.additionSender.checkForDoubled();
    const rows = await this.lookups.fetchMovements();
    // The user has picked a product from the list meanwhile.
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
    void this.addMovement({ isByUser: true });
    return true;
  }

  /**
   * Call it after a movement was deleted from the slip in a list; deletes nothing there itself. Takes it out of the
   * scan log and fetches the remaining lines again, without waiting. `movement`: undefined if only a serial or lot of
   * it was deleted, or that is unsure; then the log stays.
   */
  onMovementDeleted(movement?: ShelfMovement): void {
    this.additionSender.forgetSums();
    void this.remainingLines?.fetchRemainingLines();
    const entries = this.scans.log.get();
    const deletedEntry = movement && entries.find(entry => isMovementOfEntry(entry, movement));
    this.scans.log.set(entries.filter(entry => entry !== deletedEntry));
  }

  /**
   * Deletes the stored movement with the wrong quantity, before the pending one is added in its place; asks nothing.
   * Returns undefined once it is gone, else a text to show: then it may still be on the slip.
   */
  private async deleteReplacedMovement(movement: PendingMovement): Promise<string | undefined> {
    const { _key, amount } = movement.replaces!;
    // If the app is closed now, the next visit goes on from here.
    await this.draft?.waitUntilWritten();
    const answer = await this.calls.callWithRetry(methods.rafYeriFisiIslem, { islem: 'islemsil', _key });
    // A refused call can have deleted it, too, if the network has sent it twice.
    const rows = answer.state === 'done' ? [] : await this.lookups.fetchMovements();
    if (!rows || rows.some(row => sameKey(row._key, _key))) return failureReason(answer);
    this.additionSender.forgetSums();
    savedChanges.reloadLists();
    this.remainingLines?.subtractMoved({ ...movement, amount: `-${amount}` });
    this.scans.writeLog({ name: movement.name, amount: '0' }, movement.corrects);
    return undefined;
  }

  /**
   * Asks the server whether the movement that got no answer is on the slip. True: it is, and is completed. False: it
   * isn't, and the user can add it again, which `problem` tells him. Undefined, and nothing changes, if only he can
   * tell. Sends no movement.
   */
  async settleUnansweredMovement(): Promise<boolean | undefined> {
    const { was, amount } = this.pendingMovement.get()!;
    const known = await this.additionSender.fetchWasAdded(this.sumName, toBig(was), toBigOrZero(amount));
    const isAdded = known ?? ((await this.fetchMovementsText()) === '' ? false : undefined);
    if (this.isScreenClosed || this.pendingMovement.get()?.sent !== 'unheard') return isAdded;
    if (isAdded) this.completeMovement();
    else if (isAdded === false) this.showProblem(translate._(NOT_ADDED), { sent: undefined });
    return isAdded;
  }

  /**
   * Fetches what the slip has of the pending product, a line for each movement: "KRT-001: 5 Adet, A-01-02". "" if there
   * is nothing. Undefined without an answer, of which the user isn't told.
   */
  async fetchMovementsText(): Promise<string | undefined> {
    const rows = await this.lookups.fetchMovements();
    const productKey = this.pendingMovement.get()?.line._key_scf_stokkart;
    return rows
      ?.filter(row => isOfProduct(row, productKey))
      .map(row => `${row.stokkartkodu}: ${toBig(row.miktar)?.toFixed()} ${row.birimadi}, ${row.rafyerikodu}`)
      .join('\n');
  }
}
