import type { AnyElectronicDocumentRow } from '@/core/records/edocuments';
import type { AppServices } from '@/framework/appServices';
import type { Params } from '@/framework/list/types';
import { describeEDocument } from './eDocumentAction';

/** Whether the company can still accept or reject this document that came in. */
const isWaitingForAnswer = ({ durum }: AnyElectronicDocumentRow): boolean =>
  ['6', 'H'].includes(String(durum));

function ensureAnswerable(row: AnyElectronicDocumentRow, app: AppServices): boolean {
  if (!isWaitingForAnswer(row)) void app.askUser('Uyarı!', 'efa0189', ['Tamam'], 'Error');
  return isWaitingForAnswer(row);
}

/**
 * Returns the question before a document is accepted. Undefined if it doesn't wait for an answer: `acceptParams` then
 * tells the user.
 */
export const acceptQuestion = (row: AnyElectronicDocumentRow): string | undefined =>
  isWaitingForAnswer(row) ? 'Kabul edilsin mi? Verilen cevap geri alınamaz.' : undefined;

/** Returns what is sent besides key and answer. */
type CreateExtraParams = (row: AnyElectronicDocumentRow) => Params;

/**
 * Returns an action's `createParams` that accepts a document that came in, or tells the user that it doesn't wait for
 * an answer any more. It doesn't ask him: `acceptQuestion` does.
 */
export const acceptParams =
  (extraParams: CreateExtraParams = () => ({})) =>
  (row: AnyElectronicDocumentRow, app: AppServices): Params | undefined =>
    ensureAnswerable(row, app)
      ? { keys: [row._key], responsecode: 'KABUL', responsedesc: 'Kabul Edildi', ...extraParams(row) }
      : undefined;

/** The last reason for a rejection. It is offered again also after a lost answer. */
let lastRejection: { listId?: string; reason: string } = { reason: '' };

/**
 * Returns an action's `createParams` that rejects a document that came in, or tells the user that it doesn't wait for
 * an answer any more. It asks him for the reason, with his last one from this open list filled in.
 */
export const rejectParams =
  (numberField: keyof AnyElectronicDocumentRow, extraParams: CreateExtraParams = () => ({})) =>
  async (row: AnyElectronicDocumentRow, app: AppServices, listId?: string): Promise<Params | undefined> => {
    if (!ensureAnswerable(row, app)) return undefined;
    const value = lastRejection.listId === listId ? lastRejection.reason : '';
    const reason = await app.askForText({
      title: 'Reddet',
      text: describeEDocument(row, numberField),
      label: 'efa0191',
      kind: 'note',
      value,
      required: true,
    });
    if (reason === undefined) return undefined;
    lastRejection = { listId, reason };
    return { keys: [row._key], responsecode: 'RED', responsedesc: reason, ...extraParams(row) };
  };
