import type { Key, Row } from '../keys';
import type { BankAccount } from './bank';
import type {
  AuthorityCodeRow,
  BankRow,
  Branch,
  CityRow,
  CountryRow,
  Currency,
  TaxOfficeRow,
  User,
} from './system';
import type { Day, DayAndTime, Decimal, Linked, Listed, Time, TrueFalse, YesNo } from './values';

/** An item in `m_cariler` of `dag_rota_getir`. */
export interface RouteStop {
  /** Place in the order of visits, from 1. Some servers send a text. */
  sirano: number | string;
  /** Note for the driver. */
  surucunotu: string;
  /** Planned time of the visit. */
  ongorulensaat: Time;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The account's address. */
  _key_scf_carikart_adresleri: Linked<AccountAddress>;
  _key: Key;
  /** The route that the stop is part of. */
  _key_dag_rota: Linked<Route>;
}

/** A day's round of visits to customers, as `dag_rota_getir` sends it. */
export interface Route {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** The user who drives the route. */
  _key_sis_kullanici: Linked<User>;
  /** The vehicle in which he drives it. */
  _key_scf_sevkaraci: Linked;
  /** First day. */
  baslangictarihi: Day;
  /** Last day. */
  bitistarihi: Day;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** The customers whom he visits. */
  m_cariler: RouteStop[];
}

/** A row of `dag_rota_listele`. */
export interface RouteRow extends Listed<Route> {
  /** Name of the user. */
  kullanici: string;
}

