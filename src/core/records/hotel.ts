import type { Key } from '../keys';
import type { Account } from './accounts';
import type { CashBox } from './cash';
import type { Currency } from './system';
import type { Day, Decimal, Linked, Listed, Time, YesNo } from './values';

/** A card by which a hotel guest charges food and drinks to the room: a row of `ote_poskarti_listele`. */
export interface GuestCardRow {
  _key: Key;
  /** Number of the card. */
  kartno: string;
  /** The reservation that it belongs to. */
  _key_ote_rezervasyonkarti: Key;
  /** Number of the room. */
  odano: string;
  /** First and last name of the guest. */
  misafiradisoyadi: string;
}

/** A contract with an agency, as `ote_acente_kontrat_getir` sends it. */
export interface AgencyContract {
  _key: Key;
  /** Number of the contract. */
  kontratno: string;
  /** Description. */
  aciklama: string;
  /** The travel agency. */
  _key_ote_acenta: Linked<Agency>;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** First day. */
  baslangictarihi: Day;
  /** Last day. */
  bitistarihi: Day;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `ote_acente_kontrat_listele`. */
export interface AgencyContractRow extends Listed<AgencyContract> {
  /** Name of the currency. */
  doviz: string;
  /** Name of the currency. */
  dovizadi: string;
  /** Agency's name. */
  acentaadi: string;
  /** Agency's code. */
  acentakodu: string;
}

/** A time in which an agency can't sell rooms, as `ote_acente_kontrat_satisdurdurma_getir` sends it. */
export interface StopSale {
  _key: Key;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Code. */
  kodu: string;
  /** What it stops. D: sales go on, S: sales stop. */
  islem: 'D' | 'S';
  /** The travel agency. */
  _key_ote_acenta: Linked<Agency>;
  /** The agency's contract. */
  _key_ote_acenta_kontrat: Linked<AgencyContract>;
  /** First night that it is about. */
  konaklamabaslangic: Day;
  /** Last night that it is about. */
  konaklamabitis: Day;
  /** Keys of the rooms. */
  odakeys: Key[];
}

/** A row of `ote_acente_kontrat_satisdurdurma_listele`. */
export interface StopSaleRow extends Listed<StopSale> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
  /** Types of rooms. */
  odatipleri: string;
  /** Numbers of the rooms. */
  odalar: string;
  /** Number of the contract. */
  kontratno: string;
  /** Agency's name. */
  acenteadi: string;
}

