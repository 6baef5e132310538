import { act, fireEvent, render, screen } from '@testing-library/react-native';
import type { ComponentProps } from 'react';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { CodeEntry } from './CodeEntry';

const [TEA, RICE] = ['8690123456785', '8690000000012'] as const;
const SCANNER = 10;
const HAND = 200;
/** Before a hand goes on to the keys, or to the trigger. */
const PAUSE = 400;

jest.useFakeTimers();
let log: string[];
let now = 0;

/** Keys as a device tells of them; each line end is the return key, and a tab a button that asks something. */
async function press(keys: string, ms: number, pause = PAUSE) {
  const field = screen.getByTestId('barkod-input', { includeHiddenElements: true });
  now += pause;
  await act(() => jest.advanceTimersByTimeAsync(pause));
  for (const key of keys) {
    now += ms;
    await act(() => jest.advanceTimersByTimeAsync(ms));
    if (key === '\n') await fireEvent(field, 'submitEditing', { timeStamp: now });
    else if (key === '\t') for (const event of ['blur', 'focus']) await fireEvent(field, event);
    else {
      await fireEvent(field, 'change', { timeStamp: now });
      await fireEvent.changeText(field, field.props.value + key);
    }
  }
}

/** The codes that were read, which take a quantity once there is one. */
const createNewest = (acceptsFromStart: boolean) => ({
  get acceptsQuantity() {
    return acceptsFromStart || log.length > 0;
  },
  typeQuantity: (many: string) => log.push(`= ${many}`),
});
const newest = createNewest(true);
const entry = (props: Partial<ComponentProps<typeof CodeEntry>> = {}) => (
  <DialogHost>
    <CodeEntry
      label="Barkod"
      testID="barkod"
      quantity={false}
      lastScanQuantity={newest}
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
  await render(entry());
  await fireEvent(screen.getByTestId('barkod-input'), 'focus');
});

/** Digits count while they are typed, until they turn out to belong to a code. */
const counted = () =>
  log
    .join()
    .replace(/(= [\d.]+,)+= ,/g, '')
    .replace(/(= [\d.]+,)+(?==)/g, '')
    .split(',');

type Case = [what: string, keys: [string, number][], log: string[]];
test.each<Case>([
  [
    'digits behind a scan are its quantity',
    [
      [`${TEA}\n`, SCANNER],
      ['36', HAND],
      [`${RICE}\n`, SCANNER],
    ],
    [TEA, '= 36', RICE],
  ],
  [
    'also with the return key, and none of the next code',
    [
      [`${TEA}\n`, SCANNER],
      ['24\n', HAND],
      [`${RICE}\n`, SCANNER],
    ],
    [TEA, '= 24', RICE],
  ],
  [
    'also where a question stood between them',
    [
      [`${TEA}\n`, SCANNER],
      ['36\t', HAND],
      [`${RICE}\n`, SCANNER],
    ],
    [TEA, '= 36', RICE],
  ],
  [
    'a code that is typed by hand stays a code',
    [
      [`${TEA}\n`, SCANNER],
      [`${RICE}\n`, HAND],
    ],
    [TEA, RICE],
  ],
  [
    'so does a lot that is called by its day',
    [
      [`${TEA}\n`, SCANNER],
      ['240115\n', HAND],
    ],
    [TEA, '240115'],
  ],
  [
    'short codes can be typed one after the other',
    [
      ['24\n', HAND],
      ['31\n', HAND],
    ],
    ['24', '31'],
  ],
  [
    'a short code that is scanned is no quantity',
    [
      [`${TEA}\n`, SCANNER],
      ['10042\n', SCANNER],
    ],
    [TEA, '10042'],
  ],
  [
    'digits behind a code that was typed are its quantity, too, as its label can’t be read',
    [
      [`${TEA}\n`, HAND],
      ['6', HAND],
      [`${RICE}\n`, SCANNER],
    ],
    [TEA, '= 6', RICE],
  ],
  [
    'two labels that can’t be read, one after the other',
    [
      [`${TEA}\n`, HAND],
      ['6', HAND],
      [`${RICE}\n`, HAND],
      ['4', HAND],
      ['510317\n', SCANNER],
    ],
    [TEA, '= 6', RICE, '= 4', '510317'],
  ],
  [
    'a quantity, and the next code typed by hand',
    [
      [`${TEA}\n`, SCANNER],
      ['2', HAND],
      [`${RICE}\n`, HAND],
    ],
    [TEA, '= 2', RICE],
  ],
  [
    'a quantity belongs to the scan before it, also where it makes a shop code with the next label',
    [
      [`${TEA}\n`, SCANNER],
      ['18', HAND],
      ['510317\n', SCANNER],
    ],
    [TEA, '= 18', '510317'],
  ],
])('%s', async (_, keys, expected) => {
  for (const [text, ms] of keys) await press(text, ms);
  expect(counted()).toEqual(expected);
});

