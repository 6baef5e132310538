import { MAY_NOT_LIST_USERS } from '@/core/backgroundData';
import { data, equalsFilter, type ListFilterEntry, userKeys } from '@/core/data';
import { formatDayAndTime } from '@/core/days';
import { type Key, keyOf, keyText } from '@/core/keys';
import { Observable } from '@/core/observable';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { PendingRequests } from '@/framework/sending/pendingRequests';
import { canNoLongerArrive, type PendingRequest, sendOnce } from '@/framework/sending/sendOnce';
import {
  parseServerTime,
  type RouteCustomer,
  type RouteDay,
  type ServerTime,
  type StoredVisit,
  sortByPlan,
  weekdayOf,
} from './routeDay';

const NO_SERVER_TIME = 'Sunucunun saati okunamadı.';
const STORED_TWICE =
  'Bağlantı kesilince ağ ziyareti yeniden göndermiş: iki kez kaydedildi. Fazlasını ofise sildirin.';
const NOT_SENT = 'Kayıt gönderilmedi. Girdiğiniz bilgiler duruyor.';
const NO_ANSWER =
  'Sunucudan yanıt alınamadı, kaydın yapıldığı kesin değil. Tekrar denediğinizde aynı kayıt iki kez oluşmaz.';

const STORED_WITHOUT = 'Ziyaret önceki denemenizle kaydedilmiş. Ondan sonra yazdıklarınız içinde değil:';

const EARLIER_VISIT_STORED = 'Ziyaret kaydınıza yanıt gelmemişti, ama kayıt yapılmış:';
const EARLIER_VISIT_LOST = 'Ziyaret kaydınıza yanıt gelmemişti ve kayıt yapılmamış:';

const NEW_DAY = 'Yeni bir gün başladı. Bugünün rotasıyla devam edin.';

/**
 * What the server has sent or, if it hasn't, why: a translated text that the caller shows. `refused`: the server has
 * received the call and said no.
 */
export type ValueOrReasonToShow<T> = { value: T } | { reason: string; refused?: true };

export const valueOrReason = <T>(outcome: CallOutcome<T>): ValueOrReasonToShow<T> =>
  outcome.state === 'done' ? { value: outcome.reply.result as T } : { reason: failureReason(outcome) };

/** Fetches at most `limit` rows from the user's fiscal period or the given one (`donem_kodu`). */
async function fetchRows<T>(
  method: string,
  filters: ListFilterEntry[],
  limit = 500,
  sort?: { field: string; sorttype: 'ASC' | 'DESC' },
  donem_kodu = data.donem_kodu,
): Promise<ValueOrReasonToShow<T[]>> {
  const query = { filters, sorts: sort ? [sort] : [], params: {}, limit, offset: 0, donem_kodu };
  const answer = valueOrReason(await webservice.call<T[]>(method, query, { callerShowsRefusal: true }));
  return 'value' in answer ? { value: answer.value ?? [] } : answer;
}

async function fetchServerTime(): Promise<ValueOrReasonToShow<ServerTime>> {
  const answer = valueOrReason(
    await webservice.call<string>('sis_sistem_zamani_getir', { params: {} }, { callerShowsRefusal: true }),
  );
  if ('reason' in answer) return answer;
  const value = parseServerTime(answer.value);
  return value ? { value } : { reason: translate._(NO_SERVER_TIME) };
}

/** Returns the condition for records of the logged-in user. */
const userFilter = () => equalsFilter('_key_sis_kullanici', data.kullaniciKey);

/**
 * Fetches what the user has recorded on a day, in the order of time: starts and ends of the day and of visits, and
 * documents made on the way. `period`: number of the fiscal period, if it isn't the present one.
 */
const fetchVisits = (date: string, period?: number): Promise<ValueOrReasonToShow<StoredVisit[]>> =>
  fetchRows<StoredVisit>(
    'dag_rota_ziyaret_listele',
    [
      userFilter(),
      { field: 'tarih', operator: '<=', value: date },
      { field: 'tarih', operator: '>=', value: date },
    ],
    500,
    { field: 'saat', sorttype: 'ASC' },
    period,
  );

/**
 * Fetches the customers of the user's route for a day, in the planned order. [] if he has no active route then; if he
 * has several, only the first counts.
 */
