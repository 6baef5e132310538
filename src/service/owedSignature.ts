import { keyText } from '@/core/keys';
import { translate } from '@/core/translate';
import type { Io } from '@/framework/io';
import { Draft } from '@/framework/kept/draft';
import { rowNow, signedFor } from './row';
import { isOwed, PATIENCE_MS, type Sign, settleLeft, storeSignature } from './signature';
import { watchLogin } from './sure';

/** A new form is stored before it is signed: from then on it waits for its signature, also when the app is closed. */
interface Owed {
  form: unknown;
  process: unknown;
  /** What is signed, also for whoever comes back to it later. */
  about: string;
  png?: string;
}
const OWED = 'service signature owed';

/** Forms whose customer isn't there: nobody is asked again on every way to the list. */
const postponed = new Set<string>();

const SENT_LATER = 'İmza duruyor: servis formu listesini yeniden açtığınızda gönderilir.';
const SIGNED_LATER = 'İmza bekliyor: formu açıp kaydettiğinizde alınır.';

/** A form that nobody signs goes again, but only when the user gives up. Without a connection both have to wait. */
export async function signStored(
  io: Io,
  sign: Sign,
  owed: Owed,
  draft = Draft.start<Owed>(OWED),
): Promise<void> {
  const { form, process } = owed;
  let { about, png } = owed;
  let isSent = !!png;
  const isLoggedOut = watchLogin();
  const keep = () => {
    draft.keep(() => ({ head: { form, process, about, png } }));
    return draft.settled();
  };
  await keep();
  // The customer signs for the form as it is stored.
  const row = png ? undefined : await rowNow(io, form, { silent: true, ms: PATIENCE_MS / 2 });
  if (row) about = signedFor(row);
  for (;;) {
    await keep();
    if (!png) {
      png = await sign(about);
      await keep();
    }
    const stored = png ? await storeSignature(io, form, process, png, isSent) : undefined;
    if (stored?.state === 'done') {
      if (stored.reply.msg) io.say(stored.reply.msg, 'Success');
      break;
    }
    if (isLoggedOut()) return draft.release();
    if (stored?.state === 'refused') png = undefined;
    isSent = !!png;
    const again = png ? 'İmzayı Gönder' : 'İmzala';
    const unsigned = translate._('Servis formu kaydedildi, ancak imzası yok.');
    const question = `${about}\n${unsigned}`;
    const answer = await io.ask('Mobil İmza', question, [again, 'Sonra', 'Formu Sil'], 'Warning');
    if (answer === again) continue;
    if (answer !== 'Formu Sil') {
      if (isLoggedOut()) return draft.release();
      if (!png) postponed.add(keyText(form));
      io.say(png ? SENT_LATER : SIGNED_LATER, 'Warning');
      return draft.release();
    }
    const gone = await io.call('shy_servisformu_sil', { key: keyText(form), params: '' });
    if (gone.state === 'done') {
      const text = `${gone.reply.msg ?? ''} ${translate._('İmza alınamadığı için servis formu silinmiştir!')}`;
      io.say(text.trim(), 'Warning');
      break;
    }
    io.say('Servis formu silinemedi, imzasız duruyor.', 'Error');
  }
  await draft.forget();
}

async function isTime(io: Io, { form, about, png }: Owed): Promise<boolean> {
  // What was drawn has only to be sent.
  if (png) return true;
  if (postponed.has(keyText(form))) return false;
  const question = `${about}\n${translate._('Kaydedilen servis formu imza bekliyor.')}`;
  if ((await io.ask('Mobil İmza', question, ['İmzala', 'Sonra'], 'Info')) === 'İmzala') return true;
  postponed.add(keyText(form));
  return false;
}

/** Goes on with signatures that the closing of the app has interrupted. */
export async function finishSigning(io: Io, sign: Sign): Promise<void> {
  const left = settleLeft(io);
  for (const { draft, head, state } of await Draft.find<Owed>(OWED)) {
    const isWaiting = state !== 'damaged' && (await isOwed(io, head));
    if (isWaiting === false) await draft.forget();
    else if (isWaiting && (await isTime(io, head))) await signStored(io, sign, head, draft);
    else draft.release();
  }
  await left;
}
