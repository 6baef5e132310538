/*
 * Checks what is hidden from a user who lacks a right: columns of a server method's rows, prices
 * in a document's line, and whole reports. Users are played by predicates: `one !== right` lacks a
 * single right, `one === right` has no other, and `() => false` has none.
 * `createHiddenColumnsTest` gives undefined when nothing is hidden, so a `!` after it also relies
 * on some rule applying.
 */
import { data } from '@/core/data';
import { documentKinds } from '@/core/documentKinds';
import { employeeReports } from '@/core/methods';
import {
  ACCOUNT_AMOUNTS_RIGHT,
  BANK_AMOUNTS_RIGHT,
  CASH_BOX_AMOUNTS_RIGHT,
  createHiddenColumnsTest,
  EMPLOYEE_CARD_RIGHT,
  maySeeReport,
  withoutPrices,
} from './amountRights';

// With an empty list nobody may see stock levels, whatever his rights, and the stock rows below
// would fail for a user with all rights.
data.depoListMiktar = [{ _key: 11, depoadi: 'Mağaza' }];

const [INVOICES, NOTES, SLIPS] = (['FAT', 'IRS', 'MAL'] as const).map(
  type => documentKinds[type].viewAmountsRight!,
);

// Each row names a method, the missing right, columns that must then be hidden, and columns that
// must stay. `scf_hizmetkart_listele` comes twice because its quantity and its total depend on
// different rights.
test.each([
  ['scf_fatura_listele', INVOICES, 'net toplamkdv dovizturu', 'fisno _key_scf_fiyatkart'],
  ['scf_fatura_listele_ayrintili_varyantli', INVOICES, 'vbirimfiyati sontutaryerel', 'miktar toplammiktar'],
  ['scf_fatura_odeme_listele', INVOICES, 'borc kalantutar', 'vade'],
  ['efa_earsiv_listele', INVOICES, 'nettutar', 'faturano'],
  ['efa_eirsaliye_listele', NOTES, 'nettutar', 'irsaliyeno'],
  ['scf_carikart_listele', ACCOUNT_AMOUNTS_RIGHT, 'bakiye ba borc_cs_bilgi', 'unvan dovizturu risklimiti'],
  ['miy_potansiyel_listele', ACCOUNT_AMOUNTS_RIGHT, 'bakiye', 'unvan'],
  ['scf_kasakart_listele', CASH_BOX_AMOUNTS_RIGHT, 'bakiye ba yerelborc', 'adi'],
  ['scf_kasakart_hareket_listele', CASH_BOX_AMOUNTS_RIGHT, 'bakiye kbakiye_yerel', 'dovizborc yerelalacak'],
  ['bcs_bankahesap_hareket_listele', BANK_AMOUNTS_RIGHT, 'borc yerelalacak', 'bankahesapadi'],
  ['scf_stokkart_listele', 'gen.scf.scf1100.05', 'fiili_stok gercek_stok', 'fiyat1'],
  ['scf_stok_varyant_miktarlari_listele', 'gen.scf.scf1100.05', 'toplammiktar miktar$12', 'barkod'],
  ['scf_malzeme_durumu_getir', INVOICES, 'ortalamamaliyet', 'fiili_stok girismiktari songiristarihi'],
  ['scf_uretim_fisi_listele', INVOICES, 'tutar birimfiyati', 'miktar fisno'],
  ['scf_hizmetkart_listele', 'gen.scf.scf1100.06', 'miktar', 'fiyat1'],
  ['scf_hizmetkart_listele', INVOICES, 'tutar', 'fiyat1 miktar'],
  ['per_personel_listele', EMPLOYEE_CARD_RIGHT, 'maas asgariucretli', 'adisoyadi odemeturu'],
  ['per_personel_puantaj_listele', EMPLOYEE_CARD_RIGHT, 'maas sigortamatrahi', 'toplambordrogun'],
])('%s without %s', (method, right, hidden, shown) => {
  expect(createHiddenColumnsTest(method, () => true)).toBeUndefined();
  const isHidden = createHiddenColumnsTest(method, one => one !== right)!;
  // Filtering for the exceptions makes a failure name the columns that are wrong.
  expect(hidden.split(' ').filter(column => !isHidden(column))).toEqual([]);
  expect(shown.split(' ').filter(column => isHidden(column))).toEqual([]);
});

