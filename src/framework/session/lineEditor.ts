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
  /** The record that the line belongs to. */
  record: OpenRecord;
  edit: ItemEdit;
  pages: Page[];
  /** The item is only shown: nothing is sent. */
  isReadOnly: boolean;
  /** Returns which fields are hidden, locked or required, and what can be chosen in them. */
  fieldStates: (item: Row) => FieldStates;
  components?: FormBase['components'];
  /** Returns the item as its fields show it, where that differs from the server's values. */
  formatItem?: (item: Row) => Row;
  /** Returns further changes to be sent right after one. The item has the server's answer to that one by then. */
  followUpChanges?: (field: string, value: unknown) => [field: string, value: unknown][];
  /** Runs before a change is sent, such as to show a warning. It can't stop the change. */
  beforeChange?: (field: string, value: unknown, item: Row) => Promise<void>;
  /** Returns why the item can't be saved as it is. Undefined if it can. */
  findProblem?: (item: Row) => string | undefined;
  /** Called after the user has saved the item. */
  onSaved?: () => void;
}

const PRODUCT_FIELDS = ['_key_kalemturu', '_key_scf_stokkart'];
const SERIALS = 'serikeys';
const UNANSWERED = 'Sunucudan yanıt alınamadı, tekrar deneyin.';

/** Returns a reference's key, or the keys of a list of references. */
const keysOf = (value: unknown) => (Array.isArray(value) ? value.map(keyOf) : keyOf(value));

/**
 * The screen of one line or footer item, without its drawing. A change is sent when the user leaves the field, and the
 * fields show the server's answer. "Kaydet" keeps all changes, leaving undoes them.
 */
export class LineEditor {
  readonly form: FormModel;
  readonly saving = new Observable(false);
  /** Why the last change or save failed. Empty if it didn't. */
  readonly problem = new Observable('');
  readonly page = new Observable<string | undefined>(undefined);
  readonly edit: ItemEdit;
  readonly isNew: boolean;
  private readonly serverFields: ServerFields;
  private isAsking = false;
  /** Something was sent that leaving would have to undo. */
  private hasSentChanges = false;

