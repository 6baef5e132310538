import { roundDegrees } from '@/accounts/addresses/navigationApps';
import { dateOf } from '@/core/days';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import type { Account, AccountAddress, RouteStop, VisitRow } from '@/core/records/accounts';
import type { Point } from '@/platform/location';

/** Kinds of records that a day on a route consists of. Documents that are made on the way have other kinds. */
export const DAY_START = '7';
export const VISIT_START = '8';
export const VISIT_END = '10';
export const DAY_END = '11';

/** A linked record that is always there. */
type LinkedWithKey<R> = Partial<R> & { _key: Key };
/** An account at one of its addresses. `_key_dag_rota` is 0 if the visit isn't part of today's route. */
export interface VisitedCustomer {
  _key_dag_rota: Key;
  _key_scf_carikart: LinkedWithKey<Account>;
  _key_scf_carikart_adresleri: LinkedWithKey<AccountAddress>;
}
export type RouteCustomer = VisitedCustomer &
  Pick<RouteStop, '_key' | 'sirano'> &
  Partial<Pick<RouteStop, 'surucunotu' | 'ongorulensaat'>>;
/** A record of what was done on the way: start or end of the day or of a visit, or a document that was made. */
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

/** Day and time of the server, which count because a device's clock can be wrong. */
export interface ServerTime {
  date: string;
  time: string;
}
/**
 * The user's day on his route: whom he has to visit, and what he has done. `customers` is empty if today has no route.
 */
export interface RouteDay extends ServerTime {
  customers: RouteCustomer[];
  visits: StoredVisit[];
}

/** Returns day and time of "2026-03-01 08:05:09". Undefined if one of them is missing, or there is no such day. */
export function parseServerTime(text: unknown): ServerTime | undefined {
  const [date = '', time = ''] = String(text ?? '').split(' ');
  return dateOf(date) && time ? { date, time } : undefined;
}

/** Returns the weekday of a valid day, from 1 for Monday to 7 for Sunday. */
export const weekdayOf = (date: string): number => dateOf(date)!.getDay() || 7;

/** Returns "08:05" for "08:05:09"; "" if there is no time. */
export const hoursAndMinutes = (time: string | undefined): string =>
  (time ?? '').split(':').slice(0, 2).join(':');

/** Returns the customers in the planned order of visits, in a new list. */
export const sortByPlan = (customers: readonly RouteCustomer[]): RouteCustomer[] =>
  [...customers].sort((a, b) => Number(a.sirano) - Number(b.sirano));

/** Returns the key of today's route, 0 if there is none. */
export const routeKeyOf = ({ customers }: RouteDay): Key => customers[0]?._key_dag_rota ?? 0;

/**
 * Returns the first record of this kind on today's route, such as `VISIT_START`: that of the given customer at his
 * address or, without `customer`, of anybody. Undefined if there is none. On a day without a route the records that
 * belong to no route count.
 */
export const findVisit = (day: RouteDay, kind: string, customer?: RouteCustomer): StoredVisit | undefined =>
  day.visits.find(
    visit =>
      sameKey(visit._key_dag_rota, routeKeyOf(day)) &&
      String(visit.islemturu) === kind &&
      (!customer ||
        (sameKey(visit._key_scf_carikart, customer._key_scf_carikart._key) &&
          sameKey(visit._key_scf_carikart_adresleri, customer._key_scf_carikart_adresleri._key))),
  );

/**
 * Returns whether the visits of all customers have ended; with `beforePosition`, of all who are planned before that
 * place in the order. True if there are no such customers.
 */
const areAllFinished = (day: RouteDay, beforePosition = Number.POSITIVE_INFINITY): boolean =>
  day.customers
    .filter(one => Number(one.sirano) < beforePosition)
    .every(customer => findVisit(day, VISIT_END, customer));

/**
 * Returns why nobody can be visited now, as key of a text: the day hasn't begun, or it has ended. Undefined if visits
 * are possible.
 */
export const dayRefusal = (day: RouteDay): string | undefined => {
  if (!findVisit(day, DAY_START)) return 'dag00016';
  return findVisit(day, DAY_END) ? 'dag00015' : undefined;
};

/**
 * Returns why this customer can't be visited now, as key of a text: the day hasn't begun or has ended or, with
 * `inPlannedOrder`, customers before him aren't finished. Undefined if he can.
 */
export function visitRefusal(
  day: RouteDay,
  customer: RouteCustomer,
  inPlannedOrder: boolean,
): string | undefined {
  if (!findVisit(day, DAY_START)) return 'dag00016';
  if (inPlannedOrder && !areAllFinished(day, Number(customer.sirano))) return 'dag00022';
  return dayRefusal(day);
}

