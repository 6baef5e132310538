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
import { readHouseLines, readOrder } from '@/restaurant/openTable/unpaidLines';
import { SALES } from '@/restaurant/order/findSentSale';
import type { Sale } from '@/restaurant/order/pendingOrder';
import { inMain, money, sumOf } from '@/restaurant/shared/amounts';
import { commands } from '@/restaurant/shared/restaurantCalls';
import type { House } from '@/restaurant/shared/restaurantData';
import { alone } from '@/restaurant/shared/runUnlessBusy';
import type { Hall, Row, Table } from '@/restaurant/shared/types';
import { readRecord } from '@/restaurant/tableInfo/payers';
import { UNRESOLVED_CODE } from '@/ui/lookup/lookup';
import {
  type Bill,
  charged,
  emptied,
  isOffered,
  type Kind,
  limitOf,
  openBill,
  pay,
  received,
  restIn,
  type Way,
  waysOf,
  withDiscount,
  withDue,
} from './billAmounts';
import { storePayment } from './sendPayment';
import { type BillLine, dropReceipt, mayPayOtherwise, takenFor, takeReceipt } from './terminalPayment';

export interface CollectionOpening {
  house: House;
  hall: Hall;
  /** An order that the server has: at a table, or to be delivered. */
  order?: Pick<OpenOrder, '_key' | '_key_scf_carikart' | '_key_ote_poskarti'> & { _key_rst_masa?: Key };
  table?: Table;
  /** Whose bill; 0 for everybody's. */
  person: number;
  lines?: readonly TableOrderLine[];
  prepaid?: readonly TableOrderLine[];
  /** A sale over the counter, which is stored together with its money. */
  sale?: Sale;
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

export interface Asked {
  amount(way: Way, value: string, limit?: string): Promise<string | undefined>;
  account(): Promise<Payer | undefined>;
  card(): Promise<GuestCard | undefined>;
  isThere(like: readonly Row[], of: string): Promise<Row | 'missing' | undefined>;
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
interface BillNow {
  due: string;
  lines: readonly BillLine[];
  prepaid: readonly TableOrderLine[];
}

/** What the device keeps of it. */
interface Memory {
  left(): Promise<SentPayment | undefined>;
  keep(sent?: SentPayment): Promise<void>;
}
const NONE: Memory = { left: async () => undefined, keep: async () => {} };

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
export class Collection {
  readonly bill: Observable<Bill>;
  readonly atOnce: Observable<boolean>;
  readonly isSaving = new Observable(false);
  readonly problem = new Observable('');
  readonly box: Observable<Key>;
  readonly account = new Observable<Payer | undefined>(undefined);
  /** Whose bill it is from the start, also where this house shows no accounts at the till. */
  private own: Key;
  readonly card = new Observable<GuestCard | undefined>(undefined);
  readonly billing = new Observable('-');
  /** Whether a payment device can take this money and print the receipt; undefined until the server has said so. */
  readonly hasTerminal = new Observable<boolean | undefined>(undefined);
  /** Whether it does. */
  readonly prints = new Observable(false);
  /**
   * A payment that was sent and not answered. Before another one is sent, the app looks whether this one is booked.
   */
  readonly out = new Observable<SentPayment | undefined>(undefined);
  readonly isPaid = new Observable(false);
  private lines: readonly BillLine[];
  private prepaid: readonly TableOrderLine[];
  /** What a payment device said of the money that it took. */
  private receipt: Row = {};
  /** Guests go on ordering while a device takes their money: that is booked as paid in advance, and the rest stays open. */
  private part?: Bill;
  /** The customer's own discount, in percent. */
  private rate: unknown = 0;
  private readonly opened = Date.now();
  /**
   * The guest or account that the waiter chose for an amount. Clearing the amounts clears it, too, as it may be
   * wrong.
   */
  private readonly askedFor = new Set<Observable<Row | undefined>>();
  /**
   * Fields with a typed code that has no record yet. Nothing is booked then: it would go to whom was chosen before.
   */
  private readonly unresolved = new Set<'account' | 'card'>();
  /** The bill before anybody entered money. */
  private fresh: Bill;
  /**
   * Reads whom the table is charged to: his discount changes what is due, and the money is his. False: nobody has
   * answered.
   */
  private loading = Promise.resolve(true);
  private readonly isEntering = new Observable(false);
  private isStoring = false;
  /** Raised when the screen closes, so that a tap from before takes no money any more. */
  private visit = 0;
  /** Its screen was closed before anybody knew whether the money is stored. */
  private isLeft = false;

