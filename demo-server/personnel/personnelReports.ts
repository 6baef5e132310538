/** Papers about one employee, such as contracts and certificates. */
import { addDays } from '../../src/core/days.ts';
import { employeeReports as codes } from '../../src/core/methods.ts';
import { choiceTextOf } from '../columns.ts';
import { type CallContext, type Report, type ReportContent, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import {
  formatAmount,
  formatDay,
  parameterField,
  recordField,
  requireRecord,
} from '../reports/reportParts.ts';
import { employeeColumns } from './employees.ts';
import { readOrComputeSeverance } from './severance.ts';

/**
 * The order within a pair matters: the first text fills the column 'Açıklama' and the second one
 * 'Bilgi', both set in `createEmployeeReport`.
 */
type ReportLines = [text: string, value: string][];

/**
 * Creates a report about one employee: his name and number, then these lines. `key`: the column by which he is chosen.
 */
const createEmployeeReport = (
  title: string,
  lines: (person: Row, ctx: CallContext, param: Row) => ReportLines,
  { key = 'personelkodu', more = [] as Row[], identity = true } = {},
): Report => ({
  title,
  // The employee comes first, then the extra parameters. The rows in `more` are handed out as they
  // are on each call, and both leave forms share theirs, so a caller that changed one would change
  // it for both.
  parameterFields: () => [recordField('Personel', 'per1000', key), ...more],
  // `param` holds what was entered, with the chosen employee's key in `_key`. The whole `param` is
  // passed on to `lines`, which is how the leave forms get their dates.
  createContent(param, ctx): ReportContent {
    // Everything after this reads columns of `person` directly, so this call has to end the report
    // if no employee is found.
    const person = requireRecord(ctx, keyOf(param._key), 'Lütfen Personel Seçiniz!');
    // The department isn't taken from the employee's own row but from `employeeColumns`, which
    // expects a row that refers to an employee by `_key_per_personel`.
    const of = employeeColumns(ctx.db, { _key_per_personel: person._key });
    // `lines` is called while this object is being built. If it throws a refusal, the caller gets
    // no content at all, not a report with a heading and no rows.
    return {
      title,
      details: [
        ['Adı Soyadı', person.adisoyadi],
        ['Sicil No', person.sicilno],
        ...((identity ? [['TC Kimlik No', person.tckimlikno]] : []) as ReportLines),
        ['Departman', of.personeldepartman],
        ['İşe Başlama', formatDay(person.isebaslamatarihi)],
      ],
      columns: [
        ['Açıklama', 34],
        ['Bilgi', 60],
      ],
      rows: lines(person, ctx, param),
      totals: [],
    };
  },
});

/**
 * These names are the link to `createLeaveRequest`, which reads the same ones from `param`. Days
 * and return date are entered separately and are not derived from the start and end, so the form
 * prints them even if they differ from what the dates suggest.
 */
const leaveFields = [
  parameterField('izinbaslangictarihi', 'İzin Başlangıç Tarihi', 'date'),
  parameterField('izinbitistarihi', 'İzin Bitiş Tarihi', 'date'),
  parameterField('gunaraligi', 'Gün', 'numeric', { precision: 0 }),
  parameterField('izindonustarihi', 'İzin Dönüş Tarihi', 'date'),
];
/**
 * Creates the form with which an employee asks for leave. It doesn't print his identity number, because the list of
 * leaves doesn't show it either.
 */
const createLeaveRequest = (title: string) =>
  createEmployeeReport(
    title,
    (_, __, param) => [
      ['İzin başlangıcı', formatDay(param.izinbaslangictarihi)],
      ['İzin bitişi', formatDay(param.izinbitistarihi)],
      ['İşe dönüş', formatDay(param.izindonustarihi)],
      ['Gün', String(param.gunaraligi ?? '')],
    ],
    { more: leaveFields, identity: false },
  );

/**
 * The end of the contract is left to the callers, because it is the one row in which the two kinds
 * differ: a computed date or the text 'Belirsiz süreli'. The wage comes from the card as it is
 * now.
 */
const contractLines = (person: Row): ReportLines => [
  ['Görevi', person.gorevi],
  ['Aylık ücret (brüt)', `${formatAmount(person.maas)} TL`],
  ['Çalışma süresi', 'Haftada 45 saat'],
  ['Deneme süresi', 'İki ay'],
  ['Sözleşme başlangıcı', formatDay(person.isebaslamatarihi)],
];
/**
 * Both steps can come up empty, a key that finds nothing or a definition without a name. Either
 * gives an empty text, so a missing reason doesn't stop the report.
 */
const leavingReason = (person: Row, { db }: CallContext): string =>
  String(db.find(person._key_per_istenayrilmanedenleri)?.aciklama ?? '');
/** Returns an employee's severance pay: as stored for him, else as computed today. */
const severanceLines = (person: Row, ctx: CallContext): ReportLines => {
  // The search runs from the end, so of several records for one employee the last in the table is
  // used. `seedSeverance` adds one for those with `durum` 'P'; for others the amounts are usually
  // computed below.
  const stored = ctx.db.table('per_tazminat').findLast(row => row._key_per_personel === person._key);
  // Passing the employee's own key makes `readOrComputeSeverance` compute the amounts instead of
  // asking for a stored record. Nothing is stored by that, so the figures can differ on another
  // day while the card names no day of leaving.
  const now = stored ? {} : (readOrComputeSeverance({ key: person._key }, ctx).result as Row);
  // The computed result calls the severance amount `hakedilenkidemtutari`, the stored record
  // `kidemtazminatitutari`, and the net amounts differ in name too. A default takes effect only
  // where the value is undefined; a stored null stays null.
  const {
    kidemtazminatitutari = now.hakedilenkidemtutari,
    ihbartazminattutari = now.ihbartazminattutari,
    netodenenkidemtazminattutari = now.kidemnetodenen,
    netodenenihbartazminattutari = now.ihbarnetodenen,
  } = stored ?? {};
  // Gross amounts stand above, the net total below. After 200 days at a wage of 30000 there is no
  // severance pay, but four weeks of notice give 28000; less 4200 income tax and 212.52 stamp tax,
  // 23587.48 is to be paid. The net amounts are texts and must become numbers before they are
  // added.
  return [
    ['Kıdem tazminatı', formatAmount(kidemtazminatitutari)],
    ['İhbar tazminatı', formatAmount(ihbartazminattutari)],
    ['Ödenecek', formatAmount(Number(netodenenkidemtazminattutari) + Number(netodenenihbartazminattutari))],
  ];
};

/** Returns when and why an employee has left. Throws a refusal if he still works here. */
function leavingLines(person: Row, ctx: CallContext): ReportLines {
  // This must come before the rows are built, because a report that starts with these lines would
  // otherwise show an empty day of leaving. Both reports on leaving call this function, so both
  // refuse alike.
  if (!person.istenayrilmatarihi) throw refusal(`${person.adisoyadi} çalışıyor: çıkış belgesi düzenlenemez.`);
  return [
    ['İşten ayrılma', formatDay(person.istenayrilmatarihi)],
    ['Ayrılma nedeni', leavingReason(person, ctx)],
  ];
}

/**
 * Gives one row per relative: the kind of relation as text, then name, identity number and day of
 * birth in a single value. An empty list is a valid result here, since the family statement still
 * has the marital status to show.
 */
function familyLines(person: Row, { db }: CallContext): ReportLines {
  return db
    .table('per_personel_yakini')
    .filter(row => row._key_per_personel === person._key)
    .map(row => [
      choiceTextOf('per_personel_yakini', 'yakinlikderecesi', row),
      `${row.adisoyadi}, ${row.tckimlikno}, ${formatDay(row.dogumtarihi)}`,
    ]);
}
/** Returns an employee's relatives. Throws a refusal if none is stored. */
function requiredFamilyLines(person: Row, ctx: CallContext): ReportLines {
  // The check is kept out of `familyLines`, so that only the medical form for relatives insists on
  // having some.
  const rows = familyLines(person, ctx);
  if (!rows.length) throw refusal(`${person.adisoyadi} için kayıtlı eş ya da çocuk yok.`);
  return rows;
}

/**
 * `choiceTextOf` gets the table and column along with the row, to print the text of the choice
 * instead of its stored code. That works because `person` is a row of `per_personel`.
 */
const insuranceLines = (person: Row): ReportLines => [
  ['Sigorta kolu', choiceTextOf('per_personel', 'sigortagrubu', person)],
  ['Görevi', person.gorevi],
];
/**
 * Warning, absence record and invitation to return all open with this row. It takes the current
 * day, so a report made a day later names a later day.
 */
const absenceLines = (_: Row, ctx: CallContext): ReportLines => [
  ['İşe gelinmeyen gün', formatDay(ctx.today())],
];

/**
 * To add a report, its name must also be in `codes`. The functions here get no entered parameters,
 * so a report that needs more than the employee belongs in `personnelReports` below. The work
 * certificate prints 'çalışıyor' if formatting the day of leaving gives an empty text. The
 * invitation sets its limit three days after today, so one made on the 10th names the 13th.
 */
const reportsByName: Record<string, [title: string, lines: (person: Row, ctx: CallContext) => ReportLines]> =
  {
    belirliissozlesmesi: [
      'Belirli Süreli İş Sözleşmesi',
      person => [
        ...contractLines(person),
        ['Sözleşme bitişi', formatDay(addDays(person.isebaslamatarihi, 364))],
      ],
    ],
    belirsizsureliissozlesmesi: [
      'Belirsiz Süreli İş Sözleşmesi',
      person => [...contractLines(person), ['Sözleşme bitişi', 'Belirsiz süreli']],
    ],
    iscibildirimlistesi: [
      'İşçi Bildirim Listesi',
      (person, { db }) => [
        ['İşyeri', String(db.find(person._key_sis_sube)?.subeadi ?? '')],
        ['İşe giriş', formatDay(person.isebaslamatarihi)],
        ['Görevi', person.gorevi],
      ],
    ],
    sigortaliisegirisbildirgesi: [
      'Sigortalı İşe Giriş Bildirgesi',
      (person, { db }) => [
        ...insuranceLines(person),
        ['Meslek kodu', String(db.find(person.iskurmeslekkodu)?.meslekkodu ?? '')],
        ['Doğum tarihi', formatDay(person.dogumtarihi)],
      ],
    ],
    iscicikisbildirimlistesi: ['İşçi Çıkış Bildirim Listesi', leavingLines],
    istenayrilmabildirgesi: [
      'İşten Ayrılma Bildirgesi',
      (person, ctx) => [...leavingLines(person, ctx), ...insuranceLines(person)],
    ],
    istifadilekcesi: [
      'İstifa Dilekçesi',
      (person, ctx) => [
        ['Görevi', person.gorevi],
        ['Dilekçe', 'Görevimden kendi isteğimle ayrılmak istiyorum.'],
        ['Tarih', formatDay(person.istenayrilmatarihi ?? ctx.today())],
      ],
    ],
    ibraname: [
      'İbraname',
      (person, ctx) => [
        ...severanceLines(person, ctx),
        ['Beyan', 'Bu tutarları aldım; işverenden başka alacağım kalmamıştır.'],
      ],
    ],
    personelcalismabelgesi: [
      'Çalışma Belgesi',
      person => [
        ['Görevi', person.gorevi],
        [
          'Çalıştığı süre',
          `${formatDay(person.isebaslamatarihi)} - ${formatDay(person.istenayrilmatarihi) || 'çalışıyor'}`,
        ],
      ],
    ],
    vizitekagidi: [
      'Vizite Kağıdı',
      (person, ctx) => [...insuranceLines(person), ['Sevk tarihi', formatDay(ctx.today())]],
    ],
    vizitekagidiescocukicin: ['Vizite Kağıdı (Eş, Çocuk)', requiredFamilyLines],
    sigortakolutercihbildirimi: ['Sigorta Kolu Tercih Bildirimi', insuranceLines],
    ihtarname: [
      'İhtarname',
      (person, ctx) => [...absenceLines(person, ctx), ['İhtar', 'Mazeretinizi üç iş günü içinde bildirin.']],
    ],
    devamsizliktutanagi: [
      'Devamsızlık Tutanağı',
      (person, ctx) => [...absenceLines(person, ctx), ['Tespit', 'Mazeret bildirmeden işe gelmedi.']],
    ],
    personelisedavetyazisi: [
      'İşe Davet Yazısı',
      (person, ctx) => [
        ...absenceLines(person, ctx),
        ['Davet', `En geç ${formatDay(addDays(ctx.today(), 3))} tarihinde işe başlamanız beklenir.`],
      ],
    ],
    personelailedurumubildirimi: [
      'Aile Durumu Bildirimi',
      (person, ctx) => [
        ['Medeni hali', choiceTextOf('per_personel', 'medenihali', person)],
        ...familyLines(person, ctx),
      ],
    ],
    calisanlaraaitkimlikbildirmebelgesi: [
      'Kimlik Bildirme Belgesi',
      (person, { db }) => [
        ['Doğum tarihi', formatDay(person.dogumtarihi)],
        ['Cinsiyet', choiceTextOf('per_personel', 'cinsiyet', person)],
        ['Uyruk', String(db.find(person._key_sis_uyruk)?.aciklama ?? '')],
      ],
    ],
  };

/**
 * Replaces each name by its code from `codes`, which is the key callers must use. All lookups
 * happen while the module loads, so a missing name shows up at once and not when the report is
 * opened. The severance report passes its own `key`, so the employee is chosen there by
 * `carikartkodu`; `ibraname` prints the same amounts but keeps the default `personelkodu`.
 */
export const personnelReports: Record<string, Report> = {
  ...Object.fromEntries(
    Object.entries(reportsByName).map(([name, [title, lines]]) => [
      codes[name as 'ibraname'].code,
      createEmployeeReport(title, lines),
    ]),
  ),
  [codes.ucretliizinistekformu.code]: createLeaveRequest('Ücretli İzin İstek Formu'),
  [codes.ucretsizizinistekformu.code]: createLeaveRequest('Ücretsiz İzin İstek Formu'),
  [codes.kidemihbartazminatbordrosu.code]: createEmployeeReport(
    'Kıdem-İhbar Tazminatı Bordrosu',
    severanceLines,
    {
      key: 'carikartkodu',
    },
  ),
};
