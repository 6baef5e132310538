import type { Key } from '../keys';
import type { Day, DayAndTime, Decimal, Linked, Listed, Time } from './values';

/** A dealer's offer for a membership, as `nuv_teklif_getir` sends it. */
export interface MembershipOffer {
  _key: Key;
  /** Number of the offer. */
  teklifno: string;
  /** Version. */
  versiyonno: number;
  /** Date. */
  tarih: Day;
  /** Day on which the offer was entered. */
  tarih_ekleme: Day;
  /** Time at which the offer was entered. */
  saat_ekleme: Time;
  /** Customer's name. */
  musteri_unvan: string;
  /** Customer's tax number. */
  musteri_vergino: string;
  /** Customer's mail address. */
  musteri_email: string;
  /** The dealer. */
  _key_nuv_bayi: Linked;
  /** The member that the offer is for. */
  _key_nuv_uye: Linked<Member>;
  /** Name of the dealer. */
  bayi_bilgi: string;
  /** State. */
  durum: string;
  /** Kind of offer. */
  teklifturu: string;
  /** Member code. */
  uyekodu: string;
  /** Amount of the offer. */
  tekliftutari_fark: Decimal;
}

/** A row of `nuv_teklif_listele`. */
export type MembershipOfferRow = Listed<MembershipOffer>;

/** A company that uses the ERP, as `nuv_uye_getir` sends it. */
export interface Member {
  _key: Key;
  /** Code with which its users log in. It leads to its server. */
  uyekodu: string;
  /** Name of the company. */
  firmaunvani: string;
  /** Kind of member, in words. */
  turu: string;
  /** How many users may work on desktops. */
  kullanicisayisi_ticari: number;
  /** How many users may work on phones. */
  kullanicisayisi_mobil: number;
  /** Number of hotels. */
  otelsayisi: number;
  /** When the membership began. */
  uyeliktarihi: DayAndTime;
  /** "E" for an enterprise, else "". */
  enterprisemi: string;
  /** The dealer. */
  _key_nuv_bayi: Linked;
  /** Name of the dealer. */
  bayi: string;
  /** Day of the last login. */
  sonlogintarihi: Day;
  /** Time of the last login. */
  sonloginsaati: Time;
  /** Number of the contract. */
  sozlesmeno: string;
  /** Address of its server. */
  sunucuadresi: string;
  /** Kind of its server, in words. */
  sunucuturu: string;
}

/** A row of `nuv_uye_listele`. */
export type MemberRow = Listed<Member>;

/** A package of the ERP that a member can buy: a row of `nuv_paket_listele`. */
export interface PackageRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  adi: string;
  /** Kind, in words. */
  turu: string;
  /** What it contains, with commas between. */
  urunler: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}
