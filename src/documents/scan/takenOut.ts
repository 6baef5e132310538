import { amount, type Big } from '@/core/numbers';
import type { LineId, Row, Touched } from '@/framework/session/editingSession';
import { detailName } from '@/framework/session/lineCard';
import { insist, sayRefusal } from '@/framework/session/road';
import type { Road } from '../documentRoad';

type Size = [name: string, many: Big];

const sizesOf = (line: Row | undefined): Size[] =>
  (line?.m_varyantlar ?? []).map((one: Row) => [detailName(one), amount(one.miktar)]);

/** Leaves so many of these sizes in a line, and no line in which nothing is left. */
async function leave(road: Road, id: LineId, sizes: Size[]): Promise<void> {
  const { session, io } = road;
  if (sizes.length) {
    const edit = session.editLine(id);
    for (const [name, many] of sizes) {
      const size = {
        list: 'm_varyantlar',
        name,
        ...(many.gt(0) && { value: { miktar: many.toFixed() } }),
      } as const;
      sayRefusal(io, await insist(road, () => edit.detail(size), session.wasDone));
    }
    await edit.keep();
  }
  const line = session.lineOf(id);
  const isEmpty = amount(line?.miktar).lte(0) && !sizesOf(line).some(([, many]) => many.gt(0));
  if (isEmpty) sayRefusal(io, await insist(road, () => session.deleteLine(id), session.wasDone));
}

/**
 * "-1" of a size that isn't there can stand in the document as minus one, and take another size off its total. Such sizes go out
 * again.
 */
export async function levelOut(road: Road, before: Map<LineId, Row>): Promise<void> {
  for (const { id, line } of road.session.touchedSince(before)) {
    const below = sizesOf(line).filter(([, many]) => many.lt(0));
    await leave(road, id, below);
  }
}

/**
 * Takes back from a line what a batch has put there, and nothing that stood there before. One in sizes has no quantity of its own
 * that could be changed.
 */
export async function takeBack(road: Road, { id, line, old, added }: Touched): Promise<void> {
  const { session, io } = road;
  const before = new Map(sizesOf(old));
  const grown = sizesOf(line).filter(([name, many]) => many.gt(before.get(name) ?? 0));
  if (grown.length)
    return leave(
      road,
      id,
      grown.map(([name]) => [name, before.get(name) ?? amount(0)]),
    );
  sayRefusal(io, await insist(road, () => session.addTo(id, added.times(-1)), session.wasDone));
}
