/*
 * Runs the input fields inside a small form and compares what they report, in order, with what the
 * user did. `show` draws a field whose value an owner component keeps, and the helpers then act on
 * it through its test ID. Calls of `onChange` and `onDone` land in `heard`, and `setValue` changes
 * the value from outside, as a form does. The tests share both variables and `show` fills them, so
 * it has to run before the helpers.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { type ReactElement, useState } from 'react';
import { Dimensions, StyleSheet } from 'react-native';
import { data } from '@/core/data';
import { NuvButton } from '../buttons/NuvButton';
import { DialogHost } from '../dialogs/dialogs';
import { layers } from '../dialogs/layers';
import { NuvCombo, NuvMultiCombo } from './NuvCombo';
import { NuvDatePicker, NuvTimePicker } from './NuvDatePicker';
import { NuvQuantityInput } from './NuvQuantityInput';
import { NuvCheckBox, NuvSwitch } from './NuvSwitch';
import { NuvNumberInput, NuvTextInput } from './NuvTextInput';
import type { Option } from './options';

type Bind = {
  label: string;
  testID: string;
  value: any;
  onChange: (value: any) => void;
  onDone: (value: any) => void;
};
let heard: [string, unknown][];
let setValue: (value: unknown) => void;

/**
 * Empties `heard`, so that a test sees its own reports only. `draw` runs again whenever the owner
 * renders, so what it draws can depend on the current value.
 */
async function show(first: unknown, draw: (bind: Bind) => ReactElement) {
  heard = [];
  function Owner() {
    const [value, set] = useState(first);
    setValue = set;
    return draw({
      label: 'Alan',
      testID: 'alan',
      value,
      onChange: next => {
        heard.push(['change', next]);
        set(next);
      },
      // Only noted, not stored: the owner knows the value from `onChange` alone, so a changed
      // value has to be reported there first.
      onDone: next => heard.push(['done', next]),
    });
  }
  await render(
    <DialogHost>
      <Owner />
    </DialogHost>,
  );
}

const field = () => screen.getByTestId('alan');
const press = (name: string, role = 'button') =>
  fireEvent.press(screen.getByRole(role as 'button', { name }));
/**
 * Enters the field and gives it the whole text after each key, not the key itself. Without
 * arguments it only sets the focus. It doesn't leave the field.
 */
const type = async (...texts: string[]) => {
  await fireEvent(field(), 'focus');
  for (const text of texts) await fireEvent.changeText(field(), text);
};
const leave = () => fireEvent(field(), 'blur');
/**
 * One key is a number, the other a string, while the cases start with strings such as '1'. That
 * shows that a value finds its entry in spite of the type, and that the list's own key is
 * reported.
 */
const cities: Option[] = [
  [1, 'Ankara'],
  ['2', 'İzmir'],
];

