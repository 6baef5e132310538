/*
 * Runs the calculator on single invoice lines without a server. Each table case builds a fresh
 * line that already holds the changed value, lets `hesapla` recompute it in place, and compares
 * the listed fields as text. A separate test covers tax entered by hand and a line in the
 * document's own currency.
 */
import type { Row } from '@/framework/session/editingSession';
import { createDocumentSetup } from '../documentSetup';
import { KalemHesaplayici } from './lineCalculator';

/**
 * With the first parameter off, the limit applies: 500 without VAT is below 1000, so the withheld
 * rate of 0.5 becomes 0 and the whole VAT of 100 stays in `kdvtutari`.
 */
const par: Row = { 'scf.fatura.tevkifat': 'H', 'scf.stok.tevkifat.uygulamalimiti': '1000' };
const invoice = createDocumentSetup(
  { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } },
  { hasRight: () => true, parameter: name => par[name] },
);
/**
 * A bigint, because as a number this key and the one ending in 1 below would round to the same
 * value.
 */
const euro = { _key: 9223365439785130003n };
/**
 * Only `kur1` is needed: without an account or a currency parameter, `getDovizKurTuru` returns 0.
 */
const rates = async () => [{ _key: 9223365439785130003n, kur1: '40' }];
/**
 * `ovmanuel` must be set, since a missing value counts as entered by hand. `more` comes last so
 * that a case can override the defaults.
 */
const line = (more: Row): Row => ({
  miktar: '1',
  dovizkuru: '1',
  kdv: '20',
  kdvdurumu: 'H',
  ovmanuel: 'H',
  ...more,
});

// The changed field, the line as it stands with the new value, and what must follow from it.
test.each<[string, Row, Row]>([
  [
    'indirim2',
    { tutari: '100', indirim1: '10', indirim2: '10' },
    { indirimtoplam: '19', indirimtutari: '19', kdvtutari: '16.2' },
  ],
  [
    'kdvtevkifatorani',
    { tutari: '1200', kdvdurumu: 'D', kdvtevkifatorani: '0.5' },
    { kdvtutari: '100', kdvtevkifattutari: '100' },
  ],
  ['miktar', { miktar: '3', birimfiyati: '0.1' }, { tutari: '0.3', kdvtutari: '0.06' }],
  [
    'miktar',
    { miktar: '2', birimfiyati: '10', miktarBirimi: { anabirim: '0', oranlama: 'CP', miktar: '12' } },
    { anamiktar: '24', tutari: '20' },
  ],
  [
    'miktar',
    { miktar: '1', birimfiyati: '500', kdvtevkifatorani: '0.5' },
    { kdvtevkifatorani: '0', kdvtutari: '100' },
  ],
  [
    'tutari',
    { miktar: '4', tutari: '10', birimfiyati: '1' },
    { birimfiyati: '2.5', yerelbirimfiyati: '2.5' },
  ],
  ['tutari', { miktar: '0', tutari: '10', birimfiyati: '0' }, { tutari: '0' }],
  [
    'indirimtutari',
    { tutari: '200', indirimtutari: '50', indirim1: '5', indirim2: '5' },
    { indirim1: '25', indirim2: '0', indirimtoplam: '25', indirimtutari: '50' },
  ],
  [
    'kdvdahil',
    { tutari: '120', kdvdurumu: 'D', indirim1: '10', indirim2: '10' },
    { indirim1: '19', indirim2: '0' },
  ],
  [
    'dovizturu',
    { birimfiyati: '2', _key_sis_doviz: euro },
    { dovizkuru: '40', tutari: '80', yerelbirimfiyati: '80' },
  ],
  [
    'miktar',
    {
      miktar: '2',
      birimfiyati: '100',
      _key_kalemturu: {
        ov_uygulama: '1',
        ov_oran: '50',
        ov_uygulama_satis: '3',
        ov_oran_satis: '10',
        ov_tutar_satis: '3',
      },
    },
    { ovorantutari: '20', ovtutartutari: '6', ovtoplamtutari: '26' },
  ],
])('a change of %s in %j', async (field, given, expected) => {
  const row = line(given);
  // The document's currency differs from `euro`, so `dovizturu` takes the day's rate: 1 × 2 × 40 =
  // 80.
  const calculator = new KalemHesaplayici(
    row,
    { _key_sis_doviz: { _key: 9223365439785130001n } },
    invoice,
    rates,
  );
  await calculator.hesapla(field);
  expect(row).toMatchObject(expected);
});

test('a tax entered by hand is left alone, and the document’s own currency takes its rate', async () => {
  const row = line({
    miktar: '2',
    birimfiyati: '5',
    ovmanuel: 'E',
    ovtoplamtutari: '7',
    _key_sis_doviz: euro,
    _key_kalemturu: { ov_uygulama_satis: '1', ov_oran_satis: '10' },
  });
  const calculator = new KalemHesaplayici(
    row,
    { _key_sis_doviz: { _key: 9223365439785130003n }, dovizkuru: '41.5' },
    invoice,
    rates,
  );
  // The document's 41.5 wins over the day's 40: 2 × 5 × 41.5 = 415. Computed by rate, the tax
  // would be 41.5 instead of 7.
  await calculator.hesapla('dovizturu');
  expect(row).toMatchObject({ ovtoplamtutari: '7', dovizkuru: '41.5', tutari: '415' });
});
