import type { Key } from '../keys';
import type { Account } from './accounts';
import type { Product } from './stock';
import type { Branch, Currency } from './system';
import type { Day, DayAndTime, Decimal, Linked, Listed, Time, TrueFalse, YesNo } from './values';

/** An unpaid line of a table's open order: a row of `rst_masa_siparis_listele`. */
export interface TableOrderLine {
  _key: Key;
  /** Kind of line. S: a dish, İ: a discount on the whole bill, K: cover charge, O: money paid in advance. */
  kalemturu: 'S' | 'İ' | 'K' | 'O';
  /** Name of the dish; of other kinds of lines what they are for. */
  stokadi: string;
  /** Quantity. */
  miktar: Decimal;
  /** Price of a whole portion, in the line's own currency. */
  birimfiyati: Decimal;
  /** Discount, in percent. 100: the dish is a treat. */
  indirimorani: Decimal;
  /** Size of the portion: 1 for a usual one, 0.5 for half of it. */
  porsiyon: Decimal;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The currency. */
  _key_sis_doviz: Key;
  /** The product. */
  _key_scf_stokkart: Key;
  /** Notes to the kitchen that were picked from the dish's list. */
  _key_rst_siparisnotu: Key[];
  /** Ingredients that the kitchen leaves out. */
  __cikarilacakurunler: LeftOutIngredient[];
  /** Further notes to the kitchen, as typed. */
  digersiparisnotlari: string;
  /** The line that this one belongs to, such as a dish of a set menu. Such a line can't be returned by itself. */
  _key_rst_siparis_kalemi_bagli: Key;
  /** On which of the table's bills it stands: "1" to "10". */
  kisino: string;
  /** Course with which the kitchen serves it: "0" to "4". */
  mars: string;
  /** When the dish is to come. Ö: before the others, S: after them, N: as usual. */
  siparisgeliszamani: string;
  /** The advance payment that this line stands for; empty in other lines. */
  onodemebilgi: string;
  /** Whether it is paid. */
  odemealindi: YesNo;
  /** 1st price of the dish. There are ten: `fiyat1` to `fiyat10`. */
  fiyat1: Decimal;
  /** 3rd price of the dish. */
  fiyat3: Decimal;
  /** VAT rate, in percent. */
  kdv: Decimal;
  /** Whether prices include the VAT. H: without VAT, D: with VAT. */
  kdvdurumu: 'H' | 'D';
  /** The waiter. */
  _key_rst_garson?: Key;
  /** Amount after the discount, with VAT, in the main currency. Negative for money paid in advance. */
  tutari: Decimal;
  /** The order that it belongs to. */
  _key_rst_siparis: Key;
  /** The table. */
  _key_rst_masa: Key;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Whether the bill on which it stands was printed for the guests. */
  hesapalindi: YesNo;
  /** Name of the currency. */
  dovizadi: string;
  /** Number of the table. */
  masano: string;
}

/** An ingredient that the kitchen leaves out of a dish. */
export interface LeftOutIngredient {
  _key: Key;
  /** Name of the ingredient. */
  stokaciklama: string;
}

/** A note to the kitchen that a dish can be ordered with, such as "well done". */
export interface KitchenNote {
  _key: Key;
  /** The note, as the user and the kitchen read it. */
  aciklama: string;
  /** What it adds to the price; 0 for nothing. */
  ekmalzemefiyat: Decimal;
}

/** What the kitchen can be told about one dish. */
export interface DishNotes {
  /** The notes to choose from. */
  siparisnotulistesi?: KitchenNote[];
  /** The ingredients that can be left out. */
  recetekalemleri?: LeftOutIngredient[];
}

/** A waiter or courier: a row of `rst_garson_listele`. */
export interface WaiterRow {
  _key: Key;
  /** Code that the waiter types on a device that several waiters share. */
  kodu: string;
  /** First and last name. */
  adisoyadi: string;
  /** Mobile phone. */
  ceptelefonu: string;
  /** Name of the user. */
  kullaniciadi: string;
  /** Whether it is a courier. */
  kurye?: TrueFalse;
}

/** Why a table or a line can be cancelled: a row of `rst_iptalnedeni_listele`. */
export interface CancelReasonRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** The reason, as the user reads it. */
  aciklama: string;
}

