/** Payroll: monthly timesheets of employees, pay items, and the company's settings for them. */
import { methods as names } from '../../src/core/methods.ts';
import { choiceTextOf } from '../columns.ts';
import { type Area, type CallContext, type Db, decimal, type Row, refusal } from '../core.ts';
import { employeeColumns } from '../personnel/employees.ts';
import { MINIMUM_WAGE } from '../personnel/personnelDefinitions.ts';
import { createTemplate } from '../screenTemplates.ts';
import { lastDayOfMonth, recentMonths } from './payrollMonths.ts';
import { timesheetReports } from './timesheetReports.ts';

/**
 * A timesheet keeps its own copy of these. seedTimesheets copies them from the employee, and
 * beforeStoring fills in whichever a sent row lacks, so each name must exist under the same
 * spelling in both tables.
 */
const WAGE_FIELDS = [
  'maas',
  'ucretturu',
  'odemeturu',
  'sigortagrubu',
  'isebaslamatarihi',
  'istenayrilmatarihi',
];
/** Fields of the employee's card that the timesheet shows, too. */
const EMPLOYEE_FIELDS = ['sigortagrubu', 'isebaslamatarihi', 'istenayrilmatarihi'];
/**
 * Used in two ways: put into column lists as it stands, and split at single spaces by
 * seedTimesheets. A double space would give the seeded lines a field without a name.
 */
const FLAG_FIELDS = 'vergiden sigortadan damgadan icradahil';

/** Returns the pages of a timesheet's form. Some fields belong to the employee's card. */
function createTimesheetTemplate(ctx: CallContext): Row[] {
  const pages = createTemplate(ctx, [
    'per_personel_puantaj',
    {
      Puantaj: `*_key_per_personel *duzenlemetarihi *_key_sis_sube ~toplamsigortagun toplamsigortasaat
        toplambordrogun toplamfazlamesaisaat _key_per_eksikgun ~argefaaliyetgunsayisi kodu#`,
      Ücret: `maas ucretturu odemeturu _key_sis_doviz dovizkuru sigortamatrahi sigortagrubu isebaslamatarihi
        istenayrilmatarihi`,
      'm_ekkazanckalemleri:per_ekkazanc_kalemi Diğer Ek Kazançlar': `*_key_per_ekkazanc gun saat tutar netbrut
        ${FLAG_FIELDS}`,
      'm_kesintikalemleri:per_kesinti_kalemi Diğer Kesintiler': `*_key_per_kesinti tutar netbrut ${FLAG_FIELDS}
        brutucretkesintisi`,
      'm_yardimkalemleri:per_sosyalyardim_kalemi Sosyal Yardımlar': `*_key_per_sosyalyardim tutar netbrut ${FLAG_FIELDS}
        brutucretkesintisi`,
    },
  ]);
  // flatMap builds a new array but holds the same field objects, so the changes made here reach
  // the pages that are returned.
  for (const field of pages.flatMap(page => page.alanlar as Row[])) {
    // The part after the dot is the bare column: "per_personel_puantaj.kodu" gives "kodu". A name
    // without a dot gives undefined, which matches neither check below.
    const name = field.fieldname.split('.')[1];
    if (EMPLOYEE_FIELDS.includes(name)) field.fieldname = `per_personel.${name}`;
    // The default is the last day of the current month. Timesheets are dated by such days, which
    // is why beforeStoring can find a second one for the same month by comparing whole dates.
    if (name === 'duzenlemetarihi')
      Object.assign(field, {
        widgettype: 'combo',
        widgetinit: JSON.stringify(recentMonths(ctx.db)),
        default: lastDayOfMonth(ctx.db, 0),
      });
  }
  return pages;
}

/** Returns what an employee gets or gives up in a month, always or only once: E extra pay, K deductions, Y aids. */
function monthlyPayLines(person: Row, month: string, db: Db): Record<'E' | 'K' | 'Y', Row[]> {
  // Single payments count for the month in which they fall, whatever the day: the first seven
  // characters of both dates, year and month, have to agree.
  const once = db
    .table('per_ekodemekesinti')
    .filter(
      row => row._key_per_personel === person._key && String(row.tarih).slice(0, 7) === month.slice(0, 7),
    );
  // Both ends are inclusive and compared as text, so the dates need the order year, month, day.
  // When `month` is a month's last day, a line that starts halfway through it counts, but one that
  // ends before that last day doesn't.
  const always = (person.m_sabit_odemekesintiler ?? []).filter(
    (row: Row) => row.baslangictarihi <= month && row.bitistarihi >= month,
  );
  // `from` is the field by which the employee's row points to its pay item, and `to` is the field
  // that holds the same key in a timesheet line. They differ only for E. Standing lines come
  // before single ones.
  const lines = (turu: string, from: string, to: string) =>
    [...always, ...once]
      .filter((row: Row) => row.turu === turu)
      .map((row: Row) => {
        // Code and description come from the pay item, the amount from the employee's row. If the
        // item isn't found, the line still appears, with both texts undefined.
        const { kodu, aciklama } = db.find(row[from]) ?? {};
        return { _key: row._key, [to]: row[from], kodu, aciklama, tutar: row.tutar, netbrut: row.netbrut };
      });
  return {
    E: lines('E', '_key_per_odemekesinti', '_key_per_ekkazanc'),
    K: lines('K', '_key_per_kesinti', '_key_per_kesinti'),
    Y: lines('Y', '_key_per_sosyalyardim', '_key_per_sosyalyardim'),
  };
}

