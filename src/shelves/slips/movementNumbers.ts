import { shelfSlipKinds } from '@/core/methods';
import { formatNumber } from '@/core/numbers';
import { wait } from '@/core/timeout';
import { translate } from '@/core/translate';
import { fetchProductText, LOOKUP_TIMEOUT_MS } from '@/framework/barcode/codeReadings';
import type { LabelWithQuantity } from '@/framework/barcode/labelQuantities';
import { askForNumberOwner } from '@/framework/barcode/numberOwner';
import { createQueuedQuantity, type ProductInHand, QUANTITY_KIND } from '@/framework/barcode/queuedQuantity';
import { codeTextOf, type ScanQueue } from '@/framework/barcode/scanQueue';
import { canBeLabel } from '@/framework/barcode/weightBarcodes';
import type { MovementInput } from './movementInput';
import type { AddedMovement, MovementSender } from './movementSender';
import { isTracked, type PendingMovement, type ShelfLine } from './pendingMovement';
import type { ScannedShelves } from './scannedShelves';
import { hasDocuments } from './slipHeader';
import { type CodeKind, isScalesLabel, type SlipLookups } from './slipLookups';

/**
 * Decides for which product of a shelf slip a typed number is, and how much it makes. `NUMBER_OWNERS` has the rule for all
 * screens. Here a number can also be typed while the product before still lacks its shelf, and be followed by that shelf.
 */
export class MovementNumbers {
  /** The number that the user has said to be the next product's, while he scans the shelves of the one in hand. */
  private nextProductsNumber?: string;
  /** The number that was typed last for the product in hand, as long as no shelf has followed it. */
  private numberInHand?: { typed: string; takeBack: () => void };

  /** Takes a quantity that the user types behind a scan: for the product in hand, or the one that was added last. */
  readonly typedQuantity: ReturnType<typeof createQueuedQuantity>;

  constructor(
    private readonly input: MovementInput,
    private readonly lookups: SlipLookups,
    private readonly scans: ScanQueue<CodeKind>,
    readonly sender: MovementSender,
    private readonly shelves: ScannedShelves,
    readonly isBlocked: () => boolean,
  ) {
    scans.fetchLabel = async of => {
      const { line, barcode } = (of as AddedMovement).movement;
      return barcode ? this.findLabel(line, barcode, 'barkod') : undefined;
    };
    this.typedQuantity = createQueuedQuantity(scans, {
      findProduct: () => this.findProductInHand(),
      findWaitingProduct: () => this.findWaitingProduct(),
      isReading: () => scans.isReading || !!sender.ongoingAdd,
      findRefusedCode: () => shelves.refusedProductId,
      findBlockingProduct: () => {
        const movement = isBlocked() ? input.pendingMovement.get() : undefined;
        return movement?.proposed ? movement.name : undefined;
      },
      // Some companies number their shelves.
      isShortCodeDue: () => scans.codes.get().length > 0 || !!input.pendingMovement.get(),
      describeCode: code => this.describeCode(code),
      findNumberLabel: () => this.findNumberLabel(),
    });
  }

  private findWaitingProduct(): { name: string } | undefined {
    const code = this.scans.codes.get().findLast(({ kind, state, entry }) => {
      const canBeProduct = !entry.corrects && !['raf', 'ekle', QUANTITY_KIND].includes(kind);
      return canBeProduct && state !== 'failed' && !this.lookups.findKnownShelf(entry.no);
    });
    return code && { name: codeTextOf(code) };
  }

  private findProductInHand(): ProductInHand | undefined {
    const movement = this.input.pendingMovement.get();
    if (!movement) return undefined;
    const { line, barcode = '', name } = movement;
    const canHaveLabel = canBeLabel(barcode) || (barcode && hasDocuments(this.input.header));
    // Behind its quantity, or with all shelves chosen, the next number can be that of the next scan.
    const isQuantityDue = movement.proposed && !this.input.areShelvesChosen;
    return {
      name,
      state: !this.input.takesQuantity ? 'done' : isQuantityDue ? 'inHand' : 'open',
      setQuantity: (quantity, typed) => {
        const result = this.input.setTypedQuantity(quantity);
        if (typeof result !== 'string') this.numberInHand = { typed, takeBack: result };
        return result;
      },
      findLabel: () => (canHaveLabel ? this.findLabel(line, barcode, 'barkod') : undefined),
    };
  }

  /** See `numberLabel` of `LastCode`: only goods that come in can have a new serial or lot. */
  private findNumberLabel(): string | undefined {
    const { line, code } = this.input.pendingMovement.get() ?? {};
    const isDue = line && isTracked(line) && !code && this.input.header.turu === shelfSlipKinds.entry;
    return isDue ? translate._(line.takip === 'S' ? 'Seri' : 'Lot') : undefined;
  }

