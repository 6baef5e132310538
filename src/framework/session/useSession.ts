import { useObservable } from '@/core/observable';
import type { FooterItem } from '@/core/records/documents';
import type { EditingSession, LineId, Row, SessionState } from './editingSession';

interface SessionView<L extends Row> extends SessionState {
  lines: L[];
  footers: FooterItem[];
  findLine(id: LineId): L | undefined;
}

/** Returns the session's state and lines, and draws the component again when they change. */
export function useSession<L extends Row>(session: EditingSession<Row, L>): SessionView<L> {
  const state = useObservable(session.observableState);
  const { protocol } = session;
  const lines: L[] = state.document?.[protocol.linesField] ?? [];
  const footers: FooterItem[] = (protocol.footersField && state.document?.[protocol.footersField]) || [];
  return { ...state, lines, footers, findLine: id => lines[state.lineIds.indexOf(id)] };
}
