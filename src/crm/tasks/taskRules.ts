import { data } from '@/core/data';
import { addDays, type Day, dateOf, dayOf, formatTimeWithSeconds } from '@/core/days';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import type { Task, TaskRow, TaskTypeStep } from '@/core/records/crm';
import type { FormValues } from '@/framework/form/types';
import type { Condition, RequestPart } from '@/framework/list/types';

/** Who the user is, and what he may do with tasks of others. */
export interface TaskRights {
  user: Key;
  department: Key;
  mayChangeOtherDepartments: boolean;
  mayChangeOtherUsers: boolean;
}

/** Returns the rights of the logged-in user. `department` is undefined if he belongs to none. */
export const taskRights = (hasRight: (right: string) => boolean): TaskRights => ({
  user: data.kullaniciKey ?? 0,
  department: data.ontanimli__key_sis_departman,
  mayChangeOtherDepartments: hasRight('gts.gts1000.08'),
  mayChangeOtherUsers: hasRight('gts.gts1000.09'),
});

/** Returns the keys in a text: ['12', '7'] for "12,7". */
export const splitKeys = (text: unknown): string[] =>
  String(text ?? '')
    .split(',')
    .filter(Boolean);

/** What a task's row says about whose task it is. */
type TaskOwners = Pick<TaskRow, '_key_sis_departman' | 'ilgilikullanicikeys'>;

/** Whether others are responsible for the task, and not the user, who may not change their tasks. */
const isForbiddenTask = (task: TaskOwners, rights: TaskRights): boolean => {
  const related = splitKeys(task.ilgilikullanicikeys);
  return !rights.mayChangeOtherUsers && related.length > 0 && !related.includes(keyText(rights.user));
};

/**
 * Returns why the user can't change a task, as a text to show; undefined if he can. Without the right to tasks of other
 * users: others are responsible for it. With that right, but not the one to other departments: it belongs to another
 * department. Tasks that name nobody can be changed by all.
 */
export function changeRefusal(task: TaskOwners, rights: TaskRights): string | undefined {
  const isOfOtherDepartment =
    hasKey(task._key_sis_departman) &&
    hasKey(rights.department) &&
    !sameKey(task._key_sis_departman, rights.department);
  if (!rights.mayChangeOtherDepartments && rights.mayChangeOtherUsers && isOfOtherDepartment)
    return 'Diğer departmanlara ait görevleri değiştiremezsiniz';
  if (isForbiddenTask(task, rights)) return 'Diğer kullanıcılara ait görevleri değiştiremezsiniz';
}

/**
 * Returns how much of the task's menu the user gets. 'design': only the design of rows, because the task isn't of his
 * department (none counts as another). 'copy': copying, files and photos, because others are responsible. 'all':
 * everything.
 */
export function menuExtent(task: TaskOwners, rights: TaskRights): 'design' | 'copy' | 'all' {
  if (
    !rights.mayChangeOtherDepartments &&
    hasKey(rights.department) &&
    !sameKey(task._key_sis_departman, rights.department)
  )
    return 'design';
  return isForbiddenTask(task, rights) ? 'copy' : 'all';
}

/** A step of a task's type. */
export type TaskStep = Pick<TaskTypeStep, '_key' | 'kodu' | 'aciklama' | 'sonrakisurecler'> &
  Partial<TaskTypeStep>;

/** Returns the steps with these codes, such as "B,C", in that order. Codes without a step are left out. */
const findSteps = (codes: string, steps: readonly TaskStep[]): TaskStep[] =>
  codes.split(',').flatMap(code => steps.filter(step => step.kodu === code.trim()));

/**
 * Returns the steps to which a task can go from its present one, `stepKey`. If that names none that exists, these are
 * all steps.
 */
export function possibleNextSteps(steps: readonly TaskStep[], stepKey: Key): readonly TaskStep[] {
  const next = steps.find(step => sameKey(step._key, stepKey))?.sonrakisurecler;
  const found = next ? findSteps(next, steps) : [];
  return found.length ? found : steps;
}

/**
 * Returns the steps that the form offers: the present one, and those that may follow it. All steps if it doesn't name
 * any. Without `currentStep` the first step counts as the present one.
 */
export function selectableSteps(steps: readonly TaskStep[], currentStep = steps[0]): readonly TaskStep[] {
  if (!currentStep?.sonrakisurecler) return steps;
  return [
    currentStep,
    ...findSteps(currentStep.sonrakisurecler, steps).filter(step => !sameKey(step._key, currentStep._key)),
  ];
}

