import { keyOf, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { AnyDocumentLine } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { collectTexts, resultOf } from '@/core/webservice';
import type { DocumentContext, PendingVariants } from '@/documents/documentContext';
import { type DocumentSetup, isSale, warehouseField } from '@/documents/documentSetup';
import { restoreAgreedRates } from '@/documents/form/exchangeRates';
import { fetchTransferableOrder } from '@/documents/form/transfers';
import type { AppServices } from '@/framework/appServices';
import type { ScanEntry, ScanLogText } from '@/framework/barcode/scanQueue';
import { type RefusedCode, sendCodesOnce } from '@/framework/barcode/sendCodesOnce';
import {
  askServerQuestion,
  callWithRetry,
  confirm,
  type ServerQuestion,
  serverQuestionsIn,
  showRefusal,
  showWarnings,
} from '@/framework/session/editContext';
import type { LineChange, LineId, Row } from '@/framework/session/editingSession';
import { lineUnits, productOrServiceOf } from '@/framework/session/lineInfo';
import { describeAddition, serialsAddedSince } from '@/framework/session/scanLog';
import { playErrorSound } from '@/platform/sound';
import { areAdded, check, checkNumbers } from './checking';
import { levelOut, takeBack } from './takenOut';
import type { Cells } from './variantGrid';

export type BatchKind =
  'multi_barcode' | 'multi_serial' | 'serial_interval' | 'tbs_barcode_t' | 'tbs_barcode_x' | 'tbs_barcode_p';

export interface Scanned {
  /** False: nothing came of the code, so it stays where the user can see and mend it. */
  taken: boolean;
  reason?: string;
  /** It failed only because the login was gone. */
  isLoginLost?: boolean;
  /** It failed only for want of a connection. */
  unsent?: boolean;
  /** The line to point out. */
  line?: LineId;
  /** What isn't in, although the rest of the code is: serials of a range. */
  missing?: string;
  /** Of many codes those that aren't in, and why. */
  left?: RefusedCode[];
  /** What has come in, to be read from an arm's length. */
  reads?: ScanLogText[];
}

/** The longest code that is named: a short one can stand in another one. */
function leftOf(rows: ScanEntry[], reason: string): RefusedCode | undefined {
  const named = rows.filter(({ no = '' }) => no.length > 2 && reason.includes(no));
  const [entry] = named.sort((a, b) => b.no!.length - a.no!.length);
  return entry && { entry, reason };
}

/** Lines come in once, also when the answer gets lost. */
const addOnce = (context: DocumentContext, lines: Row[], before?: Map<LineId, AnyDocumentLine>) =>
  callWithRetry(context, () => context.session.addLines(lines, before), context.session.wasCarriedOut);

/** A passive stock is sold, asked about or refused, as the company wants it. What is left of it can still come back or be scrapped. */
async function passiveStockPasses(setup: DocumentSetup, app: AppServices, card: Row): Promise<boolean> {
  if (card.durum !== 'P' || !isSale(setup)) return true;
  const rule = setup.parameter('scf.sif.pasifurun');
  if (rule === '3') {
    await app.askUser('Uyarı!', 'Ürün pasiftir, satışı yapılamaz!', ['Tamam'], 'Error');
    return false;
  }
  if (rule !== '2') return true;
  return confirm(app, 'Uyarı', 'Ürün pasiftir, Satış yapmak istiyor musunuz?', 'Warning', ['Evet', 'Hayır']);
}

/** Materials that belong to a stock just added; those may bring further ones. */
async function answerExtraMaterials(context: DocumentContext, asked: ServerQuestion[]): Promise<void> {
  let questions = asked;
  while (questions.length) {
    const ek_malzemeler: Row[] = [];
    for (const question of questions)
      ek_malzemeler.push({
        ek_malzemeler: await askServerQuestion(context.app, question, 'Ek Malzemeler!', 'Evet', 'Hayır'),
        _key: question._key,
      });
    const outcome = await callWithRetry(
      context,
      () => context.session.callMethod(methods.tsifmEkMalzemeEkle, { ek_malzemeler }, 'lines'),
      context.session.wasCarriedOut,
    );
    // In the bar it would be hidden by what is said of the code itself.
    if (outcome.state === 'refused' && outcome.reasons.length)
      await context.app.askUser('Ek Malzemeler!', outcome.reasons.join('\n'), ['Tamam'], 'Error');
    questions = outcome.state === 'done' ? serverQuestionsIn(outcome.reply) : [];
  }
}

/**
 * What has come in can bring questions. Where its answer was lost, the cards of new lines tell which stocks have materials that go
 * with them.
 */
async function askedOf(
  { app, session }: DocumentContext,
  reply: Row,
  before: Map<LineId, AnyDocumentLine>,
): Promise<ServerQuestion[]> {
  if (reply.result || reply.s_warnings) return serverQuestionsIn(reply);
  const added = [...session.linesById()].filter(([id]) => !before.has(id));
  const cards = added.map(async ([, line]) => {
    const { _key, aciklama } = productOrServiceOf(line);
    const read = await app.callServer<Row>('scf_stokkart_getir', { key: _key }, { silent: true, ms: 5000 });
    const text = `${aciklama}: ${translate._('Ek malzemeleri de eklensin mi?')}`;
    const asks = resultOf(read)?.m_ekmalzemeler?.length;
    return asks ? [{ name: 'ekmalzeme', text, _key, isNotice: false, value: text }] : [];
  });
  return (await Promise.all(cards)).flat();
}

const isOrderQuestion = ({ name }: ServerQuestion) => name === 'yenikalemekle';

/** A code can be an order's number: its lines come in when the user wants them. */
async function answerOrders(
  context: DocumentContext,
  orders: ServerQuestion[],
  rows: ScanEntry[],
  onOrder: ScanOptions['onOrder'],
): Promise<ServerQuestion[]> {
  const extras: ServerQuestion[] = [];
  for (const question of orders) {
    const order = await fetchTransferableOrder(context, question._key);
    if (!order || !(await askServerQuestion(context.app, question, 'Sipariş Ekle', 'Evet', 'Hayır')))
      continue;
    const params = { yenikalemekle: true, _key: question._key, siparisbarkod: true };
    const add = () => context.session.scanCodes('multi_barcode', rows, undefined, params);
    const outcome = await callWithRetry(context, add, context.session.wasCarriedOut);
    showRefusal(context.app, outcome);
    if (outcome.state !== 'done') continue;
    onOrder?.(order);
    await restoreAgreedRates(context, 'SIP', order);
    extras.push(...serverQuestionsIn(outcome.reply));
    showWarnings(context.app, outcome.reply);
  }
  return extras;
}

/**
 * A stock in sizes or colours: the scan says only which stock, so the quantities are entered variant by variant. Its own
 * line goes in any case: without variants it could be neither sold nor mended.
 */
async function enterVariants(
  context: DocumentContext,
  scan: LineChange<AnyDocumentLine>,
  code: string,
  before: Cells = {},
): Promise<void> {
  const { app, session } = context;
  const card = productOrServiceOf(scan.line);
  const { unitKey, units } = lineUnits(scan.line);
  if (scan.line.barkodData && app.hasScreen('Scf2170')) {
    const rows: Row[] | undefined = await app.openScreen('Scf2170', {
      screenName: 'Scf2170',
      templateType: 'scf2170',
      mod: '',
      pageType: '',
      title: translate._('Varyant Miktarları'),
      selectedDepoKey: 0,
      isVaryantAddScreen: true,
      barkodData: scan.line.barkodData,
      uriActionTopModal: 'checkmark',
      parameters: {
        dataScreen: {
          _key: card._key,
          stokkartkodu: card.stokkartkodu,
          aciklama: card.aciklama,
          birimName: units[0]?.[1],
        },
      },
    });
    const add = () => session.scanCodes('multi_barcode', rows!);
    if (rows?.length) showRefusal(app, await callWithRetry(context, add, session.wasCarriedOut));
    return takeBack(context, scan);
  }
  const counted = new Observable(before);
  const keep = () => context.pendingVariants.set({ line: scan.id, code, cells: counted.get() });
  counted.watch(keep);
  keep();
  for (;;) {
    const variants: Row[] | undefined = await app.openScreen('Scf2300Varyant', {
      rowKey: card._key,
      title: card.aciklama,
      fiyat1: scan.line.birimfiyati,
      barkod: code,
      counted,
    });
    if (!variants?.length) break;
    const line = { kalem_turu: 'MLZM', key: card._key, birim_key: unitKey, m_varyantlar: variants };
    const outcome = await addOnce(context, [line]);
    showRefusal(app, outcome);
    // Refused quantities come back to be mended.
    if (outcome.state !== 'refused' || Number(outcome.reply.code) !== 202) break;
  }
  context.pendingVariants.set(undefined);
  await takeBack(context, scan);
}

/** The app was closed while sizes were being counted: they are there again. */
export async function countOn(
  context: DocumentContext,
  { line: id, code, cells }: PendingVariants,
  onCode: ScanOptions['onCode'],
): Promise<void> {
  const { session } = context;
  const line = session.findLine(id);
  if (!line) return;
  const scan = { id, line, addedQuantity: toBigOrZero(line.miktar) };
  await session.hideWhileReplacing(id, () => enterVariants(audible(context, onCode), scan, code, cells));
}

/** How much comes from which warehouse: entered where one sees how much is there, in place of what the scan has put in. */
async function enterWarehouses(context: DocumentContext, scan: LineChange<AnyDocumentLine>): Promise<void> {
  const { setup, app, session } = context;
  const { _key, stokkartkodu, aciklama } = productOrServiceOf(scan.line);
  const { unitKey, units } = lineUnits(scan.line);
  const depot = warehouseField(setup);
  let refused: Row[] = [];
  do {
    const rows: Row[] | undefined = await app.openScreen('Scf2320', {
      screenName: 'Scf2320',
      templateType: 'scf2320',
      isBarcodeAddScreen: true,
      parameters: {
        dataScreen: { _key, stokkartkodu, aciklama, _key_secilibirim: unitKey, birimler: units },
      },
      // Refused quantities come back to be mended.
      widgetData: refused.map(row => ({ ...row, _key: row._key_sis_depo, birimList: units })),
    });
    refused = [];
    for (const row of rows ?? []) {
      const before = session.linesById();
      const line = {
        kalem_turu: 'MLZM',
        key: _key,
        birim_key: row.selectedBirim,
        miktar: row.selectedMiktar,
      };
      const outcome = await addOnce(context, [{ ...line, [depot]: row._key_sis_depo }], before);
      showRefusal(app, outcome);
      if (outcome.state === 'refused') refused.push(row);
      const [added] = session.linesChangedSince(before);
      if (added && !sameKey(keyOf(added.line[depot]), row._key_sis_depo))
        showRefusal(
          app,
          await callWithRetry(context, () => session.changeLine(added.id, depot, row._key_sis_depo)),
        );
    }
  } while (refused.length);
  await takeBack(context, scan);
}

/** Serials and lots lie where they are, and variants have quantities of their own. */
export const isPlainStock = (line: AnyDocumentLine): boolean => {
  const { takip, ozelliksayisi, hizmetkartkodu } = productOrServiceOf(line);
  return !hizmetkartkodu && takip !== 'S' && takip !== 'L' && !Number(ozelliksayisi);
};

async function offerNewCard(
  context: DocumentContext,
  kind: BatchKind,
  rows: ScanEntry[],
  again: ScanOptions['again'],
): Promise<void> {
  const { setup, app } = context;
  if (
    kind !== 'multi_barcode' ||
    rows.length !== 1 ||
    !setup.hasRight('scf.scf2100.02') ||
    !app.hasScreen('Scf2101')
  )
    return;
  const question = `${rows[0]!.no} ${translate._('barkodu için yeni stok kartı açılsın mı?')}`;
  if (!(await confirm(app, 'Stok Kart Bilgileri', question, 'Warning', ['Kart Aç', 'Vazgeç']))) return;
  const saved = await app.openScreen('Scf2101', {
    mod: 'New',
    title: translate._('Stok Kart Bilgileri'),
    screenName: 'Scf2101',
    templateType: 'scf2101',
    parameters: { stokkartturu: 'ticari_mal', _barkodNo: rows[0]!.no },
  });
  if (saved) again?.();
}

/** Who scans doesn't look at the screen: what waits for an answer is heard, and a page that asks takes the next codes. */
const audible = (context: DocumentContext, onCode: ScanOptions['onCode']): DocumentContext => ({
  ...context,
  app: {
    ...context.app,
    askUser: (...question) => {
      void playErrorSound();
      return context.app.askUser(...question);
    },
    openScreen: (screen, props) => context.app.openScreen(screen, { ...props, onCode }),
  },
});

const textOf = ({ amount = '', unit }: ScanLogText): string =>
  `${formatNumber(amount.replace('-', ''))} ${unit}`;

/** The newest word on the screen is about the newest code, also when it worked. */
function sayAdded(
  app: AppServices,
  touched: LineChange<AnyDocumentLine>[],
  added: LineChange<AnyDocumentLine>[],
): void {
  const [first] = (added.length ? added : touched) as [LineChange<AnyDocumentLine>];
  const read = describeAddition(first);
  const { previous } = first;
  // A patient's name, or a boat's: the next one's goods come into the same line.
  const whose = [previous?.note, previous?.ozelalan1].filter(Boolean).join(', ');
  const what = `${textOf(read)} ${read.name}${whose && ` (${whose})`}`;
  const isOut = read.amount!.startsWith('-');
  if (!added.length) app.showMessage(`${translate._('Eklenmedi:')} ${what}`, 'Warning');
  else if (added.length > 1)
    app.showMessage(`${translate._('Eklendi:')} ${added.length} ${translate._('satır')}`, 'Success');
  else if (previous && !isOut && first.addedQuantity.lt(0)) {
    // The lot that was chosen for twenty pieces holds one.
    const was = describeAddition({
      ...first,
      line: previous,
      previous: undefined,
      addedQuantity: toBigOrZero(previous.miktar),
    });
    app.showMessage(`${read.name}: ${textOf(was)} → ${textOf(read)}`, 'Success');
  } else app.showMessage(`${translate._(isOut ? 'Çıkarıldı:' : 'Eklendi:')} ${what}`, 'Success');
}

export interface ScanOptions {
  /** The codes belong to this line. */
  line?: LineId;
  /** Shows the added stock's prices and lets the user change the line; false takes the scan back. */
  showStock?: (id: LineId) => Promise<boolean>;
  /** Asks how much to take from each warehouse. */
  byWarehouse?: boolean;
  /** Gets what is scanned while a page asks about this one. */
  onCode?: (code: string) => void;
  /** Sends an unknown code again, now that its goods have a card. */
  again?: () => void;
  /** Gets the order that a code has brought in. */
  onOrder?: (order: Row[]) => void;
}

/**
 * Everything a code can bring up, one thing after the other and each only when the answer calls for it: an unknown
 * code, a passive stock, variants, extra materials, stock information. Then the next code can be taken.
 */
export async function scanCodes(
  opened: DocumentContext,
  kind: BatchKind,
  rows: ScanEntry[],
  options: ScanOptions = {},
): Promise<Scanned> {
  const context = audible(opened, options.onCode);
  const { setup, session, app } = context;
  const isPlain = kind === 'multi_barcode' && options.line === undefined;
  const isNumber = kind === 'multi_serial' && options.line === undefined;
  const checks = isPlain
    ? await check(context, rows)
    : isNumber
      ? await checkNumbers(context, rows)
      : undefined;
  if (checks && checks.others.length < rows.length) {
    const { reads, others, unread } = checks;
    if (!reads.length && !others.length) return { taken: false, ...unread[0] };
    const rest: Scanned = others.length ? await scanCodes(opened, kind, others, options) : { taken: true };
    const missed = rest.taken
      ? (rest.left ?? [])
      : others.map(entry => ({ entry, reason: rest.reason ?? '' }));
    const left = [...unread.map(({ entry, reason = '' }) => ({ entry, reason })), ...missed];
    return { ...rest, taken: true, reads: [...reads, ...(rest.reads ?? [])], ...(left.length && { left }) };
  }
  const scanned = await sendCodesOnce(context, kind, rows, options.line);
  if (!scanned) return { taken: false };
  const { outcome, missing: lost = [] } = scanned;
  const before = scanned.before as Map<LineId, AnyDocumentLine>;
  const reply: Row = outcome.state === 'unknown' ? {} : outcome.reply;
  // Other codes can have changed more than a quantity: a lot goes to the pieces that stand there.
  const isOut = rows.every(row => toBigOrZero(row.miktar).lt(0));
  if (isOut) await levelOut(context, before);
  const touched = session.linesChangedSince(before);
  const refused = collectTexts(reply.errors);
  const errors = [...refused, ...lost.map(({ reason }) => reason)];
  // Of a whole batch the user must know which codes are missing; those of a line can't be sent without it.
  const isPart = rows.length > 1 && touched.length > 0 && options.line === undefined;
  const left = isPart ? [...refused.map(reason => leftOf(rows, reason)).filter(one => !!one), ...lost] : [];
  const unnamed = errors.filter(reason => left.every(one => one.reason !== reason));
  if (left.length) void playErrorSound();
  if (unnamed.length && rows.length > 1) await app.askUser('Hata!', unnamed.join('\n'), ['Tamam'], 'Error');
  else if (errors.length) app.showMessage(errors, 'Error');
  const questions = await askedOf(context, reply, before);
  if (!touched.length && !questions.length) {
    // "-1" of the last one takes its line away.
    const gone = [...before].filter(([id]) => !session.findLine(id));
    const taken = gone.map(([id, line]) => ({ id, line, addedQuantity: toBigOrZero(line.miktar).times(-1) }));
    if (taken.length) {
      sayAdded(app, taken, taken);
      return { taken: true, reads: taken.map(describeAddition) };
    }
    const numbers = serialsAddedSince(context, before);
    if (numbers.length) {
      const said = numbers.map(
        ({ name, detail, amount, unit }) => `${name}: ${formatNumber(amount)} ${unit} ${detail}`,
      );
      if (!errors.length) app.showMessage(said, 'Success');
      return { taken: true, line: numbers[0]!.line, reads: numbers };
    }
    const isUnknownCode = errors.length > 0;
    // The next codes don't wait for the answer.
    if (isUnknownCode) void offerNewCard(context, kind, rows, options.again);
    return {
      taken: outcome.state === 'done' && !isUnknownCode && !isOut,
      reason: errors[0] ?? (outcome.state === 'done' && isOut ? 'Belgede yok.' : undefined),
      ...(outcome.state === 'refused' && outcome.isLoginLost && { isLoginLost: true }),
      ...(scanned.unsent && { unsent: true }),
    };
  }
  showWarnings(app, reply);
  const isAdded = !isPlain || (await areAdded(context, touched, before));
  if (!isAdded) {
    for (const scan of touched) await takeBack(context, scan);
    return isAdded === undefined ? { taken: false } : scanCodes(opened, kind, rows, options);
  }

  const kept: LineChange<AnyDocumentLine>[] = [];
  for (const scan of touched) {
    if (await passiveStockPasses(setup, app, productOrServiceOf(scan.line))) kept.push(scan);
    else await takeBack(context, scan);
  }
  for (const scan of kept)
    if (Number(productOrServiceOf(scan.line).ozelliksayisi) > 0 && !scan.line.m_varyantlar?.length)
      await session.hideWhileReplacing(scan.id, () =>
        enterVariants(context, scan, String(rows[0]?.no ?? '')),
      );

  const [only, another] = kept;
  if (options.byWarehouse && kind === 'multi_barcode' && only && !another && isPlainStock(only.line)) {
    const enter = () => enterWarehouses(context, only);
    // What stood on the line before stays there.
    await (before.has(only.id) ? enter() : session.hideWhileReplacing(only.id, enter));
  }

  const orders = questions.filter(isOrderQuestion);
  const extras = questions.filter(question => !isOrderQuestion(question));
  await answerExtraMaterials(context, [
    ...extras,
    ...(await answerOrders(context, orders, rows, options.onOrder)),
  ]);

  if (options.showStock && kind === 'multi_barcode' && kept.length === 1)
    if (session.findLine(kept[0]!.id) && !(await options.showStock(kept[0]!.id)))
      await takeBack(context, kept[0]!);

  // What was read is told last, after the materials that came with it: a quantity that is typed now is its.
  const isRead = ({ id }: LineChange<AnyDocumentLine>) => Number(kept.some(scan => scan.id === id));
  const added = session.linesChangedSince(before).sort((one, other) => isRead(one) - isRead(other));
  if (touched.length && !errors.length && !collectTexts(reply.warnings).length) sayAdded(app, touched, added);
  const missing = rows.length === 1 ? errors.join('\n') : '';
  return {
    taken: true,
    line: added.at(-1)?.id,
    ...(added.length && { reads: added.map(describeAddition) }),
    ...(missing && { missing }),
    ...(left.length && { left }),
  };
}

/** Lines that are all new come in, with the materials that belong to them. */
export async function addLines(
  context: DocumentContext,
  lines: Row[],
): Promise<LineChange<AnyDocumentLine>[]> {
  const { app, session } = context;
  await context.ensureSession();
  const before = session.linesById();
  const outcome = await addOnce(context, lines, before);
  showRefusal(app, outcome);
  if (outcome.state === 'done')
    await answerExtraMaterials(context, await askedOf(context, outcome.reply, before));
  return session.linesChangedSince(before);
}

/** A stock or service as the session takes it in. */
const pickedLine = (row: Row): Row => ({
  miktar: String(row.selectedMiktar ?? 1),
  ...(row.m_varyantlar?.length && { m_varyantlar: row.m_varyantlar }),
  kalem_turu: row.hizmetkartkodu ? 'HZMT' : 'MLZM',
  key: row._key,
  birim_key: row.selectedBirim ?? row.anabirimkey,
  ...(row.selected && row.indirim1 !== undefined && { indirim1: String(row.indirim1 || 0) }),
});

/** Rows that were picked in a stock or service list become lines. */
export async function addPicked(
  context: DocumentContext,
  rows: Row[],
  showStock?: ScanOptions['showStock'],
): Promise<LineId | undefined> {
  const { setup, app, session } = context;
  const passing: Row[] = [];
  for (const row of rows) if (await passiveStockPasses(setup, app, row)) passing.push(row);
  if (!passing.length) return undefined;
  const added = await addLines(context, passing.map(pickedLine));
  if (showStock && added.length === 1 && !(await showStock(added[0]!.id))) await takeBack(context, added[0]!);
  return added.findLast(({ id }) => session.findLine(id))?.id;
}
