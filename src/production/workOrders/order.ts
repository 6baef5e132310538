import type { WorkOrder, WorkOrderLine } from '@/core/records/production';
import { selectedKey } from '@/framework/form/optionEntries';
import type { Values } from '@/framework/form/types';
import type { QuantityKind } from '../formula';
import { recorded } from '../movements/recorded';

export const READ = 'ure_is_emri_getir';
export const LINES = 'm_kalemler';
export const MOVES = 'm_operatorhareketleri';
export const UNIT = '_key_scf_stokkart_birimleri_';
export const KINDS: readonly QuantityKind[] = ['plan', 'gercek', 'kismi'];

/** The chosen unit stands for itself; what could be chosen stays beside it. */
function fitted(line: WorkOrderLine): WorkOrderLine {
  const units = KINDS.filter(kind => Array.isArray(line[`${UNIT}${kind}`])).flatMap(kind => [
    [UNIT + kind, selectedKey(line[`${UNIT}${kind}`])],
    [`$${kind}`, line[`${UNIT}${kind}`]],
  ]);
  return { ...line, ...Object.fromEntries(units) };
}

/** A work order as its form has it, out of what the server says. */
export function readOrder(record: Partial<WorkOrder>): Values {
  const lines = record[LINES] ?? [];
  const moves = record[MOVES] ?? [];
  return { ...record, [LINES]: lines.map(fitted), [MOVES]: moves.map(move => recorded(move, lines)) };
}
