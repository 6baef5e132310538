import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import engine from 'zxing-wasm/reader/zxing_reader.wasm';

const canvas = document.createElement('canvas');

/** The app's own reader, for browsers that have none. Fails where its engine can't be loaded. */
export async function loadOwnCodeReader() {
  // By itself the library would fetch the engine from a public host.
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
    // As it stands in the code: the server takes the separators apart itself.
    textMode: 'Plain',
  });
  return codes.find(code => code.isValid)?.text;
}
