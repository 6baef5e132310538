import { isYes } from '@/core/flags';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import type { AnyDocumentLine } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { takeBackAddition } from '@/documents/scan/lineReductions';
import { addLinesWithMaterials, isPlainProduct } from '@/documents/scan/scannedCodes';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import type { LineId } from '@/framework/session/editingSession';
import { lineName, lineUnits, productOrServiceOf } from '@/framework/session/lineInfo';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import type { DocumentContext } from '../documentContext';
import { hasRef, isNewOrCopy, maySeeAmounts } from '../documentSetup';

/**
 * Asks how many pieces of a free line are free, and adds the others as a new line at the product's price: of 12 free
 * pieces 2 stay free, and 10 are charged. Changes nothing if the user leaves, or all are free. If the free line can't
 * be reduced, removes the new one again.
 */
async function askForFreeQuantity(
  context: DocumentContext,
  id: LineId,
  line: AnyDocumentLine,
): Promise<void> {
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
  for (const one of added) await takeBackAddition(context, one);
  const left = added.find(one => session.findLine(one.id));
  const text = left && translate._('%s fazladan eklendi, son kalemi silin.', { r: [lineName(left.line)] });
  if (text) await app.askUser('Uyarı!', text, ['Tamam'], 'Error');
}

/**
 * Returns a text such as "Ücretsiz: 3 Adet Süt" for each line that costs nothing, for the question before a save.
 * Leaves out promotional gifts. In a new document it is a warning if there is more than one piece, with a button to
 * enter how many are free: the rest may have been scanned later. Undefined if the user may not see amounts.
 */
export function freeLineWarnings(context: DocumentContext): RuleAnswer {
  const { setup, session } = context;
  if (!maySeeAmounts(setup)) return undefined;
  const isTyped = (id: LineId) =>
    session.editLogWithUnanswered.steps.some(
      ({ line, fields }) => line === id && fields.veri_key === 'birimfiyati',
    );
  const isFree = (id: LineId, line: AnyDocumentLine) =>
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
