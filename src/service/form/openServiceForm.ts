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
import { describeCustomer, draftKindOf, fetchRow } from '@/service/serviceFormRow';
import { fetchSteps, requiresSignature, type ServiceStep } from '@/service/serviceSteps';
import {
  type AskForSignature,
  cleanUpEarlierSignatures,
  cleanUpSignature,
  contentToSign,
  decideOnSignature,
  deleteExtraCopies,
  obtainSignature,
  type PendingSignature,
  sendSignature,
  signOlderForm,
  signSavedForm,
} from '@/service/signature';
import { askSignature } from '@/ui/signature/askSignature';
import {
  ACCOUNT,
  arrivalNow,
  askToTakeOver,
  BRANCH,
  computeTotals,
  createdByUser,
  createFormDefinition,
  customerValues,
  DEVICE,
  formValuesOf,
  phoneValues,
  STEP,
  UNKNOWN_TOTALS,
  valuesOfCopy,
  WAREHOUSES,
} from './formDefinition';
import { serviceConfirmationRules } from './saveConfirmation';
import { hasAddedMaterial, serviceSession } from './serviceSession';

/** What goes to the device beside the session's journal. */
interface ServiceFormDraft extends RecordDraft {
  form?: DraftState<FormDraft>;
  signed?: PendingSignature;
}

/** A customer that a device is known to have had. Of his sixty branches its last form names the one; nobody waits for that. */
interface OfferedAccount extends Row {
  last?: { form?: Row };
}
/** The list may show the address in words. */
const isNumericKey = (key: unknown): boolean => /^\d+$/.test(keyText(key));

const LINES_FIELDS = ['m_sorunlar', 'm_yapilanislemler', 'm_alinanhizmetler'];
const UPPER_OPERATION = '_key_sis_ust_islem_turu';

/** What the server calls codes: a barcode that was read alone has a name of its own. */
const serverCodeType = (codeType: string, codes: readonly Row[]): string =>
  codeType === 'multi_serial'
    ? 'serilot'
    : codeType === BARCODE_MODE.codeKind && codes.length === 1
      ? 'barkod'
      : codeType;

const MAX_WAIT_MS = 10_000;
const MAX_TOTALS_WAIT_MS = 6000;

const NOT_SAVED =
  'Sunucudan yanıt alınamadı, servis formu kaydedilmedi. Girdikleriniz ve imza duruyor; bağlantı gelince tekrar kaydedin.';
const FORM_DELETED = 'Servis formu silinmiş, girdikleriniz kaydedilemez.';

/** Differs as soon as the stored form was changed, whoever did it. */
const versionStamp = (document: Row): string =>
  toJson([
    document._cdate,
    document._date,
    ...[...LINES_FIELDS, serviceSession.linesField].map(name => document[name]?.length ?? 0),
  ]);

const describeForm = (values: Values): string =>
  [values.fisno, values[ACCOUNT]?.unvan ?? values[ACCOUNT]?.carikartkodu].filter(Boolean).join(' · ');

/** One of several branches; a customer's main address goes without saying. */
const branchAddressName = (address: Values | undefined): string | undefined =>
  isYes(address?.anaadres) ? undefined : address?.adresadi || address?.adres1;

/** One opened service form: the server's session, the lines that only the device has, and the signature. */
export class OpenServiceForm extends SessionRecord<FormOpenProps & RecordProps, ServiceFormDraft> {
  readonly context: EditContext;
  steps: ServiceStep[] = [];
  readonly components: FormBase['components'];
  private departments: Row[] = [];
  private signature?: PendingSignature;
  /** A stored form is signed before it is saved, a new one when there is something to sign. */
  private readonly isSignedAfterSave: boolean;
  readonly cannotOpenText = 'Servis formu yeniden açılamadı.';
  readonly missingCodesText = 'Forma eklenemeyen kodlar var:';
  override get lateCodesText(): string {
    return this.signature ? 'Eklerseniz müşteri yeniden imzalar.' : '';
  }
  protected readonly recoveredText = 'Yanıt gelmedi, ama servis formu kaydedilmiş:';
  readonly listScreen: [string, string] = ['Shy1000', 'nettutar'];
  readonly listMethod = 'shy_servisformu_listele';
  versionStampOf = versionStamp;

