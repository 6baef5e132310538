import { type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { translate } from '@/core/translate';
import type { Outcome } from '@/core/webservice';
import type { Io } from '@/framework/io';
import { Folder } from '@/framework/kept/folder';
import { surely } from './sure';

export interface Signature {
  _key: Key;
  /** PNG as Base64, without prefix. */
  data: string;
  _key_shy_servisformu_tipi_sureci: Key;
}

/** Lets the customer sign what `about` says. Undefined: he doesn't. */
export type Sign = (about: string) => Promise<string | undefined>;

const LOST = 'İmza sunucuya ulaşmadı. İmza duruyor, yeniden gönderilebilir.';
const MOST = 10;

/** The signatures of a service form; undefined when they couldn't be read. */
export async function signaturesOf(io: Io, form: unknown): Promise<Signature[] | undefined> {
  const filters = [{ field: '_key_shy_servisformu', operator: '=', value: form }];
  const args = { filters, sorts: '', params: '', limit: MOST };
  const outcome = await io.call(methods.servisImzaListele, args);
  return outcome.state === 'done' ? ((outcome.reply.result as Signature[]) ?? []) : undefined;
}

/** Stores what somebody signed for a process. The reply's `key` is the signature's. */
export const storeSignature = (io: Io, form: unknown, process: unknown, png: string): Promise<Outcome> =>
  surely(
    io,
    LOST,
    () =>
      io.call('shy_servisformu_imza_ekle', {
        kart: { _key_shy_servisformu_tipi_sureci: process, _key_shy_servisformu: form, data: png },
      }),
    async () =>
      (await signaturesOf(io, form))?.filter(
        one => one.data === png && sameKey(one._key_shy_servisformu_tipi_sureci, process),
      ),
  );

/** Nothing may stay signed that didn't happen. */
export async function withdrawSignature(io: Io, key: unknown): Promise<boolean> {
  if (!keyText(key)) return true;
  const outcome = await io.call('shy_servisformu_imza_sil', { key });
  return outcome.state === 'done';
}

/** A new form is stored before it is signed: from then on it waits for its signature, also when the app is closed. */
interface Owed {
  form: unknown;
  process: unknown;
  /** What is signed, also for whoever comes back to it later. */
  about: string;
  png?: string;
}
const folder = () => new Folder('service');
const OWED = 'signature';

/** A form that nobody signs goes again, but only when the user gives up. */
export async function signStored(io: Io, sign: Sign, { form, process, about, png }: Owed): Promise<void> {
  let drawn = png;
  for (;;) {
    await folder().write(OWED, { form, process, about, png: drawn });
    if (!drawn) {
      drawn = await sign(about);
      if (drawn) await folder().write(OWED, { form, process, about, png: drawn });
    }
    const stored = drawn ? await storeSignature(io, form, process, drawn) : undefined;
    if (stored?.state === 'done') {
      if (stored.reply.msg) io.say(stored.reply.msg, 'Success');
      break;
    }
    if (stored?.state === 'refused') drawn = undefined;
    const again = drawn ? 'İmzayı Gönder' : 'İmzala';
    const unsigned = translate._('Servis formu kaydedildi, ancak imzası yok. İmzasız form silinir.');
    const question = `${about}\n${unsigned}`;
    if ((await io.ask('Mobil İmza', question, [again, 'Formu Sil'], 'Warning')) !== 'Formu Sil') continue;
    const gone = await io.call('shy_servisformu_sil', { key: keyText(form), params: '' });
    if (gone.state === 'done') {
      const text = `${gone.reply.msg ?? ''} ${translate._('İmza alınamadığı için servis formu silinmiştir!')}`;
      io.say(text.trim(), 'Warning');
      break;
    }
    io.say('Servis formu silinemedi, imzasız duruyor.', 'Error');
  }
  await folder().remove(OWED);
}

/** Goes on with a signature that the closing of the app has interrupted. */
export async function finishSigning(io: Io, sign: Sign): Promise<void> {
  const owed = await folder().read<Owed>(OWED);
  if (!owed) return;
  const waits = `${owed.about}\n${translate._('Kaydedilen servis formu imza bekliyor.')}`;
  await io.ask('Mobil İmza', waits, ['Devam'], 'Info');
  await signStored(io, sign, owed);
}
