import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, type Key, keyOf, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { type Big, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { Dish, DishCampaign, TableOrderLine } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import {
  lookupFailure,
  type ScanEntry,
  type ScanFailure,
  type ScanLogEntry,
  ScanQueue,
} from '@/framework/barcode/scanQueue';
import { parseWeight } from '@/framework/barcode/weightBarcodes';
import { mainUnitsPerUnit } from '@/framework/session/lineInfo';
import { isTreat, mainCurrencyKey, quantityOfOne } from '@/restaurant/shared/amounts';
import { ALL_ROWS, ensurePart, type RestaurantData } from '@/restaurant/shared/restaurantData';
import type { CoverCharge, Hall, Row, Table, TableInfo } from '@/restaurant/shared/types';
import {
  createDish,
  createOrderLine,
  currencyRate,
  dishPrice,
  type OrderLine,
  withAmounts,
  withCampaign,
} from './orderLine';

export const NO_EXCHANGE_RATE = 'Döviz kuru sıfır olamaz. Kontrol Ediniz!';

/** What an order is for: a table, a guest at the counter, or an account that nobody pays for. */
export interface OrderPlace {
  restaurantData: RestaurantData;
  hall: Hall;
  kind: 'table' | 'counter' | 'unpayable';
  table?: Table;
  /** Whom a new table is charged to, if that was entered before. */
  info?: TableInfo;
  /** Cover that is charged with the first order of a new table. */
  cover?: CoverCharge;
}

/** What is chosen for the next dishes. */
export interface DishChoices {
  waiter: Key;
  /** Price list: "fiyat1" to "fiyat10". */
  price: string;
  /** Key of the currency of the next dish alone; "" for that of its price. */
  currency: Key;
  /** Number of the person on whose bill they are. */
  person: string;
}

/** What is chosen for the whole order. */
export interface WholeOrderChoices {
  /** How many sit at the table; "-" if nobody has entered it yet. */
  guests: string;
  /** Key of the account that nobody pays for, "" for none. */
  unpayable: Key;
}

/** Both, as they are stored in drafts. */
export interface Choices extends DishChoices, WholeOrderChoices {}

/** What the waiter is asked before a dish is on the order. */
export interface DishQuestions {
  /** Asks for the price of a dish that has none: without VAT if the line's `kdvdurumu` is H. */
  askForPrice(line: OrderLine): Promise<string | undefined>;
  /** Asks how many guests sit at the table. */
  askForGuestCount(): Promise<string | undefined>;
}

/**
 * Returns the price list that holds at a place: "fiyat2". That is the hall's own, or else the company's, or else
 * "fiyat1". At the counter the hall's own only counts if the company wants that.
 */
function defaultPrice({ restaurantData: { parameters }, hall, kind }: OrderPlace): string {
  const own = String(hall.uygulanacakfiyat ?? '0');
  const hallPrice = Number(own) ? `fiyat${own}` : undefined;
  const usual = kind === 'counter' ? parameters.counterPrice : parameters.tablePrice;
  const ofHall = kind === 'counter' && !parameters.usesHallPriceAtCounter ? undefined : hallPrice;
  return ofHall ?? (usual && usual !== 'yok' ? usual : 'fiyat1');
}

/**
 * Returns what is chosen when an order begins: the waiter who works with the device (at the counter the user's own,
 * unless waiters type codes), the place's price list, person "1", no currency and no unpaid account. The number of
 * guests is the table's, or else "1"; "-" if the company wants it to be entered.
 */
export function initialChoices(place: OrderPlace): Choices {
  const { restaurantData, kind, table, info } = place;
  const guests = String(info?.kisisayisi || table?.order?.kisisayisi || '');
  return {
    // The one who has served a table last has sold nothing here, unless he has typed his code.
    waiter:
      kind === 'counter' && !restaurantData.parameters.asksForWaiterCode
        ? data.ontanimli__key_rst_garson
        : restaurantData.waiter.get(),
    price: defaultPrice(place),
    currency: '',
    person: '1',
    guests: guests || (restaurantData.parameters.needsGuestCount && kind === 'table' ? '-' : '1'),
    unpayable: '',
  };
}

/** The line of a scanned dish, and how many main units one scanned unit has: 24 for a case of bottles. */
interface ScannedDish {
  kalemid: number;
  pieces: Big;
}

/** The scanned codes. Each takes the quantity that is set for the next dish, as a tapped dish does. */
class DishScanQueue extends ScanQueue {
  constructor(
    send: ConstructorParameters<typeof ScanQueue>[0],
    private readonly count: Observable<string>,
  ) {
    super(send, true);
  }

  override add(kind: string, entry: ScanEntry): void {
    const count = this.count.get();
    const takesCount = entry.miktar === undefined && count !== '1';
    super.add(kind, takesCount ? { ...entry, miktar: count } : entry);
    if (takesCount) this.count.set('1');
  }
}

/** What a waiter enters of an order, by hand or with a scanner, until it is sent. */
export abstract class OrderEntry {
  /** The lines, the newest first. */
  readonly lines = new Observable<readonly OrderLine[]>([]);
  /** Quantity of the next dish. */
  readonly count = new Observable('1');
  readonly choices: Observable<Choices>;
  readonly scans: ScanQueue = new DishScanQueue((_, [entry]) => this.addScannedDish(entry!), this.count);
  /** The place that the order is for, as it was read last. */
  readonly currentPlace: Observable<OrderPlace>;
  /** Resolves when the draft of an earlier visit was restored. Dishes are added only then. */
  abstract readonly restored: Promise<void>;
  protected lastLineId = -1;
  private readonly pendingPrices = new Set<Promise<unknown>>();
  private guestCountQuestion?: Promise<string | undefined>;

  constructor(
    place: OrderPlace,
    protected readonly app: AppServices,
    private readonly dishQuestions: DishQuestions,
  ) {
    this.currentPlace = new Observable(place);
    this.choices = new Observable(initialChoices(place));
  }

  get place(): OrderPlace {
    return this.currentPlace.get();
  }
  protected set place(place: OrderPlace) {
    this.currentPlace.set(place);
  }

  /** Returns whether a line was sent and can't be changed until its answer is known. */
  abstract isLocked: (line: Pick<OrderLine, 'kalemid'>) => boolean;

  /** Called before the first dish of an order is added. */
  protected abstract onFirstDish(): void;

  /**
   * Changes the given choices for the next dishes; the others stay. A new person also gets the newest line, unless it
   * is locked; all other lines stay as they are. A new waiter is used in all screens of the restaurant.
   */
  setChoices(change: Partial<Choices>): void {
    this.choices.set({ ...this.choices.get(), ...change });
    if (change.waiter !== undefined) this.place.restaurantData.waiter.set(change.waiter);
    const [newest] = this.lines.get();
    if (change.person && newest && !this.isLocked(newest))
      this.changeLine(newest.kalemid, { kisino: change.person });
  }

  /**
   * Changes fields of a line, and the amounts that follow from them. Does nothing if the line has gone. Doesn't check
   * whether it is locked.
   */
  changeLine(kalemid: number, change: Partial<OrderLine>): void {
    this.lines.set(
      this.lines.get().map(line => (line.kalemid === kalemid ? withAmounts({ ...line, ...change }) : line)),
    );
  }

  /**
   * Adds `by` to a line's quantity; it may be negative. Does nothing if the line is locked or less than 0 would be
   * left. A line with quantity 0 stays, and isn't sent.
   */
  changeQuantity(line: OrderLine, by: unknown): void {
    if (this.isLocked(line)) return;
    const count = toBigOrZero(line.miktar).plus(toBigOrZero(by));
    if (count.gte(0)) this.changeLine(line.kalemid, { miktar: count.toFixed() });
  }

  /** Takes one away from a line, and removes the line with the last one. */
  removeOne(line: OrderLine): void {
    if (toBigOrZero(line.miktar).gt(quantityOfOne(line.miktar))) this.changeQuantity(line, -1);
    else this.removeLine(line.kalemid);
  }

  /** Removes a line, unless it is locked. */
  removeLine(kalemid: number): void {
    if (!this.isLocked({ kalemid }))
      this.lines.set(this.lines.get().filter(line => line.kalemid !== kalemid));
  }

  /**
   * Waits until all codes are looked up and all lines have their final prices. Returns false if the waiter wants to go on
   * entering.
   */
  protected async waitForPrices(): Promise<boolean> {
    const mayGoOn = await this.app.waitForLookups();
    await this.scans.waitUntilSent();
    while (this.pendingPrices.size) await Promise.allSettled(this.pendingPrices);
    return mayGoOn;
  }

  /** Has `waitForPrices` wait for this work. Returns the same promise. */
  private trackPrice<T>(work: Promise<T>): Promise<T> {
    this.pendingPrices.add(work);
    void work.finally(() => this.pendingPrices.delete(work));
    return work;
  }

  /**
   * Adds a dish as a new line at the top and returns it. May ask for the number of guests, or for a price if the dish
   * has none. Undefined if the waiter leaves such a question, if the exchange rates can't be loaded, or if the currency
   * has none; he was told. `many`: its quantity, in place of the one that is set.
   */
  addDish = (dish: Dish, many?: string): Promise<OrderLine | undefined> =>
    this.trackPrice(this.createLine(dish, many));

  /** Does the work of `addDish`, which alone may call it. */
  private async createLine(dish: Dish, many?: string): Promise<OrderLine | undefined> {
    await this.restored;
    const { restaurantData, hall, table } = this.place;
    if (!(await ensurePart(restaurantData, 'currencies')) || !(await this.ensureGuestCount()))
      return undefined;
    const { currencies, parameters } = restaurantData;
    const chosen = this.choices.get();
    const price = dishPrice(dish, chosen.price, hall._key_sis_sube);
    const currency = [chosen.currency, price._key_sis_doviz].find(hasKey) ?? mainCurrencyKey();
    const rate = currencyRate(currencies, currency);
    if (!toBigOrZero(rate).gt(0) && !isYes(table?.order?.[`hesapalindi${chosen.person}`])) {
      this.app.showMessage(NO_EXCHANGE_RATE, 'Error');
      return undefined;
    }
    const line = createOrderLine(dish, {
      ...chosen,
      ...price,
      _key_sis_doviz: currency,
      rate,
      count: many ?? this.count.get(),
    });
    if (!many) this.count.set('1');
    if (hasKey(chosen.currency)) this.setChoices({ currency: '' });
    if (toBigOrZero(line.birimfiyati).gt(0)) {
      const own = this.insertLine(line);
      // The dish is on the order at once; a campaign's price follows when the server has answered.
      if (parameters.hasCampaigns) this.applyCampaign(own, dish);
      return own;
    }
    const offered = parameters.hasCampaigns
      ? withCampaign(line, dish, await this.fetchCampaign(dish), currencies)
      : line;
    if (toBigOrZero(offered.birimfiyati).gt(0)) return this.insertLine(offered);
    const typed = await this.dishQuestions.askForPrice(offered);
    return typed === undefined ? undefined : this.insertLine(withAmounts({ ...offered, birimfiyati: typed }));
  }

  /** Returns the menu's dish with this product, given by key or record. Undefined if it isn't on the menu. */
  private findOnMenu = (stock: unknown): Dish | undefined =>
    this.place.restaurantData.menu
      .flatMap(heading => heading.__urunler)
      .find(dish => sameKey(dish._key, keyOf(stock)));

  /** Returns whether `orderAgain` can order this line once more: it is a dish that is still on the menu. */
  canRepeat = (line: TableOrderLine): boolean =>
    line.kalemturu === 'S' && !!this.findOnMenu(line._key_scf_stokkart);

  /**
   * Adds one more of a dish that the table has to the order that is being entered, for the same person and with the
   * same notes. Raises the quantity if the order has such a line. Call it only if `canRepeat` is true. `notlar`: the
   * notes in words.
   */
  async orderAgain(line: TableOrderLine, notlar: string): Promise<void> {
    const many = quantityOfOne(line.miktar);
    const wanted = {
      kisino: String(line.kisino),
      porsiyon: toBigOrZero(line.porsiyon || 1).toFixed(),
      _key_rst_siparisnotu: Array.isArray(line._key_rst_siparisnotu) ? line._key_rst_siparisnotu : [],
      __cikarilacakurunler: Array.isArray(line.__cikarilacakurunler) ? line.__cikarilacakurunler : [],
      digersiparisnotlari: line.digersiparisnotlari ?? '',
    };
    const isSame = (one: OrderLine) =>
      sameKey(one._key_scf_stokkart, keyOf(line._key_scf_stokkart)) &&
      Object.entries(wanted).every(([name, value]) => String(one[name as keyof OrderLine]) === String(value));
    const there = this.lines.get().find(one => isSame(one) && !this.isLocked(one));
    if (there) return this.changeQuantity(there, many);
    const own = await this.addDish(this.findOnMenu(line._key_scf_stokkart)!, many);
    if (own) this.changeLine(own.kalemid, { ...wanted, notlar });
  }

  /**
   * Makes sure that the number of guests is entered if the company wants that: asks for it and notes it for the order.
   * Two quick taps ask once. False if the waiter leaves the question.
   */
  protected async ensureGuestCount(): Promise<boolean> {
    if (this.choices.get().guests !== '-') return true;
    if (!this.guestCountQuestion) {
      this.app.showMessage('Lütfen kişi sayısı giriniz.', 'Warning');
      this.guestCountQuestion = this.dishQuestions.askForGuestCount();
    }
    const guests = await this.guestCountQuestion;
    this.guestCountQuestion = undefined;
    if (guests) this.setChoices({ guests });
    return !!guests;
  }

  /** Adds a line at the top of the order, also if the same dish is there, and returns it with its new number. */
  private insertLine(line: OrderLine): OrderLine {
    if (!this.lines.get().length) this.onFirstDish();
    const own = { ...line, kalemid: ++this.lastLineId };
    this.lines.set([own, ...this.lines.get()]);
    return own;
  }

  /**
   * Fetches the campaign that the server names for a dish in this hall, for this payer and number of guests. Undefined
   * if there is none, or without an answer, of which the waiter was told.
   */
  private async fetchCampaign(dish: Dish): Promise<DishCampaign | undefined> {
    const { info, table, hall, kind } = this.place;
    const account = info ?? table?.order;
    const params = {
      _key_scf_stokkart: dish._key,
      _key_scf_carikart: account?._key_scf_carikart ?? 0,
      _key_ote_poskarti: account?._key_ote_poskarti ?? 0,
      kisisayisi: kind === 'unpayable' ? 1 : Number(this.choices.get().guests) || 1,
      siparisturu: { table: 'M', counter: 'S', unpayable: 'O' }[kind],
      _key_rst_salon: hall._key,
    };
    const outcome = await this.app.callServer('rst_stok_restoran_kampanyasi_listele', {
      ...ALL_ROWS,
      params,
    });
    return outcome.state === 'done' ? outcome.reply.result?.[0] : undefined;
  }

  /**
   * Fetches a dish's campaign in the background, and gives the line its price and discount; returns at once. A treat
   * stays one. Without a campaign or an answer the line keeps its price; so it does if the campaign's price is 0 and
   * the waiter leaves the question for another.
   */
  private applyCampaign({ kalemid }: OrderLine, dish: Dish): void {
    /** Undefined when the waiter has taken it away meanwhile. */
    const offered = (campaign: DishCampaign) => {
      const line = this.lines.get().find(one => one.kalemid === kalemid);
      const offer = line && withCampaign(line, dish, campaign, this.place.restaurantData.currencies);
      return offer && isTreat(line) ? { ...offer, indirimorani: '100' } : offer;
    };
    const found = this.fetchCampaign(dish).then(async campaign => {
      const offer = campaign && offered(campaign);
      if (!offer) return;
      const isFree = toBigOrZero(offer.birimfiyati).eq(0) && !isTreat(offer);
      const birimfiyati = isFree ? await this.dishQuestions.askForPrice(offer) : offer.birimfiyati;
      if (birimfiyati !== undefined) this.changeLine(kalemid, { ...offered(campaign), birimfiyati });
    });
    void this.trackPrice(found);
  }

  /**
   * Fetches which dish a scanned code belongs to, and adds it: to this person's line of that dish, or else as a new
   * line. Half portions, treats and lines that were sent are left alone. Returns true, or why it wasn't added, which
   * the scan queue shows. With `corrects` changes the quantity of that earlier scan.
   */
  private async addScannedDish({ no, miktar, corrects }: ScanEntry): Promise<true | string | ScanFailure> {
    if (corrects) return this.correctScannedDish(corrects, miktar!);
    const args = { barkodtipi: 'BARKOD', barkodlist: [no] };
    const outcome = await this.app.callServer(methods.barkodOku, args, { callerShowsRefusal: true });
    if (outcome.state !== 'done') return lookupFailure(outcome);
    const read: Row = outcome.reply.result?.[0] ?? {};
    const { stokkart: card, birimcomboinit = [], _key_secilibirim } = read;
    if (!card) return translate._('Ürün bulunamadı.');
    const isRead = (key: unknown) => sameKey(key, _key_secilibirim);
    const much = toBigOrZero(miktar ?? '1').times(parseWeight(String(no), read) ?? 1);
    // An order counts in main units: a case of water is so many bottles.
    const pieces = mainUnitsPerUnit(card.m_birimler?.find((unit: Row) => isRead(unit._key)));
    const many = much.times(pieces).toFixed();
    const { person } = this.choices.get();
    // More of a treat, of a half portion or of somebody else's dish would be charged like it.
    const isUsual = (line: OrderLine) =>
      !isTreat(line) && toBigOrZero(line.porsiyon).eq(1) && line.kisino === person;
    const there = this.lines
      .get()
      .find(line => sameKey(line._key_scf_stokkart, card._key) && isUsual(line) && !this.isLocked(line));
    if (there) this.changeQuantity(there, many);
    const line = there ?? (await this.addDish(this.findOnMenu(card._key) ?? createDish(card), many));
    if (!line) return translate._('Eklenmedi.');
    const [, unit] = birimcomboinit.find(([key]: [Key]) => isRead(key)) ?? [];
    const of: ScannedDish = { kalemid: line.kalemid, pieces };
    this.scans.writeLog({ name: line.stokaciklamasi, amount: much.toFixed(), unit, code: String(no), of });
    return true;
  }

  /**
   * Changes the quantity of an earlier scan to `meant`, counted as it was scanned, such as in cases. Returns true, or
   * why that isn't possible, as a text to show: its line was removed or has been sent.
   */
  private correctScannedDish({ id, of, amount: before }: ScanLogEntry, meant: string): true | string {
    const { kalemid, pieces } = of as ScannedDish;
    const line = this.lines.get().find(one => one.kalemid === kalemid);
    if (!line || this.isLocked(line)) return translate._('Miktarı değiştirilemez.');
    this.changeQuantity(line, toBigOrZero(meant).minus(toBigOrZero(before)).times(pieces));
    this.scans.writeLog({ amount: meant }, id);
    return true;
  }
}
