/*
 * Draws the two views of a check-out: a bar with what is open, given back and paid, and the list
 * of the stay's balances. Both get their numbers through checkOut, which does the arithmetic. The
 * bar follows the payments as they are entered, while the list shows the balances as the record
 * has them.
 */
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { LiveForm } from '@/framework/form/types';
import { useForm } from '@/framework/form/useForm';
import { balances, type CheckOut, changeOf, paidIn, remaining } from './checkOut';

/** A sum is never broken. */
const TOGETHER = '\u00a0';
/**
 * Without a currency the sum is in the main one. The space also marks a text as a sum: Statement
 * looks for it to choose the style.
 */
const money = (value: unknown, currency = data.anadovizadi) =>
  `${formatNumber(value, 2)}${TOGETHER}${currency}`;

/** What is still open and what was paid, on every page: nobody who owes leaves unseen. */
export function Open({ form }: { form: LiveForm<CheckOut> }) {
  // With 100 owed by the guest, nothing by the agency and 120 paid by the guest, these are 0, 20
  // and 120. The first is also 0 once both balances are closed, and below 0 if nobody owes and
  // there is credit.
  const [open, change, paid] = useForm(form, f => [remaining(f), changeOf(f), paidIn(f)] as const);
  return (
    <View style={styles.bar}>
      <View>
        <Text style={styles.small}>{translate._('Kalan Bakiye')}</Text>
        <Text style={[styles.sum, { color: open.gt(0) ? colors.TEXTERROR : colors.TEXTSUCCESS }]}>
          {money(open.toFixed())}
        </Text>
      </View>
      {change.gt(0) ? (
        <View>
          <Text style={styles.small}>{translate._('Para Üstü')}</Text>
          <Text style={[styles.sum, { color: colors.TEXTERROR }]}>{money(change.toFixed())}</Text>
        </View>
      ) : null}
      <View>
        <Text style={[styles.small, styles.right]}>{translate._('Ödemeler')}</Text>
        <Text style={[styles.sum, styles.right]}>{money(paid.toFixed())}</Text>
      </View>
    </View>
  );
}

/** The stay's account as the desk reads it to the guest. */
export function Statement({ form }: { form: LiveForm<CheckOut> }) {
  const { odano, misafir, coutnotu } = form.record;
  // Payments don't lower these: after 40 paid of 100 the list still says 100, and the bar says 60.
  const { extras, extra, agency, total } = useForm(form, balances);
  // The labels are also the keys of the rows, so each has to be different: the currency in
  // brackets keeps the extras apart from each other and from their sum in the main currency.
  const rows: [label: string, text: string][] = [
    ['Oda', String(odano ?? '')],
    ['Misafir', misafir ?? ''],
    ['Cout Notu', coutnotu || '-'],
    ...extras.map(({ name, amount: sum }): [string, string] => [`Ekstra Bakiye (${name})`, money(sum, name)]),
    ['Ekstra Bakiye', money(extra)],
    [`Acente Bakiye (${agency.name})`, money(agency.amount, agency.name)],
    ['Toplam Bakiye', money(total)],
  ];
  return (
    <ScrollView contentContainerStyle={styles.rows}>
      {rows.map(([label, text]) => (
        <View key={label} style={styles.row}>
          <Text style={styles.label}>{translate._(label)}</Text>
          <Text style={[styles.text, text.includes(TOGETHER) && styles.whole]}>{text}</Text>
        </View>
      ))}
      {toBigOrZero(extra).lt(0) ? (
        <Text style={styles.small}>{translate._('Misafirin alacağı var.')}</Text>
      ) : null}
    </ScrollView>
  );
}

/**
 * The style whole has to come after text in a row, because it takes back the flex: 1 of that. A
 * sum then keeps its full width, and a long label wraps instead.
 */
const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    columnGap: 16,
    justifyContent: 'space-between',
    paddingHorizontal: 16,
    paddingVertical: 8,
    backgroundColor: colors.TEXTLIGHT,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  small: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  sum: {
    fontSize: fonts.FONTSIZENAVBAR,
    fontWeight: 'bold',
    color: colors.TEXTDARK,
    fontVariant: ['tabular-nums'],
  },
  right: { textAlign: 'right' },
  rows: { padding: 16 },
  row: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    gap: 12,
    paddingVertical: 12,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.BORDERCOLOR,
  },
  label: { flexShrink: 1, fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
  whole: { flexGrow: 0, flexShrink: 0, flexBasis: 'auto' },
  text: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, textAlign: 'right' },
});
