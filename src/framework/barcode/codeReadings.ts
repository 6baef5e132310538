import type { Row } from '@/core/keys';
import { methods } from '@/core/methods';
import { findScannedCode, isRetailBarcode } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type CallOutcome, listArguments, rowsOf, webservice } from '@/core/webservice';
import { pickTypedMeaning } from '@/ui/fields/askIntendedQuantity';

/** One way to read a typed text: a number, "" for none, and the code behind it. */
export interface Reading {
  number: string;
  code: string;
  /** What `fetchSerialOrLot` says of the code, if the user has called it a serial or lot where barcodes are read. */
  serialOrLot?: string;
}

/** What is known of the codes that a field takes. */
export interface CodeKindInfo {
  /**
   * Describes what has this text as its code: "" if nothing has, undefined without an answer. Without this function,
   * products are searched on the server.
   */
  describeCode?: (code: string) => Promise<string | undefined>;
  /** Set if the codes are serials or lots, which can be new and look like a quantity: what to call them in a question. */
  numberLabel?: string;
}

/** No product, serial or lot has a shorter code, or one like a decimal number. */
const POSSIBLE_CODE = /^[^.,]{3,}$/;
/** Whoever has typed it goes on meanwhile. */
export const LOOKUP_TIMEOUT_MS = 2000;

/** Undefined, without a message, if there is no answer within two seconds. [] if the server knows nothing of the kind. */
async function fetchRows(method: string, args: Row): Promise<readonly Row[] | undefined> {
  const options = { silent: true, ms: LOOKUP_TIMEOUT_MS };
  const outcome: CallOutcome<Row[]> = await webservice.call(method, args, options);
  return outcome.state === 'refused' ? [] : rowsOf(outcome);
}

/**
 * Asks the server for the product that has this text as its code, and returns a text for a question: "Kod: Elma". "" if
 * there is none, and for less than three characters and decimal numbers, without asking. Undefined without an answer
 * within two seconds. Shows nothing.
 */
export async function fetchProductText(code: string): Promise<string | undefined> {
  if (!POSSIBLE_CODE.test(code)) return '';
  const rows = await fetchRows(methods.barkodOku, { barkodtipi: 'BARKOD', barkodlist: [code] });
  const product = rows?.[0]?.stokkart;
  return rows && (product ? `${translate._('Kod')}: ${product.aciklama}` : '');
}

/**
 * Asks the server what has this number: returns S for a serial, L for a lot, LS if there are both, "" for neither.
 * Undefined without an answer within two seconds.
 */
export async function fetchSerialOrLot(number: string): Promise<string | undefined> {
  const filters = [{ field: 'numarasi', operator: '=', value: number }];
  const args = listArguments({ filters, limit: 1 });
  const found = await Promise.all(
    ['scf_lot_listele', 'scf_seri_listele'].map(method => fetchRows(method, args)),
  );
  const kinds = ['L', 'S'].filter((_, at) => found[at]?.length).join('');
  return kinds || (found.includes(undefined) ? undefined : '');
}

/** What a serial or lot is called in a question where barcodes are read. */
export const serialOrLotLabel = (): string => translate._('Seri-Lot');

/**
 * Asks the server what has this code: a product, a serial or a lot, and returns a text for a question. "" if nothing has,
 * undefined without an answer within two seconds.
 */
export async function fetchCodeLabel(
  code: string,
  { describeCode = fetchProductText, numberLabel = serialOrLotLabel() }: CodeKindInfo,
): Promise<string | undefined> {
  const [text, serialOrLot] = await Promise.all([
    describeCode(code),
    POSSIBLE_CODE.test(code) ? fetchSerialOrLot(code) : '',
  ]);
  if (text || serialOrLot) return text || numberLabel;
  return text === undefined || serialOrLot === undefined ? undefined : '';
}

/**
 * Returns the ways to read a typed text as a number with a code behind it, [] if there is none. `numberEnds`: where pauses
 * suggest that; a check digit or the first letter can suggest it, too. `isNumber` and `isCode`: whether a text can be one here.
 */
export function readingsWithNumber(
  text: string,
  numberEnds: readonly number[],
  { isNumber, isCode }: Record<'isNumber' | 'isCode', (text: string) => boolean>,
): Reading[] {
  const codeStart = text.length - (findScannedCode(text)?.code.length ?? 0);
  const firstLetter = text.search(/\p{L}/u);
  return [...new Set([...numberEnds, codeStart, Math.max(0, firstLetter)])]
    .map(at => ({ number: text.slice(0, at), code: text.slice(at).trim() }))
    .filter(({ number, code }) => isNumber(number) && isCode(code));
}

/** Returns the texts that a question shows of a reading. `label`: what its code is called. */
export const textsOfReading = ({ number, code }: Reading, label: string): readonly [string, string] =>
  number ? [`${number.trim()} + ${code}`, `${translate._('Miktar')} + ${label}`] : [code, label];

/**
 * Returns the reading whose code the server knows. If it knows several, asks the user which of these he means. If it knows
 * none, returns `otherwise`; without that, or without an answer, asks him to choose among all readings, unless only one has a
 * check digit. Undefined if he closes the question.
 */
export async function pickReading<R extends Reading>(
  readings: readonly R[],
  otherwise: R | undefined,
  kind: CodeKindInfo,
): Promise<R | undefined> {
  const labels = await Promise.all(readings.map(({ code }) => fetchCodeLabel(code, kind)));
  const known = readings.filter((_, at) => labels[at]);
  if (known.length === 1) return known[0];
  if (!known.length && labels.includes(undefined)) {
    // Without an answer a check digit has to do.
    const [barcode, ...others] = readings.filter(({ code }) => isRetailBarcode(code));
    if (barcode && !others.length) return barcode;
  } else if (!known.length && otherwise) return otherwise;
  const choices = known.length ? known : readings;
  const { numberLabel = translate._('Kod') } = kind;
  return choices[(await pickTypedMeaning(choices.map(one => textsOfReading(one, numberLabel)))) ?? -1];
}
