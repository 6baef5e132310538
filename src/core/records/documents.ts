import type { Key, Row } from '../keys';
import type { Account, AccountAddress, PaymentPlan, Salesperson } from './accounts';
import type { CashBox } from './cash';
import type { Opportunity } from './crm';
import type { PriceCard, Product } from './stock';
import type { Branch, Currency, OperationType, Warehouse } from './system';
import type { Day, DayAndTime, Decimal, Linked, Listed, Time, TrueFalse, YesNo } from './values';

/** An agreed quantity or amount that is still to be bought or sold, as `scf_malzeme_baglantisi_getir` sends it. */
export interface SalesAgreement {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Description. */
  aciklama: string;
  /** Whether a quantity or an amount was agreed, in words. */
  baglantitipi_ack: string;
  /** Whether it is about buying or selling, in words. */
  baglantituru_ack: string;
  /** Agreed amount. */
  baglantitutari: Decimal;
  /** How much of it was used. */
  hareketdeger: Decimal;
  /** What is left of it. */
  kalandeger: Decimal;
}

/** A row of `scf_malzeme_baglantisi_listele`. */
export type SalesAgreementRow = Listed<SalesAgreement>;

/** How much of a line is of one variant: an item in its `m_varyantlar`. */
export interface VariantQuantity {
  _key: Key;
  /** The variant, such as "red, size S". */
  _key_varyant: Linked;
  /** Quantity. */
  miktar: Decimal;
  /** Price of a unit. */
  birimfiyati: Decimal;
}

/** A discount or cost below a document's lines: an item in its `m_altlar`. */
export interface FooterItem {
  _key: Key;
  /** INDR: discount, MSRF: cost. */
  kalemturu: 'INDR' | 'MSRF';
  /** How it acts on the total, such as TDY: a percentage of the total before VAT. */
  turu: string;
  /** Description. */
  aciklama: string;
  /** The discount or cost. */
  _key_kalemturu: Linked;
  /** Percentage. */
  oran: Decimal;
  /** What it comes to, in the main currency. */
  tutar: Decimal;
  /** VAT rate, in percent. */
  kdv: Decimal;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
}

/** A line of a document. */
export interface DocumentLine {
  _key: Key;
  /** Quantity. */
  miktar: Decimal;
  /** 1st discount, in percent. */
  indirim1: Decimal;
  /** 2nd discount, in percent. */
  indirim2: Decimal;
  /** 3rd discount, in percent. */
  indirim3: Decimal;
  /** 4th discount, in percent. */
  indirim4: Decimal;
  /** 5th discount, in percent. */
  indirim5: Decimal;
  /** Part of the VAT that the buyer withholds. */
  kdvtevkifatorani: Decimal;
  /** Special consumption tax by rate. */
  ovorantutari: Decimal;
  /** Special consumption tax by quantity. */
  ovtutartutari: Decimal;
  /** Special consumption tax by quantity, 2nd kind. */
  ovtutartutari2: Decimal;
  /** Sum of the special consumption tax. */
  ovtoplamtutari: Decimal;
  /** Rate of special consumption tax that VAT is added to. */
  ovkdvoran: Decimal;
  /** VAT on the special consumption tax. */
  ovkdvtutar: Decimal;
  /** Code of the VAT that the buyer withholds. */
  kdvtevkifatkodu: string;
  /** Note. */
  note: string;
  /** Day on which the goods are to be delivered. */
  teslimattarihi: Day;
  /** Day on which the goods are needed. */
  ihtiyactarihi: Day;
  /** The company's own field. */
  ozelalan1: string;
  /** Whether the goods are reserved. */
  rezervasyon: string;
  /** Approval. TEKLIF: offered, ANALIZ: being examined, KABUL: accepted, RET: rejected. */
  onay: 'TEKLIF' | 'ANALIZ' | 'KABUL' | 'RET';
  /** Whether the special consumption tax was typed. */
  ovmanuel: string;
  /** The payment plan. */
  _key_scf_odeme_plani: Linked<PaymentPlan>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** The promotion that it was given for. */
  _key_scf_promosyon: Linked;
  /** The price for some products or customers. `siffiyatdegistir`: whether it can't be changed in a document. */
  _key_scf_fiyatkart: Linked<PriceCard & { siffiyatdegistir: string }>;
  /** The offer's line that it was made from. */
  _key_scf_teklif_kalemi: Linked;
  /** The order's line that it was made from. */
  _key_scf_siparis_kalemi: Linked;
  /** The dispatch note's line that it was made from. */
  _key_scf_irsaliye_kalemi: Linked;
  /** The invoice's line that it gives back. */
  _key_scf_fatura_kalemi_iade?: Linked;
  /** The dispatch note's line that it gives back. */
  _key_scf_irsaliye_kalemi_iade?: Linked;
  /** Barcode that was scanned for the line. */
  siparisbarkod: string | number;
  /** Ordered quantity. */
  siparismiktar: Decimal;
  /** 1 if the product has variants. */
  varyantlistok: number;
  /** Serials or lots. */
  m_seriler: Row[];
  /** Quantities by variant. */
  m_varyantlar: VariantQuantity[];
  /** Kind of line: product, service …. */
  kalemturu: string;
  /** VAT rate, in percent. */
  kdv: Decimal;
  /** Price of a unit. */
  birimfiyati: Decimal;
  /** Whether prices include the VAT. H: without VAT, D: with VAT. */
  kdvdurumu: 'H' | 'D';
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Amount. */
  tutari: Decimal;
  /** Quantity in the main unit. */
  anamiktar: Decimal;
  /** Price of a unit in the main currency. */
  yerelbirimfiyati: Decimal;
  /** Price in the main unit. */
  anabirimfiyati: Decimal;
  /** Sum of the discounts. */
  indirimtoplam: Decimal;
  /** Amount of the discount. */
  indirimtutari: Decimal;
  /** Amount of VAT. */
  kdvtutari: Decimal;
  /** VAT that the buyer withholds. */
  kdvtevkifattutari: Decimal;
  /** Total of the line in the main currency. */
  sontutaryerel: Decimal;
}

