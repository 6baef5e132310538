import type { MenuHeading } from '@/core/records/restaurant';
import { dish } from '@/restaurant/shared/testing';
import { findDishes, headingsToShow, isDishShown, menuGroups, positionAfterTap } from './menuHeadings';

const heading = (kodu: string, ustgrup: string, anamenu = 'H', __urunler = [dish(`Ürün ${kodu}`, 10)]) =>
  ({
    _key: Number(kodu.replaceAll('.', '')),
    kodu,
    aciklama: kodu,
    ustgrup,
    anamenu,
    __urunler,
  }) as MenuHeading;
const menu = [
  heading('1', 'Mutfak', 'E'),
  heading('1.1', 'Mutfak', 'E'),
  heading('1.1.1', 'Mutfak'),
  heading('1.2', 'Mutfak'),
  heading('2', 'Mutfak'),
  heading('3', 'Bar'),
  heading('4', ''),
];
const codes = (headings: MenuHeading[]) => headings.map(one => one.kodu).join(' ');

test('a main heading opens its own headings, and closes to the one above', () => {
  expect(menuGroups(menu)).toEqual(['Mutfak', 'Bar', '']);
  expect(codes(headingsToShow(menu, {}))).toBe('4');
  const kitchen = { group: 'Mutfak' };
  expect(codes(headingsToShow(menu, kitchen))).toBe('1 2');
  const first = positionAfterTap(menu, kitchen, menu[0]!);
  expect(codes(headingsToShow(menu, first))).toBe('1 1.1 1.2');
  const second = positionAfterTap(menu, first, menu[1]!);
  expect(codes(headingsToShow(menu, second))).toBe('1.1 1.1.1');
  expect(positionAfterTap(menu, second, menu[1]!)).toEqual(first);
  expect(positionAfterTap(menu, first, menu[0]!)).toEqual({ group: 'Mutfak', main: undefined });
});

test('dishes are found with Turkish letters and without, once each, in all groups', () => {
  const soup = dish('Işkın Çorbası', 90, { _key: 9223365439785130001n });
  const two = [
    heading('1', 'A', 'H', [soup]),
    heading('2', 'B', 'H', [soup, dish('Şiş', 1, { _key: 9223365439785130002n })]),
  ];
  for (const typed of ['ışk', 'ISK', 'çorba ', 'corba']) expect(findDishes(two, typed)).toEqual([soup]);
});

test('a dish without a price is hidden only where the house says so and the branch has none', () => {
  const free = dish('İkram', 0, { subefiyat_3: 5 });
  expect([
    isDishShown(free, 'fiyat1', 1, false),
    isDishShown(free, 'fiyat1', 1, true),
    isDishShown(free, 'fiyat1', 3, true),
  ]).toEqual([true, false, true]);
});
