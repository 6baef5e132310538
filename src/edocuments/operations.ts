import { changes } from '@/core/changes';
import { whileSending } from '@/core/info';
import { keyText, withKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import { type Io, inPeriod, outside } from '@/framework/io';
import type { Action, Cond, Ctx, Params, Right, Row } from '@/framework/list/types';
import { readCredit } from './credit';

/** Where a document stands until something is done to it. */
export interface Place {
  method: string;
  filters: Cond[];
}

export interface Operation {
  key: string;
  text: string;
  right?: Right;
  /** Asked before. */
  ask?: string | ((row: Row) => string);
  method: string;
  /** What the call carries; without it there is no call. `list`: the opened list that asks. */
  params(row: Row, io: Io, list?: string): Params | undefined | Promise<Params | undefined>;
  /** Said after a success, where the server's own words aren't enough. */
  done?(row: Row): string;
  /** Why it comes to nothing for this document, whatever the server replies. */
  fails?(row: Row, io: Io): string | undefined;
  /** Costs credit, or gives some back. */
  credit?: true;
  /** Must not happen twice: the document is read again before, and when no answer came. */
  once?: Place;
}

/** What tells that something has happened to a document. */
const TRACES = ['durum', 'zarfdurum', 'postakutusu', '_key_ent_fatura', '_key_ent_irsaliye'];
const differs = (a: Row, b: Row): boolean =>
  TRACES.some(name => String(a[name] ?? '') !== String(b[name] ?? ''));

/** The document as it is now; null when it has left its place, undefined when nobody can say. */
async function find({ method, filters }: Place, row: Row, io: Io): Promise<Row | null | undefined> {
  const query = {
    filters: filters.map(([field, operator, value]) => ({ field, operator, value })),
    sorts: [],
    params: { __where: [['_key', '=', row._key]] },
    limit: 10,
    offset: 0,
  };
  const rows = rowsOf(await io.call<Row[]>(method, query));
  // Others in its place tell nothing of it.
  return withKey(rows, row._key) ?? (rows && !rows.length ? null : undefined);
}

/** Without an answer: the document is still there, and has changed or left its place. */
async function happened(place: Place, before: Row, io: Io): Promise<boolean> {
  const after = await find({ ...place, filters: [] }, before, io);
  return Boolean(after && (differs(before, after) || (await find(place, before, io)) === null));
}

/** Documents on their way, and those whose last operation got no answer: 'sent' and 'lost'. */
const open = new Map<string, 'sent' | 'lost'>();

const LOST = 'Önceki gönderimin yanıtı gelmedi ve belge hâlâ burada görünüyor. Yeniden gönderilsin mi?';

/** False: nothing has changed, or nobody knows. */
export async function operate(o: Operation, row: Row, io: Io, list?: string): Promise<boolean> {
  const id = `${o.method} ${keyText(row._key)}`;
  if (open.get(id) === 'sent') {
    io.say('Bu belge için işlem sürüyor.');
    return false;
  }
  const question = typeof o.ask === 'function' ? o.ask(row) : o.ask;
  if (question && (await io.ask('Uyarı!', question, ['Evet', 'Vazgeç'], 'Warning')) !== 'Evet') return false;

  const now = o.once ? await find(o.once, row, io) : row;
  if (now === undefined) {
    io.say('Belgenin son durumu okunamadı, hiçbir şey gönderilmedi.', 'Error');
    return false;
  }
  if (now === null) {
    io.say('Belge artık burada değil: işlem yapılmış ya da belge değişmiş.');
    return true;
  }
  if (open.get(id) === 'lost' && !differs(row, now)) {
    if ((await io.ask('Uyarı!', LOST, ['Gönder', 'Vazgeç'], 'Warning')) !== 'Gönder') return false;
  }
  const params = await o.params(now, io, list);
  if (!params || open.get(id) === 'sent') return false;

  open.set(id, 'sent');
  const outcome = await whileSending(io.call(o.method, { params }));
  open.delete(id);
  const failure = o.fails?.(now, io);
  if (failure) {
    io.say(failure);
    return false;
  }
  if (outcome.state === 'refused' || (outcome.state === 'unknown' && outcome.unsent)) return false;
  if (outcome.state === 'unknown' && !(o.once && (await happened(o.once, now, io)))) {
    if (o.once) open.set(id, 'lost');
    io.say('Yanıt gelmedi: işlemin yapılıp yapılmadığı belli değil. Önce belgenin durumuna bakın.', 'Error');
    return false;
  }
  const told = outcome.state === 'done' ? outcome.reply.msg : 'Yanıt gelmedi, ama işlem yapılmış.';
  io.say(o.done?.(now) || told || 'İşlem tamamlandı.', 'Success');
  return true;
}

/** As an entry of a row's menu. The list is read again whatever came of it: the rows tell best. */
export const operation = (o: Operation): Action => ({
  key: o.key,
  text: o.text,
  right: o.right ?? true,
  async run(row, c: Ctx) {
    const io = inPeriod(outside, c.period);
    const done = await operate(o, row, io, c.componentId);
    if (done) changes.note();
    c.reload();
    if (done && o.credit) await readCredit(io);
  },
});

/** "YLD2026000000001 kodlu e-fatura arşivlendi." */
export const told =
  (number: string, text: string) =>
  (row: Row): string =>
    `${row[number]} ${translate._(text)}`;
