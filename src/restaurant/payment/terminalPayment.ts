import { type Key, keyText } from '@/core/keys';
import { type Big, toBigOrZero } from '@/core/numbers';
import type { PaymentPlan } from '@/core/records/accounts';
import type { TableOrderLine } from '@/core/records/restaurant';
import type { Decimal, Linked } from '@/core/records/values';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { createSaleRequest, type PlanPayment, paymentTypeCode } from '@/framework/payment/saleRequest';
import { takePayment } from '@/framework/payment/takePayment';
import { totalAmount } from '@/restaurant/shared/amounts';
import type { Services } from '@/restaurant/shared/restaurantData';
import type { Row } from '@/restaurant/shared/types';
import type { Bill, PaymentMethod } from './billAmounts';

/** A line of a bill: of a stored order, or of a sale over the counter that isn't stored yet. */
export interface BillLine {
  _key?: Key;
  kalemturu?: TableOrderLine['kalemturu'];
  yiyecekicecek?: string;
  /** Name of the dish in a stored line; `stokaciklamasi` in one that isn't stored yet. */
  stokadi?: string;
  stokaciklamasi?: string;
  miktar?: Decimal;
  kdv?: Decimal;
  tutari: Decimal;
  _key_rst_kampanya?: Key | Linked;
}

interface TerminalPayment {
  /** See `terminalBillId`. */
  id: string;
  /** What the waiter knows the bill by; see `billName`. */
  name: string;
  bill: Bill;
  lines: readonly BillLine[];
  /** O: food, drinks and cover in one line each; else every dish. */
  billing: string;
  services: Services;
}

/**
 * Returns a line of the receipt with a name (`aciklama`), a VAT rate in percent, an amount with VAT in the main
 * currency, and a quantity. The price of one piece is computed.
 */
const createSaleItem = (aciklama: unknown, kdv: unknown, tutari: Big, miktar: unknown = 1): Row => ({
  _key_kalemturu: { aciklama },
  kdv,
  miktar,
  birimfiyati: tutari.div(toBigOrZero(miktar).eq(0) ? 1 : toBigOrZero(miktar)).toFixed(),
  dovizkuru: 1,
  tutari: tutari.toFixed(2),
});

/** The services under which a bill is booked, and what they are called where the company has no card for one. */
const ROLES = { yiyecek: 'Yiyecek', icecek: 'İçecek', kuver: 'Küver' };
type Role = keyof typeof ROLES;
/** Returns whether a line is food, a drink or a cover. */
const serviceRoleOf = ({ kalemturu, yiyecekicecek }: BillLine): Role =>
  kalemturu === 'K' ? 'kuver' : yiyecekicecek === 'I' ? 'icecek' : 'yiyecek';

/**
 * Returns a line's VAT rate in percent, or else that of its service. Undefined if neither is set: then no receipt can
 * be printed.
 */
const taxRateOf = (line: BillLine, services: Services): string | undefined => {
  const rate = [line.kdv, services[`${serviceRoleOf(line)}HizmetKdv`]].find(one => toBigOrZero(one).gt(0));
  return rate && toBigOrZero(rate).toFixed();
};

/** Returns what the terminal has to take, for each payment plan, in the main currency. */
const planPaymentsOf = ({ methods }: Bill): { method: PaymentMethod; tutari: string }[] =>
  methods
    .filter(method => method.turu === 'X' && toBigOrZero(method.tutar).gt(0))
    .map(method => ({ method, tutari: toBigOrZero(method.tutar).times(toBigOrZero(method.kur)).toFixed(2) }));

/** Returns the lines with an amount above 0. */
const soldLines = (lines: readonly BillLine[]) => lines.filter(line => toBigOrZero(line.tutari).gt(0));

/**
 * Returns the bill as the terminal takes it: the lines of the receipt, and what is to be paid by card in the main
 * currency.
 */
function createSaleDocument({ id, bill, lines, billing, services }: TerminalPayment): Row & { _key: Key } {
  const sold = soldLines(lines);
  const sums = Map.groupBy(sold, line => [serviceRoleOf(line), taxRateOf(line, services)].join());
  const m_kalemler =
    billing === 'O'
      ? [...sums.values()].map(own => {
          const role = serviceRoleOf(own[0]!);
          return createSaleItem(
            services[`${role}HizmetAck`] ?? ROLES[role],
            taxRateOf(own[0]!, services),
            totalAmount(own),
          );
        })
      : sold.map(line =>
          createSaleItem(
            line.stokadi ?? line.stokaciklamasi,
            taxRateOf(line, services),
            toBigOrZero(line.tutari),
            line.miktar,
          ),
        );
  return {
    _key: id,
    net: totalAmount(planPaymentsOf(bill)).toFixed(2),
    m_kalemler,
    // A guest without a name.
    _key_scf_carikart: { tckimlikno: '11111111111' },
  };
}

/**
 * Has the terminal take the card payments of a bill, and returns what it has answered; the caller stores the payment on
 * the server. If the terminal has taken them at an earlier try, it takes nothing, and returns that answer. Undefined if
 * it has taken nothing or another amount, or if a VAT rate is missing; the waiter was told.
 */
export async function payWithTerminal(app: AppServices, paid: TerminalPayment): Promise<Row | undefined> {
  const untaxed = soldLines(paid.lines).find(line => !taxRateOf(line, paid.services));
  if (untaxed) {
    const text = `${untaxed.stokadi ?? untaxed.stokaciklamasi}: ${translate._('KDV oranı tanımlı değil, fiş kesilemez.')}`;
    await app.askUser('Hata', text, ['Tamam'], 'Information');
    return undefined;
  }
  const document = createSaleDocument(paid);
  const said: Row = {};
  const session = {
    document,
    changeHeader: async (field: string, value: unknown) => {
      said[field] = value;
      return { state: 'done' as const, reply: { code: 200 } };
    },
  };
  const message = async () => {
    const payments: PlanPayment[] = [];
    for (const { method, tutari } of planPaymentsOf(paid.bill)) {
      const plan = await fetchPlan(app, method._key);
      if (!plan || paymentTypeCode(plan) === 'refused') {
        const why = plan
          ? 'Yemek Kartı Multinet ya da Metropol olmalıdır!'
          : 'Ödeme planı okunamadı, ödeme başlatılmadı.';
        await app.askUser('Hata', why, ['Tamam'], 'Information');
        return undefined;
      }
      payments.push({ plan, amount: tutari });
    }
    return createSaleRequest(document, {}, payments);
  };
  const lines = paid.lines.flatMap(({ _key, stokadi, miktar }) => (_key ? [{ _key, stokadi, miktar }] : []));
  const uuid = await takePayment({ ...app, session, bill: { name: paid.name, lines } }, message);
  return uuid === undefined ? undefined : { ...said, uuid };
}

async function fetchPlan(app: AppServices, key: Key): Promise<PaymentPlan | undefined> {
  return resultOf(await app.callServer('scf_odeme_plani_getir', { key: keyText(key), params: '' }));
}
