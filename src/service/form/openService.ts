import { data, defaultBranch, defaultWarehouseIn } from '@/core/data';
import { formatDayAndTime, today } from '@/core/days';
import { isYes } from '@/core/flags';
import { showWhileSending } from '@/core/infoPanel';
import { toJson } from '@/core/json';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { savedChanges } from '@/core/savedChanges';
import { isDoneWithin } from '@/core/timeout';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { type CallOutcome, collectTexts, failureReason, rowsOf, type WsReply } from '@/core/webservice';
import { type AppServices, appServices } from '@/framework/appServices';
import { BARCODE_MODE } from '@/framework/barcode/scanModes';
import { describeCode, type ScanFailure } from '@/framework/barcode/scanQueue';
import { sendCodesOnce } from '@/framework/barcode/sendCodesOnce';
import type { DraftState } from '@/framework/drafts/draft';
import {
  createFormDraft,
  type FormDraft,
  finishRestoring,
  restoreFormDraft,
} from '@/framework/form/formDraft';
import { FormModel } from '@/framework/form/formModel';
import { servicesForForm } from '@/framework/form/formSteps';
import { ADDING_LATER_CHANGES, type FormOpenProps } from '@/framework/form/openForm';
import { resolveConflicts } from '@/framework/form/recordQuestions';
import { createRequestBody } from '@/framework/form/requestBody';
import { createDraftOfLaterChanges, createSentForm, isUnchangedSinceSent } from '@/framework/form/sentForm';
import type { Page } from '@/framework/form/template';
import type { FormBase, Values } from '@/framework/form/types';
import { type ConfirmationLine, collectConfirmationLines } from '@/framework/question/confirmationRules';
import { failureText } from '@/framework/sending/sendOnce';
import {
  askServerQuestion,
  callWithRetry,
  type EditContext,
  removeLine,
  serverQuestionsIn,
  showRefusal,
  showWarnings,
} from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { ReplayResult } from '@/framework/session/editReplay';
import { callWaitingForLoginDecision } from '@/framework/session/loginDecision';
import type { RecordDraft } from '@/framework/session/recordDraft';
import { describeAddition } from '@/framework/session/scanLog';
import { sendAndFinish } from '@/framework/session/sendRecord';
import { type OpenFailure, type RecordProps, SessionRecord } from '@/framework/session/sessionRecord';
import { askSignature } from '@/ui/signature/askSignature';
import { asksSignature, type Process, processesOf } from '../process';
import { customerOf, keptAs, rowNow } from '../row';
import {
  draw,
  dropEarlier,
  leaveOnServer,
  overGlass,
  type Sign,
  type Signed,
  signLater,
  signStored,
  store,
  takeBack,
  verdictOn,
} from '../signature';
import {
  ACCOUNT,
  arrival,
  BRANCH,
  copyOf,
  DEPOTS,
  DEVICE,
  isTakenOver,
  PROCESS,
  phonesAt,
  serviceSheet,
  shownRecord,
  startedBy,
  takenFrom,
  totalsOf,
  UNKNOWN,
} from './header';
import { serviceRules } from './question';
import { hasAddedMaterial, serviceSession } from './serviceSession';

/** What goes to the device beside the session's journal. */
interface KeptMore extends RecordDraft {
  form?: DraftState<FormDraft>;
  signed?: Signed;
}

/** A customer that a device is known to have had. Of his sixty branches its last form names the one; nobody waits for that. */
interface Offered extends Row {
  last?: { form?: Row };
}
/** The list may show the address in words. */
const isNumber = (key: unknown): boolean => /^\d+$/.test(keyText(key));

const LISTS = ['m_sorunlar', 'm_yapilanislemler', 'm_alinanhizmetler'];
const OPERATION = '_key_sis_ust_islem_turu';

/** What the server calls codes: a barcode that was read alone has a name of its own. */
const typeOf = (kind: string, rows: readonly Row[]): string =>
  kind === 'multi_serial' ? 'serilot' : kind === BARCODE_MODE.codeKind && rows.length === 1 ? 'barkod' : kind;

