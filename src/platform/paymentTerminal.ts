import { requireOptionalNativeModule } from 'expo';

/** The app's own module, see modules/payment-terminal. It stores each answer before it returns it. */
interface SaleModule {
  sell(packageId: string, id: string, message: string): Promise<string | null>;
  answer(id: string): Promise<string | null>;
  forget(id: string): Promise<boolean>;
}
const module = requireOptionalNativeModule<SaleModule>('PaymentTerminal');

/** Takes payments with another app on the same device, which also prints the receipts. */
export const paymentTerminal = {
  /**
   * Opens the payment app for a sale and waits for its answer. Undefined if it gave none: the sale may be paid all the
   * same. Rejects if the app couldn't be started.
   */
  async requestPayment(packageId: string, saleId: string, message: string): Promise<string | undefined> {
    if (!module) throw new Error('no payment terminal');
    return (await module.sell(packageId, saleId, message)) ?? undefined;
  },
  /**
   * Returns the payment app's stored answer to a sale, also one that came while this app was closed. Undefined if there
   * is none.
   */
  readAnswer: async (saleId: string): Promise<string | undefined> =>
    (await module?.answer(saleId).catch(() => null)) ?? undefined,
  /** Deletes the stored answer to a sale, because it says who paid what. */
  deleteAnswer: async (saleId: string): Promise<void> =>
    void (await module?.forget(saleId).catch(() => false)),
};
