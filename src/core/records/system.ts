import type { Key, Row } from '../keys';
import type { Day, DayAndTime, Decimal, Linked, Listed, TrueFalse } from './values';

/** A company with its fiscal periods, and what its user starts with: a row of `sis_firma_donem_listele`. */
export interface Company {
  /** Number of the company. */
  firmakodu: number;
  /** Name of the company. */
  firmaadi: string;
  /** Number of the company that the user opens by default. */
  ontanimlifirmakodu: number;
  /** Fiscal periods. */
  donemler: unknown[];
  /** Authority codes that new records start with. */
  ontanimliyetkikodlari: unknown[];
  /** Key of the company's main currency. */
  anadovizkey: Key;
  /** Name of the company's main currency. */
  anadovizadi: string;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Key;
  /** Branches. */
  subeler: unknown[];
  /** By branch, whether it is active. */
  aktifpasifsubeler: unknown[];
  /** Countries. */
  ulkeler: Key[];
  /** Branch that new records start with. */
  ontanimli__key_sis_sube: Key;
  /** Warehouse that new records start with. */
  ontanimli__key_sis_depo: Key;
  /** Account that new records start with. */
  ontanimli__key_scf_carikart: number;
  /** Cash box that new records start with. */
  ontanimli__key_scf_kasakart: Key;
  /** Salesperson that new records start with. */
  ontanimli__key_scf_satiselemani: Key;
  /** Department that new records start with. */
  ontanimli__key_sis_departman: number;
  /** Waiter that new records start with. */
  ontanimli__key_rst_garson: Key;
  /** Type of operation that new records start with. */
  ontanimli__key_sis_ust_islem_turu: Key;
  /** Code of that type of operation. */
  ontanimli__ustiskodu: string;
  /** Name of that type of operation. */
  ontanimli__ustisaciklama: string;
  /** Vehicle that new records start with. */
  ontanimli__key_scf_sevkaraci: Key;
  /** Station that new records start with. */
  ontanimli__key_ure_is_istasyonu: Key;
  /** Payment terminal that new records start with. */
  ontanimli__key_pos_pos_tanimi: number;
  /** Layout of new e-archive invoices. */
  ontanimli__earsivxsltkey: number;
  /** Layout of new electronic invoices. */
  ontanimli__efaturaxsltkey: number;
  /** Layout of new electronic dispatch notes. */
  ontanimli__eirsaliyexsltkey: number;
  /** Mailboxes from which the company sends electronic invoices. */
  efatura_entegrator_gbpk: Row;
  /** Mailboxes from which the company sends electronic dispatch notes. */
  eirsaliye_entegrator_gbpk: Row;
  /** The dealer that the user works for. */
  tanimli__key_nuv_bayi: number;
}

/** Somebody, or a group, that the user can write to in the chat: a row of `sis_sohbet_listele`. */
export interface Chat {
  _key: Key;
  /** Login name of the person. Groups have none. */
  kullaniciadi?: string;
  /** First and last name of the person. */
  gercekadi?: string;
  /** Address of the picture. */
  aws_url: string;
  /** State. A: active, P: passive. */
  durum?: 'A' | 'P';
  /** How the person is shown. 0: online, 1: invisible, 2: away, 3: busy. */
  chat_durum?: number;
  /** When the last message was sent. */
  lastmessagetime: DayAndTime;
  /** What the person has written about himself, such as "On holiday". Groups have none. */
  customdurum?: string;
  /** What the group is for. */
  aciklama?: string;
  /** Text of the last message, "" if there is none. */
  lastmessage: string;
  /** Login name of who has sent it. */
  lastmessagesender: string;
  /** Number of messages that the user hasn't read. */
  okunmayanmesaj: number;
  /** Name of the group. */
  grupadi?: string;
  /** Only groups have it. G: a group of users, which nobody can leave; O: a private group. */
  turu?: string;
  /** Keys of the group's members. */
  kullanicikeys?: Key[];
  /** Keys of the group's administrators. */
  yoneticiler?: Key[];
  /** Whether only administrators write to the group, in one of several spellings: "E", "t", "true" or "1". */
  readonly?: string;
}