/** An item in `m_kalemler` of `scf_fatura_getir`. */
export interface InvoiceLine extends DocumentLine {
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Linked<Warehouse>;
  /** The product or service. */
  _key_kalemturu: Linked;
  /** The line's unit. */
  _key_scf_kalem_birimleri: Linked;
  /** The invoice. */
  _key_scf_fatura: Linked<Invoice>;
}

/** An item in `m_kalemler` of `scf_irsaliye_getir`. */
export interface DispatchNoteLine extends DocumentLine {
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Linked<Warehouse>;
  /** The warehouse that goods go to. */
  _key_sis_depo_dest: Linked<Warehouse>;
  /** The product or service. */
  _key_kalemturu: Linked;
  /** The line's unit. */
  _key_scf_kalem_birimleri: Linked;
  /** The dispatch note. */
  _key_scf_irsaliye: Linked<DispatchNote>;
}

/** An item in `m_kalemler` of `scf_siparis_getir`. */
export interface OrderLine extends DocumentLine {
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Linked<Warehouse>;
  /** The product or service. */
  _key_kalemturu: Linked;
  /** The line's unit. */
  _key_scf_kalem_birimleri: Linked;
  /** The order. */
  _key_scf_siparis: Linked<Order>;
}

/** An item in `m_kalemler` of `scf_teklif_getir`. */
export interface OfferLine extends DocumentLine {
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Linked<Warehouse>;
  /** The product or service. */
  _key_kalemturu: Linked;
  /** The line's unit. */
  _key_scf_kalem_birimleri: Linked;
  /** The offer. */
  _key_scf_teklif: Linked<Offer>;
}

/** An item in `m_kalemler` of `scf_malzeme_fisi_getir`. */
export interface MaterialSlipLine extends DocumentLine {
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** The warehouse that goods go to. */
  _key_sis_depo_dest: Linked<Warehouse>;
  /** The product. */
  _key_scf_stokkart: Linked<Product>;
  /** The unit, one of the product's own. */
  _key_scf_stokkart_birimleri: Linked;
  /** The slip that moves goods in or between warehouses. */
  _key_scf_malzeme_fisi: Linked<MaterialSlip>;
}

/** An item in `m_kalemler` of `scf_teslimat_fisi_getir`. */
export interface DeliverySlipLine extends DocumentLine {
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Linked<Warehouse>;
  /** The product or service. */
  _key_kalemturu: Linked;
  /** The line's unit. */
  _key_scf_kalem_birimleri: Linked;
  /** The slip for the delivery of ordered goods. */
  _key_scf_teslimat_fisi: Linked<DeliverySlip>;
}

/** An item in `m_kalemler` of `scf_talep_getir`. */
export interface RequestLine extends DocumentLine {
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** The product. */
  _key_scf_stokkart: Linked<Product>;
  /** The unit, one of the product's own. */
  _key_scf_stokkart_birimleri: Linked;
  /** The request for goods. */
  _key_scf_talep: Linked<Request>;
}

/** What a line has only while its document is open for editing. */
export interface EditedLine {
  /** 1 if the line is free as part of a promotion. */
  hediye: number;
  /** Quantity of an order's line that has left the warehouse, in the main unit. Missing if none has. */
  sevkedilenmiktar: Decimal;
  /** Quantity of a request's line that was ordered. */
  siparismiktari: Decimal;
  /** Quantity of a request's line that was offered. */
  teklifmiktari: Decimal;
  /** What a scanned barcode says of the product's variants, if their quantities have to be entered on a screen of their own. */
  barkodData: unknown;
}

/** A product that a promotion can give: an item in its `hediyestokdetails`. */
export interface PromotionGift {
  _key: Key;
  /** Code of the product. */
  stokkartkodu: string;
  /** Name of the product. */
  aciklama: string;
  /** Key of its unit. */
  birimkey: Key;
}

/** A promotion that fits an open document. */
export interface Promotion {
  _key: Key;
  /** Name. */
  aciklama: string;
  /** What it gives, from 0 (products) to 11. */
  hediyeturu: number | string;
  /** VEYA: only one of the products can be chosen. */
  hediyeoperatoru: string;
  /** How many products it gives each time that it is earned. */
  hediyemiktar: Decimal;
  /** How often the document has earned it. */
  hediyekat: Decimal;
  /** Price of a unit that it gives. */
  hediyebirimfiyat: Decimal;
  /** Amount of the discount that it gives. */
  hediyeindirimtutari: Decimal;
  /** Discount that it gives, in percent. */
  hediyeindirimorani: Decimal;
  /** The products to choose from. */
  hediyestokdetails: PromotionGift[];
}

/** The same of any document. What only some documents have can be missing. */
export type AnyDocumentLine = DocumentLine &
  Partial<
    EditedLine &
      InvoiceLine &
      DispatchNoteLine &
      OrderLine &
      OfferLine &
      MaterialSlipLine &
      DeliverySlipLine &
      RequestLine
  >;

/** What all documents have in common, without their lines. */
export interface DocumentHeader {
  _key: Key;
  /** Kind. */
  turu: string;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Description. */
  aciklama: string;
  /** Type of operation. */
  _key_sis_ust_islem_turu: Linked<OperationType>;
  /** Authority code: who may see it. */
  _key_sis_seviyekodu: Linked;
  /** Rate of the withheld income tax. */
  stopajyuzde: Decimal;
  /** Withheld income tax. */
  stopajtutari: Decimal;
  /** Whether it is locked. */
  kilitli: TrueFalse;
  /** Whether it was cancelled. -: no, X: cancelled. */
  iptal: '-' | 'X';
  /** Whether it is booked in the ledger. -: no, M: yes. */
  muhasebelesme: '-' | 'M';
  /** Lines. */
  m_kalemler: DocumentLine[];
  /** Footer items: discounts and costs below the lines. */
  m_altlar: FooterItem[];
  /** Sum of the discounts. */
  toplamindirim: Decimal;
  /** Sum of the costs. */
  toplammasraf: Decimal;
  /** Total without VAT. */
  toplam: Decimal;
  /** Total with VAT. */
  net: Decimal;
  /** When it was added. */
  _cdate: DayAndTime;
}

