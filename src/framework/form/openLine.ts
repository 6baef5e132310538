import { Observable } from '@/core/observable';
import type { AppServices } from '@/framework/io';
import { lineResult } from './body';
import {
  confirmLeave,
  findSaveBlocker,
  type LineAnswer,
  type LineOpening,
  runSave,
  servicesForForm,
  showSaveBlocker,
} from './formSteps';
import { bringBack, goOn } from './kept';
import { FormModel } from './model';
import type { LineFormDefinition, Values } from './types';
import { Waits } from './waits';

/** One line of another form's tab. It works on a copy: the form above changes when the line is accepted. */
export class OpenLine {
  readonly form: FormModel;
  readonly saving = new Observable(false);
  readonly problem = new Observable('');
  readonly page = new Observable<string | undefined>(undefined);
  readonly waits = new Waits();
  private readonly app: AppServices;
  private asking = false;
  private unwatch = () => {};

  constructor(
    private readonly def: LineFormDefinition,
    private readonly opening: LineOpening,
    app: AppServices,
    private readonly answer: (answer?: LineAnswer) => void,
  ) {
    this.app = this.waits.on(app);
    const { up, tag, line, mod, left } = opening;
    const page = up.linePage(tag);
    const lines = up.tabLines(tag).list;
    const at = lines.findIndex(one => one.id === line);
    this.form = new FormModel(
      def,
      {
        mode: mod,
        index: at < 0 ? lines.length : at,
        record: lines[at]?.values,
        inner: lines[at]?.inner,
        fresh: lines[at]?.state === 'new',
        first: up.next[tag],
        row: up.row,
        opener: up.screenParams,
        up,
        pages: page ? [{ ...page, pagetype: 'Normal', tagname: undefined }, ...(page.subpages ?? [])] : [],
      },
      app.userSettings(),
      form => this.ioOf(form),
    );
    this.form.wish.watch(() => this.form.wish.get()?.closeForm && this.close());
    void this.form.begin();
    if (left) void bringBack(this.form, left).then(() => goOn(this.app, this.form, left, this.page));
    if (mod === 'View') return;
    // Should the app be closed now, the line is there again with its form.
    up.editing = { tag, line, form: this.form };
    for (const cell of [this.form.editCount, this.form.revision]) cell.watch(this.tell);
    this.unwatch =
      mod === 'New' ? up.revision.watch(() => this.form.beginAnew(up.next[tag])) : this.followLine();
  }

  /** An answer to the form above, such as another day's rate, may change the line while it is open. */
  private followLine(): () => void {
    const { up, tag, line } = this.opening;
    const { cell } = up.tabLines(tag);
    const read = () => cell.get().find(one => one.id === line)?.values;
    let before = read();
    return cell.watch(() => {
      const now = read();
      if (before && now && now !== before) this.form.follow(before, now);
      before = now;
    });
  }

  private tell = (): void => {
    const { editCount } = this.form.parentForm!;
    editCount.set(editCount.get() + 1);
  };

  private close(answer?: LineAnswer): void {
    this.unwatch();
    this.form.parentForm!.editing = undefined;
    this.answer(answer);
    this.tell();
  }

  private ioOf = (form: FormModel) => servicesForForm(this.app, form);

  async saveAndClose(): Promise<void> {
    const { form, def, app } = this;
    if (this.saving.get() || form.viewOnly.get()) return;
    await runSave(app, this, async () => {
      const stop = await findSaveBlocker(form, def, this.ioOf(form));
      if (!stop) return this.close({ ...lineResult(form), next: this.remembered() });
      showSaveBlocker(app, this, stop);
    });
  }

  private remembered = (): Values | undefined =>
    this.def.keptForNextLine &&
    Object.fromEntries(this.def.keptForNextLine.map(name => [name, this.form.values[name]]));

  get hasUnsavedChanges(): boolean {
    return this.form.hasUnsavedChanges;
  }

  async leave(): Promise<void> {
    if (this.asking || this.saving.get()) return;
    this.asking = true;
    const leaves = await confirmLeave(this.app, this.form, false);
    this.asking = false;
    if (leaves) this.close();
  }
}