// The row decides which right counts: first `belgeturu`, then a `tip` that starts with MLZM, then
// whether there is an invoice key. So `IRS_CIKIS` with invoice 5 needs the invoice right, and
// `IRS_GIRIS` with 0 that of dispatch notes.
test.each([
  ['an invoice’s goods', 'scf_stokkart_hareket_listele', INVOICES, { tip: 'FAT', _key_scf_fatura: 5 }],
  ['invoiced later', 'scf_stokkart_hareket_listele', INVOICES, { tip: 'IRS_CIKIS', _key_scf_fatura: 5 }],
  [
    'a dispatch note’s goods',
    'scf_stokkart_hareket_listele',
    NOTES,
    { tip: 'IRS_GIRIS', _key_scf_fatura: 0 },
  ],
  ['used up', 'scf_stokkart_hareket_listele', SLIPS, { tip: 'MLZM_FIS_CIKIS' }],
  ['a service', 'scf_hizmetkart_hareket_listele', INVOICES, { ref_tablo: 'fat', _key_scf_fatura: 5 }],
  ['money from a bank for a project', 'prj_proje_hareket_listele', BANK_AMOUNTS_RIGHT, { belgeturu: '9' }],
  ['a wage that a project pays', 'prj_proje_hareket_listele', EMPLOYEE_CARD_RIGHT, { belgeturu: '12' }],
  ['an invoice that a project’s slip repeats', 'prj_proje_fisi_listele', INVOICES, { belgeturu: 4 }],
])('among movements of many kinds %s', (_, method, right, row) => {
  const column = 'tutari';
  expect(createHiddenColumnsTest(method, one => one !== right)!(column, row)).toBe(true);
  // The one right that the row's document needs is enough, though the rule lists several.
  expect(createHiddenColumnsTest(method, one => one === right)!(column, row)).toBe(false);
  // To filter or sort by it would tell it all the same.
  expect(createHiddenColumnsTest(method, one => one !== right)!(column)).toBe(true);
});

// No rule matches these methods, so even a user without any right gets undefined.
// `scf_carihesap_fisi` would fall under the accounts rule, but its pattern leaves that name out.
test.each([
  'scf_kasaislemleri_listele',
  'scf_doviz_islem_listele',
  'scf_carihesap_fisi_listele',
  'bcs_banka_fisi_listele',
  'bcs_banka_fisi_listele_ayrintili',
  'scf_taksit_listele',
  'scf_toplu_taksit_listele',
])('whoever enters a slip sees what it says: %s', method =>
  expect(createHiddenColumnsTest(method, () => false)).toBeUndefined(),
);

// Kind '0' has no entry among the project rights, so the row needs none. Without a row the same
// column would be hidden.
test('a project’s slip without a document says what somebody has typed', () =>
  expect(createHiddenColumnsTest('prj_proje_fisi_listele', () => false)!('tutar', { belgeturu: '0' })).toBe(
    false,
  ));

// The user has every right here, so only the warehouse makes the difference: 11 is in his list, 12
// isn't.
test.each([
  ['his own warehouse', 11, false],
  ['another one', 12, true],
])('quantities of %s', (_, place, isHidden) => {
  const hidden = createHiddenColumnsTest('scf_stokkart_listele', () => true, place);
  expect(!!hidden?.('fiili_stok')).toBe(isHidden);
});

test('a running balance tells what the rows before it would', () => {
  const isHidden = createHiddenColumnsTest('prj_proje_hareket_listele', one => one !== BANK_AMOUNTS_RIGHT)!;
  const invoice = { belgeturu: 4 };
  // The invoice's own amount is visible because only the bank right is missing. A balance column
  // ignores the row's kind and is hidden as soon as any right of the rule is missing.
  expect(['borc', 'kbakiye_yerel'].map(column => isHidden(column, invoice))).toEqual([false, true]);
});

test('a document’s line keeps what is no amount', () => {
  const line = {
    _key: 1,
    _key_scf_fiyatkart: 2,
    kod: 'A',
    miktar: '3',
    birimfiyati: '5',
    tutari: '15',
    doviz: 'TL',
  };
  // Values are blanked, not removed, so the line keeps its shape. `_key_scf_fiyatkart` contains
  // "fiyat" but stays because names that start with `_key` are exempt, and the currency goes with
  // the prices.
  expect(withoutPrices(line)).toEqual({ ...line, birimfiyati: '', tutari: '', doviz: '' });
});

// A report with several rights is refused if one is missing: `prj1010a` needs those of all project
// documents, not just the bank's. The capital in `Scf2810a` checks that case doesn't matter.
test.each([
  ['scf1110a', ACCOUNT_AMOUNTS_RIGHT],
  ['Scf2810a', INVOICES],
  ['scf3010a', CASH_BOX_AMOUNTS_RIGHT],
  ['prj1010a', BANK_AMOUNTS_RIGHT],
  ['scf2201c', INVOICES],
  ['efa_fatura_goruntule', INVOICES],
  [employeeReports.belirliissozlesmesi.code, EMPLOYEE_CARD_RIGHT],
  [employeeReports.vizitekagidiescocukicin.code, EMPLOYEE_CARD_RIGHT],
])('the statement %s isn’t for whoever lacks %s', (report, right) => {
  expect(maySeeReport(report, one => one !== right)).toBe(false);
  expect(maySeeReport(report, () => true)).toBe(true);
});

// These reports are listed with no rights at all, which a user without any still fulfils.
test.each([
  ['a dispatch note goes with its goods', 'scf2201a'],
  ['so does its electronic picture', 'efa_irsaliye_goruntule'],
  ['a request for leave tells no more than the leave', employeeReports.ucretliizinistekformu.code],
])('%s: everybody prints it', (_, report) => expect(maySeeReport(report, () => false)).toBe(true));
