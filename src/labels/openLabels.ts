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
  allWith,
  barcodesOf,
  forStock,
  isSameStock,
  type LabelProduct,
  placeOf,
  totalOf,
  unlessTyped,
  withCount,
} from './labels';

export type Branch = [key: Key, name: string, warehouses: Key[]];
export type Filling = 'Depodaki Miktar' | 'Miktar=1' | 'Miktar=0';

const LATER = 'Önce etiketleri basın.';

export interface Labelled {
  stock: LabelProduct;
  barcodes?: LabelBarcodes;
  unit: unknown;
  /** Typed for a stock without barcodes; else the sum of theirs. */
  labels: string;
}

const call = <T = any>(method: string, args: Row): Promise<CallOutcome<T>> =>
  webservice.call<T>(method, args, { callerShowsRefusal: true, ms: SHORT_TIMEOUT_MS });

/** The stock whose labels are wanted: handed over by a list, or read here. */
export class OpenLabels {
  readonly now = new Observable<Labelled | undefined>(undefined);
  readonly calls = new ScanCalls();
  readonly scans = new ScanQueue<string>(async (_, [entry]) => {
    const { no, miktar, corrects } = entry!;
    const taken = corrects
      ? this.correct(corrects, miktar!)
      : await this.read(String(no), Number(miktar) || 1);
    return taken === true || { reason: taken };
  }, true);

  /** Counts that are on paper already. */
  private printed?: Labelled;
  private printing?: Promise<unknown>;

  /** A code that belongs to these labels and isn't among them. The next goods wait until these are printed. */
  get unread(): QueuedCode | undefined {
    return this.scans.failedCodes.find(({ reason }) => reason !== translate._(LATER));
  }

  /** Labels that were counted and not printed. */
  get unprinted(): Labelled | undefined {
    const now = this.now.get();
    return now && Number(now.labels) > 0 && now !== this.printed ? now : undefined;
  }

  /** `mayLeave`: another stock was read, and the labels of the one before were not printed. */
  constructor(private readonly mayLeave = async (_before: Labelled) => true) {}

  private set(part: Partial<Labelled>): void {
    const now = { ...this.now.get()!, ...part };
    const rows = barcodesOf(now.barcodes, now.unit);
    this.now.set({ ...now, labels: rows.length ? String(totalOf(rows)) : now.labels });
  }

  private newest = 0;

  /** Answers why its barcodes couldn't be read. */
  async show(stock: LabelProduct): Promise<string | undefined> {
    const mine = ++this.newest;
    const units = stock.birim_listesi ?? [];
    const args = { key: stock._key, params: { adedi: 0 } };
    const answer = await this.calls.callWithRetry('scf_stokkart_birimleri_barkodlu_getir', args, {
      onlyReads: true,
    });
    // Another stock was read meanwhile.
    if (mine !== this.newest) return undefined;
    // Labels of the stock before can have been counted until now.
    const { unprinted } = this;
    if (unprinted && !(await this.mayLeave(unprinted))) return translate._(LATER);
    const barcodes: LabelBarcodes | undefined = resultOf(answer);
    this.now.set({ stock, barcodes, unit: units[0]?.[0] ?? stock.anabirimkey, labels: '0' });
    if (barcodes) this.set({});
    return barcodes ? undefined : failureReason(answer);
  }

  /** A code adds labels of its own; that of another stock begins anew. */
  private async read(code: string, more: number): Promise<true | string> {
    // The code's labels are added to those for the goods in stock, which are counted first.
    await this.filling;
    // A code that is read while labels are being made belongs to the next ones.
    await this.printing;
    const before = this.now.get();
    if (!before?.barcodes || !placeOf(before.barcodes, code)) {
      const filters = [{ field: 'durum', operator: '=', value: 'A' }];
      const args = { filters, sorts: [], params: { barkodWhere: code }, limit: 2, offset: 0 };
      const answer = await this.calls.callWithRetry('scf_stokkart_listele', args, { onlyReads: true });
      if (answer.state !== 'done') return failureReason(answer);
      const stock: ProductRow | undefined = answer.reply.result?.[0];
      if (!stock) return translate._('Barkod bulunamadı');
      if (!isSameStock(before?.stock, stock)) {
        const failed = await this.show(stock);
        if (failed) return failed;
      }
    }
    this.begin();
    this.more(code, more);
    const { stock } = this.now.get()!;
    this.scans.writeLog({ name: stock.aciklama, amount: String(more), code, of: stock });
    return true;
  }

  /** Labels that are on paper don't come out once more with the new ones. */
  private begin(): boolean {
    const shown = this.now.get()!;
    const isPrinted = shown === this.printed;
    if (isPrinted) this.set({ barcodes: shown.barcodes && allWith(shown.barcodes, 0), labels: '0' });
    return isPrinted;
  }

