/** Every declared list against the demo company: whoever types above it what its rows show finds them. */

import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import { grantRights } from '@/core/testing';
import { normalizeForSearch } from '@/core/text';
import { type CallArguments, webservice } from '@/core/webservice';
import { documentSession } from '@/documents/documentSession';
import { saveInTest } from '@/framework/form/testing';
import type { ListModel } from '@/framework/list/listModel';
import { addActions, connectToScreen, rowMenuActions } from '@/framework/list/rowActions';
import { formatWithTexts, type ListDefinition, type Row } from '@/framework/list/types';
import { cellText } from '@/framework/rows/cellText';
import { columnOf, queryFields } from '@/framework/rows/listFields';
import { cellsByLine, emptyDesignCell, FIXED_TEXT, NO_FIELD, SLOTS } from '@/framework/rows/rowDesign';
import { EditingSession } from '@/framework/session/editingSession';
import { exampleParams, logInWithScreens, openListTabs, untilLoaded } from '../demo-server/openLists.ts';
import { registeredScreens } from '../demo-server/registeredScreens.ts';
import { REPLY_VARIANTS, type ReplyVariant } from '../demo-server/replyVariants.ts';
import { createDemoCompany } from '../demo-server/testing.ts';

/**
 * One company serves the whole file, so records that a test changes or adds are still there for
 * the tests after it.
 */
const demo = createDemoCompany();
// Answers every web service call in this process, so that the lists run their real code without a
// network.
jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => demo.callServer(method, args));

const screens = registeredScreens(require);
/**
 * Returns the definition of a registered list. Screens without a definition, or whose definition
 * names no server method, give undefined and so drop out of `names`.
 */
const defOf = (name: string): ListDefinition | undefined => {
  const def = screens.get(name)?.()?.def;
  return def?.method ? def : undefined;
};
const names = [...screens.keys()].filter(defOf);

beforeAll(() => logInWithScreens(screens));

/** Opens a list, and returns those of its tabs that have rows. */
async function open(name: string, props?: CallArguments): Promise<ListModel[]> {
  // Some lists open only with parameters, such as a parent record. Unless the test gives them,
  // examples are made from rows of the demo company.
  const given =
    props ??
    exampleParams(name, table => demo.fetchResult(`${table}_listele`, { params: { __tumdonemler: true } }));
  // Tabs without rows are dropped, so positions in the result count only the filled ones, and a
  // test may take the first row of any list it gets.
  return (await openListTabs(name, defOf(name)!, given)).filter(list => list.state.rows.length);
}

/** Returns the texts that a row shows, by the names of their fields. */
function textsOf({ state }: ListModel, row: Row): Map<string, string> {
  const cells = cellsByLine(state.design).flat();
  // Draws each slot of a cell by itself, by putting its field name into `labelOne` of an otherwise
  // empty field. Drawn together, the texts of several fields would run into one, and it would be
  // unclear which field a text belongs to. A field that is drawn twice keeps the text of its last
  // place, as the Map below overwrites equal names.
  const drawn = cells.flatMap(cell =>
    SLOTS.flatMap((slot): [string, string][] => {
      const name = cell.field[`label${slot}`];
      if (name === NO_FIELD || name === FIXED_TEXT) return [];
      const field = { ...emptyDesignCell().field, labelOne: name };
      const value = formatWithTexts(row[name], state.valueTexts[name]);
      return [[name, cellText({ ...cell, field }, { [name]: value }, state.types).trim()]];
    }),
  );
  // Single letters are left out, as nearly every row contains them.
  return new Map(drawn.filter(([, text]) => text.length > 1));
}

/**
 * The texts of each list's first rows, as the usual server has given them: every other server must lead to the same.
 */
const shown = new Map<string, string[][]>();