const PATIENCE_MS = 10_000;
const SUM_MS = 6000;

const NOT_SAVED =
  'Sunucudan yanıt alınamadı, servis formu kaydedilmedi. Girdikleriniz ve imza duruyor; bağlantı gelince tekrar kaydedin.';
const GONE = 'Servis formu silinmiş, girdikleriniz kaydedilemez.';

/** Differs as soon as the stored form was changed, whoever did it. */
const stampOf = (doc: Row): string =>
  toJson([
    doc._cdate,
    doc._date,
    ...[...LISTS, serviceSession.linesField].map(name => doc[name]?.length ?? 0),
  ]);

const aboutOf = (v: Values): string =>
  [v.fisno, v[ACCOUNT]?.unvan ?? v[ACCOUNT]?.carikartkodu].filter(Boolean).join(' · ');

/** One of several branches; a customer's main address goes without saying. */
const siteOf = (address: Values | undefined): string | undefined =>
  isYes(address?.anaadres) ? undefined : address?.adresadi || address?.adres1;

/** One opened service form: the server's session, the lines that only the device has, and the signature. */
export class OpenService extends SessionRecord<FormOpenProps & RecordProps, KeptMore> {
  readonly context: EditContext;
  processes: Process[] = [];
  readonly parts: FormBase['components'];
  private departments: Row[] = [];
  private signed?: Signed;
  /** A stored form is signed before it is saved, a new one when there is something to sign. */
  private readonly signsLater: boolean;
  readonly cannotOpenText = 'Servis formu yeniden açılamadı.';
  readonly missingCodesText = 'Forma eklenemeyen kodlar var:';
  override get lateCodesText(): string {
    return this.signed ? 'Eklerseniz müşteri yeniden imzalar.' : '';
  }
  protected readonly recoveredText = 'Yanıt gelmedi, ama servis formu kaydedilmiş:';
  readonly listScreen: [string, string] = ['Shy1000', 'nettutar'];
  readonly listMethod = 'shy_servisformu_listele';
  versionStampOf = stampOf;

  constructor(
    props: FormOpenProps & RecordProps,
    parts: (service: OpenService) => FormBase['components'],
    app: AppServices = appServices,
    call = callWaitingForLoginDecision,
    private readonly sign: Sign = askSignature,
  ) {
    super(serviceSession, props, app, call);
    const { session } = this;
    const { ensureSessionForEdit: ensureSession } = this.rebuilder;
    const sourceWarehouse = () => keyOf(session.document?._key_sis_depo);
    this.context = { session, app: this.app, ensureSession, sourceWarehouse };
    this.parts = parts(this);
    this.signsLater = this.isNew || this.isCopy;
  }

  /** A new day has begun. Where nothing was entered before, the device comes in now. */
  override onNewDay = async (): Promise<void> => {
    const { form } = this;
    if (!form || this.storedKey || !this.draftWriter.isBegunToday || form.lastSetByUser('giristarihi'))
      return;
    if (form.values.giristarihi === today()) return;
    const now = Object.entries(arrival()).filter(([name]) => form.record[name]);
    form.record = { ...form.record, ...Object.fromEntries(now) };
    form.moveToNewDay({});
  };

  get isNew(): boolean {
    return this.props.mod === 'New';
  }
  get isCopy(): boolean {
    return !this.isNew && !!this.props.isDataCopy;
  }
  get isReadOnly(): boolean {
    return !this.isNew && !this.isCopy && this.props.mod !== 'Modify';
  }
  get title(): string {
    return this.props.title ?? 'Servis Formu';
  }
  /** Key of the stored form; the session has its own. */
  get storedKey(): Key | undefined {
    return this.isNew || this.isCopy ? undefined : this.props.data?._key;
  }
  /** The customer that a visit or a note opens it for; what is begun for him is offered there again. */
  private get given(): unknown {
    const { carikartkodu, [ACCOUNT]: account = carikartkodu } = this.props.parameters ?? {};
    return account;
  }
  override get sourceId(): string | undefined {
    return this.isCopy ? keyText(this.props.data?._key) : undefined;
  }
  protected get draftKind(): string {
    return keptAs(this.storedKey, keyOf(this.given));
  }

