/**
 * Timesheets and leaves on which two people work at once, one of whom may not see wages: in any order, with late answers, and
 * with the app closed in between. What is stored is judged by what always holds.
 */

import { data } from '@/core/data';
import { parseStored, toJson } from '@/core/json';
import { keyOf, keyText } from '@/core/keys';
import { sumField, toBigOrZero } from '@/core/numbers';
import type { DraftState } from '@/framework/drafts/draft';
import { createFormDraft, type FormDraft, restoreFormDraft } from '@/framework/form/formDraft';
import type { FormModel } from '@/framework/form/formModel';
import { editLine } from '@/framework/form/formSteps';
import { isStoredOrCopied } from '@/framework/form/lineList';
import type { SavedRecord } from '@/framework/form/loadedForm';
import { OpenForm } from '@/framework/form/openForm';
import { OpenLine } from '@/framework/form/openLine';
import { askUserWith, createTestServices } from '@/framework/form/testing';
import type { FormDefinition, LineFormDefinition, Values } from '@/framework/form/types';
import { EMPLOYEE_CARD_RIGHT } from '@/framework/records/amountRights';
import { createDemoCompany, createRandom, type Random } from '../demo-server/testing.ts';
import { roundToHalfDays } from './payroll/timesheets/timesheetDays';
import { TimesheetEarningForm, TimesheetForm } from './payroll/timesheets/timesheetForm';
import { countDaysAway } from './personnel/leaves/leaveDays';
import { LeaveForm } from './personnel/leaves/leaveForm';

/** Runs for each kind of record. DAYS=500 finds more. */
const RUNS = Number(process.env.DAYS ?? 60);
/**
 * Kept as text, since a number of this size is beyond what JavaScript holds exactly and would lose
 * its last digits.
 */
const LIRA = '9223365439785136625';
/**
 * One company serves all tests and runs here, so a run has to clear away what it stored before the
 * next one starts.
 */
const demo = createDemoCompany();
const list = (table: string): Values[] => demo.fetchResult(`${table}_listele`, { limit: 0 });
const add = (table: string, kart: Values): unknown =>
  (demo.callServer(`${table}_ekle`, { kart }) as any).reply.key;
beforeAll(async () => Object.assign(data, await demo.fetchLoginData()));
/**
 * `setImmediate` comes after the promise callbacks that are already waiting, so one tick lets work
 * that has its answer go on.
 */
const tick = () => new Promise(setImmediate);
const EARNINGS = 'm_ekkazanckalemleri';

/** Somebody who has a record open. */
class Worker {
  form!: FormModel;
  /**
   * Stays undefined until the form closes with an answer; `save` uses that to know when to stop
   * pressing.
   */
  saved?: SavedRecord;
  private open!: OpenForm;
  private readonly app;

  constructor(
    private readonly def: FormDefinition,
    private readonly props: Values,
    private readonly die: Random,
    readonly seesWages: boolean,
    private readonly told: string[],
  ) {
    const app = createTestServices({
      server: demo.callServer,
      parameters: { 'per.personelizin.ontanimlionaydurumu': 'B' },
      defaults: { currency: LIRA },
    });
    // The originals are taken out before both are replaced below; the replacements call them, and
    // would otherwise call themselves.
    const { callServer, userSettings } = app;
    app.userSettings = () => ({
      ...userSettings(),
      // Only the right to employee cards can be missing. Every other right is granted, so the two
      // workers differ in nothing else.
      hasRight: right => seesWages || right !== EMPLOYEE_CARD_RIGHT,
    });
    app.callServer = async (...asked) => {
      // The delay is drawn anew for each call, so a later question can be answered before an
      // earlier one.
      for (let late = die.integerBelow(3); late; late--) await tick();
      // One in ten requests for a person's record fails without reaching the server. The chance is
      // drawn for that method only, so other calls don't use up a random number here.
      const isLost = asked[0] === 'per_personel_getir' && die.chance(0.1);
      return isLost ? { state: 'unknown' } : callServer(...asked);
    };
    // The question titled 'Kaydet' gets 'Tamam', so that saving goes on; any other question gets a
    // random one of its own choices.
    app.askUser = askUserWith(async (title, _, choices) =>
      die.pick(title === 'Kaydet' ? ['Tamam'] : choices),
    );
    this.app = app;
  }

