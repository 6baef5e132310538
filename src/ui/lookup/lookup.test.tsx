/*
 * Drives the lookup fields as a user would and checks what they show, store and report, with the
 * server and the opened lists replaced by mocks. A test sets `answer`, renders a field, mostly
 * inside `Host`, types, leaves the field and lets `finishLookups` wait for the outcome. `Host`
 * passes what the field reports to `value`, `heard` and `unresolved`, which the checks read. Mocks
 * and the row cache outlast a single test.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { useState } from 'react';
import { infoPanel } from '@/core/infoPanel';
import { keyText } from '@/core/keys';
import { navigation, ScreenIdContext } from '@/core/navigation';
import { registerScreens } from '@/core/screenRegistry';
import { type CallOutcome, webservice } from '@/core/webservice';
import { actionOnLeaving, finishLookups, recordIn, stopWaitingForLookups } from './lookup';
import { NuvLookup } from './NuvLookup';
import { NuvMultiLookup } from './NuvMultiLookup';

/**
 * Beyond 2^53 a double can't hold every integer: this key and the next one would round to the same
 * number. A lookup that converts keys to Number would therefore mix up the two rows.
 */
const NEAR = 9223365439785136625n;
const rows = [
  { _key: NEAR, carikartkodu: 'C1', unvan: 'Taşılgaz' },
  { _key: NEAR + 1n, carikartkodu: 'C10', unvan: 'Narsöken' },
];
const target = { targetscreenid: 'scf1100', targetresultkey: 'carikartkodu', infofields: ['unvan'] };

const done = (result: unknown): CallOutcome => ({ state: 'done', reply: { code: '200', result } });
/**
 * The mock reads this at each call, so a test can change the server's answer between two lookups.
 */
let answer: CallOutcome;
const call = jest.spyOn(webservice, 'call').mockImplementation(async () => answer);
const open = jest.spyOn(navigation, 'openScreen');
const accounts = { draw: () => null, method: 'scf_carikart_listele' };
/**
 * A mock, so that a test can make the declaration fail to load or hang. Without the `method` in
 * its result, `fetchRows` makes no call.
 */
const loadAccounts = jest.fn(async () => accounts);
registerScreens({ Scf1100: loadAccounts });

const heard: unknown[] = [];
let value: unknown;
let unresolved: string | undefined;
/**
 * Keeps the value in state, as a form does, so that what the field reports comes back to it as its
 * new value.
 */
function Host({ start }: { start: unknown }) {
  const [now, setNow] = useState(start);
  value = now;
  return (
    <NuvLookup
      {...target}
      optional_parameters
      label="Cari"
      value={now}
      onChange={setNow}
      onDone={(_, row) => heard.push(row)}
      onUnresolved={typed => {
        unresolved = typed;
      }}
    />
  );
}

/**
 * `finishLookups` also repeats lookups that are already unanswered, so a failing answer can lead
 * to more than one call.
 */
async function typeAndLeave(text: string) {
  const field = screen.getByLabelText('Cari');
  await fireEvent(field, 'focus');
  await fireEvent.changeText(field, text);
  await fireEvent(field, 'blur');
  await act(finishLookups);
}

beforeEach(() => {
  heard.length = 0;
  // `mockClear` keeps the implementation that returns `answer`. `mockReset` below drops the result
  // that a test gave to the list, which then returns undefined, as if no row had been picked.
  call.mockClear();
  open.mockReset().mockResolvedValue(undefined);
});

// Both texts are trimmed before they are compared, so spaces around an unchanged code start no
// lookup, and spaces in an empty field don't clear it.
test.each([
  ['C1', 'C1', 'nothing'],
  ['C1', ' C1 ', 'nothing'],
  ['', '  ', 'nothing'],
  ['C1', '', 'clear'],
  ['', 'C1', 'ask'],
  ['C1', 'C2', 'ask'],
])('leaving %j as %j: %s', (before, typed, what) => {
  expect(actionOnLeaving(before, typed)).toBe(what);
});

const refused: CallOutcome = { state: 'refused', reply: { code: 501 }, reasons: ['x'] };
// With "c1" and both rows, `rowsWithCode` keeps only C1, so no list opens. With "C" neither code
// is equal, so both rows remain and the user has to choose; the old record is given up. With "Nar"
// and no rows the list opens, too, but key 7 stays, as it does without a usable answer.
test.each<[string, string, CallOutcome, { shown: string; key: string; heard: unknown[]; opens?: number }]>([
  ['one match is taken at once', 'C1', done([rows[0]]), { shown: 'C1', key: String(NEAR), heard: [rows[0]] }],
  [
    'a whole code is taken beside longer ones',
    'c1',
    done(rows),
    { shown: 'C1', key: String(NEAR), heard: [rows[0]] },
  ],
  ['a name opens the list', 'Nar', done([]), { shown: 'Nar', key: '7', heard: [], opens: 1 }],
  ['several open the list', 'C', done(rows), { shown: '', key: '', heard: [undefined], opens: 1 }],
  ['no answer keeps the typed code', 'C9', { state: 'unknown' }, { shown: 'C9', key: '7', heard: [] }],
  ['a refusal keeps it too', 'C9', refused, { shown: 'C9', key: '7', heard: [] }],
])('%s', async (_, typed, reply, expected) => {
  answer = reply;
  await render(<Host start={{ _key: 7, carikartkodu: 'K7', unvan: 'Eski' }} />);
  await typeAndLeave(typed);
  expect(screen.getByLabelText('Cari').props.value).toBe(expected.shown);
  expect(keyText(recordIn(value)?._key)).toBe(expected.key);
  expect(heard).toEqual(expected.heard);
  expect(open).toHaveBeenCalledTimes(expected.opens ?? 0);
  if (expected.opens)
    expect(open.mock.calls[0]![1]).toMatchObject({ searchTextFromLookup: typed, optional_parameters: true });
  // Unresolved means that the typed text still stands there and no row was reported: "Nar" and
  // both "C9". "C" is emptied and "c1" becomes "C1".
  expect(unresolved).toBe(expected.shown === typed && !expected.heard.length ? typed : undefined);
});

test('the list of matching records doesn’t open above another screen that the user has opened', async () => {
  answer = done(rows);
  // The field belongs to "form", but "chat" is in front. Two rows match "C", which would otherwise
  // open the list.
  const front = jest.spyOn(navigation, 'currentComponentId').mockReturnValue('chat');
  await render(
    <ScreenIdContext value="form">
      <Host start={null} />
    </ScreenIdContext>,
  );
  await typeAndLeave('C');
  front.mockRestore();
  expect(open).not.toHaveBeenCalled();
  expect(screen.getByLabelText('Cari').props.value).toBe('C');
  expect(unresolved).toBe('C');
});

test('a typed code is looked up with the filter of the field', async () => {
  answer = done([]);
  await render(<Host start={null} />);
  await typeAndLeave(' C9 ');
  // The spaces are trimmed, and "C9" is the same in capitals, so the three spellings shrink to one
  // `OR` entry. The third argument, with the timeout, isn't compared.
  expect(call.mock.calls[0]!.slice(0, 2)).toMatchObject([
    'scf_carikart_listele',
    { params: { __whereOR: [{ OR: [{ AND: [['carikartkodu', 'C9']] }] }] }, limit: 10 },
  ]);
});

test.each([
  ['form', 1, ''],
  ['chat', 0, 'Kayıt bulunamadı.'],
])(
  'a message says that no record has the code only if no list opens, with %s in front',
  async (id, lists, said) => {
    answer = done([]);
    infoPanel.updatePanel('');
    const front = jest.spyOn(navigation, 'currentComponentId').mockReturnValue(id);
    await render(
      <ScreenIdContext value="form">
        <Host start={null} />
      </ScreenIdContext>,
    );
    await typeAndLeave('Nar');
    front.mockRestore();
    expect([open.mock.calls.length, infoPanel.msg]).toEqual([lists, said]);
  },
);