  // ---- opening ------------------------------------------------------------------------------------

  protected async openRecord(): Promise<OpenFailure> {
    const { app } = this.context;
    if (!this.app.userSettings().hasRight('shy.shy1000.01')) {
      const text = 'Yetki ya da yetkileriniz yok, Servis Tipleri Görüntüleme';
      await app.askUser('Yetki Hatası', text, ['Tamam'], 'Information');
      return 'left';
    }
    const template = { screen_name: 'shy1001', screen_type: '', params: {} };
    const key = this.isNew ? '0' : this.props.data?._key;
    const [pages, opened, processes, departments] = await Promise.all([
      app.callServer('sis_dinamik_ekran_getir', template),
      this.openSession({ shy_key: key, ...(this.isCopy && { copy_mode: true }) }),
      processesOf(app),
      app.callServer('sis_departman_listele', { filters: '', sorts: '', params: '' }),
    ]);
    const failed = [pages, opened].find(outcome => outcome.state !== 'done');
    if (failed || pages.state !== 'done' || !this.session.document || !processes)
      return [failureReason(failed ?? { state: 'unknown' }, 'Servis formu açılamadı. Tekrar deneyin.')];
    this.pages = pages.reply.result as Page[];
    this.processes = processes;
    this.departments = rowsOf<Row>(departments) ?? [];
    return (await this.maySee()) ? undefined : 'left';
  }

  /** Some kinds of upper operations are not for everybody. */
  private async maySee(): Promise<boolean> {
    const operation = keyOf(this.session.document?.[OPERATION]);
    if (this.isNew || !hasKey(operation)) return true;
    const query = { filters: '', sorts: '', params: '', limit: 0, offset: 0 };
    const outcome = await this.context.app.callServer(methods.ustIslem, query);
    const own = outcome.state === 'done' ? (outcome.reply.result as Row[]) : undefined;
    if (!own || own.some(one => sameKey(one._key, operation))) return true;
    const text = 'Üst işlem yetki koduna sahip olmadığınızdan, belgeyi görüntüleyemezsiniz!';
    this.context.app.showMessage(text, 'Warning');
    return false;
  }

  /** What a new form starts with, beside the server's own defaults, and a copy that the user takes over. */
  protected async setInitialValues(): Promise<boolean> {
    const { session, isNew, isCopy } = this;
    const { defaults } = this.app.userSettings();
    const tell = (name: string, value: unknown) => session.changeHeader(name, value, {}, undefined, true);
    const device = keyOf(session.document![DEVICE]);
    // Once a device is chosen the server says what it knows of its warranty.
    if (isCopy && hasKey(device)) await tell(DEVICE, device);
    // What has left with its number doesn't leave once more.
    for (const id of isCopy ? session.state.lineIds : [])
      if (session.findLine(id)?.serikeys?.length) {
        await session.changeLine(id, 'serikeys', []);
        await session.changeLine(id, 'serikeysnumaralar', '');
      }
    if (!isNew && !(isCopy && (await isTakenOver(this.app, session.document!)))) return true;
    const branch = defaultBranch();
    const first: [string, unknown][] = [
      [OPERATION, isNew && defaults.upperOperation?._key],
      [BRANCH, branch],
      ...DEPOTS.map((name): [string, unknown] => [name, defaultWarehouseIn(branch)]),
    ];
    for (const [name, key] of first)
      if (hasKey(key) && !sameKey(keyOf(session.document?.[name]), key)) await tell(name, key);
    if (isCopy) {
      for (const [name, value] of Object.entries(startedBy(defaults.user)))
        await tell(name, Array.isArray(value) ? value.map(keyOf) : keyOf(value));
      return true;
    }
    if (hasKey(keyOf(this.given))) await this.takeAccount(this.given);
    const { adres1 } = this.props.parameters ?? {};
    if (hasKey(adres1) && !sameKey(keyOf(session.document!.adres1), adres1)) await tell('adres1', adres1);
    return true;
  }

