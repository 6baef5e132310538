import { Cell } from '@/core/cell';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { amount } from '@/core/numbers';
import { translate } from '@/core/translate';
import { reasonOf } from '@/core/webservice';
import { type LoggedRead, type ScanEntry, ScanQueue } from '@/framework/barcode/queue';
import type { Io } from '@/framework/io';
import { ALL, type House } from '../house/house';
import { isTreat } from '../house/numbers';
import type { CoverCharge, Dish, Hall, Row, Table, TableInfo } from '../house/types';
import { Kitchen } from './kitchen';
import {
  type Campaign,
  dishOf,
  newLine,
  type OrderLine,
  priced,
  priceOf,
  rateOf,
  toSend,
  totalOf,
  withCampaign,
} from './lines';

export interface OrderOpening {
  house: House;
  hall: Hall;
  /** At a table, over the counter, or for an account that nobody pays. */
  kind: 'table' | 'counter' | 'unpayable';
  table?: Table;
  /** Whom a new table is charged to. */
  info?: TableInfo;
  cover?: CoverCharge;
}

/** What holds for the next lines. */
export interface Choices {
  waiter: Key;
  price: string;
  /** Of the next line only. */
  currency: Key;
  /** Whose bill. */
  person: string;
  /** How many sit there; "-" until somebody says so. */
  guests: string;
  unpayable: Key;
}

/** `unsure`: it was sent, and nobody knows whether it arrived. Until that is clear nothing is changed. */
type State = 'typing' | 'sending' | 'unsure';

const UNSURE = 'Siparişin mutfağa ulaşıp ulaşmadığı bilinmiyor.';

export interface Typed {
  lines: readonly OrderLine[];
  pending?: readonly OrderLine[];
  known?: readonly Key[];
}

/** Lines that are stored together with their money. */
export interface Sale {
  lines: readonly OrderLine[];
  /** The total of an earlier try that nobody answered. */
  unanswered?: string;
  mark(isOut: boolean): Promise<void>;
}

/** What an order asks the waiter. */
interface Questions {
  price(dish: string): Promise<string | undefined>;
  guests(): Promise<string | undefined>;
  /** Has the device keep what was typed; nothing when all of it was sent. */
  keep(typed: Typed | undefined): Promise<void>;
  /** What it has kept from an earlier visit. */
  left(): Promise<Typed | undefined>;
  /** A sale with the same total was stored a moment ago: is it this one? */
  isThisOne(order: Row): Promise<boolean | undefined>;
}

function firstPrice({ house: { par }, hall, kind }: OrderOpening): string {
  const own = String(hall.uygulanacakfiyat ?? '0');
  const hallPrice = Number(own) ? `fiyat${own}` : undefined;
  const usual = kind === 'counter' ? par.counterPrice : par.tablePrice;
  const ofHall = kind === 'counter' && !par.counterTakesHallPrice ? undefined : hallPrice;
  return ofHall ?? (usual && usual !== 'yok' ? usual : 'fiyat1');
}

/** An order that is being taken down. Its lines live here until the server has said that it has them. */
export class Order {
  /** The newest first. */
  readonly lines = new Cell<readonly OrderLine[]>([]);
  readonly count = new Cell('1');
  readonly choices: Cell<Choices>;
  readonly state = new Cell<State>('typing');
  /** Why it wasn't sent. */
  readonly problem = new Cell('');
  readonly scans = new ScanQueue((_, [entry]) => this.scan(entry!), true);
  private lastId = -1;
  /** Sent without an answer. */
  private pending?: readonly OrderLine[];
  /** So many lines are in the kitchen. */
  private stored = 0;
  private readonly kitchen: Kitchen;
  /** What an earlier visit has left is back. */
  private readonly back: Promise<void>;
  /** And what stands on the table is known. */
  private readonly opened: Promise<boolean>;
  private readonly pricing = new Set<Promise<unknown>>();
  private counting?: Promise<string | undefined>;