/** An invoice, as `scf_fatura_getir` sends it. */
export interface Invoice extends DocumentHeader {
  /** Number of the printed invoice or dispatch note. */
  belgeno2: string;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The account's address. */
  _key_scf_carikart_adresleri: Linked<AccountAddress>;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Linked;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Linked<Branch>;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Linked<Warehouse>;
  /** The payment plan. */
  _key_scf_odeme_plani: Linked<PaymentPlan>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** The cash box. */
  _key_scf_kasa: Linked<CashBox>;
  /** Number of the cash slip. */
  kasafisno: string;
  /** The cash slip's own code. */
  _key_sis_ozelkod_kasafisi: Linked;
  /** The cash slip's authority code. */
  _key_sis_seviyekodu_kasafisi: Linked;
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Linked;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** Number of the dispatch note. */
  irsaliyeno: string;
  /** Scenario of the electronic invoice. */
  efaturasenaryosu: string;
  /** The account's mailboxes for electronic invoices, each with its name. */
  efatalias: unknown[];
  /** Code of the tax exemption. */
  efaturavergimuafiyetkodu: string;
  /** Reason for the tax exemption. */
  efaturavergimuafiyetsebebi: string;
  /** How the e-archive invoice is sent. */
  earsivgonderimsekli: string;
  /** Mail address that the e-archive invoice goes to. */
  earsivgonderimeposta: string;
  /** Date of payment on the e-archive invoice. */
  earsivodemetarihi: Day;
  /** Layout of the e-archive invoice. */
  _key_sis_data_earsivxslt: Linked;
  /** Layout of the electronic invoice. */
  _key_sis_data_efaturaxslt: Linked;
  /** The account's mailboxes for electronic dispatch notes, each with its name. */
  eirsalias: unknown[];
  /** Layout of the electronic dispatch note. */
  _key_sis_data_eirsaliyexslt: Linked;
}

/** A dispatch note, as `scf_irsaliye_getir` sends it. */
export interface DispatchNote extends DocumentHeader {
  /** Number of the printed invoice or dispatch note. */
  belgeno2: string;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The account's address. */
  _key_scf_carikart_adresleri: Linked<AccountAddress>;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Linked;
  /** Whether the other side is an account or the company itself. */
  karsifirma: string;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Linked<Branch>;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Linked<Warehouse>;
  /** The branch that goods go to. */
  _key_sis_sube_dest: Linked<Branch>;
  /** The warehouse that goods go to. */
  _key_sis_depo_dest: Linked<Warehouse>;
  /** The payment plan. */
  _key_scf_odeme_plani: Linked<PaymentPlan>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Linked;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** The account's mailboxes for electronic dispatch notes, each with its name. */
  eirsalias: unknown[];
  /** Scenario of the electronic dispatch note. */
  eirsaliyesenaryosu: string;
  /** Layout of the electronic dispatch note. */
  _key_sis_data_eirsaliyexslt: Linked;
}

/** An order, as `scf_siparis_getir` sends it. */
export interface Order extends DocumentHeader {
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The account's address. */
  _key_scf_carikart_adresleri: Linked<AccountAddress>;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Linked;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Linked<Branch>;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Linked<Warehouse>;
  /** The payment plan. */
  _key_scf_odeme_plani: Linked<PaymentPlan>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** Approval. TEKLIF: offered, ANALIZ: being examined, KABUL: accepted, RET: rejected. */
  onay: 'TEKLIF' | 'ANALIZ' | 'KABUL' | 'RET';
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Linked;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** The possible sale. */
  _key_miy_firsat: Linked<Opportunity>;
  /** Where the order came from: "B2B" or "B2C" for the web shops. */
  orijin?: string;
}

/** An offer, as `scf_teklif_getir` sends it. */
export interface Offer extends DocumentHeader {
  /** Last day on which the offer holds. */
  sontarih: Day;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The account's address. */
  _key_scf_carikart_adresleri: Linked<AccountAddress>;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Linked;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Linked<Branch>;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Linked<Warehouse>;
  /** The payment plan. */
  _key_scf_odeme_plani: Linked<PaymentPlan>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** Approval. TEKLIF: offered, ANALIZ: being examined, KABUL: accepted, RET: rejected. */
  onay: 'TEKLIF' | 'ANALIZ' | 'KABUL' | 'RET';
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The possible sale. */
  _key_miy_firsat: Linked<Opportunity>;
}

/** A material slip, as `scf_malzeme_fisi_getir` sends it. */
export interface MaterialSlip extends DocumentHeader {
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** The branch that goods go to. */
  _key_sis_sube_dest: Linked<Branch>;
  /** The warehouse that goods go to. */
  _key_sis_depo_dest: Linked<Warehouse>;
}

/** A delivery slip, as `scf_teslimat_fisi_getir` sends it. */
export interface DeliverySlip extends DocumentHeader {
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The account's address. */
  _key_scf_carikart_adresleri: Linked<AccountAddress>;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Linked<Branch>;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Linked<Warehouse>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Linked;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Linked;
}

/** A request, as `scf_talep_getir` sends it. */
export interface Request extends DocumentHeader {
  /** Day on which the goods are needed. */
  ihtiyactarihi: Day;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** Approval. TEKLIF: offered, ANALIZ: being examined, KABUL: accepted, RET: rejected. */
  onay: 'TEKLIF' | 'ANALIZ' | 'KABUL' | 'RET';
}

