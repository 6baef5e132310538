import { useContext, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { isYes } from '@/core/flags';
import { infoPanel } from '@/core/infoPanel';
import { sameKey } from '@/core/keys';
import { navigation, ScreenIdContext } from '@/core/navigation';
import { isRetailBarcode } from '@/core/numbers';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { failureReason, rowsOf } from '@/core/webservice';
import { isHalfWritten } from '../fields/editing';
import type { FieldAction, FieldProps } from '../fields/Field';
import { NuvTextInput, type TextHandle } from '../fields/NuvTextInput';
import { passCode } from '../scanner/hearing';
import { useStrayKeys } from '../scanner/useScanner';
import {
  findByCode,
  findByKey,
  type LookupResult,
  type LookupTarget,
  metBefore,
  onLeaving,
  type Row,
  recordIn,
  resultOf,
  screenOf,
  sourceBehind,
  track,
  unanswered,
} from './lookup';

/** What stands in the field and is no record yet. */
export interface Sought {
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
  sought?: () => Sought | undefined;
  onSeek?: (sought?: Sought) => void;
  /**
   * A typed code that is no record yet, because nobody answered or several fit; undefined when that is over. Whoever
   * listens waits for it before he uses the value. For all others typing over a record takes it away at once.
   */
  onUnresolved?: (typed?: string) => void;
  /** A record is about to be filled in. */
  isComing?: boolean;
  /** What the list is narrowed to, once the fields that this depends on have the records that were typed there before `at`. */
  narrowed?: (at: number) => Promise<LookupTarget['filter']>;
  order?: number;
  /** Codes are scanned into it, one after the other. */
  autoFocus?: boolean;
  onFocus?: () => void;
}

/** Points to a record of another list: by its typed code, or picked in that list. */
export function NuvLookup(p: NuvLookupProps) {
  const record = useComplete(p, recordIn(p.value));
  const code = String(record?.[p.targetresultkey] ?? '');
  // A value that comes from elsewhere meanwhile wins over what is being typed.
  const [draft, setDraft] = useState(p.sought?.());
  const own = draft && sameKey(draft.over, record?._key) ? draft : undefined;
  const text = own?.text ?? code;

  const latest = useRef(p);
  useLayoutEffect(() => {
    latest.current = p;
  });
  /** Counts the searches: the answer to an older one is ignored. */
  const newest = useRef(0);
  const screen = useContext(ScreenIdContext);
  /** Out of sight nothing is opened, nor over what its user has gone on to or is writing. */
  const isSeen = useRef(true);
  useEffect(() => {
    isSeen.current = true;
    if (!own) latest.current.onUnresolved?.();
    else if (!own.problem) void track(search(own.text.trim()));
    return () => {
      isSeen.current = false;
    };
  }, []);

  function change(now?: Sought) {
    setDraft(now);
    latest.current.onSeek?.(now);
  }

  /** Nobody goes on with the record before, while the code of another one is typed and looked up. */
  function type(typed: string) {
    const isDropped = record && !p.onUnresolved;
    change({ text: typed, over: isDropped ? undefined : record?._key });
    if (isDropped) p.onChange(null);
  }

  /** A row that was found by its code belongs to what is sought; one from the list is the user's latest word. */
  function choose(row: Row | undefined, isFound = false) {
    const value = row ? resultOf(row, p) : null;
    if (isFound) setDraft(undefined);
    else change();
    latest.current.onUnresolved?.();
    if (!row && !recordIn(latest.current.value)) return;
    latest.current.onChange(value, row);
    latest.current.onDone?.(value, row);
  }

  const narrow = async () => {
    const { narrowed, filter } = latest.current;
    return narrowed ? narrowed(nextTimestamp()) : filter;
  };

  async function pick(searchTextFromLookup?: string) {
    const mine = ++newest.current;
    const screenName = screenOf(p.targetscreenid);
    const listFilter = await narrow();
    if (mine !== newest.current) return undefined;
    const row = await navigation.openScreen<Row>(screenName, {
      screenName,
      isLookup: true,
      pageType: 'LOOKUP',
      lookupCode: p.targetresultkey,
      listFilter: listFilter ?? [],
      optional_parameters: latest.current.optional_parameters,
      searchTextFromLookup,
    });
    if (row && mine === newest.current) choose(row);
    return row;
  }

  /** What was typed is no record. It stays, to be mended, and whoever saves hears of it. */
  function keep(typed: string, problem: string, lost = false) {
    change({ text: typed, over: record?._key, problem, lost });
    latest.current.onUnresolved?.(typed);
  }

  async function search(typed: string, isScanned = false) {
    const mine = ++newest.current;
    const [source, filter] = await Promise.all([sourceBehind(p.targetscreenid), narrow()]);
    const found = source?.method ? await findByCode({ ...latest.current, filter }, typed) : undefined;
    const rows = rowsOf(found);
    const { sought } = latest.current;
    const isFront = !screen || navigation.currentComponentId() === screen;
    const mayOpen = isSeen.current && isFront && !isHalfWritten();
    // Something else was typed here after the field was out of sight, or chosen from elsewhere.
    if (mine !== newest.current || (sought && sought()?.text.trim() !== typed)) return;
    if (!latest.current.onUnresolved && recordIn(latest.current.value)) change();
    else if (source?.method === '') keep(typed, 'Bu kod burada aranamıyor, listeden seçin.');
    else if (found?.state === 'refused') keep(typed, failureReason(found));
    else if (!rows) {
      // Nobody knows whose code it is. It stays, to be tried again: the record before it isn't what the user wants.
      keep(typed, 'Sunucuya erişilemiyor!', true);
    } else if (rows.length > 1 && !mayOpen) keep(typed, 'Birden çok kayıt bulundu.');
    else if (rows.length > 1) {
      setDraft(undefined);
      latest.current.onChange(null);
      latest.current.onUnresolved?.(typed);
      void pick(typed).then(row => {
        if (row) return;
        latest.current.onUnresolved?.();
        latest.current.onDone?.(null);
      });
    } else if (rows[0]) choose(rows[0], true);
    // Whoever scans goods right after the customer has the focus in the next field.
    else if (isScanned && isRetailBarcode(typed) && passCode(typed)) change();
    else {
      // No code, but perhaps a name: the list searches more widely.
      const hasList = navigation.isRegistered(screenOf(p.targetscreenid));
      keep(typed, hasList ? 'Bu kodda kayıt yok. Adıyla aramak için büyütece dokunun.' : 'Kayıt bulunamadı.');
      if (mayOpen && hasList) void pick(typed);
      else infoPanel.updatePanel('Kayıt bulunamadı.', 'Warning');
    }
  }

  const box = useRef<TextHandle>(null);
  useStrayKeys(box, !!p.autoFocus, code => {
    type(code);
    void track(search(code));
  });

  const again = useEffectEvent(() => search(own?.text.trim() ?? ''));
  useEffect(() => {
    if (!own?.lost) return;
    const ask = () => again();
    unanswered.add(ask);
    return () => void unanswered.delete(ask);
  }, [own]);

  function leave(typed: string, isScanned: boolean) {
    const next = onLeaving(code, typed);
    if (next === 'nothing') change();
    else if (next === 'clear') clear();
    else void track(search(typed.trim(), isScanned));
  }

  function clear() {
    newest.current++;
    choose(undefined);
  }

  function openList() {
    const typed = onLeaving(code, text) === 'ask' && text.trim();
    if (typed) keep(typed, 'Kayıt seçilmedi.', true);
    else {
      change();
      p.onUnresolved?.();
    }
    void pick(typed || undefined);
  }

  const label = translate._(p.label);
  const actions: FieldAction[] = [
    { icon: 'search', label: `${label}: ${translate._('Ara')}`, onPress: openList, hasShortcut: true },
  ];
  if (text && !isYes(p.optional_delete))
    actions.push({
      icon: 'close',
      label: `${label}: ${translate._('Temizle')}`,
      testID: `close-button${p.testID ?? ''}`,
      onPress: clear,
      hasShortcut: true,
    });

  const info =
    text && !own
      ? p.infofields
          ?.map(name => record?.[name])
          .filter(Boolean)
          .join('\n')
      : '';
  // The line is there before the name: nothing moves under the finger that is about to tap the next field.
  const isNamedSoon = own ? text && !own.problem : p.isComing || (record && !code);
  return (
    <NuvTextInput
      {...p}
      ref={box}
      upper={false}
      value={text}
      error={p.error ?? own?.problem}
      detail={info || (isNamedSoon && p.infofields?.length ? ' ' : undefined)}
      actions={actions}
      onChange={typed => {
        newest.current++;
        p.onUnresolved?.();
        // What the list says of itself is there by the time the code is typed.
        if (!own) void sourceBehind(p.targetscreenid);
        type(typed ?? '');
      }}
      onDone={leave}
      // The field speaks only of changes: a code that nobody answered to is tried again as it stands.
      onSubmit={() => own?.problem && void track(search(own.text.trim()))}
    />
  );
}

/** A record of which only the key is known gets its code from the list. Nothing is reported: nothing has changed. */
function useComplete(p: NuvLookupProps, record: Row | undefined): Row | undefined {
  const [found, setFound] = useState<Row>();
  const missing = record && !p.codeIsKey && record[p.targetresultkey] === undefined ? record._key : undefined;
  useEffect(() => {
    if (missing === undefined) return;
    let current = true;
    void findByKey(p, missing).then(row => current && setFound(row));
    return () => {
      current = false;
    };
  }, [String(missing ?? '')]);
  if (record && p.codeIsKey) return { [p.targetresultkey]: record._key, ...record };
  if (missing === undefined) return record;
  const known = sameKey(found?._key, missing) ? found : metBefore(p, missing);
  return { ...known, ...record };
}