  constructor(
    readonly opening: CollectionOpening,
    private readonly app: AppServices,
    private readonly asked: Asked,
    private readonly memory = NONE,
  ) {
    const { house, order, info, lines, sale, due, advance, prepaid = [], atOnce } = opening;
    const mayRoom = app.userSettings().hasRight('ote.ote1060.00');
    const ways = waysOf(house, { advance, mayRoom });
    this.lines = sale?.lines ?? lines ?? [];
    this.prepaid = prepaid;
    this.own = (!advance && (order ?? info)?._key_scf_carikart) || 0;
    const owed = due ?? sumOf(this.lines);
    this.fresh = openBill(owed, ways, this.orderedFor(owed), !!advance);
    this.bill = new Observable(this.fresh);
    this.atOnce = new Observable(!!atOnce);
    this.box = new Observable(house.box);
  }

  /** What was paid in advance. */
  get prepaidSum(): string {
    return sumOf(this.prepaid).abs().toFixed(2);
  }
  private orderedFor = (due: unknown): string =>
    toBigOrZero(due).plus(toBigOrZero(this.prepaidSum)).toFixed(2);

  get kind() {
    return this.opening.kind ?? (this.opening.order ? 'table' : 'counter');
  }

  /** A payment device knows the bill by it. */
  private get id(): string {
    return `${keyText(this.opening.order?._key) || this.opened}-${this.opening.person}`;
  }

  /** This money closes nothing. */
  private get staysOpen(): boolean {
    return !!this.opening.advance || !!this.part;
  }

  get isTouched(): boolean {
    return this.bill.get() !== this.fresh;
  }

  /** What the waiter has to know before he leaves the till; undefined if nothing. */
  async warning(): Promise<string | undefined> {
    const money = await paymentLeaveWarning({ _key: this.id });
    if (money || !this.isTouched) return money;
    return this.out.get()
      ? 'Tahsilatın kaydedilip kaydedilmediği bilinmiyor. Yine de çıkmak istiyor musunuz?'
      : 'Girilen ödemeler kaydedilmedi. Çıkmak istiyor musunuz?';
  }

  /** To be called by the fields for account and guest. `typed`: a code that has no record yet. */
  readonly onUnresolved = (who: 'account' | 'card') => (typed?: string) => {
    if (typed) this.unresolved.add(who);
    else if (this.unresolved.delete(who)) this.problem.set('');
  };

  private restart(bill: Bill): void {
    this.fresh = bill;
    this.bill.set(bill);
  }

  load(): Promise<boolean> {
    this.loading = this.read();
    return this.loading;
  }

