import { hasKey, keyOf, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import type { FormModel } from '@/framework/form/formModel';
import type { Values } from '@/framework/form/types';
import { fieldIn, namesOf, reportOf } from './request';

/**
 * The records that the report was opened for, and which now stand in their place. It isn't about what it has no field for.
 */
const records = (form: FormModel) =>
  Object.entries(form.screenParams)
    .filter(([name, given]) => name !== 'mailToParams' && hasKey(given?._key))
    .flatMap(([name, given]) => {
      const field = namesOf(form).find(one => [one, fieldIn(form, one)?.targetresultkey].includes(name));
      return field ? [{ name, given, now: form.values[field] }] : [];
    });

/** The proposal belongs to the record that the report was opened for: one about others would reach a stranger. */
const isStillFor = (form: FormModel): boolean => {
  const about = records(form);
  return about.length > 0 && about.every(({ given, now }) => sameKey(keyOf(now), given._key));
};

/** What the user knows the report by: "Fatura SF000123". */
export const titleOf = (form: FormModel): string =>
  [
    translate._(String(form.screenParams.$title || 'Rapor')),
    ...records(form).map(({ name, given, now }) => (sameKey(keyOf(now), given._key) ? given : now)?.[name]),
  ]
    .filter(Boolean)
    .join(' ');

/** What a customer is told of his own account. */
const STATEMENTS = ['scf1110a', 'scf1111a', 'scf1140a', 'scf9012b', 'scf9014b'];

/** The one account that such a report is about, whoever has chosen it. */
function accountOf(form: FormModel): unknown {
  if (!STATEMENTS.includes(reportOf(form))) return undefined;
  const fields = namesOf(form).filter(name => /^scf1100$/i.test(fieldIn(form, name)?.targetscreenid ?? ''));
  const [key, ...others] = fields.flatMap(name => form.values[name] ?? [null]).map(keyOf);
  return others.every(other => sameKey(other, key)) ? key : undefined;
}

/** No report waits longer for a proposal. */
const LIMIT_MS = 5000;

/** The address that the report's record has for mails. */
export async function recipientOf(form: FormModel): Promise<string> {
  const account = accountOf(form);
  const { email, getirWsKey, getirWsName } = (
    hasKey(account)
      ? { getirWsKey: account, getirWsName: 'scf_carikart_getir' }
      : ((isStillFor(form) && form.screenParams.mailToParams) ?? {})
  ) as Values;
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