/** A visit to a customer, as `dag_rota_ziyaret_getir` sends it. */
export interface Visit {
  _key: Key;
  /** The route that it was part of. 0 for a visit outside the route. */
  _key_dag_rota: Linked<Route>;
  /** The vehicle whose odometer was read, at the start and end of a day. */
  _key_scf_sevkaraci: Linked;
  /** The user who has recorded it. */
  _key_sis_kullanici: Linked<User>;
  /** The visited account. 0 for the start and end of a day. */
  _key_scf_carikart: Linked<Account>;
  /** The account's address. */
  _key_scf_carikart_adresleri: Linked<AccountAddress>;
  /** What was done. 7: day started, 8: visit started, 10: visit ended, 11: day ended. During a visit 0: invoice, 1: dispatch note, 2: order, 3: cash slip, 4: task, 5: meeting note, 6: service form, 12: offer, 13: cheque slip. */
  islemturu: string;
  /** What was done, in words. */
  islemturuack: string;
  /** The record that was made during the visit, such as an order. 0 for starts and ends. */
  _key_islem: Linked;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Reading of the car's odometer. */
  arackm: number;
  /** What the user has written about the visit or day. */
  note: string;
  /** Latitude of the device at that moment, 0 if it was unknown. */
  latitude: number;
  /** Longitude of the device at that moment, 0 if it was unknown. */
  longitude: number;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `dag_rota_ziyaret_listele`. */
export interface VisitRow extends Listed<Visit> {
  /** Account's code. */
  carikartkodu: string;
  /** Account's name. */
  cariunvan: string;
  /** The same as `cariunvan`. */
  unvan: string;
  /** Number of the record that was made. */
  islemfisno: string;
  /** Name of the user. */
  kullanici: string;
  /** Name of the route. */
  rota: string;
}

/** An item in `m_kalemler` of `scf_carihesap_fisi_getir`. */
export interface AccountSlipLine {
  /** Debts or payments with which the line is matched. Then the slip can't be changed. */
  m_borcalacakesleme_baglantilari: Row[];
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** Debit amount in the main currency. */
  yerelborc: Decimal;
  /** Credit amount in the main currency. */
  yerelalacak: Decimal;
  /** Due date. */
  vade: Day;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** Description. */
  aciklama: string;
  _key: Key;
  /** The bank account that a card payment goes to. */
  _key_bcs_bankahesabi?: Linked<BankAccount>;
  /** The bank's payment plan for a card. */
  _key_scf_banka_odeme_plani?: Linked;
  /** The company's own code for it. */
  _key_sis_ozelkod?: Linked;
  /** The currency for reports. */
  _key_sis_doviz_raporlama?: Linked<Currency>;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru?: Decimal;
  /** Debit from a difference of exchange rates. */
  kurfarkiborc?: Decimal;
  /** Credit from a difference of exchange rates. */
  kurfarkialacak?: Decimal;
}

/** A slip that books amounts on accounts, as `scf_carihesap_fisi_getir` sends it. */
export interface AccountSlip {
  _key: Key;
  /** Kind. NT: cash in, NÖ: cash out, BD: debit note, AD: credit note, VF: transfer, ÖF: other, AF: opening balance, KK: credit card, KI: refund to a credit card, SK: the company's credit card, KF: exchange difference. */
  turu: 'NT' | 'NÖ' | 'BD' | 'AD' | 'VF' | 'ÖF' | 'AF' | 'KK' | 'KI' | 'SK' | 'KF';
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Description. */
  aciklama: string;
  /** Lines. */
  m_kalemler: AccountSlipLine[];
}

/** A row of `scf_carihesap_fisi_listele`. */
export interface AccountSlipRow extends Listed<AccountSlip> {
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** Kind, in words. */
  turuack: string;
  /** Name of the branch. */
  sube: string;
}

/** An account's address, as `scf_carikart_adresleri_getir` sends it. */
export interface AccountAddress {
  /** Name of the address. */
  adresadi: string;
  /** "1" for the main address, else "0". */
  anaadres: string;
  /** First line of the address. */
  adres1: string;
  /** Second line of the address. */
  adres2: string;
  /** District. */
  ilce: string;
  /** The city. */
  _key_sis_sehirler: Linked<CityRow>;
  /** The country. */
  _key_sis_ulkeler: Linked<CountryRow>;
  /** The region by which routes are planned. */
  _key_dag_bolge: Linked<RegionRow>;
  /** Postcode. */
  postakodu: string;
  /** 1st phone. */
  telefon1: string;
  /** 2nd phone. */
  telefon2: string;
  /** Mobile phone. */
  ceptel: string;
  /** Fax. */
  fax: string;
  /** Latitude. */
  koordinat_latitude: Decimal;
  /** Longitude. */
  koordinat_longitude: Decimal;
  _key: Key;
}

/** A row of `scf_carikart_adresleri_listele`. */
export interface AccountAddressRow extends Listed<AccountAddress> {
  /** The account. */
  _key_scf_carikart: Key;
  /** Account's name. */
  carikartunvani: string;
  /** Balance. */
  bakiye: Decimal;
  /** Account's code. */
  carikartkodu: string;
  /** Account's name. */
  cariunvan: string;
  /** The same as `cariunvan`. */
  unvan: string;
}

/** A booking on an account: a row of `scf_carikart_hareket_listele`. */
export interface AccountMovement {
  /** Code of the kind of slip or document. */
  turu: string;
  /** Kind of slip or document, in words. */
  turuack: string;
  /** Date. */
  tarih: Day;
  /** Number of the slip or document. */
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
  /** Balance after the booking. */
  bakiye: Decimal;
  /** "(B)" if the balance is a debit, "(A)" for a credit. */
  ba: string;
  /** Account's code. */
  carikartkodu: string;
  /** The same as `carikartkodu`. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** The same as `cariunvan`. */
  unvan: string;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source?: Key;
}

/** An item in `m_adresler` of `scf_carikart_getir`. */
export interface AccountCardAddress {
  /** Name of whoever gets the goods or invoices there, if it isn't the account itself. */
  unvan?: string;
  /** His identity number. */
  tckimlikno?: string;
  /** His tax number. */
  verginumarasi?: string;
  /** His tax office. */
  _key_sis_vergidairesi?: Linked<TaxOfficeRow>;
  /** Whether he is a foreigner. */
  yabanciuyrukl?: YesNo;
  /** Number of his country. */
  ulkeno?: string;
  /** Name of the address. */
  adresadi: string;
  /** "1" for the main address, which is the first, else "0". */
  anaadres: string;
  /** Kind of address. F: invoice, S: delivery, D: other. */
  adrestipi: 'F' | 'S' | 'D';
  /** First line of the address. */
  adres1: string;
  /** Second line of the address. */
  adres2: string;
  /** District. */
  ilce: string;
  /** The city. */
  _key_sis_sehirler: Linked<CityRow>;
  /** The country. */
  _key_sis_ulkeler: Linked<CountryRow>;
  /** The region by which routes are planned. */
  _key_dag_bolge: Linked<RegionRow>;
  /** Postcode. */
  postakodu: string;
  /** 1st phone. */
  telefon1: string;
  /** 2nd phone. */
  telefon2: string;
  /** Mobile phone. */
  ceptel: string;
  /** Fax. */
  fax: string;
  /** Latitude. */
  koordinat_latitude: Decimal;
  /** Longitude. */
  koordinat_longitude: Decimal;
  _key: Key;
}

/** An item in `m_yetkililer` of `scf_carikart_getir`. */
export interface AccountContactPerson {
  /** First and last name, as the form shows and sends it. The server keeps it in `_key_sis_rehber_karti`. */
  m_adsoyad?: string;
  /** What the person does there, kept in the same place. */
  m_gorev?: string;
  /** Mobile phone, kept in the same place. */
  m_ceptelno?: string;
  /** Mail address, kept in the same place. */
  m_eposta?: string;
  /** The person's card in the address book, with name, phone and mail address. */
  _key_sis_rehber_karti: Linked<Contact>;
  /** Code. */
  kodu: string;
  /** Note. */
  note: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  _key: Key;
}

/** An item in `m_bankahesaplari` of `scf_carikart_getir`. */
export interface AccountCardBankAccount {
  /** The bank. */
  _key_sis_banka: Linked<BankRow>;
  /** Name of the branch. */
  subeadi: string;
  /** Number of the account. */
  hesapno: string;
  /** IBAN. */
  iban: string;
  _key: Key;
}

/** An account: a customer, a supplier or both, as `scf_carikart_getir` sends it. */
export interface Account {
  _key: Key;
  /** Account's code. */
  carikartkodu: string;
  /** Short description. */
  kisaaciklama: string;
  /** Identity number. */
  tckimlikno: string;
  /** Tax number. */
  verginumarasi: string;
  /** Tax office. */
  _key_sis_vergidairesi: Linked<TaxOfficeRow>;
  /** The branch that the account belongs to. 0: all branches. */
  _key_sis_sube: Linked<Branch>;
  /** The group of companies that the account belongs to. */
  _key_scf_cari_grupsirket: Linked<CompanyGroupRow>;
  /** Authority code: who may see it. */
  _key_sis_seviyekodu: Linked<AuthorityCodeRow>;
  /** The currency in which the account is kept. */
  _key_sis_doviz: Linked<Currency>;
  /** "E" for a prospect, who isn't a customer yet. */
  potansiyel: YesNo;
  /** What happens if the account's debts are overdue. H: nothing, U: a warning, E: refused. */
  vadekontrolu: 'H' | 'U' | 'E';
  /** Credit limit: how much the account may owe. */
  risklimiti: Decimal;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Addresses. */
  m_adresler: AccountCardAddress[];
  /** Contact persons. */
  m_yetkililer: AccountContactPerson[];
  /** Bank accounts. */
  m_bankahesaplari: AccountCardBankAccount[];
  /** Name of the company or person. */
  unvan: string;
  /** Person or organisation. SHS: person, KRLS: organisation. */
  carikayitturu: 'SHS' | 'KRLS';
  /** The salesperson who looks after the account. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** Note that some companies show to whoever enters a slip for the account. */
  note?: string;
  /** Description. A slip can take it over. */
  aciklama?: string;
}

/** A row of `scf_carikart_listele`. */
export interface AccountRow extends Listed<Account> {
  /** Name of the contact person. */
  ilgili: string;
  /** Balance. */
  bakiye: Decimal;
  /** "(B)" if the balance is a debit, "(A)" for a credit. */
  ba: string;
  /** District. */
  ilce: string;
  /** Mobile phone. */
  ceptel: string;
  /** 1st phone. */
  telefon1: string;
  /** City. */
  sehir: string;
  /** Debit from invoices; amounts in other currencies can follow after a comma. */
  borc_fatura_bilgi: string;
  /** Credit from invoices; amounts in other currencies can follow after a comma. */
  alacak_fatura_bilgi: string;
  /** Debit from account slips; amounts in other currencies can follow after a comma. */
  borc_carifis_bilgi: string;
  /** Credit from account slips; amounts in other currencies can follow after a comma. */
  alacak_carifis_bilgi: string;
  /** Debit from cash slips; amounts in other currencies can follow after a comma. */
  borc_kasaislem_bilgi: string;
  /** Credit from cash slips; amounts in other currencies can follow after a comma. */
  alacak_kasaislem_bilgi: string;
  /** Debit from cheque slips; amounts in other currencies can follow after a comma. */
  borc_cs_bilgi: string;
  /** Credit from cheque slips; amounts in other currencies can follow after a comma. */
  alacak_cs_bilgi: string;
  /** Debit from bank slips; amounts in other currencies can follow after a comma. */
  borc_bankafisi_bilgi: string;
  /** Credit from bank slips; amounts in other currencies can follow after a comma. */
  alacak_bankafisi_bilgi: string;
  /** Debit of service forms that aren't invoiced. */
  borcservisformu: Decimal;
  /** Debit of dispatch notes that aren't invoiced. */
  borc_irsaliye_bilgi: Decimal;
  /** Credit of dispatch notes that aren't invoiced. */
  alacak_irsaliye_bilgi: Decimal;
  /** Amounts of orders that aren't delivered: of customers and suppliers, after a comma. */
  teslimolmamissiparis_bilgi: string;
  /** Name of the branch. */
  subeadi: string;
}

/** A company that issues meal cards. */
interface MealCardCompany {
  _key: Key;
  /** Name. */
  aciklama: string;
}

/** An instalment: an item in `m_kalemler` of `scf_odeme_plani_getir`. */
export interface PaymentPlanLine {
  /** How the instalment is paid. N: cash, K: card, G: meal card, A: later, on the customer's account. There are more. */
  odemetipi: string;
  /** Part of the amount, in percent. */
  yuzde: Decimal;
  /** Days until it is due. */
  gun: number;
  /** The company whose meal card is taken, if `odemetipi` is G. */
  _key_scf_yemekceki_tanimi: Linked<MealCardCompany>;
  _key: Key;
}

/** When and how an invoice is paid, as `scf_odeme_plani_getir` sends it. */
export interface PaymentPlan {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** How the first instalment is paid, as `odemetipi` in its lines. */
  ilksatirodemetipi: string;
  /** Whether the plan is offered in the mobile app. */
  elt: TrueFalse;
  /** The same as `elt`: "Evet" (yes) or "Hayır" (no). */
  elt_txt: string;
  /** Names of the price groups that it belongs to. */
  fiyatgrupaciklamalari: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Instalments. */
  m_kalemler: PaymentPlanLine[];
}

/** A row of `scf_odeme_plani_listele`. */
export interface PaymentPlanRow extends Listed<PaymentPlan> {
  /** Name of the currency. */
  doviz: string;
}

/** How a bank lets customers pay by card, such as in three instalments: a row of `scf_banka_odeme_plani_listele`. */
export interface BankPaymentPlanRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
}

