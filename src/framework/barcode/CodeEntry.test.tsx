import { act, fireEvent, render, screen } from '@testing-library/react-native';
import type { ComponentProps } from 'react';
import { data } from '@/core/data';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { storage } from '@/platform/storage';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { layers } from '@/ui/dialogs/layers';
import { isTyping } from '@/ui/fields/editing';
import { CodeEntry } from './CodeEntry';
import { type LastCode, NextQuantity } from './numberOwner';

const [TEA, RICE] = ['8690123456785', '8690000000012'] as const;
/** The label of a bag that can't be read, so it is typed. */
const BAG = 'KRT-04X';
const SCANNER = 10;
const HAND = 200;
/** Before a hand goes on to the keys, or to the trigger. */
const PAUSE = 400;
/** Whoever waits so long has ended his number. */
const LONG = 2500;

jest.useFakeTimers();
/** What the record has got: codes with their quantities, and "= 3" for a quantity set afterwards. */
let log: string[];
let now = 0;
let users = 0;
/** What the server knows as a code. Undefined: it doesn't answer. */
let known: readonly string[] | undefined;

/** Keys as a device tells of them; each line end is the return key, "<" is Backspace, and a tab a pressed button. */
async function press(keys: string, ms: number, pause = PAUSE) {
  const field = screen.getByTestId('barkod-input', { includeHiddenElements: true });
  now += pause;
  await act(() => jest.advanceTimersByTimeAsync(pause));
  for (const key of keys) {
    now += ms;
    await act(() => jest.advanceTimersByTimeAsync(ms));
    if (key === '\n') await fireEvent(field, 'submitEditing', { timeStamp: now });
    else if (key === '\t') for (const event of ['blur', 'focus']) await fireEvent(field, event);
    else if (key === '<' && !field.props.value)
      await fireEvent(field, 'keyPress', { nativeEvent: { key: 'Backspace' }, timeStamp: now });
    else {
      await fireEvent(field, 'change', { timeStamp: now });
      const text: string = field.props.value;
      await fireEvent.changeText(field, key === '<' ? text.slice(0, -1) : text + key);
    }
  }
}
const answer = (name: string) => fireEvent.press(screen.getByRole('button', { name }));

/** The code that was read last, which can have a quantity unless `state` says otherwise. */
const createLast = (state?: LastCode['lastCodeState']): LastCode => ({
  lastReadingId: undefined,
  get lastCodeState() {
    return state ?? (log.length ? 'open' : 'none');
  },
  setLastQuantity: quantity => {
    log.push(`= ${quantity}`);
    return () => log.push(`not ${quantity}`);
  },
});
let next: NextQuantity | undefined;
const entry = (props: Partial<ComponentProps<typeof CodeEntry>> = {}) => (
  <DialogHost>
    <CodeEntry
      label="Barkod"
      testID="barkod"
      next={next}
      quantity="typed"
      last={createLast()}
      onCode={(code, many) => {
        log.push(many ? `${many} × ${code}` : code);
        return true;
      }}
      {...props}
    />
  </DialogHost>
);
beforeEach(async () => {
  log = [];
  // All tests have the same screen, which would ask for the number that one of them has left.
  next?.value.set('');
  next = new NextQuantity();
  known = [TEA, RICE, BAG];
  data.datalogin.user_name = `user ${++users}`;
  // Nobody is asked for his habit in most tests.
  next.noteTypedBehind();
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any) => {
    if (!known) return { state: 'unknown' };
    const code = args.barkodlist?.[0];
    const isKnown = method === 'scf_barkod_okut' && known.includes(code);
    return { state: 'done', reply: { result: isKnown ? [{ stokkart: { aciklama: 'Mal' } }] : [] } } as any;
  });
  await render(entry());
  await fireEvent(screen.getByTestId('barkod-input'), 'focus');
});

type Keys = [keys: string, ms: number, pause?: number];
type Case = [what: string, keys: Keys[], log: string[]];

