/*
 * Checks the geometry of the bars in pixels, with y growing downwards, and the distance between
 * the scale's lines.
 */
import { computeBars, computeScales, tickStep } from './bars';

const rows = [
  { tarih: '01.03', satilan: 30, kalan: 20 },
  { tarih: '02.03', satilan: 0, kalan: 10 },
];
const keys = ['satilan', 'kalan'] as const;
const room = { width: 200, height: 130 };

test('stacked bars begin where the one below ends, and the highest reaches the top of the scale', () => {
  // The higher stack is 30 + 20 = 50 and spans y 130 to 30, so one unit takes 2 pixels and 30 sold
  // are 60 high.
  const scales = computeScales(rows, keys, room);
  const [sold, left, none, other] = computeBars(rows, keys, scales);
  expect(sold).toMatchObject({ x: 10, width: 80, y: 70, height: 60 });
  expect(left!.y + left!.height).toBe(sold!.y);
  expect(left!.y).toBe(30);
  expect(none!.height).toBe(0);
  expect(other!.y + other!.height).toBe(130);
});

test('grouped bars are side by side, negative ones below the zero line', () => {
  // From -50 to 50 one unit takes 1 pixel.
  const scales = computeScales([{ gelir: 50, iade: -50 }], ['gelir', 'iade'], { ...room, grouped: true });
  const [income, returned] = computeBars([{ gelir: 50, iade: -50 }], ['gelir', 'iade'], scales, true);
  expect(income!.x + income!.width).toBeCloseTo(returned!.x);
  expect([income!.y + income!.height, returned!.y]).toEqual([scales.yOf(0), scales.yOf(0)]);
  expect(returned!.height).toBe(50);
});

// A range of 0 still gets a step above zero.
test.each([
  [50, 10],
  [7, 2],
  [1234, 500],
  [0, 1],
])('a range of %i has lines every %i', (range, step) => {
  expect(tickStep(range)).toBe(step);
});
