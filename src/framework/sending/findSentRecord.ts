import { data, isStoredByUser } from '@/core/data';
import { dayOf, formatTimeWithSeconds } from '@/core/days';
import { hasKey, keyText, type Row } from '@/core/keys';
import { type CallOptions, type CallOutcome, resultOf, rowsOf, type ServerCall } from '@/core/webservice';
import { isMatch, isNearMatch, isOtherRecord } from './compare';
import type { PendingRequest, SearchResult } from './sendOnce';

/** Records of a table, found by who stored them and when: a colleague may have drawn the same number. */
export interface RecordTable {
  /** Name of the method that lists them. */
  listMethod: string;
  /** Name of the method that reads one whole, or another way to; undefined when it can't be read now. */
  read: string | ((row: Row) => Promise<Row | undefined>);
  /** Whether this user has stored a row, for tables that don't say so in the usual fields. */
  isMine?: (row: Row) => boolean | undefined;
  /** Which of several equal records this sending has made, where others wait for an answer too; all if not given. */
  pickOwn?: (records: Row[]) => Row[];
  /** Fields in which the server puts something else where it has to, such as a number that was taken. */
  serverFilled?: readonly string[];
  /** Fields whose amounts tell one record from another. */
  amountFields?: readonly string[];
}

const OPTIONS: CallOptions = { silent: true, ms: 20_000 };
const PAGE_SIZE = 50;
/** Where a sent record can stand: December's invoice, entered in January, is in no list of the books that are open. */
const params = { __tumdonemler: true };
/** The server answers, but not the question whether it has the record: only the user can tell. */
export const ONLY_USER_KNOWS: SearchResult = { matches: [], candidates: [] };
/** Whether the server has looked at all: without an answer or a login it hasn't. */
const hasServerSearched = (outcome: CallOutcome): boolean =>
  outcome.state === 'refused' ? !outcome.isLoginLost : outcome.state === 'done';
/** What a failed search means: the user has to tell, or, if the server hasn't looked yet, undefined. */
export const failedSearch = (outcome: CallOutcome): SearchResult | undefined =>
  hasServerSearched(outcome) ? ONLY_USER_KNOWS : undefined;

/**
 * Which sending has made which record, by login, table and key. Without this, two equal coffees sent one after the
 * other would look like one that was stored twice.
 */
const sentAtByRecord = new Map<string, number>();
const recordId = (listMethod: string, key: unknown) => [data.loginNumber, listMethod, keyText(key)].join(' ');

/** Notes that this record was made by that sending. */
export const noteRecordOfRequest = (listMethod: string, key: unknown, { at }: PendingRequest): unknown =>
  hasKey(key) && sentAtByRecord.set(recordId(listMethod, key), at);

const parseTime = (time: unknown) => new Date(String(time).slice(0, 19).replace(' ', 'T')).getTime();

/**
 * Turns moments on the device's clock into the server's, written as in its records. If it doesn't tell its time, answers
 * the failed outcome. The server tells only whole seconds, and on a slow line its answer is old when it comes: so
 * `moments` can be a little early, and `end` a little late.
 */
export async function fetchServerTimes(
  call: ServerCall,
  moments: number[],
  end?: number,
): Promise<string[] | CallOutcome> {
  const askedAt = Date.now();
  const clock = await call('sis_sistem_zamani_getir', { params: {} }, OPTIONS);
  if (clock.state !== 'done') return clock;
  const serverNow = parseTime(clock.reply.result);
  const minDifference = serverNow - Date.now();
  const maxDifference = serverNow + 1000 - askedAt;
  const times = [
    ...moments.map(moment => moment + minDifference),
    ...(end === undefined ? [] : [end + maxDifference]),
  ];
  return times.map(time => {
    const then = new Date(time);
    return `${dayOf(then)} ${formatTimeWithSeconds(then)}`;
  });
}

const outcomeOf = (result: Row | undefined): CallOutcome =>
  result ? { state: 'done', reply: { code: 200, result } } : { state: 'unknown' };

/** Whether the server searches a list by time, as far as it has shown, by login. */
const canSearchByTime = new Map<string, boolean>();
const loginAndList = (listMethod: string) => `${data.loginNumber} ${listMethod}`;
const TIME = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d/;

/**
 * What was found by time. If it is nothing, that proves nothing until the list has shown once in this login that it can be
 * searched so: it is asked for any row at all. Where it can't, only the user can tell.
 */