/** A travel agency, as `ote_acente_getir` sends it. */
export interface Agency {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  adi: string;
  /** Description. */
  aciklama: string;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** How it is paid. */
  odemesekli: string;
  /** Name of the first price's currency. */
  doviz1: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `ote_acente_listele`. */
export interface AgencyRow extends Listed<Agency> {
  /** Account's code. */
  carikartkodu: string;
  /** Name of the currency. */
  dovizadi: string;
  /** Currency of the contract. */
  kontratdovizadi: string;
  /** Code of the agency's account. */
  baglicarikodu: string;
}

/** A fault in a room, as `ote_arizaformu_getir` sends it. */
export interface RoomFault {
  _key: Key;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Number. */
  fisno: string;
  /** The room. */
  _key_ote_oda: Linked<Room>;
  /** What is broken. */
  arizaaciklama: string;
  /** State. B: waiting, Ç: solved, X: can't be solved. */
  durum: 'B' | 'Ç' | 'X';
  /** Who reported it. */
  bildiren: string;
  /** Day on which it was solved. */
  cozumtarihi: Day | null;
  /** Time at which it was solved. */
  cozumsaati: Time | null;
  /** Who solved it. */
  cozenpersonel: string;
}

/** A row of `ote_arizaformu_listele`. */
export interface RoomFaultRow extends Listed<RoomFault> {
  /** Name, by which some companies' reports find the fault. */
  adi?: string;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
  /** Number of the room. */
  odano: string;
}

/** Something that was lent to a guest for a deposit, as `ote_depozito_fisi_getir` sends it. */
export interface DepositSlip {
  _key: Key;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Number. */
  fisno: string;
  /** What was lent. */
  _key_ote_depozito: Linked;
  /** The reservation or a stay. */
  _key_ote_rezervasyonkarti: Linked<LinkedReservation>;
  /** How many. */
  adet: Decimal;
  /** Amount. */
  tutar: Decimal;
  /** Total amount. */
  toplamtutar: Decimal;
  /** Description. */
  aciklama: string;
  /** State. B: waiting, İ: returned, X: cancelled. */
  durum: 'B' | 'İ' | 'X';
}

/** A row of `ote_depozito_fisi_listele`. */
export interface DepositSlipRow extends Listed<DepositSlip> {
  /** Name of the currency. */
  doviz: string;
  /** Name of the currency. */
  dovizadi: string;
  /** What was lent. */
  depozitoadi: string;
  /** Guest's name. */
  rezmisafiradi: string;
  /** Number of the room. */
  rezodano: string;
  /** Day of departure. */
  rezayrilistarihi: Day;
  /** Number of the room. */
  odano: string;
  /** Guest's first and last name. */
  misafiradisoyadi: string;
  /** Guests' first and last names. */
  misafiradsoyadlari: string;
  /** Guest's last and first name. */
  misafirsoyadiadi: string;
  /** Number of the reservation. */
  rezno: string;
  /** Nationality, in short. */
  uyrukadikisa: string;
  /** Number of adults, children and babies: "2+1+0". */
  kisicocukbebek: string;
}

/** A booking on a guest's bill: a row of `ote_folyoislem_hareketleri_listele`. */
export interface FolioMovement {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Kind. F: charge, I: refund, K: settled on credit; others for payments. */
  turu: string;
  /** Who pays. A: the agency, E: the guest. Each has a balance of his own. */
  odemeturu: 'A' | 'E';
  /** The guest's card, with which he has charged it to his room. */
  _key_ote_poskarti: Key;
  /** The reservation or a stay. */
  _key_ote_rezervasyonkarti: Key;
  /** The guest; 0 for the room as a whole. */
  _key_ote_rezervasyonkarti_misafir: Key;
  /** The hotel's department. */
  _key_ote_departman: Key;
  /** The currency. */
  _key_sis_doviz: Key;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Key;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
  /** VAT rate, in percent. */
  kdvorani: Decimal;
  /** Amount of VAT. */
  kdvtutari: Decimal;
  /** What the guest owes for it, in its own currency. */
  borc: Decimal;
  /** What is to his credit, in its own currency. */
  alacak: Decimal;
  /** The amount in the main currency. */
  yereltutar: Decimal;
  /** What the guest owes for it, in the main currency. */
  yerelborc: Decimal;
  /** What is to his credit, in the main currency. */
  yerelalacak: Decimal;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Description. */
  aciklama: string;
  /** Name of the currency. */
  doviz: string;
  /** Name of the currency. */
  dovizadi: string;
  /** Name of the department. */
  departmanadi: string;
  /** Guest's name. */
  rezmisafiradi: string;
  /** Number of the room. */
  rezodano: string;
  /** Day of departure. */
  rezayrilistarihi: Day;
  /** Number of the card. */
  kartno: string;
  /** Number of the room. */
  odano: string;
  /** Guest's first and last name. */
  misafiradisoyadi: string;
  /** Guests' first and last names. */
  misafiradsoyadlari: string;
  /** Guest's last and first name. */
  misafirsoyadiadi: string;
  /** Number of the reservation. */
  rezno: string;
  /** Nationality, in short. */
  uyrukadikisa: string;
  /** Number of adults, children and babies: "2+1+0". */
  kisicocukbebek: string;
}

/** A charge or payment on a guest's bill, as `ote_folyoislem_getir` sends it. */
export interface FolioEntry {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Kind. F: charge, I: refund, K: settled on credit. */
  turu: 'F' | 'I' | 'K';
  /** Who pays. A: the agency, E: the guest. Each has a balance of his own. */
  odemeturu: 'A' | 'E';
  /** The guest's card, with which he has charged it to his room. */
  _key_ote_poskarti: Linked;
  /** The reservation or a stay. */
  _key_ote_rezervasyonkarti: Linked<LinkedReservation>;
  /** The guest; 0 for the room as a whole. */
  _key_ote_rezervasyonkarti_misafir: Key;
  /** The hotel's department. */
  _key_ote_departman: Linked;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Linked<Currency>;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
  /** VAT rate, in percent. */
  kdvorani: Decimal;
  /** Amount of VAT. */
  kdvtutari: Decimal;
  /** What the guest owes for it, in its own currency. */
  borc: Decimal;
  /** What is to his credit, in its own currency. */
  alacak: Decimal;
  /** The amount in the main currency. */
  yereltutar: Decimal;
  /** What the guest owes for it, in the main currency. */
  yerelborc: Decimal;
  /** What is to his credit, in the main currency. */
  yerelalacak: Decimal;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Description. */
  aciklama: string;
  /** Cash box into which a cash sale is paid. Only the form has it. */
  kasa_key_scf_kasa?: Linked<CashBox>;
  /** Branch of that cash box. Only the form has it. */
  kasa_key_sis_sube?: Key;
}

/** A row of `ote_folyoislem_listele`. */
export interface FolioEntryRow extends Listed<FolioEntry> {
  /** Name of the currency. */
  dovizadi: string;
  /** Name of the department. */
  departmanadi: string;
  /** Guest's name. */
  rezmisafiradi: string;
  /** Number of the room. */
  rezodano: string;
  /** Day of departure. */
  rezayrilistarihi: Day;
  /** Number of the card. */
  kartno: string;
  /** Number of the room. */
  odano: string;
  /** Guest's first and last name. */
  misafiradisoyadi: string;
  /** Number of the reservation. */
  rezno: string;
}

/** A room as housekeeping sees it, as `ote_hk_oda_getir` sends it. */
export interface HousekeepingRoom {
  _key: Key;
  /** Number of the room. */
  odano: string;
  /** Floor. */
  kat: string;
  /** Kind of beds. */
  yataktipi: string;
  /** State of the room. T: clean, K: dirty, M: ready to be checked, A: out of order, R: do not disturb. */
  odadurum: 'T' | 'K' | 'M' | 'A' | 'R';
}

/** A row of `ote_hk_oda_listele`. */
export interface HousekeepingRoomRow extends Listed<HousekeepingRoom> {
  /** Type of room. */
  odatipi: string;
  /** Building. */
  otelblok: string;
  /** View from the room. */
  odamanzara: string;
  /** Where the room is. */
  odakonum: string;
  /** Number of adults or guests. */
  kisisayisi: number | '';
  /** Number of children. */
  cocuksayisi: number | '';
  /** Number of babies. */
  bebeksayisi: number | '';
  /** Number of nights. */
  geceleme: Decimal;
  /** Day of arrival. */
  gelistarihi: Day;
  /** Day of departure. */
  ayrilistarihi: Day;
  /** Whether the room is taken. B: empty, D: taken, L: blocked. */
  bosdolu: 'B' | 'D' | 'L';
  /** Guest's first and last name. */
  misafiradisoyadi: string;
}

/** Something that was lost or found, as `ote_kayipesya_getir` sends it. */
export interface LostItem {
  _key: Key;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Day on which it was reported. */
  bildirimtarihi: Day;
  /** Time at which it was reported. */
  bildirimsaati: Time;
  /** The room. */
  _key_ote_oda: Linked<Room>;
  /** What it is. */
  kayipesyabilgisi: string;
  /** Where it was lost or found. */
  nerede: string;
  /** Note. */
  note: string;
  /** State. K: lost, B: found, T: handed over. */
  durum: 'K' | 'B' | 'T';
  /** Who found it. */
  bulan: string;
  /** Who handed it over. */
  teslimeden: string;
  /** Day on which it was handed over. */
  teslimtarihi: Day | null;
}

/** A row of `ote_kayipesya_listele`. */
export interface LostItemRow extends Listed<LostItem> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
  /** Number of the room. */
  odano: string;
  /** Guest's first and last name. */
  misafiradisoyadi: string;
}

