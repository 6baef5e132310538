import { ensureUserList } from '@/core/backgroundData';
import { data } from '@/core/data';
import { today } from '@/core/days';
import { isYes } from '@/core/flags';
import { infoPanel, showWhileSending } from '@/core/infoPanel';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import type { SalespersonRow } from '@/core/records/accounts';
import type { Task, TaskRow, TaskTypeSteps } from '@/core/records/crm';
import type { DepartmentRow } from '@/core/records/system';
import type { Right } from '@/core/rights';
import { fetchResult } from '@/crm/requests';
import { defineList } from '@/framework/list/defineList';
import { pushScreen, viewOnlyForm } from '@/framework/list/openRecord';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import {
  copyAction,
  designAction,
  filesAction,
  photosAction,
  removeAction,
  reportAction,
  screenAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import {
  type Choice,
  type ListAction,
  type ListContext,
  NO_RESTRICTION,
  type RecordForm,
} from '@/framework/list/types';
import { recordForms } from '@/framework/records/recordForms';
import { lockWhen } from '@/framework/records/recordLocks';
import { rowDesign } from '@/framework/rows/rowDesign';
import { askUser } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import {
  changeRefusal,
  menuExtent,
  possibleNextSteps,
  quickFilterRequest,
  quickFilters,
  splitKeys,
  taskRights,
} from './taskRules';

/** What the entries of a task's menu offer. [] if the user has no right to read it. */
interface TaskListData {
  types: TaskTypeSteps[];
  departments: DepartmentRow[];
  salespeople: SalespersonRow[];
}
type TaskListContext = ListContext<TaskListData>;

const ALL_ROWS = { filters: '', sorts: '', params: '' };

const isLimitedToDepartment = (list: TaskListContext) =>
  !list.hasRight('gts.gts1000.06') && hasKey(data.ontanimli__key_sis_departman);

/** Changes one field of a task on the server, shows the outcome and reads the rows again. */
const sendField = (
  row: TaskRow,
  list: TaskListContext,
  field: string,
  value: unknown,
  method = 'gts_gorev_guncelle',
) => list.sendRowChange(row, method, { kart: { _key: row._key, [field]: value } });

/**
 * Returns a menu entry that lets the user choose a new value for one field of a task, and sends it at once, see
 * `sendField`. Sends nothing if `choices` returns undefined. `valueToSend` converts the key of the choice.
 */
const chooseValueAction = (
  key: string,
  text: string,
  field: string,
  choices: (list: TaskListContext) => Choice[] | undefined,
  valueToSend = (one: unknown): unknown => one,
): ListAction<TaskRow, TaskListData> => ({
  key,
  text,
  right: 'change',
  async run(row, list) {
    const entries = choices(list)?.map(([one, label]) => ({ key: String(one), text: label, one }));
    const entry = entries && (await pickMenuEntry(text, entries));
    if (entry) await sendField(row, list, field, valueToSend(entry.one));
  },
});

const choicesOf = (rows: (DepartmentRow | SalespersonRow)[]): Choice[] =>
  rows.map(row => [row._key, row.aciklama]);

/**
 * Returns key and name of the active users to whom a task can be passed on: those who share a group with the logged-in
 * user, or all if he is in none. He is among them. Undefined, after telling him, if he may not read the users.
 */
function colleagueChoices(): Choice[] | undefined {
  const userGroups = splitKeys(data.kullaniciDict?.secimgrupyetkikodu);
  return ensureUserList()
    ?.filter(
      one =>
        !userGroups.length || splitKeys(one.secimgrupyetkikodu).some(group => userGroups.includes(group)),
    )
    .map(one => [one._key, [one.gercekadi, one.kullaniciadi].filter(Boolean).join('-')]);
}

/** Returns the names of all users by their keys. */
const userNames = (): Record<string, string> =>
  Object.fromEntries(
    data.kullaniciList.map(user => [keyText(user._key), user.gercekadi || user.kullaniciadi]),
  );

/**
 * Opens the form for a new meeting note about a task, and doesn't wait for it. Task and account are filled in and can't
 * be changed.
 */
const openNewNote = (row: TaskRow, list: TaskListContext, moreParameters = {}): void =>
  pushScreen(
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
        ...moreParameters,
      },
    },
    list,
  );

/**
 * Waits for the task as the server has it now, because a colleague may have changed it since the list was read.
 * Undefined after a failure: then the user is told that nothing was changed.
 */
async function waitForTask(reading: Promise<Task | undefined>): Promise<Task | undefined> {
  const now = await showWhileSending(reading);
  if (!now) infoPanel.updatePanel('Görevin son durumu okunamadı, hiçbir şey değiştirilmedi.', 'Error');
  return now;
}
const fetchTask = (row: TaskRow) => fetchResult<Task>('gts_gorev_getir', { key: row._key });

