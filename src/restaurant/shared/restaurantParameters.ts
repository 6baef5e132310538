import { isOwnUserName } from '@/core/data';
import { isYes } from '@/core/flags';
import { formatNumber, parseNumber, toBigOrZero } from '@/core/numbers';
import { parameter } from '@/core/parameters';
import { translate } from '@/core/translate';
import { portionFactor } from './amounts';

/** Returns a parameter of the restaurant as text, "" if it isn't set. */
const parameterText = (name: string): string => String(parameter(`rst.${name}`) ?? '');
/** The same for those whose names begin with `restoran.`. */
const restaurantText = (name: string) => parameterText(`restoran.${name}`);
/** Returns whether such a parameter is switched on. */
const isRestaurantOption = (name: string) => isYes(restaurantText(name));
/** Returns a size in pixels that the company has set, or the given one. */
const sizeParameter = (name: string, otherwise: number) =>
  Number(parameterText(`mobil.${name}`)) || otherwise;

/** Returns how this company runs its restaurant. */
export const readParameters = () => ({
  /** Several waiters share the device, and each types his code. */
  asksForWaiterCode:
    isRestaurantOption('garsondegistirmeaktif') &&
    !restaurantText('garsondegistirmeistisnakullanicilar').split(',').some(isOwnUserName),
  /** After so many seconds without a touch the board asks for a waiter's code again; 0: never. */
  waiterTimeoutSeconds: Number(restaurantText('garsondegistirmesure')) || 0,
  /** The waiter of an order can't be changed. */
  isWaiterFixed: isRestaurantOption('garsondegistirmeaktif'),

  /** Before an order is taken, the waiter enters whom it is charged to. */
  asksForInfoFirst: isRestaurantOption('yenimasaacilisindamasabilgidialogugoster'),
  showsInfoDetails: isRestaurantOption('masabilgidetaylarigoster'),
  /** Field of an account that is shown as its name. */
  accountNameField: restaurantText('masabilgisicarisecimsekli'),
  /** Field that is shown as the name of an account whose orders nobody pays for. */
  unpayableNameField: restaurantText('masabilgisiodenmezsecimsekli'),
  /** A table is usually charged to a hotel guest's card, not to an account. */
  prefersGuestCard: restaurantText('masabilgisiotelkartituru') === 'poskart',

  needsReasonForTable: isRestaurantOption('masaiptalnedeni'),
  needsReasonForLine: isRestaurantOption('satiriptalnedeni'),
  /** Lines are deleted whole, without a quantity or a reason. */
  deletesWholeLines: isRestaurantOption('direksatirisil'),

  /** The kitchen is called for one course after the other. */
  hasCourses: isRestaurantOption('resturanmarsuygula'),
  hasKitchenNotes: isRestaurantOption('cesnigoster'),
  /** Notes to the kitchen open after each dish that has any. */
  opensNotesAtOnce: isRestaurantOption('menusecimdesiparisnotugoster'),
  /** The waiter can say whether a dish comes before or after the others. */
  hasTiming: isRestaurantOption('zamanlamagoster'),
  /** Sizes of portions that can be ordered. */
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
  /** Price for tables: "fiyat1" to "fiyat10", "yok" or "" for none. */
  tablePrice: restaurantText('masafiyattipi'),
  /** Price for sales over the counter, in the same form. */
  counterPrice: restaurantText('selfservisfiyattipi'),
  /** A hall's own price also holds for sales over its counter. */
  usesHallPriceAtCounter: isRestaurantOption('selfservistesalonfiyatikullan'),
  hasCampaigns: isRestaurantOption('kampanyaaktif'),

  /** At the counter the first tap on a payment method pays all. */
  paysAtOnceAtCounter: isRestaurantOption('selfservistedirektahsilat'),
  /** An account's own discount is given when its bill is paid. */
  givesAccountDiscount: isRestaurantOption('cariindirimiuygula'),
  takesTips: isRestaurantOption('bahsisgirilebilsin'),
  takesCash: isRestaurantOption('tahsilatekraninakitbutonu'),
  /** Whether a bill is invoiced. B or O: in one line for food, drinks and covers, D: each dish, -: not at all. */
  invoicing: {
    table: restaurantText('resturanfaturalamasekli'),
    delivery: restaurantText('paketservisfaturalamasekli'),
    counter: restaurantText('selfservisfaturalamasekli'),
  },

  /** Which of the day's exchange rates holds: `kur1` to `kur4`. */
  rateField: `kur${(Number(parameterText('doviz.restoran')) || 0) + 1}`,
  /** The search that is open from the start: "urunara" by name, "barkod" by barcode, "-" for none. */
  searchMode: parameterText('mobil.selfurunara'),
  dishHeight: sizeParameter('urunkutusuyukseklik', 56),
  dishFontSize: sizeParameter('urunkutusufontboyu', 15),
  headingHeight: sizeParameter('menukutusuyukseklik', 52),
  headingFontSize: sizeParameter('menukutusufontboyu', 15),
});
export type RestaurantParameters = ReturnType<typeof readParameters>;

/**
 * Returns what this company calls a portion of this size: "Yarım" for "0.5", or "0,7 Porsiyon" if it has no name for
 * it. "" for a usual portion, and if no size is given.
 */
export function portionName(porsiyon: unknown, { portions }: RestaurantParameters): string {
  const factor = portionFactor(porsiyon);
  if (factor.eq(1)) return '';
  const known = portions.find(one => toBigOrZero(one.factor).eq(factor));
  return known?.label ?? `${formatNumber(factor.toFixed())} ${translate._('Porsiyon')}`;
}
