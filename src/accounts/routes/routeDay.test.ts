/*
 * Checks the rules of a route day, from whether a customer may be visited to an account's
 * balances, by calling the functions directly with made-up data. `customer` builds the planned
 * stops, `visits` turns a short text into stored records, and `day` joins both into a `RouteDay`.
 * The shared data is only read, so the tests don't depend on their order.
 */
import {
  dayEndConditions,
  groupByCustomer,
  implausibleDistance,
  nearness,
  odometerProblem,
  openVisitsOutsideRoute,
  parseServerTime,
  type RouteCustomer,
  type RouteDay,
  type StoredVisit,
  visitRefusal,
  weekdayOf,
} from './routeDay';
import { activityGroups, balancesOf } from './visitActivities';

/**
 * Beyond 2^53, so it has to be a bigint: as a number it would be rounded to a multiple of 1024,
 * and account keys built from it could coincide.
 */
const ROUTE = 9223365439785136700n;
const customer = (sirano: number): RouteCustomer => ({
  _key: sirano,
  _key_dag_rota: ROUTE,
  sirano: String(sirano),
  _key_scf_carikart: { _key: ROUTE + BigInt(sirano) },
  _key_scf_carikart_adresleri: { _key: 100 + sirano },
});
/**
 * 10 is included because `sirano` is a text: compared as texts, '10' comes before '2', and
 * customer 2 would have to wait for customer 10.
 */
const three = [1, 2, 10].map(customer);

/**
 * Returns records from a text such as "7 8/1": the day's start, and the start of the first customer's visit. Keys are
 * texts, as some servers send them.
 */
const visits = (text: string): StoredVisit[] =>
  text.split(' ').map((one, at) => {
    // Without a third part the record is on today's route. '10/1/5' is an end on route 5, and
    // '8/2/0' a start outside any route.
    const [islemturu, who = '', route = String(ROUTE)] = one.split('/');
    const found = three.find(row => row.sirano === who);
    return {
      _key: at,
      _key_dag_rota: route,
      _key_scf_carikart: String(found?._key_scf_carikart._key ?? 0),
      _key_scf_carikart_adresleri: String(found?._key_scf_carikart_adresleri._key ?? 0),
      _key_islem: 0,
      islemturu: islemturu!,
      saat: `10:0${at}:00`,
      carikartkodu: who,
    };
  });
const day = (text: string): RouteDay => ({
  date: '2026-03-01',
  time: '09:00:00',
  customers: three,
  visits: visits(text),
});

// `who` is an index in `three`, while `done` names customers by `sirano`: index 1 is customer 2.
// After '7 8/1' he is closed because customer 1 has a start but no end. In '7 10/1/5' the end is
// on another route and doesn't count.
test.each`
  done             | who  | oneByOne | closed
  ${''}            | ${0} | ${false} | ${'dag00016'}
  ${'7'}           | ${2} | ${false} | ${undefined}
  ${'7'}           | ${0} | ${true}  | ${undefined}
  ${'7 8/1'}       | ${1} | ${true}  | ${'dag00022'}
  ${'7 8/1 10/1'}  | ${1} | ${true}  | ${undefined}
  ${'7 10/1 10/2'} | ${2} | ${true}  | ${undefined}
  ${'7 10/1/5'}    | ${1} | ${true}  | ${'dag00022'}
  ${'7 11'}        | ${0} | ${false} | ${'dag00015'}
`('after "$done" customer $who is closed by $closed', ({ done, who, oneByOne, closed }) => {
  expect(visitRefusal(day(done), three[who]!, oneByOne)).toBe(closed);
});

// Customer 10 has no end in the two middle rows, so `must` alone decides between a refusal and a
// question.
test.each([
  ['', true, { refusal: 'dag00016' }],
  ['7 10/1 10/2', true, { refusal: 'dag00023' }],
  ['7 10/1 10/2', false, { question: 'dag00024' }],
  ['7 10/1 10/2 10/10', true, {}],
])('after "%s" the day can end or not (must finish: %s)', (done, must, end) => {
  expect(dayEndConditions(day(done), must)).toEqual(end);
});

