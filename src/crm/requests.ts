import { hasKey, type Key } from '@/core/keys';
import type { Salesperson } from '@/core/records/accounts';
import { type CallOptions, resultOf, webservice } from '@/core/webservice';

/** Calls a method of the server that reads something, and returns its result. */
export async function fetchResult<T>(
  method: string,
  args: Record<string, unknown> = {},
  options?: CallOptions,
): Promise<T | undefined> {
  return resultOf(await webservice.call<T>(method, args, options));
}

/** Fetches a salesperson. Undefined also if there is no key. */
export const fetchSalesperson = async (key: Key): Promise<Salesperson | undefined> =>
  hasKey(key) ? fetchResult<Salesperson>('scf_satiselemani_getir', { key }) : undefined;