/** Returns the Sunday on which the week ends; the day itself if it is a Sunday. */
export const endOfWeek = (day: Day): Day => addDays(day, (7 - (dateOf(day)?.getDay() ?? 0)) % 7);

/** A ready-made filter of the task list. */
interface QuickFilter {
  key: string;
  text: string;
  /** Whether only the user's own tasks are shown. */
  isOnlyOwn: boolean;
  conditions: Condition[];
}
/**
 * Returns the ready-made filters that the user can choose, such as "Benim İşlerim (Bugün)" for his own tasks planned
 * for today. `day`: today.
 */
export const quickFilters = (day: Day): QuickFilter[] => {
  const planned: Condition = ['planlamadurumu', '=', 'E'];
  const until = (last: Day): Condition => ['planlamatarihi1', '<=', last];
  const late: Condition = ['gecikmegun', '>', 0];
  return [
    { key: 'benimislerim', text: 'Benim İşlerim', isOnlyOwn: true, conditions: [] },
    {
      key: 'benimislerimbugun',
      text: 'Benim İşlerim (Bugün)',
      isOnlyOwn: true,
      conditions: [planned, until(day), ['planlamatarihi2', '>=', day]],
    },
    {
      key: 'benimislerimbugungeciken',
      text: 'Benim İşlerim (Bugün + Geciken)',
      isOnlyOwn: true,
      conditions: [planned, until(day)],
    },
    {
      key: 'benimislerimhafta',
      text: 'Benim İşlerim (Bu Hafta)',
      isOnlyOwn: true,
      conditions: [planned, until(endOfWeek(day))],
    },
    {
      key: 'benimislerimgecikenler',
      text: 'Benim İşlerim (Geciken)',
      isOnlyOwn: true,
      conditions: [planned, late],
    },
    { key: 'tumacilisler', text: 'Tüm Acil İşler', isOnlyOwn: false, conditions: [['oncelik', '=', 4]] },
    { key: 'tumyuksekisler', text: 'Tüm Yüksek İşler', isOnlyOwn: false, conditions: [['oncelik', '=', 3]] },
    { key: 'tumgecikenisler', text: 'Tüm Geciken İşler', isOnlyOwn: false, conditions: [planned, late] },
    {
      key: 'tumplanlanmayanisler',
      text: 'Tüm Planlanmayan İşler',
      isOnlyOwn: false,
      conditions: [['planlamadurumu', '=', 'H']],
    },
  ];
};

/**
 * Returns the conditions of the ready-made filter with this key, for the list's request; {} if there is none, which
 * lists all tasks. `day`: today.
 */
export function quickFilterRequest(key: unknown, day: Day): RequestPart {
  const filter = quickFilters(day).find(one => one.key === key);
  if (!filter) return {};
  const params = filter.isOnlyOwn && { params: { _kullanicikey: data.kullaniciKey } };
  return { filters: filter.conditions, ...params };
}

/** When a task is planned for. */
type Plan = Pick<Task, 'planlamatarihi1' | 'planlamasaati1' | 'planlamatarihi2' | 'planlamasaati2'>;
/**
 * Returns the plan of a new task: one hour from the next full one. At 22:40 that is from 23:00 to 00:00 of the next
 * day.
 */
export function planForNextHour(now: Date): Plan {
  const [from, to] = [1, 2].map(
    hours => new Date(now.getFullYear(), now.getMonth(), now.getDate(), now.getHours() + hours),
  ) as [Date, Date];
  return {
    planlamatarihi1: dayOf(from),
    planlamasaati1: formatTimeWithSeconds(from),
    planlamatarihi2: dayOf(to),
    planlamasaati2: formatTimeWithSeconds(to),
  };
}

/**
 * Returns the day on which a task ends that begins on `day`: the same or, if its end has an earlier time than its
 * beginning, the next one.
 */
export const endDayOfTask = (
  day: Day | null,
  { planlamasaati1: from, planlamasaati2: to }: Pick<FormValues<Task>, 'planlamasaati1' | 'planlamasaati2'>,
) => (day && from && to && to < from ? addDays(day, 1) : day);

/**
 * Returns the hours from one time to another as text, such as "1.5", or "-0.5" if the second is earlier. Undefined if a
 * day or time is missing.
 */
export function hoursBetween(day1: unknown, time1: unknown, day2: unknown, time2: unknown) {
  const [from, to] = [`${day1}T${time1}`, `${day2}T${time2}`].map(text => Date.parse(text));
  return Number.isNaN(from! + to!) ? undefined : String((to! - from!) / 3_600_000);
}
