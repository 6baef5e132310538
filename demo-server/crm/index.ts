/** Tasks with their steps, and sales opportunities. What was said with customers stands in meetingNotes. */
import { type Area, type Db, decimal, failure, type Row, refusal } from '../core.ts';
import { itemInTurn } from '../inventedNames.ts';
import { keyOf } from '../json.ts';
import { listReport, recordReport } from '../reports/standardReports.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';

/** Returns keys as the server stores them: "12,7". */
const joinKeys = (value: unknown): string =>
  (Array.isArray(value) ? value.map(keyOf) : [value]).filter(Boolean).join(',');
/**
 * Tasks and opportunities share these codes. durum_txt falls back to the raw code if one is
 * missing here, and columnTitles repeats the same three, so a new code belongs in both places.
 */
const states: Record<string, string> = { A: 'Açık', K: 'Kapalı', İ: 'İptal' };
/**
 * Object keys are text at run time, so a stored oncelik of '3' finds 'Yüksek'. A code outside 1 to
 * 4 leaves oncelik_txt undefined.
 */
const priorities: Record<string, string> = { 1: 'Düşük', 2: 'Normal', 3: 'Yüksek', 4: 'Acil' };

/** Returns by how many days an open, planned task is late; else 0. */
const daysLate = (task: Row, today: string) =>
  task.planlamadurumu === 'E' && task.durum === 'A' && task.planlamatarihi2 < today
    ? Math.round((Date.parse(today) - Date.parse(task.planlamatarihi2)) / 86_400_000)
    : 0;

/**
 * Holds a row for each step that a task enters. The order of the rows matters, as a task's last
 * row stands for its present step.
 */
const STEP_MOVEMENTS = 'gts_gorev_surec_hareket';
/** Creates the filter for rows that belong to this task. */
const belongsTo = (task: Row) => (row: Row) => row._key_gts_gorev === task._key;
/** Returns the step that a task is in. Undefined if its type doesn't have that step. */
const currentStepOf = (db: Db, task: Row): Row | undefined =>
  db
    .find(task._key_gts_gorev_tipi)
    ?.m_surecler?.find((one: Row) => keyOf(one._key) === keyOf(task._key_gts_gorev_surec));

/** Stores that a task has entered a step, and that the user has finished the step before. */
function enterStep(db: Db, task: Row, { aciklama }: Row, user: Row, day: string, more: Row = {}): void {
  // Must be looked up before the new row is added, or the search would find the new row itself. A
  // task's movements therefore have to be entered oldest first.
  const before = db.table(STEP_MOVEMENTS).findLast(belongsTo(task));
  // The user who starts the next step counts as the one who finished this one. A task's first step
  // has no row before it, so nothing is marked then.
  if (before) before._key_sis_kullanici_bitiren = user._key;
  // The row starts with 0 as its finisher, which the next call for the same task replaces. As more
  // is spread last, it overrides the defaults: without it the planned end is the starting day and
  // the delay is 0.
  db.add(STEP_MOVEMENTS, {
    _key_gts_gorev: task._key,
    gorevtipiack: db.find(task._key_gts_gorev_tipi)?.aciklama,
    surecaciklama: aciklama,
    gorevtipi: '',
    surec: '',
    gecikme: 0,
    baslangictarihi: day,
    planlananbitistarihi: day,
    _key_sis_kullanici_baslatan: user._key,
    _key_sis_kullanici_bitiren: 0,
    note: '',
    ...more,
  });
}

const MEETING_NOTES = 'gts_notlar';

