import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { useObservable } from '@/core/observable';
import type { TableOrderLine } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { billMarks } from '@/restaurant/board/boardTables';
import type { Order } from '@/restaurant/order/pendingOrder';
import { isTreat, money, priceOfOne, quantityText } from '@/restaurant/shared/amounts';
import { LineButton } from '@/restaurant/shared/LineButton';
import { may } from '@/restaurant/shared/restaurantData';
import { portionName } from '@/restaurant/shared/restaurantParameters';
import { Tick } from '@/ui/fields/Tick';
import { isBound, ownAmount } from './lineChanges';
import type { OpenTable } from './openTable';
import { changePrice, returnLine } from './tableActions';

/** What stands on the table. A line that is held down can be moved, and others with it. */
export function TableLines({ open, order }: { open: OpenTable; order: Order }) {
  const lines = useObservable(open.lines);
  const picked = useObservable(open.picked);
  return (
    <ScrollView testID="masa-satirlari" style={styles.lines}>
      {lines.map(line => (
        <Line
          key={keyText(line._key)}
          open={open}
          added={order}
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
  added: Order;
  line: TableOrderLine;
  isPicked?: boolean;
}

function Line({ open, added, line, isPicked }: LineProps) {
  const isMoving = isPicked !== undefined;
  const isOpen = !isYes(line.hesapalindi, true) && !isMoving;
  const { courses } = open.house.par;
  const { order } = useObservable(open.table);
  const isShared = billMarks(order).length > 1;
  const notes = useObservable(open.notes.text)(line);
  // While one change is on its way no other is taken, and what was typed for it would be lost.
  const isBusy = useObservable(open.isBusy);
  const repeats =
    !isMoving && may('01') && (!isYes(line.hesapalindi) || added.mayTakeBack) && added.canRepeat(line);
  const details = [
    `${quantityText(line.miktar)} X ${money(priceOfOne(line))}`,
    portionName(line.porsiyon, open.house.par),
    isTreat(line) ? translate._('İkram') : '',
    isShared ? `${translate._('Hesap')}\u00a0${line.kisino}` : '',
    courses && line.kalemturu === 'S'
      ? `MARŞ_${line.mars}`
      : line.siparisgeliszamani === 'N'
        ? ''
        : line.siparisgeliszamani,
    isYes(line.hesapalindi) ? translate._('Hesap alındı') : '',
  ].filter(Boolean);
  const button = (icon: string, word: string, color: string, onPress: () => void, disabled = false) => (
    <LineButton
      icon={icon}
      word={word}
      dish={line.stokadi}
      color={color}
      disabled={disabled}
      onPress={onPress}
    />
  );
  return (
    <View style={[styles.line, isBound(line) && styles.bound, isPicked && styles.picked]}>
      {isMoving ? <Tick isOn={isPicked} /> : null}
      {isOpen && may('04')
        ? button('trash', 'İade', colors.TEXTERROR, () => void returnLine(open, line), isBusy)
        : null}
      <Pressable
        role={isMoving ? 'checkbox' : 'button'}
        aria-checked={isPicked}
        onPress={() => isMoving && open.pick(line)}
        onLongPress={() => !isMoving && !isBusy && open.pick(line)}
        style={styles.texts}
      >
        <View style={styles.first}>
          <Text numberOfLines={2} style={styles.name}>
            {line.stokadi}
          </Text>
          <Text
            style={styles.sum}
          >{`${money(ownAmount(line))}\u00a0${line.dovizadi || data.anadovizadi}`}</Text>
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
      {isOpen && may('17') && line.kalemturu === 'S'
        ? button(
            'ellipsis-vertical',
            'Fiyat Değiş',
            colors.BUTTONDARK,
            () => void changePrice(open, line),
            isBusy,
          )
        : null}
      {repeats
        ? button('add-circle', 'Bir Tane Daha', colors.ACTIONPOSITIVE, () => void added.repeat(line, notes))
        : null}
    </View>
  );
}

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
