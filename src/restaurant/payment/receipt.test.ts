/*
 * Runs one table's card payment through `Collection`, with the payment device and the server
 * faked. The bill of 275 + 145 = 420 is loaded, the card is entered, and the payment is saved
 * twice: the server refuses it the first time and gives no clear answer the second time. The array
 * `stored` links the steps, as its length decides both what the server answers and which dishes it
 * still lists as open.
 */
import { serverKind } from '@/core/behind';
import { data } from '@/core/data';
import { testIo } from '@/framework/form/testing';
import { storage } from '@/platform/storage';
import { terminal } from '@/platform/terminal';
import { tableLine, testHall, testHouse, testTable } from '../house/testing';
import { Collection } from './collection';

// Jest moves this call above the imports, so `Collection` gets the fake device as soon as it is
// loaded.
jest.mock('@/platform/terminal', () => ({
  terminal: { sell: jest.fn(), answer: jest.fn(), forget: async () => {} },
}));
const sell = jest.mocked(terminal.sell);
jest.spyOn(serverKind, 'read').mockResolvedValue(true);
const taken = (TotalPrice: number) =>
  JSON.stringify({ TotalPrice, Id: 'sale-1', FinancialDocuments: [{ InvoiceNo: 'PVA1', DocumentNo: 'D1' }] });

test('the payment device takes the money once, however often the bill is saved', async () => {
  for (const name of await storage.keys()) await storage.remove(name);
  Object.assign(data, { ontanimli__key_pos_pos_tanimi: 6, ontanimli_sube_key: 1 });
  const stored: any[] = [];
  const lines = [tableLine('Pide', 275), tableLine('Salata', 145)];
  const io = testIo({
    server(method, args) {
      if (method === 'pos_tanimi_getir')
        return { state: 'done', reply: { code: 200, result: { posturu: 2008 } } };
      if (method === 'scf_odeme_plani_getir')
        return { state: 'done', reply: { code: 200, result: { m_kalemler: [{ odemetipi: 'K' }] } } };
      if (method === 'rst_menu_getir')
        return { state: 'done', reply: { code: 200, result: { __kalemler: lines } } };
      // Nothing is open any more: what had no answer was booked.
      if (method === 'rst_masa_siparis_listele')
        return { state: 'done', reply: { code: 200, result: stored.length < 2 ? lines : [] } };
      // Methods not handled above end here, so `stored` counts the attempts to book. At length 1
      // the list of open dishes still has both lines; at length 2 it is empty, which lets the
      // unanswered attempt count as booked.
      stored.push(args.kart);
      return stored.length === 1
        ? { state: 'refused', reply: { code: 202 }, reasons: ['Kasa kapalı.'] }
        : { state: 'unknown' };
    },
  });
  const nobody = async () => undefined;
  const collection = new Collection(
    {
      house: testHouse({}, { services: { yiyecekHizmetAck: 'Yiyecek', yiyecekHizmetKdv: '10' } }),
      hall: testHall,
      table: testTable(),
      order: { _key: 77, _key_rst_masa: 21, _key_scf_carikart: 0, _key_ote_poskarti: 0 },
      person: 0,
      lines,
    },
    io,
    { amount: async (_, value) => value, account: nobody, card: nobody, isThere: nobody },
  );
  await collection.load();
  expect(collection.billing.get()).toBe('-');
  await collection.press(collection.bill.get().ways.find(way => way.turu === 'X')!);
  sell.mockResolvedValue(taken(420));
  expect(await collection.save()).toBe(false);
  expect(await collection.warning()).toContain('Bu faturanın ödemesi cihazda alındı: 420,00');
  expect(await collection.save()).toBe(true);
  expect(sell).toHaveBeenCalledTimes(1);
  expect(JSON.parse(sell.mock.calls[0]![2])).toMatchObject({
    TotalPrice: 420,
    PaymentInformations: [{ Mediator: 2, Amount: 420 }],
  });
  // The second attempt must carry the receipt of the first charge: `InvoiceNo` arrives as
  // `belgeno2` and `Id` as `uuid`.
  expect(stored[1].__tahsilatlar).toMatchObject({ belgeno2: 'PVA1', uuid: 'sale-1' });
  expect(await storage.keys()).toEqual([]);
});
