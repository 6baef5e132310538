import type { Key } from '../keys';
import type { CostCenter } from './accounting';
import type { Branch, Currency, Warehouse } from './system';
import type { Day, Decimal, Linked, Listed, Time } from './values';

/** A project, as `prj_proje_getir` sends it. Documents and slips can belong to one. */
export interface Project {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  aciklama: string;
  /** First day. */
  tarih_baslangic: Day;
  /** Last day. */
  tarih_bitis: Day;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `prj_proje_listele`. */
export type ProjectRow = Listed<Project>;

/** The share of one project: an item in `m_kalemler` of `prj_proje_dagitim_getir`. */
export interface ProjectDistributionLine {
  /** The project. */
  _key_prj_proje: Linked<Project>;
  /** The cost centre. */
  _key_muh_masrafmerkezi: Linked<CostCenter>;
  /** Share, in percent. */
  oran: Decimal;
  _key: Key;
}

/** A key by which amounts are divided among projects, as `prj_proje_dagitim_getir` sends it. */
export interface ProjectDistribution {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** First day. */
  tarih_baslangic: Day;
  /** Last day. */
  tarih_bitis: Day;
  /** The branches. */
  _key_sis_sube_list: Key[];
  /** The warehouses. */
  _key_sis_depo_list: Key[];
  /** Lines. */
  m_kalemler: ProjectDistributionLine[];
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `prj_proje_dagitim_listele`. */
export type ProjectDistributionRow = Listed<ProjectDistribution>;

/** A slip that books income or costs on projects, as `prj_proje_fisi_getir` sends it. */
export interface ProjectSlip {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The warehouse. */
  _key_sis_depo: Linked<Warehouse>;
  /** The project. */
  _key_prj_proje: Linked<Project>;
  /** Kind of document. */
  belgeturu: string;
  /** The document that it belongs to. */
  _key_belge: Linked;
  /** Kind. B: costs, A: income. */
  turu: 'B' | 'A';
  /** Amount. */
  tutar: Decimal;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Linked<Currency>;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
  /** Description. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `prj_proje_fisi_listele`. */
export interface ProjectSlipRow extends Listed<ProjectSlip> {
  /** Name of the branch. */
  sube: string;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the warehouse. */
  depoadi: string;
  /** Name of the currency. */
  dovizturu: string;
  /** Name of the project. */
  proje_aciklama: string;
}

/** A booking on a project: a row of `prj_proje_hareket_listele`. */
export interface ProjectMovement {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** The branch. */
  _key_sis_sube: Key;
  /** The warehouse. */
  _key_sis_depo: Key;
  /** The project. */
  _key_prj_proje: Key;
  /** Kind of document. */
  belgeturu: string;
  /** The document that it belongs to. */
  _key_belge: Key;
  /** Kind. */
  turu: string;
  /** Amount. */
  tutar: Decimal;
  /** The currency. */
  _key_sis_doviz: Key;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The currency for reports. */
  _key_sis_doviz_raporlama: Key;
  /** Exchange rate to the currency for reports. */
  raporlamadovizkuru: Decimal;
  /** Description. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Debit amount. */
  borc: Decimal;
  /** Credit amount. */
  alacak: Decimal;
  /** Balance in the main currency. */
  kbakiye_yerel: Decimal;
  /** Kind, in words. */
  turuack: string;
  /** Number of the printed invoice or dispatch note. */
  belgeno2: string;
  /** Due date. */
  vadetarihi: Day;
  /** Days between the date and the due date. */
  vadefarkgun: string;
  /** Name of the branch. */
  sube: string;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the warehouse. */
  depoadi: string;
  /** Name of the currency. */
  dovizturu: string;
  /** Name of the project. */
  proje_aciklama: string;
}
