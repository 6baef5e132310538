import { data } from '@/core/data';
import { formatDayAndTime, today } from '@/core/days';
import { toJson } from '@/core/json';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import type { EditedServiceForm, ServiceFormLine, ServiceFormRow, ServiceStep } from '@/core/records/service';
import type { DepartmentRow, OperationTypeRow } from '@/core/records/system';
import { isDoneWithin } from '@/core/timeout';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, resultOf, rowsOf, type WsReply } from '@/core/webservice';
import { type AppServices, appServices } from '@/framework/appServices';
import type { ScanFailure } from '@/framework/barcode/scanQueue';
import type { DraftState } from '@/framework/drafts/draft';
import {
  createFormDraft,
  type FormDraft,
  finishRestoring,
  restoreFormDraft,
} from '@/framework/form/formDraft';
import { FormModel } from '@/framework/form/formModel';
import { servicesForForm } from '@/framework/form/formSteps';
import type { FormOpenProps } from '@/framework/form/openedRecord';
import { ADDING_LATER_CHANGES } from '@/framework/form/openForm';
import { resolveConflicts } from '@/framework/form/recordQuestions';
import { createRequestBody } from '@/framework/form/requestBody';
import { createDraftOfLaterChanges, createSentForm, isUnchangedSinceSent } from '@/framework/form/sentForm';
import type { Page } from '@/framework/form/template';
import type { FormBase, FormValues, Values } from '@/framework/form/types';
import { type ConfirmationLine, collectConfirmationLines } from '@/framework/question/confirmationRules';
import { type EditContext, removeLine, showWarnings } from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { ReplayResult } from '@/framework/session/editReplay';
import type { LineChange } from '@/framework/session/localRecord';
import { callWaitingForLoginDecision } from '@/framework/session/loginDecision';
import type { RecordDraft } from '@/framework/session/recordDraft';
import { refreshScanLog } from '@/framework/session/scanLog';
import { sendAndFinish } from '@/framework/session/sendRecord';
import { type OpenFailure, type RecordProps, SessionRecord } from '@/framework/session/sessionRecord';
import { askSignature } from '@/ui/signature/askSignature';
import { ACCOUNT, PARTS_WAREHOUSE, type ServiceFormValues, STEP } from '../fields';
import {
  describeCustomer,
  draftKindOf,
  fetchRow,
  LIST_METHOD,
  type ServiceFormSummary,
} from '../serviceFormRow';
import { closesForm, fetchSteps } from '../serviceSteps';
import {
  type AskForSignature,
  cleanUpSignature,
  decideOnSignature,
  type PendingSignature,
} from '../signature';
import { createFormDefinition } from './formDefinition';
import { FormSignature, NOT_SAVED } from './formSignature';
import { arrivalNow, formValuesOf, sendInitialValues, UPPER_OPERATION, valuesOfCopy } from './initialValues';
import { addSelectedItems, enterCodes, type SelectedItem } from './material';
import { serviceConfirmationRules } from './saveConfirmation';
import { hasAddedMaterial, type ServiceSession, serviceSession } from './serviceSession';
import { expectedRow, totalsOf } from './summary';

/** What the device stores of an open service form, beside the edit log. Devices have stored its field names. */
interface ServiceFormDraft extends RecordDraft {
  /** The form's values and lines. */
  form?: DraftState<FormDraft>;
  /** The customer's signature for the next save. */
  signed?: PendingSignature;
}

/** What every function that changes an open service form is given. */
interface ServiceFormContext extends EditContext {
  session: ServiceSession;
}

const MAX_ROW_WAIT_MS = 10_000;
const MAX_TOTALS_WAIT_MS = 6000;
const FORM_DELETED = 'Servis formu silinmiş, girdikleriniz kaydedilemez.';
const LINES_FIELDS = ['m_sorunlar', 'm_yapilanislemler', 'm_alinanhizmetler', 'm_malzemehizmet'] as const;

/** Returns number and customer of a form, by which the user recognises its draft: "SRV000010 · Demir Ltd.". */
const describeForm = (values: FormValues<ServiceFormValues>): string =>
  [values.fisno, values[ACCOUNT]?.unvan ?? values[ACCOUNT]?.carikartkodu].filter(Boolean).join(' · ');

