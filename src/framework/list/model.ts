import { Cell } from '@/core/cell';
import { changes } from '@/core/changes';
import { data } from '@/core/data';
import { infoPanel, whileSending } from '@/core/info';
import { inTime } from '@/core/inTime';
import { toJson } from '@/core/json';
import { hasKey, keyText, sameKey } from '@/core/keys';
import { toBig } from '@/core/numbers';
import { translate } from '@/core/translate';
import { resultOf, rowsOf } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { lettersOf } from '@/framework/list/types';
import { missSound } from '@/platform/sound';
import { storage } from '@/platform/storage';
import { deliver } from '../delivery/deliver';
import { same } from '../delivery/same';
import { type Hidden, hiddenAmounts } from '../records/amounts';
import { below, fieldsOf, type RowDesign } from '../rows/design';
import {
  type FieldTypeMap,
  getFieldTypes,
  type ListField,
  type ListFieldGroups,
  nameOf,
  plainFields,
  savedFilters,
  wordsIn,
} from '../rows/fields';
import { type Memory, memoryOf, type UserFilter, type UserSort } from './memory';
import { type ListRequest, optionPart, PAGE, searchPart, sum, typed } from './request';
import { type ListService, listService } from './service';
import {
  ALL,
  type Choice,
  type Ctx,
  type Dialect,
  Leave,
  type ListBody,
  type ListDef,
  type Opening,
  type Option,
  type Params,
  type Part,
  type Right,
  type Rights,
  type Row,
  resolve,
  Unread,
  type Words,
} from './types';
import { hasOtherWays, wideSearch } from './wideSearch';

/** What all tabs of an opened list share. */
export interface Shared {
  componentId: string;
  opening: Opening;
  dialect: Dialect;
  /** Options that hold for all tabs, and their values. */
  options?: Option[];
  chosen: Record<string, any>;
  loaded?: any;
  /** What the server offered for an option when the options were last shown. */
  offered?: Map<Option, Choice[]>;
  load?: (c: Ctx) => Promise<any>;
  /** The one run of `load`, whichever tab asked first. */
  loading?: Promise<any>;
}

export interface ListState {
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
  selected: Row[];
  design: RowDesign;
  fields: ListFieldGroups | undefined;
  types: FieldTypeMap;
  /** Letters and keys that are shown as words, by column: as the list says, else as the server does. */
  words: Record<string, Words | undefined>;
  searched: string[];
  /** What a definition's functions work with. */
  c: Ctx;
}

export const can = (right: Right): boolean =>
  right === true || (Boolean(right) && zxcommon.getAuth(right as string));

const rightsOf = (rights: Rights): Record<keyof Rights, boolean> => ({
  list: can(rights.list),
  view: can(rights.view),
  add: can(rights.add),
  change: can(rights.change),
  remove: can(rights.remove),
});

/** Rows don't wait longer for what is said about them: their types, the user's design. It is taken in when it comes. */
const DESCRIBED_MS = 2500;

/** An action doesn't wait longer to hear whether its row is still true. */
const LATEST_MS = 5000;

/** Rows that are older are read anew when somebody comes back to them. */
const OLD_MS = 5 * 60_000;

/** Key of the option for another period. */
const PERIOD = 'donem';

/** What scanners type: only digits, and more of them than other numbers have. */
const CODE = /^\d{8,}$/;

/** One open list (or one tab of it): its query and its rows. All pages of rows come in through it. */
export class ListModel {
  /** Whoever shows the list follows this. */
  readonly shown: Cell<ListState>;
  readonly rights: Record<keyof Rights, boolean>;
  private readonly memory: Memory;
  /** The rows of the last page, as it came. */
  private answered = '';
  /** Raised whenever the query changes: what an older run brings is dropped. */
  private run = 0;
  private offset = 0;
  private readAt = Date.now();
  private ready: Promise<void> = Promise.resolve();
  private opened = false;
  private openings = 0;
  /** `load` and the options' first values are there. */
  private loaded = false;
  private described = false;
  private describing = false;
  /** The query of the rows shown. */
  private asked = '';
  private known = new Set<string>();
  /** What is hidden of each row. */
  private readonly unseen = new Map<string, Row>();
  private scanned: Part | undefined;
  private scannedAs: Promise<Partial<Row> | undefined> | undefined;
  /** Raised with every search: a code that is still being looked up may be overtaken. */
  private queries = 0;
  /** Whether the server can put this list in order by time: that shows with its first answer. */
  private isTimed?: boolean;
  /** All that is shown is searched: the usual fields held nothing of what was typed, or the user wants it. */
  private wide = false;
  private wantsWide = false;
  /** Of the list that this one was opened from. */
  private period: number | undefined;
  /** What headers restrict the list to, by owner. */
  private parts: Record<string, Part> = {};
  /** Values of the options that only this tab has. */
  private chosen: Record<string, any> = {};
  /** What had been stored when they were read. */
  private seen = changes.count();
  /** Key of what was added since the read before. */
  private made: unknown;