test.each<Case>([
  [
    'a number is that of the scan before it',
    [
      [`${TEA}\n`, SCANNER],
      ['36', HAND],
      [`${RICE}\n`, SCANNER],
    ],
    [TEA, '= 36', RICE],
  ],
  [
    'also with the return key, and behind a code that was typed',
    [
      [`${TEA}\n`, HAND],
      ['24\n', HAND],
      [`${RICE}\n`, SCANNER],
    ],
    [TEA, '= 24', RICE],
  ],
  [
    'a pause ends it, and the next digit begins a new one',
    [
      [`${TEA}\n`, SCANNER],
      ['8', HAND],
      ['12', HAND, LONG],
      ['', 0, LONG],
    ],
    [TEA, '= 8', '= 12'],
  ],
  [
    'no pause ends it behind its decimal mark',
    [
      [`${TEA}\n`, SCANNER],
      ['1,', HAND],
      ['5', HAND, LONG],
      ['', 0, LONG],
    ],
    [TEA, '= 1.5'],
  ],
  [
    'what begins with a decimal mark is the rest of it',
    [
      [`${TEA}\n`, SCANNER],
      ['1', HAND],
      [',485', HAND, LONG],
      ['', 0, LONG],
    ],
    [TEA, '= 1', '= 1.485'],
  ],
  [
    'but behind a number with the return key, or none, it is a number without its zero',
    [
      [`${TEA}\n`, SCANNER],
      [',75\n', HAND],
      ['3\n', HAND],
      [',5\n', HAND],
    ],
    [TEA, '= 0.75', '= 3', '= 0.5'],
  ],
  [
    'a pressed button ends it',
    [
      [`${TEA}\n`, SCANNER],
      ['4\t', HAND],
    ],
    [TEA, '= 4'],
  ],
  [
    'Backspace opens it again, and it is corrected',
    [
      [`${TEA}\n`, SCANNER],
      ['15', HAND],
      ['<2\n', HAND, LONG],
    ],
    [TEA, '= 15', '= 12'],
  ],
  [
    'or taken back',
    [
      [`${TEA}\n`, SCANNER],
      ['15', HAND],
      ['<<', HAND, LONG],
    ],
    [TEA, '= 15', 'not 15'],
  ],
  [
    'nothing that is typed later changes it, known or not',
    [
      [`${TEA}\n`, SCANNER],
      ['6', HAND],
      ['KRT-99\n', HAND, LONG],
    ],
    [TEA, '= 6', 'KRT-99'],
  ],
  [
    'one with a blank behind it is always the next code’s',
    [
      [`${TEA}\n`, SCANNER],
      [`3 ${RICE}\n`, HAND],
      ['2 ', HAND],
      [`${TEA}\n`, SCANNER],
    ],
    [TEA, `3 × ${RICE}`, `2 × ${TEA}`],
  ],
  [
    'a minus takes away what is scanned next',
    [
      [`${TEA}\n`, SCANNER],
      ['-1', HAND],
      [`${TEA}\n`, SCANNER],
    ],
    [TEA, `-1 × ${TEA}`],
  ],
  [
    'no quantity begins with 0',
    [
      [`${TEA}\n`, SCANNER],
      ['0628\n', HAND],
    ],
    [TEA, '0628'],
  ],
  [
    'a short code that is scanned is no number',
    [
      [`${TEA}\n`, SCANNER],
      ['10042\n', SCANNER],
    ],
    [TEA, '10042'],
  ],
  [
    'nor is a long one that is typed, even if nobody knows it',
    [
      [`${TEA}\n`, SCANNER],
      ['240115\n', HAND],
    ],
    [TEA, '240115'],
  ],
  [
    'a number and the next code are told apart by a pause, as the server knows the code',
    [
      [`${TEA}\n`, SCANNER],
      ['6', HAND],
      [`${BAG}\n`, HAND, 700],
    ],
    [TEA, '= 6', BAG],
  ],
  [
    'or by a check digit, or the first letter',
    [
      [`${TEA}\n`, SCANNER],
      [`5${RICE}\n`, HAND],
      [`4${BAG}\n`, HAND],
    ],
    [TEA, '= 5', RICE, '= 4', BAG],
  ],
  [
    'if the server knows neither, nothing changes but that the whole text is refused by its owner',
    [
      [`${TEA}\n`, SCANNER],
      ['6', HAND],
      ['KRT-99\n', HAND, 700],
    ],
    [TEA, '6KRT-99'],
  ],
])('%s', async (_, keys, expected) => {
  for (const [text, ms, pause] of keys) await press(text, ms, pause);
  expect(log).toEqual(expected);
});

