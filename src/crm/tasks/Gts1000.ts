/*
 * Sets up the list of tasks with its filters, row menu, reports and removal. load fetches the task
 * types with their steps, the departments and the salespeople, and filters and menu entries read
 * them from c.loaded. What a user may do with a row is decided by refusal and reach, which steer
 * the form, the tap and the menu. Changes of a field from the menu go through set, which sends the
 * task's key and that single field. Moving to another step and following read the task again
 * first, since the row may be out of date.
 */
import { listedUsers } from '@/core/behind';
import { data } from '@/core/data';
import { today } from '@/core/days';
import { isSet } from '@/core/flags';
import { infoPanel, whileSending } from '@/core/info';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { defineList } from '@/framework/list/define';
import { copy, files, five, photos, remove, report, rowDesign, to, view } from '@/framework/list/entries';
import { chooseEntry } from '@/framework/list/menu';
import { launch, onlySeen } from '@/framework/list/open';
import {
  type Action,
  ALL,
  type Choice,
  type Ctx,
  type RecordForm,
  type Right,
  type Row,
} from '@/framework/list/types';
import { closed } from '@/framework/records/locks';
import { records } from '@/framework/records/records';
import { design } from '@/framework/rows/design';
import { ask } from '@/ui/dialogs/dialogs';
import { during } from '@/ui/dialogs/during';
import { read } from '../read';
import {
  followers,
  keysOf,
  quickFilters,
  quickPart,
  reach,
  refusal,
  type Step,
  type Task,
  who,
} from './rules';

interface Loaded {
  types: { _key: unknown; __surecler: Step[] }[];
  departments: Row[];
  salesPeople: Row[];
}
type C = Ctx<Loaded>;

const ALL_ROWS = { filters: '', sorts: '', params: '' };

/**
 * Both have to hold: the right is missing and a default department is set. Without such a
 * department there would be no key to fix the filter to.
 */
const RESTRICTED = (c: C) => !c.can('gts.gts1000.06') && hasKey(data.ontanimli__key_sis_departman);

/** One field of a task, from its row. */
const set = (row: Task, c: C, field: string, value: unknown, method = 'gts_gorev_guncelle') =>
  c.send(row, method, { kart: { _key: row._key, [field]: value } });

/** A second menu; its choice becomes the field's value. */
const choose = (
  key: string,
  text: string,
  field: string,
  choices: (c: C) => Choice[] | undefined,
  value = (one: unknown): unknown => one,
): Action<Task, Loaded> => ({
  key,
  text,
  right: 'change',
  // Keys become texts for the menu, while one keeps the original value. value then gives it the
  // shape of the field: user 12 is sent as [12], and priority '3' goes unchanged. If there are no
  // choices or none is made, nothing is sent.
  async run(row, c) {
    const entries = choices(c)?.map(([one, label]) => ({ key: String(one), text: label, one }));
    const entry = entries && (await chooseEntry(text, entries));
    if (entry) await set(row, c, field, value(entry.one));
  },
});

const named = (rows: Row[]): Choice[] => rows.map(row => [row._key, row.aciklama]);

/** Whom tasks may be passed on to: everybody, or who shares a group with the user. */
function colleagues(): Choice[] | undefined {
  // A user without groups may pass tasks on to everybody listed. Otherwise one shared group is
  // enough: with own groups 1 and 3, a colleague in 3 and 5 is offered, and one in 5 alone isn't.
  const own = keysOf(data.kullaniciDict?.secimgrupyetkikodu);
  return listedUsers()
    ?.filter(one => !own.length || keysOf(one.secimgrupyetkikodu).some(group => own.includes(group)))
    .map(one => [one._key, [one.gercekadi, one.kullaniciadi].filter(Boolean).join('-')]);
}

/** Who is to do it. */
const people = (): Record<string, string> =>
  Object.fromEntries(
    data.kullaniciList.map(user => [keyText(user._key), user.gercekadi || user.kullaniciadi]),
  );

/**
 * Opens a new meeting note with the task and its account filled in. more is spread last, so a
 * caller can add parameters or replace these; moveOn adds seciliGorev that way.
 */
const note = (row: Task, c: C, more = {}) =>
  launch(
    'Gts2001',
    {
      mod: 'New',
      title: 'Görüşme Notu Ekle',
      templateType: 'gts2001',
      parameters: {
        gorevno: { _key: row._key, gorevno: row.gorevno },
        carikartkodu: {
          _key: row._key_scf_carikart,
          carikartkodu: row.carikartkodu,
          unvan: row.cariunvan,
        },
        isGorevList: true,
        ...more,
      },
    },
    c,
  );

/**
 * The task as it is now, read while the user chooses: a colleague may have gone on with it since the list was there.
 * Undefined: nobody knows, and nothing is changed.
 */
