import { hasKey, keyOf } from '@/core/keys';
import type { ExtraPaySlip } from '@/core/records/personnel';
import type { FieldStates, Form, SaveBlocker, Values } from '@/framework/form/types';

/** What is paid or kept back names an item of its kind (`turu`): extra earning, deduction, social aid. */
/** What slips and monthly items have in common. */
type PaidItem = Pick<ExtraPaySlip, 'turu' | ItemField>;
type ItemField = '_key_per_odemekesinti' | '_key_per_kesinti' | '_key_per_sosyalyardim';

const FIELDS_BY_KIND: Record<string, ItemField> = {
  E: '_key_per_odemekesinti',
  K: '_key_per_kesinti',
  Y: '_key_per_sosyalyardim',
};
export const ITEM_FIELDS = Object.values(FIELDS_BY_KIND);

/** What is paid is one: 2.000 gross a month aren't 2.000 net a day. */
export const PAY_FIELDS = ['turu', ...ITEM_FIELDS, 'tutar', 'netbrut', 'birim'].join(' ');

/** For a card's cell: the one item that is there. */
export const ITEM_NAMES_ON_CARD = ITEM_FIELDS.map(name => `${name}.aciklama`).join('+');

/** Returns the field of the chosen item's kind; undefined while no kind is chosen. */
const itemField = ({ values: { turu } }: Form<PaidItem>): ItemField | undefined =>
  turu ? FIELDS_BY_KIND[turu] : undefined;

export const itemFieldStates = (form: Form<PaidItem>): FieldStates<PaidItem> => {
  const chosen = itemField(form);
  return chosen
    ? Object.fromEntries(ITEM_FIELDS.map(name => [name, { shown: name === chosen, required: true }]))
    : {};
};

export const requireItem = (form: Form<PaidItem>): SaveBlocker => {
  const field = itemField(form);
  return field && hasKey(keyOf(form.values[field]))
    ? undefined
    : { text: 'Ek kazanç-kesinti-yardım girilmelidir.', field: field ?? '' };
};

/** An item of the kind that was chosen before doesn't stay beside the new one. */
export const removeOtherItems = (body: Values, form: Form<PaidItem>): Values => ({
  ...body,
  ...Object.fromEntries(ITEM_FIELDS.filter(name => name !== itemField(form)).map(name => [name, 0])),
});