/** The same of any document. What only some documents have can be missing. */
export type AnyDocumentHeader = DocumentHeader &
  Partial<Invoice & DispatchNote & Order & Offer & MaterialSlip & DeliverySlip & Request>;

/** A document in a list. */
export interface DocumentRow {
  _key: Key;
  /** Kind. */
  turu: string;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** The currency. */
  _key_sis_doviz: Key;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Description. */
  aciklama: string;
  /** Type of operation. */
  _key_sis_ust_islem_turu: Key;
  /** Authority code: who may see it. */
  _key_sis_seviyekodu: Key;
  /** Rate of the withheld income tax. */
  stopajyuzde: Decimal;
  /** Withheld income tax. */
  stopajtutari: Decimal;
  /** Whether it is locked. */
  kilitli: TrueFalse;
  /** Whether it was cancelled. -: no, X: cancelled. */
  iptal: '-' | 'X';
  /** Whether it is booked in the ledger. -: no, M: yes. */
  muhasebelesme: '-' | 'M';
  /** Sum of the discounts. */
  toplamindirim: Decimal;
  /** Sum of the costs. */
  toplammasraf: Decimal;
  /** Total without VAT. */
  toplam: Decimal;
  /** Total with VAT. */
  net: Decimal;
  /** When it was added. */
  _cdate: DayAndTime;
  /** Kind, in words. */
  turuack: string;
  /** Kind, in words. */
  turuuzun: string;
  /** Kind, in words. */
  turukisa: string;
  /** Days until it is due. */
  vadegun: number;
  /** Number of lines. */
  kalemsayisi: number;
  /** Average due date. */
  ortalamavade: Day;
  /** Name of the branch. */
  sube: string;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the warehouse. */
  depo: string;
  /** Name of the warehouse. */
  depoadi: string;
  /** Name of the currency. */
  doviz: string;
  /** Name of the currency. */
  dovizturu: string;
  /** The warehouse. */
  _key_sis_depo: Key;
}

/** A row of `scf_fatura_listele`. */
export interface InvoiceRow extends DocumentRow {
  /** Whether an electronic invoice has yet to be made of it. */
  efaturahazirlanacak: TrueFalse;
  /** Number of the printed invoice or dispatch note. */
  belgeno2: string;
  /** The account. */
  _key_scf_carikart: Key;
  /** The account's address. */
  _key_scf_carikart_adresleri: Key;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Key;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Key;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Key;
  /** The payment plan. */
  _key_scf_odeme_plani: Key;
  /** The salesperson. */
  _key_scf_satiselemani: Key;
  /** The cash box. */
  _key_scf_kasa: Key;
  /** Number of the cash slip. */
  kasafisno: string;
  /** The cash slip's own code. */
  _key_sis_ozelkod_kasafisi: Key;
  /** The cash slip's authority code. */
  _key_sis_seviyekodu_kasafisi: Key;
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Key;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** Number of the dispatch note. */
  irsaliyeno: string;
  /** Scenario of the electronic invoice. */
  efaturasenaryosu: string;
  /** The account's mailboxes for electronic invoices, each with its name. */
  efatalias: unknown[];
  /** Code of the tax exemption. */
  efaturavergimuafiyetkodu: string;
  /** Reason for the tax exemption. */
  efaturavergimuafiyetsebebi: string;
  /** How the e-archive invoice is sent. */
  earsivgonderimsekli: string;
  /** Mail address that the e-archive invoice goes to. */
  earsivgonderimeposta: string;
  /** Date of payment on the e-archive invoice. */
  earsivodemetarihi: Day;
  /** Layout of the e-archive invoice. */
  _key_sis_data_earsivxslt: Key;
  /** Layout of the electronic invoice. */
  _key_sis_data_efaturaxslt: Key;
  /** The account's mailboxes for electronic dispatch notes, each with its name. */
  eirsalias: unknown[];
  /** Layout of the electronic dispatch note. */
  _key_sis_data_eirsaliyexslt: Key;
  /** Name of the cash box. */
  kasa: string;
  /** Scenario of the electronic invoice, in words. */
  efaturasenaryosu_txt: string;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name of the branch. */
  __sourcesubeadi: string;
  /** Name of the warehouse. */
  __sourcedepoadi: string;
  /** Name. */
  unvan: string;
}

/** A row of `scf_irsaliye_listele`. */
export interface DispatchNoteRow extends DocumentRow {
  /** Whether all of its products have been put onto shelves, or taken from them. */
  rafyerisevkedildi: YesNo;
  /** Whether an electronic dispatch note has yet to be made of it. */
  eirsaliyehazirlanacak: TrueFalse;
  /** Number of the printed invoice or dispatch note. */
  belgeno2: string;
  /** The account. */
  _key_scf_carikart: Key;
  /** The account's address. */
  _key_scf_carikart_adresleri: Key;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Key;
  /** Whether the other side is an account or the company itself. */
  karsifirma: string;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Key;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Key;
  /** The branch that goods go to. */
  _key_sis_sube_dest: Key;
  /** The warehouse that goods go to. */
  _key_sis_depo_dest: Key;
  /** The payment plan. */
  _key_scf_odeme_plani: Key;
  /** The salesperson. */
  _key_scf_satiselemani: Key;
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Key;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** The account's mailboxes for electronic dispatch notes, each with its name. */
  eirsalias: unknown[];
  /** Scenario of the electronic dispatch note. */
  eirsaliyesenaryosu: string;
  /** Layout of the electronic dispatch note. */
  _key_sis_data_eirsaliyexslt: Key;
  /** Whether it is invoiced, in words. */
  __fatura: string;
  /** Number of the printed invoice. */
  __faturabelgeno2: string;
  /** The invoice. */
  _key_scf_fatura: Key;
  /** The earlier service form that it belongs to. */
  _key_shy_servisformu_bagli: Key;
  /** Scenario of the electronic dispatch note, in words. */
  eirsaliyesenaryosu_txt: string;
  /** State of the electronic dispatch note, in words. */
  eirsaliye_durum_txt: string;
  /** Answer to the electronic dispatch note. */
  eirsaliye_cevap: string;
  /** Key of the answer to the electronic dispatch note. */
  eirs_cevap_key: number;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name of the branch. */
  __sourcesubeadi: string;
  /** Name of the warehouse. */
  __sourcedepoadi: string;
  /** Name. */
  unvan: string;
  /** Where its order came from: "B2B" or "B2C" for the web shops. */
  orijin: string;
}

