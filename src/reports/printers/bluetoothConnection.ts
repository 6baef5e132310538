import { bluetoothPrinter, type PrinterDevice } from '@/platform/printers';
import { createPrintQueue, sendPackets } from './printQueue';

/** The printer that the app is connected to. The connection stays open after the screen was closed. */
let connected: PrinterDevice | undefined;
const printInTurn = createPrintQueue();
/** Aborting it ends the print that is running. */
let runningPrint = new AbortController();

/**
 * Connects to a printer, and ends the connection to another one. Returns true for a new connection, false if the
 * printer was already connected. Rejects with a text for the user if the printer can't be reached.
 */
async function connect(device: PrinterDevice): Promise<boolean> {
  const open = await bluetoothPrinter.isConnected();
  if (open && connected?.id === device.id) return false;
  if (open) await bluetoothPrinter.disconnect();
  await bluetoothPrinter.connect(device.id);
  connected = device;
  return true;
}

interface PrintProgress {
  /** Called if an earlier print is still running. */
  onWait: () => void;
  /** Called when the printer is connected; `isNew`: it wasn't before. */
  onConnected: (isNew: boolean) => void;
  /** Called with the number of packets that were sent so far, first with 0. */
  onSent: (count: number) => void;
}

/** The app's connection to a Bluetooth printer. It prints one report after the other. */
export const bluetoothConnection = {
  connectedPrinter: async (): Promise<PrinterDevice | undefined> =>
    (await bluetoothPrinter.isConnected()) ? connected : undefined,

  /**
   * Prints packets, with a pause of `pause` milliseconds after each. Returns true once all were sent, and also if the
   * user has stopped the print. Returns false if the printer stopped taking packets: the ones before are on paper.
   * Rejects if it can't be reached. The caller tells the user.
   */
  print: (
    device: PrinterDevice,
    packets: readonly Uint8Array[],
    pause: number,
    { onWait, onConnected, onSent }: PrintProgress,
  ): Promise<boolean> =>
    printInTurn(async () => {
      runningPrint = new AbortController();
      const { signal } = runningPrint;
      let done = false;
      let sent = 0;
      /** Connects and sends all packets. Returns false if the printer stops taking them. */
      const send = async (): Promise<boolean> => {
        const isNew = await connect(device);
        onConnected(isNew);
        const count = (now: number) => {
          sent = now;
          onSent(now);
        };
        const isDone = await sendPackets(packets, bluetoothPrinter.print, pause, count, signal);
        if (isDone || isNew || sent || signal.aborted) return isDone;
        // If the printer was switched off meanwhile, the old connection seems open until something is sent.
        await bluetoothPrinter.disconnect();
        return send();
      };
      onSent(0);
      try {
        done = await send();
      } catch (error) {
        if (!signal.aborted) throw error;
      } finally {
        // The next print connects anew.
        if (!done) await bluetoothPrinter.disconnect();
      }
      return done || signal.aborted;
    }, onWait),

  /** Ends the running print, also if the printer has no paper and takes nothing more. Prints that wait go on. */
  async stop(): Promise<void> {
    runningPrint.abort();
    await bluetoothPrinter.disconnect();
  },

  /** Disconnects the printer after all running prints. The next print connects again by itself. */
  close: (): Promise<void> => printInTurn(() => bluetoothPrinter.disconnect()),
};