/** How the company runs its restaurant: the record of restaurant parameters. */
export interface RestaurantSettings {
  /** The restaurant's cash box. */
  _key_scf_kasakart: Key;
  /** The service under which food is booked. */
  _key_scf_hizmetkart_yiyecek: Key;
  /** The service under which drinks are booked. */
  _key_scf_hizmetkart_icecek: Key;
  /** The service under which cover charges are booked. */
  _key_scf_hizmetkart_kuver: Key;
  /** The service under which all else is booked. */
  _key_scf_hizmetkart_muhtelif: Key;
  /** Whether guests can pay cash in foreign currencies. */
  dovizlitahsilat: YesNo;
  /** Whether a bill can be charged to an account. */
  tahsilattaacikhesap: YesNo;
  /** Whether a discount can be given when a bill is paid. */
  tahsilattaindirim: YesNo;
}

/** A hall with its tables, in the answer with the whole menu. */
export interface Hall {
  _key: Key;
  /** Name of the hall. */
  salonadi: string;
  /** The branch. */
  _key_sis_sube: Key;
  /** Number of the price that holds in this hall, "1" to "10"; "0" if the hall has none of its own. */
  uygulanacakfiyat: string;
  /** Whether each new table is charged a cover. */
  kuverotomatikuygula: YesNo;
  /** How the cover is charged. K: for each guest, S: once for the table, Y: in percent of the order. */
  kuvercinsi: string;
  /** Cover charge: an amount, or a percentage. */
  kuverdefaultdeger: Decimal;
  /** Name of the cover charge on the bill. */
  kuveraciklama: string;
  /** How many tables it has. */
  masasayisi: number;
  /** Its tables. */
  __masalar: HallTable[];
}

/** A table, in the answer with the whole menu. */
export interface HallTable {
  _key: Key;
  /** Number of the table: a text such as "12" or "B3". */
  masano: string;
}

/** A heading of the menu with its dishes. A code with a point, "10.2", belongs to the heading "10". */
export interface MenuHeading {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  aciklama: string;
  /** Group of headings, such as kitchen or bar. */
  ustgrup: string;
  /** Whether it has headings of its own. */
  anamenu: YesNo;
  /** Its dishes. */
  __urunler: Dish[];
}

/** A product that the restaurant sells, with its prices in the main unit. */
export interface Dish {
  _key: Key;
  /** Name. */
  aciklama: string;
  /** VAT rate, in percent. */
  kdvsatis: Decimal;
  /** I: a drink, Y: food. */
  yiyecekicecek: string;
  /** Currencies of the prices: the first is that of `fiyat1`. */
  _key_sis_doviz_bilgi: Key[];
  /** Its ten prices: `fiyat1` to `fiyat10`. */
  [price: `fiyat${number}`]: Decimal | number;
  /** Whether the price of the same number includes the VAT. H: without VAT, D: with VAT. */
  [taxState: `kdvdurumu${number}`]: string;
  /** Price in the branch with this key, which replaces all others; 0 for none. */
  [branchPrice: `subefiyat_${string}`]: Decimal | number;
}

/** The open order of a table, in the answer with all open orders of a hall. */
export interface OpenOrder {
  _key: Key;
  /** The table. */
  _key_rst_masa: Key;
  /** What is still to be paid, in the main currency. */
  siparistutari: Decimal;
  /** What was paid in advance: a negative amount. */
  onodemetutari: Decimal;
  /** Note about the table. */
  masanotu: string;
  /** Number of guests. */
  kisisayisi: number | string;
  /** The account that the order is charged to. */
  _key_scf_carikart: Key;
  /** Account's code. */
  carikartkodu: string;
  /** Account's name. */
  cariunvan: string;
  /** The account whose orders nobody pays for. */
  _key_rst_odenmez: Key;
  /** Name of the account whose orders nobody pays for. */
  odenmezadsoyad: string;
  /** The hotel guest's card that the order is charged to. */
  _key_ote_poskarti: Key;
  /** Number of the hotel guest's room. */
  odano: string;
  /** The course that the kitchen was called for last, "-1" for none. */
  sonyazdirilanmars: string | number;
  /** Whether this person's bill was printed: `hesapalindi1` to `hesapalindi10`. "" if nothing stands on it. */
  [billOfPerson: `hesapalindi${string}`]: string;
}

