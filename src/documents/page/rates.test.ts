import { testRoad } from '../testing';
import { askForLineRate, askForTransferredRates } from './rates';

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

test('lira lines that have become dollars with their document leave it the dollar’s rate', async () => {
  const { road, told } = await testRoad(
    { parameters: { sifType: 'FAT', sifTur: '3' } },
    { dovizkuru: '41', m_kalemler: [{ _key: 1, dovizkuru: '41' }] },
  );
  const lines = new Map(road.session.state.ids.map(id => [id, '1']));
  await askForLineRate(road, { own: '1', lines });
  expect(told).toEqual([]);
});
