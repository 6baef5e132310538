import type { AppServices } from '@/framework/appServices';
import type { Params, Row } from '@/framework/list/types';
import { nameIn } from './operations';

const waits = ({ durum }: Row): boolean => ['6', 'H'].includes(String(durum));

/** Only what waits for an answer takes one. */
function mayAnswer(row: Row, app: AppServices): boolean {
  if (!waits(row)) void app.askUser('Uyarı!', 'efa0189', ['Tamam'], 'Error');
  return waits(row);
}

/** For `ask` of an operation; what takes no answer says so by itself. */
export const sureToAccept = (row: Row): string | undefined =>
  waits(row) ? 'Kabul edilsin mi? Verilen cevap geri alınamaz.' : undefined;

type More = (row: Row) => Params;

export const accept =
  (more: More = () => ({})) =>
  (row: Row, app: AppServices): Params | undefined =>
    mayAnswer(row, app)
      ? { keys: [row._key], responsecode: 'KABUL', responsedesc: 'Kabul Edildi', ...more(row) }
      : undefined;

/**
 * The reason that was typed last: the next one is often the same, and nobody types it again after a lost answer.
 * Another list, or another user, begins with none.
 */
let last: { list?: string; reason: string } = { reason: '' };

export const reject =
  (number: string, more: More = () => ({})) =>
  async (row: Row, app: AppServices, list?: string): Promise<Params | undefined> => {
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
