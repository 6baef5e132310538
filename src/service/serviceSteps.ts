import { isYes } from '@/core/flags';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import type { ServiceStep } from '@/core/records/service';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';

/** Whether the customer has to sign when a form takes this step. */
export const requiresSignature = (step: ServiceStep | undefined): boolean =>
  isYes(step?.mobilimzapenceresiac);
/** Whether the user has to enter the work done when a form takes this step. */
export const requiresWork = (step: ServiceStep): boolean => isYes(step.yapilanislempenceresiac);
/** Whether a form that takes this step is closed, and can't be changed any more. */
export const closesForm = (step: ServiceStep | undefined): boolean => isYes(step?.kapanissureci);
/** Whether new forms of the step's type begin with it. */
export const isFirstStep = (step: ServiceStep): boolean => isYes(step.baslangicsureci);

/** Returns the key of the type of forms that take this step. Undefined, '' or 0 if the step belongs to every type. */
const formTypeOf = (step: ServiceStep): unknown => keyOf(step._key_shy_servisformu_tipi);

/**
 * Returns those of the steps that belong to this type of forms, in the same order. [] without a type; steps without a
 * type are left out. `formType`: its key, or a row that has it.
 */
export const stepsOfType = (steps: readonly ServiceStep[], formType: unknown): ServiceStep[] =>
  hasKey(keyOf(formType)) ? steps.filter(one => sameKey(formTypeOf(one), keyOf(formType))) : [];

/**
 * Fetches the steps of all types of forms, or with `formType` (a key) only of that one, together with the steps that
 * belong to every type. Undefined without an answer, of which the user was told.
 */
export async function fetchSteps(app: AppServices, formType?: unknown): Promise<ServiceStep[] | undefined> {
  const outcome = await app.callServer<ServiceStep[]>('shy_servisformu_tipi_sureci_getir');
  if (outcome.state !== 'done') return undefined;
  const steps = resultOf(outcome) ?? [];
  return hasKey(formType)
    ? steps.filter(one => !hasKey(formTypeOf(one)) || sameKey(formTypeOf(one), formType))
    : steps;
}
