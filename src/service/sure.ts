import { data } from '@/core/data';
import type { Row } from '@/core/keys';
import type { Outcome } from '@/core/webservice';
import { deliver, type Sent } from '@/framework/delivery/deliver';
import type { Io } from '@/framework/io';

const AGAIN = 'Tekrar Dene';

/** Tells later whether the user has logged out since: nobody is asked for anything on the way to the next login. */
export function watchLogin(): () => boolean {
  const isIn = !!data.session_id;
  return () => isIn && !data.session_id;
}

interface More {
  /** It had gone out before, and nobody has answered. */
  isAgain?: boolean;
  /** The network has made more of it than the user. */
  twins?: () => void;
}

/** Sends for as long as the user wants. `find` answers what was stored, if anything; undefined when nobody can tell. */
export async function surely(
  io: Io,
  lost: string,
  send: () => Promise<Outcome>,
  find: () => Promise<Row[] | undefined>,
  { isAgain, twins }: More = {},
): Promise<Outcome> {
  let before: Sent | undefined = isAgain ? { at: Date.now() } : undefined;
  const isLoggedOut = watchLogin();
  for (;;) {
    const fate = await deliver<Sent>({
      before,
      now: () => ({}),
      mark: async sent => {
        before = sent;
      },
      send,
      find: async () => {
        const own = await find();
        return own && { own };
      },
      ask: async () => undefined,
      twins,
    });
    if (fate.state === 'stored') return { state: 'done', reply: fate.reply };
    if (isLoggedOut()) return { state: 'unknown' };
    if (fate.state === 'refused') return { ...fate, reasons: [...fate.reasons] };
    const again = await io.ask('Uyarı!', lost, [AGAIN, 'Vazgeç'], 'Warning');
    if (again !== AGAIN) return { state: 'unknown' };
  }
}
