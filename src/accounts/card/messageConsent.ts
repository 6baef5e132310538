import { isYes } from '@/core/flags';
import { methods } from '@/core/methods';
import { parseMobileNumber } from '@/core/mobileNumber';
import type { Account } from '@/core/records/accounts';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { Form, FormPatch, Maybe } from '@/framework/form/types';

/**
 * Returns whether this new account can only be saved with the customer's consent to commercial messages. The company's
 * settings say so; always false for stored accounts and copies.
 */
export const needsMessageConsent = (form: Form<Account>): boolean =>
  form.mode === 'New' && isYes(form.parameter('sms.sms.cari_yenialici'));

/**
 * Sends a code by SMS to the mobile phone of the main address and asks the user to type it, which proves the customer's
 * consent to messages. Returns the confirmed number as a change of the form (`$iys`), after telling him. Undefined if
 * he leaves the question or, with a message, if the number is missing, wrong or confirmed already, or no code was sent.
 */
export async function confirmMobileNumber(
  form: Form<Account>,
  app: AppServices,
): Promise<Maybe<FormPatch<Account>>> {
  const typedNumber = String(form.lines('m_adresler')[0]?.ceptel ?? '').trim();
  if (form.values.$iys) return app.showMessage('scf03551');
  if (!typedNumber) return app.showMessage('scf03549');
  const ceptel = parseMobileNumber(typedNumber);
  if (!ceptel) return app.showMessage('scf03550');
  const sent = resultOf(await app.callServer(methods.iletiOnayi, { ceptel }));
  if (!sent) return;
  const code = await app.askForText({
    title: 'İYS KODU',
    text: 'Sms ile Gönderilen kodu giriniz.',
    kind: 'digits',
    timeLimitSeconds: 180,
    async findProblem(verificationCode) {
      if (!verificationCode.trim()) return 'scf03552';
      const args = { verificationCode: verificationCode.trim(), requestId: sent.requestId, verify: true };
      const answer = resultOf(await app.callServer(methods.iletiOnayi, args));
      if (!answer) return 'Kod kontrol edilemedi, tekrar deneyin.';
      return answer.succeeded ? undefined : 'scf03528';
    },
  });
  if (code === undefined) return;
  const confirmationText =
    `${form.values.carikartkodu ?? ''} ${translate._('scf03529', { d: ['%s'] })}`.trim();
  void app.askUser('scf03553', confirmationText, ['Tamam'], 'Success');
  return { set: { $iys: ceptel } };
}
