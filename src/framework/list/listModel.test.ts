/*
 * Drives the list model against a fake server whose page requests stay open until the test answers
 * them, so each test decides in which order answers arrive. The usual path is: `open` builds a
 * model and starts its first load, the test acts on the model, waits with `settled`, answers a
 * recorded call by its index and checks the state or the next request. What a list remembers is
 * kept per login, so the login number is raised before each test. The tests of typed conditions
 * and of day and amount ranges call the parsing and formatting functions directly, and those of
 * row changes replace the service's `call`.
 */
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { Observable } from '@/core/observable';
import { savedChanges } from '@/core/savedChanges';
import { registerScreens } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import type { CallOutcome } from '@/core/webservice';
import { columnOf, queryFields } from '@/framework/rows/listFields';
import { rowDesign } from '@/framework/rows/rowDesign';
import { fiscalPeriodOption, inVisibleWarehouses, movementBranchOption, statusOption } from './commonOptions';
import { defineList } from './defineList';
import { ListModel } from './listModel';
import { amountRange, dayRange, parseUserFilter } from './listRequest';
import type { ListService } from './listService';
import type { OpenedList } from './listState';
import {
  type Choice,
  type Dialect,
  type ListDefinition,
  type ListParams,
  NO_RESTRICTION,
  type Row,
} from './types';
import { loadTabDefinition } from './useList';

/**
 * A page request that the model has sent and that stays open until `answer` is called. An array is
 * a successful answer, even an empty one; 'lost' means that nobody knows the outcome, and
 * `refused` carries the server's reason.
 */
type Call = {
  request: any;
  limit: number;
  offset: number;
  isQuiet: boolean;
  answer: (rows: Row[] | 'lost' | { refused: string }) => Promise<void>;
};

/**
 * Creates rows with consecutive keys and codes: `rowsFrom(30, 1)` is just K30. Equal numbers give
 * equal rows, so overlapping ranges imitate pages that repeat records. The keys start above 2^53,
 * where a number can't hold each integer: the keys of K2 and K3, ending in 995 and 996, would
 * become the same number. They are built from a string because a number literal would already be
 * rounded. The default of 25 is the page size that the model asks for.
 */
const rowsFrom = (first: number, count = 25): Row[] =>
  Array.from({ length: count }, (_, i) => ({
    _key: BigInt('9007199254740993') + BigInt(first + i),
    kod: `K${first + i}`,
  }));

/**
 * Waits for a timer, and so until the promise callbacks that are already due, and those that they
 * queue, have run. Under fake timers it doesn't resolve by itself: such tests have to move the
 * clock instead.
 */
const settled = () => new Promise(resolve => setTimeout(resolve));

/** A server that answers when the test says so. */
function fakeServer(more: Partial<ListService> = {}) {
  // Requests in the order in which they were sent, so `calls[1]` is the second one, whichever is
  // answered first.
  const calls: Call[] = [];
  // The cast hides that just a few methods exist. A test that needs another one, such as
  // `fetchByKey` or `call`, passes it in `more`, which is spread last and so also replaces those
  // given here.
  const service = {
    // One group: the selector of saved filters, a field with choices and a numeric field. The null
    // entries among the fields and in the choices check that gaps don't break the reading.
    getFields: async () => [
      {
        alanlar: [
          { fieldname: 'filtre.__tablotercihleri', widgettype: 'combo' },
          // The server sends nothing here and there.
          null,
          {
            fieldname: 'filtre.durum',
            widgettype: 'combo',
            widgetinit: '[["A","Aktif"],null]',
            title: 'Durum',
          },
          { fieldname: 'filtre.tutar', tablefieldtype: 'numeric', title: 'Tutar' },
        ],
      },
    ],
    getListDesign: async () => ({ design: null, key: null }),
    getSavedFilter: async () => undefined,
    // Records the request as soon as it is made, and returns a promise that stays open until the
    // test answers.
    fetchPage: (_method: string, request: unknown, limit: number, offset: number, isQuiet = false) =>
      new Promise<CallOutcome<Row[]>>(resolve => {
        // The three kinds of answer become the three outcomes that the model distinguishes. A
        // promise resolves once, so a second answer to the same call would change nothing.
        const answer: Call['answer'] = async rows => {
          if (rows === 'lost') resolve({ state: 'unknown' });
          else if (Array.isArray(rows)) resolve({ state: 'done', reply: { code: 200, result: rows } });
          else resolve({ state: 'refused', reply: { code: 202 }, reasons: [rows.refused] });
          // Lets the model take in the answer before the test goes on, including follow-up
          // requests that it sends by itself. After `await call.answer(...)` both the state and
          // `calls` can be checked.
          await settled();
        };
        calls.push({ request, limit, offset, isQuiet, answer });
      }),
    ...more,
  } as unknown as ListService;
  return { service, calls };
}

/**
 * The smallest definition that the tests build on. They replace whole properties of it, so a test
 * that changes one part of `row` has to spread `brands.row` itself.
 */
const brands: ListDefinition = {
  code: 'Scf2190',
  title: 'Marka Listesi',
  method: 'scf_marka_listele',
  rights: { list: true },
  searchFields: ['kod', 'tarih'],
  row: { nameField: 'kod', design: rowDesign(['kod']) },
};

/**
 * Opens a list as a screen would and returns it once its first request has been sent, but not
 * answered. If the list still waits for its `load`, or the user has no right to it, `calls` is
 * empty at this point.
 */
async function open(
  def: Partial<ListDefinition> = {},
  opening: Partial<ListParams> = {},
  more: { dialect?: Dialect; service?: Partial<ListService> } = {},
) {
  const { service, calls } = fakeServer(more.service);
  // What the tabs of one opened list have in common; here it belongs to a single model. `opening`
  // overrides how the list was opened, for example the mode or the text to search for.
  const shared: OpenedList = {
    componentId: 'x',
    screenParams: { mode: 'list', requestPart: {}, searchText: '', selectedRows: [], props: {}, ...opening },
    dialect: more.dialect ?? 'class',
    optionValues: {},
  };
  const list = new ListModel({ ...brands, ...def }, brands.code, shared, service);
  // A new model counts as outdated, so this starts the first load.
  list.refreshIfOutdated();
  await settled();
  // `keys` is a function because the state changes with each answer: it reads the rows at the time
  // of the call.
  return { list, calls, keys: () => list.state.rows.map(row => row.kod) };
}

// The tests share one list code, and the memory of a list lasts until the login changes. Without
// this, filters, sorts and the field list of one test would still be there in the next.
beforeEach(() => {
  data.loginNumber++;
});
// Also runs after a failed test. If fake timers stayed on, `settled` would hang in the tests that
// follow.
afterEach(() => void jest.useRealTimers());