  async begin(): Promise<this> {
    this.open = new OpenForm(this.def, this.props, this.app, answer => {
      this.saved = answer;
    });
    // `form` is there only after loading. A restart comes through here too and replaces it, so
    // callers have to read `worker.form` afresh instead of keeping it.
    await this.open.load();
    this.form = this.open.form!;
    return this;
  }

  /** Closes the app, and goes on with the draft that the device has kept. */
  async restart(): Promise<void> {
    // The draft is taken before `begin` replaces the form, and goes through JSON text, so whatever
    // doesn't survive as text is lost here too. The record is then loaded again, and the draft is
    // laid over it.
    const left = parseStored<DraftState<FormDraft>>(toJson(createFormDraft(this.form)))!;
    this.told.push('-- closed, and opened again');
    await this.begin();
    await restoreFormDraft(this.form, left);
  }

  async choose(name: string, value: unknown): Promise<void> {
    // A user can't type into a readonly field, so the step is skipped and doesn't appear in the
    // story either.
    if (this.form.observableField(name).get().field.readonly) return;
    // In the story, A is a worker who sees wages and B one who doesn't.
    this.told.push(`${this.seesWages ? 'A' : 'B'} ${name} = ${keyText(keyOf(value))}`);
    // A record that was looked up is passed twice, as the value and as the chosen row; a plain
    // value such as '20' comes without a row.
    this.form.setAsUser(name, value, value && typeof value === 'object' ? (value as Values) : undefined);
    // Half of the time the next step starts at once, while answers to this one may still be on
    // their way.
    if (this.die.chance(0.5)) await tick();
  }

  async line(def: LineFormDefinition, at: number | undefined, edits: Values): Promise<Values> {
    // Stands in for the line's screen: it opens the line, makes the edits and saves in one go. It
    // must be in place before `editLine` is called, which gets its result when `OpenLine` calls
    // `done`.
    this.app.openScreen = (_, opening: any) =>
      new Promise(done => {
        const opened = new OpenLine(def, opening, this.app, done);
        for (const [name, value] of Object.entries(edits)) opened.form.setAsUser(name, value);
        void opened.saveAndClose();
      });
    const { list: lines } = this.form.lineList(EARNINGS);
    // The id is noted before the edit, because it still finds the line if its position changes. A
    // new line has none yet, so afterwards the last line is taken.
    const id = at === undefined ? undefined : lines[at]!.id;
    await editLine(this.app, this.form, EARNINGS, id);
    const { list: now } = this.form.lineList(EARNINGS);
    const { values } = now.find(one => one.id === id) ?? now.at(-1)!;
    this.told.push(`${this.seesWages ? 'A' : 'B'} line ${at} ${payOf(edits)}`);
    return values;
  }

  /** Saves, and presses again if a question has stopped it. Returns the problem that is shown, or ''. */
  async save(): Promise<string> {
    // Questions get random answers, so one press may not be enough. It stops at the first success,
    // and after five presses the problem that is left is returned.
    for (let i = 0; i < 5 && !this.saved; i++) await this.open.save();
    this.told.push(`${this.seesWages ? 'A' : 'B'} saves: ${this.open.problem.get() || 'done'}`);
    return this.open.problem.get();
  }
}

/**
 * Runs a test with RUNS random sequences. If some have faults, it throws an error with their number and the story of
 * the first.
 */
async function walk(one: (die: Random, told: string[]) => Promise<string[]>): Promise<void> {
  // Faults are collected over all runs, so the error can tell how many had one. The number after #
  // is the seed, which repeats that run. An exception inside a run isn't caught: it ends the test
  // at once, without a story.
  const stories: string[] = [];
  for (let seed = 1; seed <= RUNS; seed++) {
    const told: string[] = [];
    const faults = await one(createRandom(seed), told);
    if (faults.length) stories.push([`#${seed} ${faults.join('; ')}`, ...told].join('\n  '));
  }
  if (stories.length) throw new Error(`${stories.length} of ${RUNS}\n${stories[0]}`);
}

/**
 * Days, hours and pay as one text to compare by: the stored overtime gives '0,11,3135'. Going
 * through numbers makes '11' and '11.00' equal, and an empty value 0.
 */
