import { useCell } from '@/core/cell';
import { Overdue } from '../form/FormScreen';
import type { EditingSession } from './editingSession';

/** A call that is on its way to a session can't be left alone: what comes next would count on its answer. */
export const SessionOverdue = ({ session }: { session: EditingSession }) => (
  <Overdue waits={useCell(session.shown, state => state.busy > 0)} />
);