test.each<[what: string, answers: string[], log: string[]]>([
  ['he types first in this record', ['4 Sonraki kod'], [TEA, `4 × ${RICE}`, `12 × ${TEA}`]],
  ['it says nothing of later ones', ['4 Son okutulan', '12 Son okutulan'], [TEA, '= 4', RICE, '= 12', TEA]],
  ['he always types behind his scans', ['4 Hep son okutulan'], [TEA, '= 4', RICE, '= 12', TEA]],
])('whose a number is is asked, and later codes wait: %s', async (_, answers, expected) => {
  data.loginNumber++;
  await press(`${TEA}\n`, SCANNER);
  await press('4', HAND);
  await press(`${RICE}\n`, SCANNER);
  expect(screen.getByText('4: son okutulan için mi, sonraki kod için mi?')).toBeTruthy();
  expect(log).toEqual([TEA]);
  await answer(answers[0]!);
  await press('12', HAND);
  await press(`${TEA}\n`, SCANNER);
  if (answers[1]) await answer(answers[1]);
  expect(log).toEqual(expected);
});

test.each([
  ['goes on typing', true],
  ['has typed on meanwhile', false],
])(
  'digits can be the beginning of a code: whoever closes the question about them and %s',
  async (_, isClosedFirst) => {
    data.loginNumber++;
    known = ['2000042'];
    await press(`${TEA}\n`, SCANNER);
    await press('200', HAND);
    await press('', 0, LONG);
    const close = () => act(async () => void layers.leaveTop());
    if (isClosedFirst) await close();
    expect(screen.getByTestId(/^barkod-input$/, { includeHiddenElements: true }).props.value).toBe(
      isClosedFirst ? '200' : '',
    );
    await press('0042\n', HAND);
    if (!isClosedFirst) await close();
    expect(log).toEqual([TEA, '2000042']);
  },
);

test('"always" holds on other pages, until the next login or a number before its code', async () => {
  const ownerOnNewPage = async () => {
    next = new NextQuantity();
    await screen.rerender(<DialogHost />);
    await screen.rerender(entry({ last: createLast('open') }));
    await press('5', HAND);
    await act(() => jest.advanceTimersByTimeAsync(200));
    const owner = screen.getByText(/ için$| için\?$/).props.children;
    await press('<', HAND);
    return owner;
  };
  expect(await ownerOnNewPage()).toBe('son okutulan için');
  data.loginNumber++;
  expect(await ownerOnNewPage()).toBe('hangi kod için?');
  next!.noteTypedBehind();
  expect(await ownerOnNewPage()).toBe('son okutulan için');
  next!.noteTypedFirst();
  expect(await ownerOnNewPage()).toBe('hangi kod için?');
});

test('whoever types his first number before any code isn’t asked, and goes on like that', async () => {
  data.loginNumber++;
  await press('14\n', HAND);
  await press(`${TEA}\n`, SCANNER);
  await press('6\n', HAND);
  await press(`${RICE}\n`, SCANNER);
  expect(log).toEqual([`14 × ${TEA}`, `6 × ${RICE}`]);
});

test('whoever always types behind his scans is asked about the number after one before the first scan', async () => {
  await press('14\n', HAND);
  await press(`${TEA}\n`, SCANNER);
  await press('6\n', HAND);
  await answer('6 Son okutulan');
  await press(`${RICE}\n`, SCANNER);
  expect(log).toEqual([`14 × ${TEA}`, '= 6', RICE]);
});

