import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useCell } from '@/core/cell';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { amount, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { isTreat } from '../house/numbers';
import type { OrderLine } from './lines';
import { currencyName, type Order } from './order';

interface Props {
  order: Order;
  onOpen: (line: OrderLine) => void;
}

/** What was said so far, the newest first. */
export function Lines({ order, onOpen }: Props) {
  const lines = useCell(order.lines);
  const isLocked = useCell(order.state) !== 'typing';
  return (
    <ScrollView keyboardShouldPersistTaps="handled" style={styles.lines} testID="siparis-satirlari">
      {lines.map(line => (
        <Line key={line.kalemid} line={line} order={order} isLocked={isLocked} onOpen={onOpen} />
      ))}
      {lines.length ? null : <Text style={styles.hint}>{translate._('Henüz ürün seçilmedi.')}</Text>}
    </ScrollView>
  );
}

const plain = (value: string) => showNumber(amount(value).toFixed());

function Line({ line, order, isLocked, onOpen }: Props & { line: OrderLine; isLocked: boolean }) {
  const { house } = order.opening;
  const portion = house.par.portions.find(one => amount(one.factor).eq(amount(line.porsiyon)));
  const details = [
    amount(line.porsiyon).eq(1) ? '' : (portion?.label ?? `${plain(line.porsiyon)} P`),
    isTreat(line) ? translate._('İkram') : '',
    house.par.courses ? `M${line.mars}` : line.siparisgeliszamani === 'N' ? '' : line.siparisgeliszamani,
    line.kisino === '1' ? '' : `${translate._('Hesap')} ${line.kisino}`,
    line._key_rst_siparisnotu.length || line.__cikarilacakurunler.length || line.digersiparisnotlari
      ? translate._('Notlu')
      : '',
    line.kampanyaadi,
  ].filter(Boolean);
  const button = (icon: string, label: string, onPress: () => void, color: string = colors.BUTTONDARK) => (
    <Pressable
      role="button"
      accessibilityLabel={`${line.stokaciklamasi}: ${translate._(label)}`}
      disabled={isLocked}
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <Icon name={icon} size={24} color={color} />
    </Pressable>
  );
  return (
    <View style={[styles.line, isTreat(line) && styles.treat]}>
      {button('trash', 'Sil', () => order.remove(line.kalemid), colors.TEXTERROR)}
      <Pressable role="button" disabled={isLocked} onPress={() => onOpen(line)} style={styles.texts}>
        <Text numberOfLines={1} style={styles.name}>{`${plain(line.miktar)} X ${line.stokaciklamasi}`}</Text>
        <Text numberOfLines={1} style={styles.detail}>
          {[
            `${showNumber(line.birimfiyati, 2)} ${currencyName(house, line._key_sis_doviz)}`,
            ...details,
          ].join(' · ')}
        </Text>
      </Pressable>
      {button('remove-circle', 'Azalt', () => order.more(line, -1))}
      {button('add-circle', 'Artır', () => order.more(line, 1))}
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
  treat: { backgroundColor: '#FBE9E7' },
  button: { width: 46, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.5 },
  texts: { flex: 1, minHeight: 48, justifyContent: 'center' },
  name: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  detail: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  hint: { padding: 24, fontSize: fonts.FONTSIZETEXT, textAlign: 'center', color: colors.LISTGRAYDARK },
});
