import { changes } from '@/core/changes';
import { whileSending } from '@/core/info';
import { keyText, withKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import { deliver, type Sent } from '@/framework/delivery/deliver';
import { Marks } from '@/framework/delivery/marks';
import { NOBODY } from '@/framework/delivery/traces';
import { type Io, inPeriod, outside } from '@/framework/io';
import type { Action, Cond, Ctx, Params, Right, Row } from '@/framework/list/types';
import { during } from '@/ui/dialogs/during';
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

/** Without an answer: whether the document, which is still there, has changed or left its place. */
async function happened(place: Place, before: Row, io: Io): Promise<boolean> {
  const after = await find({ ...place, filters: [] }, before, io);
  return !!after && (differs(before, after) || (await find(place, before, io)) === null);
}

interface SentDocument extends Sent {
  /** What it was before. */
  row: Row;
}
const unheard = new Marks<SentDocument>('edocument');
const sending = new Set<string>();

const LOST = 'Önceki gönderimin yanıtı gelmedi ve belge hâlâ burada görünüyor. Yeniden gönderilsin mi?';

/** False: nothing has changed, or nobody knows. */
export async function operate(o: Operation, row: Row, io: Io, list?: string): Promise<boolean> {
  const id = `${o.method} ${keyText(row._key)}`;
  if (sending.has(id)) {
    io.say('Bu belge için işlem sürüyor.');
    return false;
  }
  const question = typeof o.ask === 'function' ? o.ask(row) : o.ask;
  if (question && (await io.ask('Uyarı!', question, ['Evet', 'Vazgeç'], 'Warning')) !== 'Evet') return false;

  const { once } = o;
  let now: Row | null | undefined = row;
  let params: Params | undefined;
  const fate = await deliver<SentDocument>({
    before: once && (await unheard.get(id)),
    async now() {
      if (once) now = await during('Belge Yükleniyor', find(once, row, io));
      if (now === undefined) io.say('Belgenin son durumu okunamadı, hiçbir şey gönderilmedi.', 'Error');
      if (now === null) io.say('Belge artık burada değil: işlem yapılmış ya da belge değişmiş.');
      params = now ? await o.params(now, io, list) : undefined;
      if (!now || !params || sending.has(id)) return undefined;
      sending.add(id);
      return { row: Object.fromEntries(['_key', ...TRACES].map(name => [name, now![name]])) };
    },
    mark: async sent => {
      if (once) await unheard.set(id, sent);
    },
    send: () => whileSending(io.call(o.method, { params })),
    async find(sent) {
      const isDone = once && (await happened(once, sent.row, io));
      return isDone ? { own: [sent.row] } : NOBODY;
    },
    ask: async () =>
      (await io.ask('Uyarı!', LOST, ['Gönder', 'Vazgeç'], 'Warning')) === 'Gönder' ? 'missing' : undefined,
  });
  sending.delete(id);
  if (fate.state === 'stopped') return now === null;
  const failure = params && o.fails?.(now!, io);
  if (failure) io.say(failure);
  // What the server refuses says the call itself.
  if (fate.state === 'refused' && !fate.reply.code) io.say(fate.reasons, 'Error');
  if (fate.state === 'stored' && once) await unheard.set(id);
  if (failure || fate.state === 'refused' || fate.state === 'missing') return false;
  if (fate.state === 'unknown') {
    io.say('Yanıt gelmedi: işlemin yapılıp yapılmadığı belli değil. Önce belgenin durumuna bakın.', 'Error');
    return false;
  }
  const told = fate.unheard ? 'Yanıt gelmedi, ama işlem yapılmış.' : fate.reply.msg;
  io.say(o.done?.(now!) || told || 'İşlem tamamlandı.', 'Success');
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
