import type { Row } from '@/core/keys';
import { Observable } from '@/core/observable';
import { type CallOutcome, webservice } from '@/core/webservice';

/** What scanning needs of the outside. Tests bring their own. */
export interface ScanTransport {
  send(method: string, args: Row, ms?: number): Promise<CallOutcome>;
  /** Waits a moment before the next try. */
  waitBeforeRetry(): Promise<void>;
}

const SECONDS = 1000;
/** How long we wait for a call that changes something, as it isn't sent a second time by itself. */
const CHANGE_TIMEOUT_MS = 30 * SECONDS;
/**
 * How long we wait for a call that only reads: it is repeated, each time with a longer wait, as the connection may
 * just be slow.
 */
const READ_TIMEOUTS_MS = [4 * SECONDS, 10 * SECONDS, CHANGE_TIMEOUT_MS];

async function send(method: string, args: Row, ms = CHANGE_TIMEOUT_MS): Promise<CallOutcome> {
  // Whoever scans has no eyes for messages about the connection: the codes themselves say how they fare.
  const answer = await webservice.call(method, args, { silent: true, ms });
  // Nothing was carried out: it goes out by itself once there is a login again.
  return answer.state === 'refused' && answer.isLoginLost ? { state: 'unknown', unsent: true } : answer;
}

export const scanTransport: ScanTransport = {
  send,
  async waitBeforeRetry() {
    await new Promise(resolve => setTimeout(resolve, 3 * SECONDS));
    await webservice.pingWs();
  },
};

/** The calls behind read codes, for halls where the connection comes and goes. */
export class ScanCalls {
  /** There is no connection: codes wait for it. */
  readonly isOffline = new Observable(false);
  private isClosed = false;

  constructor(readonly transport: ScanTransport = scanTransport) {}

  /** The screen is gone: nobody waits for a connection any more. */
  close(): void {
    this.isClosed = true;
  }

  /** Sends a question before its answer is needed; `ask` takes it over as `first`. */
  startReading = (method: string, args: Row): Promise<CallOutcome> =>
    this.transport.send(method, args, READ_TIMEOUTS_MS[0]);

  /**
   * Repeats a call that never left the device, or that only reads. A change that was sent and got no answer is never
   * repeated by itself: it would count twice.
   */
  async callWithRetry(
    method: string,
    args: Row,
    { onlyReads, startedCall }: { onlyReads?: true; startedCall?: Promise<CallOutcome> } = {},
  ) {
    for (let tries = 0; ; tries++) {
      const began = Date.now();
      const ms = onlyReads ? (READ_TIMEOUTS_MS[tries] ?? CHANGE_TIMEOUT_MS) : CHANGE_TIMEOUT_MS;
      const answer = await ((!tries && startedCall) || this.transport.send(method, args, ms));
      const mayRepeat =
        answer.state === 'unknown' && (answer.unsent || (onlyReads && tries < READ_TIMEOUTS_MS.length - 1));
      this.isOffline.set(!!mayRepeat);
      if (!mayRepeat || this.isClosed) return answer;
      // After a long wait for the answer no further pause is needed.
      if (Date.now() - began < READ_TIMEOUTS_MS[0]! / 2) await this.transport.waitBeforeRetry();
    }
  }
}
