/*
 * Drives the account slip form and its line form against a demo company that answers in place of a
 * server. Several tests open a slip by its kind and enter lines step by step, with the rate
 * arriving as a step of its own, then check the stored slip or the form's lines. Others run only
 * the confirmation rules, some on plain objects instead of an open form. The demo company is
 * shared, so the test that alters an existing slip creates its own.
 */
import { openWithSlowRates, type Steps, type TestSetup } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { ruleConfirmationTexts } from '@/framework/question/testing';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { AccountSlipForm, AccountSlipLineForm } from './accountSlipForm';

/**
 * The lira's key is text because it exceeds Number.MAX_SAFE_INTEGER, and a number would lose its
 * last digits.
 */
const [DOLLAR, LIRA] = [1835, '9223365439785136625'];
const demo = createDemoCompany();
const slip = (fisTur: string, more: TestSetup = {}) =>
  openWithSlowRates(
    AccountSlipForm.def,
    { mod: 'New', parameters: { fisTur } },
    { server: demo.callServer, defaults: { currency: LIRA }, ...more },
  );
const lira: [string, any] = ['yerelalacak', '6400'];
const dollars: [string, any] = ['alacak', '2.5'];
const usd: [string, any] = ['_key_sis_doviz', DOLLAR];
/**
 * Not a field: this step delivers the awaited rate, and its place among the steps decides what was
 * typed before it arrived.
 */
const rate: [string, any] = ['rate', [DOLLAR, '41.2498']];

test.each<[string, Steps, Values]>([
  ['lira while the rate is on its way', [usd, lira, rate], { alacak: 155.152, yerelalacak: 6400 }],
  ['lira before the currency', [lira, usd, rate], { alacak: 155.152, yerelalacak: 6400 }],
  ['dollars, rounded once', [usd, dollars, rate], { alacak: 2.5, yerelalacak: 103.12 }],
  [
    'two kuruş that no cent can express',
    [usd, rate, ['yerelalacak', '0.02']],
    { alacak: 0, yerelalacak: 0.02 },
  ],
  ['another rate for lira', [usd, rate, lira, ['dovizkuru', '40']], { alacak: 160, yerelalacak: 6400 }],
  [
    'a customer in dollars',
    [['_key_scf_carikart', 'USD'], dollars, rate],
    { alacak: 2.5, yerelalacak: 103.12 },
  ],
])('cash is collected: %s', async (fisno, steps, expected) => {
  const { act, line, save, open } = await slip('NT');
  const accounts: Values[] = demo.fetchResult('scf_carikart_listele', { limit: 20 });
  const foreign = accounts.find(one => String(one._key_sis_doviz) === String(DOLLAR))!;
  // The customer is entered first. In the case with 'USD' a second customer then replaces him, and
  // the account rule takes the line's currency from that one.
  const all: Steps = [['_key_scf_carikart', accounts[1]], ...steps];
  // The case's name becomes the slip's number, by which the stored slip is found below, so the
  // names must differ.
  await act(['fisno', fisno]);
  await line(
    AccountSlipLineForm.line,
    'm_kalemler',
    undefined,
    ...all.map(([name, value]): [string, any] => [name, value === 'USD' ? foreign : value]),
  );
  await save();
  expect(open.problem.get()).toBe('');
  const { _key } = demo.findRow('scf_carihesap_fisi', 'fisno', fisno);
  const [stored] = demo.fetchResult('scf_carihesap_fisi_getir', { key: _key }).m_kalemler;
  expect(Object.keys(expected).map(name => Number(stored[name]))).toEqual(Object.values(expected));
});

