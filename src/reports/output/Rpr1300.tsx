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
import { outputActions } from './outputActions';

export interface ViewerProps {
  componentId: string;
  /** Base64: what is saved, mailed and printed. */
  pdfContent?: string;
  pageTitle?: string;
  mailToEmail?: string;
  reportcode?: string;
  raporparam?: unknown;
  pdfName?: string;
  mailBaslik?: string;
}

export const outputOf = (p: ViewerProps, kind: Printout['kind']): Printout => ({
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

/** A PDF on the whole screen. */
export function Rpr1300(p: ViewerProps & { src?: string; isWirelessPrint?: unknown }) {
  const [turned, setTurned] = useState(0);
  const of = outputOf(p, 'pdf');
  const close = () => navigation.pop(p.componentId);
  const actions = outputActions(of, close);
  const address = p.src || `data:application/pdf;base64,${of.content}`;
  return (
    <View style={styles.page}>
      <NuvNavbar
        title={of.title}
        onBack={close}
        actions={[{ icon: 'rotate-left', label: 'Döndür', onPress: () => setTurned((turned + 90) % 360) }]}
      />
      <PdfView dataUri={address} name={of.title} rotation={turned} />
      {actions.length ? (
        <ActionBar actions={actions} />
      ) : p.isWirelessPrint && of.content ? (
        <Pressable
          role="button"
          accessibilityLabel={translate._('Yazdır')}
          onPress={() => void printouts.print(of)}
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
