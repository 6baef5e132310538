import { Cell } from '@/core/cell';
import { hasKey, type Key, keyText } from '@/core/keys';
import { amount } from '@/core/numbers';
import type { Io } from '@/framework/io';
import { hasTerminalApp } from '@/framework/payment/sales';
import { warningFor } from '@/framework/payment/takeMoney';
import { UNRESOLVED } from '@/ui/lookup/lookup';
import { commands } from '../house/commands';
import type { House } from '../house/house';
import { sumOf } from '../house/numbers';
import type { Hall, OpenOrder, Row, Table, TableLine } from '../house/types';
import { readRecord } from '../info/accounts';
import type { Sale } from '../order/order';
import { findSale, type Sought } from '../order/sales';
import { readTable } from '../table/read';
import { settleReceipt, takeReceipt } from './receipt';
import { storePayment } from './save';
import { type Bill, emptied, limitOf, openBill, pay, restIn, type Way, waysOf, withDiscount } from './ways';

export interface CollectionOpening {
  house: House;
  hall: Hall;
  /** An order that the server has: at a table, or to be delivered. */
  order?: Pick<OpenOrder, '_key' | '_key_scf_carikart' | '_key_ote_poskarti'> & { _key_rst_masa?: Key };
  table?: Table;
  /** Whose bill; 0 for everybody's. */
  person: number;
  lines?: readonly TableLine[];
  advances?: readonly TableLine[];
  /** A sale over the counter, which is stored together with its money. */
  sale?: Sale;
  info?: { _key_scf_carikart: Key; _key_ote_poskarti: Key };
  /** What is due, where it isn't the sum of the lines. */
  due?: string;
  kind?: 'table' | 'counter' | 'delivery';
  advance?: true;
  /** The first tap pays all that is left. */
  atOnce?: boolean;
}

export interface Asked {
  amount(way: Way, value: string, limit?: string): Promise<string | undefined>;
  account(): Promise<Row | undefined>;
  card(): Promise<Row | undefined>;
  isThisOne(order: Row): Promise<boolean | undefined>;
}

const UNSURE = 'Tahsilatın kaydedilip kaydedilmediği bilinmiyor. Tekrar denediğinizde önce buna bakılır.';

/** A bill that is being paid: what goes which way, and the one save at the end. */
export class Collection {
  readonly bill: Cell<Bill>;
  readonly atOnce: Cell<boolean>;
  readonly isSaving = new Cell(false);
  readonly problem = new Cell('');
  readonly box: Cell<Key>;
  readonly account = new Cell<Row | undefined>(undefined);
  readonly card = new Cell<Row | undefined>(undefined);
  readonly billing = new Cell('-');
  /** A payment device that prints the receipt, and whether it does so for this bill. */
  readonly hasTerminal = new Cell(false);
  readonly prints = new Cell(false);
  readonly advances: string;
  /** What was sent without an answer: before money goes out again, it is looked for. */
  private unanswered?: string;
  private readonly opened = Date.now();
  /** Whom the till had to ask for. They go with the amounts: it may have been the wrong guest. */
  private readonly askedFor = new Set<Cell<Row | undefined>>();
  /** Where a code stands that is nobody yet: the money would go to whoever was there before. */
  private readonly unresolved = new Set<'account' | 'card'>();
  /** The bill before anybody entered money. */
  private fresh: Bill;
  /** Whose table it is may still be read, while somebody takes money already. */
  private loading?: Promise<void>;
  private entering?: Promise<unknown>;

  constructor(
    readonly opening: CollectionOpening,
    private readonly io: Io,
    private readonly asked: Asked,
  ) {
    const { house, lines, sale, due, advance, advances, atOnce } = opening;
    const mayRoom = io.session().may('ote.ote1060.00');
    const ways = waysOf(house, { advance, mayRoom });
    this.fresh = openBill(due ?? sumOf(sale?.lines ?? lines), ways);
    this.bill = new Cell(this.fresh);
    this.atOnce = new Cell(!!atOnce);
    this.box = new Cell(house.box);
    this.advances = sumOf(advances).abs().toFixed(2);
    this.unanswered = sale?.unanswered;
  }

  get kind() {
    return this.opening.kind ?? (this.opening.order ? 'table' : 'counter');
  }

  /** A payment device knows the bill by it. */
  private get id(): string {
    return `${keyText(this.opening.order?._key) || this.opened}-${this.opening.person}`;
  }

  get isTouched(): boolean {
    return this.bill.get() !== this.fresh;
  }

  /** What somebody has to know who leaves now. */
  async warning(): Promise<string | undefined> {
    const money = await warningFor({ _key: this.id });
    if (money || !this.isTouched) return money;
    return this.unanswered
      ? 'Tahsilatın kaydedilip kaydedilmediği bilinmiyor. Yine de çıkmak istiyor musunuz?'
      : 'Girilen ödemeler kaydedilmedi. Çıkmak istiyor musunuz?';
  }

