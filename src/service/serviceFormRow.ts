import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { type Key, keyText, type Row, sameKey } from '@/core/keys';
import { formatInMainCurrency } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type CallOptions, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { Draft } from '@/framework/drafts/draft';

/** The server's method that lists service forms. */
export const LIST_METHOD = 'shy_servisformu_listele';

/** A service form as the server lists it. */
export interface ServiceFormRow {
  _key?: Key;
  /** The form's number. */
  fisno: string;
  /** 'R' reserved, 'A' open, 'K' closed, 'İ' cancelled. */
  durum: string;
  [field: string]: any;
}

/**
 * Returns the name under which the device stores drafts: of one stored form, or of new forms for one customer. Without
 * keys, of new forms that weren't opened for a certain customer.
 */
export const draftKindOf = (formKey: unknown, accountKey?: unknown): string =>
  ['SHY', formKey, accountKey].map(keyText).join(' ');

/** Returns whether this device has a draft with unsaved changes of the form. */
export const hasDraft = ({ _key }: ServiceFormRow): Promise<boolean> => Draft.exists(draftKindOf(_key));
export const HAS_DRAFT_TEXT = 'Kaydedilmemiş girdileriniz var: açıp kaydedin.';

/** Reads a form from the server's list. Null if it isn't there any more, undefined without an answer. */
export async function fetchRow(
  app: Pick<AppServices, 'callServer'>,
  key: unknown,
  options?: CallOptions,
): Promise<ServiceFormRow | null | undefined> {
  const filters = [{ field: '_key', operator: '=', value: key }];
  const args = { filters, sorts: '', params: '', limit: 10, offset: 0 };
  const rows = rowsOf<ServiceFormRow>(await app.callServer(LIST_METHOD, args, options));
  return rows && (rows.find(one => sameKey(one._key, key)) ?? null);
}

/** Returns an amount in the main currency for the user to read; "okunamadı" if it is undefined. */
export const formatTotal = (total: unknown): string =>
  total === undefined ? translate._('okunamadı') : formatInMainCurrency(total);

/** Returns a form's total without VAT in words, and in a second line the scanned codes that the total lacks. */
function describeTotal({ nettutar, codesNotInTotal = [] }: Partial<ServiceFormRow>): string {
  const total = `${translate._('Toplam (KDV hariç)')}: ${formatTotal(nettutar)}`;
  const isIncomplete = nettutar !== undefined && codesNotInTotal.length > 0;
  return isIncomplete ? `${total}\n${translate._('Toplamda yok')}: ${codesNotInTotal.join(', ')}` : total;
}

/** The server's name for each customer's main address. It isn't shown, because every customer has one. */
export const MAIN_ADDRESS_NAME = 'Fatura Adresi';

/** Returns the customer's name, and that of his address if it isn't the main one. */
export const describeCustomer = ({ cariunvan, adresadi }: Partial<ServiceFormRow>): string =>
  [cariunvan, adresadi !== MAIN_ADDRESS_NAME && adresadi].filter(Boolean).join(' · ');

export const UNDER_WARRANTY = 'Garanti Kapsamında';

/** Returns what the customer has to pay: nothing under warranty. Undefined if the total couldn't be read. */
export const amountOwed = ({ garantikapsaminda, nettutar }: Partial<ServiceFormRow>): string | undefined =>
  isYes(garantikapsaminda) ? '0' : nettutar;

/** Says until when there was a warranty. Undefined unless it had ended before the form's date. */
export function describeEndedWarranty({ bitistarihi, giristarihi }: Row): string | undefined {
  const [end = '', day = ''] = [bitistarihi, giristarihi].map(date => String(date ?? '').slice(0, 10));
  const hasEnded = end && end < day;
  return hasEnded ? translate._('Garanti %s tarihine kadar geçerliydi', { r: [formatDay(end)] }) : undefined;
}

/** Returns the text that a customer reads while he signs: number, customer, and the total or that it is free. */
export const textToSign = (row: Partial<ServiceFormRow>): string =>
  [
    row.fisno,
    describeCustomer(row),
    isYes(row.garantikapsaminda) ? translate._(UNDER_WARRANTY) : describeTotal(row),
  ]
    .filter(Boolean)
    .join('\n');
