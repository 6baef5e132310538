import { type Key, keyNumber, keyText, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { TableOrderLine } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { isPaymentFor, pendingSales, saleAmount, type TerminalSale } from '@/framework/payment/pendingSales';
import { describeTakenPayment } from '@/framework/payment/takePayment';
import { fetchUnpaidOf } from '@/restaurant/openTable/unpaidLines';
import { fetchTableBill, personName } from './billToPay';
import type { BillLine } from './terminalPayment';

/**
 * Returns the name under which the terminal's payments for a person's bill are stored, so that a second try finds what
 * it has taken already. It must not change.
 */
export const terminalBillId = (orderOrSale: string, person: number): string => `${orderOrSale}-${person}`;

/**
 * A card that the terminal has charged, or may have, and whose payment isn't known to be stored. Only the device that
 * has charged it knows: a colleague who takes cash for the same dishes on his own isn't asked.
 */
interface ChargedCard {
  sale: TerminalSale;
  /** Whether nothing is left to pay with it: its bill is closed, or has got this amount in advance. */
  isSettled: boolean;
  /** How much of what it was charged for stands on the bill that is being paid. */
  dishesHere: 'all' | 'some' | 'none';
}

/** Returns the line with the same key as this one. */
const findSame = <T extends { _key?: Key }>(lines: readonly T[], { _key }: { _key?: Key }): T | undefined =>
  lines.find(line => sameKey(line._key, _key));

/** Returns whether a bill has got what this card was charged as money in advance since then. */
const isPaidInAdvance = (sale: TerminalSale, lines: readonly BillLine[]): boolean =>
  lines.some(
    line =>
      line.kalemturu === 'O' &&
      !findSame(sale.bill!.lines, line) &&
      toBigOrZero(saleAmount(sale)).eq(toBigOrZero(line.tutari).abs()),
  );

/**
 * Fetches the lines of the bill that a card was charged for, and of those to which its dishes were moved. `unpaid`:
 * these dishes, as they are now. A bill without an answer is left out, and the waiter isn't told.
 */
async function fetchChargedBill(
  app: AppServices,
  { session }: TerminalSale,
  unpaid: readonly TableOrderLine[],
): Promise<readonly BillLine[]> {
  const [order, person] = session.split('-');
  const orders = new Set([order, ...unpaid.map(line => keyText(line._key_rst_siparis))]);
  const bills = await Promise.all(
    [...orders].map(one => fetchTableBill(app, keyNumber(one), Number(person), true)),
  );
  return bills.flatMap(bill => ('due' in bill ? bill.lines : []));
}

/**
 * Fetches what has become of the dishes that cards were charged for: they may have been moved, or their table joined to
 * another one. `id` and `lines`: the bill that is being paid. Without an answer, which the waiter isn't told, any of
 * them may have been moved.
 */
async function fetchChargedCards(
  app: AppServices,
  id: string,
  lines: readonly BillLine[],
): Promise<ChargedCard[]> {
  const sales = await pendingSales.list();
  const chargedKeys = sales.flatMap(({ bill }) => bill?.lines.map(line => line._key) ?? []);
  const unpaid = await fetchUnpaidOf(app, chargedKeys, { silent: true, ms: 20_000 });
  const fetchCard = async (sale: TerminalSale): Promise<ChargedCard> => {
    const charged = sale.bill?.lines ?? [];
    const stillUnpaid = unpaid?.filter(line => findSame(charged, line)) ?? [];
    const isClosed = !!unpaid && !stillUnpaid.length;
    const fetchBill = async () => (sale.session === id ? lines : fetchChargedBill(app, sale, stillUnpaid));
    const otherLines = lines.filter(line => !findSame(charged, line));
    // A part of a line gets a key of its own when it is moved, and less is left of the line.
    const reducedLines = charged.filter(line =>
      toBigOrZero(findSame(stillUnpaid, line)?.miktar).lt(toBigOrZero(line.miktar)),
    );
    const hasPart = otherLines.some(({ stokadi }) => reducedLines.some(line => line.stokadi === stokadi));
    const hasAll = charged.length > 0 && charged.every(line => findSame(lines, line));
    const hasSome = otherLines.length < lines.length || hasPart;
    return {
      sale,
      isSettled: charged.length > 0 && (isClosed || isPaidInAdvance(sale, await fetchBill())),
      dishesHere: hasAll ? 'all' : hasSome ? 'some' : 'none',
    };
  };
  return Promise.all(sales.map(fetchCard));
}

/** Returns what the terminal has taken, or may have, and for which bill. */
const describeCharge = async ({ session, bill }: TerminalSale): Promise<string> =>
  `${bill?.name ?? personName(Number(session.split('-')[1]))}: ${await describeTakenPayment({ _key: session })}`;

const SETTLED = 'Bu tutar hesapta ödenmiş görünüyor. Parayı başkası da aldıysa cihazdaki ödemeyi iptal edin.';

/**
 * Looks what the terminal has taken before, so that the next payment of this bill counts it: a card that was charged
 * for dishes that are on this bill by now pays this bill. Tells the waiter of each card whose own bill is paid, and
 * forgets it. False if he leaves that question.
 */
export async function settleChargedCards(
  app: AppServices,
  id: string,
  lines: readonly BillLine[],
): Promise<boolean> {
  const cards = await fetchChargedCards(app, id, lines);
  for (const { sale } of cards.filter(card => card.isSettled)) {
    const text = `${await describeCharge(sale)}\n${translate._(SETTLED)}`;
    if (!(await app.askUser('Ödeme Cihazı', text, ['Tamam'], 'Warning'))) return false;
    await pendingSales.delete(sale.id);
  }
  const open = cards.filter(card => !card.isSettled);
  const moved = open.find(card => card.dishesHere === 'all');
  // One at a time: once this bill is paid, all that is stored under its name is forgotten.
  if (moved && !open.some(({ sale }) => isPaymentFor(sale, { _key: id })))
    await pendingSales.save({ ...moved.sale, session: id });
  return true;
}

/**
 * Returns what the terminal has taken, or was asked to take, for a bill that isn't closed yet: "275". Undefined for
 * nothing.
 */
export async function amountTakenByTerminal(id: string): Promise<string | undefined> {
  const sale = (await pendingSales.list()).find(one => isPaymentFor(one, { _key: id }));
  return sale && saleAmount(sale);
}

const PAY_ONCE =
  '"Pavo\'ya Fiş Gönder" açıkken tahsil ederseniz müşteriden yeniden para alınmaz. Cihazdaki ödeme iptal edildiyse devam edin.';
const PAID_ELSEWHERE =
  'Aynı misafirden yeniden para almayın: ödediği ürünlerin hesabını "Pavo\'ya Fiş Gönder" açıkken tahsil edin. Şimdi ödeyen başka misafir mi?';

/**
 * Asks the waiter whether to go on if the terminal has taken money for this order that isn't booked, on this bill or on
 * another split of it, or for dishes that were on another table then: the guest could pay twice. The terminal's payment
 * is forgotten if he says that it was cancelled there, and stays if another guest is paying now.
 */
export async function confirmPayingWithoutTerminal(
  app: AppServices,
  id: string,
  lines: readonly BillLine[],
): Promise<boolean> {
  const [order] = id.split('-');
  for (const { sale, isSettled, dishesHere } of await fetchChargedCards(app, id, lines)) {
    const { session } = sale;
    // An invoice's session has no person.
    const [other, person] = session.split('-');
    const isOfOrder = other === order && !!person;
    if (isSettled || (!isOfOrder && dishesHere === 'none')) continue;
    const isOwn = session === id;
    const taken = isOwn ? await describeTakenPayment({ _key: id }) : await describeCharge(sale);
    const text = `${taken}\n${translate._(isOwn ? PAY_ONCE : PAID_ELSEWHERE)}`;
    const choices = isOwn ? ['Vazgeç', 'Devam Et'] : ['Vazgeç', 'Başka Misafir', 'Cihazda İptal Edildi'];
    const answer = await app.askUser('Ödeme Cihazı', text, choices, 'Warning');
    if (!answer || answer === 'Vazgeç') return false;
    if (answer !== 'Başka Misafir') await deleteTerminalPayment(session);
  }
  return true;
}

/** Forgets what the terminal has taken for a bill, to be called once the bill is closed. */
export const deleteTerminalPayment = (id: string): Promise<void> =>
  pendingSales.deletePaymentsFor({ _key: id });
