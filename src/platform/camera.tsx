import { type BarcodeType, CameraView, useCameraPermissions } from 'expo-camera';
import { type Ref, useEffect, useImperativeHandle, useRef } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export interface CameraHandle {
  /**
   * Takes a picture and returns its address, which is readable until the app clears its cache. Undefined while the
   * camera isn't ready.
   */
  takePicture(): Promise<string | undefined>;
}

export interface CameraProps {
  ref?: Ref<CameraHandle>;
  /** Called with each barcode in view, again and again while it stays there. Without it the camera reads no codes. */
  onCode?: (code: string) => void;
  /** Called with a text for the user if there is no camera, no permission or no code reader: offer another way. */
  onUnavailable?: (reason: string) => void;
  style?: StyleProp<ViewStyle>;
}

const CODE_TYPES: BarcodeType[] = [
  'aztec',
  'ean13',
  'ean8',
  'qr',
  'pdf417',
  'upc_e',
  'datamatrix',
  'code39',
  'code93',
  'itf14',
  'codabar',
  'code128',
  'upc_a',
];

/**
 * Shows the back camera's live picture. Asks the user for permission when it first appears; shows nothing without it.
 */
export function Camera({ ref, onCode, onUnavailable, style }: CameraProps) {
  const [permission, requestPermission] = useCameraPermissions();
  const view = useRef<CameraView>(null);
  const hasAskedForPermission = useRef(false);

  useEffect(() => {
    if (!permission || permission.granted) return;
    if (permission.canAskAgain && !hasAskedForPermission.current) {
      hasAskedForPermission.current = true;
      void requestPermission();
    } else {
      onUnavailable?.('Kameranızı kullanmak için izninize ihtiyacımız var');
    }
  }, [permission]);

  useImperativeHandle(ref, () => ({
    takePicture: async () => (await view.current?.takePictureAsync({ quality: 0.8 }))?.uri,
  }));

  if (!permission?.granted) return null;
  return (
    <CameraView
      ref={view}
      facing="back"
      flash="off"
      style={style}
      onMountError={() => onUnavailable?.('Kamera açılamadı.')}
      barcodeScannerSettings={onCode && { barcodeTypes: CODE_TYPES }}
      onBarcodeScanned={onCode && (({ data }) => onCode(data))}
    />
  );
}
