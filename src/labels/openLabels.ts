import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { type Key, keyText, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { Observable } from '@/core/observable';
import type { LabelBarcodes, ProductRow, VariantStockLevel } from '@/core/records/stock';
import { hasRight } from '@/core/rights';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, resultOf, SHORT_TIMEOUT_MS, webservice } from '@/core/webservice';
import { ScanCalls } from '@/framework/barcode/scanCalls';
import { type QueuedCode, type ScanLogEntry, ScanQueue } from '@/framework/barcode/scanQueue';
import { maySeeStockLevels } from '@/framework/records/amountRights';
import {
  barcodesOfUnit,
  countForStockLevel,
  countLabels,
  findBarcode,
  isSameProduct,
  keepTypedCounts,
  type LabelProduct,
  withCount,
  withSameCount,
  withScalesLabel,
} from './labelCounts';

/** A branch with the keys of its warehouses. */
export type BranchWithWarehouses = [key: Key, name: string, warehouses: Key[]];
/** How all labels are counted at once: by stock level, one each, or none. The texts are those of the buttons. */
export type CountChoice = 'Depodaki Miktar' | 'Miktar=1' | 'Miktar=0';

const PRINT_FIRST = 'Önce etiketleri basın.';

/** A product with its number of labels. */
export interface ProductLabels {
  product: LabelProduct;
  /** Its barcodes, each with its number of labels. Undefined if they couldn't be read. */
  barcodes?: LabelBarcodes;
  /** The unit in view. */
  unitKey: unknown;
  /** Number of labels for the unit in view: the sum of its barcodes' or, if it has none, what the user has typed. */
  labels: string;
}

/** Calls the server without showing a refusal: the caller does. */
const callServer = <T = any>(method: string, args: Row): Promise<CallOutcome<T>> =>
  webservice.call<T>(method, args, { callerShowsRefusal: true, ms: SHORT_TIMEOUT_MS });

/**
 * The product whose labels are being counted and printed. Each scan adds a label; a scan of another product begins with
 * that one.
 */
export class OpenLabels {
  /** The product and its labels. Undefined before one was chosen or scanned. */
  readonly current = new Observable<ProductLabels | undefined>(undefined);
  readonly calls = new ScanCalls();
  readonly scans = new ScanQueue<string>(async (_, [entry]) => {
    const { no, miktar, corrects } = entry!;
    const taken = corrects
      ? this.correctCount(corrects, miktar!)
      : await this.applyCode(String(no), Number(miktar) || 1);
    return taken === true || { reason: taken };
  }, true);

  /** The barcodes of the current product as the server has sent them, with 0 labels each. */
  private barcodesRead?: LabelBarcodes;
  /** The numbers of labels that were printed last. */
  private printed?: ProductLabels;
  private printing?: Promise<unknown>;

  /**
   * A scanned code that has failed, so its labels would be missing. Codes of the next product don't count: they wait
   * until these labels are printed.
   */
  get missingCode(): QueuedCode | undefined {
    return this.scans.failedCodes.find(({ reason }) => reason !== translate._(PRINT_FIRST));
  }

  /** The present labels, if there are any that weren't printed. */
  get unprinted(): ProductLabels | undefined {
    const now = this.current.get();
    return now && Number(now.labels) > 0 && now !== this.printed ? now : undefined;
  }

  /**
   * `confirmNextProduct` asks whether another product may replace one whose labels weren't printed. By default it may.
   */
  constructor(private readonly confirmNextProduct = async (_before: ProductLabels) => true) {}

  /** Changes the present labels, and adds up their number. */
  private change(part: Partial<ProductLabels>): void {
    const now = { ...this.current.get()!, ...part };
    const rows = barcodesOfUnit(now.barcodes, now.unitKey);
    this.current.set({ ...now, labels: rows.length ? String(countLabels(rows)) : now.labels });
  }

  private lastLoadId = 0;

