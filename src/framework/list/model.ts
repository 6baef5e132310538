import { Observable } from '@/core/cell';
import { savedChanges } from '@/core/changes';
import { infoPanel } from '@/core/info';
import { isDoneWithin } from '@/core/inTime';
import { toJson } from '@/core/json';
import { hasKey, keyText, sameKey } from '@/core/keys';
import { resultOf, rowsOf } from '@/core/webservice';
import { missSound } from '@/platform/sound';
import type { RowDesign } from '../rows/design';
import { savedFilters } from '../rows/fields';
import { ChosenOptions, type SharedOptions } from './chosen';
import { Columns, type KnownColumns } from './columns';
import { filtersOf, type KnownDesigns, SavedDesigns, stateKeyOf } from './designs';
import { type Memory, memoryOf, type UserFilter, type UserSort } from './memory';
import { Query } from './query';
import { type ListRequest, PAGE, sum } from './request';
import { can, rightsOf } from './rights';
import { doneBy, sendChange } from './send';
import { type ListService, listService } from './service';
import { type Ticked, Ticks } from './ticks';
import {
  type Dialect,
  type ListBody,
  type ListContext,
  type ListDefinition,
  ListNotLoaded,
  type ListParams,
  ListUnavailable,
  type Params,
  type Rights,
  type Row,
  resolve,
} from './types';

/** What all tabs of an opened list share. */
export interface Shared extends SharedOptions {
  componentId: string;
  opening: ListParams;
  dialect: Dialect;
  loaded?: any;
  load?: (list: ListContext) => Promise<any>;
  /** The one run of `load`, whichever tab asked first. */
  loading?: Promise<any>;
}

/** What an open list shows: its rows, and what its parts (columns, designs, ticks) know. */
export interface ListState extends KnownColumns, KnownDesigns, Ticked {
  /** first: nothing to show yet; failed and refused: `reasons` say why, and there is another try. */
  phase: 'first' | 'ready' | 'failed' | 'noRight' | 'left';
  reasons: string[];
  rows: Row[];
  /** The row of what the user has just added: it can stand anywhere. -1: none. */
  added: number;
  /** What stands below the rows. */
  foot: 'more' | 'loading' | 'failed' | 'end';
  /** The rows shown are being read again. */
  refreshing: boolean;
  search: string;
  /** The fields in which it was looked for. */
  sought: string[];
  /** It can stand in others, too. */
  hasOthers: boolean;
  filters: UserFilter[];
  filterName: string;
  sorts: UserSort[];
  /** What a definition's functions work with. */
  list: ListContext;
}

/** Rows don't wait longer for what is said about them: their types, the user's design. It is taken in when it comes. */
const DESCRIBED_MS = 2500;

/** An action doesn't wait longer to hear whether its row is still true. */
const LATEST_MS = 5000;

/** Rows that are older are read anew when somebody comes back to them. */
const OLD_MS = 5 * 60_000;

/** What scanners type: only digits, and more of them than other numbers have. */
const CODE = /^\d{8,}$/;

/**
 * One open list (or one tab of it). It opens the list, takes what the user wants of it, reads its rows page by page, and
 * changes them on the server. What the user has chosen, ticked and saved, what is known of the columns, and the request
 * that follows from all this belong to its parts, each in a file of its own.
 */
export class ListModel {
  /** Whoever shows the list follows this. */
  readonly shown: Observable<ListState>;
  readonly rights: Record<keyof Rights, boolean>;
  readonly options: ChosenOptions;
  readonly ticks: Ticks;
  readonly designs: SavedDesigns;
  readonly query: Query;
  private readonly columns: Columns;
  private readonly memory: Memory;

  private opened = false;
  private openings = 0;
  /** `load` and the options' first values are there. */
  private loaded = false;
  /** Whether columns and designs have been read; `asked`: an answer is awaited. */
  private described: 'no' | 'asked' | 'yes' = 'no';
  /** Resolves when they have been read. */
  private ready: Promise<void> = Promise.resolve();

  /** Raised with every search: a code that is still being looked up may be overtaken. */
  private searches = 0;
  private scannedAs: Promise<Partial<Row> | undefined> | undefined;
  /**
   * The search looks into all fields that are shown: the usual ones held nothing of what was typed, or the user wants
   * it.
   */
  private wide = false;
  private wantsWide = false;