  constructor(
    /** A tab that borrows a list brings that one's own `load`. */
    readonly body: ListBody<any, any> & Pick<ListDef<any, any>, 'load'>,
    readonly code: string,
    readonly shared: Shared,
    private readonly service: ListService = listService,
    tab?: string,
  ) {
    this.rights = rightsOf(body.rights);
    this.period = shared.opening.period;
    this.memory = memoryOf(this.stateKey);
    const own = shared.opening.mode === 'list' && !shared.opening.newest ? this.memory : {};
    this.shown = new Cell<ListState>({
      phase: 'first',
      reasons: [],
      rows: [],
      added: -1,
      foot: 'loading',
      refreshing: false,
      search: shared.opening.search,
      sought: [],
      hasOthers: false,
      filters: own.filters ?? [],
      filterName: own.filterName ?? '',
      sorts: own.sorts ?? [],
      selected: shared.opening.chosen,
      design: this.design,
      ...this.describedBy(this.memory.fields),
      searched: this.memory.searched ?? [],
      c: {
        componentId: shared.componentId,
        dialect: shared.dialect,
        opening: shared.opening,
        rights: this.rights,
        loaded: {},
        chosen: shared.chosen,
        tab,
        period: shared.opening.period,
        reads: 0,
        can,
        set: (owner, part) => {
          this.parts = { ...this.parts, [owner]: part };
          this.show();
        },
        choose: values => this.choose(values),
        reload: () => void this.reload(),
        send: (row, method, args, is, told) => this.send(row, method, args, is, told),
        // The screen puts its own in place of these.
        about: () => '',
        remove: async () => {},
        designRows: () => {},
        open: () => {},
        opens: () => false,
        menu: () => {},
      },
    });
  }

  get state(): ListState {
    return this.shown.get();
  }

  private get design(): RowDesign {
    const own = this.memory.design ?? this.body.row.design;
    const [time, amount] = this.shared.opening.newest ?? [];
    const top = [`${time} black 14 bold left 2`, ...(amount ? [`${amount} black 14 bold right 1 para`] : [])];
    return time ? below(top, own) : own;
  }

  get stateKey(): string {
    const { state = this.code } = this.body;
    return typeof state === 'function' ? state(this.shared.opening) : state;
  }
  /** The name under which saved filters and the searched fields are kept. */
  get designsKey(): string {
    return this.body.designs ?? this.code;
  }

  /** Those of all tabs first. */
  get options(): Option[] {
    const common = this.shared.options ?? [];
    const own = this.body.options ?? [];
    return [...common, ...own.filter(option => !common.some(({ key }) => key === option.key))];
  }

  private isCommon = (key: string): boolean =>
    Boolean(this.shared.options?.some(option => option.key === key));

  private keep(values: Record<string, unknown>): void {
    const entries = Object.entries(values);
    const common = Object.fromEntries(entries.filter(([key]) => this.isCommon(key)));
    const own = Object.fromEntries(entries.filter(([key]) => !this.isCommon(key)));
    if (Object.keys(common).length) this.shared.chosen = { ...this.shared.chosen, ...common };
    this.chosen = { ...this.chosen, ...own };
  }

  private get template(): string {
    return this.shared.dialect === 'class' ? this.code.toLowerCase() : this.code;
  }

  /** How values are shown: as the server's fields say, and the list itself. */
  private describedBy(fields: ListFieldGroups | undefined): Pick<ListState, 'fields' | 'types' | 'words'> {
    const { types, words } = this.body.row;
    return {
      fields,
      types: {
        ...types,
        ...getFieldTypes(fields),
        ...(this.shared.opening.newest && { _cdate: 'moment' }),
      },
      words: { ...wordsIn(fields), ...this.memory.words, ...words },
    };
  }

  private set(change: Partial<ListState>): void {
    this.shown.change(change);
  }

