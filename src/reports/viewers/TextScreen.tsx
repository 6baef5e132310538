import { useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { navigation } from '@/core/navigation';
import { decodeReport } from '@/reports/printers/reportPages';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { ActionBar } from './ActionBar';
import { createPrintout, type ViewerProps } from './PdfScreen';
import { printoutActions } from './printoutActions';
import { splitIntoLines, TextPages, useFontSize } from './TextPages';

interface Props extends ViewerProps {
  /** What is shown; without it, what stands in the report. */
  text?: string;
  encodedResponse?: string;
}

/**
 * Shows a report for character printers or a stored text file, with buttons to enlarge, save, share, mail and print it.
 */
export function TextScreen(p: Props) {
  const lines = useMemo(
    () => splitIntoLines(p.text ?? decodeReport(p.encodedResponse ?? '')),
    [p.text, p.encodedResponse],
  );
  const [size, setSize] = useFontSize(p.text === undefined ? undefined : lines);
  const close = () => navigation.pop(p.componentId);
  const actions = printoutActions(createPrintout(p, 'text'), close);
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
