/*
 * Checks the arithmetic of a bill: payments, change, tips, a total that changes meanwhile, money
 * in advance and discounts. Each step takes a bill and returns the next one, and several tests go
 * on from the same bill twice, so a step must not change the bill it was given. Amounts are
 * compared as text with two decimals.
 */
import { testRestaurantData } from '@/restaurant/shared/testing';
import {
  type Bill,
  createBill,
  createPaymentMethods,
  maxAmount,
  remainingIn,
  withDiscount,
  withNewTotal,
  withPayment,
} from './billAmounts';

/**
 * Both settings are switched on, as the cases below pay in euros and enter a discount.
 */
const restaurantData = testRestaurantData({}, { settings: { dovizlitahsilat: 'E', tahsilattaindirim: 'E' } });
const start = (due: string) => createBill(due, createPaymentMethods(restaurantData, { mayRoom: true }));
/**
 * A misspelt name gives undefined despite the `!`, and the test then fails where the method is
 * used.
 */
const at = (bill: Bill, name: string) => bill.methods.find(method => method.aciklama === name)!;

// A euro counts as 30 here, so 5 euros are 150 and give 24.50 back. 4.18 euros are only 125.40,
// yet they settle 125.50, being the remaining sum rounded to a cent. With 400 in cash for 260, the
// change of 140 less a tip of 60 is 80. In the last case 45 of change can't cover a tip of 50, so
// 5 are missing, although the tip was entered first.
test.each<[string, string, [name: string, typed: string][], Partial<Bill>]>([
  [
    'cash with change',
    '125.50',
    [['NAKİT - TL', '200']],
    { paid: '125.50', remaining: '0.00', change: '74.50' },
  ],
  [
    'euro to the cent',
    '125.50',
    [['NAKİT - EUR', '4.18']],
    { paid: '125.50', remaining: '0.00', change: '0.00' },
  ],
  [
    'euro with change',
    '125.50',
    [['NAKİT - EUR', '5']],
    { paid: '125.50', remaining: '0.00', change: '24.50' },
  ],
  ['a part by card', '40', [['KREDİ KARTI', '15']], { paid: '15.00', remaining: '25.00' }],
  [
    'three who share',
    '100',
    [
      ['KREDİ KARTI', '33.33'],
      ['KREDİ KARTI', '33.33'],
      ['NAKİT - TL', '50'],
    ],
    { paid: '100.00', remaining: '0.00', change: '16.66' },
  ],
  ['a tip is no part of the bill', '80', [['BAHŞİŞ', '10']], { paid: '0.00', remaining: '80.00' }],
  [
    'a tip comes off the change',
    '260',
    [
      ['NAKİT - TL', '400'],
      ['BAHŞİŞ', '60'],
    ],
    { paid: '260.00', remaining: '0.00', change: '80.00', missingForTip: '0.00' },
  ],
  [
    'all of the change, and a little more',
    '55',
    [
      ['BAHŞİŞ', '50'],
      ['NAKİT - TL', '100'],
    ],
    { paid: '55.00', change: '0.00', missingForTip: '5.00' },
  ],
])('%s', (_, due, payments, expected) => {
  // The method is looked up in the bill as it is by then. A second payment by the same method adds
  // to the first: twice 33.33 by card leaves 33.34, and 50 in cash gives 16.66 back.
  const bill = payments.reduce((now, [name, typed]) => withPayment(now, at(now, name).id, typed), start(due));
  expect(bill).toMatchObject(expected);
});

test('who is owed another sum than before has still left the same tip', () => {
  // The id comes from another bill than the one that is paid, so equal calls must produce equal
  // ids.
  const cash = withPayment(start('580'), at(start('580'), 'NAKİT - TL').id, '600');
  const bill = withPayment(cash, at(cash, 'BAHŞİŞ').id, '15');
  // From 600 in cash and a tip of 15: 20 - 15 = 5, then 40 - 15 = 25, and at 600 nothing is left
  // over, which gives 0 and not -15.
  expect([bill.change, withNewTotal(bill, '560').change, withNewTotal(bill, '600').change]).toEqual([
    '5.00',
    '25.00',
    '0.00',
  ]);
});

test.each([
  ['by card', 'KREDİ KARTI', '2000', '2000.00', '-1520.00'],
  ['in cash: no change', 'NAKİT - TL', '2000', '2000.00', '-1520.00'],
  ['all that was ordered, in euros', 'NAKİT - EUR', '16.00', '480.00', '0.00'],
])('a party that has ordered for 480 pays ahead %s', (_, name, typed, paid, remaining) => {
  const party = createBill(
    '480',
    createPaymentMethods(restaurantData, { advance: true, mayRoom: true }),
    '480',
    true,
  );
  const method = at(party, name);
  // On an ordinary bill a card is limited to what remains; ahead of the bill no method here has a
  // limit.
  expect(maxAmount(party, method)).toBeUndefined();
  const bill = withPayment(party, method.id, typed);
  expect(bill).toMatchObject({ paid, remaining, change: '0.00' });
  // It orders for 100 more meanwhile.
  expect(withNewTotal(bill, '580')).toMatchObject({ paid, change: '0.00' });
});

test.each([
  ['more than the guest has put down', 'NAKİT - TL', '600', '1040', ['600.00', '440.00', '0.00']],
  ['less: he gets more back', 'NAKİT - TL', '600', '500', ['500.00', '0.00', '100.00']],
  ['a little more, covered by his euros', 'NAKİT - EUR', '20', '590', ['590.00', '0.00', '10.00']],
  ['less than was taken by card', 'KREDİ KARTI', '580', '500', ['580.00', '-80.00', '0.00']],
])('a bill of 580 becomes %s', (_, name, typed, due, [paid, remaining, change]) => {
  // The 20 euros count as 600, which leaves 10 after 590. Money taken by card doesn't turn into
  // change: 580 stays paid, and the remaining sum becomes -80.
  const bill = withPayment(start('580'), at(start('580'), name).id, typed);
  expect(withNewTotal(bill, due)).toMatchObject({ paid, remaining, change });
});

test('only cash and tips may be more than what is left', () => {
  const bill = start('125.50');
  expect(remainingIn(bill, at(bill, 'NAKİT - EUR'))).toBe('4.18');
  expect(
    ['NAKİT - TL', 'KREDİ KARTI', 'ODA KREDİ', 'BAHŞİŞ'].map(name => maxAmount(bill, at(bill, name))),
  ).toEqual([undefined, '125.50', '125.50', undefined]);
});

test("a customer's discount is taken from the whole bill and replaces what was entered", () => {
  const bill = withPayment(start('80'), at(start('80'), 'KREDİ KARTI').id, '30');
  // The discount is a percentage: 10% of 80 is 8. The 30 by card are gone, and a discount of 0
  // removes them too.
  expect(withDiscount(bill, '10')).toMatchObject({ paid: '8.00', remaining: '72.00' });
  expect(withDiscount(bill, 0)).toMatchObject({ paid: '0.00', remaining: '80.00' });
});

test('money in advance goes neither on account nor on the room, and is no discount', () => {
  // `mayRoom` is true and still no room method comes out, so `advance` takes precedence. The order
  // of the list is checked as well.
  expect(
    createPaymentMethods(restaurantData, { advance: true, mayRoom: true }).map(method => method.turu),
  ).toEqual(['P', 'P', 'X', 'B']);
});
