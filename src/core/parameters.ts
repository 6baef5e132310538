import { data } from './data';
import { decimalsToShow, formatNumber } from './numbers';

/** The company code under which parameters for all companies are stored. */
const ALL_COMPANIES = 32767;

/** Returns the first non-empty value of a parameter among these companies. */
const findParameter = (name: string, companies: readonly unknown[]): any =>
  companies.map(company => data.parameters[`${company}.${name}`] ?? '').find(value => value !== '');

/**
 * Returns a parameter of the open company, such as "sis.ondalik.para", or else the one for all companies. Undefined if
 * neither is set.
 */
export const parameter = (name: string): any => findParameter(name, [data.firma_kodu, ALL_COMPANIES]);

/**
 * Returns a parameter that is meant to be the same everywhere: the one for all companies, or else the open company's.
 */
export const commonParameter = (name: string): any => findParameter(name, [ALL_COMPANIES, data.firma_kodu]);

/** Decimals where no parameter is set: of money, money in lists, quantities and rates. */
const DECIMALS = { para: 2, listepara: 2, miktar: 2, doviz: 4 };

/** Returns how many decimals the company has set for money, quantities or rates. */
export function decimalsFor(
  kind: keyof typeof DECIMALS,
  read: (name: string) => unknown = parameter,
): number {
  const configured = Number.parseInt(String(read(`sis.ondalik.${kind}`)), 10);
  return configured >= 0 ? configured : DECIMALS[kind];
}

/** Prices can have more decimals than money, such as 0,8452 for a metre of fabric. Computed ones have too many. */
const PRICE_DECIMALS = 4;

/** Returns how many decimals to show for a unit price: those it has, at least those of money and usually at most 4. */
export function priceDecimals(price: unknown): number {
  const least = decimalsFor('listepara');
  return decimalsToShow(price, Math.max(PRICE_DECIMALS, least), least)!;
}
/** Formats a unit price, with more decimals than money if it has them. */
export const formatPrice = (price: unknown): string => formatNumber(price, priceDecimals(price));