const payOf = ({ gun, saat, tutar }: Values) =>
  [gun, saat, tutar].map(one => toBigOrZero(one).toFixed()).join();

/**
 * Returns faults of a stored timesheet. `seen`: time and pay of lines, as a user who sees wages had them on his screen.
 */
function judgeSheet(sheet: Values, seen: ReadonlySet<string>): string[] {
  // Totals are compared with the lines as stored, not with what a screen showed, so a mixture of
  // two people's saves is found as well.
  const lines: Values[] = sheet[EARNINGS];
  const is = (name: string, value: { toFixed(): string }) => toBigOrZero(sheet[name]).eq(value.toFixed());
  // Insured days and hours have to agree in one direction: 20 days × 7.5 is 150 hours, or else the
  // days are the hours divided by 7.5 and rounded to half days.
  const [days, hours] = ['toplamsigortagun', 'toplamsigortasaat'].map(name =>
    toBigOrZero(sheet[name]),
  ) as any;
  // The last rule is about pay: if 11 hours with 3135 become 5 hours, '0,5,3135' is a fault unless
  // it is in `seen`. Pay of 0 passes with any time.
  const faults: [boolean, string][] = [
    [is('toplamfazlamesaisaat', sumField(lines, 'saat')), 'overtime isn’t what the lines say'],
    [is('toplambordrogun', days.plus(sumField(lines, 'gun'))), 'paid days aren’t what the lines say'],
    [hours.eq(days.times(7.5)) || days.eq(roundToHalfDays(hours.div(7.5))), 'hours and days differ'],
    [lines.every(line => toBigOrZero(line.tutar).eq(0) || seen.has(payOf(line))), 'pay for another time'],
  ];
  return faults.flatMap(([holds, fault]) =>
    holds ? [] : `${fault}: ${lines.map(payOf).join(' ')} in ${[...seen].join(' ')}`,
  );
}

const [person, other] = list('per_personel').filter(
  ({ _key }) => demo.fetchResult('per_personel_getir', { key: _key }).durum === 'A',
);
/**
 * Asks the demo company directly, not through a worker's services, so this answer is neither late
 * nor lost.
 */
const wageOf = (key: unknown) => toBigOrZero(demo.fetchResult('per_personel_getir', { key }).maas);
const [extra] = list('per_ekkazanc_kartlari').map(({ _key, kodu }) => ({ _key, kodu }));
/**
 * Months of 31, 28 and 31 days, so insured days that fit one may be too many with extra days in
 * another.
 */
const MONTHS = ['2026-01-31', '2026-02-28', '2026-03-31'];

/**
 * Stores last month's timesheet, with 11 hours of overtime, and a wage that has risen since. Returns it with its line's
 * values.
 */
function storeSheet(): Values {
  // Agrees with the rules of `judgeSheet` from the start: 20 days are 150 hours, the line adds 0
  // paid days, and its 11 hours are the overtime total. The `_key` returned beside these values is
  // the sheet's, not the line's.
  const overtime = { _key_per_ekkazanc: extra!._key, gun: '0', saat: '11', tutar: '3135' };
  return {
    ...overtime,
    _key: add('per_personel_puantaj', {
      _key_per_personel: person!._key,
      _key_sis_sube: person!._key_sis_sube,
      duzenlemetarihi: '2025-12-31',
      maas: '12000',
      toplamsigortagun: '20',
      toplamsigortasaat: '150',
      toplambordrogun: '20',
      toplamfazlamesaisaat: '11',
      [EARNINGS]: [overtime],
    }),
  };
}
const readSheet = (key: unknown): Values => demo.fetchResult('per_personel_puantaj_getir', { key });

