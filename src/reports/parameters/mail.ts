import { hasKey, keyOf, sameKey } from '@/core/keys';
import { webservice } from '@/core/webservice';
import type { FormModel } from '@/framework/form/model';
import type { Values } from '@/framework/form/types';
import { fieldIn, namesOf } from './request';

/** The proposal belongs to the record that the report was opened for; with another one it would reach a stranger. */
function isStillFor(form: FormModel): boolean {
  return Object.entries(form.opener).every(([name, given]) => {
    if (name === 'mailToParams' || !hasKey(given?._key)) return true;
    const field = namesOf(form).find(one => [one, fieldIn(form, one)?.targetresultkey].includes(name));
    return !field || sameKey(keyOf(form.v[field]), given._key);
  });
}

/** No report waits longer for a proposal. */
const LIMIT_MS = 5000;

/** The address that the report's record has for mails. */
export async function recipientOf(form: FormModel): Promise<string> {
  const { email, getirWsKey, getirWsName } = (form.opener.mailToParams ?? {}) as Values;
  if (!isStillFor(form)) return '';
  if (email) return String(email);
  if (!hasKey(getirWsKey) || !getirWsName) return '';
  const outcome = await webservice.call(
    getirWsName,
    { key: getirWsKey },
    {
      silent: true,
      ms: LIMIT_MS,
    },
  );
  return (outcome.state === 'done' && outcome.reply.result?.eposta) || '';
}
