import { Cell } from '@/core/cell';
import { data } from '@/core/data';
import { toJson } from '@/core/json';
import { hasKey, type Key, keyOf, keyText, type Row } from '@/core/keys';
import { amount, Big, showNumber, total } from '@/core/numbers';
import { type Call, connectionIsBack, type Outcome, type WsReply, withoutCompany } from '@/core/webservice';
import { sendsAgain } from '@/platform/network';
import { same } from '../delivery/same';
import { alignLines, markOf, reserveIds } from './align';
import { ItemEdit, type PushVerb } from './itemEdit';
import {
  CODES,
  detailIn,
  itemName,
  type Journal,
  JournalWriter,
  type LineId,
  type Made,
  type Step,
  type Takes,
} from './journal';
import { cardName } from './lineCard';
import { meaningOf } from './meaning';
import type { SessionNames } from './sessionNames';

export type { LineId, Row };

/** What the server holds while somebody edits; `_key` names the editing session, not the stored record. */
type Doc = Row & { _key: Key };
/** One value that somebody else has changed as well. */
export interface Clashed {
  step: Step;
  mine: unknown;
  theirs: unknown;
}

/** What a repetition could not bring back. */
export interface Missing {
  steps: Step[];
  lines: string[];
  /** These it did bring back, over what somebody else had put there meanwhile. */
  clashes: Clashed[];
}

/** A line that is new, or has another quantity than before. */
export interface Touched {
  id: LineId;
  line: Row;
  /** As it was, if it was there. */
  old?: Row;
  added: Big;
}

/** More came into the record than was sent. */
export interface Surplus {
  rows: Row[];
  sent: Big;
  added: Big;
  lines: Touched[];
}

export interface SessionState {
  document?: Doc;
  /** One per line, for as long as the line lives: positions change, these don't. */
  ids: LineId[];
  /** The server holds the record no more: its login was renewed, or the session itself is gone, as after a save. */
  ended?: true;
  saved: boolean;
  /** Calls that still wait for their answer. */
  busy: number;
  /** Lines that give way to what is being entered in their place. */
  leaving?: readonly LineId[];
}

/** Goods that have no line of their own any more, as somebody else has put them in as well: whose line has them, and how many. */
type Joined = Map<LineId, { into: LineId; many: Big }>;

/** Code of a business refusal; any other failure says nothing about what the session holds now. */
const REFUSED = 202;
const TRIES = 3;

const CARDS = 'mlzm_hizmet_list';
/** How long a small change is waited for; with many lines longer, as far as any other call. */
const [SHORTEST_MS, LINE_MS, LONGEST_MS] = [30_000, 100, 90_000];
const gone = (text: string): Outcome<any> => ({
  state: 'refused',
  reply: { code: 0, msg: text } as WsReply<any>,
  reasons: [text],
});

/** Nothing was carried out, as with any call that meets a dropped login. */
const DROPPED: Outcome<any> = { state: 'refused', reply: { code: 401 }, reasons: [], dropped: true };

/** How much a call brings of its goods: of those in sizes or colours there is a quantity for each. */
const sentOf = ({ miktar, m_varyantlar: variants = [] }: Row): Big =>
  variants.length ? total(variants as Row[], 'miktar') : amount(miktar);

const growthOf = (touched: readonly Touched[]): Big =>
  touched.reduce<Big>((sum, { added }) => sum.plus(added), new Big(0));

/**
 * A record that the server holds while it is edited. All calls wait in one queue, since the server addresses
 * lines by position: an answer must be in the local copy before the next position is counted. A call without
 * an answer may still have been carried out, so the record is read again before anything else is sent.
 */
export class EditingSession {
  /** Whoever shows the record follows this. */
  readonly shown = new Cell<SessionState>({ ids: [], saved: false, busy: 0 });
  private queue: Promise<unknown> = Promise.resolve();
  private serial = data.sessionSerial;
  /**
   * Set when the local copy may differ from the server's: the last call got no answer, or one that doesn't show what
   * it did. The record is read again before the next call.
   */
  private doubt?: { step?: Step; document?: Doc; outcome?: Outcome };
  /** Calls that got no answer, and single codes, that the server has carried out, as the record shows. */
  private readonly carriedOut = new WeakSet<object>();
  /** What is on its way into the record, as long as nobody knows whether it is in. Codes have a queue of their own. */
  private coming?: Step;
  /** Counts the openings: what was sent to an earlier one is gone with it. */
  generation = 0;
  private writer: JournalWriter;
  /** The record before anything was done to it. */
  opened?: Doc;
  private noted = 0;
  /** Differs as soon as something was done to the record, also if nobody had heard of it, or it was built up again. */
  get version(): string {
    return `${this.generation}.${this.noted}`;
  }
  /** Whether the header's totals are those of the lines as we know them: many answers bring only the lines. */
  hasTotals = false;
  /** The same of the lines as the server has them: some answers don't come. */
  get isSummed(): boolean {
    return this.hasTotals && !this.doubt;
  }
  /** Hears when the server took in twice what was sent. */
  onSurplus?: (surplus: Surplus) => void;
  /**
   * Hears the names of lines that the server has deleted by mistake, because the network has sent a deletion twice.
   */
  onLoss?: (names: string[]) => void;

  constructor(
    readonly names: SessionNames,
    private readonly call: Call,
  ) {
    this.writer = new JournalWriter(names);
  }

  get state(): SessionState {
    return this.shown.get();
  }
  private set(change: Partial<SessionState>) {
    this.shown.change(change);
  }

  get journal(): Journal {
    return this.writer.journal;
  }
  /** For the device: whoever builds the record up again in a new session needs what was on its way as well. */
  get whole(): Journal {
    const { journal, coming } = this;
    return coming ? { ...journal, steps: [...journal.steps, coming] } : journal;
  }
  get document(): Doc | undefined {
    return this.state.document;
  }
  get lines(): Row[] {
    return this.state.document?.[this.names.lines] || [];
  }
  /** Without those that give way to what is being entered in their place. */
  get staying(): Row[] {
    const { ids, leaving } = this.state;
    return leaving?.length ? this.lines.filter((_, at) => !leaving.includes(ids[at]!)) : this.lines;
  }
  get footers(): Row[] {
    return (this.names.footers && this.state.document?.[this.names.footers]) || [];
  }
  indexOf = (id: LineId): number => this.state.ids.indexOf(id);
  lineOf = (id: LineId): Row | undefined => this.lines[this.indexOf(id)];
  /** A line before anything was done to it. */
  openedLine = (id: LineId): Row | undefined =>
    this.opened?.[this.names.lines]?.[this.journal.lines.findIndex(([one]) => one === id)];

  /** The lines as they stand, to tell later what has come in. */
  linesById = (): Map<LineId, Row> => new Map(this.state.ids.map((id, at) => [id, this.lines[at]!]));

  /**
   * For calls that bring lines in. `before` is set to the record as it stands just before the call is sent. So
   * neither lines that came in while it waited for its turn, nor those of an earlier call whose answer got lost, are
   * taken for its own.
   */
  private bringIn = (before: Map<LineId, Row> | undefined, step: Step): Promise<Outcome<any>> =>
    this.inTurn(() => this.once(step, before));

  /** For calls that must not be carried out twice, and that nobody would think of making again. Waits for the earlier ones. */
  private async once(step: Step, before?: Map<LineId, Row>): Promise<Outcome<any>> {
    const coming = step.method === this.names.scan ? undefined : step;
    this.coming = coming;
    if (!(await this.ready())) return { state: 'unknown' };
    // Reading the record again strikes out whatever was on its way.
    this.coming = coming;
    before?.clear();
    for (const [id, line] of before ? this.linesById() : []) before!.set(id, line);
    const outcome = await this.send(step);
    if (outcome.state !== 'unknown') this.coming = undefined;
    if (outcome.state !== 'refused' || !sendsAgain || this.writer.isPlainScan(step)) return outcome;
    // Browsers can send a call twice: then the second is refused because the first has done it. The same barcode only
    // counts twice.
    this.doubt ??= { step, document: this.document, outcome };
    await this.ready();
    return this.wasDone(outcome) ? { state: 'done', reply: { code: 200 } } : outcome;
  }

  /** Whether a call that got no answer, or a code in it, was carried out. To be asked after the record was read again. */
  wasDone = (sent: object): boolean => this.carriedOut.has(sent);

  touchedSince(before: Map<LineId, Row>): Touched[] {
    return this.state.ids.flatMap((id, at) => {
      const line = this.lines[at]!;
      const old = before.get(id);
      // Saves computing with each of 500 lines when one has changed.
      if (old && old.miktar === line.miktar) return [];
      const added = amount(line.miktar).minus(amount(old?.miktar));
      return old && added.eq(0) ? [] : [{ id, line, old, added }];
    });
  }

  private grownSince = (before: Map<LineId, Row>): Big => growthOf(this.touchedSince(before));

