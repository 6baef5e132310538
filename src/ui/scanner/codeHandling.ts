import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { translate } from '@/core/translate';
import { playBeep, playErrorSound } from '@/platform/sound';

interface CodeEvent {
  /** The code's text. */
  data: string;
}
export type CodeHandler = (event: CodeEvent) => unknown;

/** EAN readers put a 0 before a UPC code; companies that keep UPC codes switch it off in the settings. */
export const withoutUpcZero = (code: string, isUpcMode: boolean): string =>
  isUpcMode && code.length > 1 && code.startsWith('0') ? code.slice(1) : code;

const handleCode = async (code: string, onCode: CodeHandler): Promise<void> => {
  void playBeep();
  await onCode({ data: withoutUpcZero(code, data.isUpcBarcodeMode) });
};

/** One for all scanners: a code still before the camera must not be read again by the next screen. */
let isCameraFree = true;

/**
 * A camera sees the same code many times a second. After each one that is taken, all are ignored until its owner
 * is done with it and the quiet period is over.
 */
export async function handleCameraCode(code: string, onCode: CodeHandler, quietMs: number): Promise<void> {
  if (!isCameraFree) return;
  isCameraFree = false;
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

/** Typed codes are all meant, however fast they come: each waits until the one before it is done. */
export function handleTypedCode(code: string, onCode: CodeHandler): Promise<void> {
  const taken = lastTypedCode.then(() => handleCode(code, onCode));
  lastTypedCode = taken.catch(() => {});
  return taken;
}

/** Who looks at the shelf hears it. */
export function showRefusal(text: string, reason: string): void {
  void playErrorSound();
  infoPanel.updatePanel(`${text} ${translate._(reason)}`, 'Warning');
}

/** A code was scanned where only a number can stand. */
export const showCodeRefused = (code: string): void => showRefusal(code, 'bir barkod, buraya yazılmadı.');

/** Digits were typed where each code stands for one. */
export const showQuantityRefused = (text: string): void => showRefusal(text, 'bir miktar, buraya yazılmadı.');
