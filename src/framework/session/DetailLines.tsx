/*
 * Shows the serials, lots or variants of one line of an open record and sends changes and
 * deletions of them to the server. The three lists share one hook, which reads the rows from the
 * session and passes each change to `open.edit.detail`. Nothing here writes to the rows: after an
 * answer the form is touched unless the change was refused, and the record is shown again. What is
 * typed or still under way is held in the input parts at the bottom, on top of the session's
 * value.
 */
import { useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { Big, toBig } from '@/core/numbers';
import { translate } from '@/core/translate';
import { outside } from '@/framework/io';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvNumberInput } from '@/ui/fields/NuvTextInput';
import { chooseEntry } from '../list/menu';
import type { LineId, Row } from './editingSession';
import type { OpenItem } from './openItem';
import { type OpenRecord, sayRefusal } from './road';
import { useSession } from './useSession';

interface Props {
  document: OpenRecord;
  id: LineId;
  open: OpenItem;
}

/**
 * Goes to the server as `detay_tipi`. Serials and lots are both 'detay_seri' and come from the
 * same rows; they differ only in how they are drawn.
 */
type Kind = 'detay_seri' | 'detay_varyant';

/**
 * A parameter of '0' stays 0, since `??` falls back to two decimals only for null or undefined.
 */
const decimalsOf = (what: 'miktar' | 'listepara') =>
  Number(outside.session().par(`sis.ondalik.${what}`) ?? 2);

/** Changes and deletions of a line's details; the server's answer is what is shown. */
function useDetails({ document, id, open }: Props, kind: Kind) {
  const { session, road } = document;
  // A line that is not found gives an empty list instead of an exception.
  const line = useSession(session).lineOf(id) ?? {};
  const rows: Row[] = (kind === 'detay_varyant' ? line.m_varyantlar : line.m_seriler) ?? [];
  const locked = open.form.viewOnly.get();

  // The order counts: a refusal is told first, then the form is touched for any state but
  // 'refused'. `show` runs after a refusal too.
  async function send(islem_tipi: string, detay_index: unknown, detay_value: unknown) {
    const outcome = await open.edit.detail({ islem_tipi, detay_index, detay_value, detay_tipi: kind });
    sayRefusal(road.io, outcome);
    if (outcome.state !== 'refused') open.form.touch();
    open.show();
  }
  return {
    rows,
    locked,
    decimals: decimalsOf('miktar'),
    // Both kinds are addressed by `_key`, but a serial or lot also carries its position inside the
    // value. Setting the third lot to 5 sends its `_key` with { miktar: '5', detay_index: 2 }.
    change: (row: Row, at: number, value: Row) =>
      send('update_line', row._key, kind === 'detay_seri' ? { ...value, detay_index: at } : value),
    // Deleting addresses a serial or lot by position and a variant by `_key`. So `at` has to be
    // the index in `rows` as the session gives them; sorting or filtering before drawing would
    // send another position.
    menu: async (row: Row, at: number) => {
      if (locked) return;
      const entry = await chooseEntry('İşlem Seçiniz', [{ key: 'delete', text: 'Sil' }]);
      if (entry) await send('delete_line', kind === 'detay_seri' ? at : row._key, '');
    },
  };
}

/**
 * The number in the linked record goes before the row's own. Without either, the result is '',
 * which lets `detailName` go on to the variant's name.
 */
const numberOf = (row: Row): string => row._key_scf_serilot?.numarasi ?? row.numarasi ?? '';

/**
 * The titles serve as React keys too, so the two must differ.
 */
const Head = ({ texts }: { texts: [string, string] }) => (
  <View style={styles.head}>
    {texts.map(text => (
      <Text key={text} style={styles.headText}>
        {translate._(text)}
      </Text>
    ))}
  </View>
);

/**
 * The quantity is cut to a whole number, so '1.9' would show as 1. The position is enough as key
 * because these rows hold no state.
 */
export function SerialLines(p: Props) {
  const { rows, menu } = useDetails(p, 'detay_seri');
  return (
    <ScrollView style={styles.list}>
      <Head texts={['Miktar', 'Seri Numarası']} />
      {rows.map((row, at) => (
        <Pressable key={at} role="button" onPress={() => void menu(row, at)} style={styles.row}>
          <Text style={styles.text}>{toBig(row.miktar)?.round(0, 0).toFixed()}</Text>
          <Text style={styles.text}>{numberOf(row)}</Text>
        </Pressable>
      ))}
    </ScrollView>
  );
}

/**
 * Each row holds a draft and a sent value, so it is keyed by `_key`: after a deletion these stay
 * with their lot instead of moving to the next one.
 */
export function LotLines(p: Props) {
  const { rows, locked, decimals, change, menu } = useDetails(p, 'detay_seri');
  return (
    <ScrollView style={styles.list} keyboardShouldPersistTaps="handled">
      <Head texts={['Miktar', 'Lot Numarası']} />
      {rows.map((row, at) => (
        <View key={String(row._key ?? at)} style={styles.row}>
          <Stepper
            label={`${translate._('Miktar')} ${numberOf(row)}`}
            value={row.miktar}
            decimals={decimals}
            locked={locked}
            onDone={miktar => change(row, at, { miktar })}
          />
          <Pressable role="button" onPress={() => void menu(row, at)} style={styles.name}>
            <Text style={styles.text}>{numberOf(row)}</Text>
          </Pressable>
        </View>
      ))}
    </ScrollView>
  );
}

