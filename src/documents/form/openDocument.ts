import { data } from '@/core/data';
import { formatDayAndTime } from '@/core/days';
import { type SifType, UNORDERED_REQUEST } from '@/core/documentKinds';
import { showWhileSending, showWhileWaiting } from '@/core/infoPanel';
import { type Key, keyOf } from '@/core/keys';
import { route, UNSAVED_QUESTION } from '@/core/navigation';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { AnyDocumentHeader, AnyDocumentLine } from '@/core/records/documents';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { type CallOutcome, collectTexts, type WsReply } from '@/core/webservice';
import type { DocumentContext, PendingVariants } from '@/documents/documentContext';
import { documentSession, headerValue } from '@/documents/documentSession';
import {
  createDocumentSetup,
  type DocumentScreenProps,
  hasRef,
  isNewOrCopy,
  keyTextOf,
  mayChangeFooters,
  maySeeAmounts,
  sameRef,
  sourceWarehouseOf,
} from '@/documents/documentSetup';
import { offerWithholding, subtotal, withholdsIncomeTax } from '@/documents/lines/lineChanges';
import { type ChooseDetails, returnLines, soldLines, tooMuch } from '@/documents/returns/returns';
import {
  comparedTotalsOf,
  type DocumentDraft,
  type DocumentSource,
  describeDifferences,
  describeDocument,
  draftKind,
  openArgumentsOf,
  versionStampOf,
} from '@/documents/save/documentDraft';
import { offerToPrint, prepareSave, sendSave } from '@/documents/save/save';
import { type Checked, correctCheck } from '@/documents/scan/checking';
import { addPicked, type BatchKind, countOn, type ScanOptions, scanCodes } from '@/documents/scan/scan';
import { type AppServices, appServices, servicesForPeriod } from '@/framework/appServices';
import { codeTextOf, type ScanFailure, type ScanLogEntry } from '@/framework/barcode/scanQueue';
import { FormModel } from '@/framework/form/formModel';
import { servicesForForm } from '@/framework/form/formSteps';
import { type Page, valueName } from '@/framework/form/template';
import type { FormBase, Values } from '@/framework/form/types';
import { CHANGE_DATE_RIGHT } from '@/framework/form/vouchers';
import { recordAccess } from '@/framework/list/openRecord';
import { pendingSales } from '@/framework/payment/pendingSales';
import { paymentLeaveWarning } from '@/framework/payment/takePayment';
import {
  type ConfirmationLine,
  collectConfirmationLines,
  confirmationTexts,
} from '@/framework/question/confirmationRules';
import { openDocumentForms } from '@/framework/records/recordForms';
import { callInLiveSession, confirm, showWarnings } from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { ReplayResult } from '@/framework/session/editReplay';
import { callWaitingForLoginDecision } from '@/framework/session/loginDecision';
import type { SentRecord } from '@/framework/session/sentRecord';
import { ServerFields } from '@/framework/session/serverFields';
import { type OpenFailure, type RecordProps, SessionRecord } from '@/framework/session/sessionRecord';
import { DocumentOverview } from './documentOverview';
import { DocumentSources } from './documentSources';
import {
  type DocumentSettings,
  headerFieldStates,
  lockAllExcept,
  MAILBOX_FIELDS,
  mergeFieldStates,
  prepareDocumentPages,
  warehouseFieldStates,
} from './fieldStates';
import { changeHeaderField } from './headerChanges';
import { setInitialValues, updateDateAndRates } from './initialValues';
import { documentConfirmationRules } from './saveConfirmation';

export type DocumentProps = DocumentScreenProps & RecordProps;

const TOTALS = 'Alt Toplamlar';

/** Where each kind is listed. */
const LIST_SCREENS: Partial<Record<SifType, string>> = {
  SIP: 'Scf2200',
  IRS: 'Scf2210',
  FAT: 'Scf2220',
  TLP: 'Scf2250',
  TSL: 'Scf2520',
  MAL: 'Scf2700',
};

