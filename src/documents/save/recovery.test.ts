import type { Row } from '@/framework/session/editingSession';
import { readEntry } from '../entry';
import { testRoad } from '../testing';
import { copyOf, headerPairs, offerCopy, replayedLine } from './recovery';

const invoice = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } };
const entry = (parameters: Row) =>
  readEntry({ mod: 'New', parameters }, { may: () => true, par: () => undefined });
const key = 9223365439785136625n;
const line = (card: number, more: Row = {}): Row => ({
  kalemturu: 'MLZM',
  _key_kalemturu: { _key: card },
  _key_scf_kalem_birimleri: [[70, 'Adet'], [71, 'Koli'], 71],
  _key_sis_depo_source: { _key: 6, _key_sis_sube: 5 },
  miktar: '3',
  ...more,
});

test('the header is repeated as a list of changes, the address first', () => {
  const doc = {
    _key: 1,
    _user: 'demo',
    fisno: '',
    tarih: '2026-03-01',
    efaturasenaryosu: '0',
    _key_scf_odeme_plani: { _key: 0 },
    _key_scf_carikart: { _key: key, unvan: 'x' },
    _key_scf_carikart_adresleri: { _key: 9 },
    efatalias: [['a', 'a'], 'a'],
    m_kalemler: [{}],
  };
  expect(headerPairs(doc)).toEqual([
    { veri_key: '_key_scf_carikart_adresleri', deger: '9' },
    { veri_key: 'tarih', deger: '2026-03-01' },
    { veri_key: 'efaturasenaryosu', deger: '0' },
    { veri_key: '_key_scf_carikart', deger: String(key) },
    { veri_key: 'efatalias', deger: [['a', 'a'], 'a'] },
  ]);
});

test('a line is repeated with its unit, prices, variants and serials, without its ties', () => {
  const record = replayedLine(
    entry(invoice.parameters),
    line(4, {
      indirim1: 0,
      birimfiyati: '12.50',
      _key_sis_doviz: { _key: key },
      _key_scf_siparis_kalemi: { _key: 12 },
      m_varyantlar: [{ _key_scf_stokkart_ozellik1: { _key: 31 }, miktar: '3' }],
      m_seriler: [{ numarasi: 'A1', tarih: '' }],
    }),
  );
  expect(record).toMatchObject({
    key: 4,
    birim_key: 71,
    miktar: '3',
    indirim1: '0',
    birimfiyati: '12.50',
    _key_sis_depo: 6,
    _key_sis_sube: 5,
    _key_sis_doviz: String(key),
    m_varyantlar: [{ _key_scf_stokkart_ozellik1: '31', miktar: '3' }],
    m_seriler: [{ numarasi: 'A1' }],
  });
  expect(record).not.toHaveProperty('_key_scf_siparis_kalemi');
});

test('each kind of document has its own copy, and the newest state is the one that stays', async () => {
  const own = copyOf(entry(invoice.parameters));
  for (let miktar = 1; miktar <= 5; miktar++) own.keep({ _key: key, m_kalemler: [line(1, { miktar })] });
  copyOf(entry({ ...invoice.parameters, isKasaFisi: 1 })).keep({ _key: 2 });
  copyOf(entry({ sifType: 'SIP', sifTur: '2' })).keep({ _key: 3 });
  await new Promise(done => setTimeout(done, 100));
  expect(await own.read()).toMatchObject({ _key: key, m_kalemler: [{ miktar: '5' }] });
  own.keep({ _key: 4 });
  await own.forget();
  expect(await own.read()).toBeUndefined();
});

test('a kept document comes back whole, or the user is told and can try again', async () => {
  const kept = {
    _key: 7,
    tarih: '2026-03-01',
    m_kalemler: [line(1), line(2)],
    m_altlar: [{ turu: 'TDY', oran: '5' }],
  };
  const copy = copyOf(entry(invoice.parameters));
  copy.keep(kept);
  await new Promise(done => setTimeout(done, 100));
  let tries = 0;
  const question = 'Kaydedilmemiş veriler getirilsin mi?';
  const { road, told } = await testRoad(
    invoice,
    {},
    {
      answers: {
        tsifm_kalem_ekle: ({ mlzm_hizmet_list }) =>
          ++tries === 1 ? 'unknown' : { result: { _key: 1, m_kalemler: mlzm_hizmet_list } },
        tsifm_alt_islem: { result: { alt_index: 0, m_altlar: [{}] } },
      },
      says: { [question]: 'Tamam', 'Uyarı!': 'Tamam' },
    },
  );
  expect(await offerCopy(road, copy)).toBe('restored');
  expect(told).toEqual([
    `Uyarı!: ${question}`,
    expect.stringContaining('bir kısmı getirilemedi'),
    'Veriler getirildi',
  ]);
  expect(road.session.lines).toHaveLength(2);

  const left = await testRoad(invoice, {});
  expect(await offerCopy(left.road, copy)).toBe('left');
  expect(await copy.read()).toMatchObject({ ...kept, m_kalemler: [{ key: 1 }, { key: 2 }] });
});