describe('loading', () => {
  test('reads one page after the other, and shows repeated rows once', async () => {
    const { list, calls } = await open();
    // There are no rows yet to continue from, so this sends nothing. Of the two calls after the
    // first answer just one sends a request, since the page is then on its way.
    void list.loadMore();
    await calls[0]!.answer(rowsFrom(0));
    void list.loadMore();
    void list.loadMore();
    expect(calls.map(call => call.offset)).toEqual([0, 25]);
    await calls[1]!.answer(rowsFrom(24));
    // K24 is in both pages: 25 + 25 - 1 = 49.
    expect(list.state.rows).toHaveLength(49);
    void list.loadMore();
    await calls[2]!.answer([]);
    // An empty page has ended the list, so the number of requests stays at three.
    void list.loadMore();
    expect(list.state.nextPage).toBe('end');
    expect(calls).toHaveLength(3);
  });

  test('a functional list ends with a short page', async () => {
    const { list, calls } = await open({}, {}, { dialect: 'functional' });
    // One row fewer than the 25 that were asked for is enough to end a functional list, without a
    // request for an empty page.
    await calls[0]!.answer(rowsFrom(0, 24));
    expect(list.state.nextPage).toBe('end');
  });

  // Such a server ignores limit and offset: it gives 30 rows where 25 were asked for, and the same
  // ones again for the second page. The list has to end there, or it would ask forever. A normal
  // page of 25 known rows is another case, tested below, after which the list goes on.
  test('stops reading when the server returns all rows for every page', async () => {
    const { list, calls } = await open();
    await calls[0]!.answer(rowsFrom(0, 30));
    void list.loadMore();
    await calls[1]!.answer(rowsFrom(0, 30));
    expect(calls).toHaveLength(2);
    expect(list.state).toMatchObject({ nextPage: 'end', rows: rowsFrom(0, 30) });
  });

  test('a late page can be requested again, and is shown once', async () => {
    const { list, calls } = await open();
    await calls[0]!.answer(rowsFrom(0));
    void list.loadMore();
    // Asks for offset 25 a second time although the first request is still open. Both answers
    // bring K25 to K49, and the second one must neither add them again nor end the list.
    list.retryLoadMore();
    await calls[1]!.answer(rowsFrom(25));
    await calls[2]!.answer(rowsFrom(25));
    expect(calls.map(call => call.offset)).toEqual([0, 25, 25]);
    expect(list.state).toMatchObject({ nextPage: 'more', rows: rowsFrom(0, 50) });
  });

  test('reads old rows again when the user comes back, and keeps them without an answer', async () => {
    const { list, calls } = await open();
    await calls[0]!.answer(rowsFrom(0));
    void list.loadMore();
    await calls[1]!.answer(rowsFrom(25));
    // Moves the clock on and acts as if the screen had come back. `Date.now()` already returns the
    // mocked time from the second call on, so the minutes add up: 4, then 4 + 2 = 6. `settled`
    // still works, because timers aren't mocked here.
    const comesBack = async (minutes: number) => {
      const now = Date.now();
      jest.spyOn(Date, 'now').mockReturnValue(now + minutes * 60_000);
      list.refreshIfOutdated();
      await settled();
    };
    // After 4 minutes the rows are still fresh enough; after 6 they are read again, the 50 loaded
    // ones in a single request.
    await comesBack(4);
    expect(calls).toHaveLength(2);
    await comesBack(2);
    expect(calls[2]).toMatchObject({ offset: 0, limit: 50 });
    await calls[2]!.answer('lost');
    expect(list.state).toMatchObject({ nextPage: 'more', isRefreshing: false, rows: rowsFrom(0, 50) });
    // The lost answer hasn't made the rows any fresher, so coming back tries again without further
    // waiting.
    await comesBack(0);
    await calls[3]!.answer(rowsFrom(1, 50));
    expect(list.state.rows).toEqual(rowsFrom(1, 50));
    // While a row is selected, old rows are left alone, even after 6 more minutes.
    list.selection.toggle(rowsFrom(1)[0]!);
    await comesBack(6);
    expect(calls).toHaveLength(4);
    // Otherwise the tests that follow would run with a clock that stands still.
    jest.mocked(Date.now).mockRestore();
  });

  // With `exactMatch` and a search text, each load sends two requests: one for the search and one
  // for the record that has exactly this code. A quiet reload has to pass `isQuiet` to both, hence
  // two loud requests followed by two quiet ones.
  test('rows that are read again unasked show no failure, nor do those that a typed code names', async () => {
    const { list, calls } = await open({ exactMatch: text => ['kod', '=', text] }, { searchText: 'K1' });
    await calls[0]!.answer(rowsFrom(0));
    await calls[1]!.answer(rowsFrom(1, 1));
    void list.reload({ isQuiet: true });
    await settled();
    expect(calls.map(call => call.isQuiet)).toEqual([false, false, true, true]);
  });

  test.each([
    ['', rowsFrom(0)],
    [', also if that fails', 'lost' as const],
  ])('scrolling to the end while the rows are read again loads the next page%s', async (_, answer) => {
    const { list, calls } = await open();
    await calls[0]!.answer(rowsFrom(0));
    void list.reload({ isQuiet: true });
    await settled();
    // During the refresh this sends nothing, but the wish is kept: once the refresh is over,
    // successful or not, the page at offset 25 is requested. A user who is already at the end of
    // the rows may not scroll again to trigger it.
    void list.loadMore();
    await calls[1]!.answer(answer);
    expect(calls[2]).toMatchObject({ offset: 25, limit: 25 });
  });

  // A refresh takes the place of a next page that is still open or has failed. The list must then
  // ask for that page again by itself, or it would stop after the first 25 rows. In the first case
  // `calls[1]` is never answered, so nothing may depend on it.
  test.each([
    ['is on its way', () => {}],
    ['has failed', (next: Call) => next.answer('lost')],
  ])('a next page that %s when the rows are read again is loaded after them', async (_, end) => {
    const { list, calls } = await open();
    await calls[0]!.answer(rowsFrom(0));
    void list.loadMore();
    await end(calls[1]!);
    void list.reload({ isQuiet: true });
    await settled();
    // There is nothing to ask for again meanwhile.
    expect(list.state).toMatchObject({ nextPage: 'more', isRefreshing: true });
    await calls[2]!.answer(rowsFrom(0));
    expect(calls[3]).toMatchObject({ offset: 25, limit: 25 });
    await calls[3]!.answer(rowsFrom(25));
    expect(list.state).toMatchObject({ nextPage: 'more', isRefreshing: false, rows: rowsFrom(0, 50) });
  });

  // Three rows are far fewer than a page, so the end is known without a second request.
  test('a list that fits on one page sends one request', async () => {
    const { list, calls } = await open();
    await calls[0]!.answer(rowsFrom(0, 3));
    expect(calls).toHaveLength(1);
    expect(list.state.nextPage).toBe('end');
  });

  test('shows rows before a slow field list; repeats the search once it is there', async () => {
    jest.useFakeTimers();
    // `settled` can't be used under fake timers. Three seconds are also longer than the model
    // waits for the field list before it asks for rows without it.
    const settle = () => jest.advanceTimersByTimeAsync(3000);
    // Hides Jest's `describe` within this test: calling it delivers the field list, which stays
    // open until then.
    let describe = (_: unknown) => {};
    const { service, calls } = fakeServer({
      getFields: () => new Promise<any>(resolve => (describe = resolve)),
    });
    const screenParams: ListParams = {
      mode: 'list',
      requestPart: {},
      searchText: '1.3.2026',
      selectedRows: [],
      props: {},
    };
    // Built by hand because `open` waits with `settled`, which would hang here.
    const shared: OpenedList = { componentId: 'x', screenParams, dialect: 'class', optionValues: {} };
    const list = new ListModel({ ...brands, searchFields: ['gun'] }, 'Scf2190', shared, service);
    list.refreshIfOutdated();
    await settle();
    // Not awaited: `answer` itself ends with `settled`, which needs the clock to be moved by the
    // next line.
    void calls[0]!.answer(rowsFrom(0, 2));
    await settle();
    expect(list.state.rows).toHaveLength(2);
    const day = { fieldname: 'filtre.gun', tablefieldtype: 'date', title: 'Gün' };
    describe([{ alanlar: [{ fieldname: 'filtre.__tablotercihleri', widgettype: 'combo' }, day] }]);
    await settle();
    // Reads the value of the first search condition from each request. Before the field list is
    // there, nothing says that `gun` is a date, so the text goes out as typed; afterwards 1.3.2026
    // becomes 2026-03-01, which calls for a second request.
    const asked = calls.map(({ request }) => request.params.__whereOR[0].OR[0].AND[0][1]);
    expect(asked).toEqual(['1.3.2026', '2026-03-01']);
  });

  test('sorts and filters are available before the user’s row design', async () => {
    // The promise for the design never resolves. The fields must not wait for it.
    const { list } = await open({}, {}, { service: { getListDesign: () => new Promise(() => {}) } });
    expect(queryFields(list.state.fields).map(columnOf)).toContain('tutar');
  });

  // The list holds K0 to K49 when thirty new records push the others down, so the next page brings
  // K20 to K44, all of them known. The list asks for another page by itself and gets K45 to K69,
  // of which 20 are new: 50 + 20 = 70.
  test('a page with only known rows isn’t the end: others may have added records', async () => {
    const { list, calls } = await open();
    await calls[0]!.answer(rowsFrom(0));
    void list.loadMore();
    await calls[1]!.answer(rowsFrom(25));
    void list.loadMore();
    // Thirty customers have come in.
    await calls[2]!.answer(rowsFrom(20));
    await calls[3]!.answer(rowsFrom(45));
    expect(list.state).toMatchObject({ nextPage: 'more', rows: rowsFrom(0, 70) });
  });

  test('ignores the answer to an earlier request', async () => {
    const { list, calls, keys } = await open();
    list.searchFor('yeni');
    await settled();
    await calls[1]!.answer([{ _key: 1, kod: 'yeni' }]);
    // The answer to the first request arrives last. Taking it would show rows that don't match the
    // text in the search box.
    await calls[0]!.answer(rowsFrom(0));
    expect(keys()).toEqual(['yeni']);
  });

  test('keeps the rows and offers another try if a page is lost', async () => {
    const { list, calls } = await open();
    await calls[0]!.answer(rowsFrom(0));
    void list.loadMore();
    await calls[1]!.answer('lost');
    // A lost later page leaves `phase` at 'ready', so the loaded rows stay on screen; only
    // `nextPage` tells of the failure, and the next `loadMore` tries again.
    expect(list.state).toMatchObject({ phase: 'ready', nextPage: 'failed' });
    void list.loadMore();
    await calls[2]!.answer(rowsFrom(25));
    expect(list.state.rows).toHaveLength(50);
  });

  test('shows why the first page has failed', async () => {
    const { list, calls } = await open();
    await calls[0]!.answer({ refused: 'Dönem kapalı' });
    // With no rows to fall back on, a failed first page fails the whole list. The reasons have to
    // be gone after a successful try.
    expect(list.state).toMatchObject({ phase: 'failed', reasons: ['Dönem kapalı'] });
    void list.reload();
    await settled();
    await calls[1]!.answer(rowsFrom(0, 1));
    expect(list.state).toMatchObject({ phase: 'ready', reasons: [] });
  });

  test('asks again for the field list with the next try', async () => {
    let tries = 0;
    // The first answer, null, must not be remembered as a field list, or sorts and filters would
    // be missing until the next login.
    const getFields = async () =>
      ++tries === 1 ? null : [{ alanlar: [{ fieldname: 'filtre.kod', title: 'Kod' }] }];
    const { list, calls } = await open({}, {}, { service: { getFields } as Partial<ListService> });
    await calls[0]!.answer('lost');
    expect(list.state.phase).toBe('failed');
    void list.reload();
    await settled();
    await calls[1]!.answer(rowsFrom(0));
    expect(list.state.fields).toHaveLength(1);
    expect(tries).toBe(2);
  });

  test('reads the rows again once after a record was saved, and shows the old ones until then', async () => {
    const { list, calls } = await open();
    await calls[0]!.answer(rowsFrom(0));
    // Nothing has changed yet, so coming back sends no request. After `reloadLists` the first of
    // the two calls sends one, and the second finds it on its way.
    list.refreshIfOutdated();
    expect(calls).toHaveLength(1);
    savedChanges.reloadLists();
    list.refreshIfOutdated();
    list.refreshIfOutdated();
    await settled();
    expect(calls).toHaveLength(2);
    expect(list.state.rows).toHaveLength(25);
    await calls[1]!.answer(rowsFrom(5, 1));
    expect(list.state.rows).toHaveLength(1);
  });

  test.each([
    ['', 50],
    [', also if the server returns smaller pages', 25],
  ])('whoever has changed a record far down goes on there%s', async (_, given) => {
    const { list, calls } = await open();
    await calls[0]!.answer(rowsFrom(0));
    void list.loadMore();
    await calls[1]!.answer(rowsFrom(25));
    savedChanges.reloadLists();
    list.refreshIfOutdated();
    await settled();
    expect(calls[2]).toMatchObject({ offset: 0, limit: 50 });
    // The model asks for as many rows as it had. If the server gives just 25 of the 50, the next
    // offset must follow from the rows received: continuing at 50 would leave out K25 to K49.
    await calls[2]!.answer(rowsFrom(0, given));
    expect(list.state).toMatchObject({ rows: rowsFrom(0, given), nextPage: 'more' });
    void list.loadMore();
    expect(calls[3]).toMatchObject({ offset: given, limit: 25 });
  });

  test('scrolls to an added record, and only once', async () => {
    const { list, calls } = await open();
    await calls[0]!.answer(rowsFrom(0));
    savedChanges.reloadLists(rowsFrom(30)[0]!._key);
    list.refreshIfOutdated();
    await settled();
    await calls[1]!.answer(rowsFrom(10));
    // The answer runs from K10 to K34, so K30 is at index 20. The next reload names no added
    // record, and the index goes back to -1 so that the list doesn't jump again.
    expect(list.state.addedIndex).toBe(20);
    savedChanges.reloadLists();
    list.refreshIfOutdated();
    await settled();
    await calls[2]!.answer(rowsFrom(10));
    expect(list.state.addedIndex).toBe(-1);
  });

  // K30 isn't among K0 to K24, so the model fetches it by its key and puts it on top. When the
  // next page brings it in its usual place, it is dropped there: 1 + 25 + 24 = 50 rows.
  test('shows an added record of a later page first, and only there', async () => {
    const [added] = rowsFrom(30) as [Row];
    const { list, calls } = await open({}, {}, { service: { fetchByKey: async () => [added] } });
    await calls[0]!.answer(rowsFrom(0));
    savedChanges.reloadLists(added._key);
    list.refreshIfOutdated();
    await settled();
    await calls[1]!.answer(rowsFrom(0));
    expect(list.state.rows).toEqual([added, ...rowsFrom(0)]);
    void list.loadMore();
    await calls[2]!.answer(rowsFrom(25));
    expect(list.state.rows).toHaveLength(50);
  });

  // Whether the server refuses the sort by time or answers with no rows, the model tries again
  // with the definition's own sort. Later pages have to keep that sort as well, since offsets mean
  // something else in another order.
  test.each([{ refused: 'Alan bilinmiyor.' }, []])(
    'who looks for what he has just stored finds it also where the server can’t put rows in order by time',
    async answer => {
      const requestPart = { sorts: [{ field: '_cdate', sorttype: 'DESC' as const }] };
      const baseRequest = { sorts: [{ field: 'kod', sorttype: 'DESC' as const }] };
      const { list, calls } = await open({ baseRequest }, { newestFirstWith: ['_cdate'], requestPart });
      expect(calls[0]!.request.sorts).toEqual(requestPart.sorts);
      await calls[0]!.answer(answer);
      expect(calls[1]!.request.sorts).toEqual(baseRequest.sorts);
      await calls[1]!.answer(rowsFrom(0));
      expect(list.state).toMatchObject({ phase: 'ready', rows: rowsFrom(0) });
      void list.loadMore();
      expect(calls[2]!.request.sorts).toEqual(baseRequest.sorts);
    },
  );

  test('a functional list sends no request without the right to it', async () => {
    const { list, calls } = await open({ rights: {} }, {}, { dialect: 'functional' });
    // The missing right is a phase of its own, not a failure.
    expect(list.state.phase).toBe('noRight');
    expect(calls).toHaveLength(0);
  });

  test('hides amounts in rows and filters from users without the right; a picked row has them', async () => {
    const { list, calls } = await open({
      row: { ...brands.row, hiddenWithoutRight: { 'gen.x': ['tutar'] } },
    });
    await calls[0]!.answer([{ _key: 1, kod: 'A', tutar: '5.00' }]);
    expect(list.state.rows[0]).toMatchObject({ kod: 'A', tutar: '' });
    // On screen the amount is an empty text. `withHiddenValues` puts the real one back for a row
    // that is handed over, and keeps what has been added to that row since, such as the quantity.
    expect(list.withHiddenValues({ ...list.state.rows[0], selectedMiktar: '2' })).toMatchObject({
      tutar: '5.00',
      selectedMiktar: '2',
    });
    expect(queryFields(list.state.fields).map(columnOf)).not.toContain('tutar');
  });
});

