import { infoPanel } from '@/core/infoPanel';
import { toJson } from '@/core/json';
import { hasKey, keyText, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import { savedChanges } from '@/core/savedChanges';
import { isDoneWithin } from '@/core/timeout';
import { resultOf, rowsOf } from '@/core/webservice';
import { savedFilterChoices } from '@/framework/rows/listFields';
import type { RowDesign } from '@/framework/rows/rowDesign';
import { playErrorSound } from '@/platform/sound';
import { type ColumnInfo, ListColumns } from './listColumns';
import { type ListMemory, listMemoryOf, type UserFilter, type UserSort } from './listMemory';
import { filtersFromValues, ListPreferences, type PreferenceInfo, storageNameOf } from './listPreferences';
import { ListQuery } from './listQuery';
import { type ListRequest, mergeParts, PAGE_SIZE } from './listRequest';
import { type ListService, listService } from './listService';
import { OptionValues, type SharedOptions } from './optionValues';
import { checkRights, hasRight } from './rights';
import { RowSelection, type SelectionState } from './rowSelection';
import { createDoneCheck, sendRowChange } from './sendRowChange';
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
  resolveValue,
} from './types';

/** What all tabs of an opened list share. */
export interface OpenedList extends SharedOptions {
  componentId: string;
  screenParams: ListParams;
  dialect: Dialect;
  loaded?: any;
  load?: (list: ListContext) => Promise<any>;
  /** The one run of `load`, whichever tab asked first. */
  loadPromise?: Promise<any>;
}

/** What an open list shows: its rows, and what its parts (columns, designs, ticks) know. */
export interface ListState extends ColumnInfo, PreferenceInfo, SelectionState {
  /** first: nothing to show yet; failed and refused: `reasons` say why, and there is another try. */
  phase: 'first' | 'ready' | 'failed' | 'noRight' | 'left';
  reasons: string[];
  rows: Row[];
  /** The row of what the user has just added: it can stand anywhere. -1: none. */
  addedIndex: number;
  /** What stands below the rows. */
  nextPage: 'more' | 'loading' | 'failed' | 'end';
  /** The rows shown are being read again. */
  isRefreshing: boolean;
  searchText: string;
  /** The fields in which it was looked for. */
  searchedIn: string[];
  /** It can stand in others, too. */
  canSearchMore: boolean;
  filters: UserFilter[];
  filterName: string;
  sorts: UserSort[];
  /** What a definition's functions work with. */
  list: ListContext;
}

/** Rows don't wait longer for what is said about them: their types, the user's design. It is taken in when it comes. */
const FIELDS_TIMEOUT_MS = 2500;

/** An action doesn't wait longer to hear whether its row is still true. */
const ROW_TIMEOUT_MS = 5000;

/** Rows that are older are read anew when somebody comes back to them. */
const MAX_AGE_MS = 5 * 60_000;

/** What scanners type: only digits, and more of them than other numbers have. */
const SCANNED_CODE = /^\d{8,}$/;

/**
 * One open list (or one tab of it). It opens the list, takes what the user wants of it, reads its rows page by page, and
 * changes them on the server. What the user has chosen, ticked and saved, what is known of the columns, and the request
 * that follows from all this belong to its parts, each in a file of its own.
 */
export class ListModel {
  /** Whoever shows the list follows this. */
  readonly stateCell: Observable<ListState>;
  readonly rights: Record<keyof Rights, boolean>;
  readonly options: OptionValues;
  readonly selection: RowSelection;
  readonly preferences: ListPreferences;
  readonly query: ListQuery;
  private readonly columns: ListColumns;
  private readonly memory: ListMemory;

  private isOpened = false;
  private openNumber = 0;
  /** `load` and the options' first values are there. */
  private isLoaded = false;
  /** Whether columns and designs have been read; `asked`: an answer is awaited. */
  private fieldsState: 'no' | 'asked' | 'yes' = 'no';
  /** Resolves when they have been read. */
  private fieldsPromise: Promise<void> = Promise.resolve();

  /** Raised with every search: a code that is still being looked up may be overtaken. */
  private searchNumber = 0;
  private scannedQuantity: Promise<Partial<Row> | undefined> | undefined;
  /**
   * The search looks into all fields that are shown: the usual ones held nothing of what was typed, or the user wants
   * it.
   */
  private isWideSearch = false;
  private wantsWideSearch = false;

  /** Raised with every read from the first page: rows that an older read still brings are dropped. */
  private readNumber = 0;
  private currentRead: Promise<void> = Promise.resolve();
  private offset = 0;
  private readAt = Date.now();
  /** The query of the rows shown. */
  private shownSignature = '';
  /** The rows of the last page, as it came. */
  private lastPageIds = '';
  /** The rows shown, by `idOf`. */
  private shownIds = new Set<string>();
  /** The values that the user may not see, by row. */
  private readonly hiddenValues = new Map<string, Row>();
  /** How often this app had stored something when the rows were read. */
  private changesSeen = savedChanges.count();
  /** Key of the record that the user has added since the read before. */
  private addedKey: unknown;

  constructor(
    /** A tab that borrows a list brings that one's own `load`. */
    readonly body: ListBody<any, any> & Pick<ListDefinition<any, any>, 'load'>,
    readonly code: string,
    readonly openedList: OpenedList,
    private readonly service: ListService = listService,
    tabLabel?: string,
  ) {
    const { screenParams, dialect } = openedList;
    const { fieldListCode = dialect === 'class' ? code.toLowerCase() : code } = body;
    const context = () => this.context;
    this.rights = checkRights(body.rights);
    this.memory = listMemoryOf(storageNameOf(body, code, screenParams));
    this.columns = new ListColumns(body, fieldListCode, screenParams, service, this.memory);
    this.preferences = new ListPreferences(body, code, openedList, service, this.memory);
    this.options = new OptionValues(
      body,
      code,
      openedList,
      this.memory,
      context,
      screenParams.fiscalPeriod,
      () => {
        this.updateContext();
        this.ensureUpToDate();
      },
    );
    this.query = new ListQuery(body, openedList, this.columns, this.options, () => this.state);
    const own = screenParams.mode === 'list' && !screenParams.newestFirstWith ? this.memory : {};
    this.stateCell = new Observable<ListState>({
      phase: 'first',
      reasons: [],
      rows: [],
      addedIndex: -1,
      nextPage: 'loading',
      isRefreshing: false,
      searchText: screenParams.searchText,
      searchedIn: [],
      canSearchMore: false,
      filters: own.filters ?? [],
      filterName: own.filterName ?? '',
      sorts: own.sorts ?? [],
      selected: screenParams.sharedSelection?.get().length
        ? screenParams.sharedSelection.get()
        : screenParams.selectedRows,
      ...this.columns.current,
      ...this.preferences.current,
      list: {
        componentId: openedList.componentId,
        dialect,
        screenParams,
        rights: this.rights,
        loadedData: {},
        optionValues: openedList.optionValues,
        tabLabel,
        fiscalPeriod: screenParams.fiscalPeriod,
        readCount: 0,
        hasRight: hasRight,
        setRequestPart: (owner, part) => {
          this.query.headerParts = { ...this.query.headerParts, [owner]: part };
          this.ensureUpToDate();
        },
        setOptions: values => this.options.setValues(values),
        reload: () => void this.reload(),
        sendRowChange: (row, method, args, is, told) => this.sendRowChange(row, method, args, is, told),
        // The screen puts its own in place of these.
        describeRow: () => '',
        confirmAndRemove: async () => {},
        openRowDesigner: () => {},
        openRecord: () => {},
        canOpenRecord: () => false,
        openRowMenu: () => {},
      },
    });
    this.stateCell.watch(() => screenParams.sharedSelection?.set(this.state.selected));
    this.selection = new RowSelection(this.stateCell, body.pick, this.idOf, context, () =>
      this.query.scannedPart ? this.scannedQuantity : undefined,
    );
  }

  get state(): ListState {
    return this.stateCell.get();
  }

  get context(): ListContext {
    return this.state.list;
  }

