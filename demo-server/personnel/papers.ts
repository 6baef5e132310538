/** The papers about an employee, from his card. */
import { addDays } from '../../src/core/days.ts';
import { employeeReports as codes } from '../../src/core/methods.ts';
import { choiceTextOf } from '../columns.ts';
import { type CallContext, type Report, type ReportContent, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { amount, day, field, record, wanted } from '../reports/reports.ts';
import { ofPerson } from './people.ts';
import { severance } from './severance.ts';

/**
 * Each pair becomes one printed row, so its order is fixed by the two columns in `paper`: the text
 * stands under 'Açıklama', the value under 'Bilgi'. The block of details above the rows uses the
 * same shape.
 */
type Lines = [text: string, value: string][];

/**
 * Turns a title and a function for the rows into a full report. `lines` runs when the content is
 * created, after the employee has been found, so it can rely on a real row. `key` goes into the
 * field that chooses the employee, `more` adds parameters after it, and `identity: false` leaves
 * out the identity number. The third argument of `lines` carries the entered parameters; the leave
 * forms need it, the functions in `TITLES` do without it.
 */
const paper = (
  title: string,
  lines: (person: Row, ctx: CallContext, param: Row) => Lines,
  { key = 'personelkodu', more = [] as Row[], identity = true } = {},
): Report => ({
  title,
  parameterFields: () => [record('Personel', 'per1000', key), ...more],
  createContent(param, ctx): ReportContent {
    // The code below reads `person` without a check, so it depends on `wanted` not returning when
    // there is no such employee.
    const person = wanted(ctx, keyOf(param._key), 'Lütfen Personel Seçiniz!');
    // `ofPerson` takes a row that points to an employee, as a leave does, so the key is wrapped in
    // such a row.
    const of = ofPerson(ctx.db, { _key_per_personel: person._key });
    return {
      title,
      details: [
        ['Adı Soyadı', person.adisoyadi],
        ['Sicil No', person.sicilno],
        ...((identity ? [['TC Kimlik No', person.tckimlikno]] : []) as Lines),
        ['Departman', of.personeldepartman],
        ['İşe Başlama', day(person.isebaslamatarihi)],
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
 * `leave` reads the entered values from `param` by these same names, so a name has to change in
 * both places. The number of days and the day of return are printed as entered; nothing works them
 * out from the first two dates.
 */
const leaveFields = [
  field('izinbaslangictarihi', 'İzin Başlangıç Tarihi', 'date'),
  field('izinbitistarihi', 'İzin Bitiş Tarihi', 'date'),
  field('gunaraligi', 'Gün', 'numeric', { precision: 0 }),
  field('izindonustarihi', 'İzin Dönüş Tarihi', 'date'),
];
/** It tells no more than the list of leaves does. */
const leave = (title: string) =>
  paper(
    title,
    (_, __, param) => [
      ['İzin başlangıcı', day(param.izinbaslangictarihi)],
      ['İzin bitişi', day(param.izinbitistarihi)],
      ['İşe dönüş', day(param.izindonustarihi)],
      ['Gün', String(param.gunaraligi ?? '')],
    ],
    { more: leaveFields, identity: false },
  );

/**
 * Holds what both kinds of contract share; each adds its own row for the end. The wage is the one
 * on the card now, while hours and trial period are fixed texts.
 */
const contract = (person: Row): Lines => [
  ['Görevi', person.gorevi],
  ['Aylık ücret (brüt)', `${amount(person.maas)} TL`],
  ['Çalışma süresi', 'Haftada 45 saat'],
  ['Deneme süresi', 'İki ay'],
  ['Sözleşme başlangıcı', day(person.isebaslamatarihi)],
];
/**
 * An unknown or missing reason gives an empty value, because the fallback comes before `String`,
 * which would otherwise print "undefined".
 */
const reason = (person: Row, { db }: CallContext): string =>
  String(db.find(person._key_per_istenayrilmanedenleri)?.aciklama ?? '');
/** As it was stored for him, or else as it would come to now. */
const severancePay = (person: Row, ctx: CallContext): Lines => {
  // If an employee has several records, the one added last counts, whatever its dates are.
  const stored = ctx.db.table('per_tazminat').findLast(row => row._key_per_personel === person._key);
  const now = stored ? {} : (severance({ key: person._key }, ctx).result as Row);
  // Stored and computed results name the same amounts differently, so each stored column is paired
  // with its computed counterpart here. The defaults apply only to undefined values, and with a
  // stored record `now` is empty, so stored and computed amounts never mix.
  const {
    kidemtazminatitutari = now.hakedilenkidemtutari,
    ihbartazminattutari = now.ihbartazminattutari,
    netodenenkidemtazminattutari = now.kidemnetodenen,
    netodenenihbartazminattutari = now.ihbarnetodenen,
  } = stored ?? {};
  // The first two rows are before tax and the last one is after it, so they don't add up. With a
  // wage of 30000 and 730 days of work, they show 60000 and 42000, but the net parts 59544.60 and
  // 35381.22 give 94925.82. `Number` is needed because the amounts are texts, which `+` would
  // join.
  return [
    ['Kıdem tazminatı', amount(kidemtazminatitutari)],
    ['İhbar tazminatı', amount(ihbartazminattutari)],
    ['Ödenecek', amount(Number(netodenenkidemtazminattutari) + Number(netodenenihbartazminattutari))],
  ];
};

/** Only about somebody who has left. */
function leaving(person: Row, ctx: CallContext): Lines {
  // The date of leaving decides, not the `durum` of the card. The refusal is thrown while the rows
  // are built, so no part of the paper is returned.
  if (!person.istenayrilmatarihi) throw refusal(`${person.adisoyadi} çalışıyor: çıkış belgesi düzenlenemez.`);
  return [
    ['İşten ayrılma', day(person.istenayrilmatarihi)],
    ['Ayrılma nedeni', reason(person, ctx)],
  ];
}

/**
 * Without relatives this returns an empty list, which the family statement accepts: it then shows
 * just the marital status. `patients` refuses in the same case.
 */
function family(person: Row, { db }: CallContext): Lines {
  return db
    .table('per_personel_yakini')
    .filter(row => row._key_per_personel === person._key)
    .map(row => [
      choiceTextOf('per_personel_yakini', 'yakinlikderecesi', row),
      `${row.adisoyadi}, ${row.tckimlikno}, ${day(row.dogumtarihi)}`,
    ]);
}
function patients(person: Row, ctx: CallContext): Lines {
  const rows = family(person, ctx);
  if (!rows.length) throw refusal(`${person.adisoyadi} için kayıtlı eş ya da çocuk yok.`);
  return rows;
}

const insured = (person: Row): Lines => [
  ['Sigorta kolu', choiceTextOf('per_personel', 'sigortagrubu', person)],
  ['Görevi', person.gorevi],
];
/**
 * The day of absence is the day on which the paper is made, not one read from a record. The unused
 * first parameter keeps the same call shape as the other row functions.
 */
const absence = (_: Row, ctx: CallContext): Lines => [['İşe gelinmeyen gün', day(ctx.today())]];

/**
 * The names must exist in `codes`, since `papers` looks up each report's code by them. A
 * fixed-term contract adds 364 days to the start, so that both ends count: from 1 January it runs
 * to 31 December in a year of 365 days. The resignation letter doesn't go through `leaving`, so it
 * also works for somebody still employed and then bears today's date.
 */
const TITLES: Record<string, [title: string, lines: (person: Row, ctx: CallContext) => Lines]> = {
  belirliissozlesmesi: [
    'Belirli Süreli İş Sözleşmesi',
    person => [...contract(person), ['Sözleşme bitişi', day(addDays(person.isebaslamatarihi, 364))]],
  ],
  belirsizsureliissozlesmesi: [
    'Belirsiz Süreli İş Sözleşmesi',
    person => [...contract(person), ['Sözleşme bitişi', 'Belirsiz süreli']],
  ],
  iscibildirimlistesi: [
    'İşçi Bildirim Listesi',
    (person, { db }) => [
      ['İşyeri', String(db.find(person._key_sis_sube)?.subeadi ?? '')],
      ['İşe giriş', day(person.isebaslamatarihi)],
      ['Görevi', person.gorevi],
    ],
  ],
  sigortaliisegirisbildirgesi: [
    'Sigortalı İşe Giriş Bildirgesi',
    (person, { db }) => [
      ...insured(person),
      ['Meslek kodu', String(db.find(person.iskurmeslekkodu)?.meslekkodu ?? '')],
      ['Doğum tarihi', day(person.dogumtarihi)],
    ],
  ],
  iscicikisbildirimlistesi: ['İşçi Çıkış Bildirim Listesi', leaving],
  istenayrilmabildirgesi: [
    'İşten Ayrılma Bildirgesi',
    (person, ctx) => [...leaving(person, ctx), ...insured(person)],
  ],
  istifadilekcesi: [
    'İstifa Dilekçesi',
    (person, ctx) => [
      ['Görevi', person.gorevi],
      ['Dilekçe', 'Görevimden kendi isteğimle ayrılmak istiyorum.'],
      ['Tarih', day(person.istenayrilmatarihi ?? ctx.today())],
    ],
  ],
  ibraname: [
    'İbraname',
    (person, ctx) => [
      ...severancePay(person, ctx),
      ['Beyan', 'Bu tutarları aldım; işverenden başka alacağım kalmamıştır.'],
    ],
  ],
  personelcalismabelgesi: [
    'Çalışma Belgesi',
    person => [
      ['Görevi', person.gorevi],
      [
        'Çalıştığı süre',
        `${day(person.isebaslamatarihi)} - ${day(person.istenayrilmatarihi) || 'çalışıyor'}`,
      ],
    ],
  ],
  vizitekagidi: ['Vizite Kağıdı', (person, ctx) => [...insured(person), ['Sevk tarihi', day(ctx.today())]]],
  vizitekagidiescocukicin: ['Vizite Kağıdı (Eş, Çocuk)', patients],
  sigortakolutercihbildirimi: ['Sigorta Kolu Tercih Bildirimi', insured],
  ihtarname: [
    'İhtarname',
    (person, ctx) => [...absence(person, ctx), ['İhtar', 'Mazeretinizi üç iş günü içinde bildirin.']],
  ],
  devamsizliktutanagi: [
    'Devamsızlık Tutanağı',
    (person, ctx) => [...absence(person, ctx), ['Tespit', 'Mazeret bildirmeden işe gelmedi.']],
  ],
  personelisedavetyazisi: [
    'İşe Davet Yazısı',
    (person, ctx) => [
      ...absence(person, ctx),
      ['Davet', `En geç ${day(addDays(ctx.today(), 3))} tarihinde işe başlamanız beklenir.`],
    ],
  ],
  personelailedurumubildirimi: [
    'Aile Durumu Bildirimi',
    (person, ctx) => [
      ['Medeni hali', choiceTextOf('per_personel', 'medenihali', person)],
      ...family(person, ctx),
    ],
  ],
  calisanlaraaitkimlikbildirmebelgesi: [
    'Kimlik Bildirme Belgesi',
    (person, { db }) => [
      ['Doğum tarihi', day(person.dogumtarihi)],
      ['Cinsiyet', choiceTextOf('per_personel', 'cinsiyet', person)],
      ['Uyruk', String(db.find(person._key_sis_uyruk)?.aciklama ?? '')],
    ],
  ],
};

/**
 * The reports are found by code, not by name. The cast to 'ibraname' only satisfies the type
 * checker: a name that `codes` lacks would fail as soon as this module loads. The last three are
 * listed apart because they need other options than the defaults.
 */
export const papers: Record<string, Report> = {
  ...Object.fromEntries(
    Object.entries(TITLES).map(([name, [title, lines]]) => [
      codes[name as 'ibraname'].code,
      paper(title, lines),
    ]),
  ),
  [codes.ucretliizinistekformu.code]: leave('Ücretli İzin İstek Formu'),
  [codes.ucretsizizinistekformu.code]: leave('Ücretsiz İzin İstek Formu'),
  [codes.kidemihbartazminatbordrosu.code]: paper('Kıdem-İhbar Tazminatı Bordrosu', severancePay, {
    key: 'carikartkodu',
  }),
};