test.each([
  ['6 Son okutulan: Çay', [`4 × ${TEA}`, '= 6', `2 × ${RICE}`]],
  ['6 Yok say', [`4 × ${TEA}`, `2 × ${RICE}`]],
])('of two numbers before a scan the first can have been for the one before: %s', async (said, expected) => {
  data.loginNumber++;
  const field = entry({ last: Object.assign(createLast(), { lastScan: { name: 'Çay' } }) });
  await screen.rerender(field);
  await press('4', HAND);
  await press(`${TEA}\n`, SCANNER);
  await press('6', HAND);
  await press('2\n', HAND, LONG);
  // Another mode has another field.
  for (const shown of [<DialogHost key="" />, field]) await screen.rerender(shown);
  await press(`${RICE}\n`, SCANNER);
  await answer(said);
  expect(log).toEqual(expected);
});

test('the first digits of a typed code are no second number, so the one before it stays', async () => {
  data.loginNumber++;
  known = ['10042'];
  await press('4', HAND);
  await press(`${TEA}\n`, SCANNER);
  await press('6\n', HAND);
  await press('10', HAND);
  await press('042\n', HAND, LONG);
  expect(log).toEqual([`4 × ${TEA}`, '6 × 10042']);
});

test('digits that nobody has explained are asked about again before the next code, and no beginning of later ones', async () => {
  data.loginNumber++;
  await press(`${TEA}\n`, SCANNER);
  await press('5', HAND);
  await press(`${RICE}\n`, SCANNER);
  await press('7\n', HAND);
  await act(async () => void layers.leaveTop());
  await answer('5 Son okutulan');
  await answer('7 Son okutulan');
  expect(log).toEqual([TEA, '= 5', RICE, '= 7']);
});

test('a tap on what stands beside the digits changes whose they are, and he is asked about the next ones', async () => {
  await press(`${TEA}\n`, SCANNER);
  await press('4', HAND);
  await act(() => jest.advanceTimersByTimeAsync(200));
  await answer('son okutulan için');
  expect(screen.getByText('sonraki kod için')).toBeTruthy();
  await press(`${RICE}\n`, SCANNER);
  await press('5', HAND);
  await press(`${TEA}\n`, SCANNER);
  await answer('5 Son okutulan');
  expect(log).toEqual([TEA, `4 × ${RICE}`, '= 5', TEA]);
});

test.each<
  [
    what: string,
    state: LastCode['lastCodeState'],
    quantity: 'typed' | undefined,
    number: string,
    log: string[],
  ]
>([
  [
    'the product’s in hand while its shelf is due, in each mode',
    'inHand',
    undefined,
    '25',
    [TEA, '= 25', RICE],
  ],
  ['a code where codes have no number', 'done', undefined, '250', [TEA, '250', RICE]],
  ['a number all the same if it is too short for a code, and waits', 'none', undefined, '25', [TEA, RICE]],
])('a number is %s', async (_, state, quantity, number, expected) => {
  await screen.rerender(entry({ last: createLast(state), quantity }));
  await press(`${TEA}\n`, SCANNER);
  await press(number, HAND);
  await press(`${RICE}\n`, SCANNER);
  expect(log).toEqual(expected);
});

test.each<[state: LastCode['lastCodeState'], said: string, log: string[], habit?: NextQuantity['habit']]>([
  ['done', '4 Sonraki kod', [`4 × ${RICE}`]],
  ['done', '4 Yok say', [RICE]],
  ['removed', '4 Çay', ['= 4', RICE]],
  // Only here the last code could have had it.
  ['removed', '4 Sonraki kod', [`4 × ${RICE}`], 'unknown'],
  ['unseen', '4 Yok say', [RICE]],
])(
  'where his habit can’t tell, he says for each number whose it is: %s, %s',
  async (state, said, expected, habit = 'behindCodes') => {
    const last = Object.assign(createLast(state), { lastScan: { name: 'Çay' } });
    await screen.rerender(entry({ last }));
    await press('4', HAND);
    await press(`${RICE}\n`, SCANNER);
    await answer(said);
    expect([log, next!.habit]).toEqual([expected, habit]);
  },
);

