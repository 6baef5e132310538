import type { Row } from '@/core/keys';
import type { Outcome } from '@/core/webservice';
import type { Detail } from './journal';

export type PushVerb = 'push_line' | 'pop_line' | 'pop_n_forget_line' | 'delete_line';

const GIVEN_UP: Outcome<any> = { state: 'refused', reply: { code: -1 }, reasons: [] };

/**
 * One line or footer item while it is edited. The server keeps its old state from `push_line` on, so each edit has to
 * end with `keep` or `undo`.
 */
export class ItemEdit {
  constructor(
    /** Whether the server holds the item's old state. */
    private readonly isPushed: () => boolean,
    private readonly inTurn: (step: () => Promise<Outcome<any>>) => Promise<Outcome<any>>,
    private readonly verb: (verb: PushVerb) => Promise<Outcome<any>>,
    private readonly send: (field: string, value: unknown, pairs?: Row[]) => Promise<Outcome<any>>,
    private readonly read: () => Row | undefined,
    private readonly takeBack: 'pop_line' | 'delete_line',
    private readonly sendDetail?: (detail: Detail) => Promise<Outcome<any>>,
  ) {}

  /** From then on nothing changes it any more: neither what still waits to be sent, nor a code that is found late. */
  private isGivenUp = false;

  get item(): Row | undefined {
    return this.read();
  }

  begin = () => this.inTurn(() => this.verb('push_line'));

  private changing(send: () => Promise<Outcome<any>>): Promise<Outcome<any>> {
    return this.inTurn(async () => {
      if (this.isGivenUp) return GIVEN_UP;
      if (!this.isPushed()) {
        const pushed = await this.verb('push_line');
        if (pushed.state !== 'done') return pushed;
      }
      return send();
    });
  }

  change = (field: string, value: unknown, pairs?: Row[]) =>
    this.changing(() => this.send(field, value, pairs));

  detail = (detail: Detail) => this.changing(() => this.sendDetail!(detail));

  private end(verb: PushVerb): Promise<Outcome<any>> {
    return this.inTurn(async () =>
      this.isPushed() ? this.verb(verb) : { state: 'done', reply: { code: 200 } },
    );
  }
  keep = () => this.end('pop_n_forget_line');
  undo = async () => {
    this.isGivenUp = true;
    const outcome = await this.end(this.takeBack);
    this.isGivenUp = outcome.state === 'done';
    return outcome;
  };
}
