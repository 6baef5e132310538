import { keyOf, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { Observable } from '@/core/observable';
import { nextTimestamp } from '@/core/timestamp';
import type { CallOutcome } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { FormModel } from '@/framework/form/formModel';
import {
  confirmLeave,
  findSaveBlocker,
  runSave,
  servicesForForm,
  showSaveBlocker,
} from '@/framework/form/formSteps';
import { type Page, valueName } from '@/framework/form/template';
import type { FieldStates, Form, FormBase, Values } from '@/framework/form/types';
import { UNITS } from './dependentFields';
import { callInLiveSession, callWithRetry, keyOrZero, type OpenRecord, showRefusal } from './editContext';
import type { Row } from './editingSession';
import type { DetailChange } from './editLog';
import type { ItemEdit } from './itemEdit';
import { ServerFields } from './serverFields';

interface LineEditorOptions {
  record: OpenRecord;
  edit: ItemEdit;
  pages: Page[];
  /** Only to be looked at: nothing is sent. */
  isReadOnly: boolean;
  fieldStates: (item: Row) => FieldStates;
  components?: FormBase['components'];
  /** How a field of the item is shown and sent, where it isn't as it stands. */
  formatItem?: (item: Row) => Row;
  /** Another field that is sent right after a change of this one. */
  followUpChange?: (field: string, value: unknown) => [field: string, value: unknown] | undefined;
  /** Before a change goes out; the text informs, the change is sent all the same. */
  beforeChange?: (field: string, value: unknown, item: Row) => Promise<void>;
  /** Why the item can't stay as it is now. */
  findProblem?: (item: Row) => string | undefined;
  /** The user has kept it as it stands. */
  onSaved?: () => void;
}

const PRODUCT_FIELDS = ['_key_kalemturu', '_key_scf_stokkart'];
const SERIALS = 'serikeys';
const UNANSWERED = 'Sunucudan yanıt alınamadı, tekrar deneyin.';

const keysOf = (value: unknown) => (Array.isArray(value) ? value.map(keyOf) : keyOf(value));

/**
 * One line or footer item in its editor. Each change goes to the server when the field is left, and the server's
 * answer is what the fields show; "Kaydet" keeps all of them, leaving takes all of them back.
 */
export class LineEditor {
  readonly form: FormModel;
  readonly saving = new Observable(false);
  readonly problem = new Observable('');
  readonly page = new Observable<string | undefined>(undefined);
  readonly edit: ItemEdit;
  readonly isNew: boolean;
  private readonly serverFields: ServerFields;
  private isAsking = false;
  /** The server has more to take back than that the item was opened. */
  private hasSentChanges = false;

  constructor(
    private readonly componentId: string,
    private readonly options: LineEditorOptions,
  ) {
    this.edit = options.edit;
    this.isNew = !options.edit.item;
    const { record, edit, pages, isReadOnly, components, beforeChange } = options;
    const { context } = record;
    const names = pages
      .filter(page => !page.tagname)
      .flatMap(page => page.alanlar.map(field => valueName(field.fieldname)));
    this.serverFields = new ServerFields(
      () => this.form,
      () => this.valuesOf(names),
      // Codes that were read before it needn't be in: it counts for this line only.
      (at, work) => record.changeQueue.enqueue(at, work),
    );
    const sheet: FormBase = {
      code: 'Kalem',
      fieldStates: form => {
        const looks = options.fieldStates(this.serverFields.withPendingChoices(edit.item ?? {}, form));
        if (!this.isProductChangePending(form)) return looks;
        // Those of the goods before them would stand there, and count as chosen.
        const none = UNITS.map(name => [name, { ...looks[name], choices: [] }]);
        return { ...looks, ...Object.fromEntries(none), [SERIALS]: { locked: true } };
      },
      rules: [
        ...this.serverFields.rules,
        {
          on: names,
          run: (_form, _io, { field, value }) =>
            this.serverFields.sendChange(field, async () => {
              const isNumber = this.form.widgetTypeOf(field) === 'numeric';
              // The server takes no empty number: the old one comes back.
              if (isNumber && (value === null || value === '' || value === undefined)) return;
              this.hasSentChanges = true;
              await beforeChange?.(field, value, edit.item ?? {});
              const key = field.startsWith('_key') ? keyOrZero(keysOf(value)) : (keysOf(value) ?? '');
              const outcome = await callWithRetry(context, () => edit.change(field, key));
              const more = outcome.state === 'done' && options.followUpChange?.(field, value);
              if (more) await callWithRetry(context, () => edit.change(...more));
              this.showOutcome(outcome);
            }),
        },
      ],
      saveChecks: ['requiredFields', () => options.findProblem?.(edit.item ?? {})],
      components,
    };
    this.form = new FormModel(
      sheet,
      { mode: isReadOnly ? 'View' : 'Modify', record: this.valuesOf(names), pages },
      appServices.userSettings(),
      model => servicesForForm(appServices, model),
    );
  }

  /** The user has chosen other goods than the server knows of, or their code is being looked up. */
  private isProductChangePending = ({ values }: Form): boolean =>
    PRODUCT_FIELDS.some(
      name =>
        !!this.form?.pendingLookup(name) ||
        (name in values && !sameKey(keyOf(values[name]), keyOf(this.edit.item?.[name]))),
    );

  private valuesOf(names: string[]): Values {
    const { edit, formatItem } = this.options;
    const item = edit.item ?? {};
    const row = formatItem?.(item) ?? item;
    return Object.fromEntries(names.map(name => [name, row[name] ?? null]));
  }

  /** Puts the item into change on the server; what is only looked at is left alone. */
  async openForEditing(): Promise<void> {
    if (this.form.isReadOnly.get()) return;
    const isNew = !this.edit.item;
    this.hasSentChanges ||= isNew;
    const outcome = await this.edit.openOnServer();
    showRefusal(this.options.record.context.app, outcome);
    if (isNew && outcome.state === 'done') this.serverFields.refresh();
    // A line that got no answer is put into change by the first one that is made.
    else if (isNew || outcome.state === 'refused') this.problem.set(UNANSWERED);
  }

  /** What came of a change. */
  private showOutcome(outcome: CallOutcome<any>): void {
    showRefusal(this.options.record.context.app, outcome);
    if (outcome.state === 'unknown') this.problem.set(UNANSWERED);
    // What has failed since "Kaydet" was pressed stands in its way, also when the next change went through.
    else if (outcome.state === 'done' && !this.saving.get()) this.problem.set('');
  }

  /** After a change that didn't come through a field. */
  refresh(): void {
    this.form.markAsChanged();
    this.serverFields.refresh();
  }

  async changeDetail(detail: DetailChange): Promise<void> {
    const { edit, record } = this.options;
    const { context, session, changeQueue } = record;
    this.hasSentChanges = true;
    const send = () => callWithRetry(context, () => edit.changeDetail(detail), session.wasCarriedOut);
    await changeQueue.enqueue(nextTimestamp(), async () => this.showOutcome(await send()));
    this.refresh();
  }

  async saveAndClose(): Promise<void> {
    const { form, options } = this;
    if (this.saving.get() || form.isReadOnly.get()) return;
    await runSave(appServices, this, async () => {
      // Sizes and lots that were just counted are in the line once they are through: it is checked with them.
      await options.record.changeQueue.waitForOlder(nextTimestamp());
      // What wasn't answered shows its old value again: the user decides whether that is to be kept.
      if (this.problem.get()) return;
      const blocker = await findSaveBlocker(form, form.def, servicesForForm(appServices, form));
      if (blocker) return showSaveBlocker(appServices, this, blocker);
      const outcome = await callInLiveSession(options.record.context, options.edit.commit);
      if (outcome.state === 'done') options.onSaved?.();
      this.closeIfDone(outcome);
    });
  }

  private closeIfDone(outcome: CallOutcome<any>): void {
    showRefusal(this.options.record.context.app, outcome);
    if (outcome.state === 'done') {
      this.options.record.refreshHeader();
      navigation.pop(this.componentId);
    } else this.problem.set(UNANSWERED);
  }

  /** Leaving now would lose what the user has done. */
  get hasUnsavedChanges(): boolean {
    return this.hasSentChanges || this.form.hasUnsavedChanges;
  }

  async leave(): Promise<void> {
    const { options, form } = this;
    if (this.isAsking || this.saving.get()) return;
    if (form.isReadOnly.get()) return navigation.pop(this.componentId);
    if (!this.hasUnsavedChanges) {
      // What the user does next has its turn after this, so nobody need wait for the answer.
      void options.edit.undo();
      return navigation.pop(this.componentId);
    }
    this.isAsking = true;
    if (await confirmLeave(options.record.context.app, form, false))
      this.closeIfDone(await options.edit.undo());
    this.isAsking = false;
  }
}