describe('the request is the sum of its parts', () => {
  // One condition of the definition, one option that the user can change and one that limits what
  // he may see. Together with a typed filter, a search text and the opening's condition, this
  // gives each source of the request something to lose.
  const own: Partial<ListDefinition> = {
    baseRequest: { filters: [['durum', '=', 'A']] },
    options: [
      {
        key: 'turu',
        title: 'Tür',
        choices: [
          ['1', 'Bir'],
          ['2', 'İki'],
        ],
        initialValue: '1',
      },
      { key: '_key_sis_sube', title: 'Şube', limitsAccess: true, initialValue: '7,8,0' },
    ],
  };
  const opening: Partial<ListParams> = {
    mode: 'pick',
    requestPart: { filters: [['ulke', '=', 'TR']] },
    searchText: '1.2.2023',
  };
  // Writes each filter as one short text, such as `durum=A`, so that content and order can be
  // compared together.
  const fields = (call: Call) =>
    call.request.filters.map((filter: any) => `${filter.field}${filter.operator}${filter.value}`);

  // Both dialects have to carry the same five conditions, but not in the same order or spelling: a
  // chosen option is sent with `=` by a class list and with `IN` by a functional one. No sorts are
  // an empty array in one and an empty text in the other.
  test.each<[Dialect, string[], unknown]>([
    ['class', ['durum=A', 'turu=1', 'tutar>=5', '_key_sis_subeIN7,8,0', 'ulke=TR'], []],
    ['functional', ['tutar>=5', 'turuIN1', '_key_sis_subeIN7,8,0', 'durum=A', 'ulke=TR'], ''],
  ])('%s: search, filter and opening never drop one another', async (dialect, filters, sorts) => {
    const { list, calls } = await open(own, opening, { dialect });
    list.setFilters([{ field: 'tutar', value: '>=5' }]);
    await settled();
    const last = calls.at(-1)!;
    expect(fields(last)).toEqual(filters);
    expect(last.request.sorts).toEqual(sorts);
    // The text is searched in both fields and a match in either counts. `kod` gets it as typed,
    // while `tarih` gets the day: 1.2.2023 is the first of February.
    expect(last.request.params.__whereOR).toEqual([
      { OR: [{ AND: [['kod', '1.2.2023']] }, { AND: [['tarih', '2023-02-01']] }] },
    ]);
  });

  test('conditions of two parts both apply, in whichever form they are given', async () => {
    // A lone condition here and a list of conditions in the opening: the model has to recognise
    // both shapes. The project's `__whereOR` also competes with that of the search for the same
    // key. Merging those two lists would let a row of another kind through because its code
    // matches, so they become separate OR groups under one AND.
    const project = { __where: ['_key_prj_proje', '=', '5'], __whereOR: [['turu', '1']] };
    const { list, calls } = await open(
      { baseRequest: { params: project }, searchFields: ['kod'] },
      { requestPart: { params: { __where: [['_key_sis_depo', 'IN', '7,8']] } } },
    );
    list.searchFor('a');
    await settled();
    expect(calls.at(-1)!.request.params).toEqual({
      __where: [
        {
          AND: [
            {
              AND: [
                ['_key_prj_proje', '=', '5'],
                ['_key_sis_depo', 'IN', '7,8'],
              ],
            },
            { OR: [{ AND: [['turu', '1']] }] },
            { OR: [{ AND: [['kod', 'a']] }] },
          ],
        },
      ],
    });
  });

  test('a code that was typed into a form’s field is also searched as a code', async () => {
    const { calls } = await open({}, { mode: 'pick', searchText: 'SE', props: { lookupCode: 'kisakod' } });
    await settled();
    const [{ OR }] = calls.at(-1)!.request.params.__whereOR;
    // The field that opened the list names its code column, which joins the search as one more
    // alternative although it isn't among `searchFields`.
    expect(OR).toContainEqual({ AND: [['kisakod', 'SE']] });
  });

  test('a list for picking doesn’t share its filter; the list itself still has it when it is opened again', async () => {
    const first = await open();
    first.list.setFilters([{ field: 'kod', value: 'A' }]);
    const pick = await open({}, { mode: 'pick' });
    expect(pick.list.state.filters).toEqual([]);
    pick.list.setFilters([{ field: 'kod', value: 'B' }]);
    // The list of users, which names the own key, comes behind the menu.
    data.kullaniciKey = 7n;
    expect((await open()).list.state.filters).toEqual([{ field: 'kod', value: 'A' }]);
    data.loginNumber++;
    expect((await open()).list.state.filters).toEqual([]);
  });

  test('applies the saved filter that the user begins with to the first rows', async () => {
    const selector = { fieldname: 'filtre.__tablotercihleri', widgettype: 'combo', default: 'Benim' };
    const service = {
      getFields: async () => [{ alanlar: [selector] }],
      // Saved filters are also asked for under other names, such as that of the chosen search
      // fields, so any other name gets null.
      getSavedFilter: async (_code: string, name: string) =>
        name === 'Benim' ? { kod: 'A', marka: '' } : null,
    } as unknown as ListService;
    const { list, calls, keys } = await open({}, {}, { service });
    await calls[0]!.answer(rowsFrom(0));
    // The first request was sent before the saved filter was known. Its 25 rows don't match the
    // filter and are thrown away; the second request brings the right ones. `marka` is empty in
    // the saved filter and so doesn't become a condition.
    expect(keys()).toEqual([]);
    expect(fields(calls[1]!)).toEqual(['kodA']);
    expect(list.state.filters).toEqual([{ field: 'kod', value: 'A' }]);
  });

  test('a late saved filter doesn’t replace what the user has set meanwhile', async () => {
    const selector = { fieldname: 'filtre.__tablotercihleri', widgettype: 'combo', default: 'Benim' };
    let come = (_: object) => {};
    const service = {
      getFields: async () => [{ alanlar: [selector] }],
      getSavedFilter: async (_code: string, name: string) =>
        name === 'Benim' ? new Promise<object>(resolve => (come = resolve)) : null,
    } as unknown as ListService;
    const { list } = await open({}, {}, { service });
    list.setFilters([{ field: 'kod', value: 'B' }]);
    // The saved filter arrives after the user has set his own one. What he did last has to win.
    come({ kod: 'A' });
    await settled();
    expect(list.state.filters).toEqual([{ field: 'kod', value: 'B' }]);
  });
});

