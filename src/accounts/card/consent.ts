import { isSet } from '@/core/flags';
import { methods } from '@/core/methods';
import { mobileNumber } from '@/core/phone';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { Form, Maybe, Patch } from '@/framework/form/types';
import type { Io } from '@/framework/io';

/** The company wants a new customer's consent to commercial messages, given by a code sent to the mobile phone. */
export const needsConsent = (f: Form): boolean => f.mode === 'New' && isSet(f.par('sms.sms.cari_yenialici'));

/** Sends a code to the main address's mobile phone and asks for it; `$iys` is the number that confirmed. */
export async function askConsent(f: Form, io: Io): Promise<Maybe<Patch>> {
  const typed = String(f.lines('m_adresler')[0]?.ceptel ?? '').trim();
  if (f.v.$iys) return io.say('scf03551');
  if (!typed) return io.say('scf03549');
  const ceptel = mobileNumber(typed);
  if (!ceptel) return io.say('scf03550');
  const sent = resultOf(await io.call(methods.iletiOnayi, { ceptel }));
  if (!sent) return;
  const code = await io.enter({
    title: 'İYS KODU',
    text: 'Sms ile Gönderilen kodu giriniz.',
    kind: 'digits',
    seconds: 180,
    async check(verificationCode) {
      if (!verificationCode.trim()) return 'scf03552';
      const args = { verificationCode: verificationCode.trim(), requestId: sent.requestId, verify: true };
      const answer = resultOf(await io.call(methods.iletiOnayi, args));
      if (!answer) return 'Kod kontrol edilemedi, tekrar deneyin.';
      return answer.succeeded ? undefined : 'scf03528';
    },
  });
  if (code === undefined) return;
  const confirmed = `${f.v.carikartkodu ?? ''} ${translate._('scf03529', { d: ['%s'] })}`.trim();
  void io.ask('scf03553', confirmed, ['Tamam'], 'Success');
  return { set: { $iys: ceptel } };
}
