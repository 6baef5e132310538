import { data } from '@/core/data';
import { formatDayAndTime } from '@/core/days';
import type { SifType } from '@/core/documentKinds';
import type { Key } from '@/core/keys';
import { route, UNSAVED_QUESTION } from '@/core/navigation';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { AnyDocumentHeader, AnyDocumentLine, AnyDocumentRow } from '@/core/records/documents';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { type CallOutcome, collectTexts, type WsReply } from '@/core/webservice';
import { correctCheckedQuantity, type DeliveryCheck } from '@/documents/scan/deliveryCheck';
import {
  addPickedRows,
  addScannedCodes,
  type CodeKind,
  resumeVariantEntry,
  type ScanOptions,
} from '@/documents/scan/scannedCodes';
import { type AppServices, appServices, servicesForPeriod } from '@/framework/appServices';
import { codeTextOf, type ScanFailure, type ScanLogEntry } from '@/framework/barcode/scanQueue';
import type { FormModel } from '@/framework/form/formModel';
import { type Page, valueName } from '@/framework/form/template';
import type { FormBase } from '@/framework/form/types';
import { pendingSales } from '@/framework/payment/pendingSales';
import { paymentLeaveWarning } from '@/framework/payment/takePayment';
import {
  type ConfirmationLine,
  collectConfirmationLines,
  confirmationTexts,
} from '@/framework/question/confirmationRules';
import type { EntryFailure } from '@/framework/session/bulkEntry';
import { confirm, showWarnings } from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { ReplayResult } from '@/framework/session/editReplay';
import { lineDetails, productOrServiceOf } from '@/framework/session/lineInfo';
import type { LineChange } from '@/framework/session/localRecord';
import { callWaitingForLoginDecision } from '@/framework/session/loginDecision';
import type { SentRecord } from '@/framework/session/sentRecord';
import { type OpenFailure, type RecordProps, SessionRecord } from '@/framework/session/sessionRecord';
import type { DocumentContext, PendingVariants } from '../documentContext';
import { documentSession, headerValue } from '../documentSession';
import {
  createDocumentSetup,
  type DocumentScreenProps,
  type DocumentSetup,
  hasRef,
  keyTextOf,
  mayChangeFooters,
  maySeeAmounts,
  sourceWarehouseOf,
} from '../documentSetup';
import { withholdsIncomeTax } from '../lines/lineChanges';
import {
  comparedTotalsOf,
  type DocumentDraft,
  type DocumentSource,
  describeDifferences,
  describeDocument,
  draftKind,
  openArgumentsOf,
  storedKeyOf,
  versionStampOf,
} from '../save/documentDraft';
import { offerToPrint, prepareSave, sendSave } from '../save/save';
import { DocumentForm, TOTALS_PAGE } from './documentForm';
import { applyLocks, documentAccess, warnIfOrdered } from './documentLocks';
import { DocumentOverview } from './documentOverview';
import { DocumentReturns } from './documentReturns';
import { DocumentSources } from './documentSources';
import { type DocumentSettings, prepareDocumentPages } from './fieldStates';
import { setInitialValues, updateDateAndRates } from './initialValues';
import { documentConfirmationRules } from './saveConfirmation';
import { fetchBilledNoteLines } from './unbilledGoods';

export type DocumentProps = DocumentScreenProps & RecordProps;

/** The screens that list the documents of a type. Offers have none to go to after a save. */
const LIST_SCREENS: Partial<Record<SifType, string>> = {
  SIP: 'Scf2200',
  IRS: 'Scf2210',
  FAT: 'Scf2220',
  TLP: 'Scf2250',
  TSL: 'Scf2520',
  MAL: 'Scf2700',
};

/**
 * Returns the first day of the fiscal period, the main currency and all warehouses of all branches, as the app knows
 * them. Doesn't ask the server.
 */
const currentSettings = (): DocumentSettings => ({
  periodStart: data.donem_baslangic_tarihi,
  mainCurrency: data.firmsInfo.anadovizkey ?? data.anadovizkey,
  warehouses: data.subeler.flatMap(branch =>
    branch.depolar.map((depot): [unknown, string] => [depot._key, `${branch.subeadi} + ${depot.depoadi}`]),
  ),
});

