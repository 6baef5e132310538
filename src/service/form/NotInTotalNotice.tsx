import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { hasKey, keyOf } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { PurchasedService } from '@/core/records/service';
import { translate } from '@/core/translate';
import type { FormValues, LiveForm } from '@/framework/form/types';
import { useForm } from '@/framework/form/useForm';

/**
 * Returns why the cost of a purchased service isn't charged to the customer, as a text for the user that isn't
 * translated yet. Undefined if it is charged, or if there is no cost.
 */
export function reasonNotInTotal(line: FormValues<PurchasedService>): string | undefined {
  if (toBigOrZero(line.tutaralinan).eq(0)) return undefined;
  if (!hasKey(keyOf(line._key_scf_hizmetkart))) return 'Toplama girmez: hizmet kartı seçilmedi.';
  return line.artieksi === '+' || line.artieksi === '-'
    ? undefined
    : 'Toplama girmez: "Artı" ya da "Eksi" seçilmedi.';
}

/** Shows in the form of a purchased service why the customer isn't charged for it. */
export function NotInTotalNotice({ form }: { form: LiveForm<PurchasedService> }) {
  const reason = useForm(form, f => reasonNotInTotal(f.values));
  return reason ? (
    <Text role="status" style={styles.text}>
      {translate._(reason)}
    </Text>
  ) : null;
}

const styles = StyleSheet.create({
  text: {
    padding: 12,
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    color: colors.TEXTERROR,
    backgroundColor: colors.TEXTLIGHT,
  },
});
