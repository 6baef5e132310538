/*
 * Checks the payment arithmetic on plain values, without server or storage. Payments are built up
 * by `withPayment`, each call receiving the map that the one before returned, and are then
 * measured with `remainingAmount` or turned into booked lines by `createPaymentLines`. The `!`
 * after a call states that the amount fits; the last test leaves it out because there a refusal,
 * `undefined`, is one of the expected results.
 */
import {
  createPaymentLines,
  type PaymentMethod,
  type Payments,
  paymentOfRemainder,
  remainingAmount,
  withPayment,
} from './paymentMethods';

const card: PaymentMethod = { id: 'p1', title: 'Kredi Kartı', currencyName: 'TL', planKey: 3829 };
const openAccount: PaymentMethod = { id: 'p2', title: 'Açık Hesap', currencyName: 'TL', planKey: 3843 };
const dollars: PaymentMethod = {
  id: 'c1',
  title: 'Nakit - USD',
  currencyName: 'USD',
  cash: { currencyKey: 1835, rate: '41.2' },
};
const invoice = { total: '1000', decimals: 2 };

test('an invoice is paid by card, in dollars at their rate, and on account', () => {
  let payments: Payments = withPayment(card, '250.5', {}, invoice)!;
  payments = withPayment(dollars, '10', payments, invoice)!;
  // 10 dollars at 41.2 are worth 412, so 1000 − 250.50 − 412 = 337.50 is left.
  expect(remainingAmount(payments, invoice).toFixed(2)).toBe('337.50');
  payments = withPayment(
    openAccount,
    paymentOfRemainder(openAccount, payments, invoice).amount,
    payments,
    invoice,
  )!;
  expect(remainingAmount(payments, invoice).toFixed()).toBe('0');
  const lines = createPaymentLines(
    [card, openAccount, dollars],
    payments,
    { currency: 1, isForeign: false, rate: '1', decimals: 2 },
    () => undefined,
  );
  // Lines come in the order of the methods, not of entry. The dollars are booked as 10.00 and not
  // as 412.00: the invoice isn't foreign and the rate isn't negotiated, so the amount itself
  // counts.
  expect(lines).toEqual([
    { _key_scf_odeme_plani: 3829, tutar: 250.5, _key_sis_doviz: 0, toplamtutar: '250.50' },
    { _key_scf_odeme_plani: 3843, tutar: 337.5, _key_sis_doviz: 0, toplamtutar: '337.50' },
    { _key_scf_odeme_plani: 0, tutar: 10, _key_sis_doviz: 1835, toplamtutar: '10.00' },
  ]);
});

// Together the 4120.41 lira that the invoice is worth.
test.each([
  ['92.30', '97.76', '4028.11'],
  ['92.00', '97.77', '4028.41'],
])('%s lira pay for a dollar invoice: it is booked at its rate', (paid, rest, booked) => {
  const own = { total: '100', decimals: 2 };
  const lira: PaymentMethod = {
    id: 'c2',
    title: 'Nakit - TL',
    currencyName: 'TL',
    cash: { currencyKey: 1, rate: String(1 / 41.2041) },
  };
  const payments = withPayment(lira, paid, {}, own)!;
  expect(remainingAmount(payments, own).toFixed()).toBe(rest);
  const document = { currency: 1835, isForeign: true, rate: '41.2041', decimals: 2 };
  // `rest` equals the rounded remainder, so its exact worth is stored: 92 lira leave 97.7672
  // dollars, booked as 4028.41. The rounded 97.77 would give 4028.52, and both lines together
  // would exceed the invoice.
  const both = withPayment(card, rest, payments, own)!;
  expect(createPaymentLines([lira, card], both, document, () => undefined)).toMatchObject([
    { tutar: Number(paid), _key_sis_doviz: 1, toplamtutar: paid },
    { tutar: Number(rest), toplamtutar: booked },
  ]);
});

test('an invoice in lira can be paid in dollars alone, although they can’t match the last kuruş', () => {
  expect(paymentOfRemainder(dollars, {}, invoice).amount).toBe('24.27');
  // 24.27 × 41.2 is only 999.924, but as the offered remainder it counts as the full 1000. 24.26
  // is worth 999.512 and leaves 0.49.
  expect(remainingAmount(withPayment(dollars, '24.27', {}, invoice)!, invoice).toFixed()).toBe('0');
  expect(remainingAmount(withPayment(dollars, '24.26', {}, invoice)!, invoice).toFixed(2)).toBe('0.49');
});

test.each([
  ['more than is left', '300.01', undefined],
  ['all that is left', '300', '0'],
  ['nothing', '', '300'],
  ['less than nothing', '-5', '300'],
  ['no number', 'abc', '300'],
])('%s', (_, typed, rest) => {
  const before = withPayment(card, '700', {}, invoice)!;
  const after = withPayment(openAccount, typed, before, invoice);
  expect(after && remainingAmount(after, invoice).toFixed()).toBe(rest);
});