/** A row of `scf_siparis_listele`. */
export interface OrderRow extends DocumentRow {
  /** The account. */
  _key_scf_carikart: Key;
  /** The account's address. */
  _key_scf_carikart_adresleri: Key;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Key;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Key;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Key;
  /** The payment plan. */
  _key_scf_odeme_plani: Key;
  /** The salesperson. */
  _key_scf_satiselemani: Key;
  /** Approval. TEKLIF: offered, ANALIZ: being examined, KABUL: accepted, RET: rejected. */
  onay: 'TEKLIF' | 'ANALIZ' | 'KABUL' | 'RET';
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Key;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** The possible sale. */
  _key_miy_firsat: Key;
  /** Where the order came from: "B2B" or "B2C" for the web shops. */
  orijin: string;
  /** Quantity that is still to be delivered. */
  bekleyenmiktarhesaplanan: Decimal;
  /** Whether some of it is still to be delivered, in words. */
  siparisdurum: string;
  /** Numbers of its delivery slips. */
  bagliteslimatfisleri: string;
  /** Sum of the quantities. */
  toplammiktar: Decimal;
  /** Quantity on delivery slips. */
  teslimatmiktar: Decimal;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name of the branch. */
  __sourcesubeadi: string;
  /** Name of the warehouse. */
  __sourcedepoadi: string;
  /** Name. */
  unvan: string;
}

/** A row of `scf_teklif_listele`. */
export interface OfferRow extends DocumentRow {
  /** Whether the offer was given (1) to a customer or received (2) from a supplier. */
  turu: '1' | '2';
  /** "Verilen" (given) or "Alınan" (received). */
  turu_txt: string;
  /** Last day on which the offer holds. */
  sontarih: Day;
  /** The account. */
  _key_scf_carikart: Key;
  /** The account's address. */
  _key_scf_carikart_adresleri: Key;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Key;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Key;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Key;
  /** The payment plan. */
  _key_scf_odeme_plani: Key;
  /** The salesperson. */
  _key_scf_satiselemani: Key;
  /** Approval. TEKLIF: offered, ANALIZ: being examined, KABUL: accepted, RET: rejected. */
  onay: 'TEKLIF' | 'ANALIZ' | 'KABUL' | 'RET';
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The possible sale. */
  _key_miy_firsat: Key;
  /** Whether it was turned into orders: "- Siparis Yok." (no), "- Siparis Eksik." (partly) or "+ Siparis Tamam." (wholly). */
  siparisdurum: string;
  /** Whether it was ordered, in words. */
  siparisbilgi: string;
  /** "+ Bekleyen Miktarlar Var" if some of it is still to be invoiced. */
  faturadurum: string;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name of the branch. */
  __sourcesubeadi: string;
  /** Name of the warehouse. */
  __sourcedepoadi: string;
  /** Name. */
  unvan: string;
}

/** A row of `scf_malzeme_fisi_listele`. */
export interface MaterialSlipRow extends DocumentRow {
  /** Whether all of its products have been put onto shelves, or taken from them. */
  rafyerisevkedildi: YesNo;
  /** The account. */
  _key_scf_carikart: Key;
  /** The branch. */
  _key_sis_sube: Key;
  /** The branch that goods go to. */
  _key_sis_sube_dest: Key;
  /** The warehouse that goods go to. */
  _key_sis_depo_dest: Key;
  /** Name of the warehouse that goods go to. */
  depo2: string;
  /** Name of the branch that goods go to. */
  sube2: string;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name. */
  unvan: string;
}

/** A row of `scf_teslimat_fisi_listele`. */
export interface DeliverySlipRow extends DocumentRow {
  /** The account. */
  _key_scf_carikart: Key;
  /** The account's address. */
  _key_scf_carikart_adresleri: Key;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Key;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Key;
  /** The salesperson. */
  _key_scf_satiselemani: Key;
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Key;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Key;
  /** Number of the dispatch note. */
  irsaliyefisno: string;
  /** State, in words. */
  durumack: string;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name of the branch. */
  __sourcesubeadi: string;
  /** Name of the warehouse. */
  __sourcedepoadi: string;
  /** Name. */
  unvan: string;
}

/** A row of `scf_talep_listele`. */
export interface RequestRow extends DocumentRow {
  /** Day on which the goods are needed. */
  ihtiyactarihi: Day;
  /** The branch. */
  _key_sis_sube: Key;
  /** Approval. TEKLIF: offered, ANALIZ: being examined, KABUL: accepted, RET: rejected. */
  onay: 'TEKLIF' | 'ANALIZ' | 'KABUL' | 'RET';
  /** Whether it is approved, in words. */
  onaybilgi: string;
  /** Whether it was ordered, in words. */
  siparisbilgi: string;
}

/** The same of any document. What only some documents have can be missing. */
export type AnyDocumentRow = DocumentRow &
  Partial<
    InvoiceRow & DispatchNoteRow & OrderRow & OfferRow & MaterialSlipRow & DeliverySlipRow & RequestRow
  >;