/**
 * Needs employees and pay items to be there already. It writes timesheets for the current month
 * and the four before it, leaving out employees who aren't active or who start after the month's
 * end.
 */
function seedTimesheets(db: Db): void {
  const overtime = db.table('per_ekkazanc_kartlari').find(row => row.kodu === 'FM')!;
  const flags = Object.fromEntries(FLAG_FIELDS.split(' ').map(name => [name, 'E']));
  let number = 0;
  // Runs from the oldest month to the current one, so that the PNT numbers rise with the months.
  for (const back of [4, 3, 2, 1, 0])
    for (const [i, person] of db.table('per_personel').entries()) {
      // The last day stands for the whole month, so somebody who starts in the middle of it still
      // gets a timesheet.
      const duzenlemetarihi = lastDayOfMonth(db, back);
      // Only some employees have a timesheet for this month.
      if (person.durum !== 'A' || person.isebaslamatarihi > duzenlemetarihi || (!back && i % 4)) continue;
      // Overtime follows from the two counters alone, so each run gives the same hours. An odd sum
      // gives none; an even one gives 4 to 12. With i = 3 and back = 1, 22 % 9 is 4, which makes 8
      // hours and an overtime line of 8 * 285 = 2280.
      const hours = (i + back) % 2 ? 0 : 4 + ((i * 7 + back) % 9);
      const { E, K, Y } = monthlyPayLines(person, duzenlemetarihi, db);
      // Drops `_key`, which belongs to the employee's own payment row and not to the timesheet
      // line. `more` is spread last, so its fields win over those of the line and the flags.
      const createPayLines = (lines: Row[], more: Row) =>
        lines.map(({ _key, ...line }) => ({ ...line, ...flags, ...more }));
      // The number is raised only here, after the skipped employees, so the codes have no gaps.
      // Months two or more back are stored with 'M', which blocks changing and deleting them; the
      // last two months stay open.
      db.add('per_personel_puantaj', {
        kodu: `PNT${String(++number).padStart(6, '0')}`,
        _key_per_personel: person._key,
        _key_sis_sube: person._key_sis_sube,
        _key_sis_departman: person._key_sis_departman,
        duzenlemetarihi,
        ...Object.fromEntries(WAGE_FIELDS.map(name => [name, person[name]])),
        toplamsigortagun: decimal(30),
        toplamsigortasaat: decimal(225),
        toplambordrogun: decimal(30),
        toplamfazlamesaisaat: decimal(hours),
        _key_per_eksikgun: 0,
        argefaaliyetgunsayisi: decimal(0),
        _key_sis_doviz: db.lira,
        dovizkuru: decimal(1),
        sigortamatrahi: person.maas,
        muhasebelesme: back > 1 ? 'M' : '-',
        _key_scf_malzeme_fisi: 0,
        m_ekkazanckalemleri: [
          ...createPayLines(E, { gun: decimal(0), saat: decimal(0) }),
          ...(hours
            ? createPayLines(
                [{ _key_per_ekkazanc: overtime._key, kodu: 'FM', aciklama: overtime.aciklama }],
                {
                  gun: decimal(0),
                  saat: decimal(hours),
                  tutar: decimal(hours * 285),
                  netbrut: 'B',
                },
              )
            : []),
        ],
        m_kesintikalemleri: createPayLines(K, { brutucretkesintisi: 'H' }),
        m_yardimkalemleri: createPayLines(Y, { brutucretkesintisi: 'H' }),
      });
    }
}

/** Returns timesheets with their employee, and whether he has one for a later month. */
const timesheetRows = (rows: Row[], db: Db): Row[] =>
  rows.map(row => ({
    ...row,
    ...employeeColumns(db, row),
    sonrakiaylardapuantajvarmi: rows.some(
      other =>
        other._key_per_personel === row._key_per_personel && other.duzenlemetarihi > row.duzenlemetarihi,
    )
      ? 'VAR'
      : 'YOK',
  }));

