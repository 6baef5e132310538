import { toBigOrZero } from '@/core/numbers';
import type { AnyDocumentLine } from '@/core/records/documents';
import type { DocumentContext } from '@/documents/documentContext';
import { callWithRetry, showRefusal } from '@/framework/session/editContext';
import type { LineChange, LineId } from '@/framework/session/editingSession';
import { type LineDetail, lineDetails } from '@/framework/session/lineInfo';

/** Leaves so many of these in a line, and no line in which nothing is left. `named`: those of which none is left stay there with 0. */
export async function leave(
  context: DocumentContext,
  id: LineId,
  parts: LineDetail[],
  named = false,
): Promise<void> {
  const { session, app } = context;
  if (parts.length) {
    const edit = session.editLine(id);
    for (const { list, name, quantity } of parts) {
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
export async function levelOut(
  context: DocumentContext,
  before: Map<LineId, AnyDocumentLine>,
): Promise<void> {
  for (const { id, line } of context.session.linesChangedSince(before)) {
    const below = lineDetails(line).filter(({ quantity }) => quantity.lt(0));
    await leave(context, id, below);
  }
}

/**
 * Takes back from a line what a batch has put there, and nothing that stood there before. One in sizes, serials or lots has no
 * quantity of its own that could be changed.
 */
export async function takeBack(
  context: DocumentContext,
  { id, line, previous, addedQuantity }: LineChange,
): Promise<void> {
  const { session, app } = context;
  const before = new Map(lineDetails(previous).map(({ name, quantity }) => [name, quantity]));
  const were = (name: string) => before.get(name) ?? toBigOrZero(0);
  const grown = lineDetails(line).filter(({ name, quantity }) => quantity.gt(were(name)));
  if (grown.length)
    return leave(
      context,
      id,
      grown.map(part => ({ ...part, quantity: were(part.name) })),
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