/**
 * Returns whether the day can end, with keys of texts. `refusal`: why it can't. `question`: not all customers are
 * finished, and the user has to agree. {}: it can. With `mustFinishVisits` unfinished customers are a refusal.
 */
export function dayEndConditions(
  day: RouteDay,
  mustFinishVisits: boolean,
): { refusal?: string; question?: string } {
  if (!findVisit(day, DAY_START)) return { refusal: 'dag00016' };
  if (areAllFinished(day)) return {};
  return mustFinishVisits ? { refusal: 'dag00023' } : { question: 'dag00024' };
}

/**
 * Returns why the typed kilometres aren't accepted, as key of a text: they are no number, or less than the last ones.
 * Undefined if they are fine. An empty text counts as 0.
 */
export function odometerProblem(typed: string, lastKilometres: number): string | undefined {
  const km = Number(typed.trim() || 0);
  if (Number.isNaN(km)) return 'dag00018';
  return km < lastKilometres ? 'dag00017' : undefined;
}

/**
 * Returns the kilometres driven since the last reading if they are more than 1000, which may be a typing error. 0 if
 * they are plausible, or if there is no last reading.
 */
export function implausibleDistance(typed: string, lastKilometres: number): number {
  const driven = Number(typed.trim() || 0) - lastKilometres;
  return lastKilometres > 0 && driven > 1000 ? driven : 0;
}

/**
 * Returns the records grouped by customer, in the order in which the customers first occur. Each record of the day
 * itself, such as its start, is a group of its own.
 */
export const groupByCustomer = (visits: readonly StoredVisit[]): StoredVisit[][] => [
  ...Map.groupBy(visits, visit => visit.carikartkodu || keyText(visit._key)).values(),
];

/** Returns a position rounded for the server; latitude and longitude 0 if it isn't known. */
export const positionToSend = (point: Point | undefined): Point => ({
  latitude: roundDegrees(point?.latitude ?? 0),
  longitude: roundDegrees(point?.longitude ?? 0),
});

const EARTH_RADIUS_METRES = 6_371_000;
const toRadians = (degrees: number) => (degrees * Math.PI) / 180;

/** Returns the distance between two positions along the ground, in whole metres. */
function metresBetween(a: Point, b: Point): number {
  const lat = Math.sin(toRadians(b.latitude - a.latitude) / 2) ** 2;
  const lon = Math.sin(toRadians(b.longitude - a.longitude) / 2) ** 2;
  const arc = lat + Math.cos(toRadians(a.latitude)) * Math.cos(toRadians(b.latitude)) * lon;
  return Math.round(2 * EARTH_RADIUS_METRES * Math.asin(Math.sqrt(arc)));
}

/**
 * Whether a visit can begin from where the device is. 'near': yes. 'noDevicePosition': the device doesn't know where it
 * is. 'incomplete': only latitude or only longitude is known of one of the two. `metres`: too far away.
 */
type Nearness = 'near' | 'noDevicePosition' | 'incomplete' | { metres: number };

/**
 * Returns 'near' if the device is less than `limitMetres` from the address, if no limit is set (0 or NaN), or if the
 * address has no position. Unknown coordinates are 0.
 */
export function nearness(limitMetres: number, address: Point, device: Point): Nearness {
  const [addressCoordinates, deviceCoordinates] = [address, device].map(
    ({ latitude, longitude }) => Number(latitude !== 0) + Number(longitude !== 0),
  );
  if (!(limitMetres > 0) || addressCoordinates === 0) return 'near';
  if (addressCoordinates === 2 && deviceCoordinates === 0) return 'noDevicePosition';
  if (addressCoordinates !== 2 || deviceCoordinates !== 2) return 'incomplete';
  const metres = metresBetween(device, address);
  return metres < limitMetres ? 'near' : { metres };
}

/**
 * Returns the visits outside the route that were started and haven't ended: for each address its last start. `visits`
 * must be in the order of time.
 */
export const openVisitsOutsideRoute = (visits: readonly StoredVisit[]): StoredVisit[] => {
  const last = new Map<string, StoredVisit>();
  for (const visit of visits)
    if (!hasKey(visit._key_dag_rota) && [VISIT_START, VISIT_END].includes(String(visit.islemturu)))
      last.set(keyText(visit._key_scf_carikart_adresleri), visit);
  return [...last.values()].filter(visit => String(visit.islemturu) === VISIT_START);
};