export const withTimeSearchCheck = (
  call: ServerCall,
  listMethod: string,
  found: SearchResult,
): SearchResult =>
  found.matches.length || found.candidates
    ? found
    : {
        ...found,
        async verifyNotFound() {
          const name = loginAndList(listMethod);
          if (!canSearchByTime.has(name)) {
            const filters = [{ field: '_cdate', operator: '>=', value: '2000-01-01 00:00:00' }];
            const any = await call<Row[]>(
              listMethod,
              { filters, sorts: [], params, limit: 1, offset: 0 },
              OPTIONS,
            );
            const [row] = rowsOf(any) ?? [];
            if (!row) return failedSearch(any);
            canSearchByTime.set(name, TIME.test(row._cdate));
          }
          return canSearchByTime.get(name) ? found : ONLY_USER_KNOWS;
        },
      };

/** All rows that were stored in a table between two moments, page by page. */
export async function fetchRowsStoredBetween(
  call: ServerCall,
  listMethod: string,
  [since, until]: string[],
): Promise<Row[] | CallOutcome> {
  const rows = new Map<string, Row>();
  for (let offset = 0; ; offset += PAGE_SIZE) {
    const listed = await call<Row[]>(
      listMethod,
      {
        filters: [
          { field: '_cdate', operator: '>=', value: since },
          { field: '_cdate', operator: '<=', value: until },
        ],
        sorts: [{ field: '_cdate', sorttype: 'DESC' }],
        params,
        limit: PAGE_SIZE,
        offset,
      },
      OPTIONS,
    );
    if (listed.state !== 'done') return listed;
    const page = rowsOf(listed) ?? [];
    const { size } = rows;
    for (const row of page)
      rows.set(keyText(row._key), { ...row, _cdate: row._cdate && String(row._cdate).replace('T', ' ') });
    if (page.length !== PAGE_SIZE || rows.size === size) break;
    // A server that ignores the filters answers with older rows as well. What we look for can stand behind them if it
    // ignores the order, too.
    const times = page.map(({ _cdate = since }) => String(_cdate));
    if (times.at(-1)! >= since!) continue;
    const isNewestFirst =
      times[0]! > times.at(-1)! && times.every((time, at) => !at || time <= times[at - 1]!);
    if (!isNewestFirst) canSearchByTime.set(loginAndList(listMethod), false);
    break;
  }
  const isWithin = ({ _cdate }: Row) => !_cdate || (_cdate >= since! && _cdate <= until!);
  return [...rows.values()].filter(isWithin);
}

/** Looks for a new record that was sent: who stored it, when, and its content all have to fit. */
export async function findSentRecord(
  call: ServerCall,
  {
    listMethod,
    read,
    serverFilled,
    amountFields,
    isMine = isStoredByUser,
    pickOwn = records => records,
  }: RecordTable,
  { at, until = Date.now(), body }: PendingRequest & { body: Row },
  isStored = false,
): Promise<SearchResult | undefined> {
  const time = await fetchServerTimes(call, [at], until);
  if (!Array.isArray(time)) return failedSearch(time);
  const listed = await fetchRowsStoredBetween(call, listMethod, time);
  if (!Array.isArray(listed)) return failedSearch(listed);
  const requestOf = ({ _key }: Row) => sentAtByRecord.get(recordId(listMethod, _key));
  // If the network has repeated the call, the answer is that of the last record. Anything newer is from another
  // sending.
  const lastPossibleTime = String(listed.find(row => isStored && requestOf(row) === at)?._cdate ?? time[1]);
  const isOfNoOtherRequest = (row: Row) => (requestOf(row) ?? at) === at;
  const rows = listed.filter(
    row =>
      isMine(row) !== false &&
      isOfNoOtherRequest(row) &&
      String(row._cdate ?? lastPossibleTime) <= lastPossibleTime,
  );
  // A single record has no twin, so it isn't read back: a photo is large.
  if (isStored && rows.length < 2) return { matches: rows };
  const matches: Row[] = [];
  const candidates: Row[] = [];
  for (const row of rows) {
    const answer =
      typeof read === 'string' ? await call(read, { key: row._key }, OPTIONS) : outcomeOf(await read(row));
    if (!hasServerSearched(answer)) return undefined;
    const record = resultOf<Row>(answer);
    // A record that can't be read whole is judged by its row in the list.
    const isOther = record
      ? !isNearMatch(body, record, serverFilled, amountFields)
      : isOtherRecord(body, row, serverFilled, amountFields);
    if (isOther) continue;
    const isSure = record && isMine(row) && row._cdate && isMatch(body, record, serverFilled);
    (isSure ? matches : candidates).push({ ...row, ...record, _key: row._key });
  }
  // Another sending's answer can have come meanwhile.
  const ownMatches = pickOwn(matches.filter(isOfNoOtherRequest));
  for (const { _key } of ownMatches) noteRecordOfRequest(listMethod, _key, { at });
  return withTimeSearchCheck(
    call,
    listMethod,
    ownMatches.length || !candidates.length ? { matches: ownMatches } : { matches: ownMatches, candidates },
  );
}