  constructor(
    props: FormOpenProps & RecordProps,
    createComponents: (service: OpenServiceForm) => FormBase['components'],
    app: AppServices = appServices,
    callServer = callWaitingForLoginDecision,
    private readonly askForSignature: AskForSignature = askSignature,
  ) {
    super(serviceSession, props, app, callServer);
    const { session } = this;
    const { ensureSessionForEdit: ensureSession } = this.rebuilder;
    const sourceWarehouse = () => keyOf(session.document?._key_sis_depo);
    this.context = { session, app: this.app, ensureSession, sourceWarehouse };
    this.components = createComponents(this);
    this.isSignedAfterSave = this.isNew || this.isCopy;
  }

  /** A new day has begun. Where nothing was entered before, the device comes in now. */
  override onNewDay = async (): Promise<void> => {
    const { form } = this;
    if (!form || this.storedKey || !this.draftWriter.isBegunToday || form.lastSetByUser('giristarihi'))
      return;
    if (form.values.giristarihi === today()) return;
    const arrival = Object.entries(arrivalNow()).filter(([name]) => form.record[name]);
    form.record = { ...form.record, ...Object.fromEntries(arrival) };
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
  private get givenAccount(): unknown {
    const { carikartkodu, [ACCOUNT]: account = carikartkodu } = this.props.parameters ?? {};
    return account;
  }
  override get sourceId(): string | undefined {
    return this.isCopy ? keyText(this.props.data?._key) : undefined;
  }
  protected get draftKind(): string {
    return draftKindOf(this.storedKey, keyOf(this.givenAccount));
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
    const [pages, opened, steps, departments] = await Promise.all([
      app.callServer('sis_dinamik_ekran_getir', template),
      this.openSession({ shy_key: key, ...(this.isCopy && { copy_mode: true }) }),
      fetchSteps(app),
      app.callServer('sis_departman_listele', { filters: '', sorts: '', params: '' }),
    ]);
    const failed = [pages, opened].find(outcome => outcome.state !== 'done');
    if (failed || pages.state !== 'done' || !this.session.document || !steps)
      return [failureReason(failed ?? { state: 'unknown' }, 'Servis formu açılamadı. Tekrar deneyin.')];
    this.pages = pages.reply.result as Page[];
    this.steps = steps;
    this.departments = rowsOf<Row>(departments) ?? [];
    return (await this.checkUpperOperationRight()) ? undefined : 'left';
  }

  /** Some kinds of upper operations are not for everybody. */
  private async checkUpperOperationRight(): Promise<boolean> {
    const operation = keyOf(this.session.document?.[UPPER_OPERATION]);
    if (this.isNew || !hasKey(operation)) return true;
    const query = { filters: '', sorts: '', params: '', limit: 0, offset: 0 };
    const outcome = await this.context.app.callServer(methods.ustIslem, query);
    const permitted = outcome.state === 'done' ? (outcome.reply.result as Row[]) : undefined;
    if (!permitted || permitted.some(one => sameKey(one._key, operation))) return true;
    const text = 'Üst işlem yetki koduna sahip olmadığınızdan, belgeyi görüntüleyemezsiniz!';
    this.context.app.showMessage(text, 'Warning');
    return false;
  }

  /** What a new form starts with, beside the server's own defaults, and a copy that the user takes over. */
  protected async setInitialValues(): Promise<boolean> {
    const { session, isNew, isCopy } = this;
    const { defaults } = this.app.userSettings();
    const sendValue = (name: string, value: unknown) =>
      session.changeHeader(name, value, {}, undefined, true);
    const device = keyOf(session.document![DEVICE]);
    // Once a device is chosen the server says what it knows of its warranty.
    if (isCopy && hasKey(device)) await sendValue(DEVICE, device);
    // What has left with its number doesn't leave once more.
    for (const id of isCopy ? session.state.lineIds : [])
      if (session.findLine(id)?.serikeys?.length) {
        await session.changeLine(id, 'serikeys', []);
        await session.changeLine(id, 'serikeysnumaralar', '');
      }
    if (!isNew && !(isCopy && (await askToTakeOver(this.app, session.document!)))) return true;
    const branch = defaultBranch();
    const defaultKeys: [string, unknown][] = [
      [UPPER_OPERATION, isNew && defaults.upperOperation?._key],
      [BRANCH, branch],
      ...WAREHOUSES.map((name): [string, unknown] => [name, defaultWarehouseIn(branch)]),
    ];
    for (const [name, key] of defaultKeys)
      if (hasKey(key) && !sameKey(keyOf(session.document?.[name]), key)) await sendValue(name, key);
    if (isCopy) {
      for (const [name, value] of Object.entries(createdByUser(defaults.user)))
        await sendValue(name, Array.isArray(value) ? value.map(keyOf) : keyOf(value));
      return true;
    }
    if (hasKey(keyOf(this.givenAccount))) await this.setAccount(this.givenAccount);
    const { adres1 } = this.props.parameters ?? {};
    if (hasKey(adres1) && !sameKey(keyOf(session.document!.adres1), adres1))
      await sendValue('adres1', adres1);
    return true;
  }

  protected async createForm(draft?: ServiceFormDraft): Promise<void> {
    const { app, props } = this;
    this.signature = draft?.signed;
    const values = formValuesOf(this.session.document!);
    const record = this.isCopy ? valuesOfCopy(values, this) : values;
    // The new session dates it now, but the device came in when the form was begun. Only in other books that day can't stay.
    const automaticDates = draft?.period === this.fiscalPeriod ? draft?.form?.head.typed.moments : undefined;
    const form = new FormModel(
      createFormDefinition(this, this.pages),
      {
        mode: this.isNew ? 'New' : this.isReadOnly ? 'View' : 'Modify',
        isCopy: this.isCopy,
        record: { ...record, ...automaticDates },
        row: props.data,
        screenParams: props.parameters ?? {},
        pages: this.pages,
        linesLocked: props.isAuthListTabChange === false,
      },
      app.userSettings(),
      model => servicesForForm(app, model),
    );
    if (draft?.form) await form.runOpeningRules().then(() => restoreFormDraft(form, draft.form!));
    form.revision.watch(this.draftWriter.save);
    this.stage.set({ at: 'ready', form });
    if (draft?.form) void finishRestoring(app, form, draft.form, this.page);
    if (!draft?.form) await form.runOpeningRules();
  }

  departmentOf = (step: ServiceStep): Row | undefined =>
    this.departments.find(one => sameKey(one._key, keyOf(step._key_sis_departman)));

  // ---- customer -----------------------------------------------------------------------------------

  /** Takes a customer over with all that the server wants to know about it; answers what came along. */
  setAccount = (account: unknown, timestamp = nextTimestamp()): Promise<Values> =>
    this.changeQueue.enqueue(timestamp, () => this.setAccountInTurn(account, timestamp), true);

  private async setAccountInTurn(account: unknown, timestamp: number): Promise<Values> {
    const { session, context } = this;
    // Another customer signs for himself.
    await this.discardSignature();
    const sendAccount = (answers: Row = {}) =>
      session.changeHeader(ACCOUNT, keyOf(account) ?? 0, answers, undefined, true);
    const outcome = await callWithRetry(context, () => sendAccount());
    showRefusal(context.app, outcome);
    if (outcome.state !== 'done') return {};
    const answers: Row = {};
    for (const question of serverQuestionsIn(outcome.reply)) {
      // The user has corrected the customer since.
      if (this.form && this.form.timeOf(ACCOUNT) > timestamp) return {};
      const isAccepted = await askServerQuestion(context.app, question, 'Cari Kart');
      if (!question.isNotice) answers[question.name] = isAccepted;
    }
    if (Object.keys(answers).length) await callWithRetry(context, () => sendAccount(answers));
    showWarnings(context.app, outcome.reply);
    const { [ACCOUNT]: lastAccount, adres1: lastAddress } =
      (account as OfferedAccount | undefined)?.last?.form ?? {};
    const mainAddress = keyOf(session.document!.adres1);
    if (
      !sameKey(lastAccount, keyOf(account)) ||
      !isNumericKey(lastAddress) ||
      sameKey(lastAddress, mainAddress)
    )
      return customerValues(session.document!);
    await session.changeHeader('adres1', lastAddress, {}, undefined, true);
    return {
      ...customerValues(session.document!),
      ...phoneValues(session.document!.adres1, session.document!),
    };
  }

  /** The newest form of a device, once it has come. */
  private startFetchingLastForm(deviceKey: unknown): NonNullable<OfferedAccount['last']> {
    const last: OfferedAccount['last'] = {};
    const filters = [{ field: DEVICE, operator: '=', value: deviceKey }];
    const sorts = [{ field: '_cdate', sorttype: 'DESC' }];
    const args = { filters, sorts, params: { __tumdonemler: true }, limit: 1, offset: 0 };
    void this.context.app.callServer(this.listMethod, args, { silent: true }).then(forms => {
      last.form = rowsOf<Row>(forms)?.find(form => sameKey(form[DEVICE], deviceKey));
    });
    return last;
  }

  /** A device knows whom it was sold to, and who had it mended last. */
  async askForAccountOfDevice(device: Row | undefined): Promise<OfferedAccount | undefined> {
    const knownAccounts = [
      ['Son Servis Carisi', device?.sonteknikserviscarisi, device?.sonteknikserviscariunvan],
      ['Son Satış Carisi', device?.sonsatiscarisi, device?.sonsatiscarikod],
    ].filter(([, key]) => hasKey(key)) as [string, Key, string][];
    if (!knownAccounts.length) return undefined;
    const last = this.startFetchingLastForm(device!._key);
    const names = knownAccounts.map(([text, , name]) => `${translate._(text)}: ${name ?? ''}`);
    const answer = await this.context.app.askUser(
      'Uyarı!',
      [translate._('Servis Formu Cari Seçimi'), ...names].join('\n'),
      // It may be neither, and not every device has a back key.
      [...knownAccounts.map(([text]) => text), 'Vazgeç'],
      'Warning',
    );
    const chosen = knownAccounts.find(([text]) => text === answer);
    return chosen && { _key: chosen[1], unvan: chosen[2], last };
  }

  // ---- material and services ----------------------------------------------------------------------

  /** Codes on their way into the form. One that brought nothing stays where it was entered. */
  async enterCodes(codeType: string, codes: Row[]): Promise<boolean | ScanFailure> {
    const { session, context } = this;
    const entry = await sendCodesOnce(context, serverCodeType(codeType, codes), codes);
    if (!entry) return false;
    const { outcome, before, unsent, missing = [] } = entry;
    const changedLines = session.linesChangedSince(before);
    const reply: Row = outcome.state === 'unknown' ? {} : outcome.reply;
    this.scanQueue.restore(missing.map(one => ({ kind: codeType, ...one, state: 'failed' })));
    const errors = collectTexts(reply.errors);
    if (errors.length && codes.length > 1)
      await context.app.askUser('Kalem Hatası', errors.join('\n'), ['Tamam'], 'Error');
    else if (errors.length) context.app.showMessage(errors, 'Error');
    for (const texts of [reply.msg, reply.s_warnings, reply.warnings].map(collectTexts))
      if (outcome.state === 'done' && texts.length) context.app.showMessage(texts, 'Warning');
    if (!changedLines.length)
      return { reason: errors[0], isLoginLost: outcome.state === 'refused' && outcome.isLoginLost, unsent };
    const code = codes.length === 1 ? codes[0]!.no : undefined;
    for (const one of changedLines) this.scanQueue.writeLog({ ...describeAddition(one), code });
    this.highlightedLine.set(changedLines.at(-1)!.id);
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
    const linesToAdd = rows.map(row => {
      const hasVariants = Number(row.ozelliksayisi) > 0;
      return {
        kalem_turu: row.hizmetkartkodu ? 'HZMT' : 'MLZM',
        key: row._key,
        birim_key: hasVariants ? row.anabirimkey : (row.selectedBirim ?? row.anabirimkey),
        miktar: String(row.selectedMiktar ?? 0),
        ...(hasVariants && row.m_varyantlar?.length && { m_varyantlar: row.m_varyantlar }),
      };
    });
    const before = session.linesById();
    const add = () =>
      callWithRetry(context, () => session.addLines(linesToAdd, before), session.wasCarriedOut);
    const adding = this.changeQueue.enqueue(nextTimestamp(), add);
    const outcome = await showWhileSending(adding, 'Satırlar ekleniyor ...');
    showRefusal(context.app, outcome);
    const changedLines = session.linesChangedSince(before);
    if (!changedLines.length) return;
    this.highlightedLine.set(changedLines.at(-1)!.id);
  }

  deleteLine = (id: LineId): Promise<boolean> => removeLine(this.context, id);

  /**
   * The user has given up a copy of this form. Its signature is taken back from the server, unless the form may be
   * stored.
   */
  protected override async onDraftDeclined({ signed: signature, sent }: ServiceFormDraft): Promise<void> {
    if (signature && !sent) await cleanUpSignature(this.context.app, signature, 0);
  }

  // ---- while it is open ---------------------------------------------------------------------------

  override get hasUnsavedChanges(): boolean {
    return super.hasUnsavedChanges || !!this.signature;
  }

  describeForDraft() {
    const { form, signature } = this;
    return {
      about: describeForm(form?.values ?? {}),
      form: form && createFormDraft(form),
      signed: signature,
    };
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
      const storedValues = formValuesOf(session.documentAtOpen!);
      const colleaguesValues = await resolveConflicts(this.app, form, storedValues);
      if (!colleaguesValues) return false;
      form.rebaseOnto(storedValues, colleaguesValues);
    }
    return true;
  }