  /** Who the table was charged to, and whether a payment device prints the receipt. */
  private async read(): Promise<boolean> {
    if (!this.out.get()) this.out.set(await this.memory.left());
    const { house, order, info, advance } = this.opening;
    const billing = this.billing.get();
    const isFirst = this.hasTerminal.get() === undefined;
    const who = order ?? info;
    const read = (field: '_key_scf_carikart' | '_key_ote_poskarti', mayPay: boolean) =>
      !advance && mayPay && hasKey(who?.[field]) ? readRecord(this.app, field, who![field]) : null;
    const [hasTerminal, account, card] = await Promise.all([
      fetchHasTerminalApp(this.app),
      read('_key_scf_carikart', isYes(house.settings.tahsilattaacikhesap)),
      read('_key_ote_poskarti', this.app.userSettings().hasRight('ote.ote1060.00')),
    ]);
    const offers = this.kind !== 'delivery' && !advance && hasTerminal;
    this.hasTerminal.set(offers);
    if (hasTerminal) {
      const wanted = house.par.billing[this.kind];
      const isChosen = this.billing.get() !== billing;
      // A card that was entered meanwhile still has to be charged. Cash isn't the device's.
      const isForIt = this.bill.get().ways.every(way => toBigOrZero(way.tutar).eq(0) || isOffered(way, true));
      // Who comes back to this bill may have charged the card elsewhere.
      if (offers && isFirst && !isChosen && isForIt) this.prints.set(true);
      if (!isChosen) this.billing.set(wanted === 'B' ? 'O' : wanted || '-');
    }
    if (!this.card.get()) this.card.set(card ?? undefined);
    if (!account || this.account.get()) return account !== undefined;
    if (!this.isTouched) this.choose(account);
    else {
      // It couldn't be read before the money was entered.
      this.account.set(account);
      if (toBigOrZero(this.discountOf(account)).gt(0))
        this.app.showMessage('Cari kartın indirimi uygulanmadı: ödeme daha önce girildi.', 'Warning');
    }
    return true;
  }

  private get discounts(): boolean {
    const { par, settings } = this.opening.house;
    return !!par.accountDiscount && isYes(settings.tahsilattaindirim);
  }

  /** Some customers have a discount of their own; beside a campaign it isn't given, and the waiter reads why. */
  private discountOf({ indirimorani }: Payer): unknown {
    if (!this.discounts || !toBigOrZero(indirimorani).gt(0)) return 0;
    if (!this.lines.some(line => hasKey(keyOf(line._key_rst_kampanya)))) return indirimorani;
    this.app.showMessage('Cari kartın indirimi uygulanmadı: hesapta kampanyalı ürün var.', 'Warning');
    return 0;
  }

  choose(account: Payer | undefined): void {
    const had = !!this.account.get();
    this.account.set(account);
    this.own = 0;
    this.rate = account ? this.discountOf(account) : 0;
    if (account && this.discounts) this.restart(withDiscount(this.bill.get(), this.rate));
    else if (!account && had) this.restart(emptied(this.bill.get()));
  }

  clear = (): void => {
    if (this.isSaving.get()) return;
    // His own discount isn't what was typed.
    this.restart(withDiscount(this.bill.get(), this.rate));
    for (const who of this.askedFor) who.set(undefined);
    this.askedFor.clear();
  };

  setPrints(prints: boolean): void {
    this.prints.set(prints);
    this.billing.set(prints ? 'O' : '-');
    // The device takes no cash, and nothing on account.
    this.clear();
  }

  setAtOnce(atOnce: boolean): void {
    this.atOnce.set(atOnce);
    this.clear();
  }

  /**
   * Asks for the guest or account if money goes to one and none was chosen, and for that of each further amount: the server charges a
   * bill to one card and one account only. False: there is nobody to charge it to.
   */
  private async knowsWho({ turu }: Way): Promise<boolean> {
    if (turu !== 'O' && turu !== 'A') return true;
    const [who, ask] = turu === 'O' ? [this.card, this.asked.card] : [this.account, this.asked.account];
    const first = who.get();
    if (first && !this.goesBy(turu)) return true;
    const picked = await ask();
    if (!picked) return false;
    if (!first) {
      who.set(picked);
      this.askedFor.add(who);
    }
    const isHis = sameKey(who.get()!._key, picked._key);
    if (!isHis) this.app.showMessage(ONE_ONLY, 'Warning');
    return isHis;
  }

  /** A tap on a way to pay; another one meanwhile does nothing. True when the bill is settled and stored. */
  async press(way: Way): Promise<boolean> {
    return !!(await alone(this.isEntering, () => this.enter(way)));
  }