async function workOnSheet(worker: Worker, { pick, chance }: Random, seen: Set<string>): Promise<void> {
  // Of the steps, 15% change the days and 10% of the rest, 8.5%, the hours; the remaining 76.5%
  // work on a line.
  if (chance(0.15)) return worker.choose('toplamsigortagun', pick(['20', '25.5', '26']));
  if (chance(0.1)) return worker.choose('toplamsigortasaat', pick(['100', '187.5']));
  // With no lines left there is nothing to change, so one is added.
  const isNew = chance(0.25) || !worker.form.lines(EARNINGS).length;
  // Whoever adds a line may enter its pay, but the pay of an existing line is changed only by
  // somebody who sees it.
  const pay = isNew || worker.seesWages ? [{ tutar: '900' }] : [];
  const edits: Values = pick([{ saat: '5' }, { saat: '0' }, { gun: '1' }, ...pay]);
  // The edits come last, so a pay of '900' replaces the '0' or '700' that a new line would start
  // with.
  const line = await worker.line(TimesheetEarningForm.line, isNew ? undefined : 0, {
    ...(isNew && { _key_per_ekkazanc: extra, tutar: pick(['0', '700']) }),
    ...edits,
  });
  // Pay counts as seen if the worker sees wages or has just entered the line himself. What B does
  // to a stored or copied line isn't added, so old pay left on a changed time shows up as a fault.
  if (worker.seesWages || !isStoredOrCopied(line)) seen.add(payOf(line));
}

test('two people change a timesheet', () =>
  walk(async (die, told) => {
    const { _key, ...line } = storeSheet();
    const seen = new Set([payOf(line)]);
    const open = (sees: boolean) =>
      new Worker(TimesheetForm.def, { mod: 'Modify', data: { _key } }, die, sees, told).begin();
    // Both load the same stored sheet before either saves, so the second save meets a record that
    // has changed since.
    const both = [await open(true), await open(false)];
    for (let i = 0; i < 4; i++) await workOnSheet(die.pick(both), die, seen);
    if (die.chance(0.3)) await die.pick(both).restart();
    const problems = [];
    for (const worker of die.chance(0.5) ? both : both.reverse()) problems.push(await worker.save());
    const sheet = readSheet(_key);
    demo.fetchResult('per_personel_puantaj_sil', { key: _key });
    const faults = [...problems.filter(Boolean), ...judgeSheet(sheet, seen)];
    // No step here touches `maas`, so the stored 12000 has to survive both saves, whatever the
    // person earns now.
    return toBigOrZero(sheet.maas).eq(12000) ? faults : [...faults, `wage ${sheet.maas}`];
  }));

test.each(['New', 'Copy'])('a timesheet that is entered: %s', mod =>
  walk(async (die, told) => {
    const { _key: source, ...line } = storeSheet();
    const worker = new Worker(TimesheetForm.def, { mod, data: { _key: source } }, die, die.chance(0.6), told);
    // Only a user who sees wages may take over last month's pay, as nobody else has seen it.
    const seen = new Set(worker.seesWages ? [payOf(line)] : []);
    await worker.begin();
    // The wage that was typed last; undefined means that the sheet must have the person's own
    // wage.
    let wage: string | undefined;
    let whose = person!;
    const steps = {
      month: () => worker.choose('duzenlemetarihi', die.pick(MONTHS)),
      // Choosing a person brings his wage along, so a wage typed earlier is no longer expected.
      async person(one = die.pick([person!, other!])) {
        whose = one;
        wage = undefined;
        await worker.choose('_key_per_personel', whose);
      },
      async wage() {
        if (!worker.seesWages) return;
        wage = die.pick(['61000', '72000']);
        await worker.choose('maas', wage);
      },
      other: () => workOnSheet(worker, die, seen),
    };
    // A new sheet has no person yet, while a copy starts with the source's, which is what `whose`
    // already says.
    if (mod === 'New') await steps.person();
    for (let i = 0; i < 5; i++)
      await steps[die.pick(['month', 'person', 'wage', 'other', 'other'] as const)]();
    if (die.chance(0.3)) await worker.restart();
    await steps.month();
    let problem = await worker.save();
    // The person's record didn't come, so he is chosen again.
    for (; problem.startsWith('Personel bilgisi'); problem = await worker.save()) await steps.person(whose);
    // The source goes before the early return below, since a refused sheet would otherwise leave
    // it behind for the next run.
    demo.fetchResult('per_personel_puantaj_sil', { key: source });
    // Adding days to a month that is already full is refused, which is no fault.
    if (problem) return problem.includes('31 günü') ? [] : [problem];
    const key = worker.saved!.key;
    const sheet = readSheet(key);
    demo.fetchResult('per_personel_puantaj_sil', { key });
    // Extra pay that the person gets every month came with him, so it counts as seen.
    for (const one of sheet[EARNINGS]) if (one.kodu) seen.add(payOf(one));
    const faults = judgeSheet(sheet, seen);
    // A copy is held to this too: it must have the person's present wage, or the one typed, and
    // not the source's 12000.
    return toBigOrZero(sheet.maas).eq(wage ?? wageOf(whose._key))
      ? faults
      : [...faults, `wage ${sheet.maas}`];
  }),
);

