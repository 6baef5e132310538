import { keyOf } from '@/core/keys';
import type { TaskDocument } from '@/core/records/crm';
import { hasRight } from '@/core/rights';
import type { FieldRule, FieldState, Form, NewValues } from '@/framework/form/types';
import { openRecord, viewOnlyForm } from '@/framework/list/openRecord';
import { checkRights } from '@/framework/list/rights';
import type { RecordForm } from '@/framework/list/types';
import { recordForms } from '@/framework/records/recordForms';

/** By number of a document's kind: the list in which it is picked, and its form if the app has one. */
const DOCUMENT_KINDS: Record<string, [list: string, record?: RecordForm]> = {
  1: ['scf2500', recordForms.offer],
  2: ['scf2200', recordForms.order],
  3: ['scf2210', recordForms.dispatchNote],
  4: ['scf2220', recordForms.invoice],
  5: ['scf2700', recordForms.materialSlip],
  6: ['scf2250', recordForms.request],
  7: ['scf2750'],
  8: ['scf1300', recordForms.accountSlip],
  9: ['scf3100', recordForms.cashSlip],
  10: ['bcs1100', recordForms.bankSlip],
  11: ['bcs2000', recordForms.cheque],
  12: ['scf2500'],
  20: ['miy1100'],
};

/**
 * Returns from which list the field picks a document of this kind, and what it shows of it. A cheque has no slip
 * number, so its serial number is shown. An unknown kind has no list.
 */
export function documentFieldState(kind: unknown): FieldState {
  const [lookupScreen] = DOCUMENT_KINDS[String(kind)] ?? [];
  return {
    lookupScreen,
    ...(lookupScreen === 'bcs2000' && { lookupField: 'serino', lookupInfoFields: ['borclu'] }),
  };
}
/** Returns the first documents of a new task: the one from whose list it was opened; [] if there is none. */
export const initialDocuments = ({ screenParams: { belge } }: Form): NewValues<TaskDocument>[] => {
  const belgeturu = (Object.keys(DOCUMENT_KINDS) as TaskDocument['belgeturu'][]).find(
    kind => DOCUMENT_KINDS[kind]![0] === belge?.list,
  );
  return belgeturu ? [{ belgeturu, _key_belge: { _key: belge._key, fisno: belge.fisno } }] : [];
};
/** Kinds of documents that only the server links to tasks. The user isn't offered them. */
export const KINDS_FROM_SERVER = ['10', '12', '20'];

/**
 * Opens the document in the pressed line read-only, and doesn't wait until it is closed. Tells the user if he may not
 * see it, or the app has no form for its kind.
 */
export const viewDocument: FieldRule['run'] = (_, app, { value }) => {
  const line: Partial<TaskDocument> & { kasa?: unknown } = value ?? {};
  const record = DOCUMENT_KINDS[String(keyOf(line.belgeturu))]?.[1];
  if (!record) return app.showMessage('Bu belge buradan açılamaz.');
  openRecord(
    viewOnlyForm(record),
    'View',
    { ...line._key_belge, kasa: line.kasa },
    { rights: checkRights({}), hasRight },
  );
};
