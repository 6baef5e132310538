/*
 * Plays out what becomes of a slip's amounts when currencies, amounts and exchange rates arrive in
 * different orders. Each test opens a form through `slip`, whose requests for rates stay open
 * until a step named 'rate' answers them. `act` takes the steps in order, and the values
 * afterwards show which side was kept and which was reckoned anew. The tests swap linked fields
 * and rules to cover an amount with its lira, debit and credit, and an account with its own
 * currency.
 */
import { parseStored, toJson } from '@/core/json';
import type { DraftState } from '@/framework/drafts/draft';
import { createFormDraft, type FormDraft, restoreFormDraft } from './formDraft';
import {
  accountRateRule,
  debitAndCredit,
  linkToAccountCurrency,
  linkToMainCurrency,
  rateRule,
} from './rates';
import { field, page } from './template';
import { openWithSlowRates, type Steps, type TestSetup } from './testing';
import type { FormDefinition, Values } from './types';

const [LIRA, DOLLAR, EURO] = [1, 2, 3];
const names = ['tutar', 'yerel', 'dovizkuru', 'borc', 'alacak', 'yerelborc', 'yerelalacak', 'cari'];
const template = page('Genel', [
  ...['_key_sis_doviz', '_key_sis_doviz_cari'].map(name => field(`fis.${name}`, name, 'combo')),
  ...names.map(name => field(`fis.${name}`, name, 'numeric')),
]);

/** A new slip whose rates come when the test says so. */
const slip = (more: Partial<FormDefinition> = {}, around: TestSetup = {}, props: Values = { mod: 'New' }) =>
  openWithSlowRates(
    {
      code: 'Fis1',
      title: 'Fiş',
      template: [template],
      api: { add: 'fis_ekle' },
      saveQuestion: false,
      // Beginning in lira at rate 1 makes the step to dollars a real change, for which a rate is
      // asked.
      initialValues: () => ({ _key_sis_doviz: LIRA, dovizkuru: '1' }),
      fieldStates: () => ({ dovizkuru: { required: true } }),
      linkedFields: [linkToMainCurrency('tutar', 'yerel')],
      rules: [rateRule('_key_sis_doviz', 'dovizkuru')],
      ...more,
    },
    props,
    { replies: { fis_ekle: {} }, ...around },
  );

const usd: [string, any] = ['_key_sis_doviz', DOLLAR];
/**
 * No field is called this: the step answers an open request for a rate. A pair such as [EURO,
 * '48.1'] answers the one for that currency.
 */
const rate: [string, any] = ['rate', '41.2498'];
const own: [string, any] = ['tutar', '100'];
const lira: [string, any] = ['yerel', '6400'];

// The amount typed last is kept and the other follows: 100 × 41.2498 = 4124.98 lira, or 6400 /
// 41.2498 = 155.152 dollars. If the currency changes before the rate is there, the dollar's late
// 41.2498 must not reach the new currency. In the last case 2.5 × 41.2498 = 103.1245 must become
// 103.12; rounding to three places first would give 103.125 and then 103.13.
test.each<[string, [string, any][], Values]>([
  ['the amount, then the rate', [usd, own, rate], { tutar: '100', yerel: '4124.980' }],
  ['the amount before the currency', [own, usd, rate], { tutar: '100', yerel: '4124.980' }],
  ['lira while the rate is on its way', [usd, lira, rate], { tutar: '155.152', yerel: '6400' }],
  [
    'lira typed and not yet left',
    [usd, ['type', lira], rate, ['leave', 'yerel']],
    { tutar: '155.152', yerel: '6400' },
  ],
  ['both, lira last', [usd, own, lira, rate], { tutar: '155.152', yerel: '6400' }],
  ['both, lira first', [usd, lira, own, rate], { tutar: '100', yerel: '4124.980' }],
  [
    'a typed rate stays when the day’s comes late',
    [usd, own, ['dovizkuru', '40'], rate],
    { yerel: '4000.000', dovizkuru: '40' },
  ],
  ['another rate: lira stay', [usd, rate, lira, ['dovizkuru', '40']], { tutar: '160.000', yerel: '6400' }],
  [
    'another rate: the amount stays',
    [usd, rate, lira, own, ['dovizkuru', '40']],
    { tutar: '100', yerel: '4000.000' },
  ],
  [
    'another currency before the first rate is there',
    [usd, own, ['_key_sis_doviz', EURO], rate, ['rate', '50']],
    { dovizkuru: '50', yerel: '5000.000' },
  ],
  [
    'back to lira before the rate is there',
    [usd, own, ['_key_sis_doviz', LIRA], rate],
    { dovizkuru: '1', yerel: '100.000' },
  ],
  ['rounded once, to kuruş', [usd, rate, ['tutar', '2.5']], { yerel: '103.120' }],
])('%s', async (_, actions, expected) => {
  const { act, form } = await slip();
  await act(...actions);
  expect(form.values).toMatchObject(expected);
});