/** A line in a list, with fields of its document. */
export interface DocumentLineRow {
  _key: Key;
  /** Kind. */
  turu: string;
  /** Number. */
  fisno: string;
  /** Number of the paper that it is about. */
  belgeno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** The currency. */
  _key_sis_doviz: Key;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The payment plan. */
  _key_scf_odeme_plani: Key;
  /** The salesperson. */
  _key_scf_satiselemani: Key;
  /** Description. */
  aciklama: string;
  /** Type of operation. */
  _key_sis_ust_islem_turu: Key;
  /** Authority code: who may see it. */
  _key_sis_seviyekodu: Key;
  /** Rate of the withheld income tax. */
  stopajyuzde: Decimal;
  /** Withheld income tax. */
  stopajtutari: Decimal;
  /** Whether it is locked. */
  kilitli: TrueFalse;
  /** Whether it was cancelled. -: no, X: cancelled. */
  iptal: '-' | 'X';
  /** Whether it is booked in the ledger. -: no, M: yes. */
  muhasebelesme: '-' | 'M';
  /** Sum of the discounts. */
  toplamindirim: Decimal;
  /** Sum of the costs. */
  toplammasraf: Decimal;
  /** Total without VAT. */
  toplam: Decimal;
  /** Total with VAT. */
  net: Decimal;
  /** When it was added. */
  _cdate: DayAndTime;
  /** Kind, in words. */
  turuack: string;
  /** Kind, in words. */
  turuuzun: string;
  /** Kind, in words. */
  turukisa: string;
  /** Days until it is due. */
  vadegun: number;
  /** Number of lines. */
  kalemsayisi: number;
  /** Average due date. */
  ortalamavade: Day;
  /** Quantity. */
  miktar: Decimal;
  /** 1st discount, in percent. */
  indirim1: Decimal;
  /** 2nd discount, in percent. */
  indirim2: Decimal;
  /** 3rd discount, in percent. */
  indirim3: Decimal;
  /** 4th discount, in percent. */
  indirim4: Decimal;
  /** 5th discount, in percent. */
  indirim5: Decimal;
  /** Part of the VAT that the buyer withholds. */
  kdvtevkifatorani: Decimal;
  /** Special consumption tax by rate. */
  ovorantutari: Decimal;
  /** Special consumption tax by quantity. */
  ovtutartutari: Decimal;
  /** Special consumption tax by quantity, 2nd kind. */
  ovtutartutari2: Decimal;
  /** Sum of the special consumption tax. */
  ovtoplamtutari: Decimal;
  /** Rate of special consumption tax that VAT is added to. */
  ovkdvoran: Decimal;
  /** VAT on the special consumption tax. */
  ovkdvtutar: Decimal;
  /** Code of the VAT that the buyer withholds. */
  kdvtevkifatkodu: string;
  /** Note. */
  note: string;
  /** Day on which the goods are needed. */
  ihtiyactarihi: Day;
  /** The company's own field. */
  ozelalan1: string;
  /** Whether the goods are reserved. */
  rezervasyon: string;
  /** Approval. TEKLIF: offered, ANALIZ: being examined, KABUL: accepted, RET: rejected. */
  onay: 'TEKLIF' | 'ANALIZ' | 'KABUL' | 'RET';
  /** Whether the special consumption tax was typed. */
  ovmanuel: string;
  /** The promotion that it was given for. */
  _key_scf_promosyon: Key;
  /** The price for some products or customers. */
  _key_scf_fiyatkart: Key;
  /** The offer's line that it was made from. */
  _key_scf_teklif_kalemi: Key;
  /** The order's line that it was made from. */
  _key_scf_siparis_kalemi: Key;
  /** The dispatch note's line that it was made from. */
  _key_scf_irsaliye_kalemi: Key;
  /** The invoice's line that it gives back. */
  _key_scf_fatura_kalemi_iade?: Key;
  /** The dispatch note's line that it gives back. */
  _key_scf_irsaliye_kalemi_iade?: Key;
  /** Barcode that was scanned for the line. */
  siparisbarkod: string | number;
  /** Ordered quantity. */
  siparismiktar: Decimal;
  /** 1 if the product has variants. */
  varyantlistok: number;
  /** Kind of line: product, service …. */
  kalemturu: string;
  /** VAT rate, in percent. */
  kdv: Decimal;
  /** Price of a unit. */
  birimfiyati: Decimal;
  /** Whether prices include the VAT. H: without VAT, D: with VAT. */
  kdvdurumu: 'H' | 'D';
  /** Amount. */
  tutari: Decimal;
  /** Quantity in the main unit. */
  anamiktar: Decimal;
  /** Price of a unit in the main currency. */
  yerelbirimfiyati: Decimal;
  /** Price in the main unit. */
  anabirimfiyati: Decimal;
  /** Final price of a main unit, in the line's currency. */
  sonbirimfiyati: Decimal;
  /** Sum of the discounts. */
  indirimtoplam: Decimal;
  /** Amount of the discount. */
  indirimtutari: Decimal;
  /** Amount of VAT. */
  kdvtutari: Decimal;
  /** VAT that the buyer withholds. */
  kdvtevkifattutari: Decimal;
  /** Total of the line in the main currency. */
  sontutaryerel: Decimal;
  /** The invoice. */
  _key_scf_fatura: Key;
  /** The offer. */
  _key_scf_teklif: Key;
  /** The order. */
  _key_scf_siparis: Key;
  /** The dispatch note. */
  _key_scf_irsaliye: Key;
  /** The slip that moves goods in or between warehouses. */
  _key_scf_malzeme_fisi: Key;
  /** The request for goods. */
  _key_scf_talep: Key;
  /** The slip for the delivery of ordered goods. */
  _key_scf_teslimat_fisi: Key;
  /** Code of the product or service. */
  kartkodu: string;
  /** Name of the product or service. */
  kartaciklama: string;
  /** Code of the product. */
  stokkartkodu: string;
  /** Code of the product. */
  stokkodu: string;
  /** Name of the product. */
  stokaciklama: string;
  /** Brand of the product. */
  stokkartmarka: string;
  /** Unit. */
  birim: string;
  /** Currency of the line. */
  kalemdovizi: string;
  /** Currency of the price. */
  birimfiyatidovizi: string;
  /** Total amount. */
  toplamtutar: Decimal;
  /** Name of the product. */
  stokadi: string;
  /** Name of the company. */
  firmaadi: string;
  /** Number of the order. */
  siparisno: string;
  /** Kind, in words. */
  tipi: string;
  /** Note. */
  bilgi: string;
  /** Quantity that is invoiced. */
  faturaedilenmiktar: Decimal;
  /** Quantity that is still to be delivered. */
  bekleyenmiktarhesaplanan: Decimal;
  /** Quantity that can still be returned. */
  iadekalanmiktar: Decimal;
  /** Approved quantity. */
  onaylananmiktar: Decimal;
  /** Ordered quantity. */
  siparismiktari: Decimal;
  /** Offered quantity. */
  teklifmiktari: Decimal;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Name of the branch. */
  sube: string;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the warehouse. */
  depo: string;
  /** Name of the warehouse. */
  depoadi: string;
  /** Name of the currency. */
  doviz: string;
  /** Name of the currency. */
  dovizturu: string;
  /** The warehouse. */
  _key_sis_depo: Key;
}