/** Stores a task's notes as meeting notes, too, and deletes those that were removed from the task. */
function storeTaskNotes(db: Db, task: Row, before: Row[] = []): void {
  // Keys that are still in the task. They are compared strictly, so both sides must hold the same
  // type of key.
  const left = task.m_notlar.map((line: Row) => line._key);
  // For a new task, before is empty and nothing is deleted.
  for (const talk of before) if (!left.includes(talk._key)) db.remove(MEETING_NOTES, talk);
  // The task's lines are replaced by the results of indexRow and add. updateTasksOfNote recognises
  // a note by object identity, so a mere copy left in the task would not be matched with the
  // table's row and would stand beside it.
  task.m_notlar = task.m_notlar.map((line: Row) => {
    // The account and the task come after the spread and win over what the line carries. If a task
    // moves to another account, its notes follow the next time it is stored.
    const talk = { ...line, _key_scf_carikart: task._key_scf_carikart, _key_gts_gorev: task._key };
    const known = db.table(MEETING_NOTES).find(one => one._key === line._key);
    // A known note is changed in place, so columns that the task's line doesn't carry keep their
    // values.
    return known ? db.indexRow(Object.assign(known, talk)) : db.add(MEETING_NOTES, talk);
  });
}

/** Puts a meeting note into the task that it names, and removes it from all others. */
function updateTasksOfNote(db: Db, talk: Row): void {
  // Goes through all tasks, not just the named one, because the note may have belonged to another
  // task before.
  for (const task of db.table('gts_gorev')) {
    // Compares objects, not keys, so talk must be the very row that the tasks hold.
    const others = task.m_notlar.filter((line: Row) => line !== talk);
    // Taking the note out first keeps it from standing twice in its task; it then moves to the end
    // of the list. A note whose task key fits no task ends up in none.
    task.m_notlar = belongsTo(task)(talk) ? [...others, talk] : others;
  }
}

const subjects = [
  'Rafların sayımı',
  'Numune gönderimi',
  'Fiyat listesinin yenilenmesi',
  'Geciken ödemenin aranması',
  'Yeni şube için teklif',
  'Klima bakımı',
];