/** A guest, as `ote_misafirkarti_getir` sends it. */
export interface Guest {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  adi: string;
  /** Last name. */
  soyadi: string;
  /** First and last name. */
  adisoyadi: string;
  /** Identity number. */
  tckimlikno: string;
  /** Father's name. */
  babaadi: string;
  /** Date of birth. */
  dogumtarihi?: Day;
  /** Sex. E: male, K: female. */
  cinsiyet?: 'E' | 'K';
  /** Nationality. */
  _key_sis_uyruk?: Linked;
  /** Description. */
  aciklama: string;
  /** First line of the address. */
  adres1: string;
  /** Second line of the address. */
  adres2: string;
  /** District. */
  ilce: string;
  /** Name on invoices. */
  faturaunvani: string;
  /** First line of the address on invoices. */
  faturaadres1: string;
  /** Second line of the address on invoices. */
  faturaadres2: string;
  /** Tax number. */
  verginumarasi: string;
  /** Why the guest is blacklisted. */
  karalistenedeni: string;
  /** The country. */
  _key_sis_ulkeler: Linked;
  /** The city. */
  _key_sis_sehirler: Linked;
  /** Tax office. */
  _key_sis_vergidairesi: Linked;
  /** Whether invoices have an address of their own. */
  faturaadresikullan: YesNo;
  /** Whether the guest is blacklisted. */
  karaliste: YesNo;
  /** Since when the guest is blacklisted. */
  karalistetarihi: Day | null;
  /** Rooms that the guest likes. */
  begendigiodalar: string;
  /** Newspapers that the guest gets. */
  gazetekeys: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `ote_misafirkarti_listele`. */
export interface GuestRow extends Listed<Guest> {
  /** Nationality. */
  uyrukadi: string;
  /** State of the last reservation. */
  sonrezdurum: string;
  /** Number of the last room. */
  sonodano: string;
  /** Day of the last arrival. */
  songelistarihi: Day;
  /** Day of the last departure. */
  sonayrilistarihi: Day;
  /** Number of nights of all stays. */
  toplamgecelemesayisi: Decimal;
}

/** A guest's comment, as `ote_misafiryorum_getir` sends it. */
export interface GuestComment {
  _key: Key;
  /** The reservation or a stay. */
  _key_ote_rezervasyonkarti: Linked<LinkedReservation>;
  /** The hotel's department. */
  _key_ote_departman: Linked;
  /** Points that the guest gave, from 1 to 5. */
  puan: Decimal | number;
  /** Date. */
  tarih: Day;
  /** The comment. */
  yorumtext: string;
}

/** A row of `ote_misafiryorum_listele`. */
export interface GuestCommentRow extends Listed<GuestComment> {
  /** Name of the department. */
  departmanadi: string;
  /** Number of the room. */
  odano: string;
  /** Guest's first and last name. */
  misafiradisoyadi: string;
  /** Number of the reservation. */
  rezno: string;
  /** Guest's name. */
  misafirbilgisi: string;
}

/** A note about a stay or a room, as `ote_notlar_getir` sends it. */
export interface HotelNote {
  _key: Key;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** The room. */
  _key_ote_oda: Linked<Room>;
  /** The reservation or a stay. */
  _key_ote_rezervasyonkarti: Linked<LinkedReservation>;
  /** Kind. O: room, M: guest. */
  turu: 'O' | 'M';
  /** Who wrote it. */
  kimden: string;
  /** Description. */
  aciklama: string;
  /** State. A: open, K: closed. */
  durum: 'A' | 'K';
}

/** A row of `ote_notlar_listele`. */
export interface HotelNoteRow extends Listed<HotelNote> {
  /** Number of the room. */
  odano: string;
  /** Guest's first and last name. */
  misafiradisoyadi: string;
  /** Number of the reservation. */
  rezno: string;
  /** Guest's name. */
  misafirbilgisi: string;
}

/** A change of a room's state, as `ote_oda_durumtarihcesi_getir` sends it. */
export interface RoomStateChange {
  _key: Key;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Number. */
  fisno: string;
  /** The room. */
  _key_ote_oda: Linked<Room>;
  /** State of the room. T: clean, K: dirty, M: ready to be checked, A: out of order, R: do not disturb. */
  odadurum: 'T' | 'K' | 'M' | 'A' | 'R';
  /** What is done. */
  peryodikislemturu: string;
}

/** A row of `ote_oda_durumtarihcesi_listele`. */
export interface RoomStateChangeRow extends Listed<RoomStateChange> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
  /** Number of the room. */
  odano: string;
}

