import type { Key } from '../keys';
import type { Account, Contact, Salesperson } from './accounts';
import type { ServiceForm } from './service';
import type { AuthorityCodeRow, Branch, Currency, DepartmentRow, User } from './system';
import type { Day, DayAndTime, Decimal, Linked, Listed, Time, TrueFalse } from './values';

/** An item in `m_belgeler` of `gts_gorev_getir`. */
export interface TaskDocument {
  _key: Key;
  /** Kind of document. 1: offer, 2: order, 3: dispatch note, 4: invoice, 5: warehouse slip, 6: request, 8: account slip, 9: cash slip, 10: bank slip, 11: cheque or promissory note, 12: offer, 20: opportunity. */
  belgeturu: '1' | '2' | '3' | '4' | '5' | '6' | '8' | '9' | '10' | '11' | '12' | '20';
  /** The document. */
  _key_belge: Linked;
  /** Description. */
  aciklama: string;
  /** Date. */
  tarih: Day;
}

/** An item in `m_notlar` of `gts_gorev_getir`. */
export interface TaskNote {
  _key: Key;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Subject. */
  konu: string;
  /** What was said. */
  note: string;
  /** How they talked or met. T: phone, Z: visit, E: mail. */
  gorusmesekli: 'T' | 'Z' | 'E';
  /** Time spent, in the unit of `harcananzamanturu`. */
  harcananzaman: string;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** Category of the meeting. */
  _key_gts_gorusme_kategori: Linked<MeetingCategoryRow>;
  /** The task. */
  _key_gts_gorev: Linked<Task>;
  /** The service form. */
  _key_shy_servisformu: Linked<ServiceForm>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** The user who has met or called the customer. */
  _key_sis_kullanici: Linked<User>;
  /** The person at the customer, with a card in the address book. */
  _key_sis_rehber_karti: Linked<Contact>;
  /** Authority code: who may see the note. */
  _key_sis_seviyekodu: Linked<AuthorityCodeRow>;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Categories of the meeting, if several can be chosen. */
  _key_gts_gorusme_kategorileri?: string;
  /** The authority code as text, sent beside its key. */
  yetkikodu?: string;
  /** Unit of the time spent. D: minutes, S: hours. */
  harcananzamanturu: 'D' | 'S';
}

/** A task, as `gts_gorev_getir` sends it. */
export interface Task {
  _key: Key;
  /** Number of the task. */
  gorevno: string;
  /** State. A: open, K: closed, İ: cancelled. */
  durum: 'A' | 'K' | 'İ';
  /** The type of task. */
  _key_gts_gorev_tipi: Linked<TaskType>;
  /** The step of its type in which the task is. */
  _key_gts_gorev_surec: Key;
  /** Subject. */
  aciklama: string;
  /** What is to be done. */
  note: string;
  /** Priority. 1: low, 2: normal, 3: high, 4: urgent. */
  oncelik: '1' | '2' | '3' | '4';
  /** Whether a time is planned. E: planned, H: not planned. */
  planlamadurumu: 'E' | 'H';
  /** Planned first day. */
  planlamatarihi1: Day;
  /** Planned time of the beginning. */
  planlamasaati1: Time;
  /** Planned last day. */
  planlamatarihi2: Day;
  /** Planned time of the end. */
  planlamasaati2: Time;
  /** Estimated hours. */
  tahminisuresaat: string;
  /** How much of it is done, in percent. */
  tamamlanmayuzdesi: Decimal;
  /** Keys of the users who are responsible, such as "12,7". */
  ilgilikullanicikeys: string;
  /** Keys of users who follow it. */
  takipcikullanicikeys: unknown[];
  /** The department that is responsible. */
  _key_sis_departman: Linked<DepartmentRow>;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The person at the customer, with a card in the address book. */
  _key_sis_rehber_karti: Linked<Contact>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** The service form. */
  _key_shy_servisformu: Linked<ServiceForm>;
  /** Key of the user who added it. */
  _user: Key;
  /** The currency. The app sends the company's main one. */
  _key_sis_doviz?: Linked<Currency>;
  /** Notes of meetings about the task. */
  m_notlar: TaskNote[];
  /** Documents that the task is about. */
  m_belgeler: TaskDocument[];
}

