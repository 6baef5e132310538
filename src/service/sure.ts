import type { Row } from '@/core/keys';
import type { Outcome } from '@/core/webservice';
import type { Io } from '@/framework/io';

const AGAIN = 'Tekrar Dene';

/**
 * Sends for as long as the user wants. What got no answer may have been done: it is looked for before it goes out again.
 * `find` answers the reply that was missed, null when nothing was done, undefined when nobody can tell.
 */
export async function surely(
  io: Io,
  lost: string,
  send: () => Promise<Outcome>,
  find: () => Promise<Row | null | undefined>,
): Promise<Outcome> {
  for (;;) {
    const outcome = await send();
    if (outcome.state !== 'unknown') return outcome;
    let missed = outcome.unsent ? null : undefined;
    do {
      if ((await io.ask('Uyarı!', lost, [AGAIN, 'Vazgeç'], 'Warning')) !== AGAIN) return outcome;
      const found = missed === null ? null : await find();
      if (found) return { state: 'done', reply: { code: 200, ...found } };
      missed = found;
    } while (missed === undefined);
  }
}
