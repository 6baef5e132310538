/*
 * Defines the list of reservations and what can be started from it. The kind chosen in the
 * Gösterim option decides the title, the state filter, the date that a typed day is matched
 * against and whether check-out is in the menu, because each of these asks shownKind anew. That
 * option starts on the kind the list was opened as, which kindChoices also moves to the front.
 * Copying and adding both hand the beginning state on as selectedMenuItem.
 */
import { addDays, today } from '@/core/days';
import { outside } from '@/framework/io';
import { defineList } from '@/framework/list/define';
import { add, copy, files, five, form, remove, rowDesign, to, view } from '@/framework/list/entries';
import type { Action, Choice, Ctx, Row } from '@/framework/list/types';
import { design } from '@/framework/rows/design';
import { typedDay } from '@/ui/fields/times';
import { entriesOf } from './entries';
import { tellUnbooked } from './leaving';
import { movesOf, openAccount } from './moves';
import { reports } from './reports';
import { roomChange, roomChangeOf } from './roomChange';
import { askBeginning, beginnings, kinds, openedAs, shownKind } from './states';

/** The kind that the list was opened as changes places with the first one. */
function kindChoices(c: Ctx): Choice[] {
  const choices = kinds.map(({ title, text = title }): Choice => [title, text]);
  const own = kinds.indexOf(openedAs(c));
  // Swaps instead of sorting: opened as the third kind, [a, b, c] becomes [c, b, a]. Opened as the
  // first one, nothing changes.
  [choices[0], choices[own]] = [choices[own]!, choices[0]!];
  return choices;
}

/** A copy can begin in another state than its source is in. */
const copyAs: Action = {
  ...copy,
  async run(row, c) {
    const selectedMenuItem = await askBeginning('Kopyala');
    // Without an answer nothing is opened.
    if (selectedMenuItem) c.open('copy', row, { selectedMenuItem });
  },
};

const checkOut = to<Row>('Ote1000Cout', 'Check Out Yap', row => ({ mod: 'Modify', data: row }), {
  key: 'konaklama_cout',
  right: 'ote.ote1000.02',
});

const folio = to<Row>(
  'Ote1010',
  'Folyo Hareketleri',
  ({ _key, rezno }) => ({ parameters: { dataScreen: { _key, rezno } } }),
  { key: 'folyohareketler', right: 'ote.ote1200.00' },
);

const NO_GUESTS = 'Misafirleri değiştirme yetkiniz yok: Kayıp Bulundu Listesi (ote.ote3100.00)';

/** Who comes, who is here, who has left: one list, told apart by state. */
export const Ote1000 = defineList<Row>({
  code: 'Ote1000',
  title: (c: Ctx) => shownKind(c).title,
  method: 'ote_rezervasyonkarti_listele',
  rights: five('ote.ote1000'),
  async load() {
    // Not awaited, so loading the list doesn't wait for it.
    void tellUnbooked(outside);
  },
  options: [
    {
      key: 'gosterim',
      title: 'Gösterim',
      choices: kindChoices,
      // Must be a title, because titles are the keys that kindChoices gives its choices.
      start: (c: Ctx) => openedAs(c).title,
      part: (_, c) => ({ filters: [shownKind(c).only] }),
    },
  ],
  search: ['misafiradsoyadlari', 'rezno', 'reztarihi'],
  // Who arrives today, or leaves? When that was booked nobody asks.
  standsFor(text, c) {
    // Digits alone are never taken for a day: 512 stays free for the rule in meant, which looks
    // for room 512.
    const day = /\D/.test(text) && typedDay(text, today());
    if (!day) return undefined;
    const [, , states] = shownKind(c).only;
    // One of these letters among the states is enough for the arrival date; K alone gives the
    // departure date. The range below stops before the next day, so a time within the day still
    // matches.
    const field = /[BRİN]/.test(String(states)) ? 'gelistarihi' : 'ayrilistarihi';
    return [
      [field, '>=', day],
      [field, '<', addDays(day, 1)],
    ];
  },
  // At a reception a number is first of all a room.
  meant: text => (/^\d{1,5}$/.test(text) ? ['odano', '=', text] : undefined),
  row: {
    name: 'rezno',
    words: { konaklamatipi: { N: 'Normal' } },
    design: design(
      [
        'rezno+"-"+voucherno #FF6D00 14 left 2',
        'konaklamatipi #FF6D00 14 center 1',
        'odano+"-"+odaturu #00994C 14 bold right 2',
      ],
      ['misafirsoyadiadi black 14 left 3', 'uyrukadikisa black 12 right 1'],
      [
        'gelistarihi+"/"+ayrilistarihi #1E8CCC 14 left 3',
        '"("+geceleme+")" sayi black 14 center 1',
        'kisicocukbebek black 14 bold right 2',
      ],
    ),
  },
  record: row =>
    form('Ote1001', row ? 'Rezervasyon Bilgileri' : 'Rezervasyon Kartı', {
      // A new card has no row, so the state is undefined here.
      parameters: (_, c) => ({
        selectedMenuItem: row?.durum,
        pageName: shownKind(c).title,
      }),
      approve: 'ote.ote3100.00',
      // Who may not see what guests have left behind may not change the guests either.
      locks: [(_, may) => !may.approve && [NO_GUESTS, 'lines']],
    }),
  // Whether check-out is offered depends on the kind shown, not on the state of the row itself.
  menu: (row, c) => [
    remove,
    copyAs,
    view,
    ...(shownKind(c).state === 'K' ? [checkOut] : []),
    ...roomChangeOf(row),
    ...movesOf(c),
    ...entriesOf(c),
    folio,
    files('ote1000'),
    { ...rowDesign, text: 'Liste Tasarımcısı' },
  ],
  reports,
  add: beginnings.map(([selectedMenuItem, text, icon]) =>
    add(selectedMenuItem, text, { selectedMenuItem }, { icon }),
  ),
  bar: (_, c) => roomChange(c),
  remove: { method: 'ote_rezervasyonkarti_sil', entity: 'Rezervasyon', holds: openAccount },
});
