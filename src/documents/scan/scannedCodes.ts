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
import { askIfScansAdd, checkBarcodes, checkSerialsAndLots } from './deliveryCheck';
import { removeNegativeDetails, takeBackAddition } from './lineReductions';
import type { CellQuantities } from './variantGrid';

export type CodeKind =
  'multi_barcode' | 'multi_serial' | 'serial_interval' | 'tbs_barcode_t' | 'tbs_barcode_x' | 'tbs_barcode_p';

export interface ScanResult {
  /** False: nothing came of the code, so it stays where the user can see and mend it. */
  isAccepted: boolean;
  reason?: string;
  /** It failed only because the login was gone. */
  isLoginLost?: boolean;
  /** It failed only for want of a connection. */
  unsent?: boolean;
  /** The line to point out. */
  lineToHighlight?: LineId;
  /** What isn't in, although the rest of the code is: serials of a range. */
  missingText?: string;
  /** Of many codes those that aren't in, and why. */
  refusedCodes?: RefusedCode[];
  /** What has come in, to be read from an arm's length. */
  logEntries?: ScanLogText[];
}

/** The longest code that is named: a short one can stand in another one. */
function findRefusedCode(rows: ScanEntry[], reason: string): RefusedCode | undefined {
  const named = rows.filter(({ no = '' }) => no.length > 2 && reason.includes(no));
  const [entry] = named.sort((a, b) => b.no!.length - a.no!.length);
  return entry && { entry, reason };
}

/** Lines come in once, also when the answer gets lost. */
const addLinesOnce = (context: DocumentContext, lines: Row[], before?: Map<LineId, AnyDocumentLine>) =>
  callWithRetry(context, () => context.session.addLines(lines, before), context.session.wasCarriedOut);

/** A passive stock is sold, asked about or refused, as the company wants it. What is left of it can still come back or be scrapped. */
async function confirmPassiveProduct(setup: DocumentSetup, app: AppServices, product: Row): Promise<boolean> {
  if (product.durum !== 'P' || !isSale(setup)) return true;
  const rule = setup.parameter('scf.sif.pasifurun');
  if (rule === '3') {
    await app.askUser('Uyarı!', 'Ürün pasiftir, satışı yapılamaz!', ['Tamam'], 'Error');
    return false;
  }
  if (rule !== '2') return true;
  return confirm(app, 'Uyarı', 'Ürün pasiftir, Satış yapmak istiyor musunuz?', 'Warning', ['Evet', 'Hayır']);
}

