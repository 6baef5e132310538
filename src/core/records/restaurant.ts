import type { Key } from '../keys';
import type { Account } from './accounts';
import type { Product } from './stock';
import type { Branch, Currency } from './system';
import type { Day, DayAndTime, Decimal, Linked, Listed, Time } from './values';

/** A dish on a table's bill: a row of `rst_masa_siparis_listele`. */
export interface TableOrderLine {
  _key: Key;
  /** Kind of line: product, service …. */
  kalemturu: string;
  /** Name of the product. */
  stokadi: string;
  /** Quantity. */
  miktar: Decimal;
  /** Price of a unit. */
  birimfiyati: Decimal;
  /** Discount, in percent. */
  indirimorani: Decimal;
  /** Size of the portion. */
  porsiyon: Decimal;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The currency. */
  _key_sis_doviz: Key;
  /** The product. */
  _key_scf_stokkart: Key;
  /** Note to the kitchen. */
  _key_rst_siparisnotu: unknown[];
  /** Dishes that are to be removed. */
  __cikarilacakurunler: unknown[];
  /** Further notes to the kitchen. */
  digersiparisnotlari: string;
  /** The dish that this line belongs to. */
  _key_rst_siparis_kalemi_bagli: Key;
  /** For which person at the table it is. */
  kisino: string;
  /** Whether the kitchen may begin with it. */
  mars: string;
  /** When the dish is to come. */
  siparisgeliszamani: string;
  /** Advance payment. */
  onodemebilgi: string;
  /** Whether it is paid. */
  odemealindi: string;
  /** 1st price. */
  fiyat1: Decimal;
  /** 3rd price. */
  fiyat3: Decimal;
  /** VAT rate, in percent. */
  kdv: Decimal;
  /** Whether prices include the VAT. H: without VAT, D: with VAT. */
  kdvdurumu: 'H' | 'D';
  /** The waiter. */
  _key_rst_garson?: Key;
  /** Amount. */
  tutari: Decimal;
  /** The restaurant's order. */
  _key_rst_siparis: Key;
  /** The table. */
  _key_rst_masa: Key;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Whether the bill was printed. */
  hesapalindi: string;
  /** Name of the currency. */
  dovizadi: string;
  /** Number of the table. */
  masano: string;
}

/** Somebody who doesn't pay for what is eaten, as `rst_odenmez_getir` sends it. */
export interface UnpaidAccount {
  _key: Key;
  /** Code. */
  kodu: string;
  /** First and last name. */
  adisoyadi: string;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `rst_odenmez_listele`. */
export interface UnpaidAccountRow extends Listed<UnpaidAccount> {
  /** Account's code. */
  carikartkodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Name. */
  unvan: string;
  /** Name of the user. */
  kullaniciadi: string;
}

/** An item in `m_kalemler` of `rst_siparis_getir`. */
export interface RestaurantOrderLine {
  _key: Key;
  /** Kind of line: product, service …. */
  kalemturu: string;
  /** Name of the product. */
  stokadi: string;
  /** Quantity. */
  miktar: Decimal;
  /** Price of a unit. */
  birimfiyati: Decimal;
  /** Discount, in percent. */
  indirimorani: Decimal;
  /** Size of the portion. */
  porsiyon: Decimal;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** The product. */
  _key_scf_stokkart: Linked<Product>;
  /** Note to the kitchen. */
  _key_rst_siparisnotu: unknown[];
  /** Dishes that are to be removed. */
  __cikarilacakurunler: unknown[];
  /** Further notes to the kitchen. */
  digersiparisnotlari: string;
  /** For which person at the table it is. */
  kisino: string;
  /** Whether the kitchen may begin with it. */
  mars: string;
  /** When the dish is to come. */
  siparisgeliszamani: string;
  /** 1st price. */
  fiyat1: Decimal;
  /** 3rd price. */
  fiyat3: Decimal;
  /** VAT rate, in percent. */
  kdv: Decimal;
  /** Whether prices include the VAT. H: without VAT, D: with VAT. */
  kdvdurumu: 'H' | 'D';
  /** The waiter. */
  _key_rst_garson?: Linked;
  /** Amount. */
  tutari: Decimal;
}

/** A restaurant's order: the bill of a table, a sale over the counter, or a delivery, as `rst_siparis_getir` sends it. */
export interface RestaurantOrder {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Day of the last order. */
  sonsiparistarihi: Day;
  /** When it was changed last. */
  _date: DayAndTime;
  /** Kind of order. M: table, S: self-service, O: not paid for, P: delivery. */
  siparisturu: 'M' | 'S' | 'O' | 'P';
  /** State. A: open, P: paid, K: closed, İ: cancelled. */
  durum: 'A' | 'P' | 'K' | 'İ';
  /** The dining room. */
  _key_rst_salon: Linked;
  /** The table. */
  _key_rst_masa: Linked;
  /** The waiter. */
  _key_rst_garson: Linked;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The terminal of the restaurant or shop. */
  _key_ote_poskarti: Linked;
  /** The who doesn't pay for what is eaten. */
  _key_rst_odenmez: Linked<UnpaidAccount>;
  /** Number of adults or guests. */
  kisisayisi: number;
  /** Note about the table. */
  masanotu: string;
  /** Amount paid in cash. */
  nakitodenen: Decimal;
  /** Total amount of the order. */
  tumsiparistutari: Decimal;
  /** Name of the account. */
  hesap: unknown[];
  /** Lines. */
  m_kalemler: RestaurantOrderLine[];
  /** When it was added. */
  _cdate: DayAndTime;
  /** The branch. */
  _key_sis_sube?: Linked<Branch>;
  /** Where the courier is. */
  kuryedurum?: string;
  /** Answer to that platform. */
  yscevap?: string;
  /** Answer to that platform. */
  gycevap?: string;
  /** Whether it came from the delivery platform "Yemeksepeti". */
  yemeksepetimi?: string;
  /** Number of the order on that platform. */
  yemeksepetisiparisno?: string;
  /** Whether it came from the delivery platform "Getir". */
  getiryemekmi?: string;
  /** Number of the order on that platform. */
  getiryemeksiparisno?: string;
  /** Whether the delivery is paid. */
  paketsiparisodemesialindi?: string;
  /** Name of the person that it is delivered to. */
  pkadsoyad?: string;
  /** First line of the address that it is delivered to. */
  pkadres1?: string;
  /** Second line of the address, and how to find it. */
  pkadres2?: string;
  /** Mobile phone of the person that it is delivered to. */
  pkceptelno?: string;
  /** How the customer wants to pay. */
  beklenenodemesekli?: string;
}

/** A row of `rst_siparis_listele`. */
export interface RestaurantOrderRow extends Listed<RestaurantOrder> {
  /** Account's code. */
  carikartkodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Number of the card. */
  kartno: string;
  /** Name. */
  unvan: string;
  /** Name of the dining room. */
  salonadi: string;
  /** Number of the table. */
  masano: string;
  /** Kind. */
  turu: string;
  /** Name of the last waiter. */
  songarsonadi: string;
}