  private async enter(way: Way): Promise<boolean> {
    const { visit } = this;
    const isRead = await showWhileWaiting(this.loading);
    if (visit !== this.visit || this.isSaving.get()) return false;
    if (!isRead && !this.account.get()) {
      void this.load();
      this.app.showMessage(GONE, 'Warning');
      return false;
    }
    const isTip = way.turu === 'B';
    const isGift = way.turu === 'İ';
    const isOwed = toBigOrZero(this.bill.get().left).gt(0);
    const direct = this.atOnce.get() && !isTip && !isGift && isOwed;
    // Cash that was tapped before the device was known: the device takes none, and would print a receipt over 0.
    if (!isOffered(way, this.prints.get())) this.prints.set(false);
    if (!toBigOrZero(way.kur).gt(0)) {
      this.app.showMessage('Döviz kuru sıfır olamaz. Kontrol Ediniz!', 'Warning');
      return false;
    }
    if (!isTip && !isOwed && !this.opening.advance) {
      this.app.showMessage(
        this.refusal(this.bill.get()) ?? 'Kalan 0, daha fazla ödeme yapılamaz.',
        'Warning',
      );
      return false;
    }
    if (!(await this.knowsWho(way))) return false;
    const bill = this.bill.get();
    // What is given away has to be said: a tap too many would give away the whole bill. A few kuruş can be left of one that is paid.
    const rest = isTip || !isOwed || (isGift && toBigOrZero(bill.paid).eq(0)) ? '0' : restIn(bill, way);
    const typed = direct ? rest : await this.asked.amount(way, rest, limitOf(bill, way));
    if (typed === undefined || !toBigOrZero(typed).gt(0)) return false;
    this.bill.set(pay(this.bill.get(), way.id, typed));
    return direct && toBigOrZero(this.bill.get().left).eq(0) ? this.save() : false;
  }

  /** Why this bill can't be closed as it is. */
  refusal({ paid, left }: Bill): string | undefined {
    if (this.opening.advance) return toBigOrZero(paid).gt(0) ? undefined : 'Ödeme girilmedi.';
    if (toBigOrZero(left).gt(0)) return `${inMain(left)} ${translate._('kaldı: ödeme türü seçin')}`;
    if (toBigOrZero(left).gte(0)) return undefined;
    const over = toBigOrZero(left).abs();
    // A guest has paid more in advance than he has eaten for.
    return over.lte(toBigOrZero(this.prepaidSum))
      ? translate._(OVERPAID, { r: [inMain(over)] })
      : 'Hesap tutarı eksi. Masadaki ön ödeme, indirim ya da iade satırını iptal ediniz.';
  }

  /** What the bill is now: a colleague may have added a tea since it was opened. */
  private async readBill(silent = false): Promise<BillNow | CallOutcome> {
    const { order, person } = this.opening;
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
    const read = await commands(this.app).amounts(order!._key, silent);
    const now = resultOf(read);
    if (!now) return read;
    const own = (all: readonly TableOrderLine[] = []) =>
      all.filter(line => !person || Number(line.kisino) === person);
    const lines = own(now.__kalemler);
    return { due: sumOf(lines).toFixed(2), lines, prepaid: own(now.__onodemekalemler) };
  }

  private learn({ due, lines, prepaid }: BillNow): Bill {
    this.lines = lines;
    this.prepaid = prepaid;
    return withDue(this.bill.get(), due, this.rate, this.orderedFor(due));
  }

  /** To be called now and then: until money is entered, the guest reads here what he owes by now. */
  async follow(): Promise<void> {
    const now = this.isTouched ? undefined : await this.readBill(true);
    if (!now || this.isTouched || this.isSaving.get() || this.out.get()) return;
    if ('due' in now) {
      if (!toBigOrZero(now.due).eq(toBigOrZero(this.bill.get().due))) this.restart(this.learn(now));
      this.problem.set(now.lines.length ? '' : translate._(CLOSED));
    } else if (now.state === 'refused' && !now.isLoginLost) this.problem.set(now.reasons.join('\n'));
  }

