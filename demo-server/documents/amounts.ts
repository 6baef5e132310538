import Big from 'big.js';
import type { Row } from '../queryRows.ts';

Big.DP = 30;
Big.PE = 40;
Big.NE = -40;

/** Reads what a column or a client holds; "" and nothing are 0. Throws on what is no number. */
export const big = (value: unknown): Big =>
  new Big(value === undefined || value === null || value === '' ? 0 : String(value).trim());

/** Columns keep ten places. */
export const toDecimal = (value: Big): string => value.round(10, Big.roundHalfUp).toFixed(10);

const divideOrZero = (a: Big, b: Big): Big => (b.eq(0) ? new Big(0) : a.div(b));
const percentOf = (value: Big, percent: Big): Big => value.times(percent).div(100);

/** How many main units one of this unit holds. */
export function unitFactor(unit: Row | undefined): Big {
  if (!unit || String(unit.anabirim) === '1') return new Big(1);
  const amount = big(unit.miktar);
  return unit.oranlama === 'BL' ? divideOrZero(new Big(1), amount) : amount;
}

const discountFields = ['indirim1', 'indirim2', 'indirim3', 'indirim4', 'indirim5'];

/** All percentages one after the other: 10 and 10 take 19. */
export const combinedPercentage = (percents: Big[]): Big =>
  percents
    .reduce((left, percent) => left.times(new Big(100).minus(percent)).div(100), new Big(100))
    .times(-1)
    .plus(100);

/**
 * Brings a line in order after one of its fields changed. What the user typed stays; what follows from it moves.
 * Amounts of a line are in the company's own currency.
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
 * The document's totals, in its own currency. A footer item acts on what the items before it left; one that acts on
 * the grand total takes its part of the tax along. `oran` is the one number a user types into an item: percent or amount.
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
  // The customer pays what the price labels say, so what rounding leaves over goes into the net total.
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