test('a number for the next code stands in its field, and stays while other codes are read', async () => {
  next!.isTypedFirst = true;
  await press(`${TEA}\n`, SCANNER);
  expect(screen.queryByLabelText('Miktar')).toBeNull();
  await press('3', HAND);
  await press('', 0, LONG);
  expect(screen.getByLabelText('Miktar').props.value).toBe('3');
  // Serials have no quantity.
  await screen.rerender(entry({ quantity: undefined }));
  await press('SN-4711\n', SCANNER);
  expect(screen.getByLabelText('Miktar').props.value).toBe('3');
  await screen.rerender(entry());
  await press(`${RICE}\n`, SCANNER);
  expect(log).toEqual([TEA, 'SN-4711', `3 × ${RICE}`]);
  expect(screen.queryByLabelText('Miktar')).toBeNull();
});

test.each([
  ['5 Son okutulan', true, [TEA, '= 5'], ''],
  ['5 Yok say', true, [TEA], ''],
  ['5 Sonraki kodu okut', false, [TEA], '5'],
])(
  'whoever saves while a number waits for its code is asked whose it is: %s',
  async (said, maySave, expected, waiting) => {
    next!.isTypedFirst = true;
    await press(`${TEA}\n`, SCANNER);
    await press('5', HAND);
    const saving = appServices.waitForLookups();
    await act(() => jest.advanceTimersByTimeAsync(0));
    await answer(said);
    expect(await saving).toBe(maySave);
    expect([log, next!.value.get()]).toEqual([expected, waiting]);
  },
);

test.each([
  ['345 Kod: Mal', [TEA, '345', RICE]],
  ['345 Miktar', [TEA, '= 345', RICE]],
])(
  'three digits with the return key are asked about if the server knows them as a code: %s',
  async (meant, expected) => {
    known = ['345'];
    for (const pause of [HAND, LONG]) {
      log = [];
      await press(`${TEA}\n`, SCANNER);
      await press('345', HAND);
      // The return key can also come when the number has already ended.
      await press('\n', 0, pause);
      await press(`${RICE}\n`, SCANNER);
      // The next code waits for the answer.
      expect(log).not.toContain(RICE);
      await answer(meant);
      const final = log.filter((one, at) => one !== 'not 345' && log[at + 1] !== 'not 345');
      expect(final).toEqual(expected);
    }
  },
);

test.each([
  ['1204 Miktar', '= 1204'],
  ['1204 Lot Numarası', '1204'],
])('a lot that is typed by hand can look like a quantity: meant is %s', async (meant, expected) => {
  await screen.rerender(entry({ label: 'Lot Numarası', readsSerialsOrLots: true }));
  await press('PEY-3\n', SCANNER);
  await press('1204\n', HAND);
  await answer(meant);
  expect(log.at(-1)).toBe(expected);
});

test.each<[what: string, known: string[] | undefined, answer: string | undefined, log: string[]]>([
  ['the whole code if there is such a product', ['240116'], undefined, [TEA, '240116']],
  ['a number if there is only the rest', ['40116'], undefined, [TEA, '= 2', '40116']],
  ['what the person says of new codes', [], '240116 Kod', [TEA, '240116']],
  [
    'what he says if the server knows both',
    ['240116', '40116'],
    '2 + 40116 Miktar + Kod',
    [TEA, '= 2', '40116'],
  ],
  ['what he says without a connection', undefined, '240116 Kod', [TEA, '240116']],
])('a digit shortly before the rest of a held-up scan is %s', async (_, codes, said, expected) => {
  known = codes;
  await press(`${TEA}\n`, SCANNER);
  await press('2', HAND);
  await press('40116\n', SCANNER, 200);
  if (said) await answer(said);
  expect(log).toEqual(expected);
});

test.each<[what: string, parts: Keys[]]>([
  [
    'at each of its first digits',
    [
      ['869', 120, 600],
      ['0000000012\n', SCANNER, 110],
    ],
  ],
  [
    'twice',
    [
      ['8', SCANNER, 2600],
      ['69', SCANNER, 150],
      ['0000000012\n', SCANNER, 150],
    ],
  ],
  [
    'for long after its first digit',
    [
      ['8', SCANNER, 2600],
      ['690000000012\n', SCANNER, 350],
    ],
  ],
])('a scan that is held up %s is whole, and leaves the number before it', async (_, parts) => {
  await press(`${TEA}\n`, SCANNER);
  await press('34', HAND);
  for (const part of parts) await press(...part);
  expect(log).toEqual([TEA, '= 34', RICE]);
});

