/**
 * Checks the date of new records, in each way in which one is made: today if nobody has typed one, else the typed one.
 */
import { data } from '@/core/data';
import { keyOf, type Row } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { webservice } from '@/core/webservice';
import { OpenDocument } from '@/documents/form/openDocument';
import { appServices } from '@/framework/appServices';
import type { FormModel } from '@/framework/form/formModel';
import { OpenForm } from '@/framework/form/openForm';
import { valueName } from '@/framework/form/template';
import { OpenServiceForm } from '@/service/form/openServiceForm';
import { logInWithScreens } from '../demo-server/openLists.ts';
import { registeredScreens } from '../demo-server/registeredScreens.ts';
import { createDemoCompany } from '../demo-server/testing.ts';
import { timesheetDay } from './payroll/timesheets/timesheetDays';
import { TimesheetForm } from './payroll/timesheets/timesheetForm';

// The fake clock moves on by itself, a millisecond at a time, so code that waits for a timer still
// finishes. The three functions left real keep promises and callbacks running.
jest.useFakeTimers({ advanceTimers: 1, doNotFake: ['nextTick', 'setImmediate', 'queueMicrotask'] });
afterAll(() => jest.useRealTimers());

const demo = createDemoCompany();
const screens = registeredScreens(require);
const rowsOf = (table: string): Row[] =>
  demo.fetchResult(`${table}_listele`, { limit: 0, params: { __tumdonemler: true } });
/**
 * The record saved last is taken to be the one with the highest key. Keys are compared as BigInt,
 * since as texts "9" would come after "10". An empty table makes reduce throw.
 */
const newest = (table: string): Row =>
  rowsOf(table).reduce((last, row) => (BigInt(row._key) > BigInt(last._key) ? row : last));

/** Resets the demo company and logs in on that day. In January the books of the new year are open. */
async function itIs(day: string): Promise<void> {
  // Compares texts: '2027-01-04' is greater than '2027' because it is longer with the same start,
  // while '2026-12-15' is smaller.
  const isNewYear = day > '2027';
  // For a day in the new year, the data is reset while the clock still stands in December 2026.
  // Only then does the clock move to the day itself, and the books of 2027 are opened on top of
  // the old ones.
  jest.setSystemTime(new Date(isNewYear ? '2026-12-30T10:00:00' : `${day}T10:00:00`));
  demo.resetData();
  jest.setSystemTime(new Date(`${day}T10:00:00`));
  if (isNewYear) demo.openFiscalYear(2027);
  // Calls go straight to the demo company instead of over the network. The current period is only
  // a default: a `donem_kodu` in the arguments comes later in the spread and wins.
  jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (method, args) =>
      demo.callServer(method, { donem_kodu: data.donem_kodu, ...args }),
    );
  jest.spyOn(navigation, 'pop').mockReturnValue();
  // Answers each question at once with its first choice, so that a save that asks something
  // doesn't wait for a user.
  jest
    .spyOn(appServices, 'askUser')
    .mockImplementation(async (_title, _text, choices = ['Tamam']) => choices[0]);
  jest.spyOn(appServices, 'showMessage').mockReturnValue();
  await logInWithScreens(screens);
  data.loginNumber++;
}

/**
 * What the tests need of an opened form, document or service form alike. `form` is optional, so
 * the helpers call `load` before they use it.
 */
interface Opened {
  readonly form?: FormModel;
  readonly problem: { get(): string };
  load(): Promise<void>;
  save(): Promise<void>;
}

/**
 * Shared by all helpers and not set back by itIs, so a number such as X-7 is given out once in the
 * whole run.
 */
