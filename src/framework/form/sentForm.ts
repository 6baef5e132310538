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

/** What a save does to the lines of one tab. */
interface SentLines {
  added: Values[];
  /** Of each changed line the new values, the same values before, and what changes in the lines within it. */
  changed: { values: Values; base?: Values; inner?: Record<string, SentLines> }[];
  removed: unknown[];
  /** Keys of the lines that were stored before. */
  known: string[];
}

/** What was sent to save a form. Stored until the server has confirmed it, so that it can be looked for. */
export interface SentForm extends PendingRequest {
  /** Of a new record all values, of a stored one the changed ones. */
  body: Values;
  /** Of a new record: fields in which the server may have put another number. */
  numbers?: string[];
  /** Of a new record: names of amounts that the user has typed or caused. */
  amounts?: string[];
  /** Of a change: the same values before it. */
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
 * Returns which lines of a tab a save adds, changes and removes, to find out later whether it has arrived. Sends
 * nothing.
 * @param sentLines the lines as they are sent, because some amounts are only computed then
 * @param linesBefore the lines as they were read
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
      // Leaves out values that equal the stored ones: they can't show whether this save has arrived.
      const names = groups.flat().filter(name => !before || !isSameValue(now[name], before[name]));
      const describeInner = (lines: DraftLines, linesField: string) =>
        describeSentLines(lines, went?.[linesField], before?.[linesField]);
      const within = inner && mapTabs(inner, describeInner);
      if (!names.length && !Object.values(within ?? {}).some(hasChanges)) return [];
      return [{ values: pick(now, ['_key', ...names]), base: before && pick(before, names), inner: within }];
    }),
    removed,
    known: linesBefore.map(line => keyText(line._key)),
  };
}

/**
 * Returns what the caller notes on the device before a save is sent, to find it on the server if the answer is lost:
 * all values of a new record or copy, of a stored one only what the save changes. Sends and stores nothing.
 */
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

/** Whether the user has changed nothing since the form was sent. */
export function isUnchangedSinceSent(
  form: FormModel,
  { at, until, amounts, ...sent }: Partial<SentForm>,
): boolean {
  const { amounts: _, ...now } = createSentForm(form, createRequestBody(form));
  return toJson(sent) === toJson(now);
}

/** Returns those of the stored lines that this save has added. */
const findAddedLines = (storedLines: readonly Row[], { added, known }: SentLines): Row[] =>
  storedLines.filter(line => !known.includes(keyText(line._key)) && added.some(one => isMatch(one, line)));

/**
 * Returns true or false for each thing that a save was to do to the lines of a tab, true if the stored lines show it:
 * one for all added lines together, one for each changed line, one for each removed one. [] if it was to do nothing.
 */
const findArrivedParts = (storedLines: readonly Row[] = [], sentLines: SentLines): boolean[] => [
  ...(sentLines.added.length
    ? [findAddedLines(storedLines, sentLines).length >= sentLines.added.length]
    : []),
  ...sentLines.changed.map(({ values, base, inner = {} }) => {
    const stored = findLine(storedLines, values._key);
    return (
      !!stored &&
      Object.keys(values).every(name => isChangedTo(values[name], stored[name], base?.[name])) &&
      Object.entries(inner).every(([linesField, lines]) =>
        findArrivedParts(stored[linesField], lines).every(Boolean),
      )
    );
  }),
  ...sentLines.removed.map(key => !findLine(storedLines, key)),
];

/**
 * Looks in a stored record for the changes of a save that got no answer. If all are there, `matches` has the record,
 * and after it lines that were stored twice. If only some are, `candidates` has it, because a colleague may have
 * changed the rest since. If none is, `matches` is empty: the save hasn't arrived.
 */
function findSentChange(stored: Values, { body, base, lines = {} }: SentForm): SearchResult {
  const names = Object.keys(body);
  const parts = [
    ...names.filter(name => name in stored).map(name => isChangedTo(body[name], stored[name], base?.[name])),
    ...Object.entries(lines).flatMap(([linesField, of]) => findArrivedParts(stored[linesField], of)),
  ];
  if (names.length && !parts.length) return ONLY_USER_KNOWS;
  // Lines that were sent once and stored twice.
  const more = Object.entries(lines).flatMap(([linesField, of]) =>
    findAddedLines(stored[linesField] ?? [], of).slice(of.added.length),
  );
  if (parts.every(Boolean)) return { matches: [stored, ...more] };
  return parts.some(Boolean) ? { matches: [], candidates: [stored] } : { matches: [] };
}

/** Whether the save adds any lines, also within other lines. */
const addsLines = ({ added, changed }: SentLines): boolean =>
  added.length > 0 || changed.some(({ inner = {} }) => Object.values(inner).some(addsLines));