test.each<[parts: string[], answer: string, log: string[]]>([
  // The server doesn’t know the rest.
  [['802', '114101487\n'], '802114101487 Kod', [TEA, '= 802', 'not 802', '802114101487']],
  // It knows the whole.
  [['100', '42\n'], '10042 Kod', [TEA, '= 100', 'not 100', '10042']],
  [['100', '42\n'], '42 Miktar', [TEA, '= 100', '= 42']],
  [['1', '10', '42', '\n'], '11042 Kod', [TEA, '= 1', '= 10', '= 42', 'not 42', 'not 10', 'not 1', '11042']],
])('a code that is typed with long pauses is asked about: %j, %s', async (parts, said, expected) => {
  known = ['10042', '11042'];
  await press(`${TEA}\n`, SCANNER);
  for (const [at, part] of parts.entries()) await press(part, HAND, at ? LONG : PAUSE);
  await answer(said);
  expect(log).toEqual(expected);
});

test.each<[what: string, keys: Keys[], answer: string | undefined, log: string[]]>([
  [
    'a decimal number',
    [
      ['0,62', HAND],
      ['207\n', HAND, LONG],
    ],
    '207 Kod: Mal',
    [TEA, '= 0.62', '207'],
  ],
  [
    'a number just before it',
    [
      ['5', HAND],
      ['207\n', HAND, 700],
    ],
    '5 + 207 Miktar + Kod',
    [TEA, '= 5', '207'],
  ],
  [
    'a decimal number, and its own first digit, which seemed to be one more decimal',
    [
      ['2,5', HAND],
      ['8', HAND, 1000],
      ['690000000012\n', HAND, LONG],
    ],
    undefined,
    [TEA, '= 2.58', 'not 2.58', '= 2.5', RICE],
  ],
  [
    'a number and its own first digits',
    [
      ['6', HAND],
      ['20', HAND, LONG],
      ['7\n', HAND, LONG],
    ],
    '207 Kod',
    [TEA, '= 6', '= 20', 'not 20', '207'],
  ],
  [
    'a number and its own first digits, which the server can tell',
    [
      ['6', HAND],
      ['869', HAND, LONG],
      ['0000000012\n', HAND, LONG],
    ],
    undefined,
    [TEA, '= 6', '= 869', 'not 869', RICE],
  ],
  [
    'its own first digits with zeros',
    [
      ['1', HAND],
      ['00', HAND, LONG],
      ['42', HAND, LONG],
      ['\n', HAND, LONG],
    ],
    undefined,
    [TEA, '= 1', 'not 1', '10042'],
  ],
])('a code that is typed behind %s leaves the quantity before it', async (_, keys, said, expected) => {
  known = ['207', RICE, '10042'];
  await press(`${TEA}\n`, SCANNER);
  for (const part of keys) await press(...part);
  if (said) await answer(said);
  expect(log).toEqual(expected);
});

test('what waits for an answer is named at the next start if the app is closed before', async () => {
  known = ['207'];
  await press('207\n', HAND);
  await press(`${RICE}\n`, SCANNER);
  const name = `@erp:waitingInput/${data.uye_kodu}/${data.user_name}`;
  const left = (await storage.get(name))!;
  expect(JSON.parse(left)).toEqual(['207', RICE]);
  await answer('207 Kod: Mal');
  expect(log).toEqual(['207', RICE]);
  expect(await storage.get(name)).toBeUndefined();
  data.datalogin.user_name = `user ${++users}`;
  await storage.set(`@erp:waitingInput/${data.uye_kodu}/${data.user_name}`, left);
  await screen.rerender(<DialogHost />);
  await screen.rerender(entry());
  await act(() => jest.advanceTimersByTimeAsync(500));
  expect(screen.getByText(/yeniden girin: 207 8690000000012$/)).toBeTruthy();
  await answer('Tamam');
});

test('without an answer of the server the user says whether digits are a code', async () => {
  known = undefined;
  await press(`${TEA}\n`, SCANNER);
  await press('10042\n', HAND);
  await answer('10042 Kod');
  expect(log).toEqual([TEA, '10042']);
});

