import { WebServiceBody } from '@/core/bodies';
import { hasKey, type Key } from '@/core/keys';
import { webservice } from '@/core/webservice';
import type { Row } from '@/framework/list/types';

/** What the server answers to a call; nothing when it couldn't be read. */
export async function read<T>(method: string, args: Record<string, unknown> = {}): Promise<T | undefined> {
  const answer = await webservice.call<T>(WebServiceBody.body(method, args), method.slice(0, 3));
  return answer.state === 'done' ? answer.reply.result : undefined;
}

export const salesPersonOf = async (key: Key): Promise<Row | undefined> =>
  hasKey(key) ? read<Row>('scf_satiselemani_getir', { key }) : undefined;