/** A salesperson, as `scf_satiselemani_getir` sends it. */
export interface Salesperson {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** First and last name. */
  adsoyad: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
}

/** A row of `scf_satiselemani_listele`. */
export type SalespersonRow = Listed<Salesperson>;

/** Somebody's card in the address book, as `sis_rehber_karti_getir` sends it. */
export interface Contact {
  _key: Key;
  /** Description. */
  aciklama: string;
  /** First and last name. */
  adsoyad: string;
  /** Mobile phone. */
  ceptelno: string;
  /** Mail address. */
  eposta: string;
}

/** A row of `sis_rehber_karti_listele`. */
export type ContactRow = Listed<Contact>;

/** Somebody to talk to at an account: a row of `scf_carikart_yetkili_listele`. */
export interface AccountContactRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** First and last name. */
  adsoyad: string;
  /** What the person does there, such as "Muhasebe" (accounting). */
  gorev: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** The account. */
  _key_scf_carikart: Key;
}

/** A group of companies that belong together, each with an account of its own: a row of `scf_cari_grupsirket_listele`. */
export interface CompanyGroupRow {
  _key: Key;
  /** Code of the group. */
  grupsirketkodu: string;
  /** Name of the group. */
  grupsirketadi: string;
  /** Description. */
  grupsirketaciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Balance of all accounts of the group. */
  bakiye: Decimal;
  /** "(B)" if the balance is a debit, "(A)" for a credit. */
  ba: string;
}