/**
 * Lets the user choose the task's next step and sends it. Changes nothing if a colleague has moved the task on
 * meanwhile: then the user is told, and the rows are read again. Opens a new note afterwards if the step wants one.
 */
const changeStepAction: ListAction<TaskRow, TaskListData> = {
  key: 'surec_degistir',
  text: 'Süreç Değiştir',
  right: 'change',
  rowState: 'listed',
  async run(row, list) {
    const type = list.loadedData.types.find(one => sameKey(one._key, row._key_gts_gorev_tipi));
    if (!type) return infoPanel.updatePanel('Görev tipinin süreçleri alınamadı.', 'Warning');
    const steps = possibleNextSteps(type.__surecler, row._key_gts_gorev_surec);
    const entries = steps.map(step => ({ key: keyText(step._key), text: step.aciklama, step }));
    const reading = fetchTask(row);
    const entry = await pickMenuEntry('Süreci Değiştir', entries);
    const now = entry && (await waitForTask(reading));
    if (!now) return;
    if (!sameKey(keyOf(now._key_gts_gorev_surec), row._key_gts_gorev_surec)) {
      list.reload();
      return infoPanel.updatePanel(
        'Görevin süreci bu arada değişmiş. Listeye bakıp yeniden deneyin.',
        'Warning',
      );
    }
    const moving = sendField(row, list, '_key_gts_gorev_surec', entry.key, 'gts_toplu_gorev_guncelle');
    // Not if the user has cancelled the waiting: he may be busy with another task by now.
    if (isYes(entry.step.notgir) && (await waitWithProgress(changeStepAction.text, moving)))
      openNewNote(row, list, { seciliGorev: row });
  },
};

/** Makes the user one of those who follow the task, after asking him. */
const followAction: ListAction<TaskRow, TaskListData> = {
  key: 'takip_et',
  text: 'Takip Et',
  right: 'change',
  rowState: 'listed',
  async run(row, list) {
    const reading = fetchTask(row);
    const text = `<<${row.gorevno}>> nolu görevi Takip Etmek istiyor musunuz?`;
    if ((await askUser({ type: 'Warning', title: 'Uyarı!', text, choices: ['Evet', 'Hayır'] })) !== 'Evet')
      return;
    const task = await waitForTask(reading);
    if (!task) return;
    const now = splitKeys(task.takipcikullanicikeys);
    const me = keyText(data.kullaniciKey);
    await sendField(row, list, 'takipcikullanicikeys', now.includes(me) ? now : [...now, me]);
  },
};

const stepsAction = screenAction<TaskRow>('Gts1030', 'Süreç Detayları', row => ({ task: row._key }), {
  key: 'surec_detaylari',
  right: 'gts.gts1030.03',
});

/** The menu of a task that the user may change. */
const fullMenu: ListAction<TaskRow, TaskListData>[] = [
  removeAction,
  copyAction,
  viewAction,
  changeStepAction,
  chooseValueAction('onceliklendir', 'Önceliklendir', 'oncelik', () => [
    ['1', 'Düşük'],
    ['2', 'Normal'],
    ['3', 'Yüksek'],
    ['4', 'Acil'],
  ]),
  chooseValueAction(
    'kullaniciya_yonlendir',
    'Kullanıcıya Yönlendir',
    'ilgilikullanicikeys',
    colleagueChoices,
    one => [one],
  ),
  chooseValueAction(
    'departmana_yonlendir',
    'Departmana Yönlendir',
    '_key_sis_departman',
    list => choicesOf(list.loadedData.departments),
    one => keyText(one),
  ),
  followAction,
  stepsAction,
  {
    key: 'gorusmenotu',
    text: 'Görüşme Notu Ekle',
    right: 'gts.gts2000.02',
    screen: 'Gts2001',
    run: (row, list) => openNewNote(row, list),
  },
  filesAction('gts_gorev'),
  photosAction('gts_gorev', 'Resim Ekle'),
  chooseValueAction(
    'satiselemani',
    'Satış Elemanı Ata',
    '_key_scf_satiselemani',
    list => choicesOf(list.loadedData.salespeople),
    one => keyText(one),
  ),
  designAction,
];

/**
 * Returns a menu entry that opens the page of a report, filled in for the task and its account; the user runs it there.
 * `text` stands in the menu, `title` above the page. Users without the `right` to the report don't see the entry.
 */
