import { sameFlag } from '@/core/flags';
import { hasKey, keyOf, type Row, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';

/**
 * One spelling for values that mean the same: a reference as its key, 2.50 as 2.5, 08:30:00 as 08:30, a day without a
 * time, nothing as ''.
 */
function normalize(value: unknown): string {
  if (Array.isArray(value)) return value.map(normalize).join();
  const text = String(keyOf(value) ?? '').trim();
  if (/^\{.*\}$/.test(text)) return normalize(text.slice(1, -1).split(','));
  const plain = /^-?\d+\.\d+$/.test(text) ? toBigOrZero(text).toFixed() : text;
  if (plain === '0') return '';
  return plain
    .replace(/^(\d\d:\d\d):00$/, '$1')
    .replace(/^(\d{4}-\d\d-\d\d)[ T]00:00:00(\.0+)?$/, '$1')
    .toLocaleUpperCase('tr');
}

const sortItems = (text: string): string => text.split(',').sort().join();

/**
 * Whether two values mean the same, however the server or a field writes them. A list does so in any order, also where the
 * server keeps it as a text: "12,7".
 */
export function isSameValue(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  const [a, b] = [normalize(one), normalize(other)];
  return a === b || ([one, other].some(Array.isArray) && sortItems(a) === sortItems(b));
}

const isLinesField = (name: string) => name.startsWith('m_');
const linesIn = (row: Row): [tag: string, lines: Row[]][] =>
  Object.entries(row).filter(
    ([name, value]) => isLinesField(name) && Array.isArray(value) && !/^m_silin/.test(name),
  );
const isRow = (value: unknown): value is Row => typeof value === 'object' && value !== null;

const comparableFields = (row: Row): string[] =>
  Object.keys(row).filter(name => !isLinesField(name) && (name.startsWith('_key_') || !name.startsWith('_')));

const MORE_THAN_TWO_DECIMALS = /^-?\d+\.\d{3,}$/;
/** The server keeps some amounts in whole kuruş only. */
const isRounded = (sent: unknown, stored: unknown): boolean =>
  MORE_THAN_TWO_DECIMALS.test(String(sent)) && isSameValue(toBigOrZero(sent).toFixed(2), stored);

/** Whether the server has what a value was changed to, and not just what it rounds to and was before. */
export const isChangedTo = (sent: unknown, stored: unknown, before: unknown): boolean =>
  isSameValue(sent, stored) || (isRounded(sent, stored) && !isSameValue(stored, before));

/** In how many fields and lines a stored record agrees with what was sent, and in how many it says something else. */
function countAgreements(
  sent: Row,
  stored: Row,
  serverFilled: readonly string[],
): [agree: number, differ: number] {
  const comparable = comparableFields(sent).filter(
    name => !serverFilled.includes(name) && normalize(sent[name]) && normalize(stored[name]),
  );
  const fields = comparable.map(name =>
    [isSameValue, sameFlag, isRounded].some(agree => agree(sent[name], stored[name])),
  );
  const lines = linesIn(sent).flatMap(([tag, sentLines]) => {
    const unmatched: unknown[] = Array.isArray(stored[tag]) ? [...stored[tag]] : [...sentLines];
    return sentLines.filter(isRow).map(line => {
      const at = unmatched.findIndex(one => isRow(one) && isMatch(line, one, serverFilled));
      if (at >= 0) unmatched.splice(at, 1);
      return at >= 0;
    });
  });
  const all = [...fields, ...lines];
  const agree = all.filter(Boolean).length;
  return [agree, all.length - agree];
}

/**
 * Whether a stored record can be the one that was sent. What the server leaves empty or fills by itself says nothing.
 * @param serverFilled fields in which it puts something else where it has to, such as a number that was taken
 */
export const isMatch = (sent: Row, stored: Row, serverFilled: readonly string[] = []): boolean =>
  countAgreements(sent, stored, serverFilled)[1] === 0;

/** Whether two amounts differ by more than the server's rounding. */
function isClearlyDifferent(one: unknown, other: unknown): boolean {
  const [a, b] = [toBigOrZero(one).abs(), toBigOrZero(other).abs()];
  return a.gt(0) && b.gt(0) && a.minus(b).abs().gt(a.times('0.01'));
}

/**
 * Whether the stored record is nearly the one that was sent: the server may have written some of it in its own way. With
 * the same number it is so whatever else it says, since a colleague may have corrected it.
 * @param amountFields fields that tell it from others which are alike in all that a form fills in by itself
 */
export function isNearMatch(
  sent: Row,
  stored: Row,
  serverFilled: readonly string[] = [],
  amountFields: readonly string[] = [],
): boolean {
  const [agree, differ] = countAgreements(sent, stored, serverFilled);
  const hasSameNumber = serverFilled.some(
    name => /\d/.test(String(sent[name])) && isSameValue(sent[name], stored[name]),
  );
  return (
    hasSameNumber ||
    (agree > 2 * differ && !amountFields.some(name => isClearlyDifferent(sent[name], stored[name])))
  );
}

/** Whether the row of a list can't be the record that was sent. */
export function isOtherRecord(
  sent: Row,
  row: Row,
  serverFilled: readonly string[] = [],
  amountFields: readonly string[] = [],
): boolean {
  const [agree, differ] = countAgreements(sent, row, serverFilled);
  return differ > agree || amountFields.some(name => isClearlyDifferent(sent[name], row[name]));
}

/** Whether such a line is among the stored ones. */
export const isAmong = (line: Row, stored: readonly Row[]): boolean =>
  stored.some(
    one =>
      (!hasKey(line._key) || sameKey(one._key, line._key)) &&
      Object.entries(line).every(
        ([name, value]) => name === '_key' || isLinesField(name) || isSameValue(one[name], value),
      ),
  );
