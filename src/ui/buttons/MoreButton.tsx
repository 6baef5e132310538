import { Pressable, StyleSheet } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import { Icon } from './Icon';

/** "⋮" at the end of a line: what can be done with it. */
export const MoreButton = ({ rowName, onPress }: { rowName: string; onPress: () => void }) => (
  <Pressable
    role="button"
    accessibilityLabel={`${rowName}: ${translate._('İşlemler')}`}
    onPress={onPress}
    style={styles.more}
  >
    <Icon name="ico_more_light" size={22} color={colors.BUTTONDARK} />
  </Pressable>
);

const styles = StyleSheet.create({
  more: { width: 44, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
});
