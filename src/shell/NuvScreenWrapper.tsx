import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { ScreenId } from '@/core/navigation';

/** One screen's page; what surrounds all of them is in AppFrame. */
export function NuvScreenWrapper({ componentId, children }: { componentId: string; children: ReactNode }) {
  return (
    <ScreenId value={componentId}>
      <View style={styles.page}>{children}</View>
    </ScreenId>
  );
}

const styles = StyleSheet.create({ page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT } });
