import { changes } from '@/core/changes';
import { data, type ListFilterEntry } from '@/core/data';
import { type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { mayBeDone, type Outcome, reasonOf, webservice } from '@/core/webservice';
import {
  inOrder,
  type RouteCustomer,
  type RouteDay,
  readTime,
  type ServerTime,
  type Visit,
  weekdayOf,
} from './day';

const NO_TIME = 'Sunucunun saati okunamadı.';
const UNSENT = 'Kayıt gönderilmedi. Girdiğiniz bilgiler duruyor.';
const UNHEARD =
  'Sunucudan yanıt alınamadı, kaydın yapıldığı kesin değil. Tekrar denediğinizde aynı kayıt iki kez oluşmaz.';

/** Read, or why not. */
export type Answer<T> = { value: T } | { reason: string };

export const answerOf = <T>(outcome: Outcome<T>): Answer<T> =>
  outcome.state === 'done' ? { value: outcome.reply.result as T } : { reason: reasonOf(outcome) };

const equals = (field: string, value: unknown): ListFilterEntry => ({ field, operator: '=', value });

async function list<T>(
  method: string,
  filters: ListFilterEntry[],
  limit = 500,
  sort?: { field: string; sorttype: 'ASC' | 'DESC' },
): Promise<Answer<T[]>> {
  const query = { filters, sorts: sort ? [sort] : [], params: {}, limit, offset: 0 };
  const answer = answerOf(await webservice.call<T[]>(method, query, { tells: true }));
  return 'value' in answer ? { value: answer.value ?? [] } : answer;
}

async function serverTime(): Promise<Answer<ServerTime>> {
  const answer = answerOf(
    await webservice.call<string>('sis_sistem_zamani_getir', { params: {} }, { tells: true }),
  );
  if ('reason' in answer) return answer;
  const value = readTime(answer.value);
  return value ? { value } : { reason: translate._(NO_TIME) };
}

const own = () => equals('_key_sis_kullanici', data.kullaniciKey);

const visitsOf = (date: string) =>
  list<Visit>(
    'dag_rota_ziyaret_listele',
    [own(), { field: 'tarih', operator: '<=', value: date }, { field: 'tarih', operator: '>=', value: date }],
    500,
    { field: 'saat', sorttype: 'ASC' },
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
      { tells: true },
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
  const now = await serverTime();
  if ('reason' in now) return now;
  const [customers, visits] = await Promise.all([customersOf(now.value.date), visitsOf(now.value.date)]);
  if ('reason' in customers) return customers;
  if ('reason' in visits) return visits;
  return { value: { ...now.value, customers: customers.value, visits: visits.value } };
}

/** The vehicle's last odometer reading, whoever drove it. */
export async function lastOdometer(): Promise<Answer<number>> {
  const rows = await list<Visit>(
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
const nameOf = (visit: NewVisit) => TELLING.map(field => keyText(visit[field])).join('/');

/** Sent without an answer, and when: they may be stored. */
const unheard = new Map<string, ServerTime>();

async function isStored(visit: NewVisit, sent: ServerTime): Promise<Answer<boolean>> {
  const visits = await visitsOf(sent.date);
  if ('reason' in visits) return visits;
  return {
    value: visits.value.some(
      one => one.saat >= sent.time && TELLING.every(field => sameKey(one[field], visit[field])),
    ),
  };
}

/** Stored, with the server's own words, or why not. Trying again never stores a record twice. */
export async function addVisit(visit: NewVisit): Promise<Answer<string>> {
  const now = await serverTime();
  if ('reason' in now) return { reason: `${now.reason}\n${translate._(UNSENT)}` };
  const name = nameOf(visit);
  const sent = unheard.get(name);
  if (sent) {
    const stored = await isStored(visit, sent);
    if ('reason' in stored) return { reason: translate._(UNHEARD) };
    unheard.delete(name);
    if (stored.value) {
      changes.note();
      return { value: '' };
    }
  }
  const { date: tarih, time: saat } = now.value;
  const kart = { ...visit, _key_sis_kullanici: data.kullaniciKey, tarih, saat };
  const outcome = await webservice.call('dag_rota_ziyaret_ekle', { kart }, { tells: true });
  if (outcome.state === 'done') {
    changes.note();
    return { value: outcome.reply.msg ?? '' };
  }
  const mayBeStored = mayBeDone(outcome);
  if (mayBeStored) unheard.set(name, now.value);
  return { reason: reasonOf(outcome, mayBeStored ? UNHEARD : UNSENT) };
}