/** A cheaper price of a dish, or a discount on it: as the server offers it when the dish is ordered. */
export interface DishCampaign {
  /** The campaign. */
  _key_rst_kampanya: Key;
  /** Name of the campaign. */
  aciklama: string;
  /** Number of the price that it sells the dish for; another value if it has a fixed price. */
  fiyattipi: string;
  /** Fixed price. */
  sabitfiyat: Decimal;
  /** Currency of the fixed price; 0 for the main one. */
  dovizkey: Key;
  /** Discount, in percent. */
  indirimorani: Decimal;
}

/** An account whose orders nobody pays for, such as staff meals, as `rst_odenmez_getir` sends it. */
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

/** A line of an order, paid or not: an item in `m_kalemler` of `rst_siparis_getir`. */
export interface RestaurantOrderLine {
  _key: Key;
  /** Kind of line. S: a dish, İ: a discount on the whole bill, K: cover charge, O: money paid in advance. */
  kalemturu: 'S' | 'İ' | 'K' | 'O';
  /** Name of the dish; of other kinds of lines what they are for. */
  stokadi: string;
  /** Quantity. */
  miktar: Decimal;
  /** Price of a whole portion, in the line's own currency. */
  birimfiyati: Decimal;
  /** Discount, in percent. 100: the dish is a treat. */
  indirimorani: Decimal;
  /** Size of the portion: 1 for a usual one, 0.5 for half of it. */
  porsiyon: Decimal;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** The product. */
  _key_scf_stokkart: Linked<Product>;
  /** Notes to the kitchen that were picked from the dish's list. */
  _key_rst_siparisnotu: (Key | Linked)[];
  /** Ingredients that the kitchen leaves out. */
  __cikarilacakurunler: LeftOutIngredient[];
  /** Further notes to the kitchen, as typed. */
  digersiparisnotlari: string;
  /** On which of the table's bills it stands: "1" to "10". */
  kisino: string;
  /** Course with which the kitchen serves it: "0" to "4". */
  mars: string;
  /** When the dish is to come. Ö: before the others, S: after them, N: as usual. */
  siparisgeliszamani: string;
  /** 1st price of the dish. There are ten: `fiyat1` to `fiyat10`. */
  fiyat1: Decimal;
  /** 3rd price of the dish. */
  fiyat3: Decimal;
  /** VAT rate, in percent. */
  kdv: Decimal;
  /** Whether prices include the VAT. H: without VAT, D: with VAT. */
  kdvdurumu: 'H' | 'D';
  /** The waiter. */
  _key_rst_garson?: Linked;
  /** Amount after the discount, with VAT, in the main currency. */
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
  /** The hall. */
  _key_rst_salon: Linked;
  /** The table. */
  _key_rst_masa: Linked;
  /** The waiter; of a delivery its courier. */
  _key_rst_garson: Linked<WaiterRow>;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The hotel guest's card that it is charged to. */
  _key_ote_poskarti: Linked;
  /** The account whose orders nobody pays for. */
  _key_rst_odenmez: Linked<UnpaidAccount>;
  /** Number of adults or guests. */
  kisisayisi: number;
  /** Note about the table. */
  masanotu: string;
  /** Amount paid in cash. */
  nakitodenen: Decimal;
  /** Total amount of the order in the main currency, paid or not. */
  tumsiparistutari: Decimal;
  /** Numbers of the persons whose bills were printed. */
  hesap: unknown[];
  /** Lines. */
  m_kalemler: RestaurantOrderLine[];
  /** When it was added. */
  _cdate: DayAndTime;
  /** The branch. */
  _key_sis_sube?: Linked<Branch>;
  /** Progress of a platform's delivery. B: waits for a courier, Y: on its way, T: delivered, İ: cancelled. */
  kuryedurum?: string;
  /** Answer to the platform "Yemeksepeti". H: the restaurant has refused the order. */
  yscevap?: string;
  /** Answer to the platform "Getir". H: the restaurant has refused the order. */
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
  /** Name of the hall. */
  salonadi: string;
  /** Number of the table. */
  masano: string;
  /** Kind. */
  turu: string;
  /** Name of the last waiter. */
  songarsonadi: string;
}