  /** Runs a step when all earlier ones have their answers. A step must not call `inTurn` itself. */
  private inTurn<T>(step: () => Promise<T>): Promise<T> {
    this.set({ busy: this.state.busy + 1 });
    const done = this.queue.then(step).finally(() => this.set({ busy: this.state.busy - 1 }));
    this.queue = done.catch(() => undefined);
    return done;
  }

  private take(result: any, takes: Takes, index: number) {
    const { lines, footers } = this.names;
    const before = this.state.document;
    if (takes !== 'nothing') this.hasTotals = takes === 'document' && lines in (result ?? {});
    if (takes === 'deleted') {
      this.set({
        document: { ...before!, [lines]: this.lines.toSpliced(index, 1) },
        ids: this.state.ids.toSpliced(index, 1),
      });
      return;
    }
    if (takes === 'nothing' || !result) return;
    let next: Doc | undefined;
    if (takes === 'document') next = { ...before, ...result };
    else if (!before) return;
    else if (takes === 'lines') next = { ...before, [lines]: Array.isArray(result) ? result : result[lines] };
    else if (takes === 'lists') next = { ...before, ...pick(result, [lines, footers]) };
    else if (takes === 'footers') next = { ...before, ...pick(result, [footers]) };
    else if (takes === 'line') next = { ...before, [lines]: this.lines.with(index, result) };
    else next = { ...before, [footers!]: this.footers.with(index, result) };
    if (!next) return;
    const ids =
      takes === 'line' || next[lines] === before?.[lines]
        ? this.state.ids
        : alignLines(this.lines, this.state.ids, next[lines] ?? [], this.names.marks);
    this.set({ document: next, ids });
  }

  private madeOf = (id: LineId): Made => {
    const line = this.lineOf(id)!;
    return [id, markOf(line, this.names.marks), cardName(line)];
  };

  /** When a step is repeated, its lines get the ids that they had the first time. */
  private recognise(made: Made[], before: ReadonlyMap<LineId, Row>): void {
    const free = [...made];
    const ids = this.state.ids.map((id, at) => {
      if (before.has(id) || !free.length) return id;
      const mark = markOf(this.lines[at]!, this.names.marks);
      const same = free.findIndex(one => one[1] === mark);
      return same < 0 ? id : free.splice(same, 1)[0]![0];
    });
    this.set({ ids });
  }

  /** Where a step changes one value: what stands there now, and in which unit and currency. */
  private valueAt({ method, fields: { veri_key: name }, line }: Step): unknown[] | undefined {
    const { names } = this;
    const row = method === names.change ? this.document : method === names.lineChange && this.lineOf(line!);
    return row && row[name] !== undefined ? [keyOf(row[name]), ...meaningOf(row, name)] : undefined;
  }

  /** Puts a step that was carried out into the journal. */
  private note(step: Step, before: Map<LineId, Row>): void {
    this.noted++;
    if (step.made) this.recognise(step.made, before);
    const made = this.state.ids.filter(id => !before.has(id)).map(this.madeOf);
    const brings = [this.names.scan, this.names.addLines].includes(step.method);
    const brought = brings ? this.grownSince(before).toFixed() : undefined;
    this.writer.add({ ...step, made: made.length ? made : undefined, brought }, this.indexOf);
    if (brings) this.count(step, before);
  }

  /**
   * Finds out whether the server has done the work twice. If a connection ends before the first byte of an answer,
   * browsers send the call once more by themselves, and only the record shows it.
   */
  private count({ fields, line }: Step, before: Map<LineId, Row>): void {
    if (line !== undefined || Object.keys(fields.params ?? {}).length) return;
    const rows: Row[] = fields[CODES] ?? fields[CARDS];
    const sent = rows.reduce<Big>((sum, row) => sum.plus(sentOf(row)), new Big(0));
    const lines = this.touchedSince(before).filter(({ added }) => !added.eq(0));
    const added = growthOf(lines);
    if (sent.gt(0) && added.eq(sent.times(2))) this.onSurplus?.({ rows, sent, added, lines });
  }

  /** Sends one call now; only for steps that already have their turn. */
  private async send(step: Step, silent = step.quiet): Promise<Outcome<any>> {
    if (!(await this.ready())) return { state: 'unknown' };
    const { names } = this;
    const { method, line, takes } = step;
    const index = line === undefined ? Number(step.fields.alt_index ?? -1) : this.indexOf(line);
    if (line !== undefined && index < 0) return gone('Kalem silindi.');
    const key = this.state.document?._key;
    const fields: Row = { [names.key]: names.texts?.includes(method) ? keyText(key) : key, ...step.fields };
    if (line !== undefined) fields.kalem_index = index;
    if (step.detail) Object.assign(fields, detailIn(this.lines[index]!, step.detail));
    if (method === names.scan)
      Object.assign(fields, names.scanFields?.(), { [CODES]: names.codes?.(fields[CODES]) ?? fields[CODES] });
    const { document } = this.state;
    const before = this.linesById();
    const was = this.valueAt(step);
    const outcome = await this.request(method, fields, silent, this.patienceWith(step));
    const reply: Row = outcome.state === 'unknown' ? {} : outcome.reply;
    const isRefused = Number(reply.code) === REFUSED;
    // Of several codes some can be in although the others were refused.
    const isPartly = isRefused && takes === 'lines' && Array.isArray(reply.result);
    if (outcome.state === 'done' && takes === 'unseen') {
      this.doubt = { step, document, outcome };
      await this.ready();
    } else if (outcome.state === 'done' || isPartly) {
      this.take(reply.result, takes, index);
      const noted = was === undefined ? step : { ...step, was };
      this.note(noted, before);
      this.writer.followItem(noted, reply.result);
    } else if (!isRefused) this.doubt = { step, document, outcome };
    return outcome;
  }

  /**
   * How long a call is waited for. On a dead connection no answer ever comes, and all that was entered since waits
   * behind this call. So a small change is given up early, as the record tells whether it is in; calls that make the
   * server compute get the full time.
   */
  private patienceWith({ method, fields }: Step): number | undefined {
    const { change, line, lineChange, lineDetail, scan, footer, footerChange } = this.names;
    const small = [change, line, lineChange, lineDetail, scan, footer, footerChange];
    return small.includes(method) ? this.readingTime(fields[CODES]?.length) : undefined;
  }
  /** The more lines, the longer: every answer brings all of them. */
  private readingTime = (codes = 0): number =>
    Math.min(LONGEST_MS, SHORTEST_MS + LINE_MS * (this.lines.length + codes));

  private ask(method: string, fields: Row, silent = false, ms?: number): Promise<Outcome<any>> {
    const args = this.names.named.includes(method) ? fields : { ...withoutCompany, ...fields };
    return this.call(method, args, { silent, inSession: true, tells: true, ms });
  }

  private async request(method: string, fields: Row, silent = false, ms?: number): Promise<Outcome<any>> {
    const outcome = await this.ask(method, fields, silent, ms);
    if (this.serial === data.sessionSerial) return outcome;
    this.end();
    return { state: 'unknown' };
  }

  private end() {
    // A saved record needs no session any more.
    if (!this.state.saved) this.set({ ended: true });
  }

  /** Whether the local copy can be trusted to show what the server holds. */
  private async ready(): Promise<boolean> {
    if (this.state.document && this.serial !== data.sessionSerial) this.end();
    return !this.state.ended && (!this.doubt || (await this.reread()));
  }

  private async reread(): Promise<boolean> {
    const outcome = await this.request(
      this.names.open,
      { ...this.journal.opening, copy_mode: undefined, [this.names.openKey]: this.state.document?._key },
      true,
      this.readingTime(),
    );
    // A session that can't be read any more has ended, whatever ended it.
    if (outcome.state === 'refused') this.end();
    if (outcome.state !== 'done') return false;
    const { doubt } = this;
    const before = this.linesById();
    this.doubt = undefined;
    this.coming = undefined;
    this.take(outcome.reply.result, 'document', -1);
    if (doubt && (!doubt.step || doubt.step.takes === 'deleted')) {
      const lost = [...before].filter(([id]) => this.indexOf(id) < 0 && id !== doubt.step?.line);
      if (lost.length) this.onLoss?.(lost.map(([, line]) => cardName(line)));
    }
    if (doubt?.step && this.hasChanged(doubt.step, doubt.document)) {
      this.note(doubt.step, before);
      const codes: Row[] = doubt.step.fields[CODES] ?? [];
      // Of several some can have been refused.
      for (const sent of [doubt.outcome, ...(codes.length === 1 ? codes : [])])
        if (sent) this.carriedOut.add(sent);
    }
    return true;
  }

  /** Whether a call without an answer was carried out all the same. */
  private hasChanged({ method, fields }: Step, before: Row = {}): boolean {
    const { change, lines, footers = '', footerChange } = this.names;
    const name: string = fields.veri_key;
    // What the items of the footer come to follows from the lines, also from earlier ones, and says nothing.
    const seen = (doc: Row = {}) =>
      method === change
        ? doc[name]
        : method === footerChange
          ? doc[footers]?.[fields.alt_index]?.[name]
          : [doc[lines], doc[footers]?.length];
    return toJson(seen(before)) !== toJson(seen(this.document));
  }

  /** Starts a session: with the key "0" on a new record, else on the stored one. */
  open(fields: Row): Promise<Outcome<any>> {
    return this.inTurn(async () => {
      this.serial = data.sessionSerial;
      const outcome = await this.request(this.names.open, fields);
      // A new login during this very call took nothing from us: it only has to be made again.
      const renewed = this.serial !== data.sessionSerial;
      this.serial = data.sessionSerial;
      if (renewed) return this.first(await this.request(this.names.open, fields), fields);
      return this.first(outcome, fields);
    });
  }
  private first(outcome: Outcome<any>, fields: Row): Outcome<any> {
    if (outcome.state !== 'done' || !outcome.reply.result) return outcome;
    this.generation++;
    this.doubt = undefined;
    const document: Doc = { ...outcome.reply.result };
    this.hasTotals = true;
    const ids = alignLines([], [], document[this.names.lines] ?? [], this.names.marks);
    this.set({ document, ids, ended: undefined, saved: false });
    this.opened = document;
    this.writer.begin(fields, this.state.ids.map(this.madeOf));
    return outcome;
  }

  /**
   * Builds the record up again in a new session by repeating, call by call, what was done to it. What stands on the
   * screen stays until all of it is there. Undefined: it didn't get through, and can be tried again. A journal from the
   * device has no open editor any more: what was being changed is kept.
   */
  rebuild(journal: Journal = this.journal): Promise<Missing | 'refused' | undefined> {
    return this.inTurn(async () => {
      const fresh = new EditingSession(this.names, this.call);
      reserveIds([...journal.lines, ...journal.steps.flatMap(step => step.made ?? [])].map(([id]) => id));
      const opened = await fresh.open(journal.opening);
      if (opened.state === 'refused') return 'refused';
      if (opened.state !== 'done') return undefined;
      const missing = await fresh.repeat(journal, journal !== this.journal);
      if (missing) await this.follow(fresh);
      return missing;
    });
  }

  private async repeat(
    { opening, lines, steps }: Journal,
    keepsEdits: boolean,
  ): Promise<Missing | undefined> {
    const { names } = this;
    const isStored = hasKey(opening[names.openKey]) && !opening.copy_mode;
    const all = [...lines, ...steps.flatMap(step => step.made ?? [])];
    this.recognise(lines, new Map());
    this.journal.lines = this.state.ids.map(this.madeOf);
    const missed: Step[] = [];
    const clashes: Clashed[] = [];
    const seen = new Set(this.state.ids);
    const joined: Joined = new Map();
    let footersMoved = false;
    for (const step of steps) {
      const isFooter = step.method === names.footer || step.method === names.footerChange;
      let outcome: Outcome<any> = gone('');
      const theirs = this.valueAt(step);
      const before = this.linesById();
      if (!isFooter || !footersMoved) outcome = await this.again(this.onTop(step, joined));
      if (await this.wasTwice(step, before)) return undefined;
      const mine = this.valueAt(step);
      const isOther = 'was' in step && !step.quiet && !same(theirs, step.was) && !same(theirs, mine);
      if (isStored && isOther && outcome.state === 'done')
        clashes.push({ step, mine: mine?.[0], theirs: theirs?.[0] });
      if (outcome.state === 'refused' && this.writer.isPlainScan(step) && step.fields[CODES].length > 1)
        // One code can keep all others out.
        for (const row of step.fields[CODES]) {
          const single = { ...step, fields: { ...step.fields, [CODES]: [row] } };
          outcome = await this.again(single);
          if (outcome.state === 'unknown') break;
          if (outcome.state === 'refused') missed.push(single);
        }
      else if (outcome.state === 'refused') {
        missed.push(step);
        if (step.line !== undefined) seen.delete(step.line);
        // Without one item the others stand elsewhere.
        footersMoved ||= isFooter && step.method === names.footer;
      }
      if (outcome.state === 'unknown') return undefined;
      for (const id of this.state.ids) seen.add(id);
      if (!step.brought) continue;
      const touched = this.touchedSince(before);
      if (growthOf(touched).lt(step.brought)) continue;
      for (const [id, mark] of step.made ?? []) {
        seen.add(id);
        const into = touched.find(({ line }) => markOf(line, names.marks) === mark);
        if (into && this.indexOf(id) < 0) joined.set(id, { into: into.id, many: into.added });
      }
    }
    if (keepsEdits)
      for (const name of this.writer.openItems) {
        const verb = { islem_tipi: 'pop_n_forget_line' };
        const done = name.startsWith('+')
          ? this.again({
              method: names.footer!,
              fields: { ...verb, alt_index: Number(name) },
              takes: 'footers',
            })
          : this.again({ method: names.line, fields: verb, takes: 'nothing', line: Number(name) });
        if ((await done).state === 'unknown') return undefined;
      }
    const deleted = new Set(steps.map(step => step.takes === 'deleted' && step.line));
    const lost = all.filter(([id]) => !seen.has(id) && !deleted.has(id));
    // What was done to a line that was taken out again isn't missed: the network had doubled it, or a colleague took it out.
    const isGone = ({ line }: Step) => deleted.has(line) && !this.state.ids.includes(line!);
    return {
      steps: missed.filter(step => !isGone(step)),
      lines: lost.map(([, , name]) => name),
      clashes,
    };
  }

