import { infoPanel } from '@/core/infoPanel';
import { toJson } from '@/core/json';
import { hasKey, keyText, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import { hasRight } from '@/core/rights';
import { savedChanges } from '@/core/savedChanges';
import { isDoneWithin } from '@/core/timeout';
import { resultOf, rowsOf } from '@/core/webservice';
import { savedFilterChoices } from '@/framework/rows/listFields';
import type { RowDesign } from '@/framework/rows/rowDesign';
import { playErrorSound } from '@/platform/sound';
import { ListColumns } from './listColumns';
import { type ListMemory, listMemoryOf, type UserFilter, type UserSort } from './listMemory';
import { filtersFromValues, ListPreferences, storageNameOf } from './listPreferences';
import { ListQuery } from './listQuery';
import { type ListRequest, mergeParts, PAGE_SIZE } from './listRequest';
import { type ListService, listService } from './listService';
import { createListState, type ListState, type OpenedList } from './listState';
import { OptionValues } from './optionValues';
import { checkRights } from './rights';
import { RowSelection } from './rowSelection';
import { createDoneCheck, sendRowChange } from './sendRowChange';
import {
  type ListBody,
  type ListContext,
  type ListDefinition,
  ListNotLoaded,
  ListUnavailable,
  type Params,
  type Rights,
  type Row,
  type RowChangeOptions,
  resolveValue,
} from './types';

/** Rows don't wait longer for the field list and the user's design. These are applied when they come. */
const FIELDS_TIMEOUT_MS = 2500;

/** An action doesn't wait longer for the present state of its row. */
const ROW_TIMEOUT_MS = 5000;

/** Rows that are older are read again when the user comes back to them. */
const MAX_AGE_MS = 5 * 60_000;

/** More rows aren't selected at once. */
const MAX_SELECTED = 1000;

/** A typed text that can be a scanned code: digits only, and more than other numbers have. */
const SCANNED_CODE = /^\d{8,}$/;

/**
 * One open list, or one tab of it. Reads its rows page by page and changes them on the server. Its parts hold the
 * chosen options, the selection, what the user has saved, and the request. No React in here: components follow
 * `observableState`.
 */
export class ListModel {
  readonly observableState: Observable<ListState>;
  readonly rights: Record<keyof Rights, boolean>;
  readonly options: OptionValues;
  readonly selection: RowSelection;
  readonly preferences: ListPreferences;
  readonly query: ListQuery;
  private readonly columns: ListColumns;
  private readonly memory: ListMemory;

  private isOpened = false;
  private openNumber = 0;
  /** `load` has finished, and all options have a value. */
  private isLoaded = false;
  /** Whether the field list and the user's preferences have been read. `asked`: not yet answered. */
  private fieldsState: 'no' | 'asked' | 'yes' = 'no';
  /** Resolves when the field list and the preferences have been read, or couldn't be. */
  private fieldsPromise: Promise<void> = Promise.resolve();

  /** Grows with every search, so that the answer to an earlier scanned code is ignored. */
  private searchNumber = 0;
  /** The unit and quantity that the last scanned code stands for. */
  private scannedQuantity: Promise<Partial<Row> | undefined> | undefined;
  /** The search looks into all fields and spellings, because the usual one has found nothing or the user wants it. */
  private isWideSearch = false;
  private wantsWideSearch = false;

  /** Grows with every read from the first page, so that the rows of an earlier read are ignored. */
  private readNumber = 0;
  private currentRead: Promise<void> = Promise.resolve();
  private offset = 0;
  private readAt = Date.now();
  /** The signature of the request that has brought the rows. */
  private shownSignature = '';
  /** Identities of the rows in the last answer. The same answer twice means that there are no more. */
  private lastPageIds = '';
  /** Identities of the rows that are shown. */
  private shownIds = new Set<string>();
  /** Values that the user may not see, by the row's identity. */
  private readonly hiddenValues = new Map<string, Row>();
  /** How often this app had stored something when the rows were read. */
  private changesSeen = savedChanges.count();
  /** Key of the record that the user has added since the read before. */
  private addedKey: unknown;

  constructor(
    /** For a tab that shows another list this also has that list's `load`. */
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
        this.refreshIfOutdated();
      },
    );
    this.query = new ListQuery(body, openedList, this.columns, this.options, () => this.state);
    this.observableState = new Observable<ListState>({
      ...createListState(screenParams, this.memory),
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
        hasRight,
        setRequestPart: (owner, part) => {
          this.query.headerParts = { ...this.query.headerParts, [owner]: part };
          this.refreshIfOutdated();
        },
        setOptions: values => this.options.setValues(values),
        reload: () => void this.reload(),
        sendRowChange: (...change) => this.sendRowChange(...change),
        // `connectToScreen` replaces these.
        describeRow: () => '',
        confirmAndRemove: async () => {},
        openRowDesigner: () => {},
        openRecord: () => {},
        canOpenRecord: () => false,
        openRowMenu: () => {},
      },
    });
    this.observableState.watch(() => screenParams.sharedSelection?.set(this.state.selected));
    this.selection = new RowSelection(this.observableState, body.pick, this.idOf, context, () =>
      this.query.scannedPart ? this.scannedQuantity : undefined,
    );
  }

  get state(): ListState {
    return this.observableState.get();
  }

  get context(): ListContext {
    return this.state.list;
  }

  private update(change: Partial<ListState>): void {
    this.observableState.change(change);
  }

  /**
   * Call it whenever the list comes into view. Loads it the first time. Later reads the rows again if this app has
   * stored something since, options or filters have changed, or they are older than five minutes and none is selected.
   * Doesn't wait for the rows.
   */
  refreshIfOutdated(): void {
    if (!this.isOpened) {
      this.isOpened = true;
      void this.startLoading();
      return;
    }
    if (!this.shownSignature) return;
    if (this.options.isOutdated) this.updateContext();
    const { selected, list } = this.state;
    // Colleagues may have changed something. While the user is picking rows, they stay as they are.
    const isOld = Date.now() - this.readAt > MAX_AGE_MS && selected === list.screenParams.selectedRows;
    if (this.changesSeen !== savedChanges.count() || this.shownSignature !== this.query.signature())
      void this.reload();
    else if (isOld) void this.reload({ isQuiet: true });
  }

  /** Loads the list, in place of an earlier try. */
  private startLoading(): Promise<void> {
    this.currentRead = this.load();
    return this.currentRead;
  }

  /**
   * Runs the definition's `load`, gives the options their values and reads the first page. If something can't be read,
   * the state says why and the user can try again. If the list can't be used at all, the user is told why and it
   * closes.
   */
  private async load(): Promise<void> {
    const { openedList, body } = this;
    const openNumber = ++this.openNumber;
    if (!this.rights.list && openedList.dialect === 'functional') return this.update({ phase: 'noRight' });
    this.update({ phase: 'first', nextPage: 'loading' });
    let hasOwnLoad = false;
    try {
      openedList.loadPromise ??= openedList.load?.(this.context) ?? Promise.resolve(undefined);
      const loadedData = await openedList.loadPromise;
      if (openNumber !== this.openNumber) return;
      this.updateContext({ loadedData });
      hasOwnLoad = body.load !== undefined && body.load !== openedList.load;
      if (hasOwnLoad)
        this.updateContext({ loadedData: { ...(await body.load!(this.context)), ...loadedData } });
      if (openNumber !== this.openNumber) return;
    } catch (error) {
      if (openNumber !== this.openNumber) return;
      const reasons = [(error as Error).message];
      // If only one tab can't be used, the list stays open for the others.
      if (error instanceof ListUnavailable && !hasOwnLoad) return this.update({ phase: 'left', reasons });
      if (!(error instanceof ListUnavailable || error instanceof ListNotLoaded)) throw error;
      openedList.loadPromise = undefined;
      return this.update({ phase: 'failed', reasons, nextPage: 'failed' });
    }
    await this.options.setInitialValues(() => this.updateContext());
    this.isLoaded = true;
    const { searchText } = openedList.screenParams;
    // A form's field may have opened the list with the code on a box.
    const isCode = !this.searchNumber && this.body.scan && SCANNED_CODE.test(searchText);
    await (isCode ? this.searchByCode(searchText, { isTyped: true }) : this.reload());
  }

  /**
   * Replaces the context (`state.list`) by a new object with the present options and these changes, so that components
   * draw again. Reads no rows.
   */
  private updateContext(change: Partial<ListContext> = {}): void {
    this.update({ list: { ...this.state.list, optionValues: this.options.readValues(), ...change } });
    // The fiscal period follows from the options, which need the context with each other's values.
    const { fiscalPeriod } = this.options;
    if (fiscalPeriod !== this.state.list.fiscalPeriod)
      this.update({ list: { ...this.state.list, fiscalPeriod } });
  }

  /**
   * Tries again after a failure, or if an answer takes too long: loads what the list needs, if that is missing, and
   * reads the rows from the first page. Resolves when they are shown, or after telling the user of another failure.
   */
  retry = (): Promise<void> => {
    if (this.fieldsState === 'asked') this.fieldsState = 'no';
    if (this.isLoaded) return this.reload();
    this.openedList.loadPromise = undefined;
    return this.startLoading();
  };

  /**
   * Asks the server again for the field list, for pages that can't do without. Does nothing while an earlier try isn't
   * answered, unless `evenIfPending`.
   */
  readFieldsAgain({ evenIfPending = false } = {}): void {
    if (evenIfPending || this.fieldsState !== 'asked') this.fieldsPromise = this.readFieldsAndPreferences();
  }

  /**
   * Asks the server for the field list and the user's preferences, unless they have been read, and puts them into the
   * state. Then applies the filter that the user has saved to begin with. The list also works without them.
   */
  private async readFieldsAndPreferences(): Promise<void> {
    this.fieldsState = 'asked';
    await Promise.all([
      this.columns.loadMissing().then(() => this.update(this.columns.current)),
      this.preferences.loadMissing().then(() => this.update(this.preferences.current)),
    ]);
    this.fieldsState = this.columns.isRead ? 'yes' : 'no';
    await this.applyInitialFilter();
  }

  /**
   * Asks the server for the saved filter that the user wants to begin with, and applies it. Does nothing if he has
   * none, has already set another one, or picks rows for another screen, nor without an answer.
   */
  private async applyInitialFilter(): Promise<void> {
    const { mode, newestFirstWith } = this.openedList.screenParams;
    const { initial } = savedFilterChoices(this.state.fields);
    if (!initial || this.memory.filters || mode !== 'list' || newestFirstWith) return;
    const values = await this.preferences.fetchFilter(initial);
    // The user may have set a filter meanwhile.
    if (values && !this.memory.filters) this.setFilters(filtersFromValues(values), initial);
  }

  /** Shows the rows in this layout. Doesn't store it on the server. */
  setDesign(design: RowDesign): void {
    this.memory.design = design;
    this.update({ design });
  }

  /**
   * Sets the user's conditions, in place of those before, and reads the rows again. `filterName` is the saved filter
   * that they come from.
   */
  setFilters(filters: UserFilter[], filterName = ''): void {
    if (this.openedList.screenParams.mode === 'list') Object.assign(this.memory, { filters, filterName });
    this.update({ filters, filterName });
    void this.reload();
  }

  /**
   * Stores conditions on the server under a name, for this user on every device. Returns false, after telling him, if
   * the server doesn't confirm it.
   */
  async saveFilter(name: string, filters: UserFilter[]): Promise<boolean> {
    const isSaved = await this.preferences.saveFilter(name, filters);
    if (isSaved) await this.refreshFilterNames();
    return isSaved;
  }

  /**
   * Deletes a saved filter on the server, without asking the user. If its conditions apply now, removes them and reads
   * the rows again. Returns false, after telling the user, if the server doesn't confirm it.
   */
  async deleteFilter(name: string): Promise<boolean> {
    const isDeleted = await this.preferences.deleteFilter(name);
    if (isDeleted) {
      await this.refreshFilterNames();
      if (this.state.filterName === name) this.setFilters([]);
    }
    return isDeleted;
  }

  /** Asks the server again for the names of the saved filters. They come with the field list. */
  private async refreshFilterNames(): Promise<void> {
    await this.columns.readFields();
    this.update(this.columns.current);
  }

  /** Sorts the rows by these fields, in place of those before, and reads them again. */
  setSorts(sorts: UserSort[]): void {
    if (this.openedList.screenParams.mode === 'list') this.memory.sorts = sorts;
    this.update({ sorts });
    void this.reload();
  }

  /**
   * Searches for a text that the user has typed, and reads the rows again without waiting for them; "" shows all. A
   * text that looks like a scanned code is looked up as one. Does nothing if the text is the same as before, unless the
   * last read has failed.
   */
  searchFor(text: string): void {
    const value = text.trim();
    const failed = this.state.nextPage === 'failed';
    if (value === this.state.searchText.trim() && !failed) return;
    const { scan } = this.body;
    if (scan && (SCANNED_CODE.test(value) || scan.typedCodePattern?.test(value)))
      return void this.searchByCode(value, { isTyped: true });
    this.searchNumber++;
    this.query.scannedPart = undefined;
    this.wantsWideSearch = false;
    this.update({ searchText: text });
    void this.reload();
  }

  /**
   * Searches for a scanned code: shows only the rows that it stands for, until the next search, and waits for them. If
   * there are none, tells the user, with a sound; with `isTyped` only after searching for the code as a text, too. Does
   * nothing in lists without `scan`.
   */
  async searchByCode(
    code: string,
    { codeType = this.body.scan?.codeTypes?.[0] ?? '', isTyped = false } = {},
  ): Promise<void> {
    const { scan } = this.body;
    if (!scan) return;
    const searchNumber = ++this.searchNumber;
    this.wantsWideSearch = false;
    this.update({ searchText: code });
    if (this.openedList.screenParams.props.isRowChange) this.scannedQuantity = scan.fetchQuantity?.(code);
    // Some lists need their loaded data to understand a code.
    if (!this.isLoaded) await this.observableState.until(() => this.isLoaded);
    const found = await scan.interpretCode(code, codeType, this.context);
    if (searchNumber !== this.searchNumber) return;
    let reason = scan.notFoundText ?? 'Barkod bulunamadı !';
    this.query.scannedPart = undefined;
    if (typeof found === 'string') reason = found;
    else {
      this.query.scannedPart = found;
      await this.reload();
    }
    let isMissing = typeof found === 'string' || !this.state.rows.length;
    if (isTyped && isMissing && searchNumber === this.searchNumber && this.state.nextPage !== 'failed') {
      // It is no code, so search for it as a text.
      this.query.scannedPart = undefined;
      await this.reload();
      isMissing = !this.state.rows.length;
    }
    if (searchNumber !== this.searchNumber || this.state.nextPage === 'failed') return;
    if (!isMissing) return infoPanel.removeMessage(reason);
    infoPanel.updatePanel(reason, 'Warning');
    void playErrorSound();
  }

  /**
   * Searches again for the same text, now in all shown fields, or all that the user has chosen to search in, and in
   * other spellings. Empties the list, and doesn't wait for the new rows.
   */
  searchAllFields = (): void => {
    this.wantsWideSearch = true;
    // The rows will be others, so none of the present ones stay.
    this.shownSignature = '';
    void this.reload();
  };

  /**
   * Stores on the server which of `allFields` are searched, then searches again if there is a text, without waiting for
   * the rows. Returns false, after telling the user, if the server doesn't confirm it; the list then stays as it is.
   */
  async saveSearchFields(fields: string[], allFields: string[]): Promise<boolean> {
    if (!(await this.preferences.saveSearchFields(fields, allFields))) return false;
    this.update({ userSearchFields: fields });
    if (this.state.searchText) this.refreshIfOutdated();
    return true;
  }

  /**
   * Reads the rows again from the first page, and resolves when they are shown or couldn't be read. Waits for the
   * newest read if others begin meanwhile. With `isQuiet` the user isn't told of a failure, and the old rows stay.
   */
  reload({ isQuiet = false } = {}): Promise<void> {
    if (!this.isLoaded) return this.state.nextPage === 'failed' ? this.retry() : this.currentRead;
    const readNumber = ++this.readNumber;
    this.currentRead = this.readFirstPage(readNumber, isQuiet).then(() =>
      readNumber === this.readNumber ? undefined : this.currentRead,
    );
    return this.currentRead;
  }

  /**
   * Asks the server for the first page and puts it into the state, or why it couldn't be read. Rows of the same request
   * stay in view until then; for another request the list is emptied first. `readNumber`: a newer one makes this read
   * end without effect.
   */
  private async readFirstPage(readNumber: number, isQuiet: boolean): Promise<void> {
    if (this.fieldsState === 'no') this.fieldsPromise = this.readFieldsAndPreferences();
    this.addedKey = this.changesSeen === savedChanges.count() ? undefined : savedChanges.lastCreatedKey();
    this.changesSeen = savedChanges.count();
    this.offset = 0;
    this.isWideSearch = this.wantsWideSearch;
    this.lastPageIds = '';
    const isSameRequest = this.shownSignature === this.query.signature();
    const keepsRows = isSameRequest && this.state.rows.length;
    const { nextPage } = this.state;
    // The user has scrolled to the next page: it is read after these rows.
    const wantsMore = keepsRows && (nextPage === 'loading' || nextPage === 'failed');
    this.update({
      addedIndex: -1,
      ...(keepsRows
        ? { isRefreshing: true, nextPage: wantsMore ? 'more' : nextPage }
        : { rows: [], phase: 'first', nextPage: 'loading' }),
    });
    // How the typed text is sent depends on the types of fields. If these come too late, the request is sent again with
    // them.
    if (
      (this.state.searchText || this.state.filters.length) &&
      !(await isDoneWithin(this.fieldsPromise, FIELDS_TIMEOUT_MS))
    )
      void this.fieldsPromise.then(() => this.refreshIfOutdated());
    if (readNumber === this.readNumber) await this.readPage(readNumber, isQuiet && !!keepsRows);
    if (wantsMore && readNumber === this.readNumber && this.state.nextPage === 'more') void this.loadMore();
  }

  /**
   * Reads the next page, adds its rows to the shown ones and waits for that. Tries again if the page has failed before.
   * Does nothing after the last page, or while the next one is being read. A failure is shown to the user, who can try
   * again from the list.
   */
  async loadMore(): Promise<void> {
    const { readNumber } = this;
    // The user has reached the end while rows are read again: nothing else would load the next page afterwards.
    if (this.state.isRefreshing) await this.currentRead;
    if (readNumber !== this.readNumber || this.state.phase !== 'ready' || this.state.nextPage === 'loading')
      return;
    if (this.state.nextPage === 'end') return;
    this.update({ nextPage: 'loading' });
    await this.readPage(this.readNumber);
  }

  /** Returns the shown rows that can be selected. */
  get selectableRows(): Row[] {
    return this.state.rows.filter(row => !this.body.pick?.refusalReason?.(row, this.context));
  }

  /**
   * Selects all rows that the search and the filters find, after reading the missing pages. Leaves out those that can't
   * be picked. If a page can't be read or there are more than 1000 rows, selects none and tells the user.
   */
  async selectAll(): Promise<void> {
    const { readNumber } = this;
    while (['more', 'loading'].includes(this.state.nextPage) && this.state.rows.length < MAX_SELECTED) {
      if (this.state.nextPage === 'more') await this.loadMore();
      else await this.observableState.until(({ nextPage }) => nextPage !== 'loading');
      // The user has changed the filters meanwhile.
      if (readNumber !== this.readNumber) return;
    }
    if (this.state.nextPage === 'end') this.selection.selectAll(this.selectableRows);
    else
      infoPanel.updatePanel(
        this.state.nextPage === 'failed'
          ? 'Kayıtların hepsi okunamadı, hiçbiri seçilmedi.'
          : 'Hepsini seçmek için çok fazla kayıt var, önce filtreleyin.',
        'Warning',
      );
  }

  /**
   * Reads the next page again, after a failure or if the answer takes too long. A late answer to the earlier try is
   * ignored.
   */
  retryLoadMore = (): void => {
    this.readNumber++;
    this.update({ nextPage: 'failed' });
    void this.loadMore();
  };

  /**
   * Asks the server for the rows that the typed text names exactly, such as by their code. `[]` if there are none, the
   * list has no `exactMatch`, or there is no answer, of which the user is told unless `isQuiet`.
   */
  private async fetchExactMatches(isQuiet: boolean): Promise<Row[]> {
    const condition =
      !this.query.scannedPart && this.body.exactMatch?.(this.state.searchText.trim(), this.state.list);
    const request = condition && this.query.createRequest({ searchPart: { filters: [condition] } });
    if (!request) return [];
    return rowsOf(await this.service.fetchPage(this.body.method, request, PAGE_SIZE, 0, isQuiet)) ?? [];
  }

  /**
   * Reads the page at `offset` and puts its rows, or the reason why there are none, into the state. If the search has
   * found nothing, tries the wider one.
   */
  private async readPage(readNumber: number, isQuiet = false): Promise<void> {
    const { offset } = this;
    const isFirstPage = offset === 0;
    // Reads as many rows as are shown, so that a user who has scrolled far down stays there.
    const limit = isFirstPage
      ? Math.max(PAGE_SIZE, Math.ceil(this.state.rows.length / PAGE_SIZE) * PAGE_SIZE)
      : PAGE_SIZE;
    const request = this.query.createRequest({ isWide: this.isWideSearch });
    this.shownSignature = this.query.signature();
    if (!request) return this.update({ phase: 'ready', rows: [], nextPage: 'end', isRefreshing: false });
    const [answer, exactMatches] = await Promise.all([
      this.service.fetchPage(this.body.method, request, limit, offset, isQuiet),
      isFirstPage ? this.fetchExactMatches(isQuiet) : [],
    ]);
    if (isFirstPage) await isDoneWithin(this.fieldsPromise, FIELDS_TIMEOUT_MS);
    if (readNumber !== this.readNumber) return;
    if (
      this.openedList.screenParams.newestFirstWith &&
      this.query.canSortByTime === undefined &&
      answer.state !== 'unknown'
    ) {
      this.query.canSortByTime = !!rowsOf(answer)?.length;
      if (answer.state === 'refused') infoPanel.removeMessage(answer.reasons.join('\n'));
      // The server can't sort this list by time. Uses the list's own order: an empty list would look as if the record
      // were lost.
      if (!this.query.canSortByTime) return this.readPage(readNumber);
    }
    // The server refuses the wider search. The usual one has been answered already: there is nothing.
    const isRefused = answer.state === 'refused' && isFirstPage && this.isWideSearch;
    if (isRefused && this.wantsWideSearch) {
      this.isWideSearch = this.wantsWideSearch = false;
      return this.readPage(readNumber, isQuiet);
    }
    if (answer.state !== 'done' && isQuiet) {
      this.offset = limit;
      return this.update({ isRefreshing: false });
    }
    if (answer.state !== 'done' && !isRefused) {
      const reasons = answer.state === 'refused' ? answer.reasons : [];
      const hasRows = this.state.rows.length > 0;
      // Without the right to the list a refusal is no surprise; a lost connection has another reason.
      const lacksRight = answer.state === 'refused' && !this.rights.list;
      const phase = hasRows ? 'ready' : lacksRight ? 'noRight' : 'failed';
      return this.update({ phase, reasons, nextPage: 'failed', isRefreshing: false });
    }
    const result = resultOf(answer);
    const page = Array.isArray(result) ? result : [];
    if (
      isFirstPage &&
      !page.length &&
      !exactMatches.length &&
      !this.isWideSearch &&
      this.query.createWideSearchPart()
    ) {
      this.isWideSearch = true;
      return this.readPage(readNumber);
    }
    if (isFirstPage) this.readAt = Date.now();
    // The server may return fewer rows than were asked for.
    this.offset = offset + Math.max(PAGE_SIZE, Math.min(limit, page.length));
    const next = this.takeNewRows([...exactMatches, ...page], isFirstPage ? new Set() : this.shownIds);
    // Some lists return all their rows for every page: the same answer twice is the end. A page that only has rows
    // which are already shown is not, because records may have been added meanwhile.
    const pageIds = page.map(row => this.idOf(row) || toJson(row)).join();
    const isShort = page.length < limit && page.length % PAGE_SIZE > 0;
    const isComplete = isShort && (isFirstPage || this.openedList.dialect === 'functional');
    const isEnd = !page.length || isComplete || pageIds === this.lastPageIds;
    this.lastPageIds = pageIds;
    this.update({
      phase: 'ready',
      reasons: [],
      isRefreshing: false,
      rows: isFirstPage ? next : [...this.state.rows, ...next],
      nextPage: isEnd ? 'end' : 'more',
      canSearchMore: !this.isWideSearch && !!this.query.createWideSearchPart(),
      searchedIn:
        (this.isWideSearch && !isRefused && this.query.wideSearchFields()) ||
        (this.query.scannedPart ? [] : this.query.searchFields()),
      ...(isFirstPage && {
        list: { ...this.state.list, readCount: this.state.list.readCount + 1 },
        addedIndex: hasKey(this.addedKey) ? next.findIndex(({ _key }) => sameKey(_key, this.addedKey)) : -1,
      }),
    });
    // The form's field has shown this message before it opened the list. It no longer applies.
    if (next.length && (this.state.searchText || this.searchNumber))
      infoPanel.removeMessage('Kayıt bulunamadı.');
    if (isFirstPage && !isEnd && hasKey(this.addedKey) && this.state.addedIndex < 0)
      void this.showAddedRow(this.addedKey, readNumber, request);
    // Without new rows the user can't scroll, which would load the next page.
    if (!isEnd && !next.length) await this.loadMore();
  }

  /**
   * Asks the server for the record that the user has just added, and shows it before all others. For records that are
   * on a later page.
   */
  private async showAddedRow(key: unknown, readNumber: number, request: ListRequest): Promise<void> {
    const found = await this.service.fetchByKey(this.body.method, request, key);
    const rows = found && readNumber === this.readNumber ? this.takeNewRows(found, this.shownIds) : [];
    if (rows.length) this.update({ rows: [...rows, ...this.state.rows], addedIndex: 0 });
  }

  /**
   * Returns those rows that aren't in `known`, without the values that the user may not see, and adds their identities
   * to `known`. While others add records, the same row can come on two pages.
   */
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

  /**
   * Returns copies of the rows in which the fields that the user may not see are "". Keeps their values for
   * `withHiddenValues`.
   */
  private hideForbiddenValues(rows: Row[]): Row[] {
    const isHidden = this.columns.createHiddenTest();
    if (!isHidden) return rows;
    return rows.map(row => {
      const fields = Object.keys(row).filter(field => isHidden(field, row));
      this.hiddenValues.set(this.idOf(row), Object.fromEntries(fields.map(field => [field, row[field]])));
      return { ...row, ...Object.fromEntries(fields.map(field => [field, ''])) };
    });
  }

  /** Returns what identifies a row in this list. */
  idOf = (row: Row): string => this.body.row.identityOf?.(row) ?? keyText(row._key);
  /** Whether one of `rows` is this row, perhaps in another state. */
  isAmong = (rows: Row[], row: Row): boolean => rows.some(one => this.idOf(one) === this.idOf(row));
  /** Returns the row as the list shows it now, or as given if it is no longer shown. */
  currentRow = (row: Row): Row => this.state.rows.find(one => this.idOf(one) === this.idOf(row)) ?? row;

  /**
   * Returns the row with the values that the user may not see, to be handed to another screen: a returned line has to
   * keep its price.
   */
  withHiddenValues = (row: Row): Row => ({ ...row, ...this.hiddenValues.get(this.idOf(row)) });

  /** Asks the server for this row. `[]` if the request doesn't find it, undefined if there is no answer. */
  private async fetchRow(row: Row, request: ListRequest | undefined): Promise<Row[] | undefined> {
    if (!request || !hasKey(row._key)) return undefined;
    const found = await this.service.fetchByKey(this.body.method, request, row._key, ROW_TIMEOUT_MS);
    return found && this.hideForbiddenValues(found).filter(one => this.idOf(one) === this.idOf(row));
  }

  /**
   * Asks the server for the row as it is now, and puts it into the list. Null if the row is no longer in this list,
   * undefined if there is no answer, which the user isn't told. If the row can't be found by its key, reads the whole
   * list again, as `reload` does, and waits for that.
   */
  async refreshRow(row: Row): Promise<Row | null | undefined> {
    const found = await this.fetchRow(row, this.query.createRequest({ searchPart: {} }));
    if (!found) return undefined;
    const [now] = found;
    if (now) {
      this.update({ rows: this.state.rows.map(one => (this.idOf(one) === this.idOf(row) ? now : one)) });
      return now;
    }
    // Some lists can't be searched by key.
    await this.reload();
    if (this.state.nextPage === 'failed') return undefined;
    return this.state.rows.find(one => this.idOf(one) === this.idOf(row)) ?? null;
  }

  /**
   * Asks the server for the record as it is now, also if the list's options and filters leave it out by now. Updates
   * its row in the list. Null if the record is deleted, undefined if there is no answer.
   */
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
    { isDone = createDoneCheck(args), successText }: RowChangeOptions = {},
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
