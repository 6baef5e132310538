import type { Key } from '../keys';
import type { CostCenter } from './accounting';
import type { Product } from './stock';
import type { Day, DayAndTime, Decimal, KeyWithChoices, Linked, Listed, Time, YesNo } from './values';

/**
 * Up to five dimensions of a line, such as its length and width, from which the product's formula (`ozelalanf`) computes
 * the quantity: "2.5", or with a unit "0,8 m". "" if not entered. `ozelalan1_plan` is the first one as planned,
 * `ozelalan1_gercek` as it really is, `ozelalan1_kismi` of what is done so far.
 */
export type LineDimensions = {
  [Field in `ozelalan${1 | 2 | 3 | 4 | 5}_${'plan' | 'gercek' | 'kismi'}`]: string;
};

/** A unit as part of a work order's line. */
interface UnitWithWeight {
  _key: Key;
  /** Net weight of one unit. */
  netagirlik: Decimal;
}

/** What a product has besides the fields of `Product`, if work orders use it. */
interface MeasuredProduct {
  /** Whether it is a container that the scale weighs along with the goods. */
  dara: YesNo;
  /** Formula by which a line's dimensions give the quantity, such as "A1 * A2". */
  ozelalanf: string;
}

/** An item in `m_kalemler` of `ure_is_emri_getir`. */
export interface WorkOrderLine extends LineDimensions {
  /** What happens to the product. 1: it is made, 2: it is used, 3: it is lost as waste, 4: it comes out as a by-product. */
  kalemturu: '1' | '2' | '3' | '4';
  /** Kind of product. TCR: merchandise, HMD: raw material, MML: finished product, YMML: semi-finished product …. */
  stokturu: string;
  /** The product. */
  _key_scf_stokkart: Linked<Product & MeasuredProduct>;
  /** Unit of the planned quantity. */
  _key_scf_stokkart_birimleri_plan: KeyWithChoices;
  /** Unit of the quantity that was really made or used. Some servers send the unit itself. */
  _key_scf_stokkart_birimleri_gercek: KeyWithChoices | UnitWithWeight;
  /** Unit of the quantity that is done so far. */
  _key_scf_stokkart_birimleri_kismi: KeyWithChoices;
  /** Planned quantity. */
  miktar_plan: Decimal;
  /** Planned quantity, in the main unit. */
  anamiktar_plan: Decimal;
  /** Quantity that was really made or used. */
  miktar_gercek: Decimal;
  /** Quantity that was really made or used, in the main unit. */
  anamiktar_gercek: Decimal;
  /** Quantity that is done so far. */
  miktar_kismi: Decimal;
  /** Description. */
  aciklama: string;
  /** The cost centre. */
  _key_muh_masrafmerkezi: Linked<CostCenter>;
  _key: Key;
  /** The work order. */
  _key_ure_is_emri: Key;
  /** Formula by which the dimensions give the quantity, such as "A1 * A2"; "" for none. */
  ozelalanf: string;
  /** Net weight of one unit. */
  netagirlik: string;
}

/** An item in `m_operatorhareketleri` of `ure_is_emri_getir`. */
export interface WorkOrderOperatorEntry extends OperatorMovementGoods {
  _key: Key;
  /** Code of the movement. */
  hareketkodu: string;
  /** The work order. */
  _key_ure_is_emri: Key;
  /** The operator who did it. */
  _key_ure_operator: Linked<Operator>;
  /** The movement of an earlier work order whose goods this one has used. */
  _key_ure_is_emri_operator_hareket_bagimli: Linked<OperatorMovement>;
  /** What was recorded. 1: product made, 2: waste, 3: by-product, 4: material used. */
  turu: '1' | '2' | '3' | '4';
  /** State. 1: later movements can use its goods, 2: done. */
  durum: '1' | '2';
  /** Quantity. */
  miktar: Decimal;
  /** Day on which the work ended. */
  tarih: Day;
  /** Time at which the work ended. */
  saat: Time;
  /** Day on which the work began. */
  baslangictarihi: Day;
  /** Time at which the work began. */
  baslangicsaati: Time;
  /** Description. */
  aciklama: string;
  /** Key of the user who added it. */
  _user: Key;
  /** Name of the user. */
  kullaniciadi: string;
  /** When it was added. */
  _cdate: DayAndTime;
  /** Name of the operator. */
  operatoradi: string;
  /** Name of the product. */
  stokaciklama: string;
  /** Unit. */
  birim: string;
  /** Quantity of it that later movements have used. */
  miktar_bagimli: Decimal;
}

