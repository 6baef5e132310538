import { data } from '@/core/data';
import { currentTime, formatTime } from '@/core/days';
import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import type { Task, TaskDocument, TaskNote, TaskType } from '@/core/records/crm';
import { resultOf } from '@/core/webservice';
import { emptyContactOfOtherAccount } from '@/crm/otherAccount';
import type { AppServices } from '@/framework/appServices';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { clearWhenChanged, keyOfSameName, type OptionEntry } from '@/framework/form/optionEntries';
import { choicesOf, valueName } from '@/framework/form/template';
import type { FieldRule, Form, LinesTab, NewValues, Values } from '@/framework/form/types';
import { presetSalesperson, statesFor } from '@/framework/form/vouchers';
import { rowDesign } from '@/framework/rows/rowDesign';
import { documentFieldState, initialDocuments, KINDS_FROM_SERVER, viewDocument } from './linkedDocuments';
import {
  endDayOfTask,
  hoursBetween,
  planForNextHour,
  selectableSteps,
  splitKeys,
  type TaskStep,
} from './taskRules';

const [TYPE_FIELD, STEP_FIELD] = ['_key_gts_gorev_tipi', '_key_gts_gorev_surec'] as const;
const PLAN_FIELDS = 'planlamatarihi1 planlamatarihi2 planlamasaati1 planlamasaati2 tahminisuresaat';

/** A task in its form, where users are rows of the user list and not a text with their keys. */
type TaskInForm = Omit<Task, 'ilgilikullanicikeys' | 'takipcikullanicikeys'> & {
  ilgilikullanicikeys: Values[];
  takipcikullanicikeys: Values[];
};

/** Returns the step with this key among those of the chosen type. `key` can be a linked record. */
const findStep = (form: Form<TaskInForm>, key: unknown): TaskStep | undefined =>
  form.values.$steps?.find((one: TaskStep) => keyText(one._key) === keyText(keyOf(key)));

const optionsOf = (steps?: TaskStep[]) => steps?.map((step): OptionEntry => [step._key, step.aciklama]);

/**
 * Returns the users and the department who are responsible for a step, as values of the form. Without a department that
 * is 0. {} without a step.
 */
const responsibleForStep = (step: TaskStep | undefined): NewValues<TaskInForm> =>
  step
    ? {
        ilgilikullanicikeys: [step.ilgilikullanicikeys ?? []].flat(),
        _key_sis_departman: step._key_sis_departman ?? 0,
      }
    : {};

/**
 * Returns values by which the form asks for a meeting note before it is saved, and for the note's categories, if the
 * step wants that.
 */
const noteRequirement = (step: TaskStep | undefined): NewValues<TaskInForm> =>
  step && isYes(step.notgir)
    ? { $note: 'asked', ...(isYes(step.zorunlukategorisecimi) && { $category: true }) }
    : {};

/** Fetches a type of task with its steps. Undefined also if none is chosen. */
const fetchTaskType = (app: AppServices, type: unknown): Promise<TaskType | undefined> =>
  hasKey(keyOf(type))
    ? app.callServer<TaskType>('gts_gorev_tipi_getir', { key: keyText(keyOf(type)) }).then(resultOf)
    : Promise.resolve(undefined);

/** Returns the users who follow all tasks of a type: whoever has added the type, and those whom it names. */
function defaultFollowers(type: TaskType): Values[] {
  const keys = [type._user, ...[type.defaulttakipcikullanicikeys ?? []].flat()].map(one =>
    keyText(keyOf(one)),
  );
  return data.kullaniciList.filter(one => keys.includes(keyText(one._key)));
}

/**
 * Returns the rows of the users whose keys are in a text such as "12,7". A user who isn't in the list gets a row with
 * only his key. Any other value is returned as it is.
 */
const usersByKeys = (keysText: unknown): unknown =>
  typeof keysText === 'string'
    ? splitKeys(keysText).map(
        key => data.kullaniciList.find(one => keyText(one._key) === key) ?? { _key: key },
      )
    : keysText;