/** Creates the function that returns the pay items of a table, with texts in place of their letters. */
const listPayItems =
  (table: string) =>
  (_: Row, { db }: CallContext): Row[] =>
    db.table(table).map(row => ({
      ...row,
      ...Object.fromEntries(
        ['odemeturu', 'birim', 'netbrut'].map(name => [name, choiceTextOf(table, name, row)]),
      ),
    }));

/**
 * Shared by the forms of extra pay (per3501) and deductions (per3511), so a column added here
 * shows up in both.
 */
const PAY_ITEM_COLUMNS = `*kodu *aciklama odemeturu birim tutar netbrut ${FLAG_FIELDS} primikramiye kidemihbarietkilesin ekkazanctipi yil
  _key_per_personel !sicilno`;
const CODE_COLUMNS = '*kodu *aciklama durum';
/** The server also stores an employee with these records; their forms don't show him. */
const CODE_AND_EMPLOYEE_COLUMNS = `${CODE_COLUMNS} ~_key_per_personel ~sicilno`;

/**
 * A timesheet passes through several of these entries. per2001 supplies its form, the
 * puantajPersonel method proposes the month's pay lines, beforeStoring checks and completes what
 * is sent, and the computed list adds the employee's columns. Seeding reads employees, hence the
 * dependency on personnel.
 */
