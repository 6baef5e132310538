/*
 * Checks the request that `createSaleRequest` builds from a document, its account record and its
 * payments, and the codes of `paymentTypeCode`. The constants describe one sale of 240 by card;
 * the cases spread their own fields over that document, so each differs from it only in what it
 * names.
 */
import { createSaleRequest, paymentTypeCode } from './saleRequest';

/**
 * With `kdvdurumu` 'H' the VAT is added to the price: 100 × 1.20 = 120 a piece, and 240 for two.
 * `tutari` is then not read. The last entry of the units is the chosen key, a bigint because a
 * number can't hold it exactly.
 */
const line = {
  _key_kalemturu: { aciklama: 'Zeytinyağı' },
  kdv: '20.0000000000',
  kdvdurumu: 'H',
  miktar: '2.0000000000',
  birimfiyati: '100',
  dovizkuru: '1',
  tutari: '200',
  _key_scf_kalem_birimleri: [[9223365439785136625n, 'Kilogram'], [2, 'Adet'], 9223365439785136625n],
};
const address = {
  ceptel: '0500',
  _key_sis_ulkeler: { ulkeadi: 'Türkiye' },
  _key_sis_sehirler: { sehiradi: 'İzmir' },
  ilce: 'Konak',
  adres1: 'Liman Cad. 4',
};
const record = { _key_sis_vergidairesi: { vdkod: '35251' }, m_adresler: [address], eposta: 'a@b.example' };
const account = { unvan: 'Ayşe Nur Kuzgun Demir', tckimlikno: '22222222222', eposta: 'a@b.example' };
/**
 * `net` equals the items' total, so no `PriceEffect` arises, and only scenario '0' adds a
 * `TaxOfficeCode`.
 */
const document = { _key_scf_carikart: account, m_kalemler: [line], net: '240', efaturasenaryosu: '2' };
const plan = (odemetipi: string, aciklama?: string) => ({
  m_kalemler: [{ odemetipi, _key_scf_yemekceki_tanimi: { aciklama } }],
});
const card = { plan: plan('K'), amount: '240' };

test('a sale by card, with the VAT in its prices', () => {
  const message = createSaleRequest(document, record, [card]);
  // `toMatchObject` ignores the order of keys, so it is checked here.
  expect(Object.keys(message).slice(3, 5)).toEqual(['GrossPrice', 'TotalPrice']);
  expect(message).toMatchObject({
    GrossPrice: 240,
    AddedSaleItems: [
      {
        UnitCode: 'KGM',
        TaxGroupCode: 'KDV20',
        ItemQuantity: 2,
        UnitPriceAmount: 120,
        GrossPriceAmount: 240,
      },
    ],
    CustomerParty: {
      CustomerType: 1,
      FirstName: 'Ayşe',
      MiddleName: 'Nur',
      FamilyName: 'Kuzgun Demir',
      TaxNumber: '22222222222',
      City: 'İzmir',
    },
    PaymentInformations: [{ Mediator: 2, Amount: 240 }],
  });
  expect(message).not.toHaveProperty('PriceEffect');
  expect(message.CustomerParty).not.toHaveProperty('TaxOfficeCode');
});

// The rate follows from `net` and the items' 240 alone, not from the discount, expense or paid
// amount: 239.76 is 99.9 % of 240, so 0.1 is taken off; 264 is 110 %, so 10 is added as `Type` 3.
test.each([
  [
    'a company',
    { efaturasenaryosu: '0', _key_scf_carikart: { ...account, carikayitturu: 'KRLS', verginumarasi: '777' } },
    [card],
    { CustomerParty: { CustomerType: 2, TaxNumber: '777', TaxOfficeCode: '35251' } },
  ],
  [
    'a discount',
    { toplamindirim: '40', net: '200' },
    [{ ...card, amount: '200' }],
    { PriceEffect: { Type: 2, Rate: 100 - 100 / 1.2 } },
  ],
  [
    'a discount, and part of the money into the cash box',
    { toplamindirim: '40', net: '200' },
    [{ ...card, amount: '150' }],
    { PriceEffect: { Type: 2, Rate: 100 - 100 / 1.2 } },
  ],
  [
    'a total that the company rounds to whole lira',
    { net: '239.76' },
    [{ ...card, amount: '239.76' }],
    { PriceEffect: { Type: 2, Rate: 0.1 } },
  ],
  [
    'an expense',
    { toplammasraf: '24', net: '264' },
    [{ ...card, amount: '264' }],
    { PriceEffect: { Type: 3, Rate: 10 } },
  ],
])('%s', (_, more, payments, expected) => {
  const message: any = createSaleRequest({ ...document, ...more }, record, payments);
  // Both rates are rounded to ten decimals, as the decimal division and the floating-point one can
  // differ in their last digits.
  if (message.PriceEffect) message.PriceEffect.Rate = Number(message.PriceEffect.Rate.toFixed(10));
  const rate = (expected as any).PriceEffect;
  if (rate) rate.Rate = Number(rate.Rate.toFixed(10));
  expect(message).toMatchObject(expected);
});

test('nobody in particular is no party, and open accounts are no business of the device', () => {
  const anybody = { ...document, _key_scf_carikart: { ...account, tckimlikno: '11111111111' } };
  // The empty record has no `m_adresler`, so describing the customer would throw. The one plan of
  // type 'A' has no code, which also drops the card's entry.
  const message = createSaleRequest(anybody, {}, [card, { plan: plan('A'), amount: '10' }]);
  expect(message).not.toHaveProperty('CustomerParty');
  expect(message).not.toHaveProperty('PaymentInformations');
});

// Turkish upper case turns "Multinet" into "MULTİNET", and replacing the Turkish letters then
// gives the key MULTINET, so both spellings get 4.
test.each([
  ['K', '', 2],
  ['N', '', 1],
  ['G', 'Multinet', 4],
  ['G', 'MULTİNET', 4],
  ['G', 'Metropol', 13],
  ['G', 'Sofra', 'refused'],
  ['A', '', undefined],
])('plan of type %s %s', (type, name, mediator) => {
  expect(paymentTypeCode(plan(type, name))).toBe(mediator);
});
