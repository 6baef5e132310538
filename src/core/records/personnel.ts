import type { Key, Row } from '../keys';
import type { MaterialSlip } from './documents';
import type { Branch, Currency } from './system';
import type { Day, Decimal, Linked, Listed, YesNo } from './values';

/** A kind of extra earning, as `per_ekkazanc_kartlari_getir` sends it. */
export interface ExtraEarning {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** Employee's number. */
  sicilno: string;
  /** How it is paid. N: cash, A: in kind. */
  odemeturu: 'N' | 'A';
  /** Unit. A: monthly, G: daily, S: hourly. */
  birim: 'A' | 'G' | 'S';
  /** Whether the amount is net or gross. N: net, B: gross. */
  netbrut: 'N' | 'B';
  /** Whether income tax is deducted from it. */
  vergiden: YesNo;
  /** Whether social insurance is deducted from it. */
  sigortadan: YesNo;
  /** Whether stamp duty is deducted from it. */
  damgadan: YesNo;
  /** Whether it is a bonus. */
  primikramiye: YesNo;
  /** Year. */
  yil: string;
  /** Amount. */
  tutar: Decimal;
}

/** A row of `per_ekkazanc_kartlari_listele`. */
export interface ExtraEarningRow extends Omit<Listed<ExtraEarning>, 'odemeturu' | 'birim' | 'netbrut'> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
  /** How it is paid. */
  odemeturu: string;
  /** Unit. */
  birim: string;
  /** Whether the amount is net or gross. */
  netbrut: string;
}

/** An extra payment to or deduction from employees, as `per_ekodemekesinti_fisleri_getir` sends it. */
export interface ExtraPaySlip {
  _key: Key;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** Employee's number. */
  sicilno: string;
  /** Kind. */
  turu: string;
  /** Date. */
  tarih: Day;
  /** Year. */
  yil: string;
  /** Amount. */
  tutar: Decimal;
  /** Unit. A: monthly, G: daily, S: hourly. */
  birim: 'A' | 'G' | 'S';
  /** Description. */
  aciklama: string;
  /** Description of what was done. */
  islemaciklamasi: string;
}

/** A row of `per_ekodemekesinti_fisleri_listele`. */
export interface ExtraPaySlipRow extends Omit<Listed<ExtraPaySlip>, 'birim'> {
  /** Employee's number. */
  personelsicilno: string;
  /** Employee's first and last name. */
  personeladisoyadi: string;
  /** Name of the branch. */
  subeadi: string;
  /** The branch. */
  _key_sis_sube: Key;
  /** Kind, in words. */
  turuack: string;
  /** Whether the amount is net or gross, in words. */
  netbrutack: string;
  /** Unit. */
  birim: string;
}

/** Leave that an employee has earned or taken: a row of `per_hakedilen_izin_listele`. */
export interface EarnedLeave {
  _key: Key;
  /** Employee's number. */
  personelsicilno: string;
  /** Employee's first and last name. */
  personeladisoyadi: string;
  /** Employee's department. */
  personeldepartman: string;
  /** Employee's branch. */
  personelsube: string;
  /** The branch. */
  _key_sis_sube: Key;
  /** Day on which it was approved. */
  onaytarihi: Day;
  /** Whether it is approved. */
  onaydurumu: string;
  /** Who approved it. */
  onay_personeladisoyadi: string;
  /** Whether the leave is planned or taken, in words. */
  izindurumuack: string;
  /** Days of leave. */
  izinligunsayisi: Decimal;
}

/** A deduction for a court or for maintenance, as `per_icra_nafaka_getir` sends it. */
export interface WageGarnishment {
  _key: Key;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** Employee's number. */
  sicilno: string;
  /** Kind. */
  turu: string;
  /** Number of the file. */
  dosyano: string;
  /** Date of the document. */
  islemtarihi: Day;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Total amount. */
  toplamtutar: Decimal;
  /** Amount deducted each month. */
  aylikkesintitutari: Decimal;
  /** Amount that was collected. */
  tahsiledilentutar: Decimal;
  /** Until when maintenance is paid. */
  nafakabitistarihi: Day | null;
  /** Description. */
  aciklama: string;
}