  /**
   * No money is taken for a bill that has changed: the new sum is shown first, with what was entered. `taken`: what a payment
   * device has taken already.
   */
  private async isAsShown(taken?: string): Promise<boolean> {
    if (!this.opening.order) return true;
    const now = await this.readBill();
    if (!('due' in now)) return !!taken || this.stop(failureReason(now, GONE));
    const { due } = now;
    const before = this.bill.get();
    const bill = this.learn(now);
    const isSame = toBigOrZero(due).eq(toBigOrZero(before.due));
    const settles = isSame && toBigOrZero(charged(before, due).paid).eq(toBigOrZero(taken));
    if (taken && !settles && toBigOrZero(taken).lt(toBigOrZero(due))) {
      this.part = charged(bill, taken);
      return true;
    }
    // One more dish changes nothing for whoever pays ahead. With less to pay, a colleague may have taken this money.
    const { advance } = this.opening;
    if (isSame || (advance && [before.due, before.paid].some(sum => toBigOrZero(due).gte(toBigOrZero(sum)))))
      return true;
    // A bill that became a treat comes to 0 as well, but still has its lines.
    if (!now.lines.length) return this.stop(CLOSED);
    this.bill.set(bill);
    const text = translate._('Hesap bu arada değişti, tahsilat yapılmadı. Yeni tutar:');
    const over =
      !advance && toBigOrZero(bill.left).lt(0)
        ? ` ${translate._('Girilen ödeme fazla: tutarları sıfırlayıp yeniden girin.')}`
        : '';
    return this.stop(`${text} ${inMain(due)}.${over}`);
  }

  /** Whether some of the money goes this way. */
  private goesBy = (kind: Kind): boolean =>
    this.bill.get().ways.some(way => way.turu === kind && toBigOrZero(way.tutar).gt(0));

  private async goes(): Promise<Omit<SentPayment, 'at'> | undefined> {
    const { house, advance } = this.opening;
    this.part = undefined;
    this.receipt = {};
    const isCharged = this.prints.get() && this.goesBy('X');
    if (!(await this.isAsShown(isCharged ? await takenFor(this.id) : undefined))) return undefined;
    if (
      this.goesBy('O') &&
      !(await confirmChargeAfterCheckOut(this.card.get()?._key_ote_rezervasyonkarti, this.app))
    )
      return undefined;
    if (isCharged) {
      const paid = {
        id: this.id,
        bill: this.part ?? this.bill.get(),
        lines: this.lines,
        billing: this.billing.get(),
        services: house.services,
      };
      const receipt = await takeReceipt(this.app, paid);
      if (!receipt) return undefined;
      this.receipt = receipt;
      // It took its time.
      if (!this.part && !(await this.isAsShown(await takenFor(this.id)))) return undefined;
    } else if (!advance && !(await mayPayOtherwise(this.app, this.id))) return undefined;
    const bill = this.part ?? this.bill.get();
    const keys = (lines: readonly { _key?: Key }[]) => lines.map(line => line._key ?? 0);
    return {
      paid: received(bill),
      due: bill.due,
      lines: this.staysOpen ? [] : keys(this.lines),
      advances: keys(this.prepaid),
    };
  }

  private store(): Promise<CallOutcome> {
    const { house, hall, order, sale, person } = this.opening;
    return storePayment(this.app, {
      house,
      hall,
      bill: this.part ?? this.bill.get(),
      person,
      order,
      sale: sale?.lines,
      isDelivery: this.kind === 'delivery',
      advance: this.staysOpen,
      box: this.box.get(),
      account: this.account.get()?._key ?? this.own,
      card: this.card.get()?._key ?? 0,
      billing: this.billing.get(),
      receipt: this.receipt,
    });
  }

