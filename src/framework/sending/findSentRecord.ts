import { data, isStoredByUser } from '@/core/data';
import { dayOf, formatTimeWithSeconds } from '@/core/days';
import { hasKey, keyText, type Row } from '@/core/keys';
import { type CallOptions, type CallOutcome, resultOf, rowsOf, type ServerCall } from '@/core/webservice';
import { isMatch, isNearMatch, isOtherRecord } from './compare';
import type { PendingRequest, SearchResult } from './sendOnce';

/** How records of one kind are searched on the server. */
export interface RecordTable {
  /** Method that lists them. */
  listMethod: string;
  /**
   * Method that reads a whole record by its key, or a function that does. The function returns undefined if it can't be
   * read now.
   */
  read: string | ((row: Row) => Promise<Row | undefined>);
  /**
   * Returns whether this user has stored a row, for lists that don't have `_user`. Undefined if the row doesn't tell.
   */
  isMine?: (row: Row) => boolean | undefined;
  /**
   * Returns those of several equal records that belong to this request, if others are waiting for an answer as well. If
   * not given, all do.
   */
  pickOwn?: (records: Row[]) => Row[];
  /** Fields that the server may change, such as a number that was taken. */
  serverFilled?: readonly string[];
  /** Fields whose amounts tell one record from another. */
  amountFields?: readonly string[];
}

const OPTIONS: CallOptions = { silent: true, ms: 20_000 };
const PAGE_SIZE = 50;
/** Searches the fiscal periods of all years: December's invoice can be entered in January. */
const params = { __tumdonemler: true };
/** The result when the server answers, but can't tell whether it has the record: the user has to be asked. */
export const ONLY_USER_KNOWS: SearchResult = { matches: [], candidates: [] };
/** Returns whether the server has carried out a search. Without an answer or a login it hasn't. */
const hasServerSearched = (outcome: CallOutcome): boolean =>
  outcome.state === 'refused' ? !outcome.isLoginLost : outcome.state === 'done';
/**
 * Returns the result of a search whose call has failed: undefined without an answer or a login, else `ONLY_USER_KNOWS`.
 */
export const failedSearch = (outcome: CallOutcome): SearchResult | undefined =>
  hasServerSearched(outcome) ? ONLY_USER_KNOWS : undefined;

/**
 * Which request has created which record, as far as known. Otherwise two equal coffees, ordered one after the other,
 * would look like one that was stored twice.
 */
const sentAtByRecord = new Map<string, number>();
/** Returns the name under which a record is noted, for this login. */
const recordId = (listMethod: string, key: unknown) => [data.loginNumber, listMethod, keyText(key)].join(' ');

/**
 * Notes in memory that this request has created this record, so that it isn't taken for another request's. Does nothing
 * without a key.
 */
export const noteRecordOfRequest = (listMethod: string, key: unknown, { at }: PendingRequest): unknown =>
  hasKey(key) && sentAtByRecord.set(recordId(listMethod, key), at);

/** Returns a time of the server as milliseconds. */
const parseTime = (time: unknown) => new Date(String(time).slice(0, 19).replace(' ', 'T')).getTime();

/**
 * Returns times of the device as texts on the server's clock ("2026-03-01 08:30:05"), `end` as the last one, after
 * asking the server for its time. Returns the failed outcome, without a message, if it doesn't answer. As the server
 * tells whole seconds, `moments` can come back a little early and `end` a little late.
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

/** Returns a record as the outcome of a call; "unknown" if there is none. */
const outcomeOf = (result: Row | undefined): CallOutcome =>
  result ? { state: 'done', reply: { code: 200, result } } : { state: 'unknown' };

/** Whether a list can be searched by time, as far as known for this login. */
const canSearchByTime = new Map<string, boolean>();
const loginAndList = (listMethod: string) => `${data.loginNumber} ${listMethod}`;
const TIME = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d/;

/**
 * Returns the result of a search by time unchanged if something was found. Else adds `verifyNotFound`, which the caller
 * can call: it asks the server whether this list can be searched by time at all. If not, its result says that only the
 * user can tell.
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

/**
 * Reads all rows of a list that were stored between two server times, in all fiscal periods, whoever has stored them.
 * [] if there are none. Returns the failed outcome, without a message, if one of the pages can't be read.
 */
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
    // A server that ignores the filters returns older rows as well. If it also ignores the order, the record can be on
    // a later page, so go on.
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

/**
 * Searches the server for a new record that was sent, by user, time and content; shows nothing. Returns it in
 * `matches`, several if it was stored twice; in `candidates` if records fit only nearly, so that the user has to tell;
 * `{ matches: [] }` if it isn't there; undefined if the server can't be asked now. `isStored`: it is known to be
 * stored, so only duplicates matter.
 */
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
  // If the network has repeated the call, the answer was about the last record. Newer ones are from another request.
  const lastPossibleTime = String(listed.find(row => isStored && requestOf(row) === at)?._cdate ?? time[1]);
  const isOfNoOtherRequest = (row: Row) => (requestOf(row) ?? at) === at;
  const rows = listed.filter(
    row =>
      isMine(row) !== false &&
      isOfNoOtherRequest(row) &&
      String(row._cdate ?? lastPossibleTime) <= lastPossibleTime,
  );
  // A single record has no duplicate, so it isn't read: a photo is large.
  if (isStored && rows.length < 2) return { matches: rows };
  const matches: Row[] = [];
  const candidates: Row[] = [];
  for (const row of rows) {
    const answer =
      typeof read === 'string' ? await call(read, { key: row._key }, OPTIONS) : outcomeOf(await read(row));
    if (!hasServerSearched(answer)) return undefined;
    const record = resultOf<Row>(answer);
    // A record that can't be read as a whole is judged by its row in the list.
    const isOther = record
      ? !isNearMatch(body, record, serverFilled, amountFields)
      : isOtherRecord(body, row, serverFilled, amountFields);
    if (isOther) continue;
    const isSure = record && isMine(row) && row._cdate && isMatch(body, record, serverFilled);
    (isSure ? matches : candidates).push({ ...row, ...record, _key: row._key });
  }
  // The answer to another request can have come meanwhile.
  const ownMatches = pickOwn(matches.filter(isOfNoOtherRequest));
  for (const { _key } of ownMatches) noteRecordOfRequest(listMethod, _key, { at });
  return withTimeSearchCheck(
    call,
    listMethod,
    ownMatches.length || !candidates.length ? { matches: ownMatches } : { matches: ownMatches, candidates },
  );
}