/** A row of `per_icra_nafaka_listele`. */
export interface WageGarnishmentRow extends Listed<WageGarnishment> {
  /** Employee's number. */
  personelsicilno: string;
  /** Employee's first and last name. */
  personeladisoyadi: string;
  /** Name of the branch. */
  subeadi: string;
  /** The branch. */
  _key_sis_sube: Key;
  /** Kind, in words. */
  turuack: string;
}

/** An employee's leave, as `per_izinler_getir` sends it. */
export interface Leave {
  _key: Key;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** Kind of leave. */
  _key_per_izinkarti: Linked;
  /** Kind of leave. */
  izinturu: string;
  /** First day. */
  baslangictarihi: Day;
  /** Last day. */
  bitistarihi: Day;
  /** Days of leave. */
  izinligunsayisi: Decimal;
  /** Whether the leave is planned or taken. P: planned, K: taken. */
  izindurumu: 'P' | 'K';
  /** Whether it is approved. B: waits for approval, O: approved, R: refused. */
  onaydurumu: 'B' | 'O' | 'R';
  /** Day on which it was approved. */
  onaytarihi: Day;
  /** Whether it reduces the yearly leave. */
  izineklecikar: YesNo;
  /** Whether it is carried over to the payroll. */
  bodroyaaktar: YesNo;
}

/** A row of `per_izinler_listele`. */
export interface LeaveRow extends Omit<Listed<Leave>, 'onaydurumu'> {
  /** Employee's number. */
  personelsicilno: string;
  /** Employee's first and last name. */
  personeladisoyadi: string;
  /** Employee's department. */
  personeldepartman: string;
  /** Employee's branch. */
  personelsube: string;
  /** The branch. */
  _key_sis_sube: Key;
  /** Who approved it. */
  onay_personeladisoyadi: string;
  /** Whether the leave is planned or taken, in words. */
  izindurumuack: string;
  /** Whether it is approved. */
  onaydurumu: string;
}

/** An event in an employee's work for the company, as `per_izlemekayitlari_getir` sends it. */
export interface EmployeeHistoryEntry {
  _key: Key;
  /** Date of the document. */
  islemtarihi: Day;
  /** Position in the company. */
  gorevi: string;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** Description. */
  aciklama: string;
}

/** A row of `per_izlemekayitlari_listele`. */
export interface EmployeeHistoryEntryRow extends Listed<EmployeeHistoryEntry> {
  /** Employee's number. */
  personelsicilno: string;
  /** Employee's first and last name. */
  personeladisoyadi: string;
  /** Name of the department. */
  departmanadi: string;
  /** Name of the branch. */
  sube: string;
  /** State, in words. */
  durumack: string;
}

/** A kind of deduction, as `per_kesinti_kalemi_getir` sends it. */
export interface Deduction {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** Employee's number. */
  sicilno: string;
  /** How it is paid. N: cash, A: in kind. */
  odemeturu: 'N' | 'A';
  /** Unit. A: monthly, G: daily, S: hourly. */
  birim: 'A' | 'G' | 'S';
  /** Whether the amount is net or gross. N: net, B: gross. */
  netbrut: 'N' | 'B';
  /** Whether income tax is deducted from it. */
  vergiden: YesNo;
  /** Whether social insurance is deducted from it. */
  sigortadan: YesNo;
  /** Whether stamp duty is deducted from it. */
  damgadan: YesNo;
  /** Whether it is a bonus. */
  primikramiye: YesNo;
  /** Year. */
  yil: string;
  /** Amount. */
  tutar: Decimal;
}

/** A row of `per_kesinti_kalemi_listele`. */
export interface DeductionRow extends Omit<Listed<Deduction>, 'odemeturu' | 'birim' | 'netbrut'> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
  /** How it is paid. */
  odemeturu: string;
  /** Unit. */
  birim: string;
  /** Whether the amount is net or gross. */
  netbrut: string;
}

