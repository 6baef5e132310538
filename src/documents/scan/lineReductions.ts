import { toBigOrZero } from '@/core/numbers';
import type { AnyDocumentLine } from '@/core/records/documents';
import type { DocumentContext } from '@/documents/documentContext';
import { callWithRetry, showRefusal } from '@/framework/session/editContext';
import type { LineChange, LineId } from '@/framework/session/editingSession';
import { type LineDetail, lineDetails } from '@/framework/session/lineInfo';

/** Leaves so many of these in a line, and no line in which nothing is left. `named`: those of which none is left stay there with 0. */
export async function setDetailQuantities(
  context: DocumentContext,
  id: LineId,
  details: LineDetail[],
  named = false,
): Promise<void> {
  const { session, app } = context;
  if (details.length) {
    const edit = session.editLine(id);
    for (const { list, name, quantity } of details) {
      const part = {
        list,
        name,
        ...((named || quantity.gt(0)) && { value: { miktar: quantity.toFixed() } }),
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
 * "-1" of a size or a lot that isn't there can stand in the document as minus one, and take another one off its total. Such ones go
 * out again.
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
 * Takes back from a line what a batch has put there, and nothing that stood there before. One in sizes, serials or lots has no
 * quantity of its own that could be changed.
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
