import type { Row } from '@/core/keys';
import { Observable } from '@/core/observable';
import { type CallOutcome, webservice } from '@/core/webservice';

/** What scanning needs of the outside. Tests bring their own. */
export interface Wire {
  send(method: string, args: Row, ms?: number): Promise<CallOutcome>;
  /** Waits a moment before the next try. */
  pause(): Promise<void>;
}

const SECONDS = 1000;
/** How long we wait for a call that changes something, as it isn't sent a second time by itself. */
const BOOKS = 30 * SECONDS;
/**
 * How long we wait for a call that only reads: it is repeated, each time with a longer wait, as the connection may
 * just be slow.
 */
const READS = [4 * SECONDS, 10 * SECONDS, BOOKS];

async function send(method: string, args: Row, ms = BOOKS): Promise<CallOutcome> {
  // Whoever scans has no eyes for messages about the connection: the codes themselves say how they fare.
  const answer = await webservice.call(method, args, { silent: true, ms });
  // Nothing was carried out: it goes out by itself once there is a login again.
  return answer.state === 'refused' && answer.isLoginLost ? { state: 'unknown', unsent: true } : answer;
}

export const wire: Wire = {
  send,
  async pause() {
    await new Promise(resolve => setTimeout(resolve, 3 * SECONDS));
    await webservice.pingWs();
  },
};

/** The calls behind read codes, for halls where the connection comes and goes. */
export class ScanCalls {
  /** There is no connection: codes wait for it. */
  readonly offline = new Observable(false);
  private left = false;

  constructor(readonly io: Wire = wire) {}

  /** The screen is gone: nobody waits for a connection any more. */
  close(): void {
    this.left = true;
  }

  /** Sends a question before its answer is needed; `ask` takes it over as `first`. */
  begin = (method: string, args: Row): Promise<CallOutcome> => this.io.send(method, args, READS[0]);

  /**
   * Repeats a call that never left the device, or that only reads. A change that was sent and got no answer is never
   * repeated by itself: it would count twice.
   */
  async ask(
    method: string,
    args: Row,
    { reads, first }: { reads?: true; first?: Promise<CallOutcome> } = {},
  ) {
    for (let tries = 0; ; tries++) {
      const began = Date.now();
      const ms = reads ? (READS[tries] ?? BOOKS) : BOOKS;
      const answer = await ((!tries && first) || this.io.send(method, args, ms));
      const free = answer.state === 'unknown' && (answer.unsent || (reads && tries < READS.length - 1));
      this.offline.set(!!free);
      if (!free || this.left) return answer;
      // After a long wait for the answer no further pause is needed.
      if (Date.now() - began < READS[0]! / 2) await this.io.pause();
    }
  }
}
