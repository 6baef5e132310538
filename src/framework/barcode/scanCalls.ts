import { Cell } from '@/core/cell';
import type { Row } from '@/core/keys';
import { type Outcome, webservice } from '@/core/webservice';

/** What scanning needs of the outside. Tests bring their own. */
export interface Wire {
  send(method: string, args: Row, ms?: number): Promise<Outcome>;
  /** Until another try makes sense. */
  pause(): Promise<void>;
}

const SECONDS = 1000;
/** What is carried out only once has all this time. */
const BOOKS = 30 * SECONDS;
/** A question that gets no answer is asked again, each time with more patience: the connection may just be slow. */
const READS = [4 * SECONDS, 10 * SECONDS, BOOKS];

async function send(method: string, args: Row, ms = BOOKS): Promise<Outcome> {
  // Whoever scans has no eyes for messages about the connection: the codes themselves say how they fare.
  const answer = await webservice.call(method, args, { silent: true, ms });
  // Nothing was carried out: it goes out by itself once there is a login again.
  return answer.state === 'refused' && answer.dropped ? { state: 'unknown', unsent: true } : answer;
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
  readonly offline = new Cell(false);
  private left = false;

  constructor(readonly io: Wire = wire) {}

  /** The screen is gone: nobody waits for a connection any more. */
  close(): void {
    this.left = true;
  }

  /** Asks the first time, for whoever wants the answer only later. */
  begin = (method: string, args: Row): Promise<Outcome> => this.io.send(method, args, READS[0]);

  /** What wasn't sent, or only reads, is sent when it can be; what was sent without an answer never by itself. */
  async ask(method: string, args: Row, { reads, first }: { reads?: true; first?: Promise<Outcome> } = {}) {
    for (let turn = 0; ; turn++) {
      const began = Date.now();
      const ms = reads ? (READS[turn] ?? BOOKS) : BOOKS;
      const answer = await ((!turn && first) || this.io.send(method, args, ms));
      const free = answer.state === 'unknown' && (answer.unsent || (reads && turn < READS.length - 1));
      this.offline.set(!!free);
      if (!free || this.left) return answer;
      // Silence was a pause already.
      if (Date.now() - began < READS[0]! / 2) await this.io.pause();
    }
  }
}