type Case = [
  name: string,
  first: unknown,
  draw: (bind: Bind) => ReactElement,
  use: () => Promise<unknown>,
  said: unknown[],
];
const cases: Case[] = [
  [
    'a text: each key, then once when left',
    'a',
    bind => <NuvTextInput {...bind} />,
    async () => {
      await type('ab', 'abc');
      await leave();
    },
    [
      ['change', 'ab'],
      ['change', 'abc'],
      ['done', 'abc'],
    ],
  ],
  [
    'a text entered and left as it was says nothing',
    'a',
    bind => <NuvTextInput {...bind} />,
    async () => {
      await type();
      await leave();
    },
    [],
  ],
  [
    'the return key finishes; leaving afterwards says nothing more',
    '',
    bind => <NuvTextInput {...bind} />,
    async () => {
      await type('kod');
      await fireEvent(field(), 'submitEditing');
      await leave();
    },
    [
      ['change', 'kod'],
      ['done', 'kod'],
    ],
  ],
  [
    'a number: decimal text, nothing for a key that changes no value',
    '12.50',
    bind => <NuvNumberInput {...bind} decimals={2} />,
    async () => {
      // From 12.50 the text "12,5" is the same value, so nothing is heard. "12," then stands for
      // 12, and the empty text for null.
      await type('12,5', '12,', '');
      await leave();
    },
    [
      ['change', '12'],
      ['change', null],
      ['done', null],
    ],
  ],
  [
    'a choice gives the key as it stands in the list',
    '1',
    bind => <NuvCombo {...bind} options={cities} />,
    async () => {
      await fireEvent.press(field());
      await press('İzmir', 'radio');
    },
    [
      ['change', '2'],
      ['done', '2'],
    ],
  ],
  [
    'the chosen entry chosen again says nothing',
    '1',
    bind => <NuvCombo {...bind} options={cities} />,
    async () => {
      await fireEvent.press(field());
      await press('Ankara', 'radio');
    },
    [],
  ],
  [
    'what comes to be chosen from while the list is open stands there',
    undefined,
    bind => <NuvCombo {...bind} options={bind.value ? cities : cities.slice(0, 1)} />,
    async () => {
      await fireEvent.press(field());
      // The list was opened with Ankara only. This value makes the owner pass both cities, and
      // İzmir has to appear in the list that is already open.
      await act(() => setValue('1'));
      await press('İzmir', 'radio');
    },
    [
      ['change', '2'],
      ['done', '2'],
    ],
  ],
  [
    'the chosen entry chosen again while another value has come',
    '1',
    bind => <NuvCombo {...bind} options={cities} />,
    async () => {
      await fireEvent.press(field());
      // Compared with the value at opening, Ankara would be no change. Compared with '2', which
      // stands now, it is one, and it comes as the number 1 from the list.
      await act(() => setValue('2'));
      await press('Ankara', 'radio');
    },
    [
      ['change', 1],
      ['done', 1],
    ],
  ],
  [
    'several choices',
    [1],
    bind => <NuvMultiCombo {...bind} options={cities} />,
    async () => {
      await fireEvent.press(field());
      await press('İzmir', 'checkbox');
      await press('TAMAM');
    },
    [
      ['change', [1, '2']],
      ['done', [1, '2']],
    ],
  ],
  [
    'a day is cleared',
    '2024-03-05 00:00:00.00',
    bind => <NuvDatePicker {...bind} />,
    () => press('Temizle'),
    [
      ['change', null],
      ['done', null],
    ],
  ],
  [
    'a time is picked and keeps its seconds',
    '14:30:15',
    bind => <NuvTimePicker {...bind} />,
    async () => {
      await fireEvent.press(field());
      // The wheel gives a whole date, here in local time. Only 9:05 is taken from it; the 15
      // seconds come from the old value.
      await fireEvent(screen.getByTestId('picker-wheel'), 'change', {
        nativeEvent: { timestamp: new Date(2024, 0, 1, 9, 5).getTime() },
      });
      await press('Tamam');
    },
    [
      ['change', '09:05:15'],
      ['done', '09:05:15'],
    ],
  ],
  [
    'a switch',
    false,
    bind => <NuvSwitch {...bind} />,
    () => press('Alan', 'switch'),
    [
      ['change', true],
      ['done', true],
    ],
  ],
  [
    'a check box that is locked',
    true,
    bind => <NuvCheckBox {...bind} testID="x" readonly />,
    () => press('Alan', 'checkbox'),
    [],
  ],
];

test.each(cases)('%s', async (_, first, draw, use, said) => {
  await show(first, draw);
  expect(heard).toEqual([]);
  await use();
  expect(heard).toEqual(said);
});

test('a value set by the form is shown and not reported, also while the user types', async () => {
  await show('1', bind => <NuvNumberInput {...bind} decimals={2} />);
  await type('2');
  // The field still has the focus, so 7.5 appears in its editing form, 7,5; leaving adds the
  // second decimal. `onDone` then gets 7.5, not the typed 2, and no change is heard for it.
  await act(async () => setValue('7.5'));
  expect(field().props.value).toBe('7,5');
  await leave();
  expect(field().props.value).toBe('7,50');
  expect(heard).toEqual([
    ['change', '2'],
    ['done', '7.5'],
  ]);
});

test('a button acts on the finished text, although the field keeps its focus', async () => {
  // With this parameter the finished text is put in capitals. That is one more change, heard
  // before `onDone` and before the button's action, because the button finishes the field first.
  data.parameters = { '32767.sis.sistem.herzamanbuyukharf': 'E' };
  await show('', bind => (
    <>
      <NuvTextInput {...bind} />
      <NuvButton text="Kaydet" onPress={() => heard.push(['saved', ''])} />
    </>
  ));
  await type('işlem');
  await press('Kaydet');
  data.parameters = {};
  expect(heard).toEqual([
    ['change', 'işlem'],
    ['change', 'İŞLEM'],
    ['done', 'İŞLEM'],
    ['saved', ''],
  ]);
});