const EURO = 1837;
// 2000 euros are 97407.00 lira, but 2361.37 dollars at 41.2502 are 97406.98. The gap of 0.02 is
// evened out and the save succeeds. With 2361.97 dollars the credit is 97431.73 lira, 24.73 too
// much, and the save is refused. Typed lira of 97407 equal the debit already.
test.each<[string, Steps, string, Values]>([
  ['the cents of two currencies even out', [], '', { borc: '2000', alacak: '2361.37' }],
  ['a wrong amount doesn’t', [['alacak', '2361.97']], 'eşit olmalıdır', {}],
  ['typed lira stay, and the other side evens out', [['yerelalacak', '97407']], '', { yerelalacak: '97407' }],
])('a set-off between accounts in euros and dollars: %s', async (name, more, problem, expected) => {
  const { line, act, save, open, form } = await slip('VF');
  await act(['fisno', name.slice(0, 12)]);
  const account = demo.fetchResult('scf_carikart_listele', { limit: 20 })[1];
  const enter = (currency: number, side: string, value: string, steps: Steps = []) =>
    line(
      AccountSlipLineForm.line,
      'm_kalemler',
      undefined,
      ['_key_scf_carikart', account],
      ['_key_sis_doviz', currency],
      ['rate', [EURO, '48.7035']],
      ['rate', [DOLLAR, '41.2502']],
      [side, value],
      ...steps,
    );
  await enter(EURO, 'borc', '2000');
  await enter(DOLLAR, 'alacak', '2361.37', more);
  await save();
  // A case without a problem gets the pattern ^$, which matches only an empty message; an empty
  // pattern would match every message.
  expect(open.problem.get()).toMatch(new RegExp(`${problem}${problem ? '' : '^$'}`));
  const [into, out] = form.lines('m_kalemler') as [Values, Values];
  expect({ ...out, borc: into.borc }).toMatchObject(expected);
  if (!problem) expect(Number(into.yerelborc)).toBe(Number(out.yerelalacak));
});

// At the new rate of 40.9, 200 dollars become 8180 lira. A rate of 42 typed in the meantime
// survives the answer, so 100 dollars become 4200 lira and not 4090.
test.each<[string, Steps, Values]>([
  ['amount', [['alacak', '200']], { alacak: '200', dovizkuru: '40.9', yerelalacak: '8180.000' }],
  ['rate', [['dovizkuru', '42']], { alacak: '100', dovizkuru: '42', yerelalacak: '4200.000' }],
])('a line gets another %s while the rates of another day are being fetched', async (_, steps, expected) => {
  const { act, line, form } = await slip('NT');
  const enter = (at: number | undefined, some: Steps) =>
    line(AccountSlipLineForm.line, 'm_kalemler', at, ...some);
  const account = demo.fetchResult('scf_carikart_listele', { limit: 20 })[1];
  await enter(undefined, [['_key_scf_carikart', account], usd, rate, ['alacak', '100']]);
  // The new date makes the form ask for that day's rate. The answer comes only in the last step,
  // so the line is edited in between.
  await act(['tarih', '2026-02-01']);
  await enter(0, steps);
  await act(['rate', [DOLLAR, '40.9']]);
  expect(form.lines('m_kalemler')[0]).toMatchObject(expected);
});

// The copy is dated 2026-03-01 unless a day is typed. Due days in April and May lie after it and
// stay, while 2026-01-31 lies before it and moves to it. Typing 2026-03-20 moves both due days,
// although they are later.
test.each<[string, typed: string | undefined, due: string[], asked: number]>([
  ['keeps what is due later', undefined, ['2026-04-30', '2026-05-31'], 0],
  ['asks about what would be due before it', undefined, ['2026-01-31', '2026-04-30'], 1],
  ['asks about all when somebody types a day', '2026-03-20', ['2026-04-30', '2026-05-31'], 1],
])('a copied slip %s', async (_, typed, due, asked) => {
  const accounts: Values[] = demo.fetchResult('scf_carikart_listele', { limit: 2 });
  const m_kalemler = due.map((vade, n) => ({
    _key: n + 1,
    _key_scf_carikart: accounts[n],
    alacak: 100,
    vade,
  }));
  const stored = {
    ...demo.fetchResult('scf_carihesap_fisi_listele')[0],
    turu: 'NT',
    tarih: '2026-01-31',
    m_kalemler,
  };
  const server = (method: string, args: Values) =>
    method === 'scf_carihesap_fisi_getir'
      ? ({ state: 'done', reply: { code: 200, result: stored } } as const)
      : demo.callServer(method, args);
  const { app, act, form } = await openWithSlowRates(
    AccountSlipForm.def,
    { mod: 'Copy', data: stored },
    { server, defaults: { currency: LIRA } },
  );
  if (typed) await act(['tarih', typed]);
  await form.waitForRules();
  const day = typed ?? '2026-03-01';
  expect(form.values.tarih).toBe(day);
  expect(app.questionTitles.filter(title => title === 'Vade Değişikliği!')).toHaveLength(asked);
  const moved = due.map(vade => (typed || vade < day ? day : vade));
  expect(form.lines('m_kalemler').map(({ vade }) => vade)).toEqual(moved);
});