/** A message of the chat, as `sis_chatekran_guncelle` sends it. */
export interface ChatMessageRow {
  _key: Key;
  /** Text, or the name of the file. */
  mesaj?: string;
  /** When it was sent. */
  tarih?: DayAndTime;
  /** Key of the user who has sent it. */
  _key_sis_kullanici_gonderici?: Key;
  /** Login name of who has sent it. Notices of the server have none. */
  gonderici?: string | null;
  /** Whether it is a file. */
  dosya?: TrueFalse;
  /** Size of the file, in kilobytes. */
  dosyaboyutu?: number | string;
  /** Key of the message that it answers, 0 if none. */
  _key_sis_chat_mesaj_yanit?: Key;
  /** Text of that message. */
  cevaplananmesaj?: string;
}

/** An entry in a calendar, as `sis_tumtakvim_girdi_getir` sends it. */
export interface CalendarEntry {
  _key: Key;
  /** Date. */
  tarih: Day;
  /** Beginning, in minutes since midnight. */
  baslangic: number;
  /** How long it takes, in minutes. */
  sure: number;
  /** 1: it has a beginning and an end, 2: all day. */
  mod: number;
  /** Text. */
  metin: string;
  /** Colour. */
  renk: string;
  /** Keys of the users who see it; [] if it is in a calendar. */
  kullanicikeys: Key[];
  /** The calendar that it is in, if any. */
  _key_sis_takvim: Linked;
  /** 0: no reminder, 1: in the app, 2: mail, 3: SMS, 4: push message. */
  hatirlatmatipi1: number;
  /** How long before it the reminder comes. */
  hatirlatmazamani1?: string;
  /** Unit of that time. 0: minutes, 1: hours, 2: days, 3: weeks, 4: months. */
  hatirlatmazamanicinsi1?: number;
  /** The mail address or mobile number that is reminded. */
  hatirlatmaprm1?: string;
}

/** A row of `sis_tumtakvim_girdi_listele`. */
export interface CalendarEntryRow extends Omit<Listed<CalendarEntry>, 'kullanicikeys'> {
  /** `mod` in words: "Normal" or "Tüm Gün" (all day). */
  mod_txt: string;
  /** Code and name of the calendar: "SAT-Satış ekibi". Null for the user's own entries. */
  takvimaciklama: string | null;
  /** Keys of the users who see it, joined by commas; [] if it is in a calendar. */
  kullanicikeys: string | Key[];
}

/** A currency, as `sis_doviz_getir` sends it. */
export interface Currency {
  _key: Key;
  /** Name. */
  adi: string;
  /** Long name. */
  uzunadi: string;
  /** Exchange rate to the main currency. */
  kur: Decimal;
}

/** A row of `sis_doviz_listele`. */
export type CurrencyRow = Listed<Currency>;

/** A currency's exchange rates of a day. */
export interface DayRates {
  /** Key of the currency. */
  _key: Key;
  /** Buying rate. */
  kur1: Decimal;
  /** Selling rate. */
  kur2: Decimal;
  /** Buying rate for banknotes. */
  kur3: Decimal;
  /** Selling rate for banknotes. */
  kur4: Decimal;
}

/** A warehouse, as other records link to it. */
export interface Warehouse {
  _key: Key;
  /** Code of the warehouse. */
  depokodu: string;
  /** Name of the warehouse. */
  depoadi: string;
  /** District that it is in. */
  ilce?: string;
  /** Its branch. */
  _key_sis_sube?: Linked<Branch> | Key;
}

/** A branch, as other records link to it. */
export interface Branch {
  _key: Key;
  /** Code of the branch. */
  subekodu: string;
  /** Name of the branch. */
  subeadi: string;
}

/** A type of operation that groups documents, as `sis_ust_islem_turu_getir` sends it. */
export interface OperationType {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  adi: string;
  /** Description. */
  aciklama: string;
}

/** A row of `sis_ust_islem_turu_listele`. */
export interface OperationTypeRow extends Listed<OperationType> {
  /** Name of its currency. */
  doviz: string;
}

/** A user, as `sis_kullanici_getir` sends it. */
export interface User {
  _key: Key;
  /** Name of the user. */
  kullaniciadi: string;
  /** First and last name of the user. */
  gercekadi: string;
  /** Description. */
  aciklama: string;
  /** Mail address. */
  eposta: string;
  /** Mobile number. */
  ceptel?: string;
  /** State. A: active, P: passive. */
  durum?: 'A' | 'P';
  /** Keys of the user groups that he belongs to, joined by commas. */
  secimgrupyetkikodu?: string;
  /** How he is shown in the chat. 0: online, 1: invisible, 2: away, 3: busy. */
  chat_durum?: number | string;
  /** What he has written about himself in the chat, such as "On holiday". */
  chat_durum_mesaj?: string;
  /** Address of his picture. */
  aws_url?: string;
}

