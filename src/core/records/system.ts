import type { Key, Row } from '../keys';
import type { Day, DayAndTime, Decimal, Linked, Listed } from './values';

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

/** A conversation in the chat: a row of `sis_sohbet_listele`. */
export interface Chat {
  _key: Key;
  /** Name of the user. */
  kullaniciadi?: string;
  /** First and last name of the user. */
  gercekadi?: string;
  /** Address of the picture. */
  aws_url: string;
  /** State. A: active, P: passive. */
  durum?: 'A' | 'P';
  /** State of the conversation. */
  chat_durum?: number;
  /** When the last message was sent. */
  lastmessagetime: DayAndTime;
  /** Name of the group. */
  grupadi?: string;
  /** Kind. */
  turu?: string;
  /** Keys of the users. */
  kullanicikeys?: Key[];
  /** Keys of the administrators. */
  yoneticiler?: Key[];
  /** Whether only administrators write. */
  readonly?: string;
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
  /** Whether the entry repeats. */
  mod: number;
  /** Text. */
  metin: string;
  /** Colour. */
  renk: string;
  /** Keys of the users. */
  kullanicikeys: Key[];
  /** The calendar. */
  _key_sis_takvim: Linked;
  /** Kind of reminder. */
  hatirlatmatipi1: number;
  /** How long before it the reminder comes. */
  hatirlatmazamani1?: string;
  /** Unit of that time. */
  hatirlatmazamanicinsi1?: number;
  /** Parameter of the reminder. */
  hatirlatmaprm1?: string;
}

/** A row of `sis_tumtakvim_girdi_listele`. */
export interface CalendarEntryRow extends Omit<Listed<CalendarEntry>, 'kullanicikeys'> {
  /** Whether the entry repeats, in words. */
  mod_txt: string;
  /** Name of the calendar. */
  takvimaciklama: string | null;
  /** Keys of the users. */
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

/** A warehouse, as other records link to it. */
export interface Warehouse {
  _key: Key;
  /** depokodu. */
  depokodu: string;
  /** Name of the warehouse. */
  depoadi: string;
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
export type OperationTypeRow = Listed<OperationType>;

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
}

/** A row of `sis_kullanici_listele`. */
export type UserRow = Listed<User>;