/** "XL-Kırmızı": the values of the variant's properties. */
const variantName = (row: Row): string =>
  [1, 2, 3, 4, 5, 6, 7, 8, 9]
    .map(n => row[`_key_scf_stokkart_ozellik${n}`]?.aciklama ?? row[`vdegeriuzunack${n}`])
    .filter(Boolean)
    .join('-');

/** What a serial, a lot or a variant is called. */
export const detailName = (row: Row): string => numberOf(row) || variantName(row);

/** `prices`: what they are to a user who may not change them, or not even see them. */
export function VariantLines({ prices, ...p }: Props & { prices?: 'locked' | 'hidden' }) {
  // 'hidden' drops the price field and its word in the heading; 'locked' only makes the price
  // read-only, and the quantity can still be changed. Prices use `Typed` directly, so they have no
  // buttons for one more or less.
  const { rows, locked, decimals, change, menu } = useDetails(p, 'detay_varyant');
  return (
    <ScrollView style={styles.list} keyboardShouldPersistTaps="handled">
      <Head texts={['Varyant', prices === 'hidden' ? 'Adet' : 'Adet / Fiyat']} />
      {rows.map((row, at) => {
        const name = variantName(row);
        return (
          <View key={String(row._key ?? at)} style={styles.row}>
            <Pressable role="button" onPress={() => void menu(row, at)} style={styles.name}>
              <Text style={styles.text}>{name}</Text>
            </Pressable>
            <View style={styles.values}>
              <Stepper
                label={`${translate._('Miktar')} ${name}`}
                value={row.miktar}
                decimals={decimals}
                locked={locked}
                onDone={miktar => change(row, at, { miktar })}
              />
              {prices === 'hidden' ? null : (
                <Typed
                  price
                  label={`${translate._('Birim Fiyat')} ${name}`}
                  value={row.birimfiyati}
                  // Who counts whole pieces sells them for 49,90 all the same.
                  decimals={decimalsOf('listepara')}
                  locked={locked || prices === 'locked'}
                  onDone={birimfiyati => change(row, at, { birimfiyati })}
                />
              )}
            </View>
          </View>
        );
      })}
    </ScrollView>
  );
}

interface ValueProps {
  label: string;
  value: unknown;
  decimals: number;
  locked: boolean;
  /** Else a quantity. */
  price?: boolean;
  /** Is over when the server has answered. */
  onDone: (value: string) => Promise<void>;
}

/** What is typed until it is sent; then, whatever came of it, what the server says. An empty field sends nothing. */
function Typed({ label, value, decimals, locked, price, onDone }: ValueProps) {
  // Undefined means that nobody is typing. Null counts as a draft, hence the comparison with
  // undefined: `??` would bring the old value back into a field just emptied.
  const [draft, setDraft] = useState<string | null>();
  const Input = price ? NuvNumberInput : NuvQuantityInput;
  return (
    <Input
      label={label}
      hideLabel
      decimals={decimals}
      readonly={locked}
      value={draft === undefined ? String(value ?? '') : draft}
      onChange={setDraft}
      onDone={typed => {
        // Under a `Stepper` the field does not jump back here, because `send` sets the sent value
        // in the same event.
        setDraft(undefined);
        // '0' is a non-empty string and is sent.
        if (typed) void onDone(typed);
      }}
      style={styles.input}
    />
  );
}

/**
 * Puts the buttons and the typed value through one `send`, so both count from the same number.
 * Three quick taps on a quantity of 1 send 2, 3 and 4, though the session still says 1.
 */
function Stepper({ onDone, ...p }: ValueProps) {
  /** What was sent last, until its answer is there: the next tap counts from that. */
  const [sent, setSent] = useState<{ value: string }>();
  const value = sent?.value ?? p.value;
  async function send(next: string) {
    // A new object for each call, compared by identity: if 2 and then 3 are sent, the answer to 2
    // leaves 3 on show, and only the answer to 3 gives way to the session's value. Comparing
    // strings would mix up two calls with equal values.
    const mine = { value: next };
    setSent(mine);
    await onDone(next);
    setSent(now => (now === mine ? undefined : now));
  }
  // Counts from zero if the value is no number, and stops at zero: 0.5 less one is −0.5, so '0' is
  // sent.
  const step = (by: number) => {
    const next = (toBig(value) ?? new Big(0)).plus(by);
    void send(next.lt(0) ? '0' : next.toFixed());
  };
  return (
    <View style={styles.stepper}>
      {p.locked ? null : <NuvButton icon="remove-circle" label={`${p.label} −1`} onPress={() => step(-1)} />}
      <Typed {...p} value={value} onDone={send} />
      {p.locked ? null : <NuvButton icon="add-circle" label={`${p.label} +1`} onPress={() => step(1)} />}
    </View>
  );
}

const styles = StyleSheet.create({
  list: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  head: { flexDirection: 'row', padding: 12, backgroundColor: colors.TABBARBACKGROUND },
  headText: { flex: 1, fontWeight: 'bold', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 52,
    gap: 8,
    paddingHorizontal: 12,
    paddingVertical: 4,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  name: { flex: 1, minHeight: 44, justifyContent: 'center' },
  text: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  values: { gap: 4 },
  stepper: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  input: { width: 96, marginBottom: 0 },
});