  private update(change: Partial<ListState>): void {
    this.stateCell.change(change);
  }

  /** Comes (back) into view: reads again when something was stored meanwhile or the query is another one. */
  ensureUpToDate(): void {
    if (!this.isOpened) {
      this.isOpened = true;
      void this.startLoading();
      return;
    }
    if (!this.shownSignature) return;
    if (this.options.isOutdated) this.updateContext();
    const { selected, list } = this.state;
    // Colleagues have gone on while nobody looked. What is being picked stays as it is.
    const isOld = Date.now() - this.readAt > MAX_AGE_MS && selected === list.screenParams.selectedRows;
    if (this.changesSeen !== savedChanges.count() || this.shownSignature !== this.query.signature())
      void this.reload();
    else if (isOld) void this.reload(true);
  }

  private startLoading(): Promise<void> {
    this.currentRead = this.load();
    return this.currentRead;
  }

  private async load(): Promise<void> {
    const { openedList, body } = this;
    const mine = ++this.openNumber;
    if (!this.rights.list && openedList.dialect === 'functional') return this.update({ phase: 'noRight' });
    this.update({ phase: 'first', nextPage: 'loading' });
    let borrowed = false;
    try {
      openedList.loadPromise ??= openedList.load?.(this.context) ?? Promise.resolve(undefined);
      const loadedData = await openedList.loadPromise;
      if (mine !== this.openNumber) return;
      this.updateContext({ loadedData });
      borrowed = body.load !== undefined && body.load !== openedList.load;
      if (borrowed)
        this.updateContext({ loadedData: { ...(await body.load!(this.context)), ...loadedData } });
      if (mine !== this.openNumber) return;
    } catch (error) {
      if (mine !== this.openNumber) return;
      const reasons = [(error as Error).message];
      // A tab that can't be used leaves the others alone.
      if (error instanceof ListUnavailable && !borrowed) return this.update({ phase: 'left', reasons });
      if (!(error instanceof ListUnavailable || error instanceof ListNotLoaded)) throw error;
      openedList.loadPromise = undefined;
      return this.update({ phase: 'failed', reasons, nextPage: 'failed' });
    }
    await this.options.setInitialValues(() => this.updateContext());
    this.isLoaded = true;
    const { searchText } = openedList.screenParams;
    // What a field has opened it with can be the code on a box.
    const isCode = !this.searchNumber && this.body.scan && SCANNED_CODE.test(searchText);
    await (isCode ? this.searchByCode(searchText, undefined, true) : this.reload());
  }

  /** A new object for each change, so that whoever draws from it draws again. */
  private updateContext(change: Partial<ListContext> = {}): void {
    this.update({ list: { ...this.state.list, optionValues: this.options.readValues(), ...change } });
    // The options need each other's values to say which period is asked for.
    const { fiscalPeriod } = this.options;
    if (fiscalPeriod !== this.state.list.fiscalPeriod)
      this.update({ list: { ...this.state.list, fiscalPeriod } });
  }

  /** After a failure, or when an answer is overdue: whatever is still missing is asked for again. */
  retry = (): Promise<void> => {
    if (this.fieldsState === 'asked') this.fieldsState = 'no';
    if (this.isLoaded) return this.reload();
    this.openedList.loadPromise = undefined;
    return this.startLoading();
  };

  /** For pages that can't do without the fields. `anyway`: also when an earlier try may still be answered. */
  readFieldsAgain(evenIfPending = false): void {
    if (evenIfPending || this.fieldsState !== 'asked') this.fieldsPromise = this.readFieldsAndPreferences();
  }

  /** Columns and saved designs are read beside the first page, until they have come once. */
  private async readFieldsAndPreferences(): Promise<void> {
    this.fieldsState = 'asked';
    await Promise.all([
      this.columns.loadMissing().then(() => this.update(this.columns.current)),
      this.preferences.loadMissing().then(() => this.update(this.preferences.current)),
    ]);
    this.fieldsState = this.columns.isRead ? 'yes' : 'no';
    await this.applyInitialFilter();
  }