test('an invalid e-mail address stays in the field with an error, and onDone isn’t called', async () => {
  await show('', bind => <NuvTextInput {...bind} kind="email" />);
  await type('ali@firma');
  await leave();
  expect(field().props.value).toBe('ali@firma');
  expect(screen.getByText('Hatalı E-mail Formatı')).toBeTruthy();
  expect(heard).toEqual([['change', 'ali@firma']]);
});

test.each<[string, typeof NuvNumberInput, { decimals: number }, end?: string]>([
  ['a quantity', NuvQuantityInput, { decimals: 2 }],
  ['an amount', NuvNumberInput, { decimals: 2 }],
  ['a tax rate', NuvNumberInput, { decimals: 0 }],
  ['a price, for a scanner without a return key,', NuvNumberInput, { decimals: 2 }, 'blur'],
])(
  '%s that was typed before a code counts, also on a phone that is busy while that is scanned',
  async (_, Input, rules, end = 'submitEditing') => {
    let now = 1000;
    const clock = jest.spyOn(performance, 'now').mockImplementation(() => now);
    let busyAt = '';
    await show('1', bind => {
      // Drawing 62 costs 130 ms of the simulated clock. The typed 6 and the first digit of the
      // code are 160 ms apart, but the 4 also gets its time at least 140 ms after the 2, though
      // the scanner took 10. The pauses alone hardly tell typing from scanning.
      if (bind.value === busyAt) now += 130;
      return <Input {...bind} {...rules} />;
    });
    await fireEvent(field(), 'focus');
    let text = '';
    // A phone gives a key the time at which it hears of it.
    const press = async (key: string) => {
      now += 10;
      text += key;
      await fireEvent(field(), 'change', { timeStamp: now });
      await fireEvent.changeText(field(), text);
    };
    await press('6');
    now += 150;
    busyAt = '62';
    for (const key of '240517') await press(key);
    await fireEvent(field(), end, { timeStamp: now });
    // Comes before the expectations, so that a failing one doesn't leave the simulated clock to
    // later tests.
    clock.mockRestore();
    // Digits of the code may be heard as changes on the way. What counts is that the last change
    // goes back to 6 before `onDone`.
    expect(heard.slice(-2)).toEqual([
      ['change', '6'],
      ['done', '6'],
    ]);
    expect(field().props.value).toBe(end === 'blur' ? '6,00' : '6');
  },
);

test('a code scanned behind a quantity of 12 500 doesn’t change it to 12,5', async () => {
  await show('1', bind => <NuvQuantityInput {...bind} decimals={2} />);
  await fireEvent(field(), 'focus');
  let text = '';
  const press = async (keys: string, ms: number, began: number) => {
    for (const [at, key] of [...keys].entries()) {
      text += key;
      await fireEvent(field(), 'change', { timeStamp: began + at * ms });
      await fireEvent.changeText(field(), text);
      // The field may rewrite its text: with two decimals, 12.500 loses its point at the last
      // zero. The next key has to follow what the field shows, not what was sent.
      text = field().props.value;
    }
  };
  await press('12.500', 150, 1000);
  expect(text).toBe('12500');
  await press('240517', 5, 3000);
  await fireEvent(field(), 'submitEditing', { timeStamp: 3030 });
  expect(heard.at(-1)).toEqual(['done', '12500']);
});

