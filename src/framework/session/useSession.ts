import { useObservable } from '@/core/observable';
import type { FooterItem } from '@/core/records/documents';
import type { EditingSession, LineId, Row } from './editingSession';
import type { SessionState } from './localRecord';

interface SessionView<L extends Row> extends SessionState {
  lines: L[];
  footers: FooterItem[];
  findLine(id: LineId): L | undefined;
}

/**
 * React hook: returns the session's state, lines and footer items (discounts and costs), and draws the component again
 * when they change. Both lists are empty as long as the record isn't open. `findLine` gives undefined for a deleted
 * line.
 */
export function useSession<L extends Row>(session: EditingSession<Row, L>): SessionView<L> {
  const state = useObservable(session.observableState);
  const { protocol } = session;
  const lines: L[] = state.document?.[protocol.linesField] ?? [];
  const footers: FooterItem[] = (protocol.footersField && state.document?.[protocol.footersField]) || [];
  return { ...state, lines, footers, findLine: id => lines[state.lineIds.indexOf(id)] };
}
