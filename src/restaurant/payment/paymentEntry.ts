import { isYes } from '@/core/flags';
import { hasKey, type Key, keyOf, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { AccountRow } from '@/core/records/accounts';
import type { GuestCardRow } from '@/core/records/hotel';
import type { TableOrderLine } from '@/core/records/restaurant';
import type { Decimal } from '@/core/records/values';
import type { AppServices } from '@/framework/appServices';
import { fetchHasTerminalApp } from '@/framework/payment/pendingSales';
import { totalAmount } from '@/restaurant/shared/amounts';
import type { Row } from '@/restaurant/shared/types';
import { fetchPayer } from '@/restaurant/tableInfo/payers';
import {
  type Bill,
  createBill,
  createPaymentMethods,
  isMethodOffered,
  maxAmount,
  type PaymentKind,
  type PaymentMethod,
  paymentRefusal,
  remainingIn,
  withDiscount,
  withNewTotal,
  withoutPayments,
  withPayment,
} from './billAmounts';
import { billKindOf, type CurrentBill, type PaymentParams } from './billToPay';
import type { BillLine } from './terminalPayment';

/** The account that a bill is charged to. */
export type Payer = Partial<AccountRow> & {
  /** Its own discount, in percent. */
  indirimorani?: Decimal;
};
/** The hotel guest's card that a bill is charged to. */
export type GuestCard = Partial<GuestCardRow>;

/** What is asked while a payment is entered. */
export interface EntryQuestions {
  /** Asks for an amount in the method's currency. `value`: the proposed one, `limit`: the largest. */
  askForAmount(method: PaymentMethod, value: string, limit?: string): Promise<string | undefined>;
  /** Has the waiter pick an account. */
  pickAccount(): Promise<Payer | undefined>;
  /** Has the waiter pick a hotel guest's card. */
  pickGuestCard(): Promise<GuestCard | undefined>;
}

const ONE_ONLY = 'Bir hesap tek kişiye yazılabilir. Diğerinin payını "Hesabı Böl" ile ayırın.';

/** What a waiter enters to have a bill paid: the amounts, whom it is charged to, and how. Sends nothing. */
export class PaymentEntry {
  readonly bill: Observable<Bill>;
  /** Whether the first tap on a payment method pays all. */
  readonly paysAllAtOnce: Observable<boolean>;
  readonly cashBox: Observable<Key>;
  readonly account = new Observable<Payer | undefined>(undefined);
  /** The hotel guest's card that the bill is charged to. */
  readonly guestCard = new Observable<GuestCard | undefined>(undefined);
  /** Whether the bill is invoiced. O: in one line for food, drinks and covers, D: each dish, -: not at all. */
  readonly invoicing = new Observable('-');
  /** Whether a payment terminal can be used for this bill; undefined until that is known. */
  readonly hasTerminal = new Observable<boolean | undefined>(undefined);
  /** Whether the terminal takes the money and prints the receipt. */
  readonly usesTerminal = new Observable(false);
  /** The lines of the bill as they were read last. */
  lines: readonly BillLine[];
  /** Lines with money that was paid in advance. */
  advances: readonly TableOrderLine[];
  /** Key of the account that the bill is charged to from the start, even if its field isn't shown here. */
  private initialAccount: Key;
  /** The account's own discount, in percent. */
  private discountRate: unknown = 0;
  /** The card or account that was picked while an amount was entered. `clearAmounts` clears it, too. */
  private readonly payersAskedFor = new Set<Observable<Row | undefined>>();
  /** The bill before a payment was entered. */
  private untouchedBill: Bill;

  /** Shows the bill without any payment. `isSaving`: nothing that was entered is cleared while it is true. */
  constructor(
    private readonly screenParams: PaymentParams,
    private readonly app: AppServices,
    private readonly questions: EntryQuestions,
    private readonly isSaving: Observable<boolean>,
  ) {
    const { restaurantData, order, info, lines, sale, due, advance, prepaid = [], atOnce } = screenParams;
    const mayRoom = app.userSettings().hasRight('ote.ote1060.00');
    const methods = createPaymentMethods(restaurantData, { advance, mayRoom });
    this.lines = sale?.lines ?? lines ?? [];
    this.advances = prepaid;
    this.initialAccount = (!advance && (order ?? info)?._key_scf_carikart) || 0;
    const owed = due ?? totalAmount(this.lines);
    this.untouchedBill = createBill(owed, methods, this.totalBeforeAdvances(owed), !!advance);
    this.bill = new Observable(this.untouchedBill);
    this.paysAllAtOnce = new Observable(!!atOnce);
    this.cashBox = new Observable(restaurantData.cashBox);
  }

  /** Returns what was ordered: what is due, plus what was paid in advance. */
  private totalBeforeAdvances = (due: unknown): string =>
    toBigOrZero(due).plus(totalAmount(this.advances).abs()).toFixed(2);

  /** Whether payments were entered that aren't stored. */
  get hasPayments(): boolean {
    return this.bill.get() !== this.untouchedBill;
  }

  /** Key of the account that the bill is charged to, 0 for none. */
  get accountKey(): Key {
    return this.account.get()?._key ?? this.initialAccount;
  }

  /** Returns whether an amount was entered for this kind of method. */
  isPaidBy = (kind: PaymentKind): boolean =>
    this.bill.get().methods.some(method => method.turu === kind && toBigOrZero(method.tutar).gt(0));

  /** Shows a bill as if nothing had been entered. */
  private resetBill(bill: Bill): void {
    this.untouchedBill = bill;
    this.bill.set(bill);
  }

  /**
   * Fetches the account or hotel card that the bill is charged to, and whether a terminal can be used. An account's own
   * discount is entered as a payment, unless other payments were entered before; then the waiter is told. False without
   * an answer about the account; true if there is none.
   */
  async load(): Promise<boolean> {
    const { restaurantData, order, info, advance } = this.screenParams;
    const kind = billKindOf(this.screenParams);
    const billing = this.invoicing.get();
    const isFirst = this.hasTerminal.get() === undefined;
    const who = order ?? info;
    const read = (field: '_key_scf_carikart' | '_key_ote_poskarti', mayPay: boolean) =>
      !advance && mayPay && hasKey(who?.[field]) ? fetchPayer(this.app, field, who![field]) : null;
    const [hasTerminal, account, card] = await Promise.all([
      fetchHasTerminalApp(this.app),
      read('_key_scf_carikart', isYes(restaurantData.settings.tahsilattaacikhesap)),
      read('_key_ote_poskarti', this.app.userSettings().hasRight('ote.ote1060.00')),
    ]);
    const offers = kind !== 'delivery' && !advance && hasTerminal;
    this.hasTerminal.set(offers);
    if (hasTerminal) {
      const wanted = restaurantData.parameters.invoicing[kind];
      const isChosen = this.invoicing.get() !== billing;
      // A card that was entered meanwhile still has to be charged. Cash isn't the device's.
      const isForIt = this.bill
        .get()
        .methods.every(method => toBigOrZero(method.tutar).eq(0) || isMethodOffered(method, true));
      // Who comes back to this bill may have charged the card elsewhere.
      if (offers && isFirst && !isChosen && isForIt) this.usesTerminal.set(true);
      if (!isChosen) this.invoicing.set(wanted === 'B' ? 'O' : wanted || '-');
    }
    if (!this.guestCard.get()) this.guestCard.set(card ?? undefined);
    if (!account || this.account.get()) return account !== undefined;
    if (!this.hasPayments) this.setAccount(account);
    else {
      this.account.set(account);
      if (toBigOrZero(this.discountRateOf(account)).gt(0))
        this.app.showMessage('Cari kartın indirimi uygulanmadı: ödeme daha önce girildi.', 'Warning');
    }
    return true;
  }

  /** Whether accounts get their own discount here. */
  private get givesDiscounts(): boolean {
    const { parameters, settings } = this.screenParams.restaurantData;
    return !!parameters.givesAccountDiscount && isYes(settings.tahsilattaindirim);
  }

  /**
   * Returns the account's own discount in percent. 0 if it has none or the company gives none here; also if the bill
   * has a dish of a campaign, which the waiter is told.
   */
  private discountRateOf({ indirimorani }: Payer): unknown {
    if (!this.givesDiscounts || !toBigOrZero(indirimorani).gt(0)) return 0;
    if (!this.lines.some(line => hasKey(keyOf(line._key_rst_kampanya)))) return indirimorani;
    this.app.showMessage('Cari kartın indirimi uygulanmadı: hesapta kampanyalı ürün var.', 'Warning');
    return 0;
  }

  /**
   * Charges the bill to this account, or to none if it is undefined. If accounts get discounts here, its own one
   * replaces all payments that were entered; they are cleared also if it has none. Removing the account clears them,
   * too.
   */
  setAccount(account: Payer | undefined): void {
    const had = !!this.account.get();
    this.account.set(account);
    this.initialAccount = 0;
    this.discountRate = account ? this.discountRateOf(account) : 0;
    if (account && this.givesDiscounts) this.resetBill(withDiscount(this.bill.get(), this.discountRate));
    else if (!account && had) this.resetBill(withoutPayments(this.bill.get()));
  }

  /**
   * Clears all payments that were entered, and payers that were picked with them. The account's own discount stays, as
   * nobody has typed it.
   */
  clearAmounts = (): void => {
    if (this.isSaving.get()) return;
    this.resetBill(withDiscount(this.bill.get(), this.discountRate));
    for (const who of this.payersAskedFor) who.set(undefined);
    this.payersAskedFor.clear();
  };

  /**
   * Switches the terminal on or off for this bill, and clears all payments that were entered. Switched on, the bill is
   * invoiced in summary; switched off, not at all.
   */
  setUsesTerminal(prints: boolean): void {
    this.usesTerminal.set(prints);
    this.invoicing.set(prints ? 'O' : '-');
    // The device takes no cash, and nothing on account.
    this.clearAmounts();
  }

  /** Switches paying by one tap on or off, and clears all payments. */
  setPaysAllAtOnce(atOnce: boolean): void {
    this.paysAllAtOnce.set(atOnce);
    this.clearAmounts();
  }

  /**
   * Makes sure that a payment on the room or on account has its hotel card or account: asks the waiter if none is
   * chosen. Asks again with each further amount, because a bill can be charged to one only: false also if he picks
   * another one, after telling him.
   */
  private async ensurePayer({ turu }: PaymentMethod): Promise<boolean> {
    if (turu !== 'O' && turu !== 'A') return true;
    const [who, ask] =
      turu === 'O'
        ? [this.guestCard, this.questions.pickGuestCard]
        : [this.account, this.questions.pickAccount];
    const first = who.get();
    if (first && !this.isPaidBy(turu)) return true;
    const picked = await ask();
    if (!picked) return false;
    if (!first) {
      who.set(picked);
      this.payersAskedFor.add(who);
    }
    const isHis = sameKey(who.get()!._key, picked._key);
    if (!isHis) this.app.showMessage(ONE_ONLY, 'Warning');
    return isHis;
  }

  /**
   * Asks for an amount and, if the method needs one, for the payer, and adds it to the bill. If one tap pays all, asks
   * for no amount and takes what is left: true if the bill can be stored now, false in all other cases. Takes nothing
   * if nothing is left to pay, which the waiter is told.
   */
  async enter(method: PaymentMethod): Promise<boolean> {
    const isTip = method.turu === 'B';
    const isGift = method.turu === 'İ';
    const isOwed = toBigOrZero(this.bill.get().remaining).gt(0);
    const direct = this.paysAllAtOnce.get() && !isTip && !isGift && isOwed;
    // Cash that was tapped before the device was known: the device takes none, and would print a receipt over 0.
    if (!isMethodOffered(method, this.usesTerminal.get())) this.usesTerminal.set(false);
    if (!toBigOrZero(method.kur).gt(0)) {
      this.app.showMessage('Döviz kuru sıfır olamaz. Kontrol Ediniz!', 'Warning');
      return false;
    }
    if (!isTip && !isOwed && !this.screenParams.advance) {
      this.app.showMessage(
        paymentRefusal(this.bill.get()) ?? 'Kalan 0, daha fazla ödeme yapılamaz.',
        'Warning',
      );
      return false;
    }
    if (!(await this.ensurePayer(method))) return false;
    const bill = this.bill.get();
    // What is given away has to be said: a tap too many would give away the whole bill. A few kuruş can be left of one that is paid.
    const rest =
      isTip || !isOwed || (isGift && toBigOrZero(bill.paid).eq(0)) ? '0' : remainingIn(bill, method);
    const typed = direct ? rest : await this.questions.askForAmount(method, rest, maxAmount(bill, method));
    if (typed === undefined || !toBigOrZero(typed).gt(0)) return false;
    this.bill.set(withPayment(this.bill.get(), method.id, typed));
    return direct && toBigOrZero(this.bill.get().remaining).eq(0);
  }

  /** Takes over lines and advances as the server has them, and returns the bill with its new total. Doesn't show it. */
  updateBill({ due, lines, prepaid }: CurrentBill): Bill {
    this.lines = lines;
    this.advances = prepaid;
    return withNewTotal(this.bill.get(), due, this.discountRate, this.totalBeforeAdvances(due));
  }

  /** Shows the bill as the server has it now, without any payment. */
  showCurrentBill(now: CurrentBill): void {
    this.resetBill(this.updateBill(now));
  }
}
