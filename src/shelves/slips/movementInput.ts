import { type Key, sameKey } from '@/core/keys';
import { shelfSlipKinds } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import { playErrorSound } from '@/platform/sound';
import { type ChosenShelf, findMissingInput, type PendingMovement } from './pendingMovement';
import { isTransfer, type SlipHeader } from './slipHeader';
import type { SlipLookups } from './slipLookups';

/**
 * The product that the user is moving, with its quantity and shelves, until it is on the slip. Reads from the server
 * where the product lies, and sends nothing.
 */
export class MovementInput {
  /** The product that the user is moving at present. Undefined if the next one can be scanned. */
  readonly pendingMovement = new Observable<PendingMovement | undefined>(undefined);
  /** The shelf that the product is put onto or taken from. It stays chosen for the next product. */
  readonly shelf = new Observable<ChosenShelf | undefined>(undefined);
  /** In transfers the shelf that the product goes to. */
  readonly targetShelf = new Observable<ChosenShelf | undefined>(undefined);
  /** Which shelves are still chosen from the product before. They are only a proposal. */
  private readonly isFromEarlier = { shelf: false, targetShelf: false };
  /** Key of that product. */
  private earlierProduct?: Key;
  /** The user is typing the quantity. Codes that he scans meanwhile wait. */
  readonly isTypingQuantity = new Observable(false);
  /** Why the pending movement can't be added, as a text to show. It stays until that is solved. */
  readonly problem = new Observable<string | undefined>(undefined);

  constructor(
    readonly header: SlipHeader,
    private readonly lookups: SlipLookups,
    /** Decimals of quantities. */
    readonly decimals: number,
  ) {}

  /** Codes of the chosen shelves, as movements name them: "A-01", in transfers "A-01 > B-02". */
  get shelfCodes(): string {
    const shelves = [this.shelf.get(), isTransfer(this.header) ? this.targetShelf.get() : undefined];
    return shelves.flatMap(one => one?.kod ?? []).join(' > ');
  }
  /**
   * Key of the shelf that adds the pending movement when it is scanned once more. Undefined before a shelf was scanned;
   * in a transfer before the target shelf was, or as long as the one that the product leaves isn't chosen.
   */
  get confirmingShelfKey(): Key | undefined {
    const isComplete = !isTransfer(this.header) || (!!this.shelf.get() && this.isTargetScanned);
    return isComplete ? this.pendingMovement.get()?.shelf : undefined;
  }
  /** Whether the pending movement only has to be confirmed by another scan of its shelf. */
  get areShelvesChosen(): boolean {
    return this.confirmingShelfKey !== undefined;
  }

  /**
   * Returns what a shelf that was scanned in a transfer is: the one that the product leaves ('shelf'), or the one that
   * it goes to ('targetShelf'), such as a shelf on which the product doesn't lie. 'repeated': the scan that has added the
   * product before, once too often.
   */
  shelfRoleOf({ _key }: ChosenShelf): 'shelf' | 'targetShelf' | 'repeated' {
    const currentShelf = this.shelf.get();
    if (!this.pendingMovement.get() && sameKey(this.targetShelf.get()?._key, _key)) return 'repeated';
    const { held, shelf: lastShelfKey } = this.pendingMovement.get() ?? {};
    if (held && !held.some(one => sameKey(one._key, _key))) return 'targetShelf';
    if (!currentShelf || sameKey(currentShelf._key, _key)) return 'shelf';
    // Two chosen shelves are those of the product before. A single one was chosen for this product.
    return lastShelfKey === undefined && this.targetShelf.get() ? 'shelf' : 'targetShelf';
  }

  /**
   * Chooses a shelf for the pending movement; undefined if the user has emptied its field. Returns undefined, or a text
   * to show if the product doesn't lie there: then the choice stays. Does nothing while the movement is being sent, or
   * nobody knows whether it is stored.
   */
  setShelf(shelf: ChosenShelf | undefined, role: 'shelf' | 'targetShelf'): string | undefined {
    const { held, sent } = this.pendingMovement.get() ?? {};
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
    this.isFromEarlier[role] = false;
    // The problem was that this shelf was missing.
    if (shelf && missingInput && this.problem.get() === translate._(missingInput))
      this.problem.set(undefined);
    return undefined;
  }