  // ---- save and signature -------------------------------------------------------------------------

  /** The total on its way: it is asked for once, also where it is wanted again before it has come. */
  private totalsRequest?: Promise<void>;

  override async confirmationLines(): Promise<ConfirmationLine[]> {
    const { session } = this;
    // Nobody stands at the counter for a total that doesn't come.
    if (!session.areTotalsCurrent) {
      this.totalsRequest ??= session
        .syncWithServer()
        .then(() => session.refreshTotals())
        .finally(() => {
          this.totalsRequest = undefined;
        });
      await isDoneWithin(this.totalsRequest, MAX_TOTALS_WAIT_MS);
    }
    const form = this.form!;
    const { nettutar, codesNotInTotal, ...row } = this.expectedRow(form);
    return collectConfirmationLines(serviceConfirmationRules, {
      ...this.context,
      title: this.title,
      form,
      isStored: !!this.storedKey,
      period: this.props.donem_kodu,
      source: this.isCopy ? this.props.data : undefined,
      customer: describeCustomer(row),
      total: nettutar,
      codesNotInTotal,
    });
  }

  /** The step that it takes, if somebody signs it. */
  private stepToSign(values = this.form!.values): ServiceStep | undefined {
    const step = this.steps.find(one => sameKey(one._key, keyOf(values[STEP])));
    return requiresSignature(step) ? step : undefined;
  }

