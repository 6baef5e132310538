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
   * Creates the line's form, runs its opening rules and restores its draft, if there is one.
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
   * Takes over what the form above changes in the line while it is open, such as another day's rate; what the user has
   * set stays. Returns a function that stops that.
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
   * Closes the line form and hands `answer` to whoever has opened it, who puts it into the form above. Without an
   * `answer` nothing changes there.
   */
  private close(answer?: LineAnswer): void {
    this.stopWatching();
    this.form.parentForm!.openLine = undefined;
    this.closeWith(answer);
    this.saveParentDraft();
  }

  /** Returns the services for the line form's rules and checks. */
  private servicesFor = (form: FormModel) => servicesForForm(this.app, form);

  /**
   * Runs the checks, then hands the line to the form above and closes. Shows what is wrong and stays open if a check
   * fails. Sends nothing to the server. Does nothing in view mode.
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
   * Closes the line form without accepting the line. Asks the user first if he has changed something, and stays if he
   * doesn't agree. Does nothing during a save.
   */
  async leave(): Promise<void> {
    if (this.isAsking || this.saving.get()) return;
    this.isAsking = true;
    const leaves = await confirmLeave(this.app, this.form);
    this.isAsking = false;
    if (leaves) this.close();
  }
}
