import { data } from '@/core/data';
import { hasKey, type Key, keyText } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { DepositSlip, LinkedReservation } from '@/core/records/hotel';
import type { Decimal, Linked } from '@/core/records/values';
import { fetchHotelDayOnce } from '@/framework/form/hotelDay';
import {
  CURRENCY_AND_RATE,
  isInMainCurrency,
  linkToMainCurrency,
  rateRule,
  toMainCurrency,
} from '@/framework/form/rates';
import { field, type Page, pagesWithField } from '@/framework/form/template';
import type { FieldRule, FieldStates, Form, FormDefinition, LinkedFields } from '@/framework/form/types';

/**
 * Returns the stay for which the form was opened, as a value for its field: { _key_ote_rezervasyonkarti: { _key, rezno,
 * misafiradisoyadi } }. {} if it was opened for none.
 */
export const stayOfOpeningScreen = ({
  screenParams,
}: Form): { _key_ote_rezervasyonkarti?: Linked<LinkedReservation> } =>
  hasKey(screenParams.keyNo)
    ? {
        _key_ote_rezervasyonkarti: {
          _key: keyText(screenParams.keyNo),
          rezno: screenParams.rezLookupBilgi ?? screenParams.rezNo,
          misafiradisoyadi: screenParams.misafiradisoyadi,
        },
      }
    : {};

/**
 * How many decimals amounts in the main currency have: a third one, which comes from exchange rates, is only shown if
 * it isn't 0.
 */
export const MAIN_CURRENCY_DECIMALS = { precision: 3, leastprecision: 2 };

/**
 * Returns a function for `adaptPages` that adds a field for the total in the main currency, which the server's template
 * lacks. `table`: the slip's table on the server.
 */
export const addTotalField = (table: string) => (pages: Page[]) => {
  for (const one of pagesWithField(pages, 'dovizkuru'))
    one.alanlar.push(field(`${table}.toplamtutar`, 'Toplam Tutar', 'numeric', MAIN_CURRENCY_DECIMALS));
};

/** Returns whether the exchange rate can't be changed: in the main currency, and where the day's rate is below 2. */
export const isRateFixed = (
  form: Form,
  currencyField = '_key_sis_doviz',
  rateField = 'dovizkuru',
): boolean => {
  const fetched = toBigOrZero(form.values[`$${rateField}`]);
  return isInMainCurrency(form, currencyField) || (fetched.gt(0) && fetched.lt(2));
};

/** Returns the state of the exchange rate: required, and locked if `isRateFixed`. */
export const rateFieldState = (form: Form): FieldStates<Pick<DepositSlip, 'dovizkuru'>> => ({
  dovizkuru: { required: true, locked: isRateFixed(form) },
});

/**
 * Returns parts of a slip's definition that keep its amount (`amountField`) and its total in the main currency in step:
 * whichever is typed sets the other. `rate` is the rule that fetches the exchange rate of the hotel's day; the form has
 * to name it among its rules.
 */
export const createTotalParts = (
  amountField: 'tutar' | 'gunluktutar',
): Pick<FormDefinition, 'convertRecord' | 'mergeTogether'> & {
  linkedFields: LinkedFields[];
  rate: FieldRule;
} => ({
  convertRecord: ({ toplamtutar, ...slip }) => ({
    ...slip,
    toplamtutar: toplamtutar || toMainCurrency(toBigOrZero(slip[amountField]), slip.dovizkuru),
  }),
  linkedFields: [linkToMainCurrency(amountField, 'toplamtutar')],
  mergeTogether: [CURRENCY_AND_RATE],
  rate: rateRule('_key_sis_doviz', 'dovizkuru', { day: fetchHotelDayOnce }),
});

/** Returns currency and rate for a new slip in the company's main currency. */
export const mainCurrencyValues = (form: Form): { _key_sis_doviz: Key; dovizkuru: Decimal } => ({
  _key_sis_doviz: form.defaults.currency,
  dovizkuru: '1',
});

/** Returns the branches that the user may see, as choices. */
export const branchChoices = (): [unknown, string][] =>
  data.subeler.map(row => [keyText(row._key), row.subeadi]);
