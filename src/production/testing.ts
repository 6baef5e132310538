import type { Values } from '@/framework/form/types';
import * as demo from '../../demo-server/testing.ts';

/** The demo company, and its work orders by their code. */
export function company() {
  const { callServer, fetchResult } = demo.createDemoCompany();
  const findWorkOrder = (code: string): Values =>
    fetchResult('ure_is_emri_listele', { limit: 50 }).find((row: Values) => row.isemrikodu === code);
  return { send: callServer, result: fetchResult, work: findWorkOrder };
}
