import { type BarcodeType, CameraView, useCameraPermissions } from 'expo-camera';
import { type Ref, useEffect, useImperativeHandle, useRef } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export interface CameraHandle {
  /** Address of the picture taken, readable until the app clears its cache. */
  takePicture(): Promise<string | undefined>;
}

export interface CameraProps {
  ref?: Ref<CameraHandle>;
  /** Without it the camera looks for no codes. */
  onCode?: (code: string) => void;
  /** No camera, no permission, or nothing that reads codes, in words for the user: another way must be offered. */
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

/** The back camera's live picture. Asks for the permission when it first shows. */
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