  constructor(
    readonly opening: OrderOpening,
    private readonly io: Io,
    private readonly questions: Questions,
  ) {
    const { house, kind, table, info } = opening;
    this.kitchen = new Kitchen(opening, io, questions.isThisOne);
    this.lines.watch(() => void questions.keep(this.typed));
    this.back = questions.left().then(typed => {
      if (typed?.lines.length) this.restore(typed);
    });
    this.opened = this.back.then(this.kitchen.isReady);
    const guests = String(info?.kisisayisi || table?.order?.kisisayisi || '');
    this.choices = new Cell<Choices>({
      waiter: house.waiter.get(),
      price: firstPrice(opening),
      currency: '',
      person: '1',
      guests: guests || (house.par.guestsNeeded && kind === 'table' ? '-' : '1'),
      unpayable: '',
    });
  }

  get isLocked(): boolean {
    return this.state.get() !== 'typing';
  }

  choose(change: Partial<Choices>): void {
    this.choices.set({ ...this.choices.get(), ...change });
    if (change.waiter !== undefined) this.opening.house.waiter.set(change.waiter);
    const [newest] = this.lines.get();
    if (change.person && newest) this.change(newest.kalemid, { kisino: change.person });
  }

  change(kalemid: number, change: Partial<OrderLine>): void {
    this.lines.set(
      this.lines.get().map(line => (line.kalemid === kalemid ? priced({ ...line, ...change }) : line)),
    );
  }

  more(line: OrderLine, by: unknown): void {
    if (this.isLocked) return;
    const count = amount(line.miktar).plus(amount(by));
    if (count.gte(0)) this.change(line.kalemid, { miktar: count.toFixed() });
  }

  remove(kalemid: number): void {
    if (this.isLocked) return;
    this.lines.set(this.lines.get().filter(line => line.kalemid !== kalemid));
  }

  /** Nothing goes out before this is done. */
  private first<T>(work: Promise<T>): Promise<T> {
    this.pricing.add(work);
    void work.finally(() => this.pricing.delete(work));
    return work;
  }

  /** Puts a dish on the order, as many as are set if not given. Answers its line; undefined when there is none. */
  add = (dish: Dish, many?: string): Promise<OrderLine | undefined> => this.first(this.take(dish, many));

  private async take(dish: Dish, many?: string): Promise<OrderLine | undefined> {
    await this.back;
    const { house, hall, table } = this.opening;
    const { currencies, par } = house;
    if (this.isLocked || !(await this.knowsGuests())) return undefined;
    const chosen = this.choices.get();
    const price = priceOf(dish, chosen.price, hall._key_sis_sube);
    const currency = [chosen.currency, price._key_sis_doviz].find(hasKey) ?? house.lira;
    const rate = rateOf(currencies, currency);
    if (!amount(rate).gt(0) && table?.order?.[`hesapalindi${chosen.person}`] !== 'E') {
      this.io.say('Döviz kuru sıfır olamaz. Kontrol Ediniz!', 'Error');
      return undefined;
    }
    const line = newLine(dish, {
      ...chosen,
      ...price,
      _key_sis_doviz: currency,
      rate,
      count: many ?? this.count.get(),
    });
    if (!many) this.count.set('1');
    if (hasKey(chosen.currency)) this.choose({ currency: '' });
    if (amount(line.birimfiyati).gt(0)) {
      const own = this.put(line);
      // It stands there at once; what a campaign changes comes after it.
      if (par.campaigns) this.follow(own, dish);
      return own;
    }
    const offered = par.campaigns ? withCampaign(line, dish, await this.campaign(dish), currencies) : line;
    if (amount(offered.birimfiyati).gt(0)) return this.put(offered);
    const typed = await this.questions.price(dish.aciklama);
    return typed === undefined ? undefined : this.put(priced({ ...offered, birimfiyati: typed }));
  }

  /** Some houses want to know how many sit there before the first dish. Two quick taps ask once. */
  private async knowsGuests(): Promise<boolean> {
    if (this.choices.get().guests !== '-') return true;
    if (!this.counting) {
      this.io.say('Lütfen kişi sayısı giriniz.', 'Warning');
      this.counting = this.questions.guests();
    }
    const guests = await this.counting;
    this.counting = undefined;
    if (guests) this.choose({ guests });
    return !!guests;
  }

