import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { type Key, keyText, type Row, sameKey } from '@/core/keys';
import { formatInMainCurrency } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type CallOptions, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { Draft } from '@/framework/drafts/draft';

/** A service form as it is listed. */
export interface ServiceRow {
  _key?: Key;
  fisno: string;
  durum: string;
  [field: string]: any;
}

/** Name under which the device keeps what wasn't saved: of a stored form, or of a new one for this customer. */
export const keptAs = (form: unknown, account?: unknown): string =>
  ['SHY', form, account].map(keyText).join(' ');

/** Whether this device has changes of it that were kept when the app was closed. */
export const isUnsaved = ({ _key }: ServiceRow): Promise<boolean> => Draft.exists(keptAs(_key));
export const UNSAVED = 'Kaydedilmemiş girdileriniz var: açıp kaydedin.';

/** A form as it is listed now; null when it is there no more, undefined when it can't be read. */
export async function rowNow(
  io: Pick<AppServices, 'callServer'>,
  key: unknown,
  options?: CallOptions,
): Promise<ServiceRow | null | undefined> {
  const filters = [{ field: '_key', operator: '=', value: key }];
  const args = { filters, sorts: '', params: '', limit: 10, offset: 0 };
  const rows = rowsOf<ServiceRow>(await io.callServer('shy_servisformu_listele', args, options));
  return rows && (rows.find(one => sameKey(one._key, key)) ?? null);
}

/** A form's total in words, also where it couldn't be read. */
export const totalText = (total: unknown): string =>
  total === undefined ? translate._('okunamadı') : formatInMainCurrency(total);

/** What a form comes to, to which its bill adds the VAT, and the codes that still wait for a connection. */
export function totalLine({ nettutar, late = [] }: Partial<ServiceRow>): string {
  const total = `${translate._('Toplam (KDV hariç)')}: ${totalText(nettutar)}`;
  const isWithout = nettutar !== undefined && late.length > 0;
  return isWithout ? `${total}\n${translate._('Toplamda yok')}: ${late.join(', ')}` : total;
}

/** A customer's main address goes without saying: each has one, and this is its name. */
export const MAIN = 'Fatura Adresi';

/** Whom it is for, and at which of his sites. */
export const customerOf = ({ cariunvan, adresadi }: Partial<ServiceRow>): string =>
  [cariunvan, adresadi !== MAIN && adresadi].filter(Boolean).join(' · ');

export const UNDER_WARRANTY = 'Garanti Kapsamında';

/** Returns what the customer has to pay: nothing under warranty. Undefined if the total couldn't be read. */
export const amountOwed = ({ garantikapsaminda, nettutar }: Partial<ServiceRow>): string | undefined =>
  isYes(garantikapsaminda) ? '0' : nettutar;

/** Says until when there was a warranty. Undefined unless it had ended before the form's date. */
export function describeEndedWarranty({ bitistarihi, giristarihi }: Row): string | undefined {
  const [end = '', day = ''] = [bitistarihi, giristarihi].map(date => String(date ?? '').slice(0, 10));
  const hasEnded = end && end < day;
  return hasEnded ? translate._('Garanti %s tarihine kadar geçerliydi', { r: [formatDay(end)] }) : undefined;
}

/** What stands over a signature: number, customer, and what he has to pay. */
export const signedFor = (row: Partial<ServiceRow>): string =>
  [row.fisno, customerOf(row), isYes(row.garantikapsaminda) ? translate._(UNDER_WARRANTY) : totalLine(row)]
    .filter(Boolean)
    .join('\n');
