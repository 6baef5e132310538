/*
 * Gets a branch's payroll parameters from the server and keeps the promise for each form and
 * branch. Failure and an empty answer come back as a text, so callers must test for a string
 * before using the set.
 */
import { keyOf, keyText } from '@/core/keys';
import type { PayrollParameters, Timesheet } from '@/core/records/personnel';
import type { AppServices } from '@/framework/appServices';
import type { Form } from '@/framework/form/types';

const NONE = 'Aktif parametre tanımlanmamış. Parametre setinden firma için aktif parametre tanımlayınız!';
const UNREAD = 'Personel parametreleri okunamadı. Tekrar deneyin.';

async function read(
  form: Form<Timesheet>,
  app: AppServices,
  _key_sis_sube: unknown,
): Promise<PayrollParameters | string> {
  const outcome = await app.callServer<PayrollParameters>('per_personel_parametre_getir', {
    key: form.screenParams.dataScreen?.params,
    params: { _key_sis_sube },
  });
  if (outcome.state !== 'done') return UNREAD;
  const set = outcome.reply.result;
  // `{}` counts as no parameters, just like null.
  return set && Object.keys(set).length ? set : NONE;
}

/**
 * Weak keys let a form's entries go once nothing else refers to the form.
 */
const known = new WeakMap<Form<Timesheet>, Map<string, Promise<PayrollParameters | string>>>();

/**
 * What is laid down for payroll in a branch, that of the timesheet if not given; or why there is nothing. Read once for each
 * opened timesheet.
 */
export async function constantsOf(
  form: Form<Timesheet>,
  app: AppServices,
  branch = keyOf(form.values._key_sis_sube),
): Promise<PayrollParameters | string> {
  const sets = known.get(form) ?? new Map<string, Promise<PayrollParameters | string>>();
  known.set(form, sets);
  const asked = sets.get(keyText(branch)) ?? read(form, app, branch);
  // Stored before the await, so a second call during the request shares it.
  sets.set(keyText(branch), asked);
  const set = await asked;
  // Texts aren't kept: the next call for this branch asks again.
  if (typeof set === 'string') sets.delete(keyText(branch));
  return set;
}
