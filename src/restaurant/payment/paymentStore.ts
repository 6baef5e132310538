import { type Key, keyText, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { AppServices } from '@/framework/appServices';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { BillPayment, type PaymentParams, type PaymentQuestions, type SentPayment } from './billPayment';

/** Money that went out: on its way, or nobody knows whether it is booked. */
export type PaymentState = 'sending' | 'unknown';

const OLD_MS = 2 * 24 * 60 * 60 * 1000;

/** The name of a delivery among those of the tables. */
export const deliveryId = (order: { _key: Key }): string => `order.${keyText(order._key)}`;

const placeIdOf = ({ screenParams: { table, order } }: BillPayment): string =>
  table ? keyText(table._key) : deliveryId(order!);

type BillId = Pick<PaymentParams, 'order' | 'person' | 'advance'>;
const billNameOf = ({ order, person, advance }: BillId): string =>
  [keyText(order!._key), person, advance ? 'advance' : 'bill'].join('.');

/** The tills of one login whose money is out. They outlive their screens, so that no bill is paid twice. */
class PaymentStore {
  /** Payments that are under way, by their tables' keys; deliveries have an id of their own. */
  readonly pendingPlaces = new Observable<Readonly<Record<string, PaymentState>>>({});
  private readonly paymentsByBill = new Map<string, BillPayment>();

  constructor(readonly folder: EncryptedFolder) {
    void this.deleteOldPayments();
  }

  /** Removes payments that were sent more than two days ago: nobody asks for them any more. */
  private async deleteOldPayments(): Promise<void> {
    for (const name of await this.folder.names()) {
      const sent = await this.folder.read<SentPayment>(name);
      if (sent && Date.now() - sent.at > OLD_MS) await this.folder.remove(name);
    }
  }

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
    till.pendingPayment.watch(tell);
    till.isSaving.watch(tell);
    return till;
  }

  /** Waits for payments of other guests at this table that are being stored: they change what is left to pay. */
  async waitForOtherPayments(wanted: BillId): Promise<void> {
    for (const [name, till] of this.paymentsByBill)
      if (name !== billNameOf(wanted) && sameKey(till.screenParams.order!._key, wanted.order!._key))
        await till.isSaving.until(isSaving => !isSaving);
  }

  /** Notes how the payments of a table stand. Several guests can pay there at once, each his own bill. */
  private notePaymentState(id: string): void {
    const { [id]: before, ...others } = this.pendingPlaces.get();
    const own = [...this.paymentsByBill.values()].filter(till => placeIdOf(till) === id);
    const isOut = own.some(till => till.pendingPayment.get());
    const now = own.some(till => till.isSaving.get()) ? 'sending' : isOut ? 'unknown' : undefined;
    if (now !== before) this.pendingPlaces.set(now ? { ...others, [id]: now } : others);
  }

  /** Looks what became of payments without an answer. */
  async checkPendingPayments(): Promise<void> {
    for (const till of this.paymentsByBill.values()) await till.checkPendingPayment();
  }
}

let current: PaymentStore | undefined;

/** The tills of the user who is logged in now. */
export function userPayments(): PaymentStore {
  const folder = new EncryptedFolder('payment', 'Avans');
  if (current?.folder.namePrefix !== folder.namePrefix) current = new PaymentStore(folder);
  return current;
}
