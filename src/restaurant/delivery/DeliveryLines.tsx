/*
 * Lists the dishes of one order with quantity, portion price and sum, and their total below. It
 * keeps no state: the lines come from the caller, and both actions go through Deliveries, which
 * reads the order again and publishes the result in `shownOrder`. Trying again calls `showLines`,
 * and returning a dish goes through `askAndReturnLine`. Whether dishes can be returned depends on
 * the tab and on the user's rights.
 */
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { useObservable } from '@/core/observable';
import type { RestaurantOrderLine, RestaurantOrderRow } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import {
  formatMoney,
  formatQuantity,
  formatWithCurrency,
  portionPrice,
  totalAmount,
} from '@/restaurant/shared/amounts';
import { hasRestaurantRight } from '@/restaurant/shared/restaurantData';
import { portionName } from '@/restaurant/shared/restaurantParameters';
import { LoadFailure } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import type { Deliveries } from './deliveries';
import { askAndReturnLine } from './deliveryActions';
import { MINE } from './deliveryOrder';

/** Shows the dishes of a delivery. A courier can return some at the customer's door. */
export function DeliveryLines({
  deliveries,
  order,
  lines,
}: {
  deliveries: Deliveries;
  order: RestaurantOrderRow;
  /**
   * Undefined means that the lines couldn't be read, and leads to the offer to try again. An empty
   * list is something else: it is drawn as an order without dishes, with its total.
   */
  lines?: readonly RestaurantOrderLine[];
}) {
  // Has to stand above the early return, as React needs the same hooks in the same order on each
  // render. Deliveries doesn't wait for the names of the notes when it fetches lines, so they can
  // arrive after the dishes are drawn; subscribing draws them then.
  const notes = useObservable(deliveries.notes.describeLine);
  if (!lines)
    return (
      <LoadFailure text="Siparişin ürünleri okunamadı." onRetry={() => void deliveries.showLines(order)} />
    );
  // Both conditions must hold: the order was opened from the courier's own tab, and the user has
  // the right. The tab is read during the render without subscribing to it, so a change of tab
  // alone doesn't draw this component again.
  const returns = deliveries.tab.get() === MINE && hasRestaurantRight('04');
  return (
    <>
      <ScrollView>
        {lines.map(line => {
          // A line without a stock card gets an empty name, and its row is drawn all the same, so
          // that the rows still add up to the total.
          const name = line._key_scf_stokkart?.aciklama ?? '';
          // Empty parts are filtered out before joining, so the separator only stands between two
          // real texts. With neither portion name nor note, the row has no third text.
          const details = [portionName(line.porsiyon, deliveries.parameters), notes(line)].filter(Boolean);
          // Keyed by the line's own key and not by its position, so the other rows keep their
          // identity when a returned dish drops out of the list.
          return (
            <View key={keyText(line._key)} style={styles.line}>
              {returns ? (
                <NuvButton
                  icon="trash"
                  word="İade"
                  label={`${name}: ${translate._('İade')}`}
                  color={colors.TEXTERROR}
                  style={styles.back}
                  onPress={() => void askAndReturnLine(deliveries, order, line)}
                />
              ) : null}
              <View style={styles.texts}>
                <View style={styles.first}>
                  <Text
                    style={styles.text}
                  >{`${formatQuantity(line.miktar)} X ${formatMoney(portionPrice(line))}`}</Text>
                  <Text style={styles.sum}>{formatWithCurrency(line.tutari)}</Text>
                </View>
                <Text style={styles.name}>{name}</Text>
                {details.length ? <Text style={styles.text}>{details.join(' · ')}</Text> : null}
              </View>
            </View>
          );
        })}
      </ScrollView>
      <Text
        role="status"
        style={styles.total}
      >{`${translate._('Toplam')}: ${formatWithCurrency(totalAmount(lines))}`}</Text>
    </>
  );
}

const styles = StyleSheet.create({
  line: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    padding: 8,
    borderBottomWidth: 1,
    borderColor: '#2E7B7F',
    backgroundColor: '#00585C',
  },
  back: { minWidth: 54, minHeight: 48 },
  texts: { flex: 1, gap: 2 },
  first: { flexDirection: 'row', justifyContent: 'space-between', gap: 8 },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTLIGHT },
  sum: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: '#FFD54A' },
  name: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTLIGHT },
  total: {
    padding: 14,
    fontSize: 22,
    fontWeight: 'bold',
    textAlign: 'right',
    color: colors.TEXTLIGHT,
    backgroundColor: '#5403B6',
  },
});
