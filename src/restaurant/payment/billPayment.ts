import { showWhileWaiting } from '@/core/infoPanel';
import { type Key, keyText } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { describeTakenPayment, paymentLeaveWarning } from '@/framework/payment/takePayment';
import { confirmChargeAfterCheckOut } from '@/framework/records/hotelStay';
import { formatMoney, formatWithCurrency, totalAmount } from '@/restaurant/shared/amounts';
import { runUnlessBusy } from '@/restaurant/shared/runUnlessBusy';
import type { Row } from '@/restaurant/shared/types';
import { UNRESOLVED_CODE } from '@/ui/lookup/lookup';
import {
  type Bill,
  type PaymentMethod,
  paymentRefusal,
  receivedAmount,
  withTerminalPayment,
} from './billAmounts';
import {
  billKindOf,
  billName,
  billPrefix,
  type CurrentBill,
  fetchDeliveryBill,
  fetchTableBill,
  type PaymentParams,
} from './billToPay';
import {
  amountTakenByTerminal,
  confirmPayingWithoutTerminal,
  deleteTerminalPayment,
  settleChargedCards,
  terminalBillId,
} from './chargedCards';
import { type EntryQuestions, PaymentEntry } from './paymentEntry';
import { PaymentRequest, type PaymentStorage, type SentPayment } from './paymentRequest';
import { sendPayment } from './sendPayment';
import { payWithTerminal } from './terminalPayment';

export interface PaymentQuestions extends EntryQuestions {
  /** Asks which record is the payment that was sent; see `askWhichRecord`. */
  askWhichRecord(like: readonly Row[], of: string): Promise<Row | 'missing' | undefined>;
}

const UNKNOWN = 'Tahsilatın kaydedilip kaydedilmediği bilinmiyor. Tekrar denediğinizde önce buna bakılır.';
const GONE = 'Hesap okunamadı, tahsilat kaydedilmedi. Girdikleriniz duruyor, tekrar deneyin.';
const UNREAD =
  'Ödeme cihazı bilgisi okunamadı, tahsilat kaydedilmedi. Girdikleriniz duruyor, tekrar deneyin.';
const CLOSED = 'Bu hesap bu arada kapatılmış, tahsilat kaydedilmedi.';

const UNHEARD = 'Yanıt gelmedi: parayı başkası da almış olabilir, kontrol edin.';
const MAYBE_OTHERS =
  'Hesap kapalı, ama bu tahsilat reddedildi. Parayı başkası da almış olabilir, kontrol edin.';

/** Has one bill paid: what is entered for it is checked, taken by the terminal if there is one, and stored once. */
export class BillPayment {
  /** Whether the payment is being stored, or looked for. */
  readonly isSaving = new Observable(false);
  readonly entry: PaymentEntry;
  readonly request: PaymentRequest;
  /** Why the payment isn't stored, "" for nothing. */
  readonly problem = new Observable('');
  readonly isPaid = new Observable(false);
  /** What the terminal has answered about the money that it took. */
  private receipt: Row = {};
  /**
   * The bill with only what the terminal has taken, if dishes were ordered meanwhile. It is stored as an advance
   * payment, and the rest stays open.
   */
  private billOfTerminal?: Bill;
  /** Fields with a typed code whose record isn't found yet. Nothing is stored while there are any. */
  private readonly unresolvedFields = new Set<'account' | 'card'>();
  /** Resolves when the payers were fetched; false without an answer. */
  private loading = Promise.resolve(true);
  private readonly isEntering = new Observable(false);
  private isStoring = false;
  /** Grows when the screen closes, so that a tap from before takes no money. */
  private visitCount = 0;
  /** Whether its screen was closed before it was known whether the payment is stored. */
  private isScreenClosed = false;

  /** Fetches and sends nothing: call `load` next. `storage`: see `PaymentRequest`. */
  constructor(
    readonly screenParams: PaymentParams,
    private readonly app: AppServices,
    questions: PaymentQuestions,
    storage?: PaymentStorage,
  ) {
    this.entry = new PaymentEntry(screenParams, app, questions, this.isSaving);
    const { askWhichRecord } = questions;
    this.request = new PaymentRequest(screenParams, app, askWhichRecord, () => this.leavesBillOpen, storage);
  }

  /** Name under which the terminal's payments for this bill are stored. */
  private get terminalId(): string {
    const { order, sale, person } = this.screenParams;
    return terminalBillId(keyText(order?._key) || String(sale?.begunAt), person);
  }

  /** Whether the payment closes nothing, because it is an advance. */
  private get leavesBillOpen(): boolean {
    return !!this.screenParams.advance || !!this.billOfTerminal;
  }

  /** The bill with the payments that are stored. */
  private get billToStore(): Bill {
    return this.billOfTerminal ?? this.entry.bill.get();
  }