  /** Raised with every read from the first page: rows that an older read still brings are dropped. */
  private run = 0;
  private reading: Promise<void> = Promise.resolve();
  private offset = 0;
  private readAt = Date.now();
  /** The query of the rows shown. */
  private asked = '';
  /** The rows of the last page, as it came. */
  private answered = '';
  /** The rows shown, by `idOf`. */
  private known = new Set<string>();
  /** The values that the user may not see, by row. */
  private readonly unseen = new Map<string, Row>();
  /** How often this app had stored something when the rows were read. */
  private seen = savedChanges.count();
  /** Key of the record that the user has added since the read before. */
  private made: unknown;

  constructor(
    /** A tab that borrows a list brings that one's own `load`. */
    readonly body: ListBody<any, any> & Pick<ListDefinition<any, any>, 'load'>,
    readonly code: string,
    readonly shared: Shared,
    private readonly service: ListService = listService,
    tabLabel?: string,
  ) {
    const { opening: screenParams, dialect } = shared;
    const { template = dialect === 'class' ? code.toLowerCase() : code } = body;
    const context = () => this.context;
    this.rights = rightsOf(body.rights);
    this.memory = memoryOf(stateKeyOf(body, code, screenParams));
    this.columns = new Columns(body, template, screenParams, service, this.memory);
    this.designs = new SavedDesigns(body, code, shared, service, this.memory);
    this.options = new ChosenOptions(
      body,
      code,
      shared,
      this.memory,
      context,
      screenParams.fiscalPeriod,
      () => {
        this.renew();
        this.show();
      },
    );
    this.query = new Query(body, shared, this.columns, this.options, () => this.state);
    const own = screenParams.mode === 'list' && !screenParams.newestFirstWith ? this.memory : {};
    this.shown = new Observable<ListState>({
      phase: 'first',
      reasons: [],
      rows: [],
      added: -1,
      foot: 'loading',
      refreshing: false,
      search: screenParams.search,
      sought: [],
      hasOthers: false,
      filters: own.filters ?? [],
      filterName: own.filterName ?? '',
      sorts: own.sorts ?? [],
      selected: screenParams.selection?.get().length
        ? screenParams.selection.get()
        : screenParams.selectedRows,
      ...this.columns.known,
      ...this.designs.known,
      list: {
        componentId: shared.componentId,
        dialect,
        screenParams,
        rights: this.rights,
        loaded: {},
        optionValues: shared.chosen,
        tabLabel,
        fiscalPeriod: screenParams.fiscalPeriod,
        readCount: 0,
        hasRight: can,
        setRequestPart: (owner, part) => {
          this.query.headers = { ...this.query.headers, [owner]: part };
          this.show();
        },
        setOptions: values => this.options.choose(values),
        reload: () => void this.reload(),
        sendRowChange: (row, method, args, is, told) => this.send(row, method, args, is, told),
        // The screen puts its own in place of these.
        describeRow: () => '',
        confirmAndRemove: async () => {},
        designRows: () => {},
        openRecord: () => {},
        canOpenRecord: () => false,
        openRowMenu: () => {},
      },
    });
    this.shown.watch(() => screenParams.selection?.set(this.state.selected));
    this.ticks = new Ticks(this.shown, body.pick, this.idOf, context, () =>
      this.query.scanned ? this.scannedAs : undefined,
    );
  }

  get state(): ListState {
    return this.shown.get();
  }

  get context(): ListContext {
    return this.state.list;
  }

  private set(change: Partial<ListState>): void {
    this.shown.change(change);
  }

  /** Comes (back) into view: reads again when something was stored meanwhile or the query is another one. */
  show(): void {
    if (!this.opened) {
      this.opened = true;
      void this.open();
      return;
    }
    if (!this.asked) return;
    if (this.options.isBehind) this.renew();
    const { selected, list } = this.state;
    // Colleagues have gone on while nobody looked. What is being picked stays as it is.
    const isOld = Date.now() - this.readAt > OLD_MS && selected === list.screenParams.selectedRows;
    if (this.seen !== savedChanges.count() || this.asked !== this.query.signature()) void this.reload();
    else if (isOld) void this.reload(true);
  }

  private open(): Promise<void> {
    this.reading = this.prepare();
    return this.reading;
  }

