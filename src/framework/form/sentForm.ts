import { toJson } from '@/core/json';
import { hasKey, keyText, type Row, sameKey } from '@/core/keys';
import { resultOf, type ServerCall } from '@/core/webservice';
import type { DraftState } from '@/framework/drafts/draft';
import { isChangedTo, isMatch, isSameValue } from '@/framework/sending/compare';
import { failedSearch, findSentRecord, ONLY_USER_KNOWS } from '@/framework/sending/findSentRecord';
import type { PendingRequest, SearchResult } from '@/framework/sending/sendOnce';
import { createFormDraft, type FormDraft } from './formDraft';
import type { FormModel } from './formModel';
import { type DraftLine, type DraftLines, mapTabs } from './lineList';
import { createRequestBody } from './requestBody';
import type { FormApi, FormTarget, LinesTab, Values } from './types';

/** What a change did to the lines of one tab. */
interface SentLines {
  added: Values[];
  /** What was changed of each line, what it was before, and the same of its own lines. */
  changed: { values: Values; base?: Values; inner?: Record<string, SentLines> }[];
  removed: unknown[];
  /** Keys of the lines that were there before. */
  known: string[];
}

/** A form's record as it went out. */
export interface SentForm extends PendingRequest {
  /** Of a change only what it changes. */
  body: Values;
  /** Of a new record: fields that the server may have numbered anew. */
  numbers?: string[];
  /** Amounts that the user has typed, or that follow from what he has done. */
  amounts?: string[];
  /** Of a change: the same fields before it. */
  base?: Values;
  lines?: Record<string, SentLines>;
}

const pick = (from: Values, names: readonly string[]): Values =>
  Object.fromEntries(names.map(name => [name, from[name]]));

const findLine = (lines: readonly Row[] | undefined, key: unknown) =>
  lines?.find(line => hasKey(key) && sameKey(line?._key, key));

const hasChanges = ({ added, changed, removed }: SentLines): boolean =>
  added.length + changed.length + removed.length > 0;

/**
 * @param sentLines the lines as they went out: some amounts are only divided then
 * @param linesBefore those that were there before
 */
function describeSentLines(
  { list, removed }: DraftLines,
  sentLines?: Row[],
  linesBefore: Row[] = [],
  tab?: LinesTab,
): SentLines {
  const added = list.flatMap(({ state, values }) =>
    state === 'new' && !tab?.isNotSent?.(values) ? [values] : [],
  );
  const fresh = sentLines?.filter(line => !hasKey(line?._key));
  return {
    added: fresh?.length === added.length ? fresh : added,
    changed: list.flatMap(({ state, values, groups = [], inner }) => {
      if (state !== 'changed') return [];
      const [went, before] = [sentLines, linesBefore].map(lines => findLine(lines, values._key));
      const now = { ...values, ...went };
      // Those of an earlier try are sent as changes, too. What says the same as before can't tell whether this one is stored.
      const names = groups.flat().filter(name => !before || !isSameValue(now[name], before[name]));
      const inLine = (lines: DraftLines, linesField: string) =>
        describeSentLines(lines, went?.[linesField], before?.[linesField]);
      const within = inner && mapTabs(inner, inLine);
      if (!names.length && !Object.values(within ?? {}).some(hasChanges)) return [];
      return [{ values: pick(now, ['_key', ...names]), base: before && pick(before, names), inner: within }];
    }),
    removed,
    known: linesBefore.map(line => keyText(line._key)),
  };
}

export function createSentForm(form: FormModel, body: Values): Omit<SentForm, 'at'> {
  if (form.isNew || form.isCopy) return { body, numbers: form.numberFields, amounts: form.amountFields };
  const names = form.changedFieldGroups
    .flat()
    .filter(name => name in body && !isSameValue(body[name], form.baseRecord[name]));
  const lines = Object.fromEntries(
    form.linesFields.map(linesField => {
      const now = form.lineList(linesField);
      return [
        linesField,
        describeSentLines(now.toJSON(), body[linesField], form.baseRecord[linesField], now.tab),
      ];
    }),
  );
  return { body: pick(body, names), base: pick(form.baseRecord, names), lines };
}

/** Whether the form says the same as when it went out. */
export function isUnchangedSinceSent(
  form: FormModel,
  { at, until, amounts, ...sent }: Partial<SentForm>,
): boolean {
  const { amounts: _, ...now } = createSentForm(form, createRequestBody(form));
  return toJson(sent) === toJson(now);
}

/** Lines of the stored record that were added by this sending. */
const findAddedLines = (there: readonly Row[], { added, known }: SentLines): Row[] =>
  there.filter(line => !known.includes(keyText(line._key)) && added.some(one => isMatch(one, line)));

/** Of each thing that was done to the lines whether it is there. */
const findArrivedParts = (there: readonly Row[] = [], of: SentLines): boolean[] => [
  ...(of.added.length ? [findAddedLines(there, of).length >= of.added.length] : []),
  ...of.changed.map(({ values, base, inner = {} }) => {
    const stored = findLine(there, values._key);
    return (
      !!stored &&
      Object.keys(values).every(name => isChangedTo(values[name], stored[name], base?.[name])) &&
      Object.entries(inner).every(([linesField, lines]) =>
        findArrivedParts(stored[linesField], lines).every(Boolean),
      )
    );
  }),
  ...of.removed.map(key => !findLine(there, key)),
];

/**
 * Whether a change is in the stored record. If only some parts of it are, a colleague may have changed it too, and
 * the user has to tell. What the record has no field for, such as an order to make copies of it, can't be seen there.
 */
