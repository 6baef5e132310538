import { data } from '@/core/data';
import { findRowByKey, hasKey, keyOf } from '@/core/keys';
import { Big, formatNumber, toBigOrZero } from '@/core/numbers';
import type { AccountRow } from '@/core/records/accounts';
import type { Invoice } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { listArguments, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { hasNamedCustomer } from '@/framework/payment/saleRequest';
import { ACCOUNT_AMOUNTS_RIGHT } from '@/framework/records/amountRights';

/** What a customer has paid in advance, such as the deposit on an order. */
export interface CustomerCredit {
  /** In the main currency. 0 if there is none, or if the user may not see it. */
  amount: Big;
  /** What the payment screen shows about it, translated. Undefined if there is nothing to show. */
  text?: string;
}

export const NO_CREDIT: CustomerCredit = { amount: new Big(0) };

/**
 * Fetches what the customer of an invoice has paid in advance. Goods that were delivered without an invoice aren't
 * subtracted. Returns `NO_CREDIT` if he owes money himself, or isn't known by name. The amount is also 0, and `text`
 * tells the user what to do, if he may not see it or no answer came within three seconds.
 */
export async function fetchCustomerCredit(app: AppServices, invoice: Invoice): Promise<CustomerCredit> {
  const key = keyOf(invoice._key_scf_carikart);
  if (!hasKey(key) || !hasNamedCustomer(invoice)) return NO_CREDIT;
  const query = listArguments({
    filters: [{ field: '_key', operator: '=', value: key }],
    // Otherwise the dispatch notes that this invoice bills would already be subtracted.
    params: { irsaliyeleriDahilEt: 'False' },
    limit: 1,
    offset: 0,
  });
  const outcome = await app.callServer<AccountRow[]>('scf_carikart_listele', query, {
    silent: true,
    ms: 3000,
  });
  if (outcome.state === 'unknown')
    return { ...NO_CREDIT, text: translate._('Müşterinin alacağı okunamadı, kontrol edin') };
  const account = findRowByKey(rowsOf(outcome), key);
  if (account?.ba !== '(A)') return NO_CREDIT;
  if (!app.userSettings().hasRight(ACCOUNT_AMOUNTS_RIGHT))
    return { ...NO_CREDIT, text: translate._('Müşterinin alacağı var. Tutarını ofise sorun.') };
  const text = `${translate._('Müşterinin alacağı')}: ${formatNumber(account.bakiye, 2)} ${data.anadovizadi}`;
  return { amount: toBigOrZero(account.bakiye), text };
}
