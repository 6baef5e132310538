import type { WorkOrder, WorkOrderLine } from '@/core/records/production';
import { selectedKey } from '@/framework/form/optionEntries';
import type { Values } from '@/framework/form/types';
import type { QuantityKind } from '@/production/formula';
import { withTexts } from '@/production/movements/movementTexts';

export const READ_METHOD = 'ure_is_emri_getir';
export const LINES = 'm_kalemler';
export const MOVEMENTS = 'm_operatorhareketleri';
export const UNIT_FIELD = '_key_scf_stokkart_birimleri_';
export const QUANTITY_KINDS: readonly QuantityKind[] = ['plan', 'gercek', 'kismi'];

/**
 * Returns a line with only the selected units' keys in its unit fields. Their choices go to fields of the form's own,
 * such as `$plan` for the planned quantity's unit.
 */
function withSelectedUnits(line: WorkOrderLine): WorkOrderLine {
  const units = QUANTITY_KINDS.filter(kind => Array.isArray(line[`${UNIT_FIELD}${kind}`])).flatMap(kind => [
    [UNIT_FIELD + kind, selectedKey(line[`${UNIT_FIELD}${kind}`])],
    [`$${kind}`, line[`${UNIT_FIELD}${kind}`]],
  ]);
  return { ...line, ...Object.fromEntries(units) };
}

/**
 * Returns a copy of the server's work order as its form needs it: with keys of units, and with texts that say what
 * operators have recorded.
 */
export function convertWorkOrder(record: Partial<WorkOrder>): Values {
  const lines = record[LINES] ?? [];
  const movements = record[MOVEMENTS] ?? [];
  return {
    ...record,
    [LINES]: lines.map(withSelectedUnits),
    [MOVEMENTS]: movements.map(movement => withTexts(movement, lines)),
  };
}