  /**
   * Makes this the product that the user is moving, in place of `previous`. First fetches the shelves that it lies on,
   * and chooses the shelf if there is only one; the screen says if there is none. Without a quantity proposes all that
   * is left. Returns false, and changes nothing, if `previous` was changed, sent or replaced meanwhile.
   */
  async setPendingMovement(
    movement: PendingMovement,
    previous: PendingMovement | undefined,
  ): Promise<boolean> {
    const { line, code } = movement;
    const held =
      this.header.turu === shelfSlipKinds.entry
        ? undefined
        : await this.lookups.fetchShelvesWithProduct(line, code);
    if (this.pendingMovement.get() !== previous) return false;
    const [firstShelf, secondShelf] = held ?? [];
    const currentShelf = this.shelf.get();
    const isOnlyShelf = firstShelf && !secondShelf;
    if (held && !held.some(one => sameKey(one._key, currentShelf?._key)))
      this.shelf.set(isOnlyShelf ? firstShelf : undefined);
    if (isOnlyShelf) this.isFromEarlier.shelf = false;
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
   * Takes another line of the documents for the pending movement, if its code fits several. A quantity that was entered
   * is converted into the line's unit, a proposed one becomes what that line has left. If the units can't be read,
   * `problem` says so, and the line stays.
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

  /**
   * Sets the quantity of the pending movement, in its line's unit. Does nothing if there is none. `earlier`: what of it was
   * counted before the last scan.
   */
  setQuantity(amount: string, earlier?: string): void {
    const movement = this.pendingMovement.get();
    if (movement) this.pendingMovement.set({ ...movement, amount, earlier, proposed: false, isOdd: false });
  }

  /** Whether the target shelf was scanned for the pending movement, not for the product before. */
  get isTargetScanned(): boolean {
    const target = this.targetShelf.get();
    return !!target && sameKey(target._key, this.pendingMovement.get()?.shelf);
  }

  /** Whether a quantity can be set: not for a serial, nor while the movement is being sent. */
  get takesQuantity(): boolean {
    const movement = this.pendingMovement.get();
    return !!movement && !movement.sent && movement.line.takip !== 'S';
  }

  /**
   * Sets the quantity that was typed for the last scan of the pending movement's product. Returns a function that brings
   * back the one before, or a text to show if the quantity can't be changed.
   */
  setTypedQuantity(quantity: string): (() => void) | string {
    if (!this.takesQuantity || toBigOrZero(quantity).lt(0)) return translate._('Miktarı değiştirilemez.');
    const { amount, proposed, earlier, code } = this.pendingMovement.get()!;
    this.setQuantity(toBigOrZero(earlier).plus(toBigOrZero(quantity)).toFixed(), earlier);
    return () => {
      const movement = this.pendingMovement.get();
      if (movement?.code === code && !movement.sent)
        this.pendingMovement.set({ ...movement, amount, proposed });
    };
  }

  /** Gives up the pending movement, and makes room for the next product. */
  dropMovement(): void {
    if (isTransfer(this.header) && !this.targetShelf.get()) this.shelf.set(undefined);
    this.problem.set(undefined);
    this.earlierProduct = this.pendingMovement.get()?.line._key_scf_stokkart;
    Object.assign(this.isFromEarlier, { shelf: true, targetShelf: true });
    this.pendingMovement.set(undefined);
  }

  /**
   * Call it when the product in hand probably has a shelf of its own that is missing, as another code has followed it or was
   * refused: those that are still chosen from another product before it no longer are.
   */
  forgetEarlierShelves(): void {
    const { line } = this.pendingMovement.get() ?? {};
    if (!line || sameKey(line._key_scf_stokkart, this.earlierProduct)) return;
    for (const role of ['shelf', 'targetShelf'] as const)
      if (this.isFromEarlier[role]) this[role].set(undefined);
  }

  /** Sets `problem`, with a sound, and makes these changes to the pending movement, if there is one. */
  showProblem(problem: string, changes: Partial<PendingMovement> = {}): void {
    void playErrorSound();
    const movement = this.pendingMovement.get();
    this.problem.set(problem);
    if (movement) this.pendingMovement.set({ ...movement, ...changes });
  }
}
