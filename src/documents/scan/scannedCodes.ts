import { keyOf, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { AnyDocumentLine, DocumentLine } from '@/core/records/documents';
import type { Product, ProductRow, ServiceItemRow } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { collectTexts, resultOf } from '@/core/webservice';
import type { DocumentContext, PendingVariants } from '@/documents/documentContext';
import { type DocumentSetup, isSale, warehouseField } from '@/documents/documentSetup';
import { restoreAgreedRates } from '@/documents/form/exchangeRates';
import { fetchTransferableOrder } from '@/documents/form/transfers';
import { takeOrderPrices } from '@/documents/lines/orderPrices';
import type { AppServices } from '@/framework/appServices';
import { fetchSerialOrLot } from '@/framework/barcode/codeReadings';
import { DECLINED, type ScanEntry, type ScanLogText } from '@/framework/barcode/scanQueue';
import { type RefusedCode, sendCodesOnce } from '@/framework/barcode/sendCodesOnce';
import type { SelectedQuantity } from '@/framework/list/types';
import {
  askServerQuestion,
  callWithRetry,
  confirm,
  type ServerQuestion,
  serverQuestionsIn,
  showRefusal,
  showWarnings,
} from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import { lineUnits, productOrServiceOf } from '@/framework/session/lineInfo';
import type { LineChange } from '@/framework/session/localRecord';
import { describeAddition, serialsAddedSince } from '@/framework/session/scanLog';
import { playErrorSound } from '@/platform/sound';
import { askIfScansAdd, type CheckResult, checkBarcodes, checkSerialsAndLots } from './deliveryCheck';
import { removeNegativeDetails, takeBackAddition } from './lineReductions';
import { reasonNotRemoved } from './removalRefusal';
import type { CellQuantities } from './variantGrid';

/**
 * The server's names for kinds of codes. `multi_barcode`: product barcodes, `multi_serial`: serials and lots,
 * `serial_interval`: a range of serials, the others: barcodes with a meaning of their own.
 */
export type CodeKind =
  'multi_barcode' | 'multi_serial' | 'serial_interval' | 'tbs_barcode_t' | 'tbs_barcode_x' | 'tbs_barcode_p';

/** What has become of scanned codes. */
export interface ScanResult {
  /** False: nothing was added, so the code stays in the scan queue. */
  isAccepted: boolean;
  reason?: string;
  /** It failed only because the login had ended. */
  isLoginLost?: boolean;
  /** It failed only for lack of a connection. */
  unsent?: boolean;
  /** The line to point out. */
  lineToHighlight?: LineId;
  /** Errors for a code that was partly added, such as some serials of a range. */
  missingText?: string;
  /** Of several codes, those that weren't added. */
  refusedCodes?: RefusedCode[];
  /** What was added, for the scan log. */
  logEntries?: ScanLogText[];
}

/** A line as the server takes it in. It fills in all that is missing, such as the price. */
export interface LineToAdd {
  /** MLZM: product, HZMT: service. */
  kalem_turu: string;
  /** Key of the product or service. */
  key: unknown;
  /** Key of the unit. */
  birim_key?: unknown;
  miktar?: string;
  /** Quantities by variant. */
  m_varyantlar?: Row[];
  /** Serials and lots. */
  m_seriler?: Row[];
  [otherField: string]: unknown;
}

/**
 * Adds lines to the open document, and doesn't add them twice if an answer is lost. Fills `before` with the lines as
 * they were just before. The caller shows a refusal.
 */
const addLinesOnce = (context: DocumentContext, lines: LineToAdd[], before?: Map<LineId, AnyDocumentLine>) =>
  callWithRetry(context, () => context.session.addLines(lines, before), context.session.wasCarriedOut);

/**
 * Returns whether a product may be added: true unless it is passive and is being sold. Then the company's parameter
 * decides: it is allowed, the user is asked, or it is refused after telling him.
 */
async function confirmPassiveProduct(
  setup: DocumentSetup,
  app: AppServices,
  product: { durum?: string },
): Promise<boolean> {
  if (product.durum !== 'P' || !isSale(setup)) return true;
  const rule = setup.parameter('scf.sif.pasifurun');
  if (rule === '3') {
    await app.askUser('Uyarı!', 'Ürün pasiftir, satışı yapılamaz!', ['Tamam'], 'Error');
    return false;
  }
  if (rule !== '2') return true;
  return confirm(app, 'Uyarı', 'Ürün pasiftir, Satış yapmak istiyor musunuz?', 'Warning', ['Evet', 'Hayır']);
}

/**
 * Asks the user for each of the server's questions whether products that belong to those just added are added, too, and
 * adds them. They can bring further questions, which are asked as well. Shows refusals. Does nothing without questions.
 */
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
    // A message would be covered by the one about the code itself.
    if (outcome.state === 'refused' && outcome.reasons.length)
      await context.app.askUser('Ek Malzemeler!', outcome.reasons.join('\n'), ['Tamam'], 'Error');
    questions = outcome.state === 'done' ? serverQuestionsIn(outcome.reply) : [];
  }
}