/** A row of `gts_gorev_listele`. */
export interface TaskRow extends Listed<Task> {
  /** Days that the task is late, 0 if it isn't. */
  gecikmegun: number;
  /** Account's code. */
  carikartkodu: string;
  /** The same as `carikartkodu`. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** State, in words. */
  durum_txt: string;
  /** Priority, in words. */
  oncelik_txt: string;
  /** Whether it is late, in words. */
  gecikmedurumu: string;
  /** Present step, in words. */
  gorevsureciack: string;
  /** The same as `cariunvan`. */
  unvan: string;
}

/** A step that a task has gone through, as `gts_gorev_surec_hareket_getir` sends it. */
export interface TaskStepMovement {
  _key: Key;
  /** The task. */
  _key_gts_gorev: Linked<Task>;
  /** Type of the task, in words. */
  gorevtipiack: string;
  /** Name of the step. */
  surecaciklama: string;
  /** Type of the task. */
  gorevtipi: string;
  /** Step. */
  surec: string;
  /** Days that it was late. */
  gecikme: number;
  /** First day. */
  baslangictarihi: Day;
  /** Planned last day. */
  planlananbitistarihi: Day;
  /** Note. */
  note: string;
}

/** A row of `gts_gorev_surec_hareket_listele`. */
export interface TaskStepMovementRow extends Listed<TaskStepMovement> {
  /** Number of the task. */
  gorevno: string;
}

/** An item in `m_surecler` of `gts_gorev_tipi_getir`. */
export interface TaskTypeStep {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** Codes of the steps that may follow, such as "B,C". Empty if any may. */
  sonrakisurecler: string;
  /** Whether a meeting note has to be entered when a task comes to this step. */
  notgir: TrueFalse;
  /** Whether that note needs a category. */
  zorunlukategorisecimi: TrueFalse;
  /** Users who are responsible for a task in this step. */
  ilgilikullanicikeys: Linked<User>[];
  /** The department that is responsible for tasks in this step. */
  _key_sis_departman: Linked<DepartmentRow>;
}

/** A type of task, with its steps, as `gts_gorev_tipi_getir` sends it. */
export interface TaskType {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Whether a time is planned. E: planned, H: not planned. */
  planlamadurumu: 'E' | 'H';
  /** Keys of the users who follow all tasks of this type. */
  defaulttakipcikullanicikeys: unknown[];
  /** Key of the user who added it. */
  _user: Key;
  /** When it was added. */
  _cdate: DayAndTime;
  /** Steps. */
  m_surecler: TaskTypeStep[];
}

/** A row of `gts_gorev_tipi_listele`. */
export interface TaskTypeRow extends Listed<TaskType> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** A note about a meeting with a customer, as `gts_notlar_getir` sends it. */
export interface MeetingNote {
  _key: Key;
  /** Date. */
  tarih: Day;
  /** Time. */
  saat: Time;
  /** Subject. */
  konu: string;
  /** What was said. */
  note: string;
  /** Time spent, in the unit of `harcananzamanturu`. */
  harcananzaman: string;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** The task. */
  _key_gts_gorev: Linked<Task>;
  /** The service form. */
  _key_shy_servisformu: Linked<ServiceForm>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** The user who has met or called the customer. */
  _key_sis_kullanici: Linked<User>;
  /** The person at the customer, with a card in the address book. */
  _key_sis_rehber_karti: Linked<Contact>;
  /** Authority code: who may see the note. */
  _key_sis_seviyekodu: Linked<AuthorityCodeRow>;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Unit of the time spent. D: minutes, S: hours. */
  harcananzamanturu: 'D' | 'S';
}