  protected async createForm(left?: KeptMore): Promise<void> {
    const { app, props } = this;
    this.signed = left?.signed;
    const shown = shownRecord(this.session.document!);
    const record = this.isCopy ? copyOf(shown, this) : shown;
    // The new session dates it now, but the device came in when the form was begun. Only in other books that day can't stay.
    const came = left?.period === this.fiscalPeriod ? left?.form?.head.typed.moments : undefined;
    const form = new FormModel(
      serviceSheet(this, this.pages),
      {
        mode: this.isNew ? 'New' : this.isReadOnly ? 'View' : 'Modify',
        isCopy: this.isCopy,
        record: { ...record, ...came },
        row: props.data,
        screenParams: props.parameters ?? {},
        pages: this.pages,
        linesLocked: props.isAuthListTabChange === false,
      },
      app.userSettings(),
      model => servicesForForm(app, model),
    );
    if (left?.form) await form.runOpeningRules().then(() => restoreFormDraft(form, left.form!));
    form.revision.watch(this.draftWriter.save);
    this.stage.set({ at: 'ready', form });
    if (left?.form) void finishRestoring(app, form, left.form, this.page);
    if (!left?.form) await form.runOpeningRules();
  }

  departmentOf = (process: Process): Row | undefined =>
    this.departments.find(one => sameKey(one._key, keyOf(process._key_sis_departman)));

  // ---- customer -----------------------------------------------------------------------------------

  /** Takes a customer over with all that the server wants to know about it; answers what came along. */
  takeAccount = (account: unknown, at = nextTimestamp()): Promise<Values> =>
    this.changeQueue.enqueue(at, () => this.changeAccount(account, at), true);

  private async changeAccount(account: unknown, at: number): Promise<Values> {
    const { session, context } = this;
    // Another customer signs for himself.
    await this.unsign();
    const change = (answers: Row = {}) =>
      session.changeHeader(ACCOUNT, keyOf(account) ?? 0, answers, undefined, true);
    const outcome = await callWithRetry(context, () => change());
    showRefusal(context.app, outcome);
    if (outcome.state !== 'done') return {};
    const answers: Row = {};
    for (const question of serverQuestionsIn(outcome.reply)) {
      // The user has corrected the customer since.
      if (this.form && this.form.timeOf(ACCOUNT) > at) return {};
      const yes = await askServerQuestion(context.app, question, 'Cari Kart');
      if (!question.isNotice) answers[question.name] = yes;
    }
    if (Object.keys(answers).length) await callWithRetry(context, () => change(answers));
    showWarnings(context.app, outcome.reply);
    const { [ACCOUNT]: owner, adres1: site } = (account as Offered | undefined)?.last?.form ?? {};
    const main = keyOf(session.document!.adres1);
    if (!sameKey(owner, keyOf(account)) || !isNumber(site) || sameKey(site, main))
      return takenFrom(session.document!);
    await session.changeHeader('adres1', site, {}, undefined, true);
    return { ...takenFrom(session.document!), ...phonesAt(session.document!.adres1, session.document!) };
  }

  /** The newest form of a device, once it has come. */
  private lastOf(device: unknown): NonNullable<Offered['last']> {
    const last: Offered['last'] = {};
    const filters = [{ field: DEVICE, operator: '=', value: device }];
    const sorts = [{ field: '_cdate', sorttype: 'DESC' }];
    const args = { filters, sorts, params: { __tumdonemler: true }, limit: 1, offset: 0 };
    void this.context.app.callServer(this.listMethod, args, { silent: true }).then(forms => {
      last.form = rowsOf<Row>(forms)?.find(form => sameKey(form[DEVICE], device));
    });
    return last;
  }

