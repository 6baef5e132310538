import { hasKey, keyOf, keyText } from '@/core/keys';
import type { FieldRule, Form, SaveBlocker, Values } from '@/framework/form/types';
import { createHeading } from '@/framework/list/createHeading';
import { screenAction } from '@/framework/list/standardActions';
import type { ListContext, RequestPart, Right, Row } from '@/framework/list/types';

/** What other screens are told of an employee. */
export const employeeFields = ({ _key, sicilno, adisoyadi }: Row): Row => ({ _key, sicilno, adisoyadi });

/** Whose row it is: the employee's own, that of one of his records, or one that sums them up under his key. */
const employeeOfRow = (row: Row): Row => ({
  _key: hasKey(row._key_per_personel) ? row._key_per_personel : row._key,
  sicilno: row.personelsicilno ?? row.sicilno,
  adisoyadi: row.personeladisoyadi ?? row.adisoyadi,
});

/** Opens a list of one employee's records. */
export const employeeRecordsAction = (screen: string, text: string, key: string, right: Right) =>
  screenAction(screen, text, row => ({ parameters: { dataScreen: employeeOfRow(row) } }), { key, right });

/** The employee that a list was opened for; none when it was opened from the menu. */
export function employeeOfList({ screenParams }: Pick<ListContext, 'screenParams'>): Row | undefined {
  const person = screenParams.parameters?.dataScreen;
  return hasKey(person?._key) ? person : undefined;
}

/** A list that shows nobody else's rows when it was opened for one employee, and says whose they are. */
export const limitToEmployee = (field = '_key_per_personel') => ({
  baseRequest: (list: ListContext): RequestPart => {
    const person = employeeOfList(list);
    return person ? { filters: [[field, '=', person._key]] } : {};
  },
  headers: [createHeading(list => [employeeOfList(list)?.adisoyadi, employeeOfList(list)?.sicilno])],
});

/** A new record in such a list is that employee's. */
export const newRecordOfEmployee = {
  parameters: (row: Row | undefined, list: ListContext) => {
    const person = row ? undefined : employeeOfList(list);
    // Who opens a list from a field hands over no more than the key: the form looks up the rest.
    return person ? { _key_per_personel: person.sicilno ? employeeFields(person) : person._key } : {};
  },
};

/** The registration number follows the employee. */
export const copyRegistrationNumber: FieldRule = {
  on: '_key_per_personel',
  alsoRunsFor: 'form',
  run: (_, __, { value, row = value }) => ({ set: { sicilno: row?.sicilno ?? null } }),
};

/** What is paid or kept back is gross or net as its card says, in letters or words, unless somebody has chosen that himself. */
export const copyGrossOrNet = (...cardFields: string[]): FieldRule => ({
  on: cardFields,
  run(form, _, { value, row = value }) {
    const [kind] = /^[BN]/.exec(row?.netbrut) ?? [];
    return kind && !form.lastSetByUser('netbrut') ? { set: { netbrut: kind } } : undefined;
  },
});

export const requireEmployee = (form: Form): SaveBlocker =>
  hasKey(keyOf(form.values._key_per_personel))
    ? undefined
    : { text: 'Personel bilgisi belirtilmelidir.', field: '_key_per_personel' };

/** Some calls want the employee of a changed record by name as well. */
export function withEmployeeName(body: Values, form: Form): Values {
  const person = form.values._key_per_personel;
  const changes = form.mode === 'Modify' && !form.isCopy && keyText(person?._key);
  return changes ? { ...body, _key_per_personel: employeeFields(person) } : body;
}