/** What an employee gets who leaves, as `per_kidem_ihbar_getir` sends it. */
export interface SeverancePay {
  _key: Key;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** Whether there is severance pay. */
  kidemhesapla: YesNo;
  /** Whether there is pay for the notice period. */
  ihbarhesapla: YesNo;
  /** Wage. */
  maas: Decimal;
  /** First day of work. */
  isebaslamatarihi: Day;
  /** Last day of work. */
  istenayrilmatarihi: Day;
  /** Severance pay. */
  kidemtazminatitutari: Decimal;
  /** Rate of that stamp duty. */
  kidemdamgavergisiorani: Decimal;
  /** Stamp duty on the severance pay. */
  kidemdamgavergisi: Decimal;
  /** Net severance pay. */
  netodenenkidemtazminattutari: Decimal;
  /** Pay for the notice period. */
  ihbartazminattutari: Decimal;
  /** Rate of that income tax. */
  ihbargelirvergisiorani: Decimal;
  /** Income tax on the pay for the notice period. */
  ihbargelirvergisi: Decimal;
  /** Rate of that stamp duty. */
  ihbardamgavergisiorani: Decimal;
  /** Stamp duty on the pay for the notice period. */
  ihbardamgavergisi: Decimal;
  /** Net pay for the notice period. */
  netodenenihbartazminattutari: Decimal;
  /** Days of unpaid leave. */
  ucretsizizingun: Decimal;
  /** What was taxed as income since January. */
  kumulatifgelirvergisimatrahi: Decimal;
}

/** A row of `per_kidem_ihbar_listele`. */
export interface SeverancePayRow extends Listed<SeverancePay> {
  /** Employee's number. */
  personelsicilno: string;
  /** Employee's first and last name. */
  personeladisoyadi: string;
  /** Account's code. */
  carikartkodu: Decimal;
  /** Net sum of severance pay and pay for the notice period. */
  netihbarkidem: Decimal;
}

/** An item in `m_sabit_odemekesintiler` of `per_personel_getir`. */
export interface EmployeeMonthlyItem {
  /** Kind. */
  turu: string;
  /** Kind of payment or deduction. */
  _key_per_odemekesinti: Linked;
  /** Kind of deduction. */
  _key_per_kesinti: Linked;
  /** Kind of social benefit. */
  _key_per_sosyalyardim: Linked;
  /** First day. */
  baslangictarihi: Day;
  /** Last day. */
  bitistarihi: Day;
  /** Amount. */
  tutar: Decimal;
  /** Whether the amount is net or gross. N: net, B: gross. */
  netbrut: 'N' | 'B';
  /** Unit. A: monthly, G: daily, S: hourly. */
  birim: 'A' | 'G' | 'S';
  _key: Key;
}

/** An employee, as `per_personel_getir` sends it. */
export interface Employee {
  _key: Key;
  /** Employee's number. */
  sicilno: string;
  /** First and last name. */
  adisoyadi: string;
  /** Mobile phone. */
  ceptel: string;
  /** Position in the company. */
  gorevi: string;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The department. */
  _key_sis_departman: Linked;
  /** State. A: works, P: doesn't work. */
  durum: 'A' | 'P';
  /** First day of work. */
  isebaslamatarihi: Day;
  /** Last day of work. */
  istenayrilmatarihi: Day | null;
  /** Reason for leaving. */
  _key_per_istenayrilmanedenleri: Linked;
  /** Reason for leaving, for the employment agency. */
  _key_per_istenayrilmanedenleri_iskur: Linked;
  /** Whether the wage is gross or net. B: gross, N: net. */
  ucretturu: 'B' | 'N';
  /** How it is paid. A: monthly, G: daily, S: hourly. */
  odemeturu: 'A' | 'G' | 'S';
  /** Whether he earns the minimum wage. */
  asgariucretli: YesNo;
  /** Wage. */
  maas: Decimal;
  /** Code of the branch of industry. */
  csgbiskolu: string;
  /** Day from which the years of service count. */
  kidemtarihi: Day;
  /** Last day of the contract. */
  sozlesmebitistarihi: Day;
  /** Since when there is an exemption from income tax. */
  gvmatrahmuafiyetibaslangic: string | null;
  /** The project. */
  _key_prj_proje: Linked;
  /** Identity number. */
  tckimlikno: string;
  /** Date of birth. */
  dogumtarihi: Day;
  /** Marital status. B: single, E: married. */
  medenihali: 'B' | 'E';
  /** Day of graduation. */
  mezuniyettarihi: Day | null;
  /** Day on which the identity card was issued. */
  verilistarihi: Day | null;
  /** Account's code. */
  carikartkodu: Decimal;
  /** Payments and deductions of each month. */
  m_sabit_odemekesintiler: EmployeeMonthlyItem[];
}

