import { toBigOrZero } from '@/core/numbers';
import type { AnyDocumentLine } from '@/core/records/documents';
import type { DocumentContext } from '@/documents/documentContext';
import { callWithRetry, showRefusal } from '@/framework/session/editContext';
import type { LineId } from '@/framework/session/editingSession';
import { type LineDetail, lineDetails } from '@/framework/session/lineInfo';
import type { LineChange } from '@/framework/session/localRecord';

/**
 * Sends quantities for a line's serials, lots or variants; others stay. Removes those with 0, unless `keepsEmpty`, and
 * deletes the line without asking if nothing is left on it. Shows refusals.
 */
export async function setDetailQuantities(
  context: DocumentContext,
  id: LineId,
  details: LineDetail[],
  { keepsEmpty = false } = {},
): Promise<void> {
  const { session, app } = context;
  if (details.length) {
    const edit = session.editLine(id);
    for (const { list, name, quantity } of details) {
      const part = {
        list,
        name,
        ...((keepsEmpty || quantity.gt(0)) && { value: { miktar: quantity.toFixed() } }),
      };
      showRefusal(app, await callWithRetry(context, () => edit.changeDetail(part), session.wasCarriedOut));
    }
    await edit.commit();
  }
  const line = session.findLine(id);
  const isEmpty =
    toBigOrZero(line?.miktar).lte(0) && !lineDetails(line).some(({ quantity }) => quantity.gt(0));
  if (isEmpty)
    showRefusal(app, await callWithRetry(context, () => session.deleteLine(id), session.wasCarriedOut));
}

/**
 * Removes variants and lots below 0 from the lines changed since `before`, and lines on which nothing is left, without
 * asking: scanning "-1" of one that isn't there would reduce the line's total. Shows refusals.
 */
export async function removeNegativeDetails(
  context: DocumentContext,
  before: Map<LineId, AnyDocumentLine>,
): Promise<void> {
  for (const { id, line } of context.session.linesChangedSince(before)) {
    const negativeDetails = lineDetails(line).filter(({ quantity }) => quantity.lt(0));
    await setDetailQuantities(context, id, negativeDetails);
  }
}

/**
 * Undoes on the server what a scan has added to a line: its quantity or, if it has serials, lots or variants, those.
 * What was there before stays; a line that the scan has added is deleted. Doesn't ask, and shows refusals.
 */
export async function takeBackAddition(
  context: DocumentContext,
  { id, line, previous, addedQuantity }: LineChange,
): Promise<void> {
  const { session, app } = context;
  const quantitiesBefore = new Map(lineDetails(previous).map(({ name, quantity }) => [name, quantity]));
  const quantityBefore = (name: string) => quantitiesBefore.get(name) ?? toBigOrZero(0);
  const grownDetails = lineDetails(line).filter(({ name, quantity }) => quantity.gt(quantityBefore(name)));
  if (grownDetails.length)
    return setDetailQuantities(
      context,
      id,
      grownDetails.map(part => ({ ...part, quantity: quantityBefore(part.name) })),
    );
  showRefusal(
    app,
    await callWithRetry(
      context,
      () => session.addQuantity(id, addedQuantity.times(-1)),
      session.wasCarriedOut,
    ),
  );
}
