import { testRoad } from '../testing';
import { headerChanged } from './header';
import { askForTransferredRates } from './rates';

const [LIRA, DOLLAR] = [{ _key: 1 }, { _key: 2 }];
const ofOrder = (siptarih: string, currency = DOLLAR, dovizkuru = '30') => ({
  _key_kalemturu: { _key: 5 },
  _key_scf_siparis_kalemi: { _key: 9, siptarih },
  _key_sis_doviz: currency,
  dovizkuru,
});
const old = ofOrder('2026-02-01');

test.each([
  ['a dollar document takes the day’s rate', DOLLAR, old, 'Tamam', [['dovizkuru', '31.5', undefined]]],
  [
    'a lira document keeps its own, its dollar line takes the day’s',
    LIRA,
    old,
    'Tamam',
    [['dovizkuru', '31.5000', 0]],
  ],
  ['what was agreed stays, if the user wants that', DOLLAR, old, 'Vazgeç', []],
  ['an order of today asks nothing', DOLLAR, ofOrder('2026-03-02'), 'never asked', []],
  ['nor do lira', LIRA, ofOrder('2026-02-01', LIRA, '1'), 'never asked', []],
])('after an older order was taken over: %s', async (_, currency, line, answer, changes) => {
  const { road, sent, told } = await testRoad(
    { parameters: { sifType: 'FAT', sifTur: '3', fisTur: 'siparisfisi' } },
    { tarih: '2026-03-02', _key_sis_doviz: currency, dovizkuru: '30', m_kalemler: [line] },
    {
      answers: { sis_doviz_kuru_getir: { result: [{ _key: 2, kur1: '31.5' }] } },
      says: { 'Döviz Kuru Değişikliği!': answer },
      par: { 'sis.doviz.genel': '0', 'sis.ondalik.doviz': '4' },
    },
  );
  await askForTransferredRates(road);
  const changed = sent.filter(([method]) => method.endsWith('degistir'));
  expect(changed.map(([, args]) => [args.veri_key, args.deger, args.kalem_index])).toEqual(changes);
  expect(told).toHaveLength(answer === 'never asked' ? 0 : 1);
});

test('who has left while the order was read is asked nothing: by then he is in another document', async () => {
  const parameters = { sifType: 'FAT', sifTur: '3', fisTur: 'siparisfisi' };
  const { road, told } = await testRoad({ parameters }, { tarih: '2026-03-02', m_kalemler: [old] });
  road.renewed = async () => false;
  await askForTransferredRates(road);
  expect(told).toEqual([]);
});

test('who has left while another customer was on his way isn’t asked about that one’s currency', async () => {
  const lira = { result: { _key_sis_doviz: LIRA, dovizkuru: '1' } };
  const { road, sent, told } = await testRoad(
    { parameters: { sifType: 'FAT', sifTur: '3' } },
    { _key_sis_doviz: DOLLAR, dovizkuru: '39.5', m_kalemler: [old] },
    { answers: { tsifm_degistir: lira } },
  );
  road.renewed = async () => !sent.length;
  await headerChanged(road, '_key_scf_carikart', { _key: 8 });
  expect(told).toEqual([]);
});

test('where the company takes no dollars from a customer his invoice in lira doesn’t get the dollar’s rate', async () => {
  const lira = { result: { _key_sis_doviz: LIRA, dovizkuru: '1' } };
  const { road, sent } = await testRoad(
    { parameters: { sifType: 'FAT', sifTur: '3' } },
    { _key_sis_doviz: DOLLAR, dovizkuru: '39.5', m_kalemler: [old] },
    {
      answers: {
        tsifm_degistir: ({ veri_key }) =>
          veri_key === '_key_sis_doviz' ? { code: 202, errors: ['?'] } : lira,
      },
      says: { 'Döviz Değişikliği!': 'Kalsın' },
    },
  );
  await headerChanged(road, '_key_scf_carikart', { _key: 8 });
  expect(sent.map(([, { veri_key }]) => veri_key)).toEqual(['_key_scf_carikart', '_key_sis_doviz']);
});

// Currency and rate of the document, rate of its line; the server answers with dollars at the day's 41.
test.each([
  ['lira lines become dollars at the dollar’s rate', '_key_sis_doviz', LIRA, '1', '1', []],
  ['a dollar line brings its rate to what was in lira', '_key_sis_doviz', LIRA, '1', '39.5', ['39.5']],
  [
    'dollars stay at their rate when the customer is corrected',
    '_key_scf_carikart',
    DOLLAR,
    '39.5',
    '1',
    ['39.5'],
  ],
])('another currency or customer: %s', async (_, field, _key_sis_doviz, dovizkuru, rate, rates) => {
  const line = { _key_kalemturu: { _key: 5 } };
  const dollars = { _key_sis_doviz: DOLLAR, dovizkuru: '41', m_kalemler: [{ ...line, dovizkuru: '41' }] };
  const { road, sent, told } = await testRoad(
    { parameters: { sifType: 'FAT', sifTur: '3' } },
    { _key_sis_doviz, dovizkuru, m_kalemler: [{ ...line, dovizkuru: rate }] },
    { answers: { tsifm_degistir: { result: dollars } }, says: { 'Döviz Kuru Değişikliği!': 'Vazgeç' } },
  );
  await headerChanged(road, field, { _key: 2 });
  expect(sent.slice(1).map(([, { deger }]) => deger)).toEqual(rates);
  expect(told).toHaveLength(rates.length);
});

test.each([
  ['Kalsın', '', [2]],
  ['', '', [2]],
  ['Değişsin', '', []],
  ['Kalsın', '_key_sis_doviz', [2]],
  // Who has picked a wrong customer hasn't agreed on his currency.
  ['never asked', '_key_scf_carikart', []],
])(
  'what was sold in dollars is paid in a corrected customer’s lira only if the user says so: "%s" %s',
  async (answer, before, changes) => {
    const line = { _key_kalemturu: { _key: 5 }, _key_sis_doviz: LIRA, dovizkuru: '1' };
    const dollars = { _key_sis_doviz: DOLLAR, dovizkuru: '39.5' };
    const lira = { _key_sis_doviz: LIRA, dovizkuru: '1' };
    const { road, sent, told } = await testRoad(
      { parameters: { sifType: 'FAT', sifTur: '3' } },
      { ...dollars, m_kalemler: [line] },
      {
        answers: { tsifm_degistir: ({ deger }) => ({ result: deger === 8 ? lira : dollars }) },
        says: { 'Döviz Değişikliği!': answer },
      },
    );
    if (before) await headerChanged(road, before, { _key: 2 });
    sent.length = 0;
    await headerChanged(road, '_key_scf_carikart', { _key: 8 });
    expect(sent.slice(1).map(([, { deger }]) => deger)).toEqual(changes);
    expect(road.session.document).toMatchObject(changes.length ? dollars : lira);
    expect(told).toHaveLength(answer === 'never asked' ? 0 : 1);
  },
);