export const area: Area = {
  dependsOn: ['personnel'],
  lists: {
    per2000: 'per_personel_puantaj',
    per3000: 'per_personel_parametre',
    per3520: 'per_sosyalyardim_kalemi',
    per9120: 'per_iskur_meslekkodu',
  },
  rights: 'per per2000* per3000* per3400* per3500* per3510* per3520* per4000* per4010* per4100*',
  reports: timesheetReports,
  forms: {
    per2001: createTimesheetTemplate,
    per3401: ['per_istenayrilmanedenleri', { 'Ayrılma Nedeni': CODE_AND_EMPLOYEE_COLUMNS }],
    per3501: ['per_ekkazanc_kartlari', { Tanım: PAY_ITEM_COLUMNS }],
    per3511: ['per_kesinti_kalemi', { Kesinti: PAY_ITEM_COLUMNS }],
    per3601: ['per_eksikgun_nedenleri', { 'Eksik Gün Nedeni': CODE_COLUMNS }],
    per4001: ['per_izinkarti', { 'İzin Tanımı': '*kodu *aciklama izinturu ucretli durum' }],
    per4011: ['per_izingrubu', { 'İzin Grubu': CODE_AND_EMPLOYEE_COLUMNS }],
    per4101: ['per_mesaigunleri', { 'Mesai Günleri': CODE_AND_EMPLOYEE_COLUMNS }],
  },
  tables: ['per_personel_puantaj', 'per_personel_parametre'],
  parameters: { 'per.personel.eksikgunkontrolu': 'H', 'per.bordro.puantajdegistirme': 'H' },
  seed(db) {
    seedTimesheets(db);
    // Each branch gets one settings record, dated the first day of the current year.
    // per_personel_parametre_getir relies on it when it looks settings up by branch.
    for (const { _key } of db.table('sis_sube'))
      db.add('per_personel_parametre', {
        _key_sis_sube: _key,
        duzenlemetarihi: `${db.day().slice(0, 4)}-01-01`,
        personelsicilno: '',
        personeladisoyadi: '',
        isebaslamatarihi: null,
        aygunsayisi: 30,
        maxfazlamesai: 270,
        asgariucretnormal: MINIMUM_WAGE,
        asgariucretnormal2: MINIMUM_WAGE,
      });
  },
  computedLists: {
    // With an employee's key the method lists only his timesheets.
    per_personel_puantaj_listele: ({ key }, { db }) =>
      timesheetRows(db.table('per_personel_puantaj'), db)
        .filter(row => !key || String(row._key_per_personel) === String(key))
        .reverse(),
    per_ekkazanc_kartlari_listele: listPayItems('per_ekkazanc_kartlari'),
    per_kesinti_kalemi_listele: listPayItems('per_kesinti_kalemi'),
    per_sosyalyardim_kalemi_listele: listPayItems('per_sosyalyardim_kalemi'),
  },
  methods: {
    per_personel_parametre_getir({ key, params }, { db }) {
      // Keys are compared as text, so a branch key matches whether it arrives as a number or as a
      // string.
      const own = db
        .table('per_personel_parametre')
        .find(row => String(row._key_sis_sube) === String(params?._key_sis_sube));
      // A record found by its key comes first. Without a key, or if nothing is found under it, the
      // branch's record is the answer; if that is missing too, the result is undefined.
      return { result: (key && db.find(key)) || own };
    },
    // Only proposes lines and stores nothing. They come from the same helper that seeding uses,
    // but keep the `_key` of the employee's payment row.
    [names.puantajPersonel]({ _key_per_personel, ay }, { db }) {
      const person = db.find(_key_per_personel);
      if (!person) throw refusal('Personel bulunamadı.');
      const { E, K, Y } = monthlyPayLines(person, String(ay), db);
      return { result: { __ekkazanckalemleri: E, __kesintikalemleri: K, __yardimkalemleri: Y } };
    },
    per_personel_puantaj_sil({ key }, { db }) {
      const row = db.find(key);
      if (!row) throw refusal('Puantaj bulunamadı.');
      // The same lock as in beforeStoring. It has to stand before the removal, which checks
      // nothing itself here.
      if (row.muhasebelesme === 'M') throw refusal('Muhasebeleşmiş puantaj silinemez.');
      db.remove('per_personel_puantaj', row);
      return { msg: 'Puantaj silindi.' };
    },
  },
  beforeStoring: {
    // `old` is the timesheet as stored, and is undefined for a new one. All refusals come before
    // the first change to `row`, so a refused timesheet is left as it was sent.
    per_personel_puantaj(row, { db }, old) {
      const person = db.find(row._key_per_personel);
      if (!person) throw refusal('Personel bulunamadı.');
      // Looks at the stored state and not at the sent one, so a request can't lift the lock by
      // sending another value for this field.
      if (old?.muhasebelesme === 'M') throw refusal('Muhasebeleşmiş puantaj değiştirilemez.');
      // `one !== old` keeps an edited timesheet from counting as its own duplicate; this works by
      // identity, so `old` has to be the very object in the table. The key is taken from the
      // employee found, because the sent one may be of another type and `===` would then miss the
      // duplicate.
      const same = (one: Row) =>
        one !== old && one._key_per_personel === person._key && one.duzenlemetarihi === row.duzenlemetarihi;
      if (db.table('per_personel_puantaj').some(same))
        throw refusal(`${person.adisoyadi} için bu ayın puantajı zaten var.`);
      // Users who may not see wages don't send them.
      for (const name of WAGE_FIELDS) row[name] ??= person[name];
      // Fills in only null or undefined. A department that was sent stays, even if it differs from
      // the employee's.
      row._key_sis_departman ??= person._key_sis_departman;
      // Any value other than 'M' leaves the timesheet open to changes and deletion, so a new one
      // starts open.
      row.muhasebelesme ??= '-';
      // Names the screen that has sent the timesheet.
      delete row.__from;
    },
  },
  lookups: 'per_eksikgun_nedenleri  Eksik Gün Nedeni  kodu aciklama',
  columnTitles: `
    duzenlemetarihi            Ay                     date
    _key_per_eksikgun          Eksik Gün Nedeni       lookup:per_eksikgun_nedenleri
    _key_per_ekkazanc          Ek Kazanç              lookup:per_ekkazanc_kartlari
    toplamsigortagun           Sigortalı Gün          numeric
    toplamsigortasaat          Sigortalı Saat         numeric
    toplambordrogun            Bordro Günü            numeric
    toplamfazlamesaisaat       Fazla Mesai Saati      numeric
    argefaaliyetgunsayisi      Ar-Ge Günü             numeric
    sigortamatrahi             Sigorta Matrahı        numeric
    per_personel_puantaj.kodu  Puantaj No
    per_ekkazanc_kalemi.gun    Gün                    numeric
    per_ekkazanc_kalemi.saat   Saat                   numeric
    per_ekkazanc_kartlari.odemeturu  Ödeme Türü  N=Nakit|A=Ayni
    per_kesinti_kalemi.odemeturu  Ödeme Türü  N=Nakit|A=Ayni
    per_sosyalyardim_kalemi.odemeturu  Ödeme Türü  N=Nakit|A=Ayni
    vergiden                   Vergiden               E=Evet|H=Hayır
    sigortadan                 Sigortadan             E=Evet|H=Hayır
    damgadan                   Damgadan               E=Evet|H=Hayır
    icradahil                  İcraya Dahil           E=Evet|H=Hayır
    brutucretkesintisi         Brüt Ücret Kesintisi   H=Hayır|E=Evet
    primikramiye               Prim/İkramiye          H=Hayır|E=Evet
    kidemihbarietkilesin       Kıdem-İhbarı Etkiler   H=Hayır|E=Evet
    ekkazanctipi               Tipi                   S=Sürekli|T=Tek Seferlik
    per_izinkarti.izinturu     Türü                   1=Yıllık|2=Ücretsiz|3=Mazeret
    ucretli                    Ücretli                E=Evet|H=Hayır
    maxfazlamesai              Azami Fazla Mesai      numeric
    aygunsayisi                Ay Gün Sayısı          numeric:0
    asgariucretnormal          Asgari Ücret           numeric
  `,
};