async function latest(reading: Promise<Task | undefined>): Promise<Task | undefined> {
  const now = await whileSending(reading);
  if (!now) infoPanel.updatePanel('Görevin son durumu okunamadı, hiçbir şey değiştirilmedi.', 'Error');
  return now;
}
/**
 * The request starts at the call. moveOn and follow keep the promise while the user is still
 * choosing and hand it to latest afterwards, so the two waits overlap.
 */
const readTask = (row: Task) => read<Task>('gts_gorev_getir', { key: row._key });

const moveOn: Action<Task, Loaded> = {
  key: 'surec_degistir',
  text: 'Süreç Değiştir',
  right: 'change',
  row: 'listed',
  async run(row, c) {
    const type = c.loaded.types.find(one => sameKey(one._key as any, row._key_gts_gorev_tipi));
    if (!type) return infoPanel.updatePanel('Görev tipinin süreçleri alınamadı.', 'Warning');
    const steps = followers(type.__surecler, row._key_gts_gorev_surec);
    const entries = steps.map(step => ({ key: keyText(step._key), text: step.aciklama, step }));
    const reading = readTask(row);
    const entry = await chooseEntry('Süreci Değiştir', entries);
    const now = entry && (await latest(reading));
    if (!now) return;
    // The steps on offer were worked out from the step in the row. If a colleague has moved the
    // task from step 2 to 3 meanwhile, a follower of 2 may not follow 3, so nothing is sent and
    // the list is reloaded.
    if (!sameKey(keyOf(now._key_gts_gorev_surec), row._key_gts_gorev_surec)) {
      c.reload();
      return infoPanel.updatePanel(
        'Görevin süreci bu arada değişmiş. Listeye bakıp yeniden deneyin.',
        'Warning',
      );
    }
    const moving = set(row, c, '_key_gts_gorev_surec', entry.key, 'gts_toplu_gorev_guncelle');
    // The step wants to know what was said. Who had gone on to another task meanwhile would find the note over it.
    if (isSet(entry.step.notgir) && (await during(moveOn.text, moving))) note(row, c, { seciliGorev: row });
  },
};

const follow: Action<Task, Loaded> = {
  key: 'takip_et',
  text: 'Takip Et',
  right: 'change',
  row: 'listed',
  async run(row, c) {
    const reading = readTask(row);
    const text = `<<${row.gorevno}>> nolu görevi Takip Etmek istiyor musunuz?`;
    if ((await ask({ type: 'Warning', title: 'Uyarı!', text, choices: ['Evet', 'Hayır'] })) !== 'Evet')
      return;
    const task = await latest(reading);
    if (!task) return;
    // The followers are sent as a whole list, so the user is added to the one just read; starting
    // from the row could drop somebody who joined meanwhile. With followers 12 and 7, user 30
    // gives 12, 7, 30, and user 7 leaves the list as it is.
    const now = keysOf(task.takipcikullanicikeys);
    const me = keyText(data.kullaniciKey);
    await set(row, c, 'takipcikullanicikeys', now.includes(me) ? now : [...now, me]);
  },
};

const steps = to<Task>('Gts1030', 'Süreç Detayları', row => ({ task: row._key }), {
  key: 'surec_detaylari',
  right: 'gts.gts1030.03',
});

const full: Action<Task, Loaded>[] = [
  remove,
  copy,
  view,
  moveOn,
  choose('onceliklendir', 'Önceliklendir', 'oncelik', () => [
    ['1', 'Düşük'],
    ['2', 'Normal'],
    ['3', 'Yüksek'],
    ['4', 'Acil'],
  ]),
  choose('kullaniciya_yonlendir', 'Kullanıcıya Yönlendir', 'ilgilikullanicikeys', colleagues, one => [one]),
  choose(
    'departmana_yonlendir',
    'Departmana Yönlendir',
    '_key_sis_departman',
    c => named(c.loaded.departments),
    one => keyText(one as any),
  ),
  follow,
  steps,
  {
    key: 'gorusmenotu',
    text: 'Görüşme Notu Ekle',
    right: 'gts.gts2000.02',
    screen: 'Gts2001',
    run: (row, c) => note(row, c),
  },
  files('gts_gorev'),
  photos('gts_gorev', 'Resim Ekle'),
  choose(
    'satiselemani',
    'Satış Elemanı Ata',
    '_key_scf_satiselemani',
    c => named(c.loaded.salesPeople),
    one => keyText(one as any),
  ),
  rowDesign,
];

const aboutTask = (code: string, text: string, title: string, right: Right) => ({
  ...report<Task>(
    code,
    title,
    row => ({
      gorevno: { _key: row._key, gorevno: row.gorevno },
      mailToParams: { getirWsKey: row._key_scf_carikart, getirWsName: 'scf_carikart_getir' },
      carikartkodu: { _key: row._key_scf_carikart, carikartkodu: row.carikartkodu },
    }),
    right,
  ),
  text,
});

/**
 * Closed (K) and cancelled (İ) tasks are locked unless the user may approve. Everything else comes
 * from records.task, so a change there reaches this list, too.
 */