function findSentChange(now: Values, { body, base, lines = {} }: SentForm): SearchResult {
  const names = Object.keys(body);
  const parts = [
    ...names.filter(name => name in now).map(name => isChangedTo(body[name], now[name], base?.[name])),
    ...Object.entries(lines).flatMap(([linesField, of]) => findArrivedParts(now[linesField], of)),
  ];
  if (names.length && !parts.length) return ONLY_USER_KNOWS;
  // Lines that were sent once, but are there twice.
  const more = Object.entries(lines).flatMap(([linesField, of]) =>
    findAddedLines(now[linesField] ?? [], of).slice(of.added.length),
  );
  if (parts.every(Boolean)) return { matches: [now, ...more] };
  return parts.some(Boolean) ? { matches: [], candidates: [now] } : { matches: [] };
}

const addsLines = ({ added, changed }: SentLines): boolean =>
  added.length > 0 || changed.some(({ inner = {} }) => Object.values(inner).some(addsLines));

/**
 * Whether it does harm to send this twice: new records and new lines would be there twice, and so would what the
 * server does for a field that the record doesn't have.
 */
export const isStoredTwiceIfResent = ({ body, base, lines }: SentForm): boolean =>
  !lines ||
  Object.values(lines).some(addsLines) ||
  Object.keys(body).some(name => base?.[name] === undefined);

/**
 * An earlier try has stored these lines: new lines of the form become changes of the stored ones, and stored ones
 * that the user has removed since will be deleted.
 * @param went the lines that a new record was sent with: any other is a colleague's
 */
function matchStoredLines(
  kept: DraftLines,
  stored: readonly Row[],
  isFixed: (line: Row) => boolean = () => false,
  sent?: SentLines,
  went?: readonly Row[],
): DraftLines {
  const there = sent ? findAddedLines(stored, sent) : [...stored];
  const inside = ({ inner }: DraftLine, one: Row, of?: Record<string, SentLines>) =>
    inner &&
    mapTabs(inner, (lines, linesField) =>
      matchStoredLines(lines, one[linesField] ?? [], undefined, of?.[linesField]),
    );
  const take = (list: DraftLine[], fits: (line: DraftLine, one: Row) => boolean): DraftLine[] =>
    list.map(line => {
      const at = line.state === 'new' ? there.findIndex(one => fits(line, one)) : -1;
      if (at < 0) return line;
      const [one] = there.splice(at, 1) as [Row];
      return {
        ...line,
        state: 'changed',
        values: { ...line.values, _key: one._key },
        // Lines within a copied line carry the keys of its source: those that were stored with it count.
        groups: [line.names.filter(name => !name.startsWith('m_'))],
        inner: inside(line, one),
      };
    });
  const lines = kept.list.map(line => {
    const change = sent?.changed.find(({ values }) => sameKey(values._key, line.values._key));
    const one = change && findLine(stored, line.values._key);
    return one ? { ...line, inner: inside(line, one, change.inner) } : line;
  });
  const same = take(lines, ({ values }, one) => isMatch(values, one));
  const list = take(same, (_, one) => !isFixed(one));
  const own = went ? there.filter(line => went.some(one => isMatch(one, line))) : there;
  return { list, removed: [...kept.removed, ...own.map(line => line._key)], base: [...stored] };
}

/** What stands in the form now, as changes to the record that an earlier try has made. */
export function createDraftOfLaterChanges(
  form: FormModel,
  record: Values,
  { body, base, lines }: SentForm,
): Required<DraftState<FormDraft>> {
  const { head, list } = createFormDraft(form, undefined, (linesField, kept) =>
    matchStoredLines(
      kept,
      record[linesField] ?? [],
      line => !!form.linesTab(linesField)?.isLocked?.(line, form),
      lines?.[linesField],
      base ? undefined : body[linesField],
    ),
  );
  // The earlier try's own changes count as the state before: else they would look like a colleague's. So does what a colleague
  // has corrected of a new record: else it would be changed back.
  const { typed } = head;
  const corrected = Object.keys(typed.values).filter(name => !isMatch(pick(body, [name]), record));
  const sent = base ? body : pick(body, corrected);
  const values = { ...typed.values, ...pick(form.values, Object.keys(sent)) };
  // A stored record can have other fields than a new one: what isn't among them is stored by now.
  const places = undefined;
  return { head: { ...head, places, typed: { ...typed, values, base: { ...typed.base, ...sent } } }, list };
}

/** The stem of a form's calls: by it the server also lists its records, and reads them. */
export function methodStem(api: string | FormApi): string | undefined {
  if (typeof api === 'string') return api;
  const names = [api.read, api.add].filter(one => typeof one === 'string');
  return names.map(name => /^(.+)_(getir|ekle)$/.exec(name)?.[1]).find(Boolean);
}

/** Finds again what a form has sent. Where the server has no way to, only the user can tell. */
export async function findSent(
  call: ServerCall,
  api: string | FormApi,
  opening: FormTarget,
  sent: SentForm,
  isStored?: boolean,
): Promise<SearchResult | undefined> {
  if (typeof api !== 'string' && api.findSent) return api.findSent(opening, call);
  const stem = methodStem(api);
  const readMethod = stem && `${stem}_getir`;
  const latest = (typeof api !== 'string' && api.readLatest) || readMethod;
  if (readMethod && !sent.base) {
    const table = {
      listMethod: `${stem}_listele`,
      read: readMethod,
      serverFilled: sent.numbers,
      amountFields: sent.amounts,
    };
    return findSentRecord(call, table, sent, isStored);
  }
  if (!latest || !sent.base) return ONLY_USER_KNOWS;
  const read = await (typeof latest === 'string'
    ? call(latest, { key: opening.key }, { silent: true })
    : latest(opening, call));
  const now = resultOf<Values>(read);
  if (now) return findSentChange(now, sent);
  return failedSearch(read);
}