  /**
   * Creates the form of a line or footer item with its present values, empty for a new item. Sends nothing yet: call
   * `openForEditing` once the screen is there. From then on each changed value is sent when the user leaves its field.
   * `componentId`: the screen that saving or leaving closes.
   */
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
      // Without waiting for scanned codes: a line's change affects no other line.
      (at, work) => record.changeQueue.enqueue(at, work),
    );
    const formBase: FormBase = {
      code: 'Kalem',
      fieldStates: form => {
        const states = options.fieldStates(this.serverFields.withPendingChoices(edit.item ?? {}, form));
        if (!this.isProductChangePending(form)) return states;
        // Until the server knows the new product, units and serials would be those of the old one.
        const withoutChoices = UNITS.map(name => [name, { ...states[name], choices: [] }]);
        return { ...states, ...Object.fromEntries(withoutChoices), [SERIALS]: { locked: true } };
      },
      rules: [
        ...this.serverFields.rules,
        {
          on: names,
          run: (_form, _io, { field, value }) =>
            this.serverFields.sendChange(field, async () => {
              const isNumber = this.form.widgetTypeOf(field) === 'numeric';
              // The server accepts no empty number: the field shows the old one again.
              if (isNumber && (value === null || value === '' || value === undefined)) return;
              this.hasSentChanges = true;
              await beforeChange?.(field, value, edit.item ?? {});
              const key = field.startsWith('_key') ? keyOrZero(keysOf(value)) : (keysOf(value) ?? '');
              let outcome = await callWithRetry(context, () => edit.change(field, key));
              const followUps = outcome.state === 'done' && options.followUpChanges?.(field, value);
              for (const followUp of followUps || [])
                if (outcome.state === 'done')
                  outcome = await callWithRetry(context, () => edit.change(...followUp));
              this.showOutcome(outcome);
            }),
        },
      ],
      saveChecks: ['requiredFields', () => options.findProblem?.(edit.item ?? {})],
      components,
    };
    this.form = new FormModel(
      formBase,
      {
        mode: isReadOnly ? 'View' : 'Modify',
        record: this.valuesOf(names),
        surroundingRecord: record.session.document,
        pages,
      },
      appServices.userSettings(),
      model => servicesForForm(appServices, model),
    );
  }

  /**
   * Returns whether the user has chosen another product than the server knows of, or its code is still being looked up.
   */
  private isProductChangePending = ({ values }: Form): boolean =>
    PRODUCT_FIELDS.some(
      name =>
        !!this.form?.pendingLookup(name) ||
        (name in values && !sameKey(keyOf(values[name]), keyOf(this.edit.item?.[name]))),
    );

  /**
   * Returns the values that these fields of the item show, from the local copy; null where it has none, and for a new
   * item everywhere. What is typed and not yet confirmed by the server isn't in them.
   */
  private valuesOf(names: string[]): Values {
    const { edit, formatItem } = this.options;
    const item = edit.item ?? {};
    const row = formatItem?.(item) ?? item;
    return Object.fromEntries(names.map(name => [name, row[name] ?? null]));
  }

  /**
   * Opens the item for editing on the server, where a new item is created by that. Does nothing if it is read-only.
   * Tells the user of a failure and leaves the screen open. If only the answer is missing, an existing item can be
   * changed all the same: the first change opens it again.
   */
  async openForEditing(): Promise<void> {
    if (this.form.isReadOnly.get()) return;
    const isNew = !this.edit.item;
    this.hasSentChanges ||= isNew;
    const outcome = await this.edit.openOnServer();
    showRefusal(this.options.record.context.app, outcome);
    if (isNew && outcome.state === 'done') this.serverFields.refresh();
    else if (isNew || outcome.state === 'refused') this.problem.set(UNANSWERED);
  }

  /**
   * Shows the user why a change of the item was refused, or that there was no answer. After a success takes an earlier
   * message of that kind away, except during a save. Closes nothing.
   */
  private showOutcome(outcome: CallOutcome<any>): void {
    showRefusal(this.options.record.context.app, outcome);
    if (outcome.state === 'unknown') this.problem.set(UNANSWERED);
    // While saving, an earlier failure must still stop the save.
    else if (outcome.state === 'done' && !this.saving.get()) this.problem.set('');
  }

  /** Shows the server's values after a change that wasn't made in a field. */
  refresh(): void {
    this.form.markAsChanged();
    this.serverFields.refresh();
  }

  /**
   * Changes a serial, lot or variant of the line on the server, or deletes it if `detail` has no value, without asking
   * for confirmation. Then shows the line's new state, or why it failed. Without an answer tries once more by itself,
   * then asks the user each time. He can still undo it by leaving the line without saving.
   */
  async changeDetail(detail: DetailChange): Promise<void> {
    const { edit, record } = this.options;
    const { context, session, changeQueue } = record;
    this.hasSentChanges = true;
    const send = () => callWithRetry(context, () => edit.changeDetail(detail), session.wasCarriedOut);
    await changeQueue.enqueue(nextTimestamp(), async () => this.showOutcome(await send()));
    this.refresh();
  }

  /**
   * Waits for changes that are still being sent, checks the item, keeps its changes in the open record, which isn't
   * saved by that, and closes the item's screen. The screen stays open, with a message, if a change or check has failed
   * or the server doesn't answer. Does nothing if the item is read-only or already being saved.
   */
  async saveAndClose(): Promise<void> {
    const { form, options } = this;
    if (this.saving.get() || form.isReadOnly.get()) return;
    await runSave(appServices, this, async () => {
      // The checks need the quantities that were just entered.
      await options.record.changeQueue.waitForOlder(nextTimestamp());
      // Fields whose change got no answer show the old value again: the user has to look at them first.
      if (this.problem.get()) return;
      const blocker = await findSaveBlocker(form, form.def, servicesForForm(appServices, form));
      if (blocker) return showSaveBlocker(appServices, this, blocker);
      const outcome = await callInLiveSession(options.record.context, options.edit.commit);
      if (outcome.state === 'done') options.onSaved?.();
      this.closeIfDone(outcome);
    });
  }

  /**
   * Closes the item's screen if the outcome is "done", and brings the header values of the record up to date. After a
   * refusal or without an answer the screen stays open, with a message.
   */
  private closeIfDone(outcome: CallOutcome<any>): void {
    showRefusal(this.options.record.context.app, outcome);
    if (outcome.state === 'done') {
      this.options.record.refreshHeader();
      navigation.pop(this.componentId);
    } else this.problem.set(UNANSWERED);
  }

  /** Whether leaving now would lose something that the user has done. */
  get hasUnsavedChanges(): boolean {
    return this.hasSentChanges || this.form.hasUnsavedChanges;
  }

  /**
   * Takes all changes of the item back on the server and closes its screen. If the user has changed something, asks
   * first, and stays open unless he agrees. Also stays open, with a message, if the server refuses or doesn't answer.
   * Does nothing during a save.
   */
  async leave(): Promise<void> {
    const { options, form } = this;
    if (this.isAsking || this.saving.get()) return;
    if (form.isReadOnly.get()) return navigation.pop(this.componentId);
    if (!this.hasUnsavedChanges) {
      // No need to wait for the answer: later calls wait their turn.
      void options.edit.undo();
      return navigation.pop(this.componentId);
    }
    this.isAsking = true;
    if (await confirmLeave(options.record.context.app, form, false))
      this.closeIfDone(await options.edit.undo());
    this.isAsking = false;
  }
}
