import { data } from '@/core/data';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { Big, divideOrZero, sumField, toBigOrZero } from '@/core/numbers';
import type { PaymentPlanRow } from '@/core/records/accounts';
import type { CashBox } from '@/core/records/cash';
import type { Agency, DepositSlipRow, FolioMovement, StayBalance, StayTotals } from '@/core/records/hotel';
import type { CurrencyRow } from '@/core/records/system';
import type { Decimal, Linked } from '@/core/records/values';
import type { Form, NewValues } from '@/framework/form/types';
import type { Payer } from '@/framework/records/hotelStay';

/** What a stay owes at the check-out. Amounts below 0 are owed to the guest or the agency. */
export interface Balances {
  /** What the guest owes, by currency. */
  extras: { name: string; amount: string }[];
  /** The same in all, in the main currency. */
  extra: string;
  /**
   * What the agency owes, with the name of the currency. Only one balance can be closed, so what is open in several
   * currencies is in the main one.
   */
  agency: { name: string; amount: string };
  /** What guest and agency owe together, in the main currency. */
  total: string;
}

/** A payment at the desk, as a line of the check-out form. */
export interface CheckOutPayment {
  /** Amount in the payment's currency. */
  tutar: Decimal;
  /** The same in the main currency. */
  yereltutar: Decimal;
  _key_sis_doviz: Key;
  /** Exchange rate to the main currency. */
  dovizkuru: Decimal;
  /** Whose balance it pays. */
  odemeturu: Payer;
  _key_scf_odeme_plani: Key;
  _key_scf_kasa: Linked<CashBox>;
  aciklama: string;
  /** Name of the currency. */
  doviz?: string;
  /** Key of the cash box's currency. */
  kasadovizi?: Key;
  /** Name of the payment plan, for the payment's card. */
  odemeplani?: string;
}

/** The record of the check-out form: the stay with all that it owes, and what the form needs to know besides. */
export interface CheckOut {
  _key: Key;
  rezno: string;
  /** Number of the room. */
  odano: string;
  /** Names of all guests. */
  misafir: string;
  /** The note for the check-out. */
  coutnotu: string;
  agency: Linked<Agency>;
  /** What the server says is owed. */
  shown: Balances;
  /** What is owed: `shown`, with what an earlier try on this device has closed. */
  balances: Balances;
  /** `balances` as one text, by which the form notices that they have changed. */
  hesap: string;
  /** The user hasn't said which of two balances is right. */
  isUnsure: boolean;
  /** The balances, as in `hesap`, that the user has agreed to close. */
  closes?: string;
  /** What is owed by currency, of the guest ("E") and the agency ("A"). */
  accounts: Record<Payer, StayBalance[]>;
  /** The user's own cash box. */
  box?: Linked<CashBox>;
  /** What was charged to the room. Undefined if that couldn't be read. */
  charges?: FolioMovement[];
  /** Deposits that the guest hasn't got back. Undefined if that couldn't be read. */
  deposits?: DepositSlipRow[];
  plans: PaymentPlanRow[];
  currencies: CurrencyRow[];
  /** The cash box for what is closed without a payment. */
  _key_scf_kasa?: Linked<CashBox>;
  m_odemeler: CheckOutPayment[];
}
/** The open check-out form, as rules and checks see it. */
export type OpenCheckOut = Form<CheckOut>;
type PaymentValues = NewValues<CheckOutPayment>;

/** Something that a check-out books: a payment, or what closes the rest of a balance. */
export interface CheckOutMovement {
  _key: 0;
  _key_ote_rezervasyonkarti_misafir: 0;
  _key_scf_banka_odeme_plani: null;
  _key_scf_odeme_plani: Key | null;
  _key_scf_kasa: Key;
  _key_sis_doviz: Key;
  dovizkuru: Decimal;
  aciklama: string;
  /** OTAH: a payment, K: the agency's balance is closed. */
  fisturu: 'OTAH' | 'K';
  /** Whose balance it is about. */
  odemeturu: Payer;
  /** Amount in its currency. */
  tutar: Decimal;
  /** The same in the main currency. */
  yereltutar: Decimal;
}

export const PAYMENTS = 'm_odemeler';
/** Returns what the stay owes before the payments in the form. */
export const balancesIn = (form: OpenCheckOut): Balances => form.record.balances!;

/** Returns the balances as one text. Another text means that somebody has charged or collected something. */
export const balancesText = ({ extra, agency }: Balances): string =>
  [extra, agency.amount, toBigOrZero(agency.amount).eq(0) ? '' : agency.name].join(' ').trim();

/**
 * Returns whether the check-out closes both balances without a payment. False again if the balances have changed since
 * the user has agreed to that.
 */
export const closesBalances = (form: OpenCheckOut): boolean =>
  (form.values.$closes ?? form.record.closes) === form.values.hesap;
/** Returns the sum of the payments in the form, in the main currency. */
export const totalPaid = (form: OpenCheckOut): Big => sumField(form.lines(PAYMENTS), 'yereltutar');

