import type { Key, Row } from '../keys';
import type { Account, Salesperson } from './accounts';
import type { BankAccount } from './bank';
import type { Invoice } from './documents';
import type { Reservation } from './hotel';
import type { ServiceItem } from './stock';
import type { Branch, Currency } from './system';
import type { Day, Decimal, Linked, Listed, Time, TrueFalse, YesNo } from './values';

/** An exchange of one currency for another, as `scf_doviz_islem_getir` sends it. */
export interface CurrencyExchange {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Date. */
  tarih: Day;
  /** The date once more. Lists show this one. */
  _date: Day;
  /** Time. */
  saat: Time;
  /** Description. */
  aciklama: string;
  /** The cash box that both amounts go through. */
  _key_scf_kasa: Linked<CashBox>;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The currency that is received. */
  _key_sis_doviz: Linked<Currency>;
  /** Amount that is received. */
  tutari: Decimal;
  /** Exchange rate of the received currency to the main one. */
  dovizkuru: Decimal;
  /** The currency that is given. */
  _key_sis_doviz2: Linked<Currency>;
  /** Amount that is given. */
  tutari2: Decimal;
  /** Exchange rate of the given currency to the main one. */
  dovizkuru2: Decimal;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Linked<Currency>;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
}

/** A row of `scf_doviz_islem_listele`. */
export interface CurrencyExchangeRow extends Listed<CurrencyExchange> {
  /** Name of the currency that is received. */
  doviz: string;
  /** Name of the currency that is received. */
  dovizturu: string;
  /** Name of the currency that is given. */
  dovizturu2: string;
  /** Name of the cash box. */
  kasaadi: string;
}

/** An invoice, or a payment for it: a row of `scf_fatura_odeme_listele`. */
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
  /** Debit amount in the main currency. */
  borc: Decimal;
  /** Credit amount in the main currency. */
  alacak: Decimal;
  /** Debit amount in its own currency. */
  dovizborc?: Decimal;
  /** Credit amount in its own currency. */
  dovizalacak?: Decimal;
  /** The currency. */
  _key_sis_doviz: Key;
  /** Due date. */
  vade: Day;
  /** What the row is. FATURA: the invoice; KASAISLEM: cash; BANKA: a bank slip; CEK-SENET: cheques; CARIFIS: an account slip. */
  tip: string;
  /** Kind of slip or payment, in words. */
  fisturu: string;
  /** The invoice that the row was saved with. 0 for a payment with a slip of its own, such as a later bank transfer. */
  _key_scf_fatura?: Key;
  /** The payment plan by which an invoice was paid when it was saved. 0 for cash without a plan. */
  _key_scf_odeme_plani?: Key;
  /** Amount that is still to be paid. */
  kalantutar: Decimal;
  /** Name of the currency. */
  doviz: string;
  /** Name. */
  unvan: string;
}

