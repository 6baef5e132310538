import { MAY_NOT_LIST_USERS } from '@/core/backgroundData';
import { data, type ListFilterEntry, userKeys } from '@/core/data';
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
  inOrder,
  type RouteCustomer,
  type RouteDay,
  readTime,
  type ServerTime,
  type StoredVisit,
  weekdayOf,
} from './day';

const NO_TIME = 'Sunucunun saati okunamadı.';
const TWICE =
  'Bağlantı kesilince ağ ziyareti yeniden göndermiş: iki kez kaydedildi. Fazlasını ofise sildirin.';
const UNSENT = 'Kayıt gönderilmedi. Girdiğiniz bilgiler duruyor.';
const UNHEARD =
  'Sunucudan yanıt alınamadı, kaydın yapıldığı kesin değil. Tekrar denediğinizde aynı kayıt iki kez oluşmaz.';

const WITHOUT = 'Ziyaret önceki denemenizle kaydedilmiş. Ondan sonra yazdıklarınız içinde değil:';

const FOUND = 'Ziyaret kaydınıza yanıt gelmemişti, ama kayıt yapılmış:';
const LOST = 'Ziyaret kaydınıza yanıt gelmemişti ve kayıt yapılmamış:';

const NEW_DAY = 'Yeni bir gün başladı. Bugünün rotasıyla devam edin.';

/** Read, or why not. `refused`: the server heard it and said no. */
export type Answer<T> = { value: T } | { reason: string; refused?: true };

export const answerOf = <T>(outcome: CallOutcome<T>): Answer<T> =>
  outcome.state === 'done' ? { value: outcome.reply.result as T } : { reason: failureReason(outcome) };

const equals = (field: string, value: unknown): ListFilterEntry => ({ field, operator: '=', value });

async function list<T>(
  method: string,
  filters: ListFilterEntry[],
  limit = 500,
  sort?: { field: string; sorttype: 'ASC' | 'DESC' },
  donem_kodu = data.donem_kodu,
): Promise<Answer<T[]>> {
  const query = { filters, sorts: sort ? [sort] : [], params: {}, limit, offset: 0, donem_kodu };
  const answer = answerOf(await webservice.call<T[]>(method, query, { callerShowsRefusal: true }));
  return 'value' in answer ? { value: answer.value ?? [] } : answer;
}

async function serverTime(): Promise<Answer<ServerTime>> {
  const answer = answerOf(
    await webservice.call<string>('sis_sistem_zamani_getir', { params: {} }, { callerShowsRefusal: true }),
  );
  if ('reason' in answer) return answer;
  const value = readTime(answer.value);
  return value ? { value } : { reason: translate._(NO_TIME) };
}

const own = () => equals('_key_sis_kullanici', data.kullaniciKey);

const visitsOf = (date: string, period?: number) =>
  list<StoredVisit>(
    'dag_rota_ziyaret_listele',
    [own(), { field: 'tarih', operator: '<=', value: date }, { field: 'tarih', operator: '>=', value: date }],
    500,
    { field: 'saat', sorttype: 'ASC' },
    period,
  );

async function customersOf(date: string): Promise<Answer<RouteCustomer[]>> {
  const routes = await list<{ _key: Key }>(
    'dag_rota_listele',
    [
      own(),
      { field: 'baslangictarihi', operator: '<=', value: date },
      { field: 'bitistarihi', operator: '>=', value: date },
      equals(`gun${weekdayOf(date)}`, 't'),
      equals('durum', 'A'),
    ],
    1,
  );
  if ('reason' in routes) return routes;
  const [route] = routes.value;
  if (!route) return { value: [] };
  const answer = answerOf(
    await webservice.call<{ m_cariler?: RouteCustomer[] }>(
      'dag_rota_getir',
      { key: route._key },
      { callerShowsRefusal: true },
    ),
  );
  if ('reason' in answer) return answer;
  // A reference comes as a key or as the record itself.
  const customers = (answer.value?.m_cariler ?? []).map(one => ({
    ...one,
    _key_dag_rota: keyOf(one._key_dag_rota) ?? route._key,
  }));
  return { value: inOrder(customers) };
}

/** All of it or nothing: half a day would let somebody start it twice, or end it too early. */
export async function readDay(): Promise<Answer<RouteDay>> {
  if (!userKeys().length) return { reason: translate._(MAY_NOT_LIST_USERS) };
  const now = await serverTime();
  if ('reason' in now) return now;
  const [customers, visits] = await Promise.all([customersOf(now.value.date), visitsOf(now.value.date)]);
  if ('reason' in customers) return customers;
  if ('reason' in visits) return visits;
  for (const [name, sent] of Object.entries(await unheard.readAll()))
    if (sent.day) await settle(name, sent, now.value.date === sent.date ? visits.value : undefined);
  return { value: { ...now.value, customers: customers.value, visits: visits.value } };
}

