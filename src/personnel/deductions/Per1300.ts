/*
 * Describes the one-off extra payments and deductions of employees as a list and as the form which
 * that list opens by the code 'Per1301'. The form's starting values and rules fill fields, its
 * checks guard saving, and `onlyItsItem` goes over the body that is sent. When a slip is removed
 * or has been saved, the helpers for timesheets are handed the slip, because a timesheet may
 * depend on it.
 */
import { colors } from '@/core/colors';
import { defineForm } from '@/framework/form/define';
import { isPlanned } from '@/framework/form/vouchers';
import { outside } from '@/framework/io';
import { defineList } from '@/framework/list/define';
import { copy, five, form, remove, rowDesign, view } from '@/framework/list/entries';
import { branches } from '@/framework/list/options';
import { hasPerson, kindFollows, numberFollows } from '@/framework/records/person';
import { design } from '@/framework/rows/design';
import { hasItem, ITEM_FIELDS, itemLooks, onlyItsItem, PAID } from '../items';
import { tellTimesheets, timesheetsOf } from '../timesheets';
import { retitle } from '../titles';

const { TEXTDARK: DARK, PERSONELGREEN: GREEN, PERSONELPURPLE: PURPLE } = colors;

/** What somebody gets, or gives up, once. */
export const Per1300 = defineList({
  code: 'Per1300',
  title: 'Ek Ödeme-Kesinti Fişleri',
  method: 'per_ekodemekesinti_fisleri_listele',
  rights: five('per.per1300'),
  // The server wants to be told whose slips are asked for; nobody's name stands for everybody.
  base: c => (c.opening.part.filters?.length ? {} : { filters: [['_key_per_personel', '=', '']] }),
  options: [branches('_key_sis_sube', { none: true })],
  search: ['yil'],
  row: {
    name: 'personeladisoyadi',
    picture: () => undefined,
    types: { tarih: 'date' },
    design: design(
      [
        `personelsicilno ${DARK} 14 bold left 2`,
        `aciklama ${GREEN} 14 left 2`,
        `"Toplam:"+tutar ${PURPLE} 14 left 2 para`,
      ],
      [
        `personeladisoyadi ${colors.PERSONELORANGE} 14 left 2`,
        `turuack ${colors.PERSONELBLUE} 14 left 2`,
        `"Birim:"+birim ${colors.PERSONELRED} 14 left 2`,
      ],
      [`tarih ${GREEN} 14 left 2`, `islemaciklamasi ${DARK} 14 left 2`, `netbrutack ${DARK} 14 left 2`],
    ),
  },
  record: form('Per1301', 'Ödeme-Kesinti-Yardım Fişi'),
  // A copy is offered to whoever may change.
  menu: [remove, { ...copy, right: 'change' }, view, rowDesign],
  remove: {
    method: 'per_ekodemekesinti_fisleri_sil',
    entity: 'Ödeme-Kesinti-Yardım Fişi',
    // One row is wrapped in an array, as a slip to be removed has a single state, while a change
    // in `after` has two.
    holds: row => timesheetsOf([row], outside.call),
  },
}).functional;

/**
 * The form for one slip. `PAID` is used twice here, as the group in `whole` and in `after` to
 * decide whether timesheets matter, so a name added to it takes effect in both places.
 */
export const Per1301 = defineForm({
  code: 'Per1301',
  lead: ['_key_per_personel', ...ITEM_FIELDS, 'tutar'],
  title: 'Ödeme-Kesinti-Yardım Fişi',
  template: ['per1301', 'SHS'],
  api: 'per_ekodemekesinti_fisleri',
  pages: retitle('per_ekodemekesinti', {
    'Ödeme kesinti': 'Ek Kazanç',
    'Sosyal Yardım': 'Türü',
    'Sosyal yardım': 'Sosyal Yardım',
  }),
  // Last month's bonus is paid once more with the next wage, not with the one that it was paid with.
  first: f => ({ _key_sis_sube: 0, ...(f.copy && !isPlanned(f) && { tarih: f.my.day }) }),
  look: itemLooks,
  whole: [PAID],
  rules: [numberFollows, kindFollows(...ITEM_FIELDS)],
  checks: [hasPerson, hasItem, 'must'],
  send: onlyItsItem,
  async after(_, f, io) {
    // A copy counts as a new slip even if its mode is 'Modify', so it never stops at the next
    // check.
    const isChange = f.mode === 'Modify' && !f.copy;
    // `PAID` is one string of names separated by spaces, but `typed` takes them singly.
    if (isChange && !f.typed('_key_per_personel', 'tarih', ...PAID.split(' '))) return;
    // A change hands over two states, so that a new employee or date doesn't hide the former one.
    tellTimesheets(isChange ? [f.record, f.v] : [f.v], io);
  },
});