/** Money that goes in or out of a cash box, as `scf_kasaislemleri_getir` sends it. */
export interface CashSlip {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Kind. TAH: collection from an account, ODM: payment to an account, YAT: paid into the bank, CEK: drawn from the bank, ACBO and ACAL: opening balance, VRBO and VRAL: transfer, KFBO and KFAL: exchange difference, HZMT: expense, OTAH: payment for a hotel stay, OODM: refund for a hotel stay. Of two, the first is a debit and the second a credit. */
  turu:
    | 'TAH'
    | 'ODM'
    | 'YAT'
    | 'CEK'
    | 'ACBO'
    | 'ACAL'
    | 'VRBO'
    | 'VRAL'
    | 'KFBO'
    | 'KFAL'
    | 'HZMT'
    | 'OTAH'
    | 'OODM';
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
  /** The service that an expense is for. */
  _key_scf_hizmetkart?: Linked<ServiceItem>;
  /** The salesperson. */
  _key_scf_satiselemani?: Linked<Salesperson>;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Linked<Currency>;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
  /** Debit: what comes into the cash box. */
  borc: Decimal;
  /** Credit: what goes out of the cash box. */
  alacak: Decimal;
  /** The currency of the account or bank account that the money comes from or goes to. */
  _key_sis_doviz_cari?: Linked<Currency>;
  /** The debit in the currency of the account or bank account. */
  borc_cari?: Decimal;
  /** The credit in the currency of the account or bank account. */
  alacak_cari?: Decimal;
  /** Description. */
  aciklama: string;
  /** The invoice that was paid in cash. */
  _key_scf_fatura: Linked<Invoice>;
  /** Net amount of an expense. */
  matrah?: Decimal;
  /** VAT rate, in percent. */
  kdvoran?: Decimal;
  /** Amount of VAT, without the part that is withheld. */
  kdvtutari?: Decimal;
  /** Whether VAT is charged on the special tax. */
  kdvdurum?: YesNo;
  /** Which part of the VAT the company withholds, such as "5/10". */
  tevkifatorani?: string;
  /** Withheld VAT. */
  tevkifattutari?: Decimal;
  /** Rate of the income tax that the company withholds, in percent. */
  stopajorani?: Decimal;
  /** Withheld income tax. */
  stopajtutari?: Decimal;
  /** Special tax, such as that on phone calls. */
  ovtutari?: Decimal;
  /** The hotel stay that is paid. */
  _key_ote_rezervasyonkarti?: Linked<Reservation>;
  /** Who pays for the stay. E: the guest, A: the agency that has booked for him. */
  odemeturu?: 'E' | 'A';
  /** Key of the guest who pays; 0 for none in particular. */
  islemyapan?: Key;
  /** Type of operation, which decides on who may see the slip. */
  _key_sis_ust_islem_turu?: Linked;
  /** Authority code: who may see it. */
  _key_sis_seviyekodu?: Linked;
  /** Accounting vouchers in which the slip is booked. */
  m_muhasebefisi_baglantilari: Row[];
  /** Debts that the slip is matched with. */
  m_borcalacakesleme_baglantilari: Row[];
  /** Instalments of payment plans that the slip pays. */
  m_odemeislemleri_baglantilari: Row[];
  /** Restaurant bills that the slip pays. */
  m_restoranodeme_baglantilari: Row[];
}

/** A cash slip, an exchange or an invoice that was paid in cash: a row of `scf_kasaislemleri_listele`. */
export interface CashSlipRow extends Omit<Listed<CashSlip>, 'turu'> {
  /** Kind, as in `CashSlip`; for an invoice the kind of invoice, such as "3". */
  turu: string;
  /** The slip with many movements that this one was entered with. */
  _key_scf_kasaislemleri_toplu: Key;
  /** Whether it is locked. */
  kilitli: TrueFalse;
  /** Debit amount in its own currency. */
  dovizborc: Decimal;
  /** Credit amount in its own currency. */
  dovizalacak: Decimal;
  /** Name of the cash box. */
  kasaadi: string;
  /** Name of the account, cash box or bank account on the other side. */
  kasacaribanka: string;
  /** "D": one of the two movements of a currency exchange. Else "". */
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

/** A slip with many cash movements: a row of `scf_kasaislemleri_toplu_listele`. */
export interface BulkCashSlipRow {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** Code of the cash box. */
  kasakodu: string;
  /** Name of the cash box. */
  kasaadi: string;
  /** Total of the debits: what came into the cash box. */
  borc: Decimal;
  /** Total of the credits: what went out of the cash box. */
  alacak: Decimal;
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
  /** Balance after the movement. */
  bakiye: Decimal;
  /** "(B)" if the balance is a debit, "(A)" for a credit. */
  ba: string;
  /** Balance after the movement, in the main currency. */
  kbakiye_yerel: Decimal;
  /** Number of the invoice. */
  faturano: string;
  /** Description of the slip. */
  fisaciklamasi: string;
  /** Code of the account, cash box or bank account on the other side. */
  kasacaribankakodu: string;
  /** Name of the account, cash box or bank account on the other side. */
  kasacaribanka: string;
  /** "D": one of the two movements of a currency exchange. Else "". */
  bilgi: string;
  /** What the row is. KASAISLEM: a cash slip, an exchange or an invoice that was paid in cash. */
  tip: string;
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
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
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
  /** Whether it is paid, in words. */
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

/** A slip that created many instalments at once, as `scf_toplu_taksit_getir` sends it. */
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
  /** Date when it was changed last. */
  _date: Day;
}

/** A row of `scf_toplu_taksit_listele`. */
export interface InstalmentPlanRow extends Listed<InstalmentPlan> {
  /** Name of the branch. */
  subeadi: string;
}