/** A row of `per_personel_listele`. */
export interface EmployeeRow extends Listed<Employee> {
  /** Name of the branch. */
  sube: string;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the department. */
  departmanadi: string;
  /** Employee's code. */
  personelkodu: string;
}

/** Amounts and limits by which a month's wages are computed, as `per_personel_parametre_getir` sends it. */
export interface PayrollParameters {
  _key: Key;
  /** The branch. */
  _key_sis_sube: Key;
  /** First day of the month that it is for. */
  duzenlemetarihi: Day;
  /** Employee's number. */
  personelsicilno: string;
  /** Employee's first and last name. */
  personeladisoyadi: string;
  /** First day of work. */
  isebaslamatarihi: Day | null;
  /** Days of the month. */
  aygunsayisi: number;
  /** Greatest number of overtime hours in a year. */
  maxfazlamesai: number;
  /** Minimum wage. */
  asgariucretnormal: Decimal;
  /** Minimum wage in the year's second half. */
  asgariucretnormal2: Decimal;
}

/** A row of `per_personel_parametre_listele`. */
export interface PayrollParametersRow extends Listed<PayrollParameters> {
  /** Name of the branch. */
  sube: string;
  /** Name of the branch. */
  subeadi: string;
}

/** An item in `m_ekkazanckalemleri` of `per_personel_puantaj_getir`. */
export interface TimesheetEarning {
  /** Kind of extra earning. */
  _key_per_ekkazanc: Linked;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** Whether income tax is deducted from it. */
  vergiden: YesNo;
  /** Whether social insurance is deducted from it. */
  sigortadan: YesNo;
  /** Whether stamp duty is deducted from it. */
  damgadan: YesNo;
  /** Whether courts can take from it. */
  icradahil: YesNo;
  /** Days. */
  gun: Decimal;
  /** Time. */
  saat: Decimal;
  /** Amount. */
  tutar: Decimal;
  /** Whether the amount is net or gross. N: net, B: gross. */
  netbrut: 'N' | 'B';
  _key: Key;
}

/** An item in `m_yardimkalemleri` of `per_personel_puantaj_getir`. */
export interface TimesheetBenefit {
  /** Kind of social benefit. */
  _key_per_sosyalyardim: Linked;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** Amount. */
  tutar: Decimal;
  /** Whether the amount is net or gross. N: net, B: gross. */
  netbrut: 'N' | 'B';
  /** Whether income tax is deducted from it. */
  vergiden: YesNo;
  /** Whether social insurance is deducted from it. */
  sigortadan: YesNo;
  /** Whether stamp duty is deducted from it. */
  damgadan: YesNo;
  /** Whether courts can take from it. */
  icradahil: YesNo;
  /** Whether it is deducted from the gross wage. */
  brutucretkesintisi: YesNo;
  _key: Key;
}

/** An employee's month, from which the wages are computed, as `per_personel_puantaj_getir` sends it. */
export interface Timesheet {
  _key: Key;
  /** Code. */
  kodu: string;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** First day of the month that it is for. */
  duzenlemetarihi: Day;
  /** Wage. */
  maas: Decimal;
  /** Whether the wage is gross or net. B: gross, N: net. */
  ucretturu: 'B' | 'N';
  /** How it is paid. A: monthly, G: daily, S: hourly. */
  odemeturu: 'A' | 'G' | 'S';
  /** Kind of social insurance. 1: none, 2: insured, 3: retired, 4: trainee or apprentice, 5: foreigner, 6: other. */
  sigortagrubu: '1' | '2' | '3' | '4' | '5' | '6';
  /** First day of work. */
  isebaslamatarihi: Day;
  /** Last day of work. */
  istenayrilmatarihi: Day;
  /** Insured days. */
  toplamsigortagun: Decimal;
  /** Insured hours. */
  toplamsigortasaat: Decimal;
  /** Paid days. */
  toplambordrogun: Decimal;
  /** Overtime hours. */
  toplamfazlamesaisaat: Decimal;
  /** Reason for missing days. */
  _key_per_eksikgun: Linked;
  /** Days of research and development. */
  argefaaliyetgunsayisi: Decimal;
  /** The currency. */
  _key_sis_doviz: Linked<Currency>;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Amount from which social insurance is computed. */
  sigortamatrahi: Decimal;
  /** Whether it is booked in the ledger. -: no, M: yes. */
  muhasebelesme: '-' | 'M';
  /** The slip that moves goods in or between warehouses. */
  _key_scf_malzeme_fisi: Linked<MaterialSlip>;
  /** Extra earnings. */
  m_ekkazanckalemleri: TimesheetEarning[];
  /** Deductions. */
  m_kesintikalemleri: Row[];
  /** Social benefits. */
  m_yardimkalemleri: TimesheetBenefit[];
}