/**
 * An open document: an offer, order, dispatch note, invoice, request, material or delivery slip. The server's editing
 * session has its header and lines.
 *
 * Other files have its form (`documentForm.ts`), who may change it (`documentLocks.ts`), what it begins with
 * (`initialValues.ts`), how its lines are scanned (`scan`) or returned (`documentReturns.ts`), its total and promotions
 * (`documentOverview.ts`), what it is created from (`documentSources.ts`), and the save (`save`).
 */
export class OpenDocument extends SessionRecord<
  DocumentProps,
  DocumentDraft,
  CodeKind,
  AnyDocumentHeader,
  AnyDocumentLine
> {
  readonly setup: DocumentSetup;
  readonly context: DocumentContext;
  readonly settings = currentSettings();
  /** Numbers of the orders that the user has transferred by typing their number. */
  readonly transferredOrderNumbers = new Set<string>();
  readonly overview: DocumentOverview;
  readonly returns = new DocumentReturns(this);
  private readonly sources: DocumentSources;
  /** Undefined until the document is open. */
  private headerForm?: DocumentForm;
  readonly cannotOpenText = 'Belge yeniden açılamadı.';
  readonly missingCodesText = 'Belgeye eklenemeyen kodlar var:';
  protected readonly recoveredText = 'Yanıt gelmedi, ama belge kaydedilmiş:';

  /**
   * Prepares the document and sends nothing; `load` opens it. `callServer` makes the calls of the editing session,
   * `app` all others. `createTabs` returns the tabs that aren't made by the form itself.
   */
  constructor(
    props: DocumentProps,
    readonly createTabs: (document: OpenDocument) => FormBase['components'],
    app: AppServices = appServices,
    callServer = callWaitingForLoginDecision,
  ) {
    super(documentSession, props, app, callServer);
    const { hasRight, parameter } = app.userSettings();
    const parameterText = (name: string) =>
      parameter(name) === undefined ? undefined : String(parameter(name));
    const setup = createDocumentSetup(props, { hasRight, parameter: parameterText });
    this.setup = setup;
    this.sources = new DocumentSources(setup, this.app);
    this.addSources(this.storedKey ? setup.type : (setup.screenParams.aktarType as SifType | undefined), [
      setup.openedRow,
    ]);
    const { title = setup.kind.title } = props;
    const { session } = this;
    const { ensureSessionForEdit: ensureSession } = this.rebuilder;
    const pendingVariants = new Observable<PendingVariants | undefined>(undefined);
    const deliveryCheck = new Observable<DeliveryCheck | undefined>(undefined);
    const enteredPayments = new Observable<unknown>(undefined);
    this.context = {
      setup,
      session,
      app: this.app,
      title: [title, setup.subKind?.name].flatMap(text => (text ? translate._(text) : [])).join(' - '),
      ensureSession,
      sourceWarehouse: line => sourceWarehouseOf(setup, session.document, line),
      takeTypedQuantity: this.scanQueue.takeTypedQuantity,
      pendingVariants,
      deliveryCheck,
      enteredPayments,
    };
    for (const entered of [pendingVariants, deliveryCheck, enteredPayments])
      entered.watch(this.draftWriter.save);
    this.overview = new DocumentOverview(this.context, () => this.page.get() === TOTALS_PAGE);
    session.observableState.watch(() => {
      if (!this.form) return;
      this.overview.update();
      this.headerForm?.refreshTotals();
    });
  }

  get title(): string {
    return this.context.title;
  }
  /** Whether the user can only view the document. */
  get isReadOnly(): boolean {
    return this.setup.mode === 'View';
  }
  /** Whether the user can't add, change or delete lines. */
  get linesLocked(): boolean {
    return this.isReadOnly || this.setup.linesLocked || this.setup.changesOnlyPrices;
  }
  /** Whether the user can't change discounts and costs of the whole document. */
  get footersLocked(): boolean {
    return this.linesLocked || !mayChangeFooters(this.setup);
  }
  protected get draftKind(): string {
    return draftKind(this.setup);
  }
  get storedKey(): Key | undefined {
    return storedKeyOf(this.setup);
  }
  versionStampOf = versionStampOf;
  override get sourceId(): string | undefined {
    const { isCopy, openedRow, screenParams } = this.setup;
    return isCopy || screenParams.aktarType
      ? keyTextOf(openedRow) || keyTextOf(screenParams.dataScreen)
      : undefined;
  }

  /**
   * The account that the document was opened for, such as from a visit or the list of accounts. Undefined if there is
   * none, and for a copy: it keeps the account of its source.
   */
  private get givenAccount(): Row | undefined {
    const { cariData, potansiyelData } = this.setup.screenParams;
    return this.setup.isCopy ? undefined : (cariData ?? potansiyelData);
  }
  /** The account's address that the document was opened for, such as the branch that is visited. */
  private get givenAddress(): unknown {
    return this.setup.screenParams._key_scf_carikart_adresleri;
  }
  /**
   * Returns false for a draft of another account, address or source than the one that this document was opened for. One
   * that was opened for no account takes drafts of any.
   */
  protected override isDraftForThisScreen(draft: DocumentDraft): boolean {
    const { givenAccount, givenAddress } = this;
    return (
      super.isDraftForThisScreen(draft) &&
      (!givenAccount || keyTextOf(givenAccount) === draft.account) &&
      (!givenAddress || keyTextOf(givenAddress) === draft.address)
    );
  }

  // ---- opening ------------------------------------------------------------------------------------

  /**
   * Opens the editing session, reads the server's template and makes the document read-only if its state demands it.
   * Returns "left" if the user may not change it, after telling him.
   */
  protected async openRecord(): Promise<OpenFailure> {
    const { setup, context, props } = this;
    if (setup.mode === 'Modify' && props.isAuthView === false) {
      const text = `${translate._('Yetki ya da yetkileriniz yok, ')}${this.title}`;
      await context.app.askUser('Yetki Hatası', text, ['Tamam'], 'Information');
      return 'left';
    }
    const [template, opened] = await Promise.all([
      this.app.callServer('sis_dinamik_ekran_getir', {
        screen_name: `scf2201.${setup.kind.template}`,
        screen_type: '',
        params: { __belgeturufilter: setup.turu },
      }),
      this.openSession(openArgumentsOf(setup)),
    ]);
    const failed = [template, opened].find(outcome => outcome.state !== 'done');
    if (failed || template.state !== 'done') {
      const reasons = failed?.state === 'refused' ? failed.reasons : [];
      return reasons.length ? reasons : ['Belge açılamadı.'];
    }
    applyLocks(this);
    await warnIfOrdered(this);
    this.pages = prepareDocumentPages(template.reply.result as Page[], setup, this.settings);
    return undefined;
  }

  override lockReason(document: Row): string | undefined {
    // `kilitli` says that somebody has the document open, which can be this user.
    const { kilitli } = this.session.documentAtOpen!;
    const { look, messages } = documentAccess(this.setup, { ...document, kilitli });
    return look && !this.setup.changesOnlyPrices
      ? messages.map(text => translate._(text)).join('\n')
      : undefined;
  }

  /** Unlocks a new document on the server, which begins again without the draft. */
  protected override async onDraftDeclined(): Promise<void> {
    const params = { veriGetirilsin: false, kullaniciAdi: data.user_name };
    if (this.setup.mode === 'New')
      await this.session.changeHeader('kilitli', 'f', params, { isAutomatic: true });
  }

  /**
   * Gives an unsaved document the new date and that day's exchange rates, without telling the user. The old date stays
   * if he had entered something the day before, or has typed the date himself.
   */
  onNewDay = async (): Promise<void> => {
    if (!this.form || !this.draftWriter.isBegunToday) return;
    await updateDateAndRates(this.context);
    this.refreshHeader();
  };

  protected setInitialValues(): Promise<boolean> {
    return setInitialValues(this.context, this.givenAccount, this.givenAddress);
  }

  /**
   * Shows the form. From a draft also takes what the editing session doesn't have, such as entered payments, and gives
   * it today's date. For a new return of a known account then asks whether to select what is returned.
   */
  protected async createForm(draft?: DocumentDraft): Promise<void> {
    const { session, context } = this;
    if (draft) await updateDateAndRates(context);
    this.returns.selectedLines.push(...(draft?.returned ?? []));
    // With the sources as they were then, the save finds out what colleagues have done with them since.
    this.sources.all = draft?.origins ?? this.sources.all;
    if (draft?.payment) context.enteredPayments.set(draft.payment);
    this.headerForm = new DocumentForm(this);
    this.stage.set({ at: 'ready', form: this.headerForm.model });
    this.overview.update();
    if (!draft && !session.lines.length && hasRef(this.givenAccount)) void this.returns.offerSelection();
    const { counted, checked } = draft ?? {};
    if (checked) context.deliveryCheck.set(checked);
    if (counted)
      void this.changeQueue.enqueue(nextTimestamp(), () =>
        resumeVariantEntry(context, counted, this.addBarcode),
      );
  }

  // ---- lines --------------------------------------------------------------------------------------

  /** Shows price and discounts of a product that was just added. The screen sets this. */
  showProductInfo?: ScanOptions['letUserCheckLine'];
  /** `showProductInfo` if the user has switched it on. He can do so while a document is open. */
  private get enabledProductInfo(): ScanOptions['letUserCheckLine'] {
    return data.isStokBilgiGöstermeModu ? this.showProductInfo : undefined;
  }

  /**
   * Sends scanned codes to the document, or to one of its lines, and asks the user what they bring up, such as
   * variants. Returns true if at least some are in; those that were refused go back to the scan queue with the reason.
   * If none is in, or some of a line's codes aren't, returns why, and the caller keeps those. Saves nothing.
   */
  async enterCodes(kind: CodeKind, rows: Row[], line?: LineId): Promise<true | EntryFailure> {
    const { scanQueue, setup } = this;
    this.overview.areLinesScanned = true;
    const scanned = await addScannedCodes(this.context, kind, rows, {
      line,
      letUserCheckLine: this.enabledProductInfo,
      asksForWarehouses: data.isDepoMiktarScreenDefaultEnabled && setup.hasRight('scf.scf2350'),
      onCode: this.addBarcode,
      retryCode: () => {
        const scan = scanQueue.failedCodes.find(one => codeTextOf(one) === rows[0]!.no);
        if (scan && !this.isClosed) scanQueue.retry(scan.id);
      },
      onOrderAdded: order => this.addSources('SIP', order),
    });
    if (scanned.lineToHighlight !== undefined) this.highlightedLine.set(scanned.lineToHighlight);
    const code = rows.length === 1 ? rows[0]!.no : undefined;
    for (const read of scanned.logEntries ?? []) scanQueue.writeLog({ ...read, code });
    if (scanned.missingText) {
      const [entry] = rows as [Row];
      const text = String(entry.no ?? `${entry.start} – ${entry.end}`);
      scanQueue.restore([{ kind, entry, text, state: 'failed', reason: scanned.missingText, partly: true }]);
    }
    if (line !== undefined) this.forgetRefusedSerials();
    if (scanned.isAccepted) scanQueue.forgetDeclined(rows);
    const refused = scanned.refusedCodes ?? [];
    // The queue doesn't know lines.
    if (line !== undefined && refused.length) return { codesLeft: refused.map(({ entry }) => entry) };
    scanQueue.restore(refused.map(one => ({ kind, ...one, state: 'failed' })));
    const { isAccepted, reason, isLoginLost, unsent } = scanned;
    return isAccepted || { reason, isLoginLost, unsent };
  }

  /** Takes serials out of the scan queue that were refused there and have got onto a line in another way. */
  private forgetRefusedSerials(): void {
    const { session, scanQueue } = this;
    const serials = session.lines.flatMap(line =>
      productOrServiceOf(line).takip === 'S' ? lineDetails(line).map(({ name }) => name) : [],
    );
    for (const scan of scanQueue.retryableCodes)
      if (serials.includes(codeTextOf(scan))) scanQueue.remove(scan.id);
  }

  /**
   * Adds what the user has selected in a list of products, services or, for a return, sold lines, to the open document.
   * Questions about them, such as for passive products, come first. Shows refusals.
   */
  protected addRows(rows: Row[], listProps?: Row): Promise<LineChange<AnyDocumentLine>[]> {
    if (listProps?.parameters?.isIade) return this.returns.addSelected(rows);
    this.overview.areLinesScanned = false;
    return addPickedRows(this.context, rows, this.enabledProductInfo);
  }

  /**
   * Changes how much a scan has added to the document or, if scans check a delivery, how much it counts. `quantity`:
   * the right one, not the difference.
   */
  protected override async correctQuantity(
    logEntry: ScanLogEntry,
    quantity: string,
  ): Promise<true | ScanFailure> {
    const isCorrected = await correctCheckedQuantity(this.context, this.scanQueue, logEntry, quantity);
    return isCorrected || super.correctQuantity(logEntry, quantity);
  }

  override refreshHeader(): void {
    this.headerForm?.refresh();
  }

  // ---- drafts and rebuilding ----------------------------------------------------------------------

  describeForDraft() {
    const { session, context, sources } = this;
    const { selectedLines } = this.returns;
    const header: Partial<AnyDocumentHeader> = session.document ?? {};
    const headerChanges = session.editLogWithUnanswered.steps.filter(
      step => step.method === session.protocol.changeHeaderMethod,
    );
    return {
      origins: sources.all,
      totals: comparedTotalsOf(header),
      titles: Object.fromEntries(
        headerChanges.map(({ fields }) => [fields.veri_key, this.titleOfField(fields.veri_key)]),
      ),
      about: describeDocument(header),
      account: keyTextOf(header._key_scf_carikart),
      address: keyTextOf(header._key_scf_carikart_adresleri),
      counted: context.pendingVariants.get(),
      checked: context.deliveryCheck.get(),
      ...(selectedLines.length && { returned: selectedLines }),
      payment: context.enteredPayments.get(),
    };
  }

  /**
   * If the rebuilt document differs from the draft, shows the user how, and asks whether to go on; false if he wants to
   * look at the document first. Else returns true without asking.
   */
  async confirmRebuilt(
    result: ReplayResult,
    { totals, titles = {} }: DocumentDraft,
    changedByColleague: boolean,
  ): Promise<boolean> {
    const { session, app, setup } = this;
    const fieldTitle = (name: string) => translate._(this.titleOfField(name) ?? titles[name] ?? name);
    // During a save the user has confirmed account and total: he also reads what has changed in those.
    const { saveConfirmation } = this.saveChecks;
    const { confirmed } = saveConfirmation;
    const now = confirmed && (await saveConfirmation.readContent());
    const changes = [
      ...describeDifferences(setup, result, totals, comparedTotalsOf(session.document!), fieldTitle),
      ...confirmationTexts(now?.lines ?? []).filter(
        line => !confirmationTexts(confirmed!.lines).includes(line),
      ),
    ];
    if (!changes.length) {
      if (!changedByColleague) app.showMessage('Veriler getirildi', 'Default');
      return true;
    }
    const reason = changedByColleague
      ? 'Siz çalışırken belge başka yerden değiştirilmiş:'
      : 'Belge yeniden oluşturuldu, ancak öncekinden farklı:';
    const text = `${translate._(reason)}\n${changes.join('\n')}`;
    const goesOn = await confirm(app, 'Uyarı!', text, 'Warning', ['Devam Et', 'Belgeye Bak']);
    if (goesOn) saveConfirmation.confirmed = now;
    return goesOn;
  }

  /** Returns the title of a field in the document's form. Undefined if the form doesn't have it. */
  private titleOfField = (name: string): string | undefined =>
    this.pages.flatMap(page => page.alanlar).find(field => valueName(field.fieldname) === name)?.title;

  // ---- saving -------------------------------------------------------------------------------------

  /**
   * Notes what lines were taken from, so that the save finds out if a colleague has used it meanwhile. `rows`: the
   * documents, or their lines, as their list showed them. Does nothing without a `type`.
   */
  addSources(type: SifType | undefined, rows: Row[], content?: DocumentSource['are']): void {
    this.sources.add(type, rows, content);
    this.draftWriter.save();
  }
  override confirmSourceUnchanged(): Promise<boolean> {
    return this.sources.confirmUnchanged();
  }

  prepareSave = async (): Promise<Row | undefined> => {
    // Users rarely open the page that offers the withholding.
    if (withholdsIncomeTax(this) && toBigOrZero(this.session.document!.stopajyuzde).eq(0))
      await this.headerForm!.offerWithholding();
    return prepareSave(this.context, this.saveChecks);
  };
  sendSave = (prepared: Row): Promise<CallOutcome<any>> => sendSave(this.context, prepared);

  /**
   * Returns the lines of the question before a save; the caller asks it. Waits up to 3 seconds for what the server
   * knows, such as the total and the account's addresses, and leaves out what hasn't come by then.
   */
  override async confirmationLines(): Promise<ConfirmationLine[]> {
    const { overview, context, sources, props, returns } = this;
    // The rules wait for it, beside what they ask for themselves.
    const billedNoteLines = fetchBilledNoteLines(context);
    const [addresses, promotions] = await Promise.all([
      overview.waitForAddresses(),
      this.isReadOnly ? [] : overview.waitForPromotions(),
      overview.waitForTotal(),
    ]);
    return collectConfirmationLines(documentConfirmationRules, {
      ...context,
      form: this.form!,
      sources: sources.all,
      addresses,
      promotions,
      returnedLines: returns.selectedLines,
      billedNoteLines,
      findReturnProblem: returns.findProblem,
      period: props.donem_kodu,
      wasWithholdingOffered: this.headerForm!.wasWithholdingOffered && withholdsIncomeTax(this),
    });
  }

  override async onSaveRefused(reply: Row, reasons: readonly string[]): Promise<void> {
    // The second text says what is wrong with which line.
    const [, error] = collectTexts(reply.errors);
    if (error) await this.app.askUser('Hata!', error, ['Tamam'], 'Error');
    else await super.onSaveRefused(reply, reasons);
  }

  /**
   * Shows the server's messages, deletes what the device has noted of card payments for the document, and asks whether
   * to print it.
   */
  async afterSave(_: FormModel, reply: WsReply<any>, key: unknown): Promise<void> {
    const { context, session } = this;
    await pendingSales.deletePaymentsFor(session.document);
    if (reply.msg) context.app.showMessage(reply.msg, 'Success');
    showWarnings(context.app, reply);
    await offerToPrint(context, key);
  }

  /** Returns a warning if money was taken for the document or its payments are being entered. */
  override findLeaveWarning = async (): Promise<string | undefined> => {
    if (this.isReadOnly) return undefined;
    const isEnteringPayments = route.get() === 'Scf4200' && !this.unconfirmedSave.get();
    return (
      (await paymentLeaveWarning(this.session.document)) ??
      (isEnteringPayments ? UNSAVED_QUESTION : undefined)
    );
  };

  // ---- finding a document whose save got no answer ------------------------------------------------

  get listMethod(): string {
    return `${this.setup.kind.table}_listele`;
  }
  get listScreen(): [string, string] | undefined {
    const screen = LIST_SCREENS[this.setup.type];
    return screen ? [screen, 'net'] : undefined;
  }
  searchValues(): Partial<AnyDocumentHeader> {
    const { tarih, _key_scf_carikart } = this.session.document!;
    return { turu: this.setup.turu, tarih, _key_scf_carikart };
  }
  /** Returns the header fields that were changed since the document was opened, with their present values. */
  changedValues(): Row {
    const { editLog, protocol } = this.session;
    const fields = editLog.steps
      .filter(step => step.method === protocol.changeHeaderMethod)
      .map(step => step.fields.veri_key);
    return Object.fromEntries(fields.map(name => [name, headerValue(this.session, name)]));
  }

  /** "FT000012 · 31.12.2026 17:30 · 120,00 TL · Yılmaz Ltd", without a total that the user may not see. */
  describeFound(found: Partial<AnyDocumentRow & AnyDocumentHeader>): string {
    const { fisno, belgeno2, _cdate, net, dovizturu = '', _key_scf_carikart: account } = found;
    const total =
      net === undefined || !maySeeAmounts(this.setup) ? '' : `${formatNumber(net, 2)} ${dovizturu}`.trim();
    return [fisno, belgeno2, formatDayAndTime(_cdate), total, account?.unvan].filter(Boolean).join(' · ');
  }

  /**
   * Tells the user that the document was saved after all, and opens it read-only if he wants to see it. Waits for both.
   */
  override async showRecoveredRecord(found: Row, { session, period }: SentRecord): Promise<void> {
    const { setup, app } = this;
    await pendingSales.deletePaymentsFor({ _key: session, belgeno2: found.belgeno2 });
    const text = `${translate._(this.recoveredText)} ${this.describeFound(found)}`;
    const answer = await app.askUser('Kaydet', text, ['Tamam', 'Belgeyi Göster'], 'SuccessMulti');
    if (answer !== 'Belgeyi Göster') return;
    const parameters = { sifType: setup.type, sifTur: setup.turu, isKasaFisi: setup.isCashInvoice };
    await servicesForPeriod(app, period).openScreen('Scf2201', { mod: 'View', data: found, parameters });
  }
}