/** The product that was used, lost or came out beside the others. All are 0 for a movement that makes the product itself. */
interface OperatorMovementGoods {
  /** The material that was used. */
  _key_scf_stokkart_sarf: Key;
  /** The product that was lost as waste. */
  _key_scf_stokkart_fire: Key;
  /** The by-product. */
  _key_scf_stokkart_yan: Key;
}

/** What is done for a production order at one station, as `ure_is_emri_getir` sends it. */
export interface WorkOrder {
  _key: Key;
  /** Code of the work order. */
  isemrikodu: string;
  /** Description. */
  aciklama: string;
  /** State. 1: being planned, 2: running, 3: done, 4: cancelled. */
  durum: '1' | '2' | '3' | '4';
  /** Kind. */
  turu: string;
  /** The station where it is carried out. */
  _key_ure_is_istasyonu: Linked<WorkStation>;
  /** The work order that has to be done first, because this one uses its goods. */
  _key_ure_is_emri_bagimli: Linked<WorkOrder>;
  /** Planned first day. */
  baslangictarihi_plan: Day;
  /** Planned time of the beginning. */
  baslangicsaati_plan: Time;
  /** Planned last day. */
  bitistarihi_plan: Day;
  /** Planned time of the end. */
  bitissaati_plan: Time;
  /** Day on which it really began. */
  baslangictarihi_gercek: Day | null;
  /** Time at which it really began. */
  baslangicsaati_gercek: Time | null;
  /** Day on which it really ended. */
  bitistarihi_gercek: Day | null;
  /** Time at which it really ended. */
  bitissaati_gercek: Time | null;
  /** Day on which it has to be delivered. */
  teslimattarihi: Day;
  /** Key of the user who added it. */
  _user: Key;
  /** Name of the user. */
  kullaniciadi: string;
  /** Products that are made, used and lost. */
  m_kalemler: WorkOrderLine[];
  /** When it was added. */
  _cdate: DayAndTime;
  /** What operators have recorded. */
  m_operatorhareketleri: WorkOrderOperatorEntry[];
}

/**
 * A line of an order that is about to be completed. The app changes it and sends it back; a line that the user has added
 * has no key yet.
 */
export interface OrderToCompleteLine extends LineDimensions {
  _key: Key;
  /**
   * What happens to the product. 1: it is made, 2: it is used, 3: it is lost as waste, 4: it comes out as a by-product. In a
   * production order with all choices: [['1', '+ Çıkan'], …, '2'] means "2".
   */
  kalemturu: string | readonly unknown[];
  /** The work order. */
  _key_ure_is_emri: Key;
  /** The warehouse. */
  _key_sis_depo: Key;
  /** The product. */
  _key_scf_stokkart: Key;
  /** Code of the product. */
  stokkodu: string;
  /** Name of the product. */
  stokaciklama: string;
  /** Whether the product is tracked by serial or lot. -: none, S: serial, L: lot. */
  takip: string;
  /** Formula by which the dimensions give the quantity, such as "A1 * A2"; "" for none. */
  ozelalanf: string;
  /** Planned quantity. */
  miktar_plan: Decimal;
  /** Planned quantity, in the main unit. */
  anamiktar_plan: Decimal;
  /** Unit of the planned quantity. Each choice also says how many main units it is. */
  _key_scf_stokkart_birimleri_plan: KeyWithChoices;
  /** Quantity that was really made or used. */
  miktar_gercek: Decimal;
  /** Quantity that was really made or used, in the main unit. */
  anamiktar_gercek: Decimal;
  /** Unit of the quantity that was really made or used. Each choice also says how many main units it is. */
  _key_scf_stokkart_birimleri_gercek: KeyWithChoices;
  /** Quantity that is done so far. */
  miktar_kismi: Decimal;
  /** The cost centre. */
  _key_muh_masrafmerkezi: Key;
  /** Code of the cost centre. */
  masrafmerkezikodu: string;
  /** Name of the cost centre. */
  masrafmerkeziaciklama: string;
  /** The lot, if the line names one. */
  _key_scf_serilot: Key;
  /** Number of the lot. */
  lotno: string;
  /** Width of the lot. */
  loten: string;
  /** Kind of lot. */
  lotturu: string;
  /** The line of the customer's order that the product is made for. */
  _key_scf_siparis_kalemi: Key;
  /** Whether the customer's order gets this product. */
  siparis_kalem_stok_guncelle: YesNo;
  /** Whether the customer's order gets this lot. */
  siparis_kalem_lot_guncelle: YesNo;
}