  /** How a payment without an answer is looked for, and what is said if it is there twice. */
  private get way(): Pick<OnceRequest<SentPayment>, 'find' | 'onDuplicates'> {
    const { sale } = this.opening;
    return {
      find: (sent, isStored) => sale?.find(isStored) ?? this.find(sent),
      onDuplicates: () => {
        const text = `${this.place}${translate._('Ağ tahsilatı iki kez iletti, iki kez kaydedilmiş görünüyor. Fazlasını iptal edin.')}`;
        void this.app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
      },
    };
  }

  private deliver(): Promise<SendResult> {
    const { sale, order } = this.opening;
    return sendOnce<SentPayment>({
      ...this.way,
      earlierTry: this.out.get(),
      prepare: () => this.goes(),
      notePending: async sent => {
        this.out.set(sent);
        await Promise.all([this.memory.keep(sent), sale?.mark(sent)]);
      },
      send: () => showWhileSending(this.store(), `${this.place}${translate._('Tahsilat gönderiliyor ...')}`),
      listMethod: sale && SALES.listMethod,
      askWhichRecord: like => this.asked.isThere(like, this.place),
      // A closed bill can't be paid again, so sending its payment twice does no harm.
      isStoredTwice: () => !order || this.staysOpen,
    });
  }

  private async forget(): Promise<void> {
    this.out.set(undefined);
    await this.memory.keep();
  }

