import { isYes } from '@/core/flags';
import { keyOf, sameKey } from '@/core/keys';
import { Big, formatNumber, toBigOrZero } from '@/core/numbers';
import { formatPrice } from '@/core/parameters';
import type { AnyDocumentLine, DispatchNoteLineRow } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { goodsInLine, isProductLine, mainUnitsPerLineUnit } from '@/documents/scan/deliveryCheck';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { currencySymbolOf } from '@/framework/records/amountCurrency';
import { isSameValue } from '@/framework/sending/compare';
import { callWithRetry, showRefusal } from '@/framework/session/editContext';
import type { LineId } from '@/framework/session/editingSession';
import { lineName, lineUnits, quantityWithUnit } from '@/framework/session/lineInfo';
import type { DocumentContext } from '../documentContext';
import { DISCOUNTS, hasRef, keyTextOf, mayChangePrices, maySeeAmounts, sameRef } from '../documentSetup';

/*
 * An order's line often takes no more than was ordered. What is delivered beyond that is on a line of its own, for which
 * the server knows only the product's usual price. The agreed price stands on the order's line beside it.
 */

/**
 * Returns whether a line was made from an order, directly or by way of a dispatch note. `noteLines`: the notes' lines.
 */
const isOrdered = (line: AnyDocumentLine, noteLines: readonly DispatchNoteLineRow[] = []): boolean =>
  hasRef(line._key_scf_siparis_kalemi) ||
  noteLines.some(row => hasRef(row._key_scf_siparis_kalemi) && sameRef(row, line._key_scf_irsaliye_kalemi));

/** Returns what one main unit of a line costs in the main currency, after the line's discounts and without VAT. */
function netUnitPrice(line: AnyDocumentLine): Big {
  const rate = toBigOrZero(line.dovizkuru);
  const vat = line.kdvdurumu === 'D' ? toBigOrZero(line.kdv) : 0;
  return toBigOrZero(line.birimfiyati)
    .times(rate.gt(0) ? rate : 1)
    .times(new Big(100).minus(toBigOrZero(line.indirimtoplam)))
    .div(new Big(100).plus(vat))
    .div(mainUnitsPerLineUnit(line))
    .round(4);
}

/** Returns a line's unit price as the user knows it: "6,85 TL/Adet + KDV, -%10". */
function priceText(line: AnyDocumentLine): string {
  const currency = currencySymbolOf('scf_fatura.net', line);
  const vat = line.kdvdurumu === 'D' ? '' : ` + ${translate._('KDV')}`;
  const discount = toBigOrZero(line.indirimtoplam).gt(0) ? `, -%${formatNumber(line.indirimtoplam)}` : '';
  return `${formatPrice(line.birimfiyati)} ${currency}/${lineUnits(line).unitName}${vat}${discount}`;
}

/** Returns the key of the dispatch note that a line was made from; "" if there is none. */
const noteKeyOf = (line: AnyDocumentLine): string =>
  keyTextOf(line._key_scf_irsaliye_kalemi?._key_scf_irsaliye);

/**
 * Returns the lines from an order with the same product or variant as a line that is from none: one for each price, the
 * dearest first, and only those in its own unit if there are any. [] if there are none, for gifts, and where a price
 * list fixes the price. Lines that cost nothing don't count, as they were given once, nor do those of another dispatch
 * note, which is a delivery of its own.
 */
function orderedLinesFor(
  line: AnyDocumentLine,
  lines: readonly AnyDocumentLine[],
  noteLines?: readonly DispatchNoteLineRow[],
): AnyDocumentLine[] {
  const isFixed = hasRef(line._key_scf_promosyon) || isYes(line._key_scf_fiyatkart?.siffiyatdegistir);
  if (!isProductLine(line) || isFixed || isOrdered(line, noteLines)) return [];
  const goods = goodsInLine(line);
  const ordered = lines.filter(
    one =>
      isOrdered(one, noteLines) &&
      netUnitPrice(one).gt(0) &&
      noteKeyOf(one) === noteKeyOf(line) &&
      goodsInLine(one).some(its => goods.includes(its)),
  );
  const inSameUnit = ordered.filter(one => sameKey(lineUnits(one).unitKey, lineUnits(line).unitKey));
  const byPrice = new Map(
    (inSameUnit.length ? inSameUnit : ordered).map(one => [netUnitPrice(one).toFixed(), one]),
  );
  return [...byPrice.values()].sort((a, b) => netUnitPrice(b).cmp(netUnitPrice(a)));
}

