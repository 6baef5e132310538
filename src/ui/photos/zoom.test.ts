import { limitZoom, NOT_ZOOMED, zoomAround } from './zoom';

const size = { width: 400, height: 600 };

test('the point between the fingers stays in place while zooming', () => {
  const point = { x: 100, y: -150 };
  const first = zoomAround(NOT_ZOOMED, 2, point, size);
  expect(first).toEqual({ scale: 2, x: -100, y: 150 });
  // The picture's point under the fingers: (finger - shift) / scale.
  const second = zoomAround(first, 1.5, point, size);
  expect((point.x - second.x) / second.scale).toBeCloseTo(100);
  expect((point.y - second.y) / second.scale).toBeCloseTo(-150);
});

test.each([
  ['smaller than its place', { scale: 0.4, x: 50, y: 50 }, NOT_ZOOMED],
  ['out of sight', { scale: 2, x: 999, y: -999 }, { scale: 2, x: 200, y: -300 }],
])('a picture is never %s', (_, wish, zoom) => {
  const found = limitZoom(wish, size);
  expect([found.scale, found.x + 0, found.y + 0]).toEqual([zoom.scale, zoom.x, zoom.y]);
});
