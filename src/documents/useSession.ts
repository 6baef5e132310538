import { useSyncExternalStore } from 'react';
import type { EditingSession, SessionState } from './session/session';

/** Redraws with everything that the server's answers change. */
export const useSession = (session: EditingSession): SessionState =>
  useSyncExternalStore(session.subscribe, session.getState, session.getState);
