import { keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { type Big, formatNumber, roundAsStored, sumField, toBig, toBigOrZero } from '@/core/numbers';
import type { ShelfMovement } from '@/core/records/stock';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { failureReason, mayBeCarriedOut } from '@/core/webservice';
import { isUnusuallyLarge, rememberAsConfirmed } from '@/framework/barcode/largeQuantities';
import type { ScanEntry, ScanLogEntry, ScanQueue } from '@/framework/barcode/scanQueue';
import { AdditionSender } from '@/framework/sending/additionSender';
import { playBeep } from '@/platform/sound';
import type { MovementInput } from './movementInput';
import {
  type ChosenShelf,
  createMovementBody,
  findMissingInput,
  isTracked,
  type PendingMovement,
} from './pendingMovement';
import type { RemainingLines } from './remainingLines';
import { isTransfer } from './slipHeader';
import { type CodeKind, MAX_MOVEMENTS, type SlipLookups } from './slipLookups';

const NOT_ADDED = 'Sunucudan yanıt gelmedi, işlem eklenmemiş. Tekrar ekleyin.';
const NO_ANSWER = 'Sunucudan yanıt gelmedi. İşlemin eklenip eklenmediği bilinmiyor.';
const NO_CONNECTION = 'Sunucuya erişilemiyor!';

/** Also true if the server's answer doesn't name the product. */
const isOfProduct = ({ _key_scf_stokkart: key }: ShelfMovement, productKey: unknown): boolean =>
  key === undefined || sameKey(key, productKey);

/**
 * What the scan log keeps of a movement that is on the slip, to correct its quantity later. The device can store it, so
 * the fields keep their names.
 */
export interface AddedMovement {
  movement: PendingMovement;
  place: ChosenShelf;
  target?: ChosenShelf;
  /** The movement's key, if the server has told it. */
  operation?: unknown;
}

/**
 * Recognises the stored movement that an entry of the scan log is about by its key or, if that isn't known, by product,
 * shelf and quantity: of two lots it can be either.
 */
function isMovementOfEntry({ of, detail, amount }: ScanLogEntry, movement: ShelfMovement): boolean {
  const added = of as AddedMovement | undefined;
  if (added?.operation) return sameKey(movement._key, added.operation);
  const isAlike = movement.rafyerikodu === detail && toBigOrZero(movement.miktar).eq(toBigOrZero(amount));
  return !!added && isAlike && isOfProduct(movement, added.movement.line._key_scf_stokkart);
}

/**
 * Adds the product that the user is moving to the slip on the server, corrects what was added, and finds out what became
 * of a call without an answer.
 */
export class MovementSender {
  /** Set while a movement is being added. Resolves when there is an answer. */
  ongoingAdd?: Promise<void>;
  /** Product and shelves of each movement that was sent, by `sumName`. */
  private readonly movementTitles = new Map<string, string>();
  readonly additionSender = new AdditionSender(
    names => this.fetchSums(names),
    (name, sent, surplus) => this.addDoubledRemark(name, sent, surplus),
  );

  constructor(
    private readonly input: MovementInput,
    private readonly lookups: SlipLookups,
    private readonly scans: ScanQueue<CodeKind>,
    private readonly remainingLines: RemainingLines | undefined,
    /** Resolves once the device has stored the pending movement as it is now. */
    private readonly waitUntilStored: () => Promise<unknown>,
  ) {
    for (const cell of [scans.codes, input.pendingMovement]) cell.watch(this.checkForDoubled);
  }

  /** Name of the quantity that the pending movement is added to: that of its product on its shelves. */
  private get sumName(): string {
    return `${keyText(this.input.pendingMovement.get()?.line._key_scf_stokkart)}/${this.input.shelfCodes}`;
  }

  /** Fetches ahead what the slip has of the pending product on its shelves. So it can be added at once later. */
  async fetchSumBefore(): Promise<void> {
    await this.additionSender.fetchExpectedSum(this.sumName);
  }

  /**
   * Adds the pending movement to the slip on the server, and resolves when there is an answer. Called again meanwhile,
   * sends nothing more. If something is missing, a very large quantity isn't confirmed, or after a refusal or no
   * answer, it stays pending, and the screen shows why. `isByUser`: the user has pressed the button, which also
   * confirms a large quantity.
   */
  addMovement({ isByUser = false } = {}): Promise<void> {
    this.ongoingAdd ??= this.sendMovement(isByUser).finally(() => {
      this.ongoingAdd = undefined;
    });
    return this.ongoingAdd;
  }

  /** Does the work of `addMovement`, which alone may call it, so that nothing is sent twice. */
  private async sendMovement(isByUser: boolean): Promise<void> {
    const { header } = this.input;
    const [movement, shelf, targetShelf] = [
      this.input.pendingMovement.get(),
      this.input.shelf.get(),
      this.input.targetShelf.get(),
    ];
    const missingInput = findMissingInput(header, movement, shelf, targetShelf);
    if (missingInput) return this.input.showProblem(translate._(missingInput));
    // A piece of a box of 12 is 0.08333…: rounded as the server stores it, so that the movement can be recognised.
    const amount = roundAsStored(toBigOrZero(movement!.amount)).toFixed();
    const { replaces, ...moved } = { ...movement!, amount };
    const { name, line, isOdd } = moved;
    if (isUnusuallyLarge(amount) && !(isByUser && isOdd)) {
      const quantityText = `${formatNumber(amount)} ${line.birimadi ?? ''}`.trim();
      const text = `${quantityText}: ${translate._('Bu miktar doğru mu? Doğruysa yeniden ekleyin.')}`;
      return this.input.showProblem(text, { isOdd: true });
    }
    rememberAsConfirmed(amount);
    this.input.problem.set(undefined);
    this.input.pendingMovement.set({ ...movement!, sent: 'now', was: undefined });
    if (replaces) {
      const problem = await this.deleteReplacedMovement(movement!);
      if (problem) return this.input.showProblem(problem, { sent: undefined });
      if (!toBigOrZero(amount).gt(0)) return this.input.dropMovement();
    }
    const kart = createMovementBody(header, moved, shelf!, isTransfer(header) ? targetShelf : undefined);
    const sumName = this.sumName;
    this.movementTitles.set(sumName, `${name}, ${this.input.shelfCodes}`);
    const { outcome, isAdded, isUnsure } = await this.additionSender.send({
      name: sumName,
      quantity: toBigOrZero(amount),
      // If the app is closed now, the next visit must not send it again by itself.
      notePending: async was => {
        this.input.pendingMovement.set({ ...moved, sent: 'now', was: was?.toFixed() });
        await this.waitUntilStored();
      },
      send: () => this.lookups.calls.callWithRetry(methods.rafYeriFisiGuncelle, { kart }),
    });
    if (outcome.state === 'done') return this.completeMovement(outcome.reply.key);
    if (isAdded && outcome.state === 'unknown') return this.completeMovement();
    // Refused, although the slip has it: an earlier call has added it, or a colleague.
    if (isAdded) this.additionSender.othersAddToo = true;
    const isUncertain = isAdded || isUnsure;
    const lostText = mayBeCarriedOut(outcome) && (isUncertain ? NO_ANSWER : NOT_ADDED);
    this.input.showProblem(lostText ? translate._(lostText) : failureReason(outcome), {
      sent: isUncertain ? 'unheard' : undefined,
    });
  }

  /**
   * Ends the pending movement once it is known to be on the slip: writes it to the scan log, subtracts it from the
   * remaining lines, and makes room for the next product, with a sound. `movementKey`: if the server has told it.
   */
  completeMovement(movementKey?: unknown): void {
    void playBeep();
    savedChanges.reloadLists();
    const { corrects, ...sent } = this.input.pendingMovement.get()!;
    const movement: PendingMovement = { ...sent, sent: undefined, was: undefined };
    const { name, line, amount, scan } = movement;
    const [place, target] = [this.input.shelf.get()!, this.input.targetShelf.get()];
    // A movement can contain many serials, so a single one can't be corrected by replacing it.
    const of: AddedMovement | undefined = isTracked(line)
      ? undefined
      : { movement, place, target, operation: movementKey };
    const logText = {
      name,
      amount: toBigOrZero(amount).toFixed(),
      unit: line.birimadi,
      scan,
      detail: this.input.shelfCodes,
      of,
    };
    const logId = this.scans.writeLog(logText, corrects);
    // A shelf was read after these goods, and numbers are typed for goods.
    if (!this.scans.queuedLastCode) this.scans.lastScanId = logId;
    this.remainingLines?.subtractMoved(movement);
    this.input.dropMovement();
  }

  /** Once nothing is pending, looks whether the network has added a movement twice. */
  private checkForDoubled = (): void => {
    const isIdle = this.scans.failedCodes.length === this.scans.codes.get().length;
    if (isIdle && !this.input.pendingMovement.get()) void this.additionSender.checkForDoubled();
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
   * to replace the stored one, without waiting for the result. Returns true, or a text to show if the stored movement
   * can't be found or read. Undefined if another movement is pending by then: the caller tries again.
   */
  async startCorrection(entry: ScanEntry): Promise<true | string | undefined> {
    const { miktar: amount = '', corrects } = entry;
    const { id, of, amount: previousQuantity } = corrects!;
    const { movement, place, target } = of as AddedMovement;
    // Afterwards nobody could tell whether the network has added something twice.
    await this.additionSender.checkForDoubled();
    const rows = await this.lookups.fetchMovements();
    if (this.input.pendingMovement.get()) return undefined;
    const [storedMovement, secondMatch] = rows?.filter(row => isMovementOfEntry(corrects!, row)) ?? [];
    if (!storedMovement || secondMatch)
      return translate._(
        rows ? 'İşlem bulunamadı. İşlemler sekmesinden silin, sonra yeniden okutun.' : NO_CONNECTION,
      );
    this.input.shelf.set(place);
    this.input.targetShelf.set(target);
    this.input.pendingMovement.set({
      ...movement,
      amount,
      corrects: id,
      replaces: { _key: storedMovement._key, amount: previousQuantity },
    });
    void this.addMovement({ isByUser: true });
    return true;
  }

  /**
   * Call it after a movement was deleted from the slip in a list. Takes it out of the scan log and fetches the
   * remaining lines again, without waiting. `movement`: undefined if only a serial or lot of it was deleted, or that is
   * unsure; then the log stays.
   */
  onMovementDeleted(movement?: ShelfMovement): void {
    this.additionSender.forgetSums();
    void this.remainingLines?.fetchRemainingLines();
    const entries = this.scans.log.get();
    const deletedEntry = movement && entries.find(entry => isMovementOfEntry(entry, movement));
    this.scans.log.set(entries.filter(entry => entry !== deletedEntry));
  }

  /**
   * Deletes the stored movement with the wrong quantity, before the pending one is added in its place. Returns
   * undefined once it is gone, else a text to show: then it may still be on the slip.
   */
  private async deleteReplacedMovement(movement: PendingMovement): Promise<string | undefined> {
    const { _key, amount } = movement.replaces!;
    // If the app is closed now, the next visit goes on from here.
    await this.waitUntilStored();
    const answer = await this.lookups.calls.callWithRetry(methods.rafYeriFisiIslem, {
      islem: 'islemsil',
      _key,
    });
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
   * tell. Until then `problem` says that nobody knows.
   */
  async settleUnansweredMovement(): Promise<boolean | undefined> {
    const { was, amount } = this.input.pendingMovement.get()!;
    this.input.problem.set(translate._(NO_ANSWER));
    const known = await this.additionSender.fetchWasAdded(this.sumName, toBig(was), toBigOrZero(amount));
    const isAdded = known ?? ((await this.fetchMovementsText()) === '' ? false : undefined);
    if (this.lookups.calls.isClosed || this.input.pendingMovement.get()?.sent !== 'unheard') return isAdded;
    if (isAdded) this.completeMovement();
    else if (isAdded === false) this.input.showProblem(translate._(NOT_ADDED), { sent: undefined });
    return isAdded;
  }

  /**
   * Fetches what the slip has of the pending product, a line for each movement: "KRT-001: 5 Adet, A-01-02". "" if there
   * is nothing. Undefined without an answer, of which the user isn't told.
   */
  async fetchMovementsText(): Promise<string | undefined> {
    const rows = await this.lookups.fetchMovements();
    const productKey = this.input.pendingMovement.get()?.line._key_scf_stokkart;
    return rows
      ?.filter(row => isOfProduct(row, productKey))
      .map(row => `${row.stokkartkodu}: ${toBig(row.miktar)?.toFixed()} ${row.birimadi}, ${row.rafyerikodu}`)
      .join('\n');
  }
}