/** A row of `gts_notlar_listele`. */
export interface MeetingNoteRow extends Listed<MeetingNote> {
  /** Account's code. */
  carikartkodu: string;
  /** The same as `carikartkodu`. */
  carikodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Number of the task. */
  gorevno: string;
  /** The task that the note belongs to, in words. */
  gorevbilgisi: string;
  /** Name of the user who is responsible. */
  ilgilikullaniciadi: string;
  /** How they talked or met, in words. */
  gorusmesekli_txt: string;
  /** Unit of the time spent, in words. */
  harcananzamanturu_txt: string;
  /** The same as `cariunvan`. */
  unvan: string;
}

/** A possible sale, as `miy_firsat_getir` sends it. */
export interface Opportunity {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Type of the opportunity. */
  _key_miy_firsat_tipi: Linked<OpportunityTypeRow>;
  /** The account. */
  _key_scf_carikart: Linked<Account>;
  /** Description. */
  aciklama: string;
  /** State. A: open, K: closed, İ: cancelled. */
  durum: 'A' | 'K' | 'İ';
  /** Probability of the sale, in percent. */
  olasilik: Decimal;
  /** Expected amount of the sale. */
  tutar: Decimal;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** Date. */
  tarih: Day;
}

/** A row of `miy_firsat_listele`. */
export interface OpportunityRow extends Listed<Opportunity> {
  /** Account's code. */
  carikartkodu: string;
  /** Account's name. */
  cariunvan: string;
  /** State, in words. */
  durum_txt: string;
  /** Priority, in words. */
  oncelik_txt: string;
  /** Type of the opportunity, in words. */
  firsattipiaciklama: string;
  /** The same as `cariunvan`. */
  unvan: string;
}

/** An item in `m_adresler` of `miy_potansiyel_getir`. */
export interface ProspectCardAddress {
  /** District. */
  ilce: string;
  /** 1st phone. */
  telefon1: string;
  _key: Key;
}

/** An item in `m_yetkililer` of `miy_potansiyel_getir`. */
export interface ProspectContactPerson {
  /** Code. */
  kodu: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  _key: Key;
}

/** An item in `m_bankahesaplari` of `miy_potansiyel_getir`. */
export interface ProspectCardBankAccount {
  _key: Key;
}

/** Somebody who isn't a customer yet, as `miy_potansiyel_getir` sends it. */
export interface Prospect {
  _key: Key;
  /** Account's code. */
  carikartkodu: string;
  /** Identity number. */
  tckimlikno: string;
  /** Tax number. */
  verginumarasi: string;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The salesperson. */
  _key_scf_satiselemani: Linked<Salesperson>;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Name of the company or person. */
  unvan: string;
  /** SHS: person, KRLS: organisation. */
  carikayitturu: string;
}

/** A row of `miy_potansiyel_listele`. */
export interface ProspectRow extends Listed<Prospect> {
  /** Name of the contact person. */
  ilgili: string;
  /** District. */
  ilce: string;
  /** 1st phone. */
  telefon1: string;
  /** City. */
  sehir: string;
  /** Customer or prospect, in words. */
  caripotansiyelturu: string;
  /** Number of open opportunities. */
  aktiffirsatsayisi: number;
}

/** A kind of opportunity: a row of `miy_firsat_tipi_listele`. */
export interface OpportunityTypeRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** When it was changed last. */
  _date: string;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** Where customers come from, such as a fair: a row of `crm_musteri_kaynak_listele`. */
export interface CustomerSourceRow {
  _key: Key;
  /** Name of the source. */
  musterikaynak: string;
  /** Note. */
  note: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Name of the user who added it. */
  kullaniciadi: string;
  /** Day on which it was added. */
  _cdate: Day;
}

/** A category of meeting notes: a row of `gts_gorusme_kategori_listele`. */
export interface MeetingCategoryRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A type of task with its steps, as gts_gorev_tipi_sureci_getir sends all of them in `__data`. */
export interface TaskTypeSteps {
  /** Key of the type. */
  _key: Key;
  /** Steps. */
  __surecler: TaskTypeStep[];
}
