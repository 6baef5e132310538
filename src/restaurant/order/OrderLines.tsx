import type { ReactNode } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { formatCount, formatMoney, isTreat, portionPrice } from '@/restaurant/shared/amounts';
import { LineButton } from '@/restaurant/shared/LineButton';
import { portionName } from '@/restaurant/shared/restaurantParameters';
import { Icon } from '@/ui/buttons/Icon';
import type { IconName } from '@/utils/images/icons';
import { currencyName, type OrderLine } from './orderLine';
import type { OrderState, PendingOrder } from './pendingOrder';

interface Props {
  order: PendingOrder;
  onOpen: (line: OrderLine) => void;
}

/** Shows the lines of an order, the newest first, and `children` below them. A tap on a line calls `onOpen`. */
export function OrderLines({ order, onOpen, children }: Props & { children?: ReactNode }) {
  const lines = useObservable(order.lines);
  const state = useObservable(order.state);
  return (
    <ScrollView keyboardShouldPersistTaps="handled" style={styles.lines} testID="siparis-satirlari">
      {lines.map(line => (
        <OrderLineRow
          key={line.kalemid}
          line={line}
          order={order}
          waits={order.isLocked(line) ? state : undefined}
          onOpen={onOpen}
        />
      ))}
      {lines.length ? null : <Text style={styles.hint}>{translate._('Henüz ürün seçilmedi.')}</Text>}
      {children}
    </ScrollView>
  );
}

/** Shows a line. `waits`: state of the order if the line was sent and can't be changed. */
function OrderLineRow({ line, order, waits, onOpen }: Props & { line: OrderLine; waits?: OrderState }) {
  const { restaurantData } = order.place;
  const details = [
    portionName(line.porsiyon, restaurantData.parameters),
    isTreat(line) ? translate._('İkram') : '',
    restaurantData.parameters.hasCourses
      ? `M${line.mars}`
      : line.siparisgeliszamani === 'N'
        ? ''
        : line.siparisgeliszamani,
    line.kisino === '1' ? '' : `${translate._('Hesap')} ${line.kisino}`,
    line.kampanyaadi,
  ].filter(Boolean);
  const button = (icon: IconName, word: string, onPress: () => void, color?: string) => (
    <LineButton icon={icon} label={word} dishName={line.stokaciklamasi} color={color} onPress={onPress} />
  );
  return (
    <View style={[styles.line, isTreat(line) && styles.treat, waits && styles.waits]}>
      {waits ? (
        <View style={styles.button}>
          <Icon name="lock" size={22} color={colors.LISTGRAYDARK} />
        </View>
      ) : (
        button('trash', 'Sil', () => order.removeLine(line.kalemid), colors.TEXTERROR)
      )}
      <Pressable role="button" disabled={!!waits} onPress={() => onOpen(line)} style={styles.texts}>
        <Text
          numberOfLines={2}
          style={styles.name}
        >{`${formatCount(line.miktar)} X ${line.stokaciklamasi}`}</Text>
        <Text numberOfLines={2} style={styles.detail}>
          {[
            `${formatMoney(portionPrice(line))} ${currencyName(restaurantData.currencies, line._key_sis_doviz)}`,
            ...details,
          ].join(' · ')}
        </Text>
        {line.notlar ? (
          <Text numberOfLines={2} style={styles.note}>
            {line.notlar}
          </Text>
        ) : null}
      </Pressable>
      {waits ? (
        <Text style={styles.fate}>{translate._(waits === 'sending' ? 'Gönderiliyor' : 'Ulaştı mı?')}</Text>
      ) : (
        <>
          {button('remove-circle', 'Azalt', () => order.changeQuantity(line, -1))}
          {button('add-circle', 'Artır', () => order.changeQuantity(line, 1))}
        </>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  lines: { flexGrow: 4, flexShrink: 1, flexBasis: 0, borderTopWidth: 2, borderColor: colors.BUTTONDARK },
  line: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  waits: { backgroundColor: colors.DISABLEDBACKGROUND },
  fate: { padding: 8, fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: 'bold', color: '#8A4400' },
  note: { fontSize: fonts.FONTSIZESMALLTEXT, fontStyle: 'italic', color: colors.TEXTDARK },
  treat: { backgroundColor: '#FBE9E7' },
  button: { width: 46, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, minHeight: 48, justifyContent: 'center', paddingVertical: 4 },
  name: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  detail: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  hint: { padding: 24, fontSize: fonts.FONTSIZETEXT, textAlign: 'center', color: colors.LISTGRAYDARK },
});