// A question comes only where a point can mean two numbers: with three decimals 12.500 is 12,5 or
// 12 500. 0.985 and 1250.500 can't be grouped thousands, 1.250.000 can't have decimals, and with
// two decimals allowed three digits must be a group.
test.each<[typed: string, more: object, asks: string | undefined]>([
  ['12.500', {}, '12 500 Tam sayı'],
  ['12.500', { decimals: undefined }, '12 500 Tam sayı'],
  ['12,500', {}, undefined],
  ['0.985', {}, undefined],
  ['1250.500', {}, undefined],
  ['1.250.000', {}, undefined],
  ['12.50', {}, undefined],
  ['12.500', { decimals: 2 }, undefined],
])('%s in a quantity %j asks: %s', async (typed, more, asks) => {
  // `more` comes last, so that `decimals: undefined` really takes the 3 away.
  await show('1', bind => <NuvQuantityInput {...bind} decimals={3} {...more} />);
  await type(typed);
  await leave();
  expect(screen.queryAllByRole('button').map(one => one.props.accessibilityLabel)[0]).toBe(asks);
  // The answer closes the question. `editing.ts` counts open ones for the whole module, and
  // actions of buttons wait while there is one.
  if (asks) await press(asks);
});

test('an invalid number stays in the field with the reason, and onDone isn’t called', async () => {
  const refused = jest.fn();
  await show('1', bind => <NuvNumberInput {...bind} decimals={2} onProblemChange={refused} />);
  await type('0,375');
  await fireEvent(field(), 'submitEditing');
  await leave();
  expect(field().props.value).toBe('0,375');
  expect(screen.getByText('En fazla 2 ondalık')).toBeTruthy();
  expect(refused).toHaveBeenLastCalledWith('En fazla 2 ondalık');
  await type('0,37');
  await leave();
  expect(refused).toHaveBeenLastCalledWith(undefined);
  expect(heard.filter(([what]) => what === 'done')).toEqual([['done', '0.37']]);
});

test('a number set by the form replaces an invalid one', async () => {
  await show('1', bind => <NuvNumberInput {...bind} limit={100} />);
  await type('150');
  await leave();
  await act(async () => setValue('10'));
  expect(field().props.value).toBe('10');
});

/** Types a quantity and presses "Kaydet", which has to wait. Returns what it saves later. */
async function typeIntoForm(keys: string[]) {
  const saved: unknown[] = [];
  await show('7', bind => (
    <>
      <NuvQuantityInput {...bind} decimals={3} />
      <NuvButton text="Kaydet" onPress={() => saved.push(bind.value)} />
    </>
  ));
  await type(...keys);
  await press('Kaydet');
  // The press has finished the field, which raised the question, so the action now waits in
  // `runAfterNumberAnswer`.
  expect(saved).toEqual([]);
  return saved;
}

// The second row goes on with a comma because the field shows the typed point as one. It still
// asks, unlike 12,500 typed with a comma, so the point has to be remembered while digits are
// deleted.
test.each([
  ['as it is typed', ['12.5', '12.500']],
  ['after a wrong digit was deleted', ['12.504', '12,50', '12,500']],
])(
  'a button pressed after "12.500" waits until the user has said which number he meant, %s',
  async (_, keys) => {
    const saved = await typeIntoForm(keys);
    await press('12 500 Tam sayı');
    expect(saved).toEqual(['12500']);
    expect(heard.filter(([what]) => what === 'done')).toEqual([['done', '12500']]);
  },
);

test('leaving the question about "12.500" restores the number before and drops the press', async () => {
  const saved = await typeIntoForm(['12.500']);
  // Closing the question takes the number back. The waiting press is dropped, because
  // `finishEditing` doesn't pass `evenIfWithdrawn`.
  await act(async () => void layers.leaveTop());
  expect(field().props.value).toBe('7');
  expect(saved).toEqual([]);
});

test('a long option gets the height that it needs in larger letters', async () => {
  const usual = Dimensions.get('window');
  const window = { width: 360, height: 740, scale: 3, fontScale: 1.3 };
  Dimensions.set({ window, screen: window });
  const name = 'Organize Sanayi Bölgesi 3. Cadde Soğuk Hava Deposu ve Sevkiyat Noktası (eski bina)';
  await show(1, bind => <NuvCombo {...bind} options={[[1, name], ...cities.slice(1)]} />);
  await fireEvent.press(field());
  // The style may be nested, so it is flattened before the height is read, which has to exceed 4
  // times 21 times 1.3, or 109.2.
  const { height } = StyleSheet.flatten(screen.getByRole('radio', { name }).props.style);
  // Such a phone sets it in four lines.
  expect(height).toBeGreaterThan(4 * 21 * 1.3);
  Dimensions.set({ window: usual, screen: usual });
});