  /** The user can have saved a filter as the one to begin with. */
  private async applyInitialFilter(): Promise<void> {
    const { mode, newestFirstWith } = this.openedList.screenParams;
    const { initial } = savedFilterChoices(this.state.fields);
    if (!initial || this.memory.filters || mode !== 'list' || newestFirstWith) return;
    const values = await this.preferences.fetchFilter(initial);
    // The user may have filtered meanwhile.
    if (values && !this.memory.filters) this.setFilters(filtersFromValues(values), initial);
  }

  setDesign(design: RowDesign): void {
    this.memory.design = design;
    this.update({ design });
  }

  setFilters(filters: UserFilter[], filterName = ''): void {
    if (this.openedList.screenParams.mode === 'list') Object.assign(this.memory, { filters, filterName });
    this.update({ filters, filterName });
    void this.reload();
  }

  /** Keeps the conditions under a name, for this user on every device. */
  async saveFilter(name: string, filters: UserFilter[]): Promise<boolean> {
    const isSaved = await this.preferences.saveFilter(name, filters);
    if (isSaved) await this.refreshFilterNames();
    return isSaved;
  }

  /** Takes the saved filter away, and out of the list when it is the one in force. */
  async deleteFilter(name: string): Promise<boolean> {
    const isDeleted = await this.preferences.deleteFilter(name);
    if (isDeleted) {
      await this.refreshFilterNames();
      if (this.state.filterName === name) this.setFilters([]);
    }
    return isDeleted;
  }

  /** The names of the saved filters come with the list's fields. */
  private async refreshFilterNames(): Promise<void> {
    await this.columns.readFields();
    this.update(this.columns.current);
  }

  setSorts(sorts: UserSort[]): void {
    if (this.openedList.screenParams.mode === 'list') this.memory.sorts = sorts;
    this.update({ sorts });
    void this.reload();
  }

  searchFor(text: string): void {
    const value = text.trim();
    const failed = this.state.nextPage === 'failed';
    if (value === this.state.searchText.trim() && !failed) return;
    const { scan } = this.body;
    if (scan && (SCANNED_CODE.test(value) || scan.typedCodePattern?.test(value)))
      return void this.searchByCode(value, undefined, true);
    this.searchNumber++;
    this.query.scannedPart = undefined;
    this.wantsWideSearch = false;
    this.update({ searchText: text });
    void this.reload();
  }

  /**
   * A read code restricts the list until the search field is emptied or holds another text. One that was typed can
   * be any other number as well.
   */
  async searchByCode(
    code: string,
    codeType = this.body.scan?.codeTypes?.[0] ?? '',
    isTyped = false,
  ): Promise<void> {
    const { scan } = this.body;
    if (!scan) return;
    const search = ++this.searchNumber;
    this.wantsWideSearch = false;
    this.update({ searchText: code });
    if (this.openedList.screenParams.props.isRowChange) this.scannedQuantity = scan.fetchQuantity?.(code);
    // What belongs to the list is still on its way: a code can need that.
    if (!this.isLoaded) await this.stateCell.until(() => this.isLoaded);
    const found = await scan.interpretCode(code, codeType, this.context);
    if (search !== this.searchNumber) return;
    let reason = scan.notFoundText ?? 'Barkod bulunamadı !';
    this.query.scannedPart = undefined;
    if (typeof found === 'string') reason = found;
    else {
      this.query.scannedPart = found;
      await this.reload();
    }
    let isMissing = typeof found === 'string' || !this.state.rows.length;
    if (isTyped && isMissing && search === this.searchNumber && this.state.nextPage !== 'failed') {
      // It was a text after all.
      this.query.scannedPart = undefined;
      await this.reload();
      isMissing = !this.state.rows.length;
    }
    if (search !== this.searchNumber || this.state.nextPage === 'failed') return;
    if (!isMissing) return infoPanel.removeMessage(reason);
    infoPanel.updatePanel(reason, 'Warning');
    void playErrorSound();
  }

  /** Also searches the other fields that are shown, until another text is typed. */
  searchAllFields = (): void => {
    this.wantsWideSearch = true;
    // These are other rows: the list begins anew.
    this.shownSignature = '';
    void this.reload();
  };

