/*
 * Gives a screen its id through context and its page background, and holds its content back until
 * the fiscal period is settled.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { ScreenIdContext } from '@/core/navigation';
import { usePeriodQuestion } from './fiscalPeriodChange';
import { ScreenLoading } from './ScreenState';

interface WrapperProps {
  name: string;
  componentId: string;
  children: ReactNode;
}

/** Draws one screen. Waits if the user has to decide about the fiscal period first. */
export function NuvScreenWrapper({ name, componentId, children }: WrapperProps) {
  // While this is false the children aren't mounted, so their effects, and any loading these
  // start, wait too.
  const begins = usePeriodQuestion(name);
  return (
    <ScreenIdContext value={componentId}>
      <View style={styles.page}>{begins ? children : <ScreenLoading />}</View>
    </ScreenIdContext>
  );
}

const styles = StyleSheet.create({ page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT } });
