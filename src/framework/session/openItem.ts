import { Cell } from '@/core/cell';
import { keyOf, sameKey } from '@/core/keys';
import { moment } from '@/core/moment';
import { navigation } from '@/core/navigation';
import type { Outcome } from '@/core/webservice';
import { outside } from '@/framework/io';
import { duringSave, firstStop, ioOf, mayLeave, showStop } from '../form/formSteps';
import { FormModel } from '../form/model';
import { type Page, valueName } from '../form/template';
import type { Form, Looks, Sheet, Values } from '../form/types';
import type { Row } from './editingSession';
import type { ItemEdit } from './itemEdit';
import type { Detail } from './journal';
import { LiveFields } from './liveFields';
import { UNITS } from './meaning';
import { insist, keyOrZero, type OpenRecord, sayRefusal, steady } from './road';

interface ItemWorld {
  document: OpenRecord;
  edit: ItemEdit;
  pages: Page[];
  /** Only to be looked at: nothing is sent. */
  locked: boolean;
  look: (item: Row) => Looks;
  parts?: Sheet['parts'];
  /** How a field of the item is shown and sent, where it isn't as it stands. */
  shown?: (item: Row) => Row;
  /** Another field that is sent right after a change of this one. */
  also?: (field: string, value: unknown) => [field: string, value: unknown] | undefined;
  /** Before a change goes out; the text informs, the change is sent all the same. */
  beforeChange?: (field: string, value: unknown, item: Row) => Promise<void>;
  /** Why the item can't stay as it is now. */
  refusalOf?: (item: Row) => string | undefined;
  /** The user has kept it as it stands. */
  onKept?: () => void;
}

const GOODS = ['_key_kalemturu', '_key_scf_stokkart'];
const SERIALS = 'serikeys';
const UNANSWERED = 'Sunucudan yanıt alınamadı, tekrar deneyin.';

const keysOf = (value: unknown) => (Array.isArray(value) ? value.map(keyOf) : keyOf(value));

/**
 * One line or footer item in its editor. Each change goes to the server when the field is left, and the server's
 * answer is what the fields show; "Kaydet" keeps all of them, leaving takes all of them back.
 */
export class OpenItem {
  readonly form: FormModel;
  readonly saving = new Cell(false);
  readonly problem = new Cell('');
  readonly page = new Cell<string | undefined>(undefined);
  readonly edit: ItemEdit;
  readonly isNew: boolean;
  private readonly live: LiveFields;
  private asking = false;
  /** The server has more to take back than that the item was opened. */
  private isChanged = false;

  constructor(
    private readonly componentId: string,
    private readonly of: ItemWorld,
  ) {
    this.edit = of.edit;
    this.isNew = !of.edit.item;
    const { document, edit, pages, locked, parts, beforeChange } = of;
    const { road } = document;
    const names = pages
      .filter(page => !page.tagname)
      .flatMap(page => page.alanlar.map(field => valueName(field.fieldname)));
    this.live = new LiveFields(
      () => this.form,
      () => this.values(names),
      // Codes that were read before it needn't be in: it counts for this line only.
      (at, work) => document.order.change(at, work),
    );
    const sheet: Sheet = {
      code: 'Kalem',
      look: f => {
        const looks = of.look(this.live.looked(edit.item ?? {}, f));
        if (!this.hasOtherGoods(f)) return looks;
        // Those of the goods before them would stand there, and count as chosen.
        const none = UNITS.map(name => [name, { ...looks[name], choices: [] }]);
        return { ...looks, ...Object.fromEntries(none), [SERIALS]: { lock: true } };
      },
      rules: [
        ...this.live.rules,
        {
          on: names,
          run: (_form, _io, { field, value }) =>
            this.live.send(field, async () => {
              const isNumber = this.form.widget(field) === 'numeric';
              // The server takes no empty number: the old one comes back.
              if (isNumber && (value === null || value === '' || value === undefined)) return;
              this.isChanged = true;
              await beforeChange?.(field, value, edit.item ?? {});
              const key = field.startsWith('_key') ? keyOrZero(keysOf(value)) : (keysOf(value) ?? '');
              const outcome = await insist(road, () => edit.change(field, key));
              const more = outcome.state === 'done' && of.also?.(field, value);
              if (more) await insist(road, () => edit.change(...more));
              this.tellOutcome(outcome);
            }),
        },
      ],
      checks: ['must', () => of.refusalOf?.(edit.item ?? {})],
      parts,
    };
    this.form = new FormModel(
      sheet,
      { mode: locked ? 'View' : 'Modify', record: this.values(names), pages },
      outside.session(),
      model => ioOf(outside, model),
    );
  }

