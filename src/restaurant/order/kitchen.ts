import { data } from '@/core/data';
import { type Key, keyNumber } from '@/core/keys';
import type { Outcome } from '@/core/webservice';
import type { Io } from '@/framework/io';
import { commands, PATIENCE } from '../house/commands';
import { printerClient } from '../house/house';
import type { Row, TableLine } from '../house/types';
import { readTable } from '../table/read';
import { hasArrived, type OrderLine, sent, totalOf } from './lines';
import type { Choices, OrderOpening } from './order';
import { findSale } from './sales';

/** The way of an order to the server, and back when its answer was lost. */
export class Kitchen {
  /** What stood on the table before: whatever is new afterwards can be this order's. */
  known?: readonly Key[];

  constructor(
    private readonly opening: OrderOpening,
    private readonly io: Io,
    private readonly isThisOne: (order: Row) => Promise<boolean | undefined>,
  ) {
    if (!opening.table?.order) this.known = [];
  }

  /** The table's lines; undefined when nobody answered. */
  async look(): Promise<TableLine[] | undefined> {
    const there = await readTable(this.io, this.opening.table!._key);
    if (there) this.known = there.map(line => line._key);
    return there;
  }

  /** Without knowing what was there, nobody could tell later whether an order has arrived. */
  isReady = async (): Promise<boolean> => !!this.known || !!(await this.look());

  store(lines: readonly OrderLine[], { guests, unpayable }: Choices): Promise<Outcome> {
    const { house, hall, table, kind } = this.opening;
    const isUnpayable = kind === 'unpayable';
    const kart = {
      // The kitchen reads them in the order in which they were said.
      __siparisler: lines.map(sent).reverse(),
      _key_rst_salon: hall._key,
      _key_rst_masa: table?._key ?? 0,
      kisisayisi: isUnpayable ? 1 : Number(guests),
      kullaniciyatanimlisube: data.ontanimli_sube_key,
      fromMobile: true,
      printFromMobile: true,
      printerClient: printerClient(house),
      ...(isUnpayable ? { _key_rst_odenmez: keyNumber(unpayable) } : { siparisturu: 'M' }),
    };
    const method = isUnpayable ? 'rst_odenmez_siparis_ekle' : 'rst_masa_siparis_ekle';
    return this.io.call(method, { kart }, PATIENCE);
  }

  /** Looks whether an order without an answer was stored all the same. */
  async find(lines: readonly OrderLine[]): Promise<{ order: Key } | 'none' | 'unknown'> {
    if (this.opening.kind !== 'table') {
      const sought = await findSale(this.io, 'O', totalOf(lines), this.isThisOne);
      return sought === 'found' ? { order: 0 } : sought;
    }
    const before = this.known ?? [];
    const there = await this.look();
    if (!there) return 'unknown';
    return hasArrived(lines, there, before) ? { order: there.at(-1)!._key_rst_siparis } : 'none';
  }

  /**
   * What belongs to a new table follows its first order; a failure there is told, and harms nothing. `count`: so many
   * lines are this order's. Where there are more, somebody else has opened the table meanwhile, and charged its cover.
   */
  async complete(order: Key, count: number, { guests, waiter }: Choices): Promise<void> {
    const { info, cover, table, kind } = this.opening;
    if (kind !== 'table' || table?.order || !(info || cover)) return;
    const there = await this.look();
    if (there && there.length > count) return;
    const { inform, cover: charge } = commands(this.io);
    const kisisayisi = Number(guests);
    const failed: string[] = [];
    if (info && (await inform(order, { ...info, kisisayisi })).state !== 'done') failed.push('masa bilgisi');
    if (cover) {
      const args = { _key_rst_masa: table!._key, _key_rst_garson: keyNumber(waiter), kisisayisi };
      if ((await charge({ ...cover, ...args })).state !== 'done') failed.push('küver');
    }
    if (failed.length) this.io.say(`Sipariş mutfakta, ${failed.join(' ve ')} kaydedilemedi.`, 'Warning');
  }
}
