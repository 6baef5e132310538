import { data } from '@/core/data';
import { showWhileWaiting } from '@/core/infoPanel';
import { type Key, keyNumber, keyText } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { large } from '@/framework/question/confirmationRules';
import { confirmWithLines } from '@/framework/question/saveConfirmation';
import { describeBill, isSameBill } from '@/restaurant/board/boardTables';
import type { OpenTable } from '@/restaurant/openTable/openTable';
import { lineArguments, type OrderLine } from '@/restaurant/order/orderLine';
import { CHANGE_OPTIONS } from '@/restaurant/shared/restaurantCalls';
import { ensurePart, printArguments, type RestaurantData } from '@/restaurant/shared/restaurantData';
import { runUnlessBusy } from '@/restaurant/shared/runUnlessBusy';
import type { Hall, Row } from '@/restaurant/shared/types';
import type { Bill } from './billAmounts';

interface PaymentToSend {
  restaurantData: RestaurantData;
  hall: Hall;
  bill: Pick<Bill, 'methods' | 'change'>;
  /** Number of the person who pays, 0 for all. */
  person: number;
  /** A stored order. Without one, `sale` has the lines of a sale over the counter. */
  order?: { _key: Key; _key_rst_masa?: Key };
  sale?: readonly OrderLine[];
  isDelivery?: boolean;
  box: Key;
  account: Key;
  card: Key;
  /** O: one line, D: all lines, -: none. */
  billing?: string;
  /** The money is taken in advance, and the bill stays open. */
  advance?: boolean;
  /** What the terminal has answered about the money that it took. */
  receipt?: Row;
}

/**
 * Returns a payment in the form in which the server takes it. A sale over the counter brings its lines: both are stored
 * together or not at all.
 */
export function paymentArguments({
  restaurantData,
  hall,
  bill,
  person,
  order,
  sale = [],
  ...p
}: PaymentToSend): Row {
  const table = order?._key_rst_masa ?? 0;
  const isSale = !order;
  const hall_ = { _key_rst_masa: keyNumber(table), _key_rst_salon: hall._key };
  return {
    __siparisler: sale.map(lineArguments),
    __tahsilatlar: {
      ...hall_,
      _faturala: !!p.billing && p.billing !== '-',
      ...(p.billing && p.billing !== '-' && { faturalamaturu: p.billing }),
      _key_ote_poskarti: keyNumber(p.card),
      _key_scf_carikart: keyNumber(p.account),
      _key_scf_kasa: keyNumber(p.box),
      _odemeler: bill.methods
        .filter(method => toBigOrZero(method.tutar).gt(0))
        .map(method => ({
          _key_scf_odeme_plani: method._key,
          _key_sis_doviz: method._key_sis_doviz,
          dovizkuru: Number(method.kur),
          turu: method.turu,
          tutar: Number(method.tutar),
        })),
      paraustuyerel: Number(bill.change),
      secilikisi: person,
      siparisturu: 1,
      ...(p.advance && { onodeme: true }),
      ...p.receipt,
    },
    ...hall_,
    ...(order && { _key_rst_siparis: order._key }),
    kisisayisi: 1,
    kullaniciyatanimlisube: data.ontanimli_sube_key,
    siparisturu: isSale ? 'S' : p.isDelivery ? 'P' : 'M',
    ...printArguments(restaurantData),
  };
}

/** Sends a payment, without looking whether it is there already. */
export const sendPayment = (app: AppServices, wanted: PaymentToSend): Promise<CallOutcome> =>
  app.callServer('rst_selfservis_ekle', { kart: paymentArguments(wanted) }, CHANGE_OPTIONS);

/**
 * Asks the waiter whether to close the order of a table that nobody pays for, closes it and tells him the outcome.
 * Reads the table before: if the bill has changed, asks again; if it can't be read, closes nothing. `title`: that of
 * the question.
 */
export async function confirmAndCloseUnpayable(open: OpenTable, title = 'Tahsilat'): Promise<void> {
  const { order, restaurantData, screenParams } = open;
  const question = [title, 'Hesap kapatılsın mı?', 'Hesabı Kapat'] as const;
  const isAgreed = await confirmWithLines(open.app, question, large(describeBill(order)));
  if (!isAgreed || !(await ensurePart(restaurantData, 'payment'))) return;
  if (!(await runUnlessBusy(open.isBusy, () => showWhileWaiting(open.reload())))) return;
  if (!isSameBill(open.order, order)) return confirmAndCloseUnpayable(open, 'Bu Arada Değişmiş');
  const bill = { methods: [], change: '0' };
  await open.sendChange(() =>
    sendPayment(open.app, {
      restaurantData,
      hall: screenParams.hall,
      bill,
      person: 0,
      order,
      box: restaurantData.cashBox,
      account: keyText(order._key_scf_carikart),
      card: 0,
    }),
  );
}
