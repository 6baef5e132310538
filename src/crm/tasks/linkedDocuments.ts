import { keyOf } from '@/core/keys';
import type { TaskDocument } from '@/core/records/crm';
import type { FieldRule, FieldState, Form, NewValues } from '@/framework/form/types';
import { openRecord, viewOnlyForm } from '@/framework/list/openRecord';
import { checkRights, hasRight } from '@/framework/list/rights';
import type { RecordForm } from '@/framework/list/types';
import { recordForms } from '@/framework/records/recordForms';

/** Documents that a task is about, by the number of their kind: the list to pick from, and the form behind it. */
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

/** Where a document of this kind is picked from, and what names it there: cheques have no slip number. */
export function documentFieldState(kind: unknown): FieldState {
  const [lookupScreen] = DOCUMENT_KINDS[String(kind)] ?? [];
  return {
    lookupScreen,
    ...(lookupScreen === 'bcs2000' && { lookupField: 'serino', lookupInfoFields: ['borclu'] }),
  };
}
/** The document that a new task was opened for, as the first of its own. */
export const initialDocuments = ({ screenParams: { belge } }: Form): NewValues<TaskDocument>[] => {
  const belgeturu = (Object.keys(DOCUMENT_KINDS) as TaskDocument['belgeturu'][]).find(
    kind => DOCUMENT_KINDS[kind]![0] === belge?.list,
  );
  return belgeturu ? [{ belgeturu, _key_belge: { _key: belge._key, fisno: belge.fisno } }] : [];
};
/** These come from the server; nobody links them here. */
export const KINDS_FROM_SERVER = ['10', '12', '20'];

/** Looks at the document behind a line, under that document's own rights. */
export const viewDocument: FieldRule['run'] = (_, app, { value }) => {
  const line: Partial<TaskDocument> & { kasa?: unknown } = value ?? {};
  const record = DOCUMENT_KINDS[String(keyOf(line.belgeturu))]?.[1];
  if (!record) return app.showMessage('Bu belge buradan açılamaz.');
  openRecord(
    viewOnlyForm(record),
    'View',
    { ...line._key_belge, kasa: line.kasa },
    { rights: checkRights({}), hasRight: hasRight },
  );
};
