import { useObservable } from '@/core/observable';
import { OverdueNotice } from '../form/FormScreen';
import type { EditingSession } from './editingSession';

/**
 * Shows that the server hasn't answered yet. There is no button to stop waiting: the next call would build on the
 * missing answer.
 */
export const SessionOverdue = ({ session }: { session: EditingSession }) => (
  <OverdueNotice isWaiting={useObservable(session.observableState, state => state.pendingCalls > 0)} />
);
