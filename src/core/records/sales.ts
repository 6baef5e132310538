import type { Key } from '../keys';
import type { Day } from './values';

/** A sales campaign: a row of `scf_kampanya_listele`. */
export interface CampaignRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** What it is for, in words: "Malzeme" (products) or "Hizmet" (services). */
  turu: string;
  /** First day. */
  bastarih: Day;
  /** Last day. */
  bittarih: Day;
}

/** A group of customers who pay the same of a product's prices: a row of `scf_fiyatgrup_listele`. */
export interface PriceGroupRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** Which price they pay: "Fiyat 2" for the second one. */
  fiyat: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A discount that can be given below the lines of a document: a row of `scf_indirim_listele`. */
export interface DiscountCardRow {
  _key: Key;
  /** Code. */
  indirimkodu: string;
  /** Description. */
  aciklama: string;
}

/** A cost that can be added below the lines of a document, such as transport: a row of `scf_masraf_listele`. */
export interface CostCardRow {
  _key: Key;
  /** Code. */
  masrafkodu: string;
  /** Description. */
  aciklama: string;
}