  /** A device knows whom it was sold to, and who had it mended last. */
  async offerLastAccount(device: Row | undefined): Promise<Offered | undefined> {
    const offers = [
      ['Son Servis Carisi', device?.sonteknikserviscarisi, device?.sonteknikserviscariunvan],
      ['Son Satış Carisi', device?.sonsatiscarisi, device?.sonsatiscarikod],
    ].filter(([, key]) => hasKey(key)) as [string, Key, string][];
    if (!offers.length) return undefined;
    const last = this.lastOf(device!._key);
    const names = offers.map(([text, , name]) => `${translate._(text)}: ${name ?? ''}`);
    const answer = await this.context.app.askUser(
      'Uyarı!',
      [translate._('Servis Formu Cari Seçimi'), ...names].join('\n'),
      // It may be neither, and not every device has a back key.
      [...offers.map(([text]) => text), 'Vazgeç'],
      'Warning',
    );
    const chosen = offers.find(([text]) => text === answer);
    return chosen && { _key: chosen[1], unvan: chosen[2], last };
  }

  // ---- material and services ----------------------------------------------------------------------

  /** Codes on their way into the form. One that brought nothing stays where it was entered. */
  async enterCodes(kind: string, rows: Row[]): Promise<boolean | ScanFailure> {
    const { session, context } = this;
    const scanned = await sendCodesOnce(context, typeOf(kind, rows), rows);
    if (!scanned) return false;
    const { outcome, before, unsent, missing = [] } = scanned;
    const touched = session.linesChangedSince(before);
    const reply: Row = outcome.state === 'unknown' ? {} : outcome.reply;
    this.scanQueue.restore(missing.map(one => ({ kind, ...one, state: 'failed' })));
    const errors = collectTexts(reply.errors);
    if (errors.length && rows.length > 1)
      await context.app.askUser('Kalem Hatası', errors.join('\n'), ['Tamam'], 'Error');
    else if (errors.length) context.app.showMessage(errors, 'Error');
    for (const texts of [reply.msg, reply.s_warnings, reply.warnings].map(collectTexts))
      if (outcome.state === 'done' && texts.length) context.app.showMessage(texts, 'Warning');
    if (!touched.length)
      return { reason: errors[0], isLoginLost: outcome.state === 'refused' && outcome.isLoginLost, unsent };
    const code = rows.length === 1 ? rows[0]!.no : undefined;
    for (const one of touched) this.scanQueue.writeLog({ ...describeAddition(one), code });
    this.highlightedLine.set(touched.at(-1)!.id);
    this.refreshHeader();
    return true;
  }

  /** What it comes to is read after each change of the material: the customer may sign where there is no network. */
  override refreshHeader(): void {
    if (!this.scanQueue.codes.get().some(({ state }) => state === 'waiting'))
      void this.session.refreshTotals();
  }

  /** Cards chosen in the stock or service list. */
  async addSelectedRows(rows: readonly Row[]): Promise<void> {
    const { session, context } = this;
    const list = rows.map(row => {
      const inVariants = Number(row.ozelliksayisi) > 0;
      return {
        kalem_turu: row.hizmetkartkodu ? 'HZMT' : 'MLZM',
        key: row._key,
        birim_key: inVariants ? row.anabirimkey : (row.selectedBirim ?? row.anabirimkey),
        miktar: String(row.selectedMiktar ?? 0),
        ...(inVariants && row.m_varyantlar?.length && { m_varyantlar: row.m_varyantlar }),
      };
    });
    const before = session.linesById();
    const add = () => callWithRetry(context, () => session.addLines(list, before), session.wasCarriedOut);
    const adding = this.changeQueue.enqueue(nextTimestamp(), add);
    const outcome = await showWhileSending(adding, 'Satırlar ekleniyor ...');
    showRefusal(context.app, outcome);
    const touched = session.linesChangedSince(before);
    if (!touched.length) return;
    this.highlightedLine.set(touched.at(-1)!.id);
  }

