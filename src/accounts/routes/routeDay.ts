import { roundDegrees } from '@/accounts/addresses/navigationApps';
import { dateOf } from '@/core/days';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import type { Account, AccountAddress, RouteStop, VisitRow } from '@/core/records/accounts';
import type { Point } from '@/platform/location';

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

export function parseServerTime(text: unknown): ServerTime | undefined {
  const [date = '', time = ''] = String(text ?? '').split(' ');
  return dateOf(date) && time ? { date, time } : undefined;
}

/** 1 is Monday, 7 Sunday. */
export const weekdayOf = (date: string): number => dateOf(date)!.getDay() || 7;

export const hoursAndMinutes = (time: string | undefined): string =>
  (time ?? '').split(':').slice(0, 2).join(':');

export const sortByPlan = (customers: readonly RouteCustomer[]): RouteCustomer[] =>
  [...customers].sort((a, b) => Number(a.sirano) - Number(b.sirano));

/** 0 where today has no route. */
export const routeKeyOf = ({ customers }: RouteDay): Key => customers[0]?._key_dag_rota ?? 0;

/** The day's first record of a kind on this route, of one customer's address or of the day itself. */
export const findVisit = (day: RouteDay, kind: string, customer?: RouteCustomer): StoredVisit | undefined =>
  day.visits.find(
    visit =>
      sameKey(visit._key_dag_rota, routeKeyOf(day)) &&
      String(visit.islemturu) === kind &&
      (!customer ||
        (sameKey(visit._key_scf_carikart, customer._key_scf_carikart._key) &&
          sameKey(visit._key_scf_carikart_adresleri, customer._key_scf_carikart_adresleri._key))),
  );

const areAllFinished = (day: RouteDay, beforePosition = Number.POSITIVE_INFINITY): boolean =>
  day.customers
    .filter(one => Number(one.sirano) < beforePosition)
    .every(customer => findVisit(day, VISIT_END, customer));

/** Why nobody can be visited now. */
export const dayRefusal = (day: RouteDay): string | undefined => {
  if (!findVisit(day, DAY_START)) return 'dag00016';
  return findVisit(day, DAY_END) ? 'dag00015' : undefined;
};

/** Why this customer can't be visited now. */
export function visitRefusal(
  day: RouteDay,
  customer: RouteCustomer,
  inPlannedOrder: boolean,
): string | undefined {
  if (!findVisit(day, DAY_START)) return 'dag00016';
  if (inPlannedOrder && !areAllFinished(day, Number(customer.sirano))) return 'dag00022';
  return dayRefusal(day);
}

/** Whether the day can end: `stop` says why not, `ask` what has to be agreed to. */
export function dayEndConditions(
  day: RouteDay,
  mustFinishVisits: boolean,
): { refusal?: string; question?: string } {
  if (!findVisit(day, DAY_START)) return { refusal: 'dag00016' };
  if (areAllFinished(day)) return {};
  return mustFinishVisits ? { refusal: 'dag00023' } : { question: 'dag00024' };
}

/** Equal is accepted: the car may have stood still. */
export function odometerProblem(typed: string, lastKilometres: number): string | undefined {
  const km = Number(typed.trim() || 0);
  if (Number.isNaN(km)) return 'dag00018';
  return km < lastKilometres ? 'dag00017' : undefined;
}

/** More than anybody drives in a day: kilometres that may be a slip of the finger, after which no true one is accepted. */
export function implausibleDistance(typed: string, lastKilometres: number): number {
  const driven = Number(typed.trim() || 0) - lastKilometres;
  return lastKilometres > 0 && driven > 1000 ? driven : 0;
}

/** The records of each customer together, in the order of the day. The day's own records stand by themselves. */
export const groupByCustomer = (visits: readonly StoredVisit[]): StoredVisit[][] => [
  ...Map.groupBy(visits, visit => visit.carikartkodu || keyText(visit._key)).values(),
];

/** A position that can't be read is kept as 0 and 0. */
export const positionToSend = (point: Point | undefined): Point => ({
  latitude: roundDegrees(point?.latitude ?? 0),
  longitude: roundDegrees(point?.longitude ?? 0),
});

const EARTH_RADIUS_METRES = 6_371_000;
const toRadians = (degrees: number) => (degrees * Math.PI) / 180;

/** Metres along the ground. */
function metresBetween(a: Point, b: Point): number {
  const lat = Math.sin(toRadians(b.latitude - a.latitude) / 2) ** 2;
  const lon = Math.sin(toRadians(b.longitude - a.longitude) / 2) ** 2;
  const arc = lat + Math.cos(toRadians(a.latitude)) * Math.cos(toRadians(b.latitude)) * lon;
  return Math.round(2 * EARTH_RADIUS_METRES * Math.asin(Math.sqrt(arc)));
}

type Nearness = 'near' | 'unknown' | 'half' | { metres: number };

/** Whether a device is close enough to an address; addresses without a position can be visited from anywhere. */
export function nearness(limitMetres: number, address: Point, device: Point): Nearness {
  const [addressCoordinates, deviceCoordinates] = [address, device].map(
    ({ latitude, longitude }) => Number(latitude !== 0) + Number(longitude !== 0),
  );
  if (!(limitMetres > 0) || addressCoordinates === 0) return 'near';
  if (addressCoordinates === 2 && deviceCoordinates === 0) return 'unknown';
  if (addressCoordinates !== 2 || deviceCoordinates !== 2) return 'half';
  const metres = metresBetween(device, address);
  return metres < limitMetres ? 'near' : { metres };
}

/** Visits outside the route that were begun and not ended: no route lists these customers. */
export const openVisitsOutsideRoute = (visits: readonly StoredVisit[]): StoredVisit[] => {
  const last = new Map<string, StoredVisit>();
  for (const visit of visits)
    if (!hasKey(visit._key_dag_rota) && [VISIT_START, VISIT_END].includes(String(visit.islemturu)))
      last.set(keyText(visit._key_scf_carikart_adresleri), visit);
  return [...last.values()].filter(visit => String(visit.islemturu) === VISIT_START);
};
