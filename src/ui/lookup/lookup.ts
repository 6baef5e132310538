import { loginAndPeriodId } from '@/core/backgroundData';
import type { ListFilterEntry } from '@/core/data';
import { hasKey, type Key, keyText, type Row, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import { loadDefinition } from '@/core/screenRegistry';
import { isSameCode } from '@/core/spelling';
import { turkishToUpperCase } from '@/core/text';
import { nextTimestamp } from '@/core/timestamp';
import { type CallOutcome, rowsOf, SHORT_TIMEOUT_MS, webservice } from '@/core/webservice';

export type { Row };

/** The list from which a lookup field takes its record, as field definitions name it. */
export interface LookupTarget {
  /** Screen code of the list, in any case: "scf1100". */
  targetscreenid: string;
  /** The field of the list's rows that is shown and looked up, such as "carikartkodu". */
  targetresultkey: string;
  /** Further fields, shown under the code. */
  infofields?: readonly string[];
  filter?: readonly ListFilterEntry[];
  optional_parameters?: unknown;
  /** The record stores the code itself, not a key. */
  codeIsKey?: boolean;
}

/** What a lookup field stores of the selected row: its key, its code and the info fields. */
export type LookupResult = { _key: Key; [field: string]: any };

/** Returns the code of a list in the spelling in which screens are registered: "Scf1100" for "scf1100". */
export const screenCodeOf = (targetscreenid: string): string =>
  targetscreenid.charAt(0).toUpperCase() + targetscreenid.slice(1).toLowerCase();

export function toLookupResult(row: Row, target: LookupTarget): LookupResult {
  const result: LookupResult = { _key: (target.codeIsKey ? row[target.targetresultkey] : row._key) ?? 0 };
  for (const name of [target.targetresultkey, ...(target.infofields ?? [])]) result[name] = row[name] ?? '';
  return result;
}

/**
 * Returns the record in the value of a lookup field: a row, also from a list of one, or { _key } if only the key is
 * known. Undefined if none is selected.
 */
export function recordIn(value: unknown): Row | undefined {
  const one = Array.isArray(value) && value.length === 1 ? value[0] : value;
  const row = typeof one === 'object' && one !== null ? (one as Row) : { _key: one as Key };
  return hasKey(row._key) ? row : undefined;
}

/**
 * Returns what to do when the user leaves a lookup field: nothing if the code is unchanged, 'clear' if it is empty,
 * 'ask' to look it up.
 */
export function actionOnLeaving(before: string, typed: string): 'nothing' | 'clear' | 'ask' {
  if (typed.trim() === before.trim()) return 'nothing';
  return typed.trim() === '' ? 'clear' : 'ask';
}

/** How long a save waits for the definition of a list, which a browser loads when it is first needed. */
const DEFINITION_TIMEOUT_MS = SHORT_TIMEOUT_MS;

/** The server method by which a list reads its rows, and the filters for codes that are typed in lookup fields. */
interface ListSource {
  method: string;
  typedCodeFilters?(): ListFilterEntry[];
}

/**
 * Loads a list's definition, not its rows. The `method` is "" if this build has no such list. Undefined, without a
 * message, if the definition can't be loaded within 20 seconds.
 */
export const loadListSource = (targetscreenid: string): Promise<ListSource | undefined> =>
  new Promise(resolve => {
    const late = setTimeout(resolve, DEFINITION_TIMEOUT_MS);
    void Promise.resolve(loadDefinition(screenCodeOf(targetscreenid)))
      .then(
        list => resolve(list && 'method' in list && list.method ? (list as ListSource) : { method: '' }),
        () => resolve(undefined),
      )
      .finally(() => clearTimeout(late));
  });

/** Ends the wait for one running call each. */
const stopWaits = new Set<() => void>();
/**
 * Ends all running lookups as unanswered, when the user doesn't want to wait any longer. The next save repeats them.
 */
export function stopWaitingForLookups(): void {
  for (const end of stopWaits) end();
}

/**
 * Waits for an answer; undefined if `stopWaitingForLookups` is called before. Doesn't use Promise.race with one lasting
 * promise, because some browsers would keep every answer with it.
 */
export const answerUnlessStopped = <T>(answer: Promise<T>): Promise<T | undefined> =>
  new Promise((resolve, reject) => {
    const end = () => resolve(undefined);
    stopWaits.add(end);
    void answer.then(resolve, reject).finally(() => stopWaits.delete(end));
  });

/**
 * Fetches rows of the target's list; the user is told if the call fails. Undefined, without a message, if the list is
 * unknown, its definition doesn't load, or the user has stopped waiting.
 */
async function fetchRows(
  target: LookupTarget,
  filters: readonly ListFilterEntry[],
  params: object,
  limit: number,
): Promise<CallOutcome<Row[]> | undefined> {
  const method = (await loadListSource(target.targetscreenid))?.method;
  const query = { filters, sorts: [], params: { ...params }, limit, offset: 0 };
  return method
    ? answerUnlessStopped(webservice.call<Row[]>(method, query, { ms: SHORT_TIMEOUT_MS }))
    : undefined;
}

/** Lists whose server method doesn't understand `__whereOR`. */
const LISTS_WITHOUT_OR = ['sis9150i'];
/** How many rows are asked for by a part of their code. */
const MAX_FOUND = 10;

/** Fields with codes. All others have names, which several records can share: two customers' addresses called "Depo". */
const CODE_FIELD = /kod|numara|no$/;

/** Returns the rows with this code. Capitals and the dots of "i" count only if both spellings exist. */
function rowsWithCode(rows: readonly Row[], field: string, code: string): Row[] {
  const same = rows.filter(row => isSameCode(row[field], code));
  const identical = same.filter(row => String(row[field]).trim() === code);
  return identical.length ? identical : same;
}

/**
 * Fetches the rows that a typed code can mean; the user chooses if there are several. A record with exactly this code
 * comes alone. If it can't be chosen, because it is passive for example, the only other row that contains the code
 * doesn't stand in for it: `[]`. Returns the call's outcome, also if it failed, of which the user has been told.
 * Undefined if the list is unknown or doesn't load, or if he has stopped waiting.
 */
export async function fetchByTypedCode(
  target: LookupTarget,
  code: string,
): Promise<CallOutcome<Row[]> | undefined> {
  const source = await loadListSource(target.targetscreenid);
  const { targetresultkey: field } = target;
  const selectable = [...(target.filter ?? []), ...(source?.typedCodeFilters?.() ?? [])];
  // To the server "nihai" is "NİHAİ", and no part of "NIHAI".
  const spellings = [...new Set([code, code.toUpperCase(), turkishToUpperCase(code)])];
  const params = LISTS_WITHOUT_OR.includes(target.targetscreenid.toLowerCase())
    ? { __where: [{ AND: [{ AND: [[field, code]] }] }] }
    : { __whereOR: [{ OR: spellings.map(spelling => ({ AND: [[field, spelling]] })) }] };
  const found = await fetchRows(target, selectable, params, MAX_FOUND);
  const rows = rowsOf(found);
  if (found?.state !== 'done' || !rows) return found;
  const answer = (result: Row[]) => ({ ...found, reply: { ...found.reply, result } });

  const exact = rowsWithCode(rows, field, code);
  const hasMore = rows.length >= MAX_FOUND;
  if (!hasMore && exact.length) return answer(exact);
  if (!hasMore && (rows.length !== 1 || !CODE_FIELD.test(field))) return found;
  // Asks for a record beyond those ten, or for one that can't be chosen.
  const hasCode: ListFilterEntry = { field, operator: 'IN', value: spellings.join(',') };
  const second = await fetchRows(target, hasMore ? [...selectable, hasCode] : [hasCode], {}, MAX_FOUND);
  const others = rowsOf(second);
  if (!others) return second;
  const same = rowsWithCode(others, field, code);
  if (!same.length) return found;
  return answer(hasMore ? same : []);
}

/** Rows fetched by their key, so that a field isn't empty for a moment each time it comes into view. */
const rowCache = new Map<string, Row>();
const MAX_CACHED_ROWS = 300;
const cacheKeyOf = (target: LookupTarget, key: Key): string =>
  [loginAndPeriodId(), screenCodeOf(target.targetscreenid), keyText(key)].join('/');
/** Returns the row if it was fetched by its key before. */
export const findCachedRow = (target: LookupTarget, key: Key): Row | undefined =>
  rowCache.get(cacheKeyOf(target, key));

/**
 * Fetches the row with this key from the target's list, even if it was fetched before, and keeps it in memory for
 * `findCachedRow`. Undefined if there is none, or without an answer, of which the user has been told.
 */
export async function fetchByKey(target: LookupTarget, key: Key): Promise<Row | undefined> {
  const name = cacheKeyOf(target, key);
  // The user list returns all users whatever is asked, so the row is found by its key below.
  const limit = screenCodeOf(target.targetscreenid) === 'Sis3100' ? 500 : 10;
  const rows = rowsOf(await fetchRows(target, [], { __where: [['_key', '=', key]] }, limit));
  const row = rows?.find(row => sameKey(row._key, key));
  if (rowCache.size > MAX_CACHED_ROWS) rowCache.clear();
  if (row) rowCache.set(name, row);
  return row;
}

/** Tells the user why nothing can be saved: a typed code isn't a record. */
export const UNRESOLVED_CODE =
  'Yazdığınız kod bir kayda dönüşmedi. Tekrar arayın, listeden seçin ya da alanı temizleyin.';

/** The lookups that a save waits for, and when each was begun. */
const runningLookups = new Map<Promise<unknown>, number>();
/** How many lookups are running. */
export const runningLookupCount = new Observable(0);

/**
 * Makes saves wait for this lookup until it ends, successful or not. Returns the same promise at once. What the user
 * does after `since`, by default now, waits for it, too; with Infinity only saves do.
 */
export function trackLookup<T>(lookup: Promise<T>, since = nextTimestamp()): Promise<T> {
  const count = () => runningLookupCount.set(runningLookups.size);
  runningLookups.set(lookup, since);
  count();
  const end = () => {
    runningLookups.delete(lookup);
    count();
  };
  lookup.then(end, end);
  return lookup;
}

/** Returns the running lookups that were begun before this time. */
export const lookupsBefore = (time: number): Promise<unknown>[] =>
  [...runningLookups].flatMap(([search, since]) => (since < time ? search : []));

/** Waits until the lookups that are running now have ended, whether they found a record or not. */
export const waitForRunningLookups = (): Promise<unknown> =>
  Promise.allSettled(lookupsBefore(Number.POSITIVE_INFINITY));

/** Functions that repeat the lookups of typed codes that got no answer. */
export const unansweredLookups = new Set<() => Promise<unknown>>();

/** Repeats the lookups that got no answer, then waits until none is running. */
export async function finishLookups(): Promise<void> {
  for (const retry of unansweredLookups) void trackLookup(retry());
  while (runningLookups.size) await Promise.allSettled(runningLookups.keys());
}
