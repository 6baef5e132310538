import { useObservable } from '@/core/observable';
import type { EditingSession, LineId, Row, SessionState } from './editingSession';

interface SessionView extends SessionState {
  lines: Row[];
  footers: Row[];
  lineOf(id: LineId): Row | undefined;
}

/** What the server's answers have made of the record. What a screen draws comes from here, not from the session. */
export function useSession(session: EditingSession): SessionView {
  const state = useObservable(session.observableState);
  const { protocol } = session;
  const lines: Row[] = state.document?.[protocol.linesField] ?? [];
  const footers: Row[] = (protocol.footersField && state.document?.[protocol.footersField]) || [];
  return { ...state, lines, footers, lineOf: id => lines[state.lineIds.indexOf(id)] };
}
