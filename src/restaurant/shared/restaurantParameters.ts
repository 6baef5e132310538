import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { formatNumber, parseNumber, toBigOrZero } from '@/core/numbers';
import { parameter } from '@/core/parameters';
import { translate } from '@/core/translate';
import { portionFactor } from './amounts';

const parameterText = (name: string): string => String(parameter(`rst.${name}`) ?? '');
const restaurantText = (name: string) => parameterText(`restoran.${name}`);
const isRestaurantOption = (name: string) => isYes(restaurantText(name));
const sizeParameter = (name: string, otherwise: number) =>
  Number(parameterText(`mobil.${name}`)) || otherwise;

/** How this company runs its restaurant; read once when a screen of it opens from the menu. */
export const readParameters = () => ({
  /** Several waiters share the device, each with a code. Untouched for so many seconds, it asks for a code again. */
  asksForWaiterCode:
    isRestaurantOption('garsondegistirmeaktif') &&
    !restaurantText('garsondegistirmeistisnakullanicilar')
      .split(',')
      .some(name => name.trim() === data.user_name),
  waiterTimeoutSeconds: Number(restaurantText('garsondegistirmesure')) || 0,
  isWaiterFixed: isRestaurantOption('garsondegistirmeaktif'),

  asksForInfoFirst: isRestaurantOption('yenimasaacilisindamasabilgidialogugoster'),
  showsInfoDetails: isRestaurantOption('masabilgidetaylarigoster'),
  accountNameField: restaurantText('masabilgisicarisecimsekli'),
  unpayableNameField: restaurantText('masabilgisiodenmezsecimsekli'),
  prefersGuestCard: restaurantText('masabilgisiotelkartituru') === 'poskart',

  needsReasonForTable: isRestaurantOption('masaiptalnedeni'),
  needsReasonForLine: isRestaurantOption('satiriptalnedeni'),
  deletesWholeLines: isRestaurantOption('direksatirisil'),

  hasCourses: isRestaurantOption('resturanmarsuygula'),
  hasKitchenNotes: isRestaurantOption('cesnigoster'),
  opensNotesAtOnce: isRestaurantOption('menusecimdesiparisnotugoster'),
  hasTiming: isRestaurantOption('zamanlamagoster'),
  portions: isRestaurantOption('porsiyongoster')
    ? ['05', '10', '15', '20']
        .map(name => {
          const factor = toBigOrZero(parseNumber(restaurantText(`${name}porsiyon`))).toFixed();
          return { factor, label: restaurantText(`${name}porsiyonlabel`) || `${formatNumber(factor)} P` };
        })
        // Nothing of a dish is free.
        .filter(({ factor }) => factor !== '0')
    : [],

  hasPriceChoice: isRestaurantOption('fiyatcombosu'),
  hidesFreeDishes: isRestaurantOption('sifirfiyatlilarigosterme'),
  needsGuestCount: isRestaurantOption('kisisayisizorunluluk'),
  tablePrice: restaurantText('masafiyattipi'),
  counterPrice: restaurantText('selfservisfiyattipi'),
  usesHallPriceAtCounter: isRestaurantOption('selfservistesalonfiyatikullan'),
  hasCampaigns: isRestaurantOption('kampanyaaktif'),

  paysAtOnceAtCounter: isRestaurantOption('selfservistedirektahsilat'),
  givesAccountDiscount: isRestaurantOption('cariindirimiuygula'),
  takesTips: isRestaurantOption('bahsisgirilebilsin'),
  takesCash: isRestaurantOption('tahsilatekraninakitbutonu'),
  invoicing: {
    table: restaurantText('resturanfaturalamasekli'),
    delivery: restaurantText('paketservisfaturalamasekli'),
    counter: restaurantText('selfservisfaturalamasekli'),
  },

  /** Which of the day's rates holds: `kur1` to `kur4`. */
  rateField: `kur${(Number(parameterText('doviz.restoran')) || 0) + 1}`,
  searchMode: parameterText('mobil.selfurunara'),
  dishHeight: sizeParameter('urunkutusuyukseklik', 56),
  dishFontSize: sizeParameter('urunkutusufontboyu', 15),
  headingHeight: sizeParameter('menukutusuyukseklik', 52),
  headingFontSize: sizeParameter('menukutusufontboyu', 15),
});
export type RestaurantParameters = ReturnType<typeof readParameters>;

/** How large a dish was ordered, as this company calls it; nothing for a usual one. */
export function portionName(porsiyon: unknown, { portions }: RestaurantParameters): string {
  const factor = portionFactor(porsiyon);
  if (factor.eq(1)) return '';
  const known = portions.find(one => toBigOrZero(one.factor).eq(factor));
  return known?.label ?? `${formatNumber(factor.toFixed())} ${translate._('Porsiyon')}`;
}
