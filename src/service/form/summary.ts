import { isYes } from '@/core/flags';
import { hasKey, keyOf } from '@/core/keys';
import { Big, toBigOrZero } from '@/core/numbers';
import { describeCode } from '@/framework/barcode/scanQueue';
import type { FormModel } from '@/framework/form/formModel';
import type { Values } from '@/framework/form/types';
import type { Row } from '@/framework/session/editingSession';
import { ACCOUNT, STEP } from '../fields';
import type { ServiceFormRow } from '../serviceFormRow';
import type { OpenServiceForm } from './openServiceForm';

/**
 * Returns what the customer has to pay, without VAT: material (`malzemetutari`), work (`hizmettutari`), purchased
 * services (`disalhizmet`), and their sum (`net`). Purchased services without a service card don't count.
 */
export function computeTotals(document: Row, purchasedServices: readonly Values[]): Values {
  const purchasedTotal = purchasedServices
    .filter(line => hasKey(keyOf(line._key_scf_hizmetkart)))
    .reduce<Big>((sum, line) => sum.plus(toBigOrZero(line.tutarverilen)), new Big(0));
  const { malzemetutari, hizmettutari } = document;
  const net = toBigOrZero(malzemetutari).plus(toBigOrZero(hizmettutari)).plus(purchasedTotal);
  return { malzemetutari, hizmettutari, disalhizmet: purchasedTotal.toFixed(), net: net.toFixed() };
}

/** The same fields, all undefined: shown while the totals are being read. */
export const UNKNOWN_TOTALS: Values = Object.fromEntries(
  Object.keys(computeTotals({}, [])).map(name => [name, undefined]),
);

/** Returns the totals of an open form, as `computeTotals` does. All undefined unless `isKnown`. */
export const totalsOf = (
  { session }: Pick<OpenServiceForm, 'session'>,
  form: FormModel,
  isKnown: boolean = session.areTotalsCurrent,
): Values => (isKnown ? computeTotals(session.document!, form.lines('m_alinanhizmetler')) : UNKNOWN_TOTALS);

/** Returns the name of one of a customer's addresses. Undefined for his main address. */
const branchAddressName = (address: Values | undefined): string | undefined =>
  isYes(address?.anaadres) ? undefined : address?.adresadi || address?.adres1;

/**
 * Returns an open form as the list will show it when it is saved, as far as the device knows: without the total if that
 * hasn't been read, and with descriptions of the scanned codes that the total lacks.
 */
export function expectedRow(
  service: Pick<OpenServiceForm, 'session' | 'scanQueue'>,
  form: FormModel,
): Partial<ServiceFormRow> & { codesNotInTotal: string[] } {
  const { session, scanQueue } = service;
  const codesNotInTotal = scanQueue.codes
    .get()
    .filter(({ unsent, entry }) => unsent && !session.wasCarriedOut(entry));
  return {
    fisno: form.values.fisno,
    cariunvan: form.values[ACCOUNT]?.unvan,
    adresadi: branchAddressName(form.values.adres1),
    nettutar: totalsOf(service, form, session.hasTotals).net,
    garantikapsaminda: form.values.garantikapsaminda,
    codesNotInTotal: codesNotInTotal.map(describeCode),
    [STEP]: keyOf(form.values[STEP]),
  };
}
