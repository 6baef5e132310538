import { colors } from '@/core/colors';
import { MONTHS } from '@/core/days';
import { keyOf, keyText, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { type Call, resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/define';
import type { Values } from '@/framework/form/types';
import { isPlanned } from '@/framework/form/vouchers';
import { outside } from '@/framework/io';
import { defineList } from '@/framework/list/define';
import { copy, five, form, remove, rowDesign, view } from '@/framework/list/entries';
import { branches } from '@/framework/list/options';
import { hasPerson, kindFollows, numberFollows } from '@/framework/records/person';
import { design } from '@/framework/rows/design';
import { hasItem, ITEM_FIELDS, itemLooks, onlyItsItem, PAID } from '../items';
import { retitle } from '../titles';

const { TEXTDARK: DARK, PERSONELGREEN: GREEN, PERSONELPURPLE: PURPLE } = colors;

/**
 * A timesheet takes these slips over when it is made: what is entered, changed or deleted after that has to be put right in it,
 * too. Names the ones that were made.
 */
async function timesheetsOf(slips: Values[], call: Call): Promise<string> {
  const made = await Promise.all(
    slips.map(async ({ _key_per_personel, tarih }) => {
      const key = keyText(keyOf(_key_per_personel));
      const options = { silent: true, ms: 5000 };
      const rows = resultOf<Values[]>(await call('per_personel_puantaj_listele', { key }, options));
      const [year, month] = String(tarih).split('-');
      const sheet = rows?.find(
        row => sameKey(row._key_per_personel, key) && row.duzenlemetarihi?.startsWith(`${year}-${month}`),
      );
      return sheet && `${sheet.personeladisoyadi}, ${translate._(MONTHS[Number(month) - 1]!)} ${year}`;
    }),
  );
  const names = [...new Set(made.filter(Boolean))];
  return names.length ? [translate._('Puantajı yapılmış, orada da düzeltin:'), ...names].join('\n') : '';
}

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
    holds: row => timesheetsOf([row], outside.call),
  },
}).functional;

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
    const isChange = f.mode === 'Modify' && !f.copy;
    if (isChange && !f.typed('_key_per_personel', 'tarih', ...PAID.split(' '))) return;
    // The slip is stored: nobody waits for this, least of all without a network.
    void timesheetsOf(isChange ? [f.record, f.v] : [f.v], io.call).then(
      text => text && io.ask('Uyarı!', text, ['Tamam'], 'Warning'),
    );
  },
});