  get context(): Ctx {
    return this.state.c;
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
      if (error instanceof Leave && !borrowed) return this.set({ phase: 'left', reasons });
      if (!(error instanceof Leave || error instanceof Unread)) throw error;
      shared.loading = undefined;
      return this.set({ phase: 'failed', reasons, foot: 'failed' });
    }
    for (const option of this.options)
      if (!(option.key in this.chosen || option.key in shared.chosen)) {
        this.keep({ [option.key]: await this.startOf(option) });
        this.renew();
      }
    this.loaded = true;
    await this.reload();
  }

  /** After a failure, or when an answer is overdue: whatever is still missing is asked for again. */
  retry = (): Promise<void> => {
    if (this.describing) this.described = false;
    if (this.loaded) return this.reload();
    this.shared.loading = undefined;
    return this.open();
  };

  /** A new object for each change, so that whoever draws from it draws again. */
  private renew(change: Partial<Ctx> = {}): void {
    this.common = this.shared.chosen;
    const chosen = { ...this.chosen, ...this.common };
    this.set({ c: { ...this.state.c, chosen, ...change } });
    const asked = this.partsOf(this.options).findLast(part => part.period !== undefined)?.period;
    const period = asked ?? this.period;
    const other = period === 'all' || period === Number(data.donem_kodu) ? undefined : period;
    if (other !== this.state.c.period) this.set({ c: { ...this.state.c, period: other } });
  }
  private partsOf = (options: Option[]): Part[] => options.map(option => this.partOf(option));
  /** The values of all tabs' options that this tab has followed. */
  private common: Record<string, any> = {};

  private async startOf(option: Option): Promise<unknown> {
    if (option.key === PERIOD && this.period) return this.period;
    if (this.remembers(option) && this.memory.chosen && option.key in this.memory.chosen)
      return this.memory.chosen[option.key];
    const kept = option.kept ? await storage.get(this.keptKey(option)) : undefined;
    return kept ?? resolve(option.start, this.context);
  }
  private remembers = (option: Option): boolean =>
    this.shared.dialect === 'functional' && this.shared.opening.mode === 'list' && !option.part;
  private keptKey = (option: Option) => `list/${this.code}/${option.key}`;

  /** Field list, row design and the user's search fields: read beside the first page, until they have come once. */
  private async describe(): Promise<void> {
    const { memory, service } = this;
    this.described = true;
    this.describing = true;
    const [, stored, searched, words] = await Promise.all([
      memory.fields ?? this.readFields(),
      memory.design ? undefined : service.getListDesign(this.stateKey),
      memory.searched ?? this.readSearched(),
      memory.words ?? this.readWords(),
    ]);
    this.describing = false;
    memory.searched = searched;
    memory.words = words;
    this.described = Boolean(memory.fields) || this.body.template === false;
    if (stored?.design) memory.design = stored.design;
    this.set({
      ...this.describedBy(memory.fields),
      design: this.design,
      searched: searched ?? [],
    });
    const { start } = savedFilters(memory.fields);
    if (!start || memory.filters || this.shared.opening.mode !== 'list' || this.shared.opening.newest) return;
    const values = await service.getSavedFilter(this.designsKey, start, this.body.templateParams);
    // The user may have filtered meanwhile.
    if (values && !memory.filters) this.filter(filtersOf(values), start);
  }

  /** For pages that can't do without the fields. `anyway`: also when an earlier try may still be answered. */
  describeAgain(anyway = false): void {
    if (anyway || !this.describing) this.ready = this.describe();
  }

  /** What the user may not see of the rows; nothing for whoever may see all. */
  private hidden(): Hidden | undefined {
    const amounts = hiddenAmounts(this.body.method, can);
    const own = Object.entries(this.body.row.hidden ?? {}).flatMap(([right, fields]) =>
      can(right) ? [] : (fields ?? []),
    );
    return own.length ? (field, row) => own.includes(field) || Boolean(amounts?.(field, row)) : amounts;
  }

  /** Filtering or sorting by a hidden amount would tell it. */
  private async fieldList(): Promise<ListFieldGroups | undefined> {
    const { template = this.template } = this.body;
    if (template === false) return undefined;
    const groups = await this.service.getFields(template, this.body.templateParams);
    const hidden = this.hidden();
    if (!Array.isArray(groups)) return groups;
    return groups.map(group => ({
      ...group,
      alanlar: group.alanlar?.filter(field => field && !hidden?.(nameOf(field))),
    }));
  }

  private async readWords(): Promise<Memory['words']> {
    const { formWords } = this.body.row;
    if (!formWords) return undefined;
    const [screen_name, screen_type] = formWords.template;
    const pages = resultOf<{ alanlar?: ListField[] }[]>(
      await this.service.call('sis_dinamik_ekran_getir', { screen_name, screen_type, params: {} }),
    );
    return pages && wordsIn([{ alanlar: pages.flatMap(page => page.alanlar ?? []) }], formWords.columns);
  }

  private async readSearched(): Promise<string[] | undefined> {
    const marks = await this.service.getSavedFilter(
      this.designsKey,
      `mobil.${this.designsKey}.filtrelerim`,
      this.body.templateParams,
    );
    return marks ? Object.keys(marks).filter(field => Number(marks[field]) === 2) : undefined;
  }

  /** The fields that a search looks into now. */
  searchedFields(): string[] {
    if (this.state.searched.length) return this.state.searched;
    const own = this.body.search;
    if (own?.length) return own;
    const hidden = this.hidden();
    return fieldsOf(this.body.row.design).filter(field => !this.state.types[field] && !hidden?.(field));
  }

  /** Who picks for a field looks for its code, whatever else the list searches by itself. */
  private fieldsToSearch(): string[] {
    const code = this.shared.opening.props.lookupCode;
    return [...new Set([...(code ? [String(code)] : []), ...this.searchedFields()])];
  }

  /** The options that the user has set to something else than the list starts with. */
  active(c: Ctx): { key: string; text: string; clear: () => void }[] {
    const startOf = (option: Option | undefined) => option && resolve(option.start, c);
    const hasPeriod = !this.period || this.options.some(({ key }) => key === PERIOD);
    const clear = () => {
      this.period = undefined;
      this.renew();
      void this.reload();
    };
    const period = hasPeriod ? [] : [{ key: PERIOD, text: `Dönem: ${this.period}`, clear }];
    const chosen = this.options.flatMap(option => {
      const value = c.chosen[option.key];
      const start = startOf(option);
      if (!isChosen(value) || String(value) === String(start ?? '')) return [];
      const other = this.options.find(({ key }) => key === option.or);
      const values = { [option.key]: start, ...(other && { [other.key]: startOf(other) }) };
      const text = [option.title, saidAs(value, this.choicesOf(option))].filter(Boolean).join(': ');
      return [{ key: option.key, text, clear: () => this.choose(values) }];
    });
    return [...period, ...chosen];
  }

  /** What the list leaves out from its start, though it has a choice for all: in words, and the choices that let it in. */
  get presets(): { text: string; all: Record<string, unknown> } {
    const c = this.context;
    const hiding = this.options.flatMap(option => {
      const value = String(c.chosen[option.key] ?? '');
      if (option.scope || !value || value !== String(resolve(option.start, c) ?? '')) return [];
      const choices = this.choicesOf(option);
      const all = choices.find(
        ([key]) => key !== value && (key === ALL || String(key).split(',').includes(value)),
      );
      return all
        ? [
            {
              text: `${translate._(option.title)}: ${translate._(saidAs(value, choices))}`,
              key: option.key,
              all: all[0],
            },
          ]
        : [];
    });
    return {
      text: hiding.map(({ text }) => text).join(', '),
      all: Object.fromEntries(hiding.map(({ key, all }) => [key, all])),
    };
  }

  choicesOf = (option: Option): Choice[] =>
    this.shared.offered?.get(option) ?? resolve(option.choices, this.context) ?? [];

  async readChoices(option: Option): Promise<Choice[]> {
    const choices = (await option.read?.(this.context)) ?? [];
    this.shared.offered = new Map(this.shared.offered).set(option, choices);
    return choices;
  }

  private partOf(option: Option): Part {
    const value = this.context.chosen[option.key];
    if (option.part) return value === undefined ? {} : option.part(value, this.context);
    return optionPart(option, value, this.choicesOf(option), this.shared.dialect);
  }

  /**
   * For a text that the usual fields don't hold: all that the rows show, as far as the server knows these fields.
   * Nothing where that says no more. Whoever has chosen where to search finds there what the rows say in words, and other
   * spellings.
   */
  private widerFields(): string[] | undefined {
    const { search, searched, design, fields, words } = this.state;
    if (!search.trim() || this.scanned || this.body.searchBy) return undefined;
    if (searched.length)
      return searched.some(name => words[name]) || hasOtherWays(search) ? searched : undefined;
    const known = plainFields(fields).map(nameOf);
    const usual = this.fieldsToSearch();
    const all = [...new Set([...usual, ...fieldsOf(design).filter(field => known.includes(field))])];
    return all.length > usual.length || hasOtherWays(search) ? all : undefined;
  }

  private widely(): Part | undefined {
    const { types, search, words } = this.state;
    const fields = this.widerFields()?.map(name => ({
      name,
      type: types[name],
      words: lettersOf(words[name]),
      several: typeof words[name] === 'function',
    }));
    return fields && wideSearch(search, fields);
  }

  /** Something above the rows leaves out others: what isn't found can be among them. */
  get isNarrowed(): boolean {
    return Object.values(this.parts).some(part => part.filters?.length);
  }

  /** The sum of all parts, in the order in which each kind of list sends them. `only`: in place of what was typed. */
  request(wide = false, only?: Part): ListRequest | undefined {
    const { body, shared, state } = this;
    const { dialect, opening } = shared;
    const { options } = this;
    const user: Part = {
      filters: state.filters.flatMap(({ field, value }) => typed(field, value, state.types, dialect)),
      sorts: state.sorts,
    };
    const text = state.search.trim();
    const fields = this.fieldsToSearch();
    const search =
      only ??
      (wide ? this.widely() : this.scanned) ??
      (text && body.searchBy
        ? body.searchBy(text, { fields, types: state.types }, this.context)
        : searchPart(text, fields, state.types));
    const base = resolve(body.base, this.context);
    const plain = this.partsOf(
      options.filter(option => !option.scope && !(option.untilFiltered && state.filters.length)),
    );
    const scope = this.partsOf(options.filter(option => option.scope));
    const others = Object.values(this.parts);
    const period: Part = { period: this.period };
    const opened = this.isTimed === false ? { ...opening.part, sorts: [] } : opening.part;
    const parts =
      dialect === 'class'
        ? [period, base, ...plain, user, ...scope, ...others, opened]
        : [period, user, ...plain, ...scope, ...others, base, opened];
    // The user's order comes before the one that the list starts with.
    const first = state.sorts.length ? user : opening.newest && this.isTimed !== false && opened;
    const ordered = first ? parts.map(part => (part === first ? part : { ...part, sorts: [] })) : parts;
    return sum([...ordered, search], dialect);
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
  private reading: Promise<void> = Promise.resolve();

  /** Rows of the same query stay in view until the new ones are there. */
  private async read(run: number, quietly: boolean): Promise<void> {
    if (!this.described) this.ready = this.describe();
    this.made = this.seen === changes.count() ? undefined : changes.made();
    this.seen = changes.count();
    this.offset = 0;
    this.wide = this.wantsWide;
    this.answered = '';
    const same = this.asked === this.signature();
    const keeps = same && this.state.rows.length;
    this.set({
      added: -1,
      ...(keeps ? { refreshing: true } : { rows: [], phase: 'first', foot: 'loading' }),
    });
    // What the user typed is asked for as the fields want it, or once more when they are known.
    if ((this.state.search || this.state.filters.length) && !(await inTime(this.ready, DESCRIBED_MS)))
      void this.ready.then(() => this.show());
    if (run === this.run) await this.page(run, quietly && !!keeps);
  }

  async more(): Promise<void> {
    if (this.state.phase !== 'ready' || this.state.refreshing || this.state.foot === 'loading') return;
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

  /** Comes (back) into view: reads again when something was stored meanwhile or the query is another one. */
  show(): void {
    if (!this.opened) {
      this.opened = true;
      void this.open();
      return;
    }
    if (!this.asked) return;
    if (this.common !== this.shared.chosen) this.renew();
    const { selected, c } = this.state;
    // Colleagues have gone on while nobody looked. What is being picked stays as it is.
    const isOld = Date.now() - this.readAt > OLD_MS && selected === c.opening.chosen;
    if (this.seen !== changes.count() || this.asked !== this.signature()) void this.reload();
    else if (isOld) void this.reload(true);
  }

  private signature = (): string =>
    JSON.stringify(this.request(), (_, v) => (typeof v === 'bigint' ? `${v}n` : v)) ?? 'none';

  private async meant(): Promise<Row[]> {
    const condition = !this.scanned && this.body.meant?.(this.state.search.trim());
    const request = condition && this.request(false, { filters: [condition] });
    return (request && rowsOf(await this.service.page(this.body.method, request, PAGE, 0))) || [];
  }

  private async page(run: number, quietly = false): Promise<void> {
    const { offset } = this;
    const first = offset === 0;
    // What is shown is read again as a whole: whoever has changed a record far down goes on there.
    const limit = first ? Math.max(PAGE, Math.ceil(this.state.rows.length / PAGE) * PAGE) : PAGE;
    const request = this.request(this.wide);
    this.asked = this.signature();
    if (!request) return this.set({ phase: 'ready', rows: [], foot: 'end', refreshing: false });
    const [answer, meant] = await Promise.all([
      this.service.page(this.body.method, request, limit, offset, quietly),
      first ? this.meant() : [],
    ]);
    if (first) await inTime(this.ready, DESCRIBED_MS);
    if (run !== this.run) return;
    if (this.shared.opening.newest && this.isTimed === undefined && answer.state !== 'unknown') {
      this.isTimed = !!rowsOf(answer)?.length;
      if (answer.state === 'refused') infoPanel.takeBack(answer.reasons.join('\n'));
      // Then in its own order: whoever looks for his record must not take it for lost.
      if (!this.isTimed) return this.page(run);
    }
    // A server that doesn't let itself be searched so widely has answered already: there is nothing.
    const denied = answer.state === 'refused' && first && this.wide;
    if (denied && this.wantsWide) {
      this.wide = this.wantsWide = false;
      return this.page(run, quietly);
    }
    if (answer.state !== 'done' && quietly) return this.set({ refreshing: false });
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
    if (first && !page.length && !meant.length && !this.wide && this.widely()) {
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
      hasOthers: !this.wide && !!this.widely(),
      sought: (this.wide && !denied && this.widerFields()) || (this.scanned ? [] : this.fieldsToSearch()),
      ...(first && {
        c: { ...this.state.c, reads: this.state.c.reads + 1 },
        added: hasKey(this.made) ? next.findIndex(({ _key }) => sameKey(_key, this.made)) : -1,
      }),
    });
    // A field that knew no such code has said so before it opened this list.
    if (next.length && this.state.search) infoPanel.takeBack('Kayıt bulunamadı.');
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
    const { same } = this.body.row;
    const rows = page.filter(row => {
      const id = same ? same(row) : keyText(row._key);
      if (id && known.has(id)) return false;
      known.add(id);
      return true;
    });
    return this.veiled(rows);
  }

  /** Without what the user may not see. */
  private veiled(rows: Row[]): Row[] {
    const hidden = this.hidden();
    if (!hidden) return rows;
    return rows.map(row => {
      const fields = Object.keys(row).filter(field => hidden(field, row));
      this.unseen.set(this.idOf(row), Object.fromEntries(fields.map(field => [field, row[field]])));
      return { ...row, ...Object.fromEntries(fields.map(field => [field, ''])) };
    });
  }

  /**
   * A read code restricts the list until the search field is emptied or holds another text. One that was typed can
   * be any other number as well.
   */
  async scan(code: string, mode = this.body.scan?.modes?.[0] ?? '', typed = false): Promise<void> {
    const { scan } = this.body;
    if (!scan) return;
    const query = ++this.queries;
    this.wantsWide = false;
    this.set({ search: code });
    if (this.shared.opening.props.isRowChange) this.scannedAs = scan.picks?.(code);
    const found = await scan.find(code, mode, this.context);
    if (query !== this.queries) return;
    let reason = scan.none ?? 'Barkod bulunamadı !';
    this.scanned = undefined;
    if (typeof found === 'string') reason = found;
    else {
      this.scanned = found;
      await this.reload();
    }
    let missing = typeof found === 'string' || !this.state.rows.length;
    if (typed && missing && query === this.queries && this.state.foot !== 'failed') {
      // It was a text after all.
      this.scanned = undefined;
      await this.reload();
      missing = !this.state.rows.length;
    }
    if (query !== this.queries || this.state.foot === 'failed') return;
    if (!missing) return infoPanel.takeBack(reason);
    infoPanel.updatePanel(reason, 'Warning');
    void missSound();
  }

  search(text: string): void {
    const value = text.trim();
    const failed = this.state.foot === 'failed';
    if (value === this.state.search.trim() && !failed) return;
    const { scan } = this.body;
    if (scan && (CODE.test(value) || scan.codes?.test(value))) return void this.scan(value, undefined, true);
    this.queries++;
    this.scanned = undefined;
    this.wantsWide = false;
    this.set({ search: text });
    void this.reload();
  }

  /** Until another text is typed. */
  searchOthers = (): void => {
    this.wantsWide = true;
    // These are other rows: the list begins anew.
    this.asked = '';
    void this.reload();
  };

  filter(filters: UserFilter[], filterName = ''): void {
    if (this.shared.opening.mode === 'list') Object.assign(this.memory, { filters, filterName });
    this.set({ filters, filterName });
    void this.reload();
  }

  sort(sorts: UserSort[]): void {
    if (this.shared.opening.mode === 'list') this.memory.sorts = sorts;
    this.set({ sorts });
    void this.reload();
  }

  /** The values of the options' page, all at once: one load. */
  choose(values: Record<string, unknown>): void {
    this.keep(values);
    this.renew();
    const remembered = Object.entries(values).filter(([name]) =>
      this.options.some(option => option.key === name && this.remembers(option)),
    );
    this.memory.chosen = { ...this.memory.chosen, ...Object.fromEntries(remembered) };
    for (const option of this.options)
      if (option.kept && option.key in values)
        storage.set(this.keptKey(option), String(values[option.key] ?? '')).catch(() => {});
    this.show();
  }

  /** Stores which fields the search looks into. */
  async searchIn(fields: string[], offered: string[]): Promise<boolean> {
    const marks = this.shared.dialect === 'class' ? ['2', '3'] : [2, 3];
    const kart = Object.fromEntries(
      offered.map(field => [field, fields.includes(field) ? marks[0] : marks[1]]),
    );
    const name = `mobil.${this.designsKey}.filtrelerim`;
    const saved = await this.service.saveListScreenDesign(
      this.designsKey,
      name,
      kart,
      this.body.templateParams,
    );
    if (saved.state !== 'done') return false;
    this.memory.searched = fields;
    this.set({ searched: fields });
    if (this.state.search) this.show();
    return true;
  }

  readSaved = (name: string) => this.service.getSavedFilter(this.designsKey, name, this.body.templateParams);

  /** Keeps the conditions under a name, for this user on every device. */
  async saveFilter(name: string, filters: UserFilter[]): Promise<boolean> {
    const kart = Object.fromEntries(filters.map(({ field, value }) => [field, value]));
    const saved = await this.service.saveListScreenDesign(
      this.designsKey,
      name,
      kart,
      this.body.templateParams,
    );
    if (saved.state === 'done') await this.readFields();
    return saved.state === 'done';
  }

  /** Takes the saved filter away, and out of the list when it is the one in force. */
  async deleteFilter(name: string): Promise<boolean> {
    const answer = await this.service.deleteListScreenDesign(this.designsKey, name, this.body.templateParams);
    if (answer.state === 'done') {
      if (answer.reply.msg) infoPanel.updatePanel(answer.reply.msg, 'Success');
      await this.readFields();
      if (this.state.filterName === name) this.filter([]);
    }
    return answer.state === 'done';
  }

  /** By these the list can be sorted and filtered. The saved filters stand in the first one. */
  private async readFields(): Promise<void> {
    const fields = await this.fieldList();
    if (!fields) return;
    this.memory.fields = fields;
    this.set(this.describedBy(fields));
  }

  takeDesign(design: RowDesign): void {
    this.memory.design = design;
    this.set({ design });
  }

  idOf = (row: Row): string => this.body.row.same?.(row) ?? keyText(row._key);
  asNow = (row: Row): Row => this.state.rows.find(one => this.idOf(one) === this.idOf(row)) ?? row;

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
    const found = await this.find(row, this.request(false, {}));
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
    const all = sum([{ period: this.period }, resolve(this.body.base, this.context), opening.part], dialect);
    const found = await this.find(row, all && { ...all, filters: [] });
    return found && (found[0] ?? null);
  }

  isIn = (rows: Row[], row: Row): boolean => rows.some(one => this.idOf(one) === this.idOf(row));
  isSelected = (row: Row): boolean => this.isIn(this.state.selected, row);

  /** What is handed over of the selected rows: where all take a quantity, those that have one. */
  pickedOf = (selected: Row[]): Row[] =>
    this.body.pick?.fill ? selected.filter(row => toBig(row.selectedMiktar)?.gt(0)) : selected;

  /** As it is handed over: a line that goes back keeps its price, also where whoever picks it may not see it. */
  whole = (row: Row): Row => ({ ...row, ...this.unseen.get(this.idOf(row)) });

  /** Ticks a row or takes the tick away; the order of ticking stays. */
  toggle(row: Row): void {
    const others = this.state.selected.filter(item => this.idOf(item) !== this.idOf(row));
    const ticked = others.length < this.state.selected.length;
    const start = () => ({
      ...picked(row, this.shared.opening.props),
      ...this.body.pick?.count?.(row, this.context),
    });
    this.set({ selected: ticked ? others : [...others, start()] });
    if (!ticked && this.scanned) void this.pickAsScanned(row);
  }

  /** What was chosen by hand before that is known stays. */
  private async pickAsScanned(row: Row): Promise<void> {
    const ticked = this.state.selected.at(-1);
    const { _key, ...values } = (await this.scannedAs) ?? {};
    if (sameKey(_key, row._key) && this.state.selected.some(item => item === ticked))
      this.adjust(row, values);
  }

  /** Whether quantity, unit and discount are entered beside the ticked row. */
  takesCount = (row: Row): boolean =>
    takesCount(row, this.shared.opening.props) || Boolean(this.body.pick?.count?.(row, this.context));

  /** What the user enters beside a ticked row: quantity, unit, discount. */
  adjust(row: Row, values: Partial<Row>): void {
    const id = this.idOf(row);
    this.set({
      selected: this.state.selected.map(item => (this.idOf(item) === id ? { ...item, ...values } : item)),
    });
  }

  async delete(row: Row, params: unknown = '', told?: string): Promise<void> {
    const { remove } = this.body;
    const key = remove?.key ? remove.key(row) : row._key;
    if (remove && key !== undefined) await this.send(row, remove.method, { key, params }, undefined, told);
  }

  /** Without an answer the record tells whether it was done; nothing is sent again. */
  private async send(
    row: Row,
    method: string,
    args: Params,
    is = doneBy(args),
    told?: string,
  ): Promise<boolean> {
    const fate = await whileSending(
      deliver({
        now: () => ({}),
        mark: async () => {},
        send: () => this.service.call(method, args),
        find: async () => {
          const now = is(row) ? undefined : await this.record(row);
          return { own: now !== undefined && is(now) ? [now ?? {}] : [] };
        },
        ask: async () => undefined,
      }),
    );
    const isStored = fate.state === 'stored';
    if (isStored) {
      const { unheard, reply } = fate;
      const said = unheard ? (hasKey(unheard._key) ? 'Kayıt güncellendi.' : 'Kayıt silindi.') : reply.msg;
      const news = told && (!said || PLAIN.test(said)) ? told : said;
      if (news) infoPanel.updatePanel(news, 'Success');
      changes.note();
    }
    if (fate.state !== 'unsent') await this.reload();
    if (fate.state === 'unknown') infoPanel.updatePanel('Yanıt gelmedi: yapıldı mı, listeye bakın.', 'Error');
    return isStored;
  }
}

