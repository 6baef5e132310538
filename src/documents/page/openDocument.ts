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
import type { Counted, DocumentContext } from '../documentRoad';
import { documentSession, headerValue } from '../documentSession';
import {
  type EntryProps,
  hasRef,
  isUnsaved,
  mayChangeFooters,
  maySeeAmounts,
  readEntry,
  refText,
  sameRef,
  sourceWarehouse,
} from '../entry';
import { isTaxKept, offerWithholding, subtotal } from '../lines/lineSteps';
import { type ChooseDetails, returnLines, soldLines, tooMuch } from '../returns/returns';
import {
  aboutDocument,
  differences,
  draftKind,
  type KeptMore,
  type Origin,
  openingFields,
  stampOf,
  totalsOf,
} from '../save/recovery';
import { offerReport, prepareSave, sendSave } from '../save/save';
import { type Checked, correctCheck } from '../scan/checking';
import { addPicked, type BatchKind, countOn, type ScanOptions, scanCodes } from '../scan/scan';
import { headerChanged } from './header';
import { setInitialValues, updateDate } from './initialValues';
import { ALIASES, allLockedBut, documentPages, headerLook, merge, placesIn, type Settings } from './looks';
import { Overview } from './overview';
import { documentFacts } from './question';
import { Sources } from './sources';

export type DocumentProps = EntryProps & RecordProps;

const TOTALS = 'Alt Toplamlar';

/** Where each kind is listed. */
const LISTS: Partial<Record<SifType, string>> = {
  SIP: 'Scf2200',
  IRS: 'Scf2210',
  FAT: 'Scf2220',
  TLP: 'Scf2250',
  TSL: 'Scf2520',
  MAL: 'Scf2700',
};

const settingsNow = (): Settings => ({
  periodStart: data.donem_baslangic_tarihi,
  mainCurrency: data.firmsInfo.anadovizkey ?? data.anadovizkey,
  warehouses: data.subeler.flatMap(branch =>
    branch.depolar.map((depot): [unknown, string] => [depot._key, `${branch.subeadi} + ${depot.depoadi}`]),
  ),
});

/** One opened document: its header, its lines, and what is asked before it is stored. */
export class OpenDocument extends SessionRecord<
  DocumentProps,
  KeptMore,
  BatchKind,
  AnyDocumentHeader,
  AnyDocumentLine