  /** What a field for an account or a guest says of the code that was typed there. */
  readonly onUnresolved = (who: 'account' | 'card') => (typed?: string) => {
    if (typed) this.unresolved.add(who);
    else this.unresolved.delete(who);
  };

  private restart(bill: Bill): void {
    this.fresh = bill;
    this.bill.set(bill);
  }

  load(): Promise<void> {
    this.loading = this.read();
    return this.loading;
  }

  /** Who the table was charged to, and whether a payment device prints the receipt. What was entered meanwhile stays. */
  private async read(): Promise<void> {
    const { house, order, info, advance } = this.opening;
    const billing = this.billing.get();
    if (await hasTerminalApp(this.io)) {
      const wanted = house.par.billing[this.kind];
      const offers = this.kind !== 'delivery' && !advance;
      const isChosen = this.billing.get() !== billing;
      this.hasTerminal.set(offers);
      await this.entering;
      if (offers && !isChosen && !this.isTouched) this.setPrints(true);
      if (!isChosen) this.billing.set(wanted === 'B' ? 'O' : wanted || '-');
    }
    const who = order ?? info;
    const { may } = this.io.session();
    if (!advance && hasKey(who?._key_scf_carikart) && house.settings.tahsilattaacikhesap === 'E') {
      const account = await readRecord(this.io, '_key_scf_carikart', who!._key_scf_carikart);
      await this.entering;
      if (account && !this.account.get()) this.recognise(account);
    }
    if (!advance && hasKey(who?._key_ote_poskarti) && may('ote.ote1060.00')) {
      const card = await readRecord(this.io, '_key_ote_poskarti', who!._key_ote_poskarti);
      if (!this.card.get()) this.card.set(card);
    }
  }

  private recognise(account: Row): void {
    if (!this.isTouched) {
      this.choose(account);
      return;
    }
    this.account.set(account);
    const rate = this.discountOf(account);
    const bill = withDiscount(this.bill.get(), rate, true);
    if (bill === this.bill.get() && amount(rate).gt(0))
      this.io.say('Cari kartın indirimi uygulanmadı: ödeme daha önce girildi.', 'Warning');
    this.bill.set(bill);
  }

  private get discounts(): boolean {
    const { par, settings } = this.opening.house;
    return !!par.accountDiscount && settings.tahsilattaindirim === 'E';
  }

  /** Some customers have a discount of their own; it isn't given twice on a campaign. */
  private discountOf(account: Row): unknown {
    const { sale, lines } = this.opening;
    const hasCampaign = [...(sale?.lines ?? []), ...(lines ?? [])].some(line => {
      const key: unknown = line._key_rst_kampanya;
      return hasKey(typeof key === 'object' ? (key as Row)?._key : key);
    });
    return this.discounts && !hasCampaign ? account.indirimorani : 0;
  }

  choose(account: Row | undefined): void {
    const had = !!this.account.get();
    this.account.set(account);
    if (account && this.discounts) this.restart(withDiscount(this.bill.get(), this.discountOf(account)));
    else if (!account && had) this.restart(emptied(this.bill.get()));
  }