/** "Kayıt güncellendi." */
const PLAIN = /^Kayıt \S+$/;

/** How a record shows that a change was done: it has what was sent or, where that was no record, it is gone. */
const doneBy =
  ({ kart }: Params) =>
  (now: Row | null): boolean => {
    if (!kart) return !now;
    const sent = Object.entries(kart).filter(([name]) => name !== '_key' && now && name in now);
    return sent.length > 0 && sent.every(([name, value]) => same(value, now![name]));
  };

export const isChosen = (value: unknown): boolean =>
  Array.isArray(value)
    ? value.length > 0
    : value !== undefined && value !== null && value !== '' && value !== false;

/** A switch that is on says it by its name alone. */
function saidAs(value: unknown, choices: Choice[]): string {
  if (value === true) return '';
  const text = (one: unknown) => choices.find(([key]) => String(key) === String(one))?.[1];
  if (!Array.isArray(value)) return text(value) ?? String(value);
  return value.length === 1 && text(value[0]) ? text(value[0])! : String(value.length);
}

export const hasVariants = (row: Row): boolean => Number(row.ozelliksayisi) > 0;
/** Goods and services are picked with a quantity; what comes in variants gets its quantities there. */
const isCounted = (row: Row): boolean =>
  ('ozelliksayisi' in row && !hasVariants(row)) || 'hizmetkartkodu' in row;

const takesCount = (row: Row, props: Record<string, any>): boolean =>
  Boolean(props.isRowChange) && (isCounted(row) || Boolean(props.isLotList));

function picked(row: Row, props: Record<string, any>): Row {
  const item: Row = { ...row, selected: true };
  if (isCounted(row)) {
    item.birimList = [...(row.birim_listesi ?? [])];
    item.selectedBirim = row.anabirimkey;
    item.selectedMiktar = 1;
  } else if (props.isLotList) item.selectedMiktar = 1;
  return item;
}

/** A saved filter's values, without the empty ones. */
export const filtersOf = (values: Record<string, unknown>): UserFilter[] =>
  Object.entries(values)
    .filter(
      ([field, value]) =>
        field !== '__tablotercihleri' && value !== '' && value !== null && value !== undefined,
    )
    .map(([field, value]) => ({ field, value: String(value) }));
