/*
 * Pins down which currency label stands beside an amount, given its "table.field" or
 * "method.column" name and the row around it. The first table covers `currencySymbolOf`, the
 * second the form variant, which can also name the main currency, and the last test covers how a
 * cell's text uses such a label. All of them read the main currency and the rate list from the
 * shared `data` object, which is filled before each test.
 */
import { data } from '@/core/data';
import { cellText } from '@/framework/rows/cellText';
import { parseCell } from '@/framework/rows/rowDesign';
import { currencyInForm, currencySymbolOf } from './amountCurrency';

const [LIRA, DOLLAR, EURO] = [1, 1835, 1837];
// The main currency is recognised by key or by name: rows that carry only `doviz: 'TL'` have no
// key to compare.
beforeEach(() => {
  Object.assign(data, { lang: 'tr', anadovizadi: 'TL', anadovizkey: LIRA });
  // Only the euro is listed, so a bare euro key gets its name here, while a dollar needs `adi` or
  // `doviz` in the row itself.
  data.dovizKurList = [{ _key: EURO, adi: 'EUR' }] as never;
});

test.each<[string, string, object, string]>([
  ['a slip in dollars', 'scf_kasaislemleri.borc', { _key_sis_doviz: { _key: DOLLAR, adi: 'USD' } }, '$'],
  [
    'for a lira account',
    'scf_kasaislemleri.borc_cari',
    { _key_sis_doviz: EURO, _key_sis_doviz_cari: LIRA },
    '',
  ],
  ['what it is in lira', 'muh_muhasebefisi_kalemi.yerelborc', { _key_sis_doviz: EURO }, ''],
  [
    'an exchange gives euros',
    'scf_doviz_islem.tutari2',
    { _key_sis_doviz: LIRA, _key_sis_doviz2: EURO },
    '€',
  ],
  ['a dollar box in a list', 'scf_kasaislemleri_listele.dovizborc', { doviz: 'USD' }, '$'],
  ['a lira box', 'scf_kasaislemleri_listele.dovizborc', { doviz: 'TL' }, ''],
  ['what a slip comes to in the books', 'scf_kasaislemleri_listele.borc', { doviz: 'USD' }, ''],
  ['an invoice in dollars', 'scf_fatura.net', { _key_sis_doviz: { _key: DOLLAR, adi: 'USD' } }, 'USD'],
  ['an invoice in lira', 'scf_fatura.toplamkdv', { _key_sis_doviz: { _key: LIRA, adi: 'TL' } }, 'TL'],
  ['an opportunity in dollars', 'miy_firsat.tutar', { _key_sis_doviz: { _key: DOLLAR, adi: 'USD' } }, '$'],
  ['… in its list', 'miy_firsat_listele.tutar', { _key_sis_doviz: DOLLAR, doviz: 'USD' }, '$'],
  ['a currency without a sign', 'bcs_bankahesabi_listele.bakiye', { dovizadi: 'GBP' }, 'GBP'],
])('%s', (_, amount, row, expected) => expect(currencySymbolOf(amount, row)).toBe(expected));

const IN_DOLLARS = { _key_sis_doviz: { _key: DOLLAR, adi: 'USD' } };
// 'TL' needs both a foreign record and a field listed as main-currency: `yerelborc` of a lira line
// stays empty, and so does `masraf`, which no pattern covers.
test.each<[string, string, object, string]>([
  ['what a dollar line comes to in lira', 'scf_carihesap_fisi_kalemi.yerelborc', IN_DOLLARS, 'TL'],
  ['its dollars', 'scf_carihesap_fisi_kalemi.borc', IN_DOLLARS, '$'],
  ['the tax of a guest’s dollars', 'ote_folyoislem.kdvtutari', IN_DOLLARS, 'TL'],
  ['a line in lira', 'scf_carihesap_fisi_kalemi.yerelborc', { _key_sis_doviz: LIRA }, ''],
  ['an amount whose currency isn’t known', 'scf_carihesap_fisi_kalemi.masraf', IN_DOLLARS, ''],
])('in a form: %s', (_, amount, record, expected) => expect(currencyInForm(amount, record)).toBe(expected));

test('a cell that names its currency doesn’t say it twice', () => {
  const shown = (words: string) =>
    cellText(
      parseCell(words),
      { tutar: '5', doviz: 'USD' },
      { tutar: 'numeric' },
      { currencyOf: () => '$' },
    ).trim();
  // The added sign follows a non-breaking space, the cell's own currency a plain one.
  expect([shown('tutar'), shown('tutar+doviz')]).toEqual(['5,00\u00a0$', '5,00 USD']);
});
