import { wait } from '@/core/timeout';

const RETRIES = 3;

/**
 * Sends packets one after the other, with a pause of so many milliseconds after each. Tries each up to four times.
 * Returns false if one fails each time or `signal` is aborted: the packets before it are on paper. `onSent` is called
 * with the number of packets sent so far.
 */
export async function sendPackets(
  packets: readonly Uint8Array[],
  write: (packet: Uint8Array) => Promise<unknown>,
  pause: number,
  onSent: (count: number) => void = () => {},
  signal?: AbortSignal,
): Promise<boolean> {
  for (const [at, packet] of packets.entries()) {
    for (let failed = 0; ; failed++) {
      if (signal?.aborted) return false;
      const sent = await write(packet).then(
        () => true,
        () => false,
      );
      if (!sent && (failed === RETRIES || signal?.aborted)) return false;
      await wait(pause);
      if (sent) break;
    }
    onSent(at + 1);
  }
  return true;
}

/** Shown while an earlier print is running. */
export const WAITING_TEXT = 'Önceki yazdırma bitince başlayacak.';

/**
 * Returns a function that runs a print once all earlier ones of this queue are done, and returns what the print
 * returns. It calls `onWait` first if there is an earlier one. A print that fails doesn't stop the next ones.
 */
export function createPrintQueue(): <T>(print: () => Promise<T>, onWait?: () => void) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  let unfinished = 0;
  return <T>(print: () => Promise<T>, onWait: () => void = () => {}): Promise<T> => {
    if (unfinished++) onWait();
    const done = last.then(print).finally(() => unfinished--);
    last = done.catch(() => {});
    return done;
  };
}

/** Returns host and port of a typed address: "192.168.1.50:9100". Undefined if the port is missing or invalid. */
export function parseAddress(text: string): { host: string; port: number } | undefined {
  const [, host, digits] = /^\s*([^\s:/]+)\s*:\s*(\d{1,5})\s*$/.exec(text) ?? [];
  const port = Number(digits);
  return host && port > 0 && port < 65536 ? { host, port } : undefined;
}