test('nothing is computed with the rate of another currency, and a save waits for the new one', async () => {
  const { act, form, open, app } = await slip();
  await act(usd, own, rate, ['_key_sis_doviz', EURO]);
  expect(form.values).toMatchObject({ tutar: '100', yerel: null, dovizkuru: null });
  // Not awaited here, since the save can't end before the steps below have answered for the rate.
  const saved = open.save();
  // Gives waiting promises a turn, so that a save that didn't wait would have left its call by
  // now.
  await new Promise(setImmediate);
  expect(app.calls).toEqual([]);
  // The save asks for the rate once more before the user has to type it.
  await act(['rate', undefined], ['rate', undefined]);
  await saved;
  expect(open.problem.get()).toContain('dovizkuru');
  expect(app.calls).toEqual([]);
  await act(['dovizkuru', '50']);
  await open.save();
  expect(app.calls.findLast(call => 'kart' in call.args)?.args.kart).toMatchObject({
    tutar: '100',
    yerel: '5000.000',
    dovizkuru: '50',
  });
});

test.each<[string, Steps, Steps, Values]>([
  ['is asked for again', [usd, own], [rate], { dovizkuru: '41.2498', yerel: '4124.980' }],
  [
    'isn’t where one was typed',
    [usd, own, ['dovizkuru', '40']],
    [rate],
    { dovizkuru: '40', yerel: '4000.000' },
  ],
])('a rate that was on its way when the app was closed %s', async (_, before, after, expected) => {
  const closed = await slip();
  await closed.act(...before);
  // Goes through JSON and back, as a draft would from storage. A request under way can't survive
  // that, so the new form has to ask again.
  const left = parseStored<DraftState<FormDraft>>(toJson(createFormDraft(closed.form)))!;
  const { act, form } = await slip();
  await restoreFormDraft(form, left);
  await act(...after);
  expect(form.values).toMatchObject(expected);
});

// The default link converts `tutar` with `dovizkuru`, so a missing rate is reported once. Nothing
// here is converted with `raporlamadovizkuru`, and no message comes.
test.each([
  ['_key_sis_doviz', 'dovizkuru', 1],
  ['_key_sis_doviz_raporlama', 'raporlamadovizkuru', 0],
])('on a day without rates %s is only spoken of where something is reckoned with it', async (...row) => {
  const [currency, rate, said] = row;
  const more = [field(`fis.${currency}`, currency, 'combo'), field(`fis.${rate}`, rate, 'numeric')];
  const { act, app } = await slip({ template: [page('Genel', more)], rules: [rateRule(currency, rate)] });
  await act([currency, DOLLAR], ['rate', undefined]);
  expect(app.messages).toHaveLength(said);
});

test('a typed rate is none of the currency that a code brings late', async () => {
  const { act, form } = await slip({
    rules: [
      rateRule('_key_sis_doviz', 'dovizkuru'),
      { on: 'cari', run: (_, __, { value }) => ({ set: { _key_sis_doviz: Number(value) } }) },
    ],
  });
  await act(usd, own);
  // The code in `cari` is still being looked up while the user types a rate. That 40 was meant for
  // dollars; when the account then brings lira, the rate becomes 1 and 100 stays 100.000.
  form.setPendingLookup('cari', { text: 'C1', over: undefined });
  await act(['dovizkuru', '40']);
  form.setWhileTyping('cari', LIRA);
  form.leaveField('cari');
  expect(form.values).toMatchObject({ _key_sis_doviz: LIRA, dovizkuru: '1', yerel: '100.000' });
});

// A line has one side, so 6400 lira of credit empty the debit of 100. The rate that comes
// afterwards must convert the credit, 6400 / 41.2498 = 155.152, and not bring the debit back.
test('a late rate moves neither side of a voucher’s line', async () => {
  const { act, form } = await slip({ linkedFields: [debitAndCredit] });
  await act(usd, ['borc', '100'], ['yerelalacak', '6400'], rate);
  expect(form.values).toMatchObject({
    borc: '0.00',
    yerelborc: '0.00',
    alacak: '155.152',
    yerelalacak: '6400',
  });
  await act(['yerelalacak', null]);
  expect(form.values).toMatchObject({ alacak: '0.00', yerelalacak: '0.00' });
});

