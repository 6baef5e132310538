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
const MOST = 25;
/** The server answers, but not this: only the user can tell. */
export const NOBODY: Traces = { own: [], like: [] };

/** What other sendings have made: two equal coffees are no twins. */
const known = new Set<string>();

const parse = (time: unknown) => new Date(String(time).slice(0, 19).replace(' ', 'T')).getTime();

/** A moment on the server's clock, as its records bear it; never too late. The outcome where nobody says how late it is. */
export async function onServer(call: Call, at: number): Promise<string | Outcome> {
  const clock = await call('sis_sistem_zamani_getir', { params: {} }, OPTIONS);
  if (clock.state !== 'done') return clock;
  const then = new Date(parse(clock.reply.result) - Math.max(0, Date.now() - at));
  return `${dayOf(then)} ${secondOf(then)}`;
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

/** What of a new record has arrived: number, content, user and time all have to fit. */
export async function tracesOf(
  call: Call,
  { list, get, free, amounts, isMine = isOwn }: Table,
  { at, body }: Sent & { body: Row },
  isStored = false,
): Promise<Traces | undefined> {
  const since = await onServer(call, at);
  if (typeof since !== 'string') return since.state === 'unknown' ? undefined : NOBODY;
  const query = {
    filters: [{ field: '_cdate', operator: '>=', value: since }],
    sorts: [{ field: '_cdate', sorttype: 'DESC' }],
    params: {},
    limit: MOST,
    offset: 0,
  };
  const listed = await call(list, query, OPTIONS);
  if (listed.state !== 'done') return listed.state === 'unknown' ? undefined : NOBODY;
  const own: Row[] = [];
  const like: Row[] = [];
  const rows = (rowsOf<Row>(listed) ?? []).filter(
    row => isMine(row) !== false && String(row._cdate ?? since) >= since && !known.has(keyText(row._key)),
  );
  // Alone it has no twin, and needn't be read back: a photo is large.
  if (isStored && rows.length < 2) {
    for (const { _key } of rows) known.add(keyText(_key));
    return { own: rows };
  }
  for (const row of rows) {
    const read =
      typeof get === 'string' ? await call(get, { key: row._key }, OPTIONS) : outcomeOf(await get(row));
    if (read.state === 'unknown') return undefined;
    const record = resultOf<Row>(read);
    // One that can't be read isn't always a record of this kind.
    const isElse = record ? !isAlmost(body, record, free, amounts) : isOther(body, row, free, amounts);
    if (isElse) continue;
    const isSure = record && isMine(row) && row._cdate && isLike(body, record, free);
    (isSure ? own : like).push({ ...row, ...record, _key: row._key });
  }
  for (const { _key } of own) known.add(keyText(_key));
  return own.length || !like.length ? { own } : { own, like };
}
