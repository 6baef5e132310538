import type { TableOrderLine } from '@/core/records/restaurant';
import type { CallOutcome } from '@/core/webservice';
import { createTestServices } from '@/framework/form/testing';
import { tableLine, testHall, testRestaurantData, testTable } from '@/restaurant/shared/testing';
import { ExtraCover } from './extraCover';

const done = (result?: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } });
const PER_GUEST = { kuverotomatikuygula: 'E', kuvercinsi: 'K', kuvermiktari: '', kuverdefaultdeger: '20.00' };

/** Two guests who have paid 40 for cover. `fates`: what becomes of what is charged then. */
function table({ hall = {}, lines = [40], fates = [] as ('lost' | 'unheard')[] }) {
  const covers: TableOrderLine[] = lines.map(sum => tableLine('Küver', sum, { kalemturu: 'K' }));
  const app = createTestServices({
    server(method, { params }) {
      if (method !== 'rst_menu_getir') return done(covers);
      const fate = fates.shift();
      if (fate === 'lost') return { state: 'unknown' };
      covers.push(tableLine('Küver', Number(params.kuvermiktari), { kalemturu: 'K', _key: covers.length }));
      return fate ? { state: 'unknown' } : done();
    },
  });
  const restaurantData = testRestaurantData({}, { halls: [{ ...testHall, ...hall }] });
  const cover = new ExtraCover(app, restaurantData, testTable({ _key: 77, kisisayisi: 2 }));
  const sums = () => covers.map(line => Number(line.tutari));
  return { cover, sums };
}

test.each([
  ['in a hall that charges each guest', PER_GUEST, [40], '60.00', true],
  ['of whom one was a child', PER_GUEST, [20], '60.00', true],
  ['where a waiter has typed it, who may have meant the table', {}, [40], '60.00', false],
  ['without a cover', PER_GUEST, [], '0.00', false],
])('three more sit down at a table %s', async (_, hall, lines, sum, isWanted) => {
  const { cover } = table({ hall, lines });
  await cover.load();
  expect([cover.amountFor(3), cover.isWanted.get()]).toEqual([sum, isWanted]);
});

test.each([[[]], [['unheard']], [['lost']], [['lost', 'unheard']]] as ('lost' | 'unheard')[][][])(
  'their cover is charged once, whatever the network does: %j',
  async fates => {
    const { cover, sums } = table({ hall: PER_GUEST, fates: [...fates] });
    // Nobody waits until it is known what they pay.
    void cover.load();
    for (let tries = 0; tries < 3; tries++) await cover.chargeNewGuests(5, 2);
    expect(sums()).toEqual([40, 60]);
    // A colleague has charged the sixth.
    await cover.chargeNewGuests(6, 6);
    await cover.chargeNewGuests(7, 6);
    expect(sums()).toEqual([40, 60, 20]);
  },
);
