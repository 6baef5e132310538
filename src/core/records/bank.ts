import type { Key, Row } from '../keys';
import type { CostCenter } from './accounting';
import type { Account, Salesperson } from './accounts';
import type { SalesAgreement } from './documents';
import type { Branch, Currency } from './system';
import type { Day, Decimal, Linked, Listed, Time, TrueFalse, YesNo } from './values';

/** An item in `m_kalemler` of `bcs_banka_fisi_getir`. */
export interface BankSlipLine {
  /** Debts that the line is matched with. */
  m_borcalacakesleme_baglantilari: Row[];
  /** The bank account. */
  _key_bcs_bankahesabi: Linked<BankAccount>;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** Debit amount in the account's currency. */
  borc_cari: Decimal;
  /** Credit amount in the account's currency. */
  alacak_cari: Decimal;
  /** The account's currency. */
  _key_sis_doviz_cari: Linked<Currency>;
  /** Debit amount in the main currency. */
  yerelborc: Decimal;
  /** Credit amount in the main currency. */
  yerelalacak: Decimal;
  /** Debit from a difference of exchange rates. */
  kurfarkiborc: Decimal;
  /** Credit from a difference of exchange rates. */
  kurfarkialacak: Decimal;
  /** What the line is about. CARI: account, HZMT: service. */
  detay: 'CARI' | 'HZMT';
  /** The account or, if `detay` is HZMT, the service. */
  _key_scf_cari: Linked<Account>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** The project. */
  _key_prj_proje: Linked;
  /** Description. */
  aciklama: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Linked<Currency>;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
  _key: Key;
}

/** A bank slip, as `bcs_banka_fisi_getir` sends it. */
export interface BankSlip {
  _key: Key;
  /** Kind. BNK: bank slip, VRM: transfer, GEHVL: incoming transfer, GOHVL: outgoing transfer, ACLS: opening balance, KF: exchange difference. */
  turu: 'BNK' | 'VRM' | 'GEHVL' | 'GOHVL' | 'ACLS' | 'KF';
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Description. */
  aciklama: string;
  /** The branch. */
  _key_sis_sube_source: Linked<Branch>;
  /** The project. */
  _key_prj_proje: Linked;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Linked<Currency>;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
  /** The cheque slip that has made this bank slip. */
  _key_bcs_cs_bordro: Linked<ChequeSlip>;
  /** Whether it is booked in the ledger. -: no, M: yes. */
  muhasebelesme: '-' | 'M';
  /** Whether it is locked. */
  kilitli: TrueFalse;
  /** Lines. */
  m_kalemler: BankSlipLine[];
}

/** A row of `bcs_banka_fisi_listele`. */
export interface BankSlipRow extends Listed<BankSlip> {
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** Kind, in words. */
  turuack: string;
  /** Name of the branch. */
  sube: string;
}

/** A line with its record: a row of `bcs_banka_fisi_listele_ayrintili`. */
export interface BankSlipLineRow {
  _key: Key;
  /** Kind. BNK: bank slip, VRM: transfer, GEHVL: incoming transfer, GOHVL: outgoing transfer, ACLS: opening balance, KF: exchange difference. */
  turu: 'BNK' | 'VRM' | 'GEHVL' | 'GOHVL' | 'ACLS' | 'KF';
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Description. */
  aciklama: string;
  /** The branch. */
  _key_sis_sube_source: Key;
  /** The project. */
  _key_prj_proje: Key;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Key;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
  /** The cheque slip that has made this bank slip. */
  _key_bcs_cs_bordro: Key;
  /** Whether it is booked in the ledger. -: no, M: yes. */
  muhasebelesme: '-' | 'M';
  /** Whether it is locked. */
  kilitli: TrueFalse;
  /** The bank account. */
  _key_bcs_bankahesabi: Key;
  /** The currency. */
  _key_sis_doviz: Key;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** Debit amount in the account's currency. */
  borc_cari: Decimal;
  /** Credit amount in the account's currency. */
  alacak_cari: Decimal;
  /** The account's currency. */
  _key_sis_doviz_cari: Key;
  /** Debit from a difference of exchange rates. */
  kurfarkiborc: Decimal;
  /** Credit from a difference of exchange rates. */
  kurfarkialacak: Decimal;
  /** What the line is about. CARI: account, HZMT: service. */
  detay: 'CARI' | 'HZMT';
  /** The account or, if `detay` is HZMT, the service. */
  _key_scf_cari: Key;
  /** The salesperson. */
  _key_scf_satiselemani: Key;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** The bank slip. */
  _key_bcs_banka_fisi: Key;
  /** Kind, in words. */
  turuack: string;
  /** Branch of the bank. */
  hesapsubesi: string;
  /** Name of the bank account. */
  bankahesapadi: string;
  /** Description of the line. */
  kalemaciklama: string;
  /** Name of the branch. */
  sube: string;
  /** Name of the currency. */
  doviz: string;
}