/** Closes the form, after telling the user, if he has no right to see the types of tasks: every task needs one. */
const closeWithoutTypeRight: FieldRule<TaskInForm> = {
  on: 'open',
  async run(form, app) {
    if (form.hasRight('gts.gts1900.01')) return;
    await app.askUser('Yetki Hatası', 'Yetki ya da yetkileriniz yok, Görev Tipleri Görüntüleme', ['Tamam']);
    return { closeForm: true };
  },
};

/** Rules for the type of task and its step, which decides who is responsible and whether a note is needed. */
const typeAndStepRules: FieldRule<TaskInForm>[] = [
  {
    on: 'open',
    async run(form, app) {
      if (form.mode === 'New') return;
      const type = await fetchTaskType(app, form.values._key_gts_gorev_tipi);
      return type
        ? { set: { $steps: type.m_surecler ?? [], $from: keyOf(form.record._key_gts_gorev_surec) } }
        : undefined;
    },
  },
  {
    on: '_key_gts_gorev_tipi',
    alsoRunsFor: 'form',
    async run(form, app, { value }) {
      if (!hasKey(keyOf(value)))
        return {
          set: {
            $steps: [],
            $from: undefined,
            _key_gts_gorev_surec: '',
            ilgilikullanicikeys: [],
            _key_sis_departman: null,
          },
        };
      const type = await fetchTaskType(app, value);
      const steps: TaskStep[] = type?.m_surecler ?? [];
      const [first] = steps;
      if (!type || !first) {
        if (!type) app.showMessage('Görev tipi okunamadı. Tipi yeniden seçin.');
        // The type is emptied, too: otherwise it would be stored with a step of the one before.
        return { set: { ...(!type && { [TYPE_FIELD]: null }), [STEP_FIELD]: '', $steps: [] } };
      }
      // If the user has picked a step meanwhile, he was still offered those of the type before.
      const isPicked = form.lastSetByUser(TYPE_FIELD, STEP_FIELD) === STEP_FIELD;
      const key = isPicked
        ? keyOfSameName(form.values[STEP_FIELD], optionsOf(form.values.$steps), optionsOf(steps), first._key)
        : first._key;
      const step = steps.find(one => sameKey(one._key, key)) ?? first;
      const valuesOfType = {
        planlamadurumu: type.planlamadurumu,
        takipcikullanicikeys: defaultFollowers(type),
        ...responsibleForStep(step),
        ...noteRequirement(step),
      };
      // Values that the user has set since stay. People whom he has picked also stay if the new type names nobody.
      const isKept = (name: string, value: unknown) =>
        form.lastSetByUser(TYPE_FIELD, name) === name ||
        (form.lastSetByUser(name) && Array.isArray(value) && !value.length);
      return {
        // The step and department of another type can't stay.
        overridesUser: true,
        set: {
          $steps: steps,
          $from: first._key,
          [STEP_FIELD]: step._key,
          ...Object.fromEntries(Object.entries(valuesOfType).filter(one => !isKept(...one))),
        },
      };
    },
  },
  {
    on: '_key_gts_gorev_surec',
    run(form, _, { value }) {
      const step = findStep(form, value);
      const { ilgilikullanicikeys: users, ...department } = responsibleForStep(step);
      return {
        set: {
          ...department,
          ...(users?.length && { ilgilikullanicikeys: users }),
          ...noteRequirement(step),
        },
      };
    },
  },
  // One note is enough, also if the save has to be tried again.
  { on: 'm_notlar', run: () => ({ set: { $note: undefined } }) },
];