describe.each([
  ['a server as usual', []],
  ['a server that spells everything otherwise', REPLY_VARIANTS],
])('%s', (_, kinds) => {
  // Logs in anew after switching, so that what the login reads also comes in the chosen spelling.
  const again = async (...odd: ReplyVariant[]) => {
    demo.setReplyVariants(...odd);
    await logInWithScreens(screens);
  };
  beforeAll(() => again(...kinds));
  // Brings the usual replies back for the tests that follow this block.
  afterAll(() => again());

  test.each(names)('%s', async name => {
    // Collects the misses instead of failing at the first one, so that one run names every field
    // of the list that can't be found.
    const missed: string[] = [];
    const lists = await open(name);
    expect(lists).not.toEqual([]);
    const texts = lists.map(list => [...textsOf(list, list.state.rows[0]!).values()]);
    // In the first round nothing is stored yet, so the texts are compared with themselves and then
    // kept. The second round compares with those, which is why the usual server has to come first.
    expect(texts).toEqual(shown.get(name) ?? texts);
    shown.set(name, texts);
    for (const list of lists) {
      const [row] = list.state.rows as [Row];
      // Reading a row again in which nothing has changed gives the same row, and asks the user nothing.
      expect(await list.refreshRow(row)).toEqual(row);
      // The search fields as column names, so that they can be compared with the names that
      // textsOf returns.
      const known = queryFields(list.state.fields).map(columnOf);
      for (const [field, text] of textsOf(list, row)) {
        // Types what a user would read on the row. The searches run one after the other on the
        // same list, each replacing the one before.
        list.searchFor(normalizeForSearch(text));
        await untilLoaded(list);
        // The row may be on a later page, so pages are loaded until it turns up or no more are
        // left.
        while (!list.isAmong(list.state.rows, row) && list.state.nextPage === 'more') await list.loadMore();
        // A missing row counts as a fault in two cases: nothing at all was found, or the server
        // did search this field and still left the row out.
        const { rows, searchedIn } = list.state;
        if (list.isAmong(rows, row)) continue;
        // It is no fault if the usual fields contain the same text in other rows, or if the server can't search this
        // field.
        if ((!rows.length || searchedIn.includes(field)) && known.includes(field))
          missed.push(`${field}: ${text}`);
      }
    }
    expect(missed).toEqual([]);
  });
});

// Narrows the search to one field and saves that choice before searching. If other fields were
// still searched, a task that merely mentions the name could bring a second colleague into the
// set.
test('who looks for names only finds a colleague’s tasks by his', async () => {
  const [list] = (await open('Gts1000')) as [ListModel];
  const key = 'ilgilikullanicikeys';
  await list.saveSearchFields([key], [key]);
  list.searchFor('narsöken');
  await untilLoaded(list);
  const names = list.state.rows.map(row => formatWithTexts(row[key], list.state.valueTexts[key]));
  expect([...new Set(names)]).toEqual(['Oğuz Narsöken']);
});

test.each([
  ['Scf2220', '1', 'scf.scf2220.02.00.00'],
  ['Scf2200', '2', 'scf.scf2200.02.01'],
  ['Scf2280Functional', '3', 'scf.scf2210.02.01.01'],
  ['Scf2700', '4', 'scf.scf2700.02.03'],
  ['Scf1300', 'NÖ', 'scf.scf1300.02.01'],
  ['Scf3100', 'ODM', 'scf.scf3100.02.00.01'],
  ['Scf3100', '2', 'scf.scf3100.02.03.05'],
  ['Scf3100', 'KFBO', 'scf.scf3200.02'],
  ['Bcs1100', 'GOHVL', 'bcs.bcs1100.02.03'],
  ['Ote1200', 'F', 'ote.ote1200.02.01'],
  ['Muh1200', '6', 'muh.muh1200.02.05'],
])('%s: whoever may not enter slips of kind %s makes none by copying one', async (name, kind, right) => {
  // Opening a screen only gets recorded here, so the number of calls tells whether the copy led to
  // a form.
  const push = jest.spyOn(navigation, 'push').mockImplementation(() => {});
  const [list] = (await open(name)).map(connectToScreen) as [ListModel];
  const { rows } = list.state;
  // The demo company has no sales from the cash box, so one is made up.
  const row = rows.find(({ turu }) => turu === kind) ?? { ...rows[0], turu: kind, _key_scf_fatura: 7n };
  const copy = async (...missing: string[]) => {
    // The spy adds up calls, so it is cleared before each attempt; otherwise the second result
    // would include the first.
    push.mockClear();
    const may = grantRights(key => !missing.includes(key));
    // The entry has to be in the menu even without the right, or this would throw. What is tested
    // is that running it then opens nothing.
    await rowMenuActions(list, row)
      .find(({ key }) => key === 'kopyala')!
      .run(row, list.context);
    may.restore();
    return push.mock.calls.length;
  };
  // First without the right, which must open no form, then with all rights, which must open
  // exactly one. The second shows that the 0 is due to the right.
  expect([await copy(right), await copy()]).toEqual([0, 1]);
});

