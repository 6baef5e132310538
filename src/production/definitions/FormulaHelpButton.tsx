import { StyleSheet } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import type { LiveForm } from '@/framework/form/types';
import { NuvButton } from '@/ui/buttons/NuvButton';

/** A button of the recipe's form that opens the explanation of the letters in formulas. */
export const FormulaHelpButton = ({ form }: { form: LiveForm }) => (
  <NuvButton
    text={translate._('Formül Bilgi Ekranı')}
    color={colors.BUTTONLIGHT}
    textColor={colors.BUTTONDARK}
    onPress={() => form.emit('press:formul')}
    style={styles.button}
  />
);

const styles = StyleSheet.create({
  button: { margin: 8, borderWidth: 1, borderColor: colors.BUTTONDARK },
});
