import type { Key } from '../keys';
import type { Account, Salesperson } from './accounts';
import type { BankAccount } from './bank';
import type { Invoice } from './documents';
import type { ServiceItem } from './stock';
import type { Branch, Currency } from './system';
import type { Day, Decimal, Linked, Listed, Time } from './values';

/** An exchange of one currency for another, as `scf_doviz_islem_getir` sends it. */
export interface CurrencyExchange {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Date. */
  tarih: Day;
  /** When it was changed last. */
  _date: Day;
  /** Time. */
  saat: Time;
  /** Description. */
  aciklama: string;
  /** The cash box. */
  _key_scf_kasa: Linked<CashBox>;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Amount. */
  tutari: Decimal;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The currency that is given. */
  _key_sis_doviz2: Linked<Currency>;
  /** Amount that is given. */
  tutari2: Decimal;
  /** Exchange rate of the currency that is given. */
  dovizkuru2: Decimal;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Linked<Currency>;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
}

/** A row of `scf_doviz_islem_listele`. */
export interface CurrencyExchangeRow extends Listed<CurrencyExchange> {
  /** Name of the currency. */
  doviz: string;
  /** Name of the currency. */
  dovizturu: string;
  /** Name of the currency that is given. */
  dovizturu2: string;
  /** Name of the cash box. */
  kasaadi: string;
}

/** An invoice that waits for its payment: a row of `scf_fatura_odeme_listele`. */
export interface InvoicePayment {
  /** Date. */
  tarih: Day;
  /** Number. */
  fisno: string;
  /** The account. */
  _key_scf_carikart: Key;
  _key: Key;
  /** Description. */
  aciklama: string;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** The currency. */
  _key_sis_doviz: Key;
  /** Due date. */
  vade: Day;
  /** Kind of record. */
  tip: string;
  /** Kind of slip, in words. */
  fisturu: string;
  /** Amount that is still to be paid. */
  kalantutar: Decimal;
  /** Name of the currency. */
  doviz: string;
  /** Name. */
  unvan: string;
}

/** A cash slip, as `scf_kasaislemleri_getir` sends it. */
export interface CashSlip {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Kind. */
  turu: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** The cash box. */
  _key_scf_kasa: Linked<CashBox>;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The bank account. */
  _key_bcs_bankahesabi?: Linked<BankAccount>;
  /** The service that is sold or bought. */
  _key_scf_hizmetkart?: Linked<ServiceItem>;
  /** The salesperson. */
  _key_scf_satiselemani?: Linked<Salesperson>;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Linked<Currency>;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** The account's currency. */
  _key_sis_doviz_cari?: Linked<Currency>;
  /** Debit amount in the account's currency. */
  borc_cari?: Decimal;
  /** Credit amount in the account's currency. */
  alacak_cari?: Decimal;
  /** Description. */
  aciklama: string;
  /** The invoice. */
  _key_scf_fatura: Linked<Invoice>;
  /** Amount that is taxed. */
  matrah?: Decimal;
  /** VAT rate, in percent. */
  kdvoran?: Decimal;
  /** Amount of VAT. */
  kdvtutari?: Decimal;
}

/** A row of `scf_kasaislemleri_listele`. */
export interface CashSlipRow extends Listed<CashSlip> {
  /** Debit amount in its own currency. */
  dovizborc: Decimal;
  /** Credit amount in its own currency. */
  dovizalacak: Decimal;
  /** Name of the cash box. */
  kasaadi: string;
  /** Name of the account, cash box or bank account on the other side. */
  kasacaribanka: string;
  /** Note. */
  bilgi: string;
  /** Name of the branch. */
  sube: string;
  /** Name of the currency. */
  doviz: string;
  /** Name of the currency. */
  dovizadi: string;
  /** Code of the cash box. */
  kasakodu: string;
}

/** A movement in a cash box: a row of `scf_kasakart_hareket_listele`. */
export interface CashBoxMovement {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Kind. */
  turu: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** The branch. */
  _key_sis_sube: Key;
  /** Description. */
  aciklama: string;
  /** Debit amount in its own currency. */
  dovizborc: Decimal;
  /** Credit amount in its own currency. */
  dovizalacak: Decimal;
  /** Name of the cash box. */
  kasa?: string;
  /** Balance. */
  bakiye: Decimal;
  /** "(B)" if the balance is a debit, "(A)" for a credit. */
  ba: string;
  /** Balance in the main currency. */
  kbakiye_yerel: Decimal;
  /** Number of the invoice. */
  faturano: string;
  /** Description of the slip. */
  fisaciklamasi: string;
  /** Code of the account, cash box or bank account on the other side. */
  kasacaribankakodu: string;
  /** Name of the account, cash box or bank account on the other side. */
  kasacaribanka: string;
  /** Note. */
  bilgi: string;
  /** Name of the branch. */
  sube: string;
  /** Name of the currency. */
  doviz: string;
}

/** A cash box, as `scf_kasakart_getir` sends it. */
export interface CashBox {
  _key: Key;
  /** Code of the cash box. */
  kasakartkodu: string;
  /** Name. */
  adi: string;
  /** Description. */
  aciklama: string;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
}

/** A row of `scf_kasakart_listele`. */
export interface CashBoxRow extends Listed<CashBox> {
  /** Balance. */
  bakiye: Decimal;
  /** "(B)" if the balance is a debit, "(A)" for a credit. */
  ba: string;
  /** Debit amount in the main currency. */
  yerelborc: Decimal;
  /** Credit amount in the main currency. */
  yerelalacak: Decimal;
  /** Name of the company. */
  firmaadi: string;
  /** Name of the branch. */
  sube: string;
  /** Name of the currency. */
  doviz: string;
}

/** An instalment, as `scf_taksit_getir` sends it. */
export interface Instalment {
  _key: Key;
  /** State. */
  durum: string;
  /** Number. */
  numarasi: string;
  /** Due date. */
  vade: Day;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** Amount. */
  tutar: Decimal;
  /** Kind. */
  turu: string;
}

/** A row of `scf_taksit_listele`. */
export interface InstalmentRow extends Listed<Instalment> {
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
}

/** A debt that is paid in instalments, as `scf_toplu_taksit_getir` sends it. */
export interface InstalmentPlan {
  _key: Key;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** Amount. */
  tutar: Decimal;
  /** Kind. */
  turu: string;
  /** Amount in the main currency. */
  yereltutar: Decimal;
  /** When it was changed last. */
  _date: Day;
}

/** A row of `scf_toplu_taksit_listele`. */
export interface InstalmentPlanRow extends Listed<InstalmentPlan> {
  /** Name of the branch. */
  subeadi: string;
}