/** A room, as `ote_oda_getir` sends it. */
export interface Room {
  _key: Key;
  /** Number of the room. */
  odano: string;
  /** Type of the room. */
  _key_ote_oda_tipi: Linked;
  /** Kind of beds. */
  yataktipi: string;
  /** State of the room. T: clean, K: dirty, M: ready to be checked, A: out of order, R: do not disturb. */
  odadurum: 'T' | 'K' | 'M' | 'A' | 'R';
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `ote_oda_listele`. */
export interface RoomRow extends Listed<Room> {
  /** Type of room. */
  odatipi: string;
  /** Building. */
  otelblok: string;
  /** View from the room. */
  odamanzara: string;
  /** Whether the room is taken. B: empty, D: taken, L: blocked. */
  bosdolu: 'B' | 'D' | 'L';
  /** Guest's first and last name. */
  misafiradisoyadi: string;
  /** Currency of the contract. */
  kontratdovizadi: string;
}

/** Something that is done in rooms at regular times, as `ote_oda_periyodikislemler_getir` sends it. */
export interface PeriodicRoomTask {
  _key: Key;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** Keys of the rooms. */
  odakeys: Key[];
  /** How often it is done. */
  peryod: string;
}

/** A row of `ote_oda_periyodikislemler_listele`. */
export interface PeriodicRoomTaskRow extends Listed<PeriodicRoomTask> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
  /** Types of rooms. */
  odatipleri: string;
  /** Numbers of the rooms. */
  odalar: string;
}