let serial = 0;
/** Fills in the required fields with the values of another record, and a number of its own. */
async function fill(form: FormModel, like: Row): Promise<void> {
  for (const { fieldname, widgettype = '', mandatory } of form.shownFields) {
    const name = valueName(fieldname);
    const value = widgettype === 'keyedit' ? `X-${++serial}` : like[name];
    // An amount called exactly `borc` or `tutar` is filled in even if the form doesn't require it.
    // A field for which the other record has no value is left alone.
    const isWanted = (mandatory || /^(borc|tutar)$/.test(name)) && value !== undefined;
    // Date fields stay untouched, because the date that the form sets by itself is what the test
    // checks.
    if (!isWanted || /^date/.test(widgettype) || form.observableField(fieldname).get().field.readonly)
      continue;
    // A combo holds only the key of the chosen record; the record itself goes along as the third
    // argument.
    form.setAsUser(name, widgettype === 'combo' ? keyOf(value) : value, value);
    // Rules set off by this value finish first, so the next field is judged by its state after
    // them.
    await form.waitForRules();
  }
}
/**
 * Returns a function that opens the form later, because the table of ways is built before any test
 * has logged in.
 */
const form =
  (name: string, table: string, parameters: Row = {}) =>
  async (): Promise<Opened> => {
    const open = new OpenForm(screens.get(name)!().def, { mod: 'New', parameters }, appServices, () => {});
    await open.load();
    // The model has to be of the same kind as the new record, for example 'TAH' for a cash slip.
    // Without a `fisTur` the first row will do.
    const like = rowsOf(table).find(({ turu }) => !parameters.fisTur || turu === parameters.fisTur)!;
    await fill(open.form!, demo.fetchResult(`${table}_getir`, { key: like._key }));
    return open;
  };
/** Opens a timesheet of another employee each time, because nobody can have two for one month. */
async function timesheet(): Promise<Opened> {
  const open = new OpenForm(TimesheetForm.def, { mod: 'New' }, appServices, () => {});
  await open.load();
  // The remainder keeps the index between 0 and 29, so 30 openings in a row get 30 different
  // employees. The table needs at least that many rows.
  const person = rowsOf('per_personel')[++serial % 30]!;
  await fill(open.form!, { _key_per_personel: person, _key_sis_sube: person._key_sis_sube });
  return open;
}

async function begun<Sheet extends OpenDocument | OpenServiceForm>(open: Sheet): Promise<Sheet> {
  await open.load();
  const partner = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
  // Not each form that comes here has this field, so it is looked for first.
  if ('_key_scf_carikart' in open.form!.values) open.form!.setAsUser('_key_scf_carikart', partner, partner);
  open.form!.setAsUser('fisno', `X-${++serial}`);
  const { barkodu: no } = demo.findRow('scf_stokkart', 'stokkartkodu', 'KRT-001');
  open.scanQueue.add('multi_barcode', { no, miktar: '1' });
  // The scanned item is entered asynchronously; the caller may only save once its line is there.
  await open.waitForEntries();
  return open;
}
const document = (sifType: string, sifTur: string) => () =>
  begun(new OpenDocument({ componentId: 'a', mod: 'New', parameters: { sifType, sifTur } }, () => ({})));
async function service(): Promise<Opened> {
  const open = await begun(new OpenServiceForm({ componentId: 'a', mod: 'New' }, () => ({})));
  const type = demo.fetchResult('shy_servisformu_tipi_listele')[1];
  open.form!.setAsUser('_key_shy_servisformu_tipi', type, type);
  open.form!.setAsUser('ilgilikisi', 'Ayşe');
  open.form!.lineList('m_sorunlar').add({ values: { aciklama: 'Ses' }, names: ['aciklama'] });
  // The line was added to the list directly and not through setAsUser, so the change is reported
  // here.
  open.form!.markAsChanged('m_sorunlar');
  return open;
}

/** Today, and days that are typed: one of last year, yesterday, tomorrow, and one of next year. */
const DECEMBER = ['2026-12-15', '2025-12-30', '2026-12-14', '2026-12-16', '2027-01-03'];
const JANUARY = ['2027-01-04', '2026-12-30', '2027-01-03', '2027-01-05', '2028-01-03'];
const asTheyAre = (days: string[]) => days;
/** For a date that nobody can change: the first day of the year. */
const first = ([today]: string[]) => [`${today!.slice(0, 4)}-01-01`];
const months = (days: string[]) => days.map(timesheetDay);
/**
 * `day` is the field that holds the date. `days` turns the simulated days into the expected ones:
 * first the date of an untouched record, then those to type.
 */
