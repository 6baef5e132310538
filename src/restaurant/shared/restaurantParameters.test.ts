/*
 * Puts portion settings into the shared `data`, then checks which portions `readParameters` builds
 * from them.
 */
import { data } from '@/core/data';
import { readParameters } from './restaurantParameters';

test('a portion that the company has given no size isn’t offered: the dish would cost nothing', () => {
  // Sizes 05 and 20 aren't set at all, so they count as 0 and drop out too.
  const set = { porsiyongoster: 'E', '10porsiyon': '1', '10porsiyonlabel': 'Tam', '15porsiyon': '' };
  data.parameters = Object.fromEntries(
    Object.entries(set).map(([name, value]) => [`${data.firma_kodu}.rst.restoran.${name}`, value]),
  );
  expect(readParameters().portions).toEqual([{ factor: '1', label: 'Tam' }]);
});
