import { useEffect, useImperativeHandle, useRef } from 'react';
import { StyleSheet } from 'react-native';
import type { CameraProps } from './camera';

type Reader = (video: HTMLVideoElement) => Promise<string | undefined>;
interface Detector {
  new (): { detect(source: HTMLVideoElement): Promise<{ rawValue: string }[]> };
  getSupportedFormats(): Promise<string[]>;
}

/** Some browsers read codes by themselves; for the others the app brings a reader. */
async function loadReader(): Promise<Reader> {
  const { BarcodeDetector } = globalThis as { BarcodeDetector?: Detector };
  const formats = (await BarcodeDetector?.getSupportedFormats().catch(() => [])) ?? [];
  if (!BarcodeDetector || !formats.includes('ean_13')) return (await import('./codeReader')).startReader();
  const detector = new BarcodeDetector();
  return async video => (await detector.detect(video))[0]?.rawValue;
}

const LOOK_EVERY_MS = 150;
/** The usual 640 × 480 are too coarse for the bars of a small label, and for the small print of a photographed paper. */
const FOR_CODES = { width: { ideal: 1280 }, height: { ideal: 720 } };
const FOR_PAPERS = { width: { ideal: 2560 }, height: { ideal: 1920 } };

export function Camera({ ref, onCode, onUnavailable, style }: CameraProps) {
  const video = useRef<HTMLVideoElement>(null);
  const found = useRef(onCode);
  useEffect(() => {
    found.current = onCode;
  });

  useEffect(() => {
    let stream: MediaStream | undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let closed = false;

    const start = async () => {
      const reader = found.current && loadReader();
      reader?.catch(() => {});
      const size = found.current ? FOR_CODES : FOR_PAPERS;
      stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment', ...size } });
      if (closed) return close();
      video.current!.srcObject = stream;
      await video.current!.play();
      if (reader) void look(await reader);
    };
    const look = async (read: Reader) => {
      if (closed) return;
      const code = await read(video.current!).catch(() => undefined);
      if (closed) return;
      if (code) found.current?.(code);
      timer = setTimeout(look, LOOK_EVERY_MS, read);
    };
    const close = () => {
      closed = true;
      clearTimeout(timer);
      for (const track of stream?.getTracks() ?? []) track.stop();
    };

    start().catch(() => {
      if (closed) return;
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
      // By itself a video keeps its own size, and shows a corner of the picture only.
      style={{ width: '100%', height: '100%', objectFit: 'cover', ...(StyleSheet.flatten(style) as object) }}
    />
  );
}
