import { sameFlag } from '@/core/flags';
import { hasKey, keyOf, type Row, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { isSameCode } from '@/core/spelling';

/**
 * Returns a value as text in one spelling, for comparing: a record as its key, 2.50 as 2.5, 08:30:00 as 08:30, texts in
 * small letters, and 0 or nothing as "". A list gives its items in their order, with commas between.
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
    .toLocaleLowerCase('tr');
}

/** Sorts a text's items, which are separated by commas. */
const sortItems = (text: string): string => text.split(',').sort().join();

/**
 * Returns whether two values mean the same, however they are written: 2.50 and "2.5", or a record and its key, whatever
 * its other fields are. 0, "", null and undefined are the same, and so are capitals and small letters, and lists in
 * another order. "TICARET" and "TİCARET" differ: people correct that.
 */
export function isSameValue(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  const [a, b] = [normalize(one), normalize(other)];
  return a === b || ([one, other].some(Array.isArray) && sortItems(a) === sortItems(b));
}

const isLinesField = (name: string) => name.startsWith('m_');
/** Returns a record's tables of lines, without those that list deleted lines. */
const linesIn = (row: Row): [tag: string, lines: Row[]][] =>
  Object.entries(row).filter(
    ([name, value]) => isLinesField(name) && Array.isArray(value) && !/^m_silin/.test(name),
  );
const isRow = (value: unknown): value is Row => typeof value === 'object' && value !== null;

/** Returns the names of a record's own fields, without tables and what the server fills by itself, such as `_user`. */
const comparableFields = (row: Row): string[] =>
  Object.keys(row).filter(name => !isLinesField(name) && (name.startsWith('_key_') || !name.startsWith('_')));

/** Returns whether a stored text is the sent one: some servers store "ilk" as "ILK". */
const isStoredText = (sent: unknown, stored: unknown): boolean =>
  typeof sent === 'string' && isSameCode(sent, stored);

const MORE_THAN_TWO_DECIMALS = /^-?\d+\.\d{3,}$/;
/** Returns whether the stored amount is the sent one rounded to two decimals: some are stored so. */
const isRounded = (sent: unknown, stored: unknown): boolean =>
  MORE_THAN_TWO_DECIMALS.test(String(sent)) && isSameValue(toBigOrZero(sent).toFixed(2), stored);

/**
 * Returns whether the server has taken over a changed value. One that was only rounded, or written in another way, counts
 * as well, unless the stored value is still the one from `before`.
 */
export const isChangedTo = (sent: unknown, stored: unknown, before: unknown): boolean =>
  isSameValue(sent, stored) ||
  ((isStoredText(sent, stored) || isRounded(sent, stored)) && !isSameValue(stored, before));

/**
 * Returns in how many fields and lines a stored record agrees with what was sent, and in how many it differs: `[5, 1]`.
 * Other spellings and rounding count as agreement. Fields that are empty in either, and those in `serverFilled`, don't
 * count. If the stored record has no table of lines, as in a list's row, its lines agree.
 */
function countAgreements(
  sent: Row,
  stored: Row,
  serverFilled: readonly string[],
): [agree: number, differ: number] {
  const comparable = comparableFields(sent).filter(
    name => !serverFilled.includes(name) && normalize(sent[name]) && normalize(stored[name]),
  );
  const fields = comparable.map(name =>
    [isSameValue, isStoredText, sameFlag, isRounded].some(agree => agree(sent[name], stored[name])),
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
 * Returns whether a stored record contradicts nothing that was sent. `serverFilled`: fields to ignore, as the server
 * may change them, such as a number that was taken.
 */
export const isMatch = (sent: Row, stored: Row, serverFilled: readonly string[] = []): boolean =>
  countAgreements(sent, stored, serverFilled)[1] === 0;

/** Returns whether two amounts differ by more than rounding. False if one of them is missing or 0. */
function isClearlyDifferent(one: unknown, other: unknown): boolean {
  const [a, b] = [toBigOrZero(one).abs(), toBigOrZero(other).abs()];
  return a.gt(0) && b.gt(0) && a.minus(b).abs().gt(a.times('0.01'));
}

/**
 * Returns whether a stored record is probably the one that was sent: more than twice as many fields and lines agree as
 * differ, and none of `amountFields` differs by more than 1 %. Always true if it has the same number in one of
 * `serverFilled`, the fields that the server may change.
 */
export function isNearMatch(
  sent: Row,
  stored: Row,
  serverFilled: readonly string[] = [],
  amountFields: readonly string[] = [],
): boolean {
  const [agree, differ] = countAgreements(sent, stored, serverFilled);
  const hasSameNumber = serverFilled.some(
    name => /\d/.test(String(sent[name])) && isSameCode(sent[name], stored[name]),
  );
  return (
    hasSameNumber ||
    (agree > 2 * differ && !amountFields.some(name => isClearlyDifferent(sent[name], stored[name])))
  );
}

/**
 * Returns whether a list's row can't be the record that was sent: more fields differ than agree, or one of
 * `amountFields` differs by more than rounding.
 */
export function isOtherRecord(
  sent: Row,
  row: Row,
  serverFilled: readonly string[] = [],
  amountFields: readonly string[] = [],
): boolean {
  const [agree, differ] = countAgreements(sent, row, serverFilled);
  return differ > agree || amountFields.some(name => isClearlyDifferent(sent[name], row[name]));
}

/**
 * Returns whether one of the stored lines has all values of this line, in any spelling (2.50 and "2.5"); it may have
 * more. If the line has a key, only the stored line with that key counts. Tables within the line aren't compared.
 */
export const isAmong = (line: Row, stored: readonly Row[]): boolean =>
  stored.some(
    one =>
      (!hasKey(line._key) || sameKey(one._key, line._key)) &&
      Object.entries(line).every(
        ([name, value]) => name === '_key' || isLinesField(name) || isSameValue(one[name], value),
      ),
  );
