import { type Io, mayRemove } from '@/framework/io';

/**
 * Asks with what is there now, and once more where that has changed over the question: what a colleague has counted
 * meanwhile would go, too. `read`: undefined when there is nothing to remove, or nobody can say.
 */
export async function mayRemoveNow(
  io: Pick<Io, 'ask'>,
  read: () => Promise<string | undefined>,
): Promise<boolean> {
  let asked: string | undefined;
  for (;;) {
    const now = await read();
    if (now === undefined || now === asked) return !!now;
    if (!(await mayRemove(io, now))) return false;
    asked = now;
  }
}
