import type { Key, Row } from '../keys';
import type { Account, AccountAddress } from './accounts';
import type { Invoice, InvoiceLineRow } from './documents';
import type { Product, SerialOrLot, SerialRow, ServiceItem } from './stock';
import type { Branch, Currency, DepartmentRow, OperationType, User, Warehouse } from './system';
import type { Day, DayAndTime, Decimal, Linked, Listed, Time, TrueFalse } from './values';

/** A type of problem, such as "Su kaçırıyor" (leaks), or of solution, as `shy_soruncozumturu_getir` sends it. */
export interface ProblemSolutionType {
  _key: Key;
  /** Code. Problems and solutions have numbers of their own. */
  kodu: string;
  /** Name. */
  aciklama: string;
  /** S: problem, C: solution. */
  turu: 'S' | 'C';
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** A row of `shy_soruncozumturu_listele`. */
export interface ProblemSolutionTypeRow extends Listed<ProblemSolutionType> {
  /** "Sorun" (problem) or "Çözüm" (solution). */
  turu_txt: string;
}

/** A type of service forms, such as "Arıza" (repair): a row of `shy_servisformu_tipi_listele`. */
export interface ServiceFormTypeRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  aciklama: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/**
 * A step that the service forms of one type go through, such as "Onarım" (repair): from
 * `shy_servisformu_tipi_sureci_getir`.
 */
export interface ServiceStep {
  _key: Key;
  /** The type of forms. Missing if forms of all types can take the step. */
  _key_shy_servisformu_tipi?: Key;
  /** Name. */
  aciklama: string;
  /** Instructions that the user reads when he chooses the step. */
  note?: string;
  /** Whether new forms begin with this step. */
  baslangicsureci?: TrueFalse;
  /** Whether the user has to enter the work done when a form takes this step. */
  yapilanislempenceresiac?: TrueFalse;
  /** Whether the customer has to sign when a form takes this step. */
  mobilimzapenceresiac?: TrueFalse;
  /** Whether the form is closed when it takes this step. */
  kapanissureci?: TrueFalse;
  /** The department that does the work of this step. */
  _key_sis_departman?: Key;
}

/** A customer's signature for one step of a service form. The server sends it in a list, too. */
export interface ServiceSignature {
  _key: Key;
  /** The image: PNG as Base64, without a prefix. */
  data: string;
  /** The step for which it was given. */
  _key_shy_servisformu_tipi_sureci: Key;
}

/** A problem that the customer has reported: an item in `m_sorunlar` of `shy_servisformu_getir`. */
export interface ServiceFormProblem {
  /** The user who has entered it. */
  _key_sis_kullanici: Linked<User>;
  /** Type of the problem. */
  _key_shy_soruncozumturu: Linked<ProblemSolutionType>;
  /** Description. */
  aciklama: string;
  _key: Key;
}

/** A part that was used, or work that is charged: an item in `m_malzemehizmet` of `shy_servisformu_getir`. */
export interface ServiceFormLine {
  _key: Key;
  /** MLZM: a product (a part), HZMT: a service (work). */
  kalemturu: 'MLZM' | 'HZMT';
  /** The product or service. */
  _key_kalemturu: Linked<Product & ServiceItem>;
  /** The product, in lines that don't have `_key_kalemturu`. */
  _key_scf_stokkart?: Linked<Product>;
  /** The line's unit, after all units that it can have. `lineUnits` reads both. */
  _key_scf_kalem_birimleri: Linked;
  /** Quantity. */
  miktar: Decimal;
  /** Price of a unit. */
  birimfiyati: Decimal;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** The warehouse that the part leaves. */
  _key_sis_depo: Linked<Warehouse>;
  /** The serial numbers. They are sent as keys. */
  serikeys: Pick<SerialOrLot, '_key' | 'numarasi'>[];
  /** The same numbers as one text, separated by ";". */
  serikeysnumaralar: string;
  /** Description. */
  aciklama: string;
  /** Quantities by variant. */
  m_varyantlar: Row[];
  /** Amount without VAT. */
  tutari: Decimal;
  /** Quantity in the main unit. */
  anamiktar: Decimal;
}

/** Work that was done: an item in `m_yapilanislemler` of `shy_servisformu_getir`. */
export interface ServiceFormWork {
  /** The user who has done it. */
  _key_sis_kullanici: Linked<User>;
  /** Type of the solution. */
  _key_shy_soruncozumturu: Linked<ProblemSolutionType>;
  /** Description. */
  aciklama: string;
  /** Time spent, in the unit of `harcananzamanturu`. */
  harcananzaman: Decimal;
  /** Unit of the time spent. D: minutes, S: hours. */
  harcananzamanturu: 'D' | 'S';
  _key: Key;
}

/**
 * A service that the company has bought for a repair, such as from another workshop: an item in `m_alinanhizmetler`.
 */
export interface PurchasedService {
  _key?: Key;
  /** The supplier's invoice. */
  _key_scf_fatura: Linked<Invoice>;
  /** The line of that invoice. */
  _key_scf_fatura_kalemi: Linked<InvoiceLineRow>;
  /** The service as which it is charged to the customer. Without one it isn't charged. */
  _key_scf_hizmetkart: Linked<ServiceItem>;
  /** Description. */
  aciklama: string;
  /** Date of the invoice. */
  tarih: Day;
  /** What it costs the company, in the main currency. */
  tutaralinan: Decimal;
  /** Whether `artieksiorani` is added to the cost or taken off. "": neither was chosen, so that it isn't charged. */
  artieksi: '+' | '-' | '';
  /** Percentage by which the customer's price differs from the cost. */
  artieksiorani: Decimal;
  /** What the customer pays for it, in the main currency. */
  tutarverilen: Decimal;
}

/** A device by its serial number, with who bought it and who had it repaired: a row of `scf_seri_listele`. */
export interface DeviceRow extends SerialRow {
  /** The customer for whom it was repaired last. Missing if it never was. */
  sonteknikserviscarisi?: Key;
  /** Name of that customer. */
  sonteknikserviscariunvan?: string;
  /** The customer who bought it last. */
  sonsatiscarisi?: Key;
  /** Code of that customer. */
  sonsatiscarikod?: string;
}

/** A service form: the repair of a device, as `shy_servisformu_getir` sends it. */
export interface ServiceForm {
  _key: Key;
  /** Number. */
  fisno: string;
  /** Number of a paper that belongs to it. */
  belgeno: string;
  /** Day on which the device came in. */
  giristarihi: Day;
  /** Time at which the device came in. */
  girissaati: Time;
  /** Last day of the device's warranty. */
  bitistarihi: Day;
  /** State. A: open, R: reserved, K: closed, İ: cancelled. */
  durum: 'A' | 'R' | 'K' | 'İ';
  /** Priority. 1: normal, 2: urgent, 0: low. */
  oncelik: '1' | '2' | '0';
  /** Whether it is locked. */
  kilitli: string;
  /** Whether the warranty pays for it. */
  garantikapsaminda: TrueFalse;
  /** Type of the form. */
  _key_shy_servisformu_tipi: Linked<ServiceFormTypeRow>;
  /** Its present step. */
  _key_shy_servisformu_tipi_sureci: Linked<ServiceStep>;
  /** The customer. */
  _key_scf_carikart: Linked<Account>;
  /** Which of the customer's addresses it is. */
  adres1: Key;
  /** Second line of the address. */
  adres2: string;
  /** Third line of the address. */
  adres3: string;
  /** District. */
  ilce: string;
  /** The city. */
  _key_sis_sehirler: Linked;
  /** Contact person. */
  ilgilikisi: string;
  /** Mobile phone. */
  ceptel: string;
  /** Phone. */
  telefon: string;
  /** 1st phone. */
  telefon1: string;
  /** 2nd phone. */
  telefon2: string;
  /** Mail address. */
  eposta: string;
  /** Fax. */
  fax: string;
  /** Description. */
  aciklama: string;
  /** What the device is, in words. The server fills it in. */
  seribilgi: string;
  /** Name of who took the device in. */
  teslimalanpersonel: string;
  /** Name of who handed the device back. */
  teslimedenpersonel: string;
  /** Keys of users who follow it: "12,15". */
  takipcikullanicikeys: string;
  /** Keys of the users who are responsible: "12,15". */
  ilgilikullanicikeys: string;
  /** The device that is repaired, by its serial number. */
  _key_scf_serilot: Linked<DeviceRow>;
  /** The device that the customer gets in its place. */
  _key_scf_serilot_karsi: Linked<SerialOrLot>;
  /** The product that the customer gets in its place. */
  _key_scf_stokkart_karsi: Linked<Product>;
  /** The department that works on it. */
  _key_sis_departman: Linked<DepartmentRow>;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The warehouse in which the device is kept. */
  _key_sis_depo: Linked<Warehouse>;
  /** The warehouse that materials are taken from. */
  _key_sis_depo_kullanilan: Linked<Warehouse>;
  /** Type of operation. */
  _key_sis_ust_islem_turu: Linked<OperationType>;
  /** Kind of the dispatch note that its materials leave with. 1: wholesale, 2: retail. */
  irsaliye_cikis_fisturu: '1' | '2';
  /** 1st reading of the device, such as a counter. What each one means is a parameter of the company. */
  degerokuma1: string;
  /** 2nd reading. */
  degerokuma2: string;
  /** 3rd reading. */
  degerokuma3: string;
  /** 4th reading. */
  degerokuma4: string;
  /** 5th reading. */
  degerokuma5: string;
  /** Problems. */
  m_sorunlar: ServiceFormProblem[];
  /** Work that was done. */
  m_yapilanislemler: ServiceFormWork[];
  /** Materials and services. */
  m_malzemehizmet: ServiceFormLine[];
  /** Services that were bought for it. */
  m_alinanhizmetler: PurchasedService[];
  /** Key of the user who added it. */
  _user: Key;
  /** When it was added. */
  _cdate: DayAndTime;
}

/** A service form while it is open for editing: the server sends more of it then. */
export interface EditedServiceForm
  extends Omit<ServiceForm, 'adres1' | 'takipcikullanicikeys' | 'ilgilikullanicikeys'> {
  /** The customer's address at which the device stands. */
  adres1: Linked<AccountAddress>;
  /** Users who follow it. */
  takipcikullanicikeys: Linked<User>[];
  /** Users who are responsible. */
  ilgilikullanicikeys: Linked<User>[];
  /** Day and time of the dispatch note with which the materials leave. */
  irsaliye_cikis_tarihi?: Day;
  irsaliye_cikis_saati?: Time;
  /** Sum of the materials, without VAT. */
  malzemetutari: Decimal;
  /** Sum of the work that is charged, without VAT. */
  hizmettutari: Decimal;
  /** When it was changed last. */
  _date?: DayAndTime;
}

/** A row of `shy_servisformu_listele`. */
export interface ServiceFormRow extends Listed<ServiceForm> {
  /** Number of the invoice. */
  faturano: string;
  /** Name of the address. */
  adresadi: string;
  /** State, in words. */
  durum_txt: string;
  /** Priority, in words. */
  oncelik_txt: string;
  /** Whether the warranty pays for it, in words. */
  garantikapsamindaack: string;
  /** Names of the users who are responsible. */
  ilgilikullanicilar: string;
  /** Total without VAT, in the main currency. */
  nettutar: Decimal;
  /** Account's code. */
  carikartkodu: string;
  /** Account's name. */
  cariunvan: string;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the warehouse. */
  depo: string;
  /** Name of the warehouse. */
  depoadi: string;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
  /** Name of the department. */
  departmanadi: string;
  /** Type of the form, in words. */
  formtipi: string;
  /** Step, in words. */
  surecack: string;
  /** Serial number. */
  serinumarasi: string;
  /** Name. */
  unvan: string;
}
