import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { type Big, formatNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { Form, LiveForm } from './types';
import { useForm } from './useForm';
import { sideTotals } from './vouchers';

interface BalanceBarOptions {
  /** Whether a difference is shown in red. Always, if not given. */
  mustBalance?(form: Form): boolean;
  /** Whether this record has a balance at all. Always, if not given. */
  isShown?(form: Form): boolean;
}

/**
 * Creates a component for a form's 'bar': it shows the totals of debit and credit of these lines in the main currency,
 * and their difference without a sign. Stops no save.
 */
export const createBalanceBar = (
  linesField: string,
  { mustBalance = () => true, isShown = () => true }: BalanceBarOptions = {},
) =>
  function BalanceBar({ form }: { form: LiveForm }) {
    const { borc, alacak } = useForm(form, f => sideTotals(f.lines(linesField)));
    if (!useForm(form, isShown)) return null;
    const difference = borc.minus(alacak);
    return (
      <SideTotals
        sums={{ Borç: borc, Alacak: alacak, Fark: difference.abs() }}
        isDifferenceWrong={!difference.eq(0) && mustBalance(form)}
      />
    );
  };

const SideTotals = ({
  sums,
  isDifferenceWrong,
}: {
  sums: Record<string, Big>;
  isDifferenceWrong: boolean;
}) => (
  <View style={styles.bar}>
    {Object.entries(sums).map(([title, sum]) => (
      <View key={title} style={styles.sum}>
        <Text style={styles.title}>{translate._(title)}</Text>
        <Text style={[styles.amount, title === 'Fark' && isDifferenceWrong && styles.open]}>
          {formatNumber(sum.toFixed(), 2)}
        </Text>
      </View>
    ))}
  </View>
);

const styles = StyleSheet.create({
  bar: {
    // Large amounts wrap to further lines, so that none is cut off.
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