type Way = [way: string, open: () => Promise<Opened>, table: string, day: string, days: typeof asTheyAre];
const ways: Way[] = [
  ['an invoice', document('FAT', '3'), 'scf_fatura', 'tarih', asTheyAre],
  ['an opening slip', document('MAL', '5'), 'scf_malzeme_fisi', 'tarih', first],
  [
    'a cash slip',
    form('Scf3101', 'scf_kasaislemleri', { fisTur: 'TAH' }),
    'scf_kasaislemleri',
    'tarih',
    asTheyAre,
  ],
  ['a charge to a room', form('Ote1201', 'ote_folyoislem'), 'ote_folyoislem', 'tarih', asTheyAre],
  ['a service form', service, 'shy_servisformu', 'giristarihi', asTheyAre],
  ['a timesheet', timesheet, 'per_personel_puantaj', 'duzenlemetarihi', months],
  ['a task', form('Gts1001', 'gts_gorev'), 'gts_gorev', 'planlamatarihi1', asTheyAre],
  ['a count', form('Scf2361SayimFisiEkle', 'scf_sayimfisi'), 'scf_sayimfisi', 'tarih', asTheyAre],
];
test.each(ways)(
  '%s is of the present day, or of the one that was typed',
  async (_, open, table, name, daysOf) => {
    for (const days of [DECEMBER, JANUARY]) {
      await itIs(days[0]!);
      // For an invoice in December, `untouched` is 2026-12-15 and four days are typed. For an
      // opening slip `first` returns only 2026-01-01, so `typed` is empty and one record is saved.
      const [untouched, ...typed] = daysOf(days);
      const stored: string[] = [];
      // undefined stands for the record in which nobody types a date. It comes first, to match
      // `untouched`.
      for (const day of [undefined, ...typed]) {
        const opened = await open();
        if (day) opened.form!.setAsUser(name, day);
        await opened.save();
        // Checked before the table is read: after a refused save, `newest` would return an older
        // record.
        expect(opened.problem.get()).toBe('');
        stored.push(newest(table)[name]);
      }
      expect(stored).toEqual([untouched, ...typed]);
    }
  },
);

// `was` is what the original holds, `is` what differs in its copy. An empty `is` means that the
// copy keeps all of `was`.
test.each<[of: string, form: string, table: string, was: Row, is: Row]>([
  [
    'last month’s bonus',
    'Per1301',
    'per_ekodemekesinti_fisleri',
    { tarih: '2026-11-30' },
    { tarih: DECEMBER[0] },
  ],
  ['next month’s bonus', 'Per1301', 'per_ekodemekesinti_fisleri', { tarih: '2027-01-31' }, {}],
  [
    'yesterday’s note about a guest',
    'Ote1701',
    'ote_notlar',
    { tarih: '2026-12-14' },
    { tarih: DECEMBER[0] },
  ],
  ['a note for the night when he comes', 'Ote1701', 'ote_notlar', { tarih: '2026-12-31' }, {}],
  [
    'a task',
    'Gts1001',
    'gts_gorev',
    {
      planlamatarihi1: '2026-12-20',
      planlamasaati1: '09:00:00',
      planlamatarihi2: '2026-12-22',
      planlamasaati2: '11:30:00',
    },
    {},
  ],
  [
    'last year’s opening slip',
    'Muh1201',
    'muh_muhasebefisi',
    { turu: '6', tarih: '2025-01-01', saat: '00:00:00' },
    { tarih: '2026-01-01' },
  ],
])('a copy of %s keeps its day only where that was planned', async (_, name, table, was, is) => {
  await itIs(DECEMBER[0]!);
  const row = { ...rowsOf(table)[0]!, ...was };
  const { _key } = row;
  // The stored record gets the same values as the row handed to the form, so both sources agree
  // whichever one the copy is made from.
  expect(demo.callServer(`${table}_guncelle`, { kart: { _key, ...was } }).state).toBe('done');
  const open = new OpenForm(screens.get(name)!().def, { mod: 'Copy', data: row }, appServices, () => {});
  await open.load();
  // `is` overrides `was`: yesterday's note of 2026-12-14 has to become 2026-12-15, while the
  // opening slip changes its date but keeps `turu` and `saat`. Other fields aren't compared.
  expect(open.form!.values).toMatchObject({ ...was, ...is });
});