/** Rules for the planned time: its end follows its beginning, and the duration is computed from both. */
const planRules: FieldRule<TaskInForm>[] = [
  {
    on: 'planlamasaati1',
    run: (form, _, { value }) => ({
      set: {
        planlamasaati2: value,
        // A new task that begins late in the evening would otherwise end the next day.
        ...(form.mode === 'New' &&
          !form.lastSetByUser('planlamatarihi2') && { planlamatarihi2: form.values.planlamatarihi1 }),
      },
    }),
  },
  {
    on: 'planlamatarihi1',
    run: ({ values }, _, { value }) => ({ set: { planlamatarihi2: endDayOfTask(value, values) } }),
  },
  {
    on: ['planlamatarihi1', 'planlamasaati1', 'planlamatarihi2', 'planlamasaati2'],
    alsoRunsFor: 'form',
    run({ values }) {
      const hours = hoursBetween(
        values.planlamatarihi1,
        values.planlamasaati1,
        values.planlamatarihi2,
        values.planlamasaati2,
      );
      return hours === undefined ? undefined : { set: { tahminisuresaat: hours } };
    },
  },
];

/**
 * Returns the condition for the contact persons to choose from: those of the account in the form or, if none is chosen,
 * all.
 */
function contactFilter(form: Form<TaskInForm>): [string, string, string][] {
  const account = keyOf(form.values._key_scf_carikart);
  return [
    ['kayitturu', '=', 'R'],
    ...(hasKey(account)
      ? [['yetkili_cari_key_list', 'IN', keyText(account)] as [string, string, string]]
      : []),
  ];
}

/** Notes and documents that are stored can only be changed and removed with the rights of the list of notes. */
const storedLineRights: Pick<LinesTab, 'isLocked' | 'findRemovalProblem'> = {
  isLocked: (line, form) => hasKey(line._key) && !form.hasRight('gts.gts2000.03'),
  findRemovalProblem: (_, line, form) =>
    hasKey(line._key) && !form.hasRight('gts.gts2000.04')
      ? 'Görüşme notlarını silme yetkiniz yok.'
      : undefined,
};

/** The form of a task, with its notes and the documents that it is about. */
export const TaskForm = defineForm<TaskInForm>({
  code: 'Gts1001',
  // The step is among them because a copy begins with the step of its source, which may be the last one.
  leadingFields: ['aciklama', STEP_FIELD],
  title: 'Görev Tanımı',
  template: ['gts1001', ''],
  api: 'gts_gorev',
  emptiedInCopy: ['gorevno', 'tamamlanmayuzdesi'],
  convertRecord: (task: Task) => ({
    ...task,
    ilgilikullanicikeys: usersByKeys(task.ilgilikullanicikeys),
    takipcikullanicikeys: usersByKeys(task.takipcikullanicikeys),
  }),
  initialValues: form => ({
    _key_scf_carikart: form.screenParams._key_scf_carikart ?? form.screenParams.carikartkodu,
    _key_shy_servisformu: form.screenParams.isServisFormuData || undefined,
    _key_sis_doviz: form.defaults.currency,
    aciklama: form.screenParams.aciklama,
    note: form.screenParams.note,
    // A copy keeps the plan of its source.
    ...(!form.isCopy && planForNextHour(currentTime())),
  }),
  fieldStates(form) {
    const isPlanned = isYes(form.values.planlamadurumu, true);
    const mayPlan = form.hasRight('gts.gts1000.18');
    const steps = selectableSteps(form.values.$steps ?? [], findStep(form, form.values.$from));
    return {
      ...statesFor('gorevno _key_gts_gorev_tipi _key_gts_gorev_surec note', { required: true }),
      ...statesFor(
        PLAN_FIELDS,
        isPlanned ? { required: true, locked: !mayPlan || undefined } : { shown: 'hiddenAndNotSent' },
      ),
      ...statesFor('planlamadurumu tamamlanmayuzdesi', { locked: !mayPlan || undefined }),
      _key_gts_gorev_tipi: { required: true, locked: (form.mode === 'Modify' && !form.isCopy) || undefined },
      _key_gts_gorev_surec: {
        required: true,
        widgetType: 'combo',
        locked: !steps.length,
        choices: steps.map(step => [step._key, step.aciklama]),
      },
      ...statesFor('ilgilikullanicikeys takipcikullanicikeys', { widgetType: 'mlookup' }),
      // Prospects can be chosen, too.
      _key_scf_carikart: { lookupParams: true, locked: form.screenParams.fromDagitim || undefined },
      _key_shy_servisformu: { locked: Boolean(form.screenParams.isServisFormuData) || undefined },
      _key_sis_rehber_karti: { lookupFilter: contactFilter(form) },
    };
  },
  mergeTogether: [PLAN_FIELDS],
  rules: [
    closeWithoutTypeRight,
    presetSalesperson(),
    emptyContactOfOtherAccount(contactFilter),
    ...typeAndStepRules,
    ...planRules,
    { on: 'press:belge_incele', run: viewDocument },
  ],
  tabs: [
    {
      linesField: 'm_notlar',
      lineForm: 'Gts1001Notlar',
      ...storedLineRights,
      removedMessage: 'Not silindi.',
      mayAdd: form => form.hasRight('gts.gts2000.02'),
      card: rowDesign(
        ['gorusmesekli #FF6D00 16 left', 'tarih+"/"+saat #666666 14 right'],
        ['note black 14 left 5'],
      ),
    },
    {
      linesField: 'm_belgeler',
      lineForm: 'Gts1001Belgeler',
      ...storedLineRights,
      initialLines: initialDocuments,
      removedMessage: 'Belge silindi.',
      mayAdd: form => form.hasRight('gts.gts2000.02'),
      card: rowDesign(
        ['belgeturu #FF6D00 16 left', '_key_belge.fisno #666666 14 right'],
        ['aciklama black 14 left 5'],
      ),
      lineActions: [{ key: 'belge_incele', text: 'İncele', worksInViewMode: true }],
    },
  ],
  saveChecks: [
    // Some steps want a meeting note: it is entered first, then the task is saved.
    async (form, app) => {
      if (form.values.$note !== 'asked') return undefined;
      return (await app.addLine('m_notlar')) ? undefined : 'Seçilen süreç için görüşme notu girilmelidir.';
    },
    'requiredFields',
  ],
});

