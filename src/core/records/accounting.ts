import type { Key } from '../keys';
import type { Branch, Currency } from './system';
import type { Day, DayAndTime, Decimal, Linked, Listed, Time, YesNo } from './values';

/** A booking on an account of the ledger: a row of `muh_hesapkarti_hareket_listele`. */
export interface LedgerMovement {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Kind. */
  turu: string;
  /** Date. */
  tarih: Day;
  /** Description. */
  aciklama: string;
  /** Authority code: who may see it. */
  _key_sis_seviyekodu: Key;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** The currency. */
  _key_sis_doviz: Key;
  /** Whether prices include the VAT. H: without VAT, D: with VAT. */
  kdvdurumu: 'H' | 'D';
  /** The accounting voucher. */
  _key_muh_muhasebefisi: Key;
  /** Code of the account. */
  hesapkodu: string;
  /** Name of the account. */
  hesapaciklamasi: string;
  /** Balance in the main currency. */
  kbakiye_yerel: Decimal;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the currency. */
  doviz: string;
}

/** An account of the ledger, as `muh_hesapkarti_getir` sends it. */
export interface LedgerAccount {
  _key: Key;
  /** Code of the account. */
  hesapkodu: string;
  /** Description. */
  aciklama: string;
  /** What the account is for. 0: general, 1: cash box, 2: bank, 4: customer, 5: supplier, 6: purchases, 7: VAT, 9: sales. */
  hesapcinsi: '0' | '1' | '2' | '4' | '5' | '6' | '7' | '9';
  /** Which sides the account has. 1: both, 2: debit, 3: credit. */
  hesapturu: '1' | '2' | '3';
  /** Whether it is a main account. Nothing is booked on it, only on the accounts below it. */
  anahesap: YesNo;
  /** First line of the address. */
  adres1: string;
  /** Second line of the address. */
  adres2: string;
  /** The country. */
  _key_sis_ulke: Linked;
  /** The city. */
  _key_sis_sehirler: Linked;
  /** Tax office. */
  _key_sis_vergidairesi: Linked;
  /** Tax number. */
  verginumarasi: string;
  /** Identity number. */
  tckimlikno: string;
  /** VAT rate, in percent. */
  kdvyuzde: Decimal;
  /** Whether prices include the VAT. H: without VAT, D: with VAT. */
  kdvdurumu: 'H' | 'D';
  /** Ledger account of the VAT. */
  _key_muh_kdvhesapkarti: Linked;
  /** Unit. */
  birim: string;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Authority code: who may see it. */
  _key_sis_seviyekodu: Linked;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `muh_hesapkarti_listele`. */
export interface LedgerAccountRow extends Listed<LedgerAccount> {
  /** Name of the branch that it belongs to; "" for all. */
  hesapsubesi: string;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** Balance. */
  bakiye: Decimal;
  /** "(B)" if the balance is a debit, "(A)" for a credit. */
  ba: string;
  /** Name of the branch. */
  sube: string;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the currency. */
  doviz: string;
}

/** A booking on a cost centre: a row of `muh_masrafmerkezi_hareket_listele`. */
export interface CostCenterMovement {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Kind. */
  turu: string;
  /** Date. */
  tarih: Day;
  /** Description. */
  aciklama: string;
  /** Authority code: who may see it. */
  _key_sis_seviyekodu: Key;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** The accounting voucher. */
  _key_muh_muhasebefisi: Key;
  /** Name of the account. */
  hesapaciklama: string;
  /** Balance in the main currency. */
  kbakiye_yerel: Decimal;
  /** Code. */
  kodu: string;
  /** Name of the branch. */
  sube: string;
  /** Name of the currency. */
  doviz: string;
}

/** A cost centre, as `muh_masrafmerkezi_getir` sends it. */
export interface CostCenter {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** Budget. */
  butce: Decimal;
  /** Authority code: who may see it. */
  _key_sis_seviyekodu: Linked;
}

/** A row of `muh_masrafmerkezi_listele`. */
export interface CostCenterRow extends Listed<CostCenter> {
  /** Name of the branch that it belongs to; "" for all. */
  hesapsubesi: string;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** Balance. */
  bakiye: Decimal;
  /** "(B)" if the balance is a debit, "(A)" for a credit. */
  ba: string;
  /** Name of the branch. */
  sube: string;
  /** Name of the branch. */
  subeadi: string;
}

/** An item in `m_masrafkalemleri` of `m_kalemler` in `muh_muhasebefisi_getir`. */
export interface AccountingVoucherLineCostShare {
  /** The cost centre. */
  _key_muh_masrafmerkezi: Linked<CostCenter>;
  /** Share, in percent. */
  oran: Decimal;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  _key: Key;
}

/** An item in `m_kalemler` of `muh_muhasebefisi_getir`. */
export interface AccountingVoucherLine {
  /** The account of the ledger. */
  _key_muh_hesapkarti: Linked<LedgerAccount>;
  /** The other side's ledger account. */
  _key_muh_hesapkarti_karsi: Linked<LedgerAccount>;
  /** Description. */
  aciklama: string;
  /** Debit amount, in the line's currency. */
  borc: Decimal;
  /** Credit amount, in the line's currency. */
  alacak: Decimal;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Debit amount in the main currency. */
  yerelborc: Decimal;
  /** Credit amount in the main currency. */
  yerelalacak: Decimal;
  /** Kind of invoice behind it. D: other, A: purchase, S: sale. */
  mfkturu: 'D' | 'A' | 'S';
  /** Kind of the document behind the line; 0 for none. */
  belgeturu: number;
  /** Number of the document. */
  islemfisno: string;
  /** Date of the document. */
  islemtarihi: Day | null;
  /** How it is paid. */
  odemeturu: number;
  /** How the amount is divided among cost centres. */
  m_masrafkalemleri: AccountingVoucherLineCostShare[];
  _key: Key;
}

/** An accounting voucher, as `muh_muhasebefisi_getir` sends it. */
export interface AccountingVoucher {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Number in the journal. */
  yevmiyeno: string;
  /** Kind. */
  turu: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Whether it is official. 1: official, shown as "A"; 2: only the company's own, shown as "B". */
  durum: '1' | '2';
  /** Whether it was cancelled. -: no, X: cancelled. */
  iptal: '-' | 'X';
  /** Description. */
  aciklama: string;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Linked<Currency>;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
  /** Says that it can't be changed because it was handed to the tax office; "" if it wasn't. */
  _edefter: string;
  /** Lines. */
  m_kalemler: AccountingVoucherLine[];
}

/** A row of `muh_muhasebefisi_listele`. */
export interface AccountingVoucherRow extends Listed<AccountingVoucher> {
  /** Kind, in words. */
  turuuzun: string;
  /** Description of the slip. */
  fisaciklamasi: string;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** Name of the branch. */
  sube: string;
}

/** A line that closes an account at the end of a fiscal period, as the server proposes it. */
export interface ClosingLine extends Partial<Omit<AccountingVoucherLine, '_key_muh_hesapkarti'>> {
  /** The account. */
  _key_muh_hesapkarti: Key;
  /** Code of the account. */
  hesapkodu: string;
  /** Name of the account. */
  hesapaciklama: string;
}

/** A financial statement, such as a balance sheet: a row of `muh_malitablo_listele`. */
export interface FinancialStatementRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
  /** When it was added. */
  _cdate: DayAndTime;
}

/** A declaration for the tax office: a row of `muh_beyanname_listele`. */
export interface TaxDeclarationRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Kind. */
  turu: string;
  /** Description. */
  aciklama: string;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}
