import { dateOf } from '@/core/days';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import type { Account, AccountAddress, RouteStop, VisitRow } from '@/core/records/accounts';
import type { Point } from '@/platform/location';
import { rounded } from '../addresses/route';

/** What a visit record tells of. Documents made on the way have kinds of their own. */
export const DAY_START = '7';
export const VISIT_START = '8';
export const VISIT_END = '10';
export const DAY_END = '11';

/** The linked record of an answer that surely has one. */
type LinkedWithKey<R> = Partial<R> & { _key: Key };
/** An account at one of its addresses. `_key_dag_rota` is 0 if the visit isn't part of today's route. */
export interface VisitedCustomer {
  _key_dag_rota: Key;
  _key_scf_carikart: LinkedWithKey<Account>;
  _key_scf_carikart_adresleri: LinkedWithKey<AccountAddress>;
}
/** A customer of today's route. */
export type RouteCustomer = VisitedCustomer &
  Pick<RouteStop, '_key' | 'sirano'> &
  Partial<Pick<RouteStop, 'surucunotu' | 'ongorulensaat'>>;
/** What was done on the way, as the server has it: a visit that was begun, a document, the end of the day. */
export type StoredVisit = Pick<
  VisitRow,
  | '_key'
  | '_key_dag_rota'
  | '_key_scf_carikart'
  | '_key_scf_carikart_adresleri'
  | '_key_islem'
  | 'islemturu'
  | 'saat'
> &
  Partial<VisitRow>;

/** The server's clock counts: a phone's can be wrong. */
export interface ServerTime {
  date: string;
  time: string;
}
export interface RouteDay extends ServerTime {
  customers: RouteCustomer[];
  visits: StoredVisit[];
}

export function readTime(text: unknown): ServerTime | undefined {
  const [date = '', time = ''] = String(text ?? '').split(' ');
  return dateOf(date) && time ? { date, time } : undefined;
}

/** 1 is Monday, 7 Sunday. */
export const weekdayOf = (date: string): number => dateOf(date)!.getDay() || 7;

export const clockOf = (saat: string | undefined): string => (saat ?? '').split(':').slice(0, 2).join(':');

export const inOrder = (customers: readonly RouteCustomer[]): RouteCustomer[] =>
  [...customers].sort((a, b) => Number(a.sirano) - Number(b.sirano));

/** 0 where today has no route. */
export const routeOf = ({ customers }: RouteDay): Key => customers[0]?._key_dag_rota ?? 0;

/** The day's first record of a kind on this route, of one customer's address or of the day itself. */
export const recordOf = (day: RouteDay, kind: string, customer?: RouteCustomer): StoredVisit | undefined =>
  day.visits.find(
    visit =>
      sameKey(visit._key_dag_rota, routeOf(day)) &&
      String(visit.islemturu) === kind &&
      (!customer ||
        (sameKey(visit._key_scf_carikart, customer._key_scf_carikart._key) &&
          sameKey(visit._key_scf_carikart_adresleri, customer._key_scf_carikart_adresleri._key))),
  );

const allFinished = (day: RouteDay, before = Number.POSITIVE_INFINITY): boolean =>
  day.customers
    .filter(one => Number(one.sirano) < before)
    .every(customer => recordOf(day, VISIT_END, customer));

/** Why nobody can be visited now. */
export const dayClosed = (day: RouteDay): string | undefined => {
  if (!recordOf(day, DAY_START)) return 'dag00016';
  return recordOf(day, DAY_END) ? 'dag00015' : undefined;
};

/** Why this customer can't be visited now. */
export function visitClosed(day: RouteDay, customer: RouteCustomer, oneByOne: boolean): string | undefined {
  if (!recordOf(day, DAY_START)) return 'dag00016';
  if (oneByOne && !allFinished(day, Number(customer.sirano))) return 'dag00022';
  return dayClosed(day);
}

/** Whether the day can end: `stop` says why not, `ask` what has to be agreed to. */
export function dayEnd(day: RouteDay, mustFinish: boolean): { stop?: string; ask?: string } {
  if (!recordOf(day, DAY_START)) return { stop: 'dag00016' };
  if (allFinished(day)) return {};
  return mustFinish ? { stop: 'dag00023' } : { ask: 'dag00024' };
}

/** Equal is accepted: the car may have stood still. */
export function wrongOdometer(typed: string, last: number): string | undefined {
  const km = Number(typed.trim() || 0);
  if (Number.isNaN(km)) return 'dag00018';
  return km < last ? 'dag00017' : undefined;
}

/** More than anybody drives in a day: kilometres that may be a slip of the finger, after which no true one is accepted. */
export function suspectKilometres(typed: string, last: number): number {
  const driven = Number(typed.trim() || 0) - last;
  return last > 0 && driven > 1000 ? driven : 0;
}

/** The records of each customer together, in the order of the day. The day's own records stand by themselves. */
export const byCustomer = (visits: readonly StoredVisit[]): StoredVisit[][] => [
  ...Map.groupBy(visits, visit => visit.carikartkodu || keyText(visit._key)).values(),
];

/** A position that can't be read is kept as 0 and 0. */
export const placeOf = (point: Point | undefined): Point => ({
  latitude: rounded(point?.latitude ?? 0),
  longitude: rounded(point?.longitude ?? 0),
});

const EARTH = 6_371_000;
const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** Metres along the ground. */
function distance(a: Point, b: Point): number {
  const lat = Math.sin(radians(b.latitude - a.latitude) / 2) ** 2;
  const lon = Math.sin(radians(b.longitude - a.longitude) / 2) ** 2;
  const arc = lat + Math.cos(radians(a.latitude)) * Math.cos(radians(b.latitude)) * lon;
  return Math.round(2 * EARTH * Math.asin(Math.sqrt(arc)));
}

type Nearness = 'near' | 'unknown' | 'half' | { metres: number };

/** Whether a device is close enough to an address; addresses without a position can be visited from anywhere. */
export function nearness(limit: number, address: Point, device: Point): Nearness {
  const [placed, found] = [address, device].map(
    ({ latitude, longitude }) => Number(latitude !== 0) + Number(longitude !== 0),
  );
  if (!(limit > 0) || placed === 0) return 'near';
  if (placed === 2 && found === 0) return 'unknown';
  if (placed !== 2 || found !== 2) return 'half';
  const metres = distance(device, address);
  return metres < limit ? 'near' : { metres };
}

/** Visits outside the route that were begun and not ended: no route lists these customers. */
export const openOutside = (visits: readonly StoredVisit[]): StoredVisit[] => {
  const last = new Map<string, StoredVisit>();
  for (const visit of visits)
    if (!hasKey(visit._key_dag_rota) && [VISIT_START, VISIT_END].includes(String(visit.islemturu)))
      last.set(keyText(visit._key_scf_carikart_adresleri), visit);
  return [...last.values()].filter(visit => String(visit.islemturu) === VISIT_START);
};