/** A work order or production order with what was planned, made and used: what is read before it is completed. */
export interface OrderToComplete {
  _key: Key;
  /** Code of the work order; "" for a production order. */
  isemrikodu: string;
  /** Code of the production order. */
  uretimemrikodu: string;
  /** Description. */
  aciklama: string;
  /** State. 1: being planned, 2: running, 3: done, 4: cancelled. */
  durum: '1' | '2' | '3' | '4';
  /** All lines. */
  __kalemler: OrderToCompleteLine[];
  /** Of a production order: the lines of those work orders that aren't completed yet. */
  __kalemlerIsEmri?: OrderToCompleteLine[];
}

/** A row of `ure_is_emri_listele`. */
export interface WorkOrderRow extends Listed<WorkOrder> {
  /** Key of the product. */
  stokkey: Key;
  /** Code of the product. */
  stokkodu: string;
  /** Name of the product. */
  stokaciklama: string;
  /** Key of the order that it has to be delivered for. */
  teslimattarihi_baglanti_key: Key;
  /** Name of the company. */
  firmaadi: string;
}

/** What an operator has done for a work order, as `ure_is_emri_operator_hareket_getir` sends it. */
export interface OperatorMovement extends OperatorMovementGoods {
  _key: Key;
  /** Code of the movement. */
  hareketkodu: string;
  /** The work order. */
  _key_ure_is_emri: Linked<WorkOrder>;
  /** The operator who did it. */
  _key_ure_operator: Linked<Operator>;
  /** The movement of an earlier work order whose goods this one has used. */
  _key_ure_is_emri_operator_hareket_bagimli: Linked<OperatorMovement>;
  /** What was recorded. 1: product made, 2: waste, 3: by-product, 4: material used. */
  turu: '1' | '2' | '3' | '4';
  /** State. 1: later movements can use its goods, 2: done. */
  durum: '1' | '2';
  /** Quantity. */
  miktar: Decimal;
  /** What the scale showed, with the container. */
  miktar_terazi?: Decimal;
  /** Day on which the work ended. */
  tarih: Day;
  /** Time at which the work ended. */
  saat: Time;
  /** Day on which the work began. */
  baslangictarihi: Day;
  /** Time at which the work began. */
  baslangicsaati: Time;
  /** Description. */
  aciklama: string;
}

/** A row of `ure_is_emri_operator_hareket_listele`. */
export interface OperatorMovementRow extends Listed<OperatorMovement> {
  /** Name of the operator. */
  operatoradi: string;
  /** Name of the product. */
  stokaciklama: string;
  /** Unit. */
  birim: string;
  /** Quantity of it that later movements have used. */
  miktar_bagimli: Decimal;
}

/** A station where work orders are carried out, as `ure_is_istasyonu_getir` sends it. */
export interface WorkStation {
  _key: Key;
  /** Code of the station. */
  istasyonkodu: string;
  /** Description. */
  aciklama: string;
  /** Code of the route. */
  rotakodu: string;
  /** Name of the route. */
  rotaaciklama: string;
  /** Name of the company. */
  firmaadi: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Key of the user who added it. */
  _user: Key;
  /** Name of the user. */
  kullaniciadi: string;
  /** When it was added. */
  _cdate: DayAndTime;
}

/** A row of `ure_is_istasyonu_listele`. */
export interface WorkStationRow extends Listed<WorkStation> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** Somebody who works at stations, as `ure_operator_getir` sends it. */
export interface Operator {
  _key: Key;
  /** Code of the operator. */
  operatorkodu: string;
  /** Name. */
  adi: string;
  /** The company's own code for it. */
  ozelkod: string;
  /** Working hours. */
  calismasaati: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Key of the user who added it. */
  _user: Key;
  /** Name of the user. */
  kullaniciadi: string;
  /** When it was added. */
  _cdate: DayAndTime;
}