test('kilometres below the last reading aren’t accepted', () => {
  // 'abc' becomes NaN, which is not less than 0, so the comparison alone would accept it.
  const cases: [string, number, string | undefined][] = [
    ['', 0, undefined],
    ['', 5, 'dag00017'],
    ['5', 5, undefined],
    ['4', 5, 'dag00017'],
    ['abc', 0, 'dag00018'],
  ];
  for (const [typed, last, wrong] of cases)
    expect([typed, odometerProblem(typed, last)]).toEqual([typed, wrong]);
});

test('more than 1000 kilometres since the last reading are noticed, such as after a digit too many', () => {
  const cases: [string, number, number][] = [
    ['84596', 84512, 0],
    ['845960', 84512, 761448],
    // There is no earlier reading.
    ['84596', 0, 0],
  ];
  for (const [typed, last, driven] of cases) expect(implausibleDistance(typed, last)).toBe(driven);
});

test("only the server's time counts, and Sunday is the seventh day", () => {
  expect(parseServerTime('2026-03-01 08:05:09')).toEqual({ date: '2026-03-01', time: '08:05:09' });
  for (const text of [undefined, '', 'x', '2026-03-01']) expect(parseServerTime(text)).toBeUndefined();
  expect(['2026-03-01', '2026-03-02'].map(weekdayOf)).toEqual([7, 1]);
});

const shop = { latitude: 41, longitude: 29 };
const none = { latitude: 0, longitude: 0 };
// 0.001 degrees of latitude are about 111.19 m, rounded to 111. The limit itself is already too
// far: 112 accepts this, 111 doesn't.
test.each`
  limit         | address                     | device                                 | near
  ${0}          | ${shop}                     | ${none}                                | ${'near'}
  ${Number.NaN} | ${shop}                     | ${none}                                | ${'near'}
  ${100}        | ${none}                     | ${none}                                | ${'near'}
  ${100}        | ${shop}                     | ${none}                                | ${'noDevicePosition'}
  ${100}        | ${{ ...shop, latitude: 0 }} | ${shop}                                | ${'incomplete'}
  ${112}        | ${shop}                     | ${{ latitude: 41.001, longitude: 29 }} | ${'near'}
  ${111}        | ${shop}                     | ${{ latitude: 41.001, longitude: 29 }} | ${{ metres: 111 }}
`('within $limit m: $near', ({ limit, address, device, near }) => {
  expect(nearness(limit, address, device)).toEqual(near);
});

test('visits outside the route are found until they have ended, and records are grouped by customer', () => {
  // The start of customer 1 is on the route and is ignored. For customer 2 the end replaces the
  // start as his address's last record, so just customer 10 stays open.
  expect(openVisitsOutsideRoute(visits('8/1 8/2/0 8/10/0 10/2/0')).map(one => one.carikartkodu)).toEqual([
    '10',
  ]);
  expect(groupByCustomer(visits('7 8/1 8/2 10/1 11')).map(group => group.length)).toEqual([1, 2, 1, 1]);
});

test('on a new phone the first kind of each document is a sale, not a purchase or a return', () => {
  const first = activityGroups
    .filter(({ screen }) => screen === 'Scf2201')
    .map(({ kinds }) => kinds[0]!.text);
  expect(first).toEqual(['Perakende Satış', 'Perakende Satış', 'Perakende Satış Faturası (Kasadan)']);
});

test('balances are computed as booked, with dispatch notes, and with orders', () => {
  const row = {
    borc_fatura_bilgi: '100.10,TL,3',
    borc_bankafisi_bilgi: '0.20',
    borcservisformu: '5',
    alacak_kasaislem_bilgi: '50.30,x',
    borc_irsaliye_bilgi: '10',
    alacak_irsaliye_bilgi: '1',
    teslimolmamissiparis_bilgi: '7,2',
  };
  // Booked: 100.10 + 0.20 + 5 - 50.30 = 55. With dispatch notes: 55 + 10 - 1 = 64. With orders: 55
  // + 7 - 2 = 60, which starts from the booked balance again.
  expect(Object.values(balancesOf(row)).map(String)).toEqual(['55', '64', '60']);
});
