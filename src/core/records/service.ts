import type { Key, Row } from '../keys';
import type { Account } from './accounts';
import type { Product } from './stock';
import type { Branch, Currency, OperationType, User, Warehouse } from './system';
import type { Day, DayAndTime, Decimal, Linked, Listed, Time, TrueFalse } from './values';

/** An item in `m_sorunlar` of `shy_servisformu_getir`. */
export interface ServiceFormProblem {
  /** The user. */
  _key_sis_kullanici: Linked<User>;
  /** How the problem was solved. */
  _key_shy_soruncozumturu: Linked;
  /** Description. */
  aciklama: string;
  _key: Key;
}

/** An item in `m_malzemehizmet` of `shy_servisformu_getir`. */
export interface ServiceFormLine {
  _key: Key;
  /** Kind of line: product, service …. */
  kalemturu: string;
  /** The product or service. */
  _key_kalemturu: Linked;
  /** The line's unit. */
  _key_scf_kalem_birimleri: Linked;
  /** Quantity. */
  miktar: Decimal;
  /** Price of a unit. */
  birimfiyati: Decimal;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** Keys of the serials. */
  serikeys: unknown[];
  /** Numbers of the serials. */
  serikeysnumaralar: string;
  /** Description. */
  aciklama: string;
  /** Quantities by variant. */
  m_varyantlar: Row[];
  /** Amount. */
  tutari: Decimal;
  /** Quantity in the main unit. */
  anamiktar: Decimal;
}

/** An item in `m_yapilanislemler` of `shy_servisformu_getir`. */
export interface ServiceFormWork {
  /** The user. */
  _key_sis_kullanici: Linked<User>;
  /** How the problem was solved. */
  _key_shy_soruncozumturu: Linked;
  /** Description. */
  aciklama: string;
  /** Time spent, in the unit of `harcananzamanturu`. */
  harcananzaman: Decimal;
  /** Unit of the time spent. D: minutes, S: hours. */
  harcananzamanturu: 'D' | 'S';
  _key: Key;
}

/** A service form: the repair of a device, as `shy_servisformu_getir` sends it. */
export interface ServiceForm {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Day on which the device came in. */
  giristarihi: Day;
  /** Time at which the device came in. */
  girissaati: Time;
  /** Last day. */
  bitistarihi: Day;
  /** State. A: open, R: reserved, K: closed, İ: cancelled. */
  durum: 'A' | 'R' | 'K' | 'İ';
  /** Priority. 1: normal, 2: urgent, 0: low. */
  oncelik: '1' | '2' | '0';
  /** Whether it is locked. */
  kilitli: string;
  /** Whether the warranty pays for it. */
  garantikapsaminda: TrueFalse;
  /** Type of the form. */
  _key_shy_servisformu_tipi: Linked;
  /** Its present step. */
  _key_shy_servisformu_tipi_sureci: Linked;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** First line of the address. */
  adres1: Key;
  /** Second line of the address. */
  adres2: string;
  /** Third line of the address. */
  adres3: string;
  /** District. */
  ilce: string;
  /** The city. */
  _key_sis_sehirler: Linked;
  /** Contact person. */
  ilgilikisi: string;
  /** Mobile phone. */
  ceptel: string;
  /** Phone. */
  telefon: string;
  /** 1st phone. */
  telefon1: string;
  /** 2nd phone. */
  telefon2: string;
  /** Mail address. */
  eposta: string;
  /** Fax. */
  fax: string;
  /** Description. */
  aciklama: string;
  /** The device. */
  seribilgi: string;
  /** Who took the device in. */
  teslimalanpersonel: string;
  /** Who handed the device back. */
  teslimedenpersonel: string;
  /** Keys of users who follow it. */
  takipcikullanicikeys: string;
  /** Keys of the users who are responsible. */
  ilgilikullanicikeys: string;
  /** Serial or lot. */
  _key_scf_serilot: Linked;
  /** Serial or lot in the other warehouse. */
  _key_scf_serilot_karsi: Linked;
  /** The product that it is exchanged for. */
  _key_scf_stokkart_karsi: Linked<Product>;
  /** The department. */
  _key_sis_departman: Linked;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** The warehouse that materials are taken from. */
  _key_sis_depo_kullanilan: Linked<Warehouse>;
  /** Type of operation. */
  _key_sis_ust_islem_turu: Linked<OperationType>;
  /** Kind of the dispatch note that its materials leave with. 1: wholesale, 2: retail. */
  irsaliye_cikis_fisturu: '1' | '2';
  /** Problems. */
  m_sorunlar: ServiceFormProblem[];
  /** Work that was done. */
  m_yapilanislemler: ServiceFormWork[];
  /** Materials and services. */
  m_malzemehizmet: ServiceFormLine[];
  /** Services that were bought for it. */
  m_alinanhizmetler: Row[];
  /** Key of the user who added it. */
  _user: Key;
  /** When it was added. */
  _cdate: DayAndTime;
}

/** A row of `shy_servisformu_listele`. */
export interface ServiceFormRow extends Listed<ServiceForm> {
  /** Number of the invoice. */
  faturano: string;
  /** Name of the address. */
  adresadi: string;
  /** State, in words. */
  durum_txt: string;
  /** Priority, in words. */
  oncelik_txt: string;
  /** Whether the warranty pays for it, in words. */
  garantikapsamindaack: string;
  /** Names of the users who are responsible. */
  ilgilikullanicilar: string;
  /** Net amount. */
  nettutar: Decimal;
  /** Account's code. */
  carikartkodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the warehouse. */
  depo: string;
  /** Name of the warehouse. */
  depoadi: string;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
  /** Name of the department. */
  departmanadi: string;
  /** Type of the form, in words. */
  formtipi: string;
  /** Step, in words. */
  surecack: string;
  /** Serial number. */
  serinumarasi: string;
  /** Name. */
  unvan: string;
}
