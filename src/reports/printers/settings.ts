import { parseJson } from '@/core/json';
import type { PrinterDevice } from '@/platform/printers';
import { storage } from '@/platform/storage';
import { type PrinterKind, printerKinds } from './streams';

export const packetSizes = [64, 128, 256, 512].map(size => [size, String(size)] as const);
/** Milliseconds; the labels are seconds. */
export const pauses = [500, 1000, 1500, 2000].map(ms => [ms, String(ms / 1000)] as const);

export interface PrinterSettings {
  device?: PrinterDevice;
  kind: PrinterKind;
  packet: number;
  pause: number;
}

const oneOf = <K>(options: readonly (readonly [K, string])[], value: unknown): K =>
  (options.find(([key]) => String(key) === String(value)) ?? options[0]!)[0];

function deviceOf(text: string | undefined): PrinterDevice | undefined {
  try {
    const device = text ? (parseJson(text) as PrinterDevice) : undefined;
    return device?.id ? device : undefined;
  } catch {
    return undefined;
  }
}

/** How the phone's own printer is spoken to. Kept on the device; who logs in makes no difference. */
export const printerSettings = {
  async read(): Promise<PrinterSettings> {
    const [device, kind, packet, pause] = await Promise.all(
      ['selectedDevice', 'selectedBrand', 'selectedCacheSize', 'selectedDelayTime'].map(storage.get),
    );
    return {
      device: deviceOf(device),
      kind: oneOf(printerKinds, kind),
      packet: oneOf(packetSizes, packet),
      pause: oneOf(pauses, pause),
    };
  },
  async write({ device, kind, packet, pause }: PrinterSettings): Promise<void> {
    await Promise.all([
      device && storage.set('selectedDevice', JSON.stringify(device)),
      storage.set('selectedBrand', kind),
      storage.set('selectedCacheSize', String(packet)),
      storage.set('selectedDelayTime', String(pause)),
    ]).catch(() => {});
  },
};
