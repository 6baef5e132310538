import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { type Key, keyText, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { Observable } from '@/core/observable';
import type { LabelBarcodes, ProductRow, VariantStockLevel } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, resultOf, SHORT_TIMEOUT_MS, webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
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
} from './labelCounts';

export type BranchWithWarehouses = [key: Key, name: string, warehouses: Key[]];
export type CountChoice = 'Depodaki Miktar' | 'Miktar=1' | 'Miktar=0';

const PRINT_FIRST = 'Önce etiketleri basın.';

export interface ProductLabels {
  product: LabelProduct;
  barcodes?: LabelBarcodes;
  unitKey: unknown;
  /** Typed for a stock without barcodes; else the sum of theirs. */
  labels: string;
}

const callServer = <T = any>(method: string, args: Row): Promise<CallOutcome<T>> =>
  webservice.call<T>(method, args, { callerShowsRefusal: true, ms: SHORT_TIMEOUT_MS });

/** The stock whose labels are wanted: handed over by a list, or read here. */
export class OpenLabels {
  readonly current = new Observable<ProductLabels | undefined>(undefined);
  readonly calls = new ScanCalls();
  readonly scans = new ScanQueue<string>(async (_, [entry]) => {
    const { no, miktar, corrects } = entry!;
    const taken = corrects
      ? this.correctCount(corrects, miktar!)
      : await this.applyCode(String(no), Number(miktar) || 1);
    return taken === true || { reason: taken };
  }, true);

  /** Counts that are on paper already. */
  private printed?: ProductLabels;
  private printing?: Promise<unknown>;

  /** A code that belongs to these labels and isn't among them. The next goods wait until these are printed. */
  get missingCode(): QueuedCode | undefined {
    return this.scans.failedCodes.find(({ reason }) => reason !== translate._(PRINT_FIRST));
  }

  /** Labels that were counted and not printed. */
  get unprinted(): ProductLabels | undefined {
    const now = this.current.get();
    return now && Number(now.labels) > 0 && now !== this.printed ? now : undefined;
  }

  /** `mayLeave`: another stock was read, and the labels of the one before were not printed. */
  constructor(private readonly confirmNextProduct = async (_before: ProductLabels) => true) {}

  private change(part: Partial<ProductLabels>): void {
    const now = { ...this.current.get()!, ...part };
    const rows = barcodesOfUnit(now.barcodes, now.unitKey);
    this.current.set({ ...now, labels: rows.length ? String(countLabels(rows)) : now.labels });
  }

  private lastLoadId = 0;

  /** Answers why its barcodes couldn't be read. */
  async loadProduct(product: LabelProduct): Promise<string | undefined> {
    const loadId = ++this.lastLoadId;
    const units = product.birim_listesi ?? [];
    const args = { key: product._key, params: { adedi: 0 } };
    const answer = await this.calls.callWithRetry('scf_stokkart_birimleri_barkodlu_getir', args, {
      onlyReads: true,
    });
    // Another stock was read meanwhile.
    if (loadId !== this.lastLoadId) return undefined;
    // Labels of the stock before can have been counted until now.
    const { unprinted } = this;
    if (unprinted && !(await this.confirmNextProduct(unprinted))) return translate._(PRINT_FIRST);
    const barcodes: LabelBarcodes | undefined = resultOf(answer);
    this.current.set({ product, barcodes, unitKey: units[0]?.[0] ?? product.anabirimkey, labels: '0' });
    if (barcodes) this.change({});
    return barcodes ? undefined : failureReason(answer);
  }

  /** A code adds labels of its own; that of another stock begins anew. */
  private async applyCode(code: string, count: number): Promise<true | string> {
    // The code's labels are added to those for the goods in stock, which are counted first.
    await this.settingCounts;
    // A code that is read while labels are being made belongs to the next ones.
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

  /** Labels that are on paper don't come out once more with the new ones. */
  private resetPrintedCounts(): boolean {
    const shown = this.current.get()!;
    const isPrinted = shown === this.printed;
    if (isPrinted) this.change({ barcodes: shown.barcodes && withSameCount(shown.barcodes, 0), labels: '0' });
    return isPrinted;
  }

  /** So many more labels of a code. */
  private addLabels(code: string, added: number): void {
    const { barcodes, labels } = this.current.get()!;
    const found = barcodes && findBarcode(barcodes, code);
    if (!found) this.change({ labels: String(Number(labels) + added) });
    else {
      const [unitKey, at] = found;
      const many = Number(barcodesOfUnit(barcodes, unitKey)[at]!.adedi) || 0;
      this.change({ unitKey, barcodes: withCount(barcodes!, unitKey, at, String(many + added)) });
    }
  }

  /** So many labels were meant of a code that was read. */
  private correctCount({ id, of, amount: before, code }: ScanLogEntry, newCount: string): true | string {
    if (!isSameProduct(this.current.get()?.product, of as LabelProduct))
      return translate._('Miktarı değiştirilemez.');
    this.addLabels(code!, Number(newCount) - (this.resetPrintedCounts() ? 0 : Number(before)));
    this.scans.writeLog({ amount: newCount }, id);
    return true;
  }

  setUnit(unitKey: unknown): void {
    this.change({ unitKey });
  }

  /** `of`: what stood there when somebody began to type. Another stock may have been read since. */
  setCountOfBarcode(index: number, count: string, typedFor = this.current.get()!): void {
    const { barcodes } = this.current.get()!;
    if (barcodes && this.checkIsCurrent(typedFor))
      this.change({ barcodes: withCount(barcodes, typedFor.unitKey, index, count) });
  }

  setCount(labels: string, typedFor = this.current.get()!): void {
    if (this.checkIsCurrent(typedFor)) this.change({ labels });
  }

  private checkIsCurrent({ product }: ProductLabels): boolean {
    const isShown = isSameProduct(this.current.get()?.product, product);
    if (!isShown) {
      const text = translate._('Bu arada başka ürün okutuldu, girilen sayı yazılmadı.');
      infoPanel.updatePanel(`${product.aciklama}: ${text}`, 'Warning');
    }
    return isShown;
  }

  /** Labels are made of what is counted now; answers them. */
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

  private settingCounts?: Promise<string | undefined>;

  /** All counts at once; answers why they stay as they were. */
  setCounts(choice: CountChoice, branch: BranchWithWarehouses | undefined): Promise<string | undefined> {
    const filling = this.computeCounts(choice, branch, () => this.settingCounts === filling);
    this.settingCounts = filling;
    return filling;
  }

  /** `isLast`: nobody has asked for other counts meanwhile, as those of another branch. */
  private async computeCounts(
    choice: CountChoice,
    branch: BranchWithWarehouses | undefined,
    isLast: () => boolean,
  ) {
    const now = this.current.get();
    if (!now) return undefined;
    if (choice !== 'Depodaki Miktar') {
      const many = choice === 'Miktar=1' ? 1 : 0;
      this.change({ barcodes: now.barcodes && withSameCount(now.barcodes, many), labels: String(many) });
      return undefined;
    }
    if (!branch) return undefined;
    if (!maySeeStockLevels(zxcommon.getAuth, ...branch[2]))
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

export const allBranches = (given?: BranchWithWarehouses[]): BranchWithWarehouses[] =>
  given ?? data.subeler.map(one => [one._key, one.subeadi, one.depolar.map(depot => depot._key)]);

export const findBranch = (branches: BranchWithWarehouses[], key: string): BranchWithWarehouses | undefined =>
  branches.find(([own]) => keyText(own) === key);