test('a tab with another list runs that list’s load and has its own options; all tabs share the fiscal period', async () => {
  // A list with its own `load` and an option that starts at 'A'. It is also used as a tab of the
  // project below.
  const tasks = defineList<Row, { own: string }>({
    ...(brands as ListDefinition<Row, { own: string }>),
    code: 'Gts1000',
    load: async () => ({ own: '7' }),
    baseRequest: list => ({ filters: [['_key_sis_departman', '=', list.loadedData.own]] }),
    options: [{ key: 'durum', title: 'Durum', initialValue: 'A' }],
  });
  registerScreens({ Gts1000: async () => tasks });
  const project: ListDefinition = {
    ...brands,
    code: 'Prj1010',
    load: async () => ({ project: '5' }),
    options: [fiscalPeriodOption],
    tabs: [
      { label: 'HAREKETLER', options: [{ key: 'durum', title: 'Durum', initialValue: 'K' }] },
      {
        label: 'GÖREVLER',
        listScreen: 'Gts1000',
        // Within this tab one request needs `own` from the list's `load` and `project` from that
        // of the project, so the loaded data of both must be available together.
        baseRequest: list => ({ filters: [['proje', '=', list.loadedData.project]] }),
      },
    ],
  };
  const { service, calls } = fakeServer();
  const screenParams: ListParams = {
    mode: 'list',
    requestPart: {},
    searchText: '',
    selectedRows: [],
    props: {},
  };
  // The three models share this object. Values of the project's own options, such as the fiscal
  // period, therefore count in each tab, while an option that a tab declares stays with that tab.
  const shared: OpenedList = {
    componentId: 'x',
    screenParams,
    dialect: 'class',
    options: project.options,
    optionValues: {},
    load: project.load,
  };
  const tabs = await Promise.all(
    project.tabs!.map(
      async tab => new ListModel(await loadTabDefinition(project, tab), 'x', shared, service),
    ),
  );
  // Shows a tab, answers its request with no rows and returns the fiscal period followed by the
  // filters. A tab that failed to send a request would return that of the tab before, and the
  // comparison would fail.
  const asked = async (tab: number) => {
    tabs[tab]!.refreshIfOutdated();
    await settled();
    const { request, answer } = calls.at(-1)!;
    await answer([]);
    return [request.donem_kodu, ...request.filters.map((one: any) => `${one.field}=${one.value}`)];
  };
  data.donem_kodu = 2;
  expect(await asked(0)).toEqual([2, 'durum=K']);
  // Whatever has become of them: all belong to the project.
  expect(await asked(1)).toEqual([2, '_key_sis_departman=7', 'proje=5']);
  // Sets the shared period and the status in the second tab. The first tab must take over period 1
  // but keep its own `durum=K`, though both options have the same key.
  tabs[1]!.options.setValues({ donem: 1, durum: 'P' });
  await settled();
  await calls.at(-1)!.answer([]);
  expect(await asked(0)).toEqual([1, 'durum=K']);
  expect(tabs[0]!.context.fiscalPeriod).toBe(1);
});