/** A row of `sis_kullanici_listele`. */
export type UserRow = Listed<User>;

/** A code that the company has made up itself to group records, such as accounts or products: a row of `sis_ozelkod_listele`. */
export interface CustomCodeRow {
  _key: Key;
  /** Code. */
  kod: string;
  /** Description. */
  aciklama: string;
  /** What it groups, such as M2: products, CHK2: accounts. */
  turkodu: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** Warehouses that are chosen together: a row of `sis_depo_grubu_listele`. */
export interface WarehouseGroupRow {
  _key: Key;
  /** Name of the group. */
  filtreadi: string;
  /** Description. */
  filtreAciklama: string;
  /** Priority. */
  oncelik: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** An authority code, which says who may see a record: a row of `sis_seviyekodu_listele`. */
export interface AuthorityCodeRow {
  _key: Key;
  /** Code. */
  kod: string;
  /** Description. */
  aciklama: string;
  /** What records it is for, in words. */
  turu_txt: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** When it was added. */
  _cdate: DayAndTime;
}

/** A city: a row of `sis_sehirler_listele`. */
export interface CityRow {
  _key: Key;
  /** Number of the city on number plates, such as "34". Districts are asked for by it. */
  plaka: string;
  /** Name of the city. */
  sehiradi: string;
  /** The country. */
  _key_sis_ulkeler: Key;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Name of the user who added it. */
  kullaniciadi: string;
}

/** A country: a row of `sis_ulkeler_listele`. */
export interface CountryRow {
  _key: Key;
  /** Two letters, such as "TR". */
  isaret: string;
  /** Name. */
  ulkeadi: string;
  /** Name in English. */
  ulkeadi_en: string;
  /** Code for phone calls, such as "90". */
  telefonkodu: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A bank: a row of `sis_banka_listele`. */
export interface BankRow {
  _key: Key;
  /** Code of the bank. */
  bankakodu: string;
  /** Name of the bank. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A tax office: a row of `sis_vergidairesi_listele`. */
export interface TaxOfficeRow {
  _key: Key;
  /** Code by which the tax administration knows it. */
  vdkod: string;
  /** Name. */
  daire: string;
  /** Short code. */
  kod: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A nationality: a row of `sis_uyruk_listele`. */
export interface NationalityRow {
  _key: Key;
  /** Two letters, such as "TR". */
  uyrukkodu: string;
  /** Name. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A department of the company: a row of `sis_departman_listele`. */
export interface DepartmentRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A reason why an electronic invoice has no tax: a row of `sis_istisnakodu_listele`. */
export interface TaxExemptionRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A kind of goods whose tax is computed from another amount than the price: a row of `sis_ozelmatrahkodu_listele`. */
export interface SpecialTaxBaseRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A kind of work for which the buyer pays a part of the tax himself: a row of `sis_tevkifatkodu_listele`. */
export interface WithheldTaxRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  adi: string;
  /** Part of the tax that the buyer pays, such as "0.4". */
  orani: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A company that delivers parcels: a row of `krg_firma_listele`. */
export interface ParcelServiceRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  aciklama: string;
  /** How the recipient pays, in words. */
  koodemeplaniack: string;
  /** Fee for paying at the door. */
  kapidaodemefiyati: Decimal;
  /** Name of its account. */
  unvan: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A parcel that was sent: a row of `krg_gonderifisi_listele`. */
export interface ParcelRow {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** State. H: being packed, G: sent, U: arrived, X: cancelled. */
  durum: 'H' | 'G' | 'U' | 'X';
  /** Kind, in words. */
  turu: string;
  /** Who pays for it, in words. */
  odemesekli: string;
  /** Name of the parcel service. */
  kargofirmasiaciklama: string;
  /** Fee for paying at the door. */
  kapidaodemefiyati: Decimal;
  /** Name of the recipient's account. */
  unvan: string;
}

/** Papers of an import or export: a row of `ith_kart_listele`. */
export interface ImportExportRow {
  _key: Key;
  /** 1: import, 2: export. */
  turu: number;
  /** Code. */
  kodu: string;
  /** Date of the customs declaration. */
  gcgbtarihi: Day;
  /** Name of the account. */
  carihesap_unvan: string;
  /** Description. */
  aciklama: string;
  /** Numbers of its invoices. */
  baglifaturalar: string;
}

/** A year's depreciation of one of the company's assets: a row of `dmr_amortisman_listele`. */
export interface DepreciationRow {
  _key: Key;
  /** Code of the asset. */
  demirbaskodu: string;
  /** Name of the asset. */
  demirbasadi: string;
  /** When it is computed, in words. */
  amortismanzamani: string;
  /** Date. */
  tarih: Day;
  /** How it is computed, in words. */
  yontem: string;
}

/** A request for a service at a certain time: a row of `rez_rezervasyonfisi_listele`. */
export interface ServiceBookingRow {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Account's code. */
  carikodu: string;
  /** Number of people. */
  kisisayisi: number;
  /** Day of the service. */
  tarih: Day;
  /** Day on which it was entered. */
  kayittarihi: Day;
}

/** A file that is attached to a record: a row of `sis_dosya_listele`. */
export interface AttachedFileRow {
  _key: Key;
  /** Name of the file. */
  dosyaadi: string;
  /** Kind of content, such as "image/jpeg". */
  datatipi: string;
  /** Size in kilobytes. */
  dosyaboyutu: Decimal;
  /** Description. */
  aciklama: string;
  /** The record that it is attached to. */
  _key_list: Key;
  /** Name of that record. */
  baglantilistesi: string;
}

/** A file with its content, as sis_dosya_getir sends it. */
export interface AttachedFile extends AttachedFileRow {
  /** Content, in base64. */
  data: string;
}

/** A calendar that several people share: a row of `sis_takvim_listele`. */
export interface CalendarRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  aciklama: string;
  /** B: one user's, G: a group's. */
  turu: 'B' | 'G';
  /** The group. */
  _key_sis_grup: Key;
}

/** A group of users: a row of `sis_kullanici_grup_listele`. */
export interface UserGroupRow {
  _key: Key;
  /** Code of the group. */
  grupadi: string;
  /** Name. */
  aciklama: string;
}

/** Somebody in the company's phone book: a row of `sis_rehber_karti_listele`. */
export interface PhoneBookRow {
  _key: Key;
  /** R: was added to the phone book, Y: belongs to an account. */
  kayitturu: 'R' | 'Y';
  /** First and last name. */
  adsoyad: string;
  /** Description. */
  aciklama: string;
  /** Number of the mobile phone, as it was typed. */
  ceptelno: string;
  /** Number of the phone at work, without spaces. */
  istelnobosluksuz: string;
  /** Mail address. */
  eposta: string;
  /** When it was changed last. */
  _date: Day | DayAndTime;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** A prepared text for mails, as `msj_mailsablonu_getir` sends it. */
export interface MailTemplate {
  _key: Key;
  /** Title. */
  baslik: string;
  /** Whether it is proposed by default. */
  ontanimli: TrueFalse;
  /** Kind of document that it is for, such as "3" for orders. "0": for all. */
  turu: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Text as HTML, filled in for the record that the mail is about. */
  mesaj: string;
}

/** A row of `msj_mailsablonu_listele`. */
export type MailTemplateRow = Omit<MailTemplate, 'mesaj'>;

/** A filter of a report: which of its rows are left out. */
export interface ReportFilter {
  /** Name of the field that is compared. */
  filtreadi: string;
  /**
   * How it is compared. denbuyuk: more than `ilkdeger`; denkucuk: less than `ilkdeger`; aralik: from `ilkdeger` to
   * `sondeger`; serbest: with `serbest`. Null: not filtered.
   */
  filtreturu: 'denbuyuk' | 'denkucuk' | 'aralik' | 'serbest' | null;
  /** First value. */
  ilkdeger: string | null;
  /** Last value. */
  sondeger: string | null;
  /** Free text. */
  serbest: string | null;
}

/** A field by which a report is grouped. */
export interface ReportGrouping {
  /** Name of the field. */
  fieldname: string;
}

/** A field by which a report is sorted. */
export interface ReportSorting {
  /** Name of the field. */
  fieldname: string;
  /** Direction, as the report's template names it. */
  sorttype: string;
}
