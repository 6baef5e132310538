import { isYes } from '@/core/flags';
import { hasKey, type Key, keyOf, sameKey } from '@/core/keys';
import { serviceStepFields } from '@/core/methods';
import type { AppServices } from '@/framework/appServices';

/**
 * A step that service forms of one type go through, such as "Onarım" (repair). See `serviceStepFields` for what the
 * user is asked when a form reaches it.
 */
export interface ServiceStep {
  _key: Key;
  /** Its name. */
  aciklama: string;
  /** Instructions that the user reads when he chooses the step. */
  note?: string;
  /** 't': new forms begin with this step. */
  baslangicsureci?: string;
  /** The department that does the work of this step. */
  _key_sis_departman?: unknown;
  [more: string]: unknown;
}

/** Returns whether the customer has to sign when a form reaches this step. */
export const requiresSignature = (step: ServiceStep | undefined): boolean =>
  isYes(step?.[serviceStepFields.asksSignature]);
/** Returns whether the user has to enter the work done when a form reaches this step. */
export const requiresWork = (step: ServiceStep): boolean => isYes(step[serviceStepFields.asksWork]);
/** Returns whether new forms begin with this step. */
export const isFirstStep = (step: ServiceStep): boolean => isYes(step.baslangicsureci);

const formTypeOf = (step: ServiceStep) => keyOf(step[serviceStepFields.type]);

/** Returns the steps of a type of forms, [] without a type. `formType`: its key, or a row that has it. */
export const stepsOfType = (steps: readonly ServiceStep[], formType: unknown): ServiceStep[] =>
  hasKey(keyOf(formType)) ? steps.filter(one => sameKey(formTypeOf(one), keyOf(formType))) : [];

/**
 * Returns the steps of all types of forms, or with `formType` (a key) only of that one. Steps that the server has
 * stored without a type belong to every type.
 */
export async function fetchSteps(app: AppServices, formType?: unknown): Promise<ServiceStep[] | undefined> {
  const outcome = await app.callServer('shy_servisformu_tipi_sureci_getir');
  if (outcome.state !== 'done') return undefined;
  const steps = (outcome.reply.result ?? []) as ServiceStep[];
  return hasKey(formType)
    ? steps.filter(one => !hasKey(formTypeOf(one)) || sameKey(formTypeOf(one), formType))
    : steps;
}
