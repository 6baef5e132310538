import { data } from '@/core/data';
import { type Key, keyText } from '@/core/keys';
import type { CallOptions, Outcome, WsReply } from '@/core/webservice';
import { alignLines } from './align';

export type Row = Record<string, any>;
/** What the server holds while somebody edits; `_key` names the editing session, not the stored record. */
export type Doc = Row & { _key: Key };
export type LineId = number;

/** One kind of editing session: what its calls and lists are named. */
export interface SessionNames {
  module: string;
  /** Field by which a call names the session, and the one that the opening call uses. */
  key: string;
  openKey: string;
  lines: string;
  footers?: string;
  save: string;
  forget: string;
  open: string;
  end: string;
  change: string;
  line: string;
  lineChange: string;
  lineDetail: string;
  addLines: string;
  scan: string;
  footer?: string;
  footerChange?: string;
  /** Calls that go without company and period: the session knows them. */
  bare: readonly string[];
  /** What names a line beside its key, so that it is found again wherever it has moved. */
  marks: readonly string[];
  /** Codes in the form and order that the server wants, and what else goes with them. */
  codes?: (rows: Row[]) => Row[];
  scanFields?: () => Row;
  /** Added cards are answered with a bare yes: the record has to be read to see them. */
  addsUnseen?: true;
}

export type Caller = (
  body: Record<string, Row>,
  module: string,
  options?: CallOptions,
) => Promise<Outcome<any>>;

/** How an answer goes into the local copy. */
export type Takes = 'document' | 'lines' | 'lists' | 'line' | 'deleted' | 'footers' | 'footer' | 'nothing';

export interface SessionState {
  document?: Doc;
  /** One per line, for as long as the line lives: positions change, these don't. */
  ids: LineId[];
  /**
   * The server holds the record no more: its login was renewed, or the session itself is gone. When a save had
   * been sent without an answer, the record is most likely stored.
   */
  ended?: 'lost' | 'perhapsSaved';
  saved: boolean;
  /** Calls that still wait for their answer. */
  busy: number;
}

export interface Detail {
  detay_tipi: string;
  detay_index: unknown;
  detay_value: unknown;
  islem_tipi: string;
}

export type PushVerb = 'push_line' | 'pop_line' | 'pop_n_forget_line' | 'delete_line';

/** Code of a business refusal; any other failure says nothing about what the session holds now. */
const REFUSED = 202;

const gone = (text: string): Outcome<any> => ({
  state: 'refused',
  reply: { code: 0, msg: text } as WsReply<any>,
  reasons: [text],
});

/**
 * A record that the server holds while it is edited. All calls wait in one queue, since the server addresses
 * lines by position: an answer must be in the local copy before the next position is counted. A call without
 * an answer may still have been carried out, so the record is read again before anything else is sent.
 */
export class EditingSession {
  private state: SessionState = { ids: [], saved: false, busy: 0 };
  private listeners = new Set<() => void>();
  private queue: Promise<unknown> = Promise.resolve();
  private serial = data.sessionSerial;
  private doubtful = false;
  /** Counts the openings: what was sent to an earlier one is gone with it. */
  generation = 0;
  /** A save is on its way, or its answer got lost. */
  private saving = false;
  private opening: Row = {};
  private done: { method: string; fields: Row; takes: Takes }[] = [];

  constructor(
    readonly names: SessionNames,
    private readonly call: Caller,
  ) {}

