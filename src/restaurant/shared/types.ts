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

/** People who share a table pay by ten bills at most. */
export const PERSON_NUMBERS = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10] as const;

export interface CurrencyWithRate {
  _key: Key;
  adi: string;
  kur: string;
}

/** Whom a table is charged to, and how many sit there. */
export interface TableInfo {
  _key_scf_carikart: Key;
  _key_ote_poskarti: Key;
  _key_rst_odenmez: Key;
  masanotu: string;
  kisisayisi: number;
}

export interface CoverCharge {
  kuvercinsi: string;
  kuvermiktari: string | number;
  kuveraciklama: string;
}
