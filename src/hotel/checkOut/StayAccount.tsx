/*
 * Shows the money side of a check-out: a bar with the running result and a scrollable list of what
 * the stay owes. Both components read the same live form and leave the arithmetic to the balance
 * functions. The bar takes the payments in the form into account, whereas the list shows the
 * balances before them, so the two can differ while payments are entered.
 */
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { LiveForm } from '@/framework/form/types';
import { useForm } from '@/framework/form/useForm';
import { balancesIn, type CheckOut, changeToGive, totalOpen, totalPaid } from './balances';

/** Keeps amount and currency on one line. */
const NO_BREAK_SPACE = '\u00a0';
/** Returns an amount with two decimals and its currency, by default the main one: "120,00 TL". */
const formatMoney = (value: unknown, currency = data.anadovizadi) =>
  `${formatNumber(value, 2)}${NO_BREAK_SPACE}${currency}`;

/** Shows on every page what is still open, what was paid, and the change to give. */
export function OpenBalanceBar({ form }: { form: LiveForm<CheckOut> }) {
  // All three are in the main currency. Open and change can both be above 0, since nobody pays for
  // the other: if the guest owes 100 and pays 120 while the agency owes 50, the bar shows 50 open
  // and 20 change.
  const [open, change, paid] = useForm(form, f => [totalOpen(f), changeToGive(f), totalPaid(f)] as const);
  return (
    <View style={styles.bar}>
      <View>
        <Text style={styles.small}>{translate._('Kalan Bakiye')}</Text>
        <Text style={[styles.sum, { color: open.gt(0) ? colors.TEXTERROR : colors.TEXTSUCCESS }]}>
          {formatMoney(open.toFixed())}
        </Text>
      </View>
      {change.gt(0) ? (
        <View>
          <Text style={styles.small}>{translate._('Para Üstü')}</Text>
          <Text style={[styles.sum, { color: colors.TEXTERROR }]}>{formatMoney(change.toFixed())}</Text>
        </View>
      ) : null}
      <View>
        <Text style={[styles.small, styles.right]}>{translate._('Ödemeler')}</Text>
        <Text style={[styles.sum, styles.right]}>{formatMoney(paid.toFixed())}</Text>
      </View>
    </View>
  );
}

/** Room, guests and balances of the stay, for the desk to read out. */
export function StayAccount({ form }: { form: LiveForm<CheckOut> }) {
  const { odano, misafir, coutnotu } = form.record;
  const { extras, extra, agency, total } = useForm(form, balancesIn);
  // The labels also serve as React keys below, so they must differ from each other, and a currency
  // may occur just once in `extras`. The agency's row is in its own currency but the total in the
  // main one, so the rows needn't add up by eye.
  const rows: [label: string, text: string][] = [
    ['Oda', String(odano ?? '')],
    ['Misafir', misafir ?? ''],
    ['Cout Notu', coutnotu || '-'],
    ...extras.map(({ name, amount: sum }): [string, string] => [
      `Ekstra Bakiye (${name})`,
      formatMoney(sum, name),
    ]),
    ['Ekstra Bakiye', formatMoney(extra)],
    [`Acente Bakiye (${agency.name})`, formatMoney(agency.amount, agency.name)],
    ['Toplam Bakiye', formatMoney(total)],
  ];
  // The no-break space tells amounts from other text: `formatMoney` puts one into each amount.
  // Such a text keeps its full width and the label gives way, while a long note or list of guests
  // may wrap. A balance below 0 means that the guest gets money back, which the last line says in
  // words.
  return (
    <ScrollView contentContainerStyle={styles.rows}>
      {rows.map(([label, text]) => (
        <View key={label} style={styles.row}>
          <Text style={styles.label}>{translate._(label)}</Text>
          <Text style={[styles.text, text.includes(NO_BREAK_SPACE) && styles.whole]}>{text}</Text>
        </View>
      ))}
      {toBigOrZero(extra).lt(0) ? (
        <Text style={styles.small}>{translate._('Misafirin alacağı var.')}</Text>
      ) : null}
    </ScrollView>
  );
}

/**
 * `whole` undoes the `flex: 1` of `text`, so it has to come after it in the style array. The
 * fixed-width digits in `sum` keep the amounts from shifting as they change.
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