/** A package of services, as `ote_paket_getir` sends it. */
export interface HotelPackage {
  _key: Key;
  /** Code. */
  kodu: string;
  /** How it is paid. */
  odemeturu: string;
  /** Description. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** First day. */
  baslangictarihi: Day;
  /** Last day. */
  bitistarihi: Day;
  /** The hotel's department. */
  _key_ote_departman: Linked;
}

/** A row of `ote_paket_listele`. */
export interface HotelPackageRow extends Listed<HotelPackage> {
  /** Name of the department. */
  departmanadi: string;
}

/** A group of reservations, as `ote_rezervasyon_grubu_getir` sends it. */
export interface ReservationGroup {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  adi: string;
  /** Description. */
  aciklama: string;
  /** Number of the reservation. */
  rezno: string;
  /** Day on which the reservation was made. */
  reztarihi: Day;
  /** Number of rooms. */
  toplamoda: number;
  /** Number of nights. */
  toplamgeceleme: number;
  /** Whether it took place, in words. */
  gerceklestitext: string;
  /** How it is paid. */
  odemesekli: string;
  /** Name of the first price's currency. */
  doviz1: string;
}

/** A row of `ote_rezervasyon_grubu_listele`. */
export interface ReservationGroupRow extends Listed<ReservationGroup> {
  /** Agency's name. */
  acentaadi: string;
}

/** An item in `m_misafirler` of `ote_rezervasyonkarti_getir`. */
export interface ReservationGuest {
  _key: Key;
  /** The guest. */
  _key_ote_misafirkarti: Linked<Guest>;
  /** Y: adult, C: child, B: baby. */
  turu: 'Y' | 'C' | 'B';
  /** Name. */
  adi: string;
  /** Last name. */
  soyadi: string;
  /** Sex. E: male, K: female. */
  cinsiyet: 'E' | 'K';
  /** Date of birth. */
  dogumtarihi: Day;
  /** Day of arrival. */
  gelistarihi: Day;
  /** Day of departure. */
  ayrilistarihi: Day;
  /** Age on the day of arrival, in years. The price depends on it. */
  yasi?: Decimal | number;
  /** Nationality. */
  _key_sis_uyruk?: Linked;
}

