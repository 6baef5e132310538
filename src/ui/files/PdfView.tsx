import { useEffect, useState } from 'react';
import { View } from 'react-native';
import PdfRendererView from 'react-native-pdf-renderer';
import { FileHelper } from '@/core/files';
import { infoPanel } from '@/core/infoPanel';
import { files } from '@/platform/files';
import { NuvSpinnerWithoutModal } from '../page/NuvSpinner';
import { Turned } from './Turned';

export interface PdfProps {
  /** "data:application/pdf;base64,…" */
  address: string;
  name: string;
  /** 0, 90, 180 or 270 degrees. */
  turned?: number;
}

const failed = () => infoPanel.updatePanel('Dosya açılamadı!', 'Error');

/** The device draws page after page, as they come into view; two fingers enlarge them. */
export function PdfView({ address, turned = 0 }: PdfProps) {
  const [source, setSource] = useState<string>();

  useEffect(() => {
    let shown = true;
    let written: string | undefined;
    const base64 = address.slice(address.indexOf(',') + 1);
    // Android's view finds no file whose name has a blank or a Turkish letter.
    void FileHelper.saveFilePdfViewer('cacheStorage', base64, `${Date.now()}.pdf`).then(path => {
      written = path;
      if (!shown) void FileHelper.deleteFile(path ?? '');
      else if (path) setSource(files.addressOf(path));
      else failed();
    });
    return () => {
      shown = false;
      if (written) void FileHelper.deleteFile(written);
    };
  }, [address]);

  return (
    <Turned by={turned}>
      {source ? (
        <PdfRendererView source={source} onError={failed} style={{ flex: 1 }} />
      ) : (
        <View style={{ flex: 1 }}>
          <NuvSpinnerWithoutModal />
        </View>
      )}
    </Turned>
  );
}
