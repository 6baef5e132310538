import { type Key, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import type { QueuedCode, ScanQueue } from '@/framework/barcode/scanQueue';
import { playErrorSound } from '@/platform/sound';
import { askUser } from '@/ui/dialogs/dialogs';
import type { MovementInput } from './movementInput';
import type { MovementSender } from './movementSender';
import type { ChosenShelf, PendingMovement } from './pendingMovement';
import { isTransfer, type SlipHeader } from './slipHeader';
import type { CodeKind, SlipLookups } from './slipLookups';

/**
 * Decides for which product a scanned shelf is: mostly the one that the user is moving, or the next one. He is asked if he has
 * forgotten a shelf, so that it follows another product's code, or if a product was refused, as its shelves follow, too.
 */
export class ScannedShelves {
  /** Id of the product's code that was scanned last, if it was refused. */
  private lastRefusedId?: number;
  /**
   * What the user has said to be the next product's: this shelf, which confirms that product when it is scanned once more,
   * and all that he had scanned when he was asked.
   */
  private declined?: { shelfKey?: Key; lastId: number };

  constructor(
    private readonly header: SlipHeader,
    private readonly input: MovementInput,
    private readonly lookups: SlipLookups,
    private readonly scans: ScanQueue<CodeKind>,
    private readonly sender: MovementSender,
  ) {}

  /** Call it when the product scanned last was refused: the shelves that follow are its own. `id`: of its queued code. */
  noteRefusedProduct(id: number): void {
    this.lastRefusedId = id;
    this.declined = undefined;
    if (this.leavesOutShelves) this.input.shelf.set(undefined);
  }

  /** Call it when the product scanned last is in hand: the shelves that follow are its own. */
  noteProductInHand(): void {
    this.lastRefusedId = undefined;
  }

  /**
   * Id of the code that was scanned as the last product, if that was refused: shelves and numbers that follow aren't taken for
   * the product in hand. Undefined also if the user has removed it.
   */
  get refusedProductId(): number | undefined {
    const id = this.lastRefusedId;
    return id !== undefined && this.scans.hasFailed(id) ? id : undefined;
  }

  /** In a transfer without a product in hand the shelves of a refused product aren't those of the next one. */
  private get leavesOutShelves(): boolean {
    return isTransfer(this.header) && this.lastRefusedId !== undefined && !this.input.pendingMovement.get();
  }

  /**
   * Chooses a scanned shelf for the product in hand; without one for the next product, unless it is a refused one's. Asks the
   * user if it can be for another product, or correct either shelf of a transfer. Returns true, or why the shelf is refused,
   * as a text to show. Undefined, without a change, if another product is in hand by then. `id`: of the shelf's code.
   */
  async take(shelf: ChosenShelf, id: number): Promise<true | string | undefined> {
    const movement = this.input.pendingMovement.get();
    if (!movement) return this.leavesOutShelves || this.choose(shelf);
    if (this.refusedProductId !== undefined && !(await this.isForProductInHand(shelf, id, movement)))
      return true;
    await this.askWhichShelfIsLeft(shelf, movement);
    return this.input.pendingMovement.get() === movement ? this.choose(shelf) : undefined;
  }

  /**
   * Chooses a shelf for the product in hand, or for the next one; in transfers as the shelf that it leaves or goes to,
   * whichever fits. Returns true, or why the shelf is refused, as a text to show.
   */
  private choose(shelf: ChosenShelf): true | string {
    const role = isTransfer(this.header) ? this.input.shelfRoleOf(shelf) : 'shelf';
    if (role === 'repeated') {
      this.input.shelf.set(undefined);
      return true;
    }
    const previousShelf = this.input.shelf.get();
    const problem = this.input.setShelf(shelf, role);
    if (problem) return problem;
    // A shelf that fits replaces those that were refused.
    for (const { id, entry } of this.scans.failedCodes)
      if (this.lookups.findKnownShelf(entry.no)) this.scans.remove(id);
    const movement = this.input.pendingMovement.get();
    // Products from another shelf may go to another one, too.
    const isSameShelf = movement && sameKey(previousShelf?._key, shelf._key);
    const keepsTarget = role === 'shelf' && this.input.isTargetScanned;
    if (role === 'shelf' && !isSameShelf && !keepsTarget) this.input.targetShelf.set(undefined);
    if (!movement) return true;
    const lastShelf = keepsTarget ? movement.shelf : shelf._key;
    this.input.pendingMovement.set({ ...movement, shelf: lastShelf, was: undefined });
    // Fetched ahead: when the shelf is scanned once more, this is needed at once.
    void this.sender.fetchSumBefore();
    return true;
  }

  /** Forgets which shelves the user has said to be the next product's, as another product is in hand. */
  forgetDeclined(): void {
    this.declined = undefined;
  }

  /**
   * If this waiting code is a shelf, asks the user whether it is the one that the product in hand lacks, and chooses it then;
   * the code leaves the queue.
   */
  async offer({ id, entry }: QueuedCode<CodeKind>): Promise<void> {
    const shelf = await this.lookups.fetchShelf(String(entry.no ?? '').trim());
    const movement = this.input.pendingMovement.get();
    if (!shelf || typeof shelf === 'string' || !movement || movement.sent) return;
    if (!(await this.isForProductInHand(shelf, id, movement)) || !this.input.pendingMovement.get()) return;
    const result = this.choose(shelf);
    if (result === true) this.scans.remove(id);
    else this.input.showProblem(result);
  }

  /**
   * Asks the user whether a shelf that was scanned behind another product's code is meant for the product in hand all the
   * same. Without a question returns false if the product doesn't lie there, or the shelf is part of what he has declined
   * before. `id`: of the shelf's code.
   */
  private async isForProductInHand(
    shelf: ChosenShelf,
    id: number,
    movement: PendingMovement,
  ): Promise<boolean> {
    const { shelfKey, lastId = 0 } = this.declined ?? {};
    const isElsewhere =
      !isTransfer(this.header) && movement.held?.every(one => !sameKey(one._key, shelf._key));
    if (id <= lastId || isElsewhere) return false;
    if (sameKey(shelfKey, shelf._key)) {
      this.declined = undefined;
      return false;
    }
    const { lastScanId } = this.scans;
    void playErrorSound();
    const answer = await askUser({
      type: 'Warning',
      title: 'Raf Yeri',
      text: `${shelf.kod}: ${movement.name} ${translate._('için mi?')}`,
      choices: ['Sonraki ürün', 'Bu ürün'],
    });
    const isInHand = answer === 'Bu ürün';
    if (isInHand) this.noteProductInHand();
    this.declined = isInHand ? undefined : { shelfKey: shelf._key, lastId: lastScanId };
    return isInHand;
  }

  /**
   * In a transfer a third shelf can correct the one that the product leaves or the one that it goes to. If the product lies
   * on both of those, only the user knows: asks him, and makes his answer the one that it leaves.
   */
  private async askWhichShelfIsLeft(third: ChosenShelf, { name, held }: PendingMovement): Promise<void> {
    const { shelf, targetShelf } = this.input;
    const [first, second] = [shelf.get(), targetShelf.get()];
    const isThird =
      isTransfer(this.header) && this.input.areShelvesChosen && !sameKey(first?._key, third._key);
    if (!isThird || sameKey(first?._key, second?._key)) return;
    if (!held?.some(one => sameKey(one._key, second?._key))) return;
    const choices = [first!.kod, second!.kod] as const;
    void playErrorSound();
    const answer = await askUser({
      type: 'Warning',
      title: 'Alınacak Raf',
      text: `${name}: ${translate._('hangi raftan alındı?')}`,
      choices,
    });
    if (answer === second!.kod) shelf.set(second);
  }
}
