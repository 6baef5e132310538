import { isSet } from '@/core/flags';
import { amount, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type Said, unusual } from '@/framework/question/rules';
import type { LineId, Row } from '@/framework/session/editingSession';
import { cardName, cardOf, unitsOf } from '@/framework/session/lineCard';
import { insist } from '@/framework/session/road';
import type { Road } from '../documentRoad';
import { maySeeAmounts } from '../entry';
import { addLines, isPlainStock } from '../scan/scan';

/**
 * What goes for nothing. Goods that are scanned once more come into the line that they have: behind a piece that was replaced for
 * nothing the next customer's would be free, too. How many are meant only their user knows.
 */
export function free(document: Road): Said {
  const { of, session } = document;
  if (!maySeeAmounts(of)) return undefined;
  const isTyped = (id: LineId) =>
    session.whole.steps.some(
      ({ line, fields }) => line === id && /^(indirim|birimfiyati)/.test(fields.veri_key),
    );
  const isFree = (id: LineId, line: Row) =>
    amount(line.indirimtoplam).gte(100) || (amount(line.birimfiyati).eq(0) && isTyped(id));
  const facts = [...session.linesById()].map(([id, line]) => {
    if (isSet(line.hediye) || !isFree(id, line)) return undefined;
    const { units, chosen } = unitsOf(line);
    const more = amount(line.miktar).minus(1);
    const unit = units.find(([key]) => key === chosen)?.[1] ?? '';
    const text = `${translate._('Ücretsiz')}: ${showNumber(line.miktar)} ${unit} ${cardName(line)}`;
    if (!isTyped(id) || more.lte(0)) return text;
    const run = async () => {
      const rest = { kalem_turu: 'MLZM', key: cardOf(line)._key, birim_key: chosen, miktar: more.toFixed() };
      const added = await addLines(document, [rest]);
      if (added.length) await insist(document, () => session.addTo(id, more.times(-1)), session.wasDone);
    };
    return unusual(text, isPlainStock(line) ? { text: 'Yalnız 1 Tanesi', run } : undefined);
  });
  return facts.flatMap(fact => fact ?? []);
}
