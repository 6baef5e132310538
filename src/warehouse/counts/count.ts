import { hasKey, type Key, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { Big, toBig } from '@/core/numbers';
import type { Outcome } from '@/core/webservice';

/**
 * The way of one code into a count, without screen or network: `begin` and `next` say what is to be asked of the server,
 * and `next` takes its answer. Every code has a job of its own, so that none can mix with another.
 */

export interface Reading {
  stokkart?: Row;
  /** [unit, name] */
  birimcomboinit?: [Key, string][];
  _key_secilibirim?: Key;
  varyantbilgi?: Row[];
  takip?: string;
  numarasi?: string;
  miktar?: string;
}

export interface Step {
  method: string;
  args: Row;
  /** It only reads, so it can be asked again. */
  reads?: true;
  /** What it adds, for the log and for the question whether it arrived. */
  said?: string;
}

/** A stock that was read and waits for its quantity to be confirmed. */
export interface Shown {
  id: number;
  code: string;
  reading: Reading;
  amount: string;
  /** None: the one that was read. */
  unit?: Key;
  definition: string;
}

export interface Job {
  slip: Key;
  /** The code as it was read. */
  name: string;
  /** Still to be sent; the first of them is the next. */
  todo: Step[];
  /** What has got into the count, and what was said about it. */
  log: string[];
  /** Why it stopped. */
  reason?: string;
  /** Its last step was sent, and nobody knows whether it was carried out. */
  unsure?: true;
  shown?: Omit<Shown, 'id'>;
  /** The stock, once it is known. */
  stock?: Row;
  /** The code that is being read. `fixed`: its quantity was entered with it and counts as it stands. */
  code?: Omit<Shown, 'id' | 'reading'> & { quick: boolean; fixed: boolean };
}

const NOT_FOUND = 'Seri bulunamadı!';
export const PASSIVE = 'Seçilen stok/stoklar pasiftir. İşlem yapılamaz! Lütfen kontrol ediniz.';
const NO_ANSWER = 'Sunucudan yanıt gelmedi. Sayıma eklenip eklenmediği bilinmiyor.';

const FEATURES = Array.from({ length: 9 }, (_, at) => at + 1);
const featuresOf = (variant: Row): Key[] =>
  FEATURES.map(at => variant[`_key_scf_stokkart_ozellik${at}`]).filter(hasKey);
const textsOf = (variant: Row): string[] => FEATURES.map(at => variant[`aciklama${at}`]).filter(Boolean);

/** "3 8690123456789" is three of that code. What is longer than a quantity belongs to the code. */
function prefixed(text: string): { amount: string; code: string } {
  const [, amount, code] = /^(-?\d{1,6}(?:[.,]\d{1,4})?)\s+(\S.*)$/s.exec(text.trim()) ?? [];
  return amount && code
    ? { amount: new Big(amount.replace(',', '.')).toFixed(), code: code.trim() }
    : { amount: '1', code: text.trim() };
}

/** A code of 13 characters can stand for a whole pack: how much is in it. */
function packOf(code: string, { stokkart, _key_secilibirim }: Reading): string {
  if (code.length !== 13 || !stokkart?.m_birimler?.length) return '1';
  const unit = stokkart.m_birimler.find((one: Row) => sameKey(one._key, _key_secilibirim));
  const printed = unit?.m_barkodlar?.findLast((one: Row) => one.barkod && code.includes(one.barkod));
  return printed?.turu === 'M' ? String(unit.miktar) : '1';
}

const times = (a: unknown, b: unknown): string => (toBig(a) ?? new Big(0)).times(toBig(b) ?? 0).toFixed();

/** The variants behind a code, each with its quantity: "Kırmızı - M (2)". */
export const variantTexts = ({ varyantbilgi = [] }: Reading): string[] =>
  varyantbilgi.map(one => `${textsOf(one).join(' - ')} (${plain(one.miktar)})`);

/** A quantity as it is read aloud: "12.0000000000" is 12. */
export const plain = (value: unknown): string => toBig(value)?.toFixed() ?? '';

const lineOf = (slip: Key, stock: Row, unit: unknown, definition: string) => ({
  _key_scf_sayimfisi: slip,
  _key_scf_stokkart: stock._key,
  _key_scf_stokkart_birimleri: unit,
  turu: definition || 'B',
  karebarkod: definition,
});

const numberStep = (
  slip: Key,
  islemturu: string,
  of: { first: string; last?: string; amount?: string; said: string },
): Step => ({
  method: 'scf_sayimfisi_kalemi_serilot_ekle',
  args: {
    kart: {
      _key_scf_sayimfisi: slip,
      islemturu,
      serino1: of.first,
      serino2: of.last ?? '',
      sayimmiktari: of.amount ?? 1,
    },
  },
  said: of.said,
});

/** All that has to be sent to count so much of what was read: a line for each variant of the code, else one. */
export function addsOf(
  slip: Key,
  { reading, amount, definition, unit = reading._key_secilibirim }: Omit<Shown, 'id'>,
): Step[] {
  const stock = reading.stokkart!;
  const name = `${stock.stokkartkodu} - ${stock.aciklama}`;
  const common = lineOf(slip, stock, unit, definition);
  const variants = reading.varyantbilgi ?? [];
  if (variants.length)
    return variants.map(variant => {
      const many = times(variant.miktar, amount);
      const features = featuresOf(variant).map((key, at) => [`_key_scf_stokkart_ozellik${at + 1}`, key]);
      return {
        method: 'scf_sayimfisi_kalemi_varyant_ekle',
        args: {
          kart: {
            ...common,
            sayimmiktari: Number(many),
            m_varyantlar: variants,
            ...Object.fromEntries(features),
          },
        },
        said: `${name} ${textsOf(variant).join(' ')} -> ${many}`,
      };
    });
  const line: Step = {
    method: 'scf_sayimfisi_kalemi_ekle',
    args: { kart: { ...common, sayimmiktari: amount, m_varyantlar: [] } },
    said: `${name} -> ${plain(amount)}`,
  };
  if (!definition || !['S', 'L'].includes(reading.takip ?? '')) return [line];
  // The number first: when the server refuses it, nothing may be counted.
  const isLot = reading.takip === 'L';
  const number = numberStep(slip, isLot ? 'LOT' : 'SERI', {
    first: reading.numarasi ?? '',
    amount: isLot ? amount : undefined,
    said: '',
  });
  return [number, line];
}

/** A row that was picked in the stock list, with the quantity given there. */
export function pickedStep(slip: Key, row: Row): Step | undefined {
  const variants: Row[] = row.m_varyantlar ?? [];
  const given = toBig(row.selectedMiktar);
  const own = given && !given.eq(0) ? given : undefined;
  if (!own && !variants.length) return undefined;
  const amount = own ?? variants.reduce((sum, one) => sum.plus(toBig(one.miktar) ?? 0), new Big(0));
  const unit = own ? row.selectedBirim : row.anabirimkey;
  return {
    method: 'scf_sayimfisi_kalemi_ekle',
    args: {
      kart: {
        ...lineOf(slip, row, unit, ''),
        sayimmiktari: variants.length ? Number(amount) : amount.toFixed(),
        m_varyantlar: variants,
      },
    },
    said: `${row.stokkartkodu} - ${row.aciklama} -> ${amount.toFixed()}`,
  };
}

/** `quick`: counted at once; else the stock is shown first. */
export function begin(
  slip: Key,
  kind: string,
  entry: Row,
  { quick, definition = '' }: { quick: boolean; definition?: string },
): Job {
  const job: Job = {
    slip,
    name: String(entry.no ?? `${entry.start} - ${entry.end}`).trim(),
    todo: [],
    log: [],
  };
  if (entry.steps) return { ...job, todo: entry.steps, stock: entry.stock };
  if (kind === 'serial_interval') {
    const cut = (text: string) => (entry.check_digit ? text.slice(0, -1) : text);
    const said = `Son Sayılan: ${entry.start} - ${entry.end} numaralı seriler eklendi`;
    const ends = { first: cut(entry.start), last: cut(entry.end), said };
    return { ...job, todo: [numberStep(slip, 'SERIARALIK', ends)] };
  }
  if (entry.turu === 'S' || entry.turu === 'L') {
    const isLot = entry.turu === 'L';
    const before = isLot ? prefixed(entry.no) : { amount: '1', code: entry.no.trim() };
    const amount = before.amount === '1' ? plain(entry.miktar) || '1' : before.amount;
    const many = isLot && amount !== '1' ? `(${amount})` : '';
    const said = `Son Sayılan: ${before.code} numaralı ${isLot ? 'lot' : 'seri'} eklendi ${many}`.trim();
    const step = numberStep(slip, isLot ? 'LOT' : 'SERI', {
      first: before.code,
      amount: isLot ? amount : undefined,
      said,
    });
    return { ...job, todo: [step] };
  }
  const listed = plain(entry.miktar) || '1';
  const fixed = listed !== '1';
  const typed = quick && !fixed ? prefixed(entry.no) : { amount: listed, code: entry.no.trim() };
  const { amount, code } = typed;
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

/** What was read leads on to what is added, or is shown. */
function read({ code: scanned, ...job }: Job, reading: Reading | undefined, msg?: string): Job {
  const { code, amount: typed, definition, quick, fixed } = scanned!;
  const stock = reading?.stokkart;
  if (!reading || !stock) return { ...job, code: scanned, reason: msg || 'Barkod bulunamadı !' };
  if (stock.durum === 'P') return { ...job, code: scanned, stock, reason: PASSIVE };
  const carried = definition && { S: '1', L: plain(reading.miktar) || '1' }[reading.takip ?? ''];
  const amount = carried || (fixed ? typed : times(typed, packOf(code, reading)));
  const shown = { code, reading, amount, definition };
  return quick ? { ...job, stock, todo: addsOf(job.slip, shown) } : { ...job, stock, todo: [], shown };
}

/** Takes the answer to the first thing that was to do. */
export function next(job: Job, answer: Outcome): Job {
  const [step, ...left] = job.todo;
  if (!step) return job;
  if (answer.state === 'refused') return { ...job, reason: answer.reasons.join('\n') };
  if (answer.state === 'unknown')
    return step.reads || answer.unsent
      ? { ...job, reason: 'Sunucuya erişilemiyor!' }
      : { ...job, reason: NO_ANSWER, unsure: true };
  const { result, msg } = answer.reply;
  if (step.reads) return read(job, Array.isArray(result) ? result[0] : undefined, msg);
  if (msg === NOT_FOUND) return { ...job, reason: NOT_FOUND };
  return { ...job, todo: left, log: step.said ? [step.said, ...job.log] : job.log };
}

/** A code that didn't get in, with what was to be counted of it. */
export const textOf = ({ name, todo: [step], code }: Job): string =>
  `${name} × ${plain(step?.args.kart?.sayimmiktari ?? code?.amount) || 1}`;

/** The app was closed while this was on its way. What was only being read is read again. */
export const interrupted = (job: Job | undefined): Pick<Job, 'reason' | 'unsure'> | undefined =>
  job?.todo[0] && !job.todo[0].reads ? { reason: NO_ANSWER, unsure: true } : undefined;

/** The user wants it sent once more: only what hasn't got in. */
export const again = ({ reason, unsure, ...job }: Job): Job => ({ ...job, log: [] });
