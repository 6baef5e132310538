import { Cell } from '@/core/cell';
import type { Io } from '@/framework/io';
import { lineResult } from './body';
import {
  duringSave,
  firstStop,
  ioOf,
  type LineAnswer,
  type LineOpening,
  mayLeave,
  showStop,
} from './formSteps';
import { bringBack, goOn } from './kept';
import { FormModel } from './model';
import type { LineDef, Values } from './types';
import { Waits } from './waits';

/** One line of another form's tab. It works on a copy: the form above changes when the line is accepted. */
export class OpenLine {
  readonly form: FormModel;
  readonly saving = new Cell(false);
  readonly problem = new Cell('');
  readonly page = new Cell<string | undefined>(undefined);
  readonly waits = new Waits();
  private readonly io: Io;
  private asking = false;
  private unwatch = () => {};

  constructor(
    private readonly def: LineDef,
    private readonly opening: LineOpening,
    io: Io,
    private readonly answer: (answer?: LineAnswer) => void,
  ) {
    this.io = this.waits.on(io);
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
        opener: up.opener,
        up,
        pages: page ? [{ ...page, pagetype: 'Normal', tagname: undefined }, ...(page.subpages ?? [])] : [],
      },
      io.session(),
      form => this.ioOf(form),
    );
    this.form.wish.watch(() => this.form.wish.get()?.close && this.close());
    void this.form.begin();
    if (left) void bringBack(this.form, left).then(() => goOn(this.io, this.form, left, this.page));
    if (mod === 'View') return;
    // Should the app be closed now, the line is there again with its form.
    up.editing = { tag, line, form: this.form };
    for (const cell of [this.form.edited, this.form.revision]) cell.watch(this.tell);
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
    const { edited } = this.form.up!;
    edited.set(edited.get() + 1);
  };

  private close(answer?: LineAnswer): void {
    this.unwatch();
    this.form.up!.editing = undefined;
    this.answer(answer);
    this.tell();
  }

  private ioOf = (form: FormModel) => ioOf(this.io, form);

  async accept(): Promise<void> {
    const { form, def, io } = this;
    if (this.saving.get() || form.viewOnly.get()) return;
    await duringSave(io, this, async () => {
      const stop = await firstStop(form, def, this.ioOf(form));
      if (!stop) return this.close({ ...lineResult(form), next: this.remembered() });
      showStop(io, this, stop);
    });
  }

  private remembered = (): Values | undefined =>
    this.def.remember && Object.fromEntries(this.def.remember.map(name => [name, this.form.v[name]]));

  get isTouched(): boolean {
    return this.form.isTouched;
  }

  async leave(): Promise<void> {
    if (this.asking || this.saving.get()) return;
    this.asking = true;
    const leaves = await mayLeave(this.io, this.form, false);
    this.asking = false;
    if (leaves) this.close();
  }
}