  /** The user has chosen other goods than the server knows of, or their code is being looked up. */
  private hasOtherGoods = ({ v }: Form): boolean =>
    GOODS.some(
      name =>
        !!this.form?.soughtIn(name) || (name in v && !sameKey(keyOf(v[name]), keyOf(this.edit.item?.[name]))),
    );

  private values(names: string[]): Values {
    const { edit, shown } = this.of;
    const item = edit.item ?? {};
    const row = shown?.(item) ?? item;
    return Object.fromEntries(names.map(name => [name, row[name] ?? null]));
  }

  /** Puts the item into change on the server; what is only looked at is left alone. */
  async begin(): Promise<void> {
    if (this.form.viewOnly.get()) return;
    const isNew = !this.edit.item;
    this.isChanged ||= isNew;
    const outcome = await this.edit.begin();
    sayRefusal(this.of.document.road.io, outcome);
    if (isNew && outcome.state === 'done') this.live.show();
    // A line that got no answer is put into change by the first one that is made.
    else if (isNew || outcome.state === 'refused') this.problem.set(UNANSWERED);
  }

  /** What came of a change. */
  private tellOutcome(outcome: Outcome<any>): void {
    sayRefusal(this.of.document.road.io, outcome);
    if (outcome.state === 'unknown') this.problem.set(UNANSWERED);
    // What has failed since "Kaydet" was pressed stands in its way, also when the next change went through.
    else if (outcome.state === 'done' && !this.saving.get()) this.problem.set('');
  }

  /** After a change that didn't come through a field. */
  show(): void {
    this.form.touch();
    this.live.show();
  }

  async changeDetail(detail: Detail): Promise<void> {
    const { edit, document } = this.of;
    const { road, session, order } = document;
    this.isChanged = true;
    const change = () => insist(road, () => edit.detail(detail), session.wasDone);
    await order.change(moment(), async () => this.tellOutcome(await change()));
    this.show();
  }

  async accept(): Promise<void> {
    const { form, of } = this;
    if (this.saving.get() || form.viewOnly.get()) return;
    await duringSave(outside, this, async () => {
      // Sizes and lots that were just counted are in the line once they are through: it is checked with them.
      await of.document.order.before(moment());
      // What wasn't answered shows its old value again: the user decides whether that is to be kept.
      if (this.problem.get()) return;
      const stop = await firstStop(form, form.def, ioOf(outside, form));
      if (stop) return showStop(outside, this, stop);
      const outcome = await steady(of.document.road, of.edit.keep);
      if (outcome.state === 'done') of.onKept?.();
      this.end(outcome);
    });
  }

  private end(outcome: Outcome<any>): void {
    sayRefusal(this.of.document.road.io, outcome);
    if (outcome.state === 'done') {
      this.of.document.showHeader();
      navigation.pop(this.componentId);
    } else this.problem.set(UNANSWERED);
  }

  /** Leaving now would lose what the user has done. */
  get isTouched(): boolean {
    return this.isChanged || this.form.isTouched;
  }

  async leave(): Promise<void> {
    const { of, form } = this;
    if (this.asking || this.saving.get()) return;
    if (form.viewOnly.get()) return navigation.pop(this.componentId);
    if (!this.isTouched) {
      // What the user does next has its turn after this, so nobody need wait for the answer.
      void of.edit.undo();
      return navigation.pop(this.componentId);
    }
    this.asking = true;
    if (await mayLeave(of.document.road.io, form, false)) this.end(await of.edit.undo());
    this.asking = false;
  }
}
