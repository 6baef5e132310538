/*
 * Checks the price arithmetic on made-up rows: VAT, campaigns, units and currencies. `row` builds
 * a product that has only price 1, and `both` turns a result into its amounts with and without
 * VAT, so that the table can compare texts. The last two tests change shared objects, the main
 * currency in `data` and the webservice's `call`.
 */
import { data } from '@/core/data';
import { webservice } from '@/core/webservice';
import { fetchProductWithPrices } from './priceLookup';
import {
  applyCampaign,
  type CampaignPrice,
  convertToMainCurrency,
  priceInList,
  productOfBarcode,
  productOfRow,
} from './prices';

/**
 * The VAT rate is 20 percent; `more` can replace any field, such as the currency.
 */
const row = (fiyat1: unknown, kdvdurumu1: string, more = {}) =>
  productOfRow({ stokkartkodu: 'A', kdvsatis: '20', fiyat1, kdvdurumu1, doviz1: 'TL', ...more } as any);
/**
 * Lets undefined through, so a missing campaign price can be expected, too.
 */
const both = (amount: ReturnType<typeof priceInList>) =>
  amount && [amount.withVat.toFixed(2), amount.withoutVat.toFixed(2)];
/**
 * The factor is 1 - 0.1 = 0.9. A percentage applies to both amounts, so `kdv` has no effect here.
 */
const less10: CampaignPrice = { fiyatturu: '2', fiyatartieksi: '-', fiyatyuzde: '10', kdv: 'H' };

// The last two columns are the list price and the campaign's. In the raised case 200 × 1.05 = 210
// without VAT, and 210 × 1.2 = 252 with it.
test.each<[string, string, unknown, CampaignPrice | undefined, string[], string[] | undefined]>([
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
  const product = row(value, state);
  const price = priceInList(product, 1)!;
  expect(both(price)).toEqual(list);
  expect(both(applyCampaign(product, price, card))).toEqual(campaign);
});

test("a box's barcode shows the box's price under the box's name", () => {
  const unit = (_key: bigint, fiyat2: string) => ({
    _key,
    fiyat2,
    kdvdurumu2: 'D',
    _key_sis_doviz2: { adi: 'TL' },
  });
  // As plain numbers these two keys would round to the same value, and the box couldn't be told
  // from the piece.
  const [piece, box] = [9223365439785137001n, 9223365439785137002n];
  const product = productOfBarcode('869', {
    stokkart: { stokkartkodu: 'A', kdvsatis: '1', m_birimler: [unit(piece, '5'), unit(box, '55')] } as any,
    barkod: '869',
    _key_secilibirim: box,
    birimcomboinit: [
      [piece, 'Adet'],
      [box, 'Koli'],
    ],
  });
  expect([product.unit, product.price(2).value]).toEqual(['Koli', '55']);
  // A campaign names the price of a piece, but its percentages hold for boxes, too.
  const price = priceInList(product, 2)!;
  expect(applyCampaign(product, price, { fiyatturu: '1', birimfiyatindirimli: '4' })).toBeUndefined();
  // 55 × 0.9 = 49.5.
  expect(applyCampaign(product, price, less10)?.withVat.toFixed(2)).toBe('49.50');
});

test('a price in the own currency is what is paid: with VAT, and nothing without a rate', () => {
  data.anadovizadi = 'TL';
  const rates = [{ _key: 1, adi: 'USD', kur1: '40', kur2: '41' }];
  const lira = (state: string, doviz1: string) =>
    convertToMainCurrency(priceInList(row('2', state, { doviz1 }), 1)!, rates, 'kur2')?.toFixed();
  // 2 × 41 = 82 with VAT included; without it 2 × 1.2 × 41 = 98.4.
  expect([lira('D', 'TL'), lira('D', 'USD'), lira('H', 'USD')]).toEqual(['2', '82', '98.4']);
  expect(lira('D', 'EUR')).toBeUndefined();
});

test('a code that nobody has answered for isn’t called unknown', async () => {
  // There is no `reply` in this outcome, so it must be handled before that is read.
  jest.spyOn(webservice, 'call').mockResolvedValue({ state: 'unknown' });
  expect(await fetchProductWithPrices('barkod', '869')).toBe('Sunucuya erişilemiyor!');
});