test.each([
  ['Scf2110', 'scf_stokkart_getir'],
  ['Prj1010', 'prj_proje_getir'],
  ['Per1000', 'sis_departman_listele'],
])('%s: whoever has no right to %s has his rows all the same', async (name, method) => {
  // The refusal is set before the list opens and lifted right after, as the demo company is shared
  // with the other tests.
  demo.addFault({ kind: 'refused', method, times: 0 });
  const lists = await open(name);
  demo.clearFaults();
  expect(lists).not.toEqual([]);
});

test('whoever may not change colleagues’ tasks finds no way to it', async () => {
  const push = jest.spyOn(navigation, 'push').mockImplementation(() => {});
  const own = String(data.kullaniciKey);
  const [list] = (await open('Gts1000')).map(connectToScreen) as [ListModel];
  // A task without colleagues counts as the user's own. The comparison looks for text within text:
  // with the own key 1, a task of "10,12" is passed over as well, which merely skips a candidate.
  const theirs = list.state.rows.find(row => !`${row.ilgilikullanicikeys || own}`.includes(own))!;
  const may = grantRights(key => key !== 'gts.gts1000.09');
  const offered = rowMenuActions(list, theirs).map(({ key }) => key);
  // Goes past the menu and asks for a change directly. The form must still open for viewing only.
  list.context.openRecord('Modify', theirs);
  may.restore();
  expect(offered).not.toContain('duzenle');
  expect(push.mock.lastCall![1]).toMatchObject({ mod: 'View', isAuthChange: false });
});

test.each(['Scf1110', 'Prj1010'])(
  '%s: nobody sees other departments’ tasks there without the right',
  async name => {
    const link = name === 'Scf1110' ? '_key_scf_carikart' : '_key_prj_proje';
    const [task] = demo.fetchResult('gts_gorev_listele', {
      filters: [{ field: link, operator: '!', value: 0 }],
    });
    const departments = demo.fetchResult('sis_departman_listele').map(({ _key }: Row) => _key);
    // Moves the task to the department, opens the tabs of its customer or project, and tells
    // whether the task is among the rows there. Only tabs that list tasks are looked at, and keys
    // are compared as text, so 7 and 7n are equal.
    const see = async (department: unknown) => {
      demo.callServer('gts_gorev_guncelle', { kart: { _key: task._key, _key_sis_departman: department } });
      const dataScreen = { _key: task[link], carikartkodu: task.carikartkodu };
      const tabs = await open(name, { parameters: { dataScreen } });
      const shown = tabs.filter(({ body }) => body.method === 'gts_gorev_listele');
      return shown.flatMap(({ state }) => state.rows).some(row => String(row._key) === String(task._key));
    };
    const own = jest.replaceProperty(data, 'ontanimli__key_sis_departman', departments[0]);
    const may = grantRights(key => key !== 'gts.gts1000.06');
    // Both calls change the same task, so they must run one after the other. The first result, for
    // the user's own department, proves that the tab does show the task when it may.
    const seen = [await see(departments[0]), await see(departments[1])];
    may.restore();
    own.restore();
    expect(seen).toEqual([true, false]);
  },
);