/** Guest and agency, in the order in which their balances are closed. */
export const PAYERS = ['E', 'A'] as const;
/** Returns the payments of one payer. Payments that name nobody are the guest's. */
export const paymentsOf = <P extends Pick<PaymentValues, 'odemeturu'>>(
  payer: Payer,
  payments: readonly P[],
): P[] => payments.filter(({ odemeturu = 'E' }) => odemeturu === payer);

const positiveOrZero = (sum: Big): Big => (sum.gt(0) ? sum : new Big(0));
/** Returns what the payer owes before any payment, in the main currency. */
const balanceOf = (payer: Payer, { extra, total }: Balances): Big =>
  payer === 'E' ? toBigOrZero(extra) : toBigOrZero(total).minus(toBigOrZero(extra));

/**
 * Returns what is still open of the payer's balance after the payments, in the main currency. 0 if too much is paid;
 * below 0 only if he was owed money before. Nobody pays for the other.
 */
export function openBalance(payer: Payer, payments: readonly PaymentValues[], balances: Balances): Big {
  const owed = balanceOf(payer, balances);
  return owed.gt(0) ? positiveOrZero(owed.minus(sumField(paymentsOf(payer, payments), 'yereltutar'))) : owed;
}
/** Returns what is still open of the agency's balance, in the balance's own currency with three decimals. */
export const openAgencyAmount = (payments: readonly PaymentValues[], balances: Balances): Big =>
  divideOrZero(
    toBigOrZero(balances.agency.amount).times(openBalance('A', payments, balances)),
    balanceOf('A', balances),
  ).round(3);
/**
 * Returns what guest and agency still have to pay after the payments in the form, in the main currency. What one of
 * them has paid too much doesn't lower what the other owes. 0 if the check-out closes the balances unpaid. Below 0 if
 * nobody owes anything and somebody gets money back.
 */
export function totalOpen(form: OpenCheckOut): Big {
  if (closesBalances(form)) return new Big(0);
  const open = PAYERS.map(payer => openBalance(payer, form.lines(PAYMENTS), balancesIn(form)));
  const owed = open.filter(sum => sum.gt(0));
  return (owed.length ? owed : open).reduce((all, sum) => all.plus(sum));
}

/**
 * Returns the change for payments that exceed what is owed, in the main currency. `payers`: whose payments count, by
 * default both. Money that was owed to a guest before isn't change.
 */
export const changeToGive = (form: OpenCheckOut, payers: readonly Payer[] = PAYERS): Big =>
  payers.reduce((all, payer) => {
    const paid = sumField(paymentsOf(payer, form.lines(PAYMENTS)), 'yereltutar');
    return all.plus(positiveOrZero(paid.minus(positiveOrZero(balanceOf(payer, balancesIn(form))))));
  }, new Big(0));

/** Returns debit less credit of a row, 0 without one. */
const balanceOfRow = (row: CurrencyBalance | undefined): Big =>
  toBigOrZero(row?.alt_borc).minus(toBigOrZero(row?.alt_alacak));

/** What is owed in one currency. */
type CurrencyBalance = Pick<StayBalance, 'dovizadi' | 'alt_borc' | 'alt_alacak'>;

/**
 * Returns the balances made from the server's three answers: what the guest owes by currency, what guest and agency owe
 * in the main currency, and what the agency owes by currency. Undefined if an answer is missing, because an unread
 * balance isn't a balance of 0.
 */
export function parseBalances(
  extras: CurrencyBalance[] | undefined,
  totals: StayTotals[] | undefined,
  agency: CurrencyBalance[] | undefined,
): Balances | undefined {
  if (!Array.isArray(extras) || !Array.isArray(agency)) return undefined;
  const sum = Array.isArray(totals) ? totals[0] : undefined;
  if (sum?.ekstrabakiyesi === undefined || sum.acentabakiyesi === undefined) return undefined;
  const [owed = agency[0], ...more] = agency.filter(row => !balanceOfRow(row).eq(0));
  return {
    extras: extras.map(row => ({ name: String(row.dovizadi ?? ''), amount: balanceOfRow(row).toFixed() })),
    extra: toBigOrZero(sum.ekstrabakiyesi).toFixed(),
    agency: more.length
      ? { name: data.anadovizadi, amount: toBigOrZero(sum.acentabakiyesi).toFixed() }
      : { name: owed?.dovizadi || data.anadovizadi, amount: balanceOfRow(owed).toFixed() },
    total: toBigOrZero(sum.ekstrabakiyesi).plus(toBigOrZero(sum.acentabakiyesi)).toFixed(),
  };
}

/** Returns a copy of the balances in which the payer's is 0, with a total that has only the other one. */
export const withoutBalance = (balances: Balances, payer: 'E' | 'A'): Balances =>
  payer === 'E'
    ? {
        ...balances,
        extras: [],
        extra: '0',
        total: toBigOrZero(balances.total).minus(toBigOrZero(balances.extra)).toFixed(),
      }
    : { ...balances, agency: { ...balances.agency, amount: '0' }, total: balances.extra };

