import { useEffect, useImperativeHandle, useRef } from 'react';
import { StyleSheet } from 'react-native';
import type { CameraProps } from './camera';

/** Some browsers read codes by themselves; nothing is loaded for those that don't. */
type Detector = { detect(source: HTMLVideoElement): Promise<{ rawValue: string }[]> };
const BarcodeDetector = (globalThis as { BarcodeDetector?: new () => Detector }).BarcodeDetector;

const LOOK_EVERY_MS = 150;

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
      if (found.current && !BarcodeDetector) throw new Error('no barcode reader');
      stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } });
      if (closed) return close();
      video.current!.srcObject = stream;
      await video.current!.play();
      if (found.current) look(new BarcodeDetector!());
    };
    const look = async (detector: Detector) => {
      const codes = await detector.detect(video.current!).catch(() => []);
      if (closed) return;
      if (codes[0]) found.current?.(codes[0].rawValue);
      timer = setTimeout(look, LOOK_EVERY_MS, detector);
    };
    const close = () => {
      closed = true;
      clearTimeout(timer);
      for (const track of stream?.getTracks() ?? []) track.stop();
    };

    start().catch(() => {
      if (!closed) onUnavailable?.();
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
      style={{ objectFit: 'cover', ...(StyleSheet.flatten(style) as object) }}
    />
  );
}
