import type { Values } from '@/framework/form/types';
import * as demo from '../../demo-server/testing.ts';

/** The demo company, and its work orders by their code. */
export function company() {
  const { send, result } = demo.company();
  const findWorkOrder = (code: string): Values =>
    result('ure_is_emri_listele', { limit: 50 }).find((row: Values) => row.isemrikodu === code);
  return { send, result, work: findWorkOrder };
}
