import { useEffect, useState } from 'react';
import { infoPanel } from '@/core/info';
import type { PdfProps } from './PdfView';

/** Browsers show no long data addresses, but what stands behind one. */
export function PdfView({ address, name }: PdfProps) {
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
  return <iframe title={name} src={url} style={{ flex: 1, border: 0 }} />;
}