/** A row of `scf_fatura_listele_ayrintili`. */
export interface InvoiceLineRow extends DocumentLineRow {
  /** Number of the printed invoice or dispatch note. */
  belgeno2: string;
  /** The account. */
  _key_scf_carikart: Key;
  /** The account's address. */
  _key_scf_carikart_adresleri: Key;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Key;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Key;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Key;
  /** The cash box. */
  _key_scf_kasa: Key;
  /** Number of the cash slip. */
  kasafisno: string;
  /** The cash slip's own code. */
  _key_sis_ozelkod_kasafisi: Key;
  /** The cash slip's authority code. */
  _key_sis_seviyekodu_kasafisi: Key;
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Key;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** Number of the dispatch note. */
  irsaliyeno: string;
  /** Scenario of the electronic invoice. */
  efaturasenaryosu: string;
  /** The account's mailboxes for electronic invoices, each with its name. */
  efatalias: unknown[];
  /** Code of the tax exemption. */
  efaturavergimuafiyetkodu: string;
  /** Reason for the tax exemption. */
  efaturavergimuafiyetsebebi: string;
  /** How the e-archive invoice is sent. */
  earsivgonderimsekli: string;
  /** Mail address that the e-archive invoice goes to. */
  earsivgonderimeposta: string;
  /** Date of payment on the e-archive invoice. */
  earsivodemetarihi: Day;
  /** Layout of the e-archive invoice. */
  _key_sis_data_earsivxslt: Key;
  /** Layout of the electronic invoice. */
  _key_sis_data_efaturaxslt: Key;
  /** The account's mailboxes for electronic dispatch notes, each with its name. */
  eirsalias: unknown[];
  /** Layout of the electronic dispatch note. */
  _key_sis_data_eirsaliyexslt: Key;
  /** Name of the cash box. */
  kasa: string;
  /** Scenario of the electronic invoice, in words. */
  efaturasenaryosu_txt: string;
  /** The product or service. */
  _key_kalemturu: Key;
  /** The line's unit. */
  _key_scf_kalem_birimleri: Key;
  /** Name of the unit. */
  fatbirimi: string;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name of the branch. */
  __sourcesubeadi: string;
  /** Name of the warehouse. */
  __sourcedepoadi: string;
  /** Name. */
  unvan: string;
}

/** A row of `scf_irsaliye_listele_ayrintili`. */
export interface DispatchNoteLineRow extends DocumentLineRow {
  /** Number of the printed invoice or dispatch note. */
  belgeno2: string;
  /** The account. */
  _key_scf_carikart: Key;
  /** The account's address. */
  _key_scf_carikart_adresleri: Key;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Key;
  /** Whether the other side is an account or the company itself. */
  karsifirma: string;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Key;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Key;
  /** The branch that goods go to. */
  _key_sis_sube_dest: Key;
  /** The warehouse that goods go to. */
  _key_sis_depo_dest: Key;
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Key;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** The account's mailboxes for electronic dispatch notes, each with its name. */
  eirsalias: unknown[];
  /** Scenario of the electronic dispatch note. */
  eirsaliyesenaryosu: string;
  /** Layout of the electronic dispatch note. */
  _key_sis_data_eirsaliyexslt: Key;
  /** Whether it is invoiced, in words. */
  __fatura: string;
  /** Number of the printed invoice. */
  __faturabelgeno2: string;
  /** The earlier service form that it belongs to. */
  _key_shy_servisformu_bagli: Key;
  /** Scenario of the electronic dispatch note, in words. */
  eirsaliyesenaryosu_txt: string;
  /** State of the electronic dispatch note, in words. */
  eirsaliye_durum_txt: string;
  /** Answer to the electronic dispatch note. */
  eirsaliye_cevap: string;
  /** Key of the answer to the electronic dispatch note. */
  eirs_cevap_key: number;
  /** The product or service. */
  _key_kalemturu: Key;
  /** The line's unit. */
  _key_scf_kalem_birimleri: Key;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name of the branch. */
  __sourcesubeadi: string;
  /** Name of the warehouse. */
  __sourcedepoadi: string;
  /** Name. */
  unvan: string;
}

