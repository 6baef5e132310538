import { data } from '@/core/data';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { zxcommon } from '@/core/zxcommon';

type Values = Record<string, any>;

/**
 * Amounts that aren't in the company's own currency, whoever shows them: by the server's table, or the method that lists
 * it, and the value that says their currency. All others are in the main one.
 */
const CURRENCY_FIELDS: [amounts: RegExp, currency: string][] = [
  [/^scf_kasaislemleri\.(borc|alacak|matrah|\w+tutari)$/, '_key_sis_doviz'],
  [/^(scf_carihesap_fisi|muh_muhasebefisi|bcs_banka_fisi)_kalemi\.(borc|alacak)$/, '_key_sis_doviz'],
  [/^(bcs_ceksenet|prj_proje_fisi|miy_firsat)(_listele)?\.tutar$/, '_key_sis_doviz'],
  [/^ote_(folyoislem|depozito_fisi|sanalodafisi)\.(borc|alacak|(gunluk)?tutar)$/, '_key_sis_doviz'],
  [/^scf_doviz_islem\.tutari$/, '_key_sis_doviz'],
  [/^scf_doviz_islem\.tutari2$/, '_key_sis_doviz2'],
  [/\.(borc|alacak|tutar)_cari$/, '_key_sis_doviz_cari'],
  // In a list `borc` is mostly what a slip comes to in the books.
  [/_listele\.doviz(borc|alacak)$/, '_key_sis_doviz'],
  [/^bcs_bankahesabi_listele\.(borc|alacak|bakiye)$/, '_key_sis_doviz'],
  [/^bcs_(banka_fisi_listele_ayrintili|bankahesap_hareket_listele)\.(borc|alacak)$/, '_key_sis_doviz'],
];

/** What a document comes to has its currency everywhere, by the name that its lines and lists give it: 120,00 TL. */
const DOCUMENT_TOTALS =
  /^scf_(teklif|siparis|irsaliye|fatura)\.((ara)?toplam(indirim|masraf|kdv)?|net|stopajtutari)$/;

/** Rows of a list also name their currency. */
const currencyNameIn = (row: Values, currencyField: string): unknown =>
  row[currencyField]?.adi ??
  data.dovizKurList.find(one => sameKey(one._key, keyOf(row[currencyField])))?.adi ??
  (currencyField === '_key_sis_doviz' ? (row.doviz ?? row.dovizturu ?? row.dovizadi) : undefined);

/** The currency of an amount, "scf_kasaislemleri.borc", by its name: "USD"; nothing for the company's own. */
export function foreignCurrencyOf(amountField: string, row: Values): string {
  const currency = CURRENCY_FIELDS.find(([amounts]) => amounts.test(amountField))?.[1];
  if (!currency || (hasKey(keyOf(row[currency])) && sameKey(keyOf(row[currency]), data.anadovizkey)))
    return '';
  const name = currencyNameIn(row, currency);
  return name && name !== data.anadovizadi ? String(name) : '';
}

/** What stands beside an amount: "$", and mostly nothing beside one in the company's own currency. */
export const currencySymbolOf = (amountField: string, row: Values): string =>
  DOCUMENT_TOTALS.test(amountField)
    ? String(currencyNameIn(row, '_key_sis_doviz') ?? '')
    : zxcommon.getDovizSymbol(foreignCurrencyOf(amountField, row));

const AMOUNT_FIELDS = /\.((borc|alacak)(_cari)?|net|\w*tutar\w*)$/;

/** Amounts and prices among the numbers that people type, by the names that the server gives them. */
const TYPED_AMOUNT_FIELDS = /borc|alacak|tutar|fiyat(?!yuzde)|maas|matrah|butce|limiti$/;
export const isAmountField = (fieldName: string): boolean => TYPED_AMOUNT_FIELDS.test(fieldName);

/** The same in a sentence, where the company's own currency is named, too. */
export const currencyTextOf = (amountField: string, row: Values): string =>
  currencySymbolOf(amountField, row) || (AMOUNT_FIELDS.test(amountField) ? data.anadovizadi : '');

/** The same for the columns of a row that a method lists. */
export const currencySymbolsIn = (method: string | undefined, row: Values) => (column: string) =>
  currencySymbolOf(`${method}.${column}`, row);
