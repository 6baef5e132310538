import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { ScreenIdContext } from '@/core/navigation';
import { useBooks } from './fiscalPeriodChange';
import { ScreenLoading } from './ScreenState';

interface WrapperProps {
  name: string;
  componentId: string;
  children: ReactNode;
}

/** One screen's page; what surrounds all of them is in AppFrame. */
export function NuvScreenWrapper({ name, componentId, children }: WrapperProps) {
  const begins = useBooks(name);
  return (
    <ScreenIdContext value={componentId}>
      <View style={styles.page}>{begins ? children : <ScreenLoading />}</View>
    </ScreenIdContext>
  );
}

const styles = StyleSheet.create({ page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT } });
