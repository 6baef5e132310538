const RETRIES = 3;
const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

/**
 * One packet after the other, each followed by a pause in which the printer catches up. False when one fails
 * again and again; what went before it is on paper.
 */
export async function sendPackets(
  packets: readonly Uint8Array[],
  write: (packet: Uint8Array) => Promise<unknown>,
  pause: number,
  onSent: (count: number) => void = () => {},
): Promise<boolean> {
  for (const [at, packet] of packets.entries()) {
    for (let failed = 0; ; failed++) {
      const sent = await write(packet).then(
        () => true,
        () => false,
      );
      if (!sent && failed === RETRIES) return false;
      await wait(pause);
      if (sent) break;
    }
    onSent(at + 1);
  }
  return true;
}

/** "192.168.1.50:9100"; undefined without a usable port. */
export function addressOf(text: string): { host: string; port: number } | undefined {
  const [, host, digits] = /^\s*([^\s:/]+)\s*:\s*(\d{1,5})\s*$/.exec(text) ?? [];
  const port = Number(digits);
  return host && port > 0 && port < 65536 ? { host, port } : undefined;
}