/** An account of the company at a bank, as `bcs_bankahesabi_getir` sends it. */
export interface BankAccount {
  _key: Key;
  /** Code of the account. */
  hesapkodu: string;
  /** Name of the account. */
  hesapadi: string;
  /** Number of the account. */
  hesapno: string;
  /** Name of the bank. */
  bankaadi: string;
  /** Branch of the bank. */
  hesapsubesi: string;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Authority code: who may see it. */
  _key_sis_seviyekodu: Linked;
}

/** A row of `bcs_bankahesabi_listele`. */
export interface BankAccountRow extends Listed<BankAccount> {
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** Balance. */
  bakiye: Decimal;
  /** "(B)" if the balance is a debit, "(A)" for a credit. */
  ba: string;
  /** Debit in the currency for reports. */
  borc_rd: Decimal;
  /** Credit in the currency for reports. */
  alacak_rd: Decimal;
  /** Balance in the currency for reports. */
  bakiye_rd: Decimal;
  /** The same for the balance in the currency for reports. */
  ba_rd: string;
  /** Name of the user. */
  kullaniciadi: string;
  /** Date. */
  tarih: Day;
  /** Name of the currency. */
  doviz: string;
}

/** A movement on a bank account: a row of `bcs_bankahesap_hareket_listele`. */
export interface BankMovement {
  _key: Key;
  /** Kind of bank slip, as in `BankSlip`; of other slips in words. */
  turu: string;
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** Description. */
  aciklama: string;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** Name of the account or service on the other side. */
  detay: string;
  /** What the row comes from. BANKA: a bank slip; KASAISLEM: a cash slip. */
  tip: string;
  /** Balance after the movement, in the main currency. */
  kbakiye_yerel: Decimal;
  /** "Ç": the movement comes from a cheque slip. Else "". */
  bilgi: string;
  /** The bank slip. */
  _key_bcs_banka_fisi?: Key;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the currency. */
  doviz: string;
}

/** What happened to a cheque or promissory note: a row of `bcs_ceksenet_hareket_listele`. */
export interface ChequeMovement {
  _key: Key;
  /** The branch. */
  _key_sis_sube: Key;
  /** Number of the slip. */
  bordrono: string;
  /** Kind. */
  turu: string;
  /** Due date. */
  vadetarihi: Day;
  /** Time. */
  saat: Time;
  /** Name of the account. */
  hesap: string;
  /** Description. */
  aciklama: string;
  /** Total amount. */
  toplamtutar: Decimal;
  /** Name of the branch. */
  sube: string;
}

/** A cheque or promissory note, as `bcs_ceksenet_getir` sends it. */
export interface Cheque {
  _key: Key;
  /** Number printed on it. */
  serino: string;
  /** Due date. */
  vade: Day;
  /** Amount. */
  tutar: Decimal;
  /** Amount in the main currency. */
  toplamtutar: Decimal;
  /** Amount in the currency of the slip's account. */
  tutar_cari: Decimal;
  /** Name of the debtor, who has to pay. */
  borclu: string;
  /** Name of the bank. */
  bankaadi: string;
  /** Code of the branch. */
  subekodu: string;
  /** The bank's correspondent branch. */
  muhabirsube: string;
  /** Number of the account. */
  hesapno: string;
  /** IBAN. */
  iban: string;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** The currency of the slip's account. */
  _key_sis_doviz_cari: Linked<Currency>;
  /** Exchange rate to the main currency on the date of the slip. */
  dovizkuru_iliski: Decimal;
  /** The company's own bank account that pays the cheque. */
  _key_bcs_bankahesabi: Linked<BankAccount>;
  /** The cost centre. */
  _key_muh_masrafmerkezi: Linked<CostCenter>;
  /** The agreed quantity or amount that is still to be bought or sold. */
  _key_scf_malzeme_baglantisi: Linked<SalesAgreement>;
  /** Date of the promissory note. */
  senettarihi: Day;
  /** Stamp duty. */
  pul: Decimal;
  /** Whether it was endorsed by somebody else. */
  cirolu: YesNo;
  /** Guarantor. */
  kefil: string;
  /** Note about the guarantor. */
  kefilbilgi: string;
  /** Second guarantor. */
  kefil2: string;
  /** Note about the second guarantor. */
  kefil2bilgi: string;
  /** Description. */
  aciklama: string;
  /** The company's own number for the cheque. */
  portfoyno: string;
  /** Kind. CEK_MST: a customer's cheque, CEK_KND: the company's own cheque, SNT_MST and SNT_KND: the same for promissory notes. */
  turu: 'CEK_MST' | 'CEK_KND' | 'SNT_MST' | 'SNT_KND';
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The currency of `_key_bcs_bankahesabi`. */
  bankahesapdovizi?: Linked<Currency>;
}

