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
import { refreshCredit } from './creditHeader';

/** Where a document stands until something is done to it. */
export interface DocumentQuery {
  method: string;
  filters: Condition[];
}

export interface EDocumentAction<R extends Row = Row> {
  key: string;
  text: string;
  right?: Right;
  /** The column by which people know the document. */
  numberField: keyof R & string;
  /** Asked before, under the document's number; nothing for one that it isn't meant for. */
  question?: string | ((row: R) => string | undefined);
  method: string;
  /** What the call carries; without it there is no call. `list`: the opened list that asks. */
  createParams(row: R, app: AppServices, listId?: string): Params | undefined | Promise<Params | undefined>;
  /** Said after a success, where the server's own words aren't enough; a text stands behind the document's number. */
  successText?: string | ((row: R) => string);
  /** Why it comes to nothing for this document, whatever the server replies: said behind its number. */
  findFailure?(row: R, app: AppServices): string | undefined;
  /** Costs credit, or gives some back. */
  changesCredit?: true;
  /** The document is read again here before anything is done to it. */
  mustBeIn?: DocumentQuery;
  /**
   * Must not happen twice: the state by which a document shows that it has happened, whoever did it. Where there is none
   * only the server's answer tells.
   */
  isDone?(row: R): boolean;
}

/** No draft any more, and known to the integrator under the key in this field. */
export const isSent = (
  row: AnyElectronicDocumentRow,
  integratorKeyField: '_key_ent_fatura' | '_key_ent_irsaliye',
): boolean => !['2', 'I'].includes(String(row.durum)) && hasKey(row[integratorKeyField]);

/** "YLD2026000000001 kodlu e-fatura arşivlendi." */
const textWithNumber = (row: Row, numberField: string, text: string): string =>
  `${row[numberField]} ${translate._(text)}`;

/** How a question names a document: whose it is, and its number, which the question's text can go on from. */
export const describeEDocument = (row: Row, numberField: string): string =>
  [ownerName(row, row[numberField]), row[numberField]].filter(Boolean).join('\n');

/** The document as it is now; null when it has left its place, undefined when nobody can say. */
async function fetchCurrentRow<R extends Row>(
  { method, filters }: DocumentQuery,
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
const pendingRequests = new PendingRequests<SentDocument>('edocument', 'E-Belge');
const idsBeingSent = new Set<string>();

const SEND_AGAIN_QUESTION =
  'Önceki gönderimin yanıtı gelmedi ve belge hâlâ burada görünüyor. Yeniden gönderilsin mi?';

/** False: nothing has changed, or nobody knows. */
export async function runAction<R extends Row>(
  action: EDocumentAction<R>,
  row: R,
  app: AppServices,
  listId?: string,
): Promise<boolean> {
  const id = `${action.method} ${keyText(row._key)}`;
  if (idsBeingSent.has(id)) {
    app.showMessage('Bu belge için işlem sürüyor.');
    return false;
  }
  const { mustBeIn, isDone } = action;
  const isSentOnceOnly = !!isDone;
  const withDocument = (question: string) =>
    `${describeEDocument(row, action.numberField)}\n${translate._(question)}`;
  const question = typeof action.question === 'function' ? action.question(row) : action.question;
  if (
    question &&
    (await app.askUser('Uyarı!', withDocument(question), ['Evet', 'Vazgeç'], 'Warning')) !== 'Evet'
  )
    return false;

  let currentRow: R | null | undefined = row;
  let params: Params | undefined;
  const result = await sendOnce<SentDocument>({
    earlierTry: isSentOnceOnly ? await pendingRequests.read(id) : undefined,
    async prepare() {
      if (mustBeIn)
        currentRow = await waitWithProgress('Belge Yükleniyor', fetchCurrentRow<R>(mustBeIn, row, app));
      if (currentRow === undefined)
        app.showMessage('Belgenin son durumu okunamadı, hiçbir şey gönderilmedi.', 'Error');
      if (currentRow === null)
        app.showMessage('Belge artık burada değil: işlem yapılmış ya da belge değişmiş.');
      params = currentRow ? await action.createParams(currentRow, app, listId) : undefined;
      if (!currentRow || !params || idsBeingSent.has(id)) return undefined;
      idsBeingSent.add(id);
      return { row: { _key: row._key } };
    },
    notePending: async sent => {
      if (isSentOnceOnly) await pendingRequests.set(id, sent);
    },
    send: () => showWhileSending(app.callServer(action.method, { params })),
    async find(sent) {
      const rowAfterwards =
        mustBeIn && isDone && (await fetchCurrentRow<R>({ ...mustBeIn, filters: [] }, sent.row, app));
      return rowAfterwards && isDone!(rowAfterwards) ? { matches: [rowAfterwards] } : ONLY_USER_KNOWS;
    },
    askWhichRecord: async () =>
      (await app.askUser('Uyarı!', withDocument(SEND_AGAIN_QUESTION), ['Gönder', 'Vazgeç'], 'Warning')) ===
      'Gönder'
        ? 'missing'
        : undefined,
  });
  // Nothing went out from here: if it is on its way, another tap has sent it.
  if (result.state === 'stopped') return currentRow === null;
  idsBeingSent.delete(id);
  const failure = params && action.findFailure?.(currentRow!, app);
  if (failure) app.showMessage(textWithNumber(row, action.numberField, failure));
  // What the server refuses says the call itself.
  if (result.state === 'refused' && !result.reply.code) app.showMessage(result.reasons, 'Error');
  if (result.state === 'stored' && isSentOnceOnly) await pendingRequests.set(id);
  if (failure || result.state === 'refused' || result.state === 'unsent') return false;
  if (result.state === 'unknown') {
    app.showMessage(
      ['Yanıt gelmedi: yapıldı mı, belgenin durumuna bakın.', describeEDocument(row, action.numberField)],
      'Error',
    );
    return false;
  }
  const reply = result.recoveredRecord ? 'Yanıt gelmedi, ama işlem yapılmış.' : result.reply.msg;
  const successText =
    typeof action.successText === 'string'
      ? textWithNumber(row, action.numberField, action.successText)
      : action.successText?.(row);
  app.showMessage(successText || reply || 'İşlem tamamlandı.', 'Success');
  return true;
}

/** As an entry of a row's menu. The list is read again whatever came of it: the rows tell best. */
export const eDocumentAction = <R extends Row>(action: EDocumentAction<R>): ListAction<R> => ({
  key: action.key,
  text: action.text,
  right: action.right ?? true,
  rowState: action.mustBeIn && 'listed',
  async run(row, list: ListContext) {
    const app = servicesForPeriod(appServices, list.fiscalPeriod);
    const isDone = await runAction(action, row, app, list.componentId);
    if (isDone) savedChanges.reloadLists();
    list.reload();
    if (isDone && action.changesCredit) await refreshCredit(app);
  },
});