const [unpaid] = list('per_izinkarti').filter(({ kodu }) => kodu === 'UCR');
/**
 * Each start lies before each return date below, so any mix of two people's dates is still a
 * possible leave.
 */
const START = ['2027-05-03', '2027-05-04', '2027-05-05'];
const BACK = ['2027-05-06', '2027-05-10', '2027-05-14'];
const CHOICES: Record<string, string[]> = {
  baslangictarihi: START,
  bitistarihi: BACK,
  izinligunsayisi: ['2.5', '0.5'],
  onaydurumu: ['O', 'R'],
  aciklama: ['Düğün', 'Taşınma'],
};
/** Returns the part of a leave that was approved: its days, and whether it is approved at all. */
const leaveOf = (v: Values) =>
  [v.baslangictarihi, v.bitistarihi, toBigOrZero(v.izinligunsayisi).toFixed(), v.onaydurumu].join(' ');

test('two people change a leave, and copy it', () =>
  walk(async (die, told) => {
    const _key = add('per_izinler', {
      _key_per_personel: person!._key,
      _key_per_izinkarti: unpaid!._key,
      baslangictarihi: START[0],
      bitistarihi: BACK[0],
      izinligunsayisi: '3',
      onaydurumu: 'B',
    });
    const read = (key: unknown): Values => demo.fetchResult('per_izinler_getir', { key });
    const open = (mod: string, sees: boolean) =>
      new Worker(LeaveForm.def, { mod, data: { _key } }, die, sees, told).begin();
    const both = [await open('Modify', true), await open('Modify', false)];
    const faults: string[] = [];
    for (let i = 0; i < 5; i++) {
      const worker = die.pick(both);
      const name = die.pick(Object.keys(CHOICES));
      // The same date can be drawn again; only a real change has to bring a new count of days.
      const before = worker.form.values[name];
      await worker.choose(name, die.pick(CHOICES[name]!));
      const {
        baslangictarihi: from,
        bitistarihi: back,
        izinligunsayisi: days,
        [name]: now,
      } = worker.form.values;
      // Moving a date must replace the number of days, even a typed '2.5', by the count for the
      // new dates.
      const isMoved = /tarihi$/.test(name) && now !== before;
      if (isMoved && !toBigOrZero(days).eq(countDaysAway(from, back)!)) faults.push(`${days} days`);
    }
    if (die.chance(0.3)) await die.pick(both).restart();
    for (const worker of die.chance(0.5) ? both : both.reverse()) {
      // Taken just before saving: afterwards the leave must be wholly what this worker has on his
      // screen or wholly what was stored, never one's dates with the other's days.
      const either = [worker.form.values, read(_key)].map(leaveOf);
      const problem = await worker.save();
      const now = leaveOf(read(_key));
      if (problem) faults.push(problem);
      if (!either.includes(now)) faults.push(`${now} is none of ${either.join(', ')}`);
    }
    const copy = await open('Copy', true);
    // The return date goes first: with the start moved to 2028 first, the leave would for a moment
    // end before it begins.
    await copy.choose('bitistarihi', '2028-05-10');
    await copy.choose('baslangictarihi', '2028-05-08');
    const problem = await copy.save();
    const stored = problem ? problem : leaveOf(read(copy.saved!.key));
    // Away on 8 and 9 May and back on the 10th makes 2 days. The state must be the 'B' of the
    // parameters, even if the source has become 'O' or 'R' by now.
    if (stored !== '2028-05-08 2028-05-10 2 B') faults.push(`copied: ${stored}`);
    // Refused leaves don't count, so the next run can use these days again.
    for (const key of [_key, copy.saved?.key])
      demo.fetchResult('per_izinler_guncelle', { kart: { _key: key, onaydurumu: 'R' } });
    return faults;
  }));