test.each([
  ['>=5', 'numeric', [['>=', '5']]],
  ['<=1.234,5', 'numeric', [['<=', '1234.5']]],
  ['>5.000', 'numeric', [['>', '5000']]],
  ['!A', undefined, [['!', 'A']]],
  [
    '100:200',
    'numeric',
    [
      ['>=', '100'],
      ['<', '200'],
    ],
  ],
  [
    '1.3.2026:1.4.2026',
    'date',
    [
      ['>=', '2026-03-01'],
      ['<', '2026-04-01'],
    ],
  ],
  ['10:15', 'time', [['', '10:15']]],
  ['10:15:00', undefined, [['', '10:15:00']]],
])('typed condition %s on a %s field', (text, type, expected) => {
  const types: Record<string, string> = type ? { f: type } : {};
  expect(parseUserFilter('f', text, types, 'class').map(([, operator, value]) => [operator, value])).toEqual(
    expected,
  );
  // A functional list sends even a range as a single condition, where a class list sends two.
  expect(parseUserFilter('f', text, types, 'functional')).toHaveLength(1);
});

// The text's end is excluded, but the user means the last day to count, so formatting adds a day:
// 31 March becomes 2026-04-01, also across the end of a year. Parsing takes that day away again,
// or the end would move on each time the filter is opened.
test.each<[from: string | undefined, to: string | undefined, text: string]>([
  ['2026-03-01', '2026-03-31', '2026-03-01:2026-04-01'],
  ['2026-03-05', '2026-03-05', '2026-03-05:2026-03-06'],
  ['2026-03-01', undefined, '>=2026-03-01'],
  [undefined, '2025-12-31', '<2026-01-01'],
])('days from %s to %s are both included', (from, to, text) => {
  expect(dayRange.format(from, to)).toBe(text);
  expect(dayRange.parse(text)).toEqual(to ? [from, to] : [from]);
});

describe('a text that isn’t in the usual fields', () => {
  const fields = [
    { fieldname: 'filtre.__tablotercihleri', widgettype: 'combo' },
    { fieldname: 'filtre.unvan', title: 'Ünvan' },
  ];
  // Rows show three columns, but `gizli` isn't in the server's field list. The wider search
  // therefore covers `kod` and `unvan` only.
  const own: Partial<ListDefinition> = {
    searchFields: ['kod'],
    row: { design: rowDesign(['kod', 'unvan', 'gizli']) },
  };
  const service = { getFields: async () => [{ alanlar: fields }] } as unknown as ListService;
  // Opens the list, searches for a text in the usual field and answers that nothing was found. The
  // tests begin where the model decides whether to search more widely, which would be `calls[2]`.
  const search = async (text: string, more: Partial<ListService> = {}) => {
    const opened = await open(own, {}, { service: { ...service, ...more } });
    await opened.calls[0]!.answer(rowsFrom(0));
    opened.list.searchFor(text);
    await settled();
    expect(opened.calls[1]!.request.params).toEqual({ __whereOR: [{ OR: [{ AND: [['kod', text]] }] }] });
    await opened.calls[1]!.answer([]);
    return opened;
  };

  test('is searched in all fields that are shown, on every page; the next text begins as usual', async () => {
    const { list, calls } = await search('ahmet');
    const everywhere = { __where: [{ OR: [{ AND: [['kod', 'ahmet']] }, { AND: [['unvan', 'ahmet']] }] }] };
    expect(calls[2]!.request.params).toEqual(everywhere);
    infoPanel.updatePanel('Kayıt bulunamadı.', 'Warning');
    await calls[2]!.answer(rowsFrom(0));
    // The warning belongs to the narrow search. Now that the wider one has found rows, it would be
    // wrong and must disappear.
    expect(infoPanel.msg).toBe('');
    void list.loadMore();
    // The second page has to use the same wider conditions: the narrow ones would give the second
    // page of another result.
    expect(calls[3]!.request.params).toEqual(everywhere);
    list.searchFor('veli');
    await settled();
    expect(calls[4]!.request.params.__where).toBeUndefined();
  });

  test('isn’t found: the list names the searched fields', async () => {
    const { list, calls } = await search('ahmet');
    await calls[2]!.answer([]);
    expect(calls).toHaveLength(3);
    expect(list.state).toMatchObject({ phase: 'ready', rows: [], searchedIn: ['kod', 'unvan'] });
  });

  test('if the wider search is refused, the first answer counts; if it is lost, it doesn’t', async () => {
    const refused = await search('ahmet');
    await refused.calls[2]!.answer({ refused: 'Alan yok' });
    // A refusal says something about the wider search alone, so the empty answer to the narrow one
    // stands and `searchedIn` names just `kod`. After a lost answer nobody knows whether there are
    // rows, so the list must not claim that there are none.
    expect(refused.list.state).toMatchObject({ phase: 'ready', rows: [], searchedIn: ['kod'] });
    const lost = await search('ahmet');
    await lost.calls[2]!.answer('lost');
    expect(lost.list.state.phase).toBe('failed');
  });

  // The mark 2 means searched and 3 means not searched, so this user has chosen `kod` alone.
  const chosen = { getSavedFilter: (async () => ({ kod: 2, unvan: 3 })) as any };
  test('is only searched in the user’s search fields if he has chosen some, in every spelling', async () => {
    // No third request: the user's choice of fields isn't widened. For `gokce` there is one, as
    // the word has other spellings with Turkish letters, but it still leaves out `unvan`.
    expect((await search('ahmet', chosen)).calls).toHaveLength(2);
    const { calls } = await search('gokce', chosen);
    const tree = JSON.stringify(calls[2]!.request.params.__where);
    expect([tree.includes('"kod"'), tree.includes('"unvan"')]).toEqual([true, false]);
  });

  test('can also be searched in the other fields if the user wants that, until he types another text', async () => {
    const { list, calls } = await open(own, {}, { service });
    await calls[0]!.answer(rowsFrom(0));
    list.searchFor('ahmet');
    await settled();
    await calls.at(-1)!.answer(rowsFrom(0, 1));
    // The narrow search has found a row, so the list doesn't widen it by itself but offers to.
    expect(list.state).toMatchObject({ nextPage: 'end', canSearchMore: true, searchedIn: ['kod'] });
    list.searchAllFields();
    expect(list.state.rows).toEqual([]);
    await settled();
    expect(calls.at(-1)!.request.params.__where).toHaveLength(1);
    await calls.at(-1)!.answer(rowsFrom(0, 3));
    expect(list.state).toMatchObject({ canSearchMore: false, searchedIn: ['kod', 'unvan'] });
    // Somebody has stored something.
    void list.reload();
    await settled();
    // A reload repeats the wider search that the user asked for. When it is refused, the model
    // goes back to the narrow one instead of showing a failure.
    expect(calls.at(-1)!.request.params.__where).toHaveLength(1);
    await calls.at(-1)!.answer({ refused: 'Alan yok' });
    expect(calls.at(-1)!.request.params.__where).toBeUndefined();
    await calls.at(-1)!.answer(rowsFrom(0, 1));
    list.searchAllFields();
    // A new text directly after the wish for all fields cancels it: the request is a narrow one.
    list.searchFor('veli');
    await settled();
    expect(calls.at(-1)!.request.params.__where).toBeUndefined();
  });
});

// Like days, amounts have an excluded end in the text. Adding 0.01 includes the amount that the
// user has typed: 5000.5 becomes 5000.51, and -3 becomes -2.99. Parsing subtracts it again.
test.each<[[from?: string, to?: string], string]>([
  [['1000', '5000.5'], '1000:5000.51'],
  [['5000'], '>=5000'],
  [[undefined, '-3'], '<-2.99'],
])('amounts from and to %j are both included', (ends, text) => {
  expect(amountRange.format(...ends)).toBe(text);
  expect(amountRange.parse(text)).toEqual(ends);
});

test('a search starts before the field list is there, which is requested once', async () => {
  const getFields = jest.fn(() => new Promise<any>(() => {}));
  const { list } = await open({}, {}, { service: { getFields } });
  list.searchFor('a');
  await settled();
  // The search finds the request for the field list still open and must not send another one.
  // `retry` does ask again, as the first request may never be answered.
  expect(getFields).toHaveBeenCalledTimes(1);
  void list.retry();
  await settled();
  expect(getFields).toHaveBeenCalledTimes(2);
});

test('sends the same search again only after a failure', async () => {
  const { list, calls } = await open();
  list.searchFor('a');
  await settled();
  await calls.at(-1)!.answer('lost');
  // The same text, but the last try has failed, so it is sent again. After a successful answer the
  // same text changes nothing and sends no request.
  list.searchFor('a');
  await settled();
  await calls.at(-1)!.answer(rowsFrom(0, 1));
  const { length } = calls;
  list.searchFor('a');
  await settled();
  expect(calls).toHaveLength(length);
  expect(list.state.rows).toHaveLength(1);
});

test('a typed number is looked up as a code, then as a text; an unknown one shows a message', async () => {
  const scan = {
    interpretCode: (code: string) => ({ params: { barkodWhere: code } }),
    notFoundText: 'Barkod bulunamadı !',
  };
  const said = jest.spyOn(infoPanel, 'updatePanel');
  const { list, calls } = await open({ scan });
  list.searchFor('8690000000012');
  await settled();
  expect(calls.at(-1)!.request.params).toEqual({ barkodWhere: '8690000000012' });
  await calls.at(-1)!.answer([]);
  // No product has this barcode, so the number is searched as a text before the user hears
  // anything. The message comes after both searches have found nothing.
  expect(calls.at(-1)!.request.params.__whereOR).toBeDefined();
  expect(said).not.toHaveBeenCalled();
  await calls.at(-1)!.answer([]);
  expect(said).toHaveBeenCalledWith('Barkod bulunamadı !', 'Warning');
  list.searchFor('8690000000029');
  await settled();
  await calls.at(-1)!.answer(rowsFrom(0, 1));
  await calls.at(-1)!.answer([]);
  // A code that is found removes the message about the one before.
  expect(infoPanel.msg).toBe('');
});

// A text that a form's field hands over can be a code as well. `A-1` also contains a digit and so
// matches `typedCodePattern`, but is still searched as a text: the pattern alone doesn't make it a
// code.
test.each([
  ['the code on a box finds its product', '2100042000049', '2100042000049'],
  ['a part of a shelf’s code isn’t looked up among the barcodes', 'A-1', undefined],
])('%s in the list that a field opens for it', async (_, searchText, code) => {
  const scan = {
    typedCodePattern: /\d/,
    interpretCode: (code: string) => ({ params: { barkodWhere: code } }),
  };
  const { calls, keys } = await open({ scan }, { mode: 'pick', searchText });
  const { barkodWhere } = calls[0]!.request.params as Row;
  expect(barkodWhere).toBe(code);
  await calls[0]!.answer(rowsFrom(0, 1));
  expect(keys()).toEqual(['K0']);
});

test('a quantity that was typed before the list was opened is that of one product, which the user sees there', async () => {
  const [first, second, third] = rowsFrom(0, 3).map((row): Row => ({ ...row, ozelliksayisi: 0 })) as [
    Row,
    Row,
    Row,
  ];
  const { list } = await open({}, { mode: 'pickMany', props: { isRowChange: true, firstQuantity: '5' } });
  const quantities = () => list.state.selected.map(row => row.selectedMiktar);
  // The first one was a slip of the finger.
  for (const row of [first, first, second, third]) list.selection.toggle(row);
  // Selecting the first row used up the 5, and deselecting it gave the quantity back. So the
  // second row gets it and the third starts with 1.
  expect(quantities()).toEqual(['5', 1]);
  list.selection.deselectAll([second, third]);
  // The same holds for several rows at once: the 5 is free again and goes to the first of the
  // newly selected ones.
  list.selection.selectAll([first, second]);
  expect(quantities()).toEqual(['5', 1]);
});

test('a product found by the code on its box is picked as a box, unless the user has changed the unit', async () => {
  const goods: Row = { ...rowsFrom(0, 1)[0]!, ozelliksayisi: 0, anabirimkey: 'piece' };
  const scan = {
    interpretCode: (code: string) => ({ params: { barkodWhere: code } }),
    fetchQuantity: async () => ({ _key: goods._key, selectedBirim: 'box' }),
  };
  const { list, calls } = await open({ scan }, { mode: 'pickMany', props: { isRowChange: true } });
  void list.searchByCode('2100042000049');
  await settled();
  await calls.at(-1)!.answer([goods]);
  list.selection.toggle(goods);
  await settled();
  expect(list.state.selected).toMatchObject([{ selectedMiktar: 1, selectedBirim: 'box' }]);
  list.selection.toggle(goods);
  list.selection.toggle(goods);
  // The user enters a quantity before the unit of the scanned box can arrive. From then on the row
  // is his: it keeps its base unit, 'piece', although he has changed only the quantity.
  list.selection.updateRow(goods, { selectedMiktar: '7' });
  await settled();
  expect(list.state.selected).toMatchObject([{ selectedMiktar: '7', selectedBirim: 'piece' }]);
});

