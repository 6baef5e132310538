import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { type Big, formatNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { Form, LiveForm } from './types';
import { useForm } from './useForm';
import { totals } from './vouchers';

interface Options {
  /** Both sides have to be the same. */
  must?(form: Form): boolean;
  /** Other kinds of the voucher have nothing to balance. */
  shown?(form: Form): boolean;
}

/** For the form's 'bar', what its lines come to on both sides: whoever types twenty of them sees what is still missing. */
export const balance = (tag: string, { must = () => true, shown = () => true }: Options = {}) =>
  function Balance({ form }: { form: LiveForm }) {
    const { borc, alacak } = useForm(form, f => totals(f.lines(tag)));
    if (!useForm(form, shown)) return null;
    const rest = borc.minus(alacak);
    return <Sums sums={{ Borç: borc, Alacak: alacak, Fark: rest.abs() }} open={!rest.eq(0) && must(form)} />;
  };

const Sums = ({ sums, open }: { sums: Record<string, Big>; open: boolean }) => (
  <View style={styles.bar}>
    {Object.entries(sums).map(([title, sum]) => (
      <View key={title} style={styles.sum}>
        <Text style={styles.title}>{translate._(title)}</Text>
        <Text style={[styles.amount, title === 'Fark' && open && styles.open]}>
          {formatNumber(sum.toFixed(), 2)}
        </Text>
      </View>
    ))}
  </View>
);

const styles = StyleSheet.create({
  bar: {
    // Large sums take a line of their own: none is cut.
    flexDirection: 'row',
    flexWrap: 'wrap',
    columnGap: 12,
    paddingHorizontal: 12,
    paddingVertical: 6,
    backgroundColor: colors.TEXTLIGHT,
  },
  sum: { flexGrow: 1, minWidth: '25%' },
  title: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  amount: {
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    color: colors.TEXTDARK,
    fontVariant: ['tabular-nums'],
  },
  open: { color: colors.TEXTERROR },
});