async function fetchRouteCustomers(date: string): Promise<ValueOrReasonToShow<RouteCustomer[]>> {
  const routes = await fetchRows<{ _key: Key }>(
    'dag_rota_listele',
    [
      userFilter(),
      { field: 'baslangictarihi', operator: '<=', value: date },
      { field: 'bitistarihi', operator: '>=', value: date },
      equalsFilter(`gun${weekdayOf(date)}`, 't'),
      equalsFilter('durum', 'A'),
    ],
    1,
  );
  if ('reason' in routes) return routes;
  const [route] = routes.value;
  if (!route) return { value: [] };
  const answer = valueOrReason(
    await webservice.call<{ m_cariler?: RouteCustomer[] }>(
      'dag_rota_getir',
      { key: route._key },
      { callerShowsRefusal: true },
    ),
  );
  if ('reason' in answer) return answer;
  // The server sends the route as a key or as a record.
  const customers = (answer.value?.m_cariler ?? []).map(one => ({
    ...one,
    _key_dag_rota: keyOf(one._key_dag_rota) ?? route._key,
  }));
  return { value: sortByPlan(customers) };
}

/**
 * Fetches the user's day: the server's time, the customers of today's route, and what he has recorded. Returns only a
 * reason if any part is missing, because with half of it a day could be started twice. Also finds out what became of
 * earlier visits that got no answer, and tells him about those of earlier days.
 */
export async function fetchDay(): Promise<ValueOrReasonToShow<RouteDay>> {
  if (!userKeys().length) return { reason: translate._(MAY_NOT_LIST_USERS) };
  const now = await fetchServerTime();
  if ('reason' in now) return now;
  const [customers, visits] = await Promise.all([
    fetchRouteCustomers(now.value.date),
    fetchVisits(now.value.date),
  ]);
  if ('reason' in customers) return customers;
  if ('reason' in visits) return visits;
  for (const [identity, sent] of Object.entries(await unansweredVisits.readAll()))
    if (sent.day)
      await resolveUnansweredVisit(identity, sent, now.value.date === sent.date ? visits.value : undefined);
  return { value: { ...now.value, customers: customers.value, visits: visits.value } };
}

/**
 * Finds out whether a visit that got no answer is stored, and forgets the note of it once that is certain; if the
 * server doesn't answer, the next time. For an earlier day, tells the user the result, because that visit can't be
 * entered any more. `visitsOfToday` is given for a visit of today: then he is told nothing.
 */
async function resolveUnansweredVisit(
  identity: string,
  sent: SentVisit,
  visitsOfToday?: readonly StoredVisit[],
): Promise<void> {
  const answer = visitsOfToday ? { value: visitsOfToday } : await fetchVisits(sent.date, sent.period);
  if ('reason' in answer) return;
  const [found] = findStored(identity, sent, answer.value);
  if (!found && (visitsOfToday || !canNoLongerArrive(sent))) return;
  await unansweredVisits.set(identity);
  if (visitsOfToday) return;
  const what = [formatDayAndTime(`${sent.date} ${sent.time}`), found?.islemturuack, found?.cariunvan];
  const text = `${translate._(found ? EARLIER_VISIT_STORED : EARLIER_VISIT_LOST)}\n${what.filter(Boolean).join(' · ')}`;
  void appServices.askUser('Uyarı!', text, ['Tamam'], found ? 'Success' : 'Warning');
}

/**
 * Fetches the highest odometer reading ever recorded for the user's vehicle, in whole kilometres, whoever has entered
 * it. 0 if there is none.
 */
export async function fetchLastOdometer(): Promise<ValueOrReasonToShow<number>> {
  const rows = await fetchRows<StoredVisit>(
    'dag_rota_ziyaret_listele',
    [equalsFilter('_key_scf_sevkaraci', data.ontanimli__key_scf_sevkaraci)],
    1,
    { field: 'arackm', sorttype: 'DESC' },
  );
  return 'reason' in rows ? rows : { value: Math.round(Number(rows.value[0]?.arackm) || 0) };
}

/**
 * Something that is recorded on a route: start or end of the day or of a visit, or a document that was made
 * (`_key_islem`). `saveVisit` adds user, day and time. Devices store it, so its fields keep their names.
 */
export interface NewVisit {
  _key_dag_rota: Key;
  islemturu: string;
  latitude: number;
  longitude: number;
  note: string;
  _key_islem?: Key;
  _key_scf_carikart?: Key;
  _key_scf_carikart_adresleri?: string;
  _key_scf_sevkaraci?: Key;
  arackm?: string;
}

