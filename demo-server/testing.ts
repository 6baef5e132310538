/** The demo company as the app's own tests call it, without a network. */
import { parseJson } from '@/core/json';
import { type Outcome, resultOf } from '@/core/webservice';
import { writeJson } from './json.ts';
import { createWorld } from './world.ts';

export function company() {
  const world = createWorld();
  const session_id = world.answer('login', { username: 'demo', password: 'demo' }).msg;
  const send = (method: string, args: Record<string, any>): Outcome => {
    const answer = world.answer(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args });
    // As it comes off the wire, where a key of 0 is a plain 0.
    const reply: any = parseJson(writeJson(answer));
    return Number(reply.code) === 200
      ? { state: 'done', reply }
      : { state: 'refused', reply, reasons: [String(reply.msg)] };
  };
  const result = (method: string, args: Record<string, any> = {}): any => resultOf(send(method, args));
  /** The first row of a table in which a column says this. */
  const find = (table: string, field: string, value: unknown): Record<string, any> =>
    result(`${table}_listele`, {
      filters: [{ field, operator: '=', value }],
      params: { __tumdonemler: true },
    })[0];
  return { send, result, find };
}
