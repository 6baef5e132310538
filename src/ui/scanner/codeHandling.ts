import { Vibration } from 'react-native';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { translate } from '@/core/translate';
import { playBeep, playErrorSound } from '@/platform/sound';

/** What the owner of a camera gets for a code. */
interface CodeEvent {
  data: string;
}
export type CodeHandler = (event: CodeEvent) => unknown;

/**
 * Returns the code without the 0 that EAN readers put before a UPC code. Unchanged if the company's settings say so.
 */
export const withoutUpcZero = (code: string, isUpcMode: boolean): string =>
  isUpcMode && code.length > 1 && code.startsWith('0') ? code.slice(1) : code;

const handleCode = async (code: string, onCode: CodeHandler): Promise<void> => {
  void playBeep();
  await onCode({ data: withoutUpcZero(code, data.isUpcBarcodeMode) });
};

/** A code counts again once it was out of view for so long. */
const OUT_OF_VIEW_MS = 1500;
/** Shared by all cameras, so that the next screen doesn't read the same code again. */
let isCameraFree = true;
/** The codes that were taken and haven't left the picture since, with the timers that will forget them. */
const codesInView = new Map<string, ReturnType<typeof setTimeout>>();

function keepInView(code: string): void {
  clearTimeout(codesInView.get(code));
  codesInView.set(
    code,
    setTimeout(() => codesInView.delete(code), OUT_OF_VIEW_MS),
  );
}

/**
 * Gives a code from the camera to `onCode` with a sound and a vibration, and waits for it. Call it whenever the camera
 * sees a code: one that stays in view counts once, also if a shaking hand loses it for a moment. All others are ignored
 * until `onCode` is done, and for `quietMs` after it. If `onCode` rejects, so does this, and the next code counts at once.
 */
export async function handleCameraCode(code: string, onCode: CodeHandler, quietMs: number): Promise<void> {
  if (codesInView.has(code)) return keepInView(code);
  if (!isCameraFree) return;
  isCameraFree = false;
  keepInView(code);
  Vibration.vibrate(100);
  try {
    await handleCode(code, onCode);
  } catch (error) {
    isCameraFree = true;
    throw error;
  }
  setTimeout(() => {
    isCameraFree = true;
  }, quietMs);
}

let lastTypedCode: Promise<unknown> = Promise.resolve();

/**
 * Plays a sound, gives a typed code to `onCode` and waits for it. Begins when the code before is done, so none is lost.
 */
export function handleTypedCode(code: string, onCode: CodeHandler): Promise<void> {
  const taken = lastTypedCode.then(() => handleCode(code, onCode));
  lastTypedCode = taken.catch(() => {});
  return taken;
}

/** Plays the error sound, and shows a message made of the text and the reason. */
export function showRefusal(text: string, reason: string): void {
  void playErrorSound();
  infoPanel.updatePanel(`${text} ${translate._(reason)}`, 'Warning');
}

/** Tells the user that a scanned code was ignored, because only a number can stand there. */
export const showCodeRefused = (code: string): void => showRefusal(code, 'bir barkod, buraya yazılmadı.');

/** Tells the user that a typed quantity was ignored, because each code counts as one there. */
export const showQuantityRefused = (text: string): void => showRefusal(text, 'bir miktar, buraya yazılmadı.');
