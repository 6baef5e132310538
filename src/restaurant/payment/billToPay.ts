import { isYes } from '@/core/flags';
import { type Key, keyText } from '@/core/keys';
import type { OpenOrder, RestaurantOrder, TableOrderLine } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { type CallOutcome, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { linesOfPerson } from '@/restaurant/board/boardTables';
import type { SaleToPay } from '@/restaurant/order/counterSale';
import { totalAmount } from '@/restaurant/shared/amounts';
import { restaurantCalls } from '@/restaurant/shared/restaurantCalls';
import type { RestaurantData } from '@/restaurant/shared/restaurantData';
import type { Hall, Table } from '@/restaurant/shared/types';
import type { BillLine } from './terminalPayment';

/** The bill that the payment screen is opened for. */
export interface PaymentParams {
  restaurantData: RestaurantData;
  hall: Hall;
  /** A stored order: of a table, or a delivery. */
  order?: Pick<OpenOrder, '_key' | '_key_scf_carikart' | '_key_ote_poskarti'> & { _key_rst_masa?: Key };
  table?: Table;
  /** Number of the person whose bill is paid, 0 for all. */
  person: number;
  lines?: readonly TableOrderLine[];
  /** Lines with money that was paid in advance. */
  prepaid?: readonly TableOrderLine[];
  /** A sale over the counter, which is stored together with its payment. */
  sale?: SaleToPay;
  info?: { _key_scf_carikart: Key; _key_ote_poskarti: Key };
  /** What is to be paid, if it isn't the total of the lines. */
  due?: string;
  kind?: 'table' | 'counter' | 'delivery';
  /** Money is taken in advance, and the bill stays open. */
  advance?: true;
  /** The first tap on a payment method pays all. */
  atOnce?: boolean;
  /** Names the bill where the title doesn't: its number first, then the customer. */
  about?: readonly string[];
}

/** Returns what is paid: a table, a sale over the counter, or a delivery. */
export const billKindOf = ({ kind, order }: PaymentParams) => kind ?? (order ? 'table' : 'counter');

/** Returns the name of the table or order, "" if it has none. */
function placeName({ table, about, sale }: PaymentParams): string {
  if (table) return `${translate._('Masa')} ${table.masano}`;
  return about?.[0] ?? (sale ? translate._('Self Servis') : '');
}

/** Returns the beginning of messages about the bill: "Masa 5: ", "" if it has no name. */
export function billPrefix(params: PaymentParams): string {
  const name = placeName(params);
  return name && `${name}: `;
}

/** Returns the name of one person's part of a bill, or of the whole of it if `person` is 0. */
export const personName = (person: number): string =>
  person ? `${translate._('Hesap')} ${person}` : translate._('Tüm Masa');

/** Returns what the waiter knows the bill by when he is asked about it on another one: "Masa 5, Hesap 2". */
export const billName = (params: PaymentParams): string =>
  params.table ? `${placeName(params)}, ${personName(params.person)}` : placeName(params);

/** What is still to be paid, as the server has it now. */
export interface CurrentBill {
  /** In the main currency; "0" without lines if it is paid. */
  due: string;
  lines: readonly BillLine[];
  /** Lines with money that was paid in advance. */
  prepaid: readonly TableOrderLine[];
}

/**
 * Fetches the bill of one person at a table, or of all if `person` is 0. If the server doesn't answer or refuses,
 * returns that outcome; the waiter was told unless `silent`.
 */
export async function fetchTableBill(
  app: AppServices,
  order: Key,
  person: number,
  silent = false,
): Promise<(CurrentBill & { lines: readonly TableOrderLine[] }) | CallOutcome> {
  const read = await restaurantCalls(app).fetchBill(order, silent);
  const now = resultOf(read);
  if (!now) return read;
  const lines = linesOfPerson(now.__kalemler ?? [], person);
  return {
    due: totalAmount(lines).toFixed(2),
    lines,
    prepaid: linesOfPerson(now.__onodemekalemler ?? [], person),
  };
}

/**
 * Fetches the bill of a delivery; failures as in `fetchTableBill`. If it is paid, `due` is "0" and there are no lines.
 * `shown` stands for what the server leaves out.
 */
export async function fetchDeliveryBill(
  app: AppServices,
  order: Key,
  shown: Pick<CurrentBill, 'due' | 'lines'>,
  silent = false,
): Promise<CurrentBill | CallOutcome> {
  const read = await app.callServer<RestaurantOrder>(
    'rst_siparis_getir',
    { key: keyText(order) },
    { silent },
  );
  const now = resultOf(read);
  if (!now) return read;
  if (isYes(now.paketsiparisodemesialindi)) return { due: '0', lines: [], prepaid: [] };
  const { tumsiparistutari = shown.due, m_kalemler = shown.lines } = now;
  return { due: String(tumsiparistutari), lines: m_kalemler, prepaid: [] };
}
