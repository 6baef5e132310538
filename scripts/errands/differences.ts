/** One thing that the app did, such as "stores scf_fatura", with its values. */
export type Note = [what: string, value: unknown];

const text = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value ?? ''));
const short = (value: unknown) => text(value).slice(0, 200) || '""';

/** Returns all single values within a value, with their path. Each line of a text counts as one. */
function flatten(value: unknown, name = ''): string[][] {
  if (typeof value === 'string') return value.split('\n').map(line => [name, line]);
  if (!value || typeof value !== 'object') return [[name, text(value)]];
  return Object.entries(value).flatMap(([part, one]) =>
    flatten(one, Array.isArray(value) ? name : `${name} ${part}`),
  );
}

/** Returns the items that the other list doesn't have, or has less often. */
function itemsMissingIn<T>(other: T[], all: T[]): T[] {
  const rest = other.map(one => JSON.stringify(one));
  return all.filter(one => {
    const at = rest.indexOf(JSON.stringify(one));
    if (at >= 0) rest.splice(at, 1);
    return at < 0;
  });
}
/** Returns the items in which the lists differ, those with the same name as a pair. */
function pairByName<T extends unknown[]>(before: T[], now: T[]): [before?: T, now?: T][] {
  const added = itemsMissingIn(before, now);
  const both = itemsMissingIn(now, before).map((one): [T, T?] => {
    const at = added.findIndex(([name]) => name === one[0]);
    return [one, ...(at < 0 ? [] : added.splice(at, 1))] as [T, T?];
  });
  return [...both, ...added.map((one): [undefined, T] => [undefined, one])];
}

/**
 * Returns a name for each difference, with an example. The name leaves out tables, methods and the words of messages, so that the
 * same difference has the same name in many errands.
 */
export function differences(before: Note[], now: Note[]): Map<string, string> {
  const found = new Map<string, string>();
  for (const [old, fresh] of pairByName(before, now)) {
    const [what, value] = (old ?? fresh)!;
    if (!old || !fresh) {
      found.set(`${old ? 'no longer' : 'now also'} ${what}`, short(value));
      continue;
    }
    for (const [was, is] of pairByName(flatten(value), flatten(fresh[1]))) {
      const change = `${was ? short(was[1]) : 'nothing'} → ${is ? short(is[1]) : 'nothing'}`;
      if (/^(asks|says|shows|offers)/.test(what)) found.set(`${what}, in other words`, change);
      else found.set(`${what.replace(/^(sends|stores|changes) \S+/, '$1')}${(was ?? is)![0]}: ${change}`, '');
    }
  }
  return found;
}
