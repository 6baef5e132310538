import type { ListFilterEntry } from '@/core/data';
import {
  ACCEPTED,
  APPROVED_REQUEST,
  documentKinds,
  type SifType,
  subKindCodes,
  UNORDERED_REQUEST,
} from '@/core/documentKinds';
import { keyOf, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import type { AnyDocumentHeader, AnyDocumentRow, DispatchNoteRow, OrderRow } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { type CallOutcome, collectTexts, listArguments, rowsOf } from '@/core/webservice';
import { callWithRetry, confirm, serverQuestionsIn } from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import type { IconName } from '@/utils/images/icons';
import type { DocumentContext } from '../documentContext';
import { canHavePromotions, type DocumentSetup, hasRef, keyTextOf, listFilter } from '../documentSetup';
import { cancelledRefusal, deliverySlipRefusal } from '../lists/conversions';
import { restoreAgreedRates } from './exchangeRates';
import { changeHeaderField } from './headerChanges';

/** The entries of the document's menu. */
export type ActionKey =
  | 'talepfisi'
  | 'talephareketi'
  | 'tekliffisi'
  | 'tekliffisihareketi'
  | 'siparisfisi'
  | 'siparishareketi'
  | 'siparisbarkod'
  | 'irsaliye'
  | 'irsaliyeno_gir'
  | 'promosyonuygula'
  | 'iadeurunleri'
  | 'kumulatiftoplamlar';

/**
 * What the menu entries that transfer something take lines from: whole documents of a type, or single lines of them.
 */
export const SOURCE_OF_ACTION: Partial<Record<ActionKey, [type: SifType, are?: 'lines']>> = {
  talepfisi: ['TLP'],
  talephareketi: ['TLP', 'lines'],
  tekliffisi: ['TEK'],
  tekliffisihareketi: ['TEK', 'lines'],
  siparisfisi: ['SIP'],
  siparishareketi: ['SIP', 'lines'],
  irsaliye: ['IRS'],
};

/** An entry of the document's menu. `right`: who may use it; everybody without one. */
export interface ActionItem {
  key: ActionKey;
  text: string;
  icon: IconName;
  right?: string;
}

const createAction = (
  key: ActionKey,
  text: string,
  right?: string,
  icon: IconName = 'receipt',
): ActionItem => ({
  key,
  text,
  right,
  icon,
});
const requestActions = [
  createAction('talepfisi', 'Talep Fişi Aktar', 'scf.scf2250.00'),
  createAction('talephareketi', 'Talep Hareketi Aktar', 'scf.scf2250.00'),
];
const promotionAction = createAction('promosyonuygula', 'Promosyon Uygula', 'scf.scf2620.05', 'pricetag');
const unitTotalsAction = createAction('kumulatiftoplamlar', 'Kümülatif Toplamlar', undefined, 'cash');
const returnsAction = createAction('iadeurunleri', 'İade Ürünlerini Seç');
/** Returns the entries that transfer orders or their lines. `right`: who may transfer whole orders. */
const orderActions = (right: string) => [
  createAction('siparisfisi', 'Sipariş Fişi Aktar', right),
  createAction('siparishareketi', 'Sipariş Hareketi Aktar', 'scf.scf2200.00'),
];
const orderNumberAction = createAction('siparisbarkod', 'Sipariş Barkodu ile Aktar', 'scf.scf2200.00');

const MENUS: Record<SifType, ActionItem[]> = {
  SIP: [
    ...requestActions,
    createAction('tekliffisi', 'Teklif Fişi Aktar', 'scf.scf2500.07'),
    promotionAction,
    unitTotalsAction,
  ],
  TEK: [...requestActions, promotionAction, unitTotalsAction],
  IRS: [
    returnsAction,
    ...orderActions('scf.scf2200.07'),
    orderNumberAction,
    promotionAction,
    unitTotalsAction,
  ],
  FAT: [
    returnsAction,
    createAction('irsaliyeno_gir', 'İrsaliye No Gir'),
    ...orderActions('scf.scf2200.08'),
    createAction('irsaliye', 'İrsaliye Aktar', 'scf.scf2210.00'),
    orderNumberAction,
    promotionAction,
    createAction('tekliffisi', 'Teklif Fişi Aktar', 'scf.scf2500.00'),
    createAction('tekliffisihareketi', 'Teklif Hareketi Aktar', 'scf.scf2500.00'),
    unitTotalsAction,
  ],
  TSL: [...orderActions('scf.scf2200.08'), orderNumberAction],
  MAL: [unitTotalsAction],
  TLP: [unitTotalsAction],
};

/** Returns the entries of the document's menu that this user may use with this document. [] if there are none. */
export const documentActions = (setup: DocumentSetup): ActionItem[] =>
  MENUS[setup.type].filter(({ key, right }) => {
    if (key === 'irsaliyeno_gir' && setup.mode !== 'New') return false;
    if (key === 'iadeurunleri' && (!setup.subKind?.returnOf || setup.linesLocked)) return false;
    if (key === 'promosyonuygula' && !canHavePromotions(setup)) return false;
    if (key.startsWith('tekliffisi') && setup.subKind?.priceDifference) return false;
    return !right || setup.hasRight(right);
  });

/** A list from which the user selects what to transfer. */
interface SourceList {
  screen: string;
  /** What of the list fits the document. */
  filters: ListFilterEntry[];
  /** What the list is asked for in addition. */
  defaultParam?: Row;
}

/**
 * Returns the list from which a menu entry lets the user select what to transfer. It has accepted orders, offers and
 * requests of which something is left, or dispatch notes without an invoice: only those of the document's side
 * (purchases or sales) and account, or of all accounts while none is chosen. Undefined if the entry doesn't transfer
 * from a list.
 */
export function sourceListFor(
  setup: DocumentSetup,
  key: ActionKey,
  document: Partial<AnyDocumentHeader> | undefined,
): SourceList | undefined {
  const { type, subKind } = setup;
  const account = (field: string) => {
    const own = document?._key_scf_carikart;
    return hasRef(own) && own?.carikartkodu ? [listFilter(field, '=', own.carikartkodu)] : [];
  };
  const accepted = listFilter('onay', '=', ACCEPTED);
  const order = listFilter('turu', '=', subKindCodes('SIP', { side: subKind?.side })[0] ?? '');
  const offer = listFilter('turu', '=', subKindCodes('TEK', { side: subKind?.side })[0] ?? '');
  switch (key) {
    case 'siparishareketi':
      return {
        screen: 'Scf2270',
        filters: [
          accepted,
          order,
          ...(type === 'IRS' ? [listFilter('kalemturu', '=', 'MLZM')] : []),
          listFilter('bekleyenmiktarhesaplanan', '!', 0),
          ...account('carikodu'),
        ],
      };
    case 'siparisfisi':
      return {
        screen: 'Scf2200',
        filters: [accepted, order, listFilter('siparisdurum', '!', '-'), ...account('__carikodu')],
      };
    case 'tekliffisi':
    case 'tekliffisihareketi':
      return {
        screen: key === 'tekliffisi' ? 'Scf2500' : 'Scf2510Functional',
        filters: [accepted, offer, listFilter('siparisdurum', '!', '+'), ...account('__carikodu')],
      };
    case 'irsaliye':
      return {
        screen: 'Scf2210',
        filters: [
          ...(subKind?.billedDispatchNotes
            ? [listFilter('turu', 'IN', subKind.billedDispatchNotes.join(','))]
            : []),
          listFilter('_key_scf_fatura', '=', 0),
          listFilter('_key_shy_servisformu_bagli', '=', 0),
          ...account('__carikartkodu'),
        ],
      };
    case 'talepfisi':
      return {
        screen: 'Scf2250',
        filters: [
          listFilter('onaybilgi', '', APPROVED_REQUEST),
          listFilter('siparisbilgi', '', UNORDERED_REQUEST),
        ],
      };
    case 'talephareketi':
      return {
        screen: 'Scf2260',
        filters: [listFilter('onay', '', ACCEPTED)],
        defaultParam: { sadeceSiparise: true },
      };
    default:
      return undefined;
  }
}

/**
 * Fetches the dispatch notes of goods that the document's customer has returned, or the company to its supplier, and
 * that no invoice has credited. [] if there are none, or no account is chosen. Undefined without an answer within 3
 * seconds, which isn't shown.
 */
export async function fetchUncreditedReturns({
  setup,
  session,
  app,
}: DocumentContext): Promise<DispatchNoteRow[] | undefined> {
  const billedDispatchNotes = documentKinds.FAT.subKinds
    .filter(({ returnOf }) => returnOf?.includes(setup.turu))
    .flatMap(kind => kind.billedDispatchNotes ?? []);
  if (!setup.subKind || !billedDispatchNotes.length || !hasRef(session.document?._key_scf_carikart))
    return [];
  const { filters } = sourceListFor(
    { ...setup, subKind: { ...setup.subKind, billedDispatchNotes } },
    'irsaliye',
    session.document,
  )!;
  const outcome = await app.callServer('scf_irsaliye_listele', listArguments({ filters }), {
    silent: true,
    ms: 3000,
  });
  return rowsOf<DispatchNoteRow>(outcome)?.filter(row => !cancelledRefusal(row));
}

/**
 * Returns why this menu entry can't transfer anything into this kind of invoice, as a text for the user. Undefined if
 * it can.
 */
function transferRefusal({ subKind }: DocumentSetup, key: ActionKey): string | undefined {
  if (key.startsWith('siparis') && key !== 'siparisbarkod' && subKind?.priceDifference)
    return 'Fiyat Farkı faturalarına sipariş aktarılamaz.';
  if (key === 'irsaliye' && (subKind?.priceDifference || subKind?.service))
    return 'Hizmet ve Fiyat Farkı faturalarına irsaliye aktarılamaz.';
  return undefined;
}

/**
 * Opens the list of documents or lines, waits until the user has selected some, and transfers their lines into the open
 * document, at the exchange rates of theirs. Shows what was added or refused. Returns the selected rows, also if some
 * were refused; [] if he selects none or the whole transfer fails.
 */
export async function selectAndTransfer(context: DocumentContext, key: ActionKey): Promise<AnyDocumentRow[]> {
  const { setup, session, app } = context;
  const refusal = transferRefusal(setup, key);
  if (refusal) app.showMessage(refusal, 'Warning');
  const source = refusal ? undefined : sourceListFor(setup, key, session.document);
  if (!source) return [];
  const { screen, filters, defaultParam } = source;
  const rows: AnyDocumentRow[] | undefined = await app.openScreen(screen, {
    screenName: screen,
    templateType: screen.charAt(0).toLowerCase() + screen.slice(1),
    isMultiLookup: true,
    // An order with delivery slips can only be transferred to another delivery slip, which gets the rest.
    isTransfer: setup.type !== 'TSL',
    offersSelectAll: true,
    filterScreenParameter: filters,
    defaultParam,
  });
  if (!rows?.length) return [];
  if (key === 'irsaliye') await offerToDeleteOwnLines(context, rows);
  const before = session.lines.length;
  const isIn = await transferAndShowErrors(
    context,
    rows.map(row => keyTextOf(row)),
    key,
  );
  const more = session.lines.length - before;
  // The user may not see the page with the lines.
  if (isIn && !collectTexts(isIn.errors).length && more > 0)
    app.showMessage(`${translate._('Eklendi:')} ${more} ${translate._('satır')}`, 'Success');
  const [type] = SOURCE_OF_ACTION[key] ?? [];
  if (isIn && type) await restoreAgreedRates(context, type, rows);
  return isIn ? rows : [];
}

/**
 * If the user has selected the very dispatch note that he is editing, asks for each of its lines whether to delete the
 * present one, as it would be there twice. Does nothing for other selections.
 */
async function offerToDeleteOwnLines(
  { setup, session, app }: DocumentContext,
  rows: AnyDocumentRow[],
): Promise<void> {
  for (const row of rows.filter(one => sameKey(one._key, session.document?._key)))
    for (let n = 0; n < Number(row.kalemsayisi); n++) {
      if (!(await confirm(app, 'Uyarı', 'scf00815', 'Warning', ['Evet', 'Hayır']))) continue;
      const at = session.lines.findLastIndex(line =>
        sameKey(keyOf(line._key_scf_irsaliye_kalemi?._key_scf_irsaliye), setup.openedRow._key),
      );
      const id = session.state.lineIds[at];
      if (id !== undefined) await session.deleteLine(id);
    }
}

/**
 * Sends the keys of documents or lines whose lines are to be added to the open document, and takes over the answer.
 * Without an answer tries again, but never adds them twice. The caller shows errors, also after "done": of several
 * documents some can be refused.
 */
export async function sendTransfer(
  context: DocumentContext,
  keys: string[],
  transferType: string,
): Promise<CallOutcome<any>> {
  const { session } = context;
  return callWithRetry(
    context,
    () => session.callMethod(methods.tsifmFisAktar, { keyler: keys, aktarim_tipi: transferType }, 'document'),
    session.wasCarriedOut,
  );
}

/**
 * Returns what the server says of documents that it didn't transfer. [] if it has transferred all, or there was no
 * answer.
 */
const partialErrorsIn = (outcome: CallOutcome<any>): string[] =>
  outcome.state === 'unknown' ? [] : collectTexts(outcome.reply.errors);

/**
 * Transfers documents or lines into the open document and shows the user what wasn't transferred. Returns the server's
 * answer, which can contain errors for some of them; undefined if all was refused or there was no answer.
 */
async function transferAndShowErrors(
  context: DocumentContext,
  keys: string[],
  transferType: string,
): Promise<Row | undefined> {
  const outcome = await sendTransfer(context, keys, transferType);
  const errors = partialErrorsIn(outcome);
  if (errors.length) context.app.showMessage(errors, 'Error');
  return outcome.state === 'done' ? outcome.reply : undefined;
}

/**
 * Transfers all lines of the document that a new one is created from, without asking. Returns false if the document is
 * still empty then, after telling the user why in a dialog: a colleague was faster, or there is no connection.
 */
export async function transferSource(
  context: DocumentContext,
  key: string,
  transferType: string,
): Promise<boolean> {
  const { session, app } = context;
  const outcome = await sendTransfer(context, [key], transferType);
  const errors = partialErrorsIn(outcome);
  if (session.lines.length) {
    if (errors.length) app.showMessage(errors, 'Error');
    return true;
  }
  // The user has left the document.
  if (session.state.ended) return false;
  const reasons = outcome.state === 'refused' ? outcome.reasons : errors;
  const text = outcome.state === 'unknown' ? 'Sunucuya erişilemiyor!' : 'Aktarılacak kalem bulunamadı.';
  await app.askUser('Uyarı!', reasons.join('\n') || text, ['Tamam'], 'Warning');
  return false;
}

/** Returns what the company calls the number by which an order is transferred. */
export const orderNumberTitle = (setup: DocumentSetup): string =>
  ({ B: 'Sipariş Belge Numarası', S: 'Sipariş Fiş Numarası' })[setup.parameter('scf.sif.barkod') ?? ''] ??
  'Sipariş Fiş & Belge Numarası';

/**
 * Finds the order with this number on the server, and returns it as its list shows it, in an array. [] if there is
 * none, several have it, or there is no answer, which isn't shown. `fields`: where to look for the number; by default
 * what the company has set.
 */
async function fetchOrderByNumber(
  { setup, app }: DocumentContext,
  value: string,
  fields = { B: ['belgeno'], S: ['fisno'] }[setup.parameter('scf.sif.barkod') ?? ''] ?? ['fisno', 'belgeno'],
): Promise<OrderRow[]> {
  const read = fields.map(field => {
    const args = listArguments({ filters: [listFilter(field, '=', value)], limit: 2 });
    return app.callServer<OrderRow[]>('scf_siparis_listele', args, { silent: true, ms: 5000 });
  });
  const found = (await Promise.all(read)).flatMap(one => rowsOf<OrderRow>(one) ?? []);
  return found.every(one => sameKey(one._key, found[0]!._key)) ? found.slice(0, 1) : [];
}

/**
 * Returns true, after telling the user, if an order has delivery slips. False for an order without, for [], and if the
 * open document is a delivery slip itself.
 */
function refuseIfOnDeliverySlip({ setup, app }: DocumentContext, [order]: OrderRow[]): boolean {
  const why = order && setup.type !== 'TSL' && deliverySlipRefusal(order);
  if (why) app.showMessage(why, 'Warning');
  return !!why;
}
/**
 * Reads the order with this key from the server, and returns it as its list shows it, in an array; [] if it can't be
 * read. Undefined, after telling the user, if its delivery slips have to be transferred instead.
 */
export async function fetchTransferableOrder(
  context: DocumentContext,
  key: unknown,
): Promise<OrderRow[] | undefined> {
  const orders = await fetchOrderByNumber(context, keyText(key), ['_key']);
  return refuseIfOnDeliverySlip(context, orders) ? undefined : orders;
}

/**
 * Transfers the order with the number that the user has typed, at its own exchange rates, and shows what happened. Adds
 * the number to `transferredNumbers`, and refuses one that is there already. Returns the order as its list showed it
 * before; [] if it wasn't transferred or couldn't be read.
 */
export async function transferOrderByNumber(
  context: DocumentContext,
  typed: string,
  transferredNumbers: Set<string>,
): Promise<OrderRow[]> {
  const number = typed.trim();
  if (!number) return [];
  if (transferredNumbers.has(number)) {
    context.app.showMessage(`${number} ${translate._('numaralı sipariş daha önce aktarılmıştır.')}`, 'Error');
    return [];
  }
  const orders = await fetchOrderByNumber(context, number);
  if (refuseIfOnDeliverySlip(context, orders)) return [];
  const reply = await transferAndShowErrors(context, [number], 'siparisbarkod');
  if (!reply) return [];
  transferredNumbers.add(number);
  const [question] = serverQuestionsIn(reply);
  if (question) context.app.showMessage(question.text, 'Error');
  else context.app.showMessage(`${translate._('Aktarıldı')}: ${number}`, 'Success');
  await restoreAgreedRates(context, 'SIP', orders);
  return orders;
}

/**
 * Sends the number of the dispatch note that an invoice belongs to, as if the user had typed it into the header. Shows
 * a refusal.
 */
export const setDispatchNoteNumber = (context: DocumentContext, number: string) =>
  changeHeaderField(context, 'irsaliyeno', number);
