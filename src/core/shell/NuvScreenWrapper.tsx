import type { ReactNode } from 'react';
import { View } from 'react-native';
import { colors } from '../colors';

/** The frame around every screen. */
export function NuvScreenWrapper({ children }: { name: string; componentId: string; children: ReactNode }) {
  return <View style={{ flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT }}>{children}</View>;
}
