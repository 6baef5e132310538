import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { keyText, sameKey } from '@/core/keys';
import { formatInMainCurrency } from '@/core/numbers';
import type { ServiceFormRow } from '@/core/records/service';
import type { Day, DayAndTime, Decimal } from '@/core/records/values';
import { translate } from '@/core/translate';
import { type CallOptions, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { Draft } from '@/framework/drafts/draft';

/** The server's method that lists service forms. */
export const LIST_METHOD = 'shy_servisformu_listele';

/** What is known of a form as the list shows it. Of an open form that may be less than of a listed one. */
export interface ServiceFormSummary extends Partial<ServiceFormRow> {
  /** Descriptions of scanned codes that still wait for a connection, so that `nettutar` lacks them. */
  codesNotInTotal?: readonly string[];
  /** When the form was changed last. Missing if it never was. */
  _date?: DayAndTime;
}

/**
 * Returns the name under which the device stores drafts: of one stored form (`formKey`), or of new forms for one
 * customer (`accountKey`). Without keys, of new forms that weren't opened for a certain customer.
 */
export const draftKindOf = (formKey: unknown, accountKey?: unknown): string =>
  ['SHY', formKey, accountKey].map(keyText).join(' ');

/** Whether this device has a draft with unsaved changes of this stored form. */
export const hasDraft = ({ _key }: Pick<ServiceFormRow, '_key'>): Promise<boolean> =>
  Draft.exists(draftKindOf(_key));
export const HAS_DRAFT_TEXT = 'Kaydedilmemiş girdileriniz var: açıp kaydedin.';

/**
 * Fetches a stored form as the list shows it. Null if this user's list doesn't have it: it was deleted, or he may no
 * longer see it. Undefined without an answer, of which he was told unless `options` say otherwise.
 */
export async function fetchRow(
  app: Pick<AppServices, 'callServer'>,
  formKey: unknown,
  options?: CallOptions,
): Promise<ServiceFormRow | null | undefined> {
  const filters = [{ field: '_key', operator: '=', value: formKey }];
  const args = { filters, sorts: '', params: '', limit: 10, offset: 0 };
  const rows = rowsOf<ServiceFormRow>(await app.callServer(LIST_METHOD, args, options));
  return rows && (rows.find(one => sameKey(one._key, formKey)) ?? null);
}

/** Returns an amount in the main currency for the user to read, with its currency; "okunamadı" if it is undefined. */
export const formatTotal = (total: Decimal | undefined): string =>
  total === undefined ? translate._('okunamadı') : formatInMainCurrency(total);

/**
 * Returns a line such as "Toplam (KDV hariç): 38,00 TL", or "…: okunamadı" if the total isn't known. If it is known but
 * lacks scanned codes, a second line names them.
 */
function describeTotal({ nettutar, codesNotInTotal = [] }: ServiceFormSummary): string {
  const total = `${translate._('Toplam (KDV hariç)')}: ${formatTotal(nettutar)}`;
  const isIncomplete = nettutar !== undefined && codesNotInTotal.length > 0;
  return isIncomplete ? `${total}\n${translate._('Toplamda yok')}: ${codesNotInTotal.join(', ')}` : total;
}

/** The server's name for each customer's main address. It isn't shown, because every customer has one. */
export const MAIN_ADDRESS_NAME = 'Fatura Adresi';

/** Returns the customer's name and that of his address: "Demir Ltd. · Çarşı". Leaves out the main address. */
export const describeCustomer = ({ cariunvan, adresadi }: ServiceFormSummary): string =>
  [cariunvan, adresadi !== MAIN_ADDRESS_NAME && adresadi].filter(Boolean).join(' · ');

export const UNDER_WARRANTY = 'Garanti Kapsamında';

/**
 * Returns what the customer has to pay, without VAT in the main currency. '0' under warranty, also if the total isn't
 * known; else undefined if it isn't.
 */
export const amountOwed = ({
  garantikapsaminda,
  nettutar,
}: Pick<ServiceFormSummary, 'garantikapsaminda' | 'nettutar'>): Decimal | undefined =>
  isYes(garantikapsaminda) ? '0' : nettutar;

/** The dates of a form that tell whether the device was under warranty. */
interface WarrantyDates {
  /** Last day of the warranty. */
  bitistarihi?: Day | null;
  /** Day on which the device came in. */
  giristarihi?: Day | null;
}

/**
 * Returns a translated text that says until when there was a warranty, if it had ended before the device came in. Else,
 * also if one of the dates is missing, undefined.
 */
export function describeEndedWarranty({ bitistarihi, giristarihi }: WarrantyDates): string | undefined {
  const [end = '', day = ''] = [bitistarihi, giristarihi].map(date => String(date ?? '').slice(0, 10));
  const hasEnded = end && end < day;
  return hasEnded ? translate._('Garanti %s tarihine kadar geçerliydi', { r: [formatDay(end)] }) : undefined;
}

/**
 * Returns the text that a customer reads while he signs, in lines: the form's number, his name and address, and the
 * total without VAT ("okunamadı" if it isn't known), or in its place that the repair is under warranty.
 */
export const textToSign = (form: ServiceFormSummary): string =>
  [
    form.fisno,
    describeCustomer(form),
    isYes(form.garantikapsaminda) ? translate._(UNDER_WARRANTY) : describeTotal(form),
  ]
    .filter(Boolean)
    .join('\n');
