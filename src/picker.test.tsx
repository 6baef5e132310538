import { render } from '@testing-library/react-native';
import { data } from '@/core/data';
import { rememberAsConfirmed } from '@/framework/barcode/largeQuantities';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { layers } from '@/ui/dialogs/layers';
import { createRandom } from '../demo-server/random.ts';
import { type Habits, Picker, pass } from './pickerPerson';
import { beginDay, demo, places } from './pickerPlaces';

/**
 * A picker's days, walked at random: he scans, and types on the scanner's own keys how many there are, while answers take their
 * time, questions stand there and the scanner is held up. Each number counts for the goods that it was typed for, whatever his
 * habits are, and whatever he has said about other numbers that day. `-t` chooses a habit or place.
 *
 * DAYS=300 walks more days, DAY=7 begins with that one. A day that fails prints its story.
 */

jest.mock('@/framework/drafts/deviceCipher');

const USUAL: Habits = {
  typesFirst: false,
  endsNumbers: 0.3,
  typesCodes: 0,
  hasSlowScanner: false,
  changesModes: false,
  typesAhead: 0,
  hasLots: false,
  incidents: 0,
};
const HABITS: Record<string, Partial<Habits>> = {
  'after the scan': {},
  'before the scan': { typesFirst: true },
  'after the scan, always with the return key': { endsNumbers: 1 },
  'before the scan, always with the return key': { typesFirst: true, endsNumbers: 1 },
  'after the scan, with some codes typed by hand': { typesCodes: 0.25 },
  'before the scan, with some codes typed by hand': { typesFirst: true, typesCodes: 0.25 },
  'after the scan, with a slow scanner': { hasSlowScanner: true },
  'before the scan, with a slow scanner': { typesFirst: true, hasSlowScanner: true },
  'after the scan, in changing modes': { changesModes: true },
  'before the scan, in changing modes': { typesFirst: true, changesModes: true },
  'before the scan, and before the goods in hand are on their shelf': { typesFirst: true, typesAhead: 0.3 },
};

/** Walks a day in which somebody with these habits logs in once and works at these places. */
async function walk(names: readonly string[], habits: Habits, seed: number): Promise<void> {
  beginDay(seed);
  // Each day somebody else works here, who hasn't been asked for his habit yet.
  Object.assign(data.datalogin, { user_name: `${names} ${seed} ${Object.values(habits)}` });
  data.loginNumber++;
  const picker = new Picker(`DAY=${seed}`, habits);
  for (const name of names) await picker.visit(name);
}

const { DAY = 1, DAYS } = process.env;
const daysFrom = (many: number) => Array.from({ length: many }, (_, at) => Number(DAY) + at);
beforeAll(async () => Object.assign(data, await demo.fetchLoginData()));
beforeEach(() => render(<DialogHost />));
// A day that has failed leaves its questions open, and others behind them.
afterEach(async () => {
  if (layers.isOpen()) for (let turn = 0; turn < 100; turn++) await pass(3000, () => layers.leaveAll());
});
describe.each(Object.entries(places))('%s', (name, { isQuantityFirst }) => {
  const possible = Object.entries(HABITS).filter(([, habits]) => habits.typesFirst || !isQuantityFirst);
  test.each(possible)('numbers are typed %s', async (_, habits) => {
    for (const day of daysFrom(Number(DAYS ?? 1))) await walk([name], { ...USUAL, ...habits }, day);
  });
});

describe('in a day with one login, everywhere', () => {
  // He has confirmed large quantities on an earlier day, so that each day is the same alone as after others.
  beforeAll(() => rememberAsConfirmed(100_000_000));
  test.each(daysFrom(Number(DAYS ?? 8)))('numbers count for their goods on day %i', async day => {
    const { chance, pick, integerBelow } = createRandom(day + 1_000_000);
    const names = Array.from({ length: 5 + integerBelow(5) }, () => pick(Object.keys(places)));
    const habits: Habits = {
      typesFirst: chance(0.5),
      endsNumbers: pick([0, 0.3, 1]),
      typesCodes: 0.05,
      hasSlowScanner: false,
      changesModes: chance(0.3),
      typesAhead: 0,
      hasLots: true,
      incidents: pick([0.15, 0.5]),
    };
    await walk(names, habits, day);
  });
});
