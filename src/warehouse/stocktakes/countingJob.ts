import { hasKey, type Key, keyOf, keyText, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { toBigOrZero as amountOf, Big, formatNumber, toBig } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import type { ScanLogEntry, ScanLogText } from '@/framework/barcode/scanQueue';
import { findBarcodeOfUnit, parseWeight } from '@/framework/barcode/weightBarcodes';
import { mainUnitsPerUnit } from '@/framework/session/lineInfo';

/**
 * The way of one code into a count, without screen or network: `begin` and `next` say what is to be asked of the server,
 * and `next` takes its answer. Every code has a job of its own, so that none can mix with another.
 */

export interface BarcodeResult {
  stokkart?: Row;
  /** [unit, name] */
  birimcomboinit?: [Key, string][];
  _key_secilibirim?: Key;
  varyantbilgi?: Row[];
  takip?: string;
  numarasi?: string;
  miktar?: string;
}

export interface CountingRequest {
  method: string;
  args: Row;
  /** The call only reads, so it can be repeated. */
  reads?: true;
  /** What it adds, for the log. */
  said?: ScanLogText;
  /** How much of it was in the count before this was sent. */
  was?: string;
}

/** What a step adds to, and how much; undefined for numbers, which count once. */
export function additionOf({ args: { kart } }: CountingRequest): { name: string; quantity: Big } | undefined {
  const quantity = toBig(kart?.sayimmiktari);
  if (!quantity || !hasKey(kart._key_scf_stokkart)) return undefined;
  return { name: productUnitId(kart), quantity };
}
/** A stock has one line in a count for each of its units. */
export const productUnitId = (row: Row): string =>
  [row._key_scf_stokkart, row._key_scf_stokkart_birimleri].map(key => keyText(keyOf(key))).join('/');

/** A stock that was read and waits for its quantity to be confirmed. */
export interface ProductToConfirm {
  id: number;
  code: string;
  reading: BarcodeResult;
  amount: string;
  /** None: the one that was read. */
  unit?: Key;
  definition: string;
}

export type Tracking = 'S' | 'L';
export interface CountingJob {
  slip: Key;
  /** The code as it was read. */
  name: string;
  /** Still to be sent; the first of them is the next. */
  todo: CountingRequest[];
  /** What has got into the count, and what was said about it. */
  log: ScanLogText[];
  /** Why it stopped. */
  reason?: string;
  /** It is counted by its serials or lots, and a printed barcode names none. */
  by?: Tracking;
  /** So much of it was read, in its main unit: what the lot takes that is read next. */
  wanted?: string;
  /** Its last step was sent, and nobody knows whether it was carried out. */
  unsure?: true;
  shown?: Omit<ProductToConfirm, 'id'>;
  /** The stock, once it is known. */
  stock?: Row;
  /** The code that is being read. `fixed`: its quantity was entered with it and counts as it stands. */
  code?: Omit<ProductToConfirm, 'id' | 'reading'> & { quick: boolean; fixed: boolean };
  /** Id of the read whose quantity is corrected. */
  corrects?: number;
}

const NUMBER_NEEDED: Record<Tracking, string> = {
  S: 'Seri numarasıyla sayılır. Seri numarasını okutun.',
  L: 'Lot numarasıyla sayılır. Lot numarasını okutun.',
};
export const NUMBER_NOT_FOUND = 'Seri bulunamadı!';
export const PASSIVE_PRODUCTS = 'Seçilen stok/stoklar pasiftir. İşlem yapılamaz! Lütfen kontrol ediniz.';
const NOT_COUNTED = 'Sunucudan yanıt gelmedi, sayıma eklenmemiş.';
const MAYBE_COUNTED = 'Sunucudan yanıt gelmedi. Sayıma eklenip eklenmediği bilinmiyor.';

const PROPERTY_NUMBERS = Array.from({ length: 9 }, (_, at) => at + 1);
const propertyKeysOf = (variant: Row): Key[] =>
  PROPERTY_NUMBERS.map(at => variant[`_key_scf_stokkart_ozellik${at}`]).filter(hasKey);
const propertyNamesOf = (variant: Row): string[] =>
  PROPERTY_NUMBERS.map(at => variant[`aciklama${at}`]).filter(Boolean);

/** So much of the selected unit is behind a code: a printed code can stand for a whole pack, or carry its weight. */
function quantityPerScan(code: string, reading: BarcodeResult): string {
  if (code.length !== 13 || findBarcodeOfUnit(code, reading)?.turu !== 'M') return '1';
  const { stokkart, _key_secilibirim } = reading;
  const unit = stokkart!.m_birimler.find((one: Row) => sameKey(one._key, _key_secilibirim));
  return parseWeight(code, reading) ?? String(unit.miktar);
}

const multiply = (a: unknown, b: unknown): string => (toBig(a) ?? new Big(0)).times(toBig(b) ?? 0).toFixed();

/** The variants behind a code, each with its quantity: "Kırmızı - M (2)". */
export const describeScannedVariants = ({ varyantbilgi = [] }: BarcodeResult): string[] =>
  varyantbilgi.map(one => `${propertyNamesOf(one).join(' - ')} (${withoutTrailingZeros(one.miktar)})`);

/** A quantity as it is read aloud: "12.0000000000" is 12. */
export const withoutTrailingZeros = (value: unknown): string => toBig(value)?.toFixed() ?? '';

const createLineFields = (slip: Key, stock: Row, unit: unknown, definition: string) => ({
  _key_scf_sayimfisi: slip,
  _key_scf_stokkart: stock._key,
  _key_scf_stokkart_birimleri: unit,
  turu: definition || 'B',
  karebarkod: definition,
});

const createNumberRequest = (
  slip: Key,
  islemturu: string,
  first: string,
  last = '',
  amount?: string,
): CountingRequest => ({
  method: 'scf_sayimfisi_kalemi_serilot_ekle',
  args: {
    kart: {
      _key_scf_sayimfisi: slip,
      islemturu,
      serino1: first,
      serino2: last,
      sayimmiktari: amount ?? 1,
    },
  },
});

/** The last of some steps that add one thing says what it was; all of them are needed to correct it. */
const withLogText = (steps: CountingRequest[], said: ScanLogText): CountingRequest[] =>
  steps.with(-1, { ...steps.at(-1)!, said: { ...said, of: steps } });

/** All that has to be sent to count so much of what was read: a line for each variant of the code, else one. */
export function requestsToCount(
  slip: Key,
  { reading, amount, definition, unit = reading._key_secilibirim }: Omit<ProductToConfirm, 'id'>,
): CountingRequest[] {
  const stock = reading.stokkart!;
  const said = {
    name: stock.aciklama,
    unit: reading.birimcomboinit?.find(([key]) => sameKey(key, unit))?.[1],
  };
  const common = createLineFields(slip, stock, unit, definition);
  const variants = reading.varyantbilgi ?? [];
  if (variants.length)
    return variants.flatMap(variant => {
      const many = multiply(variant.miktar, amount);
      const features = propertyKeysOf(variant).map((key, at) => [`_key_scf_stokkart_ozellik${at + 1}`, key]);
      const line: CountingRequest = {
        method: 'scf_sayimfisi_kalemi_varyant_ekle',
        args: {
          kart: {
            ...common,
            sayimmiktari: Number(many),
            m_varyantlar: variants,
            ...Object.fromEntries(features),
          },
        },
      };
      return withLogText([line], { ...said, amount: many, detail: propertyNamesOf(variant).join(' - ') });
    });
  const line: CountingRequest = {
    method: 'scf_sayimfisi_kalemi_ekle',
    args: { kart: { ...common, sayimmiktari: amount, m_varyantlar: [] } },
  };
  const counted = { ...said, amount: withoutTrailingZeros(amount), detail: stock.stokkartkodu };
  if (!definition || !['S', 'L'].includes(reading.takip ?? '')) return withLogText([line], counted);
  // The number first: when the server refuses it, nothing may be counted.
  const number = reading.numarasi ?? '';
  if (reading.takip === 'S')
    return [createNumberRequest(slip, 'SERI', number), { ...line, said: { ...counted, detail: number } }];
  return withLogText([createNumberRequest(slip, 'LOT', number, '', amount), line], {
    ...counted,
    detail: number,
  });
}

/** A row that was picked in the stock list, with the quantity given there. */
export function createRequestForPicked(slip: Key, row: Row): CountingRequest | undefined {
  const variants: Row[] = row.m_varyantlar ?? [];
  const given = toBig(row.selectedMiktar);
  const own = given && !given.eq(0) ? given : undefined;
  if (!own && !variants.length) return undefined;
  const amount = own ?? variants.reduce((sum, one) => sum.plus(toBig(one.miktar) ?? 0), new Big(0));
  const unit = own ? row.selectedBirim : row.anabirimkey;
  const said = {
    name: row.aciklama,
    amount: amount.toFixed(),
    unit: row.birim_listesi?.find(([key]: [Key]) => sameKey(key, unit))?.[1] ?? row.anabirimadi,
    detail: row.stokkartkodu,
  };
  const step: CountingRequest = {
    method: 'scf_sayimfisi_kalemi_ekle',
    args: {
      kart: {
        ...createLineFields(slip, row, unit, ''),
        sayimmiktari: variants.length ? Number(amount) : amount.toFixed(),
        m_varyantlar: variants,
      },
    },
    said,
  };
  // Nobody can say which of several variants a correction would be for.
  return variants.length ? step : withLogText([step], said)[0];
}

/** `quick`: counted at once; else the stock is shown first. */
export function createJob(
  slip: Key,
  kind: string,
  entry: Row,
  { quick, definition = '' }: { quick: boolean; definition?: string },
): CountingJob {
  const job: CountingJob = {
    slip,
    name: String(entry.no ?? `${entry.start} - ${entry.end}`).trim(),
    todo: [],
    log: [],
  };
  if (entry.corrects)
    return { ...job, todo: requestsToCorrect(entry.corrects, entry.miktar), corrects: entry.corrects.id };
  if (entry.steps) return { ...job, todo: entry.steps, stock: entry.stock };
  if (kind === 'serial_interval') {
    const cut = (text: string) => (entry.check_digit ? text.slice(0, -1) : text);
    const step = createNumberRequest(slip, 'SERIARALIK', cut(entry.start), cut(entry.end));
    const said = { name: `${entry.start} - ${entry.end}`, detail: 'numaralı seriler eklendi' };
    return { ...job, todo: [{ ...step, said }] };
  }
  const code = entry.no.trim();
  const amount = withoutTrailingZeros(entry.miktar) || '1';
  if (entry.turu === 'S')
    return {
      ...job,
      todo: [{ ...createNumberRequest(slip, 'SERI', code), said: { name: code, amount: '1' } }],
    };
  if (entry.turu === 'L')
    return {
      ...job,
      todo: withLogText([createNumberRequest(slip, 'LOT', code, '', amount)], { name: code, amount }),
    };
  const fixed = !!entry.listed && amount !== '1';
  const args = {
    barkodtipi: 'BARKOD',
    barkodlist: [code],
    ...(definition && { karebarkod: true, _key_scf_karebarkod: definition }),
  };
  return {
    ...job,
    name: code,
    todo: [{ method: methods.barkodOku, args, reads: true }],
    code: { code, amount, definition, quick, fixed },
  };
}

/** What makes another quantity of something that was counted: the server adds what is missing, or less than nothing. */
function requestsToCorrect({ id, of, ...read }: ScanLogEntry, amount: string): CountingRequest[] {
  const miktar = amountOf(amount).minus(amountOf(read.amount)).toFixed();
  if (miktar === '0') return [];
  const steps = (of as CountingRequest[]).map(({ method, args }): CountingRequest => {
    const { kart } = args;
    const sayimmiktari = typeof kart.sayimmiktari === 'number' ? Number(miktar) : miktar;
    return { method, args: { kart: { ...kart, sayimmiktari } } };
  });
  return steps.with(-1, { ...steps.at(-1)!, said: { ...read, amount, of } });
}

/** What was read leads on to what is added, or is shown. */
function applyBarcodeResult(
  { code: scanned, ...job }: CountingJob,
  reading: BarcodeResult | undefined,
  msg?: string,
): CountingJob {
  const { code, amount: typed, definition, quick, fixed } = scanned!;
  const stock = reading?.stokkart;
  if (!reading || !stock) return { ...job, code: scanned, reason: msg || 'Barkod bulunamadı !' };
  if (stock.durum === 'P') return { ...job, code: scanned, stock, reason: PASSIVE_PRODUCTS };
  const by = (['S', 'L'] as const).find(one => one === reading.takip || one === stock.takip);
  if (by && !reading.numarasi) {
    const unit = stock.m_birimler?.find((one: Row) => sameKey(one._key, reading._key_secilibirim));
    const wanted = multiply(multiply(typed, parseWeight(code, reading) ?? 1), mainUnitsPerUnit(unit));
    return { ...job, code: scanned, stock, by, wanted, reason: NUMBER_NEEDED[by] };
  }
  const carried =
    definition && { S: '1', L: withoutTrailingZeros(reading.miktar) || '1' }[reading.takip ?? ''];
  const amount = carried || (fixed ? typed : multiply(typed, quantityPerScan(code, reading)));
  const shown = { code, reading, amount, definition };
  return quick
    ? { ...job, stock, todo: requestsToCount(job.slip, shown) }
    : { ...job, stock, todo: [], shown };
}

/** Takes the answer to the first thing that was to do. `isIn`: what the count itself says of it, where it can. */
export function applyAnswer(job: CountingJob, answer: CallOutcome, isCounted?: boolean): CountingJob {
  const [step, ...left] = job.todo;
  if (!step) return job;
  // Also what is refused can be in: a second call meets what the first one has done.
  if (isCounted) return { ...job, todo: left, log: step.said ? [step.said, ...job.log] : job.log };
  if (answer.state === 'refused') return { ...job, reason: answer.reasons.join('\n') };
  if (answer.state === 'unknown' && isCounted === false) return { ...job, reason: NOT_COUNTED };
  if (answer.state === 'unknown')
    return step.reads || answer.unsent
      ? { ...job, reason: 'Sunucuya erişilemiyor!' }
      : { ...job, reason: MAYBE_COUNTED, unsure: true };
  const { result, msg } = answer.reply;
  if (step.reads) return applyBarcodeResult(job, Array.isArray(result) ? result[0] : undefined, msg);
  if (msg === NUMBER_NOT_FOUND) return { ...job, reason: NUMBER_NOT_FOUND };
  return { ...job, todo: left, log: step.said ? [step.said, ...job.log] : job.log };
}

/** A code that didn't get in, with what was to be counted of it. */
export const describeUncountedCode = ({ name, stock, todo: [step], code, wanted }: CountingJob): string =>
  `${stock?.aciklama ?? name} × ${formatNumber(wanted ?? step?.args.kart?.sayimmiktari ?? code?.amount) || 1}`;

/** It goes on with what hasn't got in. What was in the count before an earlier try says nothing of the next one. */
export const createRetry = (
  { reason, unsure, wanted, todo, ...job }: CountingJob,
  isSent: boolean,
): CountingJob => ({
  ...job,
  todo: isSent ? todo : todo.map(({ was, ...step }) => step),
});
