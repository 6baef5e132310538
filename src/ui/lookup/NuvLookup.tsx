import { useContext, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { isYes } from '@/core/flags';
import { infoPanel } from '@/core/infoPanel';
import { sameKey } from '@/core/keys';
import { navigation, ScreenIdContext } from '@/core/navigation';
import { isRetailBarcode } from '@/core/numbers';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { failureReason, rowsOf } from '@/core/webservice';
import { passCodeToScreen } from '@/ui/scanner/keyRouting';
import { useCodesForOrdinaryField } from '@/ui/scanner/useCodeField';
import { hasUnfinishedText } from '../fields/editing';
import type { FieldAction, FieldProps } from '../fields/Field';
import { NuvTextInput, type TextHandle } from '../fields/NuvTextInput';
import {
  actionOnLeaving,
  fetchByCode,
  fetchByKey,
  findCachedRow,
  type LookupResult,
  type LookupTarget,
  loadListSource,
  type Row,
  recordIn,
  screenCodeOf,
  toLookupResult,
  trackLookup,
  unansweredLookups,
} from './lookup';

/** What stands in the field and is no record yet. */
export interface PendingLookup {
  text: string;
  /** Key of the record that it was typed over. */
  over: unknown;
  /** Why it isn't one. */
  problem?: string;
  /** Nobody answered: it is asked for again. */
  lost?: boolean;
}

interface NuvLookupProps extends Omit<FieldProps<unknown>, 'onChange' | 'onDone'>, LookupTarget {
  /** A record with `_key`, or a bare key; nothing or a key of 0 when empty. */
  value: unknown;
  /** With the whole row that was chosen; null when the field was emptied. */
  onChange: (value: LookupResult | null, row?: Row) => void;
  onDone?: (value: LookupResult | null, row?: Row) => void;
  /** Set, there is no clear button; the text can still be emptied by hand. */
  optional_delete?: unknown;
  /** Whoever outlives the field keeps what is still sought in it: `sought` tells how that stands now. */
  pendingLookup?: () => PendingLookup | undefined;
  onPendingLookupChange?: (sought?: PendingLookup) => void;
  /**
   * A typed code that is no record yet, because nobody answered or several fit; undefined when that is over. Whoever
   * listens waits for it before he uses the value. For all others typing over a record takes it away at once.
   */
  onUnresolved?: (typed?: string) => void;
  /** A record is about to be filled in. */
  isBeingFilled?: boolean;
  /** What the list is narrowed to, once the fields that this depends on have the records that were typed there before `at`. */
  resolveFilter?: (at: number) => Promise<LookupTarget['filter']>;
  order?: number;
  /** Codes are scanned into it, one after the other. */
  autoFocus?: boolean;
  onFocus?: () => void;
}

/** Points to a record of another list: by its typed code, or picked in that list. */
export function NuvLookup(p: NuvLookupProps) {
  const record = useCompleteRecord(p, recordIn(p.value));
  const code = String(record?.[p.targetresultkey] ?? '');
  // A value that comes from elsewhere meanwhile wins over what is being typed.
  const [draft, setDraft] = useState(p.pendingLookup?.());
  const pending = draft && sameKey(draft.over, record?._key) ? draft : undefined;
  const text = pending?.text ?? code;

  const latest = useRef(p);
  useLayoutEffect(() => {
    latest.current = p;
  });
  /** Counts the searches: the answer to an older one is ignored. */
  const latestSearch = useRef(0);
  const screen = useContext(ScreenIdContext);
  /** Out of sight nothing is opened, nor over what its user has gone on to or is writing. */
  const isMounted = useRef(true);
  useEffect(() => {
    isMounted.current = true;
    if (!pending) latest.current.onUnresolved?.();
    else if (!pending.problem) void trackLookup(searchCode(pending.text.trim()));
    return () => {
      isMounted.current = false;
    };
  }, []);

  function setPending(now?: PendingLookup) {
    setDraft(now);
    latest.current.onPendingLookupChange?.(now);
  }

  /** Nobody goes on with the record before, while the code of another one is typed and looked up. */
  function typeCode(typed: string) {
    const isDropped = record && !p.onUnresolved;
    setPending({ text: typed, over: isDropped ? undefined : record?._key });
    if (isDropped) p.onChange(null);
  }

  /** A row that was found by its code belongs to what is sought; one from the list is the user's latest word. */
  function selectRow(row: Row | undefined, isFoundByCode = false) {
    const value = row ? toLookupResult(row, p) : null;
    if (isFoundByCode) setDraft(undefined);
    else setPending();
    latest.current.onUnresolved?.();
    if (!row && !recordIn(latest.current.value)) return;
    latest.current.onChange(value, row);
    latest.current.onDone?.(value, row);
  }

  const currentFilter = async () => {
    const { resolveFilter, filter } = latest.current;
    return resolveFilter ? resolveFilter(nextTimestamp()) : filter;
  };

  async function pickFromList(searchTextFromLookup?: string) {
    const thisSearch = ++latestSearch.current;
    const screenName = screenCodeOf(p.targetscreenid);
    const listFilter = await currentFilter();
    if (thisSearch !== latestSearch.current) return undefined;
    const row = await navigation.openScreen<Row>(screenName, {
      screenName,
      isLookup: true,
      pageType: 'LOOKUP',
      lookupCode: p.targetresultkey,
      listFilter: listFilter ?? [],
      optional_parameters: latest.current.optional_parameters,
      searchTextFromLookup,
    });
    if (row && thisSearch === latestSearch.current) selectRow(row);
    return row;
  }

  /** What was typed is no record. It stays, to be mended, and whoever saves hears of it. */
  function keepAsUnresolved(typed: string, problem: string, isUnanswered = false) {
    setPending({ text: typed, over: record?._key, problem, lost: isUnanswered });
    latest.current.onUnresolved?.(typed);
  }

  async function searchCode(typed: string, isScanned = false) {
    const thisSearch = ++latestSearch.current;
    const [source, filter] = await Promise.all([loadListSource(p.targetscreenid), currentFilter()]);
    const found = source?.method ? await fetchByCode({ ...latest.current, filter }, typed) : undefined;
    const rows = rowsOf(found);
    const { pendingLookup } = latest.current;
    const isFront = !screen || navigation.currentComponentId() === screen;
    const mayOpen = isMounted.current && isFront && !hasUnfinishedText();
    // Something else was typed here after the field was out of sight, or chosen from elsewhere.
    if (thisSearch !== latestSearch.current || (pendingLookup && pendingLookup()?.text.trim() !== typed))
      return;
    if (!latest.current.onUnresolved && recordIn(latest.current.value)) setPending();
    else if (source?.method === '') keepAsUnresolved(typed, 'Bu kod burada aranamıyor, listeden seçin.');
    else if (found?.state === 'refused') keepAsUnresolved(typed, failureReason(found));
    else if (!rows) {
      // Nobody knows whose code it is. It stays, to be tried again: the record before it isn't what the user wants.
      keepAsUnresolved(typed, 'Sunucuya erişilemiyor!', true);
    } else if (rows.length > 1 && !mayOpen) keepAsUnresolved(typed, 'Birden çok kayıt bulundu.');
    else if (rows.length > 1) {
      setDraft(undefined);
      latest.current.onChange(null);
      latest.current.onUnresolved?.(typed);
      void pickFromList(typed).then(row => {
        if (row) return;
        latest.current.onUnresolved?.();
        latest.current.onDone?.(null);
      });
    } else if (rows[0]) selectRow(rows[0], true);
    // Whoever scans goods right after the customer has the focus in the next field.
    else if (isScanned && isRetailBarcode(typed) && passCodeToScreen(typed)) setPending();
    else {
      // No code, but perhaps a name: the list searches more widely.
      const hasList = navigation.isRegistered(screenCodeOf(p.targetscreenid));
      keepAsUnresolved(
        typed,
        hasList ? 'Bu kodda kayıt yok. Adıyla aramak için büyütece dokunun.' : 'Kayıt bulunamadı.',
      );
      if (mayOpen && hasList) void pickFromList(typed);
      else infoPanel.updatePanel('Kayıt bulunamadı.', 'Warning');
    }
  }

  const box = useRef<TextHandle>(null);
  useCodesForOrdinaryField(box, !!p.autoFocus, code => {
    typeCode(code);
    void trackLookup(searchCode(code));
  });

  const retry = useEffectEvent(() => searchCode(pending?.text.trim() ?? ''));
  useEffect(() => {
    if (!pending?.lost) return;
    const ask = () => retry();
    unansweredLookups.add(ask);
    return () => void unansweredLookups.delete(ask);
  }, [pending]);

  function onLeaveField(typed: string, isScanned: boolean) {
    const next = actionOnLeaving(code, typed);
    if (next === 'nothing') setPending();
    else if (next === 'clear') clear();
    else void trackLookup(searchCode(typed.trim(), isScanned));
  }

  function clear() {
    latestSearch.current++;
    selectRow(undefined);
  }

  function openList() {
    const typed = actionOnLeaving(code, text) === 'ask' && text.trim();
    if (typed) keepAsUnresolved(typed, 'Kayıt seçilmedi.', true);
    else {
      setPending();
      p.onUnresolved?.();
    }
    void pickFromList(typed || undefined);
  }

  const label = translate._(p.label);
  const actions: FieldAction[] = [
    { icon: 'search', label: `${label}: ${translate._('Ara')}`, onPress: openList, isSkippedByTab: true },
  ];
  if (text && !isYes(p.optional_delete))
    actions.push({
      icon: 'close',
      label: `${label}: ${translate._('Temizle')}`,
      testID: `close-button${p.testID ?? ''}`,
      onPress: clear,
      isSkippedByTab: true,
    });

  const info =
    text && !pending
      ? p.infofields
          ?.map(name => record?.[name])
          .filter(Boolean)
          .join('\n')
      : '';
  // The line is there before the name: nothing moves under the finger that is about to tap the next field.
  const reservesInfoLine = pending ? text && !pending.problem : p.isBeingFilled || (record && !code);
  return (
    <NuvTextInput
      {...p}
      ref={box}
      upper={false}
      value={text}
      error={p.error ?? pending?.problem}
      detail={info || (reservesInfoLine && p.infofields?.length ? ' ' : undefined)}
      actions={actions}
      onChange={typed => {
        latestSearch.current++;
        p.onUnresolved?.();
        // What the list says of itself is there by the time the code is typed.
        if (!pending) void loadListSource(p.targetscreenid);
        typeCode(typed ?? '');
      }}
      onDone={onLeaveField}
      // The field speaks only of changes: a code that nobody answered to is tried again as it stands.
      onSubmit={() => pending?.problem && void trackLookup(searchCode(pending.text.trim()))}
    />
  );
}

/** A record of which only the key is known gets its code from the list. Nothing is reported: nothing has changed. */
function useCompleteRecord(p: NuvLookupProps, record: Row | undefined): Row | undefined {
  const [found, setFound] = useState<Row>();
  const missing = record && !p.codeIsKey && record[p.targetresultkey] === undefined ? record._key : undefined;
  useEffect(() => {
    if (missing === undefined) return;
    let current = true;
    void fetchByKey(p, missing).then(row => current && setFound(row));
    return () => {
      current = false;
    };
  }, [String(missing ?? '')]);
  if (record && p.codeIsKey) return { [p.targetresultkey]: record._key, ...record };
  if (missing === undefined) return record;
  const known = sameKey(found?._key, missing) ? found : findCachedRow(p, missing);
  return { ...known, ...record };
}