/** A reservation or a stay, as `ote_rezervasyonkarti_getir` sends it. */
export interface Reservation {
  _key: Key;
  /** Newspapers that the guest gets. */
  gazetekeys: string;
  /** Floor. */
  odakat_te: string;
  /** Note for the check-out. */
  coutnotu: string;
  /** Why it was cancelled. */
  iptalnedeni: string;
  /** Who cancelled it. */
  iptaleden: string;
  /** Days free of charge. */
  ucretsizgun: number;
  /** Additional days. */
  artigun: number;
  /** Which of several special offers counts. 0: none, 1: the lowest, 2: the first that fits. */
  aksiyonfiyattipi: '0' | '1' | '2';
  /** Discount, in percent. */
  indirimyuzde: Decimal;
  /** Discount for adults, in percent. */
  yetiskinindirimorani: Decimal;
  /** Discount for children, in percent. */
  cocukindirimorani: Decimal;
  /** 1st discount on the total, in percent. */
  altindirim1: Decimal;
  /** 2nd discount on the total, as an amount. */
  altindirim2doviztutar: Decimal;
  /** 3rd discount on the total, in percent. */
  altindirim3: Decimal;
  /** 4th discount on the total, in percent. */
  altindirim4: Decimal;
  /** Whether special offers count. */
  aksiyonlaridahilet: YesNo;
  /** Whether there is a honeymoon discount. */
  balayiindirimiuygula: YesNo;
  /** Whether there is a discount for groups. */
  grupindirimiuygula: YesNo;
  /** Whether the 1st special discount can be given. */
  ozelindirim1uygulanabilir: YesNo;
  /** Whether the 2nd special discount can be given. */
  ozelindirim2uygulanabilir: YesNo;
  /** Whether the 3rd special discount can be given. */
  ozelindirim3uygulanabilir: YesNo;
  /** Whether the 4th special discount can be given. */
  ozelindirim4uygulanabilir: YesNo;
  /** Whether a discount for long stays can be given. */
  uzunkalisindirimiuygulanabilir: YesNo;
  /** Whether a discount for holidays can be given. */
  bayramindirimiuygulanabilir: YesNo;
  /** Whether a discount for early booking can be given. */
  eruygulanabilir: YesNo;
  /** Whether special offers can be applied. */
  aksuygulanabilir: YesNo;
  /** Day on which it was cancelled. */
  iptaltarihi: Day | null;
  /** Number of the reservation. */
  rezno: string;
  /** Number of the agency's voucher. */
  voucherno: string;
  /** State. B: on the waiting list, R: reserved, K: staying, A: departed, İ: cancelled, N: didn't come. */
  durum: 'B' | 'R' | 'K' | 'A' | 'İ' | 'N';
  /** Day on which the reservation was made. */
  reztarihi: Day;
  /** Day of arrival. */
  gelistarihi: Day;
  /** Day of departure. */
  ayrilistarihi: Day;
  /** Time of arrival. */
  gelissaati: Time;
  /** Time of departure. */
  ayrilissaati: Time;
  /** Number of nights. */
  geceleme: Decimal;
  /** The travel agency. */
  _key_ote_acenta: Linked<Agency>;
  /** The agency's contract. */
  _key_ote_acenta_kontrat: Linked<AgencyContract>;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Price of the room. */
  odafiyati: Decimal;
  /** The room. */
  _key_ote_oda: Linked<Room>;
  /** Type of the room. */
  _key_ote_oda_tipi: Linked;
  /** Which meals are included. */
  _key_ote_pansiyon: Linked;
  /** Nationality. */
  _key_sis_uyruk: Linked;
  /** Whether the stay is paid for. N: normal, C: free of charge, H: house use. */
  konaklamatipi: 'N' | 'C' | 'H';
  /** Whether the rooms are guaranteed. N: normal, G: guaranteed. */
  kontenjantipi: 'N' | 'G';
  /** For how many persons the room is. DBL: two persons, SNG: one person, TRP: three persons. */
  odaturu: 'DBL' | 'SNG' | 'TRP';
  /** Number of adults or guests. */
  kisisayisi: number;
  /** Number of children who are paid for. */
  ucretlicocuksayisi: number;
  /** Number of children who stay free of charge. */
  ucretsizcocuksayisi: number;
  /** Number of babies. */
  bebeksayisi: number;
  /** Note for the check-in. */
  cinnotu: string;
  /** Guests. */
  m_misafirler: ReservationGuest[];
  /** Price of the whole stay after all discounts, in the reservation's currency (the names of the two are swapped). */
  toplamodafiyatiyerel: Decimal;
  /** The same in the main currency. */
  toplamodafiyatidvz: Decimal;
  /** Whether the server gives all guests the days of the reservation. Only sent, never stored. */
  tarihGuncelle?: boolean;
}

/**
 * What the guest or the agency owes for a stay in one currency: a row of ote_rezervasyonkarti_bakiye_ozet with
 * `odemeturu` among its parameters.
 */
