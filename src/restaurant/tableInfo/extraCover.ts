import { type Key, keyNumber, sameKey } from '@/core/keys';
import { divideOrZero, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { TableOrderLine } from '@/core/records/restaurant';
import type { AppServices } from '@/framework/appServices';
import { failureText, type OnceRequest, type PendingRequest, sendOnce } from '@/framework/sending/sendOnce';
import { coverOf } from '@/restaurant/board/boardTables';
import { readTable } from '@/restaurant/openTable/unpaidLines';
import { warnOfCovers } from '@/restaurant/order/orderRequests';
import { sumOf } from '@/restaurant/shared/amounts';
import { commands } from '@/restaurant/shared/restaurantCalls';
import type { House } from '@/restaurant/shared/restaurantData';
import type { Table } from '@/restaurant/shared/types';

interface SentCover extends PendingRequest {
  /** Covers that stood on the table before. */
  known: readonly Key[];
  guests: number;
}

const UNREAD = 'Masanın küveri okunamadı, kaydedilmedi. Tekrar deneyin.';

/** What guests pay who sit down at a table that has its cover already. */
export class MoreCover {
  /** For each of them; "0" where the table pays none. */
  readonly each = new Observable('0');
  readonly isWanted = new Observable(false);
  private name = '';
  /** False: nobody has answered. */
  private loading = Promise.resolve(false);
  private sent?: SentCover;
  /** How many sit there by what was charged here. */
  private charged = 0;

  constructor(
    private readonly app: AppServices,
    private readonly house: House,
    private readonly table: Table,
  ) {}

  private async read(): Promise<TableOrderLine[] | undefined> {
    const lines = await readTable(this.app, this.table._key, { silent: true, ms: 20_000 });
    return lines?.filter(line => line.kalemturu === 'K');
  }

  load(): Promise<boolean> {
    this.loading = this.learn();
    return this.loading;
  }

  private async learn(): Promise<boolean> {
    const lines = await this.read();
    const sum = sumOf(lines);
    if (!lines || !sum.gt(0)) return !!lines;
    this.name = lines[0]!.stokadi;
    const hall = this.house.halls.find(one => sameKey(one._key, this.table._key_rst_salon));
    const own = hall && coverOf(hall);
    // Where a waiter has typed it, nobody knows whether he has counted guests.
    const isUsual = own?.kuvercinsi === 'K';
    this.isWanted.set(isUsual);
    const guests = toBigOrZero(this.table.order?.kisisayisi || 1);
    this.each.set((isUsual ? toBigOrZero(own.kuvermiktari) : divideOrZero(sum, guests)).toFixed(2));
    return true;
  }

  /** For so many guests more. */
  sum = (guests: number): string => toBigOrZero(this.each.get()).times(Math.max(0, guests)).toFixed(2);

  /** Charges it once. `before`: how many sat there. Answers what was charged, or why nothing was. */
  async charge(guests: number, before: number): Promise<{ sum: string } | { problem: string }> {
    const more = guests - Math.max(before, this.charged);
    // On a slow line the guests are counted before anybody knows whether the table pays a cover.
    if (more > 0 && !(await this.loading) && !(await this.load())) return { problem: UNREAD };
    const sum = this.sum(more);
    if (!this.isWanted.get() || !toBigOrZero(sum).gt(0)) return { sum: '0' };
    const { sent } = this;
    const fate = await sendOnce(this.delivery(sum, guests));
    if (fate.state !== 'stored') return { problem: failureText(fate) || UNREAD };
    this.sent = undefined;
    this.charged = fate.isEarlierTry ? sent!.guests : guests;
    // One more may have come since the first try.
    return this.charged < guests ? this.charge(guests, before) : { sum };
  }

  private delivery(kuvermiktari: string, kisisayisi: number): OnceRequest<SentCover> {
    const { table, house, app } = this;
    return {
      earlierTry: this.sent,
      prepare: async () => {
        const lines = await this.read();
        return lines && { known: lines.map(line => line._key), guests: kisisayisi };
      },
      notePending: async sent => {
        this.sent = sent;
      },
      send: () =>
        commands(app).cover({
          kuvercinsi: 'S',
          kuvermiktari,
          kuveraciklama: this.name,
          _key_rst_masa: table._key,
          _key_rst_garson: keyNumber(house.waiter.get()),
          kisisayisi,
        }),
      find: async ({ known }) => {
        const lines = await this.read();
        return lines && { matches: lines.filter(line => !known.some(key => sameKey(key, line._key))) };
      },
      askWhichRecord: async () => undefined,
      onDuplicates: () => warnOfCovers(app, table),
    };
  }
}
