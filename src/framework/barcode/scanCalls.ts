import type { Row } from '@/core/keys';
import { Observable } from '@/core/observable';
import { wait } from '@/core/timeout';
import { type CallOutcome, webservice } from '@/core/webservice';

/** Sends calls of scanned codes. Tests replace it. */
export interface ScanTransport {
  /**
   * Calls the server once, without messages: the list of codes shows how each of them fares. If the login has ended,
   * returns "unknown" with `unsent`, as for a call that never left the device, so that the caller repeats it after the
   * next login. `ms`: how long to wait for the answer.
   */
  send(method: string, args: Row, ms?: number): Promise<CallOutcome>;
  /** Waits three seconds, then checks the connection. */
  waitBeforeRetry(): Promise<void>;
}

const SECONDS = 1000;
/** How long to wait for a call that changes something. It is long, as such a call isn't repeated without an answer. */
const CHANGE_TIMEOUT_MS = 30 * SECONDS;
/** How long to wait for a call that only reads, at the first, second and third try. */
const READ_TIMEOUTS_MS = [4 * SECONDS, 10 * SECONDS, CHANGE_TIMEOUT_MS];

/** What a call gets because the login had ended. */
const LOGIN_LOST: CallOutcome = { state: 'unknown', unsent: true };

async function sendSilently(method: string, args: Row, ms = CHANGE_TIMEOUT_MS): Promise<CallOutcome> {
  const answer = await webservice.call(method, args, { silent: true, ms });
  return answer.state === 'refused' && answer.isLoginLost ? LOGIN_LOST : answer;
}

export const scanTransport: ScanTransport = {
  send: sendSilently,
  async waitBeforeRetry() {
    await wait(3 * SECONDS);
    await webservice.pingWs();
  },
};

/** Calls the server for scanned codes, and repeats calls on a bad connection where that is safe. */
export class ScanCalls {
  /** What a call is waiting for; undefined if none is. */
  readonly waitsFor = new Observable<'connection' | 'login' | undefined>(undefined);
  /** The screen is closed: nothing is sent again. */
  isClosed = false;

  constructor(readonly transport: ScanTransport = scanTransport) {}

  /** Call it when the screen is closed. */
  close(): void {
    this.isClosed = true;
  }

  /** Sends a reading call ahead of time. `callWithRetry` takes its promise as `startedCall`. */
  startReading = (method: string, args: Row): Promise<CallOutcome> =>
    this.transport.send(method, args, READ_TIMEOUTS_MS[0]);

  /**
   * Calls the server without messages. A call that never left the device is repeated until it is answered or the screen
   * closes. If only the user can make the login that it waits for, he is asked for the password once, not for each call.
   * One that was sent without an answer is repeated only with `onlyReads`, twice: a change would count double, so
   * "unknown" comes back. `startedCall`: the first try, if it is under way already.
   */
  async callWithRetry(
    method: string,
    args: Row,
    { onlyReads, startedCall }: { onlyReads?: true; startedCall?: Promise<CallOutcome> } = {},
  ): Promise<CallOutcome> {
    for (let tries = 0; ; tries++) {
      const began = Date.now();
      const ms = onlyReads ? (READ_TIMEOUTS_MS[tries] ?? CHANGE_TIMEOUT_MS) : CHANGE_TIMEOUT_MS;
      const answer = await ((!tries && startedCall) || this.transport.send(method, args, ms));
      const mayRepeat =
        answer.state === 'unknown' && (answer.unsent || (onlyReads && tries < READ_TIMEOUTS_MS.length - 1));
      const waitsFor = !mayRepeat ? undefined : answer === LOGIN_LOST ? 'login' : 'connection';
      const mustAskForLogin = waitsFor === 'login' && this.waitsFor.get() !== 'login';
      this.waitsFor.set(waitsFor);
      if (!mayRepeat || this.isClosed) return answer;
      // After a long wait for the answer no further pause is needed.
      if (Date.now() - began < READ_TIMEOUTS_MS[0]! / 2) await this.transport.waitBeforeRetry();
      // Not before that pause: a quantity typed right after the scan would go into the question.
      if (mustAskForLogin) webservice.askForCredential();
    }
  }
}
