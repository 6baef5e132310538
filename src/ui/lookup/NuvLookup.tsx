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
  fetchByKey,
  fetchByTypedCode,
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

/** A code typed into a lookup field that isn't a record yet. */
export interface PendingLookup {
  text: string;
  /** Key of the record that it was typed over. */
  over: unknown;
  /** Why no record was found for it. Undefined while it is typed or looked up. */
  problem?: string;
  /** The server didn't answer; a save looks the code up again. */
  lost?: boolean;
}

interface NuvLookupProps extends Omit<FieldProps<unknown>, 'onChange' | 'onDone'>, LookupTarget {
  /** A record with `_key`, or a bare key; nothing or a key of 0 when empty. */
  value: unknown;
  /** Gets the value and the whole row; null if the field was emptied. */
  onChange: (value: LookupResult | null, row?: Row) => void;
  onDone?: (value: LookupResult | null, row?: Row) => void;
  /** If set, there is no clear button; the user can still delete the text. */
  optional_delete?: unknown;
  /** Returns the typed code that the form has kept, because the form outlives this field. */
  pendingLookup?: () => PendingLookup | undefined;
  /** Called when the typed code changes, and with nothing when it is a record or was dropped. */
  onPendingLookupChange?: (pending?: PendingLookup) => void;
  /**
   * Called with a typed code for which no single record was found, and with nothing when that is over. The value must
   * not be used in between. Without this function, typing over a record empties the field at once.
   */
  onUnresolved?: (typed?: string) => void;
  /** The form is about to fill in a record. */
  isBeingFilled?: boolean;
  /** Returns the list's filter after the lookups that it depends on, begun before `at`, have ended. */
  resolveFilter?: (at: number) => Promise<LookupTarget['filter']>;
  order?: number;
  /** Codes are scanned into it, one after the other. */
  autoFocus?: boolean;
}

/** Lets the user select a record of another list, by typing its code or picking it in that list. */
export function NuvLookup(p: NuvLookupProps) {
  const record = useCompleteRecord(p, recordIn(p.value));
  const code = String(record?.[p.targetresultkey] ?? '');
  // The typed code. If the form sets another record meanwhile, that one is shown.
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
  /** A list only opens while the field is on the screen. */
  const isMounted = useRef(true);
  useEffect(() => {
    isMounted.current = true;
    if (!pending) latest.current.onUnresolved?.();
    else if (!pending.problem) void trackLookup(searchCode(pending.text.trim()));
    return () => {
      isMounted.current = false;
    };
  }, []);

  /** Keeps the typed code and tells the form of it; without one, there is none any more. */
  function setPending(now?: PendingLookup) {
    setDraft(now);
    latest.current.onPendingLookupChange?.(now);
  }

  /** Keeps the typed code. Empties the field if `onUnresolved` isn't given, so that nobody uses the record before. */
  function typeCode(typed: string) {
    const isDropped = record && !p.onUnresolved;
    setPending({ text: typed, over: isDropped ? undefined : record?._key });
    if (isDropped) p.onChange(null);
  }

  /** Reports the row as the new value, or null without one. */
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

  /**
   * Opens the list and reports the row that the user picks there. Undefined if he picks none, or does something else in
   * the field meanwhile.
   */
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

  /** Keeps a typed code that isn't a record, and shows why. */
  function keepAsUnresolved(typed: string, problem: string, isUnanswered = false) {
    setPending({ text: typed, over: record?._key, problem, lost: isUnanswered });
    latest.current.onUnresolved?.(typed);
  }

  /**
   * Looks the typed code up and reports its record. If there are several or none, opens the list; if that can't open
   * now or the server doesn't answer, keeps the code and shows why.
   */
  async function searchCode(typed: string, isScanned = false) {
    const thisSearch = ++latestSearch.current;
    const [source, filter] = await Promise.all([loadListSource(p.targetscreenid), currentFilter()]);
    const found = source?.method ? await fetchByTypedCode({ ...latest.current, filter }, typed) : undefined;
    const rows = rowsOf(found);
    const { pendingLookup } = latest.current;
    const isFront = !screen || navigation.currentComponentId() === screen;
    const mayOpen = isMounted.current && isFront && !hasUnfinishedText();
    // The user has typed or selected something else meanwhile.
    if (thisSearch !== latestSearch.current || (pendingLookup && pendingLookup()?.text.trim() !== typed))
      return;
    if (!latest.current.onUnresolved && recordIn(latest.current.value)) setPending();
    else if (source?.method === '') keepAsUnresolved(typed, 'Bu kod burada aranamıyor, listeden seçin.');
    else if (found?.state === 'refused') keepAsUnresolved(typed, failureReason(found));
    else if (!rows) {
      // The code stays and is looked up again later. The record before isn't what the user wants.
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
    // A product's barcode, scanned while the focus was still in this field.
    else if (isScanned && isRetailBarcode(typed) && passCodeToScreen(typed)) setPending();
    else {
      // The text may be a name. The list searches those, too.
      const hasList = navigation.isRegistered(screenCodeOf(p.targetscreenid));
      keepAsUnresolved(
        typed,
        hasList
          ? 'Bu kodda seçilebilecek kayıt yok. Adıyla aramak için büyütece dokunun.'
          : 'Kayıt bulunamadı.',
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

  /** Clears the field or looks the code up, if the user has changed the text. */
  function onLeaveField(typed: string, isScanned: boolean) {
    const next = actionOnLeaving(code, typed);
    if (next === 'nothing') setPending();
    else if (next === 'clear') clear();
    else void trackLookup(searchCode(typed.trim(), isScanned));
  }

  /** Empties the field. Answers to running lookups are ignored. */
  function clear() {
    latestSearch.current++;
    selectRow(undefined);
  }

  /** Opens the list, searched for the typed text if it isn't the code of the selected record. */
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
  // Keeps a line free for the info fields that are being fetched, so that the next field doesn't move.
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
        // Loads the list's definition while the user types.
        if (!pending) void loadListSource(p.targetscreenid);
        typeCode(typed ?? '');
      }}
      onDone={onLeaveField}
      // `onDone` isn't called without a change: the return key looks the same code up again.
      onSubmit={() => pending?.problem && void trackLookup(searchCode(pending.text.trim()))}
    />
  );
}

/**
 * Returns the record with its code and info fields. If only its key is known, fetches them, and returns the record with
 * the key alone until then, or for good if it isn't found. Undefined without a record.
 */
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
