import type { Key } from '../keys';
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
  /** Whether it counts as a bonus. */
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
  /** The branch. */
  _key_sis_sube?: Linked<Branch>;
  /** What it is. E: extra earning, K: deduction, Y: social benefit. */
  turu: 'E' | 'K' | 'Y';
  /** Kind of extra earning; 0 unless `turu` is E. */
  _key_per_odemekesinti: Linked<ExtraEarning>;
  /** Kind of deduction; 0 unless `turu` is K. */
  _key_per_kesinti: Linked<Deduction>;
  /** Kind of social benefit; 0 unless `turu` is Y. */
  _key_per_sosyalyardim: Linked<SocialBenefit>;
  /** Date. */
  tarih: Day;
  /** Year. */
  yil: string;
  /** Amount. */
  tutar: Decimal;
  /** Whether the amount is net or gross. N: net, B: gross. */
  netbrut: 'N' | 'B';
  /** What the amount is for. A: a month, G: a day, S: an hour. */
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
  /** Key of the employee, not of the row. */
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
  /** Days that he has earned so far. */
  hakedilengun: Decimal;
  /** Days that are left of them. */
  kalangun: Decimal;
}

/** A file by which money is deducted from an employee's wages for his creditors or for maintenance, as `per_icra_nafaka_getir` sends it. */
export interface WageGarnishment {
  _key: Key;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** Employee's number. */
  sicilno: string;
  /** The branch. */
  _key_sis_sube?: Linked<Branch>;
  /** What the money is for. I: a debt, N: maintenance, such as for a child. */
  turu: 'I' | 'N';
  /** Number of the file. */
  dosyano: string;
  /** Date of the file. */
  islemtarihi: Day;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
  /** Total debt; "0" for maintenance, which has no total. */
  toplamtutar: Decimal;
  /** Amount deducted each month. */
  aylikkesintitutari: Decimal;
  /** What was deducted so far. */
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

/** A kind of leave, such as yearly or unpaid leave. Each company names its own. */
export interface LeaveKind {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  aciklama: string;
  /** What kind of leave it is for the law. 1: yearly leave. */
  izinturu: string;
}

/** The leave that an employee has earned in one year: a row of `per_yillikizin_hakedisleri_listele`. */
export interface YearlyLeaveRow {
  _key: Key;
  /** The employee. */
  _key_per_personel: Key;
  /** Year. */
  yil: string;
  /** Days that he has earned. */
  hakedilengun: Decimal;
  /** Days that he has taken. */
  kullanilangun: Decimal;
  /** Days that are left. */
  kalangun: Decimal;
}

/** An employee's leave, as `per_izinler_getir` sends it. */
export interface Leave {
  _key: Key;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** Kind of leave. */
  _key_per_izinkarti: Linked<LeaveKind>;
  /** What kind of leave it is for the law. 1: yearly leave. */
  izinturu: string;
  /** First day. */
  baslangictarihi: Day;
  /** The day on which the employee is back at work, not the last day of the leave. */
  bitistarihi: Day;
  /** Days of leave. */
  izinligunsayisi: Decimal;
  /** Whether the leave is planned or taken. P: planned, K: taken. */
  izindurumu: 'P' | 'K';
  /** Whether it is approved. B: waits for approval, O: approved, R: refused. */
  onaydurumu: 'B' | 'O' | 'R';
  /** Day on which it was approved. */
  onaytarihi: Day;
  /** Whether it reduces the yearly leave. Only yearly leave can be exempt. */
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

/** An employee has come to the company or left it, as `per_izlemekayitlari_getir` sends it. */
export interface EmployeeHistoryEntry {
  _key: Key;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** Employee's number. */
  sicilno: string;
  /** Day on which it happened. */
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
  /** What happened: "İşe Giriş" (came) or "İşten Çıkış" (left). */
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
  /** Whether it counts as a bonus. */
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
  /** Severance pay, before taxes. */
  kidemtazminatitutari: Decimal;
  /** Rate of the stamp duty on the severance pay, in percent. */
  kidemdamgavergisiorani: Decimal;
  /** Stamp duty on the severance pay. */
  kidemdamgavergisi: Decimal;
  /** Net severance pay. */
  netodenenkidemtazminattutari: Decimal;
  /** Pay for the notice period, before taxes. */
  ihbartazminattutari: Decimal;
  /** Rate of the income tax on the pay for the notice period, in percent. */
  ihbargelirvergisiorani: Decimal;
  /** Income tax on the pay for the notice period. */
  ihbargelirvergisi: Decimal;
  /** Rate of the stamp duty on the pay for the notice period, in percent. */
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
  /** Code of the employee's account. */
  carikartkodu: string;
  /** Net sum of severance pay and pay for the notice period. */
  netihbarkidem: Decimal;
}

/** What the server computes for an employee who leaves. It names some of the amounts in another way than `SeverancePay`. */
export interface ComputedSeverance
  extends Omit<
    SeverancePay,
    | 'kidemtazminatitutari'
    | 'netodenenkidemtazminattutari'
    | 'netodenenihbartazminattutari'
    | 'ucretsizizingun'
  > {
  /** Severance pay, before taxes. */
  hakedilenkidemtutari: Decimal;
  /** Net severance pay. */
  kidemnetodenen: Decimal;
  /** Net pay for the notice period. */
  ihbarnetodenen: Decimal;
  /** Days of unpaid leave. */
  ucretsizizinligun: Decimal;
}

/** An item in `m_sabit_odemekesintiler` of `per_personel_getir`. */
export interface EmployeeMonthlyItem {
  /** What it is. E: extra earning, K: deduction, Y: social benefit. */
  turu: 'E' | 'K' | 'Y';
  /** Kind of extra earning; 0 unless `turu` is E. */
  _key_per_odemekesinti: Linked<ExtraEarning>;
  /** Kind of deduction; 0 unless `turu` is K. */
  _key_per_kesinti: Linked<Deduction>;
  /** Kind of social benefit; 0 unless `turu` is Y. */
  _key_per_sosyalyardim: Linked<SocialBenefit>;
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
  /** Last day of work. Stays when somebody takes back his notice: it only counts while `durum` is P. */
  istenayrilmatarihi: Day | null;
  /** Reason for leaving. */
  _key_per_istenayrilmanedenleri: Linked;
  /** Reason for leaving, for the employment agency. */
  _key_per_istenayrilmanedenleri_iskur: Linked;
  /** Whether the wage is gross or net. B: gross, N: net. */
  ucretturu: 'B' | 'N';
  /** How it is paid. A: monthly, G: daily, S: hourly. */
  odemeturu: 'A' | 'G' | 'S';
  /** Kind of social insurance. 1: none, 2: insured, 3: retired, 4: trainee or apprentice, 5: foreigner, 6: other. */
  sigortagrubu: '1' | '2' | '3' | '4' | '5' | '6';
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
  /** The photo. Forms don't show it, lists do. */
  _key_sis_resim?: Linked;
  /** The project, in an older field that forms don't show. */
  _key_sis_proje?: Linked;
  /** Identity number. */
  tckimlikno: string;
  /** Date of birth. */
  dogumtarihi: Day;
  /** Sex. K: female, E: male. */
  cinsiyet: 'K' | 'E';
  /** Marital status. B: single, E: married. */
  medenihali: 'B' | 'E';
  /** Day of graduation. */
  mezuniyettarihi: Day | null;
  /** Day on which the identity card was issued. */
  verilistarihi: Day | null;
  /** Code of the employee's account. */
  carikartkodu: string;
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
  /** Days that every month counts for, such as 30. */
  aygunsayisi: number;
  /** Greatest number of overtime hours in a year. */
  maxfazlamesai: number;
  /** Minimum wage of a month; from August on that of `asgariucretnormal2`. */
  asgariucretnormal: Decimal;
  /** Minimum wage of a month from August on. */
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
  _key_per_ekkazanc: Linked<ExtraEarning>;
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
  /** Days that are paid in addition. */
  gun: Decimal;
  /** Overtime hours. */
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
  _key_per_sosyalyardim: Linked<SocialBenefit>;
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

/** A deduction of one month: an item in `m_kesintikalemleri` of a timesheet. */
export interface TimesheetDeduction extends Omit<TimesheetBenefit, '_key_per_sosyalyardim'> {
  /** Kind of deduction. */
  _key_per_kesinti: Linked<Deduction>;
}

/** A payment or deduction of an employee in one month. It names one of the three kinds. */
export interface ItemOfMonth {
  _key: Key;
  /** Kind of extra earning. */
  _key_per_ekkazanc?: Key;
  /** Kind of deduction. */
  _key_per_kesinti?: Key;
  /** Kind of social benefit. */
  _key_per_sosyalyardim?: Key;
  /** Code of that kind. */
  kodu: string;
  /** Name of that kind. */
  aciklama: string;
  /** Amount. */
  tutar: Decimal;
  /** Whether the amount is net or gross. N: net, B: gross. */
  netbrut: 'N' | 'B';
}

/** What an employee is paid besides his wage in one month, and what is deducted: proposed for his timesheet. */
export interface ItemsOfMonth {
  /** Extra earnings. */
  __ekkazanckalemleri: ItemOfMonth[];
  /** Deductions. */
  __kesintikalemleri: ItemOfMonth[];
  /** Social benefits. */
  __yardimkalemleri: ItemOfMonth[];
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
  /** Last day of the month that it is for; for February always the 28th. */
  duzenlemetarihi: Day;
  /** Wage. */
  maas: Decimal;
  /** Whether the wage is gross or net. B: gross, N: net. */
  ucretturu: 'B' | 'N';
  /** How it is paid. A: monthly, G: daily, S: hourly. */
  odemeturu: 'A' | 'G' | 'S';
  /** Kind of social insurance. 1: none, 2: insured, 3: retired, 4: trainee or apprentice, 5: foreigner, 6: other. */
  sigortagrubu: '1' | '2' | '3' | '4' | '5' | '6';
  /** The employee's first day of work. */
  isebaslamatarihi: Day;
  /** The employee's last day of work. */
  istenayrilmatarihi: Day;
  /** Insured days. */
  toplamsigortagun: Decimal;
  /** Insured hours. */
  toplamsigortasaat: Decimal;
  /** Paid days: the insured ones and those of extra earnings. */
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
  /** The warehouse slip that relies on it. */
  _key_scf_malzeme_fisi: Linked<MaterialSlip>;
  /** Extra earnings. */
  m_ekkazanckalemleri: TimesheetEarning[];
  /** Deductions. */
  m_kesintikalemleri: TimesheetDeduction[];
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
  /** Whether the employee has timesheets of later months. VAR: yes, YOK: no. */
  sonrakiaylardapuantajvarmi: 'VAR' | 'YOK';
  /** Last day of work. */
  istenayrilmatarihi: Day | null;
}

/** A relative of an employee, as `per_personel_yakini_getir` sends it. */
export interface EmployeeRelative {
  _key: Key;
  /** The employee. */
  _key_per_personel: Linked<Employee>;
  /** Employee's number. */
  sicilno: string;
  /** The branch. */
  _key_sis_sube?: Linked<Branch>;
  /** The relative's first and last name. */
  adisoyadi: string;
  /** What the relative is to the employee. 1: husband or wife, 2: child, 3: mother, 4: father. */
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
  /** Whether it counts as a bonus. */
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

/** What the tables that payroll is set up with have in common, such as those of deductions and of kinds of leave. */
export interface PayrollDefinitionRow {
  _key: Key;
  /** Code. */
  kodu: string;
  /** Name. */
  aciklama: string;
  /** Name of the user who added it. */
  ekleyenkullaniciadi: string;
}

/** An occupation, as the employment agency lists them: a row of `per_iskur_meslekkodu_listele`. */
export interface OccupationCodeRow {
  _key: Key;
  /** Code of the occupation. */
  meslekkodu: string;
  /** Name of the occupation. */
  meslekadi: string;
}