const task: RecordForm = {
  ...records.task,
  approve: 'gts.gts1000.05',
  locks: [
    closed(
      (row, may) => ['K', 'İ'].includes(row.durum) && !may.approve,
      'Kapatılan veya iptal edilen görevler değiştirilemez!',
    ),
  ],
};

/** What is to be done, by whom and until when. */
export const Gts1000 = defineList<Task, Loaded>({
  code: 'Gts1000',
  title: 'Görev Listesi',
  method: 'gts_gorev_listele',
  rights: five('gts.gts1000'),
  search: ['gecikmedurumu', 'oncelik_txt'],
  async load() {
    // Only some entries of a row's menu need them, and not everybody has the right to them.
    const quietly = { silent: true };
    const [types, departments, salesPeople] = await Promise.all([
      read<{ __data?: Loaded['types'] }>('gts_gorev_tipi_sureci_getir', {}, quietly),
      read<Row[]>('sis_departman_listele', ALL_ROWS, quietly),
      read<Row[]>('scf_satiselemani_listele', ALL_ROWS, quietly),
    ]);
    // read gives undefined when a call fails, and an empty list takes its place. The list of tasks
    // can still be used; moveOn, for instance, then finds no type and says so.
    return { types: types?.__data ?? [], departments: departments ?? [], salesPeople: salesPeople ?? [] };
  },
  options: [
    {
      key: 'durum',
      title: 'Durum',
      choices: [
        ['A', 'Açık'],
        ['K', 'Kapalı'],
        ['İ', 'İptal'],
        [ALL, 'Hepsi'],
      ],
      start: 'A',
    },
    {
      key: 'hizlifiltreler',
      title: 'Hızlı Filtre',
      // Worked out at each call and not when the module loads, so the filters don't stick to the
      // day on which the page was opened.
      choices: () => [[ALL, '...'], ...quickFilters(today()).map(([key, text]): Choice => [key, text])],
      part: key => quickPart(key, today()),
    },
    {
      // Whoever may see only their own department has it in every request.
      key: '_key_sis_departman',
      title: 'Departman',
      scope: true,
      fixed: RESTRICTED,
      choices: (c: C) => [
        ...(RESTRICTED(c) ? [] : [[ALL, '...'] as Choice]),
        ...c.loaded.departments.map((row): Choice => [keyText(row._key), row.kodu]),
      ],
      start: (c: C) => (RESTRICTED(c) ? keyText(data.ontanimli__key_sis_departman) : undefined),
      // The choice for all departments adds no filter, which is why a restricted user isn't
      // offered it. Department 5 adds the filter _key_sis_departman = 5.
      part: key => (key === ALL ? {} : { filters: [['_key_sis_departman', '=', key]] }),
    },
  ],
  row: {
    name: 'gorevno',
    words: { ilgilikullanicikeys: people, takipcikullanicikeys: people },
    design: design(
      ['gorevno #FF6D00 12 left 3', 'yok', 'planlamatarihi1+"-"+planlamasaati1 #00994C 14 right 5'],
      ['durum_txt black 14 left 3', 'yok', 'planlamatarihi2+"-"+planlamasaati2 red 14 right 5'],
      ['cariunvan black 14 bold left 5', 'ilgilikullanicikeys #1E8CCC 14 right 3'],
      ['gorevsureciack black 11 left 3', '"Konu:"+aciklama black 11 left 5'],
      ['"Gecikme:"+gecikmegun black 14 left 3 sayi', '"Not:"+note black 11 left 5'],
    ),
  },
  // A new task has no row and gets the ordinary form. A row that refusal gives a reason for opens
  // through onlySeen, and tap shows that same reason instead of opening the form.
  record: (row, c) => (row && refusal(row, who(c.can)) ? onlySeen(task) : task),
  tap: {
    key: 'duzenle',
    text: 'Düzenle',
    right: 'change',
    run(row, c) {
      const reason = refusal(row, who(c.can));
      if (reason) infoPanel.updatePanel(reason, 'Warning');
      else c.open('Modify', row);
    },
  },
  // At 'design' the row's layout is the one thing left to the user. At 'copy' the task can be
  // copied and its files and photos reached, the photos under the right to change. Any other
  // result of reach gives the full menu.
  menu(row, c) {
    const reached = reach(row, who(c.can));
    if (reached === 'design') return [rowDesign];
    if (reached === 'copy')
      return [copy, files('gts_gorev'), { ...photos('gts_gorev', 'Resim Ekle'), right: 'change' }, rowDesign];
    return full;
  },
  reports: [
    aboutTask('gts1000b', 'Görev Çıktısı', 'Görev Çıktısı', 'gts.gts1000.01'),
    aboutTask('gts1000a', 'Günlük Görev Listesi', 'Günlük Görev Listesi Raporu', 'gts.gts1000.01'),
    aboutTask('gts2000a', 'Görüşme Notları Listesi', 'Görüşme Notları Listesi Raporu', 'gts.gts2000.01'),
  ],
  remove: { method: 'gts_gorev_sil', entity: 'Görev Tanımı' },
});