/**
 * Whether sending this once more would do it twice. That is so for new records, new lines, and fields that only give
 * the server an order.
 */
export const isStoredTwiceIfResent = ({ body, base, lines }: SentForm): boolean =>
  !lines ||
  Object.values(lines).some(addsLines) ||
  Object.keys(body).some(name => base?.[name] === undefined);

/**
 * Returns the draft's lines as changes of the lines that an earlier save has stored, so that they aren't added again:
 * each new line gets the key of the stored one that fits it. Stored lines that the user has removed since are noted as
 * removed.
 * @param sentNewLines the lines that a new record was sent with; all others are a colleague's
 */
function matchStoredLines(
  kept: DraftLines,
  stored: readonly Row[],
  isLocked: (line: Row) => boolean = () => false,
  sent?: SentLines,
  sentNewLines?: readonly Row[],
): DraftLines {
  const unmatched = sent ? findAddedLines(stored, sent) : [...stored];
  /** Does the same for the lines within a line. */
  const matchInnerLines = ({ inner }: DraftLine, one: Row, of?: Record<string, SentLines>) =>
    inner &&
    mapTabs(inner, (lines, linesField) =>
      matchStoredLines(lines, one[linesField] ?? [], undefined, of?.[linesField]),
    );
  /** Gives each new line the key of the first unmatched stored line that fits it. */
  const matchNewLines = (list: DraftLine[], fits: (line: DraftLine, one: Row) => boolean): DraftLine[] =>
    list.map(line => {
      const at = line.state === 'new' ? unmatched.findIndex(one => fits(line, one)) : -1;
      if (at < 0) return line;
      const [one] = unmatched.splice(at, 1) as [Row];
      return {
        ...line,
        state: 'changed',
        values: { ...line.values, _key: one._key },
        // Lines within a copied line still have the source's keys, so they are matched with the stored ones.
        groups: [line.names.filter(name => !name.startsWith('m_'))],
        inner: matchInnerLines(line, one),
      };
    });
  const lines = kept.list.map(line => {
    const change = sent?.changed.find(({ values }) => sameKey(values._key, line.values._key));
    const one = change && findLine(stored, line.values._key);
    return one ? { ...line, inner: matchInnerLines(line, one, change.inner) } : line;
  });
  const same = matchNewLines(lines, ({ values }, one) => isMatch(values, one));
  const list = matchNewLines(same, (_, one) => !isLocked(one));
  const own = sentNewLines
    ? unmatched.filter(line => sentNewLines.some(one => isMatch(one, line)))
    : unmatched;
  return { list, removed: [...kept.removed, ...own.map(line => line._key)], base: [...stored] };
}

/**
 * Returns a draft with only what the user has changed since an earlier save, which turned out to be stored as `record`.
 * Put into the form of that record, the draft adds no line a second time. Stores nothing.
 */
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
  // What the earlier save has changed counts as the state before, or it would look like a colleague's change. So does
  // what a colleague has corrected in the new record, or it would be changed back.
  const { typed } = head;
  const corrected = Object.keys(typed.values).filter(name => !isMatch(pick(body, [name]), record));
  const sent = base ? body : pick(body, corrected);
  const values = { ...typed.values, ...pick(form.values, Object.keys(sent)) };
  // A stored record can have other fields than a new one. Values without a field are saved by now, so none is reported
  // as lost.
  const places = undefined;
  return { head: { ...head, places, typed: { ...typed, values, base: { ...typed.base, ...sent } } }, list };
}

/**
 * Returns "scf_marka" for an `api` with methods such as scf_marka_getir. Undefined if its methods aren't named like
 * that.
 */
export function methodStem(api: string | FormApi): string | undefined {
  if (typeof api === 'string') return api;
  const names = [api.read, api.add].filter(one => typeof one === 'string');
  return names.map(name => /^(.+)_(getir|ekle)$/.exec(name)?.[1]).find(Boolean);
}

/**
 * Searches the server for an earlier save that got no answer, without telling or asking the user. The record is in
 * `matches` if it was stored, in `candidates` if it only may be the one. Undefined if the server can't tell now, such
 * as without a connection; empty `candidates` if it never can: then only the user can tell.
 * @param isStored it is known to be stored, so only the record is looked for
 */
export async function findSent(
  call: ServerCall,
  api: string | FormApi,
  target: FormTarget,
  sent: SentForm,
  isStored?: boolean,
): Promise<SearchResult | undefined> {
  if (typeof api !== 'string' && api.findSent) return api.findSent(target, call);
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
    ? call(latest, { key: target.key }, { silent: true })
    : latest(target, call));
  const now = resultOf<Values>(read);
  if (now) return findSentChange(now, sent);
  return failedSearch(read);
}
