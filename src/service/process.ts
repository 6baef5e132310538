import { isYes } from '@/core/flags';
import { hasKey, type Key, keyOf, sameKey } from '@/core/keys';
import { serviceStepFields } from '@/core/methods';
import type { AppServices } from '@/framework/appServices';

/** A step in the life of a service form. */
export interface Process {
  _key: Key;
  aciklama: string;
  note?: string;
  /** 't': new forms begin with it. */
  baslangicsureci?: string;
  _key_sis_departman?: unknown;
  [more: string]: unknown;
}

export const asksSignature = (process: Process | undefined): boolean =>
  isYes(process?.[serviceStepFields.asksSignature]);
export const asksWork = (process: Process): boolean => isYes(process[serviceStepFields.asksWork]);

/** Those of one form type; all where the server doesn't say whose they are. Undefined: they couldn't be read. */
export async function processesOf(app: AppServices, type?: unknown): Promise<Process[] | undefined> {
  const outcome = await app.callServer('shy_servisformu_tipi_sureci_getir');
  if (outcome.state !== 'done') return undefined;
  const all = (outcome.reply.result ?? []) as Process[];
  const owner = (process: Process) => keyOf(process[serviceStepFields.type]);
  return hasKey(type) ? all.filter(one => !hasKey(owner(one)) || sameKey(owner(one), type)) : all;
}
