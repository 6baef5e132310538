import { data, mayBookIn, warehouseNameWithBranch } from '@/core/data';
import { goodsDirection } from '@/core/documentKinds';
import { findRowByKey, hasKey, type Key, keyOf, sameKey } from '@/core/keys';
import type { AnyDocumentLine } from '@/core/records/documents';
import { translate } from '@/core/translate';
import type { DocumentContext } from '@/documents/documentContext';
import {
  branchField,
  type DocumentSetup,
  hasRef,
  returnedLineField,
  warehouseField,
  warehouseKeyOf,
} from '@/documents/documentSetup';
import { isProductLine } from '@/documents/scan/deliveryCheck';
import type { LineToAdd } from '@/documents/scan/scannedCodes';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { callWithRetry } from '@/framework/session/editContext';
import { lineName } from '@/framework/session/lineInfo';
import type { SoldLineRow } from './returnableQuantity';

/** Returns whether the document sends goods back to their supplier. */
const isReturnToSupplier = ({ type, turu, subKind }: DocumentSetup): boolean =>
  !!subKind?.returnOf && goodsDirection(type, turu) === 'out';

/**
 * Returns the warehouse that goods leave on their way back to the supplier: `received`, where they came in. Undefined if
 * the document's own one counts: for customers' returns, if the user may not book there, or if he has chosen the
 * document's branch or warehouse himself.
 */
export function warehouseToReturnFrom(
  { setup, session }: DocumentContext,
  received: Key | undefined,
): Key | undefined {
  const names: string[] = [warehouseField(setup), branchField(setup)];
  const isChosen = session.editLogWithUnanswered.steps.some(
    ({ line, quiet, fields }) => line === undefined && !quiet && names.includes(fields.veri_key),
  );
  return isReturnToSupplier(setup) && !isChosen && hasKey(received) && mayBookIn(received)
    ? received
    : undefined;
}

/**
 * Gives a return without lines the warehouse of those that are added next, if it is the same for all. Not if it is paid
 * from a cash box, which belongs to the document's branch. Shows no refusal: the lines have their warehouse all the same.
 */
export async function takeOverWarehouse(
  context: DocumentContext,
  lines: readonly LineToAdd[],
): Promise<void> {
  const { setup, session } = context;
  const field = warehouseField(setup);
  const [warehouse, ...others] = lines.map(line => line[field]);
  if (setup.isCashInvoice || session.lines.length || !hasKey(warehouse)) return;
  if (others.every(other => sameKey(other, warehouse)))
    await callWithRetry(context, () => session.changeHeader(field, warehouse, {}, { isAutomatic: true }));
}

/** Returns a warehouse's name with its branch, as chains have warehouses of the same name in all of them. */
const nameOfWarehouse = (key: unknown): string => {
  const warehouse = findRowByKey(data.depolar, key);
  return warehouse ? warehouseNameWithBranch(warehouse) : '-';
};

/**
 * Returns for the question before a save which warehouses goods leave that go back to their supplier, and a warning for
 * each line that was received in another one. Undefined for other documents, and for goods that have left by a dispatch
 * note.
 */
export function warehousesOfReturn({
  setup,
  session,
  returnedLines,
}: DocumentContext & { returnedLines: readonly SoldLineRow[] }): RuleAnswer {
  if (!isReturnToSupplier(setup)) return undefined;
  const link = returnedLineField(setup);
  const receivedIn = (line: AnyDocumentLine): Key | undefined =>
    returnedLines.find(({ _key }) => sameKey(_key, keyOf(line[link])))?._key_sis_depo_source;
  const leaving = session.lines
    .filter(line => isProductLine(line) && !hasRef(line._key_scf_irsaliye_kalemi))
    .map(line => ({
      name: lineName(line),
      from: warehouseKeyOf(setup, session.document, line),
      received: receivedIn(line),
    }));
  const warehouses = [...new Set(leaving.map(({ from }) => nameOfWarehouse(from)))];
  return [
    leaving.length > 0 && `${translate._('Depo')}: ${warehouses.join(', ')}`,
    ...leaving
      .filter(({ from, received }) => hasKey(received) && !sameKey(received, from))
      .map(({ name, from, received }) => {
        const r = [name, nameOfWarehouse(received), nameOfWarehouse(from)];
        return warning(translate._('%s: alındığı depo %s, çıkacağı depo %s', { r }));
      }),
  ];
}
