/*
 * Draws the table's lines as rows, with buttons to return a dish, change its price or order one
 * more, offered according to the user's rights and the state of the line. Each row takes the
 * table, the notes and the busy state from the shared OpenTable. A long press starts picking; from
 * then on taps add or remove lines and the buttons are hidden. The picked lines live in the
 * OpenTable, where the rest of the screen finds them to move them.
 */
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { useObservable } from '@/core/observable';
import type { TableOrderLine } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { billsOfPersons } from '@/restaurant/board/boardTables';
import type { PendingOrder } from '@/restaurant/order/pendingOrder';
import { formatMoney, formatQuantity, isTreat, portionPrice } from '@/restaurant/shared/amounts';
import { LineButton } from '@/restaurant/shared/LineButton';
import { hasRestaurantRight } from '@/restaurant/shared/restaurantData';
import { portionName } from '@/restaurant/shared/restaurantParameters';
import { Tick } from '@/ui/fields/Tick';
import type { IconName } from '@/utils/images/icons';
import { amountInLineCurrency, belongsToAnotherLine } from './lineChanges';
import type { OpenTable } from './openTable';
import { askAndChangePrice, askAndReturnLine } from './tableActions';

/**
 * Shows the unpaid lines of the table. A line that is held down is picked to be moved, and others can be added to it.
 */
export function TableLines({ open, order }: { open: OpenTable; order: PendingOrder }) {
  const lines = useObservable(open.shownLines);
  // Picked lines are matched by the text of their key, not by identity, so a line that was read
  // anew still counts as picked.
  const picked = useObservable(open.pickedLines);
  return (
    <ScrollView testID="masa-satirlari" style={styles.lines}>
      {lines.map(line => (
        <Line
          key={keyText(line._key)}
          open={open}
          pendingOrder={order}
          line={line}
          isPicked={picked?.some(one => keyText(one._key) === keyText(line._key))}
        />
      ))}
    </ScrollView>
  );
}

interface LineProps {
  open: OpenTable;
  /** The order that a tap on + adds one more to. */
  pendingOrder: PendingOrder;
  line: TableOrderLine;
  /**
   * Has three states: undefined when no picking is going on, false when it is but without this
   * line, true when this line is picked. An empty pick gives false for each line, since `some`
   * finds nothing.
   */
  isPicked?: boolean;
}

function Line({ open, pendingOrder, line, isPicked }: LineProps) {
  const isMoving = isPicked !== undefined;
  // Gates the return and price buttons: both vanish once the line's bill is taken or while lines
  // are picked.
  const isOpen = !isYes(line.hesapalindi, true) && !isMoving;
  const { hasCourses } = open.restaurantData.parameters;
  const { order } = useObservable(open.table);
  // The person's number is worth its space only if the table has more than one bill.
  const isShared = billsOfPersons(order).length > 1;
  // The observable holds a function, which is called with this line. Its text is shown below and
  // also goes along when the dish is ordered again.
  const notes = useObservable(open.notes.describeLine)(line);
  // While one change is on its way no other is taken, and what was typed for it would be lost.
  const isBusy = useObservable(open.isBusy);
  // A line whose bill is taken can be repeated only if the pending order may cancel bills. Unlike
  // the other two buttons this one ignores isBusy, as it adds to the pending order and leaves the
  // table's line as it is.
  const repeats =
    !isMoving &&
    hasRestaurantRight('01') &&
    (!isYes(line.hesapalindi) || pendingOrder.mayCancelBills) &&
    pendingOrder.canRepeat(line);
  // Empty parts are filtered out, so no separator stands alone. With courses, a line of kalemturu
  // "S" shows its course, so mars 2 gives "MARŞ_2". Other lines show siparisgeliszamani, unless
  // that is "N".
  const details = [
    `${formatQuantity(line.miktar)} X ${formatMoney(portionPrice(line))}`,
    portionName(line.porsiyon, open.restaurantData.parameters),
    isTreat(line) ? translate._('İkram') : '',
    isShared ? `${translate._('Hesap')}\u00a0${line.kisino}` : '',
    hasCourses && line.kalemturu === 'S'
      ? `MARŞ_${line.mars}`
      : line.siparisgeliszamani === 'N'
        ? ''
        : line.siparisgeliszamani,
    isYes(line.hesapalindi) ? translate._('Hesap alındı') : '',
  ].filter(Boolean);
  // A plain function that returns an element. As a component declared in here it would be a new
  // type in each render, and React would mount the buttons anew.
  const button = (icon: IconName, word: string, color: string, onPress: () => void, disabled = false) => (
    <LineButton
      icon={icon}
      label={word}
      dishName={line.stokadi}
      color={color}
      disabled={disabled}
      onPress={onPress}
    />
  );
  // Tap and long press exclude each other: a tap only counts while lines are picked, a long press
  // only while none are and nothing is busy. The role changes along with that, from button to
  // checkbox. A line without a currency of its own shows the main one.
  return (
    <View style={[styles.line, belongsToAnotherLine(line) && styles.bound, isPicked && styles.picked]}>
      {isMoving ? <Tick isOn={isPicked} /> : null}
      {isOpen && hasRestaurantRight('04')
        ? button('trash', 'İade', colors.TEXTERROR, () => void askAndReturnLine(open, line), isBusy)
        : null}
      <Pressable
        role={isMoving ? 'checkbox' : 'button'}
        aria-checked={isPicked}
        onPress={() => isMoving && open.togglePicked(line)}
        onLongPress={() => !isMoving && !isBusy && open.togglePicked(line)}
        style={styles.texts}
      >
        <View style={styles.first}>
          <Text numberOfLines={2} style={styles.name}>
            {line.stokadi}
          </Text>
          <Text
            style={styles.sum}
          >{`${formatMoney(amountInLineCurrency(line))}\u00a0${line.dovizadi || data.anadovizadi}`}</Text>
        </View>
        <Text numberOfLines={2} style={styles.detail}>
          {details.join(' · ')}
        </Text>
        {notes ? (
          <Text numberOfLines={2} style={styles.note}>
            {notes}
          </Text>
        ) : null}
      </Pressable>
      {isOpen && hasRestaurantRight('17') && line.kalemturu === 'S'
        ? button(
            'ellipsis-vertical',
            'Fiyat Değiş',
            colors.BUTTONDARK,
            () => void askAndChangePrice(open, line),
            isBusy,
          )
        : null}
      {repeats
        ? button(
            'add-circle',
            'Bir Tane Daha',
            colors.ACTIONPOSITIVE,
            () => void pendingOrder.orderAgain(line, notes),
          )
        : null}
    </View>
  );
}

/**
 * Bound and picked set different properties, so a line that belongs to another one stays dimmed
 * when it is picked.
 */
const styles = StyleSheet.create({
  lines: { flex: 1 },
  line: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 4,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  bound: { opacity: 0.7 },
  picked: { backgroundColor: '#DDF1D6' },
  texts: { flex: 1, minHeight: 48, justifyContent: 'center', paddingHorizontal: 6, paddingVertical: 4 },
  first: { flexDirection: 'row', gap: 8 },
  name: { flex: 1, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  sum: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  note: { fontSize: fonts.FONTSIZESMALLTEXT, fontStyle: 'italic', color: colors.TEXTDARK },
  detail: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
});
