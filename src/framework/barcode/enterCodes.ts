import type { Row } from '@/core/keys';
import type { Outcome } from '@/core/webservice';
import type { LineId } from '../session/editingSession';
import { type SessionRoad, scanInto } from '../session/road';

interface Entered {
  outcome: Outcome<any>;
  /** The record's lines as they were before these codes were sent. */
  before: Map<LineId, Row>;
  /** As far as we know none of the codes has reached the server: they are sent again when there is a connection. */
  unsent?: boolean;
}

/** Codes without an answer, by the first of them. */
const unheard = new WeakMap<Row, Entered>();

/**
 * Sends codes into a record. Where they went out before without an answer, the record is looked at first: they can be in.
 * Undefined: the user doesn't go on.
 */
export async function enterCodes(
  road: SessionRoad,
  kind: string,
  rows: Row[],
  line?: LineId,
): Promise<Entered | undefined> {
  const { session } = road;
  const [first] = rows as [Row];
  const last = unheard.get(first);
  if (last) {
    if (!(await road.renewed())) return undefined;
    // The record can't be read now, so nothing is sent. `before` is the record as it stands: what colleagues have
    // added since the first try isn't taken for these codes.
    if (!(await session.refresh())) return { ...last, before: session.linesById(), unsent: true };
    unheard.delete(first);
    if (session.wasDone(last.outcome)) return { ...last, unsent: false };
  }
  const entered = await scanInto(road, kind, rows, line);
  if (entered?.outcome.state !== 'unknown' || session.wasDone(entered.outcome)) return entered;
  unheard.set(first, entered);
  // After the first try without an answer the codes go again by themselves; after the second the user has to look.
  return { ...entered, unsent: !last || entered.outcome.unsent };
}