test('a save repeats the lookup of a code that got no answer', async () => {
  answer = { state: 'unknown' };
  await render(<Host start={null} />);
  await typeAndLeave('C1');
  expect(screen.getByLabelText('Cari').props.value).toBe('C1');
  expect(screen.getByRole('alert')).toBeTruthy();
  expect(unresolved).toBe('C1');
  // Nothing is typed again from here: `finishLookups` alone starts the repetition.
  answer = done([rows[0]]);
  await act(finishLookups);
  expect(value).toEqual(rows[0]);
  expect(unresolved).toBeUndefined();
});

test('the next save repeats a lookup that the user has stopped waiting for', async () => {
  call.mockImplementationOnce(() => new Promise(() => {}));
  answer = done([rows[0]]);
  await render(<Host start={null} />);
  const field = screen.getByLabelText('Cari');
  await fireEvent.changeText(field, 'C1');
  await fireEvent(field, 'blur');
  await act(async () => {
    // The save must be waiting before the wait is ended, and is awaited only afterwards: the first
    // call never settles, so awaiting at once would hang.
    const save = finishLookups();
    stopWaitingForLookups();
    await save;
  });
  expect([value, unresolved]).toEqual([null, 'C1']);
  await act(finishLookups);
  expect(value).toEqual(rows[0]);
});

// A rejected load ends `loadListSource` at once, a hanging one only through its timer. Both give
// undefined.
test.each([
  ['fails to load', () => Promise.reject(new Error('offline'))],
  ['is too slow', () => new Promise<never>(() => {})],
])('a list whose declaration %s: the typed code stays, says why, and is asked for again', async (_, load) => {
  // Must come before the blur, which starts that timer; a real timer wouldn't follow the advanced
  // clock.
  jest.useFakeTimers();
  answer = done([rows[0]]);
  loadAccounts.mockImplementation(load);
  await render(<Host start={{ _key: 7, carikartkodu: 'K7' }} />);
  const field = screen.getByLabelText('Cari');
  await fireEvent.changeText(field, 'C1');
  await fireEvent(field, 'blur');
  await act(() => jest.advanceTimersByTimeAsync(20_000));
  jest.useRealTimers();
  expect(field.props.value).toBe('C1');
  expect(screen.getByRole('alert')).toHaveTextContent('Sunucuya erişilemiyor!');
  expect(unresolved).toBe('C1');
  // `mockImplementation` outlasts the test, so the working loader is put back for the tests below,
  // too.
  loadAccounts.mockImplementation(async () => accounts);
  await fireEvent(field, 'submitEditing');
  await act(finishLookups);
  expect(value).toEqual(rows[0]);
});

test('the row picked in the list goes to the field that asked', async () => {
  open.mockResolvedValue(rows[1]);
  await render(<Host start={{ _key: 7, carikartkodu: 'K7' }} />);
  await fireEvent.press(screen.getByRole('button', { name: 'Cari: Ara' }));
  expect(open).toHaveBeenCalledWith(
    'Scf1100',
    expect.objectContaining({ isLookup: true, pageType: 'LOOKUP' }),
  );
  expect(value).toEqual(rows[1]);
  expect(screen.getByText('Narsöken')).toBeTruthy();
});

test('a list that depends on another field opens once that has its record, and once only', async () => {
  let known = (_: unknown) => {};
  // Each request puts its own resolver into `known`, so the first is saved before the second press
  // can replace it.
  const narrowed = () => new Promise<any>(resolve => (known = resolve));
  await render(
    <NuvLookup {...target} label="Adres" value={null} onChange={() => {}} resolveFilter={narrowed} />,
  );
  const press = () => fireEvent.press(screen.getByLabelText('Adres: Ara'));
  await press();
  const first = known;
  await press();
  expect(open).not.toHaveBeenCalled();
  const filter = [{ field: 'carikartkodu', operator: '=', value: 'C1' }];
  await act(async () => {
    first(filter);
    known(filter);
  });
  expect(open.mock.calls.map(([, props]: any) => props.listFilter)).toEqual([filter]);
});