const currentSettings = (): DocumentSettings => ({
  periodStart: data.donem_baslangic_tarihi,
  mainCurrency: data.firmsInfo.anadovizkey ?? data.anadovizkey,
  warehouses: data.subeler.flatMap(branch =>
    branch.depolar.map((depot): [unknown, string] => [depot._key, `${branch.subeadi} + ${depot.depoadi}`]),
  ),
});

/** One opened document: its header, its lines, and what is asked before it is stored. */
export class OpenDocument extends SessionRecord<
  DocumentProps,
  DocumentDraft,
  BatchKind,
  AnyDocumentHeader,
  AnyDocumentLine
> {
  readonly setup;
  readonly context: DocumentContext;
  readonly settings = currentSettings();
  /** Orders that were transferred by their number. */
  readonly transferredOrderNumbers = new Set<string>();
  /** What it comes to, and which promotions fit it. */
  readonly overview: DocumentOverview;
  private readonly sources: DocumentSources;
  private serverFields?: ServerFields;
  private areTotalsShown = false;
  /** The usual withholding was proposed. */
  private wasWithholdingOffered = false;
  readonly cannotOpenText = 'Belge yeniden açılamadı.';
  readonly missingCodesText = 'Belgeye eklenemeyen kodlar var:';
  protected readonly recoveredText = 'Yanıt gelmedi, ama belge kaydedilmiş:';

  constructor(
    props: DocumentProps,
    readonly createTabs: (document: OpenDocument) => FormBase['components'],
    app: AppServices = appServices,
    callServer = callWaitingForLoginDecision,
  ) {
    super(documentSession, props, app, callServer);
    const { hasRight, parameter } = app.userSettings();
    const text = (key: string) => (parameter(key) === undefined ? undefined : String(parameter(key)));
    this.setup = createDocumentSetup(props, { hasRight: hasRight, parameter: text });
    this.sources = new DocumentSources(this.setup, this.app);
    this.addSources(
      this.storedKey ? this.setup.type : (this.setup.screenParams.aktarType as SifType | undefined),
      [this.setup.openedRow],
    );
    const { title = this.setup.kind.title } = props;
    const name = this.setup.subKind?.name;
    const fullTitle = name ? `${translate._(title)} - ${translate._(name)}` : translate._(title);
    const { session } = this;
    const { ensureSessionForEdit: ensureSession } = this.rebuilder;
    const pendingVariants = new Observable<PendingVariants | undefined>(undefined);
    const deliveryCheck = new Observable<Checked | undefined>(undefined);
    const enteredPayments = new Observable<unknown>(undefined);
    this.context = {
      setup: this.setup,
      session,
      app: this.app,
      title: fullTitle,
      ensureSession,
      sourceWarehouse: line => sourceWarehouseOf(this.setup, session.document, line),
      pendingVariants,
      deliveryCheck,
      enteredPayments,
    };
    for (const cell of [pendingVariants, deliveryCheck, enteredPayments]) cell.watch(this.draftWriter.save);
    this.overview = new DocumentOverview(this.context, () => this.page.get() === TOTALS);
    session.observableState.watch(() => {
      if (!this.form) return;
      this.overview.update();
      if (session.areTotalsCurrent !== this.areTotalsShown) this.refreshHeader();
    });
  }

  get title(): string {
    return this.context.title;
  }
  get isReadOnly(): boolean {
    return this.setup.mode === 'View';
  }
  get linesLocked(): boolean {
    return this.isReadOnly || this.setup.linesLocked || this.setup.changesOnlyPrices;
  }
  /** Discounts and expenses of the whole document change its total as prices do. */
  get footersLocked(): boolean {
    return this.linesLocked || !mayChangeFooters(this.setup);
  }
  protected get draftKind(): string {
    return draftKind(this.setup);
  }
  get storedKey(): Key | undefined {
    return isNewOrCopy(this.setup) ? undefined : openArgumentsOf(this.setup).key;
  }
  versionStampOf = versionStampOf;
  override get sourceId(): string | undefined {
    const { isCopy, openedRow, screenParams } = this.setup;
    return isCopy || screenParams.aktarType
      ? keyTextOf(openedRow) || keyTextOf(screenParams.dataScreen)
      : undefined;
  }

  /** The customer that a visit or a list of customers opens it for. A copy has that of what is copied. */
  private get givenAccount(): Row | undefined {
    const { cariData, potansiyelData } = this.setup.screenParams;
    return this.setup.isCopy ? undefined : (cariData ?? potansiyelData);
  }
  private get givenAddress(): unknown {
    return this.setup.screenParams._key_scf_carikart_adresleri;
  }
  /** Whoever is at one customer, or in one of his shops, isn't offered what he has begun for another one. */
  protected override isDraftForThisScreen(head: DocumentDraft): boolean {
    const { givenAccount, givenAddress } = this;
    const isTheirs = !givenAccount || keyTextOf(givenAccount) === head.account;
    return (
      super.isDraftForThisScreen(head) &&
      isTheirs &&
      (!givenAddress || keyTextOf(givenAddress) === head.address)
    );
  }

  // ---- opening ------------------------------------------------------------------------------------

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
    this.applyLocks();
    await this.warnIfOrdered();
    this.pages = prepareDocumentPages(template.reply.result as Page[], setup, this.settings);
    return undefined;
  }

  /** What the document itself says of who may change it. */
  private accessTo(document: Row) {
    const { setup } = this;
    const head = Object.fromEntries(Object.entries(document).map(([name, value]) => [name, keyOf(value)]));
    return recordAccess(head, openDocumentForms[setup.type], right => setup.hasRight(String(right)));
  }
  override lockReason(now: Row): string | undefined {
    // Who has it open may have locked it by that.
    const { look, messages } = this.accessTo({ ...now, kilitli: this.session.documentAtOpen!.kilitli });
    return look && !this.setup.changesOnlyPrices
      ? messages.map(text => translate._(text)).join('\n')
      : undefined;
  }

  /** A list of lines opens documents of which it knows little. */
  private applyLocks(): void {
    const { setup, session, app } = this;
    if (!this.storedKey || this.isReadOnly || setup.changesOnlyPrices) return;
    const { look, lines, messages } = this.accessTo(session.document!);
    if (!look && (lines || setup.linesLocked)) return;
    if (look) setup.mode = 'View';
    setup.linesLocked = true;
    if (messages.length) app.showMessage(messages, 'Error');
  }

  /** Whoever orders what was asked for isn't offered this request again. */
  private async warnIfOrdered(): Promise<void> {
    const { setup, app } = this;
    const { siparisbilgi } = setup.openedRow;
    const isOrdered = setup.type === 'TLP' && siparisbilgi && siparisbilgi !== UNORDERED_REQUEST;
    if (!isOrdered || !this.storedKey || this.linesLocked) return;
    const text =
      'Bu talebin siparişi verilmiş: şimdi eklenenler sipariş edilmez. Onlar için yeni talep açın.';
    await app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
  }

  protected override async onDraftDeclined(): Promise<void> {
    const params = { veriGetirilsin: false, kullaniciAdi: data.user_name };
    if (this.setup.mode === 'New') await this.session.changeHeader('kilitli', 'f', params, undefined, true);
  }

  /** A new day has begun, and nothing was entered before. */
  onNewDay = async (): Promise<void> => {
    if (!this.form || !this.draftWriter.isBegunToday) return;
    await updateDateAndRates(this.context);
    this.refreshHeader();
  };

  protected setInitialValues(): Promise<boolean> {
    return setInitialValues(this.context, this.givenAccount, this.givenAddress);
  }

  protected async createForm(left?: DocumentDraft): Promise<void> {
    if (left) await updateDateAndRates(this.context);
    this.selectedSales.push(...(left?.returned ?? []));
    // A colleague may have carried them on since the app was closed.
    this.sources.all = left?.origins ?? this.sources.all;
    if (left?.payment) this.context.enteredPayments.set(left.payment);
    const { setup, session, context, app } = this;
    const names = this.pages
      .filter(page => !page.tagname)
      .flatMap(page => page.alanlar.map(field => valueName(field.fieldname)));
    const numbers = this.pages
      .flatMap(page => page.alanlar)
      .filter(field => field.widgettype === 'keyedit')
      .map(field => valueName(field.fieldname));
    // What is read out to a customer: while the server adds up, the total of fewer lines must not stand there.
    const totals = this.pages
      .filter(page => page.pagename === TOTALS)
      .flatMap(page => page.alanlar.flatMap(field => (field.readonly ? valueName(field.fieldname) : [])));
    const values = (): Values => {
      const doc: Row = session.document ?? {};
      this.areTotalsShown = session.areTotalsCurrent;
      const chosen = (name: string) => (Array.isArray(doc[name]) ? doc[name].at(-1) : doc[name]);
      return {
        ...Object.fromEntries(
          names.map(name => [name, (MAILBOX_FIELDS.includes(name) ? chosen(name) : doc[name]) ?? null]),
        ),
        aratoplam: subtotal(doc),
        ...(!session.areTotalsCurrent && Object.fromEntries(totals.map(name => [name, null]))),
      };
    };
    const live = new ServerFields(() => this.form, values, this.changeQueue.enqueue);
    this.serverFields = live;
    const places = warehouseFieldStates(setup, this.pages);
    const sheet: FormBase = {
      code: 'Scf2201',
      leadingFields: ['_key_scf_carikart', 'net'],
      changeDateRight: CHANGE_DATE_RIGHT,
      fieldStates: f => {
        const doc = session.document ?? {};
        // The branch that was just chosen counts before the server has answered.
        const looks = mergeFieldStates(
          headerFieldStates(setup, live.withPendingChoices(doc, f), this.settings),
          places({ ...doc, ...f.values }),
        );
        // A number that was typed from a paper stays when its branch is chosen after it.
        for (const { fields, quiet } of session.editLogWithUnanswered.steps) {
          const look = numbers.includes(fields.veri_key) && looks[fields.veri_key];
          if (look && !quiet) look.numberSeries = { ...look.numberSeries, widgetUpdate: false };
        }
        return setup.changesOnlyPrices ? mergeFieldStates(looks, lockAllExcept(this.pages, [])) : looks;
      },
      rules: [
        ...live.rules,
        {
          on: names,
          run: async (_form, _io, { field, value, row }) => {
            const isLatest = await live.sendChange(field, async isOvertaken => {
              await changeHeaderField(this.context, field, value, row, isOvertaken);
              return !(await isOvertaken());
            });
            const isIts = hasRef(value) && sameRef(headerValue(session, field), value);
            if (isLatest && field === '_key_scf_carikart' && isIts) await this.offerReturns();
          },
        },
        {
          // A number that a field has drawn for itself.
          on: numbers,
          alsoRunsFor: 'form',
          async run(_form, _io, { field, value, by }) {
            if (by !== 'form' || !value || headerValue(session, field) === value) return;
            const send = () =>
              callInLiveSession(context, () => session.changeHeader(field, value, {}, undefined, true));
            // Nobody has typed it, so nobody would think of entering it again.
            await live.sendChange(field, async () => (await send()).state === 'unknown' && send());
          },
        },
        {
          on: `tab:${TOTALS}`,
          async run() {
            if (!session.state.saved) await form.trackCall(session.rereadRecord());
            if (!session.areTotalsCurrent) app.showMessage('Toplamlar okunamadı.', 'Warning');
            live.refresh();
          },
        },
        {
          on: 'tab:Stopaj',
          run: () => this.offerUsualWithholding(live),
        },
      ],
      components: this.createTabs(this),
    };
    const form = new FormModel(
      sheet,
      {
        // The session's values are shown as they are, also those of a new document; only an unsaved one draws numbers.
        mode: this.isReadOnly ? 'View' : 'Modify',
        isCopy: isNewOrCopy(setup),
        record: { ...session.document, ...values(), m_kalemler: [], m_altlar: [] },
        row: setup.openedRow,
        screenParams: setup.screenParams,
        linesLocked: setup.linesLocked,
        pages: this.pages,
      },
      app.userSettings(),
      model => servicesForForm(app, model),
    );
    this.stage.set({ at: 'ready', form });
    this.overview.update();
    if (!left && !session.lines.length && hasRef(this.givenAccount)) void this.offerReturns();
    const { counted, checked } = left ?? {};
    if (checked) context.deliveryCheck.set(checked);
    if (counted)
      void this.changeQueue.enqueue(nextTimestamp(), () => countOn(context, counted, this.addBarcode));
  }

  private async offerUsualWithholding(live: ServerFields): Promise<void> {
    if (this.isReadOnly || this.wasWithholdingOffered) return;
    this.wasWithholdingOffered = await offerWithholding(this.context, send =>
      live.sendChange('stopajyuzde', send, nextTimestamp()),
    );
    live.refresh();
  }

  protected override async correctQuantity(read: ScanLogEntry, meant: string): Promise<true | ScanFailure> {
    return (
      (await correctCheck(this.context, this.scanQueue, read, meant)) || super.correctQuantity(read, meant)
    );
  }

  /** The header follows the session after anything but its own changes. */
  override refreshHeader(): void {
    this.serverFields?.refresh();
  }

  private async offerReturns(): Promise<void> {
    const question = 'İade ürünleri listeden seçmek ister misiniz?';
    if (this.setup.mode !== 'New' || !this.setup.subKind?.returnOf) return;
    if (!(await this.rebuilder.ensureSessionForEdit()) || this.isSelectingReturns) return;
    if (await confirm(this.context.app, 'Uyarı!', question)) await this.selectReturns();
  }

  /** Which serials, lots or variants of a line go back, where not all do. */
  askForReturnedDetails: ChooseDetails = async () => undefined;

  /** What the lines were made from that go back. */
  private selectedSales: Row[] = [];
  private isSelectingReturns = false;
  /** Lines of what was bought or sold go back. */
  async selectReturns(): Promise<void> {
    this.isSelectingReturns = true;
    // What is offered is the account's, and its code may just have been typed.
    await showWhileWaiting(this.changeQueue.waitForOlder(nextTimestamp()));
    const list = soldLines(this.context);
    if (list) await this.bulkEntry.selectProducts(...list);
    this.isSelectingReturns = false;
  }

  private async addReturns(rows: Row[]): Promise<void> {
    this.selectedSales.push(...rows);
    const added = await this.addInTurn(() => returnLines(this.context, rows, this.askForReturnedDetails));
    this.highlightedLine.set(added.at(-1));
    // The rate of their sale may have come with them.
    this.refreshHeader();
    if (added.length)
      appServices.showMessage(
        `${translate._('Eklendi:')} ${added.length} ${translate._('satır')}`,
        'Success',
      );
  }

  findReturnProblem = (line: Row): string | undefined => tooMuch(this.context, this.selectedSales, line);

  // ---- lines --------------------------------------------------------------------------------------

  /** Shows a stock just added. */
  showProductInfo?: ScanOptions['showStock'];
  /** The user switches it on and off while a document is open. */
  private get enabledProductInfo(): ScanOptions['showStock'] {
    return data.isStokBilgiGöstermeModu ? this.showProductInfo : undefined;
  }

  /** Codes of any kind; why not, when they should stay where they were entered. */
  async enterCodes(kind: BatchKind, rows: Row[], line?: LineId): Promise<true | ScanFailure> {
    this.overview.areLinesScanned = true;
    const scanned = await scanCodes(this.context, kind, rows, {
      line,
      showStock: this.enabledProductInfo,
      byWarehouse: data.isDepoMiktarScreenDefaultEnabled && this.setup.hasRight('scf.scf2350'),
      onCode: this.addBarcode,
      again: () => {
        const scan = this.scanQueue.failedCodes.find(one => codeTextOf(one) === rows[0]!.no);
        if (scan && !this.isClosed) this.scanQueue.retry(scan.id);
      },
      onOrder: order => this.addSources('SIP', order),
    });
    if (scanned.line !== undefined) this.highlightedLine.set(scanned.line);
    const code = rows.length === 1 ? rows[0]!.no : undefined;
    for (const read of scanned.reads ?? []) this.scanQueue.writeLog({ ...read, code });
    if (scanned.missing) {
      const [entry] = rows as [Row];
      const text = String(entry.no ?? `${entry.start} – ${entry.end}`);
      this.scanQueue.restore([{ kind, entry, text, state: 'failed', reason: scanned.missing, partly: true }]);
    }
    const left = scanned.left ?? [];
    this.scanQueue.restore(left.map(one => ({ kind, ...one, state: 'failed' })));
    const { taken, reason, isLoginLost, unsent } = scanned;
    return taken || { reason, isLoginLost, unsent };
  }

  async addSelectedRows(rows: Row[], opening?: Row): Promise<void> {
    if (opening?.parameters?.isIade) return this.addReturns(rows);
    this.overview.areLinesScanned = false;
    this.highlightedLine.set(
      await this.addInTurn(() => addPicked(this.context, rows, this.enabledProductInfo)),
    );
  }

  /** Who has picked goods would pick them again if nothing told him that they wait for their turn. */
  private addInTurn = <T>(add: () => Promise<T>): Promise<T> =>
    showWhileSending(this.changeQueue.enqueue(nextTimestamp(), add), 'Satırlar ekleniyor ...');

  // ---- while it is open ---------------------------------------------------------------------------

  describeForDraft() {
    const { session, selectedSales, sources } = this;
    const doc: Row = session.document ?? {};
    const account = keyTextOf(doc._key_scf_carikart);
    const changed = session.editLogWithUnanswered.steps.filter(
      step => step.method === session.protocol.changeHeaderMethod,
    );
    return {
      origins: sources.all,
      totals: comparedTotalsOf(doc),
      titles: Object.fromEntries(
        changed.map(({ fields }) => [fields.veri_key, this.titleOfField(fields.veri_key)]),
      ),
      about: describeDocument(doc),
      account,
      address: keyTextOf(doc._key_scf_carikart_adresleri),
      counted: this.context.pendingVariants.get(),
      checked: this.context.deliveryCheck.get(),
      ...(selectedSales.length && { returned: selectedSales }),
      payment: this.context.enteredPayments.get(),
    };
  }

  async confirmRebuilt(
    missing: ReplayResult,
    { totals, titles = {} }: DocumentDraft,
    isOthers: boolean,
  ): Promise<boolean> {
    const { session, app, setup } = this;
    const called = (name: string) => translate._(this.titleOfField(name) ?? titles[name] ?? name);
    // In a save he has read whose it is, and what it comes to.
    const { saveConfirmation } = this.saveChecks;
    const { confirmed } = saveConfirmation;
    const now = confirmed && (await saveConfirmation.readContent());
    const changes = [
      ...describeDifferences(setup, missing, totals, comparedTotalsOf(session.document!), called),
      ...confirmationTexts(now?.lines ?? []).filter(
        line => !confirmationTexts(confirmed!.lines).includes(line),
      ),
    ];
    const why = isOthers
      ? 'Siz çalışırken belge başka yerden değiştirilmiş:'
      : 'Belge yeniden oluşturuldu, ancak öncekinden farklı:';
    const text = `${translate._(why)}\n${changes.join('\n')}`;
    if (changes.length) {
      const goesOn = await confirm(app, 'Uyarı!', text, 'Warning', ['Devam Et', 'Belgeye Bak']);
      if (goesOn) saveConfirmation.confirmed = now;
      return goesOn;
    }
    if (!isOthers) app.showMessage('Veriler getirildi', 'Default');
    return true;
  }

  private titleOfField = (name: string): string | undefined =>
    this.pages.flatMap(page => page.alanlar).find(field => valueName(field.fieldname) === name)?.title;

  // ---- save and leave -----------------------------------------------------------------------------

  addSources(type: SifType | undefined, rows: Row[], are?: DocumentSource['are']): void {
    this.sources.add(type, rows, are);
    this.draftWriter.save();
  }
  override confirmSourceUnchanged(): Promise<boolean> {
    return this.sources.confirmUnchanged();
  }

  prepareSave = async (): Promise<Row | undefined> => {
    const { session, serverFields } = this;
    // Its page is the sixth: who buys milk or scrap doesn't open it.
    if (withholdsIncomeTax(this) && toBigOrZero(session.document!.stopajyuzde).eq(0))
      await this.offerUsualWithholding(serverFields!);
    return prepareSave(this.context, this.saveChecks);
  };
  sendSave = (prepared: Row): Promise<CallOutcome<any>> => sendSave(this.context, prepared);

  get listMethod(): string {
    return `${this.setup.kind.table}_listele`;
  }
  searchValues(): Row {
    const { tarih, _key_scf_carikart } = this.session.document!;
    return { turu: this.setup.turu, tarih, _key_scf_carikart };
  }
  changedValues(): Row {
    const { editLog, protocol } = this.session;
    const fields = editLog.steps
      .filter(step => step.method === protocol.changeHeaderMethod)
      .map(step => step.fields.veri_key);
    return Object.fromEntries(fields.map(name => [name, headerValue(this.session, name)]));
  }

  get listScreen(): [string, string] | undefined {
    const screen = LIST_SCREENS[this.setup.type];
    return screen ? [screen, 'net'] : undefined;
  }

  /** Whoever reads it may be at the next customer's. */
  describeFound({ fisno, belgeno2, _cdate, net, dovizturu = '', _key_scf_carikart }: Row): string {
    const amount =
      net === undefined || !maySeeAmounts(this.setup) ? '' : `${formatNumber(net, 2)} ${dovizturu}`.trim();
    return [fisno, belgeno2, formatDayAndTime(_cdate), amount, _key_scf_carikart?.unvan]
      .filter(Boolean)
      .join(' · ');
  }

  override async showRecoveredRecord(found: Row, { session, period }: SentRecord): Promise<void> {
    const { setup, app } = this;
    await pendingSales.deletePaymentsFor({ _key: session, belgeno2: found.belgeno2 });
    const text = `${translate._(this.recoveredText)} ${this.describeFound(found)}`;
    const answer = await app.askUser('Kaydet', text, ['Tamam', 'Belgeyi Göster'], 'SuccessMulti');
    if (answer !== 'Belgeyi Göster') return;
    const parameters = { sifType: setup.type, sifTur: setup.turu, isKasaFisi: setup.isCashInvoice };
    await servicesForPeriod(app, period).openScreen('Scf2201', { mod: 'View', data: found, parameters });
  }

  override async confirmationLines(): Promise<ConfirmationLine[]> {
    const { overview, context, sources, props, findReturnProblem } = this;
    const [addresses, promotions] = await Promise.all([
      overview.waitForAddresses(),
      this.isReadOnly ? [] : overview.waitForPromotions(),
      overview.waitForTotal(),
    ]);
    const form = this.form!;
    return collectConfirmationLines(documentConfirmationRules, {
      ...context,
      form,
      sources: sources.all,
      addresses,
      promotions,
      findReturnProblem,
      period: props.donem_kodu,
      wasWithholdingOffered: this.wasWithholdingOffered && withholdsIncomeTax(this),
    });
  }

  override async onSaveRefused(reply: Row, reasons: readonly string[]): Promise<void> {
    // What is wrong, and with what.
    const [, error] = collectTexts(reply.errors);
    if (error) await this.app.askUser('Hata!', error, ['Tamam'], 'Error');
    else await super.onSaveRefused(reply, reasons);
  }

  async afterSave(_: FormModel, reply: WsReply<any>, key: unknown): Promise<void> {
    const { context, session } = this;
    await pendingSales.deletePaymentsFor(session.document);
    if (reply.msg) context.app.showMessage(reply.msg, 'Success');
    showWarnings(context.app, reply);
    await offerToPrint(context, key);
  }

  /** Money that was taken for it. While its payment is being entered, nothing is on its way yet. */
  override findLeaveWarning = async (): Promise<string | undefined> => {
    if (this.isReadOnly) return undefined;
    const isAtPayment = route.get() === 'Scf4200' && !this.unconfirmedSave.get();
    return (await paymentLeaveWarning(this.session.document)) ?? (isAtPayment ? UNSAVED_QUESTION : undefined);
  };
}
