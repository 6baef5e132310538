import { showWhileSending } from '@/core/infoPanel';
import { findRowByKey, hasKey, keyText } from '@/core/keys';
import type { AnyElectronicDocumentRow } from '@/core/records/edocuments';
import type { Right } from '@/core/rights';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import { type AppServices, appServices, servicesForPeriod } from '@/framework/appServices';
import { toFilterEntry } from '@/framework/list/listRequest';
import { ownerName } from '@/framework/list/standardActions';
import type { Condition, ListAction, ListContext, Params, Row } from '@/framework/list/types';
import { ONLY_USER_KNOWS } from '@/framework/sending/findSentRecord';
import { PendingRequests } from '@/framework/sending/pendingRequests';
import { type PendingRequest, sendOnce } from '@/framework/sending/sendOnce';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { refreshCredit } from './creditHeader';

/** The rows of a list in which a document has to be for an action. */
export interface DocumentQuery {
  method: string;
  filters: Condition[];
}

/** What can be done with one electronic document, for `eDocumentAction`. */
export interface EDocumentAction<R extends Row = Row> {
  key: string;
  text: string;
  /** By default everybody may use the action. */
  right?: Right;
  /** The field with the number by which people know the document. */
  numberField: keyof R & string;
  /** Asked before anything is sent, below the document's number. Undefined: no question. */
  question?: string | ((row: R) => string | undefined);
  method: string;
  /**
   * Returns the `params` of the call. May ask the user or the server. Undefined sends nothing; then it has told the
   * user why. `listId`: the open list's component.
   */
  createParams(row: R, app: AppServices, listId?: string): Params | undefined | Promise<Params | undefined>;
  /**
   * Shown after a success, in place of the server's message. A text is put after the document's number, a function
   * returns all of it.
   */
  successText?: string | ((row: R) => string);
  /**
   * Returns why the action can't have worked for this document, whatever the server answers. Shown after the document's
   * number. Called after the call, not before.
   */
  findFailure?(row: R, app: AppServices): string | undefined;
  /** The action uses up credit or gives some back, so the header reads it again. */
  changesCredit?: true;
  /**
   * Nothing is sent unless the document is still among these rows. It is read again before, and `createParams` gets it
   * as it is now.
   */
  mustBeIn?: DocumentQuery;
  /**
   * Returns whether the document shows that the action has been carried out, by this user or another. Given for actions
   * that must not be sent twice: after a lost answer the next try looks here and asks the user first. Needs `mustBeIn`.
   */
  isDone?(row: R): boolean;
}

/** Whether the document is no draft any more and the integrator has given it a key, which stands in this field. */
export const isSent = (
  row: AnyElectronicDocumentRow,
  integratorKeyField: '_key_ent_fatura' | '_key_ent_irsaliye',
): boolean => !['2', 'I'].includes(String(row.durum)) && hasKey(row[integratorKeyField]);

/** Returns the translated text after the document's number: "YLD2026000000001 kodlu e-fatura arşivlendi." */
const textWithNumber = (row: Row, numberField: string, text: string): string =>
  `${row[numberField]} ${translate._(text)}`;

/**
 * Returns whose the document is and below that its number, as the head of a question. Only the number if no name is
 * known.
 */
export const describeEDocument = (row: Row, numberField: string): string =>
  [ownerName(row, row[numberField]), row[numberField]].filter(Boolean).join('\n');

/**
 * Reads the document again from the server. Null if it isn't among the rows of this query any more, because somebody
 * has sent or changed it. Undefined without a usable answer: the caller tells the user.
 */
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
  // A server that ignores the key sends other rows, which say nothing about this one.
  return findRowByKey(rows, row._key) ?? (rows && !rows.length ? null : undefined);
}

/**
 * A request that may have arrived, as devices store it, so its fields keep their names.
 */
interface SentDocument extends PendingRequest {
  row: Row;
}
const pendingRequests = new PendingRequests<SentDocument>('edocument', 'E-Belge');
/** Method and key of each request that is on its way. */
const idsBeingSent = new Set<string>();

const SEND_AGAIN_QUESTION =
  'Önceki gönderimin yanıtı gelmedi ve belge hâlâ burada görünüyor. Yeniden gönderilsin mi?';

/**
 * Asks the action's question, reads the document again, sends the action's call and shows the outcome. Returns true if
 * it was carried out, or if the document has left the rows it must be in, as somebody has done it before.
 */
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
  // Nothing was sent. If another tap has sent the request meanwhile, its entry in `idsBeingSent` has to stay.
  if (result.state === 'stopped') return currentRow === null;
  idsBeingSent.delete(id);
  const failure = params && action.findFailure?.(currentRow!, app);
  if (failure) app.showMessage(textWithNumber(row, action.numberField, failure));
  // A refusal with a code has been shown by the call.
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

/**
 * Returns the entry of a row's menu that carries out the action, see `runAction`, in the fiscal period that the list
 * shows. Then the list is read again, whatever came of it.
 */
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