const taskColumns = 'aciklama cariunvan gorevsureciack oncelik_txt planlamatarihi1 planlamatarihi2';
const chosenAccount: [string, string, string] = ['scf1100', 'carikartkodu', '_key_scf_carikart'];
export const area: Area = {
  dependsOn: ['meetingNotes', 'service'],
  lists: {
    crm1120: 'crm_musteri_kaynak',
    gts1900: 'gts_gorev_tipi',
    gts2100: 'gts_gorusme_kategori',
    miy1000: 'miy_potansiyel',
    miy1200: 'miy_firsat_tipi',
  },
  rights: `
    crm crm1120*
    gts gts1000*:05-06,08-09,18 gts1030:03 gts1900* gts2000* gts2100*
    miy miy1000:02 miy1100* miy1200* miy9000:- miy9001:-
  `,
  reports: {
    gts1000a: listReport('Günlük Görev Listesi', 'gts1000', `gorevno ${taskColumns}`, {
      // Dates are compared as text, and both ends count. An unplanned task has null dates, for
      // which both comparisons are false, so it isn't in the daily list.
      isOnDay: (row, today) => row.planlamatarihi1 <= today && today <= row.planlamatarihi2,
    }),
    gts1000b: recordReport('Görev Çıktısı', 'gts1000', 'gorevno', `${taskColumns} note`),
    miy9000a: listReport('Aktivite Raporu', 'gts2000', 'tarih konu note ilgilikullaniciadi', {
      chosenRecord: chosenAccount,
    }),
    miy9001a: listReport('Teklif Performans Raporu', 'scf2500', 'tarih fisno siparisdurum net', {
      chosenRecord: chosenAccount,
    }),
  },
  forms: {
    gts1001: [
      'gts_gorev',
      {
        Genel: `*gorevno# *_key_gts_gorev_tipi *_key_gts_gorev_surec aciklama *note oncelik planlamadurumu
          planlamatarihi1 planlamasaati1 planlamatarihi2 planlamasaati2 tahminisuresaat tamamlanmayuzdesi
          ilgilikullanicikeys takipcikullanicikeys _key_sis_departman _key_scf_carikart _key_sis_rehber_karti
          _key_scf_satiselemani _key_shy_servisformu ~_key_sis_doviz`,
        'm_notlar:gts_notlar Notlar': `*note *gorusmesekli konu tarih saat _key_sis_kullanici
          _key_gts_gorusme_kategorileri _key_gts_gorusme_kategori _key_sis_seviyekodu yetkikodu`,
        'm_belgeler:gts_gorev_iliskilibelge Belgeler': '*belgeturu *_key_belge aciklama tarih',
      },
    ],
    gts1031: [
      'gts_gorev_surec_hareket',
      {
        Genel: `_key_gts_gorev gorevtipi surec _key_sis_kullanici_baslatan _key_sis_kullanici_bitiren baslangictarihi
          planlananbitistarihi note`,
      },
    ],
    miy1101: [
      'miy_firsat',
      {
        Genel: `*kodu# *_key_miy_firsat_tipi *_key_scf_carikart aciklama durum oncelik olasilik tutar _key_sis_doviz
          _key_scf_satiselemani tarih`,
      },
    ],
  },
  // The order matters: tasks need the types with their steps, the links to notes need the tasks,
  // and opportunities need their kinds. Accounts, users, sales staff, currencies, service forms
  // and meeting notes are read from tables that must be filled before.
  seed(db) {
    // The first two users start all steps below. The cast doesn't check that there are two.
    const [demo, sales] = db.table('sis_kullanici') as [Row, Row];
    const departments = db.table('sis_departman');
    const types = addRowsFromText(
      db,
      'gts_gorev_tipi',
      'kodu aciklama',
      'SAT Satış Görevi|SRV Servis Görevi|IDR İdari İş',
      {
        planlamadurumu: 'E',
        defaulttakipcikullanicikeys: [],
        _user: demo._key,
      },
    );
    // next lists the codes of the steps that may follow, joined by commas. Tamamlandı has none,
    // while Vazgeçildi leads back to Bekliyor.
    const flow: [kodu: string, aciklama: string, next: string, note: string][] = [
      ['BEK', 'Bekliyor', 'BAS,IPT', 'f'],
      ['BAS', 'Başlandı', 'BIT,IPT', 'f'],
      ['BIT', 'Tamamlandı', '', 't'],
      ['IPT', 'Vazgeçildi', 'BEK', 'f'],
    ];
    // Each type gets its own four steps with their own keys. A step key thus belongs to one type,
    // and currentStepOf finds nothing if a task's type and step don't match.
    for (const type of types)
      type.m_surecler = flow.map(([kodu, aciklama, sonrakisurecler, notgir]) => ({
        _key: db.nextKey(),
        kodu,
        aciklama,
        sonrakisurecler,
        notgir,
        zorunlukategorisecimi: 'f',
        ilgilikullanicikeys: [],
        _key_sis_departman: departments[0]?._key ?? 0,
      }));
    // Last means last in the table, not latest by date. The result is undefined if the account has
    // no such row.
    const lastOf = (account: Row, table: string) =>
      db.table(table).findLast(row => row._key_scf_carikart === account._key);
    // The order of the tables gives belgeturu: the offer at index 0 becomes '1' and the invoice at
    // index 3 becomes '4', as columnTitles lists them. Accounts without some of these papers get
    // fewer lines.
    const papersOf = (account: Row) =>
      ['scf_teklif', 'scf_siparis', 'scf_irsaliye', 'scf_fatura'].flatMap((table, kind) => {
        const paper = lastOf(account, table);
        // Drawn even if there is no paper, so each call uses up four keys whatever the account
        // has.
        const _key = db.nextKey();
        return paper
          ? [{ _key, belgeturu: String(kind + 1), _key_belge: paper._key, aciklama: '', tarih: paper.tarih }]
          : [];
      });
    for (let i = 0; i < 18; i++) {
      const account = itemInTurn(db.table('scf_carikart'), i + 2);
      const type = itemInTurn(types, i);
      // Yields the first three steps only, so no task starts out in Vazgeçildi.
      const step = type.m_surecler[i % 3];
      // False for i = 5, 11 and 17. These tasks get null for dates, times and duration.
      const planned = i % 6 !== 5;
      // Runs from two days ago to two days ahead. A planned task starts and ends on this day, so
      // with i = 0 it is two days late if it is open.
      const start = db.day((i % 5) - 2);
      // The user keys are joined here and the steps entered below, as beforeStoring and
      // afterStoring do for a task that is stored. Only tasks of type SRV look for a service form,
      // and || 0 covers both another type and an account without a form.
      const task = db.add('gts_gorev', {
        gorevno: `GRV${String(i + 1).padStart(5, '0')}`,
        durum: itemInTurn(['A', 'A', 'A', 'K', 'A', 'İ'], i),
        _key_gts_gorev_tipi: type._key,
        _key_gts_gorev_surec: step._key,
        aciklama: itemInTurn(subjects, i),
        note: itemInTurn(['Bugün aranacak', 'Malzeme hazır', 'Müşteri bekliyor'], i),
        oncelik: String(1 + (i % 4)),
        planlamadurumu: planned ? 'E' : 'H',
        planlamatarihi1: planned ? start : null,
        planlamasaati1: planned ? '09:00:00' : null,
        planlamatarihi2: planned ? start : null,
        planlamasaati2: planned ? '11:30:00' : null,
        tahminisuresaat: planned ? '2.5' : null,
        tamamlanmayuzdesi: decimal(25 * (i % 4)),
        ilgilikullanicikeys: joinKeys([(i % 3 ? demo : sales)._key]),
        takipcikullanicikeys: '',
        _key_sis_departman: itemInTurn(departments, i)?._key ?? 0,
        _key_scf_carikart: account._key,
        _key_sis_rehber_karti: 0,
        _key_scf_satiselemani: itemInTurn(db.table('scf_satiselemani'), i)._key,
        _key_shy_servisformu: (type.kodu === 'SRV' && lastOf(account, 'shy_servisformu')?._key) || 0,
        _user: demo._key,
        m_notlar: [],
        m_belgeler: i % 5 ? [] : papersOf(account),
      });
      // Earlier steps took three days each. Every second task is a day late in its present step.
      for (let past = i % 3; past >= 0; past--) {
        // past counts down to 0, the present step. Only that one can be late, and only for odd i.
        const gecikme = past ? 0 : i % 2;
        // Gives -8, -5 and -2 for past = 2, 1 and 0, so the present step began two days ago.
        const begin = -2 - 3 * past;
        // A step is planned to end two days after it began, less the delay. For i = 5 the planned
        // ends are days -6, -3 and -1, and the last step has a delay of 1.
        const more = { gecikme, planlananbitistarihi: db.day(begin + 2 - gecikme) };
        // Walks from the first step up to the present one: for i = 5 the indexes are 0, 1 and 2.
        // enterStep needs this order to mark the right row as finished.
        const passed = type.m_surecler[(i % 3) - past];
        enterStep(db, task, passed, past % 2 ? sales : demo, db.day(begin), more);
      }
    }
    for (const i of [3, 6, 9]) {
      // Takes notes 5, 8 and 11 for tasks 3, 6 and 9, so at least twelve meeting notes must exist.
      const talk = db.table(MEETING_NOTES)[i + 2]!;
      // Must be set before the call below, which reads it to find the task.
      talk._key_gts_gorev = db.table('gts_gorev')[i]!._key;
      updateTasksOfNote(db, talk);
    }
    const kinds = addRowsFromText(
      db,
      'miy_firsat_tipi',
      'kodu aciklama',
      'YENI Yeni Müşteri|EK Ek Satış|BAK Bakım Sözleşmesi',
      {
        _user: demo._key,
        _date: db.day(-60),
      },
    );
    // Prospects have none, one or two opportunities.
    const accounts = db.table('scf_carikart');
    const prospects = accounts.filter(row => row.potansiyel === 'E');
    // Prospect 2 stands twice and prospect 3 is left out. There must be at least five prospects,
    // as a gap would fail at buyer!._key. The four accounts after them are taken by position,
    // whatever their potansiyel.
    const buyers = [...[0, 1, 2, 2, 4].map(i => prospects[i]), ...accounts.slice(7, 11)];
    for (const [i, buyer] of buyers.entries())
      db.add('miy_firsat', {
        kodu: `FRS${String(i + 1).padStart(4, '0')}`,
        _key_miy_firsat_tipi: itemInTurn(kinds, i)._key,
        _key_scf_carikart: buyer!._key,
        aciklama: itemInTurn(['Yaz sezonu siparişi', 'Yeni depo rafları', 'Yıllık bakım'], i),
        durum: 'A',
        oncelik: String(1 + (i % 4)),
        olasilik: decimal(20 + 10 * (i % 7)),
        tutar: decimal(12_500 * (i + 1)),
        _key_sis_doviz: db.table('sis_doviz')[0]!._key,
        _key_scf_satiselemani: itemInTurn(db.table('scf_satiselemani'), i)._key,
        tarih: db.day(-2 * i),
      });
    addRowsFromText(
      db,
      'crm_musteri_kaynak',
      'musterikaynak note',
      'Fuar Sonbahar fuarı|Web Form üzerinden|Tavsiye Müşteri önerisi',
      {
        kullaniciadi: demo.kullaniciadi,
        _cdate: db.day(-100),
      },
    );
  },
  beforeStoring: {
    // Accepts a list of keys or text that is already joined; a missing value becomes ''.
    // gts_gorev_listele calls split on the result, so it has to be text.
    gts_gorev(task) {
      for (const name of ['ilgilikullanicikeys', 'takipcikullanicikeys']) task[name] = joinKeys(task[name]);
    },
  },
  afterStoring: {
    // old is the task as it was before, and is missing for a new one.
    gts_gorev(task, { db, user, today }, old) {
      storeTaskNotes(db, task, old?.m_notlar);
      const step = currentStepOf(db, task);
      // Both sides are looked up in the type's own m_surecler, so an unchanged step is the same
      // object and adds no movement. A new task enters its first step here, and a task whose type
      // lacks the step enters none.
      if (step && step !== (old && currentStepOf(db, old))) enterStep(db, task, step, user, today());
    },
    // The other direction of storeTaskNotes: a note that is stored by itself is put into the task
    // it names.
    gts_notlar: (talk, { db }) => updateTasksOfNote(db, talk),
  },
  computedLists: {
    // Without params all tasks are returned; if both filters are given, a task must meet both. A
    // document matches as the task's service form or as one of its m_belgeler. The user key is
    // compared with whole entries, so 2 doesn't match '12,7'. Rows are copied before gecikmegun is
    // added, which keeps this computed value out of the table.
    gts_gorev_listele({ params }, { db, today }) {
      const { _kullanicikey: user, _baglibelgekey: document } = params || {};
      return db
        .table('gts_gorev')
        .filter(task => !user || task.ilgilikullanicikeys.split(',').includes(String(keyOf(user))))
        .filter(
          task =>
            !document ||
            keyOf(task._key_shy_servisformu) === keyOf(document) ||
            task.m_belgeler?.some((line: Row) => keyOf(line._key_belge) === keyOf(document)),
        )
        .map(task => ({ ...task, gecikmegun: daysLate(task, today()) }));
    },
  },
  methods: {
    gts_gorev_tipi_sureci_getir: (_, { db }) => ({
      result: {
        __data: db.table('gts_gorev_tipi').map(({ _key, m_surecler }) => ({ _key, __surecler: m_surecler })),
      },
    }),
    // Passes the arguments on unchanged and returns the answer of the single update, so a change
    // there also applies here.
    gts_toplu_gorev_guncelle: (args, ctx) => ctx.call('gts_gorev_guncelle', args),
    gts_notlar_sil({ key }, { db }) {
      const talk = db.table(MEETING_NOTES).find(one => one._key === keyOf(key));
      if (!talk) throw failure('Kayıt bulunamadı.');
      // Cleared first, so that updateTasksOfNote takes the note out of its task and puts it into
      // none. Without these two steps the task would go on showing a deleted note.
      talk._key_gts_gorev = 0n;
      updateTasksOfNote(db, talk);
      db.remove(MEETING_NOTES, talk);
      return { msg: 'Kayıt silindi.' };
    },
    // Deletes the task's steps, too. A task with notes can't be deleted.
    gts_gorev_sil({ key }, { db }) {
      const task = db.find(key);
      if (!task) throw failure('Kayıt bulunamadı.');
      // Checked before anything is removed, so a refused task keeps its steps.
      if (db.table(MEETING_NOTES).some(belongsTo(task)))
        throw refusal('Bu kayıt başka kayıtlarda kullanıldığı için silinemez.');
      // filter returns a new array, so removing rows from the table doesn't disturb the loop.
      for (const step of db.table(STEP_MOVEMENTS).filter(belongsTo(task))) db.remove(STEP_MOVEMENTS, step);
      db.remove('gts_gorev', task);
      return { msg: 'Kayıt silindi.' };
    },
  },
  joinedColumns: {
    durum_txt: [
      row => ('gorevno' in row || 'olasilik' in row ? (states[row.durum] ?? row.durum) : undefined),
    ],
    oncelik_txt: [row => ('oncelik' in row ? priorities[row.oncelik] : undefined)],
    gecikmedurumu: [row => ('gecikmegun' in row ? (row.gecikmegun ? 'Gecikti' : 'Zamanında') : undefined)],
    gorevsureciack: [(row, db) => currentStepOf(db, row)?.aciklama],
    firsattipiaciklama: ['_key_miy_firsat_tipi.aciklama'],
    caripotansiyelturu: [row => row.potansiyel && (row.potansiyel === 'E' ? 'Potansiyel' : 'Cari')],
    aktiffirsatsayisi: [
      (row, db) =>
        'carikartkodu' in row && 'unvan' in row
          ? db.table('miy_firsat').filter(one => one._key_scf_carikart === row._key).length
          : undefined,
    ],
  },
  lookups: `
    gts_gorev_tipi    Görev Tipi      kodu aciklama
    miy_firsat_tipi   Fırsat Tipi     kodu aciklama
  `,
  columnTitles: `
    gts_gorev.aciklama    Konu
    gts_gorev.durum       Durum                 A=Açık|K=Kapalı|İ=İptal
    gts_gorev.oncelik     Öncelik               1=Düşük|2=Normal|3=Yüksek|4=Acil
    miy_firsat.durum      Durum                 A=Açık|K=Kapalı|İ=İptal
    miy_firsat.oncelik    Öncelik               1=Düşük|2=Normal|3=Yüksek|4=Acil
    _key_gts_gorev_surec  Süreç                 0=...
    planlamadurumu        Planlama              E=Planlandı|H=Planlanmadı
    planlamatarihi1       Başlangıç
    planlamasaati1        Başlangıç Saati
    planlamatarihi2       Bitiş
    planlamasaati2        Bitiş Saati
    tahminisuresaat       Süre (Saat)           numeric
    tamamlanmayuzdesi     Tamamlanma %          numeric:0
    ilgilikullanicikeys   İlgili Kullanıcılar   lookup:sis_kullanici
    takipcikullanicikeys  Takipçiler            lookup:sis_kullanici
    belgeturu             Belge Türü            1=Teklif|2=Sipariş|3=İrsaliye|4=Fatura|5=Malzeme Fişi|6=Talep|8=Cari Hesap Fişi|9=Kasa Fişi|10=Banka Fişi|11=Çek-Senet|12=Teklif|20=Fırsat
    _key_belge            Fiş No                lookup:scf_siparis
    _key_gts_gorusme_kategorileri  Kategoriler  lookup:gts_gorusme_kategori
    yetkikodu             Yetki Seviyesi
    gecikmegun            Gecikme               numeric:0
    gecikmedurumu         Gecikme Durumu
    gorevsureciack        Süreç
    gorevtipi             Görev Tipi
    surec                 Süreç
    surecaciklama         Süreç
    planlananbitistarihi  Planlanan Bitiş
    gecikme               Gecikme               numeric:0
    _key_sis_kullanici_baslatan  Başlatan
    _key_sis_kullanici_bitiren   Bitiren
    olasilik              Olasılık              numeric:0
    tutar                 Tutar
    musterikaynak         Kaynak
    oncelik_txt           Öncelik
    durum_txt             Durum
    caripotansiyelturu    Türü
    carikayitturu         Kayıt Türü
  `,
};
