import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { translate } from '@/core/translate';
import { playBeep, playErrorSound } from '@/platform/sound';

interface ReadEvent {
  /** The code's text. */
  data: string;
}
export type Received = (event: ReadEvent) => unknown;

/** EAN readers put a 0 before a UPC code; companies that keep UPC codes switch it off in the settings. */
export const codeText = (code: string, upc: boolean): string =>
  upc && code.length > 1 && code.startsWith('0') ? code.slice(1) : code;

const hand = async (code: string, received: Received): Promise<void> => {
  void playBeep();
  await received({ data: codeText(code, data.isUpcBarcodeMode) });
};

/** One for all scanners: a code still before the camera must not be read again by the next screen. */
let listening = true;

/**
 * A camera sees the same code many times a second. After each one that is taken, all are ignored until its owner
 * is done with it and the quiet period is over.
 */
export async function takeSeen(code: string, received: Received, quietMs: number): Promise<void> {
  if (!listening) return;
  listening = false;
  try {
    await hand(code, received);
  } catch (error) {
    listening = true;
    throw error;
  }
  setTimeout(() => {
    listening = true;
  }, quietMs);
}

let last: Promise<unknown> = Promise.resolve();

/** Typed codes are all meant, however fast they come: each waits until the one before it is done. */
export function takeTyped(code: string, received: Received): Promise<void> {
  const taken = last.then(() => hand(code, received));
  last = taken.catch(() => {});
  return taken;
}

/** Who looks at the shelf hears it. */
export function refuse(text: string, why: string): void {
  void playErrorSound();
  infoPanel.updatePanel(`${text} ${translate._(why)}`, 'Warning');
}

/** A code was scanned where only a number can stand. */
export const refuseCode = (code: string): void => refuse(code, 'bir barkod, buraya yazılmadı.');

/** Digits were typed where each code stands for one. */
export const refuseQuantity = (text: string): void => refuse(text, 'bir miktar, buraya yazılmadı.');
