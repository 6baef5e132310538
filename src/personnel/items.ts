import { hasKey, keyOf } from '@/core/keys';
import type { Form, Looks, Stop, Values } from '@/framework/form/types';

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

export const itemLooks = (f: Form): Looks =>
  f.v.turu in ITEMS
    ? Object.fromEntries(ITEM_FIELDS.map(name => [name, { show: name === ITEMS[f.v.turu], must: true }]))
    : {};

export const hasItem = (f: Form): Stop => {
  const field = ITEMS[f.v.turu] ?? '';
  return hasKey(keyOf(f.v[field])) ? undefined : { text: 'Ek kazanç-kesinti-yardım girilmelidir.', field };
};

/** An item of the kind that was chosen before doesn't stay beside the new one. */
export const onlyItsItem = (body: Values, f: Form): Values => ({
  ...body,
  ...Object.fromEntries(ITEM_FIELDS.filter(name => name !== ITEMS[f.v.turu]).map(name => [name, 0])),
});