  deleteLine = (id: LineId): Promise<boolean> => removeLine(this.context, id);

  /**
   * The user has given up a copy of this form. Its signature is taken back from the server, unless the form may be
   * stored.
   */
  protected override async onDraftDeclined({ signed, sent }: KeptMore): Promise<void> {
    if (signed && !sent) await leaveOnServer(this.context.app, signed, 0);
  }

  // ---- while it is open ---------------------------------------------------------------------------

  override get hasUnsavedChanges(): boolean {
    return super.hasUnsavedChanges || !!this.signed;
  }

  describeForDraft() {
    const { form, signed } = this;
    return { about: aboutOf(form?.values ?? {}), form: form && createFormDraft(form), signed };
  }

  async confirmRebuilt({ missingLineNames }: ReplayResult): Promise<boolean> {
    const text = `${translate._('Eksik kalemler')}: ${missingLineNames.join(', ')}`;
    if (missingLineNames.length) await this.context.app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
    return true;
  }

  /** The form is sent whole: what others have changed meanwhile has to stand in it. */
  override async resolveFormConflicts(): Promise<boolean> {
    const { form, session } = this;
    if (form && this.storedKey) {
      const now = shownRecord(session.documentAtOpen!);
      const theirs = await resolveConflicts(this.app, form, now);
      if (!theirs) return false;
      form.rebaseOnto(now, theirs);
    }
    return true;
  }

  // ---- save and signature -------------------------------------------------------------------------

  /** The total on its way: it is asked for once, also where it is wanted again before it has come. */
  private summing?: Promise<void>;

  override async confirmationLines(): Promise<ConfirmationLine[]> {
    const { session } = this;
    // Nobody stands at the counter for a total that doesn't come.
    if (!session.areTotalsCurrent) {
      this.summing ??= session
        .syncWithServer()
        .then(() => session.refreshTotals())
        .finally(() => {
          this.summing = undefined;
        });
      await isDoneWithin(this.summing, SUM_MS);
    }
    const form = this.form!;
    const { nettutar, late, ...row } = this.rowOf(form);
    return collectConfirmationLines(serviceRules, {
      ...this.context,
      title: this.title,
      form,
      isStored: !!this.storedKey,
      period: this.props.donem_kodu,
      source: this.isCopy ? this.props.data : undefined,
      customer: customerOf(row),
      total: nettutar,
      codesNotInTotal: late,
    });
  }

  /** The step that it takes, if somebody signs it. */
  private signedStep(values = this.form!.values): Process | undefined {
    const chosen = this.processes.find(one => sameKey(one._key, keyOf(values[PROCESS])));
    return asksSignature(chosen) ? chosen : undefined;
  }

  /** A new form that was being stored when the app was closed has nobody's signature yet. */
  protected override async afterRecoveredSave(found: Row): Promise<void> {
    const process = this.signsLater && this.signedStep(found)?._key;
    if (!process) return;
    await signLater(this.context.app, this.sign, { form: found._key, process, ...overGlass(found) });
    savedChanges.reloadLists();
  }

  async prepareSave(form: FormModel): Promise<Row | undefined> {
    // What an earlier try still waits for may have died with its connection.
    this.summing = undefined;
    if (!(await this.saveChecks.confirmSave())) return undefined;
    if (!(await this.saveChecks.checkFields())) return undefined;
    if (!this.signsLater && !(await this.isSigned())) return undefined;
    const { signed, session } = this;
    const { sessionNumber } = session;
    const isCurrent = await this.saveChecks.confirmLatestState();
    if (this.storedKey && this.problem.get()) {
      const isGone = (await rowNow(this.app, this.storedKey, { silent: true, ms: PATIENCE_MS })) === null;
      if (signed || isGone) this.problem.set(translate._(isGone ? GONE : NOT_SAVED));
    }
    if (!isCurrent) return undefined;
    // What others have made of it, or came in without an answer, is asked about, and signed, as well.
    const isRead = !signed || (await this.isRead());
    const isOther = signed && isRead && verdictOn(signed, this.rowOf(form)) === 'again';
    if (isOther || sessionNumber !== session.sessionNumber) return this.prepareSave(form);
    return !signed || (await this.isSent(signed, isRead)) ? this.values(form) : undefined;
  }