/** A row of `ure_operator_listele`. */
export interface OperatorRow extends Listed<Operator> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** An item in `m_kalemler` of `ure_recete_getir`. */
export interface RecipeLine {
  /** What happens to the product. 1: it is made, 2: it is used, 3: it is lost as waste, 4: it comes out as a by-product. */
  kalemturu: '1' | '2' | '3' | '4';
  /** Whether it comes from stock or is produced. S: from stock, U: from production. */
  karsilama: 'S' | 'U';
  /** The product. */
  _key_scf_stokkart: Linked<Product>;
  /** The unit. */
  _key_scf_stokkart_birimleri: KeyWithChoices;
  /** Quantity. */
  miktar: Decimal;
  /** Formula for the quantity, such as "M * 2": twice the ordered quantity. */
  formul: string;
  _key: Key;
}

/** A recipe: what a product is made of, as `ure_recete_getir` sends it. */
export interface Recipe {
  _key: Key;
  /** Code of the recipe. */
  recetekodu: string;
  /** Description. */
  aciklama: string;
  /** The product. */
  _key_scf_stokkart: Linked<Product>;
  /** Quantity. */
  miktar: Decimal;
  /** Code of the route. */
  rotakodu: string;
  /** Name of the route. */
  rotaaciklama: string;
  /** Name of the company. */
  firmaadi: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Name of the user. */
  kullaniciadi: string;
  /** What is made and used. */
  m_kalemler: RecipeLine[];
}

/** A row of `ure_recete_listele`. */
export interface RecipeRow extends Listed<Recipe> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** An item in `m_satislar` of `ure_uretim_emri_getir`. */
export interface ProductionOrderSource {
  /** The line of the order or request. */
  _key_kalem: Key;
  /** What it is a line of. 1: an order of a customer, 2: an order to a supplier; any other: a request. */
  kalemturu: string;
  _key: Key;
  /** Number of the order, and who has ordered. */
  fisbilgi: string;
  /** Code and name of the ordered product. */
  fisstokbilgi: string;
  /** Date of the order. */
  siptarih: Day;
}

/** A work order: an item in `m_kalemler` of `ure_uretim_emri_getir`. */
export interface ProductionOrderLine {
  _key: Key;
  /** Code of the work order. */
  isemrikodu: string;
  /** Description. */
  aciklama: string;
  /** State. 1: being planned, 2: running, 3: done, 4: cancelled. */
  durum: '1' | '2' | '3' | '4';
  /** Kind. */
  turu: string;
  /** Planned first day. */
  baslangictarihi_plan: Day;
  /** Planned time of the beginning. */
  baslangicsaati_plan: Time;
  /** Planned last day. */
  bitistarihi_plan: Day;
  /** Planned time of the end. */
  bitissaati_plan: Time;
}

/** A production order, as `ure_uretim_emri_getir` sends it. */
export interface ProductionOrder {
  _key: Key;
  /** Code of the production order. */
  uretimemrikodu: string;
  /** Description. */
  aciklama: string;
  /** State. 1: being planned, 2: running, 3: done, 4: cancelled. */
  durum: '1' | '2' | '3' | '4';
  /** Planned first day. */
  baslangictarihi_plan: Day;
  /** Planned time of the beginning. */
  baslangicsaati_plan: Time;
  /** Planned last day. */
  bitistarihi_plan: Day;
  /** Planned time of the end. */
  bitissaati_plan: Time;
  /** Lines of orders and requests that it was made for. */
  m_satislar: ProductionOrderSource[];
  /** Its work orders. */
  m_kalemler: ProductionOrderLine[];
}

/** A row of `ure_uretim_emri_listele`. */
export interface ProductionOrderRow extends Listed<ProductionOrder> {
  /** Account's code. */
  carikartkodu: string;
  /** Account's name. */
  cariunvan: string;
  /** State, in words. */
  durumack: string;
  /** Code of the project. */
  projekodu: string;
}

/** A line with its record: a row of `ure_uretim_emri_listele_ayrintili`. */
export interface ProductionOrderLineRow {
  _key: Key;
  /** Code of the work order. */
  isemrikodu: string;
  /** Description. */
  aciklama: string;
  /** State. */
  durum: string;
  /** Kind. */
  turu: string;
  /** Planned first day. */
  baslangictarihi_plan: Day;
  /** Planned time of the beginning. */
  baslangicsaati_plan: Time;
  /** Planned last day. */
  bitistarihi_plan: Day;
  /** Planned time of the end. */
  bitissaati_plan: Time;
  /** Kind of line: product, service …. */
  kalemturu: string;
}