/** Returns `all` plus what has been added between `before` and `now`. */
const addDifference = (all: unknown, before: unknown, now: unknown): string =>
  toBigOrZero(all).plus(toBigOrZero(now)).minus(toBigOrZero(before)).toFixed();

/**
 * Returns what a stay owes in all: what it owed at first (`all`), and what has been charged or paid since. The server
 * leaves out balances that were closed: of 100 it told 60 (`before`) and now tells 75 (`now`), so 115 are owed.
 */
export function addNewCharges(all: Balances, before: Balances, now: Balances): Balances {
  /** Returns what the guest owes in a currency, given by its name. */
  const guestOwesIn = ({ extras }: Balances, name: string) =>
    extras.find(extra => extra.name === name)?.amount;
  const extra = addDifference(all.extra, before.extra, now.extra);
  const total = addDifference(all.total, before.total, now.total);
  const owing = [all, before, now].map(({ agency }) => agency).filter(one => !toBigOrZero(one.amount).eq(0));
  const [first = now.agency] = owing;
  return {
    extras: [...new Set([...all.extras, ...now.extras].map(({ name }) => name))].map(name => ({
      name,
      amount: addDifference(guestOwesIn(all, name), guestOwesIn(before, name), guestOwesIn(now, name)),
    })),
    extra,
    total,
    agency: owing.every(({ name }) => name === first.name)
      ? {
          name: first.name,
          amount: addDifference(all.agency.amount, before.agency.amount, now.agency.amount),
        }
      : { name: data.anadovizadi, amount: toBigOrZero(total).minus(toBigOrZero(extra)).toFixed() },
  };
}

/** The code for money that comes into a cash box, `fisturu` of a movement. */
export const COLLECTION = 'OTAH';
/** Fields that most movements don't fill. */
const EMPTY_FIELDS = {
  _key: 0,
  _key_ote_rezervasyonkarti_misafir: 0,
  _key_scf_banka_odeme_plani: null,
  _key_scf_odeme_plani: null,
} as const;
/** Returns a movement with all fields that the server expects. */
const createMovement = (
  values: Omit<CheckOutMovement, keyof typeof EMPTY_FIELDS> & Partial<CheckOutMovement>,
): CheckOutMovement => ({ ...EMPTY_FIELDS, ...values });

/** How the rest of the balances is booked. */
interface ClosingOptions {
  /** Key of the currency in which the agency's balance is closed; "" for the main one. */
  agencyCurrency: string;
  /** The rest of the guest's balance is closed as if he had paid it. */
  closesGuestBalance: boolean;
  /** The cash box for what is closed, 0 for none. */
  _key_scf_kasa: Key;
}

/**
 * Returns all that a check-out books: the payments, what closes the rest of the agency's balance (always, even if that
 * is 0), and if `closesGuestBalance` the rest of the guest's.
 */
export function createMovements(
  payments: readonly PaymentValues[],
  balances: Balances,
  { agencyCurrency: currency, closesGuestBalance, _key_scf_kasa }: ClosingOptions,
): CheckOutMovement[] {
  const rest = openBalance('E', payments, balances).toFixed();
  const worth = openBalance('A', payments, balances).abs();
  const due = openAgencyAmount(payments, balances).abs();
  const main = { _key_sis_doviz: keyText(data.anadovizkey), dovizkuru: '1.0000000000' };
  const isForeign = hasKey(currency) && !sameKey(currency, data.anadovizkey) && due.gt(0);
  return [
    ...payments.map(({ _key_scf_kasa, _key_scf_odeme_plani, _key_sis_doviz, aciklama, dovizkuru, ...paid }) =>
      createMovement({
        _key_scf_kasa: keyOf(_key_scf_kasa),
        _key_scf_odeme_plani,
        _key_sis_doviz: keyText(keyOf(_key_sis_doviz)),
        aciklama: aciklama ?? '',
        dovizkuru: dovizkuru!,
        fisturu: COLLECTION,
        odemeturu: paid.odemeturu ?? 'E',
        tutar: paid.tutar!,
        yereltutar: paid.yereltutar!,
      }),
    ),
    createMovement({
      _key_scf_kasa,
      _key_scf_odeme_plani: 0,
      ...(isForeign ? { _key_sis_doviz: currency, dovizkuru: worth.div(due).toFixed(10) } : main),
      aciklama: 'Acenta Bakiye Kapatma',
      fisturu: 'K',
      odemeturu: 'A',
      tutar: (isForeign ? due : worth).toFixed(),
      yereltutar: worth.toFixed(),
    }),
    ...(closesGuestBalance
      ? [
          createMovement({
            ...main,
            _key_scf_kasa,
            aciklama: 'Ekstra Bakiye Kapatma',
            fisturu: COLLECTION,
            odemeturu: 'E',
            tutar: rest,
            yereltutar: rest,
          }),
        ]
      : []),
  ];
}