/** A row of `per_personel_puantaj_listele`. */
export interface TimesheetRow extends Omit<Listed<Timesheet>, 'istenayrilmatarihi'> {
  /** Employee's number. */
  personelsicilno: string;
  /** Employee's first and last name. */
  personeladisoyadi: string;
  /** Name of the branch. */
  subeadi: string;
  /** Name of the branch. */
  sube: string;
  /** Whether there are timesheets of later months, in words. */
  sonrakiaylardapuantajvarmi: string;
  /** Last day of work. */
  istenayrilmatarihi: Day | null;
}

/** A relative of an employee, as `per_personel_yakini_getir` sends it. */
export interface EmployeeRelative {
  _key: Key;
  /** Employee's number. */
  sicilno: string;
  /** First and last name. */
  adisoyadi: string;
  /** How they are related. 1: husband or wife, 2: child, 3: mother, 4: father. */
  yakinlikderecesi: '1' | '2' | '3' | '4';
  /** Sex. K: female, E: male. */
  cinsiyet: 'K' | 'E';
  /** Identity number. */
  tckimlikno: string;
  /** Date of birth. */
  dogumtarihi: Day;
  /** What the child does. "": none, O: goes to school, C: works. */
  cocukdurumu: '' | 'O' | 'C';
  /** Whether the minimum living allowance is paid. */
  agiuygulansin: YesNo;
  /** Since when the minimum living allowance is paid. */
  agibaslangictarihi: Day | null;
  /** Until when the minimum living allowance is paid. */
  agibitistarihi: Day | null;
}

/** A row of `per_personel_yakini_listele`. */
export interface EmployeeRelativeRow extends Omit<Listed<EmployeeRelative>, 'cinsiyet'> {
  /** Employee's number. */
  personelsicilno: string;
  /** Employee's first and last name. */
  personeladisoyadi: string;
  /** The branch. */
  _key_sis_sube: Key;
  /** How they are related, in words. */
  yakinlik: string;
  /** Sex. */
  cinsiyet: string;
}

/** A kind of social benefit, as `per_sosyalyardim_kalemi_getir` sends it. */
export interface SocialBenefit {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Description. */
  aciklama: string;
  /** The branch. */
  _key_sis_sube: Linked<Branch>;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** Employee's number. */
  sicilno: string;
  /** How it is paid. N: cash, A: in kind. */
  odemeturu: 'N' | 'A';
  /** Unit. A: monthly, G: daily, S: hourly. */
  birim: 'A' | 'G' | 'S';
  /** Whether the amount is net or gross. N: net, B: gross. */
  netbrut: 'N' | 'B';
  /** Whether income tax is deducted from it. */
  vergiden: YesNo;
  /** Whether social insurance is deducted from it. */
  sigortadan: YesNo;
  /** Whether stamp duty is deducted from it. */
  damgadan: YesNo;
  /** Whether it is a bonus. */
  primikramiye: YesNo;
  /** Year. */
  yil: string;
  /** Amount. */
  tutar: Decimal;
}

/** A row of `per_sosyalyardim_kalemi_listele`. */
export interface SocialBenefitRow extends Omit<Listed<SocialBenefit>, 'odemeturu' | 'birim' | 'netbrut'> {
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
  /** How it is paid. */
  odemeturu: string;
  /** Unit. */
  birim: string;
  /** Whether the amount is net or gross. */
  netbrut: string;
}
