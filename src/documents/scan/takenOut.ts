import { amount } from '@/core/numbers';
import type { LineId, Row } from '@/framework/session/editingSession';
import { detailName } from '@/framework/session/lineCard';
import { insist, sayRefusal } from '@/framework/session/road';
import type { Road } from '../documentRoad';

const isBelow = ({ miktar }: Row) => amount(miktar).lt(0);

/**
 * "-1" of a size that isn't there can stand in the document as minus one, and take another size off its total. Such sizes go out
 * again, and a line goes in which nothing is left.
 */
export async function levelOut(road: Road, before: Map<LineId, Row>): Promise<void> {
  const { session, io } = road;
  for (const { id, line } of session.touchedSince(before)) {
    const below: Row[] = line.m_varyantlar?.filter(isBelow) ?? [];
    if (below.length) {
      const edit = session.editLine(id);
      for (const one of below) {
        const size = { list: 'm_varyantlar', name: detailName(one) } as const;
        sayRefusal(io, await insist(road, () => edit.detail(size), session.wasDone));
      }
      await edit.keep();
    }
    const { miktar, m_varyantlar = [] } = session.lineOf(id) ?? {};
    const isEmpty = amount(miktar).lte(0) && !m_varyantlar.some((one: Row) => amount(one.miktar).gt(0));
    if (isEmpty) sayRefusal(io, await insist(road, () => session.deleteLine(id), session.wasDone));
  }
}