  private put(line: OrderLine): OrderLine {
    const own = { ...line, kalemid: ++this.lastId };
    this.lines.set([own, ...this.lines.get()]);
    return own;
  }

  private async campaign(dish: Dish): Promise<Campaign | undefined> {
    const { info, table, hall, kind } = this.opening;
    const account = info ?? table?.order;
    const params = {
      _key_scf_stokkart: dish._key,
      _key_scf_carikart: account?._key_scf_carikart ?? 0,
      _key_ote_poskarti: account?._key_ote_poskarti ?? 0,
      kisisayisi: kind === 'unpayable' ? 1 : Number(this.choices.get().guests) || 1,
      siparisturu: { table: 'M', counter: 'S', unpayable: 'O' }[kind],
      _key_rst_salon: hall._key,
    };
    const outcome = await this.io.call('rst_stok_restoran_kampanyasi_listele', { ...ALL, params });
    return outcome.state === 'done' ? outcome.reply.result?.[0] : undefined;
  }

  private follow({ kalemid }: OrderLine, dish: Dish): void {
    const { currencies } = this.opening.house;
    const found = this.campaign(dish).then(campaign => {
      const line = this.lines.get().find(one => one.kalemid === kalemid);
      if (!line || !campaign) return;
      const offered = withCampaign(line, dish, campaign, currencies);
      // Somebody has made it a treat meanwhile.
      this.change(kalemid, isTreat(line) ? { ...offered, indirimorani: '100' } : offered);
    });
    void this.first(found);
  }

  /** A scanned dish: more of it if it stands there, else a new line. Why not, where there is none. */
  private async scan({ no, miktar }: ScanEntry): Promise<true | string> {
    const args = { barkodtipi: 'BARKOD', barkodlist: [no] };
    const outcome = await this.io.call(methods.barkodOku, args, { tells: true });
    if (outcome.state !== 'done') return reasonOf(outcome);
    const { stokkart: card, birimcomboinit = [], _key_secilibirim }: Row = outcome.reply.result?.[0] ?? {};
    if (!card) return translate._('Ürün bulunamadı.');
    const there = this.lines.get().find(line => sameKey(line._key_scf_stokkart, card._key));
    if (there) this.more(there, miktar);
    const listed = this.opening.house.menu
      .flatMap(heading => heading.__urunler)
      .find(dish => sameKey(dish._key, card._key));
    const line = there ?? (await this.add(listed ?? dishOf(card), miktar));
    if (!line) return translate._('Eklenmedi.');
    const [, unit] = birimcomboinit.find(([key]: [Key]) => sameKey(key, _key_secilibirim)) ?? [];
    this.scans.tell({ name: line.stokaciklamasi, amount: miktar, unit, of: line.kalemid });
    return true;
  }

  /** So many were meant by a code. */
  correct({ id, of, amount: before }: LoggedRead, meant: string): void {
    const line = this.lines.get().find(one => one.kalemid === of);
    if (!line) return;
    this.more(line, amount(meant).minus(amount(before)));
    this.scans.tell({ amount: meant }, id);
  }

  /** Why this order can't be sent as it is. */
  private refusal(lines: readonly OrderLine[]): string | undefined {
    const { kind, table } = this.opening;
    if (!lines.length) return 'rst00023';
    if (kind === 'unpayable' && !hasKey(this.choices.get().unpayable)) return 'Ödenmez Seçilmeli!';
    const billed = lines.find(line => table?.order?.[`hesapalindi${line.kisino}`] === 'E');
    return billed && `Hesap alınmış kişilere sipariş giremezsiniz! (Kişi: ${billed.kisino})`;
  }

  /** Lines that can be sent or paid, with their final prices; undefined when something is in the way. */
  async ready(): Promise<OrderLine[] | undefined> {
    await this.scans.settled();
    while (this.pricing.size) await Promise.allSettled(this.pricing);
    const lines = toSend(this.lines.get());
    const refusal = this.refusal(lines);
    if (refusal) this.io.say(refusal, 'Warning');
    return refusal ? undefined : lines;
  }

