import { Pressable, StyleSheet } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import { Icon } from './Icon';

/** Shows the "⋮" at the end of a row, which opens its menu. `rowName` is read out by screen readers. */
export const MoreButton = ({ rowName, onPress }: { rowName: string; onPress: () => void }) => (
  <Pressable
    role="button"
    accessibilityLabel={`${rowName}: ${translate._('İşlemler')}`}
    onPress={onPress}
    style={styles.more}
  >
    <Icon name="ellipsis-vertical" size={22} color={colors.BUTTONDARK} />
  </Pressable>
);

const styles = StyleSheet.create({
  more: { width: 44, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
});
