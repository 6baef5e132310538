import { isYes } from '@/core/flags';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { takeBackAddition } from '@/documents/scan/lineReductions';
import { addLinesWithMaterials, isPlainProduct } from '@/documents/scan/scannedCodes';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import type { LineId, Row } from '@/framework/session/editingSession';
import { lineName, lineUnits, productOrServiceOf } from '@/framework/session/lineInfo';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import type { DocumentContext } from '../documentContext';
import { hasRef, isNewOrCopy, maySeeAmounts } from '../documentSetup';

/** How much of a line is free, only its user knows. The rest comes in at its price. */
async function askForFreeQuantity(context: DocumentContext, id: LineId, line: Row): Promise<void> {
  const miktar = toBigOrZero(line.miktar).toFixed();
  const typed = await askForNumberOnKeypad({
    title: lineName(line),
    text: 'Ücretsiz miktar',
    value: miktar,
    limit: miktar,
    decimals: decimalsFor('miktar'),
  });
  const rest = toBigOrZero(miktar).minus(typed ?? miktar);
  if (rest.lte(0)) return;
  const paid = { kalem_turu: 'MLZM', key: productOrServiceOf(line)._key, birim_key: lineUnits(line).unitKey };
  const added = await addLinesWithMaterials(context, [{ ...paid, miktar: rest.toFixed() }]);
  if (!added.length) return;
  const { session, app } = context;
  await takeBackAddition(context, { id, line, addedQuantity: rest });
  if (!toBigOrZero(session.findLine(id)?.miktar).eq(miktar)) return;
  // All of it is still free: what is to be paid would be there twice.
  for (const one of added) await takeBackAddition(context, one);
  const left = added.find(one => session.findLine(one.id));
  const text = left && translate._('%s fazladan eklendi, son kalemi silin.', { r: [lineName(left.line)] });
  if (text) await app.askUser('Uyarı!', text, ['Tamam'], 'Error');
}

/**
 * What goes for nothing. Goods that are scanned once more come into the line that they have: behind a piece that was replaced for
 * nothing the next customer's would be free, too. What an order brings has lines of its own.
 */
export function freeLineWarnings(context: DocumentContext): RuleAnswer {
  const { setup, session } = context;
  if (!maySeeAmounts(setup)) return undefined;
  const isTyped = (id: LineId) =>
    session.editLogWithUnanswered.steps.some(
      ({ line, fields }) => line === id && fields.veri_key === 'birimfiyati',
    );
  const isFree = (id: LineId, line: Row) =>
    toBigOrZero(line.indirimtoplam).gte(100) ||
    (toBigOrZero(line.birimfiyati).eq(0) && (setup.isCopy || isTyped(id)));
  const facts = [...session.linesById()].map(([id, line]) => {
    if (isYes(line.hediye) || !isFree(id, line)) return undefined;
    const much = `${formatNumber(line.miktar)} ${lineUnits(line).unitName}`;
    const text = `${translate._('Ücretsiz')}: ${much} ${lineName(line)}`;
    const isOrdered = (['siparis', 'irsaliye', 'teklif'] as const).some(one =>
      hasRef(line[`_key_scf_${one}_kalemi`]),
    );
    if (!isNewOrCopy(setup) || isOrdered || toBigOrZero(line.miktar).eq(1)) return text;
    const apply = () => askForFreeQuantity(context, id, line);
    return warning(text, isPlainProduct(line) ? { text: 'Ücretsiz Miktar', apply } : undefined);
  });
  return facts.flatMap(fact => fact ?? []);
}