test.each<[string, (list: ListModel) => void, object]>([
  [
    'a read code',
    list => list.searchFor('8690000000012'),
    { params: { barkodWhere: '8690000000012', own: '7' } },
  ],
  [
    'a sort',
    list => list.setSorts([{ field: 'kod', title: 'Kod', sorttype: 'ASC' }]),
    { sorts: [{ field: 'kod' }] },
  ],
  ['a filter', list => list.setFilters([{ field: 'kod', value: 'A' }]), {}],
])('%s waits while the list is opening: its rows follow from what it loads', async (_, choose, request) => {
  let opened = (_: object) => {};
  // Leaves the list in its opening state until the test calls `opened`.
  const load = () => new Promise<object>(resolve => (opened = resolve));
  const { list, calls, keys } = await open({
    load,
    scan: { interpretCode: async (code, _, c) => ({ params: { barkodWhere: code, own: c.loadedData.own } }) },
    // Both the scan and the base request read `own` from the loaded data. A request sent earlier
    // would go out without a department and show rows of others.
    baseRequest: c => ({ filters: [['bolum', '=', c.loadedData.own]] }),
  });
  choose(list);
  await settled();
  opened({ own: '7' });
  await settled();
  // The user's choice doesn't send a request of its own: it goes into the first one, which is sent
  // when the loading is done.
  expect(calls).toHaveLength(1);
  expect(calls[0]!.request).toMatchObject(request);
  expect(calls[0]!.request.filters).toContainEqual({ field: 'bolum', operator: '=', value: '7' });
  await calls[0]!.answer(rowsFrom(7, 1));
  expect(keys()).toEqual(['K7']);
});

test('shows what the user has restricted the list to, and lets him remove it', async () => {
  data.donem_kodu = 2;
  const options = [statusOption('Durum'), fiscalPeriodOption];
  const { list, calls } = await open({ options }, { fiscalPeriod: 1 });
  // The period that the list was opened with goes before the current one, which is 2.
  expect(calls[0]!.request.donem_kodu).toBe(1);
  list.options.setValues({ durum: 'P' });
  expect(list.options.activeRestrictions(list.context).map(({ text }) => text)).toEqual([
    'Durum: Pasif',
    'Dönem: 1',
  ]);
  // Title and choice are translated separately and put together afterwards, so the dictionary
  // needs no entry for the whole text. It is emptied before the checks, so that a failing one
  // doesn't leave it to other tests.
  translate.setLangDictionary({ Durum: 'Status', Pasif: 'Inactive', Dönem: 'Period' });
  const translated = list.options.activeRestrictions(list.context).map(({ text }) => text);
  translate.setLangDictionary({});
  expect(translated).toEqual(['Status: Inactive', 'Period: 1']);
  // Clearing leads back to the initial values, not to no restriction: the period is the current
  // one again and the status is 'A'.
  for (const { clear } of list.options.activeRestrictions(list.context)) clear();
  await settled();
  expect(list.options.activeRestrictions(list.context)).toEqual([]);
  expect(calls.at(-1)!.request).toMatchObject({ donem_kodu: 2, filters: [{ field: 'durum', value: 'A' }] });
});

// Only the functional list for browsing remembers a chosen status. A class list starts with its
// default again, and so does a list for picking, where a leftover choice could offer passive
// records.
test.each<[Dialect, ListParams['mode'], string]>([
  ['functional', 'list', 'A,P'],
  ['functional', 'pick', 'A'],
  ['class', 'list', 'A'],
])('a %s list that is opened again to %s starts with the state %s', async (dialect, mode, expected) => {
  const options = [statusOption()];
  const first = await open({ options }, {}, { dialect });
  first.list.options.setValues({ durum: 'A,P' });
  const { calls } = await open({ options }, { mode }, { dialect });
  expect(calls[0]!.request.filters).toMatchObject([{ field: 'durum', value: expected }]);
});

test.each<[Dialect, string, object[]]>([
  [
    'class',
    'of the branches and warehouses whose movements the user may see',
    [
      { field: '_key_sis_depo', operator: '=', value: '71' },
      { field: '_key_sis_sube', operator: '=', value: '7' },
    ],
  ],
  [
    'functional',
    'of all his branches, and those that have none',
    [{ field: '_key_sis_sube', operator: 'IN', value: '7,8,0' }],
  ],
])('a %s list of documents shows those %s', async (dialect, _, filters) => {
  // The user may use branches 7 and 8, but sees movements of branch 7 alone and of its warehouse
  // 71. The class list follows the narrower rights; the functional one takes both branches and
  // adds 0 for documents without a branch.
  Object.assign(data, {
    yetkiliSubelerJson: { value: '7,8' },
    yetkiliSubelerHareketJson: { value: '7' },
    depoListHareket: [{ _key: 71 }],
  });
  const documents = { baseRequest: inVisibleWarehouses(), options: [movementBranchOption()] };
  const { calls } = await open(documents, {}, { dialect });
  expect(calls[0]!.request.filters).toEqual(filters);
});

test('returns selected rows in the order of selection, and distinguishes keys above 2^53', async () => {
  const [a, b, c] = rowsFrom(0, 3) as [Row, Row, Row];
  // The selection that is handed in has its key as a string. Toggling the same record with a
  // BigInt key must still find it and deselect it, so only K2 and K1 remain, in the order in which
  // they were tapped.
  const { list } = await open({}, { mode: 'pickMany', selectedRows: [{ ...a, _key: String(a._key) }] });
  list.selection.toggle(c);
  list.selection.toggle(b);
  list.selection.toggle(a);
  list.selection.updateRow(b, { selectedMiktar: '3' });
  expect(list.state.selected).toMatchObject([{ kod: 'K2' }, { kod: 'K1', selectedMiktar: '3' }]);
});

// Each lot holds 40 and the line lacks 60. When goods leave, a lot can't give more than it has:
// 40, then the remaining 20, then nothing. Incoming goods have no such limit, so the first lot
// takes all 60. The fourth lot is set to 0 by hand in each case.
test.each([
  ['goods that leave the warehouse', { lacks: '60', isLimited: true }, ['40', '20', '', '0']],
  ['goods that come in', { lacks: '60' }, ['60', '', '', '0']],
  ['a quantity that nobody has entered', {}, ['', '', '', '0']],
])('lots that are selected share what their line lacks; %s', async (_, line, expected) => {
  const lots = rowsFrom(0, 4).map(row => ({ ...row, miktar: '40.000' }));
  const props = { isRowChange: true, lots: { unit: 'Adet', ...line } };
  const { list } = await open({}, { mode: 'pickMany', props });
  for (const lot of lots) list.selection.toggle(lot);
  list.selection.updateRow(lots[3]!, { selectedMiktar: '0' });
  const { selected } = list.state;
  expect(selected.map(row => row.selectedMiktar)).toEqual(expected);
  // A lot without a quantity isn't dropped: the user is asked for it.
  expect(list.selection.rowsToHandOver(selected)).toHaveLength(3);
});

test('selects all rows that the filter finds, also those of later pages, but none that can’t be taken over', async () => {
  const pick = { refusalReason: (row: Row) => (row.kod === 'K3' ? 'İptal' : undefined) };
  const { list, calls } = await open({ pick }, { mode: 'pickMany' });
  await calls[0]!.answer(rowsFrom(0));
  list.selection.toggle(rowsFrom(1)[0]!);
  const done = list.selectAll();
  await calls[1]!.answer(rowsFrom(25));
  await calls[2]!.answer(rowsFrom(50, 8));
  // Whether another page is requested after the short one is left open here; if it is, it gets no
  // rows.
  await calls[3]?.answer([]);
  await done;
  // 25 + 25 + 8 rows are 58, less K3, which is refused. K1 was selected before and must be neither
  // counted twice nor deselected.
  expect(list.state.selected).toHaveLength(57);
  // `selectableRows` has to include the later pages by now, or some of the 57 would stay selected.
  list.selection.deselectAll(list.selectableRows);
  expect(list.state.selected).toEqual([]);
});

test('selects none where a page can’t be read, and says so', async () => {
  const said = jest.spyOn(infoPanel, 'updatePanel').mockImplementation(() => {});
  const { list, calls } = await open({}, { mode: 'pickMany' });
  await calls[0]!.answer(rowsFrom(0));
  const done = list.selectAll();
  await calls[1]!.answer('lost');
  await done;
  // The first page was readable, but selecting part of the rows would look as if all had been
  // taken.
  expect(list.state.selected).toEqual([]);
  expect(said).toHaveBeenLastCalledWith(expect.stringMatching(/hepsi okunamadı/), 'Warning');
  said.mockRestore();
});

