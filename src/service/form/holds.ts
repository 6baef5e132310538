import { hasKey, keyOf, sameKey } from '@/core/keys';
import { amount } from '@/core/numbers';
import type { Values } from '@/framework/form/types';

/** A value without its dress: a reference as its key, 2.50 as 2.5, 08:30:00 as 08:30, nothing as ''. */
function bare(value: unknown): string {
  if (Array.isArray(value)) return value.map(bare).sort().join();
  const text = String(keyOf(value) ?? '').trim();
  if (/^-?\d+\.\d+$/.test(text)) return bare(amount(text).toFixed());
  return text === '0' ? '' : text.replace(/^(\d\d:\d\d):00$/, '$1');
}
const same = (one: unknown, other: unknown) => bare(one) === bare(other);

const lineIn = (line: Values, stored: readonly Values[]) =>
  stored.some(
    one =>
      (!hasKey(line._key) || sameKey(one._key, line._key)) &&
      Object.entries(line).every(([name, value]) => name === '_key' || same(one[name], value)),
  );

/**
 * Whether the stored record has what was sent. Only what differs from the record as it was opened counts: the rest a
 * colleague may have changed meanwhile.
 */
export function holds(now: Values, opened: Values, sent: Values, lists: readonly string[]): boolean {
  const typed = Object.keys(sent).filter(
    name => name !== '_key' && !name.startsWith('m_') && !same(sent[name], opened[name]),
  );
  return (
    typed.every(name => same(now[name], sent[name])) &&
    lists.every(tag => {
      const stored: Values[] = now[tag] ?? [];
      const gone: unknown[] = sent[tag.replace('m_', 'm_silinecek_')] ?? [];
      const lines: Values[] = sent[tag] ?? [];
      return (
        lines.every(line => lineIn(line, stored)) &&
        !gone.some(key => stored.some(one => sameKey(one._key, keyOf(key))))
      );
    })
  );
}