const taskReportAction = (code: string, text: string, title: string, right: Right): ListAction<TaskRow> => ({
  ...reportAction<TaskRow>(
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

/** The task's form. Closed and cancelled tasks open read-only, except for users with a right of their own. */
const taskRecordForm: RecordForm<TaskRow> = {
  ...recordForms.task,
  changeApprovedRight: 'gts.gts1000.05',
  locks: [
    lockWhen<TaskRow>(
      (row, may) => ['K', 'İ'].includes(row.durum) && !may.canChangeApproved,
      'Kapatılan veya iptal edilen görevler değiştirilemez!',
    ),
  ],
};

/** Tasks: what is to be done, by whom and until when. Users see those of their department, or all. */
export const TaskList = defineList<TaskRow, TaskListData>({
  code: 'Gts1000',
  title: 'Görev Listesi',
  method: 'gts_gorev_listele',
  rights: standardRights('gts.gts1000'),
  searchFields: ['gecikmedurumu', 'oncelik_txt'],
  async load() {
    // Only some menu entries need them, so a user without the right to them isn't told.
    const quietly = { silent: true };
    const [types, departments, salesPeople] = await Promise.all([
      fetchResult<{ __data?: TaskListData['types'] }>('gts_gorev_tipi_sureci_getir', {}, quietly),
      fetchResult<DepartmentRow[]>('sis_departman_listele', ALL_ROWS, quietly),
      fetchResult<SalespersonRow[]>('scf_satiselemani_listele', ALL_ROWS, quietly),
    ]);
    return { types: types?.__data ?? [], departments: departments ?? [], salespeople: salesPeople ?? [] };
  },
  options: [
    {
      key: 'durum',
      title: 'Durum',
      choices: [
        ['A', 'Açık'],
        ['K', 'Kapalı'],
        ['İ', 'İptal'],
        [NO_RESTRICTION, 'Hepsi'],
      ],
      initialValue: 'A',
    },
    {
      key: 'hizlifiltreler',
      title: 'Hızlı Filtre',
      choices: () => [
        [NO_RESTRICTION, '...'],
        ...quickFilters(today()).map(({ key, text }): Choice => [key, text]),
      ],
      requestPart: key => quickFilterRequest(key, today()),
    },
    {
      // A user who may see only his own department has it in every request.
      key: '_key_sis_departman',
      title: 'Departman',
      limitsAccess: true,
      isLocked: isLimitedToDepartment,
      choices: (list: TaskListContext) => [
        ...(isLimitedToDepartment(list) ? [] : [[NO_RESTRICTION, '...'] as Choice]),
        ...list.loadedData.departments.map((row): Choice => [keyText(row._key), row.kodu]),
      ],
      initialValue: (list: TaskListContext) =>
        isLimitedToDepartment(list) ? keyText(data.ontanimli__key_sis_departman) : undefined,
      requestPart: key => (key === NO_RESTRICTION ? {} : { filters: [['_key_sis_departman', '=', key]] }),
    },
  ],
  row: {
    nameField: 'gorevno',
    valueTexts: { ilgilikullanicikeys: userNames, takipcikullanicikeys: userNames },
    design: rowDesign(
      ['gorevno #FF6D00 12 left 3', 'yok', 'planlamatarihi1+"-"+planlamasaati1 #00994C 14 right 5'],
      ['durum_txt black 14 left 3', 'yok', 'planlamatarihi2+"-"+planlamasaati2 red 14 right 5'],
      ['cariunvan black 14 bold left 5', 'ilgilikullanicikeys #1E8CCC 14 right 3'],
      ['gorevsureciack black 11 left 3', '"Konu:"+aciklama black 11 left 5'],
      ['"Gecikme:"+gecikmegun black 14 left 3 sayi', '"Not:"+note black 11 left 5'],
    ),
  },
  record: (row, list) =>
    row && changeRefusal(row, taskRights(list.hasRight)) ? viewOnlyForm(taskRecordForm) : taskRecordForm,
  tapAction: {
    key: 'duzenle',
    text: 'Düzenle',
    right: 'change',
    run(row, list) {
      const reason = changeRefusal(row, taskRights(list.hasRight));
      if (reason) infoPanel.updatePanel(reason, 'Warning');
      else list.openRecord('Modify', row);
    },
  },
  rowMenu(row, list) {
    const reached = menuExtent(row, taskRights(list.hasRight));
    if (reached === 'design') return [designAction];
    if (reached === 'copy')
      return [
        copyAction,
        filesAction('gts_gorev'),
        { ...photosAction('gts_gorev', 'Resim Ekle'), right: 'change' },
        designAction,
      ];
    return fullMenu;
  },
  reports: [
    taskReportAction('gts1000b', 'Görev Çıktısı', 'Görev Çıktısı', 'gts.gts1000.01'),
    taskReportAction('gts1000a', 'Günlük Görev Listesi', 'Günlük Görev Listesi Raporu', 'gts.gts1000.01'),
    taskReportAction(
      'gts2000a',
      'Görüşme Notları Listesi',
      'Görüşme Notları Listesi Raporu',
      'gts.gts2000.01',
    ),
  ],
  remove: { method: 'gts_gorev_sil', entityName: 'Görev Tanımı' },
});