  /**
   * Fetches a product's barcodes and makes it the current one, without labels. Asks the user if that would lose labels.
   * Returns undefined, or why it failed or he refused, as a text to show. Without its barcodes the product is current
   * all the same.
   */
  async loadProduct(product: LabelProduct): Promise<string | undefined> {
    const loadId = ++this.lastLoadId;
    const units = product.birim_listesi ?? [];
    const args = { key: product._key, params: { adedi: 0 } };
    const answer = await this.calls.callWithRetry('scf_stokkart_birimleri_barkodlu_getir', args, {
      onlyReads: true,
    });
    // Another product was chosen meanwhile.
    if (loadId !== this.lastLoadId) return undefined;
    // The user can have counted labels of the product before until now.
    const { unprinted } = this;
    if (unprinted && !(await this.confirmNextProduct(unprinted))) return translate._(PRINT_FIRST);
    const barcodes: LabelBarcodes | undefined = resultOf(answer);
    this.barcodesRead = barcodes;
    this.current.set({ product, barcodes, unitKey: units[0]?.[0] ?? product.anabirimkey, labels: '0' });
    if (barcodes) this.change({});
    return barcodes ? undefined : failureReason(answer);
  }

  /**
   * Adds labels for a scanned code. The code of another product makes that one current, after asking if labels weren't
   * printed. Waits for labels that are being counted or printed. Returns true, or a text to show.
   */
  private async applyCode(code: string, count: number): Promise<true | string> {
    // Labels for the stock level are set first, then this code's are added.
    await this.settingCounts;
    // Codes that are scanned while labels are being printed belong to the next printout.
    await this.printing;
    const before = this.current.get();
    if (!before?.barcodes || !findBarcode(before.barcodes, code)) {
      const filters = [{ field: 'durum', operator: '=', value: 'A' }];
      const args = { filters, sorts: [], params: { barkodWhere: code }, limit: 2, offset: 0 };
      const answer = await this.calls.callWithRetry('scf_stokkart_listele', args, { onlyReads: true });
      if (answer.state !== 'done') return failureReason(answer);
      const stock: ProductRow | undefined = answer.reply.result?.[0];
      if (!stock) return translate._('Barkod bulunamadı');
      if (!isSameProduct(before?.product, stock)) {
        const failed = await this.loadProduct(stock);
        if (failed) return failed;
      }
    }
    this.resetPrintedCounts();
    this.addLabels(code, count);
    const { product } = this.current.get()!;
    this.scans.writeLog({ name: product.aciklama, amount: String(count), code, of: product });
    return true;
  }

  /**
   * Sets all numbers of labels to 0 if they have been printed, so that they don't come out once more. Returns whether
   * it did.
   */
  private resetPrintedCounts(): boolean {
    const isPrinted = this.current.get() === this.printed;
    if (isPrinted) this.change({ barcodes: this.barcodesRead, labels: '0' });
    return isPrinted;
  }

  /**
   * Adds labels to the barcode with this code, and shows its unit. The code of a scales label is copied with its
   * weight. For a product code adds them to the first barcode of the unit in view; to the total if the product has no
   * barcodes.
   */
  private addLabels(code: string, added: number): void {
    const { barcodes: known, labels, unitKey: unitInView } = this.current.get()!;
    const barcodes = known && withScalesLabel(known, code);
    const hasBarcodes = barcodesOfUnit(barcodes, unitInView).length > 0;
    const found = (barcodes && findBarcode(barcodes, code)) ?? (hasBarcodes && ([unitInView, 0] as const));
    if (!found) this.change({ labels: String(Number(labels) + added) });
    else {
      const [unitKey, at] = found;
      const many = Number(barcodesOfUnit(barcodes, unitKey)[at]!.adedi) || 0;
      this.change({ unitKey, barcodes: withCount(barcodes!, unitKey, at, String(many + added)) });
    }
  }

  /**
   * Changes how many labels an earlier scan has added. Returns true, or a text to show if another product is current by
   * now.
   */
  private correctCount({ id, of, amount: before, code }: ScanLogEntry, newCount: string): true | string {
    if (!isSameProduct(this.current.get()?.product, of as LabelProduct))
      return translate._('Miktarı değiştirilemez.');
    this.addLabels(code!, Number(newCount) - (this.resetPrintedCounts() ? 0 : Number(before)));
    this.scans.writeLog({ amount: newCount }, id);
    return true;
  }

  /** Shows the barcodes of another unit. Its labels are printed in addition to those of the others. */
  setUnit(unitKey: unknown): void {
    this.change({ unitKey });
  }

  /**
   * Sets the number of labels of a barcode of the unit in view. `typedFor`: the labels that were shown when the user
   * began to type. If another product is current by now, nothing changes and he is told.
   */
  setCountOfBarcode(index: number, count: string, typedFor = this.current.get()!): void {
    const { barcodes } = this.current.get()!;
    if (barcodes && this.checkIsCurrent(typedFor))
      this.change({ barcodes: withCount(barcodes, typedFor.unitKey, index, count) });
  }