  private async prepare(): Promise<void> {
    const { shared, body } = this;
    const mine = ++this.openings;
    if (!this.rights.list && shared.dialect === 'functional') return this.set({ phase: 'noRight' });
    this.set({ phase: 'first', foot: 'loading' });
    let borrowed = false;
    try {
      shared.loading ??= shared.load?.(this.context) ?? Promise.resolve(undefined);
      const loaded = await shared.loading;
      if (mine !== this.openings) return;
      this.renew({ loaded });
      borrowed = body.load !== undefined && body.load !== shared.load;
      if (borrowed) this.renew({ loaded: { ...(await body.load!(this.context)), ...loaded } });
      if (mine !== this.openings) return;
    } catch (error) {
      if (mine !== this.openings) return;
      const reasons = [(error as Error).message];
      // A tab that can't be used leaves the others alone.
      if (error instanceof ListUnavailable && !borrowed) return this.set({ phase: 'left', reasons });
      if (!(error instanceof ListUnavailable || error instanceof ListNotLoaded)) throw error;
      shared.loading = undefined;
      return this.set({ phase: 'failed', reasons, foot: 'failed' });
    }
    await this.options.start(() => this.renew());
    this.loaded = true;
    const { search } = shared.opening;
    // What a field has opened it with can be the code on a box.
    const isCode = !this.searches && this.body.scan && CODE.test(search);
    await (isCode ? this.scan(search, undefined, true) : this.reload());
  }

  /** A new object for each change, so that whoever draws from it draws again. */
  private renew(change: Partial<ListContext> = {}): void {
    this.set({ list: { ...this.state.list, optionValues: this.options.follow(), ...change } });
    // The options need each other's values to say which period is asked for.
    const { period: fiscalPeriod } = this.options;
    if (fiscalPeriod !== this.state.list.fiscalPeriod)
      this.set({ list: { ...this.state.list, fiscalPeriod } });
  }

  /** After a failure, or when an answer is overdue: whatever is still missing is asked for again. */
  retry = (): Promise<void> => {
    if (this.described === 'asked') this.described = 'no';
    if (this.loaded) return this.reload();
    this.shared.loading = undefined;
    return this.open();
  };

  /** For pages that can't do without the fields. `anyway`: also when an earlier try may still be answered. */
  describeAgain(anyway = false): void {
    if (anyway || this.described !== 'asked') this.ready = this.describe();
  }

  /** Columns and saved designs are read beside the first page, until they have come once. */
  private async describe(): Promise<void> {
    this.described = 'asked';
    await Promise.all([
      this.columns.read().then(() => this.set(this.columns.known)),
      this.designs.read().then(() => this.set(this.designs.known)),
    ]);
    this.described = this.columns.isRead ? 'yes' : 'no';
    await this.startFilter();
  }

  /** The user can have saved a filter as the one to begin with. */
  private async startFilter(): Promise<void> {
    const { mode, newestFirstWith } = this.shared.opening;
    const { start } = savedFilters(this.state.fields);
    if (!start || this.memory.filters || mode !== 'list' || newestFirstWith) return;
    const values = await this.designs.readFilter(start);
    // The user may have filtered meanwhile.
    if (values && !this.memory.filters) this.filter(filtersOf(values), start);
  }

  takeDesign(design: RowDesign): void {
    this.memory.design = design;
    this.set({ design });
  }

  filter(filters: UserFilter[], filterName = ''): void {
    if (this.shared.opening.mode === 'list') Object.assign(this.memory, { filters, filterName });
    this.set({ filters, filterName });
    void this.reload();
  }

  /** Keeps the conditions under a name, for this user on every device. */
  async saveFilter(name: string, filters: UserFilter[]): Promise<boolean> {
    const isSaved = await this.designs.saveFilter(name, filters);
    if (isSaved) await this.readFilterNames();
    return isSaved;
  }

  /** Takes the saved filter away, and out of the list when it is the one in force. */
  async deleteFilter(name: string): Promise<boolean> {
    const isDeleted = await this.designs.deleteFilter(name);
    if (isDeleted) {
      await this.readFilterNames();
      if (this.state.filterName === name) this.filter([]);
    }
    return isDeleted;
  }

  /** The names of the saved filters come with the list's fields. */
  private async readFilterNames(): Promise<void> {
    await this.columns.readFields();
    this.set(this.columns.known);
  }

