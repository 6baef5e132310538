import { parseJson } from '@/core/json';
import { type Outcome, resultOf } from '@/core/webservice';
import { writeJson } from '../../../demo-server/json.ts';
import { createWorld } from '../../../demo-server/world.ts';
import type { Values } from './types';

/** For tests that want to see what a server makes of it: the demo company, without a network between. */
export function demoCompany() {
  const world = createWorld();
  const session_id = world.answer('login', { username: 'demo', password: 'demo' }).msg;
  const server = (method: string, args: Values): Outcome => {
    const answer = world.answer(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args });
    // As it comes off the wire, where a key of 0 is a plain 0.
    const reply: any = parseJson(writeJson(answer));
    return Number(reply.code) === 200
      ? { state: 'done', reply }
      : { state: 'refused', reply, reasons: [String(reply.msg)] };
  };
  const result = (method: string, args: Values = {}): any => resultOf(server(method, args));
  /** The first row of a list in which a column says this. */
  const find = (table: string, field: string, value: unknown): Values =>
    result(`${table}_listele`, {
      filters: [{ field, operator: '=', value }],
      params: { __tumdonemler: true },
    })[0];
  return { server, result, find };
}