/** A visit of an earlier day can't be entered any more, so its user is told what has become of it. */
async function settle(name: string, sent: SentVisit, todays?: readonly StoredVisit[]): Promise<void> {
  const answer = todays ? { value: todays } : await visitsOf(sent.date, sent.period);
  if ('reason' in answer) return;
  const [found] = storedOf(name, sent, answer.value);
  if (!found && (todays || !canNoLongerArrive(sent))) return;
  await unheard.set(name);
  if (todays) return;
  const what = [formatDayAndTime(`${sent.date} ${sent.time}`), found?.islemturuack, found?.cariunvan];
  const text = `${translate._(found ? FOUND : LOST)}\n${what.filter(Boolean).join(' · ')}`;
  void appServices.askUser('Uyarı!', text, ['Tamam'], found ? 'Success' : 'Warning');
}

/** The vehicle's last odometer reading, whoever drove it. */
export async function lastOdometer(): Promise<Answer<number>> {
  const rows = await list<StoredVisit>(
    'dag_rota_ziyaret_listele',
    [equals('_key_scf_sevkaraci', data.ontanimli__key_scf_sevkaraci)],
    1,
    { field: 'arackm', sorttype: 'DESC' },
  );
  return 'reason' in rows ? rows : { value: Math.round(Number(rows.value[0]?.arackm) || 0) };
}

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

const TELLING = [
  'islemturu',
  '_key_dag_rota',
  '_key_islem',
  '_key_scf_carikart',
  '_key_scf_carikart_adresleri',
] as const;
const nameOf = (visit: Pick<StoredVisit, (typeof TELLING)[number]> | NewVisit) =>
  TELLING.map(field => keyText(visit[field])).join('/');

interface SentVisit extends PendingRequest, ServerTime {
  /** Given where it belongs to that day only. What waits to be sent is looked for until it is there. */
  day?: string;
  /** The books that it went to. */
  period: number;
}

const unheard = new PendingRequests<SentVisit>('visit', 'Ziyaret');
const storedOf = (name: string, { time }: ServerTime, visits: readonly StoredVisit[]): StoredVisit[] =>
  visits.filter(one => one.saat >= time && nameOf(one) === name);

/** What was typed after the try that was stored. */
const missingIn = (found: StoredVisit, { note, arackm }: NewVisit): string[] => [
  ...(note.trim() === String(found.note ?? '').trim() ? [] : [note || '-']),
  ...(arackm === undefined || Number(arackm) === Number(found.arackm) ? [] : [`${arackm} km`]),
];

/** What was stored from here since the day was read: its list doesn't know it yet. */
export const stored = new Observable<readonly StoredVisit[]>([]);

/**
 * Stored, with the server's own words, or why not. Trying again never stores a record twice. What belongs to a `day` isn't
 * written to the next one, whose list was never shown.
 */
export async function addVisit(visit: NewVisit, day?: string): Promise<Answer<true>> {
  const name = nameOf(visit);
  let reason = '';
  let kart: object = visit;
  const last = await unheard.read(name);
  const fate = await sendOnce<SentVisit>({
    earlierTry: last?.day === day ? last : undefined,
    async prepare() {
      const now = await serverTime();
      if ('reason' in now) {
        reason = `${now.reason}\n${translate._(UNSENT)}`;
        return undefined;
      }
      const { date: tarih, time: saat } = now.value;
      if (day && day !== tarih) {
        reason = translate._(NEW_DAY);
        return undefined;
      }
      kart = { ...visit, _key_sis_kullanici: data.kullaniciKey, tarih, saat };
      return { ...now.value, period: Number(data.donem_kodu), ...(day && { day }) };
    },
    notePending: sent => unheard.set(name, sent),
    send: () => webservice.call('dag_rota_ziyaret_ekle', { kart }, { callerShowsRefusal: true }),
    async find(sent) {
      const visits = await visitsOf(sent.date, sent.period);
      return 'reason' in visits ? undefined : { matches: storedOf(name, sent, visits.value) };
    },
    askWhichRecord: async () => undefined,
    onDuplicates: () => void appServices.askUser('Uyarı!', TWICE, ['Tamam'], 'Warning'),
  });
  if (fate.state === 'stored') {
    const missing = fate.recoveredRecord ? missingIn(fate.recoveredRecord as StoredVisit, visit) : [];
    if (missing.length)
      await appServices.askUser(
        'Uyarı!',
        [translate._(WITHOUT), ...missing].join('\n'),
        ['Tamam'],
        'Warning',
      );
    await unheard.set(name);
    savedChanges.reloadLists();
    stored.set([...stored.get(), (fate.recoveredRecord ?? kart) as StoredVisit]);
    return { value: true };
  }
  if (fate.state === 'stopped') return { reason };
  if (fate.state === 'refused')
    return { reason: fate.reasons.join('\n') || translate._(UNSENT), refused: true };
  return { reason: translate._(fate.state === 'unsent' ? UNSENT : UNHEARD) };
}
