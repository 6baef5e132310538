import { hasKey, keyOf } from '@/core/keys';
import type { FieldStates, Form, SaveBlocker, Values } from '@/framework/form/types';

/** What is paid or kept back names an item of its kind (`turu`): extra earning, deduction, social aid. */
const ITEMS: Record<string, string> = {
  E: '_key_per_odemekesinti',
  K: '_key_per_kesinti',
  Y: '_key_per_sosyalyardim',
};
export const ITEM_FIELDS = Object.values(ITEMS);

/** What is paid is one: 2.000 gross a month aren't 2.000 net a day. */
export const PAID = ['turu', ...ITEM_FIELDS, 'tutar', 'netbrut', 'birim'].join(' ');

/** For a card's cell: the one item that is there. */
export const ITEM_NAMES = ITEM_FIELDS.map(name => `${name}.aciklama`).join('+');

export const itemLooks = (form: Form): FieldStates =>
  form.values.turu in ITEMS
    ? Object.fromEntries(
        ITEM_FIELDS.map(name => [name, { shown: name === ITEMS[form.values.turu], required: true }]),
      )
    : {};

export const hasItem = (form: Form): SaveBlocker => {
  const field = ITEMS[form.values.turu] ?? '';
  return hasKey(keyOf(form.values[field]))
    ? undefined
    : { text: 'Ek kazanç-kesinti-yardım girilmelidir.', field };
};

/** An item of the kind that was chosen before doesn't stay beside the new one. */
export const onlyItsItem = (body: Values, form: Form): Values => ({
  ...body,
  ...Object.fromEntries(ITEM_FIELDS.filter(name => name !== ITEMS[form.values.turu]).map(name => [name, 0])),
});