/** Materials that belong to a stock just added; those may bring further ones. */
async function offerExtraMaterials(
  context: DocumentContext,
  firstQuestions: ServerQuestion[],
): Promise<void> {
  let questions = firstQuestions;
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
async function questionsAfterAdding(
  { app, session }: DocumentContext,
  reply: Row,
  before: Map<LineId, AnyDocumentLine>,
): Promise<ServerQuestion[]> {
  if (reply.result || reply.s_warnings) return serverQuestionsIn(reply);
  const added = [...session.linesById()].filter(([id]) => !before.has(id));
  const questionsByLine = added.map(async ([, line]) => {
    const { _key, aciklama } = productOrServiceOf(line);
    const outcome = await app.callServer<Row>(
      'scf_stokkart_getir',
      { key: _key },
      { silent: true, ms: 5000 },
    );
    const text = `${aciklama}: ${translate._('Ek malzemeleri de eklensin mi?')}`;
    const hasExtraMaterials = resultOf(outcome)?.m_ekmalzemeler?.length;
    return hasExtraMaterials ? [{ name: 'ekmalzeme', text, _key, isNotice: false, value: text }] : [];
  });
  return (await Promise.all(questionsByLine)).flat();
}

const isOrderQuestion = ({ name }: ServerQuestion) => name === 'yenikalemekle';

/** A code can be an order's number: its lines come in when the user wants them. */
async function offerScannedOrders(
  context: DocumentContext,
  questions: ServerQuestion[],
  rows: ScanEntry[],
  onOrder: ScanOptions['onOrderAdded'],
): Promise<ServerQuestion[]> {
  const materialQuestions: ServerQuestion[] = [];
  for (const question of questions) {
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
    materialQuestions.push(...serverQuestionsIn(outcome.reply));
    showWarnings(context.app, outcome.reply);
  }
  return materialQuestions;
}

/**
 * A stock in sizes or colours: the scan says only which stock, so the quantities are entered variant by variant. Its own
 * line goes in any case: without variants it could be neither sold nor mended.
 */
async function enterVariantQuantities(
  context: DocumentContext,
  addition: LineChange<AnyDocumentLine>,
  code: string,
  before: CellQuantities = {},
): Promise<void> {
  const { app, session } = context;
  const product = productOrServiceOf(addition.line);
  const { unitKey, units } = lineUnits(addition.line);
  if (addition.line.barkodData && app.hasScreen('Scf2170')) {
    const rows: Row[] | undefined = await app.openScreen('Scf2170', {
      screenName: 'Scf2170',
      templateType: 'scf2170',
      mod: '',
      pageType: '',
      title: translate._('Varyant Miktarları'),
      selectedDepoKey: 0,
      isVaryantAddScreen: true,
      barkodData: addition.line.barkodData,
      uriActionTopModal: 'checkmark',
      parameters: {
        dataScreen: {
          _key: product._key,
          stokkartkodu: product.stokkartkodu,
          aciklama: product.aciklama,
          birimName: units[0]?.[1],
        },
      },
    });
    const add = () => session.scanCodes('multi_barcode', rows!);
    if (rows?.length) showRefusal(app, await callWithRetry(context, add, session.wasCarriedOut));
    return takeBackAddition(context, addition);
  }
  const counted = new Observable(before);
  const savePending = () => context.pendingVariants.set({ line: addition.id, code, cells: counted.get() });
  counted.watch(savePending);
  savePending();
  for (;;) {
    const variants: Row[] | undefined = await app.openScreen('Scf2300Varyant', {
      rowKey: product._key,
      title: product.aciklama,
      fiyat1: addition.line.birimfiyati,
      barkod: code,
      counted,
    });
    if (!variants?.length) break;
    const line = { kalem_turu: 'MLZM', key: product._key, birim_key: unitKey, m_varyantlar: variants };
    const outcome = await addLinesOnce(context, [line]);
    showRefusal(app, outcome);
    // Refused quantities come back to be mended.
    if (outcome.state !== 'refused' || Number(outcome.reply.code) !== 202) break;
  }
  context.pendingVariants.set(undefined);
  await takeBackAddition(context, addition);
}

/** The app was closed while sizes were being counted: they are there again. */
export async function resumeVariantEntry(
  context: DocumentContext,
  { line: id, code, cells }: PendingVariants,
  onCode: ScanOptions['onCode'],
): Promise<void> {
  const { session } = context;
  const line = session.findLine(id);
  if (!line) return;
  const addition = { id, line, addedQuantity: toBigOrZero(line.miktar) };
  await session.hideWhileReplacing(id, () =>
    enterVariantQuantities(withSoundAndScanner(context, onCode), addition, code, cells),
  );
}

/** How much comes from which warehouse: entered where one sees how much is there, in place of what the scan has put in. */
async function enterQuantitiesByWarehouse(
  context: DocumentContext,
  addition: LineChange<AnyDocumentLine>,
): Promise<void> {
  const { setup, app, session } = context;
  const { _key, stokkartkodu, aciklama } = productOrServiceOf(addition.line);
  const { unitKey, units } = lineUnits(addition.line);
  const depot = warehouseField(setup);
  let refusedRows: Row[] = [];
  do {
    const rows: Row[] | undefined = await app.openScreen('Scf2320', {
      screenName: 'Scf2320',
      templateType: 'scf2320',
      isBarcodeAddScreen: true,
      parameters: {
        dataScreen: { _key, stokkartkodu, aciklama, _key_secilibirim: unitKey, birimler: units },
      },
      // Refused quantities come back to be mended.
      widgetData: refusedRows.map(row => ({ ...row, _key: row._key_sis_depo, birimList: units })),
    });
    refusedRows = [];
    for (const row of rows ?? []) {
      const before = session.linesById();
      const line = {
        kalem_turu: 'MLZM',
        key: _key,
        birim_key: row.selectedBirim,
        miktar: row.selectedMiktar,
      };
      const outcome = await addLinesOnce(context, [{ ...line, [depot]: row._key_sis_depo }], before);
      showRefusal(app, outcome);
      if (outcome.state === 'refused') refusedRows.push(row);
      const [added] = session.linesChangedSince(before);
      if (added && !sameKey(keyOf(added.line[depot]), row._key_sis_depo))
        showRefusal(
          app,
          await callWithRetry(context, () => session.changeLine(added.id, depot, row._key_sis_depo)),
        );
    }
  } while (refusedRows.length);
  await takeBackAddition(context, addition);
}

/** Serials and lots lie where they are, and variants have quantities of their own. */
export const isPlainProduct = (line: AnyDocumentLine): boolean => {
  const { takip, ozelliksayisi, hizmetkartkodu } = productOrServiceOf(line);
  return !hizmetkartkodu && takip !== 'S' && takip !== 'L' && !Number(ozelliksayisi);
};

async function offerNewProduct(
  context: DocumentContext,
  kind: CodeKind,
  rows: ScanEntry[],
  retryCode: ScanOptions['retryCode'],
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
  if (saved) retryCode?.();
}

/** Who scans doesn't look at the screen: what waits for an answer is heard, and a page that asks takes the next codes. */
const withSoundAndScanner = (context: DocumentContext, onCode: ScanOptions['onCode']): DocumentContext => ({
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

const quantityText = ({ amount = '', unit }: ScanLogText): string =>
  `${formatNumber(amount.replace('-', ''))} ${unit}`;

/** The newest word on the screen is about the newest code, also when it worked. */
function showWhatWasAdded(
  app: AppServices,
  changes: LineChange<AnyDocumentLine>[],
  added: LineChange<AnyDocumentLine>[],
): void {
  const [first] = (added.length ? added : changes) as [LineChange<AnyDocumentLine>];
  const logEntry = describeAddition(first);
  const { previous } = first;
  // A patient's name, or a boat's: the next one's goods come into the same line.
  const noteText = [previous?.note, previous?.ozelalan1].filter(Boolean).join(', ');
  const text = `${quantityText(logEntry)} ${logEntry.name}${noteText && ` (${noteText})`}`;
  const isRemoval = logEntry.amount!.startsWith('-');
  if (!added.length) app.showMessage(`${translate._('Eklenmedi:')} ${text}`, 'Warning');
  else if (added.length > 1)
    app.showMessage(`${translate._('Eklendi:')} ${added.length} ${translate._('satır')}`, 'Success');
  else if (previous && !isRemoval && first.addedQuantity.lt(0)) {
    // The lot that was chosen for twenty pieces holds one.
    const entryBefore = describeAddition({
      ...first,
      line: previous,
      previous: undefined,
      addedQuantity: toBigOrZero(previous.miktar),
    });
    app.showMessage(`${logEntry.name}: ${quantityText(entryBefore)} → ${quantityText(logEntry)}`, 'Success');
  } else app.showMessage(`${translate._(isRemoval ? 'Çıkarıldı:' : 'Eklendi:')} ${text}`, 'Success');
}

export interface ScanOptions {
  /** The codes belong to this line. */
  line?: LineId;
  /** Shows the added stock's prices and lets the user change the line; false takes the scan back. */
  letUserCheckLine?: (id: LineId) => Promise<boolean>;
  /** Asks how much to take from each warehouse. */
  asksForWarehouses?: boolean;
  /** Gets what is scanned while a page asks about this one. */
  onCode?: (code: string) => void;
  /** Sends an unknown code again, now that its goods have a card. */
  retryCode?: () => void;
  /** Gets the order that a code has brought in. */
  onOrderAdded?: (order: Row[]) => void;
}

/**
 * Everything a code can bring up, one thing after the other and each only when the answer calls for it: an unknown
 * code, a passive stock, variants, extra materials, stock information. Then the next code can be taken.
 */
export async function addScannedCodes(
  documentContext: DocumentContext,
  kind: CodeKind,
  rows: ScanEntry[],
  options: ScanOptions = {},
): Promise<ScanResult> {
  const context = withSoundAndScanner(documentContext, options.onCode);
  const { setup, session, app } = context;
  const isBarcode = kind === 'multi_barcode' && options.line === undefined;
  const isNumber = kind === 'multi_serial' && options.line === undefined;
  const checked = isBarcode
    ? await checkBarcodes(context, rows)
    : isNumber
      ? await checkSerialsAndLots(context, rows)
      : undefined;
  if (checked && checked.codesToAdd.length < rows.length) {
    const { logEntries, codesToAdd, failedCodes } = checked;
    if (!logEntries.length && !codesToAdd.length) return { isAccepted: false, ...failedCodes[0] };
    const resultOfRest: ScanResult = codesToAdd.length
      ? await addScannedCodes(documentContext, kind, codesToAdd, options)
      : { isAccepted: true };
    const missed = resultOfRest.isAccepted
      ? (resultOfRest.refusedCodes ?? [])
      : codesToAdd.map(entry => ({ entry, reason: resultOfRest.reason ?? '' }));
    const refusedCodes = [...failedCodes.map(({ entry, reason = '' }) => ({ entry, reason })), ...missed];
    return {
      ...resultOfRest,
      isAccepted: true,
      logEntries: [...logEntries, ...(resultOfRest.logEntries ?? [])],
      ...(refusedCodes.length && { refusedCodes }),
    };
  }
  const sent = await sendCodesOnce(context, kind, rows, options.line);
  if (!sent) return { isAccepted: false };
  const { outcome, missing: missingCodes = [] } = sent;
  const before = sent.before as Map<LineId, AnyDocumentLine>;
  const reply: Row = outcome.state === 'unknown' ? {} : outcome.reply;
  // Other codes can have changed more than a quantity: a lot goes to the pieces that stand there.
  const isRemoval = rows.every(row => toBigOrZero(row.miktar).lt(0));
  if (isRemoval) await removeNegativeDetails(context, before);
  const changes = session.linesChangedSince(before);
  const refused = collectTexts(reply.errors);
  const errors = [...refused, ...missingCodes.map(({ reason }) => reason)];
  // Of a whole batch the user must know which codes are missing; those of a line can't be sent without it.
  const isPartlyAdded = rows.length > 1 && changes.length > 0 && options.line === undefined;
  const refusedCodes = isPartlyAdded
    ? [...refused.map(reason => findRefusedCode(rows, reason)).filter(one => !!one), ...missingCodes]
    : [];
  const otherErrors = errors.filter(reason => refusedCodes.every(one => one.reason !== reason));
  if (refusedCodes.length) void playErrorSound();
  if (otherErrors.length && rows.length > 1)
    await app.askUser('Hata!', otherErrors.join('\n'), ['Tamam'], 'Error');
  else if (errors.length) app.showMessage(errors, 'Error');
  const questions = await questionsAfterAdding(context, reply, before);
  if (!changes.length && !questions.length) {
    // "-1" of the last one takes its line away.
    const deletedLines = [...before].filter(([id]) => !session.findLine(id));
    const taken = deletedLines.map(([id, line]) => ({
      id,
      line,
      addedQuantity: toBigOrZero(line.miktar).times(-1),
    }));
    if (taken.length) {
      showWhatWasAdded(app, taken, taken);
      return { isAccepted: true, logEntries: taken.map(describeAddition) };
    }
    const serialEntries = serialsAddedSince(context, before);
    if (serialEntries.length) {
      const said = serialEntries.map(
        ({ name, detail, amount, unit }) => `${name}: ${formatNumber(amount)} ${unit} ${detail}`,
      );
      if (!errors.length) app.showMessage(said, 'Success');
      return { isAccepted: true, lineToHighlight: serialEntries[0]!.line, logEntries: serialEntries };
    }
    const isUnknownCode = errors.length > 0;
    // The next codes don't wait for the answer.
    if (isUnknownCode) void offerNewProduct(context, kind, rows, options.retryCode);
    return {
      isAccepted: outcome.state === 'done' && !isUnknownCode && !isRemoval,
      reason: errors[0] ?? (outcome.state === 'done' && isRemoval ? 'Belgede yok.' : undefined),
      ...(outcome.state === 'refused' && outcome.isLoginLost && { isLoginLost: true }),
      ...(sent.unsent && { unsent: true }),
    };
  }
  showWarnings(app, reply);
  const isAdded = !isBarcode || (await askIfScansAdd(context, changes, before));
  if (!isAdded) {
    for (const scan of changes) await takeBackAddition(context, scan);
    return isAdded === undefined
      ? { isAccepted: false }
      : addScannedCodes(documentContext, kind, rows, options);
  }

  const confirmed: LineChange<AnyDocumentLine>[] = [];
  for (const scan of changes) {
    if (await confirmPassiveProduct(setup, app, productOrServiceOf(scan.line))) confirmed.push(scan);
    else await takeBackAddition(context, scan);
  }
  for (const scan of confirmed)
    if (Number(productOrServiceOf(scan.line).ozelliksayisi) > 0 && !scan.line.m_varyantlar?.length)
      await session.hideWhileReplacing(scan.id, () =>
        enterVariantQuantities(context, scan, String(rows[0]?.no ?? '')),
      );

  const [only, another] = confirmed;
  if (
    options.asksForWarehouses &&
    kind === 'multi_barcode' &&
    only &&
    !another &&
    isPlainProduct(only.line)
  ) {
    const enter = () => enterQuantitiesByWarehouse(context, only);
    // What stood on the line before stays there.
    await (before.has(only.id) ? enter() : session.hideWhileReplacing(only.id, enter));
  }

  const orders = questions.filter(isOrderQuestion);
  const extras = questions.filter(question => !isOrderQuestion(question));
  await offerExtraMaterials(context, [
    ...extras,
    ...(await offerScannedOrders(context, orders, rows, options.onOrderAdded)),
  ]);

  if (options.letUserCheckLine && kind === 'multi_barcode' && confirmed.length === 1)
    if (session.findLine(confirmed[0]!.id) && !(await options.letUserCheckLine(confirmed[0]!.id)))
      await takeBackAddition(context, confirmed[0]!);

  // What was read is told last, after the materials that came with it: a quantity that is typed now is its.
  const isRead = ({ id }: LineChange<AnyDocumentLine>) => Number(confirmed.some(scan => scan.id === id));
  const added = session.linesChangedSince(before).sort((one, other) => isRead(one) - isRead(other));
  if (changes.length && !errors.length && !collectTexts(reply.warnings).length)
    showWhatWasAdded(app, changes, added);
  const missingText = rows.length === 1 ? errors.join('\n') : '';
  return {
    isAccepted: true,
    lineToHighlight: added.at(-1)?.id,
    ...(added.length && { logEntries: added.map(describeAddition) }),
    ...(missingText && { missingText }),
    ...(refusedCodes.length && { refusedCodes }),
  };
}

/** Lines that are all new come in, with the materials that belong to them. */
export async function addLinesWithMaterials(
  context: DocumentContext,
  lines: Row[],
): Promise<LineChange<AnyDocumentLine>[]> {
  const { app, session } = context;
  await context.ensureSession();
  const before = session.linesById();
  const outcome = await addLinesOnce(context, lines, before);
  showRefusal(app, outcome);
  if (outcome.state === 'done')
    await offerExtraMaterials(context, await questionsAfterAdding(context, outcome.reply, before));
  return session.linesChangedSince(before);
}

/** A stock or service as the session takes it in. */
const lineOfPickedRow = (row: Row): Row => ({
  miktar: String(row.selectedMiktar ?? 1),
  ...(row.m_varyantlar?.length && { m_varyantlar: row.m_varyantlar }),
  kalem_turu: row.hizmetkartkodu ? 'HZMT' : 'MLZM',
  key: row._key,
  birim_key: row.selectedBirim ?? row.anabirimkey,
  ...(row.selected && row.indirim1 !== undefined && { indirim1: String(row.indirim1 || 0) }),
});

/** Rows that were picked in a stock or service list become lines. */
export async function addPickedRows(
  context: DocumentContext,
  rows: Row[],
  letUserCheckLine?: ScanOptions['letUserCheckLine'],
): Promise<LineId | undefined> {
  const { setup, app, session } = context;
  const confirmed: Row[] = [];
  for (const row of rows) if (await confirmPassiveProduct(setup, app, row)) confirmed.push(row);
  if (!confirmed.length) return undefined;
  const added = await addLinesWithMaterials(context, confirmed.map(lineOfPickedRow));
  if (letUserCheckLine && added.length === 1 && !(await letUserCheckLine(added[0]!.id)))
    await takeBackAddition(context, added[0]!);
  return added.findLast(({ id }) => session.findLine(id))?.id;
}
