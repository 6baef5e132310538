/*
 * Checks how line amounts and document totals follow from what a user enters, on plain rows
 * without a database or server. The line tests fill a row with defaults, name the field that was
 * changed and compare the amounts that computeLine writes back into that row. The totals tests run
 * computeLine over the lines first, because computeTotals adds up the amounts stored in them, and
 * then apply footer items in the order of their array.
 */
import Big from 'big.js';
import type { Row } from '../queryRows.ts';
import { computeLine, computeTotals, unitFactor } from './amounts.ts';

/**
 * The given values are spread last, so they replace the defaults: quantity 1, price 0, rate 1 and
 * 20 percent VAT that isn't in the price. Nothing is computed yet.
 */
const line = (values: Row): Row => ({
  miktar: '1',
  birimfiyati: '0',
  dovizkuru: '1',
  kdv: '20',
  kdvdurumu: 'H',
  ...values,
});
/**
 * Amounts are stored as text with ten places; Number turns "19.0000000000" into 19, so expected
 * values can be written plainly.
 */
const numbers = (row: Row, ...names: string[]) => names.map(name => Number(row[name]));

describe('a line after a change', () => {
  test.each<[string, Row, string, Row]>([
    [
      'discounts follow one another',
      { tutari: 100, indirim1: 10, indirim2: 10 },
      'indirim2',
      { indirimtoplam: 19, indirimtutari: 19 },
    ],
    [
      'price without VAT',
      { miktar: 2, birimfiyati: 50, indirim1: 10 },
      'miktar',
      { tutari: 100, indirimtutari: 10, kdvtutari: 18, sontutaryerel: 108 },
    ],
    [
      'price with VAT',
      { birimfiyati: 1200, kdvdurumu: 'D' },
      'birimfiyati',
      { tutari: 1200, kdvtutari: 200 },
    ],
    [
      'half of the VAT withheld',
      { birimfiyati: 1200, kdvdurumu: 'D', kdvtevkifatorani: '0.5' },
      'birimfiyati',
      { kdvtutari: 100, kdvtevkifattutari: 100 },
    ],
    [
      'other currency',
      { miktar: 3, birimfiyati: 10, dovizkuru: '40.5' },
      'dovizkuru',
      { tutari: 1215, yerelbirimfiyati: 405, sontutardovizli: 36 },
    ],
    [
      'typed amount gives the price',
      { miktar: 4, birimfiyati: 1, tutari: 100 },
      'tutari',
      { birimfiyati: 25, tutari: 100 },
    ],
    [
      'typed amount without a quantity',
      { miktar: 0, birimfiyati: 5, tutari: 100 },
      'tutari',
      { miktar: 20, tutari: 100 },
    ],
    ['typed amount with neither', { miktar: 0, birimfiyati: 0, tutari: 100 }, 'tutari', { tutari: 0 }],
    [
      'typed discount amount replaces the five',
      { birimfiyati: 200, indirim1: 5, indirim2: 5, tutari: 200, indirimtutari: 50 },
      'indirimtutari',
      { indirim1: 25, indirim2: 0, indirimtoplam: 25, indirimtutari: 50 },
    ],
    [
      'typed local price',
      { birimfiyati: 1, dovizkuru: 40, yerelbirimfiyati: 100 },
      'yerelbirimfiyati',
      { birimfiyati: 2.5, tutari: 100 },
    ],
  ])('%s', (_, values, changed, expected) => {
    const row = computeLine(line(values), changed, new Big(1));
    // Compares just the fields named in the expected row, so a case can leave out amounts it isn't
    // about.
    expect(Object.fromEntries(Object.keys(expected).map(name => [name, Number(row[name])]))).toEqual(
      expected,
    );
  });

  test('a typed amount survives a price that has no end', () => {
    // 100 / 3 is stored as 33.3333333333, and multiplying that by 3 again would give
    // 99.9999999999. The second call passes a discount field, for which the amount is kept and not
    // computed from the price.
    const row = computeLine(line({ miktar: 3, tutari: 100 }), 'tutari', new Big(1));
    computeLine(row, 'indirim1', new Big(1));
    expect(numbers(row, 'tutari', 'kdvtutari')).toEqual([100, 20]);
  });

  test('another unit keeps the price per main unit', () => {
    const row = computeLine(line({ birimfiyati: 5 }), 'birimfiyati', new Big(1));
    // The first call has stored 5 as the price per main unit. The unit isn't the main one and
    // holds 12, so the price becomes 5 × 12 = 60 and the quantity 1 counts as 12 main units.
    computeLine(row, 'birim', unitFactor({ anabirim: '0', oranlama: 'CP', miktar: '12' }));
    expect(numbers(row, 'birimfiyati', 'anamiktar', 'tutari')).toEqual([60, 12, 60]);
  });
});

