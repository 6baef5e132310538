import { loginAndPeriodId } from '@/core/backgroundData';
import type { ListFilterEntry } from '@/core/data';
import { hasKey, type Key, keyText, type Row, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import { loadDefinition } from '@/core/screenRegistry';
import { nextTimestamp } from '@/core/timestamp';
import { type CallOutcome, rowsOf, SHORT_TIMEOUT_MS, webservice } from '@/core/webservice';

export type { Row };

/** The list that a field points into, as field definitions name it. */
export interface LookupTarget {
  /** Screen code of the list, in any case: "scf1100". */
  targetscreenid: string;
  /** The field of its rows that is shown and searched by: "carikartkodu". */
  targetresultkey: string;
  /** Further fields, shown under the code. */
  infofields?: readonly string[];
  filter?: readonly ListFilterEntry[];
  optional_parameters?: unknown;
  /** The record keeps the code itself in place of a key. */
  codeIsKey?: boolean;
}

/** What a field keeps of the chosen row: the key, the code and the info fields. */
export type LookupResult = { _key: Key; [field: string]: any };

export const screenCodeOf = (targetscreenid: string): string =>
  targetscreenid.charAt(0).toUpperCase() + targetscreenid.slice(1).toLowerCase();

export function toLookupResult(row: Row, target: LookupTarget): LookupResult {
  const result: LookupResult = { _key: (target.codeIsKey ? row[target.targetresultkey] : row._key) ?? 0 };
  for (const name of [target.targetresultkey, ...(target.infofields ?? [])]) result[name] = row[name] ?? '';
  return result;
}

/** The record in a field's value: a whole row, or its bare key. Undefined: nothing is chosen. */
export function recordIn(value: unknown): Row | undefined {
  const one = Array.isArray(value) && value.length === 1 ? value[0] : value;
  const row = typeof one === 'object' && one !== null ? (one as Row) : { _key: one as Key };
  return hasKey(row._key) ? row : undefined;
}

/** What leaving the field means. `before` is the code that stood there when nothing was typed yet. */
export function actionOnLeaving(before: string, typed: string): 'nothing' | 'clear' | 'ask' {
  if (typed.trim() === before.trim()) return 'nothing';
  return typed.trim() === '' ? 'clear' : 'ask';
}

/** A browser brings a list's declaration when it is first asked for. Who saves meanwhile waits no longer than this. */
const DEFINITION_TIMEOUT_MS = SHORT_TIMEOUT_MS;

/** Where a target's list gets its rows, and which of them it offers. */
interface ListSource {
  method: string;
  typedCodeFilters?(): ListFilterEntry[];
}

/**
 * What stands behind a target's list, as the list declares it. Its method is "" where this build has no such list; undefined when
 * its declaration didn't come.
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

/** What ends the wait for each answer that is still to come. */
const stopWaits = new Set<() => void>();
/** Nobody waits any longer for what is being looked up: it counts as unanswered, and the next save asks anew. */
export function stopWaitingForLookups(): void {
  for (const end of stopWaits) end();
}

/**
 * What a save waits for; undefined when nobody waits for it any longer. It is no race against one promise for all: that
 * would last as long as the app, and some browsers keep every answer with it.
 */
export const answerUnlessStopped = <T>(answer: Promise<T>): Promise<T | undefined> =>
  new Promise((resolve, reject) => {
    const end = () => resolve(undefined);
    stopWaits.add(end);
    void answer.then(resolve, reject).finally(() => stopWaits.delete(end));
  });

/** Rows of the target's list. Undefined when there was no answer: that is not "none". */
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

/** Lists that understand no alternatives. */
const LISTS_WITHOUT_OR = ['sis9150i'];

/** Of what its list offers at most ten rows: enough to tell one from several. */
export async function fetchByCode(
  target: LookupTarget,
  code: string,
): Promise<CallOutcome<Row[]> | undefined> {
  const source = await loadListSource(target.targetscreenid);
  const condition = [target.targetresultkey, code];
  const params = LISTS_WITHOUT_OR.includes(target.targetscreenid.toLowerCase())
    ? { __where: [{ AND: [{ AND: [condition] }] }] }
    : { __whereOR: [{ OR: [{ AND: [condition] }] }] };
  return fetchRows(target, [...(target.filter ?? []), ...(source?.typedCodeFilters?.() ?? [])], params, 10);
}

/** What was found by its key, so that a field isn't empty for a moment each time its page comes into view. */
const rowCache = new Map<string, Row>();
const MAX_CACHED_ROWS = 300;
const cacheKeyOf = (target: LookupTarget, key: Key): string =>
  [loginAndPeriodId(), screenCodeOf(target.targetscreenid), keyText(key)].join('/');
export const findCachedRow = (target: LookupTarget, key: Key): Row | undefined =>
  rowCache.get(cacheKeyOf(target, key));

/** The user list gives all users whatever is asked, so the key decides, not the place. */
export async function fetchByKey(target: LookupTarget, key: Key): Promise<Row | undefined> {
  const name = cacheKeyOf(target, key);
  const limit = screenCodeOf(target.targetscreenid) === 'Sis3100' ? 500 : 10;
  const rows = rowsOf(await fetchRows(target, [], { __where: [['_key', '=', key]] }, limit));
  const row = rows?.find(row => sameKey(row._key, key));
  if (rowCache.size > MAX_CACHED_ROWS) rowCache.clear();
  if (row) rowCache.set(name, row);
  return row;
}

/** Why nothing is saved while a typed code stands in a field that is no record. */
export const UNRESOLVED_CODE =
  'Yazdığınız kod bir kayda dönüşmedi. Tekrar arayın, listeden seçin ya da alanı temizleyin.';

/** What a form waits for, and since when. */
const runningLookups = new Map<Promise<unknown>, number>();
/** How many typed codes are being looked up. */
export const runningLookupCount = new Observable(0);

/**
 * A search that a form must wait for before it sends what stands in its fields. `since`: what the user does later waits for the
 * record that was meant, too.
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

export const lookupsBefore = (time: number): Promise<unknown>[] =>
  [...runningLookups].flatMap(([search, since]) => (since < time ? search : []));

/** Until the codes that are looked up are records, or none. */
export const waitForRunningLookups = (): Promise<unknown> =>
  Promise.allSettled(lookupsBefore(Number.POSITIVE_INFINITY));

/** Typed codes that got no answer: whoever needs their records asks once more. */
export const unansweredLookups = new Set<() => Promise<unknown>>();

/** Until every typed code has become a record, or has turned out to be none. */
export async function finishLookups(): Promise<void> {
  for (const retry of unansweredLookups) void trackLookup(retry());
  while (runningLookups.size) await Promise.allSettled(runningLookups.keys());
}
