import { useEffect, useImperativeHandle, useRef } from 'react';
import { StyleSheet } from 'react-native';
import type { CameraProps } from './camera';

/** Returns the barcode in the video's current frame, undefined if there is none. */
type CodeReader = (video: HTMLVideoElement) => Promise<string | undefined>;
interface Detector {
  new (): { detect(source: HTMLVideoElement): Promise<{ rawValue: string }[]> };
  getSupportedFormats(): Promise<string[]>;
}

/**
 * Returns the browser's own code reader, or the app's where the browser has none that reads EAN-13. Rejects if that
 * can't be loaded.
 */
async function loadCodeReader(): Promise<CodeReader> {
  const { BarcodeDetector } = globalThis as { BarcodeDetector?: Detector };
  const formats = (await BarcodeDetector?.getSupportedFormats().catch(() => [])) ?? [];
  if (!BarcodeDetector || !formats.includes('ean_13'))
    return (await import('./codeReader')).loadOwnCodeReader();
  const detector = new BarcodeDetector();
  return async video => (await detector.detect(video))[0]?.rawValue;
}

const READ_INTERVAL_MS = 150;
/**
 * The default 640 × 480 is too coarse for the bars of a small label, and for the small print of a photographed paper.
 */
const CODE_RESOLUTION = { width: { ideal: 1280 }, height: { ideal: 720 } };
const PHOTO_RESOLUTION = { width: { ideal: 2560 }, height: { ideal: 1920 } };

export function Camera({ ref, onCode, onUnavailable, style }: CameraProps) {
  const video = useRef<HTMLVideoElement>(null);
  const latestOnCode = useRef(onCode);
  useEffect(() => {
    latestOnCode.current = onCode;
  });

  useEffect(() => {
    let stream: MediaStream | undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isClosed = false;

    /** Opens the camera, and reads codes if `onCode` is given. Rejects without camera, permission or code reader. */
    const start = async () => {
      const reader = latestOnCode.current && loadCodeReader();
      reader?.catch(() => {});
      const size = latestOnCode.current ? CODE_RESOLUTION : PHOTO_RESOLUTION;
      stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment', ...size } });
      if (isClosed) return close();
      video.current!.srcObject = stream;
      await video.current!.play();
      if (reader) void readRepeatedly(await reader);
    };
    /** Passes the code in the current frame to `onCode`, then tries the next frame, until the camera is closed. */
    const readRepeatedly = async (readCode: CodeReader) => {
      if (isClosed) return;
      const code = await readCode(video.current!).catch(() => undefined);
      if (isClosed) return;
      if (code) latestOnCode.current?.(code);
      timer = setTimeout(readRepeatedly, READ_INTERVAL_MS, readCode);
    };
    /** Stops reading codes and turns the camera off. */
    const close = () => {
      isClosed = true;
      clearTimeout(timer);
      for (const track of stream?.getTracks() ?? []) track.stop();
    };

    start().catch(() => {
      if (isClosed) return;
      onUnavailable?.(
        isSecureContext ? 'Kamera açılamadı.' : 'Kamera yalnızca https:// ile açılan sayfada çalışır.',
      );
    });
    return close;
  }, []);

  useImperativeHandle(ref, () => ({
    async takePicture() {
      const source = video.current;
      if (!source?.videoWidth) return undefined;
      const canvas = document.createElement('canvas');
      canvas.width = source.videoWidth;
      canvas.height = source.videoHeight;
      canvas.getContext('2d')!.drawImage(source, 0, 0);
      return canvas.toDataURL('image/jpeg', 0.9);
    },
  }));

  return (
    <video
      ref={video}
      muted
      playsInline
      // Without this the video keeps its own size and shows only a corner of the picture.
      style={{ width: '100%', height: '100%', objectFit: 'cover', ...(StyleSheet.flatten(style) as object) }}
    />
  );
}