  /** Stores which fields the search looks into. */
  async saveSearchFields(fields: string[], allFields: string[]): Promise<boolean> {
    if (!(await this.preferences.saveSearchFields(fields, allFields))) return false;
    this.update({ userSearchFields: fields });
    if (this.state.searchText) this.ensureUpToDate();
    return true;
  }

  /**
   * Reads from the first page, and is over when the rows are there: a read that was overtaken waits for the newer one.
   * What is still opening will read what is wanted by then. `quietly`: where that fails the rows stay, without a word.
   */
  reload(quietly = false): Promise<void> {
    if (!this.isLoaded) return this.state.nextPage === 'failed' ? this.retry() : this.currentRead;
    const readNumber = ++this.readNumber;
    this.currentRead = this.readFirstPage(readNumber, quietly).then(() =>
      readNumber === this.readNumber ? undefined : this.currentRead,
    );
    return this.currentRead;
  }

  /** Rows of the same query stay in view until the new ones are there. */
  private async readFirstPage(readNumber: number, quietly: boolean): Promise<void> {
    if (this.fieldsState === 'no') this.fieldsPromise = this.readFieldsAndPreferences();
    this.addedKey = this.changesSeen === savedChanges.count() ? undefined : savedChanges.lastCreatedKey();
    this.changesSeen = savedChanges.count();
    this.offset = 0;
    this.isWideSearch = this.wantsWideSearch;
    this.lastPageIds = '';
    const same = this.shownSignature === this.query.signature();
    const keeps = same && this.state.rows.length;
    const { nextPage } = this.state;
    // The next page, which somebody has scrolled to, follows these rows.
    const wantsMore = keeps && (nextPage === 'loading' || nextPage === 'failed');
    this.update({
      addedIndex: -1,
      ...(keeps
        ? { isRefreshing: true, nextPage: wantsMore ? 'more' : nextPage }
        : { rows: [], phase: 'first', nextPage: 'loading' }),
    });
    // What the user typed is asked for as the fields want it, or once more when they are known.
    if (
      (this.state.searchText || this.state.filters.length) &&
      !(await isDoneWithin(this.fieldsPromise, FIELDS_TIMEOUT_MS))
    )
      void this.fieldsPromise.then(() => this.ensureUpToDate());
    if (readNumber === this.readNumber) await this.readPage(readNumber, quietly && !!keeps);
    if (wantsMore && readNumber === this.readNumber && this.state.nextPage === 'more') void this.loadMore();
  }

  async loadMore(): Promise<void> {
    const { readNumber } = this;
    // Nobody asks again for who has reached the end meanwhile.
    if (this.state.isRefreshing) await this.currentRead;
    if (readNumber !== this.readNumber || this.state.phase !== 'ready' || this.state.nextPage === 'loading')
      return;
    if (this.state.nextPage === 'end') return;
    this.update({ nextPage: 'loading' });
    await this.readPage(this.readNumber);
  }

  /** The next page once more: it failed, or is overdue. What the earlier try still brings is dropped. */
  retryLoadMore = (): void => {
    this.readNumber++;
    this.update({ nextPage: 'failed' });
    void this.loadMore();
  };

  private async fetchExactMatches(): Promise<Row[]> {
    const condition =
      !this.query.scannedPart && this.body.exactMatch?.(this.state.searchText.trim(), this.state.list);
    const request = condition && this.query.createRequest(false, { filters: [condition] });
    return (request && rowsOf(await this.service.fetchPage(this.body.method, request, PAGE_SIZE, 0))) || [];
  }

