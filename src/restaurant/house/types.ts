import type { Key, Row } from '@/core/keys';

export type { Row };

/** People who share a table pay by ten bills at most. */
export const PERSONS = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10] as const;

export interface Hall {
  _key: Key;
  salonadi: string;
  _key_sis_sube: Key;
  /** Number of the price that holds in this hall; "0" for none of its own. */
  uygulanacakfiyat: string;
  kuverotomatikuygula: string;
  kuvercinsi: string;
  kuverdefaultdeger: string;
  kuveraciklama: string;
  masasayisi: number;
  __masalar: Table[];
  /** Whether its open orders were read: until then no table is shown as free. */
  isRead?: true;
}

/** A table, with its open order if it has one. */
export interface Table {
  _key: Key;
  masano: string;
  _key_rst_salon: Key;
  salonadi: string;
  status: 'active' | 'passive';
  odenmezStatus: 'active' | 'passive';
  order?: OpenOrder;
}

/** What the board knows of an order; `hesapalindi1` to `hesapalindi10` say whose bills were taken. */
export interface OpenOrder {
  _key: Key;
  _key_rst_masa: Key;
  siparistutari: string;
  onodemetutari: string;
  masanotu: string;
  kisisayisi: number | string;
  _key_scf_carikart: Key;
  carikartkodu: string;
  cariunvan: string;
  _key_rst_odenmez: Key;
  odenmezadsoyad: string;
  _key_ote_poskarti: Key;
  odano: string;
  sonyazdirilanmars: string | number;
  [field: string]: any;
}

/** A line of an open order, as the server keeps it. */
export interface TableLine {
  _key: Key;
  _key_rst_siparis: Key;
  /** S: a dish, İ: a discount for all, K: cover charge, O: paid in advance. */
  kalemturu: 'S' | 'İ' | 'K' | 'O';
  stokadi: string;
  miktar: string;
  birimfiyati: string;
  tutari: string;
  indirimorani: string;
  kdv?: string;
  kdvdurumu?: string;
  porsiyon: string;
  dovizkuru: string;
  dovizadi: string;
  onodemebilgi: any;
  hesapalindi: string;
  kisino: string;
  mars: string;
  siparisgeliszamani: string;
  [field: string]: any;
}

export interface Currency {
  _key: Key;
  adi: string;
  kur: string;
}

/** A heading of the menu; a code with a point belongs to the heading before the point. */
export interface Heading {
  _key: Key;
  kodu: string;
  aciklama: string;
  ustgrup: string;
  anamenu: string;
  __urunler: Dish[];
}

/** `fiyat1` is its first price, `subefiyat_<key>` that of a branch. */
export interface Dish {
  _key: Key;
  aciklama: string;
  kdvsatis: string;
  yiyecekicecek: string;
  _key_sis_doviz_bilgi: Key[];
  [field: string]: any;
}

/** Whom a table is charged to, and how many sit there. */
export interface TableInfo {
  _key_scf_carikart: Key;
  _key_ote_poskarti: Key;
  _key_rst_odenmez: Key;
  masanotu: string;
  kisisayisi: number;
}

export interface CoverCharge {
  kuvercinsi: string;
  kuvermiktari: string | number;
  kuveraciklama: string;
}