/**
 * Returns the server's questions about what was just added, for the caller to ask; [] if there are none. If the answer
 * with them was lost, reads from the server which of the new lines' products have extra materials; [] also without an
 * answer to that.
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
    const outcome = await app.callServer<Product>(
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

/** Returns whether the server asks if the lines of a scanned order are to be added. */
const isOrderQuestion = ({ name }: ServerQuestion) => name === 'yenikalemekle';

/**
 * For codes that are an order's number: asks the user whether to add the order's lines, and adds them at the order's
 * exchange rates. Tells him if that is refused, as for an order with delivery slips. Returns the questions about extra
 * materials that follow, which the caller asks.
 */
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
 * Opens a screen where the user enters a quantity for each variant of the scanned product, waits, and adds them as a
 * line of their own. Then takes back what the scan itself has added, also if he has entered nothing. Meanwhile the
 * document's draft contains what he enters. `before`: quantities to begin with.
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
    // Refused quantities are shown again, to be corrected.
    if (outcome.state !== 'refused' || Number(outcome.reply.code) !== 202) break;
  }
  context.pendingVariants.set(undefined);
  await takeBackAddition(context, addition);
}

/**
 * Opens the screen for variants' quantities again that was open when the app was closed, with what was entered, and
 * adds them as a line. Does nothing if the scanned line is gone.
 */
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

/**
 * Opens a screen where the user enters how much of the scanned product is taken from each warehouse, waits, and adds a
 * line for each. Refused ones are shown again. Then takes back what the scan itself has added, also if he has entered
 * nothing.
 */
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

/** Returns whether the line is a product without serials, lots and variants. False for services. */
export const isPlainProduct = (line: AnyDocumentLine): boolean => {
  const { takip, ozelliksayisi, hizmetkartkodu } = productOrServiceOf(line);
  return !hizmetkartkodu && takip !== 'S' && takip !== 'L' && !Number(ozelliksayisi);
};

/**
 * Asks whether to create a product for an unknown barcode, and opens its form. Once that is saved, scans the code
 * again; if the user leaves it, does nothing more. Only tells him if it is a serial or lot. Doesn't ask for several
 * codes, or without the right to add products.
 */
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
  if (await fetchSerialOrLot(String(rows[0]!.no))) {
    app.showMessage(`${rows[0]!.no}: ${translate._('Bu bir barkod değil, seri ya da lot.')}`, 'Warning');
    return;
  }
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

/**
 * Returns a copy of the context whose questions play an error sound, as whoever scans doesn't look at the screen.
 * Screens that are opened with it pass further scans on to `onCode`.
 */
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

/** Returns the quantity without its sign, and the unit: "2 Koli". */
const quantityText = ({ amount = '', unit }: ScanLogText): string =>
  `${formatNumber(amount.replace('-', ''))} ${unit}`;

/**
 * Shows a message with the product and quantity that were added or removed, "Eklendi: 2 Koli Süt", or only the number
 * of lines if there are several. If `added` is [], says that it wasn't added.
 */
