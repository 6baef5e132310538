import { hasKey, type Key } from '@/core/keys';
import type { Salesperson } from '@/core/records/accounts';
import { type CallOptions, resultOf, webservice } from '@/core/webservice';

/** What the server answers to a call; nothing when it couldn't be read. */
export async function fetchResult<T>(
  method: string,
  args: Record<string, unknown> = {},
  options?: CallOptions,
): Promise<T | undefined> {
  return resultOf(await webservice.call<T>(method, args, options));
}

export const fetchSalesperson = async (key: Key): Promise<Salesperson | undefined> =>
  hasKey(key) ? fetchResult<Salesperson>('scf_satiselemani_getir', { key }) : undefined;
