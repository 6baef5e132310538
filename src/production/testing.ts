import { parseJson } from '@/core/json';
import type { Outcome } from '@/core/webservice';
import { resultOf } from '@/core/webservice';
import type { Values } from '@/framework/form/types';
import { writeJson } from '../../demo-server/json.ts';
import { createWorld } from '../../demo-server/world.ts';

/** The demo company as tests call it, and its work orders by their code. */
export function company() {
  const world = createWorld();
  const session_id = world.answer('login', { username: 'demo', password: 'demo' }).msg;
  const send = (method: string, args: Values): Outcome => {
    const answer = world.answer(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args });
    // As it comes off the wire, where a key of 0 is a plain 0.
    const reply: any = parseJson(writeJson(answer));
    return Number(reply.code) === 200
      ? { state: 'done', reply }
      : { state: 'refused', reply, reasons: [String(reply.msg)] };
  };
  const result = (method: string, args: Values): any => {
    const outcome = send(method, args);
    return resultOf(outcome);
  };
  const work = (code: string): Values =>
    result('ure_is_emri_listele', { limit: 50 }).find((row: Values) => row.isemrikodu === code);
  return { send, result, work };
}
