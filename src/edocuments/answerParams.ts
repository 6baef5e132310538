import type { AnyElectronicDocumentRow } from '@/core/records/edocuments';
import type { AppServices } from '@/framework/appServices';
import type { Params } from '@/framework/list/types';
import { describeEDocument } from './eDocumentAction';

const isWaitingForAnswer = ({ durum }: AnyElectronicDocumentRow): boolean =>
  ['6', 'H'].includes(String(durum));

/** Only what waits for an answer takes one. */
function ensureAnswerable(row: AnyElectronicDocumentRow, app: AppServices): boolean {
  if (!isWaitingForAnswer(row)) void app.askUser('Uyarı!', 'efa0189', ['Tamam'], 'Error');
  return isWaitingForAnswer(row);
}

/** For `ask` of an operation; what takes no answer says so by itself. */
export const acceptQuestion = (row: AnyElectronicDocumentRow): string | undefined =>
  isWaitingForAnswer(row) ? 'Kabul edilsin mi? Verilen cevap geri alınamaz.' : undefined;

type CreateExtraParams = (row: AnyElectronicDocumentRow) => Params;

export const acceptParams =
  (extraParams: CreateExtraParams = () => ({})) =>
  (row: AnyElectronicDocumentRow, app: AppServices): Params | undefined =>
    ensureAnswerable(row, app)
      ? { keys: [row._key], responsecode: 'KABUL', responsedesc: 'Kabul Edildi', ...extraParams(row) }
      : undefined;

/**
 * The reason that was typed last: the next one is often the same, and nobody types it again after a lost answer.
 * Another list, or another user, begins with none.
 */
let lastRejection: { listId?: string; reason: string } = { reason: '' };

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
    lastRejection = { listId, reason: reason };
    return { keys: [row._key], responsecode: 'RED', responsedesc: reason, ...extraParams(row) };
  };
