import type { Key, Row } from '@/core/keys';
import type { HallTable, OpenOrder, Hall as ServerHall } from '@/core/records/restaurant';

export type { Row };

/** A hall with its tables, and their open orders. */
export interface Hall extends Omit<ServerHall, '__masalar'> {
  __masalar: Table[];
  /** Whether its open orders were read: until then no table is shown as free. */
  hasLoadedOrders?: true;
}

/** A table, with its open order if it has one. */
export interface Table extends HallTable {
  _key_rst_salon: Key;
  salonadi: string;
  status: 'active' | 'passive';
  odenmezStatus: 'active' | 'passive';
  order?: OpenOrder;
}

/** Numbers of the bills that a table can have: people who share it pay by ten at most. */
export const PERSON_NUMBERS = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10] as const;

/** A currency with its exchange rate to the main one; "0" if it has none. */
export interface CurrencyWithRate {
  _key: Key;
  adi: string;
  kur: string;
}

/** Whom a table is charged to, and how many sit there. The keys of the payers that aren't chosen are 0. */
export interface TableInfo {
  _key_scf_carikart: Key;
  _key_ote_poskarti: Key;
  _key_rst_odenmez: Key;
  masanotu: string;
  kisisayisi: number;
}

/** A charge for sitting down. `kuvercinsi` K: for each guest, S: once for the table, Y: in percent of the order. */
export interface CoverCharge {
  kuvercinsi: string;
  kuvermiktari: string | number;
  kuveraciklama: string;
}
