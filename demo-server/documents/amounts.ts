/** Computes the amounts of lines and documents. */
import Big from 'big.js';
import type { Row } from '../queryRows.ts';

Big.DP = 30;
Big.PE = 40;
Big.NE = -40;

/** Returns a number to compute with; '' and undefined are 0. Throws if the value isn't a number. */
export const big = (value: unknown): Big =>
  new Big(value === undefined || value === null || value === '' ? 0 : String(value).trim());

/** Returns a number as columns store it: with ten places, such as "3.0000000000". */
export const toDecimal = (value: Big): string => value.round(10, Big.roundHalfUp).toFixed(10);

/** Returns the quotient; 0 if the divisor is 0. */
const divideOrZero = (a: Big, b: Big): Big => (b.eq(0) ? new Big(0) : a.div(b));
const percentOf = (value: Big, percent: Big): Big => value.times(percent).div(100);

/** Returns how many main units this unit holds: 12 for a box of twelve. 1 without a unit. */
export function unitFactor(unit: Row | undefined): Big {
  if (!unit || String(unit.anabirim) === '1') return new Big(1);
  const amount = big(unit.miktar);
  return unit.oranlama === 'BL' ? divideOrZero(new Big(1), amount) : amount;
}

const discountFields = ['indirim1', 'indirim2', 'indirim3', 'indirim4', 'indirim5'];

/** Returns what several discounts come to one after the other: 10 and 10 percent give 19. */
export const combinedPercentage = (percents: Big[]): Big =>
  percents
    .reduce((left, percent) => left.times(new Big(100).minus(percent)).div(100), new Big(100))
    .times(-1)
    .plus(100);

/**
 * Computes a line's other amounts after one of its fields was changed, and returns the line. `changedField` is 'birim'
 * after a change of the unit. `factor`: main units in the line's unit. Amounts are in lira, only `birimfiyati` and
 * `sontutardovizli` are in the line's currency.
 */
export function computeLine(line: Row, changedField: string, factor: Big): Row {
  const get = (name: string) => big(line[name]);
  const set = (name: string, value: Big) => {
    line[name] = toDecimal(value);
  };
  const rate = get('dovizkuru');

  if (changedField === 'birim' || changedField === 'anabirimfiyati')
    set('birimfiyati', get('anabirimfiyati').times(factor));
  if (changedField === 'yerelbirimfiyati') set('birimfiyati', divideOrZero(get('yerelbirimfiyati'), rate));
  if (changedField === 'tutari') {
    const local = get('birimfiyati').times(rate);
    if (get('miktar').eq(0)) set('miktar', divideOrZero(get('tutari'), local));
    if (get('miktar').eq(0)) set('tutari', new Big(0));
    else set('birimfiyati', divideOrZero(divideOrZero(get('tutari'), get('miktar')), rate));
  }
  if (!/^(tutari|indirim|kdv)/.test(changedField))
    set('tutari', get('miktar').times(get('birimfiyati')).times(rate));

  set('anamiktar', get('miktar').times(factor));
  if (changedField !== 'yerelbirimfiyati') set('yerelbirimfiyati', get('birimfiyati').times(rate));
  if (changedField !== 'anabirimfiyati') set('anabirimfiyati', divideOrZero(get('birimfiyati'), factor));

  const vat = get('kdv');
  const included = line.kdvdurumu === 'D';
  const base = included ? get('tutari').times(100).div(vat.plus(100)) : get('tutari');
  if (changedField === 'indirimtutari')
    set('indirimtoplam', divideOrZero(get('indirimtutari').times(100), base));
  if (changedField === 'indirimtutari' || changedField === 'indirimtoplam') {
    for (const name of discountFields) set(name, name === 'indirim1' ? get('indirimtoplam') : new Big(0));
  }
  const percent = combinedPercentage(discountFields.map(get));
  set('indirimtoplam', percent);
  if (changedField !== 'indirimtutari') set('indirimtutari', percentOf(base, percent));

  const net = base.minus(get('indirimtutari'));
  const tax = percentOf(net, vat);
  const withheld = tax.times(get('kdvtevkifatorani'));
  set('kdvtutari', tax.minus(withheld));
  set('kdvtevkifattutari', withheld);
  set('sontutaryerel', net.plus(tax).minus(withheld));
  set('sontutardovizli', divideOrZero(get('sontutaryerel'), rate));
  return line;
}

/**
 * Computes a document's totals in its own currency, and returns the document. Each footer item acts on what those
 * before it have left; one that acts on the grand total reduces the VAT as well. `oran` of an item is what the user
 * enters: a percentage or an amount.
 */
export function computeTotals(doc: Row, decimals = 2): Row {
  const sum = (rows: Row[], name: string) =>
    rows.reduce<Big>((total, row) => total.plus(big(row[name])), new Big(0));
  const lines: Row[] = doc.m_kalemler;
  const bases = lines.map(line =>
    line.kdvdurumu === 'D' ? big(line.tutari).times(100).div(big(line.kdv).plus(100)) : big(line.tutari),
  );
  const base = bases.reduce<Big>((total, one) => total.plus(one), new Big(0));
  let discount = sum(lines, 'indirimtutari');
  let expense = new Big(0);
  let tax = sum(lines, 'kdvtutari');

  for (const item of doc.m_altlar as Row[]) {
    const total = base.minus(discount).plus(expense);
    const grand = total.plus(tax);
    const entered = big(item.oran);
    const amount = entered.times(big(item.dovizkuru || 1));
    const kind = String(item.turu);
    if (item.kalemturu === 'MSRF') {
      const added = kind === 'TEY' ? percentOf(total, entered) : amount;
      item.tutar = toDecimal(added);
      expense = expense.plus(added);
      tax = tax.plus(percentOf(added, big(item.kdv)));
      continue;
    }
    const reducedTotal = kind.startsWith('N') ? grand : total;
    const reduction = kind.endsWith('DY')
      ? percentOf(reducedTotal, entered)
      : kind.endsWith('E')
        ? reducedTotal.minus(amount)
        : amount;
    const fraction = divideOrZero(reduction, reducedTotal);
    item.tutar = toDecimal(total.times(fraction));
    discount = discount.plus(total.times(fraction));
    tax = tax.minus(tax.times(fraction));
  }

  const rate = big(doc.dovizkuru || 1);
  const toDocumentCurrency = (value: Big) => divideOrZero(value, rate).round(decimals, Big.roundHalfUp);
  const [discountInCurrency, expenseInCurrency] = [toDocumentCurrency(discount), toDocumentCurrency(expense)];
  // The customer pays what the price labels say, so a rounding difference goes into the total without VAT.
  const vat = toDocumentCurrency(tax);
  const total = toDocumentCurrency(base.minus(discount).plus(expense).plus(tax)).minus(vat);
  const withheld = percentOf(total, big(doc.stopajyuzde)).round(decimals, Big.roundHalfUp);
  doc.toplamindirim = toDecimal(discountInCurrency);
  doc.toplammasraf = toDecimal(expenseInCurrency);
  doc.toplam = toDecimal(total);
  doc.toplamkdv = toDecimal(vat);
  doc.stopajtutari = toDecimal(withheld);
  doc.net = toDecimal(total.plus(vat).minus(withheld));
  return doc;
}
