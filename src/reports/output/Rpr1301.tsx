import { useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { navigation } from '@/core/navigation';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { reportText } from '../printers/pages';
import { ActionBar } from './ActionBar';
import { outputActions } from './outputActions';
import { outputOf, type ViewerProps } from './Rpr1300';
import { linesOf, TextPages, useFontSize } from './TextPages';

interface Props extends ViewerProps {
  /** What is shown; without it, what stands in the report. */
  text?: string;
  encodedResponse?: string;
}

/** A character report, or a stored text file. */
export function Rpr1301(p: Props) {
  const lines = useMemo(
    () => linesOf(p.text ?? reportText(p.encodedResponse ?? '')),
    [p.text, p.encodedResponse],
  );
  const [size, setSize] = useFontSize(p.text === undefined ? undefined : lines);
  const close = () => navigation.pop(p.componentId);
  const actions = outputActions(outputOf(p, 'text'), close);
  return (
    <View style={styles.page}>
      <NuvNavbar
        title={p.pageTitle ?? 'Rapor'}
        onBack={close}
        actions={[
          { icon: 'zoom-out', label: 'Uzaklaştır', onPress: () => setSize(size / 1.25) },
          { icon: 'zoom-in', label: 'Yakınlaştır', onPress: () => setSize(size * 1.25) },
        ]}
      />
      <TextPages lines={lines} size={size} onSize={setSize} />
      {actions.length ? <ActionBar actions={actions} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({ page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT } });
