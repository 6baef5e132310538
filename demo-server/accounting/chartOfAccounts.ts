/** The chart of accounts: main accounts, and those below them that are booked on. */
import type { Db, Row } from '../core.ts';

/** Code, name, kind: 1 cash, 2 bank, 4 customer, 5 supplier, 6 purchases, 7 VAT, 9 sales, 0 other. */
const MAIN_ACCOUNTS = `
  100 Kasa 1
  102 Bankalar 2
  120 Alıcılar 4
  153 Ticari Mallar 6
  191 İndirilecek KDV 7
  320 Satıcılar 5
  391 Hesaplanan KDV 7
  500 Sermaye 0
  600 Yurtiçi Satışlar 9
  646 Kambiyo Kârları 0
  770 Genel Yönetim Giderleri 0
`;
const SUB_ACCOUNTS = `
  153.01 Ticari Mallar %20 6
  191.20 İndirilecek KDV %20 7
  320.01 Yurtiçi Satıcılar 5
  391.20 Hesaplanan KDV %20 7
  500.01 Ödenmiş Sermaye 0
  600.01 Yurtiçi Satışlar %20 9
  646.01 Kur Farkı Gelirleri 0
  770.01 Kargo ve Nakliye 0
  770.02 Kırtasiye ve Büro 0
  770.03 Haberleşme 0
`;

/** Stores the chart of accounts, with an account for each cash box and bank account and for the first 12 customers. */
export function seedChartOfAccounts(db: Db): void {
  const add = (hesapkodu: string, aciklama: string, hesapcinsi: string, more: Row = {}) =>
    db.add('muh_hesapkarti', {
      hesapkodu,
      aciklama,
      hesapcinsi,
      hesapturu: '1',
      anahesap: hesapkodu.includes('.') ? 'H' : 'E',
      adres1: '',
      adres2: '',
      _key_sis_ulke: db.table('sis_ulkeler')[0]!._key,
      _key_sis_sehirler: 0n,
      _key_sis_vergidairesi: 0n,
      verginumarasi: '',
      tckimlikno: '',
      kdvyuzde: hesapcinsi === '7' ? '20.0000000000' : '0.0000000000',
      kdvdurumu: 'H',
      _key_muh_kdvhesapkarti: 0n,
      birim: '',
      _key_sis_doviz: db.lira,
      _key_sis_seviyekodu: 0n,
      _key_sis_sube: 0n,
      durum: 'A',
      ...more,
    });
  for (const line of `${MAIN_ACCOUNTS.trimEnd()}${SUB_ACCOUNTS}`.trim().split('\n')) {
    const [, code, name, kind] = /^\s*(\S+) (.+) (\d)$/.exec(line)!;
    add(code!, name!, kind!);
  }
  const number = (i: number) => String(i + 1).padStart(2, '0');
  for (const [i, box] of db.table('scf_kasakart').entries())
    add(`100.${number(i)}`, box.adi, '1', { _key_sis_doviz: box._key_sis_doviz });
  for (const [i, bank] of db.table('bcs_bankahesabi').entries())
    add(`102.${number(i)}`, bank.hesapadi, '2', { _key_sis_doviz: bank._key_sis_doviz });
  for (const [i, customer] of db.table('scf_carikart').slice(0, 12).entries())
    add(`120.${number(i)}`, customer.unvan, '4', { verginumarasi: customer.verginumarasi ?? '' });
}

/** Returns the ledger account with this code, which must exist. */
export const accountByCode = (db: Db, code: string): Row =>
  db.table('muh_hesapkarti').find(row => row.hesapkodu === code)!;