  /** See `LastCode`. */
  private async describeCode(code: string): Promise<string | undefined> {
    const noAnswer = wait(LOOKUP_TIMEOUT_MS).then(() => '');
    const shelf = await Promise.race([this.lookups.fetchShelf(code), noAnswer]);
    if (typeof shelf === 'string') return undefined;
    return shelf ? `${translate._('Raf Yeri')}: ${shelf.kod}` : fetchProductText(code);
  }

  /** Call it when another product is in hand: what the user has said of the one before no longer counts. */
  noteProductInHand(): void {
    this.nextProductsNumber = undefined;
    this.numberInHand = undefined;
  }

  /** Call it when the product in hand gets its shelf: the number typed before that is its own. */
  noteShelf(): void {
    this.numberInHand = undefined;
  }

  /**
   * Gives a number that was typed before a shelf, which has no quantity, to the product in hand or, if there is none, to the
   * next code. If the product has a quantity already, or all its shelves, the number can be meant for either, and the user is
   * asked; so he is if another product was refused since. Returns false if he closes the question: then it waits for the next
   * code. Returns a text to show if the quantity can't be set.
   */
  async giveBeforeShelf(typed: string): Promise<boolean | string> {
    const movement = this.input.pendingMovement.get();
    if (!movement || typed === this.nextProductsNumber) {
      this.scans.giveToNextCode(typed);
      return true;
    }
    const isUnclear =
      !movement.proposed || this.input.areShelvesChosen || this.shelves.refusedProductId !== undefined;
    const owner = isUnclear ? await this.askForOwner(typed) : 'last';
    if (owner === 'last') return this.typedQuantity.applyQueuedQuantity({ no: typed });
    this.scans.giveToNextCode(typed);
    if (owner) this.nextProductsNumber = typed;
    return !!owner;
  }

  /**
   * Call it when another code follows, although the product in hand still lacks its shelf. If a number was typed between the
   * two, and the user types his numbers before the codes, asks him for which it is. Returns it if it is the new code's; the
   * product in hand then has its earlier quantity again.
   */
  async askForNumberInHand({ name }: PendingMovement): Promise<string | undefined> {
    const number = this.numberInHand;
    this.numberInHand = undefined;
    if (!number || !this.scans.nextQuantity.isTypedFirst) return undefined;
    if ((await this.askForOwner(number.typed, name)) !== 'next') return undefined;
    number.takeBack();
    return number.typed;
  }

  /** Asks whether a number is the next code's or that of the product in hand. */
  private askForOwner = (typed: string, lastName?: string) => {
    const { lastCodeState, lastScan } = this.typedQuantity;
    const last = { lastCodeState, lastScan: this.findProductInHand() ?? lastScan };
    return askForNumberOwner(formatNumber(typed), last, { next: this.scans.nextQuantity, lastName });
  };

  /**
   * Returns what a code is that stands for more or less than one in the line's unit, such as a bag of 3 kg or a box of 12,
   * with that quantity. Undefined if it stands for one. Throws an error with a text to show if there is no answer.
   */
  async findLabel(line: ShelfLine, code: string, kind: CodeKind): Promise<LabelWithQuantity | undefined> {
    const { quantity, isWeighed } = await this.lookups.fetchQuantityPerScan(line, code, kind);
    if (quantity.eq(1)) return undefined;
    const [name, perLabel] = [line.stokkartaciklama ?? '', quantity.toFixed()];
    return { name, perLabel, unit: line.birimadi, isPart: !isWeighed && quantity.lt(1) };
  }

  /**
   * Returns what the user means by a number typed before a code, in the line's unit; one scan if he closes the question.
   * Throws an error with a text to show if there is no answer.
   */
  async fetchMeantQuantity(line: ShelfLine, code: string, kind: CodeKind, typed: string): Promise<string> {
    const label = await this.findLabel(line, code, kind);
    return label
      ? ((await this.scans.labelQuantities.askForQuantity(label, typed)) ?? label.perLabel)
      : typed;
  }

  /**
   * Returns the quantity with which a scanned product begins, in the line's unit: the number `typed` before the code, for
   * which `fetchMeantQuantity` may ask the user, or else the weight on a scales label. "" if there is neither, so that all
   * that is left can be proposed. Throws an error with a text to show if there is no answer.
   */
  async fetchScannedQuantity(
    line: ShelfLine,
    code: string,
    kind: CodeKind,
    typed: string | undefined,
  ): Promise<string> {
    if (typed) return this.fetchMeantQuantity(line, code, kind, typed);
    if (!isScalesLabel(code, kind)) return '';
    const { quantity, isWeighed } = await this.lookups.fetchQuantityPerScan(line, code, kind);
    return isWeighed ? quantity.toFixed() : '';
  }
}
