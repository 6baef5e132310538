import { useEffect, useState } from 'react';
import { View } from 'react-native';
import PdfRendererView from 'react-native-pdf-renderer';
import { FileHelper } from '@/core/files';
import { infoPanel } from '@/core/infoPanel';
import { files } from '@/platform/files';
import { NuvSpinnerWithoutModal } from '../page/NuvSpinner';
import { Rotated } from './Rotated';

export interface PdfViewProps {
  /** "data:application/pdf;base64,…" */
  dataUri: string;
  name: string;
  /** 0, 90, 180 or 270 degrees. */
  rotation?: number;
}

const showFailure = () => infoPanel.updatePanel('Dosya açılamadı!', 'Error');

/** Shows a PDF that two fingers can enlarge. Tells the user if it can't be opened. */
export function PdfView({ dataUri, rotation = 0 }: PdfViewProps) {
  const [source, setSource] = useState<string>();

  useEffect(() => {
    let isMounted = true;
    let written: string | undefined;
    const base64 = dataUri.slice(dataUri.indexOf(',') + 1);
    // Android's view can't open a file whose name has a blank or a Turkish letter.
    void FileHelper.saveFilePdfViewer(base64, `${Date.now()}.pdf`).then(path => {
      written = path;
      if (!isMounted) void FileHelper.deleteFile(path ?? '');
      else if (path) setSource(files.uriOf(path));
      else showFailure();
    });
    return () => {
      isMounted = false;
      if (written) void FileHelper.deleteFile(written);
    };
  }, [dataUri]);

  return (
    <Rotated degrees={rotation}>
      {source ? (
        <PdfRendererView source={source} onError={showFailure} style={{ flex: 1 }} />
      ) : (
        <View style={{ flex: 1 }}>
          <NuvSpinnerWithoutModal />
        </View>
      )}
    </Rotated>
  );
}
