import { Observable } from '@/core/observable';
import type { AppServices } from '@/framework/appServices';
import { CancellableCalls } from './cancellableCalls';
import { finishRestoring, restoreFormDraft } from './formDraft';
import { FormModel } from './formModel';
import {
  confirmLeave,
  findSaveBlocker,
  type LineAnswer,
  type LineFormParams,
  runSave,
  servicesForForm,
  showSaveBlocker,
} from './formSteps';
import { createLineResult } from './requestBody';
import type { LineFormDefinition, Values } from './types';

/** One line that is open in its own form. The form above only changes when the line is accepted. */
export class OpenLine {
  readonly form: FormModel;
  readonly saving = new Observable(false);
  readonly problem = new Observable('');
  /** Name of the page that is shown. */
  readonly page = new Observable<string | undefined>(undefined);
  readonly cancellableCalls = new CancellableCalls();
  private readonly app: AppServices;
  private isAsking = false;
  private stopWatching = () => {};

  /**
   * Creates the form of one line, runs its opening rules and restores its draft, if there is one, without waiting.
   * Takes the line from the form above, not from the server; without a `lineId` it is a new one.
   * @param closeWith closes the screen. Gets the accepted line; undefined if the user has left without accepting, or a
   * rule has closed the form
   */
  constructor(
    private readonly def: LineFormDefinition,
    private readonly params: LineFormParams,
    app: AppServices,
    private readonly closeWith: (answer?: LineAnswer) => void,
  ) {
    this.app = this.cancellableCalls.wrapServices(app);
    const { parentForm, linesField, lineId, mod, draft } = params;
    const page = parentForm.linePage(linesField);
    const lines = parentForm.lineList(linesField).list;
    const at = lines.findIndex(one => one.id === lineId);
    this.form = new FormModel(
      def,
      {
        mode: mod,
        lineIndex: at < 0 ? lines.length : at,
        record: lines[at]?.values,
        innerLines: lines[at]?.inner,
        isUnsavedLine: lines[at]?.state === 'new',
        carriedValues: parentForm.newLineValues[linesField],
        row: parentForm.row,
        screenParams: parentForm.screenParams,
        parentForm,
        pages: page ? [{ ...page, pagetype: 'Normal', tagname: undefined }, ...(page.subpages ?? [])] : [],
      },
      app.userSettings(),
      form => this.servicesFor(form),
    );
    this.form.closeOrLoadRequest.watch(() => this.form.closeOrLoadRequest.get()?.closeForm && this.close());
    void this.form.runOpeningRules();
    if (draft)
      void restoreFormDraft(this.form, draft).then(() =>
        finishRestoring(this.app, this.form, draft, this.page),
      );
    if (mod === 'View') return;
    // The draft of the form above also stores the open line.
    parentForm.openLine = { linesField, lineId, form: this.form };
    for (const cell of [this.form.editCount, this.form.revision]) cell.watch(this.saveParentDraft);
    this.stopWatching =
      mod === 'New'
        ? parentForm.revision.watch(() => this.form.resetInitialValues(parentForm.newLineValues[linesField]))
        : this.followParentLine();
  }

  /**
   * From now on takes over what the form above changes in this line, such as another day's rate, without a question;
   * what the user has set here stays. Returns a function that ends that.
   */
  private followParentLine(): () => void {
    const { parentForm, linesField, lineId } = this.params;
    const { observableLines } = parentForm.lineList(linesField);
    const lineValues = () => observableLines.get().find(one => one.id === lineId)?.values;
    let before = lineValues();
    return observableLines.watch(() => {
      const now = lineValues();
      if (before && now && now !== before) this.form.takeOverChanges(before, now);
      before = now;
    });
  }

  /** Tells the form above that something was typed here, so that its draft is stored. */
  private saveParentDraft = (): void => {
    const { editCount } = this.form.parentForm!;
    editCount.set(editCount.get() + 1);
  };

  /**
   * Closes the line form, without a question. `answer`, the accepted line, goes to whoever has opened the form, who
   * puts it into the form above.
   */
  private close(answer?: LineAnswer): void {
    this.stopWatching();
    this.form.parentForm!.openLine = undefined;
    this.closeWith(answer);
    this.saveParentDraft();
  }

  private servicesFor = (form: FormModel) => servicesForForm(this.app, form);

  /**
   * Runs the checks, hands the line to the form above and closes this one. The server gets the line only when the form
   * above is saved. If a check fails, shows what is wrong and stays open. Asks for no confirmation. Does nothing in
   * view mode or during another save.
   */
  async saveAndClose(): Promise<void> {
    const { form, def, app } = this;
    if (this.saving.get() || form.isReadOnly.get()) return;
    await runSave(app, this, async () => {
      const stop = await findSaveBlocker(form, def, this.servicesFor(form));
      if (!stop) return this.close({ ...createLineResult(form), next: this.valuesForNextLine() });
      showSaveBlocker(app, this, stop);
    });
  }

  /** Returns the values that the next new line takes over; undefined if the definition names none. */
  private valuesForNextLine = (): Values | undefined =>
    this.def.keptForNextLine &&
    Object.fromEntries(this.def.keptForNextLine.map(name => [name, this.form.values[name]]));

  get hasUnsavedChanges(): boolean {
    return this.form.hasUnsavedChanges;
  }

  /**
   * Closes the line form without accepting the line. If the user has changed something, asks him first, and stays if he
   * doesn't agree. Does nothing while the line is being accepted.
   */
  async leave(): Promise<void> {
    if (this.isAsking || this.saving.get()) return;
    this.isAsking = true;
    const leaves = await confirmLeave(this.app, this.form);
    this.isAsking = false;
    if (leaves) this.close();
  }
}
