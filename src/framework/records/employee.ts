import { hasKey, keyOf, keyText } from '@/core/keys';
import type { Right } from '@/core/rights';
import type { FieldRule, Form, SaveBlocker, Values } from '@/framework/form/types';
import { createHeading } from '@/framework/list/createHeading';
import { screenAction } from '@/framework/list/standardActions';
import type { ListContext, RequestPart, Row } from '@/framework/list/types';

/** Returns key, registration number and name of an employee, as other screens expect them. */
export const employeeFields = ({ _key, sicilno, adisoyadi }: Row): Row => ({ _key, sicilno, adisoyadi });

/** Returns the employee that a row is about: the row itself, or the one that it names. */
const employeeOfRow = (row: Row): Row => ({
  _key: hasKey(row._key_per_personel) ? row._key_per_personel : row._key,
  sicilno: row.personelsicilno ?? row.sicilno,
  adisoyadi: row.personeladisoyadi ?? row.adisoyadi,
});

/** Returns the menu entry that opens another list for the row's employee. */
export const employeeRecordsAction = (screen: string, text: string, key: string, right: Right) =>
  screenAction(screen, text, row => ({ parameters: { dataScreen: employeeOfRow(row) } }), { key, right });

/** Returns the employee that a list was opened for; undefined if it was opened for all. */
export function employeeOfList({ screenParams }: Pick<ListContext, 'screenParams'>): Row | undefined {
  const person = screenParams.parameters?.dataScreen;
  return hasKey(person?._key) ? person : undefined;
}

/**
 * Returns the part of a list's definition that shows only the rows of the employee for whom the list was opened, with
 * his name above. If it was opened for nobody, all rows are listed. `field`: the rows' field with the employee's key.
 */
export const limitToEmployee = (field = '_key_per_personel') => ({
  baseRequest: (list: ListContext): RequestPart => {
    const person = employeeOfList(list);
    return person ? { filters: [[field, '=', person._key]] } : {};
  },
  headers: [createHeading<any>(list => [employeeOfList(list)?.adisoyadi, employeeOfList(list)?.sicilno])],
});

/** Part of a list's form definition: a new record gets the employee that the list was opened for. */
export const newRecordOfEmployee = {
  parameters: (row: Row | undefined, list: ListContext) => {
    const person = row ? undefined : employeeOfList(list);
    // A list opened from a field knows only the employee's key; the form fetches the rest.
    return person ? { _key_per_personel: person.sicilno ? employeeFields(person) : person._key } : {};
  },
};

/** Sets the registration number to that of the chosen employee. */
export const copyRegistrationNumberRule: FieldRule = {
  on: '_key_per_personel',
  alsoRunsFor: 'form',
  run: (_, __, { value, row = value }) => ({ set: { sicilno: row?.sicilno ?? null } }),
};

/**
 * Returns a rule: when a card is chosen in one of these fields, sets the record's `netbrut` to the card's, 'B' for
 * gross or 'N' for net, without a question. What the user has chosen there himself stays.
 */
export const copyGrossOrNetRule = (...cardFields: string[]): FieldRule => ({
  on: cardFields,
  run(form, _, { value, row = value }) {
    const [kind] = /^[BN]/.exec(row?.netbrut) ?? [];
    return kind && !form.lastSetByUser('netbrut') ? { set: { netbrut: kind } } : undefined;
  },
});

/** Refuses to save a form without an employee. */
export const requireEmployee = (form: Form): SaveBlocker =>
  hasKey(keyOf(form.values._key_per_personel))
    ? undefined
    : { text: 'Personel bilgisi belirtilmelidir.', field: '_key_per_personel' };

/**
 * Returns the body to send. If a record is being changed, its employee is sent with name and number, which some calls
 * need.
 */
export function withEmployeeName(body: Values, form: Form): Values {
  const person = form.values._key_per_personel;
  const changes = form.mode === 'Modify' && !form.isCopy && keyText(person?._key);
  return changes ? { ...body, _key_per_personel: employeeFields(person) } : body;
}