test('while the keyboard on the screen is open, digits with the return key are a code, and no pause ends them', async () => {
  await press(`${TEA}\n`, SCANNER);
  await fireEvent.press(screen.getByTestId('barkod-input-keyboard'));
  await press('2', HAND);
  await press('4\n', HAND, LONG);
  expect(log).toEqual([TEA, '24']);
});

test('a question waits as long as somebody is typing a number, which it would cut in two', async () => {
  await press(`${TEA}\n`, SCANNER);
  expect(isTyping()).toBe(false);
  await press('2', HAND);
  await act(() => jest.advanceTimersByTimeAsync(300));
  expect(isTyping()).toBe(true);
  await press('4\n', HAND);
  expect(isTyping()).toBe(false);
  expect(log).toEqual([TEA, '= 24']);
});

test.each<[what: string, keys: Keys[], log: string[]]>([
  [
    'something else was typed behind it',
    [
      ['24', HAND],
      ['KRT', HAND, LONG],
      ['<<<<<', HAND],
    ],
    [TEA, '= 24'],
  ],
  [
    'it has been taken back, and the one before it counts',
    [
      ['8', HAND],
      ['24', HAND, LONG],
      ['<<<<', HAND, LONG],
    ],
    [TEA, '= 8', '= 24', 'not 24'],
  ],
])('Backspace leaves a number alone if %s', async (_, keys, expected) => {
  await press(`${TEA}\n`, SCANNER);
  for (const part of keys) await press(...part);
  expect(log).toEqual(expected);
});

test('neither Backspace nor a decimal mark changes other goods, such as picked ones, by a number of those before', async () => {
  let lastReadingId = 1;
  const last: LastCode = {
    ...createLast('open'),
    get lastReadingId() {
      return lastReadingId;
    },
  };
  await screen.rerender(entry({ last }));
  for (const keys of ['<', ',5\n']) {
    await press('24', HAND);
    await press('', 0, LONG);
    lastReadingId++;
    await press(keys, HAND);
  }
  expect(log).toEqual(['= 24', '= 24', '= 0.5']);
});

test('Backspace also opens a number of which the server hasn’t said yet what it is', async () => {
  const server = jest.spyOn(webservice, 'call');
  server.mockImplementation(async () => {
    await new Promise(resolve => setTimeout(resolve, 1500));
    return { state: 'done', reply: { result: [] } } as any;
  });
  await press(`${TEA}\n`, SCANNER);
  await press('145\n', HAND);
  await press('<<', HAND);
  await press('2\n', HAND);
  await act(() => jest.advanceTimersByTimeAsync(5000));
  expect(log).toEqual([TEA, '= 12']);
  // A code isn't opened again.
  await fireEvent.press(screen.getByTestId('barkod-input-keyboard'));
  await press('24\n', HAND);
  await press('<', HAND);
  expect(screen.getByTestId('barkod-input').props.value).toBe('');
});

test.each([
  ['knows', 'Raf Yeri: 17', '17'],
  ['doesn’t answer for', undefined, '17'],
  ['doesn’t know', '', '= 17'],
])('a scan of two digits that the server %s', async (_, label, expected) => {
  await screen.rerender(entry({ last: { ...createLast('open'), describeCode: async () => label } }));
  await press(`${TEA}\n`, SCANNER);
  await press('17\n', SCANNER);
  expect(log).toEqual([TEA, expected]);
});

test('a number goes on in the code field that takes the place of the one in which it was begun', async () => {
  await press('1', HAND);
  await screen.rerender(<DialogHost />);
  await act(() => jest.advanceTimersByTimeAsync(100));
  await screen.rerender(entry());
  await press('2', HAND);
  await press(`${TEA}\n`, SCANNER);
  expect(log).toEqual([`12 × ${TEA}`]);
});

test('a code without its return key counts for whoever saves, once', async () => {
  await press(TEA, HAND);
  await fireEvent(screen.getByTestId('barkod-input'), 'blur');
  expect(log).toEqual([]);
  for (let times = 0; times < 2; times++) await act(async () => void (await appServices.waitForLookups()));
  expect(log).toEqual([TEA]);
});