function showWhatWasAdded(
  app: AppServices,
  changes: LineChange<AnyDocumentLine>[],
  added: LineChange<AnyDocumentLine>[],
): void {
  const [first] = (added.length ? added : changes) as [LineChange<AnyDocumentLine>];
  const logEntry = describeAddition(first);
  const { previous } = first;
  // Names such as a patient's: the next patient's goods would go to the same line.
  const noteText = [previous?.note, previous?.ozelalan1].filter(Boolean).join(', ');
  const text = `${quantityText(logEntry)} ${logEntry.name}${noteText && ` (${noteText})`}`;
  const isRemoval = logEntry.amount!.startsWith('-');
  if (!added.length) app.showMessage(`${translate._('Eklenmedi:')} ${text}`, 'Warning');
  else if (added.length > 1)
    app.showMessage(`${translate._('Eklendi:')} ${added.length} ${translate._('satır')}`, 'Success');
  else if (previous && !isRemoval && first.addedQuantity.lt(0)) {
    // For example, a chosen lot has reduced the line's 20 pieces to 1.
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
  /** The line that the codes belong to. Without it the server finds or adds one. */
  line?: LineId;
  /** Shows the added product's prices and lets the user change its line. False takes the scan back. */
  letUserCheckLine?: (id: LineId) => Promise<boolean>;
  /** The user enters how much to take from each warehouse. */
  asksForWarehouses?: boolean;
  /** Gets codes that are scanned while a question or screen about these is open. */
  onCode?: (code: string) => void;
  /** Sends an unknown code again, after a product was created for it. */
  retryCode?: () => void;
  /** Gets the lines of an order that a code has added. */
  onOrderAdded?: (order: Row[]) => void;
}

/**
 * Adds scanned codes to the open document, or counts them if they check expected goods. Then asks whatever follows from
 * them, one question after the other: passive product, variants, warehouses, extra materials. Shows what was added. The
 * server's errors are shown, too, or are in `refusedCodes`: the caller keeps those codes, and writes the scan log.
 */
export async function addScannedCodes(
  documentContext: DocumentContext,
  kind: CodeKind,
  rows: ScanEntry[],
  options: ScanOptions = {},
): Promise<ScanResult> {
  const context = withSoundAndScanner(documentContext, options.onCode);
  const checked = await checkExpectedGoods(context, kind, rows, options.line);
  if (!checked || checked.codesToAdd.length === rows.length) {
    const result = await sendScannedCodes(context, kind, rows, options);
    return result === 'checksGoods' ? addScannedCodes(documentContext, kind, rows, options) : result;
  }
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

/**
 * Counts the codes that check expected goods. Undefined if none of them can check anything: they are of a kind that
 * never does, or belong to one line. There only serials do, as more can be added of a lot that the line has.
 */
async function checkExpectedGoods(
  context: DocumentContext,
  kind: CodeKind,
  rows: ScanEntry[],
  line?: LineId,
): Promise<CheckResult | undefined> {
  if (line !== undefined && rows.some(({ turu }) => turu !== 'S')) return undefined;
  if (kind === 'multi_barcode') return checkBarcodes(context, rows);
  return kind === 'multi_serial' ? checkSerialsAndLots(context, rows) : undefined;
}

/**
 * Sends codes to be added, asks the user whatever follows from them, and shows what was added. Returns 'checksGoods',
 * after taking them back, if he says that they were meant to check expected goods.
 */
async function sendScannedCodes(
  context: DocumentContext,
  kind: CodeKind,
  rows: ScanEntry[],
  options: ScanOptions,
): Promise<ScanResult | 'checksGoods'> {
  const { session, app } = context;
  const sent = await sendCodesOnce(context, kind, rows, options.line);
  if (sent === 'declined') return { isAccepted: false, reason: DECLINED };
  if (!sent) return { isAccepted: false };
  const { outcome, refusedCodes } = sent;
  const before = sent.before as Map<LineId, AnyDocumentLine>;
  const reply: Row = outcome.state === 'unknown' ? {} : outcome.reply;
  // A removed code can leave a variant or lot below 0.
  const isRemoval = rows.every(row => toBigOrZero(row.miktar).lt(0));
  if (isRemoval) await removeNegativeDetails(context, before);
  const changes = session.linesChangedSince(before);
  const errors =
    outcome.state === 'unknown' ? refusedCodes.map(({ reason }) => reason) : collectTexts(reply.errors);
  // A list of one line's codes shows no reasons.
  const otherErrors = errors.filter(
    reason => options.line !== undefined || refusedCodes.every(one => one.reason !== reason),
  );
  if (refusedCodes.length) void playErrorSound();
  if (otherErrors.length && rows.length > 1)
    await app.askUser('Hata!', otherErrors.join('\n'), ['Tamam'], 'Error');
  else if (errors.length) app.showMessage(errors, 'Error');
  const questions = await questionsAfterAdding(context, reply, before);
  if (!changes.length && !questions.length) {
    const result = showRemovalOrSerials(context, before, errors);
    if (result) return { ...result, ...(refusedCodes.length && { refusedCodes }) };
    const isUnknownCode = errors.length > 0;
    // The next codes don't wait for his answer.
    if (isUnknownCode) void offerNewProduct(context, kind, rows, options.retryCode);
    return {
      isAccepted: outcome.state === 'done' && !isUnknownCode && !isRemoval,
      reason:
        errors[0] ??
        (outcome.state === 'done' && isRemoval ? await reasonNotRemoved(context, kind, rows[0]!) : undefined),
      ...(outcome.state === 'refused' && outcome.isLoginLost && { isLoginLost: true }),
      ...(sent.unsent && { unsent: true }),
    };
  }
  showWarnings(app, reply);
  const isBarcode = kind === 'multi_barcode' && options.line === undefined;
  const isAdded = !isBarcode || (await askIfScansAdd(context, changes, before));
  if (!isAdded) {
    for (const scan of changes) await takeBackAddition(context, scan);
    return isAdded === undefined ? { isAccepted: false } : 'checksGoods';
  }
  const confirmed = await completeProducts(context, kind, rows, options, changes, before);
  await takeOrderPrices(context, before);

  const orders = questions.filter(isOrderQuestion);
  const extras = questions.filter(question => !isOrderQuestion(question));
  await offerExtraMaterials(context, [
    ...extras,
    ...(await offerScannedOrders(context, orders, rows, options.onOrderAdded)),
  ]);

  if (options.letUserCheckLine && kind === 'multi_barcode' && confirmed.length === 1)
    if (session.findLine(confirmed[0]!.id) && !(await options.letUserCheckLine(confirmed[0]!.id)))
      await takeBackAddition(context, confirmed[0]!);

  // The scanned product comes last, after its extra materials, because a quantity that is typed next is meant for it.
  const isScanned = ({ id }: LineChange<AnyDocumentLine>) => Number(confirmed.some(scan => scan.id === id));
  const added = session.linesChangedSince(before).sort((one, other) => isScanned(one) - isScanned(other));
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

/**
 * For codes that have changed no line's quantity: shows which lines were deleted with their last piece, or which
 * serials and lots were added to lines, and returns that for the scan log. Undefined, without a message, if nothing has
 * changed at all.
 */
function showRemovalOrSerials(
  context: DocumentContext,
  before: Map<LineId, AnyDocumentLine>,
  errors: string[],
): ScanResult | undefined {
  const { session, app } = context;
  const deletedLines = [...before].filter(([id]) => !session.findLine(id));
  const removals = deletedLines.map(([id, line]) => ({
    id,
    line,
    addedQuantity: toBigOrZero(line.miktar).times(-1),
  }));
  if (removals.length) {
    showWhatWasAdded(app, removals, removals);
    return { isAccepted: true, logEntries: removals.map(describeAddition) };
  }
  const serialEntries = serialsAddedSince(context, before);
  if (!serialEntries.length) return undefined;
  const texts = serialEntries.map(({ name, detail = '', amount, unit }) =>
    `${name}: ${formatNumber(amount)} ${unit} ${detail}`.trim(),
  );
  if (!errors.length) app.showMessage(texts, 'Success');
  return { isAccepted: true, lineToHighlight: serialEntries[0]!.line, logEntries: serialEntries };
}

/**
 * Asks the user what is still open about products that were just added: whether a passive one may be sold, how much of
 * each variant and, if `options` want that, from which warehouse. Takes back passive ones that he or the company
 * refuses, and returns the others.
 */
async function completeProducts(
  context: DocumentContext,
  kind: CodeKind,
  rows: ScanEntry[],
  options: ScanOptions,
  changes: LineChange<AnyDocumentLine>[],
  before: Map<LineId, AnyDocumentLine>,
): Promise<LineChange<AnyDocumentLine>[]> {
  const { setup, session, app } = context;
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
    // Only a new line is hidden meanwhile.
    await (before.has(only.id) ? enter() : session.hideWhileReplacing(only.id, enter));
  }
  return confirmed;
}

/**
 * Adds lines to the open document, asks the user about extra materials that belong to them, and adds those, too.
 * Returns all lines that were added or have grown; [] after showing a refusal.
 */
export async function addLinesWithMaterials(
  context: DocumentContext,
  lines: LineToAdd[],
): Promise<LineChange<AnyDocumentLine>[]> {
  const { app, session } = context;
  await context.ensureSession();
  const before = session.linesById();
  const outcome = await addLinesOnce(context, lines, before);
  showRefusal(app, outcome);
  await takeOrderPrices(context, before);
  if (outcome.state === 'done')
    await offerExtraMaterials(context, await questionsAfterAdding(context, outcome.reply, before));
  return session.linesChangedSince(before);
}

/** A product or service that was picked in a list. */
type PickedRow = Partial<ProductRow & ServiceItemRow & Pick<DocumentLine, 'indirim1' | 'm_varyantlar'>> &
  SelectedQuantity & { selected?: boolean };

/**
 * Returns the line for a product or service that was picked in a list, with the quantity, unit and discount that were
 * chosen there. Quantity 1 and the main unit if none was.
 */
const lineOfPickedRow = (row: PickedRow): LineToAdd => ({
  miktar: String(row.selectedMiktar ?? 1),
  ...(row.m_varyantlar?.length && { m_varyantlar: row.m_varyantlar }),
  kalem_turu: row.hizmetkartkodu ? 'HZMT' : 'MLZM',
  key: row._key,
  birim_key: row.selectedBirim ?? row.anabirimkey,
  ...(row.selected && row.indirim1 !== undefined && { indirim1: String(row.indirim1 || 0) }),
});

/**
 * Adds products and services that were picked in a list to the open document, after asking about passive ones. Returns
 * their lines, after those of extra materials; [] if there are none. Shows refusals. `letUserCheckLine` is only called if
 * one line was added; if it returns false, that line is taken back.
 */
export async function addPickedRows(
  context: DocumentContext,
  rows: Row[],
  letUserCheckLine?: ScanOptions['letUserCheckLine'],
): Promise<LineChange<AnyDocumentLine>[]> {
  const { setup, app, session } = context;
  const confirmed: Row[] = [];
  for (const row of rows) if (await confirmPassiveProduct(setup, app, row)) confirmed.push(row);
  if (!confirmed.length) return [];
  await context.ensureSession();
  const before = session.linesById();
  const added = await addLinesWithMaterials(context, confirmed.map(lineOfPickedRow));
  if (letUserCheckLine && added.length === 1 && !(await letUserCheckLine(added[0]!.id)))
    await takeBackAddition(context, added[0]!);
  const isPicked = ({ line }: LineChange<AnyDocumentLine>) =>
    Number(confirmed.some(row => sameKey(row._key, productOrServiceOf(line)._key)));
  return session.linesChangedSince(before).sort((one, other) => isPicked(one) - isPicked(other));
}
