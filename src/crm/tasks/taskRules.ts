import { data } from '@/core/data';
import { addDays, type Day, dateOf, dayOf, formatTimeWithSeconds } from '@/core/days';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import type { Task, TaskRow, TaskTypeStep } from '@/core/records/crm';
import type { FormValues } from '@/framework/form/types';
import type { Condition, RequestPart } from '@/framework/list/types';

/** What somebody may do with tasks that aren't their own. */
export interface TaskRights {
  user: Key;
  department: Key;
  mayChangeOtherDepartments: boolean;
  mayChangeOtherUsers: boolean;
}

export const taskRights = (hasRight: (right: string) => boolean): TaskRights => ({
  user: data.kullaniciKey ?? 0,
  department: data.ontanimli__key_sis_departman,
  mayChangeOtherDepartments: hasRight('gts.gts1000.08'),
  mayChangeOtherUsers: hasRight('gts.gts1000.09'),
});

export const splitKeys = (text: unknown): string[] =>
  String(text ?? '')
    .split(',')
    .filter(Boolean);

/** What a task's row says about whose task it is. */
type TaskOwners = Pick<TaskRow, '_key_sis_departman' | 'ilgilikullanicikeys'>;

const isForbiddenTask = (task: TaskOwners, rights: TaskRights): boolean => {
  const related = splitKeys(task.ilgilikullanicikeys);
  return !rights.mayChangeOtherUsers && related.length > 0 && !related.includes(keyText(rights.user));
};

/** Why a task isn't opened to be changed; nothing when it is. */
export function changeRefusal(task: TaskOwners, rights: TaskRights): string | undefined {
  const isOfOtherDepartment =
    hasKey(task._key_sis_departman) &&
    hasKey(rights.department) &&
    !sameKey(task._key_sis_departman, rights.department);
  if (!rights.mayChangeOtherDepartments && rights.mayChangeOtherUsers && isOfOtherDepartment)
    return 'Diğer departmanlara ait görevleri değiştiremezsiniz';
  if (isForbiddenTask(task, rights)) return 'Diğer kullanıcılara ait görevleri değiştiremezsiniz';
}

/** How much of a task's menu somebody gets. Here a task without a department is another department's. */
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

const findSteps = (codes: string, steps: readonly TaskStep[]): TaskStep[] =>
  codes.split(',').flatMap(code => steps.filter(step => step.kodu === code.trim()));

/** Where a task may go from its present step; anywhere when the step names none that exists. */
export function possibleNextSteps(steps: readonly TaskStep[], stepKey: Key): readonly TaskStep[] {
  const next = steps.find(step => sameKey(step._key, stepKey))?.sonrakisurecler;
  const found = next ? findSteps(next, steps) : [];
  return found.length ? found : steps;
}

/** What a form offers: the step that the task is in, and those behind it. */
export function selectableSteps(steps: readonly TaskStep[], currentStep = steps[0]): readonly TaskStep[] {
  if (!currentStep?.sonrakisurecler) return steps;
  return [
    currentStep,
    ...findSteps(currentStep.sonrakisurecler, steps).filter(step => !sameKey(step._key, currentStep._key)),
  ];
}

/** The Sunday that ends the week. */
export const endOfWeek = (day: Day): Day => addDays(day, (7 - (dateOf(day)?.getDay() ?? 0)) % 7);

export const quickFilters = (
  day: Day,
): [key: string, text: string, mine: boolean, conditions: Condition[]][] => {
  const planned: Condition = ['planlamadurumu', '=', 'E'];
  const until = (last: Day): Condition => ['planlamatarihi1', '<=', last];
  const late: Condition = ['gecikmegun', '>', 0];
  return [
    ['benimislerim', 'Benim İşlerim', true, []],
    [
      'benimislerimbugun',
      'Benim İşlerim (Bugün)',
      true,
      [planned, until(day), ['planlamatarihi2', '>=', day]],
    ],
    ['benimislerimbugungeciken', 'Benim İşlerim (Bugün + Geciken)', true, [planned, until(day)]],
    ['benimislerimhafta', 'Benim İşlerim (Bu Hafta)', true, [planned, until(endOfWeek(day))]],
    ['benimislerimgecikenler', 'Benim İşlerim (Geciken)', true, [planned, late]],
    ['tumacilisler', 'Tüm Acil İşler', false, [['oncelik', '=', 4]]],
    ['tumyuksekisler', 'Tüm Yüksek İşler', false, [['oncelik', '=', 3]]],
    ['tumgecikenisler', 'Tüm Geciken İşler', false, [planned, late]],
    ['tumplanlanmayanisler', 'Tüm Planlanmayan İşler', false, [['planlamadurumu', '=', 'H']]],
  ];
};

export function quickFilterRequest(key: unknown, day: Day): RequestPart {
  const [, , mine, filters] = quickFilters(day).find(([name]) => name === key) ?? [];
  return filters ? { filters, ...(mine && { params: { _kullanicikey: data.kullaniciKey } }) } : {};
}

/** When a new task is planned for, until somebody says otherwise: one hour, from the next full one. */
export function planForNextHour(now: Date) {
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

/** The day on which a task ends that was moved to another one: the next where it goes on past midnight. */
export const endDayOfTask = (
  day: Day | null,
  { planlamasaati1: from, planlamasaati2: to }: Pick<FormValues<Task>, 'planlamasaati1' | 'planlamasaati2'>,
) => (day && from && to && to < from ? addDays(day, 1) : day);

/** Hours between two moments, as the planned duration has them: also less than none. */
export function hoursBetween(day1: unknown, time1: unknown, day2: unknown, time2: unknown) {
  const [from, to] = [`${day1}T${time1}`, `${day2}T${time2}`].map(text => Date.parse(text));
  return Number.isNaN(from! + to!) ? undefined : String((to! - from!) / 3_600_000);
}
