import { hasKey, keyOf } from '@/core/keys';
import type { ExtraPaySlip } from '@/core/records/personnel';
import type { FieldStates, Form, SaveBlocker, Values } from '@/framework/form/types';

/** What slips and monthly items have in common: their kind (`turu`), and the item of that kind. */
type PaidItem = Pick<ExtraPaySlip, 'turu' | ItemField>;
type ItemField = '_key_per_odemekesinti' | '_key_per_kesinti' | '_key_per_sosyalyardim';

/** The field that names what is paid or deducted, by kind: extra earning, deduction, social benefit. */
const FIELDS_BY_KIND: Record<string, ItemField> = {
  E: '_key_per_odemekesinti',
  K: '_key_per_kesinti',
  Y: '_key_per_sosyalyardim',
};
export const ITEM_FIELDS = Object.values(FIELDS_BY_KIND);

/** Fields that only make sense together: 2.000 gross for a month aren't 2.000 net for a day. */
export const PAY_FIELDS = ['turu', ...ITEM_FIELDS, 'tutar', 'netbrut', 'birim'].join(' ');

/** For a row design: the name of the item. Only one of the three fields has one. */
export const ITEM_NAMES_ON_CARD = ITEM_FIELDS.map(name => `${name}.aciklama`).join('+');

/** Returns the field that names the item, by the chosen kind. Undefined if no kind is chosen. */
const itemField = ({ values: { turu } }: Form<PaidItem>): ItemField | undefined =>
  turu ? FIELDS_BY_KIND[turu] : undefined;

/**
 * Returns the states of the three fields that name what is paid or deducted: only the one of the chosen kind is shown,
 * and it is required. {} while no kind is chosen, so all stay as they are.
 */
export const itemFieldStates = (form: Form<PaidItem>): FieldStates<PaidItem> => {
  const chosen = itemField(form);
  return chosen
    ? Object.fromEntries(ITEM_FIELDS.map(name => [name, { shown: name === chosen, required: true }]))
    : {};
};

/**
 * Returns what stops the save if no item of the chosen kind (extra earning, deduction or social benefit) was entered,
 * or no kind was chosen: a text that the form shows, with the field. Undefined if there is one.
 */
export const requireItem = (form: Form<PaidItem>): SaveBlocker => {
  const field = itemField(form);
  return field && hasKey(keyOf(form.values[field]))
    ? undefined
    : { text: 'Ek kazanç-kesinti-yardım girilmelidir.', field: field ?? '' };
};

/** Returns the body to send without items of other kinds, which the user has chosen before. */
export const removeOtherItems = (body: Values, form: Form<PaidItem>): Values => ({
  ...body,
  ...Object.fromEntries(ITEM_FIELDS.filter(name => name !== itemField(form)).map(name => [name, 0])),
});