/**
 * An open service form. The server's editing session has its header and material; the lines of the other tabs are only
 * on the device until the form is saved.
 *
 * Other files have what it does with its customer (`customer.ts`), its material (`material.ts`), its signature
 * (`formSignature.ts`) and the values that it begins with (`initialValues.ts`).
 */
export class OpenServiceForm extends SessionRecord<
  FormOpenProps & RecordProps,
  ServiceFormDraft,
  string,
  EditedServiceForm,
  ServiceFormLine
> {
  readonly context: ServiceFormContext;
  /** The steps of all types of forms. */
  steps: ServiceStep[] = [];
  private departments: DepartmentRow[] = [];
  /** The tabs that the form doesn't draw itself, by their name. */
  readonly components: FormBase['components'];
  readonly signing: FormSignature;
  readonly cannotOpenText = 'Servis formu yeniden açılamadı.';
  readonly missingCodesText = 'Forma eklenemeyen kodlar var:';
  protected readonly recoveredText = 'Yanıt gelmedi, ama servis formu kaydedilmiş:';
  readonly listScreen: [string, string] = ['Shy1000', 'nettutar'];
  readonly listMethod = LIST_METHOD;

  /** Opens and sends nothing yet: `load` does. */
  constructor(
    props: FormOpenProps & RecordProps,
    createComponents: (service: OpenServiceForm) => FormBase['components'],
    app: AppServices = appServices,
    callServer = callWaitingForLoginDecision,
    askForSignature: AskForSignature = askSignature,
  ) {
    super(serviceSession, props, app, callServer);
    const { session } = this;
    const { ensureSessionForEdit: ensureSession } = this.rebuilder;
    const sourceWarehouse = () => keyOf(session.document?.[PARTS_WAREHOUSE]);
    const { takeTypedQuantity } = this.scanQueue;
    this.context = { session, app: this.app, ensureSession, sourceWarehouse, takeTypedQuantity };
    this.components = createComponents(this);
    this.signing = new FormSignature(this, askForSignature);
  }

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
  get storedKey(): Key | undefined {
    return this.isNew || this.isCopy ? undefined : this.props.data?._key;
  }
  /** Key or row of the customer for whom a new form was opened, such as from a visit. */
  get givenAccount(): unknown {
    const { carikartkodu, [ACCOUNT]: account = carikartkodu } = this.props.parameters ?? {};
    return account;
  }
  override get sourceId(): string | undefined {
    return this.isCopy ? keyText(this.props.data?._key) : undefined;
  }
  /**
   * Drafts of a stored form are offered for that form only; those of new forms for one customer, if they were opened
   * for him.
   */
  protected get draftKind(): string {
    return draftKindOf(this.storedKey, keyOf(this.givenAccount));
  }
  /** Returns the department that does this step. Undefined also if the departments couldn't be read. */
  departmentOf = (step: ServiceStep): DepartmentRow | undefined =>
    this.departments.find(one => sameKey(one._key, keyOf(step._key_sis_departman)));

  // ---- opening ------------------------------------------------------------------------------------

  /**
   * Opens the editing session and reads what the form needs. Returns "left" if the user may not see the form, after
   * telling him. Without the departments the form opens all the same.
   */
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
    this.departments = rowsOf<DepartmentRow>(departments) ?? [];
    return (await this.checkUpperOperationRight()) ? undefined : 'left';
  }

  /**
   * Asks the server whether the user may see forms of this form's upper operation (a category of documents). True also
   * if the form is new or has no upper operation, and if the server doesn't answer.
   */
  private async checkUpperOperationRight(): Promise<boolean> {
    const operation = keyOf(this.session.document?.[UPPER_OPERATION]);
    if (this.isNew || !hasKey(operation)) return true;
    const query = { filters: '', sorts: '', params: '', limit: 0, offset: 0 };
    const permitted = resultOf(
      await this.context.app.callServer<OperationTypeRow[]>(methods.ustIslem, query),
    );
    if (!permitted || permitted.some(one => sameKey(one._key, operation))) return true;
    const text = 'Üst işlem yetki koduna sahip olmadığınızdan, belgeyi görüntüleyemezsiniz!';
    this.context.app.showMessage(text, 'Warning');
    return false;
  }

  protected async setInitialValues(): Promise<boolean> {
    await sendInitialValues(this);
    return true;
  }

  /** Creates the form out of the session's record and shows it. What the draft has counts more than the record. */
  protected async createForm(draft?: ServiceFormDraft): Promise<void> {
    const { app, props } = this;
    this.signing.pending = draft?.signed;
    const values = formValuesOf(this.session.document!);
    const record = this.isCopy ? valuesOfCopy(values, this) : values;
    // A restored form keeps the day on which the device came in, unless it now belongs to another fiscal period.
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

  // ---- while it is open ---------------------------------------------------------------------------

  /**
   * When a new day has begun, a new form or copy says that the device comes in today, unless the user had begun to fill
   * it in the day before, or has set the day himself.
   */
  override onNewDay = async (): Promise<void> => {
    const { form } = this;
    if (!form || this.storedKey || !this.draftWriter.isBegunToday || form.lastSetByUser('giristarihi'))
      return;
    if (form.values.giristarihi === today()) return;
    const arrival = Object.entries(arrivalNow()).filter(([name]) => form.record[name]);
    form.record = { ...form.record, ...Object.fromEntries(arrival) };
    form.moveToNewDay({});
  };

  enterCodes = (codeType: string, codes: Row[]): Promise<boolean | ScanFailure> =>
    enterCodes(this, codeType, codes);
  protected addRows = (rows: readonly SelectedItem[]): Promise<LineChange[]> => addSelectedItems(this, rows);
  deleteLine = async (id: LineId): Promise<boolean> => {
    const isDeleted = await removeLine(this.context, id);
    if (isDeleted) refreshScanLog(this, id);
    return isDeleted;
  };

  /**
   * Reads the totals from the server in the background, unless codes are still being sent. Called after each change of
   * the material, so that the customer can sign for the right total even if the connection is lost later.
   */
  override refreshHeader(): void {
    if (!this.scanQueue.codes.get().some(({ state }) => state === 'waiting'))
      void this.session.refreshTotals();
  }

  /**
   * Reads the record with its totals from the server again. If the editing session has ended, first rebuilds the record
   * in a new one, which may ask the user. False if that isn't possible now.
   */
  async reread(): Promise<boolean> {
    const { rereadRecord } = this.session;
    return (await rereadRecord()) || ((await this.rebuilder.ensureSessionForEdit()) && rereadRecord());
  }

  /** Warning before codes are added at the last moment: a customer who has signed has to sign again. */
  override get lateCodesText(): string {
    return this.signing.pending ? 'Eklerseniz müşteri yeniden imzalar.' : '';
  }

  // ---- drafts and rebuilding ----------------------------------------------------------------------

  describeForDraft(): Pick<ServiceFormDraft, 'about' | 'form' | 'signed'> {
    const { form } = this;
    return {
      about: describeForm(form?.values ?? {}),
      form: form && createFormDraft(form),
      signed: this.signing.pending,
    };
  }

  /**
   * Deletes the draft's signature from the server, unless a save without an answer may have stored the form with it.
   */
  protected override async onDraftDeclined({ signed: signature, sent }: ServiceFormDraft): Promise<void> {
    if (signature && !sent) await cleanUpSignature(this.context.app, signature, 0);
  }

  /** Tells the user which lines are missing in the rebuilt form, if any. Always true: he can't stop here. */
  async confirmRebuilt({ missingLineNames }: ReplayResult): Promise<boolean> {
    const text = `${translate._('Eksik kalemler')}: ${missingLineNames.join(', ')}`;
    if (missingLineNames.length) await this.context.app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
    return true;
  }

  /**
   * Takes what a colleague has changed in the stored form into this one, because a save sends all of its fields. If the
   * user leaves a question about a value that both have changed, takes over nothing at all.
   */
  override async resolveFormConflicts(): Promise<boolean> {
    const { form, session } = this;
    if (form && this.storedKey) {
      const storedValues = formValuesOf(session.documentAtOpen!);
      const colleaguesPaths = await resolveConflicts(this.app, form, storedValues);
      if (!colleaguesPaths) return false;
      form.rebaseOnto(storedValues, colleaguesPaths);
    }
    return true;
  }

  versionStampOf = (document: Partial<EditedServiceForm>): string =>
    toJson([document._cdate, document._date, ...LINES_FIELDS.map(name => document[name]?.length ?? 0)]);

  // ---- leaving ------------------------------------------------------------------------------------

  /** Whether leaving now would lose something that the user has entered, or a signature that the customer has given. */
  override get hasUnsavedChanges(): boolean {
    return super.hasUnsavedChanges || !!this.signing.pending;
  }

  /**
   * A draft with a signature also stays if the login has ended, because the signature can't be deleted from the server
   * then.
   */
  protected override get keepsDraftOnLeave(): boolean {
    return super.keepsDraftOnLeave || (!data.session_id && !!this.signing.pending);
  }

  /**
   * Called when the user has left without saving. Deletes the signature for this save, also from the server. If an
   * earlier save of a new form turned out to be stored, that form stays, and the user is asked whether the customer can
   * sign it.
   */
  protected override async onDiscarded(): Promise<void> {
    await this.signing.discard();
    // A new form has a key here if an earlier try of its save is stored.
    if (this.storedKey) await this.afterRecoveredSave(this.props.data as ServiceFormRow);
  }

  // ---- saving -------------------------------------------------------------------------------------

  /** The reading of the totals that is under way, for all who wait for it. */
  private totalsRequest?: Promise<void>;

  /**
   * Waits until the totals are current, at most six seconds: then the reading goes on in the background, and the user
   * can confirm without them.
   */
  private async waitForTotals(): Promise<void> {
    const { session } = this;
    if (session.areTotalsCurrent) return;
    this.totalsRequest ??= session
      .syncWithServer()
      .then(() => session.refreshTotals())
      .finally(() => {
        this.totalsRequest = undefined;
      });
    await isDoneWithin(this.totalsRequest, MAX_TOTALS_WAIT_MS);
  }

  /** Returns what the user reads in the question before a save. Waits up to six seconds for the present total. */
  override async confirmationLines(): Promise<ConfirmationLine[]> {
    await this.waitForTotals();
    const form = this.form!;
    const { nettutar, codesNotInTotal, ...row } = expectedRow(this, form);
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
      closes: closesForm(this.steps.find(one => sameKey(one._key, keyOf(form.values[STEP])))),
    });
  }

  /**
   * Lets the user confirm the save, checks the fields, and for a stored form lets the customer sign and sends his
   * signature. Doesn't save yet: returns what `sendSave` sends, undefined if it can't be saved now and the user knows
   * why. If a colleague has changed the form meanwhile, asks and checks again.
   */
  async prepareSave(form: FormModel): Promise<Row | undefined> {
    const { session, signing, problem, saveChecks } = this;
    // An earlier request may wait for an answer that a lost connection will never bring.
    this.totalsRequest = undefined;
    if (!(await saveChecks.confirmSave())) return undefined;
    if (!(await saveChecks.checkFields())) return undefined;
    if (!(await signing.ensureSigned())) return undefined;
    const signature = signing.pending;
    const { sessionNumber } = session;
    const isCurrent = await saveChecks.confirmLatestState();
    if (this.storedKey && problem.get()) {
      const row = await fetchRow(this.app, this.storedKey, { silent: true, ms: MAX_ROW_WAIT_MS });
      if (row === null) problem.set(translate._(FORM_DELETED));
      else if (signature) problem.set(translate._(NOT_SAVED));
    }
    if (!isCurrent) return undefined;
    if (!signature)
      return sessionNumber === session.sessionNumber ? this.valuesToSend(form) : this.prepareSave(form);
    // A colleague may have changed the total, or an unanswered call may have arrived: then the customer signs again.
    const isReread = await this.reread();
    const mustSignAgain = isReread && decideOnSignature(signature, expectedRow(this, form)) === 'sign';
    if (mustSignAgain || sessionNumber !== session.sessionNumber) return this.prepareSave(form);
    if (!isReread) problem.set(translate._(NOT_SAVED));
    return isReread && (await signing.send(signature)) ? this.valuesToSend(form) : undefined;
  }

  /**
   * Returns what the save sends: the form's values and lines, the totals (empty unless they are current), and all
   * material if any was added since the form was opened; else [], as the server has it already.
   */
  private valuesToSend(form: FormModel): Values {
    const { linesField } = serviceSession;
    const material = hasAddedMaterial(this.session) ? this.session.lines : [];
    return {
      ...createRequestBody(form),
      // The form's own totals are those of when the user last looked at them.
      ...totalsOf(this, form),
      [linesField]: material.map(line => {
        const serials = Array.isArray(line.serikeys) ? line.serikeys : [];
        const serikeysnumaralar = serials.map(one => one.numarasi ?? '').join(';');
        return { ...line, serikeys: serials.map(keyOf), serikeysnumaralar };
      }),
      ...(this.storedKey && { m_silinecek_malzemehizmet: [] }),
    };
  }

  sendSave = (values: Row): Promise<CallOutcome<any>> => this.session.save(values);

  override async onSaveRefused(reply: Row, reasons: readonly string[]): Promise<void> {
    await super.onSaveRefused(reply, reasons);
    await this.signing.withdraw();
  }

  /**
   * Shows the server's messages. If a new form or a copy is at a step that requires a signature, lets the customer
   * sign, and waits.
   */
  async afterSave(form: FormModel, reply: WsReply<any>, key: unknown): Promise<void> {
    const { app } = this.context;
    this.signing.cleanUpAfterSave();
    showWarnings(app, reply);
    if (reply.msg) app.showMessage(reply.msg, 'Success');
    await this.signing.signAfterSave(form, key);
  }

  // ---- after a save without an answer -------------------------------------------------------------

  /**
   * Returns the values by which a new form is found in the list. Its number isn't among them: if that is taken
   * meanwhile, the server gives the form another one.
   */
  searchValues(): Partial<ServiceFormRow> {
    const { giristarihi, girissaati, [ACCOUNT]: account } = this.form!.values as ServiceFormValues;
    return { giristarihi, girissaati, [ACCOUNT]: keyOf(account) };
  }
  /** Returns all values that were sent, except the totals, which the server computes. */
  changedValues = ({ malzemetutari, hizmettutari, disalhizmet, net, ...values }: Row): Row => values;
  override formSnapshot = (form: FormModel) => createSentForm(form, createRequestBody(form));
  /** Number, customer and last change: "SRV000010 · Demir Ltd. · …". */
  describeFound = ({ fisno, cariunvan, _cdate, _date }: ServiceFormSummary): string =>
    [fisno, cariunvan, formatDayAndTime(_date || _cdate)].filter(Boolean).join(' · ');

  protected override afterRecoveredSave(found: ServiceFormRow): Promise<void> {
    return this.signing.signRecoveredForm(found);
  }

  /**
   * If the user has changed something since the save that got no answer, tells him so, opens the stored form with these
   * changes, and lets him save them. Returns true also if that fails: then they stay in a draft. False if he has
   * changed nothing.
   */
  override async saveLaterChanges(form: FormModel, record: Row): Promise<boolean> {
    const sent = this.unconfirmedSave.get()!.form!;
    if (isUnchangedSinceSent(form, sent)) return false;
    this.app.showMessage(ADDING_LATER_CHANGES, 'Warning');
    this.unconfirmedSave.set(undefined);
    // The stored form keeps the signature that was sent with it.
    const { signing } = this;
    if (signing.pending) signing.pending = { ...signing.pending, stays: 1 };
    // The old draft is only deleted when the later changes are in the stored form.
    const { draft } = this.draftWriter;
    this.draftWriter.use(undefined);
    this.props = { ...this.props, mod: 'Modify', isDataCopy: false, data: record };
    await this.load(storedRecord => ({
      ...this.describeForDraft(),
      waiting: [],
      form: createDraftOfLaterChanges(form, formValuesOf(storedRecord as EditedServiceForm), {
        ...sent,
        at: 0,
      }),
    }));
    if (!this.form) draft?.release();
    else {
      await draft?.delete();
      await sendAndFinish(this, this.form);
    }
    return true;
  }
}
