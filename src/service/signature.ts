import { type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import type { Outcome } from '@/core/webservice';
import { type Io, surely } from './sure';

export interface Signature {
  _key: Key;
  /** PNG as Base64, without prefix. */
  data: string;
  _key_shy_servisformu_tipi_sureci: Key;
}

const LOST = 'İmza sunucuya ulaşmadı. İmza duruyor, yeniden gönderilebilir.';
const MOST = 10;

/** The signatures of a service form; undefined when they couldn't be read. */
export async function signaturesOf(io: Io, form: unknown): Promise<Signature[] | undefined> {
  const filters = [{ field: '_key_shy_servisformu', operator: '=', value: form }];
  const args = { filters, sorts: '', params: '', limit: MOST };
  const outcome = await io.call(methods.servisImzaListele, args, 'shy');
  return outcome.state === 'done' ? ((outcome.reply.result as Signature[]) ?? []) : undefined;
}

/** Stores what somebody signed for a process. The reply's `key` is the signature's. */
export const storeSignature = (io: Io, form: unknown, process: unknown, png: string): Promise<Outcome> =>
  surely(
    io,
    LOST,
    () =>
      io.call(
        'shy_servisformu_imza_ekle',
        { kart: { _key_shy_servisformu_tipi_sureci: process, _key_shy_servisformu: form, data: png } },
        'shy',
      ),
    async () => {
      const stored = await signaturesOf(io, form);
      if (!stored) return undefined;
      const own = stored.find(
        one => one.data === png && sameKey(one._key_shy_servisformu_tipi_sureci, process),
      );
      return own ? { key: own._key } : null;
    },
  );

/** Nothing may stay signed that didn't happen. */
export async function withdrawSignature(io: Io, key: unknown): Promise<boolean> {
  if (!keyText(key)) return true;
  const outcome = await io.call('shy_servisformu_imza_sil', { key }, 'shy');
  return outcome.state === 'done';
}
