import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { FileHelper } from '@/core/files';
import { infoPanel } from '@/core/info';
import { translate } from '@/core/translate';
import { NuvButton } from '../buttons/NuvButton';

export interface PdfProps {
  /** "data:application/pdf;base64,…" */
  address: string;
  name: string;
}

/** The phone's own viewer shows it; the button brings it back after it was closed. */
export function PdfView({ address, name }: PdfProps) {
  const [busy, setBusy] = useState(true);

  async function open() {
    setBusy(true);
    const base64 = address.slice(address.indexOf(',') + 1);
    const path = await FileHelper.saveFilePdfViewer('cacheStorage', base64, name);
    try {
      if (!path) throw new Error('nothing written');
      await FileHelper.previewDocument(path, 'application/pdf');
    } catch {
      infoPanel.updatePanel('Dosya açılamadı!', 'Error');
    }
    setBusy(false);
  }
  useEffect(() => {
    void open();
  }, []);

  return (
    <View style={styles.page}>
      <NuvButton
        text={translate._('Dosyayı aç')}
        icon="document"
        disabled={busy}
        onPress={() => void open()}
      />
    </View>
  );
}

const styles = StyleSheet.create({ page: { flex: 1, alignItems: 'center', justifyContent: 'center' } });
