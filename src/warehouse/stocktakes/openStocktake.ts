import { findRowByKey, hasKey, type Key, keyOf, keyText, type Row } from '@/core/keys';
import { type Big, sumField, toBig, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { ProductRow, Stocktake, StocktakeLineRow, StocktakeRow } from '@/core/records/stock';
import { hasRight } from '@/core/rights';
import { isDoneWithin } from '@/core/timeout';
import { nextTimestamp } from '@/core/timestamp';
import { type CallOutcome, failureReason, resultOf } from '@/core/webservice';
import type { CollectedCode } from '@/framework/barcode/collectedCode';
import type { LabelWithQuantity } from '@/framework/barcode/labelQuantities';
import { createQueuedQuantity, QUANTITY_KIND } from '@/framework/barcode/queuedQuantity';
import { ScanCalls, type ScanTransport, scanTransport } from '@/framework/barcode/scanCalls';
import { BARCODE_MODE } from '@/framework/barcode/scanModes';
import {
  type QueuedCode,
  type ScanEntry,
  type ScanFailure,
  type ScanLogEntry,
  ScanQueue,
  type SerialRange,
} from '@/framework/barcode/scanQueue';
import { Draft, type DraftState } from '@/framework/drafts/draft';
import { maySeeStockLevels } from '@/framework/records/amountRights';
import { CodeCounter } from './codeCounter';
import { type CountingJob, describeUncountedCode, NUMBER_NOT_FOUND } from './countingJob';
import {
  type AddingRequest,
  createRequestForPicked,
  type PickedProduct,
  type ProductToConfirm,
  productUnitId,
  requestsToCount,
  unitNameOf,
  withoutTrailingZeros,
} from './countingRequests';
import { type ExpectedNumber, ExpectedNumbers } from './expectedNumbers';
import { StocktakeContents } from './stocktakeContents';
import type { CorrectedQuantity } from './stocktakeLine';

/** What the device stores of a stocktake until it is counted. The fields keep their names, as old drafts have them. */
interface StocktakeDraft {
  /** A lot names the barcode of its product by `id`, which earlier drafts don't have. */
  scans: (Omit<QueuedCode, 'id'> & { id?: number; job?: CountingJob })[];
  /** Products whose quantity the user has to confirm. */
  shown: readonly ProductToConfirm[];
  collected?: readonly CollectedCode[];
  /** The quantity that was typed for the next code. */
  nextQuantity?: string;
  /** What stood in the fields for a range of serials. */
  serialRange?: SerialRange;
  /** Colleagues count the same products. */
  isShared?: boolean;
  /** Its `barcode` is an index in `scans`, as these get new ids. */
  numbered?: ExpectedNumber;
}

/** A stocktake's record, with the fields that only its row in the list has. */
export type LoadedStocktake = Partial<Omit<StocktakeRow, keyof Stocktake>> & Stocktake;

/** What tells which scanned codes a line has. */
type ScannedLine = Pick<StocktakeLineRow, '_key_scf_stokkart' | '_key_scf_stokkart_birimleri' | 'takip'>;

/** What a scanned code was counted as. */
interface CountedCode {
  job: CountingJob;
  /** The code's entry, changed if it turned out to be something else than it was scanned as. */
  readAs: ScanEntry;
  /** The serial or lot that the next code has to be, if any. */
  nextNumber?: ExpectedNumber;
}

const MAX_LEAVE_WAIT_MS = 3000;

/** Returns the name under which the device stores the drafts of a stocktake. */
const draftKindOf = (stocktakeKey: unknown): string => `count ${keyText(stocktakeKey)}`;

/**
 * Returns whether this device has codes for a stocktake that aren't counted yet, or products that were being picked.
 */
export const hasStocktakeDraft = (stocktakeKey: unknown): Promise<boolean> =>
  Draft.exists(draftKindOf(stocktakeKey));

/** Returns the label of a scanned product if that has a weight or quantity in itself. */
function labelOf(product: Omit<ProductToConfirm, 'id'>): LabelWithQuantity | undefined {
  if (!product.perLabel) return undefined;
  const { reading, unit = reading._key_secilibirim, perLabel } = product;
  return { name: reading.stokkart!.aciklama, perLabel, unit: unitNameOf(reading, unit) };
}

/**
 * A stocktake that is open on the screen. Takes scanned codes and picked products and counts them in the background.
 * What isn't counted when the screen closes is stored on the device, and counted at the next visit.
 */
export class OpenStocktake {
  /** The stocktake's record. Undefined until it is loaded; codes wait for that. */
  readonly record = new Observable<LoadedStocktake | undefined>(undefined);
  /** Why the record couldn't be loaded, as a text for the user; "" if nothing went wrong. */
  readonly problem = new Observable('');
  /** Scanned products whose quantity the user has to confirm before they are counted, newest first. */
  readonly productsToConfirm = new Observable<readonly ProductToConfirm[]>([]);
  /** Codes on the page for many codes, while it is open. */
  readonly collectedCodes = new Observable<readonly CollectedCode[]>([]);
  /** Rows selected in the product list with their quantities, while it is open. */
  readonly pickedProducts = new Observable<PickedProduct[]>([]);
  readonly scans = new ScanQueue(
    (codeKind, [entry], codeId) => this.countCode(codeKind, entry!, codeId),
    true,
  );
  readonly expectedNumbers = new ExpectedNumbers(this.scans);
  readonly contents: StocktakeContents;
  readonly codeCounter: CodeCounter;
  readonly calls: ScanCalls;
  private draft?: Draft<StocktakeDraft>;
  private isScreenClosed = false;

  /** Loads and restores nothing yet: see `load` and `restoreDraft`. `listRow`: the stocktake's row in the list. */
  constructor(
    private readonly listRow: Pick<StocktakeRow, '_key'> & Partial<StocktakeRow>,
    private readonly transport: ScanTransport = scanTransport,
  ) {
    this.calls = new ScanCalls(transport);
    this.contents = new StocktakeContents(this.key, this.calls);
    this.codeCounter = new CodeCounter(this.key, this.scans, this.calls, this.contents, () => {
      this.saveDraft();
      return this.draft?.waitUntilWritten();
    });
    this.scans.hasUnseenCodes = true;
    this.scans.codes.watch(this.saveDraft);
    this.scans.serialRange.watch(this.saveDraft);
    this.productsToConfirm.watch(this.saveDraft);
    this.collectedCodes.watch(this.saveDraft);
    this.pickedProducts.watch(this.saveDraft);
    this.scans.nextQuantity.value.watch(this.saveDraft);
  }

  get key(): Key {
    return this.listRow._key;
  }

  /**
   * Fetches the record into `record`, then begins to count the codes that wait for it. After a failure `problem` has
   * the reason, for the screen to show, and the codes go on waiting: call it again then.
   */
  async load(): Promise<void> {
    this.problem.set('');
    this.scans.pause();
    const answer: CallOutcome<Stocktake> = await this.transport.send('scf_sayimfisi_getir', {
      key: this.key,
    });
    // The user can have tried again before this answer came.
    if (this.record.get()) return;
    if (answer.state === 'done' && answer.reply.result) {
      this.record.set({ ...this.listRow, ...answer.reply.result });
      if (!this.isScreenClosed) this.scans.resume();
      return;
    }
    this.problem.set(failureReason(answer, answer.state === 'unknown' ? undefined : 'Kayıt okunamadı.'));
  }

  /**
   * Takes over what earlier visits have left on the device, without a question, and begins to count it in the
   * background. Returns how many codes and products that are, without those that had failed; the caller tells the user.
   * 0 if there is nothing, or the screen was closed meanwhile. From now on all changes are stored on the device.
   */
  async restoreDraft(): Promise<number> {
    const stored = await Draft.resumeNewest<StocktakeDraft>(draftKindOf(this.key), 'Sayım Fişi');
    const { draft, head, list: picked = [] } = stored;
    if (this.isScreenClosed) {
      draft.release();
      return 0;
    }
    this.draft = draft;
    const { scans = [], shown = [], collected = [], serialRange, isShared = false, numbered } = head ?? {};
    if (serialRange) this.scans.restoreRange(serialRange);
    this.scans.nextQuantity.setIfEmpty(head?.nextQuantity);
    this.codeCounter.othersCountToo ||= isShared;
    if (collected.length) this.collectedCodes.set(collected);
    if (picked.length) this.pickedProducts.set(picked);
    const restoredProducts = shown.map(product => ({ ...product, id: nextTimestamp() }));
    this.scans.lastScanId ||= restoredProducts[0]?.id ?? 0;
    this.productsToConfirm.set([...this.productsToConfirm.get(), ...restoredProducts]);
    const codes = scans.map(({ job, id = nextTimestamp(), ...code }) => {
      // Earlier versions stored what was due of a lot with its code.
      if (code.entry.hasDefaultQuantity) code.entry.miktar = undefined;
      if (job) this.codeCounter.restoreJob(code.entry, job, { wasSending: code.state === 'sending' });
      return { ...code, id };
    });
    const waitingCodes = codes.filter(({ state }) => state !== 'failed');
    this.expectedNumbers.restore(numbered, codes);
    this.scans.restore(codes);
    this.saveDraft();
    return waitingCodes.length + shown.length;
  }

  /**
   * Stores on the device what isn't counted yet, a moment later; doesn't wait for that. Does nothing before
   * `restoreDraft`.
   */
  private saveDraft = (): void => this.draft?.save(() => this.createDraftState());

  /**
   * Returns what the draft has to store: all codes and products that aren't counted yet, failed ones included.
   * Undefined if nothing is left: then the stored draft is deleted.
   */
  private createDraftState(): DraftState<StocktakeDraft> | undefined {
    const [collected, picked] = [this.collectedCodes.get(), this.pickedProducts.get()];
    const nextQuantity = this.scans.nextQuantity.value.get();
    const { unfinishedRange: serialRange } = this.scans;
    const codes = this.scans.codes.get();
    const shown = this.productsToConfirm.get();
    if (!nextQuantity && !serialRange && ![codes, shown, collected, picked].some(({ length }) => length))
      return undefined;
    const scans = codes.map(code => ({
      ...code,
      // Until it is known whether the code was counted, each further visit has to look for it, too.
      state: this.codeCounter.isInterrupted(code.entry) ? ('sending' as const) : code.state,
      job: this.codeCounter.findJob(code.entry),
    }));
    const head = {
      scans,
      shown,
      collected,
      nextQuantity,
      serialRange,
      isShared: this.codeCounter.othersCountToo,
      numbered: this.expectedNumbers.toDraft(),
    };
    return { head, list: picked };
  }

  /** Whether the newest state could be stored on the device. */
  get isDraftStored(): boolean {
    return !!this.draft?.isStored;
  }

  /**
   * Call it when the screen is closed. Asks nothing and returns at once. Sends no further code; a call under way is
   * finished. What isn't counted stays in the draft on the device, and is counted at the next visit.
   */
  close(): void {
    this.calls.close();
    this.scans.pause();
    this.isScreenClosed = true;
    this.draft?.release(this.scans.waitUntilSent());
  }

  /**
   * Waits until all codes are counted or have failed, but three seconds at most: then they are sent on all the same.
   */
  async waitUntilSent(): Promise<void> {
    await isDoneWithin(this.scans.waitUntilSent(), MAX_LEAVE_WAIT_MS);
  }

  /** Whether anything isn't counted yet: waiting and failed codes, and products to confirm. */
  get hasPendingCodes(): boolean {
    return this.pendingCount > 0;
  }

  /** How many codes and products to confirm aren't counted yet. */
  get pendingCount(): number {
    return this.scans.codes.get().length + this.productsToConfirm.get().length;
  }

  /**
   * Called by the queue when it is a code's turn. Counts the code on the server and writes that into the scan log.
   * Returns true if it is counted, or waits for its quantity to be confirmed; else why not, for the queue to show. A
   * typed quantity in the queue is set for the newest product to confirm.
   */
  private async countCode(codeKind: string, entry: ScanEntry, codeId: number): Promise<true | ScanFailure> {
    if (codeKind === QUANTITY_KIND) {
      const result = await this.newestProductQuantity.applyQueuedQuantity(entry);
      return result === true || { reason: result };
    }
    const possibleNumber = this.expectedNumbers.beginCode(entry);
    const { job, readAs, nextNumber } = await this.countAsProductOrNumber(
      codeKind,
      entry,
      codeId,
      possibleNumber,
    );
    this.codeCounter.keepJob(entry, { ...job, log: [] });
    this.writeLog(job, readAs);
    this.expectedNumbers.endCode(codeId, entry, job, nextNumber);
    const isNumberCounted = !job.stock && !job.reason;
    // The product's barcode has waited in the queue for this serial or lot.
    if (readAs.barcode && isNumberCounted) this.scans.remove(Number(readAs.barcode));
    if (job.shown) {
      const amount = await this.askForQuantityToConfirm(job.shown, codeId, entry.miktar);
      const product = { ...job.shown, amount, id: codeId };
      this.productsToConfirm.set([product, ...this.productsToConfirm.get()]);
    }
    return job.reason ? { reason: job.reason, unsure: job.unsure, text: describeUncountedCode(job) } : true;
  }

  /**
   * Returns the quantity with which a scanned product is shown: the number that the user has typed for it, before its code
   * (`typed`) or since. If that can count labels, asks him, and again if he types another one meanwhile.
   */
  private async askForQuantityToConfirm(
    product: Omit<ProductToConfirm, 'id'>,
    codeId: number,
    typed: string | undefined,
  ): Promise<string> {
    const number = this.scans.removeTypedQuantity(codeId) ?? typed;
    const label = labelOf(product);
    if (!label || !number) return number ?? product.amount;
    const meant = (await this.scans.labelQuantities.askForQuantity(label, number)) ?? label.perLabel;
    const newNumber = this.scans.removeTypedQuantity(codeId);
    return newNumber ? this.askForQuantityToConfirm(product, codeId, newNumber) : meant;
  }

  /**
   * Counts a code as what it was scanned as. If the server doesn't know it, tries what else it can be: an expected
   * serial or lot is counted as another product's barcode, and a barcode as `possibleNumber`, the serial or lot that
   * the product before it needs. Returns what it was counted as; if it is neither, the first job with its `reason`.
   */
  private async countAsProductOrNumber(
    codeKind: string,
    entry: ScanEntry,
    codeId: number,
    possibleNumber: ExpectedNumber | undefined,
  ): Promise<CountedCode> {
    const asNumber = possibleNumber && this.expectedNumbers.entryOf(possibleNumber, entry);
    // The bar has asked for a number, but it can be that of another product by now.
    const isNumber = asNumber && entry.barcode && entry.turu === asNumber.turu;
    const readAs = isNumber ? asNumber : entry;
    const job = await this.codeCounter.count(codeKind, entry, readAs);
    if (entry.barcode && job.reason === NUMBER_NOT_FOUND) {
      // The user had no serial or lot at hand, and has scanned another product. What was due of the lot isn't for that.
      const number = entry.miktar ? undefined : this.expectedNumbers.quantityOfOtherProduct(readAs.barcode);
      const asBarcode = { ...entry, turu: undefined, miktar: entry.miktar ?? number };
      const productJob = await this.codeCounter.countAs(BARCODE_MODE.codeKind, asBarcode, entry);
      if (productJob.stock) {
        if (number) this.scans.removeTypedQuantity(Number(readAs.barcode));
        // Changed in place: the queue and the draft know the code by this object.
        entry.miktar = asBarcode.miktar;
        return this.withNextNumber(productJob, entry, codeId);
      }
    }
    const isUnknownBarcode = job.code && job.reason && !job.stock;
    if (asNumber && isUnknownBarcode) {
      const numberJob = await this.codeCounter.countAs(codeKind, asNumber, entry);
      // Further serials of the product can follow, but only one lot.
      if (numberJob.reason !== NUMBER_NOT_FOUND)
        return {
          job: numberJob,
          readAs: asNumber,
          nextNumber: asNumber.turu === 'S' ? possibleNumber : undefined,
        };
    }
    const isUnknownNumber = job.reason === NUMBER_NOT_FOUND && entry.turu && !entry.barcode;
    const reason = isUnknownNumber ? await this.explainUnknownNumber(entry) : job.reason;
    return this.withNextNumber({ ...job, reason }, readAs, codeId);
  }

  /** Returns why a serial or lot wasn't found: mostly it is the other of the two, which the server is asked for. */
  private async explainUnknownNumber({ no = '', turu }: ScanEntry): Promise<string> {
    const isLot = turu === 'S';
    if (!(await this.contents.fetchSerialOrLot(no, isLot))) return NUMBER_NOT_FOUND;
    return isLot
      ? 'Bu bir seri değil, lot. Yukarıda Seri yerine Lot seçip yeniden okutun.'
      : 'Bu bir lot değil, seri. Yukarıda Lot yerine Seri seçip yeniden okutun.';
  }

  /**
   * Returns the job of a code together with the serial or lot that has to follow it; without one if its product needs
   * none.
   */
  private withNextNumber(job: CountingJob, entry: ScanEntry, codeId: number): CountedCode {
    const { miktar = '1' } = entry;
    const nextNumber = job.by && { by: job.by, barcode: codeId, amount: job.wanted, miktar };
    return { job, readAs: entry, nextNumber };
  }

  /**
   * Writes into the scan log on the screen what was counted of a code: nothing if nothing was, the first variants if
   * the others have failed. A corrected quantity changes the entry that is there. A serial or lot appears with its
   * number at once; its product's name follows when the server has told it.
   */
  private writeLog({ log, corrects, stock }: CountingJob, { no, turu }: ScanEntry): void {
    for (const text of log.toReversed()) {
      const logId = this.scans.writeLog(corrects ? text : { ...text, code: no }, corrects);
      if (turu && !stock && !corrects) void this.addProductName(logId, String(no), turu === 'L');
    }
  }

  /**
   * Fetches the product of a serial or lot, and writes its name into the log entry, beside the number, and the unit of a
   * lot. Without an answer the entry stays as it is, and nobody is told.
   */
  private async addProductName(logId: number, number: string, isLot: boolean): Promise<void> {
    const found = await this.contents.fetchSerialOrLot(number, isLot);
    if (found?.stokaciklama) this.scans.writeLog({ name: found.stokaciklama, detail: number }, logId);
    const unit = found && isLot && (await this.contents.fetchMainUnitName(found._key_kalemturu));
    if (unit) this.scans.writeLog({ unit }, logId);
  }

  /**
   * Call it when the stocktake's lines were changed in another way than by codes, such as by hand. What they hold is
   * read again before the next code is counted.
   */
  forgetSums(): void {
    this.codeCounter.forgetSums();
  }

  /**
   * Call it when a line was deleted on the server. Removes what was scanned for it from the scan log on the screen, so
   * that nobody corrects a quantity that is no longer there. With a line of lots that is all scanned lots, as it isn't
   * known to which product they belong. Codes that aren't counted yet stay, and are counted.
   */
  handleDeletedLine(line: ScannedLine): void {
    this.forgetSums();
    this.removeFromLog(this.findScansOf(line));
  }

  /**
   * Call it when the user has corrected a line by hand, or may have. If he had scanned all of it here, the scan log shows
   * the corrected quantity, and a number that he types next replaces that. Else nobody knows whether he would mean the
   * whole line or his own part of it, so its quantity can't be corrected in the log any more. `quantity`: the line's, in its
   * unit; undefined if something else was changed, or the server hasn't answered.
   */
  handleCorrectedLine(line: ScannedLine, quantity?: CorrectedQuantity): void {
    const { log } = this.scans;
    const scans = this.findScansOf(line);
    const [newest, ...older] = scans;
    if (newest && quantity && sumField(scans, 'amount').eq(toBigOrZero(quantity.before))) {
      this.removeFromLog(older);
      this.scans.writeLog({ amount: withoutTrailingZeros(quantity.now) }, newest.id);
    } else log.set(log.get().map(one => (scans.includes(one) ? { ...one, amount: undefined } : one)));
  }

  /** Returns the log entries of what was scanned for a line, newest first; with a line of lots those of all lots. */
  private findScansOf(line: ScannedLine): readonly ScanLogEntry[] {
    const isOfLine = ({ args: { kart } }: AddingRequest) =>
      hasKey(kart._key_scf_stokkart) ? productUnitId(kart) === productUnitId(line) : line.takip === 'L';
    return this.scans.log
      .get()
      .filter(({ of: requests }) => (requests as AddingRequest[] | undefined)?.some(isOfLine));
  }

  private removeFromLog(entries: readonly ScanLogEntry[]): void {
    this.scans.log.set(this.scans.log.get().filter(one => !entries.includes(one)));
  }

  /**
   * Call it when the user has confirmed a product's quantity. Removes the product from `productsToConfirm` and counts
   * it in the background. Does nothing if it isn't there any more.
   */
  countConfirmedProduct({ id }: ProductToConfirm): void {
    const product = this.productsToConfirm.get().find(one => one.id === id);
    if (!product) return;
    this.dismissProductToConfirm(product);
    const entry = {
      no: product.code,
      miktar: product.amount,
      listed: true,
      steps: requestsToCount(this.key, product),
      stock: product.reading.stokkart,
    };
    const wasLast = id === this.scans.lastScanId;
    this.scans.add(BARCODE_MODE.codeKind, entry, id);
    // The next number is that of the product on top.
    const [nextProduct] = this.productsToConfirm.get();
    if (wasLast && nextProduct) this.scans.lastScanId = nextProduct.id;
  }

  /** Changes quantity or unit of a product that isn't confirmed yet. Sends nothing; does nothing if it isn't there. */
  changeProductToConfirm(
    { id }: ProductToConfirm,
    changes: Partial<Pick<ProductToConfirm, 'amount' | 'unit'>>,
  ): void {
    const products = this.productsToConfirm.get();
    this.productsToConfirm.set(products.map(one => (one.id === id ? { ...one, ...changes } : one)));
  }

  /**
   * Takes the quantity that the user types for the newest product to confirm, or for a newer code, which `scans` has: one that is
   * being read, or was counted since, such as a lot.
   */
  readonly newestProductQuantity = createQueuedQuantity(this.scans, {
    findProduct: () => {
      const [product] = this.productsToConfirm.get();
      const isLast = product?.id === this.scans.lastScanId;
      const { scan: lastCountedId = 0 } = this.scans.log.get().find(one => !one.isRemark) ?? {};
      if (!product || (!isLast && (this.scans.hasLastCode || product.id < lastCountedId))) return undefined;
      return {
        name: product.reading.stokkart!.aciklama,
        // Else the user has removed a newer one.
        state: isLast ? 'open' : 'removed',
        setQuantity: amount => {
          this.changeProductToConfirm(product, { amount });
          return () => this.changeProductToConfirm(product, { amount: product.amount });
        },
        findLabel: () => labelOf(product),
      };
    },
    isReading: () => false,
    findRefusedCode: () => undefined,
  });

  /** Removes a product that isn't confirmed yet, without a question. It isn't counted. */
  dismissProductToConfirm({ id }: ProductToConfirm): void {
    this.productsToConfirm.set(this.productsToConfirm.get().filter(one => one.id !== id));
  }

  /**
   * Puts rows of the product list into the queue, which counts them in the background; returns at once. A row without a
   * quantity of its own is counted with that of its variants. Leaves out rows that have neither, and passive products.
   * Returns whether there were passive ones; the caller tells the user.
   */
  countPickedProducts(rows: readonly PickedProduct[]): boolean {
    for (const row of rows) {
      const request = row.durum === 'A' ? createRequestForPicked(this.key, row) : undefined;
      if (!request) continue;
      const miktar = String(request.args.kart.sayimmiktari);
      this.scans.add(BARCODE_MODE.codeKind, { no: row.stokkartkodu, miktar, steps: [request], stock: row });
    }
    return rows.some(row => row.durum === 'P');
  }

  /** Whether the user may not see what the stocktake's warehouse should hold. */
  get hidesStockLevels(): boolean {
    return !maySeeStockLevels(hasRight, keyOf(this.record.get()?._key_sis_depo));
  }

  /**
   * Fetches what the warehouse should hold of a product on the stocktake's day, in its main unit, and that unit's name.
   * The ERP keeps two stock levels; the record says which of them is compared. {} or undefined values without an
   * answer, of which the user isn't told. Doesn't check `hidesStockLevels`: the caller does.
   */
  async fetchStockLevel(productKey: unknown): Promise<{ quantity?: Big; unitName?: string }> {
    const answer = await this.transport.send('scf_stokkart_listele', {
      filters: [{ field: '_key', operator: '=', value: productKey }],
      sorts: [],
      params: this.productListParams,
      limit: 50,
      offset: 0,
    });
    const row = findRowByKey(resultOf<ProductRow[]>(answer), productKey);
    const comparesActualStock = this.record.get()?.farkmiktarturuack === 'Fiili';
    return {
      quantity: toBig(comparesActualStock ? row?.fiili_stok : row?.gercek_stok),
      unitName: row?.anabirimadi,
    };
  }

  /** Key of the stocktake's upper operation ("üst işlem türü"). Undefined if it has none or isn't loaded. */
  get upperOperation(): unknown {
    return keyOf(this.record.get()?._key_sis_ust_islem_turu);
  }

  /**
   * Parameters with which the product list shows stock levels of the stocktake's warehouse and day. Can only be read
   * once `record` is loaded.
   */
  get productListParams(): Row {
    const { _key_sis_depo, tarih } = this.record.get()!;
    return {
      _key_sis_depo: keyOf(_key_sis_depo),
      tarih,
      ustIslemTuruKeys: [keyText(this.upperOperation) || 0],
    };
  }
}
