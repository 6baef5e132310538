import { keyOf, keyText, type Row } from '@/core/keys';

let lastId = 0;

/** Returns the keys in these fields of a line as one text. It stays the same while quantities and prices change. */
export const lineIdentityText = (line: Row, fields: readonly string[]): string =>
  fields.map(field => keyText(keyOf(line[field]))).join('|');

/** Keeps ids that a draft's lines have from being given to new lines. */
export function reserveIds(ids: number[]): void {
  for (const id of ids) lastId = Math.max(lastId, id);
}

/**
 * Returns an id for each line of `after`. Lines that were there `before` keep their id, also at another position or
 * with another quantity: they are known by their `_key` and the keys in `fields`. All others get new ids. If lines have
 * changed places, some of them get new ids, too. `ids`: those of the lines before.
 */
export function matchLineIds(
  before: Row[],
  ids: number[],
  after: Row[],
  fields: readonly string[],
): number[] {
  const identityText = (line: Row) => lineIdentityText(line, ['_key', ...fields]);
  const a = before.map(identityText);
  const b = after.map(identityText);
  const result: number[] = new Array(b.length);
  let start = 0;
  while (start < a.length && start < b.length && a[start] === b[start]) {
    result[start] = ids[start]!;
    start++;
  }
  let aEnd = a.length;
  let bEnd = b.length;
  while (aEnd > start && bEnd > start && a[aEnd - 1] === b[bEnd - 1]) result[--bEnd] = ids[--aEnd]!;

  const rows = aEnd - start;
  const columns = bEnd - start;
  const common = Array.from({ length: rows + 1 }, () => new Array<number>(columns + 1).fill(0));
  for (let i = rows - 1; i >= 0; i--)
    for (let j = columns - 1; j >= 0; j--)
      common[i]![j] =
        a[start + i] === b[start + j]
          ? common[i + 1]![j + 1]! + 1
          : Math.max(common[i + 1]![j]!, common[i]![j + 1]!);
  for (let i = 0, j = 0; i < rows && j < columns; ) {
    if (a[start + i] === b[start + j]) result[start + j++] = ids[start + i++]!;
    else if (common[i + 1]![j]! >= common[i]![j + 1]!) i++;
    else j++;
  }
  for (let j = 0; j < result.length; j++) result[j] ??= ++lastId;
  return result;
}