test('photos are kept with the code of their record', async () => {
  const push = jest.spyOn(navigation, 'push').mockImplementation(() => {});
  for (const name of names)
    for (const list of (await open(name)).map(connectToScreen)) {
      const [row] = list.state.rows as [Row];
      const entries = rowMenuActions(list, row).filter(({ key }) =>
        ['image_manager', 'resim_ekle'].includes(key),
      );
      for (const { run } of entries) await run(row, list.context);
    }
  const managers = push.mock.calls.filter(([screen]) => screen === 'NuvImageManager');
  // Guards against an empty loop: without enough calls, the check below would pass without having
  // looked at anything.
  expect(managers.length).toBeGreaterThan(5);
  // Asks for at least one letter, digit or underscore, so a missing or blank code fails.
  for (const [, props] of managers) expect(props).toMatchObject({ extraInfo: expect.stringMatching(/\w/) });
});

test('a talk without a subject leaves none in the calendar', async () => {
  const push = jest.spyOn(navigation, 'push').mockImplementation(() => {});
  const [list] = (await open('Gts2000')).map(connectToScreen);
  // Only the subject is taken away and a note put in, so the description must consist of the note
  // alone, with no empty line or "null" for the subject.
  const row = { ...list!.state.rows[0], konu: null, note: 'Aradı' } as Row;
  await rowMenuActions(list!, row)
    .find(({ key }) => key === 'takvim_ekle')!
    .run(row, list!.context);
  expect(push.mock.lastCall![1]).toMatchObject({ duzenleAciklama: 'Not :Aradı' });
});

test.each(['Scf2200', 'Scf2210', 'Scf2220', 'Scf2500', 'Scf2700', 'Shy1000'])(
  '%s: a task that is added among those of a row is one of them',
  async name => {
    const push = jest.spyOn(navigation, 'push').mockImplementation(() => {});
    const [list] = (await open(name)).map(connectToScreen) as [ListModel];
    const [row] = list.state.rows as [Row];
    const entry = rowMenuActions(list, row).find(({ text }) => text === 'Bağlı Görevler')!;
    await entry.run(row, list.context);
    // These props must be taken now, because adding a task below pushes another screen and so
    // replaces `lastCall`.
    const [, props] = push.mock.lastCall!;
    // Opens the list afresh each time, so that the second call sees the saved task. It doesn't use
    // `open`, which would drop the tab if the row has no tasks yet.
    const tasks = async () =>
      (await openListTabs('Gts1000', defOf('Gts1000')!, props!)).map(connectToScreen)[0]!;
    const before = await tasks();
    // Runs the first add action of the filtered list. The props it pushes should carry the link to
    // the row, and the form below is saved with exactly those.
    await addActions(before, before.context)[0]!.run(undefined, before.context);
    const [kind] = demo.fetchResult('gts_gorev_tipi_listele');
    const edits = { gorevno: `GRV-${name}`, note: 'Ara', _key_gts_gorev_tipi: kind };
    const { def } = screens.get('Gts1001')!();
    const { open: form } = await saveInTest(def, push.mock.lastCall![1]!, { server: demo.callServer }, edits);
    expect(form.problem.get()).toBe('');
    // The new task appears under the same filter only if it was saved with the link to the row.
    expect((await tasks()).state.rows).toHaveLength(before.state.rows.length + 1);
  },
);

test('a dealer sees his own members, from the menu as in a look-up', async () => {
  const members = async (name: string) => (await open(name))[0]!.state.rows.map(row => row.uyekodu);
  const all = await members('Nuv1000');
  // Set after all members were read, and put back to 0 at the end, because `data` is shared by the
  // whole file.
  data.tanimli__key_nuv_bayi = demo.fetchResult('nuv_bayi_listele')[0]._key;
  const own = await members('Nuv1000');
  // `own` has at least one row, too: `open` would otherwise return no list, and reading its first
  // one would throw.
  expect(own.length).toBeLessThan(all.length);
  expect(await members('Nuv1000Functional')).toEqual(own);
  data.tanimli__key_nuv_bayi = 0;
});

test('import and export cards have sorts and a row design of their own', async () => {
  const cards = async (kind: number) =>
    (await open('Ith1000', { listFilter: [{ field: 'turu', operator: '=', value: kind }] }))[0]!;
  const imports = await cards(1);
  imports.setSorts([{ field: 'kodu', sorttype: 'DESC', title: 'Kodu' }]);
  // Each call opens a new list, so the sort can only come from what was stored. The other kind
  // must not have received it.
  expect((await cards(1)).state.sorts).toHaveLength(1);
  expect((await cards(2)).state.sorts).toEqual([]);
  expect((await cards(2)).preferences.designName).not.toBe(imports.preferences.designName);
});