  getState = (): SessionState => this.state;
  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };
  private set(change: Partial<SessionState>) {
    this.state = { ...this.state, ...change };
    for (const listener of this.listeners) listener();
  }

  get document(): Doc | undefined {
    return this.state.document;
  }
  get lines(): Row[] {
    return this.state.document?.[this.names.lines] || [];
  }
  get footers(): Row[] {
    return (this.names.footers && this.state.document?.[this.names.footers]) || [];
  }
  indexOf = (id: LineId): number => this.state.ids.indexOf(id);
  lineOf = (id: LineId): Row | undefined => this.lines[this.indexOf(id)];

  /** Runs a step when all earlier ones have their answers. A step must not call `inTurn` itself. */
  private inTurn<T>(step: () => Promise<T>): Promise<T> {
    this.set({ busy: this.state.busy + 1 });
    const turn = this.queue.then(step).finally(() => this.set({ busy: this.state.busy - 1 }));
    this.queue = turn.catch(() => undefined);
    return turn;
  }

  private take(result: any, takes: Takes, index: number) {
    const { lines, footers } = this.names;
    const before = this.state.document;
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
      next[lines] === before?.[lines]
        ? this.state.ids
        : alignLines(this.lines, this.state.ids, next[lines] ?? [], this.names.marks);
    this.set({ document: next, ids });
  }

  /** Sends one call now; only for steps that already have their turn. */
  private async send(
    method: string,
    fields: Row,
    takes: Takes,
    index = -1,
    silent = false,
  ): Promise<Outcome<any>> {
    if (!(await this.ready())) return { state: 'unknown' };
    const outcome = await this.request(
      method,
      { [this.names.key]: this.state.document?._key, ...fields },
      silent,
    );
    if (outcome.state === 'done') {
      this.take(outcome.reply.result, takes, index);
      this.done.push({ method, fields, takes });
    } else if (outcome.state === 'unknown' || Number(outcome.reply.code) !== REFUSED) this.doubtful = true;
    return outcome;
  }

  private async request(method: string, fields: Row, silent = false): Promise<Outcome<any>> {
    const company = this.names.bare.includes(method)
      ? {}
      : { firma_kodu: data.firma_kodu, donem_kodu: data.donem_kodu };
    const body = { [method]: { session_id: data.session_id, ...company, ...fields } };
    const outcome = await this.call(body, this.names.module, { silent, repeats: true });
    if (this.serial === data.sessionSerial) return outcome;
    // What was refused to a dropped login has not been done.
    if (outcome.state === 'refused') this.saving = false;
    this.end();
    return { state: 'unknown' };
  }

  private end() {
    // A saved record needs no session any more.
    if (!this.state.saved) this.set({ ended: this.saving ? 'perhapsSaved' : 'lost' });
  }

  /** Whether the local copy can be trusted to show what the server holds. */
  private async ready(): Promise<boolean> {
    if (this.state.document && this.serial !== data.sessionSerial) this.end();
    return !this.state.ended && (!this.doubtful || (await this.reread()));
  }

  private async reread(): Promise<boolean> {
    const outcome = await this.request(
      this.names.open,
      { ...this.opening, copy_mode: undefined, [this.names.openKey]: this.state.document?._key },
      true,
    );
    // A session that can't be read any more has ended, whatever ended it.
    if (outcome.state === 'refused') this.end();
    if (outcome.state !== 'done') return false;
    this.doubtful = false;
    this.saving = false;
    this.take(outcome.reply.result, 'document', -1);
    return true;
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
    this.opening = fields;
    this.generation++;
    this.saving = false;
    this.doubtful = false;
    this.done = [];
    this.state = { ...this.state, document: undefined, ids: [], ended: undefined, saved: false };
    this.take(outcome.reply.result, 'document', -1);
    return outcome;
  }

  /**
   * After a new login: opens the record again and repeats what was done to it, call by call. Gives how many
   * calls could not be repeated.
   */
  async repeat(): Promise<number | undefined> {
    const done = this.done;
    const opened = await this.open(this.opening);
    if (opened.state !== 'done') return undefined;
    return this.inTurn(async () => {
      for (const [at, { method, fields, takes }] of done.entries()) {
        const index = fields.kalem_index ?? fields.alt_index ?? -1;
        const outcome = await this.send(method, fields, takes, index, true);
        if (outcome.state !== 'done') return done.length - at;
      }
      return 0;
    });
  }

  /** Whether the session that was open then has ended, also when another one has taken its place. */
  hasEndedSince = (generation: number): boolean => !!this.state.ended || generation !== this.generation;

  /** After a reopening: the lines are the ones they were before. */
  keepIds(ids: LineId[]): void {
    if (ids.length === this.state.ids.length) this.set({ ids });
  }

  refresh = (): Promise<boolean> =>
    this.inTurn(() => (this.state.ended ? Promise.resolve(false) : this.reread()));

  /** One header field; `pairs` sends several at once. */
  change = (
    field: string,
    value: unknown,
    params: Row = {},
    pairs?: { veri_key: string; deger: unknown }[],
    silent = false,
  ) =>
    this.inTurn(() =>
      this.send(
        this.names.change,
        { veri_key: field, deger: value, params, ...(pairs && { veriler: pairs }) },
        'document',
        -1,
        silent,
      ),
    );

  /** Any other call on the session, such as a transfer or a promotion. */
  run = (method: string, fields: Row, takes: Takes): Promise<Outcome<any>> =>
    this.inTurn(() => this.send(method, fields, takes));

  addLines = (list: Row[]) =>
    this.inTurn(async () => {
      const { addLines, addsUnseen } = this.names;
      const outcome = await this.send(
        addLines,
        { mlzm_hizmet_list: list },
        addsUnseen ? 'nothing' : 'document',
      );
      if (addsUnseen && outcome.state === 'done') this.doubtful = !(await this.reread());
      return outcome;
    });

  /** Codes of any kind. */
  scan(kind: string, rows: Row[], line?: LineId, params: Row = {}): Promise<Outcome<any>> {
    const { codes, scanFields } = this.names;
    return this.inTurn(async () => {
      const index = line === undefined ? null : this.indexOf(line);
      if (index === -1) return gone('Kalem silindi.');
      return this.send(
        this.names.scan,
        {
          islem_tipi: kind,
          barkod_seri_bilgisi: codes?.(rows) ?? rows,
          kalem_index: index,
          ...scanFields?.(),
          params,
        },
        'lines',
      );
    });
  }

  private onLine(id: LineId, method: string, fields: Row, takes: Takes): Promise<Outcome<any>> {
    return this.inTurn(() => this.lineCall(id, method, fields, takes));
  }
  private async lineCall(id: LineId, method: string, fields: Row, takes: Takes): Promise<Outcome<any>> {
    if (!(await this.ready())) return { state: 'unknown' };
    const index = this.indexOf(id);
    if (index < 0) return gone('Kalem silindi.');
    return this.send(method, { kalem_index: index, ...fields }, takes, index);
  }

  changeLine = (id: LineId, field: string, value: unknown) =>
    this.onLine(id, this.names.lineChange, { veri_key: field, deger: value }, 'line');

  deleteLine = (id: LineId) => this.onLine(id, this.names.line, { islem_tipi: 'delete_line' }, 'deleted');

  deleteFooter = (index: number) =>
    this.run(this.names.footer!, { alt_index: index, islem_tipi: 'delete_line' }, 'footers');

  /** Opens a line for change. Every change can be kept or taken back as a whole. */
  editLine(id: LineId): ItemEdit {
    const verb = (islem_tipi: PushVerb) =>
      this.lineCall(id, this.names.line, { islem_tipi }, islem_tipi === 'pop_line' ? 'line' : 'nothing');
    return new ItemEdit(
      () => this.generation,
      step => this.inTurn(step),
      verb,
      (field, value) => this.lineCall(id, this.names.lineChange, { veri_key: field, deger: value }, 'line'),
      () => this.lineOf(id),
      'pop_line',
      detail => this.lineCall(id, this.names.lineDetail, { ...detail }, 'line'),
    );
  }

  /** Opens a footer item for change; without an index a new one. */
  editFooter(index?: number): ItemEdit {
    let at = index ?? null;
    const verb = async (islem_tipi: PushVerb) => {
      const outcome = await this.send(this.names.footer!, { alt_index: at, islem_tipi }, 'footers');
      if (outcome.state === 'done' && islem_tipi === 'push_line')
        at = Number(outcome.reply.result?.alt_index ?? at);
      return outcome;
    };
    return new ItemEdit(
      () => this.generation,
      step => this.inTurn(step),
      verb,
      (field, value, pairs) =>
        this.send(
          this.names.footerChange!,
          { alt_index: at, veri_key: field, deger: value, ...(pairs && { veriler: pairs }) },
          'footer',
          at ?? -1,
        ),
      () => (at === null ? undefined : this.footers[at]),
      index === undefined ? 'delete_line' : 'pop_line',
    );
  }

  save(params: unknown = ''): Promise<Outcome<any>> {
    return this.inTurn(async () => {
      if (!(await this.ready())) return { state: 'unknown' };
      this.saving = true;
      const outcome = await this.send(this.names.end, { islem_tipi: this.names.save, params }, 'nothing');
      if (outcome.state === 'unknown') await this.ready();
      else this.saving = false;
      if (outcome.state === 'done') this.set({ saved: true });
      return outcome;
    });
  }

  /** Ends the session without saving. Nothing is owed to a session that is saved or gone. */
  async forget(): Promise<Outcome<any> | undefined> {
    if (this.state.saved || this.state.ended || !keyText(this.state.document?._key)) return undefined;
    return this.inTurn(() =>
      this.request(this.names.end, {
        [this.names.key]: this.state.document?._key,
        islem_tipi: this.names.forget,
        params: '',
      }),
    );
  }
}

