import { Cell } from '@/core/cell';
import { whileSending } from '@/core/info';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { amount } from '@/core/numbers';
import { translate } from '@/core/translate';
import { reasonOf, resultOf } from '@/core/webservice';
import { type LoggedRead, type ScanEntry, ScanQueue } from '@/framework/barcode/queue';
import { deliver, type Fate } from '@/framework/delivery/deliver';
import type { Io } from '@/framework/io';
import { commands } from '../house/commands';
import { ALL, type House } from '../house/house';
import { isTreat } from '../house/numbers';
import type { CoverCharge, Dish, Hall, OpenOrder, Row, Table, TableInfo, TableLine } from '../house/types';
import { free, occupied } from '../tables/tables';
import { Kitchen, type SentOrder } from './kitchen';
import {
  type Campaign,
  dishOf,
  newLine,
  type OrderLine,
  priced,
  priceOf,
  rateOf,
  toSend,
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

/** `unknown`: it was sent, and nobody knows whether it arrived. What was sent is locked until that is clear. */
export type State = 'typing' | 'sending' | 'unknown';

const UNKNOWN = 'Sipariş ulaştı mı bilinmiyor, kendiliğinden bakılıyor.';
const UNSENT = 'Bağlantı yok, sipariş gönderilmedi.';
const MISSING = 'Sipariş mutfağa ulaşmadı, tekrar gönderin.';

/** What the device keeps of an order: all that was chosen for it. */
export interface Typed {
  lines: readonly OrderLine[];
  choices: Choices;
  info?: TableInfo;
  cover?: CoverCharge;
  /** What was open on the table when it was begun. */
  order: Key;
  sent?: SentOrder;
  isUnknown: boolean;
}

/** Lines that are stored together with their money. */
export interface Sale {
  lines: readonly OrderLine[];
  /** They go out now; without a time they didn't. */
  mark(at?: number): Promise<void>;
  /** Nobody has found it: it can be changed again, and is looked for once more before the next try. */
  missing(): void;
  /** The till has done what it can: it is stored with its money, or it isn't, or nobody knows. */
  end(isPaid: boolean, problem: string): void;
}

/** What an order asks the waiter. */
export interface Questions {
  price(dish: string): Promise<string | undefined>;
  guests(): Promise<string | undefined>;
  /** Has the device keep what was typed; nothing when all of it is stored. */
  keep(typed: Typed | undefined): Promise<void>;
  /** What it has kept from an earlier visit. */
  left(): Promise<Typed | undefined>;
  /** Something like it is there, or nobody may look: is it this one? */
  isThere(like: readonly Row[], of: string): Promise<Row | 'missing' | undefined>;
}

function firstPrice({ house: { par }, hall, kind }: OrderOpening): string {
  const own = String(hall.uygulanacakfiyat ?? '0');
  const hallPrice = Number(own) ? `fiyat${own}` : undefined;
  const usual = kind === 'counter' ? par.counterPrice : par.tablePrice;
  const ofHall = kind === 'counter' && !par.counterTakesHallPrice ? undefined : hallPrice;
  return ofHall ?? (usual && usual !== 'yok' ? usual : 'fiyat1');
}

function firstChoices(opening: OrderOpening): Choices {
  const { house, kind, table, info } = opening;
  const guests = String(info?.kisisayisi || table?.order?.kisisayisi || '');
  return {
    waiter: house.waiter.get(),
    price: firstPrice(opening),
    currency: '',
    person: '1',
    guests: guests || (house.par.guestsNeeded && kind === 'table' ? '-' : '1'),
    unpayable: '',
  };
}

/** Whose bills were taken and have to be taken back for these lines. */
export const billedOf = (order: OpenOrder | undefined, lines: readonly OrderLine[]): string[] =>
  [...new Set(toSend(lines).map(line => line.kisino))]
    .filter(person => order?.[`hesapalindi${person}`] === 'E')
    .sort();

/** The order of one place, on its whole way. Its lines live here until the server has said that it has them. */
export class Order {
  /** The newest first. */
  readonly lines = new Cell<readonly OrderLine[]>([]);
  readonly count = new Cell('1');
  readonly choices: Cell<Choices>;
  readonly state = new Cell<State>('typing');
  /** Why it wasn't sent. */
  readonly problem = new Cell('');
  /** So many sales were stored from here: whoever comes next is somebody else. */
  readonly sold = new Cell(0);
  readonly scans = new ScanQueue((_, [entry]) => this.scan(entry!), true);
  private lastId = -1;
  /** Went out without an answer. Also where it wasn't found: what got lost on the way can still arrive. */
  private sent?: SentOrder;
  /** It went out at an earlier visit: the table may be somebody else's by now. */
  private isLate = false;
  /** What was open on the table when it was begun. */
  private begunAt: Key = '';
  /** So many lines are in the kitchen. */
  private stored = 0;
  private readonly kitchen: Kitchen;
  /** What an earlier visit has left is back. */
  readonly back: Promise<void>;
  /** What stands on the table is read while the first dishes are typed. */
  private opened?: Promise<boolean>;
  private looking?: Promise<void>;
  private readonly pricing = new Set<Promise<unknown>>();
  private counting?: Promise<string | undefined>;

  constructor(
    public opening: OrderOpening,
    private readonly io: Io,
    private readonly questions: Questions,
  ) {
    this.kitchen = new Kitchen(() => this.opening, io);
    this.choices = new Cell(firstChoices(opening));
    this.back = questions.left().then(typed => {
      if (typed?.lines.length) this.restore(typed);
    });
    const keep = () => void this.keep();
    this.lines.watch(keep);
    this.choices.watch(keep);
  }

  /** The same place is visited again: what waits there goes on as it was. */
  reopen(opening: OrderOpening): void {
    const { info, cover } = this.opening;
    const waits = this.lines.get().length > 0;
    this.opening = waits
      ? { ...opening, info: opening.info ?? info, cover: opening.cover ?? cover }
      : opening;
    if (waits) this.isLate = !!this.sent;
    else this.stored = 0;
    if (this.state.get() !== 'sending') this.kitchen.reopen();
  }

  /** Its screen is there. Where nothing waits, an order begins anew. */
  begin = (): void => {
    if (this.lines.get().length) return;
    this.problem.set('');
    this.count.set('1');
    this.choices.set(firstChoices(this.opening));
  };

  /** The table was read again. */
  refresh(table: Table): void {
    if (this.state.get() !== 'sending') this.opening = { ...this.opening, table };
  }

  private async readTable(): Promise<void> {
    const { opening } = this;
    const { hall, table, kind } = opening;
    if (kind !== 'table') return;
    const now = resultOf(await commands(this.io).hall(hall._key, true));
    // What was done here meanwhile is newer.
    if (!now || this.opening !== opening) return;
    const order = now.__siparisler?.find(one => sameKey(one._key_rst_masa, table!._key));
    // Whoever is faster at a new table serves the same guests.
    if (order && !table!.order && !this.isOther) this.begunAt = order._key;
    this.opening = { ...opening, table: order ? occupied(table!, order) : free(table!) };
  }

  /** While somebody types, others take the table's money, or move it away. */
  async watchTable(): Promise<void> {
    if (this.state.get() === 'typing') await this.readTable();
  }

  /** The table isn't the one any more at which this was begun. */
  private get isOther(): boolean {
    const { table, kind } = this.opening;
    return kind === 'table' && !sameKey(this.begunAt, table?.order?._key);
  }

  /** What has changed about the table's open order by what was done here. */
  private learn(change: Partial<OpenOrder>): void {
    const { table } = this.opening;
    if (table)
      this.opening = {
        ...this.opening,
        table: { ...table, order: { ...table.order, ...change } as OpenOrder },
      };
  }

  /** How the waiter calls it. */
  private get place(): string {
    const { kind, table } = this.opening;
    if (kind === 'table') return `${translate._('Masa')} ${table!.masano}`;
    return translate._(kind === 'counter' ? 'Self Servis' : 'Ödenmez Fişi');
  }

  private say(text: string, type: 'Success' | 'Warning' | 'Error'): void {
    this.io.say(`${this.place}: ${translate._(text)}`, type);
  }

  /** It is on its way, or may be there: nobody can change it now. */
  isLocked = (line: Pick<OrderLine, 'kalemid'>): boolean =>
    this.state.get() !== 'typing' && !!this.sent?.lines.some(one => one.kalemid === line.kalemid);

  choose(change: Partial<Choices>): void {
    this.choices.set({ ...this.choices.get(), ...change });
    if (change.waiter !== undefined) this.opening.house.waiter.set(change.waiter);
    const [newest] = this.lines.get();
    if (change.person && newest && !this.isLocked(newest))
      this.change(newest.kalemid, { kisino: change.person });
  }

  change(kalemid: number, change: Partial<OrderLine>): void {
    this.lines.set(
      this.lines.get().map(line => (line.kalemid === kalemid ? priced({ ...line, ...change }) : line)),
    );
  }

  more(line: OrderLine, by: unknown): void {
    if (this.isLocked(line)) return;
    const count = amount(line.miktar).plus(amount(by));
    if (count.gte(0)) this.change(line.kalemid, { miktar: count.toFixed() });
  }

  /** One less; the last one goes with its line. */
  less(line: OrderLine): void {
    if (amount(line.miktar).gt(1)) this.more(line, -1);
    else this.remove(line.kalemid);
  }

  remove(kalemid: number): void {
    if (!this.isLocked({ kalemid }))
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
    if (!(await this.knowsGuests())) return undefined;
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

  /** A dish as it stands on a table. */
  private dishOf = (line: TableLine): Dish | undefined =>
    this.opening.house.menu
      .flatMap(heading => heading.__urunler)
      .find(dish => sameKey(dish._key, keyOf(line._key_scf_stokkart)));

  canRepeat = (line: TableLine): boolean => line.kalemturu === 'S' && !!this.dishOf(line);

  /** One more of what stands on the table, as it was wanted there. */
  async repeat(line: TableLine): Promise<void> {
    const wanted = {
      kisino: String(line.kisino),
      porsiyon: amount(line.porsiyon || 1).toFixed(),
      _key_rst_siparisnotu: Array.isArray(line._key_rst_siparisnotu) ? line._key_rst_siparisnotu : [],
      __cikarilacakurunler: Array.isArray(line.__cikarilacakurunler) ? line.__cikarilacakurunler : [],
      digersiparisnotlari: line.digersiparisnotlari ?? '',
    };
    const isSame = (one: OrderLine) =>
      sameKey(one._key_scf_stokkart, keyOf(line._key_scf_stokkart)) &&
      Object.entries(wanted).every(([name, value]) => String(one[name as keyof OrderLine]) === String(value));
    const there = this.lines.get().find(one => isSame(one) && !this.isLocked(one));
    if (there) return this.more(there, 1);
    const own = await this.add(this.dishOf(line)!);
    if (own) this.change(own.kalemid, { ...wanted, notlar: line.notlar });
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
    if (!this.lines.get().length) {
      this.begunAt = this.opening.table?.order?._key ?? '';
      if (this.opening.kind === 'table') this.opened = this.kitchen.isReady();
    }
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
    const there = this.lines
      .get()
      .find(line => sameKey(line._key_scf_stokkart, card._key) && !this.isLocked(line));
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
    if (!line || this.isLocked(line)) return;
    this.more(line, amount(meant).minus(amount(before)));
    this.scans.tell({ amount: meant }, id);
  }

  private get billed(): string[] {
    return billedOf(this.opening.table?.order, this.lines.get());
  }

  get mayTakeBack(): boolean {
    return this.io.session().may('rst.rst1000.06');
  }

  /** Why this order can't be sent as it is. */
  private refusal(lines: readonly OrderLine[]): string | undefined {
    if (!lines.length) return 'rst00023';
    if (this.opening.kind === 'unpayable' && !hasKey(this.choices.get().unpayable))
      return 'Ödenmez Seçilmeli!';
    const [billed] = this.billed;
    return billed && !this.mayTakeBack
      ? `Hesap alınmış kişilere sipariş giremezsiniz! (Kişi: ${billed})`
      : undefined;
  }

  /** Lines that can be sent or paid, with their final prices; undefined when something is in the way. */
  private async ready(): Promise<OrderLine[] | undefined> {
    await this.scans.settled();
    while (this.pricing.size) await Promise.allSettled(this.pricing);
    const lines = toSend(this.lines.get());
    const refusal = this.refusal(lines);
    if (refusal) this.io.say(refusal, 'Warning');
    return refusal ? undefined : lines;
  }

  /** What has waited since another visit may be for guests who have left. */
  private async isStillWanted(): Promise<boolean> {
    if (!this.isLate && !this.isOther) return true;
    const why =
      this.isLate || !hasKey(this.begunAt)
        ? 'Bu sipariş mutfağa ulaşmamış. Masa bu arada değişmiş olabilir. Şimdi gönderilsin mi?'
        : 'Masa bu arada değişmiş: ödenmiş ya da taşınmış olabilir. Sipariş yine de bu masaya gönderilsin mi?';
    const text = `${this.place}: ${translate._(why)}`;
    const answer = await this.io.ask('Uyarı!', text, ['Gönder', 'Vazgeç'], 'Warning');
    if (answer === 'Gönder') this.isLate = false;
    return answer === 'Gönder';
  }

  /** Bills that were taken are taken back: the guest has ordered once more. */
  private async takeBack(): Promise<boolean> {
    const order = this.opening.table?.order;
    for (const person of this.billed) {
      const outcome = await commands(this.io).cancelBill(order!._key, Number(person));
      if (outcome.state !== 'done') return false;
      this.learn({ [`hesapalindi${person}`]: 'H' });
    }
    return true;
  }

  private async goes(): Promise<Omit<SentOrder, 'at'> | undefined> {
    const first = await this.ready();
    if (!first || !(await this.isStillWanted())) return undefined;
    if (!(await this.slowly(this.kitchen.isReady()))) return this.stop(UNSENT);
    if (!(await this.takeBack())) return this.stop('Hesap geri alınamadı, sipariş gönderilmedi.');
    const lines = await this.ready();
    return lines && this.kitchen.outgoing(lines);
  }

  private deliver(now: () => Promise<Omit<SentOrder, 'at'> | undefined>, asks: boolean): Promise<Fate> {
    return deliver<SentOrder>({
      before: this.sent,
      now,
      mark: sent => this.mark(sent),
      send: () => this.slowly(this.kitchen.store(this.sent!.lines, this.choices.get())),
      find: sent => this.kitchen.find(sent),
      ask: async like => (asks ? this.questions.isThere(like, `${this.place}: `) : undefined),
      twins: () => {
        const text = `${this.place}: ${translate._('Sipariş mutfakta iki kez görünüyor: ağ iki kez iletmiş olabilir. Masaya bakın, fazlaysa iade edin.')}`;
        void this.io.ask('Uyarı!', text, ['Tamam'], 'Warning');
      },
    });
  }

  private slowly = <T>(answer: Promise<T>): Promise<T> =>
    whileSending(answer, `${this.place}: ${translate._('Gönderiliyor ...')}`);

  private async mark(sent?: SentOrder): Promise<void> {
    this.sent = sent;
    // What is on its way is locked from here on.
    this.lines.set([...this.lines.get()]);
    await this.keep();
  }

  /** Sends the order to the kitchen, once. True when all of it is there. */
  async send(): Promise<boolean> {
    if (this.state.get() === 'sending') return false;
    const before = this.state.get();
    this.state.set('sending');
    this.problem.set('');
    let end: State = 'typing';
    try {
      await this.back;
      if (this.opened) await this.slowly(this.opened);
      if (this.looking) {
        await this.looking;
        if (!this.lines.get().length) return true;
      }
      let fate = await this.deliver(() => this.goes(), true);
      if (fate.state === 'stored' && fate.earlier) {
        await this.settle(fate, 'Önceki gönderim mutfağa ulaşmış.');
        // What has been added since goes now.
        if (!this.lines.get().length) return true;
        fate = await this.deliver(() => this.goes(), true);
      }
      if (fate.state === 'stored') {
        await this.settle(fate, fate.reply.msg || 'Sipariş mutfağa iletildi.');
        return !this.lines.get().length;
      }
      if (fate.state === 'unknown') end = 'unknown';
      if (fate.state === 'refused') {
        this.stop(fate.reasons.join('\n'));
        // The bill may have been taken meanwhile: then it can be taken back.
        await this.readTable();
      }
      if (fate.state === 'missing') this.stop(fate.unsent ? UNSENT : MISSING);
      if (fate.state === 'unknown') this.stop(UNKNOWN);
      return false;
    } catch (error) {
      if (before === 'unknown') end = 'unknown';
      throw error;
    } finally {
      this.state.set(end);
      await this.keep();
    }
  }

  /** Whether what nobody has answered is there: looked up by itself, and nobody is asked. */
  look(): Promise<void> {
    this.looking ??= this.lookOnce().finally(() => {
      this.looking = undefined;
    });
    return this.looking;
  }

  private async lookOnce(): Promise<void> {
    await this.back;
    if (this.state.get() !== 'unknown') return;
    const fate = await this.deliver(async () => undefined, false);
    if (fate.state === 'unknown') return;
    // Somebody may have tapped to send it meanwhile, and waits for this.
    if (this.state.get() === 'unknown') this.state.set('typing');
    const isSale = this.opening.kind === 'counter';
    if (fate.state === 'stored') {
      if (isSale) this.foundSale();
      else await this.settle(fate, 'Sipariş mutfağa ulaşmış.');
    } else {
      this.isLate = true;
      this.stop(isSale ? 'Satış kaydedilmemiş, tekrar tahsil edin.' : MISSING);
      await this.keep();
    }
  }

  /** What was sent is stored: only what has been added since is left. */
  private strike(): void {
    const there = this.sent?.lines ?? [];
    this.stored += there.length;
    this.sent = undefined;
    this.isLate = false;
    this.problem.set('');
    this.lines.set(
      this.lines.get().flatMap(line => {
        const own = there.find(one => one.kalemid === line.kalemid);
        const count = amount(line.miktar).minus(own ? amount(own.miktar) : 0);
        if (count.lte(0)) return [];
        return [own ? priced({ ...line, kalemid: ++this.lastId, miktar: count.toFixed() }) : line];
      }),
    );
    if (!this.lines.get().length) this.scans.reads.set([]);
  }

  private async settle({ reply }: Extract<Fate, { state: 'stored' }>, said: string): Promise<void> {
    const before = this.sent?.order;
    const isNew = !hasKey(before);
    this.strike();
    const order: Key = reply.key ?? reply.result?._key ?? '';
    const failed = isNew && (await this.kitchen.complete(order, this.stored, this.choices.get()));
    if (hasKey(order)) {
      this.begunAt = order;
      this.learn({ _key: order });
    }
    this.kitchen.reopen();
    if (!isNew && hasKey(order) && !sameKey(order, before)) {
      const text = `${this.place}: ${translate._('Hesap bu arada kapatılmış ya da taşınmış. Sipariş yeni bir hesaba yazıldı, ödemesi alınmadı.')}`;
      void this.io.ask('Uyarı!', text, ['Tamam'], 'Warning');
    }
    if (failed) this.say(`Sipariş mutfakta, ${failed} kaydedilemedi.`, 'Warning');
    else this.say(said, 'Success');
  }

  /** A sale over the counter, for the till; first comes what an earlier one without an answer has become. */
  async sale(): Promise<Sale | undefined> {
    await this.back;
    await this.looking;
    if (this.sent) {
      const fate = await this.deliver(async () => undefined, true);
      if (fate.state === 'unknown')
        return this.stop('Önceki tahsilatın kaydedilip kaydedilmediği bilinmiyor.');
      this.state.set('typing');
      if (fate.state === 'stored') {
        this.foundSale();
        // Where the next guest's account is asked for first, what was added since isn't charged to the last one's.
        if (!this.lines.get().length || this.opening.house.par.infoFirst) return undefined;
      } else await this.mark();
    }
    const lines = await this.ready();
    const mark = async (at?: number) => {
      this.state.set(at ? 'sending' : 'typing');
      await this.mark(at ? { at, lines: lines!, known: [], order: '' } : undefined);
    };
    return lines && { lines, mark, missing: () => this.state.set('typing'), end: this.endSale };
  }

  private foundSale(): void {
    this.say('Önceki satış kaydedilmiş.', 'Success');
    this.endSale(true);
  }

  private endSale = (isPaid: boolean, problem = ''): void => {
    if (isPaid) this.strike();
    else this.problem.set(problem);
    if (this.state.get() === 'sending') this.state.set(this.sent ? 'unknown' : 'typing');
    if (isPaid) this.sold.set(this.sold.get() + 1);
  };

  /** Nobody wants what wasn't sent. What may be there is still looked for. */
  drop(): void {
    this.lines.set(this.lines.get().filter(this.isLocked));
    if (this.state.get() === 'typing') this.sent = undefined;
  }

  private stop(problem: string): undefined {
    this.problem.set(problem);
    this.say(problem, 'Warning');
    return undefined;
  }

  private keep(): Promise<void> {
    const lines = this.lines.get();
    const { info, cover } = this.opening;
    return this.questions.keep(
      lines.length
        ? {
            lines,
            choices: this.choices.get(),
            info,
            cover,
            order: this.begunAt,
            sent: this.sent,
            // The app may die before the answer comes.
            isUnknown: !!this.sent && this.state.get() !== 'typing',
          }
        : undefined,
    );
  }

  private restore({ lines, choices, info, cover, order, sent, isUnknown }: Typed): void {
    this.lastId = Math.max(...lines.map(line => line.kalemid));
    this.sent = sent;
    this.isLate = !!sent;
    this.begunAt = order;
    this.opening = { ...this.opening, info: this.opening.info ?? info, cover: this.opening.cover ?? cover };
    this.state.set(isUnknown ? 'unknown' : 'typing');
    this.choices.set(choices);
    this.lines.set(lines);
    this.problem.set(isUnknown ? UNKNOWN : 'Gönderilmemiş sipariş geri getirildi.');
  }
}

export const currencyName = (house: House, key: Key): string =>
  house.currencies.find(one => keyText(one._key) === keyText(key))?.adi ?? 'TL';
