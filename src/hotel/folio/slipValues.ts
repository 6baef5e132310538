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

/** The reservation that the opener stands on: `keyNo`, its number, and whose it is. */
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

/** Rates give a third decimal: it is kept, and only shown where there is one. */
export const MAIN_CURRENCY_DECIMALS = { precision: 3, leastprecision: 2 };

/** An amount in some currency, its rate, and what it is in lira. The server's form has no field for the last. */
export const addTotalField = (table: string) => (pages: Page[]) => {
  for (const one of pagesWithField(pages, 'dovizkuru'))
    one.alanlar.push(field(`${table}.toplamtutar`, 'Toplam Tutar', 'numeric', MAIN_CURRENCY_DECIMALS));
};

/** The hotel's day gives a rate below 2: nobody agrees on another one at the desk. */
export const isRateFixed = (
  form: Form,
  currencyField = '_key_sis_doviz',
  rateField = 'dovizkuru',
): boolean => {
  const fetched = toBigOrZero(form.values[`$${rateField}`]);
  return isInMainCurrency(form, currencyField) || (fetched.gt(0) && fetched.lt(2));
};

export const rateFieldState = (form: Form): FieldStates<Pick<DepositSlip, 'dovizkuru'>> => ({
  dovizkuru: { required: true, locked: isRateFixed(form) },
});

/** The slip's currency brings its rate of the hotel's day; whichever of the amount and its worth in lira is typed gives the other. */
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

/** A new slip is in the company's currency, at its rate. */
export const mainCurrencyValues = (form: Form): { _key_sis_doviz: Key; dovizkuru: Decimal } => ({
  _key_sis_doviz: form.defaults.currency,
  dovizkuru: '1',
});

export const branchChoices = (): [unknown, string][] =>
  data.subeler.map(row => [keyText(row._key), row.subeadi]);