/** Fields that a visit and its stored record have in common. */
const IDENTITY_FIELDS = [
  'islemturu',
  '_key_dag_rota',
  '_key_islem',
  '_key_scf_carikart',
  '_key_scf_carikart_adresleri',
] as const;
/**
 * Returns a text by which a visit is recognised among the stored ones: its kind, route, document, customer and address.
 */
const identityOf = (visit: Pick<StoredVisit, (typeof IDENTITY_FIELDS)[number]> | NewVisit) =>
  IDENTITY_FIELDS.map(field => keyText(visit[field])).join('/');

/**
 * The note, on the device, of a visit that was sent and not answered. Devices store it, so its fields keep their
 * names.
 */
interface SentVisit extends PendingRequest, ServerTime {
  /** The day to which the visit belongs, if it can't be saved later. Without it the visit waits in `visitOutbox`. */
  day?: string;
  /** Number of the fiscal period to which the visit was sent. */
  period: number;
}

/** Notes of visits that were sent and not answered, by `identityOf`. */
const unansweredVisits = new PendingRequests<SentVisit>('visit', 'Ziyaret');
/** Returns those of the stored visits that are the one which was sent at this time. */
const findStored = (identity: string, { time }: ServerTime, visits: readonly StoredVisit[]): StoredVisit[] =>
  visits.filter(one => one.saat >= time && identityOf(one) === identity);

/** Returns what the user has typed since the try that was stored: his note and "120 km", as far as they differ. */
const inputNotStored = (found: StoredVisit, { note, arackm }: NewVisit): string[] => [
  ...(note.trim() === String(found.note ?? '').trim() ? [] : [note || '-']),
  ...(arackm === undefined || Number(arackm) === Number(found.arackm) ? [] : [`${arackm} km`]),
];

/** Visits that were saved since the day was loaded last, which `RouteDay` lacks. */
export const visitsSinceLoad = new Observable<readonly StoredVisit[]>([]);

/**
 * Saves a visit with the server's time, and once at most, however often it is tried. Returns a reason also if nobody
 * knows whether it is stored. If an earlier try turns out to be stored, nothing is sent, and the user is told which of
 * his later input is missing there. `day`: the only day on which it may be saved.
 */
export async function saveVisit(visit: NewVisit, day?: string): Promise<ValueOrReasonToShow<true>> {
  const identity = identityOf(visit);
  let reason = '';
  let visitToSend: object = visit;
  const earlierTry = await unansweredVisits.read(identity);
  const result = await sendOnce<SentVisit>({
    earlierTry: earlierTry?.day === day ? earlierTry : undefined,
    async prepare() {
      const now = await fetchServerTime();
      if ('reason' in now) {
        reason = `${now.reason}\n${translate._(NOT_SENT)}`;
        return undefined;
      }
      const { date: tarih, time: saat } = now.value;
      if (day && day !== tarih) {
        reason = translate._(NEW_DAY);
        return undefined;
      }
      visitToSend = { ...visit, _key_sis_kullanici: data.kullaniciKey, tarih, saat };
      return { ...now.value, period: Number(data.donem_kodu), ...(day && { day }) };
    },
    notePending: sent => unansweredVisits.set(identity, sent),
    send: () => webservice.call('dag_rota_ziyaret_ekle', { kart: visitToSend }, { callerShowsRefusal: true }),
    async find(sent) {
      const visits = await fetchVisits(sent.date, sent.period);
      return 'reason' in visits ? undefined : { matches: findStored(identity, sent, visits.value) };
    },
    askWhichRecord: async () => undefined,
    onDuplicates: () => void appServices.askUser('Uyarı!', STORED_TWICE, ['Tamam'], 'Warning'),
  });
  if (result.state === 'stored') {
    const missing = result.recoveredRecord
      ? inputNotStored(result.recoveredRecord as StoredVisit, visit)
      : [];
    if (missing.length)
      await appServices.askUser(
        'Uyarı!',
        [translate._(STORED_WITHOUT), ...missing].join('\n'),
        ['Tamam'],
        'Warning',
      );
    await unansweredVisits.set(identity);
    savedChanges.reloadLists();
    visitsSinceLoad.set([...visitsSinceLoad.get(), (result.recoveredRecord ?? visitToSend) as StoredVisit]);
    return { value: true };
  }
  if (result.state === 'stopped') return { reason };
  if (result.state === 'refused')
    return { reason: result.reasons.join('\n') || translate._(NOT_SENT), refused: true };
  return { reason: translate._(result.state === 'unsent' ? NOT_SENT : NO_ANSWER) };
}