test('an answer that comes after more was typed changes nothing', async () => {
  let late = (_: CallOutcome) => {};
  call.mockImplementationOnce(() => new Promise(resolve => (late = resolve)));
  await render(<Host start={null} />);
  const field = screen.getByLabelText('Cari');
  await fireEvent.changeText(field, 'C1');
  await fireEvent(field, 'blur');
  await fireEvent.changeText(field, 'C10');
  await act(async () => late(done([rows[0]])));
  expect(value).toBeNull();
  expect(field.props.value).toBe('C10');
});

test('who doesn’t hear of unresolved codes has no record while another one is sought, and may choose one meanwhile', async () => {
  let late = (_: CallOutcome) => {};
  const slow = () => new Promise<CallOutcome>(resolve => (late = resolve));
  let choose = (_: unknown) => {};
  // Passes no `onUnresolved`, so the old record is withdrawn as null during the search. `choose`
  // changes the value from outside, as a form could.
  function Plain() {
    const [now, setNow] = useState<unknown>({ _key: 7, carikartkodu: 'K7' });
    value = now;
    choose = setNow;
    return <NuvLookup {...target} label="Cari" value={now} onChange={setNow} />;
  }
  await render(<Plain />);
  const field = screen.getByLabelText('Cari');
  // In the first pass nobody chooses, and the late answer is taken. In the second, K8 is chosen
  // before the answer arrives and must survive it.
  for (const chosen of [undefined, { _key: 8, carikartkodu: 'K8' }]) {
    call.mockImplementationOnce(slow);
    await fireEvent.changeText(field, 'C1');
    await fireEvent(field, 'blur');
    expect([value, field.props.value]).toEqual([null, 'C1']);
    if (chosen) await act(() => choose(chosen));
    await act(async () => late(done([rows[0]])));
    await act(finishLookups);
    expect(value).toEqual(chosen ?? rows[0]);
    expect(field.props.value).toBe(chosen?.carikartkodu ?? 'C1');
  }
});

test('a record known by its key shows its code, its own and not its neighbour’s, and reports nothing', async () => {
  // The server returns both rows, so the right one has to be found by its key. Compared as
  // doubles, C1 would match first.
  answer = done(rows);
  await render(<Host start={NEAR + 1n} />);
  await act(async () => {});
  expect(screen.getByLabelText('Cari').props.value).toBe('C10');
  expect(heard).toEqual([]);
});

test('a record known by its key is there at once when its page comes into view again', async () => {
  answer = done(rows);
  const first = await render(<Host start={NEAR + 1n} />);
  await act(finishLookups);
  await first.unmount();
  // No answer can supply the code now, so it has to come from the row cache, which outlives the
  // unmounted field.
  answer = { state: 'unknown' };
  await render(<Host start={NEAR + 1n} />);
  expect(screen.getByLabelText('Cari').props.value).toBe('C10');
});

test('several records: shown by their codes, opened with what was chosen, replaced as a whole', async () => {
  // The mock doesn't feed the rows back, so `value` still holds both, and the clear button is
  // still there after the pick.
  const onChange = jest.fn();
  open.mockResolvedValue([rows[1]]);
  await render(<NuvMultiLookup {...target} label="Cariler" value={rows} onChange={onChange} />);
  expect(screen.getByText('C1,C10')).toBeTruthy();
  await fireEvent.press(screen.getByRole('combobox', { name: 'Cariler' }));
  expect(open).toHaveBeenCalledWith(
    'Scf1100',
    expect.objectContaining({ isMultiLookup: true, widgetData: rows }),
  );
  expect(onChange).toHaveBeenLastCalledWith([rows[1]]);
  await fireEvent.press(screen.getByRole('button', { name: 'Cariler: Temizle' }));
  expect(onChange).toHaveBeenLastCalledWith([]);
});