test('a group of warehouses holds what happened in each of them', async () => {
  // Some of the movements went from one warehouse of the group to another.
  const dataScreen = demo.findRow('scf_stokkart', 'stokkartkodu', 'KRT-006');
  const tabs = await open('Scf2110', { parameters: { dataScreen } });
  // Relies on the order of the tabs, and on both having rows, since `open` leaves out empty ones.
  const [movements, invoices] = tabs as [ListModel, ListModel];
  for (const list of [movements, invoices]) {
    // Sets all three options each time, so that no choice from the count before remains, and loads
    // every page, as the first one alone would give too small a number.
    const count = async (depo: unknown, depogrubu: unknown) => {
      list.options.setValues({ donem: 0, depo, depogrubu });
      await untilLoaded(list);
      while (list.state.nextPage === 'more') await list.loadMore();
      return list.state.rows.length;
    };
    const groups = await list.options.fetchChoices(list.options.all.find(({ key }) => key === 'depogrubu')!);
    const [group] = groups[0]!;
    // The key of a group lists its warehouses after a colon: "x:3,5" gives "3" and "5".
    const depots = String(group).split(':')[1]!.split(',');
    const single: number[] = [];
    // One at a time, because all counts change the options of the same list.
    for (const depot of depots) single.push(await count(depot, ''));
    expect(single.length).toBeGreaterThan(1);
    // If the warehouses show 4 and 3 rows, the group must show 7. A transfer that is listed under
    // two of them is therefore expected twice in the group.
    expect(await count('', group)).toBe(single.reduce((all, one) => all + one, 0));
  }
});

test('an invoice that was paid at once isn’t shown as open: its payment stands beside it', async () => {
  const session = new EditingSession(documentSession, async (method, args) => demo.callServer(method, args));
  await session.open({ key: '0', sifType: 'FAT', sifTur: '2' });
  const customer = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
  await session.changeHeader('_key_scf_carikart', customer._key);
  // Naming a cash box in the header is what makes this an invoice that is paid at once.
  await session.changeHeader('_key_scf_kasa', demo.findRow('scf_kasakart', 'kasakartkodu', 'K01')._key);
  const { _key: key } = demo.findRow('scf_stokkart', 'stokkartkodu', 'KRT-004');
  // Two pieces at 108 make the 216 that is expected below.
  await session.addLines([{ kalem_turu: 'MLZM', key, miktar: '2', birimfiyati: '108', kdvdurumu: 'D' }]);
  await session.save({});
  const [invoice] = demo.fetchResult('scf_fatura_listele', { limit: 1 });
  const [payments] = await open('Scf4210', { defaultParam: { _key: invoice._key } });
  // The invoice's row leaves 216, and the payment after it brings the rest to 0.
  expect(payments!.state.rows.map(row => Number(row.kalantutar))).toEqual([216, 0]);
});

test('a project shows all that was booked on it, finished or without a branch', async () => {
  const finished: [table: string, change: Row][] = [
    ['gts_gorev', { durum: 'K' }],
    ['shy_servisformu', { durum: 'K' }],
    ['scf_siparis', { _key_sis_sube_source: 0, _key_sis_depo_source: 0 }],
  ];
  const [project] = demo.fetchResult('prj_proje_listele');
  // Each round books one existing record on the project and changes it as the table above says.
  // The tab has to show it in spite of that, and if no tab lists that table, the check fails as
  // well.
  for (const [table, change] of finished) {
    const [row] = demo.fetchResult(`${table}_listele`, { limit: 1 });
    demo.callServer(`${table}_guncelle`, {
      kart: { _key: row._key, _key_prj_proje: project._key, ...change },
    });
    const tabs = await open('Prj1010', { parameters: { dataScreen: project } });
    const shown = tabs.filter(({ body }) => body.method === `${table}_listele`);
    expect(shown.flatMap(({ state }) => state.rows.map(one => one._key))).toContain(row._key);
  }
});