  sort(sorts: UserSort[]): void {
    if (this.shared.opening.mode === 'list') this.memory.sorts = sorts;
    this.set({ sorts });
    void this.reload();
  }

  search(text: string): void {
    const value = text.trim();
    const failed = this.state.foot === 'failed';
    if (value === this.state.search.trim() && !failed) return;
    const { scan } = this.body;
    if (scan && (CODE.test(value) || scan.codes?.test(value))) return void this.scan(value, undefined, true);
    this.searches++;
    this.query.scanned = undefined;
    this.wantsWide = false;
    this.set({ search: text });
    void this.reload();
  }

  /**
   * A read code restricts the list until the search field is emptied or holds another text. One that was typed can
   * be any other number as well.
   */
  async scan(code: string, mode = this.body.scan?.modes?.[0] ?? '', typed = false): Promise<void> {
    const { scan } = this.body;
    if (!scan) return;
    const search = ++this.searches;
    this.wantsWide = false;
    this.set({ search: code });
    if (this.shared.opening.props.isRowChange) this.scannedAs = scan.picks?.(code);
    // What belongs to the list is still on its way: a code can need that.
    if (!this.loaded) await this.shown.until(() => this.loaded);
    const found = await scan.find(code, mode, this.context);
    if (search !== this.searches) return;
    let reason = scan.none ?? 'Barkod bulunamadı !';
    this.query.scanned = undefined;
    if (typeof found === 'string') reason = found;
    else {
      this.query.scanned = found;
      await this.reload();
    }
    let missing = typeof found === 'string' || !this.state.rows.length;
    if (typed && missing && search === this.searches && this.state.foot !== 'failed') {
      // It was a text after all.
      this.query.scanned = undefined;
      await this.reload();
      missing = !this.state.rows.length;
    }
    if (search !== this.searches || this.state.foot === 'failed') return;
    if (!missing) return infoPanel.removeMessage(reason);
    infoPanel.updatePanel(reason, 'Warning');
    void missSound();
  }

  /** Also searches the other fields that are shown, until another text is typed. */
  searchOthers = (): void => {
    this.wantsWide = true;
    // These are other rows: the list begins anew.
    this.asked = '';
    void this.reload();
  };

  /** Stores which fields the search looks into. */
  async searchIn(fields: string[], offered: string[]): Promise<boolean> {
    if (!(await this.designs.saveSearched(fields, offered))) return false;
    this.set({ searched: fields });
    if (this.state.search) this.show();
    return true;
  }

  /**
   * Reads from the first page, and is over when the rows are there: a read that was overtaken waits for the newer one.
   * What is still opening will read what is wanted by then. `quietly`: where that fails the rows stay, without a word.
   */
  reload(quietly = false): Promise<void> {
    if (!this.loaded) return this.state.foot === 'failed' ? this.retry() : this.reading;
    const run = ++this.run;
    this.reading = this.read(run, quietly).then(() => (run === this.run ? undefined : this.reading));
    return this.reading;
  }

  /** Rows of the same query stay in view until the new ones are there. */
  private async read(run: number, quietly: boolean): Promise<void> {
    if (this.described === 'no') this.ready = this.describe();
    this.made = this.seen === savedChanges.count() ? undefined : savedChanges.lastCreatedKey();
    this.seen = savedChanges.count();
    this.offset = 0;
    this.wide = this.wantsWide;
    this.answered = '';
    const same = this.asked === this.query.signature();
    const keeps = same && this.state.rows.length;
    const { foot } = this.state;
    // The next page, which somebody has scrolled to, follows these rows.
    const wantsMore = keeps && (foot === 'loading' || foot === 'failed');
    this.set({
      added: -1,
      ...(keeps
        ? { refreshing: true, foot: wantsMore ? 'more' : foot }
        : { rows: [], phase: 'first', foot: 'loading' }),
    });
    // What the user typed is asked for as the fields want it, or once more when they are known.
    if ((this.state.search || this.state.filters.length) && !(await isDoneWithin(this.ready, DESCRIBED_MS)))
      void this.ready.then(() => this.show());
    if (run === this.run) await this.page(run, quietly && !!keeps);
    if (wantsMore && run === this.run && this.state.foot === 'more') void this.more();
  }

