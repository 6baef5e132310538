import { amount } from '@/core/numbers';
import type { LineId, Row, Touched } from '@/framework/session/editingSession';
import { type Part, partsOf } from '@/framework/session/lineCard';
import { insist, sayRefusal } from '@/framework/session/road';
import type { Road } from '../documentRoad';

/** Leaves so many of these in a line, and no line in which nothing is left. `named`: those of which none is left stay there with 0. */
export async function leave(road: Road, id: LineId, parts: Part[], named = false): Promise<void> {
  const { session, io } = road;
  if (parts.length) {
    const edit = session.editLine(id);
    for (const { list, name, many } of parts) {
      const part = { list, name, ...((named || many.gt(0)) && { value: { miktar: many.toFixed() } }) };
      sayRefusal(io, await insist(road, () => edit.detail(part), session.wasDone));
    }
    await edit.keep();
  }
  const line = session.lineOf(id);
  const isEmpty = amount(line?.miktar).lte(0) && !partsOf(line).some(({ many }) => many.gt(0));
  if (isEmpty) sayRefusal(io, await insist(road, () => session.deleteLine(id), session.wasDone));
}

/**
 * "-1" of a size or a lot that isn't there can stand in the document as minus one, and take another one off its total. Such ones go
 * out again.
 */
export async function levelOut(road: Road, before: Map<LineId, Row>): Promise<void> {
  for (const { id, line } of road.session.touchedSince(before)) {
    const below = partsOf(line).filter(({ many }) => many.lt(0));
    await leave(road, id, below);
  }
}

/**
 * Takes back from a line what a batch has put there, and nothing that stood there before. One in sizes, serials or lots has no
 * quantity of its own that could be changed.
 */
export async function takeBack(road: Road, { id, line, old, added }: Touched): Promise<void> {
  const { session, io } = road;
  const before = new Map(partsOf(old).map(({ name, many }) => [name, many]));
  const were = (name: string) => before.get(name) ?? amount(0);
  const grown = partsOf(line).filter(({ name, many }) => many.gt(were(name)));
  if (grown.length)
    return leave(
      road,
      id,
      grown.map(part => ({ ...part, many: were(part.name) })),
    );
  sayRefusal(io, await insist(road, () => session.addTo(id, added.times(-1)), session.wasDone));
}