  /** So many more labels of a code. */
  private more(code: string, more: number): void {
    const { barcodes, labels } = this.now.get()!;
    const place = barcodes && placeOf(barcodes, code);
    if (!place) this.set({ labels: String(Number(labels) + more) });
    else {
      const [unit, at] = place;
      const many = Number(barcodesOf(barcodes, unit)[at]!.adedi) || 0;
      this.set({ unit, barcodes: withCount(barcodes!, unit, at, String(many + more)) });
    }
  }

  /** So many labels were meant of a code that was read. */
  private correct({ id, of, amount: before, code }: ScanLogEntry, meant: string): true | string {
    if (!isSameStock(this.now.get()?.stock, of as LabelProduct))
      return translate._('Miktarı değiştirilemez.');
    this.more(code!, Number(meant) - (this.begin() ? 0 : Number(before)));
    this.scans.writeLog({ amount: meant }, id);
    return true;
  }

  choose(unit: unknown): void {
    this.set({ unit });
  }

  /** `of`: what stood there when somebody began to type. Another stock may have been read since. */
  count(at: number, many: string, of = this.now.get()!): void {
    const { barcodes } = this.now.get()!;
    if (barcodes && this.isShown(of)) this.set({ barcodes: withCount(barcodes, of.unit, at, many) });
  }

  total(labels: string, of = this.now.get()!): void {
    if (this.isShown(of)) this.set({ labels });
  }

  private isShown({ stock }: Labelled): boolean {
    const isShown = isSameStock(this.now.get()?.stock, stock);
    if (!isShown) {
      const text = translate._('Bu arada başka ürün okutuldu, girilen sayı yazılmadı.');
      infoPanel.updatePanel(`${stock.aciklama}: ${text}`, 'Warning');
    }
    return isShown;
  }

  /** Labels are made of what is counted now; answers them. */
  print(make: (now: Labelled) => Promise<CallOutcome<string> | undefined>): Promise<string | undefined> {
    const now = this.now.get()!;
    const printing = make(now).then(answer => {
      const made = resultOf(answer);
      if (made) this.printed = now;
      return made;
    });
    this.printing = printing;
    return printing;
  }

  private filling?: Promise<string | undefined>;

  /** All counts at once; answers why they stay as they were. */
  fill(how: Filling, branch: Branch | undefined): Promise<string | undefined> {
    const filling = this.filled(how, branch, () => this.filling === filling);
    this.filling = filling;
    return filling;
  }

  /** `isLast`: nobody has asked for other counts meanwhile, as those of another branch. */
  private async filled(how: Filling, branch: Branch | undefined, isLast: () => boolean) {
    const now = this.now.get();
    if (!now) return undefined;
    if (how !== 'Depodaki Miktar') {
      const many = how === 'Miktar=1' ? 1 : 0;
      this.set({ barcodes: now.barcodes && allWith(now.barcodes, many), labels: String(many) });
      return undefined;
    }
    if (!branch) return undefined;
    if (!maySeeStockLevels(zxcommon.getAuth, ...branch[2]))
      return translate._('Bu depolardaki miktarları görme yetkiniz yok.');
    const { stock } = now;
    const [stocks, variants] = await Promise.all([
      call<ProductRow[]>('scf_stokkart_listele', {
        filters: [],
        params: {
          __dictFormat: true,
          __ignoreYetkikodu: false,
          mobilePrm: true,
          miktarlariHesapla: 'True',
          _key_sis_sube: branch[0],
          __whereOR: [['_key', stock._key]],
        },
      }),
      call<VariantStockLevel[]>(methods.stokVaryantMiktar, {
        params: { __dictFormat: true, __depolar: branch[2], _key: stock._key },
      }),
    ]);
    if (!isLast()) return undefined;
    if (stocks.state !== 'done') return failureReason(stocks);
    if (variants.state !== 'done') return failureReason(variants);
    const there = stocks.reply.result?.find(row => sameKey(row._key, stock._key))?.fiili_stok;
    if (there === undefined || !isSameStock(this.now.get()?.stock, stock)) return undefined;
    const { barcodes, labels } = this.now.get()!;
    const all = barcodes && forStock(barcodes, there, variants.reply.result ?? []);
    this.set({
      barcodes: all && unlessTyped(all, barcodes, now.barcodes!),
      labels: labels === now.labels ? String(Math.floor(Number(there)) || 0) : labels,
    });
    return undefined;
  }
}

export const branchesOf = (given?: Branch[]): Branch[] =>
  given ?? data.subeler.map(one => [one._key, one.subeadi, one.depolar.map(depot => depot._key)]);

export const branchOf = (branches: Branch[], key: string): Branch | undefined =>
  branches.find(([own]) => keyText(own) === key);
