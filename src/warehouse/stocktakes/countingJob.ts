import { type Key, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import type { BarcodeResult, Product, ProductRow } from '@/core/records/stock';
import type { CallOutcome } from '@/core/webservice';
import type { ScanEntry, ScanLogText } from '@/framework/barcode/scanQueue';
import { findBarcodeOfUnit, parseWeight } from '@/framework/barcode/weightBarcodes';
import { mainUnitsPerUnit } from '@/framework/session/lineInfo';
import {
  type AddingRequest,
  type CountingRequest,
  createNumberRequest,
  multiply,
  type ProductToConfirm,
  requestsToCorrect,
  requestsToCount,
  unitNameOf,
  withLogText,
  withoutTrailingZeros,
} from './countingRequests';

/** Whether a product is counted by serials (S) or lots (L). */
export type Tracking = 'S' | 'L';

/**
 * What a scanned code still needs to be counted, and what has come of it. The functions here only compute the next job
 * from the last one; `CodeCounter` sends the requests. Stored in drafts, so its fields keep their names.
 */
export interface CountingJob {
  /** Key of the stocktake. */
  slip: Key;
  /** The code as it was scanned; a range of serials as "first - last". */
  name: string;
  /** The requests that are still to be sent, in this order. */
  todo: CountingRequest[];
  /** Texts for the scan log about what was counted, newest first. */
  log: ScanLogText[];
  /** Why the code couldn't be counted, or not all of it. A text for the user. */
  reason?: string;
  /** Set if the code is a product's barcode, but its serial or lot has to be scanned. */
  by?: Tracking;
  /** Only with `by`: the scanned quantity, in the main unit. The lot that is scanned next gets it. */
  wanted?: string;
  /** Only with `by`: what one scan of the barcode counts, in the main unit: "12" for a box of 12. */
  perScan?: string;
  /** Only with `by`: name of the main unit. */
  unit?: string;
  /** The first request of `todo` was sent without an answer, so it may be counted or not. */
  unsure?: true;
  /** The scanned product, if the user has to confirm its quantity first. */
  shown?: Omit<ProductToConfirm, 'id'>;
  /** The product, once the server has found it for a barcode. */
  stock?: Product | ProductRow;
  /**
   * The barcode, until the server has found its product. `quick`: count it without a confirmation. `fixed`: `amount` is
   * the whole quantity, also if the barcode stands for a pack; but of scales labels it is their number.
   */
  code?: Omit<ProductToConfirm, 'id' | 'reading'> & { quick: boolean; fixed: boolean };
  /** Id of the log entry whose quantity is corrected. */
  corrects?: number;
}

/** What the scan log has to know of the product's barcode that was scanned before a lot. */
export type LabelOfLot = Pick<ScanLogText, 'unit' | 'perLabel' | 'typedForLabel'>;

const NUMBER_NEEDED: Record<Tracking, string> = {
  S: 'Seri numarasıyla sayılır. Seri numarasını okutun.',
  L: 'Lot numarasıyla sayılır. Lot numarasını okutun.',
};
/** The server's answer to an unknown serial or lot. */
export const NUMBER_NOT_FOUND = 'Seri bulunamadı!';
export const PASSIVE_PRODUCTS = 'Seçilen stok/stoklar pasiftir. İşlem yapılamaz! Lütfen kontrol ediniz.';
const NOT_COUNTED = 'Sunucudan yanıt gelmedi, sayıma eklenmemiş.';
const MAYBE_COUNTED = 'Sunucudan yanıt gelmedi. Sayıma eklenip eklenmediği bilinmiyor.';

/**
 * Returns the request that counts all serials from the first to the last one that was scanned. Cuts off their check
 * digits if the entry says that they have any.
 */
function createRangeRequest(stocktakeKey: Key, { start, end, check_digit }: Row): AddingRequest {
  const withoutCheckDigit = (serial: string) => (check_digit ? serial.slice(0, -1) : serial);
  const lastNumber = withoutCheckDigit(end);
  return {
    ...createNumberRequest(stocktakeKey, 'SERIARALIK', withoutCheckDigit(start), { lastNumber }),
    said: { name: `${start} - ${end}`, detail: 'numaralı seriler eklendi' },
  };
}

/**
 * Returns the request that counts one serial, always once, or a lot with this quantity. Its text for the scan log is
 * the number, and for a lot what `label` knows. Only the quantity of a lot can be corrected there.
 */
function createSerialOrLotRequest(
  stocktakeKey: Key,
  tracking: Tracking,
  number: string,
  quantity: string,
  label: LabelOfLot | undefined,
): AddingRequest {
  if (tracking === 'S')
    return { ...createNumberRequest(stocktakeKey, 'SERI', number), said: { name: number, amount: '1' } };
  const request = createNumberRequest(stocktakeKey, 'LOT', number, { quantity });
  return withLogText([request], { ...label, name: number, amount: quantity })[0]!;
}

/**
 * Returns the job that counts an entry of the scan queue: a barcode, serial, lot, range of serials, picked product or
 * corrected quantity. A barcode's job begins with its lookup; with `needsConfirmation` the user then has to confirm the
 * quantity. `definition`: key of the company's own barcode definition by which to read the code, "" for none. `label`:
 * only for a lot.
 */
export function createJob(
  stocktakeKey: Key,
  codeKind: string,
  entry: ScanEntry & Row,
  {
    needsConfirmation,
    definition,
    label,
  }: { needsConfirmation: boolean; definition: string; label?: LabelOfLot },
): CountingJob {
  const name = String(entry.no ?? `${entry.start} - ${entry.end}`).trim();
  const job: CountingJob = { slip: stocktakeKey, name, todo: [], log: [] };
  const { corrects } = entry;
  if (corrects)
    return { ...job, todo: requestsToCorrect(corrects, entry.miktar ?? ''), corrects: corrects.id };
  if (entry.steps) return { ...job, todo: entry.steps, stock: entry.stock };
  if (codeKind === 'serial_interval') return { ...job, todo: [createRangeRequest(stocktakeKey, entry)] };
  const quantity = withoutTrailingZeros(entry.miktar) || '1';
  if (entry.turu === 'S' || entry.turu === 'L')
    return { ...job, todo: [createSerialOrLotRequest(stocktakeKey, entry.turu, name, quantity, label)] };
  const args = {
    barkodtipi: 'BARKOD',
    barkodlist: [name],
    ...(definition && { karebarkod: true, _key_scf_karebarkod: definition }),
  };
  const fixed = !!entry.listed && quantity !== '1';
  return {
    ...job,
    todo: [{ method: methods.barkodOku, args, reads: true }],
    code: { code: name, amount: quantity, definition, quick: !needsConfirmation, fixed },
  };
}

/**
 * Returns how much one scan of a barcode counts, in the unit that the barcode stands for: "0.355" for a scales label of
 * 355 g, "12" for a pack of 12 with a label of the company's own, else "1".
 */
function quantityPerScan(code: string, result: BarcodeResult): string {
  if (code.length !== 13 || findBarcodeOfUnit(code, result)?.turu !== 'M') return '1';
  const { stokkart, _key_secilibirim } = result;
  const unit = stokkart!.m_birimler.find(one => sameKey(one._key, _key_secilibirim));
  return parseWeight(code, result) ?? String(unit!.miktar);
}

/**
 * Returns the job after the server has looked up its barcode. Its `todo` has the requests that count the product, or
 * `shown` the product whose quantity the user has to confirm first. `reason` is set if it can't be counted: the barcode
 * is unknown, the product is passive, or its serial or lot has to be scanned (then `by` is set, too). `message`: the
 * server's text if it found nothing.
 */
function applyBarcodeResult(
  { code: barcode, ...job }: CountingJob,
  result: BarcodeResult | undefined,
  message?: string,
): CountingJob {
  const { code, amount: typedQuantity, definition, quick, fixed } = barcode!;
  const product = result?.stokkart;
  if (!result || !product) return { ...job, code: barcode, reason: message || 'Barkod bulunamadı !' };
  if (product.durum === 'P') return { ...job, code: barcode, stock: product, reason: PASSIVE_PRODUCTS };
  const tracking = (['S', 'L'] as const).find(one => one === result.takip || one === product.takip);
  if (tracking && !result.numarasi) {
    const unit = product.m_birimler?.find(one => sameKey(one._key, result._key_secilibirim));
    const mainUnit = product.m_birimler?.find(one => String(one.anabirim) === '1');
    const perScan = multiply(parseWeight(code, result) ?? 1, mainUnitsPerUnit(unit));
    return {
      ...job,
      code: barcode,
      stock: product,
      by: tracking,
      wanted: multiply(typedQuantity, perScan),
      perScan,
      unit: unitNameOf(result, mainUnit?._key),
      reason: NUMBER_NEEDED[tracking],
    };
  }
  const isSerial = !!definition && result.takip === 'S';
  const lotQuantity = definition && result.takip === 'L' && (withoutTrailingZeros(result.miktar) || '1');
  const perScan = lotQuantity || (isSerial ? '1' : quantityPerScan(code, result));
  const isWhole = fixed && !parseWeight(code, result);
  const amount = isSerial ? '1' : isWhole ? typedQuantity : multiply(typedQuantity, perScan);
  const perLabel = toBigOrZero(perScan).eq(1) ? undefined : perScan;
  const scanned = { code, reading: result, amount, definition, perLabel };
  return quick
    ? { ...job, stock: product, todo: requestsToCount(job.slip, scanned) }
    : { ...job, stock: product, todo: [], shown: scanned };
}

/**
 * Returns the job after the answer to its first request. If that succeeded, the request is taken out of `todo` and its
 * text is in `log`; the answer to a lookup brings the next requests. Else `reason` says why, and `unsure` is set if it
 * may be counted all the same. `isCounted`: whether the stocktake holds what the request adds, if that was looked up:
 * true counts as success whatever the answer is.
 */
export function applyAnswer(
  job: CountingJob,
  answer: CallOutcome,
  { isCounted }: { isCounted?: boolean } = {},
): CountingJob {
  const [request, ...laterRequests] = job.todo;
  if (!request) return job;
  const doneJob = { ...job, todo: laterRequests, log: request.said ? [request.said, ...job.log] : job.log };
  // A refused request can be counted, too: by an earlier call without an answer.
  if (isCounted) return doneJob;
  if (answer.state === 'refused') return { ...job, reason: answer.reasons.join('\n') };
  if (answer.state === 'unknown' && isCounted === false) return { ...job, reason: NOT_COUNTED };
  if (answer.state === 'unknown')
    return request.reads || answer.unsent
      ? { ...job, reason: 'Sunucuya erişilemiyor!' }
      : { ...job, reason: MAYBE_COUNTED, unsure: true };
  const { result, msg } = answer.reply;
  if (request.reads) return applyBarcodeResult(job, Array.isArray(result) ? result[0] : undefined, msg);
  return msg === NUMBER_NOT_FOUND ? { ...job, reason: NUMBER_NOT_FOUND } : doneJob;
}

/**
 * Returns the text that the user sees for a code that isn't counted: product, or else the code, and quantity: "Çay ×
 * 3".
 */
export const describeUncountedCode = ({ name, stock, todo: [request], code, wanted }: CountingJob): string =>
  `${stock?.aciklama ?? name} × ${formatNumber(wanted ?? request?.args.kart?.sayimmiktari ?? code?.amount) || 1}`;

/**
 * Returns a copy of a failed job without its failure, so that its remaining requests can be sent again. What was
 * counted of it before isn't repeated. `wasInterrupted`: the app was closed while the first of them was being sent, and
 * what the stocktake held before is still needed to look for it.
 */
export const createRetry = (
  { reason, unsure, wanted, todo, ...job }: CountingJob,
  { wasInterrupted }: { wasInterrupted: boolean },
): CountingJob => ({
  ...job,
  todo: wasInterrupted ? todo : todo.map(({ was, ...request }) => request),
});