  async more(): Promise<void> {
    const { run } = this;
    // Nobody asks again for who has reached the end meanwhile.
    if (this.state.refreshing) await this.reading;
    if (run !== this.run || this.state.phase !== 'ready' || this.state.foot === 'loading') return;
    if (this.state.foot === 'end') return;
    this.set({ foot: 'loading' });
    await this.page(this.run);
  }

  /** The next page once more: it failed, or is overdue. What the earlier try still brings is dropped. */
  moreAgain = (): void => {
    this.run++;
    this.set({ foot: 'failed' });
    void this.more();
  };

  private async meant(): Promise<Row[]> {
    const condition =
      !this.query.scanned && this.body.exactMatch?.(this.state.search.trim(), this.state.list);
    const request = condition && this.query.request(false, { filters: [condition] });
    return (request && rowsOf(await this.service.page(this.body.method, request, PAGE, 0))) || [];
  }

  private async page(run: number, quietly = false): Promise<void> {
    const { offset } = this;
    const first = offset === 0;
    // What is shown is read again as a whole: whoever has changed a record far down goes on there.
    const limit = first ? Math.max(PAGE, Math.ceil(this.state.rows.length / PAGE) * PAGE) : PAGE;
    const request = this.query.request(this.wide);
    this.asked = this.query.signature();
    if (!request) return this.set({ phase: 'ready', rows: [], foot: 'end', refreshing: false });
    const [answer, meant] = await Promise.all([
      this.service.page(this.body.method, request, limit, offset, quietly),
      first ? this.meant() : [],
    ]);
    if (first) await isDoneWithin(this.ready, DESCRIBED_MS);
    if (run !== this.run) return;
    if (
      this.shared.opening.newestFirstWith &&
      this.query.isTimed === undefined &&
      answer.state !== 'unknown'
    ) {
      this.query.isTimed = !!rowsOf(answer)?.length;
      if (answer.state === 'refused') infoPanel.removeMessage(answer.reasons.join('\n'));
      // Then in its own order: whoever looks for his record must not take it for lost.
      if (!this.query.isTimed) return this.page(run);
    }
    // A server that doesn't let itself be searched so widely has answered already: there is nothing.
    const denied = answer.state === 'refused' && first && this.wide;
    if (denied && this.wantsWide) {
      this.wide = this.wantsWide = false;
      return this.page(run, quietly);
    }
    if (answer.state !== 'done' && quietly) {
      this.offset = limit;
      return this.set({ refreshing: false });
    }
    if (answer.state !== 'done' && !denied) {
      const reasons = answer.state === 'refused' ? answer.reasons : [];
      const shown = this.state.rows.length > 0;
      // A missing right explains a refusal, but not a lost connection.
      const forbidden = answer.state === 'refused' && !this.rights.list;
      const phase = shown ? 'ready' : forbidden ? 'noRight' : 'failed';
      return this.set({ phase, reasons, foot: 'failed', refreshing: false });
    }
    const result = resultOf(answer);
    const page = Array.isArray(result) ? result : [];
    if (first && !page.length && !meant.length && !this.wide && this.query.widely()) {
      this.wide = true;
      return this.page(run);
    }
    if (first) this.readAt = Date.now();
    // A server may give less at a time.
    this.offset = offset + Math.max(PAGE, Math.min(limit, page.length));
    const next = this.fresh([...meant, ...page], first ? new Set() : this.known);
    // Some lists give all their rows whatever page is asked for. While others add records, a page can hold only known
    // rows: that is no end.
    const answered = page.map(row => this.idOf(row) || toJson(row)).join();
    const isShort = page.length < limit && page.length % PAGE > 0;
    const fits = isShort && (first || this.shared.dialect === 'functional');
    const ended = !page.length || fits || answered === this.answered;
    this.answered = answered;
    this.set({
      phase: 'ready',
      reasons: [],
      refreshing: false,
      rows: first ? next : [...this.state.rows, ...next],
      foot: ended ? 'end' : 'more',
      hasOthers: !this.wide && !!this.query.widely(),
      sought:
        (this.wide && !denied && this.query.widerFields()) || (this.query.scanned ? [] : this.query.fields()),
      ...(first && {
        list: { ...this.state.list, readCount: this.state.list.readCount + 1 },
        added: hasKey(this.made) ? next.findIndex(({ _key }) => sameKey(_key, this.made)) : -1,
      }),
    });
    // A field that knew no such code has said so before it opened this list: that held for its search only.
    if (next.length && (this.state.search || this.searches)) infoPanel.removeMessage('Kayıt bulunamadı.');
    if (first && !ended && hasKey(this.made) && this.state.added < 0)
      void this.fetch(this.made, run, request);
    // Nobody can scroll on where nothing was added.
    if (!ended && !next.length) await this.more();
  }

