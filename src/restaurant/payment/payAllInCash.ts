import { data } from '@/core/data';
import { appServices } from '@/framework/appServices';
import { isThere } from '@/restaurant/order/waiterQuestions';
import { mainCurrency } from '@/restaurant/shared/amounts';
import { openBill, pay } from './billAmounts';
import { Collection, type CollectionOpening } from './billPayment';

const nobody = async () => undefined;

/** The whole sum in cash, without the till: the commonest sale over a counter. */
export async function payCash(opening: CollectionOpening): Promise<void> {
  const till = new Collection(opening, appServices, {
    amount: nobody,
    account: nobody,
    card: nobody,
    isThere,
  });
  const cash = {
    id: 'cash',
    _key: 0,
    aciklama: `NAKİT - ${data.anadovizadi}`,
    _key_sis_doviz: mainCurrency(),
    kur: '1',
    turu: 'P' as const,
    tutar: '0',
  };
  till.account.set({ _key: opening.info?._key_scf_carikart });
  till.card.set({ _key: opening.info?._key_ote_poskarti });
  const bill = openBill(till.bill.get().due, [cash]);
  till.bill.set(pay(bill, cash.id, bill.due));
  await till.save();
}
