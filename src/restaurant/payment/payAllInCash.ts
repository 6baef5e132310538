import { data } from '@/core/data';
import { appServices } from '@/framework/appServices';
import { askWhichRecord } from '@/restaurant/order/waiterQuestions';
import { mainCurrencyKey } from '@/restaurant/shared/amounts';
import { createBill, withPayment } from './billAmounts';
import { BillPayment } from './billPayment';
import type { PaymentParams } from './billToPay';

const nobody = async () => undefined;

/**
 * Pays a whole sale over the counter in cash, without opening the payment screen or asking for the amount, and tells
 * the waiter the outcome. If it fails, the sale stays as it was entered.
 */
export async function payAllInCash(screenParams: PaymentParams): Promise<void> {
  const till = new BillPayment(screenParams, appServices, {
    askForAmount: nobody,
    pickAccount: nobody,
    pickGuestCard: nobody,
    askWhichRecord,
  });
  const cash = {
    id: 'cash',
    _key: 0,
    aciklama: `NAKİT - ${data.anadovizadi}`,
    _key_sis_doviz: mainCurrencyKey(),
    kur: '1',
    turu: 'P' as const,
    tutar: '0',
  };
  till.entry.account.set({ _key: screenParams.info?._key_scf_carikart });
  till.entry.guestCard.set({ _key: screenParams.info?._key_ote_poskarti });
  const bill = createBill(till.entry.bill.get().due, [cash]);
  till.entry.bill.set(withPayment(bill, cash.id, bill.due));
  await till.save();
}
