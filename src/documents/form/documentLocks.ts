import { UNORDERED_REQUEST } from '@/core/documentKinds';
import { keyOf } from '@/core/keys';
import type { AnyDocumentHeader } from '@/core/records/documents';
import { recordAccess } from '@/framework/list/openRecord';
import { openDocumentForms } from '@/framework/records/recordForms';
import type { Row } from '@/framework/session/editingSession';
import type { DocumentSetup } from '../documentSetup';
import type { OpenDocument } from './openDocument';

/**
 * Returns what the user may change in a document in its present state, such as approved or booked: `look` if he may only
 * view it, `lines` if he may change the lines, and why not in `messages`.
 */
export function documentAccess(setup: DocumentSetup, document: Partial<AnyDocumentHeader>) {
  // The rules are written for rows of lists, which have keys in place of linked records.
  const row: Row = Object.fromEntries(Object.entries(document).map(([name, value]) => [name, keyOf(value)]));
  return recordAccess(row, openDocumentForms[setup.type], right => setup.hasRight(String(right)));
}

/**
 * Makes an open document, or only its lines, read-only if its state doesn't allow changes, and shows why. The list that
 * it was opened from may not have known that.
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
 * Tells the user that a stored request was ordered already, and waits until he has read it: what he adds now isn't
 * ordered any more. Does nothing for other documents.
 */
export async function warnIfOrdered({ setup, app, storedKey, linesLocked }: OpenDocument): Promise<void> {
  const { siparisbilgi } = setup.openedRow;
  const isOrdered = setup.type === 'TLP' && siparisbilgi && siparisbilgi !== UNORDERED_REQUEST;
  if (!isOrdered || !storedKey || linesLocked) return;
  const text = 'Bu talebin siparişi verilmiş: şimdi eklenenler sipariş edilmez. Onlar için yeni talep açın.';
  await app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
}
