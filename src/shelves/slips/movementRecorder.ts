import { type Key, keyText, sameKey } from '@/core/keys';
import { shelfSlipStates } from '@/core/methods';
import { Big, roundAsStored, toBig } from '@/core/numbers';
import type { ScannedShelfProduct, ShelfSlipDocumentLine } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { failureReason } from '@/core/webservice';
import { NextQuantity } from '@/framework/barcode/numberOwner';
import { QUANTITY_KIND } from '@/framework/barcode/queuedQuantity';
import { ScanCalls, type ScanTransport, scanTransport } from '@/framework/barcode/scanCalls';
import { type QueuedCode, type ScanEntry, ScanQueue } from '@/framework/barcode/scanQueue';
import { Draft } from '@/framework/drafts/draft';
import { MovementInput } from './movementInput';
import { MovementNumbers } from './movementNumbers';
import { MovementSender } from './movementSender';
import {
  type ChosenShelf,
  type CodeMeaning,
  codeActionFor,
  createLineOfProduct,
  isOnlyPicked,
  isTracked,
  type PendingMovement,
  type ShelfLine,
  serialOrLotHint,
} from './pendingMovement';
import { RemainingLines } from './remainingLines';
import { ScannedShelves } from './scannedShelves';
import { hasDocuments, isTransfer, type SlipHeader } from './slipHeader';
import { type CodeKind, SlipLookups } from './slipLookups';

const SCAN_SHELF_FIRST = 'Önce bu ürünün rafını okutun. Sonra okuttuklarınız sırada bekliyor.';
const SCAN_SHELF_AGAIN = 'Önce bu ürünün rafını yeniden okutun. Sonra okuttuklarınız sırada bekliyor.';
const NOT_FOUND = 'Barkod bulunamadı';
const EXCEEDS_LINE = 'Belge kaleminde bu kadar yok. Başka kalem içinse önce rafı okutun.';

/** The kind of code that a tracked product has, by `takip`. */
const KIND_BY_TRACKING: Record<string, CodeKind> = { S: 'seri', L: 'lot' };

const productOf = ({ line }: PendingMovement): string => keyText(line._key_scf_stokkart);

/** What the device stores until it is on the slip. The fields keep their names, as old drafts have them. */
interface MovementDraft {
  scans: Omit<QueuedCode<CodeKind>, 'id'>[];
  movement?: PendingMovement;
  /** The chosen shelf. */
  place?: ChosenShelf;
  /** The chosen target shelf of a transfer. */
  target?: ChosenShelf;
  /** The quantity that was typed for the next code. */
  nextQuantity?: string;
  /** Colleagues work on the same slip. */
  isShared?: boolean;
}

/**
 * Takes scanned codes for an open shelf slip, and adds a movement to the slip for each product. First the product is
 * scanned, then its shelf; in transfers the shelf that it leaves, then the one that it goes to. That shelf scanned once
 * more adds the movement, without a button. Later products wait in the queue until then.
 */
