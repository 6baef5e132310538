import { useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { PdfView } from '@/ui/files/PdfView';
import { type Printout, printouts } from '@/ui/files/printouts';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { ActionBar } from './ActionBar';
import { printoutActions } from './printoutActions';

/** What the screens for PDF and text are opened with, by `printouts.openViewer` and others. */
export interface ViewerProps {
  componentId: string;
  /** Base64 of the PDF or text: what is saved, mailed and printed. */
  pdfContent?: string;
  pageTitle?: string;
  /** Proposed recipients of a mail, separated by commas. */
  mailToEmail?: string;
  /**
   * Code of the report; "sis5100" for a file that a user has stored. Without it there are no buttons to save, share or
   * mail.
   */
  reportcode?: string;
  /** The report's parameters, for mail templates. */
  raporparam?: unknown;
  /** Name of a mail's attachment, without ending. */
  pdfName?: string;
  /** Proposed subject of a mail. */
  mailBaslik?: string;
}

/**
 * Returns what a viewer was opened with as a printout, to be saved, shared, mailed or printed. Its title is "Rapor" if
 * none is given.
 */
export const createPrintout = (p: ViewerProps, kind: Printout['kind']): Printout => ({
  content: p.pdfContent ?? '',
  kind,
  title: p.pageTitle ?? 'Rapor',
  mail: {
    to: p.mailToEmail,
    subject: p.mailBaslik,
    attachmentName: p.pdfName,
    reportCode: p.reportcode,
    reportParameters: p.raporparam,
  },
});

/** Shows a PDF, which the user can turn, save, share, mail and print. */
export function PdfScreen(p: ViewerProps & { src?: string; isWirelessPrint?: unknown }) {
  const [rotation, setRotation] = useState(0);
  const printout = createPrintout(p, 'pdf');
  const close = () => navigation.pop(p.componentId);
  const actions = printoutActions(printout, close);
  const dataUri = p.src || `data:application/pdf;base64,${printout.content}`;
  return (
    <View style={styles.page}>
      <NuvNavbar
        title={printout.title}
        onBack={close}
        actions={[
          { icon: 'rotate-left', label: 'Döndür', onPress: () => setRotation((rotation + 90) % 360) },
        ]}
      />
      <PdfView dataUri={dataUri} name={printout.title} rotation={rotation} />
      {actions.length ? (
        <ActionBar actions={actions} />
      ) : p.isWirelessPrint && printout.content ? (
        <Pressable
          role="button"
          accessibilityLabel={translate._('Yazdır')}
          onPress={() => void printouts.print(printout)}
          style={({ pressed }) => [styles.print, pressed && styles.pressed]}
        >
          <Icon name="print" size={28} color={colors.BUTTONDARK} />
        </Pressable>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  print: {
    position: 'absolute',
    right: 16,
    bottom: 16,
    width: 64,
    height: 64,
    borderRadius: 32,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(192, 194, 191, 0.8)',
  },
  pressed: { opacity: 0.6 },
});
