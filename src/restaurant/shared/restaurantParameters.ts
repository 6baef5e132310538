import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { formatNumber, parseNumber, toBigOrZero } from '@/core/numbers';
import { parameter } from '@/core/parameters';
import { translate } from '@/core/translate';
import { portionOf } from './amounts';

const value = (name: string): string => String(parameter(`rst.${name}`) ?? '');
const text = (name: string) => value(`restoran.${name}`);
const yes = (name: string) => isYes(text(name));
const size = (name: string, otherwise: number) => Number(value(`mobil.${name}`)) || otherwise;

/** How this company runs its restaurant; read once when a screen of it opens from the menu. */
export const readParameters = () => ({
  /** Several waiters share the device, each with a code. Untouched for so many seconds, it asks for a code again. */
  waiterGate:
    yes('garsondegistirmeaktif') &&
    !text('garsondegistirmeistisnakullanicilar')
      .split(',')
      .some(name => name.trim() === data.user_name),
  waiterSeconds: Number(text('garsondegistirmesure')) || 0,
  waiterFixed: yes('garsondegistirmeaktif'),

  infoFirst: yes('yenimasaacilisindamasabilgidialogugoster'),
  infoDetails: yes('masabilgidetaylarigoster'),
  accountName: text('masabilgisicarisecimsekli'),
  unpayableName: text('masabilgisiodenmezsecimsekli'),
  cardFirst: text('masabilgisiotelkartituru') === 'poskart',

  reasonForTable: yes('masaiptalnedeni'),
  reasonForLine: yes('satiriptalnedeni'),
  deletesLines: yes('direksatirisil'),

  courses: yes('resturanmarsuygula'),
  notes: yes('cesnigoster'),
  notesAtOnce: yes('menusecimdesiparisnotugoster'),
  timing: yes('zamanlamagoster'),
  portions: yes('porsiyongoster')
    ? ['05', '10', '15', '20']
        .map(name => {
          const factor = toBigOrZero(parseNumber(text(`${name}porsiyon`))).toFixed();
          return { factor, label: text(`${name}porsiyonlabel`) || `${formatNumber(factor)} P` };
        })
        // Nothing of a dish is free.
        .filter(({ factor }) => factor !== '0')
    : [],

  priceChoice: yes('fiyatcombosu'),
  hidesFree: yes('sifirfiyatlilarigosterme'),
  guestsNeeded: yes('kisisayisizorunluluk'),
  tablePrice: text('masafiyattipi'),
  counterPrice: text('selfservisfiyattipi'),
  counterTakesHallPrice: yes('selfservistesalonfiyatikullan'),
  campaigns: yes('kampanyaaktif'),

  counterPaysAtOnce: yes('selfservistedirektahsilat'),
  accountDiscount: yes('cariindirimiuygula'),
  tips: yes('bahsisgirilebilsin'),
  cash: yes('tahsilatekraninakitbutonu'),
  billing: {
    table: text('resturanfaturalamasekli'),
    delivery: text('paketservisfaturalamasekli'),
    counter: text('selfservisfaturalamasekli'),
  },

  /** Which of the day's rates holds: `kur1` to `kur4`. */
  rate: `kur${(Number(value('doviz.restoran')) || 0) + 1}`,
  search: value('mobil.selfurunara'),
  dishHeight: size('urunkutusuyukseklik', 56),
  dishFont: size('urunkutusufontboyu', 15),
  headingHeight: size('menukutusuyukseklik', 52),
  headingFont: size('menukutusufontboyu', 15),
});
export type Parameters = ReturnType<typeof readParameters>;

/** How large a dish was ordered, as this company calls it; nothing for a usual one. */
export function portionName(porsiyon: unknown, { portions }: Parameters): string {
  const factor = portionOf(porsiyon);
  if (factor.eq(1)) return '';
  const known = portions.find(one => toBigOrZero(one.factor).eq(factor));
  return known?.label ?? `${formatNumber(factor.toFixed())} ${translate._('Porsiyon')}`;
}
