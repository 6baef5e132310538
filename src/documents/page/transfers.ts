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
import { translate } from '@/core/translate';
import { type CallOutcome, collectTexts, listArguments, rowsOf } from '@/core/webservice';
import { callWithRetry, confirm, serverQuestionsIn } from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentRoad';
import { type Entry, filter, hasRef, promotionsApply, refText } from '../entry';
import { goesOnBySlips, wasCancelled } from '../lists/conversions';
import { headerChanged } from './header';
import { keepAgreedRates } from './rates';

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
export const SOURCES: Partial<Record<ActionKey, [type: SifType, are?: 'lines']>> = {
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

const item = (key: ActionKey, text: string, right?: string, icon = 'receipt-outline'): ActionItem => ({
  key,
  text,
  right,
  icon,
});
const requests = [
  item('talepfisi', 'Talep Fişi Aktar', 'scf.scf2250.00'),
  item('talephareketi', 'Talep Hareketi Aktar', 'scf.scf2250.00'),
];
const promotion = item('promosyonuygula', 'Promosyon Uygula', 'scf.scf2620.05', 'pricetag-outline');
const totals = item('kumulatiftoplamlar', 'Kümülatif Toplamlar', undefined, 'cash-outline');
const returned = item('iadeurunleri', 'İade Ürünlerini Seç');
const orders = (right: string) => [
  item('siparisfisi', 'Sipariş Fişi Aktar', right),
  item('siparishareketi', 'Sipariş Hareketi Aktar', 'scf.scf2200.00'),
];
const byNumber = item('siparisbarkod', 'Sipariş Barkodu ile Aktar', 'scf.scf2200.00');

const MENUS: Record<SifType, ActionItem[]> = {
  SIP: [...requests, item('tekliffisi', 'Teklif Fişi Aktar', 'scf.scf2500.07'), promotion, totals],
  TEK: [...requests, promotion, totals],
  IRS: [returned, ...orders('scf.scf2200.07'), byNumber, promotion, totals],
  FAT: [
    returned,
    item('irsaliyeno_gir', 'İrsaliye No Gir'),
    ...orders('scf.scf2200.08'),
    item('irsaliye', 'İrsaliye Aktar', 'scf.scf2210.00'),
    byNumber,
    promotion,
    item('tekliffisi', 'Teklif Fişi Aktar', 'scf.scf2500.00'),
    item('tekliffisihareketi', 'Teklif Hareketi Aktar', 'scf.scf2500.00'),
    totals,
  ],
  TSL: [...orders('scf.scf2200.08'), byNumber],
  MAL: [totals],
  TLP: [totals],
};

/** What the document's menu offers this user. */
export const actionItems = (of: Entry): ActionItem[] =>
  MENUS[of.type].filter(({ key, right }) => {
    if (key === 'irsaliyeno_gir' && of.mode !== 'New') return false;
    if (key === 'iadeurunleri' && (!of.sub?.returnOf || of.linesLocked)) return false;
    if (key === 'promosyonuygula' && !promotionsApply(of)) return false;
    if (key.startsWith('tekliffisi') && of.sub?.priceDifference) return false;
    return !right || of.may(right);
  });

interface Source {
  screen: string;
  filters: ListFilterEntry[];
  defaultParam?: Row;
}

/** The list to choose from, and what of it fits the document. */
export function sourceOf(of: Entry, key: ActionKey, document: Row | undefined): Source | undefined {
  const { type, sub } = of;
  const account = (field: string) => {
    const own = document?._key_scf_carikart;
    return hasRef(own) && own.carikartkodu ? [filter(field, '=', own.carikartkodu)] : [];
  };
  const accepted = filter('onay', '=', ACCEPTED);
  const order = filter('turu', '=', subKindCodes('SIP', { side: sub?.side })[0] ?? '');
  const offer = filter('turu', '=', subKindCodes('TEK', { side: sub?.side })[0] ?? '');
  switch (key) {
    case 'siparishareketi':
      return {
        screen: 'Scf2270',
        filters: [
          accepted,
          order,
          ...(type === 'IRS' ? [filter('kalemturu', '=', 'MLZM')] : []),
          filter('bekleyenmiktarhesaplanan', '!', 0),
          ...account('carikodu'),
        ],
      };
    case 'siparisfisi':
      return {
        screen: 'Scf2200',
        filters: [accepted, order, filter('siparisdurum', '!', '-'), ...account('__carikodu')],
      };
    case 'tekliffisi':
    case 'tekliffisihareketi':
      return {
        screen: key === 'tekliffisi' ? 'Scf2500' : 'Scf2510Functional',
        filters: [accepted, offer, filter('siparisdurum', '!', '+'), ...account('__carikodu')],
      };
    case 'irsaliye':
      return {
        screen: 'Scf2210',
        filters: [
          ...(sub?.billedDispatchNotes ? [filter('turu', 'IN', sub.billedDispatchNotes.join(','))] : []),
          filter('_key_scf_fatura', '=', 0),
          filter('_key_shy_servisformu_bagli', '=', 0),
          ...account('__carikartkodu'),
        ],
      };
    case 'talepfisi':
      return {
        screen: 'Scf2250',
        filters: [filter('onaybilgi', '', APPROVED_REQUEST), filter('siparisbilgi', '', UNORDERED_REQUEST)],
      };
    case 'talephareketi':
      return {
        screen: 'Scf2260',
        filters: [filter('onay', '', ACCEPTED)],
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
  of,
  session,
  app,
}: DocumentContext): Promise<Row[] | undefined> {
  const billedDispatchNotes = documentKinds.FAT.subKinds
    .filter(({ returnOf }) => returnOf?.includes(of.turu))
    .flatMap(kind => kind.billedDispatchNotes ?? []);
  if (!of.sub || !billedDispatchNotes.length || !hasRef(session.document?._key_scf_carikart)) return [];
  const { filters } = sourceOf(
    { ...of, sub: { ...of.sub, billedDispatchNotes } },
    'irsaliye',
    session.document,
  )!;
  const outcome = await app.callServer('scf_irsaliye_listele', listArguments({ filters }), {
    silent: true,
    ms: 3000,
  });
  return rowsOf<Row>(outcome)?.filter(row => !wasCancelled(row));
}

function refusalOf({ sub }: Entry, key: ActionKey): string | undefined {
  if (key.startsWith('siparis') && key !== 'siparisbarkod' && sub?.priceDifference)
    return 'Fiyat Farkı faturalarına sipariş aktarılamaz.';
  if (key === 'irsaliye' && (sub?.priceDifference || sub?.service))
    return 'Hizmet ve Fiyat Farkı faturalarına irsaliye aktarılamaz.';
  return undefined;
}

/** Lets the user choose documents or lines in their list and takes them over; answers which came in. */
export async function transferFrom(context: DocumentContext, key: ActionKey): Promise<Row[]> {
  const { of, session, app } = context;
  const refusal = refusalOf(of, key);
  if (refusal) app.showMessage(refusal, 'Warning');
  const source = refusal ? undefined : sourceOf(of, key, session.document);
  if (!source) return [];
  const { screen, filters, defaultParam } = source;
  const rows: Row[] | undefined = await app.openScreen(screen, {
    screenName: screen,
    templateType: screen.charAt(0).toLowerCase() + screen.slice(1),
    isMultiLookup: true,
    // A further delivery slip announces what is left of its order.
    isTransfer: of.type !== 'TSL',
    offersSelectAll: true,
    widgetData: [],
    filterScreenParameter: filters,
    defaultParam,
  });
  if (!rows?.length) return [];
  if (key === 'irsaliye') await askForOwnNote(context, rows);
  const before = session.lines.length;
  const isIn = await transferAloud(
    context,
    rows.map(row => refText(row)),
    key,
  );
  const more = session.lines.length - before;
  // Its lines stand on another page.
  if (isIn && !collectTexts(isIn.errors).length && more > 0)
    app.showMessage(`${translate._('Eklendi:')} ${more} ${translate._('satır')}`, 'Success');
  const [type] = SOURCES[key] ?? [];
  if (isIn && type) await keepAgreedRates(context, type, rows);
  return isIn ? rows : [];
}

/** A dispatch note chosen into itself would double its lines: the old ones go where the user wants that. */
async function askForOwnNote({ of, session, app }: DocumentContext, rows: Row[]): Promise<void> {
  for (const row of rows.filter(one => sameKey(one._key, session.document?._key)))
    for (let n = 0; n < Number(row.kalemsayisi); n++) {
      if (!(await confirm(app, 'Uyarı', 'scf00815', 'Warning', ['Evet', 'Hayır']))) continue;
      const at = session.lines.findLastIndex(line =>
        sameKey(keyOf(line._key_scf_irsaliye_kalemi?._key_scf_irsaliye), of.row._key),
      );
      const id = session.state.lineIds[at];
      if (id !== undefined) await session.deleteLine(id);
    }
}

/** Answers what of it has come in. Why something hasn't is left to whoever asked for it. */
export async function transfer(
  context: DocumentContext,
  keyler: string[],
  aktarim_tipi: string,
): Promise<CallOutcome<any>> {
  const { session } = context;
  return callWithRetry(
    context,
    () => session.callMethod(methods.tsifmFisAktar, { keyler, aktarim_tipi }, 'document'),
    session.wasCarriedOut,
  );
}

const errorsOf = (outcome: CallOutcome<any>): string[] =>
  outcome.state === 'unknown' ? [] : collectTexts(outcome.reply.errors);

async function transferAloud(
  context: DocumentContext,
  keys: string[],
  kind: string,
): Promise<Row | undefined> {
  const outcome = await transfer(context, keys, kind);
  const errors = errorsOf(outcome);
  if (errors.length) context.app.showMessage(errors, 'Error');
  return outcome.state === 'done' ? outcome.reply : undefined;
}

/**
 * The document that a new one is made from. False: nothing of it came in, since somebody was faster or the connection is
 * gone, and the user has read why.
 */
export async function takeSource(context: DocumentContext, key: string, kind: string): Promise<boolean> {
  const { session, app } = context;
  const outcome = await transfer(context, [key], kind);
  const errors = errorsOf(outcome);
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

export const orderNumberTitle = (of: Entry): string =>
  ({ B: 'Sipariş Belge Numarası', S: 'Sipariş Fiş Numarası' })[of.par('scf.sif.barkod') ?? ''] ??
  'Sipariş Fiş & Belge Numarası';

/** The order with this number, as its list shows it; none where several have it. */
async function ordersBy(
  { of, app }: DocumentContext,
  value: string,
  fields = { B: ['belgeno'], S: ['fisno'] }[of.par('scf.sif.barkod') ?? ''] ?? ['fisno', 'belgeno'],
): Promise<Row[]> {
  const read = fields.map(field => {
    const args = listArguments({ filters: [filter(field, '=', value)], limit: 2 });
    return app.callServer<Row[]>('scf_siparis_listele', args, { silent: true, ms: 5000 });
  });
  const found = (await Promise.all(read)).flatMap(one => rowsOf<Row>(one) ?? []);
  return found.every(one => sameKey(one._key, found[0]!._key)) ? found.slice(0, 1) : [];
}

/** What of an order goes on by delivery slips doesn't go on from the order as well: its goods would leave twice. */
function isLeftToSlips({ of, app }: DocumentContext, [order]: Row[]): boolean {
  const why = order && of.type !== 'TSL' && goesOnBySlips(order);
  if (why) app.showMessage(why, 'Warning');
  return !!why;
}
/** The same for one whose code was read among the goods; answers it as it is now, and undefined if it doesn't go on. */
export async function orderToTake(context: DocumentContext, key: unknown): Promise<Row[] | undefined> {
  const orders = await ordersBy(context, keyText(key), ['_key']);
  return isLeftToSlips(context, orders) ? undefined : orders;
}

/** An order by its typed number, once per opened document; answers it as it was before. */
export async function transferByNumber(
  context: DocumentContext,
  typed: string,
  taken: Set<string>,
): Promise<Row[]> {
  const number = typed.trim();
  if (!number) return [];
  if (taken.has(number)) {
    context.app.showMessage(`${number} ${translate._('numaralı sipariş daha önce aktarılmıştır.')}`, 'Error');
    return [];
  }
  const orders = await ordersBy(context, number);
  if (isLeftToSlips(context, orders)) return [];
  const reply = await transferAloud(context, [number], 'siparisbarkod');
  if (!reply) return [];
  taken.add(number);
  const [question] = serverQuestionsIn(reply);
  if (question) context.app.showMessage(question.text, 'Error');
  else context.app.showMessage(`${translate._('Aktarıldı')}: ${number}`, 'Success');
  await keepAgreedRates(context, 'SIP', orders);
  return orders;
}

export const enterDispatchNumber = (context: DocumentContext, number: string) =>
  headerChanged(context, 'irsaliyeno', number);
