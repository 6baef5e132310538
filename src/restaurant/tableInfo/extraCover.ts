import { type Key, keyNumber, sameKey } from '@/core/keys';
import { divideOrZero, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { TableOrderLine } from '@/core/records/restaurant';
import type { AppServices } from '@/framework/appServices';
import { failureText, type OnceRequest, type PendingRequest, sendOnce } from '@/framework/sending/sendOnce';
import { automaticCover } from '@/restaurant/board/boardTables';
import { fetchTableLines } from '@/restaurant/openTable/unpaidLines';
import { warnOfTwoCovers } from '@/restaurant/order/orderRequests';
import { totalAmount } from '@/restaurant/shared/amounts';
import { restaurantCalls } from '@/restaurant/shared/restaurantCalls';
import type { RestaurantData } from '@/restaurant/shared/restaurantData';
import type { Table } from '@/restaurant/shared/types';

/** A cover that was sent and not answered. */
interface SentCover extends PendingRequest {
  /** Keys of the covers that the table had before. */
  known: readonly Key[];
  guests: number;
}

const UNREAD = 'Masanın küveri okunamadı, kaydedilmedi. Tekrar deneyin.';

/** Charges the cover of guests who join a table that has its cover already. */
export class ExtraCover {
  /** What each of them pays; "0" if the table pays no cover. */
  readonly amountPerGuest = new Observable('0');
  /** Whether the waiter wants it charged. */
  readonly isWanted = new Observable(false);
  private coverName = '';
  /** False: nobody has answered. */
  private loading = Promise.resolve(false);
  private sentCover?: SentCover;
  /** Number of guests for whom a cover was charged here. */
  private chargedGuests = 0;

  constructor(
    private readonly app: AppServices,
    private readonly restaurantData: RestaurantData,
    private readonly table: Table,
  ) {}

  /** Fetches the covers on the table's bill. */
  private async fetchCovers(): Promise<TableOrderLine[] | undefined> {
    const lines = await fetchTableLines(this.app, this.table._key, { silent: true, ms: 20_000 });
    return lines?.filter(line => line.kalemturu === 'K');
  }

  /** Fetches what one more guest pays. False if the server doesn't answer or refuses, which nobody is told. */
  load(): Promise<boolean> {
    this.loading = this.fetchAmountPerGuest();
    return this.loading;
  }

  /**
   * Notes what one more guest pays: the hall's price for a guest, or else the charged covers divided by the guests. It
   * stays "0" if the table pays no cover. False without an answer.
   */
  private async fetchAmountPerGuest(): Promise<boolean> {
    const lines = await this.fetchCovers();
    const sum = totalAmount(lines);
    if (!lines || !sum.gt(0)) return !!lines;
    this.coverName = lines[0]!.stokadi;
    const hall = this.restaurantData.halls.find(one => sameKey(one._key, this.table._key_rst_salon));
    const own = hall && automaticCover(hall);
    // Where a waiter has typed it, nobody knows whether he has counted guests.
    const isUsual = own?.kuvercinsi === 'K';
    this.isWanted.set(isUsual);
    const guests = toBigOrZero(this.table.order?.kisisayisi || 1);
    this.amountPerGuest.set((isUsual ? toBigOrZero(own.kuvermiktari) : divideOrZero(sum, guests)).toFixed(2));
    return true;
  }

  /** Returns what so many more guests pay: "40.00". "0.00" for less than one. */
  amountFor = (guests: number): string =>
    toBigOrZero(this.amountPerGuest.get()).times(Math.max(0, guests)).toFixed(2);

  /**
   * Charges the cover of guests who have come since, if the waiter wants it (`isWanted`). `guests`: how many there are
   * now, `before`: how many there were. Returns the charged amount, "0" for nothing, or the problem, which the caller
   * shows. A second call doesn't charge the same guests again.
   */
  async chargeNewGuests(guests: number, before: number): Promise<{ sum: string } | { problem: string }> {
    const more = guests - Math.max(before, this.chargedGuests);
    // On a slow line the guests are counted before anybody knows whether the table pays a cover.
    if (more > 0 && !(await this.loading) && !(await this.load())) return { problem: UNREAD };
    const sum = this.amountFor(more);
    if (!this.isWanted.get() || !toBigOrZero(sum).gt(0)) return { sum: '0' };
    const { sentCover } = this;
    const sendResult = await sendOnce(this.createRequest(sum, guests));
    if (sendResult.state !== 'stored') return { problem: failureText(sendResult) || UNREAD };
    this.sentCover = undefined;
    this.chargedGuests = sendResult.isEarlierTry ? sentCover!.guests : guests;
    // One more may have come since the first try.
    return this.chargedGuests < guests ? this.chargeNewGuests(guests, before) : { sum };
  }

  /**
   * Returns the request with which `sendOnce` charges this amount to the table. `kuvermiktari`: the amount for all new
   * guests together. `kisisayisi`: how many guests there are with the new ones.
   */
  private createRequest(kuvermiktari: string, kisisayisi: number): OnceRequest<SentCover> {
    const { table, restaurantData, app } = this;
    return {
      earlierTry: this.sentCover,
      prepare: async () => {
        const lines = await this.fetchCovers();
        return lines && { known: lines.map(line => line._key), guests: kisisayisi };
      },
      notePending: async sent => {
        this.sentCover = sent;
      },
      send: () =>
        restaurantCalls(app).chargeCover({
          kuvercinsi: 'S',
          kuvermiktari,
          kuveraciklama: this.coverName,
          _key_rst_masa: table._key,
          _key_rst_garson: keyNumber(restaurantData.waiter.get()),
          kisisayisi,
        }),
      find: async ({ known }) => {
        const lines = await this.fetchCovers();
        return lines && { matches: lines.filter(line => !known.some(key => sameKey(key, line._key))) };
      },
      askWhichRecord: async () => undefined,
      onDuplicates: () => warnOfTwoCovers(app, table),
    };
  }
}
