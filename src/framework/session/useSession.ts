import { useObservable } from '@/core/observable';
import type { EditingSession, LineId, Row, SessionState } from './editingSession';

interface SessionView extends SessionState {
  lines: Row[];
  footers: Row[];
  findLine(id: LineId): Row | undefined;
}

/** Returns the session's state and lines, and draws the component again when they change. */
export function useSession(session: EditingSession): SessionView {
  const state = useObservable(session.observableState);
  const { protocol } = session;
  const lines: Row[] = state.document?.[protocol.linesField] ?? [];
  const footers: Row[] = (protocol.footersField && state.document?.[protocol.footersField]) || [];
  return { ...state, lines, footers, findLine: id => lines[state.lineIds.indexOf(id)] };
}