/** Fields that a note needs, with what the user is told if they are empty. */
const REQUIRED_TEXTS: [name: keyof TaskNote, text: string][] = [
  ['note', 'Görüşme notu boş bırakılmamalıdır!'],
  ['gorusmesekli', 'Görüşme şekli boş bırakılmamalıdır!'],
];

export const TaskNoteLineForm = defineLineForm<TaskNote, TaskInForm>({
  code: 'Gts1001Notlar',
  title: 'Görüşme Notu',
  fieldStates: form => ({
    _key_sis_kullanici: { locked: true },
    _key_gts_gorusme_kategori: { shown: false },
    _key_gts_gorusme_kategorileri: { required: form.parentForm?.values.$category || undefined },
  }),
  initialValues: form => ({
    _key_sis_kullanici: form.defaults.user,
    tarih: form.defaults.today,
    saat: `${formatTime(currentTime())}:00`,
  }),
  rules: [
    {
      on: '_key_sis_seviyekodu',
      run: (_, __, { value, row }) => ({ set: { yetkikodu: (row ?? value)?.kod ?? '' } }),
    },
  ],
  saveChecks: [
    form => REQUIRED_TEXTS.find(([name]) => !String(form.values[name] ?? '').trim())?.[1],
    form =>
      form.parentForm?.values.$category && !splitKeys(form.values._key_gts_gorusme_kategorileri).length
        ? 'Görüşme kategorileri boş bırakılmamalıdır!'
        : undefined,
  ],
});

/** The form in which a document is linked to a task. */
export const TaskDocumentLineForm = defineLineForm<TaskDocument, TaskInForm>({
  code: 'Gts1001Belgeler',
  title: 'İlişkili Belge',
  adaptPages(pages) {
    for (const field of pages.flatMap(page => page.alanlar))
      if (valueName(field.fieldname) === 'belgeturu')
        field.widgetinit = JSON.stringify(
          choicesOf(field).filter(([kind]) => !KINDS_FROM_SERVER.includes(String(kind))),
        );
  },
  fieldStates: form => ({
    _key_belge: { title: 'Fiş No', ...documentFieldState(keyOf(form.values.belgeturu)) },
    aciklama: { title: 'Not' },
  }),
  rules: [clearWhenChanged('belgeturu', '_key_belge')],
});
