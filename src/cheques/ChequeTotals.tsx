/*
 * Renders a bar with the number of lines at the left and their total at the right, both taken from
 * the form's m_ceksenet lines through useForm.
 */
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { sumField } from '@/core/numbers';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import type { LiveForm } from '@/framework/form/types';
import { useForm } from '@/framework/form/useForm';

/** Shows how many cheques the slip has and their sum in the main currency, so that users can compare them with the paper. */
export function ChequeTotals({ form }: { form: LiveForm }) {
  // Count and sum come from this one selection, so they describe the same lines. The sum takes
  // toplamtutar rather than tutar, because tutar is in each cheque's own currency and can't be
  // added across currencies.
  const lines = useForm(form, f => f.lines('m_ceksenet'));
  return (
    <View style={styles.bar}>
      <Text style={styles.text}>{`${lines.length} ${translate._('adet')}`}</Text>
      <Text style={styles.total}>
        {`${translate._('Toplam')}: ${zxcommon.zxNumericEdit(sumField(lines, 'toplamtutar'), 'yerelpara')}`}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    paddingHorizontal: 12,
    paddingVertical: 8,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  total: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, fontWeight: 'bold' },
});
