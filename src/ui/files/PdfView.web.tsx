import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { infoPanel } from '@/core/infoPanel';
import { translate } from '@/core/translate';
import { showsPdf } from '@/platform/files.web';
import { NuvButton } from '../buttons/NuvButton';
import type { PdfProps } from './PdfView';
import { Turned } from './Turned';

/** Over the whole width: the browser's own column of small pages would take a third of a tablet from it. */
const FITTED = '#navpanes=0&view=FitH';

/** Browsers show no long data addresses, but what stands behind one. */
export function PdfView({ address, name, turned = 0 }: PdfProps) {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    let made: string | undefined;
    void fetch(address)
      .then(reply => reply.blob())
      .then(blob => {
        made = URL.createObjectURL(new Blob([blob], { type: 'application/pdf' }));
        setUrl(made);
      })
      .catch(() => infoPanel.updatePanel('Dosya açılamadı!', 'Error'));
    return () => {
      if (made) URL.revokeObjectURL(made);
    };
  }, [address]);

  if (!showsPdf())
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
    <Turned by={turned}>
      <iframe title={name} src={url && url + FITTED} style={{ flex: 1, border: 0 }} />
    </Turned>
  );
}
