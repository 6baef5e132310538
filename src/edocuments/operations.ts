import { showWhileSending } from '@/core/infoPanel';
import { findRowByKey, hasKey, keyText } from '@/core/keys';
import type { AnyElectronicDocumentRow } from '@/core/records/edocuments';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import { type AppServices, appServices, servicesForPeriod } from '@/framework/appServices';
import { toFilterEntry } from '@/framework/list/listRequest';
import { ownerName } from '@/framework/list/standardActions';
import type { Condition, ListAction, ListContext, Params, Right, Row } from '@/framework/list/types';
import { ONLY_USER_KNOWS } from '@/framework/sending/findSentRecord';
import { PendingRequests } from '@/framework/sending/pendingRequests';
import { type PendingRequest, sendOnce } from '@/framework/sending/sendOnce';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { readCredit } from './credit';

/** Where a document stands until something is done to it. */
export interface Place {
  method: string;
  filters: Condition[];
}

export interface Operation<R extends Row = Row> {
  key: string;
  text: string;
  right?: Right;
  /** The column by which people know the document. */
  number: keyof R & string;
  /** Asked before, under the document's number; nothing for one that it isn't meant for. */
  ask?: string | ((row: R) => string | undefined);
  method: string;
  /** What the call carries; without it there is no call. `list`: the opened list that asks. */
  params(row: R, app: AppServices, list?: string): Params | undefined | Promise<Params | undefined>;
  /** Said after a success, where the server's own words aren't enough; a text stands behind the document's number. */
  done?: string | ((row: R) => string);
  /** Why it comes to nothing for this document, whatever the server replies: said behind its number. */
  fails?(row: R, app: AppServices): string | undefined;
  /** Costs credit, or gives some back. */
  credit?: true;
  /** The document is read again here before anything is done to it. */
  place?: Place;
  /**
   * Must not happen twice: the state by which a document shows that it has happened, whoever did it. Where there is none
   * only the server's answer tells.
   */
  became?(row: R): boolean;
}

/** No draft any more, and known to the integrator under the key in this field. */
export const isSent = (
  row: AnyElectronicDocumentRow,
  integrator: '_key_ent_fatura' | '_key_ent_irsaliye',
): boolean => !['2', 'I'].includes(String(row.durum)) && hasKey(row[integrator]);

/** "YLD2026000000001 kodlu e-fatura arşivlendi." */
const told = (row: Row, number: string, text: string): string => `${row[number]} ${translate._(text)}`;

/** How a question names a document: whose it is, and its number, which the question's text can go on from. */
export const nameIn = (row: Row, number: string): string =>
  [ownerName(row, row[number]), row[number]].filter(Boolean).join('\n');

/** The document as it is now; null when it has left its place, undefined when nobody can say. */
async function find<R extends Row>(
  { method, filters }: Place,
  row: Row,
  app: AppServices,
): Promise<R | null | undefined> {
  const query = {
    filters: filters.map(toFilterEntry),
    sorts: [],
    params: { __where: [['_key', '=', row._key]] },
    limit: 10,
    offset: 0,
  };
  const rows = rowsOf(await app.callServer<R[]>(method, query));
  // Others in its place tell nothing of it.
  return findRowByKey(rows, row._key) ?? (rows && !rows.length ? null : undefined);
}

interface SentDocument extends PendingRequest {
  row: Row;
}
const unheard = new PendingRequests<SentDocument>('edocument', 'E-Belge');
const sending = new Set<string>();

const LOST = 'Önceki gönderimin yanıtı gelmedi ve belge hâlâ burada görünüyor. Yeniden gönderilsin mi?';

/** False: nothing has changed, or nobody knows. */
export async function operate<R extends Row>(
  o: Operation<R>,
  row: R,
  app: AppServices,
  list?: string,
): Promise<boolean> {
  const id = `${o.method} ${keyText(row._key)}`;
  if (sending.has(id)) {
    app.showMessage('Bu belge için işlem sürüyor.');
    return false;
  }
  const { place, became } = o;
  const once = !!became;
  const about = (question: string) => `${nameIn(row, o.number)}\n${translate._(question)}`;
  const question = typeof o.ask === 'function' ? o.ask(row) : o.ask;
  if (question && (await app.askUser('Uyarı!', about(question), ['Evet', 'Vazgeç'], 'Warning')) !== 'Evet')
    return false;

  let now: R | null | undefined = row;
  let params: Params | undefined;
  const fate = await sendOnce<SentDocument>({
    earlierTry: once ? await unheard.read(id) : undefined,
    async prepare() {
      if (place) now = await waitWithProgress('Belge Yükleniyor', find<R>(place, row, app));
      if (now === undefined)
        app.showMessage('Belgenin son durumu okunamadı, hiçbir şey gönderilmedi.', 'Error');
      if (now === null) app.showMessage('Belge artık burada değil: işlem yapılmış ya da belge değişmiş.');
      params = now ? await o.params(now, app, list) : undefined;
      if (!now || !params || sending.has(id)) return undefined;
      sending.add(id);
      return { row: { _key: row._key } };
    },
    notePending: async sent => {
      if (once) await unheard.set(id, sent);
    },
    send: () => showWhileSending(app.callServer(o.method, { params })),
    async find(sent) {
      const after = place && became && (await find<R>({ ...place, filters: [] }, sent.row, app));
      return after && became!(after) ? { matches: [after] } : ONLY_USER_KNOWS;
    },
    askWhichRecord: async () =>
      (await app.askUser('Uyarı!', about(LOST), ['Gönder', 'Vazgeç'], 'Warning')) === 'Gönder'
        ? 'missing'
        : undefined,
  });
  // Nothing went out from here: if it is on its way, another tap has sent it.
  if (fate.state === 'stopped') return now === null;
  sending.delete(id);
  const failure = params && o.fails?.(now!, app);
  if (failure) app.showMessage(told(row, o.number, failure));
  // What the server refuses says the call itself.
  if (fate.state === 'refused' && !fate.reply.code) app.showMessage(fate.reasons, 'Error');
  if (fate.state === 'stored' && once) await unheard.set(id);
  if (failure || fate.state === 'refused' || fate.state === 'unsent') return false;
  if (fate.state === 'unknown') {
    app.showMessage(['Yanıt gelmedi: yapıldı mı, belgenin durumuna bakın.', nameIn(row, o.number)], 'Error');
    return false;
  }
  const reply = fate.recoveredRecord ? 'Yanıt gelmedi, ama işlem yapılmış.' : fate.reply.msg;
  const said = typeof o.done === 'string' ? told(row, o.number, o.done) : o.done?.(row);
  app.showMessage(said || reply || 'İşlem tamamlandı.', 'Success');
  return true;
}

/** As an entry of a row's menu. The list is read again whatever came of it: the rows tell best. */
export const operation = <R extends Row>(o: Operation<R>): ListAction<R> => ({
  key: o.key,
  text: o.text,
  right: o.right ?? true,
  rowState: o.place && 'listed',
  async run(row, list: ListContext) {
    const app = servicesForPeriod(appServices, list.fiscalPeriod);
    const done = await operate(o, row, app, list.componentId);
    if (done) savedChanges.reloadLists();
    list.reload();
    if (done && o.credit) await readCredit(app);
  },
});
