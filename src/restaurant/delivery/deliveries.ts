import { data } from '@/core/data';
import { addDays, currentTime, formatTime, today } from '@/core/days';
import { isYes } from '@/core/flags';
import { hasKey, keyNumber, keyText, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { RestaurantOrder, RestaurantOrderLine, RestaurantOrderRow } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { mayBeCarriedOut, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { KitchenNotes } from '@/restaurant/order/kitchenNotes';
import { userPayments } from '@/restaurant/payment/paymentStore';
import {
  CHANGE_OPTIONS,
  NO_ANSWER_TEXT,
  restaurantCalls,
  TOO_FEW_LEFT_TEXT,
} from '@/restaurant/shared/restaurantCalls';
import {
  ALL_ROWS,
  defaultHall,
  ensurePart,
  fetchRestaurantData,
  type PrinterClient,
  preloadParts,
  type RestaurantData,
  refreshRestaurantData,
} from '@/restaurant/shared/restaurantData';
import { readParameters } from '@/restaurant/shared/restaurantParameters';
import { runInTurn, runUnlessBusy } from '@/restaurant/shared/runUnlessBusy';
import type { Hall, Row } from '@/restaurant/shared/types';
import { FINISHED, findByNumbers, isOnTab, MINE, matchesSearch, type Tab, WAITING } from './deliveryOrder';
import { Platforms } from './platforms';

const TAKEN = 'Zaten kurye atanmış bir sipariş seçtiniz, işlemi yeniden yapınız.';

/**
 * The deliveries of the user's branch, for the courier who works with this device. After each change the orders are
 * fetched again.
 */
export class Deliveries {
  /** "nobody": the user has no branch, or isn't a courier. */
  readonly stage = new Observable<'loading' | 'failed' | 'nobody' | 'open'>('loading');
  readonly tab = new Observable<Tab>(WAITING);
  /** Orders of the tab that is shown; undefined until they were read. */
  readonly orders = new Observable<readonly RestaurantOrderRow[] | undefined>(undefined);
  /** The last try to read the orders has failed: older ones are shown. */
  readonly isOutdated = new Observable(false);
  readonly isBusy = new Observable(false);
  /** The order whose dishes are shown; without `lines` if they couldn't be read. */
  readonly shownOrder = new Observable<
    { order: RestaurantOrderRow; lines?: readonly RestaurantOrderLine[] } | undefined
  >(undefined);
  /** What the kitchen was told about a line, in words. */
  readonly notes = new KitchenNotes();
  /** Where slips are printed; picked anew each time. */
  readonly printer = new Observable<PrinterClient | undefined>(undefined);
  readonly parameters = readParameters();
  readonly platforms: Platforms;
  /** Payments that this device has sent and that may not be booked. */
  readonly payments = userPayments();
  private readonly courier = data.ontanimli__key_rst_garson;
  private readonly branch = data.ontanimli_sube_key;
  private restaurantData?: RestaurantData;
  private loadCount = 0;
  private refreshCount = 0;

  constructor(readonly app: AppServices) {
    this.platforms = new Platforms(app);
  }

  /**
   * Checks that the user is a courier with a branch, and fetches the orders of the shown tab. `stage` becomes "nobody"
   * if he isn't, "failed" if the server doesn't answer or refuses, else "open", even if the orders can't be read. If it
   * is called again meanwhile, only the last call counts.
   */
  async load(): Promise<void> {
    const loadNumber = ++this.loadCount;
    this.stage.set('loading');
    if (!hasKey(this.branch) || !hasKey(this.courier)) return this.stage.set('nobody');
    const outcome = await this.app.callServer('rst_garson_getir', { key: keyText(this.courier) });
    if (loadNumber !== this.loadCount) return;
    if (outcome.state !== 'done') return this.stage.set('failed');
    if (!isYes(outcome.reply.result?.kurye)) return this.stage.set('nobody');
    // The screen opens at once and shows by itself whether the orders were read.
    this.stage.set('open');
    await this.refresh();
    // Needed when the first customer pays or an order is cancelled.
    await Promise.all([
      this.ensureRestaurantData().then(restaurantData => restaurantData && preloadParts(restaurantData)),
      this.platforms.fetchAccounts(),
    ]);
  }

  /**
   * Returns the restaurant's data, and fetches it if it isn't there. After a missing answer the next call tries again.
   */
  async ensureRestaurantData(): Promise<RestaurantData | undefined> {
    if (this.restaurantData) await refreshRestaurantData(this.app, this.restaurantData);
    this.restaurantData ??= await fetchRestaurantData(this.app);
    return this.restaurantData;
  }

  /**
   * Fetches the branch's newest 500 deliveries and returns those that belong on a tab; of the finished ones only those
   * that were changed in the last 24 hours. Undefined without an answer, of which the courier was told unless `silent`.
   */
  private async fetchOrders(tab: Tab, silent = false): Promise<readonly RestaurantOrderRow[] | undefined> {
    const params = {
      __where: [
        ['siparisturu', '=', 'P'],
        ['_key_sis_sube', '=', this.branch],
        ['yscevap', '!', 'H'],
        ['gycevap', '!', 'H'],
      ],
    };
    const dayAgo = `${addDays(today(), -1)} ${formatTime(currentTime())}`;
    const filters = tab === FINISHED ? [{ field: '_date', operator: '>', value: dayAgo }] : [];
    // There are more orders than one answer holds; those that are still to be brought are among the newest.
    const sorts = [{ field: '_cdate', sorttype: 'DESC' }];
    const query = { ...ALL_ROWS, filters, sorts, params };
    const outcome = await this.app.callServer('rst_siparis_listele', query, { silent });
    if (outcome.state !== 'done') return undefined;
    const orders: RestaurantOrderRow[] = outcome.reply.result ?? [];
    return orders.filter(order => isOnTab(order, tab, this.courier));
  }

  /**
   * Fetches the orders of the shown tab and shows them. `sought`: only those whose number or customer contains this
   * text; upper and lower case count. Without an answer the old ones stay, marked as old, and the courier was told
   * unless `silent`. If it is called again meanwhile, only the last call counts.
   */
  async refresh(sought = '', silent = false): Promise<void> {
    const mine = ++this.refreshCount;
    const orders = await this.fetchOrders(this.tab.get(), silent);
    if (mine !== this.refreshCount) return;
    this.isOutdated.set(!orders);
    if (!orders) return;
    this.orders.set(orders.filter(order => matchesSearch(order, sought)));
    // The server answers, so this is the time to look what became of payments that got no answer.
    void this.payments.checkPendingPayments();
  }

  /**
   * Shows another tab, without orders until they are fetched, and waits for that. Ends a search. If the server doesn't
   * answer, the courier is told, and the tab offers to try again.
   */
  async showTab(tab: Tab): Promise<void> {
    this.tab.set(tab);
    this.orders.set(undefined);
    this.isOutdated.set(false);
    await this.refresh();
  }

  /**
   * Runs a change after the ones that are running, then fetches the shown tab's orders again, whatever came of it.
   * Returns what `run` returns: whether the change was carried out.
   */
  private changeAndRefresh(run: () => Promise<boolean>): Promise<boolean> {
    return runInTurn(this.isBusy, async () => {
      const answer = await run();
      await this.refresh();
      return answer;
    });
  }

  /**
   * Fetches the orders that wait for a courier, and checks that these are still among them. If another courier was
   * faster, or without an answer, tells the user and returns false.
   */
  private async ensureWaiting(orders: readonly RestaurantOrderRow[]): Promise<boolean> {
    const waiting = await this.fetchOrders(WAITING);
    if (!waiting) {
      this.app.showMessage('Siparişler okunamadı, kurye atanmadı.', 'Error');
      return false;
    }
    const gone = orders.filter(order => !waiting.some(one => sameKey(one._key, order._key)));
    if (!gone.length) return true;
    const text = orders.length > 1 ? `${gone.map(order => order.fisno).join(', ')}: ${TAKEN}` : TAKEN;
    await this.app.askUser('Uyarı!', text, ['Kapat'], 'Warning');
    return false;
  }

  /**
   * Assigns orders to this courier, and returns whether they are his. After a refusal or a missing answer looks whether
   * they are his all the same. Tells him only of a failure. `kayitlar`: one order as it was read, or the keys of
   * several: [[key], [key]].
   */
  private async assignToCourier(kayitlar: Row, orders: readonly RestaurantOrderRow[]): Promise<boolean> {
    const outcome = await restaurantCalls(this.app).assignCourier(keyNumber(this.courier), kayitlar);
    if (outcome.state === 'done') return true;
    // A refusal can be that of a second call, which the browser has sent by itself.
    const mine = await this.fetchOrders(MINE);
    if (mine && orders.every(order => mine.some(one => sameKey(one._key, order._key)))) return true;
    if (mayBeCarriedOut(outcome)) this.app.showMessage(NO_ANSWER_TEXT, 'Warning');
    return false;
  }

  /**
   * Assigns a waiting order to this courier; before that tells its platform that it is on its way, or delivered if it
   * is paid. False if another courier was faster, or if either call failed. Tells him the outcome.
   */
  takeOver(order: RestaurantOrderRow): Promise<boolean> {
    return this.changeAndRefresh(async () => {
      if (!(await this.ensureWaiting([order]))) return false;
      const isUnpaid = !isYes(order.paketsiparisodemesialindi, true);
      const told = await this.platforms.sendProgress(order, isUnpaid ? 'OnDelivery' : 'Delivered');
      if (told === undefined || !(await this.assignToCourier(order, [order]))) return false;
      this.app.showMessage(['Kurye Atama Başarılı', told], 'Success');
      return true;
    });
  }

  /**
   * Assigns all orders with these slip numbers to this courier in one request. Takes none and returns false if a number
   * isn't on the shown tab, or if another courier has one of the orders. Tells him the outcome. Platforms aren't told.
   */
  takeOverAll(numbers: readonly string[]): Promise<boolean> {
    return this.changeAndRefresh(async () => {
      const { found, missing } = findByNumbers(this.orders.get() ?? [], numbers);
      if (missing.length) {
        const text = `${missing.join(',')}: Fiş numaraları bulunamadı.`;
        await this.app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
        return false;
      }
      if (!(await this.ensureWaiting(found))) return false;
      const keys = found.map(order => [order._key]);
      if (!(await this.assignToCourier(keys, found))) return false;
      this.app.showMessage('Kurye Atama Başarılı', 'Success');
      return true;
    });
  }

  /**
   * Marks an order as delivered, without telling its platform. Returns whether the server has confirmed it; the courier
   * is told the outcome in any case.
   */
  markDelivered(order: RestaurantOrderRow): Promise<boolean> {
    return this.changeAndRefresh(async () => {
      const outcome = await restaurantCalls(this.app).markAsDelivered(order._key);
      if (outcome.state === 'done') this.app.showMessage('Teslim Edildi', 'Success');
      if (outcome.state === 'unknown') this.app.showMessage(NO_ANSWER_TEXT, 'Warning');
      return outcome.state === 'done';
    });
  }

  /** Fetches an order with its lines. */
  async fetchOrder(order: RestaurantOrderRow): Promise<RestaurantOrder | undefined> {
    return resultOf(await this.app.callServer('rst_siparis_getir', { key: keyText(order._key) }));
  }

  /** Fetches the dishes of an order, to be shown. */
  private async fetchLines(order: RestaurantOrderRow) {
    const lines = (await this.fetchOrder(order))?.m_kalemler;
    void this.notes.fetchNames(this.app, lines ?? []);
    return { order, lines };
  }

  /** Fetches and shows the dishes of an order. */
  async showLines(order: RestaurantOrderRow): Promise<void> {
    this.shownOrder.set(await runInTurn(this.isBusy, () => this.fetchLines(order)));
  }

  /**
   * Opens the screen where a delivery is paid, waits until it is closed, and fetches the orders again. Fetches the
   * order before; if that fails, tells the courier and doesn't open the screen. Nor does it if he has gone to another
   * screen meanwhile.
   */
  async openPaymentScreen(order: RestaurantOrderRow): Promise<void> {
    const here = navigation.currentComponentId();
    await this.isBusy.until(isBusy => !isBusy);
    const read = await runUnlessBusy(this.isBusy, () =>
      Promise.all([this.ensureRestaurantData(), this.fetchOrder(order)]),
    );
    if (!read) return;
    if (navigation.currentComponentId() !== here) return;
    const [restaurantData, detail] = read;
    if (!restaurantData || !detail || !(await ensurePart(restaurantData, 'payment')))
      return this.app.showMessage('Sipariş okunamadı, ödeme alınamıyor.', 'Error');
    const hall =
      restaurantData.halls.find(one => sameKey(one._key, order._key_rst_salon)) ??
      defaultHall(restaurantData.halls);
    const { _key, _key_scf_carikart, _key_ote_poskarti } = order;
    await this.app.openScreen('Rst1000Tahsilat', {
      restaurantData,
      hall: hall ?? ({ _key: 0 } as Hall),
      title: 'Tahsilat',
      kind: 'delivery',
      about: [order.fisno, order.pkadsoyad].filter(Boolean),
      order: { _key, _key_scf_carikart, _key_ote_poskarti },
      lines: detail.m_kalemler,
      due: detail.tumsiparistutari ?? order.tumsiparistutari,
      person: 1,
    });
    await this.refresh();
  }

  /**
   * Cancels an order, and then tells its platform, unless `onlyHere`. Returns whether the order is cancelled here, also
   * if the platform couldn't be told. Tells the courier the outcome. `reason`: "" for none.
   */
  cancelOrder(order: RestaurantOrderRow, { reason = '', onlyHere = false } = {}): Promise<boolean> {
    return this.changeAndRefresh(async () => {
      const { _key, fisno, siparisturu } = order;
      const params = {
        _key,
        fisno,
        siparisturu: onlyHere ? siparisturu : 'P',
        ...(reason && { iptalnedeni: reason }),
      };
      const outcome = await this.app.callServer('rst_masa_iptal', { params }, CHANGE_OPTIONS);
      if (outcome.state !== 'done' && (await this.fetchOrder(order))?.durum !== 'İ') {
        if (mayBeCarriedOut(outcome)) this.app.showMessage(NO_ANSWER_TEXT, 'Warning');
        return false;
      }
      const said = (outcome.state === 'done' && outcome.reply.msg) || 'Sipariş iptal edildi.';
      const told = onlyHere ? '' : await this.reportCancelled(order, reason);
      this.app.showMessage(told ? [said, told] : said, 'Success');
      return true;
    });
  }

  /**
   * Tells the platform that an order is cancelled, and returns its answer, to be shown. After a failure asks the
   * courier whether to try again, as often as he wants; undefined if he doesn't. The order stays cancelled here.
   */
  private async reportCancelled(order: RestaurantOrderRow, reason: string): Promise<string | undefined> {
    for (;;) {
      const told = await this.platforms.sendProgress(order, 'Cancelled', reason);
      if (told !== undefined) return told;
      const text = 'Sipariş iptal edildi, ama platforma bildirilemedi.';
      const answer = await this.app.askUser('Sipariş İptal', text, ['Tekrar Dene', 'Kapat'], 'Warning');
      if (answer !== 'Tekrar Dene') return undefined;
    }
  }

  /**
   * Cancels an order at GetirYemek for this reason. Returns whether GetirYemek has accepted that; the courier is told
   * in any case.
   */
  cancelAtPlatform(order: RestaurantOrderRow, reason: { id: string; message: string }): Promise<boolean> {
    return this.changeAndRefresh(async () => {
      const told = await this.platforms.cancelOrder(order, reason);
      if (told !== undefined) this.app.showMessage(told, 'Success');
      return told !== undefined;
    });
  }

  /**
   * Takes some of a dish off an order, tells the courier the outcome and fetches the order again. Returns whether the
   * server has confirmed it. Warns him if fewer are left than expected, as the network may have sent it twice.
   * `quantity`: as a positive number. `reason`: "" for none.
   */
  returnLine(
    order: RestaurantOrderRow,
    line: RestaurantOrderLine,
    quantity: string,
    reason: string,
  ): Promise<boolean> {
    return this.changeAndRefresh(async () => {
      const params = {
        _key: line._key,
        iptalmiktari: Number(quantity) * (toBigOrZero(line.miktar).lt(0) ? -1 : 1),
        ...(reason && { iptalnedeni: reason }),
      };
      const countIn = (lines: readonly RestaurantOrderLine[]) =>
        toBigOrZero(lines.find(one => sameKey(one._key, line._key))?.miktar).abs();
      const left = countIn(this.shownOrder.get()?.lines ?? [line]).minus(toBigOrZero(quantity));
      const outcome = await this.app.callServer('rst_satir_iade', { params });
      if (outcome.state === 'done')
        this.app.showMessage(outcome.reply.msg || 'Satır iade edildi.', 'Success');
      const now = await this.fetchLines(order);
      // The courier may have gone back to the orders meanwhile.
      if (this.shownOrder.get()?.order === order) this.shownOrder.set(now);
      if (outcome.state === 'done' && now.lines && countIn(now.lines).lt(left)) {
        const text = `${line._key_scf_stokkart?.aciklama ?? ''}: ${translate._(TOO_FEW_LEFT_TEXT)}`;
        void this.app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
      }
      if (mayBeCarriedOut(outcome)) this.app.showMessage(NO_ANSWER_TEXT, 'Warning');
      return outcome.state === 'done';
    });
  }

  /**
   * Puts an order's slip into the server's print queue, for the printer that the courier has picked. Tells him whether
   * the server has taken it; it isn't sent again by itself.
   */
  async print(order: RestaurantOrderRow): Promise<void> {
    const comingprm = { _key: order._key, kisisayisi: 0, printerClient: this.printer.get()?._key };
    const kart = { from: 'kuryeislem', comingprm };
    const outcome = await this.app.callServer('sis_yazdirma_kuyrugu_elemani_ekle', { kart });
    if (outcome.state === 'done')
      this.app.showMessage(outcome.reply.msg || 'Yazıcıya gönderildi.', 'Success');
    if (outcome.state === 'unknown')
      this.app.showMessage('Yanıt gelmedi, fiş yazdırılmamış olabilir.', 'Warning');
  }
}
