import { isYes } from '@/core/flags';
import { hasKey, type Key, keyOf, sameKey } from '@/core/keys';
import { serviceStepFields } from '@/core/methods';
import type { AppServices } from '@/framework/appServices';

/** A step in the life of a service form. */
export interface ServiceStep {
  _key: Key;
  aciklama: string;
  note?: string;
  /** 't': new forms begin with it. */
  baslangicsureci?: string;
  _key_sis_departman?: unknown;
  [more: string]: unknown;
}

export const requiresSignature = (step: ServiceStep | undefined): boolean =>
  isYes(step?.[serviceStepFields.asksSignature]);
export const requiresWork = (step: ServiceStep): boolean => isYes(step[serviceStepFields.asksWork]);

/** Those of one form type; all where the server doesn't say whose they are. Undefined: they couldn't be read. */
export async function fetchSteps(app: AppServices, formType?: unknown): Promise<ServiceStep[] | undefined> {
  const outcome = await app.callServer('shy_servisformu_tipi_sureci_getir');
  if (outcome.state !== 'done') return undefined;
  const steps = (outcome.reply.result ?? []) as ServiceStep[];
  const formTypeOf = (step: ServiceStep) => keyOf(step[serviceStepFields.type]);
  return hasKey(formType)
    ? steps.filter(one => !hasKey(formTypeOf(one)) || sameKey(formTypeOf(one), formType))
    : steps;
}
