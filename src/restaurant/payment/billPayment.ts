import { isYes } from '@/core/flags';
import { showWhileSending, showWhileWaiting } from '@/core/infoPanel';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { AccountRow } from '@/core/records/accounts';
import type { GuestCardRow } from '@/core/records/hotel';
import type { OpenOrder, RestaurantOrder, TableOrderLine } from '@/core/records/restaurant';
import type { Decimal } from '@/core/records/values';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { fetchHasTerminalApp } from '@/framework/payment/pendingSales';
import { paymentLeaveWarning } from '@/framework/payment/takePayment';
import { confirmChargeAfterCheckOut } from '@/framework/records/hotelStay';
import {
  fetchRequestState,
  type OnceRequest,
  type PendingRequest,
  type SearchResult,
  type SendResult,
  sendOnce,
} from '@/framework/sending/sendOnce';
import { fetchAllUnpaidLines, fetchOrderLines } from '@/restaurant/openTable/unpaidLines';
import type { SaleToPay } from '@/restaurant/order/counterSale';
import { ORDER_METHODS } from '@/restaurant/order/findSentSale';
import { formatMoney, formatWithCurrency, totalAmount } from '@/restaurant/shared/amounts';
import { restaurantCalls } from '@/restaurant/shared/restaurantCalls';
import type { RestaurantData } from '@/restaurant/shared/restaurantData';
import { runUnlessBusy } from '@/restaurant/shared/runUnlessBusy';
import type { Hall, Row, Table } from '@/restaurant/shared/types';
import { fetchPayer } from '@/restaurant/tableInfo/payers';
import { UNRESOLVED_CODE } from '@/ui/lookup/lookup';
import {
  type Bill,
  createBill,
  createPaymentMethods,
  isMethodOffered,
  maxAmount,
  type PaymentKind,
  type PaymentMethod,
  receivedAmount,
  remainingIn,
  withDiscount,
  withNewTotal,
  withoutPayments,
  withPayment,
  withTerminalPayment,
} from './billAmounts';
import { sendPayment } from './sendPayment';
import {
  amountTakenByTerminal,
  type BillLine,
  confirmPayingWithoutTerminal,
  deleteTerminalPayment,
  payWithTerminal,
  terminalBillId,
} from './terminalPayment';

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

/** The account that a bill is charged to. */
export type Payer = Partial<AccountRow> & {
  /** Its own discount, in percent. */
  indirimorani?: Decimal;
};
/** The hotel guest's card that a bill is charged to. */
export type GuestCard = Partial<GuestCardRow>;

export interface PaymentQuestions {
  /**
   * Asks for an amount in the method's currency. `value`: the proposed one, `limit`: the largest. Undefined if the
   * waiter leaves.
   */
  askForAmount(method: PaymentMethod, value: string, limit?: string): Promise<string | undefined>;
  /** Has the waiter pick an account. Undefined if he leaves. */
  pickAccount(): Promise<Payer | undefined>;
  /** Has the waiter pick a hotel guest's card. Undefined if he leaves. */
  pickGuestCard(): Promise<GuestCard | undefined>;
  /** Asks which record is the payment that was sent; see `askWhichRecord`. */
  askWhichRecord(like: readonly Row[], of: string): Promise<Row | 'missing' | undefined>;
}

/** A payment that was sent, as the device stores it. Its field names stay. */
export interface SentPayment extends PendingRequest {
  paid: string;
  due: string;
  /** Keys of the lines that it pays for, and of what had been paid in advance by then. */
  lines: readonly Key[];
  advances: readonly Key[];
}

/** A bill as the server has it now. */
interface CurrentBill {
  due: string;
  lines: readonly BillLine[];
  prepaid: readonly TableOrderLine[];
}

/** Where a payment without an answer is stored on the device. */
interface PaymentStorage {
  load(): Promise<SentPayment | undefined>;
  /** Stores it; deletes it if it is undefined. */
  save(sent?: SentPayment): Promise<void>;
}
const NO_STORAGE: PaymentStorage = { load: async () => undefined, save: async () => {} };

