import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { translate } from '@/core/translate';
import { NuvButton } from '../buttons/NuvButton';
import { NuvBarkod } from './NuvBarkod';

/** A button that opens and closes a camera, which reads codes for the field beside it. */
export function CodeCamera({ onCode }: { onCode: (code: string) => void }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      {isOpen ? (
        <NuvBarkod
          style={styles.camera}
          timeoutPeriod={1500}
          finderWidth={160}
          finderHeight={90}
          barcodeReceived={({ data }) => onCode(data)}
          onUnavailable={() => setOpen(false)}
        />
      ) : null}
      <NuvButton
        icon="barcode-scan"
        text={translate._(isOpen ? 'Kamera Kapat' : 'Kamera Aç')}
        onPress={() => setOpen(!isOpen)}
        style={styles.switch}
      />
    </>
  );
}

const styles = StyleSheet.create({
  camera: { width: 200, height: 200, alignSelf: 'center', marginBottom: 12 },
  switch: { marginBottom: 12 },
});
