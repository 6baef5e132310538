import { data } from '@/core/data';
import { hasKey, keyText } from '@/core/keys';
import type { AppServices } from '@/framework/appServices';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import type { Row } from '@/framework/session/editingSession';
import { paymentTerminal } from '@/platform/paymentTerminal';

const TERMINAL_APP = '2008';

/**
 * Whether the user's payment device is an app of its own. It takes only two of the e-invoice scenarios. Undefined: the server
 * hasn't answered.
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

/** Money that a payment device was asked for. It is remembered until the document that it pays is stored. */
export interface TerminalSale {
  id: string;
  /** Key of the editing session of its document. */
  session: string;
  total: string;
  at: string;
  /** What the device said, as it said it. Where this app was closed meanwhile, the device still knows it. */
  answer?: string;
}

/** By the editing session; one that was built up again is known by the number that the device gave the document. */
export const isPaymentFor = ({ session, answer }: TerminalSale, { _key, belgeno2 }: Row): boolean =>
  session === keyText(_key) || (!!belgeno2 && !!answer?.includes(JSON.stringify(belgeno2)));

const folder = () => new EncryptedFolder('sale', 'Ödeme Cihazı');

export const pendingSales = {
  /** Those of this user, the oldest first. */
  async list(): Promise<TerminalSale[]> {
    const names = (await folder().names()).sort();
    const all = (await Promise.all(names.map(name => folder().read<TerminalSale>(name)))).filter(
      sale => !!sale,
    );
    for (const sale of all) sale.answer ??= await paymentTerminal.readAnswer(sale.id);
    return all;
  },
  /** Remembers a sale; false when the device has no room for it. */
  save: (sale: TerminalSale): Promise<boolean> => folder().write(sale.id, sale),
  async delete(id: string): Promise<void> {
    await folder().remove(id);
    await paymentTerminal.deleteAnswer(id);
  },
  /** The document is stored, and with it whatever was paid for it. */
  async deletePaymentsFor(document: Row | undefined): Promise<void> {
    for (const sale of await pendingSales.list())
      if (document && isPaymentFor(sale, document)) await pendingSales.delete(sale.id);
  },
};