const borc: [string, any] = ['borc', '12500'];
const yerelborc: [string, any] = ['yerelborc', '515000'];
// Two typed amounts leave the rate to give way: 515000 / 12500 = 41.2 instead of the day's
// 41.2498. A rate typed later outranks the lira, 12500 × 40 = 500000. Once the lira are cleared,
// the day's rate gives them again: 12500 × 41.2498 = 515622.5.
test.each<[string, Steps, Values]>([
  ['set the rate', [usd, rate, borc, yerelborc], { dovizkuru: '41.2' }],
  ['whichever comes first', [usd, rate, yerelborc, borc], { dovizkuru: '41.2' }],
  ['also while the day’s rate is on its way', [usd, borc, yerelborc, rate], { dovizkuru: '41.2' }],
  ['or when the currency is put right', [usd, rate, borc, yerelborc, ['_key_sis_doviz', EURO]], {}],
  [
    'give way to a newer rate: the lira do',
    [usd, rate, borc, yerelborc, ['dovizkuru', '40']],
    { yerelborc: '500000.000' },
  ],
  [
    'leave the day’s rate when the lira are taken back',
    [usd, rate, borc, ['yerelborc', '5150'], ['yerelborc', null]],
    { dovizkuru: '41.2498', yerelborc: '515622.500' },
  ],
])('a foreign amount and its lira, both typed, %s', async (_, steps, expected) => {
  const { act, form } = await slip({ linkedFields: [debitAndCredit] });
  await act(...steps);
  // Both typed amounts are expected to stay unless the row says otherwise, so a row with {} checks
  // just that.
  expect(form.values).toMatchObject({ borc: '12500', yerelborc: '515000', ...expected });
});

// 5000 × 1.159 = 5795, while the typed 5725 would need a rate of 1.145. All three values stay as
// they are, and it is the save that stops and names the lira that would fit.
test('where no rate can give way, two typed amounts stay, and the save says what doesn’t fit', async () => {
  const { act, form, open, app } = await slip({ linkedFields: [debitAndCredit] });
  await act(usd, ['rate', '1.159'], ['borc', '5000'], ['yerelborc', '5725']);
  expect(form.values).toMatchObject({ borc: '5000', yerelborc: '5725', dovizkuru: '1.159' });
  await open.save();
  expect(open.problem.get()).toBe('yerelborc: Kur sabit olduğu için 5 795,00 olmalı.');
  await act(['yerelborc', '5795']);
  await open.save();
  expect(app.calls.at(-1)?.args.kart).toMatchObject({ borc: '5000', yerelborc: '5795', dovizkuru: '1.159' });
});

// A 0 typed as credit must not count as a change of side, which would empty the debit. Typed as
// debit it clears that side's lira, even where these were typed themselves.
test('a typed 0 empties its own side of a line, in lira too, and leaves the other one alone', async () => {
  const { act, form } = await slip({ linkedFields: [debitAndCredit] });
  await act(usd, rate, ['borc', '100'], ['alacak', '0']);
  expect(form.values).toMatchObject({ borc: '100', yerelborc: '4124.980' });
  await act(['yerelborc', '5000'], ['borc', '0']);
  expect(form.values).toMatchObject({ borc: '0', yerelborc: '0.000' });
});

// The currency's answer sets `borc`, which sets `alacak` and `tutar`, and `alacak` in turn sets
// `yerel`. The user types `tutar` and `yerel` while the first answer is still open, so both are
// newer than the change that the whole chain comes from, and keep 7 and 8.
test('what follows from a late answer, however many steps later, leaves typed values alone', async () => {
  let answer: (value: string) => void = () => {};
  const { act, form } = await slip({
    linkedFields: [],
    rules: [
      { on: '_key_sis_doviz', run: () => new Promise(r => (answer = value => r({ set: { borc: value } }))) },
      {
        on: 'borc',
        alsoRunsFor: 'form',
        run: (_, __, { value }) => ({ set: { alacak: value, tutar: value } }),
      },
      {
        on: 'alacak',
        alsoRunsFor: 'form',
        run: () => ({ set: { yerel: '1', dovizkuru: '1' }, allOrNothing: true }),
      },
    ],
  });
  await act(usd, ['tutar', '7'], ['yerel', '8']);
  answer('3');
  await form.waitForRules();
  expect(form.values).toMatchObject({ borc: '3', alacak: '3', tutar: '7', yerel: '8' });
  // `borc` was set after the other two, but by a rule, so it doesn't count as the user's.
  expect(form.lastSetByUser('tutar', 'yerel', 'borc')).toBe('yerel');
});

