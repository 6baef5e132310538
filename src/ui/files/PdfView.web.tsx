import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { infoPanel } from '@/core/infoPanel';
import { translate } from '@/core/translate';
import { canShowPdf } from '@/platform/files.web';
import { NuvButton } from '../buttons/NuvButton';
import type { PdfViewProps } from './PdfView';
import { Rotated } from './Rotated';

/** Shows the pages over the whole width, without the browser's column of small pages. */
const FIT_TO_WIDTH = '#navpanes=0&view=FitH';

/**
 * Shows a PDF, or a button that opens it where the browser shows none within a page. Tells the user if it can't be
 * opened.
 */
export function PdfView({ dataUri, name, rotation = 0 }: PdfViewProps) {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    let objectUrl: string | undefined;
    void fetch(dataUri)
      .then(reply => reply.blob())
      .then(blob => {
        objectUrl = URL.createObjectURL(new Blob([blob], { type: 'application/pdf' }));
        setUrl(objectUrl);
      })
      .catch(() => infoPanel.updatePanel('Dosya açılamadı!', 'Error'));
    return () => {
      if (objectUrl) URL.revokeObjectURL(objectUrl);
    };
  }, [dataUri]);

  if (!canShowPdf())
    return (
      <View style={{ flex: 1, alignItems: 'center', justifyContent: 'center' }}>
        <NuvButton
          text={translate._('Dosyayı aç')}
          icon="document"
          disabled={!url}
          onPress={() => window.open(url, '_blank')}
        />
      </View>
    );
  return (
    <Rotated degrees={rotation}>
      <iframe title={name} src={url && url + FIT_TO_WIDTH} style={{ flex: 1, border: 0 }} />
    </Rotated>
  );
}