  private async readPage(readNumber: number, quietly = false): Promise<void> {
    const { offset } = this;
    const first = offset === 0;
    // What is shown is read again as a whole: whoever has changed a record far down goes on there.
    const limit = first
      ? Math.max(PAGE_SIZE, Math.ceil(this.state.rows.length / PAGE_SIZE) * PAGE_SIZE)
      : PAGE_SIZE;
    const request = this.query.createRequest(this.isWideSearch);
    this.shownSignature = this.query.signature();
    if (!request) return this.update({ phase: 'ready', rows: [], nextPage: 'end', isRefreshing: false });
    const [answer, exactMatches] = await Promise.all([
      this.service.fetchPage(this.body.method, request, limit, offset, quietly),
      first ? this.fetchExactMatches() : [],
    ]);
    if (first) await isDoneWithin(this.fieldsPromise, FIELDS_TIMEOUT_MS);
    if (readNumber !== this.readNumber) return;
    if (
      this.openedList.screenParams.newestFirstWith &&
      this.query.canSortByTime === undefined &&
      answer.state !== 'unknown'
    ) {
      this.query.canSortByTime = !!rowsOf(answer)?.length;
      if (answer.state === 'refused') infoPanel.removeMessage(answer.reasons.join('\n'));
      // Then in its own order: whoever looks for his record must not take it for lost.
      if (!this.query.canSortByTime) return this.readPage(readNumber);
    }
    // A server that doesn't let itself be searched so widely has answered already: there is nothing.
    const denied = answer.state === 'refused' && first && this.isWideSearch;
    if (denied && this.wantsWideSearch) {
      this.isWideSearch = this.wantsWideSearch = false;
      return this.readPage(readNumber, quietly);
    }
    if (answer.state !== 'done' && quietly) {
      this.offset = limit;
      return this.update({ isRefreshing: false });
    }
    if (answer.state !== 'done' && !denied) {
      const reasons = answer.state === 'refused' ? answer.reasons : [];
      const shown = this.state.rows.length > 0;
      // A missing right explains a refusal, but not a lost connection.
      const forbidden = answer.state === 'refused' && !this.rights.list;
      const phase = shown ? 'ready' : forbidden ? 'noRight' : 'failed';
      return this.update({ phase, reasons, nextPage: 'failed', isRefreshing: false });
    }
    const result = resultOf(answer);
    const page = Array.isArray(result) ? result : [];
    if (first && !page.length && !exactMatches.length && !this.isWideSearch && this.query.createWidePart()) {
      this.isWideSearch = true;
      return this.readPage(readNumber);
    }
    if (first) this.readAt = Date.now();
    // A server may give less at a time.
    this.offset = offset + Math.max(PAGE_SIZE, Math.min(limit, page.length));
    const next = this.takeNewRows([...exactMatches, ...page], first ? new Set() : this.shownIds);
    // Some lists give all their rows whatever page is asked for. While others add records, a page can hold only known
    // rows: that is no end.
    const answered = page.map(row => this.idOf(row) || toJson(row)).join();
    const isShort = page.length < limit && page.length % PAGE_SIZE > 0;
    const fits = isShort && (first || this.openedList.dialect === 'functional');
    const ended = !page.length || fits || answered === this.lastPageIds;
    this.lastPageIds = answered;
    this.update({
      phase: 'ready',
      reasons: [],
      isRefreshing: false,
      rows: first ? next : [...this.state.rows, ...next],
      nextPage: ended ? 'end' : 'more',
      canSearchMore: !this.isWideSearch && !!this.query.createWidePart(),
      searchedIn:
        (this.isWideSearch && !denied && this.query.wideSearchFields()) ||
        (this.query.scannedPart ? [] : this.query.searchFields()),
      ...(first && {
        list: { ...this.state.list, readCount: this.state.list.readCount + 1 },
        addedIndex: hasKey(this.addedKey) ? next.findIndex(({ _key }) => sameKey(_key, this.addedKey)) : -1,
      }),
    });
    // A field that knew no such code has said so before it opened this list: that held for its search only.
    if (next.length && (this.state.searchText || this.searchNumber))
      infoPanel.removeMessage('Kayıt bulunamadı.');
    if (first && !ended && hasKey(this.addedKey) && this.state.addedIndex < 0)
      void this.showAddedRow(this.addedKey, readNumber, request);
    // Nobody can scroll on where nothing was added.
    if (!ended && !next.length) await this.loadMore();
  }