test('picking continues with the restored rows and quantities after the app was closed', async () => {
  const [a, b] = rowsFrom(0, 2) as [Row, Row];
  // Stands for a selection that was restored from outside the model. It must be continued, not
  // replaced, and new picks must be written back to the same object.
  const sharedSelection = new Observable<Row[]>([{ ...a, selectedMiktar: '12' }]);
  const { list } = await open({}, { mode: 'pickMany', sharedSelection });
  list.selection.toggle(b);
  expect(sharedSelection.get()).toMatchObject([{ kod: 'K0', selectedMiktar: '12' }, { kod: 'K1' }]);
});

test('doesn’t show the outcome of the previous change while another one is being sent', async () => {
  const said = jest.spyOn(infoPanel, 'updatePanel').mockImplementation(() => {});
  const service = { call: () => new Promise(() => {}) } as unknown as ListService;
  const { list } = await open({}, {}, { service });
  // Switched on only now, because `open` needs real timers. The call never ends, so after a second
  // the panel has to say that it is being sent.
  jest.useFakeTimers();
  void list.context.sendRowChange({ _key: 1 }, 'scf_marka_sil', { key: 1 });
  jest.advanceTimersByTime(1000);
  jest.useRealTimers();
  expect(said).toHaveBeenCalledWith('Gönderiliyor ...', 'Info');
  said.mockRestore();
});

test('shows values with texts from the record’s form', async () => {
  const field = { fieldname: 'marka.tur', widgettype: 'combo', widgetinit: '[["Y","Yerli"]]' };
  const call = async () => ({ state: 'done', reply: { code: 200, result: [{ alanlar: [field] }] } });
  const { list } = await open(
    { row: { ...brands.row, valueTextsFromForm: { columns: ['tur'], template: ['scf2191', 'SHS'] } } },
    {},
    { service: { call } as unknown as ListService },
  );
  // The form names the field `marka.tur`, the list just `tur`: the texts are kept under the
  // column's name without its prefix.
  expect(list.state.valueTexts.tur).toEqual({ Y: 'Yerli' });
});

test.each([
  ['all of them', NO_RESTRICTION],
  ['both states', 'A,P'],
])(
  'what isn’t found because the list leaves it out from its start is named, and %s can be searched',
  async (_, all) => {
    // The choice that shows all records is either the special value without a restriction or a
    // list of both states. The model has to find it in either form and offer it as the value to
    // search with.
    const choices: Choice[] = [
      ['A', 'Çalışıyor'],
      ['P', 'Çalışmıyor'],
      [all, 'Tümü'],
    ];
    const { list } = await open({
      options: [{ key: 'durum', title: 'Çalışma Durumu', choices, initialValue: 'A' }],
    });
    expect(list.options.initialRestrictions).toEqual({
      text: 'Çalışma Durumu: Çalışıyor',
      valuesWithout: { durum: all },
    });
    await list.options.setValues(list.options.initialRestrictions.valuesWithout);
    // With that value nothing is left out any more, so there is nothing to name.
    expect(list.options.initialRestrictions.text).toBe('');
  },
);

test('a switch that is on from the start is shown, can be switched off, and doesn’t apply to scanned codes', async () => {
  const { list, calls } = await open({
    options: [
      {
        key: 'stoktakiler',
        title: 'Yalnız Stokta Olanlar',
        control: 'switch',
        initialValue: true,
        requestPart: on => (on ? { filters: [['stok', '>', '0']] } : {}),
        ignoredWhenScanned: true,
      },
    ],
    scan: { interpretCode: code => ({ params: { barkodWhere: code } }) },
  });
  // Returns how many filters the latest request has: 1 while the switch restricts the list, 0
  // while it doesn't.
  const hidden = async () => {
    await settled();
    return calls.at(-1)!.request.filters?.length;
  };
  expect(await hidden()).toBe(1);
  expect(list.options.initialRestrictions).toEqual({
    text: 'Yalnız Stokta Olanlar',
    valuesWithout: { stoktakiler: false },
  });
  // A scanned code has to find its product even if none is in stock, so the switch is ignored for
  // this request. It hasn't been switched off: an empty search restricts the list again.
  list.searchFor('8690000000012');
  expect(await hidden()).toBe(0);
  list.searchFor('');
  expect(await hidden()).toBe(1);
  // Unlike an option with choices, a switch that is on is shown even at its initial value, and
  // clearing it turns it off instead of going back to that value.
  const [chip] = list.options.activeRestrictions(list.context);
  expect(chip!.text).toBe('Yalnız Stokta Olanlar');
  chip!.clear();
  expect(await hidden()).toBe(0);
  expect(list.options.activeRestrictions(list.context)).toEqual([]);
});

// The screen's own text is more telling than the server's general one or none at all. But a
// message with news of its own, such as a transferred balance, must reach the user.
test.each([
  ['Kayıt güncellendi.', 'Şule, Oda 102: giriş yapıldı'],
  [undefined, 'Şule, Oda 102: giriş yapıldı'],
  ['Misafirin bakiyesi 500 TL aktarıldı.', 'Misafirin bakiyesi 500 TL aktarıldı.'],
])('shows the success text, unless the server says more: %s', async (msg, said) => {
  const call = async () => ({ state: 'done', reply: { code: 200, msg } });
  const { list } = await open({}, {}, { service: { call } as unknown as ListService });
  void list.context.sendRowChange(
    { _key: 5 },
    'x',
    { kart: {} },
    { successText: 'Şule, Oda 102: giriş yapıldı' },
  );
  await settled();
  expect(infoPanel.msg).toBe(said);
});

test('the last change of a row counts, even if the first one is slow', async () => {
  // Holds one function per sent call, in the order of sending; calling it lets that call succeed.
  const answers: (() => void)[] = [];
  const call = jest.fn(
    (_method: string, _args: Row) =>
      new Promise(resolve => answers.push(() => resolve({ state: 'done', reply: { code: 200 } }))),
  );
  const { list } = await open({}, {}, { service: { call } as unknown as ListService });
  const sent = () => call.mock.calls.map(([, { kart }]) => `${kart._key} ${kart.onay}`);
  const choose = (_key: number, onay: string) =>
    void list.context.sendRowChange({ _key }, 'scf_siparis_onayla', { kart: { _key, onay } });
  choose(8, 'KABUL');
  choose(8, 'RET');
  choose(9, 'KABUL');
  await settled();
  // Changes of one row wait for each other, so RET for row 8 is held back until KABUL is answered;
  // sent together, they could arrive in the wrong order. Row 9 doesn't wait for row 8.
  expect(sent()).toEqual(['8 KABUL', '9 KABUL']);
  answers[0]!();
  await settled();
  expect(sent()).toEqual(['8 KABUL', '9 KABUL', '8 RET']);

  // Nothing is done in the name of who logs in next, and he hears of nothing.
  choose(9, 'RET');
  const said = jest.spyOn(infoPanel, 'updatePanel');
  data.loginNumber++;
  answers[1]!();
  await settled();
  expect(sent()).toHaveLength(3);
  expect(said).not.toHaveBeenCalled();
  said.mockRestore();
});

test('tells the user that nothing was changed without a connection', async () => {
  // The outcome is 'unknown', but `unsent` tells that the call never left the device. That is why
  // the message may say that nothing was changed.
  const call = async () => ({ state: 'unknown', unsent: true });
  const { list } = await open({}, {}, { service: { call } as unknown as ListService });
  void list.context.sendRowChange({ _key: 10 }, 'scf_siparis_onayla', { kart: {} });
  await settled();
  expect(infoPanel.msg).toBe('Bağlantı yok, değişiklik yapılmadı. Tekrar deneyin.');
});
