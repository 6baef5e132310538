import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { useObservable } from '@/core/observable';
import { usePolling } from '@/core/polling';
import { translate } from '@/core/translate';
import { formatCount, formatWithCurrency } from '@/restaurant/shared/amounts';
import { Icon } from '@/ui/buttons/Icon';
import { totalText } from './orderLine';
import { userOrders } from './orderStore';
import type { OrderState, PendingOrder } from './pendingOrder';

interface Props {
  shown: PendingOrder;
  onOpen: (order: PendingOrder) => void;
}

const LOOK_MS = 5000;
const STATE_TEXTS: Record<OrderState, string> = {
  typing: 'Kaydedilmedi',
  sending: 'Gönderiliyor',
  unknown: 'Ulaştı mı?',
};

/** Shows the sales of earlier guests at the counter whose payment isn't stored yet. A tap opens one again. */
export function OtherSales({ shown, onOpen }: Props) {
  const [guests] = useState(() => userOrders().counterSales);
  return useObservable(guests)
    .filter(order => order !== shown)
    .map((order, at) => <OtherSale key={at} order={order} onOpen={onOpen} />);
}

function OtherSale({ order, onOpen }: { order: PendingOrder; onOpen: Props['onOpen'] }) {
  const lines = useObservable(order.lines);
  const state = useObservable(order.state);
  usePolling(() => order.checkSentOrder(), LOOK_MS, state === 'unknown');
  if (!lines.length) return null;
  return (
    <Pressable role="button" disabled={state === 'sending'} onPress={() => onOpen(order)} style={styles.sale}>
      <Icon name={state === 'typing' ? 'refresh' : 'lock'} size={22} color={colors.LISTGRAYDARK} />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.names}>
          {lines.map(line => `${formatCount(line.miktar)} X ${line.stokaciklamasi}`).join(', ')}
        </Text>
        <Text style={styles.sum}>{formatWithCurrency(totalText(lines))}</Text>
      </View>
      <Text style={styles.fate}>{translate._(STATE_TEXTS[state])}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  sale: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 12,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
    backgroundColor: colors.DISABLEDBACKGROUND,
  },
  texts: { flex: 1, paddingVertical: 4 },
  names: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  sum: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  fate: { fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: 'bold', color: '#8A4400' },
});
