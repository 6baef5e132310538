import { hasKey, keyOf, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import type { FormModel } from '@/framework/form/formModel';
import type { Values } from '@/framework/form/types';
import { fieldDefinition, parameterNames, reportCodeOf } from './reportRequest';

/** A record that the report was opened for, such as an account. */
interface OpenedRecord {
  /** The record's field that names it, such as "carikartkodu". */
  name: string;
  given: Values;
  /** What is chosen in the same field of the form now. */
  now: any;
}

/** Returns the records that the report was opened for. Leaves out those for which its form has no field. */
const openedForRecords = (form: FormModel): OpenedRecord[] =>
  Object.entries(form.screenParams)
    .filter(([name, given]) => name !== 'mailToParams' && hasKey(given?._key))
    .flatMap(([name, given]) => {
      const field = parameterNames(form).find(one =>
        [one, fieldDefinition(form, one)?.targetresultkey].includes(name),
      );
      return field ? [{ name, given, now: form.values[field] }] : [];
    });

/**
 * Returns whether the report is still about all records that it was opened for. False if it was opened for none.
 * Otherwise a mail would reach somebody whom it isn't about.
 */
const isAboutSameRecords = (form: FormModel): boolean => {
  const about = openedForRecords(form);
  return about.length > 0 && about.every(({ given, now }) => sameKey(keyOf(now), given._key));
};

/**
 * Returns a report's translated title with the numbers or codes of the records that it was opened for: "Fatura
 * SF000123". If the user has chosen another record since, names that one. Only the title, "Rapor" if there is none, for
 * a report that wasn't opened for a record.
 */
export const reportTitle = (form: FormModel): string =>
  [
    translate._(String(form.screenParams.$title || 'Rapor')),
    ...openedForRecords(form).map(
      ({ name, given, now }) => (sameKey(keyOf(now), given._key) ? given : now)?.[name],
    ),
  ]
    .filter(Boolean)
    .join(' ');

/** Reports that a customer gets about his own account. */
const STATEMENTS = ['scf1110a', 'scf1111a', 'scf1140a', 'scf9012b', 'scf9014b'];

/**
 * Returns the key of the account that a statement is about. Undefined unless all of its fields for accounts have the
 * same one, and for reports that aren't statements.
 */
function onlyAccountKey(form: FormModel): unknown {
  if (!STATEMENTS.includes(reportCodeOf(form))) return undefined;
  const fields = parameterNames(form).filter(name =>
    /^scf1100$/i.test(fieldDefinition(form, name)?.targetscreenid ?? ''),
  );
  const [key, ...others] = fields.flatMap(name => form.values[name] ?? [null]).map(keyOf);
  return others.every(other => sameKey(other, key)) ? key : undefined;
}

const LIMIT_MS = 5000;

/**
 * Returns the proposed address for mailing a report: that of the account that a statement is about now, or else of the
 * record that the report was opened for, as long as that is still chosen. "" if there is none, or no answer came within
 * five seconds. Shows no failure.
 */
export async function fetchRecipient(form: FormModel): Promise<string> {
  const account = onlyAccountKey(form);
  const { email, getirWsKey, getirWsName } = (
    hasKey(account)
      ? { getirWsKey: account, getirWsName: 'scf_carikart_getir' }
      : ((isAboutSameRecords(form) && form.screenParams.mailToParams) ?? {})
  ) as Values;
  if (email) return String(email);
  if (!hasKey(getirWsKey) || !getirWsName) return '';
  const outcome = await webservice.call<{ eposta?: string }>(
    getirWsName,
    { key: getirWsKey },
    {
      silent: true,
      ms: LIMIT_MS,
    },
  );
  return (outcome.state === 'done' && outcome.reply.result?.eposta) || '';
}
