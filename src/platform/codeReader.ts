import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import engine from 'zxing-wasm/reader/zxing_reader.wasm';

const canvas = document.createElement('canvas');

/**
 * Loads and returns the app's own barcode reader, for browsers that have none. Rejects if its WebAssembly file can't be
 * loaded.
 */
export async function loadOwnCodeReader(): Promise<typeof readCodeInFrame> {
  // Without this the library would load its WebAssembly file from a public host.
  await prepareZXingModule({ overrides: { locateFile: () => engine }, fireImmediately: true });
  return readCodeInFrame;
}

async function readCodeInFrame(video: HTMLVideoElement): Promise<string | undefined> {
  const { videoWidth: width, videoHeight: height } = video;
  if (!width) return undefined;
  Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.drawImage(video, 0, 0);
  const codes = await readBarcodes(context.getImageData(0, 0, width, height), {
    formats: [
      'EANUPC',
      'Code128',
      'Code39',
      'Code93',
      'Codabar',
      'ITF14',
      'QRCode',
      'DataMatrix',
      'Aztec',
      'PDF417',
    ],
    maxNumberOfSymbols: 1,
    // The text exactly as encoded: the server interprets the separators itself.
    textMode: 'Plain',
  });
  return codes.find(code => code.isValid)?.text;
}
