import type { Key, Row } from '../keys';
import type { Account } from './accounts';
import type { AnyDocumentRow } from './documents';
import type { Branch, Currency, OperationType, Warehouse } from './system';
import type { Day, DayAndTime, Decimal, Linked, Listed, Time, TrueFalse, YesNo } from './values';

/** A design for labels, as `etk_etiket_tasarim_getir` sends it. */
export interface LabelDesign {
  _key: Key;
  /** Name of the design. */
  tasarimadi: string;
  /** Kind of paper. */
  kagittipi: string;
  /** Width of the paper in millimetres. */
  kagitgenislik: Decimal;
  /** Height of the paper in millimetres. */
  kagityukseklik: Decimal;
  /** Number of rows on a sheet. */
  satirsayisi: number;
  /** Number of columns on a sheet. */
  sutunsayisi: number;
  /** Code of the report that prints the label. */
  etiketraporu: string;
  /** Day of departure. */
  ayrilistarihi: Day;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `etk_etiket_tasarim_listele`. */
export type LabelDesignRow = Listed<LabelDesign>;

/** One of a product's barcodes, for printing labels. */
export interface LabelBarcode {
  /** The barcode itself. */
  barkod: string;
  /** Number of labels to print. */
  adedi: string | number;
  /** The variant that it stands for; for a box the variants in it: "[Mavi S x 2 adet] - [Mavi M x 1 adet]". */
  varyantbilgi?: string;
  /** How many main units its unit has: 12 for a box of 12 pieces. */
  carpan?: Decimal;
}

/** The barcodes of a product by unit, which labels are printed from. */
export interface LabelBarcodes {
  /** Key and name of each unit. */
  __birimcombo: [Key, ...unknown[]][];
  /** The barcodes of the unit whose key stands in the name. */
  [barcodesOfUnit: `birim_${string}`]: LabelBarcode[];
}

/** A price for some products or customers, for a time, as `scf_fiyatkart_getir` sends it. */
export interface PriceCard {
  _key: Key;
  /** Kind. */
  turu: string;
  /** The campaign. */
  _key_scf_kampanya: Linked;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The product or service. */
  _key_scf_kart: Linked;
  /** Priority. */
  oncelik: number;
  /** First day. */
  bastarih: Day;
  /** Last day. */
  bittarih: Day;
  /** How the price is given. 1: `birimfiyat`, a price of its own; 2: a percentage of the product's price. */
  fiyatturu: '1' | '2';
  /** "+" or "-": whether the percentage is added or taken off. */
  fiyatartieksi: string;
  /** Percentage by which the price is changed. */
  fiyatyuzde: Decimal;
  /** Price of the main unit, before the percentage. */
  birimfiyat: Decimal;
  /** Price of the main unit with the percentage taken off. */
  birimfiyatindirimli: Decimal;
  /** Whether `birimfiyat` includes the VAT. H: without VAT, D: with VAT. */
  kdv: 'H' | 'D';
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `scf_fiyatkart_listele`. */
export interface PriceCardRow extends Listed<PriceCard> {
  /** Name of the branch. */
  subeadi: string;
  /** Name of the currency. */
  doviz: string;
}

/** A movement of a service: a row of `scf_hizmetkart_hareket_listele`. */
export interface ServiceMovement {
  _key: Key;
  /** Kind, in words. */
  turu_txt: string;
  /** Date. */
  tarih: Day;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Number of the printed invoice or dispatch note. */
  belgeno2: string;
  /** Name of the branch. */
  sube: string;
  /** Name of the warehouse. */
  depo: string;
  /** Account's name. */
  cariunvan: string;
  /** Quantity. */
  miktar: Decimal;
  /** Unit. */
  birim: string;
  /** Price of a unit. */
  birimfiyati: Decimal;
  /** Name of the currency. */
  doviz: string;
  /** Amount. */
  tutari: Decimal;
}

/** An item in `m_birimler` of `scf_hizmetkart_getir`. */
export interface ServiceItemUnit {
  /** Quantity. */
  miktar: Decimal;
  /** 1st price. */
  fiyat1: Decimal;
  /** Whether the 1st price includes the VAT. H: without VAT, D: with VAT. */
  kdvdurumu1: 'H' | 'D';
  _key: Key;
}

/** A service that is sold or bought, as `scf_hizmetkart_getir` sends it. */
export interface ServiceItem {
  _key: Key;
  /** Code of the service. */
  hizmetkartkodu: string;
  /** Description. */
  aciklama: string;
  /** Whether the service is sold or bought. V: sold, A: bought. */
  hizmetkartturu: 'V' | 'A';
  /** Whether the service is sold or bought, in words. */
  hizmetkartturuack: string;
  /** VAT rate when it is sold, in percent. */
  kdvsatis: Decimal;
  /** VAT rate when it is bought, in percent. */
  kdvalis: Decimal;
  /** VAT rate when it is sold wholesale, in percent. */
  kdvsatistoptan: Decimal;
  /** Units, the main one first. */
  m_birimler: ServiceItemUnit[];
}

/** A row of `scf_hizmetkart_listele`. */
export interface ServiceItemRow extends Listed<ServiceItem> {
  /** Code of the product. */
  stokkartkodu: string;
  /** The company's second own code for it. */
  ozelkod2: string;
  /** Name of the company. */
  firma: string;
  /** Quantity. */
  miktar: Decimal;
  /** Amount. */
  tutar: Decimal;
  /** Name of the unit. */
  birimadi: string;
  /** 1st price. */
  fiyat1: Decimal;
  /** Whether the 1st price includes the VAT. H: without VAT, D: with VAT. */
  kdvdurumu1: 'H' | 'D';
  /** Name of the first price's currency. */
  doviz1: string;
}

/** A serial number or a lot of a product, as `scf_serilot_getir` sends it. */
export interface SerialOrLot {
  _key: Key;
  /** S: serial number, L: lot. */
  turu: 'S' | 'L';
  /** The serial or lot number itself. */
  numarasi: string;
  /** Description. */
  aciklama: string;
  /** Date. */
  tarih: Day;
  /** The product. */
  _key_kalemturu: Linked<Product>;
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A serial number in the list: a row of `scf_seri_listele`. */
export interface SerialRow extends Listed<SerialOrLot> {
  /** Quantity in stock: 1 or 0 for a serial number. */
  miktar: Decimal;
  /** Whether it is in stock, in words. */
  sldurumu: string;
  /** Name of the branch whose warehouse it was in last. */
  subeadi: string;
  /** Code of the product. */
  stokkodu: string;
  /** Name of the product. */
  stokaciklama: string;
  /** Name of the supplier. */
  aliscariunvan: string;
  /** Name of the customer. */
  satiscariunvan: string;
  /** Name of the warehouse that it was in last. */
  depo: string;
  /** Name of the warehouse that it was in last. */
  depoadi: string;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** A lot in the list, with the same fields as a serial number: a row of `scf_lot_listele`. */
export interface LotRow extends SerialRow {}

/** Descriptions of the codes with which the company groups its products, by their kinds M1 to M11. */
type ProductCodes = { [Kind in 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10 | 11 as `M${Kind}`]: string };

/** A line of a document whose goods are put on shelves or fetched: a row of `scf_rafyeri_fisi_belge_kalemleri_listele`. */
export interface ShelfSlipDocumentLine extends ProductCodes {
  _key: Key;
  /** The line that it was made from. */
  _key_kalem: Key;
  /** Number. */
  fisno: string;
  /** Place in the order of lines. */
  sirano: number;
  /** Code of the product. */
  stokkartkodu: string;
  /** Name of the product. */
  stokkartaciklama: string;
  /** Quantity that is still to be moved. */
  kalanmiktar: Decimal;
  /** Name of the unit. */
  birimadi: string;
  /** How the product is found. B: by its barcode, S: by serial number, L: by lot. */
  takip: 'B' | 'S' | 'L';
  /** Barcodes. */
  barkodlar: string;
  /** Whether the warehouse has shelves. */
  rafyeritakibi: TrueFalse;
  /** Code of a shelf that the product lies on. */
  rafyerikodu: string;
  /** Description of the shelf that it was put on last. */
  sonrafyeri: string;
  /** Brand. */
  marka: string;
  /** The product. */
  _key_scf_stokkart: Key;
  /** The unit, one of the product's own. */
  _key_scf_stokkart_birimleri: Key;
  /** The dispatch note's line that it was made from. */
  _key_scf_irsaliye_kalemi: Key;
  /** The invoice's line that it was made from. */
  _key_scf_fatura_kalemi: Key;
  /** The order's line that it was made from. */
  _key_scf_siparis_kalemi: Key;
  /** The material slip's line that it was made from. */
  _key_scf_malzeme_fisi_kalemi: Key;
}

/** A quantity that was put on a shelf, taken from it or moved to another: a row of `scf_rafyeri_fisi_islemler_listele`. */
export interface ShelfMovement {
  _key: Key;
  /** The shelf slip. */
  _key_scf_rafyeri_fisi: Key;
  /** The line of a document that the quantity belongs to; 0 if there is none. */
  _key_kalem: Key;
  /** The order's line that the quantity belongs to; 0 if there is none. */
  _key_scf_siparis_kalemi: Key;
  /** The product. */
  _key_scf_stokkart: Key;
  /** The unit, one of the product's own. */
  _key_scf_stokkart_birimleri: Key;
  /** The shelf. */
  _key_scf_rafyeri: Key;
  /** The shelf that the products were moved to; 0 unless they went from shelf to shelf. */
  _key_scf_rafyeri_dest: Key;
  /** Quantity, in the unit `birimadi`. */
  miktar: Decimal;
  /** When it was added. */
  _cdate: DayAndTime;
  /** Code of the product. */
  stokkartkodu: string;
  /** Name of the product. */
  stokkartaciklama: string;
  /** Name of the unit. */
  birimadi: string;
  /** Code of the shelf; "A-01-01 > B-02-01" for products that were moved between shelves. */
  rafyerikodu: string;
}

/** A serial or lot of a shelf movement: a row of `scf_rafyeri_fisi_islemler_serilot_listele`. */
export interface ShelfMovementSerialOrLot {
  _key: Key;
  /** The serial or lot number itself. */
  numarasi: string;
  /** S: serial number, L: lot. */
  turu: 'S' | 'L';
  /** Quantity, in the product's main unit. */
  miktar: Decimal;
  /** Name of the product. */
  aciklama: string;
  /** The shelf movement. */
  _key_scf_rafyeri_fisi_kalemi: Key;
}

/** How much of a product lies on a shelf: a row of `scf_rafyeri_stok_miktar_listele`. */
export interface ShelfStockLevel {
  /** The shelf. */
  _key_scf_rafyeri: Key;
  /** The product. */
  _key_scf_stokkart: Key;
  /** Code of the shelf. */
  kod: string;
  /** Code of the shelf. */
  rafyerikodu: string;
  /** Code of the product. */
  stokkartkodu: string;
  /** Name of the product. */
  stokaciklama: string;
  /** Quantity on the shelf. */
  rafyerimiktar: Decimal;
  /** Name of the unit. */
  birimadi: string;
}

/** How much of a serial or lot lies on a shelf: a row of `scf_rafyeri_serilot_miktar_listele`. */
export interface ShelfSerialOrLotLevel {
  /** "Seri" or "Lot". */
  turu: string;
  /** The serial or lot number itself. */
  serinumarasi: string;
  /** Quantity on the shelf. */
  rafyerimiktar: Decimal;
  /** Code of the shelf. */
  rafyerikodu: string;
}

/** A product that was scanned for a shelf slip without documents. */
export interface ScannedShelfProduct {
  /** Key of the product. */
  _key: Key;
  /** How the product is found. B: by its barcode, S: by serial number, L: by lot. */
  takip?: 'B' | 'S' | 'L';
  /** S or L if a serial number (S) or lot (L) was scanned. */
  turu?: 'S' | 'L';
  /** Quantity to propose: for a lot what the warehouse has of it. */
  kalanmiktar?: Decimal;
  /** Key of the main unit. */
  anabirimkey: Key;
  /** Key of the unit that the scanned barcode stands for. */
  birimkey?: Key;
  /** Name of the product. */
  aciklama?: string;
  /** Name of the product, in some answers. */
  stokaciklama?: string;
  /** Name of the unit. */
  birimadi?: string;
}

/** What `scf_rafyeri_fisi_islem` can do for a shelf slip: each value of its argument `islem`, with the rows of its answer. */
export interface ShelfSlipOperations {
  /** Fetches the documents with these keys. */
  belgelerigetir: AnyDocumentRow;
  /** Finds the lines of documents for a barcode. */
  barkodkontrol: ShelfSlipDocumentLine;
  /** Finds the lines of documents for a serial or lot. */
  serilotkontrol: ShelfSlipDocumentLine;
  /** Finds the product for a barcode. */
  barkodokutuldu: ScannedShelfProduct;
  /** Finds the product with this code. */
  stokkoduokutuldu: ScannedShelfProduct;
  /** Finds the product for a serial or lot. */
  serilotokutuldu: ScannedShelfProduct;
  /** Finds the shelf with this code. */
  rafbarkod: Pick<Shelf, '_key' | 'kod'>;
  /** Lists the shelves that a product, or one serial or lot of it, lies on. */
  mevcutrafyerleri: Pick<ShelfStockLevel, '_key_scf_rafyeri'> & Partial<ShelfStockLevel>;
  /** Tells how much of a lot is still to be moved for a document's line, in the main unit. */
  lotmiktar: Pick<ShelfSlipDocumentLine, 'kalanmiktar'>;
  /** Tells for each document whether all of its products have been moved. */
  belgesevkkontrol: { _key: Key; fisno: string; rafyerisevkedildi: YesNo };
  /** Lists what a slip has moved for orders. */
  sipariskalemisevk: ShelfSlipOrderQuantity;
  /** Lists the documents that were made for a slip. */
  yazdirilacakbelgeler: { _key: Key };
  /** Closes a slip. */
  fisikapat: never;
  /** Deletes a shelf movement. */
  islemsil: never;
  /** Deletes serials or lots of a shelf movement. */
  serilotislemsil: never;
}

/** A quantity that a shelf slip has moved for an order's line. A line can have several. */
export interface ShelfSlipOrderQuantity {
  /** The order's line. */
  _key_scf_siparis_kalemi: Key;
  /** Quantity, in the product's main unit. */
  anamiktar: Decimal;
  /** Whether all of it has been moved. */
  rafyerisevkedildi: YesNo;
}

/**
 * A slip with which products are put onto shelves, taken from them or moved between them, as `scf_rafyeri_fisi_getir`
 * sends it.
 */
export interface ShelfSlip {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Description. */
  aciklama: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** What is done. 1: put onto shelves, 2: taken from them, 3: moved between them. */
  turu: '1' | '2' | '3';
  /** Kind of its documents. 0: none, 1: dispatch notes, 2: invoices, 3: orders, 4: material slips. */
  belgeturu: '0' | '1' | '2' | '3' | '4';
  /** Whether it is finished. 1: open, 2: closed. */
  surec: '1' | '2';
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** Documents whose products are moved. */
  _key_scf_belgeler: Key[];
  /** When it was added. */
  _cdate: DayAndTime;
}

/** A row of `scf_rafyeri_fisi_listele`. */
export interface ShelfSlipRow extends Listed<ShelfSlip> {
  /** Kind, in words. */
  turuack: string;
  /** Whether it is finished, in words. */
  surecack: string;
  /** Name of the warehouse. */
  depo: string;
  /** Name of the warehouse. */
  depoadi: string;
}

/** A shelf, as `scf_rafyeri_getir` sends it. */
export interface Shelf {
  _key: Key;
  /** Code. */
  kod: string;
  /** Description. */
  aciklama: string;
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** Width in centimetres. */
  en: Decimal;
  /** Length in centimetres. */
  boy: Decimal;
  /** Greatest net weight that it takes, in kilograms. */
  maxnetagirlik: Decimal;
  /** Greatest volume weight that it takes. */
  maxdesi: Decimal;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** When it was added. */
  _cdate: DayAndTime;
}

/** A row of `scf_rafyeri_listele`. */
export interface ShelfRow extends Listed<Shelf> {
  /** The product, if the shelves of one product were asked for. */
  _key_scf_stokkart?: Key;
  /** Name of the warehouse. */
  depo: string;
  /** Name of the warehouse. */
  depoadi: string;
}

/** What was counted of a product in one unit, as `scf_sayimfisi_kalemi_getir` sends it. */
export interface StocktakeLine {
  _key: Key;
  /** The stocktake. */
  _key_scf_sayimfisi: Key;
  /** The product. */
  _key_scf_stokkart: Linked<Product>;
  /** The unit, one of the product's own. */
  _key_scf_stokkart_birimleri: Linked<ProductUnit>;
  /** Counted quantity, in that unit. */
  sayimmiktari: Decimal;
}

/** A row of `scf_sayimfisi_kalemi_listele`. */
export interface StocktakeLineRow extends Listed<StocktakeLine> {
  /** Code of the product. */
  stokkodu: string;
  /** Name of the product. */
  stokadi: string;
  /** Name of the unit. */
  birimadi: string;
  /** Counted quantity, in the product's main unit. */
  anamiktar: Decimal;
  /** Number of features that the product's variants differ in; 0 if it has no variants. */
  ozelliksayisi: number;
  /** Whether it is tracked by serial or lot. -: none, S: serial, L: lot. */
  takip: '-' | 'S' | 'L';
}

/** What a stocktake's line has of one variant: a row of `scf_sayimfisi_kalemi_varyant_listele`. */
export interface StocktakeVariant {
  _key: Key;
  /** The stocktake's line. */
  _key_scf_sayimfisi_kalemi: Key;
  /** Name of the variant, such as "Kırmızı - M". */
  ozellikaciklamalari: string;
  /** Counted quantity. */
  miktar: Decimal;
}

/** What a stocktake's line has of one serial or lot: a row of `scf_sayimfisi_kalemi_serilot_listele`. */
export interface StocktakeSerialOrLot {
  _key: Key;
  /** The stocktake's line. */
  _key_scf_sayimfisi_kalemi: Key;
  /** The serial or lot number itself. */
  numarasi: string;
  /** Counted quantity. */
  miktar: Decimal;
}

/** A stocktake, as `scf_sayimfisi_getir` sends it. */
export interface Stocktake {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Description. */
  aciklama: string;
  /** State. 1: being counted, 2: finished. */
  durum: '1' | '2';
  /** Date. */
  tarih: Day;
  /** Which of a product's two stock levels the counted quantity is compared with: the field's name in `ProductRow`. */
  farkmiktarturu: 'fiili_stok' | 'gercek_stok';
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** Type of operation. */
  _key_sis_ust_islem_turu: Linked<OperationType>;
}

/** A row of `scf_sayimfisi_listele`. */
export interface StocktakeRow extends Listed<Stocktake> {
  /** The branch. */
  _key_sis_sube: Key;
  /** Kind of the material slips that the server writes for surplus products when the stocktake is finished. */
  turu: string;
  /** Name of the warehouse. */
  depoadi: string;
  /** Which stock level the counted quantity is compared with, in words: "Fiili" or "Gerçek". */
  farkmiktarturuack: string;
  /** Name of the warehouse. */
  depo: string;
  /** State, in words. */
  durumack: string;
}

/** A movement of a product: a row of `scf_stokkart_hareket_listele`. */
export interface ProductMovement {
  /** Kind, in words. */
  turuack: string;
  /** Date. */
  tarih: Day;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Number of the printed invoice or dispatch note. */
  belgeno2: string;
  /** The branch. */
  _key_sis_sube: Key;
  /** The invoice. */
  _key_scf_fatura?: Key;
  _key: Key;
  /** The product. */
  _key_scf_stokkart: Key;
  /** The warehouse. */
  _key_sis_depo: Key;
  /** Quantity. */
  miktar: Decimal;
  /** Unit. */
  birim: string;
  /** Price of a unit. */
  birimfiyati: Decimal;
  /** Amount. */
  tutari: Decimal;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Key;
  /** Number of the invoice. */
  faturano: string;
  /** Note. */
  bilgi: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Name of the branch. */
  sube: string;
  /** Name of the warehouse. */
  depo: string;
  /** Name of the warehouse. */
  depoadi: string;
  /** Name of the currency. */
  doviz: string;
  /** Name. */
  unvan: string;
  /** The dispatch note. */
  _key_scf_irsaliye?: Key;
  /** The slip that moves goods in or between warehouses. */
  _key_scf_malzeme_fisi?: Key;
}

/** An item in `m_barkodlar` of `m_birimler` in `scf_stokkart_getir`. */
export interface ProductUnitBarcode {
  /** Barcode. For a scales label only its first digits, which stand for the product. */
  barkod: string;
  /** Kind of barcode. M: on a scales label, with the weight in its last digits; others stand for the unit itself. */
  turu: string;
  /** How many decimals the weight on a scales label has. */
  ondalik: Decimal;
  /** Whether scales know it. */
  teraziyegonder: YesNo;
  _key: Key;
}

/** Number of one of the ten prices that a unit has. */
export type PriceNumber = 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10;
/** Ten prices, each with the word whether it includes the VAT. H: without VAT, D: with VAT. */
type TenPrices = { [Number in PriceNumber as `fiyat${Number}`]: Decimal } & {
  [Number in PriceNumber as `kdvdurumu${Number}`]: 'H' | 'D';
};
type CurrenciesOfPrices = { [Number in PriceNumber as `_key_sis_doviz${Number}`]: Linked<Currency> };
type CurrencyNamesOfPrices = { [Number in PriceNumber as `doviz${Number}`]: string };

/** An item in `m_birimler` of `scf_stokkart_getir`. */
export interface ProductUnit extends TenPrices, CurrenciesOfPrices {
  /** The unit. */
  _key_sis_stok_birim_listesi: Linked<Unit>;
  /** Whether it is the main unit. 1: yes, 0: no. */
  anabirim: '1' | '0';
  /** How `miktar` is meant. CP: the unit has so many main units, BL: a main unit has so many of the unit. */
  oranlama: 'CP' | 'BL';
  /** Factor between this unit and the main unit: 12 for a box of 12 pieces. */
  miktar: Decimal;
  /** 1st price. */
  fiyat1: Decimal;
  /** Whether the 1st price includes the VAT. H: without VAT, D: with VAT. */
  kdvdurumu1: 'H' | 'D';
  /** 3rd price. */
  fiyat3: Decimal;
  /** 4th price. */
  fiyat4: Decimal;
  /** 5th price. */
  fiyat5: Decimal;
  /** Barcodes. */
  m_barkodlar: ProductUnitBarcode[];
  _key: Key;
}

/** A unit of a product with its factor: a row of `scf_stokkart_birimleri_listele`. */
export interface ProductUnitRow {
  _key: Key;
  /** The product. */
  _key_scf_stokkart: Key;
  /** Code of the unit, such as "AD". */
  birimkod: string;
  /** Name of the unit. */
  birimadi: string;
  /** How many main units it has: 12 for a box of 12 pieces. */
  carpan: Decimal;
  /** The branch that slips for the product usually are for. */
  _alt_key_sis_sube: Key;
  /** The warehouse that slips for the product usually are for. */
  _alt_key_sis_depo: Key;
}

type VariantKeys = {
  [Number in 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 as `_key_scf_stokkart_ozellik${Number}`]?: Key;
};
/** What a variant differs in: up to nine features such as colour and size, each with its key and its name. */
export type VariantFeatures = VariantKeys & {
  [Number in 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 as `aciklama${Number}`]?: string;
};

/** One value of a feature, such as the colour red. */
export interface FeatureValue {
  _key: Key;
  /** Name. */
  aciklama: string;
}

/** A variant of a product, in its `m_varyantlar`: the values of up to nine features, "" for those that it lacks. */
export type ProductVariant = {
  _key: Key;
  /** How many of this variant are in a pack of mixed ones. */
  asorti?: Decimal | number;
} & {
  [Number in 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 as `_key_scf_stokkart_ozellik${Number}`]?:
    | Linked<FeatureValue>
    | '';
};

/** A variant that a barcode stands for. */
export type ScannedVariant = VariantFeatures & {
  /** Quantity that the barcode stands for. */
  miktar: Decimal;
};

/** What the server finds for a barcode: an item in the answer of `scf_barkod_okut`. */
export interface BarcodeResult {
  /** The barcode itself. */
  barkod?: string;
  /** The product with its units. */
  stokkart?: Product;
  /** Key and name of each unit that the product has. */
  birimcomboinit?: [Key, string][];
  /** The unit that the barcode stands for. */
  _key_secilibirim?: Key;
  /** The variants that the barcode stands for. */
  varyantbilgi?: ScannedVariant[];
  /** S or L if the barcode itself names a serial (S) or lot (L). */
  takip?: string;
  /** The serial or lot that the barcode names. */
  numarasi?: string;
  /** Quantity that the barcode names, such as the lot's. */
  miktar?: Decimal;
}

/** A product, as `scf_stokkart_getir` sends it. */
export interface Product {
  _key: Key;
  /** Kind of product. TCR: merchandise, HMD: raw material, MML: finished product, YMML: semi-finished product, DPZ: with deposit, KK: mixed box. */
  stokkartturu: 'TCR' | 'HMD' | 'MML' | 'YMML' | 'DPZ' | 'KK';
  /** Whether it is tracked by serial or lot. -: none, S: serial, L: lot. */
  takip: '-' | 'S' | 'L';
  /** Whether its serials are made by the company. */
  seriuretim: YesNo;
  /** Beginning of its serials. */
  seriprefix: string;
  /** VAT rate when it is sold, in percent. */
  kdvsatis: Decimal;
  /** The shop's product group. */
  _key_scf_magaza_urun_grubu: Linked;
  /** Group of the menu. */
  _key_rst_menugrubu: Linked;
  /** Whether medicines are tracked by square barcodes. */
  karebarkod: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Units. */
  m_birimler: ProductUnit[];
  /** Suppliers. */
  m_tedarikciler: Row[];
  /** Products that can replace it. */
  m_alternatifler: Row[];
  /** Products that come with it. */
  m_ekmalzemeler: Row[];
  /** Categories. */
  m_kategoriler: Row[];
  /** Code of the product. */
  stokkartkodu: string;
  /** Description. */
  aciklama: string;
}

/** A row of `scf_stokkart_listele`. */
export interface ProductRow extends Listed<Product>, TenPrices, CurrencyNamesOfPrices {
  /** Stock level: what is in the warehouse. */
  fiili_stok: Decimal;
  /** The ERP's second stock level ("gerçek"), which a stocktake can be compared with, too. */
  gercek_stok: Decimal;
  /** Name of the company. */
  firmaadi: string;
  /** Number of features that its variants differ in. */
  ozelliksayisi: number;
  /** The company's second own code for it. */
  ozelkod2: string;
  /** Name of the unit. */
  birimadi: string;
  /** Name of the main unit. */
  anabirimadi: string;
  /** Key of the main unit. */
  anabirimkey: Key;
  /** Key and name of each unit that the product has. */
  birim_listesi: [Key, string][];
  /** Barcode. */
  barkodu: string;
  /** Barcode of the main unit. */
  anabarkod: string;
  /** 1st price. */
  fiyat1: Decimal;
  /** Whether the 1st price includes the VAT. H: without VAT, D: with VAT. */
  kdvdurumu1: 'H' | 'D';
  /** Name of the first price's currency. */
  doviz1: string;
  /** 3rd price. */
  fiyat3: Decimal;
  /** 4th price. */
  fiyat4: Decimal;
  /** 5th price. */
  fiyat5: Decimal;
  /** Brand. */
  marka: string;
}

/** An item in `m_kalemler` of `scf_uretim_fisi_getir`. */
export interface ProductionSlipLine {
  /** The product. */
  _key_scf_stokkart: Linked<Product>;
  /** The unit, one of the product's own. */
  _key_scf_stokkart_birimleri: Linked;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Quantity. */
  miktar: Decimal;
  /** Quantity that will be used, with what gets lost. */
  kullanilacak: Decimal;
  /** Percentage that gets lost. */
  fireorani: Decimal;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Price of a unit. */
  birimfiyati: Decimal;
  /** Price of a unit in the main currency. */
  yerelbirimfiyati: Decimal;
  /** Amount. */
  tutari: Decimal;
  _key: Key;
}

/**
 * A material that the server has computed from the recipe of a product: an item in `m_kalemler` of the answer of
 * `scf_uretim_fisi_fiyat_hesapla`.
 */
export interface ComputedMaterial extends Omit<ProductionSlipLine, '_key' | '_key_scf_stokkart_birimleri'> {
  /** Key and name of each unit that the product has; behind them only the key of the chosen one. */
  _key_scf_stokkart_birimleri: ([Key, string] | Key)[];
}

/** A slip for goods that were produced, as `scf_uretim_fisi_getir` sends it. */
export interface ProductionSlip {
  _key: Key;
  /** Quantity. */
  miktar: Decimal;
  /** The product. */
  _key_scf_stokkart: Linked<Product>;
  /** The unit, one of the product's own. */
  _key_scf_stokkart_birimleri: Linked;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Quantity in the main unit. */
  anamiktar: string;
  /** Which price is taken. 1: 1st price, 2: 2nd price, 3: 3rd price, 4: 4th price, 5: 5th price, 6: 6th price, 7: 7th price, 8: 8th price, 9: 9th price, 10: 10th price, 11: average cost, 12: last purchase price. */
  fiyatturu: '1' | '2' | '3' | '4' | '5' | '6' | '7' | '8' | '9' | '10' | '11' | '12';
  /** Percentage by which the price is changed. */
  fiyatyuzde: Decimal;
  /** Computed price. */
  hesaplananfiyat: Decimal;
  /** Description. */
  aciklama: string;
  /** Lines. */
  m_kalemler: ProductionSlipLine[];
}

/** A row of `scf_uretim_fisi_listele`. */
export interface ProductionSlipRow extends Listed<ProductionSlip> {
  /** Code of the product. */
  stokkartkodu: string;
  /** Name of the product. */
  stokaciklama: string;
  /** Name of the unit. */
  birimadi: string;
  /** Name of the company. */
  firmaadi: string;
  /** Name of the branch. */
  sube: string;
  /** Name of the warehouse. */
  depo: string;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the warehouse. */
  depoadi: string;
}

/** How much there is of a variant, in all of the warehouses that were asked for: a row of `scf_stok_varyant_miktarlari_listele`. */
export interface VariantStockLevel extends VariantKeys {
  _key: Key;
  /** Name of the variant, such as "Kırmızı - M". */
  ozellikler: string;
  /** Barcode of the variant. */
  barkod: string;
  /** Quantity in all of the warehouses. */
  toplammiktar: Decimal;
  /** Quantity in the warehouse whose key stands behind the $. */
  [quantityInWarehouse: `miktar$${string}`]: Decimal;
}

/** How much of a product is in a warehouse: a row of `scf_stok_depo_miktarlari_listele`. */
export interface WarehouseStockLevel {
  /** Key of the warehouse. */
  _key: Key;
  /** The branch. */
  _key_sis_sube: Key;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the warehouse. */
  depoadi: string;
  /** Quantity, in the product's main unit. */
  fiili_stok: Decimal;
}

/** A brand, as `scf_marka_getir` sends it. */
export interface Brand {
  _key: Key;
  /** Code. */
  kod: string;
  /** Name of the brand. */
  marka: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `scf_marka_listele`. */
export interface BrandRow extends Listed<Brand> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** A vehicle that delivers products: a row of `scf_sevkaraci_listele`. */
export interface DeliveryVehicleRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Number plate. */
  plaka: string;
  /** Description. */
  aciklama: string;
  /** Name of the driver. */
  surucuadi: string;
  /** Name of the branch. */
  sube: string;
}

/** A group of products in the company's shops: a row of `scf_magaza_urun_grubu_listele`. */
export interface ShopProductGroupRow {
  _key: Key;
  /** Code with the codes of the groups above it: "01.02" belongs to "01". */
  kodu: string;
  /** Name of the group. */
  aciklama: string;
  /** Colour of its button, such as "#1E8CCC". */
  renk: string;
  /** Whether there are groups in it. */
  anamenu: YesNo;
}

/** A category in the tree of products: a row of `scf_malzeme_urun_agac_kategori_listele`. */
export interface ProductCategoryRow {
  _key: Key;
  /** Name of the category. */
  aciklama: string;
  /** Names of the categories above it. */
  ustler: string;
  /** Names of the categories below it. */
  altlar: string;
  /** Its level in the tree; the highest is "1". */
  seviye: string;
  /** Whether consumers see it in the company's web shop. */
  b2cgoster: YesNo;
  /** Whether other companies see it in the company's web shop. */
  b2bgoster: YesNo;
  /** Name of the user who added it. */
  kullaniciadi: string;
}

/** A unit, as `sis_stok_birim_listesi_getir` sends it. */
export interface Unit {
  _key: Key;
  /** Code of the unit, such as "AD". */
  birimkod: string;
  /** Name of the unit. */
  birimadi: string;
}

/** A row of `sis_stok_birim_listesi_listele`. */
export type UnitRow = Listed<Unit>;

/** A reason for which customers return products: a row of `scf_iadenedeni_listele`. */
export interface ReturnReason {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** The company's own definition of what the parts of a square barcode mean: a row of `scf_karebarkod_listele`. */
export interface BarcodeDefinition {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}
