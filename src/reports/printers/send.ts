const RETRIES = 3;
const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

/**
 * One packet after the other, each followed by a pause in which the printer catches up. False when one fails
 * again and again, or when the signal ends it; what went before is on paper.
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

export const WAITS = 'Önceki yazdırma bitince başlayacak.';

/**
 * For what goes to one printer: a print starts when the one before it is done, or its lines would stand among those of
 * another customer. `onWait` hears that it has to wait.
 */
export function printQueue() {
  let last: Promise<unknown> = Promise.resolve();
  let open = 0;
  return <T>(print: () => Promise<T>, onWait: () => void = () => {}): Promise<T> => {
    if (open++) onWait();
    const done = last.then(print).finally(() => open--);
    last = done.catch(() => {});
    return done;
  };
}

/** "192.168.1.50:9100"; undefined without a usable port. */
export function addressOf(text: string): { host: string; port: number } | undefined {
  const [, host, digits] = /^\s*([^\s:/]+)\s*:\s*(\d{1,5})\s*$/.exec(text) ?? [];
  const port = Number(digits);
  return host && port > 0 && port < 65536 ? { host, port } : undefined;
}