test.each([
  ['120 Miktar', '= 120'],
  ['0 Miktar', '= 0'],
])('a 0 behind a number and a pause is its end, or takes its place: %s', async (said, expected) => {
  await press(`${TEA}\n`, SCANNER);
  await press('12', HAND);
  await press('0', HAND, LONG);
  await press(`${RICE}\n`, SCANNER, LONG);
  await answer(said);
  expect(log).toEqual([TEA, '= 12', expected, RICE]);
});

test.each<[habit: NextQuantity['habit'], said: string | undefined, log: string[]]>([
  ['beforeCodes', undefined, [TEA, `4 × ${RICE}`]],
  ['behindCodes', '4 Çay', [TEA, '= 4', RICE]],
  ['behindCodes', '4 Sonraki kod', [TEA, `4 × ${RICE}`]],
])('a number in the field "Miktar" can be that of either code: %s, %s', async (habit, said, expected) => {
  next!.isTypedFirst = habit === 'beforeCodes';
  const last = Object.assign(createLast(), { lastScan: { name: 'Çay' } });
  await screen.rerender(entry({ quantity: 'field', last }));
  await press(`${TEA}\n`, SCANNER);
  const many = screen.getByLabelText('Miktar');
  await fireEvent(many, 'focus');
  await fireEvent.changeText(many, '4');
  await fireEvent(many, 'submitEditing', {});
  if (said) await answer(said);
  await press(`${RICE}\n`, SCANNER);
  expect(log).toEqual(expected);
});

test.each([
  ['begins a record with it', []],
  ['is asked about it', [TEA]],
])(
  'whoever enters quantities in the field "Miktar", and %s, still types others behind his scans',
  async (_, before) => {
    const last = Object.assign(createLast(), { lastScan: { name: 'Çay' } });
    await screen.rerender(entry({ quantity: 'field', last }));
    for (const code of before) await press(`${code}\n`, SCANNER);
    const many = screen.getByLabelText('Miktar');
    for (const quantity of ['4', '3']) {
      await fireEvent(many, 'focus');
      await fireEvent.changeText(many, quantity);
      await fireEvent(many, 'submitEditing', {});
      if (before.length && quantity === '4') await answer('4 Sonraki kod');
      await press(`${RICE}\n`, SCANNER);
    }
    await press('5', HAND);
    await press(`${BAG}\n`, SCANNER);
    expect(log).toEqual([...before, `4 × ${RICE}`, `3 × ${RICE}`, '= 5', BAG]);
  },
);

test('nothing goes out with a wrong quantity: what was typed stands there until it is right', async () => {
  await screen.rerender(entry({ quantity: 'field' }));
  const many = screen.getByLabelText('Miktar');
  await fireEvent(many, 'focus');
  await fireEvent.changeText(many, '5+3');
  await fireEvent(many, 'blur');
  expect(many.props.value).toBe('5+3');
  await press(`${TEA}\n`, SCANNER);
  await press(`${RICE}\n`, HAND);
  expect(log).toEqual([]);
  await fireEvent(many, 'focus');
  await fireEvent.changeText(many, '8');
  await fireEvent(many, 'blur');
  await press('\n', HAND);
  expect(log).toEqual([`8 × ${RICE}`]);
});

test.each<[typed: string, decimals: number, answer: string | undefined, quantity: string]>([
  ['1.250', 3, '1 250 Tam sayı', '1250'],
  // As scales write one kilogram.
  ['1.000', 2, '1 Küsuratlı', '1.000'],
  ['1.255', 2, undefined, '1255'],
  ['1.000', 0, undefined, '1000'],
])(
  '"%s" with %i decimals is asked about if it can mean two quantities, and the next code waits for the answer',
  async (typed, decimals, said, quantity) => {
    data.parameters = { '32767.sis.ondalik.miktar': decimals };
    await press(`${TEA}\n`, SCANNER);
    await press(typed, HAND);
    await press(`${RICE}\n`, SCANNER);
    if (said) {
      expect(log).toEqual([TEA]);
      await answer(said);
    }
    expect(log).toEqual([TEA, `= ${quantity}`, RICE]);
  },
);
