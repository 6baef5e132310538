import type { Key } from '../keys';
import type { CostCenter } from './accounting';
import type { Product } from './stock';
import type { Day, DayAndTime, Decimal, Linked, Listed, Time } from './values';

/** An item in `m_kalemler` of `ure_is_emri_getir`. */
export interface WorkOrderLine {
  /** Kind of line: product, service …. */
  kalemturu: string;
  /** Kind of product. */
  stokturu: string;
  /** The product. */
  _key_scf_stokkart: Linked<Product>;
  /** The unit in which it is really measured. */
  _key_scf_stokkart_birimleri_gercek: Key[];
  /** Planned quantity. */
  miktar_plan: Decimal;
  /** Planned quantity, in the main unit. */
  anamiktar_plan: Decimal;
  /** Quantity that was really made or used. */
  miktar_gercek: Decimal;
  /** Quantity that was really made, in the main unit. */
  anamiktar_gercek: Decimal;
  /** Description. */
  aciklama: string;
  /** The cost centre. */
  _key_muh_masrafmerkezi: Linked<CostCenter>;
  _key: Key;
  /** The step of a production order at one station. */
  _key_ure_is_emri: Key;
  /** Formula for the quantity. */
  ozelalanf: string;
  /** Net weight. */
  netagirlik: string;
}

/** An item in `m_operatorhareketleri` of `ure_is_emri_getir`. */
export interface WorkOrderOperatorEntry {
  _key: Key;
  /** Code of the movement. */
  hareketkodu: string;
  /** The step of a production order at one station. */
  _key_ure_is_emri: Key;
  /** The who works at stations. */
  _key_ure_operator: Linked<Operator>;
  /** The movement whose goods it takes over. */
  _key_ure_is_emri_operator_hareket_bagimli: Linked<OperatorMovement>;
  /** Kind. */
  turu: string;
  /** State. 1: being planned, 2: running, 3: done, 4: cancelled. */
  durum: '1' | '2' | '3' | '4';
  /** Quantity. */
  miktar: Decimal;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** First day. */
  baslangictarihi: Day;
  /** Time at which it began. */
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
  /** Quantity that depends on the work order before it. */
  miktar_bagimli: Decimal;
}

/** A step of a production order at one station, as `ure_is_emri_getir` sends it. */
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
  /** The station where work orders are carried out. */
  _key_ure_is_istasyonu: Linked<WorkStation>;
  /** The work order that has to be done first. */
  _key_ure_is_emri_bagimli: Linked<WorkOrder>;
  /** Planned first day. */
  baslangictarihi_plan: Day;
  /** Planned time of the beginning. */
  baslangicsaati_plan: Time;
  /** Day on which it has to be delivered. */
  teslimattarihi: Day;
  /** Key of the user who added it. */
  _user: Key;
  /** Name of the user. */
  kullaniciadi: string;
  /** Lines. */
  m_kalemler: WorkOrderLine[];
  /** When it was added. */
  _cdate: DayAndTime;
  /** What operators have done. */
  m_operatorhareketleri: WorkOrderOperatorEntry[];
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
export interface OperatorMovement {
  _key: Key;
  /** Code of the movement. */
  hareketkodu: string;
  /** The step of a production order at one station. */
  _key_ure_is_emri: Linked<WorkOrder>;
  /** The who works at stations. */
  _key_ure_operator: Linked<Operator>;
  /** The movement whose goods it takes over. */
  _key_ure_is_emri_operator_hareket_bagimli: Linked<OperatorMovement>;
  /** Kind. 1: finished product, 2: waste, 3: by-product, 4: material. */
  turu: '1' | '2' | '3' | '4';
  /** State. 1: open for movements, 2: done. */
  durum: '1' | '2';
  /** Quantity. */
  miktar: Decimal;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** First day. */
  baslangictarihi: Day;
  /** Time at which it began. */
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
  /** Quantity that depends on the work order before it. */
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
  /** Kind of line: product, service …. */
  kalemturu: string;
  /** Whether it comes from stock or is produced. S: from stock, U: from production. */
  karsilama: 'S' | 'U';
  /** The product. */
  _key_scf_stokkart: Linked<Product>;
  /** The unit, one of the product's own. */
  _key_scf_stokkart_birimleri: Key[];
  /** Quantity. */
  miktar: Decimal;
  /** Formula for the quantity. */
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
  /** Lines. */
  m_kalemler: RecipeLine[];
}

/** A row of `ure_recete_listele`. */
export interface RecipeRow extends Listed<Recipe> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** An item in `m_satislar` of `ure_uretim_emri_getir`. */
export interface ProductionOrderSource {
  /** The line that it was made from. */
  _key_kalem: Key;
  /** Kind of line: product, service …. */
  kalemturu: string;
  _key: Key;
  /** The order that it is for. */
  fisbilgi: string;
  /** The products that it is for. */
  fisstokbilgi: string;
  /** Date of the order. */
  siptarih: Day;
}

/** An item in `m_kalemler` of `ure_uretim_emri_getir`. */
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
  /** Orders that it is for. */
  m_satislar: ProductionOrderSource[];
  /** Lines. */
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