  /** Sends the order to the kitchen, once. True when all of it is there. */
  async send(): Promise<boolean> {
    if (this.state.get() === 'sending') return false;
    this.state.set('sending');
    this.problem.set('');
    let end: State = 'typing';
    try {
      await this.opened;
      // What may have arrived is looked for before it goes out again.
      const earlier = this.pending && (await this.kitchen.find(this.pending));
      if (earlier === 'unknown') {
        end = 'unsure';
        return this.stop(UNSURE);
      }
      if (earlier && earlier !== 'none') {
        this.settle();
        if (!this.lines.get().length) return await this.finish(earlier.order);
      }
      const lines = await this.ready();
      if (!lines) return false;
      if (!(await this.kitchen.isReady())) return this.stop('Bağlantı yok, sipariş gönderilmedi.');
      // From here on the app may die: then the next one knows that this was on its way.
      this.pending = lines;
      await this.questions.keep(this.typed);
      const outcome = await this.kitchen.store(lines, this.choices.get());
      if (outcome.state === 'refused' || (outcome.state === 'unknown' && outcome.unsent)) {
        this.pending = undefined;
        await this.questions.keep(this.typed);
      }
      if (outcome.state === 'done') {
        this.io.say(outcome.reply.msg || 'Sipariş mutfağa iletildi.', 'Success');
        return await this.finish(outcome.reply.key ?? outcome.reply.result?._key);
      }
      if (outcome.state === 'refused') return this.stop(outcome.reasons.join('\n'));
      if (outcome.unsent) return this.stop('Bağlantı yok, sipariş gönderilmedi.');
      const found = await this.kitchen.find(lines);
      if (found === 'none') return this.stop('Sipariş mutfağa ulaşmadı. Tekrar gönderebilirsiniz.');
      if (found !== 'unknown') return await this.finish(found.order);
      end = 'unsure';
      return this.stop(UNSURE);
    } finally {
      this.state.set(end);
    }
  }

  /** What was sent without an answer is in the kitchen: only what was added since is left. */
  private settle(): void {
    const there = this.pending ?? [];
    this.stored += there.length;
    this.pending = undefined;
    this.lines.set(this.lines.get().filter(line => !there.some(one => one.kalemid === line.kalemid)));
    this.io.say('Önceki gönderim mutfağa ulaşmış.', 'Success');
  }

  /** A sale over the counter, for the till: it says when the money is on its way, and whether it wasn't taken. */
  saleOf(lines: readonly OrderLine[]): Sale {
    return {
      lines,
      unanswered: this.pending && totalOf(this.pending),
      mark: isOut => {
        this.pending = isOut ? lines : undefined;
        return this.questions.keep(this.typed);
      },
    };
  }

  /** All of it is stored. */
  sold(): void {
    this.pending = undefined;
    this.problem.set('');
    this.lines.set([]);
    this.scans.reads.set([]);
  }

  private async finish(order: Key): Promise<true> {
    this.stored += toSend(this.lines.get()).length;
    this.sold();
    await this.kitchen.complete(order, this.stored, this.choices.get());
    return true;
  }

  private stop(problem: string): false {
    this.problem.set(problem);
    return false;
  }

  /** What is kept of it on the device. */
  get typed(): Typed | undefined {
    const lines = this.lines.get();
    return lines.length ? { lines, pending: this.pending, known: this.kitchen.known } : undefined;
  }

  private restore({ lines, pending, known }: Typed): void {
    this.lastId = Math.max(...lines.map(line => line.kalemid));
    this.pending = pending;
    if (pending) this.kitchen.known = known;
    this.lines.set(lines);
    this.problem.set(
      pending && this.opening.kind !== 'counter' ? UNSURE : 'Gönderilmemiş sipariş geri getirildi.',
    );
  }
}

export const currencyName = (house: House, key: Key): string =>
  house.currencies.find(one => keyText(one._key) === keyText(key))?.adi ?? 'TL';