  /** Looks whether a payment without an answer is booked. Called by itself when the till is closed. */
  async look(): Promise<void> {
    const sent = this.out.get();
    if (!sent || this.isSaving.get()) return;
    this.isSaving.set(true);
    try {
      const fate = await fetchRequestState(sent, this.way);
      if (fate.state === 'stored') {
        await this.forget();
        await this.done({ paid: sent.paid, change: '0' }, true);
      }
      if (fate.state === 'missing') {
        await this.forget();
        this.warn('Tahsilat kaydedilmemiş, yeniden alınmalı.');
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
    this.opening.sale?.begin();
    this.problem.set('');
    let isPaid = false;
    try {
      isPaid = await this.close();
      return isPaid;
    } finally {
      this.isStoring = false;
      this.isSaving.set(false);
      this.opening.sale?.end(isPaid, this.problem.get());
    }
  }

  /**
   * The waiter leaves the till. A payment that is being stored goes on by itself, one that is only being prepared is
   * given up. False: a payment device is taking money, so he has to stay.
   */
  leave(): boolean {
    if (!this.isStoring) this.visit++;
    const isOut = !!this.out.get();
    const may = !this.isStoring || isOut || !this.prints.get();
    this.isLeft = may && (this.isStoring || isOut);
    return may;
  }

  /**
   * The waiter comes back to this bill. True: this till goes on. A payment that was refused after he had left stands
   * there as he entered it, for what is due by now. False: a new till begins.
   */
  resume({ due, lines, prepaid = [] }: CollectionOpening): boolean {
    const goesOn = this.isLeft && !this.isPaid.get();
    this.isLeft = false;
    if (this.out.get() || this.isSaving.get()) return true;
    if (!goesOn) return false;
    this.bill.set(this.learn({ due: String(due ?? sumOf(lines)), lines: lines ?? this.lines, prepaid }));
    return true;
  }

  private async close(): Promise<boolean> {
    const { advance, order, sale } = this.opening;
    const before = this.out.get();
    // The code of a guest or an account that was typed last may still be looked up.
    await this.app.waitForLookups();
    await this.loading;
    // A card would be booked that the device hasn't charged.
    const isUnread = () => this.hasTerminal.get() === undefined && this.goesBy('X');
    if (isUnread()) await this.load();
    if (isUnread()) return this.stop(UNREAD);
    if (this.unresolved.size) return this.stop(UNRESOLVED_CODE);
    const refusal = this.refusal(this.bill.get());
    if (refusal) {
      this.app.showMessage(refusal, 'Warning');
      return false;
    }
    const fate = await this.deliver();
    if (fate.state === 'stored') {
      sale?.booked(fate.reply.key);
      await this.forget();
      if (advance && fate.isEarlierTry && before?.paid !== this.bill.get().paid)
        return this.stop(
          `${translate._('Önceki ön ödeme kaydedilmiş:')} ${inMain(before?.paid)}. ${translate._('Şimdi girilen gönderilmedi.')}`,
        );
      if (!fate.refused || !order || this.staysOpen) {
        const bill = this.part ?? this.bill.get();
        return this.done({ paid: received(bill), change: bill.change }, !!fate.recoveredRecord);
      }
      // The bill is closed although this payment was refused: the network has sent it twice, or a colleague was
      // faster.
      this.app.showMessage([this.place + translate._(MAYBE_OTHERS), ...fate.refused], 'Warning');
      this.isPaid.set(true);
      return true;
    }
    if (fate.state === 'refused') return this.stop(fate.reasons.join('\n'));
    if (fate.state === 'unknown') return this.stop(UNKNOWN);
    return fate.state === 'unsent' && this.stop('Bağlantı yok, tahsilat kaydedilmedi.');
  }

  /** Names the bill in messages: the waiter may be at another table by now. */
  private get place(): string {
    const { table, about, sale } = this.opening;
    if (table) return `${translate._('Masa')} ${table.masano}: `;
    return about ? `${about[0]}: ` : sale ? `${translate._('Self Servis')}: ` : '';
  }

  /** `isSeen`: nobody has answered, but the money is booked. */
  private async done({ paid, change }: Pick<Bill, 'paid' | 'change'>, isSeen: boolean): Promise<true> {
    if (!this.opening.advance) await dropReceipt(this.id);
    const back = toBigOrZero(change).gt(0) ? `, ${translate._('Para Üstü')}: ${money(change)}` : '';
    // A closed bill doesn't say who has closed it.
    const isOurs = !isSeen || !this.opening.order || this.staysOpen;
    const first = isSeen ? 'Yanıt gelmedi, ama tahsilat kaydedilmiş.' : 'Tahsilat gerçekleştirilmiştir.';
    const sum = `${this.place}${translate._(isOurs ? 'Tahsil edildi:' : 'Hesap ödenmiş:')} ${inMain(paid)}${back}`;
    // The sum first: the bar has two lines.
    this.app.showMessage([sum, isOurs ? first : UNHEARD], isOurs ? 'Success' : 'Warning');
    if (this.part) {
      const text = `${sum}\n${translate._('Bu arada sipariş eklenmiş. Kalan:')} ${inMain(this.part.left)}`;
      await this.app.askUser('Bu Arada Değişmiş', text, ['Tamam'], 'Warning');
    }
    this.isPaid.set(true);
    return true;
  }

  private stop(problem: string): false {
    this.problem.set(problem);
    this.warn(problem);
    return false;
  }

  /** A waiter who has left the till believes that the money is booked, so a dialog tells him that it isn't. */
  private warn(problem: string): void {
    const text = this.place + translate._(problem);
    if (this.isLeft && !this.out.get())
      void this.app.askUser('Tahsilat kaydedilmedi', text, ['Tamam'], 'Warning');
    else this.app.showMessage(text, 'Warning');
  }

  /** Looks whether a payment without an answer was stored: then the lines that it paid for are no longer open. */
  private async find(sent: SentPayment): Promise<SearchResult | undefined> {
    const { table } = this.opening;
    const order = this.opening.order!;
    const own = (isThere: boolean): SearchResult => ({ matches: isThere ? [order] : [] });
    if (this.staysOpen) {
      const now = await commands(this.app).amounts(order._key);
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
    const open = await readOrder(this.app, order._key);
    if (!open || !isPaid(open)) return open && own(false);
    const all = await readHouseLines(this.app);
    return all && own(isPaid(all));
  }
}
