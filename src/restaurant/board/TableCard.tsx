import { memo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { PendingState } from '@/restaurant/order/orderStore';
import type { PaymentState } from '@/restaurant/payment/paymentStore';
import { formatWithSymbol } from '@/restaurant/shared/amounts';
import type { Table } from '@/restaurant/shared/types';
import { fittingFontSize } from '@/ui/page/textWidth';
import { advanceAmount, billsOfPersons, customerName } from './boardTables';

interface Props {
  table: Table;
  width: number;
  isMoving: boolean;
  isFound: boolean;
  /** State of an order that was entered here and that the kitchen may not have. */
  orderState?: PendingState;
  /** State of a payment that was sent from here and that may not be stored. */
  paymentState?: PaymentState;
  onPress: (table: Table) => void;
  onLongPress: (table: Table) => void;
}

type Label = [text: string, color: string];
const ORDER_LABELS: Record<PendingState, Label> = {
  unsent: ['Gönderilmedi', colors.ALERTERRORBACKGROUND],
  sending: ['Gönderiliyor ...', colors.TEXTINFO],
  unknown: ['Ulaştı mı?', colors.ALERTWARNINGBACKGROUND],
};
export const PAYMENT_LABELS: Record<PaymentState, Label> = {
  sending: ['Ödeniyor ...', colors.TEXTINFO],
  unknown: ['Ödendi mi?', colors.ALERTWARNINGBACKGROUND],
};

/**
 * Shows a table: free or taken, whose it is, what it owes, and which bills were printed. It is drawn again only if its
 * props change, as there may be a hundred of them.
 */
export const TableCard = memo(function TableCard({
  table,
  width,
  isMoving,
  isFound,
  orderState,
  paymentState,
  onPress,
  onLongPress,
}: Props) {
  const { order } = table;
  const advance = order && advanceAmount(order);
  const mark = paymentState ? PAYMENT_LABELS[paymentState] : orderState && ORDER_LABELS[orderState];
  const state = order ? formatWithSymbol(order.siparistutari) : translate._('Boş');
  return (
    <Pressable
      role="button"
      testID={table.masano}
      accessibilityLabel={`${translate._('Masa')} ${table.masano}, ${state}`}
      onPress={() => onPress(table)}
      onLongPress={() => onLongPress(table)}
      style={({ pressed }) => [
        styles.card,
        { width },
        order && (table.odenmezStatus === 'active' ? styles.unpayable : styles.taken),
        isMoving && styles.moving,
        (isMoving || isFound) && styles.marked,
        pressed && styles.pressed,
      ]}
    >
      <View style={styles.head}>
        <View style={styles.marks}>
          {billsOfPersons(order).map(({ person, isPrinted }) => (
            <View key={person} style={[styles.mark, isPrinted && styles.billed]} />
          ))}
        </View>
        <Text style={[styles.number, order && styles.light]}>{table.masano}</Text>
      </View>
      {mark ? (
        <Text numberOfLines={1} style={[styles.waiting, { backgroundColor: mark[1] }]}>
          {translate._(mark[0])}
        </Text>
      ) : null}
      {order ? (
        <>
          {customerName(order) ? (
            <Text numberOfLines={1} style={styles.name}>
              {customerName(order)}
            </Text>
          ) : null}
          {toBigOrZero(advance).gt(0) ? (
            <Text numberOfLines={1} style={styles.advance}>{`Ödeme: ${formatWithSymbol(advance)}`}</Text>
          ) : null}
          <Text
            numberOfLines={1}
            style={[
              styles.sum,
              { fontSize: fittingFontSize(state, fonts.FONTSIZETEXT, width - EDGES, true) },
            ]}
          >
            {state}
          </Text>
        </>
      ) : null}
    </Pressable>
  );
});

const EDGES = 20;

const styles = StyleSheet.create({
  card: {
    minHeight: 96,
    padding: 8,
    borderRadius: 10,
    borderWidth: 2,
    borderColor: 'transparent',
    backgroundColor: '#e6edf0',
    justifyContent: 'space-between',
  },
  taken: { backgroundColor: '#205d7c' },
  unpayable: { backgroundColor: '#5403B6' },
  moving: { backgroundColor: 'green' },
  marked: { borderStyle: 'dashed', borderColor: 'orange' },
  pressed: { opacity: 0.75 },
  head: { flexDirection: 'row', justifyContent: 'space-between' },
  // Five in a row, at most ten.
  marks: { maxWidth: 65, flexShrink: 1, flexDirection: 'row', flexWrap: 'wrap', gap: 3 },
  mark: { width: 10, height: 10, borderRadius: 5, backgroundColor: '#A9B4C0' },
  billed: { backgroundColor: 'orange' },
  number: { fontSize: fonts.FONTSIZEHEADERTEXTMODAL, fontWeight: 'bold', color: colors.TEXTDARK },
  light: { color: colors.TEXTLIGHT },
  name: { fontSize: 13, fontWeight: 'bold', color: colors.TEXTLIGHT },
  advance: { fontSize: 12, fontWeight: 'bold', color: '#FFC46B' },
  waiting: {
    paddingHorizontal: 2,
    fontSize: 12,
    fontWeight: 'bold',
    color: colors.TEXTLIGHT,
  },
  sum: { fontWeight: 'bold', color: colors.TEXTLIGHT },
});
