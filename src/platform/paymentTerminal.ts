import { requireOptionalNativeModule } from 'expo';

/** The app's own module, see modules/payment-terminal. It writes every answer down before it hands it over. */
interface SaleModule {
  sell(packageId: string, id: string, message: string): Promise<string | null>;
  answer(id: string): Promise<string | null>;
  forget(id: string): Promise<boolean>;
}
const module = requireOptionalNativeModule<SaleModule>('PaymentTerminal');

/** An outside app on a payment device, which takes the money of a sale and prints its receipt. */
export const paymentTerminal = {
  /** What the app answered; nothing when it was left without an answer. Rejects when it could not be started. */
  async requestPayment(packageId: string, saleId: string, message: string): Promise<string | undefined> {
    if (!module) throw new Error('no payment terminal');
    return (await module.sell(packageId, saleId, message)) ?? undefined;
  },
  /** What it answered while this app wasn't there to hear it. */
  readAnswer: async (saleId: string): Promise<string | undefined> =>
    (await module?.answer(saleId).catch(() => null)) ?? undefined,
  /** Its answer names who paid what, and is needed no longer. */
  deleteAnswer: async (saleId: string): Promise<void> =>
    void (await module?.forget(saleId).catch(() => false)),
};