  clear = (): void => {
    if (this.isSaving.get()) return;
    this.restart(emptied(this.bill.get()));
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

  /** The guest, where the money goes to a room or an account and nobody has said whose. */
  private async knowsWho({ turu }: Way): Promise<boolean> {
    if (turu !== 'O' && turu !== 'A') return true;
    const [who, ask] = turu === 'O' ? [this.card, this.asked.card] : [this.account, this.asked.account];
    if (who.get()) return true;
    const picked = await ask();
    if (!picked) return false;
    who.set(picked);
    this.askedFor.add(who);
    return true;
  }

  /** What is due can depend on whose table it is, and the money is booked to him. */
  private async untilRead(): Promise<void> {
    this.isSaving.set(true);
    await this.loading;
    this.isSaving.set(false);
  }

  /** A tap on a way to pay. True when the bill is settled and stored. */
  async press(way: Way): Promise<boolean> {
    if (this.isSaving.get()) return false;
    const isTip = way.turu === 'B';
    const direct = this.atOnce.get() && !isTip;
    if (direct) await this.untilRead();
    if (!amount(way.kur).gt(0)) {
      this.io.say('Döviz kuru sıfır olamaz. Kontrol Ediniz!', 'Warning');
      return false;
    }
    if (!isTip && !amount(this.bill.get().left).gt(0)) {
      this.io.say('Kalan 0, daha fazla ödeme yapılamaz.', 'Warning');
      return false;
    }
    if (!(await this.knowsWho(way))) return false;
    const bill = this.bill.get();
    const rest = isTip ? '0' : restIn(bill, way);
    const asked = direct ? rest : this.asked.amount(way, rest, limitOf(bill, way));
    this.entering = Promise.resolve(asked);
    const typed = await asked;
    if (typed === undefined || !amount(typed).gt(0)) return false;
    this.bill.set(pay(this.bill.get(), way.id, typed));
    return direct && amount(this.bill.get().left).eq(0) ? this.save() : false;
  }

  /** Why this bill can't be closed as it is. */
  private refusal({ paid, left }: Bill): string | undefined {
    if (this.opening.advance) return amount(paid).gt(0) ? undefined : 'Ödeme girilmedi.';
    if (amount(left).gt(0)) return 'Kalan tutar var, tahsilat tamamlanmadı.';
    // Money in advance came on the bill of somebody who has eaten for less.
    return amount(left).lt(0)
      ? 'Hesap tutarı eksi. Masadaki ön ödeme ya da iade satırını iptal ediniz.'
      : undefined;
  }

  /** One save at a time. True when the server has the money on its books. */
  async save(): Promise<boolean> {
    if (this.isSaving.get()) return false;
    const { house, hall, order, sale, person, advance } = this.opening;
    this.isSaving.set(true);
    this.problem.set('');
    try {
      // Whose room or account it is may still be looked for.
      await this.io.fieldsDone();
      await this.loading;
      if (this.unresolved.size) return this.stop(UNRESOLVED);
      const bill = this.bill.get();
      const refusal = this.refusal(bill);
      if (refusal) {
        this.io.say(refusal, 'Warning');
        return false;
      }
      if (this.unanswered) {
        const earlier = await this.find(this.unanswered);
        if (earlier === 'unknown') return this.stop(UNSURE);
        if (earlier === 'found') return await this.done();
      }
      const rows: readonly Row[] = sale?.lines ?? this.opening.lines ?? [];
      const { services } = house;
      const receipt = this.prints.get()
        ? await takeReceipt(this.io, {
            id: this.id,
            bill,
            lines: rows,
            billing: this.billing.get(),
            services,
          })
        : {};
      if (!receipt) return false;
      await sale?.mark(true);
      const outcome = await storePayment(this.io, {
        house,
        hall,
        bill,
        person,
        order,
        sale: sale?.lines,
        isDelivery: this.kind === 'delivery',
        advance,
        box: this.box.get(),
        account: this.account.get()?._key ?? 0,
        card: this.card.get()?._key ?? 0,
        billing: this.billing.get(),
        receipt,
      });
      if (outcome.state === 'done') return await this.done();
      if (outcome.state === 'refused' || outcome.unsent) await sale?.mark(false);
      if (outcome.state === 'refused') return this.stop(outcome.reasons.join('\n'));
      if (outcome.unsent) return this.stop('Bağlantı yok, tahsilat kaydedilmedi.');
      this.unanswered = advance ? bill.paid : bill.due;
      const found = await this.find(this.unanswered);
      if (found === 'found') return await this.done();
      return this.stop(found === 'none' ? 'Tahsilat kaydedilmedi. Tekrar deneyebilirsiniz.' : UNSURE);
    } finally {
      this.isSaving.set(false);
    }
  }

  private async done(): Promise<true> {
    if (this.prints.get()) await settleReceipt(this.id);
    this.io.say('Tahsilat gerçekleştirilmiştir.', 'Success');
    return true;
  }

  private stop(problem: string): false {
    this.problem.set(problem);
    return false;
  }

  /** Whether a payment without an answer was stored: what it paid for is then no longer open. */
  private async find(sent: string): Promise<Sought> {
    const { order, table, person, advance } = this.opening;
    if (!order) return findSale(this.io, 'S', sent, this.asked.isThisOne);
    if (advance) {
      const now = await commands(this.io).amounts(order._key);
      if (now.state !== 'done') return 'unknown';
      const all = sumOf(
        now.reply.result?.__onodemekalemler.filter(line => !person || Number(line.kisino) === person),
      );
      return all.abs().eq(amount(this.advances).plus(amount(sent))) ? 'found' : 'none';
    }
    if (!table) return this.findDelivery(keyText(order._key));
    const lines = await readTable(this.io, table._key, person);
    return lines ? (lines.length ? 'none' : 'found') : 'unknown';
  }

  private async findDelivery(key: string): Promise<Sought> {
    const outcome = await this.io.call('rst_siparis_getir', { key });
    if (outcome.state !== 'done') return 'unknown';
    return outcome.reply.result?.paketsiparisodemesialindi === 'E' ? 'found' : 'none';
  }
}
