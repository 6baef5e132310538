import { bluetoothPrinter, type PrinterDevice } from '@/platform/printers';
import { printQueue, sendPackets } from './send';

/** The printer at the other end of the open connection, which outlives the screen that opened it. */
let connected: PrinterDevice | undefined;
const inTurn = printQueue();
/** Ends the print that is on its way. */
let running = new AbortController();

/** True when a new connection was made. */
async function connect(device: PrinterDevice): Promise<boolean> {
  const open = await bluetoothPrinter.isConnected();
  if (open && connected?.id === device.id) return false;
  if (open) await bluetoothPrinter.disconnect();
  await bluetoothPrinter.connect(device.id);
  connected = device;
  return true;
}

interface Steps {
  /** An earlier print isn't done yet. */
  onWait: () => void;
  onConnected: (isNew: boolean) => void;
  onSent: (count: number) => void;
}

export const printerConnection = {
  current: async (): Promise<PrinterDevice | undefined> =>
    (await bluetoothPrinter.isConnected()) ? connected : undefined,

  /** False when the printer stopped taking packets; rejects when it can't be reached. Who stops a print knows it. */
  print: (
    device: PrinterDevice,
    packets: readonly Uint8Array[],
    pause: number,
    { onWait, onConnected, onSent }: Steps,
  ): Promise<boolean> =>
    inTurn(async () => {
      running = new AbortController();
      const { signal } = running;
      let done = false;
      let sent = 0;
      const send = async (): Promise<boolean> => {
        const isNew = await connect(device);
        onConnected(isNew);
        const count = (now: number) => {
          sent = now;
          onSent(now);
        };
        const isDone = await sendPackets(packets, bluetoothPrinter.print, pause, count, signal);
        if (isDone || isNew || sent || signal.aborted) return isDone;
        // A printer that slept leaves a connection that looks open until something is sent.
        await bluetoothPrinter.disconnect();
        return send();
      };
      onSent(0);
      try {
        done = await send();
      } catch (error) {
        if (!signal.aborted) throw error;
      } finally {
        // The next print makes its own connection.
        if (!done) await bluetoothPrinter.disconnect();
      }
      return done || signal.aborted;
    }, onWait),

  /** Also when the printer has run out of paper and takes nothing more. The next print goes on. */
  async stop(): Promise<void> {
    running.abort();
    await bluetoothPrinter.disconnect();
  },

  /** The next print connects anew. */
  close: (): Promise<void> => inTurn(() => bluetoothPrinter.disconnect()),

  /** Taken over from a caller that kept it. */
  adopt(device: PrinterDevice | undefined) {
    if (device?.id) connected ??= device;
  },
};
