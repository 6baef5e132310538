/*
 * Lists the pending order's dishes, lets the waiter take off one at a time, and sends them. Lines,
 * state and problem come from the order, so the list follows it without a copy. Only the dishes of
 * a running send are kept here, to bridge the time between their leaving the order and the table's
 * own list showing them. With neither kind there is nothing to draw.
 */
import { useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { useObservable } from '@/core/observable';
import { usePolling } from '@/core/polling';
import { translate } from '@/core/translate';
import type { OrderLine } from '@/restaurant/order/orderLine';
import { printedBillsOf } from '@/restaurant/order/orderTable';
import type { PendingOrder } from '@/restaurant/order/pendingOrder';
import { formatCount } from '@/restaurant/shared/amounts';
import { LineButton } from '@/restaurant/shared/LineButton';
import { ProblemBar } from '@/restaurant/shared/ProblemBar';
import { Icon } from '@/ui/buttons/Icon';
import { NuvButton } from '@/ui/buttons/NuvButton';

const LOOK_MS = 5000;

interface Props {
  order: PendingOrder;
  /**
   * Awaited, so a promise returned here keeps the sent dishes in view until it has settled.
   */
  onSent: () => unknown;
  onOpen: () => void;
}

/**
 * Shows dishes that were entered for the table and aren't in the kitchen yet, with a button that sends them. `onSent`
 * is called when all of them are there; `onOpen` by a tap on a dish.
 */
export function UnsentDishes({ order, onSent, onOpen }: Props) {
  const lines = useObservable(order.lines);
  const state = useObservable(order.state);
  const problem = useObservable(order.problem);
  // Dishes that the kitchen has, until the table is read again and shows them itself.
  const [arrived, setArrived] = useState<readonly OrderLine[]>([]);
  // Runs every 5 seconds in state "unknown" only. Like all hooks it must stay above the early
  // return.
  usePolling(() => order.checkSentOrder(), LOOK_MS, state === 'unknown');
  if (!lines.length && !arrived.length) return null;
  // The place may have no table, hence the `?.`. Here it only changes the button's text, to say
  // that the bill is taken back as well.
  const isBilled = printedBillsOf(order.place.table?.order, lines).length > 0;
  // Keeps the lines as they were when the button was tapped. If send doesn't succeed, onSent is
  // skipped and the kept lines are dropped, while whatever the order still holds stays listed.
  const send = async () => {
    setArrived(lines);
    if (await order.send()) await onSent();
    setArrived([]);
  };
  // The kept lines are set before sending starts but appear only when the order has become empty.
  // Until then the normal list stays, so no dish is shown twice.
  if (!lines.length)
    return (
      <View style={styles.added}>
        <Icon name="checkmark" size={24} color={colors.ACTIONPOSITIVE} />
        <Text style={[styles.name, styles.text]}>
          {arrived.map(line => `${formatCount(line.miktar)} X ${line.stokaciklamasi}`).join(', ')}
        </Text>
      </View>
    );
  // A locked line has a lock where the others have the button that takes one off. The test id
  // stays the same while the button's text changes between three wordings.
  return (
    <>
      <ProblemBar text={problem} />
      <View style={styles.added}>
        <ScrollView style={styles.lines}>
          {lines.map(line => (
            <View key={line.kalemid} style={styles.line}>
              {order.isLocked(line) ? (
                <View style={styles.button}>
                  <Icon name="lock" size={20} color={colors.LISTGRAYDARK} />
                </View>
              ) : (
                <LineButton
                  icon="remove-circle"
                  label="Azalt"
                  dishName={line.stokaciklamasi}
                  onPress={() => order.removeOne(line)}
                />
              )}
              <Pressable role="button" onPress={onOpen} style={styles.text}>
                <Text numberOfLines={1} style={styles.name}>
                  {`+ ${formatCount(line.miktar)} X ${line.stokaciklamasi}`}
                </Text>
              </Pressable>
            </View>
          ))}
        </ScrollView>
        <NuvButton
          text={translate._(
            state === 'sending' ? 'Gönderiliyor ...' : isBilled ? 'Hesabı Geri Al ve Gönder' : 'Gönder',
          )}
          testID="Gönder"
          color={colors.ACTIONPOSITIVE}
          disabled={state === 'sending'}
          style={styles.send}
          onPress={() => void send()}
        />
      </View>
    </>
  );
}

/**
 * The list's greatest height of 144 is room for three rows of 48, the least height of the lock's
 * box. Further dishes are reached by scrolling, so the send button isn't pushed away.
 */
const styles = StyleSheet.create({
  added: {
    flexDirection: 'row',
    // Beside the order, on a wide screen, there is less room than below it.
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 8,
    padding: 8,
    borderTopWidth: 2,
    borderColor: colors.ACTIONPOSITIVE,
    backgroundColor: '#E8F5E9',
  },
  lines: { flexGrow: 1, flexShrink: 1, flexBasis: 160, maxHeight: 144 },
  line: { flexDirection: 'row' },
  button: { width: 44, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
  text: { flex: 1, justifyContent: 'center' },
  name: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  send: { flexGrow: 1, minWidth: 130, minHeight: 52 },
});