  /** What was typed for goods that are in somebody else's line by now comes on top of his, and only that is taken out again. */
  private onTop(step: Step, joined: Joined): Step {
    const { fields, was = [], takes } = step;
    const own = joined.get(step.line!);
    const his = own && this.lineOf(own.into);
    if (!his) return step;
    const isTyped = fields.veri_key === 'miktar' && same(was.slice(1), meaningOf(his, 'miktar'));
    if (!isTyped && takes !== 'deleted') return step;
    const many = amount(isTyped ? fields.deger : 0);
    const deger = amount(his.miktar).plus(many).minus(own.many).toFixed();
    own.many = many;
    return {
      method: this.names.lineChange,
      fields: { veri_key: 'miktar', deger },
      takes: 'line',
      line: own.into,
    };
  }

  /**
   * Whether the network has doubled a step of a repetition. Then the repetition is begun anew: the user couldn't make
   * sense of a message about it.
   */
  private async wasTwice({ brought, takes }: Step, before: Map<LineId, Row>): Promise<boolean> {
    if (takes === 'deleted') {
      const { ids } = this.state;
      return !(await this.reread()) || this.state.ids.length < ids.length;
    }
    const once = amount(brought);
    return once.gt(0) && this.grownSince(before).eq(once.times(2));
  }

  /** A step of a repetition; one without an answer is only sent again when the record shows nothing of it. */
  private async again(step: Step): Promise<Outcome<any>> {
    let outcome: Outcome<any> = { state: 'unknown' };
    for (let tries = 0; tries < TRIES && outcome.state === 'unknown'; tries++) {
      const { noted } = this;
      outcome = await this.send(step, true);
      if (outcome.state !== 'unknown') break;
      if (!(await this.ready())) break;
      if (this.noted > noted) return { state: 'done', reply: { code: 200 } };
    }
    return outcome;
  }

  /** Goes on with another session's record. */
  private async follow(fresh: EditingSession): Promise<void> {
    const { document, ended } = this.state;
    const { serial, doubt, writer, opened } = fresh;
    Object.assign(this, { serial, doubt, writer, opened, coming: undefined });
    this.generation++;
    this.hasTotals = fresh.hasTotals;
    this.set({ document: fresh.state.document, ids: fresh.state.ids, ended: undefined, saved: false });
    if (document && !ended) await this.discard(document._key);
  }

  /**
   * A stored record of this kind as a new session would open it; if not given, what has become of this one.
   * @param donem_kodu the books that it stands in, where they aren't this one's
   */
  async peek(key?: unknown, donem_kodu?: number): Promise<Outcome<Doc>> {
    const other = new EditingSession(this.names, this.call);
    const { opening } = this.journal;
    const fields = key ? { ...opening, copy_mode: undefined, [this.names.openKey]: key } : opening;
    const outcome = await other.open(donem_kodu ? { ...fields, donem_kodu } : fields);
    void other.forget();
    return outcome;
  }

  /** Whether the session that was open then has ended, also when another one has taken its place. */
  hasEndedSince = (generation: number): boolean => !!this.state.ended || generation !== this.generation;

  /** Until all that was sent so far has its answer. */
  settled = (): Promise<void> => this.inTurn(async () => {});

  refresh = (): Promise<boolean> =>
    this.inTurn(() => (this.state.ended ? Promise.resolve(false) : this.reread()));

  /**
   * Until the record is known with all that was sent into it: a change whose answer got lost can be in. False without a
   * connection, or when the session has ended.
   */
  async heard(): Promise<boolean> {
    await this.settled();
    // Reading it again doesn't look by itself whether there is a connection again.
    if (this.doubt) await connectionIsBack();
    return this.inTurn(() => this.ready());
  }

