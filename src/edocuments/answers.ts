import type { AnyElectronicDocumentRow } from '@/core/records/edocuments';
import type { AppServices } from '@/framework/appServices';
import type { Params } from '@/framework/list/types';
import { nameIn } from './operations';

const waits = ({ durum }: AnyElectronicDocumentRow): boolean => ['6', 'H'].includes(String(durum));

/** Only what waits for an answer takes one. */
function mayAnswer(row: AnyElectronicDocumentRow, app: AppServices): boolean {
  if (!waits(row)) void app.askUser('Uyarı!', 'efa0189', ['Tamam'], 'Error');
  return waits(row);
}

/** For `ask` of an operation; what takes no answer says so by itself. */
export const sureToAccept = (row: AnyElectronicDocumentRow): string | undefined =>
  waits(row) ? 'Kabul edilsin mi? Verilen cevap geri alınamaz.' : undefined;

type More = (row: AnyElectronicDocumentRow) => Params;

export const accept =
  (more: More = () => ({})) =>
  (row: AnyElectronicDocumentRow, app: AppServices): Params | undefined =>
    mayAnswer(row, app)
      ? { keys: [row._key], responsecode: 'KABUL', responsedesc: 'Kabul Edildi', ...more(row) }
      : undefined;

/**
 * The reason that was typed last: the next one is often the same, and nobody types it again after a lost answer.
 * Another list, or another user, begins with none.
 */
let last: { list?: string; reason: string } = { reason: '' };

export const reject =
  (number: keyof AnyElectronicDocumentRow, more: More = () => ({})) =>
  async (row: AnyElectronicDocumentRow, app: AppServices, list?: string): Promise<Params | undefined> => {
    if (!mayAnswer(row, app)) return undefined;
    const value = last.list === list ? last.reason : '';
    const typed = await app.askForText({
      title: 'Reddet',
      text: nameIn(row, number),
      label: 'efa0191',
      kind: 'note',
      value,
      required: true,
    });
    if (typed === undefined) return undefined;
    last = { list, reason: typed };
    return { keys: [row._key], responsecode: 'RED', responsedesc: typed, ...more(row) };
  };