  sendSave = (values: Row): Promise<CallOutcome<any>> => this.session.save(values);

  /** A number that was taken meanwhile became another one; the minute of its entry stays. */
  searchValues(): Row {
    const { giristarihi, girissaati, [ACCOUNT]: account } = this.form!.values;
    return { giristarihi, girissaati, [ACCOUNT]: keyOf(account) };
  }

  /** What it comes to follows from the rest. */
  changedValues = ({ malzemetutari, hizmettutari, disalhizmet, net, ...values }: Row): Row => values;

  override formSnapshot = (form: FormModel) => createSentForm(form, createRequestBody(form));

  override async saveLaterChanges(form: FormModel, record: Row): Promise<boolean> {
    const sent = this.unconfirmedSave.get()!.form!;
    if (isUnchangedSinceSent(form, sent)) return false;
    this.app.showMessage(ADDING_LATER_CHANGES, 'Warning');
    this.unconfirmedSave.set(undefined);
    if (this.signed) this.signed = { ...this.signed, stays: 1 };
    // What an earlier visit has left stays until it stands in the stored form.
    const { draft } = this.draftWriter;
    this.draftWriter.use(undefined);
    this.props = { ...this.props, mod: 'Modify', isDataCopy: false, data: record };
    await this.load(now => ({
      ...this.describeForDraft(),
      waiting: [],
      form: createDraftOfLaterChanges(form, shownRecord(now), { ...sent, at: 0 }),
    }));
    if (!this.form) draft?.release();
    else {
      await draft?.delete();
      await sendAndFinish(this, this.form);
    }
    return true;
  }

  describeFound = ({ fisno, cariunvan, _cdate, _date }: Row): string =>
    [fisno, cariunvan, formatDayAndTime(_date || _cdate)].filter(Boolean).join(' · ');

  override async onSaveRefused(reply: Row, reasons: readonly string[]): Promise<void> {
    await super.onSaveRefused(reply, reasons);
    const { signed } = this;
    // The device keeps it for the next save.
    if (signed?.sent && !this.hasGoneOn(signed)) await takeBack(this.context.app, signed);
  }

  async afterSave(form: FormModel, reply: WsReply<any>, key: unknown): Promise<void> {
    const { app } = this.context;
    const signedStep = this.signedStep();
    if (this.signed) void leaveOnServer(app, this.signed, 1);
    void dropEarlier(app, { ...this.session.documentAtOpen, _key: this.storedKey });
    this.signed = undefined;
    showWarnings(app, reply);
    if (reply.msg) app.showMessage(reply.msg, 'Success');
    if (!signedStep || !this.signsLater) return;
    const owed = { form: key, process: signedStep._key, ...overGlass(this.rowOf(form)) };
    await signStored(app, this.sign, owed);
    savedChanges.reloadLists();
  }

  /** What the server is sent: the values, the device's own lines, and the material as the session has it. */
  private values(form: FormModel): Values {
    const { linesField: tag } = serviceSession;
    const material = hasAddedMaterial(this.session) ? this.session.lines : [];
    return {
      ...createRequestBody(form),
      // The form holds those of when somebody last looked at them.
      ...this.totals(form),
      [tag]: material.map(line => {
        const serials: Row[] = Array.isArray(line.serikeys) ? line.serikeys : [];
        const serikeysnumaralar = serials.map(one => one.numarasi ?? '').join(';');
        return { ...line, serikeys: serials.map(keyOf), serikeysnumaralar };
      }),
      ...(this.storedKey && { m_silinecek_malzemehizmet: [] }),
    };
  }