  /** Asks about the record beside all that waits its turn: it changes nothing. */
  look = (method: string, fields: Row = {}, silent = true): Promise<Outcome<any>> =>
    this.request(method, { [this.names.key]: this.document?._key, ...fields }, silent);

  /** Reads the totals. An answer that something newer has overtaken is dropped. */
  async sum(): Promise<void> {
    const { document, ended } = this.state;
    if (this.isSummed || !document || ended) return;
    if (this.doubt) return void (await this.refresh());
    const fields = { ...this.journal.opening, copy_mode: undefined, [this.names.openKey]: document._key };
    const outcome = await this.request(this.names.open, fields, true);
    const isNewest = this.state.document === document && !this.state.busy && !this.doubt;
    if (outcome.state === 'done' && isNewest) this.take(outcome.reply.result, 'document', -1);
  }

  /** One header field; `pairs` sends several at once. */
  change = (
    field: string,
    value: unknown,
    params: Row = {},
    pairs?: { veri_key: string; deger: unknown }[],
    silent = false,
  ) =>
    this.inTurn(() =>
      this.send({
        method: this.names.change,
        fields: { veri_key: field, deger: value, params, ...(pairs && { veriler: pairs }) },
        takes: 'document',
        quiet: silent,
      }),
    );

  /**
   * Any other call on the session, such as a transfer or a promotion. `before`, here and below: the record as it stood, brought
   * up to date when the call has its turn.
   */
  run = (method: string, fields: Row, takes: Takes, before?: Map<LineId, Row>): Promise<Outcome<any>> =>
    this.bringIn(before, { method, fields, takes });

  /** The same for a call that names a line by its place: a line before it can be gone when it has its turn. */
  runOn = (
    id: LineId,
    method: string,
    fieldsAt: (place: number) => Row,
    takes: Takes,
  ): Promise<Outcome<any>> =>
    this.inTurn(async () => {
      if (!(await this.ready())) return { state: 'unknown' };
      const place = this.indexOf(id);
      return place < 0 ? gone('Kalem silindi.') : this.once({ method, fields: fieldsAt(place), takes });
    });

  addLines = (list: Row[], before?: Map<LineId, Row>) =>
    this.bringIn(before, {
      method: this.names.addLines,
      fields: { [CARDS]: list },
      takes: this.names.addsUnseen ? 'unseen' : 'document',
    });

  /** Codes of any kind. */
  scan = (
    kind: string,
    rows: Row[],
    line?: LineId,
    params: Row = {},
    before?: Map<LineId, Row>,
  ): Promise<Outcome<any>> =>
    this.bringIn(before, {
      method: this.names.scan,
      fields: { islem_tipi: kind, [CODES]: rows, kalem_index: null, params },
      takes: 'lines',
      line,
    });

  private onLine = (line: LineId, method: string, fields: Row, takes: Takes) =>
    this.inTurn(() => this.send({ method, fields, takes, line }));

  changeLine = (id: LineId, field: string, value: unknown) =>
    this.onLine(id, this.names.lineChange, { veri_key: field, deger: value }, 'line');

  /** So much more of a line, or less. What comes into it before this has its turn stays. */
  addTo = (id: LineId, more: Big): Promise<Outcome<any>> =>
    this.inTurn(async () => {
      if (!(await this.ready())) return { state: 'unknown' };
      const deger = amount(this.lineOf(id)?.miktar).plus(more);
      if (deger.lte(0)) return this.remove(id);
      const fields = { veri_key: 'miktar', deger: deger.toFixed() };
      return this.send({ method: this.names.lineChange, fields, takes: 'line', line: id });
    });

  deleteLine = (id: LineId): Promise<Outcome<any>> => this.inTurn(() => this.remove(id));

  /** Until that is done the line isn't shown: whatever somebody typed into it would go with it. */
  async inPlaceOf(id: LineId, enter: () => Promise<void>): Promise<void> {
    const { leaving = [] } = this.state;
    this.set({ leaving: [...leaving, id] });
    await enter().finally(() => this.set({ leaving: this.state.leaving!.filter(one => one !== id) }));
  }

  private async remove(line: LineId): Promise<Outcome<any>> {
    const fields = { islem_tipi: 'delete_line' };
    const outcome = await this.once({ method: this.names.line, fields, takes: 'deleted', line });
    // The answer doesn't say which line was deleted. If the network has sent the call twice, the next line is gone
    // too, so the record is read again.
    if (outcome.state === 'done')
      void this.inTurn(() => {
        this.doubt ??= {};
        return this.ready();
      });
    return outcome;
  }