/** Digits go out with the code that they were typed for. */
const SIX = '510317';
test.each<Case>([
  [
    'whoever types the first quantity before its code goes on like that',
    [
      ['10', HAND],
      [`${TEA}\n`, SCANNER],
      ['5\n', HAND],
      [`${SIX}\n`, SCANNER],
      ['3', HAND],
      [`${RICE}\n`, SCANNER],
    ],
    [`10 × ${TEA}`, `5 × ${SIX}`, `3 × ${RICE}`],
  ],
  [
    'also for codes that are typed by hand, and for those that count once',
    [
      ['10', HAND],
      [`${TEA}\n`, SCANNER],
      [`5${RICE}\n`, HAND],
      [`${SIX}\n`, SCANNER],
      [`2 ${RICE}\n`, HAND],
    ],
    [`10 × ${TEA}`, `5 × ${RICE}`, SIX, `2 ${RICE}`],
  ],
  [
    'and for one that is ended by the return key behind a code typed by hand',
    [
      ['10', HAND],
      [`${TEA}\n`, SCANNER],
      [`5${RICE}\n`, HAND],
      ['3\n', HAND],
      [`${SIX}\n`, SCANNER],
    ],
    [`10 × ${TEA}`, `5 × ${RICE}`, `3 × ${SIX}`],
  ],
  [
    'whoever types it after the first code goes on like that',
    [
      [`${TEA}\n`, SCANNER],
      ['10', HAND],
      [`${SIX}\n`, SCANNER],
      ['5', HAND],
      [`${RICE}\n`, SCANNER],
      [`3 ${TEA}\n`, HAND],
    ],
    [TEA, '= 10', SIX, '= 5', RICE, `3 ${TEA}`],
  ],
])('%s', async (_, keys, expected) => {
  await screen.rerender(entry({ lastScanQuantity: createNewest(false) }));
  for (const [text, ms] of keys) await press(text, ms);
  expect(counted()).toEqual(expected);
});

test.each([
  ['5 Son okutulanın miktarı', [`10 × ${TEA}`, '= 5', `7 × ${RICE}`]],
  ['5 Sonraki kodun miktarı', [`10 × ${TEA}`, `57 × ${RICE}`]],
])(
  'a quantity that is ended where one is awaited for the next code is asked about: %s',
  async (meant, expected) => {
    await screen.rerender(entry({ lastScanQuantity: createNewest(false) }));
    await press('10', HAND);
    expect(screen.getByText('× sonraki kod')).toBeTruthy();
    await press(`${TEA}\n`, SCANNER);
    await press('5\n', HAND);
    expect(screen.queryByRole('button', { name: meant })).toBeNull();
    await press('\n', HAND);
    await fireEvent.press(screen.getByRole('button', { name: meant }));
    await press('7', HAND);
    await press(`${RICE}\n`, SCANNER);
    expect(counted()).toEqual(expected);
  },
);

test('a number typed when the last product is on its shelf belongs to the next one', async () => {
  await screen.rerender(
    entry({ lastScanQuantity: { acceptsQuantity: false, isDone: true, typeQuantity: () => {} } }),
  );
  await press(`${TEA}\n`, SCANNER);
  await press('3', HAND);
  await press(`${RICE}\n`, SCANNER);
  await press(`${TEA}\n`, SCANNER);
  expect(log).toEqual([TEA, `3 × ${RICE}`, TEA]);
});

test('whoever saves and says that a number is the next code’s isn’t asked again when the field has gone', async () => {
  await screen.rerender(entry({ lastScanQuantity: createNewest(false) }));
  await press('10', HAND);
  await press(`${TEA}\n`, SCANNER);
  await press('5', HAND);
  let saving: Promise<void> | undefined;
  await act(() => {
    saving = appServices.waitForLookups();
  });
  await fireEvent.press(screen.getByRole('button', { name: '5 Sonraki kodun miktarı' }));
  await act(() => saving!);
  expect(screen.getByTestId('barkod-input').props.value).toBe('5');
  await screen.rerender(<DialogHost />);
  await act(() => jest.advanceTimersByTimeAsync(0));
  expect(screen.queryByText('Hangisini yazdınız?')).toBeNull();
  expect(infoPanel.msg).toBe('5 bir miktar, buraya yazılmadı.');
});

