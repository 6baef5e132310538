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
import { ORDER_METHODS } from '@/restaurant/order/findSentSale';
import type { SaleToPay } from '@/restaurant/order/pendingOrder';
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
} from './terminalPayment';

export interface PaymentParams {
  restaurantData: RestaurantData;
  hall: Hall;
  /** An order that the server has: at a table, or to be delivered. */
  order?: Pick<OpenOrder, '_key' | '_key_scf_carikart' | '_key_ote_poskarti'> & { _key_rst_masa?: Key };
  table?: Table;
  /** Whose bill; 0 for everybody's. */
  person: number;
  lines?: readonly TableOrderLine[];
  prepaid?: readonly TableOrderLine[];
  /** A sale over the counter, which is stored together with its money. */
  sale?: SaleToPay;
  info?: { _key_scf_carikart: Key; _key_ote_poskarti: Key };
  /** What is due, where it isn't the sum of the lines. */
  due?: string;
  kind?: 'table' | 'counter' | 'delivery';
  advance?: true;
  /** The first tap pays all that is left. */
  atOnce?: boolean;
  /** Whose bill it is, where the title doesn't say so: the slip's number, and more. */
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
  askForAmount(method: PaymentMethod, value: string, limit?: string): Promise<string | undefined>;
  pickAccount(): Promise<Payer | undefined>;
  pickGuestCard(): Promise<GuestCard | undefined>;
  askWhichRecord(like: readonly Row[], of: string): Promise<Row | 'missing' | undefined>;
}

/** Money that was sent, as the device remembers it. */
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

/** What the device keeps of it. */
interface PaymentStorage {
  load(): Promise<SentPayment | undefined>;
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

/** A bill that is being paid: what goes which way, and the one save at the end. */
export class BillPayment {
  readonly bill: Observable<Bill>;
  readonly paysAllAtOnce: Observable<boolean>;
  readonly isSaving = new Observable(false);
  readonly problem = new Observable('');
  readonly cashBox: Observable<Key>;
  readonly account = new Observable<Payer | undefined>(undefined);
  /** Whose bill it is from the start, also where this house shows no accounts at the till. */
  private initialAccount: Key;
  readonly guestCard = new Observable<GuestCard | undefined>(undefined);
  readonly invoicing = new Observable('-');
  /** Whether a payment device can take this money and print the receipt; undefined until the server has said so. */
  readonly hasTerminal = new Observable<boolean | undefined>(undefined);
  /** Whether it does. */
  readonly usesTerminal = new Observable(false);
  /**
   * A payment that was sent and not answered. Before another one is sent, the app looks whether this one is booked.
   */
  readonly pendingPayment = new Observable<SentPayment | undefined>(undefined);
  readonly isPaid = new Observable(false);
  private lines: readonly BillLine[];
  private advances: readonly TableOrderLine[];
  /** What a payment device said of the money that it took. */
  private receipt: Row = {};
  /** Guests go on ordering while a device takes their money: that is booked as paid in advance, and the rest stays open. */
  private billOfTerminal?: Bill;
  /** The customer's own discount, in percent. */
  private discountRate: unknown = 0;
  private readonly openedAt = Date.now();
  /**
   * The guest or account that the waiter chose for an amount. Clearing the amounts clears it, too, as it may be
   * wrong.
   */
  private readonly payersAskedFor = new Set<Observable<Row | undefined>>();
  /**
   * Fields with a typed code that has no record yet. Nothing is booked then: it would go to whom was chosen before.
   */
  private readonly unresolvedFields = new Set<'account' | 'card'>();
  /** The bill before anybody entered money. */
  private untouchedBill: Bill;
  /**
   * Reads whom the table is charged to: his discount changes what is due, and the money is his. False: nobody has
   * answered.
   */
  private loading = Promise.resolve(true);
  private readonly isEntering = new Observable(false);
  private isStoring = false;
  /** Raised when the screen closes, so that a tap from before takes no money any more. */
  private visitCount = 0;
  /** Its screen was closed before anybody knew whether the money is stored. */
  private isScreenClosed = false;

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

  /** What was paid in advance. */
  get advanceTotal(): string {
    return totalAmount(this.advances).abs().toFixed(2);
  }
  private totalBeforeAdvances = (due: unknown): string =>
    toBigOrZero(due).plus(toBigOrZero(this.advanceTotal)).toFixed(2);

  get kind() {
    return this.screenParams.kind ?? (this.screenParams.order ? 'table' : 'counter');
  }