  /** What was added stands on a later page: it comes to the front. */
  private async fetch(key: unknown, run: number, request: ListRequest): Promise<void> {
    const found = await this.service.withKey(this.body.method, request, key);
    const rows = found && run === this.run ? this.fresh(found, this.known) : [];
    if (rows.length) this.set({ rows: [...rows, ...this.state.rows], added: 0 });
  }

  /** Rows move between pages while others add records: each is shown once. */
  private fresh(page: Row[], known: Set<string>): Row[] {
    this.known = known;
    const { identityOf } = this.body.row;
    const rows = page.filter(row => {
      const id = identityOf ? identityOf(row) : keyText(row._key);
      if (id && known.has(id)) return false;
      known.add(id);
      return true;
    });
    return this.veiled(rows);
  }

  /** Empties what the user may not see. */
  private veiled(rows: Row[]): Row[] {
    const hidden = this.columns.hidden();
    if (!hidden) return rows;
    return rows.map(row => {
      const fields = Object.keys(row).filter(field => hidden(field, row));
      this.unseen.set(this.idOf(row), Object.fromEntries(fields.map(field => [field, row[field]])));
      return { ...row, ...Object.fromEntries(fields.map(field => [field, ''])) };
    });
  }

  idOf = (row: Row): string => this.body.row.identityOf?.(row) ?? keyText(row._key);
  isIn = (rows: Row[], row: Row): boolean => rows.some(one => this.idOf(one) === this.idOf(row));
  asNow = (row: Row): Row => this.state.rows.find(one => this.idOf(one) === this.idOf(row)) ?? row;

  /** As it is handed over: a line that goes back keeps its price, also where whoever picks it may not see it. */
  whole = (row: Row): Row => ({ ...row, ...this.unseen.get(this.idOf(row)) });

  /** Rows that are this one by now; undefined when nobody can say. */
  private async find(row: Row, request: ListRequest | undefined): Promise<Row[] | undefined> {
    if (!request || !hasKey(row._key)) return undefined;
    const found = await this.service.withKey(this.body.method, request, row._key, LATEST_MS);
    return found && this.veiled(found).filter(one => this.idOf(one) === this.idOf(row));
  }

  /**
   * The row as the server has it by now, which the list then shows as well, whatever was searched for. Null: it is no
   * longer in this list; undefined: nobody can say.
   */
  async latest(row: Row): Promise<Row | null | undefined> {
    const found = await this.find(row, this.query.request(false, {}));
    if (!found) return undefined;
    const [now] = found;
    if (now) {
      this.set({ rows: this.state.rows.map(one => (this.idOf(one) === this.idOf(row) ? now : one)) });
      return now;
    }
    // Not every server finds a row by its key.
    await this.reload();
    if (this.state.foot === 'failed') return undefined;
    return this.state.rows.find(one => this.idOf(one) === this.idOf(row)) ?? null;
  }

  /** The same, also where its new state has taken it out of this list: null only when it is gone. */
  private async record(row: Row): Promise<Row | null | undefined> {
    const listed = await this.latest(row);
    if (listed !== null) return listed;
    const { dialect, opening } = this.shared;
    const all = sum(
      [
        { fiscalPeriod: this.options.openedFor },
        resolve(this.body.baseRequest, this.context),
        opening.requestPart,
      ],
      dialect,
    );
    const found = await this.find(row, all && { ...all, filters: [] });
    return found && (found[0] ?? null);
  }

  private send(
    row: Row,
    method: string,
    args: Params,
    isDone = doneBy(args),
    told?: string,
  ): Promise<boolean> {
    return sendChange({
      row,
      send: () => this.service.call(method, args),
      read: () => this.record(row),
      isDone,
      about: this.context.describeRow(row),
      told,
      reload: () => this.reload(),
    });
  }
}
