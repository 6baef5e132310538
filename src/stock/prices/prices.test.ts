import { data } from '@/core/data';
import { webservice } from '@/core/webservice';
import { itemOf } from './lookUp';
import { amountIn, type Campaign, inMainCurrency, itemOfBarcode, itemOfRow, reduced } from './prices';

const row = (fiyat1: unknown, kdvdurumu1: string, more = {}) =>
  itemOfRow({ stokkartkodu: 'A', kdvsatis: '20', fiyat1, kdvdurumu1, doviz1: 'TL', ...more } as any);
const both = (amount: ReturnType<typeof amountIn>) =>
  amount && [amount.gross.toFixed(2), amount.net.toFixed(2)];
const less10: Campaign = { fiyatturu: '2', fiyatartieksi: '-', fiyatyuzde: '10', kdv: 'H' };

test.each<[string, string, unknown, Campaign | undefined, string[], string[] | undefined]>([
  ['VAT is added to a price kept without it', 'H', '100', undefined, ['120.00', '100.00'], undefined],
  ['and taken out of one kept with it', 'D', '120', undefined, ['120.00', '100.00'], undefined],
  ['a percentage counts once', 'H', '100', less10, ['120.00', '100.00'], ['108.00', '90.00']],
  ['whichever way the price is kept', 'D', '120', less10, ['120.00', '100.00'], ['108.00', '90.00']],
  [
    'a raise is a raise',
    'H',
    '100',
    { ...less10, fiyatartieksi: '+' },
    ['120.00', '100.00'],
    ['132.00', '110.00'],
  ],
  [
    "a campaign's own price",
    'D',
    '120',
    { fiyatturu: '1', fiyatartieksi: '-', birimfiyat: '120', birimfiyatindirimli: '60', kdv: 'D' },
    ['120.00', '100.00'],
    ['60.00', '50.00'],
  ],
  [
    'one without VAT, raised',
    'D',
    '120',
    { fiyatturu: '1', fiyatartieksi: '+', fiyatyuzde: '5', birimfiyat: '200', kdv: 'H' },
    ['120.00', '100.00'],
    ['252.00', '210.00'],
  ],
  [
    'a campaign without a price leaves the list price',
    'D',
    '120',
    { fiyatturu: '-' as any },
    ['120.00', '100.00'],
    undefined,
  ],
])('%s', (_, state, value, card, list, campaign) => {
  const item = row(value, state);
  const price = amountIn(item, 1)!;
  expect(both(price)).toEqual(list);
  expect(both(reduced(item, price, card))).toEqual(campaign);
});

test("a box's barcode shows the box's price under the box's name", () => {
  const unit = (_key: bigint, fiyat2: string) => ({
    _key,
    fiyat2,
    kdvdurumu2: 'D',
    _key_sis_doviz2: { adi: 'TL' },
  });
  const [piece, box] = [9223365439785137001n, 9223365439785137002n];
  const item = itemOfBarcode({
    stokkart: { stokkartkodu: 'A', kdvsatis: '1', m_birimler: [unit(piece, '5'), unit(box, '55')] } as any,
    barkod: '869',
    _key_secilibirim: box,
    birimcomboinit: [
      [piece, 'Adet'],
      [box, 'Koli'],
    ],
  });
  expect([item.unit, item.price(2).value]).toEqual(['Koli', '55']);
  // A campaign names the price of a piece, but its percentages hold for boxes, too.
  const price = amountIn(item, 2)!;
  expect(reduced(item, price, { fiyatturu: '1', birimfiyatindirimli: '4' })).toBeUndefined();
  expect(reduced(item, price, less10)?.gross.toFixed(2)).toBe('49.50');
});

test('a price in the own currency is what is paid: with VAT, and nothing without a rate', () => {
  data.anadovizadi = 'TL';
  const rates = [{ _key: 1, adi: 'USD', kur1: '40', kur2: '41' }];
  const lira = (state: string, doviz1: string) =>
    inMainCurrency(amountIn(row('2', state, { doviz1 }), 1)!, rates, 'kur2')?.toFixed();
  expect([lira('D', 'TL'), lira('D', 'USD'), lira('H', 'USD')]).toEqual(['2', '82', '98.4']);
  expect(lira('D', 'EUR')).toBeUndefined();
});

test('a code that nobody has answered for isn’t called unknown', async () => {
  jest.spyOn(webservice, 'call').mockResolvedValue({ state: 'unknown' });
  expect(await itemOf('barkod', '869')).toBe('Sunucuya erişilemiyor!');
});
