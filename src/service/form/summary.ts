import { isYes } from '@/core/flags';
import { hasKey, keyOf } from '@/core/keys';
import { Big, toBigOrZero } from '@/core/numbers';
import type { AccountAddress } from '@/core/records/accounts';
import type { PurchasedService } from '@/core/records/service';
import type { Decimal } from '@/core/records/values';
import { describeCode } from '@/framework/barcode/scanQueue';
import type { FormModel } from '@/framework/form/formModel';
import type { FormValues } from '@/framework/form/types';
import { ACCOUNT, type ServiceFormValues, STEP } from '../fields';
import type { ServiceFormSummary } from '../serviceFormRow';
import type { OpenServiceForm } from './openServiceForm';

/** What a form comes to, without VAT in the main currency. All undefined while that isn't known. */
export type ServiceTotals = {
  /** Material. */
  malzemetutari?: Decimal;
  /** Work. */
  hizmettutari?: Decimal;
  /** Purchased services. */
  disalhizmet?: Decimal;
  /** The sum of the three. */
  net?: Decimal;
};

/**
 * Returns what a form comes to, from the server's sums of material and work and the form's purchased services, of which
 * those without a service card don't count. A missing sum counts as 0. Says nothing of a warranty: see `amountOwed`.
 */
export function computeTotals(
  document: Pick<ServiceTotals, 'malzemetutari' | 'hizmettutari'>,
  purchasedServices: readonly FormValues<PurchasedService>[],
): ServiceTotals {
  const purchasedTotal = purchasedServices
    .filter(line => hasKey(keyOf(line._key_scf_hizmetkart)))
    .reduce<Big>((sum, line) => sum.plus(toBigOrZero(line.tutarverilen)), new Big(0));
  const { malzemetutari, hizmettutari } = document;
  const net = toBigOrZero(malzemetutari).plus(toBigOrZero(hizmettutari)).plus(purchasedTotal);
  return { malzemetutari, hizmettutari, disalhizmet: purchasedTotal.toFixed(), net: net.toFixed() };
}

/** What the form shows while the totals are being read: empty fields. */
export const UNKNOWN_TOTALS: ServiceTotals = {
  malzemetutari: undefined,
  hizmettutari: undefined,
  disalhizmet: undefined,
  net: undefined,
};

/**
 * Returns the totals of an open form, as far as the device knows them. All undefined unless `isKnown`: if not given,
 * whether they include all changes, also those whose answer was lost.
 */
export const totalsOf = (
  { session }: Pick<OpenServiceForm, 'session'>,
  form: FormModel,
  isKnown: boolean = session.areTotalsCurrent,
): ServiceTotals =>
  isKnown ? computeTotals(session.document!, form.lines('m_alinanhizmetler')) : UNKNOWN_TOTALS;

/** Returns the name of a customer's address, or its first line if it has none. Undefined for his main address. */
const branchAddressName = (address: Partial<AccountAddress> | undefined): string | undefined =>
  isYes(address?.anaadres) ? undefined : address?.adresadi || address?.adres1;

/**
 * Returns an open form as the list will show it when it is saved, as far as the device knows. `nettutar` is undefined
 * if the total hasn't been read.
 */
export function expectedRow(
  service: Pick<OpenServiceForm, 'session' | 'scanQueue'>,
  form: FormModel,
): ServiceFormSummary & { codesNotInTotal: readonly string[] } {
  const { session, scanQueue } = service;
  const values: Partial<ServiceFormValues> = form.values;
  const codesNotInTotal = scanQueue.codes
    .get()
    .filter(({ unsent, entry }) => unsent && !session.wasCarriedOut(entry));
  return {
    fisno: values.fisno,
    cariunvan: form.values[ACCOUNT]?.unvan,
    adresadi: branchAddressName(values.adres1),
    nettutar: totalsOf(service, form, session.hasTotals).net,
    garantikapsaminda: values.garantikapsaminda,
    codesNotInTotal: codesNotInTotal.map(describeCode),
    [STEP]: keyOf(form.values[STEP]),
  };
}