  /** A payment device knows the bill by it. */
  private get terminalId(): string {
    return `${keyText(this.screenParams.order?._key) || this.openedAt}-${this.screenParams.person}`;
  }

  /** This money closes nothing. */
  private get leavesBillOpen(): boolean {
    return !!this.screenParams.advance || !!this.billOfTerminal;
  }

  get hasEnteredPayments(): boolean {
    return this.bill.get() !== this.untouchedBill;
  }

  /** What the waiter has to know before he leaves the till; undefined if nothing. */
  async leaveWarning(): Promise<string | undefined> {
    const money = await paymentLeaveWarning({ _key: this.terminalId });
    if (money || !this.hasEnteredPayments) return money;
    return this.pendingPayment.get()
      ? 'Tahsilatın kaydedilip kaydedilmediği bilinmiyor. Yine de çıkmak istiyor musunuz?'
      : 'Girilen ödemeler kaydedilmedi. Çıkmak istiyor musunuz?';
  }

  /** To be called by the fields for account and guest. `typed`: a code that has no record yet. */
  readonly onUnresolved = (who: 'account' | 'card') => (typed?: string) => {
    if (typed) this.unresolvedFields.add(who);
    else if (this.unresolvedFields.delete(who)) this.problem.set('');
  };

  private resetBill(bill: Bill): void {
    this.untouchedBill = bill;
    this.bill.set(bill);
  }

  load(): Promise<boolean> {
    this.loading = this.fetchPayers();
    return this.loading;
  }

  /** Who the table was charged to, and whether a payment device prints the receipt. */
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

  private get givesDiscounts(): boolean {
    const { parameters, settings } = this.screenParams.restaurantData;
    return !!parameters.givesAccountDiscount && isYes(settings.tahsilattaindirim);
  }

  /** Some customers have a discount of their own; beside a campaign it isn't given, and the waiter reads why. */
  private discountRateOf({ indirimorani }: Payer): unknown {
    if (!this.givesDiscounts || !toBigOrZero(indirimorani).gt(0)) return 0;
    if (!this.lines.some(line => hasKey(keyOf(line._key_rst_kampanya)))) return indirimorani;
    this.app.showMessage('Cari kartın indirimi uygulanmadı: hesapta kampanyalı ürün var.', 'Warning');
    return 0;
  }

  setAccount(account: Payer | undefined): void {
    const had = !!this.account.get();
    this.account.set(account);
    this.initialAccount = 0;
    this.discountRate = account ? this.discountRateOf(account) : 0;
    if (account && this.givesDiscounts) this.resetBill(withDiscount(this.bill.get(), this.discountRate));
    else if (!account && had) this.resetBill(withoutPayments(this.bill.get()));
  }

  clearAmounts = (): void => {
    if (this.isSaving.get()) return;
    // His own discount isn't what was typed.
    this.resetBill(withDiscount(this.bill.get(), this.discountRate));
    for (const who of this.payersAskedFor) who.set(undefined);
    this.payersAskedFor.clear();
  };

  setUsesTerminal(prints: boolean): void {
    this.usesTerminal.set(prints);
    this.invoicing.set(prints ? 'O' : '-');
    // The device takes no cash, and nothing on account.
    this.clearAmounts();
  }

  setPaysAllAtOnce(atOnce: boolean): void {
    this.paysAllAtOnce.set(atOnce);
    this.clearAmounts();
  }

  /**
   * Asks for the guest or account if money goes to one and none was chosen, and for that of each further amount: the server charges a
   * bill to one card and one account only. False: there is nobody to charge it to.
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

  /** A tap on a way to pay; another one meanwhile does nothing. True when the bill is settled and stored. */
  async enterPayment(method: PaymentMethod): Promise<boolean> {
    return !!(await runUnlessBusy(this.isEntering, () => this.enterPaymentOnce(method)));
  }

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

  /** Why this bill can't be closed as it is. */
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

  /** What the bill is now: a colleague may have added a tea since it was opened. */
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

  private updateBill({ due, lines, prepaid }: CurrentBill): Bill {
    this.lines = lines;
    this.advances = prepaid;
    return withNewTotal(this.bill.get(), due, this.discountRate, this.totalBeforeAdvances(due));
  }

  /** To be called now and then: until money is entered, the guest reads here what he owes by now. */
  async refreshBill(): Promise<void> {
    const now = this.hasEnteredPayments ? undefined : await this.fetchCurrentBill(true);
    if (!now || this.hasEnteredPayments || this.isSaving.get() || this.pendingPayment.get()) return;
    if ('due' in now) {
      if (!toBigOrZero(now.due).eq(toBigOrZero(this.bill.get().due))) this.resetBill(this.updateBill(now));
      this.problem.set(now.lines.length ? '' : translate._(CLOSED));
    } else if (now.state === 'refused' && !now.isLoginLost) this.problem.set(now.reasons.join('\n'));
  }