export interface StayBalance {
  /** The currency. */
  _key_sis_doviz: Key;
  /** Name of the currency. */
  dovizadi: string;
  /** Total of the charges, in this currency. */
  alt_borc: Decimal;
  /** Total of the payments, in this currency. */
  alt_alacak: Decimal;
  /** What is still owed, in the main currency. Below 0 if too much was paid. */
  alt_yerelbakiye: Decimal;
}

/** A reservation or a stay, as other records link to it. */
export interface LinkedReservation extends Reservation {
  /** First and last name of the guest. */
  misafiradisoyadi: string;
}

/** A row of `ote_rezervasyonkarti_listele`. */
export interface ReservationRow extends Listed<Reservation> {
  /** Name of the currency. */
  doviz: string;
  /** Name of the currency. */
  dovizadi: string;
  /** Guest's name. */
  rezmisafiradi: string;
  /** Number of the room. */
  rezodano: string;
  /** Day of departure. */
  rezayrilistarihi: Day;
  /** Type of room. */
  odatipi: string;
  /** Number of the room. */
  odano: string;
  /** Guest's first and last name. */
  misafiradisoyadi: string;
  /** Guests' first and last names. */
  misafiradsoyadlari: string;
  /** Guest's last and first name. */
  misafirsoyadiadi: string;
  /** Nationality, in short. */
  uyrukadikisa: string;
  /** Number of adults, children and babies: "2+1+0". */
  kisicocukbebek: string;
  /** Number of the contract. */
  kontratno: string;
}

/** A charge to a room that doesn't exist, such as a day guest's, as `ote_sanalodafisi_getir` sends it. */
export interface VirtualRoomSlip {
  _key: Key;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Number. */
  fisno: string;
  /** The reservation or a stay. */
  _key_ote_rezervasyonkarti: Linked<LinkedReservation>;
  /** First day. */
  baslangictarihi: Day;
  /** Last day. */
  bitistarihi: Day;
  /** Number of nights. */
  geceleme: Decimal;
  /** Amount for a day. */
  gunluktutar: Decimal;
  /** Total amount. */
  toplamtutar: Decimal;
  /** Description. */
  aciklama: string;
}

/** A row of `ote_sanalodafisi_listele`. */
export interface VirtualRoomSlipRow extends Listed<VirtualRoomSlip> {
  /** Name of the currency. */
  dovizadi: string;
  /** Guest's name. */
  rezmisafiradi: string;
  /** Number of the room. */
  rezodano: string;
  /** Day of departure. */
  rezayrilistarihi: Day;
  /** Number of the room. */
  odano: string;
  /** Guest's first and last name. */
  misafiradisoyadi: string;
  /** Number of the reservation. */
  rezno: string;
}

/** A change of rooms during a stay, as the form `ote_odadegisim` sends it. */
export interface RoomMove {
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** The stay. */
  _key_ote_rezervasyonkarti: Linked<LinkedReservation>;
  /** The room that the guest has left. */
  _key_ote_oda_eski: Linked<Room>;
  /** The room that he has moved into. */
  _key_ote_oda_yeni: Linked<Room>;
  /** Description. */
  aciklama: string;
}

/** What a stay owes in all, in the main currency; below 0 if too much was paid. */
export interface StayTotals {
  /** Of the guest. */
  ekstrabakiyesi: Decimal;
  /** Of his agency. */
  acentabakiyesi: Decimal;
}

/** The price of one night, as the server has computed it. */
export interface NightPrice {
  /** Price after the discounts of the night, in the reservation's currency. */
  netodafiyati: Decimal;
}

