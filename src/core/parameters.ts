import { data } from './data';
import { decimalsToShow, formatNumber } from './numbers';

/** What holds for all companies stands under this code. */
const ALL_COMPANIES = 32767;

const findParameter = (name: string, companies: readonly unknown[]): any =>
  companies.map(company => data.parameters[`${company}.${name}`] ?? '').find(value => value !== '');

/** How the company has set the system: "sis.ondalik.para". Undefined where nothing is set. */
export const parameter = (name: string): any => findParameter(name, [data.firma_kodu, ALL_COMPANIES]);

/** The same where all companies are meant to work alike. */
export const commonParameter = (name: string): any => findParameter(name, [ALL_COMPANIES, data.firma_kodu]);

/** Decimals of money, of money in lists, of quantities and of rates, where nothing else is set. */
const DECIMALS = { para: 2, listepara: 2, miktar: 2, doviz: 4 };

export function decimalsFor(
  kind: keyof typeof DECIMALS,
  read: (name: string) => unknown = parameter,
): number {
  const configured = Number.parseInt(String(read(`sis.ondalik.${kind}`)), 10);
  return configured >= 0 ? configured : DECIMALS[kind];
}

/** Fabric costs 0,8452 a metre. Prices that were worked out, such as averages, have no end. */
const PRICE_DECIMALS = 4;

/** What one of something costs is shown with the decimals that it has, and with those of money at least. */
export function priceDecimals(price: unknown): number {
  const least = decimalsFor('listepara');
  return decimalsToShow(price, Math.max(PRICE_DECIMALS, least), least)!;
}
export const formatPrice = (price: unknown): string => formatNumber(price, priceDecimals(price));