  /** What was added stands on a later page: it comes to the front. */
  private async showAddedRow(key: unknown, readNumber: number, request: ListRequest): Promise<void> {
    const found = await this.service.fetchByKey(this.body.method, request, key);
    const rows = found && readNumber === this.readNumber ? this.takeNewRows(found, this.shownIds) : [];
    if (rows.length) this.update({ rows: [...rows, ...this.state.rows], addedIndex: 0 });
  }

  /** Rows move between pages while others add records: each is shown once. */
  private takeNewRows(page: Row[], known: Set<string>): Row[] {
    this.shownIds = known;
    const { identityOf } = this.body.row;
    const rows = page.filter(row => {
      const id = identityOf ? identityOf(row) : keyText(row._key);
      if (id && known.has(id)) return false;
      known.add(id);
      return true;
    });
    return this.hideForbiddenValues(rows);
  }

  /** Empties what the user may not see. */
  private hideForbiddenValues(rows: Row[]): Row[] {
    const hidden = this.columns.hiddenTest();
    if (!hidden) return rows;
    return rows.map(row => {
      const fields = Object.keys(row).filter(field => hidden(field, row));
      this.hiddenValues.set(this.idOf(row), Object.fromEntries(fields.map(field => [field, row[field]])));
      return { ...row, ...Object.fromEntries(fields.map(field => [field, ''])) };
    });
  }

  idOf = (row: Row): string => this.body.row.identityOf?.(row) ?? keyText(row._key);
  isAmong = (rows: Row[], row: Row): boolean => rows.some(one => this.idOf(one) === this.idOf(row));
  currentRow = (row: Row): Row => this.state.rows.find(one => this.idOf(one) === this.idOf(row)) ?? row;

  /** As it is handed over: a line that goes back keeps its price, also where whoever picks it may not see it. */
  withHiddenValues = (row: Row): Row => ({ ...row, ...this.hiddenValues.get(this.idOf(row)) });

  /** Rows that are this one by now; undefined when nobody can say. */
  private async fetchRow(row: Row, request: ListRequest | undefined): Promise<Row[] | undefined> {
    if (!request || !hasKey(row._key)) return undefined;
    const found = await this.service.fetchByKey(this.body.method, request, row._key, ROW_TIMEOUT_MS);
    return found && this.hideForbiddenValues(found).filter(one => this.idOf(one) === this.idOf(row));
  }

  /**
   * The row as the server has it by now, which the list then shows as well, whatever was searched for. Null: it is no
   * longer in this list; undefined: nobody can say.
   */
  async refreshRow(row: Row): Promise<Row | null | undefined> {
    const found = await this.fetchRow(row, this.query.createRequest(false, {}));
    if (!found) return undefined;
    const [now] = found;
    if (now) {
      this.update({ rows: this.state.rows.map(one => (this.idOf(one) === this.idOf(row) ? now : one)) });
      return now;
    }
    // Not every server finds a row by its key.
    await this.reload();
    if (this.state.nextPage === 'failed') return undefined;
    return this.state.rows.find(one => this.idOf(one) === this.idOf(row)) ?? null;
  }

  /** The same, also where its new state has taken it out of this list: null only when it is gone. */
  private async fetchRecord(row: Row): Promise<Row | null | undefined> {
    const listed = await this.refreshRow(row);
    if (listed !== null) return listed;
    const { dialect, screenParams } = this.openedList;
    const all = mergeParts(
      [
        { fiscalPeriod: this.options.openedForPeriod },
        resolveValue(this.body.baseRequest, this.context),
        screenParams.requestPart,
      ],
      dialect,
    );
    const found = await this.fetchRow(row, all && { ...all, filters: [] });
    return found && (found[0] ?? null);
  }

  private sendRowChange(
    row: Row,
    method: string,
    args: Params,
    isDone = createDoneCheck(args),
    successText?: string,
  ): Promise<boolean> {
    return sendRowChange({
      row,
      send: () => this.service.call(method, args),
      fetchRow: () => this.fetchRecord(row),
      isDone,
      rowName: this.context.describeRow(row),
      successText,
      reload: () => this.reload(),
    });
  }
}
