import { Cell } from '@/core/cell';
import { data } from '@/core/data';
import type { Row } from '@/core/keys';
import { isCode, type Outcome, webservice } from '@/core/webservice';

/** What scanning needs of the outside. Tests bring their own. */
export interface Wire {
  send(method: string, args: Row): Promise<Outcome>;
  /** Until another try makes sense. */
  pause(): Promise<void>;
}

const SECONDS = 1000;

async function send(method: string, args: Row): Promise<Outcome> {
  const { sessionSerial } = data;
  // Whoever scans has no eyes for messages about the connection: the codes themselves say how they fare.
  const options = { silent: true, repeats: true, ms: 30 * SECONDS };
  const ask = () => webservice.call(method, args, options);
  const answer = await ask();
  // Refused for its old session alone: nothing was carried out, and there is a new one now.
  const renewed =
    answer.state === 'refused' && isCode(answer.reply, 401) && data.sessionSerial !== sessionSerial;
  return renewed ? ask() : answer;
}

export const wire: Wire = {
  send,
  async pause() {
    await new Promise(resolve => setTimeout(resolve, 3 * SECONDS));
    await webservice.pingWs();
  },
};

const TRIES = 3;

/** The calls behind read codes, for halls where the connection comes and goes. */
export class Patience {
  /** There is no connection: codes wait for it. */
  readonly offline = new Cell(false);
  private left = false;

  constructor(readonly io: Wire = wire) {}

  /** The screen is gone: nobody waits for a connection any more. */
  close(): void {
    this.left = true;
  }

  /** What wasn't sent, or only reads, is sent when it can be; what was sent without an answer never by itself. */
  async ask(method: string, args: Row, { reads, first }: { reads?: true; first?: Promise<Outcome> } = {}) {
    for (let turn = 1; ; turn++) {
      const answer = await ((turn === 1 && first) || this.io.send(method, args));
      const free = answer.state === 'unknown' && (answer.unsent || (reads && turn < TRIES));
      this.offline.set(!!free);
      if (!free || this.left) return answer;
      await this.io.pause();
    }
  }
}