/** A row of `bcs_ceksenet_listele`. */
export interface ChequeRow extends Listed<Cheque> {
  /** Kind, in words. */
  turu_txt: string;
  /** State. */
  durumu: string;
  /** State, in words. */
  durumuack: string;
  /** Name of the account. */
  cari: string;
  /** Name of the company. */
  firmaadi: string;
  /** Number of slips that it was on. More than 1: it was passed on. */
  bordrosayisi: number;
  /** Account's code. */
  carikartkodu: string;
  /** Name of the currency. */
  doviz: string;
  /** Name. */
  unvan: string;
}

/** A slip that moves cheques and promissory notes, as `bcs_cs_bordro_getir` sends it. */
export interface ChequeSlip {
  _key: Key;
  /** Kind. CG: cheques received, CC_CH: cheques given to an account, SG and SC_CH: the same for promissory notes. There are more. */
  turu: string;
  /** Date of the slip. */
  bordrotarihi: Day;
  /** Time. */
  saat: Time;
  /** Description. */
  aciklama: string;
  /** The account that the cheques come from or go to. */
  _key_kodu: Linked<Account>;
  /** The bank account. */
  _key_bcs_bankahesabi: Linked<BankAccount>;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Linked<Currency>;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
  /** Cheques and promissory notes. */
  m_ceksenet: Cheque[];
  /** Number of the slip. */
  bordrono: string;
  /** The branch. */
  _key_sis_sube_source: Linked<Branch>;
}

/** A row of `bcs_cs_bordro_listele`. */
export interface ChequeSlipRow extends Listed<ChequeSlip> {
  /** Kind, in words. */
  turuack: string;
  /** Total amount. */
  toplamtutar: Decimal;
  /** Name of the account. */
  hesap: string;
  /** Code of the account. */
  hesapkodu: string;
  /** Name of the company. */
  firmaadi: string;
  /** Name of the branch. */
  sube: string;
}

/** A branch of any bank in the country: a row of `bcs_kayitli_banka_sube_listele`. */
export interface BankBranch {
  _key: Key;
  /** Code of the bank. */
  bankakodu: string;
  /** Name of the bank. */
  bankaadi: string;
  /** Code of the branch. */
  subekodu: string;
  /** Name of the branch. */
  subeadi: string;
}

/** A movement that was read from a bank's own system: a row of `bcs_ebanka_hareket_listele`. */
export interface OnlineBankMovement {
  _key: Key;
  /** Name of the bank. */
  ebankaadi: string;
  /** Name of the bank's branch. */
  bankasubeismi: string;
  /** Currency of the bank account. */
  bankahesapdovizadi: string;
  /** What was done, in words. */
  islemturu_txt: string;
  /** Whether it was carried over to the books, in words. */
  entdurum: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Amount. */
  tutar: Decimal;
  /** Description. */
  aciklama: string;
}

/** An account at a connected bank, as the bank has last reported it: an item in `m_hesaplar` of `bcs_ebanka_hesabi_listele`. */
export interface OnlineBankAccount {
  _key: Key;
  /** Number of the account. */
  bankahesapno: string;
  /** Name of the bank's branch. */
  bankasubeismi: string;
  /** State. A: active, B: blocked at the bank. */
  durum: string;
  /** Name of the currency. */
  dovizadi: string;
  /** Balance, if the bank has reported one. */
  bakiye?: Decimal;
  /** Type. 0: current account, 1: fixed deposit, 2: credit card. */
  hesapturu: '0' | '1' | '2';
}

/** A bank whose own system is connected: a row of `bcs_ebanka_hesabi_listele`. */
export interface OnlineBank {
  _key: Key;
  /** Name that the company has given it. */
  aciklama: string;
  /** Name of the bank. */
  ebanka_adi: string;
  /** Balances, by the name of their currency: { TL: 385887.75 }. */
  bakiyeler: Record<string, number>;
  /** Its accounts. */
  hesaplar: OnlineBankAccount[];
}
