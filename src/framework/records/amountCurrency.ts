import { data } from '@/core/data';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { zxcommon } from '@/core/zxcommon';

type Values = Record<string, any>;

/**
 * Amounts that can be in a foreign currency, as "table.field" or "method.column", with the field that holds the
 * currency's key. All others are in the main one.
 */
const CURRENCY_FIELDS: [amounts: RegExp, currency: string][] = [
  [/^scf_kasaislemleri\.(borc|alacak|matrah|\w+tutari)$/, '_key_sis_doviz'],
  [/^(scf_carihesap_fisi|muh_muhasebefisi|bcs_banka_fisi)_kalemi\.(borc|alacak)$/, '_key_sis_doviz'],
  [/^(bcs_ceksenet|prj_proje_fisi|miy_firsat)(_listele)?\.tutar$/, '_key_sis_doviz'],
  [/^ote_(folyoislem|depozito_fisi|sanalodafisi)\.(borc|alacak|(gunluk)?tutar)$/, '_key_sis_doviz'],
  [/^scf_doviz_islem\.tutari$/, '_key_sis_doviz'],
  [/^scf_doviz_islem\.tutari2$/, '_key_sis_doviz2'],
  [/\.(borc|alacak|tutar)_cari$/, '_key_sis_doviz_cari'],
  // In most lists `borc` is in the main currency.
  [/_listele\.doviz(borc|alacak)$/, '_key_sis_doviz'],
  [/^bcs_bankahesabi_listele\.(borc|alacak|bakiye)$/, '_key_sis_doviz'],
  [/^bcs_(banka_fisi_listele_ayrintili|bankahesap_hareket_listele)\.(borc|alacak)$/, '_key_sis_doviz'],
];

/** Totals of documents always show their currency, also the main one. */
const DOCUMENT_TOTALS =
  /^scf_(teklif|siparis|irsaliye|fatura)\.((ara)?toplam(indirim|masraf|kdv)?|net|stopajtutari)$/;

/** Returns the name of a row's currency; undefined if it isn't known. */
const currencyNameIn = (row: Values, currencyField: string): unknown =>
  row[currencyField]?.adi ??
  data.dovizKurList.find(one => sameKey(one._key, keyOf(row[currencyField])))?.adi ??
  (currencyField === '_key_sis_doviz' ? (row.doviz ?? row.dovizturu ?? row.dovizadi) : undefined);

/** Returns the name of a row's currency if that is a foreign one. "" if it is the main one, or not known. */
function foreignCurrencyIn(row: Values, currencyField: string): string {
  const key = keyOf(row[currencyField]);
  if (hasKey(key) && sameKey(key, data.anadovizkey)) return '';
  const name = currencyNameIn(row, currencyField);
  return name && name !== data.anadovizadi ? String(name) : '';
}

/**
 * Returns the name of an amount's foreign currency, such as "USD". "" if the amount is in the main currency, or its
 * currency isn't known. `amountField`: table and field, such as "scf_kasaislemleri.borc". Converts nothing and asks no
 * server.
 */
export function foreignCurrencyOf(amountField: string, row: Values): string {
  const currency = CURRENCY_FIELDS.find(([amounts]) => amounts.test(amountField))?.[1];
  return currency ? foreignCurrencyIn(row, currency) : '';
}

/**
 * Returns what to show beside an amount: the symbol of a foreign currency, or a document total's currency. "" for all
 * other amounts in the main currency.
 */
export const currencySymbolOf = (amountField: string, row: Values): string =>
  DOCUMENT_TOTALS.test(amountField)
    ? String(currencyNameIn(row, '_key_sis_doviz') ?? '')
    : zxcommon.getDovizSymbol(foreignCurrencyOf(amountField, row));

/** Fields of forms with amounts in the main currency, whatever currency the record has. */
const MAIN_CURRENCY_AMOUNTS = [
  /\.(yerel(borc|alacak|tutar|birimfiyati)|sontutaryerel)$/,
  /^scf_\w+_kalemi\.(indirim|kdv|kdvtevkifat)?tutari$/,
  /^scf_\w+_alti\.tutar$/,
  /^ote_(folyoislem\.kdvtutari|rezervasyonkarti\.toplamodafiyatidvz)$/,
];

/**
 * Returns what to show beside an amount in a form or on the card of a line: as `currencySymbolOf`, but also names the
 * main currency where the user expects another one. That is so if the record, or the `surrounding` one that it is a
 * line of, has a foreign currency: "1 600,00 TL" in an invoice in dollars.
 */
export function currencyInForm(amountField: string, record: Values, surrounding: Values = {}): string {
  const isForeign = [record, surrounding].some(one => foreignCurrencyIn(one, '_key_sis_doviz'));
  return isForeign && MAIN_CURRENCY_AMOUNTS.some(amounts => amounts.test(amountField))
    ? data.anadovizadi
    : currencySymbolOf(amountField, record);
}

const AMOUNT_FIELDS = /\.((borc|alacak)(_cari)?|net|\w*tutar\w*)$/;

/** Amounts and prices among the number fields, by the server's names. */
const TYPED_AMOUNT_FIELDS = /borc|alacak|tutar|fiyat(?!yuzde)|maas|matrah|butce|limiti$/;
export const isAmountField = (fieldName: string): boolean => TYPED_AMOUNT_FIELDS.test(fieldName);

/**
 * Returns the currency of an amount for use in a sentence, where the main currency is named, too. "" for numbers that
 * aren't amounts.
 */
export const currencyTextOf = (amountField: string, row: Values): string =>
  currencySymbolOf(amountField, row) || (AMOUNT_FIELDS.test(amountField) ? data.anadovizadi : '');

/** Returns a function that gives the currency symbol of a column, for a row that this method has listed. */
export const currencySymbolsIn = (method: string | undefined, row: Values) => (column: string) =>
  currencySymbolOf(`${method}.${column}`, row);
