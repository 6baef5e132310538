import { data } from '@/core/data';
import { hasKey, type Key, keyText } from '@/core/keys';
import type { Decimal } from '@/core/records/values';
import type { AppServices } from '@/framework/appServices';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import type { Row } from '@/framework/session/editingSession';
import { paymentTerminal } from '@/platform/paymentTerminal';
import { parseSaleAnswer } from './saleRequest';

const TERMINAL_APP = '2008';

/**
 * Fetches whether the user's payment device is an app of its own, which only takes two of the e-invoice scenarios.
 * False also if he has no payment device, or the server refuses to say. Undefined if the server didn't answer, after
 * telling him.
 */
export async function fetchHasTerminalApp(
  app: Pick<AppServices, 'callServer'>,
): Promise<boolean | undefined> {
  const key = data.ontanimli__key_pos_pos_tanimi;
  if (!hasKey(key) || !hasKey(data.ontanimli_sube_key)) return false;
  const outcome = await app.callServer('pos_tanimi_getir', { key: String(key) });
  if (outcome.state === 'unknown' || (outcome.state === 'refused' && outcome.isLoginLost)) return undefined;
  return outcome.state === 'done' && String(outcome.reply.result?.posturu) === TERMINAL_APP;
}

/** A bill of the restaurant as its card was charged. Devices store it, so its fields keep their names. */
export interface ChargedBill {
  /** What the user knows it by: "Masa 5, Hesap 2". */
  name: string;
  /** Its lines on the server; none of a sale over the counter, which is stored with its payment. */
  lines: readonly { _key: Key; stokadi?: string; miktar?: Decimal }[];
}

/**
 * A payment that a payment device was asked for. It is stored on this device until the document that it pays is
 * saved. Devices store it, so its fields keep their names.
 */
export interface TerminalSale {
  id: string;
  /** Key of the document's editing session. */
  session: string;
  total: string;
  at: string;
  /** The device's answer, unchanged. */
  answer?: string;
  /** What it pays in the restaurant. Invoices have none, nor does what earlier releases have stored. */
  bill?: ChargedBill;
}

/** Returns what the payment device has taken or, as long as it hasn't answered, what it was asked for. */
export const saleAmount = ({ answer, total }: TerminalSale): string =>
  String(parseSaleAnswer(answer)?.TotalPrice ?? total);

/**
 * Returns whether a sale pays this document: it has the same editing session, or the document has the number that the
 * payment device gave.
 */
export const isPaymentFor = ({ session, answer }: TerminalSale, { _key, belgeno2 }: Row): boolean =>
  session === keyText(_key) || (!!belgeno2 && !!answer?.includes(JSON.stringify(belgeno2)));

const folder = () => new EncryptedFolder('sale', 'Ödeme Cihazı');

export const pendingSales = {
  /**
   * Returns the user's sales whose documents aren't saved yet, the oldest first. Missing answers are asked for from the
   * payment device.
   */
  async list(): Promise<TerminalSale[]> {
    const names = (await folder().names()).sort();
    const all = (await Promise.all(names.map(name => folder().read<TerminalSale>(name)))).filter(
      sale => !!sale,
    );
    for (const sale of all) sale.answer ??= await paymentTerminal.readAnswer(sale.id);
    return all;
  },
  /** Stores a sale on the device; false if there is no room. */
  save: (sale: TerminalSale): Promise<boolean> => folder().write(sale.id, sale),
  /** Deletes a sale from this device and from the payment device. */
  async delete(id: string): Promise<void> {
    await folder().remove(id);
    await paymentTerminal.deleteAnswer(id);
  },
  /** Deletes all sales that pay this document. Call it once the document is saved. */
  async deletePaymentsFor(document: Row | undefined): Promise<void> {
    for (const sale of await pendingSales.list())
      if (document && isPaymentFor(sale, document)) await pendingSales.delete(sale.id);
  },
};