describe('the totals', () => {
  const total = (altlar: Row[], header: Row = {}) => {
    const lines = [
      line({ miktar: 2, birimfiyati: 50, indirim1: 10 }),
      line({ birimfiyati: 120, kdvdurumu: 'D' }),
    ];
    // The first line comes to 100 less 10, with 18 VAT; the second holds 20 VAT in its 120, which
    // leaves 100. Together: 200 less 10 is 190, plus 38 VAT is 228.
    for (const row of lines) computeLine(row, 'miktar', new Big(1));
    const doc = computeTotals({ m_kalemler: lines, m_altlar: altlar, dovizkuru: '1', ...header });
    return numbers(doc, 'toplam', 'toplamindirim', 'toplammasraf', 'toplamkdv', 'net');
  };
  const off = (turu: string, oran: number) => ({ kalemturu: 'INDR', turu, oran, dovizkuru: '1' });
  const on = (turu: string, oran: number, kdv = 0) => ({
    kalemturu: 'MSRF',
    turu,
    oran,
    kdv,
    dovizkuru: '1',
  });

  // Expected are the total without VAT, discount, expense, VAT and net. For 28 off the grand total
  // the fraction is 28 / 228, which takes 23.33 from 190 and 4.67 from the VAT of 38.
  test.each<[string, Row[], Row, number[]]>([
    ['lines only', [], {}, [190, 10, 0, 38, 228]],
    ['10 percent off the total', [off('TDY', 10)], {}, [171, 29, 0, 34.2, 205.2]],
    ['19 off the total', [off('TD', 19)], {}, [171, 29, 0, 34.2, 205.2]],
    ['total set to 171', [off('TE', 171)], {}, [171, 29, 0, 34.2, 205.2]],
    ['28 off the grand total', [off('NT', 28)], {}, [166.67, 33.33, 0, 33.33, 200]],
    ['grand total set to 200', [off('NE', 200)], {}, [166.67, 33.33, 0, 33.33, 200]],
    ['an expense with VAT', [on('TEK', 10, 20)], {}, [200, 10, 10, 40, 240]],
    [
      'an expense of 10 percent, then a discount',
      [on('TEY', 10), off('TDY', 50)],
      {},
      [104.5, 114.5, 19, 19, 123.5],
    ],
    ['in another currency', [], { dovizkuru: '40' }, [4.75, 0.25, 0, 0.95, 5.7]],
    ['income tax withheld', [], { stopajyuzde: '10' }, [190, 10, 0, 38, 209]],
  ])('%s', (_, altlar, header, expected) => {
    expect(total(altlar, header)).toEqual(expected);
  });

  test('prices with VAT add up to what the labels say', () => {
    // Without VAT these are 7.5 and 9.375, together 16.875, with 3.375 VAT. Rounded separately
    // they would give 16.88 + 3.38 = 20.26, so the total without VAT has to be 20.25 - 3.38 =
    // 16.87.
    const lines = ['9', '11.25'].map(birimfiyati => line({ birimfiyati, kdvdurumu: 'D' }));
    for (const row of lines) computeLine(row, 'miktar', new Big(1));
    const doc = computeTotals({ m_kalemler: lines, m_altlar: [], dovizkuru: '1' });
    expect(numbers(doc, 'toplam', 'toplamkdv', 'net')).toEqual([16.87, 3.38, 20.25]);
  });
});
