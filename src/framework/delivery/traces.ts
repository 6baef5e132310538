import { data } from '@/core/data';
import { dayOf, secondOf } from '@/core/days';
import { hasKey, keyOf, keyText, type Row, sameKey } from '@/core/keys';
import { type Call, type CallOptions, type Outcome, resultOf, rowsOf } from '@/core/webservice';
import type { Sent, Traces } from './deliver';
import { isAlmost, isLike, isOther } from './same';

/** Records of a table, found by who stored them and when: a colleague may have drawn the same number. */
export interface Table {
  /** Name of the method that lists them. */
  list: string;
  /** Name of the method that reads one whole, or another way to; undefined when it can't be read now. */
  get: string | ((row: Row) => Promise<Row | undefined>);
  /** Whether a row is this user's, where it says so in its own way. */
  isMine?: (row: Row) => boolean | undefined;
  /** Fields in which the server puts something else where it has to, such as a number that was taken. */
  free?: readonly string[];
  /** Fields whose amounts tell one record from another. */
  amounts?: readonly string[];
}

const OPTIONS: CallOptions = { silent: true, ms: 20_000 };
const PAGE = 50;
/** The server answers, but not this: only the user can tell. */
export const NOBODY: Traces = { own: [], like: [] };
/** Without an answer, or a login, nobody has looked yet. */
const hasLooked = (outcome: Outcome): boolean =>
  outcome.state === 'refused' ? !outcome.dropped : outcome.state === 'done';
/** Of a look that brought nothing. */
export const noneOf = (outcome: Outcome): Traces | undefined => (hasLooked(outcome) ? NOBODY : undefined);

/** Which sending has made a record, by login, table and key: two equal coffees are no twins. */
const claims = new Map<string, number>();
const claimOf = (list: string, key: unknown) => [data.loginSerial, list, keyText(key)].join(' ');

/** A record of this table belongs to what was sent then. */
export const claim = (list: string, key: unknown, { at }: Sent): unknown =>
  hasKey(key) && claims.set(claimOf(list, key), at);

const parse = (time: unknown) => new Date(String(time).slice(0, 19).replace(' ', 'T')).getTime();

/**
 * Moments on the server's clock, as its records bear them: up to a second too early, as it tells only those. The outcome where
 * nobody says how late it is.
 */
export async function onServer(call: Call, ...moments: number[]): Promise<string[] | Outcome> {
  const clock = await call('sis_sistem_zamani_getir', { params: {} }, OPTIONS);
  if (clock.state !== 'done') return clock;
  const ahead = parse(clock.reply.result) - Date.now();
  return moments.map(moment => {
    const then = new Date(moment + ahead);
    return `${dayOf(then)} ${secondOf(then)}`;
  });
}

/** Whether this user has stored a row; undefined where it doesn't say so. */
export function isOwn(row: Row): boolean | undefined {
  const by = keyOf(row._user);
  if (hasKey(by) && hasKey(data.kullaniciKey)) return sameKey(by, data.kullaniciKey);
  const name = row.ekleyenkullaniciadi;
  const upper = (text: unknown) => String(text).trim().toLocaleUpperCase('tr');
  return name ? upper(name) === upper(data.datalogin.user_name) : undefined;
}

const outcomeOf = (result: Row | undefined): Outcome =>
  result ? { state: 'done', reply: { code: 200, result } } : { state: 'unknown' };

/** All rows that came into a table in its time, page by page: whatever is newer doesn't matter. */
async function rowsWithin(call: Call, list: string, [since, until]: string[]): Promise<Row[] | Outcome> {
  const rows = new Map<string, Row>();
  for (let offset = 0; ; offset += PAGE) {
    const listed = await call<Row[]>(
      list,
      {
        filters: [
          { field: '_cdate', operator: '>=', value: since },
          { field: '_cdate', operator: '<=', value: until },
        ],
        sorts: [{ field: '_cdate', sorttype: 'DESC' }],
        params: {},
        limit: PAGE,
        offset,
      },
      OPTIONS,
    );
    if (listed.state !== 'done') return listed;
    const page = rowsOf(listed) ?? [];
    const { size } = rows;
    for (const row of page) rows.set(keyText(row._key), row);
    // A server that doesn't know the conditions gives all that it has, or the same again.
    const isLast =
      page.length !== PAGE || rows.size === size || String(page.at(-1)!._cdate ?? since) < since!;
    if (isLast) break;
  }
  const isWithin = ({ _cdate = since }: Row) => String(_cdate) >= since! && String(_cdate) <= until!;
  return [...rows.values()].filter(isWithin);
}

/** What of a new record has arrived: number, content, user and time all have to fit. */
export async function tracesOf(
  call: Call,
  { list, get, free, amounts, isMine = isOwn }: Table,
  { at, until = Date.now(), body }: Sent & { body: Row },
  isStored = false,
): Promise<Traces | undefined> {
  const time = await onServer(call, at, until + 1000);
  if (!Array.isArray(time)) return noneOf(time);
  const listed = await rowsWithin(call, list, time);
  if (!Array.isArray(listed)) return noneOf(listed);
  const claimed = ({ _key }: Row) => claims.get(claimOf(list, _key));
  // The answer came for the last one that the network has made of it: what is newer is another one.
  const last = String(listed.find(row => isStored && claimed(row) === at)?._cdate ?? time[1]);
  const rows = listed.filter(
    row => isMine(row) !== false && (claimed(row) ?? at) === at && String(row._cdate ?? last) <= last,
  );
  // Alone it has no twin, and needn't be read back: a photo is large.
  if (isStored && rows.length < 2) return { own: rows };
  const own: Row[] = [];
  const like: Row[] = [];
  for (const row of rows) {
    const read =
      typeof get === 'string' ? await call(get, { key: row._key }, OPTIONS) : outcomeOf(await get(row));
    if (!hasLooked(read)) return undefined;
    const record = resultOf<Row>(read);
    // One that can't be read isn't always a record of this kind.
    const isElse = record ? !isAlmost(body, record, free, amounts) : isOther(body, row, free, amounts);
    if (isElse) continue;
    const isSure = record && isMine(row) && row._cdate && isLike(body, record, free);
    (isSure ? own : like).push({ ...row, ...record, _key: row._key });
  }
  if (!isStored) for (const { _key } of own) claim(list, _key, { at });
  return own.length || !like.length ? { own } : { own, like };
}
