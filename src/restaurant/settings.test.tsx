/** What guests pay and waiters read, however their company has set up its restaurant. */
import { amount } from '@/core/numbers';
import { type Outcome, resultOf } from '@/core/webservice';
import { testIo } from '@/framework/form/testing';
import { company } from '../../demo-server/testing.ts';
import { commands } from './house/commands';
import { readHouse, readRest } from './house/house';
import { dish, testHall, testHouse, testTable } from './house/testing';
import type { Dish, Row } from './house/types';
import { totalOf } from './order/lines';
import { findDishes } from './order/menu';
import { Order } from './order/order';
import { openHalls } from './tables/tables';

const done = (result?: unknown): Outcome => ({ state: 'done', reply: { code: 200, result } });
const nobody = async () => undefined;

const asks = { price: nobody, guests: async () => '4', left: nobody, keep: nobody, isThere: nobody };

const KEBAB = dish('Adana Kebap', 385);
const HAPPY_HOUR = { _key_rst_kampanya: 8, aciklama: 'Mutlu Saat', fiyattipi: '1', indirimorani: '10' };
const FIXED = { ...HAPPY_HOUR, fiyattipi: 'S', sabitfiyat: '0', dovizkey: 0 };

/** What one dish costs on its order. `typed`: the price that the waiter enters where he is asked for one. */
async function cost(of: Dish, campaign?: Row, typed?: string): Promise<string> {
  const io = testIo({ server: () => done([campaign]) });
  const house = testHouse({ campaigns: !!campaign });
  const order = new Order({ house, hall: testHall, kind: 'counter' }, io, {
    ...asks,
    price: async () => typed,
  });
  await order.add(of);
  const sale = await order.sale();
  return sale!.lines[0]!.tutari;
}

/** What a kebab costs where prices have their VAT on top: as its waiter reads it, and as its table has it. */
async function onTheTerrace(): Promise<string[]> {
  const io = testIo({ server: company().send });
  const house = (await readHouse(io))!;
  await readRest(house);
  const hall = openHalls(house.halls).find(one => one.salonadi === 'Teras')!;
  const order = new Order({ house, hall, kind: 'table', table: hall.__masalar[0] }, io, asks);
  await order.add(findDishes(house.menu, 'Urfa Kebap')[0]!);
  const shown = totalOf(order.lines.get());
  await order.send();
  const [there] = resultOf(await commands(io).hall(hall._key))!.__siparisler;
  return [shown, amount(there!.siparistutari).toFixed(2)];
}

/** How many sit at a table whose waiter has taken their number back before the order went out. */
async function guests(): Promise<unknown> {
  const io = testIo({ server: () => done([]) });
  const house = testHouse({ guestsNeeded: true });
  const order = new Order({ house, hall: testHall, kind: 'table', table: testTable() }, io, asks);
  await order.add(KEBAB);
  order.choose({ guests: '-' });
  await order.send();
  return io.calls.find(({ method }) => method === 'rst_masa_siparis_ekle')?.args.kart.kisisayisi;
}

test.each<[says: string, what: () => unknown, is: unknown]>([
  [
    'a campaign without a currency is in lira',
    () => cost({ ...KEBAB, _key_sis_doviz_bilgi: [] }, HAPPY_HOUR),
    '346.50',
  ],
  ['a campaign without a price has it asked for', () => cost(KEBAB, FIXED, '300'), '270.00'],
  ['a dish keeps its own price where nobody enters one', () => cost(KEBAB, FIXED), '385.00'],
  [
    'a campaign in a currency without a rate gives nothing away',
    () => cost(KEBAB, { ...FIXED, sabitfiyat: '5', dovizkey: 9 }),
    '385.00',
  ],
  ['VAT on top of a price list is part of what a dish costs', onTheTerrace, ['381.15', '381.15']],
  ['guests are counted before their order goes out', guests, 4],
])('%s', async (_, what, is) => expect(await what()).toEqual(is));