/** A row of `scf_siparis_listele_ayrintili`. */
export interface OrderLineRow extends DocumentLineRow {
  /** The account. */
  _key_scf_carikart: Key;
  /** The account's address. */
  _key_scf_carikart_adresleri: Key;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Key;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Key;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Key;
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Key;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** The possible sale. */
  _key_miy_firsat: Key;
  /** Where the order came from: "B2B" or "B2C" for the web shops. */
  orijin: string;
  /** Whether some of it is still to be delivered, in words. */
  siparisdurum: string;
  /** Numbers of its delivery slips. */
  bagliteslimatfisleri: string;
  /** Sum of the quantities. */
  toplammiktar: Decimal;
  /** Quantity on delivery slips. */
  teslimatmiktar: Decimal;
  /** The product or service. */
  _key_kalemturu: Key;
  /** The line's unit. */
  _key_scf_kalem_birimleri: Key;
  /** Name of the unit. */
  sipbirimi: string;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name of the branch. */
  __sourcesubeadi: string;
  /** Name of the warehouse. */
  __sourcedepoadi: string;
  /** Name. */
  unvan: string;
}

/** A row of `scf_teklif_listele_ayrintili`. */
export interface OfferLineRow extends DocumentLineRow {
  /** Last day on which the offer holds. */
  sontarih: Day;
  /** The account. */
  _key_scf_carikart: Key;
  /** The account's address. */
  _key_scf_carikart_adresleri: Key;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Key;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Key;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Key;
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The possible sale. */
  _key_miy_firsat: Key;
  /** Whether some of it is still to be delivered, in words. */
  siparisdurum: string;
  /** Whether it was ordered, in words. */
  siparisbilgi: string;
  /** Whether some of it is still to be invoiced, in words. */
  faturadurum: string;
  /** The product or service. */
  _key_kalemturu: Key;
  /** The line's unit. */
  _key_scf_kalem_birimleri: Key;
  /** Name of the unit. */
  tekbirimi: string;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name of the branch. */
  __sourcesubeadi: string;
  /** Name of the warehouse. */
  __sourcedepoadi: string;
  /** Name. */
  unvan: string;
  /** The order's line that was made from it. */
  _key_scf_siparis_kalemi_bagli?: Key;
}

/** A row of `scf_malzeme_fisi_listele_ayrintili`. */
export interface MaterialSlipLineRow extends DocumentLineRow {
  /** The account. */
  _key_scf_carikart: Key;
  /** The branch. */
  _key_sis_sube: Key;
  /** The branch that goods go to. */
  _key_sis_sube_dest: Key;
  /** The warehouse that goods go to. */
  _key_sis_depo_dest: Key;
  /** Name of the warehouse that goods go to. */
  depo2: string;
  /** Name of the branch that goods go to. */
  sube2: string;
  /** The product. */
  _key_scf_stokkart: Key;
  /** The unit, one of the product's own. */
  _key_scf_stokkart_birimleri: Key;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name. */
  unvan: string;
}

/** A row of `scf_teslimat_fisi_listele_ayrintili`. */
export interface DeliverySlipLineRow extends DocumentLineRow {
  /** The account. */
  _key_scf_carikart: Key;
  /** The account's address. */
  _key_scf_carikart_adresleri: Key;
  /** The branch, for goods that move the one that they leave. */
  _key_sis_sube_source: Key;
  /** The warehouse, for goods that move the one that they leave. */
  _key_sis_depo_source: Key;
  /** First line of the delivery address. */
  sevkadresi1: string;
  /** Second line of the delivery address. */
  sevkadresi2: string;
  /** Third line of the delivery address. */
  sevkadresi3: string;
  /** The vehicle that delivers it. */
  _key_scf_sevkaraci: Key;
  /** Name of the driver. */
  surucuad: string;
  /** Phone of the driver. */
  surucutelefon: string;
  /** Identity number of the driver. */
  surucutckimlikno: string;
  /** Number plate of the vehicle. */
  sevkaraciplaka: string;
  /** The account's contact person. */
  _key_scf_carikart_yetkili: Key;
  /** Number of the dispatch note. */
  irsaliyefisno: string;
  /** State, in words. */
  durumack: string;
  /** The product or service. */
  _key_kalemturu: Key;
  /** The line's unit. */
  _key_scf_kalem_birimleri: Key;
  /** Account's code. */
  carikartkodu: string;
  /** Account's code. */
  __carikartkodu: string;
  /** Account's code. */
  __carikodu: string;
  /** Account's code. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Account's name. */
  __cariunvan: string;
  /** Account's name. */
  __carifirma: string;
  /** Name of the branch. */
  __sourcesubeadi: string;
  /** Name of the warehouse. */
  __sourcedepoadi: string;
  /** Name. */
  unvan: string;
}

/** A row of `scf_talep_listele_ayrintili`. */
export interface RequestLineRow extends DocumentLineRow {
  /** The branch. */
  _key_sis_sube: Key;
  /** Whether it is approved, in words. */
  onaybilgi: string;
  /** Whether it was ordered, in words. */
  siparisbilgi: string;
  /** The product. */
  _key_scf_stokkart: Key;
  /** The unit, one of the product's own. */
  _key_scf_stokkart_birimleri: Key;
  /** Name of the unit. */
  talepbirimi: string;
}

/** The same of any document. What only some documents have can be missing. */
export type AnyDocumentLineRow = DocumentLineRow &
  Partial<
    InvoiceLineRow &
      DispatchNoteLineRow &
      OrderLineRow &
      OfferLineRow &
      MaterialSlipLineRow &
      DeliverySlipLineRow &
      RequestLineRow
  >;

/** What a list of lines by variant has in addition: each variant of a line has a row of its own. */
export interface LineVariant {
  /** The variant's first value, such as its colour. */
  vdegeri1: string;
  /** The variant's second value, such as its size. */
  vdegeri2: string;
  /** Quantity of the variant. */
  vmiktar: Decimal;
  /** Price of the variant. */
  vbirimfiyati: Decimal;
}