  /** `placeOf`: where the item stands, asked when it is its turn: one before it can be gone by then. */
  deleteFooter = (placeOf: (footers: Row[]) => number): Promise<Outcome<any>> =>
    this.inTurn(async () => {
      if (!(await this.ready())) return { state: 'unknown' };
      const { footers } = this;
      const alt_index = placeOf(footers);
      const fields = { alt_index, islem_tipi: 'delete_line' };
      const outcome = await this.once({ method: this.names.footer!, fields, takes: 'footers' });
      // The network has sent it twice.
      const next = this.footers.length < footers.length - 1 && footers[alt_index + 1];
      if (next) this.onLoss?.([cardName(next) || showNumber(next.oran)]);
      return outcome;
    });

  /** Opens a line for change. Every change can be kept or taken back as a whole. */
  editLine(line: LineId): ItemEdit {
    const { names } = this;
    const send = (method: string, fields: Row, takes: Takes) => this.send({ method, fields, takes, line });
    return new ItemEdit(
      () => this.writer.isOpen(itemName(line, null)),
      step => this.inTurn(step),
      islem_tipi => send(names.line, { islem_tipi }, islem_tipi === 'pop_line' ? 'line' : 'nothing'),
      (field, value) => send(names.lineChange, { veri_key: field, deger: value }, 'line'),
      () => this.lineOf(line),
      'pop_line',
      detail => this.send({ method: names.lineDetail, fields: {}, takes: 'line', line, detail }),
    );
  }

  /** Opens a footer item for change, or a new one. `placeOf`: as for its deletion. */
  editFooter(placeOf?: (footers: Row[]) => number): ItemEdit {
    let at = placeOf?.(this.footers) ?? null;
    let find = placeOf;
    const send = (method: string, fields: Row, takes: Takes) =>
      this.send({ method, fields: { alt_index: at, ...fields }, takes });
    const verb = async (islem_tipi: PushVerb): Promise<Outcome<any>> => {
      if (find && islem_tipi === 'push_line') {
        if (!(await this.ready())) return { state: 'unknown' };
        at = find(this.footers);
        if (at < 0) return gone('Kalem silindi.');
      }
      const outcome = await send(this.names.footer!, { islem_tipi }, 'footers');
      if (outcome.state === 'done' && islem_tipi === 'push_line') {
        at = Number(outcome.reply.result?.alt_index ?? at);
        find = undefined;
      }
      return outcome;
    };
    return new ItemEdit(
      () => at !== null && this.writer.isOpen(itemName(undefined, at)),
      step => this.inTurn(step),
      verb,
      (field, value, pairs) =>
        send(
          this.names.footerChange!,
          { veri_key: field, deger: value, ...(pairs && { veriler: pairs }) },
          'footer',
        ),
      () => (at === null ? undefined : this.footers[at]),
      placeOf ? 'pop_line' : 'delete_line',
    );
  }

  /**
   * Saves the record, which ends the session. If the answer is lost, the caller has to find out whether it is stored.
   */
  save(params: unknown = ''): Promise<Outcome<any>> {
    return this.inTurn(async () => {
      if (!(await this.ready())) return this.state.ended ? DROPPED : { state: 'unknown', unsent: true };
      const { end, save, key } = this.names;
      const outcome = await this.ask(end, { [key]: this.document?._key, islem_tipi: save, params });
      if (outcome.state === 'done') this.set({ saved: true });
      else if (outcome.state === 'unknown' || Number(outcome.reply.code) !== REFUSED) this.doubt = {};
      if (outcome.state !== 'refused' || (await this.ready())) return outcome;
      // It may have been refused only because the session is gone, with an earlier arrival of the same save.
      return this.state.ended ? DROPPED : { state: 'unknown' };
    });
  }

  /** Ends the session without saving. Nothing is owed to a session that is saved or gone. */
  async forget(): Promise<Outcome<any> | undefined> {
    const key = this.state.document?._key;
    if (this.state.saved || this.state.ended || !keyText(key)) return undefined;
    return this.inTurn(async () => {
      const outcome = await this.discard(key);
      this.set({ ended: true });
      return outcome;
    });
  }
  private discard = (key: unknown) =>
    this.request(
      this.names.end,
      { [this.names.key]: key, islem_tipi: this.names.forget, params: '' },
      // Nobody waits for it, and the server forgets it by itself.
      true,
    );
}

const pick = (from: Row, names: (string | undefined)[]): Row =>
  Object.fromEntries(names.filter(name => name && from[name] !== undefined).map(name => [name, from[name!]]));