  /** A new form that was being stored when the app was closed has nobody's signature yet. */
  protected override async afterRecoveredSave(found: Row): Promise<void> {
    const stepKey = this.isSignedAfterSave && this.stepToSign(found)?._key;
    if (!stepKey) return;
    await signOlderForm(this.context.app, this.askForSignature, {
      form: found._key,
      process: stepKey,
      ...contentToSign(found),
    });
    savedChanges.reloadLists();
  }

  async prepareSave(form: FormModel): Promise<Row | undefined> {
    // What an earlier try still waits for may have died with its connection.
    this.totalsRequest = undefined;
    if (!(await this.saveChecks.confirmSave())) return undefined;
    if (!(await this.saveChecks.checkFields())) return undefined;
    if (!this.isSignedAfterSave && !(await this.ensureSigned())) return undefined;
    const { signature, session } = this;
    const { sessionNumber } = session;
    const isCurrent = await this.saveChecks.confirmLatestState();
    if (this.storedKey && this.problem.get()) {
      const isDeleted =
        (await fetchRow(this.app, this.storedKey, { silent: true, ms: MAX_WAIT_MS })) === null;
      if (signature || isDeleted) this.problem.set(translate._(isDeleted ? FORM_DELETED : NOT_SAVED));
    }
    if (!isCurrent) return undefined;
    // What others have made of it, or came in without an answer, is asked about, and signed, as well.
    const isReread = !signature || (await this.rereadForm());
    const mustSignAgain =
      signature && isReread && decideOnSignature(signature, this.expectedRow(form)) === 'sign';
    if (mustSignAgain || sessionNumber !== session.sessionNumber) return this.prepareSave(form);
    return !signature || (await this.sendSignatureFirst(signature, isReread))
      ? this.valuesToSend(form)
      : undefined;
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
    if (this.signature) this.signature = { ...this.signature, stays: 1 };
    // What an earlier visit has left stays until it stands in the stored form.
    const { draft } = this.draftWriter;
    this.draftWriter.use(undefined);
    this.props = { ...this.props, mod: 'Modify', isDataCopy: false, data: record };
    await this.load(storedRecord => ({
      ...this.describeForDraft(),
      waiting: [],
      form: createDraftOfLaterChanges(form, formValuesOf(storedRecord), { ...sent, at: 0 }),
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
    const { signature } = this;
    // The device keeps it for the next save.
    if (signature?.sent && !this.hasMovedOn(signature)) await deleteExtraCopies(this.context.app, signature);
  }

  async afterSave(form: FormModel, reply: WsReply<any>, key: unknown): Promise<void> {
    const { app } = this.context;
    const step = this.stepToSign();
    if (this.signature) void cleanUpSignature(app, this.signature, 1);
    void cleanUpEarlierSignatures(app, { ...this.session.documentAtOpen, _key: this.storedKey });
    this.signature = undefined;
    showWarnings(app, reply);
    if (reply.msg) app.showMessage(reply.msg, 'Success');
    if (!step || !this.isSignedAfterSave) return;
    const toSign = { form: key, process: step._key, ...contentToSign(this.expectedRow(form)) };
    await signSavedForm(app, this.askForSignature, toSign);
    savedChanges.reloadLists();
  }

  /** What the server is sent: the values, the device's own lines, and the material as the session has it. */
  private valuesToSend(form: FormModel): Values {
    const { linesField } = serviceSession;
    const material = hasAddedMaterial(this.session) ? this.session.lines : [];
    return {
      ...createRequestBody(form),
      // The form holds those of when somebody last looked at them.
      ...this.totalsOf(form),
      [linesField]: material.map(line => {
        const serials: Row[] = Array.isArray(line.serikeys) ? line.serikeys : [];
        const serikeysnumaralar = serials.map(one => one.numarasi ?? '').join(';');
        return { ...line, serikeys: serials.map(keyOf), serikeysnumaralar };
      }),
      ...(this.storedKey && { m_silinecek_malzemehizmet: [] }),
    };
  }

  /** The server's, which has the material: the device knows them until that changes. */
  private totalsOf(form: FormModel, isKnown = this.session.areTotalsCurrent): Values {
    return isKnown ? computeTotals(this.session.document!, form.lines('m_alinanhizmetler')) : UNKNOWN_TOTALS;
  }

  /** As it will be listed, as far as the device knows. */
  private expectedRow(form: FormModel) {
    const { session } = this;
    const codesNotInTotal = this.scanQueue.codes
      .get()
      .filter(({ unsent, entry }) => unsent && !session.wasCarriedOut(entry));
    return {
      fisno: form.values.fisno,
      cariunvan: form.values[ACCOUNT]?.unvan,
      adresadi: branchAddressName(form.values.adres1),
      nettutar: this.totalsOf(form, session.hasTotals).net,
      garantikapsaminda: form.values.garantikapsaminda,
      codesNotInTotal: codesNotInTotal.map(describeCode),
      [STEP]: keyOf(form.values[STEP]),
    };
  }

  private async rereadForm(): Promise<boolean> {
    const { rereadRecord } = this.session;
    return (await rereadRecord()) || ((await this.rebuilder.ensureSessionForEdit()) && rereadRecord());
  }

  /** Whether the customer has signed where he has to. It waits here until the form can go. */
  private async ensureSigned(): Promise<boolean> {
    const { signature: previous, session } = this;
    const { app } = this.context;
    const stepKey = this.stepToSign()?._key;
    const from = keyOf(session.documentAtOpen![STEP]);
    if (previous && !sameKey(previous.process, stepKey)) {
      const hasMovedOn = this.hasMovedOn(previous);
      if (!hasMovedOn) await this.discardSignature();
      this.signature = undefined;
      if (hasMovedOn) await signOlderForm(app, this.askForSignature, { ...previous, from: undefined });
    }
    if (!stepKey) return true;
    // Nobody stands there long with the pen in his hand.
    if (!session.areTotalsCurrent) await isDoneWithin(this.rereadForm(), MAX_WAIT_MS);
    const row = this.expectedRow(this.form!);
    const signature = this.signature ?? {
      form: this.storedKey,
      process: stepKey,
      from,
      ...contentToSign(row),
    };
    if (
      decideOnSignature(signature, row) === 'sign' &&
      !(await obtainSignature(app, this.askForSignature, signature, contentToSign(row)))
    )
      return false;
    this.signature = signature;
    this.draftWriter.save();
    return true;
  }

  private async sendSignatureFirst(signature: PendingSignature, isReread: boolean): Promise<boolean> {
    const updateDraft = async (change: Partial<PendingSignature>) => {
      Object.assign(signature, change);
      this.draftWriter.save();
      await this.draftWriter.draft?.waitUntilWritten();
    };
    const result = isReread ? await sendSignature(this.context.app, signature, updateDraft) : undefined;
    const isRefused = result?.state === 'refused';
    if (result?.state !== 'stored')
      this.problem.set(isRefused ? failureText(result) : translate._(NOT_SAVED));
    if (isRefused) await this.discardSignature();
    return result?.state === 'stored';
  }

  /** Others have moved the form on since: the signature stays with the step that it was given for. */
  private hasMovedOn = ({ from }: PendingSignature): boolean =>
    !sameKey(from, keyOf(this.session.documentAtOpen![STEP]));

  private async discardSignature(): Promise<void> {
    const { signature } = this;
    if (!signature) return;
    this.signature = undefined;
    this.draftWriter.save();
    // Who comes back to the form must not use it.
    await this.draftWriter.draft?.waitUntilWritten();
    await cleanUpSignature(this.context.app, signature, this.hasMovedOn(signature) ? 1 : 0);
  }

  /** Without a login no signature can be taken back: the next visit does it. */
  protected override get keepsDraftOnLeave(): boolean {
    return super.keepsDraftOnLeave || (!data.session_id && !!this.signature);
  }

  protected override async onDiscarded(): Promise<void> {
    await this.discardSignature();
    // Only what was added to a new form is given up: its first try is stored.
    if (this.storedKey) await this.afterRecoveredSave(this.props.data!);
  }
}
