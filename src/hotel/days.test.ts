import type { CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { FormModel } from '@/framework/form/formModel';
import type { LineFormParams } from '@/framework/form/formSteps';
import { askUserWith, createTestServices } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { createDemoCompany, createRandom, Phone, testRandomDays } from '../../demo-server/testing.ts';

/**
 * Days at a reception, walked at random: a guest wants to leave, others post to his room, answers are lost and the app is
 * killed. Whatever happens, the check-out books all that he owes, or somebody was told.
 * DAYS=500 walks more of them, DAY=7 begins with that one.
 */

let mockPhone: Phone;
jest.mock('@/platform/storage', () => ({ storage: mockPhone?.storage() }));
jest.mock('@/framework/drafts/deviceCipher');

const [CLOSE, LEAVE] = ['ote_bakiye_kapat', 'ote_cout_yap'];
const isChange = (method: string) => method === CLOSE || method === LEAVE;

async function walk(seed: number, where: number): Promise<void> {
  const { chance, integerBelow, pick: one, ...die } = createRandom(seed);
  const demo = createDemoCompany('demo', where);
  const chosen = await demo.fetchLoginData();
  // Elsewhere a guest may leave as he is.
  chosen.parameters[`${where}.ote.cout.alacakbakiyeuyari`] = 'E';
  const guest = demo.findRow('ote_rezervasyonkarti', 'rezno', '10003');
  const cash = demo.findRow('scf_odeme_plani', 'kodu', '03')._key;
  const wrong: string[] = [];

  /** All that was ever posted to his room, whether it was closed or not. */
  let owed = 0;
  let posted = 0;
  const summary = (odemeturu: string): Values[] =>
    demo.fetchResult('ote_rezervasyonkarti_bakiye_ozet', { params: { _key: guest._key, odemeturu } });
  for (const row of ['E', 'A'].flatMap(summary)) owed += Number(row.alt_yerelbakiye);
  function posts(): void {
    const borc = String(50 * (1 + integerBelow(9)));
    const charge = { turu: 'F', odemeturu: 'E', borc, dovizkuru: '1', tarih: guest.gelistarihi };
    const kart = { ...charge, _key_ote_rezervasyonkarti: guest._key, fisno: `GEC-${++posted}` };
    if (demo.callAsColleague('ote_folyoislem_ekle', { kart }, 'onburo').state === 'done')
      owed += Number(borc);
    phone.addToLog(`  a colleague posts ${borc}: ${owed}`);
  }

  let booked: number | undefined;
  let isClosed = false;
  let isElsewhere = false;
  /** He was told that it may not be booked, or nobody could know. */
  let isTold = false;
  function callServer(method: string, args: Values, how?: 'lost' | 'late'): CallOutcome {
    // What closes a balance long after it was given up closes what nobody has seen.
    if (how === 'late' && method === CLOSE) return { state: 'unknown' };
    if (how === 'lost') demo.addFault({ kind: 'lost', method });
    const outcome = demo.callServer(method, args);
    if (isChange(method))
      phone.addToLog(`  server: ${method} ${args.kart.odemeturu ?? ''} ${outcome.state} ${how ?? ''}`);
    if (method === CLOSE && outcome.state === 'done') isClosed = true;
    if (method === LEAVE && outcome.state === 'done') {
      const moves: Values[] = args.kart.__hareketler;
      booked = moves.reduce((sum, move) => sum + Number(move.yereltutar), 0);
      if (how === 'late') isTold = true;
    }
    return outcome;
  }
  const phone = new Phone(
    { ...die, chance, integerBelow, pick: one },
    { callServer, isChange, changeAsColleague() {} },
  );
  mockPhone = phone;

  function launch() {
    const { callServer: call, userSettings, whileRunning, fillField } = phone.launchApp(chosen);
    const { OpenForm } =
      jest.requireActual<typeof import('@/framework/form/openForm')>('@/framework/form/openForm');
    const { OpenLine } =
      jest.requireActual<typeof import('@/framework/form/openLine')>('@/framework/form/openLine');
    const { editLine } = jest.requireActual<typeof import('@/framework/form/formSteps')>(
      '@/framework/form/formSteps',
    );
    const { CheckOutForm } =
      jest.requireActual<typeof import('./checkOut/checkOutForm')>('./checkOut/checkOutForm');
    const { CheckOutPaymentForm } =
      jest.requireActual<typeof import('./checkOut/paymentForm')>('./checkOut/paymentForm');
    const { showUnbookedBalances } = jest.requireActual<typeof import('./checkOut/pendingCheckOuts')>(
      './checkOut/pendingCheckOuts',
    );
    const io: AppServices = {
      ...createTestServices(),
      userSettings,
      callServer: (method, args, options) => call(method, args, options?.ms),
      showMessage: text => phone.addToLog(`  ! ${text}`),
      askUser: askUserWith(async (title, question, choices) => {
        phone.addToLog(`  ? ${title}: ${question.replaceAll('\n', ' ')} [${choices}]`);
        if (question.includes('işlenme')) isTold = true;
        // The bill lies before him.
        const sum = (text: string) => Number(text.replace(/[^\d,]/g, '').replace(',', '.'));
        const right = title === 'Toplam Bakiye' && choices.filter(text => sum(text) <= owed).at(-1);
        if (chance(0.1)) posts();
        return whileRunning(right || (phone.hasFaults && chance(0.1) ? choices.at(-1) : choices[0]));
      }),
      /** A payment opens with what is still owed, and he types what the guest puts down. */
      openScreen: (screen, opening) =>
        new Promise(close => {
          if (screen !== 'Ote1000CoutOdeme') return close(undefined);
          const payment = new OpenLine(CheckOutPaymentForm.line, opening as LineFormParams, io, close);
          void fillField(payment.form, 'tutar', String(50 * (1 + integerBelow(4)))).then(() => {
            payment.form.setAsUser('_key_scf_odeme_plani', cash);
            return payment.saveAndClose();
          });
        }),
    };
    return {
      pays: (form: FormModel) => editLine(io, form, 'm_odemeler'),
      looks: () => showUnbookedBalances(io),
      wait: (ms: number) => new Promise(resolve => setTimeout(resolve, ms)).then(whileRunning),
      open: () => {
        const props = { mod: 'Modify', data: { _key: guest._key } } as const;
        const opened = new OpenForm(CheckOutForm.def, props, io, () => {
          if (opened === form) form = undefined;
        });
        return opened;
      },
    };
  }

  type Opened = ReturnType<ReturnType<typeof launch>['open']>;
  let form: Opened | undefined;
  const isGone = () => demo.fetchResult('ote_rezervasyonkarti_getir', { key: guest._key }).durum === 'A';
  const doings: Record<string, (open: Opened) => Promise<unknown>> = {
    async closes({ form: stay }) {
      stay?.emit('press:kapat');
      await stay?.waitForRules();
    },
    async pays({ form: stay }) {
      if (stay && !stay.lines('m_odemeler').length) await app.pays(stay);
    },
    async leaves(open) {
      await open.leave();
    },
    async checksOut(open) {
      await open.save();
      const problem = open.problem.get();
      if (problem) phone.addToLog(`  reads: ${problem}`);
      if (problem.includes('işlenmemiş')) isTold = true;
    },
  };
  async function step(name: string, does: () => Promise<unknown>): Promise<void> {
    phone.addToLog(name);
    const isAlive = await phone.runUntil(
      Promise.resolve()
        .then(does)
        .then(() => app.wait(integerBelow(5000))),
    );
    if (isAlive) return;
    form = undefined;
    app = launch();
  }
  async function opens(): Promise<void> {
    const opened = app.open();
    form = opened;
    for (let turn = 0; turn < 20 && opened.stage.get().at !== 'ready' && form; turn++) await opened.load();
  }

  let app = launch();
  for (let turn = 0; turn < 25 && !isGone(); turn++) {
    const open = form;
    const name = one(Object.keys(doings));
    await (open ? step(name, () => doings[name]!(open)) : step('opens', opens));
    if (chance(0.2) && !isGone()) posts();
    if (chance(0.01) && !isGone()) {
      phone.addToLog('  another desk checks him out');
      isElsewhere =
        demo.callAsColleague(LEAVE, { kart: { _key: guest._key, __hareketler: [] } }, 'onburo').state ===
        'done';
    }
  }
  phone.hasFaults = false;
  for (let turn = 0; turn < 12 && !isGone(); turn++) {
    const open = form;
    if (!open) await step('opens', opens);
    else await step('evening', () => doings.closes!(open).then(() => doings.checksOut!(open)));
  }
  await step('looks', () => app.looks());
  if (!isGone()) wrong.push('He can no longer leave.');
  if (isElsewhere && isClosed && !isTold) wrong.push('Nobody knows that what was closed here isn’t booked.');
  if (!isElsewhere && !isTold && booked !== owed) wrong.push(`He owes ${owed}, and ${booked} was booked.`);
  if (wrong.length) throw new Error([...phone.log, ...wrong].join('\n'));
}

testRandomDays('a guest who leaves has paid what he owes', walk, 30);
