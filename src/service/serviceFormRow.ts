import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { type Key, keyText, type Row, sameKey } from '@/core/keys';
import { formatInMainCurrency } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type CallOptions, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { Draft } from '@/framework/drafts/draft';

/** A service form as it is listed. */
export interface ServiceFormRow {
  _key?: Key;
  fisno: string;
  durum: string;
  [field: string]: any;
}

/** Name under which the device keeps what wasn't saved: of a stored form, or of a new one for this customer. */
export const draftKindOf = (formKey: unknown, accountKey?: unknown): string =>
  ['SHY', formKey, accountKey].map(keyText).join(' ');

/** Whether this device has changes of it that were kept when the app was closed. */
export const hasDraft = ({ _key }: ServiceFormRow): Promise<boolean> => Draft.exists(draftKindOf(_key));
export const HAS_DRAFT_TEXT = 'Kaydedilmemiş girdileriniz var: açıp kaydedin.';

/** A form as it is listed now; null when it is there no more, undefined when it can't be read. */
export async function fetchRow(
  app: Pick<AppServices, 'callServer'>,
  key: unknown,
  options?: CallOptions,
): Promise<ServiceFormRow | null | undefined> {
  const filters = [{ field: '_key', operator: '=', value: key }];
  const args = { filters, sorts: '', params: '', limit: 10, offset: 0 };
  const rows = rowsOf<ServiceFormRow>(await app.callServer('shy_servisformu_listele', args, options));
  return rows && (rows.find(one => sameKey(one._key, key)) ?? null);
}

/** A form's total in words, also where it couldn't be read. */
export const formatTotal = (total: unknown): string =>
  total === undefined ? translate._('okunamadı') : formatInMainCurrency(total);

/** What a form comes to, to which its bill adds the VAT, and the codes that still wait for a connection. */
export function describeTotal({ nettutar, codesNotInTotal = [] }: Partial<ServiceFormRow>): string {
  const total = `${translate._('Toplam (KDV hariç)')}: ${formatTotal(nettutar)}`;
  const isIncomplete = nettutar !== undefined && codesNotInTotal.length > 0;
  return isIncomplete ? `${total}\n${translate._('Toplamda yok')}: ${codesNotInTotal.join(', ')}` : total;
}

/** A customer's main address goes without saying: each has one, and this is its name. */
export const MAIN_ADDRESS_NAME = 'Fatura Adresi';

/** Whom it is for, and at which of his sites. */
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

/** What stands over a signature: number, customer, and what he has to pay. */
export const textToSign = (row: Partial<ServiceFormRow>): string =>
  [
    row.fisno,
    describeCustomer(row),
    isYes(row.garantikapsaminda) ? translate._(UNDER_WARRANTY) : describeTotal(row),
  ]
    .filter(Boolean)
    .join('\n');
