import { parseJson } from '@/core/json';
import type { PrinterDevice } from '@/platform/printers';
import { storage } from '@/platform/storage';
import { type PrinterKind, printerKinds } from './printerBytes';

/** Packet sizes in bytes, with their labels. */
export const packetSizeChoices = [64, 128, 256, 512].map(size => [size, String(size)] as const);
/** Pauses in milliseconds, with their labels in seconds. */
export const pauseChoices = [500, 1000, 1500, 2000].map(ms => [ms, String(ms / 1000)] as const);

export interface PrinterSettings {
  device?: PrinterDevice;
  kind: PrinterKind;
  /** Size of a packet in bytes. */
  packet: number;
  /** Pause after each packet, in milliseconds. */
  pause: number;
}

/** Returns the key of the option that was stored, or the first option's if the stored one isn't offered any more. */
const storedChoice = <K>(options: readonly (readonly [K, string])[], value: unknown): K =>
  (options.find(([key]) => String(key) === String(value)) ?? options[0]!)[0];

/** Returns the printer in a stored text. Undefined if there is none, or the text is damaged. */
function parseDevice(text: string | undefined): PrinterDevice | undefined {
  try {
    const device = text ? (parseJson(text) as PrinterDevice) : undefined;
    return device?.id ? device : undefined;
  } catch {
    return undefined;
  }
}

/** Settings of the Bluetooth printer. They are stored on the device, for all of its users. */
export const printerSettings = {
  /** What was never stored has its first choice, and there is no printer. */
  async read(): Promise<PrinterSettings> {
    const [device, kind, packet, pause] = await Promise.all(
      ['selectedDevice', 'selectedBrand', 'selectedCacheSize', 'selectedDelayTime'].map(storage.get),
    );
    return {
      device: parseDevice(device),
      kind: storedChoice(printerKinds, kind),
      packet: storedChoice(packetSizeChoices, packet),
      pause: storedChoice(pauseChoices, pause),
    };
  },
  /** Keeps the stored printer if `device` is undefined. Never rejects. */
  async write({ device, kind, packet, pause }: PrinterSettings): Promise<void> {
    await Promise.all([
      device && storage.set('selectedDevice', JSON.stringify(device)),
      storage.set('selectedBrand', kind),
      storage.set('selectedCacheSize', String(packet)),
      storage.set('selectedDelayTime', String(pause)),
    ]).catch(() => {});
  },
};
