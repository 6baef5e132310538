import { hasKey, type Key } from '@/core/keys';
import type { Salesperson } from '@/core/records/accounts';
import { type CallOptions, resultOf, webservice } from '@/core/webservice';

/**
 * Calls a method of the server that reads something, and returns the result. Undefined after a failure, of which the
 * user has been told unless `options` say otherwise.
 */
export async function fetchResult<T>(
  method: string,
  args: Record<string, unknown> = {},
  options?: CallOptions,
): Promise<T | undefined> {
  return resultOf(await webservice.call<T>(method, args, options));
}

/** Fetches a salesperson. Undefined if there is no key, or no answer. */
export const fetchSalesperson = async (key: Key): Promise<Salesperson | undefined> =>
  hasKey(key) ? fetchResult<Salesperson>('scf_satiselemani_getir', { key }) : undefined;
