import { UNORDERED_REQUEST } from '@/core/documentKinds';
import { keyOf } from '@/core/keys';
import type { AnyDocumentHeader } from '@/core/records/documents';
import { recordAccess } from '@/framework/list/openRecord';
import { openDocumentForms } from '@/framework/records/recordForms';
import type { Row } from '@/framework/session/editingSession';
import type { DocumentSetup } from '../documentSetup';
import type { OpenDocument } from './openDocument';

/**
 * Returns what the document's state, such as approved, booked or locked, leaves the user to change: `look` if he may
 * only view it, `lines` if he may change its lines, and why not in `messages`, which the caller shows. Reads his rights
 * to locked and approved documents, but not the one to change documents at all.
 */
export function documentAccess(setup: DocumentSetup, document: Partial<AnyDocumentHeader>) {
  // The rules are written for rows of lists, which have keys in place of linked records.
  const row: Row = Object.fromEntries(Object.entries(document).map(([name, value]) => [name, keyOf(value)]));
  return recordAccess(row, openDocumentForms[setup.type], right => setup.hasRight(String(right)));
}

/**
 * Makes a stored document that was just opened read-only, or only its lines, if its state doesn't allow changes, and
 * shows the user why: it can have been approved or booked since the list was read. Does nothing for a new one.
 */
export function applyLocks({ setup, session, app, storedKey, isReadOnly }: OpenDocument): void {
  if (!storedKey || isReadOnly || setup.changesOnlyPrices) return;
  const { look, lines, messages } = documentAccess(setup, session.document!);
  if (!look && (lines || setup.linesLocked)) return;
  if (look) setup.mode = 'View';
  setup.linesLocked = true;
  if (messages.length) app.showMessage(messages, 'Error');
}

/**
 * Tells the user in a dialog that a stored request was ordered already, and waits until he has read it: what he adds
 * now isn't ordered any more. Does nothing for other documents, or if the lines are locked.
 */
export async function warnIfOrdered({ setup, app, storedKey, linesLocked }: OpenDocument): Promise<void> {
  const { siparisbilgi } = setup.openedRow;
  const isOrdered = setup.type === 'TLP' && siparisbilgi && siparisbilgi !== UNORDERED_REQUEST;
  if (!isOrdered || !storedKey || linesLocked) return;
  const text = 'Bu talebin siparişi verilmiş: şimdi eklenenler sipariş edilmez. Onlar için yeni talep açın.';
  await app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
}
