import { type Key, keyText, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { AppServices } from '@/framework/appServices';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { BillPayment, type PaymentQuestions } from './billPayment';
import type { PaymentParams } from './billToPay';
import type { SentPayment } from './paymentRequest';

/** State of a payment that may not be stored: being sent, or sent without an answer. */
export type PaymentState = 'sending' | 'unknown';

const OLD_MS = 2 * 24 * 60 * 60 * 1000;

/** Returns the name of a delivery in `pendingPlaces`. */
export const deliveryId = (order: { _key: Key }): string => `order.${keyText(order._key)}`;

/** Returns the name of a payment's table or delivery in `pendingPlaces`. */
const placeIdOf = ({ screenParams: { table, order } }: BillPayment): string =>
  table ? keyText(table._key) : deliveryId(order!);

type BillId = Pick<PaymentParams, 'order' | 'person' | 'advance'>;
/** Returns the name under which a bill's payment is stored. It must not change. */
const billNameOf = ({ order, person, advance }: BillId): string =>
  [keyText(order!._key), person, advance ? 'advance' : 'bill'].join('.');

/** The payments of one login. They stay when their screens are closed, so that no bill is paid twice. */
class PaymentStore {
  /** State of payments that may not be stored, by their table's key, or by `deliveryId`. */
  readonly pendingPlaces = new Observable<Readonly<Record<string, PaymentState>>>({});
  private readonly paymentsByBill = new Map<string, BillPayment>();

  constructor(readonly folder: EncryptedFolder) {
    void this.deleteOldPayments();
  }

  /** Deletes notes on payments without an answer from the device if they were sent more than two days ago. */
  private async deleteOldPayments(): Promise<void> {
    for (const name of await this.folder.names()) {
      const sent = await this.folder.read<SentPayment>(name);
      if (sent && Date.now() - sent.at > OLD_MS) await this.folder.remove(name);
    }
  }

  /**
   * Returns the payment of a bill: the one that was being stored when its screen was closed, with what was entered, or
   * else a new one. A sale over the counter always gets a new one.
   */
  openPayment(screenParams: PaymentParams, app: AppServices, asked: PaymentQuestions): BillPayment {
    const { order, advance } = screenParams;
    // A sale over the counter is kept with its order.
    if (!order) return new BillPayment(screenParams, app, asked);
    const name = billNameOf(screenParams);
    const there = this.paymentsByBill.get(name);
    if (there?.reopenScreen(screenParams)) return there;
    const { folder } = this;
    // Only money in advance is kept on the device: it could be taken twice, while a closed bill can't be paid again.
    const memory = advance && {
      load: () => folder.read<SentPayment>(name),
      save: async (sent?: SentPayment) =>
        void (await (sent ? folder.write(name, sent) : folder.remove(name))),
    };
    const till = new BillPayment(screenParams, app, asked, memory);
    this.paymentsByBill.set(name, till);
    const tell = () => this.notePaymentState(placeIdOf(till));
    till.request.pending.watch(tell);
    till.isSaving.watch(tell);
    return till;
  }

  /** Waits for payments of other persons at this table that are being stored: they change what is left to pay. */
  async waitForOtherPayments(wanted: BillId): Promise<void> {
    for (const [name, till] of this.paymentsByBill)
      if (name !== billNameOf(wanted) && sameKey(till.screenParams.order!._key, wanted.order!._key))
        await till.isSaving.until(isSaving => !isSaving);
  }

  /**
   * Notes in `pendingPlaces` how far the payments of a table or delivery are: "sending" if any is being sent, else
   * "unknown" if any has no answer, else nothing.
   */
  private notePaymentState(id: string): void {
    const { [id]: before, ...others } = this.pendingPlaces.get();
    const own = [...this.paymentsByBill.values()].filter(till => placeIdOf(till) === id);
    const isOut = own.some(till => till.request.pending.get());
    const now = own.some(till => till.isSaving.get()) ? 'sending' : isOut ? 'unknown' : undefined;
    if (now !== before) this.pendingPlaces.set(now ? { ...others, [id]: now } : others);
  }

  /** Looks whether payments without an answer are stored, without asking the waiter. */
  async checkPendingPayments(): Promise<void> {
    for (const till of this.paymentsByBill.values()) await till.checkPendingPayment();
  }
}

let current: PaymentStore | undefined;

/** Returns the payments of the user who is logged in now. */
export function userPayments(): PaymentStore {
  const folder = new EncryptedFolder('payment', 'Avans');
  if (current?.folder.namePrefix !== folder.namePrefix) current = new PaymentStore(folder);
  return current;
}
