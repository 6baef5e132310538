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

interface SentCover extends PendingRequest {
  /** Covers that stood on the table before. */
  known: readonly Key[];
  guests: number;
}

const UNREAD = 'Masanın küveri okunamadı, kaydedilmedi. Tekrar deneyin.';

/** What guests pay who sit down at a table that has its cover already. */
export class ExtraCover {
  /** For each of them; "0" where the table pays none. */
  readonly amountPerGuest = new Observable('0');
  readonly isWanted = new Observable(false);
  private coverName = '';
  /** False: nobody has answered. */
  private loading = Promise.resolve(false);
  private sentCover?: SentCover;
  /** How many sit there by what was charged here. */
  private chargedGuests = 0;

  constructor(
    private readonly app: AppServices,
    private readonly restaurantData: RestaurantData,
    private readonly table: Table,
  ) {}

  private async fetchCovers(): Promise<TableOrderLine[] | undefined> {
    const lines = await fetchTableLines(this.app, this.table._key, { silent: true, ms: 20_000 });
    return lines?.filter(line => line.kalemturu === 'K');
  }

  load(): Promise<boolean> {
    this.loading = this.fetchAmountPerGuest();
    return this.loading;
  }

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

  /** For so many guests more. */
  amountFor = (guests: number): string =>
    toBigOrZero(this.amountPerGuest.get()).times(Math.max(0, guests)).toFixed(2);

  /** Charges it once. `before`: how many sat there. Answers what was charged, or why nothing was. */
  async chargeNewGuests(guests: number, before: number): Promise<{ sum: string } | { problem: string }> {
    const more = guests - Math.max(before, this.chargedGuests);
    // On a slow line the guests are counted before anybody knows whether the table pays a cover.
    if (more > 0 && !(await this.loading) && !(await this.load())) return { problem: UNREAD };
    const sum = this.amountFor(more);
    if (!this.isWanted.get() || !toBigOrZero(sum).gt(0)) return { sum: '0' };
    const { sentCover } = this;
    const fate = await sendOnce(this.createRequest(sum, guests));
    if (fate.state !== 'stored') return { problem: failureText(fate) || UNREAD };
    this.sentCover = undefined;
    this.chargedGuests = fate.isEarlierTry ? sentCover!.guests : guests;
    // One more may have come since the first try.
    return this.chargedGuests < guests ? this.chargeNewGuests(guests, before) : { sum };
  }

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
