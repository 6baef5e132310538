import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { infoPanel } from '@/core/info';
import { sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import type { FieldAction, FieldProps } from '../fields/Field';
import { NuvTextInput } from '../fields/NuvTextInput';
import {
  findByCode,
  findByKey,
  type LookupResult,
  type LookupTarget,
  methodBehind,
  onLeaving,
  type Row,
  recordIn,
  resultOf,
  screenOf,
  track,
  unanswered,
} from './lookup';

interface NuvLookupProps extends Omit<FieldProps<unknown>, 'onChange' | 'onDone'>, LookupTarget {
  /** A record with `_key`, or a bare key; nothing or a key of 0 when empty. */
  value: unknown;
  /** With the whole row that was chosen; null when the field was emptied. */
  onChange: (value: LookupResult | null, row?: Row) => void;
  onDone?: (value: LookupResult | null, row?: Row) => void;
  /** Set, there is no clear button; the text can still be emptied by hand. */
  optional_delete?: unknown;
  /** A typed code that is no record yet, because nobody answered or several fit; undefined when that is over. */
  onUnresolved?: (typed?: string) => void;
  order?: number;
  autoFocus?: boolean;
  onFocus?: () => void;
}

/** Points to a record of another list: by its typed code, or picked in that list. */
export function NuvLookup(p: NuvLookupProps) {
  const record = useComplete(p, recordIn(p.value));
  const code = String(record?.[p.targetresultkey] ?? '');
  // A value that comes from elsewhere meanwhile wins over what is being typed.
  const [draft, setDraft] = useState<{ text: string; over: unknown; problem?: string; lost?: boolean }>();
  const own = draft && sameKey(draft.over, record?._key) ? draft : undefined;
  const text = own?.text ?? code;

  const latest = useRef(p);
  useLayoutEffect(() => {
    latest.current = p;
  });
  useEffect(() => latest.current.onUnresolved?.(), []);
  /** Only the search that began last may speak. */
  const turn = useRef(0);

  function choose(row: Row | undefined) {
    const value = row ? resultOf(row, p) : null;
    setDraft(undefined);
    latest.current.onUnresolved?.();
    if (!row && !recordIn(latest.current.value)) return;
    latest.current.onChange(value, row);
    latest.current.onDone?.(value, row);
  }

  async function pick(searchTextFromLookup?: string) {
    const mine = ++turn.current;
    const screenName = screenOf(p.targetscreenid);
    const row = await navigation.open<Row>(screenName, {
      screenName,
      isLookup: true,
      pageType: 'LOOKUP',
      lookupCode: p.targetresultkey,
      listFilter: latest.current.filter ?? [],
      optional_parameters: latest.current.optional_parameters,
      searchTextFromLookup,
    });
    if (row && mine === turn.current) choose(row);
    return row;
  }

  /** What was typed is no record. It stays, to be mended, and whoever saves hears of it. */
  function keep(typed: string, problem: string, lost = false) {
    setDraft({ text: typed, over: record?._key, problem, lost });
    latest.current.onUnresolved?.(typed);
  }

  async function search(typed: string) {
    const mine = ++turn.current;
    const method = await methodBehind(p.targetscreenid);
    const rows = method ? await findByCode(latest.current, typed) : undefined;
    if (mine !== turn.current) return;
    if (method === '') keep(typed, 'Bu kod burada aranamıyor, listeden seçin.');
    else if (!rows) {
      // Nobody knows whose code it is. It stays, to be tried again: the record before it isn't what the user wants.
      keep(typed, 'Sunucuya erişilemiyor!', true);
    } else if (rows.length > 1) {
      setDraft(undefined);
      latest.current.onChange(null);
      latest.current.onUnresolved?.(typed);
      void pick(typed).then(row => {
        if (row) return;
        latest.current.onUnresolved?.();
        latest.current.onDone?.(null);
      });
    } else if (rows[0]) choose(rows[0]);
    else {
      keep(typed, 'Kayıt bulunamadı.');
      infoPanel.updatePanel('Kayıt bulunamadı.', 'Warning');
      // No code, but perhaps a name: the list searches more widely.
      if (navigation.isRegistered(screenOf(p.targetscreenid))) void pick(typed);
    }
  }

  const again = useEffectEvent(() => search(own?.text.trim() ?? ''));
  useEffect(() => {
    if (!own?.lost) return;
    const ask = () => again();
    unanswered.add(ask);
    return () => void unanswered.delete(ask);
  }, [own]);

  function leave(typed: string) {
    const next = onLeaving(code, typed);
    if (next === 'nothing') setDraft(undefined);
    else if (next === 'clear') clear();
    else void track(search(typed.trim()));
  }

  function clear() {
    turn.current++;
    choose(undefined);
  }

  function openList() {
    const typed = onLeaving(code, text) === 'ask' && text.trim();
    setDraft(undefined);
    p.onUnresolved?.();
    void pick(typed || undefined);
  }

  const label = translate._(p.label);
  const actions: FieldAction[] = [
    { icon: 'search', label: `${label}: ${translate._('Ara')}`, onPress: openList },
  ];
  if (text && !isSet(p.optional_delete))
    actions.push({
      icon: 'close',
      label: `${label}: ${translate._('Temizle')}`,
      testID: `close-button${p.testID ?? ''}`,
      onPress: clear,
    });

  const info = text && !own ? p.infofields?.map(name => record?.[name]).filter(Boolean) : [];
  return (
    <NuvTextInput
      {...p}
      upper={false}
      value={text}
      error={p.error ?? own?.problem}
      detail={info?.join('\n')}
      actions={actions}
      onChange={typed => {
        turn.current++;
        p.onUnresolved?.();
        // What the list says of itself is there by the time the code is typed.
        if (!own) void methodBehind(p.targetscreenid);
        setDraft({ text: typed ?? '', over: record?._key });
      }}
      onDone={typed => leave(typed ?? '')}
      // The field speaks only of changes: a code that nobody answered to is tried again as it stands.
      onSubmit={() => own?.problem && void track(search(own.text.trim()))}
    />
  );
}

export const isSet = (flag: unknown): boolean => flag === true || flag === 1;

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
  return missing !== undefined && sameKey(found?._key, missing) ? { ...found, ...record } : record;
}