export class MovementRecorder {
  readonly calls: ScanCalls;
  private readonly lookups: SlipLookups;
  readonly input: MovementInput;
  readonly sender: MovementSender;
  private readonly shelves: ScannedShelves;
  private readonly numbers: MovementNumbers;
  /** Scanned codes that aren't dealt with yet, and the log of what was added. */
  readonly scans = new ScanQueue<CodeKind>(async (kind, [entry], id) => {
    const result = await this.applyCode(kind, entry!, id).catch((error: Error) => error.message);
    if (result === true) return true;
    // It can have been the shelf of the product in hand.
    this.input.forgetEarlierShelves();
    const text = entry!.corrects || entry!.miktar ? undefined : entry!.no;
    // What closing the screen has interrupted goes on at the next visit.
    return { reason: this.calls.isClosed ? '' : result, text };
  }, true);
  private draft?: Draft<MovementDraft>;
  /** Codes wait until the user has finished the product that he is moving. */
  private isBlocked = false;
  /** Makes `waitUntil` look again. */
  private recheckWait?: () => void;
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
    /** The quantity that was typed for the first code while the slip was opening. */
    nextQuantity = new NextQuantity(),
  ) {
    this.scans.nextQuantity = nextQuantity;
    this.calls = new ScanCalls(transport);
    this.lookups = new SlipLookups(header, documentKeys, this.calls);
    if (hasDocuments(header)) this.remainingLines = new RemainingLines(header, documentKeys, this.calls);
    this.input = new MovementInput(header, this.lookups, settings.decimals);
    this.sender = new MovementSender(this.input, this.lookups, this.scans, this.remainingLines, async () =>
      this.draft?.waitUntilWritten(),
    );
    this.shelves = new ScannedShelves(header, this.input, this.lookups, this.scans, this.sender);
    this.numbers = new MovementNumbers(
      this.input,
      this.lookups,
      this.scans,
      this.sender,
      this.shelves,
      () => this.isBlocked,
    );
    const { pendingMovement, shelf, targetShelf, isTypingQuantity } = this.input;
    for (const cell of [this.scans.codes, nextQuantity.value, pendingMovement, shelf, targetShelf])
      cell.watch(this.saveDraft);
    for (const cell of [this.scans.codes, pendingMovement, isTypingQuantity])
      cell.watch(() => this.recheckWait?.());
  }

  /**
   * Stores on the device, a moment later, what was scanned and isn't on the slip yet. If there is nothing, deletes the
   * stored draft. Does nothing before `restoreDraft`.
   */
  private saveDraft = (): void =>
    this.draft?.save(() => {
      const nextQuantity = this.scans.nextQuantity.value.get();
      if (!this.hasPendingInput && !nextQuantity) return undefined;
      const { pendingMovement, shelf, targetShelf } = this.input;
      const head = {
        scans: this.scans.codes.get().map(({ id, ...scan }) => scan),
        nextQuantity,
        movement: pendingMovement.get(),
        place: shelf.get(),
        target: targetShelf.get(),
        isShared: this.sender.additionSender.othersAddToo,
      };
      return { head };
    });

  /**
   * Goes on with what earlier visits to this slip have left on the device: waiting codes are looked up, and the product
   * that was being moved is there again. If that had been sent without an answer, finds out whether it is on the slip,
   * and doesn't send it again by itself. If the slip was closed meanwhile, that product becomes a waiting code, and all codes
   * are refused. From now on all changes are stored.
   */
  async restoreDraft(): Promise<void> {
    const { draft, head: stored } = await Draft.resumeNewest<MovementDraft>(
      `shelf ${keyText(this.header._key)}`,
      'Raf Yeri Fişi',
    );
    if (this.calls.isClosed) return draft.release();
    this.draft = draft;
    this.sender.additionSender.othersAddToo ||= !!stored?.isShared;
    const scans = stored?.scans ?? [];
    this.scans.nextQuantity.setIfEmpty(stored?.nextQuantity);
    if (stored?.movement && this.isSlipClosed) {
      const { code, name, amount } = stored.movement;
      scans.unshift({ kind: 'barkod', entry: { no: code || name, miktar: amount }, state: 'waiting' });
    } else if (stored?.movement && !this.input.pendingMovement.get()) {
      const { movement } = stored;
      this.input.shelf.set(stored.place);
      this.input.targetShelf.set(stored.target);
      // Nobody knows whether it is on the slip. With `replaces` it can't be: the wrong movement is deleted first.
      const isUnanswered = movement.sent && !movement.replaces;
      this.input.pendingMovement.set({ ...movement, sent: isUnanswered ? 'unheard' : undefined });
      if (isUnanswered) void this.sender.settleUnansweredMovement();
      else {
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

  /** Call it when the slip is closed on the server. Codes that are scanned from now on are refused with that reason. */
  markSlipClosed(): void {
    this.header.surec = shelfSlipStates.done;
    this.scans.resume();
  }

  /** A colleague may have closed it. */
  private get isSlipClosed(): boolean {
    return this.header.surec !== shelfSlipStates.open;
  }

  /**
   * Call it when the screen is closed. Sends no further code; a call under way is finished. What isn't on the slip yet
   * stays on the device, and comes back when the slip is opened again.
   */
  close(): void {
    this.calls.close();
    this.scans.pause();
    this.recheckWait?.();
    this.draft?.release(Promise.all([this.scans.waitUntilSent(), this.sender.ongoingAdd]));
  }

  /** Takes the numbers that are typed on the slip. */
  get typedQuantity() {
    return this.numbers.typedQuantity;
  }

  /** Whether there are codes or a product that aren't on the slip yet, codes that have failed included. */
  get hasPendingInput(): boolean {
    return this.scans.codes.get().length > 0 || !!this.input.pendingMovement.get();
  }

  /**
   * Waits until the condition holds or the screen is closed, without a time limit. Checks it again after changes of the
   * codes, the pending movement or `isTypingQuantity`.
   */
  private async waitUntil(isReached: () => boolean): Promise<void> {
    while (!isReached() && !this.calls.isClosed)
      await new Promise<void>(resolve => {
        this.recheckWait = resolve;
      });
  }

  /**
   * Call it when the user has pressed the button that adds the product in hand. What he has scanned or typed before has its
   * turn first, as the product's shelf can be among it. Once another product is in hand, the press no longer counts.
   */
  addByButton(): void {
    const movement = this.input.pendingMovement.get();
    if (this.scans.isReading)
      this.scans.add('ekle', { no: translate._('İşleme Ekle'), product: movement && productOf(movement) });
    else void this.sender.addMovement({ isByUser: true });
  }

  /** Whether the button was pressed for the product in hand, and earlier scans have their turn first. */
  get isButtonPressed(): boolean {
    return this.scans.codes.get().some(this.isButtonPress);
  }

  /**
   * Returns whether an entry is a press of the button that is meant for the product in hand: the one that was there when it was
   * pressed, the first one to come if none was there, or one whose own shelf was scanned before the press.
   */
  private isButtonPress = ({ kind, entry }: Pick<QueuedCode, 'kind' | 'entry'>): boolean => {
    const movement = this.input.pendingMovement.get();
    if (kind !== 'ekle' || !movement) return false;
    const isKnown = entry.product === undefined || entry.product === productOf(movement);
    return isKnown || this.input.areShelvesChosen;
  };

  /**
   * Does what a scanned code stands for, when it is its turn: starts a movement, counts one more piece, chooses a
   * shelf, or adds the pending movement without waiting for the answer. If another product has to be finished first,
   * tells the user and waits. Returns true, or why the code is refused, as a text that the queue shows; "" if the
   * screen was closed.
   */
  private async applyCode(kind: CodeKind, entry: ScanEntry, id: number): Promise<true | string> {
    const code = String(entry.no ?? '').trim();
    /** The number typed before the code. */
    let typed = entry.miktar;
    if (this.isSlipClosed) return translate._('scf03197');
    if (entry.corrects) return this.correctMovement(entry);
    let previousMovement: PendingMovement | undefined;
    for (;;) {
      await this.sender.ongoingAdd;
      await this.waitUntil(
        () => !this.input.pendingMovement.get()?.sent && !this.input.isTypingQuantity.get(),
      );
      if (this.calls.isClosed) return '';
      const movement = this.input.pendingMovement.get();
      if (kind === 'ekle') {
        // It was passed on to the next entry in the queue, and is the next product's.
        if (typed) this.scans.giveToNextCode(typed);
        if (this.isButtonPress({ kind, entry })) void this.sender.addMovement({ isByUser: true });
        return true;
      }
      if (kind === QUANTITY_KIND) return this.typedQuantity.applyQueuedQuantity(entry);
      const recognised = await this.recogniseCode(kind, code, movement);
      if (typeof recognised === 'string') return recognised;
      // What was scanned while a movement is being added belongs to the next product, so look at it again.
      if (this.sender.ongoingAdd || this.input.pendingMovement.get() !== movement) continue;
      if (recognised.shelf && typed) {
        const result = await this.numbers.giveBeforeShelf(typed);
        if (result !== true) return result || true;
        typed = undefined;
        continue;
      }
      switch (codeActionFor(movement, recognised.meaning)) {
        case 'setShelf': {
          this.numbers.noteShelf();
          const result = await this.shelves.take(recognised.shelf!, id);
          if (result) return result;
          continue;
        }
        case 'addMovement':
          // A sound of its own tells the user how it went.
          void this.sender.addMovement();
          return true;
        case 'addPieces': {
          const result = await this.addScannedPieces(movement!, kind, typed);
          if (result) return result;
          break;
        }
        case 'setSerialOrLot': {
          const hint = serialOrLotHint(movement!.line);
          if (recognised.meaning === 'sameCode') {
            this.input.showProblem(hint);
            return typed ? this.typedQuantity.applyQueuedQuantity({ no: typed }) : true;
          }
          if (await this.lookups.isProductBarcode(code)) return this.refuseProduct(hint, id);
          const otherLines = movement!.lines.filter(
            one => !sameKey(one._key_kalem, movement!.line._key_kalem),
          );
          const lines = await this.lookups.withLotQuantities([movement!.line, ...otherLines], code);
          const [line] = lines as [ShelfLine];
          // A proposed quantity is that of all lots together, not of this one.
          const amount = typed ?? (movement!.proposed ? '' : movement!.amount);
          const withCode = { ...movement!, code, lines, line, amount };
          if (await this.input.setPendingMovement(withCode, movement)) {
            this.shelves.noteProductInHand();
            return true;
          }
          continue;
        }
        case 'findProduct': {
          const result = await this.startMovementByCode(kind, code, id, typed, movement, previousMovement);
          if (result) return result;
          continue;
        }
        case 'wait': {
          // For a tracked product the code can be its next serial or lot.
          const problem =
            recognised.meaning === 'otherCode' &&
            !isTracked(movement!.line) &&
            (await this.findProblemOfCode(kind, code));
          if (problem) return this.refuseProduct(problem, id);
          typed ??= await this.numbers.askForNumberInHand(movement!);
        }
      }
      previousMovement = movement;
      await this.waitUntilMovementIsDone();
    }
  }

  /**
   * Corrects the quantity of a movement in the scan log. If another product is pending, waits until it is done. Returns
   * true once the correction has begun; a text to show if that isn't possible; "" if the screen was closed.
   */
  private async correctMovement(entry: ScanEntry): Promise<true | string> {
    await this.sender.ongoingAdd;
    if (this.input.pendingMovement.get()) await this.waitUntilMovementIsDone();
    if (this.calls.isClosed) return '';
    // The user can pick a product from the list while the stored movement is being looked for.
    return (await this.sender.startCorrection(entry)) ?? this.correctMovement(entry);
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
    if ((movement?.code || movement?.barcode) === code && !isShelf) return { meaning: 'sameCode' };
    // Without a pending movement most codes are products, so no shelf is looked for first.
    const shelf = movement || isShelf ? await this.lookups.fetchShelf(code) : undefined;
    if (typeof shelf === 'string') return shelf;
    if (shelf)
      return {
        meaning: sameKey(this.input.confirmingShelfKey, shelf._key) ? 'sameShelf' : 'otherShelf',
        shelf,
      };
    return isShelf ? translate._('Raf yeri bulunamadı.') : { meaning: 'otherCode' };
  }

  /**
   * Tells the user that he has to finish the product that he is moving first, and waits until it is on the slip or
   * dropped, or the screen is closed. If its shelf is among the waiting codes, that counts as scanned once more: the
   * code leaves the queue, and the product is added to the slip. If it still lacks a shelf, he is asked whether the next
   * one is its own.
   */
  private async waitUntilMovementIsDone(): Promise<void> {
    this.isBlocked = true;
    const [shelfFirst, shelfAgain] = [translate._(SCAN_SHELF_FIRST), translate._(SCAN_SHELF_AGAIN)];
    const { problem } = this.input;
    if (!problem.get()) this.input.showProblem(this.input.areShelvesChosen ? shelfAgain : shelfFirst);
    this.input.forgetEarlierShelves();
    // What was scanned before a refusal has its own shelves.
    let lastOfferedId = this.input.areShelvesChosen ? this.scans.lastScanId : 0;
    this.shelves.forgetDeclined();
    const findNewCode = () => {
      // After a refusal it can be another shelf that is right.
      const isShelfDue = !this.input.areShelvesChosen || this.input.pendingMovement.get()?.was !== undefined;
      const codes = isShelfDue ? this.scans.codes.get() : [];
      return codes.find(({ id, state }) => id > lastOfferedId && state === 'waiting');
    };
    for (;;) {
      await this.waitUntil(
        () => !this.input.pendingMovement.get() || !!this.findConfirmingCode() || !!findNewCode(),
      );
      if (this.calls.isClosed || !this.input.pendingMovement.get()) break;
      const newCode = findNewCode();
      const confirmingCode = this.findConfirmingCode();
      const isPressed = !!confirmingCode && this.isButtonPress(confirmingCode);
      if (newCode && !(isPressed && confirmingCode.id <= newCode.id)) {
        lastOfferedId = newCode.id;
        await this.shelves.offer(newCode);
        if (this.input.areShelvesChosen && problem.get() === shelfFirst) problem.set(shelfAgain);
        continue;
      }
      if (!confirmingCode) continue;
      this.scans.remove(confirmingCode.id);
      const { miktar } = confirmingCode.entry;
      const result = !miktar || (await this.numbers.giveBeforeShelf(miktar));
      if (typeof result === 'string') this.input.showProblem(result);
      if (result !== true) continue;
      await this.sender.addMovement({ isByUser: isPressed });
      lastOfferedId = this.scans.lastScanId;
      // The user may have meant this scan as the shelf that the next product leaves. The one before must not stay
      // chosen.
      if (isTransfer(this.header) && !isPressed && !this.input.pendingMovement.get())
        this.input.shelf.set(undefined);
    }
    this.isBlocked = false;
  }

  /**
   * Returns what waits in the queue and adds the pending movement: a press of the button, or else its shelf, scanned once
   * more. It stays in the queue. Undefined if there is none, or the movement was sent before or its quantity is being typed;
   * a scan also can't add one whose quantity has to be confirmed.
   */
  private findConfirmingCode(): QueuedCode<CodeKind> | undefined {
    const shelf = this.input.confirmingShelfKey;
    const { sent, was, isOdd } = this.input.pendingMovement.get() ?? {};
    if (sent || this.input.isTypingQuantity.get()) return undefined;
    const codes = this.scans.codes.get().filter(({ state }) => state === 'waiting');
    const press = codes.find(this.isButtonPress);
    // After a failed try, or a question, a waiting shelf belongs to the next product.
    if (press || shelf === undefined || was !== undefined || isOdd) return press;
    return codes.find(({ entry }) => sameKey(this.lookups.findKnownShelf(entry.no)?._key, shelf));
  }

  /**
   * Counts a further scan of the pending product: adds its quantity to the movement's, or the number that was `typed`
   * before it. If the movement's quantity was only proposed, counting begins with the first scan: the second one makes 2.
   * Returns true if it did; a text to show if the document's line doesn't have so much. False if nothing was added,
   * because it is a serial or lot, or the movement has changed meanwhile.
   */
  private async addScannedPieces(
    movement: PendingMovement,
    kind: CodeKind,
    typed: string | undefined,
  ): Promise<boolean | string> {
    const { line, amount, proposed, code } = movement;
    const remaining = toBig(line.kalanmiktar) ?? new Big(0);
    const isForDocuments = hasDocuments(this.header);
    if (isTracked(line) || (!isForDocuments && remaining.gt(1))) return false;
    const { quantity } = await this.lookups.fetchQuantityPerScan(line, code, kind);
    const before = proposed ? undefined : toBig(amount);
    const added = typed ? new Big(await this.numbers.fetchMeantQuantity(line, code, kind, typed)) : quantity;
    const earlier = before?.gt(0) ? before : quantity;
    const sum = earlier.plus(added);
    if (this.input.pendingMovement.get() !== movement) return false;
    if (isForDocuments && roundAsStored(sum).gt(remaining)) return translate._(EXCEEDS_LINE);
    this.input.setQuantity(sum.toFixed(), earlier.toFixed());
    return true;
  }

  /**
   * Looks up a code. A product becomes the pending movement, a shelf becomes the chosen one. Returns true, or a text to
   * show if the code is unknown or there is no answer. Undefined if another movement has begun meanwhile: the caller
   * tries again. `picked`: a line picked from a list, which the code may belong to. `previousMovement`: the product
   * before, as the code can be its next serial or lot. `id`: of the code.
   */
  private async startMovementByCode(
    kind: CodeKind,
    code: string,
    id: number,
    typed: string | undefined,
    picked: PendingMovement | undefined,
    previousMovement?: PendingMovement,
  ): Promise<true | string | undefined> {
    this.lookups.startBarcodeLookup(kind, code);
    const answer = await this.lookups.fetchProducts(kind, code);
    if (answer.state !== 'done') return this.refuseProduct(failureReason(answer), id);
    const rows = answer.reply.result ?? [];
    const shelf = rows.length || picked ? undefined : await this.lookups.fetchShelf(code);
    if (typeof shelf === 'string') return this.refuseProduct(shelf, id);
    if (this.sender.ongoingAdd || this.input.pendingMovement.get() !== picked) return undefined;
    if (shelf && typed) await this.numbers.giveBeforeShelf(typed);
    if (shelf) return this.shelves.take(shelf, id);
    const serialOrLotKind = kind === 'barkod' && KIND_BY_TRACKING[previousMovement?.line.takip ?? ''];
    if (!rows.length && serialOrLotKind)
      return this.startMovementByCode(serialOrLotKind, code, id, typed, picked);
    if (!rows.length) return this.refuseProduct(translate._(NOT_FOUND), id);
    this.shelves.noteProductInHand();
    this.numbers.noteProductInHand();
    return (await this.startMovement(code, rows, kind, typed, id, picked)) || undefined;
  }

  /** Returns the reason, after noting that this code's product was refused. Shows nothing. `id`: of the queued code. */
  private refuseProduct(reason: string, id: number): string {
    this.shelves.noteRefusedProduct(id);
    return reason;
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
   * Makes the product that a code was found for the pending movement, in the unit of its barcode. `typed`: the number typed
   * before the code. `scan`: the queued code's id. `picked`: the line that was picked from a list before; it is kept if the
   * code fits it. Returns false, and changes nothing, if `picked` isn't the pending movement any more.
   */
  private async startMovement(
    code: string,
    rows: readonly (ShelfSlipDocumentLine | ScannedShelfProduct)[],
    kind: CodeKind,
    typed: string | undefined,
    scan: number,
    picked?: PendingMovement,
  ): Promise<boolean> {
    const withDocuments = hasDocuments(this.header);
    // Barcodes and product codes don't say which serial or lot it is.
    const serialOrLot = kind === 'barkod' || kind === 'stok' ? '' : code;
    const lines = withDocuments
      ? await this.lookups.withLotQuantities(rows as ShelfSlipDocumentLine[], serialOrLot)
      : [createLineOfProduct(rows[0] as ScannedShelfProduct, code, this.settings.proposesLotQuantity)];
    const pickedLine = lines.find(line => picked && sameKey(line._key_kalem, picked.line._key_kalem));
    const line = pickedLine ?? (await this.lookups.fetchLineInScannedUnit(lines, code, kind));
    const entered = pickedLine && !picked!.proposed ? picked!.amount : '';
    const scanned = await this.numbers.fetchScannedQuantity(line, code, kind, typed);
    const movement: PendingMovement = {
      scan,
      code: isTracked(line) ? serialOrLot : code,
      barcode: kind === 'barkod' ? code : undefined,
      lines,
      line,
      name: '',
      amount: scanned || entered,
      shelf: pickedLine && picked!.shelf,
    };
    return this.input.setPendingMovement(movement, picked);
  }

  /**
   * Makes a line that the user has picked from a list the pending movement, for products whose label can't be scanned.
   * If the pending product can be for this line, it is, and stays. Another one, unless it was only picked, too, is
   * replaced only if `confirmDropping`, which asks the user, returns true; never while nobody knows whether it is on the
   * slip. It gets the quantity that was typed before it; else all that is left of the line is proposed.
   */
  async pickLine(
    line: ShelfLine,
    confirmDropping: (movement: PendingMovement) => Promise<boolean>,
  ): Promise<void> {
    await this.sender.ongoingAdd;
    const movement = this.input.pendingMovement.get();
    if (movement?.sent) return;
    if (movement?.lines.some(one => sameKey(one._key_kalem, line._key_kalem)))
      return this.input.switchToLine(line._key_kalem);
    if (movement && !isOnlyPicked(movement) && !(await confirmDropping(movement))) return;
    this.shelves.noteProductInHand();
    const amount = this.scans.nextQuantity.value.get();
    this.scans.useNextQuantity();
    const scan = this.scans.noteGoodsWithoutCode();
    const picked = { scan, code: '', lines: [line], line, name: '', amount };
    if (await this.input.setPendingMovement(picked, movement)) return;
    this.scans.nextQuantity.setIfEmpty(amount);
    return this.pickLine(line, confirmDropping);
  }
}