test('the question before saving a card payment names customer and amount, also to users without the right to amounts', async () => {
  const { line, form } = await slip('KK', { rights: [] });
  const account = demo.fetchResult('scf_carikart_listele', { limit: 20 })[1];
  const steps: Steps = [['_key_scf_carikart', account], ['alacak', '1999.99'], rate];
  await line(AccountSlipLineForm.line, 'm_kalemler', undefined, ...steps);
  expect(await ruleConfirmationTexts(AccountSlipForm.def.confirmationRules, form)).toEqual([
    `${account.unvan}: 1 999,99`,
    '1 kalem bankaya işlenmez: banka hesabı seçilmeli',
  ]);
});

// Cash kinds get their warning before bank accounts are looked at. For a card payment, 0 and an
// empty text are no keys, so 2 of the three lines are counted. BD is neither cash nor card and
// gets no warning.
test.each<[fisTur: string, bankAccounts: unknown[], string | undefined]>([
  ['NT', [0, 0], 'Kasaya işlenmez: bunun için kasa fişi girilmeli'],
  ['KK', [{ _key: 7 }, 0, ''], '2 kalem bankaya işlenmez: banka hesabı seçilmeli'],
  ['KK', [{ _key: 7 }], undefined],
  ['BD', [0], undefined],
])('a slip "%s" with bank accounts %j says which money isn’t booked', async (fisTur, accounts, expected) => {
  // The account needs a `_key` and the amount must not be 0, or the line counts as empty and is
  // left out of the number.
  const lines = accounts.map(_key_bcs_bankahesabi => ({
    _key_scf_carikart: { _key: 1, unvan: 'Ova Ltd.' },
    _key_bcs_bankahesabi,
    alacak: 100,
  }));
  const form = { lines: () => lines, screenParams: { fisTur } } as any;
  const said = await ruleConfirmationTexts(AccountSlipForm.def.confirmationRules, form);
  expect(said.find(text => text.includes('işlenmez'))).toBe(expected);
});

test('the question before saving a slip with many lines says how many more there are than it names', async () => {
  const lines = [100, 200, 300, 400, 500].map(alacak => ({
    _key_scf_carikart: { unvan: 'Ova Ltd.' },
    alacak,
  }));
  const form = { lines: () => lines, hasRight: () => true, screenParams: { fisTur: 'NT' } } as any;
  // Three of the five lines are named, so 2 remain; the cash warning comes last.
  expect((await ruleConfirmationTexts(AccountSlipForm.def.confirmationRules, form)).slice(2)).toEqual([
    'Ova Ltd.: 300,00',
    '2 kalem daha',
    'Kasaya işlenmez: bunun için kasa fişi girilmeli',
  ]);
});

test('the question before saving a transfer says which customer is debited and which credited', async () => {
  const lines = [
    { _key_scf_carikart: { unvan: 'Ova Ltd.' }, alacak: 100, borc: 0 },
    { _key_scf_carikart: { unvan: 'Dağ Ltd.' }, alacak: 0, borc: 100 },
  ];
  const form = { lines: () => lines, hasRight: () => true, screenParams: { fisTur: 'VF' } } as any;
  // A transfer has no fixed side, so each text ends in (A) for a credit or (B) for a debit.
  expect(await ruleConfirmationTexts(AccountSlipForm.def.confirmationRules, form)).toEqual([
    'Ova Ltd.: 100,00 (A)',
    'Dağ Ltd.: 100,00 (B)',
  ]);
});

test('a copy of a slip isn’t matched with the debts that its source has paid', async () => {
  const own = createDemoCompany();
  const data = own.findRow('scf_carihesap_fisi', 'fisno', 'CH000006');
  const [{ _key }] = own.fetchResult('scf_carihesap_fisi_getir', { key: data._key }).m_kalemler;
  // Gives the source's line a payment link, so that there is one for the copy to drop.
  const m_kalemler = [{ _key, m_borcalacakesleme_baglantilari: [{ fisno: 'CH1' }] }];
  own.fetchResult('scf_carihesap_fisi_guncelle', { kart: { _key: data._key, m_kalemler } });
  const { save } = await openWithSlowRates(
    AccountSlipForm.def,
    { mod: 'Copy', data },
    { server: own.callServer, defaults: { currency: LIRA } },
  );
  const [line] = (await save())!.m_kalemler;
  expect(line).toMatchObject({ alacak: '990.0000000000' });
  expect(line.m_borcalacakesleme_baglantilari).toBeUndefined();
});
