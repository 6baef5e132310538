import { keyOf, keyText } from '@/core/keys';
import type { PayrollParameters, Timesheet } from '@/core/records/personnel';
import type { AppServices } from '@/framework/appServices';
import type { Form } from '@/framework/form/types';

const NO_PARAMETERS =
  'Aktif parametre tanımlanmamış. Parametre setinden firma için aktif parametre tanımlayınız!';
const NOT_READ = 'Personel parametreleri okunamadı. Tekrar deneyin.';

/** Asks the server each time: call `fetchPayrollParameters` instead. */
async function fetchParameters(
  form: Form<Timesheet>,
  app: AppServices,
  _key_sis_sube: unknown,
): Promise<PayrollParameters | string> {
  const outcome = await app.callServer<PayrollParameters>('per_personel_parametre_getir', {
    key: form.screenParams.dataScreen?.params,
    params: { _key_sis_sube },
  });
  if (outcome.state !== 'done') return NOT_READ;
  const set = outcome.reply.result;
  return set && Object.keys(set).length ? set : NO_PARAMETERS;
}

/** What was fetched for each open timesheet, by branch. */
const parametersByForm = new WeakMap<Form<Timesheet>, Map<string, Promise<PayrollParameters | string>>>();

/**
 * Returns a branch's payroll parameters or, if there are none or no answer, a text that says so, for the caller to
 * show. Asks the server once for each open timesheet and branch, but again after a failure. `branch`: that of the
 * timesheet if not given.
 */
export async function fetchPayrollParameters(
  form: Form<Timesheet>,
  app: AppServices,
  branch = keyOf(form.values._key_sis_sube),
): Promise<PayrollParameters | string> {
  const sets = parametersByForm.get(form) ?? new Map<string, Promise<PayrollParameters | string>>();
  parametersByForm.set(form, sets);
  const asked = sets.get(keyText(branch)) ?? fetchParameters(form, app, branch);
  sets.set(keyText(branch), asked);
  const set = await asked;
  if (typeof set === 'string') sets.delete(keyText(branch));
  return set;
}