const pick = (from: Row, names: (string | undefined)[]): Row =>
  Object.fromEntries(names.filter(name => name && from[name] !== undefined).map(name => [name, from[name!]]));

/** One line or footer item in change: what was pushed is always kept or taken back, and nothing else is. */
export class ItemEdit {
  /** The opening of the session in which the item was pushed. */
  private pushed?: number;

  constructor(
    private readonly generation: () => number,
    private readonly inTurn: (step: () => Promise<Outcome<any>>) => Promise<Outcome<any>>,
    private readonly verb: (verb: PushVerb) => Promise<Outcome<any>>,
    private readonly send: (field: string, value: unknown, pairs?: Row[]) => Promise<Outcome<any>>,
    private readonly read: () => Row | undefined,
    private readonly takeBack: 'pop_line' | 'delete_line',
    private readonly sendDetail?: (detail: Detail) => Promise<Outcome<any>>,
  ) {}

  get item(): Row | undefined {
    return this.read();
  }

  private get isPushed(): boolean {
    return this.pushed === this.generation();
  }

  private async push(): Promise<Outcome<any>> {
    const outcome = await this.verb('push_line');
    this.pushed = outcome.state === 'done' ? this.generation() : undefined;
    return outcome;
  }

  begin = () => this.inTurn(() => this.push());

  private changing(send: () => Promise<Outcome<any>>): Promise<Outcome<any>> {
    return this.inTurn(async () => {
      if (!this.isPushed) {
        const pushed = await this.push();
        if (pushed.state !== 'done') return pushed;
      }
      return send();
    });
  }

  change = (field: string, value: unknown, pairs?: Row[]) =>
    this.changing(() => this.send(field, value, pairs));

  /** One of the line's serials, lots or variants. */
  detail = (detail: Detail) => this.changing(() => this.sendDetail!(detail));

  private end(verb: PushVerb): Promise<Outcome<any>> {
    return this.inTurn(async () => {
      if (!this.isPushed) return { state: 'done', reply: { code: 200 } };
      const outcome = await this.verb(verb);
      if (outcome.state === 'done') this.pushed = undefined;
      return outcome;
    });
  }
  keep = () => this.end('pop_n_forget_line');
  undo = () => this.end(this.takeBack);
}