> {
  readonly of;
  readonly context: DocumentContext;
  readonly settings = settingsNow();
  /** Orders that were transferred by their number. */
  readonly taken = new Set<string>();
  /** What it comes to, and which promotions fit it. */
  readonly overview: Overview;
  private readonly sources: Sources;
  private live?: ServerFields;
  private showsTotals = false;
  /** The usual withholding was proposed. */
  private isProposed = false;
  readonly cannotOpenText = 'Belge yeniden açılamadı.';
  readonly missingCodesText = 'Belgeye eklenemeyen kodlar var:';
  protected readonly recoveredText = 'Yanıt gelmedi, ama belge kaydedilmiş:';

  constructor(
    props: DocumentProps,
    readonly parts: (document: OpenDocument) => FormBase['components'],
    app: AppServices = appServices,
    call = callWaitingForLoginDecision,
  ) {
    super(documentSession, props, app, call);
    const { hasRight, parameter } = app.userSettings();
    const text = (key: string) => (parameter(key) === undefined ? undefined : String(parameter(key)));
    this.of = readEntry(props, { may: hasRight, par: text });
    this.sources = new Sources(this.of, this.app);
    this.madeFrom(this.storedKey ? this.of.type : (this.of.parameters.aktarType as SifType | undefined), [
      this.of.row,
    ]);
    const { title = this.of.kind.title } = props;
    const name = this.of.sub?.name;
    const full = name ? `${translate._(title)} - ${translate._(name)}` : translate._(title);
    const { session } = this;
    const { ensureSessionForEdit: ensureSession } = this.rebuilder;
    const counted = new Observable<Counted | undefined>(undefined);
    const checked = new Observable<Checked | undefined>(undefined);
    const payment = new Observable<unknown>(undefined);
    this.context = {
      of: this.of,
      session,
      app: this.app,
      title: full,
      ensureSession,
      sourceWarehouse: line => sourceWarehouse(this.of, session.document, line),
      counted,
      checked,
      payment,
    };
    for (const cell of [counted, checked, payment]) cell.watch(this.draftWriter.save);
    this.overview = new Overview(this.context, () => this.page.get() === TOTALS);
    session.observableState.watch(() => {
      if (!this.form) return;
      this.overview.follow();
      if (session.areTotalsCurrent !== this.showsTotals) this.refreshHeader();
    });
  }

  get title(): string {
    return this.context.title;
  }
  get isReadOnly(): boolean {
    return this.of.mode === 'View';
  }
  get linesLocked(): boolean {
    return this.isReadOnly || this.of.linesLocked || this.of.pricesOnly;
  }
  /** Discounts and expenses of the whole document change its total as prices do. */
  get footersLocked(): boolean {
    return this.linesLocked || !mayChangeFooters(this.of);
  }
  protected get draftKind(): string {
    return draftKind(this.of);
  }
  get storedKey(): Key | undefined {
    return isUnsaved(this.of) ? undefined : openingFields(this.of).key;
  }
  versionStampOf = stampOf;
  override get sourceId(): string | undefined {
    const { copy, row, parameters } = this.of;
    return copy || parameters.aktarType ? refText(row) || refText(parameters.dataScreen) : undefined;
  }

  /** The customer that a visit or a list of customers opens it for. A copy has that of what is copied. */
  private get given(): Row | undefined {
    const { cariData, potansiyelData } = this.of.parameters;
    return this.of.copy ? undefined : (cariData ?? potansiyelData);
  }
  private get visited(): unknown {
    return this.of.parameters._key_scf_carikart_adresleri;
  }
  /** Whoever is at one customer, or in one of his shops, isn't offered what he has begun for another one. */
  protected override isDraftForThisScreen(head: KeptMore): boolean {
    const { given, visited } = this;
    const isTheirs = !given || refText(given) === head.account;
    return super.isDraftForThisScreen(head) && isTheirs && (!visited || refText(visited) === head.address);
  }

  // ---- opening ------------------------------------------------------------------------------------

  protected async openRecord(): Promise<OpenFailure> {
    const { of, context, props } = this;
    if (of.mode === 'Modify' && props.isAuthView === false) {
      const text = `${translate._('Yetki ya da yetkileriniz yok, ')}${this.title}`;
      await context.app.askUser('Yetki Hatası', text, ['Tamam'], 'Information');
      return 'left';
    }
    const [template, opened] = await Promise.all([
      this.app.callServer('sis_dinamik_ekran_getir', {
        screen_name: `scf2201.${of.kind.template}`,
        screen_type: '',
        params: { __belgeturufilter: of.turu },
      }),
      this.openSession(openingFields(of)),
    ]);
    const failed = [template, opened].find(outcome => outcome.state !== 'done');
    if (failed || template.state !== 'done') {
      const reasons = failed?.state === 'refused' ? failed.reasons : [];
      return reasons.length ? reasons : ['Belge açılamadı.'];
    }
    this.obeyLocks();
    await this.tellOrdered();
    this.pages = documentPages(template.reply.result as Page[], of, this.settings);
    return undefined;
  }

  /** What the document itself says of who may change it. */
  private accessBy(document: Row) {
    const { of } = this;
    const head = Object.fromEntries(Object.entries(document).map(([name, value]) => [name, keyOf(value)]));
    return recordAccess(head, openDocumentForms[of.type], right => of.may(String(right)));
  }
  override lockReason(now: Row): string | undefined {
    // Who has it open may have locked it by that.
    const { look, messages } = this.accessBy({ ...now, kilitli: this.session.documentAtOpen!.kilitli });
    return look && !this.of.pricesOnly ? messages.map(text => translate._(text)).join('\n') : undefined;
  }

  /** A list of lines opens documents of which it knows little. */
  private obeyLocks(): void {
    const { of, session, app } = this;
    if (!this.storedKey || this.isReadOnly || of.pricesOnly) return;
    const { look, lines, messages } = this.accessBy(session.document!);
    if (!look && (lines || of.linesLocked)) return;
    if (look) of.mode = 'View';
    of.linesLocked = true;
    if (messages.length) app.showMessage(messages, 'Error');
  }

  /** Whoever orders what was asked for isn't offered this request again. */
  private async tellOrdered(): Promise<void> {
    const { of, app } = this;
    const { siparisbilgi } = of.row;
    const isOrdered = of.type === 'TLP' && siparisbilgi && siparisbilgi !== UNORDERED_REQUEST;
    if (!isOrdered || !this.storedKey || this.linesLocked) return;
    const text =
      'Bu talebin siparişi verilmiş: şimdi eklenenler sipariş edilmez. Onlar için yeni talep açın.';
    await app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
  }

  protected override async onDraftDeclined(): Promise<void> {
    const params = { veriGetirilsin: false, kullaniciAdi: data.user_name };
    if (this.of.mode === 'New') await this.session.changeHeader('kilitli', 'f', params, undefined, true);
  }

  /** A new day has begun, and nothing was entered before. */
  onNewDay = async (): Promise<void> => {
    if (!this.form || !this.draftWriter.isBegunToday) return;
    await updateDate(this.context);
    this.refreshHeader();
  };

  protected setInitialValues(): Promise<boolean> {
    return setInitialValues(this.context, this.given, this.visited);
  }

  protected async createForm(left?: KeptMore): Promise<void> {
    if (left) await updateDate(this.context);
    this.returned.push(...(left?.returned ?? []));
    // A colleague may have carried them on since the app was closed.
    this.sources.all = left?.origins ?? this.sources.all;
    if (left?.payment) this.context.payment.set(left.payment);
    const { of, session, context, app } = this;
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
      this.showsTotals = session.areTotalsCurrent;
      const chosen = (name: string) => (Array.isArray(doc[name]) ? doc[name].at(-1) : doc[name]);
      return {
        ...Object.fromEntries(
          names.map(name => [name, (ALIASES.includes(name) ? chosen(name) : doc[name]) ?? null]),
        ),
        aratoplam: subtotal(doc),
        ...(!session.areTotalsCurrent && Object.fromEntries(totals.map(name => [name, null]))),
      };
    };
    const live = new ServerFields(() => this.form, values, this.changeQueue.enqueue);
    this.live = live;
    const places = placesIn(of, this.pages);
    const sheet: FormBase = {
      code: 'Scf2201',
      leadingFields: ['_key_scf_carikart', 'net'],
      changeDateRight: CHANGE_DATE_RIGHT,
      fieldStates: f => {
        const doc = session.document ?? {};
        // The branch that was just chosen counts before the server has answered.
        const looks = merge(
          headerLook(of, live.withPendingChoices(doc, f), this.settings),
          places({ ...doc, ...f.values }),
        );
        // A number that was typed from a paper stays when its branch is chosen after it.
        for (const { fields, quiet } of session.editLogWithUnanswered.steps) {
          const look = numbers.includes(fields.veri_key) && looks[fields.veri_key];
          if (look && !quiet) look.numberSeries = { ...look.numberSeries, widgetUpdate: false };
        }
        return of.pricesOnly ? merge(looks, allLockedBut(this.pages, [])) : looks;
      },
      rules: [
        ...live.rules,
        {
          on: names,
          run: async (_form, _io, { field, value, row }) => {
            const isLatest = await live.sendChange(field, async isOvertaken => {
              await headerChanged(this.context, field, value, row, isOvertaken);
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
          run: () => this.proposeWithholding(live),
        },
      ],
      components: this.parts(this),
    };
    const form = new FormModel(
      sheet,
      {
        // The session's values are shown as they are, also those of a new document; only an unsaved one draws numbers.
        mode: this.isReadOnly ? 'View' : 'Modify',
        isCopy: isUnsaved(of),
        record: { ...session.document, ...values(), m_kalemler: [], m_altlar: [] },
        row: of.row,
        screenParams: of.parameters,
        linesLocked: of.linesLocked,
        pages: this.pages,
      },
      app.userSettings(),
      model => servicesForForm(app, model),
    );
    this.stage.set({ at: 'ready', form });
    this.overview.follow();
    if (!left && !session.lines.length && hasRef(this.given)) void this.offerReturns();
    const { counted, checked } = left ?? {};
    if (checked) context.checked.set(checked);
    if (counted)
      void this.changeQueue.enqueue(nextTimestamp(), () => countOn(context, counted, this.addBarcode));
  }

  private async proposeWithholding(live: ServerFields): Promise<void> {
    if (this.isReadOnly || this.isProposed) return;
    this.isProposed = await offerWithholding(this.context, send =>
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
    this.live?.refresh();
  }

  private async offerReturns(): Promise<void> {
    const question = 'İade ürünleri listeden seçmek ister misiniz?';
    if (this.of.mode !== 'New' || !this.of.sub?.returnOf) return;
    if (!(await this.rebuilder.ensureSessionForEdit()) || this.isReturning) return;
    if (await confirm(this.context.app, 'Uyarı!', question)) await this.takeReturns();
  }

  /** Which serials, lots or variants of a line go back, where not all do. */
  chooseDetails: ChooseDetails = async () => undefined;

  /** What the lines were made from that go back. */
  private returned: Row[] = [];
  private isReturning = false;
  /** Lines of what was bought or sold go back. */
  async takeReturns(): Promise<void> {
    this.isReturning = true;
    // What is offered is the account's, and its code may just have been typed.
    await showWhileWaiting(this.changeQueue.waitForOlder(nextTimestamp()));
    const list = soldLines(this.context);
    if (list) await this.bulkEntry.selectProducts(...list);
    this.isReturning = false;
  }

  private async addReturned(rows: Row[]): Promise<void> {
    this.returned.push(...rows);
    const added = await this.adding(() => returnLines(this.context, rows, this.chooseDetails));
    this.highlightedLine.set(added.at(-1));
    // The rate of their sale may have come with them.
    this.refreshHeader();
    if (added.length)
      appServices.showMessage(
        `${translate._('Eklendi:')} ${added.length} ${translate._('satır')}`,
        'Success',
      );
  }

  refusalOf = (line: Row): string | undefined => tooMuch(this.context, this.returned, line);

  // ---- lines --------------------------------------------------------------------------------------

  /** Shows a stock just added. */
  showStock?: ScanOptions['showStock'];
  /** The user switches it on and off while a document is open. */
  private get shownStock(): ScanOptions['showStock'] {
    return data.isStokBilgiGöstermeModu ? this.showStock : undefined;
  }

  /** Codes of any kind; why not, when they should stay where they were entered. */
  async enterCodes(kind: BatchKind, rows: Row[], line?: LineId): Promise<true | ScanFailure> {
    this.overview.byCode = true;
    const scanned = await scanCodes(this.context, kind, rows, {
      line,
      showStock: this.shownStock,
      byWarehouse: data.isDepoMiktarScreenDefaultEnabled && this.of.may('scf.scf2350'),
      onCode: this.addBarcode,
      again: () => {
        const scan = this.scanQueue.failedCodes.find(one => codeTextOf(one) === rows[0]!.no);
        if (scan && !this.isClosed) this.scanQueue.retry(scan.id);
      },
      onOrder: order => this.madeFrom('SIP', order),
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
    if (opening?.parameters?.isIade) return this.addReturned(rows);
    this.overview.byCode = false;
    this.highlightedLine.set(await this.adding(() => addPicked(this.context, rows, this.shownStock)));
  }

  /** Who has picked goods would pick them again if nothing told him that they wait for their turn. */
  private adding = <T>(add: () => Promise<T>): Promise<T> =>
    showWhileSending(this.changeQueue.enqueue(nextTimestamp(), add), 'Satırlar ekleniyor ...');

  // ---- while it is open ---------------------------------------------------------------------------

  describeForDraft() {
    const { session, returned, sources } = this;
    const doc: Row = session.document ?? {};
    const account = refText(doc._key_scf_carikart);
    const changed = session.editLogWithUnanswered.steps.filter(
      step => step.method === session.protocol.changeHeaderMethod,
    );
    return {
      origins: sources.all,
      totals: totalsOf(doc),
      titles: Object.fromEntries(
        changed.map(({ fields }) => [fields.veri_key, this.titleOf(fields.veri_key)]),
      ),
      about: aboutDocument(doc),
      account,
      address: refText(doc._key_scf_carikart_adresleri),
      counted: this.context.counted.get(),
      checked: this.context.checked.get(),
      ...(returned.length && { returned }),
      payment: this.context.payment.get(),
    };
  }

  async confirmRebuilt(
    missing: ReplayResult,
    { totals, titles = {} }: KeptMore,
    isOthers: boolean,
  ): Promise<boolean> {
    const { session, app, of } = this;
    const called = (name: string) => translate._(this.titleOf(name) ?? titles[name] ?? name);
    // In a save he has read whose it is, and what it comes to.
    const { saveConfirmation } = this.saveChecks;
    const { confirmed } = saveConfirmation;
    const now = confirmed && (await saveConfirmation.readContent());
    const changes = [
      ...differences(of, missing, totals, totalsOf(session.document!), called),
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

  private titleOf = (name: string): string | undefined =>
    this.pages.flatMap(page => page.alanlar).find(field => valueName(field.fieldname) === name)?.title;

  // ---- save and leave -----------------------------------------------------------------------------

  madeFrom(type: SifType | undefined, rows: Row[], are?: Origin['are']): void {
    this.sources.add(type, rows, are);
    this.draftWriter.save();
  }
  override confirmSourceUnchanged(): Promise<boolean> {
    return this.sources.stand();
  }

  prepareSave = async (): Promise<Row | undefined> => {
    const { session, live } = this;
    // Its page is the sixth: who buys milk or scrap doesn't open it.
    if (isTaxKept(this) && toBigOrZero(session.document!.stopajyuzde).eq(0))
      await this.proposeWithholding(live!);
    return prepareSave(this.context, this.saveChecks);
  };
  sendSave = (prepared: Row): Promise<CallOutcome<any>> => sendSave(this.context, prepared);

  get listMethod(): string {
    return `${this.of.kind.table}_listele`;
  }
  searchValues(): Row {
    const { tarih, _key_scf_carikart } = this.session.document!;
    return { turu: this.of.turu, tarih, _key_scf_carikart };
  }
  changedValues(): Row {
    const { editLog, protocol } = this.session;
    const fields = editLog.steps
      .filter(step => step.method === protocol.changeHeaderMethod)
      .map(step => step.fields.veri_key);
    return Object.fromEntries(fields.map(name => [name, headerValue(this.session, name)]));
  }

  get listScreen(): [string, string] | undefined {
    const screen = LISTS[this.of.type];
    return screen ? [screen, 'net'] : undefined;
  }

  /** Whoever reads it may be at the next customer's. */
  describeFound({ fisno, belgeno2, _cdate, net, dovizturu = '', _key_scf_carikart }: Row): string {
    const amount =
      net === undefined || !maySeeAmounts(this.of) ? '' : `${formatNumber(net, 2)} ${dovizturu}`.trim();
    return [fisno, belgeno2, formatDayAndTime(_cdate), amount, _key_scf_carikart?.unvan]
      .filter(Boolean)
      .join(' · ');
  }

  override async showRecoveredRecord(found: Row, { session, period }: SentRecord): Promise<void> {
    const { of, app } = this;
    await pendingSales.deletePaymentsFor({ _key: session, belgeno2: found.belgeno2 });
    const text = `${translate._(this.recoveredText)} ${this.describeFound(found)}`;
    const answer = await app.askUser('Kaydet', text, ['Tamam', 'Belgeyi Göster'], 'SuccessMulti');
    if (answer !== 'Belgeyi Göster') return;
    const parameters = { sifType: of.type, sifTur: of.turu, isKasaFisi: of.cash };
    await servicesForPeriod(app, period).openScreen('Scf2201', { mod: 'View', data: found, parameters });
  }

  override async confirmationLines(): Promise<ConfirmationLine[]> {
    const { overview, context, sources, props, refusalOf } = this;
    const [addresses, gifts] = await Promise.all([
      overview.addressesNow(),
      this.isReadOnly ? [] : overview.fitting(),
      overview.summed(),
    ]);
    const form = this.form!;
    return collectConfirmationLines(documentFacts, {
      ...context,
      form,
      origins: sources.all,
      addresses,
      gifts,
      refusalOf,
      period: props.donem_kodu,
      isTaxOffered: this.isProposed && isTaxKept(this),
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
    await offerReport(context, key);
  }

  /** Money that was taken for it. While its payment is being entered, nothing is on its way yet. */
  override findLeaveWarning = async (): Promise<string | undefined> => {
    if (this.isReadOnly) return undefined;
    const isAtPayment = route.get() === 'Scf4200' && !this.unconfirmedSave.get();
    return (await paymentLeaveWarning(this.session.document)) ?? (isAtPayment ? UNSAVED_QUESTION : undefined);
  };
}