  /**
   * Returns what the waiter has to know before he leaves the screen, as a text for a question: the terminal has, or may
   * have, taken money, or payments were entered and not stored. Undefined if there is nothing.
   */
  async leaveWarning(): Promise<string | undefined> {
    const money = await paymentLeaveWarning({ _key: this.terminalId });
    if (money || !this.entry.hasPayments) return money;
    return this.request.pending.get()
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

  /** Fetches whom the bill is charged to, and whether a terminal can be used. False without an answer. */
  load(): Promise<boolean> {
    this.loading = this.request.restore().then(() => this.entry.load());
    return this.loading;
  }

  /**
   * Called by a tap on a payment method: asks for an amount and enters it. If one tap pays all, stores the payment,
   * too. True if the bill is paid and stored. Does nothing while another tap is handled.
   */
  async enterPayment(method: PaymentMethod): Promise<boolean> {
    const isStored = await runUnlessBusy(this.isEntering, async () => {
      const { visitCount } = this;
      const isRead = await showWhileWaiting(this.loading);
      if (visitCount !== this.visitCount || this.isSaving.get()) return false;
      if (isRead || this.entry.account.get()) return (await this.entry.enter(method)) && this.save();
      void this.load();
      this.app.showMessage(GONE, 'Warning');
      return false;
    });
    return !!isStored;
  }

  /** Fetches what is still to be paid; see `fetchTableBill`. */
  private fetchCurrentBill(silent = false): Promise<CurrentBill | CallOutcome> {
    const { order, person } = this.screenParams;
    const { bill, lines } = this.entry;
    return billKindOf(this.screenParams) === 'delivery'
      ? fetchDeliveryBill(this.app, order!._key, { due: bill.get().due, lines }, silent)
      : fetchTableBill(this.app, order!._key, person, silent);
  }

  /**
   * Fetches the bill and shows its new total, to be called now and then. Does nothing once a payment was entered or
   * sent. If the bill was closed meanwhile, the screen says so, and stays open. Without an answer nothing changes.
   */
  async refreshBill(): Promise<void> {
    const { entry } = this;
    const now = entry.hasPayments ? undefined : await this.fetchCurrentBill(true);
    if (!now || entry.hasPayments || this.isSaving.get() || this.request.pending.get()) return;
    if ('due' in now) {
      if (!toBigOrZero(now.due).eq(toBigOrZero(entry.bill.get().due))) entry.showCurrentBill(now);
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
    const before = this.entry.bill.get();
    const bill = this.entry.updateBill(now);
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
    this.entry.bill.set(bill);
    const text = translate._('Hesap bu arada değişti, tahsilat kaydedilmedi. Yeni tutar:');
    const over =
      !advance && toBigOrZero(bill.remaining).lt(0)
        ? ` ${translate._('Girilen ödeme fazla: tutarları sıfırlayıp yeniden girin.')}`
        : '';
    return this.reportProblem(`${text} ${formatWithCurrency(due)}.${over}`);
  }

  /**
   * Checks the bill, has the terminal take its money if it is used, and returns what the device stores of the payment.
   * Asks before charging a hotel guest who has checked out, and if the terminal has taken money for this order but
   * isn't used now. Undefined after a no, or if it can't be stored now; the waiter was told.
   */
  private async prepareRequest(): Promise<Omit<SentPayment, 'at'> | undefined> {
    const { restaurantData, advance } = this.screenParams;
    const { entry, terminalId } = this;
    this.billOfTerminal = undefined;
    this.receipt = {};
    const isCharged = entry.usesTerminal.get() && entry.isPaidBy('X');
    if (isCharged && !(await settleChargedCards(this.app, terminalId, entry.lines))) return undefined;
    if (!(await this.ensureBillUnchanged(isCharged ? await amountTakenByTerminal(terminalId) : undefined)))
      return undefined;
    if (
      entry.isPaidBy('O') &&
      !(await confirmChargeAfterCheckOut(entry.guestCard.get()?._key_ote_rezervasyonkarti, this.app))
    )
      return undefined;
    if (isCharged) {
      const paid = {
        id: terminalId,
        name: billName(this.screenParams),
        bill: this.billToStore,
        lines: entry.lines,
        billing: entry.invoicing.get(),
        services: restaurantData.services,
      };
      const receipt = await payWithTerminal(this.app, paid);
      if (!receipt) return undefined;
      this.receipt = receipt;
      // It took its time.
      if (!this.billOfTerminal && !(await this.ensureBillUnchanged(await amountTakenByTerminal(terminalId))))
        return undefined;
    } else if (!advance && !(await confirmPayingWithoutTerminal(this.app, terminalId, entry.lines)))
      return undefined;
    const bill = this.billToStore;
    const keys = (lines: readonly { _key?: Key }[]) => lines.map(line => line._key ?? 0);
    return {
      paid: receivedAmount(bill),
      due: bill.due,
      lines: this.leavesBillOpen ? [] : keys(entry.lines),
      advances: keys(entry.advances),
    };
  }

  /** Sends the payment as it is entered, without a check or question. */
  private sendPayment(): Promise<CallOutcome> {
    const { restaurantData, hall, order, sale, person } = this.screenParams;
    const { entry } = this;
    return sendPayment(this.app, {
      restaurantData,
      hall,
      bill: this.billToStore,
      person,
      order,
      sale: sale?.lines,
      isDelivery: billKindOf(this.screenParams) === 'delivery',
      advance: this.leavesBillOpen,
      box: entry.cashBox.get(),
      account: entry.accountKey,
      card: entry.guestCard.get()?._key ?? 0,
      billing: entry.invoicing.get(),
      receipt: this.receipt,
    });
  }

  /**
   * Looks at the server whether a payment without an answer is stored, and tells the waiter: it is, or he has to take
   * it again. Says nothing while the server can't tell. Does nothing while a payment is being stored.
   */
  async checkPendingPayment(): Promise<void> {
    if (!this.request.pending.get() || this.isSaving.get()) return;
    this.isSaving.set(true);
    try {
      const settled = await this.request.settle();
      if (settled?.isStored) await this.finishPayment({ paid: settled.sent.paid, change: '0' }, true);
      else if (settled) await this.showProblem('Tahsilat kaydedilmemiş, yeniden kaydedilmeli.');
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
    const isOut = !!this.request.pending.get();
    const may = !this.isStoring || isOut || !this.entry.usesTerminal.get();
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
    if (this.request.pending.get() || this.isSaving.get()) return true;
    if (!goesOn) return false;
    const { entry } = this;
    const now = { due: String(due ?? totalAmount(lines)), lines: lines ?? entry.lines, prepaid };
    entry.bill.set(entry.updateBill(now));
    return true;
  }

  /**
   * Does the work of `save`, which alone may call it. True also, with a warning, if the payment was refused because the
   * bill is closed by now: a colleague may have taken the money.
   */
  private async completePayment(): Promise<boolean> {
    const { advance, order, sale } = this.screenParams;
    const { entry, request } = this;
    const before = request.pending.get();
    // The code of a guest or an account that was typed last may still be looked up.
    await this.app.waitForLookups();
    await this.loading;
    // A card would be booked that the device hasn't charged.
    const isUnread = () => entry.hasTerminal.get() === undefined && entry.isPaidBy('X');
    if (isUnread()) await this.load();
    if (isUnread()) return this.reportProblem(UNREAD);
    if (this.unresolvedFields.size) return this.reportProblem(UNRESOLVED_CODE);
    const refusal = paymentRefusal(entry.bill.get());
    if (refusal) {
      this.app.showMessage(refusal, 'Warning');
      return false;
    }
    const sendResult = await request.sendOrFind({
      prepare: () => this.prepareRequest(),
      send: () => this.sendPayment(),
    });
    if (sendResult.state === 'stored') {
      sale?.noteStored(sendResult.reply.key);
      await request.forget();
      if (advance && sendResult.isEarlierTry && before?.paid !== entry.bill.get().paid)
        return this.reportProblem(
          `${translate._('Önceki ön ödeme kaydedilmiş:')} ${formatWithCurrency(before?.paid)}. ${translate._('Şimdi girilen gönderilmedi.')}`,
        );
      if (!sendResult.refused || !order || this.leavesBillOpen) {
        const bill = this.billToStore;
        return this.finishPayment(
          { paid: receivedAmount(bill), change: bill.change },
          !!sendResult.recoveredRecord,
        );
      }
      // The network has sent it twice, or a colleague was faster.
      this.app.showMessage(
        [billPrefix(this.screenParams) + translate._(MAYBE_OTHERS), ...sendResult.refused],
        'Warning',
      );
      await settleChargedCards(this.app, this.terminalId, entry.lines);
      this.isPaid.set(true);
      return true;
    }
    if (sendResult.state === 'refused') return this.reportProblem(sendResult.reasons.join('\n'));
    if (sendResult.state === 'unknown') return this.reportProblem(UNKNOWN);
    return sendResult.state === 'unsent' && this.reportProblem('Bağlantı yok, tahsilat kaydedilmedi.');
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
    const sum = `${billPrefix(this.screenParams)}${translate._(isOurs ? 'Tahsil edildi:' : 'Hesap ödenmiş:')} ${formatWithCurrency(paid)}${back}`;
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
  private async reportProblem(problem: string): Promise<false> {
    this.problem.set(await this.showProblem(problem));
    return false;
  }

  /**
   * Shows why the payment wasn't stored, beginning with its table or order, and with what the terminal has taken for it
   * all the same. If the screen was closed, as a dialog, because the waiter believes that the bill is paid; else as a
   * message. Returns the text without the table.
   */
  private async showProblem(problem: string): Promise<string> {
    const taken = await describeTakenPayment({ _key: this.terminalId });
    const text = [taken, translate._(problem)].filter(Boolean).join('\n');
    const wholeText = billPrefix(this.screenParams) + text;
    if (this.isScreenClosed && !this.request.pending.get())
      void this.app.askUser('Tahsilat kaydedilmedi', wholeText, ['Tamam'], 'Warning');
    else this.app.showMessage(wholeText, 'Warning');
    return text;
  }
}
