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
import type { DispatchNoteRow } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { type CallOutcome, collectTexts, listArguments, rowsOf } from '@/core/webservice';
import { callWithRetry, confirm, serverQuestionsIn } from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentContext';
import { canHavePromotions, type DocumentSetup, hasRef, keyTextOf, listFilter } from '../documentSetup';
import { cancelledRefusal, deliverySlipRefusal } from '../lists/conversions';
import { restoreAgreedRates } from './exchangeRates';
import { changeHeaderField } from './headerChanges';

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

/** Entries that take over whole documents or some of their lines, and of which kind. */
export const SOURCE_OF_ACTION: Partial<Record<ActionKey, [type: SifType, are?: 'lines']>> = {
  talepfisi: ['TLP'],
  talephareketi: ['TLP', 'lines'],
  tekliffisi: ['TEK'],
  tekliffisihareketi: ['TEK', 'lines'],
  siparisfisi: ['SIP'],
  siparishareketi: ['SIP', 'lines'],
  irsaliye: ['IRS'],
};

export interface ActionItem {
  key: ActionKey;
  text: string;
  icon: string;
  right?: string;
}

const createAction = (
  key: ActionKey,
  text: string,
  right?: string,
  icon = 'receipt-outline',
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
const promotionAction = createAction(
  'promosyonuygula',
  'Promosyon Uygula',
  'scf.scf2620.05',
  'pricetag-outline',
);
const unitTotalsAction = createAction('kumulatiftoplamlar', 'Kümülatif Toplamlar', undefined, 'cash-outline');
const returnsAction = createAction('iadeurunleri', 'İade Ürünlerini Seç');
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

/** What the document's menu offers this user. */
export const documentActions = (setup: DocumentSetup): ActionItem[] =>
  MENUS[setup.type].filter(({ key, right }) => {
    if (key === 'irsaliyeno_gir' && setup.mode !== 'New') return false;
    if (key === 'iadeurunleri' && (!setup.subKind?.returnOf || setup.linesLocked)) return false;
    if (key === 'promosyonuygula' && !canHavePromotions(setup)) return false;
    if (key.startsWith('tekliffisi') && setup.subKind?.priceDifference) return false;
    return !right || setup.hasRight(right);
  });

interface SourceList {
  screen: string;
  filters: ListFilterEntry[];
  defaultParam?: Row;
}

/** The list to choose from, and what of it fits the document. */
export function sourceListFor(
  setup: DocumentSetup,
  key: ActionKey,
  document: Row | undefined,
): SourceList | undefined {
  const { type, subKind } = setup;
  const account = (field: string) => {
    const own = document?._key_scf_carikart;
    return hasRef(own) && own.carikartkodu ? [listFilter(field, '=', own.carikartkodu)] : [];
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
 * Fetches the notes of goods that the document's customer has returned, or that went back to its supplier, and that no
 * invoice has credited yet.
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

function transferRefusal({ subKind }: DocumentSetup, key: ActionKey): string | undefined {
  if (key.startsWith('siparis') && key !== 'siparisbarkod' && subKind?.priceDifference)
    return 'Fiyat Farkı faturalarına sipariş aktarılamaz.';
  if (key === 'irsaliye' && (subKind?.priceDifference || subKind?.service))
    return 'Hizmet ve Fiyat Farkı faturalarına irsaliye aktarılamaz.';
  return undefined;
}

/** Lets the user choose documents or lines in their list and takes them over; answers which came in. */
export async function selectAndTransfer(context: DocumentContext, key: ActionKey): Promise<Row[]> {
  const { setup, session, app } = context;
  const refusal = transferRefusal(setup, key);
  if (refusal) app.showMessage(refusal, 'Warning');
  const source = refusal ? undefined : sourceListFor(setup, key, session.document);
  if (!source) return [];
  const { screen, filters, defaultParam } = source;
  const rows: Row[] | undefined = await app.openScreen(screen, {
    screenName: screen,
    templateType: screen.charAt(0).toLowerCase() + screen.slice(1),
    isMultiLookup: true,
    // A further delivery slip announces what is left of its order.
    isTransfer: setup.type !== 'TSL',
    offersSelectAll: true,
    widgetData: [],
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
  // Its lines stand on another page.
  if (isIn && !collectTexts(isIn.errors).length && more > 0)
    app.showMessage(`${translate._('Eklendi:')} ${more} ${translate._('satır')}`, 'Success');
  const [type] = SOURCE_OF_ACTION[key] ?? [];
  if (isIn && type) await restoreAgreedRates(context, type, rows);
  return isIn ? rows : [];
}

/** A dispatch note chosen into itself would double its lines: the old ones go where the user wants that. */
async function offerToDeleteOwnLines({ setup, session, app }: DocumentContext, rows: Row[]): Promise<void> {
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

/** Answers what of it has come in. Why something hasn't is left to whoever asked for it. */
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

const partialErrorsIn = (outcome: CallOutcome<any>): string[] =>
  outcome.state === 'unknown' ? [] : collectTexts(outcome.reply.errors);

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
 * The document that a new one is made from. False: nothing of it came in, since somebody was faster or the connection is
 * gone, and the user has read why.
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
  // Who has given it up is somewhere else by now.
  if (session.state.ended) return false;
  const reasons = outcome.state === 'refused' ? outcome.reasons : errors;
  const text = outcome.state === 'unknown' ? 'Sunucuya erişilemiyor!' : 'Aktarılacak kalem bulunamadı.';
  await app.askUser('Uyarı!', reasons.join('\n') || text, ['Tamam'], 'Warning');
  return false;
}

export const orderNumberTitle = (setup: DocumentSetup): string =>
  ({ B: 'Sipariş Belge Numarası', S: 'Sipariş Fiş Numarası' })[setup.parameter('scf.sif.barkod') ?? ''] ??
  'Sipariş Fiş & Belge Numarası';

/** The order with this number, as its list shows it; none where several have it. */
async function fetchOrderByNumber(
  { setup, app }: DocumentContext,
  value: string,
  fields = { B: ['belgeno'], S: ['fisno'] }[setup.parameter('scf.sif.barkod') ?? ''] ?? ['fisno', 'belgeno'],
): Promise<Row[]> {
  const read = fields.map(field => {
    const args = listArguments({ filters: [listFilter(field, '=', value)], limit: 2 });
    return app.callServer<Row[]>('scf_siparis_listele', args, { silent: true, ms: 5000 });
  });
  const found = (await Promise.all(read)).flatMap(one => rowsOf<Row>(one) ?? []);
  return found.every(one => sameKey(one._key, found[0]!._key)) ? found.slice(0, 1) : [];
}

/** What of an order goes on by delivery slips doesn't go on from the order as well: its goods would leave twice. */
function refuseIfOnDeliverySlip({ setup, app }: DocumentContext, [order]: Row[]): boolean {
  const why = order && setup.type !== 'TSL' && deliverySlipRefusal(order);
  if (why) app.showMessage(why, 'Warning');
  return !!why;
}
/** The same for one whose code was read among the goods; answers it as it is now, and undefined if it doesn't go on. */
export async function fetchTransferableOrder(
  context: DocumentContext,
  key: unknown,
): Promise<Row[] | undefined> {
  const orders = await fetchOrderByNumber(context, keyText(key), ['_key']);
  return refuseIfOnDeliverySlip(context, orders) ? undefined : orders;
}

/** An order by its typed number, once per opened document; answers it as it was before. */
export async function transferOrderByNumber(
  context: DocumentContext,
  typed: string,
  transferredNumbers: Set<string>,
): Promise<Row[]> {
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

export const setDispatchNoteNumber = (context: DocumentContext, number: string) =>
  changeHeaderField(context, 'irsaliyeno', number);
