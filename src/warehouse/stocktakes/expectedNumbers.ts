import { toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { QueuedCode, ScanEntry, ScanQueue } from '@/framework/barcode/scanQueue';
import type { CountingJob, Tracking } from './countingJob';

/**
 * The barcode of a product was scanned that is counted by serials or lots, so one of its numbers has to follow. Stored
 * in drafts, so the fields keep their names.
 */
export interface ExpectedNumber {
  by: Tracking;
  /** Id of that barcode, which stays in the scan queue as failed until its number is counted. */
  barcode: number;
  /** The scanned quantity, in the main unit. */
  amount?: string;
  /** The same in the unit of that barcode. */
  miktar?: string;
}

/** Returns whether an entry is a serial that the user has scanned because the barcode bar asked for it. */
const isRequestedSerial = ({ barcode, turu }: ScanEntry): boolean => !!barcode && turu === 'S';

/**
 * Knows whether the next code should be a serial or lot of the product that was scanned before. There are two answers,
 * because users scan on while the server looks a barcode up: one for the code that they scan next, and one for the code
 * that is next in the queue.
 */
export class ExpectedNumbers {
  /** The number that the barcode bar asks for. Undefined: it reads codes in the mode that the user has chosen. */
  readonly requested = new Observable<ExpectedNumber | undefined>(undefined);
  /** What the next code in the queue can be. It was scanned as a barcode, before the bar could ask for a number. */
  private forQueuedCode?: ExpectedNumber;

  constructor(private readonly scans: ScanQueue) {}

  /**
   * Returns how much an expected lot counts, in the main unit: the quantity scanned with the product's barcode, 12 for
   * a box of 12. If the user has typed a quantity for that barcode since, so many of them: 36 for 3 boxes. That counts
   * only while the barcode is still in the queue. Undefined if the scanned quantity was never known, whatever was
   * typed.
   */
  quantityOf({ barcode, amount, miktar }: ExpectedNumber): string | undefined {
    const { entry, meant } = this.scans.codes.get().find(({ id }) => id === barcode) ?? {};
    const typed = meant ?? entry?.miktar;
    if (!amount || !typed) return amount;
    const scannedQuantity = toBigOrZero(miktar ?? entry!.miktar ?? '1');
    return toBigOrZero(amount).times(toBigOrZero(typed)).div(scannedQuantity).toFixed();
  }

  /** Returns the entry of a code as the expected serial or lot. Without a quantity of its own a lot gets `quantityOf`. */
  entryOf(expected: ExpectedNumber, entry: ScanEntry): ScanEntry {
    const miktar = entry.miktar ?? this.quantityOf(expected);
    return { ...entry, turu: expected.by, miktar, barcode: expected.barcode };
  }

  /**
   * Returns the quantity for another product that was scanned in place of this barcode's lot: the number that was typed since,
   * if this user types his numbers before the codes. Else undefined: a number belongs to the product whose lot is due.
   */
  quantityOfOtherProduct(barcode: unknown): string | undefined {
    const { isTypedFirst } = this.scans.nextQuantity;
    return isTypedFirst ? this.scans.codes.get().find(({ id }) => id === barcode)?.meant : undefined;
  }

  /**
   * Call it before a code is counted. Returns the serial or lot that this code can be if no product has it as its
   * barcode; undefined if none is expected. The barcode bar stops asking for a number, unless this code is a serial
   * that it has asked for: further ones can follow.
   */
  beginCode(entry: ScanEntry): ExpectedNumber | undefined {
    if (!isRequestedSerial(entry)) this.requested.set(undefined);
    return this.forQueuedCode;
  }

  /**
   * Call it when a code was counted or has failed. `next`: the serial or lot that has to follow it, if any. The barcode
   * bar asks for that, but only if no further code is in the queue: else the next code there is taken for it, if it can
   * be.
   */
  endCode(codeId: number, entry: ScanEntry, job: CountingJob, next: ExpectedNumber | undefined): void {
    this.forQueuedCode = next;
    const isLastCode = this.scans.codes.get().at(-1)?.id === codeId;
    if (next && isLastCode) this.requested.set(next);
    // Instead of a serial the user has scanned another product.
    else if (isRequestedSerial(entry) && job.stock) this.requested.set(undefined);
  }

  /**
   * Returns the expected serial or lot as the draft stores it: `barcode` is the code's index in the queue, as ids don't
   * last. Undefined if none is expected.
   */
  toDraft(): ExpectedNumber | undefined {
    const expected = this.requested.get() ?? this.forQueuedCode;
    const index = this.scans.codes.get().findIndex(({ id }) => id === expected?.barcode);
    return expected && { ...expected, barcode: index };
  }

  /**
   * Takes over the expected serial or lot of a draft, undefined if it has none. `codes`: those of the draft, which the caller
   * puts into the queue next. If none of them waits, the barcode bar asks for the number at once.
   */
  restore(stored: ExpectedNumber | undefined, codes: readonly Pick<QueuedCode, 'id' | 'state'>[]): void {
    const expected = stored && { ...stored, barcode: codes[stored.barcode]?.id ?? 0 };
    this.forQueuedCode = expected;
    if (codes.every(({ state }) => state === 'failed')) this.requested.set(expected);
  }
}