test.each<[what: string, known: string[], answer: string | undefined, log: string[]]>([
  ['the whole code if there is such a lot', ['240116'], undefined, [TEA, '240116']],
  ['a quantity if there is only the rest', ['40116'], undefined, [TEA, '= 2', '40116']],
  ['what the person says of new lots', [], '240116 Kod', [TEA, '240116']],
  ['what he says, also a quantity', [], '2 + 40116 Miktar + Kod', [TEA, '= 2', '40116']],
])('a digit shortly before the rest of a code is %s', async (_, known, answer, expected) => {
  jest.spyOn(webservice, 'call').mockImplementation(async (method, { filters }: any) => {
    const rows = method === 'scf_lot_listele' && known.includes(filters[0].value) ? [{}] : [];
    return { state: 'done', reply: { result: rows } } as any;
  });
  await press(`${TEA}\n`, SCANNER);
  await press('2', HAND);
  await press('40116\n', SCANNER, 200);
  await act(() => jest.advanceTimersByTimeAsync(0));
  if (answer) await fireEvent.press(screen.getByRole('button', { name: answer }));
  await act(() => jest.advanceTimersByTimeAsync(0));
  expect(counted()).toEqual(expected);
});

test('while the keyboard on the screen is open, digits with the return key are a code', async () => {
  await press(`${TEA}\n`, SCANNER);
  await fireEvent.press(screen.getByTestId('barkod-input-keyboard'));
  await press('24\n', HAND);
  expect(log).toEqual([TEA, '24']);
});

test('digits that were just typed behind a scan count for the save that is pressed at once', async () => {
  await press(`${TEA}\n`, SCANNER);
  await press('4\t', HAND);
  expect(log).toEqual([TEA, '= 4']);
});

test('a code without its return key counts for whoever saves', async () => {
  await press(TEA, HAND);
  await fireEvent(screen.getByTestId('barkod-input'), 'blur');
  expect(log).toEqual([]);
  await act(() => appServices.waitForLookups());
  expect(log).toEqual([TEA]);
  await act(() => appServices.waitForLookups());
  expect(log).toEqual([TEA]);
});

test('nothing goes out with a wrong quantity: what was typed stands there until it is right', async () => {
  const onCode = (code: string, many: string) => log.push(`${many} ${code}`) > 0;
  await screen.rerender(entry({ quantity: true, onCode }));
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
  expect(log).toEqual([`8 ${RICE}`]);
});

test('digits behind a scan are its quantity, also if something else was pressed before the next one', async () => {
  await press(`${TEA}\n`, SCANNER);
  await press('12', HAND);
  await act(() => jest.advanceTimersByTimeAsync(PAUSE));
  await fireEvent(screen.getByTestId('barkod-input'), 'focus');
  await press(`${RICE}\n`, SCANNER);
  expect(counted()).toEqual([TEA, '= 12', RICE]);
});

test('"1.250" behind a scan is asked about, and the next code waits for the answer', async () => {
  data.parameters = { '32767.sis.ondalik.miktar': 3 };
  await press(`${TEA}\n`, SCANNER);
  await press('1.250', HAND);
  await press(`${RICE}\n`, SCANNER);
  expect(log).not.toContain(RICE);
  await fireEvent.press(screen.getByRole('button', { name: '1 250 Tam sayı' }));
  expect(counted()).toEqual([TEA, '= 1250', RICE]);
});

test.each([
  ['345 Kod: Domates', [TEA, '345', RICE]],
  ['345 Miktar', [TEA, '= 345', RICE]],
  [undefined, [TEA, '= 345', RICE]],
])('three digits behind a scan can be other goods: meant is %s', async (meant, expected) => {
  const found = meant ? [{ stokkart: { aciklama: 'Domates' } }] : [];
  jest.spyOn(webservice, 'call').mockResolvedValue({ state: 'done', reply: { result: found } } as any);
  await press(`${TEA}\n`, SCANNER);
  await press('345\n', HAND);
  await press(`${RICE}\n`, SCANNER);
  if (meant) {
    // The next code waits for the answer.
    expect(log).not.toContain(RICE);
    await fireEvent.press(screen.getByRole('button', { name: meant }));
  }
  await act(() => jest.advanceTimersByTimeAsync(0));
  expect(counted()).toEqual(expected);
});

test.each([
  ['Miktar', '= 26364'],
  ['Lot Numarası', '26364'],
])(
  'a lot whose label can’t be scanned is typed by hand, and can be called like a quantity: meant is %s',
  async (meant, expected) => {
    await screen.rerender(entry({ label: 'Lot Numarası', readsSerialsOrLots: true }));
    await press('PEY-3\n', SCANNER);
    await press('26364\n', HAND);
    await fireEvent.press(screen.getByRole('button', { name: `26364 ${meant}` }));
    await act(() => jest.advanceTimersByTimeAsync(0));
    expect(log.at(-1)).toBe(expected);
  },
);
