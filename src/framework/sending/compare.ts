import { sameFlag } from '@/core/flags';
import { hasKey, keyOf, type Row, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';

/**
 * One spelling for values that mean the same: a reference as its key, 2.50 as 2.5, 08:30:00 as 08:30, a day without a
 * time, nothing as ''.
 */
function bare(value: unknown): string {
  if (Array.isArray(value)) return value.map(bare).join();
  const text = String(keyOf(value) ?? '').trim();
  if (/^\{.*\}$/.test(text)) return bare(text.slice(1, -1).split(','));
  const plain = /^-?\d+\.\d+$/.test(text) ? toBigOrZero(text).toFixed() : text;
  if (plain === '0') return '';
  return plain
    .replace(/^(\d\d:\d\d):00$/, '$1')
    .replace(/^(\d{4}-\d\d-\d\d)[ T]00:00:00(\.0+)?$/, '$1')
    .toLocaleUpperCase('tr');
}

const inAnyOrder = (text: string): string => text.split(',').sort().join();

/**
 * Whether two values mean the same, however the server or a field writes them. A list does so in any order, also where the
 * server keeps it as a text: "12,7".
 */
export function isSameValue(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  const [a, b] = [bare(one), bare(other)];
  return a === b || ([one, other].some(Array.isArray) && inAnyOrder(a) === inAnyOrder(b));
}

const isList = (name: string) => name.startsWith('m_');
const listsOf = (row: Row): [tag: string, lines: Row[]][] =>
  Object.entries(row).filter(
    ([name, value]) => isList(name) && Array.isArray(value) && !/^m_silin/.test(name),
  );
const isRow = (value: unknown): value is Row => typeof value === 'object' && value !== null;

const fieldsOf = (row: Row): string[] =>
  Object.keys(row).filter(name => !isList(name) && (name.startsWith('_key_') || !name.startsWith('_')));

const FINE = /^-?\d+\.\d{3,}$/;
/** The server keeps some amounts in whole kuruş only. */
const isRounded = (sent: unknown, stored: unknown): boolean =>
  FINE.test(String(sent)) && isSameValue(toBigOrZero(sent).toFixed(2), stored);

/** Whether the server has what a value was changed to, and not just what it rounds to and was before. */
export const isChangedTo = (sent: unknown, stored: unknown, before: unknown): boolean =>
  isSameValue(sent, stored) || (isRounded(sent, stored) && !isSameValue(stored, before));

/** In how many fields and lines a stored record agrees with what was sent, and in how many it says something else. */
function compare(sent: Row, stored: Row, free: readonly string[]): [agree: number, differ: number] {
  const said = fieldsOf(sent).filter(name => !free.includes(name) && bare(sent[name]) && bare(stored[name]));
  const fields = said.map(name =>
    [isSameValue, sameFlag, isRounded].some(agree => agree(sent[name], stored[name])),
  );
  const lines = listsOf(sent).flatMap(([tag, own]) => {
    const left: unknown[] = Array.isArray(stored[tag]) ? [...stored[tag]] : [...own];
    return own.filter(isRow).map(line => {
      const at = left.findIndex(one => isRow(one) && isLike(line, one, free));
      if (at >= 0) left.splice(at, 1);
      return at >= 0;
    });
  });
  const all = [...fields, ...lines];
  const agree = all.filter(Boolean).length;
  return [agree, all.length - agree];
}

/**
 * Whether a stored record can be the one that was sent. What the server leaves empty or fills by itself says nothing.
 * @param free fields in which it puts something else where it has to, such as a number that was taken
 */
export const isLike = (sent: Row, stored: Row, free: readonly string[] = []): boolean =>
  compare(sent, stored, free)[1] === 0;

/** Whether two amounts differ by more than the server's rounding. */
function isFar(one: unknown, other: unknown): boolean {
  const [a, b] = [toBigOrZero(one).abs(), toBigOrZero(other).abs()];
  return a.gt(0) && b.gt(0) && a.minus(b).abs().gt(a.times('0.01'));
}

/**
 * Whether the stored record is nearly the one that was sent: the server may have written some of it in its own way. With
 * the same number it is so whatever else it says, since a colleague may have corrected it.
 * @param amounts fields that tell it from others which are alike in all that a form fills in by itself
 */
export function isAlmost(
  sent: Row,
  stored: Row,
  free: readonly string[] = [],
  amounts: readonly string[] = [],
): boolean {
  const [agree, differ] = compare(sent, stored, free);
  const hasNumber = free.some(name => /\d/.test(String(sent[name])) && isSameValue(sent[name], stored[name]));
  return hasNumber || (agree > 2 * differ && !amounts.some(name => isFar(sent[name], stored[name])));
}

/** Whether the row of a list can't be the record that was sent. */
export function isOther(
  sent: Row,
  row: Row,
  free: readonly string[] = [],
  amounts: readonly string[] = [],
): boolean {
  const [agree, differ] = compare(sent, row, free);
  return differ > agree || amounts.some(name => isFar(sent[name], row[name]));
}

/** Whether such a line is among the stored ones. */
export const isAmong = (line: Row, stored: readonly Row[]): boolean =>
  stored.some(
    one =>
      (!hasKey(line._key) || sameKey(one._key, line._key)) &&
      Object.entries(line).every(
        ([name, value]) => name === '_key' || isList(name) || isSameValue(one[name], value),
      ),
  );