  /** Sets the number of labels of a product without barcodes. `typedFor` as in `setCountOfBarcode`. */
  setCount(labels: string, typedFor = this.current.get()!): void {
    if (this.checkIsCurrent(typedFor)) this.change({ labels });
  }

  /**
   * Returns whether this is still the current product. If not, tells the user that the number he has typed is dropped.
   */
  private checkIsCurrent({ product }: ProductLabels): boolean {
    const isShown = isSameProduct(this.current.get()?.product, product);
    if (!isShown) {
      const text = translate._('Bu arada başka ürün okutuldu, girilen sayı yazılmadı.');
      infoPanel.updatePanel(`${product.aciklama}: ${text}`, 'Warning');
    }
    return isShown;
  }

  /**
   * Has `fetchPrintout` make the printout of the present labels, remembers them as printed, and returns the printout;
   * undefined if it couldn't be made. Codes that are scanned meanwhile wait.
   */
  print(
    fetchPrintout: (now: ProductLabels) => Promise<CallOutcome<string> | undefined>,
  ): Promise<string | undefined> {
    const now = this.current.get()!;
    const printing = fetchPrintout(now).then(answer => {
      const made = resultOf(answer);
      if (made) this.printed = now;
      return made;
    });
    this.printing = printing;
    return printing;
  }

  /** Set while the numbers of labels are being computed. */
  private settingCounts?: Promise<string | undefined>;

  /**
   * Sets the numbers of all labels at once: one each, none, or as many as there are in the branch's warehouses. Returns
   * undefined, or why they stay as they were, as a text to show.
   */
  setCounts(choice: CountChoice, branch: BranchWithWarehouses | undefined): Promise<string | undefined> {
    const filling = this.computeCounts(choice, branch, () => this.settingCounts === filling);
    this.settingCounts = filling;
    return filling;
  }

  /**
   * Does what `setCounts` says. `isLast` returns whether nothing newer was chosen meanwhile; otherwise the answer is
   * dropped.
   */
  private async computeCounts(
    choice: CountChoice,
    branch: BranchWithWarehouses | undefined,
    isLast: () => boolean,
  ): Promise<string | undefined> {
    const now = this.current.get();
    if (!now) return undefined;
    if (choice !== 'Depodaki Miktar') {
      const many = choice === 'Miktar=1' ? 1 : 0;
      this.change({ barcodes: now.barcodes && withSameCount(now.barcodes, many), labels: String(many) });
      return undefined;
    }
    if (!branch) return undefined;
    if (!maySeeStockLevels(hasRight, ...branch[2]))
      return translate._('Bu depolardaki miktarları görme yetkiniz yok.');
    const { product } = now;
    const [stocks, variants] = await Promise.all([
      callServer<ProductRow[]>('scf_stokkart_listele', {
        filters: [],
        params: {
          __dictFormat: true,
          __ignoreYetkikodu: false,
          mobilePrm: true,
          miktarlariHesapla: 'True',
          _key_sis_sube: branch[0],
          __whereOR: [['_key', product._key]],
        },
      }),
      callServer<VariantStockLevel[]>(methods.stokVaryantMiktar, {
        params: { __dictFormat: true, __depolar: branch[2], _key: product._key },
      }),
    ]);
    if (!isLast()) return undefined;
    if (stocks.state !== 'done') return failureReason(stocks);
    if (variants.state !== 'done') return failureReason(variants);
    const stockLevel = stocks.reply.result?.find(row => sameKey(row._key, product._key))?.fiili_stok;
    if (stockLevel === undefined || !isSameProduct(this.current.get()?.product, product)) return undefined;
    const { barcodes, labels } = this.current.get()!;
    const all = barcodes && countForStockLevel(barcodes, stockLevel, variants.reply.result ?? []);
    this.change({
      barcodes: all && keepTypedCounts(all, barcodes, now.barcodes!),
      labels: labels === now.labels ? String(Math.floor(Number(stockLevel)) || 0) : labels,
    });
    return undefined;
  }
}

/** Returns the branches that the opening screen has handed over; otherwise all that the user may see. */
export const allBranches = (given?: BranchWithWarehouses[]): BranchWithWarehouses[] =>
  given ?? data.subeler.map(one => [one._key, one.subeadi, one.depolar.map(depot => depot._key)]);

export const findBranch = (branches: BranchWithWarehouses[], key: string): BranchWithWarehouses | undefined =>
  branches.find(([own]) => keyText(own) === key);