const UNKNOWN = 'Tahsilatın kaydedilip kaydedilmediği bilinmiyor. Tekrar denediğinizde önce buna bakılır.';
const GONE = 'Hesap okunamadı, tahsilat yapılmadı. Girdikleriniz duruyor, tekrar deneyin.';
const UNREAD = 'Ödeme cihazı bilgisi okunamadı, tahsilat yapılmadı. Girdikleriniz duruyor, tekrar deneyin.';
const CLOSED = 'Bu hesap bu arada kapatılmış, tahsilat yapılmadı.';

const OVERPAID = 'Ön ödeme %s fazla: masada iptal edip hesabı tahsil edin.';

const ONE_ONLY = 'Bir hesap tek kişiye yazılabilir. Diğerinin payını "Hesabı Böl" ile ayırın.';

const UNHEARD = 'Yanıt gelmedi: parayı başkası da almış olabilir, kontrol edin.';
const MAYBE_OTHERS =
  'Hesap kapalı, ama bu tahsilat reddedildi. Parayı başkası da almış olabilir, kontrol edin.';

/** Takes the payment of one bill: what is paid by which method, and the request that stores it. */
export class BillPayment {
  readonly bill: Observable<Bill>;
  /** Whether the first tap on a payment method pays all. */
  readonly paysAllAtOnce: Observable<boolean>;
  readonly isSaving = new Observable(false);
  readonly problem = new Observable('');
  readonly cashBox: Observable<Key>;
  readonly account = new Observable<Payer | undefined>(undefined);
  /** Key of the account that the bill is charged to from the start, even if its field isn't shown here. */
  private initialAccount: Key;
  /** The hotel guest's card that the bill is charged to. */
  readonly guestCard = new Observable<GuestCard | undefined>(undefined);
  /** Whether the bill is invoiced. O: in one line for food, drinks and covers, D: each dish, -: not at all. */
  readonly invoicing = new Observable('-');
  /** Whether a payment terminal can be used for this bill; undefined until that is known. */
  readonly hasTerminal = new Observable<boolean | undefined>(undefined);
  /** Whether the terminal takes the money and prints the receipt. */
  readonly usesTerminal = new Observable(false);
  /** A payment that was sent and not answered. Before the next one is sent, this one is looked for. */
  readonly pendingPayment = new Observable<SentPayment | undefined>(undefined);
  readonly isPaid = new Observable(false);
  private lines: readonly BillLine[];
  /** Lines with money that was paid in advance. */
  private advances: readonly TableOrderLine[];
  /** What the terminal has answered about the money that it took. */
  private receipt: Row = {};
  /**
   * The bill with only what the terminal has taken, if dishes were ordered meanwhile. It is stored as an advance
   * payment, and the rest stays open.
   */
  private billOfTerminal?: Bill;
  /** The account's own discount, in percent. */
  private discountRate: unknown = 0;
  private readonly openedAt = Date.now();
  /** The card or account that was picked while an amount was entered. `clearAmounts` clears it, too. */
  private readonly payersAskedFor = new Set<Observable<Row | undefined>>();
  /** Fields with a typed code whose record isn't found yet. Nothing is stored while there are any. */
  private readonly unresolvedFields = new Set<'account' | 'card'>();
  /** The bill before a payment was entered. */
  private untouchedBill: Bill;
  /** Resolves when the payers were fetched; false without an answer. */
  private loading = Promise.resolve(true);
  private readonly isEntering = new Observable(false);
  private isStoring = false;
  /** Grows when the screen closes, so that a tap from before takes no money. */
  private visitCount = 0;
  /** Whether its screen was closed before it was known whether the payment is stored. */
  private isScreenClosed = false;