/** A code with its meaning: a row of `ote_market_listele` and of the hotel's other lists of codes. */
export interface HotelCode {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  adi: string;
  /** Description. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** When it was changed last. */
  _date: Day;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** Which meals are included: a row of `ote_pansiyon_listele`. */
export interface MealPlan extends HotelCode {
  /** Code. */
  pansiyonkodu: string;
}

/** Something that a room has, such as a balcony: a row of `ote_oda_ozellik_listele`. */
export interface RoomFeature extends HotelCode {
  /** Code. */
  ozellikkodu: string;
}

/** A type of rooms, such as a family room: a row of `ote_oda_tipi_listele`. */
export interface RoomType extends HotelCode {
  /** Code. */
  tipkodu: string;
}

/** A department that earns money, such as the bar: a row of `ote_departman_listele`. */
export interface HotelDepartment {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** VAT rate of what it sells, in percent. */
  kdvorani: Decimal;
  /** Code of the service that its invoices name. */
  hizmetkodu: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** Somebody who works in the hotel: a row of `ote_personel_listele`. */
export interface HotelEmployee {
  _key: Key;
  /** Code. */
  kodu: string;
  /** First and last name. */
  adisoyadi: string;
  /** What he does, such as housekeeping. */
  gorevi: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Name of the user who added him. */
  ekleyenkullaniciadi: string;
}

/** A service that a guest has booked, such as a boat trip: a row of `ote_hizmetrezkarti_listele`. */
export interface HotelServiceBooking {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Amount. */
  tutar: Decimal;
  /** What he has booked. */
  notlar: string;
  /** Number of the room. */
  odano: string;
  /** Guest's first and last name. */
  misafiradisoyadi: string;
}

/** A check of the rooms by housekeeping: a row of `ote_hk_kontrolfisi_listele`. */
export interface HousekeepingCheck {
  _key: Key;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Who has checked the rooms. */
  hazirlayan: string;
  /** Who has approved the check. */
  onaylayan: string;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** How full the hotel is, and what it earns: the answer of ote_grafik_getir. */
export interface HotelChart {
  /** A bar for each day, week or month. */
  gunler: HotelChartBar[];
  /** The whole time together. */
  ozet: HotelChartTotals;
  /** Number of rooms in the hotel. */
  otelOdaSayisi: number;
  /** For how many people the hotel has room. */
  otelKisiKapasitesi: number;
}

/** What a chart shows of one day, week or month. Figures that the user has switched off are 0. */
export interface HotelChartBar {
  /** What stands below the bar, such as "05.03". */
  tarih: string;
  /** Rooms that are sold. */
  satilanoda: number;
  /** Rooms that are guaranteed to agencies and not sold yet. */
  garantidenkalanlariekle: number;
  /** Rooms that are expected to be sold. */
  onforecasttankalan: number;
  /** Adults. */
  kisi: number;
  /** Children who are paid for. */
  ucretlicocuk: number;
  /** Children who stay free of charge. */
  ucretsizcocuk: number;
  /** Babies. */
  bebek: number;
  /** What agencies pay for rooms. */
  geliroda: number;
  /** What guests pay for rooms. */
  gelirodaextra: number;
  /** What guests pay for anything else. */
  gelirekstra: number;
  /** Rooms that are taken, counted for each night. */
  geceleme: number;
}

/** The totals of a chart. Which of them are there depends on the kind of chart. */
export interface HotelChartTotals {
  /** Number of days after the first one: 9 for ten days. */
  gunsayisi?: number;
  /** Number of beds in the hotel. */
  otelyataksayisi?: number;
  /** Beds that were sold, counted for each night. */
  toplamyataksatisi?: number;
  /** Rooms that were sold, counted for each night. */
  toplamodasatisi?: number;
  /** Adults, counted for each night. */
  toplamkisisayisi?: number;
  /** Children who are paid for, counted for each night. */
  toplamc1sayisi?: number;
  /** Children who stay free of charge, counted for each night. */
  toplamc2sayisi?: number;
  /** Babies, counted for each night. */
  toplambebeksayisi?: number;
  /** Nights that are sold or booked. */
  toplamgeceleme?: number;
  /** Nights that the hotel could sell. */
  toplamotelgeceleme?: number;
  /** What agencies pay for rooms. */
  toplamodageliri?: Decimal;
  /** What guests pay for rooms. */
  toplamextraodageliri?: Decimal;
  /** What guests pay for anything else. */
  toplamextragelir?: Decimal;
  /** `toplamodageliri` in the currency that the user compares with. */
  toplamodagelirikarsilastirma?: Decimal;
  /** `toplamextraodageliri` in that currency. */
  toplamextraodagelirikarsilastirma?: Decimal;
  /** `toplamextragelir` in that currency. */
  toplamextragelirkarsilastirma?: Decimal;
}