  /**
   * No money is taken for a bill that has changed: the new sum is shown first, with what was entered. `taken`: what a payment
   * device has taken already.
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

  /** Whether some of the money goes this way. */
  private isPaidBy = (kind: PaymentKind): boolean =>
    this.bill.get().methods.some(method => method.turu === kind && toBigOrZero(method.tutar).gt(0));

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

  /** How a payment without an answer is looked for, and what is said if it is there twice. */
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

  private async deletePendingPayment(): Promise<void> {
    this.pendingPayment.set(undefined);
    await this.storage.save();
  }

  /** Looks whether a payment without an answer is booked. Called by itself when the till is closed. */
  async checkPendingPayment(): Promise<void> {
    const sent = this.pendingPayment.get();
    if (!sent || this.isSaving.get()) return;
    this.isSaving.set(true);
    try {
      const fate = await fetchRequestState(sent, this.searchOptions);
      if (fate.state === 'stored') {
        await this.deletePendingPayment();
        await this.finishPayment({ paid: sent.paid, change: '0' }, true);
      }
      if (fate.state === 'missing') {
        await this.deletePendingPayment();
        this.showProblem('Tahsilat kaydedilmemiş, yeniden alınmalı.');
      }
    } finally {
      this.isSaving.set(false);
    }
  }

  /** One save at a time. True when the server has the money on its books. */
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
   * The waiter leaves the till. A payment that is being stored goes on by itself, one that is only being prepared is
   * given up. False: a payment device is taking money, so he has to stay.
   */
  closeScreen(): boolean {
    if (!this.isStoring) this.visitCount++;
    const isOut = !!this.pendingPayment.get();
    const may = !this.isStoring || isOut || !this.usesTerminal.get();
    this.isScreenClosed = may && (this.isStoring || isOut);
    return may;
  }

  /**
   * The waiter comes back to this bill. True: this till goes on. A payment that was refused after he had left stands
   * there as he entered it, for what is due by now. False: a new till begins.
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
    const fate = await this.sendOrFind();
    if (fate.state === 'stored') {
      sale?.noteStored(fate.reply.key);
      await this.deletePendingPayment();
      if (advance && fate.isEarlierTry && before?.paid !== this.bill.get().paid)
        return this.reportProblem(
          `${translate._('Önceki ön ödeme kaydedilmiş:')} ${formatWithCurrency(before?.paid)}. ${translate._('Şimdi girilen gönderilmedi.')}`,
        );
      if (!fate.refused || !order || this.leavesBillOpen) {
        const bill = this.billOfTerminal ?? this.bill.get();
        return this.finishPayment(
          { paid: receivedAmount(bill), change: bill.change },
          !!fate.recoveredRecord,
        );
      }
      // The bill is closed although this payment was refused: the network has sent it twice, or a colleague was
      // faster.
      this.app.showMessage([this.placeText + translate._(MAYBE_OTHERS), ...fate.refused], 'Warning');
      this.isPaid.set(true);
      return true;
    }
    if (fate.state === 'refused') return this.reportProblem(fate.reasons.join('\n'));
    if (fate.state === 'unknown') return this.reportProblem(UNKNOWN);
    return fate.state === 'unsent' && this.reportProblem('Bağlantı yok, tahsilat kaydedilmedi.');
  }

  /** Names the bill in messages: the waiter may be at another table by now. */
  private get placeText(): string {
    const { table, about, sale } = this.screenParams;
    if (table) return `${translate._('Masa')} ${table.masano}: `;
    return about ? `${about[0]}: ` : sale ? `${translate._('Self Servis')}: ` : '';
  }

  /** `isSeen`: nobody has answered, but the money is booked. */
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

  private reportProblem(problem: string): false {
    this.problem.set(problem);
    this.showProblem(problem);
    return false;
  }

  /** A waiter who has left the till believes that the money is booked, so a dialog tells him that it isn't. */
  private showProblem(problem: string): void {
    const text = this.placeText + translate._(problem);
    if (this.isScreenClosed && !this.pendingPayment.get())
      void this.app.askUser('Tahsilat kaydedilmedi', text, ['Tamam'], 'Warning');
    else this.app.showMessage(text, 'Warning');
  }

  /** Looks whether a payment without an answer was stored: then the lines that it paid for are no longer open. */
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
