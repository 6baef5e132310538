/*
 * Totals rows whose amounts are strings, first filled, then blanked.
 */
import { selectedTotal } from './selectedTotal';

test('adds up selected documents by currency, and says nothing to whoever may not see amounts', () => {
  const total = selectedTotal('net');
  const rows = [
    { net: '1000.50', dovizturu: 'TL' },
    { net: '200', dovizturu: 'USD' },
    { net: '0.50', dovizturu: 'TL' },
  ];
  // 1000.50 + 0.50 gives 1001 TL, which leads because currencies keep the order of their first
  // row.
  expect(total(rows)).toBe('1 001,00 TL + 200,00 USD');
  expect(total(rows.map(row => ({ ...row, net: '' })))).toBe('');
});
