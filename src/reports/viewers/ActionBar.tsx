import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import type { IconName } from '@/utils/images/icons';

export interface BarAction {
  icon: IconName;
  text: string;
  onPress: () => void;
}

/** A row of buttons below a document, within reach of the thumb. */
export const ActionBar = ({ actions, disabled }: { actions: readonly BarAction[]; disabled?: boolean }) => (
  <View style={styles.bar}>
    {actions.map(({ icon, text, onPress }) => (
      <NuvButton
        key={text}
        icon={icon}
        text={translate._(text)}
        disabled={disabled}
        color={colors.BUTTONDARK}
        onPress={onPress}
        style={styles.action}
        styleText={styles.text}
      />
    ))}
  </View>
);

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', backgroundColor: colors.BUTTONDARK },
  action: { flex: 1, flexDirection: 'column', gap: 2, borderRadius: 0, paddingHorizontal: 2 },
  text: { fontSize: 13, fontWeight: 'normal' },
});