const forCustomer: Partial<FormDefinition> = {
  initialValues: () => ({ _key_sis_doviz: LIRA, dovizkuru: '1', _key_sis_doviz_cari: LIRA }),
  linkedFields: [linkToAccountCurrency('tutar', 'cari')],
  rules: [rateRule('_key_sis_doviz', 'dovizkuru'), accountRateRule()],
};
const theirs: [string, any] = ['cari', '4100'];
const theirEuro: [string, any] = ['_key_sis_doviz_cari', EURO];
const euroRate: [string, any] = ['rate', [EURO, '48.1']];

// The amount is converted by way of lira: 100 × 41.2498 / 48.1 = 85.76. What is typed for the
// account stays beside another rate or amount, as 100 euro beside 4800 lira where the rates would
// give 4810. A new currency of the account ends that. Where both currencies are the same no rate
// is needed, and each side follows the other. Converted amounts have two places here: 155.15, not
// the 155.152 of the first table.
test.each<[string, Steps, Values]>([
  ['is converted', [usd, own, rate], { tutar: '100', cari: '4124.980' }],
  ['typed before the rate is there stays', [usd, ['cari', '6400'], rate], { tutar: '155.150', cari: '6400' }],
  [
    'can be corrected on its own',
    [usd, own, rate, theirs, ['dovizkuru', '40']],
    { tutar: '100', cari: '4100' },
  ],
  ['also while the rate is on its way', [usd, own, theirs, rate], { tutar: '100', cari: '4100' }],
  ['stays beside another amount', [usd, own, rate, theirs, ['tutar', '99']], { tutar: '99', cari: '4100' }],
  [
    'stays where it was typed first, and what was paid for it after',
    [theirEuro, euroRate, ['cari', '100'], ['tutar', '4800']],
    { tutar: '4800', cari: '100' },
  ],
  ['needs both rates', [usd, theirEuro, own, euroRate, rate], { tutar: '100', cari: '85.760' }],
  ['is the same in the same currency', [usd, ['_key_sis_doviz_cari', DOLLAR], own], { cari: '100' }],
  ['and leads back there', [usd, ['_key_sis_doviz_cari', DOLLAR], own, ['cari', '7']], { tutar: '7' }],
  [
    'forgets what was agreed with another account',
    [usd, own, rate, theirs, theirEuro, euroRate],
    { tutar: '100', cari: '85.760' },
  ],
  ['is typed where its rate is unknown', [theirEuro, own, ['rate', undefined], ['cari', '2']], { cari: '2' }],
])('the account’s side %s', async (_, actions, expected) => {
  const { act, form } = await slip(forCustomer);
  await act(...actions);
  expect(form.values).toMatchObject(expected);
});

// The stored 4100 doesn't fit the rates, which would give 85.76, so a conversion at opening would
// show. The euro rate alone must leave it. Once something is changed it is reckoned anew,
// whichever comes first: 200 × 41.2498 / 48.1 = 171.52, or 100 × 40 / 48.1 = 83.16.
test.each<[string, Steps, string]>([
  ['converts nothing', [euroRate], '4100'],
  ['a change to it does', [euroRate, ['tutar', '200']], '171.520'],
  ['also when the rate comes after it', [['tutar', '200'], euroRate], '171.520'],
  ['and so does another rate', [['dovizkuru', '40'], euroRate], '83.160'],
])('opening a stored slip: %s', async (_, actions, cari) => {
  const data = {
    _key: 1,
    _key_sis_doviz: { _key: DOLLAR },
    dovizkuru: '41.2498',
    tutar: '100',
    cari: '4100',
    _key_sis_doviz_cari: EURO,
  };
  const { act, form } = await slip(forCustomer, {}, { mod: 'Modify', data });
  await act(...actions);
  expect(form.values.cari).toBe(cari);
});

// Typing the lira of a credit would change the credit too, so locking `alacak` has to lock
// `yerelalacak` with it. The debit side and the rate stay open.
test('a lock covers every field that leads to the same value', async () => {
  const { form } = await slip({
    linkedFields: [debitAndCredit],
    fieldStates: () => ({ alacak: { locked: true } }),
  });
  const locked = names.filter(name => form.observableField(`fis.${name}`).get().field.readonly);
  expect(locked).toEqual(['alacak', 'yerelalacak']);
});