  /** The server's, which has the material: the device knows them until that changes. */
  private totals(form: FormModel, isKnown = this.session.areTotalsCurrent): Values {
    return isKnown ? totalsOf(this.session.document!, form.lines('m_alinanhizmetler')) : UNKNOWN;
  }

  /** As it will be listed, as far as the device knows. */
  private rowOf(form: FormModel) {
    const { session } = this;
    const late = this.scanQueue.codes
      .get()
      .filter(({ unsent, entry }) => unsent && !session.wasCarriedOut(entry));
    return {
      fisno: form.values.fisno,
      cariunvan: form.values[ACCOUNT]?.unvan,
      adresadi: siteOf(form.values.adres1),
      nettutar: this.totals(form, session.hasTotals).net,
      garantikapsaminda: form.values.garantikapsaminda,
      late: late.map(describeCode),
      [PROCESS]: keyOf(form.values[PROCESS]),
    };
  }

  private async isRead(): Promise<boolean> {
    const { rereadRecord } = this.session;
    return (await rereadRecord()) || ((await this.rebuilder.ensureSessionForEdit()) && rereadRecord());
  }

  /** Whether the customer has signed where he has to. It waits here until the form can go. */
  private async isSigned(): Promise<boolean> {
    const { signed: before, session } = this;
    const { app } = this.context;
    const process = this.signedStep()?._key;
    const from = keyOf(session.documentAtOpen![PROCESS]);
    if (before && !sameKey(before.process, process)) {
      const hasGoneOn = this.hasGoneOn(before);
      if (!hasGoneOn) await this.unsign();
      this.signed = undefined;
      if (hasGoneOn) await signLater(app, this.sign, { ...before, from: undefined });
    }
    if (!process) return true;
    // Nobody stands there long with the pen in his hand.
    if (!session.areTotalsCurrent) await isDoneWithin(this.isRead(), PATIENCE_MS);
    const row = this.rowOf(this.form!);
    const signed = this.signed ?? { form: this.storedKey, process, from, ...overGlass(row) };
    if (verdictOn(signed, row) === 'again' && !(await draw(app, this.sign, signed, overGlass(row))))
      return false;
    this.signed = signed;
    this.draftWriter.save();
    return true;
  }

  private async isSent(signed: Signed, isRead: boolean): Promise<boolean> {
    const keep = async (change: Partial<Signed>) => {
      Object.assign(signed, change);
      this.draftWriter.save();
      await this.draftWriter.draft?.waitUntilWritten();
    };
    const fate = isRead ? await store(this.context.app, signed, keep) : undefined;
    const isRefused = fate?.state === 'refused';
    if (fate?.state !== 'stored') this.problem.set(isRefused ? failureText(fate) : translate._(NOT_SAVED));
    if (isRefused) await this.unsign();
    return fate?.state === 'stored';
  }

  /** Others have moved the form on since: the signature stays with the step that it was given for. */
  private hasGoneOn = ({ from }: Signed): boolean =>
    !sameKey(from, keyOf(this.session.documentAtOpen![PROCESS]));

  private async unsign(): Promise<void> {
    const { signed } = this;
    if (!signed) return;
    this.signed = undefined;
    this.draftWriter.save();
    // Who comes back to the form must not use it.
    await this.draftWriter.draft?.waitUntilWritten();
    await leaveOnServer(this.context.app, signed, this.hasGoneOn(signed) ? 1 : 0);
  }

  /** Without a login no signature can be taken back: the next visit does it. */
  protected override get keepsDraftOnLeave(): boolean {
    return super.keepsDraftOnLeave || (!data.session_id && !!this.signed);
  }

  protected override async onDiscarded(): Promise<void> {
    await this.unsign();
    // Only what was added to a new form is given up: its first try is stored.
    if (this.storedKey) await this.afterRecoveredSave(this.props.data!);
  }
}