  /**
   * Shows the bill without any payment. Fetches and sends nothing: call `load` next. `storage`: where a payment without
   * an answer is stored; without it only in memory.
   */
  constructor(
    readonly screenParams: PaymentParams,
    private readonly app: AppServices,
    private readonly questions: PaymentQuestions,
    private readonly storage = NO_STORAGE,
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

  /** What was paid in advance: "50.00". */
  get advanceTotal(): string {
    return totalAmount(this.advances).abs().toFixed(2);
  }
  /** Returns what was ordered: what is due, plus what was paid in advance. */
  private totalBeforeAdvances = (due: unknown): string =>
    toBigOrZero(due).plus(toBigOrZero(this.advanceTotal)).toFixed(2);

  /** What is paid: a table, a sale over the counter, or a delivery. */
  get kind() {
    return this.screenParams.kind ?? (this.screenParams.order ? 'table' : 'counter');
  }

  /** Name under which the terminal's payments for this bill are stored. */
  private get terminalId(): string {
    const { order, person } = this.screenParams;
    return terminalBillId(keyText(order?._key) || String(this.openedAt), person);
  }

  /** Whether the payment closes nothing, because it is an advance. */
  private get leavesBillOpen(): boolean {
    return !!this.screenParams.advance || !!this.billOfTerminal;
  }

  /** Whether payments were entered that aren't stored. */
  get hasEnteredPayments(): boolean {
    return this.bill.get() !== this.untouchedBill;
  }

  /**
   * Returns what the waiter has to know before he leaves the screen, as a text for a question: the terminal has, or may
   * have, taken money, or payments were entered and not stored. Undefined if there is nothing. Doesn't ask him.
   */
  async leaveWarning(): Promise<string | undefined> {
    const money = await paymentLeaveWarning({ _key: this.terminalId });
    if (money || !this.hasEnteredPayments) return money;
    return this.pendingPayment.get()
      ? 'Tahsilatın kaydedilip kaydedilmediği bilinmiyor. Yine de çıkmak istiyor musunuz?'
      : 'Girilen ödemeler kaydedilmedi. Çıkmak istiyor musunuz?';
  }

  /**
   * Returns a function for the field of an account or card. The field calls it with a typed code that has no record
   * yet, and without one when that is settled.
   */
  readonly onUnresolved = (who: 'account' | 'card') => (typed?: string) => {
    if (typed) this.unresolvedFields.add(who);
    else if (this.unresolvedFields.delete(who)) this.problem.set('');
  };

  /** Shows a bill as if nothing had been entered. */
  private resetBill(bill: Bill): void {
    this.untouchedBill = bill;
    this.bill.set(bill);
  }

  /** Fetches whom the bill is charged to, and whether a terminal can be used. False without an answer. */
  load(): Promise<boolean> {
    this.loading = this.fetchPayers();
    return this.loading;
  }

  /**
   * Fetches the account or hotel card that the bill is charged to, and whether a terminal can be used. An account's own
   * discount is entered as a payment, unless other payments were entered before; then the waiter is told. False without
   * an answer about the account; true if there is none.
   */
  private async fetchPayers(): Promise<boolean> {
    if (!this.pendingPayment.get()) this.pendingPayment.set(await this.storage.load());
    const { restaurantData, order, info, advance } = this.screenParams;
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
    const offers = this.kind !== 'delivery' && !advance && hasTerminal;
    this.hasTerminal.set(offers);
    if (hasTerminal) {
      const wanted = restaurantData.parameters.invoicing[this.kind];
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
    if (!this.hasEnteredPayments) this.setAccount(account);
    else {
      // It couldn't be read before the money was entered.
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
   * has a dish of a campaign, which the waiter is told. Doesn't enter it.
   */
  private discountRateOf({ indirimorani }: Payer): unknown {
    if (!this.givesDiscounts || !toBigOrZero(indirimorani).gt(0)) return 0;
    if (!this.lines.some(line => hasKey(keyOf(line._key_rst_kampanya)))) return indirimorani;
    this.app.showMessage('Cari kartın indirimi uygulanmadı: hesapta kampanyalı ürün var.', 'Warning');
    return 0;
  }

  /**
   * Charges the bill to this account, or to none if it is undefined; sends nothing. If accounts get discounts here, its
   * own one replaces all payments that were entered; they are cleared also if it has none. Removing the account clears
   * them, too.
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
   * Clears all payments that were entered, and payers that were picked with them, without asking. The account's own
   * discount stays. Does nothing while a payment is being stored. Changes nothing on the server.
   */
  clearAmounts = (): void => {
    if (this.isSaving.get()) return;
    // His own discount isn't what was typed.
    this.resetBill(withDiscount(this.bill.get(), this.discountRate));
    for (const who of this.payersAskedFor) who.set(undefined);
    this.payersAskedFor.clear();
  };

  /**
   * Switches the terminal on or off for this bill, and clears all payments that were entered. Switched on, the bill is
   * invoiced in summary; switched off, not at all. Takes no money and asks nothing.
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
   * chosen. Asks again with each further amount, because a bill can be charged to one only. False if he leaves, or
   * after telling him that he has picked another one. True at once for all other methods.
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
   * Called by a tap on a payment method: asks for an amount and enters it. If one tap pays all, stores the payment,
   * too. True if the bill is paid and stored. Does nothing while another tap is handled.
   */
  async enterPayment(method: PaymentMethod): Promise<boolean> {
    return !!(await runUnlessBusy(this.isEntering, () => this.enterPaymentOnce(method)));
  }

  /**
   * Asks for an amount and, if the method needs one, for the payer, and adds it to the bill; that stores nothing yet.
   * If one tap pays all, asks for no amount, takes what is left and stores the payment: true if that is done, false in
   * all other cases. Takes nothing if nothing is left to pay, which the waiter is told.
   */
  private async enterPaymentOnce(method: PaymentMethod): Promise<boolean> {
    const { visitCount } = this;
    const isRead = await showWhileWaiting(this.loading);
    if (visitCount !== this.visitCount || this.isSaving.get()) return false;
    if (!isRead && !this.account.get()) {
      void this.load();
      this.app.showMessage(GONE, 'Warning');
      return false;
    }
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
        this.refusal(this.bill.get()) ?? 'Kalan 0, daha fazla ödeme yapılamaz.',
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
    return direct && toBigOrZero(this.bill.get().remaining).eq(0) ? this.save() : false;
  }

  /**
   * Returns why this bill can't be stored as it is, as a text to show: an amount is left, or too much was paid in
   * advance; for money in advance, that none was entered. Undefined if it can. Shows nothing.
   */
  refusal({ paid, remaining }: Bill): string | undefined {
    if (this.screenParams.advance) return toBigOrZero(paid).gt(0) ? undefined : 'Ödeme girilmedi.';
    if (toBigOrZero(remaining).gt(0))
      return `${formatWithCurrency(remaining)} ${translate._('kaldı: ödeme türü seçin')}`;
    if (toBigOrZero(remaining).gte(0)) return undefined;
    const over = toBigOrZero(remaining).abs();
    // A guest has paid more in advance than he has eaten for.
    return over.lte(toBigOrZero(this.advanceTotal))
      ? translate._(OVERPAID, { r: [formatWithCurrency(over)] })
      : 'Hesap tutarı eksi. Masadaki ön ödeme, indirim ya da iade satırını iptal ediniz.';
  }

  /**
   * Fetches what is still to be paid by this person, or for this delivery: total in the main currency, lines, and money
   * paid in advance. "0" without lines if it is paid. If the server doesn't answer or refuses, returns that outcome;
   * the waiter was told unless `silent`. Doesn't show the new total.
   */
  private async fetchCurrentBill(silent = false): Promise<CurrentBill | CallOutcome> {
    const { order, person } = this.screenParams;
    if (this.kind === 'delivery') {
      const read = await this.app.callServer<RestaurantOrder>(
        'rst_siparis_getir',
        { key: keyText(order!._key) },
        { silent },
      );
      const now = resultOf(read);
      if (!now) return read;
      if (isYes(now.paketsiparisodemesialindi)) return { due: '0', lines: [], prepaid: [] };
      const { tumsiparistutari = this.bill.get().due, m_kalemler = this.lines } = now;
      return { due: String(tumsiparistutari), lines: m_kalemler, prepaid: [] };
    }
    const read = await restaurantCalls(this.app).fetchBill(order!._key, silent);
    const now = resultOf(read);
    if (!now) return read;
    const own = (all: readonly TableOrderLine[] = []) =>
      all.filter(line => !person || Number(line.kisino) === person);
    const lines = own(now.__kalemler);
    return { due: totalAmount(lines).toFixed(2), lines, prepaid: own(now.__onodemekalemler) };
  }

  /** Takes over lines and advances as the server has them, and returns the bill with its new total. Doesn't show it. */
  private updateBill({ due, lines, prepaid }: CurrentBill): Bill {
    this.lines = lines;
    this.advances = prepaid;
    return withNewTotal(this.bill.get(), due, this.discountRate, this.totalBeforeAdvances(due));
  }

  /**
   * Fetches the bill and shows its new total, to be called now and then. Does nothing once a payment was entered or
   * sent. If the bill was closed meanwhile, the screen says so, and stays open. Without an answer nothing changes.
   */
  async refreshBill(): Promise<void> {
    const now = this.hasEnteredPayments ? undefined : await this.fetchCurrentBill(true);
    if (!now || this.hasEnteredPayments || this.isSaving.get() || this.pendingPayment.get()) return;
    if ('due' in now) {
      if (!toBigOrZero(now.due).eq(toBigOrZero(this.bill.get().due))) this.resetBill(this.updateBill(now));
      this.problem.set(now.lines.length ? '' : translate._(CLOSED));
    } else if (now.state === 'refused' && !now.isLoginLost) this.problem.set(now.reasons.join('\n'));
  }

  /**
   * Fetches the bill before it is stored, and checks that its total is as shown. If not, shows the new one, tells the
   * waiter and returns false; false also if it is closed or can't be read. `taken`: amount that the terminal has taken
   * already; then the bill may have grown, and the rest stays open.
   */
  private async ensureBillUnchanged(taken?: string): Promise<boolean> {
    if (!this.screenParams.order) return true;
    const now = await this.fetchCurrentBill();
    if (!('due' in now)) return !!taken || this.reportProblem(failureReason(now, GONE));
    const { due } = now;
    const before = this.bill.get();
    const bill = this.updateBill(now);
    const isSame = toBigOrZero(due).eq(toBigOrZero(before.due));
    const settles = isSame && toBigOrZero(withTerminalPayment(before, due).paid).eq(toBigOrZero(taken));
    if (taken && !settles && toBigOrZero(taken).lt(toBigOrZero(due))) {
      this.billOfTerminal = withTerminalPayment(bill, taken);
      return true;
    }
    // One more dish changes nothing for whoever pays ahead. With less to pay, a colleague may have taken this money.
    const { advance } = this.screenParams;
    if (isSame || (advance && [before.due, before.paid].some(sum => toBigOrZero(due).gte(toBigOrZero(sum)))))
      return true;
    // A bill that became a treat comes to 0 as well, but still has its lines.
    if (!now.lines.length) return this.reportProblem(CLOSED);
    this.bill.set(bill);
    const text = translate._('Hesap bu arada değişti, tahsilat yapılmadı. Yeni tutar:');
    const over =
      !advance && toBigOrZero(bill.remaining).lt(0)
        ? ` ${translate._('Girilen ödeme fazla: tutarları sıfırlayıp yeniden girin.')}`
        : '';
    return this.reportProblem(`${text} ${formatWithCurrency(due)}.${over}`);
  }

  /** Returns whether an amount was entered for this kind of method. */
  private isPaidBy = (kind: PaymentKind): boolean =>
    this.bill.get().methods.some(method => method.turu === kind && toBigOrZero(method.tutar).gt(0));

  /**
   * Checks the bill, has the terminal take its money if it is used, and returns what the device stores of the payment;
   * doesn't send it. Asks before charging a hotel guest who has checked out, and if the terminal has taken money for
   * this order but isn't used now. Undefined after a no, or if it can't be stored now; the waiter was told.
   */
  private async prepareRequest(): Promise<Omit<SentPayment, 'at'> | undefined> {
    const { restaurantData, advance } = this.screenParams;
    this.billOfTerminal = undefined;
    this.receipt = {};
    const isCharged = this.usesTerminal.get() && this.isPaidBy('X');
    if (
      !(await this.ensureBillUnchanged(isCharged ? await amountTakenByTerminal(this.terminalId) : undefined))
    )
      return undefined;
    if (
      this.isPaidBy('O') &&
      !(await confirmChargeAfterCheckOut(this.guestCard.get()?._key_ote_rezervasyonkarti, this.app))
    )
      return undefined;
    if (isCharged) {
      const paid = {
        id: this.terminalId,
        bill: this.billOfTerminal ?? this.bill.get(),
        lines: this.lines,
        billing: this.invoicing.get(),
        services: restaurantData.services,
      };
      const receipt = await payWithTerminal(this.app, paid);
      if (!receipt) return undefined;
      this.receipt = receipt;
      // It took its time.
      if (
        !this.billOfTerminal &&
        !(await this.ensureBillUnchanged(await amountTakenByTerminal(this.terminalId)))
      )
        return undefined;
    } else if (!advance && !(await confirmPayingWithoutTerminal(this.app, this.terminalId))) return undefined;
    const bill = this.billOfTerminal ?? this.bill.get();
    const keys = (lines: readonly { _key?: Key }[]) => lines.map(line => line._key ?? 0);
    return {
      paid: receivedAmount(bill),
      due: bill.due,
      lines: this.leavesBillOpen ? [] : keys(this.lines),
      advances: keys(this.advances),
    };
  }

  /**
   * Sends the payment to the server at once and returns the outcome. Doesn't check the bill, or look whether the
   * payment is there already. Shows a failure, but no success.
   */
  private sendPayment(): Promise<CallOutcome> {
    const { restaurantData, hall, order, sale, person } = this.screenParams;
    return sendPayment(this.app, {
      restaurantData,
      hall,
      bill: this.billOfTerminal ?? this.bill.get(),
      person,
      order,
      sale: sale?.lines,
      isDelivery: this.kind === 'delivery',
      advance: this.leavesBillOpen,
      box: this.cashBox.get(),
      account: this.account.get()?._key ?? this.initialAccount,
      card: this.guestCard.get()?._key ?? 0,
      billing: this.invoicing.get(),
      receipt: this.receipt,
    });
  }

  /** How a payment without an answer is looked for, and what the waiter is told if it was stored twice. */
  private get searchOptions(): Pick<OnceRequest<SentPayment>, 'find' | 'onDuplicates'> {
    const { sale } = this.screenParams;
    return {
      find: (sent, isStored) => sale?.findStored(isStored) ?? this.findSentPayment(sent),
      onDuplicates: () => {
        const text = `${this.placeText}${translate._('Ağ tahsilatı iki kez iletti, iki kez kaydedilmiş görünüyor. Fazlasını iptal edin.')}`;
        void this.app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
      },
    };
  }

  /**
   * Checks the bill and sends the payment, after noting it on the device. If an earlier one without an answer is found
   * on the server, sends nothing and returns that one; asks the waiter if the search can't tell. The caller tells him
   * the outcome.
   */
  private sendOrFind(): Promise<SendResult> {
    const { sale, order } = this.screenParams;
    return sendOnce<SentPayment>({
      ...this.searchOptions,
      earlierTry: this.pendingPayment.get(),
      prepare: () => this.prepareRequest(),
      notePending: async sent => {
        this.pendingPayment.set(sent);
        await Promise.all([this.storage.save(sent), sale?.notePending(sent)]);
      },
      send: () =>
        showWhileSending(this.sendPayment(), `${this.placeText}${translate._('Tahsilat gönderiliyor ...')}`),
      listMethod: sale && ORDER_METHODS.listMethod,
      askWhichRecord: like => this.questions.askWhichRecord(like, this.placeText),
      // A closed bill can't be paid again, so sending its payment twice does no harm.
      isStoredTwice: () => !order || this.leavesBillOpen,
    });
  }

  /** Notes that no payment waits for its answer any more. */
  private async deletePendingPayment(): Promise<void> {
    this.pendingPayment.set(undefined);
    await this.storage.save();
  }

  /**
   * Looks at the server whether a payment without an answer is stored, and tells the waiter: it is, or he has to take
   * it again. Never asks him or sends it again. Says nothing while the server can't tell. Does nothing while a payment
   * is being stored.
   */
  async checkPendingPayment(): Promise<void> {
    const sent = this.pendingPayment.get();
    if (!sent || this.isSaving.get()) return;
    this.isSaving.set(true);
    try {
      const sendResult = await fetchRequestState(sent, this.searchOptions);
      if (sendResult.state === 'stored') {
        await this.deletePendingPayment();
        await this.finishPayment({ paid: sent.paid, change: '0' }, true);
      }
      if (sendResult.state === 'missing') {
        await this.deletePendingPayment();
        this.showProblem('Tahsilat kaydedilmemiş, yeniden alınmalı.');
      }
    } finally {
      this.isSaving.set(false);
    }
  }

  /**
   * Checks and stores the payment, and tells the waiter the outcome. True if the server has it; then `isPaid` closes
   * the screen. False also while another one is being stored; what was entered stays then. May ask him before, for
   * example about an earlier payment without an answer.
   */
  async save(): Promise<boolean> {
    if (this.isSaving.get()) return false;
    this.isSaving.set(true);
    this.isStoring = true;
    this.screenParams.sale?.startPaying();
    this.problem.set('');
    let isPaid = false;
    try {
      isPaid = await this.completePayment();
      return isPaid;
    } finally {
      this.isStoring = false;
      this.isSaving.set(false);
      this.screenParams.sale?.finishPaying(isPaid, this.problem.get());
    }
  }

  /**
   * Called when the waiter leaves the screen, which the caller closes. False if he has to stay, because the terminal is
   * taking money. A payment that is being stored goes on, and he is told the outcome; what was only entered is given
   * up.
   */
  closeScreen(): boolean {
    if (!this.isStoring) this.visitCount++;
    const isOut = !!this.pendingPayment.get();
    const may = !this.isStoring || isOut || !this.usesTerminal.get();
    this.isScreenClosed = may && (this.isStoring || isOut);
    return may;
  }

  /**
   * Called when the waiter comes back to this bill. True if this payment goes on with what he had entered: it is still
   * being stored, waits for its answer, or has failed since he left; then the bill gets its new total. False if the
   * caller has to begin a new one.
   */
  reopenScreen({ due, lines, prepaid = [] }: PaymentParams): boolean {
    const goesOn = this.isScreenClosed && !this.isPaid.get();
    this.isScreenClosed = false;
    if (this.pendingPayment.get() || this.isSaving.get()) return true;
    if (!goesOn) return false;
    this.bill.set(
      this.updateBill({ due: String(due ?? totalAmount(lines)), lines: lines ?? this.lines, prepaid }),
    );
    return true;
  }

  /**
   * Checks the bill, sends the payment and tells the waiter the outcome. True if the server has it; also, with a
   * warning, if it was refused because the bill is closed by now: a colleague may have taken the money.
   */
  private async completePayment(): Promise<boolean> {
    const { advance, order, sale } = this.screenParams;
    const before = this.pendingPayment.get();
    // The code of a guest or an account that was typed last may still be looked up.
    await this.app.waitForLookups();
    await this.loading;
    // A card would be booked that the device hasn't charged.
    const isUnread = () => this.hasTerminal.get() === undefined && this.isPaidBy('X');
    if (isUnread()) await this.load();
    if (isUnread()) return this.reportProblem(UNREAD);
    if (this.unresolvedFields.size) return this.reportProblem(UNRESOLVED_CODE);
    const refusal = this.refusal(this.bill.get());
    if (refusal) {
      this.app.showMessage(refusal, 'Warning');
      return false;
    }
    const sendResult = await this.sendOrFind();
    if (sendResult.state === 'stored') {
      sale?.noteStored(sendResult.reply.key);
      await this.deletePendingPayment();
      if (advance && sendResult.isEarlierTry && before?.paid !== this.bill.get().paid)
        return this.reportProblem(
          `${translate._('Önceki ön ödeme kaydedilmiş:')} ${formatWithCurrency(before?.paid)}. ${translate._('Şimdi girilen gönderilmedi.')}`,
        );
      if (!sendResult.refused || !order || this.leavesBillOpen) {
        const bill = this.billOfTerminal ?? this.bill.get();
        return this.finishPayment(
          { paid: receivedAmount(bill), change: bill.change },
          !!sendResult.recoveredRecord,
        );
      }
      // The bill is closed although this payment was refused: the network has sent it twice, or a colleague was
      // faster.
      this.app.showMessage([this.placeText + translate._(MAYBE_OTHERS), ...sendResult.refused], 'Warning');
      this.isPaid.set(true);
      return true;
    }
    if (sendResult.state === 'refused') return this.reportProblem(sendResult.reasons.join('\n'));
    if (sendResult.state === 'unknown') return this.reportProblem(UNKNOWN);
    return sendResult.state === 'unsent' && this.reportProblem('Bağlantı yok, tahsilat kaydedilmedi.');
  }

  /** Names the bill at the beginning of messages: "Masa 5: ", "" if there is no name. */
  private get placeText(): string {
    const { table, about, sale } = this.screenParams;
    if (table) return `${translate._('Masa')} ${table.masano}: `;
    return about ? `${about[0]}: ` : sale ? `${translate._('Self Servis')}: ` : '';
  }

  /**
   * Tells the waiter that the payment is stored, with the amount and the change to give back, and sets `isPaid`, which
   * closes the screen. Always returns true. `isSeen`: there was no answer, but the payment or the closed bill was found
   * on the server.
   */
  private async finishPayment(
    { paid, change }: Pick<Bill, 'paid' | 'change'>,
    isSeen: boolean,
  ): Promise<true> {
    if (!this.screenParams.advance) await deleteTerminalPayment(this.terminalId);
    const back = toBigOrZero(change).gt(0) ? `, ${translate._('Para Üstü')}: ${formatMoney(change)}` : '';
    // A closed bill doesn't say who has closed it.
    const isOurs = !isSeen || !this.screenParams.order || this.leavesBillOpen;
    const first = isSeen ? 'Yanıt gelmedi, ama tahsilat kaydedilmiş.' : 'Tahsilat gerçekleştirilmiştir.';
    const sum = `${this.placeText}${translate._(isOurs ? 'Tahsil edildi:' : 'Hesap ödenmiş:')} ${formatWithCurrency(paid)}${back}`;
    // The sum first: the bar has two lines.
    this.app.showMessage([sum, isOurs ? first : UNHEARD], isOurs ? 'Success' : 'Warning');
    if (this.billOfTerminal) {
      const text = `${sum}\n${translate._('Bu arada sipariş eklenmiş. Kalan:')} ${formatWithCurrency(this.billOfTerminal.remaining)}`;
      await this.app.askUser('Bu Arada Değişmiş', text, ['Tamam'], 'Warning');
    }
    this.isPaid.set(true);
    return true;
  }

  /** Shows why the payment wasn't stored: as a message, and on the screen until the next try. Returns false. */
  private reportProblem(problem: string): false {
    this.problem.set(problem);
    this.showProblem(problem);
    return false;
  }

  /**
   * Shows why the payment wasn't stored, beginning with its table or order. If the screen was closed, as a dialog,
   * because the waiter believes that the bill is paid; else as a message. Doesn't wait.
   */
  private showProblem(problem: string): void {
    const text = this.placeText + translate._(problem);
    if (this.isScreenClosed && !this.pendingPayment.get())
      void this.app.askUser('Tahsilat kaydedilmedi', text, ['Tamam'], 'Warning');
    else this.app.showMessage(text, 'Warning');
  }

  /**
   * Looks on the server for a payment without an answer. It counts as stored if the lines that it paid for are no
   * longer open, whoever has taken the money; money in advance if that amount has been added since. Undefined without
   * an answer. Tells the waiter nothing.
   */
  private async findSentPayment(sent: SentPayment): Promise<SearchResult | undefined> {
    const { table } = this.screenParams;
    const order = this.screenParams.order!;
    const own = (isThere: boolean): SearchResult => ({ matches: isThere ? [order] : [] });
    if (this.leavesBillOpen) {
      const now = await restaurantCalls(this.app).fetchBill(order._key);
      if (now.state !== 'done') return undefined;
      const fresh = (now.reply.result?.__onodemekalemler ?? []).filter(
        line =>
          !sent.advances.some(key => sameKey(key, line._key)) &&
          toBigOrZero(line.tutari).abs().eq(toBigOrZero(sent.paid)),
      );
      return { matches: fresh };
    }
    if (!table) {
      const outcome = await this.app.callServer('rst_siparis_getir', { key: keyText(order._key) });
      return outcome.state === 'done'
        ? own(isYes(outcome.reply.result?.paketsiparisodemesialindi))
        : undefined;
    }
    const isPaid = (open: readonly TableOrderLine[]) =>
      !open.some(line => sent.lines.some(key => sameKey(key, line._key)));
    const open = await fetchOrderLines(this.app, order._key);
    if (!open || !isPaid(open)) return open && own(false);
    const all = await fetchAllUnpaidLines(this.app);
    return all && own(isPaid(all));
  }
}