/**
 * Gives a line the price of another one, converted to its unit, with currency, exchange rate, VAT and discounts. Stops
 * at a refusal, which it shows: what was set by then stays.
 */
async function copyPrice(context: DocumentContext, id: LineId, from: AnyDocumentLine): Promise<void> {
  const { session, app } = context;
  const units = mainUnitsPerLineUnit(session.findLine(id)!).div(mainUnitsPerLineUnit(from));
  // In this order, as a new currency changes the rate.
  const values = {
    _key_sis_doviz: keyOf(from._key_sis_doviz),
    dovizkuru: from.dovizkuru,
    kdvdurumu: from.kdvdurumu,
    kdv: from.kdv,
    birimfiyati: toBigOrZero(from.birimfiyati).times(units).round(10).toFixed(),
    ...Object.fromEntries(DISCOUNTS.map(name => [name, from[name]])),
  };
  for (const [name, value] of Object.entries(values)) {
    const line = session.findLine(id);
    if (!line || isSameValue(line[name as keyof typeof line], value)) continue;
    const outcome = await callWithRetry(context, () => session.changeLine(id, name, value));
    showRefusal(app, outcome);
    if (outcome.state !== 'done') return;
  }
}

/**
 * Call it after lines were added. Gives each new one the price of the order's line with the same product. Does nothing
 * if the user may not change prices or the order has several for it: `orderPriceWarnings` tells of those. `before`: the
 * lines that were there already.
 */
export async function takeOrderPrices(
  context: DocumentContext,
  before: ReadonlyMap<LineId, unknown>,
): Promise<void> {
  const { setup, session } = context;
  if (!mayChangePrices(setup)) return;
  for (const [id, line] of session.linesById()) {
    const [ordered, another] = before.has(id) ? [] : orderedLinesFor(line, session.lines);
    if (ordered && !another) await copyPrice(context, id, ordered);
  }
}

/**
 * Returns a warning for the question before a save for each line beyond an order that has another price than the order.
 * A button gives it the order's price, and asks for which if there are several. [] if the user may not see amounts.
 */
export async function orderPriceWarnings(
  context: DocumentContext & { billedNoteLines: Promise<readonly DispatchNoteLineRow[] | undefined> },
): Promise<readonly RuleAnswer[]> {
  const { setup, session, app } = context;
  if (!maySeeAmounts(setup)) return [];
  const noteLines = await context.billedNoteLines;
  return [...session.linesById()].map(([id, line]) => {
    const ordered = orderedLinesFor(line, session.lines, noteLines);
    if (!ordered.length || ordered.some(one => netUnitPrice(one).eq(netUnitPrice(line)))) return undefined;
    const prices = ordered.map(priceText);
    const quantity = quantityWithUnit(toBigOrZero(line.miktar), lineUnits(line).unitName);
    const r = [lineName(line), quantity, priceText(line), prices.join(' · ')];
    const apply = async () => {
      const chosen =
        prices.length > 1 ? await app.askUser('Sipariş Fiyatı', lineName(line), prices) : prices[0];
      const from = ordered[prices.indexOf(chosen!)];
      if (from) await copyPrice(context, id, from);
    };
    return warning(
      translate._('%s: siparişten fazla olan %s için fiyat %s, siparişte %s', { r }),
      mayChangePrices(setup) ? { text: 'Sipariş Fiyatı', apply } : undefined,
    );
  });
}
