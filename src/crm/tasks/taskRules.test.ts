import type { TaskRow } from '@/core/records/crm';
import {
  changeRefusal,
  endDayOfTask,
  endOfWeek,
  hoursBetween,
  menuExtent,
  planForNextHour,
  possibleNextSteps,
  selectableSteps,
  type TaskRights,
  type TaskStep,
} from './taskRules';

const me: TaskRights = {
  user: '7',
  department: '1',
  mayChangeOtherDepartments: false,
  mayChangeOtherUsers: false,
};
const task = (more: Partial<TaskRow>) =>
  ({ _key_sis_departman: '0', ilgilikullanicikeys: '', ...more }) as TaskRow;

// Whether the task can be changed, and how much of its menu the user gets.
test.each<[string, Partial<TaskRow>, Partial<TaskRights>, boolean, string]>([
  ['own department, nobody named', { _key_sis_departman: '1' }, {}, true, 'all'],
  ['own department, my task', { _key_sis_departman: '1', ilgilikullanicikeys: '5,7' }, {}, true, 'all'],
  [
    "own department, somebody else's",
    { _key_sis_departman: '1', ilgilikullanicikeys: '5' },
    {},
    false,
    'copy',
  ],
  [
    'a key that only contains mine',
    { _key_sis_departman: '1', ilgilikullanicikeys: '77' },
    {},
    false,
    'copy',
  ],
  ['other department, nobody named', { _key_sis_departman: '2' }, {}, true, 'design'],
  [
    'other department, with the right to other users',
    { _key_sis_departman: '2' },
    { mayChangeOtherUsers: true },
    false,
    'design',
  ],
  ['no department', {}, {}, true, 'design'],
  ['a user without department', { _key_sis_departman: '2' }, { department: 0 }, true, 'all'],
  [
    'every right',
    { _key_sis_departman: '2', ilgilikullanicikeys: '5' },
    { mayChangeOtherUsers: true, mayChangeOtherDepartments: true },
    true,
    'all',
  ],
])('%s', (_, of, rights, changes, menu) => {
  const somebody = { ...me, ...rights };
  expect(changeRefusal(task(of), somebody) === undefined).toBe(changes);
  expect(menuExtent(task(of), somebody)).toBe(menu);
});

const step = (kodu: string, sonrakisurecler = ''): TaskStep => ({
  _key: kodu,
  kodu,
  aciklama: kodu,
  sonrakisurecler,
});
const steps = [step('A', 'C,X,B'), step('B', 'X'), step('C')];
const codes = (some: readonly TaskStep[]) => some.map(one => one.kodu).join('');

test('next steps come in the order of their codes; without a known code all steps are offered', () => {
  expect(codes(possibleNextSteps(steps, 'A'))).toBe('CB');
  expect(codes(possibleNextSteps(steps, 'B'))).toBe('ABC');
  expect(codes(possibleNextSteps(steps, 'C'))).toBe('ABC');
  expect(codes(selectableSteps(steps))).toBe('ACB');
  expect(codes(selectableSteps(steps, steps[2]))).toBe('ABC');
});

test('a week ends on Sunday, a Sunday on itself; a duration can be negative', () => {
  expect([endOfWeek('2026-12-21'), endOfWeek('2026-12-27')]).toEqual(['2026-12-27', '2026-12-27']);
  expect(hoursBetween('2026-05-01', '10:00:00', '2026-05-01', '09:30:00')).toBe('-0.5');
  expect(hoursBetween('2026-05-01', '', '2026-05-01', '09:30:00')).toBeUndefined();
});

test.each([
  ['23:00:00', '00:00:00', '2026-05-05'],
  ['09:00:00', '10:00:00', '2026-05-04'],
])('a task from %s to %s that is moved to 4 May ends on %s', (planlamasaati1, planlamasaati2, day) =>
  expect(endDayOfTask('2026-05-04', { planlamasaati1, planlamasaati2 })).toBe(day),
);

test('a task is planned for the next full hour, also when that ends on another day', () => {
  expect(planForNextHour(new Date('2026-05-01T22:40'))).toEqual({
    planlamatarihi1: '2026-05-01',
    planlamasaati1: '23:00:00',
    planlamatarihi2: '2026-05-02',
    planlamasaati2: '00:00:00',
  });
});
