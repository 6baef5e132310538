import { hasKey, type Key } from '@/core/keys';
import type { InvoicePayment } from '@/core/records/cash';
import { listArguments, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';

/** How a stored invoice was paid when it was last saved, as the server has booked it. */
export interface EarlierPayments {
  /** The booking of the invoice itself. */
  invoice: InvoicePayment;
  /** What was paid with it. What was left for later has no booking. */
  payments: InvoicePayment[];
}

/**
 * Fetches how a stored invoice was paid. Without later payments that have slips of their own, as they stay when the
 * invoice is saved again. Undefined, without telling the user, if no usable answer came within ten seconds.
 */
export async function fetchEarlierPayments(
  { callServer }: Pick<AppServices, 'callServer'>,
  invoiceKey: Key,
): Promise<EarlierPayments | undefined> {
  const query = listArguments({ params: { _key: invoiceKey } });
  const outcome = await callServer<InvoicePayment[]>('scf_fatura_odeme_listele', query, {
    silent: true,
    ms: 10_000,
  });
  const rows = rowsOf(outcome) ?? [];
  const invoice = rows.find(({ tip }) => tip === 'FATURA');
  const isSavedWithIt = ({ _key_scf_fatura: key }: InvoicePayment) => key === undefined || hasKey(key);
  return invoice && { invoice, payments: rows.filter(row => row !== invoice && isSavedWithIt(row)) };
}
