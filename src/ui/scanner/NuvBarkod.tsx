import { useEffect, useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { colors } from '@/core/colors';
import { infoPanel } from '@/core/infoPanel';
import { Camera } from '@/platform/camera';
import { keepScreenOn } from '@/platform/keepScreenOn';
import { NuvTextInput } from '../fields/NuvTextInput';
import { type CodeHandler, handleCameraCode, handleTypedCode } from './codeHandling';

interface NuvBarkodProps {
  /** Called with each code. No other one is read until its promise is done. */
  barcodeReceived: CodeHandler;
  /** How long all codes are ignored after one was read, in ms; 3000 if not given. */
  timeoutPeriod?: number;
  /** Size of the frame that shows where to hold the code; without it there is none. */
  finderWidth?: number;
  finderHeight?: number;
  /** Keeps the device's screen on. */
  cameraOpen?: boolean;
  /** Called if there is no camera. Without it a text field takes the camera's place. */
  onUnavailable?: () => void;
  style?: StyleProp<ViewStyle>;
}

const logError = (error: unknown) => console.warn('barcodeReceived', error);

/** Reads codes with the camera. Where there is none, tells the user and shows a field to type the code. */
export function NuvBarkod(p: NuvBarkodProps) {
  const [byHand, setByHand] = useState(false);
  useEffect(() => (p.cameraOpen ? keepScreenOn() : undefined), []);

  if (byHand) return <TypedCode {...p} />;
  return (
    <View style={[styles.box, p.style]}>
      <Camera
        style={StyleSheet.absoluteFill}
        onUnavailable={reason => {
          infoPanel.updatePanel(reason, 'Warning');
          if (p.onUnavailable) p.onUnavailable();
          else setByHand(true);
        }}
        onCode={code => handleCameraCode(code, p.barcodeReceived, p.timeoutPeriod ?? 3000).catch(logError)}
      />
      {p.finderWidth ? (
        <View pointerEvents="none" style={{ width: p.finderWidth, height: p.finderHeight }}>
          {CORNERS.map((corner, at) => (
            <View key={at} style={[styles.corner, corner]} />
          ))}
        </View>
      ) : null}
    </View>
  );
}

/** A field for codes in the camera's place, for the keyboard and hand scanners. */
function TypedCode({ barcodeReceived, style }: NuvBarkodProps) {
  const [code, setCode] = useState('');
  return (
    <View style={[styles.typed, { width: StyleSheet.flatten(style)?.width }]}>
      <NuvTextInput
        label="Barkod"
        upper={false}
        autoFocus
        keepFocus
        value={code}
        onChange={text => setCode(text ?? '')}
        onSubmit={() => {
          if (!code.trim()) return;
          setCode('');
          handleTypedCode(code.trim(), barcodeReceived).catch(logError);
        }}
      />
    </View>
  );
}

const LINE = 2;
const CORNERS: ViewStyle[] = [
  { top: 0, left: 0, borderTopWidth: LINE, borderLeftWidth: LINE },
  { top: 0, right: 0, borderTopWidth: LINE, borderRightWidth: LINE },
  { bottom: 0, left: 0, borderBottomWidth: LINE, borderLeftWidth: LINE },
  { bottom: 0, right: 0, borderBottomWidth: LINE, borderRightWidth: LINE },
];

const styles = StyleSheet.create({
  box: { overflow: 'hidden', alignItems: 'center', justifyContent: 'center', backgroundColor: '#000000' },
  corner: { position: 'absolute', width: 15, height: 15, borderColor: colors.ALERTERRORBACKGROUND },
  typed: { maxWidth: '100%', justifyContent: 'center' },
});