/** A region by which routes are planned: a row of `dag_bolge_listele`. */
export interface RegionRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name of the region. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** When it was added. */
  _cdate: DayAndTime;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** An account's sums as the server computes them now, as scf_carikart_hesapdurumu_getir sends them. */
export interface AccountStatus {
  /** Key of the account. */
  _key: Key;
  /** The branch. */
  _key_sis_sube: Key;
  /** Day of the last booking. */
  sonhareket: Day;
  /** All debits. */
  toplamborc: Decimal;
  /** All credits. */
  toplamalacak: Decimal;
  /** Balance. */
  bakiye: Decimal;
  /** "(B)" if the balance is a debit, "(A)" for a credit. */
  ba: string;
  /** Balance of dispatch notes that aren't invoiced. */
  irsaliyebakiye: Decimal;
  /** Balance of orders that aren't delivered. */
  siparisbakiye: Decimal;
  /** Credit limit. */
  risklimiti: Decimal;
  /** What is left of the credit limit. */
  kalanlimit: Decimal;
}

/** What an account owes today, as scf_cari_vade_bakiye_listele sends it. */
export interface OverdueBalance {
  /** Amount whose due date has passed, in the main currency. */
  vadesigecentutar: Decimal;
  /** Balance. */
  bakiye: Decimal;
}

/** What the registry of taxpayers knows about a number. All fields are missing if it knows nobody. */
export interface Taxpayer {
  /** Whether the number was found. */
  success: boolean;
  /** "Terk" if he has given up business, "Faal" if not. */
  FaalTerkBilgisi?: string;
  /** Name of a company, or first and last name of a person. */
  Unvan?: string;
  /** First name of a person. */
  Adi?: string;
  /** Last name of a person. */
  Soyadi?: string;
  /** First name of his father. */
  BabaAdi?: string;
  /** Quarter of the town. */
  MahalleSemt?: string;
  /** Street. */
  CaddeSokak?: string;
  /** Number of the house. */
  KapiNO?: string;
  /** Number of the flat. */
  DaireNO?: string;
  /** District. */
  IlceAdi?: string;
  /** The city. */
  _key_sis_sehir?: Key;
  /** Name of the city. */
  SehirAdi?: string;
  /** The tax office. */
  _key_sis_vergidairesi?: Key;
  /** Name of the tax office. */
  VergiDairesi?: string;
}
